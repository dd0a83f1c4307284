// Which columns of a select can be added up: sums and counts of rows, columns of the rows themselves, and what is
// calculated of either so that the total of the results is the result of the totals.
#pragma once

#include <cstdint>
#include <functional>
#include <string_view>

enum class RFAddingUp : uint8_t {
    no,       // or nobody knows: an average, a rank, a share
    asColumn, // of the rows
    asSum,    // or count of several rows
};

// An item of the select, without its alias. Whoever asks tells which plain columns are amounts, and no prices or keys.
RFAddingUp rfAddingUp(std::u16string_view item, const std::function<bool(std::u16string_view column)>& isAmount);
