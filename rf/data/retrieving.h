// Retrieves for every kind of data source, with the events and result codes that hosts get. The members of RFRowframe
// call these functions.
#pragma once

#include "rf/engine/report/above/data_source.h"

int rfRetrieveRows(RFRowframe&, bool tellsEveryRow, const std::vector<RFRetrieveValue>* arguments);
int rfRetrieveMoreRows(RFRowframe&, bool all);
int rfCancelRetrieve(RFRowframe&);
