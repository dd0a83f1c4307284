#include "rf/output/import/named/file_sums.h"

#include "runtime/text/characters.h"

#include <algorithm>
#include <numeric>

namespace {

using Cell = RFFileTable::Cell;

// By chance, a small number is often the sum of those above it, and one of many steps hardly ever. 10, 20 and 30 are
// 1, 2 and 3 steps.
constexpr int64_t kStepsOfBareSum = 20, kStepsOfLastSum = 4, kStepsOfFullSum = 500;

bool saysOneOf(const std::vector<std::u16string>& texts, std::initializer_list<std::u16string_view> words) {
    return std::ranges::any_of(texts, [&](const std::u16string& text) {
        const std::u16string lower = ShrLower(text);
        return std::ranges::any_of(words, [&](std::u16string_view word) { return lower.find(word) != lower.npos; });
    });
}

bool callsItselfBalance(const std::vector<std::u16string>& texts) {
    return saysOneOf(texts, {u"saldo", u"balance"});
}

bool callsItselfSum(const std::vector<std::u16string>& texts) {
    return callsItselfBalance(texts) || saysOneOf(texts, {u"sum", u"total", u"gesamt", u"somm"});
}

// "Počáteční zůstatek" and "Konečný zůstatek": the same thing at another time.
bool areCalledAlike(const std::vector<std::u16string>& a, const std::vector<std::u16string>& b) {
    constexpr size_t kLeastLetters = 4;
    for (size_t field = 0; field < a.size(); ++field) {
        const std::u16string one = ShrLower(a[field]), other = ShrLower(b[field]);
        if (one == other)
            continue;
        for (size_t at = 0; at + kLeastLetters <= one.size(); ++at) {
            const std::u16string_view part = std::u16string_view(one).substr(at, kLeastLetters);
            if (std::ranges::all_of(part, ShrIsAlphabetic) && other.find(part) != other.npos)
                return true;
        }
    }
    return false;
}

// The sums of some rows, by field.
struct Tally {
    explicit Tally(size_t fields) : columns(fields) {}
    void add(const RFFileTable& table, size_t row) {
        for (size_t field = 0; field < columns.size(); ++field)
            if (const int64_t number = table.number(row, field); number != 0) {
                Column& column = columns[field];
                column.sum = int64_t(uint64_t(column.sum) + uint64_t(number)); // codes may be too large for it
                column.step = std::gcd(column.step, number);
                ++column.summands;
            }
        rows.push_back(row);
    }
    struct Column {
        int64_t sum = 0, step = 0;
        int summands = 0;
    };
    std::vector<Column> columns;
    std::vector<size_t> rows;
};

struct Match {
    int summands = 0;
    int64_t steps = 0;
    bool isInTwoColumns = false; // of which one is not the other at a fixed price
};

class SumFinder {
public:
    SumFinder(const RFFileTable& table, const std::vector<size_t>& fields, const std::set<size_t>& goingOn)
        : m_table(table), m_fields(fields), m_goingOn(goingOn) {
        for (size_t field = 0; field < table.fields(); ++field) {
            size_t filled = 0;
            for (size_t row = 0; row < table.rows(); ++row)
                filled += table.cell(row, field) != Cell::blank;
            // Weeks with few days may have as many sums as records, of which the first one is mostly whole.
            const bool isInFirst = table.rows() > 0 && table.cell(0, field) != Cell::blank;
            m_isUsual.push_back((isInFirst ? 3 : 2) * filled > table.rows() - goingOn.size());
        }
    }

    RFFileSums find() {
        // Subtotals add up the rows since the last of them, and totals all. Bare rows may be either.
        const Tally none(m_table.fields());
        Tally fullSinceLast = none, full = none, sinceLast = none, all = none;
        std::vector<size_t> ofOneRow;
        for (size_t row = 0; row < m_table.rows(); ++row) {
            if (m_goingOn.contains(row))
                continue;
            const bool isBare = this->isBare(row);
            Match best;
            for (const Tally* tally : {&sinceLast, &all, &fullSinceLast, &full})
                if (const Match match = compare(row, *tally);
                    match.summands > 1 && (match.steps > best.steps || match.isInTwoColumns))
                    best = match;
            const bool isSumOfOne = isBare && best.summands == 0 && compare(row, fullSinceLast).summands == 1;
            if (isProof(row, best, isBare))
                m_sums.proven.insert(row);
            else if (isSumOfOne)
                ofOneRow.push_back(row);
            else if (isLikely(row, best, isBare))
                m_sums.likely.insert(row);
            if (m_sums.proven.contains(row) || isSumOfOne) {
                sinceLast = fullSinceLast = none;
                continue;
            }
            sinceLast.add(m_table, row);
            all.add(m_table, row);
            if (!isBare) {
                fullSinceLast.add(m_table, row);
                full.add(m_table, row);
            }
        }
        if (std::ranges::any_of(m_sums.proven, [this](size_t row) { return isBare(row); }))
            m_sums.proven.insert(ofOneRow.begin(), ofOneRow.end());
        findBalances();
        findRowsBelow();
        return std::move(m_sums);
    }

private:
    // A text and numbers, where other rows have more.
    bool isBare(size_t row) const {
        int texts = 0, gaps = 0;
        for (size_t field = 0; field < m_table.fields(); ++field) {
            const Cell cell = m_table.cell(row, field);
            texts += cell != Cell::blank && cell != Cell::number;
            gaps += cell == Cell::blank && m_isUsual[field];
        }
        return gaps > 0 && texts < 2;
    }

    Match compare(size_t row, const Tally& tally) const {
        Match match;
        size_t first = 0;
        for (const size_t field : m_fields) {
            const Tally::Column& column = tally.columns[field];
            const int64_t number = m_table.number(row, field);
            if (number == 0 || column.summands == 0 || column.sum != number)
                continue;
            if (match.summands > 0 && !isProportional(tally, row, first, field))
                match.isInTwoColumns = true;
            if (const int64_t steps = std::abs(number / column.step); steps > match.steps) {
                match.steps = steps;
                match.summands = column.summands;
                first = field;
            }
        }
        return match;
    }

    bool isProportional(const Tally& tally, size_t row, size_t a, size_t b) const {
        const auto ratio = [&](size_t at) { return double(m_table.number(at, a)) / double(m_table.number(at, b)); };
        constexpr double kSame = 1e-9;
        return std::ranges::all_of(tally.rows, [&](size_t summand) {
            return std::abs(ratio(summand) - ratio(row)) < kSame * std::abs(ratio(row));
        });
    }

    bool isLast(size_t row) const { return row + 1 == m_table.rows(); }

    bool isProof(size_t row, const Match& match, bool isBare) const {
        if (match.summands < 2)
            return false;
        return (isBare && match.steps >= kStepsOfBareSum) || (match.isInTwoColumns && match.steps >= kStepsOfBareSum) ||
               (isLast(row) && callsItselfSum(m_table.textsOf(row)));
    }

    bool isLikely(size_t row, const Match& match, bool isBare) const {
        return match.summands > 1 && (isBare || match.steps >= (isLast(row) ? kStepsOfLastSum : kStepsOfFullSum));
    }

    // The closing balance is the opening one and all payments, and the same in a quiet month.
    void findBalances() {
        const size_t last = m_table.rows() - 1;
        const auto &first = m_table.textsOf(0), &end = m_table.textsOf(last);
        const bool isQuiet =
            last == 1 && std::ranges::any_of(m_fields, [this](size_t field) {
                return m_table.number(0, field) != 0 && m_table.number(0, field) == m_table.number(1, field);
            });
        const bool isProven = m_sums.proven.contains(last), isClosing = isProven || m_sums.likely.contains(last);
        if (last == 0 || !(isQuiet || isClosing))
            return;
        if ((callsItselfBalance(first) && callsItselfBalance(end)) || (isProven && isBare(0) && isBare(last)))
            m_sums.proven.insert({0, last});
        else if (areCalledAlike(first, end))
            m_sums.likely.insert({0, last});
        for (const size_t row : m_sums.proven)
            m_sums.likely.erase(row);
    }

    // Taxes and notes below a total belong to it.
    void findRowsBelow() {
        size_t row = m_table.rows();
        while (row > 0 && !m_goingOn.contains(row - 1) && (isBare(row - 1) || m_sums.proven.contains(row - 1)))
            --row;
        while (row < m_table.rows() && !m_sums.proven.contains(row))
            ++row;
        for (; row < m_table.rows(); ++row) {
            m_sums.proven.insert(row);
            m_sums.likely.erase(row);
        }
    }

    const RFFileTable& m_table;
    const std::vector<size_t>& m_fields;
    const std::set<size_t>& m_goingOn;
    std::vector<bool> m_isUsual; // by field: records fill it
    RFFileSums m_sums;
};

} // namespace

RFFileSums rfFindSums(const RFFileTable& table, const std::vector<size_t>& fields, const std::set<size_t>& goingOn) {
    return table.rows() < 2 ? RFFileSums() : SumFinder(table, fields, goingOn).find();
}
