#include "tests/rf/objects/object_test.h"

namespace {

// What is given, and what is written. The written text must give the same object again.
TEST(Objects, AreWrittenAsTheyWereGiven) {
    struct {
        std::u16string_view given;
        std::string written;
    } cases[] = {
        {u"line(x1=\"10\" y1=\"20\" x2=\"5\" y2=\"20\" band=detail name=L_1 moveable=1 pen.width=\"2\")",
         "line(name=l_1 moveable=1 band=detail pen.width=\"2\" x1=\"10\" y1=\"20\" x2=\"5\" y2=\"20\" )\r\n"},
    };
    for (const auto& test : cases) {
        ObjectTest report(test.given);
        ASSERT_TRUE(report) << test.written << ShrToUtf8(report.error);
        EXPECT_EQ(report.written(), test.written);
        ObjectTest again(ShrFromUtf8(report.written()));
        ASSERT_TRUE(again) << report.written() << ShrToUtf8(again.error);
        EXPECT_EQ(again.written(), test.written);
    }
}

} // namespace
