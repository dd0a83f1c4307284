// Retrieves as needed: whoever looks at all rows finds all rows.
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/above/passing_rows.h"
#include "rf/engine/rows/operations/search.h"
#include "rf/json/export.h"
#include "rf/storage/report_file.h"
#include "runtime/text/text.h"
#include "tests/rf/database/report.h"

namespace {

// Checks a report that fetches rows only as they are needed: open() retrieves 2 of the 5 rows that
// SetUp() puts into the table, and the rest wait behind the open select. The tests then do
// something with the report and look at whether the others have come. Sorting, filtering,
// exporting and storing have to fetch them first, a search only if it touches the last row there
// is so far. One test goes the other way and limits the retrieve, so that no select stays open.
class NeededRows : public ReportTest {
protected:
    void SetUp() override {
        database.run(u"create table t (id integer primary key); insert into t values (1), (2), (3), (4), (5)");
    }
    // Two rows fill the view.
    void open() {
        compile(u"column=(type=long name=id dbname=\"id\" key=yes) retrieve=\"select id from t order by id\" "
                u"retrieve.asneeded=yes");
        // A single row is as high as the view. The heights have to be set between compile() and
        // Retrieve(), which stops by them.
        report().detail->height = report().settings.viewHeight = 100;
        ASSERT_EQ(report().Retrieve(), 2);
    }
};
ROWFRAME_ON_EVERY_DATABASE(NeededRows);

TEST_P(NeededRows, AreSortedFilteredAndFound) {
    open();
    EXPECT_EQ(report().SetSort(u"id D"), 1);
    EXPECT_EQ(report().Sort(), 1);
    EXPECT_EQ(rows(), "5\n4\n3\n2\n1\n");
    EXPECT_EQ(host->heard.back(), "current 1") << "another record, behind the end of the retrieve";

    open();
    EXPECT_EQ(report().SetFilter(u"id > 3"), 0);
    // The answer counts the rows that were filtered out: 1, 2 and 3, although only 1 and 2 were
    // there when the filter was set.
    EXPECT_EQ(report().ApplyFilter(), 3);
    EXPECT_EQ(rows(), "4\n5\n");

    // A search that ends before them needs no others.
    open();
    EXPECT_EQ(rfFindRow(*instance, u"id = 4", 1, 1), 0);
    EXPECT_EQ(report().RowCount(), 2);
    // Now the search ends at row 2, the last one so far. So it goes on into the rows still to come
    // and finds row 4.
    EXPECT_EQ(rfFindRow(*instance, u"id = 4", 1, report().RowCount()), 4);
    open();
    // Backwards from the last row means from the last one there will be. The rest is fetched
    // first, and 5 is met before 4 and 3.
    EXPECT_EQ(rfFindRow(*instance, u"id > 2", report().RowCount(), 1), 5);
}

// Who only adds rows wants the columns. The server is asked for no others wherever the select can say so.
TEST_P(NeededRows, AreFewForWhoAddsSome) {
    // The select, the rows expected of it, and whether the server is sent a limit. One inside a
    // subselect does not stand in the way, but one of the select's own does. A semicolon and a
    // comment at the end must not swallow what is added.
    const std::tuple<std::u16string, std::string, bool> selects[] = {
        {u"select id from t order by id", "1\n2\n", true},
        {u"select id from t order by id desc; -- the newest", "5\n4\n", true},
        {u"select id from t where id = 5 union all select id from t where id < 3 order by id", "1\n2\n", true},
        {u"select id from t where id > (select min(id) from t limit 1) order by id", "2\n3\n", true},
        {u"select id from t order by id limit 3", "1\n2\n", false},
        {u"select id from t order by id limit 1", "1\n", false},
        {u"select id from t where id = 4 for update", "4\n", false},
    };
    for (const auto& [select, first, isLimited] : selects) {
        SCOPED_TRACE(ShrToUtf8(select));
        if (isSqlite() && select.ends_with(u"for update"))
            continue;
        compile(u"column=(type=long name=id dbname=\"id\" key=yes) retrieve=\"" + select + u"\"");
        // The number is kept with the instance, so it is set anew after each compile().
        instance->states.of<RFFewRows>().most = 2;
        host->heard.clear();
        // A row is one digit and a line break, so "1\n2\n" has 4 / 2 = 2 rows.
        EXPECT_EQ(report().Retrieve(), first.size() / 2);
        EXPECT_EQ(rows(), first);
        EXPECT_EQ(report().table->connection.retrieve, nullptr) << "it holds on to the others";
        const auto isWithLimit = [](const std::string& told) { return told.ends_with(" limit 2"); };
        // Without the added limit the rows are as few: "limit 3" still gives 2, so the report then
        // stops by itself.
        EXPECT_EQ(std::ranges::any_of(host->heard, isWithLimit), isLimited);
        instance->states.of<RFFewRows>().most = 0;
        EXPECT_EQ(report().Retrieve(), 0);
        EXPECT_EQ(rows(), "");
    }
}

TEST_P(NeededRows, AreTold) {
    const auto json = [this] {
        CJsonSaxGenerator out;
        rfJsonRowExportRange(out, *instance, {}, RFJsonForm::plain);
        return std::u16string(out.GetText());
    };
    // The instance is looked up when the question is asked, not here, because open() makes a new
    // one for each answer.
    const auto describe = [this](const char16_t* request) { return rfInstanceDescribe(*instance, request); };
    const std::pair<std::function<std::u16string()>, std::u16string_view> answers[] = {
        {json, u"[{\"id\":1},{\"id\":2},{\"id\":3},{\"id\":4},{\"id\":5}]"},
        {[&] { return describe(u"rowframe.data"); }, u"1\r\n2\r\n3\r\n4\r\n5"},
        {[&] { return describe(u"rowframe.syntax.data"); }, u"5"},
        {[&] { return describe(u"rowframe.data.xml"); }, u">5<"},
    };
    for (const auto& [ask, told] : answers) {
        // Each question starts again with 2 rows. Otherwise the one before would have fetched the
        // rest already.
        open();
        const std::u16string answer = ask();
        EXPECT_NE(answer.find(told), answer.npos) << ShrToUtf8(answer);
    }
}

TEST_P(NeededRows, AreStored) {
    open();
    const auto state = rfGetFullState(*instance);
    ASSERT_TRUE(state);
    const RFRestoredState restored = rfLoadFullState(instance->extensions, nullptr, *state, nullptr);
    ASSERT_TRUE(restored.instance);
    // Only 2 rows were there when the state was taken, so taking it has to bring in the other 3.
    EXPECT_EQ(restored.instance->report->RowCount(), 5);
}

TEST_P(NeededRows, ComeAfterQueryModeToo) {
    open();
    // Into query mode and out again. The open select has to outlive both, since RetrieveMore()
    // below goes on with row 3.
    ASSERT_TRUE(RFQueryMode::of(*instance).Toggle());
    ASSERT_TRUE(RFQueryMode::of(*instance).Toggle());
    EXPECT_EQ(report().RowCount(), 2);
    EXPECT_EQ(report().RetrieveMore(true), 1);
    EXPECT_EQ(rows(), "1\n2\n3\n4\n5\n");
}

} // namespace
