// What the reference says about each word of the language: the lines of resources/meanings/.
#pragma once

#include <string>
#include <string_view>

struct RFMeaning {
    std::u16string_view name;
    std::string_view line;
    std::string_view fallback = {}; // an attribute's default, where the engine cannot tell it; a function's operands
};

// An attribute's line stands under "statement.attribute", "attribute" or an ending such as ".gradient.angle" that many
// share; the first of these that there is counts. Without any, the check fails and an empty meaning is given.
const RFMeaning& rfMeaningOf(std::u16string_view statement, std::u16string_view attribute);

// The line ".font." of a line such as ".font.height": such settings are told once for all. Null: it has none.
const RFMeaning* rfFamilyOf(const RFMeaning&);

const RFMeaning& rfMeaningOfStatement(std::u16string_view keyword);
const RFMeaning& rfMeaningOfFunction(std::u16string_view name);

// False when a word had no line or a line no word, which are named on the error stream. Ask it last.
bool rfAreMeaningsComplete();
