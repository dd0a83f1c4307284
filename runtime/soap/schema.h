// The XML schemas of a service description, as far as they say what messages look like.
#pragma once

#include "runtime/soap/types.h"
#include "runtime/xml/document.h"

#include <map>

// Nodes stay their documents'. What is asked for and not there throws ShrSoapError; ask nothing more then.
class ShrSoapSchemas {
public:
    // A schema without a namespace of its own takes that of the one that includes it.
    void add(const ShrXmlNode& schema, const std::string& includingSpace);

    ShrSoapField element(const ShrSoapName& name);
    const ShrSoapType& type(const ShrSoapName& name);

private:
    class Descent;
    using Declarations = std::map<ShrSoapName, const ShrXmlNode*>;

    const ShrXmlNode& find(const Declarations&, const ShrSoapName&, const char* what) const;
    ShrSoapName referredBy(const ShrXmlNode& node, std::u16string_view attribute) const;
    ShrSoapField fieldOf(const ShrXmlNode& declaration);
    const ShrSoapType& typeOf(const ShrXmlNode& definition);
    void addContent(ShrSoapType& type, const ShrXmlNode& holder, bool isOptional, bool isRepeated);

    Declarations m_elements, m_attributes, m_types, m_groups, m_attributeGroups;
    std::map<const ShrXmlNode*, std::string> m_spaces; // by schema
    std::map<const ShrXmlNode*, ShrSoapType> m_made;   // by definition
    int m_depth = 0, m_steps = 0;
};

std::string ShrSoapAttribute(const ShrXmlNode& node, std::u16string_view name); // empty when it has none
// What an attribute such as type="tns:Order" names.
ShrSoapName ShrSoapReference(const ShrXmlNode& node, std::u16string_view attribute);
