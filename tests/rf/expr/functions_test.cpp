/*
 * Evaluates the built-in functions over the fixture's rows and compares each result as text, then
 * checks the lists that describe these functions. The cases mark the borders: inexact doubles,
 * null arguments, positions outside a text, impossible dates and regional number formats. Region,
 * print start and page layout are set on the fixture's instance in mid-test and hold for the
 * checks after them, so the order within a test matters. The last four tests need no table and
 * compare the function lists with each other or with fixed positions.
 */
#include "tests/rf/expr/fixture.h"

#include "rf/engine/expr/function_templates.h"
#include "rf/engine/expr/functions/operations.h"
#include "runtime/settings.h"
#include "runtime/text/text.h"

#include <fstream>

// Halves round away from zero, so 2.5 gives 3 and -2.5 gives -3. truncate cuts toward zero, while
// int goes down: int(-1.5) is -2. A double holds slightly less than 1.005, yet round must give
// 1.01.
TEST_F(ExprTest, Mathematics) {
    // As doubles, 0.29 * 100 is 28.999999999999996, but int must see 29; with 999 from price the
    // sum is 1028. fact(171) is null because the result exceeds a double. rgb(1, 2, 3) packs 1 + 2
    // * 256 + 3 * 65536 = 197121, and a part that is too large is held at 255.
    check({
        {u"round(2.5, 0)", "3"},
        {u"round(-2.5, 0)", "-3"},
        {u"round(1.005, 2)", "1.01"},
        {u"round(1234, -2)", "1200"},
        {u"round(5, -400)", "0"},
        {u"truncate(-1.99, 1)", "-1.9"},
        {u"truncate(4.35, 2)", "4.35"}, // 4.35 * 100 is a little less than 435
        {u"truncate(1.5, 400)", "1.5"},
        {u"truncate(2251799813685249.5, 0) - 2251799813685249", "0"}, // no room for another digit
        {u"truncate(4503599627370497, 0) - 4503599627370497", "0"},
        {u"truncate(1234567890123456800, 2) - 1234567890123456800", "0"},
        {u"truncate(0, 400) + round(0, 400)", "0"},
        {u"int(-1.5)", "-2"},
        {u"int(0.29 * 100) + int(price * 100)", "1028"},
        {u"int(price / 3 * 3 * 100) + ceiling(price / 7 * 7 * 100)", "1998"},
        {u"int(-3) + ceiling(-3.5)", "-6"},
        {u"round(3 * 0.155, 2) + ' ' + string(3 * 0.155, '0.00')", "0.47 0.47"},
        {u"round(price, 1) + round(-2.35d, 1)", "7.6"},
        {u"truncate(0.29 * 100, 0)", "29"},
        {u"ceiling(1.2)", "2"},
        {u"fact(5)", "120"},
        {u"fact(0)", "null"},
        {u"fact(171)", "null"},
        {u"fact(2.5)", "null"},
        {u"mod(7, 3)", "1"},
        {u"mod(7.5d, 2d)", "1.5"},
        {u"mod(sqrt(1.3225), 0.05)", "0"},
        {u"sign(-3) + sign(0) + sign(9)", "0"},
        {u"sqrt(-1)", "null"},
        {u"sqrt(price)", "3.1606961258558215"},
        {u"abs(-1.5d)", "1.5"},
        {u"pi(2)", "6.283185307179586"},
        {u"logten(1000)", "3"},
        {u"log(exp(2))", "2"},
        {u"log(0)", "null"},
        {u"rgb(1, 2, 3)", "197121"},
        {u"rgb(1e300, 0, 0)", "255"},
        {u"rand(10) between 0 and 10", "1"},
        {u"rand(0)", "null"},
    });
}

// The + works from the left and joins once a side is text: 1 + 2 + 'a' adds first and gives 3a,
// but 'a' + 1 + 2.5d gives a12.5. A null side makes the whole null. A joined text may have 32000
// characters; 16000 + 16001 is one too many and gives null.
TEST_F(ExprTest, Texts) {
    // Positions count from 1, and those outside the text are tolerated: replace at 9 appends to
    // 'abc', at -1 it puts the text in front. The number given to fill is the length of the
    // result, not a repeat count. char(65601) wraps at 65536 to 65. In the pattern of 294
    // characters a?b stands 98 times and covers at most 196 of the 200 characters, so the anchored
    // match fails.
    check({
        {u"'a' + 1 + 2.5d", "a12.5"},
        {u"1 + 2 + 'a'", "3a"},
        {u"'x' + (id = 1)", "xtrue"},
        {u"'x' + note", "null"},
        {u"fill('x', 16000) + fill('x', 16001)", "null"},
        {u"len(fill('x', 16000) + fill('x', 16000))", "32000"},
        {u"fill('ab', 5)", "ababa"},
        {u"fill('ab', 0)", ""},
        {u"fill('ab', -1)", "null"},
        {u"fill('', 3)", ""},
        {u"len(space(0)) + len(space(-3)) + len(space(4))", "6"},
        {u"space(10000001)", "null"},
        {u"left('abc', -1)", ""},
        {u"left('abc', 2)", "ab"},
        {u"right('abc', -1)", "abc"},
        {u"right('abc', 2)", "bc"},
        {u"right('abc', 0)", ""},
        {u"mid('abcdef', 0, 2)", "ab"},
        {u"mid('abcdef', 3)", "cdef"},
        {u"mid('abc', 5)", ""},
        {u"mid('abc', 1, -1)", ""},
        {u"replace('abcdef', 2, 3, 'X')", "aXef"},
        {u"replace('abc', 9, 1, 'X')", "abcX"},
        {u"replace('abc', -1, -1, 'X')", "Xabc"},
        {u"wordcap('hELLO wORLD')", "Hello World"},
        {u"trim('  a  ') + '|'", "a|"},
        {u"lefttrim('  a ') + righttrim('b  ') + '|'", "a b|"},
        {u"upper('äb') + lower('ÄB')", "ÄBäb"},
        {u"char(65) + char(65601)", "AA"},
        {u"len(char(0))", "0"},
        {u"asc('A')", "65"},
        {u"asc('')", "0"},
        {u"pos('abcabc', 'c', 4)", "6"},
        {u"pos('abc', 'c', 10)", "0"},
        {u"pos('abc', '')", "0"},
        {u"lastpos('abcabc', 'bc')", "5"},
        {u"lastpos('abcabc', 'bc', 4)", "2"},
        {u"match('abc', '^a.c$')", "1"},
        {u"match(fill('ab', 200), fill('a?b', 300) + '$')", "1"}, // 200 elements
        {u"match(fill('ab', 200), '^' + fill('a?b', 294) + '$')", "0"},
        {u"match(fill('ab', 200) + 'c', '^' + fill('[ab]*x?', 700) + 'c+$')", "1"},
        {u"match(fill('ab', 200) + 'd', '^' + fill('[ab]*x?', 700) + 'c*$')", "0"},
        {u"match(fill('a', 30000), fill('a?', 30000) + 'b$')", "0"}, // at once
        {u"upper(name)", "null", 2},
        {u"left(name, amount)", "null", 2},
    });
}

TEST_F(ExprTest, BytesOfTexts) {
    check({{u"lena('aä€')", "3"}, {u"lefta('aä€', 2)", "aä"}, {u"chara(228)", "ä"}, {u"asca('ä')", "228"}});
    // What the code page lacks has no bytes to count.
    check({{u"lena('a日')", "-1"},
           {u"asca('日')", "-1"},
           {u"posa('a日', 'a')", "-1"},
           {u"lefta('a日', 1)", ""},
           {u"replacea('ab', 1, 1, '日')", ""}});
    // A named object, so that the setting lasts through the check below. In UTF-8 ä takes two
    // bytes and € three, so lena('aä€') is 1 + 2 + 3 = 6.
    ShrSettingsOverride utf8(u"[Row Frame]\nCodePage=65001\n");
    // A character cut in half is dropped whole: two bytes of 'aä' leave a, and the last two of
    // 'äb' leave b. filla('ä', 3) has room for one ä and no half of the next. Byte 200 alone only
    // begins a character, so chara gives an empty text.
    check({
        {u"lena('aä€')", "6"},
        {u"lefta('aä', 2)", "a"},
        {u"lefta('aä', 3)", "aä"},
        {u"righta('äb', 2)", "b"},
        {u"righta('äb', -1)", "äb"},
        {u"mida('aäb', 2, 2)", "ä"},
        {u"mida('aäb', 3)", "b"},
        {u"replacea('aäb', 2, 2, 'x')", "axb"},
        {u"posa('äb', 'b')", "3"},
        {u"filla('ä', 3)", "ä"},
        {u"isnull(filla('a', log(-1))) or filla('a', log(-1)) = ''", "1"},
        {u"asca('A')", "65"},
        {u"chara(65)", "A"},
        {u"chara(200)", ""},
    });
}

// number takes what it can read at the start, so '12 pieces' is 12 and 'pieces' is 0, whereas
// isnumber wants the whole text. long tells two failures apart: a fraction gives null, no number
// gives 0. integer ends at 32767, and one more gives 0.
TEST_F(ExprTest, TextsBecomeValues) {
    check({
        {u"number('12.5')", "12.5"},    {u"number('12 pieces')", "12"},
        {u"number('pieces')", "0"},     {u"number(name)", "null", 2},
        {u"long('12')", "12"},          {u"long('12.5')", "null"},
        {u"long('abc')", "0"},          {u"integer('32767')", "32767"},
        {u"integer('32768')", "0"},     {u"real('x')", "0"},
        {u"dec('12.50')", "12.5"},      {u"dec('abc')", "0"},
        {u"dec(name)", "null", 2},      {u"isnumber('1.5')", "1"},
        {u"isnumber('1.5x')", "0"},     {u"isdate('2024-02-30')", "0"},
        {u"isdate('2024-02-29')", "1"}, {u"istime('25:00')", "0"},
        {u"isnull(name)", "1", 2},      {u"isnull(ordered)", "1", 2},
        {u"isnull(price)", "1", 2},     {u"isnull(at)", "0"},
    });
    // A million signs without a digit must still end in 0; a reader that called itself for each
    // sign could run out of stack.
    EXPECT_EQ(rfReadNumberAtStart(std::u16string(1'000'000, u'-')), 0); // a ruler in a note
    // Texts now use the comma for decimals and the point for thousands, but literals in the
    // expression keep their point: 1.5 + 1 is still 2.5. '12.05.2026' stops at 12, since 05 is no
    // group of three digits.
    instance.formats.setRegion(ShrRegion::named(u"de_DE"));             // as a host asks for it
    check({{u"dec('1.234,5')", "1234.5"},
           {u"number('2,5')", "2.5"},
           {u"number('1.250 pieces')", "1250"},
           {u"number('12.05.2026')", "12"},
           {u"1.5 + 1", "2.5"},
           {u"date('5.3.2024')", "2024-03-05"},
           {u"isdate('31.1.2024')", "1"}});
    // The digits behind the comma decide: three make '1,234' a thousand and more, one makes '1,5'
    // a fraction.
    instance.formats.setRegion(ShrRegion::named(u"de_CH")); // neither comma nor point separates thousands
    check({{u"number('1,234')", "1234"}, {u"long('1,234')", "1234"}, {u"dec('1,5')", "1.5"}});
    // Both marks can stand for decimals here: '12.345' and '12,345' give the same number, and long
    // refuses the first as a fraction. '2 500 ml' ends at the space and gives 2.
    instance.formats.setRegion(ShrRegion::named(u"pl_PL")); // may part thousands with points, but programs do not
    check({{u"number('999.125') + number('1250.00')", "2249.125"},
           {u"dec(' -120.500')", "-120.5"},
           {u"real('12.345')", "12.345"},
           {u"long('12.345')", "null"},
           {u"number('1.250 kg')", "1.25"},
           {u"number('2 500 ml')", "2"},
           {u"isnumber('12.345')", "1"},
           {u"number('12,345')", "12.345"}});
}

// Parts that form no real date give null instead of rolling over, and relativetime does not pass
// midnight: 23:59:30 plus 45 seconds is null. relativedate does cross months and years, so 31 days
// before 2024-01-31 is 2023-12-31.
TEST_F(ExprTest, DatesAndTimes) {
    // daynumber counts from Sunday, so 2024-01-28 is 1. From 2024-01-31 to 2024-03-01 are 29 days
    // of February and one more, 30.
    check({
        {u"date(2024, 2, 29)", "2024-02-29"},
        {u"date(2024, 2, 30)", "null"},
        {u"date(0, 1, 1)", "null"},
        {u"date(2024, 13, 1)", "null"},
        {u"date(2024d, 2d, 1d)", "2024-02-01"},
        {u"date('2024-02-29')", "2024-02-29"},
        {u"date('x')", "null"},
        {u"date(stamp)", "2024-01-31"},
        {u"time(stamp)", "10:20:30"},
        {u"datetime(ordered, at)", "2024-01-31 10:20:30"},
        {u"datetime(ordered)", "2024-01-31 00:00:00"},
        {u"datetime(ordered, at)", "null", 2},
        {u"relativedate(ordered, 1)", "2024-02-01"},
        {u"relativedate(ordered, -31)", "2023-12-31"},
        {u"relativedate(ordered, 1e18)", "null"},
        {u"relativetime(23:59:30, 45)", "null"},
        {u"relativetime(00:00:10, -20)", "null"},
        {u"relativetime(10:00:00, 3600)", "11:00:00"},
        {u"day(ordered) + month(ordered) * 100 + year(ordered) * 10000", "20240131"},
        {u"hour(at) * 10000 + minute(at) * 100 + second(stamp)", "102030"},
        {u"daynumber(2024-01-28)", "1"},
        {u"dayname(ordered)", "Wednesday"},
        {u"daysafter(ordered, 2024-03-01)", "30"},
        {u"secondsafter(10:00:00, 09:59:00)", "-60"},
        {u"date(now())", "error: Expecting STRING expression."},
        {u"year(today()) > 2000", "1"},
    });
    // Once set, the print start replaces the clock, which gives today() and now() fixed values.
    // today() keeps its 07:08:09: against a date only its day counts, against a datetime the time
    // counts too, so 07:00:00 on that day is earlier.
    instance.printStart = RFDateTime::dateTime(2020, 5, 6, 7, 8, 9);
    check({{u"today()", "2020-05-06 07:08:09"}, {u"now()", "07:08:09"}});
    // A date when it is compared with one, or shown without a format.
    check({
        {u"2020-05-06 = today()", "1"},
        {u"2020-05-06 < today()", "0"},
        {u"2020-05-05 < today()", "1"},
        {u"date('2020-05-13') = relativedate(today(), 7)", "1"},
        {u"2020-05-06 in (today())", "1"},
        {u"2020-05-06 between today() and today()", "1"},
        {u"datetime(2020-05-06, 07:00:00) < today()", "1"},
        {u"string(today())", "5/6/2020"},
        {u"string(today(), 'd.m. hh:mm')", "6.5. 07:08"},
    });
}

// A null condition counts as false: amount > 1 is null in row 2, so the if yields its last value.
// Likewise is <> amount does not match there and the else is taken.
TEST_F(ExprTest, ChoosesByConditions) {
    // The first matching branch wins, and without an else no match gives null. Unlike the =
    // operator, case heeds trailing spaces: the stored 'Anna  ' passes by 'Anna' and yields 2.
    check({
        {u"if(id = 1, 'one', 'more')", "one"},
        {u"if(id = 1, 'one', 'more')", "more", 1},
        {u"if(amount > 1, 1, 2d)", "2", 2},
        {u"if(id = 1, ordered, today())", "2024-01-31"},
        {u"case(id when 1 to 2 then 'low' else 'high')", "low"},
        {u"case(id when 1 to 2 then 'low' else 'high')", "high", 2},
        {u"case(id when 7, is >= 2 then 5)", "null"},
        {u"case(id when 7, is >= 2 then 5)", "5", 1},
        {u"case(amount when is <> 3 then 'x' else 'null')", "null", 2},
        {u"case(id when is <> amount then 'x' else 'y')", "y", 2},
        {u"case(name when 'Anna' then 1 when 'Anna  ' then 2)", "2"},
        {u"case(price when 9.99 then 1d else 2d)", "1"},
        {u"case(ordered when is < 2024-02-01 then 'early')", "early"},
        {u"case(at when 10:00:00 to 11:00:00 then 'ten')", "ten"},
        {u"case(id when 1 then 1 when 2 then 2d)", "1"},
    });
}

// A null value or a null format gives null, except that the fourth part of a number format is the
// text for null: amount in row 2 shows none. In date formats mm means minutes behind hh and the
// month behind yyyy.
TEST_F(ExprTest, FormatsValues) {
    check({
        {u"string(1234.5)", "1234.5"},
        {u"string(1234.5, '#,##0.00')", "1,234.50"},
        {u"string(1234.5d, '#,##0.00')", "1,234.50"},
        {u"string(amount)", "null", 2},
        {u"string(amount, '0;0;0;\"none\"')", "none", 2},
        {u"string(ordered, 'yyyy/mm/dd')", "2024/01/31"},
        {u"string(stamp, 'yyyy hh:mm')", "2024 10:20"},
        {u"string(ordered, 'yyyy')", "null", 2},
        {u"string(at, 'hh-mm')", "10-20"},
        {u"string('abc')", "abc"},
        {u"string('1234567', '(@@@) @@@@')", "(123) 4567"},
        {u"string(1, name)", "null", 2},
    });
}

TEST_F(ExprTest, KnowsItsRow) {
    // Row 1 now differs from its kept original, which is what makes isrowmodified true. Without an
    // argument it looks at the evaluated row; the argument counts from 1, so 2 means this same
    // row.
    table->primary.SetItemKeepOriginal(1, 1, RFValueView::ofLong(22));
    // Counted from 0 here but from 1 in expressions, so currentrow() gives 3.
    table->currentRow = 2;
    // Before any pagination page, pageabs and pagecount add up to 3. For value 1 the crosstab
    // functions use id and amount of row 0, 1 and 12.5: average 6.75, largest less smallest 11.5.
    // Value 2 has no columns, so its sum is 0 but its maximum null. In row 99 even the sum is
    // null.
    check({
        {u"getrow()", "2", 1},
        {u"rowcount()", "3"},
        {u"currentrow()", "3"},
        {u"isrowmodified()", "1", 1},
        {u"isrowmodified()", "0"},
        {u"isrowmodified(2)", "1"},
        {u"isrownew(0)", "0"},
        {u"isrownew(99)", "0"},
        {u"page() + pageabs() + pagecount()", "3"},
        {u"page()", "1", 99},
        {u"rowheight()", "null"},
        {u"fontheight(id)", "60"},
        {u"getpaintrectx() + v3dgetpage()", "0"},
        {u"crosstabsum(1)", "13.5"},
        {u"crosstabavg(1)", "6.75"},
        {u"crosstabmax(1) - crosstabmin(1)", "11.5"},
        {u"crosstabcount(1)", "2"},
        {u"crosstabsum(1, 1, 'east')", "12.5"},
        {u"crosstabsum(1, 1, 'west')", "0"},
        {u"crosstabsum(2)", "0"},
        {u"crosstabmax(2)", "null"},
        {u"crosstabsumdec(1)", "0"},
        {u"crosstabavgdec(1)", "null"},
        {u"crosstabsum(1)", "null", 99},
    });
}

TEST_F(ExprTest, ReadsSettingsFiles) {
    std::string path = testing::TempDir() + "expr_settings.ini";
    // The stream is a temporary, so the file is written and closed at the end of this statement,
    // before an expression reads it.
    std::ofstream(path) << "[Report]\ntitle=Sales\nlines=12 rows\nempty=\n";
    std::u16string file = u"'" + ShrFromUtf8(path) + u"'";
    EXPECT_EQ(evaluate(u"profilestring(" + file + u", 'report', 'TITLE', 'none')"), "Sales");
    EXPECT_EQ(evaluate(u"profilestring(" + file + u", 'report', 'other', 'none')"), "none");
    // A key with nothing behind it counts as found, so the default is not used.
    EXPECT_EQ(evaluate(u"profilestring(" + file + u", 'report', 'empty', 'none')"), "");
    EXPECT_EQ(evaluate(u"profileint(" + file + u", 'report', 'lines', 1)"), "12");
    EXPECT_EQ(evaluate(u"profileint('/nowhere.ini', 'report', 'lines', 7)"), "7");
}

TEST_F(ExprTest, PageNumbers) {
    auto place = [&](int row, int page, int groupPage) {
        table->primary.layout(row).page = page;
        table->primary.layout(row).groupPage = groupPage;
    };
    place(0, 1, 1);
    place(1, 3, 1); // a group restarts the count
    place(2, 4, 2);
    // Four breaks make five pages. The first count covers pages 1 and 2; the second starts with
    // row 1 on page 3 and covers 3 to 5. Row 2 is thus on page 2 of 3 and on page 4 overall, which
    // reads 243. Row -1 is answered like row 0.
    instance.pages.breaks = 4;
    instance.pages.isPaginated = true;
    check({
        {u"page() * 100 + pageabs() * 10 + pagecount()", "112"},
        {u"page() * 100 + pageabs() * 10 + pagecount()", "133", 1},
        {u"page() * 100 + pageabs() * 10 + pagecount()", "243", 2},
        {u"page() * 100 + pageabs() * 10 + pagecount()", "112", -1},
    });

    instance.units.isPrinting = true;
    // sheetAcross counts from 0, so 1 is the second sheet. A content of 250 pixels on sheets of
    // 100 needs three, hence 23.
    instance.view = {.width = 100, .scrollY = 350, .pageNumber = 4, .sheetAcross = 1};
    instance.pages.pageHeight = 100;
    instance.contentWidth = instance.units.fromPixelsX(250);
    check({
        {u"page() * 100 + pageabs() * 10 + pagecount()", "243", 2},
        {u"pageacross() * 10 + pagecountacross()", "23"},
    });
}

TEST(Functions, HaveTheirLineInTheExpressionDialog) {
    std::map<std::u16string_view, int> lines;
    for (const RFExprOperation* function : rfExprFunctions()) {
        // Several entries may share a name, but exactly one must carry the line. The += creates
        // the name even when it adds 0, so a name without a line fails below as well.
        if (function->syntax != RFExprSyntax::refused)
            lines[function->name] += !function->line.empty();
        if (!function->line.empty() && function->line != rfexpr::kUnlisted) {
            // The name in the line ends at the first blank or bracket; without either the whole
            // line is taken.
            EXPECT_EQ(ShrUpper(function->line.substr(0, function->line.find_first_of(u" ("))), function->name);
        }
    }
    for (const auto& [name, count] : lines)
        EXPECT_EQ(count, 1) << ShrToUtf8(name);
}

TEST(Totals, AreAllOfferedToWhoeverWritesAnExpression) {
    const std::vector<std::u16string> offered = rfFunctionTemplates();
    // Counted by kind and not by name, since several names can mean one total and one offered name
    // is enough.
    std::map<const RFTotalKind*, bool> isOffered; // by any of its names
    for (const RFExprOperation& function : rfAggregates())
        if (function.total)
            isOffered[function.total] |= std::ranges::any_of(offered, [&](const std::u16string& text) {
                return ShrEqualsIgnoringCase(text.substr(0, text.find(u'(')), function.name);
            });
    // A second pass, because the offered name of a kind may come after others of the same kind.
    for (const RFExprOperation& function : rfAggregates())
        EXPECT_TRUE(!function.total || isOffered[function.total]) << ShrToUtf8(function.name);
}

// They have lists that go by their number and order.
TEST(Functions, HostsGetThoseThatTheyExpect) {
    // The argument sets the group in the texts, here "for group 2". Fixed positions catch an entry
    // that is put in or taken out: one added before getrow() would move it from 40 to 41.
    const std::vector<std::u16string> agreed = rfAgreedFunctionTemplates(2);
    EXPECT_EQ(agreed.size(), 133u);
    EXPECT_EQ(agreed[6], u"avg( #x for group 2 )");
    EXPECT_EQ(agreed[40], u"getrow()");
    EXPECT_EQ(agreed.back(), u"year( d )");
}

// Stored definitions know them by number.
TEST(Functions, ShareANumberOnlyWithOtherNamesOfTheirOwn) {
    const std::vector<const RFExprOperation*> functions = rfExprFunctions();
    // Serves the failure message alone, which offers the next number as free.
    const int highest = (*std::ranges::max_element(functions, {}, &RFExprOperation::token))->token;
    for (const RFExprOperation* function : functions) {
        // Looks the entry up by its number. Another name may share that number as long as total
        // and code are the same; otherwise a stored number would have two meanings.
        const RFExprOperation& first = rfExprOperation(function->token);
        const bool isSame = function->total == first.total && function->code.form == first.code.form &&
                            function->code.number == first.code.number; // whatever the form, it is an address
        EXPECT_TRUE(isSame) << ShrToUtf8(function->name) << " and " << ShrToUtf8(first.name) << " have the number "
                            << function->token << "; free is " << highest + 1;
    }
}
