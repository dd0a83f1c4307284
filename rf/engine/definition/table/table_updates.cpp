// How the changes of a table go back: the table to update, or a method for each state of a row.
#include "rf/engine/definition/table/table_codecs.h"
#include "rf/engine/report/instance.h"
#include "runtime/text/text.h"

namespace rftable {
namespace {

// One table serves both directions: parseMethodKind looks a word up here and writeMethod writes
// the word of the kind back, so a new kind needs its entry here to be read and written.
constexpr RFKeyword kMethodKinds[] = {
    {u"SQL", int(RFMethodKind::sql)},
    {u"SP", int(RFMethodKind::procedure)},
    {u"WS", int(RFMethodKind::webService)},
};

// The codecs below get their member as an untyped pointer, so kMethodAttributes may only be
// applied where that pointer is an RFUpdateMethod.
RFUpdateMethod& methodAt(void* member) {
    return *static_cast<RFUpdateMethod*>(member);
}
const RFUpdateMethod& methodAt(const void* member) {
    return *static_cast<const RFUpdateMethod*>(member);
}

// A statement may name the parts of a method in any order; a request changes only methods that are there.
bool maySetPart(const RFCompileContext& context, void* member) {
    return !context.isModifying() || methodAt(member).isDefined;
}

// Does not ask maySetPart, because naming a type is what makes a method exist. Once a request has
// set the type, the procedure and the arguments can be set too.
bool parseMethodKind(RFCompileContext& context, const RFAttribute&, void* member) {
    auto word = context.scanner.next(ShrTokenClass::word);
    for (const RFKeyword& keyword : kMethodKinds) {
        bool isExact = keyword.value == int(RFMethodKind::webService); // "ws" in small letters has always been refused
        // With no word at all every entry is skipped, so the method ends in false just as for an
        // unknown word. "sp" finds SP, while WS has to match letter for letter.
        if (!word || !(isExact ? *word == keyword.word : ShrEqualsIgnoringCase(*word, keyword.word)))
            continue;
        methodAt(member).kind = RFMethodKind(keyword.value);
        methodAt(member).isDefined = true;
        return true;
    }
    return false;
}

void describeMethodKind(RFDescribeContext& context, const RFAttribute&, const void* member) {
    const RFUpdateMethod& method = methodAt(member);
    // A method that is not defined answers SQL just as a defined one of that kind does, so the
    // answer alone does not tell whether a method is there.
    if (!method.isDefined || method.kind == RFMethodKind::sql)
        context.answerText(u"SQL");
    else if (method.kind == RFMethodKind::procedure)
        context.answerText(u"SP");
}

bool parseMethodProcedure(RFCompileContext& context, const RFAttribute&, void* member) {
    // When the part may not be set, the text is not even read and the old procedure stays.
    auto text = maySetPart(context, member) ? context.readText() : std::nullopt;
    if (text)
        methodAt(member).procedure = std::move(*text);
    return text.has_value();
}

void describeMethodProcedure(RFDescribeContext& context, const RFAttribute&, const void* member) {
    const std::u16string& procedure = methodAt(member).procedure;
    answerDirectly(context, procedure.empty() ? u"!" : u"\"" + rfSyntaxEscapeText(procedure) + u"\"");
}

bool parseMethodArguments(RFCompileContext& context, const RFAttribute&, void* member) {
    auto arguments = maySetPart(context, member) ? rfSyntaxParseMethodArguments(context) : std::nullopt;
    if (!arguments)
        return false;
    // A request works on a table that has its columns, so the arguments are resolved against them
    // before they are stored. While a statement is read this is left out: rfSyntaxParseTable hands
    // the columns to the instance only at its end.
    if (context.isModifying())
        rfTableResolveMethodArgColumns(*context.instance.columns, *arguments);
    methodAt(member).arguments = std::move(*arguments);
    // Kept apart from the arguments themselves, so that a method without a list is described as
    // "!" and writes no arguments clause.
    methodAt(member).hasArguments = true;
    return true;
}

void describeMethodArguments(RFDescribeContext& context, const RFAttribute&, const void* member) {
    const RFUpdateMethod& method = methodAt(member);
    context.answerText(method.hasArguments ? rfMethodArgumentsText(method.arguments) : u"!");
}

// The new clause replaces the old one as a whole. The kind is not touched here, and writeMethod
// writes the clause only for the kind webService, so the type has to be given as well.
bool parseMethodWebService(RFCompileContext& context, const RFAttribute&, void* member) {
    methodAt(member).webService = rfSyntaxParseWebService(context);
    methodAt(member).isDefined = true;
    return true;
}

constexpr RFAttributeCodec kMethodKind = {parseMethodKind, describeMethodKind, nullptr};
constexpr RFAttributeCodec kMethodProcedure = {parseMethodProcedure, describeMethodProcedure, nullptr};
constexpr RFAttributeCodec kMethodArguments = {parseMethodArguments, describeMethodArguments, nullptr};
constexpr RFAttributeCodec kMethodWebService = {parseMethodWebService, nullptr, nullptr};

// Short and long spellings share a codec and so change the same field; writeMethod writes the long
// ones for type and arguments.
constexpr RFAttribute kMethodAttributes[] = {
    custom(u"type", kMethodKind),
    custom(u"method.type", kMethodKind).unlisted(),
    custom(u"method", kMethodProcedure),
    custom(u"arguments", kMethodArguments),
    custom(u"method.arguments", kMethodArguments).unlisted(),
    custom(u"webservice", kMethodWebService).unlisted().statementOnly(),
};

// A procedure del_row for deleting gives: delete.method.type = SP delete.method = "del_row", then
// the arguments if there are any, then a line end.
void writeMethod(RFSyntaxWriter& writer, std::u16string_view name, const RFUpdateMethod& method) {
    if (!method.isDefined)
        return;
    std::u16string prefix = u" " + std::u16string(name);
    writer.raw(prefix + u".method.type = ");
    for (const RFKeyword& keyword : kMethodKinds)
        if (keyword.value == int(method.kind))
            writer.raw(keyword.word);
    if (method.kind == RFMethodKind::procedure)
        writer.raw(prefix + u".method = \"" + rfSyntaxEscapeText(method.procedure) + u"\"");
    if (method.kind == RFMethodKind::webService)
        rfSyntaxWriteWebService(writer, std::u16string(name) + u".webservice", method.webService);
    if (method.hasArguments)
        writer.raw(prefix + u".method.arguments = " + rfMethodArgumentsText(method.arguments));
    writer.raw(u"\r\n");
}

void describeUpdateTable(RFDescribeContext& context, const RFAttribute&, const void* owner) {
    const RFTable& table = *ownerAs<RFTable>(owner);
    bool isMethod = table.updateMethod.isDefined && table.updateMethod.kind == RFMethodKind::webService;
    answerEscaped(context, table.updateTable, isMethod ? u"Method" : u"?");
}

void writeUpdates(RFSyntaxWriter& writer, std::u16string_view, const RFAttribute&, const void* owner) {
    const RFTable& table = *ownerAs<RFTable>(owner);
    writeMethod(writer, u"insert", table.insertMethod);
    writeMethod(writer, u"delete", table.deleteMethod);
    writeMethod(writer, u"update", table.updateMethod);
    // The three values are left out only together. With no table but updateWhere 1 the text is:
    // updatewhere=1 updatekeyinplace=no.
    if (table.updateTable.empty() && table.updateWhere == 0 && !table.updatesKeyInPlace)
        return;
    if (!table.updateTable.empty())
        writer.raw(u" update=\"" + rfSyntaxEscapeText(table.updateTable) + u"\"");
    writer.raw(u" updatewhere=" + ShrIntegerText(table.updateWhere) + u" updatekeyinplace=" +
               (table.updatesKeyInPlace ? u"yes" : u"no") + u"\r\n ");
}

} // namespace

const RFAttributeCodec kUpdateTable = {kEscapedText<&RFTable::updateTable>.parse, describeUpdateTable, nullptr};
// Reads and answers as kUpdateTable does, but also has the writer, which puts out the three
// methods along with the update table.
const RFAttributeCodec kUpdates = {kEscapedText<&RFTable::updateTable>.parse, describeUpdateTable, writeUpdates};

std::span<const RFAttribute> methodAttributes() {
    return kMethodAttributes;
}

} // namespace rftable
