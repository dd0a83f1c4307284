/*
 * Turns paper codes into sizes and a report's margins into pixels of a sheet. The tables hold
 * inches or millimetres, and each size is rounded to whole pixels only at the end, for a given
 * resolution or for kFineResolution. Margins go through a copy of the report's units that is set
 * to the sheet's resolution, and are then checked against the sheet in each direction on its own.
 * Nothing here changes the report.
 */
#include "rf/output/print/paper.h"

#include "platform/printing/printers.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/region.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {
struct Extent {
    double width, height;
};

// By paper code, in inches.
constexpr std::array<Extent, 42> kPapers = {{
    {8.5, 11},    {8.5, 11},      {11, 8.5},     {17, 11},      {11, 17},     {8.5, 14},      {5.5, 8.5},
    {7.25, 10.5}, {11.69, 16.54}, {8.26, 11.69}, {8.26, 11.69}, {5.83, 8.26}, {10.13, 14.33}, {7.17, 10.13},
    {8.5, 13},    {8.46, 10.83},  {10, 14},      {11, 17},      {8.5, 11},    {3.88, 8.88},   {4.13, 9.5},
    {4.5, 10.38}, {4.75, 11},     {5, 11.5},     {17, 22},      {22, 34},     {34, 44},       {4.33, 8.67},
    {6.38, 9.01}, {12.75, 18},    {9.01, 12.75}, {4.49, 6.38},  {4.49, 9.01}, {9.85, 13.9},   {6.93, 9.85},
    {6.93, 4.92}, {4.33, 9.06},   {3.88, 7.5},   {3.63, 6.5},   {14.88, 11},  {8.5, 12},      {8.5, 13},
}};

// The other papers measure whole eighths of an inch.
constexpr std::array kMetricPapers = {8, 9, 10, 11, 12, 13, 15, 27, 28, 29, 30, 31, 32, 33, 34, 35, 36};
constexpr double kMillimetresPerInch = 25.4;

// Letter, 8.5 by 11 inches, becomes 61200 by 79200.
CVSize fineSize(Extent inches) {
    return {int(std::lround(inches.width * kFineResolution)), int(std::lround(inches.height * kFineResolution))};
}

// Where a report names no paper, its user's country does.
const Extent& paperOf(int code) {
    return kPapers[std::size_t(rfIsKnownPaper(code) ? code : ShrUserPaper())];
}

struct Sides {
    int near, far;
};

// A far margin below 0 says where its edge lies, seen from the near edge of the page.
int32_t edgeOf(int32_t farMargin) {
    // Margins of 0 or more give 0, which marginsAlong takes as no edge. The lower bound is
    // -INT32_MAX because INT32_MIN has no positive counterpart.
    return -std::clamp(farMargin, -INT32_MAX, 0);
}

// With an edge given, the far margin is what remains: length 1000, near 100 and farEdge 600 give
// 300, so 600 stay between the margins. It is never below 0. Margins that together reach the whole
// length are both dropped, since nothing could be printed between them. The sums are of 64 bits,
// so two huge margins cannot overflow.
Sides marginsAlong(int64_t near, int64_t far, int farEdge, int length) {
    if (farEdge > 0)
        far = std::max<int64_t>(length - farEdge - near, 0);
    return near + far >= length ? Sides{0, 0} : Sides{int(near), int(far)};
}
} // namespace

RFPaperOrientation rfOrientationOf(int code) {
    return code == 1   ? RFPaperOrientation::landscape
           : code == 2 ? RFPaperOrientation::portrait
                       : RFPaperOrientation::printer;
}

// A square sheet contradicts neither orientation, and RFPaperOrientation::printer leaves each size
// as it is.
CVSize rfOrientedSize(CVSize size, RFPaperOrientation orientation) {
    const bool isWide = size.width > size.height;
    const bool contradicts = (orientation == RFPaperOrientation::portrait && isWide) ||
                             (orientation == RFPaperOrientation::landscape && size.width < size.height);
    return contradicts ? CVSize{size.height, size.width} : size;
}

bool rfIsKnownPaper(int paperCode) {
    return paperCode > 0 && paperCode < int(kPapers.size());
}

CVSize rfPaperPixelSize(int paperCode, RFPaperOrientation orientation, int dpiX, int dpiY) {
    const Extent& paper = paperOf(paperCode);
    // Adding 0.5 rounds to the nearest pixel: 8.5 inches at 300 dpi are 2550.
    const CVSize size{int(dpiX * paper.width + 0.5), int(dpiY * paper.height + 0.5)};
    // Some table entries lie on their side, such as code 3 with 17 by 11 inches. Without an
    // orientation of its own the sheet is given upright, 11 by 17.
    return rfOrientedSize(size,
                          orientation == RFPaperOrientation::printer ? RFPaperOrientation::portrait : orientation);
}

CVSize rfTruePaperSize(int paperCode) {
    const Extent& paper = paperOf(paperCode);
    // The table has two decimals only, so its sizes are brought back to the whole millimetre or
    // eighth that they stand for. Code 9 has 8.26 inches, which are 209.8 mm and become 210; code
    // 19 has 3.88 inches, which are 31.04 eighths and become 3.875.
    const double steps = std::ranges::count(kMetricPapers, paperCode) > 0 ? kMillimetresPerInch : 8;
    return rfOrientedSize(fineSize({std::round(paper.width * steps) / steps, std::round(paper.height * steps) / steps}),
                          RFPaperOrientation::portrait);
}

CVSize rfTruePdfPaperSize(int paperKind) {
    constexpr std::array<Extent, 6> kMillimetres = {
        {{594, 841}, {420, 594}, {297, 420}, {210, 297}, {215.9, 279.4}, {215.9, 355.6}}};
    constexpr int kA4 = 4, kLetter = 5;
    const bool isKnown = paperKind > 0 && paperKind <= int(kMillimetres.size());
    // Kinds count from 1 and the table from 0, hence the 1 that is taken off at the end, also from
    // kLetter and kA4.
    const Extent& paper = kMillimetres[size_t((isKnown ? paperKind : ShrUserPaper() == 1 ? kLetter : kA4) - 1)];
    return fineSize({paper.width / kMillimetresPerInch, paper.height / kMillimetresPerInch});
}

CVSize rfLayoutSize(CVSize trueSize) {
    return rfScaledSheet(trueSize, double(kFineResolution) / kPaperResolution);
}

// The units come by value, so the caller's own stay as they are on the screen.
RFUnits rfPaperUnits(RFUnits units, int dpiX, int dpiY) {
    units.zoom = 0;
    units.isPrinting = true;
    units.printerX = dpiX;
    units.printerY = dpiY;
    return units;
}

// Dividing makes the sheet larger for a smaller scale: at 0.5, 1000 pixels have room for what
// measures 2000. The scale must not be 0.
CVSize rfScaledSheet(CVSize sheet, double scale) {
    return {int(std::lround(sheet.width / scale)), int(std::lround(sheet.height / scale))};
}

RFMargins rfDeviceMargins(const RFInstance& instance, const CVDeviceMetrics& sheet) {
    if (instance.hasNoMargins)
        return {};
    const RFPrintSettings& print = instance.report->settings.print;
    const RFUnits units = rfPaperUnits(instance.units, sheet.dpiX, sheet.dpiY);
    // A negative margin counts as 0 here. A negative right or bottom margin takes effect through
    // edgeOf instead, which is passed beside it.
    const auto x = [&](int32_t margin) { return std::max(units.toPixelsX(margin), 0); };
    const auto y = [&](int32_t margin) { return std::max(units.toPixelsY(margin), 0); };
    const Sides across =
        marginsAlong(x(print.marginLeft), x(print.marginRight), x(edgeOf(print.marginRight)), sheet.size.width);
    const Sides down =
        marginsAlong(y(print.marginTop), y(print.marginBottom), y(edgeOf(print.marginBottom)), sheet.size.height);
    return {across.near, down.near, across.far, down.far};
}
