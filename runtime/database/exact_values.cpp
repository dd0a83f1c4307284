/*
 * Decides whether a column can store a value without changing it, judged by the column's type,
 * digits and scale. ShrDbHoldsExactly accepts null, sends dates and times to holdsMoment and
 * numbers to holdsNumber, and accepts the rest. ShrDbTakesAsText finds the numbers that go in as
 * text, with the same decimal test that holdsNumber uses. ShrDbIsWholeText looks for broken
 * surrogate pairs in UTF-16.
 */
#include "runtime/database/exact_values.h"

#include <cmath>

namespace {

constexpr double kNoise = 1e-15; // what calculations leave in the last digits of a number

bool survivesAsNumber(const RFDecimal& value) {
    return RFDecimal::fromDouble(value.toDouble()) == value;
}

bool survivesAsIntegerOrNumber(const RFDecimal& value) {
    return survivesAsNumber(value) || (value.truncated(0) == value && value.toInteger());
}

bool isNear(double stored, double number) {
    return std::fabs(stored - number) <= std::fabs(number) * kNoise;
}

bool holdsNumber(const ShrDbColumn& column, const RFValueView& value) {
    const bool isDecimal = value.type == RFValueType::decimal;
    const auto number = [&] { return value.type == RFValueType::real ? ShrDbWiden(value.real) : value.asNumber(); };
    switch (column.digits) {
    case ShrDbDigits::upToScale: {
        if (isDecimal)
            return value.decimal.scale() <= column.scale || value.decimal.rounded(column.scale) == value.decimal;
        // For scale 2, 0.30000000000000004 is less than 1e-16 away from 0.3 and passes, as 3e-16
        // is allowed. 0.305 fails.
        const RFDecimal digits = RFDecimal::fromDouble(number());
        return digits.isNull() || isNear(digits.rounded(column.scale).toDouble(), number());
    }
    case ShrDbDigits::single:
        // The limit lies about where rounding to float would give infinity. It is tested first, so
        // the cast never sees a larger number.
        return std::fabs(number()) <= double(FLT_MAX) * (1 + 0x1p-25) && isNear(ShrDbWiden(float(number())), number());
    case ShrDbDigits::twofold:
        return !isDecimal || survivesAsNumber(value.decimal);
    case ShrDbDigits::twofoldOrWhole:
        return !isDecimal || survivesAsIntegerOrNumber(value.decimal);
    default:
        return true;
    }
}

bool holdsMoment(const ShrDbColumn& column, const RFDateTime& moment) {
    if (column.digits != ShrDbDigits::upToScale || !moment.hasTime())
        return true;
    if (column.type == ShrDbType::date)
        return ShrDbIsMidnight(moment);
    // The smallest step in microseconds: scale 3 gives 1000, so 123000 passes and 123400 does not.
    int step = 1;
    for (int digit = column.scale; digit < 6; ++digit)
        step *= 10;
    return moment.microseconds <= 0 || moment.microseconds % step == 0;
}

} // namespace

bool ShrDbHoldsExactly(const ShrDbColumn& column, const RFValueView& value) {
    if (value.isNull())
        return true;
    if (rfIsDateTime(value.type))
        return holdsMoment(column, value.dateTime);
    return !rfIsNumeric(value.type) || holdsNumber(column, value);
}

bool ShrDbTakesAsText(const ShrDbColumn& column, const RFValueView& value) {
    if (value.isNull() || !rfIsNumeric(value.type))
        return false;
    return column.type == ShrDbType::looseText ||
           (column.type == ShrDbType::anything && column.digits == ShrDbDigits::all &&
            value.type == RFValueType::decimal && !survivesAsIntegerOrNumber(value.decimal));
}

bool ShrDbIsWholeText(std::u16string_view text) {
    for (size_t i = 0; i < text.size(); ++i) {
        if ((text[i] & 0xF800) != 0xD800)
            continue;
        // A low surrogate must not come first, and a high one needs a low one behind it. The index
        // moves on, so a pair is passed as one.
        if (text[i] >= 0xDC00 || ++i == text.size() || (text[i] & 0xFC00) != 0xDC00)
            return false;
    }
    return true;
}
