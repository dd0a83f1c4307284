// What a row was at one time, by column. A row that was deleted has no values.
#pragma once

#include "rf/engine/rows/store/blob_cell.h"

#include <map>
#include <vector>

struct RFRowVersion {
    std::vector<RFValue> values;
    std::map<int, RFKeptBytes> blobs;
    bool exists() const { return !values.empty(); }
};
