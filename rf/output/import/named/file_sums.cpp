#include "rf/output/import/named/file_sums.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdlib>
#include <numeric>

namespace {

using Named = RFFileSums::Named;

// From the first line down to each other one, so that the sum of any lines is one difference.
struct Column {
    std::vector<int64_t> sums = {0}, sizes = {0}; // these count what went out as well
    int64_t step = 0;                             // all amounts are multiples of it
    void add(int64_t amount) {
        sums.push_back(RFFileAmounts::plus(sums.back(), amount));
        sizes.push_back(RFFileAmounts::plus(sizes.back(), std::abs(amount)));
        if (step == 0 || amount % step != 0) // which is rare, and slow
            step = std::gcd(step, amount);
    }
};

int64_t between(const std::vector<int64_t>& sums, size_t first, size_t end) {
    return int64_t(uint64_t(sums[end]) - uint64_t(sums[first]));
}

// A line that adds up those above it: "Total" since the last sum, "Grand total" all of them, "Paid in" what went one
// way.
struct Sum {
    enum Of : uint8_t { sinceLast, oneWay, all } of = sinceLast;
    size_t before = 0;                 // the sum above it
    size_t first = 0, end = 0;         // the places of what it adds up; its parts may follow, such as the tax
    size_t next = 0;                   // the place below it
    std::vector<int64_t> records = {}; // what all above it add up to, by column
    // How unlikely it is by chance, with the sums above it: each digit that agrees counts one, and whatever else tells
    // it from a record, too.
    double evidence = -1;
};

class Search {
public:
    Search(const RFFileAmounts& amounts, size_t columns, const RFFileSums::NameOf& nameOf, bool isUp);
    RFFileSums result() const;

private:
    size_t lineAt(size_t place) const { return m_isUp ? m_amounts.rows() - 1 - place : place; }
    size_t countAmounts(size_t first, size_t end) const { return m_withAmount[end] - m_withAmount[first]; }
    void explain(size_t place, const std::vector<int64_t>& amounts);
    Sum explainBy(size_t place, const std::vector<int64_t>& amounts, size_t before, size_t beside) const;
    void compare(Sum& sum, const std::vector<int64_t>& amounts) const;
    int countLacking(size_t place, size_t first, size_t end) const;
    bool isAtEnd(const Sum& sum) const;
    bool isSumOfAll(const Sum& sum) const;

    const RFFileAmounts& m_amounts;
    const RFFileSums::NameOf& m_nameOf;
    const bool m_isUp;
    std::vector<Column> m_columns;
    std::vector<size_t> m_withAmount = {0}; // lines, down to each other one
    std::vector<Sum> m_sums = {Sum{.evidence = 0}};
    size_t m_last = 0; // the most evident one
};

Search::Search(const RFFileAmounts& amounts, size_t columns, const RFFileSums::NameOf& nameOf, bool isUp)
    : m_amounts(amounts), m_nameOf(nameOf), m_isUp(isUp), m_columns(columns) {
    m_sums[0].records.resize(columns);
    for (size_t place = 0; place < amounts.rows(); ++place) {
        bool hasAmount = false;
        for (size_t column = 0; column < columns; ++column) {
            m_columns[column].add(amounts.amountAt(lineAt(place), column));
            hasAmount |= amounts.isAmount(lineAt(place), column);
        }
        m_withAmount.push_back(m_withAmount.back() + hasAmount);
    }
    std::vector<int64_t> here(columns);
    for (size_t place = 0; place < amounts.rows(); ++place)
        if (countAmounts(place, place + 1) > 0) {
            for (size_t column = 0; column < columns; ++column)
                here[column] = amounts.amountAt(lineAt(place), column);
            explain(place, here);
        }
}

// In the way that is least likely by chance. The lines below decide between the sums.
void Search::explain(size_t place, const std::vector<int64_t>& amounts) {
    constexpr size_t kMostBeside = 2;
    Sum best;
    for (const size_t before : {size_t(0), m_last})
        for (size_t beside = 0; beside <= std::min(place, m_isUp ? 0 : kMostBeside); ++beside)
            if (Sum sum = explainBy(place, amounts, before, beside);
                sum.end > 0 && (best.end == 0 || sum.evidence > best.evidence))
                best = std::move(sum);
    if (best.end == 0)
        return;
    const Sum& before = m_sums[best.before];
    for (size_t column = 0; column < m_columns.size(); ++column)
        best.records.push_back(
            RFFileAmounts::plus(before.records[column], between(m_columns[column].sums, before.next, place)));
    m_sums.push_back(std::move(best));
    if (m_sums.back().evidence >= m_sums[m_last].evidence)
        m_last = m_sums.size() - 1;
}

// How many values the line lacks that all of these have. Two say as much as twenty.
int Search::countLacking(size_t place, size_t first, size_t end) const {
    constexpr size_t kMostLines = 100;
    uint64_t common = end > first ? ~uint64_t(0) : 0;
    for (size_t other = end - std::min(end - first, kMostLines); other < end; ++other)
        common &= m_amounts.filled(lineAt(other));
    return std::min(std::popcount(common & ~m_amounts.filled(lineAt(place))), 2);
}

// Tax or cash may stand below the last sum.
bool Search::isAtEnd(const Sum& sum) const {
    size_t end = sum.next;
    while (end < m_amounts.rows() && countLacking(end, sum.first, sum.end) > 0)
        ++end;
    return end == m_amounts.rows();
}

// The last line adds up all others: what an account has left after all that came in and went out, or a total with a
// day that its records lack.
bool Search::isSumOfAll(const Sum& sum) const {
    if (sum.of == Sum::oneWay || countAmounts(0, sum.end) < 2 || !isAtEnd(sum))
        return false;
    for (const Column& column : m_columns)
        if (std::abs(column.sums[sum.end]) != column.sizes[sum.end])
            return true;
    uint64_t filled = 0;
    for (size_t other = 0; other < sum.end; ++other)
        filled |= m_amounts.filled(lineAt(other));
    return (m_amounts.filled(lineAt(sum.next - 1)) & ~filled) != 0;
}

// Which lines the amounts add up, and how many digits say so.
void Search::compare(Sum& sum, const std::vector<int64_t>& amounts) const {
    constexpr double kMostDigits = 3;
    constexpr size_t kByChance = 10; // of hundreds of columns, one agrees with any line
    size_t agreeing = 0, filled = 0;
    const Sum& before = m_sums[sum.before];
    const bool hasMore = countAmounts(before.next, sum.end) > 0 || before.first > 0;
    for (size_t i = 0; i < m_columns.size(); ++i) {
        const int64_t amount = amounts[i], size = std::abs(amount),
                      added = between(m_columns[i].sums, before.next, sum.end),
                      sizes = between(m_columns[i].sizes, before.next, sum.end);
        const std::pair<Sum::Of, bool> ways[] = {
            {Sum::sinceLast, amount == added},
            {Sum::oneWay, RFFileAmounts::plus(size, size) == RFFileAmounts::plus(sizes, amount > 0 ? added : -added)},
            {Sum::all, hasMore && amount == RFFileAmounts::plus(before.records[i], added)}};
        const auto way = std::ranges::find(ways, true, &std::pair<Sum::Of, bool>::second);
        agreeing += way != std::end(ways) && amount != 0;
        filled += amount != 0;
        const double digits = std::log10(double(size) / double(std::max<int64_t>(m_columns[i].step, 1)));
        if (way != std::end(ways) && amount != 0 && std::min(digits, kMostDigits) > sum.evidence) {
            sum.evidence = std::min(digits, kMostDigits);
            sum.of = way->first;
        }
    }
    if (agreeing * kByChance < filled)
        sum.evidence = -1;
}

// Its end is 0 where nothing explains it.
Sum Search::explainBy(size_t place, const std::vector<int64_t>& amounts, size_t link, size_t beside) const {
    const Sum& before = m_sums[link];
    Sum sum = {.before = link, .first = before.next, .end = place - beside, .next = place + 1};
    if (sum.end < sum.first)
        return {};
    const size_t summands = countAmounts(sum.first, sum.end);
    compare(sum, amounts);
    if (sum.evidence < 0 || (beside > 0 && summands < size_t(beside == 1) + 1)) // tax, and the rest
        return {};
    const Named name = m_nameOf(lineAt(place));
    if (name == Named::record && !isSumOfAll(sum)) // by chance, a record may be the sum of others
        return {};
    if (sum.of == Sum::all)
        sum.first = 0;
    else if (summands == 1) // it is a copy, and the next record may cost the same
        sum.evidence = name == Named::sum || sum.next == m_amounts.rows() ? 0 : -1;
    const int lacking = countLacking(place, sum.first, sum.end),
              unlike = name == Named::alone && lacking == 0 ? 0 : int(name);
    sum.evidence += before.evidence + lacking + unlike - !isAtEnd(sum);
    return sum;
}

RFFileSums Search::result() const {
    constexpr double kEnough = 2.5;
    const auto best = std::ranges::max_element(m_sums, {}, &Sum::evidence);
    RFFileSums found{.counted = std::vector<bool>(m_amounts.rows())};
    if (best->evidence < kEnough)
        return found;
    found.evidence = best->evidence;
    for (const Sum* sum = &*best; sum != m_sums.data(); sum = &m_sums[sum->before]) {
        for (size_t place = m_sums[sum->before].next; place < sum->end; ++place)
            if (sum->of == Sum::all)
                found.unsure.insert(lineAt(place));
            else
                found.counted[lineAt(place)] = countAmounts(place, place + 1) > 0;
        for (size_t place = sum->end; place < sum->next; ++place)
            found.lines.insert(lineAt(place));
        size_t first = sum->first; // below a heading
        while (first + 1 < sum->end && countAmounts(first, first + 1) == 0)
            ++first;
        if (first + 1 < sum->end || found.first == found.last) { // that of one line proves little
            found.sum = lineAt(sum->next - 1);
            found.first = lineAt(first);
            found.last = lineAt(sum->end - 1);
        }
    }
    for (size_t place = best->next; place < m_amounts.rows(); ++place) // tax and cash may stand below the last sum
        if (m_nameOf(lineAt(place)) != Named::record)
            found.lines.insert(lineAt(place));
    // An account begins with a balance. It may be a payment where it has no less than these.
    const auto goesBothWays = [&](const Column& column) {
        return std::abs(column.sums[best->next]) != column.sizes[best->next];
    };
    const bool isCalledSum = m_nameOf(lineAt(0)) == Named::sum;
    if (isCalledSum || std::ranges::any_of(m_columns, goesBothWays))
        (isCalledSum || countLacking(0, 1, best->end) > 0 ? found.lines : found.unsure).insert(lineAt(0));
    return found;
}

} // namespace

RFFileSums rfFindSums(const RFFileAmounts& amounts, size_t columns, const RFFileSums::NameOf& nameOf) {
    const RFFileSums down = Search(amounts, columns, nameOf, false).result(),
                     up = Search(amounts, columns, nameOf, true).result();
    return up.evidence > down.evidence ? up : down;
}
