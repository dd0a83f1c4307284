/*
 * Goes through the rows of a file once and gathers, field by field, which ways of reading its
 * numbers and dates remain possible. look() takes one value at a time: flags that start as true
 * are cleared by a value that contradicts them, and the others are set by a value that shows them.
 * When the rows are read, the constructor lets fields that are certain decide for those that are
 * still open. The functions for numbers and for words without a value also serve callers outside
 * the class.
 */
#include "rf/output/import/named/file_evidence.h"

#include "rf/data/patience.h"
#include "rf/output/import/named/book_sides.h"
#include "runtime/text/characters.h"
#include "runtime/text/number_input.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <cmath>

ShrNumberReadings rfReadNumberOfFile(std::u16string_view text, bool isWhole, const ShrRegion& region) {
    const auto isWord = [](char16_t c) { return ShrIsAlphabetic(c) || ShrIsDigit(c); };
    if (!isWhole && std::ranges::count(text, u'-') == 1 && std::ranges::none_of(text, isWord))
        return {.withPoint = u"0", .withComma = u"0"}; // "-" and "- €", as spreadsheets show it
    std::u16string amount(text);
    if (!rfTakeSideOfBook(amount))
        return {};
    // Only a plus without another sign behind it is dropped, so "+-5" stays as it is.
    if (amount.starts_with(u'+') && !rfHasSign(std::u16string_view(amount).substr(1))) // "+ $100.00"
        amount = ShrTrim(std::u16string_view(amount).substr(1));
    ShrNumberReadings readings = shrReadNumberInAnyWay(amount, region);
    for (std::optional<std::u16string>* const number : {&readings.withPoint, &readings.withComma}) {
        const size_t point = *number ? (*number)->find(u'.') : std::u16string::npos;
        // Both readings have a point before their fraction here. Of "1.234" and "1234" only the
        // second is left for whole numbers, while "5.00" stays, as its fraction is zero.
        if (isWhole && point != std::u16string::npos &&
            (*number)->find_first_not_of(u'0', point + 1) != std::u16string::npos)
            number->reset();
    }
    return readings;
}

// Empty text is not covered: the result is false for it. The words have to match in case, too.
bool rfMeansNothing(std::u16string_view text, RFValueType type) {
    constexpr std::u16string_view kWords[] = {u"n/a", u"n.a.", u"k.A.", u"NAN"};
    const auto isNothing = [](char16_t c) { return c == u'0' || c == u'/' || c == u'.' || c == u'-'; };
    // A single "0" is no such day, and for a time even "00" may be meant.
    const bool isNoDay =
        type != RFValueType::time && text.size() > 1 && std::ranges::all_of(text, isNothing); // "0/0/00"
    const bool isNoYear = type != RFValueType::time && text.starts_with(u"0000-");            // as databases have it
    // Currency signs are left out, so "- €" is not nothing but goes on to be read as a number,
    // zero.
    const auto isSign = [](char16_t c) { return !ShrIsAlphabetic(c) && !ShrIsDigit(c) && !shrIsCurrencySign(c); };
    const std::u16string_view word = ShrTrim(text);
    const bool isNone = (!word.empty() && std::ranges::all_of(word, isSign)) || // "-", "***"
                        std::ranges::count(kWords, word) > 0;
    return (rfIsNumeric(type) && isNone) || (rfIsDateTime(type) && (isNoDay || isNoYear || isNone));
}

// What cannot be parsed counts as 0, and so never passes a limit.
static double sizeOf(std::u16string_view number) {
    const std::optional<RFValue> value = RFValue::parse(number, RFValueType::number);
    return value ? std::fabs(value->view().number) : 0;
}

void RFFileEvidence::look(Field& seen, const RFNamedValue& value, const RFFileField& target,
                          const ShrDateOrders& orders, const ShrRegion& region) {
    constexpr double kLastSecond = 1e11;
    const std::u16string_view text = value.text;
    // Such values must not count as words or rule out a reading, so they leave before any flag is
    // touched.
    if (target.answer.leavesOut(ShrTrim(text)) || rfMeansNothing(text, target.type))
        return;
    const bool isMoment = value.kind == RFNamedValue::Kind::moment, isText = value.kind == RFNamedValue::Kind::text;
    if (value.kind == RFNamedValue::Kind::nullOrWord && !rfIsText(target.type))
        m_wordsForNothing.emplace(text);
    if (target.type == RFValueType::none && !text.empty()) {
        const std::optional<bool> isTaken = rfIsTaken(text);
        (!isTaken ? seen.hasWords : *isTaken ? seen.hasTaken : seen.hasGiven) = true;
    }
    if (isMoment && rfIsNumeric(target.type))
        seen.hasLargeNumbers = seen.hasLargeNumbers || sizeOf(text) > 1;
    // A count of 1,700,000,000 can be seconds, but 1,700,000,000,000 is over the limit and marks
    // the field as milliseconds.
    if (isMoment && rfIsDateTime(target.type))
        seen.hasMilliseconds = seen.hasMilliseconds || sizeOf(text) >= kLastSecond;
    if (isText && rfIsNumeric(target.type)) {
        const auto [withPoint, withComma, currency] = rfReadNumberOfFile(text, target.digitsKept == 0, region);
        const bool isNumber = withPoint || withComma;
        // "007" is marked as a code although it can be read as a number; "0.5" is not, as no digit
        // follows its zero.
        seen.hasWords |= (text.size() > 1 && text[0] == u'0' && ShrIsDigit(text[1])) || !(isNumber || text.empty());
        // A value that is no number at all says nothing about the sign, so it leaves both flags
        // alone.
        seen.hasPoint &= withPoint || !isNumber;
        seen.hasComma &= withComma || !isNumber;
        // "45%" proves nothing about size, as its sign already tells how it is meant.
        if (isNumber && !seen.hasLargeNumbers && text.find(u'%') == text.npos)
            seen.hasLargeNumbers = sizeOf(withPoint ? *withPoint : *withComma) > 1;
    }
    if (isText && rfIsDateTime(target.type)) {
        const ShrDateReadings readings = orders.read(text, target.type == RFValueType::date);
        const bool isDate = !readings.orders().empty();
        seen.hasWords |= !isDate;
        // A text of one character gets a digit as its tens, so that "5" alone is not taken for a
        // short day.
        const char16_t tens = text.size() > 1 ? text[text.size() - 2] : u'1';
        seen.hasShortDays |=
            !isDate && ShrIsDigit(text.back()) && (!ShrIsDigit(tens) || (tens == u'0' && ShrIsDigit(text[0])));
        // An order stays only while each date can be read in it; texts that are no dates do not
        // count against it.
        for (size_t order = 0; order < readings.size(); ++order)
            seen.orders[order] &= readings[order] || !isDate;
    }
}

RFFileEvidence::RFFileEvidence(RFNamedRows& rows, const RFFileFields& fields, const ShrDateOrders& orders,
                               const ShrRegion& region) {
    try {
        int count = 0;
        rows.read([&] {
            // A row may be shorter than the fields asked for, and then has no say about those it
            // lacks.
            for (const auto& [field, target] : fields)
                if (field < rows.values.size())
                    look(m_fields[field], rows.values[field], target, orders, region);
            // The count goes to RFPatience, whose answer is handed back to read().
            return RFPatience::goesOn(++count);
        });
    } catch (const RFUnreadableFile&) { // the import reports it when it gets there
    }
    // What was seen before an unreadable place is kept and used from here on.
    bool point = false, comma = false; // that some field has alone
    for (const auto& [number, field] : m_fields) {
        point |= field.hasPoint && !field.hasComma;
        comma |= field.hasComma && !field.hasPoint;
    }
    // Fields that prove opposite signs settle nothing, and neither does a lack of proof: point and
    // comma are equal then, and open fields stay open.
    for (auto& [number, field] : m_fields)
        if (field.hasPoint && field.hasComma && point != comma) {
            field.hasPoint = point;
            field.hasComma = comma;
        }
    // So does the order of day and month. Nobody who writes a comma before cents puts the month first.
    const auto isProven = [this](size_t one, size_t other) {
        // A field with 25/03 can only have the day first, which then also decides for another one
        // that has nothing but 03/04.
        return std::ranges::any_of(
            m_fields, [&](const auto& known) { return known.second.orders[one] && !known.second.orders[other]; });
    };
    constexpr auto kDay = size_t(ShrDateOrder::dayFirst), kMonth = size_t(ShrDateOrder::monthFirst);
    const bool isDayFirst = isProven(kDay, kMonth), isMonthFirst = isProven(kMonth, kDay);
    for (auto& [number, field] : m_fields)
        if (!field.orders[kDay] || !field.orders[kMonth])
            continue;
        else if (isDayFirst != isMonthFirst)
            field.orders[isDayFirst ? kMonth : kDay] = false;
        else if (!isDayFirst && comma && !point)
            field.orders[kMonth] = false;
}
