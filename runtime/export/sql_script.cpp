// A script in standard SQL that makes a table, named after the file, and fills it.
#include "runtime/database/dialects/sql_writer.h"
#include "runtime/export/text_output.h"
#include "runtime/export/writers.h"
#include "runtime/text/text.h"
#include "runtime/value/datetime_text.h"

#include <algorithm>

namespace {

constexpr size_t kLongestName = 63;
constexpr int kWholeDigits = 33; // of the longest decimal

struct Column : ShrExportColumn {
    bool isWhole = false; // its numbers fit an integer of 64 bits
};

// Texts may be longer than their column says, and numbers have more decimals.
std::vector<Column> measuredColumns(const ShrExportJob& job) {
    std::vector<Column> columns;
    for (const ShrExportColumn& column : job.source.columns)
        columns.push_back({column, rfIsNumeric(column.type) && column.type != RFValueType::number &&
                                       column.type != RFValueType::real && column.scale == 0});
    job.forEachRow([&](ShrExportJob::Line values) {
        for (size_t i = 0; i < values.size(); ++i) {
            if (rfIsText(values[i].type) && !values[i].isNull() && int(values[i].text.size()) > columns[i].length)
                columns[i].length = 0;
            if (values[i].type != RFValueType::decimal || values[i].isNull())
                continue;
            columns[i].scale = std::max(columns[i].scale, values[i].decimal.scale());
            columns[i].isWhole &= columns[i].scale == 0 && values[i].decimal.toInteger().has_value();
        }
    });
    return columns;
}

// The key for the script: of whole numbers, and only where the rows have each key once, as a select may have joined
// others to them. Databases differ in which texts are the same, and in how long a key may be.
std::vector<size_t> keyOf(const ShrExportJob& job, const std::vector<Column>& columns) {
    std::vector<size_t> key;
    for (size_t i = 0; i < columns.size(); ++i)
        if (columns[i].isKey)
            key.push_back(i);
    bool isKey = !key.empty() && std::ranges::all_of(key, [&](size_t i) { return columns[i].isWhole; });
    if (!isKey)
        return {};
    std::vector<std::vector<int64_t>> rows;
    job.forEachRow([&](ShrExportJob::Line values) {
        std::vector<int64_t>& numbers = rows.emplace_back();
        for (const size_t i : key) {
            const std::optional<int64_t> number = values[i].asDecimal().toInteger();
            isKey &= number.has_value();
            numbers.push_back(number.value_or(0));
        }
    });
    std::ranges::sort(rows);
    return isKey && std::ranges::adjacent_find(rows) == rows.end() ? key : std::vector<size_t>();
}

// Only MariaDB reads the comments as its own words, and the one between them as the text of its COMMENT: its TIMESTAMP
// knows no day before 1970 or behind 2038.
constexpr std::u16string_view kMoment = u"/*! DATETIME(6) COMMENT '*/ TIMESTAMP /*!' */";

constexpr std::u16string_view kZoned = u"/*! DATETIME(6) COMMENT '*/ TIMESTAMP WITH TIME ZONE /*!' */";

// MariaDB reads no zone in a text either, and gets the time of the clocks there.
std::u16string zonedLiteral(const RFValueView& moment) {
    const std::u16string time = ShrDateTimeToText(moment), zone = rfZoneText(moment.dateTime);
    return u"/*! convert_tz(left( */ '" + time + zone + u"' /*! , " + ShrIntegerText(int64_t(time.size())) + u"), '" +
           zone + u"', @@time_zone) */";
}

std::u16string typeOf(const Column& column) {
    if (column.isMoment)
        return std::u16string(kZoned);
    using enum RFValueType;
    constexpr std::pair<RFValueType, std::u16string_view> kTypes[] = {
        {number, u"DOUBLE PRECISION"}, {real, u"REAL"}, {longInteger, u"INTEGER"}, {unsignedLong, u"BIGINT"},
        {datetime, kMoment},           {date, u"DATE"}, {time, u"TIME(6)"}};
    for (const auto& [type, name] : kTypes)
        if (type == column.type)
            return std::u16string(name);
    if (column.type == decimal && column.isWhole)
        return u"BIGINT";
    if (column.type == decimal)
        return u"NUMERIC(" + ShrIntegerText(kWholeDigits + column.scale) + u"," + ShrIntegerText(column.scale) + u")";
    return column.length > 0 ? u"VARCHAR(" + ShrIntegerText(column.length) + u")" : u"TEXT";
}

// Always in quotes: any word may be reserved somewhere.
std::u16string quoted(const ShrSqlWriter& writer, std::u16string_view name) {
    return writer.name(writer.spelled(name));
}

void addCreateTable(const ShrExportJob& job, const ShrSqlWriter& writer, ShrTextOutput& out) {
    const std::vector<Column> columns = measuredColumns(job);
    std::vector<std::u16string> names;
    for (const Column& column : columns)
        names.push_back(column.name.empty() ? u"column" : column.name);
    names = ShrExportJob::madeUnique(std::move(names), kLongestName);
    out << "CREATE TABLE " << quoted(writer, job.tableName()) << " (";
    for (size_t i = 0; i < columns.size(); ++i)
        out << (i ? ",\r\n    " : "\r\n    ") << quoted(writer, names[i]) << ' ' << typeOf(columns[i]);
    const std::vector<size_t> key = keyOf(job, columns);
    for (const size_t i : key)
        out << (i == key.front() ? ",\r\n    PRIMARY KEY (" : ", ") << quoted(writer, names[i]);
    out << (key.empty() ? "\r\n);\r\n" : ")\r\n);\r\n");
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
            if (rfIsDateTime(value.type) && !value.isNull() && value.dateTime.offset())
                statement += zonedLiteral(value);
            else
                isWritable = writer.appendLiteral(statement, {value}) && isWritable;
        }
        out << statement << ");";
        out.endLine();
    });
    out << "COMMIT;\r\n";
    return isWritable ? out.commit() : job.refuse(u"SQL cannot hold a text with a zero character");
}
