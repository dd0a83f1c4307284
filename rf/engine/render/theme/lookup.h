// What a theme says about the look of a report in its window: colours and borders that take the place of the
// definition's, and flat parts of controls instead of the classic ones. Paper knows no theme.
#pragma once

#include "platform/draw/pictures/picture.h"
#include "rf/engine/objects/gob.h"
#include "rf/engine/render/theme/control_parts.h"

#include <optional>

struct RFInstance;

// Without a colour of the theme, that of the definition is used.
using RFThemeColor = std::optional<CVColor>;

// The style of one kind of object.
struct RFObjectStyle {
    enum class Border { asDefined, always, never };

    RFThemeColor text, background;
    Border border = Border::asDefined; // every border that remains becomes a box
    CVColor borderColor = kBlack;
};

// Of grids and crosstabs.
struct RFGridStyle {
    bool showsHorizontalLines = true, showsVerticalLines = true;
    RFThemeColor lines;
};

// Shown instead of a box or an arrow.
struct RFPartPictures {
    CVPicture chosen, open, other;
};

// An RFReportStyle that is not filled in changes nothing.
struct RFReportStyle {
    std::optional<RFObjectStyle> column, compute, text, groupBox, picture, button, graph, blob, ink, ole;
    RFThemeColor header, detail, footer, summary; // instead of the colour of a band that has one
    RFThemeColor bareHeader, headerText;          // for a header without a colour, and for the texts in it
    RFThemeColor selection, selectionText;
    std::optional<RFGridStyle> grid;

    RFPartPictures checkBoxes, radioButtons;
    CVPicture arrow; // of a drop-down
    RFThemeColor arrowBackground;
    std::optional<RFCtrlDrawService> controls;

    const RFObjectStyle* of(RFObjectKind) const; // null for none
};

RFReportStyle rfThemeGetReportStyle(const RFInstance&);
// What a theme has for a colour of the definition: it replaces constant colours only, not those with an expression.
RFThemeColor rfThemeColorFor(const RFProperty& defined, RFThemeColor ofTheme);
bool rfThemeHasReportStyle(const RFInstance&); // false for a theme that only changes controls
// The colour of the window behind the report.
RFThemeColor rfThemeGetBackground(const RFInstance&);
