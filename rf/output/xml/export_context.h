// Rows as XML. A template, stored in the definition or made from the columns, is read once into a tree of items
// (template.h); the rows are written by walking that tree (rows.h), and schema and DTD describe the same tree
// (shape.h). xml_export.h is the way in.
#pragma once

#include "rf/engine/definition/output/templates.h"

#include <optional>

struct RFInstance;

inline constexpr std::u16string_view kDefaultXmlEncoding = u"UTF-16LE";

// The settings of one export. They are copies: a function of the host may change the report meanwhile.
struct RFXMLExportContext {
    explicit RFXMLExportContext(RFInstance&);

    bool hasSchema() const { return metadata == RFXMLMetadata::schema; }
    bool hasPrefix() const { return hasSchema() && !namespaceUri.empty() && !prefix.empty(); }
    std::u16string qualified(std::u16string_view name) const; // with the prefix, when there is one
    std::u16string namespaceAttribute() const { return hasPrefix() ? u"xmlns:" + prefix : u"xmlns"; }

    RFInstance& instance;
    std::u16string templateName; // names the root of the default template
    bool hasTemplate = false;
    std::u16string templateXml, encoding, publicId, systemId, internalSubset;

    RFXMLMetadata metadata;
    bool savesMetadataApart;
    std::u16string schemaLocation;      // the name of that file
    std::u16string rootName = u"table"; // around an inline schema and its data
    std::u16string namespaceUri, prefix;

    bool headGroups, includesWhitespace, expandsEmptyTags;
    bool isNested = false;

private:
    void readSchemaOptions(std::u16string_view options);
};

// The name with the ending of a schema or a DTD in the place of its own.
std::u16string rfXmlSchemaFileName(std::u16string_view file, RFXMLMetadata);
