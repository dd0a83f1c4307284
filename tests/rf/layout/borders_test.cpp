// Borders to the pixel, against the rules written out by hand.
#include "rf/engine/render/paint/borders.h"

#include "platform/draw/painter_device.h"
#include "rf/api/assembly.h"
#include "rf/engine/report/instance.h"

#include <gtest/gtest.h>

#include <map>
#include <string>

namespace {

// One letter a colour: "." the ground, "#" black, "S" shadow, "D" dark shadow, "L" light, "H" highlight, "?" any other.
std::string drawn(const RFBorderLook& look, const CVRect& rect = {4, 4, 8, 7},
                  const RFInstance& instance = RFInstance(rfExtensions())) {
    // The ground must differ from the colours a border is drawn in, or painted pixels would pass
    // for untouched ones.
    constexpr CVColor kGround = cvRgb(1, 2, 3);
    const std::map<CVColor, char> letters = {{kGround, '.'},
                                             {kBlack, '#'},
                                             {GetSysColor(CVSystemColor::buttonShadow), 'S'},
                                             {GetSysColor(CVSystemColor::darkShadow), 'D'},
                                             {GetSysColor(CVSystemColor::light), 'L'},
                                             {GetSysColor(CVSystemColor::buttonHighlight), 'H'}};
    CVPictureDevice device({12, 12}, 96, kGround);
    DrawBorder(device, instance, rect, look);
    const CVPicture picture = device.picture();
    std::string rows;
    // Both loops begin at 1, so the first letter of a row is x = 1 and pixel 4 is the fourth
    // letter. Rows with nothing but ground are dropped, so a wrong height of the whole border
    // would not show in the text.
    for (int y = 1; y < 12; ++y) {
        std::string row;
        for (int x = 1; x < 12; ++x) {
            const auto letter = letters.find(picture.pixel({x, y}));
            row += letter == letters.end() ? '?' : letter->second;
        }
        if (row.find_first_not_of('.') != row.npos)
            rows += row + "\n";
    }
    return rows;
}

TEST(Borders, AreDrawnToThePixel) {
    struct Case {
        int border;
        const char* pixels; // around four pixels by three
    };
    // The rectangle covers x 4 to 7 and y 4 to 6. A plain frame lies one pixel outside it, border
    // 1 adds a shadow that reaches 4 pixels to the right and below, and 5 and 6 have two rings
    // around it.
    const Case cases[] = {
        {0, ""},
        {1, "..######...\n..#....#...\n..#....#...\n..#....#SSS\n..######SSS\n.....SSSSSS\n.....SSSSSS\n.....SSSSSS\n"},
        {2, "..######...\n..#....#...\n..#....#...\n..#....#...\n..######...\n"},
        {4, "...####....\n"},
        {5, ".SSSSSSSS..\n.SDDDDDDH..\n.SD....LH..\n.SD....LH..\n.SD....LH..\n.SDLLLLLH..\n.SHHHHHHH..\n"},
        {6, ".LLLLLLLL..\n.LHHHHHHD..\n.LH....SD..\n.LH....SD..\n.LH....SD..\n.LHSSSSSD..\n.LDDDDDDD..\n"},
        {9, ""},
    };
    for (const Case& test : cases)
        EXPECT_EQ(drawn({.border = test.border}), test.pixels) << "border " << test.border;
    // The gap covers x 5 and 6 and reaches from y 0 to 12, so it opens the lower line as well as
    // the upper.
    EXPECT_EQ(drawn({.border = 2, .gap = {5, 0, 7, 12}}),
              "..##..##...\n..#....#...\n..#....#...\n..#....#...\n..##..##...\n")
        << "a caption breaks the frame";
    EXPECT_EQ(drawn({.border = 2}, {4, 4, 4, 7}), "") << "nothing has no frame";
}

TEST(Borders, GrowWithZoomAndPrinter) {
    RFInstance instance{rfExtensions()};
    EXPECT_EQ(GetBorderMetrics(instance, 1), (RFBorderWidths{1, 1, 4, 4}));
    instance.units.zoom = 150;
    // At 150 percent the shadow grows from 4 to 6, while a line of 1 stays 1 because 1.5 is cut
    // off.
    EXPECT_EQ(GetBorderMetrics(instance, 1), (RFBorderWidths{1, 1, 6, 6}));
    // The two rings of one pixel become 2 * 1.5 = 3 pixels.
    EXPECT_EQ(GetBorderMetrics(instance, 5), (RFBorderWidths{3, 3, 3, 3}));
    EXPECT_EQ(GetBorderMetrics(instance, 0), (RFBorderWidths{}));
    // Zoom goes back to 100, so what follows comes from the printer's resolution alone: 2 pixels
    // at 96 dots per inch are 12.5 at 600, cut to 12.
    instance.units.zoom = 100;
    instance.units.isPrinting = true;
    instance.units.printerX = instance.units.printerY = 600;
    EXPECT_EQ(GetBorderMetrics(instance, 6), (RFBorderWidths{12, 12, 12, 12})) << "600 dots per inch on paper";
    EXPECT_EQ(rfBevelLineWidth(instance), 3);
}

} // namespace
