// An export template is a page that the engine built for one row and a designer edited. What the designer changed about
// an object's elements is carried into those of every row.
#pragma once

#include "runtime/xml/document.h"

#include <map>

struct RFInstance;

class RFXHTMLTemplateParser {
public:
    // The one that the report uses. Null when there is none, or when it does not parse: users are told that.
    static std::unique_ptr<RFXHTMLTemplateParser> of(RFInstance&);
    static std::unique_ptr<RFXHTMLTemplateParser> Load(std::u16string_view text, std::u16string& error);

    const std::u16string& GetFormNamePrefix() const { return m_prefix; } // may be empty
    // A key is an object's name, or a name that the engine gave without its client's.
    std::u16string_view ReadStyle(std::u16string_view key) const;
    bool IsElementIdentified(std::u16string_view key) const;
    // Attributes, and changes of the kind of input. A band leaves its children alone.
    void MergeTree(ShrXmlNode& generated, std::u16string_view key) const;
    void mergeAttributes(ShrXmlNode& generated, std::u16string_view key) const;

private:
    using Index = std::map<std::u16string, const ShrXmlNode*, std::less<>>;
    void addToIndex(const ShrXmlNode&);
    const ShrXmlNode* FindElement(const Index&, std::u16string_view key) const;

    ShrXmlDocument m_document;
    std::u16string m_prefix;
    Index m_byAnything, m_byName; // the first element of each
};
