// Narrows the rows to those that contain a text in one of some columns, on top of the report's own filter.
#pragma once

#include <span>
#include <string>
#include <string_view>

class RFRowframe;

// In any case of the letters. An empty text, or no column, brings the report's own filter back.
void rfQuickFilter(RFRowframe&, std::span<const std::u16string> columns, std::u16string_view text);
