// What the generator finds out about a select before it writes the definition.
#pragma once

#include "rf/gen/context.h"

struct RFSelectFacts {
    bool isProcedure = false;
    std::u16string updateTable; // empty: the result cannot be updated
    std::vector<bool> isKey;    // by column
};

// Sets the run's columns and its number of tables. Returns nothing and sets the run's error when the database refuses
// the select.
std::optional<RFSelectFacts> rfSyntaxGenDescribe(RFSyntaxGenContext&);

bool rfSyntaxGenWriteTable(RFSyntaxGenContext&, const RFSelectFacts&);
// Writes the table's select or procedure and the arguments.
void rfSyntaxGenWriteSource(RFSyntaxGenContext&);
bool rfIsProcedureCall(std::u16string_view sql);

// The name that the column has in its table, if it has one.
std::u16string_view rfBaseName(const CVColumnDesc&);
