// Stored procedures and functions, called the way their database wants it.
#pragma once

#include "runtime/database/transaction.h"

#include <optional>
#include <span>
#include <string_view>

// A call that gives rows, written "execute name 'a', @b = 1" or "name('a', b => 1)". Digits before it choose one of
// several results, counted from 1.
std::unique_ptr<ShrDbStatement> ShrDbDeclareProcedure(CVTransaction&, std::u16string_view call);
// The same without running it, to ask what it would give. Nothing for any result but the first: only running tells
// those.
std::unique_ptr<ShrDbStatement> ShrDbPrepareProcedure(CVTransaction&, std::u16string_view call);

// False, with the reason in the transaction, for a call that the driver module would not pass on.
bool ShrDbCheckCall(CVTransaction&, std::u16string_view call);

struct ShrDbProcedureArgument {
    RFValue value; // the answer too, when it is an output
    bool isHexadecimal = false;
    bool isInput = true;
    bool isOutput = false;
    ShrDbWanted wanted; // type of the answer
};

struct ShrDbProcedureResult {
    bool isDone = false;
    std::optional<int64_t> affectedRows; // nothing when the database does not count what procedures do
};

ShrDbProcedureResult ShrDbCallProcedure(CVTransaction&, std::u16string_view name,
                                        std::span<ShrDbProcedureArgument> arguments);
