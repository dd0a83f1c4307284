// Totals across the generated columns of one row of a crosstab. In other reports no column belongs to them.
#include "rf/engine/expr/functions/operations.h"

#include "rf/engine/expr/context.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/column_table.h"

using namespace rfexpr;

namespace {

bool isLess(double a, double b) {
    return a < b;
}
bool isLess(const RFDecimal& a, const RFDecimal& b) {
    return RFDecimal::compare(a, b) < 0;
}

template <typename Value>
struct Totals {
    Value sum = {};
    int count = 0;
    Value lowest = nullOf<Value>();
    Value highest = nullOf<Value>();

    void add(const Value& value) {
        sum = sum + value;
        lowest = count == 0 || isLess(value, lowest) ? value : lowest;
        highest = count == 0 || isLess(highest, value) ? value : highest;
        ++count;
    }
};

template <typename Value>
Value sum(const Totals<Value>& totals) {
    return totals.sum;
}
template <typename Value>
Value lowest(const Totals<Value>& totals) {
    return totals.lowest;
}
template <typename Value>
Value highest(const Totals<Value>& totals) {
    return totals.highest;
}
double count(const Totals<double>& totals) {
    return totals.count;
}
double average(const Totals<double>& totals) {
    return totals.count == 0 ? kNullNumber : totals.sum / totals.count;
}
RFDecimal averageDecimal(const Totals<RFDecimal>& totals) {
    return totals.count == 0 ? RFDecimal::null() : totals.sum / RFDecimal::fromInteger(totals.count);
}

// The long form names a value of the crosstab's dimension at a level, and only columns of that value count.
bool belongs(const RFExprNode& node, const RFExprContext& names, int column) {
    bool isLongForm = !node.operation->operands.empty();
    return isLongForm ? names.isGeneratedColumn(column, node.number, node.level, node.text)
                      : names.isGeneratedColumn(column, node.number);
}

template <typename Value, Value (*Answer)(const Totals<Value>&)>
Value across(const RFExprNode& node, RFExprEvaluator& e) {
    const RFRow* row = e.rowAt(0);
    const RFExprContext* names = e.context.instance.names.get();
    if (!row || !names)
        return nullOf<Value>();
    Totals<Value> totals;
    const std::vector<RFValueType>& types = e.context.table.rows().columns();
    for (int column = 1; column < int(types.size()); ++column) {
        RFValueType type = types[size_t(column)];
        bool isAccepted = std::is_same_v<Value, double> ? rfIsNumeric(type) : type == RFValueType::decimal;
        if (!isAccepted || row->item(column).isNull() || !belongs(node, *names, column))
            continue;
        RFValueView item = row->item(column).view(type);
        if constexpr (std::is_same_v<Value, double>)
            totals.add(item.asNumber());
        else
            totals.add(item.decimal);
    }
    return Answer(totals);
}

constexpr auto kCrosstab = RFExprSyntax::crosstab;

constexpr RFExprOperation kCrosstabFunctions[] = {
    {u"CROSSTABSUM", 191, "", kNumber, across<double, sum>, kCrosstab},
    {u"CROSSTABSUM", 228, "NNs", kNumber, across<double, sum>, kCrosstab},
    {u"CROSSTABAVG", 192, "", kNumber, across<double, average>, kCrosstab},
    {u"CROSSTABAVG", 229, "NNs", kNumber, across<double, average>, kCrosstab},
    {u"CROSSTABCOUNT", 193, "", kNumber, across<double, count>, kCrosstab},
    {u"CROSSTABCOUNT", 230, "NNs", kNumber, across<double, count>, kCrosstab},
    {u"CROSSTABMIN", 194, "", kNumber, across<double, lowest>, kCrosstab},
    {u"CROSSTABMIN", 231, "NNs", kNumber, across<double, lowest>, kCrosstab},
    {u"CROSSTABMAX", 198, "", kNumber, across<double, highest>, kCrosstab},
    {u"CROSSTABMAX", 235, "NNs", kNumber, across<double, highest>, kCrosstab},
    {u"CROSSTABSUMDEC", 313, "", kDecimal, across<RFDecimal, sum>, kCrosstab},
    {u"CROSSTABSUMDEC", 327, "NNs", kDecimal, across<RFDecimal, sum>, kCrosstab},
    {u"CROSSTABAVGDEC", 314, "", kDecimal, across<RFDecimal, averageDecimal>, kCrosstab},
    {u"CROSSTABAVGDEC", 328, "NNs", kDecimal, across<RFDecimal, averageDecimal>, kCrosstab},
    {u"CROSSTABMINDEC", 312, "", kDecimal, across<RFDecimal, lowest>, kCrosstab},
    {u"CROSSTABMINDEC", 329, "NNs", kDecimal, across<RFDecimal, lowest>, kCrosstab},
    {u"CROSSTABMAXDEC", 311, "", kDecimal, across<RFDecimal, highest>, kCrosstab},
    {u"CROSSTABMAXDEC", 330, "NNs", kDecimal, across<RFDecimal, highest>, kCrosstab},
};

} // namespace

std::span<const RFExprOperation> rfCrosstabFunctions() {
    return kCrosstabFunctions;
}
