// The text files that the program reads and writes itself. Both throw a std::runtime_error that says what went wrong.
#pragma once

#include <string>

std::string readFile(const std::string& name);
// The file appears only when it is complete.
void writeFile(const std::string& name, const std::string& text);
// Throws with the reason when no such file can be made.
void requireWritable(const std::string& name);
