// Gives a dynamic crosstab its columns and objects: copies of those of its design copy, for each group of keys.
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
    int keyCount = 0; // with those that there is no room for

    int rowColumnCount() const { return int(rowTypes.size()); }
    int valueCount() const { return int(valueTypes.size()); }
    int columnOf(int group, int value) const { return 1 + rowColumnCount() + group * valueCount() + value; }

    bool operator==(const RFCrosstabShape&) const = default;
};

// The design copy has a column for each key of the rows and each value. Rows that the report has stay.
void rfCrosstabCopyTemplates(RFInstance& instance, const RFInstance& design, const RFCrosstabShape&);
// After new lists: the headers, groups and order of the design copy. The report has no objects afterwards, nor rows.
void rfCrosstabCopyBands(RFInstance& instance, const RFInstance& design);
