// What all HTML pages share, however their bands are laid out: the document with its forms and its client script, and
// the elements of each kind of object.
#pragma once

#include "rf/output/bands/item_preparer.h"
#include "rf/output/bands/render_driver.h"
#include "rf/output/html/html_args.h"
#include "rf/output/html/tag_writer.h"
#include "rf/output/web/page_elements.h"
#include "rf/output/web/script/client_script.h"

class RFAddedGob;
class RFButtonGob;
class RFDropDownReport;
class RFGroupBoxGob;

class RFHTMLRenderer : public RFWebPage {
public:
    RFHTMLRenderer(RFHTMLGenArgs args, bool placesObjects);

    void Begin(RFInstance&) override {}
    RFRenderedRows GetRowRange() override;
    void BeginDocument() override;
    void BeginBlock(int row, bool isOuter) override;
    void EndDocument(std::u16string& output) override;

    // In thousandths of an inch or in pixels, as the report measures; 0 when only the browser knows.
    virtual int32_t GetContentHeight() const { return 0; }
    // For regions
    virtual void RenderLine(const RFBand&, int row, bool isHeading, int rowLimit) = 0;
    std::unique_ptr<RFTextRegion> CreateRegion(const RFBand&) final;

    const RFHTMLGenArgs args;

protected:
    // Bands (html_renderer.cpp)
    RFWebStyle beginBand(const RFBand&, int row, int rowLimit); // gives its colour
    RFTag bandTag(const RFBand&, const RFWebStyle&);            // valid until the next band
    std::u16string rowframeElementId() const { return args.isLive ? args.objectName + u"_rowframe" : u""; }
    void highlight(const RFGob&, RFWebStyle&) const; // in a selected row

    // Objects (html_objects.cpp)
    RFWebElement elementOf(const RFGob&, const RFWebItem&) const;
    RFTag staticCellTag(const RFGob&, const RFWebItem&);

    RFInstance& m_instance;
    const std::unique_ptr<RFHTML32> m_writer;
    RFMarkup& m_out; // the body
    RFItemPreparer m_items;
    const bool m_placesObjects;
    const bool m_clipsText;
    const RFGob* const m_title; // screen readers hear it as a heading
    RFRenderedRows m_range;     // of the page
    int m_row = -1;             // the first of the line; -1 in a report without rows
    bool m_isHeading = false;
    bool m_hasFields = false; // into which somebody may type

private:
    class LayeredForm;
    using ListEntry = RFWebListEntry;

    // The document
    void WriteClientControl();
    void WriteControlCompletion();
    void writeSubmitForm();
    void writeRowFocusIndicator();
    void writeClientRows(int first, int end);
    void addScript(const RFMarkup&);
    void writeEventSections(RFMarkup&, std::u16string_view section, const RFHTMLTemplateArgs&) const;

    // What every element has. Each is valid until it is asked for again.
    std::u16string_view GetElementName(const RFGob&, int row, int index = -1);
    std::u16string_view events(const RFGob&, int row, std::u16string_view section, RFHTMLTemplateArgs = {},
                               std::u16string_view hookAttributes = {});
    std::u16string_view writeEvents(const RFGob&, std::u16string_view section, RFHTMLTemplateArgs,
                                    std::u16string_view hookAttributes);
    int rowOf(const RFGob&) const; // for which its properties are evaluated
    std::u16string_view evaluated(const RFProperty&, const RFGob&);
    std::optional<std::u16string> addressOf(const RFHtmlLink&, const RFGob&);

    void WriteText(const RFGob&, RFWebItem&) override;
    void writeRichText(const RFGob&);
    void writeWords(const RFGob&, const RFWebItem&, bool isOneLine);
    void writeCalculated(const RFComputeGob&, RFWebItem&) override;
    void WritePicture(const RFGob&, RFWebItem&) override;
    void writeImage(const RFGob&, std::u16string_view source, const RFWebStyle&, RFTag,
                    std::u16string_view sourceForPhones = {});
    void WriteGraph(const RFAddedGob&, RFWebItem&) override;
    void WriteButton(const RFButtonGob&, RFWebItem&) override;
    void writePostBackLink(const RFButtonGob&, const RFWebItem&, std::u16string_view action);
    void WriteGroupBox(const RFGroupBoxGob&, RFWebItem&) override;
    void WriteLine(RFWebStyle) override;
    void WriteRectangle(const RFGob&, RFWebItem&) override;

    // Columns (html_columns.cpp)
    RFControlTag controlTag(const RFColumnGob&, RFWebItem&, std::u16string_view section, RFHTMLTemplateArgs = {},
                            std::u16string_view hookAttributes = {}, bool hasName = true);
    std::u16string_view cellId(const RFColumnGob&, int row);
    const std::u16string& wordsOf(const RFDataGob&); // its name and its hint, as attributes for screen readers
    void WriteEditColumn(const RFColumnGob&, RFWebItem&) override;
    RFControlTag choiceTag(const RFColumnGob&, RFWebItem&, bool isRadioButton, bool hasWords);
    void writeChoice(RFControlTag, const RFWebStyle& item, const CVRect& cell, std::u16string_view label,
                     bool isRadioButton, bool isTextLeft);
    void WriteCheckBoxColumn(const RFColumnGob&, RFWebItem&) override;
    void WriteRadioButtonsColumn(const RFColumnGob&, RFWebItem&) override;
    void WriteQuerySortColumn(const RFColumnGob&, RFWebItem&) override;

    // Lists (html_lists.cpp)
    bool UsesDynamicDropDowns() const;
    void writeListColumn(const RFColumnGob&, RFWebItem&) override;
    void writeDynamicList(const RFColumnGob&, RFWebItem&, std::span<const ListEntry>);
    void writeOptionArray(const RFColumnGob&, std::span<const ListEntry>);
    struct DropDownList {
        int64_t width, height;
        uint32_t color;
        std::u16string name, rows = {};
    };
    DropDownList listOfReport(const RFColumnGob&, const RFWebStyle& field, RFDropDownReport&, const std::u16string& id);
    void writeDropDownFrame(const RFColumnGob&, const RFWebStyle& field, std::span<const ListEntry>);

    RFClientScript m_script;
    const RFWebElements m_elements;
    bool m_isSelected = false;
    struct KeptEvents { // before and behind the number of the row
        const RFGob* object = nullptr;
        const char16_t* section = nullptr;
        std::u16string before = {}, after = {};
    };
    std::array<KeptEvents, 127> m_keptEvents;
    std::unordered_map<const RFDataGob*, std::u16string> m_words;
    RFMarkup m_name, m_id, m_events, m_marks, m_bandId, m_bandEvents, m_scratch;
    std::u16string m_frames; // of lists and the calendar: they follow the page
    RFMarkup m_frameScript;  // goes to the host, for the frames
    std::set<std::u16string> m_listsWritten;
    bool m_hasCalendar = false;
    int m_linesBegun = 0;
    int m_layerForms = 0;
};

// In old Netscape browsers every layer is a document of its own, so each control needs a form around it.
class RFHTMLRenderer::LayeredForm {
public:
    LayeredForm(RFHTMLRenderer&, const RFWebStyle&, bool hasSpanAnyway = false, std::u16string_view ofSpan = {});
    void close();

private:
    RFHTMLRenderer& m_renderer;
    const bool m_hasForm, m_hasSpan;
};
