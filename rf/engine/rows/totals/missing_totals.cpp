/*
 * Warns about computed fields in the summary that combine several columns without a total, so that
 * they show the value of one row. The tree of a field is checked first; then it is evaluated at
 * the first and the last row, and only a difference is told.
 */
#include "rf/engine/rows/totals/missing_totals.h"

#include "rf/engine/definition/doubts.h"
#include "rf/engine/definition/mistakes.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/expr/node.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/text/characters.h"
#include "runtime/text/guess.h"

#include <algorithm>
#include <set>

namespace {

// Such as "quantity * price". What has a total, or names another field, may be one.
bool isOfOneRow(const RFExprNode& tree) {
    const RFExprReferences found = rfExprCollectReferences(tree);
    const bool isNumber = tree.type == RFExprType::number || tree.type == RFExprType::decimal;
    // The set removes repeats, so "price * price" counts as one column and is passed over. A
    // function whose name begins with a letter also rules the expression out, while operators such
    // as * do not.
    return isNumber && std::set(found.columns.begin(), found.columns.end()).size() > 1 && !found.hasAggregate &&
           !found.readsOtherRows && found.computedFields.empty() && found.userFunctions.empty() &&
           std::ranges::none_of(found.functions, [](std::u16string_view name) { return ShrIsAlphabetic(name[0]); });
}

} // namespace

void rfTellMissingTotals(RFInstance& instance) {
    const int last = instance.columns->primary.rowCount() - 1;
    // With fewer than two rows there is nothing to compare.
    if (last < 1)
        return;
    const RFRowPass pass(*instance.columns);
    RFExprEvaluator evaluator({instance, *instance.columns});
    for (const auto& object : instance.report->summary->objects) {
        const RFProperty* const expression = object->kind == RFObjectKind::compute && !rfIsHiddenByDesign(*object)
                                                 ? &static_cast<const RFComputeGob&>(*object).expression
                                                 : nullptr;
        if (!expression || !*expression || !(*expression)->tree || !isOfOneRow(*(*expression)->tree))
            continue;
        evaluator.moveTo(0);
        const RFValue first = evaluator.value(*(*expression)->tree);
        evaluator.moveTo(last);
        // With 2 * 5 in the first row and 3 * 4 in the last, 10 differs from 12 and the doubt is
        // told; equal values stay silent.
        if (rfCompareValues(first, evaluator.value(*(*expression)->tree)) != 0)
            rfTellDoubt(rfNestedOwner(instance), rfNameForAuthors(instance, *object) + u": expression=" +
                                                     ShrNamed((*expression)->source) +
                                                     u" is that of a single row here. Write " +
                                                     ShrNamed(u"sum(" + (*expression)->source + u" for all)") + u".");
    }
}
