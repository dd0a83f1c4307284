#include "rf/engine/objects/whole_numbers.h"

#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/characters.h"
#include "runtime/text/text.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>

namespace {

constexpr int kSmallestPercent = 60, kStep = 10; // of the field's own letters

bool hasNumbers(const RFInstance& instance, const RFGob& object, bool isOneLine) {
    const auto counts = [](RFValueType type) { return rfIsNumeric(type) || rfIsDateTime(type); };
    if (object.kind == RFObjectKind::compute) {
        // Many write a number as a text, such as string(amount, '0.00'). Several lines of text show all of it.
        const RFValueType type = static_cast<const RFComputeGob&>(object).valueType();
        return counts(type) || (isOneLine && rfIsText(type));
    }
    return object.kind == RFObjectKind::column &&
           counts(instance.columns->columns[size_t(static_cast<const RFColumnGob&>(object).column)].type);
}

// A column of numbers may show words for them: "Room 12", but not "12 kg".
bool isWord(std::u16string_view text) {
    return std::ranges::count_if(text, [](char16_t c) { return u_isalpha(c); }) >
           std::ranges::count_if(text, ShrIsDigit);
}

bool fits(std::u16string_view text, const CVFont& font, const CVRect& rect, CVTextFlags flags) {
    if (font.textExtent(text).width <= rect.width())
        return true;
    if (!flags.has(CVTextBit::wordBreak))
        return false;
    // A date and its time may stand on two lines, the digits of a number not.
    for (size_t begin = 0, end = 0; end < text.size(); begin = end + 1) {
        end = std::min(text.find(u' ', begin), text.size());
        if (font.textExtent(text.substr(begin, end - begin)).width > rect.width())
            return false;
    }
    return cvMeasureText(text, rect.width(), font, flags).height <= rect.height();
}

CVFont reduced(const CVFont& font, int percent) {
    CVFontSpec spec = font.spec();
    spec.height = font.spec().height == 0 ? font.metrics().height : spec.height;
    spec.height = int(std::lround(spec.height * percent / 100.));
    spec.exactSize *= percent / 100.;
    spec.width = spec.width * percent / 100;
    return CVFont(spec);
}

} // namespace

std::optional<RFWholeNumber> rfFitNumber(const RFInstance& instance, const RFGob& object, const CVFont& font,
                                         std::u16string_view text, const CVRect& rect, CVTextFlags flags) {
    // Few characters are wider than a digit, so most numbers need no measuring.
    if (font.spec().escapement != 0 || !hasNumbers(instance, object, !flags.has(CVTextBit::wordBreak)) ||
        int64_t(text.size()) * font.textExtent(u"0").width <= rect.width())
        return std::nullopt;
    text = ShrTrim(text);
    if (isWord(text) || fits(text, font, rect, flags))
        return std::nullopt;
    for (int percent = 100 - kStep; percent >= kSmallestPercent; percent -= kStep)
        if (const CVFont smaller = reduced(font, percent); smaller.textExtent(text).width <= rect.width())
            return RFWholeNumber{smaller, percent, text};
    const int signs = rect.width() / std::max(font.textExtent(u"#").width, 1);
    return RFWholeNumber{font, 0, std::u16string_view(u"###").substr(0, size_t(std::max(signs, 1)))};
}
