#include "rf/engine/definition/doubts.h"
#include "rf/engine/definition/mistakes.h"
#include "rf/engine/expr/functions/operations.h"
#include "rf/engine/expr/node.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/common_attributes.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/totals/aggregate_kinds.h"
#include "rf/engine/rows/totals/object_rows.h"
#include "runtime/log.h"
#include "runtime/text/guess.h"
#include "runtime/text/scanner.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <array>
#include <map>
#include <set>

namespace {

// What one name may mean in an expression: a column of the table, or a computed field.
struct Meaning {
    int column = 0;
    const RFGob* field = nullptr;
    bool operator==(const Meaning&) const = default;
};
using Meanings = std::map<std::u16string, std::vector<Meaning>>;

Meanings meaningsOf(const RFInstance& instance) {
    Meanings meanings;
    const auto add = [&](const std::u16string& name, Meaning meaning) {
        std::vector<Meaning>& known = meanings[ShrLower(name)];
        if (!name.empty() && std::ranges::find(known, meaning) == known.end())
            known.push_back(meaning);
    };
    const std::vector<RFColumnDef>& columns = instance.columns->columns;
    for (size_t number = 1; number < columns.size(); ++number)
        if (!columns[number].isDeleted())
            add(columns[number].name, {.column = int(number)});
    instance.report->forEachObject([&](const RFGob& object) {
        if (object.kind == RFObjectKind::column)
            add(object.name, {.column = static_cast<const RFColumnGob&>(object).column});
        if (object.kind == RFObjectKind::compute)
            add(object.name, {.field = &object});
    });
    return meanings;
}

bool names(const RFProperty& property, std::u16string_view name) {
    if (!property || !property->tree)
        return false;
    ShrTokenizer scanner(property->source);
    for (ShrTokenClass next = scanner.peek(); next != ShrTokenClass::end; next = scanner.peek())
        if (const auto token = scanner.next(next);
            token && next == ShrTokenClass::word && ShrEqualsIgnoringCase(*token, name))
            return true;
    return false;
}

// Whether an expression of somebody else has the name. A field may well be called like the column that it works with.
bool isAsked(const RFInstance& instance, std::u16string_view name) {
    bool isFound = false;
    instance.report->forEachObject([&](RFGob& object) {
        if (!ShrEqualsIgnoringCase(object.name, name))
            object.attributes().forEachProperty(
                object, [&](RFProperty& property, const RFAttribute&) { isFound |= names(property, name); });
    });
    return isFound;
}

std::u16string placeOf(const Meaning& meaning) {
    return meaning.column ? u"column " + ShrIntegerText(meaning.column) + u" of the table"
                          : u"the field in band=" + rfBandName(*meaning.field->band);
}

void tellName(const RFInstance& instance, const std::u16string& name, std::vector<Meaning> meanings) {
    const int column = instance.names->columnNumber(name);
    const Meaning meant =
        column ? Meaning{.column = column} : Meaning{.field = instance.report->FindObjectByName(name)};
    if (!meant.column && !meant.field)
        return;
    std::erase(meanings, meant);
    ShrLog(ShrLogSeverity::warning, ShrNamed(name) + u" means " + placeOf(meant) + u" in expressions, and not " +
                                        placeOf(meanings.front()) +
                                        u", which has the same name. Give one of them another.");
}

// Totals of totals
class Fields {
public:
    explicit Fields(const RFInstance& instance) : m_instance(instance) {}

    // The field that the expression adds up, when that is a total itself and has the same value in many rows.
    std::u16string totalAddedUp(const RFExprNode& node) {
        if (node.aggregate && addsUp(node) && !node.aggregate->isDistinct && node.aggregate->argument) {
            const RFExprNode& added = *node.aggregate->argument;
            m_followed.clear();
            if (const RFExprNode* tree = behindName(added); tree && decides(*tree) == Decides::total)
                return added.text;
        }
        for (const auto& operand : node.operands)
            if (const std::u16string found = totalAddedUp(*operand); !found.empty())
                return found;
        return {};
    }

private:
    static bool addsUp(const RFExprNode& node) {
        return std::ranges::count(std::array<std::u16string_view, 4>{u"SUM", u"AVG", u"CUMSUM", u"CUMULATIVESUM"},
                                  node.operation->name) > 0;
    }

    const RFExprNode* behindName(const RFExprNode& node) {
        const RFPropertyExpr* const field = rfExprIsField(node) ? m_instance.names->computedField(node.text) : nullptr;
        return field && m_followed.insert(field).second ? field->tree.get() : nullptr;
    }

    // What decides about a value: nothing, the rows of a total, or its own row.
    enum class Decides { nothing, total, row };

    Decides decides(const RFExprNode& node) {
        if (node.aggregate) // what is divided by a count may add up to the right sum
            return node.aggregate->kind->isRunning || node.operation->name == u"COUNT" ? Decides::row : Decides::total;
        const std::u16string_view function = node.operation->name;
        const bool asksForRow =
            !function.empty() && std::ranges::count(rfRowFunctions(), function, &RFExprOperation::name) > 0;
        if (rfExprIsColumn(node) || asksForRow || node.mayRunHost)
            return Decides::row;
        if (const RFExprNode* tree = behindName(node))
            return decides(*tree);
        Decides most = Decides::nothing;
        for (const auto& operand : node.operands)
            most = std::max(most, decides(*operand));
        return most;
    }

    const RFInstance& m_instance;
    std::set<const RFPropertyExpr*> m_followed; // they may name each other in a circle
};

void tellTotals(const RFInstance& instance, RFGob& object) {
    object.attributes().forEachProperty(object, [&](RFProperty& property, const RFAttribute& attribute) {
        const std::u16string total =
            property && property->tree ? Fields(instance).totalAddedUp(*property->tree) : std::u16string();
        if (object.isField() && property && property->tree && rfHasObjectTotal(*property->tree))
            ShrLog(ShrLogSeverity::warning,
                   rfNameForAuthors(instance, object) + u": " + std::u16string(attribute.name) + u"=" +
                       ShrNamed(property->source) +
                       u" has a total that counts in the lists of a crosstab or chart alone. Write \"for all\".");
        if (!total.empty())
            ShrLog(ShrLogSeverity::warning,
                   rfNameForAuthors(instance, object) + u": " + std::u16string(attribute.name) + u"=" +
                       ShrNamed(property->source) + u" counts " + ShrNamed(total) +
                       u" once for each row, and that is a total already. Add up what stands in the rows.");
    });
}

// In a chart, what is not a total of its category is the same in all of them.
void tellChartValues(const RFInstance& instance, RFGob& object) {
    object.attributes().forEachProperty(object, [&](RFProperty& property, const RFAttribute& attribute) {
        if (object.kind != RFObjectKind::graph || !property || attribute.name != u"values")
            return;
        for (const RFProperty& value : property->elements)
            if (value->tree && rfExprContainsAggregate(*value->tree) && !rfHasObjectTotal(*value->tree))
                ShrLog(ShrLogSeverity::warning,
                       rfNameForAuthors(instance, object) + u": values=" + ShrNamed(value->source) +
                           u" is the same in every category. A total of its rows ends in \"for graph)\".");
    });
}

} // namespace

void rfTellDoubtfulNames(RFInstance& instance) {
    for (const auto& [name, meanings] : meaningsOf(instance))
        if (meanings.size() > 1 && isAsked(instance, name))
            tellName(instance, name, meanings);
    instance.report->forEachObject([&](RFGob& object) {
        tellTotals(instance, object);
        tellChartValues(instance, object);
    });
}
