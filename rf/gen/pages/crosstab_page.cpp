// The last column of the select is the value, the one before it makes the columns, and all others name the rows. The
// column of the value is a template, which the report copies for each key together with all that stands over and under
// it (docs/crosstabs.md).
#include "rf/gen/pages/layouts.h"
#include "runtime/text/text.h"

#include "rf/engine/rows/store/column_table.h"

#include <algorithm>
#include <map>

namespace {

// The report puts its columns side by side, whatever room there was between them: a column has its gap inside.
constexpr double kPadding = 2, kGap = 6, kLine = 1.3, kWidestName = 150;
constexpr std::u16string_view kGrows = u" height.autosize=yes";

struct Column {
    double x = 0, width = 0;
};

class CrosstabPage {
public:
    CrosstabPage(RFPageWriter& writer, const RFPageMaterial& request);

    void write();

private:
    std::u16string table() const;
    const RFPageColumn& across() const { return m_request.columns.end()[-2]; }
    const RFPageColumn& value() const { return m_request.columns.back(); }
    size_t rowCount() const { return m_request.columns.size() - 2; }
    bool isAverage() const { return value().isNumber() && value().role != RFColumnRole::amount; }
    std::u16string_view function() const { return !value().isNumber() ? u"count" : isAverage() ? u"avg" : u"sum"; }
    std::u16string valueFormat() const;
    std::u16string what() const; // "Sum of Amount"

    void lookAtCells();
    void placeColumns();
    RFLettering letters(bool isBold) const { return m_writer.letters(m_points, isBold); }
    double line() const { return letters(false).lineHeight(); }
    RFPageLook look(bool isBold, RFSide side = RFSide::begin) const { return {double(m_points), isBold, side}; }
    RFPlace placeOf(const Column& column, double y, int lines = 1) const {
        return {column.x, y, column.width, lines * line()};
    }
    void rules(std::u16string_view band, double y, double thickness, bool isPale = false);
    void totals(std::u16string_view band, std::u16string_view label, const Column& first, std::u16string_view range);

    RFPageWriter& m_writer;
    const RFPageMaterial& m_request;
    std::vector<std::u16string> m_keys;
    std::u16string m_widestCell, m_widestTotal;
    std::vector<Column> m_rows;
    Column m_value, m_total;
    int m_points = kUsualPoints, m_keyLines = 1;
};

CrosstabPage::CrosstabPage(RFPageWriter& writer, const RFPageMaterial& request)
    : m_writer(writer), m_request(request) {}

std::u16string CrosstabPage::valueFormat() const {
    const bool isWhole = value().format.find(u'.') == std::u16string::npos;
    return isAverage() && isWhole ? u"#,##0.00" : value().isNumber() ? value().format : u"#,##0";
}

std::u16string CrosstabPage::what() const {
    const std::u16string_view words = isAverage() ? u"Average of " : value().isNumber() ? u"Sum of " : u"Count of ";
    return std::u16string(words) + value().heading;
}

// The keys are the headings of columns that are yet to come; their sums tell how wide these must be.
void CrosstabPage::lookAtCells() {
    std::map<std::u16string, double> sums;
    const RFDataBuffer& rows = m_request.rows.primary;
    double total = 0;
    for (int row = 0; row < rows.rowCount(); ++row) {
        const RFValueView cell = rows.item(row, value().number);
        const double number = cell.isNull() ? 0 : value().isNumber() ? cell.asNumber() : 1;
        double& sum = sums[rfFormatted(across().format, rows.item(row, across().number))];
        sum = isAverage() ? std::max(sum, number) : sum + number;
        total = isAverage() ? std::max(total, number) : total + number;
    }
    double widest = 0;
    for (const auto& [key, sum] : sums) {
        m_keys.push_back(key);
        widest = std::max(widest, std::abs(sum));
    }
    m_widestCell = rfFormatted(valueFormat(), RFValueView::ofNumber(-widest));
    m_widestTotal = rfFormatted(valueFormat(), RFValueView::ofNumber(total));
}

// Headings go on as many lines as their room asks for.
void CrosstabPage::placeColumns() {
    constexpr int kMostLines = 6, kFewestPoints = 7;
    const RFLettering bold = m_writer.letters(kUsualPoints, true), plain = m_writer.letters(kUsualPoints);
    double names = 0;
    for (size_t i = 0; i < rowCount(); ++i) {
        const RFPageColumn& column = m_request.columns[i];
        double width = bold.widthOf(column.heading);
        for (const std::u16string& text : column.widestTexts)
            width = std::max(width, i + 1 < rowCount() ? bold.widthOf(u"Total " + text) : plain.widthOf(text));
        if (i == 0)
            width = std::max({width, bold.widthOf(what()), bold.widthOf(u"Grand Total")});
        m_rows.push_back({names, std::min(width, kWidestName)});
        names += m_rows.back().width + kGap;
    }
    m_total.width = std::max(bold.widthOf(m_widestTotal), bold.widthOf(u"Grand Total"));
    const double others = names + m_total.width, room = m_writer.room(true);
    const double share = (room - others) / double(std::max<size_t>(m_keys.size(), 1)) - kGap;
    const double cells = std::max(plain.widthOf(m_widestCell), 20.0);
    const auto widthFor = [&](int lines) {
        double width = cells;
        for (const std::u16string& key : m_keys) {
            width = std::max(width, lines == 1 ? bold.widthOf(key) : bold.widestWordOf(key));
            while (bold.linesOf(key, width) > lines)
                ++width;
        }
        return width;
    };
    while (m_keyLines < kMostLines && widthFor(m_keyLines) > std::max(share, cells))
        ++m_keyLines;
    m_value.width = widthFor(m_keyLines);

    const double lines = double(m_keys.size() + m_rows.size() + 1) * kLine;
    const double width = others + kGap + double(m_keys.size()) * (m_value.width + kGap);
    m_writer.turn(width + lines > m_writer.room(false));
    m_points = std::clamp(int(kUsualPoints * (m_writer.room() - lines) / width), kFewestPoints, kUsualPoints);
    const double scale = double(m_points) / kUsualPoints;
    double x = 0;
    const auto place = [&](Column& column) {
        column = {x, (column.width + kGap) * scale};
        x += column.width + kLine;
    };
    std::ranges::for_each(m_rows, place);
    place(m_value);
    place(m_total);
}

void CrosstabPage::rules(std::u16string_view band, double y, double thickness, bool isPale) {
    const auto rule = [&](const Column& column) {
        m_writer.rule(band, column.x, column.x + column.width + 2 * kLine, y, thickness, isPale);
    };
    std::ranges::for_each(m_rows, rule);
    rule(m_value);
    m_writer.rule(band, m_total.x, m_total.x + m_total.width, y, thickness, isPale);
}

void CrosstabPage::totals(std::u16string_view band, std::u16string_view label, const Column& first,
                          std::u16string_view range) {
    const std::u16string total = isAverage() ? u"avg(" : u"sum(", format = rfQuotedAttribute(u"format", valueFormat());
    const auto of = [&](std::u16string_view name) {
        return total + std::u16string(name) + u" for " + std::u16string(range) + u")";
    };
    rules(band, 0, 0.5);
    m_writer.compute(band, label, placeOf(first, kPadding), look(true), kGrows);
    m_writer.compute(band, of(value().name), placeOf(m_value, kPadding), look(true, RFSide::right),
                     format + std::u16string(kGrows));
    m_writer.compute(band, of(u"grand_total"), placeOf(m_total, kPadding), look(true, RFSide::right),
                     format + std::u16string(kGrows));
}

void CrosstabPage::write() {
    lookAtCells();
    placeColumns();
    m_writer.edge = RFPageWriter::kEdgeOfGrid;
    m_writer.say(u"crosstab.dynamic=yes grid.lines=1");
    const double top = std::max(m_writer.title(u"header[1]", m_request.wishes.title), RFPageWriter::kEdge);
    m_writer.text(u"header[1]", what(), placeOf(m_rows[0], top), look(true));
    RFPlace heading = placeOf(m_value, top);
    heading.width = std::max(heading.width, letters(true).widthOf(across().heading));
    m_writer.text(u"header[1]", across().heading, heading, look(true));
    m_writer.band(u"header[1]", top + line() + kPadding);
    const double bottom = m_keyLines * line();
    for (size_t i = 0; i < m_rows.size(); ++i)
        m_writer.text(u"header[2]", m_request.columns[i].heading, placeOf(m_rows[i], bottom - line()), look(true),
                      u" name=" + m_request.columns[i].name + u"_t");
    m_writer.text(u"header[2]", u"@" + across().name, placeOf(m_value, 0, m_keyLines), look(true, RFSide::right),
                  u" name=" + value().name + u"_t");
    m_writer.text(u"header[2]", u"Grand Total", placeOf(m_total, bottom - line()), look(true, RFSide::right));
    rules(u"header[2]", bottom + kPadding, 1);
    m_writer.band(u"header[2]", bottom + kPadding + 2);

    std::u16string sparse;
    for (size_t i = 0; i + 1 < m_rows.size(); ++i) {
        const RFPageColumn& column = m_request.columns[i];
        const std::u16string number = ShrIntegerText(int64_t(i) + 1);
        totals(u"trailer." + number, u"if(isnull(" + column.name + u"), 'Total –', 'Total ' + " + column.shown() + u")",
               m_rows[i], u"group " + number);
        m_writer.group(int(i) + 1, column.name, 0, line() * 1.5 + kPadding);
        sparse += (i == 0 ? u"" : u"~t") + column.name;
    }
    for (size_t i = 0; i < m_rows.size(); ++i) {
        RFPageColumn column = m_request.columns[i];
        column.number = int(i) + 1;
        column.format = column.formatWithNull();
        m_writer.column(u"detail", column, placeOf(m_rows[i], kPadding), look(false),
                        u" name=" + column.name + std::u16string(kGrows));
    }
    RFPageColumn cell = value();
    cell.number = int(m_rows.size()) + 1;
    cell.format = valueFormat();
    m_writer.column(u"detail", cell, placeOf(m_value, kPadding), look(false, RFSide::right),
                    u" crosstab.repeat=yes name=" + cell.name + std::u16string(kGrows));
    m_writer.compute(u"detail", isAverage() ? u"crosstabavg(1)" : u"crosstabsum(1)", placeOf(m_total, kPadding),
                     look(true, RFSide::right),
                     u" name=grand_total" + rfQuotedAttribute(u"format", valueFormat()) + std::u16string(kGrows));
    rules(u"detail", 0, 0.25, true);
    m_writer.band(u"detail", line() + 2 * kPadding, kGrows);
    totals(u"summary", u"'Grand Total'", m_rows[0], u"all");
    m_writer.band(u"summary", line() + 2 * kPadding);
    const double height = m_writer.letters(kFooterPoints).lineHeight();
    m_writer.pageNumber({0, height, m_rows[0].width, height}, RFSide::begin);
    m_writer.band(u"footer", 2 * height + 1);
    if (!sparse.empty())
        m_writer.statement(u"sparse(names=\"" + sparse + u"\")");

    std::u16string rows, source;
    for (size_t i = 0; i < m_rows.size(); ++i)
        rows += (i == 0 ? u"" : u", ") + m_request.columns[i].name;
    for (const RFPageColumn& column : m_request.columns)
        source += (source.empty() ? u"" : u", ") + column.name;
    m_writer.statement(u"crosstab(band=foreground crosstabonly=yes sourcenames=\"" + source + u"\" rows=\"" + rows +
                       u"\" columns=\"" + across().name + u"\" values=\"" + std::u16string(function()) + u"(" +
                       value().name + u" for crosstab)\")");
    m_writer.table = table();
}

// Its own columns: one for each that names the rows, and one for the value.
std::u16string CrosstabPage::table() const {
    std::u16string text = u"\r\ntable(", sort;
    const auto add = [&](const RFPageColumn& column, RFValueType type) {
        const RFColumnDef& source = m_request.rows.columns[size_t(column.number)];
        const std::u16string size = type == RFValueType::string
                                        ? u"(" + ShrIntegerText(int64_t(source.length) - 1) + u")"
                                    : type == RFValueType::decimal ? u"(" + ShrIntegerText(source.scale) + u")"
                                                                   : u"";
        text += u"\r\n\tcolumn=(type=" + std::u16string(rfColumnTypeWord(type)) + size + u" name=" + column.name +
                u" dbname=\"" + column.name + u"\")";
    };
    for (size_t i = 0; i < rowCount(); ++i) {
        add(m_request.columns[i], m_request.columns[i].type);
        sort += m_request.columns[i].name + u" A" + (i + 1 < rowCount() ? u", " : u"");
    }
    const bool isExact = value().type == RFValueType::decimal && !isAverage();
    add(value(), isExact ? RFValueType::decimal : RFValueType::number);
    return text + std::u16string(m_request.source) + u" sort=\"" + sort + u"\")";
}

} // namespace

void rfWriteCrosstabPage(RFPageWriter& writer, const RFPageMaterial& request) {
    CrosstabPage(writer, request).write();
}
