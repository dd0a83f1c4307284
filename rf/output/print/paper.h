// Sheets of paper: their sizes and what of them the margins leave.
#pragma once

#include "platform/draw/device.h"
#include "rf/engine/report/measures/units.h"

struct RFInstance;

enum class RFPaperOrientation { printer = 0, portrait = 1, landscape = 2 };

// For the codes of "print.orientation" and the PDF settings: 1 is landscape, 2 portrait.
RFPaperOrientation rfOrientationOf(int code);

bool rfIsKnownPaper(int paperCode);
// The size of a paper code of the printer drivers, 1 to 41; any other is the paper of the user's country, or letter.
// Pixels of the resolution.
CVSize rfPaperPixelSize(int paperCode, RFPaperOrientation orientation, int dpiX, int dpiY);
// The sizes in pixels are rounded. The true ones are of the sheets themselves, upright, in pixels of kFineResolution.
inline constexpr int kFineResolution = 7200; // hundredths of a point
CVSize rfTruePaperSize(int paperCode);
// The paper kinds of the PDF settings: 1 to 4 are A1 to A4, 5 letter and 6 legal, any other is that of the user's
// country, or A4.
CVSize rfTruePdfPaperSize(int paperKind);
CVSize rfLayoutSize(CVSize trueSize); // in the pixels that pages are laid out in
// Width and height change places when they contradict the orientation.
CVSize rfOrientedSize(CVSize size, RFPaperOrientation orientation);

// What a sheet takes when everything on it is printed at a scale.
CVSize rfScaledSheet(CVSize sheet, double scale);
// A report's units for a resolution, free of any zoom.
RFUnits rfPaperUnits(RFUnits units, int dpiX, int dpiY);

struct RFMargins {
    int left = 0, top = 0, right = 0, bottom = 0;
    bool operator==(const RFMargins&) const = default;
};

// The report's margins in pixels of a sheet. Those that leave no room in one direction are dropped in it.
RFMargins rfDeviceMargins(const RFInstance& instance, const CVDeviceMetrics& sheet);
