// Windows that hold or show reports.
#pragma once

#include "rf/control/rowframe_ctrl.h"

// Makes the window of a report that has none. A visible window needs the thread of the windows. OnCreate must be called
// afterwards.
uint32_t rfControlCreate(RFInstance& instance, uint32_t style, std::u16string_view name, CVSize size,
                         uint32_t parent = 0);
// The window keeps its handle, place and style. Its old report ends.
void rfControlReplaceReport(uint32_t handle, RFInstance& instance);
// The report that the window shows; null when there is no such window or report, or another thread is at work with it.
RFInstance* rfControlReport(uint32_t handle);
RFInstance* rfPeekAtReport(uint32_t handle); // only the address, even while another thread works with the report
RFRowframeCtrl* rfWindowGetRowframeCtrl(uint32_t handle); // likewise
uint32_t rfControlOf(const RFInstance& instance);         // 0 for none
// Ends a report that is alive, and its window if it has one.
void rfDestroyReport(RFInstance& instance);
void rfDestroyChildReports(uint32_t parent);
// The invisible window of a nested report, made when a host first asks for it. 0 without a report.
uint32_t rfNestedWindow(RFInstance* child);
