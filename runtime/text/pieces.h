// Texts that are lists: "name/amount", "a b".
#pragma once

#include <algorithm>
#include <string_view>

// Takes what stands before the first separator away, and that as well. Without one it is all of the text.
inline std::u16string_view ShrTakePiece(std::u16string_view& list, char16_t separator) {
    const std::u16string_view piece = list.substr(0, list.find(separator));
    list.remove_prefix(std::min(piece.size() + 1, list.size()));
    return piece;
}
