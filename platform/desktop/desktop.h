// What the user's desktop does for a program.
#pragma once

#include <string_view>

// Opens a file in the program that the user has for its kind, a page at the section of this name. False when the file
// or a display is missing, or no program takes it.
bool cvOpenWithDesktop(std::u16string_view file, std::u16string_view section = {});

// The user has asked the desktop for strong contrasts. Asked anew when the last answer is more than a second old.
bool cvWantsHighContrast();
