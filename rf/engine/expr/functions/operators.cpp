#include "rf/engine/expr/functions/like_pattern.h"
#include "rf/engine/expr/functions/ordering.h"
#include "rf/engine/expr/functions/text_pattern.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <cmath>
#include <functional>

using namespace rfexpr;

namespace {

// Numbers that differ by less count as equal where the operator allows equality, so 0.1 + 0.2 = 0.3 holds.
constexpr double kTolerance = 1e-15;

template <typename Relation>
bool compareNumbers(double a, double b) {
    if (Relation()(0, 0) && std::fabs(a - b) < kTolerance)
        return true;
    if (a < b)
        return Relation()(-1, 0);
    if (a > b)
        return Relation()(1, 0);
    return a == b && Relation()(0, 0);
}

template <typename Relation>
bool compareDecimals(RFDecimal a, RFDecimal b) {
    return Relation()(RFDecimal::compare(a, b), 0);
}

template <typename Relation>
bool compareTexts(RFExprEvaluator& e, std::u16string_view a, std::u16string_view b) {
    a = rfWithoutTrailingBlanks(a);
    b = rfWithoutTrailingBlanks(b);
    if (a == b)
        return Relation()(0, 0);
    int order = e.context.table.comparesTextBinary ? a.compare(b) : ShrCompareLocale(a, b);
    return Relation()(order, 0);
}

template <typename Relation>
bool compareTimes(RFWithTime a, RFWithTime b) {
    return Relation()(RFDateTime::compareTimes(a.value, b.value), 0);
}

// A date without a time is the beginning of its day.
template <typename Relation>
bool compareDates(RFWithDate a, RFWithDate b) {
    int order = RFDateTime::compareDates(a.value, b.value);
    if (order == 0 && !areDays(a, b))
        order = RFDateTime::compareTimes(a.value.withMidnight(), b.value.withMidnight());
    return Relation()(order, 0);
}

bool equalsLiteral(std::u16string_view item, std::u16string_view literal) {
    size_t common = std::min(item.size(), literal.size());
    std::u16string_view rest = (item.size() > common ? item : literal).substr(common);
    return item.substr(0, common) == literal.substr(0, common) && rest.find_first_not_of(u' ') == rest.npos;
}

// The chains a and b and c, a or b or c, a + b + c are one node each, however long they are.

int logicalAnd(const RFExprNode& node, RFExprEvaluator& e) {
    for (const auto& operand : node.operands) {
        int value = rfExprEvalBoolean(*operand, e);
        if (value <= 0)
            return value;
    }
    return 1;
}

int logicalOr(const RFExprNode& node, RFExprEvaluator& e) {
    int value = 0;
    for (const auto& operand : node.operands) {
        value = rfExprEvalBoolean(*operand, e);
        if (value == 1)
            return 1;
    }
    return value;
}

int logicalNot(const RFExprNode& node, RFExprEvaluator& e) {
    int value = rfExprEvalBoolean(*node.operands[0], e);
    return value < 0 ? value : !value;
}

double add(const RFExprNode& node, RFExprEvaluator& e) {
    double sum = 0;
    for (const auto& operand : node.operands) {
        double value = rfExprEvalNumber(*operand, e);
        if (rfIsNull(value))
            return kNullNumber;
        sum += value;
    }
    return sum;
}

double subtract(double a, double b) {
    return a - b;
}
double multiply(double a, double b) {
    return a * b;
}
double divide(double a, double b) {
    return b == 0 ? kNullNumber : a / b;
}
double negate(double a) {
    return -a;
}

// An odd root of a negative number exists, an even one does not.
double power(double base, double exponent) {
    if (base >= 0 || exponent <= 0 || exponent >= 1)
        return std::pow(base, exponent);
    double root = 1 / exponent;
    bool isOdd = std::trunc(root) == root && std::fmod(root, 2) != 0;
    return isOdd ? -std::pow(-base, exponent) : kNullNumber;
}

RFDecimal addDecimals(RFDecimal a, RFDecimal b) {
    return a + b;
}
RFDecimal subtractDecimals(RFDecimal a, RFDecimal b) {
    return a - b;
}
RFDecimal multiplyDecimals(RFDecimal a, RFDecimal b) {
    return a * b;
}
RFDecimal divideDecimals(RFDecimal a, RFDecimal b) {
    return a / b;
}
RFDecimal negateDecimal(RFDecimal a) {
    return a.negated();
}

// The first operand is tested against the others.
template <typename Value>
int isIn(const RFExprNode& node, RFExprEvaluator& e) {
    Value tested = operand<Value>(node, 0, e);
    if (rfIsNull(tested))
        return 0;
    for (size_t i = 1; i < node.operands.size(); ++i) {
        Value value = operand<Value>(node, i, e);
        if (!rfIsNull(value) && order(tested, value) == 0)
            return 1;
    }
    return 0;
}

template <typename Value>
bool isBetween(Value value, Value low, Value high) {
    return order(value, low) >= 0 && order(value, high) <= 0;
}

RFLikePattern likePattern(std::u16string_view pattern, std::u16string_view escape, bool hasEscape) {
    if (!hasEscape)
        return RFLikePattern(pattern);
    return RFLikePattern(pattern, escape.empty() ? u'\0' : escape[0]);
}

bool isTextLiteral(const RFExprNode& node) {
    return node.operation->token == kTextLiteral;
}

// Most patterns are literals.
struct PreparedPattern : RFExprPrepared {
    explicit PreparedPattern(std::u16string text) : text(std::move(text)) {}
    std::u16string text;
    RFLikePattern pattern{{}};
};

std::shared_ptr<const RFExprPrepared> prepareLike(const RFExprNode& node) {
    if (!std::all_of(node.operands.begin() + 1, node.operands.end(),
                     [](const auto& operand) { return isTextLiteral(*operand); }))
        return nullptr;
    auto prepared = std::make_shared<PreparedPattern>(node.operands[1]->text);
    bool hasEscape = node.operands.size() > 2;
    prepared->pattern =
        likePattern(prepared->text, hasEscape ? std::u16string_view(node.operands[2]->text) : u"", hasEscape);
    return prepared;
}

int like(const RFExprNode& node, RFExprEvaluator& e) {
    std::u16string_view text = rfExprEvalString(*node.operands[0], e);
    if (rfIsNull(text))
        return 0;
    if (node.prepared)
        return static_cast<const PreparedPattern&>(*node.prepared).pattern.matches(text);
    std::u16string_view pattern = rfExprEvalString(*node.operands[1], e);
    bool hasEscape = node.operands.size() > 2;
    std::u16string_view escape = hasEscape ? rfExprEvalString(*node.operands[2], e) : u"";
    if (rfIsNull(pattern) || rfIsNull(escape))
        return 0;
    return likePattern(pattern, escape, hasEscape).matches(text);
}

struct PreparedTextPattern : RFExprPrepared {
    std::optional<RFTextPattern> pattern;
};

std::shared_ptr<const RFExprPrepared> prepareMatch(const RFExprNode& node) {
    if (!isTextLiteral(*node.operands[1]))
        return nullptr;
    auto prepared = std::make_shared<PreparedTextPattern>();
    prepared->pattern = RFTextPattern::prepare(node.operands[1]->text);
    return prepared;
}

int match(const RFExprNode& node, RFExprEvaluator& e) {
    std::u16string_view text = rfExprEvalString(*node.operands[0], e);
    if (rfIsNull(text))
        return 0;
    if (node.prepared) {
        const auto& pattern = static_cast<const PreparedTextPattern&>(*node.prepared).pattern;
        return pattern && pattern->matches(text);
    }
    std::u16string_view pattern = rfExprEvalString(*node.operands[1], e);
    std::optional<RFTextPattern> prepared = rfIsNull(pattern) ? std::nullopt : RFTextPattern::prepare(pattern);
    return prepared && prepared->matches(text);
}

using Less = std::less<>;
using LessOrEqual = std::less_equal<>;
using NotEqual = std::not_equal_to<>;
using Equal = std::equal_to<>;
using Greater = std::greater<>;
using GreaterOrEqual = std::greater_equal<>;

constexpr RFExprOperation kOperators[] = {
    {u"<", 286, "mm", kBoolean, call<compareDecimals<Less>>},
    {u"<", 0, "NN", kBoolean, call<compareNumbers<Less>>},
    {u"<", 6, "ss", kBoolean, call<compareTexts<Less>>},
    {u"<", 12, "tt", kBoolean, call<compareTimes<Less>>},
    {u"<", 18, "dd", kBoolean, call<compareDates<Less>>},
    {u"<=", 287, "mm", kBoolean, call<compareDecimals<LessOrEqual>>},
    {u"<=", 1, "NN", kBoolean, call<compareNumbers<LessOrEqual>>},
    {u"<=", 7, "ss", kBoolean, call<compareTexts<LessOrEqual>>},
    {u"<=", 13, "tt", kBoolean, call<compareTimes<LessOrEqual>>},
    {u"<=", 19, "dd", kBoolean, call<compareDates<LessOrEqual>>},
    {u"<>", 288, "mm", kBoolean, call<compareDecimals<NotEqual>>},
    {u"<>", 2, "NN", kBoolean, call<compareNumbers<NotEqual>>},
    {u"<>", 8, "ss", kBoolean, call<compareTexts<NotEqual>>},
    {u"<>", 14, "tt", kBoolean, call<compareTimes<NotEqual>>},
    {u"<>", 20, "dd", kBoolean, call<compareDates<NotEqual>>},
    {u"=", 289, "mm", kBoolean, call<compareDecimals<Equal>>},
    {u"=", 3, "NN", kBoolean, call<compareNumbers<Equal>>},
    {u"=", 9, "ss", kBoolean, call<compareTexts<Equal>>},
    {u"=", 15, "tt", kBoolean, call<compareTimes<Equal>>},
    {u"=", 21, "dd", kBoolean, call<compareDates<Equal>>},
    {u">", 290, "mm", kBoolean, call<compareDecimals<Greater>>},
    {u">", 4, "NN", kBoolean, call<compareNumbers<Greater>>},
    {u">", 10, "ss", kBoolean, call<compareTexts<Greater>>},
    {u">", 16, "tt", kBoolean, call<compareTimes<Greater>>},
    {u">", 22, "dd", kBoolean, call<compareDates<Greater>>},
    {u">=", 291, "mm", kBoolean, call<compareDecimals<GreaterOrEqual>>},
    {u">=", 5, "NN", kBoolean, call<compareNumbers<GreaterOrEqual>>},
    {u">=", 11, "ss", kBoolean, call<compareTexts<GreaterOrEqual>>},
    {u">=", 17, "tt", kBoolean, call<compareTimes<GreaterOrEqual>>},
    {u">=", 23, "dd", kBoolean, call<compareDates<GreaterOrEqual>>},
    {u"and", kAnd, "bb", kBoolean, logicalAnd},
    {u"or", kOr, "bb", kBoolean, logicalOr},
    {u"not", kNot, "b", kBoolean, logicalNot},
    {u"+", 294, "mm", RFExprType::decimal, call<addDecimals>},
    {u"+", kAdd, "NN", RFExprType::number, add},
    {u"-", 295, "mm", RFExprType::decimal, call<subtractDecimals>},
    {u"-", 50, "NN", RFExprType::number, call<subtract>},
    {u"*", 293, "mm", RFExprType::decimal, call<multiplyDecimals>},
    {u"*", 48, "NN", RFExprType::number, call<multiply>},
    {u"/", 296, "mm", RFExprType::decimal, call<divideDecimals>},
    {u"/", kDivide, "NN", RFExprType::number, call<divide>},
    {u"^", 159, "NN", RFExprType::number, call<power>},
    // Signs before an operand
    {{}, kNegateDecimal, "m", RFExprType::decimal, call<negateDecimal>},
    {{}, kNegate, "n", RFExprType::number, call<negate>},
    {{}, kTextColumnEqualsLiteral, "ss", kBoolean, call<equalsLiteral>},

    {u"in", 333, "mm", kBoolean, isIn<RFDecimal>},
    {u"in", 249, "NN", kBoolean, isIn<double>},
    {u"in", 251, "ss", kBoolean, isIn<std::u16string_view>},
    {u"in", 252, "dd", kBoolean, isIn<RFWithDate>},
    {u"in", 253, "tt", kBoolean, isIn<RFWithTime>},
    {u"between", 334, "mmm", kBoolean, call<isBetween<RFDecimal>>},
    {u"between", 254, "NNN", kBoolean, call<isBetween<double>>},
    {u"between", 255, "sss", kBoolean, call<isBetween<std::u16string_view>>},
    {u"between", 256, "ddd", kBoolean, call<isBetween<RFWithDate>>},
    {u"between", 257, "ttt", kBoolean, call<isBetween<RFWithTime>>},
    {u"MATCH", 146, "ss", kBoolean, match, RFExprSyntax::plain, prepareMatch},
    {u"like", kLike, "ss|s", kBoolean, like, RFExprSyntax::plain, prepareLike},
};

} // namespace

std::span<const RFExprOperation> rfOperators() {
    return kOperators;
}
