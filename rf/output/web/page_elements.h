// What a page shows of an object, and by which control. That is decided here for pages of every markup; HTML and XHTML
// only spell it.
#pragma once

#include "rf/output/bands/render_driver.h"
#include "rf/output/web/page_parts.h"

class RFAddedGob;
class RFClientScript;
class RFComputeGob;
class RFGroupBoxGob;
enum class RFButtonAction : int32_t;

enum class RFWebElement {
    none,
    text,
    picture,
    calculated, // a field that the script of the page fills
    field,
    checkBox,
    radioButtons,
    list,
    querySort, // the list of orders that query mode has above each column
    line,
    rectangle,
    groupBox,
    graph,
    button,
    report,
};

// How a field is typed into, and which events it has.
struct RFWebField {
    int letterCase = -1; // 1 upper, 2 lower
    int limit = 0;       // in characters; 0: any length
    bool selectsAll = true, isPassword = false, hasCalendar = false;
    bool isOneLine = true, wraps = true;
    bool filtersKeys = false; // while they are pressed
    RFWebOverflow overflow = RFWebOverflow::hidden;
    std::u16string_view events = u"InputEvents"; // a section of the client script
};

class RFWebElements {
public:
    struct Rules {
        bool isTemplate = false; // the page stands for all that its report could show
        bool isPrinted = false;  // it has the buttons that paper has
        bool hasNestedReports = false;
        size_t fewestButtons = 1; // a column with fewer codes is a text
    };
    RFWebElements(const RFWebGenArgs&, const RFClientScript&, const Rules&);

    // `row` is the first row of the line, from 0; -1 in a report without rows.
    RFWebElement elementOf(const RFGob&, const RFWebItem&, int row) const;
    RFWebField fieldOf(const RFColumnGob&, const RFWebItem&) const;
    // People can change an item that looks so. Its control is locked otherwise.
    bool isOpen(const RFWebStyle&) const;
    // The page has an open control for the item, and so a post may bring it.
    bool takesInput(const RFColumnGob&, int row) const;
    static std::u16string_view eventsOfChoice(bool isRadioButton, bool isReadOnly);

private:
    RFWebElement ofCompute(const RFComputeGob&, int row) const;
    RFWebElement ofColumn(const RFColumnGob&, const RFWebItem&, int row) const;
    bool isPlain(const RFTextualGob&, int row) const;

    const RFWebGenArgs& m_args;
    RFInstance& m_instance;
    const RFClientScript& m_script;
    const Rules m_rules;
    const bool m_filtersKeys;
};

// Spells the elements in a markup.
class RFWebPage : public RFTextRenderer {
protected:
    void writeElement(RFWebElement, const RFGob&, RFWebItem&);

private:
    virtual void WriteText(const RFGob&, RFWebItem&) = 0;
    virtual void WritePicture(const RFGob&, RFWebItem&) = 0;
    virtual void writeCalculated(const RFComputeGob&, RFWebItem&) = 0;
    virtual void WriteEditColumn(const RFColumnGob&, RFWebItem&) = 0;
    virtual void WriteCheckBoxColumn(const RFColumnGob&, RFWebItem&) = 0;
    virtual void WriteRadioButtonsColumn(const RFColumnGob&, RFWebItem&) = 0;
    virtual void writeListColumn(const RFColumnGob&, RFWebItem&) = 0;
    virtual void WriteQuerySortColumn(const RFColumnGob&, RFWebItem&) = 0;
    virtual void WriteLine(RFWebStyle) = 0;
    virtual void WriteRectangle(const RFGob&, RFWebItem&) = 0;
    virtual void WriteGroupBox(const RFGroupBoxGob&, RFWebItem&) = 0;
    virtual void WriteGraph(const RFAddedGob&, RFWebItem&) = 0;
    virtual void WriteButton(const RFButtonGob&, RFWebItem&) = 0;
    virtual void WriteNestedReport(const RFGob&, RFWebItem&) {}
};

// For texts and pictures only.
const RFHtmlLink& rfWebLinkOf(const RFGob&);
const RFProperty& rfWebAppendedOf(const RFGob&);

// Nobody can change the item as the page stands.
bool rfWebIsProtected(const RFWebStyle&);
// The value of the row is markup, not a text.
bool rfWebIsMarkup(RFInstance&, const RFTextualGob&, int row);
RFButtonAction rfWebActionOf(RFInstance&, const RFGob& button, int row);

// Radio buttons run down each column of their item.
struct RFWebButtonGrid {
    RFWebButtonGrid(const RFColumnGob&, const RFWebStyle& item, int buttons);
    CVRect cell(int index) const { return CVRect::at(index / lines * width, index % lines * height, width, height); }

    int across, lines;
    int32_t width, height; // of one cell
};
