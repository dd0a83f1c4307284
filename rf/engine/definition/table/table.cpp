#include "rf/engine/definition/table/table.h"

#include "rf/engine/common/instance.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/compute.h"
#include "rf/engine/render/grid/grid_columns.h"
#include "runtime/text/characters.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

constexpr size_t kMostColumns = 1000;
constexpr int kHighestCrosstabSlot = 32766;

using rfattribute::ownerAs;

// Answers of some attributes follow the one before without a line break.
void answerDirectly(RFDescribeContext& context, std::u16string_view text) {
    context.answer += text;
}

void answerEscaped(RFDescribeContext& context, std::u16string_view text, std::u16string_view otherwise) {
    context.answerText(text.empty() ? std::u16string(otherwise) : rfSyntaxEscapeText(text));
}

// Texts of a table stand on lines of their own.
void writeLine(RFSyntaxWriter& writer, std::u16string_view name, std::u16string_view text) {
    writer.result.append(u" ").append(name).append(u"=\"").append(rfSyntaxEscapeText(text)).append(u"\"\r\n ");
}

template <auto Member>
constexpr RFAttributeCodec kEscapedText = {
    [](RFCompileContext& context, const RFAttribute&, void* owner) {
        auto text = context.readText();
        if (text)
            ownerAs<RFTable>(owner)->*Member = std::move(*text);
        return text.has_value();
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* owner) {
        answerEscaped(context, ownerAs<RFTable>(owner)->*Member, u"?");
    },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* owner) {
        const std::u16string& text = ownerAs<RFTable>(owner)->*Member;
        if (!text.empty())
            writeLine(writer, name, text);
    }};

// Retrieval arguments

struct ArgumentWord {
    std::u16string_view word;
    RFValueType type;
};
constexpr ArgumentWord kArgumentWords[] = {
    {u"string", RFValueType::string}, {u"number", RFValueType::number}, {u"datetime", RFValueType::datetime},
    {u"date", RFValueType::date},     {u"time", RFValueType::time},     {u"decimal", RFValueType::decimal},
};

std::u16string typeWordOf(const RFRetrieveArgument& argument) {
    for (const ArgumentWord& candidate : kArgumentWords)
        if (candidate.type == argument.type)
            return std::u16string(candidate.word) + (argument.isList ? u"list" : u"");
    return {};
}

bool readArgumentType(RFCompileContext& context, RFRetrieveArgument& argument) {
    auto word = context.readWord();
    if (!word)
        return false;
    argument.isList = word->ends_with(u"list");
    if (argument.isList)
        word->resize(word->size() - 4);
    for (const ArgumentWord& candidate : kArgumentWords) {
        if (candidate.word == *word) {
            argument.type = candidate.type;
            return true;
        }
    }
    return false;
}

// (("from", date), ("names", stringlist, "extra text"))
bool parseArguments(RFCompileContext& context, const RFAttribute&, void* owner) {
    ShrTokenizer& scanner = context.scanner;
    std::vector<RFRetrieveArgument> arguments;
    if (!scanner.expect(ShrTokenClass::open))
        return false;
    while (scanner.expect(ShrTokenClass::open)) {
        RFRetrieveArgument& argument = arguments.emplace_back();
        auto name = context.readText();
        if (!name || !scanner.accept(u',') || !readArgumentType(context, argument))
            return false;
        argument.name = std::move(*name);
        if (scanner.accept(u',')) {
            auto extra = context.readText();
            if (!extra)
                return false;
            argument.extra = std::move(*extra);
        }
        if (!scanner.expect(ShrTokenClass::close))
            return false;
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
    for (const RFRetrieveArgument& argument : arguments) {
        if (!lines.empty())
            lines += u'\n';
        lines += argument.name + u'\t' + typeWordOf(argument);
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
        writer.raw(u"(\"" + rfSyntaxEscapeText(argument.name) + u"\", " + typeWordOf(argument));
        if (!argument.extra.empty())
            writer.raw(u",\"" + rfSyntaxEscapeText(argument.extra) + u"\"");
        writer.raw(u")");
    }
    writer.raw(u")\r\n");
}

// Columns

bool parseColumn(RFCompileContext& context, const RFAttribute&, void* owner) {
    auto& columns = ownerAs<RFTable>(owner)->newColumns;
    auto column = rfSyntaxParseTableColumn(context);
    if (!column || columns.size() == kMostColumns)
        return false;
    columns.push_back(std::move(*column));
    return true;
}

void describeColumns(RFDescribeContext& context, const RFAttribute&, const void* owner) {
    RFInstance& instance = ownerAs<RFTable>(owner)->instance;
    std::u16string names;
    for (RFColumnDef& column : instance.columns->columns) {
        if (&column == &instance.columns->columns.front() || column.isDeleted())
            continue;
        if (column.name.empty())
            column.name = instance.rowframe->MakeUniqueName();
        if (!names.empty())
            names += u'\t';
        names += column.name;
    }
    context.answerText(names);
}

// Columns by their number in the table, computed fields by theirs.
void describeGridColumns(RFDescribeContext& context, const RFAttribute&, const void*) {
    const RFGridColumns* grid = context.instance.rowframe->gridColumns.get();
    if (!grid)
        return answerDirectly(context, u"?");
    std::u16string numbers;
    for (const RFGridColumn& column : grid->shown()) {
        if (!numbers.empty())
            numbers += u'\t';
        const bool isColumn = column.object->kind == RFObjectKind::column;
        numbers += ShrIntegerText(isColumn ? static_cast<const RFColumnGob*>(column.object)->column
                                           : static_cast<const RFComputeGob*>(column.object)->number);
    }
    answerDirectly(context, numbers);
}

// Data source

// Of several sources in one statement a select counts first, then a procedure, an unbound table, a web service.
bool outranks(RFTableKind kind, RFTableKind present) {
    return present == RFTableKind::none || kind <= present;
}

template <RFTableKind Kind>
bool parseSource(RFCompileContext& context, const RFAttribute&, void* owner) {
    RFTable& table = *ownerAs<RFTable>(owner);
    auto text = context.readText();
    if (!text)
        return false;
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
    table.webService = rfSyntaxParseWebService(context);
    if (outranks(RFTableKind::webService, table.kind))
        table.kind = RFTableKind::webService;
    return true;
}

template <RFTableKind Kind>
void describeSource(RFDescribeContext& context, const RFAttribute&, const void* owner) {
    const RFTable& table = *ownerAs<RFTable>(owner);
    context.answerText(table.kind == Kind ? rfSyntaxEscapeText(table.source) : u"!");
}

void describeSelectAsStored(RFDescribeContext& context, const RFAttribute&, const void* owner) {
    const RFTable& table = *ownerAs<RFTable>(owner);
    if (table.kind == RFTableKind::select)
        return context.answerText(table.source);
    context.answerText(table.kind == RFTableKind::unbound ? u"?" : u"!");
}

void describeWebService(RFDescribeContext& context, const RFAttribute&, const void* owner) {
    const RFTable& table = *ownerAs<RFTable>(owner);
    const RFWebServiceDef& service = table.webService;
    if (table.kind != RFTableKind::webService)
        return context.answerText(u"!");
    if (service.assembly.empty())
        return context.answerText(u"");
    context.answerText(service.nameSpace + u"." + service.className + u"\\t" + service.method);
}

void writeSource(RFSyntaxWriter& writer, std::u16string_view, const RFAttribute&, const void* owner) {
    const RFTable& table = *ownerAs<RFTable>(owner);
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

// Updates

constexpr RFKeyword kMethodKinds[] = {
    {u"SQL", int(RFMethodKind::sql)},
    {u"SP", int(RFMethodKind::procedure)},
    {u"WS", int(RFMethodKind::webService)},
};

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

bool parseMethodKind(RFCompileContext& context, const RFAttribute&, void* member) {
    auto word = context.scanner.next(ShrTokenClass::word);
    for (const RFKeyword& keyword : kMethodKinds) {
        bool isExact = keyword.value == int(RFMethodKind::webService); // it never was anything but capitals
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
    if (!method.isDefined || method.kind == RFMethodKind::sql)
        context.answerText(u"SQL");
    else if (method.kind == RFMethodKind::procedure)
        context.answerText(u"SP");
}

bool parseMethodProcedure(RFCompileContext& context, const RFAttribute&, void* member) {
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
    if (context.isModifying())
        rfTableResolveMethodArgColumns(*context.instance.columns, *arguments);
    methodAt(member).arguments = std::move(*arguments);
    methodAt(member).hasArguments = true;
    return true;
}

void describeMethodArguments(RFDescribeContext& context, const RFAttribute&, const void* member) {
    const RFUpdateMethod& method = methodAt(member);
    context.answerText(method.hasArguments ? rfMethodArgumentsText(method.arguments) : u"!");
}

bool parseMethodWebService(RFCompileContext& context, const RFAttribute&, void* member) {
    methodAt(member).webService = rfSyntaxParseWebService(context);
    methodAt(member).isDefined = true;
    return true;
}

constexpr RFAttributeCodec kMethodKind = {parseMethodKind, describeMethodKind, nullptr};
constexpr RFAttributeCodec kMethodProcedure = {parseMethodProcedure, describeMethodProcedure, nullptr};
constexpr RFAttributeCodec kMethodArguments = {parseMethodArguments, describeMethodArguments, nullptr};
constexpr RFAttributeCodec kMethodWebService = {parseMethodWebService, nullptr, nullptr};

constexpr RFAttribute kMethodAttributes[] = {
    custom(u"type", kMethodKind),
    custom(u"method.type", kMethodKind).unlisted(),
    custom(u"method", kMethodProcedure),
    custom(u"arguments", kMethodArguments),
    custom(u"method.arguments", kMethodArguments).unlisted(),
    custom(u"webservice", kMethodWebService).unlisted().statementOnly(),
};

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
    if (table.updateTable.empty() && table.updateWhere == 0 && !table.updatesKeyInPlace)
        return;
    if (!table.updateTable.empty())
        writer.raw(u" update=\"" + rfSyntaxEscapeText(table.updateTable) + u"\"");
    writer.raw(u" updatewhere=" + ShrIntegerText(table.updateWhere) + u" updatekeyinplace=" +
               (table.updatesKeyInPlace ? u"yes" : u"no") + u"\r\n ");
}

// Rows

constexpr RFKeyword kStorageWords[] = {{u"memory", 0}, {u"disk", 1}};

bool parseStorage(RFCompileContext& context, const RFAttribute&, void* owner) {
    auto word = context.readWord();
    for (const RFKeyword& keyword : kStorageWords) {
        if (word == keyword.word) {
            ownerAs<RFTable>(owner)->isStoredOnDisk = keyword.value != 0;
            if (context.isModifying())
                context.instance.columns->rows().setOnDisk(keyword.value != 0);
            return true;
        }
    }
    return false;
}

void describeStorage(RFDescribeContext& context, const RFAttribute&, const void* owner) {
    context.answerText(ownerAs<RFTable>(owner)->isStoredOnDisk ? u"disk" : u"memory");
}

void writeStorage(RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* owner) {
    if (ownerAs<RFTable>(owner)->isStoredOnDisk)
        writer.result.append(u" ").append(name).append(u"=disk\r\n ");
}

bool parseCrosstabData(RFCompileContext& context, const RFAttribute&, void* owner) {
    auto& slots = ownerAs<RFTable>(owner)->crosstabData;
    int slot = context.index;
    auto text = slot >= 0 && slot <= kHighestCrosstabSlot ? context.readText() : std::nullopt;
    if (!text)
        return false;
    if (size_t(slot) >= slots.size())
        slots.resize(slot + 1);
    slots[slot] = std::move(*text);
    return true;
}

void describeCrosstabData(RFDescribeContext& context, const RFAttribute&, const void* owner) {
    const auto& slots = ownerAs<RFTable>(owner)->crosstabData;
    context.answerText(size_t(context.index) < slots.size() ? std::u16string_view(slots[context.index]) : u"?");
}

void writeCrosstabData(RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* owner) {
    const auto& slots = ownerAs<RFTable>(owner)->crosstabData;
    for (size_t slot = 0; slot < slots.size(); ++slot) {
        std::u16string indexed(name);
        if (slot > 0)
            indexed += u"(" + ShrIntegerText(int64_t(slot)) + u")";
        writer.quoted(indexed, slots[slot]);
    }
}

// A column by its name, or by its number when expressions cannot spell the name.
std::u16string sortSource(const RFColumnTable& columns, const std::u16string& source) {
    int column = columns.numberOf(source);
    if (column == 0)
        return source;
    const std::u16string& name = columns.columns[column].name;
    return rfIsPlainName(name) ? name : u"#" + ShrIntegerText(column);
}

// "price D,region A"; a text that did not compile stays as it was given.
std::u16string sortText(const RFTable& table, std::u16string_view separator, auto write) {
    const RFColumnTable& columns = *table.instance.columns;
    std::u16string text;
    for (const RFSortKey& key : columns.sortKeys) {
        if (!text.empty())
            text += separator;
        std::u16string_view direction =
            key.isBinary ? (key.isDescending ? u" DS" : u" S") : (key.isDescending ? u" D" : u" A");
        text.append(write(sortSource(columns, key.key->source))).append(direction);
    }
    return text.empty() ? table.sort : text;
}

bool parseSort(RFCompileContext& context, const RFAttribute&, void* owner) {
    auto text = context.readText();
    if (text && context.isModifying())
        return context.instance.rowframe->SetSort(*text) == 1;
    if (text)
        ownerAs<RFTable>(owner)->sort = std::move(*text);
    return text.has_value();
}

void describeSort(RFDescribeContext& context, const RFAttribute&, const void* owner) {
    std::u16string text = sortText(*ownerAs<RFTable>(owner), u",", [](const std::u16string& source) { return source; });
    context.answerText(text.empty() ? u"?" : text);
}

void writeSort(RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* owner) {
    std::u16string text = sortText(*ownerAs<RFTable>(owner), u", ",
                                   [&](const std::u16string& source) { return writer.renumbered(source); });
    if (!text.empty())
        writeLine(writer, name, text);
}

bool parseFilter(RFCompileContext& context, const RFAttribute&, void* owner) {
    auto text = context.readText();
    if (text && context.isModifying())
        return context.instance.rowframe->SetFilter(*text) == 0;
    if (text)
        ownerAs<RFTable>(owner)->filter = std::move(*text);
    return text.has_value();
}

void writeFilter(RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* owner) {
    const std::u16string& filter = ownerAs<RFTable>(owner)->filter;
    if (!filter.empty())
        writeLine(writer, name, writer.renumbered(filter));
}

bool parseIgnoredText(RFCompileContext& context, const RFAttribute&, void*) {
    return context.readText().has_value();
}

constexpr RFAttributeCodec kColumn = {parseColumn, nullptr, nullptr};
constexpr RFAttributeCodec kColumns = {nullptr, describeColumns, nullptr};
constexpr RFAttributeCodec kGridColumns = {nullptr, describeGridColumns, nullptr};
constexpr RFAttributeCodec kCrosstabData = {parseCrosstabData, describeCrosstabData, writeCrosstabData};
constexpr RFAttributeCodec kIgnoredText = {parseIgnoredText, nullptr, nullptr};
constexpr RFAttributeCodec kRetrieve = {parseSource<RFTableKind::select>, nullptr, writeSource};
constexpr RFAttributeCodec kSelect = {parseSource<RFTableKind::select>, describeSource<RFTableKind::select>, nullptr};
constexpr RFAttributeCodec kSelectAsStored = {nullptr, describeSelectAsStored, nullptr};
constexpr RFAttributeCodec kProcedure = {parseSource<RFTableKind::procedure>, describeSource<RFTableKind::procedure>,
                                         nullptr};
constexpr RFAttributeCodec kUnbound = {parseSource<RFTableKind::unbound>, nullptr, nullptr};
constexpr RFAttributeCodec kWebService = {parseWebService, describeWebService, nullptr};
constexpr RFAttributeCodec kSort = {parseSort, describeSort, writeSort};
constexpr RFAttributeCodec kFilter = {parseFilter, kEscapedText<&RFTable::filter>.describe, writeFilter};
constexpr RFAttributeCodec kUpdateTable = {kEscapedText<&RFTable::updateTable>.parse, describeUpdateTable, nullptr};
constexpr RFAttributeCodec kUpdates = {kEscapedText<&RFTable::updateTable>.parse, describeUpdateTable, writeUpdates};
constexpr RFAttributeCodec kStorage = {parseStorage, describeStorage, writeStorage};
constexpr RFAttributeCodec kArguments = {parseArguments, describeArguments, writeArguments};

constexpr RFAttribute kTableAttributes[] = {
    custom(u"column", kColumn).unlisted().statementOnly(),
    custom(u"columns", kColumns).answersOnly(),
    custom(u"gridcolumns", kGridColumns).answersOnly(),
    custom(u"data", kIgnoredText).unlisted().statementOnly(),
    custom(u"crosstabdata", kCrosstabData).indexed(),
    custom(u"retrieve", kRetrieve).unlisted().statementOnly(),
    custom(u"select", kSelect).notInStatement(),
    custom(u"sqlselect", kSelect).answersOnly(),
    custom(u"select.attribute", kSelectAsStored).answersOnly(),
    custom(u"procedure", kProcedure),
    custom(u"unbound", kUnbound).unlisted().statementOnly(),
    custom(u"webservice", kWebService).unlisted().notModifiable(),
    custom(u"language", kEscapedText<&RFTable::language>).unlisted(),
    custom(u"update", kUpdates).unlisted(),
    custom(u"updatetable", kUpdateTable),
    integer<&RFTable::updateWhere>(u"updatewhere").between(0, 2).ignoresBadValues().unwritten(),
    yesNo<&RFTable::updatesKeyInPlace>(u"updatekeyinplace").unwritten(),
    yesNo<&RFTable::retrievesAsNeeded>(u"retrieve.asneeded").unlisted().statementOnly(),
    custom(u"data.storage", kStorage),
    custom(u"arguments", kArguments).notModifiable(),
    custom(u"sort", kSort),
    custom(u"sort.sequence", kEscapedText<&RFTable::sortSequence>).unlisted().statementOnly(),
    custom(u"filter", kFilter),
};

} // namespace

const RFAttributeTable& RFTable::attributes() const {
    static const RFAttributeTable table({
        own<RFTable>(kTableAttributes),
        group<&RFTable::deleteMethod>(kMethodAttributes, u"delete.").listedAt(0),
        group<&RFTable::insertMethod>(kMethodAttributes, u"insert.").listedAt(0),
        group<&RFTable::updateMethod>(kMethodAttributes, u"update.").listedAt(0),
    });
    return table;
}

void RFTable::WriteSyntax(RFSyntaxWriter& writer) const {
    writer.raw(u"table(");
    for (int number = 1; number < instance.columns->count(); ++number)
        if (!instance.columns->columns[number].isDeleted())
            rfSyntaxWriteTableColumn(writer, instance.columns->columns[number]);
    attributes().write(writer, *this);
    writer.raw(u")\r\n");
}

namespace {

bool continuesReference(char16_t c) {
    return ShrIsLetter(c) || ShrIsDigit(c) || c == u'_' || c == u'$';
}

// Finds ":name" outside of comments and of texts in single quotes.
std::vector<RFArgumentRef> findReferences(std::u16string_view text) {
    std::vector<RFArgumentRef> references;
    auto behind = [&](std::u16string_view end, size_t from) {
        size_t found = text.find(end, from);
        return found == text.npos ? text.size() : found + end.size();
    };
    for (size_t i = 0; i < text.size();) {
        if (text.substr(i, 2) == u"/*") {
            i = behind(u"*/", i + 2);
        } else if (text[i] == u'\'') { // a doubled quote ends one text and begins the next
            i = behind(u"'", i + 1);
        } else if (text[i] == u':' && i + 1 < text.size() && ShrIsLetter(text[i + 1])) {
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

// The members of a new column table that follow from the statement.
std::unique_ptr<RFColumnTable> makeColumnTable(RFTable& table) {
    auto columns = std::make_unique<RFColumnTable>(table.instance);
    for (RFColumnDef& column : table.newColumns) {
        if (column.flags.has(RFColumnFlag::criteriaDialog))
            columns->columns.front().flags.set(RFColumnFlag::criteriaDialog);
        columns->columns.push_back(std::move(column));
    }
    table.newColumns.clear();
    for (const RFRetrieveArgument& argument : table.arguments)
        columns->arguments.push_back({argument.name, argument.type, argument.isList, {}});
    return columns;
}

} // namespace

bool RFTable::setSource(RFTableKind newKind, std::u16string_view text) {
    std::vector<RFArgumentRef> found = findReferences(text);
    for (RFArgumentRef& reference : found) {
        std::u16string_view name = text.substr(reference.position + 1, reference.length - 1);
        auto argument = std::find_if(arguments.begin(), arguments.end(), [&](const RFRetrieveArgument& candidate) {
            return ShrEqualsIgnoringCase(candidate.name, name);
        });
        if (argument == arguments.end())
            return false;
        reference.argument = int(argument - arguments.begin());
    }
    kind = newKind;
    source = text;
    references = std::move(found);
    return true;
}

std::optional<RFTableParts> rfSyntaxReadTable(RFCompileContext& context) {
    auto table = std::make_unique<RFTable>(context.instance);
    context.index = 0;
    if (!table->attributes().parse(context, *table))
        return std::nullopt;
    bool hasText = table->kind == RFTableKind::select || table->kind == RFTableKind::procedure;
    if (hasText && !table->setSource(table->kind, std::u16string(table->source)))
        return std::nullopt;

    auto columns = makeColumnTable(*table);
    for (RFUpdateMethod* method : {&table->deleteMethod, &table->insertMethod, &table->updateMethod}) {
        if (method->isDefined)
            rfTableResolveMethodArgColumns(*columns, method->arguments);
        else
            *method = {};
    }
    return RFTableParts{std::move(table), std::move(columns)};
}

bool rfSyntaxParseTable(RFCompileContext& context) {
    if (context.instance.columns)
        return false; // objects may refer to the columns of the first one
    auto parts = rfSyntaxReadTable(context);
    if (!parts)
        return false;
    context.instance.columns = std::move(parts->columns);
    context.instance.rowframe->table = std::move(parts->table);
    return true;
}

void rfTableApplyRowSettings(RFInstance& instance) {
    RFRowframe& report = *instance.rowframe;
    bool wasQuiet = std::exchange(instance.isQuiet, true); // what does not compile keeps its text
    if (!report.table->sort.empty())
        report.SetSort(std::u16string(report.table->sort));
    if (!report.table->filter.empty())
        report.SetFilter(std::u16string(report.table->filter));
    instance.isQuiet = wasQuiet;
}
