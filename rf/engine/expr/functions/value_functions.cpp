// Conversions between types, and what else the report knows.
#include "rf/engine/expr/functions/operations.h"

#include "rf/engine/expr/page_marks.h"
#include "rf/engine/report/instance.h"
#include "runtime/text/number_input.h"
#include "runtime/text/readings.h"
#include "runtime/value/number_text.h"

#include <array>

using namespace rfexpr;

namespace {

int isNull(const RFExprNode& node, RFExprEvaluator& e) {
    return rfExprEvalValue(*node.operands[0], e).isNull();
}

// The number in a text, as the report's region writes it. Otherwise its fraction may follow a point or a comma, if only
// one of them makes sense.
std::optional<std::u16string> numberIn(RFExprEvaluator& e, std::u16string_view text) {
    const ShrRegion& region = e.context.instance.formats.region();
    if (std::optional<std::u16string> number = ShrNumberTextStrip(text, region))
        return number;
    const auto [withPoint, withComma, currency] = shrReadNumberInAnyWay(text, region);
    // "1.234" is the plain form of programs, but "1,234" is a thousand where the point stands before a fraction.
    if (withPoint && withComma && withPoint != withComma && region.decimalPoint != u'.' && !rfReadNumber(text))
        return std::nullopt;
    return withPoint ? withPoint : withComma;
}

bool isNumber(RFExprEvaluator& e, std::u16string_view text) {
    return numberIn(e, text).has_value();
}

RFNumeric realOfText(RFExprEvaluator& e, std::u16string_view text) {
    const auto number = numberIn(e, text);
    const RFNumeric value = number ? RFNumeric::ofText(*number) : RFNumeric();
    return value.isNull() ? RFNumeric::ofInteger(0) : value;
}

// A text that only begins with a number counts as that number, any other as 0. What stands behind a blank is another
// one, "2 500 ml", and of a date only the first number counts.
RFNumeric numberOfText(RFExprEvaluator& e, std::u16string_view text) {
    constexpr size_t kLongestNumber = 100;
    constexpr std::u16string_view kDigits = u"0123456789", kSigns = u"0123456789.,'\u2019\u066B\u066CeE+-";
    if (numberIn(e, text))
        return realOfText(e, text);
    std::u16string begin = shrWithPlainSigns(ShrTrim(text).substr(0, kLongestNumber));
    begin.resize(std::min(begin.find_first_not_of(kSigns), begin.size()));
    begin.resize(begin.find_last_of(kDigits) + 1);
    if (!numberIn(e, begin))
        begin.resize(std::min(begin.find_first_not_of(kDigits, begin.find_first_not_of(u"+-")), begin.size()));
    return realOfText(e, begin);
}

// A fraction is not cut off but makes the result null.
double longOfText(RFExprEvaluator& e, std::u16string_view text) {
    const auto number = numberIn(e, text);
    if (!number)
        return 0;
    bool isInteger = number->find_first_of(u".eE") == number->npos;
    return isInteger ? rfToInteger(rfReadNumber(*number).value_or(0)) : kNullNumber;
}

double integerOfText(RFExprEvaluator& e, std::u16string_view text) {
    double value = longOfText(e, text);
    return rfIsNull(value) || (value >= INT16_MIN && value <= INT16_MAX) ? value : 0;
}

RFNumeric decimalOfText(RFExprEvaluator& e, std::u16string_view text) {
    const auto number = numberIn(e, text);
    return number ? RFDecimal::fromText(*number) : RFDecimal();
}

std::u16string_view formatted(RFExprEvaluator& e, std::u16string_view format, const RFValueView& value) {
    e.context.instance.formats.format(format, value, e.formatted);
    return e.texts.copy(e.formatted);
}

// What a value looks like in the middle of a text.
std::u16string_view textOfValue(const RFExprNode& node, RFExprEvaluator& e) {
    RFExprCode::Form form = node.operation->code.form;
    if (form == RFExprCode::Form::text)
        return node.type == kText ? rfExprEvalString(node, e) : kNullText;
    if (form == RFExprCode::Form::boolean)
        return rfExprEvalBoolean(node, e) != 0 ? u"true" : u"false";
    if (const std::u16string_view mark = rfPageMarkFor(e.context.instance, node); !mark.empty())
        return mark;
    RFValueView value = rfExprEvalValue(node, e);
    return value.isNull() ? kNullText : formatted(e, {}, value);
}

std::u16string_view concatenate(const RFExprNode& node, RFExprEvaluator& e) {
    constexpr size_t kLongest = 32000;
    std::array<std::u16string_view, 16> few;
    std::vector<std::u16string_view> many(node.operands.size() > few.size() ? node.operands.size() : 0);
    std::span<std::u16string_view> parts = many.empty() ? std::span(few).first(node.operands.size()) : std::span(many);
    size_t length = 0;
    for (size_t i = 0; i < parts.size(); ++i) {
        parts[i] = textOfValue(*node.operands[i], e);
        length += parts[i].size();
        if (rfIsNull(parts[i]) || length > kLongest)
            return kNullText;
    }
    return e.texts.join(parts);
}

// Pictures, drawings and rich text are texts that are shown in another way.
std::u16string_view sameText(std::u16string_view text) {
    return text;
}

// What STRING gives without a format. Midnight is not worth showing.
std::u16string_view plainFormat(const RFValueView& value) {
    bool isDateAndTime = value.type == RFValueType::datetime;
    bool isMidnight = isDateAndTime && RFDateTime::compareTimes(value.dateTime, RFDateTime::time(0, 0, 0)) == 0;
    return isMidnight ? u"[shortdate]" : u"";
}

// With a format null has a text as well: that of the format's section for null.
std::u16string_view stringOf(const RFExprNode& node, RFExprEvaluator& e) {
    if (const std::u16string_view mark = rfPageMarkFor(e.context.instance, *node.operands[0]); !mark.empty())
        return mark;
    RFValueView value = rfExprEvalValue(*node.operands[0], e);
    bool isText = rfIsText(value.type);
    if (node.operands.size() == 1)
        return value.isNull() ? kNullText : isText ? value.text : formatted(e, plainFormat(value), value);

    std::u16string_view format = rfExprEvalString(*node.operands[1], e);
    if (rfIsNull(format) || (value.isNull() && rfIsDateTime(value.type)))
        return kNullText;
    if (value.type == RFValueType::date)
        value = RFValueView::ofDateTime(value.dateTime.withMidnight());
    return formatted(e, format, value);
}

constexpr RFExprOperation kValueFunctions[] = {
    {u"+", kConcatenate, "sx", kText, concatenate, chain(u"(%1 + %2)")},
    {u"+", kConcatenate, "xs", kText, concatenate, chain(u"(%1 + %2)")},
    {u"BITMAP", 166, "s", RFExprType::bitmap, call<sameText>, u"%1", u"bitmap ( s )"},
    {u"DEC", 284, "s", kDecimal, call<decimalOfText>, u"RF_ParseFloatString(%1, true)", u"dec( s )"},
    {u"INTEGER", 165, "s", kNumber, call<integerOfText>, orNull(u"RF_ParseIntString(%1, true)"), u"integer( s )"},
    {u"ISNULL", 152, "s", kBoolean, isNull, kByWriter, u"isNull( x )"},
    {u"ISNULL", 153, "d", kBoolean, isNull, kByWriter},
    {u"ISNULL", 153, "t", kBoolean, isNull, kByWriter},
    {u"ISNULL", 151, "x", kBoolean, isNull, kByWriter},
    {u"ISNUMBER", 149, "s", kBoolean, call<isNumber>, u"(RF_NumberIn(%1) != null)", u"isNumber( s )"},
    {u"LONG", 163, "s", kNumber, call<longOfText>, orNull(u"RF_ParseIntString(%1)"), u"long( s )"},
    {u"NUMBER", 142, "s", kNumber, call<numberOfText>, u"RF_ParseFloatString(%1)", u"number( s )"},
    {u"REAL", 164, "s", kNumber, call<realOfText>, u"RF_ParseFloatString(%1, true)", u"real( s )"},
    {u"RICHTEXT", 356, "s", RFExprType::richText, call<sameText>, kByServer, u"richtext(s)"},
    {u"RICHTEXTFILE", 358, "s", RFExprType::richTextFile, call<sameText>, kByServer, u"richtextfile(s)"},
    {u"STRING", 180, "s|s", kText, stringOf, kByWriter, u"string( x, s )"},
    {u"STRING", 141, "t|s", kText, stringOf, kByWriter},
    {u"STRING", 140, "d|s", kText, stringOf, kByWriter},
    {u"STRING", 332, "m|s", kText, stringOf, kByWriter},
    {u"STRING", 139, "x|s", kText, stringOf, kByWriter},
};

} // namespace

std::span<const RFExprOperation> rfValueFunctions() {
    return kValueFunctions;
}
