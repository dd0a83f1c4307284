/*
 * Draws on small picture devices and compares the result dot by dot, mostly as rows of text from
 * pixelsOf(). The cases fix which edge pixels belong to a shape, how clips and translations add
 * up, and which way slices run. The last test draws the same scene directly and through a
 * CVRecorder, then replays the recording on new devices, where no pixel may differ.
 */
#include "platform/draw/device.h"

#include "platform/draw/recording.h"
#include "platform/draw/text/text.h"
#include "tests/platform/drawing.h"
#include "tests/support/picture_difference.h"

#include <QRegion>
#include <gtest/gtest.h>

#include <functional>
#include <thread>

namespace {
const CVPen kPen = CVPen::solid(kBlack);
const CVBrush kGray = CVBrush::solid(cvRgb(128, 128, 128));

TEST(Device, CoversTheRightPixels) {
    struct Case {
        const char* what;
        std::function<void(CVDevice&)> draw;
        const char* pixels;
    };
    // Rectangles name their edges, and the right and bottom ones lie outside: {1, 1, 4, 3} fills
    // columns 1 to 3 and rows 1 to 2. An outline changes this for shapes, since it covers the last
    // row and column as well.
    const Case cases[] = {
        {"a filled rectangle",
         [](CVDevice& d) {
             d.fillRect({1, 1, 4, 3}, kBlack);
         },
         "......\n.###..\n.###..\n......\n"},
        {"a shape with an outline",
         [](CVDevice& d) {
             d.drawShape(CVShape::rectangle({1, 0, 5, 4}), kPen, kGray);
         },
         ".####.\n.#oo#.\n.#oo#.\n.####.\n"},
        {"a shape without one leaves out its last row and column",
         [](CVDevice& d) {
             d.drawShape(CVShape::rectangle({1, 0, 5, 4}), CVPen::none(), CVBrush::solid(kBlack));
         },
         ".###..\n.###..\n.###..\n......\n"},
        {"an outline alone",
         [](CVDevice& d) {
             d.drawShape(CVShape::rectangle({1, 0, 5, 4}), kPen, CVBrush::none());
         },
         ".####.\n.#..#.\n.#..#.\n.####.\n"},
        {"lines leave out their last pixel",
         [](CVDevice& d) {
             d.drawLine({1, 0}, {4, 0}, kPen);
             // Drawn backwards, the pixel left out is the one at x = 1, so the direction of a line
             // matters.
             d.drawLine({4, 2}, {1, 2}, kPen);
             d.drawLine({0, 1}, {0, 3}, kPen);
             d.drawLine({5, 3}, {5, 1}, kPen);
         },
         ".###..\n#.....\n#.####\n.....#\n"},
        {"dots",
         [](CVDevice& d) {
             d.drawLine({0, 1}, {6, 1}, {CVPenStyle::dot});
         },
         "......\n###...\n......\n......\n"},
        {"a sharp polygon",
         [](CVDevice& d) {
             // A pixel belongs to the polygon if its centre does. The slanted edge is at x = 6 -
             // 2y, so the row with its centre at y = 0.5 reaches to 5 and has five pixels, the
             // next reaches to 3 and has three, and the last has one.
             d.fillPolygon(std::array<CVPoint, 3>{{{0, 0}, {6, 0}, {0, 3}}}, CVBrush::solid(kBlack), CVEdges::sharp);
         },
         "#####.\n###...\n#.....\n......\n"},
        {"a clip to a polygon",
         [](CVDevice& d) {
             d.clipPolygon(std::array<CVPoint, 3>{{{0, 0}, {6, 0}, {0, 3}}});
             d.fillRect({1, 0, 9, 9}, kBlack);
         },
         ".####.\n.##...\n......\n......\n"},
        {"an inverted rectangle",
         [](CVDevice& d) {
             d.fillRect({0, 0, 3, 2}, kBlack);
             d.invertRect({1, 1, 5, 3});
         },
         "###...\n#..##.\n.####.\n......\n"},
        {"a moved and clipped rectangle",
         [](CVDevice& d) {
             {
                 // The clip is given in moved coordinates: its hole at (1, 0) ends up at pixel (3,
                 // 1). The block ends before the next fill, which needs the old origin and clip
                 // back to reach the lower left corner.
                 CVSavedState saved(d);
                 d.translate(2, 1);
                 d.clip(CVRegion(QRegion(0, 0, 3, 2) - QRegion(1, 0, 1, 1)));
                 d.fillRect({-5, -5, 9, 9}, kBlack);
             }
             d.fillRect({0, 3, 1, 4}, kBlack);
         },
         "......\n..#.#.\n..###.\n#.....\n"},
    };
    for (const Case& test : cases) {
        CVPictureDevice device({6, 4});
        test.draw(device);
        EXPECT_EQ(pixelsOf(device.picture()), test.pixels) << test.what;
    }
}

TEST(Device, SlicesRunCounterClockwise) {
    auto quarters = [](CVPoint from, CVPoint to) {
        CVPictureDevice device({40, 40});
        device.drawSlice({{20, 20}, 15, from, to}, CVPen::none(), CVBrush::solid(kBlack), CVEdges::sharp);
        std::string seen;
        // One pixel in each quarter, beginning at the upper right and going counterclockwise, then
        // one beyond the radius of 15 that has to stay white.
        for (const CVPoint at : {CVPoint{26, 14}, {14, 14}, {14, 26}, {26, 26}, {38, 38}})
            seen += device.picture().pixel(at) == kBlack ? '#' : '.';
        return seen;
    };
    EXPECT_EQ(quarters({35, 20}, {20, 5}), "#....");
    EXPECT_EQ(quarters({20, 5}, {35, 20}), ".###.");
    // Equal ends mean the full circle, not an empty slice.
    EXPECT_EQ(quarters({20, 5}, {20, 5}), "####.");
}

TEST(Device, TellsWhatCanStillBeDrawnOn) {
    const CVDeviceMetrics metrics{CVDeviceKind::printer, 600, 600, {100, 80}};
    CVRecorder recorder(metrics);
    CVPictureDevice picture({100, 80});
    for (CVDevice* device : {static_cast<CVDevice*>(&recorder), static_cast<CVDevice*>(&picture)}) {
        EXPECT_EQ(device->clipBounds(), (CVRect{0, 0, 100, 80}));
        device->save();
        device->translate(10, 20);
        // The bounds are told in the coordinates of the moment, so moving the origin by (10, 20)
        // shifts them the other way.
        EXPECT_EQ(device->clipBounds(), (CVRect{-10, -20, 90, 60}));
        device->clip(CVRect{0, 0, 30, 30});
        device->translate(5, 5);
        device->clip(CVRect{0, 0, 50, 10});
        // The first clip now reaches from -5 to 25 in both directions, as the origin has moved by
        // 5 since. Cut with {0, 0, 50, 10}, it leaves 25 by 10.
        EXPECT_EQ(device->clipBounds(), (CVRect{0, 0, 25, 10}));
        device->restore();
        EXPECT_EQ(device->clipBounds(), (CVRect{0, 0, 100, 80}));
    }
    EXPECT_EQ(recorder.metrics(), metrics);
}

// Wherever it lies: a picture with stripes a dot wide has no grey ones.
TEST(Device, APictureAsDenseAsTheScreenIsCopiedDotByDot) {
    for (const double density : {1.0, 1.25, 1.5, 2.0}) {
        CVPictureDevice stripes = CVPictureDevice::dense({9, 9}, density);
        const int dots = stripes.picture().size().width;
        // Undoes the density, so that one unit is one dot and the stripes have sharp edges.
        stripes.scale(1 / density, 1 / density);
        for (int x = 0; x < dots; x += 2)
            stripes.fillRect({x, 0, x + 1, dots}, kBlack);
        for (const int place : {0, 3, 5}) {
            CVPictureDevice screen = CVPictureDevice::dense({20, 20}, density);
            // With a density of 1.25 this puts the origin at dot 1.25, between two dots. A copy
            // that kept the fraction would blend the stripes into grey.
            screen.translate(1, 1);
            screen.drawPicture(stripes.picture(), CVRect::at(place, place, 9, 9));
            const std::string pixels = pixelsOf(screen.picture());
            EXPECT_EQ(std::ranges::count(pixels, 'o'), 0) << density << " " << place;
            // Every second column is black, beginning with the first: 9 dots give 5 columns of 9,
            // which is 45.
            EXPECT_EQ(std::ranges::count(pixels, '#'), (dots + 1) / 2 * dots) << density << " " << place;
        }
    }
}

TEST(Recording, DrawsTheSamePixelsAgain) {
    CVPictureDevice direct({200, 100});
    drawOneOfEach(direct);

    CVRecorder recorder(direct.metrics());
    drawOneOfEach(recorder);
    const CVRecording page = recorder.take();
    // Taking the page empties the recorder, so a second take finds nothing.
    EXPECT_TRUE(recorder.take().isEmpty());

    CVPictureDevice again({200, 100});
    page.replay(again);
    EXPECT_EQ(cvPictureDifference(direct.picture(), again.picture(), 0), 0);

    CVPicture elsewhere;
    // Replays on another thread. The join has to come before the comparison, as the thread writes
    // to a local variable of this test.
    std::thread([&] {
        CVPictureDevice device({200, 100});
        page.replay(device);
        elsewhere = device.picture();
    }).join();
    EXPECT_EQ(cvPictureDifference(direct.picture(), elsewhere, 0), 0);
}
} // namespace
