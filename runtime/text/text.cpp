/*
 * Converts text between UTF-16 and UTF-8, folds case and does small edits on strings. Both
 * conversions enlarge the target to an upper bound, write through a raw pointer without further
 * checks and cut the target to what was written, so the bounds must hold for broken input, too.
 * They alternate between runs of ASCII, which plainLength measures and which are copied as they
 * stand, and runs of other characters, which are taken one by one. Case is folded unit by unit and
 * never changes the length of a text.
 */
#include "runtime/text/text.h"

#include "runtime/text/characters.h"
#include "runtime/text/utf8.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <charconv>
#include <cstring>

namespace {

constexpr char16_t kReplacement = u'\uFFFD';

bool isLeadSurrogate(char32_t c) {
    return c >= 0xD800 && c < 0xDC00;
}

bool isTrailSurrogate(char32_t c) {
    return c >= 0xDC00 && c < 0xE000;
}

// Gives the end of what it writes.
char* writeUtf8(char* out, char32_t c) {
    // Six bits of the character from the given position on, marked as a continuation byte.
    const auto next = [c](int shift) { return char(0x80 | ((c >> shift) & 0x3F)); };
    if (c < 0x80) {
        *out++ = char(c);
    } else if (c < 0x800) {
        *out++ = char(0xC0 | (c >> 6));
        *out++ = next(0);
    } else if (c < 0x10000) {
        *out++ = char(0xE0 | (c >> 12));
        *out++ = next(6);
        *out++ = next(0);
    } else {
        *out++ = char(0xF0 | (c >> 18));
        *out++ = next(12);
        *out++ = next(6);
        *out++ = next(0);
    }
    return out;
}

// As many bytes as the text can take at most: those of a pair are counted as two characters.
size_t mostBytes(std::u16string_view text) {
    // A unit from 0x80 on takes a second byte, one from 0x800 on a third. A surrogate pair is thus
    // counted as 6 bytes though it takes 4, and a lone surrogate as 3, which is just what U+FFFD
    // takes. Were this too low, writeUtf8 would run past the buffer.
    size_t beyondOne = 0, beyondTwo = 0;
    for (const char16_t c : text) {
        beyondOne += c >= 0x80;
        beyondTwo += c >= 0x800;
    }
    return text.size() + beyondOne + beyondTwo;
}

// Beyond the basic plane 0xD7C0 is 0xD800 less 0x10000 >> 10, which saves subtracting 0x10000
// first. U+1F600 gives 0xD7C0 + 0x7D = 0xD83D and 0xDC00 + 0x200 = 0xDE00.
char16_t* writeUtf16(char16_t* out, char32_t c) {
    if (c < 0x10000) {
        *out++ = char16_t(c);
        return out;
    }
    *out++ = char16_t(0xD7C0 + (c >> 10));
    *out++ = char16_t(0xDC00 + (c & 0x3FF));
    return out;
}

// Takes one character of more than one byte from the front of the text. Wrong bytes are taken one at a time.
char32_t takeMultiByte(std::string_view& text) {
    // Behind the end stands a zero, which is no continuation byte, so a character that is cut off
    // fails the test below without a read outside the text.
    auto byteAt = [&](size_t i) { return i < text.size() ? uint8_t(text[i]) : uint8_t(0); };
    uint8_t first = byteAt(0);
    // 0x80 to 0xC1 cannot begin a character and get length 1. Bytes from 0xF5 on get 2 here, but
    // isSound rules them out.
    size_t length = first >= 0xF0 && first < 0xF5 ? 4 : first >= 0xE0 && first < 0xF0 ? 3 : first >= 0xC2 ? 2 : 1;
    char32_t c = length == 4 ? first & 0x07 : length == 3 ? first & 0x0F : first & 0x1F;
    bool isSound = length > 1 && first < 0xF5;
    for (size_t i = 1; isSound && i < length; ++i) {
        isSound = (byteAt(i) & 0xC0) == 0x80;
        c = c << 6 | (byteAt(i) & 0x3F);
    }
    // The smallest character that needs so many bytes, by length. It turns away forms that are
    // longer than necessary: E0 80 80 would give 0, which is below 0x800.
    constexpr char32_t smallest[] = {0, 0, 0x80, 0x800, 0x10000};
    isSound = isSound && c >= smallest[length] && c < 0x110000 && !isLeadSurrogate(c) && !isTrailSurrogate(c);
    // After an error just one byte goes, so that a sound character right behind it is still found.
    // E2 82 at the end of a text becomes two U+FFFD, one for each byte.
    text.remove_prefix(isSound ? length : 1);
    return isSound ? c : kReplacement;
}

// How many characters of one byte stand in front. Most texts have no others.
size_t plainLength(std::u16string_view text) {
    constexpr size_t kAtOnce = 16;
    size_t length = 0;
    // The OR of 16 units is below 0x80 only if each of them is. It tells that a block has another
    // character but not where; the loop below finds the place and also handles the rest of fewer
    // than 16.
    for (char16_t bits = 0; length + kAtOnce <= text.size(); length += kAtOnce) {
        for (size_t i = 0; i < kAtOnce; ++i)
            bits |= text[length + i];
        if (bits >= 0x80)
            break;
    }
    while (length < text.size() && text[length] < 0x80)
        ++length;
    return length;
}

size_t plainLength(std::string_view text) {
    size_t length = 0;
    for (uint64_t eight = 0; length + sizeof(eight) <= text.size(); length += sizeof(eight)) {
        // Copied, since the text may start at any address. The mask tests the top bit of all eight
        // bytes at once, so their order does not matter.
        std::memcpy(&eight, text.data() + length, sizeof(eight));
        if (eight & 0x8080808080808080)
            break;
    }
    while (length < text.size() && uint8_t(text[length]) < 0x80)
        ++length;
    return length;
}

// Apart, so that the loops over names, which are nearly always ASCII, stay small.
[[gnu::noinline]] char16_t lowerBeyondAscii(char16_t c) {
    return char16_t(u_tolower(c));
}

} // namespace

char16_t ShrLower(char16_t c) {
    if (c < 0x80)
        return c >= u'A' && c <= u'Z' ? char16_t(c + (u'a' - u'A')) : c;
    return lowerBeyondAscii(c);
}

char16_t ShrUpper(char16_t c) {
    if (c < 0x80)
        return c >= u'a' && c <= u'z' ? char16_t(c - (u'a' - u'A')) : c;
    // One unit for one unit: "ß", whose capital form would be two letters, stays as it is.
    return char16_t(u_toupper(c));
}

std::u16string ShrLower(std::u16string_view text) {
    std::u16string lower(text);
    for (char16_t& c : lower)
        c = ShrLower(c);
    return lower;
}

std::u16string ShrUpper(std::u16string_view text) {
    std::u16string upper(text);
    for (char16_t& c : upper)
        c = ShrUpper(c);
    return upper;
}

bool ShrIsAlphabetic(char16_t c) {
    if (c < 0x80)
        return ShrIsLetter(c);
    // Works by exclusion: beyond ASCII, what is not listed here counts as a letter, and so do both
    // halves of a surrogate pair.
    const bool isSign = (c < 0xC0 && c != u'ª' && c != u'µ' && c != u'º') || c == u'×' || c == u'÷' ||
                        (c >= u'\u2000' && c <= u'\u2BFF') || (c >= u'\u3000' && c <= u'\u303F');
    return !isSign;
}

bool ShrEqualsIgnoringCase(std::u16string_view a, std::u16string_view b) {
    // The sizes must be compared first, because std::equal reads as many units of b as a has.
    return a.size() == b.size() && std::equal(a.begin(), a.end(), b.begin(), [](char16_t x, char16_t y) {
               return x == y || ShrLower(x) == ShrLower(y);
           });
}

int ShrCompareIgnoringCase(std::u16string_view a, std::u16string_view b) {
    size_t common = std::min(a.size(), b.size());
    for (size_t i = 0; i < common; ++i)
        if (int difference = int(ShrLower(a[i])) - int(ShrLower(b[i])))
            return difference;
    // Where one text begins the other, the shorter comes first: "ab" against "ABC" gives -1.
    return a.size() < b.size() ? -1 : a.size() > b.size();
}

std::string ShrToUtf8(std::u16string_view text) {
    std::string utf8;
    shrAppendUtf8(utf8, text);
    return utf8;
}

void shrAppendUtf8(std::string& utf8, std::u16string_view text) {
    // The ASCII in front needs one byte per unit, so only the rest is counted for the bound.
    const size_t before = utf8.size(), plainStart = plainLength(text);
    utf8.resize(before + plainStart + mostBytes(text.substr(plainStart)));
    char* out = utf8.data() + before;
    while (!text.empty()) {
        // Most texts are plain ASCII and go over as they stand.
        const size_t plain = plainLength(text);
        out = std::copy_n(text.begin(), plain, out);
        text.remove_prefix(plain);
        while (!text.empty() && text.front() >= 0x80) {
            char32_t c = text.front();
            const bool isPair = isLeadSurrogate(c) && text.size() > 1 && isTrailSurrogate(text[1]);
            // D83D DE00 gives 0x10000 + (0x3D << 10) + 0x200 = 0x1F600. A half without its partner
            // becomes U+FFFD and is taken alone, so the unit behind it is read afresh.
            if (isPair)
                c = 0x10000 + ((c - 0xD800) << 10) + (text[1] - 0xDC00);
            else if (isLeadSurrogate(c) || isTrailSurrogate(c))
                c = kReplacement;
            out = writeUtf8(out, c);
            text.remove_prefix(isPair ? 2 : 1);
        }
    }
    utf8.resize(size_t(out - utf8.data()));
}

std::u16string ShrFromUtf8(std::string_view text) {
    std::u16string utf16;
    shrAppendUtf16(utf16, text);
    return utf16;
}

void shrAppendUtf16(std::u16string& utf16, std::string_view text) {
    const size_t before = utf16.size();
    utf16.resize(before + text.size()); // no letter has more units than bytes
    // Taken after the resize, which may move the buffer. A broken byte gives one unit, so the
    // bound holds for such input as well.
    char16_t* out = utf16.data() + before;
    while (!text.empty()) {
        const size_t plain = plainLength(text);
        out = std::copy_n(text.begin(), plain, out);
        text.remove_prefix(plain);
        while (!text.empty() && uint8_t(text.front()) >= 0x80)
            out = writeUtf16(out, takeMultiByte(text));
    }
    utf16.resize(size_t(out - utf16.data()));
}

size_t shrLengthInUtf8(std::string_view bytes) {
    constexpr std::string_view kWrittenReplacement = "\xEF\xBF\xBD";
    std::string_view rest = bytes.substr(plainLength(bytes));
    while (!rest.empty()) {
        // takeMultiByte gives U+FFFD for broken bytes and also for a U+FFFD that is properly
        // written as EF BF BD. Only the bytes tell them apart, and they must be looked at before
        // they are taken.
        const bool isWritten = rest.starts_with(kWrittenReplacement);
        const size_t left = rest.size();
        if (takeMultiByte(rest) == kReplacement && !isWritten)
            return bytes.size() - left;
        rest.remove_prefix(plainLength(rest));
    }
    return bytes.size();
}

std::u16string ShrIntegerText(int64_t value) {
    // The longest number, the lowest int64_t, has 20 characters with its sign, so to_chars cannot
    // run out of room.
    char digits[24];
    char* end = std::to_chars(digits, std::end(digits), value).ptr;
    return std::u16string(digits, end);
}

// The result points into the given text and lives no longer than that. A text of blanks alone
// becomes empty in the first loop.
std::u16string_view ShrTrim(std::u16string_view text) {
    while (!text.empty() && ShrIsBlank(text.front()))
        text.remove_prefix(1);
    while (!text.empty() && ShrIsBlank(text.back()))
        text.remove_suffix(1);
    return text;
}

std::u16string ShrDoubled(std::u16string_view text, std::u16string_view characters) {
    std::u16string doubled;
    doubled.reserve(text.size());
    for (const char16_t c : text)
        doubled.append(characters.find(c) == characters.npos ? 1 : 2, c);
    return doubled;
}

// One pass, so an added "~" is not escaped again: a"b~ becomes a~"b~~.
std::u16string rfSyntaxEscapeText(std::u16string_view text) {
    std::u16string escaped;
    escaped.reserve(text.size());
    for (char16_t c : text) {
        if (c == u'"' || c == u'\\' || c == u'~')
            escaped += u'~';
        escaped += c;
    }
    return escaped;
}

std::u16string rfSyntaxPlainText(std::u16string_view text) {
    std::u16string plain(text);
    std::ranges::replace(plain, u'\t', u' ');
    return plain;
}
