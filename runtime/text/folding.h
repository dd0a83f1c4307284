// Texts in any case of letters, as ICU folds them whole: "STRASSE" is "Straße", and "ΒΟΛΟΣ" is "βολος". I is the
// capital letter of i, and in Turkish that of ı: these are one letter here, so that a text is found alike in every
// office.
//
// Keywords of definitions and names of SQL are plain words, which text.h compares.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

std::u16string shrFolded(std::u16string_view text);
bool shrIsSameText(std::u16string_view a, std::u16string_view b);
bool shrBeginsWith(std::u16string_view text, std::u16string_view beginning);
// How many characters of the text have become the first ones of the folded text.
size_t shrLengthBeforeFolding(std::u16string_view text, size_t foldedLength);
