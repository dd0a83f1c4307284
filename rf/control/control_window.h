// Windows that hold or show reports. A handle is a small number that is never given twice, so that one whose window is
// gone finds nothing.
#pragma once

#include "rf/control/view_window.h"

#include <string>

struct RFControlWindow {
    uint32_t handle = 0;
    uint32_t style = 0;
    std::u16string name;
    RFInstance* report = nullptr;
    std::unique_ptr<RFRowframeCtrl> view; // what users see; none for a data store
};

// 0 when the report has a window already, or when this thread can have none that is seen.
uint32_t rfControlCreate(RFInstance& report, uint32_t style, std::u16string_view name, CVSize size = {});
// The report that the window shows; null when there is no such window or report.
RFInstance* rfControlReport(uint32_t handle);
RFRowframeCtrl* rfControlView(uint32_t handle); // null for data stores, too
uint32_t rfControlOf(const RFInstance& report); // 0 for none
void rfControlForget(const RFInstance& report);
