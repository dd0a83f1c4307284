// Texts as bytes: in code pages, as older files and byte-counting functions want them, and in files of any encoding.
#pragma once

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
    // Some characters more, of so many bytes where they can be parted; nothing at the end.
    std::u16string next(size_t length);

private:
    std::string m_bytes;
    size_t m_read = 0;
    bool m_isUtf8 = false; // other texts come whole
};

// Texts as they stand in files, lowest byte first.
std::string ShrToUtf16Bytes(std::u16string_view text);
