// One row that the database does not take, among others that it would.
#include "rf/engine/objects/columns/record_name.h"
#include "tests/rf/editing/form.h"
#include "tests/support/cut_connection.h"
#include "tests/support/mariadb_server.h"
#include "tests/support/postgres_server.h"
#include "tests/support/test_database.h"

namespace {

// Types into a form over a three-row table, saves it on each of three databases and checks what
// becomes of the changes the database refuses and of the others. SetUp creates the tables,
// connects, opens the form and retrieves; a test that calls open again gets a new form, which
// needs its own login and Retrieve before rows can be edited. Tests then change rows with fill or
// the row functions, save with Alt+S or rfUpdate, and compare the messages, the rows still pending
// in the form and the table itself. Answers to message boxes are arranged before the save that
// shows them.
class RefusedRows : public DatabaseTest {
protected:
    void SetUp() override {
        // The constraints decide which changes can be refused: a is unique, so a second 'one'
        // fails, and line refers to id 3, so that row cannot be deleted. Column b has no
        // constraint, so a change there is one the database would take.
        database.run(u"create table t (id integer primary key, a varchar(20) unique, b varchar(20));"
                     u"create table line (t integer references t (id));"
                     u"insert into t values (1, 'one', 'x'), (2, 'two', 'x'), (3, 'three', 'x'); "
                     u"insert into line values (3)");
        transaction = database.connect();
        open(0);
        rfSetTrans(form->window, transaction.get());
        ASSERT_EQ(form->instance->report->Retrieve(), 3);
    }
    void open(uint32_t extendedStyle) {
        std::u16string definition =
            formOf({{"id", "long", "", "key=yes"}, {"a"}, {"b"}}, button("save", 13, "header", 180));
        // The search finds the closing parenthesis before the first column, so the attributes land
        // inside it. Were that text not found, insert would throw std::out_of_range.
        definition.insert(definition.find(u") column(band"),
                          uR"(retrieve="select id, a, b from t order by id" update="t" updatewhere=1)");
        // The former form is destroyed here, and with it what was set on its window, such as the
        // transaction from SetUp.
        form.emplace(definition, 0, extendedStyle);
    }
    // Replaces the whole text of one field, with rows and columns counted from 1. The text is left
    // in the open editor, so the next click or the save has to take it over.
    void fill(int row, int column, std::u16string_view text) {
        form->click(cell(row, column));
        form->press("Ctrl+A");
        form->type(text);
    }
    // Asks the database and not the form, so a value that is only typed does not show up. Each row
    // reads like "1|one|x" and ends with a line break.
    std::string stored() { return database.query(u"select id, a, b from t order by id"); }

    // Declared before the form so that it is destroyed after it, as the window is given only a
    // bare pointer to it.
    std::unique_ptr<CVTransaction> transaction;
    std::optional<Form> form;
};
INSTANTIATE_TEST_SUITE_P(Database, RefusedRows,
                         testing::Values(TestDatabaseKind::sqlite, TestDatabaseKind::postgres,
                                         TestDatabaseKind::mariaDb),
                         testDatabaseName);

TEST_P(RefusedRows, ArePutRightOrGivenUpAlone) {
    fill(1, 3, u"mine");
    // Row 1 already holds 'one', so this row is refused while rows 1 and 3 could be stored.
    fill(2, 2, u"one");
    fill(3, 3, u"mine");
    form->press("Alt+S");
    ASSERT_EQ(form->messages.size(), 1u);
    EXPECT_THAT(form->messages[0], testing::StartsWith("\"2 one\" cannot be saved:\n\n"));
    EXPECT_THAT(form->messages[0], testing::Not(testing::HasSubstr("UPDATE")));
    EXPECT_EQ(form->at(), At(2, 2));
    // Without RF_EX_FORM_HABITS one refused row holds back the whole save, so even the good
    // changes to rows 1 and 3 are not stored yet.
    EXPECT_EQ(stored(), "1|one|x\n2|two|x\n3|three|x\n");
    // The save has put the cursor into the refused field, so the correction is typed without a
    // click.
    form->press("Ctrl+A");
    form->type(u"TWO");
    form->press("Alt+S");
    EXPECT_EQ(stored(), "1|one|mine\n2|TWO|x\n3|three|mine\n");

    // Somebody else changes one row and deletes another.
    fill(1, 3, u"a");
    fill(2, 3, u"a");
    fill(3, 3, u"a");
    // The form still holds the old rows. Its update of row 1 finds nothing, and that of row 2 is
    // refused although only b was typed there and only a was changed here.
    database.run(u"delete from t where id = 1; update t set a = 'zwei' where id = 2");
    // One answer for each of the two refused rows, arranged in advance because the box is open
    // while Alt+S is being handled.
    form->inNextMessageBox([&] { form->press("Alt+U"); });
    form->inNextMessageBox([&] { form->press("Alt+U"); });
    form->press("Alt+S");
    EXPECT_THAT(form->messages.back(), testing::HasSubstr("Somebody else changed or deleted it"));
    EXPECT_EQ(stored(), "2|zwei|x\n3|three|a\n");
    EXPECT_EQ(rfRowCount(form->window, RF_PRIMARY), 2);
    // Row 1 has left the form, so id 2 moved up to its place, with the stored values instead of
    // the typed "a".
    EXPECT_EQ(form->item(1, 2), "zwei");
    EXPECT_EQ(form->item(1, 3), "x");
    EXPECT_EQ(form->send(RFM_MODIFIEDCOUNT), 0);
}

TEST_P(RefusedRows, MayBeGoneWhenTheUserIsTold) {
    fill(2, 2, u"one");
    // Deletes the refused row during the error event, before the user is told, so the message and
    // the cursor must cope with a row that no longer exists.
    form->during = [&](int event, const int64_t*) {
        if (event == RF_DB_ERROR)
            rfDeleteRow(form->window, 2);
    };
    form->press("Alt+S");
    EXPECT_EQ(form->messages.size(), 1u);
    EXPECT_EQ(rfRowCount(form->window, RF_PRIMARY), 2);
}

TEST_P(RefusedRows, AreToldToHostsWhileTheOthersAreSaved) {
    open(RF_EX_FORM_HABITS);
    form->instance->report->table->connection.login = database.login();
    ASSERT_EQ(form->instance->report->Retrieve(), 3);
    fill(1, 3, u"mine");
    fill(2, 2, u"one");
    // A refused row does not make the result negative here; the host learns of it from the failure
    // kind and the event.
    EXPECT_EQ(rfUpdate(form->window), 0);
    EXPECT_EQ(rfGetFailureKind(), RF_FAILURE_DUPLICATE);
    EXPECT_THAT(form->events(), testing::Contains(RF_DB_ERROR));
    EXPECT_EQ(stored(), "1|one|mine\n2|two|x\n3|three|x\n");
    fill(2, 2, u"TWO");
    EXPECT_EQ(rfUpdate(form->window), 0);
    // An update without refusals leaves an empty failure text, so the duplicate reported before
    // does not linger.
    EXPECT_EQ(*rfGetFailure(), 0);
}

// Nobody has to give up what was typed into one row to save the rest.
TEST_P(RefusedRows, LeaveTheOthersToBeSavedInAWindowWithTheHabitsOfForms) {
    database.run(u"insert into t values (4, 'four', 'x'), (5, 'five', 'x')");
    open(RF_EX_FORM_HABITS);
    form->instance->report->table->connection.login = database.login();
    ASSERT_EQ(form->instance->report->Retrieve(), 5);
    fill(1, 3, u"mine");
    fill(2, 2, u"one");
    // Five changes, three of them refused: 2 and 4 take names that rows 1 and 5 hold, and 3 cannot
    // be deleted. The message names one and counts the rest, hence 2 saved and 2 more refused.
    fill(4, 2, u"five");
    fill(5, 3, u"mine");
    // Deleted last, because the rows below move up and the numbers used by fill would no longer
    // fit.
    rfDeleteRow(form->window, 3); // a line still needs it
    form->press("Alt+S");
    ASSERT_EQ(form->messages.size(), 1u);
    EXPECT_THAT(form->messages[0], testing::StartsWith("\"3 three\" cannot be deleted:\n\n"));
    EXPECT_THAT(form->messages[0], testing::EndsWith("\n\n2 other rows are saved. 2 other rows are refused, too."));
    EXPECT_EQ(stored(), "1|one|mine\n2|two|x\n3|three|x\n4|four|x\n5|five|mine\n");
    // Still pending are the two modified rows 2 and 4 and the deleted row 3.
    EXPECT_EQ(form->send(RFM_MODIFIEDCOUNT) + form->send(RFM_DELETEDCOUNT), 3);

    // Alt+K gives up the deletion. This save therefore shows two boxes, the deletion again and
    // then row 2, which makes three messages in all.
    form->inNextMessageBox([&] { form->press("Alt+K"); });
    form->press("Alt+S");
    ASSERT_EQ(form->messages.size(), 3u);
    EXPECT_THAT(form->messages[2], testing::StartsWith("\"2 one\" cannot be saved:\n\n"));
    EXPECT_THAT(form->messages[2], testing::EndsWith("\n\n1 other row is refused, too."));
    form->press("Ctrl+A");
    form->type(u"TWO");
    // Saves TWO, upon which the cursor goes to the next refused row, 4, and Ctrl+A selects its
    // text for FOUR.
    form->press("Alt+S, Ctrl+A");
    form->type(u"FOUR");
    form->press("Alt+S");
    EXPECT_EQ(stored(), "1|one|mine\n2|TWO|x\n3|three|x\n4|FOUR|x\n5|five|mine\n");
    EXPECT_EQ(form->send(RFM_MODIFIEDCOUNT) + form->send(RFM_DELETEDCOUNT), 0);
}

TEST_P(RefusedRows, ComeBackWhenTheyCannotBeDeleted) {
    fill(1, 3, u"a");
    rfDeleteRow(form->window, 3);
    form->inNextMessageBox([&] { form->press("Alt+K"); });
    form->press("Alt+S");
    ASSERT_EQ(form->messages.size(), 1u);
    EXPECT_THAT(form->messages[0], testing::StartsWith("\"3 three\" cannot be deleted:\n\n"));
    EXPECT_EQ(stored(), "1|one|a\n2|two|x\n3|three|x\n");
    // The row whose deletion was given up is back in the form and, as the next check shows, does
    // not count as modified.
    EXPECT_EQ(rfRowCount(form->window, RF_PRIMARY), 3);
    EXPECT_EQ(form->send(RFM_MODIFIEDCOUNT), 0);
}

TEST_P(RefusedRows, AreTakenAwayWhenTheyAreNew) {
    fill(1, 3, u"a");
    const int row = rfInsertRow(form->window, 0);
    // Id 2 is taken, so the primary key refuses the new row; Alt+R then removes it from the form,
    // while the change to row 1 is stored.
    fill(row, 1, u"2");
    fill(row, 2, u"again");
    form->inNextMessageBox([&] { form->press("Alt+R"); });
    form->press("Alt+S");
    ASSERT_EQ(form->messages.size(), 1u);
    EXPECT_THAT(form->messages[0], testing::StartsWith("\"2 again\" cannot be saved:\n\n"));
    EXPECT_EQ(stored(), "1|one|a\n2|two|x\n3|three|x\n");
    EXPECT_EQ(rfRowCount(form->window, RF_PRIMARY), 3);
}

TEST_P(RefusedRows, ComeIntoView) {
    // The id also serves as the text of a, which keeps it unique, and 60 rows are more than the
    // window shows.
    for (int id = 4; id <= 60; ++id)
        database.run(u"insert into t values (" + ShrIntegerText(id) + u", '" + ShrIntegerText(id) + u"', 'x')");
    ASSERT_EQ(form->instance->report->Retrieve(), 60);
    const RFView& view = form->instance->view;
    form->press("Ctrl+End, Shift+Tab, Ctrl+A");
    form->type(u"one");
    form->press("Ctrl+Home");
    // Makes sure that the last row is out of sight before the save. lastRow counts from 0, so 59
    // is row 60.
    ASSERT_LT(view.lastRow, 59);
    form->press("Alt+S");
    EXPECT_EQ(form->at(), At(60, 2));
    EXPECT_EQ(view.lastRow, 59);

    // So does a text that is no value.
    form->press("Shift+Tab, Ctrl+A");
    form->type(u"x");
    // The wheel scrolls the row away while the unfinished "x" stays in its field; the save has to
    // bring it back into view.
    form->turnWheel(20);
    ASSERT_LT(view.lastRow, 59);
    form->press("Alt+S");
    EXPECT_EQ(form->messages.size(), 2u);
    EXPECT_EQ(view.lastRow, 59);
}

// The server restarts in the middle of the work.
TEST_P(RefusedRows, WaitForTheServerToComeBack) {
    if (GetParam() != TestDatabaseKind::postgres)
        GTEST_SKIP() << "one server will do";
    fill(2, 3, u"mine");
    PostgresServer::instance().cutConnections();
    form->press("Alt+S");
    ASSERT_EQ(form->messages.size(), 1u);
    EXPECT_THAT(form->messages[0], testing::EndsWith("\n\nNothing was saved."));
    EXPECT_THAT(form->messages[0], testing::Not(testing::HasSubstr("UPDATE")));
    EXPECT_EQ(form->item(2, 3), "mine");
    // The second save succeeds without another message, so the lost connection has been replaced
    // and the typed value was kept for it.
    form->press("Alt+S");
    EXPECT_EQ(form->messages.size(), 1u) << form->messages.back();
    // Reads the row anew, so "mine" now comes from the database and not from the editor.
    EXPECT_EQ(form->instance->report->Retrieve(), 3);
    EXPECT_EQ(form->item(2, 3), "mine");
}

// The program lives on, and so does all that was typed.
TEST_P(RefusedRows, AreNoneWhenTheServerStops) {
    if (isSqlite())
        GTEST_SKIP() << "it has no server";
    CutConnection line(isPostgres() ? PostgresServer::instance().port() : MariaDbServer::instance().port());
    open(RF_EX_FORM_HABITS);
    form->instance->report->table->connection.login = line.loginThrough(database.login());
    ASSERT_EQ(form->instance->report->Retrieve(), 3);
    for (int row = 1; row <= 3; ++row)
        fill(row, 3, u"mine");
    // Set only after the Retrieve, which needs a working line; the connection then goes at the
    // first UPDATE.
    line.goneAt = "UPDATE";
    // Negative, unlike the 0 for single refused rows: the save as a whole has failed, and all
    // three rows stay modified for another try.
    EXPECT_LT(rfUpdate(form->window), 0);
    ASSERT_EQ(form->messages.size(), 1u);
    EXPECT_THAT(form->messages[0], testing::EndsWith("Nothing was saved."));
    EXPECT_EQ(form->send(RFM_MODIFIEDCOUNT), 3);
    line.goneAt = nullptr;
    line.isGone = false;
    EXPECT_EQ(rfUpdate(form->window), 0);
    EXPECT_EQ(stored(), "1|one|mine\n2|two|mine\n3|three|mine\n");
}

TEST(RecordNames, AreNoTicks) {
    const Form form(formOf({{"done", "long", "checkbox.text=\"\" checkbox.on=\"1\" checkbox.off=\"0\""}, {"a"}},
                           R"(data(1, "Ann", 0, null,))"));
    const RFDataBuffer& rows = form.instance->columns->primary;
    // The column done is shown as a checkbox, so its 1 is passed over for "Ann". The second row
    // has only a 0 there and a null, and gets an empty name rather than "0".
    EXPECT_EQ(rfRecordName(*form.instance, rows, 0), u"Ann");
    EXPECT_EQ(rfRecordName(*form.instance, rows, 1), u"");
}

TEST(RecordNames, AreForPeople) {
    const Form form(formOf({{"id"}, {"a"}}, R"(data("0b8f3c52-5b1e-4c0e-9a51-d1c1b1f6f0aa", "Ann",
                                                    "0b8f3c52-5b1e-4c0e-9a51-d1c1b1f6f0ab", null))"));
    const RFDataBuffer& rows = form.instance->columns->primary;
    EXPECT_EQ(rfRecordName(*form.instance, rows, 0), u"Ann");
    // An identifier like this gives way to a readable text, but still names the row when the other
    // column is null.
    EXPECT_EQ(rfRecordName(*form.instance, rows, 1), u"0b8f3c52-5b1e-4c0e-9a51-d1c1b1f6f0ab");
}

TEST(RecordNames, AreWholeKeys) {
    Form form(formOf({{"bill"}, {"part", "long"}, {"ware"}}, R"(data("A7", 2, "lamp"))"));
    // Columns count from 1 here, so these are bill and part. The name joins both key values with a
    // space and leaves out ware, which is no key.
    for (const int column : {1, 2})
        form.instance->columns->columns[size_t(column)].flags.set(RFColumnFlag::key);
    EXPECT_EQ(rfRecordName(*form.instance, form.instance->columns->primary, 0), u"A7 2");
}

} // namespace
