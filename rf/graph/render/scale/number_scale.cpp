// Axes of numbers, linear or logarithmic. Ranges and steps are in the units of the scale: on a logarithmic axis they
// are exponents.
#include "rf/graph/render/scale/axis_scale.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

using Wide = long double; // the span between two doubles may be no double

constexpr double kLargest = 1.79e308; // a little more would be null
constexpr Wide kSlack = 1e-9;         // of a step, which is lost in the last digits

double narrowed(Wide number) {
    return double(std::clamp<Wide>(number, -kLargest, kLargest));
}

struct Steps {
    Wide first, last, size; // counted from 0

    Wide count() const { return last - first; }
};

Steps stepsAround(Wide low, Wide high, Wide size) {
    return {std::floor(low / size + kSlack), std::ceil(high / size - kSlack), size};
}

// The smallest round steps of which so many hold the range: 1, 2 or 5 times a power of ten, and whole multiples of the
// unit where there is one. Who asks for a number of steps gets quarters too.
Steps roundSteps(Wide low, Wide high, int most, Wide unit, bool withQuarters) {
    const Wide one = unit > 0 ? unit : 1, power = std::floor(std::log10((high - low) / most / one));
    for (Wide ten = std::pow(Wide(10), unit > 0 ? std::max<Wide>(power, 0) : power);; ten *= 10)
        for (const Wide lead : {1., 2., 2.5, 5.}) {
            const Steps steps = stepsAround(low, high, lead * ten * one);
            if (steps.count() <= most && (lead != 2.5 || (withQuarters && (unit <= 0 || ten > 1))))
                return steps;
        }
}

class NumberScale final : public BGRAxisScale {
public:
    NumberScale(BGRAXIS& axis, double lowest, double highest, const BGRNumberAxis& wanted) : m_scale(axis.scale) {
        m_low = ToScale(axis.autoScale ? lowest : axis.minimum);
        m_high = ToScale(axis.autoScale ? highest : axis.maximum);
        if (axis.autoScale)
            takeInOrigin(wanted.hasOrigin);
        if (m_high > m_low)
            divide(axis, wanted);
        if (axis.autoScale) {
            axis.minimum = narrowed(FromScale(m_low));
            axis.maximum = narrowed(FromScale(m_high));
        }
        listTicks();
    }

    std::optional<double> placeOf(const RFValueView& value) const override {
        if (value.type != RFValueType::number || value.isNull() || !(m_high > m_low))
            return 0;
        if (isLogarithmic() && value.number <= 0)
            return std::nullopt;
        return shareInScale(ToScale(value.number));
    }

    std::optional<double> originShare() const override {
        return m_low <= 0 && m_high >= 0 && m_high > m_low ? std::optional(shareInScale(0)) : std::nullopt;
    }

    bool isBelowOrigin() const override { return !isLogarithmic() && m_high < 0; }

    bool isLogarithmic() const override { return m_scale == BGRScale::log10 || m_scale == BGRScale::logE; }

private:
    double shareInScale(Wide at) const {
        constexpr Wide kFarOff = 1e9; // no line shows the difference
        return double(std::clamp((at - m_low) / (m_high - m_low), -kFarOff, kFarOff));
    }

    Wide ToScale(double number) const {
        if (!isLogarithmic())
            return narrowed(number);
        return number <= 0 ? 0 : m_scale == BGRScale::log10 ? std::log10(narrowed(number)) : std::log(narrowed(number));
    }

    Wide FromScale(Wide at) const {
        return !isLogarithmic() ? at : std::pow(m_scale == BGRScale::log10 ? 10 : std::numbers::e_v<Wide>, at);
    }

    // Makes the origin a part of the range, unless it may be left out and the data would lie in a sixth of the axis.
    void takeInOrigin(bool isNeeded) {
        const Wide farthest = std::max(std::abs(m_low), std::abs(m_high));
        if (!isNeeded && !isLogarithmic() && m_high > m_low && (m_high - m_low) * 6 < farthest)
            return;
        m_low = std::min<Wide>(m_low, 0);
        m_high = std::max<Wide>(m_high, 0);
        if (m_low == m_high)
            m_high = isLogarithmic() ? 1 : 10;
    }

    void divide(const BGRAXIS& axis, const BGRNumberAxis& usual) {
        const int wanted = int16_t(axis.majorDivisions);
        const Wide unit = unitOf(axis.roundTo);
        const Steps steps = wanted > 0
                                ? roundSteps(m_low, m_high, wanted, unit, true)
                                : roundSteps(m_low, m_high, usual.mostSteps, unit > 0 ? unit : usual.areWhole, false);
        m_step = axis.autoScale || wanted <= 0 ? steps.size : (m_high - m_low) / wanted;
        if (axis.autoScale) {
            const Wide more = std::max<Wide>(wanted - steps.count(), 0); // on the side of the data
            m_low = (steps.first - (m_high > 0 ? 0 : more)) * m_step;
            m_high = (steps.last + (m_high > 0 ? more : 0)) * m_step;
            m_low = std::max(m_low, isLogarithmic() ? ToScale(1 / kLargest) : -kLargest);
            m_high = std::min(m_high, ToScale(kLargest));
        }
        divisions = int((m_high - m_low) / m_step + 0.5);
    }

    // Logarithmic axes go in whole powers.
    Wide unitOf(double roundTo) const {
        const Wide unit = ToScale(roundTo) == 0 ? roundTo : ToScale(roundTo);
        return std::isfinite(roundTo) && unit > 0 ? unit : isLogarithmic();
    }

    // Lists the ticks from the origin both ways, or else from the end that is nearest to it. Logarithmic axes count
    // from their minimum.
    void listTicks() {
        constexpr Wide kAlmost = 1e-5;
        if (!(m_step > 0))
            return;
        const Wide start = isLogarithmic() ? m_low : std::clamp<Wide>(0, m_low, m_high);
        const int first = -int((start - m_low) / m_step + kAlmost), last = int((m_high - start) / m_step + kAlmost);
        for (int steps = first; steps <= last; steps++) {
            const Wide at = start + steps * m_step;
            ticks.push_back(
                {RFValueView::ofNumber(narrowed(FromScale(at))), std::clamp(shareInScale(at), 0., 1.), steps});
        }
    }

    const BGRScale m_scale;
    Wide m_low = 0, m_high = 0, m_step = 0;
};

double numberOf(const RFValue* value) {
    return value && value->type() == RFValueType::number && !value->isNull() ? value->view().number : 0;
}

} // namespace

std::unique_ptr<BGRAxisScale> zivScaleNumbers(BGRAXIS& axis, const RFValue* lowest, const RFValue* highest,
                                              const BGRNumberAxis& wanted) {
    return std::make_unique<NumberScale>(axis, numberOf(lowest), numberOf(highest), wanted);
}
