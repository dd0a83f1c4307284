// Adapts the expressions of a template to one of its copies.
#pragma once

#include "rf/crosstab/column_keys.h"
#include "rf/engine/expr/property.h"

#include <optional>
#include <unordered_map>

struct RFCrosstabAim {
    // For each name of a template, that of the copy in the same group.
    std::unordered_map<std::u16string, std::u16string> names;
    // Column numbers such as "#3" are increased by `columnShift` when they mean the template of a value.
    int firstValue = 0, valueCount = 0, columnShift = 0;
    // In a total such as crosstabsum(1, 2, "@year"), the placeholder becomes the group's key at that level. Null for a
    // copy that belongs to no group.
    const RFCrosstabKeys* keys = nullptr;
    size_t group = 0;
};

// The keys that replace placeholders. They are escaped, because they are data and must not end a literal.
struct RFCrosstabPlaceholders {
    std::optional<std::u16string> word;    // in headings: replaces "@" and the text behind it up to the next blank
    std::optional<std::u16string> literal; // in subtotals: replaces "@" and the rest of the literal
};

// The text of the property for the copy.
std::u16string rfCrosstabReaim(const RFPropertyExpr&, const RFCrosstabAim&, const RFCrosstabPlaceholders& = {});
