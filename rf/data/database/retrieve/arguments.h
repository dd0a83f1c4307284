// The values that a retrieve is called with.
#pragma once

#include "include/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/region.h"

#include <optional>
#include <set>
#include <span>
#include <string>
#include <vector>

class RFRowframe;

struct RFRetrieveValue {
    RFValueType type = RFValueType::string;
    bool isArray = false;
    std::vector<RFValue> values; // one, or the elements of an array; each may be null
    bool isLeftEmpty = false;    // by the person who was asked for it
};

// The numbers of the arguments that a person left empty. They are null, but where the select asks for that: ":x = ''".
// What a host passes as null is never an empty text.
struct RFArgumentsLeftEmpty : std::set<size_t> {};

using RFRetrieveArgList = std::vector<RFRetrieveValue>;

// Takes the values over as those of the table's arguments. False, and the user has been told, when there are too few or
// one is of the wrong type.
bool rfInstanceSetArguments(RFInstance& instance, const RFRetrieveArgList& given);

// Who wrote the texts: people in a dialog, in the manner of their region, a program, whose texts mean the same wherever
// it runs, or people on its command line, who are told when a text may mean two things.
enum class RFArgumentTexts : uint8_t { typed, passed, written };

// Values given as texts, nothing for null; those beyond the declared arguments are ignored. Nothing, and the user has
// been told, when a text is no value of its type.
std::optional<RFRetrieveArgList> rfInstanceArgumentsFromTexts(RFInstance& instance, RFArgumentTexts writer,
                                                              std::span<const std::optional<std::u16string>> texts);
// One that a person has typed: as in the user's region, or in a way that means the same everywhere.
std::optional<RFValue> rfReadTypedArgument(std::u16string_view text, RFValueType type);
// One argument text that a program has passed. Nothing when it can mean two values; the log then names both.
std::optional<RFValue> rfReadPassedArgument(std::u16string_view text, RFValueType type,
                                            const ShrRegion& region = ShrRegion());
// The elements of an array text: separated by blanks or commas, with texts in single quotes, which are doubled inside.
// Nothing when one of them is no value of the type.
std::optional<std::vector<RFValue>> rfParseArrayArgument(std::u16string_view text, RFValueType type,
                                                         RFArgumentTexts writer = RFArgumentTexts::passed);
// The same before they are read as values of the type; nothing for null.
std::vector<std::optional<std::u16string>> rfSplitArrayArgument(std::u16string_view text, RFValueType type,
                                                                RFArgumentTexts writer);

// With all digits that were written: "1.50".
std::u16string rfNumberAsWritten(const RFValueView&);

// Retrieves for an exported function or a message of the host, whose arguments are texts.
int rfRetrieveForHost(RFRowframe&, bool tellsEveryRow, RFRetrieveArgs arguments,
                      RFArgumentTexts writer = RFArgumentTexts::passed);
