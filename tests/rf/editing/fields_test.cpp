// Whatever kind of field it is, and however somebody has come into it: what is typed there is stored, or refused and
// told. Nothing else changes meanwhile.
#include "platform/desktop/clipboard.h"
#include "tests/rf/editing/form.h"

#include <QApplication>
#include <QWidget>

namespace {

// One kind of field, a value it starts with, and a text with the value that must come of it.
struct Kind {
    const char* name;
    FormColumn column;
    const char* before; // as a definition writes it
    const char16_t* typed;
    const char* stored;
    bool isNote = false; // which the first click goes into
};

// What is stored need not look like what is typed. 08.10.1984 is read day first by its mask and
// comes back as 10/8/1984; the telephone number loses its blank; "De" is enough to find Desk,
// whose value is D.
const Kind kKinds[] = {
    {"word", {"f"}, "\"Kiel\"", u"Ulm", "Ulm"},
    {"remark",
     {"f", "char(99)", "edit.autovscroll=yes"},
     R"("one
two")",
     u"three",
     "three",
     true},
    {"growing remark", {"f", "char(99)", "height.autosize=yes"}, "\"one\"", u"two", "two"},
    {"count", {"f", "long"}, "7", u"12", "12"},
    {"plain date", {"f", "date"}, "1980-05-03", u"10/8/1984", "10/8/1984"},
    {"date", {"f", "date", R"(editmask.mask="dd.mm.yyyy")"}, "1980-05-03", u"08.10.1984", "10/8/1984"},
    {"date of digits", {"f", "date", R"(editmask.mask="dd.mm.yyyy")"}, "1980-05-03", u"08101984", "10/8/1984"},
    {"date with a calendar",
     {"f", "date", R"(editmask.mask="yyyy-mm-dd" editmask.ddcalendar=yes)"},
     "1980-05-03",
     u"1984-10-08",
     "10/8/1984"},
    {"time", {"f", "time", R"(editmask.mask="hh:mm")"}, "14:30:00", u"09:15", "09:15:00"},
    {"date and time",
     {"f", "datetime", R"(editmask.mask="dd.mm.yy hh:mm")"},
     "1980-05-03 14:30:00",
     u"08.10.1984 09:15",
     "10/8/1984 09:15:00"},
    {"telephone",
     {"f", "char(20)", R"(editmask.mask="(####) #######")"},
     "\"0301234567\"",
     u"0171 555012",
     "0171555012"},
    {"price", {"f", "decimal(2)", R"(editmask.mask="#,##0.00")"}, "12.5", u"1250.75", "1250.75"},
    {"list", {"f", "char(9)", "ddlb.allowedit=no", R"(values="Lamp~tL/Desk~tD/Chair~tC/")"}, "\"L\"", u"De", "D"},
    {"typed list",
     {"f", "char(9)", "ddlb.allowedit=yes", R"(values="Lamp~tL/Desk~tD/Chair~tC/")"},
     "\"L\"",
     u"Desk",
     "D"},
    {"completed list",
     {"f", "char(9)", "ddlb.allowedit=yes ddlb.autocompletemode=suggestappend",
      R"(values="Lamp~tL/Desk~tD/Chair~tC/")"},
     "\"L\"",
     u"De",
     "D"},
};

// A way from the first column into the field beside it. It decides whether typing replaces the old
// text or is put into it.
struct Way {
    const char* name;
    void (*go)(Form& form);
    enum class To { text, note, correct } to = To::text; // note: only there it goes in, to correct what it finds
};

// Tab and its like select the whole text. A second click, F2, End, Home and Right drop the
// selection, so that letters are added to what is there.
const Way kWays[] = {
    {"Tab", [](Form& form) { form.press("Tab"); }},
    {"Shift+Tab", [](Form& form) { form.press("Tab, Tab, Shift+Tab"); }},
    {"a click", [](Form& form) { form.click(cell(1, 2)); }, Way::To::note},
    {"a double click", [](Form& form) { form.doubleClick(Form::kWindow, cell(1, 2)); }, Way::To::note},
    {"two clicks", [](Form& form) { form.click(cell(1, 2)), form.click(cell(1, 2)); }, Way::To::correct},
    {"a click far right, twice", [](Form& form) { form.click(cell(1, 2, 55)), form.click(cell(1, 2, 55)); },
     Way::To::correct},
    {"F2", [](Form& form) { form.press("Tab, F2"); }, Way::To::correct},
    {"End", [](Form& form) { form.press("Tab, End"); }, Way::To::correct},
    {"Home", [](Form& form) { form.press("Tab, Home"); }, Way::To::correct},
    {"Right", [](Form& form) { form.press("Tab, Right"); }, Way::To::correct},
    {"a click, End", [](Form& form) { form.click(cell(1, 2)), form.press("End"); }, Way::To::correct},
};

// Qt shows a hint as a window of its own, so it is looked for among the top-level windows.
bool hasHint() {
    const auto windows = QApplication::topLevelWidgets();
    return std::ranges::any_of(
        windows, [](QWidget* window) { return window->isVisible() && window->windowType() == Qt::ToolTip; });
}

TEST(Fields, TakeWhatIsTypedOrSaySo) {
    for (const char* presentation : {"", "processing=1", "card"})
        for (const Kind& kind : kKinds)
            for (const Way& way : kWays)
                for (const bool isEmpty : {true, false}) {
                    SCOPED_TRACE(std::string(presentation) + " " + kind.name + (isEmpty ? ", empty" : "") + " by " +
                                 way.name);
                    // "card" is a word of this test and no property: it is replaced by nothing
                    // below, and the rows become 160 high instead.
                    const bool isCard = std::string_view(presentation) == "card";
                    // True if typing replaces everything. One click does that in most fields, but
                    // in a remark it only sets the cursor.
                    const bool isWhole = way.to == Way::To::text || (way.to == Way::To::note && !kind.isNote);
                    const std::string value = isEmpty ? "null" : kind.before;
                    FormColumn column = kind.column;
                    column.object += kind.isNote ? R"( height="58")" : R"( height="18")";
                    // Two records with the same value in the middle and different letters around
                    // it, so that a change in the wrong place shows.
                    Form form(formOf({{"a"}, column, {"z"}},
                                     "data(\"a\", " + value + ", \"z\", \"b\", " + value + ", \"y\",)",
                                     isCard ? "" : presentation,
                                     isCard        ? 160
                                     : kind.isNote ? 60
                                                   : 20),
                              0, RF_EX_FORM_HABITS);
                    const std::string before = form.item(1, 2), other = form.item(2, 2);
                    way.go(form);
                    // Taken after the way in and before the typing, to tell later whether the
                    // typing had any effect that could be seen.
                    const std::string seenBefore = form.edited();
                    form.type(kind.typed);
                    const std::string seen = form.edited();
                    // Asked before Tab, while the field is still being edited. An open list does
                    // not count as a hint.
                    const bool isTold = hasHint() && !form.isListOpen();
                    form.press("Tab");
                    const std::string stored = form.item(1, 2);
                    // Where nothing was there before, or all of it was selected, the result is
                    // known exactly and nobody may be bothered with a message.
                    if (isEmpty || isWhole) {
                        EXPECT_EQ(stored, kind.stored);
                        EXPECT_THAT(form.messages, testing::IsEmpty());
                    } else if (!form.messages.empty()) {
                        // Refused: the old value stays in the data and the typed text in the
                        // field.
                        EXPECT_EQ(stored, before);
                        EXPECT_EQ(form.edited(), seen) << "it stays to be mended";
                    } else {
                        // No message came, so the typing must have changed something that is seen,
                        // or a hint must have said why not.
                        EXPECT_TRUE(isTold || seen != seenBefore) << seen;
                        form.press("Shift+Tab");
                        // Coming back shows the same text, so nothing was altered silently on
                        // leaving.
                        EXPECT_EQ(form.edited(), seen);
                    }
                    // a and z are the neighbours in the first record, b and y those in the second.
                    EXPECT_EQ(form.item(1, 1) + form.item(1, 3) + form.item(2, 1) + form.item(2, 3), "azby");
                    EXPECT_EQ(form.item(2, 2), other);
                }
}

TEST(Fields, AListIsJudgedWhenPeopleLeaveItAndNotWhileTheyLookForAWord) {
    // The rule forbids 1, Casa Azul, which people pass on their way. From 3 the keys go to 2, 1
    // and 2 again and end well. "casa a" ends on 1 and is refused, so 3 stays.
    for (const auto& [keys, typed, house] :
         {std::tuple{"", u"casa v", "2"}, {"F4, Up, Up, Down", u"", "2"}, {"", u"casa a", "3"}}) {
        Form form(formOf({{"house", "long", "ddlb.allowedit=no",
                           R"(values="Casa Azul~t1/Casa Verde~t2/Solara~t3/" validation="long(gettext()) <> 1")"},
                          {"z"}},
                         R"(data(3, "",))"),
                  0, RF_EX_FORM_HABITS);
        form.press(keys);
        form.type(typed);
        form.wait();
        // Up to here nobody has left the field, so even the forbidden entry brings no message.
        EXPECT_THAT(form.messages, testing::IsEmpty());
        form.press("Tab");
        EXPECT_EQ(form.item(1, 1), house);
        EXPECT_EQ(form.messages.size(), std::string_view(house) == "3" ? 1U : 0U);
    }
}

// The first letters of each are those of an entry.
TEST(Fields, AWordThatAListDoesNotKnowChangesNothing) {
    // B is what the row starts with, so below it also marks the words that change nothing.
    constexpr const char* kFunds = R"(values="AOK~tA/Barmer~tB/Debeka~tD/IKK~tI/Knappschaft~tK/TK~tT/none~tnull!/")";
    // "Debka" starts like Debeka and must still not choose it, while "deb" is enough. "ii" starts
    // no entry, yet the repeated letter finds IKK. All this holds with the list closed or open.
    for (const char* opening : {"Tab", "Tab, F4"})
        for (const auto& [typed, stored] : {std::pair{u"Debka", "B"},
                                            {u"Techniker Krankenkasse", "B"},
                                            {u"Allianz", "B"},
                                            {u"deb", "D"},
                                            {u"ii", "I"}}) {
            SCOPED_TRACE(opening + (" " + ShrToUtf8(typed)));
            Form form(formOf({{"a"}, {"fund", "char(9)", "ddlb.allowedit=no", kFunds}, {"z"}}, R"(data("", "B", "",))"),
                      0, RF_EX_FORM_HABITS);
            form.press(opening);
            form.type(typed);
            form.wait();
            const bool isKnown = std::string_view(stored) != "B";
            // Looked at before and after Tab: a known word is stored while it is typed, and an
            // unknown one at neither time.
            EXPECT_EQ(form.item(1, 2), stored);
            form.press("Tab");
            EXPECT_EQ(form.item(1, 2), stored);
            // Tab reaches column 3 after a known word and is held in column 2 by an unknown one.
            EXPECT_EQ(form.at(), At(1, isKnown ? 3 : 2));
            if (isKnown) {
                EXPECT_THAT(form.messages, testing::IsEmpty());
                continue;
            }
            // The message has to name the word, so that people see what was not understood.
            EXPECT_THAT(form.messages, ElementsAre(testing::HasSubstr(ShrToUtf8(typed))));
            EXPECT_EQ(form.edited(), ShrToUtf8(typed));
            form.press("Escape");
            // The field shows the entry's text again, while the data holds its value B.
            EXPECT_EQ(form.edited(), "Barmer");
            form.type(u"kx");
            // Without the x the remaining k finds Knappschaft. After a mistake the word can be
            // mended and need not be begun anew.
            form.press("Backspace, Tab");
            EXPECT_EQ(form.item(1, 2), "K");
        }
}

TEST(Fields, NorDoesOneInAMaskWithACodeTable) {
    Form form(
        formOf({{"size", "char(9)", R"(editmask.mask="x" editmask.codetable=yes)", R"(values="Small~tS/Large~tL/")"},
                {"z"}},
               R"(data("S", "",))"),
        0, RF_EX_FORM_HABITS);
    // "Lots" shares its first letter with Large but is no entry, so it must not become L. Further
    // down "la" is enough.
    form.type(u"Lots\t");
    EXPECT_EQ(form.item(1, 1), "S");
    EXPECT_THAT(form.messages, ElementsAre(testing::HasSubstr("Lots")));
    form.press("Escape");
    form.type(u"la\t");
    EXPECT_EQ(form.item(1, 1), "L");
}

TEST(Fields, WhatOneSeesInAListStaysHoweverOneLeavesIt) {
    for (const auto& [act, stored] : std::initializer_list<std::pair<void (*)(Form&), const char*>>{
             {[](Form& form) { form.press("F4, Down"), form.click(cell(1, 2)); }, "D"},
             {[](Form& form) { form.press("F4"), form.type(u"C"), form.click(cell(2, 2)); }, "C"},
             {[](Form& form) { form.press("F4, Down, F4"), form.click(cell(1, 2)); }, "D"},
             {[](Form& form) { form.press("F4, Down, Return"), form.click(cell(1, 2)); }, "D"},
             {[](Form& form) { form.type(u"D"), form.click(cell(1, 2)); }, "D"},
             {[](Form& form) {
                  // The click takes Desk from the open list, and the Escape after it does not undo
                  // that.
                  form.press("F4"), form.click({30, 66}), form.press("Escape");
              },
              "D"},
             {[](Form& form) { cvSetClipboardText(u"Chair"), form.press("Ctrl+V"); }, "C"},
             {[](Form& form) { cvSetClipboardText(u"Bench"), form.press("Ctrl+V"); }, "L"}}) {
        Form form(formOf({{"f", "char(9)", "ddlb.allowedit=no", R"(values="Lamp~tL/Desk~tD/Chair~tC/")"}, {"z"}},
                         R"(data("L", "", "L", "",))"),
                  0, RF_EX_FORM_HABITS);
        act(form);
        form.wait();
        EXPECT_FALSE(form.isListOpen());
        EXPECT_EQ(form.item(1, 1), stored);
        // The second row holds the same value and would show a change that went astray, above all
        // where the click goes to that row.
        EXPECT_EQ(form.item(2, 1), "L");
        // The clipboard keeps its text from one case to the next. Bench, which the list does not
        // know, has to stay the last case, or those after it would be expected to bring a message
        // too.
        EXPECT_EQ(form.messages.size(), cvClipboardText() == u"Bench" ? 1u : 0u);
    }
}

// What is open closes, and the click goes on to what was clicked.
TEST(Fields, AnOpenCalendarTakesNoClickAndNoText) {
    const auto isOpen = [] { return QApplication::activePopupWidget() != nullptr; };
    Form form(formOf({{"born", "date", R"(editmask.mask="dd.mm.yyyy" editmask.ddcalendar=yes)"}, {"fee", "long"}},
                     "data(1980-05-03, 7,) " + button("new", 11, "header", 200)),
              0, RF_EX_FORM_HABITS);
    constexpr CVPoint kOpener = {75, 30};
    form.click(kOpener);
    ASSERT_TRUE(isOpen());
    // One click does two things: it closes the calendar and goes into the fee, where the next text
    // arrives.
    form.click(cell(1, 2));
    EXPECT_FALSE(isOpen());
    form.type(u"1250\t");
    EXPECT_EQ(form.item(1, 1) + " " + form.item(1, 2), "5/3/1980 1250");

    form.click(kOpener);
    ASSERT_TRUE(isOpen());
    // The click that closes the calendar must not open it again, although it is on the button that
    // does so.
    form.click(kOpener);
    EXPECT_FALSE(isOpen());

    form.click(kOpener);
    ASSERT_TRUE(isOpen());
    // The text goes to the field, not to the calendar, which closes as people type.
    form.type(u"08.10.1984\t");
    EXPECT_FALSE(isOpen());
    EXPECT_EQ(form.item(1, 1), "10/8/1984");

    form.click(kOpener);
    // This is on the button "new" at 200 in the header. It has to work although the calendar is
    // open, and the second row proves it.
    form.click({220, 10});
    EXPECT_EQ(rfRowCount(form.window, RF_PRIMARY), 2);
}

// Cards look alike: what was begun on one must not go on on the next.
TEST(Fields, WhoIsInTheMiddleOfARecordStaysThere) {
    // What is done first, how far the wheel is then turned, what follows, and both records
    // afterwards.
    struct {
        void (*begin)(Form&);
        // -1 turns towards the next record, as the last case shows, where Di lands in the second;
        // 0 leaves the wheel alone.
        int notches;
        void (*goOn)(Form&);
        const char* rows;
    } cases[] = {
        {[](Form& form) { form.type(u"Cy\t"); }, -1, [](Form& form) { form.type(u"Rome\t"); }, "Cy\tRome\r\nBen\tUlm"},
        {[](Form& form) { form.type(u"Cy"); }, -1, [](Form& form) { form.type(u"ril\t"); }, "Cyril\tKiel\r\nBen\tUlm"},
        {[](Form& form) { form.press("F2"); }, -1, [](Form& form) { form.turnWheel(1), form.type(u"-Lena\t"); },
         "Anna-Lena\tKiel\r\nBen\tUlm"},
        {[](Form& form) { form.type(u"Cy\t"); }, -1, [](Form& form) { form.press("Tab"), form.type(u"Di\t"); },
         "Cy\tKiel\r\nBen\tUlm"}, // Tab finds nothing more on the card, and letters wait
        {[](Form& form) { form.type(u"Cy\t"); }, 0, [](Form& form) { form.press("PgDown"), form.type(u"Di\t"); },
         "Cy\tKiel\r\nBen\tDi"},
        {[](Form&) {}, -1, [](Form& form) { form.type(u"Di\t"); }, "Anna\tKiel\r\nDi\tUlm"}, // only looks
    };
    // The wheel is held once something was begun, be it a finished name, half a word or just F2.
    // PgDown after a finished name does move on and keeps the column, so Di becomes the town of
    // the second record.
    for (const auto& [begin, notches, goOn, rows] : cases) {
        Form form(formOf({{"name", "char(20)", R"(height="18")"}, {"town", "char(20)", R"(height="18")"}},
                         R"(data("Anna", "Kiel", "Ben", "Ulm",))", "", 160),
                  0, RF_EX_FORM_HABITS);
        begin(form);
        form.turnWheel(notches);
        goOn(form);
        EXPECT_EQ(form.describe(u"rowframe.data"), rows);
    }
}

// In a list, too: all of it arrives, and is seen.
TEST(Fields, WhatIsTypedAfterTheWheelArrivesWhole) {
    std::string data;
    // Thirty rows do not fit into the window, so the wheel can turn the current one out of sight.
    for (int row = 0; row < 30; ++row)
        data += "\"Kiel\", ";
    Form form(formOf({{"town"}}, "data(" + data + ")"), 0, RF_EX_FORM_HABITS);
    form.turnWheel(-5);
    // If row 1 were still seen, the rest would prove nothing.
    ASSERT_FALSE(form.control().scrolling().isPlaceSeen());
    form.type(u"Ulm");
    EXPECT_TRUE(form.control().scrolling().isPlaceSeen());
    form.press("Tab");
    // All three letters are there, including the first, which had to bring the row back into view.
    EXPECT_EQ(form.item(1, 1), "Ulm");
}

TEST(Fields, EscTakesARadioButtonBackHoweverItWasChosen) {
    for (const bool isClicked : {true, false}) {
        Form form(formOf({{"size", "char(1)", "radiobuttons.columns=2", R"(values="S~ts/L~tl/")"}, {"z"}},
                         R"(data("s", "",))"),
                  0, RF_EX_FORM_HABITS);
        isClicked ? form.click(cell(1, 1, 60)) : form.press("Right");
        // The choice is in the data at once, without leaving the field, so Escape has to restore a
        // stored value and not just a text.
        EXPECT_EQ(form.item(1, 1), "l");
        form.press("Escape");
        EXPECT_EQ(form.item(1, 1), "s");
    }
}

TEST(Fields, ARequiredOneThatWasEmptiedAgainMayBeLeft) {
    Form form(formOf({{"a"}, {"b", "char(9)", "edit.required=yes edit.nilisnull=yes"}},
                     R"(data("x", "y",) )" + button("new", 11, "header", 200)),
              0, RF_EX_FORM_HABITS);
    // Alt+N presses the button "new", and Tab goes on to the required column of the new record.
    form.press("Alt+N, Tab");
    form.type(u"q");
    // The q is gone again, and the field is as empty as it was in the new record, so going back is
    // allowed without a message.
    form.press("Backspace, Shift+Tab");
    EXPECT_EQ(form.at(), At(2, 1));
    EXPECT_THAT(form.messages, testing::IsEmpty());
}

// What people type goes into a field that they see.
TEST(Fields, AHiddenColumnIsNotTheCurrentOne) {
    Form form(formOf({{"a", "char(9)", "name=a"}, {"b", "char(9)", "name=b"}}, R"(data("1", "2",))"));
    EXPECT_EQ(form.at(), std::pair(1, 1));
    EXPECT_EQ(form.modify(u"a.visible=0"), "");
    // The row stays and the focus moves to the next column that can be seen.
    EXPECT_EQ(form.at(), std::pair(1, 2));
    EXPECT_EQ(form.modify(u"b.visible=0"), "");
    // With no column left to see, the current one is 0, and the row is still 1.
    EXPECT_EQ(form.at(), std::pair(1, 0));
}

} // namespace
