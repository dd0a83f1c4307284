// Frames around objects: they stand outside of the object's rectangle.
#pragma once

#include "platform/draw/device.h"

struct RFInstance;

// The numbers stand in definitions; buttons have the last two.
enum class RFBorderStyle : int {
    none = 0,
    shadowBox = 1,
    box = 2,
    resize = 3,
    underline = 4,
    lowered = 5,
    raised = 6,
    buttonUp = 7,
    buttonDown = 8,
};

struct RFBorderWidths {
    int left = 0, top = 0, right = 0, bottom = 0;
    bool operator==(const RFBorderWidths&) const = default;
};
// In pixels of what the report is drawn on, at its zoom.
RFBorderWidths GetBorderMetrics(const RFInstance&, int border);
CVRect InflateByBorder(const RFInstance&, const CVRect& rect, int border);
// Pixels of the screen at its usual zoom, as many as they take here; at least one.
CVSize rfZoomedMetric(const RFInstance&, CVSize size);

struct RFBorderLook {
    int border = 0;
    CVColor color = GetSysColor(CVSystemColor::windowText); // of a box
    CVRect gap = {};                                        // stays free, as behind the caption of a group box
    bool isEngraved = false;                                // the frame of a group box is a groove or a ridge
};
void DrawBorder(CVDevice&, const RFInstance&, const CVRect& rect, const RFBorderLook&);

// One ring of a colour just inside the rectangle; the gap stays free.
void rfFillFrameBands(CVDevice&, const CVRect& outer, int width, CVColor, const CVRect& gap = {});

// Rings from the outside in; their colours run from the outer to the inner one.
struct RFBevel {
    CVColor outerTopLeft, innerTopLeft, innerBottomRight, outerBottomRight;
};
void DrawBevelFrame(CVDevice&, const CVRect& outer, int thickness, int lineWidth, const RFBevel&,
                    const CVRect& gap = {});
// How wide the lines of a bevel are: wider on fine printers.
int rfBevelLineWidth(const RFInstance&);
