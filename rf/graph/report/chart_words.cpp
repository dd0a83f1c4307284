/*
 * Puts a chart into words for a listener: the author's own description goes first, else the table
 * that the chart shows is read out row by row, up to a limit.
 */
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/graph/model/graph_files.h"
#include "rf/graph/report/graph_object.h"

// "North: 120; South: 95", or what its author says instead.
std::u16string RFGraphGob::valuesInWords(RFInstance& instance, int row) {
    constexpr int kMost = 200; // categories that anybody listens to
    if (const std::u16string_view own = rfInstanceEvalStringProperty(instance, row, accessibility.description);
        !own.empty())
        return std::u16string(own);
    // The size matters only if the chart must be made first.
    const std::shared_ptr<BGRGRAPH> graph =
        zivFindGraph(BuildGraph(instance, row, {GetWidth(instance, row), GetHeight(instance, row)}));
    if (!graph)
        return {};
    const ShrValueTable table = zivShownTable(*graph);
    const auto textOf = [&](const RFValue& value, const ShrExportColumn& column) {
        std::u16string text;
        instance.formats.format(column.format, value, text);
        return text;
    };
    // Column 0 holds the categories, so beyond two columns there are several series, and the words
    // need their names.
    const bool hasSeries = table.columns.size() > 2;
    const int told = std::min(table.rowCount(), kMost);
    std::u16string words;
    for (int row = 0; row < told; ++row) {
        const std::vector<RFValue>& values = table.rows[size_t(row)];
        words += (row == 0 ? u"" : u"; ") + textOf(values[0], table.columns[0]);
        // Stays ": " until a value that is not null is written; if it is still so after the loop,
        // the row is blank. North with 120, null and 95 for A, B and C gives "North: A 120, C 95".
        std::u16string_view before = u": ";
        for (size_t series = 1; series < values.size(); ++series)
            if (const ShrExportColumn& column = table.columns[series]; !values[series].isNull())
                words += std::u16string(std::exchange(before, u", ")) + (hasSeries ? column.name + u" " : u"") +
                         textOf(values[series], column);
        if (before == u": ")
            words += u": blank";
    }
    // Of 250 rows 200 are told, then "; 50 more".
    return told == table.rowCount() ? words : words + rfFormatMessage(u"; %d more", {table.rowCount() - told});
}
