// XML as the engine needs it: a safe parser, a small tree of our own, and a writer whose output is always well-formed.
// Names are plain qualified texts throughout, and "xmlns" is an attribute like any other.
#pragma once

#include <string>
#include <string_view>

inline constexpr std::u16string_view kXmlSchemaNamespace = u"http://www.w3.org/2001/XMLSchema";
inline constexpr std::u16string_view kXmlSchemaInstanceNamespace = u"http://www.w3.org/2001/XMLSchema-instance";

// XML has no way to write most control characters, nor half a surrogate pair.
constexpr bool ShrIsXmlCharacter(char32_t c) {
    return c < 0x20 ? c == u'\t' || c == u'\n' || c == u'\r' : c < 0xD800 || (c >= 0xE000 && c < 0xFFFE) || c > 0xFFFF;
}
// Takes the first character off a text that is not empty.
char32_t ShrTakeCharacter(std::u16string_view& text);

bool ShrIsXmlBlank(std::u16string_view text);
// A name without a prefix.
bool ShrIsXmlName(std::u16string_view name);
// The nearest such name: "_" for each character that has no place in it, and before one that cannot begin it.
std::u16string ShrXmlName(std::u16string_view text);
// The name that databases write, from which the text can be read again: "Unit_x0020_Price".
std::u16string ShrXmlCodedName(std::u16string_view text);

// The one way texts enter XML that is not written by ShrXmlWriter: fit for content and for values in double quotes.
// What XML cannot hold is dropped.
void ShrAppendXmlText(std::u16string& xml, std::u16string_view text);
std::u16string ShrXmlText(std::u16string_view text);

// What stands for the character in a value in double quotes; empty when it stands for itself.
constexpr std::string_view ShrXmlReference(char32_t c) {
    switch (c) {
    case u'&':
        return "&amp;";
    case u'<':
        return "&lt;";
    case u'>':
        return "&gt;";
    case u'"':
        return "&quot;";
    case u'\t':
        return "&#9;";
    case u'\n':
        return "&#10;";
    case u'\r':
        return "&#13;";
    default:
        return {};
    }
}
