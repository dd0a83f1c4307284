/*
 * Finds the range of the data that an axis has to show and hands it to the scale for its type of
 * data: numbers, dates and times, or a bare BGRAxisScale for anything else. The same range serves
 * twice: zivScaleAxis builds the scale from it, and zivCutsData later asks that scale whether both
 * ends lie inside. An axis that zivHasScale turns down never gets as far as its data.
 */
#include "rf/graph/render/scale/axis_scale.h"

#include "rf/graph/model/graph.h"

#include <algorithm>

namespace {

std::unique_ptr<BGRAxisScale> AutoScale(BGRAXIS& axis, const RFValue* lowest, const RFValue* highest,
                                        const BGRNumberAxis& numbers) {
    if (axis.dataType() == RFValueType::number)
        return zivScaleNumbers(axis, lowest, highest, numbers);
    return rfIsDateTime(axis.dataType()) ? zivScaleDateTimes(axis, lowest, highest) : std::make_unique<BGRAxisScale>();
}

// A large chart has room for more steps than a small one; labels that stand side by side take more of it.
BGRNumberAxis numberAxisOf(const BGRGRAPH& graph, BGRAxisKind kind) {
    constexpr int kFewest = 5, kMost = 6, kPixelsAbove = 90, kPixelsBeside = 110;
    // Bars lie on their side, so their value axis is horizontal; in other graphs the category axis
    // is.
    const bool isHorizontal = (kind == BGRAxisKind::value) == (graph.baseType() == BGRBaseType::bar);
    const double pixels = (isHorizontal ? graph.size.width : graph.size.height) / graph.dotsPerPixel;
    // A horizontal axis of 600 pixels has room for 600 / 110 = 5 steps, one of 660 for 6. Longer
    // ones stay at 6, short ones at 5.
    return {.hasOrigin = graph.IsAreaBarOrColumnType(),
            .mostSteps = std::clamp(int(pixels / (isHorizontal ? kPixelsBeside : kPixelsAbove)), kFewest, kMost),
            .areWhole = kind == BGRAxisKind::value && graph.hasWholeValues()};
}

} // namespace

std::optional<BGRSeenPart> zivSeenPart(double start, double end) {
    const double rise = end - start;
    if (rise == 0)
        return zivIsSeen(start) ? std::optional(BGRSeenPart()) : std::nullopt;
    // A line from -0.5 to 1.5 rises by 2 and is seen from 0.25 to 0.75 of its way. The minmax puts
    // falling lines in order too.
    const auto [entry, exit] = std::minmax({-start / rise, (1 - start) / rise});
    const BGRSeenPart part = {std::max(entry, 0.), std::min(exit, 1.)};
    // A line that only touches an end from outside has from == to, and counts as unseen.
    return part.from < part.to ? std::optional(part) : std::nullopt;
}

bool zivHasScale(const BGRGRAPH& graph, BGRAxisKind kind) {
    return kind == BGRAxisKind::value || (kind == BGRAxisKind::category && graph.baseType() == BGRBaseType::scatter);
}

// What the axis has to show. Of stacks, their ends.
static std::pair<RFValue, RFValue> rangeOfData(const BGRGRAPH& graph, BGRAxisKind kind) {
    if (kind == BGRAxisKind::value && graph.stacked)
        return {RFValueView::ofNumber(zivStackedNegativeMin(graph)),
                RFValueView::ofNumber(zivStackedPositiveMax(graph))};
    const BGRExtremes data = kind == BGRAxisKind::category ? graph.extremeX() : graph.extremeValues();
    const BGRScale scale = graph.GetAxis(kind)->scale;
    const bool isLogarithmic = scale == BGRScale::log10 || scale == BGRScale::logE;
    // Zero and negative numbers have no logarithm, so the range starts at the smallest positive
    // value.
    const RFValue* const lowest = isLogarithmic ? data.smallestPositive : data.smallest;
    return {lowest ? *lowest : RFValue(), data.largest ? *data.largest : RFValue()};
}

std::unique_ptr<BGRAxisScale> zivScaleAxis(BGRGRAPH& graph, BGRAxisKind kind) {
    if (!zivHasScale(graph, kind))
        return std::make_unique<BGRAxisScale>();
    const auto [lowest, highest] = rangeOfData(graph, kind);
    return AutoScale(*graph.GetAxis(kind), &lowest, &highest, numberAxisOf(graph, kind));
}

bool zivCutsData(const BGRGRAPH& graph, BGRAxisKind kind, const BGRAxisScale& scale) {
    if (!zivHasScale(graph, kind) || graph.baseType() == BGRBaseType::pie || graph.GetAxis(kind)->autoScale)
        return false;
    const auto [lowest, highest] = rangeOfData(graph, kind);
    // A value without a place counts as 0, which is seen, so it does not make the data cut.
    return !zivIsSeen(scale.placeOf(lowest).value_or(0)) || !zivIsSeen(scale.placeOf(highest).value_or(0));
}
