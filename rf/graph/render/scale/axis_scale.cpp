#include "rf/graph/render/scale/axis_scale.h"

#include "rf/graph/model/graph.h"

namespace {

std::unique_ptr<BGRAxisScale> AutoScale(BGRAXIS& axis, const RFValue* lowest, const RFValue* highest, bool hasOrigin) {
    if (axis.dataType() == RFValueType::number)
        return zivScaleNumbers(axis, lowest, highest, hasOrigin);
    return rfIsDateTime(axis.dataType()) ? zivScaleDateTimes(axis, lowest, highest) : std::make_unique<BGRAxisScale>();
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
                         graph.IsAreaBarOrColumnType());
    }
    const RFValue lowest = RFValueView::ofNumber(zivStackedNegativeMin(graph));
    const RFValue highest = RFValueView::ofNumber(zivStackedPositiveMax(graph));
    return AutoScale(axis, &lowest, &highest, true);
}
