// What the database is asked about rows beside a retrieve: one is read again by its key, or all keys are.
#pragma once

#include "rf/engine/report/above/data_source.h"

int rfReselectOneRow(RFRowframe&, int row);
std::vector<bool> rfFindGoneRows(RFRowframe&, const std::vector<RFKeyValues>&,
                                 const std::function<void(const RFKeyValues&)>& tellSelected);
// The result of reading a row for a user, who gets no message if the row was deleted in the database.
enum class RFRowNow {
    read,
    gone,
    unknown,    // the database did not answer, and the user has been told
    unreadable, // the report has no select that could read the row
};
RFRowNow rfReadRowAnew(RFRowframe&, int row);
