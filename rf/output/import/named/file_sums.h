// Rows that are no records: people and tills write sums, subtotals and balances among them, in any language.
#pragma once

#include "rf/output/import/named/file_amounts.h"

#include <functional>

struct RFFileSums {
    // They add up those above them, and have neither a day nor a key, or no text at all, where all records do.
    std::vector<size_t> proven;
    std::vector<size_t> likely;   // may be records all the same
    std::vector<size_t> doubtful; // stand beside such rows, and look like them
};

struct RFFileKnowledge {
    size_t amounts;         // the first columns: behind them are quantities, which a sum may have, too
    uint64_t certainFields; // days and keys
    bool isWary;            // of sums among whole numbers, and in files of programs, which write records alone
    // By its texts: several; one, as "Razem" would be; the first word of the first row; or a word for a sum.
    enum class Name { record, any, likeFirst, sum };
    std::function<Name(size_t row)> nameOf;
};
RFFileSums rfFindSums(const RFFileAmounts& amounts, const RFFileKnowledge& known);
