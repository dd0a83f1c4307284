// The pieces of a statement's text, in their order, as all databases write them.
#pragma once

#include "runtime/text/characters.h"
#include "runtime/text/text.h"

#include <cstdint>
#include <string_view>

inline bool ShrIsInSqlName(char16_t c) {
    // Everything beyond ASCII counts, so names in other scripts stay whole. As digits count too, a
    // number is also read as a word.
    return ShrIsLetter(c) || ShrIsDigit(c) || c == u'_' || c == u'$' || c == u'#' || c == u'@' || c >= 0x80;
}

// How long PostgreSQL's text in dollars is that begins here: "$$it's$$" or "$note$it's$note$". 0: there is none.
inline size_t ShrSqlDollarText(std::u16string_view text) {
    // "$1" is no text in dollars, as a digit cannot begin the note between them.
    if (!text.starts_with(u'$') || (text.size() > 1 && ShrIsDigit(text[1])))
        return 0;
    size_t end = 1;
    while (end < text.size() && (ShrIsAlphabetic(text[end]) || ShrIsDigit(text[end]) || text[end] == u'_'))
        ++end;
    if (end == text.size() || text[end] != u'$')
        return 0;
    // The sign includes both its dollars, and the search starts behind it. In "$$it's$$" the sign
    // has 2 characters and the closing one is found at 6, which gives 8. Without a closing sign
    // the text takes all the rest.
    const std::u16string_view sign = text.substr(0, end + 1);
    const size_t closing = text.find(sign, sign.size());
    return closing == text.npos ? text.size() : closing + sign.size();
}

enum class ShrSqlPiece : uint8_t { blank, comment, word, text, quotedName, open, close, punctuation, end };

// Cuts the text into pieces without gaps: each begins where the last one ended, blanks and
// comments included. The text is only viewed, so it must outlive the scanner.
class ShrSqlScanner {
public:
    explicit ShrSqlScanner(std::u16string_view sql) : m_sql(sql) {}

    ShrSqlPiece next() {
        begin = end;
        if (begin == m_sql.size())
            return ShrSqlPiece::end;
        const char16_t c = m_sql[begin];
        const std::u16string_view rest = m_sql.substr(begin);
        if (ShrIsBlank(c)) {
            extendWhile(ShrIsBlank);
            return ShrSqlPiece::blank;
        }
        if (rest.starts_with(u"--") || rest.starts_with(u"/*")) {
            const bool isLine = c == u'-';
            const size_t closing = m_sql.find(isLine ? u"\n" : u"*/", begin + 2);
            end = closing == m_sql.npos ? m_sql.size() : closing + (isLine ? 1 : 2);
            return ShrSqlPiece::comment;
        }
        // Must come before the test for names, since a dollar may also begin a word. Inside a word
        // it is not asked, so "a$$b" stays one word.
        if (const size_t length = ShrSqlDollarText(rest)) {
            end = begin + length;
            return ShrSqlPiece::text;
        }
        if (ShrIsInSqlName(c)) {
            extendWhile(ShrIsInSqlName);
            return ShrSqlPiece::word;
        }
        switch (c) {
        case u'\'':
            return quoted(c, ShrSqlPiece::text);
        case u'"':
        case u'`':
            return quoted(c, ShrSqlPiece::quotedName);
        case u'[':
            return quoted(u']', ShrSqlPiece::quotedName);
        case u'(':
            end = begin + 1;
            // Raised before the piece is returned, so the depth behind "(" already counts it, and
            // behind the matching ")" it is back to what it was.
            ++depth;
            return ShrSqlPiece::open;
        case u')':
            end = begin + 1;
            --depth;
            return ShrSqlPiece::close;
        default:
            end = begin + 1;
            return ShrSqlPiece::punctuation;
        }
    }
    // Without blanks and comments.
    ShrSqlPiece nextToken() {
        ShrSqlPiece piece = next();
        while (piece == ShrSqlPiece::blank || piece == ShrSqlPiece::comment)
            piece = next();
        return piece;
    }
    std::u16string_view text() const { return m_sql.substr(begin, end - begin); }
    bool isWord(std::u16string_view word) const { return ShrEqualsIgnoringCase(text(), word); }

    size_t begin = 0;
    size_t end = 0;
    int depth = 0;

private:
    void extendWhile(bool (*belongs)(char16_t)) {
        while (end < m_sql.size() && belongs(m_sql[end]))
            ++end;
    }
    // A doubled quote reads as two texts side by side, which is as good here.
    ShrSqlPiece quoted(char16_t closing, ShrSqlPiece piece) {
        // For 'it''s' the first quote is found at 3, so the piece ends at 4 and the next one
        // begins with the second quote. An unclosed quote takes all the rest.
        const size_t found = m_sql.find(closing, begin + 1);
        end = found == m_sql.npos ? m_sql.size() : found + 1;
        return piece;
    }

    std::u16string_view m_sql;
};
