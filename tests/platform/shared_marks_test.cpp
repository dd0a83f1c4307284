#include "platform/process/shared_marks.h"

#include <gtest/gtest.h>

// A server's workers and the programs of its user may save thousands of rows at once.
TEST(SharedMarks, MakeNoWayForAFewThousandOthers) {
    constexpr uint64_t kFirst = 0x5eed'0000'0000'0000, kCount = 5'000;
    CVSharedMarks& marks = CVSharedMarks::ofUser();
    for (int time = 0; time < 20; time++) // what is set again counts as new
        for (uint64_t what = kFirst; what < kFirst + kCount; what++)
            marks.set(what + (uint64_t(time % 19) << 32), 1, int64_t(what - kFirst));
    for (uint64_t what = kFirst; what < kFirst + kCount; what++) {
        EXPECT_EQ(marks.numberOf(what), int64_t(what - kFirst));
        EXPECT_TRUE(marks.isSetByAnother(what, 2));
        EXPECT_FALSE(marks.isSetByAnother(what, 1));
    }
    marks.set(kFirst, 2, 7);
    EXPECT_EQ(marks.numberOf(kFirst), 7);
    EXPECT_FALSE(marks.numberOf(kFirst + kCount));
}
