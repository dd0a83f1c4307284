/*
 * Translates between rows, their positions in the long strip that is scrolled, and rectangles in
 * the window. Rows side by side share a line of the strip, named by its first row, so most steps
 * turn a row into its line first. rfInstanceComputeVisibleRows stores the first and last row in
 * the view, and the rectangles of rows and objects are checked against that range. It must
 * therefore run again after a layout or a scroll, before rectangles are asked for. On paper the
 * page given to each row by the layout decides what is visible, not the height alone.
 */
#include "rf/engine/render/row_geometry.h"

#include "rf/engine/objects/columns/column.h"
#include "rf/engine/render/band_places.h"
#include "rf/engine/render/grid/grid_columns.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/layout/label_layout.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/render/layout/sliding_objects.h"
#include "rf/engine/render/layout/strip.h"
#include "rf/engine/render/paint/borders.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/engine/rows/totals/totals.h"

#include <algorithm>
#include <ranges>

namespace {

bool isInView(const RFInstance& instance, int row) {
    const RFStrip strip(instance);
    // One more than lastRow, because that is the last row seen whole and a part of the next may
    // show below it.
    return row >= 0 && row < instance.columns->primary.rowCount() && strip.lineOf(row) >= instance.view.firstRow &&
           strip.lineOf(row) <= instance.view.lastRow + 1;
}

// Cuts off the part of an item that an object of the foreground covers. False when nothing is left of it.
bool cutBeside(CVRect& item, const CVRect& object) {
    // An item from 10 to 100 beside an object from 0 to 30 keeps 30 to 100. With an object from 60
    // to 80 it keeps 10 to 60: what lies to the right of the object is given up too, so the item
    // stays one rectangle.
    if (object.left <= item.left) {
        item.left = std::max(item.left, object.right);
        return item.left < item.right;
    }
    item.right = std::min(item.right, object.left);
    return true;
}

struct VisibleRows {
    int first = 0, last = -1;
};

// The rows of a printed page: all that the layout has put on it, also those without a height, and a row that goes on
// from the page before.
VisibleRows findRowsOfPage(const RFInstance& instance) {
    const RFDataBuffer& rows = instance.columns->primary;
    // Counts the rows on this page and those before it. The search halves the range, so pages must
    // not decrease from row to row.
    const auto countUpTo = [&](int page) {
        const auto all = std::views::iota(0, rows.rowCount());
        return int(std::ranges::partition_point(all, [&](int row) { return rows.layout(row).page <= page; }) -
                   all.begin());
    };
    const int page = instance.pages.pageAt(instance.view.scrollY);
    // If row 4 began on the page before and goes on here, 5 rows are counted up to that page, but
    // the row at the top is 4, so the smaller number wins.
    const int first = std::min(countUpTo(page - 1), rfInstanceRowAtY(instance, instance.view.scrollY));
    // The max keeps the whole first line even if no row begins on this page.
    return {first, std::max(first + RFStrip(instance).rowsInLine(first), countUpTo(page)) - 1};
}

VisibleRows findVisibleRows(const RFInstance& instance) {
    const int count = instance.columns->primary.rowCount();
    const int32_t height = rfBandPlaces(instance).rows.height();
    // Without a height there is nothing to measure against, so all rows count as visible; without
    // rows the range is 0 to -1, which is empty.
    if (count == 0 || height < 1)
        return {0, count - 1};
    if (instance.units.isOnPaper())
        return findRowsOfPage(instance);
    const RFStrip strip(instance);
    const int32_t top = instance.view.scrollY, bottom = top + height;
    // rfInstanceRowAtY goes on to the last line that begins at or above the top, so lines without
    // a height at the same place are behind it and must be fetched back.
    int first = rfInstanceRowAtY(instance, top), line = first;
    // Rows without a height are seen, unless a tree has folded them away.
    while (first > 0 && !instance.report->tree && rfInstanceRowPosition(instance, first - 1) >= top)
        first = strip.lineOf(first - 1);
    const auto isSeen = [&](int row) {
        // A row without a height exactly at the bottom would pass the test of its lower edge,
        // though with pages it belongs to the next one.
        const bool isOnNextPage = instance.pages.isPaginated && rfInstanceRowPosition(instance, row) >= bottom;
        return strip.lineBottom(row) <= bottom && !isOnNextPage;
    };
    // Starts with the second line, so the first counts even if it is higher than the view.
    for (int next = strip.nextLine(line); next < count && isSeen(next); next = strip.nextLine(line))
        line = next;
    return {first, line + strip.rowsInLine(line) - 1};
}

} // namespace

int32_t rfInstanceRowPosition(const RFInstance& instance, int row) {
    if (!instance.columns->primary.isRow(row))
        return -1;
    const RFRowLayout& layout = instance.columns->primary.layout(RFStrip(instance).lineOf(row));
    // Group headers above a row belong to it, so its position is the top of these.
    return layout.headers ? layout.headers->top : layout.top;
}

int rfInstanceRowAtY(const RFInstance& instance, int32_t y) {
    const RFDataBuffer& rows = instance.columns->primary;
    const RFStrip strip(instance);
    // A y above the strip counts as 0, one below it gives the last line, and without rows the
    // result is 0.
    int row = std::min(strip.firstLineBelow(std::max(y, 0)), std::max(0, rows.rowCount() - 1));
    // Trailers below a row belong to that row, group headers to the next one.
    for (int next = strip.nextLine(row); next < rows.rowCount() && rfInstanceRowPosition(instance, next) <= y;
         next = strip.nextLine(row))
        row = next;
    return row;
}

void rfInstanceComputeVisibleRows(RFInstance& instance) {
    const VisibleRows rows = findVisibleRows(instance);
    if (instance.units.isOnPaper()) // a row that fills two pages counts on the first alone
        instance.totals->pageChanged();
    // Scrolling within the same rows ends here, without telling the totals or sizing the grid
    // again.
    if (rows.first == instance.view.firstRow && rows.last == instance.view.lastRow)
        return;
    instance.view.firstRow = rows.first;
    instance.view.lastRow = rows.last;
    instance.totals->pageChanged();
    if (RFGridColumns* grid = rfLayoutOf(instance).gridColumns.get(); grid && grid->sizeToShownRows())
        rfRendererOf(instance).invalidateAll();
}

// Call this after the row has left the buffer: deletedRow then names the row that followed it.
// Rows deleted above the view would otherwise make its contents jump.
void rfInstanceKeepRowsInView(RFInstance& instance, int deletedRow) {
    RFView& view = instance.view;
    const RFDataBuffer& rows = instance.columns->primary;
    // With pages, or with rows side by side, the following rows move up into the gap, and the view needs no change.
    if (deletedRow >= view.firstRow || !rows.isRow(deletedRow) || instance.pages.isPaginated ||
        instance.rowsPerDetail > 1)
        return;
    // Until the next layout the gap between its neighbours tells how high it was.
    const int32_t above = deletedRow == 0 ? 0 : RFStrip(instance).lineBottom(deletedRow - 1);
    // If the row before ends at 40 and the one after still begins at 60, the height is 20, and a
    // scrollY of 100 becomes 80. A stale layout has no such gap to measure, so the designed height
    // stands in.
    const int32_t height = instance.isLayoutStale ? instance.units.toPixelsY(instance.report->detail->height)
                                                  : rows.layout(deletedRow).top - above;
    // Clamped so that scrollY does not fall below 0.
    view.scrollY -= std::clamp(height, 0, view.scrollY);
    --view.firstRow;
}

std::optional<CVRect> rfInstanceGetRowRect(const RFInstance& instance, int row) {
    if (!isInView(instance, row))
        return std::nullopt;
    const RFStrip strip(instance);
    const int line = strip.lineOf(row);
    const RFBandPlaces places = rfBandPlaces(instance);
    return CVRect{0, rfStripToClientY(instance, places, instance.columns->primary.layout(line).top),
                  instance.view.width, rfStripToClientY(instance, places, strip.lineBottom(line))};
}

std::optional<CVRect> rfInstanceGetLabelRect(const RFInstance& instance, int row) {
    const std::optional<CVRect> sheet = rfInstanceGetRowRect(instance, row);
    if (!sheet)
        return std::nullopt;
    CVRect label = rfLabelRect(*instance.report, row - RFStrip(instance).lineOf(row))
                       .moved(rfInstanceReportToClientX(instance, 0), sheet->top);
    label.bottom = std::min(label.bottom, sheet->bottom);
    return label;
}

std::optional<CVRect> rfInstanceGetObjectRect(RFInstance& instance, int row, const RFGob& object, bool isSecondPane) {
    constexpr RFBandKind kStandStill[] = {RFBandKind::header, RFBandKind::footer, RFBandKind::background,
                                          RFBandKind::foreground};
    // Bands that stand still, and objects that fill the display, have a place whatever row is
    // asked for.
    if (!isInView(instance, row) && !object.flags.has(RFObjectFlag::sizeToDisplay) &&
        !std::ranges::count(kStandStill, object.band->kind))
        return std::nullopt;
    return rfInstancePlaceOfObject(instance, row, object, isSecondPane);
}

// Works without a look at the visible range, so the place may lie outside of the window.
std::optional<CVRect> rfInstancePlaceOfObject(RFInstance& instance, int row, const RFGob& object, bool isSecondPane) {
    if (object.flags.has(RFObjectFlag::sizeToDisplay))
        return rfViewFillingRect(instance, isSecondPane);
    const RFBandPlaces places = rfBandPlaces(instance);
    int paintedRow = row;
    int32_t top = places.whole.top;
    switch (object.band->kind) {
    case RFBandKind::header:
        top = places.headers[rfHeaderPlace(*object.band)].top;
        break;
    case RFBandKind::footer:
        top = places.footer.top;
        break;
    case RFBandKind::background:
    case RFBandKind::foreground:
        break;
    default: {
        RFStrip strip(instance);
        const std::vector<RFStripBand>& bands = strip.bandsOfLine(strip.lineOf(row));
        const auto band = std::ranges::find(bands, object.band, &RFStripBand::band);
        // The band is not part of this row's line, so the object has no place there.
        if (band == bands.end())
            return std::nullopt;
        top = rfStripToClientY(instance, places, band->top);
        // The band may belong to another row than the one asked for, and the object must be
        // measured with the values of that row.
        paintedRow = band->row;
    }
    }
    rfLayoutOf(instance).sliding.beginRow();
    return rfObjectRowRect(instance, object, paintedRow)
        .moved(rfInstanceReportToClientX(instance, 0, isSecondPane), top);
}

// Gives the part of a cell that can be seen: cut at the edges of its pane, then beside each
// visible object of the foreground. Nothing is returned once no width is left.
std::optional<CVRect> rfInstanceGetColumnRect(RFInstance& instance, int row, const RFColumnGob& column,
                                              bool isSecondPane) {
    std::optional<CVRect> rect = rfInstanceGetObjectRect(instance, row, column, isSecondPane);
    if (!rect)
        return std::nullopt;
    if (!rfIsVisibleInLine(instance, column, RFStrip(instance).lineOf(row)))
        return std::nullopt;
    constexpr int kLeastHeight = 2;
    if (rect->height() == 0)
        rect->bottom += kLeastHeight;
    const CVRect pane = rfPaneRect(instance, isSecondPane);
    // The second pane leaves its first pixel free; in the first pane the left edge is not cut.
    rect->left = std::max(rect->left, isSecondPane ? pane.left + 1 : rect->left);
    rect->right = std::min(rect->right, pane.right);

    if (const RFBand* foreground = instance.report->foreground.get()) {
        for (const auto& object : foreground->objects) {
            if (!rfIsVisible(instance, *object, row))
                continue;
            // An object of the foreground has a place for any row, so the result can be used
            // without a test.
            const std::optional<CVRect> above = rfInstanceGetObjectRect(instance, row, *object, isSecondPane);
            const CVRect covered = InflateByBorder(instance, *above, object->GetBorderStyle(instance, row));
            // The rectangle shrinks from object to object, and each is compared with what the
            // earlier ones have left.
            if (covered.intersects(*rect) && !cutBeside(*rect, covered))
                return std::nullopt;
        }
    }
    // A column scrolled out of its pane has its edges crossed by the cuts above.
    return rect->left < rect->right ? rect : std::nullopt;
}
