// Words that somebody looks for in letters, as each is filled for its row.
#pragma once

#include "platform/draw/color.h"
#include "platform/richtext/rich_text.h"

#include <string_view>

inline constexpr CVColor kFoundWords = cvRgb(255, 226, 96); // the ground on which they are seen

// False when the text does not have them. They are given folded, and an input field is marked as a whole.
bool rfMarkWords(CVRichText& text, std::u16string_view folded);
