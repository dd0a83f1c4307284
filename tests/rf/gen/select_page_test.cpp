// Pages from selects, on real databases: what `--select` of the program shows.
#include "include/rowframe/generate.h"
#include "rf/data/database/retrieve/arguments.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/engine/rows/store/items.h"
#include "rf/gen/pages/select_page.h"
#include "rf/output/bands/shown_lines.h"
#include "rf/output/pdf/pdf_job.h"
#include "rf/output/saveas/facade.h"
#include "rf/output/saveas/passing_rows.h"
#include "rf/output/saveas/stored_data.h"
#include "runtime/log.h"
#include "tests/rf/gen/generated.h"
#include "tests/support/test_database.h"

#include <sqlite3.h>

#include <array>
#include <regex>

namespace {

// SQLite has no sequences: this function counts like one.
int sqliteRuns = 0;
// Has the signature of an SQLite extension's entry point, because SQLite itself calls it for each
// connection that is opened while it is registered. What it returns is the result of the
// registration, and anything but SQLITE_OK makes the opening fail.
int addSequence(sqlite3* database, char**, const void*) {
    // SQLite wants a plain function pointer, so this lambda may capture nothing. That is why the
    // counter stands outside of it.
    const auto count = [](sqlite3_context* context, int, sqlite3_value**) {
        // Counts before it answers: the first call gives 1, as a new sequence does, so sqliteRuns
        // is also the number of calls so far.
        sqlite3_result_int(context, ++sqliteRuns);
    };
    // The one argument is the name of the sequence, which is ignored: whatever name a select
    // gives, there is a single counter. Without SQLITE_DETERMINISTIC SQLite calls the function
    // again for each row, which the counting of rows relies on.
    return sqlite3_create_function(database, "nextval", 1, SQLITE_UTF8, nullptr, count, nullptr, nullptr);
}

// Strings the texts of all records together without anything between them, so tests can look for a
// part of the text or for none at all, but not count the records.
struct Warnings final : ShrLogAppender {
    void write(const ShrLogRecord& record) override { text += ShrToUtf8(record.text); }
    std::string text;
};

// Those from now on.
Warnings& newWarnings() {
    // Static, as it stays registered with the log after the test that asked for it has ended.
    static Warnings warnings;
    // The comma expression makes a value of the registration, and a static is initialized once, so
    // the log gets this object a single time however often the function is called.
    static const bool isHeard = (ShrAddLogAppender(warnings), true);
    // Each call empties the one shared object. A reference from an earlier call therefore sees the
    // new text, and a test may call this again without taking the result.
    warnings.text = isHeard ? "" : warnings.text;
    return warnings;
}

// Two instances take part in these tests: one runs the select, and the page is compiled from the
// definition that is written from its rows. The page then gets those rows handed over. Everything
// is read through the one transaction of the fixture.
class SelectPage : public DatabaseTest {
protected:
    void SetUp() override {
        // SQLite applies an automatic extension only to connections that are opened later, so this
        // has to come before the connect() below. The cast is needed because the interface takes a
        // function without parameters, though it calls it with three.
        sqlite3_auto_extension(reinterpret_cast<void (*)()>(addSequence));
        if (!isSqlite())
            database.run(u"create sequence runs");
        // Small numbers to check by hand: Ayr has amounts of 25 and 90, which makes 115, and all
        // three rows make 305. The third town is null, two rows share the kind desk, and
        // invoice_number and vintage are whole numbers that nobody would add up.
        database.run(u"create table sale (id integer primary key, town varchar(10), kind varchar(10), sold date,"
                     u" invoice_number integer, vintage integer, unit_price decimal(9,2), amount decimal(9,2));"
                     u"insert into sale values (1, 'Ayr', 'lamp', '2024-01-31', 1005, 1999, 12.5, 25);"
                     u"insert into sale values (2, 'Ayr', 'desk', '2024-02-29', 1006, 2001, 90, 90);"
                     u"insert into sale values (3, null, 'desk', '2024-03-01', 1007, 2003, 95, 190)");
        transaction = database.connect();
    }
    // The registration holds for the whole process, so without this the connections of later tests
    // would get the function as well. SQLite finds the entry by its pointer, which must be the one
    // given in SetUp.
    void TearDown() override { sqlite3_cancel_auto_extension(reinterpret_cast<void (*)()>(addSequence)); }

    // The instance gets a bare pointer and the fixture keeps the transaction, so whoever replaces
    // the transaction must connect an instance again before it retrieves. Returning the report
    // allows a call such as connected(x).Retrieve(...).
    RFRowframe& connected(RFInstance& instance) {
        instance.report->SetTransaction(transaction.get());
        instance.report->InitRuntime();
        return *instance.report;
    }

    // Goes the whole way from a select to a filled page: opens the select, retrieves, writes the
    // definition from the rows that came, compiles it and hands over the rows. Failures are
    // reported with EXPECT, so the steps after them still run, and an error in the definition is
    // thrown by compiled().
    Generated show(std::u16string_view sql, const RFPageWishes& wishes,
                   const std::vector<RFRetrieveArgument>& arguments = {}, const RFRetrieveArgList& values = {}) {
        const auto rows = rfOpenSelect(rfExtensions(), sql, arguments, wishes);
        // A negative result is a failure. The text of the database goes into the message, since
        // the select alone seldom tells what was wrong.
        EXPECT_GE(connected(*rows).Retrieve(false, &values), 0) << ShrToUtf8(rows->report->table->connection.errorText);
        Generated page(RFGenerated{rfSelectPage(*rows), u""});
        // The page needs the transaction for tests that retrieve through it later. For the rows
        // below no select is run, which RunsItsSelectOnceWhateverIsMadeOfIt counts.
        connected(page.compiled());
        EXPECT_TRUE(rfGiveSelectedRows(*rows, page.compiled()));
        return page;
    }

    // How many numbers the selects have taken so far. A server can only be asked by taking one
    // more: after three rows nextval gives 4, and less 1 that is 3. So on servers each call moves
    // the sequence on by one, which the caller has to add. The line end is there because the
    // answer of query has one, too.
    std::string runs() {
        return isSqlite() ? std::to_string(sqliteRuns) + "\n"
                          : database.query(isMariaDb() ? u"select nextval(runs) - 1" : u"select nextval('runs') - 1");
    }

    std::unique_ptr<CVTransaction> transaction;
};
ROWFRAME_ON_EVERY_DATABASE(SelectPage);

TEST_P(SelectPage, RunsItsSelectOnceWhateverIsMadeOfIt) {
    // The counter of SQLite outlives a test and must be set back here. The sequence of a server is
    // created anew in SetUp.
    int rows = sqliteRuns = 0;
    for (const std::u16string style : {u"tabular", u"grid", u"group", u"tree", u"gridtree", u"form", u"label", u"graph",
                                       u"crosstab", u"richtext", u"style(type=grid) column(color=255)"}) {
        SCOPED_TRACE(ShrToUtf8(style));
        // Only these styles need a column to group by. The others get an empty wish.
        const bool isGrouped = style == u"group" || style == u"tree" || style == u"gridtree";
        // MariaDB takes the sequence as a name and PostgreSQL as a text. The function for SQLite
        // takes whatever it gets.
        const std::u16string next = isMariaDb() ? u"nextval(runs)" : u"nextval('runs')";
        Generated page = show(u"select town, kind, " + next + u" as run from sale",
                              {style, isGrouped ? u"town" : u"", u"Sales", u""});
        EXPECT_GT(page.compiled().columns->primary.rowCount(), 0);
        // Printing comes before the counting, so that a select run for the PDF would be noticed as
        // well.
        EXPECT_FALSE(rfPdfSaveToBlob(page.compiled()).empty());
        // One number for each of the three sales. On a server the first round goes so: 3 after the
        // page, 4 with the question, 7 after the second retrieve, 8 with its question. On SQLite
        // it is 3 and then 6.
        rows += 3;
        EXPECT_EQ(runs(), std::to_string(rows) + "\n");
        rows += !isSqlite(); // the question took a number, too

        // The contrast to the above: a page that retrieves by itself does run the select again. At
        // least 1 is asked for, not 3, since a crosstab makes fewer lines of these rows.
        EXPECT_GE(page.compiled().report->Retrieve(false, nullptr), 1); // as a kept definition does
        rows += 3;
        EXPECT_EQ(runs(), std::to_string(rows) + "\n");
        rows += !isSqlite();
    }
}

// Of its columns, SQLite names a table that is in no database.
TEST_P(SelectPage, ShowsARecursiveSelectAndAViewOfOne) {
    // Begins with sale 1 and goes on to the next id, taking the town of the first along. So the
    // third row is "Ayr" and 3, although the town of sale 3 itself is null.
    const std::u16string sql = u"with recursive t (id, head) as (select id, town from sale where id = 1 union all "
                               u"select s.id, t.head from sale s join t on s.id = t.id + 1) select * from t";
    database.run(u"create view heads as " + sql);
    for (const std::u16string& each : {sql, std::u16string(u"select * from heads")})
        EXPECT_EQ(show(each, {u"grid"}).answer("evaluate(\"head + string(id)\", 3)"), "Ayr3");
}

TEST_P(SelectPage, ANumberHasThePlacesThatItsValuesNeed) {
    // The names are chosen so that mass has single precision on both servers: real is that in
    // PostgreSQL, but means double in MariaDB. Single precision cannot hold 9.2 exactly, and
    // widened to a double it is about 9.19999981.
    database.run(isMariaDb() ? u"create table crate (id integer, mass float, price double)"
                             : u"create table crate (id integer, mass real, price double precision)");
    // 21.35 is the value that needs two places. The format holds for the whole column, so 9.2 in
    // the first row becomes 9.20.
    database.run(u"insert into crate values (1, 9.2, 9.2), (2, 21.35, 21.35), (3, 0.1, 4)");
    const std::u16string sql = u"select id, mass, price, mass + price as together from crate";
    EXPECT_EQ(show(sql, {u"tabular"})
                  .answer("evaluate(\"string(mass, formatof(mass)) + ' ' + string(price, "
                          "formatof(price)) + ' ' + string(together, formatof(together))\", 1)"),
              "9.20 9.20 18.40");
    // A third of 9.2 has no last digit, so the places cannot simply be counted from the values.
    // The format stays at two.
    EXPECT_EQ(show(u"select id, 'all' as kind, price / 3 as price from crate", {u"crosstab"}).answer("price.format"),
              "#,##0.00"); // averages
}

TEST_P(SelectPage, AddsUpWhatTheManualSays) {
    // The same figures under several names: amount comes back as price_each and unit_price as
    // total, while the 1 is once called sales and once line_no. This shows what the name decides
    // and what the source.
    const std::u16string_view sql =
        u"select id, town, invoice_number, vintage, unit_price, amount, "
        u"amount * 2 as twice, unit_price * amount as full_price, 1 as sales, 1 as line_no, "
        u"unit_price as total, amount as price_each from sale";
    // Groups by town and looks for the grand total of each column in the text of the definition.
    const auto totals = [&](std::u16string_view wanted) {
        const std::string text = show(sql, {u"group", u"town", u"", std::u16string(wanted)}).text;
        std::string found;
        // The names are tried in this order, so the result is in the order of the select and not
        // in that of the wishes.
        for (const std::string name : {"id", "invoice_number", "vintage", "unit_price", "amount", "twice", "full_price",
                                       "sales", "line_no", "total", "price_each"})
            found += text.find("sum(" + name + " for all)") == text.npos ? "" : name + " ";
        return found;
    };
    // With no wish the page chooses. Keys, numbers of documents, years and prices per unit are
    // left out, and so is line_no, though it has the same value as sales.
    EXPECT_EQ(totals(u""), "amount twice full_price sales total price_each ");
    // A wish replaces the choice: full_price and sales are gone, and vintage is there. Names match
    // in capitals, too, and 7 is a position, here that of twice.
    EXPECT_EQ(totals(u"AMOUNT, vintage, 7"), "vintage amount twice ");
    // The word is a wish for no totals, which differs from the empty text above.
    EXPECT_EQ(totals(u"none"), "");
}

// Whoever writes a report answers for each figure in it.
TEST_P(SelectPage, AddsUpOnlyWhatSurelyAddsUp) {
    // Keys matter here. Nothing makes sale_id unique, so a sale may have several parts, but a part
    // has one sale at most. In colour the code is unique and the name is not. The views hide the
    // same questions behind a name, where they must be answered from the text of the view.
    database.run(
        u"create table part (id integer primary key, sale_id integer, quantity decimal(9,2));"
        u"create table colour (id integer primary key, code varchar(9) unique, name varchar(9));"
        u"insert into part values (1, 1, 5);"
        u"create view sale_parts as select s.id, town, amount, quantity from sale s join part p on s.id = p.sale_id;"
        u"create view means as select town, avg(amount) as mean, sum(amount) as whole from sale group by town;"
        u"create view quoted as with t as (select town, amount as whole from sale) select " +
        std::u16string(isMariaDb() ? u"`t`.`town`, `t`.`whole` from `t`"
                                   : u"\"t\".\"town\", \"t\".\"whole\" from \"t\""));
    // ofParts can repeat a sale but not a part, because sale.id is a key. The condition of ofPairs
    // does not link the two tables, so each lamp meets each part, and either side can come more
    // than once.
    const std::u16string ofRows = u" from sale", ofGroups = u" from sale group by town, kind",
                         ofParts = u" from sale as s join part p on s.id = p.sale_id",
                         ofPairs = u" from sale join part on sale.kind = 'lamp'";
    // The select is put together as town, then item, then behind, which therefore begins with its
    // own "from".
    struct Case {
        std::u16string item, behind;
        bool addsUp;
    };
    // A sum is right if each thing is counted once and the expression can be added up: 25 + 90 +
    // 190 is 305, but with amount + 1 the rows give 308 and not 306. A maximum, a ratio or a
    // distinct count cannot be added either. The answer must not rest on the rows that happen to
    // be there: part has a single row, so no sale is repeated now, and still amount over ofParts
    // is refused, as a second part of sale 1 would make 50 of its 25.
    std::vector<Case> cases = {
        {u"amount", ofRows, true},
        {u"unit_price * amount", ofRows, true},
        {u"coalesce(amount, 0) / 100 - amount", ofRows, true},
        {u"amount / unit_price", ofRows, false},
        {u"unit_price * 2", ofRows, false},
        {u"amount + 1", ofRows, false},
        {u"abs(amount)", ofRows, false},
        {u"sum(amount)", ofGroups, true},
        {u"count(*)", ofGroups, true},
        {u"round(sum(amount) * 1.19, 2)", ofGroups, true},
        {u"sum(amount) - sum(unit_price)", ofGroups, true},
        {u"sum(amount) / sum(unit_price)", ofGroups, false},
        {u"count(distinct sold)", ofGroups, false},
        {u"max(amount)", ofGroups, false},
        {u"max(vintage)", ofGroups, false},
        {u"sum(sum(amount)) over (order by kind)", ofGroups, false},
        {u"rank() over (order by amount)", ofRows, false},
        {u"quantity", ofParts, true},
        {u"p.quantity * s.unit_price", ofParts, true},
        {u"amount", ofParts, false}, // as often as the sale has parts
        {u"s.amount * 2", ofParts, false},
        {u"quantity", ofPairs, false},
        {u"s.mean", u" from (select town, avg(amount) as mean from sale group by town) s", false},
        {u"unit_price * amount * (1 - vintage)", ofRows, true},
        {u"1 - amount", ofRows, false},
        {u"1", ofRows, true}, // counts them
        {u"case kind when 'lamp' then 1 else 0 end", ofRows, true},
        {u"case kind when 'lamp' then 1 else 2 end", ofRows, false},
        {u"case kind when 'lamp' then amount else 0 end", ofRows, true},
        {u"sum(amount) * vintage", u" from sale group by town, vintage", true},
        {u"s.amount", u" from sale s join sale t on t.id = s.id + 1", true},
        {u"t.amount", u" from sale s join sale t on t.id = s.id + 1", false},
        {u"s.amount", u" from sale s left join part p on p.id = s.id", true},
        {u"p.quantity", u" from sale s left join part p on p.id = s.id", true},
        {u"s.amount", u" from sale s, part p where p.id = 1", true},
        {u"amount", u" from (sale s join part p on s.id = p.sale_id)", false},
        {u"amount", u" from sale_parts", false}, // a view
        {u"quantity", u" from sale_parts", true},
        {u"quantity", u" from (select * from sale_parts where quantity > 0) x", true},
        {u"mean", u" from means", false},
        {u"whole", u" from means", true},
        {u"whole", u" from means m join sale s on s.town = m.town", false},
        {u"amount", u" from (select town, amount from sale union all select town, 0 from sale) s", true},
        {u"amount", u" from (select town, amount from sale union select town, amount from sale) s", false},
        {u"amount", u" from (select distinct id, town, amount from sale) s", true},
        {u"amount", u" from sale union all select 'Leith', 2000", true},
        {u"unit_price", u" from sale union all select 'Leith', 2000", false},
        {u"sum(amount)", u" from sale group by town union all select 'Leith', 2000", true},
        {u"whole", u" from quoted", true}, // a view whose text the server has written
        {u"(select sum(p.quantity) from part p where p.sale_id = s.id)", u" from sale s", true},
        {u"(select sum(p.quantity) from part p)", u" from sale s", false},
        {u"sum(amount)", u" from sale group by town union all select 'All', sum(amount) from sale", false},
        {u"amount", u" from sale union all select town, sum(amount) from sale group by town", false},
        {u"amount", u" from sale union all select town, vintage from sale", false},
        {u"amount", u" from sale where kind = 'lamp' union all select town, amount from sale where kind = 'desk'",
         true},
        {u"amount", u" from sale where kind = 'lamp' union all select town, amount from sale where id = 1", false},
        {u"amount", u" from sale where kind <> 'LAMP' union all select town, amount from sale where kind = 'lamp'",
         false}, // lamps are there twice where capitals count
        {u"amount", u" from sale where kind = 'LAMP' union all select town, amount from sale where kind = 'lamp'",
         false}, // and where they do not
        {u"amount", u" from sale group by town, amount", false},
        {u"s.amount",
         u" from sale s join sale t on t.id = s.id where t.kind = 'lamp' union all select s.town, s.amount "
         u"from sale s join sale t on t.id = 1 where t.kind = 'desk'",
         false},
        {u"count(*)", u" from sale group by town union all select 'All', count(*) from sale", false},
        {u"amount", u" from sale join (select 1 as n union all select 2) v on n > 0", false},
        {u"s.amount",
         u" from sale s join (select sale_id, (select max(quantity) from part q where q.sale_id = p.sale_id) as most "
         u"from part p) x on x.sale_id = s.id",
         false}, // the maximum is one line, the parts are not
        {u"amount", u" from sale join colour c on c.code = kind", true},
        {u"amount", u" from sale join colour c on c.name = kind", false},
        {u"sum(amount)", ofParts + u" group by town", false}, // as often as the sale has parts
        {u"sum(quantity * unit_price)", ofParts + u" group by town", true},
        {u"sum(unit_price)", u" from (select town, unit_price" + ofParts + u") x group by town", false},
        {u"sum(case when kind = 'lamp' then quantity else 0 end)", ofParts + u" group by town", true},
        {u"sum(amount)",
         isMariaDb() ? u" from sale group by town, kind with rollup" : u" from sale group by town, kind", !isMariaDb()},
    };
    if (isSqlite()) {
        // A key is unique by its own collation only: code may hold both lamp and LAMP, whereas
        // other may not.
        database.run(u"create table tone (code varchar(10) primary key, other varchar(10) collate nocase unique);"
                     u"create table spoken (code varchar(10) collate nocase, amount integer, town varchar(10))");
        // SQLite compares by the collation of the left column, here nocase. One row of spoken can
        // then match lamp and LAMP in code and would be counted twice, in spite of the primary
        // key. In other the two cannot stand side by side, so there is one match at most.
        cases.insert(cases.end(), {{u"amount", u" from spoken s join tone t on s.code = t.code", false},
                                   {u"amount", u" from spoken s join tone t using (code)", false},
                                   {u"amount", u" from spoken s join tone t on s.code = t.other", true}});
    }
    // Ways to more rows that only PostgreSQL has of these databases' cases here: an array that
    // matches several keys, a list with the same value twice, a series as a table, and unnest,
    // which doubles each row from within the select list. Where the item names two columns, x is
    // the name of the last. lower() is a plain function and changes nothing.
    if (isPostgres())
        cases.insert(cases.end(), {{u"amount", u" from sale join part p on sale.id = any(array[1, sale_id])", false},
                                   {u"amount", u" from sale join (values (1), (1)) v (n) on n = 1", false},
                                   {u"amount", u" from sale cross join generate_series(1, 2)", false},
                                   {u"unnest(array[1, 2]) as twice, amount", u" from sale", false},
                                   {u"lower(kind) as word, amount", u" from sale", true}});
    for (const auto& [item, behind, addsUp] : cases) {
        // Where a second table has a town as well, the bare name would be ambiguous. The cases
        // write that table as t or m and the first or wanted one as s.
        const bool hasOthers = behind.find(u" t ") != behind.npos || behind.find(u" m ") != behind.npos;
        const std::string text =
            show(u"select " + std::u16string(hasOthers ? u"s." : u"") + u"town, " + item + u" as x" + behind,
                 {u"group", u"town"})
                .text;
        // Grouping by town makes the page decide on a grand total of x, and its presence in the
        // definition is the answer.
        EXPECT_EQ(text.find("sum(x for all)") != text.npos, addsUp) << ShrToUtf8(item + behind);
    }
}

TEST_P(SelectPage, ChartsAndCrosstabsTellOfWhatMayNotAddUp) {
    // One row for each kind, so each column or cell shows a single mean and nothing has to be
    // added up.
    const std::u16string ofKinds = u"select kind, 'all' as one, avg(amount) as mean from sale group by kind";
    for (const std::u16string style : {u"graph", u"crosstab"}) {
        // This reference stays good for the whole round, as later calls of newWarnings() empty the
        // same object.
        const Warnings& warnings = newWarnings();
        show(ofKinds, {style});
        EXPECT_EQ(warnings.text, "");
        // The addition lands behind "group by kind", not in the list of columns. Grouped by kind
        // and id there are two means for desk, those of sales 2 and 3, and what is shown for desk
        // cannot be right for both.
        show(ofKinds + u", id", {style}); // two desks
        EXPECT_THAT(warnings.text, HasSubstr("--total mean"));
        newWarnings();
        // The quotes make 14.5 a text. It looks like a figure to whoever reads the select, so the
        // page has to say why it is not treated as one.
        show(u"select kind, town, '14.5' as weight from sale", {style});
        EXPECT_THAT(warnings.text, HasSubstr("weight holds texts"));
    }
}

TEST_P(SelectPage, TellsOfTimesByOtherClocksThanOurs) {
    if (!isMariaDb())
        GTEST_SKIP() << "it knows all time zones, or none";
    // MariaDB converts a timestamp between UTC and the zone of the session, while a datetime is
    // given back as it was written. So only the first can be wrong when clocks differ.
    database.run(u"create table calls (moment timestamp, noted datetime)");
    // Shows the table as a program would that runs in the given zone, and returns what was said
    // about it.
    const auto warningsIn = [&](const char* zone) {
        setenv("TZ", zone, 1);
        // The C library reads TZ again when it is told to. Without this call the old zone could
        // remain in force.
        tzset();
        // A new connection, made while the zone is set, since the one from SetUp was opened under
        // another.
        transaction = database.connect();
        const Warnings& warnings = newWarnings();
        show(u"select * from calls", {u"tabular"});
        // Back to UTC before returning, because the environment belongs to the whole process and
        // other tests show times, too.
        setenv("TZ", "UTC", 1);
        tzset();
        return warnings.text;
    };
    for (const char* const zone : {"UTC", "Asia/Tokyo"})
        EXPECT_EQ(warningsIn(zone), "") << zone;
    // The first has a summer time. The other two are zones in the notation of POSIX, with no name
    // of a place: JST-9 is nine hours ahead of UTC, exactly as Tokyo is, and yet it is told of.
    for (const char* const zone : {"Europe/Berlin", "JST-9", "CET-1CEST"}) {
        // Each of the two calls sets the zone, connects and makes a page of its own, so neither
        // sees the warnings of the other.
        EXPECT_THAT(warningsIn(zone), HasSubstr("\"moment\" has the time of the server's clocks")) << zone;
        // A datetime has no zone, so a warning about it would be wrong wherever the program runs.
        EXPECT_THAT(warningsIn(zone), Not(HasSubstr("noted"))) << zone;
    }
}

// In any language, and also when the values look like years. Of the others people hear how to add them up.
TEST_P(SelectPage, AddsUpWhatIsCalledAnAmount) {
    // MariaDB takes double quotes for a text unless it is told otherwise, so names need backticks
    // there.
    const std::u16string_view quote = isMariaDb() ? u"`" : u"\"";
    // Gives each name the same expression, n * 2. The values are alike in all columns, so whatever
    // differs in the result comes from the names.
    const auto totalsOf = [&](const std::vector<std::u16string>& names) {
        std::u16string sql = u"select 'Ayr' as town";
        for (const std::u16string& name : names)
            sql.append(u", n * 2 as ").append(quote).append(name).append(quote);
        const std::string text = show(sql + u" from told", {u"group", u"town"}).text;
        std::string totals;
        // The text that is looked for has 16 characters, so at + 16 is where the name begins, and
        // the quote after it ends the expression. "amount for all)" passes the check and is cut at
        // its first space to "amount". Sums for a group end otherwise and are skipped.
        for (size_t at = 0; (at = text.find("expression=\"sum(", at)) != text.npos; ++at)
            if (const std::string total = text.substr(at + 16, text.find('"', at + 16) - at - 16);
                total.ends_with(" for all)"))
                totals += total.substr(0, total.find(' ')) + " ";
        return totals;
    };
    database.run(u"create table told (n integer); insert into told values (975)"); // 1950 is a year, too
    const Warnings& warnings = newWarnings();
    // The value is 975 * 2 = 1950 here, and the names alone have to outweigh that. Expected are
    // the names of the definition, in lower case and with underscores for spaces: "Number of
    // rooms" becomes number_of_rooms.
    EXPECT_EQ(totalsOf({u"sales_last_year", u"antalKampe", u"Ilo\u015B\u0107", u"Number of rooms", u"umsatz2025",
                        u"AMOUNT", u"Stocks"}),
              "sales_last_year antalkampe ilo\u015B\u0107 number_of_rooms umsatz2025 amount stocks ");
    EXPECT_EQ(warnings.text, "");
    // These contain total, stock, count or sum, but as a piece of another word or beside a "no" or
    // "Code". A search for the bare letters would add them up.
    EXPECT_EQ(totalsOf({u"total_no", u"stockCode", u"discount", u"country", u"summary"}), "");
    // Now the values are 14, which nobody takes for a year, so the names that say nothing clear
    // come into question.
    database.run(u"update told set n = 7");
    newWarnings();
    // amount is added up by its name. order_no is left out without a word, while visits and price
    // are left out and named in the warning, with the wish that would add them.
    EXPECT_EQ(totalsOf({u"visits", u"amount", u"order_no", u"price"}), "amount ");
    EXPECT_THAT(warnings.text,
                HasSubstr("No total of visits, price. To add them up, too: --total \"visits, amount, price\""));
    newWarnings();
    // With six doubtful columns the warning names five and speaks of others, so that it stays
    // readable.
    EXPECT_EQ(totalsOf({u"a", u"b", u"c", u"d", u"e", u"f"}), "");
    EXPECT_THAT(warnings.text, HasSubstr("No total of a, b, c, d, e and others. To add them up: --total \"a, b, c"));
}

TEST_P(SelectPage, ReadsItsArgumentsAsWhatTheyAreComparedWith) {
    // SQLite keeps these moments as the texts they are written as, so the third has no time there.
    // On servers it is the same moment as the first, midnight.
    database.run(u"create table told (id integer, since timestamp, done boolean);"
                 u"insert into told values (1, '2025-12-31 00:00:00', true), (2, '2025-12-31 00:00:01', false), "
                 u"(3, '2025-12-31', false)");
    // The day as a text in the same form on each database, for cases where the select compares
    // texts and not dates.
    const std::u16string day = isSqlite()    ? u"strftime('%Y-%m-%d', sold)"
                               : isMariaDb() ? u"date_format(sold, '%Y-%m-%d')"
                                             : u"to_char(sold, 'YYYY-MM-DD')";
    struct Case {
        std::u16string condition, value;
        std::string ids; // none: refused
    };
    // What a person types is read as the type of what it is compared with. Against a date
    // 29.2.2024 is February 29, which finds sales 2 and 3. Against a decimal 12,6 is 12.6, which
    // leaves out the 12.5 of sale 1, and against a text it stays as it is. What can be read in two
    // ways is refused instead of guessed: 3/1/2024 has two possible months, and 1,250 may be 1.25
    // or 1250. The type has to be found through brackets, arithmetic, functions and subselects.
    std::vector<Case> cases = {
        {u"sold >= :x", u"29.2.2024", "2 3 "},
        {u"sold in (:x)", u"29.2.2024, 2024-01-31", "1 2 "},
        {u"sold >= :x", u"3/1/2024", ""},
        {u"sold >= :x", u"2024-2-29", "2 3 "},
        {u"sold >= :x", u"31.11.23", ""}, // and no day of 2031
        {u"date(sold) = :x", u"1.3.2024", "3 "},
        {u"unit_price > :x", u"12,6", "2 3 "},
        {u"unit_price = :x", u"12,50 €", "1 "},
        {u"unit_price > :x", u"1,250", ""},
        {u"kind <> :x", u"12,5", "1 2 3 "},
        {u"unit_price * 2 > :x", u"25,2", "2 3 "},
        {u"(unit_price*2) > :x", u"25,2", "2 3 "},
        {u"(unit_price + 0) * 2 > :x", u"25,2", "2 3 "},
        {u"((unit_price) between (:x) and 1000)", u"12,6", "2 3 "},
        {u"coalesce(unit_price, :x) > :x", u"12,6", "2 3 "},
        {u"coalesce(unit_price, :x) between :x and 12.5", u"12,5", "1 "},
        {u"(unit_price < 0 or not (:x >= unit_price))", u"12,6", "2 3 "},
        {u"amount = (select max(s.amount) from sale s where s.unit_price < :x)", u"94,9", "2 "},
        {u"sold = :x", u"2024-02-30", ""},
        {u"id in (select id from told where since <= :x)", u"31.12.2025", "1 3 "}, // midnight is of that day
        {u"id in (select id from told where :x <= since)", u"2025-12-31", "1 2 3 "},
        {u"id in (select id from told where since > :x)", u"2025-12-31", "2 "},
        {u"id in (select id from told where since in (:x))", u"31.12.2025, 31.12.2025 00:00:01",
         isSqlite() ? "2 3 " : "1 2 3 "}, // where a text has a time or none
        {u"id in (select id from told where since between '2025-12-01' and :x)", u"2025-12-31", "1 3 "},
        {u"lower(kind) = lower(:x) /* :y */", u"LAMP", "1 "},
        {u"kind like :x", u"l%", "1 "},
        {u"sold >= (select first from (select :x as first) period)", u"29.2.2024", "2 3 "},
        // A literal is a date there, which PostgreSQL compares with no text.
        {day + u" >= :x", u"29.2.2024", isPostgres() && testRoad() == TestRoad::driverLiteral ? "" : "2 3 "},
        {u"sold >= :x", u"2024", ""},            // a year is no day
        {u"length(:x) = 10", u"15.11.2026", ""}, // a text, or a day
        {u":x is null or id = :x", u"2", "2 "},
        {u"id in (select id from told where done = :x)", u"yes", "1 "},
        {u"id in (select id from told where done = :x)", u"false", "2 3 "},
        {u"id in (select id from told where done = :x)", u"nein", "2 3 "},
        {u"id in (select id from told where done in (:x))", u"nein", "2 3 "},
        {u"id in (select case when done = :x then id end from told)", u"ja", "1 "},
        {u"id < :x", u"30.000", ""},          // thirty thousand to many people
        {u"unit_price in (:x)", u"12,5", ""}, // one number, or two
        {u"unit_price in (:x)", u"12.5, 95", "1 3 "},
        {u"id in (:x)", u"1,3", "1 3 "},
        {u"(sold, id) > (:x, 2)", u"29.2.2024", "3 "},
        {u"sold > (with period (day) as (values (:x)) select day from period)", u"29.2.2024", "3 "},
        {u":x = '' or id = :x", u"", "1 2 3 "},
        {u"(kind, id) in () or id = :x", u"1", isSqlite() ? "1 " : ""}, // servers want a row there
        {u"id = (:x", u"1", ""},
        {u"substr(" + day + u", 1, 10) >= :x", u"29.2.2024", ""}, // nobody knows how the text of a day is written
        {u"cast(sold as char(10)) >= :x", u"2024-02-29", "2 3 "},
    };
    // The recursion counts the days from February 1 up to March 1, the last one being added when
    // day is February 29. Sales 2 and 3 are sold on days of that list, and sale 1 is not.
    if (!isPostgres()) // whose texts name the day
        cases.push_back({u"sold in (with recursive d (day) as (select :x union all select " +
                             std::u16string(isMariaDb() ? u"day + interval 1 day" : u"date(day, '1 day')") +
                             u" from d where day < '2024-03-01') select day from d)",
                         u"1.2.2024", "2 3 "});
    // March 10 less 20 days is February 19, so sales 2 and 3 are later. A range in round and
    // square brackets keeps its ends: [29.2.2024, 1.3.2024) is without March 1 and finds sale 2
    // alone. In (12,5, 95) the commas could part two numbers or three, so it is refused. 6,8 * 2
    // is 13.6, which only 12.5 + 1 is below. Between dollar signs :y is text and no argument.
    if (isPostgres())
        cases.insert(cases.end(), {{u"sold > date '2024-03-10' - :x::interval", u"20 days", "2 3 "},
                                   {u"id = any(:x::int[])", u"1, 3", "1 3 "},
                                   {u"sold = any(:x)", u"29.2.2024, 31.1.2024", "1 2 "},
                                   {u"sold <@ :x::daterange", u"[29.2.2024, 1.3.2024)", "2 "},
                                   {u"sold <@ :x::daterange", u"[29.2.2024, )", "2 3 "},
                                   {u"unit_price <@ :x::numrange", u"(12,5, 95)", ""},
                                   {u"sold > :x - interval '1 day'", u"1.3.2024", "3 "},
                                   {u"unit_price + 1 < :x * 2", u"6,8", "1 "},
                                   {u"unit_price + 1 < (:x) * 2", u"6,8", "1 "},
                                   {u"kind ~ :x and kind <> $$:y$$", u"^l", "1 "}});
    for (const auto& [condition, value, ids] : cases)
        for (const bool isDeclared : {true, false}) {
            // A declared argument has to say itself whether it takes several values. This is read
            // from the condition, so a new case with a list has to be written exactly as "in
            // (:x)".
            const bool isList = condition.find(u"in (:x)") != condition.npos;
            std::vector<RFRetrieveArgument> arguments;
            if (isDeclared)
                arguments.push_back({u"x", RFValueType::string, isList});
            const auto rows = rfOpenSelect(rfExtensions(), u"select id from sale where " + condition + u" order by id",
                                           arguments, {u"tabular"});
            const std::optional<std::u16string> texts[] = {value};
            const auto values = rfInstanceArgumentsFromTexts(*rows, RFArgumentTexts::passed, texts);
            // Where no ids are expected the retrieve has to fail. A value that cannot be read must
            // not quietly end in an empty result.
            EXPECT_EQ(connected(*rows).Retrieve(false, &*values) >= 0, !ids.empty()) << ShrToUtf8(condition + value);
            if (ids.empty())
                continue;
            Generated page(RFGenerated{rfSelectPage(*rows), u""});
            ASSERT_TRUE(rfGiveSelectedRows(*rows, page.compiled()));
            const RFDataBuffer& found = page.compiled().columns->primary;
            std::string told;
            // Rows of the buffer count from 0 and columns from 1, so this is the id.
            for (int row = 0; row < found.rowCount(); ++row)
                told += std::to_string(int(found.item(row, 1).asNumber())) + " ";
            EXPECT_EQ(told, ids) << ShrToUtf8(condition + value);
        }
}

// Ten columns have room across A4, and along A5.
TEST_P(SelectPage, FitsThePaperThatItWillGet) {
    // One retrieve serves all the pages below, since writing a definition leaves the rows where
    // they are.
    const auto rows = rfOpenSelect(rfExtensions(),
                                   u"select town, kind, sold, invoice_number, unit_price, amount, vintage, sold as "
                                   u"shipped, amount as gross, sold as paid from sale",
                                   {}, {u"tabular"});
    ASSERT_GE(connected(*rows).Retrieve(false, nullptr), 0);
    // The orientation is chosen for the paper that the changes ask for: the same ten columns get 2
    // on paper 9 and 1 on paper 11. Two columns of print or a wide margin change it as well. The
    // last case names an orientation itself, which is kept. Where no paper is named it is 9.
    for (const auto& [changes, paper, orientation] :
         {std::tuple(u"rowframe.print.paper.size=9", "9", "2"),
          {u"rowframe.print.paper.size=11", "11", "1"},
          {u"rowframe.print.columns=2", "9", "1"},
          {u"rowframe.print.margin.left=6000", "9", "1"},
          {u"rowframe.print.columns=2 rowframe.print.paper.size=255 rowframe.print.custompage.width=60000", "9", "2"},
          {u"rowframe.print.paper.size=11 rowframe.print.orientation=2", "11", "2"}}) {
        // The changes have to be known while the page is laid out, so they are passed to
        // rfSelectPage and not applied afterwards. Only properties are asked for, so the page
        // needs neither rows nor a transaction.
        Generated page(RFGenerated{rfSelectPage(*rows, changes), u""});
        EXPECT_EQ(page.answer("rowframe.print.paper.size"), paper);
        EXPECT_EQ(page.answer("rowframe.print.orientation"), orientation) << paper;
    }
}

TEST_P(SelectPage, ANullOfAHostIsNoEmptyText) {
    // With an empty text :x = '' holds for each row, so all 3 come. With null both comparisons are
    // null and no row comes. If null were turned into an empty text, the second count would be 3.
    for (const auto& [text, count] :
         {std::pair(std::optional<std::u16string>(u""), 3), std::pair(std::optional<std::u16string>(), 0)}) {
        const auto rows =
            rfOpenSelect(rfExtensions(), u"select id from sale where (:x = '' or id = :x)", {}, {u"tabular"});
        const auto values = rfInstanceArgumentsFromTexts(*rows, RFArgumentTexts::passed, {&text, 1});
        ASSERT_GE(connected(*rows).Retrieve(false, &*values), 0);
        Generated page(RFGenerated{rfSelectPage(*rows), u""});
        ASSERT_TRUE(rfGiveSelectedRows(*rows, page.compiled()));
        EXPECT_EQ(page.compiled().columns->primary.rowCount(), count);
        // The kept report tells apart who gives the text. An empty one that a person has written
        // finds the 3 rows again, as in the first run, but one that is passed finds none. For null
        // both give none.
        for (const RFArgumentTexts writer : {RFArgumentTexts::written, RFArgumentTexts::passed}) { // of the kept report
            // Compiled from the text alone, like a definition that was saved and opened again: it
            // has no rows until it retrieves.
            Generated kept(RFGenerated{ShrFromUtf8(page.text), u""});
            const auto given = rfInstanceArgumentsFromTexts(kept.compiled(), writer, {&text, 1});
            connected(kept.compiled()).Retrieve(false, &*given);
            EXPECT_EQ(kept.compiled().columns->primary.rowCount(), writer == RFArgumentTexts::written ? count : 0);
        }
    }
}

TEST_P(SelectPage, ANumberFindsItselfInJson) {
    if (!isSqlite())
        GTEST_SKIP() << "servers know the type of what they take from JSON";
    // The same 14 as a JSON number and in three spellings as a text, then two texts of 22 digits
    // that differ in the last one. A double has about 17 digits, so as numbers those two would be
    // equal.
    database.run(u"create table parcel (id integer, data text); insert into parcel values (1, '{\"n\": 14}'), "
                 u"(2, '{\"n\": \"14\"}'), (3, '{\"n\": \"014\"}'), (4, '{\"n\": \"14.0\"}'), "
                 u"(5, '{\"n\": \"9400111899223197428490\"}'), (6, '{\"n\": \"9400111899223197428499\"}')");
    // SQLite takes the first 14 out as an integer and the others as texts, and an integer never
    // equals a text there. The argument has to find both the number and the text "14", but not
    // "014" or "14.0", which other people may mean something by. With json_extract and brackets
    // the number alone is found. The long one must be compared digit by digit, or row 6 would come
    // as well.
    for (const auto& [condition, value, ids] :
         {std::tuple(u"data->>'n' = :x", u"14", "1 2 "), std::tuple(u"data->>'n' <> :x", u"14", "3 4 5 6 "),
          std::tuple(u"json_extract(data, '$.n') = (:x)", u"14", "1 "),
          std::tuple(u"data->>'n' = :x", u"9400111899223197428490", "5 "),
          std::tuple(u"data->>'n' like :x", u"9400111899223197428490", "5 ")}) {
        const auto rows =
            rfOpenSelect(rfExtensions(), u"select id from parcel where " + std::u16string(condition) + u" order by id",
                         {}, {u"tabular"});
        const std::optional<std::u16string> text = value;
        const auto values = rfInstanceArgumentsFromTexts(*rows, RFArgumentTexts::written, {&text, 1});
        ASSERT_GE(connected(*rows).Retrieve(false, &*values), 0) << ShrToUtf8(condition);
        Generated page(RFGenerated{rfSelectPage(*rows), u""});
        ASSERT_TRUE(rfGiveSelectedRows(*rows, page.compiled()));
        std::string told;
        // Read as texts, since the ids only have to be strung together.
        for (int row = 0; row < page.compiled().columns->primary.rowCount(); ++row)
            told += ShrToUtf8(page.compiled().columns->primary.item(row, 1).asText()) + " ";
        EXPECT_EQ(told, ids) << ShrToUtf8(condition);
    }
}

TEST_P(SelectPage, KeepsTheTypeOfItsArgumentsForOtherValues) {
    // The table stays empty, so the types can come from the declared columns but not from values.
    database.run(u"create table told (since timestamp, noted date, done boolean)");
    // The value fits its column each time, yet what has to be kept is the type and not the value:
    // the next person may enter another day. A boolean is kept as decimal.
    for (const auto& [condition, value, type] :
         {std::tuple(u"since >= :x", u"29.2.2024", "datetime"), std::tuple(u"noted >= :x", u"29.2.2024", "date"),
          std::tuple(u"done = :x", u"ja", "decimal")}) {
        const auto rows = rfOpenSelect(rfExtensions(), u"select noted from told where " + std::u16string(condition), {},
                                       {u"tabular"});
        const std::optional<std::u16string> texts[] = {value};
        const auto values = rfInstanceArgumentsFromTexts(*rows, RFArgumentTexts::written, texts);
        ASSERT_GE(connected(*rows).Retrieve(false, &*values), 0) << ShrToUtf8(condition);
        Generated page(RFGenerated{rfSelectPage(*rows), u""});
        // A definition lists its arguments as name, tab and type, so this is what a kept report
        // asks for.
        EXPECT_EQ(page.answer("rowframe.table.arguments"), std::string("x\t") + type);
    }
}

TEST_P(SelectPage, ComparesTextsWithWhatLooksLikeANumber) {
    // The kinds are texts that look like numbers, two of them with zeros at the end that a number
    // would lose.
    database.run(u"update sale set kind = '1.50' where id = 1; update sale set kind = '2.00' where id = 2; "
                 u"update sale set kind = '5' where id = 3");
    // The declaration says decimal, although the column holds texts. If 1.50 were turned into a
    // number and back it could arrive as 1.5 and find nothing, so the text has to reach the
    // database as it was given.
    const std::vector<RFRetrieveArgument> arguments = {{u"x", RFValueType::decimal, false}};
    for (const char16_t* const kind : {u"1.50", u"2.00", u"5"}) {
        const auto rows = rfOpenSelect(rfExtensions(), u"select id from sale where kind = :x", arguments, {u"tabular"});
        const std::optional<std::u16string> texts[] = {kind};
        const auto values = rfInstanceArgumentsFromTexts(*rows, RFArgumentTexts::passed, texts);
        ASSERT_GE(connected(*rows).Retrieve(false, &*values), 0);
        Generated page(RFGenerated{rfSelectPage(*rows), u""});
        ASSERT_TRUE(rfGiveSelectedRows(*rows, page.compiled()));
        EXPECT_EQ(page.compiled().columns->primary.rowCount(), 1) << ShrToUtf8(kind);
    }
}

// More than come at a time. What cannot be read to its end leaves an older file as it was.
TEST_P(SelectPage, RowsPassIntoAFileAsTheyCome) {
    std::u16string values;
    // The heading has a comma and must be quoted in CSV, and the value ends with a space that must
    // survive. Both expected files are built along with the rows, so that not one byte may differ.
    std::string lines = "i,\"No, or not\"\r\n", json;
    for (int row = 1; row <= 5000; ++row) {
        const std::string number = std::to_string(row);
        values += (row == 1 ? u"(" : u", (") + ShrFromUtf8(number) + u")";
        lines += number + ",no \r\n";
        json += (row == 1 ? "[{\"i\":" : ",{\"i\":") + number + R"(,"No, or not":"no "})";
    }
    database.run(u"create table n (i integer); insert into n values " + values);
    // Writes "older" into a file, lets the select pass into that file and returns whether the
    // retrieve succeeded and what the file holds then.
    const auto pass = [&](std::u16string_view sql, int type) {
        const CVTempFile file;
        cvReplaceFile(file.name(), std::as_bytes(std::span("older", 5)));
        const auto select = rfOpenSelect(rfExtensions(), sql, {}, {u"tabular"});
        // Has to be said before the retrieve, as the rows are written while they come.
        EXPECT_TRUE(rfPassRowsTo(*select, RFSaveAsInfo::of(file.name(), -type, RF_UTF8)));
        const bool isDone = connected(*select).Retrieve(false, nullptr) >= 0;
        // Nothing of what has passed is kept in memory, so afterwards there are no rows and no
        // page can be made from them.
        EXPECT_EQ(rfSelectPage(*select), u"");
        EXPECT_EQ(select->columns->primary.rowCount(), 0);
        return std::pair(isDone, cvReadFile(file.name()).value_or("none"));
    };
    const std::u16string quote = isMariaDb() ? u"`" : u"\"",
                         sql = u"select i, 'no ' as " + quote + u"No, or not" + quote + u" from n order by i";
    // EXPECT_TRUE with a comparison instead of EXPECT_EQ, which would print both texts of 5000
    // lines when they differ.
    EXPECT_TRUE(pass(sql, RF_SAVE_CSV) == std::pair(true, lines));
    EXPECT_TRUE(pass(sql, RF_ROWS_AS_JSON) == std::pair(true, json + "]"));
    // No row at all still makes a valid file: the brackets are written even when nothing stands
    // between them.
    EXPECT_EQ(pass(u"select id from sale where id > 9", RF_ROWS_AS_JSON), std::pair(true, std::string("[]")));
    // The table does not exist, so the retrieve fails and the older content must still be there.
    EXPECT_EQ(pass(u"select id from sales", RF_SAVE_CSV), std::pair(false, std::string("older")));
    if (isPostgres()) { // which refuses to write, until it is told that this select does
        // The function deletes a sale while it is being selected, so this select changes data
        // although it begins like any other.
        database.run(u"create function visit(i integer) returns integer language sql as "
                     u"'with gone as (delete from sale where id = 3) select i'");
        // The deletion happens in the third row. All four rows must come, each of them once,
        // although the server refuses at first.
        EXPECT_EQ(
            pass(u"select case when i = 3 then visit(i) else i end as i from n where i < 5 order by i", RF_SAVE_CSV),
            std::pair(true, std::string("i\r\n1\r\n2\r\n3\r\n4\r\n")));
        // PostgreSQL knows a day "infinity", which no calendar day can stand for. The cell is left
        // empty and the row still counts.
        EXPECT_EQ(pass(u"select 1 as i, date 'infinity' as day", RF_SAVE_CSV),
                  std::pair(true, std::string("i,day\r\n1,\r\n")));
    }

    const auto select = rfOpenSelect(rfExtensions(), u"select i from n order by i", {}, {u"tabular"});
    std::vector<int> portions;
    int sum = 0, most = INT_MAX;
    // Called for each portion while the rows are still there. It adds up their values and asks for
    // more by returning true, which it does as long as fewer than most portions have come.
    const auto take = [&](RFInstance& rows) {
        portions.push_back(rows.report->RowCount());
        for (int row = 0; row < portions.back(); ++row)
            sum += int(rows.columns->primary.item(row, 1).asNumber());
        return int(portions.size()) < most;
    };
    rfPassRowsOn(*select, take);
    // The lines of the expected CSV without its heading: 5001 line ends less 1 are 5000 rows.
    const int all = int(std::ranges::count(lines, '\n')) - 1;
    EXPECT_GE(connected(*select).Retrieve(false, nullptr), 0);
    // More than one portion shows that the rows do not come all at once, and the sum shows that
    // none is lost or doubled: 5000 * 5001 / 2 is 12502500.
    EXPECT_GT(portions.size(), 1u);
    EXPECT_EQ(sum, all * (all + 1) / 2);
    // The lambda holds most by reference, so from here on it returns false after the first
    // portion.
    most = 1;
    portions.clear();
    rfPassRowsOn(*select, take);
    // Being stopped counts as a failure of the retrieve, so that nobody takes the first portion
    // for the whole.
    EXPECT_LT(select->report->Retrieve(false, nullptr), 0) << "nobody wants the others";
    EXPECT_EQ(portions.size(), 1u);
    // Not each kind of file can be written row by row. For PDF the request is turned down at once,
    // before anything is retrieved.
    EXPECT_FALSE(rfPassRowsTo(*rfOpenSelect(rfExtensions(), sql, {}, {u"tabular"}),
                              RFSaveAsInfo::of(u"x", RF_SAVE_PDF, RF_UTF8)));
}

TEST_P(SelectPage, SaysWhatTheDatabaseHasToSayOfAMistake) {
    // The second of each pair is the word that is wrong. Databases phrase their messages
    // differently, but each names that word.
    const std::pair<std::u16string_view, std::string> cases[] = {
        {u"select twn from sale", "twn"}, {u"select town from sales", "sales"}, {u"selct town from sale", "selct"}};
    for (const auto& [sql, word] : cases) {
        const auto rows = rfOpenSelect(rfExtensions(), sql, {}, {u"tabular"});
        EXPECT_LT(connected(*rows).Retrieve(false, nullptr), 0);
        EXPECT_THAT(ShrToUtf8(rows->report->table->connection.errorText), HasSubstr(word));
    }
}

TEST_P(SelectPage, AChartSaysWhatItShowsAndHasItInOrder) {
    // An open end: each user adds the last number and the closing bracket, and then may go on with
    // further parts of the with clause.
    const std::u16string numbers = u"with recursive n (i) as (select 1 union all select i + 1 from n where i < ";
    std::u16string names = numbers + u"12) select case i"; // too long to stand below columns
    // Builds twelve branches, from "when 1 then" with the name that ends in A up to 12 with L, so
    // that each row gets a long name of its own.
    for (const char16_t letter : std::u16string_view(u"ABCDEFGHIJKL"))
        names += u" when " + ShrIntegerText(letter - u'A' + 1) + u" then 'Maschinenbaugesellschaft " + letter + u"'";
    names += u" end as name, i * 2 as amount from n";
    // The label must say what was done with the values. Sale has two desks, so amounts are summed
    // and prices averaged, but by id each row stands alone and the label is the bare name. amount
    // * 40000 gives 1 million for lamps and 11.2 million for desks, so label and expression change
    // to millions together. A column that is no figure, such as id, leaves the number of rows to
    // be shown. Long names change the type from 7 to 2, and more than 60 categories change it to
    // 12.
    const struct {
        std::u16string sql;
        const char *attribute, *answer;
    } cases[] = {
        {u"select kind, amount from sale", "values.label", "Sum of Amount"},
        {u"select kind, amount from sale", "graphtype", "7"},
        {names, "graphtype", "2"},
        {names, "category.sort", "\"3\tif(number(describe('gr_1.graphtype')) in (2, 3, 4, 5, 6), 3, 0)\""},
        {u"select kind, unit_price from sale", "values.label", "Average of Unit Price"},
        {u"select id, unit_price from sale", "values.label", "Unit Price"},
        {u"select kind from sale", "values.label", "Number of rows"},
        {u"select kind, id from sale", "values.label", "Number of rows"},
        {u"select kind, count(*) as number from sale group by kind", "values.label", "Number"},
        {u"select kind, amount * 40000 as much from sale", "values.label", "Sum of Much, in millions"},
        {u"select kind, amount * 40000 as much from sale", "values", "sum(much for graph) / 1000000"},
        {u"select kind, amount, amount * 2 as twice from sale", "values.label", "Sums"},
        {u"select kind, amount, vintage from sale", "values.label", "Sum of Amount"},
        {u"select kind, vintage from sale", "values.label", "Average of Vintage"},
        {u"select kind, unit_price, amount from sale", "values.label", "Sum of Amount"},
        {u"select id, unit_price, amount from sale", "series", "'Unit Price', 'Amount'"}, // nothing to add up
        {u"select kind, max(amount) over () as most, amount from sale", "series", "'Average of Most', 'Sum of Amount'"},
        {u"select id, kind, amount from sale", "category", "kind"},
        {u"select kind, sold, amount from sale", "series", "sold"},
        {u"select vintage, amount from sale order by vintage", "category.sort",
         "\"1\tif(number(describe('gr_1.graphtype')) in (2, 3, 4, 5, 6), 3, 1)\""},
        {u"select vintage, amount from sale order by vintage desc", "category.sort",
         "\"1\tif(number(describe('gr_1.graphtype')) in (2, 3, 4, 5, 6), 2, 1)\""},
        {u"select invoice_number % 2 as odd, id, amount from sale", "series", "id"},
        {u"select kind, vintage as year, amount from sale", "series.sort", "1"},
        {numbers + u"61) select i, i * 2 as amount from n", "graphtype", "12"},
        {numbers + u"60) select i, i * 2 as amount from n", "graphtype", "7"}};
    if (isSqlite()) {  // whose dates are the easiest to make
        // Ten rows, of which the last is moved by the first member. With 10 the days follow each
        // other. With 70 there is a gap of sixty days, which a row of columns would hide, and the
        // type becomes 12. Months are shown as dates by adding a first day. The year with the
        // number of a day looks similar but is not taken for a month.
        const struct { // the last of ten days or months, and how it is shown
            std::u16string_view last, day;
            std::string answer;
        } days[] = {{u"10", u"strftime('%Y-%m-%d', '2024-01-01', i || ' days')", "7 day ?"},
                    {u"70", u"date('2024-01-01', i || ' days')", "12 day ?"}, // with room for all days
                    {u"55", u"strftime('%Y-%m', '2024-01-01', i || ' months')", "7 date(day + '-01') yyyy-mm"},
                    {u"10", u"strftime('%Y-%j', '2024-01-01', i || ' days')", "7 day ?"}};
        for (const auto& [last, day, answer] : days) {
            // The second part of the with clause replaces the 10 by the wanted number and leaves 1
            // to 9 as they are.
            Generated page =
                show(numbers + u"10), t as (select case i when 10 then " + std::u16string(last) +
                         u" else i end as i from n) select " + std::u16string(day) + u" as day, i * 2 as amount from t",
                     {u"graph"});
            // Several properties are answered one to a line. The line ends are replaced so that
            // the expected answer can be written in one.
            std::string answers = page.answer("gr_1.graphtype gr_1.category gr_1.category.dispattr.format");
            std::ranges::replace(answers, '\n', ' ');
            EXPECT_EQ(answers, answer);
        }
        // Four columns for each of forty shops would be thin. Averages are no parts of a whole.
        const std::u16string shops =
            numbers + u"160) select 'Shop ' || (i % 40) as shop, 'kind ' || (i / 40) as kind, ";
        // Both selects have the same shops and kinds, so only the sort of value differs: sums can
        // be stacked to a whole and get 10, averages cannot and get 7.
        for (const auto& [value, type] : {std::pair(u"sum(i) as amount", "10"), {u"avg(i) as unit_price", "7"}})
            EXPECT_EQ(show(shops + value + u" from n group by 1, 2", {u"graph"}).answer("gr_1.graphtype"), type);
    }
    // gr_1 is the name that the chart has in the definition, so each attribute is asked for behind
    // it.
    for (const auto& test : cases) {
        Generated page = show(test.sql, {u"graph"});
        EXPECT_EQ(page.answer(std::string("gr_1.") + test.attribute), test.answer) << ShrToUtf8(test.sql);
    }
}

TEST_P(SelectPage, HeadsColumnsAsTheyWereNamed) {
    const std::u16string_view quote = isMariaDb() ? u"`" : u"\"";
    const auto quoted = [&](std::u16string_view name) { return std::u16string(quote).append(name).append(quote); };
    // Three kinds of names: plain ones, ones whose capitals mean something, and ones with a space,
    // a dot or an underscore.
    Generated page = show(u"select unit_price, amount as " + quoted(u"kWh") + u", kind as " + quoted(u"PLZ") +
                              u", id as " + quoted(u"incl. VAT") + u", id as " + quoted(u"IBAN_no") + u" from sale",
                          {u"tabular"});
    // A name in small letters gets capitals and a space. kWh and PLZ were written with care and
    // stay. The objects themselves have names in small letters, whatever the heading looks like.
    EXPECT_EQ(page.answer("unit_price_t.text kwh_t.text plz_t.text"), "Unit Price\nkWh\nPLZ");
    EXPECT_THAT(page.text, HasSubstr("text=\"incl. VAT\""));
    // Both rules in one name: IBAN keeps its capitals, while the underscore becomes a space and
    // "no" gets a capital.
    EXPECT_THAT(page.text, HasSubstr("text=\"IBAN No\""));
}

TEST_P(SelectPage, ShowsDatesAsDatesHoweverManyThereAre) {
    if (!isSqlite())
        GTEST_SKIP() << "it tells the type of each column";
    // The counts lie on either side of a thousand, so a limit on how many values are looked at
    // would show as a difference between them.
    for (const std::u16string count : {u"999", u"1000"}) {
        // With two arguments max() in SQLite is a plain function and no aggregate, so each row has
        // a value. Neither column has a declared type, and the values are texts that have to be
        // recognized as days.
        Generated page = show(u"with recursive n (i) as (select 1 union all select i + 1 from n where i < " + count +
                                  u") select max('2024-01-31', '') as latest, date('2024-01-31') as day from n",
                              {u"tabular"});
        for (const char* const name : {"latest", "day"}) {
            const auto& field =
                dynamic_cast<const RFDataGob&>(*page.compiled().report->FindObjectByName(ShrFromUtf8(name)));
            RFShownText shown;
            // Shown by the format for dates and not as the text that SQLite has stored.
            EXPECT_EQ(field.GetText(page.compiled(), 0, shown), u"1/31/2024") << name;
        }
    }
}

// What came first says nothing of what follows, in the same rows or on a later day: there all was whole, null or
// missing.
TEST_P(SelectPage, ShowsLaterDecimalsWhateverCameFirst) {
    database.run(u"create table bill (id integer primary key, paid decimal(9,2), rate decimal(9,4));"
                 u"create table digit (d integer)");
    // Twelve digits, not ten: three of them combined make 12 * 12 * 12 = 1728 rows.
    for (int digit = 0; digit < 12; ++digit)
        database.run(u"insert into digit values (" + ShrIntegerText(digit) + u")");
    // Three pasts: no row, a row of nulls, and 1728 rows with paid 0 and no rate. The factors of
    // 100 keep the ids apart, and the highest is 111111, so the bill 999999 that is added later
    // comes last.
    const std::u16string before[] = {
        u"", u"; insert into bill values (1, null, null)",
        u"; insert into bill select a.d + 100 * b.d + 10000 * c.d, 0, null from digit a, digit b, digit c"};
    // The value is what the last row holds and first and last are what is shown. 12.5 * 0.1234 is
    // 1.5425, which is shown as 1.54 while the item keeps all digits. The window functions pass
    // over nulls, so their first row already has the later value.
    const struct {
        std::u16string column, value, first, last;
    } cases[] = {{u"coalesce(paid, 0)", u"12.5", u"0.00", u"12.50"},
                 {u"coalesce(rate, 0)", u"0.1234", u"0.0000", u"0.1234"},
                 {u"coalesce(paid * rate, 0)", u"1.5425", u"0.00", u"1.54"}, // the value has all its digits
                 {u"sum(paid) over ()", u"12.5", u"12.50", u"12.50"},
                 {u"avg(rate) over ()", u"0.1234", u"0.1234", u"0.1234"}};
    for (const auto& [column, value, first, last] : cases)
        for (const std::u16string& rows : before) {
            const std::u16string sql = u"select " + column + u" as value from bill order by id";
            // The text of rows begins with a semicolon, so this is one statement or two, and each
            // round starts from the same state.
            database.run(u"delete from bill" + rows);
            // Written before the decimals exist: what this page knows of the column comes from the
            // past alone. It is compiled below, when it is asked for the first time.
            Generated kept(RFGenerated{ShrFromUtf8(show(sql, {u"tabular"}).text), u""});
            database.run(u"insert into bill values (999999, 12.5, 0.1234)");
            Generated now = show(sql, {u"tabular"});
            // The old definition reads the new rows, as a report does that was kept until a later
            // day.
            connected(kept.compiled()).Retrieve(false, nullptr);
            for (Generated* const page : {&kept, &now}) {
                SCOPED_TRACE(ShrToUtf8(column + (page == &kept ? u", kept after " : u", now after ") + rows));
                RFInstance& instance = page->compiled();
                // The index of the last row, counted from 0. Without a past the new bill is the
                // only row, so row 0 is then also the last and has to show its value.
                const int end = instance.columns->primary.rowCount() - 1;
                // First the value itself, then the shown text: a column of too narrow a type would
                // lose digits here already, and no format could bring them back.
                EXPECT_EQ(instance.columns->primary.item(end, 1).asText(), value);
                const auto& field = dynamic_cast<const RFDataGob&>(*instance.report->FindObjectByName(u"value"));
                RFShownText shown;
                EXPECT_EQ(ShrToUtf8(field.GetText(instance, end, shown)), ShrToUtf8(last));
                EXPECT_EQ(ShrToUtf8(field.GetText(instance, 0, shown)), ShrToUtf8(end > 0 ? first : last));
            }
        }
}

// More columns than a sheet has room for: the others have the title and a page number, too, and no letters are small.
TEST_P(SelectPage, ShowsLaterTimesWhereNoneWasBefore) {
    // The one visit has no moment, so the select shows only its substitute, a day at midnight.
    // From that the column could be taken for one of dates.
    database.run(u"create table visit (id integer primary key, at timestamp null); insert into visit values (1, null)");
    const std::u16string sql = u"select coalesce(at, '2026-01-30') as value from visit order by id";
    Generated kept(RFGenerated{ShrFromUtf8(show(sql, {u"tabular"}).text), u""});
    // Comes after the page was written and has a time down to the second.
    database.run(u"insert into visit values (2, '2026-01-31 23:59:58')");
    EXPECT_EQ(connected(kept.compiled()).Retrieve(false, nullptr), 2);
    // The second row, counted from 0. If the column had been kept as a date, the time would be cut
    // off here.
    EXPECT_EQ(kept.compiled().columns->primary.item(1, 1).asText(), u"2026-01-31 23:59:58");
}

TEST_P(SelectPage, UsesTheRoomOfAllSheets) {
    std::u16string sql = u"select id";
    // Eighteen columns of long texts, far more than fit side by side on one sheet.
    for (int i = 1; i <= 18; ++i)
        sql += u", 'a longer remark about it' as remark" + ShrIntegerText(i);
    const std::string text = show(sql + u" from sale", {u"tabular", u"", u"Sales"}).text;
    // Counts the places where the part stands, moving on by one character after each find.
    const auto count = [&](const std::string& part) {
        int found = 0;
        for (size_t at = text.find(part); at != text.npos; at = text.find(part, at + 1))
            ++found;
        return found;
    };
    // Two titles and two page numbers mean two sheets. The last check is for the small letters
    // that would be the other way to gain room.
    EXPECT_EQ(count("text=\"Sales\""), 2);
    EXPECT_EQ(count("pageacross()"), 2);
    EXPECT_EQ(count("font.height=\"-7\""), 0);
}

TEST_P(SelectPage, AWideGridFitsOnScreensAndOnPaper) {
    // Positions are in hundredths of a millimetre, and a point is a 72nd of an inch: 2540 / 72 is
    // about 35.28. The long side of A4 is 842 points, which makes about 29700 of these units.
    constexpr double kPoint = 2540. / 72, kScreen = 960, kA4 = 842;
    std::u16string sql = u"select ";
    for (int i = 1; i <= 9; ++i)
        sql += u"'a longer name' as name" + ShrIntegerText(i) + u", ";
    Generated page = show(sql + u"'a long remark that tells all about it, and then goes on and on' as remark, 'another "
                                u"one that is as long, or perhaps even a little longer' as more from sale",
                          {u"grid"});
    // The right edge of the last column is the width of the whole grid.
    const int right = std::stoi(page.answer("more.x")) + std::stoi(page.answer("more.width"));
    EXPECT_LE(right, kScreen * kPoint);
    EXPECT_GE(right, kA4 * kPoint) << "long texts take what room there is";
    // On the screen the grid may be wider than the paper, so the scale in percent has to make up
    // for it. At the full 960 points it could be 87 at most, since 842 / 960 is about 0.877.
    EXPECT_LE(right * std::stoi(page.answer("rowframe.print.scale")) / 100, kA4 * kPoint);
}

// x, y and width of an object in a definition
std::array<int, 3> placeOf(const std::string& text, const std::string& object) {
    std::smatch found;
    // Steps from the object to its position over quoted texts as a whole and over other characters
    // that are no brackets. A bracket within quotes thus does no harm, while one outside ends the
    // object, so the position of the next object is not taken by mistake.
    const std::regex place(object + "(?:\"[^\"]*\"|[^()\"])*? x=\"(\\d+)\" y=\"(\\d+)\" width=\"(\\d+)\"");
    EXPECT_TRUE(std::regex_search(text, found, place)) << text;
    return {std::stoi(found[1]), std::stoi(found[2]), std::stoi(found[3])};
}

// The name of a group ends where its total begins, also when no other column stands between them. In a grid they would
// share that column, and one of them could not be read.
TEST_P(SelectPage, ATreeShowsNamesAndTotalsSideBySide) {
    for (const std::u16string style : {u"tree", u"gridtree"})
        for (const std::u16string between : {u"", u", id", u", sold"}) {
            // The column between the two is what varies. Without it a gridtree has just the column
            // of the shop and that of the amount.
            const std::string text =
                show(u"select 'Harbour and Garden Tools' as shop" + between + u", amount from sale", {style, u"shop"})
                    .text;
            // These names go into a regular expression, so their brackets have to be escaped.
            const auto [x, y, width] = placeOf(text, "column\\(band=header.1");
            const auto [totalX, totalY, totalWidth] = placeOf(text, "sum\\(amount for group 1\\)\"");
            // The one combination in which name and total have to share a column.
            const bool sharesColumn = style == u"gridtree" && between.empty();
            // There the name stands in a line above its total. In the other cases it does not
            // stand higher.
            EXPECT_EQ(y < totalY, sharesColumn) << text;
            // Where they share the column, the name may reach to its right end, with 1 unit left
            // for rounding. Elsewhere it has to end where the total begins.
            EXPECT_LE(x + width, sharesColumn ? totalX + totalWidth + 1 : totalX);
            EXPECT_GT(width, 4000); // 24 bold letters of 9 points
        }
}

TEST_P(SelectPage, SaysWhichColumnIsMissing) {
    // The same missing name once as the column to group by and once as the column to add up. Both
    // wishes can only be checked when the columns of the select are known.
    for (const RFPageWishes& wishes : {RFPageWishes{u"group", u"city"}, RFPageWishes{u"tabular", u"", u"", u"city"}}) {
        const auto rows = rfOpenSelect(rfExtensions(), u"select town, amount from sale", {}, wishes);
        // Opening succeeds, and the mistake comes up with the retrieve, in the same place as an
        // error of the database.
        EXPECT_LT(connected(*rows).Retrieve(false, nullptr), 0);
        EXPECT_THAT(ShrToUtf8(rows->report->table->connection.errorText),
                    HasSubstr("city: the select has no such column, only town, amount"));
        // After a failed retrieve there is no half a page but an empty text.
        EXPECT_EQ(rfSelectPage(*rows), u"");
    }
}

TEST_P(SelectPage, GroupsAStyleStringAsWell) {
    // A whole style string instead of the name of a style: the type=group in it has to be noticed,
    // or the wish for a group would be lost. "Town" matches the column town without regard to
    // capitals.
    Generated page = show(u"select town, amount from sale", {u"style(type=group) column(color=255)", u"Town"});
    EXPECT_THAT(page.text, HasSubstr("by=( \"town\")"));
}

TEST_P(SelectPage, ShowsWhatAProcedureGives) {
    if (isSqlite())
        return;
    // The body of the PostgreSQL function is itself a text, so the quotes within it are doubled.
    // MariaDB returns the rows of a select in a procedure directly.
    database.run(isPostgres() ? u"create function towns() returns table (town varchar, pieces integer) as "
                                u"'select ''Ulm''::varchar, 7' language sql"
                              : u"create procedure towns() select 'Ulm' as town, 7 as pieces");
    // The same words serve for both servers, though one has a function and the other a procedure.
    Generated page = show(u"execute towns", {u"tabular"});
    EXPECT_EQ(page.answer("evaluate(\"town + string(pieces)\", 1)"), "Ulm7");
}

TEST_P(SelectPage, KeepsToOneSheetWithWiderMargins) {
    Generated page = show(u"select town, amount from sale", {u"group", u"town", u"Sales", u""});
    // Changed in the finished instance, so the layout was made for narrower margins and the
    // printing has to cope with it.
    page.compiled().report->settings.print.marginLeft += 1000;
    const std::vector<std::byte> pdf = rfPdfSaveToBlob(page.compiled());
    // The space at the end matters: "/Type /Pages", the list of all pages, would be found without
    // it.
    const std::string_view text(reinterpret_cast<const char*>(pdf.data()), pdf.size()), beginOfPage = "/Type /Page ";
    EXPECT_NE(text.find(beginOfPage), text.npos);
    // The first find is also the last, so there is exactly one page.
    EXPECT_EQ(text.find(beginOfPage), text.rfind(beginOfPage));
}

TEST_P(SelectPage, HasRoomForItsWidestTextWhicheverIsTheLongest) {
    // Swimming has 8 letters and Little tilt has 11, but m and w are wide and l, i and t narrow.
    const std::u16string wide = u"select 'Swimming' as sport", longer = u" union all select 'Little tilt'";
    const int width = std::stoi(show(wide, {u"tabular"}).answer("sport.width"));
    // The longer text comes four times to one. Neither the number of letters nor the more frequent
    // text may decide, so the column must not become narrower than for Swimming alone.
    EXPECT_GE(std::stoi(show(wide + longer + longer + longer + longer, {u"tabular"}).answer("sport.width")), width);
}

// Behind a tab a definition has its expressions.
TEST_P(SelectPage, NamesAndTitlesStayTexts) {
    // The tab stands both in the name of the column and in the title. If it got through,
    // upper('a') would be calculated instead of shown. Tabs before the first text object are not
    // looked at.
    const Generated page = show(u"select 1 as \"pay\tupper('a')\"", {u"tabular", u"", u"Pay\tupper('a')", u""});
    EXPECT_EQ(page.text.find('\t', page.text.find("\r\ntext(")), page.text.npos) << page.text;
    // In a chart the title is a property of the graph itself, so here the search begins there.
    const Generated chart = show(u"select town, amount from sale", {u"graph", u"", u"Pay\tupper('a')", u""});
    EXPECT_EQ(chart.text.find("Pay\t", chart.text.find("graph(")), chart.text.npos) << chart.text;
}

// Readers hear them in the order of the definition.
TEST_P(SelectPage, BeginsWithItsTitle) {
    const std::string text = show(u"select town, amount from sale", {u"group", u"town", u"Sales", u""}).text;
    // The places of the three in the text are the order in which they are read.
    const size_t title = text.find("text=\"Sales\""), heading = text.find("text=\"Town\""),
                 row = text.find("band=detail");
    EXPECT_LT(title, heading);
    EXPECT_LT(heading, row);
    // find() returns the highest number when there is nothing to find, so without this line a
    // missing row would pass the comparison above.
    EXPECT_NE(row, text.npos);
}

// What a crosstab shows: "Kind|Ayr|Total\nlamp|1|1\n".
std::string textOf(RFInstance& page) {
    std::string text;
    // Goes through the lines as they are shown, with headings, totals and the foot of the page.
    rfForEachShownLine(page, true, [&](const RFShownLine& line) {
        std::string cells;
        // A bar is set only when something stands before it, so empty cells at the beginning of a
        // line vanish: of "", "", 100.00 and 100.00 remains "100.00|100.00". Missing cells and
        // empty ones look the same.
        for (const std::optional<std::u16string>& cell : line.texts)
            cells += (cells.empty() ? "" : "|") + ShrToUtf8(cell.value_or(u""));
        text += cells + "\n";
    });
    return text;
}

TEST_P(SelectPage, TotalsFollowTheFormatOfTheirColumn) {
    for (const std::u16string style : {u"group", u"tree", u"gridtree", u"crosstab"}) {
        // A crosstab finds its own rows and columns, so it gets no column to group by.
        Generated page =
            show(u"select town, kind, amount from sale", {style, style == u"crosstab" ? u"" : u"town", u"", u""});
        // Modify returns the text of an error, and nothing when it succeeds. The format is given
        // to the column alone, and the totals have to take it from there.
        EXPECT_FALSE(rfInstanceModify(page.compiled(), u"amount.format='0.0 EUR'"));
        const std::string text = textOf(page.compiled());
        // Ayr has 25 + 90. The next line has all three sales, 115 + 190.
        EXPECT_THAT(text, HasSubstr("115.0 EUR")) << "of a town";
        EXPECT_THAT(text, HasSubstr("305.0 EUR"));
        // The old format would leave two places somewhere, for example 305.00.
        EXPECT_THAT(text, Not(HasSubstr(".00")));
    }
}

// Of groups, of the lines and columns of crosstabs, and of categories.
TEST_P(SelectPage, KeysStandAsTheSelectAsksOrElseByTimeAndNumber) {
    // Texts whose alphabetical order is wrong: April would come before January, Q1 2026 before Q4
    // 2025, 10-14 before 5-9, and L before S. The ids are in none of the right orders either.
    database.run(u"create table lap (id integer primary key, track varchar(9), held date, month varchar(9), "
                 u"quarter varchar(9), age varchar(9), size varchar(9), amount integer);"
                 u"insert into lap values (1, 'Monza', '2026-03-04', 'Mar 2026', 'Q1 2026', '10-14', 'S', 1), "
                 u"(2, 'Assen', '2026-05-01', 'Dec 2025', 'Q4 2025', '5-9', 'L', 2), "
                 u"(3, 'Assen', '2026-02-01', 'Jan 2026', 'Q2 2025', '65+', 'M', 3), "
                 u"(4, 'Spa', '2026-01-20', 'Feb 2026', 'Q3 2025', '0-4', 'S', 4)");
    // An order that only the select can know. Without it nothing tells that M lies between S and
    // L.
    const std::u16string bySize = u" from lap order by case size when 'S' then 1 when 'M' then 2 else 3 end";
    // Groups follow the first row in which they appear: by held from the latest on, Assen of May
    // comes first and takes its row of February along, then Monza and Spa. In the crosstab by
    // amount from the highest on, the sums count instead: Assen has 5, Spa 4 and Monza 1. Without
    // an order, months, quarters and ranges go by time and number.
    const struct {
        std::u16string sql, groupBy;
        std::string column, keys; // as they stand among the rows
    } cases[] = {
        {u"select track, held from lap", u"track", "track", "Assen Assen Monza Spa"},
        {u"select track, held from lap order by held", u"track", "track", "Spa Assen Assen Monza"},
        {u"select track, held from lap order by 2 desc", u"track", "track", "Assen Assen Monza Spa"},
        {u"select * from lap order by track desc, held", u"track", "track", "Spa Monza Assen Assen"},
        {u"select track, age, amount from lap order by amount desc", u"track, age", "track", "Spa Assen Assen Monza"},
        {u"select month, amount from lap", u"month", "month", "Dec 2025 Jan 2026 Feb 2026 Mar 2026"},
        {u"select quarter, amount from lap", u"quarter", "quarter", "Q2 2025 Q3 2025 Q4 2025 Q1 2026"},
        {u"select age, amount from lap", u"age", "age", "0-4 5-9 10-14 65+"},
        {u"select l.age, amount from lap l order by age, amount", u"age", "age", "0-4 5-9 10-14 65+"},
        {u"select size, amount" + bySize, u"size", "size", "S S M L"},
        {u"select size, track, amount" + bySize, u"", "size", "S M L"},
        {u"select track, size, amount" + bySize, u"", "track", "Assen Monza Spa"},
        {u"select age, track, amount from lap", u"", "age", "0-4 5-9 10-14 65+"},
        {u"select track, month, amount from lap order by amount desc", u"", "track", "Assen Spa Monza"},
    };
    for (const auto& [sql, groupBy, column, keys] : cases) {
        // An empty groupBy stands for a crosstab. There each row of the buffer is a line, so each
        // key comes once.
        Generated page = show(sql, {groupBy.empty() ? u"crosstab" : u"group", groupBy});
        std::string found;
        const RFColumnTable& table = *page.compiled().columns;
        for (int row = 0; row < table.primary.rowCount(); ++row)
            found += (row == 0 ? "" : " ") +
                     ShrToUtf8(table.primary.item(row, table.numberOf(ShrFromUtf8(column))).asText());
        EXPECT_EQ(found, keys) << ShrToUtf8(sql);
    }
    // The text begins with an empty line for the missing title, then comes the line with the value
    // and the name of the column key. Searching from 1 skips the first line end, so the line after
    // the next one is cut out.
    const auto headingsOf = [&](const std::u16string& sql) {
        const std::string text = textOf(show(sql, {u"crosstab"}).compiled());
        const size_t line = text.find('\n', 1) + 1;
        return text.substr(line, text.find('\n', line) - line);
    };
    EXPECT_EQ(headingsOf(u"select track, month, amount from lap"),
              "Track|Dec 2025|Jan 2026|Feb 2026|Mar 2026|Grand Total");
    EXPECT_EQ(headingsOf(u"select track, size, amount" + bySize), "Track|S|M|L|Grand Total");
    // The order by id holds for the columns, although the lines are made of tracks.
    EXPECT_EQ(headingsOf(u"select track, id, amount from lap order by id desc"), "Track|4|3|2|1|Grand Total");
    EXPECT_EQ(headingsOf(u"select age, track, amount from lap order by age"), "Age|Assen|Monza|Spa|Grand Total");
    if (isSqlite()) {
        // Each day is the first of its month, so the headings show month and year only. April has
        // no laps and gets no column.
        EXPECT_EQ(headingsOf(u"select track, date(held, 'start of month') as begin, amount from lap"),
                  "Track|Jan 2026|Feb 2026|Mar 2026|May 2026|Grand Total");
    }
}

TEST_P(SelectPage, ACrosstabOfTwoSumsTellsThatItShowsOne) {
    // A crosstab shows one value. In the first select sales is a figure, too, but is used up as
    // the heading of the columns, which has to be told. A year is a natural heading, so the second
    // needs no warning.
    for (const auto& [columns, isTold] :
         {std::pair(u"kind, 1 as sales, amount", true), std::pair(u"kind, 2000 + id as year, amount", false)}) {
        const Warnings& warnings = newWarnings();
        show(u"select " + std::u16string(columns) + u" from sale", {u"crosstab"});
        EXPECT_EQ(warnings.text.find("Each number in sales makes a column") != std::string::npos, isTold);
    }
}

TEST_P(SelectPage, FilesHaveTheNamesOfItsSelectAlsoWhenItWasKept) {
    const std::u16string quote = isMariaDb() ? u"`" : u"\"";
    // The names in a file shall be those of the select, with the capital, the space and the sign
    // that an object's name could not have.
    const std::u16string sql = u"select town as place, id as " + quote + u"Sale €" + quote + u", amount from sale";
    for (const std::u16string style : {u"tabular", u"crosstab"}) {
        Generated page = show(sql, {style});
        std::string names;
        // The numbers of columns begin with 1. In the crosstab the second one is the amount,
        // because the keys of "Sale €" have become columns.
        for (const int number : {1, 2})
            names += ShrToUtf8(rfSavedName(page.compiled().columns->columns[size_t(number)], number)) + "|";
        EXPECT_EQ(names, style == u"crosstab" ? "place|amount|" : "place|Sale €|");
    }
}

TEST_P(SelectPage, CrosstabsNameTheirKeysAndTotalWhatThereIs) {
    // Ann has two rows for month 9, one of them without a quantity, and Bob has nothing but a
    // price. So there are null keys for lines and columns, and cells with no value at all.
    database.run(u"create table job (person varchar(9), month integer, done boolean, day date, quantity decimal(5,2), "
                 u"price decimal(5,2)); insert into job values ('Ann', 10, true, '2024-02-29', 1.5, 10), "
                 u"('Ann', 9, false, '2024-01-31', 2, 10), ('Ann', 9, false, '2024-01-31', null, 40), "
                 u"('Bob', null, null, null, null, 100)");
    // The select list, the line above the headings, and the rest. A null key is shown as a dash. A
    // total of averages is taken from the rows: Ann has 10, 10 and 40, which is 20, while the mean
    // of her 25 and 10 would be 17.50. For all four rows it is 160 / 4 = 40. Sums are rounded only
    // when shown: 1.85175 and 2.469 make 4.32.
    const std::tuple<std::u16string, std::string, std::string> cases[] = {
        {u"person, month, quantity", "Sum of Quantity|Month",
         "Person|–|9|10|Grand Total\nAnn||2.00|1.50|3.50\nBob||||\nGrand Total||2.00|1.50|3.50\n"},
        {u"person, month, quantity * price * 0.12345 as pay", "Sum of Pay|Month", // as a list shows it
         "Person|–|9|10|Grand Total\nAnn||2.47|1.85|4.32\nBob||||\nGrand Total||2.47|1.85|4.32\n"},
        {u"person, done, price", "Average of Price|Done",
         "Person|–|No|Yes|Grand Total\nAnn||25.00|10.00|20.00\nBob|100.00|||100.00\n"
         "Grand Total|100.00|25.00|10.00|40.00\n"},
        {u"person, 'two\nlines' as note, quantity", "Sum of Quantity|Note",
         "Person|two\nlines|Grand Total\nAnn|3.50|3.50\nBob||\nGrand Total|3.50|3.50\n"},
        {u"day, person, month, quantity", "Sum of Quantity||Month", // a total of each day would say its line again
         "Day|Person|–|9|10|Grand Total\n–|Bob||||\n1/31/2024|Ann||2.00||2.00\n2/29/2024|Ann|||1.50|1.50\n"
         "Grand Total|||2.00|1.50|3.50\n"},
        {u"done, day, person", "Count of Person|Day",
         "Done|–|1/31/2024|2/29/2024|Grand Total\n–|1|||1\nNo||2||2\nYes|||1|1\nGrand Total|1|2|1|4\n"},
        {u"person, month, done", "Count of Done|Month", // nobody counts a No
         "Person|–|9|10|Grand Total\nAnn||0|1|1\nBob||||\nGrand Total||0|1|1\n"}};
    // The average of averages is none.
    const std::string means =
        textOf(show(u"select person, month, avg(price / 4.0) as mean from job group by person, month", {u"crosstab"})
                   .compiled());
    // Ann's mean for month 9 is (2.5 + 10) / 2 = 6.25. The select had averaged already, so there
    // is no Grand Total in the headings or below.
    EXPECT_THAT(means, HasSubstr("\nMean|Month\nPerson|–|9|10\nAnn||6.25|2.50\nBob|25.00||\n"));
    for (const auto& [columns, what, rows] : cases) {
        const std::string text = textOf(show(u"select " + columns + u" from job", {u"crosstab"}).compiled());
        // Finds the line end before the last line. The search starts in front of the final line
        // end, which would be found otherwise.
        const size_t foot = text.rfind('\n', text.size() - 2) + 1; // with the day of this test
        EXPECT_EQ(text.substr(0, foot), "\n" + what + "\n" + rows + "\n");
        EXPECT_TRUE(text.substr(foot).ends_with("|Page 1 of 1\n")) << text;
    }
    Generated turned = show(u"select person, month, quantity from job", {u"crosstab"});
    // Turning the crosstab needs the rows as they were selected, since the ones with their totals
    // have lost what belongs together. They must have been handed over with the page, as nothing
    // is retrieved here.
    EXPECT_EQ(rfInstanceModify(turned.compiled(), u"rowframe.crosstab.rows='month'"), std::nullopt);
    // The months null, 9 and 10 make three lines.
    EXPECT_EQ(turned.compiled().columns->primary.rowCount(), 3); // those of its one retrieve
    Generated prices = show(u"select person, month, price from job", {u"crosstab", u"", u"Prices", u""});
    // Both keys change places in one call. The averages have to be made anew from the rows and not
    // from the averages that were shown.
    EXPECT_EQ(rfInstanceModify(prices.compiled(), u"rowframe.crosstab.columns='person' rowframe.crosstab.rows='month'"),
              std::nullopt);
    const std::string pricesByMonth = textOf(prices.compiled());
    // The line of the null month begins with empty cells, which textOf leaves out, so only Bob's
    // price and the total of that line are seen.
    EXPECT_THAT(pricesByMonth, HasSubstr("Avg Of Price|Person\nMonth|Ann|Bob|Grand Total \n100.00|100.00\n"
                                         "9|25.00||25.00\n10|10.00||10.00\nGrand Total|20.00|100.00|40.00\n"));
    EXPECT_THAT(pricesByMonth, testing::StartsWith("\nPrices"));
    EXPECT_THAT(pricesByMonth, testing::EndsWith("|Page 1 of 1\n"));
    const std::string empty =
        textOf(show(u"select person, day, quantity from job where month = 1", {u"crosstab"}).compiled());
    // No job has month 1, so there are no keys to make columns of, and no @ may appear in what is
    // shown.
    EXPECT_THAT(empty, Not(HasSubstr("@")));
}

TEST_P(SelectPage, BooleansAreSelectedAsAllOthersAreAndTakeOnlyAnswers) {
    // No rows are inserted, so how the columns are edited has to follow from their types.
    database.run(u"create table job (id integer primary key, done boolean, hours integer)");
    EXPECT_EQ(show(u"select id, done, hours from job", {u"grid"})
                  .answer("done.edit.autoselect hours.edit.autoselect done.edit.validatecode"),
              "yes\nyes\nyes");
}

// In a new row the database fills some of them itself. A text may be empty without being null.
TEST_P(SelectPage, WhatMustNotBeNullCannotBeEmptiedButMayBeLeftOutOfNewRows) {
    // SQLite has no type for this, so the badge is an ordinary text there and may be empty.
    const std::u16string uuid = isSqlite() ? u"text" : u"uuid";
    database.run(u"create table job (id " + identityType() +
                 u" primary key, name varchar(9) not null, hours integer not null, day date not null, "
                 u"rate integer default 3 not null, note integer, badge " +
                 uuid +
                 u" not null);"
                 u"insert into job (name, hours, day, note, badge) values ('Ann', 1, '2024-01-31', 5, "
                 u"'123e4567-e89b-12d3-a456-426655440000')");
    // The columns count from 1: id, name, hours, day, rate, note and badge. The numbers below
    // refer to this order.
    Generated page = show(u"select * from job", {u"grid"});
    RFRowframe& report = *page.compiled().report;
    page.compiled().states.of<RFFormHabits>().turnOn(true);
    // Row 0 means behind the last one. So row 1 comes from the database and row 2 is new.
    ASSERT_EQ(report.InsertRow(0), 2);
    // An empty text is a value for name. For a number, a day or a uuid it would be null, which
    // these columns refuse, and note allows null. In the new row everything may stay empty for
    // now, since the database can still fill in an identity or a default.
    for (const auto& [column, isTaken] :
         {std::pair{2, true}, {3, false}, {4, false}, {5, false}, {6, true}, {7, isSqlite()}})
        for (const int row : {1, 2}) {
            SCOPED_TRACE(column);
            ASSERT_EQ(rfSetCurrentItem(report, row, column), 0);
            rfTypeText(report, u"");
            // The message remains until it is replaced, so it is emptied to see what this one item
            // says.
            page.compiled().lastMessage.clear();
            EXPECT_EQ(rfAcceptText(report), isTaken || row == 2);
            const std::string message = ShrToUtf8(page.compiled().lastMessage); // names the item in a second line
            EXPECT_EQ(message.substr(0, message.find('\n')),
                      isTaken || row == 2 ? "" : "Value required for this item.");
            // A refused text would otherwise still be in the field when the next item is made the
            // current one.
            rfForgetTypedText(report);
        }
    // The rule comes with the handling of the columns, so no expression for it is written into the
    // definition.
    EXPECT_EQ(page.answer("id.validation name.validation"), "?\n?");
}

// What the database fills in itself may wait, and a text that is empty in other rows.
TEST_P(SelectPage, PeopleAreAskedForWhatMustNotBeNull) {
    database.run(u"create table job (id " + identityType() +
                 u" primary key, name varchar(9) not null, remark varchar(9) not null, hours integer not null, "
                 u"rate integer default 3 not null, day date);"
                 u"insert into job (name, remark, hours) values ('Ann', '', 1)");
    // With new rows expected, name and hours are asked for. The id and rate are filled in by the
    // database, day may be null, and remark is empty in Ann's row, so an empty one is evidently
    // accepted. A page that takes no new rows asks for nothing.
    for (const auto& [takesRows, required] :
         {std::pair{true, "no\nyes\nno\nyes\nno\nno"}, {false, "no\nno\nno\nno\nno\nno"}})
        EXPECT_EQ(show(u"select * from job", {.style = u"grid", .takesRows = takesRows})
                      .answer("id.edit.required name.edit.required remark.edit.required hours.edit.required "
                              "rate.edit.required day.edit.required"),
                  required);
}

TEST_P(SelectPage, ANewRowBelongsToThoseThatWereAskedFor) {
    // The condition has to fix the town for a new row to get it: an equation does, on either side
    // and joined by "and", but a comparison by order or an "or" does not. The words today and a\b
    // are not taken over either, and the item stays null.
    for (const bool isShown : {true, false}) // where it is not, only a page for new rows has the town
        for (const auto& [condition, town] : {std::pair{u"town = :t", "Ayr"},
                                              {u"id > 0 and sale.town=:t", "Ayr"},
                                              {u":t=town and town = 'Ayr'", "Ayr"},
                                              {u"town = 'Ayr' and kind <> :t", "Ayr"},
                                              {u"town = 'today' and kind <> :t", "null"},
                                              {u"town = 'a\\b' and kind <> :t", "null"},
                                              {u"town >= :t", "null"},
                                              {u"town = :t or id = 3", "null"}}) {
            // With the town in the list the page is made for reading. Without it the page is told
            // that it takes rows, so it has to add the town itself.
            Generated page = show((isShown ? u"select id, town from sale where " : u"select id from sale where ") +
                                      std::u16string(condition),
                                  {.style = u"grid", .takesRows = !isShown}, {{u"t", RFValueType::string}},
                                  {{.values = {RFValueView::ofText(u"Ayr")}}});
            const int row = page.compiled().report->InsertRow(0);
            // The count includes a column 0, so more than 2 means that there is a column after the
            // id.
            const RFColumnTable& table = *page.compiled().columns;
            const bool hasTown = table.count() > 2;
            // Where the page got no column for the town, null must have been expected, or a value
            // was lost.
            EXPECT_TRUE(hasTown || town == std::string_view("null")) << ShrToUtf8(condition);
            const RFValueView item = hasTown ? table.primary.item(row - 1, 2) : RFValueView();
            EXPECT_EQ(item.isNull() ? "null" : ShrToUtf8(item.text), town) << ShrToUtf8(condition);
            // "!" is the answer for an object that does not exist and "?" for one without such a
            // property. So an added town is there as a column, but stands in no band where people
            // would see it.
            EXPECT_EQ(page.answer(isShown ? "town.band" : "rowframe_column0.band"), isShown   ? "detail"
                                                                                    : hasTown ? "?"
                                                                                              : "!");
            EXPECT_LE(table.count(), 3); // from 0 on
        }
    // Neither select can simply get one more column: the first has a single sum, and in the second
    // the condition uses a name that the select itself has given. That show() still succeeds is
    // the whole check.
    for (const char16_t* select : {u"select sum(amount) from sale where town = 'Ayr'",
                                   u"select id, town as place from sale where place = 'Ayr'"})
        if (isSqlite() ||
            std::u16string_view(select).find(u"place") == std::u16string::npos) // others know no such word
            show(select, {.style = u"grid", .takesRows = true});
    EXPECT_EQ(show(u"select kind from sale where town = 'Ayr'", {.style = u"grid", .takesRows = true})
                  .answer("rowframe_column0.band"),
              "!")
        << "nothing is saved without the key";
}

TEST_P(SelectPage, AnEmptyColumnHasRoomForWhatIsWrittenThereLater) {
    // The table has no rows, so the widths cannot be measured from values and have to follow from
    // the types.
    database.run(u"create table plan (id integer primary key, d date, t time, m " + momentType() +
                 u" null, n integer, p decimal(9,2))");
    for (const char16_t* style : {u"grid", u"tabular", u"form"}) {
        Generated page = show(u"select d, t, m, n, p, id from plan", {style});
        RFColumnTable& table = *page.compiled().columns;
        ASSERT_EQ(page.compiled().report->InsertRow(0), 1);
        // The values stand in the order of the select list. Each is about as long as its type
        // commonly gets, with a sign or with decimals.
        for (int column = 1; const char16_t* value :
                             {u"2026-12-28", u"22:58:48", u"2026-12-28 22:58:48", u"-1234567890", u"8765432.25"}) {
            // Parsed as the type that the column of the page has, so that the item is set as a
            // value and not as a text.
            const std::optional<RFValue> written = RFValue::parse(value, table.columns[size_t(column)].type);
            ASSERT_EQ(rfTableSetItemTyped(table, {0, 1, column++}, *written), RFItemResult::done);
        }
        // The items were set directly in the table, so the instance has to be told before its
        // lines are shown.
        rfInstanceRowsChanged(page.compiled(), {RFRowsChange::replaced});
        // Signs like these stand where a number does not fit into its field.
        EXPECT_THAT(textOf(page.compiled()), testing::Not(HasSubstr("##"))) << ShrToUtf8(style);
    }
}

TEST_P(SelectPage, AnEmptyGridHasRoomForShortCodes) {
    database.run(u"create table price (id integer primary key, c varchar(3))");
    // Makes a new page each time, so the width follows the rows that are there at that moment.
    const auto width = [&] { return std::stoi(show(u"select id, c from price", {u"grid"}).answer("c.width")); };
    const int before = width();
    database.run(u"insert into price values (1, 'GBP')");
    // What was laid out for varchar(3) without any row must have room for three capitals.
    EXPECT_GE(before, width());
}

TEST_P(SelectPage, ThePageNumberOfAGridFitsIntoItsColumn) {
    // A column of ids is too narrow for the long form, so the short one is used. The wide text
    // below leaves room for all the words.
    EXPECT_THAT(textOf(show(u"select id from sale", {u"grid"}).compiled()), HasSubstr("\n1/1\n"));
    EXPECT_THAT(textOf(show(u"select 'a text that is wide enough' as words", {u"grid"}).compiled()),
                HasSubstr("\nPage 1 of 1\n"));
}

} // namespace
