#pragma once

#include <optional>
#include <string>

class RFRowframe;

// An item that must not stay empty, but is. Rows count from 1.
struct RFRequiredItem {
    int row = 0;
    int column = 0;
    std::u16string columnName;
};

// The next empty item that keeps a changed row from being saved. An item that was empty before the change does not, nor
// does a check box, nor an item that nobody can type into: the database may fill it.
std::optional<RFRequiredItem> rfFindMissingItem(const RFRowframe&, int buffer, int row, int column);
