// The values that a retrieve is called with.
#pragma once

#include "rf/engine/definition/table.h"

#include <optional>
#include <span>
#include <string>
#include <vector>

struct RFRetrieveValue {
    RFValueType type = RFValueType::string;
    bool isArray = false;
    std::vector<RFValue> values; // one, or the elements of an array; each may be null
};

using RFRetrieveArgList = std::vector<RFRetrieveValue>;

// Values given as texts, the way people type them: one for each declared argument, nothing for null. Arrays are
// separated by blanks or commas, with texts in single quotes. Nothing when the numbers of texts and arguments differ.
std::optional<RFRetrieveArgList> rfInstanceArgumentsFromTexts(const RFInstance& instance,
                                                              std::span<const std::optional<std::u16string>> texts);
// The elements of an array text. Those that cannot be read are null.
std::vector<RFValue> rfInstanceParseArrayArgument(const RFInstance& instance, std::u16string_view text,
                                                  RFValueType type);
