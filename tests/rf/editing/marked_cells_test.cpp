// Marked cells of a grid: what is seen of them is copied, filled, emptied and deleted.
#include "include/rowframe/dialogs.h"
#include "platform/desktop/clipboard.h"
#include "tests/rf/editing/form.h"
#include "tests/rf/files/saved_report.h"

#include <QApplication>
#include <QMenu>
#include <QtTest/qtestmouse.h>

#include <thread>

namespace {

// One value fills the marked range, and two lines fill four rows twice. Three rows are no multiple
// of two lines, so these stand there once and c stays. In the last case Ctrl+X replaces the
// clipboard text with a and b, which the paste then puts into rows 3 and 4.
TEST(MarkedCells, TakeCopiesAndLetters) {
    const std::string delete_ = button("delete", 10, "header", 180);
    struct {
        const char* keys;
        const char16_t* copied;
        const char* rows;
    } const cases[] = {
        {"Shift+Down, Shift+Down, Ctrl+V", u"x", "x\t1\r\nx\t2\r\nx\t3\r\nd\t4"},
        {"Shift+Down, Shift+Down, Shift+Down, Ctrl+V", u"x\ny", "x\t1\r\ny\t2\r\nx\t3\r\ny\t4"},
        {"Shift+Down, Shift+Down, Ctrl+V", u"x\ny", "x\t1\r\ny\t2\r\nc\t3\r\nd\t4"}, // which does not fit in
        {"Shift+Down, Ctrl+X, Escape, Down, Down, Ctrl+V", u"", "\t1\r\n\t2\r\na\t3\r\nb\t4"},
    };
    for (const auto& [keys, copied, rows] : cases) {
        Form form(formOf({{"a"}, {"n", "long"}}, R"(data("a", 1, "b", 2, "c", 3, "d", 4,) )" + delete_, "processing=1"),
                  0, RF_EX_FORM_HABITS);
        cvSetClipboardText(copied);
        form.press(keys);
        EXPECT_EQ(form.describe(u"rowframe.data"), rows) << keys;
    }
}

TEST(MarkedCells, AreWhatIsSeen) {
    // The items are the codes P and C, but copying gives the words that the cells show. Pasting
    // turns words back into codes: from row 2 on they become P and C, which makes P P C.
    Form form(formOf({{"pay", "char(1)", "ddlb.limit=0", R"(values="Post~tP/Cash~tC/")"}}, R"(data("P", "C", "P",))",
                     "processing=1"),
              0, RF_EX_FORM_HABITS);
    form.press("Shift+Down, Ctrl+C");
    EXPECT_EQ(cvClipboardText(), u"Post\r\nCash");
    form.press("Escape, Down, Ctrl+V");
    EXPECT_EQ(form.rows(), "P P C");
}

TEST(MarkedCells, AreDraggedOverLists) {
    // A drag must mark cells without opening a list, wherever it begins, and it makes one range
    // however many cells it covers. After Escape a click has to open the list as usual, so the
    // drag may leave nothing behind that prevents it.
    for (const int first : {1, 2}) { // the current cell, and another one
        Form form(formOf({{"pay", "char(1)", "ddlb.limit=0 ddlb.allowedit=no", R"(values="Post~tP/Cash~tC/")"}},
                         R"(data("P", "C", "P",))", "processing=1"),
                  0, RF_EX_FORM_HABITS);
        form.drag(cell(first, 1), cell(3, 1));
        EXPECT_FALSE(form.isListOpen());
        EXPECT_EQ(form.control().marks().cells.size(), 1u);
        form.press("Ctrl+C");
        EXPECT_EQ(cvClipboardText(), first == 1 ? u"Post\r\nCash\r\nPost" : u"Cash\r\nPost");
        form.press("Escape");
        form.click(cell(first, 1));
        EXPECT_TRUE(form.isListOpen());
    }
}

TEST(MarkedCells, KeepTheirPasswords) {
    Form form(formOf({{"name"}, {"secret", "char(20)", "edit.password=yes"}, {"n", "long"}},
                     R"(data("ann", "abc", 1, "bob", "xyz", 2,))", "processing=1"),
              0, RF_EX_FORM_HABITS);
    // Shift+Down, Shift+Up marks a single cell, from which Shift+Right goes on over the columns.
    // The password is copied as an empty text, and pasting that block leaves the xyz below alone
    // instead of emptying it. Delete on marked cells does empty a password.
    form.press("Shift+Down, Shift+Up, Shift+Right, Shift+Right, Ctrl+C");
    EXPECT_EQ(cvClipboardText(), u"ann\t\t1");
    form.press("Escape, Down, Ctrl+V");
    EXPECT_EQ(form.describe(u"rowframe.data"), "ann\tabc\t1\r\nann\txyz\t1");
    form.press("Shift+Up, Shift+Down, Shift+Right, Delete");
    EXPECT_EQ(form.describe(u"rowframe.data"), "ann\tabc\t1\r\n\t\t1");
}

TEST(MarkedCells, LeaveNoOlderTextWhereAPasswordIsCopiedToAnother) {
    // If copying a password left the clipboard as it was, the next paste would put "older" into
    // the other row. Ctrl+X does not empty the field either, so both rows stay.
    for (const char* copy : {"Ctrl+C", "Ctrl+X"}) {
        Form form(formOf({{"secret", "char(20)", "edit.password=yes"}}, R"(data("abc", "xyz",))", "processing=1"), 0,
                  RF_EX_FORM_HABITS);
        cvSetClipboardText(u"older");
        form.press(copy);
        form.press("Down, Ctrl+V, Up");
        EXPECT_EQ(form.describe(u"rowframe.data"), "abc\r\nxyz") << copy;
    }
}

TEST(MarkedCells, GrowByOneWithEachKeyAndStayInView) {
    std::string rows;
    for (int row = 0; row < 60; ++row)
        rows += "\"r\",";
    Form form(formOf({{"a"}}, "data(" + rows + ")", "processing=1"), 0, RF_EX_FORM_HABITS);
    // From row 1, 40 presses must reach row 41, and the page has to follow. A range is described
    // as first row, last row and column, hence 1/41/a. Typing goes into its first cell, not into
    // the row reached last.
    for (int press = 0; press < 40; ++press)
        form.press("Shift+Down");
    EXPECT_EQ(form.describe(u"rowframe.selected"), "1/41/a");
    EXPECT_GE(std::stoi(form.describe(u"rowframe.lastrowonpage")), 41);
    form.type(u"x\t");
    EXPECT_EQ(form.item(1, 1), "x");
}

TEST(MarkedCells, AreDeletedByAClickOnTheButtonAsByItsKey) {
    Form form(formOf({{"a"}}, R"(data("a", "b", "c",) )" + button("delete", 10, "header", 180), "processing=1"), 0,
              RF_EX_FORM_HABITS);
    form.press("Shift+Down");
    // The answer has to be arranged before the click, since the click brings up the box. Alt+D
    // confirms, rows 1 and 2 go, and c is left.
    form.inNextMessageBox([&] { form.press("Alt+D"); });
    form.click({200, 10});
    EXPECT_EQ(form.rows(), "c");
}

TEST(MarkedCells, AClickBesideAGridIsMeantForNoCell) {
    // The points lie to the right of the columns, right of and below the cells, and below the
    // rows. The x typed before is stored, but after such a click letters must not go on into the
    // cell that was current, so "lost" appears nowhere.
    for (const CVPoint place : {CVPoint{300, 30}, {300, 150}, {30, 150}}) {
        Form form(formOf({{"a"}, {"b"}}, R"(data("1", "2", "3", "4",))", "processing=1"), 0, RF_EX_FORM_HABITS);
        form.type(u"x");
        form.click(place);
        form.type(u"lost");
        EXPECT_EQ(form.describe(u"rowframe.data"), "x\t2\r\n3\t4") << place.x << " " << place.y;
    }
}

TEST(MarkedCells, OfAColumnTakeLettersThere) {
    Form form(formOf({{"a"}, {"b"}}, R"(text(name=b_t band=header text="b" x="84" y="1" width="80" height="18")
                                        data("1", "2", "3", "4",))",
                     "processing=1 grid.columnmove=yes"),
              0, RF_EX_FORM_HABITS);
    // The point is within the header text of b, which spans 84 to 164, so the whole column is
    // marked, rows 1 to 2. Letters then go to its first cell, although a was current before.
    rfSendMessage(form.window, RF_WM_LBUTTONDOWN, 8, RF_PAIR(110, 10)); // with Ctrl
    rfSendMessage(form.window, RF_WM_LBUTTONUP, 8, RF_PAIR(110, 10));
    EXPECT_EQ(form.describe(u"rowframe.selected"), "1/2/b");
    form.type(u"x\t");
    EXPECT_EQ(form.describe(u"rowframe.data"), "1\tx\r\n3\t4");
}

// Whatever stands in its cells, a block comes again as it was copied.
TEST(MarkedCells, AreARectangleWithASize) {
    // Row 1 has a line break, row 2 only nulls, and row 3 blanks around its c. A copied empty cell
    // empties its target, and an empty row copied over row 1 empties three cells. In the fifth
    // case the numbers of rows 1 and 2, 1 and nothing, are pasted one row lower, so row 2 gets 1
    // and row 3 loses its 3.
    struct {
        const char *keys, *rows;
    } const cases[] = {
        {"Ctrl+C, Down, Ctrl+V", "x\ny\t1\tp\r\nx\ny\t\t\r\n  c \t3\tr"},
        {"Shift+Down, Shift+Up, Shift+Right, Shift+Right, Ctrl+C, Down, Down, Ctrl+V",
         "x\ny\t1\tp\r\n\t\t\r\nx\ny\t1\tp"},
        {"Down, Ctrl+C, Up, Ctrl+V", "\t1\tp\r\n\t\t\r\n  c \t3\tr"},
        {"Down, Shift+Down, Shift+Up, Shift+Right, Shift+Right, Ctrl+C, Up, Ctrl+V", "\t\t\r\n\t\t\r\n  c \t3\tr"},
        {"Tab, Shift+Down, Ctrl+C, Down, Ctrl+V", "x\ny\t1\tp\r\n\t1\t\r\n  c \t\tr"},
        {"Ctrl+C, Shift+Down, Shift+Down, Ctrl+V", "x\ny\t1\tp\r\nx\ny\t\t\r\nx\ny\t3\tr"},
        {"Down, Down, Ctrl+X, Up, Ctrl+V", "x\ny\t1\tp\r\n  c \t\t\r\n\t3\tr"},
        {"Down, Down, Shift+Up, Shift+Down, Shift+Right, Ctrl+C, Up, Ctrl+V", "x\ny\t1\tp\r\n  c \t3\t\r\n  c \t3\tr"},
    };
    for (const auto& [keys, rows] : cases) {
        Form form(formOf({{"a", "char(40)"}, {"n", "long"}, {"b"}},
                         R"(data("x~ny", 1, "p", null, null, null, "  c ", 3, "r",))", "processing=1"),
                  0, RF_EX_FORM_HABITS);
        form.press(keys);
        // Leaves the cell, so that a paste that is still in the editor is stored before the data
        // is read.
        form.press("Down");
        EXPECT_EQ(form.describe(u"rowframe.data"), rows) << keys;
    }
}

// As other programs have them, whichever side the first column stands on.
TEST(MarkedCells, KeepTheOrderOfTheirColumnsFromTheRight) {
    std::u16string definition = formOf({{"name", "char(20)", "righttoleft=1"}, {"weight", "long"}},
                                       R"(data("شاي", 5, "بن", 7,))", "processing=1");
    // Exchanges the places of the columns: the name moves from 2 to 166 and the weight from 84 to
    // 2. Shift+Left therefore extends the marks from the name to the weight, while the clipboard
    // still has the name first, and a paste is taken apart in the same order.
    for (const auto& [from, to] : {std::pair(u"x=\"2\"", u"x=\"166\""), {u"x=\"84\"", u"x=\"2\""}})
        definition.replace(definition.find(from), std::u16string_view(from).size(), to);
    Form form(definition, 0, RF_EX_FORM_HABITS);
    form.press("Shift+Down, Shift+Left, Ctrl+C, Escape");
    EXPECT_EQ(cvClipboardText(), u"\u0634\u0627\u064A\t5\r\n\u0628\u0646\t7");
    cvSetClipboardText(u"\u0633\u0643\u0631\t9");
    form.press("Ctrl+V, Down");
    EXPECT_EQ(form.describe(u"rowframe.data"), ShrToUtf8(u"\u0633\u0643\u0631\t9\r\n\u0628\u0646\t7"));
}

// Nobody sees the column in the middle, and the first one cannot be changed.
TEST(MarkedCells, AreThoseThatAreSeen) {
    // The form starts in a, as the first column has tabsequence 0. Shift+Right goes from a
    // straight to b, so the copied block has two columns, and pasting it into row 2 leaves the y
    // between them. Ctrl+Z takes back a Delete over several cells at once.
    struct {
        const char *keys, *rows;
    } const cases[] = {
        {"Shift+Down, Shift+Up, Shift+Right, Ctrl+C, Down, Ctrl+V", "1\ta\tx\tb\r\n2\ta\ty\tb"},
        {"Shift+Down, Shift+Up, Shift+Right, Delete", "1\t\tx\t\r\n2\tc\ty\td"},
        {"Shift+Down, Shift+Up, Shift+Right, Ctrl+X, Escape, Down, Ctrl+V", "1\t\tx\t\r\n2\ta\ty\tb"},
        {"Shift+Down, Shift+Up, Shift+Right, Shift+Down, Delete, Ctrl+Z", "1\ta\tx\tb\r\n2\tc\ty\td"},
    };
    for (const char* hidden : {"width=\"0\"", "visible=\"0\""})
        for (const auto& [keys, rows] : cases) {
            Form form(formOf({{"no", "long", "tabsequence=0"}, {"a"}, {"secret", "char(20)", hidden}, {"b"}},
                             R"(data(1, "a", "x", "b", 2, "c", "y", "d",))", "processing=1"),
                      0, RF_EX_FORM_HABITS);
            form.press(keys);
            EXPECT_EQ(form.describe(u"rowframe.data"), rows) << keys << hidden;
            form.click(cell(1, 1));
            // The drag covers four columns, yet Delete empties only a and b. The search after it
            // must not find the x either, as that would tell what the hidden column holds.
            form.drag(cell(1, 1), cell(2, 4));
            form.press("Delete");
            EXPECT_EQ(form.describe(u"rowframe.data"), "1\t\tx\t\r\n2\t\ty\t") << hidden;
            EXPECT_EQ(rfFindText(form.window, u"x"), 0);
        }
}

// As a spreadsheet leaves it on the clipboard. It counts days, whatever it shows of them.
// A spreadsheet writes 12.25 as its user does, unless the cell names a language of its own.
TEST(MarkedCells, ACopiedNumberHasNoLanguage) {
    Form form(formOf({{"price", "decimal(2)"}, {"day", "date"}}, "data(12.25, 2026-01-31,)", "processing=1"), 0,
              RF_EX_FORM_HABITS);
    form.press("Shift+Down, Shift+Right, Ctrl+C");
    EXPECT_THAT(ShrToUtf8(cvClipboardHtml()),
                testing::AllOf(testing::HasSubstr("sdval=\"12.25\" sdnum=\"1033;\">12.25"),
                               testing::HasSubstr("sdnum=\"1033;1033;YYYY-MM-DD\"")));
}

// In this table a br inside a cell is a line break, a cell with only a br is empty, and a line
// break with tabs in the source counts as one blank. The date shows just 12.05.45, but its sdval
// settles the century: the first case of the test reads it as 5/12/1945.
constexpr const char16_t* kSheet = uR"(<!DOCTYPE html>
<html><head><title></title><style type="text/css"> td { font-size:x-small } </style></head>
<body>
<table cellspacing="0" border="0">
	<colgroup span="3" width="85"></colgroup>
	<tr>
		<td height="32" align="left">two<br>lines</td>
		<td align="left"><br></td>
		<td align="right" sdval="16569" sdnum="1033;0;DD.MM.YY">12.05.45</td>
	</tr>
	<tr>
		<td height="17" align="left" sdnum="1033;0;@">5&quot; &lt;pipe&gt;
			of <b>lead</b></td>
		<td align="right" sdval="7" sdnum="1033;">7</td>
		<td align="left"><br></td>
	</tr>
</table>
<!-- *** -->
</body></html>)";

TEST(MarkedCells, ComeFromSpreadsheetsAsTheyAre) {
    const std::u16string list = formOf({{"a", "char(40)"}, {"n", "long"}, {"born", "date"}},
                                       "data(\"x\", 1, 2000-01-01, \"y\", 2, 2000-01-02,)", "processing=1");
    // With plain text alone, 2/3/45 has to be read with an assumed century, so it becomes 2045 and
    // a message says so. Quotes are removed around the value with a line break, but kept around
    // "quoted", which has none and so did not need them.
    struct {
        const char16_t *text, *html;
        const char *rows, *message;
    } const cases[] = {
        {u"\"two\nlines\"\t\t12.05.45\n5\" <pipe> of lead\t7\t\n", kSheet,
         "two\nlines\t\t5/12/1945\r\n5\" <pipe> of lead\t7\t", nullptr},
        {u"\"two\nlines\"\t\t2/3/45\n\"quoted\"\t7\t\n", u"", "two\nlines\t\t2/3/2045\r\n\"quoted\"\t7\t",
         "\"2/3/45\" in line 1 is now 2045-02-03"},
        {u"p\t8\nq\t9", u"<p>See</p><table><tr><td>p<td>8<tr><td>q<td>9</table>", "p\t8\t1/1/2000\r\nq\t9\t1/2/2000",
         nullptr},
        {u"p\t8", u"<table><tr><td colspan=900 rowspan=60000>p", "p\t8\t1/1/2000\r\ny\t2\t1/2/2000", nullptr},
    };
    // The third table has no closing tags for its cells and a paragraph before it; it fills two
    // columns, so the dates stay. In the last one p claims 900 columns and 60000 rows, which must
    // not spread it over other cells: the number is still 8, and row 2 is untouched.
    for (const auto& [text, html, rows, message] : cases) {
        Form form(list, 0, RF_EX_FORM_HABITS);
        cvSetClipboardText(text, html);
        form.press("Ctrl+V");
        EXPECT_EQ(form.describe(u"rowframe.data"), rows);
        EXPECT_EQ(form.messages.size(), message ? 1u : 0u);
        if (message) {
            EXPECT_THAT(form.messages, ElementsAre(testing::HasSubstr(message)));
        }
        form.press("Ctrl+Z");
        EXPECT_EQ(form.describe(u"rowframe.data"), "x\t1\t1/1/2000\r\ny\t2\t1/2/2000");
    }
}

TEST(MarkedCells, ComeFromATableWithoutAPlainText) {
    Form form(formOf({{"a", "char(40)"}, {"born", "date"}}, "data(\"x\", 2000-01-01,)", "processing=1"), 0,
              RF_EX_FORM_HABITS);
    cvSetClipboardText(u"", u"<table><tr><td>Ann</table>");
    form.press("Ctrl+V, Tab");
    cvSetClipboardText(u"", u"<table><tr><td>9/30/2015</table>");
    form.press("Ctrl+V, Tab");
    EXPECT_EQ(form.describe(u"rowframe.data"), "Ann\t9/30/2015");
}

// The text beside the table has hidden cells, too.
TEST(MarkedCells, ComeAloneFromBesideHiddenOnes) {
    Form form(formOf({{"a", "char(40)"}, {"n", "decimal(2)", R"(editmask.mask="##0.00")"}}, "data(\"x\", 1,)",
                     "processing=1"),
              0, RF_EX_FORM_HABITS);
    // The plain text has two cells and the table one. If the plain text were taken, "secret" would
    // land in a and Ann in the number beside it. The 2.5 goes the same way into a field with a
    // mask.
    cvSetClipboardText(u"secret\tAnn\n", u"<table><tr><td>Ann</table>");
    form.press("Ctrl+V, Tab");
    cvSetClipboardText(u"secret\t2.5\n", u"<table><tr><td>2.5</table>");
    form.press("Ctrl+V, Tab");
    EXPECT_EQ(form.describe(u"rowframe.data"), "Ann\t2.5");
    EXPECT_TRUE(form.messages.empty());
}

// "1.234" is more than a thousand in one country, and little more than one in another.
TEST(MarkedCells, ComeFromOtherCountriesWithTheirValue) {
    // The number is expected as the form's region writes it. Where the shown text can mean two
    // numbers, sdval decides: under de_DE "1.234" gives 1,234 for sdval 1.234 but 1234 for sdval
    // 1234. Shown digits still count, as 25,6% with sdval 0.2563 gives 0.256. A date or time is no
    // number although its sdval is one, so the item stays 0.
    struct {
        const char16_t *region, *cell;
        const char* number;
        const char* type = "number";
    } const cases[] = {
        {u"de_DE", u"sdval=1.234>1.234", "1,234"},
        {u"de_DE", u"sdval=1234>1.234", "1234"},
        {u"de_DE", u"sdval=1234.5>1,234.50", "1234,5"},
        {u"en_US", u"sdval=1234.5>1.234,50", "1234.5"},
        {u"en_US", u"sdval=1234>1.234", "1234"},
        {u"en_US", u"sdval=0.2563>25,6%", "0.256"},
        {u"en_US", u"sdval=9.95>9.95 CHF", "9.95"},
        {u"en_US", u"sdval=-1234.5>-1.234,50 €", "-1234.5"},
        {u"de_DE", u"sdval=1500>1.50E+03", "1500"},
        {u"en_US", u"sdval=16569>5/12/1945", "0"},
        {u"en_US", u"sdval=0.5>12:00 PM", "0"},
        {u"de_DE", u"sdval=0.0001234>1.234E-04", "0,0001234"},
        {u"pt_BR", u"sdval=1234,5>1234.5", "1234,5"},
        {u"pt_PT", u"sdval=2000>2.000", "2000"},
        {u"pt_PT", u"sdval=2>2.000", "2"},
        {u"pt_PT", u"sdval=2>2.000", "2", "long"},
        {u"pt_PT", u"sdval=2000>2.000", "2000", "long"},
    };
    for (const auto& [region, cell, number, type] : cases) {
        Form form(formOf({{"n", type}}, "data(0,)", "processing=1"), 0, RF_EX_FORM_HABITS);
        form.instance->formats.setRegion(ShrRegion::named(region));
        // The case itself brings the rest of the tag, its closing bracket and the text.
        cvSetClipboardText(u"", u"<table><tr><td " + std::u16string(cell) + u"</table>");
        form.press("Ctrl+V, Tab");
        EXPECT_EQ(form.item(1, 1), number) << ShrToUtf8(region) << ShrToUtf8(cell);
    }
}

TEST(MarkedCells, ThatAreAllClosedTakeNothingAndSaySo) {
    Form form(formOf({{"no", "long", "tabsequence=0"}, {"a"}}, R"(data(1, "x",) )" + button("new", 11, "header", 180),
                     "processing=1"),
              0, RF_EX_FORM_HABITS);
    cvSetClipboardText(u"7\n8\n");
    // The current cell is in the closed column, and the clipboard has two lines for a form with
    // one row. Nothing can be stored, so a row for the second line must not remain either.
    form.click(cell(1, 1));
    form.press("Ctrl+V");
    EXPECT_EQ(form.describe(u"rowframe.data"), "1\tx") << "no new row stays";
    EXPECT_THAT(form.messages, ElementsAre("None of these cells can be changed."));
}

TEST(MarkedCells, LeaveTheSignsOfAMaskToIt) {
    Form form(formOf({{"phone", "char(20)", R"(editmask.mask="(###) ###-####")"}, {"b"}},
                     R"(data("0301234567", "x", "", "", "", "",))", "processing=1"),
              0, RF_EX_FORM_HABITS);
    // The lines hold a number with the signs of the mask, one without them and one that is too
    // short. The first two are stored alike, without brackets, blank and dash. "040 12" does not
    // fill the mask and is kept as written, with its blank.
    cvSetClipboardText(u"(040) 123-4567\tp\n0401234567\tq\n040 12\tr\n");
    form.press("Ctrl+V");
    EXPECT_EQ(form.describe(u"rowframe.data"), "0401234567\tp\r\n0401234567\tq\r\n040 12\tr");
}

// The menu of a field that grows with its text would put all of them into that.
TEST(MarkedCells, ArePastedByAMenuAsByItsKey) {
    Form form(formOf({{"a", "char(40)", "height.autosize=yes"}, {"b"}}, R"(data("1", "2", "3", "4",))", "processing=1"),
              0, RF_EX_FORM_HABITS);
    cvSetClipboardText(u"p\tq\nr\ts\n");
    QTest::mouseClick(form.widget(Form::kWindow)->windowHandle(), Qt::RightButton, {}, {30, 30});
    form.wait();
    auto* const menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
    ASSERT_TRUE(menu);
    // The entry is found by the shortcut at the end of its text. Triggering an action does not
    // close the menu, hence the close() after the loop.
    for (QAction* entry : menu->actions())
        if (entry->text().endsWith("Ctrl+V"))
            entry->trigger();
    menu->close();
    form.wait();
    EXPECT_EQ(form.describe(u"rowframe.data"), "p\tq\r\nr\ts");
}

TEST(MarkedCells, GoToSpreadsheetsAsTheyAre) {
    // These values are easily spoilt on the way: 007 would lose its zeros as a number,
    // 1234567890123456789 has more digits than a double can hold, and HTML collapses blanks. The
    // two dates lie a century apart, so a year cut to two digits would show.
    Form form(
        formOf({{"a", "char(40)"}, {"n", "decimal(2)"}, {"born", "date"}},
               "data(\"two~nlines\", 1.5, 1945-05-12, \"007\", 1234567890123456789, null, \"  a  b \", 3, 2045-05-12,)",
               "processing=1"),
        0, RF_EX_FORM_HABITS);
    form.press("Shift+Down, Shift+Down, Shift+Right, Shift+Right, Ctrl+C");
    const Folder folder;
    folder.write("copied.html", "<meta charset=utf-8>" + ShrToUtf8(cvClipboardHtml()));
    // Lets soffice convert the copied HTML to a workbook and Python compare its cells. The steps
    // are joined by &&, so the result is 0 only if both succeed, which needs soffice, python3 and
    // openpyxl on the machine. The raw string leaves \n for Python to read, and the Python code
    // keeps to single quotes because the shell has it in double ones.
    const std::string judge =
        "cd " + folder.path + R"judge( && soffice -env:UserInstallation=file://$PWD/profile --headless \
        --infilter="HTML (StarCalc)" --convert-to xlsx:"Calc MS Excel 2007 XML" copied.html >log 2>&1 && /usr/bin/python3 -c "
import openpyxl, datetime
found = [*openpyxl.load_workbook('copied.xlsx').active.values]
day = lambda year: datetime.datetime(year, 5, 12)
assert found == [('two\nlines', 1.5, day(1945)), ('007', '1234567890123456789', None), ('  a  b ', 3, day(2045))], found")judge";
    EXPECT_EQ(std::system(judge.c_str()), 0);
}

TEST(MarkedCells, AreFilledByAllOfAPasteThatIsGivenUpOrNone) {
    std::string rows;
    for (int row = 0; row < 60; ++row)
        rows += "\"old\",";
    Form form(formOf({{"a"}}, "data(" + rows + ")", "processing=1"), 0, RF_EX_FORM_HABITS);
    const std::string before = form.rows();
    form.modify(u"rowframe.selected='1/60/a'");
    // Slows the paste down: with one event for each of the 60 cells it takes at least 2.4 seconds,
    // so the dialog can appear and Escape can arrive in the middle.
    form.during = [](int event, const int64_t*) {
        if (event == RF_ITEM_CHANGING)
            std::this_thread::sleep_for(std::chrono::milliseconds(40));
    };
    cvSetClipboardText(u"new");
    // Has to be arranged before the paste starts. Cells that are already filled by the time of
    // Escape must get their old text back, and no row may count as modified.
    form.inNextDialog([&] { form.press("Escape"); });
    form.press("Ctrl+V");
    form.during = nullptr;
    EXPECT_EQ(form.rows(), before);
    EXPECT_TRUE(form.messages.empty()) << "who gave up knows it";
    EXPECT_EQ(form.send(RFM_MODIFIEDCOUNT), 0);
}

TEST(MarkedCells, AreNoneWhereTheCursorIsInAText) {
    // F2, Left and Home put the cursor into the text of the cell. From then on a paste belongs to
    // that text, and its line breaks and tabs must not spread it over other cells. With "old" and
    // F2 it is added at the end, so the item begins with oldDear.
    for (const auto& [note, into] : {std::pair{"", "F2"}, {"", "Left"}, {"", "Home"}, {"old", "F2"}})
        for (const char* look : {"", "height.autosize=yes"})
            for (const char16_t* mail : {u"Dear all,\r\nno lamps\r\nAnna", u"tel.\t12"}) {
                Form form(formOf({{"note", "char(99)", look}, {"a"}},
                                 std::string("data(\"") + note + R"(", "a", "hers", "b", "his", "c",))",
                                 "processing=1"),
                          0, RF_EX_FORM_HABITS);
                cvSetClipboardText(mail);
                form.press(into);
                form.press("Ctrl+V, Shift+Tab, Tab");
                form.send(RFM_ACCEPTTEXT);
                // Compares four characters of the mail, "Dear" or "tel.", and leaves open what
                // becomes of its line breaks and tabs.
                EXPECT_THAT(form.item(1, 1), testing::StartsWith(note + ShrToUtf8(mail).substr(0, 4)));
                EXPECT_THAT(form.describe(u"rowframe.data"), testing::EndsWith("\ta\r\nhers\tb\r\nhis\tc"));

                // A double click opens a cell, too, and selects its text.
                form.doubleClick(Form::kWindow, cell(2, 1));
                form.press("Ctrl+V, Tab");
                EXPECT_THAT(form.item(2, 1), testing::StartsWith(ShrToUtf8(mail).substr(0, 4)));
                EXPECT_EQ(form.item(2, 2) + form.item(3, 1) + form.item(3, 2), "bhisc");
            }
}

TEST(MarkedCells, AreSweptFromTheCellThatWasJustClicked) {
    for (const char* look : {"", "height.autosize=yes"}) {
        Form form(formOf({{"a", "char(9)", look}, {"b", "char(9)", look}},
                         R"(data("1~n2", "2", "3", "4~n5", "5", "6",))", "processing=1"),
                  0, RF_EX_FORM_HABITS);
        form.click(cell(1, 1));
        // A press at the same place right after a click could pass for the second half of a double
        // click and open the cell. It must begin a range instead: moving on to row 3 of b gives
        // 1/3/a/b.
        form.pressMouse(Form::kWindow, cell(1, 1));
        form.moveMouse(Form::kWindow, cell(2, 1));
        form.moveMouse(Form::kWindow, cell(3, 2));
        form.releaseMouse(Form::kWindow, cell(3, 2));
        EXPECT_EQ(form.describe(u"rowframe.selected"), "1/3/a/b") << look;
        form.press("Ctrl+C");
        form.click(cell(2, 2));
        form.type(u"new\t");
        EXPECT_EQ(form.item(2, 2), "new") << look;
    }
}

// A column that is dragged to its place is not meant to be emptied there.
TEST(MarkedCells, AreNotThoseOfAColumnThatWasMoved) {
    Form form(formOf({{"a"}, {"b"}, {"c"}}, R"(data("1", "2", "3", "4", "5", "6",))", "processing=1"), 0,
              RF_EX_FORM_HABITS);
    for (const int to : {200, 10, 100}) {
        // The drag begins at 120 in the header, on whichever column stands there by then. Going to
        // 200 or 10 moves that column and must mark nothing. Ending at 100 stays within the same
        // column, so it counts as a click, which marks it.
        form.drag({120, 10}, {to, 10});
        EXPECT_EQ(form.describe(u"rowframe.selected") == "", to != 100) << to;
    }
}

TEST(MarkedCells, BeginWhereSomebodyIsAlsoIfThatCannotBeChanged) {
    // The button state is a sum, 1 for the left button and 4 for Shift. The release further down
    // sends 4, as only Shift is still held.
    constexpr int kLeftWithShift = 5;
    Form form(formOf({{"no", "long", "tabsequence=0"}, {"a"}}, R"(data(1, "a", 2, "b", 3, "c",))", "processing=1"), 0,
              RF_EX_FORM_HABITS);
    form.click(cell(1, 1));
    form.send(RF_WM_LBUTTONDOWN, kLeftWithShift, RF_PAIR(cell(2, 2).x, cell(2, 2).y));
    form.send(RF_WM_LBUTTONUP, 4, RF_PAIR(cell(2, 2).x, cell(2, 2).y));
    EXPECT_EQ(form.describe(u"rowframe.selected"), "1/2/no/a");
    form.press("Escape, Shift+Down, Shift+Down, Shift+Right, Delete");
    EXPECT_EQ(form.describe(u"rowframe.data"), "1\t\r\n2\t\r\n3\t");
}

// Emptying the first range lets the other group rise. What was marked there is emptied, and nothing is marked then that
// nobody has chosen.
TEST(MarkedCells, AreTheSameWhenTheirRowsMove) {
    // The groups are sorted by their sums, the highest first: a has 9 and b has 5. Emptying rows 1
    // and 2 takes away the sum of a, so b rises while row 3 is still to be emptied. That mark was
    // put on the 3 of b, which now stands in row 1, and this is the item that must go.
    Form form(formOf({{"g"}, {"n", "long"}}, R"(data("a", 5, "a", 4, "b", 3, "b", 2,)
        group(level=1 header.height=0 trailer.height=0 by=("g") sort="sum(n for group 1) D"))",
                     "processing=1"),
              0, RF_EX_FORM_HABITS);
    form.modify(u"rowframe.selected='1/2/n;3/3/n'");
    form.press("Delete");
    EXPECT_EQ(form.describe(u"rowframe.data"), "b\t\r\nb\t2\r\na\t\r\na\t");
    EXPECT_EQ(form.describe(u"rowframe.selected"), "");
}

TEST(MarkedCells, OfAnyKindAreCutOneByOne) {
    Form form(formOf({{"pay", "char(1)", "ddlb.limit=0", R"(values="Post~tP/Cash~tC/")"},
                      {"paid", "char(1)", R"(checkbox.text="Paid" checkbox.on="Y" checkbox.off="N")"},
                      {"a"}},
                     R"(data("P", "Y", "x",))", "processing=1"),
              0, RF_EX_FORM_HABITS);
    for (const char16_t* copied : {u"Post", u"Y", u"x"}) {
        form.press("Ctrl+X");
        EXPECT_EQ(cvClipboardText(), copied);
        form.press("Tab");
    }
    EXPECT_EQ(form.describe(u"rowframe.data"), "\tY\t") << "a box has no empty state";
}

// A click ticks it or not, and nobody passes nothing on the way.
TEST(MarkedCells, OfBoxesAreErasedWhereNothingHasAPlace) {
    constexpr const char* kBox = R"(checkbox.text="" checkbox.on="1" checkbox.off="0")";
    // Without checkbox.other the box knows only 1 and 0, so Delete has nothing to store and leaves
    // the 1. With null! as its other value the item becomes null.
    for (const auto& [other, erased] : {std::pair{"", "1"}, {" checkbox.other=\"null!\"", "null"}}) {
        for (const char* keys : {"Delete", "Shift+Down, Delete"}) {
            Form form(formOf({{"paid", "long", kBox + std::string(other)}}, "data(1, 1,)", "processing=1"), 0,
                      RF_EX_FORM_HABITS);
            form.press(keys);
            EXPECT_EQ(form.item(1, 1), erased) << keys;
            // From null, a round through three states would be back at null after three presses.
            // Space must therefore switch between on and off only.
            form.press("Escape, Space, Space, Space");
            EXPECT_NE(form.item(1, 1), "null");
        }
    }
}

TEST(MarkedCells, LeaveWithNumbersThatSpreadsheetsRead) {
    for (const auto& [region, number] : {std::pair{u"ar_EG", u"1234.5"}, {u"de_DE", u"1234,5"}}) {
        Form form(formOf({{"n", "number"}}, "data(1234.5,)", "processing=1"), 0, RF_EX_FORM_HABITS);
        form.instance->formats.setRegion(ShrRegion::named(region));
        form.press("Ctrl+C");
        EXPECT_EQ(cvClipboardText(), number);
    }
}

TEST(MarkedCells, AreTickedAsSpreadsheetsSayIt) {
    Form form(formOf({{"paid", "long", R"(checkbox.text="" checkbox.on="1" checkbox.off="0")"}},
                     "data(null, null, null, 1, 0,)", "processing=1"),
              0, RF_EX_FORM_HABITS);
    // The word "maybe" is neither yes nor no, so it stops the whole paste, including the four
    // lines that could be read. The next paste has four lines for five rows, and the last row
    // keeps its 0.
    cvSetClipboardText(u"TRUE\nYes\n1\nFALSE\nmaybe");
    form.press("Ctrl+V");
    EXPECT_EQ(form.rows(), "null null null 1 0") << "all or nothing";
    cvSetClipboardText(u"TRUE\nYes\n1\nFALSE");
    form.press("Ctrl+V");
    EXPECT_EQ(form.rows(), "1 1 1 0 0");
    cvSetClipboardText(u"Ні\nनहीं\nلا\n네\nТак");
    form.press("Ctrl+V");
    EXPECT_EQ(form.rows(), "0 0 0 1 1");
}

TEST(MarkedCells, OfASearchAreCriteria) {
    Form form(formOf({{"n", "long"}, {"a"}}, R"(data(1, "x",))", "processing=1"), 0, RF_EX_FORM_HABITS);
    // In query mode the cells take criteria, so even the column of numbers accepts >5 and gives it
    // back when cut. Switching the mode off shows the data untouched.
    form.modify(u"rowframe.querymode=yes");
    form.type(u">5\t");
    form.press("Shift+Tab, Ctrl+X");
    EXPECT_EQ(cvClipboardText(), u">5");
    form.modify(u"rowframe.querymode=no");
    EXPECT_EQ(form.describe(u"rowframe.data"), "1\tx");
}

TEST(MarkedCells, HaveWhatWasTypedInTheFirst) {
    constexpr int kLeftWithShift = 5;
    Form form(formOf({{"n", "long"}}, "data(1, 2, 3,)", "processing=1"), 0, RF_EX_FORM_HABITS);
    // The 7 is still being typed when the marking starts, and the copy must contain it instead of
    // the stored 1. The 8 checks the same for a range made by a click with Shift.
    form.type(u"7");
    form.press("Shift+Down, Ctrl+C, Escape");
    EXPECT_EQ(cvClipboardText(), u"7\r\n2");
    form.type(u"8");
    form.send(RF_WM_LBUTTONDOWN, kLeftWithShift, RF_PAIR(cell(2, 1).x, cell(2, 1).y));
    form.send(RF_WM_LBUTTONUP, 4, RF_PAIR(cell(2, 1).x, cell(2, 1).y));
    form.press("Ctrl+C, Escape");
    EXPECT_EQ(cvClipboardText(), u"8\r\n2");
    EXPECT_EQ(form.rows(), "8 2 3");
}

// A found number that cannot be changed is marked, and letters are meant for it alone.
TEST(MarkedCells, AreNotTypedBeside) {
    Form form(formOf({{"no", "long", "tabsequence=0"}, {"a"}}, R"(data(1000, "a", 2000, "b",))", "processing=1"), 0,
              RF_EX_FORM_HABITS);
    // The found cell is in row 2 of a column that takes no input. The x must be dropped there and
    // not go to a, the next column that would accept it.
    ASSERT_EQ(rfFindText(form.window, u"2000"), 1);
    EXPECT_EQ(form.describe(u"rowframe.selected"), "2/2/no");
    form.type(u"x\t");
    EXPECT_EQ(form.describe(u"rowframe.data"), "1000\ta\r\n2000\tb");
}

} // namespace
