// Single values: literals, items, computed fields and retrieval arguments.
#include "rf/engine/expr/compiler/parser.h"

#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"
#include "runtime/value/datetime_text.h"
#include "runtime/value/number_text.h"

#include <algorithm>

using namespace rfexpr;

namespace {

// The dot is part of the suffix, so a column called "myoriginal" is not cut short. parseName has
// already lowered the name when it is compared with this.
constexpr std::u16string_view kOriginal = u".original";

// A number of a column, row or group. What does not fit is as wrong as 0.
int integerOf(std::u16string_view digits) {
    // Text that cannot be read gives 0 too, so callers see one value for both failures: 32767
    // stays 32767, 32768 becomes 0. The upper limit also lets parseRowOffset keep the result in an
    // int16_t.
    std::optional<double> value = rfReadNumber(digits);
    return value && *value <= INT16_MAX ? int(*value) : 0;
}

// The node that reads a value of the column's type; 0 when expressions cannot read it.
int columnToken(RFValueType type) {
    // The plain numeric types share one node, while decimals have their own. A 0 from here makes
    // makeItemReference fail with columnNumberNotValid.
    switch (type) {
    case RFValueType::string:
        return kTextColumn;
    case RFValueType::datetime:
        return kDateTimeColumn;
    case RFValueType::date:
        return kDateColumn;
    case RFValueType::time:
        return kTimeColumn;
    case RFValueType::decimal:
        return kDecimalColumn;
    case RFValueType::number:
    case RFValueType::real:
    case RFValueType::longInteger:
    case RFValueType::unsignedLong:
        return kNumberColumn;
    default:
        return 0;
    }
}

// Types without a case here, boolean among them, are read through the number field.
int fieldToken(RFExprType type) {
    switch (type) {
    case RFExprType::text:
    case RFExprType::richText:
        return kTextField;
    case RFExprType::date:
        return kDateField;
    case RFExprType::time:
        return kTimeField;
    case RFExprType::decimal:
        return kDecimalField;
    default:
        return kNumberField;
    }
}

int argumentToken(const RFRetrievalArgument& argument) {
    // Arrays are asked about first: an array of dates or numbers gets the text node, whatever the
    // type of its elements.
    if (argument.isArray || rfIsText(argument.type))
        return kTextArgument;
    if (argument.type == RFValueType::time)
        return kTimeArgument;
    if (rfIsDateTime(argument.type))
        return kDateArgument;
    return argument.type == RFValueType::decimal ? kDecimalArgument : kNumberArgument;
}

} // namespace

// The next token is only peeked at here, and the chosen method consumes it. A null result without
// an error means that no value starts here; callers that need one turn that into an error.
RFExprParser::Node RFExprParser::parsePrimary() {
    switch (scanner.peek()) {
    case ShrTokenClass::columnNumber:
        return parseNumberedColumn();
    case ShrTokenClass::word:
        return parseName();
    case ShrTokenClass::open: {
        scanner.expect(ShrTokenClass::open);
        // "()" holds no expression, so require reports it. The closing bracket is looked for only
        // when there is a node, which keeps the first problem from being followed by a second one
        // about the bracket.
        Node node = require(parseExpression());
        if (node && !scanner.expect(ShrTokenClass::close))
            fail(RFMessage::closeMissing);
        return hasFailed() ? nullptr : std::move(node);
    }
    default:
        return parseLiteral();
    }
}

// Each token class is tried in turn. When none fits, the result is null and no error is set, so
// the caller decides whether a missing value matters.
RFExprParser::Node RFExprParser::parseLiteral() {
    auto literal = [this](int token, const RFValueView& value) {
        Node node = makeNode(rfExprOperation(token));
        if (node)
            node->literal = value;
        return node;
    };
    auto dateTime = [&](int token, std::u16string_view text, RFValueType type) -> Node {
        if (const std::optional<RFDateTime> value = rfReadDateTime(text))
            return literal(token, RFValueView::ofDateTime(*value, type));
        fail(RFMessage::expressionNotValid);
        remark = u"There is no " + std::u16string(text) + u".";
        return nullptr;
    };

    // A quoted text goes into the node's text, not into its literal. readQuotedDay reads it from
    // there when the text turns out to stand beside a date.
    if (auto text = scanner.next(ShrTokenClass::quoted)) {
        Node node = makeNode(rfExprOperation(kTextLiteral));
        if (node)
            node->text = *text;
        return node;
    }
    for (auto tokenClass : {ShrTokenClass::integer, ShrTokenClass::real})
        if (auto text = scanner.next(tokenClass)) {
            // From here on, different whole numbers can be the same double. Such a literal is a decimal, or a
            // comparison with a key would find the wrong row.
            constexpr double kFirstWithTwin = 0x1p53;
            // 9007199254740993 is 2^53 + 1 and would become 9007199254740992 as a double, so it is
            // made a decimal literal; 9007199254740991 stays a number. Tokens of the real class
            // stay numbers whatever their size.
            const RFNumeric number = RFNumeric::ofText(*text);
            const bool mayBeKey = tokenClass == ShrTokenClass::integer && number.isExact();
            return literal(mayBeKey && number.toDouble() >= kFirstWithTwin ? kDecimalLiteral : kNumberLiteral,
                           number.view());
        }
    if (auto text = scanner.next(ShrTokenClass::decimal))
        return literal(kDecimalLiteral, RFValueView::ofDecimal(RFDecimal::fromText(text->substr(0, text->size() - 1))));
    if (auto text = scanner.next(ShrTokenClass::date))
        return dateTime(kDateLiteral, *text, RFValueType::date);
    if (auto text = scanner.next(ShrTokenClass::time))
        return dateTime(kTimeLiteral, *text, RFValueType::time);
    if (auto text = scanner.next(ShrTokenClass::datetime))
        return dateTime(kDateTimeLiteral, *text, RFValueType::datetime);
    return nullptr;
}

// #2, #2.original
RFExprParser::Node RFExprParser::parseNumberedColumn() {
    // Dereferencing is fine because parsePrimary comes here only after peeking at a column number.
    // Once a dot follows, "original" must come next, so "#2.name" is an error.
    int column = integerOf(*scanner.next(ShrTokenClass::columnNumber));
    bool original = scanner.expect(ShrTokenClass::dot);
    if (original && !scanner.acceptWord(u"original")) {
        fail(RFMessage::columnNumberNotValid);
        return nullptr;
    }
    return makeItemReference(column, original);
}

// A name is that of a function when "(" follows, else a column, a computed field or a retrieval argument.
RFExprParser::Node RFExprParser::parseName() {
    size_t before = scanner.position();
    const std::u16string_view written = *scanner.next(ShrTokenClass::word);
    std::u16string name = ShrLower(written);
    Node node;
    // The order settles equal names: a column hides a computed field, and a computed field hides a
    // retrieval argument. A function's name without "(" is an error only after all of these have
    // found nothing.
    if (scanner.peek() == ShrTokenClass::open)
        node = parseFunction(name);
    else if (int column = columnNamed(name))
        node = makeItemReference(column, name.ends_with(kOriginal));
    else if (!(node = parseComputedField(name)) && !(node = parseArgument(name)) && !rfExprFindFunction(name).empty()) {
        fail(RFMessage::openExpected);
        const bool isAlone = before == 0 && scanner.peek() == ShrTokenClass::end; // "right", as in alignment="right"
        if (remark.empty() && !isAlone)
            remark = u"A function has parentheses: " + name + u"().";
    }
    // The name is kept as it was typed, not lowered. After unknownFunction it is set only if still
    // empty, so a name noted while reading nested arguments is not replaced by the outer one.
    if (!node && (!hasFailed() || (m_error == RFMessage::unknownFunction && unknownName.empty())))
        unknownName = written;
    if (!node && !hasFailed())
        scanner.moveTo(before); // the word may belong to what follows, such as "asc" in a sort
    return node;
}

// "name.original" is the value that was retrieved; other names with a dot may be columns of several tables.
int RFExprParser::columnNamed(std::u16string_view name) const {
    // "a.b.original" is looked up as "a.b", while "a.b.c" gives 0 at once, and parseName goes on
    // to computed fields and arguments.
    if (name.ends_with(kOriginal))
        name.remove_suffix(kOriginal.size());
    else if (std::ranges::count(name, u'.') > 1)
        return 0;
    return m_context.columnNumber(name);
}

RFExprParser::Node RFExprParser::makeItemReference(int column, bool original) {
    const RFColumnTable* table = m_context.instance.columns.get();
    // isColumn must come before the index into columns. A report without a column table ends with
    // token 0 and so with the same error as a wrong number.
    int token = table && table->isColumn(column) ? columnToken(table->columns[size_t(column)].type) : 0;
    std::optional<int16_t> offset = token != 0 ? parseRowOffset() : std::nullopt;
    if (!offset) {
        fail(RFMessage::columnNumberNotValid);
        return nullptr;
    }
    Node node = makeNode(rfExprOperation(token));
    if (node) {
        node->number = column;
        node->original = original;
        node->rowOffset = *offset;
    }
    return node;
}

// [2] or [-1]; 0 when there is none, nothing when it is malformed.
std::optional<int16_t> RFExprParser::parseRowOffset() {
    size_t before = scanner.position();
    // Any other token is put back, since it may be an operator that parseOperators has yet to
    // read.
    auto bracket = scanner.next(ShrTokenClass::punctuation);
    if (bracket != u"[" && bracket != u"[-") {
        scanner.moveTo(before);
        return 0;
    }
    int sign = bracket == u"[-" ? -1 : 1;
    auto digits = scanner.next(ShrTokenClass::integer);
    int offset = digits ? integerOf(*digits) : 0;
    // integerOf gives 0 both for a real zero and for a number that is too large. Looking for
    // another digit tells them apart: [0] and [00] are accepted, [40000] is malformed.
    bool isMalformed = !digits || (offset == 0 && digits->find_first_not_of(u'0') != digits->npos);
    if (isMalformed || !scanner.accept(u']'))
        return std::nullopt;
    return int16_t(sign * offset);
}

RFExprParser::Node RFExprParser::parseComputedField(std::u16string_view name) {
    // Only the part before the first dot is looked up, so "total.x" finds the field "total".
    name = name.substr(0, name.find(u'.'));
    const RFPropertyExpr* field = m_context.computedField(name);
    // The type of the field's own tree selects the node, so a field without a tree cannot be used
    // yet. No error is set, and parseName tries the arguments next.
    if (!field || field->deferred || !field->tree)
        return nullptr;
    Node node = makeNode(rfExprOperation(fieldToken(field->tree->type)));
    if (node) {
        node->text = name;
        // makeNode derives this flag from the operands, but the field's tree is not one of them.
        // It is therefore assumed here, whatever that tree contains.
        node->mayRunHost = true;
    }
    return node;
}

RFExprParser::Node RFExprParser::parseArgument(std::u16string_view name) {
    std::span<const RFRetrievalArgument> arguments = m_context.arguments();
    for (size_t i = 0; i < arguments.size(); ++i) {
        if (!ShrEqualsIgnoringCase(arguments[i].name, name))
            continue;
        Node node = makeNode(rfExprOperation(argumentToken(arguments[i])));
        // The node refers to the argument by its position, so it depends on the order of
        // m_context.arguments(). With equal names the first one wins.
        if (node)
            node->number = int32_t(i);
        return node;
    }
    return nullptr;
}
