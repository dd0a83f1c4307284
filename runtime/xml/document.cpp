/*
 * Searches and builds a tree of XML nodes that hold their children and point to their parent.
 * Names are compared as written, prefix included, except where a local name is asked for. A
 * namespace is found by walking up the parents, so it depends on the link that add sets.
 */
#include "runtime/xml/document.h"

#include <algorithm>

std::u16string_view ShrXmlLocalName(std::u16string_view qualifiedName) {
    // Without a colon, find gives npos, and npos + 1 is 0, so the whole name remains.
    return qualifiedName.substr(qualifiedName.find(u':') + 1);
}

std::u16string_view ShrXmlNode::localName() const {
    return ShrXmlLocalName(name);
}

std::u16string_view ShrXmlNode::namespaceOf(std::u16string_view qualifiedName) const {
    std::u16string declaration = u"xmlns";
    if (const size_t colon = qualifiedName.find(u':'); colon != qualifiedName.npos)
        declaration.append(u":").append(qualifiedName.substr(0, colon));
    // The nearest declaration wins: for "xs:element" it is the first "xmlns:xs" from this node
    // upwards.
    for (const ShrXmlNode* node = this; node; node = node->parent)
        if (const auto uri = node->attribute(declaration))
            return *uri;
    return {};
}

std::optional<std::u16string_view> ShrXmlNode::attribute(std::u16string_view attributeName) const {
    const auto found = std::ranges::find(attributes, attributeName, &ShrXmlAttribute::name);
    return found == attributes.end() ? std::nullopt : std::optional<std::u16string_view>(found->value);
}

ShrXmlNode& ShrXmlNode::setAttribute(std::u16string_view attributeName, std::u16string_view text) {
    const auto found = std::ranges::find(attributes, attributeName, &ShrXmlAttribute::name);
    if (found == attributes.end())
        attributes.push_back({std::u16string(attributeName), std::u16string(text)});
    else
        found->value = text;
    return *this;
}

void ShrXmlNode::removeAttribute(std::u16string_view attributeName) {
    if (const auto found = std::ranges::find(attributes, attributeName, &ShrXmlAttribute::name);
        found != attributes.end())
        attributes.erase(found);
}

const ShrXmlNode* ShrXmlNode::firstElement() const {
    const auto found = std::ranges::find_if(children, &ShrXmlNode::isElement);
    return found == children.end() ? nullptr : &*found;
}

const ShrXmlNode* ShrXmlNode::element(std::u16string_view local) const {
    // Looks at direct children only, whatever their prefix, and takes the first that fits.
    for (const ShrXmlNode& child : children)
        if (child.isElement() && child.localName() == local)
            return &child;
    return nullptr;
}

std::u16string ShrXmlNode::text() const {
    // Text inside nested elements is included in document order; nodes of other kinds add no value
    // of their own.
    std::u16string all = kind == Kind::text || kind == Kind::cdata ? value : u"";
    for (const ShrXmlNode& child : children)
        all += child.text();
    return all;
}

ShrXmlNode& ShrXmlNode::add(Kind childKind, std::u16string_view childName, std::u16string_view childValue) {
    ShrXmlNode& child = children.emplace_back(childKind, childName, childValue);
    child.parent = this;
    return child;
}

ShrXmlNode& ShrXmlNode::addCopy(const ShrXmlNode& node) {
    // Built through add, so that the parents point into the new tree. The node must not be this
    // one or contain it, or the loop would walk a list that it adds to.
    ShrXmlNode& copy = add(node.kind, node.name, node.value);
    copy.attributes = node.attributes;
    for (const ShrXmlNode& child : node.children)
        copy.addCopy(child);
    return copy;
}
