// Exported functions: what lies under a point of the window.
#include "rf/api/entry.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/render/hit_test.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/engine/report/host/host_object.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/preview/preview.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

// Handles of objects, kept until the host releases them.
struct DraggedObjects {
    // Each handle given out is the record() of one of these objects, so the object must stay here
    // until rfDragObjectDestroy removes it.
    std::vector<std::unique_ptr<RFHostObject>> all;
};

// Coordinates are limited, so that calculations with them cannot overflow.
RFViewPoint pointAt(RFInstance& instance, int32_t x, int32_t y) {
    // This is 268435456, so even the sum of two such coordinates fits well into 32 bits.
    constexpr int32_t kFar = 1 << 28;
    return {instance, {std::clamp(x, -kFar, kFar), std::clamp(y, -kFar, kFar)}};
}

// Runs the operation with an up-to-date layout, so that objects are where the window shows them.
template <typename Operation>
int16_t withView(RFWindow window, int16_t unknown, Operation operation) {
    return rfWithWindow<int16_t>(window, unknown, [&](RFRowframe& report) -> int {
        // This has to come before the operation: hit tests and object rectangles are read from the
        // layout.
        rfWindowGetRowframeCtrl(window)->bringUpToDate();
        return operation(report.instance);
    });
}

// Gives an empty hit when the control has no window, so callers need no check of their own.
RFHit hitUnderMouse(RFWindow window, RFInstance& instance) {
    const CVWindow* shown = rfWindowGetRowframeCtrl(window)->window();
    return shown ? rfInstanceHitTest(instance, RFViewPoint(instance, shown->pointerPosition()).point()) : RFHit();
}

// The band of the object, if there is one: foreground and background lie over or under the other bands.
std::u16string bandName(const RFRowframe& report, const RFHit& hit) {
    // The band of an object found wins over the band at the point.
    const RFBand* band = hit.object ? hit.object->band : hit.band;
    if (!band)
        return u"background";
    // Bands count from 0 inside and from 1 for the host: the group header with index 0 becomes
    // header.1, or tree.level.1 in a tree.
    const std::u16string number = ShrIntegerText(band->index + 1);
    switch (band->kind) {
    case RFBandKind::detail:
        return u"detail";
    case RFBandKind::header:
        // The first header has no number; the second, with index 1, is header[2].
        return band->index == 0 ? u"header" : u"header[" + number + u"]";
    case RFBandKind::footer:
        return u"footer";
    case RFBandKind::summary:
        return u"summary";
    case RFBandKind::foreground:
        return u"foreground";
    case RFBandKind::groupHeader:
        return (report.tree ? u"tree.level." : u"header.") + number;
    case RFBandKind::groupTrailer:
        return u"trailer." + number;
    default:
        return u"background";
    }
}

// Writes the name, a tab and the row, as in "detail", tab, "5" for the row with index 4. The
// host's buffer must have room for RF_PLACE_LENGTH characters, as no capacity is passed.
template <typename Name>
int16_t tellUnderMouse(RFWindow window, char16_t* buffer, Name nameOf) {
    return withView(window, RF_UNKNOWN, [&](RFInstance& instance) -> int {
        if (!buffer)
            return rfRefuse(RF_UNKNOWN, kNoPlace);
        const RFHit hit = hitUnderMouse(window, instance);
        // An empty name leaves the text empty, without tab and row, and the call still returns 1.
        std::u16string text = nameOf(*instance.report, hit);
        // The row is held to the row count, so a band below the last row names that last row.
        if (!text.empty())
            text += u"\t" + ShrIntegerText(std::min(hit.row + 1, instance.report->RowCount()));
        rfCopyEndedToHost(text, buffer, RF_PLACE_LENGTH);
        return 1;
    });
}

} // namespace

// Gives row and column counted from 1, with column 0 where no column is hit. Either pointer may be
// null. The result is 1 only if a row was hit.
int16_t rfGetRowColUnderPoint(RFWindow window, int32_t x, int32_t y, int32_t* row, int16_t* column) {
    return withView(window, 0, [&](RFInstance& instance) {
        const RFItemHit hit = rfInstanceFindObjectAtPoint(instance, pointAt(instance, x, y).point());
        if (row)
            *row = hit.row + 1;
        if (column)
            *column = hit.column ? hit.column->column : int16_t(0);
        return hit.row >= 0;
    });
}

// Returns 0 both over an editable column and for a window without a report.
int16_t rfIsPointOutsideEditCol(RFWindow window, int32_t x, int32_t y) {
    return withView(window, 0, [&](RFInstance& instance) {
        return !rfInstanceFindEditableColumnAtPoint(instance, pointAt(instance, x, y).point());
    });
}

int16_t rfGetBandUnderMouse(RFWindow window, char16_t* buffer) {
    return tellUnderMouse(window, buffer, bandName);
}

int16_t rfGetObjectUnderMouse(RFWindow window, char16_t* buffer) {
    return tellUnderMouse(window, buffer, [](const RFRowframe&, const RFHit& hit) {
        return hit.object ? hit.object->name : std::u16string();
    });
}

// Replaces the window coordinates in point with coordinates relative to the object in the given
// row. The point is changed only on success.
int16_t rfClientToObject(RFWindow window, const char16_t* name, int32_t point[2], int32_t row) {
    return withView(window, RF_UNKNOWN, [&](RFInstance& instance) -> int {
        if (!name || !point)
            return rfRefuse(RF_UNKNOWN, u"There is no name of an object, or no point.");
        const RFGob* object = instance.report->FindObjectByName(ShrLower(name));
        if (!object)
            return rfRefuse(RF_NULL, u"There is no object \"" + std::u16string(name) + u"\".");
        // Brings the row into the range that exists: with 10 rows, row 99 gives index 9 and row 0
        // gives index 0. The lower limit is applied last, so a report without rows also gives
        // index 0.
        const int index = std::max(std::min(row, instance.columns->primary.rowCount()), 1) - 1;
        const RFViewPoint given = pointAt(instance, point[0], point[1]);
        // In a split view the same object can appear in both panes, so the point decides which of
        // the two rectangles counts. A splitX of 0 means one pane.
        const bool isSecondPane = instance.view.splitX > 0 && given.point().x >= instance.view.splitX;
        const auto place = rfInstanceGetObjectRect(instance, index, *object, isSecondPane);
        if (!place)
            return rfRefuse(RF_FAILED, u"The row is out of view.");
        const CVPoint inObject = given.distanceFrom({place->left, place->top});
        point[0] = inObject.x;
        point[1] = inObject.y;
        return 0;
    });
}

// Makes a handle for the object under the point, which the host gives back through
// rfDragObjectDestroy. Each call makes a new one, even for the same object.
int16_t rfDragObjectCreate(RFWindow window, int32_t x, int32_t y, const RFObjectInfo** object, int32_t* row) {
    return withView(window, RF_UNKNOWN, [&](RFInstance& instance) -> int {
        if (!object || !row)
            return rfRefuse(RF_UNKNOWN, kNoPlace);
        const RFItemHit hit = rfInstanceFindObjectAtPoint(instance, pointAt(instance, x, y).point());
        *object =
            instance.states.of<DraggedObjects>().all.emplace_back(std::make_unique<RFHostObject>(hit.column))->record();
        *row = hit.row + 1;
        return 0;
    });
}

int16_t rfDragObjectDestroy(RFWindow window, const RFObjectInfo* object) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [&](RFRowframe& report) -> int {
        // Handles are compared by address only, so an unknown pointer is never dereferenced.
        const auto isIt = [&](const auto& dragged) { return dragged->record() == object; };
        // A null handle counts as done. Erasing the entry destroys the object, and the host's
        // pointer is invalid from then on.
        const bool isDone = !object || std::erase_if(report.instance.states.of<DraggedObjects>().all, isIt) > 0;
        return isDone ? 0 : rfRefuse(RF_UNKNOWN, u"No such object is being dragged.");
    });
}

// Orders by tab sequence, with null entries last: 10 against 20 gives -10, an object against null
// gives -1.
int16_t rfTabSortCmp(const RFObjectInfo* left, const RFObjectInfo* right) {
    const RFExportedCall call;
    if (!left || !right)
        return left ? -1 : right ? 1 : 0;
    return int16_t(left->tab_sequence - right->tab_sequence);
}
