// Words that other programs write for no value. Our files have them in quotes, where they are texts.
#pragma once

#include <string_view>

inline constexpr std::u16string_view kShrNoValueOfDatabases = u"\\N";

// The words of databases, of their clients and of libraries for statistics.
inline bool shrStandsForNoValue(std::u16string_view word) {
    constexpr std::u16string_view kWords[] = {u"NULL", u"null", u"(null)", u"<null>", u"[NULL]", u"NaN",  u"nan",
                                              u"NaT",  u"NA",   u"<NA>",   u"N/A",    u"#N/A",   u"None", u"\\N"};
    constexpr std::u16string_view kBeginnings = u"Nn#<([\\";
    if (word.empty() || kBeginnings.find(word[0]) == kBeginnings.npos)
        return false;
    for (const std::u16string_view known : kWords)
        if (word == known)
            return true;
    return false;
}
