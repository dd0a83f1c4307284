// The scanner that definitions, property requests, expressions and small argument texts are all read with.
#pragma once

#include <optional>
#include <string>
#include <string_view>

enum class ShrTokenClass : uint8_t {
    word = 0,          // a name, which may contain dots
    punctuation = 1,   // one character, or one of <= >= <> [-
    integer = 3,       // digits
    real = 4,          // digits with "." or an exponent
    decimal = 5,       // a number with the suffix "d" or "m"
    quoted = 6,        // the text between quotes, escapes undone
    dot = 7,           // "." standing alone
    open = 9,          // "("
    close = 10,        // ")"
    end = 12,          // the text is over
    columnNumber = 15, // the digits behind "#"
    date = 16,         // 2024-01-31
    time = 17,         // 10:20:30, with :000123 or .000123 behind it
    datetime = 18,     // both, with blanks between
    colonName = 20,    // ":name"
};

// Callers ask for one class after the other: a token that is not of the class asked for stays unread.
// The text must outlive the scanner, and a token's text is valid until the next token is read.
class ShrTokenizer {
public:
    explicit ShrTokenizer(std::u16string_view text) : m_text(text) {}

    std::optional<std::u16string_view> next(ShrTokenClass wanted);
    bool expect(ShrTokenClass wanted) { return next(wanted).has_value(); }
    // Takes the next token when it is exactly this punctuation, or this word in any case.
    bool accept(char16_t punctuation);
    bool acceptWord(std::u16string_view word);
    // The class of the next token, which stays unread.
    ShrTokenClass peek();

    // Puts the token taken last back. One token can be put back at a time.
    void unget() { m_scanned = true; }

    // Where the last token taken ends, both counted from 1.
    int line() const;
    int column() const;

    // The character right behind the last token taken, and everything from there on.
    char16_t following() const { return m_taken < m_text.size() ? m_text[m_taken] : u'\0'; }
    std::u16string_view rest() const { return m_text.substr(m_taken); }
    size_t position() const { return m_taken; }
    // Goes on reading from a position that position() gave.
    void moveTo(size_t position);

private:
    void scan();
    void scanNumber(size_t start);
    void scanQuoted(size_t start);
    void take(ShrTokenClass tokenClass, size_t start, size_t end);

    std::u16string_view m_text;
    std::u16string_view m_token;
    std::u16string m_unescaped; // m_token points here when a quoted text held escapes
    ShrTokenClass m_class = ShrTokenClass::end;
    bool m_scanned = false; // m_token is waiting to be taken
    size_t m_end = 0;       // where m_token ends
    size_t m_taken = 0;     // where the last token taken ends
};
