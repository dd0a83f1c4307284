/*
 * Walks and compares compiled expression trees, and binds the totals in them to an instance's
 * lists. rfExprCollectReferences goes through forEachNode, which also enters the expressions
 * inside totals, while the equality functions call one another for nodes, operands, totals and
 * literals. rfInstanceBindExprAggregates uses that equality to let equal totals share one entry,
 * found later by range and slot. Binding therefore changes the tree as well as the lists.
 */
#include "rf/engine/expr/node.h"

#include "rf/engine/expr/functions/operations.h"

#include <algorithm>

using namespace rfexpr;

namespace {

// Visits a node before its parts. The visitor is passed by value at each level, so one that
// gathers results must capture them by reference, as rfExprCollectReferences does.
void forEachNode(const RFExprNode& tree, auto visit) {
    visit(tree);
    for (const auto& operand : tree.operands)
        forEachNode(*operand, visit);
    if (tree.aggregate)
        for (const RFExprNode* part : tree.aggregate->expressions())
            forEachNode(*part, visit);
}

bool isCall(int token) {
    return (token >= kTextCall && token <= kTimeCall) || token == kDecimalCall;
}
bool isCrosstab(const RFExprNode& node) {
    return node.operation->syntax == RFExprSyntax::crosstab;
}

bool equal(const std::vector<std::unique_ptr<RFExprNode>>& a, const std::vector<std::unique_ptr<RFExprNode>>& b) {
    return std::ranges::equal(a, b, [](const auto& x, const auto& y) { return rfExprTreesEqual(x.get(), y.get()); });
}

bool equal(const RFAggregate& a, const RFAggregate& b) {
    // The slot is left out on purpose: a total that is not bound yet has -1 there and must still
    // match its bound equal.
    return a.kind == b.kind && a.range == b.range && a.isDistinct == b.isDistinct &&
           rfExprTreesEqual(a.argument.get(), b.argument.get()) && rfExprTreesEqual(a.order.get(), b.order.get()) &&
           rfExprTreesEqual(a.position.get(), b.position.get()) && equal(a.distinctBy, b.distinctBy);
}

bool equal(const RFValueView& a, const RFValueView& b) {
    // Two literals without a type are equal without a comparison, since neither has a value to
    // compare.
    return a.type == b.type && (a.type == RFValueType::none || rfCompareValues(a, b) == 0);
}

} // namespace

// Defined here because RFExprNode is still incomplete where the header declares RFAggregate, and
// destroying its unique_ptr members needs the whole type.
RFAggregate::RFAggregate() = default;
RFAggregate::~RFAggregate() = default;

// The pointers are borrowed: the total keeps ownership, and parts it does not have are skipped, so
// there is never a null among them.
std::vector<RFExprNode*> RFAggregate::expressions() const {
    std::vector<RFExprNode*> all;
    for (const auto* part : {&argument, &order, &position})
        if (*part)
            all.push_back(part->get());
    for (const auto& value : distinctBy)
        all.push_back(value.get());
    return all;
}

// Any other range must be a group level from 0. Level 2 with one list present makes three. Growing
// moves the lists, so a reference to a group's list holds only until a call with a higher level.
RFAggregateLists::List& RFAggregateLists::of(int range) {
    switch (range) {
    case kOverAllRows:
        return report;
    case kOverPage:
        return page;
    case kOverObject:
        return object;
    }
    if (size_t(range) >= groups.size())
        groups.resize(size_t(range) + 1);
    return groups[size_t(range)];
}

RFExprNode::RFExprNode(const RFExprOperation& operation) : operation(&operation), type(operation.type) {}
RFExprNode::~RFExprNode() = default;

// Operands are copied deeply, but the total and the prepared data are shared with the source. A
// clone of a bound tree thus reads the same slot.
std::unique_ptr<RFExprNode> RFExprNode::clone() const {
    auto copy = std::make_unique<RFExprNode>(*operation);
    copy->original = original;
    copy->mayRunHost = mayRunHost;
    copy->rowOffset = rowOffset;
    copy->depth = depth;
    copy->number = number;
    copy->level = level;
    for (const auto& operand : operands)
        copy->operands.push_back(operand->clone());
    copy->literal = literal;
    copy->text = text;
    copy->aggregate = aggregate;
    copy->prepared = prepared;
    return copy;
}

bool rfExprIsColumn(const RFExprNode& node) {
    int token = node.operation->token;
    return (token >= kNumberColumn && token <= kDateTimeColumn) || token == kDecimalColumn;
}

bool rfExprIsField(const RFExprNode& node) {
    const int token = node.operation->token;
    return (token >= kNumberField && token <= kTimeField) || token == kDecimalField;
}

// Gives 0 for a column that reads another row or the retrieved value, so callers can't mistake
// either for the current value.
int rfExprPlainColumn(const RFExprNode& tree) {
    return rfExprIsColumn(tree) && tree.rowOffset == 0 && !tree.original ? tree.number : 0;
}

bool rfExprContainsAggregate(const RFExprNode& tree) {
    return rfExprCollectReferences(tree).hasAggregate;
}

// Each list keeps the first occurrence of a value only, in the order of the walk.
RFExprReferences rfExprCollectReferences(const RFExprNode& tree) {
    RFExprReferences found;
    auto add = [](auto& list, const auto& value) {
        if (std::ranges::find(list, value) == list.end())
            list.push_back(value);
    };
    forEachNode(tree, [&](const RFExprNode& node) {
        int token = node.operation->token;
        if (rfExprIsColumn(node)) {
            add(found.columns, int(node.number));
            found.readsOtherRows |= node.rowOffset != 0;
        } else if (rfExprIsField(node))
            add(found.computedFields, node.text);
        else if (isCall(token))
            add(found.userFunctions, node.text);
        if (!node.operation->name.empty())
            add(found.functions, node.operation->name);
        found.hasAggregate |= node.aggregate != nullptr;
        found.hasPageAggregate |= node.aggregate && node.aggregate->range == kOverPage;
        found.hasCrosstabFunction |= isCrosstab(node);
    });
    return found;
}

bool rfExprTreesEqual(const RFExprNode* a, const RFExprNode* b) {
    if (!a || !b)
        return a == b;
    // When only one node has a total, the pointers are compared and differ; when neither has, both
    // are null and equal.
    bool sameTotals = a->aggregate && b->aggregate ? equal(*a->aggregate, *b->aggregate) : a->aggregate == b->aggregate;
    return a->operation->token == b->operation->token && a->original == b->original && a->rowOffset == b->rowOffset &&
           a->number == b->number && a->level == b->level && a->text == b->text && equal(a->literal, b->literal) &&
           sameTotals && equal(a->operands, b->operands);
}

// Operands come first because binding them may grow the group lists, which would leave the
// reference taken below dangling.
void rfInstanceBindExprAggregates(RFAggregateLists& lists, RFExprNode& tree) {
    for (const auto& operand : tree.operands)
        rfInstanceBindExprAggregates(lists, *operand);
    if (!tree.aggregate)
        return;
    RFAggregateLists::List& list = lists.of(tree.aggregate->range);
    // Comparing the pointers first spares a tree that is bound already the full comparison.
    auto known = std::ranges::find_if(
        list, [&](const auto& entry) { return entry == tree.aggregate || equal(*entry, *tree.aggregate); });
    if (known != list.end()) {
        tree.aggregate = *known;
        return;
    }
    // No expression refers any more to a total that only the list holds.
    auto place = std::ranges::find_if(list, [](const auto& entry) { return entry.use_count() == 1; });
    if (place == list.end())
        place = list.emplace(list.end());
    // The slot is the index in the list, so entries must never move. In a list of three whose slot
    // 1 nobody uses, a new total takes slot 1; if all are in use, it gets slot 3.
    tree.aggregate->slot = int(place - list.begin());
    *place = tree.aggregate;
}
