// Texts of properties: a plain value, an expression, or both with a tab between them.
#include "rf/engine/expr/context.h"

#include "rf/engine/expr/compiler/parser.h"
#include "rf/engine/expr/explain.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/datetime_input.h"
#include "runtime/text/text.h"
#include "runtime/value/number_text.h"

#include <algorithm>

namespace {

// What an expected kind demands of an expression: the operand letter that must accept its type,
// and the message if it does not.
struct KindRule {
    RFExprKind kind;
    char accepts; // as in the operation table
    RFMessage otherwise;
};

// Kinds that have no row here, such as paint and rich text, are left to the end of complaintAbout,
// where the type must lead to exactly the same kind.
constexpr KindRule kKinds[] = {
    {RFExprKind::boolean, 'b', RFMessage::wantsBoolean},    {RFExprKind::number, 'N', RFMessage::wantsNumber},
    {RFExprKind::longInteger, 'N', RFMessage::wantsNumber}, {RFExprKind::decimal, 'm', RFMessage::wantsNumber},
    {RFExprKind::text, 's', RFMessage::wantsText},          {RFExprKind::displayFormat, 's', RFMessage::wantsText},
    {RFExprKind::pointer, 's', RFMessage::wantsText},       {RFExprKind::date, 'd', RFMessage::wantsDate},
    {RFExprKind::time, 't', RFMessage::wantsTime},          {RFExprKind::datetime, 'd', RFMessage::wantsDate},
    {RFExprKind::bitmap, 'p', RFMessage::wantsBitmap},
};

// The kind that an expression has by itself.
RFExprKind kindOf(RFExprType type) {
    switch (type) {
    case RFExprType::text:
        return RFExprKind::text;
    case RFExprType::number:
        return RFExprKind::number;
    case RFExprType::boolean:
        return RFExprKind::boolean;
    case RFExprType::time:
        return RFExprKind::time;
    // The expression type does not tell a date from a datetime, so the kind with both parts is
    // taken. RFExprKind::date therefore comes only from a caller that expects it.
    case RFExprType::date:
        return RFExprKind::datetime;
    case RFExprType::bitmap:
        return RFExprKind::bitmap;
    case RFExprType::decimal:
        return RFExprKind::decimal;
    case RFExprType::paint:
        return RFExprKind::paint;
    case RFExprType::richText:
        return RFExprKind::richText;
    case RFExprType::richTextFile:
        return RFExprKind::richTextFile;
    case RFExprType::none:
        break;
    }
    return RFExprKind::any;
}

// Gives RFMessage::none when the type fits. The kind any refuses only an expression without a
// type, and a kind in the table leaves the decision to rfExprAccepts, so one kind may take several
// types.
RFMessage complaintAbout(RFExprKind expected, RFExprType type) {
    if (expected == RFExprKind::any)
        return type == RFExprType::none ? RFMessage::wantsBitmap : RFMessage::none;
    for (const KindRule& rule : kKinds)
        if (rule.kind == expected)
            return rfExprAccepts(rule.accepts, type) ? RFMessage::none : rule.otherwise;
    return kindOf(type) == expected ? RFMessage::none : RFMessage::wantsBitmap;
}

// Other texts, the empty one too, count as false, so a plain boolean is never refused.
bool isTrue(std::u16string_view text) {
    return text == u"1" || ShrEqualsIgnoringCase(text, u"yes") || ShrEqualsIgnoringCase(text, u"true");
}

// Nothing when the text is no value of the kind.
std::optional<RFValue> plainValue(RFExprKind kind, std::u16string_view text) {
    switch (kind) {
    case RFExprKind::longInteger:
    case RFExprKind::number: {
        // The two number kinds are the only ones that can give nothing here; the other kinds turn
        // any text into some value.
        std::optional<double> number = rfReadNumber(text);
        if (!number)
            return std::nullopt;
        return kind == RFExprKind::number ? RFValueView::ofNumber(*number) : RFValueView::ofLong(rfToInteger(*number));
    }
    case RFExprKind::boolean:
        return RFValueView::ofLong(isTrue(ShrTrim(text)));
    case RFExprKind::date:
    case RFExprKind::datetime:
    case RFExprKind::time: {
        bool isTime = kind == RFExprKind::time;
        auto value = ShrDateTimeParse(text, isTime ? ShrDateTimeKind::time : ShrDateTimeKind::dateTime);
        // A text that cannot be read becomes a default RFDateTime, so the caller sees a value and
        // reports no error.
        return RFValueView::ofDateTime(value.value_or(RFDateTime()),
                                       isTime ? RFValueType::time : RFValueType::datetime);
    }
    case RFExprKind::decimal:
        return RFValueView(RFValueType::decimal);
    default:
        return RFValueView::ofText(text);
    }
}

// A word that may follow a sort key. Rows of the table that give only the word mean ascending and
// not binary; "ds" sets both flags.
struct SortDirection {
    std::u16string_view word;
    bool isDescending = false;
    bool isBinary = false;
};

constexpr SortDirection kSortDirections[] = {
    {u"a"},
    {u"asc"},
    {u"ascending"},
    {u"i"},
    {u"ai"},
    {u"d", true},
    {u"di", true},
    {u"desc", true},
    {u"descending", true},
    {u"s", false, true},
    {u"as", false, true},
    {u"ds", true, true},
};

using Property = std::shared_ptr<RFPropertyExpr>;

// Registers the totals of a tree with the aggregates of the column table. Nothing happens without
// a tree or without columns, so callers need not check either.
void bindTotals(RFExprContext& context, RFExprNode* tree) {
    if (tree && context.instance.columns)
        rfInstanceBindExprAggregates(context.instance.columns->aggregates, *tree);
}

// Reads the next expression as a property of its own. None when there is no further one, or after an error.
Property nextElement(RFExprContext& context, RFExprParser& parser, std::u16string_view text) {
    size_t begin = parser.scanner.position();
    RFExprParser::Node tree = parser.parseExpression();
    if (!tree)
        return nullptr;
    // Elements serve as list items and sort keys and need values that can be put in order, which
    // rules out bitmaps, paint and rich text.
    bool isOrdered = tree->type == RFExprType::text || rfIsNumeric(tree->type) || tree->type == RFExprType::boolean ||
                     tree->type == RFExprType::time || tree->type == RFExprType::date;
    if (!isOrdered) {
        parser.fail(RFMessage::wantsBitmap);
        return nullptr;
    }
    auto element = std::make_shared<RFPropertyExpr>(RFExprKind::any);
    element->kind = kindOf(tree->type);
    // The source is the stretch of text that the parser has just consumed. In "a, b desc" the
    // second element gets "b": the blank before it is trimmed, and the direction has not been read
    // yet.
    element->source = ShrTrim(text.substr(begin, parser.scanner.position() - begin));
    // Has to come before the move below, which leaves the pointer empty, so that no total would be
    // bound.
    bindTotals(context, tree.get());
    element->tree = std::move(tree);
    return element;
}

// Elements are separated by commas, and the first one without a comma behind it ends the list. The
// result is null after an error and also for a list without elements, so one bad element costs the
// whole list.
Property compileList(RFExprContext& context, std::u16string_view text, std::u16string& message) {
    auto list = std::make_shared<RFPropertyExpr>(RFExprKind::list);
    list->source = text;
    RFExprParser parser(context, text);
    while (Property element = nextElement(context, parser, text)) {
        list->elements.push_back(std::move(element));
        if (!parser.scanner.accept(u','))
            break;
    }
    if (!parser.scanner.expect(ShrTokenClass::end))
        parser.fail(RFMessage::expressionNotValid);
    message = parser.message();
    return parser.hasFailed() || list->elements.empty() ? nullptr : list;
}

} // namespace

int RFExprContext::columnNumber(std::u16string_view name) const {
    return instance.columns ? instance.columns->numberOf(name) : 0;
}

const RFPropertyExpr* RFExprContext::computedField(std::u16string_view) const {
    return nullptr;
}

std::span<const RFRetrievalArgument> RFExprContext::arguments() const {
    return instance.columns ? std::span<const RFRetrievalArgument>(instance.columns->arguments)
                            : std::span<const RFRetrievalArgument>();
}

int RFExprContext::groupCount() const {
    return instance.report ? int(instance.report->groups.size()) : 0;
}

bool RFExprContext::isGeneratedColumn(int, int) const {
    return false;
}
bool RFExprContext::isGeneratedColumn(int, int, int, std::u16string_view) const {
    return false;
}

// Lists go to compileList. With defaultAndExpression the part before the first tab becomes the
// fallback and the part behind it the tree: for longInteger, "5", a tab and "a + 1" give the
// fallback 5 and the tree of a + 1, while "5" alone gives a property without a tree. Null with a
// message is an error; null with an empty message means that the text held nothing to compile.
Property rfExprCompile(RFExprContext& context, std::u16string_view text, RFExprKind expected, RFExprForm form,
                       std::u16string& message) {
    message.clear();
    if (expected == RFExprKind::list)
        return compileList(context, text, message);
    auto property = std::make_shared<RFPropertyExpr>(expected);
    property->source = text;

    std::u16string_view expression = text;
    if (form == RFExprForm::defaultAndExpression) {
        size_t tab = text.find(u'\t');
        std::u16string_view plain = text.substr(0, tab);
        expression = tab == text.npos ? std::u16string_view() : text.substr(tab + 1);
        std::optional<RFValue> value = plainValue(expected, plain);
        // A number kind may find no value in an empty part before the tab. That is no error, so a
        // text can begin with the tab and hold the expression alone.
        if (!value && !plain.empty()) {
            message = rfLoadMessage(RFMessage::wantsNumber);
            return nullptr;
        }
        if (value)
            property->fallback = std::move(*value);
        if (expression.empty())
            return property->fallback.type() == RFValueType::none ? nullptr : property;
    }

    RFExprParser parser(context, expression);
    RFExprParser::Node tree = parser.parseExpression();
    // A complete expression with something left behind it is an error too, otherwise the rest
    // would be dropped silently.
    if (!parser.hasFailed() && !parser.scanner.expect(ShrTokenClass::end))
        parser.fail(RFMessage::expressionNotValid);
    if (tree)
        if (RFMessage complaint = complaintAbout(expected, tree->type); complaint != RFMessage::none)
            parser.fail(complaint);
    message = parser.message();
    bool isEmpty = !tree && property->fallback.type() == RFValueType::none;
    if (parser.hasFailed() || isEmpty)
        return nullptr;
    // When any was expected, the expression decides the kind. In other cases the property keeps
    // the expected kind, even if the type of the tree merely fits it.
    if (tree && expected == RFExprKind::any)
        property->kind = kindOf(tree->type);
    // Bound only after the checks have passed, so a refused expression leaves no totals behind,
    // and before the tree is moved away.
    bindTotals(context, tree.get());
    property->tree = std::move(tree);
    return property;
}

// Integers and display formats may carry a default before a tab; other kinds are compiled whole,
// with a tab as part of the expression. The names of the instance must be set.
Property rfInstanceCompileExpr(RFInstance& instance, std::u16string_view text, RFExprKind expected) {
    bool hasDefault = expected == RFExprKind::longInteger || expected == RFExprKind::displayFormat;
    std::u16string message;
    Property property = rfExprCompile(*instance.names, text, expected,
                                      hasDefault ? RFExprForm::defaultAndExpression : RFExprForm::whole, message);
    // The complaint shows the expression without its default. If there is no tab, find gives npos,
    // and npos + 1 wraps round to 0, so the whole text is shown.
    if (!message.empty())
        rfExprRefuse(instance, instance, hasDefault ? text.substr(text.find(u'\t') + 1) : text, message);
    return property;
}

// Compiles the kept source again and changes the property in place, so those who hold it see the
// new tree. An error marks it as deferred and takes its tree away; a later success clears the
// mark.
bool rfExprRecompile(RFExprContext& context, RFPropertyExpr& property, RFExprForm form, std::u16string& message) {
    Property compiled = rfExprCompile(context, property.source, property.expected, form, message);
    property.deferred = !compiled && !message.empty();
    property.tree = compiled ? compiled->tree : nullptr;
    // Whatever was cached belongs to the former tree.
    property.cache = {};
    // Nothing to compile counts as success. Kind, fallback and elements keep their former content
    // in this case and after an error.
    if (!compiled)
        return message.empty();
    property.kind = compiled->kind;
    property.fallback = compiled->fallback;
    property.elements = std::move(compiled->elements);
    return true;
}

// Gives only the flags; the caller puts the key in. Without a direction word the defaults of
// RFSortKey hold.
RFSortKey rfExprAcceptDirection(ShrTokenizer& scanner) {
    for (const SortDirection& direction : kSortDirections)
        if (scanner.acceptWord(direction.word))
            return {.isDescending = direction.isDescending, .isBinary = direction.isBinary};
    return {};
}

// Reads an expression, a direction and a comma in turn. The comma may be missing: "salary desc,
// name" and "salary desc name" both give two keys. After an error, keepsGoodKeys decides whether
// the keys read so far are given or none; the message is set either way.
std::vector<RFSortKey> rfExprParseSortList(RFExprContext& context, std::u16string_view text, bool keepsGoodKeys,
                                           std::u16string& message) {
    std::vector<RFSortKey> keys;
    RFExprParser parser(context, text);
    while (Property key = nextElement(context, parser, text)) {
        keys.push_back(rfExprAcceptDirection(parser.scanner));
        keys.back().key = std::move(key);
        parser.scanner.accept(u',');
    }
    if (!parser.scanner.expect(ShrTokenClass::end))
        parser.fail(RFMessage::expressionNotValid);
    message = parser.message();
    if (parser.hasFailed() && !keepsGoodKeys)
        keys.clear();
    return keys;
}

// Compiles the number, "#3" for column 3, which does not depend on how the name is spelled. The
// instance must have columns; a number that is no column gives null.
Property rfExprMakeColumnReference(RFExprContext& context, int column) {
    const RFColumnTable& table = *context.instance.columns;
    if (!table.isColumn(column))
        return nullptr;
    const std::u16string& name = table.columns[size_t(column)].name;
    std::u16string number = u"#" + ShrIntegerText(column);
    std::u16string message;
    Property property = rfExprCompile(context, number, RFExprKind::any, RFExprForm::whole, message);
    // A letter is known by its two cases being different. Only a name that begins with one
    // replaces "#3" as the source, from which rfExprRecompile starts later; a name that begins
    // with a digit or a sign leaves the number there.
    bool beginsWithLetter = !name.empty() && ShrLower(name[0]) != ShrUpper(name[0]);
    if (property && beginsWithLetter)
        property->source = name;
    return property;
}

// The copy shares the tree and differs in the row it reads, while the given property stays
// untouched for its other holders. The cache is not taken along, as its values belong to another
// row. A property without a tree does not depend on rows and comes back as it is.
RFProperty rfExprWithRowOffset(const RFProperty& property, int rowOffset) {
    if (!property || !property->tree)
        return property;
    auto copy = std::make_shared<RFPropertyExpr>(property->kind, property->axis);
    copy->expected = property->expected;
    copy->source = property->source;
    copy->fallback = property->fallback;
    copy->tree = property->tree;
    copy->rowsFurther = rowOffset;
    return copy;
}
