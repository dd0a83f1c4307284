// What the cells hold, by the database's own reckoning, and whatever the keys are.
#include "rf/data/database/retrieve/arguments.h"
#include "rf/engine/definition/bands/group.h"
#include "rf/engine/definition/requests/requests.h"
#include "tests/rf/crosstab/sales.h"
#include "tests/support/logged.h"

#include <numeric>
#include <set>
#include <sstream>

namespace {

// Only the two TEST_P cases below use this suite. They run once for each database, so their SQL
// has to keep to what all of them understand; SQL of one dialect belongs in the TEST and TEST_F
// cases.
class CrosstabCells : public DatabaseTest {};
ROWFRAME_ON_EVERY_DATABASE(CrosstabCells);

// getline gives no extra line after a closing separator, so "a\nb\n" is two lines and an empty
// text none. The count of lines is therefore the count of rows of a select. Keys cut at a comma
// keep their leading blank (" q"), which does no harm in a group by.
std::vector<std::string> linesOf(const std::string& text, char separator = '\n') {
    std::vector<std::string> lines;
    std::istringstream stream(text);
    for (std::string line; std::getline(stream, line, separator);)
        lines.push_back(line);
    return lines;
}

// All numbers of a column of the report, or of the select, in order.
std::multiset<double> numbersOf(const std::vector<std::string>& texts) {
    // A multiset leaves the order out of the comparison but keeps repetitions: a value that is
    // shown twice has to be wanted twice.
    std::multiset<double> numbers;
    // Empty texts and zeros are skipped because a cell without sales may show either of them,
    // while group by returns no row for it at all. Any other text has to begin with a number, or
    // stod throws.
    for (const std::string& text : texts)
        if (!text.empty() && std::stod(text) != 0)
            numbers.insert(std::stod(text));
    return numbers;
}

// Every sale counts another power of two, so equal sums are sums of the same sales.
TEST_P(CrosstabCells, CellsSubtotalsAndTotalsAreThoseOfGroupBy) {
    const Sales sales(database);
    // The lists put one to three keys on either side, among them dates and prices, so that
    // grouping is compared for other types than texts and integers too.
    const Lists cases[] = {{"region", "yr"},          {"region, city", "yr, q"}, {"yr, region, city", "q"},
                           {"city", "region, yr, q"}, {"sold, price", "region"}, {"region", "price, sold"}};
    for (const Lists& lists : cases) {
        for (const bool isDynamic : {false, true}) {
            SCOPED_TRACE(lists.rows + " by " + lists.columns + (isDynamic ? ", dynamic" : ""));
            const HostedReport host(sales.crosstab(lists, isDynamic));
            const int rowCount = sales.retrieve(host);
            // Without keys the group by falls away, and the select gives the one sum of the whole
            // table, which the summary band is compared with.
            const auto sums = [&](const std::string& keys) {
                return linesOf(database.query(
                    ShrFromUtf8("select sum(n) from sales" + (keys.empty() ? "" : " group by " + keys))));
            };
            ASSERT_EQ(size_t(rowCount), sums(lists.rows).size());
            // Collects what a band has to show: the sum for its own keys first, then the sums with
            // one more column level each time. For "region" by "yr, q" these are group by region
            // (row totals), region, yr (subtotals) and region, yr, q (cells). The keys come by
            // value because they grow on the way; the failure message shows them at full length.
            const auto expect = [&](std::string keys, const RFBand& band, const std::vector<int>& rows) {
                std::vector<std::string> wanted = sums(keys), shown;
                for (const std::string& level : linesOf(lists.columns, ','))
                    std::ranges::copy(sums(keys += (keys.empty() ? "" : ",") + level), std::back_inserter(wanted));
                for (const auto& object : band.objects) {
                    // The cast is not checked: it counts on the detail, summary and trailer bands
                    // holding nothing but RFDataGob objects here.
                    const auto& field = static_cast<const RFDataGob&>(*object);
                    RFShownText buffer;
                    // Whatever stands left of the template n is a row key or a label such as
                    // "Grand Total" and is left out. The copies of n, the subtotals and the totals
                    // begin at its x or further right.
                    for (const int row : rows)
                        if (rfDesignedValue(field.x) >= std::stoi(host.describe(u"n.x")))
                            shown.push_back(ShrToUtf8(field.GetText(*host.instance, row, buffer)));
                }
                EXPECT_EQ(numbersOf(shown), numbersOf(wanted)) << keys;
            };
            std::vector<int> all(static_cast<size_t>(rowCount)), firsts;
            std::iota(all.begin(), all.end(), 0);
            expect(lists.rows, *host.instance->report->detail, all);
            expect("", *host.instance->report->summary, {0});
            // Picks the first row of each group, where its trailer is evaluated. The rows here
            // count from 0 but those of item() from 1, so item(row, 1) is the key of the row
            // before and item(row + 1, 1) that of the row itself. Row 0 has none before it and is
            // taken without a comparison.
            std::ranges::copy_if(all, std::back_inserter(firsts),
                                 [&](int row) { return row == 0 || host.item(row, 1) != host.item(row + 1, 1); });
            // A trailer sums by the first row key alone, so for "region, city" it is compared with
            // group by region and its column levels.
            if (!host.instance->report->groups.empty())
                expect(linesOf(lists.rows, ',')[0], host.instance->report->groups[0]->trailer, firsts);
        }
    }
}

// 9007199254740993 is 2^53 + 1, which a double rounds to 2^53. Held as doubles, the two lines
// would fall into one row and the first cell would end in 992. The second row shows 5 and not 7,
// because a plain n stands for the last row of its cell.
TEST_P(CrosstabCells, IntegersOf64BitsKeepAllTheirDigits) {
    const Sales sales(database);
    database.run(u"create table calls (line bigint, hour integer, bytes bigint); insert into calls values "
                 u"(9007199254740992, 1, 9007199254740993), (9007199254740993, 1, 2), (9007199254740993, 1, 5)");
    std::u16string definition = sales.crosstab({"region", "yr", "n"});
    const std::u16string select = u"retrieve=\"select * from sales\"";
    // The aliases give the new columns the names that the lists of the crosstab use. If the text
    // searched for were not in the definition, replace would throw at npos and the test would not
    // go on with the old select.
    definition.replace(definition.find(select), select.size(),
                       u"retrieve=\"select line as region, hour as yr, bytes as n from calls\"");
    const HostedReport host(definition);
    ASSERT_EQ(sales.retrieve(host), 2);
    EXPECT_EQ(cellsOf(host), "9007199254740992|9007199254740993\n9007199254740993|5\n");
}

// The procedure draws from a sequence for each row it returns, and only the sale in Rome is
// returned, so the value of n tells how often the procedure has run.
TEST(CrosstabSource, AProcedureRunsForRetrievesAlone) {
    TestDatabase database(TestDatabaseKind::postgres);
    const Sales sales(database);
    database.run(u"create sequence calls; create function sold() returns table(region varchar, yr integer, n bigint) "
                 u"language sql as 'select region, yr, nextval(''calls'') from sales where city = ''Rome'''");
    std::u16string definition = sales.crosstab({});
    const std::u16string select = u"retrieve=\"select * from sales\"";
    definition.replace(definition.find(select), select.size(), u"procedure=\"execute sold\"");
    const HostedReport host(definition);
    // The transaction is there before the first modify, so that the change of the lists could run
    // the procedure if it wanted to. Had it done so, the retrieve would show 2 instead of 1.
    host.instance->report->SetTransaction(sales.transaction.get());
    EXPECT_EQ(host.modify(u"rowframe.crosstab.rows='yr'"), "");
    ASSERT_EQ(sales.retrieve(host), 1);
    EXPECT_EQ(cellsOf(host), "2024|1|1\n");
    // With n as the row key the rows are laid out anew from those already retrieved. A second run
    // of the procedure would give "2|2|2".
    EXPECT_EQ(host.modify(u"rowframe.crosstab.rows='n'"), "");
    EXPECT_EQ(cellsOf(host), "1|1|1\n");
}

// A year spans 4 columns, its two quarters with two values each. The city is no total and so has
// none of its own: after each year and at the end only the maximum follows. That makes 12 columns:
// the region, 4 + 1 for each of the two years, and the last one.
TEST_F(Crosstab, HeadingsSpanTheirColumnsAndEachValueHasItsOwnTotals) {
    for (const bool isDynamic : {false, true}) {
        const HostedReport host(sales.crosstab({"region", "yr, q", "city, max(n for crosstab)"}, isDynamic));
        sales.retrieve(host);
        EXPECT_EQ(headingsOf(host, 0), "Yr|Q");
        // Subtotals are maxima again and not sums: North has 2 and 4 in the quarters of 2023, and
        // its subtotal is 4.
        EXPECT_EQ(headingsOf(host, 1), "2023*4|2023 Max Of N|2024*4|2024 Max Of N|Total Max Of N");
        EXPECT_EQ(headingsOf(host, 2), "1*2|2*2|1*2|3*2");
        EXPECT_EQ(
            cellsOf(host),
            "||||||Nowhere|64|||64|64\nNorth|Oslo|2|Bodo|4|4|||Oslo|32|32|32\nSouth|||Bari|16|16|Rome|8|||8|16\n");
        std::string totals;
        RFShownText buffer;
        // The summary takes the maximum down each column, over all regions: 2 and 16 for the
        // quarters of 2023 with 16 for the year, 64 and 32 for those of 2024 with 64, and 64 for
        // everything.
        for (const auto& object : host.instance->report->summary->objects)
            totals += ShrToUtf8(static_cast<const RFDataGob&>(*object).GetText(*host.instance, 0, buffer)) + " ";
        EXPECT_EQ(totals, "Grand Total 2.0 16.0 16.0 64.0 32.0 64.0 64.0 ");
    }
}

// The sales of a quarter do not stand next to each other among the retrieved rows, yet the cell
// has to show where its own running sum ends: 1 + 2 + 8 + 64 = 75 for the first quarter. The
// constant "1" as the columns list makes a single column.
TEST_F(Crosstab, ARunningSumEndsWithItsCellWhereverTheRowsStand) {
    const HostedReport host(sales.crosstab({"q", "1", "cumulativesum(n for crosstab)"}));
    sales.retrieve(host);
    EXPECT_EQ(cellsOf(host), "1|75\n2|20\n3|32\n");
}

// Values and column levels both count from 1. With one value and one level, a value of 0 or 2 and
// a level of 2 have nothing to add up, and the log says so. The first case uses both forms
// properly and must log nothing.
TEST_F(Crosstab, TotalsThatAddUpNothingAreTold) {
    const std::pair<std::u16string, std::string> cases[] = {
        {u"crosstabsum(1) + crosstabsum(1, 1, '2023')", ""},
        {u"crosstabsum(0)", "asks for value 0, and values= has 1"},
        {u"1 + crosstabsum(2)", "asks for value 2"},
        {u"crosstabsum(1, 2, '2023')", "asks for level 2, and columns= has 1"},
    };
    for (const auto& [expression, told] : cases) {
        const HostedReport host(sales.crosstab({"region", "yr", "sum(n for crosstab)"}, true));
        EXPECT_EQ(rfInstanceModify(*host.instance, u"create compute(name=total band=detail expression=\"" + expression +
                                                       u"\" x=\"0\" y=\"0\" width=\"9\" height=\"9\")"),
                  std::nullopt);
        // Empties the log first, so that only the warnings of the retrieve are judged; an empty
        // text in the list of cases demands that there are none.
        takeLogged();
        sales.retrieve(host);
        const std::string warnings = takeLogged();
        EXPECT_TRUE(told.empty() ? warnings.empty() : warnings.find(told) != warnings.npos) << warnings;
    }
}

TEST_F(Crosstab, ValuesThatAreNotThoseOfTheirCellsAreTold) {
    // A plain n shows one row of several: North has 1, 2 and 4 in 2023. A sum without "for
    // crosstab" is the same in every cell. Both get a warning with the expression to use instead.
    // A quotient with "for crosstab" in one part differs from cell to cell and passes, as does a
    // plain n where n is a row key too, since each cell then has one sale.
    const std::pair<Lists, std::string> cases[] = {
        {{"region", "yr", "n"}, "values=\"n\" shows the last row of each cell"},
        {{"region", "yr", "n"}, "Did you mean \"sum(n for crosstab)\"?"},
        {{"region", "yr", "city"}, "Did you mean \"max(city for crosstab)\"?"},
        {{"region", "yr", "sum(n)"}, "Did you mean \"sum(n for crosstab)\"?"},
        {{"region", "yr", "sum(n) / 100"}, "the same in every cell. A total of the cell's own rows ends in \"for"},
        {{"region", "yr", "sum(n for all)"}, "the same in every cell. A total of the cell's own rows ends in \"for"},
        {{"region", "yr", "(sum(n))"}, "the same in every cell. A total of the cell's own rows ends in \"for"},
        {{"region", "yr", "sum(n for crosstab) / sum(n for all)"}, ""},
        {{"region, n", "yr", "n"}, ""}, // a single row in each
    };
    for (const auto& [lists, told] : cases) {
        const HostedReport host(sales.crosstab(lists, true));
        takeLogged();
        sales.retrieve(host);
        const std::string warnings = takeLogged();
        EXPECT_TRUE(told.empty() ? warnings.empty() : warnings.find(told) != warnings.npos) << lists.values << warnings;
    }
}

TEST_F(Crosstab, KeysAreData) {
    // Each key holds something with a meaning of its own in a definition: quotes, tildes, a tab
    // followed by an expression, the placeholder @yr, the end of a property, a backslash, an
    // ampersand or a line break. In the heading the tab shows as a space and the ampersand is
    // doubled; the rest has to come out as it went in.
    const std::pair<const char16_t*, std::string> keys[] = {{u"'a\"b'", "a\"b"},
                                                            {u"'~t~'", "~t~"},
                                                            {u"'x' || char(9) || 'today()'", "x today()"},
                                                            {u"'@ @yr'", "@ @yr"},
                                                            {u"')=\" n.color=\"255'", ")=\" n.color=\"255"},
                                                            {u"'it''s\\'", "it's\\"},
                                                            {u"'R&D'", "R&&D"},
                                                            {u"'a' || char(10) || 'b'", "a\nb"}};
    for (const auto& [sql, heading] : keys) {
        // All sales get the same region, so there is one heading over three quarters and the cells
        // are alike for all keys: 1 + 2 = 3 and 4 + 16 = 20 in 2023, 8 + 64 = 72 and 32 in 2024.
        database.run(u"update sales set region = " + std::u16string(sql));
        for (const bool isDynamic : {false, true}) {
            const HostedReport first(sales.crosstab({"yr", "region, q"}, isDynamic));
            sales.retrieve(first);
            // The definition is written after a retrieve and read again, so the keys also have to
            // survive the writing, in a static crosstab as parts of its columns.
            const HostedReport host(syntaxOf(first.window));
            sales.retrieve(host);
            EXPECT_EQ(cellsOf(host), "2023|3|20||23|23\n2024|72||32|104|104\n") << heading;
            EXPECT_EQ(headingsOf(host, 1), heading + "*3|" + heading + " Sum Of N");
            // One of the keys tries to close its text and set n.color to 255. The colour has to be
            // described as before.
            EXPECT_EQ(host.describe(u"n.color"), "?");
        }
    }
}

// Joined by an underscore, 'a_b' with 'c' and 'a' with 'b_c' give the same text, and so do 1 with
// 23 and 12 with 3 when joined by nothing. Null and '' look alike as well. All four sales need
// rows of their own, and the two column keys need columns of their own.
TEST_F(Crosstab, KeysWhoseTextsRunTogetherStayApart) {
    database.run(u"delete from sales; insert into sales (region, city, yr, q, n) values ('a_b', 'c', 1, 23, 1), "
                 u"('a', 'b_c', 12, 3, 2), ('', 'c', 1, 23, 4), (null, 'c', 1, 23, 8)");
    const HostedReport host(sales.crosstab({"region, city", "yr, q"}, false));
    EXPECT_EQ(sales.retrieve(host), 4);
    EXPECT_EQ(cellsOf(host), "|c|8|8||0|8\n|c|4|4||0|4\na|b_c||0|2|2|2\na_b|c|1|1||0|1\n");
}

// The regions null and '' both show as an empty heading but are two keys. By "region, q" null has
// 1 and 2 with a subtotal of 3, and '' has 4 with 4. If subtotals went by the text, both would be
// 7.
TEST_F(Crosstab, SubtotalsOfKeysWithOneTextStayApart) {
    database.run(u"delete from sales; insert into sales (region, city, yr, q, n) values (null, 'c', 1, 23, 1), "
                 u"(null, 'c', 1, 24, 2), ('', 'c', 1, 23, 4), ('x', 'c', 12, 3, 8)");
    const std::pair<std::string, std::string> cases[] = {{"region, q", "c|1|2|3|4|4|8|8|15\n"},
                                                         {"yr, q, city", "c|5|5|2|2|7|8|8|8|15\n"},
                                                         {"region, q, yr", "c|1|1|2|2|3|4|4|4|8|8|8|15\n"}};
    for (const auto& [columns, cells] : cases) {
        for (const bool isDynamic : {false, true}) {
            const HostedReport host(sales.crosstab({"city", columns}, isDynamic));
            sales.retrieve(host);
            EXPECT_EQ(cellsOf(host), cells) << columns << isDynamic;
            // In static mode the columns themselves are written into the definition, so the
            // crosstab read from it must still tell apart two keys whose texts are both empty.
            host.modify(u"rowframe.crosstab.staticmode=yes");
            const HostedReport written(syntaxOf(host.window));
            sales.retrieve(written);
            EXPECT_EQ(cellsOf(written), cells) << columns << isDynamic;
            // An expression can only name a key by its text, so "" means both regions here: 3 + 4
            // = 7. Levels count from the innermost: level 2 is the region for "region, q", but q
            // for the two lists with three levels, where no key is empty and the sum is 0.
            EXPECT_EQ(evaluated(written, "crosstabsum(1, 2, \"\")"), columns == "region, q" ? "7" : "0");
        }
    }
}

// The columns of this select have no declared type. '0' || q has to stay a text, or "01" would
// lose its zero, and yr > 2023 has to compare with 1 to give the keys false and true. The comment
// in the select must end with its line, or the condition on the region would be lost. North has
// three sales with n of at least 2, hence three rows.
TEST_F(Crosstab, ComputedColumnsOfTheSelectTakeTheTypeOfTheirValues) {
    const HostedReport host(uR"x(release 25; rowframe(processing=4 crosstab.dynamic=yes) detail(height=20)
        table(column=(type=char(9) name=r dbname="r") column=(type=char(9) name=v dbname="v") arguments=(("least", number))
              retrieve="select '0' || q, yr > 2023, price * n from sales where n >= :least -- a comment
                        and region = 'North'")
        crosstab(band=foreground crosstabonly=yes sourcenames="a, b, c" rows="a" columns="b = 1" values="sum(c for crosstab)")
        column(band=detail id=1 x="0" y="0" width="90" height="9") column(band=detail id=2 x="99" y="0" width="90" height="9"))x");
    host.instance->report->SetTransaction(sales.transaction.get());
    const std::vector<RFRetrieveValue> arguments = {
        {.type = RFValueType::number, .values = {RFValueView::ofNumber(2)}}};
    EXPECT_EQ(host.instance->report->Retrieve(false, &arguments), 3);
    EXPECT_EQ(cellsOf(host), "01|5|\n02|5|\n03||224\n");
    EXPECT_EQ(host.describe(u"rowframe.table.crosstabdata"), "false\ttrue");
}

TEST_F(Crosstab, SourceNamesThatHaveChangedPlacesAreTold) {
    // Source names go by position: the first one names the first column of the select. Names of
    // one's own are fine, but a name that belongs to another column of the select points to a
    // mix-up, and a list of two cannot name three columns.
    const std::pair<std::u16string, std::string> cases[] = {
        {u"region, yr, n", ""},
        {u"North, Year, count", ""}, // names of one's own
        {u"yr, region, n", "gives the column region of the select the name of another one, yr. The names count in the "
                           "order of the select: \"region, yr, n\""},
        {u"region, n", "for each of the 3 columns"}};
    for (const auto& [names, told] : cases) {
        const std::u16string first = names.substr(0, names.find(u','));
        const HostedReport host(uR"x(release 25; rowframe(processing=4 crosstab.dynamic=yes) detail(height=20)
            table(column=(type=char(9) name=r dbname="r") column=(type=long name=v dbname="v") retrieve="select region, yr, n from sales")
            crosstab(band=foreground crosstabonly=yes sourcenames=")x" +
                                names + u"\" rows=\"" + first + uR"x(" columns="1" values="count(1 for crosstab)")
            column(band=detail id=1 x="0" y="0" width="90" height="9") column(band=detail id=2 x="99" y="0" width="90" height="9"))x");
        takeLogged();
        sales.retrieve(host);
        // The second retrieve is there for the last check: the first and the last mention of
        // sourcenames in the log are the same one, so the warning was not repeated.
        sales.retrieve(host);
        const std::string warnings = takeLogged();
        EXPECT_TRUE(told.empty() ? warnings.empty() : warnings.find(told) != warnings.npos) << warnings;
        EXPECT_EQ(warnings.find("sourcenames"), warnings.rfind("sourcenames")) << "once";
    }
}

// 1999 rows of 0.1 make 199.9, and the last row adds 0.2 or 0.125. Adding doubles 2000 times would
// leave a rest in the last digits; and the single row with three decimals must not be rounded to
// fewer, so 200.025 is wanted. There is one year, so the cell and the total are equal.
TEST_F(Crosstab, DeclaredDecimalsAreSummedExactlyAlsoWhereTheRowsHaveMore) {
    for (const auto& [price, sum] : {std::pair(u"0.2", "200.1"), {u"0.125", "200.025"}}) {
        database.run(
            u"delete from sales; with recursive n(i) as (select 1 union all select i + 1 from n where i < 2000) "
            u"insert into sales (region, yr, price) select 'a', 1, iif(i < 2000, 0.1, " +
            std::u16string(price) + u") from n");
        const HostedReport host(sales.crosstab({"region", "yr", "sum(price for crosstab)"}));
        ASSERT_EQ(sales.retrieve(host), 1);
        EXPECT_EQ(cellsOf(host), std::string("a|") + sum + "|" + sum + "\n");
    }
}

// The compute stands to the right of the value column and names its two years itself. If it were
// repeated with the columns, there would be five of them and not four. The condition on the region
// leaves out the sale without one, so two rows remain.
TEST_F(Crosstab, ThisYearMinusLastYearStandsOnce) {
    const HostedReport host(uR"x(release 25; rowframe(processing=4 crosstab.dynamic=yes) detail(height=20)
        table(column=(type=char(9) name=r dbname="r") column=(type=long name=v dbname="v")
              retrieve="select region, yr, n from sales where region > '' order by region")
        crosstab(band=foreground crosstabonly=yes sourcenames="a, b, c" rows="a" columns="b" values="sum(c for crosstab)")
        column(band=detail id=1 x="0" y="0" width="90" height="9") column(band=detail id=2 x="99" y="0" width="90" height="9")
        compute(band=detail expression="crosstabsum(1, 1, '2024') - crosstabsum(1, 1, '2023')" x="199" y="0" width="90" height="9"))x");
    host.instance->report->SetTransaction(sales.transaction.get());
    EXPECT_EQ(host.instance->report->Retrieve(), 2);
    EXPECT_EQ(host.instance->layout->shownGridColumns()->size(), 4U); // the region, two years and the difference
}

// The database gives them in binary: 0.1 + 0.2 is 0.30000000000000004.
TEST_F(Crosstab, AColumnWithDecimalsShowsNoRestOfBinaryNumbers) {
    const HostedReport host(uR"x(release 25; rowframe(processing=4 crosstab.dynamic=yes) detail(height=20)
        table(column=(type=char(9) name=r dbname="r") column=(type=decimal(2) name=v dbname="v")
              retrieve="select 'a', 1, 0.1 * n from sales where n < 3")
        crosstab(band=foreground crosstabonly=yes sourcenames="a, b, c" rows="a" columns="b" values="sum(c for crosstab)")
        column(band=detail id=1 x="0" y="0" width="90" height="9") column(band=detail id=2 x="99" y="0" width="90" height="9"))x");
    host.instance->report->SetTransaction(sales.transaction.get());
    EXPECT_EQ(host.instance->report->Retrieve(), 1);
    EXPECT_EQ(cellsOf(host), "a|0.3\n");
}

// An empty cell and a zero mean different things: North has only a null in year 2 and stays empty,
// South has a 0 in year 1 and shows it. Multiplying keeps the empty cell empty. In a difference
// the missing sum counts as nothing while the other part has a value: 2 for North in year 2, and 4
// - 3 = 1 in its total.
TEST_F(Crosstab, CellsOfNullsAloneStayEmpty) {
    database.run(u"delete from sales; insert into sales (region, yr, n) values ('North', 1, 3), ('North', 1, null), "
                 u"('North', 2, null), ('South', 1, 0), ('South', 2, 5)");
    const std::pair<std::string, std::string> cases[] = {
        {"sum(n for crosstab)", "North|3||3\nSouth|0|5|5\n"},
        {"sum(n for crosstab) * 2", "North|6||6\nSouth|0|10|10\n"},
        {"sum(yr for crosstab) - sum(n for crosstab)", "North|-1|2|1\nSouth|1|-3|-2\n"}};
    for (const auto& [values, cells] : cases) {
        const HostedReport host(sales.crosstab({"region", "yr", values}));
        sales.retrieve(host);
        EXPECT_EQ(cellsOf(host), cells) << values;
    }
}

TEST_F(Crosstab, AStaticOneKeepsItsColumnsOrSaysThatTheyDoNotFit) {
    const std::u16string definition = sales.crosstab({"region", "yr, q"}, false);
    // The columns were made from the years 2023 and 2024 and stay as they are. The sales moved to
    // 1990 find no column and drop out of the totals as well: North shows 32 and not 39.
    database.run(u"update sales set yr = 1990 where yr = 2023");
    const HostedReport host(definition);
    // The innermost level lists its keys one by one; the level above gives each key with the
    // number of columns it spans, 2 + 2 for the four quarters.
    EXPECT_EQ(host.describe(u"rowframe.table.crosstabdata rowframe.table.crosstabdata(1)"),
              "1\t2\t1\t3\n2023 2\t2024 2");
    sales.retrieve(host);
    EXPECT_EQ(cellsOf(host), "|||0|64||64|64\nNorth|||0||32|32|32\nSouth|||0|8||8|8\n");
    // Each change breaks the fit in another way: too few keys, a missing span, a span of 5 over 4
    // columns, a negative span that still adds up to 4, a level that does not exist, source names
    // that the lists do not use, and a text where a number is summed. Modify accepts them all; it
    // is the retrieve that returns 0 and leaves the message.
    for (const char16_t* change :
         {u"rowframe.table.crosstabdata='1~t2'", u"rowframe.table.crosstabdata(1)='2023 2~t2024'",
          u"rowframe.table.crosstabdata(1)='2023 5'", u"rowframe.table.crosstabdata(1)='a -1~tb 5'",
          u"rowframe.table.crosstabdata(2)='a 4'", u"rowframe.crosstab.sourcenames='a,b,c,d,e,f,g'",
          u"rowframe.table.select='select region, yr, q, city as n from sales'"}) {
        const HostedReport unfit(definition);
        EXPECT_EQ(unfit.modify(change), "");
        EXPECT_EQ(sales.retrieve(unfit), 0);
        EXPECT_EQ(unfit.message(), "Please refresh your crosstab definition.") << ShrToUtf8(change);
    }
}

TEST_F(Crosstab, AStaticOneSaysWhichValuesItsColumnsCannotHold) {
    const std::u16string_view type = u"type=number";
    std::u16string definition = sales.crosstab({}, false);
    // The first number of the definition becomes a long. Adding 0 to n keeps it whole and the
    // three rows come in; adding 0.25 gives values such as 1.25, and the retrieve returns 0 rows
    // instead of cutting them off.
    definition.replace(definition.find(type), type.size(), u"type=long");
    for (const auto& [change, message] :
         {std::pair(u"update sales set n = n + 0", ""),
          {u"update sales set n = n + 0.25", "Please refresh your crosstab definition."}}) {
        database.run(change);
        const HostedReport host(definition);
        EXPECT_EQ(sales.retrieve(host), *message ? 0 : 3);
        EXPECT_EQ(host.message(), message);
    }
}

TEST_F(Crosstab, OnlyThreeHundredColumnsAreMade) {
    database.run(u"update sales set yr = 1000");
    // The static one is made while 1000 is the only year, so it has that single column whatever is
    // added later.
    const HostedReport late(sales.crosstab({}, false)), host(sales.crosstab({}));
    // The region and 299 years fill the 300 columns. With 298 added years and the year 1000 that
    // just fits; with 299 there are 300 years, the last one is left out, and the message and the
    // heading tell. The added sales count 0 and change no total.
    for (const int years : {298, 299}) {
        database.run(u"delete from sales where yr < 1000; insert into sales (yr, n) with recursive y(i) as (select 1 "
                     u"union all select i + 1 from y where i < " +
                     ShrIntegerText(years) + u") select i, 0 from y");
        sales.retrieve(host);
        EXPECT_EQ(host.instance->columns->count() - 1, 300);
        EXPECT_EQ(host.message(), years == 298 ? "" : "Warning: Crosstab can hold only up to 300 columns.");
        EXPECT_EQ(headingsOf(host, 0), years == 298 ? "Sum Of N|Yr" : "Sum Of N|Yr (the first 299 of 300)*300");
    }
    sales.retrieve(late);
    // The year 1000 is the one left out above, but the static crosstab still has its column, and
    // the added years do not reach its totals.
    EXPECT_EQ(cellsOf(late), "|64|64\nNorth|39|39\nSouth|24|24\n");
}

} // namespace
