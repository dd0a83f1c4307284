// The file that a definition names for its print. One that a host names later is the host's business.
#pragma once

#include <string>

struct RFPrintFileOfDefinition {
    std::u16string name;
};
