// How wide a value is, for objects that have no width of their own.
#include "rf/engine/expr/functions/operations.h"

#include "rf/engine/common/instance.h"
#include "rf/engine/common/store/column_table.h"

#include <numeric>

using namespace rfexpr;

namespace {

constexpr int kUnknownLength = 255;
constexpr int kLongestLength = 32000;

enum class Rule { asFirst, sumOfAll, firstTimesCount, secondIsLength, firstIsLength, replaced, longerBranch };

struct LengthRule {
    std::u16string_view function; // in all its forms
    Rule rule;
};

constexpr LengthRule kRules[] = {
    {u"CHAR", Rule::asFirst},
    {u"CHARA", Rule::asFirst},
    {u"LOWER", Rule::asFirst},
    {u"UPPER", Rule::asFirst},
    {u"LEFTTRIM", Rule::asFirst},
    {u"RIGHTTRIM", Rule::asFirst},
    {u"TRIM", Rule::asFirst},
    {u"DESCRIBE", Rule::asFirst},
    {u"WORDCAP", Rule::asFirst},
    {u"STRIPRTF", Rule::asFirst},
    {u"+", Rule::sumOfAll},
    {u"FILL", Rule::firstTimesCount},
    {u"FILLA", Rule::firstTimesCount},
    {u"LEFT", Rule::secondIsLength},
    {u"LEFTA", Rule::secondIsLength},
    {u"RIGHT", Rule::secondIsLength},
    {u"RIGHTA", Rule::secondIsLength},
    {u"SPACE", Rule::firstIsLength},
    {u"REPLACE", Rule::replaced},
    {u"REPLACEA", Rule::replaced},
    {u"IF", Rule::longerBranch},
};

std::optional<int64_t> literalCount(const RFExprNode& node) {
    int token = node.operation->token;
    if (token != kNumberLiteral && token != kDecimalLiteral)
        return std::nullopt;
    return std::clamp(rfToInteger(node.literal.asNumber()), 0, kLongestLength);
}

int64_t lengthOf(const RFInstance& instance, const RFExprNode& node);

int64_t lengthByRule(const RFInstance& instance, const RFExprNode& node, Rule rule) {
    auto operand = [&](size_t index) { return lengthOf(instance, *node.operands[index]); };
    auto countOr = [&](size_t index) { return literalCount(*node.operands[index]).value_or(kUnknownLength); };
    switch (rule) {
    case Rule::asFirst:
        return operand(0);
    case Rule::sumOfAll:
        return std::accumulate(node.operands.begin(), node.operands.end(), int64_t(0),
                               [&](int64_t sum, const auto& part) { return sum + lengthOf(instance, *part); });
    case Rule::firstTimesCount:
        return literalCount(*node.operands[1]) ? operand(0) * countOr(1) : kUnknownLength;
    case Rule::secondIsLength:
        return countOr(1);
    case Rule::firstIsLength:
        return countOr(0);
    case Rule::replaced:
        return operand(0) + operand(3);
    case Rule::longerBranch:
        return std::max(operand(1), operand(2));
    }
    return kUnknownLength;
}

int64_t lengthOfText(const RFInstance& instance, const RFExprNode& node) {
    int token = node.operation->token;
    if (token == kTextLiteral)
        return node.text.empty() ? kUnknownLength + 1 : int64_t(node.text.size());
    if (token == kTextColumn && instance.columns->isColumn(node.number))
        return instance.columns->columns[size_t(node.number)].length;
    if (node.aggregate)
        return lengthOf(instance, *node.aggregate->argument);
    for (const LengthRule& rule : kRules)
        if (rule.function == node.operation->name)
            return lengthByRule(instance, node, rule.rule);
    return kUnknownLength;
}

int64_t lengthOf(const RFInstance& instance, const RFExprNode& node) {
    constexpr int kDayNameLength = 10;
    if (node.operation->name == u"DAYNAME")
        return kDayNameLength;
    switch (node.type) {
    case RFExprType::boolean:
        return 6;
    case RFExprType::number:
        return 8;
    case RFExprType::date:
    case RFExprType::time:
        return 12;
    case RFExprType::decimal:
        return 16;
    case RFExprType::text:
        return lengthOfText(instance, node);
    default:
        return kUnknownLength;
    }
}

} // namespace

int rfExprResultLength(const RFInstance& instance, const RFExprNode& tree) {
    return int(std::min<int64_t>(lengthOf(instance, tree), kLongestLength));
}
