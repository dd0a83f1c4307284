/*
 * Computes where objects stand and how high they and their bands are in a given row, in pixels.
 * The defined position and size come from the object's properties; sliding, growing, paper shifts
 * and mirroring are then applied on top. rfBandHeightForRow builds on the functions for single
 * objects and finds the height that a band needs in one row, while rfBandHeightInPixels only reads
 * the height laid out last. Sliding positions and automatic heights come from one sliding object
 * in the layout service, which has to be told when a new row begins.
 */
#include "rf/engine/render/layout/geometry.h"

#include "rf/engine/definition/attributes/contexts.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/expr/shared_fields.h"
#include "rf/engine/objects/blob_source.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/objects/rich_content.h"
#include "rf/engine/render/grid/grid_columns.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/render/layout/letters.h"
#include "rf/engine/render/layout/nested_layout.h"
#include "rf/engine/render/layout/sliding_objects.h"
#include "rf/engine/render/layout/text_over_pages.h"
#include "rf/engine/render/tree_geometry.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>

int rfPlaceInLine(const RFGob& object) {
    if (object.kind == RFObjectKind::column)
        return static_cast<const RFColumnGob&>(object).rowInDetail;
    // A picture shows the row of the column that its data comes from.
    if (object.kind == RFObjectKind::inkPicture && !object.labelOriginal)
        return rfBlobSourceOf(object)->rowInDetail;
    // In labels the copies are told apart by slideGroup, which counts from 1 here.
    return object.labelOriginal ? object.slideGroup - 1 : 0;
}

int rfRowMeantBy(const RFGob& object, int firstRow) {
    // With a line that begins at row 6, a column in place 2 means row 8. Pictures keep row 6,
    // although they may have a place of their own.
    return object.kind == RFObjectKind::column ? firstRow + rfPlaceInLine(object) : firstRow;
}

bool rfIsVisibleInLine(RFInstance& instance, const RFGob& object, int firstRow) {
    if (const int place = rfPlaceInLine(object); place > 0) {
        const RFDataBuffer& rows = instance.columns->primary;
        const int row = firstRow + place;
        // A line can have fewer rows than places. If row 7 begins a new line, its placeInLine is
        // 0, and an object in place 1 of the line from row 6 shows nothing.
        if (!rows.isRow(row) || (object.band->kind == RFBandKind::detail && rows.layout(row).placeInLine != place))
            return false;
    }
    if (!object.visible)
        return !object.isLeftOut;
    return rfIsVisible(instance, object, rfRowMeantBy(object, firstRow));
}

RFRect rfDefinedRect(RFInstance& instance, const RFGob& object, int row) {
    int32_t x = object.GetX(instance, row);
    int32_t y = object.GetY(instance, row);
    return {x, y, x + object.GetWidth(instance, row), y + object.GetHeight(instance, row)};
}

RFRect rfObjectRowRect(RFInstance& instance, const RFGob& object, int row) {
    // In rich text the surrounding text decides where an input field stands. A field without a
    // place in this row gets the rectangle of a default RFFieldPlace.
    if (instance.presentation == RFPresentation::richText && rfIsInputField(object))
        return rfInputFieldPlace(instance, object, row).value_or(RFFieldPlace()).rect;
    int32_t x = rfObjectRowX(instance, object, row);
    int32_t y = rfObjectRowY(instance, object, row);
    return {x, y, x + object.GetWidth(instance, row), y + rfObjectRowHeight(instance, object, row)};
}

int32_t rfObjectRowX(RFInstance& instance, const RFGob& object, int row) {
    const int32_t shift = rfShiftOnPaper(instance, object, row);
    const bool slides = object.flags.has(RFObjectFlag::slideLeft);
    const int32_t x =
        (slides ? rfLayoutOf(instance).sliding.slideLeftX(object, row) : object.GetX(instance, row)) + shift;
    // Mirroring comes last, as it needs the final left edge together with the width.
    return instance.report->tree ? rfMirroredX(instance, x, object.GetWidth(instance, row)) : x;
}

int32_t rfObjectRowY(RFInstance& instance, const RFGob& object, int row) {
    if (object.flags.hasAny({RFObjectFlag::slideUpAllAbove, RFObjectFlag::slideUpDirectlyAbove}))
        return rfLayoutOf(instance).sliding.slideUpY(object, row);
    return object.GetY(instance, row);
}

int32_t rfObjectRowHeight(RFInstance& instance, const RFGob& object, int row) {
    if (object.flags.has(RFObjectFlag::heightAutosize)) {
        // The order of these cases matters: a repeated value that is hidden takes no room,
        // whatever its kind, and nested reports and rich text on paper have their own measuring.
        // Only what is left is asked for text that goes on over pages, and else gets its automatic
        // height.
        if (rfLayoutOf(instance).hidesRepeated(object, row))
            return 0;
        if (RFReportGob* nested = rfAsNestedReport(&object))
            return rfNestedHeight(*nested, row);
        if (instance.units.isOnPaper() && rfShowsRichText(instance, object))
            return rfRichTextHeightOverPages(instance, object, row);
        const std::optional<RFTextOverPages> text = RFTextOverPages::of(instance, object, row);
        return text ? text->height() : rfLayoutOf(instance).sliding.autoHeight(object, row);
    }
    return object.GetHeight(instance, row);
}

int32_t rfBorderExtent(int borderStyle) {
    // none, shadow box, box, resize, underline, lowered, raised, and the two faces of a button
    constexpr int kExtents[] = {0, 4, 1, 5, 1, 2, 2, 5, 5};
    // The style is the index, so style 3 adds 5 pixels. Styles outside the table add nothing.
    return borderStyle >= 0 && borderStyle < int(std::size(kExtents)) ? kExtents[borderStyle] : 0;
}

int32_t rfBandHeightForRow(RFInstance& instance, const RFBand& band, int row) {
    if (rfIsLetterBand(band))
        return rfLetterBandHeight(instance, band, row);
    int32_t defined = instance.units.toPixelsY(band.height);
    if (!band.heightAutosize) {
        // The row may lie outside the rows, as for bands other than the detail; the range is
        // tested before the row's layout is read.
        bool isDetail = band.kind == RFBandKind::detail && row >= 0 && row < instance.columns->primary.rowCount();
        if (isDetail && instance.hasOwnRowHeights && instance.columns->primary.layout(row).hasOwnHeight)
            return instance.units.toPixelsY(instance.columns->primary.layout(row).ownHeight);
        return defined;
    }

    // Has to come before the first rfObjectRowY or rfObjectRowHeight of the row, since both may
    // ask the sliding object.
    rfLayoutOf(instance).sliding.beginRow();
    const RFSharedFields fields(instance, row);

    // The space below the lowest object as defined stays below the lowest object as it is in this row.
    int32_t lowestDefined = INT32_MIN;
    int32_t lowest = INT32_MIN, lowestBorder = INT32_MIN;
    for (const auto& object : band.objects) {
        if (!rfIsVisibleInLine(instance, *object, row))
            continue;
        // For columns the border counts as part of the object, so the space below is kept beneath
        // it. For other objects the border may use up that space.
        int32_t border = rfBorderExtent(object->GetBorderStyle(instance, row));
        lowestDefined =
            std::max(lowestDefined, object->GetY(instance, row) + object->GetHeight(instance, row) + border);
        int32_t bottom = rfObjectRowY(instance, *object, row) + rfObjectRowHeight(instance, *object, row);
        lowest = std::max(lowest, object->kind == RFObjectKind::column ? bottom + border : bottom);
        lowestBorder = std::max(lowestBorder, bottom + border);
    }
    // Without a visible object there is nothing to measure, and the defined height stays.
    if (lowest == INT32_MIN)
        return defined;
    // In a band of 100 whose lowest object ends at 80, the slack is 20; if the object grows to end
    // at 130, the band gets 150. The sum is made in 64 bits and then limited, and the band does
    // not become lower than defined.
    const int64_t slack = std::max<int64_t>(0, int64_t(defined) - lowestDefined);
    // The band is high enough for the borders, too.
    return int32_t(std::clamp<int64_t>(std::max<int64_t>(lowest + slack, lowestBorder), defined, INT32_MAX));
}

int32_t rfBandHeightInPixels(const RFInstance& instance, const RFBand& band) {
    // Low enough for the heights of several bands to be added without an overflow.
    const int32_t tallest = band.kind == RFBandKind::summary ? kTallestBand : 1 << 24;
    // Negative heights become 0. The usual limit is 16,777,216 pixels; a summary may reach
    // kTallestBand, of which seven still fit into 32 bits when added.
    return std::clamp(instance.units.toPixelsY(band.heightAutosize ? band.laidOutHeight : band.height), 0, tallest);
}

bool rfInstancePushCutControlToNextPage(const RFInstance& instance) {
    // The environment is read once per process, at the first call; a later change of the variable
    // has no effect. Case is ignored, so "Yes" counts too.
    static const bool isAskedFor = [] {
        const char* value = std::getenv("RF_PUSH_CUT_CONTROL_TO_NEXT_PAGE");
        return value && ShrEqualsIgnoringCase(ShrFromUtf8(value), u"yes");
    }();
    // A nested report follows the setting of its owner, not its own.
    return isAskedFor || rfNestedOwner(instance).report->settings.pushesCutControlToNextPage;
}

void rfInstanceComputeContentWidth(RFInstance& instance) {
    // Starts from 0, so that the width of an object that has gone does not remain.
    instance.contentWidth = 0;
    instance.report->forEachBand([&](const RFBand& band) {
        for (const auto& object : band.objects)
            object->widenContent(instance, object->designedBorder());
    });
}

RFProperty rfConstantLength(RFInstance& instance, int32_t units, RFAxis axis) {
    // The number is compiled from its text, like an expression in a definition, so that the axis
    // is attached in the same way.
    return *RFCompileContext(instance, u"").compileProperty(ShrIntegerText(units), RFExprKind::longInteger, axis);
}
