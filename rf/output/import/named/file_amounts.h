// The numbers of all rows of a file. Compared with each other they tell sums and balances, whatever they are called.
#pragma once

#include "runtime/value/decimal.h"

#include <cstdint>
#include <deque>
#include <optional>
#include <vector>

class RFFileAmounts {
public:
    static constexpr int64_t kNone = INT64_MIN, kOne = 1'000'000;
    static int64_t unitsOf(const RFDecimal& number); // millionths
    static int64_t plus(int64_t sum, int64_t amount) {
        return int64_t(uint64_t(sum) + uint64_t(amount));
    } // also of codes

    explicit RFFileAmounts(size_t columns) : m_columns(columns), m_firstChange(columns) {}
    size_t rows() const { return m_filled.size(); }
    int64_t at(size_t row, size_t column) const { return m_units[row * m_columns + column]; }
    bool isAmount(size_t row, size_t column) const { return at(row, column) != kNone && at(row, column) != 0; }
    int64_t amountAt(size_t row, size_t column) const { return isAmount(row, column) ? at(row, column) : 0; }
    bool hasAny(size_t column, bool (*isIt)(int64_t amount)) const {
        size_t row = 0;
        while (row < rows() && !isIt(amountAt(row, column)))
            ++row;
        return row < rows();
    }
    uint64_t filled(size_t row) const { return m_filled[row]; }
    // With a bit for each field that has a value. Those behind the first ones share these, and are not asked for.
    static constexpr size_t kBits = 64;
    static uint64_t bitOf(size_t field) { return field < kBits ? uint64_t(1) << field : 0; }
    void add(const std::vector<int64_t>& row, uint64_t filled);

    // A balance changes from row to row by an amount, or by one of two: what came in, and what went out. These are the
    // rows whose amount it follows, and those that it has with the other sign: none where it is no balance.
    struct Course {
        std::vector<size_t> with, against;
        bool isEmpty() const { return with.empty() && against.empty(); }
    };
    Course followBalance(size_t column, size_t amount, size_t other) const;
    Course findBalance(size_t amount, size_t other) const; // in any column
    bool isBalance(size_t column, size_t amounts) const;   // of any of the first columns
    // Rows with an amount, and nothing in the field of a balance that goes on without them.
    std::vector<size_t> notCounted(size_t balance, uint64_t field, size_t amount) const;

private:
    enum class Order { oldestFirst, newestFirst };
    Course courseOf(size_t column, size_t amount, size_t other, Order order) const;

    size_t m_columns;
    std::deque<int64_t> m_units; // of millions of rows, which no list should move
    std::deque<uint64_t> m_filled;
    std::vector<size_t> m_firstChange; // by column: the row that has another value than the first ones, or 0
};
