// The kinds of null in a new row. An INSERT has to tell them apart, for only the database knows what its columns can
// hold.
#pragma once

#include "rf/engine/rows/store/row.h"

enum class RFNullKind : uint8_t {
    given,
    notGiven, // nobody has touched it: its column is left to the database, which may have a default for it
    blank,    // an empty field of a file: an empty text where the column can hold no null
};

inline RFItem rfNullItem(RFNullKind kind) {
    RFItem item;
    item.data[0] = std::byte(kind);
    return item;
}

inline RFNullKind rfNullKindOf(const RFItem& null) {
    return RFNullKind(null.data[0]);
}

inline bool rfIsNull(const RFItem& item, RFNullKind kind) {
    return item.isNull() && rfNullKindOf(item) == kind;
}

// Whether somebody has emptied the item of a new row. Messages to other copies of the report tell this by an original
// value.
inline bool rfIsEmptied(const RFRow& row, int column) {
    return row.isNew() && row.item(column).isNull() && !rfIsNull(row.item(column), RFNullKind::notGiven);
}
