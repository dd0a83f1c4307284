/*
 * Builds the display format for a tick from the whole row of ticks, so that the labels of a linear
 * axis get the same decimals. The first number, the step and the largest size decide between the
 * exponent form and plain digits. Logarithmic axes have no even step, so there the number itself
 * stands in for all three.
 */
#include "rf/graph/render/scale/tick_format.h"

#include <algorithm>
#include <cmath>

namespace {

struct Numbers {
    double first, step, largest;
};

// On a logarithmic axis each number is written for itself.
Numbers numbersOf(const BGRAxisScale& scale, double own) {
    if (scale.isLogarithmic() || scale.ticks.size() < 2)
        return {own, own, own};
    auto numberAt = [&](size_t tick) { return scale.ticks[tick].value.view().number; };
    return {numberAt(0), numberAt(1) - numberAt(0), std::max(-numberAt(0), numberAt(scale.ticks.size() - 1))};
}

// The decimals that the first number and the step need. A step such as a third gets three digits.
int decimalsOf(const Numbers& numbers, int firstDigit) {
    int decimals = 0;
    auto isWhole = [&](double number) {
        const double scale = std::pow(10, decimals), scaled = number * scale;
        // The slack shrinks with the scaled step, so a tiny step is not taken for 0.
        return std::abs(scaled - std::round(scaled)) < 1e-3 * std::min(1., numbers.step * scale);
    };
    while ((!isWhole(numbers.step) || !isWhole(numbers.first)) && decimals < std::max(firstDigit, 1) + 2)
        decimals++;
    return decimals;
}

} // namespace

std::u16string zivFormatOfTick(const BGRAxisScale& scale, const BGRTickValue& tick, BGRAxisKind axis) {
    constexpr double kMostDigitsInFull = 1e15, kLastYear = 9999;
    constexpr int kMostDecimals = 6;
    const Numbers numbers = numbersOf(scale, tick.value.view().number);
    // A step of 0.05 gives 2, one of 20 gives -1. The small addend keeps exact powers of ten from
    // slipping down a digit.
    const int firstDigit = numbers.step > 0 ? -int(std::floor(std::log10(numbers.step) + 1e-9)) : 0; // behind the point
    if (numbers.largest >= kMostDigitsInFull || firstDigit > kMostDecimals)
        return u"0.0E+00;-0.0E+00;0";
    const bool mayBeYears = axis == BGRAxisKind::category && numbers.largest <= kLastYear;
    const int decimals = decimalsOf(numbers, firstDigit);
    // Steps of 0.25 from 0 give "#,##0.00". On a category axis 2020 is written without a
    // separator, as it may be a year.
    return (mayBeYears ? u"0" : u"#,##0") + (decimals > 0 ? u"." + std::u16string(size_t(decimals), u'0') : u"");
}
