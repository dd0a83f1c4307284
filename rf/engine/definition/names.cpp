/*
 * Answers what an expression asks about columns, computed fields, groups and generated columns
 * from the current state of the instance. If the columns, the report or the derivation are absent,
 * the answers are 0, null or false, so a lookup that finds nothing is an ordinary result.
 */
#include "rf/engine/definition/names.h"

#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/report/above/derivation.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"

// The name of an object that shows a column means that column, unless another column has the name. Calculated columns
// do not count: they become computed fields once the definition has been read.
int RFReportNames::columnNumber(std::u16string_view name) const {
    if (!instance.columns)
        return 0;
    // The column's own name wins; objects are searched only when this gives 0.
    int number = RFExprContext::columnNumber(name);
    const RFGob* const object = number == 0 && instance.report ? instance.report->FindObjectByName(name) : nullptr;
    if (object && object->kind == RFObjectKind::column)
        number = static_cast<const RFColumnGob*>(object)->column;
    // The number may come from an object, so isColumn has to approve it before it serves as an
    // index. A calculated column gives 0, as an unknown name does.
    return instance.columns->isColumn(number) && !instance.columns->columns[size_t(number)].compute ? number : 0;
}

const RFPropertyExpr* RFReportNames::computedField(std::u16string_view name) const {
    const RFGob* object = instance.report ? instance.report->FindObjectByName(name) : nullptr;
    if (!object || object->kind != RFObjectKind::compute)
        return nullptr;
    const RFProperty& expression = static_cast<const RFComputeGob*>(object)->expression;
    // Null covers a missing expression as well as a deferred one.
    return expression && !expression->deferred ? expression.get() : nullptr;
}

int RFReportNames::groupCount() const {
    return instance.report ? int(instance.report->groups.size()) : 0;
}

bool RFReportNames::isGeneratedColumn(int column, int value) const {
    const RFDerivation* derivation = rfDerivationOf(instance);
    return derivation && derivation->IsDerivedColumn(column, value);
}

bool RFReportNames::isGeneratedColumn(int column, int value, int level, std::u16string_view text) const {
    const RFDerivation* derivation = rfDerivationOf(instance);
    return derivation && derivation->MatchDerivedColumn(column, value, level, text);
}
