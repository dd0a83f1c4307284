#include "platform/process/shared_marks.h"

#include <gtest/gtest.h>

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
