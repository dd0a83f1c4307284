/*
 * Works out a length for the result of an expression without evaluating it. Types other than text
 * have fixed lengths. Texts are followed through their operands: lengthOfText deals with literals,
 * columns, joined texts, totals and choices, and finds the rule for a function by name. Each
 * recursion passes through lengthOf, which limits every text on the way.
 */
#include "rf/engine/expr/result_length.h"

#include "rf/engine/expr/functions/operations.h"
#include "rf/engine/rows/store/column_table.h"

#include <algorithm>
#include <numeric>

using namespace rfexpr;

namespace {

constexpr int64_t kLongest = 32000;
constexpr int64_t kUnknown = 255; // for texts whose length depends on the rows
constexpr int64_t kLongestDayName = 10;

enum class Rule : uint8_t {
    asFirst,  // like the first operand
    count,    // a literal operand gives the length
    copies,   // so many times the first operand
    replaced, // the text and what comes into it
    dayName,
};

// Operands count from 0: MID has 2 because its third operand gives the length.
struct NamedRule {
    std::u16string_view function;
    Rule rule;
    size_t operand = 0; // the one that counts
};

constexpr NamedRule kRules[] = {
    {u"CHAR", Rule::asFirst},     {u"CHARA", Rule::asFirst},    {u"LOWER", Rule::asFirst},
    {u"UPPER", Rule::asFirst},    {u"LEFTTRIM", Rule::asFirst}, {u"RIGHTTRIM", Rule::asFirst},
    {u"TRIM", Rule::asFirst},     {u"DESCRIBE", Rule::asFirst}, {u"WORDCAP", Rule::asFirst},
    {u"STRIPRTF", Rule::asFirst}, {u"LEFT", Rule::count, 1},    {u"LEFTA", Rule::count, 1},
    {u"RIGHT", Rule::count, 1},   {u"RIGHTA", Rule::count, 1},  {u"MID", Rule::count, 2},
    {u"MIDA", Rule::count, 2},    {u"SPACE", Rule::count},      {u"FILL", Rule::copies, 1},
    {u"FILLA", Rule::copies, 1},  {u"REPLACE", Rule::replaced}, {u"REPLACEA", Rule::replaced},
    {u"DAYNAME", Rule::dayName},
};

int64_t lengthOf(const RFExprNode& node, const RFColumnTable& table);

// Only a plain literal counts, since anything calculated may differ by row. A missing operand
// gives no count either.
std::optional<int64_t> literalCount(const RFExprNode& node, size_t operand) {
    if (operand >= node.operands.size())
        return std::nullopt;
    const RFExprNode& count = *node.operands[operand];
    const int token = count.operation->token;
    if (token != kNumberLiteral && token != kDecimalLiteral)
        return std::nullopt;
    // Limited before the cast, so that a huge number still fits: 50000 becomes 32000, and a
    // negative one 0.
    return int64_t(std::clamp<double>(count.literal.asNumber(), 0, kLongest));
}

// Operands are taken by position without a check, so a function in kRules must have those its rule
// reads: one for asFirst, four for replaced.
int64_t lengthByRule(const RFExprNode& node, const NamedRule& rule, const RFColumnTable& table) {
    const auto operand = [&](size_t index) { return lengthOf(*node.operands[index], table); };
    const std::optional<int64_t> count = literalCount(node, rule.operand);
    switch (rule.rule) {
    case Rule::asFirst:
        return operand(0);
    case Rule::count:
        // The text itself isn't measured: LEFT with a literal 10 gives 10 even for a text of 3,
        // and with a column as the count 255.
        return count.value_or(kUnknown);
    case Rule::copies:
        // A first operand of length 2 and a count of 10 give 20. Both factors are at most 32000,
        // so the product can't overflow.
        return count ? operand(0) * *count : kUnknown;
    case Rule::replaced:
        // What is taken out isn't subtracted: a text of 5 and a replacement of 3 give 8, however
        // much is replaced.
        return operand(0) + operand(3);
    case Rule::dayName:
        return kLongestDayName;
    }
    return kUnknown;
}

// The length of a column includes the terminator. That of a column without a limit is unknown.
int64_t lengthOfColumn(int number, const RFColumnTable& table) {
    // A number that is no column of the table is treated like a column without a limit.
    const uint32_t length = table.isColumn(number) ? table.columns[size_t(number)].length : 0;
    return length > 1 ? length : kUnknown;
}

int64_t lengthOfText(const RFExprNode& node, const RFColumnTable& table) {
    const RFExprOperation& operation = *node.operation;
    switch (operation.token) {
    case kTextLiteral:
        return int64_t(node.text.size());
    case kTextColumn:
        return lengthOfColumn(node.number, table);
    case kConcatenate:
        return std::accumulate(node.operands.begin(), node.operands.end(), int64_t(0),
                               [&](int64_t sum, const auto& part) { return sum + lengthOf(*part, table); });
    }
    // A total of texts is as long as its argument may be; without an argument nothing is known.
    if (node.aggregate)
        return node.aggregate->argument ? lengthOf(*node.aggregate->argument, table) : kUnknown;
    // Operand 0 is the condition. The longer branch counts, so 'yes' and 'no' give 3.
    if (operation.syntax == RFExprSyntax::choice)
        return std::max(lengthOf(*node.operands[1], table), lengthOf(*node.operands[2], table));
    const auto rule = std::ranges::find(kRules, operation.name, &NamedRule::function);
    // Functions without a rule get the length for unknown texts.
    return rule != std::end(kRules) ? lengthByRule(node, *rule, table) : kUnknown;
}

int64_t lengthOf(const RFExprNode& node, const RFColumnTable& table) {
    switch (node.type) {
    case RFExprType::boolean:
        return 6;
    case RFExprType::number:
        return 8;
    case RFExprType::time:
    case RFExprType::date:
        return 12;
    case RFExprType::decimal:
        return 16;
    case RFExprType::text:
        // Joined texts and copies may exceed the limit; they are cut back here, before an
        // enclosing expression adds them up.
        return std::min(lengthOfText(node, table), kLongest);
    default:
        return kUnknown;
    }
}

} // namespace

int rfExprResultLength(const RFExprNode& tree, const RFColumnTable& table) {
    return int(lengthOf(tree, table));
}

// A constant has no tree, so the length of its default as text counts, under the same limit.
int rfExprResultLength(const RFPropertyExpr& field, const RFColumnTable& table) {
    return field.tree ? rfExprResultLength(*field.tree, table)
                      : int(std::min(int64_t(field.fallback.view().asText().size()), kLongest));
}
