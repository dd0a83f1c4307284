/*
 * Indexes the global declarations of XML schemas and turns them, when asked, into the fields and
 * types that messages are made of. add only records nodes, so the schemas have to be added before
 * element or type is called: a name may lead from one into another. From there fieldOf, typeOf and
 * addContent call one another down the definitions. Types made here stay in m_made and fields
 * point at them, so this object must outlive the fields that it returns. After an error m_made may
 * hold a type with only some of its fields.
 */
#include "runtime/soap/schema.h"

#include "runtime/soap/error.h"
#include "runtime/xml/characters.h"

namespace {

// The nearest schema around the node, or the root of the tree when there is none.
const ShrXmlNode& schemaOf(const ShrXmlNode& node) {
    return node.localName() == u"schema" || !node.parent ? node : schemaOf(*node.parent);
}

// "unbounded" and "5" both repeat. A missing maxOccurs counts as 1.
bool mayRepeat(const ShrXmlNode& node) {
    const std::u16string_view most = node.attribute(u"maxOccurs").value_or(u"1");
    return most != u"1" && most != u"0";
}

} // namespace

// Definitions refer to each other, perhaps in circles or over and over.
class ShrSoapSchemas::Descent {
public:
    explicit Descent(ShrSoapSchemas& schemas) : m_schemas(schemas) {
        constexpr int kDeepest = 400, kMostSteps = 1'000'000;
        // The throw comes before m_depth grows, since a constructor that throws gets no destructor
        // call to take it back. m_steps never shrinks, because depth alone is no bound: where each
        // group refers twice to the next, twenty levels already make about a million steps.
        if (schemas.m_depth >= kDeepest || ++schemas.m_steps > kMostSteps)
            throw ShrSoapError("The types of the WSDL refer to each other without end.");
        ++schemas.m_depth;
    }
    ~Descent() { --m_schemas.m_depth; }

private:
    ShrSoapSchemas& m_schemas;
};

std::string ShrSoapAttribute(const ShrXmlNode& node, std::u16string_view name) {
    return ShrToUtf8(node.attribute(name).value_or(u""));
}

ShrSoapName ShrSoapReference(const ShrXmlNode& node, std::u16string_view attribute) {
    const std::u16string_view name = ShrTrim(node.attribute(attribute).value_or(u""));
    return {ShrToUtf8(node.namespaceOf(name)), ShrToUtf8(ShrXmlLocalName(name))};
}

void ShrSoapSchemas::add(const ShrXmlNode& schema, const std::string& includingSpace) {
    // complexType and simpleType share m_types because XML Schema gives them one space of names.
    // When a name is declared twice, emplace keeps the first.
    const std::map<std::u16string_view, Declarations*> kinds = {
        {u"element", &m_elements}, {u"attribute", &m_attributes}, {u"complexType", &m_types},
        {u"simpleType", &m_types}, {u"group", &m_groups},         {u"attributeGroup", &m_attributeGroups}};
    const std::string& space = m_spaces[&schema] =
        schema.attribute(u"targetNamespace") ? ShrSoapAttribute(schema, u"targetNamespace") : includingSpace;
    for (const ShrXmlNode& node : schema.elements())
        if (const auto kind = kinds.find(node.localName()); kind != kinds.end())
            kind->second->emplace(ShrSoapName{space, ShrSoapAttribute(node, u"name")}, &node);
}

const ShrXmlNode& ShrSoapSchemas::find(const Declarations& among, const ShrSoapName& name, const char* what) const {
    const auto found = among.find(name);
    if (found == among.end())
        throw ShrSoapError(std::string("The WSDL does not define the ") + what + " \"" + name.name + "\".");
    return *found->second;
}

ShrSoapName ShrSoapSchemas::referredBy(const ShrXmlNode& node, std::u16string_view attribute) const {
    ShrSoapName name = ShrSoapReference(node, attribute);
    // A schema without a namespace that is included by one for "urn:shop" has its declarations
    // indexed under "urn:shop". Its plain reference to "Order" must be looked up there too, or it
    // would not be found.
    if (const auto own = m_spaces.find(&schemaOf(node)); name.space.empty() && own != m_spaces.end())
        name.space = own->second;
    return name;
}

ShrSoapField ShrSoapSchemas::element(const ShrSoapName& name) {
    return fieldOf(find(m_elements, name, "element"));
}

const ShrSoapType& ShrSoapSchemas::type(const ShrSoapName& name) {
    if (name.space == ShrToUtf8(kXmlSchemaNamespace))
        return ShrSoapBuiltInType(name.name);
    if (name.space.ends_with("/soap/encoding/") || name.space.ends_with("/soap-encoding"))
        throw ShrSoapError("The type \"" + name.name +
                           "\" belongs to SOAP encoding: only literal messages are spoken.");
    return typeOf(find(m_types, name, "type"));
}

// Of an element or an attribute.
ShrSoapField ShrSoapSchemas::fieldOf(const ShrXmlNode& declaration) {
    const Descent descent(*this);
    const bool isAttribute = declaration.localName() == u"attribute";
    ShrSoapField field;
    if (declaration.attribute(u"ref")) {
        const ShrSoapName name = referredBy(declaration, u"ref");
        const auto& among = isAttribute ? m_attributes : m_elements;
        // Some stand for what others define, such as a language or a schema.
        field = among.contains(name) ? fieldOf(*among.at(name)) : ShrSoapField{name, &ShrSoapBuiltInType({})};
    } else {
        const ShrXmlNode& schema = schemaOf(declaration);
        const auto usual = schema.attribute(isAttribute ? u"attributeFormDefault" : u"elementFormDefault");
        // A global declaration is qualified whatever the defaults say. A local one goes by its own
        // form, then by the schema's default, and otherwise has no namespace: in a schema for
        // "urn:shop", a local "id" gets "urn:shop" only if one of the two says "qualified".
        if (declaration.parent == &schema ||
            declaration.attribute(u"form").value_or(usual.value_or(u"")) == u"qualified")
            field.space = m_spaces[&schema];
        field.name = ShrSoapAttribute(declaration, u"name");
        field.isNillable = declaration.attribute(u"nillable") == u"true" || declaration.attribute(u"nillable") == u"1";
        const ShrXmlNode* own =
            declaration.element(declaration.element(u"simpleType") ? u"simpleType" : u"complexType");
        field.type = declaration.attribute(u"type") ? &type(referredBy(declaration, u"type"))
                     : own                          ? &typeOf(*own)
                                                    : &ShrSoapBuiltInType({});
    }
    // A reference takes name, type and nillable from its target, but how often it may occur stands
    // on the referring node, so these lines overwrite what the target gave.
    field.isAttribute = isAttribute;
    field.isOptional = isAttribute || declaration.attribute(u"minOccurs") == u"0";
    field.isRepeated = mayRepeat(declaration);
    return field;
}

const ShrSoapType& ShrSoapSchemas::typeOf(const ShrXmlNode& definition) {
    const Descent descent(*this);
    // The entry is made before it is filled. A type that contains itself, such as a tree node,
    // meets its own unfinished entry on the way down and takes its address, which a std::map
    // keeps. Otherwise the descent would run until Descent throws.
    const auto [place, isNew] = m_made.try_emplace(&definition);
    ShrSoapType& made = place->second;
    if (!isNew)
        return made;
    const ShrXmlNode* simple =
        definition.localName() == u"simpleType" ? &definition : definition.element(u"simpleContent");
    if (!simple) {
        made.kind = ShrSoapKind::structure;
        addContent(made, definition, false, false);
        return made;
    }
    // A restriction of int copies the kind and the limits of int; narrower limits of its own are
    // not read. A list or a union has no base and stays a text.
    for (const ShrXmlNode& derivation : simple->elements())
        if (derivation.attribute(u"base"))
            made = ShrSoapType(type(referredBy(derivation, u"base")));
    // Schemas have no single character; some servers send its code under this name.
    if (made.kind == ShrSoapKind::integer && definition.attribute(u"name") == u"char")
        made.kind = ShrSoapKind::character;
    return made;
}

void ShrSoapSchemas::addContent(ShrSoapType& made, const ShrXmlNode& holder, bool isOptional, bool isRepeated) {
    const Descent descent(*this);
    // Only one branch of a choice is sent, so each must be able to be absent. Both flags are
    // handed down: a sequence with maxOccurs "unbounded" around "a" and "b" makes both repeated.
    isOptional |= holder.localName() == u"choice" || holder.attribute(u"minOccurs") == u"0";
    isRepeated |= mayRepeat(holder);
    if (holder.localName() == u"extension" || holder.localName() == u"restriction") {
        const ShrSoapName base = referredBy(holder, u"base");
        type(base); // throws for a type that we cannot write
        // A restriction restates the content that it keeps, while an extension only adds to its
        // base, whose fields come first. They are walked afresh and not copied from m_made, where
        // the base may be unfinished: if A has a field of type B and B extends A, then B is made
        // in the middle of A.
        if (holder.localName() == u"extension" && m_types.contains(base))
            addContent(made, *m_types.at(base), isOptional, isRepeated);
    }
    if (holder.attribute(u"ref")) {
        const auto& among = holder.localName() == u"group" ? m_groups : m_attributeGroups;
        addContent(made, find(among, referredBy(holder, u"ref"), "group"), isOptional, isRepeated);
    }
    for (const ShrXmlNode& node : holder.elements()) {
        if (node.localName() == u"element" || node.localName() == u"attribute") {
            ShrSoapField field = fieldOf(node);
            field.isOptional |= isOptional;
            // An attribute stands at most once on its element, so it does not repeat with its
            // holder.
            field.isRepeated |= isRepeated && !field.isAttribute;
            made.fields.push_back(std::move(field));
        } else if (node.localName() != u"annotation") {
            // Sequences, choices, complexContent and the like give no field themselves; what they
            // hold joins the same flat list.
            addContent(made, node, isOptional, isRepeated);
        }
    }
}
