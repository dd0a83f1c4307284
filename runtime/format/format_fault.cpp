/*
 * Explains to the writer of a format why it will not work, as one sentence or an empty text.
 * Number formats are first searched for a decimal comma, then the format is prepared as it would
 * be for display, and last its sections are searched for ones that show no digits. The order
 * matters, because the earlier sentences are the more helpful ones.
 */
#include "runtime/format/format_fault.h"

#include "runtime/format/display_format.h"
#include "runtime/format/pattern.h"
#include "runtime/text/guess.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

constexpr size_t kSections = 4;

// The places of digits with the signs between them: "#,##0.00" of "[red](#,##0.00 EUR)".
std::u16string digitsOf(std::u16string_view section) {
    // Quoted texts and bracketed names come from the reader as other kinds of items, so a comma
    // inside them does not count.
    std::u16string digits;
    ShrPatternReader reader(section);
    for (ShrPatternItem item = reader.next(); item.kind != ShrPatternItem::end; item = reader.next())
        if (item.kind == ShrPatternItem::sign &&
            std::u16string_view(u"#0,.").find(item.character) != std::u16string_view::npos)
            digits += item.character;
    return digits;
}

// Of "0,00" and "#.##0,00" what was meant; empty for all others. A comma with three places behind it stands between
// thousands, and so it may in "#,#" and "#,0".
std::u16string withoutDecimalComma(std::u16string digits) {
    const size_t comma = digits.rfind(u','), point = digits.find(u'.');
    if (comma == digits.npos || (point != digits.npos && point > comma))
        return {};
    const std::u16string_view behind = std::u16string_view(digits).substr(comma + 1);
    // "0,00" and "0,0" count as decimals, "#,##0" and "#,0" do not. With a point in front of the
    // last comma this test no longer matters.
    const bool areDecimals = behind == u"00" || (behind == u"0" && comma > 0 && digits[comma - 1] == u'0');
    if (point == digits.npos && !areDecimals)
        return {};
    // Points must turn into commas before the last comma turns into the point: "#.##0,00" becomes
    // "#,##0,00" and then "#,##0.00".
    std::ranges::replace(digits, u'.', u',');
    digits[comma] = u'.';
    return digits;
}

// "@", "%" and a colour say how a value is shown, and nothing without one. Other texts may stand alone:
// 'yes';'yes';'no'.
bool lacksDigits(std::u16string_view section) {
    bool isForTexts = false, isForDigits = false, hasText = false;
    ShrPatternReader reader(section);
    for (ShrPatternItem item = reader.next(); item.kind != ShrPatternItem::end; item = reader.next()) {
        const bool isColor = item.kind == ShrPatternItem::name && shrPatternColor(item.text);
        // A place for a digit, or a name such as [general], shows the number, whatever else the
        // section holds.
        if (item.character == u'#' || item.character == u'0' || (item.kind == ShrPatternItem::name && !isColor))
            return false;
        isForTexts |= item.character == u'@';
        isForDigits |= isColor || item.character == u'%';
        hasText |= !isColor && item.character != u'%' && item.character != u' ';
    }
    return isForTexts || (isForDigits && !hasText);
}

std::u16string_view kindOf(RFValueType type) {
    return rfIsText(type) ? u"texts" : rfIsNumeric(type) ? u"numbers" : type == RFValueType::time ? u"times" : u"dates";
}

} // namespace

std::u16string ShrFaultOfFormat(std::u16string_view format, RFValueType type) {
    if (format.empty())
        return {};
    if (type == RFValueType::none) {
        // Without a type, a format that suits dates or texts is accepted; otherwise it is judged
        // as one for numbers.
        const bool fitsOthers = ShrDisplayFormat::prepare(format, RFValueType::datetime) ||
                                ShrDisplayFormat::prepare(format, RFValueType::string);
        return fitsOthers ? std::u16string() : ShrFaultOfFormat(format, RFValueType::number);
    }
    const auto sections = rfIsNumeric(type) ? shrSplitPattern(format, kSections) : std::nullopt;
    // Must come before prepare(): that accepts "0,00" as three grouped places, and refuses
    // "#.##0,00" without saying why.
    for (const std::u16string_view section : sections.value_or(std::vector<std::u16string_view>()))
        if (const std::u16string meant = withoutDecimalComma(digitsOf(section)); !meant.empty())
            return u"A format has a point before the decimals, whatever the user's region prints; did you mean " +
                   ShrNamed(meant) + u"?";
    if (!ShrDisplayFormat::prepare(format, type))
        return u"This is no format for " + std::u16string(kindOf(type)) + u", so it is ignored.";
    for (const std::u16string_view section : sections.value_or(std::vector<std::u16string_view>()))
        if (lacksDigits(section))
            return ShrNamed(section) + u" shows no number. Write its digits, as in #,##0.00, or a text in quotes.";
    return {};
}
