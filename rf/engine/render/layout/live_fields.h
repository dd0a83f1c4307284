// Fields that a letter fills by itself: its page numbers, and the day and time of now.
#pragma once

#include <string>
#include <string_view>

struct RFInstance;

std::u16string rfLiveFieldText(RFInstance&, std::u16string_view name, int row);
