// Windows on desktops with colours of their own: whatever stands there can be read.
#include "platform/draw/painter_device.h"
#include "platform/draw/qt_shapes.h"
#include "tests/rf/editing/form.h"

#include <QApplication>
#include <QCalendarWidget>
#include <QPalette>

#include <cmath>

namespace {

// Changes the palette of the whole application for as long as the object lives. Most tests declare
// it before their form, so the form is gone before the old palette returns.
class Desktop {
public:
    // The old palette is kept by the initializer, before the body replaces it. The constructor of
    // QPalette that is used here takes no highlight colours, so they are set one by one. With a
    // black ground the lighter shades stay black too, since lighter() multiplies the brightness.
    Desktop(QColor ground, QColor text, QColor highlight, QColor highlightedText) : m_before(QApplication::palette()) {
        QPalette palette(text, ground, ground.lighter(), ground.darker(), ground.lighter(150), text, ground);
        palette.setColor(QPalette::Highlight, highlight);
        palette.setColor(QPalette::HighlightedText, highlightedText);
        QApplication::setPalette(palette);
    }
    ~Desktop() { QApplication::setPalette(m_before); }

private:
    const QPalette m_before;
};

// From 1, the same, to 21. Texts want 4.5.
double contrast(QRgb a, QRgb b) {
    // Gives the brightness of a colour as the eye takes it, with 0.05 added so that black does not
    // lead to a division by zero. White has 1.05 and black 0.05, which makes the 21. The order of
    // the two colours does not matter.
    const auto light = [](QRgb color) {
        const auto part = [](int value) {
            const double share = value / 255.0;
            return share <= 0.04045 ? share / 12.92 : std::pow((share + 0.055) / 1.055, 2.4);
        };
        return 0.2126 * part(qRed(color)) + 0.7152 * part(qGreen(color)) + 0.0722 * part(qBlue(color)) + 0.05;
    };
    return std::max(light(a), light(b)) / std::min(light(a), light(b));
}

// Of the letters in a part of a picture to the ground that its corner shows.
double legibility(const QImage& picture, const QRect& part) {
    // Only the strongest pixel counts, as the edges of letters are blurred. The top left corner of
    // the part must therefore be free of letters, and a part where nothing is drawn gives 1.
    double most = 1;
    for (int y = part.top(); y <= part.bottom(); ++y)
        for (int x = part.left(); x <= part.right(); ++x)
            most = std::max(most, contrast(picture.pixel(x, y), picture.pixel(part.topLeft())));
    return most;
}

std::u16string reportIn(const std::string& ground, const std::string& text, const std::string& own) {
    // Both columns get the same colours. The heading has the text colour alone and stands on
    // whatever the report has as its ground.
    const std::string colors = "color=\"" + text + "\" background.mode=\"2\" background.color=\"" + own + "\"";
    return formOf({{"a", "char(20)", colors}, {"b", "char(20)", colors}},
                  "text(band=header text=\"Mild\" x=\"2\" y=\"1\" width=\"80\" height=\"18\" color=\"" + text +
                      "\") data(\"Milk\", \"Milk\", \"Milk\", \"Milk\",)",
                  "color=" + ground);
}

TEST(DesktopColors, EveryReportCanBeReadOnEveryDesktop) {
    const std::string window = "1073741824", windowText = "33554432", none = "536870912", black = "0",
                      white = "16777215";
    // The last value says whether the report takes on the desktop's colours. It does so only if
    // ground, letters and fields all leave the choice to the desktop; a single fixed black or
    // white keeps everything on white, as black letters would be lost on a dark ground.
    const std::tuple<std::string, std::string, std::string, bool> reports[] = {
        {window, windowText, none, true},   {window, windowText, window, true}, {window, black, none, false},
        {window, windowText, white, false}, {white, windowText, none, false},   {white, black, white, false},
    };
    const std::tuple<QColor, QColor, QColor, QColor> desktops[] = {
        {QColor(35, 38, 41), QColor(252, 252, 252), QColor(61, 174, 233), Qt::black},
        {Qt::black, Qt::yellow, Qt::green, Qt::black},
    };
    for (const auto& [ground, text, highlight, highlightedText] : desktops)
        for (const auto& [reportGround, lettering, own, follows] : reports) {
            const Desktop desktop(ground, text, highlight, highlightedText);
            Form form(reportIn(reportGround, lettering, own));
            const QImage seen = form.control().window()->picture().qt().copy();
            const std::string what = reportGround + " " + lettering + " " + own;
            // This point lies away from all fields and shows the bare ground of the report.
            EXPECT_EQ(QColor(seen.pixel(390, 150)), follows ? ground : Qt::white) << what;
            // The heading, the field that is edited, one beside it and one below
            for (const QRect& part :
                 {QRect(3, 2, 70, 16), QRect(3, 22, 70, 16), QRect(86, 22, 70, 16), QRect(3, 42, 70, 16)})
                EXPECT_GT(legibility(seen, part), 4.5) << what << " at " << part.x() << "," << part.y();
        }
}

TEST(DesktopColors, ListsAndCalendarsHaveThem) {
    const Desktop desktop(Qt::black, Qt::yellow, Qt::green, Qt::black);
    Form list(formOf({{"a", "char(9)", "ddlb.useasborder=yes", R"(values="Red~tR/Green~tG/")"}}, "data(\"R\",)"));
    list.press("F4");
    const auto windows = QApplication::topLevelWidgets();
    // The list is found by its window type among the visible windows, while the calendar further
    // down is the application's active popup.
    const auto popUp = std::ranges::find_if(
        windows, [](QWidget* window) { return window->isVisible() && window->windowType() == Qt::ToolTip; });
    ASSERT_NE(popUp, windows.end());
    const QImage entries = (*popUp)->grab().toImage();
    // Two entries share the height. If it is 40, the parts start at 2 and 21 and are 16 high. Red
    // is the current value, and each entry is measured against its own ground, so a highlighted
    // one is tested as well.
    for (const int top : {2, entries.height() / 2 + 1})
        EXPECT_GT(legibility(entries, {3, top, entries.width() - 6, entries.height() / 2 - 4}), 4.5) << top;

    Form day(formOf({{"a", "date", R"(editmask.mask="dd.mm.yyyy" editmask.ddcalendar=yes)"}}, "data(2026-03-14,)"));
    day.press("F4");
    QWidget* calendar = QApplication::activePopupWidget();
    ASSERT_TRUE(calendar);
    const QImage seen = calendar->grab().toImage();
    const int line = seen.height() / 8;
    // A line is an eighth of the height, and the middle half of each of the first seven is looked
    // at. With a height of 160 the parts start at 5, 25 and so on up to 125 and are 10 high.
    for (int row = 0; row < 7; ++row)
        EXPECT_GT(legibility(seen, {4, row * line + line / 4, seen.width() - 8, line / 2}), 4.5) << row;
    // An open popup would otherwise stay the active one for whatever runs next.
    calendar->close();
}

TEST(DesktopColors, SelectedCellsStandOut) {
    const Desktop desktop(QColor(35, 38, 41), QColor(252, 252, 252), QColor(61, 174, 233), Qt::black);
    const std::string own = R"(color="33554432" background.mode="1")";
    Form form(formOf({{"a", "char(20)", own}, {"b", "char(20)", own}}, "data(\"Milk\", \"Tea\", \"Milk\", \"Tea\",)",
                     "processing=1 selected.mouse=yes"));
    // Drags over both cells of the second row, so the first row stays unselected.
    form.drag(cell(2, 1), cell(2, 2));
    const QImage seen = form.control().window()->picture().qt().copy();
    // The first point is in a selected cell beside its word, the second on the bare ground. The
    // highlight and the ground of this desktop have a contrast of about 6.1, so the limit can be
    // met.
    EXPECT_GT(contrast(seen.pixel(60, 50), seen.pixel(390, 150)), 4.5);
    EXPECT_GT(legibility(seen, {4, 43, 70, 14}), 4.5);
}

TEST(DesktopColors, ChangeInOpenWindows) {
    // Here the form comes first, under the palette that the tests run with, and has to be white at
    // that time.
    Form form(reportIn("1073741824", "33554432", "536870912"));
    EXPECT_EQ(QColor(form.control().window()->picture().qt().pixel(390, 150)), QColor(Qt::white));
    const Desktop desktop(Qt::black, Qt::yellow, Qt::green, Qt::black);
    // Lets the open window deal with the change of palette before its picture is taken.
    form.wait();
    const QImage seen = form.control().window()->picture().qt().copy();
    EXPECT_EQ(QColor(seen.pixel(390, 150)), QColor(Qt::black));
    EXPECT_GT(legibility(seen, {3, 22, 70, 16}), 4.5);
}

// A colour that is left out goes with the desktop; one that texts may stand on keeps the whole report light.
TEST(DesktopColors, AreThoseOfWhateverNamesNone) {
    const Desktop desktop(Qt::black, Qt::yellow, Qt::green, Qt::black);
    // The line names no colour, and the box names white. The box ends at x = 90 and y = 20, so it
    // touches neither the point on the line nor the fields that are measured.
    const std::string line = R"(line(band=header x1="200" y1="10" x2="300" y2="10" pen.width="2") )";
    const std::string box =
        R"(rectangle(band=header x="0" y="0" width="90" height="20" brush.hatch="6" brush.color="16777215") )";
    for (const auto& [objects, follows] : {std::pair{line, true}, {line + box, false}}) {
        Form form(formOf({{"a"}, {"b"}}, objects + "data(\"Milk\", \"Milk\", \"Milk\", \"Milk\",)"));
        const QImage seen = form.control().window()->picture().qt().copy();
        EXPECT_EQ(QColor(seen.pixel(390, 150)), follows ? Qt::black : Qt::white);
        // (250, 10) is on the line. It has to stand out on the dark ground and, once the box keeps
        // the report light, on the white one too.
        EXPECT_GT(contrast(seen.pixel(250, 10), seen.pixel(390, 150)), 4.5);
        for (const QRect& part : {QRect(3, 22, 70, 16), QRect(86, 22, 70, 16)})
            EXPECT_GT(legibility(seen, part), 4.5);
    }
}

// The same chart is seen in a window, on paper and in the window again.
TEST(DesktopColors, AreThoseOfChartsThatNameNone) {
    const Desktop desktop(QColor(35, 38, 41), QColor(252, 252, 252), QColor(61, 174, 233), Qt::black);
    // The report itself leaves its colour to the desktop in both cases; only the ground of the
    // chart differs.
    for (const auto& [ground, follows] : {std::pair{"1073741824", true}, {"16777215", false}}) {
        Form form(formOf({{"a", "char(20)"}},
                         "graph(name=g band=header x=\"100\" y=\"0\" width=\"290\" height=\"140\" graphtype=\"7\" "
                         "title=\"Fruit\" category=\"a\" values=\"count(a for graph)\" backcolor=\"" +
                             std::string(ground) + "\") data(\"Milk\", \"Tea\",)",
                         "color=1073741824"));
        // Each call makes a copy of its own, so `before` is not touched when the window is drawn
        // again.
        const auto see = [&] { return form.control().window()->picture().qt().copy(); };
        const QImage before = see();
        // The chart starts at (100, 0), so this is its own ground just inside the corner. The
        // strip below it holds the title.
        EXPECT_EQ(QColor(before.pixel(102, 2)), follows ? QColor(35, 38, 41) : QColor(Qt::white));
        EXPECT_GT(legibility(before, {200, 2, 90, 20}), 4.5);
        EXPECT_EQ(form.modify(u"rowframe.print.preview=yes"), "");
        EXPECT_EQ(QColor(see().pixel(102, 2)), QColor(Qt::white));
        EXPECT_EQ(form.modify(u"rowframe.print.preview=no"), "");
        // Every pixel has to be as it was, so nothing of the colours for paper may stay in the
        // chart.
        EXPECT_EQ(see(), before);
    }
}

TEST(DesktopColors, PaperIsLight) {
    const Desktop desktop(Qt::black, Qt::yellow, Qt::green, Qt::black);
    Form form(reportIn("1073741824", "33554432", "536870912"));
    EXPECT_EQ(form.modify(u"rowframe.print.preview=yes"), "");
    const QImage seen = form.control().window()->picture().qt().copy();
    // In the window this report would be black on this desktop; the middle of the preview has to
    // be white all the same.
    EXPECT_EQ(QColor(seen.pixel(seen.width() / 2, seen.height() / 2)), QColor(Qt::white));
}

} // namespace
