#include "rf/output/import/named/column_names.h"

#include "rf/engine/definition/table/table.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/import/import.h"
#include "rf/output/saveas/stored_data.h"
#include "runtime/database/dialects/sql_writer.h"
#include "runtime/export/dbase_format.h"
#include "runtime/xml/characters.h"

#include <algorithm>

// dBASE keeps ten letters of a name, and numbers names that become alike. The numbers say which is which only where the
// file has all of them.
static void cutNames(std::vector<RFColumnNames>& columns, std::span<const std::u16string> fields) {
    std::vector<std::u16string> saved;
    for (const RFColumnNames& names : columns)
        if (!names.empty())
            saved.push_back(names.front());
    const std::vector<std::u16string> numbered = dbase::fieldNames(saved);
    const auto isThere = [&](const std::u16string& name) { return std::ranges::count(fields, name) > 0; };
    const bool areAllThere = std::ranges::all_of(numbered, isThere);
    size_t number = 0;
    for (RFColumnNames& names : columns)
        if (!names.empty()) {
            names.front() = areAllThere ? numbered[number] : dbase::fieldNames({saved[number]}).front();
            ++number;
        }
}

std::vector<RFColumnNames> rfNamesOfColumns(RFRowframe& report, RFFileFormat format,
                                            std::span<const std::u16string> fields) {
    const RFColumnTable& table = *report.instance.columns;
    const std::vector<std::u16string> rows =
        rfSingularsOf(ShrSqlSplitName(report.rowOwner().table->updateTable).back().text);
    std::vector<RFColumnNames> columns(table.columns.size());
    for (int number = 1; number < table.count(); ++number) {
        const RFColumnDef& column = table.columns[size_t(number)];
        if (!rfIsImportable(column))
            continue;
        const std::u16string saved = rfSavedName(column, number), stored = rfStoredName(column);
        const std::optional<RFSelectAnswer> answer = rfAnswerOf(column, number, fields);
        RFColumnNames& names = columns[size_t(number)];
        // A select may rename a column, and the file may have its name in the table.
        names = {answer ? answer->field : saved, column.name, rfPrintedHeading(report, column.name, column.object),
                 stored, ShrXmlCodedName(saved)};
        for (const std::u16string& row : rows) // "order date" for the column "date" of the table "orders"
            names.push_back(row + u' ' + stored);
    }
    if (format == RFFileFormat::dbase)
        cutNames(columns, fields);
    return columns;
}

std::optional<RFSelectAnswer> rfAnswerOf(const RFColumnDef& column, int number,
                                         std::span<const std::u16string> fields) {
    const std::u16string name = rfSavedName(column, number);
    return std::ranges::count(fields, name) > 0 ? std::nullopt : rfReadAnswer(name);
}
