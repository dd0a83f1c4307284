// What a dialog keeps for the next time, in a file among the user's settings that only the user may read.
#pragma once

#include <optional>
#include <string>
#include <vector>

using CVRememberedTexts = std::vector<std::optional<std::u16string>>;

std::optional<CVRememberedTexts> cvRemembered(std::u16string_view key);
void cvRemember(std::u16string_view key, const CVRememberedTexts& texts);
void cvForget(std::u16string_view key);
