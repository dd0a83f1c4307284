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

// The next one that keeps a changed row from being saved. What an old row has always lacked does not, nor a box that
// nobody has touched, nor what nobody can type: the database may fill it.
std::optional<RFRequiredItem> rfFindMissingItem(const RFRowframe&, int buffer, int row, int column);
