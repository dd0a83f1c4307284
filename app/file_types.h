// What the ending of a file's name means, in any case. Both throw when it means nothing, and name those that do.
#pragma once

#include "options.h"

#include <optional>

Output outputTo(const std::string& file);
// The same for kinds of file that a Save As dialog of the library does not have. Nothing for all others.
std::optional<Output> outputBeyondDialog(const std::string& file);

enum class ImportType { rows, json };
ImportType importTypeOf(const std::string& file);
