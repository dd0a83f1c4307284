#include "rf/engine/render/layout/field_switches.h"

#include "rf/engine/report/instance.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

struct Switch {
    char16_t sign;
    std::u16string_view word;
};

// Takes the first one off, with the word behind it, which may stand in quotes.
Switch takeSwitch(std::u16string_view& rest) {
    const size_t begin = rest.find(u'\\');
    if (begin == rest.npos || begin + 1 == rest.size())
        return rest = {}, Switch{};
    const char16_t sign = rest[begin + 1];
    rest = ShrTrim(rest.substr(begin + 2));
    const bool isQuoted = rest.starts_with(u'"');
    const std::u16string_view word =
        isQuoted ? rest.substr(1, rest.find(u'"', 1) - 1) : rest.substr(0, rest.find_first_of(u" \\"));
    rest.remove_prefix(std::min(word.size() + (isQuoted ? 2 : 0), rest.size()));
    return {sign, word};
}

// Numbers are written in it as in the author's country: behind its last sign stand the decimals.
std::u16string numberPattern(std::u16string_view picture) {
    std::u16string pattern(picture);
    std::ranges::replace(pattern, u'\'', u'"');
    const size_t point = pattern.rfind(u'.'), comma = pattern.rfind(u',');
    const bool hasComma =
        comma != pattern.npos && (point != pattern.npos ? comma > point : pattern.substr(comma, 4) != u",##0");
    if (hasComma)
        for (char16_t& c : pattern)
            c = c == u',' ? u'.' : c == u'.' ? u',' : c;
    return pattern;
}

std::u16string inCase(std::u16string_view form, const std::u16string& text) {
    const std::u16string wanted = ShrLower(form);
    if (wanted == u"upper" || wanted == u"lower")
        return wanted == u"upper" ? ShrUpperLocale(text) : ShrLowerLocale(text);
    if (wanted != u"firstcap" && wanted != u"caps")
        return text;
    std::u16string shown;
    for (size_t at = 0; at < text.size(); ++at) {
        const bool isFirst = at == 0 || (wanted == u"caps" && text[at - 1] == u' ');
        shown += isFirst ? ShrUpperLocale(std::u16string_view(text).substr(at, 1)) : text.substr(at, 1);
    }
    return shown;
}

} // namespace

std::u16string rfPatternOfWordProcessor(std::u16string_view picture) {
    return ShrLower(picture);
}

std::u16string rfAsSwitchesWant(RFInstance& instance, std::u16string_view switches, const RFValueView& value,
                                std::u16string text) {
    std::u16string before, behind;
    while (!switches.empty()) {
        const auto [sign, word] = takeSwitch(switches);
        if (sign == u'#' && rfIsNumeric(value.type) && !value.isNull())
            instance.formats.format(numberPattern(word), value, text);
        else if (sign == u'@' && rfIsDateTime(value.type) && !value.isNull())
            instance.formats.format(rfPatternOfWordProcessor(word), value, text);
        else if (sign == u'*')
            text = inCase(word, text);
        else if (sign == u'b')
            before = word;
        else if (sign == u'f')
            behind = word;
    }
    return text.empty() ? text : before + text + behind;
}
