// Rows of a definition that go into a file as they come: only where no other row has a say in them.
#include "platform/files.h"
#include "rf/engine/definition/table/table.h"
#include "rf/output/saveas/facade.h"
#include "rf/output/saveas/passing_rows.h"
#include "runtime/text/text.h"
#include "tests/rf/database/report.h"

#include <gmock/gmock.h>

namespace {

// Checks that retrieved rows can go straight to a file or a callback while the report keeps none
// of them. Each test compiles a definition, registers a receiver with rfPassRowsTo or
// rfPassRowsOn, and only then calls Retrieve, during which the rows move. The first test runs on
// every database and compares the result with an ordinary save of the same report. The other two
// need Postgres and look at how rows arrive in portions, and at what happens when a select fails
// or writes halfway through.
class PassingRows : public ReportTest {};
ROWFRAME_ON_EVERY_DATABASE(PassingRows);

// Nothing when the report has to know all rows.
std::optional<std::string> passed(RFRowframe& report, int type) {
    // The file has to outlive Retrieve, which fills it, and its content is copied into the result
    // before this object goes away.
    const CVTempFile file;
    // A refusal comes before anything is retrieved, so after nullopt the caller's own Retrieve is
    // the first one on that report.
    if (!rfPassRowsTo(report.instance, RFSaveAsInfo::of(file.name(), -type, RF_UTF8 | RF_WITH_FIELDS)))
        return std::nullopt;
    EXPECT_GE(report.Retrieve(), 0);
    EXPECT_EQ(report.RowCount(), 0) << "they were kept";
    return cvReadFile(file.name());
}

TEST_P(PassingRows, AreThoseThatAReportWouldSave) {
    std::u16string values;
    // The kind is the remainder by 7, so row 7 gives (7, 0) and row 8 gives (8, 1). In id order it
    // changes with every row, which makes the group on kind end after each one.
    for (int row = 1; row <= 1200; ++row) // more than come at a time
        values += (row == 1 ? u"(" : u", (") + ShrIntegerText(row) + u", " + ShrIntegerText(row % 7) + u")";
    database.run(u"create table t (id integer primary key, kind integer); insert into t values " + values);
    const std::u16string place = u" band=detail x=\"0\" y=\"0\" width=\"9\" height=\"9\"";
    // The leading parenthesis closes the part of the definition that is still open behind the
    // retrieve, and the compute is left open in its place. The sort and filter cases have no such
    // parenthesis and so belong to that earlier part.
    const auto field = [&](std::u16string_view expression) {
        return u") compute(name=f expression=\"" + std::u16string(expression) + u'"' + place;
    };
    // What the two checks below make of these: everywhere passes as XLSX and CSV, inLines as CSV
    // only, nowhere as neither.
    enum { everywhere, inLines, nowhere };
    const std::pair<std::u16string, int> cases[] = {
        {u"", everywhere},
        {field(u"id * kind"), everywhere},
        {field(u"getrow()"), inLines},
        {field(u"kind[-1]"), inLines},
        {field(u"cumulativesum(kind for all)"), inLines},
        {u") column(id=2 format=\"0~troundedformat(kind for all)\"" + place, inLines},
        {u" sort=\"kind D\"", nowhere},
        {u" filter=\"kind > 3\"", nowhere},
        {u") group(level=1 by=(\"kind\")", everywhere}, // ends where the kind changes
        {u") group(level=1 by=(\"kind\") sort=\"kind D\"", nowhere},
    };
    for (const auto& [rest, passes] : cases) {
        SCOPED_TRACE(ShrToUtf8(rest));
        // Compiled anew before each attempt, so that no receiver or rows of the attempt before are
        // left in the report.
        const auto open = [&] {
            compile(u"column=(type=long name=id dbname=\"id\") column=(type=long name=kind dbname=\"kind\") "
                    u"retrieve=\"select id, kind from t order by id\"" +
                    rest);
        };
        open();
        EXPECT_EQ(passed(report(), RF_SAVE_XLSX).has_value(), passes == everywhere);
        open();
        const std::optional<std::string> lines = passed(report(), RF_SAVE_CSV);
        EXPECT_EQ(lines.has_value(), passes != nowhere);
        const CVTempFile whole;
        // After a successful pass this is the second Retrieve on the same report. It shows that a
        // receiver serves one retrieve only.
        const int rows = report().Retrieve();
        EXPECT_EQ(rows, report().RowCount()) << "the next retrieve keeps its rows";
        EXPECT_GT(rfSaveReportAs(report(), RFSaveAsInfo::of(whole.name(), -RF_SAVE_CSV, RF_UTF8)), 0);
        // Cases that were refused have no lines to compare. For the others the passed file must
        // equal the saved one byte for byte.
        EXPECT_TRUE(!lines || lines == cvReadFile(whole.name()));
    }
}

// A select that gives its rows slowly, or never the last one.
TEST_P(PassingRows, ComeAsSoonAsTheServerHasThem) {
    if (!isPostgres())
        GTEST_SKIP() << "other drivers have no portions";
    const auto transaction = database.connect();
    // Returns the row count seen at each call of the receiver. The receiver gives false on call
    // number most: with 4 it answers true three times, then stops the retrieve. It refers to
    // locals of this lambda, so Retrieve has to run before they are gone.
    const auto pass = [&](const std::u16string& select, int most) {
        compile(u"column=(type=long name=id dbname=\"id\") retrieve=\"" + select + u"\"");
        report().SetTransaction(transaction.get());
        std::vector<int> portions;
        rfPassRowsOn(*instance, [&](RFInstance& rows) {
            portions.push_back(rows.report->RowCount());
            return --most > 0;
        });
        // Negative in both uses: once because the receiver stopped, once because the server
        // failed.
        EXPECT_LT(report().Retrieve(), 0);
        return portions;
    };
    const auto begin = std::chrono::steady_clock::now();
    // All 600 rows would take 600 * 0.3 = 180 seconds, four take little more than one. Waiting for
    // the whole select would break the limit of 60 seconds below.
    EXPECT_THAT(pass(u"select id from generate_series(1, 600) id where pg_sleep(0.3) is not null", 4),
                testing::ElementsAre(1, 1, 1, 1));
    EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(60));
    // The divisor is zero at id 7000, so up to 6999 rows can arrive first. That is fewer than the
    // 9000 calls allowed, so only the error can end this retrieve.
    EXPECT_GT(pass(u"select 1 / (7000 - id) as id from generate_series(1, 9000) id", 9000).size(), 4);
    EXPECT_THAT(messages, testing::Contains(testing::HasSubstr("division by zero")));

    // Postgres refuses further statements in a transaction after an error until it is rolled back,
    // so this also shows that the failed select was cleared away.
    ASSERT_TRUE(ShrDbExecuteImmediate(*transaction, u"create table free (id integer)")) << "nothing is left open";
    EXPECT_TRUE(ShrDbCommit(*transaction));
}

// Selects run as read-only until one of their rows has to write: then they begin anew, unless rows have gone already.
TEST_P(PassingRows, MayWriteUntilOthersHaveThem) {
    if (!isPostgres())
        GTEST_SKIP() << "other servers write as they read";
    database.run(u"create table visits (id integer); create function visit(id integer) returns integer language sql as "
                 u"'insert into visits values (id) returning id'");
    // Row 1 writes before any portion has been handed on, so the select can start again unnoticed.
    // By row 8000 earlier portions are already with the receiver and cannot be taken back.
    for (const auto& [row, isLate] : {std::pair{u"1", false}, std::pair{u"8000", true}}) {
        SCOPED_TRACE(ShrToUtf8(row));
        compile(u"column=(type=long name=id dbname=\"id\") retrieve=\"select case when id = " + std::u16string(row) +
                u" then visit(id) else id end as id from generate_series(1, 9000) id\"");
        int sum = 0;
        rfPassRowsOn(*instance, [&](RFInstance& rows) {
            // Rows count from zero here, columns from one.
            for (int each = 0; each < rows.report->RowCount(); ++each)
                sum += int(rows.columns->primary.item(each, 1).asNumber());
            return true;
        });
        EXPECT_EQ(report().Retrieve() < 0, isLate);
        // The full sum is 40504500. A restart that handed rows on twice would exceed it, so
        // equality shows that no row was lost or repeated.
        EXPECT_EQ(sum == 9000 * 9001 / 2, !isLate);
        EXPECT_EQ(messages.size(), size_t(isLate));
    }
    EXPECT_THAT(messages, testing::Contains(testing::HasSubstr("Nothing was changed.")));
}

} // namespace
