// Questions about the place of objects and bands that layout, painting and hit tests share.
#pragma once

#include "rf/engine/definition/bands/band.h"

// In pixels. Only a band with a nested report gets so tall; a few such heights can still be added.
inline constexpr int32_t kTallestBand = 1 << 28;

// Of several rows side by side, the one that an object shows: 0 for the first, and for objects that show none.
int rfPlaceInLine(const RFGob& object);
// The row that an object's properties mean in the line that begins with a row. Columns mean the row that they show; the
// expressions of all others name the row.
int rfRowMeantBy(const RFGob& object, int firstRow);
// The line that begins with the row has the row that the object shows, and the object is visible there.
bool rfIsVisibleInLine(RFInstance& instance, const RFGob& object, int firstRow);

// The object's rectangle in its band as defined, for a row counted from 0.
RFRect rfDefinedRect(RFInstance& instance, const RFGob& object, int row);
// The same after sliding and growing.
RFRect rfObjectRowRect(RFInstance& instance, const RFGob& object, int row);
// Left and top edge in a row, after sliding.
int32_t rfObjectRowX(RFInstance& instance, const RFGob& object, int row);
int32_t rfObjectRowY(RFInstance& instance, const RFGob& object, int row);
// The object's height in a row: what its content needs when it sizes itself, else its height.
int32_t rfObjectRowHeight(RFInstance& instance, const RFGob& object, int row);
// A position or size as a definition would give it, in report units.
RFProperty rfConstantLength(RFInstance& instance, int32_t units, RFAxis axis);
// Pixels that a border style adds below an object.
int32_t rfBorderExtent(int borderStyle);

// The pixel height of a band for a row.
int32_t rfBandHeightForRow(RFInstance& instance, const RFBand& band, int row);
// The height as laid out last: of a band that sizes itself the measured one.
int32_t rfBandHeightInPixels(const RFInstance& instance, const RFBand& band);
// Objects that the end of a page would cut go to the next page: the definition or the environment asks for it.
bool rfInstancePushCutControlToNextPage(const RFInstance& instance);
// Finds the widest object anew, after objects went or became narrower.
void rfInstanceComputeContentWidth(RFInstance& instance);

// Paper, margins and objects are each rounded to pixels. What is too large for a sheet by no more than this fits by the
// report's own units.
constexpr int32_t rfRoundingOnPaper(int pixelsPerInch) {
    return (pixelsPerInch + 31) / 32;
}
