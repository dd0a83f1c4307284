// What is drawn between and behind the objects: the grounds of bands, the lines of grids and those between pages.
#include "tests/rf/layout/painted_report.h"

namespace {

constexpr CVColor kRed = cvRgb(255, 0, 0), kBlue = cvRgb(0, 0, 255);
const CVColor kFace = GetSysColor(CVSystemColor::buttonFace), kShadow = GetSysColor(CVSystemColor::buttonShadow);

// The rows begin at 11, below the header and its line; the columns end at 40 and 80.
PaintedReport grid(const std::string& settings, const std::string& more = "") {
    // A row takes 10 pixels and its line is the last of them: 11 to 20, 21 to 30, 31 to 40, then
    // the summary from 41 to 50.
    return PaintedReport(R"(header(height=10) detail(height=10) footer(height=0) summary(height=10)
        column(band=detail id=2 name=city x="2" y="0" width="38" height="9" color="16777215")
        column(band=detail id=1 name=name x="42" y="0" width="38" height="9" color="16777215")
        text(band=summary text="" x="2" y="0" width="38" height="9") )" +
                             more,
                         {{"a", "Bremen"}, {"b", "Bremen"}, {"c", "Wien"}}, "units=1 processing=1 " + settings);
}

// In definitions red is the lowest byte of a colour, so 255 is kRed. The line of a column is its
// last pixel, at 39 and 79. It runs through header and rows and is missing in the summary.
TEST(GridLines, EndRowsAndColumns) {
    const CVPicture picture = grid("grid.color=255").paint(100, 80);
    expectPixels(picture,
                 {{{20, 10}, kRed}, {{20, 20}, kRed}, {{20, 21}, kWhite}, {{79, 40}, kRed}, {{80, 40}, kWhite}},
                 "rows");
    expectPixels(picture, {{{39, 0}, kRed}, {{39, 35}, kRed}, {{79, 15}, kRed}, {{0, 15}, kWhite}}, "columns");
    expectPixels(picture, {{{39, 45}, kWhite}, {{20, 50}, kRed}, {{39, 55}, kWhite}}, "the summary is not divided");
}

// The point lies on the line under row 0, so only lines between rows are tested: they show without
// a setting and for 2, not for 1 and 3. On the ground of the last case the line is kShadow instead
// of kFace.
TEST(GridLines, AreShownWhereAskedAndStandOut) {
    const std::pair<const char*, CVColor> cases[] = {{"", kFace},
                                                     {"grid.lines=1", kWhite},
                                                     {"grid.lines=2", kFace},
                                                     {"grid.lines=3", kWhite},
                                                     {"color=67108864", kShadow}};
    for (const auto& [settings, color] : cases)
        expectPixels(grid(settings).paint(100, 80), {{{20, 20}, color}}, settings);
}

// The first column begins at 16 and ends at 54, the second begins 16 pixels behind it.
TEST(GridLines, OfOpenGridsStandBetweenRowsAlone) {
    const CVColor pale = GetSysColor(CVSystemColor::scrollBar);
    // The second column runs from 70 to 108. At y 20 the line passes through the gap at 60 and is
    // missing outside the columns, at 5 and 115. Within the row, the last pixels of both columns,
    // 53 and 107, stay white.
    expectPixels(grid("grid.lines=4").paint(120, 80), {{{30, 10}, kBlack},
                                                       {{30, 20}, pale},
                                                       {{60, 20}, pale},
                                                       {{107, 20}, pale},
                                                       {{5, 20}, kWhite},
                                                       {{115, 20}, kWhite},
                                                       {{53, 15}, kWhite},
                                                       {{107, 15}, kWhite}});
}

// Rows 0 and 1 both hold Bremen, so the city column has no line between them at 20, though the
// name column has. Before Wien, at 30, the line is there again.
TEST(GridLines, DoNotCutOffRepeatedValues) {
    expectPixels(grid("grid.color=255", "sparse(names=\"city\")").paint(100, 80),
                 {{{20, 20}, kWhite}, {{60, 20}, kRed}, {{20, 30}, kRed}, {{20, 40}, kRed}});
}

// Each header is 10 high with a line below it, at 10, 21 and 32. Above the compute the line at 21
// gives way to the red ground, which joins the second header to the third. Above the column all
// three lines stand.
TEST(GridLines, LeaveTheHeadingOfATotalWhole) {
    const CVPicture picture =
        PaintedReport(
            R"(header[1](height=10 color="255") header[2](height=10 color="255") header[3](height=10 color="255")
        detail(height=10) footer(height=0) summary(height=0)
        column(band=detail id=1 name=name x="2" y="0" width="38" height="9" color="16777215")
        compute(band=detail expression="1" x="42" y="0" width="38" height="9" color="16777215"))",
            {{"a"}}, "units=1 processing=4")
            .paint(100, 80);
    expectPixels(picture, {{{20, 10}, kFace},
                           {{60, 10}, kFace},
                           {{20, 21}, kFace},
                           {{60, 21}, kRed},
                           {{20, 32}, kFace},
                           {{60, 32}, kFace}});
}

TEST(Bands, HaveTheirGroundsAndRows) {
    // Header and footer take 20 of the 50 pixels, which leaves room for a, b and c. The header is
    // red for a, the first row shown, and the footer for c, the last one shown, although d
    // follows. Row c shows its selection instead of its ground.
    PaintedReport report(R"x(header(height=10 color="0~tif(name = 'a', 255, 0)") summary(height=0)
        detail(height=10 color="0~tif(name = 'b', 16711680, 536870912)") footer(height=10 color="0~tif(name = 'c', 255, 0)"))x",
                         {{"a"}, {"b"}, {"c"}, {"d"}});
    report.instance->columns->primary.layout(2).isSelected = true;
    expectPixels(report.paint(50, 50), {{{5, 5}, kRed},
                                        {{5, 15}, kWhite},
                                        {{5, 25}, kBlue},
                                        {{5, 35}, GetSysColor(CVSystemColor::highlight)},
                                        {{5, 45}, kRed}});
}

TEST(Bands, HeadersMayLeaveNumbersOut) {
    expectPixels(
        PaintedReport("header(height=10) header[30000](height=10 color=\"255\") detail(height=10)").paint(50, 50),
        {{{5, 5}, kWhite}, {{5, 15}, kRed}});
}

TEST(Bands, WithoutHeightShowNothing) {
    // The group headers take 0 to 9 and 10 to 19, and the rows below them have no height. The
    // points are the last pixels of those headers, just above the rows.
    const CVPicture picture = PaintedReport(R"(header(height=0) detail(height=0) footer(height=0) summary(height=0)
        group(level=1 header.height=10 trailer.height=0 by=("city"))
        column(band=detail id=1 x="2" y="0" width="38" height="9" border="2"))",
                                            {{"a", "Bremen"}, {"b", "Wien"}}, "units=1 hidegrayline=yes")
                                  .paint(100, 30);
    expectPixels(picture, {{{20, 9}, kWhite}, {{20, 19}, kWhite}});
}

TEST(Bands, ALineShowsWhereGroupsGoOnToAnotherPage) {
    const auto lines = [](const std::string& group, const std::string& settings) {
        PaintedReport report("header(height=0) detail(height=10) footer(height=0) summary(height=0) " + group,
                             std::vector<Sale>(12, {"a", "Bremen"}), "units=1 " + settings);
        // The area is one pixel wide, so the count is the number of lines. Twelve rows of one
        // group take 130 pixels with their header, more than the 50 of the view.
        return countPixels(report.paint(50, 50, 20), {5, 0, 6, 50}, kShadow);
    };
    const std::string group = R"(group(level=1 header.height=10 trailer.height=0 by=("city")))";
    EXPECT_EQ(lines(group, ""), 1);
    EXPECT_EQ(lines(group, "hidegrayline=yes"), 0);
    EXPECT_EQ(lines("", ""), 0);
}

} // namespace
