// Generates definitions of reports from a select, whose columns the database describes, or from a description that the
// caller has. A style string says how they look (docs/generating.md).
#pragma once

#include "rf/engine/definition/table/table.h"
#include "rf/gen/result_description.h"

class CVTransaction;

struct RFGenerated {
    std::optional<std::u16string> syntax; // nothing: failed
    // May be set beside a syntax: a wrong style string is reported here, and used up to the mistake.
    std::u16string error;
};

// Who describes the columns of the select.
enum class RFColumnSource {
    classic, // the transaction's database
    driver,  // the same, through the driver module
    cloud,   // the transaction already has the columns, keys and catalogues from a server
};

struct RFSyntaxRequest {
    std::optional<std::u16string_view> sql; // without one, the columns that the transaction holds are used
    std::span<const RFRetrieveArgument> arguments = {};
    std::u16string_view style = {};
    ShrDbStatement* running = nullptr; // the executed select, for a report that then reads its rows
    bool hasShortNames = false;        // only columns with the same name get their table's name as well
};

RFGenerated rfSyntaxFromSQL(CVTransaction&, const RFSyntaxRequest&, RFColumnSource = RFColumnSource::classic);
// The description gets the names of the columns, and the widths that some of them were given.
RFGenerated rfSyntaxFromDesc(RFResultDescription&, const RFSyntaxRequest&);

// A statement that the database can describe without values: every ":name" is replaced by a literal or NULL.
struct RFDefaultedStatement {
    std::u16string sql;
    int firstUnused = -1; // of the arguments; -1: all are used
};
// Nothing when the select has a ":name" that is not among the arguments.
std::optional<RFDefaultedStatement> rfDefaultArgs(std::u16string_view sql, const CVTransaction*,
                                                  std::span<const RFRetrieveArgument>,
                                                  std::u16string_view text = u"'0'");
// The same with a literal for texts that the transaction's database accepts for columns of any type.
std::optional<RFDefaultedStatement> rfDescribableStatement(std::u16string_view sql, const CVTransaction&,
                                                           std::span<const RFRetrieveArgument>);
