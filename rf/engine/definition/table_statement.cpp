// The table statement: columns, data source, arguments, and the ways to update.
#include "rf/engine/definition/table.h"

#include "rf/engine/common/column_table.h"
#include "rf/engine/common/instance.h"
#include "rf/engine/definition/rowframe.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

// Counts the columns that a statement names. The empty slot 0 that rfSyntaxParseTable puts in
// front comes on top, so the finished list has at most 1001 entries.
constexpr size_t kMostColumns = 1000;
constexpr int kMostDecimalPlaces = 30;
constexpr int kHighestCrosstabSlot = 32766;

// A column while its entry is read.
class RFColumnEntry : public RFObject {
public:
    const RFAttributeTable& attributes() const override;
    void WriteSyntax(RFSyntaxWriter&) const override {}

    RFColumnDef column;
};

// The length here is final for all types but char, whose length parseType replaces by one made
// from the size in parentheses.
struct TypeWord {
    std::u16string_view word;
    RFValueType type;
    uint32_t length;
};
constexpr TypeWord kTypeWords[] = {
    {u"char", RFValueType::string, 0},        {u"long", RFValueType::longInteger, 4},
    {u"number", RFValueType::number, 8},      {u"decimal", RFValueType::decimal, 16},
    {u"date", RFValueType::date, 12},         {u"datetime", RFValueType::datetime, 12},
    {u"time", RFValueType::time, 12},         {u"timestamp", RFValueType::timestamp, 0},
    {u"ulong", RFValueType::unsignedLong, 4}, {u"unsignedlong", RFValueType::unsignedLong, 4},
    {u"real", RFValueType::real, 4},          {u"blob", RFValueType::blob, 0},
};

// Gives a size only for a complete "(n)" with n of 0 or more; a missing parenthesis, a missing
// number or a negative one gives nothing.
std::optional<int32_t> readSizeInParentheses(RFCompileContext& context) {
    if (!context.scanner.expect(ShrTokenClass::open))
        return std::nullopt;
    auto size = context.readInteger();
    bool isSize = size && *size >= 0 && context.scanner.expect(ShrTokenClass::close);
    return isSize ? size : std::nullopt;
}

bool parseType(RFCompileContext& context, const RFAttribute&, void* member) {
    RFColumnDef& column = *static_cast<RFColumnDef*>(member);
    auto word = context.scanner.next(ShrTokenClass::word);
    // A missing word matches no candidate, so it is refused in the same way as an unknown type.
    auto found = std::find_if(std::begin(kTypeWords), std::end(kTypeWords), [&](const TypeWord& candidate) {
        return word && ShrEqualsIgnoringCase(candidate.word, *word);
    });
    if (found == std::end(kTypeWords))
        return false;
    column.type = found->type;
    column.length = found->length;
    // Only char and decimal have a size behind them. For the others the scanner must stay where it
    // is, since the next attribute follows at once.
    if (column.type != RFValueType::string && column.type != RFValueType::decimal)
        return true;
    auto size = readSizeInParentheses(context);
    if (!size)
        return false;
    // The length of a string is one more than its size: char(10) gives 11 and char(0) gives 1. The
    // sum is made unsigned, so even the largest int32_t does not overflow.
    if (column.type == RFValueType::string)
        column.length = uint32_t(*size) + 1;
    else
        column.scale = std::min(*size, kMostDecimalPlaces);
    return true;
}

// Words are kept in lower case, quoted names as they are written.
bool parseName(RFCompileContext& context, const RFAttribute&, void* member) {
    auto name = context.readWord();
    if (!name)
        name = context.readText();
    if (name)
        static_cast<RFColumnDef*>(member)->name = std::move(*name);
    return name.has_value();
}

// These expressions may name any column of the table, so they wait until it is complete.
template <auto Member>
bool parseLater(RFCompileContext& context, const RFAttribute& attribute, void* member) {
    auto text = context.readText();
    // The column keeps only what deferProperty returns for the text. The kind passed along comes
    // from the attribute row, which is why the rows with this codec are wrapped in withKind.
    if (text)
        static_cast<RFColumnDef*>(member)->*Member = context.deferProperty(*text, attribute.kind);
    return text.has_value();
}

// The value has to be an integer though it is dropped; anything else makes the attribute fail.
bool parseIgnoredInteger(RFCompileContext& context, const RFAttribute&, void*) {
    return context.readInteger().has_value();
}

bool parseWhereClause(RFCompileContext& context, const RFAttribute&, void* member) {
    auto isUsed = context.readBoolean();
    // The flag has the opposite sense of the attribute: updatewhereclause=no sets notInWhere, and
    // yes clears it. A column that does not name the attribute keeps its flag as it was.
    if (isUsed)
        static_cast<RFColumnDef*>(member)->flags.set(RFColumnFlag::notInWhere, !*isUsed);
    return isUsed.has_value();
}

constexpr RFAttributeCodec kType = {parseType, nullptr, nullptr};
constexpr RFAttributeCodec kName = {parseName, nullptr, nullptr};
constexpr RFAttributeCodec kPosition = {parseIgnoredInteger, nullptr, nullptr};
constexpr RFAttributeCodec kWhereClause = {parseWhereClause, nullptr, nullptr};
constexpr RFAttributeCodec kCompute = {parseLater<&RFColumnDef::compute>, nullptr, nullptr};
constexpr RFAttributeCodec kValidation = {parseLater<&RFColumnDef::validation>, nullptr, nullptr};
constexpr RFAttributeCodec kValidationMessage = {parseLater<&RFColumnDef::validationMessage>, nullptr, nullptr};

// Works on its own copy of the row, so the rows can be put together at compile time.
constexpr RFAttribute withKind(RFAttribute attribute, RFExprKind kind) {
    attribute.kind = kind;
    return attribute;
}

constexpr RFAttribute kColumnAttributes[] = {
    withKind(custom(u"compute", kCompute), RFExprKind::any),
    custom(u"type", kType),
    yesNoFlag<&RFColumnDef::flags>(u"key", RFColumnFlag::key),
    yesNoFlag<&RFColumnDef::flags>(u"identity", RFColumnFlag::identity),
    yesNoFlag<&RFColumnDef::flags>(u"update", RFColumnFlag::updatable),
    yesNoFlag<&RFColumnDef::flags>(u"binaryhex", RFColumnFlag::binaryHex),
    custom(u"updatewhereclause", kWhereClause),
    yesNoFlag<&RFColumnDef::flags>(u"criteria.dialog", RFColumnFlag::criteriaDialog),
    withKind(custom(u"validation", kValidation), RFExprKind::boolean),
    withKind(custom(u"validationmsg", kValidationMessage), RFExprKind::text),
    text<&RFColumnDef::initial>(u"initial"),
    custom(u"name", kName),
    text<&RFColumnDef::databaseName>(u"dbname"),
    text<&RFColumnDef::databaseAlias>(u"dbalias"),
    text<&RFColumnDef::values>(u"values"),
    custom(u"id", kPosition), // the position in the statement counts
};

const RFAttributeTable& RFColumnEntry::attributes() const {
    // Built once and shared by all entries. The part function turns the entry into its column, and
    // so the codecs above may cast their member to RFColumnDef.
    static const RFAttributeTable table({{.rows = kColumnAttributes, .part = [](RFObject& entry) -> void* {
                                              return &static_cast<RFColumnEntry&>(entry).column;
                                          }}});
    return table;
}

// The statement while it is read: the table to come and its columns.
class RFTableStatement : public RFObject {
public:
    // The table is there from the start, because parseSource writes into it while the attributes
    // are still being read.
    explicit RFTableStatement(RFInstance& instance) : table(std::make_unique<RFTable>(instance)) {}
    const RFAttributeTable& attributes() const override;
    void WriteSyntax(RFSyntaxWriter&) const override {}

    std::unique_ptr<RFTable> table;
    std::vector<RFColumnDef> columns;
};

bool parseColumn(RFCompileContext& context, const RFAttribute&, void* member) {
    auto& statement = *static_cast<RFTableStatement*>(member);
    auto column = rfSyntaxParseTableColumn(context);
    // The limit is tested after the entry has been read and before it is added: the 1000th column
    // is taken, the 1001st makes the statement fail.
    if (!column || statement.columns.size() == kMostColumns)
        return false;
    statement.columns.push_back(std::move(*column));
    return true;
}

// A select counts before a procedure, that before an unbound table, and a web service comes last.
template <RFTableKind Kind>
bool parseSource(RFCompileContext& context, const RFAttribute&, void* member) {
    RFTable& table = *static_cast<RFTableStatement*>(member)->table;
    auto text = context.readText();
    // Compares the values of RFTableKind, so their order in the enumeration must keep the
    // precedence. A procedure after a select changes nothing, a select after a procedure replaces
    // it, and of two selects the last one stays. The text is read in each case, and a source that
    // loses is no error.
    if (text && (table.kind == RFTableKind::none || table.kind >= Kind)) {
        table.kind = Kind;
        // An unbound table has no source, so its text is dropped.
        table.source = Kind == RFTableKind::unbound ? std::u16string() : std::move(*text);
    }
    return text.has_value();
}

bool parseIgnoredText(RFCompileContext& context, const RFAttribute&, void*) {
    return context.readText().has_value();
}

constexpr RFAttributeCodec kColumn = {parseColumn, nullptr, nullptr};
constexpr RFAttributeCodec kIgnoredText = {parseIgnoredText, nullptr, nullptr};
constexpr RFAttributeCodec kSelect = {parseSource<RFTableKind::select>, nullptr, nullptr};
constexpr RFAttributeCodec kProcedure = {parseSource<RFTableKind::procedure>, nullptr, nullptr};
constexpr RFAttributeCodec kUnbound = {parseSource<RFTableKind::unbound>, nullptr, nullptr};

constexpr RFAttribute kStatementAttributes[] = {
    custom(u"column", kColumn),       custom(u"data", kIgnoredText), custom(u"retrieve", kSelect),
    custom(u"procedure", kProcedure), custom(u"unbound", kUnbound),
};

const RFAttributeTable& RFTableStatement::attributes() const {
    static const RFAttributeTable table({own<RFTableStatement>(kStatementAttributes)});
    return table;
}

} // namespace

std::optional<RFColumnDef> rfSyntaxParseTableColumn(RFCompileContext& context) {
    RFColumnEntry entry;
    if (!context.scanner.expect(ShrTokenClass::open) || !entry.attributes().parse(context, entry) ||
        !context.scanner.expect(ShrTokenClass::close))
        return std::nullopt;
    // A computed column needs neither type nor database name. Any other column needs both, and
    // without them the whole entry is refused.
    bool isComplete =
        entry.column.compute || (entry.column.type != RFValueType::none && !entry.column.databaseName.empty());
    return isComplete ? std::optional(std::move(entry.column)) : std::nullopt;
}

// Everything is gathered in the local statement first. If an attribute fails, the instance keeps
// the columns and the table it had.
bool rfSyntaxParseTable(RFCompileContext& context) {
    RFTableStatement statement(context.instance);
    if (!statement.attributes().parse(context, statement))
        return false;
    auto columns = std::make_unique<RFColumnTable>(context.instance);
    // Slot 0 stays empty, so that columns are numbered from 1: the first column of the statement
    // becomes columns[1].
    columns->columns.resize(1);
    std::move(statement.columns.begin(), statement.columns.end(), std::back_inserter(columns->columns));
    // The old columns and the old table are replaced one right after the other, with no step
    // between them that can refuse the statement.
    context.instance.columns = std::move(columns);
    context.instance.rowframe->table = std::move(statement.table);
    return true;
}
