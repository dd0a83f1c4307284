/*
 * Looks for expressions that compile and may still mean something other than their author expects,
 * and passes each finding to rfTellDoubt. The run over a whole instance looks at the arguments of
 * the table, then at names with several meanings, and then hands the objects one by one to the
 * overload for a single object. That overload takes the name of an attribute, so that a change can
 * be looked at alone, and an empty name stands for all attributes. The checks on totals walk the
 * parsed trees of the properties and follow the names of computed fields into the trees behind
 * them, so they need a report whose expressions have been compiled.
 */
#include "rf/engine/definition/doubts.h"
#include "rf/engine/definition/mistakes.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/expr/functions/operations.h"
#include "rf/engine/expr/node.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/common_attributes.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/totals/aggregate_kinds.h"
#include "rf/engine/rows/totals/object_rows.h"
#include "runtime/database/select/select.h"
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
    // Numbers start at 1, so 0 says that the meaning is a field.
    int column = 0;
    // Borrowed from the report, and null where the meaning is a column.
    const RFGob* field = nullptr;
    // Fields are compared by address: two computed fields with the same expression are two
    // meanings here, and tellName drops such copies later.
    bool operator==(const Meaning&) const = default;
};
using Meanings = std::map<std::u16string, std::vector<Meaning>>;

// The keys are in lower case. A table column 3 called "Total" and a computed field "total" share
// the key "total", with the meanings column 3 and that field.
Meanings meaningsOf(const RFInstance& instance) {
    Meanings meanings;
    const auto add = [&](const std::u16string& name, Meaning meaning) {
        // This makes an entry for an empty name too. It stays without meanings, and the caller
        // asks for more than one.
        std::vector<Meaning>& known = meanings[ShrLower(name)];
        // A column object that is called like its own table column brings the same number again,
        // which is no second meaning.
        if (!name.empty() && std::ranges::find(known, meaning) == known.end())
            known.push_back(meaning);
    };
    const std::vector<RFColumnDef>& columns = instance.columns->columns;
    for (size_t number = 1; number < columns.size(); ++number)
        if (!columns[number].isDeleted())
            add(columns[number].name, {.column = int(number)});
    // A column object may have another name than the table column it shows, so its own name counts
    // as a further way to reach that column.
    instance.report->forEachObject([&](const RFGob& object) {
        if (object.kind == RFObjectKind::column)
            add(object.name, {.column = static_cast<const RFColumnGob&>(object).column});
        if (object.kind == RFObjectKind::compute)
            add(object.name, {.field = &object});
    });
    return meanings;
}

// Compares whole words of the source, so "total" is not found in "subtotal". An expression that
// did not compile has no tree and names nothing.
bool names(const RFProperty& property, std::u16string_view name) {
    if (!property || !property->tree)
        return false;
    ShrTokenizer scanner(property->source);
    // peek() tells the class of the token ahead, and next() has to take the token, or the loop
    // would stay where it is.
    for (ShrTokenClass next = scanner.peek(); next != ShrTokenClass::end; next = scanner.peek())
        if (const auto token = scanner.next(next);
            token && next == ShrTokenClass::word && ShrEqualsIgnoringCase(*token, name))
            return true;
    return false;
}

// Whether an expression of somebody else has the name. A field may well be called like the column that it works with.
bool isAsked(const RFInstance& instance, std::u16string_view name) {
    // The visitors cannot break off the walk, so a hit is kept with |= while the rest is still
    // visited. Objects with the name itself are passed over with all their attributes.
    bool isFound = false;
    instance.report->forEachObject([&](RFGob& object) {
        if (!ShrEqualsIgnoringCase(object.name, name))
            object.attributes().forEachProperty(
                object, [&](RFProperty& property, const RFAttribute&) { isFound |= names(property, name); });
    });
    return isFound;
}

// Hosts, sorts and files know a column by its name alone.
bool areTwoColumns(const RFColumnTable& table, std::u16string_view name) {
    // Deleted columns do not count, and case makes no difference: "Id" and "ID" are two columns of
    // one name.
    return std::ranges::count_if(table.columns, [&](const RFColumnDef& column) {
               return !column.isDeleted() && ShrEqualsIgnoringCase(column.name, name);
           }) > 1;
}

// The view points into the source of the property and must not outlive it. It is empty for a
// column and for a field without expression.
std::u16string_view expressionOf(const Meaning& meaning) {
    const RFProperty* const expression =
        meaning.field ? &static_cast<const RFComputeGob*>(meaning.field)->expression : nullptr;
    return expression && *expression ? std::u16string_view((*expression)->source) : std::u16string_view();
}

// Gives the words for a message, such as "column 3 of the table". A field must have a band here,
// since its name is part of the text.
std::u16string placeOf(const Meaning& meaning) {
    return meaning.column ? u"column " + ShrIntegerText(meaning.column) + u" of the table"
                          : u"the field in band=" + rfBandName(*meaning.field->band) + u" (" +
                                std::u16string(expressionOf(meaning)) + u")";
}

// Asks the instance what the name stands for, with a column going before a field, and looks for a
// meaning that differs from it. The list is taken by value because entries are erased from it.
void tellName(RFInstance& instance, const std::u16string& name, std::vector<Meaning> meanings) {
    const int column = instance.names->columnNumber(name);
    const Meaning meant =
        column ? Meaning{.column = column} : Meaning{.field = instance.report->FindObjectByName(name)};
    // Without a meaning that wins there is nothing to hold the others against.
    if (!meant.column && !meant.field)
        return;
    // Copies with the same expression mean the same.
    std::erase_if(meanings, [&](const Meaning& other) {
        // Expressions are compared between two fields alone. A column has an empty expression,
        // which would otherwise equal that of a field without one.
        return other == meant || (other.field && meant.field && expressionOf(other) == expressionOf(meant));
    });
    if (meanings.empty())
        return;
    // One of the remaining meanings is enough: three things with one name give one doubt, not two.
    rfTellDoubt(instance, ShrNamed(name) + u" means " + placeOf(meant) + u" in expressions, and not " +
                              placeOf(meanings.front()) + u", which has the same name. Give one of them another.");
}

// Totals of totals
class Fields {
public:
    // Keeps a reference to the instance, so it is meant for short use. innermostGroup does not
    // clear m_followed and therefore needs a fresh object, which tellTotals makes for each
    // question.
    explicit Fields(const RFInstance& instance) : m_instance(instance) {}

    // The total that the expression adds up, although it has the same value in many rows.
    std::u16string totalAddedUp(const RFExprNode& node) {
        // With a computed field group_sum that holds a sum, sum(group_sum) is told, for its
        // argument hangs on a total alone. In sum(price * group_sum) the price differs by row, so
        // the argument is decided by the row and nothing is told. Distinct totals take a repeated
        // value once.
        if (node.aggregate && addsUp(node) && !node.aggregate->isDistinct && node.aggregate->argument)
            if (const RFExprNode& added = *node.aggregate->argument; decidesAnew(added) == Decides::total)
                return totalIn(added);
        // The total may stand deeper, as in "1 + sum(group_sum)".
        for (const auto& operand : node.operands)
            if (const std::u16string found = totalAddedUp(*operand); !found.empty())
                return found;
        return {};
    }

    // The level of the innermost group that has a total in the expression, or -1.
    int innermostGroup(const RFExprNode& node) {
        // A total ends the descent. Ranges below -1 are raised to -1, so that they all compare as
        // "no group".
        if (node.aggregate)
            return std::max<int>(node.aggregate->range, -1);
        // A field is followed once. At its second appearance the tree is null, which ends a circle
        // and loses nothing, since the maximum has its level already.
        const RFExprNode* const tree = behindName(node);
        int innermost = tree ? innermostGroup(*tree) : -1;
        for (const auto& operand : node.operands)
            innermost = std::max(innermost, innermostGroup(*operand));
        return innermost;
    }

private:
    // In these a value weighs once per row, so repetition changes the result. In MAX, for example,
    // it does not. Names are compared exactly, in upper case.
    static bool addsUp(const RFExprNode& node) {
        return std::ranges::count(std::array<std::u16string_view, 4>{u"SUM", u"AVG", u"CUMSUM", u"CUMULATIVESUM"},
                                  node.operation->name) > 0;
    }

    // A total cannot stand in another one itself: a field brings it.
    std::u16string totalIn(const RFExprNode& node) {
        // Returns the name as the expression has it. The search goes through operands and not into
        // the trees behind names, so the message quotes something that the author can find in the
        // text.
        if (rfExprIsField(node) && decidesAnew(node) == Decides::total)
            return node.text;
        for (const auto& operand : node.operands)
            if (const std::u16string found = totalIn(*operand); !found.empty())
                return found;
        return {};
    }

    // Null for what is no field, for a name without computed field, and for a field that was
    // followed since m_followed was last cleared.
    const RFExprNode* behindName(const RFExprNode& node) {
        const RFPropertyExpr* const field = rfExprIsField(node) ? m_instance.names->computedField(node.text) : nullptr;
        return field && m_followed.insert(field).second ? field->tree.get() : nullptr;
    }

    // What decides about a value: nothing, the rows of a total, or its own row.
    enum class Decides { nothing, total, row };

    // Clears what earlier questions have followed, or their fields would count as "nothing". The
    // recursion must use decides() instead, because clearing in the middle would let a circle run
    // on without end.
    Decides decidesAnew(const RFExprNode& node) {
        m_followed.clear();
        return decides(node);
    }

    Decides decides(const RFExprNode& node) {
        // A running total changes from row to row, so it counts as a value of its row.
        if (node.aggregate) // what is divided by a count may add up to the right sum
            return node.aggregate->kind->isRunning || node.operation->name == u"COUNT" ? Decides::row : Decides::total;
        const std::u16string_view function = node.operation->name;
        const bool asksForRow =
            !function.empty() && std::ranges::count(rfRowFunctions(), function, &RFExprOperation::name) > 0;
        // What a function of the user returns cannot be read from the tree. It counts as depending
        // on the row, which keeps the doubt back.
        if (rfExprIsColumn(node) || asksForRow || !rfExprCollectReferences(node).userFunctions.empty())
            return Decides::row;
        if (const RFExprNode* tree = behindName(node))
            return decides(*tree);
        // The order of the enumerators matters: the maximum lets a row outweigh a total, and a
        // total outweigh constants.
        Decides most = Decides::nothing;
        for (const auto& operand : node.operands)
            most = std::max(most, decides(*operand));
        return most;
    }

    const RFInstance& m_instance;
    std::set<const RFPropertyExpr*> m_followed; // they may name each other in a circle
};

// The groups whose totals are whole in the band: those up to this level, and -1 for none. Other bands than these show
// what belongs to one of their rows.
int levelOf(const RFBand& band) {
    // The summary stands below all rows, so a total of any group, from level 0 up, is narrower
    // than the band.
    if (band.kind == RFBandKind::summary)
        return -1;
    // Levels start at 0 and people count from 1: the header of group 2 has level 1. INT16_MAX for
    // other bands lies above the levels of groups, so the comparison in tellTotals stays silent
    // there.
    return band.kind == RFBandKind::groupHeader || band.kind == RFBandKind::groupTrailer ? band.index : INT16_MAX;
}

// Quotes the attribute with its source before the doubt, which has to begin with a space.
void tell(RFInstance& instance, const RFGob& object, std::u16string_view attribute, const RFProperty& property,
          const std::u16string& doubt) {
    rfTellDoubt(instance, rfNameForAuthors(instance, object) + u": " + std::u16string(attribute) + u"=" +
                              ShrNamed(property->source) + doubt);
}

// The checks do not exclude each other, so one property can give several doubts. The object must
// have a band.
void tellTotals(RFInstance& instance, RFGob& object, std::u16string_view changed) {
    const int bandLevel = levelOf(*object.band);
    rfForEachProperty(object, changed, [&](RFProperty& property, const RFAttribute& attribute) {
        if (!property || !property->tree)
            return;
        // For fields the rows come from the band, and no crosstab or chart gives them a list.
        if (object.isField() && rfHasObjectTotal(*property->tree))
            tell(instance, object, attribute.name, property,
                 u" has a total that counts in the lists of a crosstab or chart alone. Write \"for all\".");
        if (const std::u16string total = Fields(instance).totalAddedUp(*property->tree); !total.empty())
            tell(instance, object, attribute.name, property,
                 u" counts " + ShrNamed(total) +
                     u" once for each row, and that is a total already. Add up what stands in the rows.");
        // A written "for" shows that the range was chosen, so the same total is then left alone.
        // In the trailer of group 1, whose level is 0, a plain sum(amount) gets the advice "for
        // group 1".
        if (bandLevel >= 0 && bandLevel != INT16_MAX && attribute.name == u"expression" &&
            rfExprContainsAggregate(*property->tree) && !names(property, u"for"))
            tell(instance, object, attribute.name, property,
                 u" is the same below each group: the total of all rows. Write \"for group " +
                     ShrIntegerText(bandLevel + 1) + u"\", or \"for all\".");
        // In the trailer of group 1, level 0, a total for group 2 has level 1 and is told. The
        // other way round, the wider total is right for all rows of the inner group.
        if (const int level = Fields(instance).innermostGroup(*property->tree); level > bandLevel)
            tell(instance, object, attribute.name, property,
                 u" gives the total of one group alone in band=" + rfBandName(*object.band) + u". Write \"for " +
                     (bandLevel < 0 ? u"all" : u"group " + ShrIntegerText(bandLevel + 1)) + u"\".");
    });
}

// In a chart, what is not a total of its category is the same in all of them.
void tellChartValues(RFInstance& instance, RFGob& object, std::u16string_view changed) {
    // The attribute holds a list, so the trees hang on its elements, and the message quotes the
    // element instead of the whole list.
    rfForEachProperty(object, changed, [&](RFProperty& property, const RFAttribute& attribute) {
        if (object.kind != RFObjectKind::graph || !property || attribute.name != u"values")
            return;
        for (const RFProperty& value : property->elements)
            if (value->tree && rfExprContainsAggregate(*value->tree) && !rfHasObjectTotal(*value->tree))
                tell(instance, object, attribute.name, value,
                     u" is the same in every category. A total of its rows ends in \"for graph)\".");
    });
}

// Where one text stands for a list, a comma in it finds nothing.
void tellLists(RFInstance& instance, const RFTable& table) {
    // Nodes refer to each other by their index in tree.nodes, so the pointers below hold while
    // this tree lives.
    const ShrSqlTree tree = ShrSqlRead(table.source);
    for (const ShrSqlNode& node : tree.nodes) {
        // The last operand is what stands behind "in".
        if (node.kind != ShrSqlNode::Kind::operation || node.name != u"in" || node.operands.empty())
            continue;
        const ShrSqlNode* listed = &tree.nodes[size_t(node.operands.back())];
        // "in (:ids)" is a list with one element, which is unwrapped here. "in (:a, :b)" stays a
        // list and is not told, for there each argument stands for one value.
        if (listed->kind == ShrSqlNode::Kind::list && listed->operands.size() == 1)
            listed = &tree.nodes[size_t(listed->operands.front())];
        // The select writes the colon as part of the name, and the declaration of the argument
        // does not.
        for (const RFRetrieveArgument& argument : table.arguments)
            if (listed->kind == ShrSqlNode::Kind::argument && !argument.isList &&
                ShrEqualsIgnoringCase(listed->name, u":" + argument.name))
                rfTellDoubt(instance, u"The argument " + ShrNamed(argument.name) + u" is a single value, and \"in (" +
                                          std::u16string(listed->name) + u")\" asks for several. Declare it as " +
                                          rfArgumentTypeWord(argument) + u"list.");
    }
}

void tellArguments(RFInstance& instance) {
    const RFTable& table = *instance.report->table;
    if (table.kind == RFTableKind::select)
        tellLists(instance, table);
    // For other kinds of table the loop does not start: this check is about selects alone.
    for (int number = 0; table.kind == RFTableKind::select && number < int(table.arguments.size()); ++number) {
        const std::u16string& name = table.arguments[size_t(number)].name;
        // Filter and sort are searched as plain text. An argument "id" is thus found in "paid" as
        // well, which errs towards saying nothing.
        const std::u16string rest = ShrLower(table.filter + u" " + table.sort);
        // An argument counts as used when the select refers to its number, when an expression of
        // an object names it, or when filter or sort has its name.
        if (std::ranges::count(table.references, number, &RFArgumentRef::argument) == 0 && !isAsked(instance, name) &&
            rest.find(ShrLower(name)) == rest.npos)
            rfTellDoubt(instance, u"Nothing asks for the argument " + ShrNamed(name) + u". In a select it is " +
                                      ShrNamed(u":" + name) + u", without quotes.");
    }
}

} // namespace

void rfTellDoubtfulNames(RFInstance& instance) {
    if (instance.report->table)
        tellArguments(instance);
    // Two meanings alone are no reason to speak. Either two table columns share the name, or an
    // expression outside the objects of that name uses it.
    for (const auto& [name, meanings] : meaningsOf(instance))
        if (meanings.size() > 1 && (areTwoColumns(*instance.columns, name) || isAsked(instance, name)))
            tellName(instance, name, meanings);
    instance.report->forEachObject([&](RFGob& object) { rfTellDoubtfulNames(instance, object, {}); });
}

// Also the way to look at one attribute after a change. An empty attribute takes them all.
void rfTellDoubtfulNames(RFInstance& instance, RFGob& object, std::u16string_view attribute) {
    tellTotals(instance, object, attribute);
    tellChartValues(instance, object, attribute);
}
