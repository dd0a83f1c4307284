// The output settings of a definition in an image. Passwords, restrictions and "expandemptytags" have no place.
#include "rf/engine/definition/output/output_settings.h"
#include "rf/engine/report/rowframe.h"
#include "rf/storage/image/places.h"

namespace {

// A part takes over the object of the record it is made from, so tying the record to the setting
// first lets the places look up their names in that setting.
void setting(RFImageRecord report, size_t offset, size_t size, RFOutputSetting& setting,
             const RFImageRecord::Places& places) {
    report.of(setting).part(offset, size, places);
}

void plainSetting(RFImageRecord report, size_t offset, size_t size, RFOutputSetting& kept, RFImageRecord::Names names) {
    setting(report, offset, size, kept, [&](RFImageRecord record) { record.expressions(0, names); });
}

void htmlGen(RFImageRecord record, RFHTMLGen& gen) {
    record.expressions(0, {u"generatejavascript", u"clientevents", u"clientvalidation", u"clientcomputedfields",
                           u"clientformatting", u"clientscriptable", u"firstonpage", u"pagesize"});
    rfImageHtmlLink(record.at(32), gen.selfLink);
    record.expressions(36, {u"encodeselflinkargs", u"objectname", u"browser", u"htmlversion", u"resourcebase",
                            u"commonjsfile", u"datejsfile", u"numberjsfile", u"stringjsfile", u"userjsfile",
                            u"netscapelayers", u"tabindexbase"});
    record.int16(84, gen.paging);
    record.expression(88, u"generateddrfframes");
}

template <typename Template>
void templates(RFImageRecord holder, RFTemplateExport& owner, size_t size, auto places) {
    holder.chain(0, {owner.templates.size(), [=](size_t) { return size; }}, [&](RFImageRecord record, size_t index) {
        // Loading makes one template for each stored record, and index is then the new one, so the
        // list must be empty at the start. newTemplate also has to give the type that the cast
        // below names.
        if (record.isLoading())
            owner.templates.push_back(owner.newTemplate());
        auto& one = static_cast<Template&>(*owner.templates[index]);
        // The first 8 bytes hold the references to the next and the previous template, and the
        // fields of each kind follow the two texts from 16 on.
        record.texts(8, one.name, one.comment);
        places(record, one);
    });
}

void xhtmlExport(RFImageRecord record, RFXHTMLExport& xhtml) {
    record.expression(8, xhtml.useTemplate, RFExprKind::text);
    templates<RFXHTMLTemplate>(record.at(12), xhtml, 20,
                               [](RFImageRecord stored, RFXHTMLTemplate& one) { stored.text(16, one.xhtml); });
}

// An unknown code becomes the first one, as in a statement.
void code(RFImageRecord record, int32_t& value, int32_t highest) {
    // Saving writes the value as it is. A loaded 9 for the paper size, whose highest code is 6,
    // becomes 0.
    record.int16(0, value);
    if (record.isLoading() && (value < 0 || value > highest))
        value = 0;
}

void pdfExport(RFImageRecord record, RFPDFExport& pdf) {
    constexpr size_t kOldSize = 56;
    record.int16(8, pdf.method);
    record.expression(12, pdf.customPostScript, RFExprKind::boolean);
    record.expression(16, pdf.printsXslFo, RFExprKind::boolean);
    code(record.at(20), pdf.paperSize, 6);
    code(record.at(22), pdf.orientation, 2);
    code(record.at(24), pdf.standard, 5);
    code(record.at(26), pdf.imageFormat, 2);
    record.int32(28, pdf.usesPrintSettings);
    // The old records end with the three texts at 44, 48 and 52, the others have them at 52, 56
    // and 60, so the wrong offset would read other fields. While saving, loadedSize is 0, which
    // gives 52, the place in a record of 64 bytes.
    record.texts(record.loadedSize() == kOldSize ? 44 : 52, pdf.subject, pdf.keywords, pdf.author);
    // Runs last, when all fields of the record are in.
    if (record.isLoading())
        pdf.settle();
}

// The settings for XML lead to those for PDF, and these to those for XHTML; each names the one before it.
void xmlExport(RFImageRecord record, RFOutputSettings& output) {
    RFXMLExport& xml = *output.xmlExport;
    record.expression(4, xml.useTemplate, RFExprKind::text);
    record.expression(8, xml.headGroups, RFExprKind::boolean);
    record.expression(12, xml.includesWhitespace, RFExprKind::boolean);
    record.int16s(16, xml.metadata, xml.savesMetadataApart);
    // Six texts from 16 on fill the 40 bytes of a template.
    templates<RFXMLTemplate>(record.at(20), xml, 40, [](RFImageRecord stored, RFXMLTemplate& one) {
        stored.texts(16, one.xml, one.encoding, one.publicId, one.systemId, one.internalSubset, one.options);
    });
    record.part(0, 64, [&](RFImageRecord pdf) {
        constexpr size_t kXhtmlSize = 16;
        // The size alone tells the two apart, so it has to be tested before any field is read.
        // Saving does not take this way, since loadedSize is then 0: it writes the PDF record each
        // time.
        if (pdf.loadedSize() == kXhtmlSize) // of a definition without settings for PDF
            return xhtmlExport(pdf, *output.xhtmlExport);
        pdf.derived(4, record.entry);
        pdfExport(pdf, *output.pdfExport);
        pdf.part(0, kXhtmlSize, [&](RFImageRecord xhtml) {
            xhtml.derived(4, pdf.entry);
            xhtmlExport(xhtml, *output.xhtmlExport);
        });
    });
}

} // namespace

// Needs a report whose settings objects already exist, also when loading: the places fill them but
// do not make them.
void rfImageWebSettings(RFImageRecord image, RFRowframe& report) {
    RFOutputSettings& output = *report.output;
    setting(image, 284, 28, *output.htmlTable, [&](RFImageRecord record) {
        record.expressions(0, {u"generatecss", u"nowrap", u"border", u"cellspacing", u"cellpadding"});
        record.text(20, output.htmlTable->styleSheet);
        record.expression(24, u"width");
    });
    setting(image, 288, 100, *output.htmlGen, [&](RFImageRecord record) { htmlGen(record, *output.htmlGen); });
    plainSetting(image, 292, 8, *output.xhtmlGen, {u"browser"});
    plainSetting(image, 296, 16, *output.cssGen, {u"resourcebase", u"publishpath", u"sessionspecific"});
    plainSetting(image, 300, 16, *output.xmlGen, {u"resourcebase", u"publishpath", u"inline"});
    plainSetting(image, 304, 12, *output.xsltGen, {u"resourcebase", u"publishpath"});
    plainSetting(image, 308, 12, *output.jsGen, {u"resourcebase", u"publishpath"});
}

void rfImageExportSettings(RFImageRecord image, RFRowframe& report) {
    RFOutputSettings& output = *report.output;
    image.part(312, 24, [&](RFImageRecord record) { xmlExport(record, output); });
    // The template is given as a property, so no object has to be tied to the record here.
    image.part(316, 8,
               [&](RFImageRecord record) { record.expression(4, output.xmlImport->useTemplate, RFExprKind::text); });
    image.text(320, output.xmlImport->traceFile);
}
