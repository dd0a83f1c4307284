// Rows that are written by procedures of the database.
#pragma once

#include "rf/data/database/update/update_work.h"

// True when the definition names a procedure for this kind of change, or writes all changes by procedures.
bool rfIsWrittenByProcedure(const RFTable& table, const RFUpdateMethod& method);

RFUpdateFailure rfWriteByProcedure(RFUpdateWork& work, const RFUpdatedRow& row, const RFUpdateMethod& method,
                                   ShrDbStatementKind kind);
