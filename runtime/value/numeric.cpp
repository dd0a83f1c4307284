#include "runtime/value/numeric.h"

#include "runtime/value/number_text.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <functional>

namespace {

// Digits of a decimal behind the point that count. Those behind them are where divisions were cut off.
constexpr int kPlaces = 18;
// How far apart two doubles may be and still be the same, for a number up to 1.
constexpr double kTolerance = 1e-15;
constexpr double kFirstWithTwin = 0x1p53; // whole numbers from here on are the same as their neighbours

// A decimal has no room for the digits of numbers that are smaller: as doubles they keep theirs.
bool isTooSmall(const RFDecimal& decimal) {
    constexpr double kLeast = 1e-12;
    return decimal.isZero() || (decimal.scale() > kPlaces && std::fabs(decimal.toDouble()) < kLeast);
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
    const double size = std::max({1.0, std::fabs(a), std::fabs(b)});
    return size < kFirstWithTwin && std::fabs(a - b) <= size * kTolerance;
}

} // namespace

RFNumeric RFNumeric::of(double number) {
    if (std::fabs(number) < kFirstWithTwin && number == double(int64_t(number)))
        return RFDecimal::fromInteger(int64_t(number));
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
    if (value.type == RFValueType::number)
        return of(value.number);
    if (value.type != RFValueType::real)
        return value.asDecimal();
    // The digits that it shows, not those of the nearest double.
    char text[kNumberTextSize];
    const char* end = std::to_chars(text, std::end(text), value.real).ptr;
    const RFDecimal shown = RFDecimal::fromText(std::string_view(text, size_t(end - text)));
    return shown.isNull() ? of(double(value.real)) : RFNumeric(shown);
}

RFNumeric RFNumeric::ofText(std::u16string_view text) {
    const RFDecimal decimal = RFDecimal::fromText(text);
    if (decimal.isNull() || isTooSmall(decimal))
        return of(rfReadNumber(text).value_or(kNullNumber));
    return decimal;
}

RFValueView RFNumeric::view() const {
    return isExact() ? RFValueView::ofDecimal(m_decimal) : RFValueView::ofNumber(m_number);
}

RFNumeric RFNumeric::settled() const {
    if (isExact())
        return m_decimal.rounded(kPlaces);
    const double whole = std::round(m_number);
    return !isNull() && areClose(whole, m_number) ? of(whole) : *this;
}

RFNumeric operator+(const RFNumeric& a, const RFNumeric& b) {
    return calculate(a, b, std::plus<RFDecimal>(), std::plus<double>());
}

RFNumeric operator*(const RFNumeric& a, const RFNumeric& b) {
    return calculateSmall(a, b, std::multiplies<RFDecimal>(), std::multiplies<double>());
}

RFNumeric operator/(const RFNumeric& a, const RFNumeric& b) {
    return calculateSmall(a, b, std::divides<RFDecimal>(), std::divides<double>());
}

RFNumeric RFNumeric::remainder(const RFNumeric& a, const RFNumeric& b) {
    return calculate(a, b, RFDecimal::remainder, [](double x, double y) { return std::fmod(x, y); });
}

int RFNumeric::compareAllDigits(const RFNumeric& a, const RFNumeric& b) {
    if (a.isExact() && b.isExact())
        return RFDecimal::compare(a.m_decimal, b.m_decimal);
    if (a.isNull() || b.isNull())
        return int(b.isNull()) - int(a.isNull());
    const double x = a.toDouble(), y = b.toDouble();
    return x == y ? int(a.isExact()) - int(b.isExact()) : x < y ? -1 : 1;
}

int RFNumeric::compare(const RFNumeric& a, const RFNumeric& b) {
    if (a.isNull() || b.isNull())
        return int(b.isNull()) - int(a.isNull());
    if (a.isExact() && b.isExact())
        return RFDecimal::compare(a.m_decimal.rounded(kPlaces), b.m_decimal.rounded(kPlaces));
    const double x = a.toDouble(), y = b.toDouble();
    return x == y || areClose(x, y) ? 0 : x < y ? -1 : 1;
}
