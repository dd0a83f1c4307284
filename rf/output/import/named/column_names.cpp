#include "rf/output/import/named/column_names.h"

#include "rf/data/database/told_columns.h"
#include "rf/engine/definition/generated_names.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/import/import.h"
#include "rf/output/saveas/stored_data.h"
#include "runtime/database/dialects/sql_writer.h"
#include "runtime/export/dbase_format.h"
#include "runtime/text/characters.h"
#include "runtime/text/folding.h"
#include "runtime/text/text.h"
#include "runtime/xml/characters.h"

#include <algorithm>
#include <set>

namespace {

// Names that become alike get numbers: in dBASE those with the same first letters, in a report those that differ only
// in signs. The numbers say which is which only where the file has all of them.
std::vector<std::u16string> certainNames(const std::vector<std::u16string>& numbered,
                                         const std::vector<std::u16string>& alike,
                                         std::span<const std::u16string> fields) {
    std::vector<std::u16string> certain = numbered;
    const auto isThere = [&](const std::u16string& name) {
        return std::ranges::any_of(fields, [&](const auto& field) { return shrIsSameText(field, name); });
    };
    for (size_t i = 0; i < numbered.size(); ++i)
        for (size_t other = 0; other < numbered.size(); ++other)
            if (other != i && alike[i] == alike[other] && !(isThere(numbered[i]) && isThere(numbered[other])))
                certain[i] = alike[i];
    return certain;
}

// What a report calls a column of the name, before it gets a number.
std::u16string plainNameOf(const RFColumnDef& column, const std::u16string& saved) {
    const std::u16string plain = rfGenTableName({.name = saved, .isWhole = true});
    const std::u16string_view name = column.name;
    const bool isNumbered =
        name.starts_with(plain + u"_") && std::ranges::all_of(name.substr(plain.size() + 1), ShrIsDigit);
    return isNumbered ? plain : column.name;
}

// PostgreSQL cuts the names that a select gives: such a one may begin a single heading.
std::u16string wholeName(const std::u16string& name, size_t longest, std::span<const std::u16string> fields) {
    constexpr size_t kMostBytes = 4; // of a letter, which is not cut in two
    const auto isBegun = [&](const std::u16string& field) { return field.starts_with(name); };
    const bool isCut = ShrToUtf8(name).size() + kMostBytes > longest && std::ranges::count_if(fields, isBegun) == 1;
    return isCut ? *std::ranges::find_if(fields, isBegun) : name;
}

std::u16string cutName(const std::u16string& name) {
    return dbase::fieldNames({name}).front();
}

// Of "select id, no as ID", the column id takes no field ID, unless the file has both, as those that we write.
void leaveToSelect(std::vector<RFColumnNames>& names, const std::vector<int>& filled, const RFColumnTable& table,
                   std::span<const std::u16string> fields) {
    const auto isNamed = [&](int number) { return rfIsNamedBySelect(table.columns[size_t(number)]); };
    const auto nameOf = [&](int number) { return rfPlainName(names[size_t(number)].front()); };
    std::set<std::u16string> given;
    for (const int number : filled)
        if (isNamed(number))
            given.insert(nameOf(number));
    for (const int number : filled)
        if (!given.empty() && !isNamed(number) && given.contains(nameOf(number)) &&
            std::ranges::count(fields, nameOf(number), rfPlainName) < 2)
            names[size_t(number)].clear();
}

} // namespace

std::vector<RFColumnNames> rfNamesOfColumns(RFRowframe& report, RFFileFormat format,
                                            std::span<const std::u16string> fields) {
    const RFColumnTable& table = *report.instance.columns;
    std::vector<int> filled;
    std::vector<std::u16string> saved, own, plain, cut;
    std::vector<std::u16string> stored; // a select may rename a column, and the file may have its name in the table
    for (int number = 1; number < table.count(); ++number) {
        const RFColumnDef& column = table.columns[size_t(number)];
        if (!rfIsImportable(column) || column.databaseAlias == kRFNewNumbers)
            continue;
        filled.push_back(number);
        saved.push_back(wholeName(rfSavedName(column, number), rfNamesInSelect(report).longest, fields));
        own.push_back(column.name);
        plain.push_back(plainNameOf(column, saved.back()));
        cut.push_back(cutName(saved.back()));
        stored.push_back(ShrLower(rfStoredName(column)));
    }
    own = certainNames(own, plain, fields);
    if (format == RFFileFormat::dbase)
        saved = certainNames(dbase::fieldNames(saved), cut, fields);

    const std::u16string& updated = report.rowOwner().table->updateTable;
    const std::vector<std::u16string> rows =
        updated.empty() ? std::vector<std::u16string>() : rfSingularsOf(ShrSqlSplitName(updated).back().text);
    std::vector<RFColumnNames> names(table.columns.size());
    for (size_t i = 0; i < filled.size(); ++i) {
        const RFColumnDef& column = table.columns[size_t(filled[i])];
        RFColumnNames& all = names[size_t(filled[i])];
        const bool isAlone = std::ranges::count(stored, stored[i]) == 1;
        const std::optional<RFSelectAnswer> answer = rfAnswerOf(column, filled[i], fields);
        all = {answer ? answer->field : saved[i], own[i], rfPrintedHeading(report, column.name, column.object),
               isAlone ? stored[i] : u""};
        const bool isDocument = format == RFFileFormat::xml || format == RFFileFormat::json;
        if (rfIsNamedBySelect(column)) {
            all[3].clear();
            if (!isDocument)
                all[1].clear();
        }
        for (std::u16string& name : all)
            if (!name.empty() && format == RFFileFormat::xml)
                name = ShrXmlName(name);
            else if (!name.empty() && format == RFFileFormat::dbase)
                name = cutName(name);
        if (format == RFFileFormat::xml)
            all.push_back(ShrXmlCodedName(saved[i]));
        for (const std::u16string& row : rows) // "order date" for the column "date" of the table "orders"
            if (isAlone && format == RFFileFormat::text && !rfIsNamedBySelect(column))
                all.push_back(row + u' ' + stored[i]);
    }
    leaveToSelect(names, filled, table, fields);
    return names;
}

bool rfIsNamedBySelect(const RFColumnDef& column) {
    return !column.databaseAlias.empty() && rfPlainName(column.databaseAlias) != rfPlainName(rfStoredName(column));
}

std::optional<RFSelectAnswer> rfAnswerOf(const RFColumnDef& column, int number,
                                         std::span<const std::u16string> fields) {
    const std::u16string name = rfSavedName(column, number);
    std::optional<RFSelectAnswer> answer = rfReadAnswer(name);
    const auto isWhole = [&](const std::u16string& field) { // "Price -" is called so alone by itself
        return !field.empty() && (field == name || (rfPlainName(field) == rfPlainName(name) &&
                                                    rfPlainName(field) != rfPlainName(answer->field)));
    };
    return answer && std::ranges::any_of(fields, isWhole) ? std::nullopt : answer;
}
