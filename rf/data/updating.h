// Updating as the host sees it, whatever the source.
#pragma once

class RFRowframe;

int rfUpdateRows(RFRowframe&, bool resetsStatus, bool acceptsText);
// An update with a commit, for buttons and web pages, where no host commits. After a failure it rolls back, shows the
// error, and the rows keep their changes. Returns the result of rfUpdateRows.
int rfSaveRows(RFRowframe&);
