// Rows that are written by procedures of the database.
#pragma once

#include "rf/data/database/update/update_work.h"

// Of a definition that has one for this kind of change, or should have.
bool rfIsWrittenByProcedure(const RFTable& table, const RFUpdateMethod& method);

RFUpdateFailure rfWriteByProcedure(RFUpdateWork& work, const RFUpdatedRow& row, const RFUpdateMethod& method,
                                   ShrDbStatementKind kind);
