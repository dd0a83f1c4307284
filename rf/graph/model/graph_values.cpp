/*
 * Brings texts, numbers, dates and times into the forms that charts store, and compares, hashes
 * and prints them. What is read from a text passes through zivValueOf, which makes null of all
 * that a chart cannot hold. Comparing and hashing expect values in these forms.
 */
#include "rf/graph/model/graph_values.h"

#include "rf/graph/model/display_definition.h"
#include "runtime/text/datetime_input.h"
#include "runtime/text/number_input.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <cmath>

namespace {

int signOf(int order) {
    return (order > 0) - (order < 0);
}

std::optional<RFDateTime> readDateTime(std::u16string_view text) {
    // Without a colon there can be no time. With one, both parts are tried first, and the time
    // alone only if no date was found.
    if (text.find(u':') == text.npos)
        return ShrDateTimeParse(text, ShrDateTimeKind::date, *ShrUserRegion());
    if (const auto both = ShrDateTimeParse(text, ShrDateTimeKind::dateTime, *ShrUserRegion()); both && both->hasDate())
        return both;
    return ShrDateTimeParse(text, ShrDateTimeKind::time);
}

constexpr int64_t kSecond = 1'000'000, kMinute = 60 * kSecond, kHour = 60 * kMinute, kDay = 24 * kHour;

} // namespace

RFValue zivValueOf(const RFDateTime& value) {
    // The month counts from 0 here, but from 1 in checkedDate.
    const bool isWrong =
        (value.hasDate() && !RFDateTime::checkedDate(value.year(), value.month + 1, value.day)) ||
        (value.hasTime() && !RFDateTime::checkedTime(value.hour, value.minute, value.second, value.microseconds));
    if (value.isNull() || isWrong)
        return {};
    return RFValueView::ofDateTime(value, !value.hasTime()   ? RFValueType::date
                                          : !value.hasDate() ? RFValueType::time
                                                             : RFValueType::datetime);
}

RFValue zivValueOf(const RFValueView& value) {
    if (value.isNull())
        return {};
    if (rfIsText(value.type))
        return RFValueView::ofText(value.text);
    // A part that the type does not name is dropped before the check, so a wrong time cannot spoil
    // a pure date.
    if (rfIsDateTime(value.type))
        return zivValueOf(value.type == RFValueType::date   ? value.dateTime.dateOnly()
                          : value.type == RFValueType::time ? value.dateTime.timeOnly()
                                                            : value.dateTime);
    const double number = value.asNumber();
    return std::isfinite(number) && number != kNullNumber ? RFValueView::ofNumber(number) : RFValueView();
}

std::optional<RFValue> zivValueFromText(std::u16string_view text, RFValueType type) {
    // With no type given, dates are tried before numbers and numbers before plain text, so a text
    // that reads as both becomes a date.
    const bool isOpen = type == RFValueType::none;
    if (isOpen || rfIsDateTime(type)) {
        if (const auto dateTime = readDateTime(text))
            return zivValueOf(*dateTime);
        if (!isOpen)
            return std::nullopt;
    }
    if (isOpen || type == RFValueType::number) {
        if (const auto number = ShrParseDouble(text))
            return zivValueOf(RFValueView::ofNumber(*number));
        if (!isOpen)
            return std::nullopt;
    }
    return RFValueView::ofText(text);
}

int zivCompareValues(const RFValueView& a, const RFValueView& b) {
    if (rfIsDateTime(a.type) && rfIsDateTime(b.type)) {
        const RFDateTime &x = a.dateTime, &y = b.dateTime;
        // The day decides first. A date and a date with a time on that same day give 0, since only
        // the day is in both.
        if (const int order = x.hasDate() && y.hasDate() ? RFDateTime::compareDates(x, y) : 0)
            return signOf(order);
        return x.hasTime() && y.hasTime() ? signOf(RFDateTime::compareTimes(x, y)) : 0;
    }
    // This is -1 in either order, and also for two nulls, so it says "not equal" rather than
    // "less".
    if (a.type != b.type || a.isNull() || b.isNull())
        return -1;
    return a.type == RFValueType::string ? signOf(a.text.compare(b.text))
                                         : (a.number > b.number) - (a.number < b.number);
}

size_t zivHashValue(const RFValueView& value) {
    if (value.isNull())
        return 0;
    if (rfIsText(value.type))
        return std::hash<std::u16string_view>()(value.text);
    if (!rfIsDateTime(value.type))
        return std::hash<double>()(value.asNumber());
    const RFDateTime& at = value.dateTime;
    // Months count as 31 days each, so that no two days share a number: 31 January adds 31 and 1
    // February 32.
    const int64_t day = at.hasDate() ? (at.yearSince1900 * 12 + at.month) * 31 + at.day : 0;
    return size_t(day * kDay +
                  (at.hasTime() ? at.hour * kHour + at.minute * kMinute + at.second * kSecond + at.microseconds : 0));
}

// The number is left as it was unless the result is 0.
int zivParseNumberText(double& number, std::u16string_view text) {
    if (const auto read = ShrParseDouble(text); read && std::isfinite(*read)) {
        number = *read;
        return 0;
    }
    // Asked before the search below, because the first digits of a number that is too large would
    // read as a number themselves and give -2.
    if (ShrNumberTextStrip(text))
        return -3;
    // A sign and a point may stand before the first digit.
    text = ShrTrim(text);
    // Three characters are enough: "-.5x" is recognised by "-.5" and "12 apples" by "1", while
    // "abc" gives -1.
    for (size_t length = 1; length <= std::min<size_t>(text.size(), 3); length++)
        if (ShrParseDouble(text.substr(0, length)))
            return -2;
    return -1;
}

std::u16string zivFormatNumberDefault(double number) {
    return QMCPPDISPLAYDEF().Format(RFValueView::ofNumber(number)).text;
}
