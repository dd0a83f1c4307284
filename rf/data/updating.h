// Updating as the host sees it, whatever the source.
#pragma once

class RFRowframe;

int rfUpdateRows(RFRowframe&, bool resetsStatus, bool acceptsText);
// An update with its commit: of buttons and of web pages, behind which no host commits. A failure is rolled back and
// told, and the rows keep their changes. Gives what the update gives.
int rfSaveRows(RFRowframe&);
