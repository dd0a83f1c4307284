// What is wrong with a statement or a request, for people who write them: the errors that hosts get only tell the
// place.
#pragma once

#include "rf/engine/definition/attributes/contexts.h"

struct RFAttribute;

// An object without a name goes by that of its column, or by its kind.
std::u16string rfNameForAuthors(const RFInstance&, const RFGob&);
// A crosstab has copies of a field for each key. What is told of one of them holds for all.
const RFGob& rfFirstCopyOf(const RFInstance&, const RFGob&);

// A value that cannot be read, or that the attribute does not take. It begins at `start`.
std::u16string rfMistakeInValue(const RFCompileContext&, std::u16string_view name, const RFAttribute&, size_t start);
// The next token of a statement, which is neither an attribute of the table that was asked last nor a ")".
std::u16string rfMistakeInStatement(const RFCompileContext&);
// A text without its end quote goes on to the next quote, and only what follows there cannot be read. Once a statement
// has failed, this moves the scanner back to such a text, and the remark names it. It also knows names that lack both.
void rfBlameOpenText(RFCompileContext&);
std::u16string rfUnknownStatement(const RFInstance&, std::u16string_view keyword);
// Of an attribute that takes a number where people expect a word, such as "right": "0 is left, 1 right, 2 centred."
std::u16string rfMeaningOfNumbers(std::u16string_view attribute);
// Of an attribute of a table's column that somebody gives to the field. Empty for others.
std::u16string rfMisplacedAttribute(std::u16string_view name);
std::u16string rfUnusableMask(std::u16string_view mask);
std::u16string rfUnknownBand(std::u16string_view name);
std::u16string rfUnknownObject(const RFInstance&, std::u16string_view name);
// An item of a request that names nothing, such as "titel.text". It begins at `start`.
std::u16string rfMistakeInRequest(RFInstance&, std::u16string_view request, size_t start);
