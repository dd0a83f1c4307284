// The display format of a column, for files and scripts that have one for all of its rows. Nothing when the format may
// differ from row to row.
#pragma once

#include "rf/engine/expr/property.h"

#include <optional>

// Nothing when rows may have formats of their own.
std::optional<std::u16string> rfFormatOfAllRows(RFInstance& instance, const RFProperty& format);
