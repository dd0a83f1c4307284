// Windows that hold or show reports. A handle is a small number that is never given twice, so that one whose window is
// gone finds nothing.
#pragma once

#include "rf/engine/common/instance.h"

#include <string>

struct RFControlWindow {
    uint32_t handle = 0;
    uint32_t style = 0;
    std::u16string name;
    RFInstance* report = nullptr;
};

// 0 when the report is gone or has a window already.
uint32_t rfControlCreate(RFInstance& report, uint32_t style, std::u16string_view name);
// The report that the window shows; null when there is no such window or report.
RFInstance* rfControlReport(uint32_t handle);
uint32_t rfControlOf(const RFInstance& report); // 0 for none
void rfControlForget(const RFInstance& report);
