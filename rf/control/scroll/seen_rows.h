// What people type and click while long work keeps their window from answering arrives when it is over. It is meant for
// what they saw then: a click belongs to its row, wherever that stands now.
#pragma once

#include "platform/desktop/kept_input.h"

struct RFInstance;

CVStillMeant rfWhatIsSeen(RFInstance& instance);
