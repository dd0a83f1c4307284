// For files and scripts that have one format for a whole column.
#pragma once

#include "rf/engine/expr/property.h"

#include <optional>

// Nothing when rows may have formats of their own.
std::optional<std::u16string> rfFormatOfAllRows(RFInstance& instance, const RFProperty& format);
