// Where rows and items lie on the surface. Rows count from 0.
#pragma once

#include "platform/draw/geometry.h"

#include <optional>

class RFColumnGob;
class RFGob;
struct RFInstance;

// Where the line of a row begins on the strip, including group headers above it. -1: no such row.
int32_t rfInstanceRowPosition(const RFInstance&, int row);
// The first row of the line at this height of the strip.
int rfInstanceRowAtY(const RFInstance&, int32_t y);
// Finds the first and the last row in view, once the view was scrolled or the rows were laid out.
void rfInstanceComputeVisibleRows(RFInstance&);
// Call this after a row above the view was deleted. The view moves up with the other rows.
void rfInstanceKeepRowsInView(RFInstance&, int deletedRow);

// The line of a row across the whole view. Nothing for rows out of view; the one behind the last row in view counts.
std::optional<CVRect> rfInstanceGetRowRect(const RFInstance&, int row);
// The label that shows a row, in the label style.
std::optional<CVRect> rfInstanceGetLabelRect(const RFInstance&, int row);
// An object of any band as it is painted for a row. Nothing when that row's detail is out of view.
std::optional<CVRect> rfInstanceGetObjectRect(RFInstance&, int row, const RFGob&, bool isSecondPane = false);
// The same for any existing row, also out of view. Nothing when the row has no such band.
std::optional<CVRect> rfInstancePlaceOfObject(RFInstance&, int row, const RFGob&, bool isSecondPane = false);
// The visible part of a column in a row, without what the split bar or objects of the foreground cover.
std::optional<CVRect> rfInstanceGetColumnRect(RFInstance&, int row, const RFColumnGob&, bool isSecondPane = false);
