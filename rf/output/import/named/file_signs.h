// Which amounts went out, where a file writes them without a sign.
#pragma once

#include "rf/output/import/named/file_table.h"

// By row: 1 came in, -1 went out, 0 stays open.
using RFFileSigns = std::vector<int8_t>;

// As a running balance beside the amounts tells it, in either order of the days. Amounts that came in are in one field,
// and those that went out in the same or in another. Empty where no field is such a balance.
RFFileSigns rfSignsByBalance(const RFFileTable& table, size_t in, size_t out);

// Two fields of amounts, of which each row fills one.
struct RFFilePair {
    size_t one, other;
};
std::optional<RFFilePair> rfFindPair(const RFFileTable& table, const std::vector<size_t>& fields);
