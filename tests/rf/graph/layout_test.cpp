// Where the parts of a chart and its texts go.
#include "tests/platform/drawing.h"
#include "tests/rf/graph/drawn_chart.h"

#include <gtest/gtest.h>

#include <set>

namespace {

using Type = BGRGraphType;

// gtest prints an array element by element, so comparing arrays makes a failure show left, top,
// right and bottom of both rectangles.
std::array<int, 4> edgesOf(const CVRect& rect) {
    return {rect.left, rect.top, rect.right, rect.bottom};
}

// The categories whose labels are found along a row of pixels.
std::set<int> labelsIn(const DrawnChart& chart, int y) {
    // Every pixel of the row is asked for its object, so a wide label is hit many times and the
    // set keeps its category once. A row that misses the labels gives an empty set, so callers
    // must pass a height at which labels stand.
    std::set<int> found;
    for (int x = 0; x < chart.graph.size.width; x++)
        if (const BGRClickedObject hit = chart.graph.GetClickedObject({x, y}); hit.kind == BGRObjectKind::category)
            found.insert(hit.point);
    return found;
}

// The margins are 32 and 24 pixels, and the strip of the missing title ends at 4 + 19.
TEST(GraphLayout, TheLegendTakesItsRoomFromTheBody) {
    DrawnChart chart(Type::column, {{1}, {2}});
    chart.graph.legend.position = BGRLegendPlace::left;
    chart.draw();
    // The first draw serves to measure the legend's text; the expected rectangles below are built
    // from that measure, so the test holds for fonts of other sizes.
    const CVSize text = chart.layout().extentOf(BGRText::legend);
    // Two series make two rows, each as high as the text plus a tenth in whole pixels, and 40 more
    // around them. With a text 15 high that is 2 * (15 + 1) + 40 = 72, and (300 - 72) / 2 = 114
    // centres the box in the chart's height.
    const int width = text.width + 11 + 40, height = 2 * (text.height + text.height / 10) + 40,
              top = (300 - height) / 2;
    // At the sides the body begins 10 pixels from the legend: a legend from 10 to 10 + width moves
    // the body's left edge to 20 + width. Above and below the distance is 8, as from 55 to 63 or
    // from 260 to 268.
    const struct {
        BGRLegendPlace place;
        CVRect legend, body;
    } cases[] = {
        {BGRLegendPlace::none, {}, {10, 39, 390, 284}},
        {BGRLegendPlace::left, CVRect::at(10, top, width, height), {20 + width, 39, 390, 284}},
        {BGRLegendPlace::right, CVRect::at(380 - width, top, width, height), {10, 39, 370 - width, 284}},
        {BGRLegendPlace::top, {20, 31, 380, 55}, {10, 63, 390, 292}},
        {BGRLegendPlace::bottom, {20, 268, 380, 292}, {10, 39, 390, 260}},
    };
    for (const auto& test : cases) {
        chart.graph.legend.position = test.place;
        chart.draw();
        EXPECT_EQ(edgesOf(chart.layout().area(BGRArea::legend)), edgesOf(test.legend)) << int(test.place);
        EXPECT_EQ(edgesOf(chart.layout().area(BGRArea::body)), edgesOf(test.body)) << int(test.place);
    }
    // The loop ends with the legend at the bottom, so a place is still set here. With a single
    // series left the legend's area must be empty all the same.
    chart.graph.DeleteSeries(2);
    chart.draw();
    EXPECT_TRUE(chart.layout().area(BGRArea::legend).isEmpty());
}

// They need their room beside a 3-D chart only where they are written there.
TEST(GraphLayout, NamesThatTheLegendHasTakeNoRoomAtTheDepth) {
    for (const std::u16string name : {u"Bath", u"Wholesale, Asia and Pacific"})
        for (const auto place : {BGRLegendPlace::none, BGRLegendPlace::top}) {
            DrawnChart chart(Type::column3D, {{5, 9}});
            const RFValue category = RFValueView::ofText(u"c1");
            chart.series(chart.graph.appendSeries(name)).InsertItemValues(0, &category, RFValueView::ofNumber(8));
            chart.graph.legend.position = place;
            chart.draw();
            // The short name is written at the depth in both cases, the long one only when no
            // legend shows it.
            const bool isWritten = place == BGRLegendPlace::none || name == u"Bath";
            EXPECT_EQ(chart.layout().hasSeriesNames, isWritten) << ShrToUtf8(name);
            // A right edge beyond 360 in a chart 400 wide means that no strip was kept free for
            // names beside the box.
            EXPECT_EQ(chart.layout().frame().right > 360, !isWritten) << ShrToUtf8(name);
            // Each place that shows the name counts once: "Bath" is found twice with a legend on
            // top and once without, the long name once either way.
            EXPECT_EQ(std::ranges::count(chart.texts(), ShrToUtf8(name)), isWritten + (place == BGRLegendPlace::top));
        }
}

TEST(GraphLayout, NamesOfTwoLinesStayInTheLegendAndHideNoOthers) {
    for (const auto place : {BGRLegendPlace::right, BGRLegendPlace::bottom, BGRLegendPlace::top})
        for (const int count : {3, 24}) {
            DrawnChart chart(Type::solidColumn, std::vector<std::vector<double>>(size_t(count), {1}));
            chart.graph.legend.position = place;
            for (int number = 1; number <= count; number++)
                chart.series(number).label = u"Up\r\nin " + ShrIntegerText(number);
            chart.draw();
            const CVRect box = chart.layout().area(BGRArea::legend);
            // Three names keep their two lines at each of the places. Of 24 names only the legend
            // on the right does so; in a row above or below the chart they lose the line break.
            const bool hasRoom = count == 3 || place == BGRLegendPlace::right;
            int shown = 0;
            // The scene holds the texts of the whole chart, so those of the legend are picked by
            // how they begin. That works because no other text here starts with "Up".
            for (const BGRPlacedText& text : chart.graph.drawRoot->scene().texts()) {
                if (!text.shown.text.starts_with(u"Up"))
                    continue;
                const CVRect block = zivBoundsOf(text.lettering->cornersOf(text.shown.text, text.at, text.alignment));
                EXPECT_TRUE(block.top >= box.top && block.bottom <= box.bottom) << int(place) << " " << count;
                EXPECT_EQ(text.shown.text.find(u'\n') != std::u16string::npos, hasRoom) << int(place);
                shown++;
            }
            // Without this count the checks in the loop would also pass for a legend that had
            // dropped some of its names.
            EXPECT_EQ(shown, count) << int(place);
        }
}

TEST(GraphLayout, ALongNameStandsOnOneLineWithShortOnes) {
    DrawnChart chart(Type::column, {{1}, {2}, {3}});
    chart.graph.legend.position = BGRLegendPlace::bottom;
    chart.series(2).label = u"Over the hills and far away";
    chart.draw();
    EXPECT_EQ(chart.layout().legend.rows, 1);
    EXPECT_TRUE(chart.layout().legend.isWhole);
    std::vector<CVRect> names;
    // A text belongs to the legend if its anchor point lies in the legend's area; its bounds are
    // then taken from its corners, since the anchor alone does not tell how far it reaches.
    for (const BGRPlacedText& text : chart.graph.drawRoot->scene().texts())
        if (chart.layout().area(BGRArea::legend).contains(text.at))
            names.push_back(zivBoundsOf(text.lettering->cornersOf(text.shown.text, text.at, text.alignment)));
    // The lines below index three names, so a wrong count has to stop the test here.
    ASSERT_EQ(names.size(), 3u);
    EXPECT_TRUE(names[0].right < names[1].left && names[1].right < names[2].left && names[2].right < 400);
}

TEST(GraphLayout, TheFrameLeavesRoomForLabels) {
    for (const Type type : {Type::column, Type::line}) {
        DrawnChart chart(type, {{10, 47}});
        chart.graph.categoryAxis.primaryLine = BGRLineStyle::none;
        chart.draw();
        const int labels = chart.layout().extentOf(BGRText::valueLabels).width;
        // If the labels had no width, the expected left edge of 22 + labels would also fit a frame
        // that leaves them no room.
        EXPECT_GT(labels, 10);
        // The left edge moves with the width of the value labels, while top and bottom are the
        // same for both types. The frame of a line chart ends 10 pixels further left than that of
        // a column chart, at 374 instead of 384.
        EXPECT_EQ(edgesOf(chart.layout().frame()), edgesOf({22 + labels, 39, type == Type::column ? 384 : 374, 278}));
    }
}

TEST(GraphLayout, AxesChangeSidesWithTheView) {
    DrawnChart chart(Type::column3D, {{10, 47}});
    chart.graph.SetElevation(-20);
    chart.graph.SetRotation(20);
    chart.draw();
    const BGRLayout& layout = chart.layout();
    // With both angles turned this way the strips change sides: the horizontal plane touches the
    // frame from above, the vertical plane from the right and the floor from the left. Shared
    // edges are compared, so a gap of one pixel would fail too.
    EXPECT_EQ(layout.area(BGRArea::horizontalPlane).bottom, layout.frame().top);
    EXPECT_EQ(layout.area(BGRArea::verticalPlane).left, layout.frame().right);
    EXPECT_EQ(layout.area(BGRArea::floor).right, layout.frame().left);
}

TEST(GraphLayout, TheNameOfASeriesAxisStandsInTheStripOfItsLabels) {
    DrawnChart chart(Type::column3D, {{1e9}});
    chart.graph.valueAxis.title = u"Value";
    chart.series(1).label = u"One of the longest names";
    chart.draw();
    // The width is taken before the axis has a name. The long name of the series has already
    // claimed a strip by then, and the axis title must fit into it without narrowing the frame.
    const int width = chart.layout().frame().width();
    chart.graph.seriesAxis.title = u"Regions";
    chart.draw();
    EXPECT_EQ(chart.layout().frame().width(), width);
}

TEST(GraphLayout, NamesBesideFlatBarsMayTakeTwoThirds) {
    DrawnChart chart(Type::bar, {{1, 2}});
    chart.graph.size.width = 150;
    chart.graph.categoryAxis.title = u"Region";
    chart.graph.categoryAxis.titleText.font.height = 40;
    chart.graph.categoryAxis.titleText.isAutoSized = false;
    // A label of 200 letters would fill the 150 pixels of the chart many times over, so the limit
    // on the strip, not the text, decides how wide it gets.
    chart.graph.categories.SetAt(1, RFValueView::ofText(std::u16string(200, u'm')));
    chart.draw();
    const BGRLayout& layout = chart.layout();
    // Labels and axis title count together against the limit. If they share 120 pixels with the
    // frame and the label distance, they may take 80 of them; the tolerance of 2 is for rounding.
    const int names = layout.area(BGRArea::verticalPlane).width() + layout.area(BGRArea::verticalTitle).width();
    const int all = names + layout.frame().width() + layout.labelDistance();
    EXPECT_NEAR(names, all * 2 / 3, 2);
}

TEST(GraphLayout, ALongTitleShrinksAndGrowsBack) {
    DrawnChart chart(Type::pie, {});
    // No border and no data are there to add ink of their own, so the bounds of the ink can be
    // read as those of the title.
    chart.graph.border = 0;
    chart.graph.title = u"A title that is far too long for a chart of this width, and even for two whole lines of it";
    const CVRect ink = inkOf(chart.draw());
    EXPECT_LT(chart.graph.titleText.font.height, 22);
    // The title keeps the margin of 32 on both sides of 400 pixels, and must still use more than
    // 280 of the 336 between them, so shrinking it too far fails as well.
    EXPECT_TRUE(ink.left >= 32 && ink.right <= 368 && ink.width() > 280);
    chart.graph.title = u"Short";
    chart.draw();
    // The height shrunk for the long title must not become the starting point of the next draw; a
    // short title gets the full 22 again.
    EXPECT_EQ(chart.graph.titleText.font.height, 22);
}

TEST(GraphLayout, BarsShareTheirAxis) {
    const struct {
        Type type;
        int overlap;
        double width, group;
    } cases[] = {{Type::column, 0, 300 / 10., 60},
                 {Type::column, 50, 300 / 8.5, 53},
                 {Type::stackedColumn, 0, 300 / 7., 42},
                 {Type::solidColumn, 0, 30, 60}};
    for (const auto& test : cases) {
        DrawnChart chart(test.type, {{1, 2, 3}, {1, 2, 3}});
        chart.graph.SetOverlap(test.overlap);
        const BGRBarGeometry bars(chart.graph);
        EXPECT_DOUBLE_EQ(bars.zivBarWidth(300), test.width);
        // One step is a group and a gap, the gaps being a quarter each of what the groups leave:
        // 60 + (300 - 180) / 4 = 90 in the first case, 42 + (300 - 126) / 4 = 85.5 for the stack.
        EXPECT_DOUBLE_EQ(bars.zivCategoryStep(300), test.group + (300 - 3 * test.group) / 4);
        EXPECT_EQ(bars.Get3DObjectDepth({0, 0, 300, 9}), test.type == Type::solidColumn ? 10 : 0);
    }
}

TEST(GraphLayout, LabelsTakeTurns) {
    DrawnChart few(Type::column, {{1, 2, 3, 4, 5, 6, 7}});
    few.graph.categoryAxis.labelEveryN = 3;
    few.draw();
    EXPECT_EQ(labelsIn(few, few.layout().frame().bottom + 12), (std::set{1, 4, 7}));

    // Every twelfth of 300 points leaves the 25 candidates 1, 13, 25 up to 289. The chart may drop
    // some for want of room, but those it shows must still be candidates, hence the remainder of
    // 1.
    DrawnChart years(Type::line, {std::vector<double>(300, 1)});
    years.graph.categoryAxis.labelEveryN = 12;
    years.draw();
    const std::set<int> months = labelsIn(years, years.layout().frame().bottom + 16);
    EXPECT_GE(months.size(), 5u);
    for (const int month : months)
        EXPECT_EQ(month % 12, 1) << month;

    // No interval is set here, so the chart has to thin out 300 labels itself. The angles are
    // tenths of a degree: level, 45, 90 and 315 degrees.
    for (const int escapement : {0, 450, 900, 3150}) {
        DrawnChart many(Type::line, {std::vector<double>(300, 1)});
        many.graph.categoryAxis.labelText.font.escapement = escapement;
        many.draw();
        const size_t shown = labelsIn(many, many.layout().frame().bottom + 16).size();
        EXPECT_TRUE(shown >= 8 && shown <= 30) << escapement << ": " << shown;
    }
}

TEST(GraphLayout, ABoxIsAsLargeAsTheStripsAroundItAllow) {
    for (const auto& [elevation, rotation] : {std::pair(20, -20), {60, -5}, {5, -70}, {-25, 30}}) {
        DrawnChart chart(Type::column3D, {{10, 47}, {12, 30}});
        chart.graph.SetElevation(elevation);
        chart.graph.SetRotation(rotation);
        chart.draw();
        const CVRect& frame = chart.layout().frame();
        std::vector<CVPoint> corners;
        // The eight corners of the box are projected as the chart projects its own points, which
        // gives the outline that the turned box really has on the page.
        for (const int x : {frame.left, frame.right})
            for (const int y : {frame.top, frame.bottom})
                for (const int z : {0, chart.layout().depth})
                    corners.push_back(chart.layout().view.ProjectPoint({x, y, z}).flat());
        const CVRect seen = zivBoundsOf(corners);
        EXPECT_GE(seen.left, frame.left - 1) << elevation;
        EXPECT_LE(seen.right, frame.right + 1) << elevation;
        // The box need fill only one direction, since its shape limits the other; the larger of
        // the two shares has to exceed nine tenths.
        EXPECT_GT(std::max(double(seen.width()) / frame.width(), double(seen.height()) / frame.height()), 0.9)
            << elevation;
    }
}

TEST(GraphView, TurnsAndShrinksTheBox) {
    // The depth is 100 and the centre (200, 150), so a point there at z 50 lies in the very middle
    // and stays put. A point 100 to the right of the centre comes out 80 to the right of it, at
    // 280.
    const QMCPPVIEW straight({100, {200, 150}, 0, 0, 1});
    EXPECT_EQ(straight.ProjectPoint({200, 150, 50}), (QMCPPPOINT{200, 150, 0}));
    EXPECT_EQ(straight.ProjectPoint({300, 150, 0}), (QMCPPPOINT{280, 150, -39}));
    // After a quarter turn depth becomes width: the point lies 50 behind the middle, and this
    // moves it sideways from 200 to 173 while its z becomes 0.
    const QMCPPVIEW sideways({100, {200, 150}, 0, 90, 25});
    EXPECT_EQ(sideways.ProjectPoint({200, 150, 100}), (QMCPPPOINT{173, 150, 0}));
    EXPECT_EQ(QMCPPVIEW({0, {}, 0, 0, 1}).ProjectPoint({100, 0, 0}).x, 80);
    EXPECT_EQ(QMCPPVIEW({0, {}, 0, 0, 1, 0.5, {7, 9}}).ProjectPoint({100, 0, 0}, 2).x, 64);
}

TEST(GraphLettering, ExpandsEscapesOnce) {
    // Decimal codes take three digits, so ~1234 is character 123, a brace, and a plain 4. ~h takes
    // up to two hex digits and stops at the g, ~o101 is octal for 65. ~~n gives ~n, which must not
    // be read again as an escape, and a tilde at the very end vanishes.
    const std::pair<std::u16string_view, std::u16string_view> cases[] = {
        {u"A~tB", u"A\tB"}, {u"~065~066", u"AB"}, {u"~h41~h4g", u"A\x04g"}, {u"~o101", u"A"},
        {u"~~n", u"~n"},    {u"~1234", u"{4"},    {u"~f~\"č~", u"\v\"č"}};
    for (const auto& [text, expanded] : cases)
        EXPECT_EQ(ShrToUtf8(zivExpandTildeEscapes(text)), ShrToUtf8(expanded));
}

TEST(GraphLettering, MeasuresTurnsAndCuts) {
    QMCPPDISPLAYDEF look;
    look.font.height = 20;
    look.alignment = BGRAlignment::centre;
    const BGRLettering level(look);
    const CVSize size = level.MeasureTextBlock(u"čč\nWide line");
    // A block is as wide as its widest line and as high as its lines together.
    EXPECT_EQ(size, (CVSize{level.MeasureTextBlock(u"Wide line").width, 2 * level.lineHeight()}));
    EXPECT_GT(level.MeasureTextBlock(u"č").width, 4);
    // A centred text is anchored at the middle of the 200 pixels, so x is 100 whatever the text's
    // width.
    EXPECT_EQ(level.AlignTextPosition(u"x", {0, 0, 200, 40}), (CVPoint{100, 21 - level.lineHeight() / 2}));
    // The limit applies to each line by itself: the first is cut to "Wide" without its blank, the
    // second fits and stays.
    EXPECT_EQ(ShrToUtf8(level.cut(u"Wide line\ni", level.MeasureTextBlock(u"Wide").width)), "Wide\ni");

    const std::u16string_view sales = u"المبيعات في الربع الأول";
    const std::u16string cut = level.shortened(sales, level.MeasureTextBlock(sales).width / 2);
    // U+200F is the right-to-left mark. Dots at the end of a text have no direction of their own;
    // between Arabic letters and this mark they are ordered with the letters.
    EXPECT_TRUE(cut.ends_with(u"…\u200F")) << ShrToUtf8(cut); // the dots stand on the left

    look.font.escapement = -900;
    // A quarter turn swaps width and height.
    EXPECT_EQ(BGRLettering(look).RotatedTextExtent(u"čč\nWide line"), (CVSize{size.height, size.width}));
    look.font.escapement = 450;
    // At 45 degrees both sides add their share, (width + height) * cos 45: a block of 100 by 40
    // becomes about 99 wide.
    EXPECT_NEAR(BGRLettering(look).RotatedTextExtent(u"čč\nWide line").width, (size.width + size.height) * 0.7071, 1);
}

} // namespace
