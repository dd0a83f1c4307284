// Creates the columns and objects of a dynamic crosstab: for each group of keys, copies of those in its design copy.
#pragma once

#include "rf/crosstab/column_keys.h"
#include "runtime/value/value.h"

struct RFInstance;

// The columns of a crosstab's table: the keys of the rows, then group after group.
struct RFCrosstabShape {
    struct Type {
        RFValueType type;
        int scale; // of a decimal in the source

        bool operator==(const Type&) const = default;
    };

    std::vector<Type> rowTypes, valueTypes;
    RFCrosstabKeys keys;
    int keyCount = 0; // including keys beyond the limit of columns

    int rowColumnCount() const { return int(rowTypes.size()); }
    int valueCount() const { return int(valueTypes.size()); }
    int columnOf(int group, int value) const { return 1 + rowColumnCount() + group * valueCount() + value; }

    bool operator==(const RFCrosstabShape&) const = default;
};

// The design copy must have a column for each key of the rows and each value. The report keeps its rows.
void rfCrosstabCopyTemplates(RFInstance& instance, const RFInstance& design, const RFCrosstabShape&);
// For new lists: copies headers, groups and sorting from the design copy. The report loses its objects and rows.
void rfCrosstabCopyBands(RFInstance& instance, const RFInstance& design);
