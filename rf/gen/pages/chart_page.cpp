// The first column gives the categories, and a second one without numbers the series; without such a one, each column
// of numbers is a series. Amounts are added up, and of prices and other measures the average is drawn; without numbers
// the rows are counted.
#include "rf/gen/pages/layouts.h"

#include "runtime/log.h"

#include <algorithm>

namespace {

// As a title: without the marks and lines of a heading.
std::u16string wordsOf(const RFPageColumn& column) {
    std::u16string words;
    for (size_t i = 0; i < column.heading.size(); ++i) {
        const char16_t c = column.heading[i];
        i += c == u'&' && column.heading.substr(i + 1, 1) == u"&";
        if (c != u'\r')
            words += c == u'\n' ? u' ' : c;
    }
    return words.empty() ? column.name : words;
}

std::u16string listOf(const std::vector<std::u16string>& parts) {
    std::u16string list;
    for (const std::u16string& part : parts)
        list += (list.empty() ? u"" : u", ") + part;
    return list;
}

// Keys are drawn only when there is nothing else.
std::vector<RFPageColumn> drawnNumbers(const std::vector<RFPageColumn>& columns) {
    std::vector<RFPageColumn> numbers;
    for (size_t i = 1; i < columns.size(); ++i)
        if (columns[i].isNumber())
            numbers.push_back(columns[i]);
    const auto isKey = [](const RFPageColumn& column) { return column.role == RFColumnRole::key; };
    if (std::ranges::all_of(numbers, isKey))
        numbers.erase(numbers.begin(), numbers.empty() ? numbers.end() : numbers.end() - 1);
    else
        std::erase_if(numbers, isKey);
    return numbers;
}

} // namespace

void rfWriteChartPage(RFPageWriter& writer, const RFPageMaterial& request) {
    const std::vector<RFPageColumn>& columns = request.columns;
    std::vector<RFPageColumn> numbers = drawnNumbers(columns);
    const bool hasSeries = columns.size() > 1 && !columns[1].isNumber();
    if (hasSeries && numbers.size() > 1) {
        ShrLog(ShrLogSeverity::warning, u"With a series for each " + wordsOf(columns[1]) + u", the chart shows " +
                                            wordsOf(numbers.back()) + u" only.");
        numbers.erase(numbers.begin(), numbers.end() - 1);
    }
    std::vector<std::u16string> names, values;
    for (const RFPageColumn& number : numbers) {
        names.push_back(rfTextLiteral(wordsOf(number)));
        values.push_back((number.role == RFColumnRole::measure ? u"avg(" : u"sum(") + number.name + u" for graph)");
    }
    std::u16string graph = u"graph(name=gr_1 band=background x=\"1\" y=\"1\" width=\"1\" height=\"1\" sizetodisplay=1 "
                           u"graphtype=\"7\" border=\"0\" backcolor=\"16777215\" values.majorgridline=\"2\"";
    const auto set = [&](std::u16string_view name, std::u16string_view text) {
        graph += rfQuotedAttribute(name, text);
    };
    set(u"title", request.wishes.title);
    set(u"category", columns[0].name);
    set(u"category.label", wordsOf(columns[0]));
    if (rfIsDateTime(columns[0].type)) // time runs from left to right, whatever the order of the rows
        set(u"category.sort", u"1");
    set(u"values", numbers.empty() ? u"sum(1 for graph)" : listOf(values));
    set(u"values.label", numbers.empty() ? u"Rows" : numbers.size() == 1 ? wordsOf(numbers[0]) : u""); // or the legend
    if (numbers.size() > 1 || hasSeries)
        set(u"series", numbers.size() > 1 ? listOf(names) : columns[1].name);
    writer.turn(true);
    writer.statement(graph + u")");
}
