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
    // What follows up to the call of `end` is an object of a band in a row; without an object, the text of the band
    // itself. The objects of a nested report come within the one that holds it.
    virtual void begin(const RFBand&, const RFGob*, int row) = 0;
    virtual void end() = 0;

protected:
    ~RFPaintWitness() = default;
};

// What the function GETPAINTDC names while the host paints a computed field; null for any other number.
struct RFPaintDevice {
    RFInstance& instance;
    CVDevice& device;
};
const RFPaintDevice* rfPaintDevice(int32_t handle);
