// What the arguments of a select are compared with.
#pragma once

#include "rf/gen/pages/values/select_values.h"

struct RFComparedWith {
    ShrDbHeld held = ShrDbHeld::unknown;
    ShrDbShape shape = ShrDbShape::one;
    bool isEnd = false; // of a period, which has the whole last day
    bool operator==(const RFComparedWith&) const = default;
};
// Where one place takes texts, the argument must be a text: a computed text never equals a number.
RFComparedWith rfEither(const RFComparedWith&, const RFComparedWith&);

struct RFComparedArgument {
    std::u16string_view name; // in the select, without its colon
    RFComparedWith with;
    bool isCompared = false; // and not only shown as a column
};

// One for each place of an argument, in no particular order.
std::vector<RFComparedArgument> rfComparedArguments(RFSelectValues&, std::u16string_view product);
