// The expressions of a template, written for one of its copies.
#pragma once

#include "rf/crosstab/column_keys.h"
#include "rf/engine/expr/property.h"

#include <optional>
#include <unordered_map>

struct RFCrosstabAim {
    std::unordered_map<std::u16string, std::u16string> names; // of the templates: those of the copy's own group
    // "#3" moves on by so many columns when it is one of the templates of values.
    int firstValue = 0, valueCount = 0, columnShift = 0;
    // A total like crosstabsum(1, 2, "@year") is taken over the key that this group has at its level. Null for a copy
    // that belongs to no group.
    const RFCrosstabKeys* keys = nullptr;
    size_t group = 0;
};

// Keys are data: they end no literal and begin no expression.
struct RFCrosstabPlaceholders {
    std::optional<std::u16string> word;    // of a heading: takes the place of "@" and what follows up to a blank
    std::optional<std::u16string> literal; // of a subtotal: likewise, up to the end of the literal
};

// The text of the property for the copy.
std::u16string rfCrosstabReaim(const RFPropertyExpr&, const RFCrosstabAim&, const RFCrosstabPlaceholders& = {});
