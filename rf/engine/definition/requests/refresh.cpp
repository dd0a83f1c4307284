/*
 * Turns the effects gathered in a modify context into work, once for all the statements that set
 * them. Marks for stale data come first, then the arranging of objects, the layout, the painting,
 * and at the end the current item and the drop-downs. Arranging has to come before layout, because
 * it adds the relayout effect itself. What cannot be done while the rows are in a pass is kept for
 * later as dueArrangements in the report or isLayoutStale in the instance.
 */
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/objects/columns/drop_down_report.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/above/display.h"
#include "rf/engine/report/above/layout.h"
#include "rf/engine/report/extensions.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/report/shown_changes.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/engine/rows/totals/totals.h"

#include <utility>

namespace {

constexpr RFFlags<RFModifyEffect> kMovesRows = {RFModifyEffect::relayout, RFModifyEffect::bandHeight,
                                                RFModifyEffect::autosize, RFModifyEffect::labels};

// The effects that rearrange objects: those of grid columns, crosstabs and labels.
RFFlags<RFModifyEffect> arrangingEffects(const RFModifyContext& context) {
    using enum RFModifyEffect;
    RFFlags<RFModifyEffect> effects;
    // Effects are noted whatever the presentation is: create sets gridRebuild in any report. Here
    // they are dropped unless the report is of a kind that has something to arrange.
    for (const RFModifyEffect effect : {gridAutosize, gridRebuild, gridResort, crosstabRebuild})
        effects.set(effect, rfIsGrid(context.instance.presentation) && context.effects.has(effect));
    effects.set(labels, context.instance.presentation == RFPresentation::label && context.effects.has(labels));
    return effects;
}

} // namespace

void rfArrangeObjects(RFRowframe& report) {
    // Objects are not moved during a pass. dueArrangements stays as it is, so a later call can
    // catch up.
    if (report.instance.columns->rows().isInPass())
        return;
    // Emptied before the step runs, so a call from within the step finds nothing due and does not
    // start it again.
    const RFFlags<RFModifyEffect> due = std::exchange(report.dueArrangements, {});
    if (due != RFFlags<RFModifyEffect>())
        rfRunStyleStep(report, &RFStyle::arrangeObjects, due);
}

void rfModifyRefresh(RFModifyContext& context) {
    RFInstance& instance = context.instance;
    RFRowframe& report = *instance.report;
    ++instance.changeCount;
    if (auto* shown = instance.states.find<RFShownChanges>()) {
        shown->isProviderStale = true;
        // The exchange stands first in the condition, so the flag is cleared even if the rest does
        // not hold. The count grows by one only if no object was changed and no rows move.
        shown->sceneRequests += std::exchange(shown->isSceneRequest, false) && context.changedObjects.empty() &&
                                !context.effects.hasAny(kMovesRows);
    }
    rfNestedChildChanged(instance);
    if (instance.columns->hasCriteriaRows() && context.effects != RFFlags<RFModifyEffect>())
        RFQueryMode::of(instance).forgetParkedLayout();
    instance.hasRowProperties |= context.hasRowProperties;
    if (context.effects.has(RFModifyEffect::regroup))
        instance.totals->markStale();
    if (const RFFlags<RFModifyEffect> due = arrangingEffects(context); due != RFFlags<RFModifyEffect>()) {
        // Joined with what an earlier refresh had to leave during a pass, so that neither set is
        // lost.
        report.dueArrangements = report.dueArrangements | due;
        rfArrangeObjects(report);
        context.effects.set(RFModifyEffect::relayout);
    } else if (context.effects.has(RFModifyEffect::contentWidth)) {
        // Only where nothing was arranged; the other branch asks for a whole relayout instead.
        instance.layout->findContentWidth();
    }
    if (context.effects.hasAny(kMovesRows)) {
        // A report that is in a window, has not been laid out yet, or is being laid out or painted just now, is laid
        // out when it is shown next.
        if (instance.pages.totalHeight > 0 && !instance.isRedrawOff && !instance.columns->rows().isInPass() &&
            !instance.display->isInWindow())
            report.Relayout(true);
        else
            instance.isLayoutStale = true;
    }
    // Rows that move need painting even if repaint was not set, and also when the layout was only
    // marked stale above. With redraw off nothing is invalidated here.
    if (!instance.isRedrawOff && (context.effects.has(RFModifyEffect::repaint) || context.effects.hasAny(kMovesRows)))
        instance.display->invalidateAll();
    instance.display->editorChanged();
    if (context.effects.has(RFModifyEffect::currentItem))
        rfLeaveHiddenItem(report);
    if (!context.changedObjects.empty() && !instance.columns->rows().isInPass())
        rfDropDownAutoRetrieve(instance);
}
