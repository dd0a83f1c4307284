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

// The content of a text file: by its byte-order mark, else UTF-8 when it is that, else in the code page.
std::u16string ShrDecodeText(std::string_view bytes, int codePage = kUserCodePage);

// The same piece by piece, so that long files need little memory.
class ShrTextPieces {
public:
    ShrTextPieces() = default;
    explicit ShrTextPieces(std::string bytes);
    // Of which no more is in memory than the next piece. Nothing when it cannot be read.
    static std::optional<ShrTextPieces> ofFile(std::u16string_view name);
    // Some characters more, of so many bytes where they can be parted; nothing at the end.
    std::u16string next(size_t length);

private:
    void readOn(size_t count);

    std::shared_ptr<const CVInputFile> m_file; // none when all of it is here:
    uint64_t m_fileRead = 0;
    std::string m_bytes;
    size_t m_read = 0;
    bool m_isUtf8 = false; // other texts come whole
};

// Texts as they stand in files, lowest byte first.
std::string ShrToUtf16Bytes(std::u16string_view text);
