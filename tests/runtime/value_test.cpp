/*
 * Checks the values that the runtime computes with: decimals, dates and times, typed values, and
 * moments in time zones. Input goes in as text, is read, calculated or converted, and mostly comes
 * out as text again, so reading and writing are tested along with the arithmetic. A result that
 * cannot be had shows up as null for decimals, and as an empty optional where text or a value is
 * read or converted. The test of the clocks switches the time zone of the whole process and sets
 * TZ again at its end.
 */
#include "runtime/value/value.h"

#include "runtime/text/number_input.h"
#include "runtime/text/text.h"
#include "runtime/value/clocks.h"
#include "runtime/value/datetime_text.h"

#include <cmath>
#include <cstring>
#include <gtest/gtest.h>
#include <random>

namespace {

// A text that is no number gives null instead of an error, so an empty text in the tables below
// stands for a null operand.
RFDecimal decimal(std::u16string_view text) {
    return RFDecimal::fromText(text);
}

} // namespace

// Zero has a single form in memory, whatever it came from: no sign is left of -0.00 or 0 * -1, and
// no scale of 5 - 5.0. That lets memcmp compare it.
TEST(Decimal, BytesThatOthersReadHaveTheirPlace) {
    const uint8_t zero[16] = {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 2};
    for (const RFDecimal& value :
         {RFDecimal(), decimal(u"-0.00"), decimal(u"5") - decimal(u"5.0"), decimal(u"0") * decimal(u"-1")})
        EXPECT_EQ(std::memcmp(value.bytes, zero, sizeof zero), 0);
    // This bit of byte 14 tells null from a number, and a negative number must not set it.
    EXPECT_EQ(RFDecimal::null().bytes[14] & 0x02, 0x02);
    EXPECT_EQ(decimal(u"-12.5").bytes[14] & 0x02, 0);
}

TEST(Decimal, Arithmetic) {
    struct {
        std::u16string_view a;
        char operation;
        std::u16string_view b, result; // an empty result is null
    } const cases[] = {
        {u"0.1", '+', u"0.2", u"0.3"},
        {u"1", '-', u"1.0001", u"-0.0001"},
        {u"-2.5", '*', u"4", u"-10"},
        {u"1", '/', u"3", u"0.333333333333333333333333333333"},
        {u"2", '/', u"3", u"0.666666666666666666666666666667"},
        {u"10", '/', u"4", u"2.5"},
        {u"1", '/', u"0", u""},
        {u"-7.5", '%', u"2", u"-1.5"},
        {u"7", '%', u"0", u""},
        {u"0.5", '%', u"999999999999999999999999999999", u"0.5"},
        {u"999999999999999999999999999999999", '+', u"1", u""},
        {u"999999999999999999999999999999999", '*', u"10", u""},
        {u"999999999999999999999999999999999", '-', u"0.4", u"999999999999999999999999999999999"},
        {u"123456789012345678.123456789", '*', u"1000000000.000000001", u"123456789012345678246913578.012346"},
        {u"0.000000000000000000000000000001", '*', u"0.5", u"0.000000000000000000000000000001"},
        {u"1e30", '/', u"0.001", u""},
        {u"", '+', u"1", u""},
    };
    for (auto& c : cases) {
        RFDecimal a = decimal(c.a), b = decimal(c.b);
        RFDecimal result = c.operation == '+'   ? a + b
                           : c.operation == '-' ? a - b
                           : c.operation == '*' ? a * b
                           : c.operation == '/' ? a / b
                                                : RFDecimal::remainder(a, b);
        EXPECT_EQ(result.toText(), c.result) << c.operation << " case " << &c - cases;
        // Checked beside the text, so that a null is told from a number that is merely written as
        // nothing.
        EXPECT_EQ(result.isNull(), c.result.empty());
    }
}

// The text as a whole has to be a number: spaces around it are allowed, but not within it, and
// nothing may be left over, as in 1.2.3 or 1e. Too small a number is rounded, so 1e-400 becomes 0,
// while too large a one becomes null.
TEST(Decimal, ReadsWholeNumbersOnly) {
    struct {
        std::u16string_view text, value;
    } const cases[] = {
        {u" -1.50 ", u"-1.5"},
        {u"+.5", u"0.5"},
        {u"5.", u"5"},
        {u"12e3", u"12000"},
        {u"1.5E-3", u"0.0015"},
        {u"1e-400", u"0"},
        {u"0.0000000000000000000000000000015", u"0.000000000000000000000000000002"},
        {u"999999999999999999999999999999999.6", u""}, // rounding up would not fit
        {u"1234567890123456789012345678901234", u""},
        {u"1e33", u""},
        {u"", u""},
        {u".", u""},
        {u"-", u""},
        {u"1,5", u""},
        {u"1 2", u""},
        {u"1e", u""},
        {u"1.2.3", u""},
        {u"0x10", u""},
        {u"１", u""},
    };
    for (auto& c : cases)
        EXPECT_EQ(decimal(c.text).toText(), c.value) << "case " << &c - cases;
    // The decimal sign given replaces the point and does not just join it, so 1.5 is refused here.
    EXPECT_EQ(RFDecimal::fromText(u"1,5", u',').toText(), u"1.5");
    EXPECT_TRUE(RFDecimal::fromText(u"1.5", u',').isNull());
}

// Halves are rounded away from zero, so -2.5 becomes -3. A negative number of places counts to the
// left of the point: 1250 at -2 becomes 1300, and 1299 is cut to 1200.
TEST(Decimal, RoundsAndCuts) {
    EXPECT_EQ(decimal(u"2.345").rounded(2).toText(), u"2.35");
    EXPECT_EQ(decimal(u"-2.5").rounded(0).toText(), u"-3");
    EXPECT_EQ(decimal(u"1250").rounded(-2).toText(), u"1300");
    EXPECT_EQ(decimal(u"-2.999").truncated(1).toText(), u"-2.9");
    EXPECT_EQ(decimal(u"1299").truncated(-2).toText(), u"1200");
    EXPECT_EQ(decimal(u"-0.4").rounded(0).toText(), u"0");
    // The fraction is cut before the range is checked, so this still fits 64 bits. The next number
    // is one above INT64_MAX.
    EXPECT_EQ(decimal(u"-9223372036854775808.9").toInteger(), INT64_MIN);
    EXPECT_EQ(decimal(u"9223372036854775808").toInteger(), std::nullopt);
}

TEST(Decimal, AgreesWithDoublesAndKeepsTheOrder) {
    std::mt19937_64 random(7);
    std::uniform_real_distribution<double> mantissa(-1, 1);
    double last = 0;
    for (int i = 0; i < 20000; ++i) {
        // Exponents run from -20 to 59. The cast comes before the subtraction because the
        // remainder is unsigned and would wrap below zero.
        double value = std::ldexp(mantissa(random), int(random() % 80) - 20);
        RFDecimal exact = RFDecimal::fromDouble(value);
        // The relative part allows for the 15 or so digits that a double holds, the fixed part for
        // the last decimal place, 30 after the point.
        EXPECT_NEAR(exact.toDouble(), value, std::fabs(value) * 1e-15 + 1e-30);
        // Each value is compared with the one before it, so the decimals must keep the order of
        // the doubles.
        EXPECT_EQ(RFDecimal::compare(exact, RFDecimal::fromDouble(last)), value < last ? -1 : value > last);
        last = value;
    }
    EXPECT_TRUE(RFDecimal::fromDouble(std::nan("")).isNull());
    EXPECT_TRUE(RFDecimal::fromDouble(kNullNumber).isNull());
    EXPECT_EQ(RFDecimal::compare(RFDecimal::null(), decimal(u"-1")), -1);
}

// Days are counted from 1 January of the year 1, which is day 0. 3652059 is the first number past
// 31 December 9999, and is null like the negative ones.
TEST(DateTime, DayNumbersGoBothWays) {
    EXPECT_EQ(RFDateTime::date(1, 1, 1).dayNumber(), 0);
    EXPECT_EQ(RFDateTime::date(2024, 3, 1).dayNumber() - RFDateTime::date(2024, 2, 28).dayNumber(), 2);
    // Steps of 977 days visit some 3700 dates spread over the whole range.
    for (int64_t day = 0; day < 3652059; day += 977)
        EXPECT_EQ(RFDateTime::fromDayNumber(day).dayNumber(), day);
    EXPECT_TRUE(RFDateTime::fromDayNumber(3652059).isNull());
    EXPECT_TRUE(RFDateTime::fromDayNumber(-1).isNull());
}

TEST(DateTime, PlainText) {
    // A date alone, a time alone and a fraction of six digits must come out as they were typed. A
    // refused text turns into an empty RFDateTime here and fails the comparison.
    for (std::u16string_view text : {u"2024-02-29", u"10:20:30", u"0099-12-31 23:59:59.000123"})
        EXPECT_EQ(rfDateTimeText(rfReadDateTime(text).value_or(RFDateTime())), text);
    // A colon may also stand before the fraction: 5 is half a second, 500000 microseconds, not 5.
    EXPECT_EQ(rfReadDateTime(u"2024-01-31T10:20:30:5"), RFDateTime::dateTime(2024, 1, 31, 10, 20, 30, 500000));
    // Just one of these is accepted, the date with a space after it; the expected value picks it
    // out by its text.
    for (std::u16string_view text : {u"", u"2023-02-29", u"24:00:00", u"2024-01-31 ", u"2024-01-31 10", u"10:60",
                                     u"2024-01-31x", u"1:2:3", u"10:20:30.", u"99-1-1"})
        EXPECT_EQ(rfReadDateTime(text).has_value(), text == u"2024-01-31 ") << text.size();
}

// A number outside its type is refused and not clipped: 2147483648 is one too many for
// longInteger, but fits unsignedLong. A date read as datetime gets midnight, and a datetime read
// as date loses its time, but a date gives no time. An empty text is a valid string, yet no
// number.
TEST(Value, ReadsTextByTypeAndChecksTheRange) {
    struct {
        std::u16string_view text;
        RFValueType type;
        std::u16string_view value; // "-": refused
    } const cases[] = {
        {u"1e3", RFValueType::longInteger, u"1000"},
        {u"12.00", RFValueType::longInteger, u"12"},
        {u"2147483648", RFValueType::longInteger, u"-"},
        {u"4294967295", RFValueType::unsignedLong, u"4294967295"},
        {u"-1", RFValueType::unsignedLong, u"-"},
        {u"1e39", RFValueType::real, u"-"},
        {u"1e400", RFValueType::number, u"-"},
        {u"1e-400", RFValueType::number, u"0"},
        {u"nan", RFValueType::number, u"-"},
        {u"", RFValueType::number, u"-"},
        {u"0.1", RFValueType::real, u"0.1"},
        {u"", RFValueType::string, u""},
        {u"2024-01-31", RFValueType::datetime, u"2024-01-31 00:00:00"},
        {u"2024-01-31 10:00:00", RFValueType::date, u"2024-01-31"},
        {u"2024-01-31", RFValueType::time, u"-"},
        {u"10:00:00", RFValueType::date, u"-"},
        {u"x", RFValueType::blob, u"-"},
    };
    for (auto& c : cases) {
        auto value = RFValue::parse(c.text, c.type);
        EXPECT_EQ(value ? value->view().asText() : u"-", c.value) << "case " << &c - cases;
    }
}

TEST(Value, OwnsItsTextAndConverts) {
    // The long string is a temporary that is gone after this line, so the value must have copied
    // the text that the view shows.
    RFValue value = RFValueView::ofText(std::u16string(100, u'x'));
    RFValue moved = std::move(value);
    // A value that was moved from can be assigned to again. Changing moved on the next line must
    // not reach the copy.
    value = moved;
    moved = RFValueView::ofNumber(1);
    EXPECT_EQ(value.view().text, std::u16string(100, u'x'));
    EXPECT_EQ(value.convertedTo(RFValueType::number), std::nullopt);
    EXPECT_EQ(RFValue(RFValueView::ofNumber(-3)).convertedTo(RFValueType::longInteger)->view().longInteger, -3);
    // A fraction is refused and not cut off, and 3e9 is beyond 2147483647.
    EXPECT_EQ(RFValue(RFValueView::ofNumber(-3.9)).convertedTo(RFValueType::longInteger), std::nullopt);
    EXPECT_EQ(RFValue(RFValueView::ofNumber(3e9)).convertedTo(RFValueType::longInteger), std::nullopt);
    // The float nearest to 0.1 is about 0.100000001; the decimal takes the short text 0.1, not
    // those digits.
    EXPECT_EQ(RFValue(RFValueView::ofReal(0.1f)).convertedTo(RFValueType::decimal)->view().asText(), u"0.1");
    EXPECT_TRUE(RFValue(RFValueView(RFValueType::number)).convertedTo(RFValueType::decimal)->isNull());
}

// Unlike in SQL, two nulls are equal here: sorting needs an answer for each pair.
TEST(Value, NullsComeFirst) {
    RFValueView null(RFValueType::number), one = RFValueView::ofNumber(1);
    EXPECT_EQ(rfCompareValues(null, one), -1);
    EXPECT_EQ(rfCompareValues(one, null), 1);
    EXPECT_EQ(rfCompareValues(null, null), 0);
}

// What is typed in Warsaw, what its clocks show, and how other places read it.
TEST(Clocks, SayWhichMomentATimeIs) {
    // A time typed with a zone is converted: 20:00 at -05:30 is 01:30 UTC, half an hour after
    // summer time begins, hence 03:30+02:00. Typed without one, 02:30 on 25 October could mean two
    // moments, and the later one, in winter time, is taken.
    constexpr std::u16string_view kTimes[][2] = {
        {u"2026-07-01 08:00:00Z", u"2026-07-01 10:00:00+02:00"},
        {u"2026-10-25 00:30:00+00", u"2026-10-25 02:30:00+02:00"}, // shown twice
        {u"2026-10-25 01:30:00.25Z", u"2026-10-25 02:30:00.250000+01:00"},
        {u"2026-10-25 02:30:00", u"2026-10-25 02:30:00+01:00"},
        {u"2026-03-28 20:00:00-05:30", u"2026-03-29 03:30:00+02:00"},
        {u"1900-01-01 00:00:00+01:24", u"1899-12-31 22:36:00+00:00"}, // the time of its sun
    };
    // Copied into a string, since setenv may make the pointer from getenv invalid.
    const std::string before = std::getenv("TZ") ? std::getenv("TZ") : "";
    // tzset makes the C library take up the new TZ.
    const auto goTo = [](const char* zone) {
        setenv("TZ", zone, 1);
        tzset();
    };
    for (const auto& [typed, told] : kTimes) {
        goTo("Europe/Warsaw");
        const std::optional<RFValue> value = ShrParseValue(typed, RFValueType::datetime, ShrRegion());
        ASSERT_TRUE(value) << ShrToUtf8(typed);
        const RFDateTime moment = shrWithZone(value->view().dateTime);
        EXPECT_EQ(rfFormatIsoDateTime(moment, false), told);
        goTo("Asia/Kolkata");
        // The moment is read by the clocks of Kolkata and then by those of Warsaw again, and must
        // be the same as before. The hour shown twice is the hard part: 02:30 has to come back
        // with +02:00 in one row and +01:00 in another.
        const RFDateTime there = shrWithZone(shrByOwnClocks(moment));
        goTo("Europe/Warsaw");
        EXPECT_EQ(rfFormatIsoDateTime(shrWithZone(shrByOwnClocks(there)), false), told);
    }
    goTo(before.c_str());
}
