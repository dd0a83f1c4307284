// What compiles, and probably does not do what its author meant. Older definitions may rely on it, so it is told in the
// log and changes nothing.
#pragma once

#include "rf/engine/objects/gob.h"

#include <set>
#include <string>

struct RFInstance;

// Those to which a request gave no height: nobody will miss what stands there.
struct RFBandsLeftOut {
    std::set<const RFBand*> bands;
};

// Reads the texts of the definition that compile later, or never: formats, names, orders and initial values.
void rfTellDoubtfulTexts(RFInstance&);
void rfTellSparseNames(RFInstance&);
// Names that mean two things, and totals that count a total once for each row.
void rfTellDoubtfulNames(RFInstance&);
// Fields into which people type what no update saves, or what it saves as another column.
void rfTellDoubtfulSaves(RFInstance&);

// The same for one attribute that a request has changed, or for all those of a new object.
void rfTellDoubtfulTexts(RFInstance&, RFGob&, std::u16string_view attribute);
void rfTellDoubtfulNames(RFInstance&, RFGob&, std::u16string_view attribute);

// For both. Each text is told once, however often a request brings it.
void rfTellDoubt(RFInstance&, const std::u16string& text);
void rfForEachProperty(RFGob&, std::u16string_view attribute, const RFPropertyVisitor&);
