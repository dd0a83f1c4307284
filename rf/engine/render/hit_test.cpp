#include "rf/engine/render/hit_test.h"

#include "platform/draw/color.h"
#include "rf/engine/common/column_table.h"
#include "rf/engine/common/instance.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/column.h"
#include "rf/engine/objects/compute.h"
#include "rf/engine/objects/line.h"
#include "rf/engine/objects/picture.h"
#include "rf/engine/objects/tab_order.h"
#include "rf/engine/objects/text.h"
#include "rf/engine/render/evaluation_row.h"
#include "rf/engine/render/geometry.h"
#include "rf/engine/render/sliding_objects.h"
#include "rf/engine/render/strip.h"
#include "rf/engine/render/view.h"

#include <algorithm>
#include <cstdlib>

namespace {

int frameWidth() {
    return GetSystemMetrics(CVSystemMetric::frameWidth) + GetSystemMetrics(CVSystemMetric::paddedBorder);
}

// A line is easily missed: up to 8 pixels beside it count, and 4 behind its ends.
bool isOnLine(RFInstance& instance, const RFLineGob& line, CVPoint point) {
    constexpr int kReach = 8;
    const CVPoint a{rfInstanceEvalCoordinate(instance, line.x1), rfInstanceEvalCoordinate(instance, line.y1)};
    const CVPoint b{rfInstanceEvalCoordinate(instance, line.x2), rfInstanceEvalCoordinate(instance, line.y2)};
    const auto widened = [](int from, int to, int& low, int& high) {
        low = std::min(from, to);
        high = std::max(from, to);
        if (low == high) {
            --low;
            ++high;
        }
        if (high - low < kReach) {
            low = std::max(low - kReach / 2, std::min(low, 0));
            high += kReach / 2;
        }
    };
    CVRect box;
    widened(a.x, b.x, box.left, box.right);
    widened(a.y, b.y, box.top, box.bottom);
    if (!box.contains(point))
        return false;
    const double dx = a.x == b.x ? 1 : b.x - a.x, dy = a.y == b.y ? 1 : b.y - a.y;
    const double across = std::abs(point.x - (a.x + dx * (point.y - a.y) / dy));
    const double along = std::abs(point.y - (a.y + dy * (point.x - a.x) / dx));
    return std::min(across, along) <= kReach;
}

bool isHit(RFInstance& instance, const RFGob& object, CVPoint inBand, int row, CVRect& rect) {
    if (!rfIsVisible(instance, object))
        return false;
    rect = rfObjectRowRect(instance, object, row);
    if (object.kind == RFObjectKind::line) {
        const CVPoint slid{inBand.x - rect.left + object.GetX(instance), inBand.y - rect.top + object.GetY(instance)};
        return isOnLine(instance, static_cast<const RFLineGob&>(object), slid);
    }
    if (object.flags.has(RFObjectFlag::resizeable))
        rect = rect.grown(frameWidth(), frameWidth());
    return rect.contains(inBand);
}

// The band below a point and where it begins.
struct BandHit {
    RFBand* band = nullptr;
    int row = -1;
    int32_t top = 0, bottom = 0;
};

BandHit findBand(const RFInstance& instance, const RFBandPlaces& places, int32_t y) {
    const RFRowframe& report = *instance.rowframe;
    for (size_t i = 0; i < places.headers.size(); ++i)
        if (y >= places.headers[i].top && y < places.headers[i].bottom)
            return {report.headers[i].get(), instance.view.firstRow, places.headers[i].top, places.headers[i].bottom};
    if (y >= places.footer.top && y < places.footer.bottom)
        return {report.footer.get(), instance.view.lastRow, places.footer.top, places.footer.bottom};
    BandHit hit;
    if (y < places.rows.top || y >= places.rows.bottom)
        return hit;
    const int32_t onStrip = rfClientToStripY(instance, places, y);
    rfForEachStripBand(instance, onStrip, onStrip + 1, [&](const RFStripBand& band) {
        hit = {band.band, band.row, rfStripToClientY(instance, places, band.top),
               rfStripToClientY(instance, places, band.bottom)};
    });
    return hit;
}

bool isInSecondPane(const RFInstance& instance, CVPoint point) {
    return instance.view.splitX > 0 && point.x > instance.view.splitX;
}

RFPointerShape edgeShape(const CVRect& rect, CVPoint point) {
    constexpr int kCorner = 17; // as large as the buttons of a window's title
    const int frame = frameWidth();
    const bool isLeft = point.x < rect.left + frame, isRight = point.x >= rect.right - frame;
    const bool isTop = point.y < rect.top + frame, isBottom = point.y >= rect.bottom - frame;
    if (!isLeft && !isRight && !isTop && !isBottom)
        return RFPointerShape::usual;
    const bool isNearLeft = point.x < rect.left + kCorner, isNearRight = point.x >= rect.right - kCorner;
    const bool isNearTop = point.y < rect.top + kCorner, isNearBottom = point.y >= rect.bottom - kCorner;
    if ((isNearLeft && isNearTop) || (isNearRight && isNearBottom))
        return RFPointerShape::resizeFalling;
    if ((isNearRight && isNearTop) || (isNearLeft && isNearBottom))
        return RFPointerShape::resizeRising;
    return isLeft || isRight ? RFPointerShape::resizeHorizontal : RFPointerShape::resizeVertical;
}

} // namespace

bool rfInstanceObjectDisabled(RFInstance& instance, const RFGob& object) {
    const auto isOff = [&](const RFProperty& enabled) {
        return enabled && rfInstanceEvalInteger(instance, enabled) == 0;
    };
    switch (object.kind) {
    case RFObjectKind::bitmap:
        return isOff(static_cast<const RFBitmapGob&>(object).enabled);
    case RFObjectKind::compute:
        return isOff(static_cast<const RFComputeGob&>(object).enabled);
    case RFObjectKind::text:
        return isOff(static_cast<const RFTextGob&>(object).enabled);
    default:
        return false;
    }
}

RFGob* rfInstanceObjectAtPoint(RFInstance& instance, const RFBand& band, CVPoint point, CVPoint origin, int row,
                               CVRect* rect) {
    const RFEvaluationRow evaluation(instance, row);
    const CVPoint inBand{point.x - origin.x, point.y - origin.y};
    instance.rowframe->sliding->beginRow();
    for (const bool wantsGroupBox : {false, true}) {
        for (const auto& object : band.objects) {
            CVRect found;
            if ((object->kind == RFObjectKind::groupBox) != wantsGroupBox ||
                rfInstanceObjectDisabled(instance, *object) || !isHit(instance, *object, inBand, row, found))
                continue;
            if (rect)
                *rect = found.moved(origin.x, origin.y);
            return object.get();
        }
    }
    return nullptr;
}

RFHit rfInstanceHitTest(RFInstance& instance, CVPoint point) {
    const RFBandPlaces places = rfBandPlaces(instance);
    RFHit hit;
    if (!CVRect{0, 0, instance.view.width, instance.view.marginTop + instance.view.height}.contains(point))
        return hit;
    const BandHit below = findBand(instance, places, point.y);
    hit.band = below.band;
    hit.row = below.row;
    const int row = std::max(0, below.row);
    const int32_t left = rfInstanceReportToClientX(instance, 0, isInSecondPane(instance, point));
    const auto lookInto = [&](const RFBand* band, int32_t top) {
        if (band && !hit.object)
            hit.object = rfInstanceObjectAtPoint(instance, *band, point, {left, top}, row, &hit.rect);
    };
    lookInto(instance.rowframe->foreground.get(), places.whole.top);
    lookInto(below.band, below.top);
    lookInto(instance.rowframe->background.get(), places.whole.top);

    if (hit.object && hit.object->kind == RFObjectKind::column && hit.object->band == below.band && hit.row >= 0) {
        hit.row += static_cast<RFColumnGob*>(hit.object)->rowInDetail;
        if (!instance.columns->primary.isRow(hit.row)) {
            hit.object = nullptr;
            hit.row = -1;
        }
    }
    const bool isDetail = below.band && below.band->kind == RFBandKind::detail;
    hit.isAtRowEnd = isDetail && !hit.object && instance.rowframe->settings.grid.rowResize != 0 &&
                     point.y >= below.bottom - frameWidth();
    return hit;
}

int rfInstanceRowAtPoint(RFInstance& instance, CVPoint point) {
    const RFDataBuffer& rows = instance.columns->primary;
    if (rows.rowCount() == 0)
        return -1;
    const RFBandPlaces places = rfBandPlaces(instance);
    if (point.y < places.rows.top)
        return instance.view.firstRow;
    if (point.y >= places.rows.bottom)
        return instance.view.lastRow;
    if (const BandHit below = findBand(instance, places, point.y); below.row >= 0)
        return below.row;
    // Behind the last row of a page or of the report
    int row = instance.view.lastRow;
    while (row > instance.view.firstRow && rfStripToClientY(instance, places, rows.layout(row).top) > point.y)
        --row;
    return row;
}

std::optional<RFItemHit> rfInstanceFindEditableColumnAtPoint(RFInstance& instance, CVPoint point) {
    const RFHit hit = rfInstanceHitTest(instance, point);
    if (!hit.object || hit.object->kind != RFObjectKind::column || hit.band->kind != RFBandKind::detail)
        return std::nullopt;
    auto* column = static_cast<RFColumnGob*>(hit.object);
    const std::vector<RFGob*> stops = rfTabStops(*instance.rowframe);
    if (column->tabSequence == kNotInTabOrder || std::ranges::find(stops, column) == stops.end())
        return std::nullopt;
    const RFEvaluationRow evaluation(instance, hit.row);
    if (rfInstanceEvalInteger(instance, column->protect) != 0)
        return std::nullopt;
    return RFItemHit{hit.row, column};
}

RFPointer rfInstancePointerForPoint(RFInstance& instance, CVPoint point) {
    const RFHit hit = rfInstanceHitTest(instance, point);
    if (hit.isAtRowEnd && !instance.rowframe->detail->heightAutosize)
        return {RFPointerShape::resizeRow};
    if (hit.object && hit.object->flags.has(RFObjectFlag::resizeable))
        if (const RFPointerShape edge = edgeShape(hit.rect, point); edge != RFPointerShape::usual)
            return {edge};

    const auto named = [&](const RFProperty& pointer, int row) {
        const RFEvaluationRow evaluation(instance, std::max(0, row));
        const std::u16string_view name = rfInstanceEvalPointer(instance, pointer);
        return name.empty() ? RFPointer() : RFPointer{RFPointerShape::named, std::u16string(name)};
    };
    RFPointer pointer;
    if (hit.object)
        pointer = named(hit.object->pointer, hit.row);
    if (pointer.name.empty() && hit.band)
        pointer = named(hit.band->pointer, hit.row);
    if (pointer.name.empty())
        pointer = named(instance.rowframe->settings.pointer, instance.columns->currentRow);
    return pointer;
}
