// All output settings of a report. There is one of each, whether the definition mentions it or not.
#pragma once

#include "rf/engine/definition/output/html_gen.h"
#include "rf/engine/definition/output/pdf_export.h"
#include "rf/engine/definition/output/templates.h"
#include "rf/engine/definition/output/web_files.h"

// Every pointer starts filled and is dereferenced without a check, so none may be set to null.
// Reading a statement can replace an object, so a reference to one should not be kept across that.
struct RFOutputSettings {
    std::unique_ptr<RFHTMLTable> htmlTable = std::make_unique<RFHTMLTable>();
    std::unique_ptr<RFHTMLGen> htmlGen = std::make_unique<RFHTMLGen>();
    std::unique_ptr<RFXHTMLGen> xhtmlGen = std::make_unique<RFXHTMLGen>();
    std::unique_ptr<RFCSSGen> cssGen = std::make_unique<RFCSSGen>();
    std::unique_ptr<RFXMLGen> xmlGen = std::make_unique<RFXMLGen>();
    std::unique_ptr<RFXSLTGen> xsltGen = std::make_unique<RFXSLTGen>();
    std::unique_ptr<RFJSGen> jsGen = std::make_unique<RFJSGen>();
    std::unique_ptr<RFXMLExport> xmlExport = std::make_unique<RFXMLExport>();
    std::unique_ptr<RFXMLImport> xmlImport = std::make_unique<RFXMLImport>();
    std::unique_ptr<RFPDFExport> pdfExport = std::make_unique<RFPDFExport>();
    std::unique_ptr<RFXHTMLExport> xhtmlExport = std::make_unique<RFXHTMLExport>();

    // In the order in which a definition is written.
    void forEach(const std::function<void(RFOutputSetting&)>& visit) const;
};

// Reads the statement of the setting: rfSyntaxParseOutput<&RFOutputSettings::cssGen>.
template <auto Setting>
bool rfSyntaxParseOutput(RFCompileContext&);

bool rfSyntaxParseOutputInto(RFCompileContext&, RFOutputSetting& fresh);
// Needs an instance that already has a report with its output settings.
RFOutputSettings& rfOutputSettings(RFCompileContext&);

// Reads into a new object, so a statement that fails halfway leaves the kept setting as it was.
template <auto Setting>
bool rfSyntaxParseOutput(RFCompileContext& context) {
    // A reference to the pointer itself, so that the move below changes the report.
    auto& kept = rfOutputSettings(context).*Setting;
    auto fresh = std::make_unique<std::remove_reference_t<decltype(*kept)>>();
    if (!rfSyntaxParseOutputInto(context, *fresh))
        return false;
    // Applies only to classes that have keepTextsOf, and must precede the move, which destroys the
    // old object.
    if constexpr (requires { fresh->keepTextsOf(*kept); })
        fresh->keepTextsOf(*kept);
    // By default the first statement wins: a second "htmlgen" is read, and can fail, but its
    // values are dropped. A class whose lastStatementCounts is true takes the later one.
    if (!kept->isGiven || kept->lastStatementCounts())
        kept = std::move(fresh);
    return true;
}
