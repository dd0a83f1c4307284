// Retrieving and updating as the host sees them, whatever the source: one call, its events, and what it gives back.
// The members of RFRowframe lead here and tell the results.
#pragma once

#include "rf/engine/report/above/data_source.h"

int rfRetrieveRows(RFRowframe&, bool tellsEveryRow, const std::vector<RFRetrieveValue>* arguments);
int rfRetrieveMoreRows(RFRowframe&, bool all);
int rfCancelRetrieve(RFRowframe&);
int rfUpdateRows(RFRowframe&, bool resetsStatus, bool acceptsText);
int rfReselectOneRow(RFRowframe&, int row);
// The same for a user, who needs no message when the database has no such row any more.
enum class RFRowNow {
    read,
    gone,
    unknown,    // the database did not answer, and the user knows
    unreadable, // by any select that the report has
};
RFRowNow rfReadRowAnew(RFRowframe&, int row);
int rfReplaceSelect(RFRowframe&, std::u16string_view select);
