// The amounts of all rows of a file. Compared with each other they tell a balance, whatever its column is called.
#pragma once

#include "runtime/value/value.h"

#include <cstdint>
#include <vector>

class RFFileAmounts {
public:
    static constexpr int64_t kNone = INT64_MIN;
    static int64_t unitsOf(const RFValueView& value); // millionths

    explicit RFFileAmounts(size_t columns = 0) : m_columns(columns) {}
    size_t rows() const { return m_columns == 0 ? 0 : m_units.size() / m_columns; }
    int64_t at(size_t row, size_t column) const { return m_units[row * m_columns + column]; }
    void add(const std::vector<int64_t>& row) { m_units.insert(m_units.end(), row.begin(), row.end()); }

    // From row to row it changes by another amount, or by one of two: what came in, and what went out.
    bool isBalance(size_t column) const;

private:
    enum class Order { oldestFirst, newestFirst };
    bool isBalanceOf(size_t column, size_t amount, size_t other, Order order) const;

    size_t m_columns;
    std::vector<int64_t> m_units;
};
