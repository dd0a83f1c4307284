/*
 * Tests how a bitmap object paints an image file on a page. The fixture writes a two-coloured
 * image before each test and removes it afterwards, and paint() compiles a one-row report around a
 * file and gives back a page of 100 by 50 pixels. The tests compare single pixels with the colours
 * that the object's place and attributes call for.
 */
#include "tests/rf/layout/painted_report.h"

#include <filesystem>
#include <fstream>

namespace {

class Pictures : public testing::Test {
protected:
    // Red at the left and blue at the right.
    void SetUp() override {
        CVPictureDevice device({20, 10});
        device.fillRect({0, 0, 10, 10}, kRed);
        device.fillRect({10, 0, 20, 10}, kBlue);
        ASSERT_TRUE(device.picture().save(ShrFromUtf8(m_file)));
    }
    void TearDown() override { std::filesystem::remove(m_file); }

    CVPicture paint(const std::string& attributes, const std::string& file) {
        PaintedReport report("header(height=0) detail(height=50) footer(height=0) summary(height=0) "
                             "bitmap(band=detail filename=\"" +
                                 file + "\" x=\"10\" y=\"5\" width=\"40\" height=\"40\" border=\"0\" " + attributes +
                                 ")",
                             {{"row"}});
        // A report that did not compile gives an empty picture instead of a call on a null
        // instance.
        return report.instance ? report.paint(100, 50) : CVPicture();
    }

    static constexpr CVColor kRed = cvRgb(255, 0, 0), kBlue = cvRgb(0, 0, 255);
    const std::string m_file = testing::TempDir() + "rowframe_pictures_test.png";
};

TEST_F(Pictures, FillTheirPlace) {
    const CVPicture page = paint("", m_file);
    // The place covers x from 10 to 49 and y from 5 to 44, and the halves meet at x = 30, so the
    // points lie close to the edges on both sides.
    const std::pair<CVPoint, CVColor> pixels[] = {{{9, 20}, kWhite},  {{12, 6}, kRed},   {{28, 43}, kRed},
                                                  {{32, 6}, kBlue},   {{48, 43}, kBlue}, {{51, 20}, kWhite},
                                                  {{30, 46}, kWhite}, {{30, 4}, kWhite}};
    for (const auto& [at, color] : pixels)
        EXPECT_EQ(page.pixel(at), color) << at.x << "," << at.y;
    EXPECT_EQ(paint("invert=\"1\"", m_file).pixel({12, 20}), cvRgb(0, 255, 255));
    // 255 is pure red here, so the left half lets the white page through.
    EXPECT_EQ(paint("transparentcolor=\"255\"", m_file).pixel({12, 20}), kWhite);
}

TEST_F(Pictures, ThatCannotBeReadLeaveTheirPlaceFree) {
    std::ofstream(m_file) << "no picture";
    for (const std::string& file : {m_file, std::string("/nowhere/at/all.png"), std::string()})
        EXPECT_EQ(paint("", file).pixel({20, 20}), kWhite) << file;
}

TEST_F(Pictures, FollowTheirFile) {
    PaintedReport report("header(height=0) detail(height=50) footer(height=0) summary(height=0) "
                         "bitmap(band=detail filename=\"" +
                             m_file + "\" x=\"0\" y=\"0\" width=\"40\" height=\"40\" border=\"0\")",
                         {{"row"}});
    EXPECT_EQ(report.paint(100, 50).pixel({5, 5}), kRed);
    CVPictureDevice other({4, 4}, 96, kBlue);
    ASSERT_TRUE(other.picture().save(ShrFromUtf8(m_file)));
    // Two saves in quick succession may get the same file time, so the second is dated an hour
    // ahead.
    std::filesystem::last_write_time(m_file, std::filesystem::file_time_type::clock::now() + std::chrono::hours(1));
    EXPECT_EQ(report.paint(100, 50).pixel({5, 5}), kBlue);
}

} // namespace
