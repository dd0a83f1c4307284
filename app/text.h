// The program speaks UTF-8, the library UTF-16.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

std::u16string toUtf16(std::string_view text);
std::string toUtf8(std::u16string_view text);
std::string inUtf8(const std::string& bytes); // of a file, which may be in UTF-16

// How many cells of a terminal the text takes: some characters take two, accents none.
size_t terminalWidth(std::string_view text);

std::string inQuotes(const std::string& text);                           // as definitions and requests want it
std::string countedRows(int64_t rows, const std::string& kind = "");     // "1 changed row"
std::vector<std::string> split(const std::string& text, char separator); // without the blanks around each part
// Neither the lines nor the terminal obey what stands in the data: control characters become blanks.
std::string printable(std::u16string text, std::u16string_view kept = {});
