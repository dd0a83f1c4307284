/*
 * Builds advice from two parts: what is wrong with the refused text, if that can be told, and an
 * example in the form that the item itself uses. The fault is found by reading the text again in
 * other ways, so it may stay empty, while the example still follows. Columns of texts get an
 * example from their mask alone, and columns that show words for codes get the first and last
 * word.
 */
#include "rf/engine/rows/current/refusal_hint.h"

#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/edit_text.h"
#include "rf/engine/objects/columns/item_codes.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/datetime_input.h"
#include "runtime/text/number_input.h"
#include "runtime/value/datetime_text.h"

#include <algorithm>

namespace {

RFValue exampleFor(const RFColumnDef& column, bool isPercent) {
    // 31 cannot be taken for a month, nor 13 for an hour of a twelve-hour clock, so the example
    // shows which part is which.
    const RFDateTime day = RFDateTime::date(2026, 12, 31), time = RFDateTime::time(13, 45, 0);
    if (column.type == RFValueType::time)
        return RFValueView::ofDateTime(time, column.type);
    if (rfIsDateTime(column.type))
        return RFValueView::ofDateTime(column.type == RFValueType::date ? day : day.withTimeOf(time), column.type);
    // Percents are stored as shares: 0.12 stands for 12%. 1234.5 shows the decimal sign, which a
    // column of whole numbers would not take.
    const std::u16string_view number = isPercent ? u"0.12" : rfDigitsKept(column) == 0 ? u"12" : u"1234.5";
    return RFValue::parse(number, column.type).value_or(RFValue());
}

// Whether a month has no such day, as in "31.6.2026": with the 28th the text is a date.
bool isMissingInItsMonth(RFInstance& instance, int row, const RFColumnGob& column, std::u16string_view typed) {
    // The digits may also be found in the year. For "31.6.2029" the first try gives "31.6.2028",
    // still no date; the try with 31 gives "28.6.2029", which is one.
    for (const std::u16string_view last : {u"29", u"30", u"31"}) {
        const size_t at = typed.find(last);
        if (at == typed.npos)
            continue;
        const std::u16string earlier = std::u16string(typed).replace(at, last.size(), u"28");
        const auto mask = rfMaskOfItem(instance, row, column);
        if (mask) {
            mask->setValue({});
            mask->type(earlier);
        }
        const std::optional<RFValue> day = mask ? mask->value() : rfReadTypedText(instance, row, column, earlier);
        if (day && !day->isNull())
            return true;
    }
    return false;
}

// "It may be 1250 or 1,25. ", for a text that means more than one value.
std::u16string doubtOf(const ShrRegion& region, const RFColumnDef& column, std::u16string_view typed) {
    const std::u16string text = shrWithPlainSigns(typed);
    std::vector<std::u16string> meanings;
    if (rfIsNumeric(column.type)) {
        meanings = shrNumbersMeant(text, region, rfDigitsKept(column));
        for (std::u16string& number : meanings) {
            // The point is replaced only after this, because fromText is given the number with a
            // plain point.
            if (region.countsPercents)
                number = (RFDecimal::fromText(number) * RFDecimal::fromInteger(100)).toText() + u'%';
            std::ranges::replace(number, u'.', shrTypedPoint(region));
        }
    } else if (column.type != RFValueType::time) {
        for (const RFDateTime& moment : shrMomentsMeant(text, ShrDateTimeKind::dateTime, region))
            meanings.push_back(rfFormatIsoDate(moment));
    }
    // One meaning leaves no doubt, and with none the text could not be read at all; either way the
    // caller looks for another fault.
    return meanings.size() == 2 ? rfFormatMessage(u"It may be %s or %s. ", {meanings[0], meanings[1]})
                                : std::u16string();
}

std::u16string faultOf(RFInstance& instance, int row, const RFColumnGob& column, std::u16string_view typed) {
    const RFColumnDef& definition = instance.columns->columns[size_t(column.column)];
    // Numbers follow the item's own editor, which may count in percents; dates follow the report.
    const ShrRegion region =
        rfIsNumeric(definition.type) ? rfRegionOfEditor(instance, row, column) : instance.formats.region();
    if (std::u16string doubt = doubtOf(region, definition, typed); !doubt.empty())
        return doubt;
    if (rfIsDateTime(definition.type))
        return isMissingInItsMonth(instance, row, column, typed) ? u"There is no such day. " : u"";
    // Read as a decimal whatever the column's type, so that 3.7 in a column of whole numbers is
    // understood and its digits can be blamed.
    const auto number = ShrParseValue(typed, RFValueType::decimal, region);
    if (!number || number->isNull())
        return {};
    const int digits = rfDigitsKept(definition);
    // If rounding changes nothing, the digits are not at fault. With two digits kept, 1.5 stays
    // 1.5 and simply does not fit, but 1.234 becomes 1.23 and has too many.
    if (digits < 0 || number->view().decimal.rounded(digits) == number->view().decimal)
        return u"That number does not fit here. ";
    return digits == 0 ? u"Only whole numbers fit here. "
                       : rfFormatMessage(u"It has more than %d digits behind the decimal sign. ", {digits});
}

// An example for a mask of texts. It is made of digits, which fit into every place of a mask.
std::u16string hintOfTextMask(RFInstance& instance, int row, const RFColumnGob& column) {
    const auto mask = rfMaskOfItem(instance, row, column);
    if (!mask)
        return {};
    mask->setValue(RFValueView(RFValueType::string));
    // Eleven places get 12345678901. A digit that the mask refuses ends the loop, which might
    // otherwise never fill it, and no hint is given.
    for (char16_t digit = u'1'; !mask->isFilled(); digit = digit == u'9' ? u'0' : char16_t(digit + 1))
        if (!mask->type({&digit, 1}))
            return {};
    return u"\nWrite it like " + mask->text() + u'.';
}

} // namespace

std::u16string rfRefusalHint(RFInstance& instance, int row, const RFColumnGob& column, std::u16string_view typed) {
    const RFRowPass pass(*instance.columns); // formats may call the host
    const RFColumnDef& definition = instance.columns->columns[size_t(column.column)];
    if (rfIsText(definition.type))
        return hintOfTextMask(instance, row, column);
    if (!rfIsNumeric(definition.type) && !rfIsDateTime(definition.type))
        return {};
    const std::vector<RFCodeTableEntry>& words = column.codeTable(instance).entries;
    // The words serve as examples only if the item really shows a word for the first code;
    // otherwise a sample value is used as for other columns.
    if (!words.empty() && rfWordForCode(instance, column, row, words.front().value))
        return u"\nWrite it like " + words.front().display +
               (words.size() > 1 ? u" or " + words.back().display : std::u16string()) + u'.';
    const bool isPercent = rfIsNumeric(definition.type) && rfRegionOfEditor(instance, row, column).countsPercents;
    const RFValue example = exampleFor(definition, isPercent);
    const auto mask = rfMaskOfItem(instance, row, column);
    if (mask)
        mask->setValue(example);
    std::u16string shown = mask ? mask->text() : rfInstanceFormatItem(instance, row, example, column);
    // Formats write the region's decimal sign, but the example must show the one that people are
    // to type.
    if (rfIsNumeric(definition.type))
        std::ranges::replace(shown, instance.formats.region().decimalPoint, shrTypedPoint(instance.formats.region()));
    return u'\n' + faultOf(instance, row, column, typed) + u"Write it like " + shown + u'.';
}
