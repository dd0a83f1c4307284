// Which amounts went out, where a file writes them without a sign.
#pragma once

#include "rf/output/import/named/loose_field.h"

enum class RFDayOrder { unknown, oldestFirst, newestFirst };

// By row: 1 came in, -1 went out, 0 stays open.
using RFFileSigns = std::vector<int8_t>;
// As a running balance tells it. Nothing where the numbers are none. They may be without the balance before the first.
std::optional<RFFileSigns> rfSignsByBalance(const RFLooseField::Numbers& amounts, const RFLooseField::Numbers& balances,
                                            RFDayOrder order);
// A word beside the amounts says the same of the rows that the balance leaves open.
void rfLearnSigns(RFFileSigns& signs, const RFLooseField::Numbers& amounts, const std::vector<RFLooseField>& fields);

// Each row has one of both, but for a sum of those above it.
bool rfAreInTurn(const RFLooseField::Numbers& one, const RFLooseField::Numbers& other);

// Two fields for one amount, of which each row fills one.
struct RFFilePair {
    const RFLooseField *in, *out;
    bool isKnown; // which is which
};
std::optional<RFFilePair> rfFindPair(const std::vector<RFLooseField>& fields, const std::vector<size_t>& candidates,
                                     RFDayOrder order);
