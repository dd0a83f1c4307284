/*
 * Does the work that a finished modify request has left behind, as told by the effects collected
 * in its context. The order matters: grid columns come first because moving them adds the relayout
 * effect, label layout is prepared next, then rows are laid out, and only then is the picture
 * marked for repainting.
 */
#include "rf/engine/common/instance.h"
#include "rf/engine/common/totals/totals.h"
#include "rf/engine/definition/requests.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/render/geometry.h"
#include "rf/engine/render/grid_columns.h"
#include "rf/engine/render/label_layout.h"
#include "rf/engine/render/rendering_engine.h"

namespace {

constexpr RFFlags<RFModifyEffect> kMovesRows = {RFModifyEffect::relayout, RFModifyEffect::bandHeight,
                                                RFModifyEffect::autosize, RFModifyEffect::labels};

// False when no column moved.
bool refreshGridColumns(const RFModifyContext& context) {
    constexpr RFFlags<RFModifyEffect> kMovesColumns = {RFModifyEffect::gridAutosize, RFModifyEffect::gridRebuild,
                                                       RFModifyEffect::gridResort};
    RFRowframe& report = *context.instance.rowframe;
    if (!rfIsGrid(context.instance.presentation) || !context.effects.hasAny(kMovesColumns))
        return false;
    // With both effects set, sorting is done and placing is not.
    if (report.gridColumns && context.effects.has(RFModifyEffect::gridResort))
        report.gridColumns->SortByX();
    else if (report.gridColumns && context.effects.has(RFModifyEffect::gridAutosize))
        report.gridColumns->Place();
    // A rebuild comes last and has the final word. Missing columns are built by whichever of the
    // three effects arrives.
    if (!report.gridColumns || context.effects.has(RFModifyEffect::gridRebuild))
        rfBuildGridColumns(report);
    return true;
}

} // namespace

void rfModifyRefresh(RFModifyContext& context) {
    RFInstance& instance = context.instance;
    // Counts each call, even one without effects.
    ++instance.changeCount;
    // Only ever turns on: a later request without row properties does not take it back.
    instance.hasRowProperties |= context.hasRowProperties;
    if (context.effects.has(RFModifyEffect::regroup))
        instance.totals->markStale();
    // The effect set here makes the test of kMovesRows below succeed. The content width is
    // computed here only when no grid column moved.
    if (refreshGridColumns(context))
        context.effects.set(RFModifyEffect::relayout);
    else if (context.effects.has(RFModifyEffect::contentWidth))
        rfInstanceComputeContentWidth(instance);
    if (instance.presentation == RFPresentation::label && context.effects.has(RFModifyEffect::labels))
        rfPrepareLabelLayout(*instance.rowframe);
    if (context.effects.hasAny(kMovesRows)) {
        // Who has not been laid out yet is laid out when it is shown.
        if (instance.pages.totalHeight > 0 && !instance.isRedrawOff)
            instance.rowframe->Relayout(true);
        else
            instance.isLayoutStale = true;
    }
    // Moved rows need repainting even if nobody asked for it. While redrawing is off nothing is
    // invalidated.
    if (!instance.isRedrawOff && (context.effects.has(RFModifyEffect::repaint) || context.effects.hasAny(kMovesRows)))
        instance.renderer->InvalidateAll();
}
