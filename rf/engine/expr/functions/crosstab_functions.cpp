// Totals across the generated columns of one row of a crosstab. In other reports no column belongs to them.
#include "rf/engine/expr/functions/operations.h"

#include "rf/engine/expr/context.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/column_table.h"

using namespace rfexpr;

namespace {

// Gathers all that the answers need in one pass. After adding 4 and then 2, sum is 6, lowest 2,
// highest 4 and count 2. When nothing was added, sum is zero, but lowest and highest are still at
// their defaults.
struct Totals {
    RFNumeric sum = RFNumeric::ofInteger(0), lowest, highest;
    int count = 0;

    void add(const RFNumeric& value) {
        sum = sum + value;
        lowest = count == 0 || RFNumeric::compare(value, lowest) < 0 ? value : lowest;
        highest = count == 0 || RFNumeric::compare(highest, value) < 0 ? value : highest;
        // Must come last: the lines above recognise the first value by a count of zero, and take
        // it as lowest and highest without comparing.
        ++count;
    }
};

RFNumeric sum(const Totals& totals) {
    return totals.sum;
}
RFNumeric lowest(const Totals& totals) {
    return totals.lowest;
}
RFNumeric highest(const Totals& totals) {
    return totals.highest;
}
RFNumeric count(const Totals& totals) {
    return RFNumeric::ofInteger(totals.count);
}
RFNumeric average(const Totals& totals) {
    return totals.sum / count(totals); // of none is null
}

// The long form names a value of the crosstab's dimension at a level, and only columns of that value count.
bool belongs(const RFExprNode& node, const RFExprContext& names, int column) {
    // The operation tells the forms apart: rows with the operand code "NNs" are the long form,
    // rows with "" the short one. Level and text are used for the long form only.
    bool isLongForm = !node.operation->operands.empty();
    return isLongForm ? names.isGeneratedColumn(column, node.number, node.level, node.text)
                      : names.isGeneratedColumn(column, node.number);
}

// The scan is the same for each function, and the template argument picks the answer from its
// totals.
template <RFNumeric (*Answer)(const Totals&)>
RFNumeric across(const RFExprNode& node, RFExprEvaluator& e) {
    const RFRow* row = e.rowAt(0);
    const RFExprContext* names = e.context.instance.names.get();
    // Without a row, or without names to tell which columns were generated, the answer is null and
    // not zero.
    if (!row || !names)
        return {};
    Totals totals;
    const std::vector<RFValueType>& types = e.context.table.rows().columns();
    for (int column = 1; column < int(types.size()); ++column) {
        RFValueType type = types[size_t(column)];
        // Functions with a number as result take columns of any numeric type; the others, with
        // names ending in DEC, take decimal columns alone.
        bool isAccepted = node.type == kNumber ? rfIsNumeric(type) : type == RFValueType::decimal;
        // Nulls are left out of the count as well as the sum: 2, null and 4 average to 3, because
        // 6 is divided by 2. The column's name is looked at last, after the cheaper tests.
        if (!isAccepted || row->item(column).isNull() || !belongs(node, *names, column))
            continue;
        totals.add(RFNumeric::of(row->item(column).view(type)));
    }
    // If no column qualified, a sum or a count is zero while an average is null.
    return Answer(totals);
}

constexpr auto kCrosstab = RFExprSyntax::crosstab;

// Each function has a short and a long row with separate tokens, and only the short one carries a
// template. CROSSTABSUM and CROSSTABSUMDEC run the same code; their result type alone decides
// which columns they add up.
constexpr RFExprOperation kCrosstabFunctions[] = {
    {u"CROSSTABSUM", 191, "", kNumber, across<sum>, kByServer, u"crosstabsum( 1 )", kCrosstab},
    {u"CROSSTABSUM", 228, "NNs", kNumber, across<sum>, kByServer, {}, kCrosstab},
    {u"CROSSTABAVG", 192, "", kNumber, across<average>, kByServer, u"crosstabavg( 1 )", kCrosstab},
    {u"CROSSTABAVG", 229, "NNs", kNumber, across<average>, kByServer, {}, kCrosstab},
    {u"CROSSTABCOUNT", 193, "", kNumber, across<count>, kByServer, u"crosstabcount( 1 )", kCrosstab},
    {u"CROSSTABCOUNT", 230, "NNs", kNumber, across<count>, kByServer, {}, kCrosstab},
    {u"CROSSTABMIN", 194, "", kNumber, across<lowest>, kByServer, u"crosstabmin( 1 )", kCrosstab},
    {u"CROSSTABMIN", 231, "NNs", kNumber, across<lowest>, kByServer, {}, kCrosstab},
    {u"CROSSTABMAX", 198, "", kNumber, across<highest>, kByServer, u"crosstabmax( 1 )", kCrosstab},
    {u"CROSSTABMAX", 235, "NNs", kNumber, across<highest>, kByServer, {}, kCrosstab},
    {u"CROSSTABSUMDEC", 313, "", kDecimal, across<sum>, kByServer, u"crosstabsumdec( 1 )", kCrosstab},
    {u"CROSSTABSUMDEC", 327, "NNs", kDecimal, across<sum>, kByServer, {}, kCrosstab},
    {u"CROSSTABAVGDEC", 314, "", kDecimal, across<average>, kByServer, u"crosstabavgdec( 1 )", kCrosstab},
    {u"CROSSTABAVGDEC", 328, "NNs", kDecimal, across<average>, kByServer, {}, kCrosstab},
    {u"CROSSTABMINDEC", 312, "", kDecimal, across<lowest>, kByServer, u"crosstabmindec( 1 )", kCrosstab},
    {u"CROSSTABMINDEC", 329, "NNs", kDecimal, across<lowest>, kByServer, {}, kCrosstab},
    {u"CROSSTABMAXDEC", 311, "", kDecimal, across<highest>, kByServer, u"crosstabmaxdec( 1 )", kCrosstab},
    {u"CROSSTABMAXDEC", 330, "NNs", kDecimal, across<highest>, kByServer, {}, kCrosstab},
};

} // namespace

std::span<const RFExprOperation> rfCrosstabFunctions() {
    return kCrosstabFunctions;
}
