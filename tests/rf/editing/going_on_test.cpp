// Keys that go on from an item: to the next row, to a new one, or nowhere.
#include "platform/desktop/clipboard.h"
#include "tests/rf/editing/form.h"

namespace {

// Types, presses keys and pastes in one or two columns, and checks which row gets the text, where
// Enter begins a line instead, and what undo takes back. Mostly a mark such as "!" is typed at the
// end: the item that holds it tells where the keys had led. Forms that may grow get this button in
// their definition; without it the last row is the end, and a key that goes on from there leads
// nowhere.
const std::string kNew = button("new", 11, "header", 100);

TEST(GoingOn, TheEndOfTheLastRowLeadsToANewOneThatStaysOnlyWithAValue) {
    struct {
        const char16_t* typed;
        const char* rows;
    } const cases[] = {
        {u"RE 1\nRE 2\nRE 3\n", "RE 1\t\r\nRE 2\t\r\nRE 3\t"}, // down the column
        {u"RE 1\t5\tRE 2\t6\t", "RE 1\t5\r\nRE 2\t6"},         // along the rows
        {u"RE 1\t5\t\t\t", "RE 1\t5"},
    };
    for (const auto& [typed, rows] : cases) {
        Form form(formOf({{"a"}, {"b"}}, R"(data("old", "",) )" + kNew), 0, RF_EX_FORM_HABITS);
        form.type(typed);
        // Leaves the last new row, which has no value and must vanish with that. In the third case
        // two more tabs have crossed it without adding another.
        form.press("Up");
        EXPECT_EQ(form.describe(u"rowframe.data"), rows);
    }
}

// What is typed there would be replaced when the row is saved.
TEST(GoingOn, NumbersThatTheDatabaseGivesAreClosedInNewRows) {
    Form form(formOf({{"no", "long", "", "key=yes identity=yes"}, {"a"}}, "data(1, \"x\",) " + kNew), 0,
              RF_EX_FORM_HABITS);
    // In the old row the number can be changed to 5. The second tab makes a new row, where the
    // closed column is passed over, so 7 lands in a.
    form.type(u"5\t\t7");
    form.press("Up");
    EXPECT_EQ(form.describe(u"rowframe.data"), "5\tx\r\n\t7");
}

// The only row has no successor and no button makes one, so Enter, Tab and Up lead nowhere. A 6
// typed after them was meant for another item and is dropped, unless Backspace or F2 has shown
// that the old one is meant. If nothing was typed before the key, the 4 is still selected and 6
// replaces it.
TEST(GoingOn, WhatIsMeantForTheNextItemEndsUpInNoOther) {
    struct {
        const char* rest;
        std::function<void(Form&)> act;
        const char* rows;
    } const cases[] = {
        {"", [](Form& form) { form.type(u"5\n6\n"); }, "5"},
        {"", [](Form& form) { form.type(u"5\t6\t"); }, "5"},
        {"", [](Form& form) { form.type(u"5"), form.press("Up"), form.type(u"6"), form.press("Up"); }, "5"},
        {"", [](Form& form) { form.type(u"5\n"), form.press("Backspace"), form.type(u"6\n"); }, "6"}, // to correct it
        {"", [](Form& form) { form.type(u"5\n"), form.press("F2"), form.type(u"6\n"); }, "56"},
        {"", [](Form& form) { form.press("Down"), form.type(u"6\n"); }, "6"}, // still selected
    };
    for (const auto& [rest, act, rows] : cases) {
        Form form(formOf({{"n", "long"}}, std::string("data(4,) ") + rest), 0, RF_EX_FORM_HABITS);
        act(form);
        EXPECT_EQ(form.rows(), rows);
    }
}

TEST(GoingOn, HostsWithoutTheHabitsOfFormsGoOnTypingWhereAKeyLedNowhere) {
    Form form(formOf({{"a"}}, R"(data("",))"), 0, 0);
    form.press("End");
    form.type(u"5");
    // Down finds no row, and without the habits the next letter is taken as more of the same text:
    // 5 becomes 56.
    form.press("Left, End, Down");
    form.type(u"6");
    form.press("Down");
    EXPECT_EQ(form.rows(), "56");
}

TEST(GoingOn, EnterBeginsALineForWhoHasGoneIntoAText) {
    const FormColumn growing{"note", "char(99)", "height=\"18\" height.autosize=yes"};
    const FormColumn high{"note", "char(99)", "height=\"54\""};
    // The notes give the two rows with a bar between them. "a\n!|b" means that Enter began a line
    // in the first, "a|!" that it led on to the second, where the mark replaced b.
    struct {
        FormColumn column;
        const char16_t* typed;
        const char* keys;
        const char* notes; // of both rows
    } const cases[] = {
        {growing, u"", "F2, Return", "a\n!|b"}, {growing, u"", "F2, Return, Tab", "a|!"}, // an empty line is none
        {growing, u"", "Alt+Return", "a\n!|b"}, {growing, u"", "Return", "a|!"},
        {growing, u"x", "Return", "x|!"},       {growing, u"x", "Up, Return", "x|!"},
        {high, u"x", "Return", "x\n!|b"},       {high, u"", "Return", "a|!"},
        {high, u"", "Ctrl+Return", "a\n!|b"},   {high, u"", "Delete, F2, Return", "\n!|b"}, // into an empty one
    };
    for (const auto& [column, typed, keys, notes] : cases)
        for (const char* grid : {"", "processing=1"}) {
            Form form(formOf({column}, R"(data("a", "b",))", grid, 60), 0, RF_EX_FORM_HABITS);
            form.type(typed);
            form.press(keys);
            form.type(u"!\t");
            EXPECT_EQ(form.item(1, 1) + "|" + form.item(2, 1), notes) << keys << grid;
        }
}

TEST(GoingOn, ANameIsCorrectedAndLeftAndALineThatWasToFollowItEndsUpInNoOther) {
    // After F2 and a correction Enter leads to the next row, but what is typed then may have been
    // meant as a second line. It goes into neither row at first. F2 takes it in behind the old
    // text, "b second"; Backspace shortens it, two of them to "seco"; Escape drops it, and the
    // mark then replaces b. If Enter follows it, it is left out.
    struct {
        const char* into;
        const char16_t* typed;
        const char* notes;
        const char* then = "";
    } const cases[] = {
        {"F2, Backspace", u"x\n", "x !"},
        {"F2, Backspace, Return", u"", "null ! c"},
        {"F2, Home, Delete, Return", u"", "null ! c"},
        {"F2, Shift+Left, Ctrl+X, Return", u"", "null ! c"},
        {"F2", u"x\n", "ax b"},
        {"F2", u"x\n", "ax b!", "F2"},
        {"F2", u"x\nsecond", "ax b second!", "F2"}, // as the hint says
        {"F2", u"x\nsecond", "ax b seco!", "Backspace, Backspace, F2"},
        {"F2", u"x\nsecond", "ax ! c", "Escape"},
        {"F2", u"x\n", "ax\n! b", "Up, F2, Return"},
        {"F2", u"x\nsecond line\n", "ax b c"}, // and a third one
        {"F2", u"x\nsecond line\n", "ax b !", "Down"},
        {"Left, Return", u"x", "a b c"}, // before a name no line begins
    };
    for (const auto& [into, typed, notes, then] : cases) {
        Form form(
            formOf({{"note", "char(99)", "height=\"18\" height.autosize=yes"}}, R"(data("a", "b", "c",))", "", 60), 0,
            RF_EX_FORM_HABITS);
        form.press(into);
        form.type(typed);
        form.press(then);
        form.type(u"!\t");
        // The expected text may stop early: "x !" also fits "x ! c".
        EXPECT_THAT(form.rows(), testing::StartsWith(notes)) << into << then;
    }
}

TEST(GoingOn, AColumnIsFilledAlsoByWhoCorrectsWhatWasJustTyped) {
    Form form(
        formOf({{"town", "char(99)", "height=\"18\" height.autosize=yes"}}, R"(data("", null, "", "old",))", "", 60), 0,
        RF_EX_FORM_HABITS);
    // The town is typed without its first letter, which is then put in front: "yr", Home, "A"
    // gives Ayr. Going to the start of a text just typed is no reason for Enter to stay, so each
    // town gets its own row and the last one replaces "old".
    for (const char16_t* town : {u"yr", u"ly", u"rth", u"bc"}) {
        form.type(town);
        form.press("Home");
        form.type(u"A\n");
    }
    EXPECT_EQ(form.rows(), "Ayr Aly Arth Abc");
}

TEST(GoingOn, WhatEnterDoesFollowsFromTheFieldAndNotFromOtherRows) {
    // The third row has two lines in both cases. Only the attribute of the field makes the
    // difference: without it Enter leads on and the mark replaces those two lines, with it a line
    // begins in row 2.
    for (const auto& [look, notes] : {std::pair{"", "x|!"}, {"edit.autovscroll=yes", "x\n!|b\nc"}}) {
        Form form(formOf({{"note", "char(99)", std::string("height=\"18\" height.autosize=yes ") + look}},
                         R"(data(null, "a", "b~nc",))", "", 60),
                  0, RF_EX_FORM_HABITS);
        form.press("Down, F2, Backspace");
        form.type(u"x\n!\t");
        EXPECT_EQ(form.item(2, 1) + "|" + form.item(3, 1), notes) << look;
    }
}

TEST(GoingOn, AColumnOfASpreadsheetFindsItsRoomInAList) {
    // A line end behind the last value makes no further row. With the button four values fill two
    // rows and add two. One value that is no number, or one row too many without the button,
    // refuses the whole paste.
    struct {
        const char* type;
        std::string rest;
        const char16_t* copied;
        const char* rows; // null: a message instead
    } const cases[] = {
        {"char(20)", "", u"RE 1\r\nRE 2\r\n", "RE 1 RE 2"},
        {"decimal(2)", "", u"1.50\r\n2.50\r\n", "1.5 2.5"},
        {"long", kNew, u"1\n2\n3\n4", "1 2 3 4"},
        {"long", kNew, u"1\n2\n3\nx", nullptr},
        {"long", "", u"1\n2\n3", nullptr},
    };
    for (const auto& [type, rest, copied, rows] : cases) {
        // Texts need quotes in the data, numbers must have none.
        const bool isText = std::string_view(type).starts_with("char");
        Form form(formOf({{"a", type}}, (isText ? R"(data("7", "8",) )" : "data(7, 8,) ") + rest), 0,
                  RF_EX_FORM_HABITS);
        const std::string before = form.rows();
        cvSetClipboardText(copied);
        form.press("Ctrl+V");
        EXPECT_EQ(form.rows(), rows ? rows : before);
        EXPECT_EQ(form.messages.size(), rows ? 0u : 1u);
        // One step takes back the whole paste with the rows it added. After a refused paste there
        // is nothing to take back, and the rows stay as they are.
        form.press("Ctrl+Z");
        EXPECT_EQ(form.rows(), before);
    }
}

TEST(GoingOn, TheSameValueTypedAgainIsTakenBackBeforeAChangeOfAnotherRow) {
    struct {
        FormColumn column;
        const char16_t* typed;
        const char* keys; // until the older change is the next one
    } const cases[] = {
        {{"paid", "char(3)", "edit.codetable=yes", R"(values="No~tN/Yes~tY/")"}, u"no", "Up, Ctrl+Z"},
        {{"paid", "char(3)", "ddlb.limit=0", R"(values="No~tN/Yes~tY/")"}, u"n", "Up, Ctrl+Z"},
        {{"paid", "char(3)"}, u"N", "Up, Ctrl+Z"},
        {{"paid", "char(3)"}, u"x", "Ctrl+Z"}, // in the text, which is as it was then
    };
    // Row 1 is changed to Y, then row 2 gets an entry that leaves its N in place. The first undo
    // must concern row 2, even when Up has led away from it, and bring the keys back there; only
    // the second makes the Y an N again.
    for (const auto& [column, typed, keys] : cases) {
        Form form(formOf({column}, R"(data("N", "N",))"), 0, RF_EX_FORM_HABITS);
        form.type(u"Y\n");
        form.type(typed);
        form.press(keys);
        EXPECT_EQ(form.rows(), "Y N") << column.object;
        EXPECT_EQ(form.at(), At(2, 1)) << column.object;
        form.press("Ctrl+Z");
        EXPECT_EQ(form.rows(), "N N") << column.object;
        // With both steps taken back no row may count as modified.
        EXPECT_EQ(form.send(RFM_MODIFIEDCOUNT), 0) << column.object;
    }
}

TEST(GoingOn, AHostsMenuTakesBackAndCopiesAsTheKeysDo) {
    Form form(formOf({{"a"}, {"paid", "char(1)", R"(checkbox.text="Paid" checkbox.on="Y" checkbox.off="N")"}},
                     R"(data("old", "N",))", "processing=1"),
              0, RF_EX_FORM_HABITS);
    form.type(u"new\t");
    form.press("Space");
    EXPECT_EQ(form.describe(u"rowframe.data"), "new\tY");
    // The checkbox has the keys, so the message goes to the report itself and takes back the
    // change of the cell.
    form.send(RF_WM_UNDO); // no text has the keys
    EXPECT_EQ(form.describe(u"rowframe.data"), "new\tN");
    form.press("Shift+Tab");
    EXPECT_EQ(form.toEditor(RF_EM_CANUNDO), 1);
    form.toEditor(RF_WM_UNDO);
    EXPECT_EQ(form.describe(u"rowframe.data"), "old\tN");
    form.press("Shift+Right, Shift+Right"); // in the text
    // Now there are two selections, letters in the editor and two cells in the report. The copy
    // must take the cells, with a tab between them and no line end.
    form.modify(u"rowframe.selected='1/1/a/paid'");
    form.send(RF_WM_COPY);
    EXPECT_EQ(cvClipboardText(), u"old\tN");
}

} // namespace
