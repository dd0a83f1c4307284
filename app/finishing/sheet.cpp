/*
 * Converts between points, in which a page is laid out, and the units of the report, and gathers
 * changes to the report as one text. The methods that set, place or create something only append
 * to m_request; nothing reaches the report before apply. The methods that read a length ask the
 * report itself, so they see what was last applied and not what still waits in the request.
 */
#include "app/finishing/sheet.h"

#include "app/text.h"

#include <unicode/ulocdata.h>

#include <cmath>

namespace {

constexpr int kLetter = 1, kA4 = 9;
constexpr double kLetterPoints[] = {612, 792}, kA4Points[] = {210 / 25.4 * 72, 297 / 25.4 * 72};
// The index is the value of rowframe.units. Under 0 an inch has about 438.9 units across but 384
// down, which is why widths and heights are converted by separate methods throughout.
constexpr double kUnitsAcross[] = {3072 / 7.0, 96, 1000, 2540}, kUnitsDown[] = {384, 96, 1000, 2540}; // an inch

std::string quoted(long number) {
    return "'" + std::to_string(number) + "'";
}

// A single & would underline the next letter.
std::string withoutMarks(std::string text) {
    // The step of 2 passes the pair just made; a step of 1 would find its second half again and
    // never end. "R&D" becomes "R&&D".
    for (size_t at = 0; (at = text.find('&', at)) != text.npos; at += 2)
        text.insert(at, 1, '&');
    return text;
}

} // namespace

int userPaper() {
    static const int paper = [] {
        constexpr int kLetterHeight = 279;
        const std::string locale = uloc_getDefault();
        // ICU names the plain C locale en_US_POSIX, which would yield Letter although nobody has
        // chosen a country.
        const bool hasCountry = locale.find("POSIX") == locale.npos;
        int32_t height = 0, width = 0;
        UErrorCode status = U_ZERO_ERROR;
        ulocdata_getPaperSize(locale.c_str(), &height, &width, &status);
        return hasCountry && U_SUCCESS(status) && height == kLetterHeight ? kLetter : kA4;
    }();
    return paper;
}

// The units are read once and later index the tables above, so they must be 0 to 3 and stay
// unchanged while the sheet is in use.
Sheet::Sheet(Report& report) : m_report(report), m_units(std::stoi(report.describe("rowframe.units"))) {}

long Sheet::across(double points) const {
    return std::lround(points * kUnitsAcross[m_units] / 72);
}

long Sheet::down(double points) const {
    return std::lround(points * kUnitsDown[m_units] / 72);
}

double Sheet::points(const std::string& length) const {
    return std::atof(m_report.answerTo(length).c_str()) * 72 / kUnitsAcross[m_units];
}

double Sheet::pointsDown(const std::string& length) const {
    return std::atof(m_report.answerTo(length).c_str()) * 72 / kUnitsDown[m_units];
}

double Sheet::room(bool isLandscape) const {
    // The bool picks the short side (0) or the long one (1). Upright A4 with margins of 1500 at
    // 2540 to the inch leaves 595.3 - 42.5 - 42.5, about 510 points.
    return (userPaper() == kLetter ? kLetterPoints : kA4Points)[isLandscape] - points("rowframe.print.margin.left") -
           points("rowframe.print.margin.right");
}

void Sheet::turn(bool isLandscape) {
    set("rowframe.print.paper.size", std::to_string(userPaper()));
    set("rowframe.print.orientation", isLandscape ? "1" : "2");
    set("rowframe.export.pdf.nativepdf.useprintspec", "yes");
}

std::string Sheet::placeOf(const Place& place) const {
    return " x=" + quoted(across(place.x)) + " y=" + quoted(down(place.y)) + " width=" + quoted(across(place.width)) +
           " height=" + quoted(down(place.height)) + " ";
}

void Sheet::letGrow(const std::string& field) {
    if (m_report.answerTo(field + ".edit.style") == "edit") // the database may have chosen a list or a mask
        set(field + ".edit.autohscroll", "no");
    set(field + ".height.autosize", "yes");
}

void Sheet::put(const std::string& object, const Place& place) {
    set(object + ".x", std::to_string(across(place.x)));
    set(object + ".y", std::to_string(down(place.y)));
    set(object + ".width", std::to_string(across(place.width)));
    set(object + ".height", std::to_string(down(place.height)));
}

void Sheet::setHeight(const std::string& band, double height) {
    set("rowframe." + band + ".height", std::to_string(down(height)));
}

void Sheet::setWidth(const std::string& object, double width) {
    set(object + ".width", std::to_string(across(width)));
}

// Starts from the value in the report, so two calls for one length need an apply between them to
// add up.
void Sheet::enlarge(const std::string& length, double growth) {
    set(length, std::to_string(std::atol(m_report.answerTo(length).c_str()) + down(growth)));
}

void Sheet::write(const std::string& band, const std::string& text, const Place& place, const std::string& look) {
    m_request += "create text(band=" + band + " text=" + inQuotes(withoutMarks(text)) + placeOf(place) + look + ") ";
}

void Sheet::compute(const std::string& band, const std::string& expression, const Place& place,
                    const std::string& look) {
    m_request += "create compute(band=" + band + " expression=" + inQuotes(expression) + placeOf(place) + look + ") ";
}

void Sheet::rule(const std::string& band, double left, double right, double y, double thickness, int color) {
    m_request += "create line(band=" + band + " x1=" + quoted(across(left)) + " x2=" + quoted(across(right)) +
                 " y1=" + quoted(down(y)) + " y2=" + quoted(down(y)) +
                 " pen.style='0' pen.width=" + quoted(across(thickness)) + " pen.color=" + quoted(color) + ") ";
}

void Sheet::apply() {
    // The exchange leaves the request empty, so the sheet can go on being used and sends nothing
    // twice.
    m_report.modify(std::exchange(m_request, {}));
}
