// Fields that a letter fills by itself: its page numbers, and the day and time of now.
#pragma once

#include <string>
#include <string_view>

struct RFInstance;

// From 1: each letter has pages of its own, as whoever gets it knows no other.
int rfPageOfLetter(const RFInstance&, int row);
std::u16string rfLiveFieldText(RFInstance&, std::u16string_view name, int row);
