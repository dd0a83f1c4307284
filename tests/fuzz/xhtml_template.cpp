// Whatever a definition brings as its XHTML template, the page, its data and its style sheet are well-formed.
#include "platform/files.h"
#include "rf/api/assembly.h"
#include "rf/engine/definition/output/output_settings.h"
#include "rf/engine/report/rowframe.h"
#include "rf/output/xhtml/xhtml_pages.h"
#include "runtime/text/text.h"
#include "runtime/xml/parser.h"

#include <cstdlib>
#include <filesystem>

// Puts the input in place of a compiled report's XHTML template, then generates the page with
// asXml off and on, and parses both results and the XML files published beside them. The data is
// chosen to upset a writer that forgets to escape: "]]> {a} <&" holds the end of a CDATA section
// and markup characters, and the state "x" is not in its column's list.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const CVTempFile reserved;
    // The name is derived from a reserved temporary file, so parallel runs publish to different
    // folders.
    const std::u16string folder = reserved.name() + u"_files";
    std::u16string error, definition = uR"(release 25; header(height=80) detail(height=80) table(
        column=(type=char(20) name=name dbname="name") column=(type=char(1) name=paid dbname="paid")
        column=(type=char(1) name=size dbname="size" values="Small	S/Large	L/")
        column=(type=char(1) name=state dbname="state" values="Open	o/Done	d/"))
        data("]]> {a} <&", "Y", "S", "o", "", "N", "", "x")
        text(band=header name=title text="Staff" html.link="a?b" x="0" y="0" width="90" height="70")
        column(band=detail id=1 tabsequence=10 x="0" y="0" width="90" height="70")
        column(band=detail id=2 tabsequence=20 checkbox.text="" checkbox.on="Y" checkbox.off="N" x="100" y="0" width="90" height="70")
        column(band=detail id=3 tabsequence=30 radiobuttons.columns=1 x="200" y="0" width="90" height="70")
        column(band=detail id=4 tabsequence=40 ddlb.limit=0 x="300" y="0" width="90" height="70")
        export.xhtml(usetemplate="t" template=(name="t" xhtml="<a/>")))";
    for (const std::u16string kind : {u"css", u"js", u"xml", u"xslt"})
        definition += u" " + kind + u"gen(resourceBase=\"/\" publishPath=\"" + folder + u"\")";
    const std::unique_ptr<RFInstance> instance = rfCompile(rfExtensions(), definition, error);
    if (!instance)
        std::abort();
    instance->isDataStore = instance->isQuiet = true;
    RFRowframe& report = *instance->report;
    report.InitRuntime();
    // The template is replaced after compiling, so the input needs no escaping for the
    // definition's syntax and its bytes cannot spoil the rest of the report.
    static_cast<RFXHTMLTemplate&>(*report.output->xhtmlExport->templates[0]).xhtml =
        ShrFromUtf8({reinterpret_cast<const char*>(data), size});

    for (const bool asXml : {false, true})
        if (!ShrParseXml(rfGenerateXHTML(report, asXml).value()))
            std::abort();
    // The iterator throws if the folder does not exist, so a run that publishes nothing fails here
    // too. Style sheets and scripts are not XML and are passed over.
    for (const auto& file : std::filesystem::directory_iterator(ShrToUtf8(folder)))
        if (const std::filesystem::path ending = file.path().extension(); ending == ".xml" || ending == ".xsl")
            if (!ShrParseXml(ShrXmlInput::ofBytes(*cvReadFile(ShrFromUtf8(file.path().native())))))
                std::abort();
    std::filesystem::remove_all(ShrToUtf8(folder));
    return 0;
}
