// Which amounts went out, where a file writes them without a sign.
#pragma once

#include "rf/output/import/named/file_table.h"

// By row: 1 came in, -1 went out, 0 stays open.
struct RFFileSigns {
    std::vector<int8_t> byRow;
    size_t balance; // the field that tells
};

// As a running balance beside the amounts tells it, in either order of the days.
std::optional<RFFileSigns> rfSignsByBalance(const RFFileTable& table, const std::vector<int64_t>& amounts,
                                            const std::set<size_t>& fieldsOfAmounts);

// Two fields of amounts, of which each row fills one; but for rows that are no records.
struct RFFilePair {
    size_t in, out;
    bool isKnown = false; // which is which
};
std::optional<RFFilePair> rfFindPair(const RFFileTable& table, const std::vector<size_t>& fields,
                                     const std::set<size_t>& others);
