/*
 * Turns a sort order as people type it into keys by which the rows and the groups can be sorted.
 * rfOrderForPeople leads through it: headings become names of columns, the keys are read,
 * orderGroups moves totals into the sort of the groups, and the remaining keys are written behind
 * the breaks of the groups. It thus changes the groups of the report besides returning the order
 * of the rows. The smaller functions also answer by which keys the rows are sorted now.
 */
#include "rf/output/bands/people_order.h"

#include "rf/engine/definition/bands/group.h"
#include "rf/engine/expr/node.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/remaining_rows.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/engine/rows/totals/aggregate_kinds.h"
#include "rf/engine/rows/totals/group_order.h"
#include "rf/output/bands/reading.h"
#include "rf/output/saveas/stored_data.h"
#include "runtime/database/select/sql_text.h"
#include "runtime/log.h"
#include "runtime/text/folding.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

// The name of a column wins at once, even over a heading that was found before. Next comes the
// first column with this saved name or heading, and last the function alone, but only if one
// column uses it: with two sums, "sum" finds nothing.
const std::u16string* nameOfColumn(const RFRowframe& report, std::u16string_view called) {
    const RFColumnTable& table = *report.rowOwner().instance.columns;
    std::vector<const std::u16string*> shown, ofFunction; // "sum(amount)" for "sum"
    for (int number = 1; number < table.count(); ++number) {
        const RFColumnDef& column = table.columns[size_t(number)];
        const std::u16string saved = rfSavedName(column, number);
        if (ShrEqualsIgnoringCase(column.name, called))
            return &column.name;
        if (shrIsSameText(saved, called) || shrIsSameText(rfPrintedHeading(report, column.name, nullptr), called))
            shown.push_back(&column.name);
        else if (shrIsSameText(ShrSqlFunctionOf(saved), called))
            ofFunction.push_back(&column.name);
    }
    return !shown.empty() ? shown[0] : ofFunction.size() == 1 ? ofFunction[0] : nullptr;
}

// People may call a column as its heading and files do: "incl. VAT d, count(*)". A text in quotes is such a name, too:
// as a value it would be the same for all rows, and sort nothing.
std::u16string withNamesOfColumns(const RFRowframe& report, std::u16string_view text) {
    return rfWithKeys(text, [&](const std::u16string& called) {
        const std::u16string* const name = nameOfColumn(report, called);
        return name ? *name : called;
    });
}

// "sum(amount)" as the total of each group of a level.
std::u16string totalOfGroups(std::u16string total, size_t level) {
    // At level 0, both "sum(amount)" and "sum(amount for all)" become "sum(amount for group 1)":
    // the range is replaced if it is there, and else inserted before the last bracket.
    constexpr std::u16string_view kOfAll = u" for all";
    const size_t range = ShrLower(total).rfind(kOfAll);
    const size_t place = range == total.npos ? total.rfind(u')') : range;
    return total.replace(place, range == total.npos ? 0 : kOfAll.size(),
                         u" for group " + ShrIntegerText(int64_t(level) + 1));
}

bool isBreakOf(const RFGroup& group, const RFSortKey& key) {
    return std::ranges::any_of(group.breaks, [&](const RFProperty& by) { return by->source == key.key->source; });
}

// "sum(amount for group 1) d" is the same in all rows of a group, and "sum(amount) d" in all rows: these mean the
// groups alone.
const RFAggregate* totalIn(const RFSortKey& key) {
    const RFAggregate* const total = key.key->tree ? key.key->tree->aggregate.get() : nullptr;
    return total && total->range >= kOverAllRows && !total->kind->isRunning ? total : nullptr;
}

// Gives the sort of the groups of one level, or an empty text if no key concerns them.
std::u16string orderOfGroups(const RFRowframe& report, std::span<const RFSortKey> keys, size_t level,
                             RFGroupsMove move) {
    std::u16string order;
    const auto add = [&](const std::u16string& key) { order.append(order.empty() ? u"" : u", ").append(key); };
    for (const RFSortKey& key : keys) {
        const std::u16string& source = key.key->source;
        if (const RFAggregate* const total = totalIn(key)) {
            // A total over all rows is used at every level, one for a group only at its own. The
            // range counts levels from 0, while the text counts from 1.
            if (total->range == kOverAllRows || total->range == int(level))
                add((total->range == kOverAllRows ? totalOfGroups(source, level) : source) +
                    (key.isDescending ? u" d" : u" a"));
            continue;
        }
        if (isBreakOf(*report.groups[level], key))
            break; // equal groups stand by their own values anyway
        const auto isOfKey = [&](const auto& group) { return isBreakOf(*group, key); };
        // A break of an outer group has the same value in all groups inside it, so it cannot sort
        // them.
        const bool isAround = std::any_of(report.groups.begin(), report.groups.begin() + int(level), isOfKey);
        // Only when the groups move with the rows does a key of single rows count for them, and
        // not if it contains an aggregate.
        if (move == RFGroupsMove::withRows && !isAround && key.key->tree && !rfExprContainsAggregate(*key.key->tree))
            add(rfKeyOfFirstRow(rfSortKeyOf(report.instance, source), level, key.isDescending));
    }
    return order;
}

// Expects the keys in the order in which they were typed, and leaves only those in them that sort
// rows. With no keys at all, the groups keep their sort. Otherwise withRows also overwrites it
// with an empty one, so an earlier order does not stay in force.
void orderGroups(RFRowframe& report, std::vector<RFSortKey>& keys, RFGroupsMove move) {
    for (size_t level = 0; level < report.groups.size() && !keys.empty(); ++level)
        if (std::u16string order = orderOfGroups(report, keys, level, move);
            !order.empty() || move == RFGroupsMove::withRows)
            report.groups[level]->sort = std::move(order);
    // Removed only after the loop, because a total may be needed at several levels.
    std::erase_if(keys, [&](const RFSortKey& key) {
        if (totalIn(key) && report.groups.empty())
            ShrLog(ShrLogSeverity::warning, key.key->source + u" is the same for all rows, so it sorts nothing.");
        return totalIn(key) != nullptr;
    });
}

} // namespace

// Splits the typed list, lets keyOf replace each name and keeps the directions. Of "incl. VAT d",
// keyOf gets "incl. VAT", and " d" is put behind its answer.
std::u16string rfWithKeys(std::u16string_view typed,
                          const std::function<std::u16string(const std::u16string& called)>& keyOf) {
    std::u16string keys;
    for (const std::u16string_view key : ShrSqlSplitList(typed)) {
        if (ShrTrim(key).empty())
            continue; // behind the last comma
        // Without a space, the position is beyond the key and the end is empty, so the key has no
        // direction.
        const std::u16string_view end = key.substr(std::min(key.find_last_of(u' '), key.size()));
        const bool hasDirection = ShrEqualsIgnoringCase(end, u" a") || ShrEqualsIgnoringCase(end, u" d");
        const std::u16string called =
            ShrSqlWithoutQuotes(ShrTrim(key.substr(0, key.size() - (hasDirection ? end.size() : 0))));
        keys.append(keys.empty() ? u"" : u", ").append(keyOf(called)).append(hasDirection ? end : u"");
    }
    return keys;
}

// Empty while the rows are marked as unarranged, since the keys do not describe their order then.
// The span points into the keys of the owner and must not outlive a change of them.
std::span<const RFSortKey> rfShownOrder(const RFInstance& instance) {
    return rfFlawsOfRows(instance).isUnarranged ? std::span<const RFSortKey>() : instance.columns->owner().sortKeys;
}

// No value means that the rows are not sorted by this key. The source must match exactly,
// including upper and lower case.
std::optional<bool> rfIsDescendingBy(const RFInstance& instance, std::u16string_view key) {
    const std::span<const RFSortKey> keys = rfShownOrder(instance);
    const auto found = std::ranges::find_if(keys, [&](const RFSortKey& other) { return other.key->source == key; });
    return found == keys.end() ? std::nullopt : std::optional(found->isDescending);
}

// Ends with a comma, so that results can simply be strung together.
std::u16string rfDirected(std::u16string_view key, bool isDescending) {
    return std::u16string(key) + (isDescending ? u" d, " : u" a, ");
}

// A column with a code table or a list shows words instead of its codes, and
// "lookupdisplay(state)" sorts by these. Check boxes are excepted, and the habits of the form must
// allow it.
std::u16string rfSortKeyOf(const RFInstance& instance, std::u16string_view name) {
    const auto& columns = instance.columns->columns;
    const auto column = std::ranges::find(columns, name, &RFColumnDef::name);
    const RFColumnGob* object = name.empty() || column == columns.end() ? nullptr : column->object;
    const bool showsWords = object && !object->editAs<RFCheckBoxSettings>() &&
                            (object->edit.control().listsReport || !object->codeTable(instance).entries.empty());
    return showsWords && rfFormHabits(instance).columnsSortByWords() ? u"lookupdisplay(" + std::u16string(name) + u")"
                                                                     : std::u16string(name);
}

std::u16string rfOrderForPeople(RFRowframe& report, std::u16string_view typed, RFGroupsMove move) {
    RFInstance& owner = report.rowOwner().instance;
    const std::u16string text = withNamesOfColumns(report, typed);
    std::u16string message;
    std::vector<RFSortKey> wanted = rfReadSortKeys(owner, text, false, message);
    if (wanted.empty() && !ShrTrim(text).empty())
        return text; // the sort itself reports the error
    orderGroups(report, wanted, move);
    std::u16string order;
    const auto add = [&](const std::u16string& key, bool isDescending) {
        // A column that shows words gives two keys: "lookupdisplay(state) a, state a, ".
        const std::u16string words = rfSortKeyOf(owner, key);
        if (words != key)
            order += rfDirected(words, isDescending);
        order += rfDirected(key, isDescending); // so that different codes with the same text stay separate
    };
    // The breaks go first, whatever was typed, because the rows of a group must stay together.
    // Each takes the direction that was typed for it, else the one of the present order, else
    // ascending.
    for (const auto& group : report.groups)
        for (const RFProperty& by : group->breaks) {
            const auto own =
                std::ranges::find(wanted, by->source, [](const RFSortKey& key) { return key.key->source; });
            add(by->source,
                own == wanted.end() ? rfIsDescendingBy(owner, by->source).value_or(false) : own->isDescending);
            // It is written already and must not follow a second time.
            if (own != wanted.end())
                wanted.erase(own);
        }
    // With no breaks and no words to sort by, there is nothing to add, and the text keeps the form
    // in which it was typed.
    if (order.empty() && std::ranges::all_of(wanted, [&](const RFSortKey& key) {
            return rfSortKeyOf(owner, key.key->source) == key.key->source;
        }))
        return text;
    for (const RFSortKey& key : wanted)
        add(key.key->source, key.isDescending);
    return order;
}
