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

// Whether somebody has emptied the item of a new row. Report files and messages to other copies of the report tell this
// by an original value: by an empty text where the item is blank.
inline bool rfIsEmptied(const RFRow& row, int column) {
    return row.isNew() && row.item(column).isNull() && !rfIsNull(row.item(column), RFNullKind::notGiven);
}
inline RFValueView rfToldOriginal(const RFRow& row, int column, RFValueType type) {
    const bool isBlank = row.isNew() && rfIsNull(row.item(column), RFNullKind::blank) && type == RFValueType::string;
    return isBlank ? RFValueView::ofText(u"") : row.original(column).view(type);
}
inline RFNullKind rfNullKindToldBy(const RFValueView& original) {
    return original.type == RFValueType::string && !original.isNull() && original.text.empty() ? RFNullKind::blank
                                                                                               : RFNullKind::given;
}
