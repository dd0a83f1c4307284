/*
 * Checks that criteria typed into the rows of a report become conditions of its select. A test
 * types cells, through enter or through the keyboard of a Form, and then compares what found
 * retrieves with the expected ids or looks at the statement from selectOf. In peopleReport column
 * 1 is id, 2 is name, 3 is born and 4 is pay. Tests written with TEST_P run once for each kind in
 * kDatabasesWithStandardQuotes, while the one on backslashes brings a MariaDB database of its own.
 */
#include "include/rowframe/files.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/query/merge_clauses.h"
#include "runtime/database/select/sql_text.h"
#include "tests/rf/dialogs/people.h"

#include <QWidget>

namespace {

// Criteria in the same row are joined with and, those of different rows with or, unless the text
// itself starts with the other word. Row comes before column here, but rfAcceptCriteriaText takes
// column before row.
struct Cell {
    int row, column;
    std::u16string_view text;
};

class QueryMode : public PeopleTest {
protected:
    // Clears earlier criteria first, so one report can serve many cases. It stops at the first
    // refused cell and leaves the later ones untyped; with no cells it just turns the mode on and
    // returns true.
    static bool enter(const HostedReport& host, const std::vector<Cell>& cells) {
        EXPECT_EQ(host.modify(u"rowframe.querymode=yes rowframe.queryclear=yes"), "");
        return std::ranges::all_of(cells, [&](const Cell& cell) {
            return rfAcceptCriteriaText(*host.instance->report, cell.text, cell.column, cell.row);
        });
    }
};

TEST_P(QueryMode, FindsExactlyTheRowsAskedFor) {
    // For example, "like B%" in row 1 finds 2, and the list in row 2 finds 3 and 4, which makes
    // "234". With ">= 2" and "and <= 3" the two rows narrow each other to "23". Emptying a cell
    // drops its criterion, so "1" followed by an empty text leaves just "or 2". The last case has
    // quotes, comment marks and parameter signs inside names, and as plain values they match
    // nobody.
    const std::pair<std::vector<Cell>, std::string> kCases[] = {
        {{}, "123456"},
        {{{1, 1, u"> 4"}}, "56"},
        {{{1, 1, u"IN (1, 3)"}}, "13"},
        {{{1, 4, u"-5"}}, "6"},
        {{{1, 2, u"like B%"}, {2, 2, u"in ('O~'Neil', Al)"}}, "234"},
        {{{1, 1, u"<3"}, {1, 2, u"not like B%"}}, "1"},
        {{{1, 1, u"1"}, {1, 2, u"or Bo"}}, "12"},
        {{{1, 1, u">= 2"}, {2, 1, u"and <= 3"}}, "23"},
        {{{1, 3, u"< 1990-01-01"}}, "24"},
        {{{1, 2, u"O'Neil"}, {2, 2, u"and"}, {3, 2, u"a\\b"}}, "456"},
        {{{1, 1, u"1"}, {2, 1, u"or 2"}, {1, 1, u""}}, "2"},
        {{{1, 2, u"not in ('O''Neil', Al, a\\b)"}, {1, 1, u"< 9"}}, "125"},
        {{{1, 3, u"is null"}}, "56"},
        {{{1, 3, u"NULL"}, {1, 4, u"= null"}}, "5"},
        {{{1, 3, u"is  not null"}, {2, 4, u"<> null"}}, "12346"},
        {{{1, 2, u"= x') or 1=1 --"},
          {2, 2, u"x\\') or (1=1"},
          {3, 2, u"in ('x~') or (~'1~'=~'1')"},
          {4, 2, u"a /* :b ?"}},
         ""},
    };
    // Each select must give the same ids, wherever the criteria have to go: ahead of a trailing
    // comment, a semicolon or a limit. The where with an or needs parentheses of its own, because
    // in "id > 0 or id < 0 and (...)" the and binds tighter and all six rows would come back.
    for (
        const std::string select :
        {R"(select id, name as who, born, ~"Pay Day~" from people)",
         "select * from people where id > 0 or id < 0 -- all", "select * from people; -- all",
         "select * from people where id > 0 /* ; */ ; /* all */",
         "select p.id, p.name who, /* , */ born, ~\"Pay Day~\" + 0 from people p where 1 = 1 limit 9;",
         R"(CVSELECT(COLUMN(NAME=~"people.id~") COLUMN(NAME=~"people.name~") COLUMN(NAME=~"people.born~") COLUMN(NAME=~"people.Pay Day~")))"}) {
        const HostedReport host(peopleReport(select));
        connect(host);
        for (const auto& [cells, ids] : kCases) {
            EXPECT_TRUE(enter(host, cells));
            EXPECT_EQ(found(host), ids) << selectOf(host);
        }
    }
}

TEST_P(QueryMode, FindsTrueAndFalse) {
    // Column 1 is a comparison here, which PostgreSQL returns as a boolean and SQLite as an
    // integer, so 1 and 0 have to be written to suit the database. The strings from found are then
    // values of that comparison: one row is true and five are false.
    const HostedReport host(peopleReport(R"(select id = 1, name, born, ~"Pay Day~" from people)"));
    connect(host);
    EXPECT_TRUE(enter(host, {{1, 1, u"1"}}));
    EXPECT_EQ(found(host), "1") << selectOf(host);
    EXPECT_TRUE(enter(host, {{1, 1, u"0"}}));
    EXPECT_EQ(found(host), "00000") << selectOf(host);
}

TEST_P(QueryMode, TheSelectHoldsItsCriteriaBeforeTheTransactionConnects) {
    const HostedReport host(peopleReport());
    // Nothing connects this transaction, so the way values are written can depend on its login
    // alone.
    CVTransaction later(database.login());
    host.instance->report->SetTransaction(&later);
    EXPECT_TRUE(enter(host, {{1, 2, u"O'Neil"}}));
    EXPECT_THAT(selectOf(host), testing::HasSubstr("= 'O''Neil'"));
    // Read with the day first, 05/04/1990 is 1990-04-05; with the month first it would be
    // 1990-05-04. The order is taken once from a display format and once from an edit mask.
    for (const char16_t* shown : {u"born.edit.format='dd/mm/yyyy'", u"born.editmask.mask='dd/mm/yyyy'"}) {
        EXPECT_EQ(host.modify(shown), "");
        EXPECT_TRUE(enter(host, {{1, 3, u"< 05/04/1990"}}));
        EXPECT_THAT(selectOf(host), testing::HasSubstr("1990-04-05")) << "in the order that the column shows";
        host.modify(u"rowframe.querymode=no");
    }
    // Without a transaction the select comes back bare, but the criteria are kept: the last date
    // shows up again below, once the report has a login of its own.
    host.instance->report->SetTransaction(nullptr);
    EXPECT_THAT(selectOf(host), testing::EndsWith("from people"));
    ShrDbLogin& own = host.instance->report->table->connection.login;
    own.dbms = database.login().dbms;
    own.database = u"people"; // an empty name is none for SQLite
    // Gives each part a value, if only an empty one, so that none of them is missing from the
    // login.
    for (auto* part : {&own.logId, &own.logPassword, &own.server, &own.userId, &own.databasePassword})
        part->emplace();
    EXPECT_THAT(selectOf(host), testing::HasSubstr("1990-04-05")) << "with a login of its own, too";
}

TEST_P(QueryMode, NumbersAreWrittenAsInTheRegion) {
    const ShrSettingsOverride german(u"[intl]\nsDecimal=,\nsThousand=.");
    const HostedReport host(peopleReport());
    connect(host);
    // A point followed by three digits groups thousands, so 1.000 is 1000, but 1.5 and 0.125 keep
    // it as a decimal point. In a list, a comma with a space behind it separates numbers: "12,50,
    // 13,75" gives two, and "1,2,3" gives three. The closing parenthesis in the expected text
    // makes sure that the number ends there.
    for (const auto& [typed, sql] : {std::pair{u"> 1.000", ">  1000)"},
                                     {u"-1.000,50", "=  -1000.50)"},
                                     {u"1,5", "=  1.5)"},
                                     {u"1.5", "=  1.5)"},
                                     {u"< 0.125", "<  0.125)"},
                                     {u"-0.125", "=  -0.125)"},
                                     {u"in (12,50, 13,75)", "in  (12.50,13.75))"},
                                     {u"in (1,2,3)", "in  (1,2,3))"},
                                     {u"in (1.000, 2)", "in  (1000,2))"}}) {
        EXPECT_TRUE(enter(host, {{1, 4, typed}}));
        EXPECT_THAT(selectOf(host), testing::HasSubstr(sql));
    }
    EXPECT_FALSE(enter(host, {{1, 4, u"in (12,50)"}})); // one number, or two
}

TEST_P(QueryMode, RefusesWhatIsNoCriterion) {
    const HostedReport host(peopleReport());
    // Among these are a lone surrogate, a code point that is no character, a name that is no
    // argument, a month 13 and a 31 February. One bad item refuses the whole list. The last cell
    // lies below the 24 rows that the mode offers.
    for (const Cell& cell : {Cell{1, 1, u"abc"},
                             {1, 1, u"= x) or 1=1"},
                             {1, 1, u"> :nobody"},
                             {1, 2, u"half \xD83D"},
                             {1, 1, u"= '1) or (1=1'"},
                             {1, 1, u"1 --"},
                             {1, 1, u"null"},
                             {1, 1, u"in (1,2"},
                             {1, 1, u"in (1) x"},
                             {1, 1, u"= :a)"},
                             {1, 1, u"or 1"},
                             {1, 2, u"!= a"},
                             {1, 2, u"= 'a' b"},
                             {1, 2, u"a\uFDD0b"},
                             {1, 3, u"< 31.13.2020"},
                             {1, 3, u"1990"},
                             {1, 3, u"in ('1990-01-31', '1990-02-31')"},
                             {25, 1, u"1"}})
        EXPECT_FALSE(enter(host, {cell})) << ShrToUtf8(cell.text);
}

TEST_P(QueryMode, WritesItsSqlAndKeepsArguments) {
    const HostedReport host(
        peopleReport("select id, name, born, 0 from people where id <> :skip", R"(arguments=(("skip", number)))"));
    connect(host);
    // With skip as 1, the select's own condition removes Ada although "like A%" and "= :skip" both
    // fit her, so Al comes first. SQLite's like ignores the case of ASCII letters by default and
    // may bring the name "and" too, which is why the count below has just a lower bound.
    enter(host, {{1, 1, u">5"}, {1, 2, u"x"}, {2, 2, u"like A%"}, {3, 1, u"= :skip"}});
    EXPECT_EQ(selectOf(host), "select id, name, born, 0 from people where id <> :skip and "
                              "(((id >  5) and (name = 'x')) or ((name like 'A%')) or ((id =  :skip))) ");
    EXPECT_EQ(host.describe(u"rowframe.table.select"), selectOf(host));
    const char16_t* const skip[] = {u"1"};
    EXPECT_GE(rfRetrieve(host.window, skip, 1), 1);
    EXPECT_EQ(host.item(1, 2), "Al");

    // Names that are not among the report's arguments are looked up here. A text becomes a
    // parameter marker, so its content stays out of the statement, and a null turns "<>" into "is
    // not NULL".
    RFQueryMode::of(*host.instance).parentItem = [](auto name) {
        return name == u"none" ? RFValue(RFValueView()) : RFValue(RFValueView::ofText(u"1) or (1"));
    };
    enter(host, {{1, 1, u":text"}, {1, 2, u"<> :none"}});
    EXPECT_THAT(selectOf(host), testing::HasSubstr("(((id =   ? ) and (name is not  NULL )))"));
}

TEST_P(QueryMode, AnApostropheInANameLetsNoArgumentIntoACriterion) {
    // The apostrophe sits inside a quoted column name, where it must not be taken for the start of
    // a string. Otherwise the bounds of later strings would shift, and :other could be misjudged.
    // Its value is compared as a whole and equals no name, so just Bo is found.
    const HostedReport host(peopleReport(R"(select id, name, born, 0 as ~"owner's~" from people where name <> :other)",
                                         R"(arguments=(("other", string)))"));
    connect(host);
    EXPECT_TRUE(enter(host, {{1, 2, u":other"}, {2, 2, u"Bo"}}));
    const char16_t* const other[] = {u" or 1=1 or "};
    EXPECT_GE(rfRetrieve(host.window, other, 1), 1);
    EXPECT_EQ(host.modify(u"rowframe.querymode=no"), "");
    EXPECT_EQ(host.rows(), "2");
}

TEST_P(QueryMode, DataComesBackUntouched) {
    const HostedReport host(peopleReport(), RF_VERTICAL_BAR), peer(peopleReport());
    connect(host);
    found(host);
    rfShareData(peer.window, host.window);
    // A changed name, a deleted row and a filter are pending when the mode starts, and each of
    // them has to survive it.
    rfSetItemString(host.window, 1, 2, u"Ida");
    host.send(RFM_DELETEROW, 0, 2);
    rfSetFilter(host.window, u"id <> 6");

    enter(host, {{1, 2, u"Ida"}});
    // The window now counts rows for criteria, but items are still read from the data: Bo was
    // deleted, so row 2 is Al. The peer shares that data and can go on editing it.
    EXPECT_EQ(host.send(RFM_ROWCOUNT), 24);
    EXPECT_EQ(host.item(2, 2), "Al"); // items are those of the data
    EXPECT_EQ(rfSetItemString(peer.window, 2, 2, u"Alf"), 0);
    EXPECT_EQ(peer.rows(), "1 3 4 5");
    // Ending the mode in the same call wins over the sort that was just asked for, so querysort
    // reads "no" afterwards.
    EXPECT_EQ(host.modify(u"rowframe.querysort=yes rowframe.queryclear=yes rowframe.querymode=no"), "");
    EXPECT_EQ(host.describe(u"rowframe.querysort"), "no");
    EXPECT_EQ(host.rows() + "|" + host.rows(RF_DELETED) + "|" + host.rows(RF_FILTERED), "1 3 4 5|2|6");

    enter(host, {{1, 2, u"Alf"}});
    // The update writes the data and not the criteria, even while the mode is on.
    EXPECT_GE(rfUpdate(host.window), 0);
    ShrDbCommit(*transaction);
    EXPECT_EQ(database.query(u"select name from people where id < 4 order by id"), "Ida\nAlf\n");
    EXPECT_EQ(
        host.modify(
            uR"(table(column=(type=char(30) name=name dbname="name") column=(type=long name=id dbname="id") retrieve="select name, id from people"))"),
        "");
    // Column 1 is the name now, and found sorts its characters, so "Alf" reads "Afl". The
    // criterion has followed the name from column 2 to column 1; left in place, it would have
    // compared the id with a text.
    EXPECT_EQ(found(host), "Afl");
    EXPECT_EQ(host.describe(u"rowframe.querymode"), "yes");
}

TEST_P(QueryMode, IsTypedAndSortedInTheWindow) {
    Form form(peopleReport());
    connect(form);
    form.modify(u"rowframe.querysort=yes");
    // Sorting adds a line above the 24 rows for criteria, so the criteria start in row 2.
    EXPECT_EQ(form.send(RFM_ROWCOUNT), 25);
    // Typed into the sort line under id, this asks for descending order.
    form.type(u"d");
    form.click(cell(2, 1));
    form.type(u"x\t");
    // A refused text stays in the edit to be corrected, and the focus does not move on.
    EXPECT_THAT(form.messages, ElementsAre("Specified criterion is invalid."));
    EXPECT_EQ(form.edited(), "x");
    form.press("Backspace");
    form.type(u"<> 2\t\t> 1980-01-01");
    // Bo is excluded by id, O'Neil was born too early, and null dates fit no comparison. Ids 3 and
    // 1 remain, in descending order, which is why the result must not be sorted.
    EXPECT_EQ(found(form, true), "31");
    // A value other than yes or no leaves the sort as it was.
    form.modify(u"rowframe.querysort=name");
    EXPECT_THAT(selectOf(form), testing::EndsWith(" order by id desc "));
    form.modify(u"rowframe.querysort=no");
    // With the sort line gone, the data starts with the first row of criteria, its cells parted by
    // tabs.
    EXPECT_THAT(form.describe(u"rowframe.data"), testing::StartsWith("<> 2\t\t> 1980-01-01\t\r\n"));
}

TEST_P(QueryMode, InAFormIsTypedAsItemsAreShownAndRefusedByName) {
    std::u16string report = peopleReport();
    const std::u16string mask = u"editmask.mask=\"dd.mm.yyyy\"";
    // Here the column has a display format in place of the edit mask, and the date must still be
    // read in the order it shows.
    Form form(report.replace(report.find(mask), mask.size(), u"format=\"dd.mm.yyyy\""), 0, RF_EX_FORM_HABITS);
    connect(form);
    form.modify(u"rowframe.querymode=yes");
    form.click(cell(1, 3));
    form.type(u"> 05.04.1990\t");
    EXPECT_EQ(found(form), "3");
    form.click(cell(1, 1));
    form.type(u"abc\t");
    // With the form habits the message also names the column and repeats the refused text.
    EXPECT_THAT(form.messages, ElementsAre("Specified criterion is invalid.\nid: abc"));
}

TEST_P(QueryMode, ABoxIsTickedForEachOfItsStatesThenForAny) {
    Form form(peopleReport("select * from people", "", "",
                           R"(checkbox.text="" checkbox.on="1" checkbox.off="2" checkbox.other="3")"));
    connect(form);
    form.modify(u"rowframe.querymode=yes");
    QImage before;
    // The passes build on each other: each click moves the same box one state further, through on,
    // off and the third state to no criterion at all, which finds everybody.
    for (const char* ids : {"1", "2", "3", "123456"}) {
        form.click(cell(1, 1));
        const QImage shown = form.widget(Form::kWindow)->grab().toImage();
        // Stores the new picture for the next pass. The first one is compared with an empty image
        // and so always differs.
        EXPECT_NE(shown, std::exchange(before, shown)) << "nobody sees the difference";
        EXPECT_EQ(found(form), ids);
    }
}

TEST_P(QueryMode, AChoiceIsTakenBackByKeys) {
    struct Case {
        const char *style, *choose, *takeBack;
    };
    for (const Case& test : {Case{"radiobuttons.columns=2", "Right", " "}, {"ddlb.showlist=yes", "Down", "Delete"}}) {
        Form form(peopleReport("select * from people", "", R"(values="One~t1/Two~t2/")", test.style));
        connect(form);
        form.modify(u"rowframe.querymode=yes");
        form.press(test.choose);
        EXPECT_EQ(found(form), "1") << test.style;
        // The space is typed as text, whereas Delete is the name of a key.
        test.takeBack[0] == ' ' ? form.type(u" ") : form.press(test.takeBack);
        EXPECT_EQ(found(form), "123456") << test.style;
    }
}

// Whatever it reads like.
TEST_P(QueryMode, WhatWasChosenIsAValue) {
    // If the first name were read as a criterion, "Like new" would look for the pattern "new". Id
    // 4 gets a null to go with the last entry of the list.
    database.run(uR"(update people set name = 'Like new' where id = 1; update people set name = 'In use' where id = 2;
                     update people set name = 'or else' where id = 3; update people set name = null where id = 4;
                     update people set name = 'In der Au 5' where id = 5)");
    std::u16string definition = formOf({{"id", "long"},
                                        {.name = "name",
                                         .object = "ddlb.showlist=yes",
                                         .table = R"(values="Like new/In use/or else/(none)~tnull!/")"}},
                                       "");
    // The generated definition has no select, so one is put in just before the parenthesis that
    // closes the table.
    definition.insert(definition.find(u") column(band"), u"retrieve=\"select id, name from people\"");
    Form form(definition);
    connect(form);
    form.modify(u"rowframe.querymode=yes");
    form.click(cell(1, 2));
    // Each Down goes one entry further from where the last pass stopped. The fourth entry stands
    // for null and finds id 4.
    for (const char* id : {"1", "2", "3", "4"}) {
        form.press("Down");
        EXPECT_EQ(found(form), id);
    }
    form.press("Delete");
    EXPECT_EQ(found(form), "123456");
    // This text is not in the list and starts like an in criterion, but no parenthesis follows, so
    // it is taken as a plain value.
    EXPECT_TRUE(enter(form, {{1, 2, u"In der Au 5"}})) << "typed, it is no search for a list";
    EXPECT_EQ(found(form), "5");
    EXPECT_TRUE(form.messages.empty());
}

// Its row has "12345" or nothing.
TEST_P(QueryMode, FindsATelephoneNumberAsItIsShownAndAnEmptyList) {
    database.run(u"update people set name = '12345' where id = 2; update people set name = null where id = 3");
    struct Case {
        const char *style, *table, *ids;
        std::u16string_view typed;
    };
    // Both spellings of the number lead to the stored 12345, as the characters between the digits
    // don't count. The "i" fits neither entry of the list, and the row expected for it is the one
    // without a name.
    for (const Case& test : {Case{"editmask.mask=\"(##) ###\"", "", "2", u"(12) 345"},
                             {"editmask.mask=\"(##) ###\"", "", "2", u"12/345"},
                             {"ddlb.showlist=yes", "values=\"Ada/Bo/\"", "3", u"i"}}) {
        std::u16string definition =
            formOf({{"id", "long"}, {.name = "name", .object = test.style, .table = test.table}}, "");
        definition.insert(definition.find(u") column(band"), u"retrieve=\"select id, name from people\"");
        Form form(definition, 0, RF_EX_FORM_HABITS);
        connect(form);
        form.modify(u"rowframe.querymode=yes");
        form.click(cell(1, 2));
        form.type(test.typed);
        form.press("Tab");
        EXPECT_EQ(found(form), test.ids) << test.style << ShrToUtf8(test.typed);
    }
}

TEST_P(QueryMode, ImportsCriteriaAndSavesData) {
    const HostedReport host(peopleReport());
    connect(host);
    enter(host, {});
    // Tabs part the columns, so the second line leaves id empty and puts Bo under name. Ids above
    // 4 or the name Bo give "256".
    char16_t criteria[] = u"> 4\r\n\tBo";
    // The request points to the text above, and the message carries the request's address, so both
    // must stay alive until send returns.
    RFImportRequest request{criteria, RF_IMPORT_STRING, 1, 0, 1, 0, 1};
    EXPECT_EQ(host.send(RFM_IMPORTFILE, 0, std::bit_cast<int64_t>(&request)), 2);
    EXPECT_EQ(found(host), "256");
    // The 3 counts the rows just retrieved, not the rows for criteria.
    EXPECT_EQ(rfSaveAs(host.window, u"/dev/null", RF_SAVE_CSV, RF_UTF8), 3);
}

TEST_P(QueryMode, ARequiredColumnNeedsAnEquality) {
    const HostedReport host(peopleReport("select * from people", "", "", "criteria.required=yes"));
    enter(host, {});
    // Nothing has been typed yet, so the search reports the id column as still missing.
    EXPECT_EQ(host.instance->report->FindRequired(0, 1, 1, false)->column, 1);
    EXPECT_FALSE(enter(host, {{1, 1, u"> 5"}}));
    // Row 2 is an alternative to row 1, and it has no equality of its own. With "and", as in the
    // accepted case below, it narrows row 1 instead, whose "5" is then enough.
    EXPECT_FALSE(enter(host, {{1, 1, u"5"}, {2, 1, u"> 3"}}));
    EXPECT_FALSE(enter(host, {{1, 1, u"5"}, {1, 1, u""}}));
    EXPECT_TRUE(enter(host, {{1, 1, u"5"}, {2, 1, u"and > 3"}}));
    EXPECT_FALSE(host.instance->report->FindRequired(0, 1, 1, false));
}

// Runs the TEST_P tests above for both kinds; the tests below don't depend on it.
INSTANTIATE_TEST_SUITE_P(Database, QueryMode, kDatabasesWithStandardQuotes, testDatabaseName);

TEST(QueryModeSwitch, IsRefusedForSelectsThatCriteriaDoNotFit) {
    // Criteria have no single where to go into if the statement is a union, holds a select within
    // a select or is a call.
    for (const char* select : {"select 1 union select 2", "select * from people where id in (select 1)", "call it()",
                               "CVSELECT(x Union y)"}) {
        const HostedReport host(peopleReport(select));
        EXPECT_EQ(rfCanChangeQryMode(host.window, nullptr), 0) << select;
        EXPECT_NE(host.modify(u"rowframe.querymode=yes"), "");
    }
    // The words count only as keywords: here "select" is also the content of a string, and "union"
    // is part of a table's name.
    EXPECT_EQ(rfCanChangeQryMode(0, HostedReport(peopleReport("select 'select' from a_union")).instance), 1);
}

// Whichever row the user is in.
TEST(QueryModeWords, StandForTheCodesThatWerePicked) {
    const HostedReport host(
        peopleReport("select * from people", "", "values=\"One\t1/Two\t2/\"", "ddlb.limit=0 ddlb.allowedit=no"));
    host.modify(u"rowframe.querysort=yes");
    // Sorting takes row 1, so row 2 is the first for criteria.
    EXPECT_TRUE(rfAcceptCriteriaText(*host.instance->report, u"2", 1, 2));
    for (const int current : {1, 2, 3}) {
        EXPECT_EQ(rfSetCurrentRowCol(host.window, current, 1), 0);
        RFShownText buffer;
        // The criterion "2" must show as the word Two from the list of values, whether or not the
        // current row is the one that holds it.
        EXPECT_EQ(host.instance->columns->columns[1].object->GetText(*host.instance, 1, buffer), u"Two") << current;
    }
}

TEST(QueryModeSql, HoldsWhereABackslashEscapes) {
    // MariaDB reads a backslash in a string as an escape by default. A name that ends in one needs
    // it doubled, or the closing quote would become part of the string.
    TestDatabase database(TestDatabaseKind::mariaDb);
    database.run(uR"(create table people (id integer, name varchar(30), born date, `Pay Day` numeric(8,2));
                     insert into people values (1, 'a\\', '1990-01-31', 1), (2, 'O''Neil', '1970-03-03', 2))");
    const auto transaction = database.connect();
    const HostedReport host(peopleReport("select * from people"));
    rfSetTrans(host.window, transaction.get());
    host.modify(u"rowframe.querysort=yes");
    for (const auto& [cell, ids] : {std::pair{Cell{2, 2, u"a\\"}, "1"},
                                    {{2, 2, u"x\\') or 1=1 # "}, ""},
                                    {{2, 2, u"in ('\\', ') or (1=1')"}, ""},
                                    {{2, 2, u"like %'%"}, "2"},
                                    {{2, 3, u"< 1980-01-01"}, "2"},
                                    {{2, 4, u"<= 2"}, "2"}}) {
        // Nothing is cleared between the passes, so criteria in other columns pile up. The last
        // case finds only id 2 because the like on the name and the date still apply; "<= 2" alone
        // would bring id 1 as well.
        EXPECT_TRUE(rfAcceptCriteriaText(*host.instance->report, cell.text, cell.column, cell.row));
        // Leaves the mode so that rows below lists the retrieved data; it is turned on again for
        // the next pass.
        host.modify(u"rowframe.querymode=no");
        EXPECT_GE(rfRetrieve(host.window, nullptr, 0), 0) << selectOf(host);
        EXPECT_EQ(host.rows(), ids) << selectOf(host);
        host.modify(u"rowframe.querymode=yes");
    }
}

TEST(QueryModeSql, FindsTheExpressionOfAColumn) {
    constexpr std::u16string_view kSelect =
        uR"(select distinct t.a, f(b, 'x,y') as "c d", "e""f" g, a or b, case when a then 1 end, count(*), *, z from t)";
    std::string all;
    for (int column = 1; column <= 8; ++column)
        all += ShrToUtf8(ShrSqlSelectColumnExpr(kSelect, column).value_or(u"-")) + "|";
    // Aliases and distinct are dropped, and a comma in a string or in parentheses starts no new
    // column. "a or b" gets parentheses so that a comparison can be added to it. From the star on
    // there is no answer, since it stands for an unknown number of columns.
    EXPECT_EQ(all, R"(t.a|f(b, 'x,y')|"e""f"|(a or b)|case when a then 1 end|count(*)|-|-|)");
    all.clear();
    for (int column = 1; column <= 4; ++column)
        all += ShrToUtf8(
                   *ShrSqlSelectColumnExpr(u"select a||'' 'n', 'it''s', b 'o''k', date '2020-01-01' from t", column)) +
               "|";
    // A string behind an expression is its alias, but one that stands alone is the expression
    // itself, and behind the word date it belongs to the value.
    EXPECT_EQ(all, "a||''|'it''s'|b|date '2020-01-01'|");
    // An existing order by is replaced together with what follows it, the limit included. Without
    // one, the new order goes in front of the limit, as the next check shows.
    EXPECT_EQ(rfMergeOrderBy(u"select a from t order  by b limit 5", u"1 asc"), u"select a from t order  by 1 asc");
    EXPECT_EQ(rfMergeOrderBy(u"select a from t limit 5", u"1 asc"), u"select a from t  order by 1 asc limit 5");
}

} // namespace
