// Rows that are no records: people and tills write sums, subtotals and balances among them, in any language.
#pragma once

#include "rf/output/import/named/file_table.h"

#include <set>

struct RFFileSums {
    std::set<size_t> proven; // also what stands below the last sum, and an opening balance
    std::set<size_t> likely; // may be records all the same
};
// Only these fields are added up: keys are numbers, too. Some rows only go on with the text of others.
RFFileSums rfFindSums(const RFFileTable& table, const std::vector<size_t>& fields, const std::set<size_t>& goingOn);
