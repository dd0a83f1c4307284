// The arguments of a select that nobody has declared. What is compared with a column of numbers or dates is one, in
// whatever way it is written. Databases would refuse such a text, compare it as one and find nothing, or take its
// beginning for a number.
#pragma once

#include "runtime/database/transaction.h"

#include <string_view>

struct RFInstance;

// The number of an argument that cannot be read so, counted from 1; 0 when all are.
int rfReadComparedArguments(RFInstance& report, CVTransaction&, std::u16string_view select);
