/*
 * Checks conversions between report units and pixels for each axis, with zoom, printing and
 * lengths at the ends of the integer range.
 */
#include "rf/engine/report/measures/units.h"

#include <gtest/gtest.h>

TEST(Units, EngineUnitsToPixelsAndBack) {
    RFUnits units;
    EXPECT_EQ(units.toPixelsX(32), 7);
    EXPECT_EQ(units.toPixelsX(-32), -7);
    EXPECT_EQ(units.toPixelsY(64), 16);
    EXPECT_EQ(units.fromPixelsX(7), 32);
    EXPECT_EQ(units.fromPixelsY(16), 64);
    // Several units make up one pixel, so going from pixels to units and back must lose nothing,
    // below zero too.
    for (int pixels = -2000; pixels < 2000; ++pixels) {
        EXPECT_EQ(units.toPixelsX(units.fromPixelsX(pixels)), pixels);
        EXPECT_EQ(units.toPixelsY(units.fromPixelsY(pixels)), pixels);
    }
    units.isPrinting = true;
    units.printerY = 600;
    EXPECT_EQ(units.toPixelsY(384), 600);
}

TEST(Units, ZoomRoundsUpAndCutsBack) {
    RFUnits units{.kind = RFUnitKind::pixels, .zoom = 150};
    // 7 at 150 percent is 10.5 and becomes 11; back, 11 / 1.5 is 7.33 and becomes 7. A zoom of 0
    // counts as 100.
    EXPECT_EQ(units.toPixelsX(7), 11);
    EXPECT_EQ(units.fromPixelsX(11), 7);
    units.zoom = 0;
    EXPECT_EQ(units.toPixelsX(7), 7);
}

TEST(Units, ThousandthsOfAnInchAndOfACentimetre) {
    const RFUnits inches{.kind = RFUnitKind::thousandthsInch}, centimetres{.kind = RFUnitKind::thousandthsCentimetre};
    EXPECT_EQ(inches.toPixelsX(1000), 96);
    EXPECT_EQ(inches.toPixelsX(-1), 0);
    EXPECT_EQ(centimetres.toPixelsY(2540), 96);
}

TEST(Units, AbsurdLengthsCanStillBeAddedUp) {
    const RFUnits units{.kind = RFUnitKind::pixels, .zoom = 1000};
    // Results stay below an eighth of the range, so eight can be added without overflow.
    EXPECT_LT(units.toPixelsX(INT32_MAX), INT32_MAX / 8);
    EXPECT_GT(units.toPixelsY(INT32_MIN), INT32_MIN / 8);
    EXPECT_EQ(units.toPixelsY(units.coveringPixelsY(INT32_MAX)), units.toPixelsY(INT32_MAX));
}
