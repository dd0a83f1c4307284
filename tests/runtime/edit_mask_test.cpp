/*
 * Drives ShrEditMask as a field would: create it from settings and a region, perhaps set a value,
 * press keys or paste, then compare the text shown with the value kept. press() turns a string
 * into single key strokes, and the rows of kCases serve both the typing test and the random one at
 * the end. Other tests compare typed entries with ShrParseValue, or typed dates with pasted ones.
 * Each mask is made anew, so nothing carries over from one row to the next.
 */
#include "runtime/mask/edit_mask.h"
#include "runtime/text/number_input.h"
#include "runtime/text/text.h"

#include <gtest/gtest.h>

#include <random>

namespace {

using enum RFValueType;

// Keys: < > move, { Backspace, } Delete, ^ and _ spin, * selects all, | undoes.
void press(ShrEditMask& mask, std::u16string_view keys) {
    // Keys go in one at a time, because the mask may reformat its text and move the caret after
    // each. The command signs cannot be typed as text this way; a case that needs one has to call
    // type itself.
    for (char16_t key : keys) {
        // Left stops at 0 rather than wrapping the unsigned caret. Right may ask for a place past
        // the end, which select has to cope with.
        const size_t moved = key == u'<' ? mask.caret() - (mask.caret() > 0) : mask.caret() + 1;
        if (key == u'<' || key == u'>')
            mask.select(moved, moved);
        else if (key == u'*')
            mask.select(0, mask.text().size());
        else if (key == u'{' || key == u'}')
            key == u'{' ? mask.eraseBack() : mask.eraseForward();
        else if (key == u'^' || key == u'_')
            mask.spin(key == u'^' ? 1 : -1);
        else if (key == u'|')
            mask.undo();
        else
            mask.type({&key, 1});
    }
}

struct Case {
    ShrMaskSettings settings;
    // before is a value in neutral form, such as 2026-01-31, whatever the mask looks like. If it
    // is empty, no value is set and the keys meet a fresh mask.
    std::u16string before, keys;
    // value is the neutral text of what was entered. For a refused entry it is the shown text with
    // "_" added, so "12,5" gives "12,5_"; in a date's shown text, "_" marks a place still open.
    std::string shown, value;
    // Depends on how the text came about, not on the text alone: ten typed digits fill the phone
    // mask, but an eleventh taken back with Backspace leaves the same text and false.
    bool isFilled = false;
};

// Each choice pairs the shown label with the stored value. Typed letters look for a label that
// starts with them, and the same letter again goes on to the next match: from Large, "ss" passes
// Slim and ends at Small. Spinning wraps round: from Small, "_^^" goes to Slim, back to Small and
// on to Large.
const ShrMaskSettings kSizes{.mask = u"", .choices = {{u"Small", u"S"}, {u"Large", u"L"}, {u"Slim", u"X"}}};
// Spinning a number stops at its range: 4 with step 5 and range 0~12 goes 9, 12, 12 and then down
// to 7. Spinning a date part keeps the date real, so January 31 moves to February 29 in 2024. An
// ignored key leaves the value unrounded: 1.23456 shows as 1.23 but is kept whole. Changing only
// the hour of 14:30:05 keeps the seconds, while typing the whole time anew sets them to 0.
const Case kCases[] = {
    {{u"(###) ###-####"}, u"", u"(555) 123-4567", "(555) 123-4567", "5551234567", true},
    {{u"(###) ###-####"}, u"", u"(555) 123-4567 8", "55512345678", "55512345678"}, // for its item to refuse
    {{u"(###) ###-####"}, u"", u"(555) 123-4567 8{", "(555) 123-4567", "5551234567"},
    {{u"(###) ###-####"}, u"", u"55o5", "55o5", "55o5"},
    {{u"(###) ###-####"}, u"55512345678", u">>>}9", "55592345678", "55592345678"},
    {{u"(###) ###-####"}, u"5551234567", u">>>o{", "(555) 123-4567", "5551234567"},
    {{u"(###) ###-####"}, u"5551234567", u">>>>>{9", "(559) 123-4567", "5591234567"},
    {{u"(####) #######"}, u"030123", u">>>>>>>>>>>>>>{84", "(0301) 284    ", "0301284"},
    {{u"!^^-aa"}, u"", u"éCOL-1", "Éco-L1", "ÉcoL1", true},
    {{u"xx-xx"}, u"", u"ab-c", "ab-c ", "abc"},
    {{u"###"}, u"12345", u"", "12345", "12345"},
    {{u"###"}, u"12345", u"}}}", "45", "45"},
    {{u"###"}, u"123", u"*x", "x", "x"},
    {{u"###"}, u"123", u"*7|", "123", "123"},
    {{u"#,##0.00", decimal}, u"", u"12345678.9", "12,345,678.90", "12345678.9"},
    {{u"#,##0.00", decimal}, u"1234.5", u"<<{-", "-134.50", "-134.5"},
    {{u"#,##0.00", decimal}, u"", u"19.-", "19.00", "19"},
    {{u"#,##0.00", decimal}, u"", u"19.5-", "-19.50", "-19.5"},
    {{u"$#,##0.00", number}, u"", u"-.5", "-$0.50", "-0.5"},
    {{u"#,##0.00", number}, u"", u"5{", "", ""},
    {{u"#,##0.00", number}, u"12", u"*7", "7.00", "7"},
    {{u"#,##0.00", number}, u"5.5", u"*-", "-", "-5.5"},
    {{u"#,##0.00", number}, u"-5.5", u"*+", "-5.50", "-5.5"},
    {{u"#,##0.00", number}, u"-5.5", u"*-7", "-7.00", "-7"},
    {{u"#,##0.00", number}, u"", u"\u06f1\u0662.\uff15", "12.50", "12.5"},
    {{u"dd.mm.yyyy", date}, u"", u"\u0e54.\u0967\u0968.\u0662\u0660\u0662\u0666", "04.12.2026", "2026-12-04", true},
    {{u"0.00", number}, u"1.23456", u"x", "1.23", "1.23456"},
    {{u"#0.0%", number}, u"", u"12.5", "12.5%", "0.125", true},
    {{u"000", longInteger}, u"", u"4.2", "4.2", "4.2_"}, // refused as it was typed
    {{u"000", longInteger}, u"", u"4.2{", "004.", "4"},
    {{u"#,##0.00", number}, u"", u"1,234.5", "1,234.50", "1234.5"},
    {{u"#,##0.00", number}, u"", u"12,5", "12,5", "12,5_"},
    {{u"#,##0.00", number}, u"", u"12,5{{.5", "12.50", "12.5"},
    {{u"#,##0.00", number}, u"", u"3/4", "3/4", "3/4_"},
    {{u"#,##0.00", number}, u"", u"1o5", "1o5", "1o5_"},
    {{u"#,##0.00", number}, u"", u"l0", "l0", "l0_"},
    {{u"#,##0.00", number}, u"", u"€ 5", "5.00", "5"},
    {{u"#,##0.00", number}, u"", u"3/{4", "34.00", "34"},
    {{u"#,##0.00", number}, u"", u"5€", "5.00", "5"},
    {{u"###-####", number}, u"", u"1234567", "123-4567", "1234567", true},
    {{u"###-###-####", number}, u"", u"123-456-7890", "123-456-7890", "1234567890", true},
    {{u"###", unsignedLong}, u"", u"0_", "0", "0"},
    {{u"###", unsignedLong}, u"", u"-5", "-5", "-5_"},
    {{u"", number}, u"", u"1.25{", "1.2", "1.2"},
    {{u"##", longInteger, false, 5, u"0~12"}, u"4", u"^^^_", "7", "7"},
    {{u"##", longInteger, true}, u"98", u"5{^^", "99", "99"},
    {{u"dd.mm.yyyy", date}, u"", u"4.7.2025", "04.07.2025", "2025-07-04", true},
    {{u"dd.mm.yyyy", date}, u"2026-01-02", u"3.4.26", "03.04.26__", "2026-04-03"},
    {{u"dd.mm.yyyy", date}, u"", u">>>>>08.10.1984", "08.10.1984", "1984-10-08", true},
    {{u"dd.mm.yyyy", date}, u"1980-05-03", u">13", "13.05.1980", "1980-05-13"},
    {{u"dd.mm.yyyy", date}, u"1980-05-13", u">5", "15.05.1980", "1980-05-15"},
    {{u"dd.mm.yyyy", date}, u"1980-05-03", u">>13.6.", "13.06.1980", "1980-06-13"},
    {{u"dd.mm.yyyy", date}, u"1980-05-03", u">13061981", "13.06.1981", "1981-06-13", true},
    {{u"dd.mm.yyyy", date}, u"1980-05-03", u">>>>>>>>1985", "03.05.1985", "1985-05-03", true},
    {{u"yyyy-mm-dd", date}, u"2026-01-31", u"20260403", "2026-04-03", "2026-04-03", true},
    {{u"yyyy-mm-dd", date}, u"2026-01-31", u"2026043", "2026-04-3_", "2026-04-03"},
    {{u"hh:mm", RFValueType::time}, u"14:30:00", u"9:5", "09:5_", "09:05:00"},
    {{u"dd.mm.yyyy", date}, u"", u"3111999", "31.11.999_", "31.11.999_"},
    {{u"dd.mm.yyyy", date}, u"", u"39.1.1999", "39.1.1999", "39.1.1999_"},
    {{u"dd.mm.yyyy", date}, u"", u"39{0.1.1999", "30.01.1999", "1999-01-30", true},
    {{u"hh:mm", RFValueType::time}, u"", u"25:00", "25:00", "25:00_"},
    {{u"dd.mm.yyyy", date}, u"", u"1/1/25", "01.01.25__", "2025-01-01"},
    {{u"dd.mm.yyyy", date}, u"2024-01-31", u">>>^", "29.02.2024", "2024-02-29"},
    {{u"dd.mm.yyyy", date}, u"2024-01-31", u"*}", "__.__.____", ""},
    {{u"dd.mm.yyyy", date, false, 1, u"2024-01-30~"}, u"2024-01-31", u"___", "30.01.2024", "2024-01-30"},
    {{u"mm/dd/yy", datetime}, u"1931-05-06 07:08:09", u"12", "12/06/1931", "1931-12-06 07:08:09"},
    {{u"mm/dd/yy", date}, u"", u"12/31/1999", "12/31/1999", "1999-12-31", true},
    {{u"mm/dd/yy", date}, u"", u"123199", "12/31/99__", "1999-12-31", true},
    {{u"mm/dd/yy", date}, u"", u"12/31/199", "12/31/199_", "12/31/199_"},
    {{u"yy-mm-dd", date}, u"", u"1999-12-31", "1999-12-31", "1999-12-31", true},
    {{u"yy-mm-dd", date}, u"", u"991231", "1999-12-31", "1999-12-31", true},
    {{u"hh:mm AM/PM", RFValueType::time}, u"", u"1230a", "12:30 AM", "00:30:00", true},
    {{u"hh:mm AM/PM", RFValueType::time}, u"", u"14:30", "02:30 PM", "14:30:00"},
    {{u"hh:mm AM/PM", RFValueType::time}, u"", u"2:30p", "02:30 PM", "14:30:00", true},
    {{u"hh:mm AM/PM", RFValueType::time}, u"14:30:05", u"3", "03:30 PM", "15:30:05"},
    {{u"hh:mm", RFValueType::time}, u"23:59:30", u"^", "00:59", "00:59:30"},
    {{u"hh:mm", RFValueType::time}, u"14:30:05", u"1830", "18:30", "18:30:00", true},
    {kSizes, u"S", u"s", "Slim", "X"},
    {kSizes, u"S", u"_^^", "Large", "L"},
    {kSizes, u"S", u"sl", "Slim", "X"},
    {kSizes, u"L", u"ss", "Small", "S"},
    {kSizes, u"S", u"lox", "lox", "lox_"},
    {kSizes, u"S", u"slx{", "Slim", "X"},
};

TEST(EditMask, GuidesTyping) {
    for (const Case& c : kCases) {
        SCOPED_TRACE(ShrToUtf8(c.settings.mask + u" " + c.keys));
        const auto mask = ShrEditMask::create(c.settings, ShrRegion());
        // The parse result is dereferenced unchecked, so a row's before has to be valid for its
        // type.
        if (!c.before.empty())
            mask->setValue(*RFValue::parse(c.before, c.settings.type));
        press(*mask, c.keys);
        EXPECT_EQ(ShrToUtf8(mask->text()), c.shown);
        // Shown text and value are compared separately because they differ by design: "12.5%"
        // stands for 0.125, and a yy mask still yields the full year.
        EXPECT_EQ(ShrToUtf8(mask->valueText()), c.value);
        EXPECT_EQ(mask->isFilled(), c.isFilled);
    }
}

TEST(EditMask, FollowsTheRegionAndRefusesDaysThatDoNotExist) {
    ShrRegion german;
    // Swapping the two signs of the default region is enough to make 1.234,5 mean 1234.5.
    std::swap(german.decimalPoint, german.thousandsSeparator);
    const auto amount = ShrEditMask::create({u"#,##0.00", decimal}, german);
    amount->type(u"1.234,5 €");
    EXPECT_EQ(amount->text(), u"1.234,50");
    EXPECT_EQ(amount->value()->view().asText(), u"1234.5");

    const auto day = ShrEditMask::create({u"dd/mm/yy hh:mm", datetime}, german);
    // The digits read as 31/04/24 10:15. April has 30 days, so value() must be empty and not slip
    // to May 1.
    day->type(u"3104241015");
    EXPECT_FALSE(day->value());
    day->setValue(*RFValue::parse(u"2020-01-01 10:15:00", datetime));
    // pickDate replaces the date alone; the 10:15 set just before has to survive.
    day->pickDate(RFDateTime::date(2024, 4, 30));
    EXPECT_EQ(day->valueText(), u"2024-04-30 10:15:00");
}

TEST(EditMask, ReadsNumbersAsOtherFieldsDo) {
    // Gives both sides one word for a refusal, so two refusals compare as equal.
    const auto textOf = [](const std::optional<RFValue>& value) {
        return value ? ShrToUtf8(value->view().asText()) : "refused";
    };
    for (const char16_t* name : {u"fr_FR", u"sv_SE", u"fa_IR", u"ar_EG", u"en_US", u"de_DE", u"de_CH", u"pt_BR"}) {
        const ShrRegion& region = *ShrRegion::named(name);
        // No expected values are listed: whatever ShrParseValue makes of the whole text, typing it
        // key by key must give too. Many of the texts depend on the region, as "1.234" can be a
        // grouped number or a fraction. None may hold a command sign of press.
        for (const char16_t* typed :
             {u"12.50",    u"12,50",    u"0,99",  u"0.99",  u"0,5",     u"0.125",       u"1.234",
              u"1.234,50", u"1,234.50", u"1 234", u"1'234", u"1,2,345", u"1,234,567.5", u"(1,234)",
              u"(5",       u"5%",       u"1e3",   u"1e+3",  u"12-5",    u"5-"}) {
            SCOPED_TRACE(ShrToUtf8(name) + " " + ShrToUtf8(typed));
            // Three decimal places leave room for 0.125 and for 1.234 read as a fraction.
            const auto amount = ShrEditMask::create({u"#,##0.000", decimal}, region);
            press(*amount, typed);
            EXPECT_EQ(textOf(amount->value()), textOf(ShrParseValue(typed, decimal, region)));
        }
    }
}

// The others write the mask's parts in another order.
TEST(EditMask, ADateIsTheOneThatWasTypedOrNone) {
    struct Typed {
        const char16_t *region, *mask, *text;
        std::string value;
    };
    // Separators help to decide the order. Points mean day first even in en_US, so 3.4.2026 is
    // April 3, unless the mask itself has points with the month first. Where two readings remain,
    // as for 31.12.26 in a year-first mask, the entry is refused. Only the first row names its
    // type; that fixes the element type of the list, so the others can be bare braces.
    for (const Typed& c : {Typed{u"de_DE", u"yyyy-mm-dd", u"31.12.2026", "2026-12-31"},
                           {u"de_DE", u"yyyy-mm-dd", u"3.4.2026", "2026-04-03"},
                           {u"de_DE", u"yyyy-mm-dd", u"31.12.26", "refused"},
                           {u"de_DE", u"yyyy-mm-dd", u"3/4/2026", "refused"}, // April or March
                           {u"en_US", u"yyyy-mm-dd", u"31.12.2026", "2026-12-31"},
                           {u"en_US", u"yyyy-mm-dd", u"3/4/2026", "2026-03-04"},
                           {u"en_US", u"yyyy-mm-dd", u"3.4.2026", "2026-04-03"},
                           {u"en_US", u"mm/dd/yyyy", u"3.4.2026", "2026-04-03"},
                           {u"en_US", u"mm/dd/yyyy", u"12.31.2026", "2026-12-31"},
                           {u"en_US", u"mm.dd.yyyy", u"3.4.2026", "2026-03-04"},
                           {u"en_US", u"yyyy-mm-dd", u"2026-4-3", "2026-04-03"},
                           {u"ja_JP", u"yyyy/mm/dd", u"26/4/3", "2026-04-03"},
                           {u"de_DE", u"dd.mm.yyyy", u"2026-12-31", "2026-12-31"},
                           {u"de_DE", u"dd.mm.yyyy", u"2012-12-3", "2012-12-03"},
                           {u"de_DE", u"dd.mm.yyyy", u"12/31/2026", "2026-12-31"},
                           {u"de_DE", u"dd.mm.yyyy", u"12/31/26", "refused"},
                           {u"de_DE", u"dd.mm.yyyy", u"31.13.2026", "refused"},
                           {u"de_DE", u"dd.mm.yyyy", u"5 Apr 2026", "2026-04-05"},
                           {u"en_US", u"[date]", u"31.12.2026", "2026-12-31"},
                           {u"en_US", u"[date]", u"2026-12-31", "2026-12-31"},
                           {u"en_US", u"[date]", u"31.12.26", "refused"}}) {
        SCOPED_TRACE(ShrToUtf8(c.region) + " " + ShrToUtf8(c.mask) + " " + ShrToUtf8(c.text));
        // Both ways in must agree on the value, so each row runs once typed and once pasted.
        for (const bool isPasted : {false, true}) {
            const auto mask = ShrEditMask::create({c.mask, date}, *ShrRegion::named(c.region));
            bool isFilled = false;
            if (isPasted)
                mask->paste(c.text);
            // In the pasted pass the loop runs over an empty text and presses nothing.
            for (const char16_t key : std::u16string_view(isPasted ? u"" : c.text)) {
                // Tested before each key: a mask that reported itself filled too early, say after
                // 31.12.20, would lose the last digits of the year.
                EXPECT_FALSE(isFilled); // the next item would get the rest
                mask->type({&key, 1});
                isFilled = mask->isFilled();
            }
            const auto value = mask->value();
            // A missing value and a null one both count as refused; which of them comes back is
            // left open.
            const bool isRefused = !value || value->isNull();
            EXPECT_EQ(isRefused ? "refused" : ShrToUtf8(value->view().asText()), c.value) << isPasted;
            // Typing that ends in a refusal must leave the text exactly as typed, without the
            // mask's own separators, so that it can still be corrected.
            if (isRefused && !isPasted) {
                EXPECT_EQ(mask->text(), c.text);
            }
        }
    }
}

TEST(EditMask, AShortDateIsTheOneThatPeopleMeanOrNone) {
    // A date typed without a year gets the current one, so the expected text is built from the
    // clock.
    const std::string thisYear = std::to_string(RFDateTime::now().year());
    struct Typed {
        const char16_t *region, *mask, *keys;
        std::string value;
    };
    // Day and month are enough for a date, a day alone is not. Digits without separators are split
    // where a real date results: 202643 has no month 26, so it reads as 2026-4-3.
    for (const Typed& c : {Typed{u"de_DE", u"dd.mm.yyyy", u"5.3.", thisYear + "-03-05"},
                           {u"de_DE", u"dd.mm.yyyy", u"0503", thisYear + "-03-05"},
                           {u"de_DE", u"yyyy-mm-dd", u"5.3.", thisYear + "-03-05"},
                           {u"en_US", u"yyyy-mm-dd", u"3/5", thisYear + "-03-05"},
                           {u"de_DE", u"dd.mm.yyyy", u"5.", "refused"},
                           {u"de_DE", u"dd.mm.yyyy", u"5.3.2024<{{{{", "refused"}, // the year was taken away
                           {u"de_DE", u"yyyy-mm-dd", u"261224", "2026-12-24"},
                           {u"de_DE", u"yyyy-mm-dd", u"201113", "2020-11-13"},
                           {u"de_DE", u"yyyy-mm-dd", u"201121", "refused"}, // or 2011-12-01
                           {u"de_DE", u"yyyy-mm-dd", u"202643", "2026-04-03"},
                           {u"de_DE", u"yyyy-mm-dd", u"99991231", "9999-12-31"}}) {
        const auto mask = ShrEditMask::create({c.mask, date}, *ShrRegion::named(c.region));
        press(*mask, c.keys);
        const auto value = mask->value();
        EXPECT_EQ(value ? ShrToUtf8(value->view().asText()) : "refused", c.value) << ShrToUtf8(c.keys);
        // The neutral text has to survive a second reading by ShrParseValue. For a refused entry
        // that reading must fail as well, or a half-typed date would come back as a value.
        const auto sameValue = ShrParseValue(mask->valueText(), date, *ShrRegion::named(c.region));
        EXPECT_EQ(sameValue ? ShrToUtf8(sameValue->view().asText()) : "refused", c.value) << ShrToUtf8(c.keys);
    }
}

TEST(EditMask, TakesTheRegionsOwnSignsForTheHalvesOfTheDay) {
    // The sign may be one letter, two syllables or follow a space, and each character arrives as a
    // key of its own, so a sign begun but not yet complete must not spoil the entry.
    for (const auto& [name, keys] :
         {std::pair{u"ar_EG", u"2:30\u0645"}, {u"ko_KR", u"2:30\uc624\ud6c4"}, {u"en_US", u"2:30 PM"}}) {
        const ShrRegion& region = *ShrRegion::named(name);
        const auto time = ShrEditMask::create({u"hh:mm AM/PM", RFValueType::time}, region);
        press(*time, keys);
        EXPECT_EQ(time->valueText(), u"14:30:00") << ShrToUtf8(name);
        // The text shows the region's own sign, while valueText stays on the 24-hour clock.
        EXPECT_TRUE(time->text().ends_with(region.afterNoon)) << ShrToUtf8(time->text());
    }
}

TEST(EditMask, TakesACopiedDateInWhateverOrderItStands) {
    struct Copied {
        ShrMaskSettings settings;
        const char16_t* text;
        std::string value;
    };
    ShrRegion german;
    german.shortDate = u"dd.MM.yyyy";
    // The mask settles an open order, so 04/03/25 is April 3 in a month-first mask. Spaces at the
    // ends are dropped, as is a time pasted into a mask for dates.
    for (const Copied& c : {Copied{{u"dd.mm.yyyy", date}, u"2025-04-03", "2025-04-03"},
                            {{u"yyyy-mm-dd", date}, u"3.4.2025", "2025-04-03"},
                            {{u"mm/dd/yyyy", date}, u" 04/03/25 ", "2025-04-03"},
                            {{u"dd.mm.yyyy", date}, u"2025-04-03 10:15", "2025-04-03"},
                            {{u"dd.mm.yyyy", date}, u"03042025", "2025-04-03"},
                            {{u"dd.mm.yyyy hh:mm", datetime}, u"2025-04-03", "2025-04-03 07:08:09"},
                            {{u"dd.mm.yyyy hh:mm", datetime}, u"2025-04-03 10:15", "2025-04-03 10:15:00"},
                            {{u"hh:mm", RFValueType::time}, u"2:30 PM", "14:30:00"}}) {
        const auto mask = ShrEditMask::create(c.settings, german);
        // The odd time 07:08:09 makes kept parts visible: a pasted date alone leaves it in place,
        // while a pasted 10:15 replaces it and sets the seconds to 0.
        mask->setValue(*RFValue::parse(c.settings.type == RFValueType::time ? u"07:08:09" : u"2020-01-01 07:08:09",
                                       c.settings.type));
        // With everything selected, the paste replaces the old entry and does not insert into it.
        mask->select(0, mask->text().size());
        EXPECT_TRUE(mask->paste(c.text));
        EXPECT_EQ(ShrToUtf8(mask->valueText()), c.value) << ShrToUtf8(c.settings.mask + u" " + c.text);
    }
}

// A part of a copied text would be another value.
TEST(EditMask, TakesACopiedTextWholeOrNotAtAll) {
    struct Copied {
        ShrMaskSettings settings;
        const char16_t* text;
        std::string value;
    };
    // "7" is the value set beforehand, so as an expected value it means that the paste was refused
    // and changed nothing. 1.239 has a decimal too many for the mask and is not rounded; +1 555
    // 123 4567 has eleven digits for ten places.
    for (const Copied& c : {Copied{{u"#,##0.00", decimal}, u"12500", "12500"},
                            {{u"#,##0.00", decimal}, u"$ 12,500.50 USD", "12500.5"},
                            {{u"#,##0.00", decimal}, u"1.239", "7"},
                            {{u"(###) ###-####"}, u"555-123-4567", "5551234567"},
                            {{u"(###) ###-####"}, u"+1 555 123 4567", "7"},
                            {{u"!!!"}, u"abcd", "7"},
                            {{u"##", longInteger}, u"12345678901", "12345678901"}}) {
        const auto mask = ShrEditMask::create(c.settings, ShrRegion());
        mask->setValue(*RFValue::parse(u"7", c.settings.type));
        mask->select(0, mask->text().size());
        // The expected answer of paste is derived from the value, so no row may expect a
        // successful paste of 7.
        EXPECT_EQ(mask->paste(c.text), c.value != "7");
        EXPECT_EQ(ShrToUtf8(mask->valueText()), c.value) << ShrToUtf8(c.settings.mask + u" " + c.text);
    }
}

TEST(EditMask, TakesACopiedTextAsItsRegionWritesIt) {
    struct {
        const char16_t* region;
        ShrMaskSettings settings;
        const char16_t* text;
        const char* value;
    } const cases[] = {
        {u"ar_SA", {.mask = u"dd/mm/yyyy", .type = date}, u"١٢/٧/٢٠٢٦", "2026-07-12"},
        {u"pt_BR", {.mask = u"#,##0.00", .type = number}, u"R$ 1.234,50", "1234.5"},
        {u"pt_BR", {.mask = u"#,##0.00", .type = number}, u"x 1.234,50", "null"},
        {u"de_CH", {.mask = u"hh:mm", .type = time}, u"14.05", "14:05:00"},
    };
    // The currency sign of the region may stand before a number, but a stray letter refuses the
    // whole text. Digits of the region's own script count as digits, and de_CH may write a time
    // with a point.
    for (const auto& [region, settings, text, value] : cases) {
        const auto mask = ShrEditMask::create(settings, *ShrRegion::named(region));
        mask->paste(text);
        const std::optional<RFValue> now = mask->value();
        EXPECT_EQ(now && !now->isNull() ? ShrToUtf8(now->view().asText()) : "null", value) << ShrToUtf8(text);
    }
}

TEST(EditMask, KeepsItsCaretInsideWhateverIsPressed) {
    // The arrows stand in twice so that the caret moves more often and edits fall in the middle of
    // the text too.
    constexpr std::u16string_view kKeys = u"0123456789.,-+ap/<><>{}^_*|";
    // A fixed seed makes a failure repeatable, as long as the rows of kCases and their order stay
    // the same.
    std::mt19937 random(1);
    for (const Case& c : kCases) {
        // Only the settings of a row are used; its before and keys are not. The 1500 keys build on
        // one another, so the mask also passes through states that no table row reaches.
        const auto mask = ShrEditMask::create(c.settings, ShrRegion());
        for (int i = 0; i < 1500; ++i) {
            press(*mask, kKeys.substr(random() % kKeys.size(), 1));
            ASSERT_LE(mask->caret(), mask->text().size());
            // Whole numbers can be typed beyond what their type holds, so for these two types a
            // missing value is allowed.
            const bool isLimited = c.settings.type == longInteger || c.settings.type == unsignedLong;
            const bool isRefused = mask->valueText() == mask->text() + u'_';
            // Dates and times may be half typed, hence their exception. For the other types, an
            // entry without a value has to carry the "_" mark of a refusal.
            ASSERT_TRUE(mask->value() || isLimited || isRefused || rfIsDateTime(c.settings.type))
                << ShrToUtf8(mask->text());
        }
    }
}

} // namespace
