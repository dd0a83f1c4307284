/*
 * Computes totals when they are asked for and keeps them until rows change. rfAggregateValue leads
 * to `value`, which finds the results of the total's range and its slot in them, and then the
 * value for the group of the row, or for the row itself with a running sum. A stale slot goes
 * through `compute`, a ready one with a few changed items through takeChangedRows. rowsChanged
 * decides which of the two comes next. Group totals rest on the starts of groups, so these are
 * refreshed before a slot is read.
 */
#include "rf/engine/rows/totals/totals.h"
#include "rf/engine/rows/totals/aggregate_kinds.h"

#include "rf/engine/expr/web_paging.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/totals/deciding_columns.h"

#include <algorithm>
#include <set>
#include <utility>

// The null of a total that was computed. One that was never computed has no type.
static const RFValueView kNoValue(RFValueType::number);

RFTotals::RFTotals(RFInstance& instance) : m_instance(instance) {}

RFTotals::~RFTotals() = default;

void RFTotals::Results::markStale() {
    for (Slot& slot : slots)
        slot.state = State::stale;
}

// A slot that can be patched notes the row, if the column takes part in its total. One that is
// stale, being computed, or without a list of columns becomes stale; compute leaves that state
// alone when it ends.
void RFTotals::Results::itemChanged(int row, int column) {
    constexpr size_t kMostRows = 1000; // with more, reading all rows again is as quick
    for (Slot& slot : slots) {
        if (slot.state != State::ready || !slot.columns || slot.changedRows.size() >= kMostRows)
            slot.state = State::stale;
        else if (std::ranges::count(*slot.columns, column))
            slot.changedRows.push_back(row);
    }
}

// `index` is at most the number of values; exactly that number adds one.
void RFTotals::Slot::setValue(size_t index, const RFValue& value) {
    if (index == values.size())
        values.emplace_back();
    RFValueView& kept = values[index];
    if (rfIsText(kept.type) && !kept.text.empty())
        texts.release(static_cast<std::byte*>(static_cast<void*>(const_cast<char16_t*>(kept.text.data()))),
                      kept.text.size() * sizeof(char16_t));
    kept = value.isNull() ? kNoValue : rfMakeItem(texts, value).view(value.type());
}

void RFTotals::markStale() {
    m_report.markStale();
    m_page.markStale();
    for (Results& level : m_groups)
        level.markStale();
}

void RFTotals::pageChanged() {
    m_page.markStale();
}

void RFTotals::setPagesOnSheet(int pages) {
    m_pagesOnSheet = pages;
    // rowsOfPage reads the number of pages, so totals of the page have to be computed again.
    pageChanged();
}

void RFTotals::setObjectRows(std::span<const int> rows) {
    m_objectRows = rows;
    m_object.markStale();
}

void RFTotals::regroup(const RFDataWork& work) {
    markStale();
    rebuildGroups(GroupOrder::sort, &work);
    // The rows are grouped and sorted already, so rowsChanged can skip an `ordered` event that
    // follows.
    m_isRegrouped = true;
}

void RFTotals::rowsChanged(const RFRowsEvent& event) {
    // The flag is cleared by whatever event comes next, so it covers that one at most.
    if (std::exchange(m_isRegrouped, false) && event.change == RFRowsChange::ordered)
        return;
    if (event.change == RFRowsChange::itemChanged && event.row >= 0 && event.column > 0) {
        // Page totals are not patched: takeChangedRows knows only groups and the whole table.
        m_page.markStale();
        m_report.itemChanged(event.row, event.column);
        for (Results& level : m_groups)
            level.itemChanged(event.row, event.column);
        m_groupsAreStale = m_groupsAreStale || hasOtherGroups(event.row, event.column);
        return;
    }
    markStale();
    // New and sorted rows are grouped at once. After other changes groups are only found again when somebody needs
    // them, so that a program can change a thousand items quickly.
    m_groupsAreStale = true;
    if (event.change == RFRowsChange::replaced || event.change == RFRowsChange::ordered)
        rebuildGroups(GroupOrder::sort);
}

RFTotals::Results& RFTotals::resultsOf(int range) {
    switch (range) {
    case kOverAllRows:
        return m_report;
    case kOverPage:
        return m_page;
    case kOverObject:
        return m_object;
    default:
        while (m_groups.size() <= size_t(range))
            m_groups.emplace_back();
        return m_groups[range];
    }
}

// On paper a row counts where it begins, however many pages it or the headers above it fill.
RFRowRange RFTotals::rowsOfPage() const {
    if (const RFWebPaging* web = RFWebPaging::of(m_instance))
        return {web->firstRow, web->endRow};
    const RFDataBuffer& rows = m_instance.columns->primary;
    const int page = m_instance.units.isOnPaper() ? m_instance.pages.pageAt(m_instance.view.scrollY) : 0;
    int first = m_instance.view.firstRow;
    int end = std::max(first, m_instance.view.lastRow + 1);
    // With rows 4 to 9 in view on page 2, row 4 is passed over if it began on page 1. Off paper
    // `page` is 0, and neither this loop nor the next one runs.
    while (page > 1 && first < end && rows.isRow(first) && rows.layout(first).page < page)
        ++first;
    while (page > 0 && first < end && rows.isRow(end - 1) && rows.layout(end - 1).page > page)
        --end;
    // On page 3 of a sheet with three columns this takes in rows that begin on pages 4 and 5.
    while (m_pagesOnSheet > 1 && rows.isRow(end) && rows.layout(end).page < page + m_pagesOnSheet)
        ++end;
    return {first, end};
}

// The position in the list is the index that rangeOfRow gives and under which values are kept.
std::vector<RFRowRange> RFTotals::rangesOf(int range) const {
    const RFColumnTable& table = *m_instance.columns;
    switch (range) {
    case kOverAllRows:
        return {{0, table.primary.rowCount()}};
    case kOverPage:
        return {rowsOfPage()};
    case kOverObject:
        // Only the length counts: `m_objectRows` names the rows.
        return {{0, int(m_objectRows.size())}};
    default:
        std::vector<RFRowRange> groups;
        for (int index = 0; index < groupCount(range); index++)
            groups.push_back(group(range, index));
        return groups;
    }
}

int RFTotals::rangeOfRow(int range, int row) const {
    return range >= 0 ? groupOfRow(range, row) : 0;
}

RFValueView RFTotals::value(const RFAggregate& total, int row) {
    if (total.range >= 0)
        refreshGroups(GroupOrder::keep);
    const RFAggregateLists::List& known = m_instance.columns->aggregates.of(total.range);
    if (size_t(total.slot) >= known.size() || known[total.slot].get() != &total)
        return {}; // the total belongs to a table that is gone
    Results& results = resultsOf(total.range);
    while (results.slots.size() < known.size())
        results.slots.emplace_back();
    Slot& slot = results.slots[total.slot];
    // Breaks the circle of a total that depends on itself.
    if (slot.state == State::computing)
        return {};
    if (!slot.isCurrent(total))
        compute(known, total, results);
    else if (!slot.changedRows.empty())
        takeChangedRows(total, slot);
    // RFObjectRows::value collects these two marks to tell a sum of nulls from a real 0.
    if (total.range == kOverObject)
        (slot.isOfNothing ? m_objectAnswers.hadNothing : m_objectAnswers.hadValues) = true;

    if (total.kind->isRunning)
        return runningSum(total, slot, row);
    // A group of -1 becomes a huge index and gives null.
    const size_t index = size_t(rangeOfRow(total.range, row));
    return index < slot.values.size() ? slot.values[index] : RFValueView();
}

// Adds what came before a row's stretch to the sum kept for the row within it. If a stretch had
// 100 rows, row 250 of a group beginning at row 0 would take `before` from part 2. Ranges kept in
// one piece have no parts and return the sum as it stands.
RFValueView RFTotals::runningSum(const RFAggregate& total, const Slot& slot, int row) const {
    const bool hasList = total.range == kOverObject && !m_objectRows.empty();
    // A row missing from the list gets the list's length as index, and one before firstRow a huge
    // one; both end in kNoValue below.
    const size_t index =
        hasList ? size_t(std::ranges::find(m_objectRows, row) - m_objectRows.begin()) : size_t(row - slot.firstRow);
    if (index >= slot.values.size())
        return kNoValue;
    const RFValueView& sum = slot.values[index];
    const int range = slot.parts.empty() ? 0 : rangeOfRow(total.range, row);
    const auto parts = slot.parts.find(range);
    if (parts == slot.parts.end())
        return sum;
    const int first = total.range >= 0 ? group(total.range, range).first : slot.firstRow;
    const RFValueView before = parts->second[size_t((row - first) / RFTotalsPass::kStretch)].before;
    return (RFNumeric::of(before) + RFNumeric::of(sum)).view();
}

namespace {

std::optional<std::vector<int>> decidingColumns(const RFAggregate& total) {
    const std::vector<RFExprNode*> expressions = total.expressions();
    return rfDecidingColumns(std::vector<const RFExprNode*>(expressions.begin(), expressions.end()));
}

} // namespace

void RFTotals::compute(const RFAggregateLists::List& known, const RFAggregate& wanted, Results& results) {
    // Others of the same range will be asked for soon: they are added up along the way.
    std::vector<std::shared_ptr<const RFAggregate>> totals = {known[wanted.slot]};
    // Only totals that rest on plain columns of their own rows are added up together; others may
    // run host code or need further totals meanwhile.
    if (decidingColumns(wanted)) {
        for (const auto& other : known) {
            // A use count of 1 means that the list alone still holds the total.
            if (other.get() != &wanted && other.use_count() > 1 && !results.slots[other->slot].isCurrent(*other) &&
                results.slots[other->slot].state != State::computing && decidingColumns(*other))
                totals.push_back(other);
        }
    }

    std::vector<RFRowRange> ranges = rangesOf(wanted.range);
    std::vector<const RFAggregate*> computed;
    for (const auto& total : totals) {
        Slot& slot = results.slots[total->slot];
        slot.state = State::computing;
        slot.total = total;
        // Running sums are kept row after row from here, also across groups, which follow each
        // other without gaps.
        slot.firstRow = ranges.empty() ? 0 : ranges[0].first;
        slot.values.clear();
        slot.texts.reset();
        slot.parts.clear();
        slot.changedRows.clear();
        slot.columns = decidingColumns(*total);
        computed.push_back(total.get());
    }

    RFRowPass pass(*m_instance.columns);
    RFTotalsPass work(m_instance, computed);
    for (size_t index = 0; index < ranges.size(); index++) {
        work.run(ranges[index], wanted.range == kOverObject ? m_objectRows : std::span<const int>());
        for (size_t i = 0; i < computed.size(); i++) {
            Slot& slot = results.slots[computed[i]->slot];
            const RFValue value = work.result(i);
            // Overwritten by each range, which is enough for object totals with their single
            // range.
            slot.isOfNothing = value.isNull() || work.isOfNothing(i);
            if (computed[i]->kind->isRunning) {
                const std::vector<RFValueView>& sums = work.rowValues(i);
                slot.values.insert(slot.values.end(), sums.begin(), sums.end());
            } else {
                slot.setValue(index, value);
            }
            // A range of one stretch keeps no parts; after a change it is read again whole.
            if (work.parts(i).size() > 1)
                slot.parts[int(index)] = std::move(work.parts(i));
        }
    }
    for (const RFAggregate* total : computed) {
        Slot& slot = results.slots[total->slot];
        if (slot.state == State::computing) // host code may have changed rows meanwhile
            slot.state = State::ready;
    }
}

// Reads the stretches of rows again in which items changed.
void RFTotals::takeChangedRows(const RFAggregate& total, Slot& slot) {
    const RFRowPass pass(*m_instance.columns);
    const RFAggregate* const totals[] = {&total};
    RFTotalsPass work(m_instance, totals);
    std::set<int> done; // the first rows of the stretches
    // Emptied before reading, so that changes reported during the pass are noted for the next
    // time.
    for (const int row : std::exchange(slot.changedRows, {})) {
        const int index = rangeOfRow(total.range, row);
        if (index < 0) // the groups of this level are gone
            continue;
        RFRowRange rows =
            total.range >= 0 ? group(total.range, index) : RFRowRange{0, m_instance.columns->primary.rowCount()};
        const auto parts = slot.parts.find(index);
        // With stretches of, say, 100 rows and a group from row 40, row 275 lies in stretch 2,
        // which begins at row 240.
        const size_t stretch = parts == slot.parts.end() ? 0 : size_t((row - rows.first) / RFTotalsPass::kStretch);
        if (parts != slot.parts.end()) {
            rows.first += int(stretch) * RFTotalsPass::kStretch;
            rows.end = std::min(rows.end, rows.first + RFTotalsPass::kStretch);
        }
        if (!done.insert(rows.first).second)
            continue;
        work.run(rows);
        if (total.kind->isRunning)
            std::ranges::copy(work.rowValues(0), slot.values.begin() + (rows.first - slot.firstRow));
        if (parts != slot.parts.end())
            parts->second[stretch] = std::move(work.parts(0).front());
        // The new part knows nothing of the rows before it, so addUp goes over all parts, also for
        // running sums, whose value is not stored.
        const RFValue value = parts == slot.parts.end() ? work.result(0) : work.addUp(0, parts->second);
        if (!total.kind->isRunning)
            slot.setValue(size_t(index), value);
    }
}

RFValueView rfAggregateValue(const RFEvalContext& context, const RFAggregate& total) {
    if (total.range >= 0 && context.buffer != RFBufferKind::primary)
        return {}; // rows that are not shown stand in no group
    return context.instance.totals->value(total, context.row);
}
