// One row read again from the database, by its key.
#pragma once

class RFRowframe;

int rfReselectOneRow(RFRowframe&, int row);
// The same for a user, who needs no message when the database has no such row any more.
enum class RFRowNow {
    read,
    gone,
    unknown,    // the database did not answer, and the user knows
    unreadable, // the report has no select that could read the row
};
RFRowNow rfReadRowAnew(RFRowframe&, int row);
