// Rows from the tables that a host has installed with rfSetDataTables.
#pragma once

#include <cstdint>

class RFRowframe;

// 0; -1 without such tables, -2 while a retrieve runs. Throws when the host destroyed the report.
int rfDataTableRetrieve(RFRowframe&, int32_t table, bool isLinked);
