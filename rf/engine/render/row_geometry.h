// Where rows and items lie on the surface. Rows count from 0.
#pragma once

#include "platform/draw/geometry.h"

#include <optional>

class RFColumnGob;
class RFGob;
struct RFInstance;

// The height of the strip at which a row's line begins, with the group headers that stand above it. -1: no such row.
int32_t rfInstanceRowPosition(const RFInstance&, int row);
// The row that is seen at a height of the strip: the first one of its line.
int rfInstanceRowAtY(const RFInstance&, int32_t y);
// Finds the first and the last row in view, once the view was scrolled or the rows were laid out.
void rfInstanceComputeVisibleRows(RFInstance&);
// A row above the view was deleted and the others are about to move up: the view goes with them.
void rfInstanceKeepRowsInView(RFInstance&, int deletedRow);

// The line of a row across the whole view. Nothing for rows out of view; the one behind the last row in view counts.
std::optional<CVRect> rfInstanceGetRowRect(const RFInstance&, int row);
// The label that shows a row, in the label style.
std::optional<CVRect> rfInstanceGetLabelRect(const RFInstance&, int row);
// An object of any band as it is painted for a row. Nothing when that row's detail is out of view.
std::optional<CVRect> rfInstanceGetObjectRect(RFInstance&, int row, const RFGob&, bool isSecondPane = false);
// The same however far out of view, for a row that there is. Nothing when the row has no such band.
std::optional<CVRect> rfInstancePlaceOfObject(RFInstance&, int row, const RFGob&, bool isSecondPane = false);
// What can be seen of a column in a row: cut at the split bar and beside objects of the foreground.
std::optional<CVRect> rfInstanceGetColumnRect(RFInstance&, int row, const RFColumnGob&, bool isSecondPane = false);
