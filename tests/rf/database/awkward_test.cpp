// Values that would like to be SQL, and hosts that take their connection away.
#include "include/rowframe/transaction.h"
#include "rf/api/transactions.h"
#include "rf/data/database/retrieve/arguments.h"
#include "rf/engine/definition/table/table.h"
#include "runtime/text/text.h"
#include "tests/rf/database/report.h"

#include <gmock/gmock.h>

using namespace std::literals;
using testing::HasSubstr;

namespace {

// Saves and retrieves texts that contain pieces of SQL, and lets the host take its transaction
// away at each point of a retrieve or an update. kNotes describes two text columns of which code
// is the key, and each test compiles a report from it. The tests about texts set DisableBind=1,
// and compare the table with the texts that went in. The tests about hosts call lend for a
// transaction that is not connected yet, and free it from inside an event handler.
constexpr std::u16string_view kNotes = uR"(column=(type=char(60) name=code dbname="code" key=yes update=yes)
    column=(type=char(60) name=note dbname="note" update=yes) update="t" updatewhere=1 )";

class Awkward : public ReportTest {
protected:
    void SetUp() override {
        database.run(u"create table t (code varchar(60) primary key, note varchar(60));"
                     u"insert into t values ('a', 'first'), ('b', 'second'), ('c', 'third')");
    }
    void open(std::u16string_view more = {}, std::u16string_view settings = {}) {
        compile(std::u16string(kNotes) + u"retrieve=\"select code, note from t order by code\" " + std::u16string(more),
                settings);
    }
    // The report gets a transaction as a host would make it.
    RFTransaction* lend() {
        // RFLogin has only pointers into these texts, so login has to live until the transaction
        // is created.
        const ShrDbLogin login = database.login();
        const RFLogin texts = {login.dbms->c_str(),
                               login.database->c_str(),
                               login.server->c_str(),
                               login.logId->c_str(),
                               login.logPassword->c_str(),
                               nullptr,
                               nullptr,
                               login.parameters->c_str()};
        RFTransaction* const transaction = rfCreateTransaction(&texts);
        rfLendTransaction(report(), transaction);
        return transaction;
    }
    int retrieveWith(const char16_t* argument) { return rfRetrieveForHost(report(), false, {&argument, 1}); }
    std::string errorText() { return ShrToUtf8(report().table->connection.errorText); }
    std::string stored() { return database.query(u"select * from t order by code"); }
};
ROWFRAME_ON_EVERY_DATABASE(Awkward);

TEST_P(Awkward, NoTextLeavesItsLiteral) {
    for (const std::u16string_view text :
         {u"x' or '1'='1"sv, u"x\\' or 1=1 -- "sv, u"x\\"sv, u"x */ /* -- \r\n#"sv, u"x'; delete from t; --"sv,
          u"x? {d '1'} :code $1 $$ \\'?"sv, u"x\uFDD0\u4E00 \"`] \U0001F600"sv}) {
        SCOPED_TRACE(ShrToUtf8(text));
        const std::string before = stored(), row = ShrToUtf8(text) + "|" + ShrToUtf8(text) + "\n";
        // The argument stands directly behind "then", so the literal has to be readable without a
        // space before it, too.
        compile(
            std::u16string(kNotes) +
                uR"(retrieve="select code, note from t where code = case when 1=1 then:c end" arguments=(("c", string)))",
            u"DisableBind=1");
        report().InsertRow(0, 0);
        // The row is inserted with an empty note and gets the text by a second save, so that an
        // insert and an update both carry it.
        change(0, 1, text), change(0, 2, u"");
        ASSERT_EQ(report().Update(), 0) << errorText();
        change(0, 2, text);
        ASSERT_EQ(report().Update(), 0) << errorText();
        // Here the text is the key by which the row is found again, and in the next line it is the
        // argument of the retrieve.
        EXPECT_EQ(report().ReselectRow(1), 1) << errorText();
        ASSERT_EQ(retrieveWith(text.data()), 1) << errorText();
        EXPECT_EQ(rows(), row);
        // The delete has the text in its condition. If that matched more or fewer rows, the table
        // would not be as before.
        report().DeleteRow(1);
        ASSERT_EQ(report().Update(), 0) << errorText();
        EXPECT_EQ(stored(), before);
    }
    open({}, u"DisableBind=1");
    report().Retrieve();
    // The suffix sv keeps the zero and all that follows it in the text. Such a text is refused as
    // a whole, and not cut off at the zero.
    change(0, 2, u"x\0' --"sv);
    EXPECT_EQ(report().Update(), -1);
}

TEST_P(Awkward, ANegativeNumberBeginsNoComment) {
    // Put in as it is, -1 would make 0--1 of the first condition, and the two signs would begin a
    // comment that hides the rest of the line. What is left, 2 > 0, would give three rows and not
    // the one with code b.
    for (const std::u16string condition : {u"2 > 0-:n", u"2!=:n", u"2 >:n"}) {
        compile(std::u16string(kNotes) + u"retrieve=\"select code, note from t where " + condition +
                    u" and code = 'b'\" arguments=((\"n\", number))",
                u"DisableBind=1");
        EXPECT_EQ(retrieveWith(u"-1"), 1) << ShrToUtf8(condition) << errorText();
    }
}

TEST_P(Awkward, AHostsTransactionMayHaveNoConnection) {
    open();
    report().InsertRow(0, 0);
    change(0, 1, u"d");
    RFTransaction* const transaction = lend();
    // A transaction that is lent but not connected makes each of these calls fail with -1. The row
    // that was typed does not keep the retrieve from working once there is a connection.
    EXPECT_EQ(report().Update(), -1);
    EXPECT_EQ(report().ReselectRow(1), -1);
    EXPECT_EQ(report().SetSQLSelect(u"select code, note from t"), -1);
    EXPECT_EQ(report().Retrieve(), -1);
    EXPECT_THAT(errorText(), HasSubstr("no connection"));
    EXPECT_EQ(rfTransactionConnect(transaction), 0);
    EXPECT_EQ(report().Retrieve(), 3);
    rfFreeTransaction(transaction);
}

TEST_P(Awkward, AHostDisconnectsWithRowsPending) {
    for (const std::u16string_view more : {u""sv, u"retrieve.asneeded=yes"sv})
        for (const RFEventCode event : {RFEventCode::retrieveStart, RFEventCode::sqlPreview, RFEventCode::retrieveRow,
                                        RFEventCode::retrieveEnd}) {
            open(more);
            RFTransaction* const transaction = lend();
            rfTransactionConnect(transaction);
            // The transaction goes while the report is in the middle of using it. With
            // retrieve.asneeded there may be rows that are still to come.
            host->actions[event] = [&](RFInstance&) { rfFreeTransaction(transaction); };
            report().Retrieve(true);
            // The handler has freed it by now, and freeing it once more still gives 0. After that
            // the report can retrieve without what it was lent.
            EXPECT_EQ(rfFreeTransaction(transaction), 0);
            EXPECT_EQ(report().Retrieve(true), 3) << errorText();
        }
}

TEST_P(Awkward, AHostDisconnectsInTheMiddleOfAnUpdate) {
    // An update has four statements here, two for the changed rows and two for the new ones, so
    // the transaction is taken away before each of them in turn.
    for (const int statement : {1, 2, 3, 4}) {
        SCOPED_TRACE(statement);
        const std::string before = stored();
        open();
        RFTransaction* const transaction = lend();
        rfTransactionConnect(transaction);
        report().Retrieve();
        for (const int row : {0, 1})
            change(row, 2, ShrIntegerText(statement));
        // The number of the round is part of the key, because the rows of earlier rounds stay in
        // the table. InsertRow counts rows from 1 and change from 0.
        for (const char16_t* code : {u"x", u"y"})
            change(report().InsertRow(0, 0) - 1, 1, code + ShrIntegerText(statement));
        int seen = 0;
        host->actions[RFEventCode::sqlPreview] = [&](RFInstance&) {
            // The count goes on rising after the hit, so the second update below runs through
            // undisturbed.
            if (++seen == statement)
                rfFreeTransaction(transaction);
        };
        EXPECT_EQ(report().Update(), -1);
        EXPECT_THAT(errorText(), HasSubstr("no connection"));
        // Statements that had gone through before the break are undone as well. The report keeps
        // all its changes, so that the next update can save them together.
        EXPECT_EQ(stored(), before);
        EXPECT_EQ(report().Update(), 0) << errorText();
        EXPECT_NE(stored(), before);
    }
}

} // namespace
