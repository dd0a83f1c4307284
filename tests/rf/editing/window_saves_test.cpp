// People go on while their window saves.
#include "platform/desktop/clipboard.h"
#include "rf/control/rows/unsaved_rows.h"
#include "rf/data/window_saves.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/rowframe.h"
#include "tests/rf/editing/form.h"
#include "tests/support/cut_connection.h"
#include "tests/support/mariadb_server.h"
#include "tests/support/postgres_server.h"
#include "tests/support/test_database.h"

#include <QApplication>
#include <QTest>
#include <QWidget>

#include <algorithm>
#include <optional>

using namespace std::chrono_literals;

namespace {

// Drives a real form by mouse and keys against SQLite, PostgreSQL or MariaDB and checks what
// happens while and after its changes are saved in the background. The fixture makes a table of
// three rows and opens a form on it, whose connection runs through a line that tests can slow
// down, cut or silence; SQLite has no such line. A test fills cells, presses the save key, and
// waits until the background save has ended. Then it compares three views: the rows in the
// database, the items in the window, and the count of changes still pending. What people are told
// is read from tool tips, the window title and the message boxes that were shown.
class WindowSaves : public DatabaseTest {
protected:
    WindowSaves() {
        // The details matter to single tests: a is unique, so a second "one" is refused; b takes
        // no null; and line refers to row 3, so that row cannot be deleted.
        database.run(u"create table t (id " + identityType() +
                     u" primary key, a varchar(20) unique, b varchar(20) not null);"
                     u"create table line (t integer references t (id));"
                     u"insert into t (a, b) values ('one', 'x'), ('two', 'x'), ('three', 'x');"
                     u"insert into line values (3)");
        if (!isSqlite())
            line.emplace(isPostgres() ? PostgresServer::instance().port() : MariaDbServer::instance().port());
        open();
    }
    // Stands apart from the constructor because ASSERT_EQ returns from the function it is in,
    // which a constructor does not allow. A test may call it again to get a fresh form on the same
    // database, as emplace ends the former one.
    void open() {
        std::u16string definition = formOf(
            {{"id", "long", "tabsequence=0", "key=yes identity=yes"}, {"a"}, {"b", "char(20)", "edit.required=yes"}},
            button("save", 13, "header", 180) + button("load", 2, "header", 100) + button("drop", 10, "header", 20) +
                button("new", 11, "header", 240));
        // The retrieve and update settings belong inside the parenthesis that closes just before
        // the first column, so they are put in front of that ")".
        definition.insert(definition.find(u") column(band"),
                          uR"(retrieve="select id, a, b from t order by id" update="t" updatewhere=1)");
        form.emplace(definition, 0, RF_EX_FORM_HABITS);
        rfSetEventFlags(form->window, ~0u, ~uint32_t(RF_WANTS_SQL_PREVIEW), nullptr);
        form->instance->report->table->connection.login =
            line ? line->loginThrough(database.login()) : database.login();
        ASSERT_EQ(form->instance->report->Retrieve(), 3);
    }
    // Row and column count from 1, with id as column 1, a as 2 and b as 3. The text replaces the
    // old one but stays in the edit field; it becomes the item once the focus moves on, by Tab, by
    // a click elsewhere or by the next fill().
    void fill(int row, int column, std::u16string_view text) {
        form->click(cell(row, column));
        form->press("Ctrl+A");
        form->type(text);
    }
    // Text still in the edit field is saved too, so no Tab is needed before. Message boxes come up
    // within this call, so an answer has to be prepared with inNextMessageBox() beforehand.
    void save() {
        form->press("Alt+S");
        hear();
    }
    // Keeps the event loop running while it waits, since the end of a save has to reach the
    // window. After 20 seconds it counts as a failure, but the test goes on.
    void hear() {
        EXPECT_TRUE(QTest::qWaitFor([&] { return !rfIsSavingBehind(*form->instance->report); }, 20000));
    }
    static bool hasNote() {
        return std::ranges::any_of(QApplication::topLevelWidgets(), [](const QWidget* window) {
            return window->isVisible() && window->windowType() == Qt::ToolTip;
        });
    }
    // Notes are top-level windows as well and have to be left out. With no window shown the answer
    // is "-", which differs from the empty title of a window that has nothing to report.
    static std::u16string titleOfWindow() {
        const QWidgetList windows = QApplication::topLevelWidgets();
        const auto shown = std::ranges::find_if(
            windows, [](const QWidget* window) { return window->isVisible() && window->windowType() != Qt::ToolTip; });
        return shown == windows.end() ? u"-" : (*shown)->windowTitle().toStdU16String();
    }
    // Asks the database and not the form, one line per row, such as "1|one|x". It therefore shows
    // changes by somebody else that the window does not know yet.
    std::string stored() { return database.query(u"select id, a, b from t order by id"); }
    // Rows still to be saved, refused ones included. Zero means that the window takes everything
    // in it for saved.
    int changed() const { return int(form->send(RFM_MODIFIEDCOUNT) + form->send(RFM_DELETEDCOUNT)); }

    // Declared before the form so that it is destroyed after it: a form that closes may still have
    // a save under way on this line.
    std::optional<CutConnection> line;
    std::optional<Form> form;
};
ROWFRAME_ON_EVERY_DATABASE(WindowSaves);

TEST_P(WindowSaves, KeepNobodyFromTyping) {
    // A slow line keeps the first save going while the keys below arrive. Without a line the save
    // may be over sooner, and the same results are expected.
    if (line)
        line->milliseconds = 20;
    fill(1, 3, u"first");
    form->press("Alt+S");
    fill(2, 3, u"second");
    form->press("Tab");
    // Tab has led from b of row 2 to a of row 3, as id is left out of the tab order. The three
    // letters replace "three" and are still being typed when the save ends, so it must neither
    // store them nor take them out of the edit field.
    form->type(u"thr");
    hear();
    EXPECT_EQ(stored(), "1|one|first\n2|two|x\n3|three|x\n");
    EXPECT_EQ(form->edited(), "thr");
    // Goes on in the same field: "thr" and "ee!" make "three!". A save that had moved the cursor
    // or set the text anew would show here.
    form->type(u"ee!\t");
    save();
    EXPECT_EQ(stored(), "1|one|first\n2|two|second\n3|three!|x\n");
    EXPECT_EQ(changed(), 0);
    EXPECT_TRUE(form->messages.empty());
}

// Among many rows only those that a save has changed are measured again.
TEST(WindowOfManyRows, ARowGrowsWithWhatTheDatabaseMakesOfIt) {
    TestDatabase database(TestDatabaseKind::sqlite);
    database.run(u"create table t (id integer primary key, a varchar(200)); insert into t with recursive c(i) as "
                 u"(select 1 union all select i + 1 from c where i < 6000) select i, 'x' from c");
    const auto transaction = database.connect();
    // A saved "y" becomes twelve words in the database, so the window has to read the row back to
    // show what is really stored. The commit below makes the trigger visible to the form's own
    // connection.
    ASSERT_TRUE(ShrDbExecuteImmediate(
        *transaction, u"create trigger longer after update on t when new.a = 'y' begin update t set a = 'one two three "
                      u"four five six seven eight nine ten eleven twelve' where id = new.id; end"));
    ASSERT_TRUE(ShrDbCommit(*transaction));
    std::u16string definition =
        formOf({{"id", "long", "tabsequence=0", "key=yes"}, {"a", "char(200)", "height.autosize=yes"}},
               button("save", 13, "header", 180));
    // The text searched for has 16 characters, so this lands right behind "height=20", still among
    // the settings of the detail band.
    definition.insert(definition.find(u"detail(height=20") + 16, u" height.autosize=yes");
    definition.insert(definition.find(u") column(band"),
                      uR"(retrieve="select id, a from t order by id" update="t" updatewhere=1)");
    Form form(definition, 0, RF_EX_FORM_HABITS);
    rfSetEventFlags(form.window, ~0u, ~uint32_t(RF_WANTS_SQL_PREVIEW), nullptr);
    form.instance->report->table->connection.login = database.login();
    ASSERT_EQ(form.instance->report->Retrieve(), 6000);
    // Rows count from 0 here, so cell(1, 2) below lies in row 0. Events are handled first, because
    // a layout that is still pending would give the old height.
    const auto heightOf = [&](int row) {
        QApplication::processEvents();
        return form.instance->columns->primary.layout(row).height;
    };
    const int before = heightOf(0);
    form.click(cell(1, 2));
    form.press("Ctrl+A");
    form.type(u"y");
    form.press("Alt+S");
    EXPECT_TRUE(QTest::qWaitFor([&] { return !rfIsSavingBehind(*form.instance->report); }, 20000));
    // Twelve words need several lines where "x" needed one. The second row must keep its height,
    // and the text that came from the database must not count as a change by the user.
    EXPECT_GT(heightOf(0), 2 * before);
    EXPECT_EQ(heightOf(1), before);
    EXPECT_EQ(form.send(RFM_MODIFIEDCOUNT), 0);
}

TEST_P(WindowSaves, LeaveAmountsThatFollowWhatIsTyped) {
    database.run(u"create table sold (id integer primary key, n integer); insert into sold values (1, 2)");
    std::u16string definition = formOf(
        {{"id", "long", "tabsequence=0", "key=yes"}, {"n", "long"}, {"amount", "long", "tabsequence=0", "update=no"}},
        button("save", 13, "header", 180));
    // The database works out amount from n, and the form does not write it (update=no). Saving 20
    // has to bring back 60, which takes another look at the row after the update.
    definition.insert(definition.find(u") column(band"),
                      uR"(retrieve="select id, n, n * 3 as amount from sold" update="sold" updatewhere=1)");
    form.emplace(definition, 0, RF_EX_FORM_HABITS);
    rfSetEventFlags(form->window, ~0u, ~uint32_t(RF_WANTS_SQL_PREVIEW), nullptr);
    form->instance->report->table->connection.login = database.login();
    ASSERT_EQ(form->instance->report->Retrieve(), 1);
    // Three rounds, because each save has to start from the row as the one before left it, not
    // just from the row as first retrieved.
    for (const auto& [typed, amount] : {std::pair(u"20", "60"), std::pair(u"30", "90"), std::pair(u"40", "120")}) {
        fill(1, 2, typed);
        save();
        EXPECT_EQ(form->item(1, 3), amount);
    }
}

// What a database may have by now cannot be taken back, and looks saved only when it is.
TEST_P(WindowSaves, AgreeWithTheDatabaseWhateverIsTakenBackMeanwhile) {
    if (line)
        line->milliseconds = 20;
    fill(1, 3, u"first");
    form->press("Alt+S");
    fill(1, 3, u"again");
    // The first Ctrl+Z takes back "again". The second would take back "first", but that is already
    // on its way to the database, so the item has to stay "first" and count as saved.
    form->press("Tab, Ctrl+Z, Ctrl+Z");
    hear();
    EXPECT_EQ(changed(), 0);
    EXPECT_EQ(form->item(1, 3), "first");
    EXPECT_EQ(stored(), "1|one|first\n2|two|x\n3|three|x\n");
    // One more save shows that the window still knows the stored value of the row, as it would
    // otherwise find a conflict with itself.
    fill(1, 3, u"last");
    save();
    EXPECT_EQ(stored(), "1|one|last\n2|two|x\n3|three|x\n");
}

TEST_P(WindowSaves, LeaveTheCursorWhereItStoodInTextsNumbersAndDates) {
    database.run(u"create table v (id integer primary key, a varchar(20), n integer, d decimal(9,2), m decimal(9,2), "
                 u"t date); insert into v (id) values (1)");
    std::u16string definition = formOf({{"id", "long", "tabsequence=0", "key=yes"},
                                        {"a"},
                                        {"n", "long"},
                                        {"d", "decimal(2)"},
                                        {"m", "decimal(2)", "editmask.mask=\"#,##0.00\""},
                                        {"t", "date"}},
                                       button("save", 13, "header", 180));
    definition.insert(definition.find(u") column(band"),
                      uR"(retrieve="select id, a, n, d, m, t from v" update="v" updatewhere=1)");
    form.emplace(definition, 0, RF_EX_FORM_HABITS);
    form->instance->report->table->connection.login = database.login();
    ASSERT_EQ(form->instance->report->Retrieve(), 1);
    // Each entry is typed in two parts with a save between them: "Hub" and "er" give Huber, "1"
    // and "2.75" give 12.75. For the date, Backspace removes the 5 of 2025 and 6 makes it 2026. A
    // save that reformats the field or moves the cursor would spoil the second part.
    constexpr struct {
        std::u16string_view before, behind;
        const char* key = "";
    } kTyped[] = {{u"Hub", u"er"}, {u"1", u"2"}, {u"1.5", u"2"}, {u"1", u"2.75"}, {u"3/4/2025", u"6", "Backspace"}};
    // Nothing is clicked: id is out of the tab order, so typing starts in a, and each Tab leads to
    // the column of the next entry.
    for (const auto& [before, behind, key] : kTyped) {
        form->type(before);
        save();
        form->press(key);
        form->type(behind);
        form->press("Tab");
    }
    // The save in the loop comes before the second part, so the last digit of the date is still
    // waiting for this one.
    save();
    EXPECT_EQ(database.query(u"select a, n, d, m, t from v"), "Huber|12|1.52|12.75|2026-03-04\n");
    EXPECT_THAT(form->messages, testing::IsEmpty());
}

// Null and an empty text look alike, but the columns tell them apart.
TEST_P(WindowSaves, GiveAnEmptiedTextTheKindOfNothingThatItsColumnTakes) {
    // The three columns take nothing in different ways: a may be null, b has to hold a text, and c
    // has to hold one but has a default.
    database.run(u"create table w (id integer primary key, a varchar(20), b varchar(20) not null, c varchar(20) not "
                 u"null default 'new'); insert into w values (1, 'x', 'x', 'x'), (2, 'x', 'x', 'x')");
    std::u16string definition = formOf({{"id", "long", "", "key=yes"}, {"a"}, {"b"}, {"c"}},
                                       button("save", 13, "header", 180) + button("new", 11, "header", 240));
    definition.insert(definition.find(u") column(band"),
                      uR"(retrieve="select id, a, b, c from w order by id" update="w" updatewhere=1)");
    form.emplace(definition, 0, RF_EX_FORM_HABITS);
    form->instance->report->table->connection.login = database.login();
    ASSERT_EQ(form->instance->report->Retrieve(), 2);
    form->press("Tab, Delete, Tab, Delete, Tab, Delete, Down, Tab"); // of the first row, then as a pasted block
    form->press("Ctrl+Home, Down, Tab");
    // Two tabs separate three empty cells, which are pasted over a, b and c of the second row.
    cvSetClipboardText(u"\t\t");
    form->press("Ctrl+V, Alt+N");
    form->type(u"3\t");
    save();
    // Null is written as "null" and an empty text as nothing. In the third row only the id was
    // typed: a becomes null, b an empty text, and c, which nobody has emptied, gets the default of
    // the database.
    EXPECT_EQ(database.query(u"select a, b, c from w order by id"), "null||\nnull||\nnull||new\n");
    EXPECT_THAT(form->messages, testing::IsEmpty());
}

TEST_P(WindowSaves, FollowEachOther) {
    if (line)
        line->milliseconds = 20;
    fill(1, 3, u"first");
    form->press("Alt+S");
    fill(2, 3, u"second");
    // The second save is asked for while the first may still run. From then on "second" counts as
    // sent, so Ctrl+Z must not take it back, and hear() has to wait for both.
    form->press("Alt+S, Ctrl+Z");
    hear();
    EXPECT_EQ(stored(), "1|one|first\n2|two|second\n3|three|x\n");
    EXPECT_EQ(changed(), 0);
}

TEST_P(WindowSaves, InsertARowOnceWhoseCommitWasNotAnswered) {
    if (!line)
        GTEST_SKIP() << "it has no line";
    int row = 4;
    // Cut before the commit, the row is not in the database; cut after it, the row is there but no
    // answer came. The window sees the same silence both times and has to find out which it was,
    // or it would lose the row or enter it twice.
    for (const CutConnection::When when : {CutConnection::When::beforeCommit, CutConnection::When::afterCommit}) {
        rfInsertRow(form->window, 0);
        fill(row, 2, u"new" + ShrIntegerText(row));
        form->type(u"\tx");
        line->when = when;
        form->press("Alt+S");
        // The row is changed again while its fate is open. Once the line is back, it has to end as
        // one row with the newer text, so neither "new4" nor a second copy may remain.
        fill(row, 2, u"newer" + ShrIntegerText(row));
        form->press("Tab");
        // Leaves the save time to run into the cut before the line is mended.
        QTest::qWait(300);
        line->when = CutConnection::When::never;
        hear();
        save();
        EXPECT_EQ(changed(), 0);
        row++;
    }
    EXPECT_EQ(database.query(u"select a, b from t order by id"), "one|x\ntwo|x\nthree|x\nnewer4|x\nnewer5|x\n");
}

TEST_P(WindowSaves, LoseNothingWhenTheServerStops) {
    if (!line)
        GTEST_SKIP() << "it has no server";
    for (int row = 1; row <= 3; ++row)
        fill(row, 3, u"mine");
    // The line breaks when the save sends its first update, after the connection has been made.
    // The next save does not get a connection at all, which is why the two titles differ.
    line->goneAt = "UPDATE";
    save();
    EXPECT_EQ(changed(), 3);
    EXPECT_EQ(titleOfWindow(), u"Nothing is saved: The connection to the database was lost.");
    save();
    EXPECT_EQ(titleOfWindow(), u"Nothing is saved: The database cannot be reached. Save again later.");
    EXPECT_TRUE(form->messages.empty());
    // Both have to be reset: the one would break the line again at the next update, the other
    // keeps it down.
    line->goneAt = nullptr;
    line->isGone = false;
    save();
    EXPECT_EQ(changed(), 0);
    EXPECT_EQ(stored(), "1|one|mine\n2|two|mine\n3|three|mine\n");
}

TEST_P(WindowSaves, TakeAMomentOnAnyLine) {
    if (!line)
        GTEST_SKIP() << "it has no line";
    // Counts from here, so that opening the form and retrieving its rows are left out.
    line->roundTrips = 0;
    fill(1, 3, u"first");
    save();
    EXPECT_LE(line->roundTrips, 20) << "it logs in, and asks about the table, while people type";
    line->roundTrips = 0;
    fill(2, 3, u"second");
    save();
    // The second save may use the connection and the knowledge of the table that the first one has
    // gained. More round trips would mean that it asks again.
    EXPECT_LE(line->roundTrips, 6);
    fill(3, 3, u"third");
    line->isGone = true; // the server ends what nobody uses
    QTest::qWait(100);
    line->isGone = false;
    save();
    EXPECT_EQ(stored(), "1|one|first\n2|two|second\n3|three|third\n");
}

// The work of a report file is saved before its window is shown, and a message tells the conflict once.
TEST_P(WindowSaves, SayAgainWhereSomebodyElseWasFaster) {
    fill(1, 3, u"mine");
    database.run(u"update t set b = 'theirs' where id = 1");
    // Saves at once and not in the background, so the conflict in row 1 is found on the other way
    // of saving and has to be known to the later background saves.
    form->instance->report->Update();
    const RFUnsavedRows& rows = form->instance->states.of<RFUnsavedRows>();
    // Row 2 is saved in both rounds while row 1 stays refused. Saving again without touching row 1
    // is no decision about it, so "theirs" has to survive.
    for (const std::u16string_view other : {u"first", u"second"}) {
        fill(2, 3, other);
        save();
        EXPECT_TRUE(rows.isRefused(*form->instance, 0));
        EXPECT_EQ(changed(), 1);
    }
    EXPECT_EQ(stored(), "1|one|theirs\n2|two|second\n3|three|x\n");
}

// One row that cannot be saved keeps no other one back, and stays in sight.
TEST_P(WindowSaves, LeaveOutWhatIsRefusedAndSayWhy) {
    fill(1, 3, u"mine");
    // Row 1 already has "one" and a is unique. The new row 4 lacks b, which is required. Both are
    // refused for their own reasons, and row 1 is saved all the same.
    fill(2, 2, u"one");
    rfInsertRow(form->window, 0);
    fill(4, 2, u"unfinished");
    save();
    EXPECT_EQ(stored(), "1|one|mine\n2|two|x\n3|three|x\n");
    EXPECT_EQ(changed(), 2);
    EXPECT_TRUE(form->messages.empty()) << "a box would interrupt people";
    const RFUnsavedRows& rows = form->instance->states.of<RFUnsavedRows>();
    // isRefused() counts rows from 0, so 0, 1 and 3 are the rows 1, 2 and 4 of cell().
    EXPECT_FALSE(rows.isRefused(*form->instance, 0));
    EXPECT_TRUE(rows.isRefused(*form->instance, 1));
    EXPECT_TRUE(rows.isRefused(*form->instance, 3));

    form->inNextMessageBox([&] { form->press("Alt+U"); }); // who saves it again as it is has to decide
    save();
    EXPECT_EQ(form->item(2, 2), "two");
    EXPECT_EQ(changed(), 1);
    // With b filled the new row is complete and goes through without another question, so the one
    // box above remains the only message.
    fill(4, 3, u"done");
    save();
    EXPECT_EQ(changed(), 0);
    EXPECT_EQ(form->messages.size(), 1u);
}

TEST_P(WindowSaves, BringBackWhatCannotBeDeleted) {
    // Row 3 is the one that the table line refers to, so the database refuses to delete it.
    form->click(cell(3, 1));
    form->press("Alt+D");
    ASSERT_EQ(rfRowCount(form->window, RF_PRIMARY), 2);
    save();
    EXPECT_EQ(rfRowCount(form->window, RF_PRIMARY), 3);
    // The deletion is given up and not kept for the next save, which would fail on it again. The
    // save further down shows that other work goes on.
    EXPECT_EQ(changed(), 0);
    form->wait();
    EXPECT_TRUE(hasNote()) << "it says why";
    fill(1, 3, u"mine");
    save();
    EXPECT_EQ(stored(), "1|one|mine\n2|two|x\n3|three|x\n");
}

// Nobody is left in the belief that something was saved, or taken back.
TEST_P(WindowSaves, AndOtherKeysSayWhyTheyDoNothing) {
    // Shift closes a note that is still open, so the one found afterwards comes from the key
    // itself. A failed ASSERT leaves only this lambda, and the test goes on.
    const auto expectNote = [&](const char* key) {
        form->press("Shift");
        form->wait();
        ASSERT_FALSE(hasNote()) << key;
        form->press(key);
        form->wait();
        EXPECT_TRUE(hasNote()) << key;
    };
    fill(1, 3, u"mine");
    save();
    // What has been saved cannot be undone, and in query mode there is nothing to save. Both keys
    // must say so instead of doing nothing in silence.
    expectNote("Ctrl+Z");
    form->modify(u"rowframe.querymode=yes");
    expectNote("Ctrl+S");
}

// Somebody else has changed it: who is shown that may type again, and that counts.
TEST_P(WindowSaves, OverwriteNobodyUnseen) {
    fill(1, 3, u"mine");
    fill(2, 3, u"mine");
    database.run(u"update t set b = 'theirs' where id = 2");
    save();
    EXPECT_EQ(stored(), "1|one|mine\n2|two|theirs\n3|three|x\n");
    EXPECT_EQ(changed(), 1);
    // The refused save has shown "theirs", so typing over it is a decision, and this save may
    // replace it.
    fill(2, 3, u"ours");
    save();
    EXPECT_EQ(changed(), 0);
    EXPECT_EQ(stored(), "1|one|mine\n2|two|ours\n3|three|x\n");
    fill(3, 3, u"mine");
    database.run(u"update t set b = 'theirs' where id = 3");
    save();
    // Equal text must count as well: the item already holds "mine", so comparing values would miss
    // that somebody has typed it again.
    fill(3, 3, u"mine"); // the same once more
    save();
    EXPECT_EQ(changed(), 0);
    EXPECT_EQ(stored(), "1|one|mine\n2|two|ours\n3|three|mine\n");
}

// Somebody else has changed another item of the row: that is shown, and the next save goes through.
TEST_P(WindowSaves, AreHeldUpOnceByWhatNobodyHasTouchedHere) {
    fill(1, 3, u"mine");
    fill(2, 3, u"mine");
    // Turns "one" into "0ne" and "two" into "tw0", while "three" has no o. The window has changed
    // b in rows 1 and 2, so the conflict lies in a column that it has not touched.
    database.run(u"update t set a = replace(a, 'o', '0')");
    save();
    // The first save stores neither row but brings the new a into the window. The second then
    // finds the row as shown and writes b, leaving a as the others made it.
    EXPECT_EQ(changed(), 2);
    EXPECT_EQ(form->item(1, 2) + form->item(2, 2), "0netw0");
    save();
    EXPECT_EQ(changed(), 0);
    EXPECT_EQ(stored(), "1|0ne|mine\n2|tw0|mine\n3|three|x\n");
    EXPECT_TRUE(form->messages.empty());
}

// The reason stands in the title until that is decided, and one answer does for all such rows.
TEST_P(WindowSaves, AskWhoseChangesStay) {
    const auto begin = [&] {
        for (int row = 1; row <= 3; ++row)
            fill(row, 3, u"mine");
        // Rows 1 and 2 get into conflict, while row 3 is saved at once.
        database.run(u"update t set b = 'theirs' where id < 3");
        save();
        const std::string title = ShrToUtf8(titleOfWindow());
        EXPECT_NE(title.find("Somebody else has changed b (now \"theirs\")"), title.npos) << title;
        // These keys close a note, but the title must outlast them until the question is answered.
        form->press("Shift, Left, Right");
        EXPECT_EQ(ShrToUtf8(titleOfWindow()), title);
    };
    const auto choose = [&](const char* key) {
        form->inNextMessageBox([&] { form->press(key); });
        save();
    };
    begin();
    choose("Alt+A");
    EXPECT_EQ(stored(), "1|one|mine\n2|two|mine\n3|three|mine\n");
    EXPECT_EQ(titleOfWindow(), u"");
    // Puts the texts back and opens a new form, since the old one still holds the rows of the
    // first round.
    database.run(u"update t set b = 'x'");
    open();
    begin();
    // This answer settles one row: row 1 takes "theirs", while row 2 still holds "mine" and waits.
    // Alt+K then keeps it, in contrast to Alt+A above, which settled both rows at once.
    choose("Alt+T");
    EXPECT_EQ(form->item(1, 3) + " " + form->item(2, 3), "theirs mine");
    choose("Alt+K");
    EXPECT_EQ(stored(), "1|one|theirs\n2|two|mine\n3|three|mine\n");
    EXPECT_EQ(changed(), 0);
}

// Keeping it enters it anew.
TEST_P(WindowSaves, AskAboutARowThatSomebodyElseHasDeleted) {
    fill(1, 3, u"mine");
    database.run(u"delete from t where id = 1");
    save();
    EXPECT_EQ(changed(), 1);
    form->inNextMessageBox([&] { form->press("Alt+K"); });
    save();
    EXPECT_EQ(changed(), 0) << ShrToUtf8(titleOfWindow());
    // Sorted by a and not by id, since the row entered anew may get another id from the database.
    EXPECT_EQ(database.query(u"select a, b from t order by a"), "one|mine\nthree|x\ntwo|x\n");
    // The window must have learned the id of the row it entered, or it could not notice that this
    // row is gone too. The first save below finds that out, and the second one asks.
    database.run(u"delete from t where a = 'one'"); // which has been entered here
    fill(1, 3, u"mine again");
    save();
    form->inNextMessageBox([&] { form->press("Alt+K"); });
    save();
    EXPECT_EQ(changed(), 0) << ShrToUtf8(titleOfWindow());
    EXPECT_EQ(database.query(u"select a, b from t order by a"), "one|mine again\nthree|x\ntwo|x\n");
}

// Who types on closes the question, and loses no letter.
TEST_P(WindowSaves, LetPeopleTypeOnWhereTheyAsk) {
    fill(1, 3, u"mine");
    database.run(u"update t set b = 'theirs' where id = 1");
    save();
    const std::u16string reason = titleOfWindow();
    // The word contains a and t, which answer such a question together with Alt. As plain letters
    // they must not choose anything, but close the box and end up in the field.
    form->inNextMessageBox([&] { form->type(u"later"); });
    save();
    form->wait();
    EXPECT_EQ(titleOfWindow(), reason);
    // The item keeps "mine" until Tab enters what stands in the edit field.
    EXPECT_EQ(form->item(1, 3), "mine");
    form->press("Tab");
    EXPECT_EQ(form->item(1, 3), "later");
    save();
    EXPECT_EQ(stored(), "1|one|later\n2|two|x\n3|three|x\n");
}

// Whoever clicks on a row means that, though a note lies over it.
TEST_P(WindowSaves, LetClicksThroughTheirNotes) {
    fill(1, 3, u"mine");
    database.run(u"update t set b = 'theirs' where id = 1");
    save();
    ASSERT_TRUE(QTest::qWaitFor(hasNote));
    QWidget *note = nullptr, *window = nullptr;
    // Sorts the visible top-level windows into the note and the form's window.
    for (QWidget* const shown : QApplication::topLevelWidgets())
        if (shown->isVisible())
            (shown->windowType() == Qt::ToolTip ? note : window) = shown;
    const CVPoint place = cell(3, 3);
    // The click goes to the note itself, at the point that lies over the cell. It is worked out by
    // way of the screen, since both windows have coordinates of their own.
    QTest::mouseClick(note, Qt::LeftButton, {}, note->mapFromGlobal(window->mapToGlobal(QPoint(place.x, place.y))));
    form->wait();
    form->type(u"here\t");
    EXPECT_EQ(form->item(1, 3) + " " + form->item(3, 3), "mine here");
}

// People know fields, and no constraints.
TEST_P(WindowSaves, SayInPlainWordsWhatTheDatabaseRefuses) {
    // One column name begins with the other, so a reason that names the wrong field would show.
    // Row 1 breaks the check with -5, and row 2 takes the price_id of row 3.
    database.run(u"create table sold (id integer primary key, price integer, price_id varchar(20) not null unique, "
                 u"constraint right_price check (price > 0));"
                 u"insert into sold values (1, 5, 'one'), (2, 5, 'two'), (3, 5, 'three')");
    std::u16string definition = formOf({{"id", "long", "tabsequence=0", "key=yes"}, {"price", "long"}, {"price_id"}},
                                       button("save", 13, "header", 180));
    definition.insert(definition.find(u") column(band"),
                      uR"(retrieve="select id, price, price_id from sold order by id" update="sold" updatewhere=0)");
    form.emplace(definition, 0, RF_EX_FORM_HABITS);
    rfSetEventFlags(form->window, ~0u, ~uint32_t(RF_WANTS_SQL_PREVIEW), nullptr);
    form->instance->report->table->connection.login = database.login();
    ASSERT_EQ(form->instance->report->Retrieve(), 3);
    fill(1, 2, u"-5");
    fill(2, 3, u"three");
    // Enters the last text first, because the save below is called directly and not by its key.
    form->press("Tab");
    std::vector<std::string> reasons;
    // The answer arrives later, while hear() waits, and the lambda refers to reasons, which
    // therefore has to live until then. The reasons may come in either order.
    rfSaveBehind(*form->instance->report, [&](const RFWindowSaved& answer) {
        for (const RFRefusedRow& row : answer.refused)
            reasons.push_back(ShrToUtf8(row.reason));
    });
    hear();
    EXPECT_THAT(reasons, testing::UnorderedElementsAre("price breaks the rule \"right_price\" of the database.",
                                                       "Another record has the same price_id."));
}

TEST_P(WindowSaves, LetPeopleTakeBackWhatWasRefused) {
    fill(1, 2, u"first");
    fill(2, 2, u"three"); // another row has it
    save();
    EXPECT_EQ(stored(), "1|first|x\n2|two|x\n3|three|x\n");
    fill(3, 3, u"later");
    // The first Ctrl+Z takes back "later", the second the refused "three", which becomes "two"
    // again. "first" lies further back but is saved, so a third one must leave it alone.
    form->press("Tab, Ctrl+Z, Ctrl+Z");
    EXPECT_EQ(form->item(3, 3) + form->item(2, 2) + form->item(1, 2), "xtwofirst");
    form->press("Ctrl+Z");
    EXPECT_EQ(form->item(1, 2), "first");
    save();
    EXPECT_EQ(changed(), 0);
}

// Tab behind the last field has begun it, and nobody has filled it.
TEST_P(WindowSaves, TakeNoEmptyRowForADeletedOne) {
    if (line)
        line->milliseconds = 20;
    fill(3, 3, u"mine");
    form->press("Tab");
    ASSERT_EQ(rfRowCount(form->window, RF_PRIMARY), 4);
    form->press("Alt+S");
    // Leaving the empty row 4 removes it while the save is still under way. The save must not take
    // the missing row for one that the user has deleted, which would leave a change pending.
    form->click(cell(1, 3));
    ASSERT_EQ(rfRowCount(form->window, RF_PRIMARY), 3);
    hear();
    EXPECT_EQ(changed(), 0);
    EXPECT_EQ(stored(), "1|one|x\n2|two|x\n3|three|mine\n");
}

// A line may hang at any step. The window lives on, keeps what is typed, and leaves the end to its user.
TEST_P(WindowSaves, AreFollowedByWorkThatAnybodyCanEnd) {
    if (!line)
        GTEST_SKIP() << "it has no line";
    fill(1, 3, u"x");
    save(); // on a connection of its own
    const auto reload = [&] { form->press("Alt+L"); };
    const auto readRowAgain = [&] { form->send(RFM_RESELECTROW, 0, 2); };
    const char* const login = isPostgres() ? "DateStyle" : "autocommit";
    // Each entry pairs a text at which the line falls silent with the work that sends it: logging
    // in for a reload, a query of the reload, and logging in to read one row again.
    const std::pair<const char*, std::function<void()>> steps[] = {
        {login, reload}, {isPostgres() ? "n.nspname" : "select id", reload}, {login, readRowAgain}};
    for (const auto& [step, work] : steps) {
        SCOPED_TRACE(step);
        form->click(cell(1, 3));
        form->press("Ctrl+A");
        line->silentAt = step;
        // The dialog stands for the work that hangs. Letters typed there have to reach the field
        // behind it, and Escape gives the work up.
        form->inNextDialog([&] {
            EXPECT_EQ(form->title(), "Retrieving");
            form->type(u"mine");
            form->press("Escape");
        });
        work();
        EXPECT_TRUE(line->isSilent);
        line->silentAt = nullptr;
        line->isSilent = false;
        EXPECT_TRUE(form->messages.empty()) << "who gave up knows it";
        EXPECT_TRUE(QTest::qWaitFor([&] { return form->edited() == "mine"; })) << form->edited();
        // Drops the typed text so that the next round starts alike. The rows are still there
        // although the reload did not finish.
        form->press("Escape");
        EXPECT_EQ(rfRowCount(form->window, RF_PRIMARY), 3);
    }
    reload();
    EXPECT_EQ(rfRowCount(form->window, RF_PRIMARY), 3);
}

TEST_P(WindowSaves, AreOverBeforeOtherRowsCome) {
    if (line)
        line->milliseconds = 20;
    fill(1, 3, u"mine");
    // The reload has to wait for the save, or it could bring back the old text of row 1 and lose
    // sight of "mine".
    form->press("Alt+S, Alt+L");
    EXPECT_TRUE(form->messages.empty());
    EXPECT_EQ(form->item(1, 3), "mine");
    fill(2, 3, u"mine");
    form->press("Alt+S");
    // Ends the form while its save may still be running. The rows are compared right afterwards,
    // so the save has to be finished by the time the form is gone.
    form.reset(); // its host ends the window
    EXPECT_EQ(stored(), "1|one|mine\n2|two|mine\n3|three|x\n");
}

} // namespace
