#include "runtime/xml/encoder.h"

#include "runtime/text/characters.h"
#include "runtime/text/code_page.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <optional>

namespace {

const iconv_t kNoConverter = reinterpret_cast<iconv_t>(intptr_t(-1));

bool isEncodingName(std::u16string_view name) {
    return ShrIsLetter(name[0]) && std::ranges::all_of(name, [](char16_t c) {
               return ShrIsLetter(c) || ShrIsDigit(c) || c == u'.' || c == u'_' || c == u'-';
           });
}

std::optional<std::string> converted(iconv_t converter, std::string text, bool isAll = false) {
    std::string bytes(text.size() * 5 + 16, '\0');
    char *in = text.data(), *out = bytes.data();
    size_t inLeft = text.size(), outLeft = bytes.size();
    if (iconv(converter, &in, &inLeft, &out, &outLeft) != 0 ||
        (isAll && iconv(converter, nullptr, nullptr, &out, &outLeft) != 0))
        return std::nullopt;
    bytes.resize(bytes.size() - outLeft);
    return bytes;
}

} // namespace

ShrXmlEncoder::ShrXmlEncoder(std::u16string_view name) {
    const std::string upper = ShrToUtf8(ShrUpper(name));
    if (upper.empty() || upper == "UTF-8") {
        m_form = Form::utf8;
    } else if (upper == "UTF-16" || upper == "UTF-16LE") {
        m_form = Form::utf16LowFirst;
    } else if (upper == "UTF-16BE") {
        m_form = Form::utf16HighFirst;
    } else if (isEncodingName(name) && (m_converter = iconv_open(upper.c_str(), "UTF-8")) != kNoConverter) {
        m_probe = iconv_open(upper.c_str(), "WCHAR_T");
        m_probeBack = iconv_open("WCHAR_T", upper.c_str());
        m_form = Form::other;
    }
}

ShrXmlEncoder::~ShrXmlEncoder() {
    for (const iconv_t converter : {m_converter, m_probe, m_probeBack})
        if (converter && converter != kNoConverter)
            iconv_close(converter);
}

bool ShrXmlEncoder::lookUp(char32_t c) {
    const auto [entry, isNew] = m_held.try_emplace(c);
    if (!isNew || m_probe == kNoConverter || m_probeBack == kNoConverter)
        return entry->second;
    const std::string wide(reinterpret_cast<const char*>(&c), sizeof c);
    const std::optional<std::string> bytes = converted(m_probe, wide, true);
    const bool looksLikeAscii = bytes && c >= 0x80 && bytes->size() == 1 && uint8_t(bytes->front()) < 0x80;
    return entry->second = bytes && !looksLikeAscii && converted(m_probeBack, *bytes, true) == wide;
}

bool ShrXmlEncoder::encode(std::string& text) {
    if (m_form == Form::other) {
        std::optional<std::string> bytes = converted(m_converter, std::move(text));
        text = bytes.value_or("");
        return bytes.has_value();
    }
    if (m_form == Form::utf16LowFirst || m_form == Form::utf16HighFirst) {
        text = (m_hasBegun ? "" : "\xFF\xFE") + ShrToUtf16Bytes(ShrFromUtf8(text));
        for (size_t i = 0; m_form == Form::utf16HighFirst && i < text.size(); i += 2)
            std::swap(text[i], text[i + 1]);
        m_hasBegun = true;
    }
    return isKnown();
}
