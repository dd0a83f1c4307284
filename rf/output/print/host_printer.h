// A print job that the host runs itself: it lends the pixels of a sheet and takes every finished one.
#pragma once

#include "include/rowframe.h"
#include "platform/draw/painter_device.h"
#include "platform/draw/sheet_target.h"

#include <optional>

class RFHostSheets final : public CVSheetTarget {
public:
    static bool isUsable(const RFHostPrinter& printer);
    explicit RFHostSheets(const RFHostPrinter& printer);

    const CVDeviceMetrics& metrics() const override { return m_metrics; }
    CVDevice* beginSheet() override;
    bool endSheet() override;
    bool finish() override { return true; } // the host may go on with other reports

private:
    const RFHostPrinter m_printer;
    const CVDeviceMetrics m_metrics;
    std::optional<CVPictureDevice> m_device;
};
