// Which groups of the host's application a definition depends on, through the functions that it calls.
#pragma once

struct RFInstance;

// After each compile, with null when it failed. While hosts ask for them, its groups are the list from then on.
void rfCollectDependentGroups(RFInstance* instance);
