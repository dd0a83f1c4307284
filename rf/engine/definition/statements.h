// The statements of a definition and who reads each of them. Rooms above add theirs to RFExtensions.
#pragma once

#include "rf/engine/definition/attributes/contexts.h"

#include <memory>

class RFGob;

// A statement is read from behind its "(" up to its ")", which stays unread. Settings go straight into the report;
// an object is handed back and put into the band that it names.
struct RFStatement {
    std::u16string_view keyword;
    bool (*parseSettings)(RFCompileContext&) = nullptr;
    std::unique_ptr<RFGob> (*parseObject)(RFCompileContext&) = nullptr;
    bool takesLevel = false; // "header[2](...)"
};

// Null for a word that begins no statement.
const RFStatement* rfStatementOf(const RFInstance&, std::u16string_view keyword);

std::vector<const RFStatement*> rfStatements(const RFInstance&); // all that can be read

// One object from its whole statement, as it writes itself: how objects are copied. Null when it is wrong.
std::unique_ptr<RFGob> rfSyntaxReadObject(RFCompileContext&);
// Hands the object over to its band, which keeps it from then on. Fails the compile when the object names none.
RFGob* rfSyntaxAddObjectToBand(RFCompileContext&, std::unique_ptr<RFGob> object);
