/*
 * Runs dialogs, a sheet of pages and a file box with a ScriptedUser in place of a person. A test
 * first hands its keys and clicks to inNextDialog() and then calls run(), which gives its answer
 * when the dialog has ended, so checks on the open dialog belong inside the script. Sample is the
 * owner that the dialogs report to, and it writes down what it is told.
 */
#include "platform/dialogs/dialog.h"
#include "platform/dialogs/file_box.h"
#include "platform/dialogs/sheet.h"
#include "platform/dialogs/user.h"
#include "tests/support/scripted_user.h"

#include <QAccessible>
#include <QWidget>
#include <gmock/gmock.h>

#include <filesystem>

namespace {

using enum CVControlKind;
using testing::ElementsAre;

constexpr CVControl kControls[] = {
    {kNoId, label, u"&Name:", {0, 0}},  {10, edit, u"", {0, 1}, 0, 20},
    {20, group, u"Look", {1, 0, 1, 2}}, {21, checkBox, u"&Bold", {0, 0}, 20},
    {22, dropList, u"", {0, 1}, 20},    {23, picture, u"", {1, 0, 1, 2}, 20, 20, 3},
    {kOkButton, button, u"OK"},         {kCancelButton, button, u"Cancel"},
};
constexpr CVDialogTemplate kTable = {u"Sample", kControls};
// Everything but OK and Cancel, for use inside a sheet. The count relies on the order above: a
// control added before the buttons has to raise it.
constexpr CVDialogTemplate kPage = {u"", std::span(kControls).first(6)};

struct Sample : CVDialogOwner {
    explicit Sample(const CVDialogTemplate& table) : dialog(table, *this) {}
    void noticed(int id, CVNotice notice) override {
        // OK and Cancel end the dialog with 1 or 0 and are not written down. This relies on the
        // other controls having ids above kCancelButton. Notices from focusGot onwards are
        // dropped, so that moving between controls adds nothing to the list.
        if (notice == CVNotice::clicked && id <= kCancelButton)
            dialog.end(id == kOkButton);
        else if (notice < CVNotice::focusGot)
            heard.push_back(id);
    }
    void paint(int, CVDevice&, CVSize size) override { painted = size; }

    CVDialog dialog;
    std::vector<int> heard;
    CVSize painted;
};

TEST(Dialog, IsWorkedByKeysAndTellsOnlyWhatTheUserDid) {
    ScriptedUser user;
    Sample sample(kTable);
    // What the program sets itself must not be reported: the list of notices checked below holds
    // the user's three changes alone.
    sample.dialog.setEntries(22, {{u"red"}, {u"green"}});
    sample.dialog.setValue(22, 0);
    sample.dialog.setText(10, u"old");
    user.inNextDialog([&] {
        // The letters marked with & work as shortcuts: Alt+B ticks the box, and Alt+N leads from
        // the label to its field. Typing there replaces the old text.
        user.press("Alt+B, Alt+N");
        user.type(u"é");
        user.pick(22, u"green");
        EXPECT_THAT(user.cutTexts(), testing::IsEmpty());
        user.press("Return");
    });
    EXPECT_EQ(sample.dialog.run(), 1);
    EXPECT_THAT(sample.heard, ElementsAre(21, 10, 22));
    EXPECT_EQ(sample.dialog.text(10), u"é");
    EXPECT_EQ(sample.dialog.value(21), 1);
    EXPECT_EQ(sample.dialog.value(22), 1);
    EXPECT_GT(sample.painted.width, 50);

    user.inNextDialog([&] { user.press("Escape"); });
    EXPECT_EQ(sample.dialog.run(), 0);
}

TEST(Dialog, ScreenReadersGetAFieldToItsLastLetterAndTheChoiceOfAList) {
    ScriptedUser user;
    Sample sample(kTable);
    sample.dialog.setEntries(22, {{u"red"}, {u"green"}});
    sample.dialog.setText(10, u"list.csv");
    user.inNextDialog([&] {
        user.pick(22, u"green");
        for (const auto& [id, shown] : {std::pair(10, "list.csv"), {22, "green"}}) {
            const QAccessibleTextInterface* text =
                QAccessible::queryAccessibleInterface(user.widget(id))->textInterface();
            ASSERT_NE(text, nullptr) << id;
            int start = -1, end = -1;
            // Asks for the stretch of text that begins at the first letter. Its end lies behind
            // the last letter; one less would lose the final "v" of "list.csv".
            text->attributes(0, &start, &end);
            EXPECT_EQ(text->text(start, end).toStdString(), shown);
        }
        user.press("Return");
    });
    EXPECT_EQ(sample.dialog.run(), 1);
}

TEST(Dialog, ASheetKeepsAPageThatIsNotInOrder) {
    struct Owner : CVSheetOwner {
        bool takeEntries(int) override {
            // Holds the user on the page until the first field says "ok". The message box has to
            // answer with something other than 0, which the ! turns into a refusal.
            return first->dialog.text(10) == u"ok" || !cvShowMessageBox(u"Sheet", u"<b>No");
        }
        bool apply() override { return ++applied; }
        Sample* first = nullptr;
        int applied = 0;
    } owner;
    ScriptedUser user;
    CVSheet sheet(u"Sheet", owner);
    Sample first(kPage), second(kPage);
    owner.first = &first;
    first.dialog.showInside(sheet.addPage(u"One"));
    second.dialog.showInside(sheet.addPage(u"Two"));
    user.inNextDialog([&] {
        // Refused, as the field is still empty, so the first page stays. This is the one message
        // expected at the end.
        user.pick(kSheetTabs, u"Two");
        EXPECT_TRUE(first.dialog.isShown());
        user.click(10);
        user.type(u"ok");
        user.pick(kSheetTabs, u"Two");
        EXPECT_TRUE(second.dialog.isShown());
        EXPECT_THAT(user.cutTexts(), testing::IsEmpty());
        user.click(10);
        user.press("Return");
    });
    EXPECT_TRUE(sheet.run(0));
    EXPECT_EQ(owner.applied, 1);
    EXPECT_THAT(user.messages, ElementsAre("<b>No"));
}

TEST(Dialog, AFileBoxGivesTypeChoiceAndEnding) {
    CVFileQuestion question{.isSaving = true,
                            .types = cvFileTypes(u"PDF|*.pdf|Text|*.txt|", u'|'),
                            .start = {(std::filesystem::temp_directory_path() / "old").u16string()},
                            .choiceLabel = u"&Encoding:",
                            .choices = {u"narrow", u"wide"}};
    question.types[0].hasChoice = false;
    EXPECT_FALSE(cvAskForFile(question)); // nobody is there yet

    ScriptedUser user;
    user.inNextDialog([&] {
        EXPECT_FALSE(user.isEnabled(kFileChoiceList));
        user.type(u"no such rows");
        // The encoding can be chosen only from here on, since the PDF type has its choice switched
        // off. The new type also gives the typed name its ending, .txt.
        user.pick(kFileTypeList, u"Text");
        user.pick(kFileChoiceList, u"wide");
        user.press("Return");
    });
    const auto answer = cvAskForFile(question);
    ASSERT_TRUE(answer);
    EXPECT_EQ(answer->file, (std::filesystem::temp_directory_path() / "no such rows.txt").u16string());
    EXPECT_EQ(answer->type, 1);
    EXPECT_EQ(answer->choice, 1);
}

} // namespace
