#include "platform/files.h"

#include "platform/clipboard.h"

#include <filesystem>
#include <gtest/gtest.h>
#include <sys/stat.h>

namespace fs = std::filesystem;

namespace {

class Files : public testing::Test {
protected:
    Files() {
        folder = fs::temp_directory_path() / ("files_test_" + std::to_string(getpid()));
        fs::create_directories(folder);
    }
    ~Files() override { fs::remove_all(folder); }

    std::u16string at(const char* name) const { return (folder / name).u16string(); }
    size_t count() const { return size_t(std::distance(fs::directory_iterator(folder), {})); }

    fs::path folder;
};

} // namespace

TEST_F(Files, AppearWholeOrNotAtAll) {
    {
        CVOutputFile file(at("größe.txt"));
        EXPECT_TRUE(file.write("new"));
        EXPECT_FALSE(cvReadFile(at("größe.txt")));
        EXPECT_TRUE(file.commit());
    }
    {
        CVOutputFile abandoned(at("größe.txt"));
        abandoned.write("half of");
    }
    EXPECT_EQ(cvReadFile(at("größe.txt")), "new");
    EXPECT_EQ(count(), 1u);
    EXPECT_TRUE(cvReplaceFile(at(std::string(255, 'x').c_str()), {})) << "as long as a name can be";
    EXPECT_EQ(count(), 2u);
    EXPECT_FALSE(CVOutputFile(at("missing/file")).commit());
    EXPECT_FALSE(CVOutputFile(folder.u16string()).isOpen());
    EXPECT_FALSE(cvReadFile(at("größe.txt"), 2));
}

TEST_F(Files, KeepPermissionsAndLinks) {
    ASSERT_TRUE(cvReplaceFile(at("real"), {}));
    fs::permissions(folder / "real", fs::perms(0640));
    fs::create_symlink("real", folder / "link");
    CVOutputFile file(at("link"));
    ASSERT_TRUE(file.write("text") && file.commit());
    EXPECT_TRUE(fs::is_symlink(folder / "link"));
    EXPECT_EQ(fs::status(folder / "real").permissions(), fs::perms(0640));
    EXPECT_EQ(cvReadFile(at("real")), "text");
}

TEST_F(Files, FullDiskIsAFailure) {
    CVOutputFile full(u"/dev/full");
    full.write("text");
    EXPECT_FALSE(full.commit());
}

TEST_F(Files, TemporaryOnesArePrivateAndGo) {
    std::string path;
    {
        CVTempFile file(u".pdf");
        path = file.path();
        EXPECT_TRUE(path.ends_with(".pdf"));
        EXPECT_EQ(fs::status(path).permissions(), fs::perms(0600));
    }
    EXPECT_FALSE(fs::exists(path));
}

TEST(Clipboard, KeepsText) {
    cvSetClipboardText(u"a\tb\nü");
    EXPECT_EQ(cvClipboardText(), u"a\tb\nü");
}
