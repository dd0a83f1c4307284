// The pages of a chart's property sheet.
#pragma once

#include "resources/dialogs/template.h"

namespace graphpage {

// Each page has an enum of this name in its own namespace, so one word can stand for different
// numbers: kRotation is 1615 here and 1913 on the text page. kView and kSettings are panels, which
// other rows of the table name as the place they are inside.
enum Control {
    kLegend = 1517,
    kOverlap = 1527,
    kGap = 1528,
    kTitle = 1529,
    kPreview = 1547,
    kSeriesSort = 1554,
    kCategorySort = 1555,
    kTypes = 1557,
    kOverlapSpin = 1558,
    kGapSpin = 1559,
    kLegendLabel = 1560,
    kElevation = 1614,
    kRotation = 1615,
    kPerspective = 1616,
    kDepth = 1619,
    kDepthSpin = 1622,
    kView = 1590,
    kSettings = 1591,
};

using enum CVControlKind;
// The gallery and kView stand side by side; kSettings spans both below. In kView the picture
// covers columns 1 and 2, with the perspective bar to its left, the elevation bar to its right and
// the rotation bar underneath. Arrows stand one column to the right of their edit, in the same
// row. A label has to come right before its control, or its mnemonic leads elsewhere. Each
// mnemonic occurs once on the page: S belongs to Series Sort, so Spacing has G.
inline constexpr CVControl kControls[] = {
    {kTypes, gallery, u"Graph Type", {0, 0}, 0, 64, 14},
    {kView, panel, u"", {0, 1}, 0, 44},
    {kNoId, label, u"&Perspective", {0, 0, 1, 2}, kView},
    {kPerspective, barDown, u"", {1, 0}, kView},
    {kPreview, picture, u"", {1, 1, 1, 2}, kView, 44, 12},
    {kNoId, label, u"&Elevation", {0, 3}, kView},
    {kElevation, barDown, u"", {1, 3}, kView},
    {kNoId, label, u"&Rotation", {2, 0, 1, 2}, kView},
    {kRotation, barAcross, u"", {2, 2}, kView, 30},
    {kSettings, panel, u"", {1, 0, 1, 2}},
    {kNoId, label, u"&Title:", {0, 0}, kSettings},
    {kTitle, edit, u"", {0, 1, 1, 4}, kSettings},
    {kNoId, label, u"&Series Sort:", {1, 0}, kSettings},
    {kSeriesSort, dropList, u"", {1, 1}, kSettings, 16},
    {kNoId, label, u"&Category Sort:", {2, 0}, kSettings},
    {kCategorySort, dropList, u"", {2, 1}, kSettings},
    {kLegendLabel, label, u"&Legend Location:", {3, 0}, kSettings},
    {kLegend, dropList, u"", {3, 1}, kSettings},
    {kNoId, label, u"&Overlap (% of width):", {1, 2}, kSettings},
    {kOverlap, edit, u"", {1, 3}, kSettings, 6},
    {kOverlapSpin, arrows, u"", {1, 4}, kSettings},
    {kNoId, label, u"Spacin&g (% of width):", {2, 2}, kSettings},
    {kGap, edit, u"", {2, 3}, kSettings},
    {kGapSpin, arrows, u"", {2, 4}, kSettings},
    {kNoId, label, u"&Depth (% width):", {3, 2}, kSettings},
    {kDepth, edit, u"", {3, 3}, kSettings},
    {kDepthSpin, arrows, u"", {3, 4}, kSettings},
};
// Each control above names a row, so none lands among the buttons at the foot.
inline constexpr CVDialogTemplate kTemplate = {u"Graph", kControls};

} // namespace graphpage

namespace axispage {

// kScale is a list, kScaleGroup the frame that holds it and others. The numbers from 1780 to 1784
// belong to the panel and the groups, and rows of the table refer to them.
enum Control {
    kLabel = 1710,
    kAutoScale = 1712,
    kScale = 1713,
    kMaximum = 1715,
    kMinimum = 1716,
    kRoundTo = 1717,
    kMajorNumber = 1721,
    kMajorTicks = 1722,
    kDropLines = 1723,
    kMajorGrid = 1724,
    kMinorNumber = 1731,
    kMinorTicks = 1732,
    kMinorGrid = 1734,
    kPrimary = 1741,
    kSecondary = 1742,
    kFrame = 1743,
    kOrigin = 1744,
    kShadeBackEdge = 1745,
    kUnit = 1795,
    kDataType = 1796,
    kLabelEvery = 1797,
    kHead = 1780,
    kScaleGroup = 1781,
    kMajorGroup = 1782,
    kMinorGroup = 1783,
    kLineGroup = 1784,
};

using enum CVControlKind;
inline constexpr CVControl kControls[] = {
    {kHead, panel, u"", {0, 0, 1, 2}},
    {kNoId, label, u"&Label:", {0, 0}, kHead},
    {kLabel, edit, u"", {0, 1}, kHead, 30},
    {kShadeBackEdge, checkBox, u"Shade Back &Edge", {0, 2}, kHead},
    {kScaleGroup, group, u"Scale", {1, 0}, 0, 40, 1},
    {kAutoScale, checkBox, u"A&utoscale", {0, 0, 1, 3}, kScaleGroup},
    {kNoId, label, u"Data &Type:", {1, 0}, kScaleGroup},
    {kDataType, dropList, u"", {1, 1, 1, 2}, kScaleGroup},
    {kNoId, label, u"&Round Maximum To:", {2, 0}, kScaleGroup},
    {kRoundTo, edit, u"", {2, 1}, kScaleGroup, 6},
    {kUnit, dropList, u"Unit", {2, 2}, kScaleGroup, 14},
    {kNoId, label, u"Mi&nimum:", {3, 0}, kScaleGroup},
    {kMinimum, edit, u"", {3, 1, 1, 2}, kScaleGroup},
    {kNoId, label, u"Ma&ximum:", {4, 0}, kScaleGroup},
    {kMaximum, edit, u"", {4, 1, 1, 2}, kScaleGroup},
    {kNoId, label, u"&Scale:", {5, 0}, kScaleGroup},
    {kScale, dropList, u"", {5, 1, 1, 2}, kScaleGroup},
    {kMajorGroup, group, u"Major Divisions", {1, 1}, 0, 30},
    {kNoId, label, u"Nu&mber:", {0, 0}, kMajorGroup},
    {kMajorNumber, edit, u"", {0, 1}, kMajorGroup, 14},
    {kNoId, label, u"Tic&ks:", {1, 0}, kMajorGroup},
    {kMajorTicks, dropList, u"", {1, 1}, kMajorGroup},
    {kNoId, label, u"&Grid:", {2, 0}, kMajorGroup},
    {kMajorGrid, dropList, u"", {2, 1}, kMajorGroup},
    {kNoId, label, u"&Drop Lines:", {3, 0}, kMajorGroup},
    {kDropLines, dropList, u"", {3, 1}, kMajorGroup},
    {kNoId, label, u"Label E&very:", {4, 0}, kMajorGroup},
    {kLabelEvery, edit, u"", {4, 1}, kMajorGroup},
    {kLineGroup, group, u"Line Style", {2, 0}, 0, 0, 1},
    {kNoId, label, u"&Primary:", {0, 0}, kLineGroup},
    {kPrimary, dropList, u"", {0, 1}, kLineGroup, 14},
    {kNoId, label, u"Secondar&y:", {1, 0}, kLineGroup},
    {kSecondary, dropList, u"", {1, 1}, kLineGroup},
    {kNoId, label, u"&Origin:", {2, 0}, kLineGroup},
    {kOrigin, dropList, u"", {2, 1}, kLineGroup},
    {kNoId, label, u"&Frame:", {3, 0}, kLineGroup},
    {kFrame, dropList, u"", {3, 1}, kLineGroup},
    {kMinorGroup, group, u"Minor Divisions", {2, 1}},
    {kNoId, label, u"Num&ber:", {0, 0}, kMinorGroup},
    {kMinorNumber, edit, u"", {0, 1}, kMinorGroup, 14},
    {kNoId, label, u"Ti&cks:", {1, 0}, kMinorGroup},
    {kMinorTicks, dropList, u"", {1, 1}, kMinorGroup},
    {kNoId, label, u"Gr&id:", {2, 0}, kMinorGroup},
    {kMinorGrid, dropList, u"", {2, 1}, kMinorGroup},
};
inline constexpr CVDialogTemplate kTemplate = {u"Axis", kControls};

} // namespace axispage

namespace textpage {

// kFormat is the list for the display format, kFormats the button beside it. kHeightLabel can be
// reached by its number, which the labels with kNoId cannot.
enum Control {
    kFormats = 1902,
    kTextColor = 1910,
    kBackground = 1911,
    kAlignment = 1912,
    kRotation = 1913,
    kAutoSize = 1914,
    kFormat = 1915,
    kSample = 1916,
    kExpression = 1919,
    kMore = 1920,
    kObjects = 1921,
    kFace = 1923,
    kStyle = 1924,
    kHeight = 1925,
    kHeightLabel = 1928,
    kUnderline = 1929,
    kSampleGroup = 1930,
    kFoot = 1980,
};

using enum CVControlKind;
// The list of objects covers rows 1 to 7 and so ends level with the sample, whose row names a
// height and grows with the dialog. Tab follows the table and not the rows: from the height down
// column 3 to Autosize and Underline, then back to the alignment in column 1. The foot is a panel
// with its own grid, so its columns need not match those above.
inline constexpr CVControl kControls[] = {
    {kNoId, label, u"&Text Object:", {0, 0}},
    {kObjects, list, u"", {1, 0, 7, 1}, 0, 24},
    {kNoId, label, u"Fo&nt:", {0, 1}},
    {kFace, dropList, u"", {1, 1}, 0, 24},
    {kNoId, label, u"Font St&yle:", {0, 2}},
    {kStyle, dropList, u"", {1, 2}, 0, 20},
    {kHeightLabel, label, u"&Height", {0, 3}},
    {kHeight, editableList, u"", {1, 3}, 0, 12},
    {kAutoSize, checkBox, u"Auto&size", {3, 3}},
    {kUnderline, checkBox, u"&Underline", {5, 3}},
    {kNoId, label, u"A&lignment:", {2, 1}},
    {kAlignment, dropList, u"", {3, 1}},
    {kNoId, label, u"&Rotation:", {2, 2}},
    {kRotation, dropList, u"", {3, 2}},
    {kNoId, label, u"Text &Color:", {4, 1}},
    {kTextColor, dropList, u"", {5, 1}},
    {kNoId, label, u"&Background Color:", {4, 2}},
    {kBackground, dropList, u"", {5, 2}},
    {kSampleGroup, group, u"Sample", {7, 1, 1, 3}, 0, 0, 6},
    {kSample, picture, u"", {0, 0}, kSampleGroup, 20, 5},
    {kFoot, panel, u"", {8, 0, 1, 4}},
    {kNoId, label, u"Display &Expression:", {0, 0}, kFoot},
    {kExpression, edit, u"", {0, 1}, kFoot, 30},
    {kMore, button, u"&More...", {0, 2}, kFoot},
    {kNoId, label, u"&Display Format:", {1, 0}, kFoot},
    {kFormat, editableList, u"", {1, 1}, kFoot},
    {kFormats, button, u"&Formats...", {1, 2}, kFoot},
};
inline constexpr CVDialogTemplate kTemplate = {u"Graph Text", kControls};

} // namespace textpage
