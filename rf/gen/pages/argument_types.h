// The arguments of a select. What is compared with a column of numbers or dates is one, in whatever way it is written:
// databases would refuse such a text, compare it as one and find nothing, or take its beginning for a number.
#pragma once

#include "rf/engine/definition/table/table.h"
#include "runtime/database/transaction.h"

#include <string_view>

struct RFInstance;

// Those that nobody has declared: the words behind its colons, whose values are texts until they are compared.
std::vector<RFRetrieveArgument> rfArgumentsOfSelect(std::u16string_view select);

// The number of an argument that cannot be read as what it is compared with, counted from 1; 0 when all are. Open ones,
// which nobody has declared, are what they look like where that is not known.
int rfReadComparedArguments(RFInstance& instance, CVTransaction&, std::u16string_view select, bool areOpen);
