// Retrieving and updating as the host sees them, whatever the source: one call, its events, and what it gives back.
// The members of RFRowframe lead here and tell the results.
#pragma once

#include "rf/engine/report/above/data_source.h"

int rfRetrieveRows(RFRowframe&, bool tellsEveryRow, const std::vector<RFRetrieveValue>* arguments);
int rfRetrieveMoreRows(RFRowframe&, bool all);
int rfCancelRetrieve(RFRowframe&);
// Rows that come as needed are all needed for paper, files and the web. False when some are missing, or the report is.
bool rfRetrieveRemainingRows(RFInstance&);
int rfUpdateRows(RFRowframe&, bool resetsStatus, bool acceptsText);
int rfReselectOneRow(RFRowframe&, int row);
int rfReplaceSelect(RFRowframe&, std::u16string_view select);
