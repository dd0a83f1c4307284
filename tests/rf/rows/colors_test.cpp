/*
 * Checks how rfResolveColor reads a colour number: plain ones lose their top byte, while marked
 * ones pick a desktop colour or a fixed one, white for index 500.
 */
#include "rf/engine/report/colors.h"

#include <gtest/gtest.h>

TEST(Colors, MarksStandForTheDesktop) {
    constexpr uint32_t index = 0x08000000;
    EXPECT_EQ(rfResolveColor(0x00123456), 0x123456u);
    EXPECT_EQ(rfResolveColor(0x80123456), 0x123456u);
    EXPECT_EQ(rfResolveColor(index + 5), GetSysColor(CVSystemColor::window));
    EXPECT_EQ(rfResolveColor(index + 129), 0x0000FFu);
    EXPECT_EQ(rfResolveColor(index + 500), 0xFFFFFFu);
    EXPECT_EQ(rfResolveColor(33554432), GetSysColor(CVSystemColor::windowText));
    EXPECT_EQ(rfResolveColor(1073741824), GetSysColor(CVSystemColor::window));
}
