// While a report is written as a web page, its pages are those that a browser turns.
#pragma once

#include "rf/engine/report/instance.h"

struct RFWebPaging {
    // Null while no page is being written.
    static const RFWebPaging* of(const RFInstance& instance) {
        const auto* paging = instance.states.find<RFWebPaging>();
        return paging && paging->isWriting ? paging : nullptr;
    }
    int pageOf(int row) const { return rowsPerPage > 0 && row > 0 ? row / rowsPerPage + 1 : 1; } // the row from 0

    bool isWriting = false;
    int rowsPerPage = 0; // 0: one page has them all
    int firstRow = 0, endRow = 0;
};

// Whether describe() in an expression asks: that answers, and publishes no files.
bool rfIsAskedByExpression(const RFInstance& instance);
