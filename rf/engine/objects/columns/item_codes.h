// Columns that show words for their values: by a code table, or by the rows of a drop-down report. Values are plain
// texts here; "null!" stands for null.
#pragma once

#include "runtime/value/value.h"

#include <optional>
#include <string>
#include <string_view>

class RFCodeTable;
class RFColumnGob;
struct RFInstance;

// A column that names no edit style is edited with a list when it has a code table.
bool rfHasImpliedList(const RFInstance&, const RFColumnGob&);
// Only what stands in its drop-down list is valid.
bool rfValidatesList(const RFColumnGob&);
// The same for a list into which people may also type.
bool rfMustBeListed(const RFColumnGob&);
// The code for a value as the column's list, buttons, box or codes have it, or as it is where people may type anything.
// Nothing for a value that nobody can choose there. Null is "null!", or the empty entry that stands for it.
std::optional<std::u16string> rfOfferedCode(RFInstance&, const RFColumnGob&, const RFValueView& value);
// The entry of the code table for a code, -1 for none. Codes of numbers and dates mean their value, as the user writes
// it or as definitions do everywhere: "0.5", "0,50".
int rfFindCode(RFInstance&, const RFColumnGob&, std::u16string_view code);
std::optional<RFValue> rfValueOfCode(const RFInstance&, const RFColumnGob&, std::u16string_view code);
// What stands for a value of a table column in its drop-down report or code table, whatever object shows the column.
std::optional<std::u16string> rfWordForValue(RFInstance&, int column, const RFValueView& value);
// Whether the column's item in a row, counted from 0, has the value that the code means.
bool rfItemHolds(const RFInstance&, const RFColumnGob&, int row, std::u16string_view code);
// The word for a code, in a row counted from 0. Nothing when the code has none, or where criteria are typed as plain
// texts.
std::optional<std::u16string> rfWordForCode(RFInstance&, const RFColumnGob&, int row, std::u16string_view code);
// The code 1 or 0 of a column that asks for yes or no, whatever its own words are: for "ja", "WAHR", "non".
std::optional<std::u16string_view> rfCodeOfAnswer(const RFCodeTable&, std::u16string_view word);
// Whether people choose the value by the words that they see, and need no codes. That is not so for a plain field that
// may also hold values without a word.
bool rfIsChosenByWord(RFInstance&, const RFColumnGob&, int row);
// The code for a word that people chose or typed. Of several entries with the same word the item's own counts, else the
// first. Where people see the codes, they may type one.
std::optional<std::u16string> rfCodeForWord(RFInstance&, const RFColumnGob&, int row, std::u16string_view word);
// The code of the one entry that is called so in capitals or small letters, as others write it: "KIEL" for "Kiel".
std::optional<std::u16string> rfCodeInOtherLetters(RFInstance&, const RFColumnGob&, std::u16string_view word);
// Whether it takes more than the word to tell which entry is meant.
bool rfIsSharedWord(RFInstance&, const RFColumnGob&, int row, std::u16string_view word);
