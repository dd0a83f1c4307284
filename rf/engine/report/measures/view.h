// What part of a report lies on the surface that shows it: a window, or a sheet that is printed or previewed. All in
// pixels of that surface.
#pragma once

#include <cstdint>
#include <memory>

class CVPicture;

// How a window marks the current row.
struct RFRowIndicator {
    enum class Kind : int16_t { none = 0, frame = 1, hand = 2, picture = 3 };
    Kind kind = Kind::none;
    std::shared_ptr<const CVPicture> picture;
    int32_t x = 0, y = 0; // from the corner of the row
};

// How far a window can be scrolled.
struct RFScrollLimits {
    int32_t x = 0, secondX = 0;
    // A window that is lower than a row scrolls inside that row: `top` is where the row begins then.
    int32_t top = 0, bottom = 0;
};

struct RFView {
    int32_t width = 0, height = 0; // on paper without the right and the bottom margin

    // The strip of all rows is seen from here on.
    int32_t scrollX = 0, scrollY = 0;
    int32_t splitX = 0;        // of the split bar; 0: one pane
    int32_t secondScrollX = 0; // of the pane behind it
    RFScrollLimits limits;

    int32_t marginLeft = 0, marginTop = 0, marginRight = 0, marginBottom = 0;

    int firstRow = 0, lastRow = -1; // seen, counted from 0

    RFRowIndicator rowIndicator;
    bool hasFocus = false;
    bool isWhole = false; // one picture of all rows: there are no pages

    // On paper
    int pageNumber = 0;  // from 1, while a page is printed or painted; else 0
    int sheetAcross = 0; // how many sheets to the right, for reports wider than a sheet
    int printColumn = 0; // newspaper column from 1; 0: none
};
