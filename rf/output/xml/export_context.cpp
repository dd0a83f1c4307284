/*
 * Gathers what one XML export needs to know before anything is written. The constructor evaluates
 * the settings for the first row, looks up the chosen template by name and copies its parts; with
 * schema metadata it also reads the template's schema options. Without a usable template
 * hasTemplate stays false and the template's fields stay empty. The two functions at the end build
 * names from these settings, for elements and for the file beside the export.
 */
#include "rf/output/xml/export_context.h"

#include "rf/engine/definition/doubts.h"
#include "rf/engine/definition/output/output_settings.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/text/guess.h"
#include "runtime/text/text.h"
#include "runtime/xml/characters.h"
#include "runtime/xml/parser.h"

RFXMLExportContext::RFXMLExportContext(RFInstance& instance) : instance(instance) {
    // Looked up anew at each use, because an evaluation may call a function of the host that
    // changes the report; a reference kept across it could dangle.
    const auto settings = [&]() -> const RFXMLExport& { return *instance.report->output->xmlExport; };
    const auto isOn = [&](RFProperty property, bool otherwise) {
        return rfInstanceEvalInteger(instance, kFirstRow, property, otherwise) != 0;
    };
    headGroups = isOn(settings().headGroups, true);
    includesWhitespace = isOn(settings().includesWhitespace, false);
    expandsEmptyTags = isOn(settings().expandsEmptyTags, false);
    const RFProperty choice = settings().useTemplate;
    const std::u16string name(rfInstanceEvalStringProperty(instance, kFirstRow, choice));
    metadata = settings().metadata;
    savesMetadataApart = settings().savesMetadataApart != 0;

    const auto* chosen = static_cast<const RFXMLTemplate*>(rfFindTemplate(settings().templates, name));
    // An unknown name is reported with the nearest known ones to choose from, and the export goes
    // on as if no template were named.
    if (!name.empty() && !chosen) {
        ShrGuess guess(name);
        for (const auto& known : settings().templates)
            guess.consider(known->name);
        rfTellDoubt(instance, u"There is no XML template " + ShrNamed(name) + guess.endOfSentence());
    }
    // An import may have a template to itself.
    if (!choice && !settings().templates.empty() && !instance.report->output->xmlImport->useTemplate)
        rfTellDoubt(instance, u"No XML template is used. Write export.xml(useTemplate=" +
                                  ShrNamed(settings().templates.front()->name) + u" ...).");
    if (name.empty() || !chosen)
        return;
    hasTemplate = true;
    templateName = chosen->name;
    templateXml = chosen->xml;
    encoding = chosen->encoding;
    publicId = chosen->publicId;
    systemId = chosen->systemId;
    internalSubset = chosen->internalSubset;
    // hasSchema() looks at metadata, which must therefore be set by now.
    if (hasSchema())
        readSchemaOptions(chosen->options);
}

void RFXMLExportContext::readSchemaOptions(std::u16string_view options) {
    // Options that cannot be parsed are passed over, and the defaults stay.
    const ShrParsedXml parsed = ShrParseXml(options);
    if (!parsed)
        return;
    for (const ShrXmlNode& schema : parsed.document.root()->children) {
        if (schema.name != u"schema")
            continue;
        for (const ShrXmlNode& option : schema.children) {
            const std::u16string text(ShrTrim(option.text()));
            if (option.name == u"rootname")
                rootName = text.empty() ? u"table" : ShrXmlName(text);
            else if (option.name == u"prefix")
                prefix = text.empty() ? text : ShrXmlName(text);
            else if (option.name == u"uri")
                namespaceUri = text;
        }
    }
}

std::u16string RFXMLExportContext::qualified(std::u16string_view name) const {
    // With the prefix "p", "row" becomes "p:row", while "xsi:nil" has a prefix already and stays
    // as it is.
    return hasPrefix() && name.find(u':') == name.npos ? prefix + u':' + std::u16string(name) : std::u16string(name);
}

std::u16string rfXmlSchemaFileName(std::u16string_view file, RFXMLMetadata metadata) {
    // A dot counts only behind the last separator: "a.b.xml" gives "a.b.xsd", but "out.d/rows"
    // gives "out.d/rows.xsd".
    const size_t last = file.find_last_of(u"./\\");
    const std::u16string base(last != file.npos && file[last] == u'.' ? file.substr(0, last) : file);
    return base + (metadata == RFXMLMetadata::dtd ? u".dtd" : u".xsd");
}
