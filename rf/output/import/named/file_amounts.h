// The amounts of all rows of a file. Compared with each other they tell what words tell in one language alone.
#pragma once

#include "runtime/value/value.h"

#include <cstdint>
#include <vector>

class RFFileAmounts {
public:
    static constexpr int64_t kNone = INT64_MIN;
    static int64_t unitsOf(const RFValueView& value); // millionths

    explicit RFFileAmounts(size_t columns = 0) : m_columns(columns) {}
    size_t columns() const { return m_columns; }
    int64_t at(size_t row, size_t column) const { return m_units[row * m_columns + column]; }

    struct Row {
        int64_t number;  // of its line
        uint64_t filled; // which of the first fields are not blank
        int item;        // its row in the report; below 0 where the select leaves it out
        bool isLeftOut() const { return item < 0; }
    };
    std::vector<Row> rows;
    void add(const Row& row) {
        rows.push_back(row);
        m_units.resize(rows.size() * m_columns, kNone);
    }
    void set(size_t column, int64_t units) { m_units[m_units.size() - m_columns + column] = units; } // of the last row

    // From row to row it changes by another amount, or by one of two: what came in, and what went out.
    bool isBalance(size_t column) const;

private:
    enum class Order { oldestFirst, newestFirst };
    bool isBalanceOf(size_t column, size_t amount, size_t other, Order order) const;

    size_t m_columns;
    std::vector<int64_t> m_units;
};
