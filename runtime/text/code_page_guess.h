// In which code page an older program has saved a text that does not tell: where its words are words of a language.
#pragma once

#include <string>
#include <string_view>

struct ShrCodePageGuess {
    int codePage;
    bool isByWords = false; // else nothing in the text tells
    // The first word that may be read otherwise, with its line; 0 where nothing else is likely.
    int line = 0;
    std::u16string word = {}, otherWord = {};
    int otherPage = 0;
};
ShrCodePageGuess shrGuessCodePage(std::string_view bytes);
int shrCodePageOfCountry();
