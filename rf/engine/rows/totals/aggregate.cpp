/*
 * Feeds the rows of a range or a list to several totals at once and keeps what they give for each
 * stretch. run() goes through the rows, after which result() and the parts can be read. Totals
 * that can give a part start anew with each stretch and are added up at the end, while the others
 * keep their state through the whole run. The totals are therefore working state, which addUp()
 * overwrites.
 */
#include "rf/engine/rows/totals/aggregate.h"

#include "rf/engine/report/instance.h"
#include "rf/engine/rows/totals/aggregate_kinds.h"

#include <algorithm>

RFTotalsPass::RFTotalsPass(RFInstance& instance, std::span<const RFAggregate* const> totals)
    : m_evaluator({instance, *instance.columns}), m_readAhead(instance.columns->primary) {
    for (const RFAggregate* total : totals) {
        m_totals.push_back(rfMakeTotal(*total));
        m_readAhead.add(*total->argument);
        m_hasRunningSum |= total->kind->isRunning;
    }
}

RFTotalsPass::~RFTotalsPass() = default;

void RFTotalsPass::run(RFRowRange range, std::span<const int> list) {
    m_range = range;
    const int first = std::max(range.first, 0);
    const int count =
        list.empty() ? std::min(range.end, m_evaluator.context.table.primary.rowCount()) - first : int(list.size());
    // A list is one stretch from the outset. A range is tried in stretches first, and if that
    // fails the second call starts from scratch with all rows in one.
    if (!runStretches(first, count, list, list.empty() ? kStretch : count))
        runStretches(first, count, list, count);
}

// False when running sums need all rows at once: a row that is about to be deleted has no sum, so the sums of later
// stretches would belong to other rows.
bool RFTotalsPass::runStretches(int first, int count, std::span<const int> list, int length) {
    m_parts.assign(m_totals.size(), {});
    m_rowValues.assign(m_totals.size(), {});
    m_hasRowsWithoutPlace = false;
    for (auto& total : m_totals) {
        total->start();
        if (total->distinct)
            total->distinct->forget();
    }
    bool wantsMore = true;
    // With 2500 rows the stretches begin at 0, 1024 and 2048. The first is run even when there are
    // no rows, so that totals still give their parts.
    for (int begin = 0; wantsMore && (begin == 0 || begin < count); begin += std::max(length, 1)) {
        const bool isLast = count - begin <= length;
        // A total without parts, such as a median or a DISTINCT one, must not start again, or it
        // would lose the earlier stretches.
        for (size_t i = 0; begin > 0 && i < m_totals.size(); i++)
            if (!m_parts[i].empty())
                m_totals[i]->start();
        wantsMore = addRows(first, begin, isLast ? count : begin + length, list);
        if (m_hasRunningSum && m_hasRowsWithoutPlace && length < count)
            return false;
        for (size_t i = 0; i < m_totals.size(); i++) {
            // The last stretch gets the remaining places of the range, even those past the rows
            // that were read: 2500 - 2048 = 452.
            const int places = isLast ? m_range.end - m_range.first - begin : length;
            const std::vector<RFValueView> sums = m_totals[i]->rowValues(size_t(std::max(places, 0)));
            m_rowValues[i].insert(m_rowValues[i].end(), sums.begin(), sums.end());
            if (std::optional<RFTotalPart> part = m_totals[i]->distinct ? std::nullopt : m_totals[i]->part())
                m_parts[i].push_back(std::move(*part));
        }
        if (isLast)
            break;
    }
    return true;
}

// False when later rows change nothing.
bool RFTotalsPass::addRows(int first, int begin, int end, std::span<const int> list) {
    const RFDataBuffer& rows = m_evaluator.context.table.primary;
    bool wantsMore = true;
    for (int i = begin; wantsMore && i < end; i++) {
        const int row = list.empty() ? first + i : list[size_t(i)];
        if (list.empty())
            m_readAhead.at(row);
        else
            m_readAhead.at(list, size_t(i));
        if (rows.row(row).flags.has(RFRowFlag::excluded)) {
            m_hasRowsWithoutPlace = true;
            continue;
        }
        m_evaluator.moveTo(row);
        wantsMore = false;
        for (auto& total : m_totals) {
            // A repeated value makes the left side true, which skips add() and still asks for more
            // rows. The |= has no short circuit, so each total gets the row.
            wantsMore |= (total->distinct && !total->distinct->add(m_evaluator)) || total->add(m_evaluator);
            total->endRow();
        }
    }
    return wantsMore;
}

bool RFTotalsPass::isOfNothing(size_t index) const {
    return m_totals[index]->isOfNothing();
}

RFValue RFTotalsPass::addUp(size_t index, RFTotalParts& parts) {
    RFTotal& total = *m_totals[index];
    total.start();
    for (RFTotalPart& part : parts) {
        // Read before the part is added, so the first part gets the sum of nothing.
        if (total.total.kind->isRunning)
            part.before = total.result(m_evaluator);
        total.addPart(part);
    }
    return total.result(m_evaluator);
}

RFValue RFTotalsPass::result(size_t index) {
    // With a single part the total itself still holds the state of all rows, so there is nothing
    // to add up.
    return m_parts[index].size() > 1 ? addUp(index, m_parts[index]) : m_totals[index]->result(m_evaluator);
}
