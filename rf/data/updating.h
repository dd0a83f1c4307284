// Updating as the host sees it, whatever the source.
#pragma once

class RFRowframe;

int rfUpdateRows(RFRowframe&, bool resetsStatus, bool acceptsText);
