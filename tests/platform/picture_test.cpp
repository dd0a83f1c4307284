/*
 * Checks what CVPicture makes of files, bytes in memory and animations: what it reads, what it
 * refuses, and how much size and memory it allows. Most tests start from sample(), write it with
 * save or png, load it back and compare size, pixels or cvPictureDifference. A load that fails
 * gives a picture that counts as false. Tests of PictureFile share a folder that is made before
 * and removed after each of them, while those of Picture need no files of their own.
 */
#include "platform/draw/pictures/picture.h"
#include "platform/draw/recording.h"

#include "platform/files.h"
#include "tests/platform/drawing.h"
#include "tests/support/picture_difference.h"

#include <QBuffer>
#include <QImage>
#include <QImageWriter>
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <sys/resource.h>
#include <unistd.h>

namespace {
const CVColor kGreen = cvRgb(0, 128, 0);

// White on the left half and green on the right, so (2, 2) is white and (15, 2) green. Later tests
// rely on these places.
CVPicture sample() {
    CVPictureDevice device({20, 10}, 96, kGreen);
    device.fillRect({0, 0, 10, 10}, kWhite);
    return device.picture();
}

class PictureFile : public testing::Test {
protected:
    std::filesystem::path m_folder = std::filesystem::path(testing::TempDir()) / "rowframe_pictures";
    void SetUp() override { std::filesystem::create_directories(m_folder); }
    void TearDown() override { std::filesystem::remove_all(m_folder); }
};

TEST_F(PictureFile, IsReadInEveryFormat) {
    // The ending in capitals must choose the same format as the small one.
    for (const char* name : {"a.png", "b.jpg", "c.bmp", "d.PNG", "e.tif", "f.ppm"}) {
        const std::u16string file = (m_folder / name).u16string();
        ASSERT_TRUE(sample().save(file)) << name;
        const CVPicture loaded = CVPicture::load(file);
        // The limit is not zero because JPEG does not keep colours exactly.
        EXPECT_LT(cvPictureDifference(loaded, sample()), 0.11) << name;
        EXPECT_EQ(loaded.frameCount(), 1);
    }
    // A PNG under the name of a JPEG: the content decides on reading, not the ending.
    std::filesystem::copy_file(m_folder / "a.png", m_folder / "wrong.jpg");
    EXPECT_TRUE(CVPicture::load((m_folder / "wrong.jpg").u16string()));
    std::ofstream(m_folder / "text.png") << "no picture";
    EXPECT_FALSE(CVPicture::load((m_folder / "text.png").u16string()));
    EXPECT_FALSE(CVPicture::load(u"/no/such/file.png"));
    EXPECT_FALSE(CVPicture::load(u""));
}

TEST_F(PictureFile, MayBeAPhotographOfATelephone) {
    const std::u16string file = (m_folder / "large.jpg").u16string();
    // About 50 million dots, which must come back in full size, unlike the plan of 96 million in
    // the next test.
    ASSERT_TRUE(sample().scaled({8160, 6120}).save(file));
    EXPECT_EQ(CVPicture::load(file).size(), (CVSize{8160, 6120}));
}

// What a file claims to be costs nothing, and a page can only show so much.
TEST_F(PictureFile, CostsNoMoreThanASheetCanShow) {
    constexpr char kWall[] =
        "GIF89a\x80\x3e\x80\x3e\x80\0\0\0\0\0\xff\xff\xff,\0\0\0\0\x80\x3e\x80\x3e\0\x02\x02\x44\x01\0;";
    // A few dozen bytes that claim 256 million dots are refused.
    EXPECT_FALSE(CVPicture::load(std::as_bytes(std::span(kWall)))); // 16,000 pixels either way
    QImage plan(12000, 8000, QImage::Format_Mono);
    plan.fill(1);
    for (const char* name : {"plan.png", "plan.jpg"}) {
        const QString file = QString::fromStdString((m_folder / name).string());
        ASSERT_TRUE(plan.convertToFormat(QImage::Format_Grayscale8).save(file));
        // 12000 x 8000 comes back as 5196 x 3464, just under 18 million dots, with the sides still
        // 3 to 2.
        EXPECT_EQ(CVPicture::load(file.toStdU16String()).size(), (CVSize{5196, 3464})) << name;
    }
}

// A short file can ask for minutes of work by painting the same dots in thousands of scans.
TEST_F(PictureFile, IsReadByAnotherProcessWhenItLooksLikeTooMuchWork) {
    const std::u16string file = (m_folder / "a.jpg").u16string();
    ASSERT_TRUE(sample().save(file));
    std::string content = *cvReadFile(file);
    // The plain file keeps its JPEG bytes in photograph(). That is how the test tells the two ways
    // of reading apart, since the picture itself looks the same.
    EXPECT_FALSE(CVPicture::load(std::as_bytes(std::span(content))).photograph().empty());
    std::string comment = "\xFF\xFE\x01\x92"; // of 400 bytes that look like scans
    // The length 0x0192 is 402: its own two bytes and 200 pairs. They are only comment, so the
    // picture is sound and must still be read.
    for (int scan = 0; scan < 200; ++scan)
        comment += "\xFF\xDA";
    const CVPicture loaded = CVPicture::load(std::as_bytes(std::span(content.insert(2, comment))));
    EXPECT_LT(cvPictureDifference(loaded, sample()), 0.11);
    EXPECT_TRUE(loaded.photograph().empty());
}

// A photograph that comes in scans is read in whole before its first dot is seen.
TEST_F(PictureFile, OfAFewBytesTakesLittleMemory) {
    const std::u16string file = (m_folder / "a.jpg").u16string();
    QImageWriter writer(QString::fromStdU16String(file), "jpeg");
    writer.setProgressiveScanWrite(true);
    ASSERT_TRUE(writer.write(sample().qt()));
    std::string content = *cvReadFile(file);
    const size_t frame = content.find("\xFF\xC2");
    ASSERT_NE(frame, content.npos);
    // The unchanged file goes first. It shows that the decoder accepts it, and what loading takes
    // once is then part of the peak measured before.
    EXPECT_TRUE(CVPicture::load(std::as_bytes(std::span(content))));
    // Behind the marker of two bytes come two of length and one of precision, so height and width
    // start at 5, with two bytes each. 0x4E20 is 20,000.
    content.replace(frame + 5, 4, "\x4E\x20\x4E\x20"); // 20,000 dots either way
    const auto memory = [] {
        rusage usage{};
        getrusage(RUSAGE_SELF, &usage);
        // The peak of the process, in kilobytes on Linux. It never falls, so memory that was given
        // back before the second look counts too.
        return usage.ru_maxrss;
    };
    const long before = memory();
    CVPicture::load(std::as_bytes(std::span(content)));
    EXPECT_LT(memory() - before, 300'000) << "kilobytes";
}

// A page keeps what it shows of its pictures, which may come by the hundred.
TEST(Picture, TakesTheMemoryOfItsPlaceOnAPage) {
    const auto memory = [] {
        long pages = 0, present = 0;
        std::ifstream("/proc/self/statm") >> pages >> present;
        // The second number of statm is the memory present now, in pages; times the page size and
        // shifted by 20 it is megabytes.
        return present * sysconf(_SC_PAGESIZE) >> 20;
    };
    const QImage wall = sample().qt().scaled(4000, 3000);
    for (const char* format : {"PNG", "JPEG"}) {
        QByteArray file;
        QBuffer buffer(&file);
        ASSERT_TRUE(wall.save(&buffer, format));
        CVRecorder recorder({CVDeviceKind::recording, 96, 96, {800, 1200}});
        const long before = memory();
        // Ten pictures of 4000 x 3000 dots with four bytes each would be 480 megabytes if the
        // recording held them whole.
        for (int row = 0; row < 10; ++row)
            recorder.drawPicture(CVPicture::load(std::as_bytes(std::span(file.constData(), size_t(file.size())))),
                                 CVRect::at(0, row * 50, 60, 45));
        const CVRecording page = recorder.take();
        EXPECT_LT(memory() - before, 250) << format << " of 48 megabytes each";
        CVPictureDevice paper({800, 1200}, 96, kBlack);
        page.replay(paper);
        // The last row starts at 450 and is 45 high, so this dot lies in the green half of the
        // last picture. On the black paper it proves that the recording still has its pictures.
        EXPECT_EQ(cvGreen(paper.picture().pixel({50, 470})), cvGreen(kGreen)) << format;
    }
}

TEST_F(PictureFile, IsNoPipe) {
    const std::filesystem::path file = m_folder / "a.png";
    ASSERT_TRUE(sample().save(file.u16string()));
    std::ifstream stream(file, std::ios::binary);
    const std::string content((std::istreambuf_iterator<char>(stream)), {});
    int ends[2];
    ASSERT_EQ(pipe(ends), 0);
    // The few bytes fit into the pipe, so this does not wait for a reader.
    EXPECT_EQ(write(ends[1], content.data(), content.size()), ssize_t(content.size()));
    // With the writing end closed, a load that did read the pipe would come to its end and not
    // hang.
    close(ends[1]);
    const std::string name = "/proc/self/fd/" + std::to_string(ends[0]);
    // Refused although the bytes behind the name are a whole PNG.
    EXPECT_FALSE(CVPicture::load(std::u16string(name.begin(), name.end())));
    close(ends[0]);
}

TEST_F(PictureFile, IsReadAgainWhenItChanged) {
    const std::u16string file = (m_folder / "changes.bmp").u16string();
    ASSERT_TRUE(sample().save(file));
    EXPECT_EQ(CVPicture::load(file).size(), (CVSize{20, 10}));
    ASSERT_TRUE(sample().scaled({7, 5}).save(file));
    // The same name right after the change must not give the earlier picture of 20 x 10.
    EXPECT_EQ(CVPicture::load(file).size(), (CVSize{7, 5}));
}

TEST(Picture, ComesFromMemory) {
    const std::vector<std::byte> bytes = sample().png();
    EXPECT_EQ(cvPictureDifference(CVPicture::load(bytes), sample(), 0), 0);
    EXPECT_FALSE(CVPicture::load(std::span<const std::byte>()));
    // A host hears of a damaged one from us alone.
    std::vector<std::byte> changed = bytes;
    // A PNG closes with an end chunk of 12 bytes, and before it stand 4 of checksum. The 20th byte
    // from the end is thus data of the chunk before, and one turned bit there must be noticed.
    changed[changed.size() - 20] ^= std::byte{1};
    testing::internal::CaptureStderr();
    EXPECT_FALSE(CVPicture::load(changed));
    // Cut off near the start, inside the last data chunk's checksum, and one byte before the end.
    for (const std::size_t left : {std::size_t(20), bytes.size() - 15, bytes.size() - 1})
        EXPECT_FALSE(CVPicture::load(std::span(bytes).first(left)));
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}

TEST(Picture, ShowsTheGroundThroughItsTransparentColor) {
    CVPictureDevice device({20, 10}, 96, kBlack);
    device.drawPicture(sample().withTransparentColor(kWhite), CVPoint{0, 0});
    EXPECT_EQ(device.picture().pixel({2, 2}), kBlack);
    EXPECT_EQ(device.picture().pixel({15, 2}), kGreen);
}

// Two frames of one pixel each, black for 100 ms, then white for 200 ms.
TEST(Picture, HasTheFramesOfAnAnimation) {
    constexpr unsigned char gif[] = {
        'G', 'I', 'F', '8', '9', 'a',  1,    0, 1, 0, 0x80, 0, 0, 0, 0, 0, 255, 255,  255,  0x21, 0xF9, 4,
        0,   10,  0,   0,   0,   0x2C, 0,    0, 0, 0, 1,    0, 1, 0, 0, 2, 2,   0x44, 1,    0,    0x21, 0xF9,
        4,   0,   20,  0,   0,   0,    0x2C, 0, 0, 0, 0,    1, 0, 1, 0, 0, 2,   2,    0x4C, 1,    0,    0x3B,
    };
    const CVPicture picture = CVPicture::load(std::as_bytes(std::span(gif)));
    ASSERT_EQ(picture.frameCount(), 2);
    EXPECT_EQ(picture.frame(0).pixel({0, 0}), kBlack);
    EXPECT_EQ(picture.frame(1).pixel({0, 0}), kWhite);
    // GIF counts delays in hundredths of a second, so 10 becomes 100 ms.
    EXPECT_EQ(picture.frameDelay(0), 100);
    EXPECT_EQ(picture.frameDelay(1), 200);
    EXPECT_FALSE(picture.frame(2));
}
} // namespace
