// The table statement of a generated definition.
#include "platform/rows_by.h"
#include "rf/engine/definition/generated_names.h"
#include "rf/gen/fields.h"
#include "rf/gen/select_source.h"
#include "runtime/database/dialects/sql_writer.h"
#include "runtime/text/characters.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

// The limit itself is allowed: 1000 columns pass, and 1001 make the run fail with a message that
// names the limit.
constexpr size_t kMostColumns = 1000;

bool checkCount(RFSyntaxGenContext& run, size_t columns) {
    return columns <= kMostColumns || run.fail(rfLoadMessage(RFMessage::tooManyColumns, ShrIntegerText(kMostColumns)));
}

// Several column types share one value type: the first three all become string, so the column type
// cannot be told from the result. The list is positional and must keep the order of CVColumnType.
RFValueType valueTypeOf(CVColumnType type) {
    using enum RFValueType;
    constexpr CVRowsBy<CVColumnType, RFValueType> kTypes({string, string, string, number, decimal, longInteger,
                                                          unsignedLong, real, date, time, datetime, timestamp, none});
    return kTypes[type];
}

// Leaves the parenthesis of "column=(" open, so that callers can add their attributes and must
// close it themselves. Only strings and decimals get a number after the type word: the length for
// a string, where a negative one is written as 0, and the decimal places for a decimal.
void beginColumn(RFSyntaxGenContext& run, RFValueType type, int64_t length, int decimals) {
    run.write(u"\r\n\tcolumn=(type={}", rfColumnTypeWord(type));
    if (type == RFValueType::string || type == RFValueType::decimal)
        run.write(u"({})", type == RFValueType::string ? std::max<int64_t>(length, 0) : decimals);
}

// In a validation rule of the catalogue, "@salary" means the typed text. Quotes and tildes are escaped for the
// definition.
std::u16string rewrittenRule(std::u16string_view rule, std::u16string_view typed) {
    std::u16string text;
    // The quote that is open at this point, or 0 outside quoted text. It decides whether "@"
    // starts a name and which quotes a tilde can escape.
    char16_t quote = 0;
    for (size_t i = 0; i < rule.size(); ++i) {
        const char16_t c = rule[i], next = i + 1 < rule.size() ? rule[i + 1] : u'\0';
        const bool isQuote = c == u'"' || c == u'\'';
        // Inside quotes "@" is plain text, so 'a@b' stays as it is. Outside, the whole name is
        // skipped and replaced whatever it says: with real(gettext()) as the typed text, "@salary
        // > 0" becomes "real(gettext()) > 0", apart from the spaces around it.
        if (!quote && c == u'@' && ShrIsLetter(next)) {
            while (i + 1 < rule.size() &&
                   (ShrIsLetter(rule[i + 1]) || ShrIsDigit(rule[i + 1]) || rule[i + 1] == u'_' || rule[i + 1] == u'$'))
                ++i;
            text += typed;
        } else if (c == u'~' && (quote ? next == quote : next == u'"' || next == u'\'')) {
            // An escaped quote neither opens nor closes a text, so it is consumed here together
            // with its tilde. The pair ~" becomes ~~~", which is ~" again once the definition's
            // own escapes are undone.
            text.append(u"~~~").push_back(rule[++i]);
        } else {
            // Adds one tilde before a quote, and before a tilde that stands inside quotes or at
            // the end of the rule. Other characters are copied as they are, as is a tilde outside
            // quotes with more text after it.
            text.append(isQuote || (c == u'~' && (quote || !next)), u'~').push_back(c);
            // A quote opens a text if none is open and closes it if it is the same kind. The other
            // kind inside a text changes nothing: in "it's" the apostrophe leaves the double quote
            // open.
            quote = !isQuote ? quote : !quote ? c : quote == c ? u'\0' : quote;
        }
    }
    return text;
}

// Writes nothing when the catalogues were not read or do not hold the rule's name. The rule and
// its message are independent, and either may be empty and left out.
void rfSyntaxGenWriteValidation(RFSyntaxGenContext& run, const CVColumnDesc& column) {
    const std::optional<CVCatalogs>& catalogs = run.transaction->description.catalogs;
    if (!catalogs || !catalogs->validations.contains(column.validationName))
        return;
    const CVValidationRule& rule = catalogs->validations.at(column.validationName);
    const RFValueType type = valueTypeOf(column.type);
    // Numbers of every kind are compared as real, and texts without conversion. The remaining
    // types use their own type word as the conversion function.
    const std::u16string function(rfIsNumeric(type) ? u"real" : rfColumnTypeWord(type));
    const std::u16string typed = rfIsText(type) ? u" gettext() " : u" " + function + u"(gettext()) ";
    if (!rule.rule.empty())
        run.write(u" validation=\"{}\"", rewrittenRule(rule.rule, typed));
    if (!rule.message.empty())
        run.write(u" validationmsg=\"{}\"", rewrittenRule(rule.message, u" gettext() "));
}

// Accepts null, empty text, or 0x followed by at least two hexadecimal digits with an even total
// length: 0x1F passes, while 0x1 and 0x1F3 do not.
void writeBinaryValidation(RFSyntaxGenContext& run) {
    run.write(run.source == RFColumnSource::classic ? u"" : u" ");
    // The raw strings need the "-" in their delimiters because the text contains a parenthesis
    // followed by a quote, which would end a plain raw string.
    run.write(uR"-(validation="isnull(gettext()) or len(gettext()) = 0 or (match(gettext(), )-"
              uR"-(~"^0[xX][0-9a-fA-F]+[0-9a-fA-F]+$~") and mod(len(gettext()), 2) = 0)" )-"
              uR"-(validationmsg="'Item ~~'' +  gettext()  + '~~' must be binary hexadecimal data.'")-");
}

// Whether null must be refused when a cell is edited. Columns of texts can hold an empty text instead, and identity
// columns get their value from the database.
bool mustBeFilled(const RFSyntaxGenContext& run, const CVColumnDesc& column) {
    return run.request.running && run.isUpdatable && !column.allowsNulls && !column.hasEmptyText &&
           !column.isComputed && !column.isIdentity;
}

// Two exclusions have an exception by source: long texts are compared only for the driver source,
// and isLeftOutOfWhere is ignored for the cloud source. Of what remains, just binary columns need
// a further check.
bool isInWhereClause(const RFSyntaxGenContext& run, const CVColumnDesc& column) {
    if ((column.type == CVColumnType::longText && run.source != RFColumnSource::driver) ||
        (column.isLeftOutOfWhere && run.source != RFColumnSource::cloud))
        return false;
    return column.type != CVColumnType::binary || rfSyntaxGenComparesBinary(run, column);
}

// Columns without a usable name get one generated from their number, which is counted from 1. For
// the others the connection's writer spells the base name; without a connection it is used
// unchanged.
std::u16string databaseName(const RFSyntaxGenContext& run, const CVColumnDesc& column, int number) {
    if (column.name.empty() || (column.isComputed && !column.isNamed))
        return rfGenTableName({.number = number, .isComputed = column.isComputed});
    const std::shared_ptr<ShrDbConnection>& connection = run.transaction->connection;
    const std::u16string name =
        connection ? connection->writer().spelled(rfBaseName(column)) : std::u16string(rfBaseName(column));
    return column.attributes ? column.attributes->name + u"." + name : name;
}

// The column's name in the select, which exported files have as their heading. Empty when the report's and the table's
// names are the same.
std::u16string_view nameInSelect(const RFSyntaxGenContext& run, const CVColumnDesc& column) {
    if (!run.request.running || (column.isComputed && !column.isNamed))
        return {};
    const std::u16string_view base = rfBaseName(column);
    const std::u16string_view selected = column.baseName.empty() ? base : column.name;
    // Compares with the last entry of columnNames, so the report's name of this column must have
    // been added before the call. A column amount selected as total yields total; a plain amount
    // that the report calls amount_1 yields amount.
    return selected == base && selected == run.columnNames.back() ? u"" : selected;
}

// Writes one complete column entry and adds its report name to columnNames. The number is counted
// from 1, while run.columns and facts.isKey are indexed from 0.
bool writeColumn(RFSyntaxGenContext& run, const RFSelectFacts& facts, int number) {
    CVColumnDesc& column = run.columns[size_t(number) - 1];
    if (column.type == CVColumnType::other) {
        const std::u16string message = rfLoadMessage(RFMessage::typeNeedsOwnSql, column.name);
        if (run.source == RFColumnSource::classic)
            run.transaction->errorText = message;
        return run.fail(message);
    }
    // An unrecognized justification is replaced in run.columns itself, so code that reads the
    // column later sees the same default: right for numbers and left for the rest.
    if (rfAlignmentOf(column.justification, -1) < 0)
        column.justification = column.isNumeric() ? CVJustification::right : CVJustification::left;
    const bool isBinary = column.type == CVColumnType::binary;

    // The described length is one more than the declared one: 21 is written as 20. The subtraction
    // is done in 64 bits, and beginColumn turns the -1 of a zero length into 0.
    beginColumn(run, valueTypeOf(column.type), int64_t(column.length) - 1, column.decimals);
    // At most one of these validations is written. A named catalogue rule goes before the binary
    // check, and that before the check for an empty cell.
    if (!column.validationName.empty())
        rfSyntaxGenWriteValidation(run, column);
    else if (isBinary)
        writeBinaryValidation(run);
    else if (mustBeFilled(run, column))
        run.write(uR"( validation="isrownew() or gettext() <> ''")");
    if (run.isUpdatable && !column.isComputed)
        run.write(facts.isKey[size_t(number) - 1] ? u" update=yes key=yes" : u" update=yes");
    run.write(column.isIdentity ? u" identity=yes" : u"");
    run.write(isBinary ? u" binaryhex = yes" : u"");
    run.write(u" updatewhereclause = {}", isInWhereClause(run, column));
    if (!column.initialValue.empty())
        run.writeQuoted(u" initial", column.initialValue);
    rfSyntaxGenWriteValues(run, column.editStyleName);
    // Names must be added in column order, since rfSyntaxGenGroupNames finds them by column
    // number. nameInSelect below also relies on this one being the last.
    run.columnNames.push_back(rfSyntaxGenWriteName(run, number, false, -1, true));
    run.write(u" dbname=\"{}\"", rfSyntaxGenEscaped(databaseName(run, column, number)));
    if (const std::u16string_view selected = nameInSelect(run, column); !selected.empty())
        run.writeQuoted(u" dbalias", selected);
    run.write(u")");
    return true;
}

void writeSource(RFSyntaxGenContext& run, bool isProcedure) {
    run.write(u"\r\n\t{}=\"{}\"", isProcedure ? u"procedure" : u"retrieve",
              rfSyntaxGenEscaped(run.request.sql.value_or(u"")));
}

void writeWebService(RFSyntaxGenContext& run, const RFWebServiceDef& service) {
    run.write(u"\r\n\twebservice=(");
    if (!service.location.empty())
        run.write(u"\r\nWSDL=\"{}\"", service.location);
    run.write(u"\r\nassembly=\"{}\"\r\nnamespace=\"{}\"\r\nclassname=\"{}\"\r\nmethod=\"{}\"\r\nmethoddefinition=\"{}\""
              u"\r\nstructurename=\"{}\"\r\ninputparms=\"{}\" resultsetparm={})",
              service.assembly, service.nameSpace, service.className, service.method, service.methodDefinition,
              service.structureName, service.inputParameters, service.resultSetParameter);
}

// The last argument also closes the list, so two of them give ((..), (..)) and none writes
// nothing. The loop must run by reference, because the last one is recognized by its address.
void writeArguments(RFSyntaxGenContext& run) {
    const std::span<const RFRetrieveArgument> arguments = run.request.arguments;
    run.write(arguments.empty() ? u"" : u"\r\narguments=(");
    for (const RFRetrieveArgument& argument : arguments)
        run.write(u"(\"{}\", {}{}", rfSyntaxGenEscaped(argument.name), rfArgumentTypeWord(argument),
                  &argument == &arguments.back() ? u"))" : u"), ");
}

// Closes the "table(" that both table writers open. The group names are asked for here because
// they exist only after the columns have been written.
void finishTable(RFSyntaxGenContext& run) {
    writeArguments(run);
    if (run.style.type == RFStyleType::group) {
        run.write(u" sort=\"");
        for (const std::u16string& name : rfSyntaxGenGroupNames(run, true))
            run.write(u"{} a ", name);
        run.write(u"\"");
    }
    run.write(u")");
}

// Ink is declared as blob. Numbers, dates, times and blobs keep their type, and whatever is left
// is declared as string.
RFValueType declaredType(RFValueType type) {
    if (type == RFValueType::ink)
        return RFValueType::blob;
    return rfIsNumeric(type) || rfIsDateTime(type) || type == RFValueType::blob ? type : RFValueType::string;
}

bool isSelect(std::u16string_view sql) {
    // Leading tabs, spaces and parentheses are skipped and eight characters compared, so "(SELECT
    // a" counts as a select. The min keeps substr within range when nothing else is in the text; a
    // blank text is then no select.
    const std::u16string start = ShrLower(sql.substr(std::min(sql.find_first_not_of(u"\t ("), sql.size()), 8));
    return start.starts_with(u"select") || start == u"cvselect";
}

} // namespace

// Gives one name for each group column, in order, with an empty name where there is no matching
// column. Without a description, the names come from columnNames, so the columns must have been
// written first.
std::vector<std::u16string> rfSyntaxGenGroupNames(const RFSyntaxGenContext& run, bool isForSort) {
    std::vector<std::u16string> names;
    for (const int number : run.style.groupColumns) {
        const size_t index = size_t(number) - 1;
        if (!run.description) {
            names.push_back(run.columnNames[index]);
            continue;
        }
        const std::vector<RFDescColumn>& columns = run.description->columns;
        if (columns.empty() || (index >= columns.size() && !isForSort)) {
            names.emplace_back();
            continue;
        }
        // For sorting, a number past the end means the last column: with three columns, group
        // column 5 sorts by the third. For other uses the check above has already given an empty
        // name.
        const RFDescColumn& column = columns[std::min(index, columns.size() - 1)];
        names.push_back(ShrEqualsIgnoringCase(column.name, column.objectName) ? column.name : column.objectName);
    }
    return names;
}

// Writes the source and arguments without a table around them. The request must have its SQL text,
// which is read here unchecked.
void rfSyntaxGenWriteSource(RFSyntaxGenContext& run) {
    writeSource(run, rfIsProcedureCall(*run.request.sql));
    writeArguments(run);
}

bool rfSyntaxGenWriteTable(RFSyntaxGenContext& run) {
    const std::optional<RFSelectFacts> facts = rfSyntaxGenDescribe(run);
    return facts && rfSyntaxGenWriteTable(run, *facts);
}

bool rfSyntaxGenWriteTable(RFSyntaxGenContext& run, const RFSelectFacts& facts) {
    if (!checkCount(run, run.columns.size()))
        return false;
    // Numbers are counted from 1, and 0 wraps to a huge index, so one comparison drops both ends:
    // of five columns, 1 to 5 stay and 0 and 6 go. rfSyntaxGenGroupNames indexes columnNames
    // without a check and depends on this.
    std::erase_if(run.style.groupColumns, [&](int number) { return size_t(number) - 1 >= run.columns.size(); });
    // A group report without group columns becomes tabular, which also keeps finishTable from
    // writing an empty sort.
    if (run.style.type == RFStyleType::group && run.style.groupColumns.empty())
        run.style.type = RFStyleType::tabular;
    // Must be set before the columns are written, because their update flags and validations
    // depend on it.
    run.isUpdatable = !facts.updateTable.empty();
    run.write(u"\r\ntable(");
    for (int number = 1; number <= int(run.columns.size()); ++number)
        if (!writeColumn(run, facts, number))
            return false;
    writeSource(run, facts.isProcedure);
    if (run.isUpdatable)
        run.write(u"\r\n\tupdate=\"{}\" updatewhere=1", rfSyntaxGenEscaped(facts.updateTable));
    // Changing a key by delete and insert would lose the columns that the select leaves out.
    if (run.isUpdatable && run.request.running)
        run.write(u" updatekeyinplace=yes");
    finishTable(run);
    return true;
}

// Needs run.description. It also fills in the object name and id of each described column, and the
// object names are needed again for the sort in finishTable.
bool rfSyntaxGenWriteTableFromDesc(RFSyntaxGenContext& run) {
    RFResultDescription& description = *run.description;
    if (!checkCount(run, description.columns.size()))
        return false;
    run.write(u"\r\ntable(");
    int lastId = 0;
    for (RFDescColumn& column : description.columns) {
        column.objectName =
            rfGenTableName({.name = column.name, .number = int(&column - description.columns.data()), .isWhole = true});
        // Ids count just the columns that are written to the table. With a, an expression and b,
        // the ids are 1, 0 and 2.
        column.id = column.expression ? 0 : ++lastId;
        if (column.expression)
            continue;
        beginColumn(run, declaredType(column.type), column.length, column.decimals);
        run.write(u"{} name={} dbname=\"{}\" dbalias=\"{}\")", column.isKey ? u" key=yes" : u"", column.objectName,
                  column.name, column.alias);
    }
    // The first source that exists is used: SQL text, then the web service. A nested report with
    // neither is marked as unbound.
    if (run.request.sql)
        writeSource(run, !isSelect(*run.request.sql));
    else if (description.webService)
        writeWebService(run, *description.webService);
    else if (run.style.type == RFStyleType::nested)
        run.write(u"\r\n\tunbound=\"yes\"");
    finishTable(run);

    if (const RFStyleCrosstab& crosstab = run.style.crosstab; crosstab.isOnly) {
        const auto list = [](const RFDescText& text) { return rfSyntaxGenEscaped(text.value_or(u"")); };
        run.write(u"\r\ncrosstab(crosstabonly = yes band = foreground columns = \"{}\" rows = \"{}\" values = \"{}\" "
                  u"sourcenames = \"{}\")",
                  list(crosstab.columns), list(crosstab.rows), list(crosstab.values), list(crosstab.sourceNames));
    }
    return true;
}
