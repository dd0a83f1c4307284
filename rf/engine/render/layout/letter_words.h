// Marks the words of a search in the letter of a row.
#pragma once

#include "platform/draw/color.h"
#include "platform/richtext/rich_text.h"

#include <string_view>

inline constexpr CVColor kFoundWords = cvRgb(255, 226, 96); // background of the words that were found

// Marks the words that a search has found. They are given as shrFolded makes them, and an input field is marked as a
// whole. False when the text does not have them.
bool rfMarkWords(CVRichText& text, std::u16string_view folded);
