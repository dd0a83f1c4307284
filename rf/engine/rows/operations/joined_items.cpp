#include "rf/engine/rows/operations/joined_items.h"

#include "rf/engine/definition/rowframe.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/store/row_identity.h"
#include "runtime/database/select/select.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <set>

namespace {

using Values = std::vector<RFValue>;

struct Join {
    std::vector<int> keys;                             // the row's own columns that find its partner
    std::vector<int> items;                            // what it shows of that
    std::vector<std::pair<Values, Values>> known = {}; // that no row may show any more
};

struct Joins { // among the states of a report
    std::u16string select;
    std::vector<Join> all;
};

class JoinReader {
public:
    JoinReader(const RFColumnTable& table, std::u16string_view select) : m_table(table), m_tree(ShrSqlRead(select)) {
        for (int number = 1; number < table.count(); ++number)
            if (table.columns[size_t(number)].isFetched())
                m_numbers.push_back(number);
    }

    std::vector<Join> read() const {
        const ShrSqlSelect& select = m_tree.selects[size_t(m_tree.top)];
        if (!select.isUnderstood || select.next >= 0 || select.columns.size() != m_numbers.size())
            return {};
        std::vector<std::pair<int, int>> equals = ShrSqlEquals(m_tree, select.where);
        for (const ShrSqlJoin& join : select.joins)
            for (const auto& equal : ShrSqlEquals(m_tree, join.condition))
                equals.push_back(equal);
        const std::u16string own = ownTable(select);
        std::vector<Join> joins;
        std::set<std::u16string> done = {own, u""};
        for (const auto& [one, other] : equals)
            for (const int partner : {one, other})
                if (const std::u16string table = tableOf(partner); done.insert(table).second)
                    joins.push_back(joinOf(table, own, select, equals, done));
        std::erase_if(joins, [](const Join& join) { return join.keys.empty() || join.items.empty(); });
        return joins;
    }

private:
    // "o" of "o.id"; empty for all else.
    std::u16string tableOf(int node) const {
        const ShrSqlNode* const column = node < 0 ? nullptr : &m_tree.nodes[size_t(node)];
        const size_t dot = column && column->kind == ShrSqlNode::Kind::column ? column->name.rfind(u'.') : 0;
        return column && dot != column->name.npos ? ShrLower(column->name.substr(0, dot)) : std::u16string();
    }

    // The one that is written.
    std::u16string ownTable(const ShrSqlSelect& select) const {
        for (size_t place = 0; place < m_numbers.size(); ++place)
            if (m_table.columns[size_t(m_numbers[place])].flags.has(RFColumnFlag::updatable))
                return tableOf(select.columns[place].value);
        return {};
    }

    // With the tables that are joined by way of it. Without keys when one of them is not among the columns.
    Join joinOf(const std::u16string& table, const std::u16string& own, const ShrSqlSelect& select,
                const std::vector<std::pair<int, int>>& equals, std::set<std::u16string>& done) const {
        std::set<std::u16string> joined = {table};
        for (size_t count = 0; count != joined.size();) {
            count = joined.size();
            for (const auto& [one, other] : equals)
                for (const auto& [from, to] : {std::pair(one, other), std::pair(other, one)})
                    if (joined.contains(tableOf(from)) && tableOf(to) != own && !tableOf(to).empty())
                        joined.insert(tableOf(to));
        }
        done.insert(joined.begin(), joined.end());
        Join join;
        for (const auto& [one, other] : equals)
            for (const auto& [from, to] : {std::pair(one, other), std::pair(other, one)}) {
                if (tableOf(from) != own || !joined.contains(tableOf(to)))
                    continue;
                const int key = numberOf(from, select);
                if (key == 0)
                    return {};
                join.keys.push_back(key);
            }
        for (size_t place = 0; place < m_numbers.size(); ++place) {
            const RFColumnDef& column = m_table.columns[size_t(m_numbers[place])];
            if (joined.contains(tableOf(select.columns[place].value)) && !rfIsKey(column) &&
                !column.flags.has(RFColumnFlag::updatable))
                join.items.push_back(m_numbers[place]);
        }
        return join;
    }

    int numberOf(int node, const ShrSqlSelect& select) const {
        const std::u16string_view name = m_tree.nodes[size_t(node)].name;
        for (size_t place = 0; place < m_numbers.size(); ++place)
            if (const int value = select.columns[place].value;
                value >= 0 && ShrEqualsIgnoringCase(m_tree.nodes[size_t(value)].name, name))
                return m_numbers[place];
        return 0;
    }

    const RFColumnTable& m_table;
    const ShrSqlTree m_tree;
    std::vector<int> m_numbers; // of the columns that the select fills, in their order
};

std::vector<Join>& joinsOf(RFInstance& instance) {
    const RFTable& table = *instance.rowframe->rowOwner().table;
    Joins& joins = instance.states.of<Joins>();
    if (joins.select != table.source) {
        const bool isSelect = table.kind == RFTableKind::select;
        joins = {table.source,
                 isSelect ? JoinReader(instance.columns->owner(), table.source).read() : std::vector<Join>()};
    }
    return joins.all;
}

Values valuesOf(const RFDataBuffer& rows, int row, const std::vector<int>& columns) {
    Values values;
    for (const int column : columns)
        values.emplace_back(rows.item(row, column));
    return values;
}

Values partnerOf(const RFColumnTable& table, int row, const Join& join) {
    const RFDataBuffer& rows = table.primary;
    const Values keys = valuesOf(rows, row, join.keys);
    const auto isSame = [&](const Values& others) { return std::ranges::equal(keys, others, rfIsSameValue); };
    for (int other = 0; other < rows.rowCount(); ++other)
        if (other != row && isSame(valuesOf(rows, other, join.keys)))
            return valuesOf(rows, other, join.items);
    for (const auto& [knownKeys, items] : join.known)
        if (isSame(knownKeys))
            return items;
    Values none;
    for (const int column : join.items)
        none.emplace_back(RFValueView(table.columns[size_t(column)].type));
    return none;
}

} // namespace

RFItemResult rfChangeItemWithJoined(RFInstance& instance, const RFItemPlace& place, const RFValueView& value) {
    RFColumnTable& owner = instance.columns->owner();
    RFDataBuffer* const rows = owner.buffer(place.buffer);
    std::vector<Join*> followed;
    if (rfFormHabits(instance).joinedItemsFollow() && place.buffer == 0 && rows->isRowNumber(place.row))
        for (Join& join : joinsOf(instance))
            if (std::ranges::count(join.keys, place.column) > 0)
                followed.push_back(&join);
    for (Join* const join : followed)
        join->known.emplace_back(valuesOf(*rows, place.row - 1, join->keys),
                                 valuesOf(*rows, place.row - 1, join->items));
    const int32_t id = followed.empty() ? 0 : rows->row(place.row - 1).id;
    const RFItemResult result = rfTableSetItemTyped(owner, place, value);
    const int row = followed.empty() || result != RFItemResult::done ? -1 : rows->FindRowById(id);
    if (row < 0)
        return result;
    for (const Join* const join : followed) {
        const Values partner = partnerOf(owner, row, *join);
        for (size_t i = 0; i < partner.size(); ++i) {
            rows->SetItem(row, join->items[i], partner[i]);
            rows->setColumnModified(row, join->items[i], false); // no update writes it
        }
    }
    rfInstanceRowsChanged(instance, {RFRowsChange::itemChanged, row});
    return result;
}
