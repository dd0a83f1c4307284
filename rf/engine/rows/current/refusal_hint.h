// What to say to people whose number, date or time was refused: what is wrong with it, and one that would do.
#pragma once

#include <string>
#include <string_view>

class RFColumnGob;
struct RFInstance;

// Begins with a line break. Empty for a column of texts.
std::u16string rfRefusalHint(RFInstance&, int row, const RFColumnGob& column, std::u16string_view typed);
