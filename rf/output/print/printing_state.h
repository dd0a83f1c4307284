// Turns a report into what a sheet shows while this object lives, and back into what its window showed.
#pragma once

#include "platform/draw/device.h"
#include "rf/engine/common/instance.h"

class RFPrintingState {
public:
    RFPrintingState(RFInstance& instance, const CVDeviceMetrics& sheet, bool keepsBorder);
    ~RFPrintingState(); // nothing when the report is gone
    RFPrintingState(const RFPrintingState&) = delete;

private:
    void layOut(int32_t width, int32_t height);

    RFInstance& m_instance;
    RFInstanceGuard m_guard;
    RFUnits m_units;
    RFView m_view;
    int32_t m_pageHeight;
};
