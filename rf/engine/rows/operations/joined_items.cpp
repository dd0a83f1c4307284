/*
 * Keeps items that come from joined tables, or that the select calculates, in step when a key or
 * an operand in their row is changed. The table's select is read once and gives two lists: joins,
 * with the key columns and the items they bring, and calculations as formulas. Values for a new
 * key are not fetched; they are copied from rows that show the same key, or showed it earlier. A
 * change therefore has to go through `rfChangeItemWithJoined`, which notes partners and results
 * before it sets the item and compares afterwards. `rfJoinedRowsChanged` makes the partners be
 * read again once rows may have brought new ones.
 */
#include "rf/engine/rows/operations/joined_items.h"

#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/store/row_identity.h"
#include "runtime/database/select/select.h"
#include "runtime/text/text.h"
#include "runtime/value/numeric.h"

#include <algorithm>
#include <functional>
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

// An item that the select calculates of others in its row.
struct Calculation {
    using Formula = std::function<RFNumeric(const RFDataBuffer&, int row)>;
    // The number of the column that shows the result.
    int item;
    Formula formula;
};

struct Joins { // among the states of a report
    std::u16string select;
    std::vector<Join> all;
    std::vector<Calculation> calculations = {};
    bool areRead = false; // `partners` has the values of the present rows
};

class JoinReader {
public:
    // Collects the fetched columns in their order. `isUnderstood` makes sure that the select has
    // as many, and from then on the column at a place in the select belongs to the number at the
    // same place in `m_numbers`.
    JoinReader(const RFColumnTable& table, std::u16string_view select) : m_table(table), m_tree(ShrSqlRead(select)) {
        for (int number = 1; number < table.count(); ++number)
            if (table.columns[size_t(number)].isFetched())
                m_numbers.push_back(number);
    }

    // Has to be true before `read` or `calculations` is called: both go through the select's
    // columns by the places of `m_numbers`.
    bool isUnderstood() const {
        const ShrSqlSelect& select = m_tree.selects[size_t(m_tree.top)];
        return select.isUnderstood && select.next < 0 && select.columns.size() == m_numbers.size();
    }

    std::vector<Calculation> calculations() const {
        const ShrSqlSelect& select = m_tree.selects[size_t(m_tree.top)];
        std::vector<Calculation> all;
        for (size_t place = 0; place < m_numbers.size(); ++place) {
            const int value = select.columns[place].value;
            const RFColumnDef& column = m_table.columns[size_t(m_numbers[place])];
            // A column that the update writes belongs to the user and is not recalculated, even if
            // the select has an operation there.
            const bool isCalculated = value >= 0 && m_tree.nodes[size_t(value)].kind == ShrSqlNode::Kind::operation &&
                                      rfIsNumeric(column.type) && !column.flags.has(RFColumnFlag::updatable);
            if (Calculation::Formula formula = isCalculated ? formulaOf(value, select, 0) : nullptr)
                all.push_back({m_numbers[place], std::move(formula)});
        }
        return all;
    }

    std::vector<Join> read() const {
        const ShrSqlSelect& select = m_tree.selects[size_t(m_tree.top)];
        // Equalities count alike whether they stand in the where clause or in the condition of a
        // join.
        std::vector<std::pair<int, int>> equals = ShrSqlEquals(m_tree, select.where);
        for (const ShrSqlJoin& join : select.joins)
            for (const auto& equal : ShrSqlEquals(m_tree, join.condition))
                equals.push_back(equal);
        const std::u16string own = ownTable(select);
        std::vector<Join> joins;
        // The own table and the empty name count as done from the start, so neither becomes a
        // partner. `joinOf` adds the tables that it has covered.
        std::set<std::u16string> done = {own, u""};
        for (const auto& [one, other] : equals)
            for (const int partner : {one, other})
                if (const std::u16string table = tableOf(partner); done.insert(table).second)
                    joins.push_back(joinOf(table, own, select, equals, done));
        // Without keys no partner can be found, and without items there is nothing to show.
        std::erase_if(joins, [](const Join& join) { return join.keys.empty() || join.items.empty(); });
        return joins;
    }

private:
    // "o" of "o.id"; empty for all else.
    std::u16string tableOf(int node) const {
        const ShrSqlNode* const column = node < 0 ? nullptr : &m_tree.nodes[size_t(node)];
        // The last dot counts: "s.o.id" gives "s.o". A node that is not a column gets 0 and thus
        // an empty name, and a column without a dot gives an empty one too.
        const size_t dot = column && column->kind == ShrSqlNode::Kind::column ? column->name.rfind(u'.') : 0;
        return column && dot != column->name.npos ? ShrLower(column->name.substr(0, dot)) : std::u16string();
    }

    // The table that the report updates.
    std::u16string ownTable(const ShrSqlSelect& select) const {
        // Judged by the first column that the update writes.
        for (size_t place = 0; place < m_numbers.size(); ++place)
            if (m_table.columns[size_t(m_numbers[place])].flags.has(RFColumnFlag::updatable))
                return tableOf(select.columns[place].value);
        return {};
    }

    // The join to a table and to those that are joined by way of it. It has no keys when one of them is not among the
    // columns.
    Join joinOf(const std::u16string& table, const std::u16string& own, const ShrSqlSelect& select,
                const std::vector<std::pair<int, int>>& equals, std::set<std::u16string>& done) const {
        // Grows until a round adds nothing. With l.order = o.id and o.customer = c.id, where l is
        // the own table, it starts with o and gains c, so that a new order also brings its
        // customer. The own table is never crossed, or partners with different keys would run
        // together.
        std::set<std::u16string> joined = {table};
        for (size_t count = 0; count != joined.size();) {
            count = joined.size();
            for (const auto& [one, other] : equals)
                for (const auto& [from, to] : {std::pair(one, other), std::pair(other, one)})
                    if (joined.contains(tableOf(from)) && tableOf(to) != own && !tableOf(to).empty())
                        joined.insert(tableOf(to));
        }
        // Keeps `read` from making a second join of a table that is reached through this one.
        done.insert(joined.begin(), joined.end());
        Join join;
        for (const auto& [one, other] : equals)
            for (const auto& [from, to] : {std::pair(one, other), std::pair(other, one)}) {
                if (tableOf(from) != own || !joined.contains(tableOf(to)))
                    continue;
                const int key = numberOf(from, select);
                // The select does not fetch this key, so rows with different partners could not be
                // told apart. The empty join that is returned is dropped by `read`.
                if (key == 0)
                    return {};
                join.keys.push_back(key);
            }
        for (size_t place = 0; place < m_numbers.size(); ++place) {
            const RFColumnDef& column = m_table.columns[size_t(m_numbers[place])];
            // Keys and columns that the update writes stay as the user has them; the rest of the
            // partner's columns follow.
            if (joined.contains(tableOf(select.columns[place].value)) && !rfIsKey(column) &&
                !column.flags.has(RFColumnFlag::updatable))
                join.items.push_back(m_numbers[place]);
        }
        return join;
    }

    // Of sums, differences and products, which are the same in every database. None for all else.
    Calculation::Formula formulaOf(int node, const ShrSqlSelect& select, int depth) const {
        // Limits the recursion. An operation nested 20 levels down gives no formula, and then the
        // whole calculation has none.
        constexpr int kDeepest = 20;
        const ShrSqlNode& part = m_tree.nodes[size_t(node)];
        if (part.kind == ShrSqlNode::Kind::number)
            return [number = RFNumeric::ofText(part.name)](const RFDataBuffer&, int) { return number; };
        if (part.kind == ShrSqlNode::Kind::column) {
            const int column = numberOf(node, select);
            if (column == 0 || !rfIsNumeric(m_table.columns[size_t(column)].type))
                return nullptr;
            return [column](const RFDataBuffer& rows, int row) { return RFNumeric::of(rows.item(row, column)); };
        }
        // Two operands are required, which leaves out a sign in front of a single value.
        const bool isKnown = part.name == u"+" || part.name == u"-" || part.name == u"*";
        if (part.kind != ShrSqlNode::Kind::operation || !isKnown || part.operands.size() != 2 || depth == kDeepest)
            return nullptr;
        const Calculation::Formula left = formulaOf(part.operands[0], select, depth + 1),
                                   right = formulaOf(part.operands[1], select, depth + 1);
        if (!left || !right)
            return nullptr;
        // The parts are captured by value, so the formula still works when the reader and its tree
        // are gone.
        return [left, right, sign = part.name[0]](const RFDataBuffer& rows, int row) {
            const RFNumeric a = left(rows, row), b = right(rows, row);
            return sign == u'*' ? a * b : sign == u'+' ? a + b : a - b;
        };
    }

    // Names are compared as they are written, apart from case: "o.id" does not find a column
    // selected as "id". Columns count from 1, so 0 means that there is none.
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

Joins& joinsOf(RFInstance& instance) {
    const RFTable& table = *instance.report->rowOwner().table;
    Joins& joins = instance.states.of<Joins>();
    // The select's text tells whether the lists still fit. It is stored even when the select
    // cannot be used, so that it is not read again at every change.
    if (joins.select == table.source)
        return joins;
    joins = {table.source, {}};
    if (table.kind != RFTableKind::select)
        return joins;
    const JoinReader reader(instance.columns->owner(), table.source);
    if (reader.isUnderstood())
        joins.all = reader.read(), joins.calculations = reader.calculations();
    return joins;
}

Values valuesOf(const RFDataBuffer& rows, int row, const std::vector<int>& columns) {
    Values values;
    for (const int column : columns)
        values.emplace_back(rows.item(row, column));
    return values;
}

std::u16string keyOf(const RFDataBuffer& rows, int row, const Join& join) {
    std::u16string key;
    // The line break after each key keeps them apart: 1 and 23 give another text than 12 and 3.
    for (const int column : join.keys)
        key.append(rows.item(row, column).asText()).append(u"\n");
    return key;
}

// Each partner gets its values from the first row that shows it.
void readPartners(RFColumnTable& table, Join& join) {
    // The present rows are read first, and `merge` then adds only keys that they lack. Fresh
    // values win, and partners that have left all rows remain available.
    auto former = std::exchange(join.partners, {});
    for (const RFDataBuffer* rows : table.buffers())
        for (int row = 0; row < rows->rowCount(); ++row)
            if (const auto [partner, isNew] = join.partners.try_emplace(keyOf(*rows, row, join)); isNew)
                partner->second = valuesOf(*rows, row, join.items);
    join.partners.merge(former);
}

void show(RFInstance& instance, int row, int column, const RFValueView& value) {
    RFDataBuffer& rows = instance.columns->owner().primary;
    // An equal value causes no news, so reports are not told of changes that nobody can see.
    if (rfIsSameValue(rows.item(row, column), value))
        return;
    rows.SetItem(row, column, value);
    rows.setColumnModified(row, column, false); // no update writes it
    rfInstanceRowsChanged(instance, {RFRowsChange::itemChanged, row, column});
}

void showResult(RFInstance& instance, int row, int column, const RFNumeric& result) {
    const RFValueType type = instance.columns->owner().columns[size_t(column)].type;
    if (result.isNull())
        return show(instance, row, column, RFValueView(type));
    // A result that does not fit the column's type leaves the item as it is.
    if (const std::optional<RFValue> value = RFValue(result.view()).convertedTo(type))
        show(instance, row, column, value->view());
}

// A key that no row has shown gives null in each item: the old partner's values would be wrong
// beside the new key.
void showPartner(RFInstance& instance, int row, const Join& join) {
    const RFColumnTable& table = instance.columns->owner();
    const auto partner = join.partners.find(keyOf(table.primary, row, join));
    for (size_t i = 0; i < join.items.size(); ++i) {
        const int column = join.items[i];
        show(instance, row, column,
             partner == join.partners.end() ? RFValueView(table.columns[size_t(column)].type)
                                            : partner->second[i].view());
    }
}

} // namespace

RFItemResult rfChangeItemWithJoined(RFInstance& instance, const RFItemPlace& place, const RFValueView& value) {
    RFColumnTable& owner = instance.columns->owner();
    RFDataBuffer& rows = owner.primary;
    if (!rfFormHabits(instance).joinedItemsFollow() || place.buffer != 0 || !rows.isRowNumber(place.row))
        return rfTableSetItemTyped(owner, place, value);
    Joins& joins = joinsOf(instance);
    std::vector<const Join*> followed;
    for (const Join& join : joins.all)
        if (std::ranges::count(join.keys, place.column) > 0)
            followed.push_back(&join);
    // The partners are read while the row still has its old key. Later, the old partner's values
    // would be filed under the new key.
    if (!followed.empty() && !std::exchange(joins.areRead, true))
        for (Join& join : joins.all)
            readPartners(owner, join);
    // Results from before the change. Only those that differ afterwards are shown, so a value from
    // the database that departs from the formula stays until an operand changes. With 2 * 5 turned
    // into 3 * 5, 10 and 15 differ, and 15 is shown.
    std::vector<RFNumeric> results;
    for (const Calculation& calculation : joins.calculations)
        results.push_back(calculation.formula(rows, place.row - 1));
    // Setting the item may move the row or remove it, so it is looked up again by its id. If it is
    // gone, nothing follows.
    const int32_t id = rows.row(place.row - 1).id;
    const RFItemResult result = rfTableSetItemTyped(owner, place, value);
    const int row = result == RFItemResult::done ? rows.FindRowById(id, place.row - 1) : -1;
    if (row < 0)
        return result;
    // Joined items go first, because a calculation may use one of them, such as the price of a
    // newly chosen article.
    for (const Join* const join : followed)
        showPartner(instance, row, *join);
    // The smaller count keeps both lists in range if the calculations were read anew while the
    // item was set.
    for (size_t i = 0; i < std::min(results.size(), joins.calculations.size()); ++i)
        if (const RFNumeric now = joins.calculations[i].formula(rows, row); RFNumeric::compare(now, results[i]) != 0)
            showResult(instance, row, joins.calculations[i].item, now);
    return result;
}

void rfJoinedRowsChanged(RFInstance& instance, const RFRowsEvent& event) {
    // Single inserted rows and single items do not count: `show` reports its own changes with a
    // column number, and they must not cause another reading. A negative row or a column of 0
    // stands for a change that is not limited to one.
    const bool mayBringPartners = event.change == RFRowsChange::replaced ||
                                  (event.change == RFRowsChange::inserted && event.row < 0) ||
                                  (event.change == RFRowsChange::itemChanged && event.column == 0);
    if (Joins* const joins = instance.states.find<Joins>(); joins && mayBringPartners)
        joins->areRead = false;
}
