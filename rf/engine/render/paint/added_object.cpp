/*
 * Paints an added object at the place found for it, border first and content after, and skips it
 * when it has no place or an empty one.
 */
#include "rf/engine/render/paint/added_object.h"

#include "rf/engine/render/paint/service.h"

int RFPaintService::VisitAdded(RFAddedGob& object) {
    const RFBorderLook border = borderOf(object, object.GetBorderStyle(m_instance));
    const std::optional<CVRect> place = findPlace(object, border.border);
    if (!place || place->isEmpty())
        return 1;
    const Cut cut(*this, InflateByBorder(m_instance, *place, border.border));
    DrawBorder(m_device, m_instance, *place, border);
    object.Paint(m_instance, m_device, *place);
    return 1;
}
