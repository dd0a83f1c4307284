// The text of a select as a list of words and signs, without blanks and comments.
#pragma once

#include <string_view>
#include <vector>

struct ShrSqlToken {
    enum class Kind : uint8_t { word, quotedName, text, number, argument, sign, open, close, end };

    Kind kind = Kind::end;
    std::u16string_view text;
    size_t closing = 0; // of an opening parenthesis: the token that closes it, or the end
    bool opensQuery =
        false; // behind this parenthesis, and others perhaps, stands a query: no list, and no joined tables

    bool is(std::u16string_view sign) const { return text == sign; }
    bool isWord(std::u16string_view word) const;     // in any case
    bool isAnyWord(std::u16string_view words) const; // of several in small letters, each between blanks
    bool isName() const { return kind == Kind::word || kind == Kind::quotedName; }
};

// The last one is the end.
std::vector<ShrSqlToken> ShrSqlTokens(std::u16string_view sql);
