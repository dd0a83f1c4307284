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
    if (text.find(u':') == text.npos)
        return ShrDateTimeParse(text, ShrDateTimeKind::date);
    if (const auto both = ShrDateTimeParse(text, ShrDateTimeKind::dateTime); both && both->hasDate())
        return both;
    return ShrDateTimeParse(text, ShrDateTimeKind::time);
}

int64_t floorDivide(int64_t a, int64_t b) {
    return a / b - (a % b < 0);
}

std::optional<RFDateTime> addMonths(const RFDateTime& value, int64_t months) {
    const int64_t month = int64_t(value.year()) * 12 + value.month + months;
    if (month < 12 || month >= 12 * 10'000)
        return std::nullopt;
    for (int day = value.day; day > 0; day--)
        if (const auto date = RFDateTime::checkedDate(int(month / 12), int(month % 12) + 1, day))
            return date->withTimeOf(value);
    return std::nullopt;
}

std::optional<RFDateTime> addDays(const RFDateTime& value, int64_t days) {
    const RFDateTime date = RFDateTime::fromDayNumber(value.dayNumber() + days);
    return date.hasDate() ? std::optional(date.withTimeOf(value)) : std::nullopt;
}

constexpr int64_t kSecond = 1'000'000, kMinute = 60 * kSecond, kHour = 60 * kMinute, kDay = 24 * kHour;

std::optional<RFDateTime> addMicroseconds(RFDateTime value, int64_t amount) {
    constexpr int kLastHour = 128;
    value = value.withMidnight();
    int64_t time = value.hour * kHour + value.minute * kMinute + value.second * kSecond + value.microseconds + amount;
    const int64_t days = value.hasDate() ? floorDivide(time, kDay) : 0;
    time -= days * kDay;
    if (time < 0 || time / kHour > kLastHour)
        return std::nullopt;
    value.hour = uint8_t(time / kHour);
    value.minute = uint8_t(time / kMinute % 60);
    value.second = uint8_t(time / kSecond % 60);
    value.microseconds = int32_t(time % kSecond);
    return value.hasDate() ? addDays(value, days) : value;
}

} // namespace

RFValue zivValueOf(const RFDateTime& value) {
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
    if (rfIsDateTime(value.type))
        return zivValueOf(value.type == RFValueType::date   ? value.dateTime.dateOnly()
                          : value.type == RFValueType::time ? value.dateTime.timeOnly()
                                                            : value.dateTime);
    const double number = value.asNumber();
    return std::isfinite(number) && number != kNullNumber ? RFValueView::ofNumber(number) : RFValueView();
}

std::optional<RFValue> zivValueFromText(std::u16string_view text, RFValueType type) {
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
        if (const int order = x.hasDate() && y.hasDate() ? RFDateTime::compareDates(x, y) : 0)
            return signOf(order);
        return x.hasTime() && y.hasTime() ? signOf(RFDateTime::compareTimes(x, y)) : 0;
    }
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
    const int64_t day = at.hasDate() ? (at.yearSince1900 * 12 + at.month) * 31 + at.day : 0;
    return size_t(day * kDay +
                  (at.hasTime() ? at.hour * kHour + at.minute * kMinute + at.second * kSecond + at.microseconds : 0));
}

std::optional<RFDateTime> zivAddToDateTime(const RFDateTime& value, BGRUnit unit, int64_t amount) {
    constexpr int64_t kLengths[] = {366 * kDay, 31 * kDay, kDay, kHour, kMinute, kSecond, 1};
    constexpr int64_t kWholeCalendar = 11'000 * kLengths[0];
    if (value.isNull() || unit < BGRUnit::years || unit > BGRUnit::microseconds)
        return std::nullopt;
    const int64_t length = kLengths[int(unit) - int(BGRUnit::years)];
    if (amount > kWholeCalendar / length || amount < -kWholeCalendar / length)
        return std::nullopt;
    if (unit > BGRUnit::days)
        return addMicroseconds(value, amount * length);
    if (!value.hasDate())
        return std::nullopt;
    return unit == BGRUnit::days ? addDays(value, amount)
                                 : addMonths(value, unit == BGRUnit::years ? 12 * amount : amount);
}

int zivParseNumberText(double& number, std::u16string_view text) {
    if (const auto read = ShrParseDouble(text); read && std::isfinite(*read)) {
        number = *read;
        return 0;
    }
    if (ShrNumberTextStrip(text))
        return -3;
    // A sign and a point may stand before the first digit.
    text = ShrTrim(text);
    for (size_t length = 1; length <= std::min<size_t>(text.size(), 3); length++)
        if (ShrParseDouble(text.substr(0, length)))
            return -2;
    return -1;
}

std::u16string zivFormatNumberDefault(double number) {
    return QMCPPDISPLAYDEF().Format(RFValueView::ofNumber(number)).text;
}
