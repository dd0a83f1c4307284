#include "rf/gen/pages/values/lines.h"

#include "runtime/database/dialects/sql_writer.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

using Kind = ShrSqlNode::Kind;
using Keeps = ShrSqlJoin::Keeps;

} // namespace

RFLines::RFLines(const ShrSqlTree& tree, const ShrSqlSelect& select, std::span<const RFRelation* const> tables,
                 const RFFindPlace& find)
    : m_tree(tree), m_tables(tables), m_find(find), m_equals(tables.size()) {
    addConditions(select.where, nullptr);
    for (const ShrSqlJoin& join : select.joins) {
        addConditions(join.condition, &join);
        addShared(join);
    }
}

// "o.id = i.order_id and p.id = :product"
void RFLines::addConditions(int condition, const ShrSqlJoin* join) {
    for (const auto& [a, b] : ShrSqlEquals(m_tree, condition))
        for (const auto& [one, other] : {std::pair(a, b), std::pair(b, a)})
            if (const std::optional<RFColumnPlace> column = m_find(one); column && column->column)
                if (std::optional<std::vector<size_t>> tables = tablesIn(other))
                    add(*column, std::move(*tables), join);
}

std::optional<std::vector<size_t>> RFLines::tablesIn(int node) const {
    std::vector<size_t> tables;
    std::vector<int> open = {node};
    for (size_t i = 0; i < open.size(); ++i) {
        const ShrSqlNode& part = m_tree.nodes[size_t(open[i])];
        if (part.kind == Kind::query || part.kind == Kind::unknown)
            return std::nullopt;
        if (const std::optional<RFColumnPlace> place = m_find(open[i]);
            place && std::ranges::count(tables, place->table) == 0)
            tables.push_back(place->table);
        open.insert(open.end(), part.operands.begin(), part.operands.end());
    }
    return tables;
}

// "using (order_id)"
void RFLines::addShared(const ShrSqlJoin& join) {
    const size_t end = std::min(join.end, m_tables.size());
    for (size_t right = join.right; right < end; ++right)
        for (size_t left = join.left; left < join.right; ++left)
            for (size_t column = 0; column < m_tables[right]->columns().size(); ++column) {
                const std::u16string& name = m_tables[right]->columns()[column].name;
                const bool isShared =
                    join.isNatural || std::ranges::any_of(join.sharing, [&](std::u16string_view shared) {
                        return ShrEqualsIgnoringCase(ShrSqlSplitName(shared).back().text, name);
                    });
                const std::optional<size_t> partner = isShared ? m_tables[left]->find(name) : std::nullopt;
                if (!partner)
                    continue;
                add({right, column}, {left}, &join);
                add({left, *partner}, {right}, &join);
            }
}

void RFLines::add(const RFColumnPlace& column, std::vector<size_t> by, const ShrSqlJoin* join) {
    Equal equal{.column = *column.column, .by = std::move(by)};
    if (join && join->keeps != Keeps::partners) {
        const bool keepsRight = join->keeps == Keeps::right;
        equal.begin = keepsRight ? join->left : join->right;
        equal.end = keepsRight ? join->right : join->end;
        equal.isMutual = join->keeps == Keeps::all;
    }
    m_equals[column.table].push_back(std::move(equal));
}

// Whether the known rows determine the row of this table, by equal values for one of its keys. `from` is the table
// where the search began.
bool RFLines::tells(const std::vector<bool>& told, size_t table, size_t from) const {
    const auto holds = [&](const Equal& equal) {
        const auto mayMiss = [&](size_t place) { return place >= equal.begin && place < equal.end; };
        return equal.isMutual ? mayMiss(table) != mayMiss(from) : equal.end == 0 || mayMiss(table) || mayMiss(from);
    };
    return std::ranges::any_of(m_tables[table]->keys, [&](const RFRelation::Key& key) {
        return std::ranges::all_of(key, [&](size_t column) {
            return std::ranges::any_of(m_equals[table], [&](const Equal& equal) {
                return equal.column == column && holds(equal) &&
                       std::ranges::all_of(equal.by, [&](size_t other) { return told[other]; });
            });
        });
    });
}

bool RFLines::hasOnce(size_t table, const std::vector<bool>& counts) const {
    std::vector<bool> told(m_tables.size());
    told[table] = true;
    for (bool isNew = true; isNew;) {
        isNew = false;
        for (size_t other = 0; other < m_tables.size(); ++other)
            if (!told[other] && tells(told, other, table))
                told[other] = isNew = true;
    }
    for (size_t other = 0; other < m_tables.size(); ++other)
        if (counts[other] && !told[other])
            return false;
    return true;
}
