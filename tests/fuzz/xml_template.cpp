// Whatever a definition brings as its template: the export refuses it or writes well-formed XML, and the import takes
// or refuses that.
#include "platform/files.h"
#include "rf/api/assembly.h"
#include "rf/engine/definition/output/output_settings.h"
#include "rf/engine/report/rowframe.h"
#include "rf/output/import/import.h"
#include "rf/output/saveas/facade.h"
#include "runtime/text/text.h"
#include "runtime/xml/parser.h"

#include <cstdlib>

// Puts the input in place of the report's XML template, saves the report as XML and imports the
// file again. A save that returns 1 must have written XML that parses; other results are accepted
// as refusals.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    std::u16string error;
    const std::unique_ptr<RFInstance> instance = rfCompile(uR"(release 25; table(
        column=(type=long name=id dbname="id") column=(type=char(40) name=name dbname="name")
        column=(type=char(9) name=team dbname="team")) data(1, "]]> <&", "A", 2, null "A", 3, "c", "B",)
        group(level=1 by=("team")) text(band=header name=title text="Staff" x="0" y="0" width="9" height="9")
        export.xml(usetemplate="t" headgroups=")" + ShrIntegerText(size / 3 % 2) +
                                                               uR"(" template=(name="t" xml="<a/>"
            options="<o><schema><prefix>p</prefix><uri>urn:p</uri></schema></o>")) import.xml(usetemplate="t"))",
                                                           error);
    instance->isQuiet = true;
    RFRowframe& report = *instance->report;
    RFXMLExport& settings = *report.output->xmlExport;
    // Setting the template after compiling spares the input from being quoted inside the
    // definition.
    static_cast<RFXMLTemplate&>(*settings.templates[0]).xml = ShrFromUtf8({reinterpret_cast<const char*>(data), size});
    // Together with size / 3 % 2 for headgroups, this reaches all six combinations within six
    // consecutive lengths: 7 gives metadata 1 with headgroups 0, and 10 gives 1 with 1.
    settings.metadata = RFXMLMetadata(size % 3);
    report.Sort();

    const CVTempFile file;
    std::u16string name = file.name();
    if (rfSaveReportAs(report, {name, RF_SAVE_XML}) == 1 && !ShrParseXml(ShrXmlInput::ofBytes(*cvReadFile(name))))
        std::abort();
    // The import follows even a refused save, so it has to cope with whatever the file then holds.
    RFImportRequest request = {name.data(), RF_IMPORT_XML | RF_IMPORT_FILE};
    rfImportFile(report, &request);
    return 0;
}
