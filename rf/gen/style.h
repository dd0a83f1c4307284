// What a style string asks for: "style(type=grid) column(font.face='Arial') group(1 newpage) title('Sales')".
#pragma once

#include "platform/draw/text/font.h"
#include "rf/engine/report/measures/units.h"
#include "rf/engine/report/presentation.h"

#include <optional>
#include <vector>

struct RFInstance;

enum class RFStyleType { tabular, form, label, graph, crosstab, group, nested, ole, richText };

// In report units. Defaults that depend on the type do not replace a length from the string.
struct RFStyleLength {
    int64_t value = 0;
    bool isGiven = false;
    operator int64_t() const { return value; }
};

// Of all columns, or of all headings and labels.
struct RFStyleLook {
    CVFontSpec font;
    int32_t color = 0, backgroundColor = 536870912, backgroundMode = 1, border = 0;
};

struct RFStyleLabels {
    int32_t columns = 0, columnSpacing = 0, rows = 0, rowSpacing = 0, width = 0, height = 0;
    int32_t ellipseHeight = 0, ellipseWidth = 0;
    std::u16string_view shape = u"roundrectangle";
    bool isSheet = false, isTopDown = false;
    std::optional<std::u16string> name;
};

struct RFStyleRichText {
    bool headerFooter = false, wordWrap = false, popMenu = false, displayOnly = false, rulerBar = false;
    bool tabBar = false, toolBar = false, pictureFrame = false, inputFieldNamesVisible = false;
    bool inputFieldsVisible = true, tabsVisible = false, returnsVisible = false, spacesVisible = false;
    int32_t inputFieldBackColor = 0, backColor = 0;
    std::optional<std::u16string> initialFile;
};

struct RFStyleCrosstab {
    std::optional<std::u16string> columns, rows, values, sourceNames;
    bool isOnly = false, isDynamic = false;
    int32_t rowCount = 0, columnCount = 0, valueCount = 0;
    std::vector<std::u16string> computations; // the aggregate function of each value
};

struct RFSyntaxGenStyle {
    RFStyleType type = RFStyleType::tabular;
    RFPresentation processing = RFPresentation::simple;
    RFUnits units;
    int32_t widestColumn = 0;
    bool isQuery = false, isReport = false, qualifiesNames = false;
    int32_t headerLevels = 0;

    RFStyleLength leftMargin, horizontalSpread, verticalSpread, verticalSize;
    RFStyleLength headerTop, headerBottom, detailTop, detailBottom;

    RFStyleLook fields, headings;
    int32_t headingAlignment = 2;
    bool autoSelect = true, autoHScroll = true, autoVScroll = false, focusRectangle = false;

    int32_t timerInterval = 0, color = 0, rowsPerDetail = 1, rowResize = 0;
    int32_t marginLeft = 0, marginRight = 0, marginTop = 0, marginBottom = 0;
    bool previewButtons = false;
    std::optional<std::u16string> messageTitle, title;

    std::vector<int> groupColumns; // counted from 1
    bool newPage = false, resetPageCount = false;
    bool showsTreeLines = false;
    int32_t treeIndent = 0; // pixels

    int32_t htmlBorder = 0, cellPadding = 1, cellSpacing = 1;
    bool generatesCss = false, noWrap = false;

    RFStyleLabels labels;
    RFStyleRichText richText;
    RFStyleCrosstab crosstab;

    bool isTree() const { return processing == RFPresentation::tree || processing == RFPresentation::treeGrid; }
};

// False when the string is wrong. Everything before the mistake is used.
bool rfSyntaxGenHasTotals(std::u16string_view function); // "sum" and the like, of a crosstab's values
bool rfSyntaxGenReadStyleString(RFSyntaxGenStyle&, std::u16string_view text, const RFInstance* sourceReport);
