// Texts as bytes: in code pages, as older files and byte-counting functions want them, and in files of any encoding.
#pragma once

#include "platform/input_file.h"

#include <optional>
#include <string>
#include <string_view>

inline constexpr int kUserCodePage = 0; // the setting "CodePage" of section "Row Frame", 1252 without one
inline constexpr int kWesternCodePage = 1252;
inline constexpr int kUtf8CodePage = 65001;

int ShrUserCodePage();

// What the code page lacks becomes "?"; bytes that mean nothing become U+FFFD. An unknown code page counts as 1252.
std::string ShrWideToMultiByte(std::u16string_view text, int codePage = kUserCodePage);
std::u16string ShrMultiByteToWide(std::string_view bytes, int codePage = kUserCodePage);

// The content of a text file: by its byte-order mark, else in UTF-8 when most of its letters are, else in the code
// page.
std::u16string ShrDecodeText(std::string_view bytes, int codePage = kUserCodePage);

// What stood in a text in UTF-8 and is none: programs cut letters in halves, which are left out, or add lines of
// another encoding, which are read in the code page. In a text of a code page: signs where only letters can stand, or a
// word that may be another one.
struct ShrBrokenLetters {
    int firstLine = 0;
    int count = 0;
    int codePage = kUtf8CodePage; // of the text
    std::u16string word = {}, otherWord = {};
    int otherPage = 0;
};

// The same piece by piece, so that long files need little memory.
class ShrTextPieces {
public:
    ShrTextPieces() = default;
    explicit ShrTextPieces(std::string bytes);
    // Of which no more is in memory than the next piece. Nothing when it cannot be read.
    static std::optional<ShrTextPieces> ofFile(std::u16string_view name);
    // Appends some characters more, of so many bytes where they can be parted. False at the end.
    bool readOn(std::u16string& text, size_t length);

    // Known when the first piece is read.
    const ShrBrokenLetters& brokenLetters() const { return m_broken; }

private:
    void readBytes(size_t count);
    std::string_view nextBytes(size_t length);

    std::shared_ptr<const CVInputFile> m_file; // none when all of it is here:
    uint64_t m_fileRead = 0;
    std::string m_bytes;
    size_t m_read = 0;
    bool m_isUtf8 = false; // from the first to the last letter; other texts come whole
    ShrBrokenLetters m_broken;
};

// Texts as they stand in files, lowest byte first.
std::string ShrToUtf16Bytes(std::u16string_view text);
