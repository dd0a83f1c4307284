// An XML document in memory.
#pragma once

#include <list>
#include <memory>
#include <optional>
#include <ranges>
#include <string>
#include <vector>

struct ShrXmlAttribute {
    std::u16string name, value;
};

// A node stays where it is for as long as it lives.
class ShrXmlNode {
public:
    enum class Kind { document, element, text, cdata, instruction, comment };

    explicit ShrXmlNode(Kind kind, std::u16string_view name = {}, std::u16string_view value = {})
        : kind(kind), name(name), value(value) {}
    ShrXmlNode(const ShrXmlNode&) = delete;
    ShrXmlNode& operator=(const ShrXmlNode&) = delete;

    bool isElement() const { return kind == Kind::element; }
    std::u16string_view localName() const;
    // What the prefix of a name stands for here; empty when nothing.
    std::u16string_view namespaceOf(std::u16string_view qualifiedName) const;
    std::u16string_view namespaceUri() const { return namespaceOf(name); }

    // Attributes, by their whole names
    std::optional<std::u16string_view> attribute(std::u16string_view attributeName) const;
    ShrXmlNode& setAttribute(std::u16string_view attributeName, std::u16string_view text);
    void removeAttribute(std::u16string_view attributeName);

    // Content
    auto elements() const { return children | std::views::filter(&ShrXmlNode::isElement); }
    const ShrXmlNode* firstElement() const;
    const ShrXmlNode* element(std::u16string_view local) const; // the first child of that local name
    std::u16string text() const;                                // all texts and CDATA sections below

    // Each of these gives the new last child.
    ShrXmlNode& add(Kind childKind, std::u16string_view childName, std::u16string_view childValue);
    ShrXmlNode& addElement(std::u16string_view childName) { return add(Kind::element, childName, {}); }
    ShrXmlNode& addText(std::u16string_view content) { return add(Kind::text, {}, content); }
    ShrXmlNode& addCopy(const ShrXmlNode& node);

    const Kind kind;
    std::u16string name;  // of an element; the target of an instruction
    std::u16string value; // of the other kinds
    std::vector<ShrXmlAttribute> attributes;
    std::list<ShrXmlNode> children;
    ShrXmlNode* parent = nullptr;
};

// What is empty is not written.
struct ShrXmlDeclaration {
    std::u16string version = u"1.0", encoding = {}, standalone = {};
};

struct ShrXmlDocumentType {
    std::u16string name = {}, publicId = {}, systemId = {};
    std::u16string internalSubset = {}; // only written, never read
};

struct ShrXmlDocument {
    const ShrXmlNode* root() const { return top->firstElement(); } // a parsed document has one

    ShrXmlDeclaration declaration;
    std::optional<ShrXmlDocumentType> type;
    // Holds the root, and the comments and instructions around it.
    std::unique_ptr<ShrXmlNode> top = std::make_unique<ShrXmlNode>(ShrXmlNode::Kind::document);
};

std::u16string_view ShrXmlLocalName(std::u16string_view qualifiedName);
