// A print job that the host runs itself: it lends the pixels of a sheet and takes every finished one.
#pragma once

#include "include/rowframe.h"
#include "platform/draw/painter_device.h"
#include "platform/draw/sheet_target.h"

#include <optional>
#include <vector>

// What a report may bring of its own.
struct RFHostPage {
    // Otherwise the pages are as large as the sheet. They lie at its corner, turned with their top to the left when
    // only that fits.
    std::optional<CVSize> paper = {};
    double scale = 1; // with 0.5 they hold twice as much in both directions
    bool isColor = true;
};

class RFHostSheets final : public CVSheetTarget {
public:
    static bool isUsable(const RFHostPrinter& printer);
    explicit RFHostSheets(const RFHostPrinter& printer, const RFHostPage& page = {});

    const CVDeviceMetrics& metrics() const override { return m_metrics; }
    CVDevice* beginSheet() override;
    bool endSheet() override;
    bool finish() override { return true; } // the host may go on with other reports

private:
    const RFHostPrinter m_printer;
    const bool m_isTurned;
    const CVSize m_page; // in pixels of the host
    const double m_scale;
    const CVDeviceMetrics m_metrics;
    std::vector<uint32_t> m_turnedPage;
    std::optional<CVPictureDevice> m_device;
};
