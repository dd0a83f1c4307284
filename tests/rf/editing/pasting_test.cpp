// Cells that were copied here or in a spreadsheet, and are pasted as a block.
#include "platform/desktop/clipboard.h"
#include "rf/engine/report/rowframe.h"
#include "tests/rf/editing/form.h"

#include <QApplication>
#include <QLineEdit>

namespace {

// Puts text on the clipboard, pastes it into a form by keys or by the editor's own paste, and
// compares the rows, which describe returns as tab-separated text, with what is expected. The
// tests go from how the text of a cell is read, over blocks that fit or are refused as a whole, to
// undoing them, the events they raise and copying them back. The clipboard has to be set before
// the key that pastes, and its text stays there from one form to the next.
TEST(Pasting, CopiedCellsMeanWhatTheyWouldIfTheyWereTyped) {
    const std::u16string orders =
        formOf({{"due", "date", "editmask.mask=\"dd.mm.yyyy\""}, {"price", "decimal(2)", "editmask.mask=\"#,##0.00\""}},
               "data(2026-02-03, 7,)", "processing=1");
    // A refused row leaves 2026-02-03 and 7 in place. In the last case the date alone would do, as
    // the first case shows, but 0,99 is refused for the price and so the date is not stored
    // either.
    for (const auto& [copied, row] : {std::pair{u"10.05.2026\t1,234.50", "2026-05-10\t1234.5"},
                                      {u"10.05.2026\tWAHR", "2026-05-10\t1"},
                                      {u"2026-05-10\t(12)", "2026-05-10\t-12"},
                                      {u"5/10/2026\t8", "2026-02-03\t7"}, // October or May
                                      {u"10.05.2026\t0,99", "2026-02-03\t7"}}) {
        Form form(orders, 0, RF_EX_FORM_HABITS);
        cvSetClipboardText(copied);
        form.press("Ctrl+V");
        EXPECT_EQ(form.describe(u"rowframe.data"), row) << ShrToUtf8(copied);
    }
}

TEST(Pasting, ACopiedBlockFillsAsManyItemsOrNone) {
    const std::string rows = R"(data("Ann", 30, "Ayr", "Bob", 40, "Bath", "Cy", 50, "Cork",))";
    const std::vector<FormColumn> columns = {{"name"}, {"age", "long", "editmask.mask=\"##0\""}, {"town"}};
    const char* const unchanged = "Ann\t30\tAyr\r\nBob\t40\tBath\r\nCy\t50\tCork";
    // A null message marks a block that is taken. In the third one the quotes around D, tab, i
    // come off, as they hold the tab inside one cell, while those of "E" stay part of the name.
    struct {
        const char* keys;
        std::u16string_view copied;
        const char *rows, *message;
    } cases[] = {
        {"Ctrl+V", u"Di\t7\r\nEd\t8\r\n", "Di\t7\tAyr\r\nEd\t8\tBath\r\nCy\t50\tCork", nullptr},
        {"Ctrl+V", u"Di\r\nEd\r\n", "Di\t30\tAyr\r\nEd\t40\tBath\r\nCy\t50\tCork", nullptr},
        {"Ctrl+V", u"\"D\ti\"\t7\n\"E\"\t8", "D\ti\t7\tAyr\r\n\"E\"\t8\tBath\r\nCy\t50\tCork", nullptr},
        {"Tab, Down, Shift+Insert", u"1\n2\n", "Ann\t30\tAyr\r\nBob\t1\tBath\r\nCy\t2\tCork", nullptr},
        {"Down, Ctrl+V", u"Di\t7\nEd\tx", unchanged,
         "Item 'x' does not pass the validation test.\nWrite it like 12.\n\nLine 2 of the copied cells is refused. "
         "Nothing was pasted."},
        {"Tab, Ctrl+V", u"1\t2\t3", unchanged, "The copied cells, 1 down and 3 across, have no room from here on."},
        {"Down, Ctrl+V", u"1\n2\n3\n", unchanged, "The copied cells, 3 down and 1 across, have no room from here on."},
    };
    for (const char* settings : {"processing=1", ""})
        for (const auto& [keys, copied, expected, message] : cases) {
            // Without processing=1 this leaves out the three blocks that have no tab: Di and Ed, 1
            // and 2, and 1 to 3.
            if (!*settings && copied.find(u'\t') == copied.npos)
                continue; // lines that one field takes
            Form form(formOf(columns, rows, settings), 0, RF_EX_FORM_HABITS);
            cvSetClipboardText(copied);
            form.press(keys);
            EXPECT_EQ(form.describe(u"rowframe.data"), expected) << settings << keys;
            EXPECT_EQ(form.messages, message ? std::vector<std::string>{message} : std::vector<std::string>());
            // The count is one of rows, not of items: the first block changes four items in two
            // rows and gives 2. A refused block must not leave even its good first line behind, so
            // 0 is expected there.
            EXPECT_EQ(form.send(RFM_MODIFIEDCOUNT), message ? 0 : 2);
        }
}

TEST(Pasting, InAGridLinesAreCellsUnlessSomebodyHasGoneIntoTheText) {
    Form form(formOf({{"note", "char(99)", "height.autosize=yes edit.autoselect=yes"}}, R"(data("a", "b", "c",))",
                     "processing=1"),
              0, RF_EX_FORM_HABITS);
    cvSetClipboardText(u"x\ny\n");
    form.press("Ctrl+V");
    EXPECT_EQ(form.describe(u"rowframe.data"), "x\r\ny\r\nc");
    cvSetClipboardText(u"1\n2");
    // End drops the selection and puts the caret behind the x, so both lines go into the text
    // there. Tab leaves the item, so that its text is accepted before it is read.
    form.press("End, Ctrl+V, Tab");
    EXPECT_EQ(form.item(1, 1), "x1\n2");
    // The second line must not have gone to the next row as well.
    EXPECT_EQ(form.item(2, 1), "y");
}

TEST(Pasting, WhatABlockHasReplacedComesBackUnlessItWasSavedSince) {
    // The block is one step for Ctrl+Z, and a typed k is another. With k, the first Ctrl+Z takes
    // back only the letter and three rows stay modified; the second takes back the block, null
    // included, and the count is 0 again.
    struct {
        std::u16string_view typed;
        bool isSaved;
        const char *keys, *rows;
        int changed;
    } cases[] = {{u"", false, "Up, Ctrl+Z", "a\t1\r\nb\t\r\nc\t3", 0},
                 {u"k", false, "Up, Ctrl+Z", "x\t7\r\ny\t8\r\nz\t9", 3},
                 {u"k", false, "Up, Ctrl+Z, Ctrl+Z", "a\t1\r\nb\t\r\nc\t3", 0},
                 {u"", true, "Up, Ctrl+Z", "x\t7\r\ny\t8\r\nz\t9", 0}};
    for (const auto& [typed, isSaved, keys, rows, changed] : cases) {
        Form form(formOf({{"note", "char(99)", "height.autosize=yes edit.autoselect=yes"}, {"n", "long"}},
                         R"(data("a", 1, "b", null, "c", 3,))", "processing=1"),
                  0, RF_EX_FORM_HABITS);
        cvSetClipboardText(u"x\t7\ny\t8\nz\t9\n");
        form.press("Ctrl+V");
        EXPECT_EQ(form.describe(u"rowframe.data"), "x\t7\r\ny\t8\r\nz\t9");
        // Takes the place of a save without a database: the rows count as unmodified from here on,
        // and Ctrl+Z has to leave them as they are.
        if (isSaved)
            form.instance->report->ResetUpdate();
        form.press("Down");
        form.type(typed);
        form.press(keys);
        EXPECT_EQ(form.describe(u"rowframe.data"), rows);
        EXPECT_EQ(form.send(RFM_MODIFIEDCOUNT), changed);
        // The editor lies over the item and has a text of its own, which has to follow when an
        // undo changes the value below it.
        EXPECT_EQ(form.edited(), form.item(form.at().first, 1));
    }
}

TEST(Pasting, ValuesOfEveryTypeGoBackAndForth) {
    Form form(formOf({{"note", "char(99)"}, {"price", "decimal(2)"}, {"weight", "number"}, {"due", "datetime"}},
                     R"(data("as long as a sentence", 12.5, 0.125, 2026-02-03 04:05:06, "", null, 7, null,))",
                     "processing=1"),
              0, RF_EX_FORM_HABITS);
    const std::string before = form.describe(u"rowframe.data");
    // In the second row, price and due were null and get values, so the undo has to bring nulls
    // back too.
    cvSetClipboardText(u"another long sentence\t1234567.89\t-2.5\t2026-05-10 11:12:13\r\nb\t3\t\t2027-01-02");
    form.press("Ctrl+V");
    const std::string after = form.describe(u"rowframe.data");
    // Were the block refused, before and after would be equal and the loop below would prove
    // nothing.
    EXPECT_NE(after, before);
    EXPECT_EQ(form.item(1, 2), "1234567.89");
    // The second round shows that an undo leaves a step to do again, and that doing it again
    // leaves one to undo.
    for (int time = 0; time < 2; ++time) {
        form.press("Ctrl+Z");
        EXPECT_EQ(form.describe(u"rowframe.data"), before);
        EXPECT_EQ(form.send(RFM_MODIFIEDCOUNT), 0);
        form.press("Ctrl+Y");
        EXPECT_EQ(form.describe(u"rowframe.data"), after);
    }
}

// Hosts that write a file when somebody leaves a row need not do that for each row of a block.
TEST(Pasting, TheReportIsQuietUntilTheLastStepOfABlock) {
    Form form(formOf({{"name"}}, R"(data("a", "b", "c",))", "processing=1"), 0, RF_EX_FORM_HABITS);
    std::string quiet;
    // The property is read inside the event, as it says yes only while the block is being filled.
    form.during = [&](int event, const int64_t* arguments) {
        if (event == RF_ROW_FOCUS_CHANGED)
            quiet += std::to_string(arguments[0]) + form.describe(u"rowframe.nouserprompt") + " ";
    };
    cvSetClipboardText(u"x\ny\nz\n");
    form.press("Ctrl+V");
    // Rows 2 and 3 come first and row 1, where the block began, last. Its event finds the property
    // at no, so a host can write its file then.
    EXPECT_EQ(quiet, "2yes 3yes 1no ");
    // The last row that is filled is the one where people stand.
    form.press("Down, Down, Shift+Up, Shift+Up");
    quiet.clear();
    form.press("Delete");
    EXPECT_EQ(form.rows(), "null null null");
    EXPECT_EQ(form.currentRow(), 3);
    EXPECT_TRUE(quiet.ends_with(" 1yes 3no ")) << quiet;
    // The lambda writes to quiet, which is declared after form and so destroyed before it. No
    // event may reach it while the form goes.
    form.during = nullptr;
}

TEST(Pasting, CopiedCellsComeBackAsTheyWere) {
    Form form(formOf({{"a"}, {"b"}}, R"(data("x~ty", "1", "say ~"so~"", "2", "", "", "", "",))", "processing=1"), 0,
              RF_EX_FORM_HABITS);
    // Copies the two upper rows and pastes them from row 3 on. The tab and the quotes inside the
    // cells have to survive a clipboard format in which a tab ends a cell.
    form.press("Shift+Down, Shift+Right, Ctrl+C, Escape, Down, Down, Ctrl+V");
    EXPECT_EQ(form.item(3, 1), "x\ty");
    EXPECT_EQ(form.item(4, 1), "say \"so\"");
    EXPECT_EQ(form.item(4, 2), "2");
    // Selected cells take a block from their corner on.
    cvSetClipboardText(u"p\nq");
    // Up leads from row 3 to row 2 and Shift+Up takes in row 1, so the corner is in row 1 and p
    // and q fill rows 1 and 2.
    form.press("Up, Shift+Up, Ctrl+V");
    EXPECT_EQ(form.item(1, 1) + form.item(2, 1), "pq");
}

TEST(Pasting, TheMenuOfAnEditorPastesABlockAsTheKeysDo) {
    Form form(formOf({{"name"}, {"age", "long"}}, R"(data("Ann", 30, "Bob", 40,))"), 0, RF_EX_FORM_HABITS);
    // Calls the paste of the line edit itself, which no key event precedes. The focus has to be in
    // a QLineEdit, as the cast gives null for other widgets.
    const auto pasteByMenu = [&](std::u16string_view copied) {
        cvSetClipboardText(copied);
        qobject_cast<QLineEdit*>(QApplication::focusWidget())->paste();
        form.wait();
    };
    pasteByMenu(u"Di\t7\nEd\t8\n");
    EXPECT_EQ(form.describe(u"rowframe.data"), "Di\t7\r\nEd\t8");
    form.press("End");
    // A single line is text for the caret, without its line end: Di becomes Diana. Tab and
    // Shift+Tab leave the item and come back, so that the value is accepted.
    pasteByMenu(u"ana\r\n");
    form.press("Tab, Shift+Tab");
    EXPECT_EQ(form.item(1, 1), "Diana");
    pasteByMenu(u"x\t1\ny\t2\nz\t3");
    EXPECT_EQ(form.edited(), "Diana");
    EXPECT_THAT(form.messages, ElementsAre(testing::HasSubstr("no room")));
    form.press("Ctrl+A");
    // The first line has no second cell and that of the second line is empty. Both ages stay, 7
    // and 8.
    pasteByMenu(u"Fay\r\nGus\t\r\n");
    EXPECT_EQ(form.describe(u"rowframe.data"), "Fay\t7\r\nGus\t8");
}

} // namespace
