/*
 * Finds what lies at a point of the window: the band, the row, the object, the edge to drag and
 * the mouse pointer to show. A search first finds the band by its height, then tests the objects
 * after taking the left edge of the pane and the top of the band off the point. The general hit
 * test looks into foreground, band and background, while the searches for items look only into the
 * detail band. Edges and pointer are read from the hit that the general test returns. Before
 * objects of a row are tested, a row pass is opened and sliding begins the row anew.
 */
#include "rf/engine/render/hit_test.h"

#include "platform/draw/color.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/tab_order.h"
#include "rf/engine/objects/kinds/line.h"
#include "rf/engine/render/band_places.h"
#include "rf/engine/render/grid/grid_columns.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/render/layout/sliding_objects.h"
#include "rf/engine/render/layout/strip.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/store/column_table.h"

#include <algorithm>
#include <cstdlib>

namespace {

// The rim by which isHit() enlarges a resizeable object and which rfEdgesAtPoint() takes off
// again, so both must use the same width. It is also the height of the strip at the end of a row.
int frameWidth() {
    return GetSystemMetrics(CVSystemMetric::frameWidth) + GetSystemMetrics(CVSystemMetric::paddedBorder);
}

constexpr int kReachOfLine = 8;

// A line is easily missed: up to 8 pixels beside it count, and 4 behind its ends.
bool isOnLine(RFInstance& instance, const RFLineGob& line, int row, CVPoint point) {
    // These are the ends as defined, before any sliding; isHit() moves the point to match.
    const CVPoint a{rfInstanceEvalCoordinate(instance, row, line.x1), rfInstanceEvalCoordinate(instance, row, line.y1)};
    const CVPoint b{rfInstanceEvalCoordinate(instance, row, line.x2), rfInstanceEvalCoordinate(instance, row, line.y2)};
    // A level line at 100 first becomes 99 to 101 and then 95 to 105. A range of 8 or more is left
    // as it is.
    const auto widened = [](int from, int to, int& low, int& high) {
        low = std::min(from, to);
        high = std::max(from, to);
        if (low == high) {
            --low;
            ++high;
        }
        if (high - low < kReachOfLine) {
            // The lower end is not pushed below 0 unless it was there already: 1 to 3 becomes 0 to
            // 7, not -3 to 7.
            low = std::max(low - kReachOfLine / 2, std::min(low, 0));
            high += kReachOfLine / 2;
        }
    };
    CVRect box;
    widened(a.x, b.x, box.left, box.right);
    widened(a.y, b.y, box.top, box.bottom);
    if (!box.contains(point))
        return false;
    // The 1 for level and upright lines avoids a division by zero below.
    const double dx = a.x == b.x ? 1 : b.x - a.x, dy = a.y == b.y ? 1 : b.y - a.y;
    const double across = std::abs(point.x - (a.x + dx * (point.y - a.y) / dy));
    const double along = std::abs(point.y - (a.y + dy * (point.x - a.x) / dx));
    // Measured level and upright, not at a right angle, and the smaller one decides. For a line
    // from 0,0 to 100,50, the point 50,30 is 10 off sideways and 5 off in height, so it hits.
    return std::min(across, along) <= kReachOfLine;
}

// The end of a line that the mouse can take. The middle third of the line is left for moving it as a whole.
RFEdges endOfLineAt(const CVRect& box, CVPoint point) {
    const bool isLeft = std::abs(point.x - box.left) < std::abs(point.x - box.right);
    const bool isTop = std::abs(point.y - box.top) < std::abs(point.y - box.bottom);
    const CVPoint end{isLeft ? box.left : box.right, isTop ? box.top : box.bottom};
    const int reach = std::min(kReachOfLine, std::max(box.width(), box.height()) / 3);
    const bool isNear = std::max(std::abs(point.x - end.x), std::abs(point.y - end.y)) <= reach;
    return isNear ? RFEdges{isLeft, isTop, !isLeft, !isTop} : RFEdges();
}

// `rect` is in coordinates of the band and may be filled even when the answer is false, so callers
// must use it only after a hit.
bool isHit(RFInstance& instance, const RFGob& object, CVPoint inBand, int row, CVRect& rect) {
    if (!rfIsVisibleInLine(instance, object, row))
        return false;
    rect = rfObjectRowRect(instance, object, row);
    if (object.kind == RFObjectKind::line) {
        // Undoes the sliding: if a line defined at 50 was drawn at 30, a click at 35 is tested as
        // 55.
        const CVPoint slid{inBand.x - rect.left + object.GetX(instance, row),
                           inBand.y - rect.top + object.GetY(instance, row)};
        return isOnLine(instance, static_cast<const RFLineGob&>(object), row, slid);
    }
    // The enlarged box is also what the caller gets, so the rim outside an object can be grabbed.
    if (object.flags.has(RFObjectFlag::resizeable))
        rect = rect.grown(frameWidth(), frameWidth());
    return rect.contains(inBand);
}

// The band below a point and where it begins.
struct BandHit {
    // Without a band below the point, the band stays null and the row -1. Top and bottom are in
    // client coordinates.
    RFBand* band = nullptr;
    int row = -1;
    int32_t top = 0, bottom = 0;
};

// Header and footer have no row of their own; they get the first and the last row in view. Each
// band includes its top but not its bottom, so a point between two neighbours belongs to one only.
BandHit findBand(const RFInstance& instance, const RFBandPlaces& places, int32_t y) {
    const RFRowframe& report = *instance.report;
    for (size_t i = 0; i < places.headers.size(); ++i)
        if (y >= places.headers[i].top && y < places.headers[i].bottom)
            return {report.headers[i].get(), instance.view.firstRow, places.headers[i].top, places.headers[i].bottom};
    if (y >= places.footer.top && y < places.footer.bottom)
        return {report.footer.get(), instance.view.lastRow, places.footer.top, places.footer.bottom};
    BandHit hit;
    if (y < places.rows.top || y >= places.rows.bottom)
        return hit;
    // Asks for a strip one pixel high, which finds the band at that height. If none is reported
    // there, the hit stays empty.
    const int32_t onStrip = rfClientToStripY(instance, places, y);
    rfForEachStripBand(instance, onStrip, onStrip + 1, [&](const RFStripBand& band) {
        hit = {band.band, band.row, rfStripToClientY(instance, places, band.top),
               rfStripToClientY(instance, places, band.bottom)};
    });
    return hit;
}

bool isInView(const RFInstance& instance, CVPoint point) {
    return CVRect{0, 0, instance.view.width, instance.view.marginTop + instance.view.height}.contains(point);
}

// The row whose label is at the point, on the sheet of labels that begins with `firstRow`. -1 between the labels.
int rowOfLabelAt(const RFInstance& instance, int firstRow, CVPoint point) {
    // All labels side by side in one line are tried, starting with the row at which the line
    // begins.
    for (int row = firstRow, end = firstRow + RFStrip(instance).rowsInLine(firstRow); row < end; ++row)
        if (const std::optional<CVRect> label = rfInstanceGetLabelRect(instance, row); label && label->contains(point))
            return row;
    return -1;
}

bool isDetail(const BandHit& hit) {
    return hit.band && hit.band->kind == RFBandKind::detail;
}

// The row at a point in the band. On a sheet of labels, that of the label.
int rowAt(const RFInstance& instance, const BandHit& hit, CVPoint point) {
    const bool isSheet = isDetail(hit) && instance.presentation == RFPresentation::label;
    return isSheet ? rowOfLabelAt(instance, hit.row, point) : hit.row;
}

// Whether the point is where the last line would have items if it had as many rows as the others.
bool isBehindLastRow(RFInstance& instance, const BandHit& hit, CVPoint inBand) {
    const int rowCount = instance.columns->primary.rowCount();
    // With 10 rows, 3 to a line and the last line starting at row 9, an item in the second place
    // would show row 10, which does not exist. Only a point within such an item counts.
    return hit.row + instance.rowsPerDetail > rowCount && std::ranges::any_of(hit.band->objects, [&](const auto& item) {
               return hit.row + rfPlaceInLine(*item) >= rowCount &&
                      rfObjectRowRect(instance, *item, hit.row).contains(inBand);
           });
}

// Hosts know the objects of the definition, not their copies on a sheet of labels.
RFGob* asDefined(RFGob* object) {
    return object && object->labelOriginal ? object->labelOriginal : object;
}

// An empty item that sizes itself has no height. It can still be clicked in the space where its text would be, and any
// item in the air within its frame.
std::optional<RFItemHit> itemAroundPoint(RFInstance& instance, CVPoint point) {
    // The last resort when neither an item nor a grid cell was hit. The first item in the band
    // whose room holds the point wins.
    const BandHit below = isInView(instance, point) ? findBand(instance, rfBandPlaces(instance), point.y) : BandHit();
    if (!isDetail(below))
        return std::nullopt;
    const int32_t left = rfInstanceReportToClientX(instance, 0, rfIsInSecondPane(instance, point));
    const RFRowPass pass(*instance.columns);
    rfLayoutOf(instance).sliding.beginRow();
    const CVSize air = rfAirOfField(instance);
    for (const auto& object : below.band->objects) {
        // Without air around fields, only items that size their height can have room beyond what
        // is drawn.
        const bool hasRoomAround = air.width > 0 || object->flags.has(RFObjectFlag::heightAutosize);
        if (object->kind != RFObjectKind::column || !hasRoomAround || !rfIsTabStop(*object) ||
            !rfIsVisibleInLine(instance, *object, below.row))
            continue;
        CVRect room = rfObjectRowRect(instance, *object, below.row).moved(left, below.top);
        // Gives an item that shrank to nothing its own height back, while one that grew taller
        // keeps its size.
        room.bottom = std::max(room.bottom, room.top + object->GetHeight(instance, below.row));
        if (room.grown(air.width, air.height).contains(point))
            return RFItemHit{below.row + rfPlaceInLine(*object), static_cast<RFColumnGob*>(object.get())};
    }
    return std::nullopt;
}

// Where objects overlap, the first one in the band gets the click, unless a button lies in front of it, or a column in
// front of a button.
bool takesClicksOf(const RFGob& first, const RFGob& inFront) {
    return inFront.kind == RFObjectKind::button ||
           (first.kind == RFObjectKind::button && inFront.kind == RFObjectKind::column);
}

// The object of a band whose corner stands at `origin`. Lines are hit beside them, too, and group boxes only where
// nothing else is.
RFGob* rfInstanceObjectAtPoint(RFInstance& instance, const RFBand& band, CVPoint point, CVPoint origin, int row,
                               CVRect& rect) {
    const RFRowPass pass(*instance.columns);
    const CVPoint inBand{point.x - origin.x, point.y - origin.y};
    rfLayoutOf(instance).sliding.beginRow();
    RFGob* hit = nullptr;
    // Group boxes get a turn of their own, and only if the first turn found nothing; otherwise one
    // that comes earlier in the band would take the clicks of what lies inside it.
    for (const bool wantsGroupBox : {false, true}) {
        for (const auto& object : band.objects) {
            CVRect found;
            // Once something is hit, a later object is looked at only if it may take the click: a
            // button in front of a text wins, and a column in front of that button wins again. The
            // test of the position comes last.
            if ((object->kind == RFObjectKind::groupBox) != wantsGroupBox || (hit && !takesClicksOf(*hit, *object)) ||
                rfInstanceObjectDisabled(instance, *object, row) || !isHit(instance, *object, inBand, row, found))
                continue;
            // Set only for a real hit, so a later object that is missed cannot spoil the box of
            // the one found before.
            rect = found.moved(origin.x, origin.y);
            hit = object.get();
        }
        if (hit)
            break;
    }
    return hit;
}

} // namespace

// A split at 0 means there is one pane. The pixel at the split itself still belongs to the first.
bool rfIsInSecondPane(const RFInstance& instance, CVPoint point) {
    return instance.view.splitX > 0 && point.x > instance.view.splitX;
}

RFHit rfInstanceHitTest(RFInstance& instance, CVPoint point) {
    if (!isInView(instance, point))
        return {};
    const RFBandPlaces places = rfBandPlaces(instance);
    const BandHit below = findBand(instance, places, point.y);
    RFHit hit;
    hit.band = below.band;
    // May be -1, between labels or where there is no band.
    hit.row = rowAt(instance, below, point);
    // Foreground and background are tested even where no band lies, and their expressions need a
    // row, so -1 becomes 0.
    const int row = std::max(0, below.row);
    const int32_t left = rfInstanceReportToClientX(instance, 0, rfIsInSecondPane(instance, point));
    const auto lookInto = [&](const RFBand* band, int32_t top) {
        // The first object found ends the search, so the order of the three calls below decides
        // what lies on top.
        if (band && !hit.object)
            hit.object = rfInstanceObjectAtPoint(instance, *band, point, {left, top}, row, hit.rect);
    };
    lookInto(instance.report->foreground.get(), places.whole.top);
    lookInto(below.band, below.top);
    lookInto(instance.report->background.get(), places.whole.top);

    // When a line shows several rows, the place of the object tells which one was meant. An object
    // of the foreground or background leaves the row of the band as it is.
    if (hit.object && hit.object->band == below.band && below.row >= 0)
        hit.row = below.row + rfPlaceInLine(*hit.object);
    if (!hit.object && isDetail(below) && isBehindLastRow(instance, below, {point.x - left, point.y - below.top}))
        hit.row = -1;
    // Comes after the row is known, because the place in the line is read from the copy that was
    // hit.
    hit.object = asDefined(hit.object);
    // The lowest pixels of a detail band, where its height can be dragged, but only if no object
    // lies there.
    hit.isAtRowEnd = isDetail(below) && !hit.object && instance.report->settings.grid.rowResize != 0 &&
                     point.y >= below.bottom - frameWidth();
    return hit;
}

// Points above or below the rows give the first or last row in view, so a drag that leaves the
// rows still has one. Without rows it is -1.
int rfInstanceRowAtPoint(RFInstance& instance, CVPoint point) {
    const RFDataBuffer& rows = instance.columns->primary;
    if (rows.rowCount() == 0)
        return -1;
    const RFBandPlaces places = rfBandPlaces(instance);
    if (point.y < places.rows.top)
        return instance.view.firstRow;
    if (point.y >= places.rows.bottom)
        return instance.view.lastRow;
    const BandHit below = findBand(instance, places, point.y);
    // On labels, a point without a band ends here too and gives -1 instead of the nearest row.
    if (below.band || instance.presentation == RFPresentation::label)
        return rowAt(instance, below, point);
    // Behind the last row of a page or of the report
    int row = std::min(instance.view.lastRow, rows.rowCount() - 1);
    // Goes back to the last row that begins at or above the point: with tops at 100, 140 and 180,
    // a point at 150 gives the row at 140. It stops at the first row in view.
    while (row > instance.view.firstRow && rfStripToClientY(instance, places, rows.layout(row).top) > point.y)
        --row;
    return row;
}

// Considers columns only, and only within their own box without any rim. If none is there, the row
// is still returned, with a null column.
RFItemHit rfInstanceFindObjectAtPoint(RFInstance& instance, CVPoint point) {
    const BandHit below = isInView(instance, point) ? findBand(instance, rfBandPlaces(instance), point.y) : BandHit();
    if (!isDetail(below))
        return {};
    const int32_t left = rfInstanceReportToClientX(instance, 0, rfIsInSecondPane(instance, point));
    const RFRowPass pass(*instance.columns);
    rfLayoutOf(instance).sliding.beginRow();
    for (const auto& object : below.band->objects)
        if (object->kind == RFObjectKind::column && rfIsVisibleInLine(instance, *object, below.row) &&
            rfObjectRowRect(instance, *object, below.row).moved(left, below.top).contains(point))
            return {below.row + rfPlaceInLine(*object), static_cast<RFColumnGob*>(asDefined(object.get()))};
    return {rowAt(instance, below, point), nullptr};
}

// Takes the whole height of the row as the cell, so a point below a short item still finds its
// column. Null when there are no grid columns or the row has no place in the window.
RFDataGob* rfGridObjectAtPoint(RFInstance& instance, int row, CVPoint point, const RFGob* pressed) {
    const RFGridColumns* grid = rfLayoutOf(instance).gridColumns.get();
    const std::optional<CVRect> line = grid ? rfInstanceGetRowRect(instance, row) : std::nullopt;
    // The rim of a cell is where the mouse begins to select cells.
    const int rim = instance.report->selectsByMouse() && !rfFormHabits(instance).cellsAreMarkedAsText() ? 3 : 0;
    if (!line || point.y < line->top + rim || point.y > line->bottom - rim)
        return nullptr;
    const int32_t x = point.x - rfInstanceReportToClientX(instance, 0, rfIsInSecondPane(instance, point));
    for (const RFGridColumn& column : grid->shown()) {
        // With a rim of 3, a column at 100 that is 40 wide answers from 103 to 137.
        const int32_t left = rfObjectRowX(instance, *column.object, row) + rim;
        const int32_t right = left + column.object->GetWidth(instance, row) - 2 * rim;
        // A column with just one position left between its rims is passed over, except for the
        // first one shown.
        if (x < left || x > right || (left == right && &column != grid->shown().data()))
            continue;
        // With a pressed object, it matters whether that one is in the tab order; without one,
        // only a computed field counts by itself.
        const bool counts =
            pressed ? rfTabSequence(*pressed) != kNotInTabOrder : column.object->kind == RFObjectKind::compute;
        // The first column at this position decides. If it does not count, the answer is null and
        // no other is tried.
        return counts || rfFormHabits(instance).cellsAreMarkedAsText() || instance.isDropDownChild ? column.object
                                                                                                   : nullptr;
    }
    return nullptr;
}

// Tries three things in turn: the item right at the point, the grid cell around it, and an item
// whose surrounding air holds the point. Whatever is found must then be a tab stop and open for
// input.
std::optional<RFItemHit> rfInstanceFindEditableColumnAtPoint(RFInstance& instance, CVPoint point,
                                                             const RFGob* pressed) {
    RFItemHit hit = rfInstanceFindObjectAtPoint(instance, point);
    // A computed cell cannot be edited, so it leaves the column null and the search goes on.
    if (RFDataGob* cell = hit.column ? nullptr : rfGridObjectAtPoint(instance, hit.row, point, pressed))
        hit.column = cell->kind == RFObjectKind::column ? static_cast<RFColumnGob*>(cell) : nullptr;
    // If nothing is found here either, the former hit stays, with its row.
    if (!hit.column)
        hit = itemAroundPoint(instance, point).value_or(hit);
    const std::vector<RFGob*> stops = rfTabStops(*instance.report);
    // Also the only guard before the column is used below: a null one has to end here, so the list
    // of stops must not contain null.
    if (std::ranges::find(stops, hit.column) == stops.end())
        return std::nullopt;
    const RFColumnTable& table = *instance.columns;
    // The item being edited passes even if it is protected by now. For any other, the protection
    // is evaluated for the row that was hit.
    const bool isCurrent = table.currentRow == hit.row && table.currentColumn == hit.column->column;
    if (!isCurrent && rfInstanceEvalInteger(instance, hit.row, hit.column->protect) != 0)
        return std::nullopt;
    return hit;
}

RFEdges rfEdgesAtPoint(const RFHit& hit, CVPoint point) {
    const CVRect& rect = hit.rect;
    if (!hit.object || !hit.object->flags.has(RFObjectFlag::resizeable))
        return {};
    if (hit.object->kind == RFObjectKind::line)
        return endOfLineAt(rect, point);
    // isHit() enlarged this box by the same rim, so what is left after shrinking is the object
    // itself. A point in there moves the object and takes no edge.
    if (rect.grown(-frameWidth(), -frameWidth()).contains(point))
        return {};
    constexpr int kCorner = 17; // as large as the buttons of a window's title
    // An object with a box 30 pixels wide has corners of 10, so a middle part remains from which a
    // single edge can be taken.
    const int across = std::min(kCorner, rect.width() / 3), down = std::min(kCorner, rect.height() / 3);
    // On the upper rim of a box 300 wide, a point 10 from the left takes left and top together,
    // and one at 150 only the top.
    return {point.x < rect.left + across, point.y < rect.top + down, point.x >= rect.right - across,
            point.y >= rect.bottom - down};
}

// Asks the object first, then its band, then the report; an empty name passes the question on.
// Object and band are evaluated for the row that was hit, or row 0 if there is none, and the
// report for the current row.
std::u16string rfInstancePointerForHit(RFInstance& instance, const RFHit& hit) {
    const auto named = [&](const RFProperty& pointer, int row) {
        return std::u16string(rfInstanceEvalPointer(instance, std::max(0, row), pointer));
    };
    std::u16string name;
    if (hit.object)
        name = named(hit.object->pointer, hit.row);
    if (name.empty() && hit.band)
        name = named(hit.band->pointer, hit.row);
    return name.empty() ? named(instance.report->settings.pointer, instance.columns->currentRow) : name;
}
