/*
 * Paints objects that draw their own inside. One sized to the display gets the whole view
 * rectangle, without border or place in the band. Any other is placed first, then cut to its place
 * plus border, framed, and only then asked to paint itself.
 */
#include "rf/engine/render/paint/items/added_object.h"

#include "rf/engine/render/paint/marks/warnings.h"
#include "rf/engine/render/paint/service.h"

int RFPaintService::visitAdded(RFAddedGob& object) {
    if (object.flags.has(RFObjectFlag::sizeToDisplay)) {
        if (const CVRect view = rfViewFillingRect(m_instance, m_isSecondPane); needsPaint(view))
            object.Paint(m_instance, m_place.row, m_device, view);
        return 1;
    }
    const RFBorderLook border = borderOf(object, object.GetBorderStyle(m_instance, m_place.row));
    const std::optional<CVRect> place = findPlace(object, border.border);
    if (!place || place->isEmpty())
        return 1;
    if (endsBelowBand(*place))
        rfWarnOfLowBand(m_instance, object);
    const Cut cut(*this, InflateByBorder(m_instance, *place, border.border));
    DrawBorder(m_device, m_instance, *place, border);
    object.Paint(m_instance, m_place.row, m_device, *place);
    return 1;
}
