#include "platform/process/shared_marks.h"

#include <fstream>
#include <gtest/gtest.h>
#include <sys/wait.h>

// It comes first: the other process has to find the key by itself. Its file may be from an earlier run.
TEST(SharedMarks, HaveOneKeyForAllProcesses) {
    const std::string folder = testing::TempDir(), file = folder + "/key-of-another";
    setenv("XDG_STATE_HOME", folder.c_str(), 1);
    const pid_t other = fork();
    if (other == 0) {
        std::ofstream(file) << CVSharedMarks::ofUser().key() << std::flush;
        _exit(0);
    }
    ASSERT_EQ(waitpid(other, nullptr, 0), other);
    const std::string key = CVSharedMarks::ofUser().key();
    EXPECT_EQ(key, std::string(std::istreambuf_iterator(std::ifstream(file).rdbuf()), {}));
    EXPECT_EQ(key.size(), 32);
}

// A server's workers and the programs of its user may save thousands of rows at once.
TEST(SharedMarks, MakeNoWayForManyOthers) {
    constexpr uint64_t kFirst = 0x5eed'0000'0000'0000, kCount = 40'000;
    setenv("XDG_STATE_HOME", testing::TempDir().c_str(), 1); // programs that run here set marks of their own
    CVSharedMarks& marks = CVSharedMarks::ofUser();
    for (int time = 0; time < 20; time++) // what is set again counts as new
        for (uint64_t what = kFirst; what < kFirst + kCount; what++)
            marks.set(what + (uint64_t(time % 19) << 32), 1, int64_t(what - kFirst));
    for (uint64_t what = kFirst; what < kFirst + kCount; what++) {
        ASSERT_EQ(marks.numberOf(what), int64_t(what - kFirst));
        EXPECT_TRUE(marks.isSetByAnother(what, 2));
        EXPECT_FALSE(marks.isSetByAnother(what, 1));
    }
    marks.set(kFirst, 2, 7);
    EXPECT_EQ(marks.numberOf(kFirst), 7);
    EXPECT_FALSE(marks.numberOf(kFirst + kCount));
}
