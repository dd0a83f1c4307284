// In the caption of a text or a button "&" marks the letter that people press; "&&" is one "&". So is one before a
// blank or at the end, where there is no letter, and "&nbsp;" stays whole for web pages.
#pragma once

#include <string>
#include <string_view>

struct RFInstance;

std::u16string rfCaptionText(std::u16string_view caption);
// The letter that it marks, or nothing.
std::u16string_view rfCaptionKey(std::u16string_view caption);

// What a text object shows where nobody presses a key: on paper, and in files. An "&" is a letter like any other there,
// unless it marks the accelerator of a column.
std::u16string rfPrintedCaption(const RFInstance&, std::u16string_view caption);
