/*
 * Checks how a grid sets its columns side by side and takes along the headings, summary fields and
 * drawings that belong to them. Grid builds a report from a definition, changes it through modify,
 * reads the definition back through ask and the painted places through place and places. The two
 * can differ on purpose: widths fitted to texts, hidden headings and breaks at sheets change what
 * is painted and leave the definition alone.
 */
#include "rf/engine/render/grid/grid_columns.h"

#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/render/grid/grid_scroll.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/layout/layout_service.h"
#include "tests/rf/layout/painted_report.h"

namespace {

constexpr const char* kGrid = "units=1 processing=1";
// City is defined before name but stands at 300, so the order must come from x. The headings are a
// little off their columns, and double is a computed field without an id.
constexpr const char* kObjects = R"rf(
header(height=20) detail(height=20) footer(height=20) summary(height=20)
column(band=detail id=2 name=city x="300" y="2" width="50" height="16" alignment="0" border="0" color="0")
column(band=detail id=1 name=name x="10" y="2" width="60" height="16" alignment="0" border="0" color="0")
compute(band=detail name=double expression="amount * 2" x="400" y="2" width="40" height="16" alignment="0" border="0"
        color="0")
text(band=header name=name_t text="Name" x="12" y="0" width="30" height="20" alignment="0" border="0" color="0")
text(band=header name=city_t text="City" x="290" y="0" width="45" height="20" alignment="0" border="0" color="0")
compute(band=summary name=all expression="sum(amount for all)" x="410" y="0" width="99" height="20" alignment="0"
        border="0" color="0")
)rf";

class Grid : public PaintedReport {
public:
    explicit Grid(const std::string& objects = kObjects, const std::string& settings = kGrid)
        : PaintedReport(objects, {}, settings) {}

    std::string ask(const std::string& question) {
        return ShrToUtf8(rfInstanceDescribe(*instance, ShrFromUtf8(question)));
    }
    void modify(const std::string& request) {
        const auto error = rfInstanceModify(*instance, ShrFromUtf8(request));
        EXPECT_FALSE(error) << request << ": " << ShrToUtf8(error.value_or(u""));
    }
    // Left edge and width as painted.
    std::string place(const char* name) {
        const RFGob& object = *report().FindObjectByName(ShrFromUtf8(name));
        return std::to_string(object.GetX(*instance, 0)) + "+" + std::to_string(object.GetWidth(*instance, 0));
    }
    std::string places(std::initializer_list<const char*> names) {
        std::string result;
        for (const char* name : names)
            result += (result.empty() ? "" : " ") + place(name);
        return result;
    }
    bool shows(const char* name) { return rfIsVisible(*instance, *report().FindObjectByName(ShrFromUtf8(name)), 0); }
};

TEST(GridColumns, StandSideBySideWithWhatBelongsToThem) {
    Grid grid;
    // The columns from left to right by id; the computed field comes as 1001.
    EXPECT_EQ(grid.ask("rowframe.table.gridcolumns"), "1\t2\t1001");
    // The first begins at 2 and each next one 2 after the end of the last: 2 + 60 + 2 = 64, 64 +
    // 50 + 2 = 116.
    EXPECT_EQ(grid.places({"name", "city", "double"}), "2+60 64+50 116+40");
    EXPECT_EQ(grid.places({"name_t", "city_t", "all"}), "2+60 64+50 116+40");
    EXPECT_EQ(grid.ask("city_t.x city_t.width"), "64\n50");
    EXPECT_EQ(grid.instance->contentWidth, 156);

    Grid form(kObjects, "units=1");
    EXPECT_EQ(form.ask("rowframe.table.gridcolumns"), "?");
    EXPECT_EQ(form.places({"name", "city", "city_t"}), "10+60 300+50 290+45") << "other styles are left alone";
}

TEST(GridColumns, FollowRequests) {
    Grid grid;
    grid.modify("name.width=100");
    EXPECT_EQ(grid.places({"name", "name_t", "city", "city_t", "double"}), "2+100 2+100 104+50 104+50 156+40");
    // 1 is left of the 2 where name begins, so city comes first and is then set to 2 itself.
    grid.modify("city.x=1");
    EXPECT_EQ(grid.ask("rowframe.table.gridcolumns"), "2\t1\t1001");
    EXPECT_EQ(grid.places({"city", "city_t", "name", "name_t", "all"}), "2+50 2+50 54+100 54+100 156+40");

    // A hidden column leaves no gap: double moves up to 2 + 50 + 2 = 54, and the content ends at
    // 94.
    grid.modify("name.visible=0");
    EXPECT_EQ(grid.ask("rowframe.table.gridcolumns"), "2\t1001");
    EXPECT_EQ(grid.places({"city", "double"}), "2+50 54+40");
    EXPECT_FALSE(grid.shows("name_t"));
    EXPECT_EQ(grid.ask("name_t.visible"), "1") << "its definition stays as it is";
    EXPECT_EQ(grid.instance->contentWidth, 94);
    grid.modify("name.visible=1");
    EXPECT_TRUE(grid.shows("name_t"));

    // Double closed up to 54 while name was hidden, which is where name had stood. Name comes back
    // behind it, so without city the order is double, name.
    grid.modify("destroy city");
    EXPECT_EQ(grid.ask("rowframe.table.gridcolumns"), "1001\t1");
    EXPECT_EQ(grid.places({"double", "name"}), "2+40 44+100");
    // One request can hold several commands. A grid without columns answers with an empty text,
    // not with the ? of other styles.
    grid.modify("destroy double destroy name");
    EXPECT_EQ(grid.ask("rowframe.table.gridcolumns"), "");
}

TEST(GridColumns, MoveTheirDrawingsOnceTheyStand) {
    const std::string mark = R"rf( rectangle(band=detail name=mark x="305" y="0" width="10" height="10" pen.style="0"
        pen.width="1" pen.color="0" brush.hatch="6" brush.color="0"))rf";
    Grid grid(kObjects + mark);
    EXPECT_EQ(grid.places({"city", "mark"}), "64+50 305+10") << "it was drawn for where it stands";
    // City goes from 64 to 104 and then to 2, so mark goes 40 to the right and 102 back: 305, 345,
    // 243.
    grid.modify("name.width=100");
    EXPECT_EQ(grid.places({"city", "mark"}), "104+50 345+10");
    grid.modify("city.x=1");
    EXPECT_EQ(grid.places({"city", "mark"}), "2+50 243+10");
}

// One header row: the column named like the text, else the rightmost that its left half touches, else the first.
// Several rows: the leftmost.
TEST(GridColumns, TakeTheObjectsOverThem) {
    const std::string detail = R"rf( detail(height=20)
column(band=detail id=1 name=name x="0" y="2" width="60" height="16" alignment="0" border="0" color="0")
column(band=detail id=2 name=city x="60" y="2" width="60" height="16" alignment="0" border="0" color="0")
column(band=detail id=3 name=amount x="120" y="2" width="60" height="16" alignment="0" border="0" color="0") )rf";
    const auto text = [](const char* name, int x, int width, const char* band = "header") {
        return "text(band=" + std::string(band) + " name=" + name + " text=\"\" x=\"" + std::to_string(x) +
               "\" y=\"0\" width=\"" + std::to_string(width) +
               "\" height=\"9\" alignment=\"0\" border=\"0\" color=\"0\")";
    };
    // city_t goes to the column of its name. total has the same place, but its left half from 70
    // to 125 touches city and amount, and it takes the right one, at 126. far touches none and
    // goes to the first.
    Grid one("header(height=20)" + detail + text("city_t", 70, 110) + text("total", 70, 110) + text("far", 900, 10));
    EXPECT_EQ(one.places({"city_t", "total", "far"}), "64+60 126+60 2+60");

    // With two rows the same text goes to city, the leftmost it touches. Only the lower one takes
    // the width of 60.
    Grid several("header[1](height=20) header[2](height=20)" + detail + text("above", 70, 110, "header[1]") +
                 text("below", 70, 110, "header[2]"));
    EXPECT_EQ(several.places({"above", "below"}), "64+110 64+60") << "upper rows keep their widths";
}

TEST(GridColumns, AreAsWideAsTheirTexts) {
    const std::string longText(40, 'W');
    // In mode 0 the width stays as given, 1 and 3 only widen, 2 also shrinks.
    for (const int mode : {0, 1, 2, 3}) {
        Grid grid;
        grid.modify("name.width.autosize=" + std::to_string(mode));
        grid.add({"a", "Bremen", 1});
        grid.layOut(600, 300);
        EXPECT_EQ(grid.place("name"), "2+60") << "never narrower than defined";

        grid.instance->columns->primary.PutItem(0, 1, RFValueView::ofText(ShrFromUtf8(longText)));
        rfInstanceRowsChanged(*grid.instance, {RFRowsChange::itemChanged, 0, 1});
        grid.layOut(600, 300);
        const RFGob& name = *grid.report().FindObjectByName(u"name");
        const int wide = name.GetWidth(*grid.instance, 0);
        EXPECT_EQ(wide > 200, mode != 0) << mode;
        EXPECT_EQ(grid.place("name_t"), "2+" + std::to_string(wide));
        EXPECT_EQ(grid.place("city"), std::to_string(wide + 4) + "+50") << mode;
        EXPECT_EQ(grid.ask("name.width"), "60");

        grid.instance->columns->primary.PutItem(0, 1, RFValueView::ofText(u"b"));
        rfInstanceRowsChanged(*grid.instance, {RFRowsChange::replaced});
        grid.layOut(600, 300);
        EXPECT_EQ(name.GetWidth(*grid.instance, 0), mode == 2 ? 60 : wide) << "only the second way shrinks";
        // A width that is given replaces the one that was measured, in all four modes.
        grid.modify("name.width=70");
        EXPECT_EQ(grid.place("name"), "2+70");
    }
}

TEST(GridColumns, FitTheRowsInViewAndOnPaperAllRows) {
    for (const int mode : {1, 2, 3}) {
        Grid grid;
        grid.modify("name.width.autosize=" + std::to_string(mode));
        // The wide text is in row 50, 1000 pixels down with rows of 20, and so out of view at the
        // top.
        for (int row = 0; row < 100; ++row)
            grid.add({row == 50 ? std::string(40, 'W') : "a"});
        const auto isWideAt = [&](int firstRow) {
            grid.paint(600, 300, firstRow * 20);
            return grid.place("name") != "2+60";
        };
        // The calls depend on each other. At the top only mode 3, which looks at all rows, is
        // wide. Once row 50 has been in view all three are wide; back at the top mode 1 keeps that
        // width and mode 2 gives it up.
        EXPECT_EQ(isWideAt(0), mode == 3) << mode;
        EXPECT_TRUE(isWideAt(45)) << mode;
        EXPECT_EQ(isWideAt(0), mode != 2) << mode;
        grid.beginPrinting();
        EXPECT_TRUE(isWideAt(0)) << mode;
    }
}

TEST(GridColumns, TakeTheWidthThatAnExpressionGives) {
    Grid grid;
    grid.modify("name.width='60\tif(rowcount() > 0, 90, 60)'");
    grid.add({"a"});
    grid.layOut(600, 300);
    EXPECT_EQ(grid.places({"name", "name_t", "city"}), "2+90 2+90 94+50");
    // The plain value before the tab has become 90, the result of the expression for one row.
    EXPECT_EQ(grid.ask("name.width"), "\"90\tif(rowcount() > 0, 90, 60)\"");
}

TEST(GridColumns, AreTheWayOfTheTabKeyUntilAnotherIsGiven) {
    const std::string columns = R"rf(detail(height=20)
column(band=detail id=1 name=name x="0" y="2" width="60" height="16" tabsequence=7)
column(band=detail id=3 name=amount x="60" y="2" width="60" height="16" tabsequence=0)
column(band=detail id=2 name=city x="120" y="2" width="60" height="16" tabsequence=3) )rf";
    const std::string question = "name.tabsequence amount.tabsequence city.tabsequence";
    Grid grid(columns);
    // The given 7, 0 and 3 are replaced by steps of 10 from left to right; a column with 0 stays
    // out.
    EXPECT_EQ(grid.ask(question), "10\n0\n20");
    grid.modify("city.x=0");
    EXPECT_EQ(grid.ask(question), "20\n0\n10");
    // A number given by request ends the automatic order, and the new width that lays the columns
    // out again leaves it alone.
    grid.modify("city.tabsequence=30 name.width=70");
    EXPECT_EQ(grid.ask(question), "20\n0\n30");

    Grid withButton(columns + R"rf(button(band=footer text="OK" x="0" y="0" width="9" height="9" tabsequence=5))rf");
    EXPECT_EQ(withButton.ask(question), "7\n0\n3");
}

TEST(GridColumns, AreMovedWithTheirPlaceInTheTabOrder) {
    struct Case {
        // Both count places from 0, not ids. A before of 3 means behind the last, so {0, 1} and
        // {2, 3} change nothing, and there is no column 3 to move.
        int column, before;
        const char* columns; // empty: nothing moves
    };
    const Case cases[] = {{0, 0, ""},           {0, 1, ""},           {2, 3, ""},           {3, 0, ""},
                          {0, 2, "2\t1\t1001"}, {0, 3, "2\t1001\t1"}, {2, 0, "1001\t1\t2"}, {1, 0, "2\t1\t1001"}};
    for (const Case& test : cases) {
        Grid grid;
        grid.modify("name.tabsequence=3 city.tabsequence=4");
        const std::string before = grid.ask("rowframe.table.gridcolumns");
        const bool moves = *test.columns != 0;
        EXPECT_EQ(rfLayoutOf(grid.report().instance).gridColumns->move(test.column, test.before), moves);
        EXPECT_EQ(grid.ask("rowframe.table.gridcolumns"), moves ? test.columns : before);
        // The places are compared as texts. With double first, city is at 106 and name at 44, and
        // 106 sorts before 44; the check for a leading 2 rules that out.
        const bool isCityFirst = grid.place("city") < grid.place("name") && grid.place("city")[0] == '2';
        EXPECT_EQ(grid.ask("name.tabsequence city.tabsequence"), !moves ? "3\n4" : isCityFirst ? "20\n10" : "10\n20");
        EXPECT_EQ(grid.place("city"), grid.place("city_t"));
        EXPECT_EQ(grid.report().headers[0]->objects[0]->name == u"city_t", moves && isCityFirst)
            << "the headings stand in the order of their columns";
    }
}

TEST(GridColumns, BeginAtTheEdgeAfterScrolling) {
    Grid grid; // columns begin at 0, 62 and 114; the last ends at 1016
    grid.modify("double.width=900");
    grid.layOut(300, 200);
    using enum RFSidewaysScroll;
    struct Case {
        int position;
        RFSidewaysScroll scroll;
        int usual, amount;
    };
    // A line goes to the nearest column start in its direction and a page to the farthest, as long
    // as that is within 300; otherwise the usual amount counts. The last position is 1016 + 2 -
    // 300 = 718, so a line to the right from 700 gives 18.
    const Case cases[] = {
        {0, lineRight, 37, 62},    {62, lineRight, 37, 52},     {114, lineRight, 37, 37},    {700, lineRight, 37, 18},
        {718, lineRight, 37, 0},   {0, lineLeft, -37, 0},       {62, lineLeft, -37, -62},    {114, lineLeft, -37, -52},
        {700, lineLeft, -37, -37}, {0, pageRight, 300, 114},    {114, pageRight, 300, 300},  {600, pageRight, 300, 118},
        {718, pageRight, 300, 0},  {718, pageLeft, -300, -300}, {114, pageLeft, -300, -114}, {0, pageLeft, -300, 0},
        {114, leftEnd, 0, -114},   {114, rightEnd, 0, 604},
    };
    for (const Case& test : cases) {
        grid.instance->view.scrollX = test.position;
        EXPECT_EQ(rfGridScrollAmount(*grid.instance, test.scroll, false, test.usual), test.amount)
            << test.position << " " << int(test.scroll);
    }
}

TEST(GridColumns, AreNotCutByTheEdgesOfSheets) {
    struct Case {
        int sheetWidth;
        std::vector<int> lefts; // of the columns, which are 60, 50 and 40 wide
        int contentWidth;
    };
    // A column that would cross the end of a sheet begins 2 after it. With 155, double would end
    // at 156 and goes to 157. With 55, name is cut anyway and stays; city would cross 110 and goes
    // to 112, double would cross 165 and goes to 167. A width of 0 means no breaks.
    const Case cases[] = {{0, {2, 64, 116}, 156},
                          {156, {2, 64, 116}, 156},
                          {155, {2, 64, 157}, 197},
                          {100, {2, 102, 154}, 194},
                          {55, {2, 112, 167}, 207}}; // the first is wider than a sheet
    Grid grid;
    for (const Case& test : cases) {
        // Each call starts from the unbroken places, not from those of the call before.
        rfLayoutOf(grid.report().instance).gridColumns->breakAtSheets(test.sheetWidth);
        std::vector<int> lefts;
        for (const char16_t* name : {u"name", u"city", u"double"})
            lefts.push_back(rfObjectRowX(*grid.instance, *grid.report().FindObjectByName(name), 0));
        EXPECT_EQ(lefts, test.lefts) << test.sheetWidth;
        EXPECT_EQ(rfObjectRowX(*grid.instance, *grid.report().FindObjectByName(u"city_t"), 0), test.lefts[1]);
        EXPECT_EQ(grid.instance->contentWidth, test.contentWidth) << test.sheetWidth;
        EXPECT_EQ(grid.ask("city.x double.x"), "64\n116") << "the definition stays as it is";
    }
}

TEST(GridColumns, SurviveWritingAndReading) {
    Grid grid;
    // The places that the grid has set are part of what is written, so arranging them again must
    // change nothing.
    const std::string written = grid.ask("rowframe.syntax");
    std::u16string error;
    const auto again = rfCompile(ShrFromUtf8(written), error);
    ASSERT_TRUE(again) << ShrToUtf8(error);
    EXPECT_EQ(ShrToUtf8(rfInstanceDescribe(*again, u"rowframe.syntax")), written);
}

} // namespace
