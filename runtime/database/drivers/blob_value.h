// A column that is fetched as a blob gives its bytes as they are, valid until the next row.
#pragma once

#include "runtime/value/value.h"

#include <bit>

inline RFValueView ShrDbBlobValue(std::string_view bytes) {
    RFValueView value(RFValueType::blob);
    value.null = false;
    value.text = std::bit_cast<std::u16string_view>(bytes); // only a place for address and length
    return value;
}

inline std::string_view ShrDbBlobBytes(const RFValueView& value) {
    return value.isNull() ? std::string_view() : std::bit_cast<std::string_view>(value.text);
}
