// Formats of numbers as spreadsheets spell them, in whose files every country writes a point and a comma.
#pragma once

#include "runtime/region.h"

#include <optional>
#include <string>
#include <string_view>

// "\"€\" #,##0.00" of "€ #,##0.00". Colours are left out, and so is the section for null. Nothing when it is no format
// of numbers, or shows them as they are.
std::optional<std::u16string> shrSheetFormat(std::u16string_view format, const ShrRegion& region);
