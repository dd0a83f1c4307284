// The numbers of all rows of a file. Compared with each other they tell sums and balances, whatever they are called.
#pragma once

#include "runtime/value/decimal.h"

#include <cstdint>
#include <cstdlib>
#include <deque>
#include <functional>
#include <optional>
#include <set>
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
    uint64_t filled(size_t row) const { return m_filled[row]; }
    // With a bit for each field that has a value. Of more than these some share one.
    static constexpr size_t kBits = 64;
    void add(const std::vector<int64_t>& row, uint64_t filled);

    // A sum that is known already stands here, and is no row.
    void addBreak() { m_breaks.insert(rows()); }
    bool hasBreaks() const { return !m_breaks.empty(); }

    bool isDifference(size_t row, size_t column, size_t one, size_t other) const {
        return std::abs(amountAt(row, column)) == std::abs(amountAt(row, one) - amountAt(row, other));
    }
    // A balance changes from row to row by an amount, or by one of two: what came in, and what went out. These are the
    // rows whose amount it follows, and those that it has with the other sign: none where it is no balance.
    struct Course {
        std::vector<size_t> with, against;
        bool isEmpty() const { return with.empty() && against.empty(); }
    };
    Course followBalance(size_t column, size_t amount, size_t other, std::optional<bool> isNewestFirst) const;
    bool isBalance(size_t column, size_t amounts) const; // of any of the first columns

    // It calls itself a sum; has one text at most, and begins unlike a record; is like one; is one for certain.
    enum class Named { sum, alone, other, record };
    using NameOf = std::function<Named(size_t row)>;
    // Lines that are no records, as they add up others, or stand beside such a line. One is named with the first and
    // the last that it adds up; where a sum is left out already, there may be none.
    struct Sums {
        std::set<size_t> lines = {};
        std::set<size_t> uncounted = {}; // between the first sum and its records: tax, or an article
        size_t sum = 0, first = 0, last = 0;
        bool mayBeginWithBalance = false; // the first is among them, and may be a payment
    };
    // Only the first columns are added up.
    Sums findSums(size_t amounts, const NameOf& nameOf, bool isNewestFirst) const;

private:
    class Tally;
    enum class Order { oldestFirst, newestFirst };
    size_t lineAt(size_t row, Order order) const { return order == Order::oldestFirst ? row : rows() - 1 - row; }
    size_t endOfRecords(Order order) const;
    Sums findSums(size_t amounts, const NameOf& nameOf, Order order) const;
    Course courseOf(size_t column, size_t amount, size_t other, Order order) const;

    size_t m_columns;
    std::deque<int64_t> m_units; // of millions of rows, which no list should move
    std::deque<uint64_t> m_filled;
    std::vector<size_t> m_firstChange; // by column: the row that has another value than the first ones, or 0
    std::set<size_t> m_breaks;         // the rows behind them
};
