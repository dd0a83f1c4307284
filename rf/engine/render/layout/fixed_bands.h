// Headers and footers stand on every page with other texts, and have the same room on all of them; only on the first
// page a header may have more.
#pragma once

struct RFInstance;

// Once the rows have their pages: gives each that grows the room that it needs on the page where it needs most. True
// when the rows must be placed anew.
bool rfGrowFixedBands(RFInstance&);
