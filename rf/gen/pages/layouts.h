// The layouts of the pages that `--select` shows. Each writes one page from the described columns and their rows.
#pragma once

#include "rf/engine/report/presentation.h"
#include "rf/gen/pages/key_order.h"
#include "rf/gen/pages/select_page.h"
#include "rf/gen/pages/writer.h"

// Who has put the rows in their order.
enum class RFRowOrder : uint8_t {
    asked,  // the select, by "order by"
    stored, // whoever filled the table
    none,   // nobody: they are groups, and the database gives them as it finds them
};

struct RFPageMaterial {
    const RFPageWishes& wishes;
    RFPresentation presentation;
    std::vector<RFPageColumn> columns;
    const RFColumnTable& rows;
    std::u16string_view source; // the table's attributes for the select and its arguments
    RFRowOrder order;
    bool hasArguments = false;          // which may bring other rows
    bool isScattered = false;           // a chart with a dot for each row
    std::vector<RFAskedKey> asked = {}; // where the select itself asks for an order
};

void rfWriteTablePage(RFPageWriter&, const RFPageMaterial&); // also of grids and trees, with groups and their totals
void rfWriteFormPage(RFPageWriter&, const RFPageMaterial&);
void rfWriteLabels(RFPageWriter&, const RFPageMaterial&);
void rfWriteChartPage(RFPageWriter&, const RFPageMaterial&);
void rfWriteCrosstabPage(RFPageWriter&, const RFPageMaterial&);
