// The bands of a report as elements: each band a box, each object at its own place in it. A band is built as a tree,
// handed on and forgotten, so a page takes the same time for every row.
#pragma once

#include "rf/output/bands/item_preparer.h"
#include "rf/output/web/page_elements.h"
#include "rf/output/web/script/client_script.h"
#include "rf/output/xhtml/css_writer.h"
#include "rf/output/xhtml/export_template.h"
#include "rf/output/xhtml/xslt_writer.h"

#include <functional>

class RFAddedGob;
class RFButtonGob;
class RFGroupBoxGob;
class RFReportGob;

class RFXHTMLRenderer final : public RFWebPage {
public:
    using BandTaker = std::function<void(ShrXmlNode& band, const RFXSLTBand&)>;
    RFXHTMLRenderer(const RFXHTMLGenArgs&, RFCSSWriter&, BandTaker);
    ~RFXHTMLRenderer() override { m_css.forgetFonts(); }

    void Begin(RFInstance&) override {}
    RFRenderedRows GetRowRange() override { return args.rows; }
    void BeginDocument() override {}
    void breakPage(int) override { m_beginsSheet = true; }
    void BeginBlock(int row, bool isOuter) override;
    void EndDocument(std::u16string&) override {}
    bool WantsBackground() const override { return args.renderBackground; }
    bool WantsForeground() const override { return args.renderForeground; }
    std::unique_ptr<RFTextRegion> CreateRegion(const RFBand&) override;

    void RenderLine(const RFBand&, int row, int rowLimit);
    void renderSpareRow(int row);
    // When the browser turns the pages, the first comes with all rows; these are the headers and footers of the others.
    void renderOtherPages();

    // Of the element around the bands, once they are written
    std::u16string frameStyle() const;
    void addGridLines(ShrXmlNode& frame);
    std::u16string formName() const;
    bool hasCalendar() const { return m_hasCalendar; }

    const RFXHTMLGenArgs& args;
    RFClientScript script;
    std::u16string context;                                    // for the links of a page without script
    std::function<void(int row, int end)> takeRows;            // hears of the rows of each line
    std::function<void()> endRows;                             // and that there are no more
    std::function<void(std::u16string_view)> takeScript;       // of long lists, and of the reports in its rows
    std::function<void(int node, int level, int row)> addNode; // of a tree, with its first row

private:
    // An object that is taller in this row than it is defined.
    struct Grown {
        const RFGob* object = nullptr;
        CVRect place;
        int32_t by = 0;
        std::unique_ptr<ShrXmlNode> nested; // the bands of a nested report
        std::u16string script = {};         // and its client object
        int32_t beyondLayout = 0;           // a tree is written with all its nodes open
    };

    // Bands (xhtml_renderer.cpp)
    RFXSLTBand describe(const RFBand&, int row);
    RFWebStyle bandStyle(const RFBand&);
    std::u16string templateKeyOf(const RFBand&) const;
    std::u16string orderOf(const RFBand&) const;
    bool differsByPage(const RFBand&);
    bool needsStacking(const RFBand&) const;
    std::u16string nameOfBand(const RFBand&);
    void WriteBandAttributes(ShrXmlNode&, const RFBand&, const RFWebStyle&);
    void identifyBand(ShrXmlNode&, const RFBand&);
    void measureGrowth(const RFBand&);
    void makeRoomForGrown(const RFGob&, RFWebStyle&, int32_t& bandHeight) const;
    void beginOwnControl(RFMarkup&);
    void endOwnControl(RFMarkup&);
    Grown MeasureNestedReport(RFReportGob&, const RFWebStyle&);
    void RenderObject(const RFGob&, int32_t& bandHeight);
    void nameLine(const RFGob&);
    bool differsByRow(const RFGob&);
    const std::u16string& keyOf(const RFGob&);
    bool isNameOfRow(std::u16string_view key, const RFGob&);
    int32_t height() const { return std::max(m_contentHeight, m_layerHeight); }

    // Outlines, icons and lines (xhtml_ornaments.cpp)
    void WriteLabelOutlines();
    void writeTreeIcons(const RFBand&, const RFXSLTBand&, int32_t height);
    int32_t gridEdge(const RFDataGob&) const;
    void findGridGaps(const RFBand&, int32_t height);

    // What every element has (xhtml_objects.cpp). `part` tells the elements of one object apart.
    void beginObject(std::u16string_view key, int row, bool isOfRow);
    std::u16string GetElementName(int index = -1) const;
    ShrXmlNode& addField(std::u16string_view tag, std::u16string_view part = {});
    void SetCommonAttributes(ShrXmlNode&, const RFWebStyle&, std::u16string_view part = {},
                             std::u16string_view more = {});
    void addEvents(ShrXmlNode&, const RFGob&, std::u16string_view section, RFHTMLTemplateArgs = {});
    int rowOf(const RFGob&) const; // for which its properties are evaluated
    void addAppended(ShrXmlNode&, const RFGob&, const RFProperty&);
    void addValue(ShrXmlNode&, std::u16string_view text) const;
    bool addLink(ShrXmlNode& anchor, const RFGob&, const RFHtmlLink&);

    void WriteText(const RFGob&, RFWebItem&) override;
    bool addSortEvents(ShrXmlNode&, const RFGob&, RFWebStyle&);
    void writeCalculated(const RFComputeGob&, RFWebItem&) override;
    void WritePicture(const RFGob&, RFWebItem&) override;
    void WriteGraph(const RFAddedGob&, RFWebItem&) override;
    void WriteButton(const RFButtonGob&, RFWebItem&) override;
    void WriteGroupBox(const RFGroupBoxGob&, RFWebItem&) override;
    void WriteLine(RFWebStyle) override;
    void WriteRectangle(const RFGob&, RFWebItem&) override;
    void WriteNestedReport(const RFGob&, RFWebItem&) override;

    // Columns (xhtml_columns.cpp)
    void nameElement(ShrXmlNode&, const RFDataGob&); // for screen readers
    void finishControl(ShrXmlNode&, const RFColumnGob&, const RFWebStyle&, std::u16string_view section,
                       RFHTMLTemplateArgs = {});
    void WriteEditColumn(const RFColumnGob&, RFWebItem&) override;
    void writeListColumn(const RFColumnGob&, RFWebItem&) override;
    void WriteQuerySortColumn(const RFColumnGob&, RFWebItem&) override;
    void writeList(const RFColumnGob&, const RFWebItem&, bool isQuerySort);
    ShrXmlNode& addChoice(ShrXmlNode& box, const RFColumnGob&, const RFWebStyle& item, const CVRect& cell,
                          std::u16string_view label, int index, bool isTextLeft);
    void WriteCheckBoxColumn(const RFColumnGob&, RFWebItem&) override;
    void WriteRadioButtonsColumn(const RFColumnGob&, RFWebItem&) override;

    RFInstance& m_instance;
    RFCSSWriter& m_css;
    const BandTaker m_takeBand;
    const std::unique_ptr<RFXHTMLTemplateParser> m_template;
    RFItemPreparer m_items;
    const RFGob* const m_title; // screen readers hear it as a heading
    std::unordered_map<const RFDataGob*, std::u16string> m_spokenNames;
    std::unordered_set<const RFColumnGob*> m_listsWritten;
    const RFWebElements m_elements;
    const bool m_isRightToLeft;

    // Where a line between a grid's columns is interrupted: its edge, the top and the bottom of the header band
    struct GridGap {
        int32_t edge, top, bottom;
    };
    std::vector<GridGap> m_gridGaps;
    int32_t m_contentHeight = 0, m_contentWidth = 0, m_layerHeight = 0, m_footerHeight = 0;
    int m_firstOfPage = 0; // that the browser turns to
    std::vector<int> m_pageStarts;
    std::unordered_map<const RFBand*, int> m_containers;
    int m_bandContainerCount = 0, m_lineCount = 0, m_nodeCount = 0, m_outerBlocks = 0;
    bool m_hasCalendar = false, m_isSpare = false, m_isForOtherPages = false;
    bool m_beginsSheet = false; // the next band, where a browser prints

    // The band and the object at hand
    ShrXmlNode* m_band = nullptr;
    int m_row = -1; // the first of the line; -1 in a report without rows
    bool m_isSelected = false;
    std::vector<Grown> m_grown;
    std::u16string m_key, m_baseName; // without and with the client's name
    int m_itemRow = 0;
    bool m_isOfRow = false, m_differsByRow = false;
    std::u16string m_stacking; // the rule that keeps it over those before it
    std::unordered_map<const RFGob*, std::u16string> m_keys;
    std::unordered_map<const RFGob*, int> m_lines; // in the order of the page
    std::set<std::u16string> m_takenKeys;
    RFMarkup m_scratch;
};

// Lays the report out and runs the renderer over it.
void rfRenderXHTML(RFXHTMLRenderer&);
