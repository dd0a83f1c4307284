// A report as an HTML page: a table, a form, or objects at their own places. html_pages.h is the way in. Renderers
// decide what stands where; all tags come from one of three writers, each of which knows more than the one before.
#pragma once

#include "rf/output/bands/web_style.h"
#include "rf/output/web/markup.h"
#include "rf/output/web/web_args.h"

#include <array>
#include <deque>
#include <unordered_map>

// Of any element. `attributes` and `appended` are markup, the rest is escaped here.
struct RFTag {
    const RFWebStyle* style = nullptr;
    std::u16string_view attributes = {}; // each with a blank before it
    std::u16string_view appended = {};   // by the definition
    std::u16string_view id = {};
};

struct RFControlTag : RFTag {
    std::u16string_view name = {}, value = {};
    int size = 0, limit = 0; // in characters
    bool isReadOnly = false, isChecked = false;
    std::u16string_view spoken = {}; // attributes for screen readers
    std::u16string_view guard = {};  // takes the place of the attributes in a check box that is read-only
};

struct RFTableTag {
    const RFWebStyle* style = nullptr;
    std::u16string_view id = {};
    int spacing = kUnset, padding = kUnset, border = kUnset, width = kUnset;
    bool hasBareBorder = false, hasRules = false;
};

// Attributes for screen readers: what an element is called, and its hint. An empty one is left out.
std::u16string rfSpokenAttributes(std::u16string_view name, std::u16string_view hint);

struct RFCellTag : RFTag {
    bool isHeading = false, isNotWrapped = false;
    int columnSpan = 1, rowSpan = 1;
    int percent = 0; // of the table's width
};

// HTML 3.2: no classes, ids or places.
class RFHTML32 {
public:
    explicit RFHTML32(const RFWebGenArgs& args) : m_args(args) {}
    virtual ~RFHTML32() = default;

    // The page: its scripts, `head`, `body`, `tail`, and the scripts that need its elements.
    RFMarkup head, body, tail;
    RFMarkup& script(bool isAtEnd = false);
    void includeScript(std::u16string_view address);
    virtual void Finish(std::u16string& output);

    // Elements; whoever opens one with content closes it.
    void writeElement(std::u16string_view name, const RFTag&); // one that takes nothing more: SPAN, DIV, TR
    void WriteAnchor(std::u16string_view name, std::u16string_view address, std::u16string_view target, const RFTag&);
    void WriteImage(std::u16string_view source, const RFTag&, int width = kUnset, int height = kUnset,
                    bool isPlaceOnly = false);
    void WriteHorizontalRule(const RFWebStyle&, bool isDecoration); // screen readers pass over a decoration
    void WriteTable(const RFTableTag&);
    void WriteCell(const RFCellTag&);
    void WriteCellEnd(bool isHeading) { isHeading ? body << u"</TH>" : body << u"</TD>"; }

    // Forms
    void WriteForm(std::u16string_view name, std::u16string_view method, std::u16string_view action,
                   std::u16string_view attributes = {});
    void WriteHidden(std::u16string_view name, std::u16string_view value);
    void WriteTextInput(const RFControlTag&, bool isPassword = false);
    void WriteTextArea(const RFControlTag&, int rows, bool wraps);
    void writeChoiceBox(const RFControlTag&, bool isRadioButton, int tabIndex);
    void WriteSelect(const RFControlTag&);
    // A quiet option is not read aloud as selected until the script says so.
    void WriteOption(std::u16string_view value, std::u16string_view text, bool isSelected, bool isQuiet = false);
    void WriteInputButton(std::u16string_view type, const RFControlTag&);
    virtual void WriteButton(const RFControlTag& tag, std::u16string_view /*picture*/, int32_t /*pixel*/) {
        WriteInputButton(u"button", tag);
    }
    void WriteDropDownArrow(std::u16string_view name, std::u16string_view attributes, const RFWebStyle& field,
                            bool isInPixels);

protected:
    struct StyleUse {
        bool isControl = false;      // it has a tab index, and may be read-only
        bool isPlaceOnly = false;    // no class
        bool hasWidth = false;       // otherwise a background spreads over all that there is
        bool isPlaceInClass = false; // of a writer that knows places
    };
    virtual void WriteStyle(const RFWebStyle&, StyleUse) {}
    virtual void WriteId(std::u16string_view) {}
    void writeControlHead(std::u16string_view start, const RFControlTag&);
    void writeButtonEnd(const RFControlTag&);
    void writeEnd(const RFTag&);

    const RFWebGenArgs& m_args;
    bool m_hasChoicesToRead = false; // boxes on a page that takes no input

private:
    struct Script {
        std::u16string source;
        RFMarkup text;
    };
    void tellHost(const std::deque<Script>&) const;
    void writeFieldStyle(const RFControlTag&, bool takesBrowserLook);

    std::deque<Script> m_scripts[2];
};

// Elements that look alike share a class of the page's style sheet.
class RFHTML32WithStyleSheet : public RFHTML32 {
public:
    using RFHTML32::RFHTML32;
    void Finish(std::u16string& output) override;

protected:
    void WriteStyle(const RFWebStyle&, StyleUse) override;
    virtual void writePlace(RFMarkup&, const RFWebStyle&) const {}

    using Place = std::array<int32_t, 8>;
    static Place placeOf(const RFWebStyle&); // equal for all that writePlace writes alike
    struct Class {
        RFWebLook look;
        Place place = {};
        bool operator==(const Class&) const = default;
    };
    struct ClassHash {
        size_t operator()(const Class&) const;
    };
    std::unordered_map<Class, std::u16string, ClassHash> m_classes; // as attributes
    RFMarkup m_rules;

private:
    const std::u16string& EnsureStyleClass(const RFWebStyle&, StyleUse);
    std::u16string startOfClasses() const; // of their names

    std::unordered_map<std::u16string, std::u16string> m_declarations; // by the name of their class
};

// HTML 4.0: elements have ids, places and sizes.
class RFHTML40 final : public RFHTML32WithStyleSheet {
public:
    // If the page is for its reader alone, places stand in the style sheet as well.
    RFHTML40(const RFWebGenArgs&, bool sharesPlaces);
    void WriteButton(const RFControlTag&, std::u16string_view picture, int32_t pixel) override;

private:
    void WriteStyle(const RFWebStyle&, StyleUse) override;
    void WriteId(std::u16string_view) override;
    void writePlace(RFMarkup&, const RFWebStyle&) const override;
    const RFMarkup& placeAttribute(const RFWebStyle&);
    bool hasPlaceInClass(const RFWebStyle&) const;

    // Most objects have the same place in every row, so the texts of recent places are kept.
    struct RecentPlace {
        Place key = {};
        RFMarkup attribute;
    };
    std::array<RecentPlace, 251> m_places;

    const bool m_sharesPlaces, m_isInPixels, m_writesPositions, m_isMirrored;
    int m_layers = 0;
};
