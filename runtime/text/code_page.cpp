#include "runtime/text/code_page.h"

#include "runtime/settings.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <bit>
#include <cerrno>
#include <iconv.h>
#include <map>
#include <memory>
#include <utility>

namespace {

constexpr char16_t kReplacement = u'\uFFFD';

// One direction of one code page. Opening costs more than converting a short text, so each thread keeps its own.
class Converter {
public:
    Converter(const std::string& to, const std::string& from) : m_handle(iconv_open(to.c_str(), from.c_str())) {}
    ~Converter() {
        if (isOpen())
            iconv_close(m_handle);
    }
    Converter(const Converter&) = delete;

    bool isOpen() const { return m_handle != iconv_t(-1); }

    // Input that cannot be converted is passed over, unit by unit, and the replacement written instead.
    std::string convert(std::string_view input, size_t unit, std::string_view replacement) {
        iconv(m_handle, nullptr, nullptr, nullptr, nullptr);
        std::string output;
        auto* in = const_cast<char*>(input.data());
        size_t left = input.size();
        while (left > 0) {
            char block[4096];
            char* out = block;
            size_t room = sizeof block;
            size_t result = iconv(m_handle, &in, &left, &out, &room);
            int error = result == size_t(-1) ? errno : 0;
            output.append(block, out);
            if (error == 0 || error == E2BIG)
                continue;
            output += replacement;
            size_t skipped = std::min(unit, left);
            in += skipped;
            left -= skipped;
        }
        return output;
    }

private:
    iconv_t m_handle;
};

std::string iconvName(int codePage) {
    return codePage == kUtf8CodePage ? "UTF-8" : "CP" + std::to_string(codePage);
}

Converter& converter(int codePage, bool toBytes) {
    thread_local std::map<std::pair<int, bool>, std::unique_ptr<Converter>> converters;
    std::unique_ptr<Converter>& found = converters[{codePage, toBytes}];
    if (found)
        return *found;
    auto open = [&](int page) {
        return toBytes ? std::make_unique<Converter>(iconvName(page), "UTF-16LE")
                       : std::make_unique<Converter>("UTF-16LE", iconvName(page));
    };
    found = open(codePage);
    if (!found->isOpen())
        found = open(kWesternCodePage);
    return *found;
}

int resolved(int codePage) {
    return codePage == kUserCodePage ? ShrUserCodePage() : codePage;
}

std::u16string fromUtf16Bytes(std::string_view bytes, bool isBigEndian) {
    std::u16string text;
    text.reserve(bytes.size() / 2);
    for (size_t i = 0; i + 1 < bytes.size(); i += 2) {
        auto first = uint8_t(bytes[i]), second = uint8_t(bytes[i + 1]);
        text += isBigEndian ? char16_t(first << 8 | second) : char16_t(second << 8 | first);
    }
    return text;
}

constexpr std::string_view kUtf8Mark = "\xEF\xBB\xBF", kWrittenReplacement = "\xEF\xBF\xBD";

bool hasUtf16Mark(std::string_view bytes) {
    return bytes.starts_with("\xFF\xFE") || bytes.starts_with("\xFE\xFF");
}

// Takes whole characters from the front.
std::string_view takeUtf8(std::string_view& bytes, size_t length) {
    length = std::min(length, bytes.size());
    while (length < bytes.size() && (uint8_t(bytes[length]) & 0xC0) == 0x80)
        ++length;
    const std::string_view taken = bytes.substr(0, length);
    bytes.remove_prefix(length);
    return taken;
}

bool isUtf8(std::string_view bytes) {
    constexpr size_t kPiece = 1 << 16;
    if (bytes.starts_with(kUtf8Mark))
        return true;
    for (std::string_view rest = bytes; !rest.empty();)
        if (ShrFromUtf8(takeUtf8(rest, kPiece)).find(kReplacement) != std::u16string::npos)
            return bytes.find(kWrittenReplacement) != bytes.npos;
    return true;
}

} // namespace

int ShrUserCodePage() {
    return ShrProfileGetInt(u"Row Frame", u"CodePage", kWesternCodePage);
}

std::string ShrWideToMultiByte(std::u16string_view text, int codePage) {
    if (std::ranges::all_of(text, [](char16_t c) { return c < 0x80; }))
        return std::string(text.begin(), text.end());
    codePage = resolved(codePage);
    if (codePage == kUtf8CodePage)
        return ShrToUtf8(text);
    return converter(codePage, true).convert(ShrToUtf16Bytes(text), sizeof(char16_t), "?");
}

std::u16string ShrMultiByteToWide(std::string_view bytes, int codePage) {
    if (std::ranges::all_of(bytes, [](char c) { return uint8_t(c) < 0x80; }))
        return std::u16string(bytes.begin(), bytes.end());
    codePage = resolved(codePage);
    if (codePage == kUtf8CodePage)
        return ShrFromUtf8(bytes);
    std::string replacement = ShrToUtf16Bytes({&kReplacement, 1});
    return fromUtf16Bytes(converter(codePage, false).convert(bytes, 1, replacement), false);
}

std::u16string ShrDecodeText(std::string_view bytes, int codePage) {
    if (hasUtf16Mark(bytes))
        return fromUtf16Bytes(bytes.substr(2), bytes[0] == '\xFE');
    if (isUtf8(bytes))
        return ShrFromUtf8(bytes.substr(bytes.starts_with(kUtf8Mark) ? kUtf8Mark.size() : 0));
    return ShrMultiByteToWide(bytes, codePage);
}

ShrTextPieces::ShrTextPieces(std::string bytes)
    : m_bytes(std::move(bytes)), m_read(m_bytes.starts_with(kUtf8Mark) ? kUtf8Mark.size() : 0),
      m_isUtf8(!hasUtf16Mark(m_bytes) && isUtf8(m_bytes)) {}

std::u16string ShrTextPieces::next(size_t length) {
    if (!m_isUtf8)
        return ShrDecodeText(std::exchange(m_bytes, {}));
    std::string_view rest = std::string_view(m_bytes).substr(m_read);
    const std::string_view piece = takeUtf8(rest, length);
    m_read += piece.size();
    return ShrFromUtf8(piece);
}

std::string ShrToUtf16Bytes(std::u16string_view text) {
    std::string bytes(reinterpret_cast<const char*>(text.data()), text.size() * 2);
    for (size_t i = 0; std::endian::native == std::endian::big && i < bytes.size(); i += 2)
        std::swap(bytes[i], bytes[i + 1]);
    return bytes;
}
