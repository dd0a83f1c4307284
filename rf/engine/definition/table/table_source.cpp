// Where the rows of a table come from: its select, procedure or web service, and their arguments.
#include "rf/engine/definition/table/table_codecs.h"
#include "rf/engine/query/criteria_sql.h"
#include "rf/engine/report/instance.h"
#include "runtime/database/select/painted_select.h"
#include "runtime/database/select/scanner.h"
#include "runtime/text/characters.h"
#include "runtime/text/guess.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace rftable {
namespace {

struct ArgumentWord {
    std::u16string_view word;
    RFValueType type;
};
// Lists have no entries of their own. readArgumentType takes "list" off the word before it looks
// here, and rfArgumentTypeWord puts it back.
constexpr ArgumentWord kArgumentWords[] = {
    {u"string", RFValueType::string}, {u"number", RFValueType::number}, {u"datetime", RFValueType::datetime},
    {u"date", RFValueType::date},     {u"time", RFValueType::time},     {u"decimal", RFValueType::decimal},
};

bool readArgumentType(RFCompileContext& context, RFRetrieveArgument& argument) {
    auto word = context.readWord();
    if (!word)
        return false;
    // "stringlist" becomes a list of "string". The word "list" alone is left empty by this,
    // matches no type and is refused.
    argument.isList = word->ends_with(u"list");
    if (argument.isList)
        word->resize(word->size() - 4);
    for (const ArgumentWord& candidate : kArgumentWords) {
        if (candidate.word == *word) {
            argument.type = candidate.type;
            return true;
        }
    }
    return context.refuse(
        u"Arguments are string, number, decimal, date, time or datetime, or a list such as stringlist.");
}

// (("from", date), ("names", stringlist, "extra text"))
bool parseArguments(RFCompileContext& context, const RFAttribute&, void* owner) {
    ShrTokenizer& scanner = context.scanner;
    // The arguments are collected apart and handed to the table only when the whole list has been
    // read, so a mistake halfway leaves the arguments of the table as they were.
    std::vector<RFRetrieveArgument> arguments;
    context.want(uR"(a list like (("since", date)))");
    if (!scanner.expect(ShrTokenClass::open))
        return false;
    while (scanner.expect(ShrTokenClass::open)) {
        // This reference is good for one pass only, since the next emplace_back may move the
        // elements.
        RFRetrieveArgument& argument = arguments.emplace_back();
        auto name = context.readText();
        if (!name || !scanner.accept(u',') || !readArgumentType(context, argument))
            return false;
        argument.name = std::move(*name);
        // The third part is optional, but once its comma is there a text has to follow.
        if (scanner.accept(u',')) {
            auto extra = context.readText();
            if (!extra)
                return false;
            argument.extra = std::move(*extra);
        }
        if (!scanner.expect(ShrTokenClass::close))
            return false;
        // The result is ignored on purpose of leniency: entries may follow each other without a
        // comma, and one behind the last entry does no harm.
        scanner.accept(u',');
    }
    if (!scanner.expect(ShrTokenClass::close))
        return false;
    ownerAs<RFTable>(owner)->arguments = std::move(arguments);
    return true;
}

void describeArguments(RFDescribeContext& context, const RFAttribute&, const void* owner) {
    const auto& arguments = ownerAs<RFTable>(owner)->arguments;
    std::u16string lines;
    // Each argument gives its name, a tab and its type word, with line breaks only between them:
    // "since", tab, "date". The extra text is not part of the answer.
    for (const RFRetrieveArgument& argument : arguments) {
        if (!lines.empty())
            lines += u'\n';
        lines += argument.name + u'\t' + rfArgumentTypeWord(argument);
    }
    answerDirectly(context, arguments.empty() ? u"?" : lines);
}

void writeArguments(RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* owner) {
    const auto& arguments = ownerAs<RFTable>(owner)->arguments;
    if (arguments.empty())
        return;
    writer.result.append(u" ").append(name).append(u"=(");
    for (const RFRetrieveArgument& argument : arguments) {
        if (&argument != &arguments.front())
            writer.raw(u", ");
        // The name is escaped and the type word is not, since that comes from kArgumentWords. The
        // result has the form that parseArguments reads.
        writer.raw(u"(\"" + rfSyntaxEscapeText(argument.name) + u"\", " + rfArgumentTypeWord(argument));
        if (!argument.extra.empty())
            writer.raw(u",\"" + rfSyntaxEscapeText(argument.extra) + u"\"");
        writer.raw(u")");
    }
    writer.raw(u")\r\n");
}

// Of several sources in one statement a select counts first, then a procedure, an unbound table, a web service.
bool outranks(RFTableKind kind, RFTableKind present) {
    // This leans on the order in which RFTableKind declares its values, so a change of that order
    // changes which source wins. Equal kinds pass, so the later of two selects counts. After a
    // procedure a select still takes over, but not the reverse.
    return present == RFTableKind::none || kind <= present;
}

template <RFTableKind Kind>
bool parseSource(RFCompileContext& context, const RFAttribute&, void* owner) {
    RFTable& table = *ownerAs<RFTable>(owner);
    auto text = context.readText();
    if (!text)
        return false;
    // A change to a table in use goes through setSource, which refuses references to undeclared
    // arguments. While a whole statement is being read, the text is just stored, because the
    // arguments may not have been read yet. Rank matters only in that second case.
    if (context.isModifying())
        return table.setSource(Kind, *text);
    if (outranks(Kind, table.kind)) {
        table.kind = Kind;
        table.source = Kind == RFTableKind::unbound ? std::u16string() : std::move(*text);
    }
    return true;
}

bool parseWebService(RFCompileContext& context, const RFAttribute&, void* owner) {
    RFTable& table = *ownerAs<RFTable>(owner);
    // The definition is kept even when another source has precedence. Only the kind depends on the
    // rank.
    table.webService = rfSyntaxParseWebService(context);
    if (outranks(RFTableKind::webService, table.kind))
        table.kind = RFTableKind::webService;
    return true;
}

template <RFTableKind Kind>
void describeSource(RFDescribeContext& context, const RFAttribute&, const void* owner) {
    const RFTable& table = *ownerAs<RFTable>(owner);
    // The answer "!" says that the rows come from another kind of source, which keeps it apart
    // from an empty text.
    context.answerText(table.kind == Kind ? rfSyntaxEscapeText(table.source) : u"!");
}

void describeSelect(RFDescribeContext& context, const RFAttribute&, const void* owner) {
    const auto select = rfCurrentSelect(ownerAs<RFTable>(owner)->instance);
    context.answerText(select ? rfSyntaxEscapeText(*select) : u"!");
}

// A select in painted form is answered as it is stored, any other as SQL.
void describeSelectAsStored(RFDescribeContext& context, const RFAttribute&, const void* owner) {
    const RFTable& table = *ownerAs<RFTable>(owner);
    // If no current select can be given, the stored text is the answer, so a select table does not
    // answer "!" here as it can in describeSelect.
    if (table.kind == RFTableKind::select)
        return context.answerText(
            ShrIsPaintedSelect(table.source) ? table.source : rfCurrentSelect(table.instance).value_or(table.source));
    context.answerText(table.kind == RFTableKind::unbound ? u"?" : u"!");
}

void describeWebService(RFDescribeContext& context, const RFAttribute&, const void* owner) {
    const RFTable& table = *ownerAs<RFTable>(owner);
    const RFWebServiceDef& service = table.webService;
    if (table.kind != RFTableKind::webService)
        return context.answerText(u"!");
    if (service.assembly.empty())
        return context.answerText(u"");
    // The tab is spelled as a backslash and a t, as in the escaped texts that the other answers
    // pass to answerText. describeArguments goes through answerDirectly and uses a real tab.
    context.answerText(service.nameSpace + u"." + service.className + u"\\t" + service.method);
}

void writeSource(RFSyntaxWriter& writer, std::u16string_view, const RFAttribute&, const void* owner) {
    const RFTable& table = *ownerAs<RFTable>(owner);
    // One function writes whichever source is in force under the name that fits it, and ignores
    // the name of the attribute it was called for. That is why kRetrieve alone has it: a second
    // codec with this writer would put the source into the statement twice.
    switch (table.kind) {
    case RFTableKind::select:
        return writeLine(writer, u"retrieve", table.source);
    case RFTableKind::procedure:
        return writeLine(writer, u"procedure", table.source);
    case RFTableKind::unbound:
        return writer.raw(u" unbound = \"yes\"\r\n ");
    case RFTableKind::webService:
        return rfSyntaxWriteWebService(writer, u"webservice", table.webService);
    case RFTableKind::none:
        return;
    }
}

bool continuesReference(char16_t c) {
    return ShrIsAlphabetic(c) || ShrIsDigit(c) || c == u'_' || c == u'$';
}

// Finds ":name" outside of comments, quoted texts and quoted names. An apostrophe in a name must not count as a quote:
// an argument would end up inside the next text. The double quotes of a painted select are around its expressions.
std::vector<RFArgumentRef> findReferences(std::u16string_view text) {
    const std::u16string_view quotes = ShrIsPaintedSelect(text) ? u"'" : u"'\"`";
    std::vector<RFArgumentRef> references;
    // Gives the position after the next end mark. Without one it gives the size of the text, so an
    // unclosed comment or quote swallows the rest and the loop ends.
    auto behind = [&](std::u16string_view end, size_t from) {
        size_t found = text.find(end, from);
        return found == text.npos ? text.size() : found + end.size();
    };
    for (size_t i = 0; i < text.size();) {
        // The order of the cases matters: comments and casts are passed over before a colon can
        // count as a reference, and an apostrophe inside a comment opens no text.
        if (text.substr(i, 2) == u"/*") {
            i = behind(u"*/", i + 2);
        } else if (text.substr(i, 2) == u"--") {
            i = behind(u"\n", i + 2);
        } else if (text.substr(i, 2) == u"::") { // a cast
            // Both colons are skipped together. After a single step, the second colon of "x::date"
            // would look like a reference to "date".
            i += 2;
        } else if (const size_t length =
                       i == 0 || !continuesReference(text[i - 1]) ? ShrSqlDollarText(text.substr(i)) : 0) {
            // The length is that of a text in dollar quotes, or 0 if none begins here. The search
            // is made only where the character before cannot belong to a name, since the dollar in
            // "price$x" is part of the name.
            i += length;
        } else if (quotes.find(text[i]) != quotes.npos) { // a doubled quote ends one text and begins the next
            // The search for the end starts one character further on, or the opening quote would
            // be found as its own end.
            i = behind(text.substr(i, 1), i + 1);
        } else if (text[i] == u':' && i + 1 < text.size() && ShrIsAlphabetic(text[i + 1])) {
            // The position is that of the colon, and the length includes it: "id = :since" gives
            // position 5 and length 6. A name must begin with a letter, so ":1" is no reference.
            // The argument stays 0 until rfFindArgumentRefs fills it in.
            size_t start = i++;
            while (i < text.size() && continuesReference(text[i]))
                ++i;
            references.push_back({start, i - start, 0});
        } else {
            ++i;
        }
    }
    return references;
}

} // namespace

// kRetrieve and kSelect read the same source under two names. The first can be written but not
// described, the second described but not written; kSelectAsStored can only be described.
const RFAttributeCodec kRetrieve = {parseSource<RFTableKind::select>, nullptr, writeSource};
const RFAttributeCodec kSelect = {parseSource<RFTableKind::select>, describeSelect, nullptr};
const RFAttributeCodec kSelectAsStored = {nullptr, describeSelectAsStored, nullptr};
const RFAttributeCodec kProcedure = {parseSource<RFTableKind::procedure>, describeSource<RFTableKind::procedure>,
                                     nullptr};
const RFAttributeCodec kUnbound = {parseSource<RFTableKind::unbound>, nullptr, nullptr};
const RFAttributeCodec kWebService = {parseWebService, describeWebService, nullptr};
const RFAttributeCodec kArguments = {parseArguments, describeArguments, writeArguments};

} // namespace rftable

std::u16string rfArgumentTypeWord(const RFRetrieveArgument& argument) {
    // A type that has no word gives an empty text.
    for (const auto& candidate : rftable::kArgumentWords)
        if (candidate.type == argument.type)
            return std::u16string(candidate.word) + (argument.isList ? u"list" : u"");
    return {};
}

std::optional<std::vector<RFArgumentRef>> rfFindArgumentRefs(std::u16string_view text,
                                                             std::span<const RFRetrieveArgument> arguments) {
    std::vector<RFArgumentRef> found = rftable::findReferences(text);
    for (RFArgumentRef& reference : found) {
        // The colon is cut off for the comparison: position 5 and length 6 give the five
        // characters from 6 on, "since".
        std::u16string_view name = text.substr(reference.position + 1, reference.length - 1);
        auto argument = std::find_if(arguments.begin(), arguments.end(), [&](const RFRetrieveArgument& candidate) {
            return ShrEqualsIgnoringCase(candidate.name, name);
        });
        // One undeclared name makes the whole search fail. That differs from an empty list, which
        // means that the text refers to no argument at all.
        if (argument == arguments.end())
            return std::nullopt;
        // The index holds only as long as the arguments keep their order.
        reference.argument = int(argument - arguments.begin());
    }
    return found;
}

std::u16string rfFindUndeclaredArgument(std::u16string_view text, std::span<const RFRetrieveArgument> arguments) {
    // Only the first undeclared name is reported, in the order of the text. An empty result means
    // that every reference has its argument.
    for (const RFArgumentRef& reference : rftable::findReferences(text)) {
        const std::u16string_view name = text.substr(reference.position + 1, reference.length - 1);
        ShrGuess guess(name);
        // All declared names are offered before the test, so that the end of the sentence can draw
        // on them.
        for (const RFRetrieveArgument& argument : arguments)
            guess.consider(argument.name);
        if (std::ranges::none_of(arguments, [&](const auto& each) { return ShrEqualsIgnoringCase(each.name, name); }))
            return ShrNamed(name) + guess.endOfSentence();
    }
    return {};
}

bool RFTable::setSource(RFTableKind newKind, std::u16string_view text) {
    // The references are checked before anything is assigned, so a refused text leaves kind,
    // source and references as they were. The three change together because the references hold
    // positions in exactly this source.
    auto found = rfFindArgumentRefs(text, arguments);
    if (!found)
        return false;
    kind = newKind;
    source = text;
    references = std::move(*found);
    return true;
}
