// What the generator learns about a statement before it writes anything.
#pragma once

#include "rf/gen/context.h"

struct RFSelectFacts {
    bool isProcedure = false;
    std::u16string updateTable; // empty: the result cannot be updated
    std::vector<bool> isKey;    // by column
};

// Gives the run its columns and its count of tables. Nothing, and the run has its error, when the database refuses.
std::optional<RFSelectFacts> rfSyntaxGenDescribe(RFSyntaxGenContext&);

bool rfSyntaxGenWriteTable(RFSyntaxGenContext&, const RFSelectFacts&);
// Of a table: its select or procedure, and their arguments.
void rfSyntaxGenWriteSource(RFSyntaxGenContext&);
bool rfIsProcedureCall(std::u16string_view sql);

// The name that the column has in its table, if it has one.
std::u16string_view rfBaseName(const CVColumnDesc&);
