/*
 * Converts text between UTF-16 and the bytes of a code page by way of iconv. A whole text goes
 * through begin(), which clears the handle's state, then take(), repeated after each stop in
 * convert(), then finish(), which writes what is held back. The two functions at the end get their
 * converter from a store per thread, so that two threads do not mix up the state in one handle.
 */
#include "platform/encoding.h"

#include <algorithm>
#include <bit>
#include <cerrno>
#include <cstring>
#include <map>
#include <memory>

CVConverter::CVConverter(const std::string& to, const std::string& from)
    : m_handle(iconv_open(to.c_str(), from.c_str())) {}

CVConverter::~CVConverter() {
    if (isOpen())
        iconv_close(m_handle);
}

bool CVConverter::isOpen() const {
    return m_handle != iconv_t(-1);
}

void CVConverter::begin() {
    iconv(m_handle, nullptr, nullptr, nullptr, nullptr);
}

// False when it stopped before something that it cannot convert.
bool CVConverter::take(std::string_view& text, std::string& converted) {
    while (!text.empty()) {
        char block[4096];
        char *in = const_cast<char*>(text.data()), *out = block;
        size_t left = text.size(), room = sizeof block;
        // A full block also gives -1, with E2BIG, but only means another round. What stops the
        // work is an invalid or unknown character, or one that is cut off at the end.
        const bool isStopped = iconv(m_handle, &in, &left, &out, &room) == size_t(-1) && errno != E2BIG;
        converted.append(block, out);
        // After a stop the text begins with what could not be converted, so convert() can pass
        // over it.
        text.remove_prefix(text.size() - left);
        if (isStopped)
            return false;
    }
    return true;
}

// Some encodings hold a letter back, for accents that may follow; others go back to where a text begins.
void CVConverter::finish(std::string& converted) {
    char block[64];
    char* out = block;
    size_t room = sizeof block;
    iconv(m_handle, nullptr, nullptr, &out, &room);
    converted.append(block, out);
}

std::string CVConverter::convert(std::string_view text, size_t unit, std::string_view replacement) {
    std::string converted;
    begin();
    while (!take(text, converted)) {
        converted += replacement;
        // Less than a unit may be left, such as one odd byte of UTF-16.
        text.remove_prefix(std::min(unit, text.size()));
    }
    finish(converted);
    return converted;
}

std::optional<std::string> CVConverter::convertExactly(std::string_view text) {
    begin();
    std::optional<std::string> converted = convertNext(text);
    if (converted)
        finish(*converted);
    return converted;
}

// Calls neither begin() nor finish(), so the state that the piece before left in the handle
// carries on.
std::optional<std::string> CVConverter::convertNext(std::string_view piece) {
    std::string converted;
    return take(piece, converted) ? std::optional(std::move(converted)) : std::nullopt;
}

namespace {

constexpr const char* kWide = std::endian::native == std::endian::little ? "UTF-16LE" : "UTF-16BE";
constexpr int kWestern = 1252;

std::string nameOf(int codePage) {
    constexpr int kUtf8 = 65001, kMacintosh = 10000, kIso = 28590, kLastOfIso = 28606;
    // 28591 gives ISO-8859-1 and 28605 gives ISO-8859-15.
    if (codePage > kIso && codePage <= kLastOfIso)
        return "ISO-8859-" + std::to_string(codePage - kIso);
    return codePage == kUtf8 ? "UTF-8" : codePage == kMacintosh ? "MACINTOSH" : "CP" + std::to_string(codePage);
}

// Opening costs more than converting a short text, so each thread keeps its own.
CVConverter& converter(int codePage, bool toBytes) {
    thread_local std::map<std::pair<int, bool>, std::unique_ptr<CVConverter>> converters;
    std::unique_ptr<CVConverter>& found = converters[{codePage, toBytes}];
    // The second round opens 1252 only when the first one failed. It is stored under the page that
    // was asked for, so later calls find it at once.
    for (const int page : {codePage, kWestern})
        if (!found || !found->isOpen())
            found = toBytes ? std::make_unique<CVConverter>(nameOf(page), kWide)
                            : std::make_unique<CVConverter>(kWide, nameOf(page));
    return *found;
}

std::string_view bytesOf(std::u16string_view text) {
    return {reinterpret_cast<const char*>(text.data()), text.size() * sizeof(char16_t)};
}

} // namespace

std::string cvToCodePage(std::u16string_view text, int codePage) {
    return converter(codePage, true).convert(bytesOf(text), sizeof(char16_t), "?");
}

std::u16string cvFromCodePage(std::string_view bytes, int codePage) {
    const std::string wide = converter(codePage, false).convert(bytes, 1, bytesOf(u"\uFFFD"));
    std::u16string text(wide.size() / sizeof(char16_t), u'\0');
    std::memcpy(text.data(), wide.data(), wide.size());
    return text;
}
