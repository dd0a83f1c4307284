#include "rf/engine/common/instance.h"
#include "rf/engine/definition/requests.h"
#include "rf/engine/definition/rowframe.h"

namespace {

constexpr RFFlags<RFModifyEffect> kMovesRows = {RFModifyEffect::relayout, RFModifyEffect::bandHeight,
                                                RFModifyEffect::autosize};

void measureContentWidth(RFInstance& instance) {
    instance.contentWidth = 0;
    instance.rowframe->forEachBand([&](const RFBand& band) {
        for (const auto& object : band.objects)
            object->widenContent(instance, object->designedBorder());
    });
}

} // namespace

void rfModifyRefresh(RFModifyContext& context) {
    RFInstance& instance = context.instance;
    instance.hasRowProperties |= context.hasRowProperties;
    if (context.effects.has(RFModifyEffect::contentWidth))
        measureContentWidth(instance);
    // Who has not been laid out yet is laid out when it is shown.
    bool isLaidOut = instance.pages.totalHeight > 0;
    if (isLaidOut && !instance.isRedrawOff && context.effects.hasAny(kMovesRows))
        instance.rowframe->Relayout(true);
}
