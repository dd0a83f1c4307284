// What the arguments of a select are compared with.
#pragma once

#include "rf/gen/pages/values/select_values.h"

struct RFComparedArgument {
    std::u16string_view name; // in the select, without its colon
    ShrDbHeld held = ShrDbHeld::unknown;
    bool isCompared = false; // and not only shown as a column
};

// One for each place of an argument, in no particular order.
std::vector<RFComparedArgument> rfComparedArguments(RFSelectValues&);
