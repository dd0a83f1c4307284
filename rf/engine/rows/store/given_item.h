// A null that nobody gave: an INSERT leaves its column to the database, which may have a default for it.
#pragma once

#include "rf/engine/rows/store/row.h"

inline RFItem rfItemNotGiven() {
    RFItem item;
    item.data[0] = std::byte{1};
    return item;
}

inline bool rfIsGiven(const RFItem& item) {
    return !item.isNull() || item.data[0] == std::byte{};
}
