#include "rf/output/import/named/file_sums.h"

#include <algorithm>
#include <bit>
#include <climits>
#include <numeric>
#include <set>
#include <tuple>

namespace {

constexpr int64_t kNone = RFFileAmounts::kNone;
using Name = RFFileKnowledge::Name;

// By chance, a small number is often the sum of those above it. 10, 20 and 30 are 1, 2 and 3 steps, and 14.55 has 1455
// when it adds up cents.
constexpr int64_t kStepsOfProof = 1000;

struct Match {
    int summands = 0;
    int64_t steps = 0;
    bool isWhole = true; // in all amounts that the row has
    bool isExact = true; // in quantities, too
    enum { some, whole, all } rows = some;
};

// The sums of some rows.
class Tally {
public:
    explicit Tally(const RFFileAmounts& amounts) : m_amounts(&amounts), m_columns(amounts.columns()) {}

    void clear() { std::ranges::fill(m_columns, Column()); }
    void add(size_t row) {
        for (size_t i = 0; i < m_columns.size(); ++i)
            if (const int64_t amount = m_amounts->at(row, i); amount != kNone) {
                Column& column = m_columns[i];
                column.sum = int64_t(uint64_t(column.sum) + uint64_t(amount)); // codes may be too large for it
                if (column.step == 0 || amount % column.step != 0)
                    column.step = std::gcd(column.step, amount);
                ++column.summands;
            }
    }

    Match compare(size_t row, size_t amounts) const {
        Match match;
        for (size_t i = 0; i < m_columns.size(); ++i) {
            const int64_t amount = m_amounts->at(row, i);
            const auto& [sum, step, summands] = m_columns[i];
            if (amount == kNone)
                continue;
            const bool isSum = summands > 0 && sum == amount;
            match.isExact &= isSum;
            match.isWhole &= isSum || i >= amounts;
            if (!isSum || i >= amounts)
                continue;
            match.summands = std::max(match.summands, summands);
            match.steps = std::max(match.steps, step == 0 ? 0 : std::abs(amount / step));
        }
        return match;
    }

private:
    struct Column {
        int64_t sum = 0, step = 0;
        int summands = 0;
    };
    const RFFileAmounts* m_amounts;
    std::vector<Column> m_columns;
};

class SumFinder {
public:
    SumFinder(const RFFileAmounts& amounts, const RFFileKnowledge& known)
        : m_amounts(amounts), m_known(known), m_usual(findUsualFields()), m_end(findEnd()) {}

    RFFileSums find() {
        for (size_t row = 0; row < m_amounts.rows.size(); ++row) {
            const Match match = bestMatch(row);
            const Kind kind = m_amounts.rows[row].isLeftOut() ? Kind::leftOut : judge(row, match);
            if (kind >= Kind::likely && match.summands > 1) // it tells which of those above it are its summands
                for (size_t above = 0; above < row; ++above)
                    if (isOpen(above))
                        m_kinds[above] = match.rows == Match::all || (match.rows == Match::whole && !isBare(above))
                                             ? Kind::record
                                             : Kind::likely;
            m_kinds.push_back(kind);
            addUp(row, kind);
        }
        return result();
    }

private:
    enum class Kind : uint8_t {
        record,
        likeOther,
        possible,
        likely,
        proven,
        leftOut
    }; // it has the amount of one other

    // The last row, but for those below it that lack something: taxes and notes belong to the last sum.
    size_t findEnd() const {
        size_t end = m_amounts.rows.size() - 1;
        while (end > 0 && isBare(end))
            --end;
        return end;
    }

    // A file of weeks may have a sum for each day, so a fourth is enough where the first row has the field.
    uint64_t findUsualFields() const {
        constexpr int kFields = 64;
        size_t counts[kFields] = {}, rows = 0;
        for (const RFFileAmounts::Row& row : m_amounts.rows) {
            rows += !row.isLeftOut();
            for (uint64_t left = row.isLeftOut() ? 0 : row.filled; left != 0; left &= left - 1)
                ++counts[std::countr_zero(left)];
        }
        uint64_t usual = 0;
        for (int field = 0; field < kFields; ++field) {
            const bool isInFirst = m_amounts.rows.front().filled >> field & 1;
            const bool isUsual = isInFirst ? 4 * counts[field] >= rows : 2 * counts[field] > rows;
            usual |= uint64_t(isUsual) << field;
        }
        return usual;
    }

    uint64_t gapsOf(size_t row) const { return m_usual & ~m_amounts.rows[row].filled; }
    bool isOpen(size_t row) const { return m_kinds[row] == Kind::likeOther || m_kinds[row] == Kind::possible; }
    bool isBare(size_t row) const { return gapsOf(row) != 0; }

    // A subtotal adds up the rows since the last one, and a total all records. What only may be a sum counts in some of
    // these sums, and in others not.
    void addUp(size_t row, Kind kind) {
        if (kind < Kind::proven)
            m_all.add(row);
        if (kind < Kind::proven && !isBare(row)) {
            m_whole.add(row);
            m_wholeSinceLast.add(row);
        } else if (kind != Kind::record)
            m_wholeSinceLast.clear();
        if (kind == Kind::record) {
            m_records.add(row);
            m_sinceLast.add(row);
            m_sinceOneBefore.add(row);
        } else {
            m_sinceOneBefore = m_sinceLast;
            m_sinceLast.clear();
            if (kind < Kind::likely)
                m_sinceOneBefore.add(row);
            else
                m_sinceOneBefore.clear();
        }
    }

    Match bestMatch(size_t row) const {
        Match best = {.isWhole = false};
        const auto rank = [](const Match& of) { return std::tuple(of.summands > 1, of.isWhole, of.steps); };
        for (const Tally* const tally :
             {&m_all, &m_whole, &m_wholeSinceLast, &m_sinceLast, &m_sinceOneBefore, &m_records}) {
            Match match = tally->compare(row, m_known.amounts);
            match.rows = tally == &m_all                                   ? Match::all
                         : tally == &m_whole || tally == &m_wholeSinceLast ? Match::whole
                                                                           : Match::some;
            if (match.summands > 0 && (best.summands == 0 || rank(match) > rank(best)))
                best = match;
        }
        return best;
    }

    Kind judge(size_t row, const Match& match) const {
        const bool isLast = row + 1 == m_amounts.rows.size();
        if (match.summands == 0)
            return Kind::record;
        if (m_known.isWary) {
            const int fewest = m_known.nameOf(row) == Name::sum ? 2 : isBare(row) ? 3 : INT_MAX;
            return isLast && match.summands >= fewest ? Kind::likely : Kind::record;
        }
        if (match.summands > 1 && match.steps >= kStepsOfProof)
            return match.isExact && isBare(row) ? Kind::proven : Kind::likely;
        const bool mayBeSum = match.isWhole && (match.summands > 1 || row >= m_end || isBare(row));
        if (!mayBeSum || m_known.nameOf(row) == Name::record)
            return Kind::record;
        return isLast ? Kind::likely : match.summands > 1 || row >= m_end ? Kind::possible : Kind::likeOther;
    }

    // Where all rows that lack the same may be sums, they are likely to be. So are the last ones.
    void findKindsOfSums() {
        std::replace(m_kinds.begin() + ptrdiff_t(m_end), m_kinds.end(), Kind::possible, Kind::likely);
        std::set<uint64_t> gapsOfRecords;
        for (size_t row = 0; row < m_kinds.size(); ++row)
            if (m_kinds[row] == Kind::record)
                gapsOfRecords.insert(gapsOf(row));
        for (size_t row = 0; row < m_kinds.size(); ++row)
            if (m_kinds[row] == Kind::possible && isBare(row) && !gapsOfRecords.contains(gapsOf(row)))
                m_kinds[row] = Kind::likely;
    }

    RFFileSums result() {
        findKindsOfSums();
        uint64_t common = m_known.certainFields; // to all records
        std::set<uint64_t> gapsOfSums;
        for (size_t row = 0; row < m_kinds.size(); ++row)
            if (m_kinds[row] < Kind::proven)
                common &= m_amounts.rows[row].filled;
        for (size_t row = 0; row < m_kinds.size(); ++row)
            if (m_kinds[row] >= Kind::likely)
                gapsOfSums.insert(gapsOf(row));
        // An opening balance, and the sum of a day with one row, lack what other sums do. Below the last sum, taxes and
        // notes belong to it.
        size_t end = m_kinds.size();
        while (end > 0 && m_kinds[end - 1] < Kind::likely && isBare(end - 1))
            --end;
        const auto isBesideSum = [&](size_t row) {
            const bool isAlike = (row == 0 || isOpen(row)) && gapsOfSums.contains(gapsOf(row));
            return isBare(row) && (isAlike || (row >= end && end > 0 && m_kinds[end - 1] >= Kind::likely));
        };
        RFFileSums sums;
        for (size_t row = 0; row < m_kinds.size(); ++row)
            if (m_kinds[row] == Kind::proven && (common & ~m_amounts.rows[row].filled) != 0)
                sums.proven.push_back(row);
            else if (m_kinds[row] == Kind::proven || m_kinds[row] == Kind::likely)
                sums.likely.push_back(row);
            else if (m_kinds[row] != Kind::leftOut && isBesideSum(row))
                sums.doubtful.push_back(row);
        return sums;
    }

    const RFFileAmounts& m_amounts;
    const RFFileKnowledge& m_known;
    const uint64_t m_usual; // fields that most records have
    const size_t m_end;
    std::vector<Kind> m_kinds;
    Tally m_all{m_amounts}, m_records = m_all, m_sinceLast = m_all, m_sinceOneBefore = m_all;
    Tally m_whole = m_all, m_wholeSinceLast = m_all; // of rows that lack nothing usual
};

} // namespace

RFFileSums rfFindSums(const RFFileAmounts& amounts, const RFFileKnowledge& known) {
    return amounts.rows.size() < 2 || amounts.columns() == 0 ? RFFileSums() : SumFinder(amounts, known).find();
}
