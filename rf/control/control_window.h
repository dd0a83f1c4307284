// Windows that hold or show reports.
#pragma once

#include "rf/control/rowframe_ctrl.h"

// For a report that has no window yet. One that is to be seen must be possible on this thread. OnCreate is still due.
uint32_t rfControlCreate(RFInstance& instance, uint32_t style, std::u16string_view name, CVSize size,
                         uint32_t parent = 0);
// The window keeps its handle, place and style. Its old report ends.
void rfControlReplaceReport(uint32_t handle, RFInstance& instance);
// The report that the window shows; null when there is no such window or report, or another thread is at work with it.
RFInstance* rfControlReport(uint32_t handle);
RFInstance* rfPeekAtReport(uint32_t handle);              // its address alone, whoever is at work with it
RFRowframeCtrl* rfWindowGetRowframeCtrl(uint32_t handle); // likewise
uint32_t rfControlOf(const RFInstance& instance);         // 0 for none
// Ends a report that is alive, and its window if it has one.
void rfDestroyReport(RFInstance& instance);
void rfDestroyChildReports(uint32_t parent);
// The window of a nested report, which nobody sees; made when a host first asks for it. 0 for no report.
uint32_t rfNestedWindow(RFInstance* child);
