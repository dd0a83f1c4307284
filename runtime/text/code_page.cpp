/*
 * Converts between UTF-16 and bytes, and finds out how the bytes of a text are encoded. UTF-16 is
 * tested first, then UTF-8, and what is neither is read in a code page: decode() takes the one it
 * is given, decodeFile() weighs a guess from the words against the user's setting. ShrTextPieces
 * hands out a text piece by piece when it is sound UTF-8 from end to end, which ofFile() finds out
 * in a first pass through the file. Other texts are decoded whole at the first readOn(), and what
 * was broken in them is kept for brokenLetters().
 */
#include "runtime/text/code_page.h"

#include "platform/encoding.h"
#include "platform/files.h"
#include "runtime/settings.h"
#include "runtime/text/characters.h"
#include "runtime/text/code_page_guess.h"
#include "runtime/text/text.h"
#include "runtime/text/utf8.h"

#include <algorithm>
#include <bit>
#include <utility>

namespace {

constexpr char16_t kReplacement = u'\uFFFD';

int resolved(int codePage) {
    return codePage == kUserCodePage ? ShrUserCodePage() : codePage;
}

// "J\u201drg" has a sign where only a letter, an apostrophe or a dash can stand: another code page is meant.
ShrBrokenLetters oddLettersIn(std::u16string_view text, int codePage) {
    constexpr std::u16string_view kInsideWords = u"\u2019\u2013\u2014\u00AD\u00B7\u00A0";
    constexpr char16_t kFirstIdeograph = 0x2E80; // they have no blanks between words and signs
    ShrBrokenLetters odd{.codePage = codePage};
    for (size_t i = 0, line = 1; i < text.size(); ++i) {
        line += text[i] == u'\n';
        const bool isSign = text[i] >= 0x80 && !ShrIsAlphabetic(text[i]) && kInsideWords.find(text[i]) == text.npos;
        // Both neighbours have to be letters, so a quotation mark at the end of a word is not
        // counted.
        const bool isInWord = i > 0 && i + 1 < text.size() && ShrIsAlphabetic(text[i - 1]) &&
                              ShrIsAlphabetic(text[i + 1]) && std::max(text[i - 1], text[i + 1]) < kFirstIdeograph;
        if ((text[i] == kReplacement || (isSign && isInWord)) && odd.count++ == 0)
            odd.firstLine = int(line);
    }
    return odd;
}

std::u16string fromUtf16Bytes(std::string_view bytes, bool isBigEndian) {
    std::u16string text;
    text.reserve(bytes.size() / 2);
    for (size_t i = 0; i + 1 < bytes.size(); i += 2) {
        auto first = uint8_t(bytes[i]), second = uint8_t(bytes[i + 1]);
        text += isBigEndian ? char16_t(first << 8 | second) : char16_t(second << 8 | first);
    }
    // A single byte left over is half a character.
    if (bytes.size() % 2 != 0)
        text += kReplacement;
    return text;
}

constexpr std::string_view kUtf8Mark = "\xEF\xBB\xBF";

struct Utf16Form {
    bool isBigEndian;
    size_t markSize;
};

// Without a mark, the zero beside a Latin letter tells.
std::optional<Utf16Form> utf16FormOf(std::string_view bytes) {
    if (bytes.size() < 2)
        return std::nullopt;
    // The flag serves as index: "A\0" has its zero second and is little-endian, "\0A" is
    // big-endian. Without a mark, nothing behind the first two bytes is looked at.
    for (const bool isBigEndian : {false, true}) {
        if (bytes.starts_with(isBigEndian ? "\xFE\xFF" : "\xFF\xFE"))
            return Utf16Form{isBigEndian, 2};
        if (bytes[isBigEndian] != '\0' && bytes[!isBigEndian] == '\0')
            return Utf16Form{isBigEndian, 0};
    }
    return std::nullopt;
}

bool isContinuation(char byte) {
    return (uint8_t(byte) & 0xC0) == 0x80;
}

// Takes whole characters from the front.
std::string_view takeUtf8(std::string_view& bytes, size_t length) {
    length = std::min(length, bytes.size());
    // Moves the cut behind a letter that it would split: in 61 C3 A9 a length of 2 becomes 3.
    while (length < bytes.size() && isContinuation(bytes[length]))
        ++length;
    const std::string_view taken = bytes.substr(0, length);
    bytes.remove_prefix(length);
    return taken;
}

// The length of a letter whose last bytes are missing, before a sign or the end of a line. 0 when it is something else.
size_t lengthOfHalfLetter(std::string_view bytes) {
    const auto first = uint8_t(bytes[0]);
    if (first < 0xC2 || first > 0xF4)
        return 0;
    size_t length = 1;
    while (length < bytes.size() && isContinuation(bytes[length]))
        ++length;
    // More letters behind it speak for a word in another encoding: E4 before "r" gives 0, and
    // mendedUtf8() reads it in the code page. C3 before a full stop gives 1 and is left out.
    return length < bytes.size() && (uint8_t(bytes[length]) >= 0x80 || ShrIsLetter(char16_t(bytes[length]))) ? 0
                                                                                                             : length;
}

// All letters decide together: one that is broken does not make another encoding of the rest.
bool isUtf8(std::string_view bytes) {
    size_t letters = 0, broken = 0;
    while (!bytes.empty()) {
        const size_t sound = shrLengthInUtf8(bytes);
        letters += size_t(std::ranges::count_if(bytes.substr(0, sound), [](char c) { return uint8_t(c) >= 0xC0; }));
        broken += sound < bytes.size();
        bytes.remove_prefix(std::min(sound + 1, bytes.size()));
    }
    // Plain ASCII is 0 <= 0 and so counts as UTF-8. A lone F6 between Latin letters is 1 broken
    // against 0 and sends the text to a code page.
    return broken <= letters;
}

struct MendedText {
    std::u16string text;
    ShrBrokenLetters broken = {};
};

MendedText mendedUtf8(std::string_view bytes, int codePage) {
    MendedText mended;
    // Each round takes a sound stretch, which may be empty, and then one broken place.
    for (int line = 1; !bytes.empty();) {
        const std::string_view sound = bytes.substr(0, shrLengthInUtf8(bytes));
        mended.text += ShrFromUtf8(sound);
        line += int(std::ranges::count(sound, '\n'));
        bytes.remove_prefix(sound.size());
        if (bytes.empty())
            break;
        if (mended.broken.count++ == 0)
            mended.broken.firstLine = line;
        const size_t half = lengthOfHalfLetter(bytes);
        if (half == 0)
            mended.text += ShrMultiByteToWide(bytes.substr(0, 1), codePage);
        // At least one byte has to go, or the loop would not end.
        bytes.remove_prefix(std::max<size_t>(half, 1));
    }
    return mended;
}

MendedText decode(std::string_view bytes, int codePage) {
    // The mark settles it, however many letters are broken.
    if (bytes.starts_with(kUtf8Mark))
        return mendedUtf8(bytes.substr(kUtf8Mark.size()), codePage);
    if (isUtf8(bytes))
        return mendedUtf8(bytes, codePage);
    std::u16string text = ShrMultiByteToWide(bytes, codePage);
    const ShrBrokenLetters odd = oddLettersIn(text, codePage);
    return {std::move(text), odd};
}

// Decodes a file in the code page that its words tell. Where they leave it open, the one counts that the user has set,
// maybe for another file.
MendedText decodeFile(std::string_view bytes) {
    const int chosen = ShrProfileGetInt(u"Row Frame", u"CodePage", 0);
    // In UTF-8 the page serves only for stray bytes, so there is no need to guess from words.
    if (bytes.starts_with(kUtf8Mark) || isUtf8(bytes))
        return decode(bytes, chosen != 0 ? chosen : shrCodePageOfCountry());
    const ShrCodePageGuess guess = shrGuessCodePage(bytes);
    // A guess with a line names a word that could be read otherwise; there the user's page
    // decides.
    if (chosen != 0 && (guess.line > 0 || !guess.isByWords))
        return decode(bytes, chosen);
    MendedText decoded = decode(bytes, guess.codePage);
    // The doubtful word takes the place of what oddLettersIn() found, so that one place is told
    // with both its readings.
    if (guess.line > 0)
        decoded.broken = {guess.line, 1, guess.codePage, guess.word, guess.otherWord, guess.otherPage};
    return decoded;
}

} // namespace

int ShrUserCodePage() {
    return ShrProfileGetInt(u"Row Frame", u"CodePage", kWesternCodePage);
}

std::string ShrWideToMultiByte(std::u16string_view text, int codePage) {
    // ASCII, and an empty text, is copied without asking for the setting. This relies on code
    // pages being alike below 0x80.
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
    // Has to come before decode(): Latin letters in UTF-16 are bytes below 0x80 and zeros, which
    // would pass as UTF-8.
    if (const auto form = utf16FormOf(bytes))
        return fromUtf16Bytes(bytes.substr(form->markSize), form->isBigEndian);
    return decode(bytes, codePage).text;
}

// The other two are worked out from m_bytes, so it has to stay before them in the class, whose
// order decides what is set first.
ShrTextPieces::ShrTextPieces(std::string bytes)
    : m_bytes(std::move(bytes)), m_read(m_bytes.starts_with(kUtf8Mark) ? kUtf8Mark.size() : 0),
      m_isUtf8(!utf16FormOf(m_bytes) && shrLengthInUtf8(m_bytes) == m_bytes.size()) {}

std::optional<ShrTextPieces> ShrTextPieces::ofFile(std::u16string_view name) {
    ShrTextPieces pieces;
    pieces.m_file = CVInputFile::open(name);
    const auto isSoundUtf8 = [&] {
        constexpr size_t kPiece = 1 << 16;
        pieces.readBytes(kPiece);
        if (utf16FormOf(pieces.m_bytes))
            return false;
        // nextBytes() cuts between letters, so a piece that is not sound is broken in the file and
        // not by the cut.
        for (std::string_view piece = pieces.nextBytes(kPiece); !piece.empty(); piece = pieces.nextBytes(kPiece))
            if (shrLengthInUtf8(piece) < piece.size())
                return false;
        return true;
    };
    if (!pieces.m_file || !isSoundUtf8()) {
        std::optional<std::string> bytes = cvReadFile(name);
        return bytes ? std::optional(ShrTextPieces(std::move(*bytes))) : std::nullopt;
    }
    // The test has used up the bytes, so reading starts again at the front of the file. Just
    // enough is read to see a mark and step over it.
    pieces.m_isUtf8 = true;
    pieces.m_fileRead = pieces.m_read = 0;
    pieces.m_bytes.clear();
    pieces.readBytes(kUtf8Mark.size());
    pieces.m_read = pieces.m_bytes.starts_with(kUtf8Mark) ? kUtf8Mark.size() : 0;
    return pieces;
}

void ShrTextPieces::readBytes(size_t count) {
    const size_t left = m_bytes.size() - m_read;
    if (!m_file || left >= count)
        return;
    // What is unread moves to the front, and the file fills up behind it, to count bytes or to its
    // end. Views that nextBytes() gave point into m_bytes and do not outlive this.
    m_bytes.erase(0, std::exchange(m_read, 0));
    m_bytes.resize(left + std::min<uint64_t>(count - left, m_file->size - m_fileRead));
    if (m_file->read(m_fileRead, std::span(m_bytes).subspan(left)))
        m_fileRead += m_bytes.size() - left;
    else
        m_bytes.resize(left);
}

std::string_view ShrTextPieces::nextBytes(size_t length) {
    // A cut can fall behind the first byte of a letter; with these bytes more, takeUtf8() can see
    // the rest of it.
    constexpr size_t kLongestLetter = 4;
    readBytes(length + kLongestLetter);
    std::string_view rest = std::string_view(m_bytes).substr(m_read);
    const std::string_view piece = takeUtf8(rest, length);
    m_read += piece.size();
    return piece;
}

bool ShrTextPieces::readOn(std::u16string& text, size_t length) {
    const size_t before = text.size();
    if (m_isUtf8) {
        shrAppendUtf16(text, nextBytes(length));
        return text.size() > before;
    }
    const std::string bytes = std::exchange(m_bytes, {}); // none when all of it was read
    // Empty bytes are also what a second call finds: it adds nothing, and so returns false.
    if (bytes.empty() || utf16FormOf(bytes)) {
        text += ShrDecodeText(bytes);
    } else {
        auto [decoded, broken] = decodeFile(bytes);
        text += decoded;
        m_broken = broken;
    }
    return text.size() > before;
}

std::string ShrToUtf16Bytes(std::u16string_view text) {
    std::string bytes(reinterpret_cast<const char*>(text.data()), text.size() * 2);
    // Swaps only where the machine keeps the highest byte first.
    for (size_t i = 0; std::endian::native == std::endian::big && i < bytes.size(); i += 2)
        std::swap(bytes[i], bytes[i + 1]);
    return bytes;
}
