/*
 * Turns the text of an expression into a tree of typed nodes by climbing operator precedences.
 * parseExpression limits the nesting and calls parseOperators, which reads values through
 * parseOperand and joins them with combine, parseLike, parseIn or parseBetween. These choose an
 * operation that fits the operand types, and makeNode builds the node, carrying depth and
 * mayRunHost upwards. Errors are shared state: after a failure a node may be null, so hasFailed or
 * the node itself must be checked before operands are used. The scanner is shared too, and a
 * method that reads too far moves it back. Meanwhile, m_partsOfSql collects the places where SQL
 * would group the conditions differently, for asSqlReads.
 */
#include "rf/engine/expr/compiler/parser.h"

#include "rf/engine/expr/functions/usage.h"
#include "rf/engine/report/messages.h"
#include "runtime/stack_room.h"
#include "runtime/text/text.h"
#include "runtime/value/datetime_text.h"

#include <algorithm>

using namespace rfexpr;

namespace {

// Deeper trees are refused: they could overrun the stack when they are read, evaluated or released.
constexpr int kDeepest = 1000;
// Reading one pair of parentheses takes far more of the stack, and threads may have as little as 1 MB. So many are
// always read, and more of them while there is room on the stack.
constexpr int kAlwaysRead = 250;
// 512 KB, half of such a 1 MB stack. Nesting levels up to 250 are read without asking, those up to
// 1000 only while this much is left.
constexpr size_t kLeastStackRoom = 1 << 19;

constexpr int kSpecialPrecedence = 4; // like, in, between

// Names that are no operators give 0, which is below the lowest level parseOperators is called
// with, and so end its loop. "and" and "or" share a level: "a or b and c" is read as "(a or b) and
// c".
int precedenceOf(std::u16string_view name) {
    static constexpr std::pair<std::u16string_view, int> kPrecedences[] = {
        {u"and", 1},
        {u"or", 1},
        {u"<", 2},
        {u"<=", 2},
        {u"<>", 2},
        {u"=", 2},
        {u">", 2},
        {u">=", 2},
        {u"like", kSpecialPrecedence},
        {u"in", kSpecialPrecedence},
        {u"between", kSpecialPrecedence},
        {u"+", 5},
        {u"-", 5},
        {u"*", 6},
        {u"/", 6},
        {u"^", 7},
    };
    for (auto [sign, precedence] : kPrecedences)
        if (sign == name)
            return precedence;
    return 0;
}

// isComparison is defined by this table: a sign without an opposite here does not count as a
// comparison, even if it has a precedence.
std::u16string_view oppositeOf(std::u16string_view comparison) {
    static constexpr std::u16string_view kOpposites[][2] = {
        {u"<", u">="}, {u"<=", u">"}, {u"<>", u"="}, {u"=", u"<>"}, {u">", u"<="}, {u">=", u"<"},
    };
    for (const auto& [sign, opposite] : kOpposites)
        if (sign == comparison)
            return opposite;
    return {};
}

bool isComparison(std::u16string_view name) {
    return !oppositeOf(name).empty();
}

// These are one node with many operands when they are chained, so that long lists of conditions stay flat.
bool isChained(int token) {
    return token == kAnd || token == kOr || token == kAdd || token == kConcatenate;
}

bool isTextColumn(const RFExprNode& node) {
    return node.operation->token == kTextColumn;
}
bool isTextLiteral(const RFExprNode& node) {
    return node.operation->token == kTextLiteral;
}

// SQL has its days in quotes: '2026-03-01' is one beside a date.
void readQuotedDay(RFExprNode& value, RFExprType other) {
    if (other != RFExprType::date || !isTextLiteral(value))
        return;
    // The text must be a single date or datetime token to its very end. '2026-03-01 x' therefore
    // stays a text, and the caller then reports that the types do not fit.
    ShrTokenizer scanner(value.text);
    const bool isDay = scanner.peek() == ShrTokenClass::date;
    if (!isDay && scanner.peek() != ShrTokenClass::datetime)
        return;
    const std::optional<RFDateTime> moment = rfReadDateTime(*scanner.next(scanner.peek()));
    if (!moment || scanner.peek() != ShrTokenClass::end)
        return;
    // The finished node is changed in place. Operation, type and literal have to change together,
    // because the choice of the operator's row afterwards looks at the type.
    value.operation = &rfExprOperation(isDay ? kDateLiteral : kDateTimeLiteral);
    value.type = RFExprType::date;
    value.literal = RFValueView::ofDateTime(*moment, isDay ? RFValueType::date : RFValueType::datetime);
}

} // namespace

std::u16string RFExprParser::message() const {
    return hasFailed() ? rfLoadMessage(m_error) : std::u16string();
}

// Each letter names what one operand of an operation may be. 'N' takes decimals where 'n' does
// not, 'T' takes dates besides times, and a letter without a case takes everything that has a
// type.
bool rfExprAccepts(char letter, RFExprType type) {
    switch (letter) {
    case 's':
        return type == RFExprType::text;
    case 'n':
        return type == RFExprType::number;
    case 'N':
        return rfIsNumeric(type);
    case 'm':
        return type == RFExprType::decimal;
    case 'b':
        return type == RFExprType::boolean;
    case 'd':
        return type == RFExprType::date;
    case 't':
        return type == RFExprType::time;
    case 'T':
        return type == RFExprType::time || type == RFExprType::date;
    case 'p':
        return type == RFExprType::bitmap;
    default:
        return type != RFExprType::none;
    }
}

RFMessage rfExprWants(char letter) {
    switch (letter) {
    case 's':
        return RFMessage::wantsText;
    case 'b':
        return RFMessage::wantsBoolean;
    case 'd':
        return RFMessage::wantsDate;
    case 't':
    case 'T':
        return RFMessage::wantsTime;
    case 'x':
        return RFMessage::functionArgumentNotValid;
    default:
        return RFMessage::wantsNumber;
    }
}

// The null node is still returned after the error, so callers have to check before they
// dereference it.
RFExprParser::Node RFExprParser::require(Node node, RFMessage otherwise) {
    if (!node)
        fail(otherwise);
    return node;
}

RFExprParser::Node RFExprParser::makeNode(const RFExprOperation& operation, std::vector<Node> operands) {
    auto node = std::make_unique<RFExprNode>(operation);
    node->mayRunHost = operation.syntax == RFExprSyntax::outside;
    // Operands must not be null here, which is why callers check hasFailed before they hand them
    // over.
    for (const Node& operand : operands) {
        node->depth = std::max<int16_t>(node->depth, operand->depth + 1);
        node->mayRunHost |= operand->mayRunHost;
    }
    node->operands = std::move(operands);
    if (node->depth > kDeepest) {
        fail(RFMessage::expressionNotValid);
        return nullptr;
    }
    // The operands are already in place for prepare. The text, number or literal of a leaf is not,
    // since callers fill those in after makeNode returns.
    if (operation.prepare)
        node->prepared = operation.prepare(*node);
    return node;
}

RFExprParser::Node RFExprParser::parseExpression() {
    if (hasFailed())
        return nullptr;
    // m_nesting counts the calls of parseExpression that are still open, as for parentheses,
    // "not", the pattern of "like" and the values of "in".
    if (m_nesting == kDeepest || (m_nesting >= kAlwaysRead && ShrStackRoom() < kLeastStackRoom)) {
        fail(RFMessage::expressionNotValid);
        return nullptr;
    }
    ++m_nesting;
    Node node = parseOperators(1);
    --m_nesting;
    // A node may have been built before the error was found; it is dropped, so that no partial
    // tree gets out.
    return hasFailed() ? nullptr : std::move(node);
}

RFExprParser::Operator RFExprParser::readOperator() {
    Operator found;
    auto read = [this] {
        // The token is consumed even if it is no operator. parseOperators keeps the position from
        // before and goes back to it.
        auto token = scanner.next(ShrTokenClass::punctuation);
        if (!token)
            token = scanner.next(ShrTokenClass::word);
        return token ? ShrLower(*token) : std::u16string();
    };
    found.name = read();
    if (found.name == u"not") {
        found.isNegated = true;
        found.name = read();
        // "a not = b" simply becomes "a <> b". For like, in and between isNegated stays set, and
        // parseOperators wraps the result in a "not" node; anything else behind "not" is an error.
        if (isComparison(found.name)) {
            found.isNegated = false;
            found.name = oppositeOf(found.name);
        } else if (precedenceOf(found.name) != kSpecialPrecedence) {
            fail(RFMessage::expressionNotValid);
        }
    }
    found.precedence = precedenceOf(found.name);
    return found;
}

// Everything down to the given precedence; operators of one precedence belong together from the left.
RFExprParser::Node RFExprParser::parseOperators(int lowestPrecedence) {
    constexpr size_t kNone = std::u16string_view::npos;
    Node left = parseOperand();
    size_t firstJoin = kNone, behindLastOr = kNone;
    while (left) {
        size_t before = scanner.position();
        Operator sign = readOperator();
        if (hasFailed())
            return nullptr;
        // The operator belongs to a caller further out, or to no expression at all, so it is put
        // back. m_firstJoin is handed to parseOperand, which needs it after a "not"; the outermost
        // level of an expression returns last, so its value is the one that remains.
        if (sign.precedence < lowestPrecedence) {
            scanner.moveTo(before);
            m_firstJoin = firstJoin;
            return left;
        }
        const size_t behindSign = scanner.position();
        // An ordinary right side is read one level higher, so an equal operator comes back to this
        // loop: 10 - 4 - 3 is (10 - 4) - 3 = 3, and 2 ^ 3 ^ 2 is 64. In 2 + 3 * 4 the right side
        // takes the "*" itself.
        if (sign.name == u"like")
            left = parseLike(std::move(left));
        else if (sign.name == u"in")
            left = parseIn(std::move(left));
        else if (sign.name == u"between")
            left = parseBetween(std::move(left));
        else
            left = combine(sign, std::move(left), require(parseOperators(sign.precedence + 1)));
        if (sign.precedence == 1)
            firstJoin = std::min(firstJoin, before);
        // The right side has been read by now, so the scanner stands at the end of the part to
        // note. behindLastOr is kept through further "and"s, which lets noteAnd extend the same
        // part.
        if (sign.name == u"and" && behindLastOr != kNone)
            noteAnd(behindLastOr);
        behindLastOr = sign.name == u"or" ? behindSign : behindLastOr;
        if (left && sign.isNegated) {
            std::vector<Node> operands;
            operands.push_back(std::move(left));
            left = makeNode(rfExprOperation(kNot), std::move(operands));
        }
    }
    return left;
}

// "a or b and c" is "a or (b and c)" in SQL, and so is each further "and".
void RFExprParser::noteAnd(size_t behindLastOr) {
    // In "a or b and c and d" the part "b and c" is replaced by "b and c and d", so one pair of
    // brackets surrounds the whole chain.
    if (!m_partsOfSql.empty() && m_partsOfSql.back().begin == behindLastOr)
        m_partsOfSql.pop_back();
    m_partsOfSql.push_back({behindLastOr, scanner.position()});
}

std::u16string RFExprParser::asSqlReads() const {
    std::u16string text(m_text);
    std::vector<std::pair<size_t, char16_t>> brackets;
    for (const Part& part : m_partsOfSql) {
        // Blanks are skipped, so the bracket stands right before the first word; the minimum
        // covers a search that finds nothing.
        brackets.emplace_back(std::min(m_text.find_first_not_of(u' ', part.begin), part.end), u'(');
        brackets.emplace_back(part.end, u')');
    }
    // Inserting from the back keeps the earlier positions valid. For "a or b and c" the ")" goes
    // in at 12, then the "(" at 5, which gives "a or (b and c)".
    std::ranges::sort(brackets, std::greater());
    for (const auto& [at, bracket] : brackets)
        text.insert(at, 1, bracket);
    // An empty result says that no part was noted, not that the expression is empty.
    return brackets.empty() ? std::u16string() : text;
}

// "not" takes everything up to the end of the expression, "-" the next value only.
RFExprParser::Node RFExprParser::parseOperand() {
    std::vector<Node> operands;
    constexpr std::u16string_view kNotWord = u"not";
    if (scanner.acceptWord(kNotWord)) {
        const size_t begin = scanner.position() - kNotWord.size();
        operands.push_back(require(parseExpression(), RFMessage::wantsBoolean));
        // "not a and b" negates the whole "a and b" here, while SQL negates only "a". The part
        // noted runs from "not" to the first "and" or "or" on its level.
        if (m_firstJoin != std::u16string_view::npos)
            m_partsOfSql.push_back({begin, m_firstJoin});
        if (hasFailed())
            return nullptr;
        if (operands[0]->type != RFExprType::boolean) {
            fail(RFMessage::wantsBoolean);
            return nullptr;
        }
        return makeNode(rfExprOperation(kNot), std::move(operands));
    }
    if (!scanner.accept(u'-'))
        return parsePrimary();

    // Only one value is taken, before any operator is looked at, so -2 ^ 2 squares -2 and gives 4.
    Node node = parsePrimary();
    if (!node || !rfIsNumeric(node->type)) {
        fail(RFMessage::wantsNumber);
        return nullptr;
    }
    // A plain number is negated at once and needs no extra node. Other values, decimal literals
    // included, get a node that negates them during evaluation.
    if (node->operation->token == kNumberLiteral) {
        node->literal = RFNumeric::of(node->literal).negated().view();
        return node;
    }
    bool isDecimal = node->type == RFExprType::decimal;
    operands.push_back(std::move(node));
    return makeNode(rfExprOperation(isDecimal ? kNegateDecimal : kNegate), std::move(operands));
}

RFExprParser::Node RFExprParser::combine(const Operator& sign, Node left, Node right) {
    if (!left || !right)
        return nullptr;
    // Both directions are tried because the day may stand on either side. Two quoted texts remain
    // texts, as neither of them is a date.
    if (isComparison(sign.name)) {
        readQuotedDay(*left, right->type);
        readQuotedDay(*right, left->type);
    }
    // The first row whose two letters accept the operand types wins, so the order of the rows
    // matters when several would fit.
    for (const RFExprOperation* row : rfExprFindOperator(sign.name)) {
        if (!rfExprAccepts(row->operands[0], left->type) || !rfExprAccepts(row->operands[1], right->type))
            continue;
        // For "a + b + c" the node of "a + b" simply gets a third operand. Only the left side is
        // merged: "a and (b and c)" keeps its inner node. Since makeNode is not called, depth and
        // mayRunHost are brought up to date by hand.
        if (isChained(row->token) && left->operation->token == row->token) {
            left->depth = std::max<int16_t>(left->depth, right->depth + 1);
            left->mayRunHost |= right->mayRunHost;
            left->operands.push_back(std::move(right));
            return left;
        }
        const RFExprOperation* operation = row;
        // 'x' = column is turned around, so that the special form finds the column first and the
        // literal second. Two columns, or two literals, keep the general row.
        if (sign.name == u"=" && isTextColumn(*right) && isTextLiteral(*left))
            std::swap(left, right);
        if (sign.name == u"=" && isTextColumn(*left) && isTextLiteral(*right))
            operation = &rfExprOperation(kTextColumnEqualsLiteral);
        std::vector<Node> operands;
        operands.push_back(std::move(left));
        operands.push_back(std::move(right));
        return makeNode(*operation, std::move(operands));
    }

    // No row fitted, so the message is chosen by the kind of sign. In "a like 'x%' and b = 1" the
    // pattern swallows the "and", which is why a text is asked for there instead of a condition.
    bool joinsConditions = sign.precedence == 1;
    if (joinsConditions)
        fail(m_inLikePattern ? RFMessage::wantsText : RFMessage::wantsBoolean);
    else if (isComparison(sign.name) && left->type != right->type)
        fail(RFMessage::typesDiffer);
    else
        fail(RFMessage::wantsNumber);
    explainOperands(sign.name, left->type, right->type);
    return nullptr;
}

void RFExprParser::explainOperands(std::u16string_view sign, RFExprType left, RFExprType right) {
    if (m_inLikePattern) {
        remark = u"Everything behind \"like\" is its pattern: put parentheses around the whole condition.";
        return;
    }
    // True when exactly one side is a text. Only then, and only for comparisons, in and between,
    // does a hint about quotes or the way to write a day follow; otherwise the sentence ends with
    // a full stop.
    const bool hasText = (left == RFExprType::text) != (right == RFExprType::text);
    remark = std::u16string(rfExprWordFor(left)) + u" stands before \"" + std::u16string(sign) + u"\", and " +
             std::u16string(rfExprWordFor(right)) + u" behind it";
    remark[0] = ShrUpper(remark[0]);
    if (!hasText || (!isComparison(sign) && precedenceOf(sign) != kSpecialPrecedence))
        remark += u".";
    else
        remark += left == RFExprType::date || right == RFExprType::date ? u": write a day as 2026-03-01."
                                                                        : u": only texts stand in quotes.";
}

// The pattern is a whole expression: conditions that follow it belong to it.
RFExprParser::Node RFExprParser::parseLike(Node subject) {
    std::vector<Node> operands;
    operands.push_back(std::move(subject));
    // The former value is restored afterwards, because one "like" can stand inside the pattern of
    // another. The flag is already back when the "escape" text is read.
    bool wasInPattern = std::exchange(m_inLikePattern, true);
    operands.push_back(require(parseExpression(), RFMessage::expressionNotValid));
    m_inLikePattern = wasInPattern;
    if (!hasFailed() && scanner.acceptWord(u"escape"))
        operands.push_back(require(parseExpression(), RFMessage::expressionNotValid));
    if (hasFailed())
        return nullptr;
    if (!std::ranges::all_of(operands, [](const Node& operand) { return operand->type == RFExprType::text; })) {
        fail(RFMessage::wantsText);
        return nullptr;
    }
    return makeNode(rfExprOperation(kLike), std::move(operands));
}

namespace {

// IN and BETWEEN have one row for each type; the first value in the brackets decides, but one decimal keeps all exact.
const RFExprOperation* formFor(std::u16string_view name, std::span<const std::unique_ptr<RFExprNode>> values) {
    const auto isDecimal = [](const auto& value) { return value->type == RFExprType::decimal; };
    // At least one value is needed for front(); parseIn and parseBetween see to that. If a decimal
    // stands anywhere, as second value behind a plain number for example, the decimal row is used
    // for all.
    const RFExprType deciding = std::ranges::any_of(values, isDecimal) ? RFExprType::decimal : values.front()->type;
    for (const RFExprOperation* row : rfExprFindOperator(name))
        if (rfExprAccepts(row->operands[0], deciding))
            return row;
    return nullptr;
}

// Numbers and decimals may be mixed; other types must be equal.
bool fitTogether(RFExprType a, RFExprType b) {
    return a == b || (rfIsNumeric(a) && rfIsNumeric(b));
}

} // namespace

// The first operand is tested against all others.
RFExprParser::Node RFExprParser::makeMembership(std::u16string_view name, std::vector<Node> operands) {
    // The span looks into operands, so it must not be used once they have been moved into
    // makeNode. Only these values can turn from quoted texts into days; the tested one stays as it
    // is.
    const std::span others = std::span(operands).subspan(1);
    for (const Node& other : others)
        readQuotedDay(*other, operands[0]->type);
    const RFExprOperation* form = formFor(name, others);
    const auto misfit = std::ranges::find_if_not(
        others, [&](const Node& other) { return fitTogether(operands[0]->type, other->type); });
    if (form && misfit == others.end())
        return makeNode(*form, std::move(operands));
    // When the types fit together but the operator has no row for them, the error comes without a
    // remark.
    fail(RFMessage::expressionNotValid);
    if (misfit != others.end())
        explainOperands(name, operands[0]->type, (*misfit)->type);
    return nullptr;
}

RFExprParser::Node RFExprParser::parseIn(Node tested) {
    std::vector<Node> operands;
    operands.push_back(std::move(tested));
    if (!scanner.expect(ShrTokenClass::open))
        fail(RFMessage::expressionNotValid);
    // At least one value is read, so "in ()" is an error. After a missing "(" parseExpression
    // returns at once, and hasFailed ends the loop.
    do {
        operands.push_back(require(parseExpression(), RFMessage::expressionNotValid));
    } while (!hasFailed() && scanner.accept(u','));
    if (!hasFailed() && !scanner.expect(ShrTokenClass::close))
        fail(RFMessage::expressionNotValid);
    if (hasFailed())
        return nullptr;
    return makeMembership(u"in", std::move(operands));
}

RFExprParser::Node RFExprParser::parseBetween(Node tested) {
    std::vector<Node> operands;
    operands.push_back(std::move(tested));
    // Both bounds are read above the level of "and", or the first bound would swallow it. In "x
    // between 1 and 5 and y" the second "and" is left to the loop in parseOperators. Sums such as
    // 1 + 2 can be bounds as they are, comparisons only in parentheses.
    operands.push_back(require(parseOperators(kSpecialPrecedence + 1), RFMessage::expressionNotValid));
    if (!hasFailed() && !scanner.acceptWord(u"and"))
        fail(RFMessage::expressionNotValid);
    if (!hasFailed())
        operands.push_back(require(parseOperators(kSpecialPrecedence + 1), RFMessage::expressionNotValid));
    if (hasFailed())
        return nullptr;
    return makeMembership(u"between", std::move(operands));
}
