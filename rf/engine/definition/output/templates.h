// Templates that a definition carries for its XML and XHTML, and which of them is used.
#pragma once

#include "rf/engine/definition/output/output_setting.h"

#include <memory>
#include <string>
#include <vector>

class RFExportTemplate : public RFObject {
public:
    void WriteSyntax(RFSyntaxWriter&) const override;

    std::u16string name, comment;
};

class RFXMLTemplate : public RFExportTemplate {
public:
    const RFAttributeTable& attributes() const override;

    std::u16string xml, encoding, publicId, systemId, internalSubset, options;
};

class RFXHTMLTemplate : public RFExportTemplate {
public:
    const RFAttributeTable& attributes() const override;

    std::u16string xhtml;
};

using RFExportTemplates = std::vector<std::unique_ptr<RFExportTemplate>>;
const RFExportTemplate* rfFindTemplate(const RFExportTemplates&, std::u16string_view name);

// A statement that chooses among templates.
class RFTemplateChoice : public RFOutputSetting {
public:
    using RFOutputSetting::RFOutputSetting;
    bool lastStatementCounts() const override { return true; }

    virtual const RFExportTemplates& choices(const RFInstance&) const = 0;

    RFProperty useTemplate; // the name, or an expression that gives it
};

// A statement that brings the templates too. Requests name them by number: "template[2].comment".
class RFTemplateExport : public RFTemplateChoice {
public:
    using RFTemplateChoice::RFTemplateChoice;
    RFOutcome Describe(RFDescribeContext&, std::u16string_view name) const override;
    const RFExportTemplates& choices(const RFInstance&) const override { return templates; }

    virtual std::unique_ptr<RFExportTemplate> newTemplate() const = 0;

    RFExportTemplates templates;
};

enum class RFXMLMetadata : int32_t { none = 0, schema = 1, dtd = 2 };

class RFXMLExport : public RFTemplateExport {
public:
    RFXMLExport() : RFTemplateExport(u"export.xml") {}
    const RFAttributeTable& attributes() const override;
    std::unique_ptr<RFExportTemplate> newTemplate() const override { return std::make_unique<RFXMLTemplate>(); }

    RFProperty headGroups; // none: yes
    RFProperty includesWhitespace, expandsEmptyTags;
    RFXMLMetadata metadata = RFXMLMetadata::none;
    int32_t savesMetadataApart = 0; // in a file of its own
};

class RFXHTMLExport : public RFTemplateExport {
public:
    RFXHTMLExport() : RFTemplateExport(u"export.xhtml") {}
    const RFAttributeTable& attributes() const override;
    std::unique_ptr<RFExportTemplate> newTemplate() const override { return std::make_unique<RFXHTMLTemplate>(); }
};

// Reads with the templates of the XML export.
class RFXMLImport : public RFTemplateChoice {
public:
    RFXMLImport() : RFTemplateChoice(u"import.xml") {}
    const RFAttributeTable& attributes() const override;
    const RFExportTemplates& choices(const RFInstance&) const override;

    bool traces = false;
    std::u16string traceFile;
};
