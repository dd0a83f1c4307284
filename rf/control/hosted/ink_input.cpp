// A stroke of the pen or the eraser, from the press to the release of the button. The row changes at the release.
#include "rf/control/hosted/hosted_items.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/hosted/objects/ink_picture.h"

#include <cmath>

// Ink in an unknown format cannot be edited, because it would be lost.
bool RFHostedItems::lowerPen(RFInkPicGob& picture, int row, const CVMouseEvent& event) {
    const std::optional<std::string> bytes = picture.bytesOf(m_instance, row);
    std::optional<RFInk> ink = bytes ? RFInk::read(*bytes) : std::nullopt;
    if (!ink || !picture.takesPen())
        return false;
    m_drawnOn = cellOf(picture, row);
    m_ink = std::move(*ink);
    m_lastPoint.reset();
    m_isInkChanged = false;
    m_isErasing = picture.editMode == RFInkPicGob::kErase || (picture.hasEraserEnd && event.isEraserEnd);
    movePen(event);
    return true;
}

void RFHostedItems::movePen(const CVMouseEvent& event) {
    const std::optional<CVRect> rect = rectOf(m_drawnOn);
    if (!rect)
        return;
    auto& picture = static_cast<RFInkPicGob&>(*objectOf(m_drawnOn));
    const RFInkPoint point = picture.pointAt(m_instance, *rect, event.point, event.pressure);
    const std::optional<RFInkPoint> last = m_lastPoint;
    if (last && last->x == point.x && last->y == point.y)
        return;
    m_lastPoint = point;
    if (m_isErasing) {
        // A quick movement leaves gaps between the reported points, so the eraser also works between them.
        constexpr int kStep = 50;
        const RFInkPoint from = last.value_or(point);
        const int steps = 1 + int(std::hypot(point.x - from.x, point.y - from.y)) / kStep;
        for (int64_t step = 1; step <= steps; ++step)
            m_isInkChanged |=
                m_ink.erase({from.x + int32_t((point.x - from.x) * step / steps),
                             from.y + int32_t((point.y - from.y) * step / steps)},
                            std::max(picture.eraserWidth, kStep), picture.eraserMode != RFInkPicGob::kErasesPoints);
    } else {
        if (!last || m_ink.strokes.empty())
            m_ink.strokes.push_back({picture.pen(), {}});
        m_ink.strokes.back().points.push_back(point);
        m_isInkChanged = true;
    }
    if (picture.showsWhileDrawn) {
        picture.sketch = {m_drawnOn.row, m_ink};
        m_control.Invalidate(*rect, true);
    }
}

// Clears the ink picture that has the keyboard focus.
bool RFHostedItems::clearInk() {
    RFGob* object = m_control.scrolling().currentObject();
    const int row = m_instance.columns->currentRow;
    if (!object || object->kind != RFObjectKind::inkPicture || !mayEdit(*object, row) ||
        !static_cast<const RFInkPicGob&>(*object).takesPen())
        return false;
    changeInk(static_cast<const RFInkPicGob&>(*object), row, {});
    return true;
}

void RFHostedItems::changeInk(const RFInkPicGob& picture, int row, const std::string& bytes) {
    RFItemChange change = rfBlobBefore(m_instance, row, picture.column);
    picture.change(m_instance, row, bytes);
    rfNoteBlobChange(m_instance, std::move(change));
}

void RFHostedItems::liftPen() {
    const Cell cell = std::exchange(m_drawnOn, {});
    if (!cell.object)
        return;
    auto& picture = static_cast<RFInkPicGob&>(*cell.object.get());
    picture.sketch.reset();
    m_control.invalidateAll(true);
    if (objectOf(cell) && m_isInkChanged)
        changeInk(picture, cell.row, m_ink.bytes());
}
