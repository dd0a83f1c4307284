/*
 * Works out size, lie and scale of the paper from a report's print settings, in pixels of the
 * resolution that a caller names. The constructor reads the settings into members, and the size
 * methods go by these alone. size() takes the report's own numbers or its band of labels first,
 * then the paper code, and last the given sheet or the default paper. For labels the constructor
 * already calls some of these methods, so the order in which it sets the members matters.
 */
#include "rf/output/print/report_paper.h"

#include "platform/printing/printers.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"

#include <algorithm>
#include <cmath>

namespace {
constexpr int kInReportUnits = 255, kInMillimetres = 256; // paper codes for a size of the report's own
constexpr int kLongestInInches = 200;                     // what a PDF page can be

// Length of all label rows with the margins above and below; a negative bottom margin counts as 0.
// Five rows of 1000 with a spacing of 100 and a top margin of 200 come to 5700. The product is
// made in 64 bits and then held within int32_t.
int32_t bandLength(const RFReportSettings& settings) {
    const RFLabelSettings& label = settings.label;
    const int64_t length = int64_t(label.height + label.rowsSpacing) * label.rows + settings.print.marginTop +
                           std::max(settings.print.marginBottom, 0);
    return int32_t(std::clamp<int64_t>(length, 0, INT32_MAX));
}
// Spacing counts between columns only: three columns of 2000 with 100 between them and a left
// margin of 300 make 6000 + 200 + 300 = 6500. The right margin is left out.
int32_t labelsWidth(const RFReportSettings& settings) {
    const RFLabelSettings& label = settings.label;
    const int64_t width = int64_t(label.width) * label.columns + int64_t(label.columnsSpacing) * (label.columns - 1) +
                          settings.print.marginLeft;
    return int32_t(std::clamp<int64_t>(width, 0, INT32_MAX));
}
} // namespace

RFReportPaper::RFReportPaper(const RFInstance& instance, const std::optional<CVDeviceMetrics>& sheet)
    : m_units(instance.units), m_sheet(sheet) {
    constexpr int kMonochrome = 2;
    const RFReportSettings& settings = instance.report->settings;
    const RFPrintSettings& print = settings.print;
    driverCode = print.paperSize == kInReportUnits || print.paperSize == kInMillimetres ? 0 : print.paperSize;
    orientation = rfOrientationOf(print.orientation);
    constexpr int kFanFold = 39; // 14 7/8 by 11 inches: the only paper whose perforation goes down its shorter sides
    if (driverCode == kFanFold && orientation == RFPaperOrientation::printer)
        orientation = RFPaperOrientation::landscape;
    scale = print.scale > 0 ? print.scale / 100.0 : 1;
    isColor = print.color != kMonochrome;
    m_customIn = print.paperSize == kInReportUnits   ? Measure::reportUnits
                 : print.paperSize == kInMillimetres ? Measure::millimetres
                                                     : Measure::none;
    m_customWidth = print.customPageWidth;
    m_customLength = print.customPageLength;
    // fillsSheet() runs while isBand is still false, so that its call of size() gives the ordinary
    // sheet and not the band. It also needs code, orientation and custom measure, which are set
    // above.
    isBand = instance.presentation == RFPresentation::label && !settings.label.isSheet && !fillsSheet(settings);
    m_bandLength = isBand ? bandLength(settings) : 0;
    m_labelsWidth = isBand ? labelsWidth(settings) : 0;
    if (instance.presentation == RFPresentation::label && !isBand && fitsTurnedOnly(settings))
        orientation = RFPaperOrientation::landscape;
}

// Labels that are too wide for the printer's own paper lie along it, unless the report says how they lie.
bool RFReportPaper::fitsTurnedOnly(const RFReportSettings& settings) const {
    // There is something to decide only with a given sheet, and when the report fixes neither the
    // paper's size nor its orientation.
    if (!m_sheet || orientation != RFPaperOrientation::printer || !leavesSizeOpen())
        return false;
    const CVSize sheet = size(kFineResolution, kFineResolution);
    const int width = rfPaperUnits(m_units, kFineResolution, kFineResolution).toPixelsX(labelsWidth(settings)),
              rounding = rfRoundingOnPaper(kFineResolution);
    // On a sheet of 2550 by 3300 with a rounding of 1, labels 2552 to 3301 wide are turned. At
    // 2551 they still count as fitting upright, and above 3301 turning would not help either.
    return width > sheet.width + rounding && width <= sheet.height + rounding;
}

// The labels are those of one sheet of the usual paper when it has no room for another row of them.
bool RFReportPaper::fillsSheet(const RFReportSettings& settings) const {
    if (m_customIn != Measure::none)
        return false;
    const RFUnits units = rfPaperUnits(m_units, kFineResolution, kFineResolution);
    const int32_t sheet = size(kFineResolution, kFineResolution).height, length = units.toPixelsY(bandLength(settings));
    // With a sheet 3300 long and 600 for each further row, a band of 3000 fills it, as 3600 would
    // not fit. A band of 2400 has room for one more row, and one of 3600 is longer than the sheet;
    // neither fills it.
    return length <= sheet && length + units.toPixelsY(settings.label.height + settings.label.rowsSpacing) > sheet;
}

CVSize RFReportPaper::size(int dpiX, int dpiY) const {
    const CVSize own = ownSize(dpiX, dpiY);
    // A size of 0 by 0 stands for none given. The sizes by code and from the open sheet come back
    // turned already; the report's own size is turned below, and a band is not, because ownSize()
    // has settled how it lies.
    if (own == CVSize())
        return sizeOfCode(dpiX, dpiY).value_or(openSize(dpiX, dpiY));
    // A paper of the report's own size may be wider than long without lying on its side.
    return liesOnItsSide() ? rfOrientedSize(own, orientation) : own;
}

CVSize RFReportPaper::trueSize() const {
    // A band has no paper of its own to look up, and a code outside the known papers has no true
    // size there, so both take the computed size.
    if (isBand || !rfIsKnownPaper(driverCode))
        return size(kFineResolution, kFineResolution);
    return rfOrientedSize(rfTruePaperSize(driverCode), orientation);
}

CVSize RFReportPaper::layoutSize() const {
    return rfLayoutSize(trueSize());
}

std::optional<CVSize> RFReportPaper::namedSize() const {
    // Asks customSize() and not ownSize(), so that neither the length of a band nor the
    // orientation gets into the result.
    if (const CVSize custom = customSize(kFineResolution, kFineResolution); custom != CVSize())
        return custom;
    return rfIsKnownPaper(driverCode) ? rfTruePaperSize(driverCode)
                                      : cvPaperSize(driverCode, kFineResolution, kFineResolution);
}

bool RFReportPaper::leavesSizeOpen() const {
    return ownSize(kFineResolution, kFineResolution) == CVSize() && !sizeOfCode(kFineResolution, kFineResolution);
}

CVSize RFReportPaper::openSize(int dpiX, int dpiY) const {
    if (!m_sheet)
        return rfPaperPixelSize(0, orientation, dpiX, dpiY);
    // Carries the sheet over from its own resolution: 5100 pixels at 600 dpi are 2550 at 300.
    // Adding 0.5 rounds to the nearest pixel.
    const CVSize size{int(double(m_sheet->size.width) * dpiX / m_sheet->dpiX + 0.5),
                      int(double(m_sheet->size.height) * dpiY / m_sheet->dpiY + 0.5)};
    return rfOrientedSize(size, orientation);
}

CVSize RFReportPaper::ownSize(int dpiX, int dpiY) const {
    const CVSize custom = customSize(dpiX, dpiY);
    const int length = isBand ? rfPaperUnits(m_units, dpiX, dpiY).toPixelsY(m_bandLength) : 0;
    // Without a band, or with one shorter than a pixel, only the numbers of the report count.
    if (length < 1)
        return custom;
    // The band is as wide as a sheet that lies as the report wants it, and as long as its labels.
    const std::optional<CVSize> named =
        custom.width > 0 ? std::optional(rfOrientedSize(custom, orientation)) : sizeOfCode(dpiX, dpiY);
    // The width comes from the first that is there: custom size, paper code, given sheet, default
    // paper.
    const int width = named     ? named->width
                      : m_sheet ? int(std::lround(double(m_sheet->size.width) * dpiX / m_sheet->dpiX))
                                : rfPaperPixelSize(0, orientation, dpiX, dpiY).width;
    // Labels that are too wide for a roll lie along it.
    const int along = rfPaperUnits(m_units, dpiX, dpiY).toPixelsX(m_labelsWidth), rounding = rfRoundingOnPaper(dpiX);
    // On a roll 600 wide, labels that take 800 across and 500 down give a sheet of 800 by 600.
    // They are turned only if their length fits across the roll, and if the width was given by a
    // sheet or by the report.
    if ((m_sheet || custom.width > 0) && along > width + rounding && length <= width + rounding)
        return {std::min(along, kLongestInInches * dpiX), width};
    return {width, std::min(length, kLongestInInches * dpiY)};
}

CVSize RFReportPaper::customSize(int dpiX, int dpiY) const {
    double width = 0, length = 0;
    if (m_customIn == Measure::millimetres) {
        // An inch is 254 tenths of a millimetre: 210 mm at 300 dpi are 2100 * 300 / 254, cut to
        // 2480 pixels.
        width = m_customWidth * 10. * dpiX / 254;
        length = m_customLength * 10. * dpiY / 254;
    } else if (m_customIn == Measure::reportUnits) {
        const RFUnits units = rfPaperUnits(m_units, dpiX, dpiY);
        width = units.toPixelsX(m_customWidth);
        length = units.toPixelsY(m_customLength);
    }
    // One side alone makes no size: unless both come to at least a pixel, the answer is 0 by 0,
    // and callers look elsewhere.
    if (width < 1 || length < 1)
        return {};
    return {int(std::min<double>(width, kLongestInInches * dpiX)),
            int(std::min<double>(length, kLongestInInches * dpiY))};
}

std::optional<CVSize> RFReportPaper::sizeOfCode(int dpiX, int dpiY) const {
    if (rfIsKnownPaper(driverCode))
        return rfPaperPixelSize(driverCode, orientation, dpiX, dpiY);
    const std::optional<CVSize> paper = cvPaperSize(driverCode, dpiX, dpiY);
    return paper ? std::optional(rfOrientedSize(*paper, orientation)) : std::nullopt;
}
