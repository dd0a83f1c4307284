#include "rf/output/import/named/file_sums.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstdlib>
#include <functional>
#include <numeric>
#include <span>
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

// How a line is explained by those above it.
struct Way {
    enum class Kind { group, all, next }; // "Total"; "Grand total"; "Shipping, Total"
    Kind kind = Kind::group;
    double evidence = -1;      // none
    bool isApart = false;      // it adds up what came in, what went out, or both without their signs
    size_t before = 0;         // another line that is explained
    size_t first = 0, end = 0; // the places of what it adds up
};

struct Link {
    Way way;
    size_t place = 0;         // of the line, or of the one below it where the select leaves it out
    bool isKnown = true;      // the select leaves it out, or it is the beginning
    Above above;              // with the line
    Amounts amounts, records; // its own, and those of all records
    double evidence = 0;      // with the links before it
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
    Way explainBy(size_t place, bool isKnown, size_t link, size_t beside) const;
    Way compare(const Link& before, size_t beside) const;
    int countLacking(size_t place, size_t first, size_t end) const;
    bool isAtEnd(const Way& way, size_t place) const;
    bool isSumOfAll(const Way& way, size_t place) const;
    bool areParts(size_t first, const Link& sum) const;
    void judgeFirst(RFFileSums& found, const Link& sum) const;

    static constexpr size_t kMostBeside = 2, kMostOpen = 16;
    const RFFileAmounts& m_amounts;
    const std::vector<size_t>& m_columns;
    const RFFileSums::NameOf& m_nameOf;
    const bool m_isUp;
    Amounts m_steps;                            // all amounts of a column are multiples of it
    Amounts m_here;                             // of the line that is looked at
    std::array<Above, kMostBeside + 1> m_above; // all lines above it, and all but the last ones
    std::vector<Link> m_links = {Link()};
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
    m_links[0].above = m_above[0];
    m_links[0].amounts = m_links[0].records = m_here;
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

// In the ways that are least likely by chance. The lines below decide between them.
void Search::explain(size_t place, bool isKnown) {
    constexpr size_t kMostWays = 2;
    const auto evidenceWith = [this](const Way& way) { return m_links[way.before].evidence + way.evidence; };
    std::vector<Way> ways;
    for (const size_t link : m_open)
        for (size_t beside = 0; beside <= (m_isUp ? 0 : kMostBeside); ++beside)
            if (const Way way = explainBy(place, isKnown, link, beside); way.end > 0)
                ways.push_back(way);
    std::ranges::stable_sort(ways, std::greater(), evidenceWith);
    for (const Way& way : std::span(ways).first(std::min(ways.size(), kMostWays))) {
        const Link& before = m_links[way.before];
        Link line = {way, place, isKnown, m_above[0], m_here, before.records, evidenceWith(way)};
        for (size_t column = 0; column < m_columns.size(); ++column)
            line.records[column] =
                plus(line.records[column], minus(line.above.sums[column], before.above.sums[column]));
        if (!isKnown)
            addHere(line.above);
        m_links.push_back(std::move(line));
        m_open.push_back(m_links.size() - 1);
    }
    const auto evidenceOf = [this](size_t link) { return m_links[link].evidence; };
    while (m_open.size() > kMostOpen)
        m_open.erase(std::ranges::min_element(m_open.begin() + 1, m_open.end(), {}, evidenceOf));
}

// How many values the line lacks that all of these have. Two say as much as twenty. An account may begin with a
// balance, which has less.
int Search::countLacking(size_t place, size_t first, size_t end) const {
    constexpr size_t kMostLines = 100;
    uint64_t common = end > first ? ~uint64_t(0) : 0;
    for (size_t other = end - std::min(end - first, kMostLines); other < end; ++other)
        if (other > first || end - first <= 2)
            common &= m_amounts.filled(lineAt(other));
    return std::min(std::popcount(common & ~m_amounts.filled(lineAt(place))), 2);
}

// Tax or cash may stand below the last sum.
bool Search::isAtEnd(const Way& way, size_t place) const {
    constexpr size_t kMost = 6;
    size_t end = place + 1;
    while (end < m_amounts.rows() && end < place + kMost && countLacking(end, way.first, way.end) > 0)
        ++end;
    return end == m_amounts.rows();
}

// The last line adds up all others: what an account has left after all that came in and went out, or a total with a
// day that its records lack.
bool Search::isSumOfAll(const Way& way, size_t place) const {
    constexpr double kFewestDigits = 3; // with fewer, it may be so by chance
    const Above& above = m_above[place - way.end];
    if (way.before != 0 || way.kind != Way::Kind::group || way.isApart || above.lines < 2 ||
        way.evidence < kFewestDigits || !isAtEnd(way, place))
        return false;
    for (size_t column = 0; column < m_columns.size(); ++column)
        if (std::abs(above.sums[column]) != above.sizes[column])
            return true;
    uint64_t filled = 0;
    for (size_t other = 0; other < way.end; ++other)
        filled |= m_amounts.filled(lineAt(other));
    return (m_amounts.filled(lineAt(place)) & ~filled) != 0;
}

// What the amounts are to those since that link: each digit makes chance less likely.
Way Search::compare(const Link& before, size_t beside) const {
    constexpr double kMostDigits = 3;
    const size_t summands = m_above[beside].lines - before.above.lines;
    Way best;
    for (size_t column = 0; column < m_columns.size(); ++column) {
        const int64_t amount = m_here[column], size = std::abs(amount), own = before.amounts[column],
                      sum = minus(m_above[beside].sums[column], before.above.sums[column]),
                      all = minus(m_above[beside].sizes[column], before.above.sizes[column]);
        if (amount == 0)
            continue;
        const bool isApart = amount != sum && (size == all || plus(size, size) == plus(all, amount > 0 ? sum : -sum));
        const std::array isKind = {amount == sum || isApart,
                                   (summands > 0 || amount != own) && amount == plus(before.records[column], sum),
                                   summands > 0 && amount == plus(own, sum)};
        if (std::ranges::none_of(isKind, std::identity()))
            continue;
        const double step = double(std::max<int64_t>(m_steps[column], 1)),
                     digits = std::min(std::log10(double(size) / step), kMostDigits);
        for (size_t kind = 0; kind < isKind.size(); ++kind)
            if (isKind[kind] && digits > best.evidence)
                best = {Way::Kind(kind), digits, isApart};
    }
    return best;
}

// Whatever else tells the line from a record counts like a digit. Its end is 0 where nothing explains it.
Way Search::explainBy(size_t place, bool isKnown, size_t link, size_t beside) const {
    constexpr double kOfEachSum = 1;
    const Link& before = m_links[link];
    if (m_above[beside].lines < before.above.lines + (beside > 0))
        return {};
    Way way = compare(before, beside);
    const size_t summands = m_above[beside].lines - before.above.lines;
    if (way.evidence < 0 || (beside == 1 && summands < 2)) // tax, and the rest
        return {};
    way.before = link;
    way.first = way.kind == Way::Kind::all ? 0 : before.next();
    way.end = place - beside;
    if (isKnown)
        return way;
    const Named name = m_nameOf(lineAt(place));
    if (name == Named::other && !isSumOfAll(way, place)) // by chance, a record may be the sum of others
        return {};
    const int lacking = countLacking(place, way.first, way.end);
    if (way.isApart && lacking == 0)
        return {};
    const bool isOne = summands == 1 && way.kind == Way::Kind::group; // which is its copy, unless more tells it apart
    const double ofCopy =
        isOne ? way.evidence + (name != Named::sum && (lacking < 2 || place + 1 < m_amounts.rows())) : 0;
    const int unlike = name == Named::sum     ? 3
                       : name == Named::maybe ? 2
                       : name == Named::alone ? lacking > 0
                                              : -way.isApart;
    way.evidence += lacking + unlike + isAtEnd(way, place) - kOfEachSum - ofCopy;
    return way;
}

// Tax and the rest of it, or cash and cards, stand above their sum.
bool Search::areParts(size_t first, const Link& sum) const {
    int64_t parts = 0;
    for (size_t place = first; place < sum.place; ++place)
        parts = plus(parts, m_amounts.amountAt(lineAt(place), m_columns[0]));
    return parts == sum.amounts[0];
}

RFFileSums Search::result() const {
    const double kEnough = m_isUp ? 3 : 2.5; // totals rarely stand above their records
    const auto best = std::ranges::max_element(m_links, {}, &Link::evidence);
    RFFileSums found{.counted = std::vector<bool>(m_amounts.rows())};
    if (best->evidence < kEnough)
        return found;
    found.evidence = best->evidence;
    std::vector<const Link*> sums;
    for (const Link* link = &*best; link != m_links.data(); link = &m_links[link->way.before])
        sums.push_back(link);
    std::ranges::reverse(sums);
    const Way& group = sums[0]->way;
    const auto nameAt = [this](size_t place) { return m_nameOf(lineAt(place)); };
    const auto hasAmount = [this](size_t place) {
        return std::ranges::any_of(m_columns, [&](size_t i) { return m_amounts.isAmount(lineAt(place), i); });
    };
    for (const Link* const link : sums) {
        const Way& way = link->way;
        const Link& before = m_links[way.before];
        for (size_t place = before.next(); place < way.end; ++place)
            if (way.kind == Way::Kind::group || nameAt(place) == Named::other || link->isKnown)
                found.counted[lineAt(place)] = hasAmount(place);
            else
                found.unsure.insert(lineAt(place));
        for (size_t place = way.end; place < link->place; ++place)
            (areParts(way.end, *link) ? found.lines : found.unsure).insert(lineAt(place));
        // By chance, a record may be the sum of those above it. Where it is none, others are called the same.
        if (link->isKnown)
            continue;
        found.lines.insert(lineAt(link->place));
        if (found.first == found.last) {
            found.sum = lineAt(link->place);
            size_t first = way.first; // below a heading
            while (!hasAmount(first))
                ++first;
            found.first = lineAt(first);
            found.last = lineAt(way.end - 1);
        }
    }
    for (size_t place = best->next(); place < m_amounts.rows(); ++place) // tax and cash may stand below the last sum
        if (nameAt(place) != Named::other)
            found.lines.insert(lineAt(place));
        else if (countLacking(place, group.first, group.end) > 1)
            found.unsure.insert(lineAt(place));
    judgeFirst(found, *sums.back());
    return found;
}

// An account begins with a balance, which has no more than the last one. It may be a payment where it has no less than
// these.
void Search::judgeFirst(RFFileSums& found, const Link& sum) const {
    const size_t first = lineAt(0), last = lineAt(sum.place);
    if (sum.isKnown || sum.way.first > 0 || !found.counted[first])
        return;
    bool goesBothWays = false;
    for (size_t column = 0; column < m_columns.size(); ++column)
        goesBothWays |= std::abs(sum.above.sums[column]) != sum.above.sizes[column];
    const int lacking = countLacking(0, 1, sum.way.end);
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
