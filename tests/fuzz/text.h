// Fuzz input as the text that most readers take.
#pragma once

#include "runtime/text/text.h"

inline std::u16string fuzzText(const uint8_t* data, size_t size) {
    return ShrFromUtf8(std::string_view(reinterpret_cast<const char*>(data), size));
}
