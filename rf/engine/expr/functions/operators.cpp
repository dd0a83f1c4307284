/*
 * Evaluates the operators of expressions: comparisons, logic, arithmetic, lists, ranges and text
 * patterns. Functions with a fixed number of operands are wrapped in call, which evaluates all
 * operands first and answers null, or false for a comparison, when one of them is null. Functions
 * that take chains, stop early or use a prepared pattern get the node itself and handle null on
 * their own. For like and MATCH, a prepare function runs once when the node is made and leaves its
 * result in node.prepared, which the evaluation then uses for each value.
 */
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

// One template serves all six relations, because order gives a number below, equal to or above 0
// and the relation compares that with 0. Null operands do not get this far, so even <> is false
// when one side is null. With RFWithTime or RFWithDate, a value that lacks its time or date counts
// as null as well.
template <typename Relation, typename Value>
bool compare(Value a, Value b) {
    return Relation()(order(a, b), 0);
}

template <typename Relation>
bool compareTexts(RFExprEvaluator& e, std::u16string_view a, std::u16string_view b) {
    // Trailing blanks do not count, so "ab  " equals "ab" and a text of blanks equals an empty
    // one. Leading blanks do count.
    a = rfWithoutTrailingBlanks(a);
    b = rfWithoutTrailingBlanks(b);
    if (a == b)
        return Relation()(0, 0);
    // The table of the running evaluation decides between the order of the code units and that of
    // the locale, so the same two texts may sort differently in another table.
    int order = e.context.table.comparesTextBinary ? a.compare(b) : ShrCompareLocale(a, b);
    return Relation()(order, 0);
}

// Gives equality without trailing blanks and without the evaluator, so the locale plays no part.
// The common length must match exactly and what is left of the longer text must be blank: "ab"
// equals "ab  ", but against "abc" the rest is "c" and the answer is false.
bool equalsLiteral(std::u16string_view item, std::u16string_view literal) {
    size_t common = std::min(item.size(), literal.size());
    std::u16string_view rest = (item.size() > common ? item : literal).substr(common);
    return item.substr(0, common) == literal.substr(0, common) && rest.find_first_not_of(u' ') == rest.npos;
}

// The chains a and b and c, a or b or c, a + b + c are one node each, however long they are.

int logicalAnd(const RFExprNode& node, RFExprEvaluator& e) {
    // The first operand that is false or null decides, and those behind it are not evaluated. The
    // order therefore shows in the result: false and null is 0, null and false is -1.
    for (const auto& operand : node.operands) {
        int value = rfExprEvalBoolean(*operand, e);
        if (value <= 0)
            return value;
    }
    return 1;
}

// A true operand ends the search, even behind a null one. Without one, the answer is that of the
// last operand.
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
    // Null stays null, since !(-1) would turn it into 0. A comparison with a null operand has
    // already become 0, however, so its negation is true.
    return value < 0 ? value : !value;
}

RFNumeric add(const RFExprNode& node, RFExprEvaluator& e) {
    RFNumeric sum = rfExprEvalNumeric(*node.operands[0], e);
    // The chain needs at least one operand. Once the sum is null, the remaining operands are not
    // evaluated.
    for (size_t next = 1; next < node.operands.size() && !sum.isNull(); ++next)
        sum = sum + rfExprEvalNumeric(*node.operands[next], e);
    return sum;
}

RFNumeric subtract(RFNumeric a, RFNumeric b) {
    return a - b;
}
RFNumeric multiply(RFNumeric a, RFNumeric b) {
    return a * b;
}
RFNumeric divide(RFNumeric a, RFNumeric b) {
    return a / b;
}
RFNumeric negate(RFNumeric a) {
    return a.negated();
}

// An odd root of a negative number exists, an even one does not.
double root(double base, double exponent) {
    // std::pow gives NaN for a negative base with a fractional exponent, so exponents between 0
    // and 1 are treated below as roots.
    if (base >= 0 || exponent <= 0 || exponent >= 1)
        return std::pow(base, exponent);
    double root = 1 / exponent;
    // The inverse of the exponent must be a whole odd number: -8 ^ (1/3) has root 3 and gives -2,
    // while -4 ^ 0.5 has root 2 and gives null. For 0.4 the inverse is 2.5, which is null too.
    bool isOdd = std::trunc(root) == root && std::fmod(root, 2) != 0;
    return isOdd ? -std::pow(-base, exponent) : kNullNumber;
}

// Small whole powers of exact numbers are multiplied out, so that 1.1 ^ 2 is exactly 1.21.
RFNumeric power(RFNumeric base, RFNumeric exponent) {
    constexpr double kMostFactors = 60;
    const double factors = exponent.toDouble();
    // Everything but whole exponents from 1 to 60 on an exact base goes through doubles, including
    // 0, negative exponents and NaN, which fails the trunc test. The limit also bounds the loop
    // below.
    if (!base.isExact() || factors != std::trunc(factors) || factors < 1 || factors > kMostFactors)
        return RFNumeric::of(root(base.toDouble(), factors));
    RFNumeric product = base;
    // The base is already the first factor, so an exponent of 2 multiplies once and an exponent of
    // 1 not at all.
    for (int done = 1; done < int(factors); ++done)
        product = product * base;
    return product;
}

// The first operand is tested against the others.
template <typename Value>
int isIn(const RFExprNode& node, RFExprEvaluator& e) {
    Value tested = operand<Value>(node, 0, e);
    if (rfIsNull(tested))
        return 0;
    // A null in the list is skipped and does not make the answer null. The first match ends the
    // loop, so later operands are not evaluated.
    for (size_t i = 1; i < node.operands.size(); ++i) {
        Value value = operand<Value>(node, i, e);
        if (!rfIsNull(value) && order(tested, value) == 0)
            return 1;
    }
    return 0;
}

// Both ends belong to the range. The ends are not swapped: 3 between 5 and 1 is false.
template <typename Value>
bool isBetween(Value value, Value low, Value high) {
    return order(value, low) >= 0 && order(value, high) <= 0;
}

// An escape that is given but empty is passed on as the character 0, which keeps it apart from a
// pattern without an escape. Of a longer escape only the first code unit is used.
RFLikePattern likePattern(std::u16string_view pattern, std::u16string_view escape, bool hasEscape) {
    if (!hasEscape)
        return RFLikePattern(pattern);
    return RFLikePattern(pattern, escape.empty() ? u'\0' : escape[0]);
}

bool isTextLiteral(const RFExprNode& node) {
    return node.operation->token == kTextLiteral;
}

// Made once when the pattern is a literal, as most are.
struct PreparedPattern : RFExprPrepared {
    explicit PreparedPattern(std::u16string text) : text(std::move(text)) {}
    // The pattern is built from this copy and not from the text of the node, so the two live
    // equally long. The text must not change afterwards.
    std::u16string text;
    RFLikePattern pattern{{}};
};

std::shared_ptr<const RFExprPrepared> prepareLike(const RFExprNode& node) {
    // The tested text, operand 0, may vary, but pattern and escape must both be literals. If
    // either is computed, nothing is prepared and like builds the pattern at each evaluation.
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
    // The cast relies on the table row, which pairs this function with prepareLike; another
    // prepare function there would leave an object of a different type.
    if (node.prepared)
        return static_cast<const PreparedPattern&>(*node.prepared).pattern.matches(text);
    std::u16string_view pattern = rfExprEvalString(*node.operands[1], e);
    bool hasEscape = node.operands.size() > 2;
    // The literal u"" has a data pointer and so is empty but not null. A default string view would
    // count as null below and make each like without an escape false.
    std::u16string_view escape = hasEscape ? rfExprEvalString(*node.operands[2], e) : u"";
    if (rfIsNull(pattern) || rfIsNull(escape))
        return 0;
    return likePattern(pattern, escape, hasEscape).matches(text);
}

struct PreparedTextPattern : RFExprPrepared {
    // Stays empty when the literal gives no usable pattern. The object is kept all the same, so
    // match answers false at once and does not try to prepare the text again.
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
    // A null pattern and one that cannot be prepared end alike, in false.
    std::optional<RFTextPattern> prepared = rfIsNull(pattern) ? std::nullopt : RFTextPattern::prepare(pattern);
    return prepared && prepared->matches(text);
}

using Less = std::less<>;
using LessOrEqual = std::less_equal<>;
using NotEqual = std::not_equal_to<>;
using Equal = std::equal_to<>;
using Greater = std::greater<>;
using GreaterOrEqual = std::greater_equal<>;

// Stands in the rows that need a prepare function, because the fields before it must be filled in
// first.
constexpr auto kPlain = RFExprSyntax::plain;

// Within a name the decimal row comes first, because N accepts decimals as well and would
// otherwise take them. The rows for and, or, + and in name their function without call, which
// reads just as many operands as the function has parameters and would miss the rest of a longer
// chain or list. The rows with an empty name are reached by token only.
constexpr RFExprOperation kOperators[] = {
    {u"<", 286, "mm", kBoolean, call<compare<Less, RFNumeric>>, u"(%1 < %2)"},
    {u"<", 0, "NN", kBoolean, call<compare<Less, RFNumeric>>, u"(%1 < %2)"},
    {u"<", 6, "ss", kBoolean, call<compareTexts<Less>>, u"(RF_TextCompare(%1,%2) < 0)"},
    {u"<", 12, "tt", kBoolean, call<compare<Less, RFWithTime>>, u"(RF_TimeCompare(%1,%2) < 0)"},
    {u"<", 18, "dd", kBoolean, call<compare<Less, RFWithDate>>, u"(RF_DatetimeCompare(%1,%2) < 0)"},
    {u"<=", 287, "mm", kBoolean, call<compare<LessOrEqual, RFNumeric>>, u"(%1 <= %2)"},
    {u"<=", 1, "NN", kBoolean, call<compare<LessOrEqual, RFNumeric>>, u"(%1 <= %2)"},
    {u"<=", 7, "ss", kBoolean, call<compareTexts<LessOrEqual>>, u"(RF_TextCompare(%1,%2) <= 0)"},
    {u"<=", 13, "tt", kBoolean, call<compare<LessOrEqual, RFWithTime>>, u"(RF_TimeCompare(%1,%2) <= 0)"},
    {u"<=", 19, "dd", kBoolean, call<compare<LessOrEqual, RFWithDate>>, u"(RF_DatetimeCompare(%1,%2) <= 0)"},
    {u"<>", 288, "mm", kBoolean, call<compare<NotEqual, RFNumeric>>, u"(%1 != %2)"},
    {u"<>", 2, "NN", kBoolean, call<compare<NotEqual, RFNumeric>>, u"(%1 != %2)"},
    {u"<>", 8, "ss", kBoolean, call<compareTexts<NotEqual>>, u"(RF_TextCompare(%1,%2) != 0)"},
    {u"<>", 14, "tt", kBoolean, call<compare<NotEqual, RFWithTime>>, u"(RF_TimeCompare(%1,%2) != 0)"},
    {u"<>", 20, "dd", kBoolean, call<compare<NotEqual, RFWithDate>>, u"(RF_DatetimeCompare(%1,%2) != 0)"},
    {u"=", 289, "mm", kBoolean, call<compare<Equal, RFNumeric>>, u"(%1 == %2)"},
    {u"=", 3, "NN", kBoolean, call<compare<Equal, RFNumeric>>, u"(%1 == %2)"},
    {u"=", 9, "ss", kBoolean, call<compareTexts<Equal>>, u"(RF_TextCompare(%1,%2) == 0)"},
    {u"=", 15, "tt", kBoolean, call<compare<Equal, RFWithTime>>, u"(RF_TimeCompare(%1,%2) == 0)"},
    {u"=", 21, "dd", kBoolean, call<compare<Equal, RFWithDate>>, u"(RF_DatetimeCompare(%1,%2) == 0)"},
    {u">", 290, "mm", kBoolean, call<compare<Greater, RFNumeric>>, u"(%1 > %2)"},
    {u">", 4, "NN", kBoolean, call<compare<Greater, RFNumeric>>, u"(%1 > %2)"},
    {u">", 10, "ss", kBoolean, call<compareTexts<Greater>>, u"(RF_TextCompare(%1,%2) > 0)"},
    {u">", 16, "tt", kBoolean, call<compare<Greater, RFWithTime>>, u"(RF_TimeCompare(%1,%2) > 0)"},
    {u">", 22, "dd", kBoolean, call<compare<Greater, RFWithDate>>, u"(RF_DatetimeCompare(%1,%2) > 0)"},
    {u">=", 291, "mm", kBoolean, call<compare<GreaterOrEqual, RFNumeric>>, u"(%1 >= %2)"},
    {u">=", 5, "NN", kBoolean, call<compare<GreaterOrEqual, RFNumeric>>, u"(%1 >= %2)"},
    {u">=", 11, "ss", kBoolean, call<compareTexts<GreaterOrEqual>>, u"(RF_TextCompare(%1,%2) >= 0)"},
    {u">=", 17, "tt", kBoolean, call<compare<GreaterOrEqual, RFWithTime>>, u"(RF_TimeCompare(%1,%2) >= 0)"},
    {u">=", 23, "dd", kBoolean, call<compare<GreaterOrEqual, RFWithDate>>, u"(RF_DatetimeCompare(%1,%2) >= 0)"},
    {u"and", kAnd, "bb", kBoolean, logicalAnd, chain(u"(%1 && %2)")},
    {u"or", kOr, "bb", kBoolean, logicalOr, chain(u"(%1 || %2)")},
    {u"not", kNot, "b", kBoolean, logicalNot, u"(!%1)"},
    {u"+", 294, "mm", kDecimal, add, chain(u"RF_DecimalSum(%1, %2)")},
    {u"+", kAdd, "NN", kNumber, add, chain(u"RF_DecimalSum(%1, %2)")},
    {u"-", 295, "mm", kDecimal, call<subtract>, u"RF_DecimalSum(%1, -(%2))"},
    {u"-", 50, "NN", kNumber, call<subtract>, u"RF_DecimalSum(%1, -(%2))"},
    {u"*", 293, "mm", kDecimal, call<multiply>, u"RF_Decimal(%1 * %2)"},
    {u"*", 48, "NN", kNumber, call<multiply>, u"RF_Decimal(%1 * %2)"},
    {u"/", 296, "mm", kDecimal, call<divide>, orNull(u"RF_Quotient(%1, %2)")},
    {u"/", kDivide, "NN", kNumber, call<divide>, orNull(u"RF_Quotient(%1, %2)")},
    {u"^", 159, "NN", kNumber, call<power>, orNull(u"RF_Power(%1, %2)")},
    // Signs before an operand
    {{}, kNegateDecimal, "m", kDecimal, call<negate>, u"(-%1)"},
    {{}, kNegate, "n", kNumber, call<negate>, u"(-%1)"},
    {{}, kTextColumnEqualsLiteral, "ss", kBoolean, call<equalsLiteral>, u"(RF_RightTrim(%1) == RF_RightTrim(%2))"},

    {u"in", 333, "mm", kBoolean, isIn<RFNumeric>, u"RF_In(%1%*)"},
    {u"in", 249, "NN", kBoolean, isIn<RFNumeric>, u"RF_In(%1%*)"},
    {u"in", 251, "ss", kBoolean, isIn<std::u16string_view>, u"RF_In(%1%*)"},
    {u"in", 252, "dd", kBoolean, isIn<RFWithDate>, u"RF_InByFunc(%1, RF_DatetimeCompare%*)"},
    {u"in", 253, "tt", kBoolean, isIn<RFWithTime>, u"RF_InByFunc(%1, RF_TimeCompare%*)"},
    {u"between", 334, "mmm", kBoolean, call<isBetween<RFNumeric>>, u"RF_Between(%1,%2,%3)"},
    {u"between", 254, "NNN", kBoolean, call<isBetween<RFNumeric>>, u"RF_Between(%1,%2,%3)"},
    {u"between", 255, "sss", kBoolean, call<isBetween<std::u16string_view>>, u"RF_Between(%1,%2,%3)"},
    {u"between", 256, "ddd", kBoolean, call<isBetween<RFWithDate>>, u"RF_BetweenByFunc(%1,%2,%3, RF_DatetimeCompare)"},
    {u"between", 257, "ttt", kBoolean, call<isBetween<RFWithTime>>, u"RF_BetweenByFunc(%1,%2,%3, RF_TimeCompare)"},
    {u"MATCH", 146, "ss", kBoolean, match, ofLevel4(u"RF_ConvertMatch(%2).test(%1)"), u"match( s, s )", kPlain,
     prepareMatch},
    {u"like", kLike, "ss|s", kBoolean, like, ofLevel4(u"RF_ConvertLike(%2[,%3]).test(%1)"), {}, kPlain, prepareLike},
};

} // namespace

// The lookup table reads this section first and keeps pointers to its rows, so they must be
// static.
std::span<const RFExprOperation> rfOperators() {
    return kOperators;
}
