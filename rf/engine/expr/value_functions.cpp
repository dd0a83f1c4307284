// Conversions between types, and what else the report knows.
#include "rf/engine/expr/operations.h"

#include "rf/engine/common/instance.h"
#include "runtime/text/number_input.h"
#include "runtime/value/number_text.h"

using namespace rfexpr;

namespace {

constexpr auto kText = RFExprType::text;
constexpr auto kNumber = RFExprType::number;
constexpr auto kBoolean = RFExprType::boolean;

int isNull(const RFExprNode& node, RFExprEvaluator& e) {
    return rfExprEvalValue(*node.operands[0], e).isNull();
}

// A text that only begins with a number counts as that number, any other as 0.
double numberOfText(std::u16string_view text) {
    if (auto value = ShrParseDouble(text))
        return *value;
    char16_t point = ShrUserRegion()->decimalPoint;
    text = text.substr(std::min(text.find_first_not_of(u' '), text.size()));
    size_t end = 0;
    while (end < text.size() &&
           (text[end] == point || std::u16string_view(u"+-0123456789eE").find(text[end]) != text.npos))
        ++end;
    for (; end > 0; --end)
        if (auto value = rfReadNumber(text.substr(0, end), point))
            return *value;
    return 0;
}

double realOfText(std::u16string_view text) {
    return ShrParseDouble(text).value_or(0);
}

// A fraction is not cut off but makes the result null.
double longOfText(std::u16string_view text) {
    std::optional<std::u16string> number = ShrNumberTextStrip(text);
    if (!number)
        return 0;
    bool isInteger = number->find_first_of(u".eE") == number->npos;
    return isInteger ? rfToInteger(rfReadNumber(*number).value_or(0)) : kNullNumber;
}

double integerOfText(std::u16string_view text) {
    double value = longOfText(text);
    return rfIsNull(value) || (value >= INT16_MIN && value <= INT16_MAX) ? value : 0;
}

RFDecimal decimalOfText(std::u16string_view text) {
    return ShrIsNumber(text) ? ShrDecimalFromString(text) : RFDecimal();
}

// What a value looks like in the middle of a text.
std::u16string_view textOfValue(const RFExprNode& node, RFExprEvaluator& e) {
    RFExprCode::Form form = node.operation->code.form;
    if (form == RFExprCode::Form::text)
        return node.type == kText ? rfExprEvalString(node, e) : kNullText;
    if (form == RFExprCode::Form::boolean)
        return rfExprEvalBoolean(node, e) != 0 ? u"true" : u"false";
    RFValueView value = rfExprEvalValue(node, e);
    return value.isNull() ? kNullText : e.texts.copy(value.asText());
}

std::u16string_view concatenate(const RFExprNode& node, RFExprEvaluator& e) {
    constexpr size_t kLongest = 32000;
    std::u16string_view result = u"";
    for (const auto& operand : node.operands) {
        std::u16string_view part = textOfValue(*operand, e);
        if (rfIsNull(part) || result.size() + part.size() > kLongest)
            return kNullText;
        result = result.empty() ? part : e.texts.join({result, part});
    }
    return result;
}

// Pictures, drawings and rich text are texts that are shown in another way.
std::u16string_view sameText(std::u16string_view text) {
    return text;
}

std::u16string_view stringOf(const RFExprNode& node, RFExprEvaluator& e) {
    return textOfValue(*node.operands[0], e);
}

constexpr RFExprOperation kValueFunctions[] = {
    {u"+", kConcatenate, "sx", kText, concatenate},
    {u"+", kConcatenate, "xs", kText, concatenate},
    {u"BITMAP", 166, "s", RFExprType::bitmap, call<sameText>},
    {u"DEC", 284, "s", RFExprType::decimal, call<decimalOfText>},
    {u"INTEGER", 165, "s", kNumber, call<integerOfText>},
    {u"ISNULL", 152, "s", kBoolean, isNull},
    {u"ISNULL", 153, "d", kBoolean, isNull},
    {u"ISNULL", 153, "t", kBoolean, isNull},
    {u"ISNULL", 151, "x", kBoolean, isNull},
    {u"ISNUMBER", 149, "s", kBoolean, call<ShrIsNumber>},
    {u"LONG", 163, "s", kNumber, call<longOfText>},
    {u"NUMBER", 142, "s", kNumber, call<numberOfText>},
    {u"REAL", 164, "s", kNumber, call<realOfText>},
    {u"RICHTEXT", 356, "s", RFExprType::richText, call<sameText>},
    {u"RICHTEXTFILE", 358, "s", RFExprType::richTextFile, call<sameText>},
    {u"STRING", 180, "s|s", kText, stringOf},
    {u"STRING", 141, "t|s", kText, stringOf},
    {u"STRING", 140, "d|s", kText, stringOf},
    {u"STRING", 332, "m|s", kText, stringOf},
    {u"STRING", 139, "x|s", kText, stringOf},
};

} // namespace

std::span<const RFExprOperation> rfValueFunctions() {
    return kValueFunctions;
}
