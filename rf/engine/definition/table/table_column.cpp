// The columns of the table statement.
#include "rf/engine/definition/table/table.h"

#include "rf/engine/rows/store/code_table.h"
#include "runtime/text/text.h"
#include "runtime/value/decimal_places.h"

#include <algorithm>

namespace {

// A column while its entry is read or written.
class RFColumnEntry : public RFObject {
public:
    const RFAttributeTable& attributes() const override;
    void WriteSyntax(RFSyntaxWriter&) const override {}

    RFColumnDef column;
};

// The codecs below get an untyped pointer. It is the address that the part function of
// RFColumnEntry returns, so these casts hold only for attributes listed in kColumnAttributes.
RFColumnDef& columnOf(void* member) {
    return *static_cast<RFColumnDef*>(member);
}
const RFColumnDef& columnOf(const void* member) {
    return *static_cast<const RFColumnDef*>(member);
}

// The length is the one that a column of the type receives. Strings are the exception: parseType
// works theirs out from the size in the statement and does not use the 0 given here.
struct TypeWord {
    std::u16string_view word;
    RFValueType type;
    uint32_t length;
};
// The first word of a type is the one written.
constexpr TypeWord kTypeWords[] = {
    {u"char", RFValueType::string, 0},        {u"long", RFValueType::longInteger, 4},
    {u"number", RFValueType::number, 8},      {u"decimal", RFValueType::decimal, 16},
    {u"date", RFValueType::date, 12},         {u"datetime", RFValueType::datetime, 12},
    {u"time", RFValueType::time, 12},         {u"timestamp", RFValueType::timestamp, 0},
    {u"ulong", RFValueType::unsignedLong, 4}, {u"unsignedlong", RFValueType::unsignedLong, 4},
    {u"real", RFValueType::real, 4},          {u"blob", RFValueType::blob, 0},
};

// Reading, writing and the error message all ask this function, so a type that takes a size is
// treated alike in the three places.
bool takesSize(RFValueType type) {
    return type == RFValueType::string || type == RFValueType::decimal;
}

std::optional<int32_t> readSizeInParentheses(RFCompileContext& context) {
    if (!context.scanner.expect(ShrTokenClass::open))
        return std::nullopt;
    auto size = context.readInteger();
    // Zero is a valid size. A negative number or a missing parenthesis gives no value, which
    // parseType reports as a missing size.
    bool isSize = size && *size >= 0 && context.scanner.expect(ShrTokenClass::close);
    return isSize ? size : std::nullopt;
}

bool parseType(RFCompileContext& context, const RFAttribute&, void* member) {
    auto word = context.scanner.next(ShrTokenClass::word);
    // If no word could be read, no candidate matches, and the case ends in the same refusal as an
    // unknown word.
    auto type = std::find_if(std::begin(kTypeWords), std::end(kTypeWords), [&](const TypeWord& candidate) {
        return word && ShrEqualsIgnoringCase(candidate.word, *word);
    });
    // The list in the message is built from kTypeWords, as in "char(n), long, number, decimal(n)",
    // so a type added to the table appears here by itself.
    if (type == std::end(kTypeWords)) {
        std::u16string words;
        for (const TypeWord& known : kTypeWords)
            words +=
                (words.empty() ? u"" : u", ") + std::u16string(known.word) + (takesSize(known.type) ? u"(n)" : u"");
        return context.refuse(u"The types of columns are " + words + u".");
    }
    // Types without a size get an optional that holds 0. Only a size that is required and cannot
    // be read leaves it empty.
    auto size = takesSize(type->type) ? readSizeInParentheses(context) : 0;
    if (!size)
        return context.refuse(u"A size belongs to this type, as in " + std::u16string(type->word) + u"(2).");
    RFColumnDef& column = columnOf(member);
    column.type = type->type;
    // The length of a string is one more than its size: char(10) gives 11, and writeType takes the
    // one off again. For decimal(2) the length stays 16 and the 2 becomes the scale.
    column.length = type->type == RFValueType::string ? uint32_t(*size) + 1 : type->length;
    // The size is capped here without an error, so a decimal with too many places is written back
    // with kMostDecimalPlaces.
    column.scale = std::min(*size, kMostDecimalPlaces);
    return true;
}

void writeType(RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* member) {
    const RFColumnDef& column = columnOf(member);
    // A computed column is written without a type, which rfSyntaxParseTableColumn accepts when it
    // reads the column again.
    if (column.compute)
        return;
    std::u16string word(rfColumnTypeWord(column.type));
    if (takesSize(column.type)) {
        int64_t size = column.type == RFValueType::string ? int64_t(column.length) - 1 : column.scale;
        word += u"(" + ShrIntegerText(size) + u")";
    }
    writer.word(name, word);
}

// Words are kept in lower case, quoted names as they are written.
bool parseName(RFCompileContext& context, const RFAttribute&, void* member) {
    auto name = context.readWord();
    if (!name)
        name = context.readText();
    if (name)
        columnOf(member).name = std::move(*name);
    return name.has_value();
}

void writeName(RFSyntaxWriter& writer, std::u16string_view attribute, const RFAttribute&, const void* member) {
    const std::u16string& name = columnOf(member).name;
    // Names that would not survive as a bare word are quoted, so that parseName gets them back
    // unchanged. A column without a name writes nothing.
    if (rfIsPlainName(name))
        writer.word(attribute, name);
    else if (!name.empty())
        writer.quoted(attribute, name);
}

// These expressions may name any column of the table, so they wait until it is complete.
template <auto Member>
constexpr RFAttributeCodec kLater = {
    [](RFCompileContext& context, const RFAttribute& attribute, void* member) {
        // Only the text is read here, so a mistake inside the expression does not show until the
        // deferred properties are compiled.
        auto text = context.readText();
        if (text)
            columnOf(member).*Member = context.deferProperty(*text, attribute.kind);
        return text.has_value();
    },
    nullptr,
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* member) {
        writer.property(name, (columnOf(member).*Member).get());
    }};

template <auto Member>
constexpr RFAttribute later(std::u16string_view name, RFExprKind kind) {
    // The kind is added to the finished row because the reader in kLater passes it to
    // deferProperty as the type of result to expect.
    RFAttribute attribute = custom(name, kLater<Member>);
    attribute.kind = kind;
    return attribute;
}

// A column takes part in the WHERE clause of updates unless told otherwise.
bool parseWhereClause(RFCompileContext& context, const RFAttribute&, void* member) {
    auto isUsed = context.readBoolean();
    // The flag holds the opposite of the attribute: "no" sets notInWhere and "yes" clears it.
    // Without the attribute the flag stays unset, which writeWhereClause writes as "yes".
    if (isUsed)
        columnOf(member).flags.set(RFColumnFlag::notInWhere, !*isUsed);
    return isUsed.has_value();
}

void writeWhereClause(RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* member) {
    writer.word(name, columnOf(member).flags.has(RFColumnFlag::notInWhere) ? u"no" : u"yes");
}

void writeValues(RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* member) {
    // Values are written in full and on a line of their own, and an empty code table leaves no
    // trace in the statement.
    const std::u16string values = rfCodeTableInFull(columnOf(member).values);
    if (values.empty())
        return;
    writer.raw(u"\r\n ");
    writer.quoted(name, values);
}

bool parseValues(RFCompileContext& context, const RFAttribute&, void* member) {
    auto text = context.readText();
    if (text)
        columnOf(member).values = std::move(*text);
    return text.has_value();
}

bool parseIgnoredInteger(RFCompileContext& context, const RFAttribute&, void*) {
    // The number is read and dropped, but it must be an integer: anything else makes the column
    // fail.
    return context.readInteger().has_value();
}

// The three places of a codec are read, describe and write. Columns have nothing to describe here,
// and kPosition has no writer either, so "id" is accepted but gone when the statement is written.
constexpr RFAttributeCodec kType = {parseType, nullptr, writeType};
constexpr RFAttributeCodec kName = {parseName, nullptr, writeName};
constexpr RFAttributeCodec kWhereClause = {parseWhereClause, nullptr, writeWhereClause};
constexpr RFAttributeCodec kValues = {parseValues, nullptr, writeValues};
constexpr RFAttributeCodec kPosition = {parseIgnoredInteger, nullptr, nullptr};

constexpr RFAttribute kColumnAttributes[] = {
    later<&RFColumnDef::compute>(u"compute", RFExprKind::any),
    custom(u"type", kType),
    yesNoFlag<&RFColumnDef::flags>(u"key", RFColumnFlag::key),
    yesNoFlag<&RFColumnDef::flags>(u"identity", RFColumnFlag::identity),
    yesNoFlag<&RFColumnDef::flags>(u"update", RFColumnFlag::updatable),
    yesNoFlag<&RFColumnDef::flags>(u"binaryhex", RFColumnFlag::binaryHex),
    custom(u"updatewhereclause", kWhereClause),
    yesNoFlag<&RFColumnDef::flags>(u"criteria.dialog", RFColumnFlag::criteriaDialog),
    later<&RFColumnDef::validation>(u"validation", RFExprKind::boolean),
    later<&RFColumnDef::validationMessage>(u"validationmsg", RFExprKind::text),
    text<&RFColumnDef::initial>(u"initial"),
    custom(u"name", kName),
    text<&RFColumnDef::databaseName>(u"dbname"),
    text<&RFColumnDef::databaseAlias>(u"dbalias"),
    custom(u"values", kValues),
    custom(u"id", kPosition), // the place in the statement counts
};

const RFAttributeTable& RFColumnEntry::attributes() const {
    // The table is built once at the first call and shared by all entries. It holds no entry
    // itself: the part function finds the column of whichever entry is being read or written.
    static const RFAttributeTable table({{.rows = kColumnAttributes, .part = [](RFObject& entry) -> void* {
                                              return &static_cast<RFColumnEntry&>(entry).column;
                                          }}});
    return table;
}

} // namespace

std::optional<RFColumnDef> rfSyntaxParseTableColumn(RFCompileContext& context) {
    RFColumnEntry entry;
    bool isRead = context.scanner.expect(ShrTokenClass::open) && entry.attributes().parse(context, entry) &&
                  context.scanner.expect(ShrTokenClass::close);
    RFColumnDef& column = entry.column;
    // This is worked out before a missing type is replaced by string below. The other way round, a
    // database column without a type would pass as complete.
    bool isComplete = column.compute || (column.type != RFValueType::none && !column.databaseName.empty());
    if (column.type == RFValueType::none)
        column.type = RFValueType::string; // until the column has become a computed field
    // Only an entry that was read to its end gets this message. If both attributes are missing,
    // \"dbname\" is the one named.
    if (isRead && !isComplete)
        context.refuse(column.databaseName.empty() ? u"\"dbname\" is missing." : u"\"type\" is missing.");
    return isRead && isComplete ? std::optional(std::move(entry.column)) : std::nullopt;
}

void rfSyntaxWriteTableColumn(RFSyntaxWriter& writer, const RFColumnDef& column) {
    RFColumnEntry entry;
    // The attributes work on an RFColumnEntry, so the definition is copied into one and the
    // caller's column stays untouched.
    entry.column = column;
    writer.raw(u"column=(");
    entry.attributes().write(writer, entry);
    writer.raw(u" )\r\n");
}

bool rfIsPlainName(std::u16string_view name) {
    ShrTokenizer scanner(name);
    // The first word must be the whole name and already in lower case, because words are kept in
    // lower case when read. So "city" is plain, while "City" and "city name" are not. An empty
    // name yields no word and is not plain either.
    return scanner.next(ShrTokenClass::word) == name && ShrLower(name) == name;
}

int rfColumnNumberIn(const RFColumnTable& table, std::u16string_view digits) {
    int number = 0;
    // The limit is applied after each digit, so even a very long number cannot overflow. The
    // characters must all be digits, as nothing here checks them.
    for (char16_t digit : digits)
        number = std::min(number * 10 + (digit - u'0'), table.count());
    return table.isColumn(number) ? number : 0;
}

std::u16string_view rfColumnTypeWord(RFValueType type) {
    // The first entry of a type wins: unsignedLong has two words and is written as "ulong". A type
    // that has no entry is written as "blob".
    const TypeWord* const found = std::ranges::find(kTypeWords, type, &TypeWord::type);
    return found == std::end(kTypeWords) ? u"blob" : found->word;
}
