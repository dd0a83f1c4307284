// Which lines of a file add up others, whatever they are called. Several sums prove each other: by chance, hardly any
// list can be read as group after group, each with its sum.
#pragma once

#include "rf/output/import/named/file_amounts.h"

#include <functional>
#include <set>
#include <vector>

struct RFFileSums {
    // What its texts say of a line: it is like a record; has one text at most, and begins unlike one; may call itself a
    // sum; does so. Each step counts like a digit.
    enum class Named { record, alone, maybe, sum };
    using NameOf = std::function<Named(size_t row)>;

    std::set<size_t> lines = {};         // that are no records
    std::set<size_t> unsure = {};        // that one sum counts, and another does not: shipping, or tax
    std::vector<bool> counted = {};      // by row: a sum counts it, so it is a record
    size_t sum = 0, first = 0, last = 0; // one of the lines, and what it adds up
    double evidence = 0;                 // of all together
};

// Of the first columns.
RFFileSums rfFindSums(const RFFileAmounts& amounts, size_t columns, const RFFileSums::NameOf& nameOf);
