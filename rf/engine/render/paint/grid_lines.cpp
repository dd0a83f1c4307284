// The lines between the rows and columns of grids.
#include "platform/draw/look.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/render/band_places.h"
#include "rf/engine/render/grid/grid_columns.h"
#include "rf/engine/render/layout/strip.h"
#include "rf/engine/render/marks.h"
#include "rf/engine/render/paint/service.h"
#include "rf/engine/render/tree_geometry.h"
#include "rf/engine/report/colors.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"

#include <algorithm>
#include <ranges>

namespace {

// The object is borrowed from the report's band and must outlive the painting. The right edge is
// the first pixel after the column.
struct GridColumn {
    const RFGob* object;
    int left, right;
};

// The visible columns of the detail band, from left to right, in pixels of the surface.
std::vector<GridColumn> gridColumns(RFInstance& instance, int left) {
    // Visibility, position and width may depend on the row. The first row in view decides for the
    // whole grid, and a negative row counts as 0.
    const int row = std::max(0, instance.view.firstRow);
    std::vector<GridColumn> columns;
    for (const auto& object : instance.report->detail->objects) {
        if (!object->isField() || !rfIsVisible(instance, *object, row))
            continue;
        const int width = object->GetWidth(instance, row);
        const int x =
            left + rfMirroredX(instance, object->GetX(instance, row) + rfShiftOnPaper(instance, *object), width);
        if (width > 0)
            columns.push_back({object.get(), x, x + width});
    }
    // The order in the definition need not be the order on the surface. Code below relies on the
    // first and last entries being the outermost columns.
    std::ranges::sort(columns, {}, &GridColumn::left);
    return columns;
}

// The keys in an upper header of a crosstab: each has one cell over all its columns.
std::vector<GridColumn> spanningHeaders(RFInstance& instance, size_t level, int left) {
    const auto& headers = instance.report->headers;
    std::vector<GridColumn> spans;
    // The top header, and grids that are no crosstabs, have no spanning cells.
    if (instance.presentation != RFPresentation::crosstab || level == 0 || level >= headers.size())
        return spans;
    for (const auto& object : headers[level]->objects) {
        const int x = left + object->GetUnitX(instance) + rfShiftOnPaper(instance, *object);
        if (object->kind == RFObjectKind::text)
            spans.push_back({object.get(), x, x + object->GetUnitWidth(instance)});
    }
    return spans;
}

bool isInside(std::span<const GridColumn> spans, int edge) {
    // An edge this close to the right end of a span counts as its end, as rounded positions may
    // differ a little. In a span from 100 to 300 an edge at 200 is inside, but one at 295 is not
    // and keeps its line.
    constexpr int kRounding = 8; // in pixels, also on printers
    return std::ranges::any_of(
        spans, [&](const GridColumn& span) { return span.left < edge && edge + kRounding < span.right; });
}

// The cases go by rank: the pale line of open grids, black on paper, the report's own colour, and
// last a system colour.
CVColor lineColor(RFInstance& instance) {
    if (rfIsOpenGrid(instance) && (instance.units.isOnPaper() || instance.report->settings.grid.lineColor < 0))
        return GetSysColor(CVLook::kPaleLine);
    if (instance.units.isOnPaper())
        return kBlack;
    const int32_t own = instance.report->settings.grid.lineColor;
    if (!(uint32_t(own) & kNoColor))
        return rfResolveColor(uint32_t(own));
    const CVColor face = GetSysColor(CVSystemColor::buttonFace);
    // Lines in the colour of the rows would be invisible, so the shadow colour takes over when the
    // detail band has the button's face colour.
    return rfDetailBandColor(instance, kFirstRow) == face ? GetSysColor(CVSystemColor::buttonShadow) : face;
}

// Gathers the column edges once and then draws lines from them. Painting among the rows records
// the vertical extent of the bands, which the outer lines need afterwards. Callers must check
// hasColumns first, because the other methods use the last column without asking.
class GridLines {
public:
    GridLines(RFInstance& instance, CVDevice& device, const RFBandPlaces& places, const RFReportStyle& look,
              const RFMarks* marks, bool isSecondPane)
        : m_instance(instance), m_device(device), m_places(places), m_marks(marks),
          m_style(look.grid.value_or(RFGridStyle())), m_color(m_style.lines ? *m_style.lines : lineColor(instance)),
          m_width(rfBevelLineWidth(instance)), m_origin(rfInstanceReportToClientX(instance, 0, isSecondPane)),
          m_left(m_origin), m_columns(gridColumns(instance, m_origin)) {
        if (instance.units.isOnPaper()) { // every sheet has lines around its own columns only
            m_left = std::max(m_left, places.rows.left);
            // A column that merely touches the edge of the sheet is dropped; one that crosses it
            // stays.
            std::erase_if(m_columns, [&](const GridColumn& column) {
                return column.right <= places.rows.left || column.left >= places.rows.right;
            });
        }
        if (m_columns.empty())
            return;
        // An open grid starts its lines at the first column, not at the origin of the report.
        m_left = m_isOpen ? std::max(m_left, m_columns.front().left) : m_left;
        if (rfIsMirrored(instance)) { // the first column reaches to the right edge, with the buttons of the tree
            m_columns.back().right = rfInstanceReportToClientX(instance, rfMirroredX(instance, 0, 0), isSecondPane);
            // Leaves room for the left line, which then stands just outside of the first column.
            m_left = m_columns.front().left - m_width;
            // Closes the gaps between columns by stretching each to the start of the next one.
            for (size_t i = 0; i + 1 < m_columns.size(); ++i)
                m_columns[i].right = m_columns[i + 1].left;
        }
        // Lines of a theme run across the whole view.
        m_right = look.grid ? places.rows.right : std::min(m_columns.back().right, places.rows.right);
    }

    bool hasColumns() const { return !m_columns.empty(); }

    // Horizontal lines are drawn while walking over the bands in the part to be updated. Vertical
    // ones follow, since they need the blocks collected on that walk. The saved state takes back
    // the clipping at the end.
    void paintAmongRows(const CVRect& update, RFRepeatedValues& repeated) {
        const CVSavedState saved(m_device);
        m_device.clip(m_places.rows);
        const CVRect seen = m_places.rows.intersected(update);
        rfForEachStripBand(m_instance, rfClientToStripY(m_instance, m_places, seen.top),
                           rfClientToStripY(m_instance, m_places, seen.bottom),
                           [&](const RFStripBand& band) { paintBelow(band, repeated); });
        for (const GridColumn& column : m_columns)
            for (const auto& [top, bottom] : m_blocks)
                vertical(column.right, top, bottom);
    }

    void paintAmongHeaders() const {
        const size_t levels = m_places.headers.size();
        for (size_t level = 0; level < levels; ++level) {
            const bool isLast = level + 1 == levels;
            // A header reaches down to the top of the next one, and the last header to the top of
            // the rows.
            const int bottom = isLast ? m_places.rows.top : m_places.headers[level + 1].top;
            const std::vector<GridColumn> spans =
                isLast ? std::vector<GridColumn>() : spanningHeaders(m_instance, level, m_origin);
            for (const GridColumn& column : m_columns)
                if (&column == &m_columns.back() || !isInside(spans, column.right))
                    vertical(column.right, m_places.headers[level].top, bottom);
        }
        for (size_t level = 1; level < levels && !m_isOpen; ++level) {
            const int y = m_places.headers[level].top;
            // The line below the top header is unbroken. Further down in a crosstab it is drawn
            // column by column.
            if (level == 1 || m_instance.presentation != RFPresentation::crosstab) {
                horizontal(y, m_left, m_right);
                continue;
            }
            int from = m_left; // the heading of a total reaches down to the rows
            for (const GridColumn& column : m_columns) {
                if (column.object->kind == RFObjectKind::column)
                    horizontal(y, from, column.right);
                // Moves on even where no line was drawn. With a column up to 50, a total up to 90
                // and a column up to 140, lines run from 0 to 50 and from 90 to 140.
                from = column.right;
            }
        }
        // An open grid has one strong line above its rows, drawn directly, so the style's switch
        // for horizontal lines does not affect it.
        if (m_isOpen)
            m_device.fillRect({m_left, m_places.rows.top - m_width, m_right, m_places.rows.top},
                              rfResolveColor(kWindowTextColor));
        else
            horizontal(m_places.rows.top, m_left, m_right);
    }

    // The frame of the grid on paper and in nested reports. In a window the edge of the window is enough.
    void paintOuterLines() const {
        if (m_isOpen)
            return;
        const int top = m_places.headers.front().top;
        const bool isFramed = m_instance.units.isOnPaper() || m_instance.isNestedChild;
        // The helpers take the lower or right edge of a line. Adding the width puts the line just
        // inside the frame.
        if (isFramed || m_places.headers.size() > 1)
            horizontal(top + m_width, m_left, m_right);
        if (isFramed || rfIsMirrored(m_instance))
            vertical(m_left + m_width, top,
                     m_blocks.empty() ? m_places.rows.top : std::min(m_blocks.back().second, m_places.rows.bottom));
    }

private:
    // The line lies above `bottom`, within the band it closes: at 100 with a width of 3 it fills
    // 97 to 100.
    void horizontal(int bottom, int from, int to) const {
        if (m_style.showsHorizontalLines)
            m_device.fillRect({from, bottom - m_width, to, bottom}, m_color);
    }
    void vertical(int edge, int from, int to) const {
        if (m_style.showsVerticalLines && !m_isOpen)
            m_device.fillRect({edge - m_width, from, edge, to}, m_color);
    }

    // Only open grids leave out lines in marked cells; there may be no marks at all.
    bool hasBlock() const { return m_isOpen && m_marks && !m_marks->cells.empty(); }

    void paintBelow(const RFStripBand& band, RFRepeatedValues& repeated) {
        const RFBandKind kind = band.band->kind;
        const int top = rfStripToClientY(m_instance, m_places, band.top);
        const int bottom = rfStripToClientY(m_instance, m_places, band.bottom);
        // The summary is left out, so vertical lines do not run through it.
        if (kind != RFBandKind::summary) {
            // A band that starts where the last one ended extends its block. Bands from 20 to 40
            // and 40 to 60 make one block, and a band from 70 to 90 after a gap starts another.
            // This needs the bands in order from top to bottom.
            if (m_blocks.empty() || m_blocks.back().second != top)
                m_blocks.emplace_back(top, bottom);
            m_blocks.back().second = bottom;
        }
        const bool isSubtotal = kind == RFBandKind::groupTrailer && m_instance.presentation == RFPresentation::crosstab;
        // Going column by column is needed only if values may be hidden or cells are marked.
        // Otherwise one line across does.
        if ((kind == RFBandKind::detail || (isSubtotal && bottom - top > 1)) && (repeated.isUsed() || hasBlock()))
            paintBelowRow(band.row, bottom, repeated);
        else if (bottom - top > 1 && (kind != RFBandKind::groupHeader || band.band->index == 0))
            horizontal(bottom, m_left, m_right);
    }

    // No line stands between a value and the rows below that repeat it, nor in a block of marked cells.
    void paintBelowRow(int row, int bottom, RFRepeatedValues& repeated) const {
        // The row below decides whether a value is repeated, so the state moves one row ahead.
        // After the last row it goes to row 0 instead.
        repeated.moveTo(m_instance.columns->primary.isRow(row + 1) ? row + 1 : 0);
        int from = m_left;
        for (const GridColumn& column : m_columns) {
            // A piece of line ends where the marked cell would, a little beyond the column's text,
            // so that the gap fits the cell.
            const int to = &column == &m_columns.back() ? m_right : column.right + m_air;
            if (!repeated.hides(*column.object) && !(hasBlock() && m_marks->isSelected(*column.object, row)))
                horizontal(bottom, from, to);
            from = to;
        }
    }

    RFInstance& m_instance;
    CVDevice& m_device;
    const RFBandPlaces& m_places;
    const RFMarks* const m_marks;
    // Members are initialised in the order of their declaration. The style must stand before the
    // colour, and the origin before the left edge and the columns, because the later ones are
    // computed from them.
    const RFGridStyle m_style;
    const bool m_isOpen = rfIsOpenGrid(m_instance);
    const int m_air = m_isOpen ? rfMarkedCell(m_instance, {}).right : 0; // of a cell, beside its text
    const CVColor m_color;
    const int m_width, m_origin;
    int m_left, m_right = 0;
    std::vector<GridColumn> m_columns;
    // Top and bottom of adjacent bands; there are gaps between pages in a window.
    std::vector<std::pair<int, int>> m_blocks;
};

} // namespace

void RFPaintService::paintGridLines() {
    if (!rfGridLinesVisible(m_instance))
        return;
    // Built anew for each painting, so that edges always fit the current scroll position and
    // widths.
    GridLines lines(m_instance, m_device, m_places, m_style, marks(), m_isSecondPane);
    if (!lines.hasColumns())
        return;
    // The rows must come first: they fill the blocks that tell the outer lines how far down to go.
    lines.paintAmongRows(m_updateBounds, m_repeated);
    lines.paintAmongHeaders();
    lines.paintOuterLines();
}
