// What compiles, and probably does not do what its author meant. Older definitions may rely on it, so it is told in the
// log and changes nothing.
#pragma once

struct RFInstance;

// Reads the texts of the definition that compile later, or never: formats, names, orders and initial values.
void rfTellDoubtfulTexts(RFInstance&);
// Names that mean two things, and totals that count a total once for each row.
void rfTellDoubtfulNames(RFInstance&);
