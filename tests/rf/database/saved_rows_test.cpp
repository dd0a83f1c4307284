// After a save each row is the row in the database, whoever made its key and its values.
#include "rf/api/assembly.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/rows/store/items.h"
#include "rf/json/export.h"
#include "rf/json/import.h"
#include "rf/storage/report_file.h"
#include "runtime/text/text.h"
#include "tests/rf/database/report.h"

#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;

// Changes rows in a compiled report, saves them with Update() and checks that the report and the
// table then hold the same, on SQLite, MariaDB and PostgreSQL. A case creates its table with
// database.run(), which goes past the report, and in most cases open() then compiles a report over
// it and retrieves. change() and add() edit rows, save() writes them, and rows() is compared with
// stored(), which repeats the report's own select. Statements run between open() and the save play
// the part of somebody else at work. Cases about rollback hand the report a transaction, save with
// Update(false) and end the transaction themselves.
class SavedRows : public ReportTest {
protected:
    // The first name in the list also becomes the order, so "id, name" gives "order by id" and
    // stored() lists rows in the order of the retrieval. The columns of the report must stand in
    // the order of the names. The table has to exist already, as the report is retrieved here;
    // what others do to it meanwhile belongs after this call.
    void open(std::u16string_view columns, std::u16string_view names, std::u16string_view update = u"updatewhere=1",
              std::u16string_view settings = {}) {
        compile(std::u16string(columns) + u" retrieve=\"select " + std::u16string(names) + u" from t order by " +
                    std::u16string(names.substr(0, names.find(u','))) + u"\" update=\"t\" " + std::u16string(update),
                settings);
        ASSERT_GE(report().Retrieve(), 0);
        // The same statement as in the report, kept so that stored() reads what a new retrieval
        // would.
        m_select = u"select " + std::u16string(names) + u" from t order by " +
                   std::u16string(names.substr(0, names.find(u',')));
    }
    // Runs before or after each row's insert or update, as the database can.
    void makeTrigger(std::u16string_view event, std::u16string_view assignment) {
        // The assignment must start with the bare name of one column, since "new." is put right
        // before it for MariaDB and PostgreSQL.
        const std::u16string when = std::u16string(event) + u" on t for each row ";
        const std::u16string set(assignment);
        // SQLite cannot assign to new, so the trigger updates the stored row afterwards and finds
        // it by its rowid. That second update does not fire an update trigger again, because
        // recursive triggers are off by default.
        if (isSqlite())
            return run(u"create trigger tr after " + std::u16string(event) + u" on t begin update t set " + set +
                       u" where rowid = new.rowid; end");
        if (isMariaDb())
            return run(u"create trigger tr before " + when + u"set new." + set);
        // The body of the function is itself a quoted text, hence the doubled quotes: 'K' goes in
        // as ''K''. Dropping the table takes the trigger with it but leaves the function, so it
        // has to be "or replace" for the next round.
        run(u"create or replace function f() returns trigger language plpgsql as 'begin new." + ShrDoubled(set, u"'") +
            u"; return new; end'");
        run(u"create trigger tr before " + when + u"execute function f()");
    }
    // Commits on a connection of its own, so that the report's connection sees the trigger.
    void run(std::u16string_view statement) {
        const auto transaction = database.connect();
        ASSERT_TRUE(ShrDbExecuteImmediate(*transaction, statement)) << ShrToUtf8(transaction->errorText);
        ASSERT_TRUE(ShrDbCommit(*transaction));
    }
    // Returns the row counted from zero, as change() takes it, while InsertRow() and DeleteRow()
    // count from one. Columns count from one in change() too. The row goes to the end, and its
    // index holds only until a row before it is deleted or inserted.
    int add(int column, std::u16string_view text) {
        const int row = report().InsertRow(0) - 1;
        change(row, column, text);
        return row;
    }
    // The second Update() would have to write again, and could fail, if the first had left a row
    // marked as changed or with values that the database does not hold.
    void save() {
        ASSERT_EQ(report().Update(), 0) << (messages.empty() ? "" : messages.back());
        EXPECT_EQ(report().Update(), 0) << "nothing is left to be written";
    }
    std::string stored() { return database.query(m_select); }

    std::u16string m_select;
};
ROWFRAME_ON_EVERY_DATABASE(SavedRows);

// The space at the end matters: callers put the next column or "retrieve=" right behind it.
constexpr std::u16string_view kName = u"column=(type=char(40) name=name dbname=\"t.name\" update=yes) ";

// Also when another copy of the report saves the row, and in a copy of the row itself.
TEST_P(SavedRows, WhatNobodyTouchedInANewRowIsTheDatabasesToFill) {
    // The table has a default for b too, but the report starts b with null. That is a value of the
    // report, so null is stored and not 8, whereas a is left to its default 7.
    constexpr std::u16string_view kColumns = uR"(column=(type=long name=id dbname="id" key=yes update=yes)
        column=(type=long name=a dbname="a" update=yes) column=(type=long name=b dbname="b" update=yes initial="null"))";
    for (const std::u16string_view settings : {u"DisableBind=0", u"DisableBind=1"}) {
        SCOPED_TRACE(ShrToUtf8(settings));
        database.run(u"drop table if exists t");
        database.run(u"create table t (id integer primary key, a integer default 7, b integer default 8)");
        open(kColumns, u"id, a, b", u"updatewhere=1", settings);
        // Adds two rows that look alike before the save. In the first nobody touches a, so the
        // database puts 7 there; in the second a is set to 5 and emptied again, which counts as a
        // value and is stored as null.
        const auto addFrom = [&](int id) {
            change(add(1, ShrIntegerText(id)), 1, ShrIntegerText(id));
            const int emptied = add(1, ShrIntegerText(id + 1));
            for (const std::u16string_view text : {u"5", u""})
                change(emptied, 2, text);
        };
        addFrom(1);
        // The copied rows must keep the difference between untouched and emptied. They come with
        // keys 1 and 2 and need new ones before the save.
        ASSERT_EQ(report().copyRows(1, 2, 0, *instance, 3, 0), 0);
        change(2, 1, u"3");
        change(3, 1, u"4");
        save();
        EXPECT_EQ(rows(), "1|7|null\n2|null|null\n3|7|null\n4|null|null\n");
        EXPECT_EQ(stored(), rows());

        // Loads a second report from the full state of this one, with whatever unsaved rows it has
        // at that moment, and sets the login that it will save with.
        const auto copyOfReport = [&] {
            auto copy = rfLoadFullState(rfExtensions(), nullptr, *rfGetFullState(*instance), nullptr).instance;
            copy->report->table->connection.login = database.login(settings);
            return copy;
        };
        // These two are taken before rows 5 and 6 exist, so they learn of them only by the change
        // blob and by JSON. The backup is taken afterwards and has them from the full state.
        const auto server = copyOfReport(), importer = copyOfReport();
        addFrom(5);
        const auto backup = copyOfReport();
        int count = 0;
        EXPECT_EQ(server->report->SetChangeBlob(report().GetChangeBlob(count)), 0);
        CJsonSaxGenerator json;
        rfJsonRowExportRangeWithChildren(json, *instance, {.onlyChanged = true}, RFJsonForm::withHeader);
        RFJsonErrorList errors;
        rfJsonImport(*importer->report, {RFJsonImportRequest::Way::byName, json.GetText()}, errors);
        // Three ways of carrying the unsaved rows, one result: 5 keeps its untouched a and gets 7,
        // 6 keeps its emptied a and gets null.
        for (RFInstance* const copy : {backup.get(), server.get(), importer.get()}) {
            EXPECT_EQ(copy->report->Update(), 0);
            EXPECT_EQ(database.query(u"select id, a, b from t where id > 4 order by id"), "5|7|null\n6|null|null\n");
            // Makes room for the next copy, which inserts the same keys 5 and 6.
            database.run(u"delete from t where id > 4");
        }
    }
}

// A host saves again and again, and may take all of it back.
TEST_P(SavedRows, GoIntoATransactionOnceAndLeaveItWithNothing) {
    database.run(u"create table t (id " + identityType() +
                 u" primary key, name varchar(40), state varchar(9) default 'new')");
    database.run(
        u"insert into t (name, state) values ('Ann', 'old'); insert into t (name, state) values ('Bob', 'old')");
    open(u"column=(type=long name=id dbname=\"t.id\" key=yes identity=yes update=yes) " + std::u16string(kName) +
             u"column=(type=char(9) name=state dbname=\"t.state\" update=yes)",
         u"id, name, state");
    const auto transaction = database.connect();
    report().SetTransaction(transaction.get());
    // With false the report writes but keeps its changes marked, as the star in "Anna*" shows
    // below, until ResetUpdate() says that they are final.
    const auto saves = [&] { EXPECT_EQ(report().Update(false), 0) << (messages.empty() ? "" : messages.back()); };

    change(0, 2, u"Anna");
    const int row = add(2, u"Eve");
    const std::string before = rows();
    saves();
    // The new row already shows the key 3 and the state that the database gave it, although
    // nothing is committed.
    EXPECT_EQ(rows(), "1|Anna*|old\n2|Bob|old\n3|Eve|new\n");
    ASSERT_TRUE(ShrDbRollback(*transaction));
    // Tells the report that its writes are gone. Key and state of the new row must go too, or the
    // next save would take the row for a stored one.
    rfFollowRollback(*instance);
    EXPECT_EQ(rows(), before);

    // Saving twice in one transaction must not insert Eve twice.
    saves();
    saves();
    change(0, 2, u"Anne");
    change(row, 2, u"Eva");
    // Deletes Bob, so Eva moves from index 2 to index 1 and the variable row no longer points to
    // her.
    EXPECT_EQ(report().DeleteRow(2), 1);
    add(2, u"Never");
    saves();
    // This row was inserted earlier in the same transaction, so dropping it from the report is not
    // enough: the next save has to delete it from the table.
    EXPECT_EQ(report().DeleteRow(3), 1);
    saves();
    ASSERT_TRUE(ShrDbCommit(*transaction));
    EXPECT_EQ(database.query(u"select name, state from t order by id"), "Anne|old\nEva|new\n");

    change(1, 2, u"Evi"); // what is committed stays so, although the host has not said it yet
    saves();
    // This time nobody calls rfFollowRollback(). The next save has to find out that Evi was taken
    // back and write her again, yet must not insert the row once more, since its insert was
    // committed before.
    ASSERT_TRUE(ShrDbRollback(*transaction));
    saves();
    ASSERT_TRUE(ShrDbCommit(*transaction));
    report().ResetUpdate();
    EXPECT_EQ(stored(), rows());
    EXPECT_EQ(database.query(u"select name from t order by id"), "Anne\nEvi\n");

    change(0, 2, u"Ann");
    saves();
    change(0, 2, u"Anne");
    // Without its original value the name looks unchanged, although the transaction has written
    // "Ann" and the report shows "Anne".
    instance->columns->primary.dropOriginal(0, 2); // as by an undo
    EXPECT_EQ(report().DeleteRow(1), 1);
    // The delete has to work from both states of the table. In the first round the row is there as
    // "Ann", written in this transaction; after the rollback it is "Anne" again, and the default
    // updatewhere=1 compares the name as well.
    for (const bool isLast : {false, true}) {
        saves();
        ASSERT_TRUE(isLast ? ShrDbCommit(*transaction) : ShrDbRollback(*transaction));
    }
    EXPECT_EQ(database.query(u"select name from t order by id"), "Evi\n");
    report().ResetUpdate();

    const int emptied = add(2, u"Ada");
    saves();
    change(emptied, 2, u"");
    // Column 0 means the row as a whole, and the row counts from one here. The report now takes
    // the row for unchanged while its name differs from the "Ada" in the open transaction.
    rfTableSetRowStatus(table(), 0, emptied + 1, int(RFRowStatus::notModified)); // as by an undo
    // The name is changed after the save of its round, so "Adam" is written in the second round
    // and "Ad" never. That is why the table ends with "Adam".
    for (const std::u16string_view name : {u"Adam", u"Ad"}) {
        saves();
        ASSERT_TRUE(ShrDbCommit(*transaction));
        report().ResetUpdate();
        change(emptied, 2, name);
    }
    EXPECT_EQ(database.query(u"select name from t order by id"), "Evi\nAdam\n");
}

TEST_P(SavedRows, MayGoIntoTwoTablesOfOneTransaction) {
    for (const std::u16string_view table : {u"t", u"other"})
        database.run(u"create table " + std::u16string(table) + u" (id integer primary key, name varchar(40))");
    open(u"column=(type=long name=id dbname=\"id\" key=yes update=yes) " + std::u16string(kName), u"id, name");
    const auto transaction = database.connect();
    report().SetTransaction(transaction.get());
    change(add(2, u"Ann"), 1, u"1");
    // What was written counts for each table by itself. The row is new to "other" although "t"
    // already has it, and on the return to "t" a second insert would break the primary key.
    for (const std::u16string_view table : {u"t", u"other", u"t"}) {
        report().table->updateTable = table;
        EXPECT_EQ(report().Update(false), 0);
    }
    ASSERT_TRUE(ShrDbCommit(*transaction));
    EXPECT_EQ(stored() + database.query(u"select * from other"), "1|Ann\n1|Ann\n");
}

// The INSERT leaves the key out, so a typed one would lead the next change to another row.
TEST_P(SavedRows, AKeyThatIsNotWrittenIsMadeByTheDatabaseOrRefused) {
    database.run(u"create table t (id " + identityType() + u" primary key, name varchar(40))");
    database.run(u"insert into t (name) values ('Ann'); insert into t (name) values ('Bob')");
    open(u"column=(type=long name=id dbname=\"t.id\" key=yes) " + std::u16string(kName), u"id, name");
    const int row = add(2, u"Eve");
    // The database would give Eve the key 3 while the report went on showing 2, and the next
    // change to Eve would land on Bob.
    change(row, 1, u"2");
    EXPECT_EQ(report().Update(), -1);
    EXPECT_THAT(messages.back(), HasSubstr("column id is not written"));
    // An emptied key is nobody's wish, so the row can be saved, and the report takes over the 3
    // that the database makes. The change and the delete that follow must reach that row and leave
    // Bob alone.
    change(row, 1, u"");
    save();
    EXPECT_EQ(rows(), "1|Ann\n2|Bob\n3|Eve\n");
    change(row, 2, u"Eva");
    save();
    EXPECT_EQ(report().DeleteRow(row + 1), 1);
    save();
    EXPECT_EQ(stored(), "1|Ann\n2|Bob\n");
}

TEST_P(SavedRows, TheDatabaseCountsOnBehindTheKeysThatRowsBring) {
    database.run(u"create table t (id " + identityType() + u" primary key, name varchar(40))");
    open(u"column=(type=long name=id dbname=\"t.id\" key=yes update=yes) " + std::u16string(kName), u"id, name");
    // The higher key comes first on purpose: the counter has to follow the highest key and not the
    // last, so Eve gets 8 and not 6. PostgreSQL does not move its counter for a key that an INSERT
    // brings, so the save has to see to it.
    change(add(2, u"Ann"), 1, u"7");
    change(add(2, u"Bob"), 1, u"5");
    save();
    database.run(u"insert into t (name) values ('Eve')");
    EXPECT_EQ(stored(), "5|Bob\n7|Ann\n8|Eve\n");
}

TEST_P(SavedRows, AnEmptiedValueIsNullWhereItsTypeHasNoEmptyText) {
    using Types = std::vector<std::pair<std::u16string_view, std::u16string_view>>;
    // Each type comes with a valid first value, because the save has to find the row by its old
    // value under updatewhere=1. That is hardest for json in PostgreSQL, which has no = operator.
    // The varchar is the counterexample that keeps its empty text.
    const Types types =
        isPostgres() ? Types{{u"uuid", u"'0e37df36-f698-11e6-8dd4-cb9ced3df976'"},
                             {u"jsonb", u"'{}'"},
                             {u"json", u"'{}'"},
                             {u"interval", u"'1 day'"},
                             {u"inet", u"'10.0.0.1'"},
                             {u"text[]", u"'{a}'"},
                             {u"mood", u"'glad'"},
                             {u"varchar(9)", u"'x'"}}
        : isMariaDb()
            ? Types{{u"inet6", u"'::1'"}, {u"enum('a', 'b')", u"'a'"}, {u"json", u"'{}'"}, {u"varchar(9)", u"'x'"}}
            : Types{{u"varchar(9)", u"'x'"}};
    // The type has to exist before the table that uses it. With "cascade" an old table that still
    // has a column of this type does not prevent the drop.
    if (isPostgres())
        database.run(u"drop type if exists mood cascade; create type mood as enum ('glad', 'sad')");
    for (const auto& [type, value] : types)
        for (const std::u16string_view settings : {u"DisableBind=0", u"DisableBind=1"}) {
            SCOPED_TRACE(ShrToUtf8(type) + " " + ShrToUtf8(settings));
            database.run(u"drop table if exists t");
            database.run(u"create table t (id integer primary key, name " + std::u16string(type) + u")");
            database.run(u"insert into t values (1, " + std::u16string(value) + u")");
            open(u"column=(type=long name=id dbname=\"t.id\" key=yes update=yes) " + std::u16string(kName), u"id, name",
                 u"updatewhere=1", settings);
            change(0, 2, u"");
            save();
            const bool hasEmptyText = type.starts_with(u"varchar");
            EXPECT_EQ(database.query(u"select count(*) from t where name is null"), hasEmptyText ? "0\n" : "1\n");
            // The report has to show the same null as the table, or the next save would look for
            // an empty text.
            EXPECT_EQ(table().primary.item(0, 2).isNull(), !hasEmptyText);
        }
}

// One way for a row to come by its key: how the report declares the column, what the user types
// into it, and what is expected in the table when no trigger interferes.
struct KeyCase {
    std::u16string_view definition; // of the column in the report
    std::u16string_view typed;
    const char* stored; // nothing: whatever the database makes
};

// Defaults and triggers make keys that no counter knows. A trigger may also change one that was typed.
TEST_P(SavedRows, KeysOfAnyMakingLeadBackToTheirRows) {
    const KeyCase cases[] = {{u"key=yes update=yes", u"", nullptr},
                             {u"key=yes identity=yes update=yes", u"", nullptr},
                             {u"key=yes", u"", nullptr},
                             {u"key=yes update=yes", u"typed", "typed"}};
    for (const bool hasTrigger : {false, true}) {
        for (const KeyCase& test : cases) {
            SCOPED_TRACE(ShrToUtf8(test.definition) + (hasTrigger ? " with a trigger" : ""));
            database.run(u"drop table if exists t");
            // Random keys, so no counter or last inserted number tells which one a row got. The
            // hex text has 32 characters and a UUID 36, so both fit into varchar(40).
            const std::u16string_view maker = isPostgres()  ? u"(cast(gen_random_uuid() as text))"
                                              : isMariaDb() ? u"(uuid())"
                                                            : u"(lower(hex(randomblob(16))))";
            database.run(u"create table t (id varchar(40) default " + std::u16string(maker) +
                         u" primary key, name varchar(40))");
            // The key is then made from the name, "two" giving "KTWO", even where "typed" was
            // entered. In SQLite it changes after the INSERT has stored the row, so the key that
            // was sent or made by the default is already out of date.
            if (hasTrigger)
                makeTrigger(u"insert",
                            isSqlite() ? u"id = 'K' || upper(new.name)" : u"id = concat('K', upper(new.name))");
            open(u"column=(type=char(40) name=id dbname=\"t.id\" " + std::u16string(test.definition) + u") " +
                     std::u16string(kName),
                 u"id, name");
            const int first = add(2, u"one"), second = add(2, u"two");
            if (!test.typed.empty())
                change(second, 1, test.typed);
            save();
            EXPECT_EQ(table().primary.item(second, 1).text.empty(), false);
            // A key from the random default can only be checked for being there. A typed one or
            // one from the trigger is known beforehand.
            if (hasTrigger || test.stored) {
                EXPECT_EQ(ShrToUtf8(table().primary.item(second, 1).text), hasTrigger ? "KTWO" : test.stored);
            }
            // The trigger works on inserts alone, so the key stays "KTWO" although the name
            // changes. This update and the delete below succeed only if the report holds the key
            // as stored.
            change(second, 2, u"TWO");
            save();
            EXPECT_EQ(report().DeleteRow(first + 1), 1);
            save();
            EXPECT_EQ(stored(), rows());
        }
    }
}

// Columns that the database fills in stand in the report at once, so that the next save finds the row under any
// "updatewhere".
TEST_P(SavedRows, WhatTheDatabaseFillsInIsTakenOver) {
    for (const std::u16string_view where : {u"updatewhere=0", u"updatewhere=1", u"updatewhere=2"}) {
        for (const std::u16string_view settings : {u"DisableBind=0", u"DisableBind=1"}) {
            SCOPED_TRACE(ShrToUtf8(where) + " " + ShrToUtf8(settings));
            database.run(u"drop table if exists t");
            // One column for each way of being filled: state by a default, twice by a generated
            // value, times by a trigger on updates, and kind by a default where null is forbidden,
            // so that sending null for the untouched column would fail.
            database.run(u"create table t (id integer primary key, name varchar(40), state varchar(40) default 'new', "
                         u"twice integer generated always as (id * 2) stored, times integer default 0, kind varchar(9) "
                         u"default 'plain' not null)");
            makeTrigger(u"update", u"times = old.times + 1");
            open(u"column=(type=long name=id dbname=\"t.id\" key=yes update=yes) " + std::u16string(kName) +
                     u"column=(type=char(40) name=state dbname=\"t.state\" update=yes) column=(type=long name=twice "
                     u"dbname=\"t.twice\") column=(type=long name=times dbname=\"t.times\" update=yes) "
                     u"column=(type=char(9) name=kind dbname=\"t.kind\" update=yes)",
                 u"id, name, state, twice, times, kind", where, settings);
            add(1, u"1");
            add(1, u"2");
            // The first round inserts both rows, the next two update them. The count goes from 0
            // to 1 with "b", and under updatewhere=1 the save of "c" has to look for 1; a report
            // that still held 0 would not find its row.
            for (const std::u16string_view name : {u"a", u"b", u"c"}) {
                change(0, 2, name);
                change(1, 2, name);
                save();
                EXPECT_EQ(stored(), rows());
            }
        }
    }
}

// A row with a new key is deleted and inserted again. Others' work goes with it, or nothing happens.
TEST_P(SavedRows, ANewKeyTakesNothingBack) {
    for (const std::u16string_view where : {u"updatewhere=0", u"updatewhere=1", u"updatewhere=2"}) {
        SCOPED_TRACE(ShrToUtf8(where));
        database.run(u"drop table if exists t");
        database.run(u"create table t (id integer primary key, name varchar(40), note varchar(40), created varchar(9) "
                     u"default 'now')");
        // The report does not know the column created. It is null in the first two rows, so
        // deleting them loses nothing there, but the third holds "then".
        database.run(u"insert into t values (1, 'a', 'x', null), (2, 'b', 'y', null), (3, 'c', 'z', 'then')");
        open(u"column=(type=long name=id dbname=\"t.id\" key=yes update=yes) " + std::u16string(kName) +
                 u"column=(type=char(40) name=note dbname=\"t.note\" update=yes)",
             u"id, name, note", where);
        database.run(u"update t set note = 'theirs' where id = 1");
        // The two rows trade their keys, so neither can be inserted before the other is deleted.
        change(0, 1, u"2");
        change(1, 1, u"1");
        // Only updatewhere=1 compares the note, which nobody changed in this report, and finds
        // "theirs" instead of "x". Under the other two the row moves to its new key with the note
        // as it stands in the table.
        const bool isAllowed = where != u"updatewhere=1";
        EXPECT_EQ(report().Update(), isAllowed ? 0 : -1) << messages.back();
        EXPECT_EQ(stored(), isAllowed ? "1|b|y\n2|a|theirs\n3|c|z\n" : "1|a|theirs\n2|b|y\n3|c|z\n");
        if (isAllowed) {
            // The report keeps its own order of rows and has taken over "theirs". The next change
            // to that note can therefore be saved.
            EXPECT_EQ(rows(), "2|a|theirs\n1|b|y\n3|c|z\n");
            change(0, 3, u"mine");
            save();
        }

        // Starts over from the table, which also drops the trade of keys where it was refused.
        ASSERT_EQ(report().Retrieve(), 3);
        change(2, 1, u"4");
        EXPECT_EQ(report().Update(), -1) << "nobody would write when it was created";
        EXPECT_THAT(messages.back(), HasSubstr("columns that the report does not write"));
        // With nothing left to lose in the unknown column, the same pending change goes through.
        database.run(u"update t set created = null");
        save();
    }
}

// A value that the database stores in another spelling than the typed one: the type in the table,
// the type in the report, the text entered and the text expected afterwards.
struct SpelledCase {
    std::u16string_view stored, declared, typed;
    const char* shown;
};

// The next save looks for the value as it is.
TEST_P(SavedRows, ValuesAreShownAsTheDatabaseSpellsThem) {
    // A set lists its members in the order of its definition, so "it,de" becomes "de,it". A
    // two-digit year gets its century, 26 becoming 2026. The 0 has to arrive as a number, since
    // MariaDB reads the text '0' as the year 2000.
    const std::vector<SpelledCase> ofMariaDb = {{u"set('de', 'it')", u"char(20)", u"it,de", "de,it"},
                                                {u"year", u"long", u"26", "2026"},
                                                {u"year", u"long", u"0", "0"}};
    const std::vector<SpelledCase> ofPostgres = {{u"jsonb", u"char(20)", u"{\"a\":1}", "{\"a\": 1}"},
                                                 {u"interval", u"char(20)", u"90 minutes", "01:30:00"}};
    // SQLite has no cases here, so the loop does nothing there.
    for (const SpelledCase& test : isMariaDb() ? ofMariaDb : isPostgres() ? ofPostgres : std::vector<SpelledCase>()) {
        SCOPED_TRACE(test.shown);
        database.run(u"drop table if exists t; create table t (id integer primary key, v " +
                     std::u16string(test.stored) + u", name varchar(40)); insert into t values (1, null, 'a')");
        open(u"column=(type=long name=id dbname=\"t.id\" key=yes) column=(name=v dbname=\"t.v\" update=yes type=" +
                 std::u16string(test.declared) + u") " + std::u16string(kName),
             u"id, v, name");
        change(0, 2, test.typed);
        save();
        EXPECT_EQ(rows(), "1|" + std::string(test.shown) + "|a\n");
        // Changes another column, so that v serves only to find the row under updatewhere=1. A
        // report that still held 26 would look in vain for the year 2026.
        change(0, 3, u"b");
        save();
    }
}

// Another column may have the name of one of the table.
TEST_P(SavedRows, AGeneratedColumnNeedsNoTableInItsName) {
    database.run(
        u"create table t (id integer primary key, name varchar(40), twice integer generated always as (id * 2) "
        u"stored, note varchar(40) default 'of the table')");
    // The last column is called note like one in the table, but the select computes it from the
    // name. After the insert twice is read back as 8, while note stays null and must not become
    // "of the table".
    open(u"column=(type=long name=id dbname=\"id\" key=yes update=yes) column=(type=char(40) name=name dbname=\"name\" "
         u"update=yes) column=(type=long name=twice dbname=\"twice\") column=(type=char(40) name=note dbname=\"note\")",
         u"id, name, twice, upper(name) as note");
    add(1, u"4");
    save();
    EXPECT_EQ(rows(), "4|null|8|null\n");
}

// Somebody else's change and the edits made in the report without knowing of it. The row numbers
// in the edits already count the new row, where one is put first.
struct TradeCase {
    std::u16string_view theirs;                                     // what somebody else did meanwhile
    std::vector<std::tuple<int, int, std::u16string_view>> changes; // row, column and value
    bool isNewRowFirst = false;
    const char* saved = nullptr; // nothing: the update is refused
};

// A key that has just got another row leads to no other one.
TEST_P(SavedRows, KeysThatTradePlacesLeadToTheirOwnRows) {
    // In the first four cases key 2 has gone from the table and a row of this report takes it. The
    // edits to the old row 2 would then hit the newcomer: in the first, 'a' moves from 1 to 2, and
    // "set id = 1 where id = 2" would move it straight back. In the last case the old rows are
    // still there, so 'a' goes to 4 and 'b' to the freed 1.
    const TradeCase cases[] = {
        {u"update t set id = 20 where id = 2", {{0, 1, u"2"}, {1, 1, u"1"}}},
        {u"delete from t where id = 2", {{0, 1, u"2"}, {1, 1, u"9"}}},
        {u"delete from t where id = 2", {{0, 1, u"2"}, {0, 2, u"new"}, {2, 2, u"mine"}}, true},
        {u"update t set id = 20 where id = 2", {{0, 1, u"2"}, {1, 2, u"mine"}}},
        {u"update t set name = 'theirs' where id = 3", {{0, 1, u"4"}, {1, 1, u"1"}}, false, "1|b\n3|theirs\n4|a\n"},
    };
    for (const std::u16string_view where : {u"updatewhere=0", u"updatewhere=2"}) {
        for (const TradeCase& test : cases) {
            SCOPED_TRACE(ShrToUtf8(where) + " " + ShrToUtf8(test.theirs));
            database.run(u"drop table if exists t; create table t (id integer primary key, name varchar(40));"
                         u"insert into t values (1, 'a'), (2, 'b'), (3, 'c')");
            open(u"column=(type=long name=id dbname=\"t.id\" key=yes update=yes) " + std::u16string(kName), u"id, name",
                 std::u16string(where) + u" updatekeyinplace=yes");
            database.run(test.theirs);
            // Read after the others' change, so a refused update has to leave their work in place
            // and nothing of its own.
            const std::string before = stored();
            if (test.isNewRowFirst)
                report().InsertRow(1);
            for (const auto& [row, column, value] : test.changes)
                change(row, column, value);
            EXPECT_EQ(report().Update(), test.saved ? 0 : -1);
            EXPECT_EQ(stored(), test.saved ? test.saved : before);
        }
    }
    // Where keys may come twice for a moment, other values tell the rows apart.
    database.run(
        u"drop table t; create table t (id integer, name varchar(40)); insert into t values (1, 'a'), (2, 'b')");
    open(u"column=(type=long name=id dbname=\"t.id\" key=yes update=yes) " + std::u16string(kName), u"id, name",
         u"updatewhere=1 updatekeyinplace=yes");
    change(0, 1, u"2");
    change(1, 1, u"1");
    save();
    EXPECT_EQ(stored(), "1|b\n2|a\n");
}

TEST_P(SavedRows, AWholeNumberStaysWholeWhereAColumnKeepsWhatComes) {
    if (!isSqlite())
        return;
    // Without a declared type SQLite keeps a value in the form in which it comes. A 7 sent as a
    // floating-point number would be stored as real, although the report has one type for both
    // values.
    database.run(u"create table t (id integer primary key, n); insert into t values (1, 3), (2, 3)");
    open(u"column=(type=long name=id dbname=\"t.id\" key=yes) column=(type=number name=n dbname=\"t.n\" update=yes) ",
         u"id, n");
    change(0, 2, u"7");
    change(1, 2, u"7.5");
    save();
    EXPECT_EQ(database.query(u"select n, typeof(n) from t order by id"), "7|integer\n7.5|real\n");
}

TEST_P(SavedRows, ANewKeyCostsNoChildren) {
    if (isSqlite())
        return; // rows of other tables do not go with a deleted one, unless a host wants it
    database.run(u"create table t (id integer primary key, name varchar(40)); insert into t values (1, 'a');"
                 u"create table child (id integer, foreign key (id) references t (id) on delete cascade);"
                 u"insert into child values (1)");
    open(u"column=(type=long name=id dbname=\"t.id\" key=yes update=yes) " + std::u16string(kName), u"id, name");
    // Changing the key means deleting row 1 and inserting row 2, and the delete would take the
    // child along by its cascade. The update is refused before that happens.
    change(0, 1, u"2");
    EXPECT_EQ(report().Update(), -1);
    EXPECT_THAT(messages.back(), HasSubstr("Rows of another table would go"));
    EXPECT_EQ(database.query(u"select * from child"), "1\n");
    // Its foreign key would keep t from being dropped later.
    database.run(u"drop table child");
}

// A host of SQLite can want them to go with a deleted row, and keep both tables in a file beside its main one.
TEST_P(SavedRows, ANewKeyCostsNoChildrenInAnAttachedFile) {
    if (!isSqlite())
        return;
    const auto transaction = database.connect();
    for (const std::u16string_view statement :
         {u"pragma foreign_keys = on", u"attach ':memory:' as shop",
          u"create table shop.t (id integer primary key, name text)",
          u"create table shop.child (id integer references t (id) on delete cascade)",
          u"insert into shop.t values (1, 'a')", u"insert into shop.child values (1)"}) {
        ASSERT_TRUE(ShrDbExecuteImmediate(*transaction, statement)) << ShrToUtf8(transaction->errorText);
        ASSERT_TRUE(ShrDbCommit(*transaction));
    }
    // The table to update is named once without its schema and once with it. In both cases the
    // child in the attached database has to be noticed. open() is of no use here, since it selects
    // from plain t and retrieves before a transaction can be set.
    for (const std::u16string_view table : {u"t", u"shop.t"}) {
        compile(u"column=(type=long name=id dbname=\"t.id\" key=yes update=yes) " + std::u16string(kName) +
                u"retrieve=\"select id, name from shop.t\" update=\"" + std::u16string(table) + u"\"");
        report().SetTransaction(transaction.get());
        ASSERT_EQ(report().Retrieve(), 1);
        change(0, 1, u"2");
        EXPECT_EQ(report().Update(), -1) << ShrToUtf8(table);
        report().SetTransaction(nullptr);
    }
}

// A host that takes its transaction back saves the same once more.
TEST_P(SavedRows, WhatWasFilledInAndTakenBackIsNoHindrance) {
    database.run(u"create table t (id integer primary key, name varchar(40), times integer default 0)");
    database.run(u"insert into t values (1, 'a', 5)");
    makeTrigger(u"update", u"times = old.times + 1");
    open(u"column=(type=long name=id dbname=\"t.id\" key=yes update=yes) " + std::u16string(kName) +
             u"column=(type=long name=times dbname=\"t.times\" update=yes)",
         u"id, name, times");
    const auto transaction = database.connect();
    report().SetTransaction(transaction.get());
    change(0, 2, u"b");
    EXPECT_EQ(report().Update(false), 0);
    // The 6 comes from the trigger and was taken over from the table, where the report had 5.
    EXPECT_EQ(rows(), "1|b*|6*\n");
    EXPECT_TRUE(ShrDbRollback(*transaction));
    // The rollback has put 5 back, and nobody told the report. Looking for the 6 that it shows
    // would find no row, so the save has to go by the state before the first one.
    EXPECT_EQ(report().Update(false), 0) << messages.back();
    EXPECT_TRUE(ShrDbCommit(*transaction));
    report().ResetUpdate();
    // Now 6 is committed and final, and the next save has to look for that.
    change(0, 2, u"c");
    EXPECT_EQ(report().Update(), 0) << messages.back();
    EXPECT_TRUE(ShrDbCommit(*transaction));
    report().SetTransaction(nullptr);
}

// The update wrote the row with its new key as others had left it. Their values are no changes of this report.
TEST_P(SavedRows, WhatOthersWroteStaysTheirsWhenANewKeyIsTakenBack) {
    // The third setting is left out, because updatewhere=1 would refuse the update over the
    // changed name.
    for (const std::u16string_view where : {u"updatewhere=0", u"updatewhere=2"}) {
        SCOPED_TRACE(ShrToUtf8(where));
        database.run(u"drop table if exists t");
        database.run(u"create table t (id integer primary key, name varchar(40))");
        database.run(u"insert into t values (1, 'a')");
        open(u"column=(type=long name=id dbname=\"t.id\" key=yes update=yes) " + std::u16string(kName), u"id, name",
             where);
        const auto transaction = database.connect();
        report().SetTransaction(transaction.get());
        change(0, 1, u"2");
        database.run(u"update t set name = 'theirs'");
        EXPECT_EQ(report().Update(false), 0) << messages.back();
        // The key has a star as a change of this report, the name has none, although it was never
        // retrieved as "theirs".
        EXPECT_EQ(rows(), "2*|theirs\n");
        EXPECT_TRUE(ShrDbRollback(*transaction));
        // Possible only after the rollback, which frees the row. The repeated save has to read the
        // name anew: writing the "theirs" it remembers would undo "newer".
        database.run(u"update t set name = 'newer'");
        EXPECT_EQ(report().Update(false), 0) << messages.back();
        EXPECT_TRUE(ShrDbCommit(*transaction));
        report().SetTransaction(nullptr);
        EXPECT_EQ(stored(), "2|newer\n");
    }
}

// A server gets and tells many at a time, whatever each row leaves to it.
TEST_P(SavedRows, NewOnesGoTogetherWhateverTheDatabaseFillsIn) {
    // Columns 3 to 9 are a to g and get the number of the row, except that every third row leaves
    // a to its default 7. The rows thus differ in what they leave out, and the keys have to come
    // back to the right ones.
    constexpr int kRows = 1700;
    std::u16string table = u"create table t (id " + identityType() + u" primary key, mark varchar(9)";
    std::u16string columns = u"column=(type=long name=id dbname=\"id\" key=yes identity=yes update=yes) "
                             u"column=(type=char(9) name=mark dbname=\"mark\" update=yes) ";
    std::u16string names = u"id, mark";
    for (const std::u16string name : {u"a", u"b", u"c", u"d", u"e", u"f", u"g"}) {
        table += u", " + name + u" integer not null default 7";
        columns += u"column=(type=long name=" + name + u" dbname=\"" + name + u"\" update=yes) ";
        names += u", " + name;
    }
    for (const bool hasTrigger : {false, true}) {
        instance = nullptr;
        database.run(u"drop table if exists t");
        database.run(table + u")");
        if (hasTrigger)
            makeTrigger(u"insert", u"mark = 'told'");
        open(columns, names);
        for (int row = 0; row < kRows; ++row) {
            report().InsertRow(0);
            for (int column = 3; column < 10; ++column)
                if (column > 3 || row % 3 > 0)
                    change(row, column, ShrIntegerText(row));
        }
        save();
        EXPECT_EQ(rows(), stored());
        // The rows 0, 3 and so on up to 1698 left a out, which makes 1698 / 3 + 1 = 567. Row 7 has
        // a 7 of its own, but 7 % 3 is 1. As keys start at 1 and b holds the row's number, id = b
        // + 1 shows that the order was kept, up to 1699.
        EXPECT_EQ(database.query(u"select count(*), min(a), max(id) from t where a = 7 and b % 3 = 0 and id = b + 1"),
                  "567|7|1699\n");
        if (isPostgres() && testRoad() == TestRoad::classic) { // a driver module gets one row at a time
            // In PostgreSQL cmin is the number of the command within its transaction that inserted
            // a row. Two different values mean that two INSERT commands wrote all 1700 rows.
            EXPECT_EQ(database.query(u"select count(distinct cast(cmin as text)) from t"), "2\n");
        }
    }
}

// In the middle of an update the rows are spoken for. Once it has failed, a host may start over.
TEST_P(SavedRows, AHostRetrievesInTheEventsOfAnUpdate) {
    database.run(u"create table t (id integer primary key, name varchar(40)); insert into t values (1, 'a'), (2, 'b')");
    open(u"column=(type=long name=id dbname=\"t.id\" key=yes update=yes) " + std::u16string(kName), u"id, name");
    std::vector<int> results;
    // Tries to retrieve while the update is at work. This has to be turned down with -2, since the
    // rows about to be written would be replaced.
    host->actions[RFEventCode::sqlPreview] = [&](RFInstance& instance) {
        if (instance.events.arguments[0].number == 3)
            results.push_back(instance.report->Retrieve());
    };
    // Runs while the outer Update() is still on its way to returning -1. Another update is refused
    // with -1 here, but a retrieval is allowed and gives the 2 rows.
    host->actions[RFEventCode::databaseError] = [&](RFInstance& instance) {
        results.push_back(instance.report->Update());
        results.push_back(instance.report->Retrieve());
    };
    change(0, 2, u"A");
    database.run(u"update t set name = 'theirs' where id = 1");
    EXPECT_EQ(report().Update(), -1);
    // The order is that of the events: -2 from the preview, then -1 and 2 from the error. The rows
    // retrieved in the event must survive the end of the failed update, so "A" is gone and no row
    // is marked as changed.
    EXPECT_THAT(results, testing::ElementsAre(-2, -1, 2));
    EXPECT_EQ(rows(), "1|theirs\n2|b\n");
}

} // namespace
