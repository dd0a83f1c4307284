#include "rf/engine/rows/operations/joined_items.h"

#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/store/row_identity.h"
#include "runtime/database/select/select.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <set>
#include <unordered_map>

namespace {

using Values = std::vector<RFValue>;

struct Join {
    std::vector<int> keys;  // the row's own columns that find its partner
    std::vector<int> items; // columns that show values of the partner
    // What each partner gives, by its keys as text; also those that no row shows any more.
    std::unordered_map<std::u16string, Values> partners = {};
};

struct Joins { // among the states of a report
    std::u16string select;
    std::vector<Join> all;
    bool areRead = false; // `partners` has the values of the present rows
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

    // The table that the report updates.
    std::u16string ownTable(const ShrSqlSelect& select) const {
        for (size_t place = 0; place < m_numbers.size(); ++place)
            if (m_table.columns[size_t(m_numbers[place])].flags.has(RFColumnFlag::updatable))
                return tableOf(select.columns[place].value);
        return {};
    }

    // The join to a table and to those that are joined by way of it. It has no keys when one of them is not among the
    // columns.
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
    const RFTable& table = *instance.report->rowOwner().table;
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

std::u16string keyOf(const RFDataBuffer& rows, int row, const Join& join) {
    std::u16string key;
    for (const int column : join.keys)
        key.append(rows.item(row, column).asText()).append(u"\n");
    return key;
}

// Each partner gets its values from the first row that shows it.
void readPartners(RFColumnTable& table, Join& join) {
    auto former = std::exchange(join.partners, {});
    for (const RFDataBuffer* rows : table.buffers())
        for (int row = 0; row < rows->rowCount(); ++row)
            if (const auto [partner, isNew] = join.partners.try_emplace(keyOf(*rows, row, join)); isNew)
                partner->second = valuesOf(*rows, row, join.items);
    join.partners.merge(former);
}

void showPartner(RFInstance& instance, int row, const Join& join) {
    RFColumnTable& table = instance.columns->owner();
    RFDataBuffer& rows = table.primary;
    const auto partner = join.partners.find(keyOf(rows, row, join));
    for (size_t i = 0; i < join.items.size(); ++i) {
        const int column = join.items[i];
        const RFValueView value = partner == join.partners.end() ? RFValueView(table.columns[size_t(column)].type)
                                                                 : partner->second[i].view();
        if (rfIsSameValue(rows.item(row, column), value))
            continue;
        rows.SetItem(row, column, value);
        rows.setColumnModified(row, column, false); // no update writes it
        rfInstanceRowsChanged(instance, {RFRowsChange::itemChanged, row, column});
    }
}

} // namespace

RFItemResult rfChangeItemWithJoined(RFInstance& instance, const RFItemPlace& place, const RFValueView& value) {
    RFColumnTable& owner = instance.columns->owner();
    RFDataBuffer& rows = owner.primary;
    std::vector<const Join*> followed;
    if (rfFormHabits(instance).joinedItemsFollow() && place.buffer == 0 && rows.isRowNumber(place.row))
        for (const Join& join : joinsOf(instance))
            if (std::ranges::count(join.keys, place.column) > 0)
                followed.push_back(&join);
    if (followed.empty())
        return rfTableSetItemTyped(owner, place, value);
    Joins& joins = instance.states.of<Joins>();
    if (!std::exchange(joins.areRead, true))
        for (Join& join : joins.all)
            readPartners(owner, join);
    const int32_t id = rows.row(place.row - 1).id;
    const RFItemResult result = rfTableSetItemTyped(owner, place, value);
    const int row = result == RFItemResult::done ? rows.FindRowById(id, place.row - 1) : -1;
    for (const Join* const join : followed)
        if (row >= 0)
            showPartner(instance, row, *join);
    return result;
}

void rfJoinedRowsChanged(RFInstance& instance, const RFRowsEvent& event) {
    const bool mayBringPartners = event.change == RFRowsChange::replaced ||
                                  (event.change == RFRowsChange::inserted && event.row < 0) ||
                                  (event.change == RFRowsChange::itemChanged && event.column == 0);
    if (Joins* const joins = instance.states.find<Joins>(); joins && mayBringPartners)
        joins->areRead = false;
}
