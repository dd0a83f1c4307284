// The paper that a report asks for. Whoever prints, previews or saves pages reads it once and hands it down.
#pragma once

#include "rf/output/print/paper.h"

#include <optional>

struct RFReportSettings;

class RFReportPaper {
public:
    // What the report leaves open is as on that sheet, otherwise letter.
    explicit RFReportPaper(const RFInstance& instance, const std::optional<CVDeviceMetrics>& sheet = {});

    int driverCode = 0; // 0 when the report leaves the paper to the printer, or gives its size in numbers
    RFPaperOrientation orientation = RFPaperOrientation::printer;
    bool isBand = false; // endless, for labels that follow each other: the sheet is as long as their rows
    double scale = 1;    // of everything on it: with a half, a sheet takes twice as much in both directions
    bool isColor = true;

    CVSize size(int dpiX, int dpiY) const; // in pixels of a resolution
    CVSize trueSize() const;               // of the sheet itself, in pixels of kFineResolution
    CVSize layoutSize() const;             // the same in pixels of kPaperResolution
    // What the report gives in numbers, as it gives it; 0 by 0 when it does not.
    CVSize ownSize(int dpiX, int dpiY) const;
    // Of the paper that the report names, upright, in pixels of kFineResolution. Nothing when it names none.
    std::optional<CVSize> namedSize() const;
    bool leavesSizeOpen() const; // to the printer, which alone may know the paper of that code
    bool liesOnItsSide() const { return orientation == RFPaperOrientation::landscape && !isBand; }

private:
    bool fillsSheet(const RFReportSettings& settings) const;
    bool fitsTurnedOnly(const RFReportSettings& settings) const;
    CVSize customSize(int dpiX, int dpiY) const;
    std::optional<CVSize> sizeOfCode(int dpiX, int dpiY) const;
    CVSize openSize(int dpiX, int dpiY) const;

    enum class Measure { none, reportUnits, millimetres };
    Measure m_customIn = Measure::none;
    int32_t m_customWidth = 0, m_customLength = 0;
    int32_t m_bandLength = 0, m_labelsWidth = 0; // in report units
    RFUnits m_units;
    std::optional<CVDeviceMetrics> m_sheet;
};
