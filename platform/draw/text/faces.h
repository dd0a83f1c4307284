// The faces that are installed.
#pragma once

#include <string>
#include <vector>

std::vector<std::u16string> cvFontFaces(); // in alphabetical order
