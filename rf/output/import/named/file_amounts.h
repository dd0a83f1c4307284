// The numbers of all rows of a file. Compared with each other they tell sums and balances, whatever they are called.
#pragma once

#include "runtime/value/decimal.h"

#include <cstdint>
#include <deque>
#include <functional>
#include <optional>
#include <vector>

class RFFileAmounts {
public:
    static constexpr int64_t kNone = INT64_MIN;
    static int64_t unitsOf(const RFDecimal& number); // millionths

    explicit RFFileAmounts(size_t columns = 0) : m_columns(columns) {}
    size_t rows() const { return m_filled.size(); }
    int64_t at(size_t row, size_t column) const { return m_units[row * m_columns + column]; }
    bool isAmount(size_t row, size_t column) const { return at(row, column) != kNone && at(row, column) != 0; }
    bool isFilled(size_t row, size_t field) const { return field < 64 && (m_filled[row] >> field & 1) != 0; }
    // With a bit for each field that has a value.
    void add(const std::vector<int64_t>& row, uint64_t filled) {
        m_units.insert(m_units.end(), row.begin(), row.end());
        m_filled.push_back(filled);
    }

    // A sum that is known already stands here, and is no row.
    void addBreak() { m_breaks.push_back(rows()); }
    bool hasBreaks() const { return !m_breaks.empty(); }

    // From row to row it changes by another amount, or by one of two: what came in, and what went out.
    // They are among the first columns.
    bool isBalance(size_t column, size_t amounts) const;
    bool isBalanceOf(size_t column, size_t amount, size_t other) const;
    // Rows whose amount it follows, and those that it has with the other sign. None where it is no balance. Without an
    // order, that one counts which fits better.
    struct Course {
        std::vector<size_t> with, against;
    };
    Course followBalance(size_t column, size_t amount, std::optional<bool> isNewestFirst) const;

    // What an account had before its first payment and behind the last one, in rows of their own, also with its
    // turnover beside the last. Two of three must say so: they lack a value that all payments have, money came in and
    // went out, and the sum is no chance.
    struct Balances {
        std::vector<size_t> rows; // empty when there are none
        size_t sum, first, last;  // it adds up these rows
    };
    Balances findBalances() const;

    // A row that may be the sum of those above it, since the last such row or from the first one on.
    // What only stands beside one, as a tax does, adds up nothing: then it is the first itself.
    struct Sum {
        size_t row, first, last;
        bool isBelow; // and may be a row
    };
    // It calls itself a sum; has one text at most, and no day where the first row has one, or where no row has; has
    // more.
    enum class Named { sum, dayless, alone, other };
    // Only the first columns are added up: amounts, and behind them quantities.
    std::vector<Sum> findSums(size_t columns, size_t amounts, const std::function<Named(size_t row)>& nameOf) const;

private:
    class Tally;
    enum class Order { oldestFirst, newestFirst };
    int64_t amountAt(size_t row, size_t column) const { return isAmount(row, column) ? at(row, column) : 0; }
    size_t endOfRows() const;
    bool beginsWithSum(size_t columns, size_t amounts) const;
    bool isBalanceOf(size_t column, size_t amount, size_t other, Order order) const;
    Balances findBalances(Order order) const;

    size_t m_columns;
    std::deque<int64_t> m_units; // of millions of rows, which no list should move
    std::deque<uint64_t> m_filled;
    std::vector<size_t> m_breaks; // rows behind them
};
