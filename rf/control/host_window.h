// A registered window of the host, so that it can contain reports and get their events.
#pragma once

#include "include/rowframe/editing.h"
#include "platform/windows/parent.h"

uint32_t rfHostWindowCreate(const CVParent& window, RFWindowProcedure procedure);
// Also destroys the reports in the window, but not the window itself, which belongs to the host. False for an unknown
// handle.
bool rfHostWindowRelease(uint32_t handle);
// The handle of the innermost host window that is `inner` or contains it; 0 for none.
uint32_t rfHostWindowAround(const CVParent& inner);
