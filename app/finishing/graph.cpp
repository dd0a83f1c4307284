/*
 * Fills the graph of a generated report and recolours the graph that a window shows. fillGraph
 * learns from the report of the rows which columns are numbers and what they are called, and
 * writes category, values and series in a single modify. colorChart works on the window through
 * the library's own functions and changes nothing but colours.
 */
#include "app/finishing/graph.h"

#include "app/finishing/columns.h"
#include "app/progress.h"
#include "app/text.h"

#include <rowframe/graph.h>

#include <algorithm>
#include <array>
#include <cstdint>

namespace {

// What stands over the column where its rows are shown, without the marks of a heading.
std::string headingOf(const Report& rows, const std::string& column) {
    // An answer of fewer than two characters counts as no heading, and the column's own name is
    // taken.
    std::string heading = rows.answerTo(column + "_t.text");
    if (heading.size() < 2) // there is none
        return column;
    // Each run of ampersands shrinks to one and each run of line breaks to a blank. At the end of
    // the text find_first_not_of gives npos, and replace then takes all that is left; a blank that
    // remains there is cut off below.
    for (size_t at = 0; (at = heading.find_first_of("&\r\n", at)) != heading.npos; ++at)
        heading.replace(at, heading.find_first_not_of(heading[at] == '&' ? "&" : "\r\n", at) - at,
                        heading[at] == '&' ? "&" : " ");
    return heading.substr(0, heading.find_last_not_of(' ') + 1);
}

// Quotes a text for an expression, with ~ before quotes and tildes: Bob's becomes 'Bob~'s'.
std::string literal(const std::string& text) {
    std::string escaped;
    for (const char c : text)
        escaped.append(c == '\'' || c == '~', '~').push_back(c);
    return "'" + escaped + "'";
}

std::string listOf(const std::vector<std::string>& parts) {
    std::string list;
    for (const std::string& part : parts)
        list += (list.empty() ? "" : ", ") + part;
    return list;
}

// Labels are drawn only when there is nothing else.
std::vector<SelectedColumn> drawnNumbers(const Report& rows, const std::vector<std::string>& columns) {
    std::vector<SelectedColumn> numbers;
    for (size_t i = 1; i < columns.size(); ++i)
        if (const SelectedColumn column = selectedColumn(rows, columns[i]); column.isNumber || column.isAnswer)
            numbers.push_back(column);
    const auto isLabel = [](const SelectedColumn& column) { return !column.adds && !column.isMeasure; };
    // all_of is true for an empty list too, which therefore needs its own case: end() - 1 must not
    // be formed there. Where all are labels, the last one stays.
    if (std::ranges::all_of(numbers, isLabel))
        numbers.erase(numbers.begin(), numbers.empty() ? numbers.end() : numbers.end() - 1);
    else
        std::erase_if(numbers, isLabel);
    return numbers;
}

} // namespace

void fillGraph(Report& report, const Report& rows, const std::string& title) {
    const std::vector<std::string> columns = split(report.describe("rowframe.table.columns"), '\t');
    std::vector<SelectedColumn> numbers = drawnNumbers(rows, columns);
    // With a single column this is the category again, and columns.size() > 1 below keeps it from
    // becoming a series.
    const SelectedColumn second = selectedColumn(rows, columns.at(std::min<size_t>(1, columns.size() - 1)));
    std::string series = columns.size() > 1 && !second.isNumber && !second.isAnswer ? second.name : "";
    if (!series.empty() && numbers.size() > 1) {
        Progress::say("rowframe: warning: With a series for each " + headingOf(rows, series) + ", the chart shows " +
                      headingOf(rows, numbers.back().name) + " only.");
        numbers.erase(numbers.begin(), numbers.end() - 1);
    }
    std::vector<std::string> names, values;
    for (const SelectedColumn& number : numbers) {
        names.push_back(literal(headingOf(rows, number.name)));
        values.push_back((number.isMeasure ? "avg(" : "sum(") + number.name + " for graph)");
    }
    // Names and values stand in the same order: 'Net', 'Tax' belongs to sum(net for graph),
    // sum(tax for graph).
    if (numbers.size() > 1)
        series = listOf(names);

    // The whole answer is used as a name, so the graph must be the only visual object of the
    // report.
    const std::string graph = report.describe("rowframe.visualobjects");
    std::string request = graph + ".border=0 ";
    const auto set = [&](const char* attribute, const std::string& text) {
        request += graph + "." + attribute + "=" + inQuotes(text) + " ";
    };
    set("title", title);
    set("category", columns[0]);
    set("category.label", headingOf(rows, columns[0]));
    const std::string type = report.answerTo(columns[0] + ".coltype");
    if (type.starts_with("date") || type.starts_with("time"))
        set("category.sort", "1"); // time runs from left to right, whatever the order of the rows
    set("values", numbers.empty() ? "sum(1 for graph)" : listOf(values));
    set("values.label", numbers.empty()       ? "Rows"
                        : numbers.size() == 1 ? headingOf(rows, numbers[0].name)
                                              : ""); // the legend names them
    if (!series.empty())
        set("series", series);
    report.modify(request);
}

void colorChart(RFWindow window, const char16_t* name) {
    constexpr uint32_t kUsualFirst = 0x7AD900; // others are of the user's theme, or of the classic look
    constexpr std::array<uint32_t, 10> kColors = {0xB06F3B, 0x3C8AE0, 0x7A9E5B, 0x5B57C2, 0xA86881,
                                                  0x4AB4D9, 0xD9B27F, 0x57739A, 0xB08BD2, 0x90877F};
    const auto graph = RFGraph(rfSendMessage(window, RFM_GETGRAPH, 0, int64_t(name)));
    uint32_t first = 0;
    // first stays 0 if the call does not set it, and then the colours are left alone.
    if (ZIV_GetSeriesColor(graph, 1, &first); first != kUsualFirst)
        return;
    // Series and slices count from 1; the eleventh takes the first colour again.
    const auto colorOf = [&](int number) { return kColors[size_t(number - 1) % kColors.size()]; };
    // Halves each of the three bytes; the mask drops the bit that comes over from the neighbouring
    // one. 0xB06F3B gives 0x58371D.
    const auto shadeOf = [](uint32_t color) { return color >> 1 & 0x7F7F7F; };
    const int type = ZIV_GetGraphType(graph);
    if (type == ZIV_PIE || type == ZIV_PIE_3D) { // the slices of a pie
        for (int slice = 1; slice <= ZIV_GetItemCount(graph, 1); ++slice) {
            ZIV_SetItemColor(graph, 1, slice, colorOf(slice));
            ZIV_SetItemShadeColor(graph, 1, slice, shadeOf(colorOf(slice)));
        }
        return;
    }
    for (int series = 1; series <= ZIV_GetSeriesCount(graph); ++series) {
        ZIV_SetSeriesColor(graph, series, colorOf(series));
        ZIV_SetSeriesShadeColor(graph, series, shadeOf(colorOf(series)));
    }
}
