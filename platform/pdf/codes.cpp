/*
 * Gives out the codes by which strings on a page name glyphs, and writes the maps that lead a
 * reader from codes back to glyphs and characters. When the shortcut by glyph in of() does not
 * fit, find() looks up the pair of glyph and meaning, has makeCode() choose a code for a new pair
 * and enters it in its part. write() lists a part as it stands, so it has to come after the last
 * code of that part was given out.
 */
#include "platform/pdf/codes.h"

#include <algorithm>
#include <utility>

namespace cvpdf {
namespace {
// The first byte alone tells the length of a code: up to DF it stands by itself, from E0 on a
// second byte follows. The numbers between 0xDF and 0xE000 therefore stay unused.
constexpr std::uint16_t kLastShortCode = 0xDF, kFirstLongCode = 0xE000, kLastLongCode = 0xFFFF;
constexpr std::size_t kLinesPerList = 100; // in a map
constexpr std::size_t kLongestMeaning = 32;
constexpr std::uint8_t kLastPart = 255;

constexpr char kMixedLengths[] = "2 begincodespacerange\n<00> <DF>\n<E000> <FFFF>\nendcodespacerange\n";
constexpr char kTwoBytes[] = "1 begincodespacerange\n<0000> <FFFF>\nendcodespacerange\n";

// The high byte comes first: 0x41 is passed on as the byte 41, 0xE001 as E0 01.
std::string codeText(unsigned number, bool isLong) {
    const char bytes[] = {char(number >> 8), char(number & 255)};
    return hexadecimal(std::string_view(bytes, 2).substr(isLong ? 0 : 1));
}

// Archives allow no glyph to stand for these.
std::u16string allowed(std::u16string_view meaning) {
    std::u16string text(meaning.substr(0, kLongestMeaning));
    std::ranges::replace_if(
        text, [](char16_t c) { return c == 0 || c == u'\uFEFF' || c == 0xFFFE; }, u'\u200B');
    return text;
}

std::string mapOf(std::string_view system, const std::string& name, int type, const char* lengths,
                  const std::string& list, const std::vector<std::string>& lines) {
    std::string map = "/CIDInit /ProcSet findresource begin\n12 dict begin\nbegincmap\n/CIDSystemInfo " +
                      std::string(system) + " def\n/CMapName /" + name + " def\n/CMapType " + std::to_string(type) +
                      " def\n" + lengths;
    // The format limits how many entries a list may hold, so 250 lines become lists of 100, 100
    // and 50, each headed by its own count.
    for (std::size_t start = 0; start < lines.size(); start += kLinesPerList) {
        const std::size_t end = std::min(start + kLinesPerList, lines.size());
        map += std::to_string(end - start) + " begin" + list + "\n";
        for (std::size_t i = start; i < end; ++i)
            map += lines[i];
        map += "end" + list + "\n";
    }
    return map + "endcmap\nCMapName currentdict /CMap defineresource pop\nend\nend\n";
}
} // namespace

std::string Code::written() const {
    const char bytes[] = {char(number >> 8), char(number & 255)};
    std::string text;
    for (const char byte : std::string_view(bytes, 2).substr(isLong ? 0 : 1)) {
        // Bare parentheses and backslashes would upset the bounds of the string, and a bare
        // carriage return would be read as a line feed. The code 0xE028 thus becomes the byte E0
        // followed by "\(".
        if (byte == '(' || byte == ')' || byte == '\\' || byte == '\r')
            text += '\\';
        text += byte == '\r' ? 'r' : byte;
    }
    return text;
}

Code Codes::find(std::uint32_t glyph, std::u16string_view meaning) {
    const auto [entry, isNew] = m_codes.try_emplace({glyph, std::u16string(meaning)});
    if (isNew) {
        const Code code = entry->second = makeCode(entry->first);
        m_parts.resize(std::max<std::size_t>(m_parts.size(), code.part + 1));
        m_parts[code.part].try_emplace(code.number, entry->first);
    }
    // This is a shortcut for of() alone. A glyph that shows another character later overwrites it,
    // but m_codes keeps both codes.
    if (meaning.size() == 1) {
        m_usual.resize(std::max<std::size_t>(m_usual.size(), glyph + 1));
        m_usual[glyph] = {meaning[0], entry->second};
    }
    return entry->second;
}

Code Codes::makeCode(const Shown& shown) {
    // A part that does not exist yet has all its codes free.
    const auto isFree = [&](Code code) {
        return code.part >= m_parts.size() || !m_parts[code.part].contains(code.number);
    };
    if (m_areGlyphNumbers) {
        // The number is bound to the glyph, so a second meaning must move to another part: glyph 5
        // as "a" is 5 in part 0, then as "b" it is 5 in part 1.
        Code code{std::uint16_t(shown.glyph), 0, true};
        while (!isFree(code) && code.part < kLastPart)
            ++code.part;
        return code;
    }
    // A second glyph for the same character finds the code taken and gets one from the sequence
    // below. Reading the first character of an empty meaning yields the terminator, and the test
    // of the size then rejects it.
    if (const char16_t c = shown.meaning[0]; shown.meaning.size() == 1 && c >= u' ' && c <= u'~' && isFree({c}))
        return {c};
    // The sequence runs from 128 to 0xDF, goes on from 0xE000 to 0xFFFF and then starts at 0xE000
    // in the next part. The length must be set anew after each step, since written() relies on it.
    const Code code = m_next;
    if (code.number == kLastLongCode)
        m_next = {kFirstLongCode, std::uint8_t(std::min<int>(code.part + 1, kLastPart))};
    else
        m_next.number = code.number == kLastShortCode ? kFirstLongCode : std::uint16_t(code.number + 1);
    m_next.isLong = isLong(m_next.number);
    return code;
}

std::string Codes::write(Objects& objects, const Part& part) const {
    std::vector<std::string> lines;
    for (const auto& [number, shown] : part)
        lines.push_back(codeText(number, isLong(number)) + " " + hexadecimal(allowed(shown.meaning)) + "\n");
    const std::string characters =
        " /ToUnicode " + reference(objects.addStream(
                             "", mapOf("<< /Registry (Adobe) /Ordering (UCS) /Supplement 0 >>", "Adobe-Identity-UCS", 2,
                                       m_areGlyphNumbers ? kTwoBytes : kMixedLengths, "bfchar", lines)));
    if (m_areGlyphNumbers)
        return " /Encoding /Identity-H" + characters;

    // The font knows every code by its own number.
    lines = {"<00> <DF> 0\n"};
    // Within a range only the last byte may change, so the long codes need 32 ranges; the first is
    // <E000> <E0FF> 57344.
    for (unsigned first = kFirstLongCode; first <= kLastLongCode; first += 256)
        lines.push_back(codeText(first, true) + " " + codeText(first + 255, true) + " " + std::to_string(first) + "\n");
    const int encoding = objects.addStream(std::string("/Type /CMap /CMapName /Short-H /CIDSystemInfo ") + kOwnCodes,
                                           mapOf(kOwnCodes, "Short-H", 1, kMixedLengths, "cidrange", lines));
    return " /Encoding " + reference(encoding) + characters;
}

} // namespace cvpdf
