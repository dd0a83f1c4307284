// How people know a record: by what its row shows first.
#pragma once

#include <string>

struct RFInstance;

// "15 Bella". Shown rows count from 0. Empty for one that shows nothing yet.
std::u16string rfRecordName(RFInstance&, int row);
