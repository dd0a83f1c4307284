// What an expression takes from elsewhere: literals, items of rows, computed fields, retrieval arguments and totals.
#include "rf/engine/expr/functions/operations.h"

#include "rf/engine/expr/context.h"
#include "rf/engine/expr/nesting.h"
#include "rf/engine/expr/shared_fields.h"
#include "rf/engine/objects/rich_content.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/datetime_input.h"

using namespace rfexpr;

namespace {

// Literals

RFNumeric numberLiteral(const RFExprNode& node, RFExprEvaluator&) {
    // Number literals and decimal literals both come here; they differ only in the result type
    // that the table below gives them.
    return RFNumeric::of(node.literal);
}
// No copy is made: the result views the text of the node, so it is good only as long as that text
// is.
std::u16string_view textLiteral(const RFExprNode& node, RFExprEvaluator&) {
    return node.text;
}
// Serves the literals of dates, times and both together, which all keep their value in the same
// field.
RFDateTime dateLiteral(const RFExprNode& node, RFExprEvaluator&) {
    return node.literal.dateTime;
}

// Items. A column may have got another type since the expression was compiled, and while criteria are entered every
// item is a text: the type that counts is that of the stored value.

struct Item {
    // Null when there is no such row, no such column, or the item itself is null; the callers
    // cannot tell these apart.
    const RFItem* item = nullptr;
    // Stays none whenever item is null, so a caller that has tested the type for text or date may
    // use item.
    RFValueType type = RFValueType::none;
};

// The only way from a column node to its stored value. The row is the evaluated one moved by
// rowOffset, and the type comes from the row store, not from the node.
Item itemOf(const RFExprNode& node, const RFExprEvaluator& e) {
    const RFRow* row = e.rowAt(node.rowOffset);
    const std::vector<RFValueType>& types = e.context.table.rows().columns();
    // A negative column number becomes a huge size_t, so this one comparison turns down both ends
    // of the range.
    if (!row || size_t(node.number) >= types.size())
        return {};
    const RFItem& item = node.original ? row->original(node.number) : row->item(node.number);
    return item.isNull() ? Item() : Item{&item, types[size_t(node.number)]};
}

// Also reads decimals. An item that is missing or null becomes an empty RFNumeric.
RFNumeric numberColumn(const RFExprNode& node, RFExprEvaluator& e) {
    const Item item = itemOf(node, e);
    return item.item ? RFNumeric::of(item.item->view(item.type)) : RFNumeric();
}

// An item of any other type than text gives null here; nothing is converted.
std::u16string_view textColumn(const RFExprNode& node, RFExprEvaluator& e) {
    Item item = itemOf(node, e);
    if (!rfIsText(item.type))
        return kNullText;
    std::u16string_view text = item.item->view(item.type).text;
    // Empty is a value of its own and must not turn into null: u"" stands for empty, kNullText for
    // null.
    if (text.empty())
        return u"";
    // Without the copy the result views the text that the item handed out, and must not be used
    // once that item changes. With copiesItems set it is kept in e.texts instead.
    return e.copiesItems ? e.texts.copy(text) : text;
}

// Stored dates are returned as they are. A text, as found while criteria are entered, is parsed by
// the region of the instance, and anything else gives an empty date.
RFDateTime dateColumn(const RFExprNode& node, RFExprEvaluator& e) {
    Item item = itemOf(node, e);
    if (rfIsDateTime(item.type))
        return item.item->view(RFValueType::datetime).dateTime;
    if (!rfIsText(item.type))
        return {};
    std::u16string_view criteria = item.item->view(item.type).text;
    // Three operations share this function, so the token has to say which kind of text to expect.
    // A text that does not parse as that kind gives an empty date, not an error.
    int token = node.operation->token;
    auto kind = token == kDateColumn   ? ShrDateTimeKind::date
                : token == kTimeColumn ? ShrDateTimeKind::time
                                       : ShrDateTimeKind::dateTime;
    return ShrDateTimeParse(criteria, kind, e.context.instance.formats.region()).value_or(RFDateTime());
}

// Computed fields

// Dates have no default, and decimals only when there is nothing to evaluate.
template <typename Value>
Value defaultOf(const RFPropertyExpr& field) {
    // computedField() needs this in two cases: the field has no tree, or its tree gave null. A
    // decimal field thus stays null in the second case, where a number field takes its fallback. A
    // fallback that is not a text counts as null for a text field.
    RFValueView value = field.fallback.view();
    if constexpr (std::is_same_v<Value, RFNumeric>)
        return field.tree && field.tree->type == RFExprType::decimal ? RFNumeric() : RFNumeric::of(value);
    else if constexpr (std::is_same_v<Value, std::u16string_view>)
        return !value.isNull() && rfIsText(value.type) ? value.text : kNullText;
    else
        return {};
}

// Finds the field by name on each call. computedField() relies on this when it asks a second time,
// after an evaluation that may have replaced the field.
const RFPropertyExpr* fieldOf(const RFExprNode& node, const RFExprEvaluator& e) {
    const RFExprContext* names = e.context.instance.names.get();
    return names ? names->computedField(node.text) : nullptr;
}

// No result means that the field has to be evaluated; a result that is itself null means that it
// is known to be null. A value kept under another type counts as unknown.
template <typename Value>
std::optional<Value> sharedValue(const RFPropertyExpr& field, RFExprEvaluator& e) {
    const RFSharedFields* shared = RFSharedFields::of(e.context);
    const RFSharedFields::Value* known = shared ? shared->find(field) : nullptr;
    if constexpr (std::is_same_v<Value, std::u16string_view>) {
        // Only texts are kept this way when null; see share().
        if (known && std::holds_alternative<std::monostate>(*known))
            return kNullText;
        const auto* text = known ? std::get_if<std::u16string>(known) : nullptr;
        // The kept string belongs to the shared fields, so the evaluator takes a copy of its own.
        return text ? std::optional(text->empty() ? Value(u"") : e.texts.copy(*text)) : std::nullopt;
    } else {
        const auto* value = known ? std::get_if<Value>(known) : nullptr;
        return value ? std::optional(*value) : std::nullopt;
    }
}

// The counterpart of sharedValue(). A null text is kept as monostate, because a std::u16string
// could not tell it from an empty one. Numbers and dates carry their null within the value.
template <typename Value>
void share(const RFPropertyExpr& field, const Value& value, const RFExprEvaluator& e) {
    RFSharedFields* shared = RFSharedFields::of(e.context);
    if (!shared)
        return;
    if constexpr (!std::is_same_v<Value, std::u16string_view>)
        shared->keep(field, value);
    else if (rfIsNull(value))
        shared->keep(field, std::monostate());
    else
        shared->keep(field, std::u16string(value));
}

// Goes from cheap to dear: the values this evaluator already knows, then those shared through the
// context, and only then the tree. Whatever is found on the way is put into knownFields, so a
// field used five times in one expression is evaluated once.
template <typename Value>
Value computedField(const RFExprNode& node, RFExprEvaluator& e) {
    const RFPropertyExpr* field = fieldOf(node, e);
    if (!field || !field->tree)
        return field ? defaultOf<Value>(*field) : nullOf<Value>();
    // The type has to match as well as the field, since the same field may have been read as
    // another type.
    for (const auto& known : e.knownFields) {
        if (known.field == field && std::holds_alternative<Value>(known.value))
            return std::get<Value>(known.value);
    }
    if (const std::optional<Value> shared = sharedValue<Value>(*field, e)) {
        e.knownFields.push_back({field, *shared});
        return *shared;
    }
    RFNestedEvaluation nested(*field, e.context);
    // A field that may not be evaluated here gives null without its default. This null is put
    // neither into knownFields nor into the shared fields, so it does not pass for the field's
    // value later.
    if (!nested.isAllowed()) {
        if (RFSharedFields* shared = RFSharedFields::of(e.context))
            shared->noteRing();
        return nullOf<Value>();
    }
    // Host code may replace the field while its tree is running; this reference keeps the tree
    // alive until the evaluation is over. Trees that cannot run the host do without it.
    std::shared_ptr<RFExprNode> hold = field->tree->mayRunHost ? field->tree : nullptr;
    // Read before the evaluation, since the field may be another one afterwards.
    const bool isRichText = field->kind == RFExprKind::richText;
    Value value = Read<Value>::from(*field->tree, e);
    if constexpr (std::is_same_v<Value, std::u16string_view>)
        if (isRichText && !rfIsNull(value))
            value = e.texts.copy(rfReportRichTextPlainText(e.context.instance, value));
    if (rfIsNull(value)) {
        field = fieldOf(node, e); // host code may have replaced it
        value = field ? defaultOf<Value>(*field) : nullOf<Value>();
    }
    // The value is recorded with its default already applied, and also when it is null, so it is
    // not evaluated again.
    e.knownFields.push_back({field, value});
    // No field is left if the second search by name found none.
    if (field)
        share(*field, value, e);
    return value;
}

// Retrieval arguments

const RFRetrievalArgument* argumentOf(const RFExprNode& node, const RFExprEvaluator& e) {
    // Null for a number outside the arguments; a negative one becomes huge as size_t and fails the
    // same test.
    const std::vector<RFRetrievalArgument>& arguments = e.context.table.arguments;
    return size_t(node.number) < arguments.size() ? &arguments[size_t(node.number)] : nullptr;
}

// Only an argument with exactly one value counts. An array gives null even if it holds a single
// element, and so does an argument that has not been given a value.
RFValueView argumentValue(const RFExprNode& node, const RFExprEvaluator& e) {
    const RFRetrievalArgument* argument = argumentOf(node, e);
    return argument && !argument->isArray && argument->values.size() == 1 ? argument->values[0].view() : RFValueView();
}

RFNumeric numberArgument(const RFExprNode& node, RFExprEvaluator& e) {
    return RFNumeric::of(argumentValue(node, e));
}

// An argument of another type gives an empty date; texts are not parsed here, unlike in
// dateColumn().
RFDateTime dateArgument(const RFExprNode& node, RFExprEvaluator& e) {
    RFValueView value = argumentValue(node, e);
    return !value.isNull() && rfIsDateTime(value.type) ? value.dateTime : RFDateTime();
}

// The elements as they would stand in a select: texts and dates in quotes.
std::u16string arrayText(const RFRetrievalArgument& argument) {
    // Elements are parted by blanks: the texts a and b become 'a' 'b', the numbers 1 and 2 become
    // 1 2. A null among texts leaves an empty pair of quotes.
    std::u16string text;
    for (const RFValue& value : argument.values) {
        if (!text.empty())
            text += u' ';
        bool isQuoted = rfIsText(argument.type) || rfIsDateTime(argument.type);
        std::u16string_view quote = isQuoted ? u"'" : u"";
        text.append(quote).append(value.isNull() ? u"" : value.view().asText()).append(quote);
    }
    return text;
}

// Arrays have to be handled first, because argumentValue() gives null for them. Their text is
// built on the spot and therefore copied, while a single value is returned as a view of the
// argument.
std::u16string_view textArgument(const RFExprNode& node, RFExprEvaluator& e) {
    const RFRetrievalArgument* argument = argumentOf(node, e);
    if (argument && argument->isArray)
        return e.texts.copy(arrayText(*argument));
    RFValueView value = argumentValue(node, e);
    return !value.isNull() && rfIsText(value.type) ? (value.text.empty() ? u"" : value.text) : kNullText;
}

constexpr auto kInternal = RFExprSyntax::internal;

// The entries have no name. Tokens that differ only in the result type share a function; of these
// only dateColumn() looks at the token again.
constexpr RFExprOperation kReferences[] = {
    {{}, kNumberLiteral, "", kNumber, numberLiteral, kByWriter, {}, kInternal},
    {{}, kTextLiteral, "", kText, textLiteral, kByWriter, {}, kInternal},
    {{}, kDateLiteral, "", kDate, dateLiteral, kByWriter, {}, kInternal},
    {{}, kTimeLiteral, "", kTime, dateLiteral, kByWriter, {}, kInternal},
    {{}, kDateTimeLiteral, "", kDate, dateLiteral, kByWriter, {}, kInternal},
    {{}, kDecimalLiteral, "", kDecimal, numberLiteral, kByWriter, {}, kInternal},
    {{}, kNumberColumn, "", kNumber, numberColumn, kByWriter, {}, kInternal},
    {{}, kTextColumn, "", kText, textColumn, kByWriter, {}, kInternal},
    {{}, kDateColumn, "", kDate, dateColumn, kByWriter, {}, kInternal},
    {{}, kTimeColumn, "", kTime, dateColumn, kByWriter, {}, kInternal},
    {{}, kDateTimeColumn, "", kDate, dateColumn, kByWriter, {}, kInternal},
    {{}, kDecimalColumn, "", kDecimal, numberColumn, kByWriter, {}, kInternal},
    {{}, kNumberField, "", kNumber, computedField<RFNumeric>, kByWriter, {}, kInternal},
    {{}, kTextField, "", kText, computedField<std::u16string_view>, kByWriter, {}, kInternal},
    {{}, kDateField, "", kDate, computedField<RFDateTime>, kByWriter, {}, kInternal},
    {{}, kTimeField, "", kTime, computedField<RFDateTime>, kByWriter, {}, kInternal},
    {{}, kDecimalField, "", kDecimal, computedField<RFNumeric>, kByWriter, {}, kInternal},
    {{}, kNumberArgument, "", kNumber, numberArgument, kByServer, {}, kInternal},
    {{}, kTextArgument, "", kText, textArgument, kByServer, {}, kInternal},
    {{}, kDateArgument, "", kDate, dateArgument, kByServer, {}, kInternal},
    {{}, kTimeArgument, "", kTime, dateArgument, kByServer, {}, kInternal},
    {{}, kDecimalArgument, "", kDecimal, numberArgument, kByServer, {}, kInternal},
};

} // namespace

std::span<const RFExprOperation> rfReferences() {
    return kReferences;
}
