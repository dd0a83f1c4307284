// From UTF-8 to the encoding that an XML document declares.
#pragma once

#include "platform/encoding.h"

#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>

class ShrXmlEncoder {
public:
    // No name means UTF-8.
    explicit ShrXmlEncoder(std::u16string_view name);

    bool isKnown() const { return m_form != Form::unknown; }
    // So that every reader gets it back: Shift_JIS, for one, has the same byte for "\" and the yen sign.
    bool holds(char32_t c) { return m_form != Form::other || lookUp(c); }
    // Turns whole characters into bytes, the first ones behind a byte-order mark where one is due. False when the
    // encoding lacks one of them.
    bool encode(std::string& text);

private:
    enum class Form { unknown, utf8, utf16LowFirst, utf16HighFirst, other };
    struct Other {
        explicit Other(const std::string& name)
            : ofText(name, "UTF-8"), ofOne(name, "WCHAR_T"), back("WCHAR_T", name) {}
        bool isKnown() const { return ofText.isOpen() && ofOne.isOpen() && back.isOpen(); }
        CVConverter ofText;
        CVConverter ofOne, back; // one character, to see whether readers get it back
    };
    bool lookUp(char32_t c);

    Form m_form = Form::unknown;
    bool m_hasBegun = false;
    std::optional<Other> m_other;
    std::unordered_map<char32_t, bool> m_held;
};
