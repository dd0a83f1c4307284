// Bands that take the height of what stands in them, and objects that close the gaps.
#include "rf/engine/objects/column.h"
#include "rf/engine/render/geometry.h"
#include "tests/rf/layout/painted_report.h"

namespace {

// Goes between other attributes, hence the space at both ends.
const std::string kLook =
    R"( font.face="DejaVu Sans" font.height="-9" alignment="0" border="0" color="0" background.mode="1" )";

// The caller gives id, place and size; the band, the look and the closing parenthesis are added
// here.
std::string column(const std::string& more) {
    return "column(band=detail " + more + kLook + "tabsequence=10) ";
}

TEST(Growing, RowsTakeTheHeightOfTheirTexts) {
    PaintedReport report("header(height=0) detail(height=20 height.autosize=yes) footer(height=0) summary(height=0) " +
                             column("id=1 x=\"0\" y=\"0\" width=\"100\" height=\"14\" height.autosize=yes"),
                         {{"short"}, {"a text that needs several lines in a column as narrow as this one"}, {"short"}});
    ASSERT_TRUE(report.instance);
    report.layOut(200, 300);
    // The line height comes from the font in use, so the expectations hold whatever it measures.
    const int line = report.instance->columns->columns[1].object->GetFont(*report.instance).metrics().height;
    // The band is 20 high and the column 14, which leaves 6 below it. A line of 15 would give 21;
    // one of 14 or less leaves the row at 20.
    EXPECT_EQ(report.row(0).height, std::max(20, line + 6)) << "the space below stays";
    EXPECT_GE(report.row(1).height, 4 * line + 6);
    // Without the space below, a grown row is made of whole lines.
    EXPECT_EQ((report.row(1).height - 6) % line, 0);
    EXPECT_EQ(report.row(2).top, report.row(1).top + report.row(1).height);
}

TEST(Growing, ObjectsSlideUpAndLeft) {
    struct Case {
        const char* what;
        const char* above;
        const char* sliding;
        int32_t x, y; // of an object that stands at 120, 60
    };
    // An empty text that sizes itself has no height, and what slides up lands on its top: from 60
    // to 10. With directlyabove a text from 0 to 80 does not count for an object at 120, with
    // allabove it does. To the left the gap of 30 is kept: 90 to 120 becomes 10 to 40.
    const Case cases[] = {
        {"an empty text above", "x=\"120\" y=\"10\" width=\"80\" height=\"30\" height.autosize=yes",
         "slideup=directlyabove", 120, 10},
        {"another one beside it", "x=\"0\" y=\"10\" width=\"80\" height=\"30\" height.autosize=yes",
         "slideup=directlyabove", 120, 60},
        {"any above", "x=\"0\" y=\"10\" width=\"80\" height=\"30\" height.autosize=yes", "slideup=allabove", 120, 10},
        {"one that keeps its height", "x=\"120\" y=\"10\" width=\"80\" height=\"30\"", "slideup=directlyabove", 120,
         60},
        {"an empty text at its left", "x=\"10\" y=\"60\" width=\"80\" height=\"20\"", "slideleft=yes", 40, 60},
    };
    for (const Case& test : cases) {
        PaintedReport report(
            "header(height=0) detail(height=90) footer(height=0) summary(height=0) " +
                column(std::string("id=1 ") + test.above) +
                column(std::string("id=2 x=\"120\" y=\"60\" width=\"80\" height=\"20\" ") + test.sliding),
            {{""}});
        ASSERT_TRUE(report.instance) << test.what;
        report.layOut(300, 300);
        const RFGob& object = *report.instance->columns->columns[2].object;
        const RFRect rect = rfObjectRowRect(*report.instance, object, 0);
        EXPECT_EQ(rect.left, test.x) << test.what;
        EXPECT_EQ(rect.top, test.y) << test.what;
    }
}

TEST(Growing, SurvivesAbsurdSizes) {
    for (const char* height : {"2000000000", "-5", "0"}) {
        PaintedReport report(
            "header(height=0) detail(height=" + std::string(height) + ") footer(height=0) " + "summary(height=0) " +
                column("id=1 x=\"2000000000\" y=\"-2000000000\" width=\"2000000000\" height=\"2147483647\"") +
                column("id=2 x=\"0\" y=\"0\" width=\"-40\" height=\"-40\"") +
                column("id=2 x=\"0\" y=\"0\" width=\"400\" height=\"40\" font.height=\"-20000\""),
            std::vector<Sale>(200, {"name", "city"}));
        // A size may be refused while the report is built; then there is nothing to paint.
        if (!report.instance)
            continue;
        report.paint(100, 100);
        // Scrolled a million down, far from the top of the first row.
        report.paint(100, 100, 1000000);
        EXPECT_LE(report.instance->pages.count(), 200000) << height;
    }
}

} // namespace
