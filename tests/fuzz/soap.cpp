// A service's description, a line "----", and its answer: whatever they hold, the call ends with rows or with a reason,
// and our request is well-formed.
#include "runtime/soap/client.h"
#include "runtime/xml/parser.h"

#include <cstdlib>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    constexpr std::string_view kLine = "\n----\n";
    const std::string input(reinterpret_cast<const char*>(data), size);
    const size_t line = input.find(kLine);
    try {
        ShrWsdl wsdl("http://localhost/", [&](const std::string& address) {
            return ShrWsdlSource{address, input.substr(0, line)};
        });
        const ShrSoapOperation operation = wsdl.operation("items", "");
        const ShrSoapAnswer answer(operation, {200, "", line == input.npos ? "" : input.substr(line + kLine.size())});
        const auto readRows = [&](const ShrSoapField* parameter) {
            const std::span<const ShrSoapField> fields = ShrSoapRowFields(operation, parameter);
            answer.forEachRow(parameter, [&](std::span<const ShrSoapAnswer::Text> row) {
                for (size_t i = 0; i < fields.size(); ++i)
                    for (const RFValueType type :
                         {RFValueType::string, RFValueType::decimal, RFValueType::datetime, RFValueType::longInteger})
                        ShrSoapReadValue(row[i].value_or(""), *fields[i].type, type);
            });
        };
        readRows(nullptr);
        for (const ShrSoapField& parameter : operation.output.parameters.fields)
            readRows(&parameter);

        std::vector<ShrSoapArgument> arguments;
        for (const ShrSoapField& parameter : operation.input.parameters.fields)
            arguments.push_back({parameter.name, {RFValueView::ofNumber(1)}});
        ShrParsedXml request = ShrParseXml(ShrXmlInput::ofBytes(ShrSoapRequest(operation, arguments).body));
        // A namespace that is reserved, or no address at all, is the description's own fault.
        if (!request && request.error->message.find(u"xmlns") == std::u16string::npos &&
            request.error->message.find(u"amespace") == std::u16string::npos)
            std::abort();
    } catch (const ShrSoapError&) {
    }
    return 0;
}
