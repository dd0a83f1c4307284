/*
 * Checks how the lowest and highest value of some data become an axis: its rounded ends, its
 * ticks, the text of the ticks and the pixels of values. The helpers set up an axis of one data
 * type, scale it and write the ticks as one line of text to compare. Settings of the axis must be
 * in place before it is scaled, and automatic scaling writes the rounded ends back into it. Where
 * the type of chart or the points between the ends matter, a whole chart is scaled instead.
 */
#include "rf/graph/render/scale/tick_format.h"

#include "rf/graph/model/graph_values.h"
#include "tests/rf/graph/charted_report.h"

#include <gtest/gtest.h>

namespace {

BGRAXIS axisOf(RFValueType type) {
    BGRAXIS axis(BGRAxisKind::value, {}, {});
    axis.takeDataType(type);
    return axis;
}

// Twelve significant digits hide the rounding errors of steps such as 0.1. The number is printed
// for dates too, but then dropped in favour of textOf.
std::string ticksOf(const BGRAxisScale& scale) {
    std::string text;
    for (const BGRTickValue& tick : scale.ticks) {
        char number[40];
        std::snprintf(number, sizeof number, "%.12g", tick.value.view().asNumber());
        text += (text.empty() ? "" : " ") + (tick.value.type() == RFValueType::number ? number : textOf(tick.value));
    }
    return text;
}

std::unique_ptr<BGRAxisScale> scaled(BGRAXIS& axis, double lowest, double highest) {
    const RFValue low = RFValueView::ofNumber(lowest), high = RFValueView::ofNumber(highest);
    return zivScaleNumbers(axis, &low, &high);
}

// The result is dereferenced unchecked, so the text must be readable. With no type asked for, its
// form decides between date, time and both.
RFValue moment(const char16_t* text) {
    return *zivValueFromText(text, RFValueType::none);
}

TEST(AxisScale, NumbersGetRoundRanges) {
    using enum BGRScale;
    // Steps are round numbers: 12 to 987 takes 200 and ends at 1000. With five divisions asked
    // for, -1 to 990 takes 250, as 200 would need six steps from -200 to 1000. A step of 0.001
    // over 1e9 would make 1e12 ticks and is ignored. A logarithmic axis has no place for 0 and
    // begins at 1 here. Fixed ends stay, so -15 to 25 has ticks only at the tens between them.
    const struct {
        double lowest, highest;
        const char* ticks;
        BGRScale scale = linear;
        double roundTo = 0;
        uint16_t divisions = 0;
        bool isFixed = false;
    } cases[] = {
        {3, 47, "0 10 20 30 40 50"},
        {12, 987, "0 200 400 600 800 1000"},
        {0, 8810, "0 2000 4000 6000 8000 10000"},
        {0, 0, "0 2 4 6 8 10"},
        {1, 1, "0 0.2 0.4 0.6 0.8 1"},
        {0.031, 0.047, "0 0.01 0.02 0.03 0.04 0.05"},
        {0, 0.35, "0 0.1 0.2 0.3 0.4"},
        {0, 0.0000002, "0 5e-08 1e-07 1.5e-07 2e-07"},
        {0, 3e19, "0 1e+19 2e+19 3e+19"},
        {-1e308, 1e308, "-1e+308 -5e+307 0 5e+307 1e+308"},
        {-30, 70, "-50 0 50 100"},
        {-47, -3, "-50 -40 -30 -20 -10 0"},
        {-400000, 6900000, "-2000000 0 2000000 4000000 6000000 8000000"},
        {-1, 990, "-250 0 250 500 750 1000", linear, 0, 5},
        {0, 1, "0 0.5 1 1.5", linear, 0, 3},
        {-90, 0, "-100 -75 -50 -25 0", linear, 0, 4},
        {0, 47, "0 25 50", linear, 25},
        {0, 1e9, "0 200000000 400000000 600000000 800000000 1000000000", linear, 0.001},
        {0, 900, "1 10 100 1000", log10},
        {0.05, 50, "0.01 0.1 1 10 100", log10},
        {0, 1e12, "1 100000 10000000000 1e+15", log10},
        {1, 7, "1 2.71828182846 7.38905609893", logE},
        {20, 50, "20 30 40 50", linear, 0, 0, true},
        {-15, 25, "-10 0 10 20", linear, 0, 0, true},
        {0, 1, "0 0.333333333333 0.666666666667 1", linear, 0, 3, true},
    };
    for (const auto& test : cases) {
        BGRAXIS axis = axisOf(RFValueType::number);
        axis.scale = test.scale, axis.roundTo = test.roundTo, axis.majorDivisions = test.divisions;
        axis.autoScale = !test.isFixed;
        axis.SetMinMaxValue(test.lowest, test.highest);
        EXPECT_EQ(ticksOf(*scaled(axis, test.lowest, test.highest)), test.ticks) << test.lowest << " " << test.highest;
    }
}

TEST(AxisScale, LinesAndPointsThatAreFarFromTheOriginLeaveItOut) {
    // Zero is left out when it lies far off compared with the range: 9810 to 9930 spans 120 and
    // starts at 9800, while 60 to 110 spans 50 and keeps it. Columns and areas keep it even at
    // 9810, and so does a line whose values are all 98.
    const std::tuple<BGRGraphType, double, double, const char*> cases[] = {
        {BGRGraphType::line, 9810, 9930, "9800 9850 9900 9950"},
        {BGRGraphType::line, -1013, -990, "-1015 -1010 -1005 -1000 -995 -990"},
        {BGRGraphType::line, 60, 110, "0 50 100 150"},
        {BGRGraphType::line, 98, 98, "0 20 40 60 80 100"},
        {BGRGraphType::column, 9810, 9930, "0 2000 4000 6000 8000 10000"},
        {BGRGraphType::area, 9810, 9930, "0 2000 4000 6000 8000 10000"},
        // Between whole values there are no halves.
        {BGRGraphType::column, 1, 2, "0 1 2"},
        {BGRGraphType::column, 1, 1.5, "0 0.5 1 1.5"},
        {BGRGraphType::line, 101, 103, "101 102 103"},
    };
    for (const auto& [type, first, second, ticks] : cases) {
        const auto graph = emptyChart();
        graph->SetGraphType(type);
        BGRSERIES& series = *graph->GetSeries(graph->appendSeries(u"s"));
        series.InsertItem(0, u"a", first);
        series.InsertItem(0, u"b", second);
        EXPECT_EQ(ticksOf(*zivScaleAxis(*graph, BGRAxisKind::value)), ticks) << int(type) << " " << first;
    }
}

TEST(AxisScale, NumbersAreWrittenWithTheDigitsOfTheirSteps) {
    // The step sets the decimals: 0.5 makes 0 read 0.0. With ends 0.5 and 3.5 the step is 1, yet
    // the start needs a decimal. Steps of 1e-9 switch to exponents, with 0 left plain. On the
    // logarithmic axis each tick has its own digits, from 0.01 to 1,000.
    const struct {
        double lowest, highest;
        const char* labels;
        BGRAxisKind kind = BGRAxisKind::value;
        BGRScale scale = BGRScale::linear;
        uint16_t divisions = 0; // of a fixed range
    } cases[] = {
        {-400000, 6900000, "-2,000,000 0 2,000,000 4,000,000 6,000,000 8,000,000"},
        {0, 1.2, "0.0 0.5 1.0 1.5"},
        {0, 0.00001, "0.000000 0.000002 0.000004 0.000006 0.000008 0.000010"},
        {0, 3e-9, "0 1.0E-09 2.0E-09 3.0E-09"},
        {0, 3e19, "0 1.0E+19 2.0E+19 3.0E+19"},
        {1900, 2000, "1900 1950 2000", BGRAxisKind::category, BGRScale::linear, 2},
        {0, 12000, "0 5,000 10,000 15,000", BGRAxisKind::category},
        {0.05, 500, "0.01 0.1 1 10 100 1,000", BGRAxisKind::value, BGRScale::log10},
        {0, 1, "0.000 0.333 0.667 1.000", BGRAxisKind::value, BGRScale::linear, 3},
        {0.5, 3.5, "0.5 1.5 2.5 3.5", BGRAxisKind::value, BGRScale::linear, 3},
    };
    for (const auto& test : cases) {
        BGRAXIS axis = axisOf(RFValueType::number);
        // A number of divisions also means a fixed range in this table, unlike in the first one.
        axis.scale = test.scale, axis.majorDivisions = test.divisions, axis.autoScale = test.divisions == 0;
        axis.SetMinMaxValue(test.lowest, test.highest);
        const auto scale = scaled(axis, test.lowest, test.highest);
        std::string labels;
        for (const BGRTickValue& tick : scale->ticks) {
            QMCPPDISPLAYDEF look;
            look.keepDisplayFormat(zivFormatOfTick(*scale, tick, test.kind));
            labels += (labels.empty() ? "" : " ") + ShrToUtf8(look.Format(tick.value).text);
        }
        EXPECT_EQ(labels, test.labels);
    }
}

TEST(AxisScale, NumbersFindTheirPixels) {
    BGRAXIS axis = axisOf(RFValueType::number);
    const auto linear = scaled(axis, -30, 70);
    EXPECT_EQ(std::pair(axis.minimum, axis.maximum), std::pair(-50., 100.));
    // The strip runs from 500 down to 100, and 25 is halfway between -50 and 100. Values beyond
    // the axis stop at its end. Zero lies 50 / 150 of the way along, at 100 of 300 pixels.
    EXPECT_EQ(linear->NumberToPixel({500, 100}, 25), 300);
    EXPECT_EQ(linear->NumberToPixel({500, 100}, 1e308), 100);
    EXPECT_EQ(linear->baseLine({0, 300}), 100);

    axis.scale = BGRScale::log10;
    const auto decades = scaled(axis, 0.1, 100);
    // From 0.1 to 100 there are three decades of 100 pixels each, and 10 is two above the start.
    // Zero has no logarithm and lands where 1 stands.
    EXPECT_EQ(decades->NumberToPixel({0, 300}, 10), 200);
    EXPECT_EQ(decades->NumberToPixel({0, 300}, 0), 100);

    axis.scale = BGRScale::linear, axis.autoScale = 0;
    axis.SetMinMaxValue(-9, -1);
    // The data range of 0 to 0 is ignored, as the ends are fixed. Zero lies above -1, so the base
    // line stops at the end nearest to it.
    EXPECT_EQ(scaled(axis, 0, 0)->baseLine({0, 300}), 300);
}

TEST(AxisScale, AZeroHidesNoFractionsOnALogarithmicAxis) {
    const auto graph = emptyChart();
    BGRSERIES& series = *graph->GetSeries(graph->appendSeries(u"s"));
    for (const double value : {0.5, 0., 0.002})
        series.InsertItem(0, u"c" + ShrIntegerText(series.GetItemCount()), value);
    graph->valueAxis.scale = BGRScale::log10;
    // Starting at 1 because of the 0 would lose 0.002. The smallest positive value must count
    // instead, and it rounds down to 0.001.
    EXPECT_EQ(ticksOf(*zivScaleAxis(*graph, BGRAxisKind::value)), "0.001 0.01 0.1 1");
}

TEST(AxisScale, DatesAndTimesGoInStepsOfTheCalendar) {
    // Days have no halves here, so a step of 0.5 days becomes 1. A 7 without a unit is ignored.
    // Steps of 3 months start in January although the data starts in February. After 9999 there is
    // no year to step to, so one tick is left. Microseconds over 4:10 minutes would make 250
    // million ticks and give way to minutes.
    const struct {
        const char16_t *first, *last;
        const char* ticks;
        double roundTo = 0;
        BGRUnit unit = BGRUnit::automatic;
    } cases[] = {
        {u"2023-01-01", u"2023-03-10", "2023-01-01 2023-01-15 2023-01-29 2023-02-12 2023-02-26 2023-03-12"},
        {u"2023-02-10", u"2023-11-02", "2023-01-01 2023-03-01 2023-05-01 2023-07-01 2023-09-01 2023-11-01 2024-01-01"},
        {u"2011-06-01", u"2020-02-01", "2011-01-01 2013-01-01 2015-01-01 2017-01-01 2019-01-01 2021-01-01"},
        {u"2023-05-01", u"2023-05-01", "2023-05-01 2023-06-01 2023-07-01 2023-08-01 2023-09-01 2023-10-01 2023-11-01"},
        {u"2023-01-01", u"2023-01-03", "2023-01-01 2023-01-02 2023-01-03", 0.5, BGRUnit::days},
        {u"2023-01-01", u"2023-01-03", "2023-01-01 2023-01-02 2023-01-03", 7},
        {u"2023-02-10", u"2023-05-01", "2023-01-01 2023-04-01 2023-07-01", 3, BGRUnit::months},
        {u"9999-12-29", u"9999-12-31", "9999-01-01", 5, BGRUnit::years},
        {u"08:00", u"10:45", "00:00:00 02:00:00 04:00:00 06:00:00 08:00:00 10:00:00 12:00:00"},
        {u"14:32", u"14:38", "14:32:00 14:33:00 14:34:00 14:35:00 14:36:00 14:37:00 14:38:00"},
        {u"13:20", u"17:10",
         "13:00:00 13:30:00 14:00:00 14:30:00 15:00:00 15:30:00 16:00:00 16:30:00 17:00:00 17:30:00"},
        {u"00:00", u"00:00", "00:00:00 02:00:00 04:00:00 06:00:00 08:00:00 10:00:00 12:00:00"},
        {u"00:00", u"00:04:10", "00:00:00 00:01:00 00:02:00 00:03:00 00:04:00 00:05:00", 1, BGRUnit::microseconds},
        {u"2023-01-01 09:00", u"2023-01-02 10:45", "2023-01-01 00:00:00 2023-01-02 00:00:00 2023-01-03 00:00:00", 1,
         BGRUnit::days},
    };
    for (const auto& test : cases) {
        const RFValue first = moment(test.first), last = moment(test.last);
        BGRAXIS axis = axisOf(first.type());
        axis.roundTo = test.roundTo;
        axis.SetRoundToUnit(test.unit);
        EXPECT_EQ(ticksOf(*zivScaleDateTimes(axis, &first, &last)), test.ticks);
    }
}

TEST(AxisScale, MonthsAreEquallyLongAndLabelsStandAtTheirDates) {
    BGRAXIS axis = axisOf(RFValueType::date);
    axis.majorDivisions = 2;
    const RFValue first = moment(u"2023-01-01"), last = moment(u"2023-06-01");
    const auto scale = zivScaleDateTimes(axis, &first, &last);
    // Five months share 155 pixels, 31 each whatever their days; March 16 is two months and 15 of
    // 31 days on. A date before the axis stays at its start. The second tick stands at 0.2, one
    // month of five.
    EXPECT_EQ(scale->DataValueToPixel({0, 155}, moment(u"2023-03-16")), 2 * 31 + 15);
    EXPECT_EQ(scale->DataValueToPixel({0, 155}, moment(u"1999-01-01")), 0);
    EXPECT_DOUBLE_EQ(scale->ticks.at(1).share, 0.2);
}

} // namespace
