/*
 * Finds where the objects of a band stand in one row once their neighbours have their real size,
 * and how high growing objects become. Lists of neighbours come from the defined rectangles and
 * are kept until forgetNeighbours() or a new metricsGeneration; the measures hold for one pass and
 * one row, so beginRow() has to come before a row is measured anew. slideUpY() and slideLeftX()
 * pick the neighbour that reaches furthest and keep the defined distance to it, and slideUpY()
 * then lets pushToNextPage() correct the result. Rows noted as low skip the measuring in
 * autoHeight().
 */
#include "rf/engine/render/layout/sliding_objects.h"

#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/render/layout/nested_layout.h"
#include "rf/engine/render/layout/strip.h"
#include "rf/engine/render/layout/text_over_pages.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"

#include <algorithm>
#include <utility>

namespace {

// Absurd sizes add up along a chain of sliding objects.
int32_t withinReach(int32_t pixels) {
    return std::clamp(pixels, -kTallestBand, kTallestBand);
}

bool mayBeNeighbours(const RFGob& a, const RFGob& b) {
    return &a != &b && a.slideGroup == b.slideGroup;
}

// The objects of a label share their row, wherever the sheet begins and whether or not the rows are laid out.
bool isNeighbourShown(RFInstance& instance, const RFGob& neighbour, int firstRow) {
    // An object without labelOriginal is tested for the whole line. A label copy needs its own
    // row: in the last line of a sheet there may be no row left for its place.
    if (!neighbour.labelOriginal)
        return rfIsVisibleInLine(instance, neighbour, firstRow);
    return instance.columns->primary.isRow(firstRow + rfPlaceInLine(neighbour)) &&
           rfIsVisible(instance, neighbour, rfRowMeantBy(neighbour, firstRow));
}

bool slidesUp(const RFGob& object) {
    return object.flags.hasAny({RFObjectFlag::slideUpAllAbove, RFObjectFlag::slideUpDirectlyAbove});
}

// Boxes that touch as defined do so at every resolution, however their edges are rounded.
bool endsAbove(RFInstance& instance, int row, const RFGob& upper, const RFGob& lower) {
    // The pixel edges are tried first. If rounding makes them overlap by a pixel, the defined
    // units decide, so a box with y 100 and height 50 still ends above one with y 150.
    if (upper.GetY(instance, row) + upper.GetHeight(instance, row) <= lower.GetY(instance, row))
        return true;
    // Lines are not boxes, so the casts below must not be reached for them.
    if (upper.kind == RFObjectKind::line || lower.kind == RFObjectKind::line)
        return false;
    const auto units = [&](const RFProperty& length) { return int64_t(rfInstanceEvalInteger(instance, row, length)); };
    const auto& box = static_cast<const RFBoxGob&>(upper);
    return units(box.y) + units(box.height) <= units(static_cast<const RFBoxGob&>(lower).y);
}

} // namespace

// The new generation also invalidates what the rows remember in lowItemsFor, without a walk over
// all rows.
void RFSlidingObjects::forgetNeighbours() {
    m_states.clear();
    m_lastRow = {};
    ++m_generation;
}

// Runs before a state or a row's note is used, so that neither outlives a change of the metrics.
void RFSlidingObjects::followMetrics() {
    if (std::exchange(m_metricsGeneration, m_instance.metricsGeneration) != m_instance.metricsGeneration)
        forgetNeighbours();
}

RFSlidingObjects::State& RFSlidingObjects::stateOf(const RFGob& object) {
    followMetrics();
    return m_states[&object];
}

RFSlidingObjects::Measures& RFSlidingObjects::measuresOf(const RFGob& object, int row) {
    Measures& measures = stateOf(object).measures;
    // Another pass or row empties x, y and height together; the lists of neighbours in the same
    // state stay.
    if (measures.pass != m_pass || measures.row != row)
        measures = {m_pass, row};
    return measures;
}

RFSlidingObjects::Neighbours RFSlidingObjects::neighboursAbove(const RFGob& object, int row) {
    // The list is a copy, because measuring the neighbours later can change the states while the
    // caller still walks over it.
    if (const std::optional<Neighbours>& known = stateOf(object).above)
        return *known;
    const RFRect own = rfDefinedRect(m_instance, object, row);
    Neighbours above;
    bool isDefinedBefore = true;
    for (const auto& other : object.band->objects) {
        // Stays true up to the object itself and is false for everything defined after it.
        isDefinedBefore &= other.get() != &object;
        if (!mayBeNeighbours(object, *other) || !endsAbove(m_instance, row, *other, object))
            continue;
        // Of lines that may be empty and slide from one place, the first in the definition is the upper one.
        if (!isDefinedBefore && slidesUp(*other) && endsAbove(m_instance, row, object, *other))
            continue;
        const RFRect rect = rfDefinedRect(m_instance, *other, row);
        // With slideUpAllAbove the horizontal position does not matter. Otherwise the two must
        // overlap in width, and edges that just meet count as overlap.
        if (object.flags.has(RFObjectFlag::slideUpAllAbove) || (rect.right >= own.left && rect.left <= own.right))
            above.push_back(other.get());
    }
    // If nothing above can change its height, the list is emptied and the object keeps its defined
    // place, even in rows where those neighbours are hidden.
    if (std::ranges::none_of(above, [](const RFGob* other) { return other->flags.has(RFObjectFlag::heightAutosize); }))
        above.clear();
    stateOf(object).above = above;
    return above;
}

RFSlidingObjects::Neighbours RFSlidingObjects::neighboursLeft(const RFGob& object, int row) {
    if (const std::optional<Neighbours>& known = stateOf(object).left)
        return *known;
    const RFRect own = rfDefinedRect(m_instance, object, row);
    Neighbours left;
    for (const auto& other : object.band->objects) {
        if (!mayBeNeighbours(object, *other))
            continue;
        const RFRect rect = rfDefinedRect(m_instance, *other, row);
        // The other object must end strictly left of this one and share some height with it, where
        // touching edges are enough. One that lies wholly left of the band's edge is ignored.
        if (rect.right < own.left && rect.right >= 0 && rect.bottom >= own.top && rect.top <= own.bottom)
            left.push_back(other.get());
    }
    stateOf(object).left = left;
    return left;
}

void RFSlidingObjects::noteLowItems(int row, bool areLow) {
    // Generations count from 1, so 0 marks a row that must be measured. The cached answer goes
    // too, since it may be about this very row.
    m_instance.columns->primary.layout(row).lowItemsFor = areLow ? m_generation : 0;
    m_lastRow = {};
}

// Needs the heights that autoHeight() stored for this row in the current pass. A growing column
// that was not measured has no height, differs from its line height and keeps the row from being
// noted.
void RFSlidingObjects::noteHeights(const RFBand& detail, int row) {
    const auto isLow = [&](const auto& object) {
        if (object->kind != RFObjectKind::column || !object->flags.has(RFObjectFlag::heightAutosize) ||
            object->isLeftOut || rfIsHiddenByDesign(*object))
            return true;
        const std::optional<int32_t> line = static_cast<const RFColumnGob&>(*object).heightOfOneLine(m_instance, row);
        return !line || measuresOf(*object, row).height == line;
    };
    if (std::ranges::all_of(detail.objects, isLow))
        m_instance.columns->primary.layout(row).lowItemsFor = m_generation;
}

bool RFSlidingObjects::isLowItem(const RFGob& object, int row) {
    const RFDataBuffer& rows = m_instance.columns->primary;
    if (object.kind != RFObjectKind::column || object.band->kind != RFBandKind::detail || !rows.isRow(row))
        return false;
    followMetrics();
    // The answer is the same for all columns of a row, so the row is looked up once per pass.
    if (m_lastRow.pass != m_pass || m_lastRow.row != row)
        m_lastRow = {m_pass, row, rows.layout(row).lowItemsFor == m_generation};
    return m_lastRow.isLow;
}

int32_t RFSlidingObjects::autoHeight(const RFGob& object, int row) {
    if (isLowItem(object, row))
        if (const auto line = static_cast<const RFColumnGob&>(object).heightOfOneLine(m_instance, row))
            return *line;
    if (const std::optional<int32_t> known = measuresOf(object, row).height)
        return *known;
    const int32_t height = withinReach(std::max(0, object.GetAutoHeight(m_instance, row)));
    // The entry is looked up again, because GetAutoHeight() may have measured other objects or
    // cleared the states.
    measuresOf(object, row).height = height;
    return height;
}

int32_t RFSlidingObjects::slideUpY(const RFGob& object, int row) {
    if (const std::optional<int32_t> known = measuresOf(object, row).y)
        return *known;
    int32_t y = object.GetY(m_instance, row);
    measuresOf(object, row).y = y; // provisional, in case a neighbour depends on this object

    const RFGob* lowest = nullptr;
    int32_t lowestBottom = INT32_MIN, lowestHeight = 0;
    const bool startsPage = rfStartsPage(object, row); // below all others, without a distance
    for (const RFGob* neighbour : neighboursAbove(object, row)) {
        // Hidden neighbours do not count. If none is shown, the object stays where it is defined.
        if (!isNeighbourShown(m_instance, *neighbour, row))
            continue;
        const int32_t height = rfObjectRowHeight(m_instance, *neighbour, row);
        // In a row that starts a page, a neighbour without height must not hold the object down,
        // so its bottom counts as 0.
        const int32_t bottom = startsPage && height == 0 ? 0 : rfObjectRowY(m_instance, *neighbour, row) + height;
        // Of two that end together, the one that was to end lower has made more room.
        if (bottom > lowestBottom ||
            (lowest && bottom == lowestBottom &&
             rfDefinedRect(m_instance, *neighbour, row).bottom > rfDefinedRect(m_instance, *lowest, row).bottom)) {
            lowest = neighbour;
            lowestBottom = bottom;
            lowestHeight = height;
        }
    }
    // The distance to the lowest neighbour stays as defined, unless nothing is left of that one.
    if (lowest)
        y = lowestHeight == 0 || startsPage ? lowestBottom
                                            : y + lowestBottom - rfDefinedRect(m_instance, *lowest, row).bottom;
    y = pushToNextPage(object, row, withinReach(y));
    measuresOf(object, row).y = y;
    return y;
}

int32_t RFSlidingObjects::slideLeftX(const RFGob& object, int row) {
    if (const std::optional<int32_t> known = measuresOf(object, row).x)
        return *known;
    int32_t x = object.GetX(m_instance, row);
    measuresOf(object, row).x = x; // provisional, in case a neighbour depends on this object

    const RFGob* rightmost = nullptr;
    int32_t rightmostEdge = INT32_MIN;
    for (const RFGob* neighbour : neighboursLeft(object, row)) {
        if (!isNeighbourShown(m_instance, *neighbour, row))
            continue;
        int32_t width = neighbour->GetRowWidth(m_instance, row);
        // A field counts at most with its defined width, so long content does not push the object
        // to the right.
        if (neighbour->isField())
            width = std::min(width, neighbour->GetUnitWidth(m_instance));
        // A neighbour that slides is placed first by the same method, so a whole chain closes up.
        // One that does not slide counts from its own x.
        const bool slides = neighbour->flags.has(RFObjectFlag::slideLeft);
        const int32_t edge = (slides ? slideLeftX(*neighbour, row) : neighbour->GetX(m_instance, row)) + width;
        if (edge > rightmostEdge) {
            rightmost = neighbour;
            rightmostEdge = edge;
        }
    }
    // The defined gap is kept. With a neighbour at 10 that is 50 wide and an object at 70, a width
    // of 20 in this row gives the edge 30 and x = 70 + 30 - 50 - 10 = 40.
    if (rightmost)
        x = withinReach(object.GetUnitX(m_instance) + rightmostEdge - rightmost->GetUnitWidth(m_instance) -
                        rightmost->GetUnitX(m_instance));
    measuresOf(object, row).x = x;
    return x;
}

// An object that the end of a page would cut moves to the next page, if that can hold it: in a row of a report that
// asks for it, and always behind a nested report or a long text, which may end anywhere.
int32_t RFSlidingObjects::pushToNextPage(const RFGob& object, int row, int32_t y) {
    const int32_t pageHeight = m_instance.pages.pageHeight;
    if (!m_instance.units.isOnPaper() || pageHeight < 1 || !m_instance.columns->primary.isRow(row))
        return y;
    const auto grows = [&](const auto& other) { return rfGrowsOverPages(m_instance, *other); };
    const bool isAskedFor = object.band->kind == RFBandKind::detail && rfInstancePushCutControlToNextPage(m_instance);
    const bool isBehindReport =
        !m_instance.report->nestedReports.empty() && std::ranges::any_of(object.band->objects, grows);
    const bool isBehindText =
        !rfMayGoOverPages(object) &&
        std::ranges::any_of(object.band->objects, [](const auto& other) { return rfMayGoOverPages(*other); });
    // The top of the band is only looked up when there is a reason to push. An object that itself
    // grows over pages stays, and so does one whose band is not on the strip.
    const std::optional<int32_t> top = (isAskedFor || isBehindReport || isBehindText) && !grows(&object)
                                           ? rfBandTopOnStrip(m_instance, *object.band, row)
                                           : std::nullopt;
    if (!top)
        return y;
    // Nested reports are taken with GetHeight() even if they are self-sizing; other growing
    // objects need their measured height.
    const bool isMeasured = object.flags.has(RFObjectFlag::heightAutosize) && object.kind != RFObjectKind::report;
    const int32_t height = isMeasured ? autoHeight(object, row) : object.GetHeight(m_instance, row);
    // On pages of 1000, an object 80 high at y 50 in a band at 900 begins at 950 and would be cut.
    // It moves to 50 + 1000 + 1 - 950 = 101, which is 1001 on the strip, one pixel into the next
    // page. The extra 1 in the test also moves an object that would end exactly at the page end.
    const int32_t onPage = (y + *top) % pageHeight;
    return height < pageHeight && onPage + height + 1 > pageHeight ? y + pageHeight + 1 - onPage : y;
}
