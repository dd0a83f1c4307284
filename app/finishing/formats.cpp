/*
 * Chooses formats by what the catalog, the values or the attributes already set tell about a
 * column. formatByCatalog marks boolean and key columns by asking the database through a second
 * report; giveAnswersTheirWords later finds the marked ones by kAnswerFormat and gives them Yes
 * and No. countBytes and alignDecimals read attributes of the report and write new formats back
 * with modify.
 */
#include "app/finishing/formats.h"

#include "app/finishing/columns.h"
#include "app/text.h"

#include <algorithm>
#include <cmath>
#include <strings.h>

namespace {

// What a database knows of its columns. Its select gives their names in small letters, each behind its table and a full
// stop.
struct Fact {
    const char* format; // that such columns get
    const char* ofSqlite;
    const char* ofServers;
};
// The order counts: a column that matches one entry takes its format and is not compared with the
// next.
constexpr Fact kFacts[] = {
    // MariaDB knows them as small numbers only.
    {kAnswerFormat,
     "select lower(t.name || '.' || c.name) as name from sqlite_master t, pragma_table_info(t.name) c "
     "where lower(c.type) like 'bool%'",
     "select lower(concat(table_name, '.', column_name)) as name from information_schema.columns "
     "where data_type = 'boolean'"},
    {kKeyFormat,
     "select lower(t.name || '.' || c.name) as name from sqlite_master t, pragma_table_info(t.name) c where c.pk > 0 "
     "union select lower(t.name || '.' || k.\"from\") from sqlite_master t, pragma_foreign_key_list(t.name) k",
     "select lower(concat(table_name, '.', column_name)) as name from information_schema.key_column_usage"},
};

// Makes a small report with the single column name for the query and reads its rows one by one
// with evaluate, counted from 1.
std::vector<std::string> columnsWith(const Fact& fact, const Login& login) {
    Report catalog({"--select", "release 25; table(column=(type=char(0) name=name dbname=\"name\") retrieve=" +
                                    inQuotes(login.vendor == "SQLite" ? fact.ofSqlite : fact.ofServers) + ")"});
    catalog.connect(login);
    catalog.retrieve({}, false);
    std::vector<std::string> names;
    for (int row = 1; row <= catalog.rowCount(); ++row)
        names.push_back(catalog.answerTo("evaluate(\"name\", " + std::to_string(row) + ")"));
    return names;
}

// Whose numbers an object shows: a total those of the column that it adds up.
std::string sourceOf(const Report& report, const std::string& object) {
    // From sum(price for all) this takes what stands between the bracket and the first blank:
    // price. An object with another expression stands for itself.
    constexpr std::string_view kSum = "sum(";
    const std::string expression = report.answerTo(object + ".expression");
    return expression.starts_with(kSum) ? expression.substr(kSum.size(), expression.find(' ') - kSum.size()) : object;
}

int decimalsOf(const Report& report, const std::string& column, int present) {
    constexpr int kMostPresent = 6; // that the generator looks for
    const bool isComputed = report.answerTo(column + ".dbname").find('.') == std::string::npos;
    // Only computed columns, whose dbname has no full stop, are cut, and only from six decimals
    // on: a largest value of 0.37 then leaves four decimals, one of 12.5 leaves two.
    if (!isComputed || present < kMostPresent)
        return present;
    const std::string largest = report.answerTo("evaluate(\"max(abs(" + column + ") for all)\", 1)");
    return std::atof(largest.c_str()) < 1 ? 4 : 2;
}

} // namespace

void formatByCatalog(Report& report, const Login& login) {
    std::vector<std::string> open; // the report itself knows the key by which it saves
    for (const std::string& column : split(report.describe("rowframe.table.columns"), '\t'))
        if (isWhole(report.answerTo(column + ".coltype")) && report.answerTo(column + ".key") != "yes")
            open.push_back(column);
    for (const Fact& fact : kFacts) {
        if (open.empty())
            return;
        const std::vector<std::string> names = columnsWith(fact, login);
        // The predicate also sets the format, which works because erase_if calls it once for each
        // column. What it removes is not offered to the next fact.
        std::erase_if(open, [&](const std::string& column) {
            const std::string inDatabase = report.nameInDatabase(column);
            const bool fits = std::ranges::any_of(
                names, [&](const std::string& name) { return strcasecmp(name.c_str(), inDatabase.c_str()) == 0; });
            if (fits)
                report.modify(column + ".format=" + inQuotes(fact.format));
            return fits;
        });
    }
}

void giveAnswersTheirWords(Report& report) {
    for (const std::string& column : split(report.describe("rowframe.table.columns"), '\t'))
        if (report.answerTo(column + ".format") == kAnswerFormat)
            report.modify(column + ".values='Yes~t1/No~t0/' " + column + ".edit.codetable=yes " + column +
                          ".format='[general]'");
}

void countBytes(Report& report) {
    // Two characters stand before the digits, and two digits make a byte: 24 characters are shown
    // as 11 bytes, while up to 22 are shown as they are. Each % gives way to the column's name.
    const std::string isLong = "if(len(%) > 22, ", number = "'\"' + string((len(%) - 2) / 2, '#,##0') + ' bytes\"'";
    for (const std::string& column : split(report.describe("rowframe.table.columns"), '\t')) {
        if (report.answerTo(column + ".binaryhex") != "yes")
            continue;
        std::string format = "[general]\t" + isLong + number + ", '@')";
        for (size_t at; (at = format.find('%')) != format.npos;)
            format.replace(at, 1, column);
        report.modify(column + ".format=" + inQuotes(format));
    }
}

void alignDecimals(Report& report) {
    constexpr std::string_view kAsManyAsThereAre = "#,##0.00#";
    std::string request;
    for (const std::string& object : split(report.describe("rowframe.visualobjects"), '\t')) {
        std::string format = report.answerTo(object + ".format");
        if (!format.starts_with(kAsManyAsThereAre))
            continue;
        // In #,##0.00#### the decimals run from 6 to 12, the end of the string, which min puts in
        // place of npos. A column of the database then gets #,##0.000000. What stands behind the
        // decimals is kept.
        const size_t start = format.find('.') + 1, end = std::min(format.find_first_not_of("0#", start), format.size());
        const int decimals = decimalsOf(report, sourceOf(report, object), int(end - start));
        format.replace(start, end - start, std::string(size_t(decimals), '0'));
        request += object + ".format=" + inQuotes(format) + " ";
    }
    report.modify(request);
}
