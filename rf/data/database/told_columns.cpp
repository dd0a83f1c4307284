#include "rf/data/database/told_columns.h"

#include "rf/data/database/connection.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/database/describe/table_columns.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

struct OtherClocks {
    const CVTransaction* transaction = nullptr; // that was asked
    RFToldColumns columns{
        [](CVTransaction& transaction, auto table) { return ShrDbFindOtherClocks(transaction, table).columns; }};
};

} // namespace

bool RFToldColumns::has(RFRowframe& report, int column) {
    RFRowframe& owner = report.rowOwner();
    const RFTable& table = *owner.table;
    const bool isConnected = table.connection.transaction || table.connection.login.isComplete();
    if (!m_names && isConnected && !table.updateTable.empty())
        if (const RFDbContext context = RFDbContext::open(owner))
            m_names = m_ask(*context, table.updateTable);
    if (!m_names)
        m_names.emplace();
    const std::vector<ShrSqlNamePart> name =
        ShrSqlSplitName(owner.instance.columns->columns[size_t(column)].databaseName);
    return !name.empty() && std::ranges::any_of(*m_names, [&](const std::u16string& told) {
        return ShrEqualsIgnoringCase(name.back().text, told);
    });
}

ShrSqlWriter rfWriterFor(RFRowframe& report) {
    static const ShrSqlDialect ofNobody;
    const RFTable& table = *report.rowOwner().table;
    const bool isConnected = table.connection.transaction || table.connection.login.isComplete();
    const RFDbContext context = isConnected ? RFDbContext::open(report.rowOwner()) : RFDbContext();
    return context && context->connection ? context->connection->writer() : ShrSqlWriter(ofNobody);
}

bool rfHasOtherClocks(RFRowframe& report, int column) {
    OtherClocks& clocks = report.rowOwner().instance.states.of<OtherClocks>();
    const CVTransaction* const transaction = report.rowOwner().table->connection.transaction;
    if (clocks.transaction != transaction)
        clocks = {.transaction = transaction};
    return clocks.columns.has(report, column);
}
