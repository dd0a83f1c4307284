// Where finished pages go: a printer, a PDF file, pictures, or recordings for a test. One page loop serves them all.
#pragma once

#include "platform/draw/device.h"

class CVSheetTarget {
public:
    virtual ~CVSheetTarget() = default; // what was not finished leaves nothing behind

    virtual const CVDeviceMetrics& metrics() const = 0;
    // The device is good until endSheet. None when no page can be started. A sheet that was not ended is dropped.
    virtual CVDevice* beginSheet() = 0;
    virtual bool endSheet() = 0;
    // What follows is another copy, or for another reader: it begins on paper of its own.
    virtual bool beginPaper() { return true; }
    virtual bool finish() = 0;
};

// What becomes of a colour on a sheet without colours.
constexpr CVColor cvGrayed(CVColor color) {
    const int gray = (11 * cvRed(color) + 16 * cvGreen(color) + 5 * cvBlue(color)) / 32;
    return cvRgb(gray, gray, gray);
}
// Printers make grey of dots. Letters in a dark colour are black, so that small ones stay sharp.
constexpr CVColor cvGrayedLetter(CVColor color) {
    const CVColor gray = cvGrayed(color);
    return cvRed(gray) < 128 ? kBlack : gray;
}
