// Which groups of the host's application a definition depends on, through the functions that it calls.
#pragma once

struct RFInstance;

// To be called after each compile, with null when it failed. If hosts have asked for the list, it now holds the groups
// of this definition.
void rfCollectDependentGroups(RFInstance* instance);
