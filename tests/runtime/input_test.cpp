#include "runtime/format/display_format.h"
#include "runtime/mask/edit_mask.h"
#include "runtime/settings.h"
#include "runtime/text/datetime_input.h"
#include "runtime/text/number_input.h"
#include "runtime/text/readings.h"
#include "runtime/text/text.h"
#include "runtime/value/datetime_text.h"
#include "runtime/value/number_text.h"

#include <gtest/gtest.h>

#include <random>

namespace {

ShrRegion german() {
    return ShrRegion::fromSettings(
        ShrSettings::parse(u"[intl]\nsDecimal=,\nsThousand=.\nsCurrency=€\nsShortDate=dd.mm.yyyy\n"));
}

} // namespace

TEST(NumberInput, TakesTheSignsOfDisplayFormatsAway) {
    struct {
        std::u16string_view text, number; // empty: no number
        bool isGerman = false;
    } const cases[] = {
        {u" 1,234.50 ", u"1234.50"},
        {u"12,34,567", u""},
        {u"12,345,67", u""},
        {u"0,99", u""},
        {u"01,234", u""},
        {u"($1,234.5)", u"-1234.5"},
        {u"-$5", u"-5"},
        {u"$-5", u"-5"},
        {u"5-", u"-5"},
        {u"+.5", u".5"},
        {u"50%", u"0.5"},
        {u"1e3", u"1e3"},
        {u"1.234.567,8 €", u"1234567.8", true},
        {u"1.5", u"", true},
        {u"19,-", u"19", true},
        {u"1.019,-- €", u"1019", true},
        {u"-€ 19,\u2013", u"-19", true},
        {u"19.-", u"19"},
        {u"19.5-", u"-19.5"},
        {u",-", u""},
        {u"1,5", u""},
        {u"1,2345", u""},
        {u"1,234,", u""},
        {u",123", u""},
        {u"(-5)", u""},
        {u"--5", u""},
        {u"1 2", u""},
        {u"12a", u""},
        {u"", u""},
        {u"$", u""},
        {u"inf", u""},
        {u"1e999", u""},
    };
    ShrRegion germany = german();
    for (auto& c : cases)
        EXPECT_EQ(ShrNumberTextStrip(c.text, c.isGerman ? germany : ShrRegion()).value_or(u""), c.number)
            << "case " << &c - cases;
}

TEST(DateInput, FollowsTheRegionAndGuessesNothing) {
    using Kind = ShrDateTimeKind;
    struct {
        std::u16string_view text;
        Kind kind;
        std::u16string_view value; // empty: refused
        bool isGerman = false;
    } const cases[] = {
        {u"1/31/2024", Kind::date, u"2024-01-31"},
        {u"1-2-49", Kind::date, u"2049-01-02"},
        {u"1/2/50", Kind::date, u"1950-01-02"},
        {u"1.2.2024", Kind::date, u"2024-02-01", true},
        {u"2024-02-01", Kind::date, u"2024-02-01", true},
        {u"20240201", Kind::date, u"2024-02-01"},
        {u"31 Jan 2024", Kind::date, u"2024-01-31"},
        {u"Wednesday, January 31, 2024", Kind::date, u"2024-01-31"},
        {u"5. mar. 24", Kind::date, u"2024-03-05", true},
        {u"1/31/2024 10:20", Kind::dateTime, u"2024-01-31 10:20:00"},
        {u"1/31/2024", Kind::dateTime, u"2024-01-31 00:00:00"},
        {u"1/31/2024 10:20", Kind::time, u"10:20:00"},
        {u"12:05:06.5 am", Kind::time, u"00:05:06.500000"},
        {u"7 PM", Kind::time, u"19:00:00"},
        {u"31/1/2024", Kind::date, u""},
        {u"2/29/2023", Kind::date, u""},
        {u"1/31", Kind::date, u""},
        {u"1/1/200", Kind::date, u""},
        {u"Jan Feb 2024", Kind::date, u""},
        {u"1/31/2024x", Kind::date, u""},
        {u"13 pm", Kind::time, u""},
        {u"10", Kind::time, u""},
        {u"10:20", Kind::dateTime, u""},
        {u"25:00", Kind::time, u""},
        {u"", Kind::date, u""},
    };
    ShrRegion germany = german();
    for (auto& c : cases) {
        auto value = ShrDateTimeParse(c.text, c.kind, c.isGerman ? germany : ShrRegion());
        EXPECT_EQ(value ? rfDateTimeText(*value) : u"", c.value) << "case " << &c - cases;
    }
}

TEST(Input, TakesTheDigitsOfEveryScript) {
    const ShrRegion region;
    EXPECT_EQ(ShrParseValue(u"\u06f1,\u0662\u0663\u0664.\uff15", RFValueType::decimal, region)->view().asText(),
              u"1234.5");
    EXPECT_EQ(ShrParseValue(u"\u0663/\u0664/\u0662\u0660\u0662\u0666", RFValueType::date, region)->view().asText(),
              u"2026-03-04");
    EXPECT_EQ(ShrParseValue(u"\uff12\uff10\uff12\uff17\u30fb\uff11\u30fb\uff19", RFValueType::date,
                            *ShrRegion::named(u"ja_JP"))
                  ->view()
                  .asText(),
              u"2027-01-09");
    EXPECT_EQ(ShrParseValue(u"\u0663", RFValueType::string, region)->view().asText(), u"\u0663");
}

TEST(NumberInput, TakesWhatTheKeyboardHasForTheRegionsSigns) {
    constexpr struct {
        std::u16string_view region, typed;
        const char* value; // null: refused
    } kCases[] = {
        {u"de_CH", u"1'234.50", "1234.5"},   {u"sv_SE", u"\u22125,5", "-5.5"},    {u"fr_FR", u"1 234,50", "1234.5"},
        {u"fr_FR", u"12.50", "12.5"},        {u"de_DE", u"12.50", nullptr},       {u"de_DE", u"0.125", nullptr},
        {u"de_DE", u"1.250", "1250"},        {u"en_IN", u"12,34,567", "1234567"}, {u"en_US", u"12,50", nullptr},
        {u"en_IN", u"1,234,567", "1234567"}, {u"en_IN", u"123,45,678", nullptr},  {u"de_DE", u"0,99", "0.99"},
        {u"ar_EG", u"95,5", "95.5"},         {u"ar_EG", u"1,234", nullptr},       {u"ar_SA", u"95.5 ر.س", "95.5"}};
    for (const auto& c : kCases) {
        const auto value = ShrParseValue(c.typed, RFValueType::decimal, *ShrRegion::named(c.region));
        EXPECT_EQ(value ? ShrToUtf8(value->view().asText()) : "refused", c.value ? c.value : "refused")
            << ShrToUtf8(c.region) << " " << ShrToUtf8(c.typed);
    }
}

TEST(DateInput, ReadsWhatTheRegionShows) {
    for (const char16_t* name :
         {u"en_US", u"de_DE", u"hu_HU", u"hr_HR", u"bg_BG", u"ko_KR", u"ar_EG", u"fa_IR", u"ja_JP"}) {
        const auto region = ShrRegion::named(name);
        for (const RFDateTime& day : {RFDateTime::date(1926, 3, 4), RFDateTime::date(2026, 3, 4)}) {
            SCOPED_TRACE(ShrToUtf8(name));
            std::u16string shown;
            ShrDisplayFormat::prepare(u"[shortdate]", RFValueType::date, *region)
                ->format(RFValueView::ofDateTime(day, RFValueType::date), shown);
            EXPECT_EQ(shown.find_first_of(u"\u200e\u200f'"), shown.npos);
            const auto read = ShrDateTimeParse(shown, ShrDateTimeKind::date, *region);
            ASSERT_TRUE(read) << ShrToUtf8(shown);
            EXPECT_EQ(rfDateTimeText(*read), rfDateTimeText(day));
            EXPECT_TRUE(ShrDateTimeParse(shown + u" 10:20", ShrDateTimeKind::dateTime, *region));

            const auto mask = ShrEditMask::create({u"[date]", RFValueType::date}, *region);
            mask->type(shown);
            EXPECT_EQ(ShrToUtf8(mask->valueText()), ShrToUtf8(rfDateTimeText(day)));
        }
    }
    EXPECT_EQ(ShrRegion::fromSettings(ShrSettings::parse(u"[intl]\nsShortDate=d.M.yy\n")).shortDate, u"d.M.yyyy");
}

// Where people also count years from another day, such a year is no Gregorian one.
TEST(DateInput, RefusesYearsOfTheRegionsOtherCalendar) {
    constexpr struct {
        std::u16string_view region, typed;
        bool isRead;
    } kCases[] = {{u"ar_SA", u"12/05/1448", false}, {u"ar_SA", u"1448-05-12", false}, {u"ar_SA", u"12/05/2026", true},
                  {u"th_TH", u"12/5/2569", false},  {u"th_TH", u"12/5/2026", true},   {u"fa_IR", u"1405/2/12", false},
                  {u"de_DE", u"12.05.1448", true},  {u"de_DE", u"01.01.0001", true}};
    for (const auto& c : kCases)
        EXPECT_EQ(ShrParseValue(c.typed, RFValueType::date, *ShrRegion::named(c.region)).has_value(), c.isRead)
            << ShrToUtf8(c.region) << " " << ShrToUtf8(c.typed);
}

TEST(Settings, UserFileIsReadInAnyCaseAndCanBeReplaced) {
    ShrSettingsOverride settings(
        u"; comment\r\n[Row Frame]\r\nRTL_NoAlignment = yes\r\nName=\" a=b \"\r\nName=second\r\n"
        u"[intl]\r\nsThousand='\r\n[broken\r\nalone\r\nx=12ab");
    EXPECT_TRUE(ShrProfileIsOn(u"row frame", u"rtl_noalignment"));
    EXPECT_FALSE(ShrProfileIsOn(u"row frame", u"other"));
    EXPECT_EQ(ShrProfileGetString(u"ROW FRAME", u"name"), u" a=b ");
    EXPECT_EQ(ShrProfileGetInt(u"broken", u"x", 7), 12);
    EXPECT_EQ(ShrProfileGetInt(u"broken", u"alone", 7), 7);
    EXPECT_EQ(ShrUserRegion()->thousandsSeparator, u'\'');
    EXPECT_EQ(ShrParseDouble(u"1'000"), 1000);
    {
        ShrSettingsOverride other(u"[intl]\nsDecimal=,");
        EXPECT_EQ(ShrUserRegion()->decimalPoint, u',');
    }
    EXPECT_EQ(ShrUserRegion()->decimalPoint, u'.');
}

// What programs write is read on a short way. A blank behind it sends it on the long one, where people's texts go.
TEST(Readings, AreTheSameOnTheShortWay) {
    const ShrRegion regions[] = {ShrRegion(), german(), *ShrRegion::named(u"ja-JP")};
    std::mt19937 random(7);
    const auto below = [&](unsigned limit) { return random() % limit; };
    const auto madeOf = [&](std::u16string text) { // with a digit for each "0"
        for (char16_t& c : text)
            c = c == u'0' ? char16_t(u'0' + below(below(2) ? 3 : 10)) : c;
        return text;
    };
    const auto textOf = [](const std::optional<RFDateTime>& moment) {
        return moment ? rfDateTimeText(moment->withMidnight()) : u"none";
    };
    for (int i = 0; i < 4'000; ++i) {
        const ShrRegion& region = regions[below(3)];
        std::u16string number = std::u16string(below(2), u'-') + std::u16string(below(6), u'0');
        if (below(3) > 0)
            number += (below(2) ? u"." : u",") + std::u16string(below(5), u'0');
        number = madeOf(number);
        const ShrNumberReadings readings = shrReadNumberInAnyWay(number, region),
                                others = shrReadNumberInAnyWay(number + u' ', region);
        EXPECT_EQ(readings.withPoint, others.withPoint) << ShrToUtf8(number);
        EXPECT_EQ(readings.withComma, others.withComma) << ShrToUtf8(number);
        EXPECT_EQ(RFDecimal::fromText(number, region.decimalPoint),
                  RFDecimal::fromText(number + u' ', region.decimalPoint))
            << ShrToUtf8(number);
        EXPECT_EQ(rfReadNumber(number, region.decimalPoint), rfReadNumber(number + u' ', region.decimalPoint))
            << ShrToUtf8(number);

        constexpr std::u16string_view kForms[] = {u"2000-00-00", u"2000-00-00 00:00:00", u"2000-00-00 00:00",
                                                  u"00.00.2000", u"00/00/2000 00:00",    u"00:00:00"};
        const std::u16string moment = madeOf(std::u16string(kForms[below(std::size(kForms))]));
        for (const ShrDateTimeKind kind : {ShrDateTimeKind::dateTime, ShrDateTimeKind::date, ShrDateTimeKind::time}) {
            const std::vector<RFDateTime> meant = shrMomentsMeant(moment, kind, region),
                                          other = shrMomentsMeant(moment + u' ', kind, region);
            ASSERT_EQ(meant.size(), other.size()) << ShrToUtf8(moment);
            for (size_t each = 0; each < meant.size(); ++each)
                EXPECT_EQ(rfDateTimeText(meant[each]), rfDateTimeText(other[each]));
        }
        const ShrDateOrders orders(region, below(2) == 0);
        const ShrDateReadings days = orders.read(moment, false), same = orders.read(moment + u' ', false);
        for (size_t order = 0; order < days.size(); ++order)
            EXPECT_EQ(textOf(days[order]), textOf(same[order])) << ShrToUtf8(moment);
    }
}

TEST(Region, WhatGroupsDigitsIsNoDecimalPoint) {
    constexpr struct {
        std::u16string_view settings;
        char16_t separator;
    } kCases[] = {{u"sDecimal=,", u'.'}, {u"sThousand=.", u','}, {u"sDecimal=,\r\nsThousand=\u00A0 ", u'\u00A0'}};
    for (const auto& each : kCases) {
        const ShrRegion region =
            ShrRegion::fromSettings(ShrSettings::parse(u"[intl]\n" + std::u16string(each.settings)));
        EXPECT_EQ(region.thousandsSeparator, each.separator);
    }
}

TEST(Region, KnowsTheCountriesOfTheWorld) {
    auto germany = ShrRegion::named(u"de-DE");
    EXPECT_EQ(germany->decimalPoint, u',');
    EXPECT_EQ(germany->months[2], u"März");
    EXPECT_EQ(germany->days[0], u"Sonntag");
    EXPECT_EQ(germany->currencyPattern(true), u"-#,##0.00 €");
    EXPECT_FALSE(germany->hasTwelveHours);
    EXPECT_TRUE(ShrRegion::named(u"en_US")->hasTwelveHours);
    EXPECT_EQ(ShrRegion().currencyPattern(false), u"$#,##0.00");
    EXPECT_EQ(ShrRegion().currencyPattern(true), u"($#,##0.00)");
}
