// The base of objects that are defined outside of the engine, such as charts. RFExtensions lists their statements. The
// layout places them like any other box, and they paint their own inside.
#pragma once

#include "platform/draw/device.h"
#include "rf/engine/objects/gob.h"
#include "rf/engine/objects/visitor.h"
#include "runtime/export/exporter.h"

class RFAddedGob : public RFBoxGob {
public:
    using RFBoxGob::RFBoxGob;

    int Accept(IRFVisitor& visitor) final { return visitor.visitAdded(*this); }
    // Paints the object at its place on the device. The row counts from 0; where several rows stand side by side, it is
    // the first of them. What reaches out of the band is cut.
    virtual void Paint(RFInstance&, int row, CVDevice&, const CVRect& place) = 0;
    // Whether the object can be read on a dark desktop, too. `below` is the colour under it.
    virtual bool suitsAnyDesktop([[maybe_unused]] uint32_t below) const { return true; }
    // The values that the object shows, as a table. Nothing for an object without values.
    virtual std::optional<ShrValueTable> shownTable(RFInstance&) { return std::nullopt; }
    // The same for those who do not see it, of the rows that it shows at this one, counted from 0.
    virtual std::u16string valuesInWords(RFInstance&, int /*row*/) { return {}; }
};
