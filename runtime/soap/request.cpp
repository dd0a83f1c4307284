/*
 * Builds the HTTP request that calls a SOAP operation. ShrSoapRequest has an Envelope write the
 * XML in its constructor, takes the text as the body and adds the headers of the operation's SOAP
 * version. The Envelope first matches the arguments to the parameters, then writes the parameters
 * in the order of the service description and not in that of the arguments, since the elements of
 * a schema sequence are ordered. An argument that does not fit throws, and no request comes of it.
 */
#include "runtime/soap/request.h"

#include "runtime/soap/error.h"
#include "runtime/xml/characters.h"
#include "runtime/xml/writer.h"

namespace {

constexpr std::u16string_view kEnvelope11 = u"http://schemas.xmlsoap.org/soap/envelope/";
constexpr std::u16string_view kEnvelope12 = u"http://www.w3.org/2003/05/soap-envelope";

// Escaping would not help: XML 1.0 bars characters such as U+0001 even as references.
bool isWritable(std::u16string_view text) {
    while (!text.empty())
        if (!ShrIsXmlCharacter(ShrTakeCharacter(text)))
            return false;
    return true;
}

class Envelope {
public:
    Envelope(const ShrSoapOperation& operation, std::span<const ShrSoapArgument> arguments) {
        // The key is the address of a field in operation.input, which both find and the loop below
        // hand out. Of two arguments for one parameter, the later counts.
        std::map<const ShrSoapField*, const ShrSoapArgument*> given;
        for (const ShrSoapArgument& argument : arguments) {
            const ShrSoapField* parameter = operation.input.find(argument.name);
            // The envelope writes elements only, so a parameter that is an attribute is refused
            // like an unknown one.
            if (!parameter || parameter->isAttribute)
                throw ShrSoapError("The method \"" + operation.name + "\" has no parameter \"" + argument.name + "\".");
            given[parameter] = &argument;
        }
        m_xml.declaration({.encoding = u"UTF-8"});
        m_xml.startElement(u"soap:Envelope");
        m_xml.attribute(u"xmlns:soap", operation.isSoap12 ? kEnvelope12 : kEnvelope11);
        m_xml.attribute(u"xmlns:xsi", kXmlSchemaInstanceNamespace);
        m_xml.startElement(u"soap:Body");
        if (operation.input.wrapper)
            start(*operation.input.wrapper);
        for (const ShrSoapField& parameter : operation.input.parameters.fields)
            writeParameter(parameter, given[&parameter]);
        if (operation.input.wrapper)
            m_xml.endElement();
        m_xml.endElement();
        m_xml.endElement();
    }

    const std::string& text() const { return m_xml.utf8(); }

private:
    // Each element names its own namespace, so that those without one need no care.
    void start(const ShrSoapName& element) {
        const std::u16string name = ShrFromUtf8(element.name);
        if (!ShrIsXmlName(name))
            throw ShrSoapError("The WSDL calls an element \"" + element.name + "\", which is no name.");
        m_xml.startElement(element.space.empty() ? name : u"m:" + name);
        if (!element.space.empty())
            m_xml.attribute(u"xmlns:m", ShrFromUtf8(element.space));
    }

    void writeParameter(const ShrSoapField& parameter, const ShrSoapArgument* argument) {
        // An empty list is not null and goes on below. An argument that is no list must hold a
        // value, or at(0) throws.
        if (!argument || (!argument->isList && argument->values.at(0).isNull())) {
            if (!parameter.isOptional && parameter.isNillable)
                writeValue(parameter, {}, parameter.name);
            return;
        }
        // With the values 1 and 2, a repeated parameter gives two elements side by side, while an
        // array type gives one outer element that holds two inner ones. A single value for an
        // array type becomes a list of one.
        const ShrSoapField* element = parameter.isRepeated ? nullptr : parameter.type->element();
        if (argument->isList && !element && !parameter.isRepeated)
            throw ShrSoapError("The parameter \"" + parameter.name + "\" takes no list.");
        if (element)
            start(parameter);
        for (const RFValue& value : argument->values)
            writeValue(element ? *element : parameter, value, parameter.name);
        if (element)
            m_xml.endElement();
    }

    void writeValue(const ShrSoapField& field, const RFValueView& value, const std::string& parameter) {
        start(field);
        if (value.isNull()) {
            m_xml.attribute(u"xsi:nil", u"true");
        } else {
            const std::optional<std::u16string> text = ShrSoapWriteValue(value, *field.type);
            if (!text || !isWritable(*text))
                throw ShrSoapError("The parameter \"" + parameter + "\" cannot take the value that it is given.");
            m_xml.text(*text);
        }
        m_xml.endElement();
    }

    ShrXmlWriter m_xml;
};

} // namespace

ShrHttpRequest ShrSoapRequest(const ShrSoapOperation& operation, std::span<const ShrSoapArgument> arguments) {
    // operationOf has refused actions with a quote, a backslash or a control character, so these
    // quotes enclose the whole of it.
    const std::string action = '"' + operation.action + '"';
    ShrHttpRequest request = {.address = operation.address, .body = Envelope(operation, arguments).text()};
    // SOAP 1.2 carries the action inside the content type; 1.1 has a header of its own for it.
    if (operation.isSoap12)
        request.headers = {"Content-Type: application/soap+xml; charset=utf-8; action=" + action};
    else
        request.headers = {"Content-Type: text/xml; charset=utf-8", "SOAPAction: " + action};
    request.headers.push_back("Expect:"); // not every server knows how to say "go on"
    return request;
}
