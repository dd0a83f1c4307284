#include "rf/output/import/named/file_sums.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstdlib>
#include <deque>
#include <numeric>
#include <optional>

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
    enum class Kind { group, all, next, parts }; // "Total", "Grand total"; "Shipping, Total"; "Cash, Card" below it
    Kind kind = Kind::group;
    size_t before = 0; // another line that is explained
    size_t first = 0, end = 0; // the places of what it adds up, or of its parts
    double evidence = 0;
    bool isLikeRecord = false; // it has all that the others have
};

struct Link {
    Way way;
    size_t place = 0;     // of the line, or of the one below it where the select leaves it out
    bool isKnown = false; // the select leaves it out
    Above above;          // with the line
    Amounts amounts, records; // its own, and those of all records
    double evidence = 0;      // with the links before it
    size_t next() const { return place + !isKnown; }
};

class Search {
public:
    Search(const RFFileAmounts& amounts, const std::vector<size_t>& columns, const RFFileSums::Texts& texts, bool isUp, bool isUsual);
    RFFileSums result() const;

private:
    void judgeFirst(RFFileSums& found, const Link& sum) const;
    size_t lineAt(size_t place) const { return m_isUp ? m_amounts.rows() - 1 - place : place; }
    void addKnown(size_t place);
    void addLine(size_t place);
    void explain(Link line);
    std::optional<Way> explainBy(const Link& line, size_t link, size_t beside) const;
    int64_t sumOf(size_t first, size_t end) const;
    bool hasAmount(size_t row) const;
    int countLacking(size_t place, size_t first, size_t end) const;

    static constexpr size_t kMostBeside = 2, kMostAtEnd = 6, kMostOpen = 12;
    const RFFileAmounts& m_amounts;
    const std::vector<size_t>& m_columns;
    const RFFileSums::Texts& m_texts;
    const bool m_isUp, m_isUsual; // totals rarely stand above their records
    Amounts m_steps; // all amounts of a column are multiples of it
    std::array<Above, kMostBeside + 1> m_above; // all lines, and all but the last ones
    std::vector<Link> m_links;
    std::vector<size_t> m_open; // which others may follow
};

Search::Search(const RFFileAmounts& amounts, const std::vector<size_t>& columns, const RFFileSums::Texts& texts, bool isUp, bool isUsual)
    : m_amounts(amounts), m_columns(columns), m_texts(texts), m_isUp(isUp), m_isUsual(isUsual), m_steps(columns.size()) {
    for (size_t row = 0; row < amounts.rows(); ++row)
        for (size_t column = 0; column < columns.size(); ++column)
            if (const int64_t amount = amounts.amountAt(row, columns[column]);
                m_steps[column] == 0 || amount % m_steps[column] != 0) // which is rare, and slow
                m_steps[column] = std::gcd(m_steps[column], amount);
    const Amounts none(columns.size());
    m_above.fill({none, none});
    m_links.push_back({.above = m_above[0], .amounts = none, .records = none});
    m_links[0].isKnown = true;
    m_open.push_back(0);
    for (size_t place = 0; place < amounts.rows(); ++place) {
        addKnown(place);
        addLine(place);
    }
    addKnown(amounts.rows());
}

void Search::addKnown(size_t place) {
    const std::vector<Amounts>& known = m_amounts.leftOutAt(m_isUp ? m_amounts.rows() - place : place);
    for (size_t i = 0; i < known.size(); ++i) {
        Link line{.place = place, .isKnown = true, .above = m_above[0], .amounts = {}, .records = {}};
        for (const size_t column : m_columns)
            line.amounts.push_back(known[m_isUp ? known.size() - 1 - i : i][column]);
        explain(std::move(line));
    }
}

void Search::addLine(size_t place) {
    Above above = m_above[0];
    Amounts amounts(m_columns.size());
    bool hasAmount = false;
    for (size_t column = 0; column < m_columns.size(); ++column) {
        const int64_t amount = amounts[column] = m_amounts.amountAt(lineAt(place), m_columns[column]);
        int64_t& side = (amount > 0 ? above.in : above.out)[column];
        side = plus(side, std::abs(amount));
        hasAmount |= amount != 0;
    }
    above.lines += hasAmount;
    if (hasAmount)
        explain({.place = place, .above = above, .amounts = std::move(amounts), .records = {}});
    std::ranges::rotate(m_above, m_above.end() - 1);
    m_above[0] = std::move(above);
}

bool Search::hasAmount(size_t row) const {
    return std::ranges::any_of(m_columns, [&](size_t column) { return m_amounts.isAmount(row, column); });
}

// Of the first column.
int64_t Search::sumOf(size_t first, size_t end) const {
    int64_t sum = 0;
    for (size_t place = first; place < end; ++place)
        sum = plus(sum, m_amounts.amountAt(lineAt(place), m_columns[0]));
    return sum;
}

// In the way that is least likely by chance.
void Search::explain(Link line) {
    std::optional<Way> best;
    for (const size_t link : m_open)
        for (size_t beside = 0; beside <= (m_isUsual ? kMostBeside : 0); ++beside)
            if (const std::optional<Way> way = explainBy(line, link, beside);
                way && (!best || m_links[link].evidence + way->evidence > line.evidence)) {
                best = way;
                line.evidence = m_links[link].evidence + way->evidence;
            }
    if (!best)
        return;
    line.way = *best;
    const Link& before = m_links[best->before];
    line.records = before.records;
    for (size_t column = 0; column < m_columns.size() && best->kind != Way::Kind::parts; ++column)
        line.records[column] = plus(line.records[column], m_above[0].in[column] - before.above.in[column] -
                                                              m_above[0].out[column] + before.above.out[column]);
    m_links.push_back(std::move(line));
    m_open.push_back(m_links.size() - 1);
    const auto evidenceOf = [this](size_t link) { return m_links[link].evidence; };
    if (m_open.size() > kMostOpen)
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

std::optional<Way> Search::explainBy(const Link& line, size_t link, size_t beside) const {
    constexpr double kMostDigits = 3, kOfManySummands = 1.3, kOfEachSum = 1;
    const Link& before = m_links[link];
    const Above& above = m_above[beside];
    const bool isFirst = link == 0;
    if (line.place < before.next() + beside || above.lines < before.above.lines + (beside > 0))
        return {};
    const size_t summands = above.lines - before.above.lines;
    std::array<double, 4> digits = {}; // by kind
    std::array<bool, 4> isKind = {};
    bool isOfAll = false;
    for (size_t column = 0; column < m_columns.size(); ++column) {
        const int64_t amount = line.amounts[column], in = above.in[column] - before.above.in[column],
                      out = above.out[column] - before.above.out[column], sum = plus(in, -out);
        if (amount == 0)
            continue;
        const double size = std::min(std::log10(std::abs(double(amount) / double(std::max<int64_t>(m_steps[column], 1)))), kMostDigits);
        const auto find = [&](Way::Kind kind, bool isIt) {
            if (isIt) {
                digits[size_t(kind)] = std::max(digits[size_t(kind)], size);
                isKind[size_t(kind)] = true;
            }
        };
        const bool isGroup = summands > 0 && amount == sum,
                   isAll = !isFirst && amount == plus(before.records[column], sum) &&
                           (summands > 0 || amount != before.amounts[column]),
                   isApart = summands > 1 && (std::abs(amount) == (amount > 0 ? in : out) || std::abs(amount) == plus(in, out));
        isOfAll |= isGroup || isAll;
        find(Way::Kind::group, isGroup || isApart);
        find(Way::Kind::all, isAll);
        find(Way::Kind::next, !isFirst && beside == 0 && summands > 0 && amount == plus(before.amounts[column], sum));
        find(Way::Kind::parts, !isFirst && beside == 0 && !line.isKnown && plus(amount, sum) == before.amounts[column]);
    }
    if (beside > 0 && summands < 2 && (beside == 1 || sumOf(line.place - beside, line.place) != line.amounts[0]))
        return {};
    const auto kind = Way::Kind(std::ranges::max_element(digits) - digits.begin());
    if (!isKind[size_t(kind)])
        return {};
    Way way{.kind = kind, .before = link, .first = kind == Way::Kind::all ? 0 : before.next(), .end = line.place - beside, .evidence = 0};
    if (line.isKnown) {
        way.evidence = digits[size_t(kind)] + 3 - double(beside);
        return way;
    }
    const Named name = m_texts.nameOf(lineAt(line.place));
    size_t end = line.place + 1; // behind lines that may stand beside the last sum
    while (end < m_amounts.rows() && end < line.place + kMostAtEnd && countLacking(end, way.first, way.end) > 0)
        ++end;
    const bool isAtEnd = end == m_amounts.rows();
    const int lacking = countLacking(line.place, way.first, way.end);
    if (kind == Way::Kind::parts && way.end == way.first && (name >= Named::other || countLacking(line.place, 0, way.first) == 0))
        return {};
    if (name == Named::record || (kind == Way::Kind::group && !isOfAll && !(isAtEnd && lacking > 0)))
        return {};
    const int unlike = name == Named::sum ? 3 : name == Named::maybe ? 2 : name == Named::alone ? lacking > 0 : isOfAll ? 0 : -1;
    const bool isNamesake = !isFirst && !before.isKnown && way.end > 0 &&
                            m_texts.areNamesakes(lineAt(line.place), lineAt(before.place), lineAt(way.end - 1));
    const bool isOne = summands == 1 && kind == Way::Kind::group;
    way.evidence = (isOne ? 0 : digits[size_t(kind)]) + lacking + unlike + isAtEnd + 2 * isNamesake +
                   (summands > 2 && name != Named::other ? kOfManySummands : 0) -
                   (isOne && name != Named::sum) - double(beside) - kOfEachSum;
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
    for (const Link* link = &*best; link != &m_links[0]; link = &m_links[link->way.before])
        sums.push_back(link);
    std::ranges::reverse(sums);
    const auto add = [&](std::set<size_t>& to, size_t first, size_t end) {
        for (size_t place = first; place < end; ++place)
            to.insert(lineAt(place));
    };
    for (const Link* const link : sums) {
        const auto& [kind, before, first, end, evidence, isLike] = link->way;
        for (size_t place = kind == Way::Kind::all ? m_links[before].next() : first; place < end; ++place)
            if (const size_t line = lineAt(place); kind == Way::Kind::parts)
                found.lines.insert(line);
            else if (kind == Way::Kind::group || m_texts.nameOf(line) >= Named::other)
                found.counted[line] = hasAmount(line);
            else
                found.unsure.insert(line);
        // Tax and the rest of it, or cash and cards, stand above their sum.
        add(sumOf(end, link->place) == link->amounts[0] ? found.lines : found.unsure, end, link->place);
        // By chance, a record may be the sum of those above it. Where it is none, others are called the same.
        if (link->isKnown || (sums.size() > 1 && isLike && evidence < kEnoughAlone))
            continue;
        found.lines.insert(lineAt(link->place));
        if (kind != Way::Kind::parts && found.first == found.last && end > first) {
            found.sum = lineAt(link->place);
            found.first = lineAt(first);
            found.last = lineAt(end - 1);
        }
    }
    const auto& [kind, before, first, end, evidence, isLike] = sums[0]->way;
    for (size_t place = best->next(); place < m_amounts.rows(); ++place) // may stand beside a sum, as net, tax and cash do
        if (m_texts.nameOf(lineAt(place)) == Named::sum || countLacking(place, first, end) > 0)
            (m_texts.nameOf(lineAt(place)) < Named::other ? found.lines : found.unsure).insert(lineAt(place));
    if (sums.size() == 1)
        judgeFirst(found, *sums[0]);
    return found;
}

// An account begins with a balance, which has no more than the last one.
void Search::judgeFirst(RFFileSums& found, const Link& sum) const {
    const size_t first = lineAt(0), last = lineAt(sum.place);
    const bool isCounted = !sum.isKnown && sum.way.before == 0 && sum.way.first == 0 && sum.way.end > 1 && found.counted[first];
    if (!isCounted)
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
    found.lines.insert(first);
    found.mayBeginWithBalance = !isSum;
    if (isBalance) // what it does not count is no payment
        found.lines.merge(found.unsure);
}

} // namespace

RFFileSums rfFindSums(const RFFileAmounts& amounts, const std::vector<size_t>& columns, const RFFileSums::Texts& texts,
                      bool isNewestFirst) {
    RFFileSums found = Search(amounts, columns, texts, isNewestFirst, true).result();
    if (found.isProven)
        return found;
    RFFileSums other = Search(amounts, columns, texts, !isNewestFirst, false).result();
    return other.isProven ? other : found;
}
