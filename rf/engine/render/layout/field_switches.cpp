/*
 * Rewrites the shown text of a field by the switches that follow its name. rfAsSwitchesWant takes
 * them off one by one with takeSwitch and applies each to the text so far, in the order in which
 * they are written. Pictures of numbers and dates are first translated into the pattern language
 * of ShrDisplayFormat by numberPattern and datePattern, and the value itself is then formatted
 * anew. Texts to stand before and behind are kept aside until the end.
 */
#include "rf/engine/render/layout/field_switches.h"

#include "rf/engine/report/instance.h"
#include "runtime/text/text.h"
#include "runtime/text/written_language.h"

#include <algorithm>

namespace {

struct Switch {
    char16_t sign;
    std::u16string_view word;
};

// Takes the first one off, with the word behind it, which may stand in quotes.
Switch takeSwitch(std::u16string_view& rest) {
    const size_t begin = rest.find(u'\\');
    // Without a switch, or with a lone backslash at the end, the rest is emptied, which ends the
    // caller's loop. The sign is then 0 and matches no switch.
    if (begin == rest.npos || begin + 1 == rest.size())
        return rest = {}, Switch{};
    const char16_t sign = rest[begin + 1];
    rest = ShrTrim(rest.substr(begin + 2));
    const bool isQuoted = rest.starts_with(u'"');
    // From \# "#,##0.00" \* Upper this takes the sign # and the word #,##0.00, and leaves \*
    // Upper. Without a closing quote the word runs to the end. An unquoted word ends at a blank or
    // at the next backslash.
    const std::u16string_view word =
        isQuoted ? rest.substr(1, rest.find(u'"', 1) - 1) : rest.substr(0, rest.find_first_of(u" \\"));
    // The two quotes go with the word; the limit covers a missing closing one.
    rest.remove_prefix(std::min(word.size() + (isQuoted ? 2 : 0), rest.size()));
    return {sign, word};
}

bool isPlace(char16_t c) {
    return c == u'#' || c == u'0';
}

// Texts stand in single quotes, or as they are.
std::u16string asLiteral(std::u16string_view text) {
    std::u16string literal(text);
    std::erase(literal, u'\'');
    return literal.empty() ? literal : u'"' + literal + u'"';
}

// From the first place of a digit to the last.
std::u16string_view placesIn(std::u16string_view picture) {
    size_t begin = picture.size(), end = begin;
    bool isQuoted = false;
    for (size_t at = 0; at < picture.size(); ++at) {
        // An apostrophe between two places parts digits and opens no quoted text.
        const bool isInside = at > 0 && at + 1 < picture.size() && isPlace(picture[at - 1]) && isPlace(picture[at + 1]);
        isQuoted ^= picture[at] == u'\'' && !isInside; // Switzerland has #'##0
        if (isQuoted || !isPlace(picture[at]))
            continue;
        begin = std::min(begin, at);
        end = at + 1;
    }
    // A sign directly before the first place belongs to the number, as in .00.
    const bool hasSignBefore = begin > 0 && begin < end && (picture[begin - 1] == u'.' || picture[begin - 1] == u',');
    return picture.substr(begin - hasSignBefore, end - begin + hasSignBefore);
}

// Where the decimals begin, or the end. Signs stand as in the author's country, which is seen where there are two.
// Alone, as in #.##0, one may part thousands in this one.
size_t decimalsIn(std::u16string_view places, char16_t decimalPoint) {
    const size_t sign = places.find_last_of(u".,");
    if (sign == places.npos)
        return places.size();
    const std::u16string_view before = places.substr(0, sign), behind = places.substr(sign + 1);
    // Two different signs settle it: in #.##0,00 the comma begins the decimals, in any country.
    // The same sign twice, as in #,###,##0, only parts thousands.
    if (!std::ranges::all_of(before, isPlace))
        return before.find(places[sign]) == before.npos ? sign : places.size();
    const bool hasPlainDigitLast = behind.starts_with(u'#') && behind.ends_with(u'0'); // as no decimals have
    // For 0.000 the region decides: three decimals where the point is the decimal sign, thousands
    // where it is the comma. 0.00 has decimals in both.
    const bool mayPartThousands = places[sign] != decimalPoint && (behind.size() == 3 || before.empty());
    return hasPlainDigitLast || mayPartThousands ? places.size() : sign;
}

// One section of a number's picture, as display formats have it.
std::u16string numberSection(std::u16string_view picture, char16_t decimalPoint) {
    const std::u16string_view places = placesIn(picture);
    if (places.empty())
        return asLiteral(picture);
    // The subtraction needs places to be a view into picture, not a copy.
    const size_t begin = size_t(places.data() - picture.data()), decimals = decimalsIn(places, decimalPoint);
    std::u16string whole;
    bool isGrouped = false;
    for (size_t at = 0; at < decimals; ++at) {
        // A sign other than point and comma parts thousands only when three places follow it. In
        // 0-00 just two follow, so the hyphen is kept as an escaped character.
        const std::u16string_view group = places.substr(at + 1, std::min<size_t>(decimals - at - 1, 3));
        const bool isBeforeGroup = group.size() == 3 && std::ranges::all_of(group, isPlace);
        if (isPlace(places[at]))
            whole += places[at];
        else if (places[at] == u'.' || places[at] == u',' || isBeforeGroup)
            isGrouped = true;
        else
            whole += {u'\\', places[at]};
    }
    std::u16string fraction(places.substr(decimals));
    if (!fraction.empty())
        fraction[0] = u'.';
    // The pattern has a comma for thousands and a point for decimals, whichever signs the picture
    // used: both #.##0,00 and #'##0.00 become #,###0.00.
    return asLiteral(picture.substr(0, begin)) + (isGrouped ? u"#," : u"") + whole + fraction +
           asLiteral(picture.substr(begin + places.size()));
}

std::u16string numberPattern(std::u16string_view picture, char16_t decimalPoint) {
    std::u16string pattern;
    for (bool isLast = false; !isLast;) {
        const size_t end = picture.find(u';');
        // Sections are translated one by one and keep their semicolons; an empty last section
        // stays empty.
        isLast = end == picture.npos;
        pattern += numberSection(picture.substr(0, end), decimalPoint) + (isLast ? u"" : u";");
        picture.remove_prefix(isLast ? picture.size() : end + 1);
    }
    return pattern;
}

// Word processors tell months from minutes by capital letters; here all are small.
std::u16string datePattern(std::u16string_view picture) {
    std::u16string pattern;
    bool isQuoted = false;
    for (const char16_t c : picture) {
        // Quoted text keeps its capitals, and the quotes stay in the pattern.
        isQuoted ^= c == u'\'';
        pattern += isQuoted ? c : ShrLower(c);
    }
    return pattern;
}

std::u16string inCase(std::u16string_view form, const std::u16string& text) {
    const std::u16string wanted = ShrLower(form);
    if (wanted == u"upper" || wanted == u"lower")
        return wanted == u"upper" ? ShrUpperLocale(text) : ShrLowerLocale(text);
    // A form that is not known leaves the text as it is.
    if (wanted != u"firstcap" && wanted != u"caps")
        return text;
    std::u16string shown;
    for (size_t at = 0; at < text.size(); ++at) {
        // Only first letters are touched: with caps, "NEW york" becomes "NEW York".
        const bool isFirst = at == 0 || (wanted == u"caps" && text[at - 1] == u' ');
        shown += isFirst ? ShrUpperLocale(std::u16string_view(text).substr(at, 1)) : text.substr(at, 1);
    }
    return shown;
}

} // namespace

std::u16string rfAsSwitchesWant(RFInstance& instance, std::u16string_view switches, int language,
                                const RFValueView& value, std::u16string text) {
    const ShrRegion& region = instance.formats.region();
    const auto show = [&](const std::u16string& pattern, const ShrRegion& names) {
        // A pattern that cannot be prepared leaves the text unchanged.
        if (const auto format = ShrDisplayFormat::prepare(pattern, value.type, names))
            format->format(value, text);
    };
    std::u16string before, behind;
    while (!switches.empty()) {
        const auto [sign, word] = takeSwitch(switches);
        if (sign == u'#' && rfIsNumeric(value.type) && !value.isNull())
            show(numberPattern(word, region.decimalPoint), region);
        else if (sign == u'@' && rfIsDateTime(value.type) && !value.isNull())
            show(datePattern(word), language ? *ShrRegion::named(ShrFromUtf8(shrLanguageOfNumber(language))) : region);
        else if (sign == u'*')
            text = inCase(word, text);
        else if (sign == u'b')
            before = word;
        else if (sign == u'f')
            behind = word;
    }
    // An empty text gets neither addition, so a missing title does not leave a lone "Dear ". As
    // they are added last, \* does not change their case.
    return text.empty() ? text : before + text + behind;
}
