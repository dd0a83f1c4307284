#pragma once

#include "runtime/export/encoding.h"

#include <string>

// The bytes of a whole text file. UTF-16 begins with its mark.
std::string ShrEncodedText(std::u16string_view text, ShrEncoding encoding);
