// Retrieves for every kind of data source, with the events and result codes that hosts get. The members of RFRowframe
// call these functions.
#pragma once

#include "rf/engine/report/above/data_source.h"

class RFDataWork;

int rfRetrieveRows(RFRowframe&, bool tellsEveryRow, const std::vector<RFRetrieveValue>* arguments);
int rfRetrieveMoreRows(RFRowframe&, bool all);
int rfCancelRetrieve(RFRowframe&);
// Sorts and filters rows that have just come. Who ends that keeps them as they are, with a note that says so.
void rfArrangeNewRows(RFRowframe&, const RFDataWork&);
