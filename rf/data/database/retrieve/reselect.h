// One row read again from the database, by its key.
#pragma once

#include <functional>
#include <optional>

class RFRowframe;
struct RFValueView;

int rfReselectOneRow(RFRowframe&, int row);
std::optional<bool> rfTableHasRow(RFRowframe&, const std::function<RFValueView(int column)>& keyValue);
// The result of reading a row for a user, who gets no message if the row was deleted in the database.
enum class RFRowNow {
    read,
    gone,
    unknown,    // the database did not answer, and the user has been told
    unreadable, // the report has no select that could read the row
};
RFRowNow rfReadRowAnew(RFRowframe&, int row);
