/*
 * Reads and writes the parenthesised name="value" list that describes a web service. One table of
 * keywords and member pointers drives both directions, so a text entry added to it is read and
 * written without further code; the number of the result set is handled beside it. Reading fills a
 * fresh definition entry by entry and returns what it has at the first entry it cannot take.
 */
#include "rf/engine/definition/table/web_service_clause.h"

#include "rf/engine/definition/attributes/contexts.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

struct ClauseText {
    std::u16string_view name;
    std::u16string RFWebServiceDef::*member;
};

// In the order in which they are written.
constexpr ClauseText kTexts[] = {
    {u"WSDL", &RFWebServiceDef::location},
    {u"assembly", &RFWebServiceDef::assembly},
    {u"namespace", &RFWebServiceDef::nameSpace},
    {u"classname", &RFWebServiceDef::className},
    {u"method", &RFWebServiceDef::method},
    {u"methoddefinition", &RFWebServiceDef::methodDefinition},
    {u"structurename", &RFWebServiceDef::structureName},
    {u"inputparms", &RFWebServiceDef::inputParameters},
};
// Not in kTexts because its value is an integer and not a text.
constexpr std::u16string_view kResultSet = u"resultsetparm";

// One "name=value" of the clause. False when it ends the clause.
bool parseEntry(RFCompileContext& context, std::u16string_view name, RFWebServiceDef& service) {
    const auto text = std::find_if(std::begin(kTexts), std::end(kTexts),
                                   [&](const ClauseText& entry) { return ShrEqualsIgnoringCase(entry.name, name); });
    const bool isResultSet = ShrEqualsIgnoringCase(name, kResultSet);
    // The "=" is taken only after a known name. Names match in any case, so wsdl and WSDL are the
    // same entry.
    if ((text == std::end(kTexts) && !isResultSet) || !context.scanner.accept(u'='))
        return false;
    if (isResultSet) {
        const auto number = context.readInteger();
        // If no number can be read the earlier value stays, -1 at first.
        service.resultSetParameter = number.value_or(service.resultSetParameter);
        return number.has_value();
    }
    auto value = context.readText();
    if (!value)
        return false;
    // An entry that is given twice keeps its last value.
    service.*text->member = std::move(*value);
    return true;
}

} // namespace

RFWebServiceDef rfSyntaxParseWebService(RFCompileContext& context) {
    RFWebServiceDef service;
    // Methods were once written "insert.webservice = webservice=(...)".
    if (context.scanner.acceptWord(u"webservice"))
        context.scanner.accept(u'=');
    if (!context.scanner.expect(ShrTokenClass::open))
        return service;
    while (const auto word = context.scanner.next(ShrTokenClass::word)) {
        if (!parseEntry(context, std::u16string(*word), service))
            return service;
    }
    context.scanner.expect(ShrTokenClass::close);
    return service;
}

void rfSyntaxWriteWebService(RFSyntaxWriter& writer, std::u16string_view name, const RFWebServiceDef& service) {
    std::u16string& text = writer.result;
    text.append(u" ").append(name).append(u"=(");
    for (const ClauseText& entry : kTexts) {
        const std::u16string& value = service.*entry.member;
        if (!value.empty())
            text.append(u" ").append(entry.name).append(u"=\"").append(rfSyntaxEscapeText(value)).append(u"\"");
    }
    // -1 means that no number was given; 0 is a value and is written.
    if (service.resultSetParameter != -1)
        text.append(u" ").append(kResultSet).append(u"=").append(ShrIntegerText(service.resultSetParameter));
    text += u")\r\n";
}
