// The database keeps receipts of what was saved, in a table that the manual describes. So two offices that know nothing
// of each other save each change once, also at the same moment.
#include "platform/process/shared_marks.h"
#include "rf/api/assembly.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/rows/changes/receipts.h"
#include "rf/storage/report_file.h"
#include "runtime/text/text.h"
#include "tests/rf/database/report.h"

#include <thread>

namespace {

// Checks that saving the same state file repeatedly, or from two places at once, writes each
// change only once. A test edits the report and takes its state with file(); save() loads that
// state as a fresh program would and runs Update. What such a program can know of earlier saves
// has to come from the receipts table, so the tests compare that table and t after several saves.
class DatabaseReceipts : public ReportTest {
protected:
    DatabaseReceipts() {
        // The database assigns the ids, so a repeated insert would not fail on its key but show up
        // as a second row.
        database.run(u"create table t (id " + identityType() + u" primary key, name varchar(9), note " +
                     (isMariaDb() ? u"longtext" : u"text") + u")");
        createReceipts();
        compile(u"column=(type=long name=id dbname=\"id\" key=yes identity=yes) column=(type=char(9) name=name "
                u"dbname=\"name\" update=yes) column=(type=char(100000) name=note dbname=\"note\" update=yes) "
                u"retrieve=\"select id, name, note from t order by id\" update=\"t\" updatewhere=1");
    }
    void createReceipts() {
        database.run(u"create table rowframe_receipts (row_name char(32) not null primary key, version integer not "
                     u"null, saved_on char(10) not null, receipt " +
                     std::u16string(isMariaDb() ? u"longtext" : u"text") + u" not null)");
    }
    std::string file() { return *rfGetFullState(*instance); }
    // Elsewhere, by a new program. Gives what it said.
    int save(const std::string& file, CVTransaction* transaction = nullptr) {
        const CVSharedMarks::Elsewhere machine;
        // Forgets what this process knows of earlier saves, leaving the database as the only
        // witness. The object is rebuilt in the same place at once, since loading and saving below
        // may use it.
        std::destroy_at(&RFReceipts::ofProcess());
        std::construct_at(&RFReceipts::ofProcess());
        const auto opened = rfLoadFullState(rfExtensions(), nullptr, file, nullptr).instance;
        // A given transaction is left for the caller to commit. Otherwise the report connects with
        // the login of the test database.
        if (transaction)
            opened->report->SetTransaction(transaction);
        else
            opened->report->table->connection.login = database.login();
        return opened->report->Update(!transaction);
    }
};

TEST_P(DatabaseReceipts, AreThereForWhoeverSaves) {
    // Each ł takes two bytes in UTF-8, so the note has 100000 bytes, more than the 65535 that a
    // MariaDB text column holds.
    const std::u16string longText(50'000, u'ł'), later = u"later" + longText;
    report().InsertRow(0);
    change(0, 2, u"four");
    change(0, 3, longText);
    const std::string first = file();
    change(0, 3, later);
    // Both files describe the same new row at different moments, so the second must update what
    // the first inserted.
    const std::string second = file();
    EXPECT_EQ(save(first), 0);
    EXPECT_EQ(save(second), 0);
    EXPECT_EQ(save(first), 0) << "which is older";
    EXPECT_EQ(database.query(u"select name, substr(note, 1, 6) from t"), "four|laterł\n");
    // Saving both states leaves one receipt for the row. The entry named 'since' is not a row's
    // receipt and is left out of the count.
    EXPECT_EQ(database.query(u"select count(*) from rowframe_receipts where row_name <> 'since'"), "1\n");
    database.run(u"delete from t");
    // The receipt outlives the deleted row. Without it, this save would insert the row again.
    EXPECT_EQ(save(first), 0);
    EXPECT_EQ(database.query(u"select count(*) from t"), "0\n") << "the office has deleted it";
}

TEST_P(DatabaseReceipts, TellOfAnOfficeThatSavesAtTheSameMoment) {
    report().InsertRow(0);
    change(0, 2, u"four");
    const std::string sent = file();
    const auto transaction = database.connect();
    ASSERT_EQ(save(sent, transaction.get()), 0);
    // The first save is still uncommitted when the second starts. The second must wait for its
    // outcome, as it would otherwise miss the receipt and insert another row.
    std::thread commits([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(300));
        EXPECT_TRUE(ShrDbCommit(*transaction));
    });
    EXPECT_EQ(save(sent), 0);
    commits.join();
    EXPECT_EQ(database.query(u"select name from t"), "four\n");
}

TEST_P(DatabaseReceipts, TellNothingOfWhatWasSavedBeforeThem) {
    database.run(u"drop table rowframe_receipts");
    report().InsertRow(0);
    change(0, 2, u"four");
    change(0, 3, u"call first");
    const std::string sent = file();
    ASSERT_EQ(save(sent), 0);
    createReceipts();
    // The results of this and the later saves are left unchecked, since they may be refused. What
    // counts is that 'four' is there exactly once at the end.
    save(sent); // may ask whether it is the same row
    report().InsertRow(1);
    change(1, 2, u"five");
    // The row 'four' still counts as new in this report, so the file carries it again along with
    // 'five'.
    save(file());
    database.run(u"delete from rowframe_receipts"); // as too old
    save(file());
    EXPECT_EQ(database.query(u"select name from t where name = 'four'"), "four\n");
}

ROWFRAME_ON_EVERY_DATABASE(DatabaseReceipts);

} // namespace
