// Statements of databases that tell which values they take. Some drivers call everything a text.
#pragma once

#include "runtime/database/statement.h"

class ShrDbExpectedArguments {
public:
    virtual ~ShrDbExpectedArguments() = default;
    virtual std::vector<ShrDbType> expectedTypes() = 0; // of each "?"
};
