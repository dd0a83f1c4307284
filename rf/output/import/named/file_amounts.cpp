#include "rf/output/import/named/file_amounts.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstdlib>
#include <numeric>
#include <utility>

int64_t RFFileAmounts::unitsOf(const RFDecimal& number) {
    if (number.isNull())
        return kNone;
    constexpr int kDigits = 6;
    constexpr int64_t kLargest = INT64_MAX / 4; // two of them can be compared by their difference
    constexpr int64_t kSteps[] = {kOne, 100'000, 10'000, 1000, 100, 10, 1}; // by digits behind the point
    const std::optional<int64_t> units = number.units();
    const int scale = number.scale();
    return units && scale <= kDigits && std::abs(*units) < kLargest / kSteps[scale] ? *units * kSteps[scale] : kNone;
}

void RFFileAmounts::add(const std::vector<int64_t>& row, uint64_t filled) {
    m_units.insert(m_units.end(), row.begin(), row.end());
    m_filled.push_back(filled);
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
        const size_t changed = isDown ? row : row - 1;
        const int64_t paid = amountAt(changed, amount) - (other == amount ? 0 : amountAt(changed, other));
        if (above == kNone || here == kNone || std::abs(here - above) != std::abs(paid))
            return false;
        isNumbered &= std::abs(paid) == kOne;
        if (paid != 0)
            (isDown == (here - above == paid) ? course.with : course.against).push_back(changed);
        return true;
    };
    const size_t first = m_firstChange[column]; // where most columns show that they are none
    if (first == 0 || !follow(first))
        return {};
    course = {};
    for (size_t row = 1; row < rows(); ++row)
        if (!follow(row))
            return {};
    return isNumbered ? Course() : course;
}

RFFileAmounts::Course RFFileAmounts::followBalance(size_t column, size_t amount, size_t other,
                                                   std::optional<bool> isNewestFirst) const {
    const Course down = courseOf(column, amount, other, Order::oldestFirst),
                 up = courseOf(column, amount, other, Order::newestFirst);
    return isNewestFirst.value_or(down.isEmpty()) ? up : down;
}

bool RFFileAmounts::isBalance(size_t column, size_t amounts) const {
    for (size_t amount = 0; amount < amounts; ++amount)
        for (size_t other = amount; other < amounts; ++other)
            if (amount != column && other != column && !followBalance(column, amount, other, {}).isEmpty())
                return true;
    return false;
}

// What some lines add up to.
class RFFileAmounts::Tally {
public:
    Tally(const RFFileAmounts& amounts, size_t columns) : m_amounts(&amounts), m_columns(columns) {}

    void add(size_t line) {
        if (m_count == 0)
            first = line;
        const uint64_t filled = m_amounts->m_filled[line];
        m_common = m_count++ < 2 ? filled : m_common & filled; // an account may begin with a balance, which has less
        for (size_t i = 0; i < m_columns.size(); ++i)
            if (m_amounts->isAmount(line, i)) {
                const int64_t amount = m_amounts->at(line, i);
                Column& column = m_columns[i];
                if (column.step == 0 || amount % column.step != 0) // which is rare, and slow
                    column.step = std::gcd(column.step, amount);
                int64_t& side = amount > 0 ? column.in : column.out;
                side = plus(side, std::abs(amount));
                ++column.summands;
            }
    }

    // How many values the line lacks that all of these have. Two say as much as twenty.
    int countLacking(size_t line) const { return std::min(std::popcount(m_common & ~m_amounts->m_filled[line]), 2); }
    bool goesBothWays() const {
        return std::ranges::any_of(m_columns, [](const Column& c) { return c.in != 0 && c.out != 0; });
    }

    // How sure it is that the line adds these up. Each digit of the sum makes chance less likely, and whatever else
    // tells the line from a record counts like one.
    double evidence(size_t line, bool isAtEnd, const NameOf& nameOf) const {
        constexpr double kMostDigits = 3, kOfManySummands = 1.3; // 10, 20 and 30 may be prices, and so may 1, 2 and 3
        double digits = 0;
        int summands = 0;
        bool isOfAll = false;
        const int lacking = countLacking(line);
        for (size_t i = 0; i < m_columns.size(); ++i) {
            const auto& [in, out, step, count] = m_columns[i];
            const int64_t sum = m_amounts->amountAt(line, i), size = std::abs(sum);
            // What came in or went out, and the turnover, are added up apart behind the records alone.
            const bool isApart = isAtEnd && lacking > 0 && (size == (sum > 0 ? in : out) || size == plus(in, out));
            if (sum == 0 || (sum != plus(in, -out) && !isApart))
                continue;
            isOfAll |= sum == plus(in, -out);
            summands = std::max(summands, count);
            digits = std::max(digits, std::log10(double(size) / double(std::abs(step))));
        }
        const Named name = summands > 0 ? nameOf(line) : Named::record;
        if (name == Named::record)
            return 0;
        const int unlike = name == Named::sum ? 3 : name != Named::other ? 1 : isOfAll ? 0 : -1;
        return std::min(digits, kMostDigits) + lacking + unlike + isAtEnd +
               (summands > 2 && name != Named::other ? kOfManySummands : 0) - (summands == 1 && name != Named::sum);
    }

    size_t first = 0;

private:
    struct Column {
        int64_t in = 0, out = 0, step = 0;
        int summands = 0;
    };
    const RFFileAmounts* m_amounts;
    std::vector<Column> m_columns;
    uint64_t m_common = 0;
    int m_count = 0;
};

RFFileAmounts::Sums RFFileAmounts::findSums(size_t amounts, const NameOf& nameOf, bool isNewestFirst) const {
    const Order order = isNewestFirst ? Order::newestFirst : Order::oldestFirst,
                other = isNewestFirst ? Order::oldestFirst : Order::newestFirst;
    const Sums found = findSums(amounts, nameOf, order);
    return found.lines.empty() ? findSums(amounts, nameOf, other) : found; // totals may stand above their records
}

// Behind the records, lines lack what each of these has: there they lack most of it for the last time. An account may
// begin with a balance, which has less.
size_t RFFileAmounts::endOfRecords(Order order) const {
    std::vector<uint64_t> common; // of the records down to each line
    for (size_t row = 0; row < rows(); ++row) {
        const uint64_t filled = m_filled[lineAt(row, order)];
        common.push_back(row < 2 ? filled : common[row - 1] & filled);
    }
    size_t end = rows();
    uint64_t behind = 0;
    int most = 0;
    for (size_t row = rows(); row-- > 1;) {
        behind |= m_filled[lineAt(row, order)];
        most = std::max(most, int(row == 1)); // below one record alone, two values
        if (const int lacking = std::popcount(common[row - 1] & ~behind); lacking > most) {
            most = lacking;
            end = row;
        }
    }
    return end;
}

RFFileAmounts::Sums RFFileAmounts::findSums(size_t amounts, const NameOf& nameOf, Order order) const {
    constexpr double kEnough = 4;
    const size_t end = endOfRecords(order);
    Sums found;
    size_t rest = end; // lines that may stand beside a sum, as net, tax and cash do
    const auto leaveOutRest = [&](size_t until) {
        for (; rest < until; ++rest)
            if (nameOf(lineAt(rest, order)) < Named::other)
                found.lines.insert(lineAt(rest, order));
    };
    const Tally none(*this, amounts);
    Tally all = none, sinceLast = none, records = none, behind = none;
    std::array before = {none, none}; // all before the last line, and before the last two
    std::set<size_t> ofOne;           // lines that are the sum of a week with one row, if another week has a sum
    const auto known = m_breaks.upper_bound(0); // a balance may stand above all rows, and the whole sum below them
    bool hasParts = known != m_breaks.end() && *known < rows();
    for (size_t row = 0; row < rows(); ++row) {
        const size_t line = lineAt(row, order);
        if (m_breaks.contains(order == Order::oldestFirst ? line : line + 1))
            sinceLast = none;
        const auto evidence = [&, isAtEnd = row >= end || row + 1 == rows()](const Tally& above) {
            return above.evidence(line, isAtEnd, nameOf);
        };
        const std::array above = {&sinceLast, &all, &records};
        const auto proven =
            std::ranges::find_if(above, [&](const Tally* tally) { return evidence(*tally) >= kEnough; });
        const Tally* sum = proven == above.end() ? nullptr : *proven;
        size_t last = sum == &records ? std::min(end, row) : row; // behind the summands
        // Tax or cash may stand between the records and their sum, which does not count it.
        const auto areAlone = [&](size_t from) {
            while (from < row && nameOf(lineAt(from, order)) < Named::other)
                ++from;
            return from == row;
        };
        for (size_t beside = 1; order == Order::oldestFirst && beside <= before.size() && beside + 1 < row && !sum;
             ++beside)
            if (evidence(before[beside - 1]) >= kEnough + double(beside) && areAlone(row - beside)) {
                sum = &(all = before[beside - 1]);
                last = row - beside;
            }
        if (!sum) {
            const bool isOfOne = evidence(sinceLast) > 0 && sinceLast.countLacking(line) > 1;
            (row < end ? records : behind).add(line);
            if (isOfOne) {
                ofOne.insert(line);
                sinceLast = none;
            } else {
                std::swap(before[0], before[1]); // which allocates nothing
                before[0] = all;
                all.add(line);
                sinceLast.add(line);
            }
            continue;
        }
        if (sum != &sinceLast && (!found.lines.empty() || evidence(behind) > 0))
            leaveOutRest(row);
        if (found.first == found.sum) {
            found = {found.lines, {}, line, sum->first, lineAt(last - 1, order)};
            for (; last < row; ++last)
                if (!found.lines.contains(lineAt(last, order)))
                    found.uncounted.insert(lineAt(last, order));
        }
        found.lines.insert(line);
        hasParts |= sum == &sinceLast;
        rest = std::max(end, row + 1);
        sinceLast = none;
    }
    if (!found.lines.empty())
        leaveOutRest(rows());
    if (hasParts)
        found.lines.merge(ofOne);
    const size_t first = rows() > 0 ? lineAt(0, order) : 0;
    if (found.lines.empty() || found.first != first || found.sum == first)
        return found;
    // An account begins with a balance, too, which has no more than the last one. What stands beside that is no
    // payment.
    bool hasAmount = false;
    for (size_t column = 0; column < amounts; ++column)
        hasAmount |= isAmount(first, column);
    const bool isBalance = hasAmount && (all.goesBothWays() || records.countLacking(first) > 1) &&
                           (m_filled[first] & ~m_filled[found.sum]) == 0 &&
                           (nameOf(found.sum) == Named::other || records.countLacking(first) > 0);
    found.mayBeginWithBalance = isBalance && nameOf(first) != Named::sum;
    if (isBalance || nameOf(first) == Named::sum)
        found.lines.insert(first);
    const auto [top, bottom] = std::minmax(found.first, found.last);
    for (size_t row = end; row < rows() && isBalance; ++row)
        if (const size_t line = lineAt(row, order); line < top || line > bottom) // what the balance counts is a payment
            found.lines.insert(line);
    return found;
}
