/*
 * Works out whether a row of a joined table can turn up in several lines of a select, by following
 * equalities between columns. The constructor gathers the equalities of "where", "on" and "using"
 * into m_equals, each under the table whose column it fixes. haveOnce starts with the given tables
 * and lets tells add the tables whose key is fixed by those known so far, until nothing is added.
 * An equality that may be loose, undetermined or void in an outer join does not count, so doubt
 * leads to false.
 */
#include "rf/gen/pages/values/lines.h"

#include "runtime/database/dialects/sql_writer.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

using Kind = ShrSqlNode::Kind;
using Keeps = ShrSqlJoin::Keeps;

} // namespace

std::vector<size_t> rfTablesOf(const std::vector<RFColumnPlace>& places) {
    std::vector<size_t> tables;
    for (const RFColumnPlace& place : places)
        tables.push_back(place.table);
    return tables;
}

RFLines::RFLines(const ShrSqlTree& tree, const ShrSqlSelect& select, std::span<const RFRelation* const> tables,
                 RFFindPlace find)
    : m_tree(tree), m_tables(tables), m_find(std::move(find)), m_equals(tables.size()) {
    addConditions(select.where, nullptr);
    for (const ShrSqlJoin& join : select.joins) {
        addConditions(join.condition, &join);
        addShared(join);
    }
}

// "o.id = i.order_id and p.id = :product"
void RFLines::addConditions(int condition, const ShrSqlJoin* join) {
    // Each equality is tried both ways. "o.id = i.order_id" fixes the id of orders by the items,
    // and the order_id of items by the orders; only the first can tell a row, as order_id is no
    // key of items. "p.id = :product" names no table on its other side, so its list is empty and
    // counts as known from the start.
    for (const auto& [a, b] : ShrSqlEquals(m_tree, condition))
        for (const auto& [one, other] : {std::pair(a, b), std::pair(b, a)})
            if (const std::optional<RFColumnPlace> column = m_find(one);
                column && column->column && isDetermined(other) && !isLooser(*column, other))
                add(*column, rfTablesOf(placesIn(other)), join);
}

// Whether a comparison with the other column takes several texts of a key for the same. "1" and "01" are the same
// number, and "a" is "A" by the collation of another column.
bool RFLines::isLooser(const RFColumnPlace& column, const RFColumnPlace& other) const {
    const auto valueAt = [&](const RFColumnPlace& place) {
        return place.column ? m_tables[place.table]->columns()[*place.column].value : RFSelectValue();
    };
    const RFSelectValue key = valueAt(column), compared = valueAt(other);
    return (compared.isLoose && !key.isLoose) || (ShrDbAreNumbers(compared.held) && key.held == ShrDbHeld::texts);
}

bool RFLines::isLooser(const RFColumnPlace& column, int other) const {
    const std::optional<RFColumnPlace> place = m_find(other);
    if (place)
        return isLooser(column, *place);
    // A number compared with a text key, as in "code = 1", can match both '1' and '01', so it does
    // not pick one row.
    return m_tree.nodes[size_t(other)].kind == Kind::number &&
           m_tables[column.table]->columns()[*column.column].value.held == ShrDbHeld::texts;
}

std::vector<RFColumnPlace> RFLines::placesIn(int node) const {
    std::vector<RFColumnPlace> places;
    std::vector<int> open = {node};
    // The list grows while it is read, so the loop goes by index; an iterator would not survive
    // the insert.
    for (size_t i = 0; i < open.size(); ++i) {
        if (const std::optional<RFColumnPlace> place = m_find(open[i]);
            place && std::ranges::count(places, *place) == 0)
            places.push_back(*place);
        const std::vector<int>& operands = m_tree.nodes[size_t(open[i])].operands;
        open.insert(open.end(), operands.begin(), operands.end());
    }
    return places;
}

// Whether the columns that the tree names for it determine one value. "any(o.marks)" has several, and the conditions of
// a "case" are not in the tree.
bool RFLines::isDetermined(int node) const {
    std::vector<int> open = {node};
    for (size_t i = 0; i < open.size(); ++i) {
        const ShrSqlNode& part = m_tree.nodes[size_t(open[i])];
        switch (part.kind) {
        case Kind::column:
        case Kind::number:
        case Kind::text:
        case Kind::argument:
        case Kind::cast:
            break;
        case Kind::call:
            if (!rfIsKnownFunction(part))
                return false;
            break;
        case Kind::operation:
            if (part.isIn(u" collate ")) // other texts may be equal by it than those that are equal for a key
                return false;
            break;
        default:
            return false;
        }
        open.insert(open.end(), part.operands.begin(), part.operands.end());
    }
    return true;
}

// "using (order_id)"
void RFLines::addShared(const ShrSqlJoin& join) {
    const size_t end = std::min(join.end, m_tables.size());
    // Each table right of the join is paired with each one left of it, and a shared column may fix
    // the key on either side.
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
                const RFColumnPlace one = {right, column}, other = {left, *partner};
                if (!isLooser(one, other))
                    add(one, {left}, &join);
                if (!isLooser(other, one))
                    add(other, {right}, &join);
            }
}

void RFLines::add(const RFColumnPlace& column, std::vector<size_t> by, const ShrSqlJoin* join) {
    Equal equal{.column = *column.column, .by = std::move(by)};
    // If left is 0, right is 1 and end is 2, a left join marks table 1 as possibly empty and a
    // right join marks table 0. A full join marks table 1 and sets isMutual for the other side.
    // Otherwise end stays 0, which tells reads as no limit.
    if (join && join->keeps != Keeps::partners) {
        const bool keepsRight = join->keeps == Keeps::right;
        equal.begin = keepsRight ? join->left : join->right;
        equal.end = keepsRight ? join->right : join->end;
        equal.isMutual = join->keeps == Keeps::all;
    }
    m_equals[column.table].push_back(std::move(equal));
}

// Whether the known rows determine the row of this table, by equal values for one of its keys. `from` has the tables
// where the search began.
bool RFLines::tells(const std::vector<bool>& told, size_t table, const std::vector<size_t>& from) const {
    // The condition of an outer join holds only in lines where the optional side is present. It
    // counts if the table sought or the starting table is on that side, as the row is then either
    // matched or absent. If neither is, as for customers and orders before "left join items i on
    // o.id = 5", lines with other orders remain. In a full join the two must be on different
    // sides.
    const auto holds = [&](const Equal& equal) {
        const auto mayMiss = [&](size_t place) { return place >= equal.begin && place < equal.end; };
        return equal.end == 0 || std::ranges::all_of(from, [&](size_t first) {
                   return equal.isMutual ? mayMiss(table) != mayMiss(first) : mayMiss(table) || mayMiss(first);
               });
    };
    // Each column of the key needs an equality whose tables are all known. A key without columns
    // passes at once, since there is only one row.
    const auto isTold = [&](const RFRelation::Key& key) {
        return std::ranges::all_of(key, [&](size_t column) {
            return std::ranges::any_of(m_equals[table], [&](const Equal& equal) {
                return equal.column == column && holds(equal) &&
                       std::ranges::all_of(equal.by, [&](size_t other) { return told[other]; });
            });
        });
    };
    return std::ranges::any_of(m_tables[table]->keys, isTold) ||
           std::ranges::any_of(m_tables[table]->uniqueKeys, isTold);
}

bool RFLines::haveOnce(const std::vector<size_t>& tables, const std::vector<bool>& counts) const {
    std::vector<bool> told(m_tables.size());
    for (const size_t table : tables)
        told[table] = true;
    // Passes are repeated because a table told late may tell an earlier one. With customers 0,
    // orders 1 and items 2, starting from the items, the first pass tells the orders and the
    // second the customers.
    for (bool isNew = true; isNew;) {
        isNew = false;
        for (size_t other = 0; other < m_tables.size(); ++other)
            if (!told[other] && tells(told, other, tables))
                told[other] = isNew = true;
    }
    for (size_t other = 0; other < m_tables.size(); ++other)
        if (counts[other] && !told[other])
            return false;
    return true;
}
