// What all objects share when they are painted: their place, the cut at their band, their border.
#include "rf/engine/render/grid/grid_columns.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/paint/service.h"

int RFPaintService::rowOf(const RFGob& object) const {
    return rfRowMeantBy(object, m_place.row);
}

// Gives the place without border or air, or nothing if no part of the object needs paint. A turned
// object is always given its place, because this upright rectangle does not tell where it will be
// drawn.
std::optional<CVRect> RFPaintService::findPlace(const RFGob& object, int border, bool isTurned) {
    const CVRect rect = rfObjectRowRect(m_instance, object, m_place.row).moved(m_place.origin.x, m_place.origin.y);
    // An object below the sheet is painted all the same, because this logs the warning that it is cut.
    const bool isBelowSheet = endsBelowBand(rect) && rect.top >= m_updateBounds.bottom;
    const CVSize air = object.kind == RFObjectKind::column ? rfAirOfField(m_instance) : CVSize();
    // Border and air only widen the test, so that a change touching just the border still repaints
    // the object.
    const CVRect reach = InflateByBorder(m_instance, rect, border).grown(air.width, air.height);
    if (!isTurned && !isBelowSheet && !needsPaint(reach))
        return std::nullopt;
    return rect;
}

// With the clip ending at 1000 and a tolerance of 1, a bottom of 1001 still fits and 1002 does
// not.
bool RFPaintService::endsBelowBand(const CVRect& drawn) const {
    return isOnPaper() && drawn.bottom > m_place.clip.bottom + rfRoundingOnPaper(m_instance.units.printerY);
}

// Clips only what sticks out or is turned. The saved state lives as long as the Cut, so callers
// must keep it until they have drawn.
RFPaintService::Cut::Cut(RFPaintService& service, const CVRect& drawn, bool isTurned) {
    const CVRect& clip = service.m_place.clip;
    if (!isTurned && drawn.top >= clip.top && drawn.bottom <= clip.bottom && drawn.left >= clip.left &&
        drawn.right <= clip.right)
        return;
    m_saved.emplace(service.m_device);
    service.m_device.clip(clip);
}

RFBorderLook RFPaintService::borderOf(const RFGob& object, int border) const {
    const RFObjectStyle* style = m_style.of(object.kind);
    if (!style)
        return {.border = border};
    // A style can suppress the border or leave out undefined ones; otherwise its own box and
    // colour replace the designed kind.
    if (style->border == RFObjectStyle::Border::never ||
        (style->border == RFObjectStyle::Border::asDefined && border == 0))
        return {};
    return {.border = RFBorderStyle::box, .color = style->borderColor};
}

void RFPaintService::paintFieldBorder(const CVRect& rect, const RFBorderLook& look, RFControlState state) {
    if (!m_style.controls || look.border != RFBorderStyle::lowered) {
        DrawBorder(m_device, m_instance, rect, look);
        return;
    }
    // Highlighting outranks the given state, except for a disabled field.
    if (m_place.isHighlighted && state != RFControlState::disabled)
        state = RFControlState::selected;
    if (!rect.isEmpty())
        m_style.controls->DrawEditFrame(m_device, rect, state);
}
