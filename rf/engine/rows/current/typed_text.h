// Text that was typed into the current item, by a user or by a host in their place. It reaches the row only when it is
// accepted: it must be a value of the column and meet its rules, and the host may still turn it down.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

class RFColumnGob;
class RFRowframe;
struct RFInstance;
struct RFValueView;

// What was typed, else the item as an editor shows it. Nothing for an empty text that stands for null. There must be a
// current item for these three.
std::optional<std::u16string> rfCurrentText(const RFRowframe&);
std::u16string rfEditorText(const RFRowframe&); // the same with the word in place of its code
// The same as the code of a choice: "null!" for null, but nothing where a criterion is missing.
std::u16string rfCurrentCode(const RFRowframe&);
// Types a text into the current item. An editor, which shows the text already, also tells the code that it stands for.
void rfTypeText(RFRowframe&, std::u16string_view text, std::optional<std::u16string> code = {});
// The same for what people write: a word stands for its code.
void rfWriteText(RFRowframe&, std::u16string_view text);
// Whether people choose by words in the current item, and have typed none of them. A code that the list does not show
// is no word.
bool rfIsUnknownWord(const RFRowframe&);
void rfForgetTypedText(RFRowframe&);
// Whether two digits were taken for a year so far ahead that the one a century before may be meant, as for a birthday.
bool rfIsDoubtfulYear(const RFValueView&, std::u16string_view text);
// Rows with changes that no database has. A text that has not reached its row is one.
int rfUnsavedRowCount(const RFRowframe&);

// For how many letters an item has room, when the text has more. One that was as long before may stay so. Rows count
// from 0.
std::optional<int> rfRoomWhenTooLong(RFInstance&, int row, const RFColumnGob&, std::u16string_view text);
std::optional<int> rfRoomWhenTooLong(const RFRowframe&, std::u16string_view text); // of the current one
// The editor of a mask keeps a text that does not fit the mask. That is no value, unless the item had such a text
// before.
bool rfIsBeyondMask(RFInstance&, int row, const RFColumnGob&, std::u16string_view text);

// False when the text is refused: it stays for another try then. With nothing typed, an item that must not stay empty
// is refused when it is, in a window with the habits of forms only for saving. Throws when the host destroyed the
// report.
enum class RFAcceptance : uint8_t {
    leaving,
    saving,
    choosing, // the first letters of a word may have found an entry that is refused: nobody is told until they leave
};
bool rfAcceptText(RFRowframe&, RFAcceptance = RFAcceptance::leaving);
// Accepts what was typed in any report that shows the rows. To be called before rows change places or are saved.
bool rfAcceptTypedTexts(RFInstance&);
// To be called before rows are saved, for items that somebody passed over. The first one that must not stay empty, and
// refuses to, becomes the current one, and a message says so.
bool rfAcceptRequiredItems(RFRowframe&);
