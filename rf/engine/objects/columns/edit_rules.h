// What the edit style of a column says about its values.
#pragma once

#include "rf/engine/objects/columns/column.h"

#include <string_view>

// An empty text that is typed in is stored as null.
bool rfEmptyTextIsNull(const RFColumnGob& column);
// The item may not stay null. The code table is the column's, as text.
bool rfColumnIsRequired(const RFColumnGob& column, std::u16string_view codeTable);
// The same for what is typed, imported or posted: rich texts count then, too.
bool rfRefusesNull(const RFColumnGob& column, std::u16string_view codeTable);
// Whether values of the column can be typed into the mask; without one a plain editor serves.
bool rfIsMaskOf(const RFInstance&, const RFColumnGob& column, std::u16string_view mask);
// The column's editor shows the item, and takes no input.
bool rfIsDisplayOnly(const RFColumnGob& column);
