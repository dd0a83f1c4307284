/*
 * Writes red text where rows are missing: the failure text of a nested view across its area, or
 * the note of an incomplete retrieve in the lower right corner of the view. Both borrow the font
 * of a column in the report concerned.
 */
#include "rf/engine/render/paint/marks/missing_rows.h"

#include "platform/draw/device.h"
#include "platform/draw/text/text.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/render/layout/nested_layout.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/remaining_rows.h"

#include <algorithm>

namespace {

constexpr CVColor kRed = cvRgb(192, 0, 0);

// Each column overwrites the font, so the last one visited decides. A report without columns gives
// a default CVFont.
CVFont fontOfRows(RFInstance& instance) {
    CVFont font;
    instance.report->forEachObject([&](const RFGob& object) {
        if (object.kind == RFObjectKind::column)
            font = static_cast<const RFLetteredGob&>(object).fontAt(instance, kFirstRow);
    });
    return font;
}

} // namespace

void rfPaintFailure(const RFNestedView& view, CVDevice& device) {
    ShrDrawText(device, view.failure(), view.area(), fontOfRows(view.child()), CVTextBit::wordBreak, kRed);
}

void rfPaintMissingRowsNote(RFInstance& instance, CVDevice& device, const CVRect& view) {
    const std::u16string note = rfMissingRowsNote(instance);
    if (note.empty())
        return;
    const CVFont font = fontOfRows(instance);
    const CVSize size = cvMeasureText(note, view.width(), font, CVTextBit::wordBreak);
    // For a text 30 pixels high, room is 10: the ground is 40 high and the text begins 5 below its
    // top.
    const int room = size.height / 3;
    // max keeps a note as wide as the view from starting left of it.
    const CVRect ground = {std::max(view.left, view.right - size.width - 2 * room), view.bottom - size.height - room,
                           view.right, view.bottom};
    device.fillRect(ground, kWhite);
    ShrDrawText(device, note, {ground.left + room, ground.top + room / 2, ground.right, ground.bottom}, font,
                CVTextBit::wordBreak, kRed);
}
