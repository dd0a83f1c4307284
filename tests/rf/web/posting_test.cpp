// What a posted context may do to the rows, whoever wrote it.
#include "rf/engine/definition/table/table.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/engine/rows/store/items.h"
#include "rf/output/web/posts/post_names.h"
#include "tests/rf/web/web_report.h"
#include "tests/support/test_database.h"

#include <random>
#include <regex>

namespace {

// The form in which rows() gives the primary rows: id, name, pay and rank with commas between
// them, and a bar between rows. A null leaves its place empty.
constexpr char kUnchanged[] = "1,Ann,10,1|2,shut,20,1|3,Cy,30,1";

// Rows come and go by the page's own buttons.
const std::string kEdited = std::string(kPeople) + R"x(
    button(band=header text="Delete" action="10" x="100" y="0" width="50" height="18")
    button(band=header text="Add" action="11" x="150" y="0" width="50" height="18")
    button(band=header text="Save" action="13" x="200" y="0" width="50" height="18"))x";

TEST(PostedChanges, DoOnlyWhatThePageAllowed) {
    // Both fields of the row with id 2 are closed. A row in which a visitor may change nothing
    // cannot be deleted either, neither by the button nor by a change in the context.
    constexpr char kLocked[] = "name.protect='0~tif(id = 2, 1, 0)' pay.protect='0~tif(id = 2, 1, 0)'";
    // A change names its row by number and by key, and the key decides: number 0 with key 3
    // changes Cy. An item is its column, a mark for null and a quoted value, so (3 1 ) empties
    // pay. In a value ~' is a quote and ~060 the character with the decimal code 60.
    const struct {
        // Pay cannot be changed alone while the name is shut. It can when the same change opens
        // the name, in whichever order the two items come, and also when the same change shuts it.
        // One item given twice in a change is refused as a whole, but of two changes to one row
        // the first stays and the second is refused.
        const char *action, *changes;
        // Without an action 0 means that all was done, and an action that worked gives 1 here.
        // What the page did not allow or what is badly written gives -5, and what was allowed but
        // could not be done gives -1, such as a row that is not there.
        int result;
        // A null pointer means that the rows are not compared, which is for cases that turn the
        // query mode on or try it.
        const char *rows = kUnchanged, *request = "";
    } cases[] = {
        {"", "(ModifyRow 0 ((1 0 '3')) ((2 0 'O~'N~060')(3 1 )))", 0, "1,Ann,10,1|2,shut,20,1|3,O'N<,,1"},
        {"", "(ModifyRow 1 ((1 0 '2')) ((3 0 '99')))", -5},
        {"", "(ModifyRow 2 ((1 0 '3')) ((3 0 '1')))(ModifyRow 2 ((1 0 '3')) ((3 0 '2')))", -5,
         "1,Ann,10,1|2,shut,20,1|3,Cy,1,1"},
        {"", "(ModifyRow 2 ((1 0 '3')) ((3 0 '1')(3 0 '2')))", -5},
        {"", "(ModifyRow 1 ((1 0 '2')) ((3 0 '99')(2 0 'open')))", 0, "1,Ann,10,1|2,open,99,1|3,Cy,30,1"},
        {"", "(ModifyRow 0 ((1 0 '1')) ((2 0 'shut')(3 0 '99')))", 0, "1,shut,99,1|2,shut,20,1|3,Cy,30,1"},
        {"", "(ModifyRow 0 ((1 0 '1')) ((1 0 '9')))", -5},
        {"", "(ModifyRow 0 ((1 0 '1')) ((4 0 '9')))", -5},
        {"", "(ModifyRow 0 ((1 0 '1')) ((4 0 '9')))", 0, "1,Ann,10,9|2,shut,20,1|3,Cy,30,1",
         "rowframe.htmlgen.clientscriptable='1'"},
        {"", "(ModifyRow 0 ((1 0 '1')) ((2 0 'x')))", -5, kUnchanged, "rowframe.readonly=yes"},
        {"", "(ModifyRow 0 ((1 0 '1')) ((2 0 'x')))", -5, kUnchanged,
         "name.editmask.mask='!!!' name.editmask.readonly=yes"},
        {"DeleteRow", "(Row 0)", -5, kUnchanged, "rowframe.readonly=yes"},
        {"DeleteRow", "(Row 1 (((1 0 '2'))))", -5, kUnchanged, kLocked},
        {"", "(DeleteRow ((1 0 '2')))", -5, kUnchanged, kLocked},
        {"", "(ModifyRow 1 ((1 0 '2')) ((2 0 'x')))", -5, kUnchanged, kLocked},
        {"DeleteRow", "(Row 2 (((1 0 '3'))))", 1, "1,Ann,10,1|2,shut,20,1", kLocked},
        {"", "(ModifyRow 0 ((1 0 '1')) ((3 0 'many')))", -5},
        {"", "(ModifyRow 0 ((1 0 '1')) ((3 0 '1.7')))", -5},
        {"", "(ModifyRow 0 ((1 0 '1.7')) ((3 0 '1')))", -5},
        {"", "(ModifyRow 0 ((1 0 '1')) ((3 0 '7.0')))", 0, "1,Ann,7,1|2,shut,20,1|3,Cy,30,1"},
        {"", "(ModifyRow 0 ((1 0 '1')) ((2 0 'far too long')))", -5},
        {"", "(ModifyRow 0 ((1 0 '1')) ((77 0 '1')))", -5},
        {"", "(ModifyRow 0 ((0 0 '1')) ((2 0 'x')))", -5},
        {"", "(ModifyRow 0 ((1 0 '1 or 1=1')) ((2 0 'x')))", -5},
        {"", "(ModifyRow 0 ((1 0 '4')) ((2 0 'x')))", -1},
        {"", "(ModifyRow 0 ((1 1 )) ((2 0 'x')))", -1},
        {"", "(ModifyRow 0 ((1 0 '1')))", -5},
        {"", "(UnModifyRow 0)", -5},
        {"", "(DeleteRow ())", -1},
        {"", "(DeleteRow ((1 0 '1')))(DeleteRow ((1 0 '3')))", 0, "2,shut,20,1"},
        {"", "(InsertRow 1 ((2 0 'New')(3 1 )))(ModifyRow 2 ((1 0 '3')) ((3 0 '7')))", 0,
         "1,Ann,10,1|,New,,|2,shut,20,1|3,Cy,7,1"},
        {"deleterow", "(Row 0 (((1 0 '3'))))", 1, "1,Ann,10,1|2,shut,20,1"},
        {"DeleteRow", "(Row 0 (((1 0 '4'))))", -1},
        {"DeleteRow", "(Row 2147483647)", -1},
        {"", "(PageNext)(CurrentRow 99999999999)(CurrentCol 99)", 0},
        {"", "(PageNext 3)", -5},
        {"CurrentRow", "", -5},
        {"Sort", "(SortString 'pay D')", 1, "3,Cy,30,1|2,shut,20,1|1,Ann,10,1"},
        {"Sort", "(SortString 'nothing D')", -1},
        {"Sort", "(SortString 'if(describe(~'rowframe.syntax~') > ~'a~', pay, -pay) D')", -5},
        {"Sort", "(SortString 'profileint(~'f~', ~'s~', ~'k~', 1) * pay D')", -5},
        {"Sort", "(SortString '-pay D')", -5},
        {"Sort", "(SortString 'sum(pay for all) D')", -5},
        {"", "(Query 0 () ((3 0 '> x')))", -5, nullptr},
        {"QueryModeOn", "", -5},
        {"QuerySortOn", "", -5},
        {"QueryModeOn", "", 0, nullptr, "rowframe.htmlgen.querymoderendering=yes"},
    };
    for (const auto& each : cases) {
        WebReport report(kEdited, each.request);
        // The context starts with the first row shown and the number 7 of the page, followed by
        // the changes. A new report for each case keeps one case from reaching the rows of the
        // next.
        EXPECT_EQ(report.post(each.action, std::string("(htmlrf 0)(7 )(") + each.changes + ")"), each.result)
            << each.changes;
        if (each.rows) {
            EXPECT_EQ(report.rows(), each.rows) << each.changes;
        }
    }
}

// As in a window.
TEST(PostedOrder, KeepsGroupsTogetherAndSortsByWhatIsRead) {
    // Boats are stored as numbers and shown as names, with 1 for Swan, 2 for Duck and 3 for Gull.
    // Sorting by number and by name therefore give different orders.
    constexpr char kFleet[] = R"x(release 25; rowframe(units=1 htmlrf=yes) detail(height=20)
        table(column=(type=char(2) name=land dbname="land") column=(type=long name=boat dbname="boat" values="Swan	1/Duck	2/Gull	3/")
              column=(type=long key=yes name=id dbname="id"))
        group(level=1 header.height=20 trailer.height=0 by=("land"))
        column(band=detail id=2 radiobuttons.columns=3 x="0" y="0" width="90" height="18")
        data("DE", 1, 10, "DE", 2, 20, "FR", 3, 30, "FR", 1, 40, "FR", 2, 50))x";
    // This groups by an expression in place of a column. The first letters are D and F, so the
    // groups are the same two and the result must be too.
    const std::string byLetter = std::regex_replace(kFleet, std::regex("by=.\"land\""), "by=(\"left(land, 1)\"");
    // For boat A the names in FR run Duck, Gull, Swan, which is 2, 3, 1 in the rows. Sorting by id
    // keeps DE before FR, though the highest ids are in FR. Only the case that names land itself
    // turns the groups round.
    const std::tuple<std::string, const char*, const char*> kOrders[] = {
        {kFleet, "boat A", "DE,2,20|DE,1,10|FR,2,50|FR,3,30|FR,1,40"},
        {kFleet, "id D", "DE,2,20|DE,1,10|FR,2,50|FR,1,40|FR,3,30"},
        {kFleet, "land D, boat D", "FR,1,40|FR,3,30|FR,2,50|DE,1,10|DE,2,20"},
        {byLetter, "id D", "DE,2,20|DE,1,10|FR,2,50|FR,1,40|FR,3,30"},
    };
    for (const auto& [definition, keys, rows] : kOrders) {
        WebReport report(definition, "rowframe.htmlgen.pagesize=2");
        report.page();
        // The report goes to its last page first. Otherwise its first row would be 0 before
        // sorting as well, and the check below would prove nothing.
        EXPECT_EQ(report.post("PageLast", report.context() + "()"), 0);
        EXPECT_EQ(report.post("Sort", report.context() + "((SortString '" + keys + "'))"), 1) << keys;
        EXPECT_EQ(report.rows(), rows) << keys;
        EXPECT_EQ(RFWebGenState::of(*report.instance).firstRow, 0) << "a new order begins with its first row";
        report.page();
        // This report has the rows in the order of the definition. It learns the order from the
        // context alone, since nothing else passes between the two.
        WebReport later(definition, "rowframe.htmlgen.pagesize=2");
        EXPECT_EQ(later.post("", report.context() + "()"), 0);
        EXPECT_EQ(later.rows(), rows) << keys << ", for a host that has started anew";
    }
}

// Many servers number rows with more digits than a double holds. The page was made before the rows moved.
TEST(PostedChanges, FindRowsByLongNumbers) {
    // The two keys differ by 1 in the nineteenth digit. As doubles both would be the same number,
    // and a change could land in the wrong row.
    WebReport report(R"x(release 25; rowframe(units=1 htmlrf=yes) detail(height=20)
        table(column=(type=decimal(0) key=yes name=id dbname="id") column=(type=char(8) update=yes name=name dbname="name")
              retrieve="select * from t" update="t")
        column(band=detail id=2 tabsequence=10 x="0" y="0" width="90" height="18")
        data(1234567890123456789, "a", 1234567890123456790, "b"))x");
    // Row 5 does not exist, and the changes come in the opposite order to the rows, so that
    // nothing but the key can find them.
    EXPECT_EQ(report.post("", "(htmlrf 0)(7 )((ModifyRow 5 ((1 0 '1234567890123456790')) ((2 0 'y')))"
                              "(ModifyRow 5 ((1 0 '1234567890123456789')) ((2 0 'x'))))"),
              0);
    EXPECT_EQ(report.rows(), "1234567890123456789,x|1234567890123456790,y");
}

// A rule that does not compile protects nothing.
TEST(Page, TellsWhatIsWrongWithItsDefinition) {
    // The log takes a plain function, so the lambda can capture nothing and has to write to
    // something static.
    static std::vector<std::string> told;
    rfInitLog([](int32_t, const char16_t* text) { told.push_back(ShrToUtf8(text)); });
    for (const char* const answer : {"rowframe.data.html", "rowframe.data.htmltable"}) {
        told.clear();
        // The rule misspells name. The page is still made, and the log must name the column that
        // was probably meant.
        WebReport report(std::string(kPeople) + "text(band=detail text=\"x\" visible=\"1~tif(nmae = 'Ann', 1, 0)\" "
                                                "x=\"0\" y=\"0\" width=\"9\" height=\"9\")");
        report.ask(answer);
        EXPECT_THAT(told, testing::Contains(testing::HasSubstr("did you mean \"name\"?"))) << answer;
    }
    // The log is given back, or later tests would go on adding to this list.
    rfInitLog(nullptr);
}

TEST(PostedHistory, BringsAFreshReportToTheSameRows) {
    WebReport first(kPeople);
    RFColumnTable& table = *first.instance->columns;
    // The place is given as buffer, row and column, with 0 for the primary buffer and rows and
    // columns counted from 1.
    rfTableSetItemTyped(table, {0, 1, 1}, RFValueView::ofLong(11)); // a key, and no user could
    rfTableSetItemTyped(table, {0, 2, 4}, RFValueView::ofLong(0));
    first.instance->report->DeleteRow(3);
    // Inserting at 1 puts a row in front and inserting at 0 puts one at the end. With the third
    // row deleted before, four remain: new, 11, 2, new.
    first.instance->report->InsertRow(1);
    first.instance->report->InsertRow(0);
    rfTableSetItemTyped(table, {0, 4, 3}, RFValueView(RFValueType::longInteger));
    // The line break, the tilde and the quote all have a meaning of their own in a context and
    // must come back as they were.
    rfTableSetItemTyped(table, {0, 4, 2}, RFValueView::ofText(u"a\r\n~\"b"));
    first.page();
    // A new row has no key yet. The null key in the change says so, and the row is then found by
    // its number, 3 counted from 0, which is the one at the end.
    const std::string context = first.context(), changes = "((ModifyRow 3 ((1 1 )) ((3 0 '8'))))";

    WebReport fresh(kPeople);
    EXPECT_EQ(fresh.post("", context), 0);
    EXPECT_EQ(fresh.rows(), first.rows());
    // What stands before the deletions differs from report to report. From there on the two
    // contexts must be alike, so the history can be handed on any number of times.
    EXPECT_EQ(fresh.context().substr(fresh.context().find("(Del")), context.substr(context.find("(Del")));

    // The report that made the page knows its history, also after it was saved as a table.
    first.ask("rowframe.data.htmltable");
    WebReport other(kPeople);
    // The first report has all these changes already and must not insert its rows a second time.
    // The other has none and needs them before the new change can find row 3. Both end with the
    // same four rows.
    EXPECT_EQ(first.post("", context + changes), 0);
    EXPECT_EQ(other.post("", context + changes), 0);
    EXPECT_EQ(first.instance->report->RowCount(), 4);
    EXPECT_EQ(other.rows(), first.rows());

    // With this property the history in a context is ignored. That is no failure, and the post
    // still gives 0.
    WebReport distrustful(kPeople, "rowframe.htmlgen.disabledatacontext=yes");
    EXPECT_EQ(distrustful.post("", context), 0);
    EXPECT_EQ(distrustful.rows(), kUnchanged);
}

// Somebody has the page in two tabs, or goes back to it. A host that reads the rows anew wants its changes back,
// though.
TEST(PostedHistory, IsNotBroughtAgainByAnOlderPage) {
    TestDatabase database(TestDatabaseKind::sqlite);
    database.run(u"create table people (id integer primary key, name text, pay integer, rank integer);"
                 u"insert into people values (1, 'Ann', 10, 1)");
    const auto transaction = database.connect();
    WebReport page(kEdited);
    RFRowframe& report = *page.instance->report;
    report.SetTransaction(transaction.get());
    ASSERT_EQ(report.Retrieve(), 1);
    page.page();
    // The change to pay is made before the action, and the action returns the number of the row it
    // added.
    ASSERT_EQ(page.post("AppendRow", page.context() + "((ModifyRow 0 ((1 0 '1')) ((3 0 '11'))))"), 2);
    page.page();
    // Another page is made right after this context is taken, so the post below comes from a page
    // that is no longer the latest.
    const std::string older = page.context() + "((ModifyRow 1 ((1 1 )) ((2 0 'Eve'))))";
    page.page();
    EXPECT_EQ(page.post("", older), 0);
    EXPECT_EQ(page.rows(), "1,Ann,11,1|,Eve,5,");
    page.page();
    const std::string newer = page.context();
    // Retrieving again throws away the unsaved changes and leaves the one row of the database. The
    // same kind of context must now bring back both the pay of 11 and the new row.
    ASSERT_EQ(report.Retrieve(), 1);
    EXPECT_EQ(page.post("", newer), 0);
    EXPECT_EQ(page.rows(), "1,Ann,11,1|,Eve,5,");
    page.page();
    // This page still knows Eve as a row without a key. Once the update has saved her, a change
    // with a null key has no row to go to, and the pay of 6 reaches neither her nor the database.
    const std::string last = page.context() + "((ModifyRow 1 ((1 1 )) ((3 0 '6'))))";
    EXPECT_EQ(page.post("Update", page.context()), 1);
    page.page();
    EXPECT_EQ(page.post("Update", last), -1) << "the row has a key by now";
    EXPECT_EQ(database.query(u"select name, pay from people"), "Ann|11\nEve|5\n");
    report.SetTransaction(nullptr);
}

// Each post is answered by a report that is loaded anew, and has what others saved since the page was made.
TEST(PostedHistory, OverwritesNothingThatOthersHaveSaved) {
    // The first member is the value for updatewhere. With 0 a change of Ann is never a conflict.
    // With 1 it is one even if another item was changed, and with 2 only if both touched the same
    // item. Cy, whom nobody else has changed, can be changed or deleted under 1.
    const struct {
        const char *where, *action, *changes;
        int result;
    } cases[] = {
        {"0", "", "(ModifyRow 0 ((1 0 '1')) ((3 0 '7')))", 0}, {"1", "", "(ModifyRow 0 ((1 0 '1')) ((2 0 'x')))", -1},
        {"1", "", "(ModifyRow 2 ((1 0 '3')) ((2 0 'x')))", 0}, {"1", "", "(DeleteRow ((1 0 '1')))", -1},
        {"1", "DeleteRow", "(Row 0 (((1 0 '1'))))", -1},       {"1", "DeleteRow", "(Row 2 (((1 0 '3'))))", 1},
        {"2", "", "(ModifyRow 0 ((1 0 '1')) ((2 0 'x')))", 0}, {"2", "", "(ModifyRow 0 ((1 0 '1')) ((3 0 '7')))", -1},
    };
    for (const auto& each : cases) {
        const auto replaced = [](std::string text, std::string_view from, const std::string& to) {
            // If the text to be replaced is missing, find gives npos and replace throws, so a
            // changed definition cannot make the test pass unnoticed.
            return text.replace(text.find(from), from.size(), to);
        };
        const std::string shown =
            replaced(kEdited, "update=\"people\"", std::string("update=\"people\" updatewhere=") + each.where);
        // This is what others saved: the pay of Ann is 11 where the page showed 10.
        const std::string saved = replaced(shown, "\"Ann\", 10", "\"Ann\", 11");
        // The page comes from first. The report next still has the old rows, while last and late
        // are loaded with the saved ones.
        WebReport first(shown), next(shown), last(saved), late(saved);
        first.page();
        const std::string post = first.context() + "(" + each.changes + ")";
        // With the old rows there is no conflict, so each case must succeed, with 1 if it has an
        // action and 0 if not.
        EXPECT_EQ(next.post(each.action, post), std::max(each.result, *each.action ? 1 : 0)) << each.changes;
        EXPECT_EQ(last.post(each.action, post), each.result) << each.where << each.changes;
        next.page(); // the change waits to be saved, and goes to yet another report
        // This post has no action, so a change that succeeds gives 0 and not 1. A conflict stays
        // -1, although the change arrives as history and not as something newly typed.
        EXPECT_EQ(late.post("", next.context()), std::min(each.result, 0)) << each.where << each.changes;
    }
}

// What cannot be done in one row is told, with what was typed there. All others keep theirs.
TEST(PostedHistory, LosesOnlyTheRowsInWhichOthersWereFaster) {
    // Builds the same definition with other rows. The bracket that ends the data is not replaced,
    // so the rows are handed in without one.
    const auto people = [](const std::string& rows) {
        std::string text = kEdited;
        text.insert(text.find("update=\"people\""), "updatewhere=1 ");
        const size_t data = text.find("data(");
        return text.replace(data, text.find(')', data) - data, "data(" + rows);
    };
    WebReport first(people(R"(1, "Ann", 10, 1, 3, "Cy", 30, 1, 4, "Di", 40, 1, 5, "Ed", 50, 1)"));
    first.page();
    // Four rows are changed, and the cursor stands in the last of them. Its key 5 goes along,
    // since its number may mean another row by the time of the post.
    const std::string post = first.context() +
                             "((ModifyRow 0 ((1 0 '1')) ((2 0 'Amy')))(ModifyRow 1 ((1 0 '3')) ((3 0 '33')))"
                             "(ModifyRow 2 ((1 0 '4')) ((2 0 'Dan')(3 0 '44')))(ModifyRow 3 ((1 0 '5')) ((3 0 '55')))"
                             "(CurrentRow 3)(CurrentCol 3)(CurrentKey 3 ((1 0 '5'))))";
    // Abe is new at the front, the pay of Cy is 31 now, and Di has gone. Numbers from the page no
    // longer fit in the middle, and the changes have to go by key.
    WebReport now(people(R"(0, "Abe", 1, 1, 1, "Ann", 10, 1, 3, "Cy", 31, 1, 5, "Ed", 50, 1)"));
    // The result tells of the two lost changes, though those for Ann and Ed were made.
    EXPECT_EQ(now.post("Sort", post), -1);
    EXPECT_EQ(ShrToUtf8(rfGetFailure()),
              "\"3 Cy\" has been changed by somebody else since the page was made. What you typed there is not saved: "
              "Pay 33.\n"
              "\"4\" has gone since the page was made. What you typed there is not saved: Name Dan, Pay 44.");
    EXPECT_EQ(now.rows(), "0,Abe,1,1|1,Amy,10,1|3,Cy,31,1|5,Ed,55,1");
    // Di has gone and Abe has come before her, so Ed is again in row 3. The page gets the pair of
    // old and new number to put the cursor back.
    EXPECT_THAT(now.page(), testing::HasSubstr(".found = new Map([[3,3]]);"));
}

// A page keeps its changes for as long as somebody likes, and the office goes on meanwhile.
TEST(PostedHistory, IsJudgedByTheRowsAsTheyAreNow) {
    // The column paid rules everything here. With 0 a bill can be changed and deleted, with 1 its
    // price is closed and its button off, and with 2 the filter hides it.
    const auto bills = [](const char* rows) {
        return R"x(release 25; rowframe(units=1 htmlrf=yes) detail(height=20)
            table(column=(type=long key=yes update=yes name=id dbname="id") column=(type=long update=yes name=price dbname="price")
                  column=(type=long name=paid dbname="paid") column=(type=long update=yes name=seen dbname="seen")
                  retrieve="select * from bills" update="bills" filter="paid < 2")
            column(band=detail id=1 x="0" y="0" width="90" height="18")
            column(band=detail id=2 tabsequence=10 protect="0	if(paid = 1, 1, 0)" x="100" y="0" width="90" height="18")
            button(band=detail text="Delete" action="10" enabled="1	if(paid = 0, 1, 0)" x="200" y="0" width="50" height="18")
            data()x" +
               std::string(rows) + ")";
    };
    // When the page is made all three bills are unpaid, so each change is allowed at that time.
    constexpr char kThen[] = "1, 10, 0, 0, 2, 20, 0, 0, 3, 30, 0, 0";
    const struct {
        const char* changes; // of the visitor
        // In the third case the host's value goes into a bill that has been paid meanwhile. It
        // must arrive, since the rules for visitors do not bind the host.
        bool isHosts;        // it sets the last column of the first row
        const char *now, *rows, *reason = "";
    } cases[] = {
        {"(ModifyRow 0 ((1 0 '1')) ((2 0 '900')))", true, kThen, "1,900,0,7|2,20,0,0|3,30,0,0"},
        {"(ModifyRow 0 ((1 0 '1')) ((2 0 '900')))", true, "1, 10, 1, 0, 2, 20, 0, 0", "1,10,1,0|2,20,0,0",
         "\"1 10\" cannot be changed there any more. What you typed there is not saved: Price 900."},
        {"(ModifyRow 1 ((1 0 '2')) ((2 0 '900')))", true, "1, 10, 1, 0, 2, 20, 0, 0", "1,10,1,7|2,900,0,0"},
        {"(ModifyRow 0 ((1 0 '1')) ((2 0 '900')))", false, "1, 10, 2, 0, 2, 20, 0, 0", "2,20,0,0",
         "\"1\" has gone since the page was made. What you typed there is not saved: Price 900."},
        {"(DeleteRow ((1 0 '1')))", false, kThen, "2,20,0,0|3,30,0,0"},
        {"(DeleteRow ((1 0 '1')))", false, "1, 10, 1, 0, 2, 20, 0, 0", "1,10,1,0|2,20,0,0",
         "\"1 10\" cannot be deleted any more."},
        {"(DeleteRow ((1 0 '1')))", false, "1, 10, 2, 0, 2, 20, 0, 0", "2,20,0,0", "\"1\" cannot be deleted any more."},
    };
    for (const auto& each : cases) {
        WebReport then(bills(kThen));
        ASSERT_EQ(then.post("", std::string("(htmlrf 0)(7 )(") + each.changes + ")"), 0);
        // The host writes after the visitor's post, so both changes travel in one context.
        if (each.isHosts)
            rfTableSetItemTyped(*then.instance->columns, {0, 1, 4}, RFValueView::ofLong(7));
        const std::string page = then.context(),
                          unsealed = std::regex_replace(page, std::regex("\\(Seal '[^']*'\\)"), "");
        // A visitor's change is judged by the rows of today and needs no seal for that. With it or
        // without it the result, the reason and the rows must be the same.
        for (const std::string& context : {page, unsealed}) {
            if (each.isHosts && context == unsealed)
                continue; // what the host has set needs the seal
            WebReport now(bills(each.now));
            EXPECT_EQ(now.post("", context) == 0, !*each.reason) << context << each.now;
            EXPECT_EQ(ShrToUtf8(rfGetFailure()), each.reason);
            EXPECT_EQ(now.rows(), each.rows) << context << each.now;
            // A bill that is hidden by now must not take the change silently, or the next update
            // would save it without anybody seeing it.
            const RFDataBuffer& hidden = now.instance->columns->filtered;
            EXPECT_TRUE(hidden.rowCount() == 0 || !hidden.row(0).isModified());
        }
    }
}

TEST(PostedHistory, FindsFilteredRowsAndKeysOfEveryType) {
    // The two rows differ in their keys by one microsecond only, and the filter hides the second
    // one. A key that loses digits on its way through the context would find the wrong row.
    constexpr char kTypes[] = R"(release 25; rowframe(htmlrf=yes) table(column=(type=datetime key=yes name=w dbname="w")
        column=(type=real key=yes name=r dbname="r") column=(type=decimal(2) key=yes name=m dbname="m")
        column=(type=number key=yes name=x dbname="x") column=(type=time key=yes name=t dbname="t")
        column=(type=long name=n dbname="n") filter="n > 1")
        data(2024-01-31 10:20:30.000123, 0.1, 1.5, 0.1, 01:02:03, 2, 2024-01-31 10:20:30.000124, 0.1, 1.5, 0.1, 01:02:03, 1))";
    WebReport first(kTypes), fresh(kTypes);
    // Buffer 2 holds the filtered rows. The value -4 does not pass the filter either, so the row
    // stays where it is.
    ASSERT_EQ(rfTableSetItemTyped(*first.instance->columns, {2, 1, 6}, RFValueView::ofLong(-4)), RFItemResult::done);
    EXPECT_EQ(fresh.post("", first.context()), 0);
    EXPECT_EQ(fresh.instance->columns->filtered.item(0, 6).longInteger, -4);
    // The visible row has nearly the same key and must keep its value.
    EXPECT_EQ(fresh.instance->columns->primary.item(0, 6).longInteger, 2);
}

TEST(PostedActions, TurnPagesWithinTheRows) {
    const struct {
        const char *action, *context;
        // The last page starts where it is still full: with three rows and two to a page that is
        // row 1. Going forward from 2 stays at 2, as nothing follows, and 99 and -7 are brought
        // back to rows that exist. Adding a row makes four, so the last full page then starts at
        // 2.
        int firstRow;
    } cases[] = {{"PageNext", "(htmlrf 0)", 2},  {"PageNext", "(htmlrf 2)", 2}, {"PageLast", "(htmlrf 0)", 1},
                 {"PagePrior", "(htmlrf 1)", 0}, {"", "(htmlrf 99)", 2},        {"", "(htmlrf -7)", 0},
                 {"AppendRow", "(htmlrf 0)", 2}, {"PageFirst", "(_a 2)", 0}};
    for (const auto& each : cases) {
        WebReport report(kEdited, "rowframe.htmlgen.pagesize='2'");
        EXPECT_GE(report.post(each.action, each.context), 0) << each.context;
        // The script gets the first row as its first argument, so the page itself shows where the
        // report stands.
        EXPECT_THAT(report.page(), testing::HasSubstr("htmlrf.complete(" + std::to_string(each.firstRow) + ","))
            << each.action << each.context;
    }
}

TEST(PostedActions, AskTheHostWhoMayRefuseOrEndTheReport) {
    WebReport report(kEdited);
    // All bits are set so that the handler hears of every event this mask covers.
    report.instance->events.mask2 = UINT32_MAX;
    report.instance->events.handler = [](RFInstance& instance, RFEventCode code) {
        // An answer of 1 refuses the action. The host compares with one spelling, so the name must
        // reach it as AppendRow however it was posted.
        instance.events.answer = int(code) == 3072 && instance.events.arguments[0].text == u"AppendRow";
    };
    // Were the posted spelling handed on as it is, the last two would slip past the host's
    // comparison and add a row.
    for (const char* const action : {"AppendRow", "APPENDROW", "appendRow"})
        EXPECT_EQ(report.post(action, ""), -4) << action;
    EXPECT_EQ(report.rows(), kUnchanged);
    // The handler destroys the report while its post is still running. Whatever comes after the
    // event must not touch the instance again, and the post answers that it failed.
    report.instance->events.handler = [&](RFInstance&, RFEventCode) { report.instance.reset(); };
    EXPECT_EQ(report.post("AppendRow", "(htmlrf 0)(7 )((InsertRow 0 ())(CurrentRow 2))"), RF_FAILED);
}

// Whatever the browser has checked. Nobody can fill in an item without a field.
TEST(PostedActions, SaveNoRowWithoutWhatItNeeds) {
    TestDatabase database(TestDatabaseKind::sqlite);
    database.run(u"create table people (id integer primary key, name text, pay integer, rank integer);"
                 u"insert into people values (1, 'Ann', 10, null), (2, 'Bob', 20, null)");
    const auto transaction = database.connect();
    WebReport page(kEdited, "name.edit.required=yes pay.edit.required=yes");
    // The rank is required too and null in both rows, but it has no tab order and so no field. It
    // must not stop the saving.
    page.modify("create column(band=detail id=4 name=r x='0' y='0' height='9' width='9' edit.required=yes)");
    RFRowframe& report = *page.instance->report;
    report.SetTransaction(transaction.get());
    ASSERT_EQ(report.Retrieve(), 2);
    // An empty text and a null both count as missing.
    for (const char* empty : {"(2 0 '')", "(2 1 )"}) {
        const std::string changes = "(ModifyRow 0 ((1 0 '1')) ((3 0 '11')))(ModifyRow 1 ((1 0 '2')) ((3 0 '22')";
        EXPECT_EQ(page.post("Update", "(htmlrf 0)(7 )(" + changes + empty + ")))"), -1);
        EXPECT_EQ(std::u16string_view(rfGetFailure()), u"Value required for this item.");
        // The refused post still leaves its changes in the report, so that nobody has to type them
        // again. The page names column 2 as the one to fill in.
        EXPECT_EQ(page.rows(), "1,Ann,11,|2,,22,");
        EXPECT_THAT(page.page(), testing::HasSubstr("htmlrf.missingColumn = 2;"));
        // The sum is still 10 + 20, so not even the first row was saved, though nothing was
        // missing there.
        EXPECT_EQ(database.query(u"select sum(pay) from people"), "30\n");
    }
    // This post brings the name alone. The pays of 11 and 22 have waited in the report since the
    // posts before.
    EXPECT_EQ(page.post("Update", "(htmlrf 0)(7 )((ModifyRow 1 ((1 0 '2')) ((2 0 'Eve'))))"), 1);
    EXPECT_THAT(page.page(), testing::Not(testing::HasSubstr("htmlrf.missingColumn")));
    EXPECT_EQ(page.rows(), "1,Ann,11,|2,Eve,22,");
    report.SetTransaction(nullptr);
}

// Databases give rows as they find them, and that may change with what is saved.
TEST(PostedActions, LeaveASavedRowWhereItStoodUnlessItsSelectHasAnOrder) {
    for (const auto& [order, rows] :
         {std::pair{"", "1,Ann,99,1|2,Bob,20,1|3,Cy,30,1"}, {" order by pay", "2,Bob,20,1|3,Cy,30,1|1,Ann,99,1"}}) {
        TestDatabase database(TestDatabaseKind::sqlite);
        // The index holds all that the select needs, so SQLite can read from it and give the rows
        // in the order of pay. With a pay of 99 Ann would come last without any order being asked
        // for.
        database.run(u"create table people (id integer primary key, name text, pay integer, rank integer);"
                     u"create index found_by on people (pay, name, rank);"
                     u"insert into people values (1, 'Ann', 10, 1), (2, 'Bob', 20, 1), (3, 'Cy', 30, 1)");
        const auto transaction = database.connect();
        WebReport page(kEdited, std::string("rowframe.table.select='select * from people where pay > 0") + order + "'");
        RFRowframe& report = *page.instance->report;
        report.SetTransaction(transaction.get());
        ASSERT_EQ(report.Retrieve(), 3);
        EXPECT_EQ(page.post("Update", "(htmlrf 0)(7 )((ModifyRow 0 ((1 0 '1')) ((3 0 '99'))))"), 1);
        // The rows are compared after the saving. With an order in the select Ann does move to the
        // end, as the order asks.
        EXPECT_EQ(page.rows(), rows);
        report.SetTransaction(nullptr);
    }
}

TEST(PostedActions, TellWhyACommitWasRefused) {
    TestDatabase database(TestDatabaseKind::sqlite);
    // The reference is deferred, so the database accepts the deletion itself and refuses only the
    // commit.
    database.run(u"create table people (id integer primary key, name text, pay integer, rank integer);"
                 u"create table bosses (id integer references people (id) deferrable initially deferred);"
                 u"insert into people values (1, 'Ann', 10, 1); insert into bosses values (1)");
    const auto transaction = database.connect();
    WebReport page(kEdited);
    RFRowframe& report = *page.instance->report;
    report.SetTransaction(transaction.get());
    ASSERT_EQ(report.Retrieve(), 1);
    report.DeleteRow(1);
    EXPECT_EQ(page.post("Update", "(htmlrf 0)"), -1);
    // The database's own words stay with the connection, for the host. The visitor gets the
    // sentence below.
    EXPECT_TRUE(report.table->connection.errorText == u"FOREIGN KEY constraint failed");
    EXPECT_EQ(ShrToUtf8(rfGetFailure()), "A rule of the database does not allow that. Nothing was saved.");
    report.SetTransaction(nullptr);
}

// Two people work on one table. Whatever cannot be saved is back in its place, with a reason, and keeps nothing else
// from being saved.
TEST(PostedActions, LetNoRefusedChangeStandInTheWayOfOthers) {
    // Puts all people into one line in the order of their ids, so the stored rows can be compared
    // as one text.
    constexpr char kAll[] = "select group_concat(id || name || pay, ' ') from (select * from people order by id)";
    // If somebody else has stored the same value or deleted the same row, there is nothing to
    // refuse, and the result is 1. In the fourth case the pay agrees and the name does not, so
    // only the name is reported.
    const struct {
        const char *changes, *others;
        int result;
        const char *stored, *reason = "";
    } cases[] = {
        {"(ModifyRow 0 ((1 0 '1')) ((3 0 '11')))", "update people set pay = 11 where id = 1", 1, "1Ann11 2Bob20 3Cy30"},
        {"(ModifyRow 0 ((1 0 '1')) ((3 0 '11')))(ModifyRow 1 ((1 0 '2')) ((3 0 '22')))",
         "update people set pay = 11 where id = 1", 1, "1Ann11 2Bob22 3Cy30"},
        {"(DeleteRow ((1 0 '2')))(ModifyRow 0 ((1 0 '1')) ((3 0 '11')))", "delete from people where id = 2", 1,
         "1Ann11 3Cy30"},
        {"(ModifyRow 0 ((1 0 '1')) ((2 0 'Amy')(3 0 '11')))(ModifyRow 1 ((1 0 '2')) ((3 0 '22')))",
         "update people set pay = 11 where id = 1", -1, "1Ann11 2Bob22 3Cy30",
         "\"1 Ann\" has been changed by somebody else since the page was made. What you typed there is not saved: Name "
         "Amy."},
        {"(ModifyRow 0 ((1 0 '1')) ((3 0 '11')))(ModifyRow 1 ((1 0 '2')) ((3 0 '22')))",
         "update people set rank = 2 where id = 1", -5, "1Ann10 2Bob22 3Cy30",
         "\"1 Ann\" cannot be changed there any more. What you typed there is not saved: Pay 11."},
        {"(DeleteRow ((1 0 '3')))(ModifyRow 1 ((1 0 '2')) ((3 0 '22')))(InsertRow 0 ((2 0 'Eve')(3 0 '5')))",
         "insert into bosses values (3)", -1, "1Ann10 2Bob22 3Cy30 4Eve5",
         "\"3 Cy\": Other records belong to it, so it cannot be deleted."},
    };
    for (const auto& each : cases) {
        TestDatabase database(TestDatabaseKind::sqlite);
        database.run(u"create table people (id integer primary key, name text, pay integer, rank integer);"
                     u"create table bosses (id integer references people (id));"
                     u"insert into people values (1, 'Ann', 10, 1), (2, 'Bob', 20, 1), (3, 'Cy', 30, 1)");
        const auto transaction = database.connect();
        // With updatewhere=1 a row is compared with what was read, but rank is not updated and so
        // is left out of that. A rank of 2 closes pay instead, which is why that case gives -5 and
        // not -1.
        WebReport page(kEdited, "rowframe.table.updatewhere=1 rank.update=no pay.protect='0~tif(rank > 1, 1, 0)'");
        page.instance->report->SetTransaction(transaction.get());
        ASSERT_EQ(page.instance->report->Retrieve(), 3);
        page.page();
        // This happens after the page was made and before it is posted, which is when somebody
        // else can get in between.
        database.run(ShrFromUtf8(each.others));
        EXPECT_EQ(page.post("Update", std::string("(htmlrf 0)(7 )(") + each.changes + ")"), each.result)
            << each.changes;
        EXPECT_EQ(ShrToUtf8(rfGetFailure()), each.reason);
        if (each.result < 0) {
            page.page();
            // The visitor saves once more without typing anything. That succeeds, because the
            // refused change is no longer in the report.
            EXPECT_EQ(page.post("Update", page.context()), 1) << "the rest";
        }
        EXPECT_EQ(database.query(ShrFromUtf8(kAll)), std::string(each.stored) + "\n") << each.changes;
        page.instance->report->SetTransaction(nullptr);
    }
}

TEST(PostedActions, SaveRowsThatNoSelectHasGiven) {
    TestDatabase database(TestDatabaseKind::sqlite);
    database.run(u"create table people (id integer primary key, name text, pay integer, rank integer);"
                 u"insert into people values (1, 'Ann', 10, 1)");
    const auto transaction = database.connect();
    // The rows here come from the definition, as nothing is retrieved. The select would not find
    // Ann with a pay of 10 or of 11, and yet her change has to be saved.
    WebReport page(kEdited, "rowframe.table.select='select * from people where pay > 50'");
    page.instance->report->SetTransaction(transaction.get());
    page.page();
    EXPECT_EQ(page.post("Update", page.context() + "((ModifyRow 0 ((1 0 '1')) ((3 0 '11'))))"), 1);
    EXPECT_EQ(database.query(u"select pay from people"), "11\n");
    page.instance->report->SetTransaction(nullptr);
}

TEST(PostedActions, SaveWhatTheHostSetsInRowsThatAreClosedForVisitors) {
    TestDatabase database(TestDatabaseKind::sqlite);
    database.run(u"create table people (id integer primary key, name text, pay integer, rank integer);"
                 u"insert into people values (1, 'Ann', 10, 1), (2, 'shut', 20, 1)");
    const auto transaction = database.connect();
    WebReport page(kEdited, "rowframe.table.updatewhere=1");
    page.instance->report->SetTransaction(transaction.get());
    ASSERT_EQ(page.instance->report->Retrieve(), 2);
    page.page();
    // Pay in a row named shut is closed for visitors. The host sets it directly, and it has to be
    // saved together with the visitor's change in the other row.
    rfTableSetItemTyped(*page.instance->columns, {0, 2, 3}, RFValueView::ofLong(99));
    EXPECT_EQ(page.post("Update", page.context() + "((ModifyRow 0 ((1 0 '1')) ((3 0 '11'))))"), 1);
    EXPECT_EQ(database.query(u"select group_concat(pay) from people"), "11,99\n");
    page.instance->report->SetTransaction(nullptr);
}

// The log does. What a trigger says is meant for people, though.
TEST(PostedActions, TellVisitorsNothingOfTheServer) {
    TestDatabase database(TestDatabaseKind::sqlite);
    // Each rule in this table can be broken by one change: a name that exists, a pay of 90 or
    // more, and a pay of null.
    database.run(
        u"create table people (id integer primary key, name text unique, pay integer not null check (pay < 90), "
        u"rank integer); insert into people values (1, 'Ann', 10, 1), (2, 'Bob', 20, 1)");
    const auto transaction = database.connect();
    ASSERT_TRUE(ShrDbExecuteImmediate(*transaction,
                                      u"create trigger no_zoe before update on people when new.name = 'Zoe' "
                                      u"begin select raise(abort, 'No Zoe, please'); end"));
    ASSERT_TRUE(ShrDbCommit(*transaction));
    WebReport page(kEdited);
    RFRowframe& report = *page.instance->report;
    report.SetTransaction(transaction.get());
    const auto reasonFor = [&](const char* change) {
        // Retrieving first clears the refused change of the case before, so each reason belongs to
        // one change.
        EXPECT_EQ(report.Retrieve(), 2);
        EXPECT_EQ(page.post("Update", std::string("(htmlrf 0)(7 )((ModifyRow 0 ((1 0 '1')) (") + change + ")))"), -1);
        return ShrToUtf8(rfGetFailure());
    };
    // The row is named with what was typed, hence 1 Bob for the row that was Ann.
    EXPECT_EQ(reasonFor("(2 0 'Bob')"), "\"1 Bob\": Another record has the same name. Nothing was saved.");
    EXPECT_EQ(reasonFor("(3 0 '99')"), "\"1 Ann\": pay breaks a rule of the database. Nothing was saved.");
    EXPECT_EQ(reasonFor("(3 1 )"), "\"1 Ann\": pay must not be empty. Nothing was saved.");
    // The words of the trigger are passed on as they are, between the name of the row and the note
    // that nothing was saved.
    EXPECT_EQ(reasonFor("(2 0 'Zoe')"), "\"1 Zoe\": No Zoe, please. Nothing was saved.");
    ASSERT_EQ(report.Retrieve(), 2);
    // With the table gone the retrieval fails on the server's side, and the visitor is told
    // neither the table nor the statement.
    database.run(u"drop table people");
    EXPECT_EQ(page.post("Retrieve", ""), -1);
    EXPECT_EQ(ShrToUtf8(rfGetFailure()), "The database could not do it.");
    report.SetTransaction(nullptr);
}

// It was ended before it answered, and somebody goes back to the page and saves once more: that of another process, or
// of a report that its host has given up since.
TEST(PostedActions, DoNotSaveANewRowThatAnotherReportHasSaved) {
    for (const bool isOfThisProcess : {false, true}) {
        TestDatabase database(TestDatabaseKind::sqlite);
        database.run(u"create table people (id integer primary key, name text, pay integer, rank integer);"
                     u"insert into people values (1, 'Ann', 10, 1)");
        const auto transaction = database.connect();
        // The new row stands in the history, inside the brackets of the page's number, as a report
        // that had not saved it yet would write it.
        std::string page = "(htmlrf 0)(7 (InsertRow 1 ((1 1 )(2 0 'Eve')(3 0 '5')(4 1 ))))";
        WebReport ended(kEdited), report(kEdited);
        if (isOfThisProcess) {
            ended.page();
            // The number 7 is replaced by that of the ended report, so the page now looks like one
            // made in this process.
            page.replace(page.find("(7"), 2, "(" + std::to_string(RFWebGenState::of(*ended.instance).generation));
        }
        // The first report saves Eve, and the table has two rows. The second gets the same page
        // and must not add a third.
        for (const auto& [host, result, count] : {std::tuple(&ended, 1, "2\n"), {&report, -1, "2\n"}}) {
            host->instance->report->SetTransaction(transaction.get());
            ASSERT_GT(host->instance->report->Retrieve(), 0);
            // The change is made in the new row before it is saved, so Eve is stored with 50 and
            // not with 5.
            EXPECT_EQ(host->post("Update", page + "((ModifyRow 1 ((1 1 )) ((3 0 '50'))))"), result);
            if (result < 0) {
                EXPECT_THAT(ShrToUtf8(rfGetFailure()), testing::HasSubstr("may have been saved before"));
            }
            EXPECT_EQ(database.query(u"select count(*) from people"), count);
        }
        // The row is refused but not lost. It is still in the page, and posting that page again
        // counts as a wish for a second Eve.
        EXPECT_THAT(report.page(), testing::HasSubstr("Eve"));
        EXPECT_EQ(report.post("Update", report.context()), 1) << "somebody has read that, and wants another one";
        EXPECT_EQ(database.query(u"select count(*) from people where name = 'Eve' and pay = 50"), "2\n");
        for (WebReport* const host : {&ended, &report})
            host->instance->report->SetTransaction(nullptr);
    }
}

// Somebody has changed what was saved, and sends it with the name of the first post and a new one. The browser offers
// again what came after the saved one.
TEST(PostedNames, OfWhatWasNotSavedAreNotToldAsSaved) {
    // A random name keeps this run from meeting one that was noted before. It has at most 32 bits
    // here, so adding 1 cannot overflow.
    const int64_t saved = std::random_device()(), later = saved + 1;
    RFPostNames::ofUser().noteSaved(std::array{saved});
    WebReport report(kEdited);
    // The new name stands first and the saved one after it.
    const std::string names = "(Post '" + std::to_string(later) + " " + std::to_string(saved) + "')";
    // The post is answered with 1, yet the new name must not be noted. If it were, the browser
    // would take the changed pay for saved and drop it.
    EXPECT_EQ(report.post("Update", "(htmlrf 0)(7 )(" + names + "(ModifyRow 0 ((1 0 '1')) ((3 0 '12'))))"), 1);
    EXPECT_TRUE(RFPostNames::ofUser().isSaved(saved));
    EXPECT_FALSE(RFPostNames::ofUser().isSaved(later));
}

TEST(PostedContext, CarriesTheStateOfATree) {
    // The number of the page comes last in the brackets, after the state of the tree, and must not
    // be taken for one of its nodes.
    const auto context = RFActionContext::Parse(u"(htmlrf 0)(xsl 1 2 (tree 3 5 8)(SelectNode node12) 7)");
    ASSERT_TRUE(context);
    EXPECT_THAT(context->posted.treeNodes, testing::ElementsAre(3, 5, 8));
    EXPECT_TRUE(context->posted.hasStyleSheet && context->posted.selectedNode == u"node12" && context->generation == 7);
}

} // namespace
