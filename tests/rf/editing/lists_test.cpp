/*
 * Tests how a field with a list of words stores the code behind the chosen word, first for lists
 * written into the column definition, then for lists read from a second report. A test typically
 * builds a Form or HostedReport from a definition, sends it keys, clicks or messages, and compares
 * the stored item, the shown word and whether the list is open. The database tests share a fixture
 * whose open() has to run before rows or words are checked. RF_EX_FORM_HABITS changes what keys
 * mean: with it, Down on a closed list goes to the next row, without it Down changes the value.
 */
#include "include/rowframe/files.h"
#include "rf/api/assembly.h"
#include "rf/api/entry.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/objects/columns/drop_down_report.h"
#include "rf/engine/report/host/host_settings.h"
#include "rf/engine/report/rowframe.h"
#include "tests/rf/editing/form.h"
#include "tests/support/test_database.h"

#include <fstream>

namespace {

// An entry is a word, ~t and its code, closed by a slash, so the codes run D, E, G, H, P. Searches
// by letters below rely on three words beginning with G, two of them with Ge, and on one that
// begins with digits.
constexpr const char* kCountries = R"(values="Germany~tD/Estonia~tE/Georgia~tG/Greece~tH/50% off~tP/")";

std::u16string listForm(const std::string& style) {
    return formOf({{"land", "char(20)", style, kCountries}, {"b"}}, R"(data("E", "", "D", "",))");
}

TEST(DropDownList, IsChosenFromByKeys) {
    // The cases start on E. Up, Up reaches D and stays there, as the list does not wrap round.
    // Letters are joined while they fit, so "ger" ends on Germany; "gg" begins no word, and the
    // repeated letter steps from Georgia to Greece, which stores H. The case with "q" shows that
    // neither an unknown letter nor Shift alone changes the value.
    for (const auto& [keys, typed, stored] : {std::tuple{"Down", u"", "G"},
                                              {"Up, Up", u"", "D"},
                                              {"F4, Down, Down, F4", u"", "H"},
                                              {"Shift", u"ger", "D"},
                                              {"Shift", u"gg", "H"},
                                              {"Shift", u"q", "E"}}) {
        Form form(listForm("ddlb.allowedit=no"));
        EXPECT_EQ(form.edited(), "Estonia");
        form.press(keys);
        form.type(typed);
        EXPECT_EQ(form.item(1, 1), stored) << keys << ShrToUtf8(typed);
        EXPECT_FALSE(form.isListOpen());
    }
}

// With these habits the arrow keys belong to the rows until F4 or Alt+Down opens the list. Down,
// Down ends in row 3 with the data untouched. F4, Down, Return stores G but stays in row 1,
// because the first Return only confirms the choice and the second one moves on. Alt+Up closes the
// list again, so the Down after it goes to row 2.
TEST(DropDownList, TakesKeysOnlyWhileItIsOpenWhereTheHostWantsThat) {
    struct {
        const char *keys, *stored;
        At at;
    } cases[] = {
        {"Down, Down", "E D E", {3, 1}},          {"Down, Up", "E D E", {1, 1}},
        {"F4, Down, Return", "G D E", {1, 1}},    {"F4, Down, Return, Return", "G D E", {2, 1}},
        {"Alt+Down, Down, Tab", "G D E", {1, 2}}, {"Alt+Down, Alt+Up, Down", "E D E", {2, 1}},
    };
    for (const char* style : {"ddlb.allowedit=no", "ddlb.allowedit=yes"})
        for (const auto& [keys, stored, at] : cases) {
            Form form(formOf({{"land", "char(20)", style, kCountries}, {"b"}}, R"(data("E", "", "D", "", "E", "",))"),
                      0, RF_EX_FORM_HABITS);
            form.press(keys);
            EXPECT_EQ(form.rows(), stored) << style << ": " << keys;
            EXPECT_EQ(form.at(), at) << style << ": " << keys;
            EXPECT_FALSE(form.isListOpen());
        }
}

// Escape must take back what the host wrote together with the choice, and one Ctrl+Z must undo
// both. After F4, Down, Return the pair b and 9b is confirmed, so a later Escape comes back to it,
// and only Ctrl+Z goes back to a and 1.
TEST(DropDownList, WhatTheHostHasSetForAChoiceGoesWithIt) {
    struct {
        const char *keys, *row;
    } const cases[] = {
        {"F4, Down, Down, Return", "c|9c"},
        {"F4, Down, Down, Escape", "a|1"},
        {"F4, Down, Return, F4, Down, Escape", "b|9b"},
        {"F4, Down, Return, F4, Down, Escape, Ctrl+Z", "a|1"},
        {"F4, Down, Down, Return, Ctrl+Z", "a|1"},
    };
    for (const auto& [keys, row] : cases) {
        Form form(formOf({{"article", "char(9)", "ddlb.allowedit=no", R"(values="A~ta/B~tb/C~tc/")"}, {"price"}},
                         R"(data("a", "1",))"),
                  0, RF_EX_FORM_HABITS);
        form.during = [&](int event, const int64_t* arguments) {
            // The third argument is the text of the choice, so code c makes the price 9c. It is
            // written from inside the event, while the choice is still under way.
            if (event == RF_ITEM_CHANGING && arguments[4] == 0)
                rfSetItemString(form.window, 1, 2, (u"9" + ShrFromUtf8(textArgument(arguments[2]))).c_str());
        };
        form.press(keys);
        EXPECT_EQ(form.item(1, 1) + "|" + form.item(1, 2), row) << keys;
    }
}

TEST(DropDownList, EscapeTakesBackWhatWasNotConfirmed) {
    // Escape goes back to the last confirmed value. Closing the list with F4 confirms, and so does
    // leaving the field with Tab, which is why these two cases keep G. Escape in the open list, or
    // right after Down on the closed one, restores E.
    for (const auto& [keys, stored] : {std::pair{"F4, Down, Down, Escape", "E"},
                                       {"F4, Down, Escape, Tab", "E"},
                                       {"F4, Down, F4, Escape", "G"},
                                       {"Down, Escape", "E"},
                                       {"Down, Tab, Shift+Tab, Escape", "G"}}) {
        Form form(listForm("ddlb.allowedit=no"));
        form.press(keys);
        EXPECT_EQ(form.item(1, 1), stored) << keys;
        EXPECT_FALSE(form.isListOpen());
    }
}

// From a save on the database has the choice, so Esc never goes back behind it.
TEST(DropDownList, EscapeComesBackToWhatWasSavedMeanwhile) {
    struct {
        std::string look;
        const char* next;
    } const looks[] = {{"ddlb.allowedit=no", "Down"}, {"radiobuttons.columns=5", "Right"}};
    for (const auto& [look, next] : looks) {
        Form form(formOf({{"land", "char(20)", look, kCountries}}, R"(data("E",))"), 0, RF_EX_FORM_HABITS);
        const bool isList = look.starts_with("ddlb");
        // Both calls have to reach a new value. The list is moved on by a letter, from Estonia to
        // Georgia and then further, because with these habits Down on a closed list is a move
        // between rows.
        const auto goOn = [&] { isList ? form.type(u"g") : form.press(next); };
        goOn();
        const std::string saved = form.item(1, 1);
        EXPECT_NE(saved, "E") << look;
        // This takes the place of a save: the current value becomes the one that Escape returns
        // to, and back there the row must count as unmodified.
        form.instance->report->ResetUpdate();
        goOn();
        EXPECT_NE(form.item(1, 1), saved) << look;
        form.press("Escape");
        EXPECT_EQ(form.item(1, 1), saved) << look;
        EXPECT_EQ(form.send(RFM_MODIFIEDCOUNT), 0) << look;
    }
}

TEST(DropDownList, AWordThatItHasNotChangesNoOtherItem) {
    Form form(formOf({{"land", "char(20)", "ddlb.allowedit=no", kCountries},
                      {"next", "char(20)", "ddlb.allowedit=no", kCountries}},
                     R"(data("E", "D",))"),
              0, RF_EX_FORM_HABITS);
    // "50" finds "50% off", so the first column holds P, and Tab confirms it. In the second column
    // Backspace and an x, which begins no word, must leave D, and Escape there must not reach back
    // to the first column.
    form.type(u"50");
    form.press("Tab, Backspace");
    form.type(u"x");
    form.press("Escape");
    EXPECT_EQ(form.describe(u"rowframe.data"), "P\tD");
}

// The way from Small to Medium passes the long word, for which the field has to grow. If that
// closed the list, the second Down would go to row 2 instead of reaching Medium.
TEST(DropDownList, StaysOpenWhileItsFieldGrows) {
    Form form(formOf({{"size", "char(1)", "ddlb.allowedit=no height.autosize=yes",
                       R"(values="Small~ts/Larger than most people need~tl/Medium~tm/")"}},
                     R"(data("s", "s",))"),
              0, RF_EX_FORM_HABITS);
    form.press("F4, Down, Down, Return");
    EXPECT_EQ(form.rows(), "m s");
    EXPECT_EQ(form.at(), At(1, 1));
}

TEST(DropDownList, ShowsTheBeginningOfALongWord) {
    Form form(listForm("ddlb.allowedit=no"));
    form.press("Down");
    EXPECT_EQ(form.control().editor().field().selection(), CVSelection());
}

TEST(DropDownList, IsChosenFromByMouseAndLeavesTheKeysWithTheEditor) {
    Form form(listForm("ddlb.sorted=yes"));
    form.click(cell(2, 1));
    ASSERT_TRUE(form.isListOpen());
    EXPECT_THAT(form.events(), testing::Not(testing::Contains(RF_FOCUS_LOST)));
    // The point lies below row 2 on the top entry of the list. With ddlb.sorted=yes that is "50%
    // off", as digits sort before letters, so P is stored and not the D of Germany, which the
    // definition has first.
    form.click({30, 66});
    EXPECT_EQ(form.item(2, 1), "P");
    EXPECT_FALSE(form.isListOpen());
    form.press("Alt+Down");
    EXPECT_TRUE(form.isListOpen());
    form.click(cell(1, 2));
    EXPECT_FALSE(form.isListOpen());
    form.answers[RF_DROP_DOWN_OPENING] = 1;
    form.click(cell(1, 1));
    EXPECT_FALSE(form.isListOpen());
}

TEST(DropDownList, IsWorkedByMessages) {
    Form form(listForm("ddlb.allowedit=no"));
    const auto list = [&](uint32_t message, int64_t first, int64_t second) {
        return rfSendMessage(RFWindow(form.toEditor(RF_EM_GETLIST)), message, first, second);
    };
    form.toEditor(RF_WM_LBUTTONDOWN, 1, RF_PAIR(5, 5));
    ASSERT_TRUE(form.isListOpen());
    // Pressing at height 2 selects index 0, and dragging to 200 with the button held selects index
    // 4, the last of five entries. The release ends the choice; its effects are checked only after
    // wait().
    list(RF_WM_LBUTTONDOWN, 1, RF_PAIR(5, 2));
    EXPECT_EQ(list(RFLBM_GETCURSEL, 0, 0), 0);
    list(RF_WM_MOUSEMOVE, 1, RF_PAIR(5, 200));
    EXPECT_EQ(list(RFLBM_GETCURSEL, 0, 0), 4);
    list(RF_WM_LBUTTONUP, 0, RF_PAIR(5, 200));
    form.wait();
    EXPECT_FALSE(form.isListOpen());
    EXPECT_EQ(form.item(1, 1), "P");
}

TEST(DropDownList, FiltersCompletesAndValidates) {
    Form form(listForm("ddlb.allowedit=yes ddlb.autocompletemode=suggestappend ddlb.validation=yes"));
    const auto list = [&](uint32_t message) {
        return rfWinProcListbox(RFWindow(form.toEditor(RF_EM_GETLIST)), message, 0, 0);
    };
    // Two words begin with "ge", so the list counts 2, and the first of them completes the text to
    // Germany. The o that follows replaces the added "rmany", which makes "geo", fits only Georgia
    // and stores G.
    form.type(u"ge");
    EXPECT_TRUE(form.isListOpen());
    EXPECT_EQ(list(RFLBM_GETCOUNT), 2);
    EXPECT_EQ(form.edited(), "Germany");
    form.type(u"o");
    form.press("Tab");
    EXPECT_EQ(form.item(1, 1), "G");
    // The count of 5 in the next list field shows that the filter of the previous search is gone.
    form.press("Tab");
    EXPECT_EQ(list(RFLBM_GETCOUNT), 5);
    form.type(u"Mars\t");
    EXPECT_THAT(form.messages, ElementsAre(testing::HasSubstr("already exists in the dropdown")));
}

TEST(DropDownList, AWordThatIsAlsoAnotherCodeStoresItsOwn) {
    // Word 1 has code 2, and word 2 has code 3. Typed text has to be read as a word first, so 2
    // stores 3 and not the code 2 that it also is.
    Form form(formOf({{"a", "long", "ddlb.allowedit=yes", R"(values="1~t2/2~t3/")"}, {"b"}}, R"(data(2, "",))"));
    form.type(u"2\t");
    EXPECT_EQ(form.item(1, 1), "3");
}

TEST(DropDownList, ACodeMeansItsValueHoweverItIsWritten) {
    struct Case {
        const char *type, *codes, *data, *stored;
    };
    // Codes are compared by value: 0.5 has to find 0.50 and .5, and midnight of a day has to find
    // the bare date. Comparing texts would show the raw value instead of half. A doubled slash is
    // a slash inside a code, so 12//31//26/ is the single code 12/31/26, stored as 12/31/2026.
    for (const Case& c : {Case{"number", "half~t0.50/one~t1/", "0.5", "1"},
                          {"decimal(2)", "half~t.5/one~t1.0/", "0.5", "1"},
                          {"date", "half~t2026-06-30/one~t12//31//26/", "2026-06-30", "12/31/2026"},
                          {"datetime", "half~t2026-06-30/one~t2026-12-31/", "2026-06-30 00:00:00", "12/31/2026"}}) {
        for (const char* style : {"ddlb.allowedit=yes", "edit.codetable=yes edit.autoselect=yes"}) {
            Form form(formOf({{"a", c.type, style, "values=\"" + std::string(c.codes) + "\""}, {"b"}},
                             "data(" + std::string(c.data) + R"(, "",))"));
            EXPECT_EQ(form.edited(), "half") << c.type << style;
            form.type(u"one\t");
            EXPECT_EQ(form.item(1, 1), c.stored) << c.type << style;
        }
    }
}

TEST(Lists, ColumnsHaveTheirWordsWhateverShowsThem) {
    std::u16string error;
    // Here hidden stands in no band and plain is shown by an ordinary edit, yet both must know
    // their words. The value 7 has no entry and comes out as itself, while null! gives null a word
    // of its own. Sorting by words gives ant, none, zoo for the codes 2, null, 1.
    const auto instance = rfCompile(uR"(release 25;
table(column=(type=long name=radio dbname="r" values="zoo	1/ant	2/") column=(type=long name=plain dbname="p" values="zoo	1/ant	2/")
      column=(type=long name=hidden dbname="h" values="zoo	1/ant	2/none	null!/"))
column(band=detail id=1 x="0" y="0" width="9" height="9" radiobuttons.columns=1)
column(band=detail id=2 x="0" y="0" width="9" height="9" edit.limit=0)
data(1, 1, 1, 2, 2, 2, 7, 7, null))",
                                    error);
    ASSERT_TRUE(instance) << ShrToUtf8(error);
    const auto shown = [&](const std::u16string& column) {
        std::u16string words;
        for (const char16_t* row : {u"1", u"2", u"3"})
            words += rfInstanceDescribe(*instance, u"evaluate('lookupdisplay(" + column + u")', " + row + u")") + u" ";
        return ShrToUtf8(words);
    };
    EXPECT_EQ(shown(u"radio"), "zoo ant 7 ");
    EXPECT_EQ(shown(u"plain"), "zoo ant 7 ");
    EXPECT_EQ(shown(u"hidden"), "zoo ant none ");
    EXPECT_EQ(instance->report->SetSort(u"lookupdisplay(hidden) A"), 1);
    EXPECT_EQ(instance->report->Sort(), 1);
    EXPECT_EQ(shown(u"hidden"), "ant none zoo ");
    for (const char16_t* word : {u"ant", u"zoo"}) { // the second finds its row among those that were filtered out
        instance->report->SetFilter(u"lookupdisplay(radio) = '" + std::u16string(word) + u"'");
        instance->report->filterRows();
        EXPECT_EQ(instance->report->RowCount(), 1);
    }
}

// Fixture with an SQLite database and a folder that serves as report library. Bath is there twice,
// under 2 and 3, so a word alone does not settle the code, and the home 9 has no town, so it is
// shown as 9. The members at the end are initialised before the constructor body uses them.
class DropDownReport : public testing::Test {
protected:
    DropDownReport() {
        std::filesystem::create_directories(folder);
        database.run(u"CREATE TABLE towns (id INTEGER, town TEXT); CREATE TABLE people (name TEXT, home INTEGER);"
                     u"INSERT INTO towns VALUES (1, 'Ayr'), (2, 'Bath'), (3, 'Bath'), (4, 'O''Cork ~');"
                     u"INSERT INTO people VALUES ('Ann', 2), ('Bob', 9)");
        write("towns", formOf({{"id", "long"}, {"town"}}, ""), "SELECT id, town FROM towns");
    }
    ~DropDownReport() override { std::filesystem::remove_all(folder); }

    // Inserts the select before the parenthesis that closes the table part. The definition must
    // contain the searched text, or insert() throws because of the position npos. The select is
    // not escaped, so it must have no double quote.
    static std::u16string withSelect(std::u16string definition, const std::string& select) {
        return definition.insert(definition.find(u") column(band"), ShrFromUtf8("retrieve=\"" + select + "\""));
    }
    void write(const std::string& name, const std::u16string& definition, const std::string& select) {
        std::ofstream(folder / (name + ".srf")) << ShrToUtf8(withSelect(definition, select));
    }
    // The select has home before name, in the order of the columns. The raw string needs the
    // delimiter srf, because the expression contains a parenthesis followed by a quote, which
    // would end a plain one.
    static std::u16string people(const std::string& style, const std::string& name = "towns") {
        return withSelect(
            formOf(
                {{"home", "long",
                  "ddrf.name=" + name + " ddrf.displaycolumn=town ddrf.datacolumn=id ddrf.percentwidth=220 " + style},
                 {"name"}},
                R"srf(compute(name=shown band=detail expression="lookupdisplay(home)" x="300" y="0" width="50" height="9"))srf"),
            "SELECT home, name FROM people");
    }
    // Library and transaction must be set before the retrieve, which reads the list as well as the
    // rows. Pass -1 where the retrieve is expected to fail. A failed ASSERT leaves only this
    // method, not the test that called it.
    void open(const HostedReport& form, int rows = 2) {
        const std::u16string library = folder.u16string();
        const char16_t* libraries[] = {library.c_str()};
        rfSetLibrary(form.instance, libraries, 1);
        rfSetTrans(form.window, transaction.get());
        ASSERT_EQ(rfRetrieve(form.window, nullptr, 0), rows);
    }
    static std::string shown(const HostedReport& form) {
        return form.describe(u"evaluate('lookupdisplay(home)', 1) evaluate('lookupdisplay(home)', 2)");
    }

    // Must stay ahead of transaction, which is made from it, so that it is created first and
    // destroyed after it.
    TestDatabase database{TestDatabaseKind::sqlite};
    const std::unique_ptr<CVTransaction> transaction = database.connect();
    const std::filesystem::path folder = testing::TempDir() + "drop_downs_" + std::to_string(getpid());
};

TEST_F(DropDownReport, ShowsItsWordsAlsoWithoutAWindowAndFollowsItsRows) {
    HostedReport store(people(""));
    open(store);
    EXPECT_EQ(shown(store), "Bath\n9");
    const auto child = RFWindow(store.send(RFM_GETCHILDHWND, 0, address(u"Home")));
    EXPECT_EQ(rfSendMessage(child, RFM_MATCHDROPDOWN, 0, address(u"TOWNS")), 1);
    // A change in the child's rows shows in the words of its owner without a new retrieve. Once
    // the child is destroyed there is nothing to look up, and the code 2 is shown.
    rfSetItemString(child, 2, 2, u"Bristol");
    EXPECT_EQ(shown(store), "Bristol\n9");
    rfDestroyWindow(child);
    EXPECT_EQ(shown(store), "2\n9");
}

TEST_F(DropDownReport, IsAsFreshAsTheRowsThatItExplains) {
    HostedReport store(people("")), other(people(""));
    open(other);
    open(store);
    ASSERT_EQ(store.instance->report->ShareData(*other.instance), 0);
    ASSERT_TRUE(ShrDbExecuteImmediate(*transaction, u"INSERT INTO towns VALUES (9, 'York')"));
    EXPECT_EQ(rfRetrieve(store.window, nullptr, 0), 2);
    EXPECT_EQ(shown(store), "Bath\nYork");
    EXPECT_EQ(shown(other), "Bath\nYork");
    ASSERT_TRUE(ShrDbExecuteImmediate(*transaction, u"INSERT INTO towns VALUES (5, 'Zennor')"));
    ASSERT_TRUE(ShrDbExecuteImmediate(*transaction, u"UPDATE people SET home = 5 WHERE name = 'Ann'"));
    // Reading one row anew needs its table and key. Town 5 is new as well, so Zennor can appear
    // only if the list is read again along with the row.
    store.modify(u"rowframe.table.updatetable='people' name.key=yes");
    EXPECT_EQ(store.send(RFM_RESELECTROW, 0, 1), 1);
    EXPECT_EQ(shown(store), "Zennor\nYork") << "one row was read anew";
    ASSERT_TRUE(ShrDbExecuteImmediate(*transaction, u"DROP TABLE towns"));
    EXPECT_EQ(rfRetrieve(store.window, nullptr, 0), -1);
    EXPECT_EQ(shown(store), "Zennor\nYork") << "the old rows stay, and so do their words";
}

TEST_F(DropDownReport, FailsTheRetrieveThatNeedsIt) {
    write("towns", formOf({{"id", "long"}, {"town"}}, ""), "SELECT id, nowhere FROM towns");
    HostedReport store(people(""));
    std::string reason;
    store.during = [&](int event, const int64_t* arguments) {
        if (event == RF_DB_ERROR)
            reason += textArgument(arguments[1]);
    };
    open(store, -1);
    EXPECT_THAT(reason, testing::HasSubstr("Select Error: no such column: nowhere"));
    EXPECT_THAT(ShrToUtf8(rfGetFailure()),
                testing::HasSubstr("The list towns cannot be read: Select Error: no such column"));
}

TEST_F(DropDownReport, IsReadBeforeItsWordsAreWritten) {
    write("villages", formOf({{"town"}, {"id", "long"}}, ""), "SELECT town, id FROM villages");
    HostedReport store(people(""));
    open(store);
    // Changes only the name, so the new list is still unread when the PDF is asked for. As there
    // is no table villages yet, saving fails and must leave no file. After the rename the same
    // call reads the list and succeeds.
    store.modify(u"home.ddrf.name='villages'");
    const std::filesystem::path file = folder / "people.pdf";
    EXPECT_EQ(rfSaveAs(store.window, file.u16string().c_str(), RF_SAVE_PDF, 0), RF_FAILED);
    EXPECT_FALSE(std::filesystem::exists(file));
    ASSERT_TRUE(ShrDbExecuteImmediate(*transaction, u"ALTER TABLE towns RENAME TO villages"));
    EXPECT_EQ(rfSaveAs(store.window, file.u16string().c_str(), RF_SAVE_PDF, 0), 1);
    EXPECT_EQ(shown(store), "Bath\n9");
}

TEST_F(DropDownReport, FindsItsPicturesThroughTheHostOfItsOwner) {
    HostedReport store(people(""));
    open(store);
    static std::u16string asked;
    store.instance->states.of<RFHostSettings>().resolveResource =
        RFResourceCallback([](const char16_t* name, char16_t*, int32_t, uint8_t, void*) {
            asked = name;
            return 0;
        });
    const auto child = RFWindow(store.send(RFM_GETCHILDHWND, 0, address(u"Home")));
    rfReportOfHandle(child)->report->ResolveResourceName(u"flag.png");
    EXPECT_EQ(asked, u"flag.png");
}

TEST_F(DropDownReport, StoresTheValueOfThePickedRowAmongEqualWords) {
    Form form(people(""));
    open(form);
    form.press("Down");
    EXPECT_EQ(form.item(1, 1), "3");
    EXPECT_EQ(form.edited(), "Bath");
    form.click(cell(1, 1));
    ASSERT_TRUE(form.isListOpen());
    form.click({30, 40 + 20 + 10});
    EXPECT_EQ(form.item(1, 1), "1");
    EXPECT_FALSE(form.isListOpen());
}

TEST_F(DropDownReport, KeepsTheRowThatWasChosenAmongEqualWordsAndAsksForAnotherOne) {
    Form form(people("ddrf.allowedit=yes"), 0, RF_EX_FORM_HABITS);
    open(form);
    rfSetItemLong(form.window, 1, 1, std::to_array<int32_t>({3}).data());
    // Backspace makes "Bat" of the word, and h completes it again. Two rows match, but the one
    // chosen before, id 3, is kept. In row 2 the old value 9 is neither of them, so Bath is
    // ambiguous there, and 9 stays.
    form.press("F2, Backspace");
    form.type(u"h\n");
    EXPECT_EQ(form.item(1, 1), "3");
    form.type(u"Bath\n");
    EXPECT_THAT(form.messages, ElementsAre(testing::HasSubstr("Choose one in the list")));
    EXPECT_EQ(form.item(2, 1), "9");
}

TEST_F(DropDownReport, IsChosenFromByItsNumbersOnlyWherePeopleSeeThem) {
    // An id can be typed only where the list shows its column. Where it is hidden, 4 is an unknown
    // word, the item stays 2 and a message appears. Ayr is accepted either way.
    for (const auto& [look, typed, stored] : {std::tuple{R"(visible="0")", u"4", "2"},
                                              {R"(visible="0")", u"Ayr", "1"},
                                              {R"(visible="1")", u"4", "4"},
                                              {R"(visible="1")", u"Ayr", "1"}})
        for (const char* style : {"ddrf.allowedit=no", "ddrf.allowedit=yes",
                                  "ddrf.allowedit=yes ddrf.autocompletemode=suggestappend ddrf.validation=yes"}) {
            write("towns", formOf({{"id", "long", look}, {"town"}}, ""), "SELECT id, town FROM towns");
            Form form(people(style), 0, RF_EX_FORM_HABITS);
            open(form);
            form.press("Ctrl+A");
            form.type(typed);
            form.press("Tab");
            EXPECT_EQ(form.item(1, 1), stored) << look << ShrToUtf8(typed) << style;
            EXPECT_EQ(form.messages.empty(), std::string_view(stored) != "2");
        }
}

TEST_F(DropDownReport, IsLeftAsItWasByAnUnknownWordAndTakesWhatOneSees) {
    Form form(people(""), 0, RF_EX_FORM_HABITS);
    open(form);
    // The first letters fit Ayr, but the whole word fits nothing, so the item must be 2 and not
    // the 1 passed on the way.
    form.type(u"Aylesbury");
    EXPECT_EQ(form.item(1, 1), "2");
    form.press("F4, Up");
    EXPECT_EQ(form.edited(), "Ayr");
    form.click(cell(1, 2));
    EXPECT_FALSE(form.isListOpen());
    EXPECT_EQ(form.item(1, 1), "1");
}

TEST_F(DropDownReport, TakesAnythingAsASearchAndKeepsItsOwnFilter) {
    Form form(people("ddrf.allowedit=yes ddrf.autocompletemode=suggest"));
    open(form);
    const auto child = RFWindow(form.send(RFM_GETCHILDHWND, 0, address(u"home")));
    rfModify(child, u"rowframe.table.filter='id > 1'");
    rfSendMessage(child, RFM_FILTER, 0, 0);
    // The text is looked for anywhere in the word, regardless of case: a finds both Baths, 'c
    // finds O'Cork ~. Ayr is missing because the list's own filter has removed it. Quotes, tildes
    // and wildcards count as plain characters, so the text with "or 1=1" must not become part of
    // the filter expression.
    for (const auto& [typed, rows] :
         {std::pair{u"a", 2}, {u"'c", 1}, {u"~", 1}, {u"~' or 1=1 or '", 0}, {u"%", 0}, {u"_!", 0}}) {
        form.type(typed);
        EXPECT_EQ(rfRowCount(child, RF_PRIMARY), rows) << ShrToUtf8(typed);
        EXPECT_EQ(shown(form), "Bath\n9");
        form.press("Escape");
        EXPECT_EQ(rfRowCount(child, RF_PRIMARY), 3);
    }
    EXPECT_THAT(form.messages, testing::IsEmpty());
    form.type(u"Ayr\t");
    EXPECT_EQ(form.item(1, 1), "1");
}

TEST_F(DropDownReport, TheHostMayNameTheRowThatATextMeans) {
    Form form(people("ddrf.allowedit=yes"));
    open(form);
    rfSetCurrentText(form.window, u"Bath");
    EXPECT_EQ(form.send(RFM_ACCEPTTEXT, 0, 3), 1);
    EXPECT_EQ(form.item(1, 1), "3");
}

TEST_F(DropDownReport, AFilterTakesChoicesAndNoWords) {
    Form form(people("ddrf.allowedit=no"));
    open(form);
    const std::string before = shown(form);
    // No town passes this filter, so nothing is left to choose, but stored codes must still find
    // their words among the rows filtered out.
    rfSetFilter(RFWindow(form.send(RFM_GETCHILDHWND, 0, address(u"home"))), u"id > 99");
    EXPECT_EQ(shown(form), before);
}

TEST_F(DropDownReport, ValidatesByItsFilteredRowsToo) {
    Form form(people("ddrf.allowedit=yes ddrf.validation=yes"));
    open(form);
    rfSetFilter(RFWindow(form.send(RFM_GETCHILDHWND, 0, address(u"home"))), u"id > 1");
    // There is no town 8, so this input is refused and the same cell is typed into again. Town 1
    // is filtered out but exists, so it is accepted without a second message.
    form.press("Ctrl+A");
    form.type(u"8\t");
    form.press("Ctrl+A");
    form.type(u"1\t");
    EXPECT_EQ(form.messages.size(), 1u);
    EXPECT_EQ(form.item(1, 1), "1");
}

TEST_F(DropDownReport, KeepsItsOrderThroughASearch) {
    Form form(people("ddrf.allowedit=yes ddrf.autocompletemode=suggest"));
    open(form);
    // The search filters the list and Escape lifts that again. Had the rows come back in another
    // order, Down would not give 3 and 4, nor Up, Up, Up lead from 4 to 1.
    form.type(u"ba");
    form.press("Escape, Down");
    EXPECT_EQ(form.item(1, 1), "3");
    form.press("Down");
    EXPECT_EQ(form.item(1, 1), "4");
    form.press("Up, Up, Up");
    EXPECT_EQ(form.item(1, 1), "1");
}

TEST_F(DropDownReport, LimitsWhatIsTypedBesideItsWords) {
    Form form(withSelect(formOf({{"home", "char(20)",
                                  "ddrf.name=towns ddrf.displaycolumn=town ddrf.datacolumn=town ddrf.allowedit=yes "
                                  "ddrf.limit=4"},
                                 {"name"}},
                                ""),
                         "SELECT name, name FROM people"),
              0, RF_EX_FORM_HABITS);
    open(form);
    // Leeds is not in the list, so the limit of 4 applies to its 5 letters. O'Cork ~ is longer
    // still, but as a word of the list it is accepted.
    form.type(u"Leeds\t");
    EXPECT_THAT(form.messages, ElementsAre(testing::HasSubstr("It has 5 letters, and there is room for 4.")));
    EXPECT_EQ(form.item(1, 1), "Ann");
    form.press("Ctrl+A");
    form.type(u"O'Cork ~\t");
    EXPECT_EQ(form.item(1, 1), "O'Cork ~");
}

TEST_F(DropDownReport, MayBeMissingNameItselfOrEndWhileItIsOpen) {
    // The id column of this list names the list itself, so following lists of lists has to end
    // somewhere.
    write("circle",
          formOf({{"id", "long", "ddrf.name=circle ddrf.displaycolumn=town ddrf.datacolumn=id"}, {"town"}}, ""),
          "SELECT id, town FROM towns");
    for (const char* name : {"missing", "circle", "towns"}) {
        Form form(people("", name));
        open(form);
        form.press("F4");
        // Takes the child away right after F4 has asked for its list. The keys that follow must
        // leave the 2 in place.
        rfDestroyWindow(RFWindow(form.send(RFM_GETCHILDHWND, 0, address(u"home"))));
        form.press("Down, A, F4, Tab");
        EXPECT_EQ(form.item(1, 1), "2") << name;
    }
}

// Else the list of a request would stay empty. Older hosts fill it themselves.
TEST(Lists, AreReadAlsoWhenARequestMakesThem) {
    for (const auto& [habits, isRead] : {std::pair(int(RF_EX_FORM_HABITS), "yes"), {0, "no"}}) {
        Form form(formOf({{"a", "long"}}, ""), 0, uint32_t(habits));
        form.modify(u"a.ddrf.name=others");
        EXPECT_EQ(form.describe(u"a.ddrf.autoretrieve"), isRead);
    }
}

} // namespace
