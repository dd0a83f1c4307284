// A report as one table, whose columns all bands share.
#pragma once

#include "rf/output/bands/table_layout.h"
#include "rf/output/html/html_renderer.h"

class RFHTMLTableRenderer : public RFHTMLRenderer, protected RFSGMLTableRenderer {
public:
    explicit RFHTMLTableRenderer(RFHTMLGenArgs args, const Options& options = {})
        : RFHTMLRenderer(std::move(args), false), RFSGMLTableRenderer(options) {}

    void BeginDocument() override;
    void RenderLine(const RFBand&, int row, bool isHeading, int rowLimit) override;
    void EndDocument(std::u16string& output) override;

protected:
    RFWebStyle tableStyle() const;
    const RFSGMLBandGrid& gridOf(const RFBand&);
    void writeSizingRow();
    // Of an object, or an empty one. Cells of a nested table keep their texts at the top, and never collapse.
    void writeCell(const RFSGMLBandGrid::Entry&, int percent, bool isNested = false);
    void beginPart(std::u16string_view name); // of the table
    virtual void writeTableStart();
    virtual bool isFromRight() const;

    bool m_isInHeadings = false;

private:
    void turnCells();
    int percentOf(int firstColumn, int endColumn) const;

    std::unordered_map<const RFBand*, RFSGMLBandGrid> m_grids;
};

// The same for a grid with the switch HTMLEnhancedGrid: a cell for each of the grid's own columns, which holds a table
// of what stands in that column.
class RFHTMLGridRenderer final : public RFHTMLTableRenderer {
public:
    using RFHTMLTableRenderer::RFHTMLTableRenderer;
    static bool suits(const RFHTMLGenArgs&);

    void RenderLine(const RFBand&, int row, bool isHeading, int rowLimit) override;

private:
    struct Span {
        int first = INT_MAX, end = 0; // columns of the table
    };
    bool AcceptsObject(const RFGob&) const override;
    void writeTableStart() override;
    bool isFromRight() const override { return false; } // its columns stand as they are seen
    size_t endOfCell(const RFSGMLBandGrid&, size_t gridColumn) const;

    std::vector<Span> m_spans; // by column of the grid
};
