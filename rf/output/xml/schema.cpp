// An XML schema: elements with children first, as they are met, then the leaves. Each name is declared once.
#include "rf/output/xml/shape.h"

#include "runtime/xml/characters.h"

#include <algorithm>
#include <deque>
#include <map>

namespace {

using Text = std::u16string_view;

// Schema processors accept xmlns declarations and xsi: attributes without a declaration, so these
// do not count as attributes of an element. A leaf that carries only xmlns:a is still declared
// with a plain type.
bool declaresNamespace(Text attribute) {
    return attribute == u"xmlns" || attribute.starts_with(u"xmlns:") || attribute.starts_with(u"xsi:");
}

bool hasOwnAttributes(const RFXMLShape& shape) {
    return !std::ranges::all_of(shape.attributes, declaresNamespace);
}

// One declaration serves both: attributes are optional.
bool isAlike(const RFXMLShape& first, const RFXMLShape& other) {
    // The test is one-sided: first must know all attributes of other. If first has id and code, an
    // other with id alone passes, but not the reverse.
    const auto isDeclared = [&](const std::u16string& name) { return std::ranges::count(first.attributes, name) > 0; };
    const auto nameOf = [](const RFXMLShape& shape) { return std::tie(shape.name, shape.namespaceUri); };
    // Children are compared in order, by name and namespace only. Where the band starts and
    // whether text is mixed in matter just for elements with children, and a mixed first also
    // covers an unmixed other.
    return std::ranges::all_of(other.attributes, isDeclared) &&
           std::ranges::equal(first.children, other.children, {}, nameOf, nameOf) &&
           (first.isLeaf() || (first.bandStart == other.bandStart && first.isMixed >= other.isMixed));
}

ShrXmlNode& repeated(ShrXmlNode& particle) {
    return particle.setAttribute(u"minOccurs", u"0").setAttribute(u"maxOccurs", u"unbounded");
}

// Works in two passes. collect() goes through the whole tree and registers what each name of the
// target namespace stands for; then the declarations are written, and every place in a content
// model asks globalFor() whether it may refer to the registered one or must declare its own.
class SchemaWriter {
public:
    SchemaWriter(Text target, ShrXmlNode& schema) : m_target(target), m_schema(schema) {}

    void write(const RFXMLShape& root) {
        collect(root);
        // Below, a leaf with attributes leaves only a named type behind, so a root of that sort
        // would have no element without this.
        if (root.isLeaf() && hasOwnAttributes(root))
            declareInPlace(m_schema, root);
        for (const RFXMLShape* shape : m_parents)
            addComplexType(named(m_schema, *shape), *shape);
        // By now widen() has seen all leaves, so their types are final. A leaf "price" with an
        // attribute becomes the complex type "price_type"; one without becomes a global element
        // that others can refer to.
        for (const RFXMLShape& leaf : m_leaves) {
            if (hasOwnAttributes(leaf))
                addSimpleContent(m_schema.addElement(u"xs:complexType").setAttribute(u"name", typeName(leaf)), leaf);
            else
                declareLeaf(m_schema, leaf);
        }
    }

private:
    static Text localName(const RFXMLShape& shape) { return ShrXmlLocalName(shape.name); }
    static std::u16string typeName(const RFXMLShape& leaf) { return std::u16string(localName(leaf)) + u"_type"; }
    // Only a local declaration can say that an element belongs to no namespace, unlike the root.
    bool isUnqualified(const RFXMLShape& shape) const { return shape.namespaceUri.empty() && !m_target.empty(); }
    // A schema describes one namespace: of an element in another it can only say where it stands.
    bool isForeign(const RFXMLShape& shape) const {
        return !shape.namespaceUri.empty() && shape.namespaceUri != m_target;
    }

    // The first of a name counts; a leaf gets a type that all leaves of its name fit.
    void collect(const RFXMLShape& shape) {
        // Returns before the children, so nothing below a foreign element is declared either.
        if (isForeign(shape))
            return;
        if (!isUnqualified(shape)) {
            // The key is a view into the name of the shape, and parents are kept as pointers, so
            // the tree must outlive the writer.
            const auto [known, isNew] = m_global.try_emplace(localName(shape), Global{&shape});
            if (isNew && shape.isLeaf())
                known->second.shape = known->second.leaf = &m_leaves.emplace_back(shape);
            else if (isNew)
                m_parents.push_back(&shape);
            else if (known->second.leaf && shape.isLeaf())
                widen(*known->second.leaf, shape);
        }
        for (const RFXMLShape& child : shape.children)
            collect(child);
    }

    // Two leaves "value" of xs:int and xs:date end as one of xs:string, which holds both; one
    // nillable leaf makes the shared one nillable.
    static void widen(RFXMLShape& leaf, const RFXMLShape& other) {
        leaf.isNillable |= other.isNillable;
        if (leaf.type != other.type)
            leaf.type = u"xs:string";
    }

    // Null when the element is not what its name is declared as, and needs a declaration in its place.
    const RFXMLShape* globalFor(const RFXMLShape& shape) const {
        // at() throws for a name that was not collected. Callers keep foreign shapes away from
        // here, and the root is never foreign, because its namespace is the target.
        const RFXMLShape* global = isUnqualified(shape) ? nullptr : m_global.at(localName(shape)).shape;
        return global && isAlike(*global, shape) ? global : nullptr;
    }

    ShrXmlNode& named(ShrXmlNode& parent, const RFXMLShape& shape) const {
        ShrXmlNode& element = parent.addElement(u"xs:element").setAttribute(u"name", localName(shape));
        // The schema sets elementFormDefault to qualified, so an element without a namespace has
        // to say otherwise for itself.
        return isUnqualified(shape) ? element.setAttribute(u"form", u"unqualified") : element;
    }

    ShrXmlNode& declareLeaf(ShrXmlNode& parent, const RFXMLShape& shape) const {
        const RFXMLShape* global = globalFor(shape);
        // A matching global leaf replaces the shape at hand, so that the widened type and
        // nillability are written, not those of this one place.
        const RFXMLShape& leaf = global ? *global : shape;
        ShrXmlNode& element = named(parent, leaf);
        if (!hasOwnAttributes(leaf))
            element.setAttribute(u"type", leaf.type);
        else if (global)
            element.setAttribute(u"type", typeName(leaf));
        else
            addSimpleContent(element.addElement(u"xs:complexType"), leaf);
        return leaf.isNillable ? element.setAttribute(u"nillable", u"true") : element;
    }

    ShrXmlNode& declareInPlace(ShrXmlNode& parent, const RFXMLShape& shape) const {
        // An empty element with attributes goes past the leaf form: its complex type has
        // attributes but no content, whereas simple content would allow text.
        if (shape.isLeaf() && !(shape.isEmpty && hasOwnAttributes(shape)))
            return declareLeaf(parent, shape);
        ShrXmlNode& element = named(parent, shape);
        addComplexType(element, shape);
        return element;
    }

    ShrXmlNode& addParticle(ShrXmlNode& sequence, const RFXMLShape& child) const {
        if (isForeign(child))
            return sequence.addElement(u"xs:any")
                .setAttribute(u"namespace", child.namespaceUri)
                .setAttribute(u"processContents", u"skip");
        const RFXMLShape* global = globalFor(child);
        // A global leaf with attributes exists as a type only, so a ref to it would find no
        // element; it is declared here by that type instead. The ref has no prefix and resolves
        // through the default namespace set in rfXmlWriteSchema().
        return !global || (global->isLeaf() && hasOwnAttributes(*global))
                   ? declareInPlace(sequence, child)
                   : sequence.addElement(u"xs:element").setAttribute(u"ref", localName(child));
    }

    void addChildren(ShrXmlNode& type, const RFXMLShape& shape) const {
        ShrXmlNode* group = &type.addElement(shape.hasAnyOrder ? u"xs:choice" : u"xs:sequence");
        if (shape.hasAnyOrder || shape.repeatsAll)
            repeated(*group);
        const size_t count = shape.children.size();
        for (size_t i = 0; i < count; ++i) {
            // With children a, b, c and a band from 1, a stands first and b and c go into an inner
            // sequence that repeats. With a band from 2, c is alone in it and repeats itself,
            // without an inner sequence.
            if (i == shape.bandStart && i + 1 < count)
                group = &repeated(group->addElement(u"xs:sequence"));
            ShrXmlNode& particle = addParticle(*group, shape.children[i]);
            if (i < shape.bandStart ? shape.repeatsEach : shape.bandStart + 1 == count)
                repeated(particle);
        }
    }

    void addComplexType(ShrXmlNode& element, const RFXMLShape& shape) const {
        ShrXmlNode& type = element.addElement(u"xs:complexType");
        if (shape.isMixed)
            type.setAttribute(u"mixed", u"true");
        if (!shape.isLeaf())
            addChildren(type, shape);
        // Attributes come after the content model, since XML Schema prescribes that order within a
        // complex type.
        addAttributes(type, shape);
    }

    static void addSimpleContent(ShrXmlNode& type, const RFXMLShape& leaf) {
        addAttributes(type.addElement(u"xs:simpleContent").addElement(u"xs:extension").setAttribute(u"base", leaf.type),
                      leaf);
    }

    static void addAttributes(ShrXmlNode& type, const RFXMLShape& shape) {
        bool hasForeign = false;
        for (const std::u16string& name : shape.attributes) {
            if (declaresNamespace(name))
                continue;
            // A prefixed attribute belongs to another namespace and cannot be declared here. One
            // wildcard admits them all, and it must follow the last xs:attribute.
            if (name.find(u':') != name.npos)
                hasForeign = true;
            else
                type.addElement(u"xs:attribute").setAttribute(u"name", name).setAttribute(u"type", u"xs:string");
        }
        if (hasForeign)
            type.addElement(u"xs:anyAttribute").setAttribute(u"processContents", u"skip");
    }

    const Text m_target;
    ShrXmlNode& m_schema;
    struct Global {
        const RFXMLShape* shape;
        // The writable copy in m_leaves that widen() changes; null for an element with children.
        RFXMLShape* leaf = nullptr;
    };
    std::map<Text, Global> m_global;
    std::vector<const RFXMLShape*> m_parents;
    // A deque, because m_global points into it and emplace_back() must not move the elements
    // already there.
    std::deque<RFXMLShape> m_leaves;
};

} // namespace

void rfXmlWriteSchema(const RFXMLExportContext& context, const RFXMLShape& root, ShrXmlNode& schema, bool isInline) {
    schema.setAttribute(u"xmlns:xs", kXmlSchemaNamespace);
    if (!root.namespaceUri.empty()) {
        schema.setAttribute(u"targetNamespace", root.namespaceUri);
        // The prefix "xs" is left out, as it is already bound to the schema namespace above.
        if (isInline && context.hasPrefix() && context.prefix != u"xs")
            schema.setAttribute(u"xmlns:" + context.prefix, context.namespaceUri);
        // Names in ref and type are written without a prefix, so the default namespace has to be
        // the target.
        schema.setAttribute(u"xmlns", root.namespaceUri);
        schema.setAttribute(u"elementFormDefault", u"qualified").setAttribute(u"attributeFormDefault", u"unqualified");
    }
    SchemaWriter(root.namespaceUri, schema).write(root);
}
