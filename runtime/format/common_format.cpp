/*
 * Finds one format for numbers that are shown together. add() notes their range, the smallest size
 * other than 0 and the decimals they need, and text() makes a pattern such as #,##0.00 from these,
 * so the numbers have to be added first.
 */
#include "runtime/format/common_format.h"

#include <algorithm>
#include <cmath>

void ShrCommonFormat::add(double number) {
    m_least = m_isEmpty ? number : std::min(m_least, number);
    m_most = m_isEmpty ? number : std::max(m_most, number);
    m_isEmpty = false;
    constexpr double kNothing = 1e-10;
    if (std::abs(number) > kNothing && (m_smallest == 0 || std::abs(number) < m_smallest))
        m_smallest = std::abs(number);
    constexpr double kNoise = 4e-15; // what adding up leaves in the last digits
    const auto isWhole = [](double scaled) {
        return std::abs(scaled - std::round(scaled)) < std::max(1e-6, std::abs(scaled) * kNoise);
    };
    // m_scale stays 10 to the power of m_decimals, and both only grow: 1.5 takes them to one
    // decimal, a later 2.25 to two, and a third stops at six.
    for (; m_decimals < kMostDecimals && !isWhole(number * m_scale); m_scale *= 10)
        ++m_decimals;
}

// Two digits of 0.00000042, which six decimals would not show. Beside large numbers, so little is left of a
// subtraction.
int ShrCommonFormat::decimalsOfSmallest() const {
    constexpr double kRest = 1e-13;
    if (m_smallest == 0 || m_smallest < std::max(-m_least, m_most) * kRest ||
        m_smallest >= std::pow(10, 1 - kMostDecimals))
        return 0;
    // For 0.00000042 the logarithm is about -6.4, which gives 7 + 1 = 8 decimals.
    return int(std::ceil(-std::log10(m_smallest))) + 1;
}

int ShrCommonFormat::decimals() const {
    return std::max(m_decimals, decimalsOfSmallest());
}

std::u16string ShrCommonFormat::text(bool isRounded) const {
    constexpr int kUsual = 2, kOfSmall = 4;
    const std::u16string whole = u"#,##0";
    if (decimals() == 0)
        return whole;
    int most = std::max(-m_least, m_most) < 1 ? kOfSmall : kUsual;
    // Here steps starts at 0.5 and grows to 5, so most becomes 4; the three decimals that the
    // numbers have then limit it to #,##0.000.
    for (double steps = (m_most - m_least) * 100; steps > 0.01 && steps < 10 && most < kOfSmall; steps *= 10)
        ++most; // 1.084 and 1.079 are not alike
    if (!isRounded && m_decimals < kMostDecimals)
        most = m_decimals;
    most = std::max({std::min(m_decimals, most), decimalsOfSmallest(), kUsual});
    return whole + u"." + std::u16string(size_t(most), u'0');
}
