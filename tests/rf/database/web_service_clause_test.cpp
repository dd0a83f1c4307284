/*
 * Parses web service clauses from short texts and writes them back, comparing both the result and
 * what the scanner has left. Reading moves the scanner of an RFCompileContext and fills an
 * RFWebServiceDef, which a separate RFSyntaxWriter then turns into text. The remaining text is
 * checked too, because the statement around the clause goes on reading from there.
 */
#include "rf/engine/definition/table/web_service_clause.h"

#include "rf/api/assembly.h"
#include "rf/engine/definition/attributes/contexts.h"
#include "rf/engine/report/instance.h"

#include <gtest/gtest.h>

namespace {

struct Clause {
    std::u16string read, written, rest;
};

// What is read is written back in a fixed order, with quotes inside values escaped.
TEST(WebServiceClause, ReadsAndWrites) {
    // A key given twice keeps its last value: assembly "a" and then "b" is written once, as "b".
    const Clause clauses[] = {
        {u"(method=\"get~\"All\" WSDL=\"a.wsdl\" ResultSetParm=0) next",
         u" webservice=( WSDL=\"a.wsdl\" method=\"get~\"All\" resultsetparm=0)\r\n", u" next"},
        {u"() next", u" webservice=()\r\n", u" next"},
        {u"webservice=(assembly=\"x.dll\") next", u" webservice=( assembly=\"x.dll\")\r\n", u" next"},
        {u"(inputparms=\"1\" assembly=\"a\" assembly=\"b\")", u" webservice=( assembly=\"b\" inputparms=\"1\")\r\n",
         u""},
    };
    RFInstance instance{rfExtensions()};
    for (const Clause& clause : clauses) {
        RFCompileContext context(instance, clause.read);
        const RFWebServiceDef service = rfSyntaxParseWebService(context);
        EXPECT_TRUE(context.scanner.rest() == clause.rest);
        RFSyntaxWriter writer(instance);
        rfSyntaxWriteWebService(writer, u"webservice", service);
        EXPECT_TRUE(writer.result == clause.written);
    }
}

// An unknown word ends the clause, and the statement around it meets the rest.
TEST(WebServiceClause, LeavesWhatItDoesNotKnow) {
    RFInstance instance{rfExtensions()};
    RFCompileContext context(instance, u"(wsdl=\"a\" color=\"b\" method=\"c\")");
    const RFWebServiceDef service = rfSyntaxParseWebService(context);
    EXPECT_TRUE(service.location == u"a" && service.method.empty());
    // The unknown word itself is already consumed, so the rest starts at its equals sign.
    EXPECT_TRUE(context.scanner.rest() == u"=\"b\" method=\"c\")");
}

} // namespace
