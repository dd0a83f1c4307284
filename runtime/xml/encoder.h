// From UTF-8 to the encoding that an XML document declares.
#pragma once

#include <iconv.h>

#include <string>
#include <string_view>
#include <unordered_map>

class ShrXmlEncoder {
public:
    // No name means UTF-8.
    explicit ShrXmlEncoder(std::u16string_view name);
    ~ShrXmlEncoder();
    ShrXmlEncoder(const ShrXmlEncoder&) = delete;
    ShrXmlEncoder& operator=(const ShrXmlEncoder&) = delete;

    bool isKnown() const { return m_form != Form::unknown; }
    // So that every reader gets it back: Shift_JIS, for one, has the same byte for "\" and the yen sign.
    bool holds(char32_t c) { return m_form != Form::other || lookUp(c); }
    // Turns whole characters into bytes, the first ones behind a byte-order mark where one is due. False when the
    // encoding lacks one of them.
    bool encode(std::string& text);

private:
    enum class Form { unknown, utf8, utf16LowFirst, utf16HighFirst, other };
    bool lookUp(char32_t c);

    Form m_form = Form::unknown;
    bool m_hasBegun = false;
    iconv_t m_converter = {}, m_probe = {}, m_probeBack = {};
    std::unordered_map<char32_t, bool> m_held;
};
