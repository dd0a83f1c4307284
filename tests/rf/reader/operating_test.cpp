/*
 * Drives small reports with keys, typed text and the calls of an assistive tool, and compares what
 * a reader hears with what the data holds. The Hearing tests act and then take news(), which gives
 * what was told since it was last taken, so the order of these calls matters. The Operating tests
 * go the other way: set() and act() work on the numbered elements of a form, and rowframe.data,
 * with tabs between columns and line breaks between rows, shows what was stored. The ink tests
 * commit text through an input method event and read the item after Tab.
 */
#include "platform/desktop/application.h"
#include "runtime/settings.h"
#include "tests/rf/reader/reader.h"

#include <QApplication>
#include <QInputMethodEvent>
#include <QTest>
#include <QTimer>
#include <QWidget>

namespace {

// The space at the end lets a test append further properties.
const char* const kBox = R"(checkbox.text="Box" checkbox.on="Y" checkbox.off="N" )";

TEST(Hearing, TheCellItselfTellsOfFocusTextAndCaret) {
    ReadForm form(formOf({{"a"},
                          {"b", "char(9)", "edit.autoselect=no"},
                          {"c", "char(1)", kBox},
                          {"d", "char(1)", "radiobuttons.columns=2", R"(values="L/R/")"}},
                         R"(data("Ann", "Ayr", "N", "L",))"));
    form.press("Tab");
    EXPECT_THAT(form.news(), ElementsAre("focus b=Ayr"));
    // With autoselect=no the text is not selected on entry, so s is appended to Ayr and the caret
    // goes from 3 to 4 and back.
    form.press("End");
    form.type(u"s");
    form.press("Backspace");
    EXPECT_THAT(form.news(), ElementsAre("caret 3", "+s", "caret 4", "-s", "caret 3"));
    // Right in the radio group moves the focus and the choice together: R is told as focused, then
    // as checked, and L as unchecked last.
    form.press("Tab, Space, Space, Tab, Right");
    EXPECT_THAT(form.news(), ElementsAre("focus Box=", "checked Box", "unchecked Box",
                                         "focus L=", "focus R=", "checked R", "unchecked L"));
}

TEST(Hearing, ALabelHasTheFocusForAMomentWhenTheUserWantsThat) {
    for (const auto& [levels, list] : {std::pair(u"ACCESSIBILITY=2\nRFACCESSIBILITY=10",
                                                 std::vector<std::string>{"focus Next kind=", "focus kind=C"}),
                                       {u"ACCESSIBILITY=3\nRFACCESSIBILITY=1", {"focus kind=C"}}}) {
        const ShrSettingsOverride settings(std::u16string(u"[Application]\n") + levels);
        ReadForm form(formOf({{"a"}, {"b"}, {"kind", "char(1)", "ddlb.limit=0", R"(values="C	c/")"}},
                             R"(data("x", "y", "c",))"));
        form.press("Tab");
        const std::vector<std::string> atOnce = form.news();
        form.press("Tab"); // before the pause is over: the item that was left never gets the focus
        std::vector<std::string> heard = form.news();
        EXPECT_EQ(nameOf(form.lastFocus()), list.size() > 1 ? "Next kind" : "kind"); // as a reader asks
        // Outlasts the pause after which the focus goes from the label Next kind to the cell
        // itself. C is the text shown for the stored c. The second setting has no label to wait
        // for.
        QTest::qWait(list.size() > 1 ? 1000 : 0);
        for (const std::string& late : form.news())
            heard.push_back(late);
        EXPECT_EQ(atOnce.front(), list.size() > 1 ? "focus Next=" : "focus b=y");
        EXPECT_EQ(heard, list);
    }
}

// It asks its next question when the last one is answered. With one answer for each look at what users do, the box of a
// long retrieve would be heard when it has closed.
TEST(Hearing, ASlowRetrieveAnswersSeveralQuestionsAtOnce) {
    const ReadForm form(formOf({{"a"}}, "data(null,)"));
    int answered = 0;
    // A std::function, because the lambda names itself. Each answer starts the timer for the next
    // until there are five, and a single call of cvProcessMessages() has to get through them.
    const std::function<void()> ask = [&] {
        if (++answered < 5)
            QTimer::singleShot(1, ask);
    };
    QTimer::singleShot(0, ask);
    cvProcessMessages(std::chrono::milliseconds(500));
    EXPECT_EQ(answered, 5);
}

TEST(Hearing, WithoutTabStopsTheCurrentRowIsTold) {
    ReadForm form(formOf({{"a", "char(9)", "tabsequence=0"}}, R"(data("x", "y",))"), RF_SELECTS_CURRENT_ROW);
    // With tabsequence=0 the column is no tab stop, yet the current row changes and its cell is
    // told as if it had the focus.
    form.press("Down");
    EXPECT_THAT(form.news(), ElementsAre("focus a=y"));
}

TEST(Hearing, APasswordIsNeverTold) {
    ReadForm form(formOf({{"a", "char(9)", "edit.password=yes"}}, R"(data("secret", "hidden",))"));
    form.type(u"typed");
    EXPECT_EQ(form.all(), "a= a=");
    EXPECT_TRUE(form[0]->state().passwordEdit);
    // The editor that has the keyboard could give away the typed text by itself, so its own
    // interface has to be invalid too.
    EXPECT_FALSE(QAccessible::queryAccessibleInterface(QApplication::focusWidget())->isValid());
    EXPECT_THAT(form.news(), IsEmpty());
}

TEST(Hearing, ARefusedPasswordIsNotQuoted) {
    Form form(formOf({{"a", "long", "edit.password=yes"}, {"b"}}, R"(data(1, "",))"));
    // The tab makes the form check the text, which is no number for a long column; the message has
    // *** where it would quote it.
    form.type(u"secret\t");
    EXPECT_THAT(form.messages, ElementsAre(testing::HasSubstr("'***'")));
}

TEST(Hearing, CellsThatWereReadTellWhenTheyComeIntoViewAndLeaveIt) {
    ReadForm form(formOf({{"a"}}, R"(data("first", "", "", "", "last",))", "", 150));
    // Cells tell of coming and going once they have been read, so this has to come first. Rows 150
    // high keep the last one out of view at the start.
    form.all();
    form.press("Ctrl+End");
    EXPECT_THAT(form.news(), testing::IsSupersetOf({"hidden first", "shown last"}));
}

TEST(Hearing, TheEditorOfRichTextSpeaksItself) {
    ReadForm form(formOf({{"a"}, {"r", "char(200)", "richedit.limit=0"}}, R"(data("x", "words",))"));
    form.press("Tab");
    const Element* window = form.root->parent();
    EXPECT_EQ(valueOf(window->focusChild()), "words");
    // The editor is a child of the window beside the report's root, not a cell below it.
    EXPECT_EQ(window->indexOfChild(window->focusChild()), 1);
}

TEST(Operating, TextsGoThroughEditorRulesAndEvents) {
    struct Case {
        const char *type, *object, *text, *stored;
    };
    // form[3] is column b of row 2; row 1 has to keep its 1 throughout. A choice list takes the
    // shown text and stores its code, so Two gives 2, while Three is not listed and changes
    // nothing. The last four are locked in different ways and keep 1.
    for (const Case& c : {Case{"char(9)", "edit.limit=3 edit.case=upper", "abcde", "ABC"},
                          {"long", "editmask.mask=\"##0\"", "42", "42"},
                          {"char(9)", "ddlb.sorted=no", "Two", "2"},
                          {"char(9)", "ddlb.sorted=no", "Three", "1"},
                          {"char(9)", "edit.displayonly=yes", "x", "1"},
                          {"char(9)", "edit.limit=0 protect=\"1\"", "x", "1"},
                          {"char(9)", "edit.limit=0 tabsequence=0", "x", "1"},
                          {"char(9)", "edit.limit=0 visible=\"0\"", "x", "1"}}) {
        const std::string one = c.type == std::string("long") ? "1" : "\"1\"";
        ReadForm form(formOf({{"a"}, {"b", c.type, c.object, R"(values="One~t1/Two~t2/")"}},
                             "data(\"p\", " + one + ", \"q\", " + one + ",)"));
        form.set(form[3], c.text);
        form.send(RFM_ACCEPTTEXT);
        EXPECT_EQ(form.describe(u"rowframe.data"), std::string("p\t1\r\nq\t") + c.stored) << c.object;
    }
}

TEST(Operating, WhatIsRefusedLandsNowhere) {
    ReadForm form(formOf({{"a", "long"}, {"b"}, {"c", "char(1)", kBox}}, R"(data(1, "x", "N",))"));
    // With 1 as the answer the click is vetoed, so the cell is not entered and the text goes
    // nowhere.
    form.answers[RF_CLICKED] = 1;
    form.set(form[1], "vetoed");
    form.answers.clear();
    EXPECT_EQ(form.at(), At(1, 1));
    // A long column refuses this text, so the cell cannot be left. The two messages match the two
    // attempts to leave, for b and for the box; the text stays on show while the data keeps 1.
    form.set(form[0], "no number");
    form.set(form[1], "y");
    form.act(form[2]);
    EXPECT_EQ(form.messages.size(), 2u);
    EXPECT_EQ(form.describe(u"rowframe.data"), "1\tx\tN");
    EXPECT_EQ(valueOf(form[0]), "no number");
}

TEST(Operating, BoxesButtonsAndListsActInTheirOwnRow) {
    ReadForm form(formOf({{"c", "char(1)", kBox + std::string(R"rf(protect="0~tif(getrow() = 3, 1, 0)")rf")},
                          {"d", "char(1)", "radiobuttons.columns=2", R"(values="L/R/")"},
                          {"e", "char(1)", "ddlb.sorted=yes", R"(values="Two~t2/One~t1/")"}},
                         button("drop", 10, "detail", 300) + R"(data("N","L","1", "N","L","1", "N","L","1",))"));
    // A row has five elements: the box, two radio buttons, the list and the button. So 5, 7 and 8
    // belong to row 2, 10 is the box of row 3, which protect locks, and 4 is the button that
    // deletes row 1.
    Element *box = form[5], *list = form[8];
    form.act(box);
    EXPECT_THAT(form.events(), Contains(RF_ITEM_CHANGING));
    EXPECT_THAT(form.news(), Contains("checked Box"));
    EXPECT_EQ(box->actionInterface()->actionNames().value(0), QStringLiteral("Uncheck"));
    form.act(form[10]);
    form.act(form[7]);
    EXPECT_TRUE(list->child(0)->state().invisible);
    form.act(list->child(0)); // that is no reason to refuse
    // The children stand in the order of values, not sorted: child 0 is Two and child 1 is One.
    EXPECT_EQ(valueOf(list), "Two");
    for (const bool isOpen : {true, false, true}) {
        form.act(list);
        EXPECT_EQ(form.isListOpen(), isOpen);
        EXPECT_EQ(bool(list->state().expanded), isOpen);
    }
    EXPECT_TRUE(list->child(0)->state().selected);
    EXPECT_EQ(list->child(1)->parent(), list);
    form.act(list->child(1));
    EXPECT_FALSE(form.isListOpen());
    form.act(form[4]);
    EXPECT_EQ(form.describe(u"rowframe.data"), "Y\tR\t1\r\nN\tL\t1");
}

TEST(Operating, TheHostMayEndTheReportInAnyEvent) {
    for (const int event : {RF_CLICKED, RF_ROW_FOCUS_CHANGING, RF_ITEM_FOCUS_CHANGED, RF_TEXT_EDITED}) {
        ReadForm form(formOf({{"a"}}, R"(data("x", "y",))"));
        // set() has to bring about each of the four events: one that did not come would leave the
        // window standing and fail the check.
        form.during = [&](int heard, const int64_t*) {
            if (heard == event)
                rfDestroyWindow(form.window);
        };
        form.set(form[1], "z");
        EXPECT_EQ(rfControlReport(form.window), nullptr) << event;
    }
}

void writeByHand(const char* text) {
    QInputMethodEvent recognised;
    recognised.setCommitString(QString::fromUtf8(text));
    QApplication::sendEvent(QApplication::focusWidget(), &recognised);
}

TEST(InkColumns, KeepTheirOptionsAndTheirStyle) {
    struct Case {
        const char *options, *written, *stored;
    };
    for (const int height : {20, 60})
        for (const Case& c : {Case{"inkedit.limit=3", "手書きの字", "手書き"},
                              {"inkedit.displayonly=yes", "new", "old"},
                              {"inkedit.nilisnull=yes", "", "null"},
                              {"inkedit.nilisnull=no", "", ""},
                              {"inkedit.nilisnull=yes inkedit.required=yes", "", "old"}}) {
            Form form(formOf({{"a", "char(20)", c.options}, {"b"}}, R"(data("old", "",))", "", height));
            *c.written ? writeByHand(c.written) : form.press("Delete");
            form.press("Tab");
            EXPECT_EQ(form.item(1, 1), c.stored) << c.options;
            EXPECT_EQ(form.describe(u"a.edit.style"), "inkedit");
            EXPECT_THAT(form.describe(u"rowframe.syntax"), testing::HasSubstr("inkedit.limit="));
        }
    Form form(formOf({{"a", "char(20)", "inkedit.vscrollbar=yes inkedit.autohscroll=yes"}}, R"(data("",))", "", 60));
    const CVEditorLook& look = form.control().editor().field().look();
    EXPECT_TRUE(look.hasVerticalBar && !look.hasHorizontalBar && !look.wraps);
}

} // namespace
