#pragma once

#include "include/rowframe/interfaces.h"

#include <cstring>

// Whether a host's QueryInterface names this interface, or the one that every object has.
inline bool rfAsksFor(const RFGuid* id, const RFGuid& own) {
    constexpr RFGuid kUnknownId = {0, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};
    return id && (std::memcmp(id, &own, sizeof(own)) == 0 || std::memcmp(id, &kUnknownId, sizeof(own)) == 0);
}
