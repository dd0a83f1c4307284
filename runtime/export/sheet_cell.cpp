/*
 * Turns a value into the number and format of a spreadsheet cell, or into nothing when the caller
 * has to write a text. Numbers pass unchanged, dates become days counted from 30 December 1899,
 * and a time is a fraction of a day, added to the days if there is a date.
 */
#include "runtime/export/sheet_cell.h"

#include <algorithm>

std::optional<ShrCellNumber> ShrCellNumberOf(const RFValueView& value) {
    using enum ShrCellFormat;
    constexpr double kSecondsPerDay = 86400, kLastSecond = 86399.999; // rounded up, it would be the next day
    // 1 January 1900 is day 2 by this count, 28 February day 60.
    constexpr int64_t kFirstOfMarch1900 = 61;
    static const int64_t dayZero = RFDateTime::date(1899, 12, 30).dayNumber();
    if (rfIsNumeric(value.type))
        return ShrCellNumber{value.asNumber()};
    if (!rfIsDateTime(value.type))
        return std::nullopt;

    const RFDateTime& moment = value.dateTime;
    // A value of type date drops the time that its moment may carry.
    const bool hasTime = moment.hasTime() && value.type != RFValueType::date;
    const bool isExact = moment.microseconds != 0;
    const double seconds = moment.hour * 3600 + moment.minute * 60 + moment.second + moment.microseconds / 1e6;
    const double partOfDay = hasTime ? std::min(seconds, kLastSecond) / kSecondsPerDay : 0;
    if (!moment.hasDate() || value.type == RFValueType::time)
        return ShrCellNumber{partOfDay, isExact ? exactTime : time};
    const int64_t day = moment.dayNumber() - dayZero;
    if (day < kFirstOfMarch1900)
        return std::nullopt;
    return ShrCellNumber{double(day) + partOfDay, !hasTime ? date : isExact ? exactDateTime : dateTime};
}
