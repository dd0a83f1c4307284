#pragma once

#include <string>

struct RFInstance;

// The language that files claim to be written in: the report's own, that of the region in which its host has it shown,
// else the user's, if it is written in such letters.
std::string rfFileLanguage(const RFInstance&);
