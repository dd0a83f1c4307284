// Fields whose mask guides what is typed: dates, amounts and numbers that spin.
#include "platform/desktop/clipboard.h"
#include "tests/rf/editing/form.h"

#include <QApplication>

namespace {

TEST(Masks, ATelephoneNumberLosesNoPlusInAMask) {
    // With no plus in the mask, pasting one and then typing one both leave 030123 as it was, with
    // two messages in all. Where the mask has the plus itself, nothing is refused and the item
    // keeps just the digits, 49171123456.
    for (const auto& [mask, messages, phone] :
         {std::tuple{"(####) #######", 2u, "030123"}, {"+## ### ######", 0u, "49171123456"}}) {
        Form form(formOf({{"phone", "char(20)", std::string("editmask.mask=\"") + mask + "\""}}, "data(\"030123\",)"),
                  0, RF_EX_FORM_HABITS);
        cvSetClipboardText(u"+49 171 123456");
        form.press("Ctrl+V");
        form.type(u"+");
        form.send(RFM_ACCEPTTEXT);
        EXPECT_EQ(form.messages.size(), messages) << mask;
        EXPECT_EQ(form.item(1, 1), phone) << mask;
    }
}

TEST(Masks, GuideSkipAndSpin) {
    Form form(formOf(
        {{"phone", "char(9)", R"(editmask.mask="##-##" editmask.autoskip=yes)"},
         {"day", "date", R"(editmask.mask="dd.mm.yyyy" editmask.autoskip=yes)"},
         {"count", "long", R"(editmask.mask="##0" editmask.spin=yes editmask.spinincr=5 editmask.spinrange="0~~20")"}},
        "data(null, null, 3,)"));
    // The x stays in the edit until Backspace takes it out, and the dash in 12- comes from the
    // mask, not from a key.
    form.type(u"1x");
    EXPECT_EQ(form.edited(), "1x");
    form.press("Backspace");
    form.type(u"2");
    EXPECT_THAT(form.edited(), testing::StartsWith("12-"));
    // Typed without a Tab: 34 fills ##-## and skips to the date, eight digits fill that and skip
    // to the number, where 9 takes the place of 3.
    form.type(u"34"
              u"24122026"
              u"9");
    // Steps are 5 wide, within 0 to 20. Up makes 9 into 14, the click on the cell takes it back to
    // 9, and the click at 23, in the upper half of the arrows, brings 14 again.
    form.press("Up");
    form.click(cell(1, 3, 75));
    form.ScriptedUser::click(Form::kWindow, {82 * 2 + 75, 23});
    form.press("Tab");
    EXPECT_EQ(form.item(1, 1), "1234");
    EXPECT_EQ(form.describe(u"evaluate('string(day, ~'yyyy-mm-dd~')', 1)"), "2026-12-24");
    EXPECT_EQ(form.item(1, 3), "14");
}

// Whoever sets the text, keys or a host.
TEST(Masks, ADateIsReadInTheirOrder) {
    // 5 February and 2 May are both real dates, so the stored value shows which order was used: a
    // month-first reading would give 5/2/2025.
    for (const uint32_t habits : {0u, uint32_t(RF_EX_FORM_HABITS)}) {
        Form form(formOf({{"day", "date", R"(editmask.mask="dd.mm.yyyy")"}}, "data(2026-03-14,)"), 0, habits);
        rfSetCurrentText(form.window, u"05.02.2025");
        form.press("Tab");
        EXPECT_EQ(form.item(1, 1), "2/5/2025");
    }
}

TEST(Masks, OfANewRowsTimeNothingStaysBehindWhatIsTyped) {
    Form form(formOf({{"at", "datetime", R"(editmask.mask="yyyy-mm-dd hh:mm")", "initial=\"today\""}},
                     "data(null,)" + button("new", 11, "header", 0)));
    form.press("Alt+N, Ctrl+A");
    form.type(u"202612241830\t");
    // The mask has no place for seconds, so the initial value could leave its own there; they are
    // read out down to the microsecond. Row 2 is the one the button adds.
    EXPECT_EQ(form.describe(u"evaluate('string(at, ~'yyyy-mm-dd hh:mm:ss.ffffff~')', 2)"),
              "2026-12-24 18:30:00.000000");
}

TEST(Masks, ANumberIsTypedInThePlaceOfTheOldOneAfterAClickToo) {
    for (const uint32_t habits : {0u, uint32_t(RF_EX_FORM_HABITS)}) {
        Form form(formOf({{"a"}, {"price", "decimal(2)", R"(editmask.mask="##,##0.00")"}}, R"(data("", 249,))"), 0,
                  habits);
        // The click puts the user inside the old number, yet typing must replace 249 and not add
        // to it. The tab before 20 follows the empty first column.
        form.click(cell(1, 2, 60));
        form.type(u"20\n");
        EXPECT_EQ(form.describe(u"rowframe.data"), "\t20");
    }
}

TEST(Masks, AMessageQuotesWhatTheyShow) {
    Form form(formOf({{"day", "date", R"(editmask.mask="dd.mm.yyyy")"}}, "data(2026-03-14,)"));
    // April has 30 days, so leaving the item fails. The message has the dots of the mask, though
    // only digits were typed.
    form.type(u"31042026\t");
    EXPECT_THAT(form.messages, ElementsAre("Item '31.04.2026' does not pass the validation test."));
}

TEST(Masks, TheCalendarPicksADay) {
    Form form(formOf({{"day", "date", R"(editmask.mask="dd.mm.yyyy" editmask.ddcalendar=yes)"}}, "data(2026-03-14,)"));
    for (const char* key : {"F4", "Alt+Up", "Alt+Down"}) {
        form.press("F4");
        EXPECT_TRUE(QApplication::activePopupWidget());
        form.press(key);
        EXPECT_FALSE(QApplication::activePopupWidget()) << key;
    }
    form.click(cell(1, 1, 75));
    // This has to end the test on failure, since without a popup the keys would go to the form.
    // From the 14th, Right adds a day and Down a week, which makes 22.
    ASSERT_TRUE(QApplication::activePopupWidget());
    form.press("Right, Down, Return");
    EXPECT_EQ(form.edited(), "22.03.2026");
    EXPECT_FALSE(QApplication::activePopupWidget());
}

TEST(Masks, APlainDateHasACalendarInAWindowWithTheHabitsOfForms) {
    // No column here has a mask. A datetime gets a new day and keeps its 18:30, and a time has no
    // day to pick, so such keys leave it unchanged.
    for (const auto& [column, before, keys, after] :
         {std::tuple{FormColumn{"day", "date", "format=\"dd.mm.yy\""}, "2026-03-14", "F4, Right, Down, Return",
                     "3/22/2026"},
          {{"at", "datetime"}, "2026-03-14 18:30:00", "Alt+Down, Left, Return", "3/13/2026 18:30:00"},
          {{"at", "time"}, "18:30:00", "F4, Left, Return", "18:30:00"}}) {
        Form form(formOf({column, {"b"}}, "data(" + std::string(before) + ", \"\",)"), 0, RF_EX_FORM_HABITS);
        form.press(keys);
        EXPECT_FALSE(QApplication::activePopupWidget());
        form.press("Tab");
        EXPECT_EQ(form.item(1, 1), after);
    }
}

TEST(Masks, SpinWithAltInAWindowWithTheHabitsOfForms) {
    // Without the habits plain Up spins, 5 to 7. With them Down and Up walk to row 2 and back and
    // leave 5, while Alt+Up spins.
    for (const auto& [habits, keys, first, row] : {std::tuple{0u, "Up, Up", "7", 1},
                                                   {uint32_t(RF_EX_FORM_HABITS), "Down, Up", "5", 1},
                                                   {uint32_t(RF_EX_FORM_HABITS), "Alt+Up, Alt+Up, Down", "7", 2}}) {
        Form form(formOf({{"n", "long", R"(editmask.mask="##0" editmask.spin=yes)"}}, "data(5, 6,)"), 0, habits);
        form.press(keys);
        EXPECT_EQ(form.at(), At(row, 1)) << keys;
        form.press("Tab");
        EXPECT_EQ(form.item(1, 1), first) << keys;
        EXPECT_EQ(form.item(2, 1), "6");
    }
}

TEST(Masks, ANumberIsTypedAnewAfterItsArrows) {
    constexpr int kArrowUp = 82 + 75, kUpperHalf = 23;
    Form form(formOf({{"day", "date", R"(editmask.mask="dd.mm.yyyy" editmask.spin=yes)"},
                      {"n", "long", R"(editmask.mask="###0" editmask.spin=yes)"}},
                     "data(2026-05-04, 5,)"),
              0, RF_EX_FORM_HABITS);
    form.click({kArrowUp, kUpperHalf});
    form.click({kArrowUp, kUpperHalf});
    EXPECT_EQ(form.edited(), "7");
    form.type(u"12");
    EXPECT_EQ(form.edited(), "12");
    form.press("Shift+Tab, Right, Right, Right, Alt+Up, Alt+Up"); // the month goes on turning
    EXPECT_EQ(form.edited(), "04.07.2026");
}

TEST(Masks, TabGoesOnFromAnOpenCalendar) {
    // Tab closes the calendar, keeps the day it stands on and still moves: Right makes the 14th
    // the 15th, Down the 21st, and with no arrow it stays the 14th. Shift+Tab does the same
    // towards column 1.
    for (const auto& [keys, stored, column] : {std::tuple{"Tab, F4, Right, Tab", "3/15/2026", 3},
                                               {"Tab, F4, Tab", "3/14/2026", 3},
                                               {"Tab, F4, Down, Shift+Tab", "3/21/2026", 1}}) {
        Form form(formOf({{"a"}, {"day", "date", R"(editmask.mask="dd.mm.yyyy" editmask.ddcalendar=yes)"}, {"b"}},
                         "data(\"\", 2026-03-14, \"\",)"));
        form.press(keys);
        form.wait();
        EXPECT_FALSE(QApplication::activePopupWidget());
        EXPECT_EQ(form.item(1, 2), stored) << keys;
        EXPECT_EQ(form.at(), At(1, column)) << keys;
    }
}

} // namespace
