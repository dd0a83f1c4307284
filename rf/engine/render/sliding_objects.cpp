/*
 * Finds where an object stands in a row once its neighbours have shrunk or grown. Neighbours come
 * from the defined rectangles, so their lists serve all rows until forgetNeighbours drops them.
 * Positions are kept with the number of the pass and not with the row, so beginRow must come
 * before another row is asked for. Measuring a neighbour can lead back into the slide methods,
 * which settles a chain of objects from its far end.
 */
#include "rf/engine/render/sliding_objects.h"

#include "rf/engine/common/column_table.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/column.h"
#include "rf/engine/render/evaluation_row.h"
#include "rf/engine/render/geometry.h"
#include "rf/engine/render/grid_columns.h"

#include <algorithm>

namespace {

bool overlapsAcross(const RFRect& a, const RFRect& b) {
    return a.right >= b.left && a.left <= b.right;
}

// A column of a later row in an n-up line may stand behind the last row.
bool isBehindLastRow(const RFInstance& instance, const RFGob& object, int row) {
    if (object.kind != RFObjectKind::column)
        return false;
    // With 10 rows, row 9 and rowInDetail 1 give 10, which is no row any more.
    return row + static_cast<const RFColumnGob&>(object).rowInDetail >= instance.columns->primary.rowCount();
}

} // namespace

// Collects objects of the same band and slide group that are defined to end at or above the top of
// this one. Without slideUpAllAbove they must also overlap it across.
const std::vector<const RFGob*>& RFSlidingObjects::neighboursAbove(const RFGob& object) {
    State& state = m_states[&object];
    if (state.knowsAbove)
        return state.above;
    state.knowsAbove = true;

    RFRect own = rfDefinedRect(m_instance, object);
    bool someCanChange = false;
    for (const auto& other : object.band->objects) {
        if (other.get() == &object || other->slideGroup != object.slideGroup)
            continue;
        RFRect rect = rfDefinedRect(m_instance, *other);
        if (rect.bottom > own.top)
            continue;
        if (!object.flags.has(RFObjectFlag::slideUpAllAbove) && !overlapsAcross(rect, own))
            continue;
        m_states[&object].above.push_back(other.get());
        someCanChange |= other->flags.has(RFObjectFlag::heightAutosize);
        // Two objects never wait for each other.
        std::erase(m_states[other.get()].above, &object);
    }
    // Neighbours of fixed height leave no space to close. With the list emptied, slideUpY starts
    // from the defined y.
    if (!someCanChange)
        m_states[&object].above.clear();
    return m_states[&object].above;
}

const std::vector<const RFGob*>& RFSlidingObjects::neighboursLeft(const RFGob& object) {
    State& state = m_states[&object];
    if (state.knowsLeft)
        return state.left;
    state.knowsLeft = true;

    RFRect own = rfDefinedRect(m_instance, object);
    for (const auto& other : object.band->objects) {
        if (other.get() == &object || other->slideGroup != object.slideGroup)
            continue;
        RFRect rect = rfDefinedRect(m_instance, *other);
        // The edge on the right is strict: an object that ends at 100 is no neighbour of one that
        // starts at 100.
        if (rect.right < own.left && rect.right >= 0 && rect.bottom >= own.top && rect.top <= own.bottom)
            state.left.push_back(other.get());
    }
    return state.left;
}

int32_t RFSlidingObjects::slideUpY(const RFGob& object, int row) {
    if (State& state = m_states[&object]; state.yPass == m_pass)
        return state.y;

    RFEvaluationRow evaluation(m_instance, row);
    int32_t y = object.GetY(m_instance);
    const RFGob* lowest = nullptr;
    int32_t lowestBottom = INT32_MIN;
    int32_t lowestHeight = 0;
    // A copy: measuring a neighbour may slide it, which finds neighbours of its own.
    for (const RFGob* neighbour : std::vector(neighboursAbove(object))) {
        if (!rfIsVisible(m_instance, *neighbour))
            continue;
        if (isBehindLastRow(m_instance, *neighbour, row))
            break;
        int32_t height = rfObjectRowHeight(m_instance, *neighbour, row);
        int32_t bottom = rfObjectRowY(m_instance, *neighbour, row) + height;
        if (bottom > lowestBottom) {
            lowest = neighbour;
            lowestBottom = bottom;
            lowestHeight = height;
        }
    }
    // Keeps the defined gap. A neighbour at 10 with height 40 and an object at 60 are 10 apart; if
    // the neighbour is only 20 high in this row, it ends at 30 and the object goes to 60 + 30 - 10
    // - 40 = 40. With height 0 the gap closes too.
    if (lowest)
        y = lowestHeight == 0 ? lowestBottom
                              : y + lowestBottom - lowest->GetY(m_instance) - lowest->GetHeight(m_instance);
    // Pushed before it is stored, so objects below build on the final place.
    y = pushToNextPage(object, row, y);

    State& state = m_states[&object];
    state.y = y;
    state.yPass = m_pass;
    return y;
}

int32_t RFSlidingObjects::slideLeftX(const RFGob& object, int row) {
    if (State& state = m_states[&object]; state.xPass == m_pass)
        return state.x;

    RFEvaluationRow evaluation(m_instance, row);
    const RFGob* rightmost = nullptr;
    int32_t rightmostEdge = INT32_MIN;
    for (const RFGob* neighbour : std::vector(neighboursLeft(object))) {
        if (!rfIsVisible(m_instance, *neighbour))
            continue;
        if (isBehindLastRow(m_instance, *neighbour, row))
            break;
        int32_t width = neighbour->GetRowWidth(m_instance, row);
        // A wide value in a column or compute does not push the object to the right.
        if (neighbour->kind == RFObjectKind::column || neighbour->kind == RFObjectKind::compute)
            width = std::min(width, neighbour->GetUnitWidth(m_instance));
        int32_t edge = rfObjectRowX(m_instance, *neighbour, row) - rfShiftOnPaper(m_instance, *neighbour) + width;
        if (edge > rightmostEdge) {
            rightmost = neighbour;
            rightmostEdge = edge;
        }
    }
    int32_t x = object.GetX(m_instance);
    if (rightmost)
        x = object.GetUnitX(m_instance) + rightmostEdge - rightmost->GetUnitWidth(m_instance) -
            rightmost->GetUnitX(m_instance);

    State& state = m_states[&object];
    state.x = x;
    state.xPass = m_pass;
    return x;
}

// An object that a page end would cut moves to the next page when the report asks for it and a page can hold it.
int32_t RFSlidingObjects::pushToNextPage(const RFGob& object, int row, int32_t y) const {
    int32_t pageHeight = m_instance.pages.pageHeight;
    if (!m_instance.units.isPrinting || pageHeight < 1 || !rfInstancePushCutControlToNextPage(m_instance))
        return y;
    int32_t height = rfObjectRowHeight(m_instance, object, row);
    if (height >= pageHeight || row >= m_instance.columns->primary.rowCount())
        return y;
    int32_t onPage = (y + m_instance.columns->primary.layout(row).top) % pageHeight;
    // With pages of 1000, a row at 900, y 60 and height 50, onPage is 960 and 1011 exceeds the
    // page. The new y is 60 + 1000 + 1 - 960 = 101, one pixel past the page end at 1000.
    return onPage + height + 1 > pageHeight ? y + pageHeight + 1 - onPage : y;
}
