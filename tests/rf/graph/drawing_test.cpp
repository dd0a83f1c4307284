// Pixels that the rules predict, and what a click on them answers.
#include "platform/desktop/clipboard.h"
#include "platform/draw/recording.h"
#include "rf/graph/render/scene/symbols.h"
#include "rf/graph/render/texts.h"
#include "tests/platform/drawing.h"
#include "tests/rf/graph/drawn_chart.h"
#include "tests/rf/layout/painted_report.h"

#include <gtest/gtest.h>

#include <map>
#include <ranges>
#include <set>

namespace {

using Type = BGRGraphType;
// Draws small charts into pictures in memory and compares pixels, counts of a colour and answers
// to clicks with what the data predict. DrawnChart takes one list of values for each series; its
// at() and pixel() take shares of the plot frame, from the left and from the bottom. A click is
// written as three numbers, the last two being series and point: "0 0 0" is a miss, and point -1
// is the line between two points. Settings and data have to be in place before draw(), because the
// probes read the picture and the layout which that drawing left.
constexpr CVColor kGrey = 0x808080;

// Two series of two points with a gap as wide as a bar make seven stripes, stacked five. The axes run from -25 or 0.
TEST(GraphDrawing, BarsGrowFromTheOrigin) {
    // The flat and the solid types share the same probes; only the direction of the bars and the
    // sides in space differ.
    for (const Type type : {Type::column, Type::bar, Type::solidColumn, Type::solidBar}) {
        DrawnChart chart(type, {{50, -25}, {25, kNoValue}});
        chart.graph.valueAxis.roundTo = 25;
        chart.draw();
        auto at = [&](double stripe, double value) {
            // The value axis spans 75, from -25 to 50, so zero lies at 25 / 75, a third of the
            // way. Stripes 1 and 2 hold the bars of the first category, stripe 4 the first bar of
            // the second one.
            const double along = stripe / 7, across = (value + 25) / 75;
            // Lying bars have their values from left to right, so the two shares change places.
            return chart.graph.baseType() == BGRBaseType::bar ? chart.at(across, along) : chart.at(along, across);
        };
        SCOPED_TRACE(int(type));
        EXPECT_EQ(chart.picture.pixel(at(1.5, 48)), chart.colorOf(1));
        EXPECT_EQ(chart.picture.pixel(at(2.6, 23)), chart.colorOf(2));
        // The second bar ends at 25, so 35 is above it.
        EXPECT_EQ(chart.picture.pixel(at(2.8, 35)), kWhite);
        // A positive bar starts at zero and not at the lower edge of the frame, so nothing is
        // drawn at -5.
        EXPECT_EQ(chart.picture.pixel(at(1.5, -5)), kWhite);
        EXPECT_EQ(chart.picture.pixel(at(0.5, 0)), kGrey);
        // The bar for -25 hangs down from zero and is hit below it.
        EXPECT_EQ(chart.click(at(4.5, -20)), "2 1 2");
        EXPECT_EQ(chart.click(at(2.6, 10)), "2 2 1");
        // Stripe 5 is kept free for the missing value, and a click there hits nothing.
        EXPECT_EQ(chart.click(at(5.7, 10)), "0 0 0");
        EXPECT_EQ(chart.count(chart.sideOf(1)) > 50, bool(chart.graph.objects3D));
    }
}

// Counts the points of lines.
struct LineCounter final : CVRecorder {
    using CVRecorder::CVRecorder;
    // Passes the points on after counting them, so that the recording stays complete.
    void strokePolyline(std::span<const CVPoint> points, const CVPen& pen, CVEdges edges) override {
        count += points.size();
        CVRecorder::strokePolyline(points, pen, edges);
    }
    size_t count = 0;
};

// 8000 points on a chart 400 pixels wide are about 20 for each column of pixels. Thinning them out
// must not lose the single high value among its low neighbours.
TEST(GraphDrawing, ALineOfManyPointsKeepsItsPeaksAndFewPointsForEachPixel) {
    constexpr int kPoints = 8000, kPeak = 2000;
    DrawnChart chart(Type::line, {{}});
    for (int i = 0; i < kPoints; i++) {
        // Starting at 100000 gives each category six digits, so the order of the texts is also
        // that of the numbers.
        const RFValue category = RFValueView::ofText(ShrIntegerText(100'000 + i));
        chart.series(1).InsertItemValues(0, &category, RFValueView::ofNumber(i == kPeak ? 100 : 10 + i % 3));
    }
    chart.draw();
    bool showsPeak = false;
    // The peak stands at 2000 / 8000, a quarter of the width. The other values are 10 to 12, so a
    // mark at 0.6 of the height can only be the peak's line. One pixel to either side allows for
    // rounding.
    for (const int beside : {-1, 0, 1}) {
        const CVPoint at = chart.at(double(kPeak) / kPoints, 0.6);
        showsPeak |= chart.picture.pixel({at.x + beside, at.y}) != kWhite;
    }
    EXPECT_TRUE(showsPeak);
    LineCounter counter({CVDeviceKind::recording, 96, 96, chart.graph.size, true});
    chart.graph.DrawDirect(counter, CVRect::at(0, 0, chart.graph.size.width, chart.graph.size.height));
    // More than one point for each pixel of width keeps the shape, and fewer than four shows that
    // the 8000 were thinned out.
    EXPECT_GT(counter.count, 400u);
    EXPECT_LT(counter.count, 4u * 400);
}

// Positive and negative values are stacked apart, both from zero. The first category climbs to 25
// + 25 = 50; the second goes down to -10 - 15 = -25 and, on its other side, up to 20.
TEST(GraphDrawing, StacksGrowBothWays) {
    for (const Type type : {Type::stackedColumn, Type::stackedBar, Type::solidStackedColumn, Type::solidStackedBar}) {
        DrawnChart chart(type, {{25, -10}, {25, -15}, {0, 20}});
        chart.graph.valueAxis.roundTo = 25;
        chart.draw();
        // Two stacks with gaps make five stripes, so 1.5 and 3.5 are their middles. In the second
        // stack -5 is in the part from 0 to -10, -20 in the one from -10 to -25, and 15 in the
        // third series, which starts at zero again.
        const struct {
            double stripe, value;
            const char* hit;
        } cases[] = {
            {1.5, 20, "2 1 1"}, {1.5, 28, "2 2 1"}, {3.5, -5, "2 1 2"}, {3.5, -20, "2 2 2"}, {3.5, 15, "2 3 2"}};
        for (const auto& test : cases) {
            const double along = test.stripe / 5, across = (test.value + 25) / 75;
            const CVPoint at =
                chart.graph.baseType() == BGRBaseType::bar ? chart.at(across, along) : chart.at(along, across);
            EXPECT_EQ(chart.click(at), test.hit) << int(type);
            // The third character of the answer is the series: '3' - '0' is 3 in "2 3 2".
            EXPECT_EQ(chart.picture.pixel(at), chart.colorOf(test.hit[2] - '0')) << int(type);
        }
    }
}

TEST(GraphDrawing, OnlyTheClassicLookHasOutlinesAndAValueAxis) {
    for (const bool isClassic : {false, true}) {
        // Declared before the chart and inside the loop, so each turn has its own look from the
        // making of the chart to the last probe.
        const ShrSettingsOverride look(isClassic ? kClassicLook : u"");
        DrawnChart chart(Type::column, {{50}});
        chart.draw();
        // The bar for 50 fills the height of the frame, so its upper edge lies at 1. There an
        // outline would replace the bar's colour.
        EXPECT_EQ(chart.pixel(0.5, 1), isClassic ? kBlack : chart.colorOf(1));
        EXPECT_EQ(chart.pixel(0, 0.5), isClassic ? kBlack : kWhite);
        EXPECT_EQ(chart.pixel(0.1, 0), isClassic ? kBlack : kGrey);
    }
}

// 900 columns on at most 400 pixels are less than half a pixel wide each. If such widths were
// rounded down to nothing, the plot would stay empty.
TEST(GraphDrawing, MoreBarsThanPixelsStillShow) {
    DrawnChart chart(Type::column, {std::vector<double>(900, 50)});
    chart.draw();
    EXPECT_EQ(chart.pixel(0.5, 0.5), chart.colorOf(1));
}

// Neither outlines nor markers may hide the colours and the course of the data.
TEST(GraphDrawing, HundredsOfPointsKeepTheirColours) {
    // The wave stays between 10 and 90, so an axis up to 100 holds it, and dividing a value by 100
    // gives its height in the frame.
    std::vector<double> values;
    for (int i = 0; i < 900; i++)
        values.push_back(50 + 40 * std::sin(i / 90.));
    for (const Type type : {Type::column3D, Type::line3D, Type::area3D}) {
        DrawnChart chart(type, {values});
        chart.draw();
        // Front and side count together, because both belong to the series. Grey outlines around
        // 900 thin shapes could otherwise take most of the pixels.
        EXPECT_GT(chart.count(chart.colorOf(1)) + chart.count(chart.sideOf(1)), 3 * chart.count(kGrey)) << int(type);
    }
    values[450] = values[452] = kNoValue; // a point between two gaps keeps its marker
    DrawnChart line(Type::line, {values});
    line.draw();
    // A marker on each of the 900 points would go far beyond this number; a thin line with a
    // single marker stays below it.
    EXPECT_LT(line.count(line.colorOf(1)), 1500);
    const CVPoint marker = line.at(0.5, values[451] / 100);
    // Index 451 is point 452, counted from 1. Three pixels below its middle there is no line to
    // hit, only the marker.
    EXPECT_EQ(line.click({marker.x, marker.y + 3}), "2 1 452");
}

TEST(GraphDrawing, AreasShowWhatLiesBehindThemAndHaveTheirOwnColoursBelow) {
    // The first series is in front and higher than the second everywhere, so if it were opaque
    // nothing of the second would be left.
    DrawnChart flat(Type::area, {{9, 9, 9}, {4, 2, 4}});
    flat.draw();
    EXPECT_GT(flat.count(flat.colorOf(2)), 200);

    // The values cross zero twice, so part of the area hangs below the axis. With axis lines,
    // labels and border switched off, black pixels could only come from the area itself, and a
    // black part below zero would show up in the count.
    DrawnChart solid(Type::area3D, {{5, -4, 3}});
    solid.graph.valueAxis.primaryLine = solid.graph.categoryAxis.primaryLine = BGRLineStyle::none; // and so no labels
    solid.graph.border = 0;
    solid.draw();
    EXPECT_LT(solid.count(kBlack), 10);
}

TEST(GraphDrawing, BarsThinnerThanAPixelAreToldApart) {
    for (const Type type : {Type::column, Type::bar, Type::solidColumn}) {
        // Eight bars and a gap for each of 24 points, plus a last gap, are 24 * 9 + 1 = 217
        // stripes. The frame is narrower than the 250 pixels of the chart, so a bar has about a
        // pixel, and rounding could let neighbours cover a whole series.
        DrawnChart chart(type, std::vector<std::vector<double>>(8, std::vector<double>(24, 50)));
        chart.graph.size = {250, 250};
        chart.draw();
        for (int number = 1; number <= 8; number++)
            EXPECT_GT(chart.count(chart.colorOf(number)), 200) << int(type) << " " << number;
    }
}

TEST(GraphDrawing, APointMayHaveItsOwnSymbol) {
    constexpr int kHollow = 1, kSolid = 8; // boxes
    for (const int count : {3, 900}) {
        DrawnChart line(Type::line, {std::vector<double>(size_t(count), 50)});
        line.series(1).SetBitmapEnum(kHollow);
        // Counting from 1, the middle is point 2 of 3 or point 451 of 900. Only this one gets the
        // solid box; the series keeps the hollow one.
        line.series(1).SetItemBitmapEnum(count / 2 + 1, kSolid);
        line.draw();
        const CVPoint middle = line.at(0.5, 1);
        // The values are all equal and reach the top of the axis, hence the height 1. Two pixels
        // lower is off the line but inside a box, which tells a filled box from a hollow one.
        // Forty pixels to the right there is either no marker or a hollow one.
        EXPECT_EQ(line.picture.pixel({middle.x, middle.y + 2}), line.colorOf(1)) << count;
        EXPECT_NE(line.picture.pixel({middle.x + 40, middle.y + 2}), line.colorOf(1)) << count;
    }
}

TEST(GraphDrawing, ADenseScreenShowsChartsInAllItsDots) {
    DrawnChart chart(Type::pie, {{1, 2, 3}});
    const CVRect place = {10, 20, 410, 320};
    // Density goes down and then up again, so a picture kept from the turn before would have the
    // wrong number of dots in both directions.
    for (const double density : {2., 1., 3.}) {
        CVPictureDevice cached = CVPictureDevice::dense({420, 330}, density),
                        direct = CVPictureDevice::dense({420, 330}, density);
        // The first Draw leaves a picture behind. The second one, after the new title, has to
        // match a chart drawn directly with that title, dot for dot.
        chart.graph.Draw(cached, place);
        chart.graph.SetTitle(u"Slices " + ShrIntegerText(int(density))); // drawn into what is there
        chart.graph.Draw(cached, place);
        chart.graph.DrawDirect(direct, place);
        // The device is measured in units, its picture in dots: 420 units at density 2 are 840
        // dots.
        EXPECT_EQ(cached.picture().size().width, 420 * density);
        EXPECT_TRUE(pixelsOf(cached.picture()) == pixelsOf(direct.picture())) << density;
    }
}

// Each is half white and lets half through. One alone has nothing to show.
TEST(GraphDrawing, AnAreaIsSeenThroughTheOneInFrontOfIt) {
    DrawnChart chart(Type::area, {{25, 25}, {50, 50}});
    chart.draw();
    const auto seen = [&](int number, CVColor behind) {
        // First the colour is mixed half and half with white, then the result with what is behind.
        // A channel of 0 on white gives about 128 and then about 191.
        return cvSeenOn(behind, cvSeenOn(kWhite, chart.colorOf(number), 50), 50);
    };
    // The order matters: the second series lies on white, and the first one on the result. At 0.75
    // of the height only the second reaches, as 25 is half of 50; at 0.25 both do.
    const CVColor behind = seen(2, kWhite), both = seen(1, behind);
    const auto differ = [](CVColor a, CVColor b) {
        // Mixing twice rounds twice, so a channel may be off by up to 2.
        return std::max({std::abs(cvRed(a) - cvRed(b)), std::abs(cvGreen(a) - cvGreen(b)),
                         std::abs(cvBlue(a) - cvBlue(b))}) > 2;
    };
    EXPECT_FALSE(differ(chart.pixel(0.5, 0.75), behind));
    EXPECT_FALSE(differ(chart.pixel(0.5, 0.25), both));
    chart.series(2).isOverlay = true; // a line
    chart.draw();
    // With the second series turned into a line, one area is left, and it is drawn in its full
    // colour.
    EXPECT_EQ(chart.pixel(0.5, 0.25), chart.colorOf(1));
}

TEST(GraphDrawing, NullsLeaveGapsInAreasAndLines) {
    // Six points stand at 0, 0.2, 0.4, 0.6, 0.8 and 1. The gaps at 0.4 and 0.8 leave the fourth
    // point without neighbours. The second series has only three values and so ends at 0.4.
    const std::vector<double> values = {25, 25, kNoValue, 25, kNoValue, 50};
    DrawnChart area(Type::area, {values, {50, 50, 50}});
    area.draw();
    EXPECT_NE(area.pixel(0.1, 0.25), area.pixel(0.1, 0.75));
    EXPECT_NE(area.pixel(0.1, 0.75), kWhite);
    // At 0.5 the first series has its gap and the second has already ended, so the ground shows.
    EXPECT_EQ(area.pixel(0.5, 0.25), kWhite);
    // Inside an area a click knows the series but no point, hence 0. The lonely fourth point has
    // no area around it and is still found as a point.
    EXPECT_EQ(area.click(area.at(0.1, 0.25)), "1 1 0");
    EXPECT_EQ(area.click(area.at(0.6, 0.25)), "2 1 4");

    DrawnChart line(Type::line, {values});
    for (const int bridges : {0, 1}) {
        // With 1 the line runs straight from the second to the fourth point, over the place of the
        // missing one. A click there gives the line and no point. With 0 the place stays empty.
        line.graph.nullDataPlotOption = bridges;
        line.draw();
        EXPECT_EQ(line.pixel(0.1, 0.5), line.colorOf(1));
        EXPECT_EQ(line.pixel(0.4, 0.5), bridges ? line.colorOf(1) : kWhite);
        EXPECT_EQ(line.click(line.at(0.4, 0.5)), bridges ? "1 1 -1" : "0 0 0");
        EXPECT_EQ(line.click(line.at(0.6, 0.5)), "2 1 4");
    }
}

// The middle value is far beyond the axis, which it would leave at an eighth of the width.
TEST(GraphDrawing, WhatLiesOutsideAFixedAxisIsCutOff) {
    // A line three pixels wide lets a probe hit it although places are rounded to whole percents.
    const ShrSettingsOverride width(u"[row frame]\nOverlayLineWidth=3");
    // At 6 percent of the width the line has risen to 50 + 200 * 0.12 = 74, near the 75 that is
    // probed. A line is cut and must not run along the upper edge, so 25 and 50 percent are empty
    // there; areas and bars stay filled up to it. Three single bars with gaps are seven stripes,
    // and 35 percent lies in the gap before the middle one.
    const struct {
        Type type;
        std::vector<CVPoint> drawn, empty; // in percent of the frame
    } cases[] = {{Type::line, {{6, 75}, {94, 75}}, {{25, 99}, {50, 99}, {50, 50}}},
                 {Type::area, {{10, 50}, {25, 98}, {50, 98}, {94, 50}}, {{3, 90}}},
                 {Type::column, {{50, 97}, {50, 5}}, {{35, 50}}},
                 {Type::bar, {{97, 50}, {5, 50}}, {{50, 35}}},
                 {Type::stackedColumn, {{50, 97}}, {{35, 50}}},
                 {Type::solidColumn, {{50, 97}}, {{35, 50}}}};
    for (const auto& test : cases) {
        DrawnChart chart(test.type, {{50, 250, 50}});
        chart.graph.valueAxis.autoScale = 0;
        // The limit counts only with autoScale off; otherwise the axis would grow to take in 250.
        chart.graph.valueAxis.maximum = 100;
        chart.draw();
        SCOPED_TRACE(int(test.type));
        for (const auto& [right, up] : test.drawn)
            EXPECT_EQ(chart.pixel(right / 100., up / 100.), chart.colorOf(1)) << right << " " << up;
        for (const auto& [right, up] : test.empty)
            EXPECT_NE(chart.pixel(right / 100., up / 100.), chart.colorOf(1)) << right << " " << up;
        EXPECT_TRUE(chart.graph.drawRoot->cutsData(BGRAxisKind::value));
    }
    // Nothing is left of what lies beyond an axis altogether, whatever draws it.
    for (int type = 0; type < kGraphTypeCount; type++) {
        DrawnChart chart(Type(type), {{50, 60, 50}});
        if (chart.graph.baseType() == BGRBaseType::pie)
            continue;
        chart.graph.valueAxis.autoScale = 0;
        // The values 50 and 60 lie below the first range and above the second. Bars and areas
        // start from zero, which is inside -100 to 10, so they show from there up to the edge. In
        // the range from 100 nothing at all is left.
        for (const auto& [lowest, highest] : {std::pair(100, 200), {-100, 10}}) {
            chart.graph.valueAxis.minimum = lowest;
            chart.graph.valueAxis.maximum = highest;
            chart.draw();
            const bool hasBars = chart.graph.IsAreaBarOrColumnType() && lowest < 0; // from 0 up to the edge
            EXPECT_EQ(chart.count(chart.colorOf(1)) > 0, hasBars) << type << " from " << lowest;
        }
    }
}

TEST(GraphDrawing, PointsOfAScatterGraphAreCutOffOnBothAxes) {
    DrawnChart chart(Type::scatter, {{50, 50, 250, 50, 50}}); // at 1 to 5
    chart.series(1).lineType = int(BGRLineStyle::solid);
    for (BGRAXIS* axis : {&chart.graph.valueAxis, &chart.graph.categoryAxis})
        axis->autoScale = 0;
    chart.graph.valueAxis.maximum = 100;
    // The axis spans 4, from 1.5 to 5.5. The second point is then at (2 - 1.5) / 4 = 0.125 and the
    // third at 0.375, while the first one falls outside on the left.
    chart.graph.categoryAxis.minimum = 1.5;
    chart.graph.categoryAxis.maximum = 5.5;
    chart.draw();
    EXPECT_EQ(chart.click(chart.at(0.125, 0.5)), "1 1 2");
    EXPECT_EQ(chart.click(chart.at(0, 0.5)), "1 1 -1");  // the line comes in from the first one
    EXPECT_EQ(chart.click(chart.at(0.375, 1)), "0 0 0"); // and leaves for the third
    EXPECT_TRUE(chart.graph.drawRoot->cutsData(BGRAxisKind::category));
}

// A column stands in the middle of its month or day.
TEST(GraphDrawing, DatesStandAsFarApartAsTheyAre) {
    // November to March are five months, each a fifth of the frame, with middles at 0.1, 0.3 and
    // so on; February has no column but keeps its room. Days and hours work alike. Month ends
    // count as their months, though 30 and 31 days lie between them. Dates out of order are spread
    // evenly, in thirds.
    const struct {
        std::vector<const char16_t*> dates;
        std::vector<double> places; // in shares of the frame
    } cases[] = {{{u"2025-11-01", u"2025-12-01", u"2026-03-01"}, {0.1, 0.3, 0.9}},
                 {{u"2025-11-30", u"2025-12-31", u"2026-01-31", u"2026-03-31"}, {0.1, 0.3, 0.5, 0.9}},
                 {{u"2026-01-05", u"2026-01-06", u"2026-01-09"}, {0.1, 0.3, 0.9}},
                 {{u"2026-01-05 08:00:00", u"2026-01-05 09:00:00", u"2026-01-05 12:00:00"}, {0.1, 0.3, 0.9}},
                 {{u"2026-01-09", u"2026-01-05", u"2026-01-06"}, {1 / 6., 3 / 6., 5 / 6.}}}; // in no order
    for (const auto& test : cases)
        for (const Type type : {Type::column, Type::bar, Type::line, Type::area}) {
            DrawnChart chart(type, {{}});
            // A date such as 2025-11-01 has 10 characters, so a longer text carries a time of day.
            const bool hasTimes = std::u16string_view(test.dates[0]).size() > 10;
            // Keeps the points in the order of insertion, which makes the i-th date point i + 1
            // and leaves the last case out of order.
            chart.graph.categories.SetSort(BGRSort::unsorted);
            chart.graph.SetDataType(BGRAxisKind::category, hasTimes ? RFValueType::datetime : RFValueType::date);
            for (const char16_t* date : test.dates) {
                const RFValue x = *RFValue::parse(date, chart.graph.categoryAxis.dataType());
                chart.series(1).InsertItemValues(0, &x, RFValueView::ofNumber(50));
            }
            chart.draw();
            const bool isBar = type == Type::bar;
            const bool hasColumns = isBar || chart.graph.baseType() == BGRBaseType::column;
            const double first = test.places.front(), last = test.places.back();
            for (size_t i = 0; i < test.places.size(); i++) {
                // Lines and areas begin and end at the edges of the frame, without half a column
                // beside them. The places are stretched to fit: 0.1, 0.3 and 0.9 become 0, 0.25
                // and 1.
                const double along = hasColumns ? test.places[i] : (test.places[i] - first) / (last - first);
                // Columns and bars are hit at half their length, lines and areas at their upper
                // edge, which is the top of the frame as each value is 50.
                const CVPoint at = isBar ? chart.at(0.5, along) : chart.at(along, hasColumns ? 0.5 : 1);
                EXPECT_EQ(chart.graph.GetClickedObject(at).point, int(i) + 1)
                    << int(type) << " " << ShrToUtf8(test.dates[i]);
            }
        }
}

// A line across a long gap would suggest values that there are not. Gaps as usual as weekends do not interrupt it.
TEST(GraphDrawing, NoLineLeadsAcrossALongRest) {
    // The usual steps are one and three days; only the last step, from 17 to 41, is 24 days long.
    const std::vector<int> days = {1, 2, 5, 6, 9, 10, 13, 14, 17, 41};
    for (const Type type : {Type::line, Type::area}) {
        DrawnChart chart(type, {{}});
        chart.graph.SetDataType(BGRAxisKind::category, RFValueType::date);
        for (const int day : days) {
            const RFValue x = RFValueView::ofDateTime(RFDateTime::fromDayNumber(739'000 + day), RFValueType::date);
            chart.series(1).InsertItemValues(0, &x, RFValueView::ofNumber(50));
        }
        chart.draw();
        const double up = type == Type::line ? 1 : 0.5;
        // The first day is 1 and the last 41, so day 25 lies at 24 / 40 = 0.6, within the long
        // rest. Days 3.5 and 11.5 are in gaps of three days, which the line has to cross.
        const auto isDrawn = [&](double day) { return chart.click(chart.at((day - 1) / 40, up)) != "0 0 0"; };
        EXPECT_TRUE(isDrawn(3.5) && isDrawn(11.5)) << int(type);
        EXPECT_FALSE(isDrawn(25)) << int(type);
    }
}

TEST(GraphDrawing, PointsWithoutMarkersAreClickedToo) {
    // Points stand a fifth of the width apart, and 50 is the top of the axis. The fourth is at 0.6
    // with no line on its left, and the sixth is at the right edge. Halfway from the fourth to the
    // fifth the line is at 37.5, or 0.75 of the height, and belongs to neither of them.
    DrawnChart chart(Type::line, {{25, 50, kNoValue, 25, 50, 25}});
    chart.series(1).SetBitmapEnum(0);
    chart.draw();
    EXPECT_EQ(chart.click(chart.at(0.2, 1)), "2 1 2");
    EXPECT_EQ(chart.click(chart.at(0.6, 0.5)), "2 1 4");
    EXPECT_EQ(chart.click(chart.at(1, 0.5)), "2 1 6");
    EXPECT_EQ(chart.click(chart.at(0.7, 0.75)), "1 1 -1");
}

TEST(GraphDrawing, TicksOfManyCategoriesStandAtTheLabels) {
    DrawnChart chart(Type::line, {std::vector<double>(300, 1)});
    chart.draw();
    int ticks = 0;
    // Walks along the row two pixels below the frame, where ticks stick out and the axis line
    // itself is not counted. A tick for each of the 300 categories would make an almost solid row.
    for (int x = chart.layout().frame().left; x <= chart.layout().frame().right; x++)
        ticks += chart.picture.pixel({x, chart.layout().frame().bottom + 2}) == kGrey;
    EXPECT_TRUE(ticks >= 5 && ticks <= 12) << ticks;
}

TEST(GraphDrawing, AreasShowTheirHatchWithoutSeams) {
    for (const bool isClassic : {false, true}) {
        const ShrSettingsOverride look(isClassic ? kClassicLook : u"");
        DrawnChart chart(Type::area, {{50, 50, 50}});
        chart.draw();
        EXPECT_EQ(chart.pixel(0.5, 0.5), chart.colorOf(1));
        // Has to be counted before the hatch is set, as it is the measure for the hatched area.
        const int plain = chart.count(chart.colorOf(1));
        chart.series(1).colors.fill = 1;
        chart.draw();
        // One row in eight changes its colour, so 7 / 8 remain. Seams between the pieces of the
        // area would move the count away from that.
        EXPECT_NEAR(chart.count(chart.colorOf(1)), plain * 7 / 8, plain / 30);
    }
}

TEST(GraphDrawing, OverlaysRunOverTheMiddlesOfTheBars) {
    const ShrSettingsOverride width(u"[row frame]\nOverlayLineWidth=3");
    for (const Type type : {Type::column, Type::bar}) {
        // Once the first series is an overlay, each category has one bar. Two bars and three gaps
        // make five stripes, so the second bar has its middle at 0.7.
        DrawnChart chart(type, {{25, 25}, {50, 50}});
        chart.series(1).SetOverlay(true, 1);
        chart.draw();
        const bool isBar = type == Type::bar;
        // 25 is half of the axis up to 50, and there the overlay's point lies over the bar. At 0.8
        // only the bar is left to hit.
        EXPECT_EQ(chart.click(isBar ? chart.at(0.5, 0.7) : chart.at(0.7, 0.5)), "2 1 2");
        EXPECT_EQ(chart.click(isBar ? chart.at(0.8, 0.7) : chart.at(0.7, 0.8)), "2 2 2");
        // Halfway between the two points lies the gap between the bars, where only the line can
        // give this colour.
        const CVPoint middle = chart.at(0.5, 0.5);
        EXPECT_EQ(chart.picture.pixel(middle), chart.colorOf(1));
        EXPECT_EQ(chart.picture.pixel({middle.x + 1, middle.y + 1}), isBar ? kWhite : chart.colorOf(1));
    }
}

TEST(GraphDrawing, GridsTicksAndDropLines) {
    const ShrSettingsOverride look(kClassicLook);
    DrawnChart chart(Type::scatter, {{10, 1000, 100, 1}});
    BGRAXIS& values = chart.graph.valueAxis;
    // From 1 to 1000 there are three powers of ten, so a value stands at log10(value) / 3 of the
    // height: 10 at a third, 100 at two thirds.
    values.scale = BGRScale::log10;
    values.majorGridLine = values.minorGridLine = chart.graph.categoryAxis.dropLines = BGRLineStyle::solid;
    values.minorDivisions = 1;
    values.minorTick = BGRTick::outside;
    chart.draw();
    // Lines run at the whole multiples of each power, such as 2, 30 and 900, and not at 1.5. At
    // half the width the same height is black, because the drop line of the second point, 1000,
    // passes there.
    for (const double value : {2, 5, 10, 30, 100, 900})
        EXPECT_EQ(chart.pixel(0.1, std::log10(value) / 3), kBlack) << value;
    EXPECT_EQ(chart.pixel(0.1, std::log10(1.5) / 3), kWhite);
    EXPECT_EQ(chart.pixel(0.5, std::log10(1.5) / 3), kBlack);
    auto beside = [&](double value, int distance) {
        const CVPoint at = chart.at(0, std::log10(value) / 3);
        return chart.picture.pixel({at.x - distance, at.y});
    };
    // A tick at a power of ten reaches at least 4 pixels outwards, one between the powers exactly
    // 2.
    EXPECT_EQ(beside(10, 4), kBlack);
    EXPECT_EQ(beside(3, 2), kBlack);
    EXPECT_EQ(beside(3, 3), kWhite);
    EXPECT_EQ(chart.click(chart.at(0.75, 2 / 3.)), "1 1 3");
}

TEST(GraphDrawing, PiesRunClockwiseFromTheTop) {
    // The negative and the missing value get no slice but keep their numbers. Of the sum 4, point
    // 1 takes the first quarter, point 4 the half from 0.25 to 0.75 and point 5 the last quarter.
    DrawnChart chart(Type::pie, {{1, -5, kNoValue, 2, 1}});
    auto around = [&](double turn, double reach) {
        // Adding a quarter puts turn 0 at the top; reach 1 is the rim, half of plotSize from the
        // centre.
        return zivPointAtAngle(chart.layout().centre, reach * chart.graph.plotSize / 2, (turn + 0.25) * 6.283184);
    };
    chart.draw();
    for (const auto& [turn, point] : {std::pair(0.1, 1), {0.3, 4}, {0.7, 4}, {0.8, 5}}) {
        EXPECT_EQ(chart.picture.pixel(around(turn, 0.9)), chart.graph.palette.zivDefaultSeriesColor(point));
        EXPECT_EQ(chart.click(around(turn, 0.9)), "2 1 " + std::to_string(point));
    }
    // The middle of the first slice is at an eighth of a turn, and 1.1 is just outside the rim.
    // The shift goes up and to the right, into the label.
    const CVPoint label = around(0.125, 1.1);
    EXPECT_EQ(chart.graph.GetClickedObject({label.x + 9, label.y - 6}).part, BGRObjectKind::pieLabels);

    // The middle of slice 4 points straight down. Pushed out that way, it leaves the place near
    // the centre empty but is still hit near the rim. The first slice, hit at reach 0.9 before,
    // now ends short of 0.6.
    chart.series(1).GetItem(4)->lookToChange().explodePercent = 100;
    chart.draw();
    EXPECT_EQ(chart.click(around(0.5, 0.25)), "0 0 0");
    EXPECT_EQ(chart.click(around(0.48, 0.9)), "2 1 4");
    EXPECT_EQ(chart.click(around(0.05, 0.6)), "0 0 0");

    // Two series share the radius: the first fills the inner half, the second the ring around it.
    // Straight left is turn 0.75, where the slice of 3 in {1, 3} lies, since it runs from 0.25 to
    // 1.
    DrawnChart rings(Type::pie, {{1}, {1, 3}});
    rings.draw();
    const auto [x, y] = rings.layout().centre;
    EXPECT_EQ(rings.click({x - rings.graph.plotSize / 8, y}), "2 1 1");
    EXPECT_EQ(rings.click({x - 3 * rings.graph.plotSize / 8, y}), "2 2 2");
    EXPECT_EQ(rings.picture.pixel({x - rings.graph.plotSize / 8, y}), rings.graph.palette.zivDefaultSeriesColor(1));
}

TEST(GraphDrawing, SharesOfAPieAreWholeAndAddUpTo100) {
    // Three thirds cut to whole percents give 99, and the missing one goes to the first. Of 19.54,
    // 30.46 and 50 the first is rounded up. Zero and negative values count as 0%. A share of 0.2%
    // is shown as "<1%", and its neighbour of 99.8% as 100%.
    const std::pair<std::vector<double>, std::u16string> cases[] = {{{1, 1, 1}, u"34% 33% 33% "},
                                                                    {{195.4, 304.6, 500}, u"20% 30% 50% "},
                                                                    {{0, -1, 8}, u"0% 0% 100% "},
                                                                    {{1, 499}, u"<1% 100% "}};
    for (const auto& [values, wanted] : cases) {
        DrawnChart chart(Type::pie, {values});
        std::u16string shown;
        const BGRTexts texts(chart.graph, {}, {});
        for (const BGRShownText& share : texts.all(BGRText::pieLabels))
            shown += share.text + u' ';
        EXPECT_EQ(shown, wanted);
    }
    DrawnChart chart(Type::pie, {{1, 2}}); // somebody has said how slices are named
    chart.graph.GetDisplayDef(BGRText::pieLabels)->expression = u"string(percentofseries, \"0.0%\")";
    // A text with its own expression shows the exact share, 33.3%, and is not rounded to make a
    // whole sum.
    EXPECT_EQ(BGRTexts(chart.graph, {}, {}).at(BGRText::pieLabels, 1).text, u"33.3%");
}

// Two series take the first and the third fifth of the depth, two columns the second and the fourth of the width.
TEST(GraphDrawing, ManyThinSlicesLeaveNoGapsInAPie) {
    // The first slice takes 400 of 799, and each of the others less than half a degree. At a
    // radius of 80 pixels that is about 0.63 pixels of arc, so slices drawn one by one could leave
    // white between them.
    std::vector<double> values(400, 1);
    values[0] = 400;
    DrawnChart chart(Type::pie, {values});
    chart.draw();
    const CVPoint centre = chart.layout().centre;
    // Two thirds of the way to the rim, away from the centre where the slices meet and from the
    // edge itself.
    const int radius = chart.layout().plotSize / 3;
    for (int degrees = 0; degrees < 360; degrees += 5)
        EXPECT_NE(chart.picture.pixel(zivPointAtAngle(centre, radius, degrees * 3.14159 / 180)), kWhite) << degrees;
}

TEST(GraphDrawing, NearColumnsHideFarOnesFromEverySide) {
    for (const auto& [elevation, rotation] : {std::pair(20, -20), {20, 30}, {-25, -30}, {-20, 20}, {0, 0}}) {
        DrawnChart chart(Type::column3D, {{50, 50}, {50, 50}});
        chart.graph.SetElevation(elevation);
        chart.graph.SetRotation(rotation);
        chart.draw();
        auto seen = [&](double right, double up, double back) {
            // at() gives a place on the front plane; project() moves it back by a share of the
            // depth and to where the turned chart shows it.
            return chart.graph.drawRoot->project(chart.at(right, up), int(back * chart.layout().depth));
        };
        SCOPED_TRACE(std::to_string(elevation) + " " + std::to_string(rotation));
        for (const int point : {1, 2}) {
            // 0.4 * point - 0.1 gives 0.3 and 0.7, the middles of the second and the fourth fifth.
            EXPECT_EQ(chart.picture.pixel(seen(0.4 * point - 0.1, 0.5, 0)), chart.colorOf(1));
            EXPECT_EQ(chart.click(seen(0.4 * point - 0.1, 0.5, 0)), "2 1 " + std::to_string(point));
        }
        // Only turned one way does the chart show the sides in this colour; the limit leaves room
        // for edges seen the other way.
        EXPECT_EQ(chart.count(chart.sideOf(1)) > 3000, rotation < 0) << chart.count(chart.sideOf(1)); // more than edges
        // Both series are equally high, so seen straight on the near one covers the far one
        // completely. From above or below, some of the far one appears.
        EXPECT_EQ(chart.count(chart.colorOf(2)) > 100, elevation != 0);
    }
}

// Where nobody chooses how it is seen.
TEST(GraphDrawing, NoBarInSpaceHidesAnother) {
    const std::string data = R"(table(column=(type=char(9) name=month dbname="month")
        column=(type=char(9) name=shop dbname="shop") column=(type=number name=amount dbname="amount"))
        data("May", "Ascot", 9, "May", "Bath", 9, "May", "Cork", 9, "June", "Ascot", 9, "June", "Bath", 9, "June", "Cork", 9,))";
    for (const std::string type : {"3", "8"})
        for (const std::string legend : {"3", "0"}) {
            // The names of the shops have to appear whether or not the legend setting gives them a
            // place. Equal amounts make equal bars, so a bar with fewer hits than the others would
            // be partly hidden.
            const ChartedReport report(R"(series="shop" category="month" values="amount" graphtype=")" + type +
                                           R"(" legend=")" + legend + "\"",
                                       data);
            // The shared pointer returned here is gone at the end of the line; the report keeps
            // the graph alive and so must outlive this reference.
            BGRGRAPH& chart = *report.chart();
            CVPictureDevice device({600, 400});
            chart.DrawDirect(device, {0, 0, 600, 400});
            std::map<std::pair<int, int>, int> seen;
            for (int y = 0; y < 400; y += 2)
                for (int x = 0; x < 600; x += 2)
                    if (const BGRClickedObject hit = chart.GetClickedObject({x, y}); hit.point > 0 && hit.series > 0)
                        seen[{hit.series, hit.point}]++;
            EXPECT_EQ(seen.size(), 6u);
            const auto [least, most] = std::ranges::minmax(seen | std::views::values);
            // Three shops in two months are six bars, and the one with the fewest hits needs more
            // than nine tenths of the hits of the largest.
            EXPECT_GT(least, most * 9 / 10) << type << " " << legend;
            std::set<std::u16string> names;
            for (const BGRPlacedText& text : chart.drawRoot->scene().texts())
                names.insert(text.shown.text);
            EXPECT_TRUE(names.contains(u"Ascot") && names.contains(u"Bath") && names.contains(u"Cork")) << type;
        }
}

TEST(GraphDrawing, SmallSeriesStandBeforeLargeOnesUnlessTheyAreSorted) {
    // Unsorted, the series of 20 may move to the front, where it hides little of the 90 behind it.
    // A sort order is kept, although the high series then stands first.
    for (const auto& [sort, front] : {std::pair(BGRSort::unsorted, 2), {BGRSort::ascending, 1}})
        for (const Type type : {Type::column3D, Type::area3D}) {
            DrawnChart chart(type, {{90, 90}, {20, 20}});
            chart.graph.SetSeriesSort(sort);
            chart.draw();
            // So low in the frame both series are filled, and at depth 0 the colour tells which
            // one is in front.
            EXPECT_EQ(chart.picture.pixel(chart.graph.drawRoot->project(chart.at(0.3, 0.05), 0)), chart.colorOf(front));
            if (sort == BGRSort::unsorted) {
                EXPECT_GT(chart.count(chart.colorOf(1)), 3000) << int(type);
            }
        }
}

TEST(GraphDrawing, SeriesOfLyingBarsRunDownWhereTheCategoriesDo) {
    for (const Type type : {Type::bar, Type::solidBar})
        for (const bool readsDown : {true, false}) {
            DrawnChart chart(type, {{9}, {9}});
            chart.graph.readsDown = readsDown;
            chart.draw();
            // One category with two bars has four stripes, the bars lying from 0.25 to 0.5 and
            // from 0.5 to 0.75. Heights count from below, so the first series is the upper bar
            // when reading down.
            EXPECT_EQ(chart.click(chart.at(0.5, 0.65)), readsDown ? "2 1 1" : "2 2 1");
            EXPECT_EQ(chart.click(chart.at(0.5, 0.35)), readsDown ? "2 2 1" : "2 1 1");
        }
}

TEST(GraphDrawing, EveryPointCanBeClickedInEveryTypeAndLook) {
    // Each type comes twice: the first half of the numbers with the usual look, the second with
    // the classic one. The remainder gives the type back.
    for (int type = 0; type < 2 * kGraphTypeCount; type++) {
        const ShrSettingsOverride look(type < kGraphTypeCount ? u"" : kClassicLook);
        DrawnChart chart(Type(type % kGraphTypeCount), {{20, 35, 30}, {70, 90, 80}});
        chart.graph.title = chart.graph.valueAxis.title = u"Title";
        chart.graph.legend.position = BGRLegendPlace::right;
        chart.draw();
        std::set<std::pair<int, int>> points;
        std::set<BGRObjectKind> parts;
        for (int y = 0; y < 300; y += 4)
            for (int x = 0; x < 400; x += 4) {
                // A step of 4 pixels gives 100 * 75 probes, so a point must be a few pixels wide
                // to be found for certain.
                const BGRClickedObject hit = chart.graph.GetClickedObject({x, y});
                parts.insert(hit.part);
                if (hit.series > 0 && hit.point > 0)
                    points.emplace(hit.series, hit.point);
            }
        const bool isPie = chart.graph.baseType() == BGRBaseType::pie;
        // Two series of three points give six different pairs; a missing one means a point that is
        // hidden or cannot be hit.
        EXPECT_EQ(points.size(), 6u) << type;
        EXPECT_TRUE(parts.contains(BGRObjectKind::title) && parts.contains(BGRObjectKind::legend)) << type;
        EXPECT_EQ(parts.contains(BGRObjectKind::valueTitle), !isPie) << type;
        EXPECT_EQ(parts.contains(BGRObjectKind::seriesAxis), chart.graph.is3D && !isPie) << type;
        EXPECT_GT(chart.count(chart.colorOf(2)), 5) << type;
    }
}

TEST(GraphDrawing, LabelsOfThinSlicesKeepApart) {
    // Both lists have neighbouring slices so thin that labels placed at their middles would
    // overlap.
    for (const std::vector<double>& values : {std::vector<double>{40, 3, 3, 45, 5, 2}, {1, 1, 1, 1e6}}) {
        DrawnChart chart(Type::pie, {values});
        chart.draw();
        std::vector<CVRect> blocks;
        for (const BGRPlacedText& text : chart.graph.drawRoot->scene().texts()) {
            if (text.shown.text.empty())
                continue;
            // Lettering may be turned, so the box is taken around the corners of the text.
            const CVRect block = zivBoundsOf(text.lettering->cornersOf(text.shown.text, text.at, text.alignment));
            for (const CVRect& other : blocks)
                EXPECT_FALSE(block.grown(2, -2).intersects(other)) << ShrToUtf8(text.shown.text);
            blocks.push_back(block);
        }
        // Keeping labels apart must not be done by leaving some out.
        EXPECT_EQ(blocks.size(), values.size());
    }
}

TEST(GraphDrawing, APieNamesEveryRing) { // also one that stays empty
    DrawnChart chart(Type::pie, {{1, 2}, {0, kNoValue}, {2, 1}});
    chart.draw();
    // The match is exact but in any order: a name that is missing or an additional text fails it.
    EXPECT_THAT(chart.texts(), testing::UnorderedElementsAre("s1", "s2", "s3"));
}

TEST(GraphDrawing, CategoriesThatAreNumbersAreLeftOutRatherThanCut) {
    DrawnChart chart(Type::column, {{}});
    chart.graph.SetDataType(BGRAxisKind::category, RFValueType::number);
    // A hundred years need far more room than the width offers. Part of a number would read as
    // another number, so each text shown must still have its four digits.
    for (int year = 1917; year <= 2016; year++) {
        const RFValue category = RFValueView::ofNumber(year);
        chart.series(1).InsertItemValues(0, &category, RFValueView::ofNumber(1));
    }
    chart.graph.valueAxis.primaryLine = BGRLineStyle::none; // and so without labels
    chart.draw();
    int shown = 0;
    for (const BGRPlacedText& text : chart.graph.drawRoot->scene().texts()) {
        if (text.shown.text.empty())
            continue;
        EXPECT_EQ(text.shown.text.size(), 4u) << ShrToUtf8(text.shown.text);
        shown++;
    }
    // Too few labels would say nothing of the years, and fifty or more would hardly fit.
    EXPECT_GE(shown, 4);
    EXPECT_LT(shown, 50);
}

TEST(GraphDrawing, AReportShowsItsRowsAsTheyChange) {
    PaintedReport report(R"(detail(height=0) graph(band=foreground name=g x="10" y="20" width="300" height="200"
        graphtype="13" backcolor="16777215" category="name" values="amount"))",
                         {{"a", "", 5}});
    const BGRPalette palette;
    // The graph's middle is at 10 + 150 = 160 across and 20 + 100 = 120 down, so the probe is a
    // little to its left. One row fills the whole circle; with two equal rows the second slice
    // takes the left half.
    EXPECT_EQ(report.paint(400, 300).pixel({140, 130}), palette.zivDefaultSeriesColor(1));
    report.add({"b", "", 5});
    EXPECT_EQ(report.paint(400, 300).pixel({140, 130}), palette.zivDefaultSeriesColor(2));
}

TEST(GraphDrawing, SymbolsDiffer) {
    auto drawn = [](int symbol) {
        CVPictureDevice device({32, 32});
        zivDrawSymbol(device, symbol, CVRect::at(10, 10, 12, 12), CVPen::solid(kBlack), CVBrush::solid(kWhite));
        return device.picture();
    };
    std::set<std::string> pictures, calm;
    for (int symbol = 0; symbol <= 13; symbol++) {
        // Symbols are compared as pictures, so two numbers that look the same would make the set
        // smaller.
        pictures.insert(pixelsOf(drawn(symbol)));
        calm.insert(pixelsOf(drawn(BGRPalette(true).symbolInTurn(symbol))));
    }
    // The calm palette hands out the same fourteen symbols, only in an order of its own.
    EXPECT_EQ(calm, pictures);
    EXPECT_EQ(pictures.size(), 14u);
    EXPECT_EQ(inkOf(drawn(8)), CVRect::at(11, 11, 11, 11));
    // Numbers beyond 13 start again: 20 - 14 = 6.
    EXPECT_EQ(pixelsOf(drawn(20)), pixelsOf(drawn(6)));
}

// By how light and how blue they are.
TEST(GraphDrawing, CalmColoursDifferForPeopleWhoSeeNoRedOrGreen) {
    const BGRPalette palette(true);
    for (int number = 2; number <= palette.count(); number++)
        for (int other = 1; other < number; other++) {
            const CVColor a = palette.zivDefaultSeriesColor(number), b = palette.zivDefaultSeriesColor(other);
            const int red = cvRed(a) - cvRed(b), green = cvGreen(a) - cvGreen(b), blue = cvBlue(a) - cvBlue(b);
            // Adds the difference in lightness and half of that between blue and yellow. Red
            // against green alone hardly counts: with red 40 more, green 20 less and blue equal,
            // it is 0.2 + 5 = 5.2, far from the 20 required.
            EXPECT_GT(std::abs(0.3 * red + 0.59 * green + 0.11 * blue) + std::abs(blue - (red + green) / 2.) / 2, 20)
                << number << " " << other;
        }
}

TEST(GraphDrawing, HatchesStandInForColours) {
    DrawnChart chart(Type::column, {{50}});
    // A border would add pixels that have nothing to do with the hatch.
    chart.graph.border = 0;
    chart.draw();
    const int plain = chart.count(chart.colorOf(1));
    chart.series(1).colors.fill = 1;
    chart.draw();
    EXPECT_NEAR(chart.count(chart.colorOf(1)), plain * 7 / 8, plain / 50);

    for (const Type type : {Type::column, Type::area}) { // the first series gets upright lines
        DrawnChart grey(type, {{40, 40}});
        // Gives the area a second, empty series; the number of lines expected below stays the same
        // as for the column.
        if (type == Type::area)
            grey.graph.appendSeries(u"behind");
        // A printer without colours makes the series differ by hatches. The recording is replayed
        // onto a picture because only that has pixels to read.
        CVRecorder printer({.kind = CVDeviceKind::printer, .size = {400, 300}, .isColor = false});
        grey.graph.DrawDirect(printer, {0, 0, 400, 300});
        CVPictureDevice paper({400, 300});
        printer.take().replay(paper);
        // From here on the helpers of the chart read the printed picture instead of its own.
        grey.picture = paper.picture();
        EXPECT_EQ(grey.count(grey.colorOf(1)), 0);
        const CVPoint at = grey.at(0.3, 0.5);
        int black = 0;
        // Upright lines stand 8 pixels apart, so any 16 pixels in a row cross exactly two,
        // wherever the first one lies.
        for (int x = 0; x < 16; ++x)
            black += grey.picture.pixel({at.x + x, at.y}) == kBlack;
        EXPECT_EQ(black, 2) << int(type);
    }
}

TEST(GraphDrawing, TheGroundOfAChartIsHatchedToo) {
    DrawnChart chart(Type::column, {{50}});
    chart.graph.colors.background = kGrey;
    for (const int border : {0, 1}) {
        chart.graph.border = border;
        chart.graph.colors.fill = 0;
        chart.draw();
        EXPECT_EQ(chart.picture.pixel({399, 299}), border ? kBlack : kGrey);
        EXPECT_EQ(chart.picture.pixel({4, 4}), kGrey);
        chart.graph.colors.fill = 1; // a line in every eighth row
        chart.draw();
        // Between the lines the ground turns white; the lines themselves, as in row 8, have the
        // background's colour.
        EXPECT_EQ(chart.picture.pixel({4, 4}), kWhite);
        EXPECT_EQ(chart.picture.pixel({4, 8}), kGrey);
    }
}

TEST(GraphDrawing, ThePictureIsKeptUntilTheChartChanges) {
    DrawnChart chart(Type::column, {{50}});
    auto shown = [&](CVColor ground = kWhite, int width = 400) {
        CVPictureDevice device({420, 300}, 96, ground);
        // The chart begins at 20, so the probe at 230 reads its column 210, the one read from the
        // clipboard below.
        chart.graph.Draw(device, {20, 0, 20 + width, 300});
        return device.picture();
    };
    const CVColor before = chart.colorOf(1);
    EXPECT_EQ(shown().pixel({230, 150}), before);
    // The colour is set directly, without MarkDirty, so both the screen and the clipboard still
    // show the kept picture.
    chart.series(1).colors.color = kBlack;
    EXPECT_EQ(shown().pixel({230, 150}), before);
    EXPECT_EQ(chart.graph.CopyToClipboard(), 0);
    EXPECT_EQ(cvClipboardPicture().pixel({210, 150}), before);
    // Another size cannot use the kept picture. Drawing anew brings the black that was set before.
    EXPECT_EQ(shown(kWhite, 399).pixel({230, 150}), kBlack);

    chart.graph.transparency = 50;
    chart.graph.MarkDirty();
    // Black at half strength on white gives about 128. Each change from here on is followed by
    // MarkDirty, without which the old picture would stay.
    EXPECT_NEAR(cvRed(shown().pixel({230, 150})), 128, 1);
    chart.graph.colors.background = kTransparentColor;
    chart.graph.MarkDirty();
    // With a transparent background the device's own ground shows beside the bar, and through the
    // bar at half strength: 128 / 2 = 64.
    EXPECT_EQ(shown(kGrey).pixel({100, 150}), kGrey);
    EXPECT_NEAR(cvRed(shown(kGrey).pixel({230, 150})), cvRed(kGrey) / 2, 1);
    chart.graph.transparency = 0;
    chart.graph.MarkDirty();
    EXPECT_EQ(shown(kGrey).pixel({230, 150}), kBlack);

    // More than a thousand million pixels; copying has to report failure with -1, where success
    // was 0.
    chart.graph.size = {32'767, 32'767};
    chart.graph.MarkDirty();
    EXPECT_EQ(chart.graph.CopyToClipboard(), -1);
}

} // namespace
