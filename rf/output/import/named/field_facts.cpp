/*
 * Finds out how a file writes its numbers and dates by reading its rows ahead of the import. The
 * first question to of, isNoValue or waysOf starts readAll, which opens the file anew and shows
 * its values to look, column by column. What the columns tell is then joined in m_all, with hints
 * from names, preamble and separator, and waysOf applies that to a single column. The answers are
 * kept, so fields must be complete before the first question. The functions at the top judge
 * single texts.
 */
#include "rf/output/import/named/field_facts.h"

#include "platform/locale.h"
#include "rf/data/patience.h"
#include "rf/output/import/named/book_sides.h"
#include "runtime/settings.h"
#include "runtime/text/characters.h"
#include "runtime/text/number_input.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <cmath>

ShrNumberReadings rfReadNumberOfFile(std::u16string_view text, bool isWhole, const ShrRegion& region) {
    if (const size_t dash = text.find(u'-'); !isWhole && dash != text.npos && std::ranges::none_of(text, ShrIsDigit)) {
        std::u16string zero(text); // "R$ -", as spreadsheets show it
        zero[dash] = u'0';
        return shrReadNumberInAnyWay(zero, region);
    }
    // A side that stands behind the amount becomes a sign before it: 12.50 that was taken is read
    // as -12.50. An unclear side gives no reading at all.
    const RFSideBehind side = rfSideBehind(text);
    if (!side.isClear)
        return {};
    std::u16string amount = (side.isTaken ? u"-" : u"") + std::u16string(side.amount);
    if (amount.starts_with(u"+ ")) // "+ $100.00"
        amount = ShrTrim(std::u16string_view(amount).substr(1));
    ShrNumberReadings readings = shrReadNumberInAnyWay(amount, region);
    // Both readings have a point before their fractions by now. For a whole number 1.25 is dropped
    // and 3.00 stays, and each reading is judged by itself, so one may remain where the other
    // goes.
    for (std::optional<std::u16string>* const number : {&readings.withPoint, &readings.withComma}) {
        const size_t point = *number ? (*number)->find(u'.') : std::u16string::npos;
        if (isWhole && point != std::u16string::npos &&
            (*number)->find_first_not_of(u'0', point + 1) != std::u16string::npos)
            number->reset();
    }
    return readings;
}

// Depends on the type: 0.00 is no date but a good number, 0000 may be midnight in a time, and for
// texts nothing counts as missing. A sign for a currency keeps "R$ -" from being nothing, so that
// it can be read as zero.
bool rfMeansNothing(std::u16string_view text, RFValueType type) {
    constexpr std::u16string_view kWords[] = {u"n/a", u"n.a.", u"k.A.", u"NAN"};
    const auto isNothing = [](char16_t c) { return c == u'0' || c == u'/' || c == u'.' || c == u'-'; };
    const bool isNoDay =
        type != RFValueType::time && text.size() > 1 && std::ranges::all_of(text, isNothing); // "0/0/00"
    const bool isNoYear = type != RFValueType::time && text.starts_with(u"0000-");            // as databases have it
    const auto isSign = [](char16_t c) { // "****" stands where a number was too long
        return !ShrIsAlphabetic(c) && !ShrIsDigit(c) && !shrIsCurrencySign(c) && c != u'*' && c != u'#';
    };
    const std::u16string_view word = ShrTrim(text);
    const bool isNone = (!word.empty() && std::ranges::all_of(word, isSign)) || // "-", "..."
                        std::ranges::count(kWords, word) > 0;
    return (rfIsNumeric(type) && isNone) || (rfIsDateTime(type) && (isNoDay || isNoYear || isNone));
}

bool rfHasCountry(const ShrRegion& region) {
    const auto isSet = [](std::u16string_view key) { return !ShrProfileGetString(u"intl", key).empty(); };
    return !region.language.empty() || !cvUserLanguage().empty() || isSet(u"sShortDate") || isSet(u"iDate");
}

// A text of digits is a moment only in a column of dates, with or without times; in a column of
// numbers it stays a number.
bool rfIsMoment(const RFNamedValue& value, RFValueType type) {
    return value.kind == RFNamedValue::Kind::moment ||
           (value.kind == RFNamedValue::Kind::text && (type == RFValueType::date || type == RFValueType::datetime) &&
            rfCountsSeconds(value.text));
}

// What cannot be parsed has size 0, which look counts neither as large nor as a share.
static double sizeOf(std::u16string_view number) {
    const std::optional<RFValue> value = RFValue::parse(number, RFValueType::number);
    return value ? std::fabs(value->view().number) : 0;
}

RFFieldFacts::RFFieldFacts(const ShrRegion& region, Opener openAgain)
    : orders(region, rfHasCountry(region)), m_region(region), m_openAgain(std::move(openAgain)) {}

// The reference stays valid, as m_values gets its size once, before the rows are read.
const RFFieldFacts::Values& RFFieldFacts::of(size_t field) {
    readAll();
    return m_values[field];
}

// Needs all rows that are looked at, since the word may show itself only in a later one. It then
// counts for every column, not just for the one where it stood.
bool RFFieldFacts::isNoValue(std::u16string_view word) {
    readAll();
    return m_wordsForNothing.contains(word);
}

// May stop early, when RFPatience has had enough rows, or at an error; what look has seen until
// then stays. An error in opening the file is not caught here.
std::unique_ptr<RFNamedRows> RFFieldFacts::readAgain(const std::function<void(const RFNamedRows&)>& look) const {
    std::unique_ptr<RFNamedRows> rows = m_openAgain();
    int count = 0;
    try {
        rows->read([&] {
            look(*rows);
            return RFPatience::goesOn(++count);
        });
    } catch (const RFUnreadableFile&) { // the import reports it when it gets there
    }
    return rows;
}

void RFFieldFacts::readAll() {
    if (!m_values.empty())
        return;
    m_values.resize(fields.size());
    const std::unique_ptr<RFNamedRows> file = readAgain([this](const RFNamedRows& rows) {
        // A row may have fewer values than there are fields, or more.
        for (size_t field = 0; field < std::min(fields.size(), rows.values.size()); ++field)
            look(m_values[field], rows.values[field], fields[field]);
    });
    // Columns of numbers and dates speak for the file themselves. The others are gathered apart
    // and only narrow the result, and those with isOther are passed over.
    RFFileWays beside = file->ways;
    for (size_t field = 0; field < fields.size(); ++field)
        if (rfIsNumeric(fields[field].type) || rfIsDateTime(fields[field].type))
            m_all.add(m_values[field]);
        else if (!m_values[field].isOther)
            beside.add(m_values[field]);
    m_all.narrow(beside);
    for (const std::u16string& name : file->names)
        m_all.narrow({.orders = rfOrdersNamed(name)});
    m_all.narrow({.orders = rfOrdersNamed(file->preamble)});
    // Spreadsheets put semicolons where a comma stands before fractions, and nobody there puts the month first.
    if (m_all.points == RFFileWays::kComma || file->separator == u';' ||
        std::ranges::any_of(file->names, rfIsInOtherLanguage))
        m_all.narrow({.orders = ~RFFileWays::kMonthFirst});
}

// Where a column has only dates like 03/04/2024, another one with 25/04/2024 can decide the order.
// The call of of comes first because it also fills m_all.
RFFileWays RFFieldFacts::waysOf(size_t field) {
    RFFileWays ways = of(field);
    ways.narrow(m_all);
    return ways;
}

void RFFieldFacts::look(Values& seen, const RFNamedValue& value, const RFFileField& target) {
    // 1700000000 lies below kLastSecond and counts as seconds, 1700000000000 above it as
    // milliseconds. As seconds, 1e11 would be past the year 5000.
    constexpr double kLastSecond = 1e11, kSecond = 1000, kDay = 24 * 60 * 60 * kSecond;
    const std::u16string_view text = value.text;
    const bool isMoment = rfIsMoment(value, target.type), isText = !isMoment && value.kind == RFNamedValue::Kind::text;
    m_isOfOtherRegion = m_isOfOtherRegion || rfIsOfOtherRegion(text, m_region);
    if (target.type == RFValueType::none && !text.empty() && !seen.hasWords) {
        const std::optional<bool> isTaken = rfIsTaken(text);
        (!isTaken ? seen.hasWords : *isTaken ? seen.hasTaken : seen.hasGiven) = true;
    }
    // Has to come before the reading, or an "n/a" among numbers would set hasWords.
    if (target.answer.leavesOut(ShrTrim(text)) || rfMeansNothing(text, target.type))
        return;
    if (value.kind == RFNamedValue::Kind::nullOrWord && (rfIsNumeric(target.type) || rfIsDateTime(target.type)))
        m_wordsForNothing.emplace(text);
    if (isMoment) {
        seen.hasLargeNumbers = seen.hasLargeNumbers || sizeOf(text) > 1;
        seen.hasMilliseconds = seen.hasMilliseconds || sizeOf(text) >= kLastSecond;
        // Both remainders take the number as milliseconds: 86400000 is a whole day, while 86401500
        // has a time and a fraction of a second.
        seen.hasFractions = seen.hasFractions || std::fmod(sizeOf(text), kSecond) != 0;
        seen.hasTimes = seen.hasTimes || std::fmod(sizeOf(text), kDay) != 0;
    }
    if (isText && rfIsNumeric(target.type)) {
        const ShrNumberReadings number = rfReadNumberOfFile(text, target.digitsKept == 0, m_region);
        const bool isNumber = number.withPoint || number.withComma;
        // 007 counts as a word too, since a number would lose its zeros; 0 and 0.5 do not.
        seen.hasWords |= (text.size() > 1 && text[0] == u'0' && ShrIsDigit(text[1])) || !(isNumber || text.empty());
        if (isNumber)
            seen.see(number);
        seen.hasBareNumbers = seen.hasBareNumbers || (isNumber && std::ranges::none_of(text, [](char16_t c) {
                                                          return ShrIsAlphabetic(c) || shrIsCurrencySign(c);
                                                      }));
        seen.hasBareAmounts = seen.hasBareAmounts || (isNumber && rfIsBareAmount(text));
        // Tells 15 from 0.15 where percentages have no sign. 0 and 1 decide nothing, and 15% is
        // clear by itself.
        if (isNumber && !(seen.hasLargeNumbers && seen.hasShares) && text.find(u'%') == text.npos) {
            const double size = sizeOf(number.withPoint ? *number.withPoint : *number.withComma);
            seen.hasLargeNumbers |= size > 1;
            seen.hasShares |= size > 0 && size < 1;
        }
    } else if (isText && rfIsDateTime(target.type)) {
        if (const ShrDateReadings day = orders.read(text, target.type != RFValueType::datetime);
            !day.orders().empty()) {
            seen.firstYear = std::min(seen.firstYear, day.in(day.orders().front())->year());
            return seen.see(day);
        }
        // For what is not read as a date: "Mar 5" and "3/05" count, but not "Mar 24" or "Jan 05",
        // whose end may be a year. A single digit does not count either, as tens is 1 then.
        const char16_t tens = text.size() > 1 ? text[text.size() - 2] : u'1';
        seen.hasShortDays |=
            !text.empty() && ShrIsDigit(text.back()) && (!ShrIsDigit(tens) || (tens == u'0' && ShrIsDigit(text[0])));
    } else if (isText && !seen.isOther) {
        lookBeside(seen, ShrTrim(text), target.type != RFValueType::none);
    }
}

// Texts, and what is left out. Some databases keep days as texts.
void RFFieldFacts::lookBeside(Values& seen, std::u16string_view text, bool isTaken) {
    if (text.empty() || rfMeansNothing(text, RFValueType::number))
        return;
    // Days are tried before numbers, so a text that could be both counts as a day. In a column
    // that is left out, only days in numbers are looked for.
    if (const std::optional<ShrDateReadings> day = rfDayInNumbers(text, orders))
        return seen.see(*day);
    if (const ShrDateReadings day = isTaken ? orders.read(text, true) : ShrDateReadings(); !day.orders().empty())
        return seen.see(day);
    seen.hasWords |= isTaken;
    if (const ShrNumberReadings number = rfReadNumberOfFile(text, false, m_region);
        number.withPoint || number.withComma)
        return seen.see(number);
    const RFFileWays::Orders ofZone = rfOrdersBeside(text);
    // One text that tells no order is enough to set isOther. It empties the orders as well, but
    // readAll passes over such a column, so this does not reach m_all.
    seen.isOther = ofZone.none();
    seen.orders &= ofZone;
}
