/*
 * Checks that an array copied by VmCall keeps its blob, its text and its null item after the
 * originals have been overwritten.
 */
#include "vm/call.h"

#include <gtest/gtest.h>

#include <cstring>

TEST(VmCall, CopiesOutliveTheirOriginals) {
    char blob[] = "\3\0\0\0abc";
    char16_t text[] = u"text";
    RFHostValue items[] = {{.pointer = blob, .form = RF_FORM_POINTER, .type = RF_TYPE_BLOB},
                           {.text = text, .form = RF_FORM_POINTER, .type = RF_TYPE_TEXT},
                           {.form = RF_FORM_POINTER | RF_FORM_NULL, .type = RF_TYPE_BLOB}};
    RFHostArray array = {items, 3, 1, 1};

    RFCall record = {};
    const RFHostValue copy = VmCall(record).copy({.array = &array, .form = RF_FORM_ARRAY, .type = RF_TYPE_ANY});
    // A copy that had merely kept the pointers would now show these letters and fail the
    // comparisons below. Seven bytes of the blob are compared, the four in front and "abc".
    std::memset(blob, 'x', sizeof(blob));
    text[0] = u'x';

    const std::span<const RFHostValue> copies = VmValueItems(copy);
    ASSERT_EQ(copies.size(), 3u);
    EXPECT_EQ(std::memcmp(copies[0].pointer, "\3\0\0\0abc", 7), 0);
    EXPECT_EQ(std::u16string_view(copies[1].text), u"text");
    EXPECT_TRUE(VmIsNull(copies[2]));
    VmEndCall(record);
}
