// What the ending of a file's name means, in any case. Both throw when it means nothing, and name those that do.
#pragma once

#include "options.h"

#include <cstdint>

Output outputTo(const std::string& file);

struct ImportType {
    int16_t flag;
    bool mayHaveHeadings;
    bool isJson = false;
};
ImportType importTypeOf(const std::string& file);
