/*
 * Checks which band object and row a pixel of a painted report leads back to, from plain bands and
 * groups through rows side by side, labels and grids to a scrolled view. Each test builds a report
 * from object text and rows, paints it at a given size so that positions exist, and then asks
 * about points whose answer follows from the heights and widths in that text. Rows count from 0
 * here, while getrow() inside the expressions counts from 1. An empty object name stands for no
 * object, and row -1 for no row.
 */
#include "rf/engine/render/hit_test.h"

#include "rf/engine/objects/columns/column.h"
#include "rf/engine/render/layout/label_layout.h"
#include "tests/rf/layout/painted_report.h"

namespace {

// Bands are all 20 high, so a y coordinate divided by 20 gives the band. The objects of the detail
// band overlap on purpose: the box spans x 0 to 200 and lies behind the column, the disabled text,
// the text shown only where getrow() is odd, and the line. A point that misses these or meets one
// that is disabled or hidden must fall through to the box.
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

// A group header answers with the first row of its group and a trailer with the last, so Bremen's
// trailer at y 85 gives row 1 and Wien's header at y 105 gives row 2. The line runs at y 50 in row
// 0: y 53 is near enough to hit it, y 42 is not. Points outside the 300 pixels painted have no
// row, while y 295, below the last row, still gives row 2.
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

// Here bands without a row of their own count as well: y 5 in the header gives row 0, and y 250,
// below the summary, gives the last row.
TEST(HitTest, FindsTheRowOfAnyPoint) {
    PaintedReport report(kObjects, {{"a", "Bremen"}, {"b", "Bremen"}, {"c", "Wien"}});
    report.paint(300, 300);
    const std::pair<int, int> rows[] = {{5, 0}, {45, 0}, {65, 1}, {85, 1}, {105, 2}, {165, 2}, {250, 2}, {299, 2}};
    for (const auto& [y, row] : rows)
        EXPECT_EQ(rfInstanceRowAtPoint(*report.instance, {5, y}), row) << y;
    // A report without rows has no row to give, not even for a point in its header.
    EXPECT_EQ(rfInstanceRowAtPoint(*PaintedReport(kObjects).instance, {5, 5}), -1);

    // The second row starts at y 60 and the column at x 10, y 2 within it, so the point lies
    // inside the column's cell.
    const std::optional<RFItemHit> item = rfInstanceFindEditableColumnAtPoint(*report.instance, {20, 65});
    ASSERT_TRUE(item);
    EXPECT_EQ(item->row, 1);
    EXPECT_FALSE(rfInstanceFindEditableColumnAtPoint(*report.instance, {105, 45})) << "a text";
}

// Turns a missing object into an empty name, so that the expected values can be plain strings.
std::string nameOf(const RFGob* object) {
    return object ? ShrToUtf8(object->name) : "";
}

// Hosts know the first of several objects, and people the button that they see.
TEST(HitTest, AButtonInFrontOfOthersGetsItsClicks) {
    const std::string place = R"( band=detail x="0" y="0" width="50" height="20")";
    const std::string button = "button(name=press text=\"Go\"" + place + ")";
    // All objects share one rectangle, so only their kind and order decide. Without a button the
    // first object wins, as "words" does over the rectangle after it. A button wins over those
    // listed before it and over a text listed after it, but a column listed after it takes the
    // click.
    const std::pair<std::string, const char*> cases[] = {
        {"text(name=words text=\"a\"" + place + ")" + button, "press"},
        {"rectangle(name=ground" + place + ") compute(name=sum expression=\"1\"" + place + ")" + button, "press"},
        {"column(id=1 name=name" + place + ")" + button, "press"},
        {button + "text(name=words text=\"a\"" + place + ")", "press"},
        {button + "column(id=1 name=name" + place + ")", "name"},
        {"text(name=words text=\"a\"" + place + ") rectangle(name=frame" + place + ")", "words"},
    };
    for (const auto& [objects, hit] : cases) {
        PaintedReport report("header(height=0) detail(height=20) footer(height=0) summary(height=0) " + objects,
                             {{"a"}});
        report.paint(100, 100);
        EXPECT_EQ(nameOf(rfInstanceHitTest(*report.instance, {5, 5}).object), hit) << objects;
    }
}

// Five rows make three bands of two, with the second row of a pair drawn by the column that has
// row_in_detail=2. Row 3 is "d", whose right column is hidden, so the point {55,25} finds no
// object and falls back to row 2, the first of its pair. Row 4 stands alone, so the place beside
// it has no row.
TEST(HitTest, TellsRowsSideBySideApart) {
    PaintedReport report(R"rf(header(height=0) detail(height=20) footer(height=0) summary(height=0)
column(band=detail id=1 name=left x="0" y="0" width="50" height="20")
column(band=detail id=1 name=right row_in_detail=2 x="50" y="0" width="50" height="20" visible="1~tif(name='d',0,1)"))rf",
                         {{"a"}, {"b"}, {"c"}, {"d"}, {"e"}}, "units=1 rows_per_detail=2");
    report.paint(100, 100);
    const std::tuple<CVPoint, const char*, int> cases[] = {
        {{5, 5}, "left", 0}, {{55, 5}, "right", 1}, {{5, 25}, "left", 2}, {{55, 25}, "", 2}, {{55, 45}, "", -1}};
    for (const auto& [point, object, row] : cases) {
        const RFHit hit = rfInstanceHitTest(*report.instance, point);
        EXPECT_EQ(std::pair(nameOf(hit.object), hit.row), std::pair(std::string(object), row)) << point.y;
    }
    // Rows 2 and 3 share the second band, so both start at 20.
    EXPECT_EQ(rfInstanceRowPosition(*report.instance, 3), 20);
}

// Labels are 40 by 30 with gaps of 10, so they start at x 0 and 50 and at y 0 and 40, and fill
// across before going down. The point {55,15} is therefore 5,15 within the second label and meets
// "name". Gaps and the unused fourth place give -1, but a bare spot inside a label still gives its
// row.
TEST(HitTest, TellsLabelsApart) {
    PaintedReport report(R"rf(detail(height=20) text(band=detail name=to text="To" x="0" y="0" width="20" height="10")
column(band=detail id=1 name=name x="0" y="10" width="20" height="10"))rf",
                         std::vector<Sale>(3),
                         "units=1 processing=2 label.width=40 label.height=30 label.rows=2 label.columns=2 "
                         "label.columns.spacing=10 label.rows.spacing=10");
    rfPrepareLabelLayout(report.report());
    report.instance->units.isPreview = false;
    report.paint(100, 100);
    const std::tuple<CVPoint, const char*, int> cases[] = {{{5, 5}, "to", 0}, {{55, 15}, "name", 1}, {{85, 25}, "", 1},
                                                           {{45, 5}, "", -1}, {{5, 35}, "", -1},     {{5, 45}, "to", 2},
                                                           {{55, 45}, "", -1}};
    for (const auto& [point, object, row] : cases) {
        const RFHit hit = rfInstanceHitTest(*report.instance, point);
        EXPECT_EQ(std::pair(nameOf(hit.object), hit.row), std::pair(std::string(object), row)) << point.x;
        EXPECT_EQ(rfInstanceRowAtPoint(*report.instance, point), row) << point.x << "," << point.y;
    }
}

TEST(HitTest, FindsTheItemToEdit) {
    PaintedReport report(R"rf(header(height=0) detail(height=20) footer(height=0) summary(height=0)
rectangle(band=detail name=ground x="0" y="0" width="200" height="20")
column(band=detail id=1 name=name x="0" y="0" width="50" height="20" tabsequence=10 protect="0~tif(getrow()>1,1,0)")
column(band=detail id=2 name=city x="50" y="0" width="50" height="20" tabsequence=0))rf",
                         std::vector<Sale>(3));
    report.paint(200, 100);
    // Makes the third row's first column current; getrow() is 3 there, so its protect expression
    // yields 1.
    report.instance->columns->currentRow = 2;
    report.instance->columns->currentColumn = 1;
    const auto isEditable = [&](CVPoint point) {
        return rfInstanceFindEditableColumnAtPoint(*report.instance, point).has_value();
    };
    // The rectangle is listed first and covers the same point, yet must not keep the column from
    // being found.
    EXPECT_TRUE(isEditable({5, 5})) << "whatever is drawn behind it";
    EXPECT_FALSE(isEditable({5, 25})) << "protected";
    // Rows 1 and 2 are both protected; only being the current item makes this one editable.
    EXPECT_TRUE(isEditable({5, 45})) << "protected, but current";
    EXPECT_FALSE(isEditable({55, 5})) << "no tab stop";
    EXPECT_FALSE(isEditable({5, 85})) << "no row";
}

TEST(HitTest, FindsTheCellsOfAGrid) {
    const std::string objects = R"rf(header(height=0) detail(height=30) footer(height=0) summary(height=0)
column(band=detail id=1 name=name x="0" y="10" width="50" height="10" tabsequence=10)
column(band=detail id=2 name=city x="60" y="10" width="0" height="10")
compute(band=detail name=sum expression="1" x="70" y="10" width="50" height="10"))rf";
    // One report is made per case, because selected.mouse is part of the report's own options.
    struct Case {
        const char* selectsByMouse;
        CVPoint point; // the columns stand at 2, 54 and 56
        // Name of the object handed in as already pressed; it can change the answer, as the point
        // {20,5} finds "name" only when that is the pressed one.
        const char* pressed;
        // With selected.mouse on, points close to a cell's edge find nothing: {70,2} misses "sum",
        // which the same point finds when it is off.
        const char* found;
    };
    const Case cases[] = {
        {"yes", {70, 5}, "", "sum"},  {"yes", {70, 2}, "", ""},    {"no", {70, 2}, "", "sum"},
        {"yes", {58, 5}, "", ""},     {"yes", {20, 5}, "", ""},    {"yes", {20, 5}, "name", "name"},
        {"yes", {20, 5}, "city", ""}, {"no", {54, 5}, "name", ""}, {"no", {150, 5}, "name", ""},
    };
    for (const Case& test : cases) {
        PaintedReport report(objects, std::vector<Sale>(1),
                             "units=1 processing=1 selected.mouse=" + std::string(test.selectsByMouse));
        ASSERT_TRUE(report.instance);
        report.paint(200, 100);
        const RFGob* pressed = report.report().FindObjectByName(ShrFromUtf8(test.pressed));
        EXPECT_EQ(nameOf(rfGridObjectAtPoint(*report.instance, 0, test.point, pressed)), test.found)
            << test.point.x << "," << test.point.y << " " << test.pressed;
        // Of the objects found, only "name" has a tab stop, so a hit on "sum" must not offer
        // anything to edit.
        EXPECT_EQ(rfInstanceFindEditableColumnAtPoint(*report.instance, test.point, pressed).has_value(),
                  test.found == std::string("name"));
    }
}

// The header takes 20 of the 120 pixels and leaves 100 for rows of 20. Scrolled by 1000, the view
// starts at row 1000 / 20 = 50 and holds five rows, up to 54.
TEST(HitTest, FollowsTheScrolledRows) {
    PaintedReport report("header(height=20) detail(height=20) footer(height=0) summary(height=0) "
                         "column(band=detail id=1 name=name x=\"0\" y=\"0\" width=\"50\" height=\"20\" alignment=\"0\" "
                         "border=\"0\" color=\"0\" tabsequence=10)",
                         std::vector<Sale>(100));
    report.paint(100, 120, 1000);
    EXPECT_EQ(report.instance->view.firstRow, 50);
    EXPECT_EQ(report.instance->view.lastRow, 54);
    // The point is 25 below the header, so it lies at 1025 in the rows, which is row 51.
    EXPECT_EQ(rfInstanceHitTest(*report.instance, {5, 45}).row, 51);
    EXPECT_EQ(rfInstanceGetRowRect(*report.instance, 51), (CVRect{0, 40, 100, 60}));
    EXPECT_TRUE(rfInstanceGetRowRect(*report.instance, 55)) << "the one behind the view counts";
    EXPECT_FALSE(rfInstanceGetRowRect(*report.instance, 56));
    EXPECT_FALSE(rfInstanceGetRowRect(*report.instance, 49));

    // Deleting a row below the view moves nothing. The two deleted above it take 40 pixels away,
    // so the scroll position has to drop from 1000 to 960.
    for (const int row : {80, 10, 10})
        report.report().DeleteRow(row);
    EXPECT_EQ(report.instance->view.scrollY, 960) << "the same rows stay in view";
}

} // namespace
