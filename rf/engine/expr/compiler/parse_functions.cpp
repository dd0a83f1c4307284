// Calls: functions with a plain list of operands, and the few that read their brackets in a way of their own.
#include "rf/engine/expr/compiler/parser.h"

#include "rf/engine/expr/called_groups.h"
#include "rf/engine/expr/functions/usage.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/totals/aggregate_kinds.h"
#include "runtime/format/format_fault.h"
#include "runtime/log.h"
#include "runtime/text/number_input.h"
#include "runtime/text/readings.h"
#include "runtime/text/text.h"
#include "runtime/value/number_text.h"
#include "vm/context.h"

#include <algorithm>
#include <set>

using namespace rfexpr;

namespace {

// Operands are written as one letter each, and those behind '|' may be left out. For "sN|N" this
// gives 2. Without a bar, find gives npos and the whole length counts.
size_t requiredCount(const RFExprOperation& row) {
    return std::min(row.operands.find('|'), row.operands.size());
}

// The bar takes up a place in the text but is no operand: "sN|N" has four characters and three
// operands.
size_t operandCount(const RFExprOperation& row) {
    return row.operands.size() - (row.operands.find('|') != row.operands.npos);
}

// Steps over the bar: in "sN|N" index 2 is not below the required 2, so position 3 is read. The
// index must be below operandCount, which is why parsePlainFunction drops shorter rows first.
char letterAt(const RFExprOperation& row, size_t index) {
    return row.operands[index < requiredCount(row) ? index : index + 1];
}

// The type of value that a function reads from a text by the rules of the user's region.
std::optional<RFValueType> typeReadBy(const RFExprOperation& row) {
    constexpr std::pair<std::u16string_view, RFValueType> kReaders[] = {
        {u"DATE", RFValueType::date},      {u"DATETIME", RFValueType::datetime}, {u"DEC", RFValueType::decimal},
        {u"INTEGER", RFValueType::number}, {u"LONG", RFValueType::number},       {u"NUMBER", RFValueType::number},
        {u"REAL", RFValueType::number}};
    const auto* const reader =
        std::ranges::find(kReaders, row.name, &std::pair<std::u16string_view, RFValueType>::first);
    // The row must take exactly one text. A row of the same name with another operand reads no
    // text, so there is nothing to doubt.
    return reader != std::end(kReaders) && row.operands == "s" ? std::optional(reader->second) : std::nullopt;
}

// Kept in instance.states, so that a text is warned of once for a report, however often it is
// compiled. Literals and formats share the set.
struct ToldDoubts {
    std::set<std::u16string> texts;
};

// Warns of literals like date('5/3/2026'), which is another day in another region, and of dates that do not exist.
void tellIfUnclear(RFInstance& instance, const RFExprOperation& row, const RFExprNode& operand) {
    const std::optional<RFValueType> type = typeReadBy(row);
    // Only a literal can be judged while the expression is parsed; other operands have no text
    // here.
    if (!type || operand.operation->token != kTextLiteral)
        return;
    const ShrRegion& region = instance.formats.region();
    // The text is read in two ways, once as a passed value and once by the region alone, and the
    // results are compared below.
    ShrPassedValue passed = shrReadPassed(operand.text, *type, region);
    const std::optional<RFValue> here = ShrParseValue(operand.text, *type, region);
    const std::u16string call = ShrLower(row.name) + u"('" + operand.text + u"')";
    // The insertion stands last in the condition, so a text counts as told only when its warning
    // is really due.
    if (rfIsDateTime(*type) && !passed.value && !here &&
        instance.states.of<ToldDoubts>().texts.insert(operand.text).second)
        ShrLog(ShrLogSeverity::warning, call + u" is null: there is no such day");
    // Both readings gave a value, but not the same one. The doubt then names the two, for instance
    // 5 March or 3 May for '5/3/2026'.
    if (passed.value && here && rfCompareValues(*passed.value, *here) != 0)
        passed.doubt = passed.value->view().asText() + u" or " + here->view().asText();
    if (!passed.doubt.empty() && instance.states.of<ToldDoubts>().texts.insert(operand.text).second)
        ShrLog(ShrLogSeverity::warning, call + u" can be " + passed.doubt + u", which the user's region decides");
}

// The same for string(amount, '0,00').
void tellIfNoFormat(RFInstance& instance, const RFExprOperation& row, const RFExprNode& value,
                    const RFExprNode& format) {
    if (row.name != u"STRING" || format.operation->token != kTextLiteral)
        return;
    // A format is judged against the type of the value it is applied to. Dates are judged as
    // datetime, and types that are neither numeric, date nor time as text.
    const RFValueType type = rfIsNumeric(value.type)          ? RFValueType::number
                             : value.type == RFExprType::date ? RFValueType::datetime
                             : value.type == RFExprType::time ? RFValueType::time
                                                              : RFValueType::string;
    const std::u16string fault = ShrFaultOfFormat(format.text, type);
    if (!fault.empty() && instance.states.of<ToldDoubts>().texts.insert(format.text).second)
        ShrLog(ShrLogSeverity::warning, u"string(..., '" + format.text + u"'): " + fault);
}

// Numeric types may be mixed with each other; another type fits only itself.
bool fitTogether(RFExprType a, RFExprType b) {
    return a == b || (rfIsNumeric(a) && rfIsNumeric(b));
}

} // namespace

// Names without a row in the operation table are looked for at the host. The paint flag is taken
// by the first call inside the brackets of a paint function and cleared at once: with f(g(1)) as
// its operand, f may return nothing, but g may not.
RFExprParser::Node RFExprParser::parseFunction(std::u16string_view name) {
    bool inPaint = std::exchange(m_inPaint, false);
    Rows rows = rfExprFindFunction(name);
    if (rows.empty())
        return parseUserFunction(name, inPaint);
    scanner.expect(ShrTokenClass::open);
    Node node = parseBuiltIn(rows);
    // If no call stood inside the brackets, the flag was not taken and would otherwise reach the
    // next function.
    m_inPaint = false;
    if (node && !scanner.expect(ShrTokenClass::close))
        fail(RFMessage::closeExpected);
    // An inner call fails before the one around it and leaves its remark first. Because a remark
    // is not replaced, the user reads about the innermost function or gets the closer hint from
    // parseCaseValues.
    if (hasFailed() && remark.empty())
        remark = u"It is called like this: " + ShrLower(rows[0]->name) + u"(" + rfExprOperandsOf(*rows[0]) + u").";
    return hasFailed() ? nullptr : std::move(node);
}

// Everything between the brackets.
RFExprParser::Node RFExprParser::parseBuiltIn(Rows rows) {
    // The first row of a name decides how the brackets are read for its other rows as well.
    switch (rows[0]->syntax) {
    case RFExprSyntax::choice:
        return parseChoice(rows);
    case RFExprSyntax::caseOf:
        return parseCase(rows);
    case RFExprSyntax::aggregate:
        return parseAggregate(rows);
    case RFExprSyntax::share:
    case RFExprSyntax::runningShare:
        return parseShare(rows[0]->syntax == RFExprSyntax::runningShare);
    case RFExprSyntax::column:
        return parseColumnFunction(*rows[0]);
    case RFExprSyntax::crosstab:
        return parseCrosstabFunction(rows);
    // A row with this syntax keeps the name from being looked for at the host, and the call is an
    // error whatever its operands are.
    case RFExprSyntax::refused:
        fail(RFMessage::functionArgumentNotValid);
        return nullptr;
    case RFExprSyntax::paint:
        // Tells parseUserFunction that a function without a result is welcome; parseFunction takes
        // the flag back.
        m_inPaint = true;
        break;
    case RFExprSyntax::plain:
    case RFExprSyntax::outside:
    case RFExprSyntax::internal:
        break;
    }
    return parsePlainFunction(rows);
}

// Each operand rules out the rows of the operation table that do not take its type. The first row that is left decides
// which message an error gets.
RFExprParser::Node RFExprParser::parsePlainFunction(Rows rows) {
    std::vector<const RFExprOperation*> candidates(rows.begin(), rows.end());
    std::vector<Node> operands;
    while (scanner.peek() != ShrTokenClass::close) {
        size_t index = operands.size();
        // Rows that have no operand at this index drop out before it is read. With rows for one
        // and for two operands, the second operand leaves the latter, and a third leaves none, so
        // the bracket should have closed.
        std::erase_if(candidates, [&](const RFExprOperation* row) { return operandCount(*row) <= index; });
        if (candidates.empty()) {
            fail(RFMessage::closeExpected);
            return nullptr;
        }
        if (index > 0 && !scanner.accept(u',')) {
            // While a required operand is still to come, the comma is what is missing. Once only
            // optional ones remain, the call could have ended here, so the bracket is asked for.
            fail(index < requiredCount(*candidates[0]) ? RFMessage::commaMissing : RFMessage::closeExpected);
            return nullptr;
        }
        // Taken before the types thin out the rows, because the list may be empty when the message
        // is needed.
        RFMessage wanted = rfExprWants(letterAt(*candidates[0], index));
        Node operand = require(parseExpression(), wanted);
        if (!operand)
            return nullptr;
        std::erase_if(candidates,
                      [&](const RFExprOperation* row) { return !rfExprAccepts(letterAt(*row, index), operand->type); });
        if (candidates.empty()) {
            fail(wanted);
            return nullptr;
        }
        operands.push_back(std::move(operand));
    }
    // A row that is left may still need more operands than were given. The first one in table
    // order that has enough wins, so the order of rows with the same name matters.
    for (const RFExprOperation* row : candidates)
        if (operands.size() >= requiredCount(*row)) {
            // The warnings need the operands and must come before makeNode takes them.
            if (operands.size() == 1)
                tellIfUnclear(m_context.instance, *row, *operands[0]);
            if (operands.size() == 2)
                tellIfNoFormat(m_context.instance, *row, *operands[0], *operands[1]);
            return makeNode(*row, std::move(operands));
        }
    // Some row is left at this point, since the loop returns as soon as there is none. Without
    // operands the message names what that row wants first.
    fail(operands.empty() ? rfExprWants(letterAt(*candidates[0], 0)) : RFMessage::commaMissing);
    return nullptr;
}

// The expression is read even if the comma is missing. Callers must therefore ask hasFailed()
// before they use the node.
RFExprParser::Node RFExprParser::parseNextOperand() {
    if (!scanner.accept(u','))
        fail(RFMessage::commaMissing);
    return require(parseExpression());
}

// Reads a condition and two branches. The branches must fit together: 1 and 2.5 do, while 1 and
// 'x' end in branchTypesDiffer. Each step asks hasFailed() first, because a failed operand may be
// null.
RFExprParser::Node RFExprParser::parseChoice(Rows rows) {
    std::vector<Node> operands;
    operands.push_back(require(parseExpression(), RFMessage::wantsBoolean));
    if (!hasFailed() && operands[0]->type != RFExprType::boolean)
        fail(RFMessage::wantsBoolean);
    for (int branch = 0; branch < 2 && !hasFailed(); ++branch)
        operands.push_back(parseNextOperand());
    if (!hasFailed() && !fitTogether(operands[1]->type, operands[2]->type))
        fail(RFMessage::branchTypesDiffer);
    if (hasFailed())
        return nullptr;

    auto fits = [&](const RFExprOperation* row) {
        return rfExprAccepts(row->operands[1], operands[1]->type) && rfExprAccepts(row->operands[2], operands[2]->type);
    };
    // The result is used without a comparison with the end, so the last row of such a function
    // must go on taking any pair of branches.
    const RFExprOperation* row = *std::ranges::find_if(rows, fits); // the last one takes anything
    return makeNode(*row, std::move(operands));
}

// CASE(tested WHEN values THEN result ... ELSE result)
RFExprParser::Node RFExprParser::parseCase(Rows rows) {
    // The operands stand in the order of the text: the tested value, then a value list and a
    // result for each WHEN, then the result of ELSE. One WHEN makes three operands and ELSE a
    // fourth, so an even number tells that there is an ELSE.
    std::vector<Node> operands;
    operands.push_back(require(parseExpression()));
    // These point to nodes that the operands own. The nodes stay where they are when the vector
    // grows.
    std::vector<const RFExprNode*> results;
    auto takeResult = [&] {
        operands.push_back(require(parseExpression()));
        if (!hasFailed())
            results.push_back(operands.back().get());
    };
    while (!hasFailed() && scanner.acceptWord(u"when")) {
        operands.push_back(parseCaseValues(operands[0]->type));
        if (!hasFailed() && !scanner.acceptWord(u"then"))
            fail(RFMessage::expressionNotValid);
        takeResult();
    }
    // At least one WHEN with a result is required; ELSE alone is not enough.
    if (results.empty())
        fail(RFMessage::functionArgumentNotValid);
    if (!hasFailed() && scanner.acceptWord(u"else"))
        takeResult();
    if (hasFailed())
        return nullptr;

    // One row has to accept each of the results, that of ELSE included. The first such row in the
    // table is taken.
    for (const RFExprOperation* row : rows)
        if (std::ranges::all_of(results, [&](const RFExprNode* r) { return rfExprAccepts(row->operands[0], r->type); }))
            return makeNode(*row, std::move(operands));
    fail(RFMessage::functionArgumentNotValid);
    return nullptr;
}

// Values separated by commas: a single one, "low to high", or "is" with a comparison.
RFExprParser::Node RFExprParser::parseCaseValues(RFExprType tested) {
    // The order must follow that of the tokens from kIsEqual on, as the position is added to it:
    // ">" is the third sign and gives kIsEqual + 2.
    static constexpr std::u16string_view kComparisons[] = {u"=", u">=", u">", u"<=", u"<", u"<>"};
    std::vector<Node> values;
    do {
        std::vector<Node> operands;
        // 0 stands for a single value, which gets no node around it.
        int token = 0;
        if (scanner.acceptWord(u"is")) {
            auto sign = scanner.next(ShrTokenClass::punctuation);
            auto comparison = std::ranges::find(kComparisons, sign.value_or(u""));
            if (comparison == std::end(kComparisons)) {
                fail(RFMessage::expressionNotValid);
                return nullptr;
            }
            token = kIsEqual + int(comparison - std::begin(kComparisons));
        } else if (ShrTokenizer ahead = scanner; ahead.peek() == ShrTokenClass::punctuation) {
            // Read from a copy of the scanner, so nothing is consumed. The remark is no error by
            // itself; it is there to explain one if the expression behind it cannot be read.
            const std::u16string sign(*ahead.next(ShrTokenClass::punctuation));
            if (std::ranges::count(kComparisons, sign) > 0)
                remark = u"A comparison begins with \"is\": when is " + sign + u" ...";
        }
        operands.push_back(require(parseExpression()));
        // Only a plain value can begin a range: after a comparison the token is set, and "to" is
        // left unread.
        if (!hasFailed() && token == 0 && scanner.acceptWord(u"to")) {
            token = kRange;
            operands.push_back(require(parseExpression()));
        }
        // Both ends of a range must fit the tested value. The failure is asked about first, as an
        // operand may be null.
        bool fit = !hasFailed() && std::ranges::all_of(operands, [&](const Node& operand) {
            return fitTogether(operand->type, tested);
        });
        if (!fit) {
            fail(RFMessage::expressionNotValid);
            return nullptr;
        }
        values.push_back(token == 0 ? std::move(operands[0]) : makeNode(rfExprOperation(token), std::move(operands)));
    } while (!hasFailed() && scanner.accept(u','));
    // Even a single value is wrapped in a list, so each WHEN adds exactly two operands to its
    // CASE, this list and the result.
    return hasFailed() ? nullptr : makeNode(rfExprOperation(kValueList), std::move(values));
}

// The order within the brackets is fixed: the argument, for ranked totals also an order and a
// position, then the range, then distinct, as in sum(a for group 1 distinct b).
RFExprParser::Node RFExprParser::parseAggregate(Rows rows) {
    auto aggregate = std::make_shared<RFAggregate>();
    aggregate->argument = require(parseExpression(), rfExprWants(rows.back()->operands[0]));
    if (rows[0]->total->isRanked) {
        if (!hasFailed())
            aggregate->order = parseNextOperand();
        if (!hasFailed())
            aggregate->position = parseNextOperand();
        if (!hasFailed() && !rfIsNumeric(aggregate->position->type))
            fail(RFMessage::wantsNumber);
    }
    if (hasFailed())
        return nullptr;
    auto row = std::ranges::find_if(
        rows, [&](const RFExprOperation* row) { return rfExprAccepts(row->operands[0], aggregate->argument->type); });
    if (row == rows.end()) {
        fail(rfExprWants(rows.back()->operands[0]));
        return nullptr;
    }
    // The range has to be read first. It refuses any word but "for", so "distinct" can stand only
    // behind a range.
    parseRange(*aggregate);
    parseDistinct(*aggregate);
    return makeAggregate(**row, std::move(aggregate));
}

// Puts the total on a node without operands; its expressions hang in the aggregate. Failures of
// parseRange and parseDistinct, which report none to their caller, end here.
RFExprParser::Node RFExprParser::makeAggregate(const RFExprOperation& operation,
                                               std::shared_ptr<RFAggregate> aggregate) {
    if (hasFailed())
        return nullptr;
    // A total lies one level above its deepest part: parts of depth 2 and 3 give 4. makeNode gets
    // no operands to count, so the depth is set by hand.
    int depth = 0;
    for (const RFExprNode* part : aggregate->expressions()) {
        if (rfExprContainsAggregate(*part))
            fail(RFMessage::nestedAggregate);
        depth = std::max<int>(depth, part->depth);
    }
    Node node = hasFailed() ? nullptr : makeNode(operation);
    if (!node)
        return nullptr;
    aggregate->kind = operation.total;
    aggregate->type = node->type;
    node->aggregate = std::move(aggregate);
    node->depth = int16_t(depth + 1);
    node->mayRunHost = true; // a total that is stale is computed when it is read
    return node;
}

// "for all", "for page", "for group 1", "for 1". Gives the word behind "for".
std::u16string RFExprParser::parseRange(RFAggregate& aggregate) {
    struct Range {
        std::u16string_view word;
        RFAggregateRange range;
    };
    // Three words lead to the same range. The word itself is returned because parseShare has to
    // tell "crosstab" from the other two.
    static constexpr Range kRanges[] = {
        {u"all", kOverAllRows},     {u"page", kOverPage},     {u"graph", kOverObject},
        {u"crosstab", kOverObject}, {u"object", kOverObject},
    };
    // The range may be left out. Anything but a word, such as the closing bracket, leaves the
    // range of the aggregate as it was.
    if (hasFailed() || scanner.peek() != ShrTokenClass::word)
        return {};
    if (!scanner.acceptWord(u"for")) {
        fail(RFMessage::expressionNotValid);
        return {};
    }
    for (const Range& range : kRanges) {
        if (scanner.acceptWord(range.word)) {
            aggregate.range = range.range;
            return std::u16string(range.word);
        }
    }
    // The word "group" is optional, so "for group 1" and "for 1" mean the same.
    scanner.acceptWord(u"group");
    auto digits = scanner.next(ShrTokenClass::integer);
    // Groups count from 1 in the text and from 0 in the aggregate: "for group 2" stores 1. The
    // number is compared with the group count while it is still a double, before it is narrowed,
    // so a huge one is refused instead of wrapping round.
    double group = digits ? rfReadNumber(*digits).value_or(0) : 0;
    if (!digits)
        fail(RFMessage::expressionNotValid);
    else if (group < 1 || group > m_context.groupCount())
        fail(RFMessage::groupLevelNotValid);
    else
        aggregate.range = int16_t(group - 1);
    return {};
}

// "distinct" alone, or with the values that must differ.
void RFExprParser::parseDistinct(RFAggregate& aggregate) {
    if (hasFailed() || scanner.peek() != ShrTokenClass::word)
        return;
    if (!scanner.acceptWord(u"distinct")) {
        fail(RFMessage::functionArgumentNotValid);
        return;
    }
    aggregate.isDistinct = true;
    // The flag with an empty distinctBy means "distinct" alone.
    if (scanner.peek() == ShrTokenClass::close)
        return;
    do {
        Node value = require(parseExpression());
        // Booleans, bitmaps, paint and rich text cannot serve to tell rows apart here.
        bool isComparable = value && (value->type == RFExprType::text || value->type == RFExprType::time ||
                                      value->type == RFExprType::date || rfIsNumeric(value->type));
        if (!isComparable)
            fail(RFMessage::functionArgumentNotValid);
        // A refused value is stored too, possibly null. That does no harm, as makeAggregate stops
        // at the recorded failure before it looks at the list.
        aggregate.distinctBy.push_back(std::move(value));
    } while (!hasFailed() && scanner.accept(u','));
}

// PERCENT is the value divided by the sum of all; its running form divides the sum so far.
RFExprParser::Node RFExprParser::parseShare(bool isRunning) {
    // Builds a division from ordinary nodes. With a value of 5 and a sum of 20 the result is 0.25,
    // not 25.
    auto total = std::make_shared<RFAggregate>();
    total->argument = require(parseExpression(), RFMessage::wantsNumber);
    if (!hasFailed() && !rfIsNumeric(total->argument->type))
        fail(RFMessage::wantsNumber);
    // parseRange stands first in the condition because it has to consume the range in both forms;
    // only the plain form refuses a crosstab.
    if (parseRange(*total) == u"crosstab" && !isRunning)
        fail(RFMessage::percentInCrosstab);
    // The running form leaves "distinct" unread, and parseFunction then misses its closing
    // bracket.
    if (!isRunning)
        parseDistinct(*total);
    if (hasFailed())
        return nullptr;

    bool isDecimal = total->argument->type == RFExprType::decimal;
    std::vector<Node> operands;
    if (isRunning) {
        auto running = std::make_shared<RFAggregate>();
        running->range = total->range;
        // The argument is needed above and below the division line, and each side gets a tree of
        // its own.
        running->argument = total->argument->clone();
        operands.push_back(makeAggregate(rfExprOperation(isDecimal ? kDecimalRunningSum : kRunningSum), running));
    } else {
        operands.push_back(total->argument->clone());
    }
    operands.push_back(makeAggregate(rfExprOperation(isDecimal ? kDecimalSum : kSum), total));
    // If one of the totals was refused, the operands may hold a null. The failure is therefore
    // asked about before makeNode is reached.
    return hasFailed() ? nullptr : makeNode(rfExprOperation(kDivide), std::move(operands));
}

RFExprParser::Node RFExprParser::parseColumnFunction(const RFExprOperation& operation) {
    std::vector<Node> operands;
    operands.push_back(require(parseExpression(), RFMessage::columnNumberNotValid));
    if (hasFailed())
        return nullptr;
    // The operand must be a column itself. An expression such as a + 1 has a value but names no
    // column, and is refused.
    if (!rfExprIsColumn(*operands[0])) {
        fail(RFMessage::columnNumberNotValid);
        return nullptr;
    }
    Node node = makeNode(operation, std::move(operands));
    if (node)
        node->mayRunHost = true;
    return node;
}

// The number of a value of the crosstab; in the long form with a level of its columns and the text that stands there.
RFExprParser::Node RFExprParser::parseCrosstabFunction(Rows rows) {
    auto integer = [this] {
        // After a failure the number is 0 and parsing goes on; the code below asks hasFailed()
        // before it gives a node away.
        auto digits = scanner.next(ShrTokenClass::integer);
        if (!digits)
            fail(RFMessage::functionArgumentNotValid);
        return digits ? rfToInteger(rfReadNumber(*digits).value_or(0)) : 0;
    };
    int number = integer();
    bool isLongForm = !hasFailed() && scanner.accept(u',');
    // The table must hold the short form in the first row and the long one in the second. A call
    // with (1, 2, 'East') takes the second and stores number 1, level 2 and the text East.
    Node node = makeNode(*rows[isLongForm ? 1 : 0]);
    node->number = number;
    if (!isLongForm)
        return hasFailed() ? nullptr : std::move(node);
    node->level = integer();
    if (!hasFailed() && !scanner.accept(u','))
        fail(RFMessage::commaMissing);
    // Only a quoted literal is taken, as the text is stored in the node and not evaluated.
    auto text = hasFailed() ? std::nullopt : scanner.next(ShrTokenClass::quoted);
    if (!text) {
        fail(RFMessage::functionArgumentNotValid);
        return nullptr;
    }
    node->text = *text;
    return node;
}

// Date becomes datetime because the expression type does not tell them apart; parseUserFunction
// corrects this for date columns. Types without a case here, such as bitmaps, go to the host as
// text.
VmType rfExprHostType(RFExprType type) {
    switch (type) {
    case RFExprType::number:
        return VmType::number;
    case RFExprType::boolean:
        return VmType::boolean;
    case RFExprType::time:
        return VmType::time;
    case RFExprType::date:
        return VmType::datetime;
    case RFExprType::decimal:
        return VmType::decimal;
    default:
        return VmType::text;
    }
}

namespace {

// 0: expressions cannot take such a value.
int callToken(VmType returned, bool mayBeNothing) {
    // Asked before the numeric types, so that a decimal is not taken for a plain number if
    // VmIsNumericType holds for it as well.
    if (returned == VmType::decimal)
        return kDecimalCall;
    if (VmIsNumericType(returned))
        return kNumberCall;
    switch (returned) {
    case VmType::text:
    case VmType::character:
        return kTextCall;
    case VmType::boolean:
        return kBooleanCall;
    case VmType::date:
    case VmType::datetime:
        return kDateCall;
    case VmType::time:
        return kTimeCall;
    case VmType::none:
        // A function without a result can only be called for its effect, which is accepted inside
        // paint. Its call then counts as text.
        return mayBeNothing ? kTextCall : 0;
    default:
        return 0;
    }
}

} // namespace

// Reads the operands first, because the host chooses the function by their types as well as by the
// name. inPaint allows a function that returns nothing.
RFExprParser::Node RFExprParser::parseUserFunction(std::u16string_view name, bool inPaint) {
    VmContext* host = m_context.instance.host;
    if (!host)
        return nullptr;
    scanner.expect(ShrTokenClass::open);
    std::vector<Node> operands;
    std::vector<VmType> types;
    while (!hasFailed() && scanner.peek() != ShrTokenClass::close) {
        if (!operands.empty() && !scanner.accept(u',')) {
            fail(RFMessage::closeExpected);
            break;
        }
        operands.push_back(require(parseExpression(), RFMessage::closeExpected));
        // A column of dates is announced as a date, although its expression type would make it a
        // datetime.
        if (!hasFailed())
            types.push_back(operands.back()->operation->token == kDateColumn ? VmType::date
                                                                             : rfExprHostType(operands.back()->type));
    }
    if (hasFailed())
        return nullptr;
    // Without a failure the loop ends only in front of the closing bracket, so this just consumes
    // it.
    scanner.expect(ShrTokenClass::close);

    VmResolvedFunction function = host->VmResolveUserFunction(name, types);
    // The group is noted for each compiled call, repeated ones included. Beyond kMost it is no
    // longer noted, but the call still compiles.
    if (!function.group.empty())
        if (auto& groups = m_context.instance.states.of<RFCalledGroups>().names; groups.size() < RFCalledGroups::kMost)
            groups.push_back(function.group);
    int token = callToken(function.returnType, inPaint);
    // An unknown name gets a message of its own. A function that exists but does not suit the
    // operands, or returns something that expressions cannot take, gets the one about arguments.
    if (function.status == VmResolvedFunction::Status::unknownName)
        fail(RFMessage::unknownFunction);
    else if (function.status != VmResolvedFunction::Status::found || token == 0)
        fail(RFMessage::functionArgumentNotValid);
    Node node = hasFailed() ? nullptr : makeNode(rfExprOperation(token), std::move(operands));
    if (node) {
        // The operation tells only the type of the result, so the node has to carry the name of
        // the function.
        node->text = name;
        node->mayRunHost = true;
    }
    return node;
}
