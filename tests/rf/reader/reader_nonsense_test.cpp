/*
 * Calls the exported accessibility functions and an element's text interfaces with windows, points
 * and offsets that make no sense, and expects null, zero or text that stays in range.
 */
#include "tests/rf/reader/reader.h"

namespace {

TEST(AccessibilityExports, AnswerNonsense) {
    const HostedReport store(formOf({{"a"}}, ""));
    int mine = 0;
    for (const RFWindow wrong : {RFWindow(0), RFWindow(-1), store.window}) {
        void* pointer = &mine;
        EXPECT_EQ(CreateRowframeProvider(wrong), nullptr);
        EXPECT_EQ(CV_CreateRowframeAccessible(wrong, &pointer), 0);
        // The refused call must leave the caller's pointer as it was.
        EXPECT_EQ(pointer, &mine);
        EXPECT_EQ(IsProviderInvalid(wrong), wrong == store.window);
    }
    ReadForm form(formOf({{"a"}}, R"(data("abc",))"));
    EXPECT_EQ(CV_CreateRowframeAccessible(form.window, nullptr), 0);
    EXPECT_EQ(form.root->childAt(INT_MIN, INT_MAX), nullptr);
    EXPECT_EQ(form[0]->textInterface()->text(7, INT_MIN), QString());
    form[0]->textInterface()->setSelection(0, -9, INT_MAX);
    // Offset 99 lies behind "abc", so the letter is appended.
    form[0]->editableTextInterface()->insertText(99, QStringLiteral("d"));
    form.wait();
    EXPECT_EQ(valueOf(form[0]), "abcd");
}

} // namespace
