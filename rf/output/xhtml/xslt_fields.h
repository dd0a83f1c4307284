// What one object gives to the data in one row. It is taken off the object's element, so that what remains is the same
// in all rows that look alike.
#pragma once

#include "rf/output/xhtml/elements.h"
#include "rf/output/xhtml/xhtml_args.h"

inline constexpr std::u16string_view kBand = u"__cvband"; // "detail" on an object that rows may change altogether

// Marks on what remains. No attribute of XML has such a name.
inline constexpr std::u16string_view kRowAttributes = u"<attributes", kMarkupHere = u"<markup", kTabIndexHere = u"<tab",
                                     kUntested = u"<untested";

struct RFXSLTField {
    enum class Kind { fixed, textInput, text, checkBox, radioButtons, dropDownList, anchor, button };
    struct Line {
        int row;         // the first of the line; below 0 where no row is shown
        bool isDetail;   // else a band without rows, or a group's
        bool isRepeated; // a page may show it several times
    };

    RFXSLTField(ShrXmlNode& element, const RFXHTMLGenArgs&, const Line&);

    Kind kind;
    std::u16string name;    // without its row
    int place = 0;          // of its row in the line
    bool isOfRow = false;   // its names hold the row
    bool mayDiffer = false; // from row to row, in more than its value
    std::u16string value;
    std::list<ShrXmlNode> markup;
    std::vector<ShrXmlAttribute> attributes; // of its element in the data
    bool isChosen = false;                   // the box, or one of the buttons
    std::u16string testedValue;              // with which a box is checked,
    bool testsForIt = false;                 // false: it is checked with any other value
    std::optional<int> tabIndex;             // of the report's first line

private:
    void take(ShrXmlNode& element);
    void takeAttributes(ShrXmlNode& element);
    void takeTabIndex(ShrXmlNode& element);
    void takeInput(ShrXmlNode& input);
    void takeList(ShrXmlNode& list);
    void markUntested(ShrXmlNode& element, std::vector<std::u16string>& tested) const;

    const RFXHTMLGenArgs& m_args;
    const Line m_line;
    int m_elements = 0;
};

// A browser that asks for rows alone shows them with the style sheet of its first page. That is made so that it does
// not depend on what this page's rows happen to hold.
bool rfServesOtherPages(const RFXHTMLGenArgs&);

// Takes what a row gives to an element, its style included, under names like "x.style". The elements inside are
// numbered: "x1.style". Leaves a mark that holds what stands before the name.
void rfTakeRowAttributes(ShrXmlNode& element, std::vector<ShrXmlAttribute>& taken, int number, const RFXHTMLGenArgs&);
