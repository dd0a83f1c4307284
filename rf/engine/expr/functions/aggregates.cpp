// Totals in expressions. Their values come from the lists that they are entered in when an expression is bound.
#include "rf/engine/expr/functions/operations.h"

using namespace rfexpr;

namespace {

// Nothing is added up here: the node's aggregate is looked up in the context and its value
// converted. The node must have its aggregate by then, because the pointer is followed without a
// test.
double numberTotal(const RFExprNode& node, RFExprEvaluator& e) {
    return rfAggregateValue(e.context, *node.aggregate).asNumber();
}

// Gives null text for a null total and also for one whose value is not text.
std::u16string_view textTotal(const RFExprNode& node, RFExprEvaluator& e) {
    RFValueView value = rfAggregateValue(e.context, *node.aggregate);
    if (value.isNull() || !rfIsText(value.type))
        return kNullText;
    // An empty total stays an empty text and does not become kNullText, so that it can be told
    // from null. Other texts are copied into the evaluator's texts, so the result does not depend
    // on where the total keeps its own.
    return value.text.empty() ? u"" : e.texts.copy(value.text);
}

// Serves the date rows and the time rows alike. An empty RFDateTime stands for null, and is also
// the answer when the total holds another type.
RFDateTime dateTotal(const RFExprNode& node, RFExprEvaluator& e) {
    RFValueView value = rfAggregateValue(e.context, *node.aggregate);
    return !value.isNull() && rfIsDateTime(value.type) ? value.dateTime : RFDateTime();
}

// A decimal total that was never computed is zero.
RFDecimal decimalTotal(const RFExprNode& node, RFExprEvaluator& e) {
    // Only the type none is turned into zero; a value of another type goes through asDecimal()
    // even when it is null.
    RFValueView value = rfAggregateValue(e.context, *node.aggregate);
    return value.type == RFValueType::none ? RFDecimal() : value.asDecimal();
}

constexpr auto kAggregate = RFExprSyntax::aggregate;

// Rows with the same name are overloads that differ in their operand code: SUM is 300 with "m" and
// gives a decimal, but 53 with "N" and gives a number. COUNT gives a number for texts, dates and
// times too, whereas FIRST, LAST, MAX, MIN, LARGE and SMALL keep the type of their operand. CUMSUM
// and CUMULATIVESUM are two names for the same tokens. Rows with {} in place of a function have
// nothing to evaluate them, and their syntax is one other than kAggregate.
constexpr RFExprOperation kAggregates[] = {
    {u"SUM", 300, "m", kDecimal, decimalTotal, kAggregate},
    {u"SUM", 53, "N", kNumber, numberTotal, kAggregate},
    {u"AVG", 302, "m", kDecimal, decimalTotal, kAggregate},
    {u"AVG", 54, "N", kNumber, numberTotal, kAggregate},
    {u"CUMSUM", 303, "m", kDecimal, decimalTotal, kAggregate},
    {u"CUMSUM", 59, "N", kNumber, numberTotal, kAggregate},
    {u"CUMULATIVESUM", 303, "m", kDecimal, decimalTotal, kAggregate},
    {u"CUMULATIVESUM", 59, "N", kNumber, numberTotal, kAggregate},
    {u"STDEV", 171, "N", kNumber, numberTotal, kAggregate},
    {u"STDEVP", 172, "N", kNumber, numberTotal, kAggregate},
    {u"VAR", 306, "m", kDecimal, decimalTotal, kAggregate},
    {u"VAR", 173, "N", kNumber, numberTotal, kAggregate},
    {u"VARP", 307, "m", kDecimal, decimalTotal, kAggregate},
    {u"VARP", 174, "N", kNumber, numberTotal, kAggregate},
    {u"MEDIAN", 309, "m", kDecimal, decimalTotal, kAggregate},
    {u"MEDIAN", 217, "N", kNumber, numberTotal, kAggregate},
    {u"MODE", 308, "m", kDecimal, decimalTotal, kAggregate},
    {u"MODE", 218, "N", kNumber, numberTotal, kAggregate},
    {u"COUNT", 325, "m", kDecimal, decimalTotal, kAggregate},
    {u"COUNT", 56, "s", kNumber, numberTotal, kAggregate},
    {u"COUNT", 57, "d", kNumber, numberTotal, kAggregate},
    {u"COUNT", 58, "t", kNumber, numberTotal, kAggregate},
    {u"COUNT", 55, "x", kNumber, numberTotal, kAggregate},
    {u"FIRST", 326, "m", kDecimal, decimalTotal, kAggregate},
    {u"FIRST", 72, "s", kText, textTotal, kAggregate},
    {u"FIRST", 73, "d", kDate, dateTotal, kAggregate},
    {u"FIRST", 74, "t", kTime, dateTotal, kAggregate},
    {u"FIRST", 71, "x", kNumber, numberTotal, kAggregate},
    {u"LAST", 320, "m", kDecimal, decimalTotal, kAggregate},
    {u"LAST", 76, "s", kText, textTotal, kAggregate},
    {u"LAST", 77, "d", kDate, dateTotal, kAggregate},
    {u"LAST", 78, "t", kTime, dateTotal, kAggregate},
    {u"LAST", 75, "x", kNumber, numberTotal, kAggregate},
    {u"MAX", 315, "m", kDecimal, decimalTotal, kAggregate},
    {u"MAX", 84, "s", kText, textTotal, kAggregate},
    {u"MAX", 85, "d", kDate, dateTotal, kAggregate},
    {u"MAX", 86, "t", kTime, dateTotal, kAggregate},
    {u"MAX", 83, "x", kNumber, numberTotal, kAggregate},
    {u"MIN", 316, "m", kDecimal, decimalTotal, kAggregate},
    {u"MIN", 88, "s", kText, textTotal, kAggregate},
    {u"MIN", 89, "d", kDate, dateTotal, kAggregate},
    {u"MIN", 90, "t", kTime, dateTotal, kAggregate},
    {u"MIN", 87, "x", kNumber, numberTotal, kAggregate},
    {u"LARGE", 319, "m", kDecimal, decimalTotal, kAggregate},
    {u"LARGE", 210, "s", kText, textTotal, kAggregate},
    {u"LARGE", 211, "d", kDate, dateTotal, kAggregate},
    {u"LARGE", 212, "t", kTime, dateTotal, kAggregate},
    {u"LARGE", 209, "x", kNumber, numberTotal, kAggregate},
    {u"SMALL", 321, "m", kDecimal, decimalTotal, kAggregate},
    {u"SMALL", 214, "s", kText, textTotal, kAggregate},
    {u"SMALL", 215, "d", kDate, dateTotal, kAggregate},
    {u"SMALL", 216, "t", kTime, dateTotal, kAggregate},
    {u"SMALL", 213, "x", kNumber, numberTotal, kAggregate},
    {u"PERCENT", 52, "N", kNumber, {}, RFExprSyntax::share},
    {u"CUMPCT", 62, "N", kNumber, {}, RFExprSyntax::runningShare},
    {u"CUMULATIVEPERCENT", 62, "N", kNumber, {}, RFExprSyntax::runningShare},
    {u"CUMAVG", 61, "", kNumber, {}, RFExprSyntax::refused},
    {u"CUMCOUNT", 60, "", kNumber, {}, RFExprSyntax::refused},
    {u"CUMMAX", 63, "", kNumber, {}, RFExprSyntax::refused},
    {u"CUMMIN", 67, "", kNumber, {}, RFExprSyntax::refused},
    {u"CUMULATIVEAVG", 61, "", kNumber, {}, RFExprSyntax::refused},
    {u"CUMULATIVECOUNT", 60, "", kNumber, {}, RFExprSyntax::refused},
    {u"CUMULATIVEMAX", 63, "", kNumber, {}, RFExprSyntax::refused},
    {u"CUMULATIVEMIN", 67, "", kNumber, {}, RFExprSyntax::refused},
    {u"PREVIOUS", 79, "", kNumber, {}, RFExprSyntax::refused},
};

} // namespace

// The span refers to a constant table, so it and pointers to its rows stay valid as long as the
// program runs.
std::span<const RFExprOperation> rfAggregates() {
    return kAggregates;
}

// The kind is found by name and not by token, so the overloads of a function share one entry:
// tokens 300 and 53 both give sum.
RFAggregateKind rfExprAggregateKind(const RFExprOperation& operation) {
    // A new aggregate needs an entry here as well as its rows in kAggregates. Without one it would
    // silently be computed as a sum.
    static constexpr std::pair<std::u16string_view, RFAggregateKind> kKinds[] = {
        {u"SUM", RFAggregateKind::sum},
        {u"AVG", RFAggregateKind::average},
        {u"COUNT", RFAggregateKind::count},
        {u"FIRST", RFAggregateKind::first},
        {u"LAST", RFAggregateKind::last},
        {u"MAX", RFAggregateKind::maximum},
        {u"MIN", RFAggregateKind::minimum},
        {u"LARGE", RFAggregateKind::large},
        {u"SMALL", RFAggregateKind::small},
        {u"MEDIAN", RFAggregateKind::median},
        {u"MODE", RFAggregateKind::mode},
        {u"STDEV", RFAggregateKind::deviation},
        {u"STDEVP", RFAggregateKind::deviationOfAll},
        {u"VAR", RFAggregateKind::variance},
        {u"VARP", RFAggregateKind::varianceOfAll},
        {u"CUMSUM", RFAggregateKind::runningSum},
        {u"CUMULATIVESUM", RFAggregateKind::runningSum},
    };
    // Whole names are compared, in the upper case of the table, so STDEV is not taken for STDEVP,
    // nor VAR for VARP.
    for (auto [name, kind] : kKinds)
        if (name == operation.name)
            return kind;
    // Names without an entry end here, among them PERCENT, CUMPCT and CUMULATIVEPERCENT, which
    // therefore get the kind sum.
    return RFAggregateKind::sum;
}
