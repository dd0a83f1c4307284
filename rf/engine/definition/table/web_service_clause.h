// The clause `webservice=(wsdl="..." method="..." ...)` that names a web service as the source of rows or as the
// receiver of changes. It is kept and written back; rf/data/service/ makes the calls.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

class RFCompileContext;
class RFSyntaxWriter;

struct RFWebServiceDef {
    std::u16string location; // of the service's description
    std::u16string assembly, nameSpace, className, method, methodDefinition, structureName, inputParameters;
    int32_t resultSetParameter = -1;
};

// Reads the clause behind the "=". It never fails: what it does not know stays unread for the statement to refuse.
RFWebServiceDef rfSyntaxParseWebService(RFCompileContext& context);
// Writes name=(...), where the name is webservice for the table and, say, insert.webservice for a method.
void rfSyntaxWriteWebService(RFSyntaxWriter& writer, std::u16string_view name, const RFWebServiceDef& service);
