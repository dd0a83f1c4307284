/*
 * Settles from the declared name which form the output takes, then turns UTF-8 text into it piece
 * by piece. UTF-8 passes through unchanged, UTF-16 is put together here, and other names go to
 * converters, which may not know them. One encoder serves one document, since it remembers whether
 * the byte-order mark is out.
 */
#include "runtime/xml/encoder.h"

#include "runtime/text/characters.h"
#include "runtime/text/code_page.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

bool isEncodingName(std::u16string_view name) {
    return ShrIsLetter(name[0]) && std::ranges::all_of(name, [](char16_t c) {
               return ShrIsLetter(c) || ShrIsDigit(c) || c == u'.' || c == u'_' || c == u'-';
           });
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
    } else if (isEncodingName(name)) {
        m_other.emplace(upper);
        m_form = m_other->isKnown() ? Form::other : Form::unknown;
    }
}

bool ShrXmlEncoder::lookUp(char32_t c) {
    const auto [entry, isNew] = m_held.try_emplace(c);
    if (!isNew)
        return entry->second;
    const std::string wide(reinterpret_cast<const char*>(&c), sizeof c);
    const std::optional<std::string> bytes = m_other->ofOne.convertExactly(wide);
    // U+00A5 given as the single byte 0x5C is refused even if this converter would turn it back,
    // as another reader may see "\".
    const bool looksLikeAscii = bytes && c >= 0x80 && bytes->size() == 1 && uint8_t(bytes->front()) < 0x80;
    return entry->second = bytes && !looksLikeAscii && m_other->back.convertExactly(*bytes) == wide;
}

bool ShrXmlEncoder::encode(std::string& text) {
    if (m_form == Form::other) {
        std::optional<std::string> bytes = m_other->ofText.convertNext(text);
        text = bytes.value_or("");
        return bytes.has_value();
    }
    if (m_form == Form::utf16LowFirst || m_form == Form::utf16HighFirst) {
        // The mark is put low byte first like the text, so the swap below turns FF FE into FE FF
        // along with the rest.
        text = (m_hasBegun ? "" : "\xFF\xFE") + ShrToUtf16Bytes(ShrFromUtf8(text));
        for (size_t i = 0; m_form == Form::utf16HighFirst && i < text.size(); i += 2)
            std::swap(text[i], text[i + 1]);
        m_hasBegun = true;
    }
    return isKnown();
}
