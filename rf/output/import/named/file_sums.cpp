#include "rf/output/import/named/file_sums.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstdlib>
#include <numeric>
#include <utility>

namespace {

using Named = RFFileSums::Named;
using Amounts = std::vector<int64_t>; // of a line, by column

int64_t plus(int64_t one, int64_t other) {
    return RFFileAmounts::plus(one, other);
}

int64_t minus(int64_t one, int64_t other) {
    return int64_t(uint64_t(one) - uint64_t(other));
}

// All lines down to one of them.
struct Above {
    Amounts sums, sizes; // these count what went out as well
    size_t lines = 0;    // that have an amount
};

// A line that adds up those above it: "Total" since the last sum, "Grand total" all of them.
struct Sum {
    size_t place = 0;          // or that of the line below it, where the select leaves it out
    bool isKnown = true;       // the select leaves it out, or it is the beginning
    size_t before = 0;         // the sum above it
    size_t first = 0, end = 0; // the places of what it adds up; its parts may follow, such as the tax
    bool isOfAll = false;
    bool isApart = false; // it adds up what came in, what went out, or both without their signs
    double evidence = -1; // with that of the sums above it
    Above above = {};     // with the line
    Amounts records = {}; // all of them down to it
    size_t next() const { return place + !isKnown; }
};

class Search {
public:
    Search(const RFFileAmounts& amounts, const std::vector<size_t>& columns, const RFFileSums::NameOf& nameOf,
           bool isUp);
    RFFileSums result() const;

private:
    size_t lineAt(size_t place) const { return m_isUp ? m_amounts.rows() - 1 - place : place; }
    void addKnown(size_t place);
    void addLine(size_t place);
    void addHere(Above& above) const;
    void explain(size_t place, bool isKnown);
    Sum explainBy(size_t place, bool isKnown, size_t before, size_t beside) const;
    Sum compare(const Sum& before, size_t beside) const;
    int countLacking(size_t place, size_t first, size_t end) const;
    bool isAtEnd(const Sum& sum, size_t place) const;
    bool isSumOfAll(const Sum& sum, size_t place) const;
    void judgeFirst(RFFileSums& found, const Sum& sum) const;

    static constexpr size_t kMostBeside = 2, kMostOpen = 4;
    const RFFileAmounts& m_amounts;
    const std::vector<size_t>& m_columns;
    const RFFileSums::NameOf& m_nameOf;
    const bool m_isUp;
    Amounts m_steps;                            // all amounts of a column are multiples of it
    Amounts m_here;                             // of the line that is looked at
    std::array<Above, kMostBeside + 1> m_above; // all lines above it, and all but the last ones
    std::vector<Sum> m_sums = {Sum{.evidence = 0}};
    std::vector<size_t> m_open = {0}; // which others may follow
};

Search::Search(const RFFileAmounts& amounts, const std::vector<size_t>& columns, const RFFileSums::NameOf& nameOf,
               bool isUp)
    : m_amounts(amounts), m_columns(columns), m_nameOf(nameOf), m_isUp(isUp), m_steps(columns.size()),
      m_here(columns.size()) {
    for (size_t row = 0; row < amounts.rows(); ++row)
        for (size_t column = 0; column < columns.size(); ++column)
            if (const int64_t amount = amounts.amountAt(row, columns[column]);
                m_steps[column] == 0 || amount % m_steps[column] != 0) // which is rare, and slow
                m_steps[column] = std::gcd(m_steps[column], amount);
    m_above.fill({m_here, m_here});
    m_sums[0].above = m_above[0];
    m_sums[0].records = m_here;
    for (size_t place = 0; place < amounts.rows(); ++place) {
        addKnown(place);
        addLine(place);
    }
    addKnown(amounts.rows());
}

void Search::addKnown(size_t place) {
    if (m_isUp) // sums that the select leaves out stand below their records, as most do
        return;
    for (const Amounts& known : m_amounts.leftOutAt(place)) {
        for (size_t column = 0; column < m_columns.size(); ++column)
            m_here[column] = known[m_columns[column]];
        explain(place, true);
    }
}

void Search::addLine(size_t place) {
    for (size_t column = 0; column < m_columns.size(); ++column)
        m_here[column] = m_amounts.amountAt(lineAt(place), m_columns[column]);
    const bool hasAmount = std::ranges::any_of(m_here, [](int64_t amount) { return amount != 0; });
    if (hasAmount)
        explain(place, false);
    std::ranges::rotate(m_above, m_above.end() - 1);
    m_above[0] = m_above[1];
    if (hasAmount)
        addHere(m_above[0]);
}

void Search::addHere(Above& above) const {
    ++above.lines;
    for (size_t column = 0; column < m_columns.size(); ++column) {
        above.sums[column] = plus(above.sums[column], m_here[column]);
        above.sizes[column] = plus(above.sizes[column], std::abs(m_here[column]));
    }
}

// In the way that is least likely by chance. The lines below decide between the sums.
void Search::explain(size_t place, bool isKnown) {
    Sum best;
    for (const size_t before : m_open)
        for (size_t beside = 0; beside <= (m_isUp ? 0 : kMostBeside); ++beside)
            if (Sum sum = explainBy(place, isKnown, before, beside);
                sum.end > 0 && (best.end == 0 || sum.evidence > best.evidence))
                best = std::move(sum);
    if (best.end == 0)
        return;
    const Sum& before = m_sums[best.before];
    best.above = m_above[0];
    best.records = before.records;
    for (size_t column = 0; column < m_columns.size(); ++column)
        best.records[column] = plus(best.records[column], minus(best.above.sums[column], before.above.sums[column]));
    if (!isKnown)
        addHere(best.above);
    m_sums.push_back(std::move(best));
    m_open.push_back(m_sums.size() - 1);
    if (m_open.size() > kMostOpen)
        m_open.erase(std::ranges::min_element(m_open.begin() + 1, m_open.end(), {},
                                              [this](size_t sum) { return m_sums[sum].evidence; }));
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
bool Search::isAtEnd(const Sum& sum, size_t place) const {
    constexpr size_t kMost = 6;
    size_t end = place + 1;
    while (end < m_amounts.rows() && end < place + kMost && countLacking(end, sum.first, sum.end) > 0)
        ++end;
    return end == m_amounts.rows();
}

// The last line adds up all others: what an account has left after all that came in and went out, or a total with a
// day that its records lack.
bool Search::isSumOfAll(const Sum& sum, size_t place) const {
    constexpr double kFewestDigits = 3; // with fewer, it may be so by chance
    const Above& above = m_above[place - sum.end];
    if (sum.before != 0 || sum.isOfAll || sum.isApart || above.lines < 2 || sum.evidence < kFewestDigits ||
        !isAtEnd(sum, place))
        return false;
    for (size_t column = 0; column < m_columns.size(); ++column)
        if (std::abs(above.sums[column]) != above.sizes[column])
            return true;
    uint64_t filled = 0;
    for (size_t other = 0; other < sum.end; ++other)
        filled |= m_amounts.filled(lineAt(other));
    return (m_amounts.filled(lineAt(place)) & ~filled) != 0;
}

// What the amounts are to those since that sum: each digit makes chance less likely.
Sum Search::compare(const Sum& before, size_t beside) const {
    constexpr double kMostDigits = 3;
    const bool hasMore = m_above[beside].lines > before.above.lines;
    Sum best;
    for (size_t column = 0; column < m_columns.size(); ++column) {
        const int64_t amount = m_here[column], size = std::abs(amount),
                      sum = minus(m_above[beside].sums[column], before.above.sums[column]),
                      all = minus(m_above[beside].sizes[column], before.above.sizes[column]);
        const bool isApart = amount != sum && (size == all || plus(size, size) == plus(all, amount > 0 ? sum : -sum)),
                   isOfAll = amount != sum && !isApart && (hasMore || before.first > 0) &&
                             amount == plus(before.records[column], sum);
        const double step = double(std::max<int64_t>(m_steps[column], 1)),
                     digits = amount == 0 ? -1 : std::min(std::log10(double(size) / step), kMostDigits);
        if ((amount == sum || isApart || isOfAll) && digits > best.evidence) {
            best.evidence = digits;
            best.isApart = isApart;
            best.isOfAll = isOfAll;
        }
    }
    return best;
}

// Whatever else tells the line from a record counts like a digit. Its end is 0 where nothing explains it.
Sum Search::explainBy(size_t place, bool isKnown, size_t link, size_t beside) const {
    constexpr double kOfEachSum = 1;
    const Sum& before = m_sums[link];
    if (m_above[beside].lines < before.above.lines + (beside > 0))
        return {};
    Sum sum = compare(before, beside);
    const size_t summands = m_above[beside].lines - before.above.lines;
    if (sum.evidence < 0 || (beside == 1 && summands < 2)) // tax, and the rest
        return {};
    sum.place = place;
    sum.isKnown = isKnown;
    sum.before = link;
    sum.first = sum.isOfAll ? 0 : before.next();
    sum.end = place - beside;
    const Named name = isKnown ? Named::sum : m_nameOf(lineAt(place));
    const int lacking = isKnown ? 0 : countLacking(place, sum.first, sum.end);
    if ((name == Named::other && !isSumOfAll(sum, place)) || // by chance, a record may be the sum of others
        (sum.isApart && lacking == 0 && !isKnown))
        return {};
    if (!isKnown) {
        const bool isOne = summands == 1 && !sum.isOfAll; // which is its copy, unless more tells it apart
        const double ofCopy =
            isOne ? sum.evidence + (name != Named::sum && (lacking < 2 || place + 1 < m_amounts.rows())) : 0;
        const int unlike = name == Named::sum     ? 3
                           : name == Named::maybe ? 2
                           : name == Named::alone ? lacking > 0
                                                  : -sum.isApart;
        sum.evidence += lacking + unlike + isAtEnd(sum, place) - kOfEachSum - ofCopy;
    }
    sum.evidence += before.evidence;
    return sum;
}

RFFileSums Search::result() const {
    const double kEnough = m_isUp ? 3 : 2.5; // totals rarely stand above their records
    const auto best = std::ranges::max_element(m_sums, {}, &Sum::evidence);
    RFFileSums found{.counted = std::vector<bool>(m_amounts.rows())};
    if (best->evidence < kEnough)
        return found;
    found.evidence = best->evidence;
    const auto hasAmount = [this](size_t place) {
        return std::ranges::any_of(m_columns, [&](size_t i) { return m_amounts.isAmount(lineAt(place), i); });
    };
    const Sum* top = nullptr;
    for (const Sum* sum = &*best; sum != m_sums.data(); sum = &m_sums[sum->before]) {
        top = sum;
        for (size_t place = m_sums[sum->before].next(); place < sum->end; ++place)
            if (!sum->isOfAll || m_nameOf(lineAt(place)) == Named::other || sum->isKnown)
                found.counted[lineAt(place)] = hasAmount(place);
            else
                found.unsure.insert(lineAt(place));
        for (size_t place = sum->end; place < sum->place + !sum->isKnown; ++place)
            found.lines.insert(lineAt(place));
        if (sum->isKnown)
            continue;
        size_t first = sum->first; // below a heading
        while (!hasAmount(first))
            ++first;
        if (first + 1 < sum->end || found.first == found.last) { // that of one line proves little
            found.sum = lineAt(sum->place);
            found.first = lineAt(first);
            found.last = lineAt(sum->end - 1);
        }
    }
    for (size_t place = best->next(); place < m_amounts.rows(); ++place) // tax and cash may stand below the last sum
        if (m_nameOf(lineAt(place)) != Named::other)
            found.lines.insert(lineAt(place));
        else if (countLacking(place, top->first, top->end) > 1)
            found.unsure.insert(lineAt(place));
    judgeFirst(found, *best);
    return found;
}

// An account begins with a balance, which has no more than the last one. It may be a payment where it has no less than
// these.
void Search::judgeFirst(RFFileSums& found, const Sum& sum) const {
    const size_t first = lineAt(0), last = lineAt(sum.place);
    if (sum.isKnown)
        return;
    bool goesBothWays = false;
    for (size_t column = 0; column < m_columns.size(); ++column)
        goesBothWays |= std::abs(sum.above.sums[column]) != sum.above.sizes[column];
    const int lacking = countLacking(0, 1, sum.end);
    const bool isSum = m_nameOf(first) == Named::sum,
               isBalance = goesBothWays && (m_amounts.filled(first) & ~m_amounts.filled(last)) == 0 &&
                           (m_nameOf(last) == Named::other || lacking > 0);
    if (!isSum && !isBalance)
        return;
    if (isBalance) // what it does not count is no payment
        found.lines.merge(found.unsure);
    (isSum || lacking > 0 ? found.lines : found.unsure).insert(first);
}

} // namespace

RFFileSums rfFindSums(const RFFileAmounts& amounts, const std::vector<size_t>& columns,
                      const RFFileSums::NameOf& nameOf) {
    const RFFileSums down = Search(amounts, columns, nameOf, false).result(),
                     up = Search(amounts, columns, nameOf, true).result();
    return up.evidence > down.evidence ? up : down;
}
