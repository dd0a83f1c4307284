/*
 * Turns the texts of the criteria cells into a WHERE and an ORDER BY clause and merges them into
 * the report's select. rfCurrentSelect chooses a writer for the database's dialect, and
 * rfSelectWithCriteria brings the select into SQL and hands both to a Builder. The Builder walks
 * the rows and columns, takes parsed criteria from the query mode and collects the conditions in
 * one string. A value that the writer cannot write ends the whole attempt with no result, so a
 * condition is not silently lost.
 */
#include "rf/engine/query/criteria_sql.h"

#include "rf/engine/definition/table/table.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/query/merge_clauses.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/above/layout.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/database/select/painted_select.h"
#include "runtime/database/select/sql_text.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <numeric>

namespace {

// Serves one select. BuildWhere appends to m_sql and so may run once per object. The instance, the
// select's text and the writer are only referred to and must outlive the object.
class Builder {
public:
    // The instance must have a query mode, since the result of find is used directly.
    Builder(const RFInstance& instance, std::u16string_view select, const ShrSqlWriter& writer)
        : m_instance(instance), m_table(*instance.columns), m_query(*RFQueryMode::find(instance)), m_select(select),
          m_writer(writer) {}

    // One pair of parentheses around all, one around each row, one around each criterion.
    std::optional<std::u16string> BuildWhere() {
        // Rows with A=1, B=2 and then A=3 give "(((A = 1) and (B = 2)) or ((A = 3)))", apart from
        // blanks. The opening pair comes with the first criterion and the closing one at the end.
        for (int row = m_query.firstCriteriaRow(); row < m_query.rowCount(); ++row) {
            bool isFirstInRow = true;
            for (int column = 1; column < m_table.count(); ++column) {
                const std::optional<RFCriterion> criterion = m_query.criterion(row, column);
                // Criteria on hidden columns, and on columns that the select does not bring, are
                // passed over before they can open a row.
                if (!criterion || !m_query.isShown(column) || expression(column).empty())
                    continue;
                // The first criterion of a row joins the whole row to the ones before it, later
                // ones join inside the row. The connector of the very first criterion is dropped,
                // as nothing stands before it.
                const std::u16string usual = isFirstInRow ? u"or" : u"and";
                const std::u16string& connector = criterion->connector.empty() ? usual : criterion->connector;
                m_sql += m_sql.empty() ? u"((" : isFirstInRow ? u") " + connector + u" (" : u" " + connector + u" ";
                isFirstInRow = false;
                if (!(findsParts(*criterion, row, column) ? appendPart(*criterion, column)
                                                          : append(*criterion, column)))
                    return {};
            }
        }
        return m_sql.empty() ? m_sql : m_sql + u"))";
    }

    std::u16string BuildOrderBy() const {
        std::u16string order;
        // Columns at positions 2 and 3, sorted up and down, give " 2 asc , 3 desc ". The order of
        // the columns on the screen decides which one sorts first.
        for (const int column : m_query.hasSortRow() ? columnsFromLeft() : std::vector<int>()) {
            const std::u16string_view choice = m_query.text(0, column).value_or(u"");
            if (choice.empty() || choice == rfLoadMessage(RFMessage::notSorted) || !m_query.isShown(column) ||
                position(column) == 0)
                continue;
            order += order.empty() ? u"" : u",";
            order += m_query.sortsByName ? expression(column) : u" " + ShrIntegerText(position(column));
            // A choice that is neither empty, "not sorted" nor "ascending" sorts downwards.
            order += choice == rfLoadMessage(RFMessage::ascending) ? u" asc " : u" desc ";
        }
        return order;
    }

private:
    // Of a text that is typed into a plain field, without an "=" before it.
    bool findsParts(const RFCriterion& criterion, int row, int column) const {
        const RFColumnDef& definition = m_table.columns[size_t(column)];
        if (!m_query.findsParts || criterion.operation != u"=" || criterion.meansNull || criterion.isList ||
            criterion.reference() || !rfIsText(definition.type) || !definition.object ||
            !definition.object->edit.control().isPlainText || definition.object->edit.has(RFEditOption::codeTable))
            return false;
        // The parser reports "=" for "Ann" and for "= Ann" alike, so the typed text is looked at
        // again. Its connector is cut off first: "or =Ann" leaves "=Ann" and asks for the exact
        // value, "or Ann" for a part.
        const std::u16string_view typed = ShrTrim(*m_query.text(row, column));
        return !ShrTrim(typed.substr(criterion.connector.size())).starts_with(u'=');
    }

    // Looks for the value anywhere in the column, without regard to capitals. Characters that LIKE
    // would interpret get a "!" before them: "50%" becomes "%50!%%".
    bool appendPart(const RFCriterion& criterion, int column) {
        std::u16string pattern = u"%";
        for (const char16_t c : criterion.values[0])
            pattern.append(std::u16string_view(u"%_[!").find(c) != std::u16string_view::npos ? u"!" : u"").append(1, c);
        pattern += u'%';
        const bool isAnyType = m_writer.dialect().refusesStrangeTexts; // such as an enumeration
        m_sql += u"(upper(" + (isAnyType ? u"cast(" + expression(column) + u" as text)" : expression(column)) +
                 u") like upper(";
        const bool isWritten = m_writer.appendLiteral(m_sql, {RFValueView::ofText(pattern)});
        // The pattern has two characters more than the value when nothing was escaped. Only a
        // longer one needs the escape clause: "50%" has 3 characters, its pattern 6.
        m_sql += pattern.size() > criterion.values[0].size() + 2 ? u") escape '!')" : u"))";
        return isWritten;
    }

    bool append(const RFCriterion& criterion, int column) {
        const RFValueType type = m_table.columns[size_t(column)].type;
        m_sql += u'(' + expression(column);
        // The helper closes the parenthesis that was opened above.
        if (criterion.meansNull)
            return appendNullTest(criterion.operation), true;
        // Without a parent a ":name" stays in the values and is written like other values below.
        const auto name = m_query.parentItem ? criterion.reference() : std::nullopt;
        if (name)
            return appendParentItem(criterion.operation, m_query.parentItem(*name), column);
        m_sql += u' ' + criterion.operation + (rfIsNumeric(type) ? u"  " : u" ") + (criterion.isList ? u"(" : u"");
        for (const std::u16string& value : criterion.values) {
            m_sql += &value == &criterion.values[0] ? u"" : u",";
            if (!appendValue(value, column))
                return false;
        }
        m_sql += criterion.isList ? u"))" : u")";
        return true;
    }

    bool appendValue(std::u16string_view text, int column) {
        const RFColumnDef& definition = m_table.columns[size_t(column)];
        // PostgreSQL reads '1' as whatever the column is, also as true.
        const bool mayBeFlag = m_writer.dialect().flags == ShrSqlDialect::Flags::texts &&
                               definition.type == RFValueType::longInteger && (text == u"0" || text == u"1");
        // Numbers go in without quotes. What arrives here for a numeric column was read as a
        // number by the parser or from the parent's item, or is a ":name" or " ? ". A 0 or 1 that
        // may be a flag takes the way of the texts instead.
        if (rfIsNumeric(definition.type) && !mayBeFlag)
            return m_sql += text, true;
        // A moment is handed to the writer as a value, so its form is that of the database and not
        // that of the field. A word such as "today" is passed on as text.
        const std::optional<RFValue> moment = m_query.momentOf(text, column);
        return m_writer.appendLiteral(m_sql,
                                      {moment && !moment->isNull() ? moment->view() : RFValueView::ofText(text)});
    }

    // Comparing with NULL holds for no row in SQL, so a null value turns the comparison into a
    // test. Operations other than "<>" and "not like" become "is NULL".
    void appendNullTest(std::u16string_view operation) {
        m_sql += operation == u"<>" || operation == u"not like" ? u" is not  NULL )" : u" is  NULL )";
    }

    // Puts the value of the parent's item in place of its name. A name without an item becomes " ?
    // ", and so does an item that is no number when the column is numeric.
    bool appendParentItem(const std::u16string& operation, const std::optional<RFValue>& item, int column) {
        const RFValueType type = m_table.columns[size_t(column)].type;
        if (item && item->isNull())
            return appendNullTest(operation), true;
        std::u16string text = item ? item->view().asText() : u" ? ";
        if (const auto number = rfIsNumeric(type) ? RFValue::parse(text, RFValueType::decimal) : std::nullopt)
            text = number->view().asText();
        else if (rfIsNumeric(type))
            text = u" ? ";
        m_sql += u' ' + operation + (rfIsNumeric(type) ? u"  " : u" ");
        const bool isWritten = appendValue(text, column);
        m_sql += u')';
        return isWritten;
    }

    // The column's position in the select's list, from 1; 0 for a column that the select does not bring.
    int position(int column) const {
        const auto& columns = m_table.columns;
        // Counts the fetched columns up to and including this one, leaving out column 0. If column
        // 2 of three is not fetched, column 3 has position 2.
        return columns[size_t(column)].isFetched()
                   ? int(std::count_if(&columns[1], &columns[size_t(column)] + 1, std::mem_fn(&RFColumnDef::isFetched)))
                   : 0;
    }

    // The select's own expression is preferred, as the listed item may be a calculation rather
    // than a column. An empty result marks a column that the select does not bring, and BuildWhere
    // skips it.
    std::u16string expression(int column) const {
        const RFColumnDef& definition = m_table.columns[size_t(column)];
        if (position(column) == 0)
            return {};
        const auto listed = ShrSqlSelectColumnExpr(m_select, position(column));
        return listed ? *listed
                      : m_writer.name(definition.databaseName.empty() ? definition.name : definition.databaseName);
    }

    std::vector<int> columnsFromLeft() const {
        std::vector<int> columns;
        // In a grid the order is that of the columns shown, and other objects are left out;
        // elsewhere it is the order of the column numbers. The count includes column 0, hence one
        // less.
        if (const auto grid = m_instance.layout->shownGridColumns()) {
            for (const RFDataGob* object : *grid)
                if (object->kind == RFObjectKind::column)
                    columns.push_back(static_cast<const RFColumnGob*>(object)->column);
            return columns;
        }
        columns.resize(size_t(m_table.count() - 1));
        std::iota(columns.begin(), columns.end(), 1);
        return columns;
    }

    const RFInstance& m_instance;
    const RFColumnTable& m_table;
    const RFQueryMode& m_query;
    const std::u16string_view m_select;
    const ShrSqlWriter& m_writer;
    std::u16string m_sql;
};

} // namespace

bool rfHasCriteriaRows(const RFInstance& instance) {
    // Only a select can take conditions; other sources are left alone even if criteria rows exist.
    return instance.columns->hasCriteriaRows() && instance.report->table->kind == RFTableKind::select;
}

// Criteria go into the SQL of a painted select, not among its items: no value can be mistaken for one of those.
std::optional<std::u16string> rfSelectWithCriteria(const RFInstance& instance, const ShrSqlWriter& writer) {
    const std::u16string& source = instance.report->table->source;
    const std::optional<std::u16string> select = ShrIsPaintedSelect(source) ? ShrSelectToSql(source, writer) : source;
    if (!select || !rfHasCriteriaRows(instance))
        return select;
    Builder builder(instance, *select, writer);
    const std::optional<std::u16string> conditions = builder.BuildWhere();
    // No conditions at all means that a value could not be written. The select is then withheld,
    // for without that condition it would fetch other rows than were asked for.
    return conditions ? std::optional(rfMergeOrderBy(rfMergeWhereClause(*select, *conditions), builder.BuildOrderBy()))
                      : std::nullopt;
}

std::optional<std::u16string> rfCurrentSelect(const RFInstance& instance) {
    const RFTable& table = *instance.report->table;
    if (table.kind != RFTableKind::select)
        return std::nullopt;
    const CVTransaction* const transaction = table.connection.transaction;
    if (!table.connection.hasDatabase())
        return table.source;
    // The connection's own writer knows the dialect; without a connection it is derived from the
    // name in the login.
    if (transaction && transaction->connection)
        return rfSelectWithCriteria(instance, transaction->connection->writer());
    // Only the last word of the name counts: "TRACE ODBC" gives "ODBC". Without a blank rfind
    // returns npos, and npos + 1 is 0, so the whole name is taken.
    const std::u16string dbms = (transaction ? transaction->login : table.connection.login).dbms.value_or(u"");
    return rfSelectWithCriteria(instance, ShrSqlWriter(ShrSqlDialectOf(dbms.substr(dbms.rfind(u' ') + 1))));
}
