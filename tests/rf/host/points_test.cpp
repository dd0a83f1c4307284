// What lies under a point of the window.
#include "rf/control/control_window.h"
#include "tests/rf/host/hosted_report.h"

namespace {

// In pixels: the header ends at 20, then come a group's header, two rows and its trailer, 20 each.
constexpr char16_t kTeams[] = uR"(release 25; rowframe(units=1)
table(column=(type=char(9) name=team dbname="team") column=(type=long name=score dbname="score"))
group(level=1 header.height=20 trailer.height=20 by=("team")) header(height=20) detail(height=20)
text(band=header name=title text="Teams" x="0" y="0" width="100" height="20")
column(band=detail id=1 name=team x="0" y="0" width="100" height="20" tabsequence=20)
column(band=detail id=2 x="100" y="0" width="100" height="20" tabsequence=10)
data("red", 1, "red", 2))";

struct Points : testing::Test {
    // Nobody moves the pointer here, but the window can be moved under it.
    void pointAt(CVPoint point) const {
        CVWindow& shown = *rfWindowGetRowframeCtrl(window)->window();
        // With the window at the origin, the position read next is the pointer's own place. Moving
        // the window by the difference brings the point under it: for a pointer at (300, 200) and
        // a point of (10, 30), the window goes to (290, 170).
        shown.move({0, 0});
        const CVPoint now = shown.pointerPosition();
        shown.move({now.x - point.x, now.y - point.y});
    }

    const HostedReport teams{kTeams, RF_VERTICAL_BAR};
    const RFWindow window = teams.window;
};

TEST_F(Points, UnderTheMouse) {
    // Each answer is a name, a tab and a row. At y = 90 the trailer gives row 2, the last of its
    // group; at x = 300 there is a row but no column, and outside the window the band is the
    // background with row 0.
    const struct {
        CVPoint point;
        std::u16string band, object;
    } cases[] = {
        {{10, 10}, u"header\t1", u"title\t1"}, {{10, 30}, u"header.1\t1", u""},  {{10, 70}, u"detail\t2", u"team\t2"},
        {{300, 50}, u"detail\t1", u""},        {{10, 90}, u"trailer.1\t2", u""}, {{-5, -5}, u"background\t0", u""},
    };
    for (const auto& one : cases) {
        pointAt(one.point);
        // Starts as a mark that no case expects, so an empty answer proves that the call has
        // written to the buffer.
        char16_t text[RF_PLACE_LENGTH] = u"?";
        EXPECT_EQ(rfGetBandUnderMouse(window, text), 1);
        EXPECT_EQ(text, one.band);
        EXPECT_EQ(rfGetObjectUnderMouse(window, text), 1);
        EXPECT_EQ(text, one.object);
    }
}

TEST_F(Points, RowsAreFoundWhereTheyStandAfterAChange) {
    int32_t row = 0;
    int16_t column = 0;
    EXPECT_EQ(rfGetRowColUnderPoint(window, 10, 10, &row, &column), 0);
    EXPECT_EQ(rfGetRowColUnderPoint(window, 150, 70, &row, &column), 1);
    EXPECT_EQ(std::pair(row, column), std::pair(2, int16_t(2)));
    // Now each row is a group of its own: header to 40, row 1 to 60, trailer to 80, header to 100,
    // row 2 to 120.
    rfSetItemString(window, 2, 1, u"blue");
    EXPECT_EQ(rfGetRowColUnderPoint(window, 150, 70, &row, &column), 0) << "a trailer now";
    int32_t point[2] = {15, 105};
    // There is no row 99, and the answer is that of the last row, which begins at 100: 105 - 100 =
    // 5.
    EXPECT_EQ(rfClientToObject(window, u"TEAM", point, 99), 0);
    EXPECT_EQ(std::pair(point[0], point[1]), std::pair(15, 5));
}

TEST_F(Points, ObjectsToDrag) {
    const RFObjectInfo *team = nullptr, *score = nullptr;
    int32_t row = 0;
    ASSERT_EQ(rfDragObjectCreate(window, 10, 50, &team, &row), 0);
    ASSERT_EQ(rfDragObjectCreate(window, 150, 70, &score, &row), 0);
    EXPECT_EQ(row, 2);
    EXPECT_EQ(teams.describe((std::u16string(score->name) + u".tabsequence").c_str()), "10");
    // The difference of the two tab orders, 20 - 10; a null pointer sorts behind an object.
    EXPECT_EQ(rfTabSortCmp(team, score), 10);
    EXPECT_EQ(rfTabSortCmp(nullptr, score), 1);
    EXPECT_EQ(rfTabSortCmp(nullptr, nullptr), 0);

    teams.modify(u"destroy team");
    // The record outlives the column that it was made from, until it is destroyed itself.
    EXPECT_EQ(std::u16string(team->name), u"team");
    EXPECT_EQ(rfDragObjectDestroy(window, team), 0);
    EXPECT_EQ(rfDragObjectDestroy(window, team), RF_UNKNOWN);
}

TEST(FittedColumns, OfAGridLeaveRoomForTheirHeadings) {
    const auto fitted = [](std::u16string_view style) {
        const HostedReport report(u"release 25; rowframe(units=1 processing=" + std::u16string(style) + uR"()
            table(column=(type=long name=n dbname="n")) header(height=20) detail(height=20)
            text(band=header text="A rather long heading" x="0" y="0" width="500" height="20" font.height="-10")
            column(band=detail id=1 name=n x="0" y="0" width="500" height="20" font.height="-10") data(1, 22))");
        EXPECT_EQ(rfFitColumn(report.window, 1, 99, 0, nullptr), 0);
        return std::stoi(report.describe(u"n.width"));
    };
    // Style 1 counts the heading, style 0 just the numbers. The limits are loose, as the width of
    // a text depends on the font.
    EXPECT_LT(fitted(u"0"), 30);
    EXPECT_GT(fitted(u"1"), 90);
    EXPECT_LT(fitted(u"1"), 250);
}

} // namespace
