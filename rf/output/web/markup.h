// What web pages share, whatever their markup: settings, the client script, the context that a page posts back, and
// the actions that come with it. This header is the text being written, and the one way in which any value enters it.
#pragma once

#include <charconv>
#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>

// A page is millions of short pieces: appending one is a test and a copy.
class RFMarkup {
public:
    RFMarkup() = default;
    RFMarkup(const RFMarkup&) = delete;

    std::u16string_view view() const { return {m_text.data(), m_size}; }
    bool empty() const { return m_size == 0; }
    RFMarkup& clear() { return m_size = 0, *this; }
    void reserve(size_t size);
    std::u16string release(); // without a copy

    RFMarkup& operator<<(std::u16string_view text) {
        if (!text.empty())
            std::memcpy(take(text.size()), text.data(), text.size() * sizeof(char16_t));
        return *this;
    }
    template <size_t Size>
    RFMarkup& operator<<(const char16_t (&literal)[Size]) {
        return *this << std::u16string_view(literal, Size - 1);
    }
    RFMarkup& operator<<(const RFMarkup& other) { return *this << other.view(); }
    RFMarkup& operator<<(char16_t character) { return *take(1) = character, *this; }
    RFMarkup& operator<<(int number) {
        constexpr unsigned kShort = 100'000;
        if (unsigned(number) >= kShort)
            return *this << int64_t(number);
        const size_t count = size_t(1) + (number > 9) + (number > 99) + (number > 999) + (number > 9999);
        char16_t* const first = take(count);
        for (char16_t* digit = first + count; digit != first; number /= 10)
            *--digit = char16_t(u'0' + number % 10);
        return *this;
    }
    RFMarkup& operator<<(int64_t number) {
        char digits[24];
        return ascii({digits, std::to_chars(digits, std::end(digits), number).ptr});
    }
    RFMarkup& ascii(std::string_view text) {
        std::copy(text.begin(), text.end(), take(text.size()));
        return *this;
    }
    // out << RFAttributeText{value}
    template <typename Piece>
    auto operator<<(const Piece& piece) -> decltype(piece.writeTo(*this), *this) {
        return piece.writeTo(*this), *this;
    }

private:
    char16_t* take(size_t count) {
        if (m_size + count > m_text.size())
            grow(count);
        m_size += count;
        return m_text.data() + m_size - count;
    }
    void grow(size_t by);

    std::u16string m_text; // with room behind what is written
    size_t m_size = 0;
};

template <typename... Pieces>
std::u16string rfJoined(const Pieces&... pieces) {
    RFMarkup text;
    (text << ... << pieces);
    return std::u16string(text.view());
}

// Between tags. "&amp;" and "&nbsp;" pass as they are, unless it is a value, of which every sign is meant.
struct RFElementText {
    enum class Blanks { plain, keepRuns, neverBreak };
    std::u16string_view text;
    Blanks blanks = Blanks::plain;
    bool keepsLineEnds = false; // otherwise they become <BR>
    bool isValue = false;
    void writeTo(RFMarkup&) const;
};

// Between the double quotes of an attribute.
struct RFAttributeText {
    std::u16string_view text;
    bool isExact = true; // false: a text that is shown, in which "&amp;" and "&nbsp;" pass
    void writeTo(RFMarkup&) const;
};

// The same for an address, in which "&" stays where no browser reads a character reference.
struct RFAddressText {
    std::u16string_view text;
    void writeTo(RFMarkup&) const;
};

// As the value of an address's argument.
struct RFUrlText {
    std::u16string_view text;
    void writeTo(RFMarkup&) const;
};

// As a string of a script, with its quotes. Without a quote: only what stands between double quotes.
struct RFScriptText {
    std::u16string_view text;
    char16_t quote = u'"';
    void writeTo(RFMarkup&) const;
};

inline std::u16string rfScriptString(std::u16string_view text) {
    return rfJoined(RFScriptText{text});
}

// 12px, or from thousandths 1.500in.
struct RFLengthText {
    int32_t length;
    bool isInPixels;
    void writeTo(RFMarkup&) const;
};

// With "_" for what cannot stand in a name of a script.
std::u16string rfScriptIdentifier(std::u16string_view name);
// The same for a variable of the page: no word of the language, and nothing that every page has already.
std::u16string rfScriptVariable(std::u16string_view name);
// False for an address that runs script or brings its own document, unless the definition's own text says so.
bool rfIsHarmlessAddress(std::u16string_view address, std::u16string_view definedAs);
