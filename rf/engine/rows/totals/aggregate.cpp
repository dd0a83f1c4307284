#include "rf/engine/rows/totals/aggregate.h"

#include "rf/engine/report/instance.h"
#include "rf/engine/rows/totals/aggregate_kinds.h"

#include <algorithm>

RFTotalsPass::RFTotalsPass(RFInstance& instance, std::span<const RFAggregate* const> totals)
    : m_evaluator({instance, *instance.columns}), m_readAhead(instance.columns->primary) {
    for (const RFAggregate* total : totals) {
        m_totals.push_back(rfMakeTotal(*total));
        m_readAhead.add(*total->argument);
    }
}

RFTotalsPass::~RFTotalsPass() = default;

void RFTotalsPass::run(RFRowRange range, std::span<const int> list) {
    const RFDataBuffer& rows = m_evaluator.context.table.primary;
    m_range = range;
    for (auto& total : m_totals) {
        total->start();
        if (total->distinct)
            total->distinct->forget();
    }
    bool wantsMore = true;
    const int first = std::max(range.first, 0);
    const int count = list.empty() ? std::min(range.end, rows.rowCount()) - first : int(list.size());
    for (int i = 0; wantsMore && i < count; i++) {
        const int row = list.empty() ? first + i : list[size_t(i)];
        if (list.empty())
            m_readAhead.at(row);
        else
            m_readAhead.at(list, size_t(i));
        if (rows.row(row).flags.has(RFRowFlag::excluded))
            continue;
        m_evaluator.moveTo(row);
        wantsMore = false;
        for (auto& total : m_totals) {
            wantsMore |= (total->distinct && !total->distinct->isFirst(m_evaluator)) || total->add(m_evaluator);
            total->endRow();
        }
    }
}

RFValue RFTotalsPass::result(size_t index) {
    RFTotal& total = *m_totals[index];
    RFValue value = total.result(m_evaluator);
    // Integers come out of plain columns as they stand.
    bool isNumber = total.total.type == RFExprType::number && !value.isNull();
    return isNumber ? RFNumberArithmetic::result(value.view().asNumber()) : value;
}

std::vector<RFItem> RFTotalsPass::rowValues(size_t index) {
    return m_totals[index]->rowValues(size_t(std::max(m_range.end - m_range.first, 0)));
}
