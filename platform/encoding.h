// Texts between encodings. The system knows the encodings.
#pragma once

#include <iconv.h>

#include <optional>
#include <string>
#include <string_view>

class CVConverter {
public:
    CVConverter(const std::string& to, const std::string& from);
    ~CVConverter();
    CVConverter(const CVConverter&) = delete;
    CVConverter& operator=(const CVConverter&) = delete;

    bool isOpen() const; // both encodings are known

    // What has no counterpart is passed over, unit by unit, and the replacement written in its place.
    std::string convert(std::string_view text, size_t unit, std::string_view replacement);
    // Nothing when some of it has no counterpart.
    std::optional<std::string> convertExactly(std::string_view text);
    // The same for whole characters of a longer text, of which others came before.
    std::optional<std::string> convertNext(std::string_view piece);

private:
    void begin();
    bool take(std::string_view& text, std::string& converted);
    void finish(std::string& converted);

    const iconv_t m_handle;
};

// What the code page lacks becomes "?"; bytes that mean nothing become U+FFFD. An unknown code page counts as 1252.
std::string cvToCodePage(std::u16string_view text, int codePage);
std::u16string cvFromCodePage(std::string_view bytes, int codePage);
