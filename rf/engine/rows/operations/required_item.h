#pragma once

#include <string>

// An item that must not stay empty, but is. Rows count from 1.
struct RFRequiredItem {
    int row = 0;
    int column = 0;
    std::u16string columnName;
};
