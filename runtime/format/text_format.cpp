/*
 * Turns a pattern into a mask once, which format then walks for each value. Two marker characters
 * in the mask show where the value goes: each but the last takes one character, the last takes
 * whatever is left. A second section holds the text and colour for null.
 */
#include "runtime/format/text_format.h"

#include "runtime/format/pattern.h"
#include "runtime/text/characters.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

// Characters that no text holds.
constexpr char16_t kCharacter = u'\uFFFE', kRest = u'\uFFFF';

} // namespace

std::optional<ShrTextFormat> ShrTextFormat::prepare(std::u16string_view pattern) {
    auto sections = shrSplitPattern(pattern, 2);
    if (!sections)
        return std::nullopt;
    ShrTextFormat format;
    // Digits and letters without any "@" are a format of some other kind of value.
    bool seemsForeign = false;
    auto read = [&](std::u16string_view section, std::u16string& mask, uint32_t& color) {
        ShrPatternReader reader(section);
        for (ShrPatternItem item = reader.next(); item.kind != ShrPatternItem::end; item = reader.next()) {
            if (item.kind == ShrPatternItem::literal) {
                mask += item.text;
            } else if (item.kind == ShrPatternItem::sign) {
                char16_t c = item.character;
                // Quoted and escaped letters arrive as literals and do not count, so "yyyy" is
                // refused below but "'yyyy'" is a fixed text.
                seemsForeign = seemsForeign || ShrIsLetter(c) || c == u'0' || c == u'#';
                mask += c == u'@' ? kCharacter : c;
            } else if (ShrEqualsIgnoringCase(item.text, u"general")) {
                mask += kCharacter;
            } else if (auto named = shrPatternColor(item.text)) {
                // When a section names several colours, the last one holds.
                color = *named;
            } else {
                return false;
            }
        }
        return true;
    };
    if (!read((*sections)[0], format.m_mask, format.m_color))
        return std::nullopt;
    // Only after the whole section is read is it known which mark is the last. With "@@-@@",
    // "abcdef" is shown as "ab-cdef".
    size_t last = format.m_mask.rfind(kCharacter);
    if (last == format.m_mask.npos && seemsForeign)
        return std::nullopt;
    if (last != format.m_mask.npos)
        format.m_mask[last] = kRest;
    if (sections->size() == 2 && !read((*sections)[1], format.m_nullText, format.m_nullColor))
        return std::nullopt;
    return format;
}

uint32_t ShrTextFormat::format(const RFValueView& value, std::u16string& text) const {
    text.clear();
    if (value.isNull()) {
        // Without a second section null gives an empty text and colour 0.
        text += m_nullText;
        return m_nullColor;
    }
    std::u16string_view rest = value.text;
    for (char16_t c : m_mask) {
        if (c == kRest) {
            text += rest;
        } else if (c != kCharacter) {
            text += c;
        } else if (rest.empty()) {
            // A text that is too short is filled with blanks, so that the fixed characters after
            // it keep their places.
            text += u' ';
        } else {
            text += rest[0];
            rest.remove_prefix(1);
        }
    }
    return m_color;
}
