/*
 * Tells hosts which rows are in view and how far a report is scrolled, and lets them set scroll
 * positions. Answers first bring the layout up to date; positions are then converted from pixels
 * to units, some of them from the print preview if there is one. Vertical positions also need all
 * rows measured, which rfBringViewUpToDate does. scrollWindow goes the other way, from a host's
 * number to pixels in the window.
 */
#include "rf/control/scroll/scroll_answers.h"

#include "rf/control/control_window.h"
#include "rf/engine/definition/requests/report_answers.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/preview/preview.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

// Not while rows are being processed: an expression may ask during the layout itself.
void bringUpToDate(RFInstance& instance) {
    if (instance.columns->rows().isInPass())
        return;
    if (RFRowframeCtrl* control = rfWindowGetRowframeCtrl(rfControlOf(instance)))
        control->bringUpToDate();
    else if (RFPreview* preview = rfPreviewOf(instance))
        preview->bringUpToDate();
}

const RFView& viewOf(const RFRowframe& report) {
    bringUpToDate(report.instance);
    return report.instance.view;
}

// Positions down the report are exact for hosts: all rows are measured.
const RFView& exactViewOf(const RFRowframe& report) {
    rfBringViewUpToDate(report.instance);
    return report.instance.view;
}

// Counted from 1.
template <auto Row>
std::u16string rowOnPage(const RFRowframe& report) {
    // The row count is the upper limit: without rows, a first row of 0 gives min(1, 0) = 0, not 1.
    return ShrIntegerText(std::min(viewOf(report).*Row + 1, report.instance.columns->primary.rowCount()));
}

template <auto Pixels>
std::u16string across(const RFRowframe& report) {
    const RFView& view = viewOf(report);
    if (const RFPreview* preview = rfPreviewOf(report.instance); preview && Pixels == &RFView::scrollX)
        return ShrIntegerText(preview->toUnits(preview->position()).x);
    // scrollX is negative when a narrow report that is read from the right stands at the right
    // edge: content of 300 in a view of 500 gives -200, and hosts get 0.
    return ShrIntegerText(report.instance.units.fromPixelsX(std::max(view.*Pixels, 0)));
}

template <auto Pixels>
std::u16string mostAcross(const RFRowframe& report) {
    const RFScrollLimits& limits = viewOf(report).limits;
    if (const RFPreview* preview = rfPreviewOf(report.instance); preview && Pixels == &RFScrollLimits::x)
        return ShrIntegerText(preview->toUnits(preview->lastPosition()).x);
    return ShrIntegerText(report.instance.units.fromPixelsX(limits.*Pixels));
}

std::u16string down(const RFRowframe& report) {
    const RFView& view = exactViewOf(report);
    // Inside a row taller than the view, limits.top is the top of that row, so the position counts
    // from there: 1250 - 1000 = 250.
    return ShrIntegerText(report.instance.units.fromPixelsY(view.scrollY - view.limits.top));
}

std::u16string mostDown(const RFRowframe& report) {
    const RFScrollLimits& limits = exactViewOf(report).limits;
    if (const RFPreview* preview = rfPreviewOf(report.instance))
        return ShrIntegerText(preview->toUnits(preview->lastPosition()).y);
    return ShrIntegerText(report.instance.units.fromPixelsY(limits.bottom - limits.top));
}

template <RFViewPosition Which>
bool scrollWindow(RFCompileContext& context, const RFAttribute&, void*) {
    const std::optional<int32_t> position = context.readInteger();
    const RFUnits& units = context.instance.units;
    RFRowframeCtrl* window = rfWindowGetRowframeCtrl(rfControlOf(context.instance));
    // Without a number the attribute fails. A number without a window is accepted and has no
    // effect.
    if (!position || !window)
        return position.has_value();
    // Estimated heights would put the position at another place than the one that the answer
    // reports, so all rows are measured before the window scrolls.
    if (Which == RFViewPosition::down)
        rfBringViewUpToDate(context.instance);
    const RFPreview* preview = rfPreviewOf(context.instance);
    const CVPoint pixels = preview ? preview->fromUnits({*position, *position})
                                   : CVPoint{units.toPixelsX(*position), units.toPixelsY(*position)};
    window->setViewPosition(Which, Which == RFViewPosition::down ? pixels.y : pixels.x);
    return true;
}

template <auto Answer, RFViewPosition Which>
constexpr RFAttributeCodec kPosition = {scrollWindow<Which>, kAnswer<Answer>.describe, nullptr};

// Answer and Which must name the same position, one for reading and one for setting; nothing
// checks that they match.
template <auto Answer, RFViewPosition Which>
constexpr RFAttribute position(std::u16string_view name) {
    return custom(name, kPosition<Answer, Which>).notInStatement().unwritten();
}

constexpr RFAttribute kAnswers[] = {
    answer<rowOnPage<&RFView::firstRow>>(u"firstrowonpage"),
    answer<rowOnPage<&RFView::lastRow>>(u"lastrowonpage"),
    answer<mostAcross<&RFScrollLimits::x>>(u"horizontalscrollmaximum"),
    answer<mostAcross<&RFScrollLimits::secondX>>(u"horizontalscrollmaximum2"),
    position<across<&RFView::scrollX>, RFViewPosition::across>(u"horizontalscrollposition"),
    position<across<&RFView::secondScrollX>, RFViewPosition::secondAcross>(u"horizontalscrollposition2"),
    position<across<&RFView::splitX>, RFViewPosition::split>(u"horizontalscrollsplit"),
    answer<mostDown>(u"verticalscrollmaximum"),
    position<down, RFViewPosition::down>(u"verticalscrollposition"),
};

} // namespace

void rfBringViewUpToDate(RFInstance& instance) {
    bringUpToDate(instance);
    // During a pass the rows stay unmeasured, so callers get the view as it stands, perhaps with
    // estimated positions.
    if (instance.layout->isExact() || instance.columns->rows().isInPass())
        return;
    rfLayoutOf(instance).measureAllRows();
    // Measured heights can move rows and limits, so the view is brought up to date once more.
    bringUpToDate(instance);
}

std::span<const RFAttribute> rfScrollAnswers() {
    return kAnswers;
}
