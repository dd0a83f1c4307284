// For whoever writes many texts into one buffer. Others take ShrToUtf8.
#pragma once

#include <string>
#include <string_view>

void shrAppendUtf8(std::string& utf8, std::u16string_view text);
