// Paints a report as `instance.view` shows it: bands and rows in their places, every object as it looks while nobody
// edits it. Windows, previews, printers and PDF files all go through here; only the device differs.
#pragma once

#include "platform/draw/device.h"

#include <cstdint>

struct RFInstance;

// Paints what lies in `update`, in pixels of the device; rows outside of it cost nothing. The report has been laid out
// for the view's size. Throws RFInvalidObjectException when host code destroyed the report meanwhile.
void rfPaintReport(RFInstance& instance, CVDevice& device, const CVRegion& update);

// What the function GETPAINTDC names while the host paints a computed field; null for any other number.
struct RFPaintDevice {
    RFInstance& instance;
    CVDevice& device;
};
const RFPaintDevice* rfPaintDevice(int32_t handle);
