// Rows that are no records: people and tills write sums, subtotals and balances among them, in any language.
#pragma once

#include "rf/output/import/named/file_amounts.h"

#include <functional>

struct RFFileSums {
    // A record has each of these fields, and a proven sum does not; and each of its amounts adds up those above.
    std::vector<size_t> proven;
    std::vector<size_t> likely;   // may be records all the same
    std::vector<size_t> doubtful; // stand beside such rows, and look like them
};

struct RFFileKnowledge {
    size_t amounts;         // the first columns: behind them are quantities, which a sum may have, too
    uint64_t certainFields; // which no record lacks by chance: days, keys, quantities
    bool isWary;            // of sums among whole numbers, and in files of programs, which write records alone
    // By its texts: several, one as "Ogółem" would be, or a word for a sum.
    enum class Name { record, any, sum };
    std::function<Name(size_t row)> nameOf;
};
RFFileSums rfFindSums(const RFFileAmounts& amounts, const RFFileKnowledge& known);
