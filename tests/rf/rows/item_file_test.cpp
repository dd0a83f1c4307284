/*
 * Checks the file that holds item texts and the row store that can move its rows into such
 * storage. Values, nulls and retrieved originals have to read the same before, during and after a
 * stay on disk.
 */
#include "rf/engine/rows/store/item_file.h"
#include "rf/engine/rows/store/items.h"
#include "tests/rf/rows/report.h"

#include <gtest/gtest.h>

namespace {

std::string text(std::span<const std::byte> bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

} // namespace

TEST(ItemFile, TextsStandOneAfterTheOther) {
    auto file = RFItemFile::open();
    ASSERT_TRUE(file);
    EXPECT_EQ(text(file->content()), "RFTM");
    std::u16string_view abc = file->append(u"abc");
    std::u16string_view empty = file->append(u"");
    EXPECT_EQ(abc, u"abc");
    EXPECT_TRUE(empty.data() && empty.empty());
    // A four-byte signature comes first, then for each text its length in bytes and its UTF-16
    // characters: 6 for "abc", 0 for the empty text, so 4 + 4 + 6 + 4 = 18 bytes.
    EXPECT_EQ(text(file->content()), std::string("RFTM\6\0\0\0a\0b\0c\0\0\0\0\0", 18));

    // Far beyond the first blocks, and back.
    std::u16string longText(1 << 20, u'x');
    for (int i = 0; i < 6; i++)
        file->append(longText);
    // A view handed out earlier must stay valid while the file grows, here by about 12 MiB.
    EXPECT_EQ(abc, u"abc");
    file->truncate();
    EXPECT_EQ(file->content().size(), 4u);
    for (int i = 0; i < 6; i++)
        EXPECT_EQ(file->append(longText), longText);
}

TEST(ItemFile, RowsMoveToTheDiskAndBack) {
    TestReport report({{u"name", RFValueType::string}, {u"price", RFValueType::number}});
    report.add({u"one", u"1"});
    report.add({u"two", u""});
    report.table().primary.SetItemKeepOriginal(0, 1, RFValueView::ofText(u"ONE"));
    auto check = [&] {
        EXPECT_EQ(report.column(1), u"ONE,two");
        EXPECT_EQ(report.column(2), u"1,-");
        EXPECT_EQ(report.table().primary.item(0, 1, true).text, u"one");
    };
    RFRowStore& rows = report.table().rows();
    rows.setOnDisk(true);
    EXPECT_TRUE(rows.isOnDisk());
    check();
    report.table().primary.SetItemKeepOriginal(1, 1, RFValueView::ofText(u"2"));
    // Changes the item on disk and sets it back, so the original kept by the first change must
    // still be "two".
    report.table().primary.SetItemKeepOriginal(1, 1, RFValueView::ofText(u"two"));
    check();
    rows.setOnDisk(false);
    check();
    EXPECT_EQ(report.table().primary.item(1, 1, true).text, u"two");
    rows.setOnDisk(true);
    report.report().resetRows();
    report.add({u"new"});
    EXPECT_EQ(report.column(1), u"new");
}
