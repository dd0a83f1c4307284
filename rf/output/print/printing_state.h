// Turns a report into what a sheet shows while this object lives, and back into what its window showed.
#pragma once

#include "platform/draw/desktop_colors.h"
#include "platform/draw/device.h"
#include "rf/engine/report/instance.h"

class RFPrintingState {
public:
    RFPrintingState(RFInstance& instance, const CVDeviceMetrics& sheet);
    // Without restore() the report only gets its measures back, and is laid out when it is needed next.
    ~RFPrintingState();
    RFPrintingState(const RFPrintingState&) = delete;

    // Lays the report out as it was, and shows it again. That may run host code, which a destructor must not.
    void restore();

private:
    void layOut(); // throws RFGivenUp when the user ends it
    void restoreMeasures();

    RFInstance& m_instance;
    const RFUnits m_units;
    RFView m_view;
    const int32_t m_pageHeight;
    const bool m_wasLaidOut;               // a host that only prints needs no other layout
    const CVDesktopColors m_colors{false}; // paper has no desktop colours
    bool m_isRestored = false;
};
