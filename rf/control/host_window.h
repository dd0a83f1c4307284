// A window of the host with a handle of ours, so that reports can stand in it and tell it their events.
#pragma once

#include "include/rowframe/editing.h"
#include "platform/windows/parent.h"

uint32_t rfHostWindowCreate(const CVParent& window, RFWindowProcedure procedure);
// Ends the reports in it, too; the window itself stays the host's. False when the handle is none of these.
bool rfHostWindowRelease(uint32_t handle);
// The handle of the innermost host window that is `inner` or contains it; 0 for none.
uint32_t rfHostWindowAround(const CVParent& inner);
