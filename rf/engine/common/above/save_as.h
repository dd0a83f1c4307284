// The kinds of file that a report can be saved as.
#pragma once

#include <string_view>

class RFRowframe;

// The numbers are those that hosts use.
enum class RFSaveAsFormat { pdf = 19 };

struct RFSaveAsRequest {
    std::u16string_view file;
};

struct RFSaveAsType {
    RFSaveAsFormat format;
    bool (*save)(RFRowframe&, const RFSaveAsRequest&); // false leaves an older file as it was
};
