// Definitions from selects, on real databases.
#include "rf/data/database/retrieve/arguments.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/store/items.h"
#include "rf/output/pdf/pdf_job.h"
#include "runtime/database/describe/describe.h"
#include "runtime/database/dialects/sql_writer.h"
#include "tests/rf/gen/generated.h"
#include "tests/support/test_database.h"

namespace {

// Each test starts from two shops and one sale for each of them. Definitions come from generate(),
// retrieved() binds and runs them on the shared transaction, and set() edits a row. A test that
// checks the outcome through database.query() commits the transaction first.
class FromSelect : public DatabaseTest {
protected:
    void SetUp() override {
        // The sale rows name no id, so the identity column numbers them 1 and 2, and the tests
        // count on that. The first big is 2^53 + 1, which a double cannot hold exactly, so a
        // detour through floating point would show as a changed digit.
        database.run(
            u"create table shop (id integer primary key, town varchar(10));"
            u"create table sale (id " +
            identityType() +
            u" primary key, shop_id integer, note text, sold date, unit_price decimal(9,2), big bigint);"
            u"insert into shop values (1, 'Ayr'); insert into shop values (2, 'Bath');"
            u"insert into sale (shop_id, note, sold, unit_price, big) values (1, 'lamp', '2024-01-31', 12.5, "
            u"9007199254740993);"
            u"insert into sale (shop_id, note, sold, unit_price, big) values (2, 'desk', '2024-02-29', 1200, 2)");
        transaction = database.connect();
    }

    // The columns are described by the driver where the transaction has one and by the classic
    // source otherwise, so the same test body covers both ways of learning about a select.
    Generated generate(std::u16string_view sql, std::u16string_view style = u"style(type=grid)",
                       std::span<const RFRetrieveArgument> arguments = {}) {
        return rfSyntaxFromSQL(*transaction, {sql, arguments, style},
                               transaction->driver ? RFColumnSource::driver : RFColumnSource::classic);
    }

    // The returned reference points into what made has compiled. Keep made alive as long as the
    // report is used, and call this again after assigning a new definition to it.
    RFRowframe& retrieved(Generated& made, int rows, const RFRetrieveArgList* arguments = nullptr) {
        RFRowframe& report = *made.compiled().report;
        report.SetTransaction(transaction.get());
        report.InitRuntime();
        // A wrong row count is recorded but does not stop the test, so the report comes back even
        // when Retrieve failed. The message carries the error of the connection and the generated
        // text.
        EXPECT_EQ(report.Retrieve(false, arguments), rows)
            << ShrToUtf8(report.table->connection.errorText) << made.text;
        return report;
    }

    // Rows and columns count from 1 here: set(made, 1, 2, ...) changes the second selected column
    // of the first row. The change stays in the report until Update() writes it.
    void set(Generated& report, int row, int column, const RFValueView& value) {
        EXPECT_EQ(rfTableSetItemTyped(*report.compiled().columns, {0, row, column}, value), RFItemResult::done);
    }

    // Opened by SetUp after the tables exist. What it reads or writes may keep locks until a
    // commit or rollback, which matters wherever a test goes on to change the same table through
    // database.run().
    std::unique_ptr<CVTransaction> transaction;
};
// A TEST_P suite runs only once it is instantiated. The bodies ask isSqlite(), isMariaDb() and
// isPostgres() where the dialects or the expected results differ.
ROWFRAME_ON_EVERY_DATABASE(FromSelect);

TEST_P(FromSelect, EveryStyleCompilesRetrievesAndPrints) {
    // The table sale has six columns, so group(9) and group(9 -1 2) name columns that do not
    // exist. Such numbers must still lead to a definition that compiles and prints, without an
    // error.
    for (const std::u16string style :
         {u"", u"style(type=tabular)", u"style(type=grid)", u"style(type=query)", u"style(type=form vertical_size=200)",
          u"style(type=label) rowframe(units=2 label.width=2000 label.height=1500)",
          u"style(type=group) group(2 newpage) title('Sales')", u"style(type=group) group(9 -1 2)",
          u"style(type=group) group(9)", u"style(type=tree) group(2)", u"style(type=gridtree) group(2 3)",
          u"style(type=nested)", u"style(type=tabular) rowframe(rows_per_detail=2)",
          u"style(type=grid table_qualify_names=yes report=yes)",
          u"style(type=group table_qualify_names=yes) group(2)"}) {
        // Names the style in every failure of this round, including those that are reported from
        // inside retrieved().
        SCOPED_TRACE(ShrToUtf8(style));
        Generated report = generate(u"select * from sale", style);
        EXPECT_EQ(report.error, "");
        // Saving needs a report with its rows, so the argument checks compiling and retrieving
        // before the PDF is made. Only the presence of output is tested, not its looks.
        EXPECT_FALSE(rfPdfSaveToBlob(retrieved(report, 2).instance).empty());
    }
}

// With rows_per_detail=2 one detail band holds two rows, so each column has to appear twice in the
// definition, once for each row_in_detail.
TEST_P(FromSelect, AFormWithTwoRowsSideBySideShowsBoth) {
    Generated report = generate(u"select note from sale order by id", u"style(type=form) rowframe(rows_per_detail=2)");
    retrieved(report, 2);
    EXPECT_THAT(report.text, HasSubstr("row_in_detail=1 "));
    EXPECT_THAT(report.text, HasSubstr("row_in_detail=2 "));
    // These three styles do not repeat their columns within the band, so the requested 2 has to be
    // answered with 1.
    for (const std::u16string style :
         {u"style(type=group) group(1)", u"style(type=gridtree) group(1)", u"style(type=nested)"}) {
        report = generate(u"select note, big from sale", style + u" rowframe(rows_per_detail=2)");
        EXPECT_EQ(report.answer("rowframe.rows_per_detail"), "1") << "every second row would be missing";
    }
}

TEST_P(FromSelect, AGridTreeHasRoomForAllItsGroups) {
    Generated report = generate(u"select * from sale", u"style(type=gridtree) group(2 3)");
    // Column 3, note, is the second group, yet it has to fit into the header of the first one.
    // With a y of 4 and a height of 76, that header would need a height of at least 80.
    EXPECT_GE(report.number("rowframe.header.1.height"), report.number("note.y") + report.number("note.height"));
}

TEST_P(FromSelect, HeadingsOfSeveralTablesNameTheirs) {
    // The second case joins shop to itself. Only the aliases near and far tell the two towns
    // apart, so the heading has to take the alias and not the name of the table.
    const std::pair<const char16_t*, std::vector<std::string>> cases[] = {
        {u"select note, town from sale join shop on shop.id = shop_id", {"Sale~r~nNote", "Shop~r~nTown"}},
        {u"select near.town, far.town from shop near join shop far on near.id < far.id",
         {"Near~r~nTown", "Far~r~nTown"}}};
    for (const auto& [select, headings] : cases) {
        const Generated report = generate(select);
        EXPECT_EQ(report.error, "");
        // The ~r~n is looked for as four written characters, the escaped line break of the
        // definition, and not as a real one.
        for (const std::string& heading : headings)
            EXPECT_THAT(report.text, HasSubstr("text=\"" + heading + '"'));
    }
}

TEST_P(FromSelect, LeavesToTheDatabaseWhatItFillsIn) {
    // Each column after a is a different kind that the database fills or stores in its own way: a
    // computed one, a bit or boolean, and on PostgreSQL a required one with a default from a
    // sequence. An explicit value for twice, or a null for place, would make PostgreSQL refuse the
    // insert.
    database.run((isPostgres() ? u"create sequence numbers;" : u"") + std::u16string(u"create table made (id ") +
                 identityType() + u" primary key, a integer, twice integer generated always as (a * 2) stored, flag " +
                 (isMariaDb() ? u"bit(1)" : u"boolean") +
                 (isPostgres() ? u", place integer not null default nextval('numbers'))" : u")"));
    Generated made =
        generate(u"select id, a, twice, flag" + std::u16string(isPostgres() ? u", place" : u"") + u" from made");
    RFRowframe& report = retrieved(made, 0);
    // The report is empty, so this is its only row. InsertRow returns the row's number, which both
    // rounds below use.
    const int row = report.InsertRow(0);
    // The first round inserts the row with a = 3, and the second updates the same row to a = 4.
    // The second can find it only if the report has learned the id that the database gave to it.
    for (const int a : {3, 4}) {
        set(made, row, 2, RFValueView::ofNumber(a));
        set(made, row, 4, RFValueView::ofNumber(1));
        EXPECT_EQ(report.Update(), 0) << ShrToUtf8(report.table->connection.errorText);
        ShrDbCommit(*transaction);
    }
    // One row proves that the second round did not insert again, and 8 is the database's own 4 *
    // 2. The column place is left out so that one expectation fits all databases.
    EXPECT_EQ(database.query(u"select id, a, twice, flag from made"), "1|4|8|1\n");
}

// PostgreSQL has no equality operator for json or point. Update() looks for the row by its old
// values, so a where clause that compared b would fail even though only a has changed.
TEST_P(FromSelect, DoesNotCompareWhatTheDatabaseCannot) {
    if (!isPostgres())
        return;
    database.run(u"create domain facts as json");
    for (const std::u16string type : {u"json", u"json[]", u"facts", u"point"}) {
        // The literal '{}' serves three of the types: it is an empty object for json and for the
        // domain over it, and an empty array for json[]. Only point needs a value of its own.
        database.run(u"drop table if exists made; create table made (id integer primary key, a integer, b " + type +
                     u"); insert into made values (1, 2, " + (type == u"point" ? u"'(1,2)'" : u"'{}'") + u")");
        Generated made = generate(u"select id, a, b from made");
        RFRowframe& report = retrieved(made, 1);
        set(made, 1, 2, RFValueView::ofNumber(3));
        EXPECT_EQ(report.Update(), 0) << ShrToUtf8(type + report.table->connection.errorText);
        // Ends the transaction that has used the table; otherwise the drop at the start of the
        // next round would wait for its lock.
        ShrDbCommit(*transaction);
    }
}

// Both column names have a meaning in the definition language: rowframe is the object itself and
// not is an operator. They get the suffix _1, while the select and the database keep the real
// names.
TEST_P(FromSelect, NamesThatMeanSomethingElseAreReplaced) {
    // The writer quotes the name in the way of the dialect, because not is a reserved word in SQL
    // as well.
    database.run(u"create table odd (rowframe integer primary key, " + transaction->connection->writer().name(u"not") +
                 u" integer); insert into odd values (1, 5); insert into odd values (2, 6)");
    Generated report = generate(u"select * from odd", u"style(type=group) group(1)");
    retrieved(report, 2);
    // The answers come back one to a line. The sum of 5 and 6 shows that the replaced name also
    // works inside an expression.
    EXPECT_EQ(report.answer("rowframe_1.type evaluate('sum(not_1)',1)"), "column\n11");
}

TEST_P(FromSelect, DeclaresWhatTheDatabaseKnows) {
    Generated report = generate(u"select id, town from shop", u"");
    // The comparison is exact down to tabs, line ends and doubled blanks, so a change in the order
    // or spacing of the attributes shows here first. In SQLite an integer primary key numbers
    // itself and holds 64 bits, hence decimal(0) and identity there, while the servers report a
    // plain long.
    EXPECT_THAT(
        report.text,
        testing::StartsWith(
            "release 25;\r\nrowframe(units=0 timer_interval=0 color=1073741824 processing=0 print.margin.bottom=0 "
            "print.margin.left=0"
            " print.margin.right=0 print.margin.top=0 print.preview.buttons=no )\r\ntable(\r\n\tcolumn=(type=" +
            std::string(!isSqlite() ? "long update=yes key=yes" : "decimal(0) update=yes key=yes identity=yes") +
            " updatewhereclause = yes name=id  dbname=\"shop.id\")\r\n\tcolumn=(type=char(10) update=yes "
            "updatewhereclause = yes name=town "
            " dbname=\"shop.town\")\r\n\tretrieve=\"select id, town from shop\"\r\n\tupdate=\"shop\" "
            "updatewhere=1)\r\nheader(height="));
    EXPECT_THAT(report.text, testing::EndsWith(" name=town_t )\r\nhtmltable(border=\"0\" cellpadding=\"1\" "
                                               "cellspacing=\"1\" generatecss=\"no\" nowrap=\"no\")"));

    // Only the scale of a decimal is kept, so decimal(9,2) becomes decimal(2). A bigint becomes
    // decimal(0), which keeps all its digits, and a text without a declared length becomes
    // char(0).
    report = generate(u"select * from sale");
    EXPECT_EQ(report.answer("note.coltype sold.coltype unit_price.coltype big.coltype"),
              "char(0)\ndate\ndecimal(2)\ndecimal(0)");
    EXPECT_EQ(report.answer("unit_price_t.text unit_price.format unit_price_t.alignment note_t.alignment"),
              "Unit Price\n#,##0.00\n1\n0");
    // The identity column gets tabsequence 0, so it is not entered when tabbing, and the first
    // column that can be edited starts at 10.
    EXPECT_EQ(report.answer("id.identity id.tabsequence shop_id.tabsequence"), "yes\n0\n10");
}

// Drivers make up a length where none is declared.
TEST_P(FromSelect, TextsWithoutADeclaredLengthTakeAll) {
    if (!isPostgres())
        return;
    database.run(u"create domain short_word as varchar(7); create domain any_word as varchar;"
                 u"create table words (a varchar, b varchar(255), c json, d jsonb, e text[], f any_word, g short_word,"
                 u"h char(3), i uuid)");
    // The select mixes plain columns, domains, casts and expressions, since a length can get lost
    // or be made up on each of these ways.
    Generated report = generate(u"select a, b, c, d, e, f, g, h, a || 'x' as j, a::varchar as k, d->'x' as l, "
                                u"upper(b)::varchar as m from words");
    // Real lengths have to survive: b keeps its 255 and g finds 7 through its domain. An
    // expression has no declared length even when its source has one, so upper(b)::varchar gives
    // char(0) and not char(255).
    EXPECT_EQ(
        report.answer("a.coltype b.coltype c.coltype d.coltype e.coltype f.coltype g.coltype h.coltype "
                      "j.coltype k.coltype l.coltype m.coltype"),
        "char(0)\nchar(255)\nchar(0)\nchar(0)\nchar(0)\nchar(0)\nchar(7)\nchar(3)\nchar(0)\nchar(0)\nchar(0)\nchar(0)");
}

// A made-up text in the place of the argument would be none of its values.
TEST_P(FromSelect, ATextArgumentMeetsAnyType) {
    if (!isPostgres())
        return;
    database.run(u"create type mood as enum ('fine', 'sad'); create table days (id uuid, felt mood)");
    // Both arguments are declared as strings although they are compared with an enum and a uuid.
    // PostgreSQL rejects a text that is not a valid value of such a type, so the select has to be
    // described without one.
    const RFRetrieveArgument arguments[] = {{u"felt", RFValueType::string}, {u"id", RFValueType::string}};
    Generated report = generate(u"select id, :felt as wanted from days where felt = :felt and id in (:id)",
                                u"style(type=grid)", arguments);
    EXPECT_EQ(report.error, "");
    // A uuid is written with 32 hexadecimal digits and 4 hyphens, which makes 36. The argument
    // itself has no declared length and gives char(0).
    EXPECT_EQ(report.answer("id.coltype wanted.coltype"), "char(36)\nchar(0)");
}

TEST_P(FromSelect, UpdatesItsTableUnderTheNamesThatItHasThere) {
    // The alias sold is also the name of another column of sale. If Update() wrote by alias, the
    // text would go to the date column instead of note, and number would not be found at all.
    Generated made = generate(u"select id as number, note as sold, big, unit_price * 2 as twice from sale order by id");
    RFRowframe& report = retrieved(made, 2);
    set(made, 1, 2, RFValueView::ofText(u"bulb"));
    set(made, report.InsertRow(0), 2, RFValueView::ofText(u"new"));
    // One call writes both the changed first row and the inserted one. The computed twice has no
    // column to go to and must stay out of both statements.
    EXPECT_EQ(report.Update(), 0) << ShrToUtf8(report.table->connection.errorText);
    ShrDbCommit(*transaction);
    // The big of the first row is unchanged to the last digit. The new row got id 3 from the
    // database and null for the column that was not set.
    EXPECT_EQ(database.query(u"select id, note, big from sale order by id"),
              "1|bulb|9007199254740993\n2|desk|2\n3|new|null\n");
}

TEST_P(FromSelect, OnlyOneWholeKeyMakesItUpdatable) {
    database.run(
        u"create table pair (a integer, b integer, c integer, primary key (a, b)); create table loose (a integer)");
    // A question mark means that no table can be updated. The table pair needs both a and b for
    // its key, and calling c by the name b does not replace the real one. In the case with the
    // common table expression, shop is only a name for a query and must not be taken for the real
    // table.
    const std::pair<const char16_t*, const char*> cases[] = {
        {u"select a, b from pair", "pair"},
        {u"select a, c from pair", "?"},
        {u"select a, c as b from pair", "?"},
        {u"select a, b, c + 1 from pair", "?"},
        {u"select * from loose", "?"},
        {u"select sale.id, town from sale join shop on shop.id = shop_id", "?"},
        {u"select id from shop union select id from sale", "?"},
        {u"with shop as (select id from sale) select id from shop", "?"},
        {u"CVSELECT(COLUMN(NAME=\"shop.id\") COLUMN(NAME=\"shop.town\"))", "shop"},
    };
    for (const auto& [sql, table] : cases)
        EXPECT_EQ(generate(sql).answer("rowframe.table.updatetable"), table) << ShrToUtf8(sql);
}

TEST_P(FromSelect, NamesOfJoinsAndRepeatedColumnsDiffer) {
    Generated report = generate(u"select sale.id, shop.id, town, town, 1 + 1 from sale, shop where shop.id = shop_id");
    // In a join, a name is made of table and column. The second town gets _1, and the nameless sum
    // is called after its position, the fifth, padded to four digits.
    EXPECT_EQ(report.answer("rowframe.table.columns"), "sale_id\tshop_id\tshop_town\tshop_town_1\tcompute_0005");
    EXPECT_THAT(report.text, HasSubstr("text=\"Sale~r~nId\""));
    retrieved(report, 2);
}

// SQLite keeps what does not fit a declaration; the servers have numbers of their own.
TEST_P(FromSelect, AwkwardValuesComeThroughWhole) {
    // A case has the declared type of the column, the SQL literal to store, and the text that
    // string(v) must give back.
    struct Case {
        std::u16string type, value;
        std::string shown;
    };
    // None of these values fits its declaration: the int holds 2.5, and the date carries a time. A
    // conversion to the declared type would cut off or lose part of them, so the text shown has to
    // prove that all of it arrived.
    const std::vector<Case> ofSqlite = {{u"timestamp", u"'2026-01-02T10:11:12Z'", "2026-01-02T10:11:12Z"},
                                        {u"datetime", u"1700000000", "1700000000"},
                                        {u"date", u"'2026-01-02 10:30:00'", "1/2/2026 10:30:00"},
                                        {u"int", u"2.5", "2.5"},
                                        {u"boolean", u"'true'", "true"}};
    // The unsigned value is 2^64 - 1, beyond the range of a signed 64-bit integer.
    const Case ofServer = isPostgres() ? Case{u"money", u"1234.5", "1234.5"}
                                       : Case{u"bigint unsigned", u"18446744073709551615", "18446744073709551615"};
    int number = 0;
    // Both branches yield a vector by value, and the range-for keeps that temporary alive for the
    // whole loop.
    for (const Case& tried : isSqlite() ? ofSqlite : std::vector{ofServer}) {
        // Every case gets a table of its own, odd1, odd2 and so on, so nothing has to be dropped
        // while the open transaction may still hold the table before.
        const std::u16string table = u"odd" + ShrIntegerText(++number);
        database.run(u"create table " + table + u" (v " + tried.type + u"); insert into " + table + u" values (" +
                     tried.value + u")");
        Generated report = generate(u"select v from " + table);
        retrieved(report, 1);
        EXPECT_EQ(report.answer("evaluate('string(v)', 1)"), tried.shown);
    }
}

// MariaDB writes 0000-00-00, and what PostgreSQL calls infinity comes as the same from its driver.
TEST_P(FromSelect, ADateOfNoDayLeavesItsColumnOneOfDates) {
    const std::u16string noDay = isPostgres() ? u"'infinity'" : u"'0000-00-00'";
    // The setting is cleared so that MariaDB takes the zero date whatever mode the server runs in.
    // The first row holds the date of no day twice and the second row real values, so both kinds
    // pass through the same columns.
    database.run((isMariaDb() ? u"set sql_mode = '';" : u"") +
                 std::u16string(u"create table lease (id integer primary key, note varchar(9), till date, seen ") +
                 momentType() + u"); insert into lease values (1, 'a', " + noDay + u", " + noDay +
                 u"), (2, 'b', '2026-03-04', '2026-03-04 05:06:07')");
    Generated made = generate(u"select * from lease order by id");
    RFRowframe& report = retrieved(made, 2);
    // The odd first row must not turn the column into text: the date in the second row is still
    // read and formatted as one.
    EXPECT_EQ(made.answer("till.coltype evaluate('string(till)', 2)"), "date\n3/4/2026");
    EXPECT_EQ(made.answer("seen.coltype"), "datetime");
    set(made, 1, 2, RFValueView::ofText(u"new"));
    // The row changed here is the one without a real date. It can be written only if its old
    // values, as sent back in the where clause, still find it.
    EXPECT_EQ(report.Update(), 0) << ShrToUtf8(report.table->connection.errorText);
    ShrDbCommit(*transaction);
    EXPECT_EQ(database.query(u"select note from lease where till = " + noDay), "new\n");
}

// SQLite keeps more than it declares.
TEST_P(FromSelect, ATextWithoutRoomCanBeCorrected) {
    if (!isSqlite())
        return;
    // SQLite does not enforce varchar(5), so the eight letters of Stokholm are stored in full.
    database.run(u"create table t (id integer primary key, name varchar(5)); insert into t values (1, 'Stokholm')");
    Generated made = generate(u"select * from t");
    RFRowframe& report = retrieved(made, 1);
    // Typing goes into the current item, so the test stops here if the column cannot be entered.
    ASSERT_EQ(rfSetCurrentItem(report, 1, 2), 0);
    // Ten letters exceed both the declared five and the eight already there, and are refused. The
    // eight letters tried next are accepted: a text that is already too long may be replaced by
    // one of the same length.
    rfTypeText(report, u"Stockhoolm");
    EXPECT_FALSE(rfAcceptText(report));
    rfTypeText(report, u"Stockhlm");
    EXPECT_TRUE(rfAcceptText(report)) << made.text;
    EXPECT_EQ(report.Update(), 0);
    ShrDbCommit(*transaction);
    EXPECT_EQ(database.query(u"select name from t"), "Stockhlm\n");
}

TEST_P(FromSelect, BytesMayBeTypedAsTheyAreShown) {
    database.run(u"create table pic (id integer primary key, data " +
                 std::u16string(isPostgres()  ? u"bytea); insert into pic values (1, '\\x00ff')"
                                : isMariaDb() ? u"varbinary(9)); insert into pic values (1, x'00ff')"
                                              : u"blob); insert into pic values (1, x'00ff')"));
    Generated made = generate(u"select * from pic");
    RFRowframe& report = retrieved(made, 1);
    // The column must have a tabsequence other than 0 before it can become the current item. The
    // call answers with something that tests false when the change succeeded.
    EXPECT_FALSE(rfInstanceModify(report.instance, u"data.tabsequence=20"));
    ASSERT_EQ(rfSetCurrentItem(report, 1, 2), 0);
    // The editor shows the bytes as 0x00FF. Two more digits are one more byte, so 0x00FF27 is what
    // must be stored.
    rfTypeText(report, rfEditorText(report) + u"27");
    EXPECT_TRUE(rfAcceptText(report)) << made.text;
    EXPECT_EQ(report.Update(), 0);
    // Reads the bytes back within the same transaction. Unlike in set(), the row counts from 0
    // here, while the column still counts from 1.
    EXPECT_EQ(retrieved(made, 1).instance.columns->primary.item(0, 2).text, u"0x00FF27");
    // The change has to be committed before the next statement, which runs outside this
    // transaction and would neither see it nor get past its lock.
    ShrDbCommit(*transaction);
    database.run(u"update pic set data = null");
    set(made, 1, 2, RFValueView::ofText(u"0xAA"));
    // The report still remembers 0x00FF27 as the old value, but the row now holds null. The where
    // clause matches no row, and Update() has to report that instead of counting it as done.
    EXPECT_EQ(report.Update(), -1) << "somebody else has changed them";
}

TEST_P(FromSelect, AColumnOfMixedValuesDoesNotHideItsRow) {
    if (!isSqlite())
        return;
    // The last column has no type, so SQLite keeps the 5 as an integer and 'five' as a text. There
    // an integer 5 does not equal the text '5'; if the old value came back as text, the first row
    // would not be found.
    database.run(u"create table mixed (id integer primary key, note text, anything);"
                 u"insert into mixed values (1, 'a', 5); insert into mixed values (2, 'b', 'five')");
    Generated made = generate(u"select * from mixed");
    RFRowframe& report = retrieved(made, 2);
    set(made, 1, 2, RFValueView::ofText(u"new"));
    EXPECT_EQ(report.Update(), 0);
}

TEST_P(FromSelect, TotalsAreNumbersAlsoWithoutRows) {
    // The third member of days marks it as a list, which is declared as datelist and can stand
    // inside in (...).
    const RFRetrieveArgument arguments[] = {{u"least", RFValueType::number}, {u"days", RFValueType::date, true}};
    // The apostrophe and the :no stand in a comment. Neither may open a string or count as an
    // argument, or the real :least and :days behind it would be missed or the select refused.
    Generated report = generate(u"select note, sum(unit_price) as total, count(*) from sale -- it's :no argument\n"
                                u"where unit_price > :least and sold in (:days) group by note",
                                u"style(type=group) group(1)", arguments);
    EXPECT_THAT(report.text, HasSubstr("\r\narguments=((\"least\", number), (\"days\", datelist)) sort=\"note a \")"));
    EXPECT_THAT(report.text, HasSubstr("expression=\"sum(total for group 1)\""));
    // The count has no alias and is the third column, hence compute_0003.
    EXPECT_THAT(report.text, HasSubstr("expression=\"sum(compute_0003 for all)\""));
    // Only the lamp passes: 12.5 is above 5, and its date is in the list. The desk costs enough
    // but was sold on another day, so one row remains and the total is 12.5.
    const RFRetrieveArgList values = {{RFValueType::number, false, {RFValueView::ofNumber(5)}},
                                      {RFValueType::date, true, {*RFValue::parse(u"2024-01-31", RFValueType::date)}}};
    retrieved(report, 1, &values);
    EXPECT_EQ(report.answer("evaluate('sum(total for all)', 1)"), "12.5");
    // A reference that is not among the given arguments is an error, found before anything is
    // retrieved.
    EXPECT_EQ(generate(u"select :other from sale", u"", arguments).error,
              "Arguments for select are invalid or incomplete.");
}

TEST_P(FromSelect, ColumnsKeepTheirNamesWhateverFollows) {
    // What follows the alias here is a comment of either kind, a limit clause or a semicolon. None
    // of it may become part of the column's name.
    for (const std::u16string select :
         {u"select sum(unit_price) as total /* euros */ from sale",
          u"select sum(unit_price) as total -- euros\nfrom sale", u"select 1 as total limit 1", u"select 1 as total;"})
        EXPECT_EQ(generate(select).answer("rowframe.table.columns"), "total") << ShrToUtf8(select);
}

TEST_P(FromSelect, OddNamesAndTitlesMeanTheSame) {
    const ShrSqlWriter& writer = transaction->connection->writer();
    // The name is handed over in standard quoting, where a doubled quote stands for one, so the
    // table is called Odd "T~. The writer turns that into the quoting of the dialect. Quotes and
    // tildes matter because the definition text uses them as delimiter and escape.
    const std::u16string table = writer.name(u"\"Odd \"\"T~\"");
    database.run(u"create table " + table + u" (" + writer.name(u"\"Key.1\"") + u" integer primary key, " +
                 writer.name(u"\"it's ~\"\"x\"\" \\\"") + u" varchar(9)); insert into " + table + u" values (1, 'a')");
    const std::u16string sql = u"select * -- all \"~\n from " + table;
    Generated made = generate(sql);
    RFRowframe& report = retrieved(made, 1);
    // The select went into the definition escaped and came out through the compiler, so it must
    // equal the original character by character, including its comment and line break.
    EXPECT_EQ(report.table->source, sql);
    set(made, 1, 2, RFValueView::ofText(u"b"));
    EXPECT_EQ(report.Update(), 0) << ShrToUtf8(report.table->connection.errorText);
    ShrDbCommit(*transaction);
    EXPECT_EQ(database.query(u"select * from " + table), "1|b\n");

    // In the style, ~" and ~' stand for the quotes and ~~ for one tilde, so the title reads "Q~1"
    // 'x'. In the definition, which is delimited by double quotes, those and the tilde are escaped
    // again while the single quotes stay plain.
    made = generate(sql, u"style(type=group) group(2) title('~\"Q~~1~\" ~'x~'')");
    EXPECT_THAT(made.text, HasSubstr("text=\"~\"Q~~1~\" 'x'\""));
    retrieved(made, 1);
}

TEST_P(FromSelect, APointMayBePartOfAColumnsName) {
    const ShrSqlWriter& writer = transaction->connection->writer();
    database.run(u"create table part (" + writer.name(u"\"No.\"") + u" integer primary key, " +
                 writer.name(u"\"Art.No\"") + u" varchar(9)); insert into part values (1, 'a')");
    Generated report = generate(u"select * from part");
    retrieved(report, 1);
    // In the names used by the definition, a point becomes an underscore, since there it separates
    // an object from its property. The heading of no_ is therefore no__t, with one underscore of
    // its own and one from the suffix, while the titles shown keep the point.
    EXPECT_EQ(report.answer("no_.type art_no.type no__t.text art_no_t.text"), "column\ncolumn\nNo.\nArt.No");

    report = generate(u"select " + writer.name(u"\"No.\"") + u" as " + writer.name(u"\"Running No. of\"") + u", 2 as " +
                      writer.name(u"\"Amt. EUR\"") + u" from part");
    retrieved(report, 1);
    // Points and blanks are each replaced, so the name "Running No. of" has two underscores after
    // no. The database name keeps its quotes, which mark the point as part of the name and not as
    // the end of a table's name.
    EXPECT_EQ(report.answer("running_no__of.type amt__eur.dbname"), "column\n\"Amt. EUR\"");
}

TEST_P(FromSelect, ChangesNothingAndSaysWhatIsWrong) {
    EXPECT_THAT(generate(u"delete from sale").error, HasSubstr("gives no columns"));
    // On a database that knows returning, this statement does give columns, so asking for them
    // must not carry it out. The commit that follows would make a deletion permanent, and the
    // count would show it. The result is ignored because the databases answer differently.
    generate(u"delete from sale returning id");
    ShrDbCommit(*transaction);
    EXPECT_EQ(database.query(u"select count(*) from sale"), "2\n");

    EXPECT_THAT(generate(u"select nothing_here from sale").error,
                testing::EndsWith("\n\nselect nothing_here from sale"));
    EXPECT_EQ(generate(u"").error, "Empty string is not a valid SQL Select.");
    // A bad clause is reported, but the definition is still made, and the valid type=grid before
    // it takes effect.
    Generated report = generate(u"select id from shop", u"style(type=grid) wrong(");
    EXPECT_EQ(report.error, "Style string 'style(type=grid) wrong(' is not valid.");
    EXPECT_EQ(report.answer("rowframe.processing"), "1");

    std::u16string wide = u"select id";
    // One column is there already and the loop adds 999, so the select has exactly the 1000 that
    // are allowed. The last check adds one more.
    for (int i = 1; i < 1000; ++i)
        wide += u", id";
    EXPECT_EQ(generate(wide + u" from shop").answer("rowframe.column.count"), "1000");
    EXPECT_EQ(generate(wide + u", id from shop").error, "Cannot generate Rowframe with more than 1000 columns.");
}

TEST_P(FromSelect, ProceduresAreCalled) {
    if (!isPostgres()) {
        EXPECT_NE(generate(u"execute towns").error, "");
        return;
    }
    // The function returns a table, so calling it gives rows in the way a stored procedure does
    // elsewhere.
    database.run(u"create function towns(below integer) returns table(town varchar) language sql as 'select town from "
                 u"shop where id < below'");
    const RFRetrieveArgument arguments[] = {{u"below", RFValueType::number}};
    Generated report = generate(u"1 execute towns :below", u"", arguments);
    EXPECT_THAT(report.text, HasSubstr("\r\n\tprocedure=\"1 execute towns :below\"\r\narguments="));
    // With 2 as the limit, only the shop with id 1 lies below it, so one row is expected.
    const RFRetrieveArgList values = {{RFValueType::number, false, {RFValueView::ofNumber(2)}}};
    retrieved(report, 1, &values);
}

// Adds the catalog tables, from which generate() takes headings, labels, fonts, formats,
// validation rules and edit styles. They link to each other by name: a column in cv_columns names
// its format, rule and edit style, and the other tables hold them.
class FromCatalogs : public FromSelect {
protected:
    void SetUp() override {
        // The base opens the transaction before the catalog tables exist, so whether there are any
        // cannot be settled on connecting.
        FromSelect::SetUp();
        // The table is entered once as SALE and once as sale, and both rows must be found for it.
        // The rule holds an @a inside a quoted string, and the note column names an edit style for
        // which no row exists yet.
        database.run(
            u"create table cv_tables (cvt_tnam text, cvd_fhgt integer, cvd_fwgt integer, cvd_fitl text, cvd_fptc "
            u"integer, cvd_ffce text,"
            u" cvh_fhgt integer, cvh_fwgt integer, cvh_ffce text, cvl_fhgt integer, cvl_ffce text);"
            u"insert into cv_tables values ('sale', -12, 400, 'Y', 49, 'Courier New', -14, 700, 'Arial', -7, 'Times "
            u"New Roman');"
            u"create table cv_columns (cvc_tnam text, cvc_cnam text, cvc_labl text, cvc_lpos integer, cvc_hdr text, "
            u"cvc_hpos integer,"
            u" cvc_jtfy integer, cvc_mask text, cvc_case integer, cvc_hght integer, cvc_wdth integer, cvc_ptrn text, "
            u"cvc_init text, cvc_cmnt text, cvc_edit text);"
            u"insert into cv_columns values ('SALE', 'unit_price', 'Each', 24, 'Price~r~neach', 25, 23, 'money', null, "
            u"128, 320, 'positive', '5', 'net \"price\"', null);"
            u"insert into cv_columns (cvc_tnam, cvc_cnam, cvc_case, cvc_edit) values ('sale', 'note', 27, 'style');"
            u"create table cv_formats (cvf_name text, cvf_frmt text); insert into cv_formats values ('money', '0.00 "
            u"\"EUR\"');"
            u"create table cv_validations (cvv_name text, cvv_vald text, cvv_msg text);"
            u"insert into cv_validations values ('positive', '@price > 0 or ''@a~''\"'' = ''''', '''Not '' + @price');"
            u"create table cv_edit_styles (cve_name text, cve_seqn integer, cve_flag bigint, cve_work text, cve_edit "
            u"text)");
    }
};
// A derived fixture is a suite of its own and needs its own instantiation. The tests of the base
// are not repeated.
ROWFRAME_ON_EVERY_DATABASE(FromCatalogs);

TEST_P(FromCatalogs, GiveHeadingsFontsFormatsAndRules) {
    Generated report = generate(u"select * from sale", u"style(type=tabular) rowframe(units=1)");
    // @price becomes the number typed, real(gettext()), but the message uses the plain text. The
    // @a stays because it is inside a string that goes on past the escaped quote ~'. Writing it
    // into the definition then escapes each quote and tilde once more, so ~' turns into ~~~'.
    EXPECT_THAT(
        report.text,
        HasSubstr(
            R"( validation=" real(gettext())  > 0 or ~'@a~~~'~"~' = ~'~'" validationmsg="~'Not ~' +  gettext() " update=yes)"));
    EXPECT_THAT(report.text, HasSubstr("text=\"Price~r~neach\""));
    EXPECT_THAT(
        report.text,
        HasSubstr(
            R"(format="0.00 ~"EUR~"" alignment="0" tag="net ~"price~""font.face="Courier New" font.height="-12")"));
    // The edit style named for note has no rows here, so the column falls back to a plain edit and
    // still takes its upper case from cv_columns.
    EXPECT_THAT(report.text, HasSubstr(R"(edit.limit=0 edit.case=upper )"));
    EXPECT_EQ(
        report.answer(
            "unit_price.initial unit_price_t.alignment id.font.italic id.font.pitch id.font.family id_t.font.height"),
        "5\n2\n1\n1\n3\n-14");
    // The stored height of 128 comes out as 2 lines and the width of 320 as at least 10 average
    // characters, which makes 64 to a line and 32 to a character.
    EXPECT_EQ(report.number("unit_price.height"), 2 * CVFont().metrics().height);
    EXPECT_GE(report.number("unit_price.width"), 10 * CVFont().metrics().averageCharWidth);

    // A form uses the labels and their font where the tabular style used the headings. The column
    // note has no label in the catalog, so its name with a colon takes the place.
    report = generate(u"select * from sale", u"style(type=form)");
    EXPECT_EQ(report.answer("unit_price_t.text unit_price_t.font.face note_t.text"), "Each\nTimes New Roman\nNote:");
    EXPECT_GT(report.number("unit_price_t.x"), report.number("unit_price.x"));
}

// Whoever may create tables brings words, not expressions or objects.
TEST_P(FromCatalogs, TakeNothingThatRuns) {
    // Both literals mean the same to the definition language: one has a real tab, the other its
    // written form ~t. A tab inside a property separates its value from an expression, so the rest
    // would be evaluated instead of shown.
    const std::u16string text = u"'a\t''ran'''", escaped = u"'a~t''ran'''";
    // The name of the list style contains a closing bracket and the start of a text object, and
    // its display column a quote. Each has to stay a single value and must not end the clause it
    // is written into.
    database.run(u"delete from cv_columns;"
                 u"insert into cv_columns (cvc_tnam, cvc_cnam, cvc_hdr, cvc_labl, cvc_cmnt, cvc_mask, cvc_edit) values "
                 u"('sale', 'note', " +
                 text + u", " + text + u", " + text + u", " + text + u", 'box'), ('sale', 'id', " + escaped + u", " +
                 escaped + u", " + escaped +
                 u", null, 'list');"
                 u"insert into cv_edit_styles values ('list', 1, 16, 'name', 'x) text(name=added '),"
                 u"('list', 2, 0, 'displaycolumn', 'a\" b'), ('list', 3, 0, 'datacolumn', 'c'),"
                 u"('box', 1, 1, 'format', " +
                 text + u")");
    for (const char16_t* const style : {u"style(type=tabular)", u"style(type=form)"}) {
        Generated report = generate(u"select id, note, sold from sale", style);
        EXPECT_THAT(report.text, Not(HasSubstr("\t'ran'")));
        // The tab, real or written, has become a blank, and the bracket and the quote come back as
        // ordinary characters of their values.
        EXPECT_EQ(report.answer("id.ddrf.name id.ddrf.displaycolumn id.tag note.tag"),
                  "x) text(name=added \na\" b\na 'ran'\na 'ran'");
        // An exclamation mark answers for an object that does not exist, so the text in the name
        // has not created one.
        EXPECT_EQ(report.answer("added.type"), "!");
    }
}

TEST_P(FromCatalogs, TellTablesOfOneNameApart) {
    if (isSqlite())
        return;
    // The column cvc_ownr is added only here, so the catalogs are also read without it, as in the
    // other tests. One row belongs to hall and the other has no owner; the row without one must
    // serve the table outside hall.
    database.run(
        u"create schema hall; create table hall.sale (id integer primary key, note varchar(9));"
        u"alter table cv_columns add cvc_ownr varchar(9);"
        u"insert into cv_columns (cvc_tnam, cvc_cnam, cvc_hdr, cvc_ownr) values ('sale', 'note', 'Hall', 'hall');"
        u"insert into cv_columns (cvc_tnam, cvc_cnam, cvc_hdr) values ('sale', 'note', 'Any')");
    const Generated report = generate(u"select s.note as first, h.note as second from sale s, hall.sale h");
    ShrDbRollback(*transaction); // it holds the table
    // On MariaDB a schema is a database of its own, so it is dropped by hand. This comes before
    // the checks, which work on the text alone.
    database.run(u"drop table hall.sale; drop schema hall");
    EXPECT_THAT(report.text, HasSubstr("text=\"Any\""));
    EXPECT_THAT(report.text, HasSubstr("text=\"Hall\""));
}

TEST_P(FromCatalogs, GiveEveryEditStyle) {
    // The settings are pairs of SQL literals, name and value, separated by |. An empty inQuery
    // means that the query style expects the same clauses as the grid.
    struct Case {
        uint32_t flags;
        std::u16string settings;
        std::string clauses, inQuery;
    };
    // Entries end with a slash, and a tab separates what is shown from what is stored. A doubled
    // slash stands for one, so the list pairs On with Y and O/ff with N.
    const std::u16string codes = u"'values', 'On\tY/O//ff\tN/'";
    // The lowest byte of the flags chooses the kind of editor: 1 edit, 2 ddlb, 4 checkbox, 8
    // radiobuttons, 0x10 ddrf, 0x20 editmask, 0x40 inkedit and 0x80 richedit. The higher bits
    // switch its options. For a query, checkboxes and radio buttons turn into lists that allow
    // typing. The mask is split over two rows, whose parts ## and -# must be joined in the order
    // of their numbers.
    const Case cases[] = {
        {0x80880001, u"'limit', '7'|'format', '@@'|'accelerator', 'n'|" + codes,
         "accelerator=\"n\" edit.limit=7 edit.case=upper edit.format=\"@@\" edit.focusrectangle=no edit.autoselect=no "
         "edit.required=yes edit.codetable=yes ",
         "accelerator=\"n\" ddlb.limit=0 ddlb.allowedit=yes ddlb.case=upper ddlb.autohscroll=yes "},
        {0x85000002, codes, "ddlb.limit=0 ddlb.sorted=yes ddlb.allowedit=no ddlb.case=lower ddlb.useasborder=yes ",
         "ddlb.limit=0 ddlb.sorted=yes ddlb.allowedit=yes ddlb.case=lower ddlb.autohscroll=yes "},
        {0x20000004, codes,
         "checkbox.text=\"On\" checkbox.on=\"Y\" checkbox.off=\"N\" checkbox.scale=no checkbox.3d=yes ",
         "ddlb.limit=0 ddlb.allowedit=yes ddlb.case=any ddlb.autohscroll=yes "},
        {4, u"'values', 'Y/N/'",
         "checkbox.text=\" \" checkbox.on=\"Y\" checkbox.off=\"N\" checkbox.scale=no checkbox.3d=no ",
         "ddlb.limit=0 ddlb.allowedit=yes ddlb.case=any ddlb.autohscroll=yes "},
        {0x80000008, u"'columns', '2'|" + codes,
         "radiobuttons.columns=2 radiobuttons.lefttext=yes radiobuttons.scale=no ",
         "ddlb.limit=0 ddlb.allowedit=yes ddlb.case=any ddlb.autohscroll=yes ddlb.useasborder=no "},
        {0x00200010, u"'name', 'shops'|'displaycolumn', 'town'|'datacolumn', 'id'|'limit', '4'",
         "ddrf.name=shops ddrf.displaycolumn=town ddrf.datacolumn=id ddrf.percentwidth=0 ddrf.lines=0 ddrf.limit=4 "
         "ddrf.allowedit=no ddrf.case=any ddrf.useasborder=yes ",
         "ddrf.name=shops ddrf.displaycolumn=town ddrf.datacolumn=id ddrf.percentwidth=0 ddrf.lines=0 ddrf.limit=4 "
         "ddrf.allowedit=yes ddrf.case=any ddrf.useasborder=no "},
        {0x20000020, u"'mask', '##'|'mask', '-#'|'spinincr', '5'|'focusrectangle', '1'",
         "editmask.mask=\"##-#\" editmask.spin=yes editmask.spinincr=5 ",
         "edit.limit=0 edit.case=any edit.autoselect=no edit.autohscroll=yes "},
        {0x00000040, u"'insertastext', '1'|'width', '53'|'fittocurve', '1'",
         "inkedit.limit=0 inkedit.focusrectangle=no inkedit.autoselect=no inkedit.inkmode=0 inkedit.recognitiontimer=0 "
         "ink.antialiased=no"
         " ink.fittocurve=yes ink.pentip=0 ink.transparency=0 ink.rasteroperation=0 ink.color=0 ink.height=0 "
         "ink.width=53 "},
        {0x81000080, u"'limit', '9'", "richedit.limit=9 richedit.focusrectangle=no richedit.required=yes ",
         "richedit.limit=0 richedit.focusrectangle=no richedit.autohscroll=yes "},
        {0, u"'accelerator', '\"'", "accelerator='\"' "},
    };
    for (const Case& style : cases) {
        std::u16string statements = u"delete from cv_edit_styles";
        // Each setting becomes one catalog row. Without a further | the search gives npos, which
        // min turns into the length, and at = end + 1 then ends the loop. The offset serves as the
        // sequence number: it grows with each setting, so 'limit', '7' gets 0 and the next one
        // gets 13.
        for (size_t at = 0, end; at < style.settings.size(); at = end + 1) {
            end = std::min(style.settings.find(u'|', at), style.settings.size());
            statements += u";insert into cv_edit_styles values ('style', " + ShrIntegerText(int64_t(at)) + u", " +
                          ShrIntegerText(style.flags) + u", " + style.settings.substr(at, end - at) + u")";
        }
        // The transaction of the round before is closed first, since it may still hold the catalog
        // table that is about to be rewritten. A new one is opened once the rows are there.
        transaction = nullptr;
        database.run(statements);
        transaction = database.connect();
        Generated report = generate(u"select id, note from sale");
        // The word alignment directly behind the clauses makes sure that nothing more was written
        // than expected.
        EXPECT_THAT(report.text, HasSubstr("edit.name=\"style\" " + style.clauses + "alignment"));
        retrieved(report, 2);
        report = generate(u"select id, note from sale", u"style(type=query)");
        EXPECT_THAT(report.text, HasSubstr("edit.name=\"style\" " +
                                           (style.inQuery.empty() ? style.clauses : style.inQuery) + "alignment"));
        // For a checkbox in a query, the list offers only the two stored values, whether or not
        // the catalog gave texts to show for them.
        if (style.flags & 4) {
            EXPECT_THAT(report.text, HasSubstr(" values=\"Y/N/\" "));
        }
    }
}

// The transaction holds the answer of a server; there is no database.
TEST(FromCloud, UsesWhatTheServerTold) {
    CVTransaction transaction({});
    // These columns stand in for a described select. The flags contradict other facts on purpose
    // of coverage: id is marked as left out of the where clause and is also the key.
    transaction.description.columns = {
        {.name = u"id", .type = CVColumnType::integer, .isLeftOutOfWhere = true},
        {.name = u"photo", .type = CVColumnType::binary, .length = 21, .comparesBinaryInWhere = true},
        {.name = u"memo", .type = CVColumnType::longText, .length = 2001, .heading = u"Compute 3"}};
    // The key is given in capitals and must still match the column id.
    transaction.description.keyColumns = {u"ID"};
    const RFSyntaxRequest request{u"select * from hall.owner.item", {}, u"rowframe(units=1)"};
    Generated report = rfSyntaxFromSQL(transaction, request, RFColumnSource::cloud);
    // Being the key wins over isLeftOutOfWhere, since a row could not be found again without its
    // key.
    EXPECT_THAT(report.text, HasSubstr("(type=long update=yes key=yes updatewhereclause = yes "));
    EXPECT_THAT(report.text, HasSubstr("(type=char(20) validation=\"isnull("));
    EXPECT_THAT(report.text, HasSubstr("binaryhex = yes updatewhereclause = yes"));
    // Of hall.owner.item only the last part is the table's name here. The heading Compute 3 gets
    // no text object, so asking for memo_t.x ends the answer with an exclamation mark.
    EXPECT_EQ(report.answer(
                  "rowframe.table.updatetable photo.tabsequence memo.edit.nilisnull memo.updatewhereclause memo_t.x"),
              "item\n0\nyes\nno!");
    // The 2001 characters of memo would be far wider than the screen, so its width stops at three
    // quarters of it.
    EXPECT_EQ(report.number("memo.width"), GetSystemMetrics(CVSystemMetric::screenWidth) * 3 / 4);

    // With isGiven set, the same description is used although the request names no source. The
    // text differs slightly: there is no blank before validation.
    transaction.description.isGiven = true;
    EXPECT_THAT(Generated(rfSyntaxFromSQL(transaction, request)).text, HasSubstr("(type=char(20)validation=\"isnull("));
    transaction.description.isGiven = false;
    // A column of unknown type stops the generation, and the error names the column in brackets.
    transaction.description.columns[0].type = CVColumnType::other;
    EXPECT_THAT(Generated(rfSyntaxFromSQL(transaction, request, RFColumnSource::cloud)).error,
                HasSubstr("data type (id)"));
    // An error that the transaction already holds comes first in the message, followed by an empty
    // line and the select.
    transaction.fail(999, u"Gone");
    EXPECT_EQ(Generated(rfSyntaxFromSQL(transaction, request, RFColumnSource::cloud)).error,
              "Gone\n\nselect * from hall.owner.item");
}

TEST(DefaultArguments, StandForEveryReference) {
    const RFRetrieveArgument arguments[] = {
        {u"n", RFValueType::number}, {u"unused"}, {u"s", RFValueType::string, true}, {u"d", RFValueType::date}};
    // The quoted ':n''', the cast a::text and the comment must stay as they are. The real
    // references match regardless of case: a number becomes NULL, a text '0' and a date a fixed
    // day. The top 0 becomes top 1.
    const auto tried =
        rfDefaultArgs(u"select top 0 ':n''', a::text /* :x */ where :N in (:s) and :d", nullptr, arguments);
    EXPECT_EQ(ShrToUtf8(tried->sql), "select top 1 ':n''', a::text /* :x */ where NULL in ('0') and '1990-07-14'");
    // The index counts from 0, so 1 is the argument called unused.
    EXPECT_EQ(tried->firstUnused, 1);
    // A reference without a matching argument gives no result at all, so the caller has to test it
    // before using sql.
    EXPECT_FALSE(rfDefaultArgs(u"select :n", nullptr, {}));
    // Only a real top 0 with something behind it is rewritten: not the end of stop, nor one inside
    // a string or comment, nor one at the very end of the text.
    for (const std::u16string_view unchanged :
         {u"select stop 0 from t", u"select 'top 0 ' from t", u"select /* top 0 */ a from t", u"select top 0"})
        EXPECT_EQ(rfDefaultArgs(unchanged, nullptr, {})->sql, unchanged);
}

TEST(Headings, AreMadeOfNames) {
    // Words split at underscores and where a small letter meets a capital. A name all in capitals
    // is lowered first, so UNIT_PRICE becomes Unit Price, but the ID in CustomerID stays together
    // and keeps its capitals.
    for (const auto& [name, heading] : {std::pair{u"unit_price", u"Unit Price"},
                                        {u"UnitPrice", u"Unit Price"},
                                        {u"UNIT_PRICE", u"Unit Price"},
                                        {u"größe", u"Größe"},
                                        {u"CustomerID", u"Customer ID"}})
        EXPECT_EQ(ShrNameNormalize(name), heading);
}

} // namespace
