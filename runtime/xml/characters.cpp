/*
 * Checks and shapes UTF-16 texts for use in XML. Names are judged unit by unit, so the halves of a
 * surrogate pair are refused in them, while content is taken apart by whole characters. Of the two
 * functions that make names, one replaces what does not fit and the other encodes it.
 */
#include "runtime/xml/characters.h"

#include <libxml/chvalid.h>

#include <algorithm>

namespace {

// By the older and stricter rules, which every parser accepts.
bool beginsName(char16_t c) {
    return c == u'_' || xmlIsBaseChar(c) || xmlIsIdeographic(c);
}

bool continuesName(char16_t c) {
    return beginsName(c) || c == u'.' || c == u'-' || xmlIsDigit(c) || xmlIsCombining(c) || xmlIsExtender(c);
}

} // namespace

char32_t ShrTakeCharacter(std::u16string_view& text) {
    // D83D DE00 gives 3D << 10 | 200, which is F600, and with 10000 added 1F600. Half a pair comes
    // back alone, and ShrAppendXmlText drops it.
    const bool isPair = (text[0] & 0xFC00) == 0xD800 && text.size() > 1 && (text[1] & 0xFC00) == 0xDC00;
    const char32_t c = isPair ? char32_t(0x10000 + ((text[0] & 0x3FF) << 10 | (text[1] & 0x3FF))) : text[0];
    text.remove_prefix(isPair ? 2 : 1);
    return c;
}

bool ShrIsXmlBlank(std::u16string_view text) {
    return text.find_first_not_of(u" \t\r\n") == text.npos;
}

bool ShrIsXmlName(std::u16string_view name) {
    return !name.empty() && beginsName(name[0]) && std::ranges::all_of(name, continuesName);
}

std::u16string ShrXmlName(std::u16string_view text) {
    std::u16string name(text);
    std::ranges::replace_if(
        name, [](char16_t c) { return !continuesName(c); }, u'_');
    // "2nd" becomes "_2nd", and an empty text becomes "_".
    return ShrIsXmlName(name) ? name : u'_' + name;
}

std::u16string ShrXmlCodedName(std::u16string_view text) {
    constexpr std::u16string_view kDigits = u"0123456789ABCDEF";
    std::u16string name;
    // Each unit adds something, so the name is empty only at the first one: "2nd" becomes
    // "_x0032_nd".
    for (const char16_t c : text)
        if (name.empty() ? beginsName(c) : continuesName(c))
            name += c;
        else
            name += {u'_', u'x', kDigits[c >> 12], kDigits[c >> 8 & 15], kDigits[c >> 4 & 15], kDigits[c & 15], u'_'};
    return name;
}

void ShrAppendXmlText(std::u16string& xml, std::u16string_view text) {
    while (!text.empty()) {
        const std::u16string_view rest = text;
        const char32_t c = ShrTakeCharacter(text);
        // Asked first, since tabs and line breaks are valid characters, but a parser would turn
        // them into blanks in an attribute.
        if (const std::string_view reference = ShrXmlReference(c); !reference.empty())
            xml.append(reference.begin(), reference.end());
        else if (ShrIsXmlCharacter(c))
            xml += rest.substr(0, rest.size() - text.size());
    }
}

std::u16string ShrXmlText(std::u16string_view text) {
    std::u16string xml;
    ShrAppendXmlText(xml, text);
    return xml;
}
