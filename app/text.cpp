#include "text.h"

#include <cstdint>
#include <cstring>
#include <cuchar>
#include <cwchar>
#include <sstream>

// The program runs in a UTF-8 locale of its own choice; see main.
std::u16string toUtf16(std::string_view text) {
    std::u16string result;
    std::mbstate_t state{};
    result.reserve(text.size());
    while (!text.empty()) {
        // The second half of a pair comes with the next call, whatever follows.
        if (uint8_t(text[0]) < 0x80 && (result.empty() || result.back() < 0x80)) {
            result += char16_t(text[0]);
            text.remove_prefix(1);
            continue;
        }
        char16_t unit = u'\ufffd';
        const size_t used = std::mbrtoc16(&unit, text.data(), text.size(), &state);
        if (used == size_t(-3)) { // the second half of a pair
            result += unit;
            continue;
        }
        if (used == size_t(-1) || used == size_t(-2)) {
            result += u'\ufffd';
            state = {};
            text.remove_prefix(1);
            continue;
        }
        result += unit;
        text.remove_prefix(used == 0 ? 1 : used);
    }
    // A pair at the very end still owes its second half.
    char16_t unit;
    if (!std::mbsinit(&state) && std::mbrtoc16(&unit, "", 0, &state) == size_t(-3))
        result += unit;
    return result;
}

std::string toUtf8(std::u16string_view text) {
    std::string result;
    std::mbstate_t state{};
    char bytes[16];
    result.reserve(text.size());
    for (char16_t unit : text) {
        if (unit < 0x80) {
            result += char(unit);
            state = {};
            continue;
        }
        const size_t length = std::c16rtomb(bytes, unit, &state);
        if (length == size_t(-1))
            state = {};
        else
            result.append(bytes, length);
    }
    return result;
}

std::string inUtf8(const std::string& bytes) {
    constexpr std::string_view kWideMark = "\xff\xfe";
    if (!bytes.starts_with(kWideMark))
        return bytes;
    std::u16string wide(bytes.size() / sizeof(char16_t), u'\0');
    std::memcpy(wide.data(), bytes.data(), wide.size() * sizeof(char16_t));
    return toUtf8(wide);
}

size_t terminalWidth(std::string_view text) {
    size_t width = 0;
    std::mbstate_t state{};
    while (!text.empty()) {
        wchar_t character = L'?';
        const size_t used = std::mbrtowc(&character, text.data(), text.size(), &state);
        const int cells = wcwidth(character);
        width += size_t(cells < 0 ? 1 : cells);
        text.remove_prefix(used == 0 || used > text.size() ? 1 : used);
    }
    return width;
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
    for (std::string part; std::getline(stream, part, separator);) {
        part.erase(0, part.find_first_not_of(" \r\n"));
        parts.push_back(part.substr(0, part.find_last_not_of(" \r\n") + 1));
    }
    return parts;
}
