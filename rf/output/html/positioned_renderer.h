// A page that looks like the painted report: every band is a box, and every object stands at its own place in it.
#pragma once

#include "rf/output/bands/reading.h"
#include "rf/output/html/html_renderer.h"

class RFHTMLAbsPositionRenderer final : public RFHTMLRenderer {
public:
    explicit RFHTMLAbsPositionRenderer(RFHTMLGenArgs);

    void BeginDocument() override;
    void breakPage(int) override { m_beginsSheet = true; }
    void RenderLine(const RFBand&, int row, bool isHeading, int rowLimit) override;
    void EndDocument(std::u16string& output) override;
    bool WantsBackground() const override { return args.renderBackground; }
    bool WantsForeground() const override { return args.renderForeground; }
    int32_t GetContentHeight() const override { return m_items.toPixels(m_contentHeight); }

private:
    CVSize viewSize() const;
    void writeBox(RFWebStyle, uint32_t color);
    void writeGridLines(const RFBand&, int32_t height);
    void WriteLabelOutlines();
    void RenderObject(const RFGob&, int32_t bandHeight);
    bool repeatsLineAbove(const RFWebStyle&, int32_t bandHeight);

    std::span<const RFGob* const> orderOf(const RFBand&);
    const std::unordered_map<const RFGob*, RFNarrowPlace>& narrowPlacesOf(const RFBand&);
    // Writes a band as a line of a table, for screen readers. The cells have no places of their own.
    void writeLine(const RFBand&, const RFWebStyle&, std::span<const RFGob* const> objects, bool isHeading);
    void nameColumn(size_t column, const RFGob& heading);
    void endTable();
    RFTag lineTag(const RFBand&, const RFWebStyle&);
    void writeRulesForPaper();
    void writeRulesForScreens();
    bool hasPairs();
    void beginFrame();

    const std::optional<RFReadTable> m_table;
    bool m_isInTable = false, m_isInHeadings = false;
    bool m_beginsSheet = false;             // the next band, where a browser prints
    int32_t m_headingsHeight = 0;           // of the band over which they lie
    std::vector<std::u16string> m_headings; // by column

    std::unordered_map<const RFBand*, std::vector<const RFGob*>> m_orders;
    std::optional<RFNarrowLines> m_narrowLines;
    std::unordered_map<const RFBand*, std::unordered_map<const RFGob*, RFNarrowPlace>> m_narrowPlaces;
    int32_t m_contentHeight = 0, m_contentWidth = 0;
    int32_t m_layerHeight = 0;        // of what stands behind and before the bands
    std::vector<int32_t> m_gridEdges; // the right edges of its columns
    int32_t m_gridStart = 0;          // the left edge of the first
    CVRect m_lastLine;
};
