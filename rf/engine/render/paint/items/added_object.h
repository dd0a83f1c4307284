// A kind of object that a room above adds, with a row among the statements of RFExtensions. The layout places it like
// any other box, and it paints its own inside.
#pragma once

#include "platform/draw/device.h"
#include "rf/engine/objects/gob.h"
#include "rf/engine/objects/visitor.h"
#include "runtime/export/exporter.h"

class RFAddedGob : public RFBoxGob {
public:
    using RFBoxGob::RFBoxGob;

    int Accept(IRFVisitor& visitor) final { return visitor.visitAdded(*this); }
    // Into its place on the device, for a row counted from 0; of several in a line, the first. What reaches out of its
    // band is cut.
    virtual void Paint(RFInstance&, int row, CVDevice&, const CVRect& place) = 0;
    // Whether it can be read in the colours of any desktop, where `below` lies under it.
    virtual bool suitsAnyDesktop([[maybe_unused]] uint32_t below) const { return true; }
    // What it has made of all rows, as a table; nothing for one that shows no values.
    virtual std::optional<ShrValueTable> shownTable(RFInstance&) { return std::nullopt; }
};
