/*
 * Lays out reports that show their rows in columns: plain tables, groups with totals, grids and
 * trees. layOutRows builds a RowsPage, whose constructor collects the columns with their widths at
 * the usual letter size. layOut then removes the computed objects and rectangles of the generator,
 * chooses paper and letters, places the columns and fills the bands. The steps hand on their
 * results in m_fit, m_columns, m_width and m_titleHeight, so their order matters.
 */
#include "app/finishing/rows_page.h"

#include "app/finishing/columns.h"
#include "app/finishing/frame.h"
#include "app/finishing/lettering.h"
#include "app/finishing/sheet.h"
#include "app/text.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kPadding = 2, kGap = 8, kWidestGap = 20; // between rows and between columns
constexpr double kMeasuredTooWide = 5;                    // the generator leaves room between columns, and so do we

// What is tried, in this order, until all columns fit. Letters never get smaller than people can read.
struct Fit {
    bool isLandscape;
    int points;
    // With a room of 12, a text that would take 400 points gets 12 * 20 = 240, while one of up to
    // 144 keeps its full width.
    double room; // of a text, for each root of its width: long ones give up more than short ones
};
constexpr double kAllRoom = 100;
constexpr Fit kFits[] = {{false, 9, kAllRoom}, {false, 9, 12}, {true, 9, kAllRoom}, {true, 9, 9},
                         {true, 8, 8},         {true, 7, 7},   {true, 7, 5}};

struct Column : SelectedColumn {
    // Set by the constructor and perhaps narrowed by measureNumbers; widthOf scales them to the
    // letters that are tried.
    double values = 0; // how wide these are in letters of the usual size
    double x = 0, width = 0;
    std::string format;
};

class RowsPage {
public:
    RowsPage(Report& report, std::string title);

    void layOut();

private:
    Lettering letters(bool isBold = false) const { return {double(m_fit.points), isBold}; }
    double rowHeight() const { return letters().lineHeight() + 2 * kPadding; }

    double gapOf(const Fit&) const;
    double widthOf(const Column&, const Fit&) const;
    double widthOfAll(const Fit&) const;
    void chooseFit();
    void measureNumbers();
    void placeColumns();
    double indentOf(int level) const; // of a tree

    void layOutHeader();
    void layOutDetail();
    void layOutGroup(int level);
    void layOutSummary();
    void layOutGridFooter();
    void drawUpperLine();
    void addTotals(const std::string& band, const std::string& range, double y);
    void addTotalsWithLabel(const std::string& band, const std::string& range, const std::string& label, double left);

    Report& m_report;
    Sheet m_sheet;
    std::string m_title;
    std::vector<Column> m_columns;
    bool m_isGrid, m_isTree;
    int m_levels = 0; // of groups
    Fit m_fit = kFits[0];
    double m_width = 0, m_titleHeight = 0;
};

RowsPage::RowsPage(Report& report, std::string title) : m_report(report), m_sheet(report), m_title(std::move(title)) {
    const std::string processing = report.describe("rowframe.processing");
    m_isGrid = processing == "1" || processing == "9";
    m_isTree = processing == "8" || processing == "9";
    const Lettering letters{kUsualPoints};
    for (const SelectedColumn& selected : selectedColumns(report)) {
        Column& column = m_columns.emplace_back(selected);
        column.format = formatFor(report, column);
        // Format and heading both get a blank at the end, so that number and heading stay in line
        // at the right. The blank needs a format to stand behind, hence the report's own where
        // formatFor gives none.
        if (m_isGrid && column.isNumber) { // off the line
            column.format = (column.format.empty() ? report.answerTo(column.name + ".format") : column.format) + " ";
            column.heading += u' ';
        }
        column.values = m_sheet.points(column.name + ".width") - (m_isGrid ? 0 : kMeasuredTooWide);
        // The column of a group must also have room for the labels of the totals, such as Total
        // North or Grand total, in bold.
        if (column.groupLevel > 0)
            column.values = std::max(1.07 * column.values, letters.widthOf(u"Grand ")) + letters.widthOf(u" Total ");
        // What a list or a check box shows are the words for its values.
        for (const std::string& entry : split(m_report.answerTo(column.name + ".values"), '/'))
            if (const size_t tab = entry.find('\t'); tab != entry.npos)
                column.values = std::max(column.values, letters.widthOf(toUtf16(entry.substr(0, tab))) + 4);
        if (column.isMoment)
            column.values += letters.widthOf(u"19"); // the years have four digits
        m_levels = std::max(m_levels, column.groupLevel);
    }
    // Those of the groups come first, whatever their places in the select.
    std::ranges::stable_sort(m_columns, {},
                             [](const Column& column) { return column.groupLevel == 0 ? INT_MAX : column.groupLevel; });
}

// A grid draws its lines between columns that touch, so that the gap belongs to the column.
double RowsPage::gapOf(const Fit& fit) const {
    return m_isGrid ? 3 * Sheet::kPixel : kGap * fit.points / kUsualPoints;
}

double RowsPage::widthOf(const Column& column, const Fit& fit) const {
    const Lettering bold{double(fit.points), true};
    const int mostLines = fit.points == kUsualPoints ? 2 : 3;
    const double values = column.values * fit.points / kUsualPoints;
    // Texts may get less than their values need, as they can grow downwards; other columns keep
    // the width of their values. No column gets narrower than the widest word of its heading.
    double width = std::max(column.isText ? std::min(values, fit.room * std::sqrt(values)) : values,
                            bold.widestWordOf(column.heading) + 2);
    // The lines of a heading are counted, not measured: there must be no doubt about them.
    const auto isClear = [&] {
        // The count must stay the same when the width is 7 percent and a point larger. If it does
        // not, the heading is close to a break, and the column is widened by a point and tried
        // again.
        const int lines = bold.linesOf(column.heading, width);
        return lines <= mostLines && lines == bold.linesOf(column.heading, width * 1.07 + 1);
    };
    while (!isClear())
        width += 1;
    return width;
}

double RowsPage::widthOfAll(const Fit& fit) const {
    // In a tree the columns of the groups take no width of their own: they stand in the
    // indentation, and the others begin at the level below the deepest group. The last gap is
    // taken off again: three columns of 50 points with gaps of 8 take 166.
    double width = m_isTree ? indentOf(m_levels + 1) : 0;
    for (const Column& column : m_columns)
        width += m_isTree && column.groupLevel > 0 ? 0 : widthOf(column, fit) + gapOf(fit);
    return width - gapOf(fit);
}

// The generator leaves room for totals of rows that it has not seen. Where that is too much, we look at them all.
void RowsPage::measureNumbers() {
    // The rows are read here without arguments, so a report with a procedure or with arguments
    // keeps the generator's widths.
    const bool isPlainSelect =
        m_report.answerTo("rowframe.table.procedure") == "!" && m_report.answerTo("rowframe.table.arguments") == "?";
    if (!isPlainSelect)
        return;
    m_report.retrieve({}, false);
    constexpr Lettering kBold{kUsualPoints, true};
    for (Column& column : m_columns) {
        if (!column.isNumber || column.groupLevel > 0 || m_report.rowCount() == 0)
            continue;
        const std::string format = column.format.empty() ? m_report.answerTo(column.name + ".format") : column.format;
        double widest = 0;
        // Both ends are measured, because a sign can make the smallest number the longest. The sum
        // matters only where totals are printed: with groups, and for a column that adds.
        for (const char* const total : {"min", "max", "sum"}) {
            if (total == std::string_view("sum") && (m_levels == 0 || !column.adds))
                continue;
            const std::string text = m_report.answerTo("evaluate(\"string(" + std::string(total) + "(" + column.name +
                                                       " for all), '" + format + "')\", 1)");
            widest = std::max(widest, kBold.widthOf(toUtf16(text)));
        }
        column.values = std::min(column.values, widest);
    }
}

void RowsPage::chooseFit() {
    const auto fits = [&](const Fit& fit) { return widthOfAll(fit) <= m_sheet.room(fit.isLandscape); };
    // All rows must be read for this, so it waits until nothing fits as it is. The search then
    // runs with the new widths, and if it still finds nothing, the last entry is taken.
    if (std::ranges::none_of(kFits, fits))
        measureNumbers();
    const auto* const fit = std::ranges::find_if(kFits, fits);
    m_fit = fit == std::end(kFits) ? kFits[std::size(kFits) - 1] : *fit;
    // Gives the texts what is left of the paper: room grows in steps of 3 percent, as from 12 to
    // 12.36 and 12.73, and the last one that fits is kept. A last resort that does not fit stays
    // as it is.
    for (Fit wider = m_fit; wider.room < kAllRoom && fits(wider); wider.room *= 1.03)
        m_fit = wider;
}

double RowsPage::indentOf(int level) const {
    constexpr double kIndent = 12, kButton = 32 * Sheet::kPixel;
    return kButton + level * kIndent;
}

void RowsPage::placeColumns() {
    const double spare = m_sheet.room(m_fit.isLandscape) - widthOfAll(m_fit);
    // Spare width is spread over the columns, at most 12 points for each: with 5 columns, 30
    // points make a gap of 8 into 14, and 90 make it 20. A negative spare counts as 0, and a grid
    // gets nothing.
    const double gap =
        gapOf(m_fit) + (m_isGrid ? 0 : std::clamp(spare / double(m_columns.size()), 0.0, kWidestGap - kGap));
    double x = m_isTree ? indentOf(m_levels + 1) : 0;
    for (Column& column : m_columns) {
        column.width = widthOf(column, m_fit);
        column.x = x;
        // x does not move on here, because the names of the groups stand in bands of their own.
        if (m_isTree && column.groupLevel > 0) {
            column.x = indentOf(column.groupLevel);
            continue;
        }
        x += column.width + gap;
        m_width = x - gap;
    }
}

void RowsPage::layOutHeader() {
    const Lettering bold = letters(true);
    m_titleHeight = addTitle(m_sheet, m_title, m_sheet.room(m_fit.isLandscape), m_isGrid ? "foreground" : "header");
    int lines = 1;
    for (const Column& column : m_columns)
        lines = std::max(lines, bold.linesOf(column.heading, column.width));
    // All headings end at one height. With a title of 25.2 points and two lines of 10.8, bottom is
    // 46.8 in a table, and a heading of one line starts at 36.
    const double bottom = m_titleHeight + lines * bold.lineHeight() + (m_isGrid ? kPadding : 0);
    for (const Column& column : m_columns) {
        if (column.headingObject.empty())
            continue;
        const double height = bold.linesOf(column.heading, column.width) * bold.lineHeight();
        m_sheet.put(column.headingObject, {column.x, bottom - height, column.width, height + 1});
        m_sheet.set(column.headingObject + ".font.height", "-" + std::to_string(m_fit.points));
        m_sheet.set(column.headingObject + ".alignment", column.isNumber && column.groupLevel == 0 ? "1" : "0");
        if (m_isGrid)
            m_sheet.set(column.headingObject + ".text", inQuotes(toUtf8(column.heading)));
    }
    if (!m_isGrid)
        m_sheet.rule("header", 0, m_width, bottom + kPadding + 1, 1, kDark);
    m_sheet.setHeight("header", bottom + kPadding + 2);
}

void RowsPage::layOutDetail() {
    int stop = 0;
    for (const Column& column : m_columns) {
        const std::string& name = column.name;
        m_sheet.set(name + ".font.height", "-" + std::to_string(m_fit.points));
        m_sheet.set(name + ".alignment", column.isNumber ? "1" : "0");
        if (!column.format.empty())
            m_sheet.set(name + ".format", inQuotes(column.format));
        if (column.groupLevel > 0)
            continue;
        m_sheet.put(name, {column.x, kPadding, column.width, letters().lineHeight()});
        // All of them, so that their lines stand at one height.
        m_sheet.letGrow(name);
        // The tab order counts 10, 20, 30 over the columns that can be saved; the database numbers
        // an identity itself, so that gets no stop.
        if (m_report.answerTo(name + ".update") == "yes" && m_report.answerTo(name + ".identity") != "yes")
            m_sheet.set(name + ".tabsequence", std::to_string(stop += 10));
    }
    // A pale line above each row, from the first column behind the groups. If all columns belong
    // to groups, there is no such index, hence the comparison.
    if (!m_isGrid && !m_isTree && size_t(m_levels) < m_columns.size())
        m_sheet.rule("detail", m_columns[size_t(m_levels)].x, m_width, 0, 0.5, kPale);
    m_sheet.set("rowframe.detail.height.autosize", "yes");
    m_sheet.setHeight("detail", rowHeight());
}

void RowsPage::addTotals(const std::string& band, const std::string& range, double y) {
    for (const Column& column : m_columns) {
        if (!column.adds || column.groupLevel > 0)
            continue;
        const std::string format = column.format.empty() ? m_report.answerTo(column.name + ".format") : column.format;
        // sourceOf in formats.cpp reads the column's name from this expression, between the
        // bracket and the first blank, so the two must change together.
        m_sheet.compute(band, "sum(" + column.name + " for " + range + ")",
                        {column.x, y, column.width, letters().lineHeight()},
                        Look{m_fit.points, true, 1}.attributes() + "format=" + inQuotes(format) + " ");
    }
}

// The columns of the groups come first, so that there is room for a label.
void RowsPage::addTotalsWithLabel(const std::string& band, const std::string& range, const std::string& label,
                                  double left) {
    // The label reaches to the first column with a total: with left at 0 and that column at 180,
    // it is 180 points wide.
    double first = m_width;
    for (const Column& column : m_columns)
        if (column.adds && column.groupLevel == 0)
            first = std::min(first, column.x);
    const double line = letters().lineHeight();
    m_sheet.rule(band, left, m_width, 0, 0.5, kDark);
    m_sheet.compute(band, label, {left, kPadding, first - left, line}, Look{m_fit.points, true}.attributes());
    addTotals(band, range, kPadding);
    m_sheet.setHeight(band, kPadding + 2 * line);
}

void RowsPage::layOutGroup(int level) {
    const std::string number = std::to_string(level), header = "header." + number;
    // The constructor sorted the groups to the front, so level 1 stands at index 0, provided that
    // each level has one column.
    const Column& column = m_columns[size_t(level) - 1];
    const bool hasTotals = std::ranges::any_of(m_columns, &Column::adds);
    const double line = letters().lineHeight();
    m_sheet.put(column.name, {column.x, kPadding, std::max(column.width, 150.0), line});
    m_sheet.set(column.name + ".font.weight", "700");
    m_sheet.set(column.name + ".alignment", "0");
    const std::string format = column.format.empty() ? m_report.answerTo(column.name + ".format") : column.format;
    if (column.isText || column.isMoment) // a group without a name would look like no group
        m_sheet.set(column.name + ".format", inQuotes((format == "?" ? "[general]" : format) + ";–"));
    m_sheet.setHeight(header, line + 2 * kPadding);
    m_sheet.setHeight("trailer." + number, 0);
    if (!hasTotals)
        return;
    if (m_isTree)
        return addTotals(header, "group " + number, kPadding);
    // Text is joined as it is, anything else goes through string() with its format. A null gets
    // its own label, since joining it to 'Total ' would give null.
    const std::string value = column.isText ? column.name : "string(" + column.name + ", '" + column.format + "')";
    addTotalsWithLabel("trailer." + number, "group " + number,
                       "if(isnull(" + column.name + "), 'Total –', 'Total ' + " + value + ")", column.x);
}

void RowsPage::layOutSummary() {
    if (m_levels > 0 && std::ranges::any_of(m_columns, &Column::adds))
        addTotalsWithLabel("summary", "all", m_levels > 1 ? "'Grand total'" : "'Total'", 0);
}

// There everything is as wide as its column.
void RowsPage::layOutGridFooter() {
    const Column& widest = *std::ranges::max_element(m_columns, {}, &Column::width);
    const double line = Lettering{kFooterPoints}.lineHeight();
    addPageNumber(m_sheet, {widest.x, line, widest.width, line}, 0);
    m_sheet.setHeight("footer", 2 * line + 1);
}

// The title hides the grid's own. By now its columns stand where it wants them.
void RowsPage::drawUpperLine() {
    // Must follow the first apply() in layOut, since it asks where the last column stands; the
    // line then needs an apply() of its own.
    const std::string& last = m_columns.back().name;
    const double right = m_sheet.points(last + ".x") + m_sheet.points(last + ".width");
    m_sheet.rule("foreground", 0, right, m_titleHeight, Sheet::kPixel, 0);
    m_sheet.apply();
}

void RowsPage::layOut() {
    // The list is taken once, before the first destroy. The totals and lines made below come later
    // and are not hit.
    for (const std::string& object : split(m_report.describe("rowframe.objects"), '\t'))
        if (const std::string type = m_report.answerTo(object + ".type"); type == "compute" || type == "rectangle")
            m_report.modify("destroy " + object);
    chooseFit();
    placeColumns();
    m_sheet.turn(m_fit.isLandscape);
    if (m_isTree) // all open: paper cannot be clicked at
        m_sheet.set("rowframe.tree.defaultexpandtolevel", std::to_string(m_levels + 1));
    layOutHeader();
    layOutDetail();
    // Comes after the detail, because the columns of the groups get their alignment, and some
    // their format, anew here.
    for (int level = 1; level <= m_levels; ++level)
        layOutGroup(level);
    layOutSummary();
    if (m_isGrid)
        layOutGridFooter();
    else
        m_sheet.setHeight("footer", addFooter(m_sheet, m_sheet.room(m_fit.isLandscape)));
    m_sheet.apply();
    if (m_isGrid && !m_title.empty())
        drawUpperLine();
}

} // namespace

void layOutRows(Report& report, const std::string& title) {
    // An empty list must not get further: placeColumns divides by the number of columns, and a
    // grid's footer needs the widest of them.
    if (!selectedColumns(report).empty()) // pictures and the like are no columns of a table
        RowsPage(report, title).layOut();
}
