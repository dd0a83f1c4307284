// What the fields in a letter show for a row.
#pragma once

#include "platform/richtext/layout.h"

class RFDataGob;
struct RFInstance;

// Finds a field by its own name or that of its column.
const RFDataGob* rfLetterFieldNamed(const RFInstance&, std::u16string_view name);
CVRichText::FieldValue rfLetterFieldValue(RFInstance&, const CVRichRun& field, int row);
CVRichLook::FieldRoom rfLetterFieldRoom(RFInstance&, std::u16string_view name, int row);
