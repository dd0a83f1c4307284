// For objects that stand only once on a sheet with newspaper columns. Each of those columns is a page. While this
// lives, a total of the page goes over all columns of the sheet.
#pragma once

#include "rf/engine/expr/shared_fields.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/totals/totals.h"

class RFSheetTotals {
public:
    RFSheetTotals(RFInstance& instance, int columns) : m_totals(*instance.totals) { goOver(columns); }
    ~RFSheetTotals() { goOver(1); }
    RFSheetTotals(const RFSheetTotals&) = delete;

private:
    void goOver(int pages) {
        m_totals.setPagesOnSheet(pages);
        RFSharedFields::forget(); // they may hold such totals
    }

    RFTotals& m_totals;
};
