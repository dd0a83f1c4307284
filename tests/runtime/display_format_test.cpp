/*
 * Checks the text that display formats give for numbers, dates, times and strings, and how a sheet
 * spells the same number patterns. Most tests go through shown(), which prepares a pattern for the
 * value's type and region and then formats that value. Tests that need the returned colour, the
 * edit form or a reused buffer call ShrDisplayFormat directly. Expected texts stand in tables,
 * except where random numbers are compared with a second, simpler way of writing them.
 */
#include "runtime/format/display_format.h"

#include "runtime/format/sheet_format.h"
#include "runtime/settings.h"

#include <cmath>
#include <gtest/gtest.h>

namespace {

// "-" when the format does not fit the type.
std::u16string shown(std::u16string_view format, const RFValue& value, const ShrRegion& region = ShrRegion()) {
    // The type takes part in preparing, so "#,##0" fits a number but is refused for a date or a
    // string.
    auto prepared = ShrDisplayFormat::prepare(format, value.type(), region);
    std::u16string text;
    // A refusal must stay distinct from an empty result: "0;;" shows -3 as "", while the empty
    // pattern gives "-".
    if (prepared)
        prepared->format(value, text);
    return prepared ? text : u"-";
}

std::u16string number(std::u16string_view format, double value) {
    return shown(format, RFValueView::ofNumber(value));
}

} // namespace

TEST(NumberFormat, SheetsSpellThemInTheirOwnWay) {
    // Literal text comes back quoted or escaped; the colour and the fourth section are dropped.
    // value_or makes a missing result and an empty one look alike, so the last two rows accept
    // either.
    for (const auto& [format, inSheet] : {std::pair{u"#,##0.00", u"#,##0.00"},
                                          {u"€ #,##0.00", u"\"€\" #,##0.00"},
                                          {u"#,##0 EUR;-#,##0 EUR;–;?", u"#,##0 \"EUR\";-#,##0 \"EUR\";\"–\""},
                                          {u"[red]0.0%", u"0.0%"},
                                          {u"0.00E+00", u"0.00E+00"},
                                          {u"'0\"' 0", u"\\0\\\" 0"},
                                          {u"[general]", u""},
                                          {u"yyyy", u""}})
        EXPECT_EQ(shrSheetFormat(format, ShrRegion()).value_or(u""), inSheet);
}

// The section is chosen after rounding: -0.004 with two places becomes 0.00 and takes the first
// section, while -0.005 rounds away from zero and shows (0.01) from the second.
TEST(NumberFormat, Patterns) {
    // Rounding goes by decimal digits: 3 * 0.155 lies just under 0.465 and still gives 0.47.
    // Cutting each value to 15 digits would not do, as 123456789012345.678 must keep its .67. A
    // carry can reach the exponent: 0.00995 becomes 1.0e-2.
    struct {
        std::u16string_view format;
        double value;
        std::u16string_view text;
    } const cases[] = {
        {u"#,##0.00", 1234567.891, u"1,234,567.89"},
        {u"#,##0.00", -0.001, u"0.00"},
        {u"#,##0.00", -1234.5, u"-1,234.50"},
        {u"$#,##0.00", -5, u"-$5.00"},
        {u"0.00", 1.005, u"1.01"}, // as written, not as stored
        {u"0.00", 2.675, u"2.68"},
        {u"0.00", 3 * 0.155, u"0.47"}, // 0.46499999999999997
        {u"#,##0.00;[red]-#,##0.00", -0.004, u"0.00"},
        {u"#,##0.00;(#,##0.00)", -0.005, u"(0.01)"},
        {u"0%;-0%", -0.004, u"0%"},
        {u"0", 0.5, u"1"},
        {u"0", 9.5, u"10"},
        {u"0.0##", 1.5, u"1.5"},
        {u"0.##", 5, u"5"},
        {u"#.##", 0.25, u".25"},
        {u"#,###", 0, u""},
        {u"00000", 42, u"00042"},
        {u"000,000", 42, u"000,042"},
        {u"0%", 0.256, u"26%"},
        {u"0.0%", 0.07, u"7.0%"},
        {u"0.00E+00", 123456, u"1.23E+05"},
        {u"0.0e-0", 0.00995, u"1.0e-2"},
        {u"##0.0E+0", 12345, u"12.3E+3"},
        {u"0.0##############e+##0", 3e9, u"3.0e+9"},
        {u"0.0##############e+##0", -1.25e100, u"-1.25e+100"},
        {u"000-00-0000", 123456789, u"123-45-6789"},
        {u"(###) ###-####", 5551234567, u"(555) 123-4567"},
        {u"0 \"km\\h\"", 12, u"12 km\\h"},
        {u"0\\%", 12, u"12%"},
        {u"0 kg", 12, u"12 kg"},
        {u"0", 1e22, u"10000000000000000000000"},
        {u"#,##0", 1e15, u"1,000,000,000,000,000"},
        {u"0.00", 123456789012345.678, u"123456789012345.67"},
        {u"0;(0)", -3, u"(3)"},
        {u"0;(0);\"none\"", 0, u"none"},
        {u"0;;", -3, u""},
        {u"[red]0;[blue]-0", -3, u"-3"},
        {u"[General]", 1234.5, u"1234.5"},
        {u"[general] m", 0.1 + 0.2, u"0.3 m"},
        {u"general", 9007199254740991, u"9007199254740991"},
        {u"[general]", 1e300, u"1E+300"},
        {u"[general]", 1.5e-9, u"1.5E-9"},
        {u"[general]", -0.00001, u"-0.00001"},
        {u"[currency]", 1234.5, u"$1,234.50"},
        {u"[currency]", -1234.5, u"($1,234.50)"},
        {u"dd/mm/yyyy", 5, u"-"},
        {u"0;0;0;0;0", 5, u"-"},
        {u"0 \"open", 5, u"-"},
        {u"[unknown]0", 5, u"-"},
        {u"0.0 0", 5, u"-"},
        {u"", 5, u"-"},
    };
    // Rows have no names, so a failure prints the row's index, counted from 0. The subtraction
    // needs c to be a reference into the array, not a copy.
    for (auto& c : cases)
        EXPECT_EQ(number(c.format, c.value), c.text) << "case " << &c - cases;
}

TEST(NumberFormat, OtherTypesNullsColoursAndRegions) {
    // A double cannot carry this many digits, so decimals must be formatted without passing
    // through one.
    EXPECT_EQ(shown(u"#,##0.000", RFValueView::ofDecimal(RFDecimal::fromText("12345678901234567890.1235"))),
              u"12,345,678,901,234,567,890.124");
    EXPECT_EQ(shown(u"[general]", RFValueView::ofDecimal(RFDecimal::fromText("123456789012345678901234.5"))),
              u"123456789012345678901234.5");
    // Widened to a double, 0.1f is about 0.10000000149, so a real must be written with the digits
    // of its own type.
    EXPECT_EQ(shown(u"[general]", RFValueView::ofReal(0.1f)), u"0.1");
    EXPECT_EQ(shown(u"0.00", RFValueView::ofReal(0.1f)), u"0.10");
    EXPECT_EQ(shown(u"#,##0", RFValueView::ofUnsignedLong(4294967295)), u"4,294,967,295");
    // A view made from a type alone is null and shows nothing unless the pattern has a fourth
    // section.
    EXPECT_EQ(shown(u"0", RFValueView(RFValueType::number)), u"");
    EXPECT_EQ(shown(u"0;;;\"?\"", RFValueView(RFValueType::decimal)), u"?");
    ShrRegion germany = *ShrRegion::named(u"de_DE");
    EXPECT_EQ(shown(u"#,##0.00", RFValueView::ofNumber(-1234.5), germany), u"-1.234,50");
    EXPECT_EQ(shown(u"[currency]", RFValueView::ofNumber(-1234.5), germany), u"-1.234,50 €");

    std::u16string text;
    // format returns the colour of the section it used, with red in the lowest byte: [red] is
    // 0x0000FF and [blue] 0xFF0000. [255] is taken as the number itself, and a section without a
    // colour gives 0.
    auto format = ShrDisplayFormat::prepare(u"0;[red]0;[255]0;[blue]\"null\"", RFValueType::number);
    EXPECT_EQ(format->format(RFValueView::ofNumber(1), text), 0u);
    EXPECT_EQ(format->format(RFValueView::ofNumber(-1), text), 0x0000FFu);
    EXPECT_EQ(format->format(RFValueView::ofNumber(0), text), 255u);
    EXPECT_EQ(format->format(RFValueView(RFValueType::number), text), 0xFF0000u);
}

TEST(NumberFormat, AllTypesRoundAndGroupAsDecimalsDo) {
    const auto byHand = [](const RFDecimal& number) {
        std::u16string text = number.rounded(3).toText();
        // find gives npos for a whole number, and min turns that into the end of the text, where
        // the point would stand.
        const size_t point = std::min(text.find(u'.'), text.size()), first = text.starts_with(u'-');
        text += point == text.size() ? u".0" : u"";
        // Working leftwards keeps the remaining positions valid after each insert. Counting from
        // first keeps a comma from following the minus: "-123" stays as it is, "-1234" becomes
        // "-1,234".
        for (size_t place = point; place > first + 3; place -= 3)
            text.insert(place - 3, u",");
        return text;
    };
    // One buffer serves all the checks, so format has to replace what it holds and not append.
    std::u16string text;
    uint64_t seed = 1;
    for (int i = 0; i < 50000; ++i) {
        // The fixed seed and the wrapping unsigned arithmetic give the same numbers on each run.
        seed = seed * 6364136223846793005u + 1442695040888963407u;
        const int scale = int(seed % 9);
        // Shifting by 20 to 59 bits mixes small and large sizes of both signs. At most 44 bits
        // remain, so the conversion to double below is exact.
        const int64_t units = int64_t(seed) >> (20 + seed % 40);
        const double value = double(units) / std::pow(10, double(scale));
        const auto check = [&](const RFValueView& number, const RFDecimal& same) {
            ShrDisplayFormat::prepare(u"#,##0.0##", number.type)->format(number, text);
            ASSERT_EQ(text, byHand(same)) << value << " of type " << int(number.type);
        };
        check(RFValueView::ofNumber(value), RFDecimal::fromDouble(value));
        check(RFValueView::ofDecimal(RFDecimal::fromInteger(units, scale)), RFDecimal::fromInteger(units, scale));
        check(RFValueView::ofLong(int32_t(units)), RFDecimal::fromInteger(int32_t(units)));
    }
}

// Formats come from strangers, too.
TEST(NumberFormat, LongPatternsTakeNoLonger) {
    std::u16string currencies;
    for (int i = 0; i < 100'000; ++i)
        currencies += u"[currency]";
    // No clock is read here: work that grew with the square of the length would show as a test
    // that hardly ends.
    EXPECT_EQ(number(std::u16string(2'000'000, u'#'), 42), u"42");
    EXPECT_NE(number(currencies, 42), u"");
}

TEST(DateTimeFormat, Patterns) {
    // Day 31 cannot pass for a month and hour 15 differs between the two clocks, so swapped parts
    // would show.
    RFDateTime moment = RFDateTime::dateTime(2024, 1, 31, 15, 4, 5, 120000);
    struct {
        // The neighbours decide what m means: in "m/d h:m" the first is the month and the second
        // the minutes.
        std::u16string_view format;
        RFValueType type;
        std::u16string_view text;
    } const cases[] = {
        {u"d/m/yy", RFValueType::date, u"31/1/24"},
        {u"dddd, mmmm dd yyyy", RFValueType::date, u"Wednesday, January 31 2024"},
        {u"ddd mmm", RFValueType::date, u"Wed Jan"},
        {u"yyyy-mm-ddThh:mm:ss.ffffff", RFValueType::datetime, u"2024-01-31T15:04:05.120000"},
        {u"h:mm am/pm", RFValueType::time, u"3:04 pm"},
        {u"hh:mm A/P", RFValueType::time, u"03:04 P"},
        {u"mm:ss.00", RFValueType::time, u"04:05.12"},
        {u"m/d h:m", RFValueType::datetime, u"1/31 15:4"},
        {u"d 'de' mmmm", RFValueType::date, u"31 de January"},
        {u"[shortdate] [time]", RFValueType::datetime, u"1/31/2024 15:04:05"},
        {u"[General]", RFValueType::datetime, u"1/31/2024 15:04:05"},
        {u"[general]", RFValueType::time, u"15:04:05"},
        {u"[longdate]", RFValueType::date, u"January 31, 2024"},
        {u"#,##0", RFValueType::date, u"-"},
        {u"ddddd", RFValueType::date, u"-"},
        {u"xx", RFValueType::date, u"-"},
        {u"[foo]", RFValueType::date, u"-"},
    };
    for (auto& c : cases)
        EXPECT_EQ(shown(c.format, RFValueView::ofDateTime(moment, c.type)), c.text) << "case " << &c - cases;

    // Midnight drops the time from [general], and a plain date drops [time] together with the
    // space before it.
    EXPECT_EQ(shown(u"[general]", RFValueView::ofDateTime(moment.dateOnly().withMidnight())), u"1/31/2024");
    EXPECT_EQ(shown(u"[shortdate] [time]", RFValueView::ofDateTime(moment.dateOnly(), RFValueType::date)),
              u"1/31/2024");
    // Dates have their null section in second place, where numbers have it in fourth.
    EXPECT_EQ(shown(u"d;\"never\"", RFValueView(RFValueType::date)), u"never");
    EXPECT_EQ(shown(u"hh:mm AM/PM", RFValueView::ofDateTime(RFDateTime::time(0, 5, 0), RFValueType::time)),
              u"12:05 AM");
}

TEST(DateTimeFormat, AMonthWithoutItsDayStandsAlone) {
    const RFValueView day = RFValueView::ofDateTime(RFDateTime::dateTime(2026, 12, 31, 0, 0, 0), RFValueType::date);
    ShrRegion poland = *ShrRegion::named(u"pl_PL");
    // Polish uses another case of the month's name after a day number, so the pattern's other
    // parts decide the form.
    EXPECT_EQ(shown(u"mmmm yyyy", day, poland), u"grudzień 2026");
    EXPECT_EQ(shown(u"d mmmm yyyy", day, poland), u"31 grudnia 2026");
    // Index 11 is December. A name the caller has changed wins over the built-in form for a month
    // standing alone.
    poland.months[11] = u"XII";
    EXPECT_EQ(shown(u"mmmm yyyy", day, poland), u"XII 2026");
}

TEST(DateTimeFormat, AShortNameHasOnePoint) {
    const RFValueView day = RFValueView::ofDateTime(RFDateTime::dateTime(2027, 1, 4, 0, 0, 0), RFValueType::date);
    const ShrRegion germany = *ShrRegion::named(u"de_DE");
    // The German short names bring their own point, so the one in the pattern must not double it.
    EXPECT_EQ(shown(u"ddd., d. mmm. yyyy", day, germany), u"Mo., 4. Jan. 2027");
    EXPECT_EQ(shown(u"ddd, d. mmm yyyy", day, germany), u"Mo., 4. Jan. 2027");
}

TEST(DateTimeFormat, EditFormIsAllNumbers) {
    ShrRegion region;
    // A named month, a short year and a twelve-hour clock are set so that the edit form has to
    // override all three.
    region.shortDate = u"d. mmm yy";
    region.hasTwelveHours = true;
    std::u16string text;
    ShrDisplayFormat::prepare(u"[shortdate] [time]", RFValueType::datetime, region)
        ->editForm()
        .format(RFValueView::ofDateTime(RFDateTime::dateTime(2024, 3, 1, 15, 4, 5)), text);
    EXPECT_EQ(text, u"01. 03 2024 15:04:05");
}

// Each @ takes one character and surplus ones follow the mask's end. A pattern without @ hides the
// value.
TEST(TextFormat, Masks) {
    struct {
        std::u16string_view format, value, text;
    } const cases[] = {
        {u"(@@@) @@@-@@@@", u"5551234567", u"(555) 123-4567"},
        {u"(@@@) @@@-@@@@", u"555123456789", u"(555) 123-456789"},
        {u"@-@@", u"ab", u"a-b"},
        {u"@@@@", u"a", u"a  "},
        {u"[red]@", u"text", u"text"},
        {u"[general]", u"text", u"text"},
        {u"\"secret\"", u"text", u"secret"},
        {u"****", u"text", u"****"},
        {u"#,##0", u"text", u"-"},
        {u"dd/mm/yy", u"text", u"-"},
    };
    for (auto& c : cases)
        EXPECT_EQ(shown(c.format, RFValueView::ofText(c.value)), c.text) << "case " << &c - cases;
    EXPECT_EQ(shown(u"@;\"none\"", RFValueView(RFValueType::string)), u"none");
}
