// Where the rows of a report come from and how changes go back: the data source with its arguments, and the ways to
// insert, update and delete. The columns themselves stand in the column table.
#pragma once

#include "rf/engine/definition/object.h"
#include "rf/engine/definition/table/table_connection.h"
#include "rf/engine/definition/table/web_service_clause.h"
#include "rf/engine/expr/property.h"
#include "rf/engine/rows/store/column_table.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

enum class RFTableKind : uint8_t { none = 1, select = 2, procedure = 3, unbound = 4, webService = 5 };

struct RFRetrieveArgument {
    std::u16string name;
    RFValueType type = RFValueType::string; // string, number, decimal, datetime, date or time
    bool isList = false;
    std::u16string extra; // means nothing here; it is written back as it was read
};

// ":name" in the text of a select or procedure.
struct RFArgumentRef {
    size_t position = 0; // of the colon in RFTable::source
    size_t length = 0;
    int argument = 0; // index of the retrieval argument
};

enum class RFMethodKind : int16_t { sql = 0, procedure = 1, webService = 3 };
enum class RFMethodArgumentKind : uint8_t { none = 0, column = 1, compute = 2, expression = 3, unused = 6 };
enum class RFMethodDirection : uint8_t { in = 1, out = 2, inOut = 3 };
enum class RFValueVersion : uint8_t { none = 0, original = 4, current = 5 };

struct RFMethodArgument {
    std::u16string name; // of the method's parameter
    RFMethodArgumentKind kind = RFMethodArgumentKind::none;
    RFMethodDirection direction = RFMethodDirection::in;
    RFValueVersion version = RFValueVersion::none;
    std::u16string valueName; // of the column or computed field
    int column = 0;           // 0 when there is no such column
    RFProperty expression;
};

// How rows of one state are sent to the database.
struct RFUpdateMethod {
    bool isDefined = false; // otherwise the update writes its own SQL
    RFMethodKind kind = RFMethodKind::sql;
    std::u16string procedure;
    RFWebServiceDef webService;
    bool hasArguments = false;
    std::vector<RFMethodArgument> arguments;
};

class RFTable : public RFObject {
public:
    explicit RFTable(RFInstance& instance) : instance(instance) {}

    const RFAttributeTable& attributes() const override;
    void WriteSyntax(RFSyntaxWriter&) const override;

    // Replaces the select or procedure and binds its references. False, and nothing changed, when one of them names no
    // argument.
    bool setSource(RFTableKind kind, std::u16string_view text);

    RFInstance& instance;

    // Data source
    RFTableKind kind = RFTableKind::none;
    std::u16string source; // text of the select or procedure
    std::vector<RFArgumentRef> references;
    std::vector<RFRetrieveArgument> arguments;
    RFWebServiceDef webService;
    std::u16string language;
    RFTableConnection connection;

    // Update
    std::u16string updateTable;
    int16_t updateWhere = 0; // 0 key columns, 1 key and updatable columns, 2 key and modified columns
    bool updatesKeyInPlace = false;
    RFUpdateMethod insertMethod, deleteMethod, updateMethod;

    // Rows
    std::u16string sort, filter, sortSequence;
    bool retrievesAsNeeded = false;
    bool isStoredOnDisk = false;
    std::vector<std::u16string> crosstabData;

    std::vector<RFColumnDef> newColumns; // only while the statement is read
};

// The table statement. The new table takes the place of the report's table only when all of it is sound.
bool rfSyntaxParseTable(RFCompileContext&);

struct RFTableParts {
    std::unique_ptr<RFTable> table;
    std::unique_ptr<RFColumnTable> columns;
};
std::optional<RFTableParts> rfSyntaxReadTable(RFCompileContext&); // changes nothing in the report

// One "column=(...)" of the statement, from its "(" to its ")".
std::optional<RFColumnDef> rfSyntaxParseTableColumn(RFCompileContext&);
void rfSyntaxWriteTableColumn(RFSyntaxWriter&, const RFColumnDef&);

// The arguments of a method that updates: `(("id", COLUMN=("id", ORIG, IN)), ("reason", UNUSED))`.
std::optional<std::vector<RFMethodArgument>> rfSyntaxParseMethodArguments(RFCompileContext&);
std::u16string rfMethodArgumentsText(const std::vector<RFMethodArgument>&);
void rfTableResolveMethodArgColumns(const RFColumnTable&, std::vector<RFMethodArgument>&);

// The words of the definition for these types. The caller adds the size of a text or a decimal.
std::u16string_view rfColumnTypeWord(RFValueType);
std::u16string rfArgumentTypeWord(const RFRetrieveArgument&);
// Every ":name" of a statement. Nothing when one of them names no argument.
std::optional<std::vector<RFArgumentRef>> rfFindArgumentRefs(std::u16string_view sql,
                                                             std::span<const RFRetrieveArgument>);
// The first one that names none, in quotes, and what was meant: '"sinse"; did you mean "since"?'
std::u16string rfFindUndeclaredArgument(std::u16string_view sql, std::span<const RFRetrieveArgument>);

// A name that can stand without quotes: one word in lower case.
bool rfIsPlainName(std::u16string_view);
// A column by the digits behind "#"; 0 when there is no such column.
int rfColumnNumberIn(const RFColumnTable&, std::u16string_view digits);

// Compiles the sort and the filter of the definition. Neither is applied to rows that are there already.
void rfTableApplyRowSettings(RFInstance&);
