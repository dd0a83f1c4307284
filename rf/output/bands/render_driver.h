// Outputs that write a report band by band instead of painting it: web pages, XSL-FO, what is shown as text. One driver
// walks bands, groups and rows in a fixed order; one preparer (item_preparer.h) says what each object shows. Only the
// renderers differ.
#pragma once

#include <climits>
#include <memory>
#include <optional>
#include <string>

class RFBand;
class RFRowframe;
struct RFGroupBreak;
struct RFInstance;

// Renders one band for any row. Rows count from 0.
class RFTextRegion {
public:
    virtual ~RFTextRegion() = default;
    // Of rows that stand side by side, those from `rowLimit` on are not part of this line.
    virtual void Render(int row, bool isHeading, int rowLimit) = 0;
};

struct RFRenderedRows {
    int first = 0, end = 0;
    int step = 1; // rows that stand side by side
};

class RFTextRenderer {
public:
    virtual ~RFTextRenderer() = default;

    virtual void Begin(RFInstance&) = 0;
    virtual RFRenderedRows GetRowRange() = 0; // the driver limits it to the rows that there are
    virtual void BeginDocument() = 0;
    // An outer block holds the bands before or behind the rows. In a report without rows, the row of the last one is
    // below 0.
    virtual void BeginBlock(int row, bool isOuter) = 0;
    virtual void BeginRow() {}
    virtual void EndBlock(int /*row*/, bool /*isOuter*/) {}
    // A group asks for a new page behind the line that begins with the row.
    virtual void breakPage(int /*row*/) {}
    virtual void EndDocument(std::u16string& output) = 0;

    virtual bool WantsBackground() const { return false; }
    virtual bool WantsForeground() const { return false; }

    virtual std::unique_ptr<RFTextRegion> CreateRegion(const RFBand&) = 0;
    // For bands that stand once.
    virtual void RenderBand(const RFBand& band, int row, bool isHeading) {
        CreateRegion(band)->Render(row, isHeading, INT_MAX);
    }
};

// All rows of a report, as many at a time as its detail band shows.
RFRenderedRows rfAllRows(const RFInstance&);
// The outermost group that begins or ends at a row; the count of groups when none does.
size_t rfFirstGroupAt(const RFRowframe&, int row, int RFGroupBreak::*which);
// The end of a group ends a line of rows that stand side by side.
int rfEndOfLine(const RFRowframe&, int row, const RFRenderedRows&);
// The band is as high as a line, or grows with its texts.
bool rfHasRoom(const RFBand&);
// The band of a group takes room and shows something.
bool rfIsGroupBandShown(const RFBand&);
// The band lies behind or before all others.
bool rfIsLayerBand(const RFBand&);

// The number of the group header under which `row` stands at `level`, on a page that begins with `firstRow`. The
// headers of a page are numbered from 0 as they are written, the report's own first. Nothing when that group shows no
// header.
std::optional<int> rfNumberOfGroupHeader(const RFInstance&, int firstRow, int row, int level);

class RFRenderDriver {
public:
    RFRenderDriver(RFTextRenderer& renderer, RFInstance& instance) : m_renderer(renderer), m_instance(instance) {}

    // Appends the document. Meanwhile the report writes values as the host's output locale says, and its rows stay
    // where they are. Throws when a function of the host destroyed the report.
    void Render(std::u16string& output, bool endsWithHeadings = false);

private:
    int renderRows(const RFRenderedRows&);

    RFTextRenderer& m_renderer;
    RFInstance& m_instance;
};
