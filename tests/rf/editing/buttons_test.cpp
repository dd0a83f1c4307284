/*
 * Pushes the action buttons of report windows by mouse, by Alt and a letter and by Tab and Return,
 * and checks the rows, the messages and the database afterwards. Each test builds a definition
 * with formOf and button, opens it in a Form and, where rows come from a table, hands the window a
 * connection to a temporary SQLite database. The action number given to button decides what a push
 * does. Answers for message boxes and dialogs must be set before the key that opens them, since
 * that key press returns only after the box is closed. The AnyButton tests share a fixture whose
 * single button is given a new action for each push.
 */
#include "platform/desktop/clipboard.h"
#include "tests/rf/editing/form.h"
#include "tests/support/own_commands.h"
#include "tests/support/test_database.h"

#include <filesystem>

namespace {

// Three rows of three columns. form.rows() shows the first column, so they read "a d g" at first.
constexpr const char* kRows = R"(data("a", "b", "c", "d", "e", "f", "g", "h", "i",))";

// The button stands in the detail band, so there is one in each row, and a push must delete the
// row it stands in. With tabsequence=40 it comes after the three columns: Down goes to row 2,
// three Tabs reach its button and Return deletes "d".
TEST(Buttons, ActOnTheirOwnRowHoweverTheyArePushed) {
    Form form(formOf({{"a"}, {"b"}, {"c"}}, kRows + button("drop", 10, "detail", 260, "tabsequence=40")));
    form.press("Down, Tab, Tab, Tab, Return");
    EXPECT_EQ(form.rows(), "a g");
    // Pressing the mouse on the button and letting it go elsewhere is no push.
    form.drag({280, 30}, {280, 100});
    // An answer other than 0 to the clicking event forbids the action. That is why only one
    // clicked event is counted below, the one from Return.
    form.answers[RF_BUTTON_CLICKING] = 5;
    form.click({280, 30});
    EXPECT_EQ(form.rows(), "a g");
    EXPECT_THAT(form.events(), testing::Contains(RF_BUTTON_CLICKED).Times(1));
    form.answers.clear();
    // The host inserts a row above while the push is under way, so "g" moves from row 2 to row 3.
    // The push must still delete "g" and not the row that now has number 2, which leaves "null a".
    form.during = [&](int event, const int64_t*) {
        if (event == RF_BUTTON_CLICKING)
            rfInsertRow(form.window, 1);
    };
    form.click({280, 50});
    EXPECT_EQ(form.rows(), "null a");
    // Room for three letters and the terminating zero, so "drop" is cut to "dro".
    char16_t name[4];
    EXPECT_EQ(form.send(RFM_GETLASTTEXT, 4, address(name)), 2);
    EXPECT_EQ(ShrToUtf8(name), "dro");
}

// Goes through a whole round of work: retrieve the row 1, delete it, add another one and save.
// Until the save succeeds the table must keep its 1.
TEST(Buttons, RetrieveInsertDeleteAndCommitOrKeepTheChanges) {
    TestDatabase database(TestDatabaseKind::sqlite);
    database.run(u"CREATE TABLE t (n INTEGER); INSERT INTO t VALUES (1)");
    const auto transaction = database.connect();
    std::u16string definition = formOf({{"n", "long", "", "key=yes"}},
                                       button("load", 2, "header", 0) + button("add", 11, "header", 60) +
                                           button("drop", 10, "header", 120) + button("save", 13, "header", 180));
    // The text goes in before the parenthesis that closes just ahead of the first band column, so
    // these settings belong to the part that this parenthesis ends. The other tests with a
    // database do the same.
    definition.insert(definition.find(u") column(band"), uR"(retrieve="SELECT n FROM t" update="t" updatewhere=0)");
    Form form(definition);
    rfSetTrans(form.window, transaction.get());
    form.click({20, 10});
    form.press("Alt+D");
    form.click({80, 10});
    // "x" is no number, so the save stops at the edit with one message and does not even send the
    // deletion. After Backspace and "2" the deletion and the new row are saved together.
    form.type(u"x");
    form.press("Alt+S");
    EXPECT_EQ(form.messages.size(), 1u);
    EXPECT_EQ(database.query(u"SELECT n FROM t"), "1\n");
    form.press("Backspace");
    form.type(u"2");
    form.click({200, 10});
    EXPECT_EQ(database.query(u"SELECT n FROM t"), "2\n");
    EXPECT_EQ(form.send(RFM_MODIFIEDCOUNT), 0);
}

// While the report is read-only, neither adding nor deleting does anything. The same click on
// "drop" works as soon as the setting is lifted, which shows that the click did hit the button
// before.
TEST(Buttons, LeaveTheRowsOfAReadOnlyReportAlone) {
    Form form(
        formOf({{"a"}}, "data(\"a\", \"b\",) " + button("add", 11, "header", 60) + button("drop", 10, "header", 120)),
        0, RF_EX_FORM_HABITS);
    form.modify(u"rowframe.readonly=yes");
    form.click({80, 10});
    form.click({140, 10});
    EXPECT_EQ(form.rows(), "a b");
    form.modify(u"rowframe.readonly=no");
    form.click({140, 10});
    EXPECT_EQ(form.rows(), "b");
}

// The order refers to shipper 1, so the database refuses the DELETE statement itself. The user
// reads a sentence about other records instead of only the database's own words.
TEST(Buttons, WhoDeletesWhatOthersBelongToReadsSo) {
    TestDatabase database(TestDatabaseKind::sqlite);
    database.run(u"CREATE TABLE shippers (n INTEGER PRIMARY KEY); INSERT INTO shippers VALUES (1);"
                 u"CREATE TABLE orders (shipper INTEGER REFERENCES shippers); INSERT INTO orders VALUES (1)");
    const auto transaction = database.connect();
    std::u16string definition =
        formOf({{"n", "long", "", "key=yes"}},
               button("load", 2, "header", 0) + button("drop", 10, "header", 120) + button("save", 13, "header", 180));
    definition.insert(definition.find(u") column(band"),
                      uR"(retrieve="SELECT n FROM shippers" update="shippers" updatewhere=0)");
    Form form(definition);
    rfSetTrans(form.window, transaction.get());
    form.press("Alt+L, Alt+D, Alt+S");
    EXPECT_THAT(form.messages, ElementsAre(testing::HasSubstr("Other records belong to it")));
}

TEST(Buttons, TellTheHostWhyACommitWasRefused) {
    TestDatabase database(TestDatabaseKind::sqlite);
    // The reference is deferred, so the DELETE goes through and only the COMMIT fails. This is a
    // different path from the test above, where the statement fails.
    database.run(u"CREATE TABLE t (n INTEGER PRIMARY KEY); INSERT INTO t VALUES (1);"
                 u"CREATE TABLE u (n INTEGER REFERENCES t DEFERRABLE INITIALLY DEFERRED); INSERT INTO u VALUES (1)");
    const auto transaction = database.connect();
    std::u16string definition =
        formOf({{"n", "long", "", "key=yes"}},
               button("load", 2, "header", 0) + button("drop", 10, "header", 120) + button("save", 13, "header", 180));
    definition.insert(definition.find(u") column(band"), uR"(retrieve="SELECT n FROM t" update="t" updatewhere=0)");
    Form form(definition);
    rfSetTrans(form.window, transaction.get());
    form.press("Alt+L, Alt+D");
    // The events up to here are fetched and dropped, so that the error counted below comes from
    // the save.
    form.events();
    form.press("Alt+S");
    EXPECT_THAT(form.events(), testing::Contains(RF_DB_ERROR).Times(1));
    EXPECT_THAT(form.messages, ElementsAre(testing::HasSubstr("FOREIGN KEY constraint failed")));
    // The deletion is still pending after the refused commit, so the row is neither lost to the
    // form nor gone from the table.
    EXPECT_EQ(form.send(RFM_DELETEDCOUNT), 1);
    EXPECT_EQ(database.query(u"SELECT n FROM t"), "1\n");
}

// Only pages are turned as quickly as somebody can click.
TEST(Buttons, ADoubleClickPressesThemOnce) {
    // The letters a to y, as the loop stops before z: 25 rows.
    std::string data;
    for (char name = 'a'; name < 'z'; ++name)
        data += std::string("\"") + name + "\", ";
    // Action 10 deletes one row (24), 11 and 12 add one (26), and 4 turns a page and leaves 25. A
    // first of 0 means that the current row is not checked. One page leads from row 1 to 10, as in
    // RetrievesAndTurnsPages, so a double click that counts as two leads to 19.
    for (const auto& [action, rows, first] : {std::tuple{10, 24, 0}, {11, 26, 0}, {12, 26, 0}, {4, 25, 19}}) {
        Form form(formOf({{"a"}}, "data(" + data + ") " + button("do", action, "header", 100)), 0, RF_EX_FORM_HABITS);
        form.doubleClick(Form::kWindow, {120, 10});
        EXPECT_EQ(rfRowCount(form.window, RF_PRIMARY), rows) << action;
        if (first > 0) {
            EXPECT_EQ(form.currentRow(), first) << action;
        }
    }
}

// Searching needs a select: only rows that it retrieves can be found.
std::u16string searchForm(const FormColumn& column, const std::string& rest) {
    std::u16string text = formOf({column}, rest + button("find", 18, "header", 100));
    return text.insert(text.find(u") column(band"), uR"(retrieve="SELECT a FROM t")");
}

// Adding a record while the search form is open must leave the search form first. Otherwise "y"
// would be typed as a criterion and not into the new row that follows "x".
TEST(Buttons, ANewRecordOfAFormIsNoCriterion) {
    Form form(searchForm({"a"}, R"(data("x",) )" + button("new", 11, "header", 160)), 0, RF_EX_FORM_HABITS);
    form.press("Alt+F");
    EXPECT_EQ(form.describe(u"rowframe.querymode"), "yes");
    form.press("Alt+N");
    form.type(u"y");
    form.press("Up");
    EXPECT_EQ(form.describe(u"rowframe.querymode"), "no");
    EXPECT_EQ(form.rows(), "x y");
}

// With the argument that they were asked for, and only when something else is looked for.
TEST(Buttons, AFormFindsItsRowsWhenTheSearchFormIsLeft) {
    TestDatabase database(TestDatabaseKind::sqlite);
    database.run(u"CREATE TABLE t (a INTEGER); INSERT INTO t VALUES (1), (2), (3), (4)");
    const auto transaction = database.connect();
    std::u16string definition =
        formOf({{"a", "long"}}, button("find", 18, "header", 100) + button("clear", 20, "header", 160));
    // The argument :least is 1 throughout, so 1 is never among the rows. Every later search has to
    // use this value again, although only the first rfRetrieve passes it.
    definition.insert(definition.find(u") column(band"),
                      uR"(retrieve="SELECT a FROM t WHERE a > :least" arguments=(("least", number)))");
    Form form(definition, 0, RF_EX_FORM_HABITS);
    rfSetTrans(form.window, transaction.get());
    const char16_t* const least[] = {u"1"};
    ASSERT_EQ(rfRetrieve(form.window, least, 1), 3);
    // The first Alt+F opens the search form and the second one leaves it, which retrieves with the
    // criterion: of 2, 3 and 4 only 2 and 3 are below 4.
    form.press("Alt+F");
    form.type(u"< 4");
    form.press("Alt+F");
    EXPECT_EQ(form.rows(), "2 3");
    form.press("Alt+C");
    EXPECT_EQ(form.rows(), "2 3 4");
    form.press("Alt+F");
    form.type(u"< 4");
    // Goes back into the search form with the criterion still set. Clearing must throw away the
    // "x" as well, without complaining that it is no number, then leave the search form and bring
    // back all three rows.
    form.press("Alt+F, Alt+F");
    form.type(u"x"); // no number
    form.press("Alt+C");
    EXPECT_EQ(form.rows(), "2 3 4");
    form.press("Alt+F");
    form.type(u"< 4");
    form.press("Alt+F");
    // The table is emptied behind the form's back. Opening and leaving the search form with an
    // unchanged criterion must not retrieve, so 2 and 3 stay; a retrieve would show no rows.
    database.run(u"DELETE FROM t");
    form.press("Alt+F, Alt+F");
    EXPECT_EQ(form.rows(), "2 3");
    EXPECT_THAT(form.messages, testing::IsEmpty());
}

// Both labels begin with D. The message names the two buttons, and nothing is deleted. A hidden
// button no longer counts, so once "drop" is invisible the same key pushes "delete" and only "y"
// is left.
TEST(Buttons, ALetterOfTwoButtonsPressesNeither) {
    Form form(
        formOf({{"a"}}, R"(data("x", "y",) )" + button("delete", 10, "header", 60) + button("drop", 10, "header", 120)),
        0, RF_EX_FORM_HABITS);
    form.press("Alt+D");
    EXPECT_THAT(form.messages, ElementsAre(testing::HasSubstr("delete, drop")));
    form.modify(u"drop.visible=0");
    form.press("Alt+D");
    EXPECT_EQ(form.rows(), "y");
}

// Typing "So" opens the list with South. Leaving the search form must close it, or the Down that
// follows would move within the list and could change a record instead of going to the next one.
// Both records hold N, so a changed one would show.
TEST(Buttons, NoListOfACriterionStaysOpenOverARecord) {
    Form form(searchForm({"a", "char(20)", "ddlb.allowedit=yes ddlb.autocompletemode=suggestappend",
                          R"(values="North~tN/South~tS/")"},
                         R"(data("N", "N",) )"),
              0, RF_EX_FORM_HABITS);
    form.press("Alt+F");
    form.type(u"So");
    EXPECT_TRUE(form.isListOpen());
    form.press("Alt+F, Down"); // to the next record
    EXPECT_EQ(form.at(), At(2, 1));
    EXPECT_EQ(form.rows(), "N N");
}

// A push first accepts the text that is still in the edit. If the text is not valid, the action
// does not take place.
TEST(Buttons, TakeTheTextJustTypedAlong) {
    Form form(formOf({{"a"}, {"n", "long"}},
                     R"(data("old", 1) )" + button("view", 16, "header", 60) + button("sort", 8, "header", 120)));
    form.type(u"new");
    form.press("Alt+V");
    EXPECT_EQ(form.describe(u"rowframe.print.preview"), "yes");
    EXPECT_EQ(form.item(1, 1), "new");
    form.modify(u"rowframe.print.preview=no");
    // "x" is not valid in the number column n. Both buttons are refused with a message each, the
    // preview stays off and the cursor stays in the item that has to be corrected.
    form.press("Tab");
    form.type(u"x");
    form.press("Alt+V, Alt+S");
    EXPECT_EQ(form.messages.size(), 2u);
    EXPECT_EQ(form.describe(u"rowframe.print.preview"), "no");
    EXPECT_EQ(form.at(), At(1, 2));
}

// Retrieving replaces the rows, so it asks first if anything would be lost. The first Alt+L finds
// nothing changed and brings up no message.
TEST(Buttons, ARetrieveTakesNothingAwayThatIsNotSaved) {
    TestDatabase database(TestDatabaseKind::sqlite);
    database.run(u"CREATE TABLE t (n INTEGER); INSERT INTO t VALUES (1)");
    const auto transaction = database.connect();
    std::u16string definition = formOf({{"n", "long", "", "key=yes"}}, button("load", 2, "header", 0));
    definition.insert(definition.find(u") column(band"), uR"(retrieve="SELECT n FROM t" update="t")");
    Form form(definition);
    rfSetTrans(form.window, transaction.get());
    form.press("Alt+L");
    EXPECT_TRUE(form.messages.empty());
    // The 7 is still in the edit when Alt+L is pressed, and yet it counts as a changed row.
    form.type(u"7");
    form.press("Alt+L"); // whoever only presses Enter then keeps everything
    EXPECT_EQ(form.edited(), "7");
    EXPECT_EQ(form.messages.back(), "1 changed row is not saved.");
    // Alt+W in the box lets the retrieve go on without saving, and the 1 from the table replaces
    // the 7.
    form.inNextMessageBox([&] { form.press("Alt+W"); });
    form.press("Alt+L");
    EXPECT_EQ(form.edited(), "1");
}

TEST(Buttons, ARetrieveOffersToSaveFirst) {
    TestDatabase database(TestDatabaseKind::sqlite);
    // The CHECK lets 7 pass and refuses 12, so the test can have one save that succeeds and one
    // that fails.
    database.run(u"CREATE TABLE t (id INTEGER PRIMARY KEY, n INTEGER CHECK (n < 10)); INSERT INTO t VALUES (1, 1)");
    const auto transaction = database.connect();
    std::u16string definition = formOf({{"id", "long", "", "key=yes"}, {"n", "long"}},
                                       button("load", 2, "header", 0) + button("save", 13, "header", 60));
    definition.insert(definition.find(u") column(band"), uR"(retrieve="SELECT id, n FROM t" update="t")");
    Form form(definition, 0, RF_EX_FORM_HABITS);
    rfSetTrans(form.window, transaction.get());
    form.instance->report->Retrieve();
    form.type(u"\t7");
    // Alt+S answers the box, so the save runs before the retrieve. The query shows that 7 has
    // reached the table and was not just read back into the form.
    form.inNextMessageBox([&] { form.press("Alt+S"); });
    form.press("Alt+L");
    EXPECT_EQ(database.query(u"SELECT n FROM t"), "7\n");
    // Here the save fails. The retrieve must then not take place, because it would replace the 12
    // with the 7 from the table.
    form.type(u"12");
    form.inNextMessageBox([&] { form.press("Alt+S"); });
    form.press("Alt+L"); // what is refused stays
    EXPECT_EQ(form.item(1, 2), "12");
}

// In a window with the habits of forms.
TEST(Buttons, WhatIsSavedIsNoLongerTakenBackByKeys) {
    // Runs once with a plain edit and once with an edit mask, as both have to forget what was
    // typed before a save.
    for (const char* mask : {"", "editmask.mask=\"##0\""}) {
        TestDatabase database(TestDatabaseKind::sqlite);
        database.run(u"CREATE TABLE t (id INTEGER PRIMARY KEY, n INTEGER); INSERT INTO t VALUES (1, 1)");
        const auto transaction = database.connect();
        std::u16string definition =
            formOf({{"id", "long", "", "key=yes"}, {"n", "long", mask}}, button("save", 13, "header", 0));
        definition.insert(definition.find(u") column(band"), uR"(retrieve="SELECT id, n FROM t" update="t")");
        Form form(definition, 0, RF_EX_FORM_HABITS);
        rfSetTrans(form.window, transaction.get());
        form.instance->report->Retrieve();
        form.type(u"\t7\n");
        EXPECT_EQ(form.edited(), "7");
        // Before the save, Ctrl+Z takes back the accepted 7 and restores the 1.
        form.press("Ctrl+Z");
        EXPECT_EQ(form.edited(), "1");
        form.press("Ctrl+A");
        form.type(u"8\n");
        // After the save there is nothing left to take back, so the 8 stays. The second save would
        // write an older value into the table if Ctrl+Z had brought one back.
        form.press("Alt+S, Ctrl+Z");
        EXPECT_EQ(form.edited(), "8");
        form.press("Alt+S");
        EXPECT_EQ(database.query(u"SELECT n FROM t"), "8\n");
    }
}

// Here the host updates and commits by itself. A deletion can be taken back as long as the host
// has not called rfClearOriginalValues, which tells the form that everything is saved.
TEST(Buttons, ADeletedRowComesBackWhenTheHostHasRolledItsDeletionBack) {
    TestDatabase database(TestDatabaseKind::sqlite);
    database.run(u"CREATE TABLE t (id INTEGER PRIMARY KEY, n INTEGER); INSERT INTO t VALUES (1, 1), (2, 2)");
    const auto transaction = database.connect();
    std::u16string definition =
        formOf({{"id", "long", "", "key=yes"}, {"n", "long"}}, button("delete", 10, "header", 180));
    definition.insert(definition.find(u") column(band"), uR"(retrieve="SELECT id, n FROM t ORDER BY id" update="t")");
    Form form(definition, 0, RF_EX_FORM_HABITS);
    rfSetTrans(form.window, transaction.get());
    ASSERT_EQ(form.instance->report->Retrieve(), 2);
    // Tab leads to n, and Enter after the 7 goes on to row 2. The deletions below therefore
    // concern row 2.
    form.type(u"\t7\n");
    ASSERT_EQ(form.send(RFM_UPDATE, 0, 1), 0);
    ASSERT_TRUE(ShrDbCommit(*transaction));
    rfClearOriginalValues(form.window);

    form.press("Alt+D");
    ASSERT_EQ(form.send(RFM_UPDATE, 0, 1), 0);
    // The deletion was sent to the database but rolled back, and rfClearOriginalValues is not
    // called. The form still keeps the row as deleted, so Ctrl+Z brings it back and no deletion is
    // pending any more.
    ASSERT_TRUE(ShrDbRollback(*transaction));
    form.press("Ctrl+Z");
    EXPECT_EQ(form.describe(u"rowframe.data"), "1\t7\r\n2\t2");
    EXPECT_EQ(form.send(RFM_DELETEDCOUNT), 0);

    form.press("Alt+D");
    ASSERT_EQ(form.send(RFM_UPDATE, 0, 1), 0);
    // This time the deletion is committed and the form is told. Ctrl+Z brings back neither the row
    // nor the value that n had before the 7.
    ASSERT_TRUE(ShrDbCommit(*transaction));
    rfClearOriginalValues(form.window);
    form.press("Ctrl+Z"); // it is saved
    EXPECT_EQ(form.describe(u"rowframe.data"), "1\t7");
}

TEST(Buttons, OnlyNewRowsNeedTheirRequiredValuesAndOnlyThoseThatCanBeTyped) {
    TestDatabase database(TestDatabaseKind::sqlite);
    // Both rows already have no name although the column requires one. Changing their town must
    // not force anybody to fill it in.
    database.run(u"CREATE TABLE t (n INTEGER PRIMARY KEY, name TEXT, town TEXT);"
                 u"INSERT INTO t VALUES (1, NULL, 'A'), (2, NULL, 'B')");
    std::u16string definition = formOf({{"n", "long", "edit.required=yes", "key=yes identity=yes"},
                                        {"name", "char(9)", "edit.required=yes edit.nilisnull=yes"},
                                        {"town", "char(9)"}},
                                       button("add", 11, "header", 60) + button("save", 13, "header", 180));
    definition.insert(definition.find(u") column(band"), uR"(retrieve="SELECT * FROM t" update="t")");
    Form form(definition, 0, RF_EX_FORM_HABITS);
    // With tabsequence 0 nobody can type into n, and the database assigns it. So its required
    // setting must not hold up a new row, which gets number 3 in the end.
    form.modify(u"n.tabsequence=0");
    // No transaction is handed over here; the report gets a login and connects by itself.
    form.instance->report->table->connection.login = database.login();
    form.instance->report->Retrieve();
    // The cursor starts in name, as n is left out of the tab order, so one Tab leads to the town
    // of row 2.
    form.press("Down, Tab");
    form.type(u"C\n");
    form.press("Alt+S");
    EXPECT_THAT(form.messages, ElementsAre());
    EXPECT_EQ(database.query(u"SELECT * FROM t"), "1|null|A\n2|null|C\n");
    // The new row has a town but no name. The save is refused, and the cursor goes to the name of
    // row 3, so the user can fill it in at once.
    form.press("Alt+A, Tab");
    form.type(u"D\n");
    form.press("Alt+S");
    EXPECT_THAT(form.messages, ElementsAre("Value required for this item.\n\"name\" must not be empty."));
    EXPECT_EQ(form.at(), At(3, 2));
    // The tab in the clipboard separates two items, so pasting into name also fills the town next
    // to it.
    cvSetClipboardText(u"Di\tD");
    form.press("Ctrl+V");
    form.press("Alt+S");
    EXPECT_EQ(database.query(u"SELECT * FROM t"), "1|null|A\n2|null|C\n3|Di|D\n");
}

// An initial value of a colon and a name takes the value of the retrieve argument with that name.
// Only "purchase" is an argument here, so a new line gets 5, while ":what" is kept as plain text.
TEST(Buttons, ANewLineBelongsToTheOrderThatItsReportShows) {
    TestDatabase database(TestDatabaseKind::sqlite);
    database.run(u"CREATE TABLE lines (id INTEGER PRIMARY KEY, purchase INTEGER, what TEXT);"
                 u"INSERT INTO lines VALUES (1, 5, 'pen'), (2, 6, 'ink')");
    const auto transaction = database.connect();
    std::u16string definition = formOf({{"id", "long", "", "key=yes"},
                                        {"purchase", "long", "", "initial=\":purchase\""},
                                        {"what", "char(9)", "", "initial=\":what\""}}, // no argument, but a text
                                       button("add", 11, "header", 60));
    definition.insert(definition.find(u") column(band"),
                      uR"(retrieve="SELECT * FROM lines WHERE purchase = :purchase" arguments=(("purchase", number)))");
    Form form(definition);
    rfSetTrans(form.window, transaction.get());
    const char16_t* const values[] = {u"5"};
    // The message carries the address of this struct as a number, so the struct and the values it
    // points to must live until send returns.
    const RFRetrieveArgs arguments{values, 1};
    EXPECT_EQ(form.send(RFM_RETRIEVE, 0, std::bit_cast<int64_t>(&arguments)), 1);
    form.press("Alt+A");
    EXPECT_EQ(form.item(2, 2), "5");
    EXPECT_EQ(form.item(2, 3), ":what");
    // After the reset the form shows no order, so the 5 of the last retrieve must not be used
    // again and the new row has null there.
    form.send(RFM_RESET);
    form.press("Alt+A");
    EXPECT_EQ(form.item(1, 2), "null") << "the rows of that order are gone";
}

TEST(Buttons, PrintingWithoutAPrinterSaysSo) {
    const OwnCommands commands;
    // Stands in for the system's lpstat: called with -e it lists one printer, Desk, and otherwise
    // it prints nothing. The result does not depend on the printers of the machine that runs the
    // test.
    commands.set("lpstat", "[ $1 != -e ] || echo Desk");
    Form form(formOf({{"a"}}, kRows + button("print", 15, "header", 60), "print.printername=\"none\""));
    form.press("Alt+P");
    EXPECT_THAT(form.messages, ElementsAre("There is no printer \"none\"."));
}

// Without rows the detail band is not shown, and neither is the button "more" in it, so its letter
// does nothing. The button in the header can be pushed by its letter even then.
TEST(Buttons, TheFirstRowIsAddedByKey) {
    Form form(formOf({{"n", "long"}}, button("add", 11, "header", 60) + button("more", 11, "detail", 120)));
    form.press("Alt+M");
    EXPECT_EQ(rfRowCount(form.window, RF_PRIMARY), 0) << "nobody sees that button";
    form.press("Alt+A");
    EXPECT_EQ(rfRowCount(form.window, RF_PRIMARY), 1);
}

// Saving stops at the first required item that is empty, puts the cursor there and writes nothing.
// The check box and the radio buttons have no required setting, so they are saved as null.
TEST(Buttons, SavingAsksForTheRequiredValuesOfNewRows) {
    TestDatabase database(TestDatabaseKind::sqlite);
    database.run(u"CREATE TABLE t (n INTEGER, name TEXT, paid TEXT, post TEXT)");
    const auto transaction = database.connect();
    std::u16string definition =
        formOf({{"n", "long", "", "key=yes"},
                {"name", "char(9)", "edit.required=yes edit.nilisnull=yes"},
                {"paid", "char(1)", R"(checkbox.text="" checkbox.on="Y" checkbox.off="N")"}, // nobody asks for these
                {"post", "char(1)", "radiobuttons.columns=2", R"(values="Post~tP/Express~tE/")"}},
               button("add", 11, "header", 60) + button("save", 13, "header", 180));
    definition.insert(definition.find(u") column(band"), uR"(retrieve="SELECT * FROM t" update="t")");
    Form form(definition);
    rfSetTrans(form.window, transaction.get());
    form.press("Alt+A");
    form.type(u"1");
    form.press("Alt+S");
    EXPECT_THAT(form.messages, ElementsAre("Value required for this item."));
    EXPECT_EQ(form.at(), At(1, 2));
    EXPECT_EQ(database.query(u"SELECT count(*) FROM t"), "0\n");
    form.type(u"Bo");
    form.press("Alt+S");
    EXPECT_EQ(database.query(u"SELECT * FROM t"), "1|Bo|null|null\n");
}

// There is no save button here; the host sets the items, updates and commits. The rule holds all
// the same: rfUpdate fails with RF_FAILURE_RULE until the new row has a name.
TEST(Buttons, ARequiredValueIsAskedForWhoeverOwnsTheTransaction) {
    TestDatabase database(TestDatabaseKind::sqlite);
    database.run(u"CREATE TABLE t (n INTEGER PRIMARY KEY, name TEXT, town TEXT)");
    const auto transaction = database.connect();
    std::u16string definition = formOf({{"n", "long", "", "key=yes identity=yes"},
                                        {"name", "char(9)", "edit.required=yes edit.nilisnull=yes"},
                                        {"town", "char(9)"}},
                                       button("add", 11, "header", 60));
    definition.insert(definition.find(u") column(band"), uR"(retrieve="SELECT * FROM t" update="t")");
    Form form(definition, 0, RF_EX_FORM_HABITS);
    rfSetTrans(form.window, transaction.get());
    form.press("Alt+A");
    ASSERT_EQ(rfSetItemText(form.window, 1, 3, u"A"), 0);
    EXPECT_EQ(rfUpdate(form.window), -1);
    EXPECT_EQ(rfGetFailureKind(), RF_FAILURE_RULE) << ShrToUtf8(rfGetFailure());
    ASSERT_EQ(rfSetItemText(form.window, 1, 2, u"Bo"), 0);
    EXPECT_EQ(rfUpdate(form.window), 0) << ShrToUtf8(rfGetFailure());
    EXPECT_TRUE(ShrDbCommit(*transaction));
    EXPECT_EQ(database.query(u"SELECT * FROM t"), "1|Bo|A\n");
}

// Thirty numbers in a database, and a report on them whose one button does whatever it is told.
class AnyButton : public testing::Test {
protected:
    AnyButton() {
        // The recursive part adds 1 as long as n is below 30, which gives the numbers 1 to 30.
        database.run(
            u"CREATE TABLE t (n INTEGER); WITH RECURSIVE c(n) AS (SELECT 1 UNION SELECT n + 1 FROM c WHERE n < 30) "
            u"INSERT INTO t SELECT n FROM c");
        transaction = database.connect();
        rfSetTrans(form.window, transaction.get());
        // The second argument of the clicked event holds the result of the action. It is stored in
        // the fixture so that push can return it.
        form.during = [&](int event, const int64_t* arguments) {
            if (event == RF_BUTTON_CLICKED)
                result = int(arguments[1]);
        };
    }

    static std::u16string definition() {
        std::u16string text = formOf({{"n", "long", "", "key=yes"}}, button("go", 0, "header", 100));
        return text.insert(text.find(u") column(band"), uR"(retrieve="SELECT n FROM t" update="t" updatewhere=0)");
    }

    // What the host is told.
    int push(int action) {
        // The flag for a modified definition is reset along with setting the action. If it is set
        // after the push, the push itself has changed the definition.
        form.modify((u"go.action='" + ShrIntegerText(action) + u"' rowframe.syntax.modified=no").c_str());
        // Marks that no clicked event has come yet. If it is still there after the letter, the
        // mouse is tried, and if neither is reported, push returns it.
        result = kNotTold;
        form.press("Alt+G");
        if (result == kNotTold) // letters need rows
            form.click({120, 10});
        return result;
    }

    // Must differ from every result an action is expected to give here, among them -1 for a failed
    // save.
    static constexpr int kNotTold = -99;
    // The order of these members matters: they are destroyed from the last to the first, so the
    // form goes before the transaction it uses, and the transaction before its database.
    TestDatabase database{TestDatabaseKind::sqlite};
    std::unique_ptr<CVTransaction> transaction;
    Form form{definition()};
    int result = 0;
};

// Each retrieve tells the host about every row, and the push returns the number of rows.
TEST_F(AnyButton, RetrievesAndTurnsPages) {
    EXPECT_EQ(push(1), 30);
    EXPECT_THAT(form.events(), testing::Contains(RF_RETRIEVE_ROW).Times(30));
    EXPECT_EQ(push(2), 30);
    // Each entry gives the action, the result and the current row afterwards. The result of
    // turning pages is the first row shown: a page has 9 rows, so 4 leads from 1 to 10, 5 leads
    // back, and 7 shows 22 to 30 with 30 as the current row. The actions 0 and 99 move nothing and
    // return 0.
    for (const auto& [action, top, row] :
         {std::tuple{4, 10, 10}, {5, 1, 1}, {7, 22, 30}, {6, 1, 1}, {0, 0, 1}, {99, 0, 1}}) {
        EXPECT_EQ(push(action), top) << action;
        EXPECT_EQ(form.currentRow(), row) << action;
    }
}

TEST_F(AnyButton, InsertsBeforeTheCurrentRowAndCancelRollsBack) {
    push(2);
    // Leads to row 3. Action 12 inserts before it and returns 3, the number of the new row.
    form.press("Down, Down");
    EXPECT_EQ(push(12), 3);
    form.type(u"77");
    // Action 11 adds at the end instead: after 31 rows the new one is number 32. Action 10 deletes
    // it again.
    EXPECT_EQ(push(11), 32);
    EXPECT_EQ(push(10), 0);
    // Writes the 77 into the open transaction without committing. Action 3 rolls it back;
    // otherwise the same connection would retrieve 31 rows.
    EXPECT_EQ(rfUpdate(form.window), 0);
    EXPECT_EQ(push(3), 0);
    EXPECT_EQ(push(2), 30);
}

TEST_F(AnyButton, AFailedUpdateKeepsTheChangesForTheNextTry) {
    // The index is created after the rows are there, and it makes the second 99 fail.
    database.run(u"CREATE UNIQUE INDEX once ON t (n)");
    push(2);
    // Enter goes from row 1 to row 2, so both get a 99. The second one fails and nothing is
    // committed, which is why the highest number is still 30.
    form.type(u"99\n99");
    EXPECT_EQ(push(13), -1);
    EXPECT_EQ(database.query(u"SELECT max(n) FROM t"), "30\n");
    form.press("Ctrl+A");
    // Only row 2 is corrected. Row 1 must still count as changed after the failed try, or its 99
    // would be missing from the table now.
    form.type(u"98");
    EXPECT_EQ(push(13), 1);
    EXPECT_EQ(database.query(u"SELECT n FROM t WHERE n < 3 OR n > 30 ORDER BY n"), "98\n99\n");
    // Without a table to update nothing can be written; the user gets a message, and the host is
    // told 0.
    form.modify(u"rowframe.table.updatetable=''");
    EXPECT_EQ(push(13), 0);
    EXPECT_EQ(form.messages.back(), "Rowframe does not have UPDATE capability.");
}

TEST_F(AnyButton, SwitchesPreviewAndQueryModeWithoutChangingTheDefinition) {
    push(2);
    // The four words are preview, rulers, query mode and query sort. Rulers (17) need the preview.
    // Action 19 switches the query mode on if it is off; within it, it switches the sort. Action
    // 18 leaves the sort as it is, and 20 takes the sort back but stays in the query mode. A
    // retrieve (2) in this mode changes nothing and returns 0.
    for (const auto& [action, state] : {std::pair{17, "no no no no"},
                                        {16, "yes no no no"},
                                        {17, "yes yes no no"},
                                        {17, "yes no no no"},
                                        {16, "no no no no"},
                                        {19, "no no yes yes"},
                                        {2, "no no yes yes"},
                                        {18, "no no no yes"},
                                        {19, "no no yes yes"},
                                        {19, "no no yes no"},
                                        {19, "no no yes yes"},
                                        {20, "no no yes no"},
                                        {18, "no no no no"}}) {
        EXPECT_EQ(push(action), 0) << action;
        std::string now = form.describe(u"rowframe.print.preview rowframe.print.preview.rulers rowframe.querymode "
                                        u"rowframe.querysort rowframe.syntax.modified");
        // describe puts each value on a line of its own, so the line ends become spaces for the
        // comparison.
        std::ranges::replace(now, '\n', ' ');
        EXPECT_EQ(now, state + std::string(" no")) << action;
    }
    push(18);
    // The criterion is typed between two pushes of action 18, which open and leave the query mode.
    // The next retrieve finds 29 and 30 only, and after clearing with action 20 it finds all 30
    // again.
    form.type(u"> 28");
    push(18);
    EXPECT_EQ(push(2), 2);
    push(20);
    EXPECT_EQ(push(2), 30);
}

TEST_F(AnyButton, AsksForAFilterAndAFileAndPrints) {
    push(2);
    form.inNextDialog([&] { form.type(u"n > 27\n"); });
    push(9);
    EXPECT_EQ(form.rows(), "28 29 30");
    // Closing the dialog for the sort with Escape is no failure; the host is told 0.
    form.inNextDialog([&] { form.press("Escape"); });
    EXPECT_EQ(push(8), 0);

    // The process number in the name keeps test runs that share the folder from using the same
    // file.
    const std::filesystem::path file = testing::TempDir() + "buttons_" + std::to_string(getpid());
    form.inNextDialog([&] { form.type(file.u16string() + u".txt\n"); });
    EXPECT_GE(push(14), 0);
    // remove returns true only if the file was there, so this also checks that the rows were
    // written. The same goes for the PDF below.
    EXPECT_TRUE(std::filesystem::remove(file.string() + ".txt"));
    form.modify((u"rowframe.print.filename='" + file.u16string() + u".pdf'").c_str());
    EXPECT_EQ(push(15), 0);
    EXPECT_TRUE(std::filesystem::remove(file.string() + ".pdf"));
}

TEST_F(AnyButton, MayBeDisabledOrKeepItsEventsToItself) {
    form.modify(u"go.enabled=no");
    // Neither the letter nor the mouse gets through to a disabled button, so nothing is retrieved.
    EXPECT_EQ(push(2), kNotTold);
    EXPECT_EQ(form.rows(), "");
    form.modify(u"go.enabled=yes go.suppresseventprocessing=yes");
    // The action runs, as the 30 rows show, but the host gets no clicked event.
    EXPECT_EQ(push(2), kNotTold);
    EXPECT_EQ(form.send(RFM_ROWCOUNT), 30);
}

TEST(Buttons, ThePrintOfAnotherReportGoesOnlyWhenTheUserAgrees) {
    const std::filesystem::path file = testing::TempDir() + "print_" + std::to_string(getpid()) + ".pdf";
    const std::string settings = "print.filename=\"" + file.string() + "\"";
    const auto content = [&] { return cvReadFile(file.u16string()); };
    // The first print creates the file, and the second one, of the same report, replaces it
    // without any answer prepared here. The report with another column counts as a different one
    // and has to ask.
    for (const char* name : {"mine", "mine", "theirs"}) {
        const auto before = content();
        Form form(formOf({{name}}, "data(\"x\") " + button("print", 15, "header", 0), settings));
        if (name == std::string("theirs")) {
            // Escape in the box keeps the file byte for byte as it was. Alt+R in the next box
            // agrees to replace it.
            form.inNextMessageBox([&] { form.press("Escape"); });
            form.press("Alt+P");
            EXPECT_TRUE(content() == before);
            EXPECT_EQ(form.messages.size(), 1u);
            form.inNextMessageBox([&] { form.press("Alt+R"); });
        }
        form.press("Alt+P");
        EXPECT_TRUE(content() != before) << name;
    }
    std::filesystem::remove(file);
}

TEST(Buttons, ADeletedRowComesBackWhereItWas) {
    Form form(
        formOf({{"a"}, {"b"}}, "data(\"1\", \"\", \"2\", \"\", \"3\", \"\",) " + button("delete", 10, "header", 180)),
        0, RF_EX_FORM_HABITS);
    // Deletes row 3, goes up to row 1 and deletes that too. The two deletions lie on both sides of
    // the row that stays, so each must remember its own place.
    form.press("Down, Down, Alt+D, Up, Alt+D");
    EXPECT_EQ(form.rows(), "2");
    form.press("Alt+D, Ctrl+Z");
    EXPECT_EQ(form.rows(), "2");
    form.press("Ctrl+Z");
    EXPECT_EQ(form.rows(), "1 2");
    EXPECT_EQ(form.at(), At(1, 1));
    // One of these brings back row 3; the other finds nothing more to take back and must do no
    // harm.
    form.press("Ctrl+Z, Ctrl+Z");
    EXPECT_EQ(form.rows(), "1 2 3");
    // Rows that have come back are neither deleted nor changed, so the next save has nothing to
    // write.
    EXPECT_EQ(form.send(RFM_DELETEDCOUNT) + form.send(RFM_MODIFIEDCOUNT), 0);
}

// An item that was never filled in differs from one that was set to null: it is left to the
// database. A new row that is deleted and brought back must keep this difference for its second
// item.
TEST(Buttons, ANewRowComesBackWithWhatItLeavesToTheDatabase) {
    Form form(formOf({{"a"}, {"b"}}, "data(\"1\", \"\",) " + button("delete", 10, "header", 180)), 0,
              RF_EX_FORM_HABITS);
    // Row 0 means at the end, so the new row is number 2.
    ASSERT_EQ(rfInsertRow(form.window, 0), 2);
    form.press("Down");
    form.type(u"new");
    form.press("Alt+D, Ctrl+Z");
    ASSERT_EQ(form.rows(), "1 new");
    // The buffer counts from 0, so this is row 2. It is fetched only after the row has come back.
    const RFRow& row = form.instance->columns->primary.row(1);
    EXPECT_FALSE(rfIsNull(row.item(1), RFNullKind::notGiven));
    EXPECT_TRUE(rfIsNull(row.item(2), RFNullKind::notGiven));
}

TEST(Buttons, DeletedRowsAndPastedBlocksAreTakenBackInTheirOrder) {
    Form form(formOf({{"a"}, {"b"}}, R"(data("1", "", "2", "", "3", "",) )" + button("delete", 10, "header", 180),
                     "processing=1"),
              0, RF_EX_FORM_HABITS);
    // Row 3 goes and the cursor returns to row 1, so "x" and "y" are pasted over "1" and "2".
    // Alt+D then deletes "x", and the last paste fills both columns of "y".
    form.press("Down, Down, Alt+D, Up, Up");
    cvSetClipboardText(u"x\ny");
    form.press("Ctrl+V, Alt+D");
    cvSetClipboardText(u"z\tz");
    form.press("Ctrl+V");
    EXPECT_EQ(form.rows(), "z");
    // Each Ctrl+Z takes back one whole step, the latest first: the second paste, the deletion of
    // "x", the first paste with both its rows, and the deletion of "3". The fifth finds nothing
    // left.
    for (const char* rows : {"y", "x y", "1 2", "1 2 3", "1 2 3"}) {
        form.press("Ctrl+Z");
        EXPECT_EQ(form.rows(), rows);
    }
    EXPECT_EQ(form.send(RFM_DELETEDCOUNT) + form.send(RFM_MODIFIEDCOUNT), 0);
}

TEST(Buttons, MarkedCellsAreErasedAndTheirRowsDeletedTogether) {
    Form form(formOf({{"a"}, {"n", "long", "edit.required=yes"}},
                     "data(\"x\", 1, \"y\", 2, \"z\", 3,) " + button("delete", 10, "header", 180), "processing=1"),
              0, RF_EX_FORM_HABITS);
    const std::string all = "x\t1\r\ny\t2\r\nz\t3";
    // Erases the first column of two rows as a single step, so one Ctrl+Z restores both items.
    form.press("Shift+Down, Delete");
    EXPECT_EQ(form.describe(u"rowframe.data"), "\t1\r\n\t2\r\nz\t3");
    form.press("Escape, Ctrl+Z");
    EXPECT_EQ(form.describe(u"rowframe.data"), all);
    // Now the marked block includes n, which must not be empty. Nothing is erased at all, not even
    // the items that could be, and the marks stay for the deletion that follows.
    form.press("Shift+Down, Shift+Right, Delete"); // a required one is among them
    EXPECT_EQ(form.describe(u"rowframe.data"), all);
    EXPECT_EQ(form.messages.size(), 1u);
    // Deleting several rows at once asks first, and Alt+D in the box agrees. Both rows also come
    // back with one Ctrl+Z.
    form.inNextMessageBox([&] { form.press("Alt+D"); });
    form.press("Alt+D");
    EXPECT_EQ(form.describe(u"rowframe.data"), "z\t3");
    form.press("Ctrl+Z");
    EXPECT_EQ(form.describe(u"rowframe.data"), all);
    EXPECT_EQ(form.send(RFM_DELETEDCOUNT) + form.send(RFM_MODIFIEDCOUNT), 0);
}

TEST(Buttons, WhatWasTypedIsTakenBackInItsOrderAlsoInANewRowThatWasDeleted) {
    Form form(formOf({{"a"}, {"b", "long"}}, R"(data("1", 1, "2", 2,) )" + button("add", 11, "header", 60) +
                                                 button("delete", 10, "header", 180)),
              0, RF_EX_FORM_HABITS);
    // Puts "x" into row 1, goes on to row 2 with Enter, to b with Tab, and puts 5 there.
    form.type(u"x\n\t5\n");
    form.press("Alt+A");
    form.type(u"new\t7");
    // Going up and down again accepts the 7 that is still in the edit, before the new row is
    // deleted.
    form.press("Up, Down, Alt+D");
    EXPECT_EQ(form.describe(u"rowframe.data"), "x\t1\r\n2\t5");
    // The deleted row comes back with both values. Then the 7, the "new" and the new row itself
    // are taken back one by one, and at last the 5 and the "x" typed earlier. The steps typed into
    // the row must still find it after it was deleted and restored.
    for (const char* rows : {"x\t1\r\n2\t5\r\nnew\t7", "x\t1\r\n2\t5\r\nnew\t", "x\t1\r\n2\t5\r\n\t", "x\t1\r\n2\t5",
                             "x\t1\r\n2\t2", "1\t1\r\n2\t2"}) {
        form.press("Ctrl+Z");
        EXPECT_EQ(form.describe(u"rowframe.data"), rows);
    }
    EXPECT_EQ(form.at(), At(1, 1));
    EXPECT_EQ(form.send(RFM_MODIFIEDCOUNT), 0);
}

// Who hides or widens a column does not mean the button above it.
TEST(Buttons, BelongToNoColumnOfAGrid) {
    // The button at 100 stands above column b. Hiding b, giving it no width, or widening a or b
    // would move or hide the button if it went along with a column. The click at 120 checks that
    // it is still there and works.
    for (const char16_t* change : {u"b.visible=0", u"b.width=0", u"a.width=150", u"b.width=150"}) {
        Form form(formOf({{"a"}, {"b"}, {"c"}}, "data(\"x\", \"y\", \"z\",) " + button("new", 11, "header", 100),
                         "processing=1"),
                  0, RF_EX_FORM_HABITS);
        const std::string place = form.describe(u"new.x new.width");
        form.modify(change);
        EXPECT_EQ(form.describe(u"new.x new.width"), place) << ShrToUtf8(change);
        form.click({120, 10});
        EXPECT_EQ(rfRowCount(form.window, RF_PRIMARY), 2) << ShrToUtf8(change);
    }
    Form form(
        formOf({{"a"}, {"b"}, {"c"}}, "data(\"x\", \"y\", \"z\",) " + button("new", 11, "header", 100), "processing=1"),
        0, RF_EX_FORM_HABITS);
    const std::string place = form.describe(u"new.x new.width");
    const int width = std::stoi(form.describe(u"b.width"));
    // The columns are 82 wide here, so the right edge of b lies at 164, and the drag pulls it 40
    // to the right. The button must stay in place for a column widened by the mouse as well.
    form.drag({2 * 82 + 1, 18}, {2 * 82 + 41, 18}); // the edge of its heading
    EXPECT_GT(std::stoi(form.describe(u"b.width")), width);
    EXPECT_EQ(form.describe(u"new.x new.width"), place);
}

} // namespace
