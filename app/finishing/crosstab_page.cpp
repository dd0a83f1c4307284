#include "app/finishing/crosstab_page.h"

#include "app/finishing/frame.h"
#include "app/finishing/lettering.h"
#include "app/text.h"

#include <algorithm>
#include <cmath>

namespace {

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

bool isValue(const Pattern& pattern) {
    return pattern.band == "detail" && pattern.isNumber && pattern.type == "column";
}

bool isTotal(const Pattern& pattern) {
    return pattern.band == "detail" && pattern.type == "compute";
}

} // namespace

void layOutCrosstab(Report& report, const std::string& title) {
    const std::vector<Pattern> patterns = patternsOf(report);
    Sheet sheet(report);
    for (const Pattern& pattern : patterns) {
        const bool isAbove = pattern.band == "header[1]"; // the name of what makes the columns
        const bool standsRight = !isAbove && std::ranges::any_of(patterns, [&](const Pattern& value) {
            return (isValue(value) || isTotal(value)) && value.x == pattern.x;
        });
        sheet.set(pattern.name + ".alignment", standsRight ? "1" : "0");
        if (!standsRight)
            continue;
        // The lines of the grid stand right behind each column.
        const std::string property = pattern.name + (pattern.type == "text" ? ".text" : ".format");
        const std::string words = report.answerTo(property);
        if (words.find_first_of("\";") == words.npos && !words.ends_with(' '))
            sheet.set(property, inQuotes((words == "?" ? "[general]" : words) + " "));
    }
    const double line = 1.2 * kFooterPoints;
    addPageNumber(sheet, {0, line, 80, line}, 0);
    sheet.setHeight("footer", 2 * line + 1);
    sheet.apply();
    if (!title.empty())
        putTitleAbove(report, title);
}

// By now the keys and the sums are known, so that each column gets the room that it needs, and no more.
void fitCrosstabToPaper(Report& report) {
    constexpr int kFewestPoints = 7;
    constexpr double kPadding = 9;
    constexpr Lettering kBold{kUsualPoints, true};
    const std::vector<Pattern> patterns = patternsOf(report);
    const auto value = std::ranges::find_if(patterns, isValue), total = std::ranges::find_if(patterns, isTotal);
    if (value == patterns.end() || total == patterns.end() || report.rowCount() == 0)
        return;
    const std::vector<std::string> keys = split(report.answerTo("rowframe.table.crosstabdata(0)"), '\t');
    const std::string format = report.answerTo(value->name + ".format");
    const auto widthOfSum = [&](const std::string& column) {
        return kBold.widthOf(
            toUtf16(report.answerTo("evaluate(\"string(sum(" + column + " for all), '" + format + "')\", 1)")));
    };
    double values = 0;
    for (size_t i = 0; i < keys.size(); ++i) {
        const std::string column = value->name + (i == 0 ? "" : "_" + std::to_string(i));
        values = std::max({values, kBold.widthOf(toUtf16(keys[i])), widthOfSum(column)});
    }
    const double totals = std::max(widthOfSum(total->name), kBold.widthOf(u"Grand Total "));

    Sheet sheet(report);
    const double heads = sheet.points(value->name + ".x"), gap = 3 * Sheet::kPixel;
    const double width = heads + double(keys.size()) * (values + kPadding + gap) + totals + kPadding;
    sheet.turn(width > sheet.room(false));
    const int points = std::clamp(int(kUsualPoints * sheet.room(true) / width), kFewestPoints, kUsualPoints);
    const double share = double(points) / kUsualPoints;
    for (const Pattern& pattern : patterns) {
        if (pattern.band == "foreground" || pattern.band == "footer")
            continue;
        if (pattern.x == value->x)
            sheet.setWidth(pattern.name, (values + kPadding) * share);
        else if (pattern.x == total->x)
            sheet.setWidth(pattern.name, (totals + kPadding) * share);
        else
            sheet.setWidth(pattern.name, sheet.points(pattern.name + ".width") * share);
        sheet.set(pattern.name + ".font.height", "-" + std::to_string(points));
    }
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
