// Narrows the rows to those that contain a text, on top of the report's own filter.
#pragma once

#include <string_view>

class RFRowframe;

// In any case of the letters. An empty text, or no column, brings the report's own filter back.
void rfQuickFilter(RFRowframe&, std::u16string_view column, std::u16string_view text);
