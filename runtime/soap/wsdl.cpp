/*
 * Reads a WSDL 1.1 description with the documents that it imports or includes, and works out how a
 * method is called. The constructor does the loading: load and add call each other from document
 * to document, fill m_definitions and m_ports, and hand the schemas to m_schemas. Only afterwards
 * are names followed, so it does not matter which document defines them. operation then goes from
 * port to binding to portType to messages, and keeps the result. The indexes point at nodes of
 * m_documents, which must therefore stay as long as they do.
 */
#include "runtime/soap/wsdl.h"

#include "platform/files.h"
#include "runtime/soap/error.h"
#include "runtime/soap/http.h"
#include "runtime/xml/parser.h"

#include <algorithm>
#include <filesystem>
#include <strings.h>

namespace {

constexpr std::u16string_view kSoap11 = u"http://schemas.xmlsoap.org/wsdl/soap/";
constexpr std::u16string_view kSoap12 = u"http://schemas.xmlsoap.org/wsdl/soap12/";
constexpr size_t kMostDocuments = 500;
constexpr uint64_t kLongestFile = 64 << 20;

// The child that says how SOAP does something.
const ShrXmlNode* soapElement(const ShrXmlNode* holder, std::u16string_view name) {
    // The holder may be null: messageOf passes on the binding's input or output, which can be
    // absent.
    if (holder)
        for (const ShrXmlNode& node : holder->elements())
            if (node.localName() == name && (node.namespaceUri() == kSoap11 || node.namespaceUri() == kSoap12))
                return &node;
    return nullptr;
}

const ShrXmlNode* operationNamed(const ShrXmlNode& holder, std::string_view name) {
    // WSDL 1.1 lets a portType declare a name more than once; the first one is taken.
    for (const ShrXmlNode& node : holder.elements())
        if (node.localName() == u"operation" && ShrSoapAttribute(node, u"name") == name)
            return &node;
    return nullptr;
}

ShrWsdlSource readFile(const std::string& location) {
    const std::string path = ShrWsdlFile(location);
    auto bytes = cvReadNamedFile(ShrFromUtf8(path), kLongestFile);
    if (!bytes)
        throw ShrSoapError("The WSDL file \"" + ShrWithoutLogin(path) + "\" cannot be read.");
    // The location handed back is the path without "file:", since the imports of this file are
    // resolved against it.
    return {path, std::move(*bytes)};
}

std::string resolved(const std::string& base, const std::string& reference) {
    // Seen from "/srv/wsdl/shop.wsdl", "../xsd/order.xsd" becomes "/srv/xsd/order.xsd". The path
    // is normalized so that m_locations knows a file again when another document spells the way to
    // it differently.
    if (!ShrIsWebAddress(base))
        return ShrIsWebAddress(reference)
                   ? reference
                   : (std::filesystem::path(base).parent_path() / ShrWsdlFile(reference)).lexically_normal().string();
    // A document from the web can lead only to further web addresses, not to a local file.
    const std::string address = ShrResolveAddress(base, reference);
    if (!ShrIsWebAddress(address))
        throw ShrSoapError("The WSDL imports \"" + ShrWithoutLogin(reference) +
                           "\", which is no http or https address.");
    return address;
}

// Whether the one element of a document only holds the parameters. That of a request does, unless it is a list; that of
// an answer may also be the structure that is asked for.
bool isWrapper(const ShrSoapField& element, std::string_view part, std::string_view usualName, bool isRequest) {
    if (element.type->kind != ShrSoapKind::structure)
        return false;
    // An answer's element "Order" is thus itself the one parameter, while "OrderResponse" is
    // opened and its fields become the parameters. A request element that holds nothing but a
    // repeated field is a list and stays whole, unless its part or its name marks it as a wrapper.
    return part == "parameters" || element.name == usualName ||
           (isRequest ? !element.type->element() : element.name.ends_with("Response"));
}

} // namespace

std::string ShrWsdlFile(const std::string& location) {
    for (const std::string_view start : {"file://", "file:"})
        if (strncasecmp(location.c_str(), start.data(), start.size()) == 0)
            return ShrUnescapeAddress(location.substr(start.size()));
    return location;
}

const ShrSoapField* ShrSoapMessage::find(std::string_view name) const {
    const auto& fields = parameters.fields;
    // The exact name goes first, so that a message with both "id" and "ID" can still be given
    // either. The result points into this message and is good only while its fields stay
    // unchanged.
    auto found = std::ranges::find(fields, name, &ShrSoapField::name);
    if (found == fields.end())
        found = std::ranges::find_if(fields, [&](const ShrSoapField& field) {
            return ShrEqualsIgnoringCase(ShrFromUtf8(field.name), ShrFromUtf8(name));
        });
    return found == fields.end() ? nullptr : &*found;
}

ShrWsdl::ShrWsdl(const std::string& location, const Fetch& fetch) {
    load(location, {}, fetch);
    // load stores a document before it follows the imports, so the first one is the document that
    // was asked for.
    const ShrXmlNode& root = *m_documents.front().root();
    if (root.localName() == u"description")
        throw ShrSoapError("The service is described in WSDL 2.0: only WSDL 1.1 is read.");
    if (root.localName() != u"definitions")
        throw ShrSoapError(ShrWithoutLogin(location) + " is no WSDL: it begins with <" + ShrToUtf8(root.name) + ">.");
}

void ShrWsdl::load(const std::string& location, const std::string& includingSpace, const Fetch& fetch) {
    // The location is noted before anything is read, which ends circles of documents that import
    // each other.
    if (!m_locations.insert(location).second)
        return;
    if (m_locations.size() > kMostDocuments)
        throw ShrSoapError("The WSDL imports too many documents.");
    const ShrWsdlSource source = ShrIsWebAddress(location) ? fetch(location) : readFile(location);
    ShrParsedXml parsed = ShrParseXml(ShrXmlInput::ofBytes(source.bytes));
    if (!parsed)
        throw ShrSoapError(ShrWithoutLogin(location) + " is no WSDL: " + ShrToUtf8(parsed.error->text()));
    // Imports are resolved against source.location and not location: for a file that is the bare
    // path, for a web address whatever fetch reports.
    add(*m_documents.emplace_back(std::move(parsed.document)).root(), source.location, includingSpace, fetch);
}

// The node is the root of a document, its types, or one of their schemas.
void ShrWsdl::add(const ShrXmlNode& holder, const std::string& location, const std::string& includingSpace,
                  const Fetch& fetch) {
    const bool isSchema = holder.localName() == u"schema";
    const std::string space =
        holder.attribute(u"targetNamespace") ? ShrSoapAttribute(holder, u"targetNamespace") : includingSpace;
    if (isSchema)
        m_schemas.add(holder, space);
    for (const ShrXmlNode& node : holder.elements()) {
        const std::u16string_view kind = node.localName();
        if (kind == u"import" || kind == u"include") {
            // An import that gives only a namespace and no location is passed over. An included
            // document inherits the namespace of this one; an imported one does not.
            if (const std::string other = ShrSoapAttribute(node, isSchema ? u"schemaLocation" : u"location");
                !other.empty())
                load(resolved(location, other), kind == u"include" ? space : "", fetch);
        } else if (isSchema) {
            // m_schemas.add has indexed the declarations already; of a schema's children only
            // imports and includes matter here.
            continue;
        } else if (kind == u"schema" || (kind == u"types" && holder.localName() != u"types")) {
            // This leads from the root to its types and from there to each schema. A schema
            // written inside the WSDL does not inherit the WSDL's namespace.
            add(node, location, {}, fetch);
        } else if (kind == u"service") {
            for (const ShrXmlNode& port : node.elements())
                if (port.localName() == u"port")
                    m_ports.push_back(&port);
        } else {
            // Names are kept by kind, since a message, a portType and a binding may share one. The
            // first definition of a name stays.
            m_definitions[kind].emplace(ShrSoapName{space, ShrSoapAttribute(node, u"name")}, &node);
        }
    }
}

const ShrXmlNode& ShrWsdl::referredBy(const ShrXmlNode& node, std::u16string_view what,
                                      std::u16string_view attribute) const {
    const ShrSoapName name = ShrSoapReference(node, attribute);
    const auto kind = m_definitions.find(what);
    if (kind == m_definitions.end() || !kind->second.contains(name))
        throw ShrSoapError("The WSDL does not define the " + ShrToUtf8(what) + " \"" + name.name + "\".");
    return *kind->second.at(name);
}

const ShrSoapOperation& ShrWsdl::operation(std::string_view name, std::string_view port) {
    std::pair<std::string, std::string> key(name, port);
    // The same name and port are worked out once. A search that throws leaves no entry, so it is
    // made again the next time.
    const auto known = m_operations.find(key);
    return (known != m_operations.end() ? known : m_operations.emplace(std::move(key), findOperation(name, port)).first)
        ->second;
}

ShrSoapOperation ShrWsdl::findOperation(std::string_view name, std::string_view preferred) {
    std::vector<const ShrXmlNode*> ports = m_ports;
    // The later pass weighs more: ports named as preferred come first, then those of a service of
    // that name, then the rest in document order. With A in service X and B and C in service Y,
    // "Y" gives B, C, A and "C" gives C, A, B. The preference is no condition: if nothing matches,
    // the order stays as it was.
    for (const bool byPort : {false, true})
        std::ranges::stable_partition(ports, [&](const ShrXmlNode* port) {
            return ShrSoapAttribute(byPort ? *port : *port->parent, u"name") == preferred;
        });
    bool isKnown = false;
    for (const ShrXmlNode* port : ports) {
        const ShrXmlNode& binding = referredBy(*port, u"binding", u"binding");
        const ShrXmlNode* bound = operationNamed(binding, name);
        // Remembered for the error below, which tells a method that no port binds from one that is
        // bound, but not over SOAP.
        isKnown |= bound != nullptr;
        // A service often has ports for plain HTTP GET or POST beside the SOAP ones; these are
        // passed over. operationOf relies on this check.
        if (!bound || !soapElement(&binding, u"binding"))
            continue;
        ShrSoapOperation operation = operationOf(binding, *bound);
        if (const ShrXmlNode* address = port->element(u"address"))
            operation.address = ShrSoapAttribute(*address, u"location");
        return operation;
    }
    throw ShrSoapError(isKnown ? "The method \"" + std::string(name) + "\" has no SOAP binding."
                               : "The service has no method \"" + std::string(name) + "\".");
}

ShrSoapOperation ShrWsdl::operationOf(const ShrXmlNode& binding, const ShrXmlNode& bound) {
    // The binding must have a SOAP binding element, as it is used here without a check.
    const ShrXmlNode& soap = *soapElement(&binding, u"binding");
    const ShrXmlNode* soapOperation = soapElement(&bound, u"operation");
    // A binding that names no transport is refused as well.
    if (const std::string transport = ShrSoapAttribute(soap, u"transport");
        !transport.ends_with("/soap/http") && !transport.ends_with("/soap/http/") && !transport.ends_with("/HTTP/"))
        throw ShrSoapError("The service uses the transport \"" + transport + "\": only HTTP is spoken.");

    ShrSoapOperation operation = {ShrSoapAttribute(bound, u"name")};
    operation.isSoap12 = soap.namespaceUri() == kSoap12;
    operation.action = soapOperation ? ShrSoapAttribute(*soapOperation, u"soapAction") : "";
    // ShrSoapRequest puts the action between quotes in a header line, which these characters would
    // break. The parameter is unsigned because the bytes of UTF-8 beyond ASCII could otherwise be
    // negative and count as less than a blank.
    if (std::ranges::any_of(operation.action, [](unsigned char c) { return c < ' ' || c == '"' || c == '\\'; }))
        throw ShrSoapError("The action of the method \"" + operation.name + "\" is no address.");
    // The style of the operation goes before that of the binding; without either, the style is
    // document.
    const bool isRpc =
        (soapOperation && soapOperation->attribute(u"style") ? *soapOperation : soap).attribute(u"style") == u"rpc";
    // The binding says how the messages travel, the portType which messages they are, so both are
    // needed.
    const ShrXmlNode* declared = operationNamed(referredBy(binding, u"portType", u"type"), operation.name);
    if (!declared)
        throw ShrSoapError("The WSDL binds the method \"" + operation.name + "\" without declaring it.");
    operation.input = messageOf(declared->element(u"input"), bound.element(u"input"), isRpc, operation.name);
    // "Response" after the method's name is the usual name of the element around an answer.
    // messageOf uses it as the wrapper of an rpc message and as a sign of a wrapper in a document
    // one.
    operation.output =
        messageOf(declared->element(u"output"), bound.element(u"output"), isRpc, operation.name + "Response");
    return operation;
}

// Each part is a parameter, unless the only one wraps them.
ShrSoapMessage ShrWsdl::messageOf(const ShrXmlNode* declared, const ShrXmlNode* bound, bool isRpc,
                                  const std::string& name) {
    ShrSoapMessage message;
    // A one-way operation declares no output, and its message stays empty.
    if (!declared)
        return message;
    const ShrXmlNode* body = soapElement(bound, u"body");
    if (body && body->attribute(u"use") == u"encoded")
        throw ShrSoapError("The message \"" + name + "\" uses SOAP encoding: only literal messages are spoken.");
    if (bound && bound->element(u"multipartRelated"))
        throw ShrSoapError("The message \"" + name + "\" has MIME attachments: only plain envelopes are spoken.");
    const ShrXmlNode* header = soapElement(bound, u"header");
    // The blanks on both sides make whole names match: in " orderId note " the part "note" is
    // found, but "order" is not. Without a parts attribute the text stays empty, and the body
    // takes every part that is not in the header.
    const std::string inBody = body && body->attribute(u"parts") ? " " + ShrSoapAttribute(*body, u"parts") + " " : "";
    const ShrXmlNode& parts = referredBy(*declared, u"message", u"message");
    std::vector<ShrSoapField>& fields = message.parameters.fields;
    std::string lastPart;
    for (const ShrXmlNode& part : parts.elements()) {
        const std::string partName = ShrSoapAttribute(part, u"name");
        const bool isInHeader = header && header->attribute(u"part") == part.attribute(u"name") &&
                                ShrSoapReference(*header, u"message") == ShrSoapReference(*declared, u"message");
        if (part.localName() != u"part" || isInHeader ||
            (!inBody.empty() && inBody.find(" " + partName + " ") == inBody.npos))
            continue;
        // A part with an element brings its name and namespace from the schema. A part with a type
        // is named after itself, without a namespace, and counts as nillable, so that a null for
        // it is sent as xsi:nil and not left out.
        if (part.attribute(u"element"))
            fields.push_back(m_schemas.element(ShrSoapReference(part, u"element")));
        else
            fields.push_back({{"", partName}, &m_schemas.type(ShrSoapReference(part, u"type")), false, false, true});
        // isWrapper is asked only when there is one field, and then this is the name of its part.
        lastPart = partName;
    }
    if (isRpc) {
        const std::string space = body ? ShrSoapAttribute(*body, u"namespace") : "";
        // If the body names no namespace, the wrapper takes that of the definitions in which the
        // message stands.
        message.wrapper = {space.empty() ? ShrSoapAttribute(*parts.parent, u"targetNamespace") : space, name};
    } else if (fields.size() == 1 && isWrapper(fields[0], lastPart, name, declared->localName() == u"input")) {
        // The element becomes the wrapper and its fields the parameters. The right side is copied
        // in full before the assignment replaces the fields that it reads from.
        message = {ShrSoapName(fields[0]), *fields[0].type};
    }
    return message;
}
