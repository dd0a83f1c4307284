#include "rf/output/import/named/file_sums.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstdlib>
#include <functional>
#include <numeric>
#include <optional>
#include <span>

namespace {

using Named = RFFileSums::Named;
using Amounts = std::vector<int64_t>; // of a line, by column

int64_t plus(int64_t one, int64_t other) {
    return RFFileAmounts::plus(one, other);
}

// What came in and went out, in all lines down to one of them.
struct Above {
    Amounts in, out;
    size_t lines = 0; // that have an amount
};

// How a line is explained by those above it.
struct Way {
    enum class Kind { group, all, next, parts }; // "Total"; "Grand total"; "Shipping, Total"; "Cash, Card" below it
    Kind kind = Kind::group;
    size_t before = 0;         // another line that is explained
    size_t first = 0, end = 0; // the places of what it adds up, or of its parts
    double evidence = 0;
    bool isLikeRecord = false; // it has all that the others have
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
    Search(const RFFileAmounts& amounts, const std::vector<size_t>& columns, const RFFileSums::Texts& texts, bool isUp,
           bool isUsual);
    RFFileSums result() const;

private:
    size_t lineAt(size_t place) const { return m_isUp ? m_amounts.rows() - 1 - place : place; }
    void addKnown(size_t place);
    void addLine(size_t place);
    void explain(size_t place, bool isKnown);
    std::optional<Way> explainBy(size_t place, bool isKnown, size_t link, size_t beside) const;
    std::pair<Way::Kind, double> compare(const Link& before, size_t beside, bool isKnown) const;
    int64_t sumOf(size_t first, size_t end) const;
    int countLacking(size_t place, size_t first, size_t end) const;
    bool isAtEnd(const Way& way, size_t place) const;
    void judgeFirst(RFFileSums& found, const Link& sum) const;

    static constexpr size_t kMostBeside = 2, kMostOpen = 16;
    const RFFileAmounts& m_amounts;
    const std::vector<size_t>& m_columns;
    const RFFileSums::Texts& m_texts;
    const bool m_isUp, m_isUsual;               // totals rarely stand above their records
    Amounts m_steps;                            // all amounts of a column are multiples of it
    Amounts m_here;                             // of the line that is looked at
    std::array<Above, kMostBeside + 1> m_above; // all lines above it, and all but the last ones
    std::vector<Link> m_links = {Link()};
    std::vector<size_t> m_open = {0}; // which others may follow
};

Search::Search(const RFFileAmounts& amounts, const std::vector<size_t>& columns, const RFFileSums::Texts& texts,
               bool isUp, bool isUsual)
    : m_amounts(amounts), m_columns(columns), m_texts(texts), m_isUp(isUp), m_isUsual(isUsual), m_steps(columns.size()),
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
    std::vector<Amounts> known = m_amounts.leftOutAt(m_isUp ? m_amounts.rows() - place : place);
    if (m_isUp)
        std::ranges::reverse(known);
    for (const Amounts& amounts : known) {
        for (size_t column = 0; column < m_columns.size(); ++column)
            m_here[column] = amounts[m_columns[column]];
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
    m_above[0].lines += hasAmount;
    for (size_t column = 0; column < m_columns.size(); ++column) {
        int64_t& side = (m_here[column] > 0 ? m_above[0].in : m_above[0].out)[column];
        side = plus(side, std::abs(m_here[column]));
    }
}

// In the ways that are least likely by chance. The lines below decide between them.
void Search::explain(size_t place, bool isKnown) {
    constexpr size_t kMostWays = 2;
    std::vector<Link> lines;
    for (const size_t link : m_open)
        for (size_t beside = 0; beside <= (m_isUsual ? kMostBeside : 0); ++beside)
            if (const std::optional<Way> way = explainBy(place, isKnown, link, beside))
                lines.push_back({.way = *way, .evidence = m_links[link].evidence + way->evidence});
    std::ranges::stable_sort(lines, std::greater(), &Link::evidence);
    for (Link& line : std::span(lines).first(std::min(lines.size(), kMostWays))) {
        const Link& before = m_links[line.way.before];
        line = {line.way, place, isKnown, m_above[0], m_here, before.records, line.evidence};
        line.above.lines += !isKnown;
        for (size_t column = 0; column < m_columns.size(); ++column) {
            const int64_t in = plus(line.above.in[column], -before.above.in[column]),
                          out = plus(line.above.out[column], -before.above.out[column]);
            if (line.way.kind != Way::Kind::parts)
                line.records[column] = plus(line.records[column], plus(in, -out));
            int64_t& side = (m_here[column] > 0 ? line.above.in : line.above.out)[column];
            if (!isKnown)
                side = plus(side, std::abs(m_here[column]));
        }
        m_links.push_back(std::move(line));
        m_open.push_back(m_links.size() - 1);
    }
    const auto evidenceOf = [this](size_t link) { return m_links[link].evidence; };
    while (m_open.size() > kMostOpen)
        m_open.erase(std::ranges::min_element(m_open.begin() + 1, m_open.end(), {}, evidenceOf));
}

// Of the first column.
int64_t Search::sumOf(size_t first, size_t end) const {
    int64_t sum = 0;
    for (size_t place = first; place < end; ++place)
        sum = plus(sum, m_amounts.amountAt(lineAt(place), m_columns[0]));
    return sum;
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

// What the amounts are to those since that link, and how many digits say so: below 0 for nothing.
std::pair<Way::Kind, double> Search::compare(const Link& before, size_t beside, bool isKnown) const {
    constexpr double kMostDigits = 3;
    const size_t summands = m_above[beside].lines - before.above.lines;
    const bool isFirst = &before == m_links.data(), isNext = !isFirst && beside == 0;
    std::array<double, 4> digits; // by kind
    digits.fill(-1);
    for (size_t column = 0; column < m_columns.size(); ++column) {
        const int64_t amount = m_here[column], size = std::abs(amount),
                      in = plus(m_above[beside].in[column], -before.above.in[column]),
                      out = plus(m_above[beside].out[column], -before.above.out[column]), sum = plus(in, -out);
        if (amount == 0)
            continue;
        const bool isRepeated = summands == 0 && amount == before.amounts[column],
                   isApart = summands > 1 && (size == (amount > 0 ? in : out) || size == plus(in, out));
        const std::array isKind = {summands > 0 && (amount == sum || isApart),
                                   !isFirst && !isRepeated && amount == plus(before.records[column], sum),
                                   isNext && summands > 0 && amount == plus(before.amounts[column], sum),
                                   isNext && !isKnown && plus(amount, sum) == before.amounts[column]};
        const double step = double(std::max<int64_t>(m_steps[column], 1));
        for (size_t kind = 0; kind < digits.size(); ++kind)
            if (isKind[kind])
                digits[kind] = std::max(digits[kind], std::min(std::log10(double(size) / step), kMostDigits));
    }
    const auto most = std::ranges::max_element(digits);
    return {Way::Kind(most - digits.begin()), *most};
}

// Each digit of a sum makes chance less likely, and whatever else tells the line from a record counts like one.
std::optional<Way> Search::explainBy(size_t place, bool isKnown, size_t link, size_t beside) const {
    constexpr double kOfManySummands = 1.3, kOfEachSum = 1, kOfNamesake = 2, kOfKnown = 3;
    const Link& before = m_links[link];
    if (place < before.next() + beside || m_above[beside].lines < before.above.lines + (beside > 0))
        return {};
    const auto [kind, digits] = compare(before, beside, isKnown);
    const size_t summands = m_above[beside].lines - before.above.lines;
    if (digits < 0 ||
        (beside > 0 && summands < 2 && (beside == 1 || sumOf(place - beside, place) != m_here[0]))) // tax, and the rest
        return {};
    Way way{kind, link, kind == Way::Kind::all ? 0 : before.next(), place - beside, digits - double(beside)};
    if (isKnown) {
        way.evidence += kOfKnown;
        return way;
    }
    const size_t line = lineAt(place);
    const Named name = m_texts.nameOf(line);
    const int lacking = countLacking(place, way.first, way.end);
    const bool isEnd = isAtEnd(way, place), isOne = summands == 1 && kind == Way::Kind::group;
    const auto isSum = [&](size_t column) { // of what came in, and not of what went out
        return m_here[column] != 0 &&
               m_here[column] == plus(plus(m_above[beside].in[column], -before.above.in[column]),
                                      -plus(m_above[beside].out[column], -before.above.out[column]));
    };
    bool isOfAll = kind != Way::Kind::group;
    for (size_t column = 0; column < m_columns.size(); ++column)
        isOfAll |= isSum(column);
    const bool isCopy = kind == Way::Kind::parts && way.end == way.first &&
                        (name >= Named::other || countLacking(place, 0, way.first) == 0);
    if (name == Named::record || isCopy || (!isOfAll && !(isEnd && lacking > 0)))
        return {};
    const bool isNamesake =
        !before.isKnown && way.end > way.first && before.place > 0 &&
        m_texts.areNamesakes(line, lineAt(before.place), lineAt(way.end - 1), lineAt(before.place - 1));
    const int unlike = name == Named::sum     ? 3
                       : name == Named::maybe ? 2
                       : name == Named::alone ? lacking > 0
                                              : -!isOfAll;
    way.evidence += lacking + unlike + isEnd + kOfNamesake * isNamesake - kOfEachSum +
                    (summands > 2 && (name != Named::other || (isEnd && link == 0)) ? kOfManySummands : 0) -
                    (isOne ? digits + (name != Named::sum) : 0);
    way.isLikeRecord = lacking == 0 && name == Named::other;
    return way;
}

RFFileSums Search::result() const {
    const double kEnough = m_isUsual ? 2.5 : 4, kEnoughAlone = 2;
    const auto best = std::ranges::max_element(m_links, {}, &Link::evidence);
    RFFileSums found{.counted = std::vector<bool>(m_amounts.rows()), .isProven = best->evidence >= kEnough};
    if (!found.isProven)
        return found;
    std::vector<const Link*> sums;
    for (const Link* link = &*best; link != m_links.data(); link = &m_links[link->way.before])
        sums.push_back(link);
    std::ranges::reverse(sums);
    const auto nameAt = [this](size_t place) { return m_texts.nameOf(lineAt(place)); };
    for (const Link* const link : sums) {
        const auto& [kind, before, first, end, evidence, isLikeRecord] = link->way;
        for (size_t place = kind == Way::Kind::all ? m_links[before].next() : first; place < end; ++place)
            if (kind == Way::Kind::parts)
                found.lines.insert(lineAt(place));
            else if (kind == Way::Kind::group || nameAt(place) >= Named::other ||
                     (link->isKnown && m_links[before].isKnown && countLacking(place, 0, sums[0]->way.end) == 0))
                found.counted[lineAt(place)] = std::ranges::any_of(
                    m_columns, [&](size_t column) { return m_amounts.isAmount(lineAt(place), column); });
            else
                found.unsure.insert(lineAt(place));
        const bool areParts =
            sumOf(end, link->place) == link->amounts[0]; // as of tax and the rest of it, or of cash and cards
        for (size_t place = end; place < link->place; ++place)
            (areParts ? found.lines : found.unsure).insert(lineAt(place));
        // By chance, a record may be the sum of those above it. Where it is none, others are called the same.
        if (link->isKnown || (sums.size() > 1 && isLikeRecord && evidence < kEnoughAlone))
            continue;
        found.lines.insert(lineAt(link->place));
        if (kind != Way::Kind::parts && found.first == found.last && end > first) {
            found.sum = lineAt(link->place);
            found.first = lineAt(first);
            found.last = lineAt(end - 1);
        }
    }
    const Way& group = sums[0]->way;
    for (size_t place = best->next(); place < m_amounts.rows(); ++place) // tax and cash may stand below the last sum
        if (nameAt(place) < Named::other)
            found.lines.insert(lineAt(place));
        else if (countLacking(place, group.first, group.end) > 1)
            found.unsure.insert(lineAt(place));
    if (sums.size() == 1)
        judgeFirst(found, *sums[0]);
    return found;
}

// An account begins with a balance, which has no more than the last one. It may be a payment where it has no less than
// these.
void Search::judgeFirst(RFFileSums& found, const Link& sum) const {
    const size_t first = lineAt(0), last = lineAt(sum.place);
    if (sum.isKnown || sum.way.end < 2 || !found.counted[first])
        return;
    bool goesBothWays = false;
    for (size_t column = 0; column < m_columns.size(); ++column)
        goesBothWays |= sum.above.in[column] != 0 && sum.above.out[column] != 0;
    const int lacking = countLacking(0, 1, sum.way.end);
    const bool isSum = m_texts.nameOf(first) == Named::sum,
               isBalance = (goesBothWays || lacking > 1) && (m_amounts.filled(first) & ~m_amounts.filled(last)) == 0 &&
                           (m_texts.nameOf(last) == Named::other || lacking > 0);
    if (!isSum && !isBalance)
        return;
    found.counted[first] = false;
    if (isBalance) // what it does not count is no payment
        found.lines.merge(found.unsure);
    (isSum || lacking > 0 ? found.lines : found.unsure).insert(first);
}

} // namespace

RFFileSums rfFindSums(const RFFileAmounts& amounts, const std::vector<size_t>& columns, const RFFileSums::Texts& texts,
                      bool isNewestFirst) {
    if (columns.empty())
        return {.counted = std::vector<bool>(amounts.rows())};
    RFFileSums found = Search(amounts, columns, texts, false, true).result();
    return found.isProven ? found : Search(amounts, columns, texts, true, isNewestFirst).result();
}
