/*
 * Sets the columns of a form or of a sheet of labels one below the other. Both functions gather
 * places and attributes in a Sheet and end with apply(), after the last put or set. Values grow
 * with their contents and push down what stands below, so y gives the order and the least distance
 * of the lines, not their final places.
 */
#include "app/finishing/form_page.h"

#include "app/finishing/columns.h"
#include "app/finishing/frame.h"
#include "app/finishing/lettering.h"

#include <algorithm>

namespace {

constexpr Lettering kLetters{kUsualPoints};

// A value that needs more lines pushes down what stands below it.
void letGrow(Sheet& sheet, const std::string& column) {
    sheet.letGrow(column);
    sheet.set(column + ".slideup", "allabove");
}

} // namespace

void layOutForm(Report& report, const std::string& title) {
    constexpr double kLine = 1.2 * kUsualPoints + 4, kGap = 10, kWidestLabel = 160;
    Sheet sheet(report);
    const std::vector<SelectedColumn> columns = selectedColumns(report);
    double labels = 0, y = kLine / 2;
    for (const SelectedColumn& column : columns)
        labels = std::max(labels, Lettering{kUsualPoints, true}.widthOf(column.heading) + 2);
    labels = std::min(labels, kWidestLabel);
    const double room = sheet.room(false);
    for (const SelectedColumn& column : columns) {
        // A heading wider than the labels, which get at most 160 points, is broken into lines.
        // Three of them take 32.4 points and move the next column down by that instead of by
        // kLine, which is 14.8.
        const double lines = Lettering{kUsualPoints, true}.linesOf(column.heading, labels);
        sheet.put(column.headingObject, {0, y, labels, lines * kLetters.lineHeight()});
        sheet.set(column.headingObject + ".slideup", "allabove");
        sheet.set(column.headingObject + ".alignment", "0");
        sheet.put(column.name, {labels + kGap, y, room - labels - kGap, kLetters.lineHeight()});
        sheet.set(column.name + ".alignment", "0");
        sheet.set(column.name + ".border", "0");
        if (const std::string format = formatFor(report, column); !format.empty())
            sheet.set(column.name + ".format", "\"" + format + "\"");
        letGrow(sheet, column.name);
        y += std::max(kLine, lines * kLetters.lineHeight());
    }
    sheet.rule("detail", 0, room, 0, 0.5, kDark);
    sheet.set("rowframe.detail.height.autosize", "yes");
    sheet.setHeight("detail", y + kLine / 2);
    sheet.turn(false);
    // Without a title the height is 0, and the header keeps the height that it has.
    if (const double height = addTitle(sheet, title, room); height > 0)
        sheet.setHeight("header", height);
    sheet.setHeight("footer", addFooter(sheet, room));
    sheet.apply();
}

// An empty value leaves no empty line.
void layOutLabels(Report& report, const std::string&) {
    constexpr double kMargin = 10;
    Sheet sheet(report);
    const double room = sheet.points("rowframe.label.width") - 2 * kMargin;
    double y = kMargin;
    for (const SelectedColumn& column : selectedColumns(report)) {
        sheet.put(column.name, {kMargin, y, room, 0});
        sheet.set(column.name + ".alignment", "0");
        if (const std::string format = formatFor(report, column); !format.empty())
            sheet.set(column.name + ".format", "\"" + format + "\"");
        letGrow(sheet, column.name);
        // One point is enough to keep the order: the values start at 10, 11 and 12 with no height,
        // and one that grows pushes down those below it.
        y += 1;
    }
    sheet.apply();
}
