// Which objects show which data. When data changes, exactly the objects that depend on it are drawn again.
#pragma once

#include "platform/rows_by.h"
#include "rf/engine/objects/gob.h"

#include <array>
#include <vector>

// What an object may depend on besides the items of columns.
enum class RFDependency {
    rows,      // how many rows there are, and totals over them
    shownRows, // what is in view: the first row, the page
    time,      // the clock
    currentRow,
};

struct RFDependentObject {
    RFGob* object;
    bool readsOtherRows; // a change in one row shows in others
};
using RFDependentObjects = std::vector<RFDependentObject>;

struct RFDependencies {
    std::vector<RFDependentObjects> columns; // by column number
    std::array<RFDependentObjects, cvValueCount<RFDependency>()> others;

    RFDependentObjects& of(RFDependency what) { return others[size_t(what)]; }
    RFDependentObjects& ofColumn(int column);
};

inline constexpr int kAllRows = -1;

// Registers the object for everything that its expressions read. After one of them has changed, the object is first
// taken out, then registered again.
void rfInstanceRegisterObjectDependencies(RFInstance&, RFGob&);
void rfInstanceUnregisterObjectDependencies(RFInstance&, const RFGob&);
// Starts anew for all objects, after their expressions were compiled again.
void rfInstanceRegisterAllDependencies(RFInstance&);

// For whoever changed an item, or anything else that objects depend on. The row counts from 0.
void rfInstanceRefreshDependentObjects(RFInstance&, int column, int row = kAllRows);
void rfInstanceRefreshDependentObjects(RFInstance&, RFDependency what, int row = kAllRows);

// Draws one object again in a row, or wherever it can be seen.
void rfInstanceRefreshObject(RFInstance&, const RFGob&, int row = kAllRows);
