/*
 * Calculates with numbers in three forms: units in an int64_t with up to 18 places, a decimal, or
 * a double. Sums, products and quotients use decimals while both operands are exact and fall back
 * to doubles when the decimal result is null. The factories and the decimal constructor bring a
 * result back to the small form where it fits. Of the two comparisons, one forgives what
 * calculations leave behind and the other, for sorting, does not.
 */
#include "runtime/value/numeric.h"

#include "runtime/value/number_text.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <functional>

namespace {

// How far apart two doubles may be and still be the same, for a number up to 1.
constexpr double kTolerance = 1e-15;
constexpr double kFirstWithTwin = 0x1p53; // whole numbers from here on are the same as their neighbours

// 10^0 to 10^18, the last power of ten that int64_t holds. Small numbers have at most 18 places,
// so their places stay within the table.
constexpr auto kPowers = [] {
    std::array<int64_t, 19> powers{1};
    for (size_t i = 1; i < powers.size(); ++i)
        powers[i] = powers[i - 1] * 10;
    return powers;
}();

// Gives the units of two small numbers the same places. False when there is no room for them.
bool align(int64_t& units, int places, int64_t& others, int otherPlaces) {
    // The number with fewer places is scaled up: for 1.5 and 0.25, 15 units become 150. An
    // overflow leaves a wrapped value behind, so callers hand in copies.
    int64_t& coarse = places < otherPlaces ? units : others;
    return !__builtin_mul_overflow(coarse, kPowers[size_t(std::abs(places - otherPlaces))], &coarse);
}

// A decimal has no room for the digits of numbers that are smaller: as doubles they keep theirs.
bool isTooSmall(const RFDecimal& decimal) {
    constexpr int64_t kEnoughDigits = 1'000'000'000'000'000;
    constexpr int kFewPlaces = 18;
    const std::optional<int64_t> units = decimal.units();
    // Zero counts as too small because a tiny result may have been cut down to it. A true zero
    // loses nothing: RFNumeric::of makes the double 0 an exact integer again.
    return decimal.isZero() || (decimal.scale() > kFewPlaces && units && std::abs(*units) < kEnoughDigits);
}

template <typename Exact, typename Double>
RFNumeric calculate(const RFNumeric& a, const RFNumeric& b, Exact exact, Double approximate) {
    if (a.isNull() || b.isNull())
        return {};
    if (a.isExact() && b.isExact())
        if (const RFDecimal result = exact(a.toDecimal(), b.toDecimal()); !result.isNull())
            return result;
    return RFNumeric::of(approximate(a.toDouble(), b.toDouble()));
}

// Products and quotients may come out much smaller than what they are made of.
template <typename Exact, typename Double>
RFNumeric calculateSmall(const RFNumeric& a, const RFNumeric& b, Exact exact, Double approximate) {
    const RFNumeric result = calculate(a, b, exact, approximate);
    return result.isExact() && isTooSmall(result.toDecimal()) ? RFNumeric::of(approximate(a.toDouble(), b.toDouble()))
                                                              : result;
}

bool areClose(double a, double b) {
    // The size is at least 1, so the tolerance is 1e-15 for small numbers and grows with larger
    // ones: 0.30000000000000004 and 0.3 are close.
    const double size = std::max({1.0, std::fabs(a), std::fabs(b)});
    return size < kFirstWithTwin && std::fabs(a - b) <= size * kTolerance;
}

// Where two numbers are the same, nothing is left between them.
double sum(double a, double b) {
    // Unlike in areClose, the tolerance shrinks with the operands below 1, so 1e-20 + 1e-20 is not
    // taken for nothing.
    return std::fabs(a + b) <= std::max(std::fabs(a), std::fabs(b)) * kTolerance ? 0 : a + b;
}

} // namespace

RFNumeric::RFNumeric(const RFDecimal& decimal) : m_kind(Kind::decimal), m_decimal(decimal) {
    if (decimal.isNull()) {
        *this = RFNumeric();
    } else if (const std::optional<int64_t> units = decimal.units(); units && decimal.scale() <= kPlaces) {
        *this = RFNumeric(*units, uint8_t(decimal.scale()));
    }
}

RFNumeric RFNumeric::of(double number) {
    // The size is checked first, as converting NaN or a double too large for int64_t is undefined.
    // 3.0 becomes the exact 3, while 0.5 stays a double.
    if (std::fabs(number) < kFirstWithTwin && number == double(int64_t(number)))
        return ofInteger(int64_t(number));
    RFNumeric numeric;
    if (number == kNullNumber || !std::isfinite(number))
        return numeric;
    numeric.m_kind = Kind::approximate;
    numeric.m_number = number;
    return numeric;
}

RFNumeric RFNumeric::of(const RFValueView& value) {
    if (value.isNull())
        return {};
    switch (value.type) {
    case RFValueType::number:
        return of(value.number);
    case RFValueType::longInteger:
        return ofInteger(value.longInteger);
    case RFValueType::unsignedLong:
        return ofInteger(value.unsignedLong);
    case RFValueType::decimal:
        return value.decimal;
    case RFValueType::real:
        break;
    default:
        return {};
    }
    // The digits that it shows, not those of the nearest double.
    char text[kNumberTextSize];
    // The shortest digits that read back as the same float: 9.2f becomes 92 units with one place.
    const char* end = std::to_chars(text, std::end(text), value.real).ptr;
    const RFDecimal shown = RFDecimal::fromText(std::string_view(text, size_t(end - text)));
    return shown.isNull() ? of(double(value.real)) : RFNumeric(shown);
}

RFNumeric RFNumeric::ofText(std::u16string_view text) {
    const RFDecimal decimal = RFDecimal::fromText(text);
    // A plain zero takes this way too and comes back as the exact integer 0. A text too small for
    // a decimal keeps its digits as a double.
    if (decimal.isNull() || isTooSmall(decimal))
        return of(rfReadNumber(text).value_or(kNullNumber));
    return decimal;
}

bool RFNumeric::isNegative() const {
    return m_kind == Kind::small ? m_units < 0 : m_kind == Kind::decimal ? m_decimal.isNegative() : m_number < 0;
}

double RFNumeric::toDouble() const {
    if (m_kind == Kind::small && std::abs(m_units) < int64_t(kFirstWithTwin))
        return double(m_units) / double(kPowers[m_places]); // both are exact, so one division rounds correctly
    return isExact() ? toDecimal().toDouble() : m_number;
}

RFDecimal RFNumeric::toDecimal() const {
    return m_kind == Kind::small     ? RFDecimal::fromInteger(m_units, m_places)
           : m_kind == Kind::decimal ? m_decimal
                                     : RFDecimal::fromDouble(m_number);
}

RFValueView RFNumeric::view() const {
    return isExact() ? RFValueView::ofDecimal(toDecimal()) : RFValueView::ofNumber(m_number);
}

RFNumeric RFNumeric::settled() const {
    if (m_kind == Kind::decimal)
        return m_decimal.rounded(kPlaces);
    // 2.9999999999999996 becomes the exact 3. Small numbers end at the 18th place anyway and
    // return unchanged.
    const bool isWhole = m_kind == Kind::approximate && areClose(std::round(m_number), m_number);
    return isWhole ? of(std::round(m_number)) : *this;
}

RFNumeric RFNumeric::negated() const {
    // INT64_MIN has no positive counterpart in int64_t, so it is negated as a decimal.
    if (m_kind == Kind::small && m_units != INT64_MIN)
        return {-m_units, m_places};
    return isExact() ? RFNumeric(toDecimal().negated()) : of(-m_number);
}

RFNumeric RFNumeric::add(const RFNumeric& a, const RFNumeric& b) {
    if (a.m_kind == Kind::small && b.m_kind == Kind::small) {
        // Scaling works on copies, so the operands are still whole for the decimals if it fails.
        // 1.5 + 0.25 is 150 + 25, which gives 175 with two places.
        int64_t x = a.m_units, y = b.m_units, sum = 0;
        if (align(x, a.m_places, y, b.m_places) && !__builtin_add_overflow(x, y, &sum))
            return {sum, std::max(a.m_places, b.m_places)};
    }
    return calculate(a, b, std::plus<RFDecimal>(), sum);
}

RFNumeric RFNumeric::multiply(const RFNumeric& a, const RFNumeric& b) {
    return calculateSmall(a, b, std::multiplies<RFDecimal>(), std::multiplies<double>());
}

RFNumeric operator/(const RFNumeric& a, const RFNumeric& b) {
    return calculateSmall(a, b, std::divides<RFDecimal>(), std::divides<double>());
}

// By the digits that doubles show: 1.15 goes 1073 times into 1234.565, and 0.615 is left.
RFNumeric RFNumeric::remainder(const RFNumeric& a, const RFNumeric& b) {
    if (a.isNull() || b.isNull())
        return {};
    const RFDecimal rest = RFDecimal::remainder(a.toDecimal(), b.toDecimal());
    return rest.isNull() ? of(std::fmod(a.toDouble(), b.toDouble())) : RFNumeric(rest);
}

// No tolerance here, because sorting needs a consistent order: with one, a could equal b and b
// equal c while a is less than c.
int RFNumeric::compareAllDigits(const RFNumeric& a, const RFNumeric& b) {
    if (a.isNull() || b.isNull())
        return int(b.isNull()) - int(a.isNull());
    if (a.isLike(b))
        return compare(a, b);
    if (a.isExact() && b.isExact())
        return RFDecimal::compare(a.toDecimal(), b.toDecimal());
    const double x = a.toDouble(), y = b.toDouble();
    // Of two equal doubles, the one from an exact number sorts behind the approximate one.
    return x == y ? int(a.isExact()) - int(b.isExact()) : x < y ? -1 : 1;
}

int RFNumeric::compareAny(const RFNumeric& a, const RFNumeric& b) {
    if (a.isNull() || b.isNull())
        return int(b.isNull()) - int(a.isNull());
    if (a.m_kind == Kind::small && b.m_kind == Kind::small) {
        int64_t x = a.m_units, y = b.m_units;
        // Small numbers have no digits behind the 18th place, so nothing needs rounding. If
        // scaling overflows, the decimals below decide.
        if (align(x, a.m_places, y, b.m_places))
            return (x > y) - (x < y);
    }
    if (a.isExact() && b.isExact())
        return RFDecimal::compare(a.settled().toDecimal(), b.settled().toDecimal());
    const double x = a.toDouble(), y = b.toDouble();
    // The plain equality also serves numbers from 2^53 on, for which areClose is false.
    return x == y || areClose(x, y) ? 0 : x < y ? -1 : 1;
}
