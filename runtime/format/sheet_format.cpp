/*
 * Rewrites a display format of numbers in the spelling of spreadsheets. The format must first pass
 * ShrNumberFormat::prepare; then its currency is expanded, the result is split, and sectionOf
 * translates the sections one after the other. Signs that mean the same in sheets are copied, and
 * what lies between them is gathered and quoted. One section that cannot be translated makes the
 * whole result nothing.
 */
#include "runtime/format/sheet_format.h"

#include "runtime/format/number_format.h"
#include "runtime/format/pattern.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <utility>

namespace {

constexpr std::u16string_view kGeneral = u"General";

std::u16string wordsInQuotes(std::u16string_view words) {
    // Words that hold a quote cannot stand in quotes, so each character gets a backslash instead:
    // a"b becomes \a\"b.
    if (words.empty() || words.find(u'"') == words.npos)
        return words.empty() ? u"" : u'"' + std::u16string(words) + u'"';
    std::u16string escaped;
    for (const char16_t c : words)
        escaped.append(1, u'\\') += c;
    return escaped;
}

std::optional<std::u16string> sectionOf(std::u16string_view pattern) {
    constexpr std::u16string_view kSameInSheets = u"#0,.%()+- ";
    std::u16string section, words; // which wait for their end
    bool hasDigits = false;
    // Writes the waiting words before the sign, which keeps their order, and empties them: "0 kg"
    // becomes 0 "kg".
    const auto add = [&](std::u16string_view text) { section.append(wordsInQuotes(std::exchange(words, {}))) += text; };
    ShrPatternReader reader(pattern);
    for (ShrPatternItem item = reader.next(); item.kind != ShrPatternItem::end; item = reader.next()) {
        const char16_t sign = item.character;
        if (item.kind == ShrPatternItem::literal) {
            words += item.text;
        } else if (item.kind == ShrPatternItem::name) {
            if (ShrEqualsIgnoringCase(item.text, u"general"))
                add(kGeneral);
            else if (!shrPatternColor(item.text))
                return std::nullopt;
        } else if (ShrLower(sign) == u'g' && reader.accept(u"eneral")) {
            add(kGeneral);
        } else if (kSameInSheets.find(sign) != kSameInSheets.npos) {
            hasDigits |= sign == u'#' || sign == u'0';
            add(std::u16string_view(&sign, 1));
        } else if (ShrLower(sign) == u'e' && hasDigits && reader.rest().find_first_of(u"+-") == 0) {
            // An exponent needs a digit before it and a sign right after it, as in "0.00e+00"; the
            // sign and zeros then follow as copied characters. Any other "e" is a word.
            add(u"E");
        } else {
            words += sign;
        }
    }
    return section + wordsInQuotes(words);
}

} // namespace

std::optional<std::u16string> shrSheetFormat(std::u16string_view format, const ShrRegion& region) {
    constexpr size_t kSections = 4, kOfNumbers = 3;
    const std::u16string expanded = shrWithCurrency(format, region);
    const auto sections =
        ShrNumberFormat::prepare(format, region) ? shrSplitPattern(expanded, kSections) : std::nullopt;
    if (!sections)
        return std::nullopt;
    std::u16string whole;
    // A fourth section, for null, is allowed by the split but dropped here.
    for (size_t i = 0; i < std::min(sections->size(), kOfNumbers); ++i) {
        const std::optional<std::u16string> section = sectionOf((*sections)[i]);
        if (!section)
            return std::nullopt;
        // The semicolon is written before an empty section too, so that the later ones keep their
        // place.
        whole.append(i == 0 ? u"" : u";") += *section;
    }
    return whole.empty() || whole == kGeneral ? std::nullopt : std::optional(whole);
}
