#include "rf/engine/render/hit_test.h"

#include "tests/rf/layout/painted_report.h"

namespace {

constexpr const char* kObjects = R"rf(
header(height=20) detail(height=20) footer(height=20) summary(height=20)
group(level=1 header.height=20 trailer.height=20 by=("city"))
text(band=header name=title text="Title" x="0" y="0" width="50" height="20" alignment="0" border="0" color="0")
text(band=header.1 name=head text="City" x="0" y="0" width="50" height="20" alignment="0" border="0" color="0")
text(band=trailer.1 name=end text="End" x="0" y="0" width="50" height="20" alignment="0" border="0" color="0")
text(band=summary name=all text="All" x="0" y="0" width="50" height="20" alignment="0" border="0" color="0")
groupbox(band=detail name=box text="" x="0" y="0" width="200" height="20" border="2" color="0")
column(band=detail id=1 name=name x="10" y="2" width="50" height="16" alignment="0" border="0" color="0" tabsequence=10)
text(band=detail name=off text="off" enabled="0" x="70" y="2" width="20" height="16" alignment="0" border="0" color="0")
text(band=detail name=odd text="odd" visible="0~tif(mod(getrow(),2)=1,1,0)" x="100" y="2" width="20" height="16"
     alignment="0" border="0" color="0")
line(band=detail name=line x1="130" y1="10" x2="190" y2="10" pen.style="0" pen.width="1" pen.color="0")
)rf";

TEST(HitTest, TellsBandRowAndObject) {
    PaintedReport report(kObjects, {{"a", "Bremen"}, {"b", "Bremen"}, {"c", "Wien"}});
    ASSERT_TRUE(report.instance);
    report.paint(300, 300);

    struct Case {
        CVPoint point;
        const char* object;
        int row;
    };
    // The header, then Bremen with its header, two rows and its trailer, then Wien and the summary; 20 pixels each.
    const Case cases[] = {
        {{5, 5}, "title", 0},  {{250, 5}, "", 0},      {{5, 25}, "head", 0},  {{20, 45}, "name", 0},
        {{20, 65}, "name", 1}, {{5, 45}, "box", 0},    {{75, 45}, "box", 0},  {{105, 45}, "odd", 0},
        {{105, 65}, "box", 1}, {{160, 53}, "line", 0}, {{160, 42}, "box", 0}, {{5, 85}, "end", 1},
        {{5, 105}, "head", 2}, {{20, 125}, "name", 2}, {{5, 145}, "end", 2},  {{5, 165}, "all", 2},
        {{250, 125}, "", 2},   {{5, 295}, "", 2},      {{350, 45}, "", -1},   {{5, -3}, "", -1},
    };
    for (const Case& test : cases) {
        const RFHit hit = rfInstanceHitTest(*report.instance, test.point);
        EXPECT_EQ(hit.object ? ShrToUtf8(hit.object->name) : "", test.object) << test.point.x << "," << test.point.y;
        EXPECT_EQ(hit.row, test.row) << test.point.x << "," << test.point.y;
    }
}

TEST(HitTest, FindsTheRowOfAnyPoint) {
    PaintedReport report(kObjects, {{"a", "Bremen"}, {"b", "Bremen"}, {"c", "Wien"}});
    report.paint(300, 300);
    const std::pair<int, int> rows[] = {{5, 0}, {45, 0}, {65, 1}, {85, 1}, {105, 2}, {165, 2}, {250, 2}, {299, 2}};
    for (const auto& [y, row] : rows)
        EXPECT_EQ(rfInstanceRowAtPoint(*report.instance, {5, y}), row) << y;
    EXPECT_EQ(rfInstanceRowAtPoint(*PaintedReport(kObjects).instance, {5, 5}), -1);

    const std::optional<RFItemHit> item = rfInstanceFindEditableColumnAtPoint(*report.instance, {20, 65});
    ASSERT_TRUE(item);
    EXPECT_EQ(item->row, 1);
    EXPECT_FALSE(rfInstanceFindEditableColumnAtPoint(*report.instance, {105, 45})) << "a text";
}

TEST(HitTest, FollowsTheScrolledRows) {
    PaintedReport report("header(height=20) detail(height=20) footer(height=0) summary(height=0) "
                         "column(band=detail id=1 name=name x=\"0\" y=\"0\" width=\"50\" height=\"20\" alignment=\"0\" "
                         "border=\"0\" color=\"0\" tabsequence=10)",
                         std::vector<Sale>(100));
    report.paint(100, 120, 1000);
    EXPECT_EQ(report.instance->view.firstRow, 50);
    EXPECT_EQ(report.instance->view.lastRow, 54);
    EXPECT_EQ(rfInstanceHitTest(*report.instance, {5, 45}).row, 51);
    EXPECT_EQ(rfInstanceGetRowRect(*report.instance, 51), (CVRect{0, 40, 100, 60}));
    EXPECT_TRUE(rfInstanceGetRowRect(*report.instance, 55)) << "the one behind the view counts";
    EXPECT_FALSE(rfInstanceGetRowRect(*report.instance, 56));
    EXPECT_FALSE(rfInstanceGetRowRect(*report.instance, 49));
}

} // namespace
