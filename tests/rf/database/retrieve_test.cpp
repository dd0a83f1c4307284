/*
 * Runs reports against test databases and checks the rows, the events and the messages that come
 * of it. Most tests share the small table that SetUp() fills: they compile a select on it,
 * retrieve, and then compare the result code with the buffer and with what the host has heard.
 * Others make tables of their own for values, errors or amounts of data that the small one cannot
 * provide. The events are compared in order, so a change in when something is reported shows up
 * here as well as a change in the rows.
 */
#include "include/rowframe/interfaces.h"
#include "platform/files.h"
#include "platform/process/library_call.h"
#include "rf/data/database/retrieve/arguments.h"
#include "rf/data/database/retrieve/retrieve.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/host/host_text.h"
#include "rf/engine/rows/operations/remaining_rows.h"
#include "rf/output/pdf/pdf_job.h"
#include "rf/output/saveas/facade.h"
#include "runtime/reason.h"
#include "runtime/settings.h"
#include "runtime/text/text.h"
#include "tests/rf/database/report.h"
#include "tests/rf/host/hosted_report.h"
#include "tests/support/logged.h"
#include "tests/support/mariadb_server.h"

#include <clocale>
#include <fstream>
#include <gmock/gmock.h>
#include <unistd.h>

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// The order has to match the select lists below, because columns are filled by position. The text
// ends with a blank so that more can be put behind it.
constexpr std::u16string_view kColumns =
    u"column=(type=long name=id dbname=\"emp.id\" key=yes) column=(type=char(20) name=name dbname=\"emp.name\") "
    u"column=(type=decimal(2) name=pay dbname=\"emp.pay\") column=(type=date name=born dbname=\"emp.born\") ";

class Retrieve : public ReportTest {
protected:
    // Row 2 has a quote in its name, row 3 has nulls in two places, and row 1 was born on a leap
    // day. Tests rely on these three ids, so another row would change many of the expected counts.
    void SetUp() override {
        database.run(u"create table emp (id integer primary key, name varchar(20), pay numeric(10,2), born date);"
                     u"insert into emp values (1, 'Ann', 1000.50, '1980-02-29');"
                     u"insert into emp values (2, 'O''Brien', 2000, null);"
                     u"insert into emp values (3, null, null, '1990-12-31')");
    }
    // The pieces are joined as they are, so the arguments must end with a blank. The rest lands
    // inside a quoted text and may hold no plain double quotes.
    void compileSelect(std::u16string_view rest, std::u16string_view arguments = {},
                       std::u16string_view settings = {}) {
        compile(std::u16string(kColumns) + std::u16string(arguments) +
                    u"retrieve=\"select id, name, pay, born from emp " + std::u16string(rest) + u"\"",
                settings);
    }
};
ROWFRAME_ON_EVERY_DATABASE(Retrieve);

TEST_P(Retrieve, BringsRowsAndTellsTheHost) {
    compileSelect(u"order by id");
    // With true the host gets an event for every row; the second retrieve below does without and
    // hears only of the start, the statement and the end.
    EXPECT_EQ(report().Retrieve(true), 3);
    EXPECT_EQ(rows(), "1|Ann|1000.5|1980-02-29\n2|O'Brien|2000|null\n3|null|null|1990-12-31\n");
    EXPECT_THAT(host->heard, ElementsAre("start", "preview 1 1 select id, name, pay, born from emp order by id",
                                         "row 1", "row 2", "row 3", "current 1", "end 3"));
    EXPECT_EQ(table().primary.row(0).status(), RFRowStatus::notModified);

    // Once more, behind the rows that are there.
    host->heard.clear();
    // An answer of 2 to the start keeps the old rows, which makes 3 + 3 = 6. An answer of 1 stops
    // the retrieve before any statement is shown, returns -9 and leaves the six rows alone.
    host->answers[RFEventCode::retrieveStart] = 2;
    EXPECT_EQ(report().Retrieve(), 6);
    host->answers[RFEventCode::retrieveStart] = 1;
    EXPECT_EQ(report().Retrieve(), -9);
    EXPECT_EQ(table().primary.rowCount(), 6);
    EXPECT_THAT(host->heard, ElementsAre("start", HasSubstr("preview"), "end 6", "start"));
}

struct ArgumentCase {
    std::u16string_view condition;
    std::optional<std::u16string> value;
    std::string sql;     // what the host sees behind "from emp "
    std::string literal; // the same without binding
    // The ids of the expected rows written one behind the other, so "123" means all three and an
    // empty text none.
    std::string ids;
};

TEST_P(Retrieve, TakesArguments) {
    // An equality with null becomes IS NULL and an inequality IS NOT NULL, while >= keeps its NULL
    // and finds nothing. Inside quotes :a is plain text and stays. In a select list the value is
    // written out even where others are bound.
    const ArgumentCase cases[] = {
        {u"where name = :a", u"O'Brien", "where name = ?", "where name = 'O''Brien'", "2"},
        {u"where name = :a", u"x' or '1'='1", "where name = ?", "where name = 'x'' or ''1''=''1'", ""},
        {u"where name = :a", std::nullopt, "where name IS NULL", "where name IS NULL", "3"},
        {u"where name <> :a and id > 1", std::nullopt, "where name IS NOT NULL and id > 1",
         "where name IS NOT NULL and id > 1", "2"},
        {u"where name >= :a", std::nullopt, "where name >= NULL", "where name >= NULL", ""},
        {u"where ':a' = ':a' and name = :a", u"Ann", "where ':a' = ':a' and name = ?",
         "where ':a' = ':a' and name = 'Ann'", "1"},
        {u"where id in (select id from emp where name = :a)", u"Ann", "where id in (select id from emp where name = ?)",
         "where id in (select id from emp where name = 'Ann')", "1"},
        {u"where exists (select :a from emp)", u"a", "where exists (select 'a' from emp)",
         "where exists (select 'a' from emp)", "123"},
    };
    // The empty settings leave it to the database whether values are bound, so either form of the
    // statement may be right. With DisableBind=1 only the literal one is.
    for (const std::u16string_view settings : {u"", u"DisableBind=1"}) {
        for (const ArgumentCase& test : cases) {
            SCOPED_TRACE(ShrToUtf8(test.condition));
            compileSelect(test.condition, u"arguments=((\"a\", string)) ", settings);
            const auto arguments = rfInstanceArgumentsFromTexts(*instance, RFArgumentTexts::passed, {&test.value, 1});
            ASSERT_TRUE(arguments);
            EXPECT_GE(report().Retrieve(false, &*arguments), 0);
            // The order by is missing in these selects, but no case that expects more than one row
            // has a condition that treats rows differently.
            std::string ids;
            for (int row = 0; row < table().primary.rowCount(); ++row)
                ids += std::to_string(table().primary.item(row, 1).longInteger);
            EXPECT_EQ(ids, test.ids);
            // The first event is the start, so the statement is at index 1.
            EXPECT_EQ(host->heard[1], "preview 1 1 select id, name, pay, born from emp " +
                                          (settings.empty() ? boundOrLiteral(test.sql, test.literal) : test.literal));
        }
    }
}

TEST_P(Retrieve, TakesArrays) {
    compileSelect(u"where id in (:ids) order by id", u"arguments=((\"ids\", numberlist)) ");
    // Commas and blanks both separate numbers. No row has the id 4711, so three values bring two
    // rows.
    const std::optional<std::u16string> three = u"1, 3 4711";
    const auto arguments = rfInstanceArgumentsFromTexts(*instance, RFArgumentTexts::passed, {&three, 1});
    EXPECT_EQ(report().Retrieve(false, &*arguments), 2);
    EXPECT_THAT(host->heard[1], HasSubstr("in (1,3,4711)"));
    // An empty list is no mistake: it finds no rows and tells the user nothing.
    const RFRetrieveArgList none = {{RFValueType::number, true, {}}};
    EXPECT_EQ(report().Retrieve(false, &none), 0);
    EXPECT_TRUE(messages.empty());

    compileSelect(u"where name = :a", u"arguments=((\"a\", stringlist)) ");
    // A list whose single element is null becomes IS NULL, and finds the row without a name.
    const RFRetrieveArgList null = {{RFValueType::string, true, {RFValueView(RFValueType::string)}}};
    EXPECT_EQ(report().Retrieve(false, &null), 1);
    EXPECT_THAT(host->heard[1], testing::EndsWith("where name IS NULL"));

    // The arguments of a call are not compared.
    compile(std::u16string(kColumns) + u"arguments=((\"a\", string)) retrieve=\"1 Execute report @a = :a\"");
    // Here "= NULL" hands over a value and must not turn into IS NULL. The retrieve itself fails,
    // but the statement has been shown to the host before.
    const RFRetrieveArgList single = {{RFValueType::string, false, {RFValueView(RFValueType::string)}}};
    EXPECT_EQ(report().Retrieve(false, &single), -1);
    EXPECT_THAT(host->heard[1], testing::EndsWith("report @a = NULL"));
}

TEST_P(Retrieve, RefusesWrongArguments) {
    compileSelect(u"where id = :a and name = :b", u"arguments=((\"a\", number), (\"b\", string)) ");
    const RFRetrieveValue number = {RFValueType::number, false, {RFValueView::ofNumber(1)}};
    const RFRetrieveValue decimal = {RFValueType::decimal, false, {RFValueView::ofDecimal(RFDecimal::fromInteger(1))}};
    const RFRetrieveValue text = {RFValueType::string, false, {RFValueView::ofText(u"Ann")}};
    // One list is too short, one has a text where a number belongs, and one has an array in place
    // of a single value. All three are refused before the first event.
    const RFRetrieveArgList tooFew = {number}, wrong = {text, text}, array = {{RFValueType::number, true, {}}, text},
                            tooMany = {decimal, text, text};
    EXPECT_EQ(report().Retrieve(false, &tooFew), -1);
    EXPECT_EQ(report().Retrieve(false, &wrong), -1);
    EXPECT_EQ(report().Retrieve(false, &array), -1);
    EXPECT_TRUE(host->heard.empty());
    EXPECT_THAT(messages, ElementsAre("Expecting 2 retrieval arguments but got 1.",
                                      "Retrieve argument 1 does not match expected type.",
                                      "Retrieve argument 1 does not match expected type."));
    // A decimal passes for a number, and the third value, for which there is no argument, does no
    // harm.
    EXPECT_EQ(report().Retrieve(false, &tooMany), 1);
    // Nobody is there to be asked for them.
    host->heard.clear();
    // Without any arguments the retrieve gets as far as the start event, but no statement follows.
    EXPECT_EQ(report().Retrieve(), -1);
    EXPECT_THAT(host->heard, ElementsAre("start", "end 1"));
}

// A Turkish user's process has commas in its numbers, and an "i" whose capital is another letter.
TEST_P(Retrieve, TheLanguageOfTheProcessChangesNothing) {
    // The name is copied because a later call of setlocale may overwrite the text it points to.
    const std::string before = std::setlocale(LC_ALL, nullptr);
    ASSERT_EQ(std::system("localedef -i tr_TR -f UTF-8 ./tr_TR.UTF-8"), 0);
    // The locale was built in the current directory, where the C library finds it only with this
    // variable.
    setenv("LOCPATH", std::filesystem::current_path().c_str(), 1);
    ASSERT_TRUE(std::setlocale(LC_ALL, "tr_TR.UTF-8"));
    // The report is compiled under the foreign locale too, so reading the definition is tested
    // along with reading the values.
    compileSelect(u"where id = 1");
    EXPECT_EQ(report().Retrieve(), 1);
    EXPECT_EQ(rows(), "1|Ann|1000.5|1980-02-29\n");
    EXPECT_STREQ(std::setlocale(LC_ALL, nullptr), "tr_TR.UTF-8"); // nor does a driver change it
    // The locale belongs to the whole process and would otherwise stay for the tests that follow.
    std::setlocale(LC_ALL, before.c_str());
    unsetenv("LOCPATH");
}

// The server would read the text 12.5 in its own language, which may take it for 125.
TEST_P(Retrieve, MoneyIsComparedWithANumber) {
    if (!isPostgres())
        return;
    // Money has two decimals here. The second purse holds what 1012.345 would become if it were
    // rounded, so rounding in silence would find a row where an error is expected.
    database.run(u"create table purse (id integer, coins money); insert into purse values (1, 1012.5), (2, 1012.35)");
    const std::u16string_view kinds[] = {u"number", u"decimal"};
    for (const std::u16string_view kind : kinds) {
        compile(u"column=(type=long name=id dbname=\"id\") retrieve=\"select id from purse where coins = :a\" "
                u"arguments=((\"a\", " +
                    std::u16string(kind) + u"))",
                u"DisableBind=0");
        // Hands the amount over as text, as a host does, so that turning it into the argument's
        // type is part of the test.
        const auto find = [&](const char16_t* amount) { return rfRetrieveForHost(report(), false, {&amount, 1}); };
        EXPECT_EQ(find(u"1012.5"), 1) << messages.back();
        EXPECT_EQ(rows(), "1\n");
        EXPECT_EQ(find(u"1012.345"), -1);
        EXPECT_THAT(messages.back(), HasSubstr("Money has no room for all digits of 1012.345."));
    }
}

TEST_P(Retrieve, HostChangesOrStopsTheStatement) {
    compileSelect(u"where id = :a", u"arguments=((\"a\", number)) ");
    const RFRetrieveArgList one = {{RFValueType::number, false, {RFValueView::ofNumber(1)}}};
    // The condition is added behind the one with the argument, so row 3 comes in addition to row
    // 1.
    host->actions[RFEventCode::sqlPreview] = [](RFInstance& instance) { instance.events.statement += u" or id = 3"; };
    EXPECT_EQ(report().Retrieve(false, &one), 2);
    // The new statement has no place for the argument any more, and the value that was passed must
    // not get in its way.
    host->actions[RFEventCode::sqlPreview] = [](RFInstance& instance) {
        instance.events.statement = u"select id, name, pay, born from emp where id = 2";
    };
    EXPECT_EQ(report().Retrieve(false, &one), 1);
    EXPECT_EQ(rows(), "2|O'Brien|2000|null\n");
    // An answer of 1 means that the statement is not run. That counts as no rows and not as an
    // error, so no message appears.
    host->answers[RFEventCode::sqlPreview] = 1;
    EXPECT_EQ(report().Retrieve(false, &one), 0);
    EXPECT_TRUE(messages.empty());
}

TEST_P(Retrieve, HostStopsTheRows) {
    compileSelect(u"order by id");
    host->actions[RFEventCode::retrieveRow] = [this](RFInstance&) {
        // Answers are read after the action, so this one applies to the very row that is being
        // reported: it is false at row 1 and true at row 2, which is the last one kept.
        host->answers[RFEventCode::retrieveRow] = table().primary.rowCount() == 2;
        // A retrieve from within an event of another one is refused with -2 and leaves the running
        // one undisturbed.
        EXPECT_EQ(report().Retrieve(), -2);
    };
    EXPECT_EQ(report().Retrieve(true), 2);
    host->answers.clear();
    // Cancelling from within the event keeps the row just reported. Once nothing is running any
    // more, the same call returns -3.
    host->actions[RFEventCode::retrieveRow] = [this](RFInstance&) { EXPECT_EQ(report().CancelRetrieve(), 1); };
    EXPECT_EQ(report().Retrieve(true), 1);
    EXPECT_EQ(report().CancelRetrieve(), -3);
    host->actions.clear();
    EXPECT_EQ(report().Retrieve(true), 3);
}

TEST_P(Retrieve, HostDestroysTheReport) {
    const CVLibraryCall call; // as every host comes in
    // Each event is a moment at which the report may vanish while its own retrieve is still at
    // work. The retrieve must notice this after every one of them and return -1 without touching
    // the instance again.
    for (const RFEventCode code :
         {RFEventCode::retrieveStart, RFEventCode::sqlPreview, RFEventCode::retrieveRow, RFEventCode::retrieveEnd}) {
        compileSelect(u"order by id");
        // Only the instance goes. The host stays, because it is still busy handling this event.
        host->actions[code] = [this](RFInstance&) { instance = nullptr; };
        EXPECT_EQ(instance->report->Retrieve(true), -1);
        EXPECT_FALSE(instance);
    }
}

TEST_P(Retrieve, LeavesTheOldRowsWhenItFails) {
    database.run(u"create table t (id integer primary key, a integer); insert into t values (1, 1), (2, 2)");
    compile(u"column=(type=long name=id dbname=\"id\" key=yes) column=(type=long name=a dbname=\"a\" update=yes) "
            u"retrieve=\"select id, a from t where id > :least order by id\" update=\"t\" "
            u"arguments=((\"least\", number))");
    // Despite its name this list brings both rows, as every id is above 0. The other one brings
    // only row 2.
    const RFRetrieveArgList none = {{RFValueType::number, false, {RFValue(RFValueView::ofNumber(0))}}};
    const RFRetrieveArgList one = {{RFValueType::number, false, {RFValue(RFValueView::ofNumber(1))}}};
    ASSERT_EQ(report().Retrieve(false, &none), 2) << messages.back();
    // An unsaved change shows whether the old rows are really kept or merely read again.
    change(0, 2, u"7");
    // Without its table the select fails, though the report and its arguments are in order.
    database.run(u"alter table t rename to u");
    EXPECT_EQ(report().Retrieve(false, &one), -1);
    EXPECT_EQ(rows(), "1|7*\n2|2\n");
    // Arguments and rows belong together: as the rows are still those of "id > 0", the new value 1
    // may not take the place of the 0.
    EXPECT_EQ(table().arguments[0].values[0].view().asNumber(), 0) << "the header would tell of other rows";
    database.run(u"alter table u rename to t");
    EXPECT_EQ(report().Retrieve(false, &one), 1);
    EXPECT_EQ(rows(), "2|2\n");
}

// Another thread may end it at any moment.
TEST_P(Retrieve, BringsARowOnceTheOldOnesHaveGone) {
    compileSelect(u"order by id");
    ASSERT_EQ(report().Retrieve(), 3);
    // The retrieve is made by hand to get at the step that discards the old rows. Cancelling right
    // behind that step is the worst moment: the old rows are gone and no new one has come. The
    // first row is still brought, so the report does not end up empty.
    const auto again = RFRetrieveDbi::make(report(), false);
    again->discardOldRows = [&] {
        report().resetRows(true);
        again->cancel();
    };
    again->Run(RFRetrieveBase::kAllRows);
    EXPECT_EQ(rows(), "1|Ann|1000.5|1980-02-29\n");
}

TEST_P(Retrieve, FetchesAsNeeded) {
    compileSelect(u"order by id", u"retrieve.asneeded=yes ");
    // With a view as high as one row, the retrieve pauses after two of the three rows. No end
    // event is sent at that point.
    report().detail->height = 100;
    report().settings.viewHeight = 100;
    const auto transaction = database.connect();
    report().SetTransaction(transaction.get());
    EXPECT_EQ(report().Retrieve(), 2);
    EXPECT_THAT(host->heard, ElementsAre("start", HasSubstr("preview"), "current 1"));
    // The host goes on working with its transaction meanwhile.
    EXPECT_TRUE(ShrDbExecuteImmediate(*transaction, u"delete from emp where id = 1"));
    EXPECT_EQ(report().RetrieveMore(true), 1);
    EXPECT_EQ(table().primary.rowCount(), 3);
    EXPECT_EQ(host->heard.back(), "end 3");
    // Nothing is left to fetch, so asking again is harmless and returns 0.
    EXPECT_EQ(report().RetrieveMore(true), 0);

    // A new retrieve ends the one that has rows to come.
    EXPECT_EQ(report().Retrieve(), 2);
    host->heard.clear();
    EXPECT_EQ(report().Retrieve(), 2);
    // The end of the old retrieve comes between the start of the new one and its statement.
    EXPECT_THAT(host->heard, ElementsAre("start", "end", HasSubstr("preview"), "current 1"));
    EXPECT_EQ(report().CancelRetrieve(), 1);
    EXPECT_EQ(host->heard.back(), "end 2");
    EXPECT_EQ(report().RetrieveMore(true), 0);
}

TEST_P(Retrieve, FiltersLaterRowsByTotalsOfAll) {
    compileSelect(u"order by id", u"retrieve.asneeded=yes ");
    report().detail->height = report().settings.viewHeight = 100;
    EXPECT_EQ(report().Retrieve(), 2);
    // The running sums are 1, 3 and 6, so no row is filtered out. The third one arrives after the
    // filter was set and must be counted into the sum of all rows before it is judged.
    EXPECT_EQ(report().SetFilter(u"cumulativesum(id) > 0"), 0);
    EXPECT_EQ(report().RetrieveMore(true), 1);
    EXPECT_EQ(table().primary.rowCount(), 3);
}

TEST_P(Retrieve, FetchesAllRowsForPaper) {
    compileSelect(u"order by id", u"retrieve.asneeded=yes ");
    report().detail->height = report().settings.viewHeight = 100;
    const auto transaction = database.connect();
    report().SetTransaction(transaction.get());
    EXPECT_EQ(report().Retrieve(), 2);
    // Two rows are in the buffer, but a printed report needs all of them, so making the PDF
    // fetches the third.
    EXPECT_FALSE(rfPdfSaveToBlob(report().instance).empty());
    EXPECT_EQ(table().primary.rowCount(), 3);

    // For files too, and while the view shows criteria.
    ASSERT_TRUE(RFQueryMode::of(*instance).Toggle());
    EXPECT_EQ(report().Retrieve(), 2);
    // While criteria are shown the primary buffer holds their rows and not the data.
    // RetrieveMore(false) therefore adds nothing to it.
    const int criteriaRows = table().primary.rowCount();
    EXPECT_EQ(report().RetrieveMore(false), 0);
    const CVTempFile file;
    // The file gets all three data rows, while the criteria in view stay as they were.
    EXPECT_EQ(rfSaveReportAs(report(), RFSaveAsInfo::of(file.name(), RF_SAVE_CSV, 0)), 3);
    EXPECT_EQ(table().primary.rowCount(), criteriaRows);
    // Switching back shows the data again, now with the row that was fetched for the file.
    RFQueryMode::of(*instance).Toggle();
    EXPECT_EQ(rows().substr(0, 2), "1|");
    EXPECT_EQ(table().primary.rowCount(), 3);
}

struct ErrorCase {
    std::u16string_view select;
    std::string message;
};

TEST_P(Retrieve, ErrorsAreTold) {
    // The first select names a table that does not exist, the second has the number and the text
    // in each other's place, and the third has a quote that is not closed.
    const ErrorCase cases[] = {
        {u"select id, name, pay, born from nowhere", "Select Error: "},
        {u"select name, id, pay, born from emp", "Select Error: Column lists do not match."},
        {u"select id, name, 1 / (id - 2), born from emp where name = ''' order by id", "Select Error: "},
    };
    for (const ErrorCase& test : cases) {
        compile(std::u16string(kColumns) + u"retrieve=\"" + std::u16string(test.select) + u"\"");
        // Compiling leaves the old messages in place, and exactly one is expected here.
        messages.clear();
        EXPECT_EQ(report().Retrieve(), -1);
        ASSERT_EQ(messages.size(), 1u);
        EXPECT_THAT(messages[0], HasSubstr(test.message));
        // The error follows the start and the statement, hence index 2. The host gets both the
        // message and the select that caused it.
        EXPECT_THAT(host->heard[2], HasSubstr(messages[0] + " " + ShrToUtf8(test.select)));
        EXPECT_EQ(host->heard.back(), "end");
        // A host that shows errors itself wants no message box.
        host->answers[RFEventCode::databaseError] = 1;
        EXPECT_EQ(report().Retrieve(), -1);
        EXPECT_EQ(messages.size(), 1u);
    }
}

TEST_P(Retrieve, AValueThatDoesNotFitIsNamed) {
    if (!isSqlite()) // servers keep to their types
        return;
    // SQLite accepts a text in an integer column and sorts numbers before texts, so "ten" is in
    // row 2.
    database.run(
        u"create table loose (amount integer); insert into loose values (1); insert into loose values ('ten')");
    compile(u"column=(type=decimal(0) name=n dbname=\"n\") retrieve=\"select amount from loose order by 1\"");
    EXPECT_EQ(report().Retrieve(), -1);
    EXPECT_THAT(messages.back(), HasSubstr("Row 2: \"ten\" does not fit the type of the column \"amount\"."));
}

TEST_P(Retrieve, AValueThatIsTooLargeIsNamed) {
    // A signed number of 32 bits ends at 2147483647, so 3000000000 is too large for the column
    // though not for the database. PostgreSQL also knows 24:00:00 as a time, for which the report
    // has no room.
    std::vector<std::array<std::u16string, 3>> cases = {{u"long", u"3000000000", u"3000000000"}};
    if (isPostgres())
        cases.push_back({u"time", u"time '24:00:00'", u"24:00:00"});
    for (const auto& [type, value, named] : cases) {
        compile(u"column=(type=" + type + u" name=n dbname=\"n\") retrieve=\"select " + value + u" as n\"");
        EXPECT_EQ(report().Retrieve(), -1);
        EXPECT_THAT(messages.back(), HasSubstr("Row 1: \"" + ShrToUtf8(named) + "\" does not fit"));
    }
}

// Its totals would look like those of all.
TEST_P(Retrieve, APartOfTheRowsIsKnownAsOne) {
    const auto note = [this] { return ShrToUtf8(rfMissingRowsNote(*instance)); };
    compileSelect(u"order by id");
    // The host ends the retrieve by a call. The one row may still be written, but the note has to
    // say that it is only a part.
    host->actions[RFEventCode::retrieveRow] = [this](RFInstance&) { report().CancelRetrieve(); };
    EXPECT_EQ(report().Retrieve(true), 1);
    EXPECT_THAT(note(), testing::StartsWith("Only the first 1 rows"));
    EXPECT_TRUE(rfMayWriteRows(*instance)) << "the host has ended it, and was promised these rows";
    host->actions.clear();
    // An answer from the row event stops at the same row but is taken as the number the host
    // wants, so there is no note.
    host->answers[RFEventCode::retrieveRow] = 1;
    EXPECT_EQ(report().Retrieve(true), 1);
    EXPECT_EQ(note(), "") << "the host wants no more than one";
    if (!isSqlite()) // servers find the fault before the first row
        return;

    // The fault is in the fourth row, so three sound ones come before it.
    database.run(u"create table loose (n integer); insert into loose values (1), (2), (3), ('ten')");
    for (const std::u16string settings : {u"", u"retrieve.asneeded=yes "}) {
        compile(settings + u"column=(type=decimal(0) name=n dbname=\"n\") retrieve=\"select n from loose\"");
        report().detail->height = report().settings.viewHeight = 100;
        // Fetched at once, the retrieve meets the fault and fails. Fetched as needed, it pauses
        // after two rows and knows nothing of it yet.
        EXPECT_EQ(report().Retrieve(), settings.empty() ? -1 : 2);
        // Asking whether the rows may be written fetches the rest, which is how two rows become
        // three before the fault is met. The second attempt finds no retrieve running and must
        // still say no.
        for (int attempt = 0; attempt < 2; ++attempt)
            EXPECT_FALSE(rfMayWriteRows(*instance)) << attempt;
        EXPECT_THAT(note(), testing::StartsWith("Only the first 3 rows"));
    }
}

TEST_P(Retrieve, TrueAndFalseComeAsNumbersAndAsTexts) {
    database.run(u"create table marks (id integer, paid boolean); insert into marks values (1, true), (2, false)");
    // PostgreSQL has a boolean type of its own, and its values must come as 1 and 0 in a text
    // column too, not as words.
    for (const std::u16string type : {u"long", isPostgres() ? u"char(1)" : u"decimal(0)"}) {
        compile(u"column=(type=long name=id dbname=\"id\") column=(type=" + type +
                u" name=paid dbname=\"paid\") retrieve=\"select id, paid from marks order by id\"");
        EXPECT_EQ(report().Retrieve(), 2);
        EXPECT_EQ(rows(), "1|1\n2|0\n");
    }
}

TEST_P(Retrieve, AFractionAmongWholeNumbersStaysOne) {
    if (!isSqlite())
        return;
    // SQLite keeps 2.5 as it is in an integer column. The report's column has no decimals, but the
    // fraction must not be lost.
    database.run(u"create table loose (amount integer, id integer); insert into loose values (2.5, 1)");
    compile(u"column=(type=decimal(0) name=n dbname=\"n\") retrieve=\"select amount from loose\"");
    EXPECT_EQ(report().Retrieve(), 1);
    EXPECT_EQ(rows(), "2.5\n");
}

TEST_P(Retrieve, AColumnTellsOnceThatItRounds) {
    database.run(u"create table prices (price decimal(12,4), id integer);"
                 u"insert into prices values (0.0145, 1), (0.2845, 2), (0.5, 3)");
    // Returns what was logged during two retrieves of the same report. The first takeLogged()
    // throws away what compiling or earlier tests have left.
    const auto retrieve = [this](const std::u16string& type, const std::u16string& item) {
        compile(u"column=(type=" + type + u" name=n dbname=\"n\") retrieve=\"select " + item +
                u" from prices order by id\"");
        takeLogged();
        EXPECT_EQ(report().Retrieve(), 3);
        EXPECT_EQ(report().Retrieve(), 3);
        return takeLogged();
    };
    // Both 0.0145 and 0.2845 lose digits in each of the two retrieves, which makes four occasions
    // for a warning. One line is expected, with the first value as its example.
    const std::string warning = retrieve(u"decimal(2)", u"price");
    EXPECT_THAT(warning, testing::StartsWith("\"n\" is a decimal(2): 0.0145 becomes 0.01"));
    EXPECT_EQ(std::ranges::count(warning, '\n'), 1);
    EXPECT_EQ(rows(), "0.01\n0.28\n0.5\n");
    EXPECT_EQ(retrieve(u"decimal(4)", u"price"), "");
    EXPECT_EQ(rows(), "0.0145\n0.2845\n0.5\n");
    // Floating point adds digits that nobody stored.
    EXPECT_EQ(retrieve(u"decimal(2)", u"1e-1 + 2e-1"), "");
}

TEST_P(Retrieve, WorksWithWhatIsThereAndLeavesTheRest) {
    // The select brings two columns more than the report has, and they are left out. Below it
    // brings two fewer, and those items are null.
    compile(std::u16string(kColumns) + u"retrieve=\"select id, name, pay, born, id, name from emp where id = 1\"");
    EXPECT_EQ(report().Retrieve(), 1);
    EXPECT_EQ(rows(), "1|Ann|1000.5|1980-02-29\n");
    compile(std::u16string(kColumns) + u"retrieve=\"select id, name from emp where id = 1\"");
    EXPECT_EQ(report().Retrieve(), 1);
    EXPECT_EQ(rows(), "1|Ann|null|null\n");
}

TEST_P(Retrieve, MissingTransactionIsAskedFor) {
    compileSelect(u"");
    // Without this part of the login the report cannot connect by itself and has to ask its host
    // for a transaction.
    report().table->connection.login.databasePassword.reset();
    EXPECT_EQ(report().Retrieve(), -1);
    EXPECT_THAT(host->heard,
                ElementsAre("start", "no transaction", HasSubstr("error -1 Database transaction information"), "end"));
    const auto transaction = database.connect();
    // The host supplies the transaction during the event, and the same retrieve goes on with it.
    host->actions[RFEventCode::transactionMissing] = [&](RFInstance&) { report().SetTransaction(transaction.get()); };
    EXPECT_EQ(report().Retrieve(), 3);
}

TEST_P(Retrieve, RefusedConnectionIsTold) {
    compileSelect(u"");
    ShrDbLogin& login = report().table->connection.login;
    // Only the database is wrong at first sight, but the password is a word that can be searched
    // for, so that its appearance in an event would be noticed.
    login.database = u"/no/such-database";
    login.logPassword = u"secret-word";
    EXPECT_EQ(report().Retrieve(), -1);
    ASSERT_EQ(messages.size(), 1u);
    EXPECT_THAT(messages[0], HasSubstr("Cannot connect!\r\n\r\n"));
    for (const std::string& event : host->heard)
        EXPECT_THAT(event, testing::Not(HasSubstr("secret-word")));
}

TEST_P(Retrieve, ADataSourceTakesThePlaceOfTheLoginTexts) {
    if (!isMariaDb())
        return;
    const std::filesystem::path file = std::filesystem::temp_directory_path() / ("odbc" + std::to_string(getpid()));
    // Writes a data source for the ODBC driver manager with the port of the running test server.
    // The process number in the file name keeps runs at the same time apart.
    std::ofstream(file) << "[staff]\nDriver=MariaDB Unicode\nSERVER=127.0.0.1\nDATABASE=tests\nUID=tester\nPORT="
                        << MariaDbServer::instance().port() << "\n";
    // Must be set before the report connects, as the driver manager looks here for the file.
    setenv("ODBCINI", file.c_str(), 1);
    const HostedReport hosted(u"release 25; table(" + std::u16string(kColumns) +
                              u"retrieve=\"select id, name, pay, born from emp\")");
    ICV_RF_SemanticFunctions* const methods = CreateSemanticFunctions();
    int32_t result = 5;
    // Naming the data source is enough to connect. The second call names none, and the retrieve
    // fails, so nothing of the first login is left behind.
    methods->slots->ClearTransactionTexts(methods, hosted.instance, u"staff", 0, nullptr, &result);
    EXPECT_EQ(rfRetrieve(hosted.window, nullptr, 0), 3) << hosted.message();
    methods->slots->ClearTransactionTexts(methods, hosted.instance, nullptr, 0, nullptr, &result);
    EXPECT_EQ(rfRetrieve(hosted.window, nullptr, 0), -1);
    unsetenv("ODBCINI");
    std::filesystem::remove(file);
}

TEST_P(Retrieve, SelectsCanBeReplaced) {
    compileSelect(u"where id = 1", u"update=\"emp\" ");
    EXPECT_TRUE(report().GetSQLText() == u"select id, name, pay, born from emp where id = 1");
    EXPECT_EQ(report().SetSQLSelect(u"select id, name, pay, born from emp where id > 1"), 1);
    EXPECT_EQ(report().Retrieve(), 2);
    // Refused are a column too few, one too many, two with their types exchanged, and a select
    // that the database cannot run. Each of them gives the user one message.
    for (const std::u16string_view select :
         {u"select id, name, pay from emp", u"select id, name, pay, born, id from emp",
          u"select name, id, pay, born from emp", u"select nonsense"})
        EXPECT_EQ(report().SetSQLSelect(select), -1);
    EXPECT_EQ(messages.size(), 4u);
    EXPECT_EQ(report().SetSQLSelect(rfHostText(nullptr)), -1);
    // Still two rows: a refused select leaves the last accepted one, with id > 1, in place.
    EXPECT_EQ(report().Retrieve(), 2);
    database.run(u"create table other (id integer, name varchar(20), pay numeric(10,2), born date)");
    EXPECT_EQ(report().SetSQLSelect(u"select id, name, pay, born from other"), 1);
    // The table to update follows the new select, so changes would not go to emp any more.
    EXPECT_TRUE(report().table->updateTable == u"other");

    compileSelect(u"where id = :a", u"arguments=((\"a\", number)) ");
    const ShrReasonScope call;
    const bool isClassic = testRoad() == TestRoad::classic;
    // With arguments the result depends on which road the tests take: the classic one refuses to
    // replace the select and gives a reason, the other accepts it.
    EXPECT_EQ(report().SetSQLSelect(u"select id, name, pay, born from emp"), isClassic ? -1 : 1);
    EXPECT_TRUE(!isClassic || call.reason(u"").starts_with(u"This report has arguments"));
}

TEST_P(Retrieve, PaintedSelectsBecomeSql) {
    // The quotes inside are written as ~" because the whole select stands in a quoted text. ASC=no
    // has to become DESC, and the table in the FROM is not stated anywhere but follows from the
    // column names.
    compile(std::u16string(kColumns) +
            u"arguments=((\"low\", number)) retrieve=\"CVSELECT( COLUMN(NAME=~\"emp.id~\") "
            u"COLUMN(NAME=~\"emp.name~\")COMPUTE(NAME=~\"pay * 2~\") "
            u"WHERE(EXP1=~\"emp.id~\" OP=~\">=~\" EXP2=~\":low~\" LOGIC=~\"and~\") "
            u"WHERE(EXP1=~\"emp.id~\" OP=~\"in~\" NEST=CVSELECT( COLUMN(NAME=~\"emp.id~\") ))) "
            u"ORDER(NAME=~\"emp.id~\" ASC=no) ARG(NAME=~\"low~\" TYPE=number)\"");
    const RFRetrieveArgList two = {{RFValueType::number, false, {RFValueView::ofNumber(2)}}};
    EXPECT_EQ(report().Retrieve(false, &two), 2);
    // The computed column is filled by position like any other: 2000 * 2 = 4000 for row 2, while
    // nothing is known of the pay in row 3.
    EXPECT_EQ(rows(), "3|null|null|null\n2|O'Brien|4000|null\n");
    EXPECT_EQ(host->heard[1],
              "preview 1 1 SELECT emp.id, emp.name, pay * 2 FROM emp WHERE emp.id >= " + boundOrLiteral("?", "2") +
                  " and emp.id in (SELECT emp.id FROM emp) ORDER BY emp.id DESC");
    const auto described = [&](const char16_t* request) {
        return ShrToUtf8(rfInstanceDescribe(report().instance, request));
    };
    const auto transaction = database.connect();
    // With a transaction at hand the select is described as SQL. The attribute keeps the form in
    // which it was painted.
    report().SetTransaction(transaction.get());
    EXPECT_THAT(described(u"rowframe.table.select"), testing::StartsWith("SELECT emp.id, emp.name, pay * 2 FROM emp"));
    EXPECT_THAT(described(u"rowframe.table.select.attribute"), testing::StartsWith("CVSELECT( "));
    // The report belongs to the fixture and outlives this local transaction, so the two are parted
    // first.
    report().SetTransaction(nullptr);
}

class ProcedureRows : public ReportTest {};
INSTANTIATE_TEST_SUITE_P(Database, ProcedureRows, testing::Values(TestDatabaseKind::postgres), testDatabaseName);

TEST_P(ProcedureRows, ComeWithArguments) {
    // The series runs from low to 3, so an argument of 2 gives the rows 2 and 3.
    database.run(
        u"create function pairs(low int, word varchar) returns table (a int, b varchar) language sql as 'select "
        u"n, word from generate_series(low, 3) n'");
    compile(u"column=(type=long name=a dbname=\"a\") column=(type=char(20) name=b dbname=\"b\") arguments=((\"low\", "
            u"number), (\"word\", string)) procedure=\"1 execute pairs @low = :low, @word = :word\"");
    // The text has a quote and a comma in it, either of which could end the argument too early if
    // it were written out carelessly.
    const RFRetrieveArgList two = {{RFValueType::number, false, {RFValueView::ofNumber(2)}},
                                   {RFValueType::string, false, {RFValueView::ofText(u"it's, ok")}}};
    EXPECT_EQ(report().Retrieve(false, &two), 2) << messages.back();
    EXPECT_EQ(rows(), "2|it's, ok\n3|it's, ok\n");
    EXPECT_EQ(host->heard[1], "preview 1 1 1 execute pairs @low = 2, @word = 'it''s, ok'");
    // A null argument reaches the function as null and does not take the row away.
    const RFRetrieveArgList null = {two[0], {RFValueType::string, false, {RFValueView(RFValueType::string)}}};
    EXPECT_EQ(report().Retrieve(false, &null), 2);
    EXPECT_EQ(rows(), "2|null\n3|null\n");
}

// PostgreSQL's driver fetches them in portions.
class ManyRows : public ReportTest {
protected:
    // The column n divides by the difference between the argument and the id. The argument thus
    // decides in which row the select fails, or whether it fails at all.
    void SetUp() override {
        database.run(u"create table many (id integer primary key);"
                     u"insert into many select * from generate_series(1, 12000)");
        compile(u"column=(type=long name=id dbname=\"id\") column=(type=long name=n dbname=\"n\") "
                u"arguments=((\"a\", number)) retrieve.asneeded=yes "
                u"retrieve=\"select id, 100 / (:a - id) as n from many order by id\"",
                u"DisableBind=0");
    }
    static RFRetrieveArgList argument(double value) {
        return {{RFValueType::number, false, {RFValueView::ofNumber(value)}}};
    }
};
INSTANTIATE_TEST_SUITE_P(Database, ManyRows, testing::Values(TestDatabaseKind::postgres), testDatabaseName);

TEST_P(ManyRows, AreWorkedOutWhole) {
    // The division by zero is in row 11000, far behind the first portion. Although rows are
    // fetched as needed, the retrieve fails at once and does not show rows of a select that cannot
    // be finished.
    const RFRetrieveArgList failsLate = argument(11'000);
    EXPECT_EQ(report().Retrieve(false, &failsLate), -1);
    EXPECT_THAT(messages.back(), HasSubstr("division by zero"));
}

TEST_P(ManyRows, ArriveWhateverHappensMeanwhile) {
    const auto transaction = database.connect();
    report().SetTransaction(transaction.get());
    report().detail->height = report().settings.viewHeight = 100;
    // No id reaches 20000, so each division is sound.
    const RFRetrieveArgList sound = argument(20'000);
    EXPECT_LT(report().Retrieve(false, &sound), 12'000) << messages.back();
    // While rows are still to come, no session of this database may sit idle in an open
    // transaction, where it would keep its locks.
    EXPECT_EQ(database.query(u"select count(*) from pg_stat_activity where state like 'idle in%' and datname = "
                             u"current_database()"),
              "0\n");
    // Deletes the rows that are still to come, takes that back, deletes them again and commits.
    // Both a rollback and a commit would end an ordinary cursor, yet all 12000 rows arrive.
    EXPECT_TRUE(ShrDbExecuteImmediate(*transaction, u"delete from many"));
    EXPECT_TRUE(transaction->connection->rollback());
    EXPECT_TRUE(ShrDbExecuteImmediate(*transaction, u"delete from many"));
    EXPECT_TRUE(transaction->connection->commit());
    EXPECT_TRUE(rfRetrieveRemainingRows(report().instance));
    EXPECT_EQ(report().RowCount(), 12'000);
    report().SetTransaction(nullptr);
}

// As those of a "call": its columns are known only while it runs, and it may change something.
class BlockRows : public ReportTest {};
INSTANTIATE_TEST_SUITE_P(Database, BlockRows, testing::Values(TestDatabaseKind::mariaDb), testDatabaseName);

TEST_P(BlockRows, ComeFromOneRun) {
    database.run(u"create table t (a integer)");
    // The block adds a row before it selects. Running it once to learn the columns and again for
    // the rows would bring 7 twice.
    compile(u"column=(type=long name=a dbname=\"a\") retrieve=\"begin not atomic insert into t values (7); select a "
            u"from t; end\"");
    EXPECT_EQ(report().Retrieve(), 1) << messages.back();
    EXPECT_EQ(rows(), "7\n");
}

TEST_P(BlockRows, LeaveTheTransactionFreeForOthers) {
    database.run(u"create table t (a integer); insert into t values (1), (2), (3), (4)");
    compile(u"column=(type=long name=a dbname=\"a\") retrieve=\"begin not atomic select a from t; end\" "
            u"retrieve.asneeded=yes");
    const auto transaction = database.connect();
    report().SetTransaction(transaction.get());
    report().detail->height = report().settings.viewHeight = 100;
    // All four rows come at once although the report fetches as needed and its view is low.
    // MariaDB takes no other statement on a connection with a result still open, so the delete
    // below would fail.
    EXPECT_EQ(report().Retrieve(), 4);
    EXPECT_TRUE(ShrDbExecuteImmediate(*transaction, u"delete from t")) << ShrToUtf8(transaction->errorText);
    report().SetTransaction(nullptr);
}

TEST(ArgumentTexts, ArraysAreTakenApart) {
    struct {
        std::u16string_view text;
        RFValueType type;
        std::string elements;
    } const cases[] = {
        {u"1,,2", RFValueType::number, "1|null|2|"},
        {u"1 2", RFValueType::number, "1|2|"},
        {u" 1 , 2 ", RFValueType::number, "1|2|"},
        {u"'a b' 'c'", RFValueType::string, "a b|c|"},
        {u"'a','b'", RFValueType::string, "a|b|"},
        {u"", RFValueType::string, ""},
        {u"x 7", RFValueType::number, "refused"},
        {u"'open", RFValueType::string, "open|"},
        {u"'Rosie O''Grady', Aue", RFValueType::string, "Rosie O'Grady|Aue|"},
        {u"1,5 2,5", RFValueType::number, "refused"},
        {u"1,5", RFValueType::number, "1|5|"},
    };
    for (const auto& test : cases) {
        std::string elements;
        const auto values = rfParseArrayArgument(test.text, test.type);
        // Every element ends with a bar, which tells an empty list from one with a null or an
        // empty text. A refused list has no value at all and gets a word of its own.
        for (const RFValue& value : values.value_or(std::vector<RFValue>()))
            elements += (value.isNull() ? "null" : ShrToUtf8(value.view().asText())) + "|";
        EXPECT_EQ(values ? elements : "refused", test.elements) << ShrToUtf8(test.text);
    }
    // With a decimal comma, "1,5 2,5" as typed is two numbers, though the same text was refused
    // above. Passed texts are split at the commas only, so "Dupont SA" stays whole, while in typed
    // ones blanks and quotes separate too.
    const ShrSettingsOverride german(u"[intl]\nsDecimal=,");
    EXPECT_EQ(rfSplitArrayArgument(u"1,5 2,5", RFValueType::number, RFArgumentTexts::typed).size(), 2u);
    EXPECT_EQ(rfSplitArrayArgument(u"Dupont SA , Acme", RFValueType::string, RFArgumentTexts::passed),
              (std::vector<std::optional<std::u16string>>{u"Dupont SA", u"Acme"}));
    EXPECT_EQ(rfSplitArrayArgument(u"Nord,S\u00FCd 'West','Ost'", RFValueType::string, RFArgumentTexts::typed).size(),
              4u);
}

} // namespace
