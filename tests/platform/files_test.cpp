/*
 * Saves, reads and abandons files in a folder of its own and checks what is left on the disk.
 * CVOutputFile is the centre: what is written shows under the file's name only after commit(), and
 * without it an older file stays as it was. Child processes stand in for a killed program and for
 * another user, and a lowered size limit for a full disk.
 */
#include "platform/files.h"

#include "platform/desktop/clipboard.h"
#include "platform/file_error.h"

#include <csignal>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <grp.h>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {

// Gives each test an empty folder, named after the process and removed at the end. Forked children
// use the parent's path, and they must leave through a signal or _exit(): if the destructor ran in
// a child, it would delete the folder under the parent.
class Files : public testing::Test {
protected:
    Files() {
        folder = fs::temp_directory_path() / ("files_test_" + std::to_string(getpid()));
        fs::create_directories(folder);
    }
    ~Files() override { fs::remove_all(folder); }

    std::u16string at(const char* name) const { return (folder / name).u16string(); }
    // Counts leftovers too, whatever their names, so a forgotten temporary file makes a test fail.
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
    // Names may have 255 bytes, so a temporary name made by adding to this one would be too long.
    EXPECT_TRUE(cvReplaceFile(at(std::string(255, 'x').c_str()), {})) << "as long as a name can be";
    EXPECT_EQ(count(), 2u);
    EXPECT_FALSE(CVOutputFile(at("missing/file")).commit());
    EXPECT_FALSE(CVOutputFile(folder.u16string()).isOpen());
    // The file has 3 bytes. One above the limit is refused, not cut short.
    EXPECT_FALSE(cvReadFile(at("größe.txt"), 2));
}

TEST_F(Files, LeaveNothingWhenTheProgramIsKilled) {
    // Files without names vanish with the process that holds them. Nothing else can clean up after
    // SIGKILL, as no destructor runs, so the test needs a disk that offers them.
    const int probe = open(folder.c_str(), O_WRONLY | O_TMPFILE, 0600);
    if (probe < 0)
        GTEST_SKIP() << "this disk has no files without names";
    close(probe);
    ASSERT_TRUE(cvReplaceFile(at("older"), std::as_bytes(std::span("older", 5))));
    for (const char* name : {"new", "older"}) {
        const pid_t child = fork();
        if (child == 0) {
            CVOutputFile file(at(name));
            file.write("half of");
            kill(getpid(), SIGKILL);
        }
        int status = 0;
        waitpid(child, &status, 0);
        EXPECT_EQ(count(), 1u) << name;
    }
    EXPECT_EQ(cvReadFile(at("older")), "older");
}

TEST_F(Files, KeepPermissionsAndLinks) {
    ASSERT_TRUE(cvReplaceFile(at("real"), {}));
    fs::permissions(folder / "real", fs::perms(0640));
    fs::create_symlink("real", folder / "link");
    // Saving through the link has to change the file behind it; putting a new file in place of the
    // link would cut the two apart.
    CVOutputFile file(at("link"));
    ASSERT_TRUE(file.write("text") && file.commit());
    EXPECT_TRUE(fs::is_symlink(folder / "link"));
    EXPECT_EQ(fs::status(folder / "real").permissions(), fs::perms(0640));
    EXPECT_EQ(cvReadFile(at("real")), "text");
}

// As root, which may do anything, and as somebody who may write the file but neither own it nor change its folder.
TEST_F(Files, KeepOwnerAndGroupWhoeverSavesThem) {
    if (getuid() != 0)
        GTEST_SKIP() << "only root can make files of others";
    constexpr unsigned kOwner = 1001, kGroup = 1002, kSomebody = 1003;
    const auto save = [&](const char* name, const char* text) {
        const pid_t child = fork();
        if (child == 0) {
            const gid_t group = kGroup;
            // The groups have to be set first, because after setuid() the process is no longer
            // allowed to change them. A child does this, since the way back to root is closed.
            const bool isSomebody = setgroups(1, &group) == 0 && setgid(kSomebody) == 0 && setuid(kSomebody) == 0;
            _exit(isSomebody && cvReplaceFile(at(name), std::as_bytes(std::span(text, std::strlen(text)))) ? 0 : 1);
        }
        int status = -1;
        waitpid(child, &status, 0);
        return status == 0;
    };
    // Somebody may write the file through its group. In the first folder they could put a new file
    // in its place, but that one would belong to them; in the second they can create nothing, and
    // in the third they cannot replace what others own.
    for (const unsigned folderMode : {0777u, 0755u, 01777u}) { // free to all, closed, and with others' files kept safe
        chmod(folder.c_str(), folderMode);
        // Longer than what follows, so that a file written in place shows whether its old end was
        // cut off.
        ASSERT_TRUE(cvReplaceFile(at("shared"), std::as_bytes(std::span("a longer text"))));
        ASSERT_TRUE(chown((folder / "shared").c_str(), kOwner, kGroup) == 0 &&
                    chmod((folder / "shared").c_str(), 0660) == 0);
        EXPECT_TRUE(save("shared", "theirs"));
        EXPECT_EQ(cvReadFile(at("shared")), "theirs");
        ASSERT_TRUE(cvReplaceFile(at("shared"), std::as_bytes(std::span("ours", 4))));
        EXPECT_EQ(cvReadFile(at("shared")), "ours");
        struct stat status;
        ASSERT_EQ(stat((folder / "shared").c_str(), &status), 0);
        EXPECT_EQ(std::tuple(status.st_uid, status.st_gid, status.st_mode & 07777), std::tuple(kOwner, kGroup, 0660u));
        EXPECT_EQ(count(), 1u);
        fs::remove(folder / "shared");
    }
}

TEST_F(Files, OfOthersStayWhenAReportNamesThem) {
    ASSERT_TRUE(cvReplaceFile(at("pdf"), std::as_bytes(std::span("%PDF-1.7", 8))));
    ASSERT_TRUE(cvReplaceFile(at("letter"), std::as_bytes(std::span("Dear", 4))));
    for (const auto& [name, mayBeWritten] : {std::pair(at("pdf"), true), {at("letter"), false}, {at("none"), true}})
        EXPECT_EQ(cvIsNewOrBeginsWith(name, "%PDF-"), mayBeWritten);
}

TEST_F(Files, ThatReportsNameAreOrdinaryOnes) {
    ASSERT_TRUE(cvReplaceFile(at("letter"), std::as_bytes(std::span("Dear", 4))));
    ASSERT_EQ(mkfifo((folder / "pipe").c_str(), 0600), 0);
    EXPECT_EQ(cvReadNamedFile(at("letter")), "Dear");
    EXPECT_EQ(cvReadNamedFile(at("letter"), 3), std::nullopt);
    // Nobody writes to the pipe, so simply opening it to read would wait forever.
    EXPECT_EQ(cvReadNamedFile(at("pipe")), std::nullopt);
    EXPECT_EQ(cvReadNamedFile(u"/proc/self/pagemap"), ""); // has no end
}

TEST_F(Files, FullDiskIsAFailure) {
    CVOutputFile full(u"/dev/full");
    // The result is not checked here, as a buffered write may succeed and the error show only at
    // commit().
    full.write("text");
    EXPECT_FALSE(full.commit());
}

TEST_F(Files, TemporaryOnesThatFailAreToldByTheirFolder) {
    const std::string usual = fs::temp_directory_path();
    setenv("TMPDIR", folder.c_str(), 1);
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    // Going over the limit sends SIGXFSZ, which would end the process. Ignored, it lets the write
    // fail with an error instead.
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    // Lowers the soft limit alone to 100 bytes. The hard one stays, so the old limit can be set
    // again afterwards.
    const rlimit full = {100, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
    const CVFileErrors errors;
    CVScratchFile scratch;
    CVOutputFile target(at("target"));
    EXPECT_FALSE(scratch.write(std::string(1000, 'x')) && scratch.moveTo(target));
    setrlimit(RLIMIT_FSIZE, &before);
    std::signal(SIGXFSZ, handler);
    EXPECT_EQ(errors.first(), "temporary files in " + folder.string() + ": File too large");

    setenv("TMPDIR", "/nowhere", 1); // another place will do
    EXPECT_TRUE(CVTempFile().isOpen());
    const CVFileErrors later;
    // Set directly before the call, which takes the reason from errno; anything in between could
    // change it.
    errno = ENOSPC;
    EXPECT_FALSE(cvNoteTemporary(false));
    EXPECT_EQ(later.first(), "temporary files in /tmp: No space left on device");
    setenv("TMPDIR", usual.c_str(), 1);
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
