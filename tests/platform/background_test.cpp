/*
 * Paints backgrounds on a white page of 100 by 100 pixels and looks at single pixels or at the
 * rectangle around the ink. Each call of paint() has a new device, so nothing of an earlier
 * background is left, while the tests change one CVBackground step by step and carry its settings
 * along. Blended colours are held against bounds, as their exact values depend on rounding.
 */
#include "platform/draw/pictures/background.h"

#include "tests/platform/drawing.h"

#include <gtest/gtest.h>

#include <filesystem>

namespace {
const CVColor kRed = cvRgb(255, 0, 0), kBlue = cvRgb(0, 0, 255);
constexpr int kSize = 100;

CVPicture paint(const CVBackground& background, const CVShape& shape = CVShape::rectangle({0, 0, kSize, kSize})) {
    CVPictureDevice device({kSize, kSize});
    ShrPaintBackground(device, background, shape);
    return device.picture();
}

TEST(Background, RunsFromOneColorToTheOther) {
    struct Case {
        CVBrushMode mode;
        CVPoint first, last; // where each colour is pure
    };
    const Case cases[] = {
        {CVBrushMode::horizontal, {0, 50}, {99, 50}},  {CVBrushMode::vertical, {50, 0}, {50, 99}},
        {CVBrushMode::angular, {0, 99}, {99, 0}},      {CVBrushMode::elliptic, {50, 50}, {0, 0}},
        {CVBrushMode::rectangular, {50, 50}, {50, 0}},
    };
    for (const Case& test : cases) {
        CVBackground background;
        background.mode = test.mode;
        background.color = kRed;
        background.gradientColor = kBlue;
        background.gradientAngle = -45;
        const CVPicture picture = paint(background);
        EXPECT_GT(cvRed(picture.pixel(test.first)), 240) << int(test.mode);
        EXPECT_GT(cvBlue(picture.pixel(test.last)), 240) << int(test.mode);

        background.repetitionMode = 2;
        background.repetitionCount = 2;
        // Two runs now share the way, so shortly behind its middle the colour has begun again at
        // red. In the horizontal case the middle is x = 49 and the pixel is x = 53.
        const CVPoint middle{(test.first.x + test.last.x) / 2, (test.first.y + test.last.y) / 2};
        EXPECT_GT(cvRed(paint(background)
                            .pixel({middle.x + (test.last.x > test.first.x ? 4 : -4),
                                    middle.y + (test.last.y > test.first.y ? 4 : -4)})),
                  180)
            << int(test.mode);
        // Nine twentieths of the way, shortly before the second run begins: from 0 to 99 that is
        // 891 / 20 = 44, where the first run is nearly blue.
        const CVPoint endOfFirstRun{(test.first.x * 11 + test.last.x * 9) / 20,
                                    (test.first.y * 11 + test.last.y * 9) / 20};
        EXPECT_GT(cvBlue(paint(background).pixel(endOfFirstRun)), 180) << int(test.mode);
    }
}

TEST(Background, LetsThroughWhatItShould) {
    CVBackground background;
    background.color = kBlack;
    EXPECT_FALSE(ShrBackgroundNeedsPaint(background));
    background.transparency = 50;
    EXPECT_TRUE(ShrBackgroundNeedsPaint(background));
    EXPECT_NEAR(cvRed(paint(background).pixel({50, 50})), 128, 2);
    const CVPicture round = paint(background, CVShape::ellipse({0, 0, kSize, kSize}));
    EXPECT_EQ(round.pixel({2, 2}), kWhite);
    EXPECT_NE(round.pixel({50, 50}), kWhite);
    background.hasNoColor = true;
    EXPECT_TRUE(inkOf(paint(background)).isEmpty());
}

TEST(Background, PlacesItsPicture) {
    const std::filesystem::path path = std::filesystem::path(testing::TempDir()) / "rowframe_ground.png";
    // Blue on the left and red on the right, so that a pixel tells which half it came from.
    CVPictureDevice ground({20, 10}, 96, kRed);
    ground.fillRect({0, 0, 10, 10}, kBlue);
    ASSERT_TRUE(ground.picture().save(path.u16string()));

    struct Case {
        CVPictureMode mode;
        CVRect ink;
    };
    // fitWidth enlarges the picture 5 times, to 100 by 50. fitHeight enlarges it 10 times, to 200
    // by 100, and the shape cuts that to 100 by 100. fitBoth takes the smaller factor.
    const Case cases[] = {
        {CVPictureMode::original, {0, 0, 20, 10}},    {CVPictureMode::fitWidth, {0, 0, 100, 50}},
        {CVPictureMode::fitHeight, {0, 0, 100, 100}}, {CVPictureMode::fitBoth, {0, 0, 100, 50}},
        {CVPictureMode::stretch, {0, 0, 100, 100}},   {CVPictureMode::tile, {0, 0, 100, 100}},
    };
    CVBackground background;
    background.mode = CVBrushMode::picture;
    background.pictureFile = path.u16string();
    for (const Case& test : cases) {
        background.pictureMode = test.mode;
        EXPECT_EQ(inkOf(paint(background)), test.ink) << int(test.mode);
    }
    // The blue half goes, so red moves into the corner. The mode is still tile, from the last
    // case.
    background.clipLeft = 50;
    EXPECT_EQ(paint(background).pixel({2, 2}), kRed);
    std::filesystem::remove(path);
    background.pictureFile = u"/no/such/file.png";
    EXPECT_TRUE(inkOf(paint(background)).isEmpty());
}
} // namespace
