// What a WSDL 1.1 document, with all that it imports, says of the operations of a service.
#pragma once

#include "runtime/soap/schema.h"

#include <deque>
#include <functional>
#include <set>

struct ShrSoapMessage {
    std::optional<ShrSoapName> wrapper; // the element around the parameters
    ShrSoapType parameters = {ShrSoapKind::structure};

    const ShrSoapField* find(std::string_view name) const; // as it is written, or else in any case
};

// The types of an operation belong to the description that it came from.
struct ShrSoapOperation {
    std::string name, action, address;
    bool isSoap12 = false;
    ShrSoapMessage input, output;
};

struct ShrWsdlSource {
    std::string location; // where it really lay
    std::string bytes;
};

// Everything here throws ShrSoapError.
class ShrWsdl {
public:
    // Files are read here; `fetch` gets web addresses. What came from the web can name no file.
    using Fetch = std::function<ShrWsdlSource(const std::string& address)>;
    ShrWsdl(const std::string& location, const Fetch& fetch);

    // The port or service of that name is preferred; any other that has the operation will do.
    const ShrSoapOperation& operation(std::string_view name, std::string_view port);

private:
    using Definitions = std::map<ShrSoapName, const ShrXmlNode*>;

    void load(const std::string& location, const std::string& includingSpace, const Fetch&);
    void add(const ShrXmlNode& node, const std::string& location, const std::string& includingSpace, const Fetch&);
    const ShrXmlNode& referredBy(const ShrXmlNode& node, std::u16string_view what, std::u16string_view attribute) const;
    ShrSoapOperation findOperation(std::string_view name, std::string_view preferred);
    ShrSoapOperation operationOf(const ShrXmlNode& binding, const ShrXmlNode& bound);
    ShrSoapMessage messageOf(const ShrXmlNode* declared, const ShrXmlNode* bound, bool isRpc, const std::string& name);

    std::set<std::string> m_locations;
    std::deque<ShrXmlDocument> m_documents;
    std::map<std::u16string_view, Definitions> m_definitions; // messages, port types and bindings
    std::vector<const ShrXmlNode*> m_ports;
    ShrSoapSchemas m_schemas;
    std::map<std::pair<std::string, std::string>, ShrSoapOperation> m_operations; // that were asked for
};

// The path that a location names, with or without "file:".
std::string ShrWsdlFile(const std::string& location);
