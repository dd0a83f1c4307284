// What people type, and where an update writes it.
#include "rf/engine/definition/doubts.h"
#include "rf/engine/definition/mistakes.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/expr/node.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/edit_rules.h"
#include "rf/engine/objects/columns/tab_order.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/row_identity.h"
#include "rf/engine/rows/store/selected_columns.h"
#include "runtime/database/dialects/sql_writer.h"
#include "runtime/database/select/select.h"
#include "runtime/text/folding.h"
#include "runtime/text/guess.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <functional>

namespace {

// "name" of "customers.name".
std::u16string ownName(std::u16string_view databaseName) {
    // Takes the last part, whatever stands before it: "dbo.customers.name" gives "name" too. A
    // text without parts gives an empty name.
    const std::vector<ShrSqlNamePart> parts = ShrSqlSplitName(databaseName);
    return parts.empty() ? std::u16string() : parts.back().text;
}

// Holds three things against each other for a column: what the select gives at its position, which
// database column its changes go to, and whether people can type into the fields that show it. It
// borrows all its data from the instance, which needs a table, and so must not outlive it.
class Saves {
public:
    explicit Saves(RFInstance& instance)
        : m_instance(instance), m_table(*instance.report->table), m_columns(instance.columns->columns),
          m_selected(RFSelectedColumns::of(*instance.columns)), m_tree(m_selected.tree), m_given(m_selected.given) {}

    void tell() {
        // The order matters, and the first doubt ends the checks of a column. The key is looked at
        // before isWritten, since a wrong key harms the update even if the key itself is not
        // updatable. Two columns with one target are looked for last, when the source of this one
        // has raised no doubt.
        for (int number = 1; number < int(m_columns.size()); ++number)
            if (!tellOtherKey(number) && isWritten(number) && !tellComputed(number) && !tellOtherSource(number))
                tellNamesake(number);
        // The second pass goes over the objects, for one column can be shown by several fields or
        // by none.
        m_instance.report->forEachObject([&](RFGob& object) {
            tellLostInput(object);
            tellOtherColumn(object);
        });
    }

private:
    // Goes down through the operands: "price * 2" reads a column, and a constant such as 'N' does
    // not. Queries and unknown nodes count as reading, because what they return cannot be told
    // here.
    bool readsColumns(int node) const {
        using Kind = ShrSqlNode::Kind;
        const ShrSqlNode& value = m_tree.nodes[size_t(node)];
        return value.kind == Kind::column || value.kind == Kind::query || value.kind == Kind::unknown ||
               std::ranges::any_of(value.operands, [&](int operand) { return readsColumns(operand); });
    }

    // Three things must come together: a table to update, a column that can be written, and its
    // own update=yes.
    bool isWritten(int number) const {
        const RFColumnDef& column = m_columns[size_t(number)];
        return !m_table.updateTable.empty() && rfIsWritable(column) && column.flags.has(RFColumnFlag::updatable);
    }

    // An argument can take the column by its number, or use it somewhere inside an expression.
    // Those of the insert and update methods are looked at.
    bool isSent(int number) const { // to a procedure or a web service
        const auto names = [&](const RFMethodArgument& argument) {
            return argument.column == number ||
                   (argument.expression && argument.expression->tree &&
                    std::ranges::count(rfExprCollectReferences(*argument.expression->tree).columns, number) > 0);
        };
        return std::ranges::any_of(m_table.insertMethod.arguments, names) ||
               std::ranges::any_of(m_table.updateMethod.arguments, names);
    }

    // "customers" of "c.name", where the select says "from customers c". Empty when it does not tell.
    std::u16string tableOf(int node) const {
        const std::vector<ShrSqlNamePart> parts = ShrSqlSplitName(m_tree.nodes[size_t(node)].name);
        const std::vector<ShrSqlTable>& tables = m_tree.selects[size_t(m_tree.top)].tables;
        // A name without a qualifier belongs to the single table of the select. With two tables or
        // more it is not clear which one is meant, and the answer stays empty.
        if (parts.size() < 2)
            return tables.size() == 1 ? ownName(tables[0].name) : std::u16string();
        // Where a table has an alias, the alias is compared and not the name. The part before the
        // last is the qualifier, so "dbo.c.name" is looked up as "c".
        for (const ShrSqlTable& table : tables)
            if (shrIsSameText(ownName(table.alias.empty() ? table.name : table.alias), parts[parts.size() - 2].text))
                return ownName(table.name);
        return {};
    }

    // Whether the select reads the updated table itself, and no view or query that may give its columns other names.
    bool readsUpdatedTable() const {
        // Callers use this as a condition for comparing names at all.
        const std::u16string updated = ownName(m_table.updateTable);
        bool isFound = false;
        for (const ShrSqlTable& table : m_tree.selects[size_t(m_tree.top)].tables) {
            // One table without a name, or one that is a query itself, makes the answer no, even
            // if the updated table stands beside it.
            if (table.name.empty() || table.query >= 0)
                return false;
            isFound |= shrIsSameText(ownName(table.name), updated);
        }
        return isFound;
    }

    // Whether the joins of the select make a column of it equal to one of the updated table, like "c.id = h.customer".
    bool isJoinedWith(int given, const std::u16string& target) const {
        // A column whose table is not known is accepted by its name alone, so that uncertainty
        // leads to silence and not to a false doubt.
        const auto is = [&](int node, std::u16string_view name, const std::u16string& table) {
            return m_tree.nodes[size_t(node)].kind == ShrSqlNode::Kind::column &&
                   shrIsSameText(ownName(m_tree.nodes[size_t(node)].name), name) &&
                   (tableOf(node).empty() || shrIsSameText(tableOf(node), table));
        };
        const std::u16string source = ownName(m_tree.nodes[size_t(given)].name), updated = ownName(m_table.updateTable);
        const auto joins = [&](int condition) {
            return condition >= 0 && std::ranges::any_of(ShrSqlEquals(m_tree, condition), [&](const auto& pair) {
                       // An equation can be written either way round, so both orders are tried.
                       // For updated orders h with the key customer filled from c.id, "c.id =
                       // h.customer" has the source on the left and the target on the right, and
                       // the second line matches.
                       const auto [a, b] = pair;
                       return (is(a, target, updated) && is(b, source, tableOf(given))) ||
                              (is(b, target, updated) && is(a, source, tableOf(given)));
                   });
        };
        const ShrSqlSelect& select = m_tree.selects[size_t(m_tree.top)];
        // Joins may stand in the where clause as well. A natural join, or one that shares columns,
        // is taken as a match without a look at the names. A condition below 0 means that the join
        // has none.
        return joins(select.where) || std::ranges::any_of(select.joins, [&](const ShrSqlJoin& join) {
                   return join.isNatural || !join.sharing.empty() || joins(join.condition);
               });
    }

    // A key that comes from elsewhere finds the rows of strangers.
    bool tellOtherKey(int number) {
        // Returns whether it has told something, which ends the checks of this column in tell().
        const RFColumnDef& column = m_columns[size_t(number)];
        const int given = m_given[size_t(number)];
        // Below 0 the select does not say what it gives here, so this must be tested before the
        // node is read. Values other than a plain column are left to tellComputed.
        if (m_table.updateTable.empty() || !column.flags.has(RFColumnFlag::key) || given < 0 ||
            m_tree.nodes[size_t(given)].kind != ShrSqlNode::Kind::column || !readsUpdatedTable())
            return false;
        const std::u16string table = tableOf(given), updated = ownName(m_table.updateTable),
                             target = ownName(column.databaseName);
        const std::u16string_view source = m_tree.nodes[size_t(given)].name;
        // All is well when the key comes from the updated table under its own name, or when a join
        // makes the value equal to that key. Then the rows found are the same.
        if (((table.empty() || shrIsSameText(table, updated)) && shrIsSameText(ownName(source), target)) ||
            isJoinedWith(given, target))
            return false;
        rfTellDoubt(m_instance, u"The key " + ShrNamed(column.name) + u" gets " + ShrNamed(source) +
                                    u" of the select, so changes may go to other rows of " + ShrNamed(updated) +
                                    u". Select its own " + ShrNamed(target) + u" there.");
        return true;
    }

    // Whoever changes it replaces what the table has, and nobody has seen that.
    bool tellComputed(int number) {
        const RFColumnDef& column = m_columns[size_t(number)];
        // A computed value that reads no column, such as a constant, hides nothing that somebody
        // else could have changed.
        if (!m_selected.isComputed(number) || !readsColumns(m_given[size_t(number)]) || m_table.updateWhere == 0)
            return false;
        rfTellDoubt(m_instance, ShrNamed(column.name) +
                                    u" is computed by the select, so nobody hears when somebody else has changed " +
                                    ShrNamed(ownName(column.databaseName)) + u". Select the column itself.");
        return true;
    }

    // An update that would write the value of one column of the database into another, or into another table.
    bool tellOtherSource(int number) {
        // Compares the table first and the name of the column second, since equal names in
        // different tables are still different columns.
        const RFColumnDef& column = m_columns[size_t(number)];
        const int given = m_given[size_t(number)];
        if (given < 0 || m_tree.nodes[size_t(given)].kind != ShrSqlNode::Kind::column || !readsUpdatedTable())
            return false;
        const std::u16string table = tableOf(given), updated = ownName(m_table.updateTable);
        // An empty name means that the table is not clear, and this is not taken for a different
        // one.
        if (!table.empty() && !shrIsSameText(table, updated)) {
            rfTellDoubt(m_instance, ShrNamed(column.name) + u" is a column of " + ShrNamed(table) +
                                        u", and its changes go to " + ShrNamed(updated) +
                                        u", which the report updates. Write update=no.");
            return true;
        }
        // If the select gives phone at a position whose column has the dbname "customers.fax", the
        // field shows phone and its changes go to fax.
        const std::u16string source = ownName(m_tree.nodes[size_t(given)].name), target = ownName(column.databaseName);
        if (shrIsSameText(source, target))
            return false;
        rfTellDoubt(m_instance, ShrNamed(column.name) + u" shows " + ShrNamed(source) +
                                    u" of the select, and its changes are saved in " + ShrNamed(target) +
                                    u": columns are bound by position, and saved by dbname.");
        return true;
    }

    // A line that was copied, and has the number of the other column still.
    void tellOtherColumn(const RFGob& object) {
        if (object.kind != RFObjectKind::column || object.name.empty())
            return;
        // numberOf gives 0 when no column of the table has the name of the object. Such a name is
        // the free choice of the author.
        const int shown = static_cast<const RFColumnGob&>(object).column,
                  named = m_instance.columns->numberOf(object.name);
        // The name of the shown column is compared too: with two table columns of one name the
        // lookup can give the other one, although the field is called rightly.
        if (named != 0 && named != shown && !shrIsSameText(m_columns[size_t(shown)].name, object.name))
            rfTellDoubt(m_instance, object.name + u": This field shows column " + ShrIntegerText(shown) + u", " +
                                        ShrNamed(m_columns[size_t(shown)].name) + u", and is called like column " +
                                        ShrIntegerText(named) + u". Write id=" + ShrIntegerText(named) +
                                        u", or give it another name.");
    }

    // Compares the last parts of the database names, so "customers.name" and "name" are one
    // target.
    void tellNamesake(int number) {
        const std::u16string target = ownName(m_columns[size_t(number)].databaseName);
        for (int other = 1; other < int(m_columns.size()); ++other) {
            const RFColumnDef& column = m_columns[size_t(other)];
            // Looking at lower numbers alone tells a pair once, at its later column.
            const bool isSame =
                other < number && isWritten(other) && shrIsSameText(ownName(column.databaseName), target);
            if (isSame)
                return rfTellDoubt(m_instance, ShrNamed(column.name) + u" and " +
                                                   ShrNamed(m_columns[size_t(number)].name) + u" are both saved in " +
                                                   ShrNamed(target) + u": one of them needs another dbname.");
        }
    }

    // Goes through the reasons why typing is impossible or harmless, and speaks when none of them
    // holds.
    void tellLostInput(const RFGob& object) {
        if (!rfIsColumnStop(m_instance, object))
            return;
        const auto& field = static_cast<const RFColumnGob&>(object);
        // Answers for constants alone. An expression may change from row to row, and an absent
        // property settles nothing, so both give false for either wanted value. A constant needs
        // no row, hence the 0.
        const auto isAlways = [&](const RFProperty& property, bool wanted) {
            return property && property->isConstant() &&
                   (rfInstanceEvalInteger(m_instance, 0, property) != 0) == wanted;
        };
        // One of these is enough to keep people from typing.
        const bool isClosed = rfIsDisplayOnly(field) || isAlways(field.protect, true) || isAlways(field.visible, false);
        const int given = m_given[size_t(field.column)];
        const bool isScratch = given >= 0 && !readsColumns(given); // such as "'N' as chosen", for the host
        if (isClosed || isScratch || m_columns[size_t(field.column)].isBlob() || isWritten(field.column) ||
            isSent(field.column))
            return;
        // Without any target for changes, a field alone is no contradiction, but a column with
        // update=yes is. The text names no object, so rfTellDoubt logs it once, however many
        // fields lead here.
        if (!updates()) {
            if (m_columns[size_t(field.column)].flags.has(RFColumnFlag::updatable))
                rfTellDoubt(m_instance, u"The table has columns with update=yes, and does not say which table of the "
                                        u"database they go to: write update=\"...\" behind the select.");
            return;
        }
        // Here the report does save something, and this column is neither written to the table nor
        // sent to a method.
        rfTellDoubt(m_instance, rfNameForAuthors(m_instance, object) +
                                    u": people can type here, and nothing saves it. Write update=yes in its column of "
                                    u"the table, or protect=\"1\" here.");
    }

    // Either way of saving counts: a table that is updated, or a method of its own for insert or
    // update.
    bool updates() const {
        return !m_table.updateTable.empty() || m_table.insertMethod.isDefined || m_table.updateMethod.isDefined;
    }

    RFInstance& m_instance;
    const RFTable& m_table;
    const std::vector<RFColumnDef>& m_columns;
    // Must stand before m_tree and m_given. Members are initialised in the order of their
    // declaration, and those two are taken from this one.
    const RFSelectedColumns& m_selected;
    const ShrSqlTree& m_tree;
    // Indexed by column number. An entry is the index of a node in m_tree, or below 0 where the
    // select does not tell.
    const std::vector<int>& m_given;
};

} // namespace

// A report without a table has nothing to compare, and the constructor of Saves would read through
// a null pointer.
void rfTellDoubtfulSaves(RFInstance& instance) {
    if (instance.report->table)
        Saves(instance).tell();
}
