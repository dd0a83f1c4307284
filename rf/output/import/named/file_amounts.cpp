#include "rf/output/import/named/file_amounts.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <numeric>

namespace {

constexpr int kDigits = 6;
constexpr int64_t kOne = 1'000'000;

int64_t plus(int64_t sum, int64_t amount) {
    return int64_t(uint64_t(sum) + uint64_t(amount)); // of codes it is too large
}

} // namespace

int64_t RFFileAmounts::unitsOf(const RFDecimal& number) {
    if (number.isNull())
        return kNone;
    constexpr int64_t kLargest = INT64_MAX / 4; // two of them can be compared by their difference
    constexpr int64_t kSteps[] = {kOne, 100'000, 10'000, 1000, 100, 10, 1}; // by digits behind the point
    const std::optional<int64_t> units = number.units();
    const int scale = number.scale();
    return units && scale <= kDigits && std::abs(*units) < kLargest / kSteps[scale] ? *units * kSteps[scale] : kNone;
}

bool RFFileAmounts::isBalance(size_t column, size_t count) const {
    const auto isEmpty = [this](size_t amount) {
        for (size_t row = 0; row < rows(); ++row)
            if (isAmount(row, amount))
                return false;
        return true;
    };
    std::vector<size_t> amounts;
    for (size_t amount = 0; amount < count && !isEmpty(column); ++amount)
        if (amount != column && !isEmpty(amount))
            amounts.push_back(amount);
    for (const size_t amount : amounts)
        for (const size_t other : amounts)
            if (other >= amount && isBalanceOf(column, amount, other))
                return true;
    return false;
}

bool RFFileAmounts::isBalanceOf(size_t column, size_t amount, size_t other) const {
    return isBalanceOf(column, amount, other, Order::oldestFirst) ||
           isBalanceOf(column, amount, other, Order::newestFirst);
}

bool RFFileAmounts::isBalanceOf(size_t column, size_t amount, size_t other, Order order) const {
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

RFFileAmounts::Course RFFileAmounts::followBalance(size_t column, size_t amount,
                                                   std::optional<bool> isNewestFirst) const {
    Course best;
    for (const bool isReverse : {false, true}) {
        if (isNewestFirst.value_or(isReverse) != isReverse ||
            !isBalanceOf(column, amount, amount, isReverse ? Order::newestFirst : Order::oldestFirst))
            continue;
        Course course;
        bool isNumbered = true; // 1, 2, 3 is no balance
        for (size_t row = 1; row < rows(); ++row) {
            const size_t changed = row - isReverse, before = row - !isReverse;
            const int64_t change = at(changed, column) - at(before, column);
            isNumbered &= std::abs(change) == kOne;
            if (change != 0)
                (change == at(changed, amount) ? course.with : course.against).push_back(changed);
        }
        if (isNumbered)
            continue;
        if (best.with.size() + best.against.size() == 0 || course.against.size() < best.against.size())
            best = std::move(course);
    }
    return best;
}

RFFileAmounts::Balances RFFileAmounts::findBalances() const {
    if (rows() < 3 || m_columns == 0)
        return {};
    const Balances found = findBalances(Order::oldestFirst);
    return found.rows.empty() ? findBalances(Order::newestFirst) : found;
}

RFFileAmounts::Balances RFFileAmounts::findBalances(Order order) const {
    constexpr int64_t kStepsBeyondChance = 1000;
    const size_t last = rows() - 1; // all rows are counted from the oldest one
    const auto place = [&](size_t row) { return order == Order::oldestFirst ? row : last - row; };
    const auto amountOf = [&](size_t row) { return at(place(row), 0); };
    if (amountOf(0) == kNone || !isAmount(place(last), 0))
        return {};
    uint64_t common = ~uint64_t(0); // that all payments have
    int64_t sum = amountOf(0), step = sum;
    bool isIn = sum > 0, isOut = sum < 0;
    const auto hasLess = [&](size_t row) { return (common & ~m_filled[place(row)]) != 0; };
    for (size_t end = 1; end < last; ++end) {
        const int64_t amount = amountAt(place(end), 0);
        common &= m_filled[place(end)];
        sum = plus(sum, amount);
        step = std::gcd(step, amount);
        isIn |= amount > 0;
        isOut |= amount < 0;
        if (sum != amountOf(last))
            continue;
        std::vector<size_t> balances = {place(0)};
        while (end + balances.size() <= last && hasLess(end + balances.size()))
            balances.push_back(place(end + balances.size()));
        const bool haveLess = end + balances.size() > last && hasLess(0);
        if ((!haveLess && end + 1 < last) ||
            haveLess + (isIn && isOut) + (std::abs(sum / step) >= kStepsBeyondChance) < 2)
            continue;
        if (!haveLess)
            balances = {place(0), place(last)};
        std::ranges::sort(balances);
        return {balances, place(last), std::min(place(0), place(end)), std::max(place(0), place(end))};
    }
    return {};
}

// What some rows add up to.
class RFFileAmounts::Tally {
public:
    Tally(const RFFileAmounts& amounts, size_t columns, size_t first)
        : first(first), m_amounts(&amounts), m_columns(columns) {}

    void add(size_t row) {
        m_common &= m_amounts->m_filled[row];
        for (size_t i = 0; i < m_columns.size(); ++i)
            if (m_amounts->isAmount(row, i)) {
                const int64_t amount = m_amounts->at(row, i);
                Column& column = m_columns[i];
                if (column.step == 0 || amount % column.step != 0) // which is rare, and slow
                    column.step = std::gcd(column.step, amount);
                for (Sum* const sum : {&column.all, amount > 0 ? &column.in : &column.out})
                    *sum = {plus(sum->amount, amount), sum->summands + 1};
            }
    }

    struct Match {
        int summands = 0;
        double steps = 1;    // 10, 20 and 30 are 1, 2 and 3 steps: the fewer, the more likely is chance
        double most = 0;     // of one column
        bool isWhole = true; // else a tax was rounded, or a number is an average
    };
    // Quantities alone are no sums. Behind the rows, what came in and what went out may be added up apart.
    Match compare(size_t row, size_t amounts, bool isBehind) const {
        Match match;
        bool hasAmount = amounts == 0;
        for (size_t i = 0; i < m_columns.size(); ++i) {
            if (!m_amounts->isAmount(row, i))
                continue;
            const auto& [all, in, out, step] = m_columns[i];
            const int64_t amount = m_amounts->at(row, i);
            const Sum& sum = !isBehind || amount == all.amount ? all : amount > 0 ? in : out;
            if (sum.amount != amount) {
                match.isWhole = false;
                continue;
            }
            hasAmount |= i < amounts;
            match.summands = std::max(match.summands, sum.summands);
            const double steps = std::abs(double(amount) / double(step));
            match.steps *= steps;
            match.most = std::max(match.most, i < amounts ? steps : 0);
        }
        return hasAmount ? match : Match();
    }

    // Values that each of the rows has.
    int countLacking(size_t row) const { return std::popcount(m_common & ~m_amounts->m_filled[row]); }

    size_t first;

private:
    struct Sum {
        int64_t amount = 0;
        int summands = 0;
    };
    struct Column {
        Sum all, in, out;
        int64_t step = 0;
    };
    const RFFileAmounts* m_amounts;
    std::vector<Column> m_columns;
    uint64_t m_common = ~uint64_t(0);
};

// Some people write the sum above the rows.
bool RFFileAmounts::beginsWithSum(size_t columns, size_t amounts) const {
    constexpr double kFewSteps = 100;
    uint64_t lacking = rows() < 3 ? 0 : ~m_filled[0];
    for (size_t row = 1; row < rows() && lacking != 0; ++row)
        lacking &= m_filled[row];
    if (lacking == 0)
        return false;
    Tally below(*this, columns, 1);
    for (size_t row = 1; row < rows(); ++row)
        below.add(row);
    const Tally::Match match = below.compare(0, amounts, false);
    return match.summands > 1 && match.isWhole && match.steps >= kFewSteps;
}

// Lines behind them have less than the first row, or lack what all rows have.
size_t RFFileAmounts::endOfRows() const {
    size_t end = rows();
    uint64_t common = end > 0 ? m_filled[0] : 0, behind = common;
    for (size_t row = 1; row < rows(); ++row) {
        behind &= m_filled[row];
        if ((common & ~m_filled[row]) != 0 || std::popcount(m_filled[row]) < std::popcount(m_filled[0])) {
            end = std::min(end, row);
            continue;
        }
        common = behind;
        end = rows();
    }
    return end;
}

std::vector<RFFileAmounts::Sum> RFFileAmounts::findSums(size_t columns, size_t amounts,
                                                        const std::function<Named(size_t row)>& nameOf) const {
    if (rows() > 0 && nameOf(0) != Named::other && beginsWithSum(columns, amounts))
        return {{0, 1, rows() - 1, false}};
    const size_t end = endOfRows();
    constexpr double kStepsBeyondChance = 1000, kFewSteps = 100;
    const auto isSum = [&](size_t row, const Tally& above) {
        const auto [summands, steps, most, isWhole] = above.compare(row, amounts, row >= end);
        if (summands == 0)
            return false;
        const int lacking = above.countLacking(row);
        const bool isLast = row + 1 == rows(), isBehind = row >= end && lacking > 0;
        const Named name = nameOf(row);
        if (!isWhole)
            return summands > 1 && (name == Named::sum || (isLast && most >= kStepsBeyondChance));
        if (summands == 1 && name == Named::sum) // of one sale, or the balance of a month without payments
            return isLast && (lacking > 0 || nameOf(above.first) == Named::sum);
        if (summands == 1)
            return false;
        if (name == Named::other && isLast && amounts > 0)
            return steps >= kStepsBeyondChance;
        if (name == Named::sum || name == Named::other)
            return name == Named::sum;
        if (amounts == 0)
            return isBehind && steps >= kFewSteps;
        const bool isApart = name == Named::dayless || isLast || isBehind;
        return steps >= kStepsBeyondChance || (summands > 2 && isApart) ||
               (steps >= kFewSteps && (isApart || lacking > 0 || row + 1 == end));
    };
    std::vector<Sum> sums;
    Tally all(*this, columns, 0), sinceLast = all, rowsAlone = all;
    for (size_t row = 0; row < rows(); ++row) {
        if (std::ranges::binary_search(m_breaks, row))
            sinceLast = Tally(*this, columns, row);
        if (row == end)
            rowsAlone = all;
        const bool isOfLast = isSum(row, sinceLast), isOfAll = isOfLast || isSum(row, all),
                   isFound = isOfAll || (end > 1 && row > end && isSum(row, rowsAlone));
        if (isFound && !isOfAll) // what stands between the rows and their sum is none
            for (size_t line = std::max(end, sums.empty() ? 0 : sums.back().row + 1); line < row; ++line)
                sums.push_back({line, line, line, false});
        const bool isBehindSum = (row >= end && !sums.empty() && sums.back().row + 1 == row) ||
                                 (!m_breaks.empty() && m_breaks.back() > 0 && row >= m_breaks.back());
        const bool isBelow = !isFound && isBehindSum && nameOf(row) != Named::other;
        // It is not proven, as the sum of a week with one row, but the next one does not add it up.
        const auto sum = sinceLast.compare(row, amounts, false);
        const bool isLikely = sum.summands > 0 && sum.isWhole && sinceLast.countLacking(row) > 0;
        if (isFound || isBelow)
            sums.push_back({row, isBelow ? row : isOfLast ? sinceLast.first : 0, isOfAll ? row - 1 : end - 1, isBelow});
        else
            all.add(row);
        sinceLast.add(row);
        if (isFound || isBelow || isLikely)
            sinceLast = Tally(*this, columns, row + 1);
    }
    return sums;
}
