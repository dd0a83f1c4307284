// Shows only rows with a text in one of the given columns, in addition to the report's own filter.
#pragma once

#include <span>
#include <string>
#include <string_view>

class RFRowframe;

// Ignores case. An empty text or no column restores the report's own filter.
void rfQuickFilter(RFRowframe&, std::span<const std::u16string> columns, std::u16string_view text);
