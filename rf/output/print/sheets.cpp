/*
 * Divides a report into sheets of paper and moves its view from one to the next. use() gives the
 * view the size of a sheet and sets the page height; the caller then lays out the rows, and after
 * that the sheets can be counted and turned to. Downwards a sheet is a piece of one long strip of
 * rows, stripPerSheet() high; across, it is usableWidth() wide. paint() shows the piece that
 * turnTo() chose, one newspaper column after the other, and Column narrows the shared view for
 * each of them.
 */
#include "rf/output/print/sheets.h"

#include "rf/engine/render/band_places.h"
#include "rf/engine/render/direction.h"
#include "rf/engine/render/grid/grid_columns.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/render/layout/nested_layout.h"
#include "rf/engine/render/layout/nested_width.h"
#include "rf/engine/render/layout/strip.h"
#include "rf/engine/render/paint/marks/warnings.h"
#include "rf/engine/render/paint_service.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/engine/render/tree_geometry.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/print/paper.h"

#include <algorithm>
#include <ranges>
#include <utility>

namespace {
bool isOnEachPage(const RFBand& band) {
    using enum RFBandKind;
    return band.kind == header || band.kind == footer || band.kind == background || band.kind == foreground;
}

// Rounds up, and gives at least one sheet: 7 pages at 3 to a sheet take (7 + 2) / 3 = 3 sheets,
// and no length at all still takes 1.
int sheetsFor(int64_t length, int64_t perSheet) {
    return perSheet > 0 ? int(std::max<int64_t>(1, (length + perSheet - 1) / perSheet)) : 1;
}
} // namespace

void RFSheets::use(const CVDeviceMetrics& sheet) {
    RFUnits& units = m_instance.units;
    if (units.printerX != sheet.dpiX || units.printerY != sheet.dpiY)
        ++m_instance.metricsGeneration;
    units.printerX = sheet.dpiX;
    units.printerY = sheet.dpiY;

    const RFMargins margins = rfDeviceMargins(m_instance, sheet);
    RFView& view = m_instance.view;
    view.marginLeft = margins.left;
    view.marginTop = margins.top;
    view.marginRight = margins.right;
    view.marginBottom = margins.bottom;
    // This is the right edge and not a width, as the left margin stays in it. A sheet of 2000 with
    // margins of 100 gets 1900 here, and usableWidth() makes 1800 of that.
    view.width = sheet.size.width - margins.right;
    view.height = sheet.size.height - margins.top - margins.bottom;
    view.splitX = view.secondScrollX = 0;
    m_instance.pages.pageHeight = rfBandPlaces(m_instance).rows.height();

    RFGridColumns* grid = rfLayoutOf(m_instance).gridColumns.get();
    if (grid)
        grid->breakAtSheets(0);
    else if (m_instance.report)
        rfInstanceComputeContentWidth(m_instance); // Modify only ever widens it
    rfInstanceGuessNestedReportWidth(m_instance);
    // With newspaper columns the sheet's width is shared out by columnWidth(), so neither the room
    // for rounding nor breaks across sheets apply. Nested reports then wait for the caller's
    // fitNestedReports().
    if (columnCount() > 1)
        return;
    makeRoomForRounding();
    // Comes after makeRoomForRounding(), which may still widen the view and with it the usable
    // width.
    if (grid)
        grid->breakAtSheets(usableWidth());
    fitNestedReports();
}

void RFSheets::fitNestedReports() {
    rfInstanceFitNestedReportWidth(m_instance);
}

// Objects that end at the right margin get from it the pixels that rounding took from them.
void RFSheets::makeRoomForRounding() {
    const RFUnits& units = m_instance.units;
    const int32_t overrun = units.toPixelsX(m_instance.contentWidth) - usableWidth();
    const int32_t uneven = units.kind == RFUnitKind::pixels ? 0 : 1; // place and width of an object are rounded apart
    // Content of 1801 on a usable 1800, with a rounding of 2 and a wide margin, overruns by 1 and
    // widens the view by 2, which saves a second sheet for a stray pixel. An overrun of 50 is more
    // than rounding explains and is left to go on to the next sheet.
    if (overrun + uneven > 0 && overrun <= std::min(rfRoundingOnPaper(units.printerX), m_instance.view.marginRight + 1))
        m_instance.view.width += overrun + uneven;
}

int RFSheets::columnCount() const {
    return m_instance.report ? std::max<int>(m_instance.report->settings.print.columns, 1) : 1;
}

int32_t RFSheets::usableWidth() const {
    return std::max(m_instance.view.width - m_instance.view.marginLeft, 1);
}

int RFSheets::percentThatFitsAcross() {
    if (RFGridColumns* const grid = rfLayoutOf(m_instance).gridColumns.get())
        grid->breakAtSheets(0);
    const int64_t content = m_instance.units.toPixelsX(m_instance.contentWidth);
    // Content of 2400 on a usable 1800 gives 75, and content of 900 gives 200, so the result may
    // be above 100. It is at least 1.
    return int(std::max<int64_t>(int64_t(usableWidth()) * 100 / std::max<int64_t>(content, 1), 1));
}

void RFSheets::warnOfCutColumns() const {
    if (columnCount() > 1)
        rfWarnOfCutColumns(m_instance, columnWidth());
}

int32_t RFSheets::columnWidth() const {
    const int32_t asked = m_instance.units.toPixelsX(m_instance.report->settings.print.columnsWidth);
    // Without a width in the settings the columns share the sheet evenly: 1800 for three gives 600
    // each. A wider wish is cut to the usable width.
    return std::clamp(asked > 0 ? asked : usableWidth() / columnCount(), 1, usableWidth());
}

int RFSheets::countDown() const {
    const bool hasPages = m_instance.columns->primary.rowCount() > 0 && m_instance.pages.pageHeight > 0;
    return hasPages ? sheetsFor(m_instance.pages.count(), columnCount()) : 1;
}

int RFSheets::countAcross() const {
    return m_instance.layout->sheetsAcross();
}

int32_t RFSheets::stripPerSheet() const {
    return int32_t(std::clamp<int64_t>(int64_t(m_instance.pages.pageHeight) * columnCount(), 1, INT32_MAX));
}

int RFSheets::sheetOfRow(int row) const {
    const RFDataBuffer& rows = m_instance.columns->primary;
    // With pages of 3000 and two columns a sheet takes 6000 of the strip, so a row at 13000 is on
    // sheet 2, the third. A number that is no row gives sheet 0.
    return rows.isRow(row) ? rows.layout(row).top / stripPerSheet() : 0;
}

bool RFSheets::startsCount(int down) const {
    const RFDataBuffer& buffer = m_instance.columns->primary;
    const int64_t top = int64_t(down) * stripPerSheet();
    const auto rows = std::views::iota(0, buffer.rowCount());
    // A binary search for the first row that ends below the sheet's top, which needs rows laid out
    // in order downwards. A row that ends exactly at the top belongs to the sheet before.
    const auto next = std::ranges::partition_point(
        rows, [&](int row) { return buffer.layout(row).top + buffer.layout(row).height <= top; });
    if (next == rows.end())
        return down == 0;
    const RFRowLayout& row = buffer.layout(*next);
    // The page less groupPage has to be the first page of this sheet: with three columns, sheet 2
    // begins with page 6, so a row with page 6 and groupPage 0 starts a count. Rich text goes by
    // whether the row begins right at the sheet's top.
    return m_instance.presentation == RFPresentation::richText ? row.top == top
                                                               : row.page - row.groupPage == down * columnCount();
}

// A right-to-left report begins with its right end, at the right margin of the paper.
int32_t RFSheets::leftOf(int across) const {
    if (columnCount() > 1 || !rfRunsFromRight(m_instance))
        return across * usableWidth();
    const int32_t content = m_instance.units.toPixelsX(m_instance.contentWidth);
    const int32_t width = rfIsMirrored(m_instance) ? std::max(content, usableWidth()) : content;
    // Content of 4000 on a usable 1800 starts at 2200 for sheet 0, at 400 for sheet 1 and at -1400
    // for sheet 2. The last one is negative, which leaves the empty part of the paper on the left.
    return width - (across + 1) * usableWidth();
}

void RFSheets::turnTo(int down, int across) {
    RFView& view = m_instance.view;
    view.sheetAcross = across;
    if (RFGridColumns* const grid = rfLayoutOf(m_instance).gridColumns.get())
        grid->turnToSheet(across);
    view.scrollX = leftOf(across);
    view.scrollY = int32_t(std::min<int64_t>(int64_t(down) * stripPerSheet(), INT32_MAX));
    // Last, because the visible rows depend on the scroll position set above.
    rfInstanceComputeVisibleRows(m_instance);
}

bool RFSheets::isReached(int across) const {
    if (across == 0 || m_instance.report->nestedReports.empty())
        return true;
    const int32_t left = across * usableWidth(), top = m_instance.view.scrollY, bottom = top + stripPerSheet();
    bool isReached = false;
    m_instance.report->forEachObject([&](const RFGob& object) {
        // Objects of these bands repeat on every page, so they are tested apart from the strip of
        // rows, where they would be found at one place at most.
        isReached |= isOnEachPage(*object.band) && rfRightOnPaper(m_instance, object, m_instance.view.firstRow) > left;
    });
    rfForEachStripBand(m_instance, top, bottom, [&](const RFStripBand& band) {
        for (const auto& object : band.band->objects) {
            int32_t y = band.top + rfObjectRowY(m_instance, *object, band.row);
            // An object that starts a page moves to the top of the next sheet: with 3000 to a
            // sheet, 3500 is 500 into it and becomes 6000. One that is already at a sheet's top
            // stays.
            if (const int32_t onPage = y % stripPerSheet(); onPage > 0 && rfStartsPage(*object, band.row))
                y += stripPerSheet() - onPage;
            isReached |= rfRightOnPaper(m_instance, *object, band.row) > left && y < bottom &&
                         y + rfObjectRowHeight(m_instance, *object, band.row) > top;
        }
    });
    return isReached;
}

int RFSheets::columnAt(int32_t x) const {
    // With a margin of 100 and columns 600 wide, an x of 750 gives 650 / 600 = 1, which is column
    // 2. Places outside the columns count for the nearest one.
    return std::clamp((x - m_instance.view.marginLeft) / columnWidth(), 0, columnCount() - 1) + 1;
}

// Newspaper columns stand side by side; each goes on where the one before it ended.
RFSheets::Column::Column(const RFSheets& sheets, int number)
    : m_instance(sheets.m_instance), m_left(m_instance.view.marginLeft), m_right(m_instance.view.width),
      m_top(m_instance.view.scrollY) {
    if (sheets.columnCount() == 1)
        return;
    const int64_t left = m_left + int64_t(number - 1) * sheets.columnWidth();
    const int64_t top = m_top + int64_t(number - 1) * m_instance.pages.pageHeight;
    // The first column is used even without rows. A later one needs room before the right margin
    // and a part of the strip that is left.
    m_isUsed = number == 1 || (left < m_right && top < m_instance.pages.totalHeight);
    if (m_isUsed)
        show(number, int32_t(left), std::min(int32_t(left) + sheets.columnWidth(), m_right), int32_t(top));
}

RFSheets::Column::~Column() {
    // printColumn is above 0 only while show() has narrowed the view; a single or unused column
    // has nothing to put back.
    if (m_instance.view.printColumn > 0)
        show(0, m_left, m_right, m_top);
}

void RFSheets::Column::show(int number, int32_t left, int32_t right, int32_t top) {
    RFView& view = m_instance.view;
    view.printColumn = number;
    view.marginLeft = left;
    view.width = right;
    view.scrollY = top;
    rfInstanceComputeVisibleRows(m_instance);
}

void RFSheets::paint(CVDevice& device, const Painter& painter) {
    CVRect seen = device.clipBounds();
    if (columnCount() > 1)
        seen.left = 0; // a title in the first column may reach into the others
    for (int number = 1; number <= columnCount(); ++number) {
        // Lives for one turn of the loop, so that the view is whole again when the next column
        // reads its margins and scroll position.
        const Column column(*this, number);
        // Later columns lie further right and further down the strip, so they would not be used
        // either.
        if (!column.isUsed())
            return;
        if (painter)
            painter(m_instance, device);
        else
            rfPaintReport(m_instance, device, seen);
    }
}
