#include "rf/output/import/named/file_amounts.h"

#include <cstdlib>

int64_t RFFileAmounts::unitsOf(const RFValueView& value) {
    constexpr int kDigits = 6;
    if (value.isNull())
        return kNone;
    const RFDecimal number = value.asDecimal();
    std::optional<int64_t> units = number.units();
    for (int digit = number.scale(); units && digit < kDigits; ++digit)
        units = std::abs(*units) < INT64_MAX / 100 ? std::optional(*units * 10) : std::nullopt;
    return units && number.scale() <= kDigits ? *units : kNone;
}

bool RFFileAmounts::isBalance(size_t column) const {
    const auto isEmpty = [this](size_t amount) {
        for (size_t row = 0; row < rows(); ++row)
            if (at(row, amount) != kNone && at(row, amount) != 0)
                return false;
        return true;
    };
    std::vector<size_t> amounts;
    for (size_t amount = 0; amount < m_columns && !isEmpty(column); ++amount)
        if (amount != column && !isEmpty(amount))
            amounts.push_back(amount);
    for (const size_t amount : amounts)
        for (const size_t other : amounts)
            if (other >= amount && (isBalanceOf(column, amount, other, Order::oldestFirst) ||
                                    isBalanceOf(column, amount, other, Order::newestFirst)))
                return true;
    return false;
}

bool RFFileAmounts::isBalanceOf(size_t column, size_t amount, size_t other, Order order) const {
    const auto amountAt = [&](size_t row, size_t at) { return this->at(row, at) == kNone ? 0 : this->at(row, at); };
    bool hasChanged = false;
    for (size_t row = 1; row < rows(); ++row) {
        const int64_t before = at(row - 1, column), after = at(row, column);
        const size_t changed = order == Order::oldestFirst ? row : row - 1;
        const int64_t change = amountAt(changed, amount) - (other == amount ? 0 : amountAt(changed, other));
        if (before == kNone || after == kNone || std::abs(after - before) != std::abs(change))
            return false;
        hasChanged |= change != 0;
    }
    return hasChanged;
}
