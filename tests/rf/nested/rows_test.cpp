// Where the rows of children come from, who works on them, and what happens when that fails.
#include "include/rowframe/design.h"
#include "include/rowframe/dialogs.h"
#include "include/rowframe/editing.h"
#include "include/rowframe/files.h"
#include "include/rowframe/storage.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/objects/nested/kept_connection.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/report/host/host_settings.h"
#include "rf/storage/library.h"
#include "rf/storage/report_file.h"
#include "runtime/settings.h"
#include "tests/rf/nested/family.h"

#include <fstream>
#include <thread>

namespace {

using NestedRows = Family;
using testing::ElementsAre, testing::HasSubstr, testing::IsEmpty;

const std::string kGrowing = "detail(height=16 height.autosize=yes) ";
const std::string kByRow = R"(nest_arguments=(("n")))";
const std::string kLines = "detail(height=16) ";
// Gives two rows that tell their parent: the parent row 2 gets 20 and 21. Most expected texts
// below follow from this, so a row under the wrong parent shows at once.
const std::string kTens = kLines + numbers("n BETWEEN :p * 10 AND :p * 10 + 1", true) + field("detail", "string(n)");
// Three parent rows with two child rows each, printed as 10 11 20 21 30 31. The parent has no text
// of its own.
const std::string kParent = kGrowing + numbers("n <= 3") + child("detail", "c", kByRow);
const std::string kComposite = kGrowing + R"(table(column=(type=char(1) name=a dbname="a") unbound="yes") )";

TEST_F(NestedRows, TheStatementIsReadAnsweredAndWritten) {
    define("c", kTens);
    // The second argument contains quotes escaped with a tilde, which have to survive reading,
    // answering and writing. No report h is defined, yet its object can be described and changed.
    open(kGrowing + numbers("n <= 3") +
         child("detail", "c", R"(nest_arguments=(("n") ("~"a~" + 'b'")) trail_footer=no moveable=1 criteria="> 2")") +
         child("header", "h"));
    const char16_t* const request =
        u"c.nest_arguments c.trail_footer c.moveable c.criteria c.type h.nest_arguments h.newpage";
    // One answer a line, in the order of the request. They are not all what was set:
    // trail_footer=no and moveable=1 are answered with yes and 0. The Modify before it reports no
    // error, but h.newpage stays no and the criteria stay "> 2".
    const std::string answer = "((\"n\"),(\"~\"a~\" + 'b'\"))\nyes\n0\n> 2\nreport\n?\nno";
    EXPECT_EQ(parent->modify(u"h.newpage=yes c.criteria=5"), "");
    EXPECT_EQ(parent->describe(request), answer);
    // Builds a second report from the written syntax and asks it the same, so whatever the writer
    // loses or escapes wrongly makes the answers differ.
    EXPECT_EQ(HostedReport(ShrFromUtf8(parent->describe(u"rowframe.syntax"))).describe(request), answer);
    // A report that cannot be found and a list without its closing parenthesis are both refused
    // with a message.
    EXPECT_NE(parent->modify(u"c.dataobject='missing'"), "");
    EXPECT_NE(parent->modify(u"c.nest_arguments=((\"n\")"), "");
    // One Modify works from left to right: h takes over the report c before the object c is
    // destroyed. The two share the name but are different things, so h keeps its child.
    EXPECT_EQ(parent->modify(u"h.dataobject='c' destroy c"), "");
    EXPECT_EQ(parent->describe(u"h.dataobject rowframe.nested"), "c\nyes");
    // As long as a nested report remains, the preview cannot be left and query mode cannot be
    // entered. Once destroy has removed the last one, the same statement may switch the preview
    // off.
    EXPECT_NE(parent->modify(u"rowframe.print.preview=no"), "");
    EXPECT_NE(parent->modify(u"rowframe.querymode=yes"), "");
    EXPECT_EQ(parent->modify(u"destroy h rowframe.print.preview=no"), "");
    EXPECT_EQ(parent->describe(u"rowframe.nested"), "no");
}

TEST_F(NestedRows, ArgumentsOfEveryTypeReachTheChild) {
    // Each case has the declared type, the expression for the argument, the child's text and what
    // is printed. With n = 1 the expression n / 4 arrives as 0.25. A number that cannot be
    // computed arrives as null and not as an error. The list "1, 7" fills the parentheses after IN
    // and brings two rows.
    const std::tuple<std::string, std::string, std::string, std::string> cases[] = {
        {"string", "'a' + n", "p", "a1"},
        {"number", "n / 4", "string(p)", "0.25"},
        {"decimal", "n + 0.5", "string(p, '0.0')", "1.5"},
        {"date", "2024-02-29", "string(p, 'yyyy-mm-dd')", "2024-02-29"},
        {"time", "13:45:00", "string(p, 'hh:mm')", "13:45"},
        {"datetime", "datetime(2024-02-29, 13:45:00)", "string(p, 'dd hh:mm')", "29 13:45"},
        {"number", "if(n = 0, 1, number('x') / 0)", "if(isNull(p), 'null', 'some')", "null"},
        {"numberlist", "n + ', 7'", "string(n)", "1 7"},
    };
    for (const auto& [type, given, shown, expected] : cases) {
        // The raw string opens the quotes of the statement and the text behind the condition
        // closes them. For a list the argument itself selects the rows; otherwise IN (1) gives
        // exactly one row to show the argument in.
        define("c", kLines + R"(table(column=(type=long name=n dbname="n") retrieve="SELECT n FROM t WHERE n IN )" +
                        (type == "numberlist" ? "(:p)" : "(1)") + "\" arguments=((\"p\", " + type + "))) " +
                        field("detail", shown));
        open(kGrowing + numbers("n = 1") + child("detail", "c", "nest_arguments=((\"" + given + "\"))"));
        EXPECT_EQ(retrieve(), 1) << type;
        EXPECT_EQ(printOf(*parent->instance).words(), expected) << type;
    }
    EXPECT_THAT(errors, IsEmpty());
}

TEST_F(NestedRows, CriteriaNameItemsOfTheParentAndStoredRowsServeEveryRow) {
    // Criteria belong to the columns that the child shows, so the child needs a real column object
    // here and not only a computed field.
    const std::string column =
        R"(column(band=detail id=1 x="0" y="0" width="50" height="16" alignment="0" font.height="-9") )";
    define("c", kLines + numbers("n < 5") + column);
    define("s", kLines + R"(table(column=(type=long name=n dbname="n") sort="n d") data(8, 9) )" + column);
    // The :n in the criteria is the item of the parent row. From the child's rows 1 to 4 the
    // parent 2 leaves 3 and 4, and the parent 3 leaves 4. The other child keeps its rows in the
    // definition, so it selects nothing and shows 9 and 8 under both.
    open(kGrowing + numbers("n IN (2, 3)") + child("detail", "c", R"(criteria="> :n")") +
         child("detail", "s", "slideup=allabove", 16));
    retrieve();
    EXPECT_EQ(printOf(*parent->instance).words(), "3 4 9 8 4 9 8");
    EXPECT_THAT(errors, IsEmpty());
}

TEST_F(NestedRows, CriteriaOfADefinitionMeanTheSameInEveryRegion) {
    // Under these settings a point would separate thousands and a comma decimals. The override
    // lasts to the end of the test.
    const ShrSettingsOverride german(u"[intl]\nsDecimal=,\nsThousand=.");
    define("c", kLines + numbers("n < 5") +
                    R"(column(band=detail id=1 x="0" y="0" width="50" height="16" alignment="0" font.height="-9") )");
    // Read as 1500 the first criterion would leave no row, so the point has to be a decimal point
    // despite the settings. "< 2,5" leaves 1 and 2, as it does for two and a half; read as 25 it
    // would leave all four.
    for (const auto& [criteria, expected] :
         {std::pair("> 1.500", "2 3 4"), {"in (2.000, 3)", "2 3"}, {"< 2,5", "1 2"}}) {
        open(kGrowing + numbers("n = 1") + child("detail", "c", "criteria=\"" + std::string(criteria) + '"'));
        retrieve();
        EXPECT_EQ(printOf(*parent->instance).words(), expected) << criteria;
    }
}

TEST_F(NestedRows, WhatDoesNotReduceTheRowsIsWarnedOf) {
    define("hidden", kLines + numbers("n < 5"));
    // Three attributes that have no effect: criteria for a column that the child does not show, a
    // text that does not begin as a criterion, and arguments for a child that declares none. Each
    // needs a warning, as the child would otherwise show all its rows without a hint.
    for (const auto& [attribute, message] : {std::pair(R"(criteria="> :n")", "criteria for n do not count"),
                                             {R"(criteria="n > 3")", "no criteria"},
                                             {R"(nest_arguments=(("n")))", "nest_arguments do not count"}}) {
        open(kGrowing + numbers("n = 2") + child("detail", "hidden", attribute));
        retrieve();
        printOf(*parent->instance);
        EXPECT_THAT(warnings, Contains(HasSubstr(message)));
    }
}

TEST_F(NestedRows, DropDownsOfChildrenRetrieveTooAndTravelApart) {
    // Defines a report for the drop-down under the given name and returns a definition whose
    // column shows its words. The words carry the name of the list, as in inner1, so a list mixed
    // up with that of another child is seen in the text.
    const auto withList = [&](const std::string& list) {
        define(list, R"(table(column=(type=long name=n dbname="n") column=(type=char(9) name=word dbname="word")
                        retrieve="SELECT n, ')" +
                         list + "' || n FROM t\") ");
        return kLines + numbers("n = 1") +
               R"(column(band=detail id=1 x="0" y="0" width="90" height="16" font.height="-9"
            ddrf.datacolumn=n ddrf.displaycolumn=word ddrf.name=)" +
               list + ") ";
    };
    define("c", withList("inner"));
    define("d", withList("other"));
    open(withList("outer") + kGrowing + child("detail", "c", "", 16) + child("detail", "d", "", 32));
    retrieve();
    EXPECT_EQ(printOf(*parent->instance).words(), "outer1 inner1 other1");
    // The restored report gets neither a transaction nor a retrieve. Its words can come only from
    // the rows of the lists that travelled in the state, separately for the parent and both
    // children.
    const auto restored =
        rfLoadFullState(parent->instance->extensions, nullptr, *rfGetFullState(*parent->instance), nullptr);
    restored.instance->report->InitRuntime();
    EXPECT_EQ(printOf(*restored.instance).words(), "outer1 inner1 other1");
}

TEST_F(NestedRows, AnOwnerThatLogsInSharesItsOneConnection) {
    // A temporary table belongs to the connection that created it. If a child opened a connection
    // of its own, its select would fail, so the printed count of 0 proves that it shares the
    // owner's.
    define("c", kLines + R"(table(column=(type=long name=n dbname="n") retrieve="SELECT count(*) FROM temp.mark") )" +
                    field("detail", "'x' + n"));
    open(kGrowing + numbers("n <= 2") + child("detail", "c"));
    // The transaction has to go first so that the parent logs in by itself. The table is then made
    // while that connection is open and before the children select.
    rfResetTrans(parent->window);
    parent->instance->report->table->connection.login = database.login();
    // Only the connection that made the table sees it.
    parent->during = [&](int event, const int64_t*) {
        if (event == RF_SQL_PREVIEW)
            ShrDbPrepare(**RFKeptConnection::find(*parent->instance), u"CREATE TEMP TABLE mark (a)")->execute({});
    };
    EXPECT_EQ(retrieve(), 2);
    // The connection is kept only for the length of the retrieve. Nothing may be left of it
    // afterwards, and the print gets by without it.
    EXPECT_EQ(RFKeptConnection::find(*parent->instance), nullptr);
    EXPECT_EQ(printOf(*parent->instance).words(), "x0 x0");
}

struct NestedOnServers : Family, testing::WithParamInterface<TestDatabaseKind> {
    NestedOnServers() : Family(GetParam()) {}
};
ROWFRAME_ON_EVERY_DATABASE(NestedOnServers);

TEST_P(NestedOnServers, ChildrenRetrieveOverATransactionOrALoginAlsoAfterOneFailed) {
    // Three levels: the parent's n becomes the argument of c, and the n of c that of g. The parent
    // row 1 brings 10 and 11, and these bring g11 and g12.
    define("g", kLines + numbers("n = :p + 1", true) + field("detail", "'g' + n"));
    define("c", kTens + "detail(height=32 height.autosize=yes) " + child("detail", "g", kByRow, 16));
    define("bad", kLines + numbers("nonsense"));
    for (const bool logsIn : {false, true}) {
        // The object is called c from the start although it first holds the faulty report. Modify
        // can thus exchange the report under the same name.
        open(kGrowing + numbers("n <= 2") + child("detail", "bad", "name=c " + kByRow));
        if (logsIn) {
            rfResetTrans(parent->window);
            parent->instance->report->table->connection.login = database.login();
        }
        // The child's faulty statement makes the retrieve of the parent fail. The next one has to
        // succeed over the same transaction or login, so the failure may not leave a connection or
        // transaction that refuses further work.
        EXPECT_EQ(retrieve(), -1);
        EXPECT_EQ(parent->modify(u"c.dataobject='c'"), "");
        EXPECT_EQ(retrieve(), 2);
        EXPECT_EQ(printOf(*parent->instance).words(), "10 g11 11 g12 20 g21 21 g22");
    }
}

TEST_F(NestedRows, EachRowKeepsItsChildRowsAndHostsChangeThem) {
    define("c", kTens);
    open(kParent);
    retrieve();
    RFInstance* nested = nullptr;
    // The window stands for the child of the second parent row until it is released. The change
    // from 20 to 200 has to stay with that row while the print goes through the children of all
    // three.
    const RFWindow second = acquire(u"c", 2, &nested);
    const double changed = 200;
    EXPECT_GE(rfSetItemDouble(second, 1, 1, &changed), 0);
    EXPECT_EQ(printOf(*parent->instance).words(), "10 11 200 21 30 31");
    EXPECT_EQ(rfUpdate(second), 0); // it still shows the row that it was acquired for
    EXPECT_EQ(ShrToUtf8(nested->report->table->connection.errorText), "");
    // Gives back what was acquired for row 2. The update is committed afterwards, and the query
    // finds 200 but no longer 20.
    functions->slots->ReleaseNestedInstance(functions, nullptr, nested, 2);
    ShrDbCommit(*transaction);
    EXPECT_EQ(database.query(u"SELECT n FROM t WHERE n IN (20, 200)"), "200\n");

    // With the table empty, all that follows has to come from memory. Sorting and filtering the
    // parent must take the child rows along: descending and without 2, the parents 3 and 1 remain
    // with 30 31 and 10 11.
    database.run(u"DELETE FROM t");
    rfSetSort(parent->window, u"n d");
    rfSetFilter(parent->window, u"n <> 2");
    EXPECT_EQ(printOf(*parent->instance).words(), "30 31 10 11");
    rfSetFilter(parent->window, u"");
    // The first row is now the parent 3, so its child rows go with it. The row that comes back
    // from the filter may stand before or after the other, hence the two orders in the pattern.
    rfDeleteRow(parent->window, 1);
    // The taller detail band leaves room for one child row on a page. The page breaks among the
    // rows of both parents show that a change made through one window holds for the child under
    // each row. The string that Modify returns must be freed.
    rfStgFree(second, rfModify(second, u"rowframe.detail.height=600"));
    EXPECT_THAT(printOf(*parent->instance).words(),
                testing::MatchesRegex("(200 \\| 21 \\| 10 \\| 11|10 \\| 11 \\| 200 \\| 21)"));
    EXPECT_EQ(acquire(u"c", 3), 0u);
}

TEST_F(NestedRows, ACompositeHandsOutItsChildren) {
    define("c", kLines + numbers("n <= 2") + field("detail", "string(n)"));
    open(kComposite + child("detail", "c"), "processing=5");
    RFInstance* nested = nullptr;
    RFWindow window = 0;
    // The name is found regardless of case, and the message to the parent must return the same
    // window as this call. In a composite the child can be had before anything is retrieved.
    methods->slots->GetChild(methods, parent->instance, u"C", &nested, &window);
    ASSERT_NE(nested, nullptr);
    EXPECT_EQ(parent->send(RFM_GETCHILDHWND, 0, std::bit_cast<int64_t>(&u"c")), window);
    EXPECT_EQ(rfRowCount(window, RF_PRIMARY), 0);
    // A nested child can neither enter query mode nor be saved as a PDF by itself. A sort order is
    // accepted while it is still empty and is applied to the rows that the parent's retrieve
    // brings.
    EXPECT_EQ(rfCanChangeQryMode(window, nullptr), 0);
    EXPECT_LT(rfSavePdf(window, (folder / "child.pdf").u16string().c_str()), 1);
    rfSetSort(window, u"n d");
    retrieve();
    EXPECT_EQ(rfRowCount(window, RF_PRIMARY), 2);
    EXPECT_EQ(printOf(*parent->instance).words(), "2 1");

    const HostedReport source(ShrFromUtf8(definitionOf(R"(table(column=(type=long name=n dbname="n")) data(7, 5))")));
    // Sharing puts the rows 7 and 5 of another report in place of the retrieved ones, and the
    // parent prints them without a new retrieve.
    source.instance->report->ShareData(*nested);
    EXPECT_EQ(printOf(*parent->instance).words(), "7 5");
}

TEST_F(NestedRows, AreCountedForTheHost) {
    define("c", kTens);
    open(kParent);
    retrieve();
    printOf(*parent->instance);
    // The count covers the children of all parent rows, three times two. A row inserted into one
    // child raises it by one, and a reset of the parent brings it to 0.
    EXPECT_EQ(parent->send(RFM_GETTABLEVALUE), 6);
    rfInsertRow(acquire(u"c", 2), 0);
    EXPECT_EQ(parent->send(RFM_GETTABLEVALUE), 7);
    parent->send(RFM_RESET);
    EXPECT_EQ(parent->send(RFM_GETTABLEVALUE), 0);
}

TEST_F(NestedRows, AFaultIsToldOnce) {
    define("c", kTens);
    // The two reports contain each other, and the second names the first in capitals. The
    // recursion has to be noticed in spite of that, or loading would not end.
    define("self", kGrowing + numbers("n <= 2") + child("detail", "other"));
    define("other", kGrowing + numbers("n <= 2") + child("detail", "SELF"));
    define("union", kLines + R"(table(column=(type=long name=n dbname="n") retrieve="SELECT 1 UNION SELECT 2") )");
    define("bad", kLines + numbers("nonsense"));
    std::ofstream(folder / "broken.srf") << "release 25; rowframe(";
    // The third case reaches the existing report c by way of the folder above and is refused all
    // the same. The next three give c no argument, a string instead of a number, and one argument
    // too many. A statement with UNION has no single place where criteria could be added.
    const std::pair<std::string, std::string> cases[] = {
        {child("detail", "missing"), "Load of the nested report missing failed."},
        {child("detail", "broken"), "Load of the nested report broken failed."},
        {child("detail", "c", "dataobject=\"../" + folder.filename().string() + "/c\""), "Load of the nested report"},
        {child("detail", "self"), "Detected recursion of the nested report SELF."},
        {child("detail", "c"), "Nest arguments are incorrectly specified."},
        {child("detail", "c", R"(nest_arguments=(("'a'")))"), "Nest arguments are incorrectly specified."},
        {child("detail", "c", R"(nest_arguments=(("n"), ("n")))"), "Nest arguments are incorrectly specified."},
        {child("detail", "union", R"(criteria="1")"), "Cannot apply criteria"},
        {child("detail", "bad"), "nonsense"},
    };
    for (const auto& [object, message] : cases) {
        errors.clear();
        open(kGrowing + numbers("n <= 3") + object);
        // Only a statement that the database refuses makes the retrieve fail. With the other
        // faults the parent still gets its three rows and the place of the child stays empty.
        EXPECT_EQ(retrieve(), message == "nonsense" ? -1 : 3) << object;
        const Printout printout = printOf(*parent->instance);
        // ElementsAre allows exactly one message, although three parent rows run into the fault
        // and the print follows the retrieve.
        EXPECT_THAT(errors, ElementsAre(HasSubstr(message))) << object;
        EXPECT_EQ(printout.texts.empty(), message != "nonsense") << object; // a failed select says so on the page
    }
    EXPECT_EQ(std::ranges::count(parent->heard, RF_DB_ERROR), 1);
}

// An empty place would look like an answer of the database.
TEST_F(NestedRows, ThoseThatDoNotComeBecauseTheWorkIsEndedSaySo) {
    define("c", kTens);
    open(kParent);
    retrieve();
    RFInstance* nested = nullptr;
    acquire(u"c", 1, &nested);
    int statements = 0;
    // One child instance serves all parent rows, so the handler set through row 1 also hears the
    // statements for the others. The second statement belongs to row 2. The other thread is joined
    // inside the event, so the cancel has arrived before that statement can go on.
    nested->events.handler = [&](RFInstance&, RFEventCode code) {
        if (code == RFEventCode::sqlPreview && ++statements == 2)
            std::thread([&] { EXPECT_EQ(rfDBCancel(parent->window), 1); }).join();
    };
    // The parent's rows are complete and count as retrieved. Row 1 keeps its child rows, while
    // rows 2 and 3 print the message. Only two statements were begun, so the third child was not
    // tried at all.
    EXPECT_EQ(retrieve(), 3);
    EXPECT_EQ(printOf(*parent->instance).words(), "10 11 The work was cancelled. The work was cancelled.");
    EXPECT_EQ(statements, 2);
    // The cancel ends only the work during which it came. The counter is past 2 by now, so the
    // handler does not cancel again.
    EXPECT_EQ(retrieve(), 3);
    EXPECT_EQ(printOf(*parent->instance).words(), "10 11 20 21 30 31");
}

TEST_F(NestedRows, TheHostMayEndParentOrChildInAnyEvent) {
    define("c", kTens);
    for (const bool endsParent : {false, true}) {
        // Each round ends the chosen instance in another of the first eight events that the child
        // raises during a retrieve. The parent is opened anew each time, as the round before may
        // have destroyed it.
        for (int fatal = 0; fatal < 8; ++fatal) {
            open(kParent);
            retrieve();
            RFInstance* nested = nullptr;
            acquire(u"c", 1, &nested);
            int events = 0;
            RFInstance* const victim = endsParent ? parent->instance : nested;
            nested->events.handler = [&](RFInstance&, RFEventCode) {
                if (events++ == fatal)
                    rfFree(victim);
            };
            retrieve();
            // Makes sure that the chosen event really came; otherwise the round would pass without
            // having ended anything.
            ASSERT_GT(events, fatal);
            EXPECT_EQ(rfInstanceIsAlive(parent->instance), !endsParent);
            if (endsParent)
                continue;
            // After the end of a child the parent must still be able to print, whatever it shows.
            // The next retrieve has to build the child again with all its rows. When the parent
            // itself was ended there is nothing left to use, so those rounds stop before this.
            printOf(*parent->instance);
            retrieve();
            EXPECT_EQ(printOf(*parent->instance).words(), "10 11 20 21 30 31");
        }
    }
}

TEST_F(NestedRows, TheOwnersCallbackServesChildren) {
    define("c", kTens);
    open(kParent);
    retrieve();
    RFInstance* nested = nullptr;
    acquire(u"c", 1, &nested);
    // The callback is set on the parent after the child already exists and still answers for it.
    // The child must therefore ask its owner at the time of the call and not rely on a copy made
    // earlier.
    parent->instance->states.of<RFHostSettings>().resolveResource =
        RFResourceCallback([](const char16_t*, char16_t* file, auto...) { return *file = u'!', int32_t(1); });
    EXPECT_EQ(ShrToUtf8(nested->report->ResolveResourceName(u"logo.png")), "!");
}

TEST_F(NestedRows, ADesignRecordTellsOfTheObject) {
    open(kGrowing + numbers("n <= 3") + child("detail", "c", kByRow + R"( criteria="1" newpage=yes slideup=allabove)"));
    RFInfoContext context;
    RFNestedReportInfo info;
    rfInfoBegin(parent->instance, &context);
    rfInfoReport(&context, parent->instance->report->FindObjectByName(u"c"), &info);
    // The strings are joined to check them at once: the report c, the criteria 1 and the width
    // 300. The report c is not defined in this test, so the record is filled from the object
    // alone.
    EXPECT_EQ(ShrToUtf8(info.dataobject) + ShrToUtf8(info.criteria) + ShrToUtf8(info.width), "c1300");
    EXPECT_TRUE(info.newpage && info.trail_footer && !info.showbackground && info.height_autosize &&
                info.slideup_allabove);
    // The arguments begin with their number as a 16-bit value, here one. All of this is read
    // before rfInfoEnd() closes the context.
    EXPECT_EQ(*static_cast<const int16_t*>(info.arguments), 1);
    rfInfoEnd(&context);
}

TEST_F(NestedRows, ChildrenComeFromALibraryAndKeepTheirChangesInAFullState) {
    const std::u16string library = (folder / "all.cvl").u16string();
    // The report c exists only in the library and not as a file in the folder, so the parent has
    // to find its child where it was itself loaded from.
    ASSERT_TRUE(rfLibraryWriteNew(*open(kTens).instance, library, u"c"));
    ASSERT_TRUE(rfLibraryWriteEntry(*open(kParent).instance, library, u"parent"));
    const RFExtensions& extensions = parent->instance->extensions;
    const auto first = rfLibraryLoadReport(extensions, {&library, 1}, u"parent", nullptr);
    first->report->InitRuntime();
    first->report->SetTransaction(transaction.get());
    first->report->Retrieve();
    // Removes the parent row 1. Row index 1, counted from zero, is then the parent 3 with the
    // child rows 30 and 31.
    first->report->DeleteRow(1);
    {
        const RFNestedReport nested(*first->report->nestedReports[0], 1);
        RFRowframe& child = *nested.child().report;
        // Leaves the child with pending work in two places: the row changed from 30 to 300 lies in
        // the filter, and 31 is deleted. The primary buffer is empty, so the print below shows
        // only 20 and 21. The scope ends the use of the child before the state is saved.
        nested.child().columns->primary.SetItemKeepOriginal(0, 1, RFValueView::ofLong(300));
        ASSERT_EQ(child.MoveRows(1, 1, RF_PRIMARY, nested.child(), 1, RF_FILTERED), 0);
        ASSERT_EQ(child.DeleteRow(1), 1);
    }

    const auto second = rfLoadFullState(extensions, nullptr, *rfGetFullState(*first), nullptr).instance;
    second->report->InitRuntime();
    EXPECT_EQ(printOf(*second).words(), "20 21");
    second->report->SetTransaction(transaction.get());
    // The update comes from the restored copy, so the state must have carried the old value of the
    // changed row as well as the deleted one. Of 30, 31 and 300 only 300 may then be in the table.
    EXPECT_EQ(RFNestedReport(*second->report->nestedReports[0], 1).child().report->Update(), 0);
    ShrDbCommit(*transaction);
    EXPECT_EQ(database.query(u"SELECT n FROM t WHERE n IN (30, 31, 300)"), "300\n");
}

// As on a laptop, away from the database.
TEST_F(NestedRows, WhatIsAddedToANewRowIsKeptWithoutADatabase) {
    define("c", kTens);
    open(kParent);
    retrieve();
    // Saves an instance and opens it again without giving it a transaction, so nothing can be
    // fetched later. If saving fails, the empty string takes the place of the state.
    const auto openAgain = [&](RFInstance& instance) {
        const auto state = rfGetFullState(instance);
        EXPECT_TRUE(state);
        auto opened = rfLoadFullState(parent->instance->extensions, nullptr, state.value_or(""), nullptr).instance;
        opened->report->InitRuntime();
        return opened;
    };
    auto laptop = openAgain(*parent->instance);
    // InsertRow() counts from one and the nested reports count from zero, hence the subtraction.
    const int row = laptop->report->InsertRow(0) - 1;
    // The first round only opens the child of the new row and adds nothing; it must come back with
    // 0 rows. The second adds one, and 1 is expected after the next save. The inner braces release
    // the child before the instance it belongs to is replaced.
    for (const bool isAddedTo : {false, true}) {
        {
            const RFNestedReport nested(*laptop->report->nestedReports[0], row);
            ASSERT_TRUE(nested);
            if (isAddedTo)
                nested.child().report->InsertRow(0);
        }
        laptop = openAgain(*laptop);
        const RFNestedReport nested(*laptop->report->nestedReports[0], row);
        EXPECT_EQ(nested.child().report->RowCount(), isAddedTo);
    }
}

TEST_F(NestedRows, AReportFileBringsItsChildrenAndTheirRows) {
    define("g", kLines + numbers("n = :p + 1", true) + field("detail", "'g' + n"));
    define("c", kTens + "detail(height=32 height.autosize=yes) " + child("detail", "g", kByRow, 16));
    // The summary holds a second object with the same report c but the fixed argument 5. The file
    // has to keep the rows of the two objects apart, and those of g below them.
    open(kParent + "summary(height=16 height.autosize=yes) " +
         child("summary", "c", R"(name=last nest_arguments=(("5")))"));
    retrieve();
    rfSetSort(parent->window, u"n d");
    const std::string printed = printOf(*parent->instance).words();
    EXPECT_THAT(printed, testing::StartsWith("30 g31 31 g32 20 g21"));
    const std::u16string file = (folder / "all.kvr").u16string();
    ASSERT_GT(rfSaveAs(parent->window, file.c_str(), RF_SAVE_REPORT, RF_UTF8), 0);
    // Without these definitions on disk the loaded report can take its children only from the
    // report file.
    std::filesystem::remove(folder / "c.srf");
    std::filesystem::remove(folder / "g.srf");

    // The definition is loaded first and given a window, and the data is then read into that
    // window. The test owns this instance and frees it at the end.
    RFInstance* loaded = rfLoadFile(file.c_str(), nullptr);
    const RFWindow window = rfCreateWindow(nullptr, nullptr, RF_DATA_STORE, 0, 0, 0, 0, 0, nullptr, nullptr, loaded);
    EXPECT_GE(rfLoadData(file.c_str(), window), 0);
    EXPECT_EQ(printOf(*loaded).words(), printed);
    EXPECT_THAT(errors, IsEmpty());
    rfFree(loaded);
}

TEST_F(NestedRows, AReportFileServesTheHeadersAndFootersOfAnyPaper) {
    define("c", kLines + numbers("n = :p + 1", true) + field("detail", "'c' + p + '.' + n"));
    define("g", kLines + numbers("n = :p + 1", true) + field("detail", "'g' + p + '.' + n"));
    // Which row begins or ends a page depends on the paper, so the file needs the child of c for
    // all 30 rows. The group header depends only on the groups 1 to 11, 12 to 23 and 24 to 30.
    open("header(height=16) footer(height=16) " + kLines + numbers("n <= 30") +
         R"srf(group(level=1 header.height=16 by=("int(n / 12)")) )srf" + child("header", "c", kByRow) +
         child("footer", "c", "name=last " + kByRow) +
         child("header.1", "g", R"srf(nest_arguments=(("int(n / 12)")))srf"));
    retrieve();
    const std::u16string file = (folder / "all.kvr").u16string();
    ASSERT_GT(rfSaveAs(parent->window, file.c_str(), RF_SAVE_REPORT, RF_UTF8), 0);
    // Index 5 is the row with n = 6, in the middle of the first group. It never begins a group, so
    // no child is kept for it.
    EXPECT_EQ(rfNestedFindRowEntry(*parent->instance->report->nestedReports[2], 5), nullptr); // once for each group

    RFInstance* loaded = rfLoadFile(file.c_str(), nullptr);
    const RFWindow window = rfCreateWindow(nullptr, nullptr, RF_DATA_STORE, 0, 0, 0, 0, 0, nullptr, nullptr, loaded);
    EXPECT_GE(rfLoadData(file.c_str(), window), 0);
    // About six lines fit between header and footer on the lower sheet and ten on the higher, so
    // other rows come to stand at the page ends. Both prints must match those of the original.
    for (const int height : {130, 200})
        EXPECT_EQ(printOf(*loaded, height).words(), printOf(*parent->instance, height).words());
    EXPECT_THAT(errors, IsEmpty());
    rfFree(loaded);
}

} // namespace
