// What somebody means who chooses: the words that they see, and none of the codes behind them. What they give up leaves
// nothing.
#include "platform/desktop/clipboard.h"
#include "tests/rf/editing/form.h"
#include "tests/support/test_database.h"

#include <ranges>

namespace {

// A message may put the word in straight or in curly quotes. As the quotes are part of what is
// looked for, '5' is not found in '15'.
auto quoting(const std::string& words) {
    return testing::AnyOf(testing::HasSubstr("'" + words + "'"), testing::HasSubstr("‘" + words + "’"));
}

// Two entries are called Ann, with the codes 11 and 13. The code 5 belongs to Cy, so a typed 5
// looks like a good number and yet is no word of the list.
constexpr const char* kNamesakes = R"(values="Ann~t11/Bo~t12/Ann~t13/Cy~t5/")";

TEST(Choosing, ATypedTextIsAWordAndNoCodeBehindOne) {
    struct Case {
        const char *type, *style, *values, *data;
        const char16_t* typed;
        const char* stored;
        bool isRefused = false;
    };
    // Only the first entry names its type; the list takes its element type from there, as bare
    // braces have none. Where a case is refused, `stored` is the value that was there before.
    for (const Case& c : {
             Case{"long", "ddlb.allowedit=yes", kNamesakes, "12", u"5", "12", true},
             {"long", "ddlb.allowedit=yes", kNamesakes, "12", u"Cy", "5"},
             {"long", "ddlb.allowedit=yes", kNamesakes, "12", u" Cy ", "5"},
             {"long", "ddlb.allowedit=yes", kNamesakes, "12", u"6", "6"}, // nobody is called otherwise
             {"long", "ddlb.allowedit=yes ddlb.validation=yes", kNamesakes, "12", u"6", "12", true},
             {"long", "", kNamesakes, "12", u"5", "12", true}, // a list by its code table alone
             {"char(9)", "ddlb.allowedit=yes", R"(values="Dog~tD/Cat~tC/")", "\"D\"", u"C", "D", true},
             {"char(9)", "edit.codetable=yes edit.validatecode=yes", R"(values="Dog~tD/Cat~tC/")", "\"D\"", u"C", "D",
              true},
             {"long", "ddlb.allowedit=yes ddlb.validation=yes", R"(values="1/2/3/")", "1", u"2.0",
              "2"}, // codes are seen
             {"long", "edit.codetable=yes edit.validatecode=yes", R"(values="Yes~t1/No~t0/")", "1", u"0", "0"},
             {"long", "edit.codetable=yes", R"(values="none~t0/")", "7", u"0", "0"}, // a number, with a word for one
         }) {
        SCOPED_TRACE(std::string(c.type) + " " + c.style + ": " + ShrToUtf8(c.typed));
        // The second field is there so that Tab has somewhere to go: leaving the first one is what
        // gets the text checked and stored.
        Form form(formOf({{"f", c.type, c.style, c.values}, {"z"}}, "data(" + std::string(c.data) + R"(, "",))"), 0,
                  RF_EX_FORM_HABITS);
        form.press("Ctrl+A");
        form.type(c.typed);
        form.press("Tab");
        EXPECT_EQ(form.item(1, 1), c.stored);
        // A refusal gives exactly one message, and it quotes what was typed.
        if (c.isRefused)
            EXPECT_THAT(form.messages, ElementsAre(quoting(ShrToUtf8(c.typed))));
        else
            EXPECT_THAT(form.messages, testing::IsEmpty());
    }
}

TEST(Choosing, APastedTextIsAWordToo) {
    // Blanks at the end and capitals make no difference when a word is looked up. Where free text
    // is allowed, "cat" is stored as it is, but "C" still leaves the D alone, because it is the
    // code behind a word.
    for (const auto& [style, pasted, stored] :
         std::initializer_list<std::tuple<const char*, const char16_t*, const char*>>{
             {"ddlb.allowedit=no", u"Cat ", "C"},
             {"ddlb.allowedit=no", u"CAT", "C"},
             {"ddlb.allowedit=yes ddlb.validation=yes", u"cat", "C"},
             {"ddlb.allowedit=yes", u"cat", "cat"}, // anything may be written there
             {"ddlb.allowedit=no", u"C", "D"},
             {"ddlb.allowedit=yes", u"C", "D"},
             {"radiobuttons.columns=2", u"Cat", "C"},
             {"radiobuttons.columns=2", u"C", "D"},
         }) {
        Form form(formOf({{"f", "char(9)", style, R"(values="Dog~tD/Cat~tC/")"}, {"z"}}, R"(data("D", "",))"), 0,
                  RF_EX_FORM_HABITS);
        // The clipboard outlasts a form, so it is filled anew for each case.
        cvSetClipboardText(pasted);
        form.press("Ctrl+V, Tab");
        EXPECT_EQ(form.item(1, 1), stored) << style << ShrToUtf8(pasted);
    }
}

TEST(Choosing, NamesakesStayApart) {
    // The item starts with 13, the third entry. Up and Down have to move by entry and not by word:
    // one Up gives 12, a second one 11, and Up with Down is back at 13. Typing "Ann", which fits
    // two entries, keeps the 13 that was there.
    for (const char* style : {"ddlb.allowedit=no", "ddlb.allowedit=yes"})
        for (const auto& [keys, typed, stored] :
             std::initializer_list<std::tuple<const char*, const char16_t*, const char*>>{
                 {"F4, Up, Return", u"", "12"},
                 {"F4, Up, Down, Return", u"", "13"},
                 {"F4, Up, Up, Return", u"", "11"},
                 {"F4, Return", u"", "13"},
                 {"Shift", u"Ann", "13"}}) {
            Form form(formOf({{"f", "long", style, kNamesakes}, {"z"}}, R"(data(13, "",))"), 0, RF_EX_FORM_HABITS);
            form.press(keys);
            // Only the style that ends in "yes" takes typed text. With the other one this case
            // just checks that passing through the field keeps the code.
            if (*typed && std::string_view(style).ends_with("yes"))
                form.type(typed);
            form.press("Tab");
            EXPECT_EQ(form.item(1, 1), stored) << style << keys;
            EXPECT_THAT(form.messages, testing::IsEmpty());
        }
}

TEST(Choosing, ARefusalNamesWhatPeopleSee) {
    // The rule given to the field forbids 5, the code of Cy, and the message has to say Cy.
    // Neither 11 nor 13 breaks that rule, so "Ann" is refused for another reason: two entries bear
    // the name, and the item holds 12, which is neither of them. The keys reach Cy from 12 in two
    // steps, over 13.
    for (const auto& [style, keys, typed, seen] :
         std::initializer_list<std::tuple<const char*, const char*, const char16_t*, const char*>>{
             {"ddlb.allowedit=yes", "Ctrl+A", u"Ann", "Ann"},
             {"ddlb.allowedit=yes", "Ctrl+A", u"Cy", "Cy"},
             {"ddlb.allowedit=no", "F4, Down, Down, Return", u"", "Cy"},
             {"radiobuttons.columns=4", "Right, Right", u"", "Cy"}}) {
        Form form(
            formOf({{"f", "long", style, std::string(kNamesakes) + R"( validation="long(gettext()) <> 5")"}, {"z"}},
                   R"(data(12, "",))"),
            0, RF_EX_FORM_HABITS);
        form.press(keys);
        form.type(typed);
        form.press("Tab");
        // Other messages may come as well; one of them has to quote the word.
        EXPECT_THAT(form.messages, testing::Contains(quoting(seen))) << style;
    }
}

// A new card is full of empty fields, and each of them can be had back empty.
TEST(Choosing, EscLeavesNothingOfWhatWasGivenUp) {
    constexpr const char* kPets = R"(values="Dog~tD/Cat~tC/")";
    // Each of the `ways` is a list of keys that starts a change without leaving the field. Some go
    // through the list or the calendar, others type or turn a button.
    struct Case {
        const char* type;
        std::string style;
        const char* values;
        std::vector<const char*> ways;
    };
    const Case cases[] = {
        {"char(1)", "ddlb.allowedit=no", kPets, {"F4, Down", "F4, Down, Down", "Alt+Down, Down", "D", "D, X"}},
        {"char(1)", "ddlb.allowedit=no ddlb.required=yes", kPets, {"F4, Down", "D"}},
        {"char(1)", "ddlb.allowedit=yes ddlb.validation=yes", kPets, {"F4, Down", "D"}},
        {"char(1)", "radiobuttons.columns=2", kPets, {"Right", "Right, Right", "C", "Space"}},
        {"char(1)", R"(checkbox.text="Dog" checkbox.on="D" checkbox.off="C")", "", {"Space", "Space, Space"}},
        {"date", R"(editmask.mask="yyyy-mm-dd" editmask.ddcalendar=yes)", "", {"2, 0", "F4, Down, Return"}},
        {"decimal(2)", R"(editmask.mask="#,##0.00" editmask.required=yes)", "", {"2, 0"}},
        {"char(9)", R"(editmask.mask="##-##")", "", {"2, 0"}},
    };
    for (const auto& [type, style, values, ways] : cases)
        for (const std::string before : {"null", "first"})
            for (const char* way : ways) {
                SCOPED_TRACE(style + ", " + before + ": " + way);
                // The comparisons need std::string, since two plain literals would be compared by
                // address. Dates and numbers stand without quotes in the data, texts with them.
                // The "C" is the code of Cat and also the one of the box that is off.
                const std::string first = type == std::string("date")         ? "2026-03-14"
                                          : type == std::string("decimal(2)") ? "1.5"
                                          : type == std::string("char(9)")    ? "\"1234\""
                                                                              : "\"C\"";
                Form form(formOf({{"f", type, style, values}, {"z"}},
                                 "data(" + first + R"(, "",) )" + button("new", 11, "header", 200)),
                          0, RF_EX_FORM_HABITS);
                // Alt+N is the button's key and leads to a new card. The other round stays on the
                // card that came with the data.
                if (before == "null")
                    form.press("Alt+N");
                // The row is asked for, as it depends on the round, and the item is read before
                // any key changes it.
                const int row = form.currentRow();
                const std::string item = form.item(row, 1);
                form.press(way);
                form.wait();
                // Ways like "F4, Down" have chosen nothing with Return yet, so there may be a list
                // to close as well as a change to give up.
                form.press("Escape, Escape");
                EXPECT_EQ(form.item(row, 1), item);
                // Leaving the field is the second chance for something given up to be stored after
                // all, so the item is compared again.
                form.press("Tab");
                EXPECT_EQ(form.item(row, 1), item);
                EXPECT_THAT(form.messages, testing::IsEmpty());
                // The row as a whole is asked about here, by column 0. A new card has to be at 2
                // still and the one from the data at 0, as if no key had been pressed.
                EXPECT_EQ(rfGetItemStatus(form.window, row, 0, RF_PRIMARY), before == "null" ? 2 : 0)
                    << "nothing is left to be saved";
            }
}

// PostgreSQL gives "yes " for the "yes" of a char(4).
TEST(Choosing, ACodeIsItsTextWithoutTheBlanksThatADatabaseAdds) {
    TestDatabase database(TestDatabaseKind::postgres);
    database.run(
        u"CREATE TABLE members (id integer primary key, a char(4), b char(4), c char(4), d char(4), e char(4));"
        u"INSERT INTO members VALUES (1, 'yes', 'yes', 'yes', 'yes', 'yes')");
    // The window gets only the bare pointer below. As the transaction is declared before the form,
    // it is destroyed after it.
    const std::unique_ptr<CVTransaction> transaction = database.connect();
    constexpr const char* kWords = R"(values="Paid~tyes/Open~tno/")";
    // The fields stand in the order of the SELECT that is inserted below: a to e, then id as the
    // key.
    std::u16string definition = formOf({{"a", "char(4)", R"(checkbox.text="Paid" checkbox.on="yes" checkbox.off="no")"},
                                        {"b", "char(4)", "radiobuttons.columns=2", kWords},
                                        {"c", "char(4)", "ddlb.allowedit=no", kWords},
                                        {"d", "char(4)", "edit.codetable=yes", kWords},
                                        {"e", "char(4)", R"(editmask.mask="x" editmask.codetable=yes)", kWords},
                                        {"id", "long", "", "key=yes"}},
                                       "");
    // The two settings go to the end of the table's part, just before its closing bracket. If
    // formOf() wrote that place in another way, find() would give npos and insert() would throw.
    definition.insert(definition.find(u") column(band"),
                      u"retrieve=\"SELECT a, b, c, d, e, id FROM members\" update=\"members\"");
    Form form(definition, 0, RF_EX_FORM_HABITS);
    rfSetTrans(form.window, transaction.get());
    ASSERT_EQ(rfRetrieve(form.window, nullptr, 0), 1);
    // All that follows relies on the added blank being there, so the test stops here if it is not.
    ASSERT_EQ(form.item(1, 1), "yes ");
    // These three are looked up by their code: "yes " has to find the entry for "yes".
    EXPECT_EQ(form.describe(u"evaluate('lookupdisplay(b) + lookupdisplay(c) + lookupdisplay(d)', 1)"), "PaidPaidPaid");
    const std::string page = form.describe(u"rowframe.data.html");
    // Splitting gives one piece more than there are marks, so 3 pieces mean two of them: the box
    // and one radio button. The string_view matters, since a bare literal would bring its closing
    // null into the search.
    EXPECT_EQ(std::ranges::distance(std::views::split(page, std::string_view("CHECKED"))), 3) << page;
    form.press("Tab");
    // The buttons count from 0, so this is Paid.
    EXPECT_EQ(form.control().chosenRadioButton(), 0);
    for (int column = 3; column <= 5; ++column) {
        form.press("Tab");
        EXPECT_EQ(form.edited(), "Paid") << column;
    }
    // Four steps lead back from the fifth column to the box. Space turns it off and on again, and
    // what is then stored is the code of the definition, without the blank.
    form.press("Shift+Tab, Shift+Tab, Shift+Tab, Shift+Tab, Space, Space");
    EXPECT_EQ(form.item(1, 1), "yes");
    EXPECT_EQ(rfUpdate(form.window), 0);
    // Committed first, so that the query below finds the row whichever connection it uses.
    ShrDbCommit(*transaction);
    EXPECT_EQ(database.query(u"SELECT a FROM members WHERE a = 'yes'"), "yes \n");
}

TEST(Choosing, AFirstLetterChoosesARadioButtonAndATextThatRunsOnNone) {
    // The item starts as Male. One "m" goes on to the next entry with that letter, Mixed, and a
    // second one comes round to Male again. Longer texts are compared as a whole: "not kn" finds
    // Not known although Neutered comes first, and "Never bites" starts like Neutered but fits
    // nothing in the end, so Male stays.
    for (const auto& [typed, stored] :
         std::initializer_list<std::pair<const char16_t*, const char*>>{{u"f", "F"},
                                                                        {u"neu", "N"},
                                                                        {u"m", "X"},
                                                                        {u"mm", "M"},
                                                                        {u"not kn", "U"},
                                                                        {u"Allergic to penicillin", "M"},
                                                                        {u"Never bites", "M"},
                                                                        {u"f ", "F"}}) {
        Form form(formOf({{"sex", "char(1)", "radiobuttons.columns=5",
                           R"(values="Male~tM/Female~tF/Neutered~tN/Not known~tU/Mixed~tX/")"},
                          {"z"}},
                         R"(data("M", "",))"),
                  0, RF_EX_FORM_HABITS);
        form.type(typed);
        // There is no Tab before this: a radio button stores its choice at once.
        EXPECT_EQ(form.item(1, 1), stored) << ShrToUtf8(typed);
    }
}

// The & marks the letter that works with Alt, as does the accelerator of the note. The size of the
// first row is null, so no button is chosen there at the start.
const std::u16string kChoices =
    formOf({{"paid", "char(1)", R"(checkbox.text="&Paid" checkbox.on="Y" checkbox.off="N")"},
            {"size", "char(1)", "radiobuttons.columns=2", R"(values="&S~ts/&L~tl/")"},
            {"note", "char(9)", R"(accelerator="n")"}},
           R"(data("N", null, "", "Y", "s", "",))");

TEST(Choices, TakeKeysMnemonicsAndClicks) {
    Form form(kChoices);
    // Space turns N into Y. From null, the first Right chooses S and the second L.
    form.press("Space, Tab, Right, Right");
    EXPECT_EQ(form.item(1, 1) + form.item(1, 2), "Yl");
    // Alt+N only goes to the note. From there Alt+P turns the box back to N and Alt+S chooses S,
    // so both work from another field.
    form.press("Alt+N, Alt+P, Alt+S");
    EXPECT_EQ(form.item(1, 1) + form.item(1, 2), "Ns");
    form.click(cell(2, 1));
    // With 60 as its x the click lands on the second button, L.
    form.click(cell(2, 2, 60));
    EXPECT_EQ(form.item(2, 1) + form.item(2, 2), "Nl");
    // With both events answered by 1 the box keeps its N, and the refusal does not hold anybody
    // there: Tab still gets to the second column.
    form.answers[RF_ITEM_CHANGING] = form.answers[RF_ITEM_REFUSED] = 1;
    form.click(cell(1, 1));
    form.press("Tab");
    EXPECT_EQ(form.item(1, 1), "N");
    EXPECT_EQ(form.at(), At(1, 2));
}

TEST(Choices, ADragOverBoxesTurnsNone) {
    Form form(kChoices, 0, RF_EX_FORM_HABITS);
    // Pressed on the box of row 1 and let go on that of row 2: both keep what they had. The plain
    // click afterwards shows that the broken-off one has left nothing behind.
    form.send(RF_WM_LBUTTONDOWN, 1, RF_PAIR(cell(1, 1).x, cell(1, 1).y));
    form.send(RF_WM_LBUTTONUP, 0, RF_PAIR(cell(2, 1).x, cell(2, 1).y));
    EXPECT_EQ(form.item(1, 1) + form.item(2, 1), "NY");
    form.click(cell(1, 1));
    EXPECT_EQ(form.item(1, 1), "Y");
}

TEST(Choices, ABoxWhoseRowGoesWhileTheButtonIsDownTurnsNoOther) {
    Form form(kChoices, 0, RF_EX_FORM_HABITS);
    // Read before the deletion, because row 2 becomes row 1 by it and lies under the mouse when
    // the button is let go.
    const std::string next = form.item(2, 1);
    form.pressMouse(Form::kWindow, cell(1, 1));
    form.instance->report->DeleteRow(1);
    form.releaseMouse(Form::kWindow, cell(1, 1));
    EXPECT_EQ(form.item(1, 1), next);
}

TEST(Choices, EscTakesBackWhatTheArrowsChoseUntilTheItemIsLeft) {
    Form form(kChoices);
    // Down and Tab lead to the size of row 2, which is s. Right makes it l and Esc brings back the
    // s. In the second round Tab leaves the item in between, so the l is settled and Esc no longer
    // undoes it.
    form.press("Down, Tab, Right, Escape");
    EXPECT_EQ(form.item(2, 2), "s");
    form.press("Right, Tab, Shift+Tab, Escape");
    EXPECT_EQ(form.item(2, 2), "l");
}

} // namespace
