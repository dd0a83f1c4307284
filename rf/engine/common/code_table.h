// The code table of a column: what people see for each value that is stored.
#pragma once

#include <string>
#include <string_view>
#include <vector>

struct RFCodeTableEntry {
    std::u16string display;
    std::u16string value; // "null!" stands for null
};

// "display TAB value/display TAB value/": a doubled slash stands for one, a missing value repeats the display text.
std::vector<RFCodeTableEntry> rfReadCodeTable(std::u16string_view text);
