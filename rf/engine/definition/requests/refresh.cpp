#include "rf/engine/common/column_table.h"
#include "rf/engine/common/instance.h"
#include "rf/engine/common/totals/totals.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/render/grid/grid_columns.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/layout/label_layout.h"
#include "rf/engine/render/rendering_engine.h"

#include <utility>

namespace {

constexpr RFFlags<RFModifyEffect> kMovesRows = {RFModifyEffect::relayout, RFModifyEffect::bandHeight,
                                                RFModifyEffect::autosize, RFModifyEffect::labels};

// Those that make other objects move, come or go.
RFFlags<RFModifyEffect> arrangingEffects(const RFModifyContext& context) {
    using enum RFModifyEffect;
    RFFlags<RFModifyEffect> effects;
    for (const RFModifyEffect effect : {gridAutosize, gridRebuild, gridResort})
        effects.set(effect, rfIsGrid(context.instance.presentation) && context.effects.has(effect));
    effects.set(labels, context.instance.presentation == RFPresentation::label && context.effects.has(labels));
    return effects;
}

} // namespace

void rfArrangeObjects(RFRowframe& report) {
    using enum RFModifyEffect;
    if (report.instance.columns->rows().isInPass())
        return;
    const RFFlags<RFModifyEffect> effects = std::exchange(report.dueArrangements, {});
    if (effects.has(labels))
        rfPrepareLabelLayout(report);
    if (!effects.hasAny({gridAutosize, gridRebuild, gridResort}))
        return;
    if (report.gridColumns && effects.has(gridResort))
        report.gridColumns->SortByX();
    else if (report.gridColumns && effects.has(gridAutosize))
        report.gridColumns->Place();
    if (!report.gridColumns || effects.has(gridRebuild))
        rfBuildGridColumns(report);
}

void rfModifyRefresh(RFModifyContext& context) {
    RFInstance& instance = context.instance;
    RFRowframe& report = *instance.rowframe;
    ++instance.changeCount;
    instance.hasRowProperties |= context.hasRowProperties;
    if (context.effects.has(RFModifyEffect::regroup))
        instance.totals->markStale();
    if (const RFFlags<RFModifyEffect> due = arrangingEffects(context); due != RFFlags<RFModifyEffect>()) {
        report.dueArrangements = report.dueArrangements | due;
        rfArrangeObjects(report);
        context.effects.set(RFModifyEffect::relayout);
    } else if (context.effects.has(RFModifyEffect::contentWidth)) {
        rfInstanceComputeContentWidth(instance);
    }
    if (context.effects.hasAny(kMovesRows)) {
        // Who has not been laid out yet, or is being laid out or painted just now, is laid out when it is shown next.
        if (instance.pages.totalHeight > 0 && !instance.isRedrawOff && !instance.columns->rows().isInPass())
            report.Relayout(true);
        else
            instance.isLayoutStale = true;
    }
    if (!instance.isRedrawOff && (context.effects.has(RFModifyEffect::repaint) || context.effects.hasAny(kMovesRows)))
        instance.renderer->InvalidateAll();
}
