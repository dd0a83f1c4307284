// Design records are filled by the names of attributes, from the list that also declares them.
#pragma once

#include "rf/api/design/info_context.h"

// 0, or nothing, when the object has no such attribute or value now.
int32_t rfAttributeNumber(RFInstance&, RFObject&, std::u16string_view name);
std::vector<RFProperty> rfAttributeProperties(RFObject&, std::u16string_view name);

// All fields but those marked RF_OWN. Where there is nothing to tell, a field stays as it is.
template <typename Record>
void rfFillRecord(RFInfoState&, RFObject&, Record&);
