/*
 * Carries titles and footer objects from an earlier crosstab into the definition of a new one.
 * Each object is written out as statement text, read again in the new instance and placed at the
 * new first or last column before its band receives it. The new headings are moved down first if
 * titles need the room.
 */
#include "rf/crosstab/surroundings.h"

#include "rf/crosstab/placing.h"
#include "rf/engine/definition/compiler.h"
#include "rf/engine/definition/statements.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/report/instance.h"

#include <algorithm>

namespace {

// The greatest `y` in the band, or 0 without boxes. The headings start there.
int lowestTop(const RFBand& band) {
    int lowest = 0;
    for (const auto& object : band.objects)
        if (const auto* const box = dynamic_cast<const RFBoxGob*>(object.get()))
            lowest = std::max(lowest, rfDesignedValue(box->y));
    return lowest;
}

// The new columns have other widths: what stood at the last one goes to the last one, and all else to the first.
void place(RFBoxGob& object, const RFInstance& old, const RFInstance& made) {
    const std::vector<RFDataGob*> before = rfCrosstabHeads(*old.report), now = rfCrosstabHeads(*made.report);
    // A single column is never the end, so its objects go to the first new column and keep their
    // width.
    const bool isAtEnd = before.size() > 1 && rfDesignedValue(object.x) >= rfDesignedValue(before.back()->x);
    object.x = isAtEnd ? now.back()->x : now.front()->x;
    if (isAtEnd)
        object.width = now.back()->width;
}

} // namespace

void rfCrosstabKeepSurroundings(const RFInstance& old, RFInstance& made) {
    const RFBand& headings = *old.report->headers.front();
    const int line = lowestTop(headings);
    std::vector<const RFGob*> kept;
    // Keeps what ends at or above the line: with the line at 100, a title at 4 with height 80 ends
    // at 84 and stays.
    for (const auto& object : headings.objects)
        if (const auto* const box = dynamic_cast<const RFBoxGob*>(object.get());
            box && rfDesignedValue(box->y) + rfDesignedValue(box->height) <= line)
            kept.push_back(box);
    if (!kept.empty())
        for (const auto& object : made.report->headers.front()->objects)
            if (auto* const box = dynamic_cast<RFBoxGob*>(object.get()))
                box->y = rfConstantLength(made, line, RFAxis::vertical);
    for (const auto& object : old.report->footer->objects)
        kept.push_back(object.get());
    RFCompileContext context(made, u"");
    for (const RFGob* const object : kept) {
        const std::u16string statement = rfStatementTextOf(old, *object);
        rfReadNext(context, statement);
        std::unique_ptr<RFGob> copy = rfSyntaxReadObject(context);
        if (auto* const box = dynamic_cast<RFBoxGob*>(copy.get()))
            place(*box, old, made);
        if (copy)
            rfSyntaxAddObjectToBand(context, std::move(copy));
    }
    rfCompileFinish(context);
}
