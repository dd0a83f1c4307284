// What the client script must know of a region to read and write values as the report does.
#pragma once

#include "rf/output/web/script/client_template.h"
#include "runtime/region.h"
#include "runtime/value/value.h"

// The sections IntlDateFormats and IntlNumberFormats.
void rfWriteRegionalFormats(RFMarkup&, const RFClientTemplate&, const ShrRegion&);

// A mask with a place for every digit, where the definition names one in brackets: "[date]", "[currency(7)]".
struct RFClientMask {
    std::u16string mask;
    std::u16string kind; // "1" to "6" by the type; for money "C", "H" or "T" for head or tail, and the symbol
};
RFClientMask rfClientMask(std::u16string_view mask, RFValueType, const ShrRegion&);
