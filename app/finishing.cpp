#include "finishing.h"

#include "text.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <utility>

namespace {

constexpr int kFewestPoints = 4, kTitlePoints = 14;
constexpr double kPaperInches[] = {210 / 25.4, 297 / 25.4};
constexpr double kUnitsAcross[] = {3072 / 7.0, 96, 1000, 2540}, kUnitsDown[] = {384, 96, 1000, 2540}; // an inch

struct Box {
    std::string name, type;
    double x, y, width, height, fontHeight;
    double narrowest; // only a text that wraps can give up some of its width
};

// A single & would underline the next letter.
std::string withoutMarks(std::string text) {
    for (size_t at = 0; (at = text.find('&', at)) != text.npos; at += 2)
        text.insert(at, 1, '&');
    return text;
}

// The objects of a report are moved about here, and told their places in one request.
class Page {
public:
    explicit Page(Report& report) : m_report(report), m_units(number("rowframe.units")) {
        for (const std::string& name : split(report.describe("rowframe.visualobjects"), '\t'))
            m_boxes.push_back(boxOf(name));
    }

    void wrapLongTexts();
    void keepNumbersOffLines();
    void narrowTotals();
    void fitToPaper();
    void addTitle(const std::string& title);
    void apply();

private:
    int number(const std::string& property) const { return std::atoi(m_report.answerTo(property).c_str()); }
    void set(const std::string& property, double value) {
        m_request += property + "=" + std::to_string(std::lround(value)) + " ";
    }
    Box boxOf(const std::string& name) const {
        const auto of = [&](const char* attribute) { return double(number(name + attribute)); };
        return {name,
                m_report.answerTo(name + ".type"),
                of(".x"),
                of(".y"),
                of(".width"),
                of(".height"),
                of(".font.height"),
                of(".width")};
    }

    bool isCrosstab() const { return number("rowframe.processing") == 4; }
    bool isGrid() const {
        return isCrosstab() || number("rowframe.processing") == 1 || number("rowframe.processing") == 9;
    }
    bool isBelowTitle(const Box& box) const {
        const std::string band = m_report.answerTo(box.name + ".band");
        return band == "header" || band == "header[1]";
    }
    double pixel() const { return kUnitsAcross[m_units] / 96; }
    double room() const;
    double width() const;
    double spareWidth() const;
    void narrowTexts(double share);
    void shrink(double factor);

    Report& m_report;
    const int m_units;
    std::vector<Box> m_boxes;
    bool m_isLandscape = number("rowframe.print.orientation") == 1;
    double m_factor = 1, m_titleHeight = 0;
    std::string m_request;
};

double Page::room() const {
    return kPaperInches[m_isLandscape] * kUnitsAcross[m_units] * 0.995 - number("rowframe.print.margin.left") -
           number("rowframe.print.margin.right");
}

double Page::width() const {
    double right = 0;
    for (const Box& box : m_boxes)
        right = std::max(right, box.x + box.width);
    return right;
}

double Page::spareWidth() const {
    double spare = 0;
    for (const Box& box : m_boxes)
        spare += box.width - box.narrowest;
    return spare;
}

// No column has room for all that it may hold beyond some 30 characters.
void Page::wrapLongTexts() {
    constexpr double kLeastInches = 1.75, kInchesALetter = 0.08;
    for (Box& box : m_boxes) {
        int length = 0;
        const bool isText = std::sscanf(m_report.answerTo(box.name + ".coltype").c_str(), "char(%d)", &length) == 1;
        if (box.type != "column" || !isText || (length > 0 && length <= 30) ||
            m_report.answerTo(box.name + ".band") != "detail" || m_report.answerTo(box.name + "_t.band") != "header")
            continue;
        m_request +=
            box.name + ".edit.autohscroll=no " + box.name + ".height.autosize=yes rowframe.detail.height.autosize=yes ";
        const double heading = terminalWidth(m_report.answerTo(box.name + "_t.text")) * kInchesALetter;
        box.narrowest = std::min(box.width, std::max(kLeastInches, heading) * kUnitsAcross[m_units]);
    }
}

// A grid draws its line right behind each column.
void Page::keepNumbersOffLines() {
    for (const Box& box : m_boxes) {
        if (!isGrid() || number(box.name + ".alignment") != 1)
            continue;
        const std::string property = box.name + (box.type == "text" ? ".text" : ".format");
        const std::string words = m_report.answerTo(property);
        if (words.find_first_of("\";") == words.npos)
            m_request += property + "=" + inQuotes((words == "?" ? "[general]" : words) + " ") + " ";
    }
}

// A crosstab's totals across need little more room than the values.
void Page::narrowTotals() {
    const auto isHead = [&](const Box& box, const char* type) {
        return box.type == type && m_report.answerTo(box.name + ".band") == "detail";
    };
    double widest = 0;
    for (const Box& box : m_boxes)
        widest = isHead(box, "column") ? box.width * 5 / 4 : widest; // the value stands last
    widest = std::max(widest, kUnitsAcross[m_units]);                // for the heading
    for (const Box& total : std::vector(m_boxes))
        for (Box& box : m_boxes)
            if (isHead(total, "compute") && box.x == total.x)
                box.width = std::min(box.width, widest);
}

// Headings and rules become narrower with a column, and what stands to the right of it moves up.
void Page::narrowTexts(double share) {
    for (const Box& column : m_boxes) {
        const double left = column.x, cut = column.type == "column" ? (column.width - column.narrowest) * share : 0;
        for (Box& box : m_boxes) {
            if (box.x > left)
                box.x -= cut;
            else if (box.x == left || box.type == "rectangle")
                box.width -= cut;
        }
    }
}

void Page::shrink(double factor) {
    m_factor = factor;
    for (Box& box : m_boxes) {
        for (double* length : {&box.x, &box.y, &box.width, &box.height})
            *length *= factor;
        box.fontHeight = std::trunc(box.fontHeight * factor + std::copysign(1e-6, box.fontHeight));
    }
}

// A zoom would not be part of the definition, so the objects themselves become smaller, a point at a time.
void Page::fitToPaper() {
    // A grid sets its columns anew, on whole pixels and with gaps that do not shrink.
    const double rounding = isGrid() ? 1.5 * pixel() * double(std::ranges::count(m_boxes, "column", &Box::type)) : 0;
    m_isLandscape |= width() > room() - rounding;
    const double usable = room() - rounding;
    m_request += "rowframe.print.paper.size=9 rowframe.export.pdf.nativepdf.useprintspec=yes ";
    set("rowframe.print.orientation", m_isLandscape ? 1 : 2);
    if (width() <= usable)
        return;
    const double spare = spareWidth();
    const double points = std::floor(kGeneratedPoints * usable / (width() - spare));
    const double factor = std::clamp<double>(points, kFewestPoints, kGeneratedPoints) / kGeneratedPoints;
    if (spare > 0)
        narrowTexts(std::clamp((width() - usable / factor) / spare, 0.0, 1.0));
    shrink(factor);
}

void Page::addTitle(const std::string& title) {
    constexpr double kWidestLetter = 0.62; // of its height, on average
    const double fitting = room() / kUnitsAcross[m_units] * 72 / (kWidestLetter * (terminalWidth(title) + 1));
    const int points = std::clamp(int(fitting), kFewestPoints, kTitlePoints);
    const auto lines = double(std::ranges::count(title, '\n') + 1);
    m_titleHeight = std::floor(kUnitsDown[m_units] * (0.8 + 1.2 * lines) * points / 72);
    for (Box& box : m_boxes)
        if (isBelowTitle(box))
            box.y += m_titleHeight;
    m_request += "create text(band=foreground text=" + inQuotes(withoutMarks(title)) + " x='0' y='0' width='" +
                 std::to_string(int(std::max(room(), width()))) + "' height='" + std::to_string(int(m_titleHeight)) +
                 "' font.face='Arial' font.weight='700' font.height='-" + std::to_string(points) +
                 "' background.mode='2' background.color='1073741824') ";
    if (!isGrid() || isCrosstab())
        return; // nobody knows yet how wide a crosstab will be
    // The title hides the grid's lines, and so the upper one.
    const std::string y = std::to_string(int(m_titleHeight - pixel()));
    m_request += "create line(band=foreground x1='0' x2='" + std::to_string(int(width())) + "' y1='" + y + "' y2='" +
                 y + "' pen.width='" + std::to_string(std::lround(pixel())) + "') ";
}

void Page::apply() {
    const std::string others = std::exchange(m_request, {});
    for (const Box& box : m_boxes) {
        set(box.name + ".x", box.x);
        set(box.name + ".y", box.y);
        set(box.name + ".width", box.width);
        set(box.name + ".height", box.height);
        if (box.fontHeight != 0)
            set(box.name + ".font.height", box.fontHeight);
    }
    for (const std::string band : {"header", "header.1", "detail", "trailer.1", "summary", "footer"}) {
        const std::string property = "rowframe." + band + ".height";
        if (const double height = number(property) * m_factor + (band == "header" ? m_titleHeight : 0); height > 0)
            set(property, std::ceil(height));
    }
    m_report.modify(m_request + others);
}

bool holdsNumbers(const Report& report, const std::string& column) {
    const std::string type = report.answerTo(column + ".coltype");
    return std::ranges::any_of(std::array{"number", "decimal", "real", "long", "ulong", "int"},
                               [&](const char* name) { return type.starts_with(name); });
}

// A generated graph shows nothing yet. The first column gives its categories and a second one without numbers its
// series. The last column of numbers is added up; without one the rows are counted.
void fillGraph(Report& report, const std::string& title) {
    const std::vector<std::string> columns = split(report.describe("rowframe.table.columns"), '\t');
    std::string series, amount;
    for (size_t i = 1; i < columns.size(); ++i) {
        if (holdsNumbers(report, columns[i]))
            amount = columns[i];
        else if (i == 1)
            series = columns[i];
    }
    const std::string graph = report.describe("rowframe.visualobjects");
    std::string request;
    const auto set = [&](const char* attribute, const std::string& text) {
        request += graph + "." + attribute + "=" + inQuotes(text) + " ";
    };
    set("title", title);
    set("category", columns.at(0));
    set("category.label", columns[0]);
    const std::string type = report.answerTo(columns[0] + ".coltype");
    if (type.starts_with("date") || type.starts_with("time"))
        set("category.sort", "1"); // time runs from left to right, whatever the order of the rows
    set("values", amount.empty() ? "sum(1 for graph)" : "sum(" + amount + " for graph)");
    set("values.label", amount.empty() ? "rows" : amount);
    if (!series.empty())
        set("series", series);
    report.modify(request);
}

} // namespace

void finishGenerated(Report& report, const std::string& title) {
    constexpr std::string_view kStylesOfRows = "0189"; // the others lay out their pages themselves
    constexpr std::string_view kGraphStyle = "3", kCrosstabStyle = "4";
    if (!title.empty())
        report.modify("rowframe.print.documentname=" + inQuotes(title));
    if (report.describe("rowframe.processing") == kGraphStyle)
        fillGraph(report, title);
    const bool isCrosstab = report.describe("rowframe.processing") == kCrosstabStyle; // with columns yet to come
    if (!isCrosstab && kStylesOfRows.find(report.describe("rowframe.processing")) == kStylesOfRows.npos)
        return;
    Page page(report);
    page.keepNumbersOffLines();
    if (isCrosstab) {
        page.narrowTotals();
    } else {
        page.wrapLongTexts();
        page.fitToPaper();
    }
    page.apply();
    if (title.empty())
        return;
    Page fitted(report);
    fitted.addTitle(title);
    fitted.apply();
}
