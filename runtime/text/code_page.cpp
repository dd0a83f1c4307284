#include "runtime/text/code_page.h"

#include "platform/encoding.h"
#include "platform/files.h"
#include "platform/locale.h"
#include "runtime/settings.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <bit>
#include <utility>

namespace {

constexpr char16_t kReplacement = u'\uFFFD';

int resolved(int codePage) {
    return codePage == kUserCodePage ? ShrUserCodePage() : codePage;
}

// In which office programs of the user's country save texts.
int codePageOfCountry() {
    constexpr struct {
        int codePage;
        std::string_view languages;
    } kCodePages[] = {{1250, "bs cs hr hu pl ro sk sl sq"},
                      {1251, "be bg kk mk ru sr uk"},
                      {1253, "el"},
                      {1254, "az tr"},
                      {1255, "he"},
                      {1256, "ar fa ur"},
                      {1257, "et lt lv"},
                      {932, "ja"},
                      {936, "zh"},
                      {949, "ko"}};
    const std::string country = cvUserLanguage();
    const std::string language = country.substr(0, country.find('-'));
    int usual = kWesternCodePage;
    for (const auto& [codePage, languages] : kCodePages)
        if (!language.empty() && languages.find(language) != languages.npos)
            usual = codePage;
    return ShrProfileGetInt(u"Row Frame", u"CodePage", usual);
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

struct Utf16Form {
    bool isBigEndian;
    size_t markSize;
};

// Without a mark, the zero beside a Latin letter tells.
std::optional<Utf16Form> utf16FormOf(std::string_view bytes) {
    if (bytes.size() < 2)
        return std::nullopt;
    for (const bool isBigEndian : {false, true}) {
        if (bytes.starts_with(isBigEndian ? "\xFE\xFF" : "\xFF\xFE"))
            return Utf16Form{isBigEndian, 2};
        if (bytes[isBigEndian] != '\0' && bytes[!isBigEndian] == '\0')
            return Utf16Form{isBigEndian, 0};
    }
    return std::nullopt;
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
    return cvToCodePage(text, codePage);
}

std::u16string ShrMultiByteToWide(std::string_view bytes, int codePage) {
    if (std::ranges::all_of(bytes, [](char c) { return uint8_t(c) < 0x80; }))
        return std::u16string(bytes.begin(), bytes.end());
    codePage = resolved(codePage);
    if (codePage == kUtf8CodePage)
        return ShrFromUtf8(bytes);
    return cvFromCodePage(bytes, codePage);
}

std::u16string ShrDecodeText(std::string_view bytes, int codePage) {
    if (const auto form = utf16FormOf(bytes))
        return fromUtf16Bytes(bytes.substr(form->markSize), form->isBigEndian);
    if (isUtf8(bytes))
        return ShrFromUtf8(bytes.substr(bytes.starts_with(kUtf8Mark) ? kUtf8Mark.size() : 0));
    return ShrMultiByteToWide(bytes, codePage);
}

ShrTextPieces::ShrTextPieces(std::string bytes)
    : m_bytes(std::move(bytes)), m_read(m_bytes.starts_with(kUtf8Mark) ? kUtf8Mark.size() : 0),
      m_isUtf8(!utf16FormOf(m_bytes) && isUtf8(m_bytes)) {}

std::optional<ShrTextPieces> ShrTextPieces::ofFile(std::u16string_view name) {
    ShrTextPieces pieces;
    pieces.m_file = CVInputFile::open(name);
    pieces.m_isUtf8 = true;
    const auto hasOnlyLetters = [&] {
        constexpr size_t kPiece = 1 << 16;
        for (std::u16string text = pieces.next(kPiece); !text.empty(); text = pieces.next(kPiece))
            if (text.find(kReplacement) != text.npos)
                return false;
        return true;
    };
    if (!pieces.m_file || !hasOnlyLetters()) {
        std::optional<std::string> bytes = cvReadFile(name);
        return bytes ? std::optional(ShrTextPieces(std::move(*bytes))) : std::nullopt;
    }
    pieces.m_fileRead = pieces.m_read = 0;
    pieces.m_bytes.clear();
    pieces.readOn(kUtf8Mark.size());
    pieces.m_read = pieces.m_bytes.starts_with(kUtf8Mark) ? kUtf8Mark.size() : 0;
    return pieces;
}

void ShrTextPieces::readOn(size_t count) {
    const size_t left = m_bytes.size() - m_read;
    if (!m_file || left >= count)
        return;
    m_bytes.erase(0, std::exchange(m_read, 0));
    m_bytes.resize(left + std::min<uint64_t>(count - left, m_file->size - m_fileRead));
    if (m_file->read(m_fileRead, std::span(m_bytes).subspan(left)))
        m_fileRead += m_bytes.size() - left;
    else
        m_bytes.resize(left);
}

std::u16string ShrTextPieces::next(size_t length) {
    constexpr size_t kLongestLetter = 4;
    if (!m_isUtf8)
        return ShrDecodeText(std::exchange(m_bytes, {}), codePageOfCountry());
    readOn(length + kLongestLetter);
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
