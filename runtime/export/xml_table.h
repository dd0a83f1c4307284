// A table as plain XML: the children of the root are its rows, theirs the fields.
#pragma once

#include <optional>
#include <string>
#include <vector>

// Nothing when the text is no XML, or brings entities of its own.
std::optional<std::vector<std::vector<std::u16string>>> ShrReadXmlTable(std::u16string_view text);
