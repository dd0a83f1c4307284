// What the lines of a text show together of how they were written: one field alone does not tell whether NULL is a
// name or no value.
#pragma once

#include "rf/output/import/named/text/text_lines.h"

struct RFTextHabits {
    RFTextLines::Marks marks = RFTextLines::Marks::quotes;
    std::u16string none;         // that clients of databases write between tabs
    bool quotesTexts = false;    // also where no sign asks for it, so that a word without quotes is no text
    bool hasBackslashes = false; // besides those of \N
    bool hasBlanks = false;      // behind each separator, as in "1, 2"
};

RFTextHabits rfHabitsOfText(const std::u16string& file, bool hasTabs, const ShrRegion& region);
