#include "rf/engine/rows/totals/totals.h"

#include "rf/engine/expr/web_paging.h"
#include "rf/engine/report/instance.h"

#include <algorithm>
#include <utility>

RFTotals::RFTotals(RFInstance& instance) : m_instance(instance) {}

RFTotals::~RFTotals() = default;

void RFTotals::Results::markStale() {
    for (Slot& slot : slots)
        slot.state = State::stale;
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
    if (std::exchange(m_pagesOnSheet, pages) != pages)
        pageChanged();
}

void RFTotals::setObjectRows(std::span<const int> rows) {
    m_objectRows = rows;
    m_object.markStale();
}

void RFTotals::rowsChanged(const RFRowsEvent& event) {
    markStale();
    // The order of the rows was made with care: groups follow it at once. Single changes wait for whoever looks next,
    // so that a program may change a thousand items for the price of one.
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
    while (page > 1 && first < end && rows.isRow(first) && rows.layout(first).page < page)
        ++first;
    while (page > 0 && first < end && rows.isRow(end - 1) && rows.layout(end - 1).page > page)
        --end;
    while (m_pagesOnSheet > 1 && rows.isRow(end) && rows.layout(end).page < page + m_pagesOnSheet)
        ++end;
    return {first, end};
}

std::vector<RFRowRange> RFTotals::rangesOf(int range) const {
    const RFColumnTable& table = *m_instance.columns;
    switch (range) {
    case kOverAllRows:
        return {{0, table.primary.rowCount()}};
    case kOverPage:
        return {rowsOfPage()};
    case kOverObject:
        // As long as the list that stands for it.
        return {{0, int(m_objectRows.size())}};
    default:
        std::vector<RFRowRange> groups;
        for (int index = 0; index < groupCount(range); index++)
            groups.push_back(group(range, index));
        return groups;
    }
}

RFValueView RFTotals::value(const RFAggregate& total, int row) {
    if (total.range >= 0)
        refreshGroups(GroupOrder::keep);
    const RFAggregateLists::List& known = m_instance.columns->aggregates.of(total.range);
    if (size_t(total.slot) >= known.size() || known[total.slot].get() != &total)
        return {}; // of a table that is gone
    Results& results = resultsOf(total.range);
    while (results.slots.size() < known.size())
        results.slots.emplace_back();
    Slot& slot = results.slots[total.slot];
    if (slot.state == State::computing)
        return {};
    if (!slot.isCurrent(total))
        compute(known, total, results);

    size_t index = 0;
    if (total.kind == RFAggregateKind::runningSum && total.range == kOverObject && !m_objectRows.empty())
        index = size_t(std::ranges::find(m_objectRows, row) - m_objectRows.begin());
    else if (total.kind == RFAggregateKind::runningSum)
        index = size_t(row - slot.firstRow);
    else if (total.range >= 0)
        index = size_t(groupOfRow(total.range, row));
    if (index < slot.values.size())
        return slot.values[index].view(slot.type);
    return total.kind == RFAggregateKind::runningSum ? RFValueView(slot.type) : RFValueView();
}

namespace {

// Whether nothing but items of the row decides about the total. Others may ask for each other.
bool isSelfContained(const RFAggregate& total) {
    auto readsItemsOnly = [](const std::unique_ptr<RFExprNode>& tree) {
        if (!tree)
            return true;
        RFExprReferences found = rfExprCollectReferences(*tree);
        return found.computedFields.empty() && found.userFunctions.empty() && !found.hasAggregate &&
               !found.hasCrosstabFunction;
    };
    return readsItemsOnly(total.argument) && readsItemsOnly(total.order) && readsItemsOnly(total.position) &&
           std::all_of(total.distinctBy.begin(), total.distinctBy.end(), readsItemsOnly);
}

} // namespace

void RFTotals::compute(const RFAggregateLists::List& known, const RFAggregate& wanted, Results& results) {
    // Others of the same range will be asked for soon: they are added up along the way.
    std::vector<std::shared_ptr<const RFAggregate>> totals = {known[wanted.slot]};
    if (isSelfContained(wanted)) {
        for (const auto& other : known) {
            if (other.get() != &wanted && other.use_count() > 1 && !results.slots[other->slot].isCurrent(*other) &&
                results.slots[other->slot].state != State::computing && isSelfContained(*other))
                totals.push_back(other);
        }
    }

    std::vector<RFRowRange> ranges = rangesOf(wanted.range);
    std::vector<const RFAggregate*> computed;
    for (const auto& total : totals) {
        Slot& slot = results.slots[total->slot];
        slot.state = State::computing;
        slot.total = total;
        slot.firstRow = ranges.empty() ? 0 : ranges[0].first;
        slot.type = total->type == RFExprType::decimal ? RFValueType::decimal : RFValueType::none;
        slot.values.clear();
        slot.texts.reset();
        computed.push_back(total.get());
    }

    RFRowPass pass(*m_instance.columns);
    RFTotalsPass work(m_instance, computed);
    for (RFRowRange range : ranges) {
        work.run(range, wanted.range == kOverObject ? m_objectRows : std::span<const int>());
        for (size_t i = 0; i < computed.size(); i++) {
            Slot& slot = results.slots[computed[i]->slot];
            if (computed[i]->kind == RFAggregateKind::runningSum) {
                std::vector<RFItem> sums = work.rowValues(i);
                slot.values.insert(slot.values.end(), sums.begin(), sums.end());
                slot.type = computed[i]->type == RFExprType::decimal ? RFValueType::decimal : RFValueType::number;
                continue;
            }
            RFValue value = work.result(i);
            if (!value.isNull())
                slot.type = value.type();
            slot.values.push_back(rfMakeItem(slot.texts, value));
        }
    }
    for (const RFAggregate* total : computed) {
        Slot& slot = results.slots[total->slot];
        if (slot.state == State::computing) // host code may have changed rows meanwhile
            slot.state = State::ready;
    }
}

RFValueView rfAggregateValue(const RFEvalContext& context, const RFAggregate& total) {
    if (total.range >= 0 && context.buffer != RFBufferKind::primary)
        return {}; // rows that are not shown stand in no group
    return context.instance.totals->value(total, context.row);
}
