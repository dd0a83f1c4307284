// What may stand where in the documents of a template, with nested reports in their places. Schema and DTD are two ways
// to say it.
#pragma once

#include "rf/output/xml/template.h"

#include <map>

struct RFXMLShape {
    static RFXMLShape of(const RFXMLExportContext&, const RFXMLReadTemplate&);

    bool isLeaf() const { return children.empty(); }
    bool hasBand() const { return bandStart < children.size(); }

    std::u16string name;
    std::u16string namespaceUri; // the root's is the one that a schema describes
    std::vector<std::u16string> attributes;
    std::map<std::u16string, std::u16string> declarations; // "xmlns" and "xmlns:..." with their values

    std::vector<RFXMLShape> children;
    size_t bandStart = RFXMLItem::kNoBand; // from here on they repeat together
    bool repeatsEach = false;              // so does each before that: the root of a report with groups
    bool repeatsAll = false;               // and they may take turns
    bool hasAnyOrder = false;
    bool isMixed = false;

    // Of a leaf
    bool isEmpty = false;
    bool isNillable = false;
    std::u16string_view type;
};

// Adds the declarations to an element "xs:schema", and its attributes.
void rfXmlWriteSchema(const RFXMLExportContext&, const RFXMLShape& root, ShrXmlNode& schema, bool isInline);
std::u16string rfXmlDtdText(const RFXMLShape& root);
