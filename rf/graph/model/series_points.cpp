// The points of a series: storing them, and what they add up to.
#include "rf/graph/model/graph.h"
#include "rf/graph/model/graph_values.h"
#include "rf/graph/model/insert_owned.h"
#include "rf/graph/model/series.h"

#include <algorithm>

namespace {

RFValue numberOf(double number) {
    return zivValueOf(RFValueView::ofNumber(number));
}

template <typename Term>
double sumOf(const BGRSERIES& series, Term term) {
    // Gaps and null values add 0, and an empty series sums to 0.
    double sum = 0;
    for (int position = 1; position <= series.GetItemCount(); position++)
        sum += term(series.termAt(position));
    return sum;
}

} // namespace

// Every place before a point takes memory, and time when it is drawn.
bool BGRSERIES::canReach(int position) const {
    constexpr int kLongestGap = 32'767;
    // Counts from the end of the series or of the categories, whichever is further: with 10 points
    // and 12 categories, 32,779 is the last place allowed. Position 0 passes, as it means the end.
    return position >= 0 && position - kLongestGap <= std::max(GetItemCount(), m_graph.categories.GetCount());
}

// Positions start at 1 here; callers have to resolve 0 first. Growing the list fills it with gaps.
// The point lives outside the list's own memory, so the reference survives later growth.
BGRITEM& BGRSERIES::makeItem(int position) {
    if (position > GetItemCount())
        m_items.resize(size_t(position));
    std::unique_ptr<BGRITEM>& point = m_items[size_t(position - 1)];
    if (!point)
        point = std::make_unique<BGRITEM>();
    return *point;
}

static constexpr std::u16string_view kNoSuchPlace = u"The series has no place there for a point.",
                                     kNeedsX = u"The point needs a value on each axis.";

int BGRSERIES::store(int position, const RFValue* x, RFValue y) {
    if (position < 0)
        return zivRefuse(kNoSuchPlace);
    position = position == 0 ? GetItemCount() + 1 : position;
    BGRITEM& point = makeItem(position);
    // Without an x the point keeps the one it had, and its own look stays in either case.
    if (x)
        point.x = std::make_unique<RFValue>(*x);
    point.y = std::move(y);
    m_graph.markChanged();
    return position;
}

int BGRSERIES::InsertItemValues(int position, const RFValue* x, RFValue y) {
    // Here x is a category, whose list decides the place; y replaces any value already there.
    if (x && !isScatter())
        return store(m_graph.categories.Insert(*x, position), nullptr, std::move(y));
    const bool isInside = position > 0 && position <= GetItemCount();
    if (!canReach(position))
        return zivRefuse(kNoSuchPlace);
    // A scatter point may lack its x only beyond the end: with 4 points, place 4 is refused and
    // place 6 is not.
    if (x ? x->isNull() : isScatter() && position <= GetItemCount())
        return zivRefuse(kNeedsX);
    // Makes room so that the store does not overwrite a point. It comes after the checks, as a
    // refusal must not leave an empty point behind.
    if (isInside)
        InsertEmptyItem(position);
    return store(position, x, std::move(y));
}

int BGRSERIES::SetItemValues(int position, const RFValue* x, RFValue y) {
    if (position < 0 || (x && x->isNull()))
        return zivRefuse(position < 0 ? kNoSuchPlace : kNeedsX);
    if (!x || isScatter())
        return canReach(position) ? store(position, x, std::move(y)) : zivRefuse(kNoSuchPlace);
    BGRCATEGORY& categories = m_graph.categories;
    // A known category wins over the position: if x is the third category, the value goes to place
    // 3 even when the caller said 2.
    const int found = position == 0 ? categories.Insert(*x, 0) : categories.Find(*x);
    return store(found > 0 ? found : categories.SetAt(position, *x), nullptr, std::move(y));
}

int BGRSERIES::InsertItem(int position, std::u16string_view category, double y) {
    const RFValue x = RFValueView::ofText(category);
    // A scatter graph cannot take a text as x, so only an empty one with an explicit position gets
    // through.
    if (isScatter() && (!category.empty() || position == 0))
        return zivRefuse(kNeedsX);
    if (!category.empty())
        return InsertItemValues(position, &x, numberOf(y));
    if (!canReach(position))
        return zivRefuse(kNoSuchPlace);
    if (position > 0)
        InsertEmptyItem(position);
    return store(position, nullptr, numberOf(y));
}

int BGRSERIES::SetItem(int position, std::u16string_view category, double y) {
    const RFValue x = RFValueView::ofText(category);
    if (isScatter())
        return zivRefuse(kNeedsX);
    return position == 0 && category.empty() ? 0
                                             : SetItemValues(position, category.empty() ? nullptr : &x, numberOf(y));
}

int BGRSERIES::InsertItemDouble(int position, double x, double y) {
    // A null x is refused further on, so no room is made for it.
    if (position > 0 && position <= GetItemCount() && !numberOf(x).isNull())
        InsertEmptyItem(position);
    // The setter refuses 0, so the end is turned into a number first: 5 after 4 points.
    return SetItemDouble(position == 0 ? GetItemCount() + 1 : position, x, y);
}

int BGRSERIES::SetItemDouble(int position, double x, double y) {
    const RFValue place = numberOf(x);
    if (position < 1 || !canReach(position))
        return zivRefuse(kNoSuchPlace);
    return place.isNull() ? zivRefuse(kNeedsX) : store(position, &place, numberOf(y));
}

int BGRSERIES::storeOfHost(int position, std::span<const RFValue> values, bool inserts) {
    if (position < 0)
        return zivRefuse(kNoSuchPlace);
    if (values.empty() || values.size() > 2)
        return -2;
    // One null among the values makes the whole point null, and no other point moves, even on
    // insertion.
    if (std::ranges::any_of(values, &RFValue::isNull))
        return SetItemNull(position);
    const RFValue* x = values.size() == 2 ? &values.front() : nullptr;
    const RFValue& y = values.back();
    // Places are checked before types, because values of a new type can start the chart anew, and
    // a call that is refused for its place should not cost the data.
    const bool takesPosition = !x || isScatter();
    if (takesPosition && !canReach(position))
        return zivRefuse(kNoSuchPlace);
    if (!x && isScatter() && inserts && position <= GetItemCount())
        return zivRefuse(kNeedsX);
    if (!(x ? m_graph.CheckItemDataTypes(x->type(), y.type())
            : m_graph.ValidItemDataType(BGRAxisKind::value, y.type())))
        return ShrNoteReason(u"The axis takes no values of this type."), -5;
    return inserts ? InsertItemValues(position, x, y) : SetItemValues(position, x, y);
}

int BGRSERIES::SetItemNull(int position) {
    if (position < 1)
        return zivRefuse(kNoSuchPlace);
    // Only a point that exists is changed; a gap already shows no value, and this too counts as
    // done.
    if (GetItem(position))
        store(position, nullptr, {});
    return kGraphDone;
}

int BGRSERIES::DeleteItem(int position) {
    if (!GetItem(position))
        return zivRefuse(u"The series has no such point.");
    removeEntry(position);
    m_graph.markChanged();
    return kGraphDone;
}

void BGRSERIES::InsertEmptyItem(int position) {
    // Later points move up by one. The entry put in is a gap, which the next step fills with an
    // empty point; past the end that step does all the work.
    if (position <= GetItemCount())
        zivInsertOwned<BGRITEM>(m_items, size_t(position) - 1, nullptr);
    makeItem(position);
}

void BGRSERIES::removeEntry(int position) {
    // A series may be shorter than the list of categories, so a place past its end is no error.
    if (position <= GetItemCount())
        m_items.erase(m_items.begin() + (position - 1));
}

void BGRSERIES::reorder(std::span<const int> order) {
    const size_t count = m_items.size();
    // The order may cover more places than the series has, so it is padded with gaps to give each
    // index an entry. Each index may occur once only, since its point is moved out.
    m_items.resize(std::max(count, order.size()));
    std::vector<std::unique_ptr<BGRITEM>> moved;
    for (const int index : order)
        moved.push_back(std::move(m_items[size_t(index)]));
    std::ranges::move(moved, m_items.begin());
    // Drops the padding that ended up last. Two points ordered 1, 0, 2 stay two entries; ordered
    // 2, 0, 1 they become a gap and two points.
    while (m_items.size() > count && !m_items.back())
        m_items.pop_back();
}

double BGRSERIES::termAt(int position) const {
    const BGRITEM* point = GetItem(position);
    if (!point || point->isNull())
        return 0;
    // Values other than numbers count by position, so a date at place 3 adds 3.
    return point->y.type() == RFValueType::number ? point->y.view().number : position;
}

double BGRSERIES::GetTotal() const {
    return sumOf(*this, [](double term) { return term; });
}

// Negative terms count as 0: for 5, -3 and 4 this gives 9, where the total is 6.
double zivSeriesPositiveSum(const BGRSERIES& series) {
    return sumOf(series, [](double term) { return std::max(term, 0.); });
}
