/*
 * Turns the rows of the source into the keys, rows and cells of a crosstab. `Ranking` gives each
 * row the number of its combination of values, once for the column lists and once for the row
 * lists. `CollectColumnKeys` leaves the first of these in `m_groupOfRow`, and `FillRows` sorts the
 * rows by both, so that the rows of a cell lie side by side and can be calculated in one go.
 * `FillRows` also relies on `keys`, whose size decides which groups get cells, so the order of the
 * two calls matters.
 */
#include "rf/crosstab/grid.h"

#include "rf/engine/expr/evaluate.h"
#include "rf/engine/report/above/derivation.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/totals/object_rows.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <numeric>
#include <unordered_map>

namespace {

// Booleans are ranked and stored as texts. Whatever the evaluator returns other than 1 counts as
// "false".
RFValueView valueOf(RFExprEvaluator& evaluator, const RFPropertyExpr& expression) {
    if (expression.tree->type == RFExprType::boolean)
        return RFValueView::ofText(evaluator.boolean(*expression.tree) == 1 ? u"true" : u"false");
    return evaluator.value(*expression.tree);
}

// Equal bytes mean equal values, but equal values may have different bytes.
std::string_view bytesOf(const RFValueView& value) {
    // The bytes lie in `value` itself, or in the text it refers to, so the result must be used up
    // while both exist.
    const auto of = [](const auto& member) {
        return std::string_view(reinterpret_cast<const char*>(&member), sizeof member);
    };
    if (rfIsText(value.type))
        return {reinterpret_cast<const char*>(value.text.data()), value.text.size() * sizeof(char16_t)};
    if (rfIsDateTime(value.type))
        return of(value.dateTime);
    if (value.type == RFValueType::decimal)
        return of(value.decimal);
    return value.type == RFValueType::number ? of(value.number) : of(value.longInteger);
}

// Finds the different combinations of values of some expressions, sorts them, and assigns one to each row. Rows are
// looked up in a hash table, so that only the combinations need sorting.
class Ranking {
public:
    // A combination of values, outermost level first. `firstRow` is the earliest row that has it,
    // also after `sort` has joined several.
    struct Key {
        std::vector<RFValue> values;
        int firstRow;

        // The first level at which they differ; their count when there is none.
        size_t differsAt(const Key& other) const {
            // For example, (2023, May) and (2023, June) differ at level 1, and two equal keys of
            // two levels return 2. Both keys must have the same number of levels.
            size_t level = 0;
            while (level < values.size() && rfCrosstabCompareKeys(values[level], other.values[level]) == 0)
                ++level;
            return level;
        }
        bool operator<(const Key& other) const {
            const size_t level = differsAt(other);
            return level < values.size() && rfCrosstabCompareKeys(values[level], other.values[level]) < 0;
        }
    };

    // While the rows are read, `rankOfRow` holds the position at which a combination was found.
    // `sort` then replaces these positions with ranks.
    Ranking(RFInstance& source, int rowCount, std::span<const RFProperty> expressions, bool keepsTabs)
        : rankOfRow(size_t(rowCount)) {
        RFExprEvaluator evaluator({source, *source.columns});
        std::unordered_map<std::string, int> known;
        std::string bytes;
        for (int row = 0; row < rowCount; ++row) {
            evaluator.moveTo(row);
            bytes.clear();
            for (const RFProperty& expression : expressions)
                append(bytes, valueOf(evaluator, *expression));
            // A new combination gets the index at which the next statement appends its key, so
            // `known` and `keys` must grow together.
            const auto [entry, isNew] = known.try_emplace(bytes, int(keys.size()));
            if (isNew)
                keys.push_back(keyOf(evaluator, expressions, keepsTabs));
            rankOfRow[size_t(row)] = entry->second;
        }
        sort();
    }

    std::vector<Key> keys;
    std::vector<int> rankOfRow;

private:
    static void append(std::string& bytes, const RFValueView& value) {
        const std::string_view own = value.isNull() ? std::string_view() : bytesOf(value);
        // The size in front keeps values apart: without it, "ab", "c" and "a", "bc" would give the
        // same bytes. Null has a size of its own, so that it differs from an empty text.
        const uint32_t size = value.isNull() ? UINT32_MAX : uint32_t(own.size());
        bytes.append(reinterpret_cast<const char*>(&size), sizeof size).append(own);
    }

    static Key keyOf(RFExprEvaluator& evaluator, std::span<const RFProperty> expressions, bool keepsTabs) {
        Key key{{}, evaluator.context.row};
        for (const RFProperty& expression : expressions) {
            const RFValueView value = valueOf(evaluator, *expression);
            // Column keys are compared as plain texts, so texts with different bytes can become
            // the same key here. `sort` joins them.
            if (keepsTabs || value.isNull() || !rfIsText(value.type))
                key.values.emplace_back(value);
            else
                key.values.emplace_back(RFValueView::ofText(rfSyntaxPlainText(std::u16string(value.text))));
        }
        return key;
    }

    // Sorts the combinations and joins equal ones with different bytes.
    void sort() {
        std::vector<size_t> order(keys.size());
        std::iota(order.begin(), order.end(), size_t(0));
        // Stable, so that of equal keys the one found first comes first, and its `firstRow` is
        // kept.
        std::ranges::stable_sort(order, [&](size_t a, size_t b) { return keys[a] < keys[b]; });
        std::vector<Key> sorted;
        std::vector<int> ranks(keys.size());
        for (const size_t found : order) {
            // In sorted order, a key that is not greater than the last one equals it and shares
            // its rank.
            if (sorted.empty() || sorted.back() < keys[found])
                sorted.push_back(std::move(keys[found]));
            ranks[found] = int(sorted.size()) - 1;
        }
        keys = std::move(sorted);
        // If C, A and B were found in this order, `ranks` is 2, 0, 1, and a row of C changes from
        // 0 to 2.
        for (int& rank : rankOfRow)
            rank = ranks[size_t(rank)];
    }
};

// A stable counting sort. Rows whose rank is not below `rankCount` are left out.
std::vector<int> sortedByRank(const std::vector<int>& rows, const std::vector<int>& rankOfRow, size_t rankCount) {
    // Each rank is counted one place further on, so that the sums become the start of each rank,
    // and the last one the number of rows kept. Rows 0, 1, 2 with ranks 1, 0, 1 give the counts 0,
    // 1, 2 and the starts 0, 1, 3; the result is 1, 0, 2.
    std::vector<size_t> starts(rankCount + 1);
    for (const int row : rows)
        if (const size_t rank = size_t(rankOfRow[size_t(row)]); rank < rankCount)
            ++starts[rank + 1];
    std::partial_sum(starts.begin(), starts.end(), starts.begin());
    std::vector<int> sorted(starts.back());
    for (const int row : rows)
        if (const size_t rank = size_t(rankOfRow[size_t(row)]); rank < rankCount)
            sorted[starts[rank]++] = row;
    return sorted;
}

} // namespace

int rfCrosstabCompareKeys(const RFValueView& a, const RFValueView& b) {
    // Two nulls are equal. If only `a` is null, this is 0 - 1 = -1, which puts nulls first.
    if (a.isNull() || b.isNull())
        return b.isNull() - a.isNull();
    return std::clamp(rfIsText(a.type) ? a.text.compare(b.text) : rfCompareValues(a, b), -1, 1);
}

// Keeps references to the source and the lists, so both must outlive the grid.
RFCrosstabGrid::RFCrosstabGrid(RFInstance& source, const RFCrosstabLists& lists)
    : m_source(source), m_lists(lists), m_sourceRowCount(source.columns->primary.rowCount()) {}

// `order` becomes an extra outermost level for ranking only; it adds no text to the keys. Rows
// with equal column keys but different values of `order` form separate groups.
void RFCrosstabGrid::CollectColumnKeys(bool isLimited, const RFProperty& order) {
    const RFRowPass pass(*m_source.columns);
    std::vector<RFProperty> ranked = m_lists.columns;
    if (order)
        ranked.insert(ranked.begin(), order);
    const size_t before = ranked.size() - m_lists.columns.size();
    Ranking ranking(m_source, m_sourceRowCount, ranked, false);
    const size_t levels = m_lists.columns.size(), width = m_lists.values.size();
    keyCount = int(ranking.keys.size());
    // Up to index `group` there are group + 1 groups and room for levels - 1 subtotals, together
    // group + levels blocks of `width` columns. With one row level, two column levels and three
    // values, index 4 needs 1 + 6 * 3 = 19 columns.
    for (size_t group = 0; group < ranking.keys.size(); ++group) {
        // Leaves room for subtotals of all levels behind each group.
        if (isLimited && m_lists.rows.size() + (group + levels) * width > kMostCrosstabColumns)
            break;
        // Only the next group shows how many levels end behind the previous one. With two levels,
        // a change in the outer one closes 1 and a change in the inner one 0. A change in `order`
        // counts like one in the outermost level.
        if (group > 0)
            keys.back().closedLevels =
                int(levels - 1 - (std::max(ranking.keys[group].differsAt(ranking.keys[group - 1]), before) - before));
        // Starts with the number for the last group, behind which the outer levels all end. It is
        // corrected when another group follows.
        RFCrosstabKey& key = keys.emplace_back(RFCrosstabKey{.closedLevels = int(levels) - 1});
        const int firstRow = ranking.keys[group].firstRow;
        for (const RFProperty& expression : m_lists.columns)
            key.texts.push_back(rfSyntaxPlainText(rfInstanceEvalExprAsText(m_source, firstRow, expression)));
    }
    // Still includes groups beyond the limit. `FillRows` leaves out their rows.
    m_groupOfRow = std::move(ranking.rankOfRow);
}

const RFPropertyExpr* RFCrosstabGrid::hidingValue(RFExprEvaluator& evaluator, int firstRow, int lastRow) const {
    for (const RFProperty& value : m_lists.values) {
        if (firstRow == lastRow || rfExprContainsAggregate(*value->tree))
            continue;
        evaluator.moveTo(firstRow);
        const RFValue first = valueOf(evaluator, *value);
        evaluator.moveTo(lastRow);
        if (rfCrosstabCompareKeys(first, valueOf(evaluator, *value)) != 0)
            return value.get();
    }
    return nullptr;
}

void RFCrosstabGrid::FillRows() {
    const RFRowPass pass(*m_source.columns);
    Ranking ranking(m_source, m_sourceRowCount, m_lists.rows, true);
    std::vector<int> order(m_groupOfRow.size());
    std::iota(order.begin(), order.end(), 0);
    // As the sort is stable, sorting by row key and then by group orders the rows by group, within
    // it by row key, and within a cell as in the source. The second sort drops rows of groups that
    // have no column key.
    order = sortedByRank(sortedByRank(order, ranking.rankOfRow, ranking.keys.size()), m_groupOfRow, keys.size());

    std::vector<int> rowOfRank(ranking.keys.size(), -1);
    RFExprEvaluator evaluator({m_source, *m_source.columns});
    RFObjectRows totals(m_source);
    // Each pass takes the run from `first` to `end`, which is one cell.
    for (auto first = order.begin(), end = first; first != order.end(); first = end) {
        const int group = m_groupOfRow[size_t(*first)], rank = ranking.rankOfRow[size_t(*first)];
        end = std::find_if(first, order.end(), [&](int row) {
            return ranking.rankOfRow[size_t(row)] != rank || m_groupOfRow[size_t(row)] != group;
        });
        // Rows are numbered when a cell first needs them. If group 0 has the ranks 0 and 2, and
        // group 1 has rank 1, these become rows 0, 1 and 2. A row key is moved out just once, and
        // keys that occur only in dropped groups get no row.
        if (rowOfRank[size_t(rank)] < 0) {
            rowOfRank[size_t(rank)] = rowCount++;
            std::ranges::move(ranking.keys[size_t(rank)].values, std::back_inserter(rowKeys));
        }
        cells.push_back({rowOfRank[size_t(rank)], group});
        if (!hidesRows)
            hidesRows = hidingValue(evaluator, *first, end[-1]);
        totals.moveTo({first, end});
        // Parts of a value outside of totals are taken from the last row of the cell.
        evaluator.moveTo(end[-1]);
        // Adds one entry for each value in step with `cells`, so the values of cell c start at c *
        // m_lists.values.size().
        for (const RFProperty& value : m_lists.values)
            values.emplace_back(value->tree->type == RFExprType::boolean ? valueOf(evaluator, *value)
                                                                         : totals.value(evaluator, *value->tree));
    }
}
