// What the ending of a file's name means, in any case. Both throw when it means nothing, and name those that do.
#pragma once

#include "options.h"

Output outputTo(const std::string& file);

enum class ImportType { rows, json };
ImportType importTypeOf(const std::string& file);
