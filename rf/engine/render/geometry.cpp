/*
 * Computes where an object lies in a certain row, and how high a band is there. The functions that
 * take a row set it as the evaluation row while they read properties, and leave positions of
 * sliding objects to the row frame's `sliding`. rfBandHeightForRow builds on them and measures the
 * visible objects of a band; rfBandHeightInPixels only reads the height that an earlier layout has
 * stored. The content width is gathered over all bands.
 */
#include "rf/engine/render/geometry.h"

#include "rf/engine/common/column_table.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/render/evaluation_row.h"
#include "rf/engine/render/grid_columns.h"
#include "rf/engine/render/sliding_objects.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>

// An object without a `visible` property is shown. In a hidden column the property is not even
// evaluated.
bool rfIsVisible(RFInstance& instance, const RFGob& object) {
    return !object.isInHiddenColumn && (!object.visible || rfInstanceEvalInteger(instance, object.visible) != 0);
}

// Uses whichever row is being evaluated at the moment, and leaves out sliding, automatic height
// and the shift on paper. rfObjectRowRect includes them.
RFRect rfDefinedRect(RFInstance& instance, const RFGob& object) {
    int32_t x = object.GetX(instance);
    int32_t y = object.GetY(instance);
    return {x, y, x + object.GetWidth(instance), y + object.GetHeight(instance)};
}

RFRect rfObjectRowRect(RFInstance& instance, const RFGob& object, int row) {
    // Needed for the width: the three functions below set the row for themselves only.
    RFEvaluationRow evaluation(instance, row);
    int32_t x = rfObjectRowX(instance, object, row);
    int32_t y = rfObjectRowY(instance, object, row);
    return {x, y, x + object.GetWidth(instance), y + rfObjectRowHeight(instance, object, row)};
}

int32_t rfObjectRowX(RFInstance& instance, const RFGob& object, int row) {
    const int32_t shift = rfShiftOnPaper(instance, object);
    if (object.flags.has(RFObjectFlag::slideLeft))
        return instance.rowframe->sliding->slideLeftX(object, row) + shift;
    RFEvaluationRow evaluation(instance, row);
    return object.GetX(instance) + shift;
}

int32_t rfObjectRowY(RFInstance& instance, const RFGob& object, int row) {
    if (object.flags.hasAny({RFObjectFlag::slideUpAllAbove, RFObjectFlag::slideUpDirectlyAbove}))
        return instance.rowframe->sliding->slideUpY(object, row);
    RFEvaluationRow evaluation(instance, row);
    return object.GetY(instance);
}

int32_t rfObjectRowHeight(RFInstance& instance, const RFGob& object, int row) {
    RFEvaluationRow evaluation(instance, row);
    if (!object.flags.has(RFObjectFlag::heightAutosize))
        return object.GetHeight(instance);
    return std::max(0, object.GetAutoHeight(instance, row));
}

// Indexed by border style. A style outside the table takes no room.
int32_t rfBorderExtent(int borderStyle) {
    // none, shadow box, box, resize, underline, lowered, raised, and the two faces of a button
    constexpr int kExtents[] = {0, 4, 1, 5, 1, 2, 2, 5, 5};
    return borderStyle >= 0 && borderStyle < int(std::size(kExtents)) ? kExtents[borderStyle] : 0;
}

int32_t rfBandHeightForRow(RFInstance& instance, const RFBand& band, int row) {
    int32_t defined = instance.units.toPixelsY(band.height);
    if (!band.heightAutosize) {
        // The row is checked first because summaries and headers may be measured with a row that
        // the table does not have.
        bool isDetail = band.kind == RFBandKind::detail && row >= 0 && row < instance.columns->primary.rowCount();
        if (isDetail && instance.hasOwnRowHeights && instance.columns->primary.layout(row).hasOwnHeight)
            return instance.units.toPixelsY(instance.columns->primary.layout(row).ownHeight);
        return defined;
    }

    RFEvaluationRow evaluation(instance, row);
    // Has to come before the loop, where rfObjectRowY may ask `sliding` for positions in this row.
    instance.rowframe->sliding->beginRow();

    // The space below the lowest object as defined stays below the lowest object as it is in this row.
    int32_t lowestDefined = INT32_MIN;
    // INT32_MIN remains if no object is visible; the band then keeps its defined height.
    int32_t lowest = INT32_MIN;
    for (const auto& object : band.objects) {
        if (!rfIsVisible(instance, *object))
            continue;
        int32_t border = rfBorderExtent(object->GetBorderStyle(instance));
        lowestDefined = std::max(lowestDefined, object->GetY(instance) + object->GetHeight(instance) + border);
        int32_t bottom = rfObjectRowY(instance, *object, row) + rfObjectRowHeight(instance, *object, row);
        lowest = std::max(lowest, object->kind == RFObjectKind::column ? bottom + border : bottom);
    }
    if (lowest == INT32_MIN)
        return defined;
    // If the band is defined as 100 high and its lowest object ends at 80, the slack is 20. When
    // the object grows to 130, the band gets 150; when it shrinks to 50, the band stays at 100.
    int32_t slack = std::max(0, defined - lowestDefined);
    int32_t height = std::max(defined, lowest + slack);
    // Holds the height of the detail row that was measured last.
    if (band.kind == RFBandKind::detail)
        instance.pages.detailHeight = height;
    return height;
}

int32_t rfBandHeightInPixels(const RFInstance& instance, const RFBand& band) {
    return instance.units.toPixelsY(band.heightAutosize ? band.laidOutHeight : band.height);
}

bool rfInstancePushCutControlToNextPage(const RFInstance& instance) {
    // The environment is read once for the process. The setting of the report alone is enough,
    // too.
    static const bool isAskedFor = [] {
        const char* value = std::getenv("RF_PUSH_CUT_CONTROL_TO_NEXT_PAGE");
        return value && ShrEqualsIgnoringCase(ShrFromUtf8(value), u"yes");
    }();
    return isAskedFor || instance.rowframe->settings.pushesCutControlToNextPage;
}

int32_t rfTotalHeaderHeight(const RFInstance& instance) {
    int32_t total = 0;
    // One pixel is added for each header: three of 20 make 63.
    for (const auto& header : instance.rowframe->headers)
        total += rfBandHeightInPixels(instance, *header) + 1;
    return total;
}

void rfInstanceComputeContentWidth(RFInstance& instance) {
    // Starts from zero so that the width can also shrink. Objects in hidden columns add nothing to
    // it.
    instance.contentWidth = 0;
    instance.rowframe->forEachBand([&](const RFBand& band) {
        for (const auto& object : band.objects)
            if (!object->isInHiddenColumn)
                object->widenContent(instance, object->designedBorder());
    });
}
