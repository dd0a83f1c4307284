#include "app/finishing/graph.h"

#include "app/text.h"

#include <algorithm>
#include <array>

namespace {

bool holdsNumbers(const Report& report, const std::string& column) {
    const std::string type = report.answerTo(column + ".coltype");
    return std::ranges::any_of(std::array{"number", "decimal", "real", "long", "ulong", "int"},
                               [&](const char* name) { return type.starts_with(name); });
}

// What stands over the column where its rows are shown, without the marks of a heading.
std::string headingOf(const Report& rows, const std::string& column) {
    std::string heading = rows.answerTo(column + "_t.text");
    if (heading.size() < 2) // there is none
        return column;
    for (size_t at = 0; (at = heading.find_first_of("&\r\n", at)) != heading.npos; ++at)
        heading.replace(at, heading.find_first_not_of(heading[at] == '&' ? "&" : "\r\n", at) - at,
                        heading[at] == '&' ? "&" : " ");
    return heading.substr(0, heading.find_last_not_of(' ') + 1);
}

} // namespace

void fillGraph(Report& report, const Report& rows, const std::string& title) {
    const std::vector<std::string> columns = split(report.describe("rowframe.table.columns"), '\t');
    std::string series, amount;
    for (size_t i = 1; i < columns.size(); ++i) {
        if (holdsNumbers(report, columns[i]))
            amount = columns[i];
        else if (i == 1)
            series = columns[i];
    }
    const std::string graph = report.describe("rowframe.visualobjects");
    std::string request;
    const auto set = [&](const char* attribute, const std::string& text) {
        request += graph + "." + attribute + "=" + inQuotes(text) + " ";
    };
    set("title", title);
    set("category", columns.at(0));
    set("category.label", headingOf(rows, columns[0]));
    const std::string type = report.answerTo(columns[0] + ".coltype");
    if (type.starts_with("date") || type.starts_with("time"))
        set("category.sort", "1"); // time runs from left to right, whatever the order of the rows
    set("values", amount.empty() ? "sum(1 for graph)" : "sum(" + amount + " for graph)");
    set("values.label", amount.empty() ? "Rows" : headingOf(rows, amount));
    if (!series.empty())
        set("series", series);
    report.modify(request);
}
