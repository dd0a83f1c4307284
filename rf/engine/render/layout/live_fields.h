// Fields that a letter fills by itself: its page numbers, and the day and time of now.
#pragma once

#include <string>
#include <string_view>

struct RFInstance;

// Counted from 1 in every letter, because each goes to another reader.
int rfPageOfLetter(const RFInstance&, int row);
std::u16string rfLiveFieldText(RFInstance&, std::u16string_view name, int row);
