// The print preview shows one sheet at a time on a canvas: the paper, zoomed, and rulers around it when they are
// wanted. All in pixels of the screen, from the corner of the canvas.
#pragma once

#include "platform/draw/device.h"

struct RFInstance;

struct RFPreviewCanvas {
    RFPreviewCanvas() = default;
    // For a report whose view is that sheet.
    RFPreviewCanvas(const RFInstance& instance, const CVDeviceMetrics& sheet);

    CVSize size;
    CVSize rulers;    // thickness of those beside the paper and of those above and below it; 0 without rulers
    CVRect paper;     // zoomed
    CVRect margins;   // what they leave of the paper
    CVSize fullPaper; // not zoomed
    int zoom = 100;
    double scaleX = 1, scaleY = 1; // pixels of the canvas for one of the sheet
};

// The zoom at which the whole canvas fits into a window; 100 as soon as it fits in one direction.
int rfZoomToFit(const RFInstance& instance, const CVDeviceMetrics& sheet, CVSize window);
