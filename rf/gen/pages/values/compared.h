// What the arguments of a select are compared with.
#pragma once

#include "rf/gen/pages/values/select_values.h"

struct RFComparedArgument {
    std::u16string_view name; // in the select, without its colon
    ShrDbHeld held = ShrDbHeld::unknown;
    bool isShown = false; // as a column: nothing is compared
};

// Each place where one stands, in no order.
std::vector<RFComparedArgument> rfComparedArguments(RFSelectValues&);
