// Retrieving as the host sees it, whatever the source: one call, its events, and what it gives back. The members of
// RFRowframe lead here and tell the results.
#pragma once

#include "rf/engine/report/above/data_source.h"

int rfRetrieveRows(RFRowframe&, bool tellsEveryRow, const std::vector<RFRetrieveValue>* arguments);
int rfRetrieveMoreRows(RFRowframe&, bool all);
int rfCancelRetrieve(RFRowframe&);
