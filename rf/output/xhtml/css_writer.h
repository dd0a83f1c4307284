// The style sheet of an XHTML page. Elements that look alike share one rule, and each has another for its place. Of
// rows that also stand alike, the later ones name the class of the first beside their own.
#pragma once

#include "rf/output/bands/web_style.h"
#include "rf/output/web/markup.h"
#include "rf/output/web/web_args.h"
#include "runtime/xml/document.h"

#include <map>
#include <unordered_map>

// A style with what only its renderer knows.
struct RFXHTMLStyle {
    const RFWebStyle& style;
    bool isInPixels = false;
    std::u16string_view more = {};     // declarations
    std::u16string_view designed = {}; // those of the export template: they hold over all others
    bool isOfRow = false;              // no other element of the page has its class, but other rows may look like it
    bool isFromRight = false;          // its x is measured from the right edge
};

class RFCSSWriter {
public:
    // Names with the mark of a row stand for all rows of a page. Where those may be many, all take the rules of the
    // first line.
    RFCSSWriter(const RFWebBrowser& browser, bool linesShareRules)
        : m_browser(browser), m_linesShareRules(linesShareRules) {}

    // Gives the element a class. When that class stands for another style already, the element carries its own.
    void apply(ShrXmlNode& element, std::u16string_view className, const RFXHTMLStyle&);
    void addRule(std::u16string_view className, std::u16string_view declarations);
    // Fonts end with the renderer that made them.
    void forgetFonts() { m_looks.clear(); }

    std::u16string WriteString(int pageRows = 1, int rowsInLine = 1) const; // a line for each rule
    std::u16string documentText() const; // as XML: Stylesheet, rule, selector, declarations

private:
    struct SharedRule {
        std::u16string declarations, selectors;
    };
    struct Look {
        RFWebLook look;
        std::u16string more, designed;
        size_t rule;
    };
    // Where an element of that look stands.
    struct Place {
        size_t rule;
        int32_t x, y, width, height;
        bool isPlaced, isAbsolute, isWidthInPercent, isFromRight;
        auto operator<=>(const Place&) const = default;
    };
    size_t ruleFor(const RFXHTMLStyle&);

    const RFWebBrowser m_browser;
    const bool m_linesShareRules;
    std::vector<SharedRule> m_rules;
    std::unordered_map<std::u16string, size_t> m_ruleNumbers; // by their declarations
    std::unordered_multimap<size_t, Look> m_looks;
    std::map<std::u16string, std::pair<size_t, std::u16string>, std::less<>> m_classes; // rule and place
    std::map<Place, std::u16string> m_firstRows; // the classes that later rows share
    RFMarkup m_places, m_place;
};

// Where a text too large for one file is cut, behind a line; its length when it is not.
size_t rfCssSplitPoint(std::string_view text);
