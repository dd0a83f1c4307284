// What the select of a report gives each of its columns, as far as its text tells.
#pragma once

#include "rf/engine/rows/store/column_table.h"
#include "runtime/database/select/select.h"

struct RFSelectedColumns { // among the states of a report
    std::u16string select;
    ShrSqlTree tree = {};
    std::vector<int> given = {}; // nodes by columns; -1 where nobody knows

    // Whether it is made of what the table has, or of nothing there: the table holds another value.
    bool isComputed(int column) const;
    static const RFSelectedColumns& of(const RFColumnTable&);
};
