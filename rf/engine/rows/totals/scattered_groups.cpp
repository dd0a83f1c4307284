/*
 * Looks for group values that come back after other groups and logs a warning with a sort that
 * would bring them together. rfScatteredGroupsMayCome sets a flag, and the next
 * rfTellScatteredGroups takes it and checks each level that has totals and was not told before.
 * The flag belongs to the instance, the levels already told to its nested owner.
 */
#include "rf/engine/rows/totals/scattered_groups.h"

#include "rf/engine/definition/bands/group.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/totals/totals.h"
#include "runtime/log.h"
#include "runtime/text/guess.h"
#include "runtime/text/text.h"

#include <set>
#include <unordered_set>
#include <utility>

namespace {

struct Due {
    bool isDue = false;
};

// Kept with rfNestedOwner, so that nested reports with the same owner share one warning for a
// level.
struct Told {
    std::set<size_t> levels;
};

// The expressions that make the groups down to a level, the outermost first.
std::vector<const RFPropertyExpr*> breaksDownTo(const RFRowframe& report, size_t level) {
    std::vector<const RFPropertyExpr*> breaks;
    for (size_t outer = 0; outer <= level; ++outer)
        for (const RFProperty& expression : report.groups[outer]->breaks)
            if (expression && expression->tree)
                breaks.push_back(expression.get());
    return breaks;
}

// As people see them; empty when every group has values of its own.
std::u16string valuesThatComeBack(RFInstance& instance, size_t level) {
    // Outer levels belong to the comparison: city x in country A and again in country B is no
    // return.
    const std::vector<const RFPropertyExpr*> breaks = breaksDownTo(*instance.report, level);
    const RFRowPass pass(*instance.columns);
    RFExprEvaluator evaluator({instance, *instance.columns});
    std::unordered_set<std::u16string> known;
    for (int group = 0; group < instance.totals->groupCount(int(level)); ++group) {
        // The first row stands for its group, since the break values are the same in all its rows.
        evaluator.moveTo(instance.totals->group(int(level), group).first);
        std::u16string values;
        for (const RFPropertyExpr* expression : breaks) {
            const RFValueView value = evaluator.value(*expression->tree);
            values += (values.empty() ? u"" : u", ") + (value.isNull() ? u"nothing" : ShrNamed(value.asText()));
        }
        // For groups A, B, A the third insert fails and A is returned.
        if (!known.insert(values).second)
            return values;
    }
    return {};
}

// Country and city as sources give "country a, city a".
std::u16string orderBy(const std::vector<const RFPropertyExpr*>& breaks) {
    std::u16string order;
    for (const RFPropertyExpr* expression : breaks)
        order += (order.empty() ? u"" : u", ") + expression->source + u" a";
    return order;
}

} // namespace

void rfScatteredGroupsMayCome(RFInstance& instance) {
    instance.states.of<Due>().isDue = !instance.report->groups.empty();
}

void rfTellScatteredGroups(RFInstance& instance) {
    Due* const due = instance.states.find<Due>();
    // The flag is lowered before the check, so later layouts skip it until the next retrieve.
    if (!due || !std::exchange(due->isDue, false))
        return;
    const auto& totals = instance.columns->aggregates.groups;
    std::set<size_t>& told = rfNestedOwner(instance).states.of<Told>().levels;
    for (size_t level = 0; level < instance.report->groups.size() && level < totals.size(); ++level) {
        // A level without totals has nothing that a split group could falsify.
        if (totals[level].empty() || told.contains(level))
            continue;
        const std::u16string values = valuesThatComeBack(instance, level);
        if (values.empty())
            continue;
        told.insert(level);
        ShrLog(ShrLogSeverity::warning, u"The rows of group " + ShrIntegerText(int64_t(level) + 1) +
                                            u" do not stand together: " + values +
                                            u" comes back later, and each part has a total of its own. Sort the table: "
                                            u"sort=" +
                                            ShrNamed(orderBy(breaksDownTo(*instance.report, level))));
    }
}
