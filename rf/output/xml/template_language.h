// What export and import both know of templates.
#pragma once

#include "runtime/xml/document.h"

// An element with this attribute repeats, and so do the nodes behind it: per "group" or per row, "detail".
inline constexpr std::u16string_view kBandAttribute = u"__cvband";

inline bool rfXmlIsBandMarker(const ShrXmlAttribute& attribute) {
    return attribute.name == kBandAttribute && (attribute.value == u"detail" || attribute.value == u"group");
}

// In attributes and CDATA sections an expression stands behind "~t". Nothing when there is none.
inline std::optional<std::u16string_view> rfXmlExpressionIn(std::u16string_view text) {
    const size_t at = text.find(u"~t");
    return at == text.npos ? std::nullopt : std::optional(text.substr(at + 2));
}
