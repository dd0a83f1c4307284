/*
 * Tests how bitmap objects paint image files: their place and size, shrinking, animation, names
 * that a host resolves, and files that change. The fixture writes a two-coloured image before each
 * test and removes it afterwards, and a test may overwrite that file with other content. Simple
 * cases go through paint(), which builds a new one-row report for each call; tests that need a
 * view, a host or the same report twice build their own.
 */
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/render/rendering_engine.h"
#include "tests/rf/layout/painted_report.h"
#include "vm/context.h"

#include <filesystem>
#include <fstream>
#include <thread>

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
        return report.instance ? report.paint(100, 50) : CVPicture();
    }

    static constexpr CVColor kRed = cvRgb(255, 0, 0), kBlue = cvRgb(0, 0, 255);
    const std::string m_file = testing::TempDir() + "rowframe_pictures_test.png";
};

TEST_F(Pictures, FillTheirPlace) {
    const CVPicture page = paint("", m_file);
    // In a place of 40 by 40 the image of 20 by 10 is stretched twofold across and fourfold down,
    // so red gives way to blue at x = 10 + 20 = 30.
    const std::pair<CVPoint, CVColor> pixels[] = {{{9, 20}, kWhite},  {{12, 6}, kRed},   {{28, 43}, kRed},
                                                  {{32, 6}, kBlue},   {{48, 43}, kBlue}, {{51, 20}, kWhite},
                                                  {{30, 46}, kWhite}, {{30, 4}, kWhite}};
    for (const auto& [at, color] : pixels)
        EXPECT_EQ(page.pixel(at), color) << at.x << "," << at.y;
    EXPECT_EQ(paint("invert=\"1\"", m_file).pixel({12, 20}), cvRgb(0, 255, 255));
    EXPECT_EQ(paint("transparentcolor=\"255\"", m_file).pixel({12, 20}), kWhite);
}

TEST_F(Pictures, OfTheirOwnSizeAreNotStretchedOverTheMargin) {
    PaintedReport report("header(height=0) detail(height=50) footer(height=0) summary(height=0) "
                         "bitmap(band=detail name=logo x=\"10\" y=\"5\" width=\"40\" height=\"40\" border=\"0\" "
                         "originalsize=yes)",
                         {{"row"}});
    // Nothing comes back when the change succeeds. The file is set after the compile, so the
    // object has to take its size from it then.
    EXPECT_FALSE(rfInstanceModify(*report.instance, ShrFromUtf8("logo.filename='" + m_file + "'")));
    // The image is 20 pixels wide and the object reports 5 more, which must stay free of colour.
    EXPECT_EQ(ShrToUtf8(rfInstanceDescribe(*report.instance, u"logo.width")), "25");
    const CVPicture page = report.paint(100, 50);
    // Each half has 10 by 10 pixels; a stretched image would cover more than 100 of either colour.
    EXPECT_EQ(countPixels(page, {0, 0, 100, 50}, kRed), 100);
    EXPECT_EQ(countPixels(page, {0, 0, 100, 50}, kBlue), 100);
}

TEST_F(Pictures, ThatCannotBeReadLeaveTheirPlaceFree) {
    std::ofstream(m_file) << "no picture";
    for (const std::string& file : {m_file, std::string("/nowhere/at/all.png"), std::string()})
        EXPECT_EQ(paint("", file).pixel({20, 20}), kWhite) << file;
}

TEST_F(Pictures, ThatAreMuchTooLargeLoseNoLines) {
    CVPictureDevice stripes({400, 400});
    for (int x = 0; x < 400; x += 10)
        stripes.fillRect({x, 0, x + 2, 400}, kBlack);
    ASSERT_TRUE(stripes.picture().save(ShrFromUtf8(m_file)));
    // Ten columns of the image fall on one pixel, two black and eight white, so the mean is 0.8 *
    // 255 = 204. Taking a single column of the ten would give 0 or 255.
    EXPECT_NEAR(cvRed(paint("", m_file).pixel({30, 20})), 204, 8);
}

TEST_F(Pictures, ThatMoveGoOnAlsoWithATransparentColour) {
    // One pixel, black for 100 ms and white for 200 ms.
    constexpr char kFilm[] = "GIF89a\1\0\1\0\x80\0\0\0\0\0\xFF\xFF\xFF"
                             "\x21\xF9\4\0\12\0\0\0\x2C\0\0\0\0\1\0\1\0\0\2\2\x44\1\0"
                             "\x21\xF9\4\0\24\0\0\0\x2C\0\0\0\0\1\0\1\0\0\2\2\x4C\1\0\x3B";
    // The string literal adds a zero at the end that does not belong to the file.
    std::ofstream(m_file, std::ios::binary).write(kFilm, sizeof kFilm - 1);
    // The view is declared before the report that points to it, and so is destroyed after it.
    NotingView view;
    PaintedReport report("header(height=0) detail(height=50) footer(height=0) summary(height=0) "
                         "bitmap(band=detail filename=\"" +
                             m_file + R"(" x="0" y="0" width="40" height="40" transparentcolor="255"))",
                         {{"row"}});
    rfRendererOf(*report.instance).attachView(&view);
    const CVColor first = report.paint(100, 50).pixel({5, 5});
    bool hasChanged = false;
    // The view holds the delay that was last asked for. The loop gives up after 20 tries, or at
    // once if no delay was asked for.
    for (int tries = 0; tries < 20 && !hasChanged && view.delay.count() > 0; ++tries) {
        std::this_thread::sleep_for(view.delay);
        hasChanged = report.paint(100, 50).pixel({5, 5}) != first;
    }
    EXPECT_TRUE(hasChanged);
}

TEST_F(Pictures, AreFoundByTheHostWhenTheyArePrinted) {
    struct Host : VmFunctionTable {
        std::optional<std::u16string> VmResolveResourceName(std::u16string_view name) override {
            // For names that it does not know the host gives nothing, and the report then uses
            // them as they are: the plain path is painted as well.
            return name == u"company/logo" ? std::optional(file) : std::nullopt;
        }
        std::u16string file;
    } host;
    host.file = ShrFromUtf8(m_file);
    for (const std::string& name : {std::string("company/logo"), m_file}) {
        PaintedReport report("header(height=0) detail(height=50) bitmap(band=detail filename=\"" + name +
                                 "\" x=\"10\" y=\"5\" width=\"40\" height=\"40\" border=\"0\")",
                             {{"row"}});
        report.instance->host = &host;
        // On the screen the host's name finds no file and the place stays white; only in print is
        // it resolved.
        EXPECT_EQ(report.paint(100, 50).pixel({12, 20}), name == m_file ? kRed : kWhite);
        report.beginPrinting();
        EXPECT_EQ(report.paint(100, 50).pixel({12, 20}), kRed) << name;
    }

    std::ofstream(m_file) << "[report]\nlines=12\n";
    PaintedReport report("detail(height=50)", {{"row"}});
    report.instance->host = &host;
    // The file now holds settings in spite of its name. 12 comes from it, while 1 is the default
    // that the expression itself gives.
    EXPECT_EQ(ShrToUtf8(rfInstanceDescribe(*report.instance,
                                           u"evaluate(\"profileint('company/logo', 'report', 'lines', 1)\", 1)")),
              "12")
        << "and so are the settings that expressions read";
}

TEST_F(Pictures, FollowTheirFile) {
    PaintedReport report("header(height=0) detail(height=50) footer(height=0) summary(height=0) "
                         "bitmap(band=detail filename=\"" +
                             m_file + "\" x=\"0\" y=\"0\" width=\"40\" height=\"40\" border=\"0\")",
                         {{"row"}});
    EXPECT_EQ(report.paint(100, 50).pixel({5, 5}), kRed);
    CVPictureDevice other({4, 4}, 96, kBlue);
    ASSERT_TRUE(other.picture().save(ShrFromUtf8(m_file)));
    std::filesystem::last_write_time(m_file, std::filesystem::file_time_type::clock::now() + std::chrono::hours(1));
    EXPECT_EQ(report.paint(100, 50).pixel({5, 5}), kBlue);
}

} // namespace
