// The types of a select's arguments. An argument that is compared with a column of numbers or dates is converted to
// one, whatever notation the user has typed: databases would refuse the text, find no rows, or read only its beginning
// as a number.
#pragma once

#include "include/rowframe.h"
#include "rf/engine/definition/table/table.h"
#include "runtime/database/transaction.h"

#include <string_view>

struct RFInstance;
class RFRowframe;

// For a select without declared arguments: one for each ":name", all of them texts at first.
std::vector<RFRetrieveArgument> rfArgumentsOfSelect(std::u16string_view select);

// Retrieves with arguments that people have written. In a definition, too, they mean what the select compares them
// with.
int rfRetrieveForPeople(RFRowframe&, RFRetrieveArgs);

// Converts the arguments to the types that they are compared with. The databases that know tell these types, the others
// are asked for the columns. Returns what is wrong with an argument that has no such value or several; empty: nothing.
// With `areOpen` the arguments were not declared: where the type is unknown, it follows from how a value looks.
// `declared` gets the types with which a report is kept.
std::u16string rfReadComparedArguments(RFInstance& instance, CVTransaction&, std::u16string_view select, bool areOpen,
                                       std::span<RFRetrieveArgument> declared);
