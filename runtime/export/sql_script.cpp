// A script in standard SQL that makes a table, named after the file, and fills it.
#include "runtime/database/sql_writer.h"
#include "runtime/export/text_output.h"
#include "runtime/export/writers.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

constexpr size_t kLongestName = 63;
constexpr int kWholeDigits = 33; // of the longest decimal

// Texts may be longer than their column says, and numbers have more decimals.
std::vector<ShrExportColumn> measuredColumns(const ShrExportJob& job) {
    std::vector<ShrExportColumn> columns = job.source.columns;
    job.forEachRow([&](ShrExportJob::Line values) {
        for (size_t i = 0; i < values.size(); ++i) {
            if (rfIsText(values[i].type) && !values[i].isNull() && int(values[i].text.size()) > columns[i].length)
                columns[i].length = 0;
            if (values[i].type == RFValueType::decimal && !values[i].isNull())
                columns[i].scale = std::max(columns[i].scale, values[i].decimal.scale());
        }
    });
    return columns;
}

// Only MariaDB reads the comments as its own words, and the one between them as the text of its COMMENT: its TIMESTAMP
// knows no day before 1970 or behind 2038.
constexpr std::u16string_view kMoment = u"/*! DATETIME(6) COMMENT '*/ TIMESTAMP /*!' */";

std::u16string typeOf(const ShrExportColumn& column) {
    using enum RFValueType;
    constexpr std::pair<RFValueType, std::u16string_view> kTypes[] = {
        {number, u"DOUBLE PRECISION"}, {real, u"REAL"}, {longInteger, u"INTEGER"}, {unsignedLong, u"BIGINT"},
        {datetime, kMoment},           {date, u"DATE"}, {time, u"TIME(6)"}};
    for (const auto& [type, name] : kTypes)
        if (type == column.type)
            return std::u16string(name);
    if (column.type == decimal)
        return u"NUMERIC(" + ShrIntegerText(kWholeDigits + column.scale) + u"," + ShrIntegerText(column.scale) + u")";
    return column.length > 0 ? u"VARCHAR(" + ShrIntegerText(column.length) + u")" : u"TEXT";
}

// Always in quotes: any word may be reserved somewhere.
std::u16string quoted(const ShrSqlWriter& writer, std::u16string_view name) {
    return writer.name(writer.spelled(name));
}

void addCreateTable(const ShrExportJob& job, const ShrSqlWriter& writer, ShrTextOutput& out) {
    const std::vector<ShrExportColumn> columns = measuredColumns(job);
    std::vector<std::u16string> names;
    for (const ShrExportColumn& column : columns)
        names.push_back(column.name.empty() ? u"column" : column.name);
    names = ShrExportJob::madeUnique(std::move(names), kLongestName);
    out << "CREATE TABLE " << quoted(writer, job.tableName()) << " (";
    for (size_t i = 0; i < columns.size(); ++i)
        out << (i ? ",\r\n    " : "\r\n    ") << quoted(writer, names[i]) << ' ' << typeOf(columns[i]);
    out << "\r\n);\r\n";
}

} // namespace

bool ShrWriteSql(ShrExportJob& job) {
    static constexpr ShrSqlDialect kStandard = {.backslash = ShrSqlDialect::Backslash::plain, .hasPlainDates = true};
    CVOutputFile file(job.options.file);
    if (!file.isOpen())
        return false;
    const ShrSqlWriter writer(kStandard, ShrSqlNameCase::kept, {.quotesEveryName = true});
    ShrTextOutput out(job, job.options.encoding, &file);
    out << "BEGIN;\r\n";
    addCreateTable(job, writer, out);

    const std::u16string insert = u"INSERT INTO " + quoted(writer, job.tableName()) + u" VALUES (";
    std::u16string statement;
    bool isWritable = true;
    job.forEachRow([&](ShrExportJob::Line values) {
        statement = insert;
        for (const RFValueView& value : values) {
            if (&value != values.data())
                statement += u", ";
            isWritable = writer.appendLiteral(statement, {value}) && isWritable;
        }
        out << statement << ");";
        out.endLine();
    });
    out << "COMMIT;\r\n";
    return isWritable ? out.commit() : job.refuse(u"SQL cannot hold a text with a zero character");
}
