// How things look where nobody has said otherwise. Paper is the model: windows and web pages take their distances,
// lines and letters from here, too. Lengths are in points.
#pragma once

#include "platform/draw/color.h"

struct CVLook {
    static constexpr int kPoints = 9, kFooterPoints = 8, kMostTitlePoints = 14, kFewestTitlePoints = 10; // letters

    static constexpr double kPageMargin = 42.5;
    static constexpr double kEdge = 8;          // of a page or a window, around all that it shows
    static constexpr double kScreenWidth = 900; // that a grid may take before people must scroll
    static constexpr double kColumnGap = 8, kWidestColumnGap = 20;
    static constexpr double kCellGap = 12;   // between the columns of a grid, which people move and widen
    static constexpr double kRowPadding = 2; // above and below the texts of a row

    // From the text of a field to the outside of its frame, in forms whose fields have air
    static constexpr double kFieldBeside = 4.5, kFieldAbove = 3;

    // Between the middle of a rule and the end of its band: more than a pixel of a window, which would cut it off
    static constexpr double kBelowRule = 0.8;
    static constexpr double kHeadingRule = 1, kTotalRule = 0.5, kRowRule = 0.25;
    static constexpr CVSystemColor kPaleLine = CVSystemColor::scrollBar; // of rows; dark themes have a dark one
    static constexpr CVSystemColor kPaleText = CVSystemColor::grayText;  // at the foot of a page
    static constexpr CVSystemColor kFrame = CVSystemColor::buttonShadow; // of fields and buttons
    static constexpr CVSystemColor kAccent = CVSystemColor::highlight;   // of what is chosen, or has the keys
};
