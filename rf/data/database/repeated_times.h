// When clocks are put back, an hour comes twice. Drivers give the time alone, so the database is asked which moment it
// was.
#pragma once

#include "runtime/database/transaction.h"

class RFColumnTable;

// Completes the time zone offsets of repeated times in rows that were just retrieved, from `firstRow` on. Without a key
// the rows cannot be found again, and the log has a warning.
void rfLearnRepeatedTimes(RFColumnTable& table, CVTransaction& transaction, int firstRow);
