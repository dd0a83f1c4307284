/*
 * Plays a person at the keyboard and mouse, and the program that hosts the report, and checks what
 * reaches the rows, where the cursor ends up and which events and messages come. A typed text
 * belongs to the editor until Tab, Return, an arrow, a click elsewhere or RFM_ACCEPTTEXT hands it
 * to its row, so tests take such a step before they read the stored value. Windows opened with
 * RF_EX_FORM_HABITS follow other rules for selecting, refusing and explaining than plain ones, and
 * some cases run under both. Where the host matters, form.during answers the events while they
 * happen and may change the very rows that are being edited.
 */
#include "platform/desktop/clipboard.h"
#include "rf/control/rows/quick_filter.h"
#include "rf/output/preview/preview.h"
#include "tests/rf/editing/form.h"

#include <QApplication>
#include <QInputMethodEvent>
#include <QLineEdit>
#include <QTextBlock>
#include <QTextEdit>
#include <QWidget>

namespace {

// Rows and columns count from 1, so At(1, 2) is the 30 of Ann. No habits are asked for, so tests
// that use this definition alone see the behavior of a plain window.
const std::u16string kPeople =
    formOf({{"name"}, {"age", "long"}, {"town"}}, R"(data("Ann", 30, "Ayr", "Bob", 40, "Bath",))");

TEST(Typing, TabStoresTheTextAndTellsTheHostInOrder) {
    Form form(kPeople);
    form.type(u"X\t");
    EXPECT_EQ(form.item(1, 1), "X");
    // The host hears of the new value before the focus moves on, so it can still refuse while the
    // cursor is in the item.
    EXPECT_THAT(form.events(),
                ElementsAre(RF_KEY_PRESSED, RF_TEXT_EDITED, RF_KEY_PRESSED, RF_ITEM_CHANGING, RF_ITEM_FOCUS_CHANGED));
    form.press("Tab, Tab");
    // These are just the events since the last call, which took the earlier ones away. No
    // RF_ITEM_CHANGING is among them, because nothing was typed. The row is asked for before it
    // changes, and the item follows last.
    EXPECT_THAT(form.events(), ElementsAre(RF_KEY_PRESSED, RF_ITEM_FOCUS_CHANGED, RF_KEY_PRESSED, RF_ROW_FOCUS_CHANGING,
                                           RF_ROW_FOCUS_CHANGED, RF_ITEM_FOCUS_CHANGED));
    EXPECT_EQ(form.edited(), "Bob");
}

TEST(Typing, ASecondWindowShowsItsFocusToo) {
    Form form(kPeople);
    const HostedReport other(kPeople, RF_VERTICAL_BAR);
    // Showing the second window takes the keys from the first. The focus drawn in a report has to
    // follow them, or two cursors would be seen at once.
    other.send(RF_WM_SHOWWINDOW, 1);
    form.press("Tab"); // whoever has the keys
    EXPECT_TRUE(other.instance->view.hasFocus);
    EXPECT_FALSE(form.instance->view.hasFocus);
}

TEST(Typing, KeysThatComeAtOnceLoseNothing) {
    Form form(kPeople);
    for (const QChar c : QStringLiteral("Cy\t7\tCork\tDi\t8\t")) {
        QKeyEvent key(QEvent::KeyPress, c == u'\t' ? int(Qt::Key_Tab) : int(c.toUpper().unicode()), {}, c);
        // The keys are sent back to back, with no waiting in between. The receiver is asked for
        // anew with each key, since a Tab may have moved the focus. The third Tab goes on to the
        // next row, so Di and 8 land in row 2 and Bath stays.
        QApplication::sendEvent(QApplication::focusWidget(), &key);
    }
    EXPECT_EQ(form.describe(u"rowframe.data"), "Cy\t7\tCork\r\nDi\t8\tBath");
}

TEST(Typing, ADateIsReadInTheOrderInWhichItIsShown) {
    for (const auto& [format, typed] : {std::pair{"dd/mm/yyyy", u"05/04/2027"},
                                        {"dd/mm/yyyy", u"5.4.27"},
                                        {"dd/mm/yyyy", u"2027-04-05"},
                                        {"yy.mm.dd", u"27.04.05"},
                                        {"mm/dd/yyyy", u"04/05/2027"},
                                        {"d mmm yyyy", u"5 Apr 2027"},
                                        {"mmmm", u"04/05/2027"}}) {
        // The rule reads the typed text itself. It accepts April alone, so it fails if the
        // expression takes 05/04 in another order than the item does. The format mmmm has no order
        // of day and month, and there the month comes first. Stored dates read as month/day/year.
        Form form(formOf({{"due", "date", std::string("edit.format=\"") + format + "\"",
                           "validation=\"month(date(gettext())) = 4\""},
                          {"b"}},
                         "data(2026-02-03, \"\",)"));
        form.type(std::u16string(typed) + u"\t");
        EXPECT_EQ(form.item(1, 1), "4/5/2027") << format;
    }
}

TEST(Typing, ADateMayBeTypedAsItsItemShowsIt) {
    // A plain window edits the date as 02/03/2026 whatever the format shows. With the habits of
    // forms the editor takes over the format, unless that leaves out a part such as the year in
    // dd.mm. and would lose it on the way back.
    const uint32_t ofControl = 0, ofForms = RF_EX_FORM_HABITS;
    struct {
        uint32_t habits;
        const char *format, *edited;
        std::u16string_view typed;
        const char* stored;
    } cases[] = {
        {ofControl, "dd.mm.yyyy", "02/03/2026", u"10.05.2026", "5/10/2026"},
        {ofControl, "dd.mm.yyyy", "02/03/2026", u"5/10/2026", "5/10/2026"},
        {ofControl, "dd.mm.yyyy", "02/03/2026", u"2026-05-10", "5/10/2026"},
        {ofControl, "dd.mm.yyyy", "02/03/2026", u"10 May 2026", "5/10/2026"},
        {ofControl, "dd.mm.yyyy", "02/03/2026", u"10-05-2026", "2/3/2026"}, // October or May
        {ofControl, "dd/mm/yyyy", "02/03/2026", u"5/10/2026", "5/10/2026"},
        {ofForms, "dd.mm.yyyy", "03.02.2026", u"10.05.2026", "5/10/2026"},
        {ofForms, "dd/mm/yyyy", "03/02/2026", u"10/5/26", "5/10/2026"},
        {ofForms, "d mmm yyyy", "3 Feb 2026", u"10.5.2026", "5/10/2026"},
        {ofForms, "dd.mm.", "02/03/2026", u"5/10/2026", "5/10/2026"}, // the year would get lost
        {ofForms, "yyyy-mm-dd", "2026-02-03", u"2026-05-10", "5/10/2026"},
    };
    // Dots, a leading year or the name of a month make the order clear even in a plain window.
    // 10-05-2026 does not, so it is refused there and the old date stays in the row.
    for (const auto& [habits, format, edited, typed, stored] : cases) {
        Form form(formOf({{"due", "date", std::string("format=\"") + format + "\""}, {"b"}}, "data(2026-02-03, \"\",)"),
                  0, habits);
        EXPECT_EQ(form.edited(), edited) << format;
        // Without selecting the old text first, the new date might be typed into it instead of
        // replacing it.
        form.press("Ctrl+A");
        form.type(std::u16string(typed) + u"\t");
        EXPECT_EQ(form.item(1, 1), stored) << format << " " << ShrToUtf8(typed);
    }
    // A format without the time would drop 10:20:00 as soon as the text is stored, so the editor
    // shows the whole value instead.
    const Form moment(formOf({{"due", "datetime", "format=\"dd/mm/yyyy\""}, {"b"}}, "data(2026-02-03 10:20:00, \"\",)"),
                      0, ofForms);
    EXPECT_EQ(moment.edited(), "2026-02-03 10:20:00"); // the item does not show its time
}

TEST(Typing, ADateWithDotsHasItsDayFirstUnlessTheItemSaysOtherwise) {
    // With dots the day comes first, so 3.4.2012 is the third of April, even where a format with
    // slashes puts the month first. A format with dots that begins with the month turns this
    // round. 3.14.2012 is still read as March, because there is no month 14.
    constexpr struct {
        const char* object;
        std::u16string_view typed;
        const char* stored;
    } cases[] = {
        {"", u"3.4.2012", "4/3/2012"},
        {"", u"3.4.12", "4/3/2012"},
        {"", u"3/4/2012", "3/4/2012"},
        {"", u"3.14.2012", "3/14/2012"},
        {"format=\"mm/dd/yyyy\"", u"3.4.2012", "4/3/2012"},
        {"format=\"mm.dd.yyyy\"", u"3.4.2012", "3/4/2012"},
        {"edit.format=\"mm.dd.yyyy\"", u"3.4.2012", "3/4/2012"},
        {"editmask.mask=\"mm.dd.yyyy\"", u"3.4.2012", "3/4/2012"},
    };
    for (const uint32_t habits : {0u, uint32_t(RF_EX_FORM_HABITS)})
        for (const auto& [object, typed, stored] : cases) {
            Form form(formOf({{"due", "date", object}, {"b"}}, "data(2026-02-03, \"\",)"), 0, habits);
            form.press("Ctrl+A");
            form.type(std::u16string(typed) + u"\t");
            EXPECT_EQ(form.item(1, 1), stored) << object << " " << ShrToUtf8(typed);
        }
}

// In a window with the habits of forms.
TEST(Typing, ARefusalSaysWhatWouldDoAndTheNextTextTakesThePlaceOfTheOldOne) {
    // The second line of a message fits the mistake. 31.6.2026 has the right form but June has 30
    // days, so the message speaks of the day. In 12.31.26 the 31 cannot be a month, so it gives
    // just an example in the format of the item. In values, ~t parts the text that is shown from
    // the value that is stored, so typing no stores 0.
    struct {
        FormColumn column;
        std::u16string_view wrong, right;
        const char *message, *stored;
    } cases[] = {
        {{"a", "date", "format=\"dd.mm.yyyy\""},
         u"31.6.2026",
         u"30.6.2026",
         "Item '31.6.2026' does not pass the validation test.\nThere is no such day. Write it like 31.12.2026.",
         "6/30/2026"},
        {{"a", "date", "editmask.mask=\"dd.mm.yyyy\""},
         u"12.31.26",
         u"31.12.26",
         "Item '12.31.26' does not pass the validation test.\nWrite it like 31.12.2026.",
         "12/31/2026"},
        {{"a", "date", "editmask.mask=\"yyyy-mm-dd\""},
         u"2026-02-30",
         u"2026-02-28",
         "Item '2026-02-30' does not pass the validation test.\nThere is no such day. Write it like 2026-12-31.",
         "2/28/2026"},
        {{"a", "time", "editmask.mask=\"hh:mm\""},
         u"25:00",
         u"15:00",
         "Item '25:00' does not pass the validation test.\nWrite it like 13:45.",
         "15:00:00"},
        {{"a", "decimal(2)", "editmask.mask=\"#,##0.00\""},
         u"0,99",
         u"0.99",
         "Item '0,99' does not pass the validation test.\nWrite it like 1,234.50.",
         "0.99"},
        {{"a", "decimal(2)"},
         u"1.239",
         u"1.24",
         "Item '1.239' does not pass the validation test.\nIt has more than 2 digits behind the decimal sign. "
         "Write it like 1234.5.",
         "1.24"},
        {{"a", "long"},
         u"1.5",
         u"2",
         "Item '1.5' does not pass the validation test.\nOnly whole numbers fit here. Write it like 12.",
         "2"},
        {{"a", "char(3)"},
         u"four",
         u"two",
         "Item 'four' does not pass the validation test.\nIt has 4 letters, and there is room for 3.",
         "two"},
        {{"a", "long"}, u"x", u"7", "Item 'x' does not pass the validation test.\nWrite it like 12.", "7"},
        {{"a", "long", "edit.codetable=yes", R"(values="Yes~t1/No~t0/")"},
         u"maybe",
         u"no",
         "Item 'maybe' does not pass the validation test.\nWrite it like Yes or No.",
         "0"},
        {{"a", "long", "edit.codetable=yes edit.validatecode=yes", R"(values="Yes~t1/No~t0/")"},
         u"12",
         u"1",
         "Item '12' does not pass the validation test.\nWrite it like Yes or No.",
         "1"},
        {{"a", "long", "edit.codetable=yes edit.validatecode=yes", R"(values="Yes~t1/No~t0/")"},
         u"-",
         u"ja",
         "Item '-' does not pass the validation test.\nWrite it like Yes or No.",
         "1"},
        {{"a", "long", "", R"(validation="long(gettext()) > 0")"},
         u"-5",
         u"7",
         "Item '-5' does not pass the validation test.\n\"a\" does not take it.",
         "7"},
        {{"a", "char(9)", "edit.required=yes"},
         u"",
         u"x",
         "Value required for this item.\n\"a\" must not be empty.",
         "x"},
    };
    for (const auto& [column, wrong, right, message, stored] : cases) {
        Form form(formOf({column, {"b"}}, column.type == "char(9)" ? R"(data("a", "",))" : "data(null, \"\",)"), 0,
                  RF_EX_FORM_HABITS);
        form.press("Ctrl+A, Delete");
        form.type(std::u16string(wrong) + u"\t");
        EXPECT_THAT(form.messages, ElementsAre(message));
        // Nothing is selected or deleted by the test here. The refused text has to be selected
        // already, or 30.6.2026 would be added to 31.6.2026 and be refused as well.
        form.type(std::u16string(right) + u"\t");
        EXPECT_EQ(form.item(1, 1), stored);
    }
}

TEST(Typing, AnEmptiedItemIsNullOrRequired) {
    // The list takes typed text but checks it against its entries. An empty text is none of them
    // and must still pass as null, unless the item is required.
    const std::string list = R"(ddlb.allowedit=yes ddlb.validation=yes)", values = R"(values="One~t1/Two~t2/")";
    struct {
        FormColumn column;
        const char* message; // null: it is null now
    } cases[] = {
        {{"a", "long", list, values}, nullptr},
        {{"a", "char(9)", list, values}, nullptr},
        {{"a", "char(9)", "edit.codetable=yes edit.validatecode=yes", values}, nullptr},
        {{"a", "char(9)", list + " ddlb.required=yes", values}, "Value required for this item."},
        {{"a", "char(9)", "edit.required=yes"}, "Value required for this item."},
        {{"a", "long", "edit.required=yes"}, "Value required for this item."},
    };
    for (const auto& [column, message] : cases)
        for (const uint32_t habits : {0u, uint32_t(RF_EX_FORM_HABITS)}) {
            SCOPED_TRACE(column.type + " " + column.object);
            Form form(formOf({column, {"b"}}, column.type == "long" ? "data(1, \"\",)" : R"(data("1", "",))"), 0,
                      habits);
            form.press("Ctrl+A, Delete, Tab");
            // Windows with the habits of forms add a second line that names the column. Plain
            // windows give the first line alone.
            const std::string name = habits ? "\n\"a\" must not be empty." : "";
            EXPECT_EQ(form.messages, message ? std::vector{message + name} : std::vector<std::string>());
            // A refused item must not have become null in the row while its empty text is still in
            // the editor.
            EXPECT_EQ(form.describe(u"evaluate('if(isnull(a), 1, 0)', 1)"), message ? "0" : "1");
        }
}

TEST(Typing, AnItemThatIsHiddenMeanwhileHandsOn) {
    Form form(formOf({{"a"}, {"b"}}, R"(data("1", "2",))"), 0, RF_EX_FORM_HABITS);
    // The cursor is in the item at this moment. With the habits of forms it moves on to b by
    // itself, so the text goes there and the 1 stays. A plain window keeps such a text out
    // instead.
    form.modify(u"a.visible='0'");
    form.type(u"new\t");
    EXPECT_EQ(form.describe(u"rowframe.data"), "1\tnew");
}

// In a window with the habits of forms.
TEST(Typing, ARuleForDatesLetsAnOptionalOneBeEmptied) {
    // The rule is about dates and is not held against an empty text, so the optional date becomes
    // null without a message. With edit.required=yes the same keys are refused and the row keeps
    // its old date.
    for (const auto& [look, isAllowed] : {std::pair{"", true}, {"edit.required=yes", false}}) {
        Form form(formOf({{"a", "date", look, "validation=\"date(gettext()) <= today()\""}, {"b"}},
                         "data(2026-02-03, \"\",)"),
                  0, RF_EX_FORM_HABITS);
        form.press("Ctrl+A, Delete, Tab");
        EXPECT_EQ(form.messages.empty(), isAllowed) << look;
        EXPECT_EQ(form.item(1, 1), isAllowed ? "null" : "2/3/2026") << look;
    }
}

TEST(Typing, ADateWithoutItsYearIsOfThisYear) {
    // The expected day is the fifth of March in the current year, not in 2020, the year of the
    // date that stood there before. 5.3. gives the day first by its dots and 3/5 the month first
    // by its slash, even under a mask that begins with the year.
    const std::string day = "3/5/" + std::to_string(RFDateTime::now().year());
    for (const auto& [look, typed] : {std::pair{"format=\"dd.mm.yyyy\"", u"5.3."},
                                      {"", u"3/5"},
                                      {"", u"5 March"},
                                      {"editmask.mask=\"dd.mm.yyyy\"", u"5.3."},
                                      {"editmask.mask=\"yyyy-mm-dd\"", u"3/5"}}) {
        Form form(formOf({{"due", "date", look}, {"b"}}, "data(2020-02-03, \"\",)"), 0, RF_EX_FORM_HABITS);
        form.press("Ctrl+A, Delete");
        form.type(std::u16string(typed) + u"\t");
        EXPECT_EQ(form.item(1, 1), day) << look << " " << ShrToUtf8(typed);
    }
}

TEST(Typing, ABirthdayThatWouldBeFarAheadIsToldOncePerColumn) {
    Form form(formOf({{"born", "date"}, {"due", "date"}}, "data(null, null, null, null,)"), 0, RF_EX_FORM_HABITS);
    // Neither text is worth a message: 2049 was written in full, and 27 is not far ahead. Both
    // dates are in row 1, and the next text goes to row 2.
    form.type(u"2/3/2049\t2/3/27\t");
    EXPECT_TRUE(form.messages.empty());
    form.type(u"2/3/49\t");
    // The message tells how the two digits were read but refuses nothing.
    EXPECT_THAT(form.messages, ElementsAre(testing::HasSubstr("\"2/3/49\" is now 2049-02-03")));
    form.press("Shift+Tab");
    // 48 is just as far ahead as 49 was, but this column has been told of already, so the date is
    // stored without a second message.
    form.type(u"2/3/48\t");
    EXPECT_EQ(form.messages.size(), 1u);
    EXPECT_EQ(form.item(2, 1), "2/3/2048");
}

TEST(Typing, WhatWasSavedStaysAlsoWhenItIsTypedAgain) {
    Form form(formOf({{"a"}}, R"(data("old", "other",))"), 0, RF_EX_FORM_HABITS);
    form.type(u"saved\n");
    // This makes the row count as saved, and undo must not go back behind it.
    form.instance->report->ResetUpdate();
    for (const char16_t* text : {u"wrong\n", u"saved\n"}) {
        form.press("Up");
        form.type(text);
    }
    // The first undo takes back the second saved and the next one takes back wrong. A third has
    // nothing left: old was replaced before the saving, so it does not return.
    for (const char* rows : {"wrong\r\nother", "saved\r\nother", "saved\r\nother"}) {
        form.press("Ctrl+Z");
        EXPECT_EQ(form.describe(u"rowframe.data"), rows);
    }
}

// Of 5, x, 6 and 7 down a column only the x is refused, and nothing stands where it was not meant.
TEST(Typing, WhatIsTypedOnAnswersNoMessage) {
    Form form(formOf({{"n", "long"}, {"drop", "char(9)"}}, R"(data(1, "", 2, "", 3, "", 4, "",))"), 0,
              RF_EX_FORM_HABITS);
    // This has to be set up before the typing, because the box opens in the middle of it. The
    // blank and the Return would press a button of a usual box, so the title is compared to see
    // that it is still open.
    form.inNextMessageBox([&] {
        form.type(u"o k\n7\n");
        EXPECT_EQ(form.title(), form.lastMessageTitle) << "it is still open";
    });
    form.type(u"5\nx\n6\n");
    // The 5 is stored in row 1, and the refused x keeps the cursor in row 2, where the 6 takes its
    // place. The 7 was typed at the box and reaches no row.
    EXPECT_EQ(form.rows(), "5 6 3 4");
    EXPECT_EQ(form.messages.size(), 1u);
}

// Each case would leave a wrong value in some record if the keys went where nobody looks.
TEST(Typing, KeysStayWithTheItemThatIsSeen) {
    // town is protected and lies between two items that can be edited, so a click on it is the way
    // to a place where typing must have no effect.
    const std::string members = R"(data("Anna", "Kiel", 7, "Ben", "Ulm", 8,))";
    const std::vector<FormColumn> columns = {{"name", "char(20)", R"(edit.autoselect=no height="18")"},
                                             {"town", "char(20)", R"(protect="1" height="18")"},
                                             {"count", "long", R"(editmask.mask="##0.00" height="18")"}};
    // A movement of two pixels, from 9 to 11, counts as a click and not as a selection, so the
    // whole name is replaced. After the last row, further numbers must not overwrite the one just
    // typed: of 1, 2 and 3 the 1 remains. Where a record fills the window, the wheel makes the
    // record that comes into sight the one that keys and buttons act on.
    struct {
        int rowHeight; // of 160 only one record is seen at a time
        std::function<void(Form&)> act;
        const char* rows;
    } cases[] = {
        {20, [](Form& form) { form.click(cell(1, 2)), form.type(u"Bonn\n"); }, "Anna\tKiel\t7\r\nBen\tUlm\t8"},
        {20, [](Form& form) { form.click(cell(1, 2)), form.type(u"x"), form.press("Tab"), form.type(u"5\t"); },
         "Anna\tKiel\t5\r\nBen\tUlm\t8"},
        {20, [](Form& form) { form.click(cell(2, 3)), form.type(u"1\n2\n3\n"); }, "Anna\tKiel\t7\r\nBen\tUlm\t1"},
        {20, [](Form& form) { form.doubleClick(Form::kWindow, cell(1, 3)), form.type(u"45\n"); },
         "Anna\tKiel\t45\r\nBen\tUlm\t8"},
        {20, [](Form& form) { form.click(cell(1, 1)), form.type(u"Cy\n"); }, "Cy\tKiel\t7\r\nBen\tUlm\t8"},
        {20, [](Form& form) { form.press("Tab"), form.click(cell(1, 3)), form.type(u"45\n"); },
         "Anna\tKiel\t45\r\nBen\tUlm\t8"},
        {20, [](Form& form) { form.drag(cell(1, 1, 9), cell(1, 1, 11)), form.type(u"Cy\n"); },
         "Cy\tKiel\t7\r\nBen\tUlm\t8"},
        {20, [](Form& form) { form.drag(cell(2, 1, 9), cell(2, 1, 11)), form.type(u"Cy\n"); },
         "Anna\tKiel\t7\r\nCy\tUlm\t8"},
        {20,
         [](Form& form) {
             form.doubleClick(Form::kWindow, cell(2, 1)), form.click(cell(2, 1)); // three times
             form.type(u"Cy\n");
         },
         "Anna\tKiel\t7\r\nCy\tUlm\t8"},
        {20,
         [](Form& form) {
             // The double click takes the word below it, here Cy, and leaves the rest of what was
             // typed. The text is still in the editor, so the words are those on the screen and
             // not those of Anna in the row.
             form.type(u"Cy Ulm"), form.doubleClick(Form::kWindow, cell(1, 1, 6));
             form.type(u"Di\n");
         },
         "Di Ulm\tKiel\t7\r\nBen\tUlm\t8"},
        {20, [](Form& form) { form.press("F2"), form.type(u" (new)\n"); }, "Anna (new)\tKiel\t7\r\nBen\tUlm\t8"},
        {20, [](Form& form) { form.type(u"Cy"), form.press("Right"), form.type(u"9\n"); },
         "Cy\tKiel\t9\r\nBen\tUlm\t8"},
        {20, [](Form& form) { form.press("F2, Right"), form.type(u"e\n"); }, "Annae\tKiel\t7\r\nBen\tUlm\t8"},
        {160, [](Form& form) { form.type(u"Cy\n9\n1\n"), form.press("Up, Delete"), form.type(u"Di\n"); },
         "Di\tKiel\t9\r\nBen\tUlm\t8"},
        {160, [](Form& form) { form.turnWheel(-1), form.type(u"Cy\n"); }, "Anna\tKiel\t7\r\nCy\tUlm\t8"},
        {160, [](Form& form) { form.turnWheel(-1), form.press("Alt+D"); }, "Anna\tKiel\t7"},
    };
    for (const auto& [rowHeight, act, rows] : cases) {
        std::u16string definition = formOf(columns, members + button("drop", 10, "header", 260), "", rowHeight);
        Form form(definition, 0, RF_EX_FORM_HABITS);
        act(form);
        // Some of the cases end with the text still in the editor, so it is handed over before the
        // rows are compared.
        form.send(RFM_ACCEPTTEXT);
        EXPECT_EQ(form.describe(u"rowframe.data"), rows);
        EXPECT_THAT(form.messages, testing::IsEmpty());
    }
}

// The item is the one with the cursor, or another one.
TEST(Typing, WhoSweepsOverAWordReplacesThatAlone) {
    for (const int row : {1, 2})
        for (const char* look : {"height=\"18\"", "height=\"58\""}) { // of one line and of several
            Form form(formOf({{"name", "char(20)", look}}, R"(data("Anna Berg", "Anna Berg",))", "", 60), 0,
                      RF_EX_FORM_HABITS);
            // The header is 20 high and the rows 60, so this is 8 below the top of the row: 28 in
            // the first and 88 in the second. The text lies there in the low item and in the tall
            // one.
            const int y = 60 * row - 32;
            form.drag({4, y}, {24, y});
            form.type(u"Ida\t");
            const std::string name = form.item(row, 1);
            EXPECT_THAT(name, testing::AllOf(testing::StartsWith("Ida"), testing::EndsWith("Berg"))) << row << look;
            // Had the sweep selected nothing, Ida before Anna Berg would make exactly 12 letters.
            // Fewer than 12 show that part of the first name was replaced, however many letters
            // the sweep caught.
            EXPECT_LT(name.size(), 12u);
        }
}

TEST(Typing, NothingChangesBehindAPreview) {
    for (const char* keys : {"Ctrl+Z", "Alt+D", "Alt+A", "Alt+I", "Delete", "Space"}) {
        Form form(formOf({{"name"}}, R"(data("Anna", "Ben",))" + button("drop", 10, "header", 10) +
                                         button("add", 11, "header", 70) + button("insert", 12, "header", 130)),
                  0, RF_EX_FORM_HABITS);
        // This gives Ctrl+Z something to take back, and the Alt keys have their buttons, so a key
        // that got through behind the preview would change the rows.
        form.type(u"Cy\t");
        form.modify(u"rowframe.print.preview=yes");
        form.press(keys);
        form.modify(u"rowframe.print.preview=no");
        EXPECT_EQ(form.describe(u"rowframe.data"), "Cy\r\nBen") << keys;
    }
}

TEST(Typing, ANoteKeepsAllKeysOfWhoHasGoneIntoIt) {
    for (const char* key : {"Ctrl+Home", "Ctrl+End", "PgDown", "PgUp", "Up, Up, Up", "Down, Down, Down"}) {
        // In a definition ~n is a line break, so the middle note has two lines and three
        // characters. With the exclamation mark it has four, wherever in the note the key has led.
        Form form(formOf({{"note", "char(99)"}}, R"(data("a", "b~nc", "d",))", "", 60), 0, RF_EX_FORM_HABITS);
        // Down alone selects the row, and its next arrow would leave it. F2 goes into the text,
        // and from then on the keys for moving belong to the note, even at its first and last
        // line.
        form.press("Down, F2");
        form.press(key);
        form.type(u"!");
        EXPECT_EQ(form.currentRow(), 2) << key;
        form.press("Tab");
        EXPECT_EQ(form.item(2, 1).size(), 4u) << key;
        EXPECT_EQ(form.item(1, 1) + form.item(3, 1), "ad") << key;
    }
}

TEST(Typing, EveryTextThatSomebodyHasGoneIntoKeepsTheKeysToItsEnds) {
    for (const char* look : {"", "richedit.autovscroll=yes"})
        for (const int height : {20, 60})
            for (const char* into : {"click", "F2"}) {
                Form form(formOf({{"a", "char(99)", look}}, R"(data("Ann", "pays late",))", "", height), 0,
                          RF_EX_FORM_HABITS);
                // This is 10 below the top of the second row, right of its text.
                form.click({70, 20 + height + 10});
                if (height == 20)
                    std::string_view(into) == "F2" ? form.press("F2") : form.click({70, 20 + height + 10});
                // For somebody who has merely arrived in the item this key would lead to the first
                // row. After going into the text it leads to the beginning of the text, which the
                // URGENT before pays late proves.
                form.press("Ctrl+Home");
                form.type(u"URGENT: \t");
                EXPECT_EQ(form.item(1, 1), "Ann") << look << height << into;
                EXPECT_THAT(form.item(2, 1), testing::HasSubstr("URGENT: pays late")) << look << height << into;
            }
}

// All of it can be seen by keys, by the wheel and by the bar, although it has the cursor.
TEST(Typing, ANoteThatIsHigherThanTheWindowIsReadFromItsBeginningToItsEnd) {
    std::string note = "first";
    // The lines are first, 2 to 59 and last, so the text of a line tells its number.
    for (int line = 2; line < 60; ++line)
        note += "~n" + std::to_string(line);
    const std::u16string notes = formOf({{"note", "char(2000)", "height.autosize=yes edit.autoselect=yes"}},
                                        "data(\"a\", \"" + note + "~nlast\", \"z\",)");
    std::u16string growing = notes;
    // The 16 is the length of the text that is searched for. The band has to grow as well as the
    // item, or the row would stay 20 high.
    growing.replace(growing.find(u"detail(height=20"), 16, u"detail(height=20 height.autosize=yes");
    Form form(growing, 0, RF_EX_FORM_HABITS);
    // The field is asked for anew with each use, since scrolling or a change of row may put the
    // focus into another one.
    const auto field = [] { return qobject_cast<QTextEdit*>(QApplication::focusWidget()); };
    const auto lineAt = [&](int y) { return field()->cursorForPosition({0, y}).block().text().toStdString(); };
    const auto lastLine = [&] { return lineAt(field()->height() - 8); };
    form.press("Down");
    ASSERT_EQ(form.currentRow(), 2);
    EXPECT_EQ(lineAt(4), "first");
    // The limit of 20 pages ends the loop if a key stops scrolling, and the check for last below
    // then fails instead of the test running on.
    for (int page = 0; page < 20 && lastLine() != "last"; ++page) {
        const int seen = std::stoi(lastLine());
        form.press("PgDown");
        ASSERT_EQ(form.currentRow(), 2);
        // The new page may begin at most one line after the last one seen, so no line is passed
        // over. The word first counts as 0 here and is within the limit too.
        EXPECT_LE(std::atoi(lineAt(4).c_str()), seen + 1);
    }
    EXPECT_EQ(lastLine(), "last");
    form.turnWheel(60);
    EXPECT_EQ(lineAt(4), "first");
    form.press("Right"); // to the end of what was selected
    EXPECT_EQ(lastLine(), "last");
    // With all of the text selected the arrow leaves the row, as it does right after arriving.
    // Otherwise nobody would get out of so high a note by arrows.
    form.press("Ctrl+A, Up");
    EXPECT_EQ(form.currentRow(), 1);
}

// In a form a word goes into the row that is meant, whether or not it takes two lines there.
TEST(Typing, ArrowsLeaveWhatWasTypedAnew) {
    // One column breaks a long text into lines and the other completes it from a list. In both an
    // arrow could have a second meaning, to move between lines or through the suggestions, and
    // after a text typed anew it must have neither.
    const std::vector<FormColumn> wraps = {{"a", "char(99)", "height.autosize=yes edit.autoselect=yes"}};
    const std::vector<FormColumn> suggests = {{"a", "char(99)",
                                               "ddlb.allowedit=yes ddlb.autocompletemode=suggestappend",
                                               R"(values="One and another one~t1/Two and another two~t2/")"}};
    for (const std::vector<FormColumn>& columns : {wraps, suggests}) {
        Form form(formOf(columns, R"(data("1", "1", "1",))"), 0, RF_EX_FORM_HABITS);
        form.press("Down");
        form.type(u"Two and another two");
        form.press("Up");
        EXPECT_EQ(form.currentRow(), 1);
        form.type(u"One and another one");
        form.press("Down");
        EXPECT_EQ(form.currentRow(), 2);
    }
    Form form(formOf(wraps, R"(data("1", "1", "1",))"), 0, RF_EX_FORM_HABITS);
    form.press("Down");
    form.type(u"Two and another two");
    // End is the step that goes into the text. After it Up moves from the second line to the first
    // and does not leave the row.
    form.press("End, Up");
    EXPECT_EQ(form.currentRow(), 2) << "who has gone into the text stays there";
}

// Also of a word that a narrow column breaks.
TEST(Typing, EndAndHomeOfASelectedTextAreItsOwn) {
    Form form(formOf({{"a", "char(99)", "height.autosize=yes edit.autoselect=yes"}},
                     R"(data("1", "a_long_word_without_any_space",))"),
              0, RF_EX_FORM_HABITS);
    // Arriving selects the text, which the narrow column shows in several lines. End has to reach
    // the end of the whole text, since at the end of a line the exclamation mark would stand in
    // the middle of the word.
    form.press("Down, End");
    form.type(u"!");
    form.press("Ctrl+A, Home");
    form.type(u"?");
    EXPECT_EQ(form.edited(), "?a_long_word_without_any_space!");
}

TEST(Typing, ADateKeepsItsCenturyWhereItsFieldHasTwoDigitsForTheYear) {
    Form form(formOf({{"born", "date", "edit.format=\"dd/mm/yy\""}, {"b"}}, "data(1926-03-04, \"\",)"));
    // The field shows 04/03/26, and just the day is replaced. Read on its own, 05/03/26 could mean
    // 2026, so the century has to come from the date that was there before.
    form.press("Home, Delete, Delete");
    form.type(u"05\t");
    EXPECT_EQ(form.item(1, 1), "3/5/1926");
}

TEST(Typing, ADateIsReadInTheOrderOfItsOwnRow) {
    // What follows ~t is worked out for the row. With kind 1 the text 05/04/2027 is the fifth of
    // April, and with kind 2 the same keys mean the fourth of May.
    Form form(formOf(
        {{"due", "date", "edit.format=\"dd/mm/yyyy~tif(kind = 1, 'dd/mm/yyyy', 'mm/dd/yyyy')\""}, {"kind", "long"}},
        "data(2026-02-03, 1, 2026-02-03, 2,)"));
    for (const char* expected : {"4/5/2027", "5/4/2027"}) {
        const int row = form.currentRow();
        form.type(u"05/04/2027\t");
        EXPECT_EQ(form.item(row, 1), expected);
        form.press("Tab");
    }
}

TEST(Typing, KeysMoveTheCurrentItemAndTellOfTheEnds) {
    struct Case {
        const char* keys;
        At at;
        int lastEvent;
    };
    // At an end the cursor stays where it is and the host is told in which way the person wanted
    // out, so that it can move to its next control. End, Left moves inside the text and tells
    // nothing beyond the key.
    for (const Case& c : {Case{"Shift+Tab", {1, 1}, RF_TABBED_BACK_OUT},
                          {"Up", {1, 1}, RF_MOVED_UP_OUT},
                          {"Tab, Return", {2, 2}, RF_ITEM_FOCUS_CHANGED},
                          {"Down, Down", {2, 1}, RF_MOVED_DOWN_OUT},
                          {"Ctrl+End, Tab", {2, 3}, RF_TABBED_OUT},
                          {"Down, Shift+Tab", {1, 3}, RF_ITEM_FOCUS_CHANGED},
                          {"End, Left", {1, 1}, RF_KEY_PRESSED}}) {
        Form form(kPeople);
        form.press(c.keys);
        EXPECT_EQ(form.at(), c.at) << c.keys;
        EXPECT_EQ(form.events().back(), c.lastEvent) << c.keys;
    }
}

TEST(Typing, EveryObjectOfAColumnIsEditedInItsOwnPlace) {
    // This is a second object of column 1, to the right of b. Its tabsequence makes it a stop of
    // its own after b, although at() reports the same column for both.
    const std::string again = R"(column(band=detail id=1 name=again x="166" y="1" width="80" height="18" tabsequence=25
        ddlb.allowedit=no) )";
    for (const char* first : {"", "tabsequence=32766"}) {
        Form form(formOf({{"a", "char(9)", first, R"(values="One~t1/Two~t2/")"}, {"b"}},
                         again + R"(data("1", "x", "1", "y",))"));
        form.click(cell(1, 2));
        form.press("Tab, Down");
        // Down picks the next entry of the list, Two, and so changes the value to 2 instead of the
        // row.
        EXPECT_EQ(form.at(), At(1, 1)) << "the list takes the key";
        EXPECT_EQ(form.item(1, 1), "2");
        form.press("Tab");
        // With 32766 Tab does not stop at the first object, so b is the first stop of the next
        // row.
        EXPECT_EQ(form.at(), At(2, *first ? 2 : 1));
        form.click(cell(2, 3));
        EXPECT_TRUE(form.isListOpen());
    }
}

TEST(Typing, OfSeveralObjectsTheOneThatTheRowShowsIsEdited) {
    Form form(formOf({{"a", "char(9)", R"x(visible="0~tif(b = 'list', 0, 1)")x"}, {"b"}},
                     R"x(column(band=detail id=1 name=again x="166" y="1" width="80" height="18" tabsequence=25
                         visible="0~tif(b = 'list', 1, 0)") data("1", "plain", "2", "list", "3", "plain",))x"));
    for (const int x : {2, 166, 2}) {
        // The object at 2 is shown in rows 1 and 3 and the one at 166 in row 2. The column is the
        // same, so the place of the field is what tells which object is edited.
        EXPECT_EQ(QApplication::focusWidget()->x(), x);
        form.type(u"9");
        form.press("Down");
    }
    EXPECT_EQ(form.rows(), "9 9 9");
}

TEST(Typing, NothingGoesIntoAnItemThatIsHidden) {
    Form form(formOf({{"a"}, {"b"}}, R"(data("1", "x",))"));
    form.type(u"2");
    EXPECT_EQ(form.modify(u"a.visible='0'"), "");
    // The 2 was typed while the item could be seen and is kept. The 3 has no visible place and is
    // dropped, and the cursor waits for the Tab instead of moving by itself.
    form.type(u"3");
    form.press("Tab");
    EXPECT_EQ(form.rows(), "2");
    EXPECT_EQ(form.at(), At(1, 2));
}

TEST(Typing, OfRowsSideBySideNoneIsPassedOverWhereAGroupEnds) {
    // Two rows fit side by side, but the group ends after row 3, so the lines are 1 2, then 3,
    // then 4 5, then 6. Going down by adding 2 to the row would lead from 3 to 5 and miss row 4.
    Form form(formOf({{"a", "char(9)", "row_in_detail=1"}, {"g", "char(9)", "tabsequence=0"}},
                     R"(column(band=detail id=1 name=second row_in_detail=2 x="200" y="1" width="80" height="18"
                        tabsequence=30) group(level=1 header.height=0 trailer.height=0 by=("g"))
                        data("1", "x", "2", "x", "3", "x", "4", "y", "5", "y", "6", "y",))",
                     "rows_per_detail=2"));
    std::string rows;
    for (const char* key : {"Return", "Down", "Return", "Down", "Up", "Up", "Up"}) {
        form.press(key);
        rows += std::to_string(form.at().first);
    }
    // From row 1 the keys lead to 3, 4 and 6. The second Down finds no further line and stays at
    // 6, and the three Ups return by 4 and 3 to 1.
    EXPECT_EQ(rows, "3466431");
}

TEST(Typing, TabPassesOverWhatIsProtectedByTheTextJustTyped) {
    Form form(formOf(
        {{"a"}, {"b", "char(9)", R"x(protect="0~tif(a = 'x', 1, 0)")x"}, {"c", "char(9)", R"(visible="0")"}, {"d"}},
        R"(data("", "", "", "",))"));
    // The x has to be in its row before the next stop is looked for, because it is what protects
    // b. c is hidden, so d is the next item that takes keys.
    form.type(u"x\t");
    EXPECT_EQ(form.at(), At(1, 4));
}

TEST(Typing, TheHostsVetoesHold) {
    for (const auto& [event, keys] :
         {std::pair{RF_KEY_PRESSED, "Down"}, {RF_ENTER_PRESSED, "Return"}, {RF_ROW_FOCUS_CHANGING, "Down"}}) {
        Form form(kPeople);
        // An answer of 1 forbids what the event announces. The key, the Return and the change of
        // row can each be stopped in this way, and the cursor must not have moved by then.
        form.answers[event] = 1;
        form.press(keys);
        EXPECT_EQ(form.at(), At(1, 1)) << event;
    }
}

TEST(Typing, ARefusedTextStaysUntilEscape) {
    Form form(kPeople);
    form.type(u"\told\t");
    EXPECT_THAT(form.messages, ElementsAre("Item 'old' does not pass the validation test."));
    EXPECT_EQ(form.at(), At(1, 2));
    // In a plain window the refused text is not selected, and the cursor stays behind it so that
    // it can be corrected.
    form.type(u"er");
    EXPECT_EQ(form.edited(), "older");
    // This silences the message but not the rule: the click is still refused, the count of
    // messages stays at 1, and Escape is what brings back the stored 30.
    form.modify(u"rowframe.nouserprompt=yes");
    form.click(cell(2, 1));
    EXPECT_EQ(form.messages.size(), 1u);
    EXPECT_EQ(form.at(), At(1, 2));
    form.press("Escape");
    EXPECT_EQ(form.edited(), "30");
}

TEST(Typing, GroupsFollowTheirNewTotalsAndTheUserGoesWithThem) {
    // The groups are sorted by their totals, which are 1, 2 and 3. With 9 for x the order becomes
    // y, z, x.
    Form form(formOf({{"a"}, {"n", "long"}},
                     "group(level=1 header.height=0 trailer.height=0 by=(\"a\") sort=\"sum(n for group 1) a\") "
                     "compute(band=summary name=all expression=\"sum(n for group 1)\" x=\"0\" y=\"0\" width=\"9\" "
                     "height=\"9\") data(\"x\", 1, \"y\", 2, \"z\", 3)"));
    ASSERT_EQ(form.rows(), "x y z");
    form.press("Tab");
    form.type(u"9");
    // The host asks for row 2 while y is still there. Leaving the item stores the 9 and sorts,
    // which moves y to row 1, so the cursor has to follow the row and not the number.
    EXPECT_EQ(rfSetCurrentRowCol(form.window, 2, 2), 0); // as it was when the host looked
    EXPECT_EQ(form.rows(), "y z x");
    EXPECT_EQ(form.at(), At(1, 2));
    // A value set by the host does not sort the groups again, although 99 would put y last.
    // Otherwise its next call with a row number could hit another row.
    rfSetItemLong(form.window, 1, 2, std::to_array<int32_t>({99}).data());
    EXPECT_EQ(form.rows(), "y z x") << "a program counts on its row numbers";
}

TEST(Typing, ARequiredItemCannotBeLeftEmpty) {
    for (const char* style : {"edit", "ddlb", "editmask", "inkedit", "richedit"}) {
        Form form(formOf({{"a", "char(99)", std::string(style) + ".required=yes"}, {"b"}}, "data(null, null,)"));
        // Nothing was typed and the item was null from the start. Passing through is refused all
        // the same, whichever style the item has.
        form.press("Tab");
        EXPECT_THAT(form.messages, ElementsAre("Value required for this item.")) << style;
        EXPECT_EQ(form.at(), At(1, 1));
    }
}

TEST(Typing, TheEditStyleShapesTheText) {
    struct Case {
        const char* style;
        const char16_t* typed;
        const char* stored;
    };
    // ß has no capital of one letter and stays as it is. Without autoselect the cursor stands
    // before the old text, so x gives xold. The limit holds back typed letters after the third.
    for (const Case& c : {Case{"edit.limit=3 edit.autoselect=yes", u"abcde", "abc"},
                          {"edit.case=upper edit.autoselect=yes", u"aßé", "AßÉ"},
                          {"edit.autoselect=no", u"x", "xold"},
                          {"edit.displayonly=yes", u"x", "old"},
                          {"edit.password=yes edit.autoselect=yes", u"secret", "secret"},
                          {"edit.autoselect=yes righttoleft=1", u"שלום", "שלום"},
                          {"inkedit.autoselect=yes", u"ink", "ink"}}) {
        Form form(formOf({{"a", "char(20)", c.style}, {"b"}}, R"(data("old", "",))"));
        form.type(c.typed);
        form.press("Tab");
        EXPECT_EQ(form.item(1, 1), c.stored) << c.style;
    }
}

// The language counts from the start of a program.
TEST(Typing, CapitalsAreThoseOfTheUsersLanguage) {
    // In this style the child process starts the program anew and so takes its language from the
    // environment, which is set on the next line. A mere copy of the running process would keep
    // the language it has.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    setenv("LC_ALL", "tr_TR.UTF-8", 1);
    const auto type = [] {
        Form form(formOf({{"a", "char(20)", "edit.case=upper"}, {"b"}}, R"(data("", "",))"));
        form.type(u"istanbul ılık");
        form.press("Tab");
        std::cerr << form.item(1, 1);
        // Each text finds two of the four rows whatever its case. In Turkish i belongs to İ and ı
        // to I, yet TITLE still finds Title, and kirmizi finds the words with ı.
        for (const char16_t* text : {u"TITLE", u"title", u"Kırmızı", u"KIRMIZI", u"kirmizi"}) {
            Form list(formOf({{"a"}}, R"(data("Title", "TITLE", "kırmızı", "Kırmızı",))"));
            rfQuickFilter(*list.instance->report, std::array{std::u16string(u"a")}, text);
            std::cerr << ' ' << list.instance->report->RowCount();
        }
        // The child has to end here with 0. Its output on the error stream is what the expectation
        // below compares.
        exit(0);
    };
    EXPECT_EXIT(type(), testing::ExitedWithCode(0), "İSTANBUL ILIK 2 2 2 2 2");
    setenv("LC_ALL", "C.UTF-8", 1);
}

TEST(Typing, UndoClipboardAndInputMethodsWork) {
    Form form(kPeople);
    // The name is selected on arrival, so Ctrl+X empties it. The pasted Ann and the text of the
    // input method both come behind Ayr.
    form.press("Ctrl+X, Tab, Tab, End, Ctrl+V");
    QInputMethodEvent composed;
    composed.setCommitString(QStringLiteral("é日"));
    QApplication::sendEvent(QApplication::focusWidget(), &composed);
    form.press("Down");
    EXPECT_EQ(form.item(1, 1), "");
    EXPECT_EQ(form.item(1, 3), "AyrAnné日");
    // Backspace has removed something that is not stored yet, so this undo works inside the editor
    // and leaves the changes in the other row alone.
    form.press("Backspace, Ctrl+Z");
    EXPECT_EQ(form.edited(), "Bath");
}

TEST(Typing, WhatAnInputMethodStillHoldsFollowsNobodyToAnotherItem) {
    for (const int rowHeight : {20, 60}) {
        Form form(formOf({{"a"}, {"b"}}, R"(data("one", "two",))", "", rowHeight));
        // This text is shown in the field but not committed, so it does not belong to the value
        // yet.
        QInputMethodEvent composing(QStringLiteral("に"), {});
        form.press("End");
        QApplication::sendEvent(QApplication::focusWidget(), &composing);
        form.click(cell(1, 2));
        const QImage shown = form.widget(Form::kWindow)->grab().toImage();
        QInputMethodEvent givenUp;
        // The input method ends its composition only after the focus has moved. The field of b
        // gets an empty event and must look just as before, without a remnant of what was composed
        // in a.
        QApplication::sendEvent(QApplication::focusWidget(), &givenUp);
        EXPECT_TRUE(form.widget(Form::kWindow)->grab().toImage() == shown) << rowHeight;
        form.press("Shift+Tab");
        EXPECT_EQ(form.item(1, 2), "two");
    }
}

TEST(Typing, AnInputMethodThatSaysItsLastWordTwiceIsHeardOnce) {
    Form form(formOf({{"a"}, {"b"}}, R"(data("", "",))"));
    const auto send = [](const QString& held, const QString& done) {
        QInputMethodEvent event(held, {});
        event.setCommitString(done);
        QApplication::sendEvent(QApplication::focusWidget(), &event);
    };
    const QString word = QStringLiteral("가");
    for (int times = 0; times < 2; ++times)
        send(word, {}), send({}, word);
    form.click(cell(1, 2));
    // The word was committed in a already, and the input method repeats it after the click. It
    // must not appear in b. The é that follows was never held before, so two of them are two real
    // keys and both count.
    send({}, word);
    send({}, QStringLiteral("é")), send({}, QStringLiteral("é"));
    form.press("Tab");
    EXPECT_EQ(form.describe(u"rowframe.data"), "가가\téé");
}

TEST(Typing, UndoStaysInItsItem) {
    // The four columns are edited by different fields: one line, several lines, a mask and a list.
    // Undo has to behave in the same way in all of them.
    struct Case {
        FormColumn column;
        int rowHeight;
        const char* shown;
    };
    for (const Case& c : {Case{{"a"}, 20, "12"},
                          {{"a"}, 60, "12"},
                          {{"a", "char(9)", R"(editmask.mask="#-#")"}, 20, "1-2"},
                          {{"a", "char(9)", "ddlb.allowedit=yes", R"(values="7~t7/")"}, 20, "12"}}) {
        Form form(formOf({c.column, {"b"}}, R"(data("12", "old",))", "", c.rowHeight));
        form.press("Ctrl+A, Delete");
        EXPECT_EQ(form.toEditor(RF_EM_CANUNDO), 1) << c.column.object;
        form.press("Ctrl+Z");
        EXPECT_EQ(form.edited(), c.shown);
        // The deletion in a was undone already, so there is nothing left to take back. Undo in b
        // must neither touch b nor reach back into a.
        form.press("Tab, Ctrl+Z, Ctrl+Z");
        EXPECT_EQ(form.edited(), "old");
        form.type(u"x");
        form.toEditor(RF_EM_UNDO);
        form.press("Shift+Tab");
        // After everything was undone by key or by message, leaving the items must not mark a row
        // as changed.
        EXPECT_EQ(form.send(RFM_MODIFIEDCOUNT), 0) << c.column.object;
    }
}

TEST(Typing, TheEditorAnswersForLinesAndTheClipboard) {
    Form form(formOf({{"note", "char(99)"}}, R"(data("one~ntwo~nthree~nfour~nfive~nsix",))", "", 40));
    form.toEditor(RF_EM_SETSEL, 4, 7);
    EXPECT_EQ(form.toEditor(RF_EM_LINEFROMCHAR, -1), 1);
    EXPECT_EQ(form.toEditor(RF_EM_LINELENGTH, 9), 5);
    // Copying and clearing two leaves an empty line, and pasting over one puts two in the first
    // line.
    form.toEditor(RF_WM_COPY);
    form.toEditor(RF_WM_CLEAR);
    form.toEditor(RF_EM_SETSEL, 0, 3);
    form.toEditor(RF_WM_PASTE);
    form.toEditor(RF_EM_SETSEL, 4, -1);
    EXPECT_EQ(form.toEditor(RF_EM_LINESCROLL, 0, -9), 1);
    form.toEditor(RF_EM_LINESCROLL, 0, 2);
    EXPECT_EQ(form.toEditor(RF_EM_GETFIRSTVISIBLELINE), 2);
    // The selection runs from position 4 to the end, so the cut leaves two with its line break.
    // The empty line that clearing left behind is the break at the start of the clipboard.
    form.toEditor(RF_WM_CUT);
    EXPECT_EQ(form.edited(), "two\n");
    EXPECT_EQ(cvClipboardText(), u"\nthree\nfour\nfive\nsix");
}

TEST(Typing, ASecretIsStarredInTheEditorToo) {
    Form form(formOf({{"a", "char(9)", "edit.password=yes"}}, R"(data("abc",))"));
    // A QLineEdit offers the text it paints as displayText, so the stars are read from there and
    // not from the value.
    EXPECT_EQ(QApplication::focusWidget()->property("displayText").toString().toStdString(), "***");
}

TEST(Typing, AHugePasteIsRefusedWholeAndCutNowhere) {
    Form form(kPeople);
    // This is 1048576 letters. A QLineEdit stops at 32767 unless told otherwise, and a text cut
    // there would be accepted without anybody noticing the loss.
    cvSetClipboardText(std::u16string(1 << 20, u'x'));
    form.toEditor(RF_WM_PASTE);
    EXPECT_EQ(form.toEditor(RF_WM_GETTEXTLENGTH), 1 << 20);
    EXPECT_EQ(form.send(RFM_ACCEPTTEXT), RF_FAILED);
    EXPECT_EQ(form.item(1, 1), "Ann");
}

TEST(Typing, WhatIsPastedBeyondTheLimitIsRefusedAndNotCut) {
    for (const int height : {20, 60}) {
        Form form(formOf({{"a", "char(20)", "edit.limit=5"}, {"b"}}, R"(data("old", "",))", {}, height));
        cvSetClipboardText(u"abcdefgh");
        // Letters typed one by one stop at the limit, but a paste comes whole. It is refused on
        // leaving, and the text stays so that the person decides what goes: three Backspaces leave
        // the five letters that fit.
        form.press("Ctrl+A, Ctrl+V, Tab");
        EXPECT_EQ(form.edited(), "abcdefgh");
        EXPECT_THAT(form.messages, ElementsAre("Item 'abcdefgh' does not pass the validation test."));
        form.press("Backspace, Backspace, Backspace, Tab");
        EXPECT_EQ(form.item(1, 1), "abcde");
    }
}

// In a window with the habits of forms.
TEST(Typing, WhatHasNoRoomIsRefusedAndNotCut) {
    for (const FormColumn& column : {FormColumn{"a", "char(5)"},
                                     {"a", "char(20)", "edit.limit=5"},
                                     {"a", "char(20)", "ddlb.limit=5 ddlb.allowedit=yes"}}) {
        Form form(formOf({column, {"b"}}, R"(data("old", "",))"), 0, RF_EX_FORM_HABITS);
        // With the habits of forms the limit does not hold back typed letters either. The sixth
        // one is shown and counted in the message, and the next text replaces the refused one.
        form.type(u"0171-5\t");
        EXPECT_THAT(form.messages,
                    ElementsAre("Item '0171-5' does not pass the validation test.\nIt has 6 letters, and "
                                "there is room for 5."));
        EXPECT_EQ(form.item(1, 1), "old");
        form.type(u"01715\t");
        EXPECT_EQ(form.item(1, 1), "01715");
    }
}

// To a unique index two of them are the same value, and two nulls are not.
TEST(Typing, AnEmptiedTextIsNullAndOneThatWasEmptyStaysAsItIs) {
    struct {
        const char* keys;
        const char16_t* copied;
        const char* nulls; // of all rows
    } const cases[] = {
        {"Delete, Tab", u"", "101"},
        {"Down, Down, Delete, Tab", u"", "001"},
        {"Shift+Down, Shift+Down, Delete", u"", "101"},
        {"Ctrl+V", u"\n\n\n", "101"},
        {"Down, Ctrl+V", u"\t\n", "001"},
    };
    for (const auto& [keys, copied, nulls] : cases)
        for (const char* look : {"", "editmask.mask=\"xxx\""}) {
            Form form(formOf({{"a", "char(20)", look}, {"b"}}, R"(data("x", "", "", "", null, "",))", "processing=1"),
                      0, RF_EX_FORM_HABITS);
            // The cases that paste nothing get an empty clipboard, so no text of an earlier case
            // can get in.
            cvSetClipboardText(copied);
            form.press(keys);
            std::string found;
            for (const char* row : {"1", "2", "3"})
                found +=
                    form.describe(ShrFromUtf8(std::string("evaluate('if(isnull(a), 1, 0)', ") + row + ")").c_str());
            EXPECT_EQ(found, nulls) << keys << look;
        }
}

TEST(Typing, WhatWasTakenBackIsDoneAgainUntilSomethingElseIsChanged) {
    const std::string buttons = button("new", 11, "header", 100) + button("drop", 10, "header", 160);
    struct {
        std::function<void(Form&)> act;
        const char* keys;
        const char* rows;
    } const cases[] = {
        {[](Form& form) { form.type(u"x\ny\n"); }, "Ctrl+Z, Ctrl+Z, Ctrl+Y", "x b c"},
        {[](Form& form) { form.type(u"x\ny\n"); }, "Ctrl+Z, Ctrl+Z, Ctrl+Shift+Z, Ctrl+Y, Ctrl+Y", "x y c"},
        {[](Form& form) { form.type(u"x\ny\n"); }, "Ctrl+Z, Ctrl+Z, Ctrl+Y, Ctrl+Z", "a b c"},
        {[](Form& form) { form.press("Alt+D"); }, "Ctrl+Z, Ctrl+Y", "b c"},
        {[](Form& form) { form.press("Alt+D"); }, "Ctrl+Z, Ctrl+Y, Ctrl+Z", "a b c"},
        {[](Form& form) { form.press("Alt+N"), form.type(u"x"), form.press("Up"); }, "Ctrl+Z, Ctrl+Z, Ctrl+Y, Ctrl+Y",
         "a b c x"},
        {[](Form& form) { form.press("Alt+N"), form.type(u"x"), form.press("Alt+D"); },
         "Ctrl+Z, Ctrl+Y, Ctrl+Z, Ctrl+Z", "a b c null"},
        {[](Form& form) { // in a row that the key has brought
             form.type(u"x\n"), form.press("Ctrl+End, Return"), form.type(u"y"), form.press("Up");
         },
         "Ctrl+Z, Ctrl+Z, Ctrl+Y, Ctrl+Y", "x b c y"},
        {[](Form& form) { form.type(u"xy"); }, "Ctrl+Z, Ctrl+Y, Down", "xy b c"}, // in the text
        {[](Form& form) { form.type(u"x\n"), form.press("Ctrl+Z"), form.type(u"z\n"); }, "Ctrl+Y", "z b c"},
        {[](Form& form) {
             form.press("Alt+N"), form.type(u"x"), form.press("Alt+D");
             // The new row was never saved and is gone by now. After this, Ctrl+Z finds nothing to
             // bring back.
             form.instance->report->ResetUpdate();
         },
         "Ctrl+Z", "a b c"},
    };
    for (int number = 0; const auto& [act, keys, rows] : cases) {
        // Alt+N and Alt+D press these two buttons. A text that is left for another row is one
        // step, and a row that is added or deleted is one too. A new change drops what could have
        // been done again, which is why Ctrl+Y after z does nothing.
        Form form(formOf({{"a"}}, R"(data("a", "b", "c",) )" + buttons), 0, RF_EX_FORM_HABITS);
        act(form);
        form.press(keys);
        EXPECT_EQ(form.rows(), rows) << number++ << " " << keys;
    }
}

// A host looks up what belongs to the article, in its row and below. It may do that again when the article comes back.
TEST(Typing, WhatTheHostSetsWithAChangeComesAndGoesWithIt) {
    // The host sets the price in the row itself and in row 3. Typing x therefore changes two rows,
    // and undo has to restore both and leave none marked as changed.
    const std::string before = "a\t1\r\nb\t2\r\nsum\t3", typed = "x\t1x\r\nb\t2\r\nsum\tx";
    struct {
        const char16_t* pasted; // or typed
        const char* keys;
        std::string rows;
        int changed;
    } const cases[] = {
        {nullptr, "", typed, 2},
        {nullptr, "Ctrl+Z", before, 0},
        {nullptr, "Ctrl+Z, Ctrl+Y", typed, 2},
        {nullptr, "Ctrl+Z, Ctrl+Y, Ctrl+Z", before, 0},
        {u"x\n", "Down", typed, 2},
        {u"x\ny\n", "Ctrl+Z", before, 0},
        {u"x\t7\ny\t8\n", "Ctrl+Z", before, 0},
        {u"x\t7\ny\t8\n", "Ctrl+Z, Ctrl+Y", "x\t7\r\ny\t8\r\nsum\ty", 3},
    };
    for (const bool looksUpAgain : {false, true})
        for (const auto& [pasted, keys, rows, changed] : cases) {
            Form form(formOf({{"article"}, {"price"}}, R"(data("a", "1", "b", "2", "sum", "3",))", "processing=1"), 0,
                      RF_EX_FORM_HABITS);
            form.during = [&](int event, const int64_t* arguments) {
                // The fourth argument is the column, and the fifth is 1 while a change is taken
                // back or done again. One kind of host ignores those events and the other looks
                // the price up again, and both must end with the same rows.
                if (event != RF_ITEM_CHANGING || arguments[3] != 1 || (arguments[4] == 1 && !looksUpAgain))
                    return;
                const std::u16string article = std::bit_cast<const char16_t*>(arguments[2]);
                // The price is set twice within one change. Undo has to go back to the value
                // before the first call and not stop at the question mark.
                rfSetItemString(form.window, int32_t(arguments[0]), 2, u"?");
                rfSetItemString(form.window, int32_t(arguments[0]), 2, (u"1" + article).c_str());
                rfSetItemString(form.window, 3, 2, article.c_str());
            };
            if (pasted) {
                cvSetClipboardText(pasted);
                // The paste is one step for all of its cells. Where it brings prices of its own,
                // the 7 and the 8 win over what the host has set for those rows.
                form.press("Ctrl+V");
            } else {
                form.type(u"x\n");
            }
            form.press(keys);
            EXPECT_EQ(form.describe(u"rowframe.data"), rows) << keys << looksUpAgain;
            EXPECT_EQ(form.send(RFM_MODIFIEDCOUNT), changed) << keys << looksUpAgain;
        }
}

// Others wait until the value is in its row.
TEST(Typing, WhatTheHostSetsWhenPeopleGoOnComesAndGoesWithTheirChange) {
    for (const auto& [keys, row] : {std::pair{"", "7|21"}, {"Ctrl+Z", "1|3"}, {"Ctrl+Z, Ctrl+Y", "7|21"}}) {
        Form form(formOf({{"pieces", "long"}, {"amount", "long"}, {"note"}}, R"(data(1, 3, "a", 2, 6, "b",))"), 0,
                  RF_EX_FORM_HABITS);
        bool isDue = false;
        form.during = [&](int event, const int64_t* arguments) {
            // Changes that are being taken back are left out, so the host works out the amount
            // just for what people have typed.
            isDue |= event == RF_ITEM_CHANGING && arguments[4] == 0;
            // The flag is cleared in the same step, so one change leads to one calculation however
            // often the focus moves afterwards.
            if (event != RF_ITEM_FOCUS_CHANGED || !std::exchange(isDue, false))
                return;
            double pieces = 0;
            rfGetItemDouble(form.window, 1, 1, &pieces, RF_PRIMARY, 0);
            const double amount = 3 * pieces;
            // The amount, 21 for 7 pieces, is set after the value was stored, yet it must belong
            // to the same step. Otherwise the first Ctrl+Z would take back the amount alone.
            rfSetItemDouble(form.window, 1, 2, &amount);
        };
        form.type(u"7\t");
        form.press(keys);
        EXPECT_EQ(form.item(1, 1) + "|" + form.item(1, 2), row) << keys;
    }
}

TEST(Typing, ANewRowIsUntouchedAgainWhateverTheHostHasSetThere) {
    Form form(formOf({{"article"}, {"price"}, {"unit"}}, button("new", 11, "header", 100)), 0, RF_EX_FORM_HABITS);
    form.during = [&](int event, const int64_t*) {
        // This host does not ask whether a change is being taken back, so it may set its values
        // during the undo as well.
        if (event == RF_ITEM_CHANGING)
            rfSetItemString(form.window, 1, 2, u"9"), rfSetItemString(form.window, 1, 3, u"kg");
    };
    form.press("Alt+N");
    form.type(u"x\t");
    EXPECT_EQ(rfGetItemStatus(form.window, 1, 0, RF_PRIMARY), RF_NEW_MODIFIED);
    form.press("Ctrl+Z");
    // A column of 0 asks for the status of the whole row. RF_NEW means that nothing was entered,
    // so the price and the unit from the host must not keep the row modified.
    EXPECT_EQ(rfGetItemStatus(form.window, 1, 0, RF_PRIMARY), RF_NEW);
}

TEST(Typing, WhatTheHostRefusesToTakeBackStaysAndIsToldOnce) {
    Form form(formOf({{"article"}, {"price"}}, R"(data("a", "1", "b", "2",))", "processing=1"), 0, RF_EX_FORM_HABITS);
    form.during = [&](int event, const int64_t* arguments) {
        // Going back to b would be allowed. If the refused undo went on to the earlier change in
        // row 2, a b would therefore show up in the data.
        if (event == RF_ITEM_CHANGING && arguments[4] == 1 && textArgument(arguments[2]) != "b")
            rfRefuseItem(form.window, u"It is ordered.");
        else if (event == RF_ITEM_CHANGING && arguments[3] == 1)
            rfSetItemString(form.window, int32_t(arguments[0]), 2, u"9");
    };
    form.press("Down");
    form.type(u"y\n");
    form.press("Up");
    cvSetClipboardText(u"v\nw\n");
    // The paste is the last step, so the undo wants a in row 1 and y in row 2. The host refuses
    // both, the pasted rows stay, and the reason is given once and not for each row.
    form.press("Ctrl+Home, Ctrl+V, Ctrl+Z");
    EXPECT_EQ(form.describe(u"rowframe.data"), "v\t9\r\nw\t9");
    EXPECT_EQ(form.messages, std::vector<std::string>{"It is ordered."});
}

// Somebody who comes back from a spreadsheet clicks the cell that they have left.
TEST(Typing, AClickThatBringsTheWindowBackDoesNotGoIntoTheText) {
    Form form(formOf({{"a"}}, R"(data("old", "b",))", "processing=1"), 0, RF_EX_FORM_HABITS);
    form.click(cell(1, 1));
    {
        // Showing the other window takes the keys away, and the end of this block closes it again.
        const HostedReport other(kPeople, RF_VERTICAL_BAR);
        other.send(RF_WM_SHOWWINDOW, 1);
        form.wait();
        EXPECT_FALSE(form.instance->view.hasFocus);
    }
    cvSetClipboardText(u"x\ny\n");
    // A second click on the same item would otherwise go into its text, and both lines of the
    // clipboard would land in one cell. Here the click just brings the focus back, so x and y fill
    // two rows.
    form.click(cell(1, 1));
    form.press("Ctrl+V");
    EXPECT_EQ(form.rows(), "x y");
}

// People who correct a value that is accepted already mean all of it, as when they came.
TEST(Typing, AClickOnAValueThatWasAcceptedComesToAllOfIt) {
    const std::pair<const char*, std::function<void(Form&)>> ways[] = {
        {"saved", [](Form& form) { form.send(RFM_ACCEPTTEXT); }},
        {"left for a button", [](Form& form) { form.press("Tab, Tab"); }},
        {"the window was left",
         [](Form& form) {
             form.send(RFM_ACCEPTTEXT);
             QApplication::focusWidget()->clearFocus();
         }},
    };
    for (const auto& [name, accept] : ways) {
        SCOPED_TRACE(name);
        // The button gives Tab a place to go, as the form has a single item.
        Form form(formOf({{"n", "long"}}, "data(1,)" + button("go", 0, "header", 100)), 0, RF_EX_FORM_HABITS);
        form.click(cell(1, 1));
        form.type(u"5");
        accept(form);
        // The 5 is stored, so this click selects all of it and the 6 replaces it. If it merely set
        // the cursor, the 5 would still be part of the result.
        form.click(cell(1, 1));
        form.type(u"6");
        form.click(cell(1, 1)); // while it is typed, a click corrects
        form.press("End");
        form.type(u"7");
        form.send(RFM_ACCEPTTEXT);
        EXPECT_EQ(form.item(1, 1), "67");
    }
}

TEST(Typing, PastingNothingChangesNothing) {
    for (const int rowHeight : {20, 60}) {
        Form form(formOf({{"a"}}, R"(data("kept",))", "", rowHeight));
        cvSetClipboardText({});
        // All of the text is selected, so a paste of nothing could delete it. The key and the
        // message take different ways into the editor, and both are tried.
        form.press("Ctrl+A, Ctrl+V");
        form.toEditor(RF_WM_PASTE);
        EXPECT_EQ(form.edited(), "kept") << rowHeight;
    }
}

TEST(Typing, ALineTakesNoLineBreaksFromTheClipboard) {
    Form form(formOf({{"a"}, {"b"}}, R"(data("old", "kept~r~nas it is",))"));
    // Between the names the break becomes a blank, and the one at the end disappears. The second
    // item has a break in its stored value, which has to survive the editing even though its field
    // has one line.
    cvSetClipboardText(u"Ann\r\nAyr\r\n");
    form.press("Ctrl+A, Ctrl+V, Tab, End");
    form.type(u"!");
    form.press("Tab");
    EXPECT_EQ(form.item(1, 1), "Ann Ayr");
    EXPECT_EQ(form.item(1, 2), "kept\r\nas it is!");
}

TEST(Typing, ACellOfASpreadsheetBringsNoLineBreakAlong) {
    Form form(formOf({{"a"}, {"b"}}, R"(data("old", "Ayr",))", {}, 60));
    cvSetClipboardText(u"Ann\r\n");
    // In a the paste replaces everything, and the break at its end is dropped as a mere part of
    // the copied cell. In b it comes before Ayr and is kept, since there it parts two lines.
    form.press("Ctrl+A, Ctrl+V, Tab, Home, Ctrl+V, Tab");
    EXPECT_EQ(form.item(1, 1), "Ann");
    EXPECT_EQ(form.item(1, 2), "Ann\nAyr") << "a line before another one";
}

TEST(Typing, ATallItemTakesSeveralLines) {
    Form form(formOf({{"note", "char(99)"}}, R"(data("a~r~nb", "c",))", "", 60));
    // Right goes to the end of the selected text, so Return begins a third line instead of
    // replacing the note.
    form.press("Right, Return");
    form.type(u"xy");
    EXPECT_EQ(form.toEditor(RF_EM_GETLINECOUNT), 3);
    // The stored breaks are two characters each and the editor counts them so: a is 0, b is 3 and
    // xy begins at 6. The cursor behind it is at 8.
    EXPECT_EQ(form.toEditor(RF_EM_LINEINDEX, -1), 6);
    EXPECT_EQ(form.toEditor(RF_EM_GETSEL), RF_PAIR(8, 8));
    // The first element tells the message how many characters the buffer can take.
    char16_t line[8] = {8};
    EXPECT_EQ(form.toEditor(RF_EM_GETLINE, 2, address(line)), 2);
    // Up and Down move between the lines of the note. The next Down starts in the last line and
    // therefore leaves the row.
    form.press("Up, Down");
    EXPECT_EQ(form.currentRow(), 1);
    form.press("Down");
    EXPECT_EQ(form.currentRow(), 2);
    EXPECT_EQ(form.item(1, 1), "a\r\nb\r\nxy");
}

TEST(Typing, AnItemThatGrowsShowsAllItsLinesWhileTheyAreTyped) {
    Form form(formOf({{"note", "char(99)", "height.autosize=yes"}}, R"(data("a", "b", "c", "d",))"));
    const auto height = [] { return QApplication::focusWidget()->height(); };
    const int before = height();
    form.type(u"three words that need more than one line");
    // The field has to grow along with the text. If it stayed low and scrolled, the first visible
    // line would no longer be 0.
    EXPECT_EQ(form.toEditor(RF_EM_GETFIRSTVISIBLELINE), 0);
    EXPECT_GT(height(), 2 * before);
    form.press("Ctrl+A, Delete");
    EXPECT_EQ(height(), before);
}

TEST(Typing, HostsDriveTheEditorByMessages) {
    Form form(kPeople);
    // The host chooses the selection after the editor has come to the item, and that choice must
    // not be overridden by the selection on arrival.
    form.during = [&](int event, const int64_t*) {
        if (event == RF_ITEM_FOCUS_CHANGED)
            form.toEditor(RF_EM_SETSEL, 1, 2);
    };
    rfSetCurrentRowCol(form.window, 2, 3);
    EXPECT_EQ(form.toEditor(RF_EM_CANUNDO), 0);
    // In Bath the a is selected, so the o makes it Both. The next o is inserted behind it and
    // gives Booth.
    form.type(u"o");
    form.toEditor(RF_EM_REPLACESEL, 0, address(u"o"));
    EXPECT_EQ(form.edited(), "Booth");
    EXPECT_EQ(form.toEditor(RF_EM_GETMODIFY), 1);
    rfSetCurrentText(form.window, u"Cork");
    EXPECT_EQ(form.edited(), "Cork");
    // This is the item being edited, so the editor has to show the new value, or it would later
    // write the old text over it.
    rfSetItemString(form.window, 2, 3, u"Derby");
    EXPECT_EQ(form.edited(), "Derby");
    form.modify(u"rowframe.readonly=yes");
    EXPECT_EQ(form.send(RFM_GETEDITORWINDOW), 0);
}

TEST(Typing, BringsTheItemBackIntoView) {
    std::string rows;
    for (int row = 0; row < 60; ++row)
        rows += "\"r\",";
    Form form(formOf({{"a"}}, "data(" + rows + ")"));
    // The wheel moves the view away while row 1 stays current, so its field is out of sight.
    form.turnWheel(-5);
    EXPECT_FALSE(form.control().editor().field().isShown());
    // The first letter has to scroll back and must not get lost on the way, or just y would
    // arrive.
    form.type(u"xy");
    EXPECT_EQ(form.describe(u"rowframe.firstrowonpage"), "1");
    EXPECT_EQ(form.edited(), "xy");
}

// In a window with the habits of forms.
TEST(Typing, PageDownShowsEveryLineOfAPreview) {
    std::string rows;
    for (int row = 0; row < 150; ++row)
        rows += "\"r\",";
    Form form(formOf({{"a"}}, "data(" + rows + ")", "print.printername=\"none\""), 0, RF_EX_FORM_HABITS);
    form.modify(u"rowframe.print.preview=yes");
    const RFPreview& preview = *rfPreviewOf(*form.instance);
    const int height = preview.windowSize().height;
    int seen = height;
    // seen is how far down the sheet the person has looked. It is updated after each page, from
    // where the view stands then.
    for (int page = 0; page < 40; ++page, seen = preview.position().y + height) {
        const int sheet = preview.sheet();
        form.press("PgDown");
        // On the same sheet a page repeats at least 20, the height of a row, so a line that was
        // cut at the lower edge is seen whole on the next page.
        EXPECT_LE(preview.position().y, preview.sheet() == sheet ? seen - 20 : seen) << "a line may lie at the edge";
    }
    EXPECT_EQ(preview.position().y, preview.lastPosition().y);
    EXPECT_GT(preview.sheet(), 1);
}

TEST(Typing, LeavesTheKeysThatZoomToTheWindow) {
    Form form(kPeople);
    // Ctrl+= works like Ctrl++, so the steps of 10 lead to 110, 120, 110 and 120.
    form.press("Ctrl++, Ctrl+=, Ctrl+-, Ctrl++");
    EXPECT_EQ(form.describe(u"rowframe.zoom"), "120");
    form.modify(u"rowframe.print.preview=yes");
    form.press("Ctrl+-");
    // The preview has a zoom of its own, which goes down to 90 while that of the report stays at
    // 120.
    EXPECT_EQ(form.describe(u"rowframe.zoom rowframe.print.preview.zoom"), "120\n90");
}

TEST(Typing, ATextReachesItsRowWhenTheHostTakesAnotherOneAway) {
    for (const auto& [deleted, rows] : {std::pair{1, "Cy Di"}, {2, "Ann Di"}, {3, "Ann Cy"}}) {
        Form form(formOf({{"name"}}, R"(data("Ann", "Bob", "Di",))"));
        form.during = [&](int event, const int64_t*) {
            // The row goes away while the text for row 2 is on its way. If row 1 is taken, the
            // text has to follow Bob to his new number, and if row 2 itself is taken, the text
            // goes with it and does not reach Di.
            if (event == RF_ITEM_CHANGING)
                rfDeleteRow(form.window, deleted);
        };
        form.press("Down");
        form.type(u"Cy");
        form.send(RFM_ACCEPTTEXT);
        EXPECT_EQ(form.rows(), rows);
    }
}

// Whichever event it is: nothing crashes, and what was typed for one row never reaches another.
TEST(Typing, SurvivesAHostThatTakesThingsAway) {
    const std::function<void(Form&)> mischiefs[] = {
        [](Form& form) { rfDestroyWindow(form.window); },
        [](Form& form) { rfDeleteRow(form.window, 1); },
        [](Form& form) { form.modify(u"destroy age"); },
        [](Form& form) { form.modify(u"destroy column age"); },
    };
    for (const auto& mischief : mischiefs) {
        // The event numbered when is the one in which the host strikes, so the loop tries the
        // first 15 moments of the same series of steps.
        for (size_t when = 1; when < 16; ++when) {
            Form form(kPeople);
            form.modify(u"rowframe.nouserprompt=yes");
            bool isDone = false;
            form.during = [&](int, const int64_t*) {
                // The mischief may raise events itself, so the flag is set before it begins.
                if (form.heard.size() == when && !std::exchange(isDone, true))
                    mischief(form);
            };
            const std::function<void()> steps[] = {[&] { form.click(cell(1, 2)); }, [&] { form.type(u"7"); },
                                                   [&] { form.type(u"x"); }, [&] { form.click(cell(2, 3)); }};
            // After the mischief no further step is taken, since the places of the clicks may no
            // longer mean the same items.
            for (const auto& step : steps)
                if (!isDone)
                    step();
            form.send(RFM_ACCEPTTEXT);
            // There is no program any more if the window was destroyed, and then there are no rows
            // to compare. Otherwise Bob must keep his 40, or lack it altogether where the column
            // is gone.
            if (rfGetProgram(form.window)) {
                EXPECT_THAT(form.describe(u"rowframe.data"), testing::ContainsRegex("Bob\t(40\t)?Bath")) << when;
            }
        }
    }
}

TEST(Typing, ChangesWhatTheSelectCalculatesOfIt) {
    std::u16string definition = formOf({{"pieces", "long"},
                                        {"price", "decimal(2)"},
                                        {"amount", "number", "", "update=no"},
                                        {"half", "long", "", "update=no"},
                                        {"typed", "long"}},
                                       "data(2, 1.50, 5, 1, 8,)");
    // The statement tells how amount and half come from the other columns. The first three numbers
    // fit it: 2 * (1.50 + 1) is 5.
    definition.insert(
        definition.find(u") column("),
        u" retrieve=\"select pieces, price, pieces * (price + 1) as amount, pieces / 2, pieces * 4 from sale\"");
    Form form(definition, 0, RF_EX_FORM_HABITS);
    form.type(u"4\t");
    // With 4 pieces the amount becomes 10. half keeps its 1, because a division is not worked out
    // here. typed keeps its 8, since its column is not marked update=no.
    EXPECT_EQ(form.describe(u"rowframe.data"), "4\t1.5\t10\t1\t8") << "databases divide in different ways";
    // The price becomes null, and an amount that is calculated from null is null too.
    form.press("Delete, Tab");
    EXPECT_EQ(form.describe(u"rowframe.data"), "4\t\t\t1\t8");
}

TEST(Typing, SurvivesTheEndOfTheReportDuringItsMessageBox) {
    Form form(kPeople);
    // The x is no number, so leaving the age opens the box, and the window is destroyed inside it.
    // The code that opened the box then goes on without its report and must not touch it.
    form.inNextMessageBox([&] { rfDestroyWindow(form.window); });
    form.type(u"\tx\t");
    EXPECT_EQ(rfGetProgram(form.window), nullptr);
}

} // namespace
