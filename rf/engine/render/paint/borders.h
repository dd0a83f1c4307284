// Frames around objects: they stand outside of the object's rectangle.
#pragma once

#include "platform/draw/device.h"

struct RFInstance;

// The numbers are used in definitions, up to raised.
struct RFBorderStyle {
    static constexpr int none = 0, shadowBox = 1, box = 2, resize = 3, underline = 4, lowered = 5, raised = 6;
    static constexpr int buttonUp = 7, buttonDown = 8; // as buttons are painted
    static constexpr int ridge = 9, groove = 10;       // frames of group boxes on web pages
};

struct RFBorderWidths {
    int left = 0, top = 0, right = 0, bottom = 0;
    bool operator==(const RFBorderWidths&) const = default;
};
// In pixels of the report's device, at its zoom.
RFBorderWidths GetBorderMetrics(const RFInstance&, int border);
CVRect InflateByBorder(const RFInstance&, const CVRect& rect, int border);
// Converts pixels of a screen at 100% to pixels of the report's device and zoom; at least one.
CVSize rfZoomedMetric(const RFInstance&, CVSize size);

struct RFBorderLook {
    int border = 0;
    CVColor color = GetSysColor(CVSystemColor::windowText); // of a box
    CVRect gap = {};                                        // is not drawn, as behind the caption of a group box
    bool isEngraved = false;                                // the frame of a group box is a groove or a ridge
};
void DrawBorder(CVDevice&, const RFInstance&, const CVRect& rect, const RFBorderLook&);

// Draws one ring of a colour just inside the rectangle, except in the gap.
void rfFillFrameBands(CVDevice&, const CVRect& outer, int width, CVColor, const CVRect& gap = {});

// A frame of several rings, whose colours change from the outer to the inner one.
struct RFBevel {
    CVColor outerTopLeft, innerTopLeft, innerBottomRight, outerBottomRight;
};
void DrawBevelFrame(CVDevice&, const CVRect& outer, int thickness, int lineWidth, const RFBevel&,
                    const CVRect& gap = {});
// The width of a bevel's lines, which is larger on printers with a high resolution.
int rfBevelLineWidth(const RFInstance&);
