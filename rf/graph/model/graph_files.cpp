/*
 * Moves the data of a chart out to files and tables, and in from import readers. Saving flattens
 * the points into rows of series, category and value for the exporter, while the shown table gives
 * each series a column, except for scatter graphs, which keep the flat form. An import runs in
 * three steps: it gathers rows until the reader stops, brings dates and dates with times to one
 * type, and only then adds points to the chart. So rows that were read before an error still reach
 * the chart.
 */
#include "rf/graph/model/graph_files.h"

#include "platform/desktop/wait_cursor.h"
#include "rf/engine/report/host/host_text.h"
#include "rf/graph/model/graph.h"
#include "rf/graph/model/graph_values.h"
#include "rf/output/import/import_data.h"
#include "runtime/export/exporter.h"
#include "runtime/format/common_format.h"

#include <algorithm>
#include <charconv>

namespace {

using Format = ShrExportFormat;
// A number without an entry, such as 14, makes zivSaveData give false without calling the
// exporter.
constexpr std::pair<int, Format> kFormats[] = {
    {1, Format::biff2},  {2, Format::text},       {3, Format::csv},    {4, Format::sylk},
    {5, Format::wks},    {6, Format::wk1},        {7, Format::dif},    {8, Format::dbase2},
    {9, Format::dbase3}, {10, Format::sql},       {11, Format::biff5}, {12, Format::xml},
    {13, Format::biff8}, {15, Format::clipboard}, {16, Format::xlsx},  {17, Format::xlsb}};

// Both are below 0, so that no caller can take them for a number of rows.
constexpr int kWrongValue = -2, kRefusedPoint = -4;

// Nothing when a value is not of its axis' type: the type of the chart has changed since it came.
std::optional<ShrValueTable> tableOf(const BGRGRAPH& graph) {
    ShrValueTable table;
    for (const BGRAXIS* axis : {&graph.seriesAxis, &graph.categoryAxis, &graph.valueAxis})
        table.columns.push_back({axis->title, axis->dataType()});
    // Positions count from 1. Null points are left out, so the table may have fewer rows than the
    // chart has positions.
    for (const auto& series : graph.allSeries()) {
        for (int position = 1; position <= series->GetItemCount(); position++) {
            const BGRITEM* point = series->GetItem(position);
            if (!point || point->isNull())
                continue;
            // The point's own x or, without one, the category at its position. When both are
            // missing, the whole table is given up, not just this row.
            const RFValue* x = graph.xValue(*point, position);
            const RFValueType xType = graph.categoryAxis.dataType();
            // On an axis of texts any x can be written as its text; for the other types the
            // conversion may fail.
            const auto category = !x ? std::nullopt
                                  : xType == RFValueType::string
                                      ? std::optional<RFValue>(RFValueView::ofText(x->view().asText()))
                                      : x->convertedTo(xType);
            const auto value = point->y.convertedTo(graph.valueAxis.dataType());
            if (!category || !value)
                return std::nullopt;
            table.rows.push_back({RFValueView::ofText(series->label), *category, *value});
        }
    }
    return table;
}

struct Row {
    std::u16string series;
    RFValue category, value;
};

// Rows wait in m_rows because a single date with a time, even in the last row, changes how the
// dates of all the others are stored.
class Import {
public:
    Import(BGRGRAPH& graph, RFImportData& reader) : m_graph(graph), m_reader(reader) {}

    // An error of Open comes back at once, with the chart untouched.
    int run() {
        if (const int result = m_reader.Open())
            return result;
        const int ending = readRows();
        shareDateTimeAxis(m_graph.categoryAxis, &Row::category);
        shareDateTimeAxis(m_graph.valueAxis, &Row::value);
        for (Row& row : m_rows) {
            if (!m_graph.CheckItemDataTypes(row.category.type(), row.value.type()))
                return kWrongValue;
            // AddSeries gives the number of an existing series of that name, so rows that share a
            // name gather in one series even when they do not follow each other.
            if (m_graph.GetSeries(m_graph.AddSeries(row.series))->InsertItemValues(0, &row.category, row.value) < 0)
                return kRefusedPoint;
        }
        // The end of the data and the last row of the range both count as success. Three good rows
        // and then a wrong value leave three points in the chart and give -2.
        return ending == 0 || ending == RFImportData::kEndOfData ? int(m_rows.size()) : ending;
    }

private:
    int readRows() {
        const RFImportSettings& range = m_reader.settings;
        int result = readRow();
        // For rows 5 to 7 the difference is 2: the reader moves on at 1 and 2 gathered rows and
        // stops at 3, with result still 0. The first row is tried before this test.
        while (result == 0 && int(m_rows.size()) <= range.endRow - range.startRow && (result = m_reader.NextRow()) == 0)
            result = readRow();
        return result;
    }

    int readRow() {
        constexpr char16_t kEndOfFile = 26;
        if (const int result = m_reader.SkipLeadingColumns())
            return result;
        const RFImportField name = m_reader.ReadField();
        if (name.result != 0 || name.text.starts_with(kEndOfFile))
            return name.result != 0 ? name.result : RFImportData::kEndOfData;
        Row row = {std::u16string(name.text)};
        // The order of these pairs is the order of the fields in a row: the category first, then
        // the value.
        for (const auto& [axis, value] :
             {std::pair(&m_graph.categoryAxis, &row.category), std::pair(&m_graph.valueAxis, &row.value)}) {
            const RFImportField field = m_reader.ReadField();
            if (field.result != 0)
                return field.result;
            // Unreadable text becomes null through value_or, and zivValueOf makes null of numbers
            // that are not finite, so the one test for null catches both.
            const bool isPlain = axis->dataType() == RFValueType::number && m_reader.hasPlainNumbers();
            *value = zivValueOf((isPlain ? RFValue::parse(field.text, RFValueType::number)
                                         : zivValueFromText(field.text, axis->dataType()))
                                    .value_or(RFValue()));
            if (value->isNull())
                return kWrongValue;
        }
        // Reached only when both fields were good: a failed row leaves nothing half read behind.
        m_rows.push_back(std::move(row));
        return 0;
    }

    // Dates among dates with times count from midnight: another type would clear what is there.
    void shareDateTimeAxis(const BGRAXIS& axis, RFValue Row::*member) {
        // A column of dates alone stays as it is unless the chart already has points on an axis of
        // dates with times. Otherwise 3 May beside 4 May 10:30 becomes 3 May 0:00.
        auto hasTime = [&](const Row& row) { return (row.*member).type() == RFValueType::datetime; };
        if (std::ranges::none_of(m_rows, hasTime) &&
            (axis.dataType() != RFValueType::datetime || m_graph.GetPointCount() == 0))
            return;
        for (Row& row : m_rows)
            if ((row.*member).type() == RFValueType::date)
                row.*member = zivValueOf((row.*member).view().dateTime.withMidnight());
    }

    BGRGRAPH& m_graph;
    RFImportData& m_reader;
    std::vector<Row> m_rows;
};

} // namespace

// Sums of 0.1 and 0.2 are 0.30000000000000004.
static RFValue withoutNoise(const RFValue& value) {
    // Writing 15 significant digits and reading them back turns 0.30000000000000004 into 0.3. A
    // double keeps every decimal of up to 15 digits, so numbers that people typed come back
    // unchanged.
    constexpr int kDigits = 15;
    if (value.type() != RFValueType::number || value.isNull())
        return value;
    char text[64];
    const auto end = std::to_chars(text, std::end(text), value.view().number, std::chars_format::general, kDigits);
    double number = 0;
    std::from_chars(text, end.ptr, number);
    return RFValueView::ofNumber(number);
}

bool zivSaveData(const BGRGRAPH& graph, const BGRSaveRequest& request) {
    const auto format = std::ranges::find(kFormats, request.format, &std::pair<int, Format>::first);
    const std::optional<ShrValueTable> table = tableOf(graph);
    // Any encoding but these three is written in the code page.
    const bool isUnicode =
        request.encoding == RF_UTF8 || request.encoding == RF_UTF16LE || request.encoding == RF_UTF16BE;
    return format != std::end(kFormats) && table &&
           ShrExport(format->second, *table,
                     {request.file, request.withHeadings,
                      isUnicode ? ShrEncoding(request.encoding) : ShrEncoding::codePage,
                      ShrUserRegion()->decimalPoint});
}

ShrValueTable zivShownTable(const BGRGRAPH& graph) {
    if (graph.baseType() == BGRBaseType::scatter)
        return tableOf(graph).value_or(ShrValueTable());
    ShrValueTable table;
    const auto titleOf = [](const BGRAXIS& axis) { return axis.title == zivNoTitle() ? u"" : axis.title; };
    table.columns.push_back({titleOf(graph.categoryAxis), graph.categoryAxis.dataType()});
    const std::u16string what = titleOf(graph.valueAxis); // such as "In millions"
    const auto& all = graph.allSeries();
    for (const auto& series : all) {
        // "Sales" and "In millions" make "Sales (In millions)". If one of the two is empty,
        // joining them gives just the other. A dash stands for a missing label only beside other
        // series.
        const std::u16string name =
            series->label.empty() && all.size() > 1 ? u"–" : series->label; // of rows without one
        table.columns.push_back(
            {name.empty() || what.empty() ? name + what : name + u" (" + what + u")", graph.valueAxis.dataType()});
    }
    ShrCommonFormat format; // for all series, which stand beside each other
    // The count is that of the longest list, so shorter series add null cells and each row has as
    // many cells as there are columns.
    for (int position = 1; position <= graph.GetPointCount(); position++) {
        const RFValue* category = graph.categories.GetAt(position);
        std::vector<RFValue>& row = table.rows.emplace_back();
        row.push_back(category ? *category : RFValue());
        for (const auto& series : all) {
            const BGRITEM* point = series->GetItem(position);
            row.push_back(point ? withoutNoise(point->y) : RFValue());
            if (row.back().type() == RFValueType::number && !row.back().isNull())
                format.add(row.back().view().number);
        }
    }
    // The first column holds the categories and gets no number format.
    for (ShrExportColumn& column : table.columns)
        if (&column != table.columns.data() && !format.isEmpty())
            column.format = format.text(false);
    return table;
}

int zivImportData(BGRGRAPH& graph, RFImportRequest& request) {
    const CVWaitCursor cursor;
    request.first_target = 1;
    // Three columns are read: a start of 4 ends at 6, and a start of 0 counts as 1 and ends at 3.
    // The limit keeps the sum within 16 bits.
    request.end_column = int16_t(std::min(std::max<int>(request.start_column, 1) + 2, int(INT16_MAX)));
    // Choosing a reader changes the ending of the name.
    std::u16string text(rfHostText(request.text));
    // The reader works on a copy whose text is a private buffer, so the caller's text keeps its
    // ending. Only the flags go back.
    RFImportRequest own = request;
    own.text = text.data();
    const RFImportChoice choice = rfChooseImportReader(own);
    request.flags = own.flags;
    return choice.reader ? Import(graph, *choice.reader).run() : choice.failure;
}
