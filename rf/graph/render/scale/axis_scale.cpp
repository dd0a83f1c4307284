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
    constexpr int kFewest = 5, kMost = 10, kPixelsAbove = 60, kPixelsBeside = 110;
    const bool isHorizontal = (kind == BGRAxisKind::value) == (graph.baseType() == BGRBaseType::bar);
    const double pixels = (isHorizontal ? graph.size.width : graph.size.height) / graph.dotsPerPixel;
    return {.hasOrigin = graph.IsAreaBarOrColumnType(),
            .mostSteps = std::clamp(int(pixels / (isHorizontal ? kPixelsBeside : kPixelsAbove)), kFewest, kMost),
            .areWhole = kind == BGRAxisKind::value && graph.hasWholeValues()};
}

} // namespace

bool zivHasScale(const BGRGRAPH& graph, BGRAxisKind kind) {
    return kind == BGRAxisKind::value || (kind == BGRAxisKind::category && graph.baseType() == BGRBaseType::scatter);
}

std::unique_ptr<BGRAxisScale> zivScaleAxis(BGRGRAPH& graph, BGRAxisKind kind) {
    if (!zivHasScale(graph, kind))
        return std::make_unique<BGRAxisScale>();
    BGRAXIS& axis = *graph.GetAxis(kind);
    const bool isLogarithmic = axis.scale == BGRScale::log10 || axis.scale == BGRScale::logE;
    if (kind == BGRAxisKind::category || !graph.stacked) {
        const BGRExtremes data = kind == BGRAxisKind::category ? graph.extremeX() : graph.extremeValues();
        return AutoScale(axis, isLogarithmic ? data.smallestPositive : data.smallest, data.largest,
                         numberAxisOf(graph, kind));
    }
    const RFValue lowest = RFValueView::ofNumber(zivStackedNegativeMin(graph));
    const RFValue highest = RFValueView::ofNumber(zivStackedPositiveMax(graph));
    return AutoScale(axis, &lowest, &highest, numberAxisOf(graph, kind));
}
