// Shows only rows with a text in one of the given columns, in addition to the report's own filter.
#pragma once

#include <span>
#include <string>
#include <string_view>

class RFRowframe;

// In any case of the letters. An empty text, or no column, brings the report's own filter back.
void rfQuickFilter(RFRowframe&, std::span<const std::u16string> columns, std::u16string_view text);
