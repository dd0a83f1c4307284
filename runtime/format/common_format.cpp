#include "runtime/format/common_format.h"

#include <algorithm>
#include <cmath>

void ShrCommonFormat::add(double number) {
    m_isEmpty = false;
    m_widest = std::max(m_widest, std::abs(number));
    constexpr double kNoise = 4e-15; // what adding up leaves in the last digits
    const auto isWhole = [](double scaled) {
        return std::abs(scaled - std::round(scaled)) < std::max(1e-6, std::abs(scaled) * kNoise);
    };
    for (; m_decimals < kMostDecimals && !isWhole(number * m_scale); m_scale *= 10)
        ++m_decimals;
}

std::u16string ShrCommonFormat::text(bool isRounded) const {
    constexpr int kUsual = 2, kOfSmall = 4;
    const std::u16string whole = u"#,##0";
    if (m_decimals == 0)
        return whole;
    const int most = !isRounded && m_decimals < kMostDecimals ? m_decimals : m_widest < 1 ? kOfSmall : kUsual;
    return whole + u"." + std::u16string(size_t(std::max(std::min(m_decimals, most), kUsual)), u'0');
}
