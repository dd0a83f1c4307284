// The retrieval arguments that a host declares in a block.
#pragma once

#include "include/rowframe/arguments.h"
#include "rf/engine/definition/table/table.h"

std::vector<RFRetrieveArgument> rfArgumentsOfHost(const RFArgumentInfo* block); // none for null
