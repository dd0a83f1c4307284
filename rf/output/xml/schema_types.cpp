// The type of each element in a schema. The database says what a column is, unless its rows contradict it: a document
// must hold under its own schema.
#include "rf/output/xml/template.h"

#include "rf/data/database/connection.h"
#include "rf/data/database/retrieve/retrieve_text.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/report/above/derivation.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/database/procedure.h"
#include "runtime/database/select/painted_select.h"

#include <algorithm>

namespace {

using Name = std::u16string_view;
constexpr Name kString = u"xs:string", kDouble = u"xs:double", kDecimal = u"xs:decimal", kFloat = u"xs:float",
               kInt = u"xs:int", kShort = u"xs:short", kByte = u"xs:byte", kUnsigned = u"xs:unsignedInt",
               kUnsignedShort = u"xs:unsignedShort", kDate = u"xs:date", kTime = u"xs:time", kDateTime = u"xs:dateTime",
               kBinary = u"xs:hexBinary";

constexpr std::pair<CVColumnType, Name> kDatabaseTypes[] = {
    {CVColumnType::text, kString},       {CVColumnType::longText, kString}, {CVColumnType::number, kDouble},
    {CVColumnType::decimal, kDecimal},   {CVColumnType::integer, kInt},     {CVColumnType::unsignedInteger, kUnsigned},
    {CVColumnType::real, kFloat},        {CVColumnType::date, kDate},       {CVColumnType::time, kTime},
    {CVColumnType::datetime, kDateTime}, {CVColumnType::binary, kBinary}};

constexpr std::pair<RFValueType, Name> kColumnTypes[] = {
    {RFValueType::number, kDouble},   {RFValueType::decimal, kDecimal},       {RFValueType::real, kFloat},
    {RFValueType::longInteger, kInt}, {RFValueType::unsignedLong, kUnsigned}, {RFValueType::date, kDate},
    {RFValueType::time, kTime},       {RFValueType::datetime, kDateTime},     {RFValueType::blob, kBinary}};

constexpr std::pair<RFExprKind, Name> kExpressionTypes[] = {
    {RFExprKind::number, kDouble}, {RFExprKind::longInteger, kDouble}, {RFExprKind::decimal, kDecimal},
    {RFExprKind::date, kDate},     {RFExprKind::time, kTime},          {RFExprKind::datetime, kDateTime}};

// A key that is not in the table gets the fallback, by default a string, which can hold whatever
// text is written.
template <typename Key, size_t Count>
Name lookUp(const std::pair<Key, Name> (&table)[Count], Key key, Name otherwise = kString) {
    const auto found = std::ranges::find(table, key, &std::pair<Key, Name>::first);
    return found == std::end(table) ? otherwise : found->second;
}

// Nothing is run, and the host's transaction keeps its status. Empty when the database cannot say.
std::vector<ShrDbColumn> rfXmlDescribeResultSet(RFInstance& instance) {
    const RFTableKind kind = instance.report->table->kind;
    const RFTableConnection& connection = rfNestedOwner(instance).report->table->connection;
    // The kind is that of the report itself, while the connection comes from its owner. Tables of
    // other kinds and derived reports have no statement to ask about.
    if ((kind != RFTableKind::select && kind != RFTableKind::procedure) || rfDerivationOf(instance))
        return {};
    // Used only when the host gave no transaction. It is declared out here because the reference
    // below may stand for it until the end.
    CVTransaction own(connection.login);
    if (!connection.transaction && connection.login.isComplete())
        ShrDbConnect(own);
    CVTransaction& transaction = connection.transaction ? *connection.transaction : own;
    const ShrDbTurn turn(transaction.turns);
    if (!transaction.connection)
        return {};
    const auto sql = rfRetrieveBuildSql(instance, transaction);
    // Only a painted select reports that its SQL could not be built; for other sources the result
    // is just empty.
    if (!sql && ShrIsPaintedSelect(instance.report->table->source))
        rfReportDbError(*instance.report, &transaction, {.message = rfLoadMessage(RFMessage::selectArgumentsNotValid)});
    if (!sql)
        return {};
    // Preparing overwrites the outcome part of the transaction, so that part is copied before and
    // put back at once, whether or not the statement could be prepared.
    const ShrDbOutcome before = transaction;
    const auto statement = (kind == RFTableKind::select ? ShrDbPrepare : ShrDbPrepareProcedure)(transaction, sql->text);
    static_cast<ShrDbOutcome&>(transaction) = before;
    return statement ? statement->describeFully() : std::vector<ShrDbColumn>();
}

// Small integers are told by their digits.
Name databaseType(const ShrDbColumn& result, Name otherwise) {
    constexpr uint32_t kByteDigits = 3, kShortDigits = 5;
    const CVColumnType type = result.exactType.value_or(CVColumnType::other);
    // Three signed digits give a byte, four or five a short, and unsigned ones up to five an
    // unsigned short. Digits do not bound the value: 200 has three but exceeds a byte, so the
    // caller still tests the rows. A length of 0 or above 5 goes to the table and becomes xs:int.
    if (type == CVColumnType::integer && result.length > 0 && result.length <= kShortDigits)
        return result.isUnsigned ? kUnsignedShort : result.length <= kByteDigits ? kByte : kShort;
    return lookUp(kDatabaseTypes, type, otherwise);
}

bool isSmall(Name type) {
    return type == kShort || type == kUnsignedShort || type == kByte;
}

// Judges the text that the number is written as, not its value. Nulls pass, as does everything for
// double and float, which allow an exponent; a type that is not numeric fails.
bool isWrittenAs(Name type, const RFValueView& number) {
    if (type == kDouble || type == kFloat || number.isNull())
        return true;
    const std::u16string text = number.asText();
    if (type == kDecimal)
        return text.find_first_of(u"eE") == text.npos;
    if (isSmall(type)) {
        // The highest value follows from the lowest: -32768 gives 32767 and -128 gives 127. Only
        // the unsigned short, from 0 to 65535, is set apart.
        const int lowest = type == kUnsignedShort ? 0 : type == kShort ? -(1 << 15) : -(1 << 7);
        const int highest = type == kUnsignedShort ? (1 << 16) - 1 : -lowest - 1;
        const auto whole = RFValue::parse(text, RFValueType::longInteger);
        // The test for xs:int has to come first: it makes the same parse, and only its success
        // allows whole to be dereferenced.
        return isWrittenAs(kInt, number) && whole->view().longInteger >= lowest && whole->view().longInteger <= highest;
    }
    return (type == kInt || type == kUnsigned) && text.find_first_of(u".eE") == text.npos &&
           RFValue::parse(text, type == kInt ? RFValueType::longInteger : RFValueType::unsignedLong);
}

// Sets the schema type and nillability throughout the item tree, from the expression, then the
// column definition, then the database, with the rows as a check on the last.
class Chooser {
public:
    explicit Chooser(const RFXMLExportContext& context)
        : m_table(*context.instance.columns), m_results(rfXmlDescribeResultSet(context.instance)),
          m_seesAllRows(!context.isNested) {}

    void choose(RFXMLItem& element, bool hasRow) const {
        if (const RFXMLValue* value = element.onlyText())
            chooseFor(element, *value, hasRow);
        else
            element.isNillable = std::ranges::none_of(element.children, &RFXMLItem::isNested);
        // An element inside a band is written only for a row, so there a row is certain. Before
        // the band it may stand without one, and the answer from above is passed on.
        for (size_t i = 0; i < element.children.size(); ++i)
            choose(element.children[i], hasRow || i >= element.bandStart);
    }

private:
    // A computed field that repeats a column has its type.
    static int columnOf(const RFXMLValue& value) {
        // A computed field without an expression tree falls back to the column in its value.
        const bool isField = value.kind == RFXMLValue::Kind::compute && value.property->tree;
        return isField ? rfExprPlainColumn(*value.property->tree) : value.column;
    }

    void chooseFor(RFXMLItem& element, const RFXMLValue& value, bool hasRow) const {
        using enum RFXMLValue::Kind;
        // This is the assumption for the early returns below; only a column that the database
        // describes can lose it.
        element.isNillable = true;
        if (value.kind == blob)
            element.schemaType = kBinary;
        else if (value.kind == compute || value.kind == expression)
            element.schemaType = lookUp(kExpressionTypes, value.property->kind);
        const int number = columnOf(value);
        if (value.kind == blob || !m_table.isColumn(number))
            return;
        const RFColumnDef& defined = m_table.columns[size_t(number)];
        element.schemaType = lookUp(kColumnTypes, defined.type);
        // The database describes only fetched columns, so the position is the number of fetched
        // ones before this. Columns count from 1 and entry 0 is skipped: if 1 and 2 are fetched
        // and 3 is not, column 4 is at position 2.
        const auto before = std::span(m_table.columns).subspan(1, size_t(number - 1));
        const auto position = size_t(std::ranges::count_if(before, &RFColumnDef::isFetched));
        if (!defined.isFetched() || position >= m_results.size())
            return;

        const ShrDbColumn& result = m_results[position];
        Name told = databaseType(result, element.schemaType);
        // Captures told by reference, so after the change to xs:int below the same test checks
        // against xs:int.
        const auto fits = [&](const RFValueView& item) { return isWrittenAs(told, item); };
        if (isSmall(told) && !isTrueOfAll(number, fits))
            told = kInt;
        const bool areNumbers = rfIsNumeric(defined.type) && told != kDate && told != kTime && told != kDateTime;
        // A string is accepted without looking at the rows, since all text fits it. Another
        // numeric type must fit each row: if the database says decimal and one value is written
        // with an exponent, the type of the definition stays.
        if (told == kString || (told != element.schemaType && areNumbers && isTrueOfAll(number, fits)))
            element.schemaType = told;
        const auto isThere = [](const RFValueView& item) { return !item.isNull(); };
        // Empty text is a valid string but not a valid number or date. So even where the database
        // forbids nulls, other types stay nillable unless there is a row and no row has a null.
        element.isNillable =
            result.allowsNulls || (element.schemaType != kString && !(hasRow && isTrueOfAll(number, isThere)));
    }

    // False whenever not all rows can be seen, so a nested report keeps the cautious choice. With
    // no rows it is true, which is why nillability also asks for hasRow.
    bool isTrueOfAll(int column, auto test) const {
        return m_seesAllRows && std::ranges::all_of(std::views::iota(0, m_table.primary.rowCount()),
                                                    [&](int row) { return test(m_table.primary.item(row, column)); });
    }

    const RFColumnTable& m_table;
    const std::vector<ShrDbColumn> m_results;
    const bool m_seesAllRows; // a nested report has others for each row of its parent
};

} // namespace

void rfXmlChooseTypes(const RFXMLExportContext& context, RFXMLItem& root) {
    Chooser(context).choose(root, context.instance.columns->primary.rowCount() > 0);
}
