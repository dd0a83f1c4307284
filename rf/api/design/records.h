// Design records are filled by the names of attributes, from the list that also declares them.
#pragma once

#include "rf/api/design/info_context.h"

// 0 or empty when the object has no such attribute or no value for it.
int32_t rfAttributeNumber(RFInstance&, RFObject&, std::u16string_view name);
std::vector<RFProperty> rfAttributeProperties(RFObject&, std::u16string_view name);

// Fills all fields that are not marked RF_OWN. A field without a value is not changed.
template <typename Record>
void rfFillRecord(RFInfoState&, RFObject&, Record&);
