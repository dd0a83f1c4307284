// Sheets of paper: their sizes and what of them the margins leave.
#pragma once

#include "platform/draw/device.h"
#include "rf/engine/report/units.h"

struct RFInstance;

enum class RFPaperOrientation { printer = 0, portrait = 1, landscape = 2 };

// Paper codes for a size of the report's own.
inline constexpr int kPaperInReportUnits = 255, kPaperInMillimetres = 256;
inline constexpr int kLongestPaperInInches = 200; // what a PDF page can be

bool rfIsKnownPaper(int paperCode);
// The size of a paper code of the printer drivers, 1 to 41; any other is a letter sheet. Pixels of the resolution.
CVSize rfPaperPixelSize(int paperCode, RFPaperOrientation orientation, int dpiX, int dpiY);
// The paper kinds of the PDF settings: 1 to 4 are A1 to A4, 5 letter and 6 legal, any other is A4; upright.
CVSize rfPdfPaperPixelSize(int paperKind, int dpiX, int dpiY);
// Both tables are rounded. These give the sheets themselves, upright, in pixels of kFineResolution.
inline constexpr int kFineResolution = 7200; // hundredths of a point
CVSize rfTruePaperSize(int paperCode);
CVSize rfTruePdfPaperSize(int paperKind);
// Width and height change places when they contradict the orientation.
CVSize rfOrientedSize(CVSize size, RFPaperOrientation orientation);

// The report's units for a resolution, free of any zoom.
RFUnits rfPaperUnits(const RFInstance& instance, int dpiX, int dpiY);
// The size that the report gives its paper itself, as it gives it; 0 by 0 when it names none.
CVSize rfCustomPaperSize(const RFInstance& instance, int dpiX, int dpiY);
// What the report's settings ask for: "print.orientation" counts the other way round.
RFPaperOrientation rfReportOrientation(const RFInstance& instance);

// How large everything is printed, of its defined size. With a scale of 50 percent a sheet takes twice as much in both
// directions.
double rfPrintScale(const RFInstance& instance);
bool rfIsPrintedInColor(const RFInstance& instance);
CVSize rfScaledSheet(CVSize sheet, double scale);

struct RFMargins {
    int left = 0, top = 0, right = 0, bottom = 0;
    bool operator==(const RFMargins&) const = default;
};

// The report's margins in pixels of a device, measured from the edges of the sheet and given from those of the
// printable area, which counts as given when it is kept. Margins that leave no room in one direction are dropped in it.
RFMargins rfDeviceMargins(const RFInstance& instance, const CVDeviceMetrics& device, bool keepsBorder);
