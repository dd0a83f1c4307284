// Where the pictures lie that a definition names.
#pragma once

#include <string>

struct RFInstance;

// The file of that name in the first library of the report that is a folder and has it; else the name as it stands.
std::u16string rfPictureFile(const RFInstance&, std::u16string_view name);
