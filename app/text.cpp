/*
 * Converts text between UTF-8 and UTF-16, and measures, splits, quotes and cleans strings.
 * takeCharacter reads UTF-8 for the conversion and for the width; append writes it. Broken input
 * stops no conversion: U+FFFD stands where something was lost.
 */
#include "app/text.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>
#include <cwchar>
#include <iterator>
#include <sstream>

namespace {

constexpr char32_t kLost = U'\ufffd';
constexpr char32_t kFirstPair = 0x10000, kEnd = 0x110000; // of the characters that take two units in UTF-16

bool isHalf(char32_t c) {
    return c >= 0xD800 && c < 0xE000;
}

// Takes the first character off a text. Where none begins, one byte is lost.
char32_t takeCharacter(std::string_view& text) {
    // The text must not be empty, which the loops of the callers see to. The leading one bits give
    // the length: none for ASCII, three for E2.
    const auto first = uint8_t(text[0]);
    const int length = std::countl_one(first);
    text.remove_prefix(1);
    if (length == 0)
        return first;
    // Length 1 is a byte that can only continue a sequence. No character reaches kEnd from it, so
    // it is lost.
    constexpr char32_t kSmallest[] = {kEnd, kEnd, 0x80, 0x800, kFirstPair}; // by length; a shorter way is the only one
    if (size_t(length) >= std::size(kSmallest) || text.size() < size_t(length - 1))
        return kLost;
    char32_t character = first & (0x7F >> length);
    for (const char next : text.substr(0, size_t(length - 1))) {
        if ((uint8_t(next) & 0xC0) != 0x80)
            return kLost;
        character = character << 6 | (uint8_t(next) & 0x3F);
    }
    if (character < kSmallest[length] || character >= kEnd || isHalf(character))
        return kLost;
    // The other bytes go only now. After a failure they are read anew: E2 82 41 gives two lost
    // characters, then A.
    text.remove_prefix(size_t(length - 1));
    return character;
}

void append(std::string& text, char32_t character) {
    // Not for ASCII, which would get two bytes here; toUtf8 copies that itself. For U+00E9 the
    // cast leaves C0 | 3 = C3, then follows A9.
    const int following = character < 0x800 ? 1 : character < kFirstPair ? 2 : 3;
    text += char(0xF80 >> following | character >> 6 * following);
    for (int left = following - 1; left >= 0; --left)
        text += char(0x80 | (character >> 6 * left & 0x3F));
}

} // namespace

// Without the functions of the C library: they follow the locale, which drivers change.
std::u16string toUtf16(std::string_view text) {
    std::u16string result;
    result.reserve(text.size());
    while (!text.empty()) {
        const char32_t character = takeCharacter(text);
        // U+1F600 becomes D83D DE00. The lower half needs no subtraction, as the low ten bits of
        // 0x10000 are zero.
        if (character >= kFirstPair)
            result += {char16_t(0xD800 + ((character - kFirstPair) >> 10)), char16_t(0xDC00 + (character & 0x3FF))};
        else
            result += char16_t(character);
    }
    return result;
}

std::string toUtf8(std::u16string_view text) {
    std::string result;
    result.reserve(text.size());
    while (!text.empty()) {
        // A first half at the very end sees 0 behind it, so it makes no pair and is lost.
        const char32_t unit = text[0], next = text.size() > 1 ? text[1] : 0;
        if (unit < 0x80) { // most of a file of rows goes over as it stands
            const auto end = std::ranges::find_if(text, [](char16_t other) { return other >= 0x80; });
            result.append(text.begin(), end);
            text.remove_prefix(size_t(end - text.begin()));
            continue;
        }
        const bool isPair = unit >= 0xD800 && unit < 0xDC00 && next >= 0xDC00 && next < 0xE000;
        append(result, isPair ? kFirstPair + ((unit - 0xD800) << 10) + (next - 0xDC00) : isHalf(unit) ? kLost : unit);
        text.remove_prefix(1 + isPair);
    }
    return result;
}

std::string inUtf8(const std::string& bytes) {
    const bool isWide = bytes.starts_with("\xff\xfe") || (bytes.size() > 1 && bytes[1] == '\0'); // a Latin letter
    if (!isWide)
        return bytes;
    // The division leaves out an odd last byte.
    std::u16string wide(bytes.size() / sizeof(char16_t), u'\0');
    std::memcpy(wide.data(), bytes.data(), wide.size() * sizeof(char16_t));
    return toUtf8(wide);
}

size_t terminalWidth(std::string_view text) {
    size_t width = 0;
    while (!text.empty()) {
        // wcwidth follows the locale. It gives -1 for what it cannot print, which counts as one
        // cell here.
        const int cells = wcwidth(wchar_t(takeCharacter(text)));
        width += size_t(cells < 0 ? 1 : cells);
    }
    return width;
}

std::string countedRows(int64_t rows, const std::string& kind) {
    // The kind brings its own blank: 1 and " new" give "1 new row".
    return std::to_string(rows) + kind + (rows == 1 ? " row" : " rows");
}

std::string inQuotes(const std::string& text) {
    std::string escaped;
    for (const char c : text)
        escaped.append(c == '"' || c == '~', '~').push_back(c);
    return '"' + escaped + '"';
}

std::vector<std::string> split(const std::string& text, char separator) {
    std::vector<std::string> parts;
    std::istringstream stream(text);
    // "a, ,b," gives a, an empty part and b: getline yields nothing after a last separator, and
    // nothing for an empty text.
    for (std::string part; std::getline(stream, part, separator);) {
        part.erase(0, part.find_first_not_of(" \r\n"));
        parts.push_back(part.substr(0, part.find_last_not_of(" \r\n") + 1));
    }
    return parts;
}

std::string printable(std::u16string text, std::u16string_view kept) {
    std::ranges::replace_if(
        text, [&](char16_t c) { return (c < u' ' || (c >= u'\x7f' && c < u'\xa0')) && kept.find(c) == kept.npos; },
        u' ');
    return toUtf8(text);
}
