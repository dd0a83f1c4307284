// Objects that show their value only where it changes, down the rows ("sparse" in a definition).
#pragma once

struct RFInstance;

// For the row that is about to be painted: sets or clears RFObjectFlag::suppressed of these objects. The first row of a
// page or group shows them all, and so does the rest of a row behind the first value that changed.
void rfInstanceMarkSuppressedValues(RFInstance& instance, int row);
