/*
 * Keeps the numbers of a file as whole millionths, row by row, and finds columns that run as a
 * balance of others. add() appends a row and notes where a column first changes, which lets
 * courseOf() give up early on most columns. followBalance() tries both orders of the rows for one
 * column, and findBalance() and isBalance() search with it. notCounted() works apart from these,
 * for a balance that has gaps.
 */
#include "rf/output/import/named/file_amounts.h"

#include <algorithm>
#include <cstdlib>

int64_t RFFileAmounts::unitsOf(const RFDecimal& number) {
    if (number.isNull())
        return kNone;
    constexpr int kDigits = 6;
    constexpr int64_t kLargest = INT64_MAX / 4; // two of them can be compared by their difference
    constexpr int64_t kSteps[] = {kOne, 100'000, 10'000, 1000, 100, 10, 1}; // by digits behind the point
    const std::optional<int64_t> units = number.units();
    const int scale = number.scale();
    // "12.34" has 1234 units and a scale of 2, so it becomes 1234 * 10'000 = 12'340'000. The limit
    // is divided beforehand, so that the product cannot overflow.
    return units && scale <= kDigits && std::abs(*units) < kLargest / kSteps[scale] ? *units * kSteps[scale] : kNone;
}

// The row needs a value for each column, as at() finds them by position alone.
void RFFileAmounts::add(const std::vector<int64_t>& row, uint64_t filled) {
    m_units.insert(m_units.end(), row.begin(), row.end());
    m_filled.push_back(filled);
    // Row 0 has nothing above it to differ from, so 0 can stand for "no change yet".
    for (size_t column = 0; column < m_columns && rows() > 1; ++column)
        if (m_firstChange[column] == 0 && row[column] != at(rows() - 2, column))
            m_firstChange[column] = rows() - 1;
}

RFFileAmounts::Course RFFileAmounts::courseOf(size_t column, size_t amount, size_t other, Order order) const {
    Course course;
    bool isNumbered = true; // 1, 2, 3 is no balance
    const auto follow = [&](size_t row) {
        const bool isDown = order == Order::oldestFirst;
        const int64_t above = at(row - 1, column), here = at(row, column);
        // Oldest first, a balance includes the amount of its own row. Newest first, the step down
        // to a row undoes the amount of the row above it.
        const size_t changed = isDown ? row : row - 1;
        const int64_t paid = amountAt(changed, amount) - (other == amount ? 0 : amountAt(changed, other));
        if (above == kNone || here == kNone || std::abs(here - above) != std::abs(paid))
            return false;
        isNumbered &= std::abs(paid) == kOne;
        // Oldest first, a balance that goes from 100 to 70 puts the row in "with" if its amount is
        // -30, and in "against" if it is 30.
        if (paid != 0)
            (isDown == (here - above == paid) ? course.with : course.against).push_back(changed);
        return true;
    };
    const size_t first = m_firstChange[column]; // where most columns show that they are none
    if (first == 0 || !follow(first))
        return {};
    // The trial has noted its row already, and the loop comes to it again.
    course = {};
    for (size_t row = 1; row < rows(); ++row)
        if (!follow(row))
            return {};
    return isNumbered ? Course() : course;
}

RFFileAmounts::Course RFFileAmounts::followBalance(size_t column, size_t amount, size_t other) const {
    const Course down = courseOf(column, amount, other, Order::oldestFirst);
    return down.isEmpty() ? courseOf(column, amount, other, Order::newestFirst) : down;
}

RFFileAmounts::Course RFFileAmounts::findBalance(size_t amount, size_t other) const {
    Course course;
    for (size_t column = 0; column < m_columns && course.isEmpty(); ++column)
        if (column != amount && column != other)
            course = followBalance(column, amount, other);
    return course;
}

bool RFFileAmounts::isBalance(size_t column, size_t amounts) const {
    constexpr size_t kMostAmounts = 50; // of an account: all pairs of hundreds would take minutes
    amounts = std::min(amounts, kMostAmounts);
    // Starting at the amount itself also tries a single column with signs. Swapped pairs are left
    // out: they only turn the sign.
    for (size_t amount = 0; amount < amounts; ++amount)
        for (size_t other = amount; other < amounts; ++other)
            if (amount != column && other != column && !followBalance(column, amount, other).isEmpty())
                return true;
    return false;
}

std::vector<size_t> RFFileAmounts::notCounted(size_t balance, uint64_t field, size_t amount) const {
    struct Direction {
        size_t steps = 0;
        std::vector<size_t> passed = {};
    } down, up; // from the oldest row, or from the newest
    std::vector<size_t> blank;
    size_t above = rows(), steps = 0;
    for (size_t row = 0; row < rows(); ++row) {
        // A field without a bit of its own has the mask 0: each row then passes as filled, and
        // nothing is reported.
        if ((filled(row) & field) != field) {
            if (isAmount(row, amount))
                blank.push_back(row);
            continue;
        }
        if (at(row, balance) == kNone) // a word, or a number that is not compared
            return {};
        const int64_t change = above == rows() ? 0 : at(row, balance) - at(above, balance);
        for (auto& [direction, paid] : {std::pair<Direction&, int64_t>(down, amountAt(row, amount)),
                                        {up, above == rows() ? 0 : -amountAt(above, amount)}})
            if (change != 0 && change == paid) {
                ++direction.steps;
                direction.passed.insert(direction.passed.end(), blank.begin(), blank.end());
            }
        steps += above != rows();
        above = row;
        blank.clear();
    }
    const Direction& order = down.steps >= up.steps ? down : up;
    // Two steps have to fit, and more than half of all, so that one equal number by chance proves
    // nothing.
    return order.steps > 1 && 2 * order.steps > steps ? order.passed : std::vector<size_t>();
}
