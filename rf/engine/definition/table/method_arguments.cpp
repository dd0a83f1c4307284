// What the methods that take the place of generated SQL are called with.
#include "rf/engine/definition/table/table.h"

#include "runtime/text/text.h"

#include <algorithm>

namespace {

using Kind = RFMethodArgumentKind;
using Direction = RFMethodDirection;

// Reading and writing share this list, so a direction is spelled the same both ways.
constexpr RFKeyword kDirections[] = {
    {u"IN", int(Direction::in)},
    {u"OUT", int(Direction::out)},
    {u"INOUT", int(Direction::inOut)},
};

std::u16string_view wordOf(Direction direction) {
    auto found = std::find_if(std::begin(kDirections), std::end(kDirections),
                              [&](const RFKeyword& keyword) { return keyword.value == int(direction); });
    // The result is used without a check because each direction has its entry in kDirections. A
    // new enumerator without one would make this read past the end of the array.
    return found->word;
}

std::u16string inQuotes(std::u16string_view text) {
    return u"\"" + rfSyntaxEscapeText(text) + u"\"";
}

bool readQuotedInto(RFCompileContext& context, std::u16string& target) {
    auto text = context.readText();
    // When no text can be read, the target keeps what it had.
    if (text)
        target = std::move(*text);
    return text.has_value();
}

// `"id", ORIG, IN`
bool readColumnValue(RFCompileContext& context, RFMethodArgument& argument) {
    if (!readQuotedInto(context, argument.valueName) || !context.scanner.accept(u','))
        return false;
    if (context.scanner.acceptWord(u"ORIG"))
        argument.version = RFValueVersion::original;
    else if (context.scanner.acceptWord(u"NEW"))
        argument.version = RFValueVersion::current;
    // The version is still `none` here if neither ORIG nor NEW stood in the text, because
    // rfSyntaxParseMethodArguments starts each argument from its defaults.
    if (argument.version == RFValueVersion::none || !context.scanner.accept(u','))
        return false;
    for (const RFKeyword& keyword : kDirections) {
        if (context.scanner.acceptWord(keyword.word)) {
            argument.direction = Direction(keyword.value);
            return true;
        }
    }
    return false;
}

bool readExpressionValue(RFCompileContext& context, RFMethodArgument& argument) {
    auto text = context.readText();
    // The expression is compiled while the statement is read, so one that does not compile fails
    // the whole list. Its source text stays with it, and valueText writes that back.
    auto expression = text ? context.compileProperty(*text, RFExprKind::any) : std::nullopt;
    if (expression)
        argument.expression = std::move(*expression);
    return expression.has_value();
}

bool readComputedValue(RFCompileContext& context, RFMethodArgument& argument) {
    return readQuotedInto(context, argument.valueName);
}

// `read` handles only what stands between the parentheses; readValue takes the `=` and both
// parentheses itself. A new form needs a case in valueText as well, or it would be written as
// UNUSED.
struct ValueForm {
    std::u16string_view word;
    Kind kind;
    bool (*read)(RFCompileContext&, RFMethodArgument&);
};
constexpr ValueForm kValueForms[] = {
    {u"COLUMN", Kind::column, readColumnValue},
    {u"COMPUTE", Kind::compute, readComputedValue},
    {u"EXPRESSION", Kind::expression, readExpressionValue},
};

// Words that name no value are taken as they are: the parameter stays unused.
bool readValue(RFCompileContext& context, RFMethodArgument& argument) {
    auto word = context.scanner.next(ShrTokenClass::word);
    if (!word)
        return false;
    for (const ValueForm& form : kValueForms) {
        if (!ShrEqualsIgnoringCase(form.word, *word))
            continue;
        argument.kind = form.kind;
        return context.scanner.accept(u'=') && context.scanner.expect(ShrTokenClass::open) &&
               form.read(context, argument) && context.scanner.expect(ShrTokenClass::close);
    }
    // The word itself is not kept: whatever it was, valueText writes UNUSED for it.
    argument.kind = Kind::unused;
    return true;
}

std::u16string valueText(const RFMethodArgument& argument) {
    switch (argument.kind) {
    case Kind::column:
        return u"COLUMN=(" + inQuotes(argument.valueName) + u", " +
               (argument.version == RFValueVersion::original ? u"ORIG" : u"NEW") + u", " +
               std::u16string(wordOf(argument.direction)) + u")";
    case Kind::compute:
        return u"COMPUTE=(" + inQuotes(argument.valueName) + u")";
    case Kind::expression:
        return u"EXPRESSION=(" + inQuotes(argument.expression ? argument.expression->source : u"") + u")";
    default:
        return u"UNUSED";
    }
}

} // namespace

std::optional<std::vector<RFMethodArgument>> rfSyntaxParseMethodArguments(RFCompileContext& context) {
    ShrTokenizer& scanner = context.scanner;
    if (!scanner.expect(ShrTokenClass::open))
        return std::nullopt;
    std::vector<RFMethodArgument> arguments;
    // The loop runs until something other than "(" follows, which must then be the ")" of the
    // whole list.
    while (scanner.expect(ShrTokenClass::open)) {
        // The reference points into the vector and holds only until the next emplace_back, so
        // nothing in this pass may add another argument.
        RFMethodArgument& argument = arguments.emplace_back();
        if (!readQuotedInto(context, argument.name) || !scanner.accept(u',') || !readValue(context, argument) ||
            !scanner.expect(ShrTokenClass::close))
            return std::nullopt;
        // The comma is optional, so a list with a comma behind its last argument is read too.
        scanner.accept(u',');
    }
    return scanner.expect(ShrTokenClass::close) ? std::optional(std::move(arguments)) : std::nullopt;
}

std::u16string rfMethodArgumentsText(const std::vector<RFMethodArgument>& arguments) {
    // One unused argument named reason gives `( ( "reason", UNUSED) )`, and an empty list gives `(
    // )`.
    std::u16string text = u"( ";
    for (const RFMethodArgument& argument : arguments) {
        if (&argument != &arguments.front())
            text += u", ";
        text += u"( " + inQuotes(argument.name) + u", " + valueText(argument) + u")";
    }
    return text + (arguments.empty() ? u")" : u" )");
}

void rfTableResolveMethodArgColumns(const RFColumnTable& table, std::vector<RFMethodArgument>& arguments) {
    for (RFMethodArgument& argument : arguments) {
        if (argument.kind != Kind::column)
            continue;
        // The number is cleared first, so a name that matches nothing ends as 0 and not as the
        // number of an earlier run.
        argument.column = 0;
        for (int number = 1; number < table.count(); ++number) {
            const RFColumnDef& column = table.columns[number];
            // Either the database name or the column's own name will do, in any case. The search
            // does not stop at a match, so among several matching columns the one with the highest
            // number is kept.
            if (ShrEqualsIgnoringCase(column.databaseName, argument.valueName) ||
                ShrEqualsIgnoringCase(column.name, argument.valueName))
                argument.column = number;
        }
    }
}
