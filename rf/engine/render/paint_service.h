// Paints a report as `instance.view` shows it: bands and rows in their places, every object as it looks while nobody
// edits it. Windows, previews, printers and PDF files all go through here; only the device differs.
#pragma once

#include "platform/draw/device.h"

#include <cstdint>

class RFBand;
class RFGob;
struct RFInstance;

// Paints what lies in `update`, in pixels of the device; rows outside of it cost nothing. The report has been laid out
// for the view's size. Throws RFInvalidObjectException when host code destroyed the report meanwhile.
void rfPaintReport(RFInstance& instance, CVDevice& device, const CVRegion& update);

// A CVDevice may also implement this interface. Then it is told which object each drawing belongs to.
class RFPaintWitness {
public:
    // Everything drawn until `end` belongs to this object in a row, or to the text of the band if the object is null.
    // Objects of a nested report are reported inside the object that shows it.
    virtual void begin(const RFBand&, const RFGob*, int row) = 0;
    virtual void end() = 0;

protected:
    ~RFPaintWitness() = default;
};

// The device for a number that the function GETPAINTDC has returned, while the host paints a computed field. Null for
// other numbers.
struct RFPaintDevice {
    RFInstance& instance;
    CVDevice& device;
};
const RFPaintDevice* rfPaintDevice(int32_t handle);
