// IF and CASE, and calls of the host's functions.
#include "rf/engine/expr/functions/operations.h"
#include "rf/engine/expr/functions/ordering.h"
#include "rf/engine/expr/shared_fields.h"
#include "rf/engine/report/exceptions.h"
#include "rf/engine/report/host/host_settings.h"
#include "vm/call.h"

#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/report/instance.h"
#include "vm/context.h"

using namespace rfexpr;

namespace {

// Operands are the condition, the result when it holds, and the result when it does not. Only the
// chosen result is evaluated, so a host call in the other one does not run.
template <typename Value>
Value choose(const RFExprNode& node, RFExprEvaluator& e) {
    bool holds = rfExprEvalBoolean(*node.operands[0], e) != 0;
    return Read<Value>::from(*node.operands[holds ? 1 : 2], e);
}

// The values that a branch of CASE is for: equality, a range, or a comparison.
template <typename Value>
bool matches(const Value& tested, const RFExprNode& element, RFExprEvaluator& e) {
    // The order must be that of the tokens from kIsEqual on: offset 0 is equal, 1 at least, 2
    // greater, 3 at most, 4 less and 5 not equal.
    constexpr bool (*kRelations[])(std::partial_ordering) = {std::is_eq,   std::is_gteq, std::is_gt,
                                                             std::is_lteq, std::is_lt,   std::is_neq};
    int token = element.operation->token;
    bool isComparison = token >= kIsEqual && token < kIsEqual + int(std::size(kRelations));
    bool isRange = token == kRange;
    // A comparison or a range is a node around its values, so the value is its first operand. Any
    // other element is itself the value.
    Value value = Read<Value>::from(isComparison || isRange ? *element.operands[0] : element, e);
    // A null value matches nothing, not even with the relation "not equal".
    if (rfIsNull(value))
        return false;
    // The sign of order() becomes an ordering that the relation can test: 5 tested against
    // "greater than 3" is positive, so is_gt holds.
    if (isComparison)
        return kRelations[token - kIsEqual](order(tested, value) <=> 0);
    if (!isRange)
        return order(tested, value) == 0;
    // Both ends belong to the range, so 5 matches 1 to 5. The upper end is evaluated only when the
    // lower one has been reached, and a null at either end means no match.
    if (order(tested, value) < 0)
        return false;
    value = Read<Value>::from(*element.operands[1], e);
    return !rfIsNull(value) && order(tested, value) <= 0;
}

// Operands: what is tested, then values and result of each branch, then the result of ELSE, if there is one.
template <typename Value>
const RFExprNode* branchFor(const RFExprNode& node, RFExprEvaluator& e) {
    // The tested value is read once, before the branches, so an expression with side effects runs
    // a single time however many branches follow.
    Value tested = Read<Value>::from(*node.operands[0], e);
    size_t place = 1;
    // With six operands the values are at 1 and 3, their results at 2 and 4, and the loop ends
    // with place at 5, the result of ELSE. With five operands it also ends at 5, but nothing is
    // there.
    for (; place + 1 < node.operands.size(); place += 2) {
        // A null matches no branch, but the loop must still run on so that place arrives at ELSE.
        if (rfIsNull(tested))
            continue;
        for (const auto& element : node.operands[place]->operands)
            if (matches(tested, *element, e))
                return node.operands[place + 1].get();
    }
    return place < node.operands.size() ? node.operands[place].get() : nullptr;
}

// The form of the tested operand decides how values are compared. The type of the result plays no
// part, so a CASE over texts may give numbers.
const RFExprNode* selectBranch(const RFExprNode& node, RFExprEvaluator& e) {
    switch (node.operands[0]->operation->code.form) {
    case RFExprCode::Form::text:
        return branchFor<std::u16string_view>(node, e);
    case RFExprCode::Form::dateTime:
        return node.operands[0]->type == kTime ? branchFor<RFWithTime>(node, e) : branchFor<RFWithDate>(node, e);
    default:
        return branchFor<RFNumeric>(node, e);
    }
}

// Without a matching branch and without ELSE, the result is null.
template <typename Value>
Value caseOf(const RFExprNode& node, RFExprEvaluator& e) {
    const RFExprNode* result = selectBranch(node, e);
    return result ? Read<Value>::from(*result, e) : nullOf<Value>();
}

// A call runs any host code: rows may have moved afterwards, and the report may be gone.
VmValue callHost(const RFExprNode& node, RFExprEvaluator& e) {
    VmContext* host = e.context.instance.host;
    if (!host)
        return {};
    std::vector<VmValue> arguments;
    std::vector<VmType> types;
    for (const auto& operand : node.operands) {
        VmType type = rfExprHostType(operand->type);
        bool isPlainText = operand->type == RFExprType::text; // pictures and rich text arrive as null
        bool hasValue = type != VmType::text || isPlainText;
        // An operand that is passed as null is not evaluated at all, but its type is still listed,
        // because the function is chosen by the types of all arguments.
        arguments.push_back({type, hasValue ? RFValue(rfExprEvalValue(*operand, e)) : RFValue()});
        types.push_back(type);
    }
    VmResolvedFunction function = host->VmResolveUserFunction(node.text, types);
    if (function.status != VmResolvedFunction::Status::found || !function.function)
        return {};
    // Kept only to be compared after the call, and not followed, since the table may no longer
    // exist by then.
    const RFColumnTable* const columns = e.context.instance.columns.get();
    std::optional<VmValue> result;
    const RFInstance& holder = rfCallbackHolder(e.context.instance, &RFHostSettings::runFunction);
    // The host's own runFunction has the first turn. If there is none, or VmCallHost gives no
    // result, the function that was found above is called directly.
    if (const auto* given = holder.states.find<RFHostSettings>(); given && given->runFunction)
        result = VmCallHost(nullptr, function.returnType, arguments, [&](RFCall* call) {
            return given->runFunction(&e.context.instance, node.text.c_str(), call) != 0;
        });
    // Stands between the two ways of calling, so that the second is not tried for a report that
    // ended during the first.
    e.context.instance.stopIfEnded();
    if (!result)
        result = function.function->call(arguments);
    e.context.instance.stopIfEnded();
    // Must follow the check that the report still exists, because it reads the instance.
    // Evaluation cannot go on with a different table, as the context was made for the old one.
    if (e.context.instance.columns.get() != columns) // the host gave the report another table
        throw RFInvalidObjectException(-1);
    // The row is looked up again and the shared fields are dropped before the rest of the
    // expression is evaluated, because host code may have changed the rows they came from.
    e.findRow();
    RFSharedFields::forget();
    return std::move(*result);
}

RFNumeric numberOfHost(const RFExprNode& node, RFExprEvaluator& e) {
    return RFNumeric::of(callHost(node, e).value.view());
}

std::u16string_view textOfHost(const RFExprNode& node, RFExprEvaluator& e) {
    VmValue result = callHost(node, e);
    if (result.isNull() || !rfIsText(result.value.type()))
        return kNullText;
    const std::u16string_view text = result.value.view().text;
    // The text belongs to the local result and would be gone on return, hence the copy. An empty
    // text is returned as such, to keep it apart from kNullText.
    return text.empty() ? u"" : e.texts.copy(text);
}

int booleanOfHost(const RFExprNode& node, RFExprEvaluator& e) {
    return callHost(node, e).asBoolean();
}

RFDateTime dateOfHost(const RFExprNode& node, RFExprEvaluator& e) {
    VmValue result = callHost(node, e);
    if (result.isNull() || !rfIsDateTime(result.value.type()))
        return {};
    RFDateTime value = result.value.view().dateTime;
    // Tokens 184 and 187 share this function; only the time variant strips the date from what the
    // host returned.
    return node.type == kTime ? value.timeOnly() : value;
}

constexpr auto kChoice = RFExprSyntax::choice;
constexpr auto kCase = RFExprSyntax::caseOf;
constexpr auto kInternal = RFExprSyntax::internal;

// Only the first row of IF and of CASE has a template line, so each appears once in the list of
// functions. The six rows from kIsEqual on match kRelations in number and order. Tokens 183 to 187
// and 337 are the host calls, one for each type of result. Pictures pass through IF as text.
constexpr RFExprOperation kChoices[] = {
    {u"IF", 318, "bmm", kDecimal, choose<RFNumeric>, kByWriter, u"if( b, t, f )", kChoice},
    {u"IF", 144, "bss", kText, choose<std::u16string_view>, kByWriter, {}, kChoice},
    {u"IF", 145, "bpp", RFExprType::bitmap, choose<std::u16string_view>, kByWriter, {}, kChoice},
    {u"IF", 202, "bdd", kDate, choose<RFDateTime>, kByWriter, {}, kChoice},
    {u"IF", 203, "btt", kTime, choose<RFDateTime>, kByWriter, {}, kChoice},
    {u"IF", 143, "bxx", kNumber, choose<RFNumeric>, kByWriter, {}, kChoice},
    {u"CASE", 317, "m", kDecimal, caseOf<RFNumeric>, kByServer, u"case( x when a then b when c then d... else e)",
     kCase},
    {u"CASE", 258, "N", kNumber, caseOf<RFNumeric>, kByServer, {}, kCase},
    {u"CASE", 259, "s", kText, caseOf<std::u16string_view>, kByServer, {}, kCase},
    {u"CASE", 260, "d", kDate, caseOf<RFDateTime>, kByServer, {}, kCase},
    {u"CASE", 261, "t", kTime, caseOf<RFDateTime>, kByServer, {}, kCase},
    {{}, kValueList, "", RFExprType::none, {}, kByServer, {}, kInternal},
    {{}, kRange, "", RFExprType::none, {}, kByServer, {}, kInternal},
    {{}, kIsEqual, "", RFExprType::none, {}, kByServer, {}, kInternal},
    {{}, kIsEqual + 1, "", RFExprType::none, {}, kByServer, {}, kInternal},
    {{}, kIsEqual + 2, "", RFExprType::none, {}, kByServer, {}, kInternal},
    {{}, kIsEqual + 3, "", RFExprType::none, {}, kByServer, {}, kInternal},
    {{}, kIsEqual + 4, "", RFExprType::none, {}, kByServer, {}, kInternal},
    {{}, kIsEqual + 5, "", RFExprType::none, {}, kByServer, {}, kInternal},
    {{}, 183, "", kText, textOfHost, kByServer, {}, kInternal},
    {{}, 184, "", kDate, dateOfHost, kByServer, {}, kInternal},
    {{}, 185, "", kNumber, numberOfHost, kByServer, {}, kInternal},
    {{}, 186, "", RFExprType::boolean, booleanOfHost, kByServer, {}, kInternal},
    {{}, 187, "", kTime, dateOfHost, kByServer, {}, kInternal},
    {{}, 337, "", kDecimal, numberOfHost, kByServer, {}, kInternal},
};

} // namespace

std::span<const RFExprOperation> rfChoices() {
    return kChoices;
}
