// What people type into one cell in query mode: "> 5", "like A%", "in (1, 2)", "is null", "or Smith".
#pragma once

#include "runtime/text/number_input.h"
#include "runtime/value/value.h"

#include <optional>
#include <string>
#include <vector>

// Nothing of it enters a statement as it was typed, but for words of the grammar, numbers and plain names.
struct RFCriterion {
    std::u16string connector = {}; // "and" or "or" as typed; empty: the place of the cell decides
    std::u16string operation = u"=";
    bool isList = false;
    bool meansNull = false; // "is null", "<> null": the operation is "=" or "<>", and there is no value
    // Of a numeric column each is a signed number or ":name"; of others any text.
    std::vector<std::u16string> values = {};

    bool isOr() const;
    std::optional<std::u16string_view> reference() const; // the name of ":name"
    bool operator==(const RFCriterion&) const = default;
};

// Nothing when the text is no criterion for a column of the type. Numbers may be written as in the region, "1.000,50",
// or as in SQL; between the commas of a list they have no decimal comma.
std::optional<RFCriterion> rfParseCriterion(std::u16string_view text, RFValueType type, const ShrRegion& region,
                                            int digitsKept = kShrAnyDigits);

// The region of criteria that mean the same in every country: in definitions, saved ones, and those that a host sets.
const ShrRegion& rfRegionOfSql();
// The criterion with its numbers as the other region reads them. A text that is no criterion, or reads the same there,
// stays as it is.
std::u16string rfTranslateCriterion(std::u16string_view text, RFValueType type, int digitsKept, const ShrRegion& from,
                                    const ShrRegion& to);
// The criterion as it may be typed. Its values stand as they are: none may have signs that a list would need.
std::u16string rfCriterionText(const RFCriterion& criterion);
