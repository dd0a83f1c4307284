// One copy of a report is edited at random, and others save its changes. Sends and answers come late, twice, lost or
// out of order, and the database refuses what it likes. The laptop is closed and opened again, the office retrieves, a
// second laptop and a colleague write into the table, and one who has a copy of the state saves it. In the end it has
// what the user sees, and nothing is left to save.
#include "platform/process/shared_marks.h"
#include "rf/api/assembly.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/rows/changes/data_blob.h"
#include "rf/engine/rows/changes/ledger.h"
#include "rf/engine/rows/changes/receipts.h"
#include "rf/json/export.h"
#include "rf/json/import.h"
#include "rf/storage/report_file.h"
#include "runtime/reason.h"
#include "runtime/text/text.h"
#include "tests/rf/database/report.h"

#include <algorithm>
#include <random>
#include <set>
#include <sys/wait.h>
#include <unistd.h>

namespace {

// Lets several copies of one report change the same sqlite table, and checks that copies and table
// agree once all is saved. The user's copy is m_client. What send returns plays the server: the
// lasting m_server, which takes change blobs, or an instance opened from a full state. A test
// calls Update on it and gives its changes to hear, or drops them as a lost answer. Receipts of
// the process, the ledger of each copy and in some courses a table of receipts tell what was saved
// before. The texts of seen and stored are made alike for comparison.
enum class Way { changes, fullStates };

// One way of running all the tests. The two flags without a default are given in each course, and
// a test that makes sense for some courses only returns at once in the others.
struct Course {
    Way way;
    bool sendsAgain;                                            // before the answer came
    bool isNumbered;                                            // by the database
    bool hasReceipts = false;                                   // in the database
    // A typed key or a receipt in the database tells whether a new row is there already. Where
    // neither exists, a save that may be the second one gives -1 until the user has decided, and
    // the tests ask this function when they expect that.
    bool isAsked() const { return isNumbered && !hasReceipts; } // whether a new row has been saved before
};

// As from the keys.
void put(RFInstance& instance, int row, int column, std::u16string_view text) {
    // Rows are counted from 0 here, and columns from 1. InsertRow, DeleteRow and MoveRows count
    // rows from 1, so the tests subtract or add one when they go from one to the other. The value
    // before stays readable as the original.
    instance.columns->primary.SetItemKeepOriginal(row, column, RFValueView::ofText(text));
}

// The copies of one test work in the same transaction, so what execute writes is there for each of
// them at once, without a commit. Tests that fork or exchange the database file commit by
// themselves first, because another connection would not see the rows.
class Copies : public testing::TestWithParam<Course> {
protected:
    using Report = std::unique_ptr<RFInstance>;
    using Blob = std::vector<std::byte>;

    Copies() {
        // The last message is kept so that a failed expectation can print it. A few tests also
        // search its text.
        rfSetMessageHandler(
            [this](const RFInstance&, std::u16string_view, std::u16string_view text) { m_message = ShrToUtf8(text); });
        execute(u"create table t (id integer primary key autoincrement, name text, note text, ink blob)");
        execute(u"create table refused (name text)");
        if (GetParam().hasReceipts) { // for long
            execute(
                u"create table rowframe_receipts (row_name char(32) not null primary key, version integer not null, "
                u"saved_on char(10) not null, receipt text not null)");
            // This row is spared when bringBackup empties the table, so the receipts there still
            // begin in 2020 after a backup was put back.
            execute(u"insert into rowframe_receipts values ('since', 1, '2020-01-01', '1')");
        }
        // The trigger looks at the whole new row, so an update of any column is refused while the
        // row's name is in the table refused. Taking the name out of there is enough to let the
        // row through again.
        for (const std::u16string_view event : {u"insert", u"update"})
            execute(u"create trigger before_" + std::u16string(event) + u" before " + std::u16string(event) +
                    u" on t when new.name in (select name from refused) begin select raise(abort, 'refused'); end");
    }
    // The handler holds a pointer to this fixture, and would outlive it.
    ~Copies() override { rfSetMessageHandler(nullptr); }

    // Nothing is committed, which would take most of the time.
    void execute(std::u16string_view statement) {
        // A failed assertion leaves this function only. The test goes on, and is marked as failed.
        ASSERT_TRUE(ShrDbExecuteImmediate(*m_transaction, statement)) << ShrToUtf8(m_transaction->errorText);
    }
    // Gives a report of its own, with the transaction set. Retrieving expects the three rows of
    // begin, so whoever opens one while the table has more or fewer passes false and calls
    // Retrieve afterwards.
    Report open(bool retrieves = true) {
        std::u16string error;
        const std::u16string identity = GetParam().isNumbered ? u"identity=yes " : u"";
        // The retrieve does not select ink. The drawing belongs to the tableblob, which finds it
        // by the id of the row, so it is compared and written apart from the name and the note.
        Report instance = rfCompile(
            u"release 25; detail(height=20) table(column=(type=long name=id dbname=\"id\" key=yes update=yes " +
                identity +
                u") column=(type=char(9) name=name dbname=\"name\" update=yes) column=(type=char(9) "
                u"name=note dbname=\"note\" update=yes) column=(type=blob name=ink dbname=\"ink\") "
                u"retrieve=\"select id, name, note from t order by id\" update=\"t\" "
                u"updatewhere=1 updatekeyinplace=yes) tableblob(filetype=\"img\" band=detail id=4 table=\"t\" x=\"0\" "
                u"y=\"0\" "
                u"width=\"9\" height=\"9\" keyclause=\"id = :id\")",
            error);
        if (!instance)
            throw std::runtime_error(ShrToUtf8(error));
        // The report gets a plain pointer, so the fixture's transaction has to live as long as the
        // reports that use it.
        instance->report->SetTransaction(m_transaction.get());
        if (retrieves) {
            EXPECT_EQ(instance->report->Retrieve(), 3);
        }
        return instance;
    }

    // The user and the server have the same rows.
    void begin() {
        // The receipts of the process are not emptied here. A test that begins anew in a loop
        // still has those of the rounds before, and its rows must not be mixed up with earlier
        // ones of the same key.
        execute(u"delete from t");
        execute(u"insert into t (id, name, note) values (1, 'one', 'a'), (2, 'two', 'b'), (3, 'three', null)");
        m_client = open();
        // There is no lasting server where full states are sent, because send opens an instance
        // for each of them. Tests for both ways check the pointer before they use it.
        m_server = GetParam().way == Way::changes ? open() : nullptr;
    }

    // The blob is empty if there is nothing to tell. Asking for it already counts as a request
    // that others may have got, and some tests call it for that effect alone and throw the bytes
    // away.
    static Blob changesOf(RFInstance& instance) {
        int count = 0;
        return instance.report->GetChangeBlob(count);
    }
    // A new row, whose key the database gives or its user types. Gives its place.
    static int enter(RFInstance& instance, std::u16string_view name, int key = 7) {
        // InsertRow(0) appends the row and returns its place counted from 1. The key is left out
        // where the database gives it, so the argument key counts in the other courses only.
        const int row = instance.report->InsertRow(0) - 1;
        if (!GetParam().isNumbered)
            instance.columns->primary.SetItemKeepOriginal(row, 1, RFValueView::ofLong(key));
        put(instance, row, 2, name);
        return row;
    }
    // By a colleague, who goes on with what the user has changed.
    Report openWithOurChanges() {
        // Unlike openedFrom, this makes a copy that has retrieved by itself and then takes the
        // changes as a message. The colleague so has a name of their own in the ledger, and the
        // user's work arrives as unsaved work of somebody else.
        Report colleague = open();
        EXPECT_EQ(colleague->report->SetChangeBlob(changesOf(*m_client)), 0);
        return colleague;
    }
    void hear(const Blob& answer) {
        // Collects the reasons given from here on, so that a refused answer prints why it was
        // refused. Tests that expect a refusal call SetChangeBlob themselves, since anything but 0
        // fails here.
        const ShrReasonScope why;
        if (!answer.empty()) {
            ASSERT_EQ(m_client->report->SetChangeBlob(answer), 0) << m_log << ShrToUtf8(why.reason(u""));
        }
    }
    // Gives how many rows came, or a failure.
    static int tellByJson(RFInstance& from, RFInstance& to) {
        // Carries changed rows as a JSON document with a header in place of the blob. The document
        // is imported also when it has no rows, which is a message of its own and gives 0.
        CJsonSaxGenerator json;
        rfJsonRowExportRangeWithChildren(json, from, {.onlyChanged = true}, RFJsonForm::withHeader);
        RFJsonErrorList errors;
        return rfJsonImport(*to.report, {RFJsonImportRequest::Way::byPosition, json.GetText()}, errors);
    }
    // Gives who is to save them.
    std::shared_ptr<RFInstance> send() {
        // In a mixed history the state may have gone to another instance, which has saved rows
        // that m_server does not know. It retrieves to have the table as it is now.
        if (m_isMixed) // others have saved, too
            m_server->report->Retrieve();
        // The order matters for the random numbers: pick is called once for each send of a mixed
        // history, and not at all in others.
        if (m_isMixed ? pick(2) == 0 : GetParam().way == Way::changes) {
            // A blob without content is not handed over, so the server is returned with whatever
            // it still has to save from before.
            if (const Blob changes = changesOf(*m_client); !changes.empty()) {
                EXPECT_EQ(m_server->report->SetChangeBlob(changes), 0);
            }
            return m_server;
        }
        return openedFrom(*m_client);
    }
    Report openedFrom(RFInstance& instance) {
        // Writes the state of one copy and reads it into another, as closing and opening does.
        // Unsaved values, deleted rows and the ledger have to survive this, while transaction and
        // handlers do not come along, so the transaction is set anew.
        Report opened = rfLoadFullState(rfExtensions(), nullptr, *rfGetFullState(instance), nullptr).instance;
        opened->report->SetTransaction(m_transaction.get());
        return opened;
    }
    Report openedFromFileOf(RFInstance& instance) {
        // Goes through a report file in memory, with the unsaved data read in a second step. The
        // rows are then told apart by what the file has of them, which is another path than that
        // of the full state.
        ShrStorage file(ShrStorageForm::memory, u"file");
        EXPECT_TRUE(rfKVRSaveReportToStorage(file, instance, false));
        Report opened = rfKVRLoadReport(rfExtensions(), file, nullptr);
        EXPECT_TRUE(rfKVRLoadUnsavedData(file, *opened));
        opened->report->SetTransaction(m_transaction.get());
        return opened;
    }
    void bringBackup(std::u16string_view statement) {
        // The receipts in the database are as old as the table after a backup, so those written
        // since go too. Otherwise they would tell of rows that the table does not have.
        execute(statement);
        if (GetParam().hasReceipts)
            execute(u"delete from rowframe_receipts where row_name <> 'since'");
    }
    void restartServer() {
        // The receipts are one object for the process, which is ended and made again in its place,
        // so that references to it stay good. Whatever was known by memory is gone, and what
        // remains is in the database, in the copies, or shared with other processes of the
        // machine.
        std::destroy_at(&RFReceipts::ofProcess()); // what a new process has
        std::construct_at(&RFReceipts::ofProcess());
        // The table may have any number of rows at this point, so the retrieve is done without the
        // check for three. This sets m_server in courses with full states as well, where send does
        // not look at it.
        m_server = open(false);
        m_server->report->Retrieve();
    }
    // Others write, too. Their rows are not the user's affair, and have names that begin with a "c".
    void addColleaguesRow() {
        // Keys from 1,000,001 on keep clear of those that edit types, which begin at 101. Both
        // seen and stored leave out rows with exactly this name, so they do not disturb the
        // comparison at the end.
        execute(u"insert into t (id, name) values (" +
                (GetParam().isNumbered ? u"null" : ShrIntegerText(1'000'000 + ++m_names)) + u", 'c')");
    }
    void saveOfAnotherLaptop() {
        const Report laptop = openedFrom(*m_server);
        // The row goes before the first one, so the positions on this laptop differ from those of
        // the server from here on, and rows have to be matched by something else.
        const int row = laptop->report->InsertRow(1) - 1;
        if (!GetParam().isNumbered)
            laptop->columns->primary.SetItemKeepOriginal(row, 1, RFValueView::ofLong(1'000'000 + ++m_names));
        put(*laptop, row, 2, u"c");
        EXPECT_EQ(m_server->report->SetChangeBlob(changesOf(*laptop)), 0);
        // The result is not checked, since another row that waits at the server may be refused
        // just then. The laptop hears the answer in either case.
        m_server->report->Update();
        laptop->report->SetChangeBlob(changesOf(*m_server));
    }
    // A colleague gets a copy of what the user has, and sends what is unsaved in it.
    void saveByAnotherCopy() {
        Report colleague = openedFrom(*m_client);
        // While the two are exchanged, send and hear work for the colleague. The second exchange
        // brings the user's copy back untouched, and it learns of the save only when it next talks
        // to a server.
        std::swap(m_client, colleague);
        const std::shared_ptr<RFInstance> server = send();
        server->report->Update();
        hear(changesOf(*server));
        std::swap(m_client, colleague);
    }
    void edit(char action);
    void play(unsigned seed);
    std::multiset<std::string> seen() const;
    std::multiset<std::string> stored();

    // A plain remainder of the generator's number, and no distribution of the library, because the
    // latter may give other values elsewhere for the same seed. The count has to be at least 1.
    int pick(int count) { return int(m_random() % unsigned(count)); }
    // The number rises through the whole life of the fixture, so no text comes twice, not even in
    // later rounds. The leading x lets statements find such rows by name like 'x%'.
    std::u16string fresh() { return u"x" + ShrIntegerText(++m_names); }

    TestDatabase m_database{TestDatabaseKind::sqlite};
    std::unique_ptr<CVTransaction> m_transaction = m_database.connect();
    Report m_client;
    std::shared_ptr<RFInstance> m_server;
    std::mt19937 m_random;
    int m_names = 0;
    bool m_isMixed = false; // changes go now in one way, now in the other
    std::string m_log, m_message;
};

// Describes the rows of the user's copy, for instance "1 one a A" for key, name, note and drawing,
// or "one a A" where the database numbers the rows. A new row may not know its number yet, so the
// key is left out there.
std::multiset<std::string> Copies::seen() const {
    std::multiset<std::string> rows;
    const RFDataBuffer& buffer = m_client->columns->primary;
    // The order of the rows does not count, since a multiset is compared. Two equal rows do count
    // as two, so a row that was inserted twice is noticed.
    for (int row = 0; row < buffer.rowCount(); ++row) {
        std::string text = GetParam().isNumbered ? "" : ShrToUtf8(buffer.item(row, 1).asText()) + " ";
        for (const int column : {2, 3})
            text += buffer.item(row, column).isNull() ? "- " : ShrToUtf8(buffer.item(row, column).asText()) + " ";
        // There is no cell if the row has no drawing, which gives an empty text. A drawing that
        // cannot be read becomes a question mark, and so differs from what is stored.
        const RFBlobCell* const ink = rfBlobCell(buffer.row(row).item(4));
        text += ink ? ink->content.read().value_or("?") : "";
        if (buffer.item(row, 2).text != u"c")
            rows.insert(text);
    }
    return rows;
}

std::multiset<std::string> Copies::stored() {
    std::multiset<std::string> rows;
    // A null becomes a minus, as in seen. The second condition is needed because a comparison with
    // null is not true, and a row without a name would be left out otherwise.
    const auto statement =
        ShrDbPrepare(*m_transaction, u"select id, coalesce(name, '-'), coalesce(note, '-'), cast(ink as text) from t "
                                     u"where name <> 'c' or name is null");
    statement->fetchAs(std::vector<ShrDbWanted>(4, {RFValueType::string}));
    EXPECT_TRUE(statement->execute({}));
    while (statement->fetch()) {
        std::string text;
        // Column 0 is the key, and is skipped where the database gives it. The drawing follows
        // without a space behind it, so texts of rows without one end with a space.
        for (size_t column = GetParam().isNumbered ? 1 : 0; column < 3; ++column)
            text += ShrToUtf8(statement->row()[column].asText()) + " ";
        rows.insert(text + ShrToUtf8(statement->row()[3].asText()));
    }
    return rows;
}

// Does one thing a user may do, named by a letter: i enters a row, u takes a deletion back, d
// deletes, e types and k draws. If there is no row to do it with, or the letter is another one,
// nothing happens. The id of the row goes into the log behind the letter.
void Copies::edit(char action) {
    RFRowframe& report = *m_client->report;
    RFColumnTable& table = *m_client->columns;
    if (action == 'i') {
        const int row = report.InsertRow(0) - 1;
        if (!GetParam().isNumbered)
            table.primary.SetItemKeepOriginal(row, 1, RFValueView::ofLong(100 + ++m_names));
        table.primary.SetItemKeepOriginal(row, 2, RFValueView::ofText(fresh()));
    } else if (action == 'u' && report.DeletedCount() > 0) {
        // The deleted rows are buffer 1 and the shown ones buffer 0. The row comes back before the
        // first one, and so not where it was.
        const int row = 1 + pick(report.DeletedCount());
        m_log += std::to_string(table.deleted.row(row - 1).id);
        report.MoveRows(row, row, 1, *m_client, 1, 0);
    } else if (action == 'd' && report.RowCount() > 0) {
        const int row = pick(report.RowCount());
        m_log += std::to_string(table.primary.row(row).id);
        report.DeleteRow(row + 1);
    } else if (action == 'e' && report.RowCount() > 0) {
        const int row = pick(report.RowCount()), column = 2 + pick(2);
        m_log += std::to_string(table.primary.row(row).id);
        // One edit in four sets the item back to its original value, so that a row may be touched
        // without a difference, or lose a change that has been sent already.
        const bool isTakenBack = pick(4) == 0;
        const RFValue value =
            isTakenBack ? RFValue(table.primary.item(row, column, true)) : RFValue(RFValueView::ofText(fresh()));
        table.primary.SetItemKeepOriginal(row, column, value);
    } else if (action == 'k' && report.RowCount() > 0) {
        const int row = pick(report.RowCount());
        m_log += std::to_string(table.primary.row(row).id);
        table.primary.changeBlob(row, 4, ShrToUtf8(fresh()));
    }
}

// Plays one random history, and the same seed picks the same steps in the same order. The user
// edits while requests and answers are on their way, and at the end all that is left is saved and
// compared.
void Copies::play(unsigned seed) {
    m_random.seed(seed);
    m_log = "history " + std::to_string(seed) + ": ";
    execute(u"delete from t");
    execute(u"delete from refused");
    execute(u"insert into t (id, name, note, ink) values (1, 'one', 'a', 'A'), (2, 'two', 'b', null), (3, 'three', "
            u"null, 'C')");
    m_client = open();
    m_server = GetParam().way == Way::changes ? open() : nullptr;
    // Each element is a request that was sent. With changes these are all the same m_server, with
    // full states each has an instance of its own that waits to be updated.
    std::vector<std::shared_ptr<RFInstance>> servers;
    std::vector<Blob> answers;
    bool isAwaiting = false;
    // From 5 to 30 steps. The letters are drawn evenly from 26, so one that stands there more
    // often is more likely: typing comes four times in 26, and opening the file once.
    for (int steps = 5 + pick(26); steps > 0; --steps) {
        const char action = "eeeeiddbqbuSSUUAArkkoRcLxT"[pick(26)];
        m_log += std::string(" ") + action;
        if (action == 'b') {
            ASSERT_TRUE(rfGetFullState(*m_client)); // a backup
        } else if (action == 'q') {
            changesOf(*m_client); // is there anything to save?
        } else if (action == 'r') {
            // One name at most is refused at a time, that of a row which the user has now. The
            // next such step lets the name before go.
            execute(u"delete from refused");
            if (const int rows = m_client->report->RowCount(); rows > 0)
                execute(u"insert into refused values ('" + m_client->columns->primary.item(pick(rows), 2).asText() +
                        u"')");
        } else if (action == 'S' && (GetParam().sendsAgain || !isAwaiting)) {
            // Where requests may not overlap, a second one waits until an answer has come or step
            // x has given up on it. Answers to the request before are thrown away then.
            servers.push_back(send());
            isAwaiting = true;
            if (!GetParam().sendsAgain)
                answers.clear(); // an older one would not do
        } else if (action == 'U' && !servers.empty()) {
            // Only the latest request is carried out here. Earlier ones stay in the list, and
            // their changes are heard after the last step, however late that is.
            servers.back()->report->Update();
            answers.push_back(changesOf(*servers.back()));
        } else if (action == 'A' && !answers.empty()) {
            // With repeated sending any earlier answer may come, and the same one several times.
            // Otherwise it is the newest one.
            hear(GetParam().sendsAgain ? answers[size_t(pick(int(answers.size())))] : answers.back());
            isAwaiting = false;
        } else if (action == 'o') {
            m_client = openedFrom(*m_client);
        } else if (action == 'x') { // nobody hears those answers any more
            servers.clear();
            answers.clear();
            isAwaiting = false;
        } else if (action == 'R' && m_server) {
            m_server->report->Retrieve();
        } else if (action == 'c') {
            addColleaguesRow();
        } else if (action == 'L' && m_server) {
            saveOfAnotherLaptop();
        } else if (action == 'T' &&
                   m_log.find(" d") == std::string::npos) { // deleted rows would come back for one alone
            saveByAnotherCopy();
        } else {
            // This also gets the letters whose condition was not met, such as an answer when there
            // is none. They do nothing there, but still count as a step.
            edit(action);
        }
    }
    execute(u"delete from refused");
    // Answers that nobody has fetched arrive now, one for each request, in the order of sending.
    for (const auto& server : servers)
        hear(changesOf(*server));
    // Nothing is refused any more, so each round has to succeed. One round may bring news that the
    // next one has to send on, such as that an answer has arrived, and after four both sides must
    // be at rest.
    for (int round = 0; round < 4; ++round) {
        const std::shared_ptr<RFInstance> server = send();
        ASSERT_EQ(server->report->Update(), 0) << m_log << "\n" << m_message;
        hear(changesOf(*server));
    }
    ASSERT_EQ(seen(), stored()) << m_log;
    // Where changes are sent, a blob that is still not empty would mean that the user is told of
    // unsaved work for ever.
    if (GetParam().way == Way::changes) {
        ASSERT_TRUE(changesOf(*m_client).empty()) << m_log;
    }
    // A server of full states says nothing of rows that came and went without it.
    const RFDataBuffer& deleted = m_client->columns->deleted;
    // With changes no deleted row may be left. With full states one may stay that is still marked
    // as new, as the copy has not heard of it in the table.
    for (int row = 0; row < deleted.rowCount(); ++row)
        ASSERT_TRUE(GetParam().way == Way::fullStates && deleted.row(row).isNew()) << m_log;
}

// Longer, over night: ROWFRAME_HISTORIES=100000 and a ROWFRAME_FIRST_HISTORY for each process.
TEST_P(Copies, EveryHistoryEndsWithAllChangesSaved) {
    // Takes the number from the environment, or the usual one if the variable is not set.
    const auto number = [](const char* name, int usual) {
        const char* const wanted = std::getenv(name);
        return wanted ? std::atoi(wanted) : usual;
    };
    const int first = number("ROWFRAME_FIRST_HISTORY", 0), count = number("ROWFRAME_HISTORIES", 400);
    // It stops at the first failure, so that the log printed with it is that of the history that
    // failed.
    for (int seed = first; seed < first + count && !HasFailure(); ++seed)
        play(unsigned(seed));
}

// Each send takes a blob or a full state by chance, so the copies have to understand each other's
// marks. It starts from the courses with changes, because only these have the m_server that send
// needs for the blobs.
TEST_P(Copies, BothWaysMayTakeTurns) {
    if (GetParam().way == Way::fullStates)
        return;
    m_isMixed = true;
    for (unsigned seed = 0; seed < 100 && !HasFailure(); ++seed)
        play(seed);
}

// The ids begin anew then, and name other rows than those that the server knows.
TEST_P(Copies, WhoRetrievesAloneChangesNoOtherRow) {
    if (GetParam().way == Way::fullStates)
        return;
    const auto save = [&] {
        // Hears m_server and not the result of send, which are the same here, since the courses
        // with full states have left already.
        EXPECT_EQ(send()->report->Update(), 0) << m_message;
        hear(changesOf(*m_server));
    };
    for (const char* const actions : {"e", "d", "i", "ie", "id"}) {
        begin();
        // Three rows and the new one make four, of which the first two are deleted. After the
        // retrieve the user's rows 1 and 2 are those that the server still counts as 3 and 4, so a
        // number alone would lead to the wrong row.
        edit('i');
        save();
        m_client->report->DeleteRow(1);
        m_client->report->DeleteRow(1);
        save();
        EXPECT_EQ(m_client->report->Retrieve(), 2);
        // The letters are tried alone and in pairs, because a new or deleted row changes which
        // numbers come next.
        for (const char* action = actions; *action; ++action)
            edit(*action);
        save();
        EXPECT_EQ(seen(), stored()) << actions;
        EXPECT_TRUE(changesOf(*m_client).empty()) << actions;
    }
}

// The server tells of the refused rows, and has to forget them.
TEST_P(Copies, WhatARetrieveGaveUpDoesNotComeBack) {
    for (const char action : {'e', 'i', 'd'}) {
        begin();
        RFDataBuffer& rows = m_client->columns->primary;
        // The refused row keeps the whole update from being saved, so the retrieve below finds
        // three rows whatever the other edit was.
        rows.SetItemKeepOriginal(0, 2, RFValueView::ofText(u"refused"));
        execute(u"insert into refused values ('refused')");
        edit(action);
        const std::shared_ptr<RFInstance> server = send();
        EXPECT_EQ(server->report->Update(), -1);
        const Blob answer = changesOf(*server);
        EXPECT_EQ(m_client->report->Retrieve(), 3);
        // The answer speaks of changes that the user has dropped by retrieving. It must neither
        // put them back nor leave anything to send.
        hear(answer);
        EXPECT_EQ(seen(), stored()) << action;
        EXPECT_TRUE(changesOf(*m_client).empty()) << action;

        // The name is still in the table refused. If the server had kept the old change beside
        // this one, the update would fail again.
        rows.SetItemKeepOriginal(1, 3, RFValueView::ofText(u"later"));
        const std::shared_ptr<RFInstance> next = send();
        EXPECT_EQ(next->report->Update(), 0) << action << m_message;
        hear(changesOf(*next));
        EXPECT_EQ(seen(), stored()) << action;
    }
}

// A colleague has changed one of the rows that the user changed. Whatever the server does first, the user hears what
// the database has, corrects the row, and saves it; the others do not wait for that.
TEST_P(Copies, WhatOthersHaveChangedIsCorrectedAndSaved) {
    // A is the answer and R a retrieve of the server. The retrieve may come after the answer,
    // before it, or not at all, and the user has to learn the same each time.
    for (const std::string_view order : {"AR", "RA", "A"}) {
        begin();
        const auto rows = [&]() -> RFDataBuffer& { return m_client->columns->primary; };
        const auto type = [&](int row, std::u16string_view text) {
            rows().SetItemKeepOriginal(row, 2, RFValueView::ofText(text));
        };
        // isTaken tells whether the server accepts the message, and result is what its update
        // gives. With full states there is no message to refuse, so the whole outcome is in the
        // update.
        const auto save = [&](bool isTaken, int result) {
            if (m_server && GetParam().way == Way::changes)
                EXPECT_EQ(m_server->report->SetChangeBlob(changesOf(*m_client)), isTaken ? 0 : -1) << order;
            else
                m_server = openedFrom(*m_client);
            EXPECT_EQ(m_server->report->Update(), result) << order << m_message;
            for (const char step : order)
                step == 'R' ? void(m_server->report->Retrieve()) : hear(changesOf(*m_server));
        };
        type(0, u"mine");
        type(1, u"other");
        m_client->report->DeleteRow(3);
        // Two rows collide: one in which the user has typed another name, and one that the user
        // has deleted while somebody wrote a note into it.
        execute(u"update t set name = 'theirs', note = 'new' where id = 1");
        execute(u"update t set note = 'new' where id = 3");
        save(true, -1);
        // What the user typed stays in the item, and what others have saved becomes its original.
        // The next save is so compared with "theirs", once the user has typed there again.
        EXPECT_EQ(rows().item(0, 2).text, u"mine");
        EXPECT_EQ(rows().item(0, 2, true).text, u"theirs");
        EXPECT_EQ(rows().item(0, 3).text, u"new");
        ASSERT_EQ(rows().rowCount(), 3) << "what somebody else has changed is not deleted";
        // Neither sending again nor typing a note settles the conflict about the name. With
        // changes the row is refused and the others are saved. A full state fails as a whole.
        for (const std::u16string_view note : {u"", u"note"}) { // nobody has looked at the name
            if (!note.empty())
                rows().SetItemKeepOriginal(0, 3, RFValueView::ofText(note));
            if (GetParam().way == Way::changes) {
                save(false, 0);
                // The text with a key in front does not occur where the key is left out, hence the
                // 0.
                EXPECT_EQ(stored().count("1 theirs new "), GetParam().isNumbered ? 0 : 1);
                EXPECT_EQ(stored().count("2 other b "), GetParam().isNumbered ? 0 : 1);
            } else {
                save(true, -1);
            }
            // The open conflict has to be in the state as well, or closing the file would settle
            // it.
            m_client = openedFrom(*m_client);
        }
        // Typing in the very item counts as having seen what others wrote. The same goes for
        // deleting the third row a second time, now with the new note in view.
        type(0, u"agreed");
        m_client->report->DeleteRow(3);
        save(true, 0);
        EXPECT_EQ(seen(), stored()) << order;
        EXPECT_EQ(rows().rowCount(), 2);
    }
}

// The server that could not save a full state may answer with one, too.
TEST_P(Copies, AnAnswerByAStateTellsWhatOthersHaveChanged) {
    if (GetParam().way == Way::changes)
        return;
    begin();
    const auto type = [&](int row, std::u16string_view text) { put(*m_client, row, 2, text); };
    // The answer is the server's whole state, which replaces the user's copy, and not a blob that
    // is merged into it.
    const auto save = [&](int result) {
        const Report server = openedFrom(*m_client);
        EXPECT_EQ(server->report->Update(), result) << m_message;
        m_client = openedFrom(*server);
    };
    type(0, u"mine");
    m_client->columns->primary.changeBlob(0, 4, "mine");
    type(1, u"other");
    m_client->report->DeleteRow(3);
    execute(u"update t set name = 'theirs', note = 'new', ink = 'theirs' where id = 1");
    execute(u"update t set note = 'new' where id = 3");
    save(-1);
    const RFDataBuffer& rows = m_client->columns->primary;
    ASSERT_EQ(rows.rowCount(), 3) << "what somebody else has changed is not deleted";
    EXPECT_EQ(rows.item(0, 2).text, u"mine");
    EXPECT_EQ(rows.item(0, 2, true).text, u"theirs");
    EXPECT_EQ(rows.item(0, 3).text, u"new");
    // Each item with a conflict has to be set again by itself. The name alone is not enough while
    // the drawing is open, so this order of saves gives -1 three times before it succeeds.
    save(-1); // nobody has looked at it
    type(0, u"mine");
    save(-1); // nor at the signature
    m_client->columns->primary.changeBlob(0, 4, "mine");
    m_client->report->DeleteRow(3);
    // The row is gone from the table when the user's deletion arrives. Deleting what is no longer
    // there is no conflict.
    execute(u"delete from t where id = 3"); // which is what the user wants
    save(0);
    EXPECT_EQ(seen(), stored());
    EXPECT_EQ(stored().size(), 2);
    // Once all is saved, saving the same copy again finds nothing to do and succeeds.
    save(0);
}

// Who deletes the row has not seen that.
TEST_P(Copies, ARowThatSomebodyHasSignedSinceIsNotDeleted) {
    for (const std::u16string_view before : {u"null", u"'drawn'"}) {
        begin();
        execute(u"update t set ink = " + std::u16string(before) + u" where id = 1");
        // The copies of begin have retrieved before the drawing was set, so they are opened anew
        // to have seen it.
        m_client = open();
        m_server = GetParam().way == Way::changes ? open() : nullptr;
        execute(u"update t set ink = 'signed' where id = 1");
        // The first deletion is refused, and the answer brings the row back with the signature.
        // The second one rests on that, and goes through, which leaves two rows.
        for (const int result : {-1, 0}) {
            m_client->report->DeleteRow(1);
            const std::shared_ptr<RFInstance> server = send();
            EXPECT_EQ(server->report->Update(), result) << ShrToUtf8(before) << m_message;
            hear(changesOf(*server));
            EXPECT_EQ(seen(), stored());
            EXPECT_EQ(stored().size(), result == 0 ? 2 : 3);
        }
    }
}

// The document has to carry the conflict about a drawing in both directions. The first round fails
// with a reason that names the column ink. The user draws again after hearing of it, and the
// second round saves that.
TEST_P(Copies, JsonTellsOfASignatureThatOthersHaveChanged) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    execute(u"update t set ink = 'theirs' where id = 1");
    for (const int result : {-1, 0}) {
        m_client->columns->primary.changeBlob(0, 4, "mine");
        EXPECT_GT(tellByJson(*m_client, *m_server), 0);
        const ShrReasonScope saving;
        EXPECT_EQ(m_server->report->Update(), result) << m_message;
        EXPECT_EQ(saving.reason(u"").find(u"has changed ink after") != std::u16string::npos, result != 0);
        EXPECT_GT(tellByJson(*m_server, *m_client), 0);
    }
    EXPECT_EQ(seen(), stored());
}

// The server's process was ended before it answered, and nobody has a receipt.
TEST_P(Copies, ANewRowThatTheTableHasIsNotInsertedAgain) {
    if (GetParam().way == Way::fullStates)
        return;
    // As long as this lives, the process counts as being on another machine, so what processes of
    // one machine tell each other is of no help.
    const CVSharedMarks::Elsewhere machine;
    for (const auto& [isJson, retrieves] : {std::pair(false, true), {true, true}, {false, false}, {true, false}}) {
        begin();
        // One row goes and one comes, so the table has three rows after the first save, and a
        // second insert would make it four.
        m_client->report->DeleteRow(3);
        put(*m_client, 0, 2, u"mine");
        edit('i');
        // The deleted row has left the buffer, so place 2 is that of the new row.
        m_client->columns->primary.changeBlob(2, 4, "ink");
        send();
        EXPECT_EQ(m_server->report->Update(), 0) << m_message;
        RFRowLedger& ledger = m_client->columns->rows().ledger;
        std::destroy_at(&RFReceipts::ofProcess()); // what a new process has
        std::construct_at(&RFReceipts::ofProcess());
        // 1 is not the name of this process. The row so looks as if a process that is not there
        // any more had been asked to save it.
        ledger.savedBy = 1;
        m_server = open(retrieves);
        const auto save = [&](bool isTaken, int saved) {
            // The import gives the number of rows, and the blob gives 0, so both are taken if they
            // are not negative.
            const int result =
                isJson ? tellByJson(*m_client, *m_server) : m_server->report->SetChangeBlob(changesOf(*m_client));
            EXPECT_EQ(result >= 0, isTaken) << isJson << retrieves;
            EXPECT_EQ(m_server->report->Update(), saved) << isJson << retrieves << m_message;
            EXPECT_EQ(stored().size(), 3) << isJson << retrieves;
            hear(changesOf(*m_server));
        };
        for (const int row : {1, 2})
            put(*m_client, row, 3, u"later");
        // With a typed key or a receipt the row is recognised, and the later note is written into
        // it. Without them the update fails once, because the row may be in the table or not.
        save(true, GetParam().isAsked() ? -1 : 0); // only a key that somebody has typed tells which row it is
        if (GetParam().isAsked()) {
            // From now on the server refuses the doubtful row when it comes, and saves the rest,
            // which is the note in row 2.
            save(false, 0);
            EXPECT_EQ(stored().count("two later "), 1) << "the others do not wait";
            save(false, 0);
            m_client->report->DeleteRow(3); // the user's, and not the one of the table, which needs no message
        } else {
            EXPECT_EQ(seen(), stored());
        }
        EXPECT_TRUE(changesOf(*m_client).empty()) << isJson << retrieves;
        EXPECT_EQ(stored().size(), 3);
    }
}

// A colleague has added another row meanwhile.
TEST_P(Copies, ANewRowIsSavedWhenItsFirstMessageNeverArrived) {
    const CVSharedMarks::Elsewhere machine;
    begin();
    edit('i');
    // The blob is made and thrown away. The row now counts as sent, and only a look at the table
    // can tell that it is not there.
    ASSERT_FALSE(changesOf(*m_client).empty());
    m_client = openedFrom(*m_client);
    m_client->columns->rows().ledger.savedBy = 1; // an office on another machine
    // The colleague's row has come after the request as well, but has another name, so it must not
    // be taken for the user's.
    addColleaguesRow();
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    EXPECT_EQ(seen(), stored());
}

// The user typed a key that another row has, and corrects it.
TEST_P(Copies, ANewRowIsSavedOnceItsKeyIsFree) {
    if (GetParam().isNumbered)
        return;
    begin();
    m_client->report->InsertRow(0);
    put(*m_client, 3, 2, u"mine");
    // Keys 2 and 3 belong to rows of begin, and 4 is free. The row has failed twice by then, and
    // these failures must not count as attempts that may have saved it.
    for (const auto& [key, saved] : {std::pair(2, -1), {3, -1}, {4, 0}}) {
        m_client->columns->primary.SetItemKeepOriginal(3, 1, RFValueView::ofLong(key));
        const std::shared_ptr<RFInstance> server = send();
        EXPECT_EQ(server->report->Update(), saved) << key << m_message;
        hear(changesOf(*server));
    }
    EXPECT_EQ(stored().count("4 mine - "), 1);
    EXPECT_EQ(stored().size(), 4);
}

// Another process of the server must not insert the row again either, even when the very same bytes come to it.
TEST_P(Copies, ANewRowIsInsertedOnceByAllProcesses) {
    const bool isState = GetParam().way == Way::fullStates;
    // isAnew makes the message again for the second process, while otherwise the very same bytes
    // are used. isOneMachine tells whether the two processes can know of each other.
    for (const auto& [isAnew, isOneMachine] : {std::pair(false, false), {true, false}, {false, true}, {true, true}}) {
        std::optional<CVSharedMarks::Elsewhere> machine;
        if (!isOneMachine)
            machine.emplace();
        begin();
        m_client->columns->rows().ledger.savedBy = isAnew ? RFReceipts::process() : 1;
        // The values are those of the second row of begin. Equal values alone must not make the
        // new row pass for an old one, so the table gets a fourth row.
        const int row = enter(*m_client, u"two");
        put(*m_client, row, 3, u"b");
        Blob changes;
        std::string state;
        // The second save succeeds without inserting anything if the row is recognised. Where the
        // database numbers the rows, keeps no receipts, and the first process was elsewhere, it is
        // refused.
        for (const int saved : {0, GetParam().isAsked() && !isOneMachine ? -1 : 0}) {
            if (isState && (isAnew || state.empty()))
                state = *rfGetFullState(*m_client);
            else if (!isState && (isAnew || changes.empty()))
                changes = changesOf(*m_client);
            std::destroy_at(&RFReceipts::ofProcess()); // what another process has
            std::construct_at(&RFReceipts::ofProcess());
            // It has four rows to retrieve the second time, so the check for three would fail.
            Report server = open(false);
            server->report->Retrieve();
            if (isState) {
                server = rfTakeFullState(*server, state).instance;
                server->report->SetTransaction(m_transaction.get());
            } else {
                EXPECT_EQ(server->report->SetChangeBlob(changes), 0);
            }
            EXPECT_EQ(server->report->Update(), saved) << isAnew << isOneMachine << m_message;
            EXPECT_EQ(stored().size(), 4) << isAnew << isOneMachine;
        }
    }
}

// One worker hands out the rows, another one saves the new one, and its answer gets lost. The program that carries the
// bytes gives them once more, now to the first worker.
TEST_P(Copies, ANewRowIsInsertedOnceWhicheverWorkerGetsTheSameBytes) {
    begin();
    // The row counts as sent by this process, which both workers come from.
    m_client->columns->rows().ledger.savedBy = RFReceipts::process();
    enter(*m_client, u"four");
    const bool isState = GetParam().way == Way::fullStates;
    const std::string state = isState ? *rfGetFullState(*m_client) : "";
    const Blob changes = isState ? Blob() : changesOf(*m_client);
    const auto save = [&] {
        Report server = open(false);
        server->report->Retrieve();
        if (isState) {
            server = rfTakeFullState(*server, state).instance;
            server->report->SetTransaction(m_transaction.get());
        } else {
            server->report->SetChangeBlob(changes);
        }
        return server->report->Update();
    };
    // The other worker has a connection of its own, and would not see the table before this.
    ShrDbCommit(*m_transaction);
    const pid_t other = fork();
    if (other == 0) {
        // The child must not close a connection that it shares with its parent, since sqlite does
        // not allow a connection to be used across a fork. So it is let go, and not destroyed.
        m_transaction.release(); // belongs to the first worker
        m_transaction = m_database.connect();
        // _exit leaves out the destructors, which would clean up the database that the parent goes
        // on using. The code 0 means that the row was saved and committed.
        _exit(save() == 0 && ShrDbCommit(*m_transaction) ? 0 : 1);
    }
    int status = -1;
    ASSERT_EQ(waitpid(other, &status, 0), other);
    ASSERT_EQ(status, 0);
    ASSERT_EQ(stored().size(), 4);
    // This process has not seen the row saved, and has the same bytes. It has to learn from what
    // the child has left behind that there is nothing to insert.
    EXPECT_EQ(save(), 0) << m_message;
    EXPECT_EQ(stored().size(), 4);
}

// Many servers begin with one process, and fork the others.
TEST(Receipts, AForkedProcessHasANameOfItsOwn) {
    // The name is asked for before the fork, so a name that was merely remembered would be the
    // same in the child. The child ends with 1 if it is equal, and with 0 if it is another.
    const uint64_t name = RFReceipts::process();
    const pid_t child = fork();
    if (child == 0)
        _exit(RFReceipts::process() == name);
    int status = -1;
    ASSERT_EQ(waitpid(child, &status, 0), child);
    EXPECT_EQ(status, 0);
}

// It stays refused however often it comes, also when other processes answer for the other rows.
TEST_P(Copies, ANewRowThatAnEndedProcessMayHaveInsertedStaysRefused) {
    // It needs a row that nothing identifies, and a server that starts from the state alone each
    // time.
    if (GetParam().way == Way::changes || !GetParam().isAsked())
        return;
    const CVSharedMarks::Elsewhere machine;
    begin();
    edit('i');
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    std::destroy_at(&RFReceipts::ofProcess());
    std::construct_at(&RFReceipts::ofProcess());
    m_client->columns->rows().ledger.savedBy = 1;
    for (int times = 0; times < 3; ++times) {
        // Another row is changed each time, so there is something to save and an answer to hear.
        // Neither may settle the doubt about the new row.
        put(*m_client, 0, 3, fresh());
        const std::shared_ptr<RFInstance> server = send();
        EXPECT_EQ(server->report->Update(), -1);
        EXPECT_EQ(stored().size(), 4);
        hear(changesOf(*server));
    }
    // The user deletes the own copy of the row. The one in the table stays, as nobody can tell
    // that it is the same, so there are still four rows.
    m_client->report->DeleteRow(4);
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    EXPECT_EQ(stored().size(), 4);
}

// The answer with the refusal went to a program that has been closed since.
TEST_P(Copies, ARefusedDeletionComesBackToWhoeverOpensTheFile) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    m_client->report->DeleteRow(1);
    execute(u"update t set note = 'new' where id = 1");
    send();
    EXPECT_EQ(m_server->report->Update(), -1);
    // The copy is opened from the user's state, which still has the deletion and knows nothing of
    // the refusal.
    m_client = openedFrom(*m_client);
    // The server remembers that it has refused this deletion, and refuses the message. Its update
    // then has nothing to do, and its answer brings the row back with the new note.
    EXPECT_EQ(m_server->report->SetChangeBlob(changesOf(*m_client)), -1);
    EXPECT_EQ(m_server->report->Update(), 0) << m_message;
    hear(changesOf(*m_server));
    EXPECT_EQ(seen(), stored());
    EXPECT_EQ(seen().size(), 3);
}

// All users share the server's copy of the report.
TEST_P(Copies, WhatIsRefusedOfOneUserDoesNotHoldUpTheNext) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    execute(u"insert into refused values ('refused')");
    const Report other = open();
    put(*m_client, 0, 2, u"refused");
    put(*other, 1, 2, u"other");
    send();
    EXPECT_EQ(m_server->report->Update(), -1);
    // The message of the next user puts aside what could not be saved for the one before.
    // Otherwise the refused name would make this update fail as well.
    EXPECT_EQ(m_server->report->SetChangeBlob(changesOf(*other)), 0);
    EXPECT_EQ(m_server->report->Update(), 0) << m_message;
    EXPECT_EQ(other->report->SetChangeBlob(changesOf(*m_server)), 0);
    EXPECT_TRUE(changesOf(*other).empty());
    // The first user corrects the row and sends it again, so nothing was lost by putting it aside.
    put(*m_client, 0, 2, u"mended");
    send();
    EXPECT_EQ(m_server->report->Update(), 0) << m_message;
    EXPECT_EQ(stored().size(), 3);
    hear(changesOf(*m_server));
    EXPECT_TRUE(changesOf(*m_client).empty());
}

// A user who has nothing to save sends an empty document, and is not held up either.
TEST_P(Copies, AnEmptyDocumentIsAMessage) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    execute(u"insert into refused values ('refused')");
    // This copy has the server's rows and no changes, so its document has no rows either.
    const Report other = openedFrom(*m_server);
    put(*m_client, 0, 2, u"refused");
    EXPECT_EQ(tellByJson(*m_client, *m_server), 1);
    EXPECT_EQ(m_server->report->Update(), -1);
    // Zero rows are imported, but the import still counts as the next message. The refused row of
    // the other user is put aside by it, and the update below succeeds.
    EXPECT_EQ(tellByJson(*other, *m_server), 0);
    EXPECT_EQ(m_server->report->Update(), 0);
    EXPECT_EQ(tellByJson(*m_server, *other), 0);
    EXPECT_TRUE(changesOf(*other).empty());
}

// The user has not heard of the conflict, and another row is refused meanwhile.
TEST_P(Copies, AConflictIsToldAgainBesideAnotherRefusal) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    execute(u"insert into refused values ('refused')");
    execute(u"update t set name = 'theirs' where id = 2");
    const auto save = [&](int row, std::u16string_view name) {
        put(*m_client, row, 2, name);
        send();
        return m_server->report->Update();
    };
    // The first failure is a conflict in row 2, and the answer to it is not fetched. The second
    // failure has another cause, the refused name in row 1.
    EXPECT_EQ(save(1, u"mine"), -1);
    put(*m_client, 1, 2, u"later");
    EXPECT_EQ(save(0, u"refused"), -1);
    hear(changesOf(*m_server));
    // The answer to the second request has to tell of the conflict, too, or the user would not
    // learn what the database has.
    EXPECT_EQ(m_client->columns->primary.item(1, 2, true).text, u"theirs");
}

// By its name anybody could ask for the rows of a copy.
TEST_P(Copies, NobodyHearsTheNamesOfOthers) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    put(*m_client, 0, 2, u"mine");
    send();
    EXPECT_EQ(m_server->report->Update(), 0) << m_message;
    const auto tells = [](const Blob& blob, RFInstance& copy) {
        // The name is written as it would stand in a blob, and its bytes are looked for at any
        // place of the message.
        RF_MI_DATA_BLOB name;
        name.writeInt64(copy.columns->rows().ledger.name());
        return !std::ranges::search(blob, name.takeBytes()).empty();
    };
    const Blob answer = changesOf(*m_server);
    // The answer has the name of the copy that gives it, and not that of the one which the server
    // has heard from. The user must still understand that the answer is meant for the own changes,
    // which the last line checks.
    EXPECT_TRUE(tells(answer, *m_server));
    EXPECT_FALSE(tells(answer, *m_client));
    hear(answer);
    EXPECT_TRUE(changesOf(*m_client).empty());
}

// The program was ended, say, and its file was not written anew. Whoever opens it again has the same rows.
TEST_P(Copies, RowsOfAFileAreTheSameWhoeverOpensIt) {
    for (const bool isAnswered : {false, true}) {
        execute(u"delete from t");
        execute(u"insert into t (id, name, note) values (1, 'one', 'a'), (2, 'two', 'b'), (3, 'three', null)");
        // The rows are retrieved by one copy, and passed on through two states, so the laptop has
        // not retrieved them by itself.
        const Report office = open(); // where the user got the rows
        const Report file = openedFrom(*office);
        m_client = openedFrom(*file);
        m_server = GetParam().way == Way::changes ? open() : nullptr;
        edit('i');
        m_client->report->DeleteRow(2);
        m_client->columns->primary.changeBlob(2, 4, "ink");
        const std::string written = *rfGetFullState(*m_client);
        // The same file is opened three times, twice as it was and once with a note typed into the
        // new row. The row is still marked as new in it each time, and must be inserted once.
        for (const std::u16string_view note : {u"", u"", u"later"}) {
            m_client = rfLoadFullState(rfExtensions(), nullptr, written, nullptr).instance;
            m_client->report->SetTransaction(m_transaction.get());
            if (!note.empty())
                put(*m_client, 2, 3, note);
            const std::shared_ptr<RFInstance> server = send();
            ASSERT_EQ(server->report->Update(), 0) << m_message;
            EXPECT_EQ(stored().size(), 3) << "the new row is inserted once";
            // If no answer is heard before the last round, each round begins as if nothing had
            // been saved.
            if (isAnswered || !note.empty())
                hear(changesOf(*server));
            for (const std::u16string_view other : {u"b", u"a"}) {
                if (!isAnswered || GetParam().way != Way::changes)
                    break;
                // The note goes to b and back to a, so the row ends as the file had it, although
                // it was written twice in between.
                put(*m_client, 0, 3, other);
                send(); // the server hears that its answer has come
                EXPECT_EQ(server->report->Update(), 0) << m_message;
                hear(changesOf(*server));
            }
        }
        EXPECT_EQ(seen(), stored());
    }
}

// Two people get a copy of one file with unsaved work. Both copies count the versions of a row from there, and both
// have the name that is not saved yet.
TEST_P(Copies, WhoOpensAFileOverwritesWhatWasInIt) {
    begin();
    put(*m_client, 0, 2, u"file");
    edit('i');
    const std::string written = *rfGetFullState(*m_client);
    // Both openings start from the same bytes, so the second copy does not know that the first has
    // saved. It types into an old row and into the new one, and both are conflicts.
    for (const std::u16string_view note : {u"first", u"second"}) {
        m_client = rfLoadFullState(rfExtensions(), nullptr, written, nullptr).instance;
        m_client->report->SetTransaction(m_transaction.get());
        for (const int row : {1, 3})
            put(*m_client, row, 3, note);
        const std::shared_ptr<RFInstance> server = send();
        EXPECT_EQ(server->report->Update(), note == u"first" ? 0 : -1) << m_message;
        EXPECT_EQ(stored().size(), 4);
        hear(changesOf(*server));
        // The original shows what the first one has saved, and so what is replaced if the second
        // one types again.
        EXPECT_EQ(m_client->columns->primary.item(1, 3, true).text, u"first") << "who types over it has seen it";
    }
    // Both rows have to be typed over. After that the save is compared with "first", and succeeds.
    for (const int row : {1, 3})
        put(*m_client, row, 3, u"agreed");
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    EXPECT_EQ(seen(), stored());
}

// A colleague has the same file, has sent what was unsaved in it, and changed it again since.
TEST_P(Copies, WhatAColleagueHasSentOfTheSameFileIsNoConflict) {
    for (const bool isOpenedTwice : {false, true})
        for (const bool isTypedOver : {false, true}) {
            begin();
            put(*m_client, 0, 2, u"file");
            Report colleague = openedFrom(*m_client);
            // A file of a file gives the colleague another name again, and the line back to the
            // first writer has to hold over both steps.
            if (isOpenedTwice)
                colleague = openedFrom(*colleague);
            // The first round sends what was in the file as it is, and the second one a name that
            // was typed upon it.
            for (const std::u16string_view name : {u"", u"theirs"}) {
                if (!name.empty())
                    put(*colleague, 0, 2, name);
                std::swap(m_client, colleague);
                const std::shared_ptr<RFInstance> server = send();
                EXPECT_EQ(server->report->Update(), 0) << m_message;
                hear(changesOf(*server));
                std::swap(m_client, colleague);
            }
            m_client = openedFrom(*m_client);
            const std::shared_ptr<RFInstance> server = send();
            if (isTypedOver) // before the answer comes
                put(*m_client, 0, 2, u"mine");
            // The user's "file" is older than "theirs", which was typed by somebody who had it
            // before them. So it is not written, and this is no failure.
            EXPECT_EQ(server->report->Update(), 0) << m_message;
            hear(changesOf(*server));
            EXPECT_EQ(m_client->columns->primary.item(0, 2).text, isTypedOver ? u"mine" : u"theirs");
            // A name that the user typed before hearing of "theirs" is a conflict, even though the
            // old one was not. The table keeps "theirs" in both cases.
            EXPECT_EQ(send()->report->Update(), isTypedOver ? -1 : 0);
            EXPECT_EQ(stored().count(GetParam().isNumbered ? "theirs a " : "1 theirs a "), 1);
        }
}

// Both count the versions of the new row, each for itself, and open their files again.
TEST_P(Copies, WhatAColleagueAddsToANewRowThatWasHandedOnIsSaved) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    m_client = openedFrom(*m_client);
    edit('i');
    Report colleague = open();
    // The new row reaches the colleague as a message, and is then number 3 in both copies, though
    // it was entered in one.
    EXPECT_EQ(colleague->report->SetChangeBlob(changesOf(*m_client)), 0);
    put(*colleague, 3, 3, u"added");
    m_client = openedFrom(*m_client);
    colleague = openedFrom(*colleague);
    const int versions = colleague->columns->primary.row(3).changes - m_client->columns->primary.row(3).changes;
    // This raises the count of versions in the user's copy until it equals the colleague's,
    // without changing a value. If equal counts passed for equal content, the server would take
    // the second message for one that it has, and lose the note.
    for (int more = 0; more < versions; ++more)
        m_client->columns->rows().beginChange(m_client->columns->primary.row(3));
    m_client = openedFrom(*m_client);
    for (RFInstance* const laptop : {m_client.get(), colleague.get()}) {
        EXPECT_EQ(m_server->report->SetChangeBlob(changesOf(*laptop)), 0);
        EXPECT_EQ(m_server->report->Update(), 0) << m_message;
    }
    const std::multiset<std::string> rows = stored();
    // One row has the note, which shows both that it was saved and that the row was not inserted
    // twice.
    EXPECT_EQ(std::ranges::count_if(rows, [](const std::string& row) { return row.ends_with("added "); }), 1);
}

// The colleague has not heard that it is saved, and both open their files again.
TEST_P(Copies, ANewRowThatComesBackFromAColleagueIsNoOtherOne) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    // Both start from a state of the server, so all three know the three rows under names that
    // belong together.
    Report colleague = openedFrom(*m_server);
    m_client = openedFrom(*m_server);
    edit('i');
    EXPECT_EQ(colleague->report->SetChangeBlob(changesOf(*m_client)), 0);
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    hear(changesOf(*m_server));
    m_client = openedFrom(*m_client);
    // Without a transaction the copy cannot ask the table, so it has to find out by the message
    // alone that the colleague's row is the one it has.
    m_client->report->SetTransaction(nullptr); // a laptop
    colleague = openedFrom(*colleague);
    EXPECT_EQ(m_client->report->SetChangeBlob(changesOf(*colleague)), 0);
    EXPECT_EQ(seen(), stored());
}

// The colleague has saved the row, and opens the file again. Its first writer has not heard of that.
TEST_P(Copies, ANewRowThatIsHandedOnAgainAfterItWasSavedIsNoOtherOne) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    // The writer opens the report by itself, and hands the row to m_client, which plays the
    // colleague here.
    const Report writer = open();
    writer->report->InsertRow(0);
    put(*writer, 3, 2, u"x");
    if (!GetParam().isNumbered)
        writer->columns->primary.SetItemKeepOriginal(3, 1, RFValueView::ofLong(100));
    // The same unsaved row is handed over twice, and is saved and the file opened again in
    // between. The second time it has to be found among the rows, so there are four and not five.
    for (int time = 0; time < 2; ++time) {
        EXPECT_EQ(m_client->report->SetChangeBlob(changesOf(*writer)), 0);
        EXPECT_EQ(seen().size(), 4);
        EXPECT_EQ(send()->report->Update(), 0) << m_message;
        hear(changesOf(*m_server));
        m_client = openedFrom(*m_client);
        m_client->report->SetTransaction(nullptr); // a laptop
    }
    EXPECT_EQ(seen(), stored());
}

// Both have the same row, and what its first writer had sent is saved meanwhile.
TEST_P(Copies, WhatAColleagueAddsComesBackAlsoWhereTheRowIsSaved) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    put(*m_client, 0, 2, u"mine");
    m_client->columns->primary.changeBlob(0, 4, "sketch");
    // The colleague has the user's unsaved name and sketch, and so has seen both before replacing
    // them.
    const Report colleague = openWithOurChanges();
    put(*colleague, 0, 3, u"added");
    put(*colleague, 0, 2, u"ours");
    colleague->columns->primary.changeBlob(0, 4, "drawing");
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    hear(changesOf(*m_server));
    // The row is saved in the user's copy by now, yet all three of the colleague's items come into
    // it as unsaved changes. They rest on what was saved, so the next update takes them without a
    // conflict.
    hear(changesOf(*colleague));
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    EXPECT_EQ(stored().count(GetParam().isNumbered ? "ours added drawing" : "1 ours added drawing"), 1);
}

// Both have a file with the older name.
TEST_P(Copies, WhatAColleagueHandsBackDoesNotReplaceWhatWasSavedSince) {
    begin();
    put(*m_client, 0, 2, u"older");
    const Report colleague = openedFrom(*m_client);
    put(*colleague, 0, 3, u"added");
    // The older name is saved first, as the colleague has it, and then a later one that the
    // colleague has not seen.
    for (const std::u16string_view name : {u"older", u"later"}) {
        put(*m_client, 0, 2, name);
        const std::shared_ptr<RFInstance> server = send();
        EXPECT_EQ(server->report->Update(), 0) << m_message;
        hear(changesOf(*server));
    }
    // The colleague's copy has the note as its own work, and the older name as the user's. The
    // first comes in, and the second must not undo the later name.
    hear(changesOf(*colleague));
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    EXPECT_EQ(stored().count(GetParam().isNumbered ? "later added " : "1 later added "), 1);
}

// And where its first writer has drawn anew since, the colleague's drawing waits until somebody has seen that.
TEST_P(Copies, ADrawingThatAColleagueAddsIsNotLostBehindALaterOne) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    put(*m_client, 0, 2, u"mine");
    const Report colleague = openWithOurChanges();
    // The colleague draws where there was nothing, and the user does the same without knowing of
    // it.
    colleague->columns->primary.changeBlob(0, 4, "theirs");
    m_client->columns->primary.changeBlob(0, 4, "mine");
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    hear(changesOf(*m_server));
    hear(changesOf(*colleague));
    // The user now sees the colleague's drawing in place of the own one. The save is refused,
    // because the colleague had not seen the one that is in the table.
    EXPECT_EQ(seen().count(GetParam().isNumbered ? "mine a theirs" : "1 mine a theirs"), 1);
    EXPECT_EQ(send()->report->Update(), -1);
}

// Its user has gone on with an older file. The colleague has the only copy of what stood in the newer one.
TEST_P(Copies, WhatAColleagueHandsBackComesIntoAnOlderFile) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    const std::string kept = *rfGetFullState(*m_client);
    put(*m_client, 0, 2, u"mine");
    const Report colleague = openWithOurChanges();
    // The file is from before the name was typed, so the user's copy has lost it. It is taken from
    // the colleague, as work that is still to be saved.
    m_client = rfLoadFullState(rfExtensions(), nullptr, kept, nullptr).instance;
    hear(changesOf(*colleague));
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    EXPECT_EQ(stored().count(GetParam().isNumbered ? "mine a " : "1 mine a "), 1);
}

// The row is unsaved in both copies when the drawing comes. The name is the same in both, and the
// drawing is new, so the message has to be taken for that item although the row itself is known.
TEST_P(Copies, ASignatureThatAColleagueHandsBackIsThereAlsoWhereTheRowIsNotSavedYet) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    put(*m_client, 0, 2, u"mine");
    const Report colleague = openWithOurChanges();
    colleague->columns->primary.changeBlob(0, 4, "ink");
    hear(changesOf(*colleague));
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    EXPECT_EQ(stored().count(GetParam().isNumbered ? "mine a ink" : "1 mine a ink"), 1);
}

// Each item is judged by itself. The colleague has replaced the name after seeing it, and the user
// has typed a note since, so the row ends with the name of the one and the note of the other.
TEST_P(Copies, WhatWasTypedMeanwhileStaysBesideWhatAColleagueHandsBack) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    put(*m_client, 0, 2, u"mine");
    const Report colleague = openWithOurChanges();
    put(*colleague, 0, 2, u"theirs");
    put(*m_client, 0, 3, u"later");
    hear(changesOf(*colleague));
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    EXPECT_EQ(stored().count(GetParam().isNumbered ? "theirs later " : "1 theirs later "), 1);
}

// The colleague has saved the note before drawing, and somebody else has changed it since.
TEST_P(Copies, WhatAColleagueHasSavedIsNotWrittenAgainBesideTheirSignature) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    // With 0 the update does not compare values, so a note that is written again would pass
    // without a conflict, and only the text in the table would show it.
    m_server->report->table->updateWhere = 0;
    put(*m_client, 0, 3, u"mine");
    const Report colleague = openWithOurChanges();
    EXPECT_EQ(m_server->report->SetChangeBlob(changesOf(*colleague)), 0);
    EXPECT_EQ(m_server->report->Update(), 0) << m_message;
    EXPECT_EQ(colleague->report->SetChangeBlob(changesOf(*m_server)), 0);
    colleague->columns->primary.changeBlob(0, 4, "ink");
    // The message has the drawing as new work, and the note as something that was saved before.
    // The user's copy still has the same note as unsaved, and has to drop it.
    hear(changesOf(*colleague));
    execute(u"update t set note = 'theirs' where id = 1");
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    EXPECT_EQ(stored().count(GetParam().isNumbered ? "one theirs ink" : "1 one theirs ink"), 1);
}

// The colleague types over "first", while the user saves "first" and then "later". The handed text
// is shown, but it does not rest on what the table has, so the save is refused and "later" stays.
TEST_P(Copies, WhatAColleagueHandsBackIsAConflictWhereItsFirstWriterHasSavedAnotherText) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    put(*m_client, 0, 2, u"first");
    const Report colleague = openWithOurChanges();
    put(*colleague, 0, 2, u"theirs");
    for (const std::u16string_view name : {u"first", u"later"}) {
        put(*m_client, 0, 2, name);
        EXPECT_EQ(send()->report->Update(), 0) << m_message;
        hear(changesOf(*m_server));
    }
    hear(changesOf(*colleague));
    EXPECT_EQ(m_client->columns->primary.item(0, 2).text, u"theirs");
    EXPECT_EQ(send()->report->Update(), -1);
    EXPECT_EQ(stored().count(GetParam().isNumbered ? "later a " : "1 later a "), 1);
}

// The file of its first writer is from before it was made.
TEST_P(Copies, ANewRowThatAColleagueHandsBackIsThereAgain) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    // The state is taken before the row is entered, so the copy that is opened from it has no
    // trace of the row.
    const std::string file = *rfGetFullState(*m_client);
    edit('i');
    const Report colleague = openWithOurChanges();
    m_client = rfLoadFullState(rfExtensions(), nullptr, file, nullptr).instance;
    hear(changesOf(*colleague));
    EXPECT_EQ(seen().size(), 4);
    // The row now goes to the server from two copies, both of which have it as new. It must be
    // inserted by the first message and recognised in the second.
    for (RFInstance* const each : {m_client.get(), colleague.get()}) {
        EXPECT_EQ(m_server->report->SetChangeBlob(changesOf(*each)), 0);
        EXPECT_EQ(m_server->report->Update(), 0) << m_message;
    }
    EXPECT_EQ(seen(), stored());
}

// Two colleagues have entered a row each, under the same number in their copies, and work on in each other's.
TEST_P(Copies, WhatAColleagueAddsToANewRowIsNotTakenForWhatTheOtherHasAddedToTheirs) {
    if (GetParam().way == Way::fullStates)
        return;
    execute(u"create trigger fills after insert on t begin update t set note = coalesce(note, 'open') where id = "
            u"new.id; end");
    begin();
    const Report colleague = open();
    for (RFInstance* const each : {m_client.get(), m_server.get(), colleague.get()})
        each->report->table->updateWhere = 0;
    // Each of the two enters a row at place 3 of the own copy, so both have the same number for
    // different rows.
    for (const auto& [each, name] : {std::pair(m_client.get(), u"four"), std::pair(colleague.get(), u"five")}) {
        enter(*each, name, each == m_client.get() ? 7 : 8);
    }
    // They exchange their rows, and each then has five, with the other's at place 4.
    hear(changesOf(*colleague));
    EXPECT_EQ(colleague->report->SetChangeBlob(changesOf(*m_client)), 0);
    for (RFInstance* const each : {m_client.get(), colleague.get()})
        for (const char16_t* const note : {u"draft", u"added"})
            put(*each, 4, 3, note);
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    ShrDbCommit(*m_transaction);
    // The server reads the notes that the trigger may have filled in, before the second message
    // comes.
    m_server->report->Retrieve();
    EXPECT_EQ(m_server->report->SetChangeBlob(changesOf(*colleague)), 0);
    EXPECT_EQ(m_server->report->Update(), 0) << m_message;
    for (const std::string name : {"four", "five"})
        EXPECT_EQ(stored().count((GetParam().isNumbered ? "" : name == "four" ? "7 " : "8 ") + name + " added "), 1);
}

// Nothing is saved yet, and the colleague has seen what stood there before.
TEST_P(Copies, WhatAColleaguePutsInPlaceOfUnsavedWorkComesBack) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    put(*m_client, 0, 3, u"mine");
    m_client->columns->primary.changeBlob(0, 4, "mine");
    const Report colleague = openWithOurChanges();
    // The colleague has got "mine" by a message, so this drawing replaces something that was seen,
    // although nothing of it has been saved.
    colleague->columns->primary.changeBlob(0, 4, "theirs");
    hear(changesOf(*colleague));
    // The note is sent in a second message, after the drawing of the first has arrived. Both have
    // to come through, and then go to the table in one update.
    put(*colleague, 0, 3, u"theirs");
    hear(changesOf(*colleague));
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    EXPECT_EQ(stored().count(GetParam().isNumbered ? "one theirs theirs" : "1 one theirs theirs"), 1);
}

// What the database fills in is nobody's change, which a colleague would have to see before deleting the new row.
TEST_P(Copies, AColleagueDeletesANewRowInWhichATriggerHasFilledInTheNote) {
    if (GetParam().way == Way::fullStates)
        return;
    execute(u"create trigger fills after insert on t begin update t set note = lower(coalesce(note, 'open')) where id "
            u"= new.id; end");
    // The trigger makes "open" of the empty note, and "first" of the other. In both cases the
    // table has something that the colleague has not seen.
    for (const std::u16string_view note : {u"", u"First"}) {
        begin();
        const int row = enter(*m_client, u"four");
        if (!note.empty())
            put(*m_client, row, 3, note);
        const Report colleague = openWithOurChanges();
        // The colleague deletes a row that is still new in that copy. It has to become the
        // deletion of the row which the server has inserted since.
        colleague->report->DeleteRow(row + 1);
        EXPECT_EQ(send()->report->Update(), 0) << m_message;
        EXPECT_EQ(m_server->report->SetChangeBlob(changesOf(*colleague)), 0);
        EXPECT_EQ(m_server->report->Update(), 0) << m_message;
        EXPECT_EQ(stored().size(), 3);
    }
}

// A trigger has changed the name when the colleague's note was saved. That is no change of who hears of it by them.
TEST_P(Copies, WhatATriggerHasMadeOfAColleaguesWorkIsNoChangeHere) {
    if (GetParam().way == Way::fullStates)
        return;
    execute(
        u"create trigger tells after update of note on t begin update t set name = new.note where id = new.id; end");
    begin();
    put(*m_client, 0, 3, u"mine");
    const Report colleague = openWithOurChanges();
    for (const char16_t* const note : {u"theirs", u"later"}) {
        EXPECT_EQ(m_server->report->SetChangeBlob(changesOf(*colleague)), 0);
        EXPECT_EQ(m_server->report->Update(), 0) << m_message;
        EXPECT_EQ(colleague->report->SetChangeBlob(changesOf(*m_server)), 0);
        put(*colleague, 0, 3, note);
        // The message has the colleague's unsaved note and the new name that came with an earlier
        // answer. Only the note is work to save.
        hear(changesOf(*colleague));
    }
    // An original would mean that the name counts as changed here, and the user would write the
    // trigger's text as the own one.
    EXPECT_FALSE(m_client->columns->primary.row(0).hasOriginal(2));
}

// Its user has not looked at the first conflict yet when others draw there, too.
TEST_P(Copies, WhoHearsOfASecondConflictOverwritesWhatItBrings) {
    if (GetParam().way == Way::changes) // where nobody asks the database before the first one is corrected
        return;
    begin();
    m_client->columns->primary.changeBlob(0, 4, "mine");
    // First a note and then a drawing come from others, and each update fails for it. The user
    // draws over the second one, and this covers the first, because the answers have shown both.
    for (const std::u16string_view theirs : {u"note", u"ink"}) {
        execute(u"update t set " + std::u16string(theirs) + u" = 'theirs' where id = 1");
        const std::shared_ptr<RFInstance> server = send();
        EXPECT_EQ(server->report->Update(), -1);
        hear(changesOf(*server));
    }
    m_client->columns->primary.changeBlob(0, 4, "agreed");
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
}

// Its answer got lost, and it is sent again beside a row that others have changed.
TEST_P(Copies, WhatIsSavedAlreadyIsNotToldAmongTheConflicts) {
    execute(u"create trigger tells after update of note on t begin update t set name = new.note where id = new.id; "
            u"end");
    for (const bool hasMore : {false, true}) {
        begin();
        // This row is saved, and nobody here hears of it, so it goes out again as unsaved with the
        // next request.
        put(*m_client, 2, 3, u"mine");
        EXPECT_EQ(send()->report->Update(), 0) << m_message;
        put(*m_client, 0, 3, u"mine");
        // With a drawing the row has something new to save as well, and still nothing in it that
        // others have changed.
        if (hasMore)
            m_client->columns->primary.changeBlob(2, 4, "later");
        execute(u"update t set note = 'theirs' where id = 1");
        if (GetParam().way == Way::changes)
            m_server = open();
        const std::shared_ptr<RFInstance> server = send();
        const ShrReasonScope saving;
        EXPECT_EQ(server->report->Update(), -1);
        const std::u16string reason = saving.reason(u"");
        // Rows are counted from 1 in the reason, so place 0 is Row 1 and place 2 is Row 3. The
        // reason has to begin with the true conflict, and not name the row that is saved already.
        EXPECT_TRUE(reason.starts_with(u"Row 1: ") && reason.find(u"Row 3") == reason.npos) << ShrToUtf8(reason);
    }
}

// A trigger has filled in the note since, in which others had changed the row before it was corrected.
TEST_P(Copies, ACorrectedRowIsNotToldAmongTheConflicts) {
    execute(u"create trigger tells after update of name on t begin update t set note = new.name where id = new.id; "
            u"end");
    begin();
    put(*m_client, 0, 2, u"mine");
    execute(u"update t set note = 'theirs' where id = 1");
    const std::shared_ptr<RFInstance> server = send();
    // The first conflict is in the note, though the user has typed a name, since this report
    // compares all its columns that it updates.
    EXPECT_EQ(server->report->Update(), -1);
    hear(changesOf(*server));
    put(*m_client, 0, 2, u"agreed");
    // The correction is saved, and the trigger then writes the note. The user's copy knows
    // neither, so its next request rests on values that are not in the table any more.
    EXPECT_EQ(send()->report->Update(), 0) << m_message; // the answer gets lost
    put(*m_client, 0, 2, u"better");
    put(*m_client, 1, 2, u"mine");
    execute(u"update t set name = 'theirs' where id = 2");
    const std::shared_ptr<RFInstance> next = send();
    const ShrReasonScope saving;
    EXPECT_EQ(next->report->Update(), -1);
    const std::u16string reason = saving.reason(u"");
    // Row 2 is the only true conflict. The note in Row 1 is what came of the user's own
    // correction, and must not be told.
    EXPECT_TRUE(reason.starts_with(u"Row 2: ") && reason.find(u"Row 1") == reason.npos) << ShrToUtf8(reason);
}

// Its first writer has drawn there since, and was refused for that.
TEST_P(Copies, WhoHasACopyOfARowIsNotRefusedForWhatWasAddedToItSince) {
    begin();
    put(*m_client, 0, 3, u"mine");
    // This copy is made before the drawing, so it has the note and nothing to say about ink.
    Report colleague = openedFrom(*m_client);
    m_client->columns->primary.changeBlob(0, 4, "mine");
    execute(u"update t set ink = 'theirs' where id = 1");
    EXPECT_EQ(send()->report->Update(), -1);
    m_client = std::move(colleague);
    // The server was told of the drawing by the first copy, and refused it. This copy brings the
    // note alone, and the drawing of the others stays.
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    EXPECT_EQ(stored().count(GetParam().isNumbered ? "one mine theirs" : "1 one mine theirs"), 1);
}

// Nobody needs to see what the database has made of an item before writing there.
TEST_P(Copies, WhatATriggerHasMadeOfANewRowIsNoConflictForAColleagueWhoTypesThere) {
    execute(u"create trigger fills after insert on t begin update t set note = coalesce(lower(note), 'open') where "
            u"id = new.id; end");
    for (const bool isHandedOn : {false, true})
        for (const int16_t where : {1, 2})
            for (const std::u16string_view note : {u"", u"DRAFT"}) {
                // Handing on needs a message, which the courses with full states do not send.
                if (isHandedOn && GetParam().way == Way::fullStates)
                    continue;
                begin();
                const int row = enter(*m_client, u"four");
                if (!note.empty())
                    put(*m_client, row, 3, note);
                Report colleague = isHandedOn ? openWithOurChanges() : openedFrom(*m_client);
                // The colleague types a note without having seen what the trigger makes of the
                // row, "open" or "draft".
                put(*colleague, row, 3, u"done");
                for (int time = 0; time < 2; ++time) {
                    const std::shared_ptr<RFInstance> server = send();
                    server->report->table->updateWhere = where;
                    EXPECT_EQ(server->report->Update(), 0) << m_message << where << isHandedOn << time;
                    // The first round inserts the row from the user's copy, and the second one
                    // sends the colleague's, which still has it as new.
                    std::swap(m_client, colleague);
                }
                EXPECT_EQ(stored().count(GetParam().isNumbered ? "four done " : "7 four done "), 1);
            }
}

// Both have drawn over the same drawing. The colleague's is saved, and this one is not.
TEST_P(Copies, ADrawingIsNotTakenForTheColleaguesThatIsSaved) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    m_client->columns->primary.changeBlob(0, 4, "sketch");
    const Report colleague = openWithOurChanges();
    colleague->columns->primary.changeBlob(0, 4, "theirs");
    m_client->columns->primary.changeBlob(0, 4, "mine");
    const Blob theirs = changesOf(*colleague);
    EXPECT_EQ(m_server->report->SetChangeBlob(theirs), 0);
    EXPECT_EQ(m_server->report->Update(), 0) << m_message;
    // The two drawings both replace "sketch", so neither writer has seen the other's. The message
    // is refused here, and the own drawing stays.
    EXPECT_EQ(m_client->report->SetChangeBlob(theirs), -1);
    EXPECT_EQ(seen().count(GetParam().isNumbered ? "one a mine" : "1 one a mine"), 1);
    // The server has saved "theirs". If it took the user's drawing for that one, it would tell the
    // user that it is saved, so it has to fail.
    send();
    EXPECT_EQ(m_server->report->Update(), -1);
}

// The signature was never changed by the user, and comes anew with the conflict of another item.
TEST_P(Copies, ASignatureThatCameWithAConflictIsNotWritten) {
    begin();
    execute(u"update t set ink = 'old' where id = 1");
    m_client = open();
    put(*m_client, 0, 3, u"mine");
    execute(u"update t set note = 'theirs', ink = 'new' where id = 1");
    // The first round is refused because of the note, and its answer brings the drawing "new"
    // along. The second round is saved.
    for (const bool isTold : {false, true}) {
        const std::shared_ptr<RFInstance> server = send();
        put(*m_client, 0, 3, u"later");
        EXPECT_EQ(server->report->Update(), isTold ? 0 : -1) << m_message;
        hear(changesOf(*server));
        put(*m_client, 0, 3, u"agreed");
        // The drawing changes again after each answer. If the copy sent the one that it was given,
        // "newest" would be overwritten in the end.
        execute(u"update t set ink = 'newest' where id = 1");
    }
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    EXPECT_EQ(stored().count(GetParam().isNumbered ? "one agreed newest" : "1 one agreed newest"), 1);
}

// The laptop is closed each evening, and a signature waits for three weeks of work.
TEST_P(Copies, ASignatureIsSavedHoweverOftenItsFileIsOpened) {
    begin();
    m_client->columns->primary.changeBlob(0, 4, "ink");
    // The size is measured once at the start. Opening the file may add a little to the ledger, but
    // 15 openings together must stay below 5000 more, so the drawing is not kept several times.
    const size_t size = rfGetFullState(*m_client)->size();
    for (int day = 0; day < 15; ++day) {
        m_client = openedFrom(*m_client);
        EXPECT_LT(rfGetFullState(*m_client)->size(), size + 5000) << day;
    }
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    EXPECT_EQ(stored().count(GetParam().isNumbered ? "one a ink" : "1 one a ink"), 1);
}

// The server's copy has users of its own.
TEST_P(Copies, WhatTheServerChangedSinceItSavedIsNotOverwritten) {
    if (GetParam().way == Way::fullStates)
        return;
    for (const bool isReadAnew : {false, true}) {
        begin();
        for (const std::u16string_view name : {u"mine", u"later"}) {
            put(*m_client, 0, 2, name);
            send();
            // The first save goes through. Then the server's copy gets another name, by its own
            // user or by reading the row again, and the second save must be refused.
            EXPECT_EQ(m_server->report->Update(), name == u"mine" ? 0 : -1) << isReadAnew;
            hear(changesOf(*m_server));
            if (name != u"mine")
                break;
            if (isReadAnew) {
                execute(u"update t set name = 'theirs' where id = 1");
                m_server->report->ReselectRow(1);
            } else {
                put(*m_server, 0, 2, u"theirs");
                EXPECT_EQ(m_server->report->Update(), 0);
            }
        }
        // The answer tells the user of the name at the server, so it can be seen before anybody
        // types over it.
        EXPECT_EQ(m_client->columns->primary.item(0, 2, true).text, u"theirs");
    }
}

// Something that was typed at the server and is not saved must survive the next message. If the
// message is about the same row, it is refused, and if it is about another one, it is taken. The
// typed note is saved in both cases.
TEST_P(Copies, WhatIsTypedAtTheServerStaysWhicheverRowTheNextMessageNames) {
    if (GetParam().way == Way::fullStates)
        return;
    for (const int row : {0, 1}) {
        begin();
        put(*m_client, 0, 2, u"mine");
        send();
        EXPECT_EQ(m_server->report->Update(), 0);
        hear(changesOf(*m_server));
        put(*m_server, 0, 3, u"typed");
        put(*m_client, row, 2, u"later");
        EXPECT_EQ(m_server->report->SetChangeBlob(changesOf(*m_client)), row == 0 ? -1 : 0);
        EXPECT_EQ(m_server->report->Update(), 0);
        EXPECT_EQ(stored().count(GetParam().isNumbered ? "mine typed " : "1 mine typed "), 1) << row;
    }
}

// The row was saved and heard of, and then deleted by the server's own user. A later note must not
// insert it again. With changes the message is refused, and with full states the update fails,
// until the user deletes the row as well.
TEST_P(Copies, ARowThatTheServerHasDeletedDoesNotComeBack) {
    begin();
    put(*m_client, 0, 2, u"mine");
    const std::shared_ptr<RFInstance> server = send();
    EXPECT_EQ(server->report->Update(), 0);
    hear(changesOf(*server));
    server->report->DeleteRow(1);
    EXPECT_EQ(server->report->Update(), 0);
    put(*m_client, 0, 3, u"later");
    if (GetParam().way == Way::changes) {
        EXPECT_EQ(server->report->SetChangeBlob(changesOf(*m_client)), -1);
        EXPECT_EQ(server->report->Update(), 0);
    } else {
        EXPECT_EQ(send()->report->Update(), -1);
    }
    EXPECT_EQ(stored().size(), 2);
    m_client->report->DeleteRow(1); // as the manual advises
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    EXPECT_EQ(stored().size(), 2);
}

// The answer got lost, so the laptop still takes the row for new.
TEST_P(Copies, ANewRowThatTheServerHasDeletedDoesNotComeBack) {
    if (GetParam().way == Way::fullStates)
        return;
    for (const bool isRestarted : {false, true}) {
        begin();
        edit('i');
        send();
        EXPECT_EQ(m_server->report->Update(), 0) << m_message;
        m_server->report->DeleteRow(4);
        EXPECT_EQ(m_server->report->Update(), 0) << m_message;
        EXPECT_EQ(stored().size(), 3);
        // The restarted server has forgotten both the insert and the deletion, and has to refuse
        // the row all the same.
        if (isRestarted)
            restartServer();
        put(*m_client, 3, 3, u"later");
        // The row is still marked as new in the message, and would be inserted if the server took
        // it for one that it has not seen.
        EXPECT_EQ(m_server->report->SetChangeBlob(changesOf(*m_client)), -1) << isRestarted;
        EXPECT_EQ(m_server->report->Update(), 0) << m_message;
        EXPECT_EQ(stored().size(), 3) << isRestarted;
    }
}

// A colleague has deleted it by another server, while a change of it waited here.
TEST_P(Copies, ARowThatAnotherServerHasDeletedDoesNotComeBack) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    const Report colleague = openedFrom(*m_client);
    colleague->report->DeleteRow(1);
    put(*m_client, 0, 2, u"mine");
    // The refused name keeps the change waiting at this server, while the deletion goes through at
    // another one.
    execute(u"insert into refused values ('mine')");
    EXPECT_EQ(send()->report->Update(), -1);
    execute(u"delete from refused");
    const Report other = open();
    EXPECT_EQ(other->report->SetChangeBlob(changesOf(*colleague)), 0);
    EXPECT_EQ(other->report->Update(), 0) << m_message;
    // The name is allowed again, but the row is not in the table any more. The change fails, and
    // does not turn into an insert.
    EXPECT_EQ(send()->report->Update(), -1);
    EXPECT_EQ(stored().size(), 2);
}

// Nor does one that its own user has deleted since the file was written.
TEST_P(Copies, ADeletedRowDoesNotComeBackFromAnOlderFile) {
    // The server stays as it was, is restarted, or the user types into the row of the older file
    // first.
    for (const std::string_view meanwhile : {"", "R", "e"}) {
        SCOPED_TRACE(meanwhile);
        begin();
        edit('i');
        // This state has the row as new, while the row is saved and deleted after it was written.
        const std::string written = *rfGetFullState(*m_client);
        const auto save = [&] {
            const std::shared_ptr<RFInstance> server = send();
            EXPECT_EQ(server->report->Update(), 0) << m_message;
            hear(changesOf(*server));
        };
        save();
        m_client->report->DeleteRow(4);
        save();
        EXPECT_EQ(stored().size(), 3);
        m_client = rfLoadFullState(rfExtensions(), nullptr, written, nullptr).instance;
        m_client->report->SetTransaction(m_transaction.get());
        if (meanwhile == "R")
            restartServer();
        if (meanwhile == "e")
            put(*m_client, 3, 3, u"later");
        // A full state is always taken, so there only the update can refuse. With changes, either
        // the message or the update has to.
        const bool isTaken =
            GetParam().way == Way::fullStates || m_server->report->SetChangeBlob(changesOf(*m_client)) == 0;
        const std::shared_ptr<RFInstance> server = GetParam().way == Way::fullStates ? openedFrom(*m_client) : m_server;
        const bool isSaved = server->report->Update() == 0;
        EXPECT_FALSE(isTaken && isSaved) << "nobody says that it is saved";
        EXPECT_EQ(stored().size(), 3);
        hear(changesOf(*server));
        const Report other = openedFrom(*m_client);
        // Deleting the row in the older file settles it, and the table stays at three rows.
        m_client->report->DeleteRow(4);
        save();
        EXPECT_EQ(seen(), stored());
        // Who sets an item again wants another row in its place.
        m_client = openedFrom(*other);
        // Typing into the row again makes it a wish for another one. The first note inserts it,
        // and the second one changes it, so the table has four rows after both. The file is opened
        // in between to see that the wish is kept.
        for (const std::u16string_view note : {u"wanted", u"later"}) {
            put(*m_client, 3, 3, note);
            m_client = openedFrom(*m_client);
            save();
            EXPECT_EQ(stored().size(), 4);
            EXPECT_EQ(seen(), stored());
        }
    }
}

// Its deletion is saved, but nobody has heard that, and the office has a new report each time.
TEST_P(Copies, ADeletionThatIsTakenBackBringsTheRowBack) {
    begin();
    const auto save = [&] {
        // Each save has a new report that knows the table and nothing else, so the request alone
        // has to tell what is wanted.
        const Report office = open(false);
        office->report->Retrieve();
        const bool isState = GetParam().way == Way::fullStates;
        Report taken = isState ? rfTakeFullState(*office, *rfGetFullState(*m_client)).instance : nullptr;
        RFInstance& server = isState ? *taken : *office;
        if (!isState) {
            EXPECT_EQ(server.report->SetChangeBlob(changesOf(*m_client)), 0);
        }
        server.report->SetTransaction(m_transaction.get());
        EXPECT_EQ(server.report->Update(), 0) << m_message;
        return changesOf(server);
    };
    m_client->report->DeleteRow(2);
    save();
    EXPECT_EQ(stored().size(), 2);
    // Takes the first row of the deleted buffer back to place 2, where it was. The user's copy has
    // not heard that the deletion is saved, so the row does not look new there.
    m_client->report->MoveRows(1, 1, 1, *m_client, 2, 0);
    // The server does not find the row, and has to insert it again with its old values.
    hear(save());
    EXPECT_EQ(stored().size(), 3);
    EXPECT_EQ(seen(), stored());
}

// A file without changes does not tell how its rows were called before.
TEST_P(Copies, ARowThatWasDeletedInAFileDoesNotComeBackFromAnOlderOne) {
    begin();
    edit('i');
    Report older = openedFromFileOf(*m_client);
    const auto save = [&](Report& file, int result, size_t rows) {
        // The file is written and opened before the update and after it, and the receipts are
        // emptied, so that only what the file has can tell the rows apart.
        file = openedFromFileOf(*file);
        EXPECT_EQ(file->report->Update(), result) << m_message;
        file = openedFromFileOf(*file);
        EXPECT_EQ(stored().size(), rows);
        std::destroy_at(&RFReceipts::ofProcess()); // the program ends
        std::construct_at(&RFReceipts::ofProcess());
    };
    save(m_client, 0, 4);
    m_client->report->DeleteRow(4);
    save(m_client, 0, 3);
    // The older file has the row as new. It was deleted since, so the save is refused and the row
    // does not come back.
    save(older, -1, 3);
    // A note that is typed on purpose makes it another row, which is inserted. The last save then
    // changes that one, and does not insert a third.
    put(*older, 3, 3, u"wanted");
    save(older, 0, 4);
    put(*older, 3, 3, u"later");
    save(older, 0, 4);
}

// The server's user types a note into a row that has an unsaved name from the user. The next
// message replaces the name, as it comes from the same writer, and must leave the note alone.
TEST_P(Copies, WhatIsTypedIntoARowThatTheServerHasYetToSaveStays) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    put(*m_client, 0, 2, u"mine");
    send();
    put(*m_server, 0, 3, u"typed");
    put(*m_client, 0, 2, u"later");
    EXPECT_EQ(m_server->report->SetChangeBlob(changesOf(*m_client)), 0);
    EXPECT_EQ(m_server->report->Update(), 0) << m_message;
    EXPECT_EQ(stored().count(GetParam().isNumbered ? "later typed " : "1 later typed "), 1);
}

// The host has not committed the first save when the row comes again, in another form and to another copy.
TEST_P(Copies, ANewRowIsInsertedOnceInATransactionThatIsStillOpen) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    edit('i');
    const Report server = openedFrom(*m_client);
    // With false the update leaves the transaction open, and the host commits later.
    EXPECT_EQ(server->report->Update(false), 0) << m_message;
    // The same row now comes as a message to m_server, after it came as a state to another
    // instance. The insert is not committed, but has to count already.
    send();
    EXPECT_EQ(m_server->report->Update(false), 0) << m_message;
    EXPECT_EQ(seen(), stored());
}

// Nothing is compared there, so an old message would write over what was saved since.
TEST_P(Copies, AnOldMessageThatComesAfterARestartCountsForNothing) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    std::vector<Blob> messages;
    for (const std::u16string_view name : {u"first", u"second"}) {
        // Both messages are kept, and the second one has replaced the first in the table.
        put(*m_client, 0, 2, name);
        messages.push_back(changesOf(*m_client));
        EXPECT_EQ(m_server->report->SetChangeBlob(messages.back()), 0);
        EXPECT_EQ(m_server->report->Update(), 0) << m_message;
    }
    execute(u"update t set note = 'theirs' where id = 1");
    for (const Blob& message : messages) {
        restartServer();
        // No values are compared with 0, so nothing in the statement itself would stop an older
        // name from being written.
        m_server->report->table->updateWhere = 0;
        EXPECT_EQ(m_server->report->SetChangeBlob(message), 0);
        EXPECT_EQ(m_server->report->Update(), 0) << m_message;
        // The second name stays after both messages, and so does the note that somebody else has
        // written since.
        EXPECT_EQ(stored().count(GetParam().isNumbered ? "second theirs " : "1 second theirs "), 1);
    }
}

// The same bytes come three times, and somebody changes the table after each. The message may be
// saved the first time only, and the answers to the others must show the user what is in the table
// now. The server retrieves after the first one, but not later, so that both states of its copy
// are tried.
TEST_P(Copies, AMessageThatComesAgainBringsNoOlderValuesBack) {
    if (GetParam().way == Way::fullStates)
        return;
    for (const std::u16string column : {u"name", u"note"}) {
        begin();
        put(*m_client, 0, 2, u"mine");
        const Blob message = changesOf(*m_client);
        for (int times = 0; times < 3; ++times) {
            EXPECT_EQ(m_server->report->SetChangeBlob(message), 0);
            EXPECT_EQ(m_server->report->Update(), 0) << m_message;
            hear(changesOf(*m_server));
            execute(u"update t set " + column + u" = 'theirs' where id = 1");
            if (times == 0)
                m_server->report->Retrieve();
        }
        EXPECT_EQ(seen(), stored());
        // The server's own user can still save the row, so the repeated messages have left no
        // wrong originals there.
        put(*m_server, 0, 2, u"later");
        EXPECT_EQ(m_server->report->Update(), 0) << m_message;
    }
}

// The user has retrieved the newer note, and m_server still has the old one. The change is saved
// by another copy first, and comes to m_server after that. Its answer must not take the user back
// to the note from before.
TEST_P(Copies, WhoHasNotRetrievedSinceBringsNoOlderValuesBack) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    execute(u"update t set note = 'newer' where id = 1");
    m_client->report->Retrieve();
    const Report first = open();
    put(*m_client, 0, 2, u"mine");
    const Blob message = changesOf(*m_client);
    EXPECT_EQ(first->report->SetChangeBlob(message), 0);
    EXPECT_EQ(first->report->Update(), 0) << m_message;
    EXPECT_EQ(m_server->report->SetChangeBlob(message), 0);
    EXPECT_EQ(m_server->report->Update(), 0) << m_message;
    hear(changesOf(*m_server));
    EXPECT_EQ(seen(), stored());
}

// Another user had typed over an older value, which the table refuses.
TEST_P(Copies, WhatCouldNotBeSavedForOneUserIsNotToldToAnother) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    execute(u"insert into refused values ('bad')");
    const Report other = open();
    put(*m_client, 0, 2, u"mine");
    put(*other, 0, 2, u"bad");
    m_server->report->table->updateWhere = 0;
    const Blob message = changesOf(*m_client);
    // The user's message comes, then the refused one of the other user, and then the user's again.
    // The last one is saved already, and its answer must not mention "bad".
    for (const Blob& changes : {message, changesOf(*other), message}) {
        EXPECT_EQ(m_server->report->SetChangeBlob(changes), 0);
        EXPECT_EQ(m_server->report->Update(), changes == message ? 0 : -1) << m_message;
        if (changes != message)
            continue;
        hear(changesOf(*m_server));
        // The retrieve puts the server back to what the table has, between the messages.
        m_server->report->Retrieve();
    }
    EXPECT_EQ(seen(), stored());
}

// A process that has ended had saved the changes, and a backup of the table was put back since.
TEST_P(Copies, WhatTheTableLacksIsWrittenWhateverOtherProcessesTell) {
    // A negative key is tried as well. It sorts before the others, so the row stays the first, and
    // the third one is still that with key 3.
    for (const int id : {1, -5}) {
        begin();
        execute(u"update t set id = " + ShrIntegerText(id) + u" where id = 1");
        m_client = open();
        m_server = open();
        put(*m_client, 0, 2, u"mine");
        m_client->report->DeleteRow(3);
        const bool isState = GetParam().way == Way::fullStates;
        const std::string state = isState ? *rfGetFullState(*m_client) : "";
        const Blob changes = isState ? Blob() : changesOf(*m_client);
        for (int times = 0; times < 2; ++times) {
            restartServer();
            if (isState) {
                m_server = rfLoadFullState(rfExtensions(), nullptr, state, nullptr).instance;
                m_server->report->SetTransaction(m_transaction.get());
            } else {
                EXPECT_EQ(m_server->report->SetChangeBlob(changes), 0);
            }
            EXPECT_EQ(m_server->report->Update(), 0) << m_message;
            EXPECT_EQ(seen(), stored()) << id << " " << times;
            // The backup has the old name and the deleted row again. The same bytes then have to
            // be written a second time, because the table lacks what they ask for, even though
            // they were saved once.
            bringBackup(u"update t set name = 'one' where name = 'mine'");
            execute(u"insert into t (id, name) values (3, 'three')");
        }
    }
}

// The backup is older than what the user had retrieved, so the change rests on a value that the table lacks.
TEST_P(Copies, WhatAnOlderBackupHasIsAConflict) {
    begin();
    put(*m_client, 0, 2, u"mine");
    // The state is written once and used twice. Its name rests on "one", which is in the table the
    // first time.
    const std::string state = *rfGetFullState(*m_client);
    for (const int result : {0, -1}) {
        restartServer();
        m_server = rfLoadFullState(rfExtensions(), nullptr, state, nullptr).instance;
        m_server->report->SetTransaction(m_transaction.get());
        EXPECT_EQ(m_server->report->Update(), result) << m_message;
        // The table now has a name that is neither the original nor the one that was saved. The
        // second update is refused, and does not write over it.
        bringBackup(u"update t set name = 'older' where id = 1");
    }
}

// The host commits later, and one copy of the report serves both users.
TEST_P(Copies, WhatIsNotCommittedForOneUserIsNotOverwrittenByAnother) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    const Report other = open();
    put(*m_client, 0, 2, u"mine");
    put(*other, 0, 2, u"theirs");
    send();
    // The name is written and not committed, and the server's copy holds it for the host. The
    // other user's message for the same row is refused, since that user has seen neither.
    EXPECT_EQ(m_server->report->Update(false), 0) << m_message;
    EXPECT_EQ(m_server->report->SetChangeBlob(changesOf(*other)), -1);
    // There is nothing new to save, and the first name is still the one in the table.
    EXPECT_EQ(m_server->report->Update(false), 0) << m_message;
    EXPECT_EQ(stored().count(GetParam().isNumbered ? "mine a " : "1 mine a "), 1);
}

// The colleague has the old drawing and gets the user's name. The message that the colleague hands
// on must carry the name alone. If the drawing went with it as well, "new" would be replaced by
// "old".
TEST_P(Copies, WhoHandsChangesOnBringsNoOlderSignatureBack) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    execute(u"update t set ink = 'old' where id = 1");
    const Report colleague = open();
    execute(u"update t set ink = 'new' where id = 1");
    m_client = open();
    put(*m_client, 0, 2, u"mine");
    EXPECT_EQ(colleague->report->SetChangeBlob(changesOf(*m_client)), 0);
    EXPECT_EQ(m_server->report->SetChangeBlob(changesOf(*colleague)), 0);
    EXPECT_EQ(m_server->report->Update(), 0) << m_message;
    EXPECT_EQ(stored().count(GetParam().isNumbered ? "mine a new" : "1 mine a new"), 1);
}

// The new row was saved after the file had been written, with a note that is not in there.
TEST_P(Copies, WhoDeletesANewRowFromAnOlderFileDeletesNoLaterNote) {
    for (const std::u16string_view before : {u"", u"first"}) {
        SCOPED_TRACE(ShrToUtf8(before));
        begin();
        edit('i');
        if (!before.empty())
            put(*m_client, 3, 3, before);
        // The file is made before the later note, and whoever opens it does not know that the row
        // is saved.
        const Report file = openedFrom(*m_client);
        put(*m_client, 3, 3, u"later");
        EXPECT_EQ(send()->report->Update(), 0) << m_message;
        m_client = openedFrom(*file);
        // The first deletion is refused, because the table has a note that this file has not. The
        // answer brings the row with its note, and the second deletion goes through.
        for (const int result : {-1, 0}) {
            m_client->report->DeleteRow(4);
            const std::shared_ptr<RFInstance> server = send();
            EXPECT_EQ(server->report->Update(), result) << m_message;
            hear(changesOf(*server));
            EXPECT_EQ(seen(), stored());
            EXPECT_EQ(stored().size(), result == 0 ? 3 : 4);
        }
    }
}

// What a trigger has made of the row is nobody's work that the user would have to see first.
TEST_P(Copies, ANewRowThatTheDatabaseHasFilledInIsDeletedAlthoughTheAnswerGotLost) {
    execute(u"create trigger fills after insert on t begin update t set note = coalesce(lower(note), 'open') where id "
            u"= new.id; end");
    // The empty note becomes "open" and the other one "first". With a restart the server does not
    // remember what the trigger has made, and must find it out some other way.
    for (const std::u16string_view note : {u"", u"First"})
        for (const bool isRestarted : {false, true}) {
            begin();
            edit('i');
            if (!note.empty())
                put(*m_client, 3, 3, note);
            EXPECT_EQ(send()->report->Update(), 0) << m_message;
            if (isRestarted)
                restartServer();
            m_client->report->DeleteRow(4);
            // The row is still new for the user. Its deletion has to reach the row in the table,
            // although the note there is not the one that was sent.
            EXPECT_EQ(send()->report->Update(), 0) << m_message;
            EXPECT_EQ(stored().size(), 3);
        }
}

// The answer to the full state that brought it got lost. Meanwhile the laptop is opened again, or its report file, or
// the server restarted.
TEST_P(Copies, ANewRowThatIsNotWantedAnyMoreIsDeletedWhicheverWayThatIsTold) {
    // The letters tell what happens between deletion and request: o opens the state again, f the
    // report file, and R restarts the server. With oR both happen.
    for (const std::string_view meanwhile : {"", "o", "f", "R", "oR"}) {
        SCOPED_TRACE(meanwhile);
        begin();
        edit('i');
        // The row is saved by an instance that is thrown away at once, so neither the user nor
        // m_server hears of it.
        EXPECT_EQ(openedFrom(*m_client)->report->Update(), 0) << m_message;
        EXPECT_EQ(stored().size(), 4);
        m_client->report->DeleteRow(4);
        if (meanwhile.starts_with('o'))
            m_client = openedFrom(*m_client);
        if (meanwhile == "f")
            m_client = openedFromFileOf(*m_client);
        if (meanwhile.ends_with('R'))
            restartServer();
        const std::shared_ptr<RFInstance> server = send();
        EXPECT_EQ(server->report->Update(), 0) << m_message;
        hear(changesOf(*server));
        EXPECT_EQ(seen(), stored());
        // The deletion has to be settled with the answer, so that it is not sent again and again.
        EXPECT_TRUE(changesOf(*m_client).empty());
    }
}

// The request is under way when the user signs the row, makes a backup and deletes it. The server
// inserts the row after that. The answer tells the user that the row exists, and the next request
// has to delete it, with the drawing being no obstacle.
TEST_P(Copies, ANewRowThatWasSignedAndDeletedWhileItWasInsertedIsDeleted) {
    begin();
    edit('i');
    const std::shared_ptr<RFInstance> server = send();
    m_client->columns->primary.changeBlob(3, 4, "ink");
    ASSERT_TRUE(rfGetFullState(*m_client)) << "a backup";
    m_client->report->DeleteRow(4);
    EXPECT_EQ(server->report->Update(), 0) << m_message;
    hear(changesOf(*server));
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    EXPECT_EQ(seen(), stored());
}

// It never reached the table. Others got it with a backup, or by a message that was lost.
TEST_P(Copies, WhoDeletesANewRowDeletesNoOtherOneWithItsKey) {
    if (GetParam().isNumbered || GetParam().way == Way::fullStates)
        return;
    for (const bool isBackup : {true, false}) {
        begin();
        const int row = m_client->report->InsertRow(0) - 1;
        // The key is that of the third row of begin, which has nothing to do with the new one.
        m_client->columns->primary.SetItemKeepOriginal(row, 1, RFValueView::ofLong(3));
        // Either call lets others know of the row, so its deletion has to be told. The server may
        // not look for it by the key alone, or it would delete the third row.
        if (isBackup) {
            ASSERT_TRUE(rfGetFullState(*m_client));
        } else {
            ASSERT_FALSE(changesOf(*m_client).empty());
        }
        m_client->report->DeleteRow(row + 1);
        send();
        EXPECT_EQ(m_server->report->Update(), 0) << m_message;
        EXPECT_EQ(stored().size(), 3);
    }
}

// The office has deleted the row that has the key, and not saved that yet.
TEST_P(Copies, WhoSavesAloneTellsOfNoDeletionThatNeverWas) {
    if (GetParam().isNumbered || GetParam().way == Way::fullStates)
        return;
    for (const bool isOpenedAgain : {false, true}) {
        begin();
        const int row = m_client->report->InsertRow(0) - 1;
        m_client->columns->primary.SetItemKeepOriginal(row, 1, RFValueView::ofLong(3));
        ASSERT_TRUE(rfGetFullState(*m_client));
        m_client->report->DeleteRow(row + 1);
        if (isOpenedAgain)
            m_client = openedFrom(*m_client);
        EXPECT_EQ(m_client->report->Update(), 0) << m_message;
        // In a copy that was not opened again nothing is left to tell. One that was opened still
        // has something to send, which must not be understood as a deletion of the row with key 3.
        EXPECT_EQ(changesOf(*m_client).empty(), !isOpenedAgain);
        // The server's user deletes that row, and the message with the later name comes before
        // this is saved. Two rows are left, and both changes get through.
        m_server->report->DeleteRow(3);
        put(*m_client, 0, 2, u"later");
        send();
        EXPECT_EQ(m_server->report->Update(), 0) << m_message;
        EXPECT_EQ(stored().size(), 2);
    }
}

// A backup was made before, which nobody will answer.
TEST_P(Copies, WhoSavesAloneSendsNothingAgain) {
    begin();
    m_client->columns->primary.changeBlob(0, 4, "ink");
    for (const std::u16string_view note : {u"", u"later"}) {
        if (!note.empty())
            put(*m_client, 0, 3, note);
        // The copy is opened before and after each save, so what was saved has to be remembered in
        // its state.
        m_client = openedFrom(*m_client);
        ASSERT_FALSE(changesOf(*m_client).empty());
        EXPECT_EQ(m_client->report->Update(), 0) << m_message;
        m_client = openedFrom(*m_client);
        // Others replace the drawing after the first round. If the second one sent the user's
        // drawing again beside the note, it would be a conflict.
        execute(u"update t set ink = 'theirs' where id = 1");
    }
}

// The new row that a laptop has deleted is the colleague's by now.
TEST_P(Copies, ADeletionThatIsRefusedHoldsUpNothingElse) {
    begin();
    edit('i');
    EXPECT_EQ(openedFrom(*m_client)->report->Update(), 0) << m_message;
    // The row has another name than the user has deleted it with, so the deletion is refused in
    // the first round.
    execute(u"update t set name = 'theirs' where name like 'x%'");
    m_client->report->DeleteRow(4);
    for (const int result : {-1, 0}) {
        // A new server for each round has no memory of the refusal. There are four rows, so it
        // retrieves without the check.
        m_server = GetParam().way == Way::changes ? open(false) : nullptr;
        if (m_server)
            m_server->report->Retrieve();
        const std::shared_ptr<RFInstance> server = send();
        EXPECT_EQ(server->report->Update(), result) << m_message;
        hear(changesOf(*server));
        // Another row is changed after the refusal. This has to be saved in the second round,
        // without the deletion being tried again.
        put(*m_client, 0, 2, u"later");
    }
    EXPECT_EQ(stored().size(), 4);
}

// The answer got lost, and the user goes on for months.
TEST_P(Copies, ANewRowKeepsItsNameHoweverOftenTheFileIsOpened) {
    begin();
    edit('i');
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    size_t length = 0;
    for (int day = 0; day < 150; ++day) {
        m_client = openedFrom(*m_client);
        // The ledger may grow at first, but must have reached its limit by then. The state has the
        // same size after 30 more openings.
        if (day == 120)
            length = rfGetFullState(*m_client)->size();
    }
    EXPECT_EQ(rfGetFullState(*m_client)->size(), length);
    // The row still counts as new after all the openings. Its name has to be good enough to find
    // the row that the server has saved, so the note is added to it and no second row comes.
    put(*m_client, 3, 3, u"later");
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    EXPECT_EQ(seen(), stored());
}

// Other tables know the rows of a file by the keys there.
TEST_P(Copies, AnImportedRowKeepsItsKeyWhoeverSavesIt) {
    begin();
    RFDataBuffer& rows = m_client->columns->primary;
    const int row = m_client->report->InsertRow(0) - 1;
    // The key is typed also where the database would give one, because it comes from the imported
    // file.
    rows.SetItemKeepOriginal(row, 1, RFValueView::ofLong(77));
    rows.SetItemKeepOriginal(row, 2, RFValueView::ofText(u"x"));
    m_client->columns->rows().imported.add(rows.row(row).id, u"new lifts: 2027.csv", u"line", 2);
    m_client = openedFrom(*m_client);
    const std::shared_ptr<RFInstance> server = send();
    const int32_t sent = server->columns->primary.row(3).id;
    // The file name has a colon and a space in it, the same as those that separate it from the
    // line. It has to come through the state unharmed. The row is asked for by the number that it
    // has in the server's copy.
    EXPECT_EQ(server->columns->rows().imported.placeOf(sent), u"new lifts: 2027.csv: line 2");
    EXPECT_EQ(server->report->Update(), 0) << m_message;
    const auto statement = ShrDbPrepare(*m_transaction, u"select id from t where name = 'x'");
    statement->fetchAs(std::vector<ShrDbWanted>(1, {RFValueType::string}));
    ASSERT_TRUE(statement->execute({}) && statement->fetch());
    // The key of the file is in the table, and not one that the database has counted.
    EXPECT_EQ(statement->row()[0].asText(), u"77");
}

// A trigger and the office have changed all of it since, and the process that had inserted it has ended.
TEST_P(Copies, ANewRowOfWhichNothingIsAsItWasIsAskedAbout) {
    if (!GetParam().isAsked())
        return;
    begin();
    edit('i');
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    // The name was all that the user had typed, so the table has nothing left by which the row
    // could be recognised.
    execute(u"update t set name = 'theirs' where name like 'x%'");
    // The server asks by failing, and the table keeps its four rows. After the user has deleted
    // the own copy, there is nothing to save and the table still has four.
    for (const int result : {-1, 0}) {
        restartServer();
        EXPECT_EQ(send()->report->Update(), result) << m_message;
        EXPECT_EQ(stored().size(), 4);
        m_client->report->DeleteRow(4); // as the message says
    }
}

// A colleague got the file, changed the row, and saved it on a machine of their own. Rows of the same kind are no
// doubt.
TEST_P(Copies, ANewRowThatWasChangedInACopyElsewhereIsAskedAbout) {
    if (!GetParam().isAsked() || GetParam().way == Way::changes)
        return;
    // "museum" occurs in no other row, and "two" is a name that the table has from the start.
    for (const std::u16string_view name : {u"museum", u"two"}) {
        begin();
        const int row = m_client->report->InsertRow(0) - 1;
        put(*m_client, row, 2, name);
        put(*m_client, row, 3, u"first");
        const std::string file = *rfGetFullState(*m_client);
        for (const std::u16string_view note : {u"theirs", u"mine"}) {
            const CVSharedMarks::Elsewhere machine;
            std::destroy_at(&RFReceipts::ofProcess()); // what another process has
            std::construct_at(&RFReceipts::ofProcess());
            m_client = rfLoadFullState(rfExtensions(), nullptr, file, nullptr).instance;
            m_client->report->SetTransaction(m_transaction.get());
            put(*m_client, row, 3, note);
            // The second copy of the museum row finds one that is like it but has another note, so
            // it has to be asked about. A second row with a common name is inserted, which makes
            // five rows in that case.
            const bool isDoubtful = note == u"mine" && name == u"museum";
            EXPECT_EQ(m_client->report->Update(), isDoubtful ? -1 : 0) << m_message;
        }
        EXPECT_EQ(stored().size(), name == u"museum" ? 4 : 5);
    }
    EXPECT_EQ(m_client->report->Update(), 0); // the last one was saved
}

// Each has opened the same file. With receipts they may save from anywhere, and a third one who has it as it was.
TEST_P(Copies, WhatTwoTypeIntoANewRowOfAFileIsAConflict) {
    if (GetParam().way == Way::changes)
        return;
    begin();
    const int row = enter(*m_client, u"museum");
    put(*m_client, row, 3, u"first");
    const std::string file = *rfGetFullState(*m_client);
    std::optional<CVSharedMarks::Elsewhere> machine;
    const auto save = [&](std::u16string_view note, int result) {
        if (GetParam().hasReceipts) {
            // Each save then comes from another machine and a new process, so the receipts in the
            // database are the only thing that both know.
            machine.emplace();
            std::destroy_at(&RFReceipts::ofProcess()); // what another process has
            std::construct_at(&RFReceipts::ofProcess());
        }
        m_client = rfLoadFullState(rfExtensions(), nullptr, file, nullptr).instance;
        m_client->report->SetTransaction(m_transaction.get());
        if (!note.empty())
            put(*m_client, row, 3, note);
        EXPECT_EQ(m_client->report->Update(), result) << m_message;
        EXPECT_EQ(stored().count(GetParam().isNumbered ? "museum theirs " : "7 museum theirs "), 1);
        EXPECT_EQ(stored().size(), 4);
    };
    save(u"theirs", 0);
    // This one types over "first" without knowing of "theirs", which is a conflict. The third has
    // the file as it was, so it asks for nothing that was not saved and replaced already, and
    // succeeds.
    save(u"mine", -1);
    save(u"", 0);
}

// The user has heard of the first one, and not looked for the second.
TEST_P(Copies, OfTwoNewRowsThatWereSavedElsewhereNoneIsInsertedAgain) {
    if (!GetParam().isAsked() || GetParam().way == Way::changes)
        return;
    begin();
    for (const std::u16string_view name : {u"museum", u"harbour"})
        put(*m_client, m_client->report->InsertRow(0) - 1, 2, name);
    const std::string file = *rfGetFullState(*m_client);
    // The first round inserts both rows. The second one starts from the same file, as another
    // process elsewhere, and fails because they may be there.
    for (const int result : {0, -1}) {
        const CVSharedMarks::Elsewhere machine;
        std::destroy_at(&RFReceipts::ofProcess()); // what another process has
        std::construct_at(&RFReceipts::ofProcess());
        m_client = rfLoadFullState(rfExtensions(), nullptr, file, nullptr).instance;
        m_client->report->SetTransaction(m_transaction.get());
        m_client->events.mask2 = ~0u; // who hears each statement hears of one row
        m_client->events.handler = [](RFInstance&, RFEventCode) {};
        EXPECT_EQ(m_client->report->Update(), result) << m_message;
    }
    // The user gives up the first of the two, and types into the second, which moves up to place
    // 3. It has not been asked about yet, so this must not count as a decision, and the table
    // stays at five rows.
    m_client->report->DeleteRow(4);
    put(*m_client, 3, 3, u"later");
    EXPECT_EQ(m_client->report->Update(), -1);
    EXPECT_EQ(stored().size(), 5);
}

// Somebody has looked, and the table does not have it: the user sets one of its items again.
TEST_P(Copies, ANewRowThatMayHaveBeenSavedIsSavedOnceItsUserSaysThatItIsAnotherOne) {
    if (!GetParam().isAsked())
        return;
    for (const bool isClosed : {false, true}) {
        begin();
        edit('i');
        changesOf(*m_client); // a request that never arrived
        // Entering the row has raised m_names to the number in its name, so this makes a row in
        // the table with the same name and another note.
        execute(u"insert into t (name, note) select 'x' || n, 'theirs' from (select " + ShrIntegerText(m_names) +
                u" as n)");
        for (const int result : {-1, 0}) {
            if (isClosed)
                m_client = openedFrom(*m_client);
            if (result == 0)
                put(*m_client, 3, 3, u"mine");
            restartServer();
            const std::shared_ptr<RFInstance> server = send();
            EXPECT_EQ(server->report->Update(), result) << m_message;
            if (!isClosed && result != 0) {
                // The table counts its ids on after the rows are deleted, so 4 is right in the
                // first round only, which is the one that is not closed.
                EXPECT_NE(m_message.find("may have been saved before, as id 4."), m_message.npos) << m_message;
            }
            hear(changesOf(*server));
            EXPECT_EQ(stored().size(), result == 0 ? 5 : 4) << isClosed;
        }
    }
}

// Who has entered it still wants it to be saved, also from the colleague's file.
TEST_P(Copies, WhoGivesUpAColleaguesNewRowGivesUpNoMoreThanTheirCopyOfIt) {
    for (const bool isOfColleague : {false, true}) {
        begin();
        edit('i');
        // The colleague has a copy of the unsaved row, or the user goes on with the colleague's
        // file. Both ways the same row is in two copies, and is given up in one.
        const Report colleague = openedFrom(*m_client);
        if (isOfColleague)
            m_client = openedFrom(*colleague);
        colleague->report->DeleteRow(4);
        EXPECT_EQ(colleague->report->Update(), 0) << m_message;
        // The row is inserted by the first request and found by the second one, so a deletion
        // elsewhere neither prevents nor undoes it.
        for (int times = 0; times < 2; ++times) {
            const std::shared_ptr<RFInstance> server = send();
            EXPECT_EQ(server->report->Update(), 0) << m_message;
            hear(changesOf(*server));
            EXPECT_EQ(stored().size(), 4);
            EXPECT_EQ(seen(), stored());
        }
    }
}

// The answer got lost. A colleague who has a copy of the row has saved it since.
TEST_P(Copies, WhoGivesUpANewRowOnceMoreDeletesNothingThatAColleagueHasAdded) {
    begin();
    edit('i');
    const Report colleague = openedFrom(*m_client);
    // The user's copy is opened from the colleague's file, so its deletion concerns that copy of
    // the row.
    m_client = openedFrom(*colleague);
    m_client->report->DeleteRow(4);
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    put(*colleague, 3, 3, u"later");
    // The colleague's note brings the row into the table. When the old deletion is sent again, it
    // must not take this row away, so it is refused.
    EXPECT_EQ(colleague->report->Update(), 0) << m_message;
    EXPECT_EQ(send()->report->Update(), -1);
    EXPECT_EQ(stored().size(), 4);
}

// The colleague's copy is older than the note. Its deletion may not take away a note that it does
// not show, whether the server remembers the save or has been restarted. Without the memory the
// table has to be asked.
TEST_P(Copies, WhoDeletesAColleaguesNewRowDeletesNoLaterNoteAlsoAfterARestart) {
    for (const bool isRestarted : {false, true}) {
        SCOPED_TRACE(isRestarted);
        begin();
        const int row = enter(*m_client, u"four");
        const Report colleague = openedFrom(*m_client);
        put(*m_client, row, 3, u"later");
        EXPECT_EQ(send()->report->Update(), 0) << m_message;
        if (isRestarted)
            restartServer();
        colleague->report->DeleteRow(4);
        const Report opened = openedFrom(*colleague);
        opened->columns->rows().ledger.savedBy = 1; // the process before
        EXPECT_EQ(opened->report->Update(), -1);
        EXPECT_EQ(stored().size(), 4);
    }
}

// A trigger spells the note anew, which is nobody's change.
TEST_P(Copies, WhoDeletesANewRowThatAColleagueHasSavedDeletesNothingThatTheyHaveAdded) {
    execute(u"create trigger small after insert on t begin update t set note = lower(note) where id = new.id; end");
    // Without a backup the row is also sent once as a message that gets lost. isChanged tells
    // whether the colleague has added something before saving.
    for (const bool isBackup : {false, true})
        for (const bool isChanged : {false, true}) {
            begin();
            edit('i');
            put(*m_client, 3, 3, u"First");
            const Report colleague = openedFrom(*m_client);
            if (!isBackup)
                changesOf(*m_client);
            if (isChanged)
                put(*colleague, 3, 2, u"later");
            EXPECT_EQ(openedFrom(*colleague)->report->Update(), 0) << m_message;
            m_client->report->DeleteRow(4);
            // The small letters in the note are the trigger's, so they are no reason to refuse.
            // Another name is the colleague's work, and is one.
            EXPECT_EQ(send()->report->Update(), isChanged ? -1 : 0) << isBackup << m_message;
            EXPECT_EQ(stored().size(), isChanged ? 4 : 3) << isBackup;
        }
}

// The first request was on its way for long.
TEST_P(Copies, ANewRowThatWasGivenUpDoesNotComeBackWithAnOlderRequest) {
    for (const bool isRestarted : {false, true}) {
        begin();
        edit('i');
        // Both forms of the request are kept from before the deletion, and come after it.
        const std::string state = *rfGetFullState(*m_client);
        const Blob changes = GetParam().way == Way::changes ? changesOf(*m_client) : Blob();
        m_client->report->DeleteRow(4);
        EXPECT_EQ(send()->report->Update(), 0) << m_message;
        if (isRestarted)
            restartServer();
        if (GetParam().way == Way::changes)
            m_server->report->SetChangeBlob(changes);
        else
            m_server = rfLoadFullState(rfExtensions(), nullptr, state, nullptr).instance;
        m_server->report->SetTransaction(m_transaction.get());
        // What the update returns is left open, as it may refuse the row or pass over it. The
        // table alone has to show that the row has not come back.
        m_server->report->Update();
        EXPECT_EQ(stored().size(), 3) << isRestarted;
    }
}

// The colleague has saved the user's new row, and the user deletes it. The colleague's copy still
// has it as new when it is saved again. It has to be refused there and not inserted a second time.
TEST_P(Copies, ANewRowThatItsUserHasDeletedDoesNotComeBackFromAColleague) {
    begin();
    edit('i');
    const Report colleague = openedFrom(*m_client);
    EXPECT_EQ(openedFrom(*colleague)->report->Update(), 0) << m_message;
    m_client->report->DeleteRow(4);
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    EXPECT_EQ(openedFrom(*colleague)->report->Update(), -1);
    EXPECT_EQ(stored().size(), 3);
}

// A colleague on another machine hears no more than that the key is taken.
TEST_P(Copies, WhoGivesUpANewRowWhoseKeyIsTakenDeletesNoneAlsoWhereItIsKnown) {
    if (GetParam().isNumbered || GetParam().hasReceipts)
        return;
    begin();
    enter(*m_client, u"four");
    const Report colleague = openedFrom(*m_client);
    put(*m_client, 3, 2, u"mine");
    // The user's version is in the table under key 7 with another name than the colleague's.
    EXPECT_EQ(openedFrom(*m_client)->report->Update(), 0) << m_message;
    {
        const CVSharedMarks::Elsewhere machine;
        std::destroy_at(&RFReceipts::ofProcess()); // what another process has
        std::construct_at(&RFReceipts::ofProcess());
        EXPECT_EQ(colleague->report->Update(), -1);
        colleague->report->DeleteRow(4);
    }
    // Back on the machine where the row is known, the deletion could be matched with it. But the
    // colleague has been told that the key belongs to another row, so giving up the own one leaves
    // four rows.
    const Report opened = openedFrom(*colleague);
    opened->columns->rows().ledger.savedBy = 1; // the process there
    EXPECT_EQ(opened->report->Update(), 0) << m_message;
    EXPECT_EQ(stored().size(), 4);
}

// The answer to the second attempt got lost.
TEST_P(Copies, ANewRowThatWasCorrectedAndSavedIsDeletedAsAnyOther) {
    execute(u"create unique index names on t(name)");
    begin();
    const int row = enter(*m_client, u"two");
    changesOf(*m_client);
    m_client = openedFrom(*m_client);
    // The name is taken, so the index refuses the insert. The failure must not leave the row
    // marked as one that may be in the table.
    EXPECT_EQ(m_client->report->Update(), -1);
    put(*m_client, row, 2, u"four");
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    EXPECT_EQ(stored().size(), 4);
    // The row has been sent twice by then, under two names. The deletion has to reach the one that
    // was saved with the second.
    m_client->report->DeleteRow(row + 1);
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    EXPECT_EQ(stored().size(), 3);
}

// The answer got lost, and the colleague has retrieved since.
TEST_P(Copies, ANewRowThatIsHandedOnIsTheOneThatHasItsKeyThere) {
    if (GetParam().isNumbered || GetParam().way == Way::fullStates)
        return;
    begin();
    edit('i');
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    m_server->report->Retrieve();
    // The colleague has the row as an ordinary one from the retrieve, and the message has it as
    // new. Its key shows that they are the same, so there are four rows and not five.
    const Report colleague = openedFrom(*m_server);
    EXPECT_EQ(colleague->report->SetChangeBlob(changesOf(*m_client)), 0);
    EXPECT_EQ(colleague->report->RowCount(), 4);
}

// Two people have typed the same key, and one of them had closed the file before the rest was typed.
TEST_P(Copies, ARowOfSomebodyElseWithTheSameKeyIsNotTakenForTheNewOne) {
    if (GetParam().isNumbered || GetParam().way == Way::changes)
        return;
    begin();
    const int row = m_client->report->InsertRow(0) - 1;
    m_client->columns->primary.SetItemKeepOriginal(row, 1, RFValueView::ofLong(7));
    // The state is written with the key alone, so that is all that others could have saved of the
    // row by then.
    m_client = openedFrom(*m_client);
    execute(u"insert into t (id, name, note) values (7, 'theirs', 'note')");
    // It is tried twice, because the first refusal must not make the second attempt take the
    // other's row for its own and overwrite it.
    for (int times = 0; times < 2; ++times) {
        put(*m_client, row, 2, u"mine");
        const std::shared_ptr<RFInstance> server = send();
        EXPECT_EQ(server->report->Update(), -1);
        hear(changesOf(*server));
    }
    EXPECT_EQ(stored().count("7 theirs note "), 1);
}

// The sender of the new row has heard of nothing since, and the process that had inserted it has ended.
TEST_P(Copies, WhatAColleagueHasAddedToANewRowIsNotOverwritten) {
    begin();
    edit('i');
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    execute(u"update t set note = 'theirs' where name like 'x%'");
    restartServer();
    // The row is found in the table with a note that the user does not have. Sending it unchanged
    // succeeds, and writes nothing over that note.
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    put(*m_client, 3, 3, u"mine");
    // A note of the user is another matter. It was typed without seeing "theirs", so it is
    // refused.
    EXPECT_EQ(send()->report->Update(), -1);
    EXPECT_EQ(stored().size(), 4);
}

// Each day had a new row but the last, and the file was opened again before the answer came.
TEST_P(Copies, AnAnswerIsHeardHoweverManyRowsTheFileHasNamed) {
    begin();
    for (int day = 0; day < 105; ++day) {
        edit('i');
        // Each opening gives the copy a new name, and each new row is one more to remember, so the
        // ledger has to cope with 105 of both.
        m_client = openedFrom(*m_client);
    }
    put(*m_client, 0, 2, u"mine");
    const std::shared_ptr<RFInstance> server = send();
    EXPECT_EQ(server->report->Update(), 0) << m_message;
    // The answer is meant for the copy as it was before this, and has to be understood by the one
    // that was opened from it.
    m_client = openedFrom(*m_client);
    hear(changesOf(*server));
    // The row that was changed on the last day has to count as saved, whatever became of the
    // others.
    EXPECT_FALSE(m_client->columns->primary.row(0).isUnsaved());
}

// The file is a colleague's, and is open when the note comes.
TEST_P(Copies, WhatAFileHasAsUnsavedIsNotOverwrittenByOthers) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    const Report colleague = open();
    put(*colleague, 0, 2, u"theirs");
    const Report opened = openedFrom(*colleague);
    for (const std::u16string_view name : {u"mine", u"later"}) {
        put(*m_client, 0, 2, name);
        // The name in the file is unsaved, and the user has not seen it. So both messages are
        // refused, and the text stays.
        EXPECT_EQ(opened->report->SetChangeBlob(changesOf(*m_client)), -1);
        EXPECT_EQ(opened->columns->primary.item(0, 2).text, u"theirs");
    }
    put(*colleague, 0, 2, u"newer");
    // The same writer has typed on, and has replaced a text that the file got from them. This is
    // taken.
    EXPECT_EQ(opened->report->SetChangeBlob(changesOf(*colleague)), 0);
    EXPECT_EQ(opened->columns->primary.item(0, 2).text, u"newer");
}

// The table has a trigger, so that the row is read again after each save. The answer got lost.
TEST_P(Copies, WhatAColleagueHasChangedIsNotTakenForTheWorkOfATrigger) {
    execute(u"create trigger after_update after update on t begin update refused set name = name; end");
    begin();
    execute(u"update t set note = 'theirs' where id = 1");
    // The setting is made in both copies, because a server that is opened from a full state comes
    // from the user's copy, and not from m_server.
    if (m_server)
        m_server->report->table->updateWhere = 2;
    m_client->report->table->updateWhere = 2;
    put(*m_client, 0, 2, u"mine");
    // The setting 2 lets this through, although the note has been changed by others, since only
    // the name is written. Reading the row again then brings "theirs" to the server.
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    put(*m_client, 0, 3, u"mine");
    // The server has the note from that reading. It must not count as the trigger's doing, because
    // the user would overwrite it unseen.
    EXPECT_EQ(send()->report->Update(), -1);
}

// Each name makes the trigger write the same text into the note, and the user hears of none of it.
// The three saves must not fail because of that, also when the server has been restarted before
// the third. A note that somebody else writes is still a conflict for the fourth.
TEST_P(Copies, WhatATriggerHasMadeIsNoConflictAlthoughTheAnswerGotLost) {
    execute(
        u"create trigger stamps after update of name on t begin update t set note = new.name where id = new.id; end");
    begin();
    for (const char16_t* const name : {u"first", u"second", u"third"}) {
        if (name == std::u16string_view(u"third"))
            restartServer();
        put(*m_client, 0, 2, name);
        EXPECT_EQ(send()->report->Update(), 0) << m_message;
    }
    execute(u"update t set note = 'theirs' where id = 1");
    put(*m_client, 0, 2, u"fourth");
    EXPECT_EQ(send()->report->Update(), -1);
}

// The answer got lost, and the update compares no values.
TEST_P(Copies, WhatWasSavedOnceIsNotWrittenOverLaterValues) {
    begin();
    // Values are not compared, so the table shows whether the note was sent a second time. The
    // user's copy is included, as full states take the setting from it.
    for (RFInstance* const each : {m_client.get(), m_server.get()})
        if (each)
            each->report->table->updateWhere = 0;
    put(*m_client, 0, 3, u"mine");
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    execute(u"update t set note = 'theirs' where id = 1");
    put(*m_client, 0, 2, u"later");
    // The note still looks unsaved to the user and goes along with the new name. The server knows
    // that it was saved, so it leaves "theirs" and tells the user of it.
    const std::shared_ptr<RFInstance> server = send();
    EXPECT_EQ(server->report->Update(), 0) << m_message;
    hear(changesOf(*server));
    EXPECT_EQ(stored().count(GetParam().isNumbered ? "later theirs " : "1 later theirs "), 1);
    EXPECT_EQ(seen(), stored());
}

// No answer has arrived, so nobody here has seen the later one either.
TEST_P(Copies, WhoTypesOverATextThatWasSavedOnceDoesNotReplaceALaterOne) {
    begin();
    for (RFInstance* const each : {m_client.get(), m_server.get()})
        if (each)
            each->report->table->updateWhere = 2;
    put(*m_client, 0, 3, u"mine");
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    execute(u"update t set note = 'theirs' where id = 1");
    put(*m_client, 0, 2, u"later");
    // Only the name is written, so the note of the others does not matter yet.
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    put(*m_client, 0, 3, u"newest");
    // The user types a new note over the own old one. As the table has had another since, this
    // rests on something that the user has not seen.
    EXPECT_EQ(send()->report->Update(), -1);
}

// The note is saved, but the user has not heard that, and sets it back. The row then looks as if
// it had never been changed, and yet the old text has to be written into the table again.
TEST_P(Copies, AChangeThatIsTakenBackAfterItWasSentIsTakenBackInTheTable) {
    begin();
    put(*m_client, 0, 3, u"mine");
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    put(*m_client, 0, 3, u"a"); // as undo does
    m_client->columns->primary.setColumnModified(0, 3, false);
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    EXPECT_EQ(seen(), stored());
}

// The table has the text in small letters after each save, and the user's copy knows of neither
// the save nor the spelling. The next text rests on the one before it, so it has to be taken
// without a conflict.
TEST_P(Copies, ATextThatATriggerSpellsAnewIsReplacedAlthoughTheAnswerGotLost) {
    execute(u"create trigger spells after update of note on t begin update t set note = lower(note) where id = new.id; "
            u"end");
    begin();
    for (const char16_t* const note : {u"FIRST", u"SECOND", u"THIRD"}) {
        put(*m_client, 0, 3, note);
        EXPECT_EQ(send()->report->Update(), 0) << m_message;
    }
}

// Each item goes with the name of who has set it, so it does not matter who has saved it.
TEST_P(Copies, WhatAColleagueHasSavedIsNotWrittenOverLaterValues) {
    begin();
    m_client->report->table->updateWhere = 0;
    put(*m_client, 0, 3, u"mine");
    m_client->columns->primary.changeBlob(0, 4, "mine");
    const Report colleague = openedFrom(*m_client);
    // The colleague saves the user's note and drawing from a copy, and only then do others change
    // both.
    EXPECT_EQ(colleague->report->Update(), 0) << m_message;
    execute(u"update t set note = 'theirs', ink = 'theirs' where id = 1");
    put(*m_client, 0, 2, u"later");
    if (m_server)
        m_server->report->table->updateWhere = 0;
    // The request still has the note and the drawing, as the user does not know that they are
    // saved. Just the name may be written, which the comparison by key alone would not ensure.
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    EXPECT_EQ(stored().count(GetParam().isNumbered ? "later theirs theirs" : "1 later theirs theirs"), 1);
}

// Nor does it matter that the server has saved the row again since it was restarted.
TEST_P(Copies, WhatAColleagueHasHandedOnIsNotWrittenOverLaterValues) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    const Report colleague = open();
    put(*m_client, 0, 3, u"mine");
    EXPECT_EQ(colleague->report->SetChangeBlob(changesOf(*m_client)), 0);
    for (const bool isRestarted : {false, true}) {
        if (isRestarted) {
            // The colleague has handed on "mine" and types "theirs" over it. After the restart the
            // server saves this without having seen the step before.
            restartServer();
            put(*colleague, 0, 3, u"theirs");
        }
        m_server->report->table->updateWhere = 0;
        EXPECT_EQ(m_server->report->SetChangeBlob(changesOf(*colleague)), 0);
        EXPECT_EQ(m_server->report->Update(), 0) << m_message;
        EXPECT_EQ(colleague->report->SetChangeBlob(changesOf(*m_server)), 0);
    }
    // The user's own "mine" comes last, and is older than both. It is passed over, and that is a
    // success.
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    EXPECT_EQ(stored().count(GetParam().isNumbered ? "one theirs " : "1 one theirs "), 1);
}

// The colleague's copy has the row as it was before the note. The message is about the name, and
// the old note that belongs to it must not replace the saved one. The name rests on what the user
// has, so the save goes through.
TEST_P(Copies, WhoHasSavedANoteKeepsItBesideTheChangesOfAColleagueWithAnOlderRow) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    const Report colleague = open();
    put(*m_client, 0, 3, u"mine");
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    hear(changesOf(*m_server));
    put(*colleague, 0, 2, u"theirs");
    EXPECT_EQ(m_client->report->SetChangeBlob(changesOf(*colleague)), 0);
    EXPECT_EQ(m_client->columns->primary.item(0, 3).text, u"mine");
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
}

// Here the name was written by a trigger and came with an answer, so nobody has typed it. The
// colleague's row still has the old one. The drawing is taken, and the name stays as the table has
// it.
TEST_P(Copies, WhatATriggerHasMadeStaysBesideTheInkOfAColleagueWithAnOlderRow) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    execute(u"create trigger made after update of note on t begin update t set name = 'made' where id = new.id; end");
    const Report colleague = open();
    put(*m_client, 0, 3, u"mine");
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    hear(changesOf(*m_server));
    colleague->columns->primary.changeBlob(0, 4, "ink");
    EXPECT_EQ(m_client->report->SetChangeBlob(changesOf(*colleague)), 0);
    EXPECT_EQ(m_client->columns->primary.item(0, 2).text, u"made");
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
}

// Others have saved the row, and changed it since.
TEST_P(Copies, WhatIsTypedIntoAColleaguesNewRowStaysWhenTheirNextChangeComes) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    const Report colleague = open();
    edit('i');
    EXPECT_EQ(colleague->report->SetChangeBlob(changesOf(*m_client)), 0);
    // The note is typed into a row that the colleague has from the user, before the row is saved.
    put(*colleague, 3, 3, u"typed");
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    hear(changesOf(*m_server));
    put(*m_client, 3, 2, u"later");
    // The user's next message has the new name and the key of the row by now. The name is taken,
    // and the colleague's unsaved note stays beside it.
    EXPECT_EQ(colleague->report->SetChangeBlob(changesOf(*m_client)), 0);
    EXPECT_EQ(colleague->columns->primary.item(3, 2).text, u"later");
    EXPECT_EQ(colleague->columns->primary.item(3, 3).text, u"typed");
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    EXPECT_EQ(m_server->report->SetChangeBlob(changesOf(*colleague)), 0);
    EXPECT_EQ(m_server->report->Update(), 0) << m_message;
    EXPECT_EQ(std::ranges::count_if(stored(), [](const auto& row) { return row.ends_with("later typed "); }), 1);
}

// The colleague has the user's row as new, and it is saved elsewhere meanwhile. The user's next
// change tells that the row exists and under which key. From then on the colleague sends a change
// of it, and not a row to insert, even to a server that remembers nothing.
TEST_P(Copies, AColleagueLearnsTheKeyOfANewRowWithItsNextChange) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    edit('i');
    Report colleague = openWithOurChanges();
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    hear(changesOf(*m_server));
    for (Report* each : {&m_client, &colleague})
        *each = openedFrom(**each);
    restartServer();
    m_client->columns->primary.changeBlob(3, 4, "ink");
    EXPECT_EQ(colleague->report->SetChangeBlob(changesOf(*m_client)), 0);
    EXPECT_FALSE(colleague->columns->primary.row(3).isNew());
    EXPECT_EQ(m_server->report->SetChangeBlob(changesOf(*colleague)), 0);
    EXPECT_EQ(m_server->report->Update(), 0) << m_message;
    EXPECT_EQ(stored(), seen());
}

// The colleague deletes a row without knowing of the drawing, and the user, who knows it, hands
// the deletion on. The user's knowledge must not pass for the colleague's, so the deletion is
// refused and the row stays.
TEST_P(Copies, AColleaguesDeletionThatIsHandedOnRestsOnWhatTheyHadSeen) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    const Report colleague = open();
    m_client->columns->primary.changeBlob(0, 4, "ink");
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    hear(changesOf(*m_server));
    colleague->report->DeleteRow(1);
    EXPECT_EQ(m_client->report->SetChangeBlob(changesOf(*colleague)), 0);
    EXPECT_EQ(send()->report->Update(), -1);
    EXPECT_EQ(stored().size(), 3);
}

TEST_P(Copies, ColleaguesWhoGoOnWithEachOthersFilesHandOnWhatTheyType) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    put(*m_client, 0, 3, u"first");
    const Report colleague = openedFromFileOf(*m_client);
    // The file goes to the colleague and back, so each copy comes from the other's, and both have
    // the note as unsaved.
    m_client = openedFromFileOf(*colleague);
    const Blob older = changesOf(*m_client);
    put(*colleague, 0, 3, u"second");
    // The message has the text that the colleague has replaced already. It is accepted as known,
    // and changes nothing.
    EXPECT_EQ(colleague->report->SetChangeBlob(older), 0);
    EXPECT_EQ(m_client->report->SetChangeBlob(changesOf(*colleague)), 0);
    for (const RFInstance* each : {m_client.get(), colleague.get()})
        EXPECT_EQ(each->columns->primary.item(0, 3).text, u"second");
    // Now both type over "second" without seeing each other's text. This is a conflict between the
    // copies, and again at the server, where the user's is saved first.
    put(*m_client, 0, 3, u"mine");
    put(*colleague, 0, 3, u"theirs");
    EXPECT_EQ(m_client->report->SetChangeBlob(changesOf(*colleague)), -1) << "neither has seen the other's";
    EXPECT_EQ(m_client->columns->primary.item(0, 3).text, u"mine");
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    EXPECT_EQ(m_server->report->SetChangeBlob(changesOf(*colleague)), 0);
    EXPECT_EQ(m_server->report->Update(), -1);
}

// The colleague's note was taken over, replaced by the user and saved. When the same note is
// handed over again, it is known to be replaced, also after the file was opened anew. The user's
// text stays, and nothing new is left to send.
TEST_P(Copies, AnOlderNoteThatIsHandedOnAgainReplacesNothing) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    const Report colleague = open();
    put(*colleague, 0, 3, u"older");
    EXPECT_EQ(m_client->report->SetChangeBlob(changesOf(*colleague)), 0);
    put(*m_client, 0, 3, u"newer");
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    hear(changesOf(*m_server));
    m_client = openedFrom(*m_client);
    EXPECT_EQ(m_client->report->SetChangeBlob(changesOf(*colleague)), 0);
    EXPECT_EQ(m_client->columns->primary.item(0, 3).text, u"newer");
    EXPECT_EQ(changesOf(*m_client), Blob());
}

// A backup of the table was put back, and the host gives all messages once more that it has kept.
TEST_P(Copies, KeptMessagesAreSavedAgain) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    std::vector<Blob> messages;
    for (const int row : {0, 1}) {
        put(*m_client, row, 2, u"mine");
        // Each message is kept as it was sent. They hold one row each, and both were saved and
        // answered.
        messages.push_back(changesOf(*m_client));
        send();
        EXPECT_EQ(m_server->report->Update(), 0) << m_message;
        hear(changesOf(*m_server));
    }
    bringBackup(u"update t set name = case id when 1 then 'one' else 'two' end where id < 3");
    // The new process has no receipts, and those in the database went with the backup. Both
    // messages have to be saved again, because the table shows the names from before.
    restartServer();
    for (const Blob& message : messages) {
        EXPECT_EQ(m_server->report->SetChangeBlob(message), 0);
        EXPECT_EQ(m_server->report->Update(), 0) << m_message;
    }
    EXPECT_EQ(seen(), stored());
}

// The host notes in the row who has changed it, say.
TEST_P(Copies, ACorrectedRowReplacesTheOneThatCouldNotBeSaved) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    execute(u"insert into refused values ('refused')");
    for (const std::u16string_view name : {u"refused", u"mended"}) {
        put(*m_client, 0, 2, name);
        EXPECT_EQ(m_server->report->SetChangeBlob(changesOf(*m_client)), 0);
        // The server's user adds a note to the row after each message, also to the one that is
        // then refused.
        put(*m_server, 0, 3, u"laptop");
        // The second message replaces the refused name in the server's copy. The row is saved then
        // with the note, and the old name does not come along.
        EXPECT_EQ(m_server->report->Update(), name == u"refused" ? -1 : 0) << m_message;
    }
    EXPECT_EQ(stored().count(GetParam().isNumbered ? "mended laptop " : "1 mended laptop "), 1);
}

// The server could not save it at first, and others have done so since, of whom one has told.
TEST_P(Copies, WhatIsTypedIntoANewRowThatAnotherCopyHasSavedIsSaved) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    execute(u"insert into refused values ('refused')");
    edit('i');
    put(*m_client, 3, 2, u"refused");
    // The server keeps the row that it could not insert, and does not learn of the two copies that
    // save it below.
    EXPECT_EQ(send()->report->Update(), -1);
    put(*m_client, 3, 2, u"mended");
    // Both copies have the corrected row as new. The first one inserts it, and the second one has
    // to find it there.
    const Report first = openedFrom(*m_client), second = openedFrom(*m_client);
    for (const RFInstance* each : {first.get(), second.get()})
        EXPECT_EQ(each->report->Update(), 0) << m_message;
    hear(changesOf(*second));
    put(*m_client, 3, 2, u"later");
    // The server still has the refused row as one to insert. With the user's message it has to
    // turn this into a change of the row that exists.
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    EXPECT_EQ(seen(), stored());
}

// The same technician and a second visit to one customer are no reason to ask: a copy of the visit, saved elsewhere and
// corrected since, has more in common with it.
TEST(NewVisits, WaitOnlyForOneThatHasMostOfWhatIsSpecialAboutThem) {
    // earlier is in the table before the laptop retrieves, and meanwhile comes after its file was
    // written. The new visit is dave, K-7, Drips and 21 in all cases.
    struct Case {
        const char16_t *earlier, *meanwhile;
        bool isSaved;
    };
    // In the first case the later row shares dave and K-7, but dave is known from an earlier
    // visit, so only one special value agrees and the visit is saved. In the second K-7 and Drips
    // agree, and it is asked about. In the third there is no earlier row, and three values agree.
    // In the last it is dave alone.
    for (const auto& [earlier, meanwhile, isSaved] :
         {Case{u"('dave', 'K-1', 'Service', 7)", u"('dave', 'K-7', 'Pump', 3)", true},
          {u"('dave', 'K-1', 'Service', 7)", u"('dave', 'K-7', 'Drips', 3)", false},
          {u"", u"('dave', 'K-7', 'Drips', 3)", false},
          {u"", u"('dave', 'K-9', 'Pump', 3)", true}}) {
        const CVSharedMarks::Elsewhere machine;
        TestDatabase database{TestDatabaseKind::sqlite};
        const std::unique_ptr<CVTransaction> transaction = database.connect();
        const auto insert = [&](std::u16string_view visit) {
            if (!visit.empty()) {
                EXPECT_TRUE(ShrDbExecuteImmediate(*transaction, u"insert into t (who, customer, subject, km) values " +
                                                                    std::u16string(visit)));
            }
        };
        EXPECT_TRUE(ShrDbExecuteImmediate(*transaction, u"create table t (id integer primary key autoincrement, who "
                                                        u"text, customer text, subject text, km integer)"));
        insert(earlier);
        std::u16string error;
        const auto laptop = rfCompile(
            u"release 25; detail(height=20) table(column=(type=long name=id dbname=\"id\" key=yes identity=yes) "
            u"column=(type=char(9) name=who dbname=\"who\" update=yes) column=(type=char(9) name=customer "
            u"dbname=\"customer\" update=yes) column=(type=char(9) name=subject dbname=\"subject\" update=yes) "
            u"column=(type=long name=km dbname=\"km\" update=yes) retrieve=\"select id, who, customer, subject, km "
            u"from t\" "
            u"update=\"t\" updatewhere=1)",
            error);
        ASSERT_TRUE(laptop) << ShrToUtf8(error);
        laptop->report->SetTransaction(transaction.get());
        laptop->report->Retrieve();
        const int row = laptop->report->InsertRow(0) - 1;
        int column = 1;
        for (const char16_t* const text : {u"dave", u"K-7", u"Drips"})
            put(*laptop, row, ++column, text);
        laptop->columns->primary.SetItemKeepOriginal(row, ++column, RFValueView::ofLong(21));
        // Writing the state and opening it makes the visit one that another copy may have saved.
        // Without this there would be no reason to look for it in the table.
        const auto opened = rfLoadFullState(rfExtensions(), nullptr, *rfGetFullState(*laptop), nullptr).instance;
        opened->report->SetTransaction(transaction.get());
        insert(meanwhile);
        EXPECT_EQ(opened->report->Update(), isSaved ? 0 : -1) << ShrToUtf8(meanwhile) << ShrToUtf8(earlier);
    }
}

// The first of them also saves, and goes on working in the colleague's row.
TEST_P(Copies, WhoHasSavedAColleaguesRowHandsLaterChangesOn) {
    if (GetParam().way == Way::fullStates)
        return;
    for (const bool isReopened : {false, true}) {
        begin();
        put(*m_client, 0, 3, u"mine");
        const Report colleague = openWithOurChanges();
        // The colleague saves in the own copy, without a server, and its changes then serve as the
        // answer to the user.
        EXPECT_EQ(colleague->report->Update(), 0) << m_message;
        hear(changesOf(*colleague));
        if (isReopened)
            m_client = openedFrom(*m_client);
        put(*colleague, 0, 2, u"later");
        hear(changesOf(*colleague));
        // The colleague's later name has to come into a row that counts as saved here, whether or
        // not the file was opened in between.
        EXPECT_EQ(m_client->columns->primary.item(0, 2).text, u"later") << isReopened;
    }
}

// Two users have changed the same row before the server saves for the first time. What is saved by that is no conflict
// with a third user when it comes again.
TEST_P(Copies, ChangesThatMeetOnTheServerAreSavedOnceForEachUser) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    Report other = open();
    put(*m_client, 0, 3, u"mine");
    put(*other, 0, 2, u"theirs");
    // Both messages reach the server before it saves, so one update writes the name of the one
    // user and the note of the other into the same row.
    for (const Blob& changes : {changesOf(*other), changesOf(*m_client)})
        EXPECT_EQ(m_server->report->SetChangeBlob(changes), 0);
    EXPECT_EQ(m_server->report->Update(), 0) << m_message;
    hear(changesOf(*m_server));
    execute(u"update t set name = 'third', note = 'third' where id = 1");
    // Each user is served in turn. The changes of both were saved by the same update, so sending
    // them again must neither fail nor replace "third".
    for (int user = 0; user < 2; user++) {
        if (const Blob changes = changesOf(*m_client); !changes.empty()) {
            EXPECT_EQ(m_server->report->SetChangeBlob(changes), 0);
            EXPECT_EQ(m_server->report->Update(), 0) << m_message;
            hear(changesOf(*m_server));
        }
        EXPECT_EQ(changesOf(*m_client), Blob()) << user;
        std::swap(m_client, other);
    }
    EXPECT_EQ(stored().count(GetParam().isNumbered ? "third third " : "1 third third "), 1);
}

// The user has not heard of that, and saves by themselves.
TEST_P(Copies, ANewRowThatAColleagueHasSavedElsewhereAndDeletedIsDeletedInTheTable) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    enter(*m_client, u"four");
    const Report colleague = openWithOurChanges();
    // The colleague saves the row in a copy that the user's server knows nothing of, and is
    // counted as being elsewhere from the next lines on.
    EXPECT_EQ(colleague->report->Update(), 0) << m_message;
    restartServer();
    const CVSharedMarks::Elsewhere machine;
    colleague->report->DeleteRow(4);
    // The message tells the user that the row is deleted. The user's copy had it as new, so
    // dropping it there would be easy, but the row is in the table and has to be deleted by the
    // update that follows.
    hear(changesOf(*colleague));
    EXPECT_EQ(m_client->report->Update(), 0) << m_message;
    EXPECT_EQ(stored().size(), 3);
}

// The colleague's note was saved meanwhile, and a trigger has changed the row. Here is something else to save in it.
TEST_P(Copies, WhatATriggerMakesOfAColleaguesNoteIsNoConflictBesideADrawing) {
    if (GetParam().way == Way::fullStates)
        return;
    execute(u"create trigger made after update of note on t begin update t set name = 'made' where id = new.id; end");
    begin();
    const Report colleague = open();
    put(*m_client, 0, 3, u"mine");
    colleague->columns->primary.changeBlob(0, 4, "theirs");
    ASSERT_TRUE(rfGetFullState(*colleague)); // others may know of the drawing
    const Blob mine = changesOf(*m_client);
    // The note reaches the colleague as unsaved and the server at the same time. The server saves
    // it, and the trigger changes the name.
    EXPECT_EQ(colleague->report->SetChangeBlob(mine), 0);
    EXPECT_EQ(m_server->report->SetChangeBlob(mine), 0);
    EXPECT_EQ(m_server->report->Update(), 0) << m_message;
    m_server = open();
    // This server has retrieved the name "made", while the colleague's message still rests on the
    // one before. The note is found to be saved, and the drawing is written without a conflict.
    EXPECT_EQ(m_server->report->SetChangeBlob(changesOf(*colleague)), 0);
    EXPECT_EQ(m_server->report->Update(), 0) << m_message;
}

// And does not show as saved what was only handed on, or in a file.
TEST_P(Copies, WhoSendsAnOlderDrawingHearsOfTheLaterOne) {
    for (const bool isOfFile : {false, true}) {
        begin();
        m_client->columns->primary.changeBlob(0, 4, "sketch");
        Report colleague = isOfFile ? openedFrom(*m_client) : openWithOurChanges();
        // The later drawing replaces one that the colleague still has, from a file or by a
        // message.
        m_client->columns->primary.changeBlob(0, 4, "drawing");
        // The user saves first. In the second round the colleague sends the sketch, which is older
        // than what the table has. The update succeeds without writing it, and the answer has to
        // bring the later drawing and clear the mark of unsaved work.
        for (int person = 0; person < 2; person++) {
            const std::shared_ptr<RFInstance> server = send();
            EXPECT_EQ(server->report->Update(), 0) << m_message;
            hear(changesOf(*server));
            EXPECT_EQ(seen().count(GetParam().isNumbered ? "one a drawing" : "1 one a drawing"), 1) << isOfFile;
            EXPECT_FALSE(m_client->columns->primary.row(0).isUnsaved()) << person;
            std::swap(m_client, colleague);
        }
    }
}

// The trigger's spelling is nobody's change, however often the row is sent, and by whom.
TEST_P(Copies, WhatATriggerHasMadeOfANewNoteIsKnownWhenTheRowIsSentAgain) {
    execute(u"create trigger small after insert on t begin update t set note = lower(note) where id = new.id; end");
    begin();
    put(*m_client, enter(*m_client, u"new"), 3, u"Note");
    Report colleague = openedFrom(*m_client);
    // The first round inserts the row, the second sends it again unchanged, and the third is the
    // colleague's with another note. The table has "note" in small letters meanwhile, which
    // neither of them has seen.
    for (const bool isColleagues : {false, false, true}) {
        if (isColleagues) {
            std::swap(m_client, colleague);
            put(*m_client, 3, 3, u"theirs");
        }
        // The server is opened anew for each round, so its copy does not remember what the trigger
        // has made. Without the check, as there are four rows from the second round on.
        m_server = open(false);
        m_server->report->Retrieve();
        EXPECT_EQ(send()->report->Update(), 0) << m_message; // the answers get lost
    }
    EXPECT_EQ(stored().count(GetParam().isNumbered ? "new theirs " : "7 new theirs "), 1);
}

// The first version of the row goes into a file before it is saved, and the second one is
// inserted. The trigger then writes "second" in small letters. A process without receipts has to
// find the row by that, and must not see the spelling as somebody's change.
TEST_P(Copies, WhatATriggerHasMadeOfALaterNoteIsKnownToTheNextProcess) {
    execute(u"create trigger small after insert on t begin update t set note = lower(note) where id = new.id; end");
    begin();
    put(*m_client, enter(*m_client, u"new"), 3, u"First");
    m_client = openedFrom(*m_client);
    put(*m_client, 3, 3, u"Second");
    EXPECT_EQ(send()->report->Update(), 0) << m_message; // the answer gets lost
    m_client = openedFrom(*m_client);
    restartServer();
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
}

// The second process has not inserted the row, but found it in the table with the note in small
// letters. It has to conclude that this came of the insert, and let the user type a second note
// over it without a conflict.
TEST_P(Copies, WhatATriggerHasMadeIsKnownToAProcessThatHasOnlyFoundTheRow) {
    execute(u"create trigger small after insert on t begin update t set note = lower(note) where id = new.id; end");
    begin();
    put(*m_client, enter(*m_client, u"new"), 3, u"First");
    EXPECT_EQ(send()->report->Update(), 0) << m_message; // the answers get lost
    m_client = openedFrom(*m_client);
    restartServer();
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    put(*m_client, 3, 3, u"Second");
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
}

// It was deleted and brought back before, and inserted again.
TEST_P(Copies, WhoDeletesARowHasSeenWhatItWasBeforeTheirLastChange) {
    begin();
    m_client->report->DeleteRow(1);
    EXPECT_EQ(openedFrom(*m_client)->report->Update(), 0) << m_message; // all answers get lost
    // Takes the row back before its deletion is known to be saved. The next save inserts it again,
    // and the user hears nothing of this either.
    m_client->report->MoveRows(1, 1, int(RFBufferKind::deleted), *m_client, 1, int(RFBufferKind::primary));
    EXPECT_EQ(openedFrom(*m_client)->report->Update(), 0) << m_message;
    put(*m_client, 0, 2, u"mine");
    m_client->report->DeleteRow(1);
    // The user's copy still counts from the values that it had at first. The name was typed and
    // not saved, and the deletion must go through nevertheless.
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    EXPECT_EQ(stored().size(), 2);
}

// The older one is in the table already, so that the trigger makes nothing of it.
TEST_P(Copies, WhatATriggerHasMadeCountsUntilTheRowIsWrittenAgain) {
    execute(u"create trigger stamps after update of note on t begin update t set name = new.note where id = new.id; "
            u"end");
    begin();
    put(*m_client, 0, 3, u"first");
    Report colleague = openedFrom(*m_client);
    put(*colleague, 0, 3, u"second");
    // The rounds save "first" of the user, "second" of the colleague, then "first" again, which is
    // passed over, and at last "third" of the colleague.
    for (int time = 0; time < 4; time++) {
        EXPECT_EQ(send()->report->Update(), 0) << m_message << time; // the answers get lost
        std::swap(m_client, colleague);
        // The copies have just been exchanged, so this types into the colleague's, for the last
        // round.
        if (time == 2)
            put(*m_client, 0, 3, u"third");
    }
    EXPECT_EQ(stored().count(GetParam().isNumbered ? "third third " : "1 third third "), 1);
}

// The one who answers goes on with the colleague's copy, too, as it was before.
TEST_P(Copies, AnAnswerTakesBackNoColleaguesChange) {
    begin();
    Report colleague = openedFrom(*m_client);
    put(*m_client, 1, 2, u"theirs");
    EXPECT_EQ(colleague->report->SetChangeBlob(changesOf(*m_client)), 0);
    // The user's copy is now the one that has taken over the colleague's name for row 2, and the
    // colleague's copy is put aside.
    std::swap(m_client, colleague);
    put(*m_client, 0, 2, u"mine");
    execute(u"update t set name = 'theirs' where id = 1");
    const std::shared_ptr<RFInstance> server = send();
    EXPECT_EQ(server->report->Update(), -1);
    // The answer tells of the conflict in row 1. Row 2 was not saved either, and the server may
    // have it as it was, but the name there has to stay in the user's copy.
    hear(changesOf(*server));
    EXPECT_EQ(seen().count(GetParam().isNumbered ? "theirs b " : "2 theirs b "), 1);
}

// Not what the one who hands their wish on has drawn.
TEST_P(Copies, AColleaguesDeletionRestsOnTheDrawingThatTheyHaveSeen) {
    begin();
    // The colleague's copy is opened before the drawing, and hears of it at no point.
    const Report colleague = open();
    m_client->columns->primary.changeBlob(0, 4, "drawing");
    const std::shared_ptr<RFInstance> server = send();
    EXPECT_EQ(server->report->Update(), 0) << m_message;
    hear(changesOf(*server));
    put(*m_client, 0, 2, u"mine");
    // The message is about the name. The row that the colleague has is still one without a
    // drawing, so the deletion rests on that and is refused.
    EXPECT_EQ(colleague->report->SetChangeBlob(changesOf(*m_client)), 0);
    colleague->report->DeleteRow(1);
    EXPECT_EQ(m_client->report->SetChangeBlob(changesOf(*colleague)), 0);
    EXPECT_EQ(send()->report->Update(), -1);
    EXPECT_EQ(stored().size(), 3);
}

// Here the colleague draws without having seen the user's drawing, and the user, who has made it,
// passes the new one on. It would replace something that its writer does not know, so it is
// refused, and the name in the same row is not saved either.
TEST_P(Copies, AColleaguesDrawingRestsOnTheOneThatTheyHaveSeen) {
    begin();
    const Report colleague = open();
    m_client->columns->primary.changeBlob(0, 4, "drawing");
    const std::shared_ptr<RFInstance> server = send();
    EXPECT_EQ(server->report->Update(), 0) << m_message;
    hear(changesOf(*server));
    put(*m_client, 0, 2, u"mine");
    ASSERT_TRUE(rfGetFullState(*m_client)); // others may know of the name
    colleague->columns->primary.changeBlob(0, 4, "theirs");
    EXPECT_EQ(m_client->report->SetChangeBlob(changesOf(*colleague)), 0);
    EXPECT_EQ(send()->report->Update(), -1);
    EXPECT_EQ(stored().count(GetParam().isNumbered ? "one a drawing" : "1 one a drawing"), 1);
}

// The same message with the new row comes three times. The user deletes the row after the first,
// and saves this. The second brings it back, since the colleague still wants it, and the third
// finds it there, so there are four rows each time.
TEST_P(Copies, AColleaguesRowThatWasDeletedHereComesBackOnce) {
    begin();
    const Report colleague = openedFrom(*m_client);
    enter(*colleague, u"new");
    for (int time = 0; time < 3; time++) {
        EXPECT_EQ(m_client->report->SetChangeBlob(changesOf(*colleague)), 0);
        EXPECT_EQ(seen().size(), 4) << time;
        if (time > 0)
            continue;
        m_client->report->DeleteRow(4);
        const std::shared_ptr<RFInstance> server = send();
        EXPECT_EQ(server->report->Update(), 0) << m_message;
        hear(changesOf(*server));
    }
}

// Another one has saved the name for the same user, whose copy had sent it as a full state.
TEST_P(Copies, WhoHasSavedAnOlderVersionAnswersWithTheLaterOne) {
    begin();
    put(*m_client, 0, 3, u"mine");
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    put(*m_client, 0, 2, u"mine");
    // The name is saved by an instance that is thrown away. m_server knows of the note alone.
    EXPECT_EQ(openedFrom(*m_client)->report->Update(), 0) << m_message;
    const std::shared_ptr<RFInstance> server = send(); // the answers got lost
    EXPECT_EQ(server->report->Update(), 0) << m_message;
    // The request has both items as unsaved. The server finds them in the table, and has to answer
    // with the name, too, or the user would see it as unsaved or lose it.
    hear(changesOf(*server));
    EXPECT_EQ(seen(), stored());
}

// Somebody has put a backup there, and the server runs on.
TEST_P(Copies, ABackupInThePlaceOfTheDatabaseHasNothingOfWhatWasSaved) {
    begin();
    // The file has to be complete before it is copied, so the transaction is ended first.
    ShrDbCommit(*m_transaction);
    const std::filesystem::path file = *m_database.login().database, backup = file.string() + ".backup";
    std::filesystem::copy_file(file, backup);
    put(*m_client, 0, 2, u"mine");
    for (int time = 0; time < 2; time++) {
        const std::shared_ptr<RFInstance> server = send();
        EXPECT_EQ(server->report->Update(), 0) << m_message;
        EXPECT_EQ(stored().count(GetParam().isNumbered ? "mine a " : "1 mine a "), 1) << time;
        if (time > 0)
            continue;
        ShrDbCommit(*m_transaction);
        // The connection is still to the old file, which stays usable until it is closed. Only the
        // next one opens the backup.
        std::filesystem::rename(backup, file);
        m_transaction = m_database.connect();
        if (m_server)
            m_server = open();
    }
}

// Two reports save in one transaction, and one of them has the older version.
TEST_P(Copies, WhatWasCommittedCountsThoughAnOlderVersionWasSavedBesideIt) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    put(*m_client, 0, 3, u"first");
    const Report older = openedFrom(*m_client);
    put(*m_client, 0, 3, u"second");
    EXPECT_EQ(send()->report->Update(false), 0) << m_message;
    // The older version is passed over, because the later one is in the same transaction already.
    // This must not make the process forget that the later one was written.
    EXPECT_EQ(older->report->Update(), 0) << m_message;
    EXPECT_TRUE(ShrDbCommit(*m_transaction));
    m_server->report->ResetUpdate();                      // the answer gets lost
    execute(u"update t set note = 'first' where id = 1"); // by a colleague
    m_server = open();
    // "second" was committed, and a colleague has gone back to "first" since. The request that
    // comes again is known as saved, so it leaves the colleague's text.
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    EXPECT_EQ(stored().count(GetParam().isNumbered ? "one first " : "1 one first "), 1);
}

// By a process that has found the row in the table, and written a later note.
TEST_P(Copies, WhatATriggerHadMadeOfAnEarlierNoteCountsNoMore) {
    execute(u"create trigger small after insert on t begin update t set note = lower(note) where id = new.id; end");
    for (const bool isChangedByOthers : {true, false}) {
        begin();
        put(*m_client, enter(*m_client, u"new"), 3, u"First");
        EXPECT_EQ(send()->report->Update(), 0) << m_message; // the answers get lost
        m_client = openedFrom(*m_client);
        restartServer();
        // In this case a second trigger spells the later note in small letters as well, so what
        // the table has is again the database's doing.
        if (!isChangedByOthers)
            execute(u"create trigger later after update of note on t begin update t set note = lower(note) where id = "
                    u"new.id; end");
        put(*m_client, 3, 3, u"Second");
        EXPECT_EQ(send()->report->Update(), 0) << m_message;
        // This is the very text that the trigger had made of the first note. It has been replaced
        // by "Second" since, so now it can only come from somebody else, and the third note is a
        // conflict.
        if (isChangedByOthers)
            execute(u"update t set note = 'first' where name = 'new'");
        put(*m_client, 3, 3, u"Third");
        EXPECT_EQ(send()->report->Update(), isChangedByOthers ? -1 : 0) << m_message;
    }
}

// The first row gets another key, and the answer is lost. The server then retrieves the row under
// 11, while the user still asks to change 1 into 11. This has to be recognised as done, and the
// answer has to leave nothing to send.
TEST_P(Copies, ANewKeyThatWasSavedIsToldAgain) {
    if (GetParam().way == Way::fullStates || GetParam().isNumbered)
        return;
    begin();
    m_client->columns->primary.SetItemKeepOriginal(0, 1, RFValueView::ofLong(11));
    EXPECT_EQ(send()->report->Update(), 0) << m_message; // the answer gets lost
    m_server->report->Retrieve();
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    hear(changesOf(*m_server));
    EXPECT_TRUE(changesOf(*m_client).empty());
}

// A message from another copy puts aside what was refused before, but here nothing was tried yet.
// The colleague's file comes from the user's, and its message is about row 2, so the user's note
// in row 1 still has to be saved with it.
TEST_P(Copies, WhoeverOpensAFileGivesUpNothingOfItsFirstUser) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    const Report colleague = openedFrom(*m_client);
    put(*m_client, 0, 3, u"mine");
    send();
    put(*colleague, 1, 3, u"theirs");
    EXPECT_EQ(m_server->report->SetChangeBlob(changesOf(*colleague)), 0);
    EXPECT_EQ(m_server->report->Update(), 0) << m_message;
    EXPECT_EQ(stored().count(GetParam().isNumbered ? "one mine " : "1 one mine "), 1);
}

// The server retrieves the note in small letters, and gets the old request once more. Meanwhile
// the user types on. The answer must not make the trigger's spelling into something that the user
// would have to see first, so the second note is saved.
TEST_P(Copies, ARetrieveOfTheOfficeMakesNoConflictOfWhatATriggerHasMade) {
    if (GetParam().way == Way::fullStates)
        return;
    execute(u"create trigger small after update of note on t begin update t set note = lower(note) where id = new.id; "
            u"end");
    begin();
    put(*m_client, 0, 3, u"First");
    EXPECT_EQ(send()->report->Update(), 0) << m_message; // the answer gets lost
    m_server->report->Retrieve();
    send();
    put(*m_client, 0, 3, u"Second");
    EXPECT_EQ(m_server->report->Update(), 0) << m_message;
    hear(changesOf(*m_server));
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
}

TEST_P(Copies, RowsThatAreRefusedForOneReasonStandTogetherBehindTheFirstOne) {
    begin();
    execute(u"insert into refused values ('bad')");
    // Rows 1 and 3 fail for the name, and Row 2 between them for a conflict.
    for (const int row : {0, 2})
        put(*m_client, row, 2, u"bad");
    put(*m_client, 1, 2, u"mine");
    execute(u"update t set note = 'theirs' where id = 2");
    const ShrReasonScope saving;
    EXPECT_EQ(send()->report->Update(), -1);
    const std::string reason = ShrToUtf8(saving.reason(u""));
    // The text about Row 3 has to come before the one about Row 2, although it is the later row,
    // so that one cause is told at one place.
    EXPECT_LT(reason.find("The same holds for Row 3"), reason.find("Row 2: ")) << reason;
}

// One copy of the report serves both users, and the host has not committed yet.
TEST_P(Copies, WhatAnOpenTransactionHasIsNotToldAmongTheConflicts) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    const Report colleague = open();
    put(*m_client, 0, 2, u"mine");
    // The name is in the table, but still counts as unsaved in the server's copy until the host
    // commits. The second update comes across it again.
    EXPECT_EQ(send()->report->Update(false), 0) << m_message;
    put(*colleague, 1, 2, u"theirs");
    execute(u"update t set note = 'others' where id = 2");
    EXPECT_EQ(m_server->report->SetChangeBlob(changesOf(*colleague)), 0);
    const ShrReasonScope saving;
    EXPECT_EQ(m_server->report->Update(false), -1);
    const std::u16string reason = saving.reason(u"");
    // The conflict is in the colleague's Row 2. Row 1 differs from its originals by the server's
    // own work in this transaction, and must not be named.
    EXPECT_TRUE(reason.starts_with(u"Row 2: ") && reason.find(u"Row 1") == reason.npos) << ShrToUtf8(reason);
}

// The host commits, and resets its report later.
TEST_P(Copies, AResetTellsNothingThatOthersHaveReplacedSince) {
    if (GetParam().way == Way::fullStates)
        return;
    for (const bool isCommittedHere : {false, true})
        for (const bool isDeletion : {false, true}) {
            begin();
            put(*m_client, 0, 3, u"mine");
            const Report colleague = openedFrom(*m_client);
            const std::shared_ptr<RFInstance> server = send();
            // Either the update commits by itself, or the host does so in the next line. The
            // server's copy is reset later in both cases.
            EXPECT_EQ(server->report->Update(isCommittedHere), 0) << m_message;
            EXPECT_TRUE(ShrDbCommit(*m_transaction));
            if (isDeletion)
                colleague->report->DeleteRow(1);
            else
                put(*colleague, 0, 3, u"theirs");
            // The same later version is sent twice, and the old server is reset after each. If the
            // reset told the process that "mine" is the state of the row, the second round would
            // fail.
            for (int time = 0; time < 2; time++) {
                const Report office = openedFrom(*colleague);
                EXPECT_EQ(office->report->Update(), 0) << m_message << time; // the answer gets lost
                EXPECT_TRUE(ShrDbCommit(*m_transaction));
                server->report->ResetUpdate();
            }
            EXPECT_EQ(stored().size(), isDeletion ? 2 : 3);
        }
}

// The answer to what was sent before tells of a colleague's text, and the row is deleted by then.
TEST_P(Copies, WhoDeletesARowHasSeenNothingThatComesWithALaterAnswer) {
    for (const bool isNew : {false, true})
        for (const bool isDrawing : {false, true}) {
            begin();
            const int row = isNew ? enter(*m_client, u"new") : 0;
            // Writes a note or a drawing, so that the four cases share the steps below.
            const auto write = [&](RFInstance& copy, std::u16string_view text) {
                if (isDrawing)
                    copy.columns->primary.changeBlob(row, 4, ShrToUtf8(text));
                else
                    put(copy, row, 3, text);
            };
            write(*m_client, u"mine");
            EXPECT_EQ(openedFrom(*m_client)->report->Update(), 0) << m_message; // the answer gets lost
            const Report colleague = openedFrom(*m_client);
            write(*colleague, u"theirs");
            EXPECT_EQ(openedFrom(*colleague)->report->Update(), 0) << m_message;
            // The request leaves before the deletion, and is carried out after it. Its answer
            // brings "theirs" to a copy in which the row is deleted already.
            const std::shared_ptr<RFInstance> server = send();
            m_client->report->DeleteRow(row + 1);
            EXPECT_EQ(server->report->Update(), 0) << m_message;
            hear(changesOf(*server));
            // The deletion was made with "mine" in view, so it must not take the colleague's text
            // away. The row count shows that, whatever the update returns.
            send()->report->Update();
            EXPECT_EQ(stored().size(), isNew ? 4 : 3) << isNew << isDrawing;
        }
}

// The office had shown it to nobody, and its user deletes the row.
TEST_P(Copies, TheOfficeShowsTheDrawingThatIsStored) {
    begin();
    m_client->columns->primary.changeBlob(0, 4, "mine");
    EXPECT_EQ(openedFrom(*m_client)->report->Update(), 0) << m_message; // the answer gets lost
    execute(u"update t set ink = 'theirs' where id = 1");
    const std::shared_ptr<RFInstance> server = send();
    EXPECT_EQ(server->report->Update(), 0) << m_message;
    // The user's drawing is known to be saved and was replaced since, so the server must not keep
    // the one from the request. Its own user would otherwise delete the row without seeing what is
    // in it.
    EXPECT_EQ(rfBlobCell(server->columns->primary.row(0).item(4))->content.read(), "theirs");
}

// The drawing was saved, but the row has been deleted or has got another key when the request
// comes again. There is nothing in the table that could be told in its place. So the user's copy
// must keep the drawing, which nobody else may have.
TEST_P(Copies, ADrawingStaysWithItsWriterWhenTheRowIsGone) {
    for (const std::u16string_view change : {u"delete from t where id = 1", u"update t set id = 9 where id = 1"}) {
        begin();
        m_client->columns->primary.changeBlob(0, 4, "drawing");
        EXPECT_EQ(openedFrom(*m_client)->report->Update(), 0) << m_message; // the answer gets lost
        execute(change);
        const std::shared_ptr<RFInstance> server = send();
        server->report->Update();
        hear(changesOf(*server));
        EXPECT_EQ(seen().count(GetParam().isNumbered ? "one a drawing" : "1 one a drawing"), 1) << ShrToUtf8(change);
    }
}

TEST_P(Copies, AnOlderFileReplacesNothingInAnOpenTransaction) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    put(*m_client, 0, 3, u"first");
    const Report older = openedFrom(*m_client);
    put(*m_client, 0, 3, u"second");
    EXPECT_EQ(send()->report->Update(false), 0) << m_message;
    // The second note is written and not yet committed. The older file's note is refused while
    // that is so, and the update that follows has nothing to replace it with.
    EXPECT_EQ(m_server->report->SetChangeBlob(changesOf(*older)), -1);
    m_server->report->Update(false);
    EXPECT_EQ(stored().count(GetParam().isNumbered ? "one second " : "1 one second "), 1);
}

// What was retrieved since then is later than what comes again with the drawing.
TEST_P(Copies, WhatTheOfficeHasRetrievedStaysBesideADrawingThatComesAgain) {
    if (GetParam().way == Way::fullStates)
        return;
    begin();
    m_client->columns->primary.changeBlob(0, 4, "drawing");
    EXPECT_EQ(send()->report->Update(), 0) << m_message; // the answer gets lost
    execute(u"update t set note = 'theirs' where id = 1");
    m_server->report->Retrieve();
    // The request comes again with the drawing and with the note as the user knows it. The drawing
    // is saved already, and the old note must not get into the server's copy, which has read
    // "theirs".
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    hear(changesOf(*m_server));
    EXPECT_EQ(seen(), stored());
    put(*m_server, 0, 2, u"office");
    // The office can save the row afterwards, so its originals are those of the table.
    EXPECT_EQ(m_server->report->Update(), 0) << m_message;
}

// It was sent twice, and the note was saved before somebody else has written theirs.
TEST_P(Copies, AnAnswerBringsNoOlderNoteBack) {
    begin();
    // Sends the same changes the given number of times, and hears the last answer only. m_server
    // retrieves before each, so it has the others' values when the request arrives.
    const auto sendTimes = [&](int times) {
        std::shared_ptr<RFInstance> server;
        int result = 0;
        for (const Blob changes = changesOf(*m_client); times > 0; times--) {
            if (GetParam().way == Way::changes)
                m_server->report->Retrieve();
            server = send();
            result = server->report->Update();
        }
        hear(changesOf(*server));
        return result;
    };
    put(*m_client, 0, 3, u"mine");
    EXPECT_EQ(sendTimes(1), 0) << m_message;
    execute(u"update t set note = 'theirs' where id = 1");
    m_client->columns->primary.changeBlob(0, 4, "sketch");
    // The note of the others makes this fail, and the answer shows it to the user. The next
    // drawing rests on that.
    EXPECT_EQ(sendTimes(1), -1);
    m_client->columns->primary.changeBlob(0, 4, "drawing");
    EXPECT_EQ(sendTimes(2), 0) << m_message;
    // The second sending finds the drawing saved. Its answer must not contain the user's "mine"
    // from the beginning, which was replaced in the table.
    EXPECT_EQ(seen().count(GetParam().isNumbered ? "one theirs drawing" : "1 one theirs drawing"), 1);
}

// Three kinds of change are easily overlooked when a message meets unsaved work in the same row: a
// new key, an item that became null, and one that went back to its first value. All three have to
// arrive, while the user's names stay. So row 1 becomes 11 without a note, and row 2 has its b
// again.
TEST_P(Copies, AColleaguesKeyEmptiedNoteAndChangeOfMindCountBesideWhatIsTypedHere) {
    if (GetParam().way == Way::fullStates || GetParam().isNumbered)
        return;
    begin();
    const Report colleague = open();
    put(*colleague, 1, 3, u"theirs");
    hear(changesOf(*colleague));
    for (const int row : {0, 1})
        put(*m_client, row, 2, u"mine");
    colleague->columns->primary.SetItemKeepOriginal(0, 1, RFValueView::ofLong(11));
    colleague->columns->primary.SetItemKeepOriginal(0, 3, RFValueView(RFValueType::string));
    put(*colleague, 1, 3, u"b");            // as before
    ASSERT_TRUE(rfGetFullState(*m_client)); // others may know of the rows
    hear(changesOf(*colleague));
    EXPECT_EQ(send()->report->Update(), 0) << m_message;
    EXPECT_EQ(stored(), (std::multiset<std::string>{"11 mine - ", "2 mine b ", "3 three - "}));
}

// Makes a name such as ChangesSentAgainNumbered for the output. The courses must differ in it,
// because the test library takes no two cases of the same name.
std::string nameOf(const testing::TestParamInfo<Course>& course) {
    return std::string(course.param.way == Way::changes ? "Changes" : "FullStates") +
           (course.param.sendsAgain ? "SentAgain" : "Awaited") + (course.param.isNumbered ? "Numbered" : "") +
           (course.param.hasReceipts ? "WithReceipts" : "");
}

// The flags stand in the order of Course: whether requests are repeated, whether the database
// numbers the rows, and at last the receipts, which are left out where there are none. The
// receipts are tried with repeated requests only.
INSTANTIATE_TEST_SUITE_P(Ways, Copies,
                         testing::Values(Course{Way::changes, false, false}, Course{Way::changes, true, false},
                                         Course{Way::changes, true, true}, Course{Way::fullStates, false, false},
                                         Course{Way::fullStates, true, false}, Course{Way::fullStates, false, true},
                                         Course{Way::fullStates, true, true}, Course{Way::changes, true, false, true},
                                         Course{Way::changes, true, true, true},
                                         Course{Way::fullStates, true, true, true}),
                         nameOf);

} // namespace
