// A report inside a band: the child is painted like any other, with a part of the parent's surface as its view.
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/layout/nested_layout.h"
#include "rf/engine/render/layout/nested_width.h"
#include "rf/engine/render/paint/marks/missing_rows.h"
#include "rf/engine/render/paint/marks/warnings.h"
#include "rf/engine/render/paint/service.h"
#include "rf/engine/render/paint_service.h"
#include "rf/engine/report/exceptions.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/text/text.h"

namespace {

// True when the only objects that are too wide are in bands without height, such as a page number in a hidden footer.
// Then no warning is needed.
bool isOnlyWiderUnseen(const RFInstance& child, int32_t width) {
    int seen = 0, unseen = 0;
    child.report->forEachObject([&](const RFGob& object) {
        // A band that can grow counts as seen even if its height is 0, because it may have height
        // in print.
        if (child.units.toPixelsX(object.designedRight()) > width)
            ++(object.band->height > 0 || object.band->heightAutosize ? seen : unseen);
    });
    // If nothing is found to be too wide, the answer is false as well, and the warning based on
    // the content width stands.
    return unseen > 0 && seen == 0;
}

// Gives one warning at most. Missing room for rows comes first, then width, then a band that is
// too low.
void warnIfCut(RFInstance& parent, const RFReportGob& object, const RFNestedView& view, int32_t bandBottom) {
    const RFInstance& child = view.child();
    const int32_t rounding = rfRoundingOnPaper(parent.units.printerX);
    // The rounding is added to the room: with 500 pixels and a rounding of 2, content of 502 still
    // fits.
    const int32_t room = view.area().width() + rounding;
    if (const std::optional<int> rows = view.rowsWithRoom())
        rfWarnOfCutReport(parent, object,
                          u"its object has room for " + ShrIntegerText(*rows) + u" of " +
                              ShrIntegerText(child.report->RowCount()) + u" rows" +
                              (*rows < child.report->RowCount() ? u"." : u", and not for what stands below them."));
    else if (!rfFillsItsObject(child) && child.units.toPixelsX(child.contentWidth) > room &&
             !isOnlyWiderUnseen(child, room))
        rfWarnOfCutReport(parent, object, u"it is wider than its object.");
    else if (!object.band->heightAutosize && view.area().bottom > bandBottom + rounding)
        rfWarnOfCutReport(parent, object, u"its band does not grow with it.");
}

} // namespace

int RFPaintService::VisitReport(RFReportGob& object) {
    const RFBorderLook border = borderOf(object, object.GetBorderStyle(m_instance, m_place.row));
    const CVRect place = rfObjectRowRect(m_instance, object, m_place.row).moved(m_place.origin.x, m_place.origin.y);
    const CVRect seen = m_place.clip.intersected(m_updateBounds);
    const CVRect reach = InflateByBorder(m_instance, place, border.border);
    // To the side, only the left edge can rule the object out, since its right edge is taken to
    // reach at least the end of the visible part. The child may need another width than its
    // object.
    if (place.isEmpty() || !seen.intersects({reach.left, reach.top, std::max(reach.right, seen.right), reach.bottom}))
        return 1;
    const RFNestedView view(object, m_place.row, place);
    if (!view)
        return 1;
    if (m_instance.units.isPrinting)
        warnIfCut(m_instance, object, view, m_place.clip.bottom);
    // The Cut follows the area that the view has settled on, which can differ from the designed
    // place.
    const Cut cut(*this, InflateByBorder(m_instance, view.area(), border.border));
    // Painting the child can end with its destruction. If the parent still lives, the exception
    // stops here and the border is drawn nonetheless.
    try {
        if (object.options.has(RFReportOption::showsBackground))
            rfPaintBackground(view.child(), m_device, rfReportBackground(view.child()),
                              CVShape::rectangle(view.area()));
        if (!view.failure().empty())
            rfPaintFailure(view, m_device);
        // The area is asked for again in each round, after turnToColumn has set up the next
        // column. The loop ends when there is none.
        for (int column = 0; view.turnToColumn(column); ++column)
            rfPaintReport(view.child(), m_device, view.area().intersected(seen));
    } catch (const RFInvalidObjectException&) {
        m_instance.stopIfEnded(); // throws only when the host has destroyed the parent, too
    }
    // Drawn after the child, so that its background and rows do not cover the border.
    DrawBorder(m_device, m_instance, view.area(), border);
    return 1;
}
