/*
 * Finds out from the database, or from its SQL writer, what a report's definition does not tell
 * about its columns. The questions go to the table and connection of the row owner. Answers about
 * names and clocks stay in the instance's states until another transaction takes over, while
 * rfTextsInSelect describes the select anew with each call.
 */
#include "rf/data/database/told_columns.h"

#include "rf/data/database/connection.h"
#include "rf/data/database/retrieve/result_columns.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/database/describe/table_columns.h"
#include "runtime/database/dialects/sql_writer.h"
#include "runtime/database/select/select.h"
#include "runtime/database/select/sql_text.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

// Holds for one transaction object: rfHasOtherClocks replaces the whole struct when the pointer
// differs, which also empties the list in `columns` and makes it ask again.
struct OtherClocks {
    const CVTransaction* transaction = nullptr; // that was asked
    RFToldColumns columns{
        [](CVTransaction& transaction, auto table) { return ShrDbFindOtherClocks(transaction, table).columns; }};
};

// The first three fields are the key under which `names` may be reused.
struct Names {
    const CVTransaction* transaction = nullptr; // that was asked, or the login
    ShrDbLogin login = {};
    std::u16string select = {};
    RFNamesInSelect names = {};
};

} // namespace

bool RFToldColumns::has(RFRowframe& report, int column) {
    RFRowframe& owner = report.rowOwner();
    const RFTable& table = *owner.table;
    if (!m_names && table.connection.hasDatabase() && !table.updateTable.empty())
        if (const RFDbContext context = RFDbContext::open(owner))
            m_names = m_ask(*context, table.updateTable);
    // When no connection can be opened, an empty list is kept, so that the answer is false for
    // later columns too and nobody tries to connect again for each of them.
    if (!m_names)
        m_names.emplace();
    // The last part of the name counts, whatever its case: "orders.Amount" is found by the answer
    // "amount".
    const std::vector<ShrSqlNamePart> name =
        ShrSqlSplitName(owner.instance.columns->columns[size_t(column)].databaseName);
    return !name.empty() && std::ranges::any_of(*m_names, [&](const std::u16string& told) {
        return ShrEqualsIgnoringCase(name.back().text, told);
    });
}

const RFNamesInSelect& rfNamesInSelect(RFRowframe& report) {
    RFRowframe& owner = report.rowOwner();
    const RFTable& table = *owner.table;
    Names& last = report.instance.states.of<Names>();
    const auto write = [&](const ShrSqlWriter& writer) {
        // Leaves `names` empty, so that the loop adds one entry for each entry of the definition
        // and the same index fits both lists.
        last = {table.connection.transaction, table.connection.login, table.source};
        for (const RFColumnDef& column : report.instance.columns->columns)
            last.names.columns.push_back(
                writer.lastName(column.databaseName.empty() ? column.name : column.databaseName));
        last.names.table = writer.name(table.updateTable);
        last.names.longest = writer.dialect().longestName;
    };
    // The sizes differ before the first call has written anything, and when columns were added or
    // removed since.
    if (last.names.columns.size() == report.instance.columns->columns.size() &&
        last.transaction == table.connection.transaction && last.login == table.connection.login &&
        last.select == table.source)
        return last.names;
    const RFDbContext context = table.connection.hasDatabase() ? RFDbContext::open(owner) : RFDbContext();
    write(context && context->connection ? context->connection->writer() : ShrSqlWriter(ShrSqlDialectOf(u"")));
    return last.names;
}

std::vector<RFTextInSelect> rfTextsInSelect(RFRowframe& report) {
    RFRowframe& owner = report.rowOwner();
    const RFTable& table = *owner.table;
    if (table.kind != RFTableKind::select || !table.arguments.empty() || !table.connection.hasDatabase())
        return {};
    const RFDbContext context = RFDbContext::open(owner);
    const auto statement = context ? ShrDbPrepare(*context, table.source) : nullptr;
    const std::vector<ShrDbColumn> result = statement ? statement->describe() : std::vector<ShrDbColumn>();
    const ShrSqlTree tree = ShrSqlRead(table.source);
    const std::vector<ShrSqlColumn>& written = tree.selects[size_t(tree.top)].columns;
    // The lists are paired by position, so their lengths must agree: "select *" is one written
    // item but may describe five columns, and then no text is reported.
    const auto match = result.size() == written.size() // without "*"
                           ? rfMatchColumns(*owner.instance.columns, result, *context->connection)
                           : std::nullopt;
    std::vector<RFTextInSelect> texts;
    for (size_t i = 0; match && i < result.size(); ++i) {
        const ShrSqlNode& value = tree.nodes[size_t(written[i].value)];
        const bool isColumn = value.kind == ShrSqlNode::Kind::column;
        // An item that is written as a column but comes back without a table was not resolved to
        // one. It gets its name in this database's own quotes, so that a caller can write it
        // unmistakably.
        if (result[i].table.empty() && (isColumn || value.kind == ShrSqlNode::Kind::text))
            texts.push_back({match->targets[i], std::u16string(value.name),
                             isColumn ? context->connection->writer().name(ShrSqlWithoutQuotes(value.name)) : u""});
    }
    return texts;
}

bool rfHasOtherClocks(RFRowframe& report, int column) {
    OtherClocks& clocks = report.rowOwner().instance.states.of<OtherClocks>();
    const CVTransaction* const transaction = report.rowOwner().table->connection.transaction;
    if (clocks.transaction != transaction)
        clocks = {.transaction = transaction};
    return clocks.columns.has(report, column);
}
