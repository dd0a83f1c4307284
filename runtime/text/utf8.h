// For whoever writes many texts into one buffer. Others take ShrToUtf8 and ShrFromUtf8.
#pragma once

#include <string>
#include <string_view>

void shrAppendUtf8(std::string& utf8, std::u16string_view text);
void shrAppendUtf16(std::u16string& utf16, std::string_view text);
