/*
 * Lays out a crosstab in two rounds, as its columns exist only once the rows have been read.
 * Before that the patterns get their alignment, formats and title; afterwards the keys and sums
 * are measured, and widths, paper direction and size of letters follow from them. Both rounds list
 * the objects of the report, look for the value and the total across among them, and hand their
 * changes over through a Sheet. The second finds the value by the right alignment that the first
 * leaves it with.
 */
#include "app/finishing/crosstab_page.h"

#include "app/finishing/columns.h"
#include "app/finishing/frame.h"
#include "app/finishing/lettering.h"
#include "app/text.h"

#include <algorithm>
#include <cmath>

namespace {

// Sums and headings are measured in bold at the usual size; smaller letters are allowed for
// afterwards by a factor.
constexpr Lettering kBold{kUsualPoints, true};
constexpr std::string_view kKeysBand = "header[2]";

// A copy of what the report answered, which later changes do not reach. Objects with the same x
// belong to one column.
struct Pattern {
    std::string name, type, band;
    int x, width;
    bool isNumber; // it stands right
};

std::vector<Pattern> patternsOf(const Report& report) {
    std::vector<Pattern> patterns;
    for (const std::string& name : split(report.describe("rowframe.visualobjects"), '\t')) {
        const auto answer = [&](const char* attribute) { return report.answerTo(name + attribute); };
        patterns.push_back({name, answer(".type"), answer(".band"), std::atoi(answer(".x").c_str()),
                            std::atoi(answer(".width").c_str()), answer(".alignment") == "1"});
    }
    return patterns;
}

// The alignment tells the value from the row headings, which are columns of the detail band too.
bool isValue(const Pattern& pattern) {
    return pattern.band == "detail" && pattern.isNumber && pattern.type == "column";
}

bool isTotal(const Pattern& pattern) {
    return pattern.band == "detail" && pattern.type == "compute";
}

// The columns of the keys, whose headings go on as many lines as their room asks for.
struct KeyColumns {
    // Tries one line, then two, up to six, until the widest heading fits the room. Each try starts
    // from the widest sum, so the width never falls below what the numbers need, even when that
    // exceeds the room.
    KeyColumns(const std::vector<std::string>& keys, double widestSum, double room) {
        constexpr int kMostLines = 6;
        do {
            ++lines;
            width = widestSum;
            for (const std::string& key : keys)
                width = std::max(width, widthOf(toUtf16(key)));
        } while (width > room && lines < kMostLines);
        // Counted again at the width found: when wide sums drove the loop to six, short headings
        // still take one line.
        lines = 1;
        for (const std::string& key : keys)
            lines = std::max(lines, kBold.linesOf(toUtf16(key), width));
    }

    double width = 0;
    int lines = 0;

private:
    double widthOf(const std::u16string& heading) const {
        // With several lines the search starts at the widest word, so that no word has to be
        // broken, and widens step by step.
        double needed = lines == 1 ? kBold.widthOf(heading) : kBold.widestWordOf(heading);
        while (kBold.linesOf(heading, needed) > lines)
            ++needed;
        return needed;
    }
};

} // namespace

void layOutCrosstab(Report& report, const std::string& title) {
    // Formats are set first, as the loop over the patterns reads them back to add a blank.
    for (const SelectedColumn& column : selectedColumns(report))
        if (const std::string format = formatFor(report, column); !format.empty())
            report.modify(column.name + ".format=" + inQuotes(format));
    const std::vector<Pattern> patterns = patternsOf(report);
    const auto values = std::ranges::find_if(patterns, isValue);
    Sheet sheet(report);
    for (const Pattern& pattern : patterns) {
        const bool isAbove = pattern.band == "header[1]"; // the name of what makes the columns
        const bool standsRight = !isAbove && std::ranges::any_of(patterns, [&](const Pattern& value) {
            return (isValue(value) || isTotal(value)) && value.x == pattern.x;
        });
        sheet.set(pattern.name + ".alignment", standsRight ? "1" : "0");
        if (pattern.band == "detail") // long names wrap, and numbers stand at the same height
            sheet.letGrow(pattern.name);
        if (!standsRight)
            continue;
        // Totals look like the values. The lines of the grid stand right behind each column.
        const bool isText = pattern.type == "text" || values == patterns.end();
        const std::string property = pattern.name + (pattern.type == "text" ? ".text" : ".format");
        const std::string words = report.answerTo(isText ? property : values->name + ".format");
        // #,##0 gets a blank at its end, once only. Behind a semicolon the blank would reach just
        // the last section, so such formats stay as they are.
        if (words.find_first_of("\";") == words.npos && !words.ends_with(' '))
            sheet.set(property, inQuotes((words == "?" ? "[general]" : words) + " "));
    }
    const double line = 1.2 * kFooterPoints;
    addPageNumber(sheet, {0, line, 80, line}, 0);
    sheet.setHeight("footer", 2 * line + 1);
    sheet.set("rowframe.detail.height.autosize", "yes");
    sheet.apply();
    if (!title.empty())
        putTitleAbove(report, title);
}

// By now the keys and the sums are known, so that each column gets the room that it needs, and no more.
void fitCrosstabToPaper(Report& report) {
    constexpr int kFewestPoints = 7;
    constexpr double kPadding = 9;
    const std::vector<Pattern> patterns = patternsOf(report);
    const auto value = std::ranges::find_if(patterns, isValue), total = std::ranges::find_if(patterns, isTotal);
    // Without rows there is no row 1 to evaluate the sums on.
    if (value == patterns.end() || total == patterns.end() || report.rowCount() == 0)
        return;
    const std::vector<std::string> keys = split(report.answerTo("rowframe.table.crosstabdata(0)"), '\t');
    const std::string format = report.answerTo(value->name + ".format");
    const auto widthOfSum = [&](const std::string& column) {
        return kBold.widthOf(
            toUtf16(report.answerTo("evaluate(\"string(sum(" + column + " for all), '" + format + "')\", 1)")));
    };
    double widestSum = 0;
    // The first key keeps the name of the value and the others are numbered from 1: amount,
    // amount_1, amount_2.
    for (size_t i = 0; i < keys.size(); ++i)
        widestSum = std::max(widestSum, widthOfSum(value->name + (i == 0 ? "" : "_" + std::to_string(i))));
    const double totals = std::max(widthOfSum(total->name), kBold.widthOf(u"Grand Total "));

    Sheet sheet(report);
    // The x of the first value is the width of all the row headings to its left.
    const double heads = sheet.points(value->name + ".x"), gap = 3 * Sheet::kPixel;
    const double others = heads + totals + kPadding, count = double(keys.size());
    // The room for one key on paper turned sideways: with 800 points across, 200 for the others
    // and 5 keys it is 120, less padding and gap.
    const KeyColumns values(keys, widestSum, (sheet.room(true) - others) / count - kPadding - gap);
    const double width = others + count * (values.width + kPadding + gap);
    const bool isLandscape = width > sheet.room(false);
    sheet.turn(isLandscape);
    // Rounded down, so that the result still fits. What fits at the usual size keeps it; at 7
    // points shrinking ends, and a page with very many keys stays wider than the paper.
    const int points = std::clamp(int(kUsualPoints * sheet.room(true) / width), kFewestPoints, kUsualPoints);
    const double share = double(points) / kUsualPoints,
                 moreLines = (values.lines - 1) * Lettering{double(points)}.lineHeight();
    for (const Pattern& pattern : patterns) {
        if (pattern.band == "foreground") // the title
            sheet.setWidth(pattern.name, sheet.room(isLandscape));
        if (pattern.band == "foreground" || pattern.band == "footer")
            continue;
        if (pattern.x == value->x)
            sheet.setWidth(pattern.name, (values.width + kPadding) * share);
        else if (pattern.x == total->x)
            sheet.setWidth(pattern.name, (totals + kPadding) * share);
        else
            sheet.setWidth(pattern.name, sheet.points(pattern.name + ".width") * share);
        sheet.set(pattern.name + ".font.height", "-" + std::to_string(points));
        if (pattern.band == kKeysBand && pattern.x == value->x && values.lines > 1) {
            sheet.enlarge(pattern.name + ".height", moreLines);
            sheet.set(pattern.name + ".alignment", "2"); // on the right the lines would touch that of the grid
        }
    }
    // The band grows by as much as its headings; with one line that is 0.
    sheet.enlarge("rowframe." + std::string(kKeysBand) + ".height", moreLines);
    // Applied before the rule is drawn, because its end is asked of the columns as they now stand.
    sheet.apply();
    const auto title = std::ranges::find(patterns, "foreground", &Pattern::band);
    if (title == patterns.end())
        return;
    // It hides the upper line of the grid.
    const std::string last = value->name + (keys.size() > 1 ? "_" + std::to_string(keys.size() - 1) : "");
    const double right = sheet.points(last + ".x") + sheet.points(last + ".width") + 2 * Sheet::kPixel +
                         sheet.points(total->name + ".width");
    sheet.rule("foreground", 0, right, sheet.pointsDown(title->name + ".height"), Sheet::kPixel, 0);
    sheet.apply();
}

// The height of the title is added to the objects and to their band alike. Those in header[2] keep
// their places, as that band has a height of its own.
void putTitleAbove(Report& report, const std::string& title) {
    Sheet sheet(report);
    const double height =
        addTitle(sheet, title, sheet.room(report.describe("rowframe.print.orientation") == "1"), "foreground");
    for (const Pattern& pattern : patternsOf(report))
        if (pattern.band == "header" || pattern.band == "header[1]")
            sheet.enlarge(pattern.name + ".y", height);
    sheet.enlarge("rowframe.header.height", height);
    sheet.apply();
}
