#include "rf/output/import/earlier_import.h"

#include "rf/data/database/connection.h"
#include "rf/data/database/update/stored_columns.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/row_identity.h"
#include "runtime/database/select/sql_text.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

constexpr int kMostAsked = 20; // of a long file, one row here and there

// Whoever sends a file again has sent it lately. Among all rows of a table of millions, each would take a second. They
// are counted, for numbers may have gaps of any size.
std::u16string amongTheLatest(const RFColumnTable& table, const RFStoredColumns& stored, CVTransaction& transaction) {
    constexpr int kLatest = 200'000;
    const auto isCounted = [](const RFColumnDef& column) {
        return rfIsKey(column) && column.flags.has(RFColumnFlag::identity);
    };
    const auto key = std::ranges::find_if(table.columns, isCounted);
    const std::u16string_view limit = stored.writer.dialect().firstRows;
    if (key == table.columns.end() || limit.empty())
        return {};
    const std::u16string& name = stored.name(int(key - table.columns.begin()));
    const std::u16string latest =
        ShrSqlWithLimit(u"SELECT " + name + u" FROM " + stored.table + u" ORDER BY " + name + u" DESC", limit, kLatest);
    const auto statement = ShrDbPrepare(transaction, u"SELECT MIN(" + name + u") FROM (" + latest + u") latest");
    constexpr ShrDbWanted kWanted[] = {{RFValueType::number}};
    if (!statement)
        return {};
    statement->fetchAs(kWanted);
    if (!statement->execute({}) || !statement->fetch() || statement->row()[0].isNull())
        return {};
    return u" AND " + name + u" >= " + ShrIntegerText(int64_t(statement->row()[0].number));
}

// Finds the row by all of its values but a key, which the database will give.
bool isStored(const RFColumnTable& table, int row, RFStoredColumns& stored, CVTransaction& transaction,
              std::u16string_view more) {
    const auto valueOf = [&](int column) { return table.primary.item(row, column, false); };
    std::vector<int> filled;
    bool hasDay = false;
    for (int number = 1; number < table.count(); ++number) {
        const RFColumnDef& column = table.columns[size_t(number)];
        if (!column.isFetched() || valueOf(number).isNull())
            continue;
        if (rfIsKey(column)) // the database refuses a second one
            return false;
        hasDay |= column.type == RFValueType::date || column.type == RFValueType::datetime;
        filled.push_back(number);
    }
    std::u16string select = u"SELECT 1 FROM " + stored.table;
    if (!hasDay || !stored.appendKey(select, filled, valueOf, RFStoredColumns::Match::exact, nullptr))
        return false;
    const auto statement = ShrDbPrepare(transaction, select.append(more));
    return statement && statement->execute({}) && statement->fetch();
}

} // namespace

bool rfHaveComeBefore(RFRowframe& report, int count) {
    const RFColumnTable& table = *report.instance.columns;
    const int first = table.primary.rowCount() - count;
    // "Item +" in a select says that all lines are right as they stand.
    const bool isAnswered = std::ranges::any_of(
        table.columns, [](const RFColumnDef& column) { return column.databaseAlias.ends_with(u" +"); });
    if (count < 2 || first < 0 || isAnswered || report.table->updateTable.empty())
        return false;
    const RFDbContext context = RFDbContext::open(report);
    if (!context)
        return false;
    RFStoredColumns stored(report, *context);
    const std::u16string latest = amongTheLatest(table, stored, *context);
    const int asked = std::min(count, kMostAsked);
    for (int i = 0; i < asked; ++i)
        if (!isStored(table, first + int(int64_t(count - 1) * i / (asked - 1)), stored, *context, latest))
            return false;
    return true;
}
