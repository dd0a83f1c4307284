// The RTF that an edited text came from. What nobody changed is written as it stood there. For the reader, the
// writer and the editor's document.
#pragma once

#include "platform/richtext/rich_text.h"

inline constexpr char16_t kCVUnknown = u'\u25A8'; // stands for what cannot be shown, where it is edited

struct CVRtfOrigin {
    std::u16string text;
    size_t headEnd = 0;       // where its first paragraph begins
    size_t tail = 0, end = 0; // from behind its last paragraph to the last brace

    // Where something can be added to its tables. 0 for one that it does not have; a new one goes to newTables.
    size_t newTables = 0, fontsEnd = 0, colorsEnd = 0, listsEnd = 0, listNumbersEnd = 0;
    std::map<int, std::pair<std::u16string, CVFontFamily>> fonts;
    std::vector<std::optional<CVColor>> colors;

    bool changesSubstitutes = false; // so that other than one character may follow that of a \u

    std::u16string_view part(size_t from, size_t to) const {
        return std::u16string_view(text).substr(from, to - std::min(from, to));
    }
};
