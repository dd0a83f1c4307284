#pragma once

#include "runtime/export/encoding.h"

#include <string>

// The bytes of a whole text file. UTF-16 begins with its mark.
std::string ShrEncodedText(std::u16string_view text, ShrEncoding encoding);
// The same for HTML, with references like "&#937;" for what the code page lacks.
std::string ShrEncodedMarkup(std::u16string_view text, ShrEncoding encoding);
// Whether "?" stands for a character in the result of the first.
bool ShrLosesCharacters(std::u16string_view text, ShrEncoding encoding);
