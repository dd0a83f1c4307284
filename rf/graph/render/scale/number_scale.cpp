// Axes of numbers, linear or logarithmic. Ranges and steps are in the units of the scale: on a logarithmic axis they
// are exponents.
#include "rf/graph/render/scale/axis_scale.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <numbers>

namespace {

using Wide = long double; // the span between two doubles may be no double

constexpr double kLargest = 1.79e308; // a little more would be null

double narrowed(Wide number) {
    return double(std::clamp<Wide>(number, -kLargest, kLargest));
}

// Takes away what adding up steps leaves behind. Large numbers have no such places, and small ones nothing else.
double toSevenDecimals(Wide number) {
    constexpr Wide kPlaces = 1e7;
    const bool hasThem = std::abs(number) < 1e9 && std::abs(number) >= 0.99 / kPlaces;
    return narrowed(hasThem ? std::floor((number + 1e-12) * kPlaces + 0.5) / kPlaces : number);
}

// What the ends of an automatic range are multiples of.
Wide roundingUnit(Wide span, BGRScale scale) {
    if (scale == BGRScale::log10 || !(span > 0))
        return 1;
    char digits[32] = {};
    std::to_chars(digits, digits + sizeof digits - 1, toSevenDecimals(span), std::chars_format::scientific);
    const int first = digits[0] - '0', point = std::atoi(std::ranges::find(digits, 'e') + 1) + 1;
    const Wide unit = std::pow(Wide(10), point >= 1 ? point - 1 : std::min(point + 1, 0));
    if (scale == BGRScale::logE || first > 3)
        return unit;
    return unit / (point >= 1 || first == 3 ? 2 : first == 2 ? 5 : 10);
}

int automaticDivisions(Wide units) {
    constexpr int kMost = 7, kFactors[] = {2, 3, 5, 7};
    int count = int(std::clamp<Wide>(units + 0.5, 0, 1e9));
    if (count == 1)
        return 4;
    while (count > kMost) {
        const auto factor = std::ranges::find_if(kFactors, [&](int candidate) { return count % candidate == 0; });
        count = factor == std::end(kFactors) ? 5 : count / *factor;
    }
    return count;
}

class NumberScale final : public BGRAxisScale {
public:
    NumberScale(BGRAXIS& axis, double lowest, double highest) : m_scale(axis.scale) {
        m_low = ToScale(axis.autoScale ? lowest : axis.minimum);
        m_high = ToScale(axis.autoScale ? highest : axis.maximum);
        const Wide unit = axis.autoScale ? roundOutwards(axis.roundTo) : roundingUnit(m_high - m_low, m_scale);
        const int wanted = int16_t(axis.majorDivisions);
        divisions = wanted > 0 ? wanted : automaticDivisions((m_high - m_low) / unit);
        m_step = (m_high - m_low) / (divisions > 0 ? divisions : 5);
        if (axis.autoScale && m_low < 0 && m_high > 0)
            putOriginOnDivision();
        m_low = std::max(m_low, isLogarithmic() ? ToScale(1 / kLargest) : -kLargest);
        m_high = std::min(m_high, ToScale(kLargest));
        if (axis.autoScale) {
            axis.minimum = narrowed(FromScale(m_low));
            axis.maximum = narrowed(FromScale(m_high));
        }
        listTicks();
    }

    double shareOf(const RFValueView& value) const override {
        if (value.type != RFValueType::number || value.isNull() || !(m_high > m_low))
            return 0;
        if (isLogarithmic() && value.number <= 0)
            return originShare().value_or(0);
        return shareInScale(ToScale(value.number));
    }

    std::optional<double> originShare() const override {
        return m_low <= 0 && m_high >= 0 && m_high > m_low ? std::optional(shareInScale(0)) : std::nullopt;
    }

    bool isBelowOrigin() const override { return !isLogarithmic() && m_high < 0; }

private:
    bool isLogarithmic() const { return m_scale == BGRScale::log10 || m_scale == BGRScale::logE; }
    double shareInScale(Wide at) const { return double((std::clamp(at, m_low, m_high) - m_low) / (m_high - m_low)); }

    Wide ToScale(double number) const {
        if (!isLogarithmic())
            return narrowed(number);
        return number <= 0 ? 0 : m_scale == BGRScale::log10 ? std::log10(narrowed(number)) : std::log(narrowed(number));
    }

    Wide FromScale(Wide at) const {
        return !isLogarithmic() ? at : std::pow(m_scale == BGRScale::log10 ? 10 : std::numbers::e_v<Wide>, at);
    }

    // Takes the origin into the range, and gives the unit that its ends are multiples of now.
    Wide roundOutwards(double roundTo) {
        constexpr Wide kAlmostOne = 0.99999;
        m_low = std::min<Wide>(m_low, 0);
        m_high = std::max<Wide>(m_high, 0);
        if (m_low == m_high)
            m_high = isLogarithmic() ? 1 : 10;
        const Wide span = m_high - m_low, wanted = ToScale(roundTo) == 0 ? roundTo : ToScale(roundTo);
        const bool isUsable = std::isfinite(roundTo) && wanted > 0 && span / wanted <= kMostDivisions;
        const Wide unit = isUsable ? wanted : roundingUnit(span, m_scale);
        m_high = std::trunc(m_high / unit + kAlmostOne) * unit;
        m_low = std::trunc(m_low / unit - kAlmostOne) * unit + 0; // not -0
        if (m_low == m_high)
            m_high = ToScale(100);
        return unit;
    }

    void putOriginOnDivision() {
        divisions = std::max(divisions, 2);
        const double share = double(m_high / (m_high - m_low) * divisions);
        const int above = std::clamp(int(share + 0.5), 1, divisions - 1), below = divisions - above;
        m_step = std::max(m_high / above, -m_low / below);
        m_high = above * m_step;
        m_low = -below * m_step;
    }

    // From the origin both ways, or else from the end that is nearest to it. Logarithmic axes count from their minimum.
    void listTicks() {
        constexpr Wide kSlack = 1e-5;
        if (!(m_step > 0) || !(m_high > m_low))
            return;
        const Wide start = isLogarithmic() ? m_low : std::clamp<Wide>(0, m_low, m_high);
        const int first = -int((start - m_low) / m_step + kSlack), last = int((m_high - start) / m_step + kSlack);
        const bool isFine = !isLogarithmic() && m_step < 1e-7;
        for (int steps = first; steps <= last; steps++) {
            const Wide at = start + steps * m_step;
            const double value = isFine ? narrowed(at) : toSevenDecimals(FromScale(at));
            ticks.push_back({RFValueView::ofNumber(value), shareInScale(at), steps});
        }
    }

    const BGRScale m_scale;
    Wide m_low = 0, m_high = 0, m_step = 0;
};

double numberOf(const RFValue* value) {
    return value && value->type() == RFValueType::number && !value->isNull() ? value->view().number : 0;
}

} // namespace

std::unique_ptr<BGRAxisScale> zivScaleNumbers(BGRAXIS& axis, const RFValue* lowest, const RFValue* highest) {
    return std::make_unique<NumberScale>(axis, numberOf(lowest), numberOf(highest));
}
