// What a report is called where it came from: the name of an entry of a library, or of a file. One that was compiled
// from a text has none.
#pragma once

#include <string>

struct RFReportName {
    std::u16string text;
};
