// Whatever comes as a file of rows: all readers take it or refuse it, and the rows that came can be saved again.
#include "rf/output/import/import.h"
#include "platform/files.h"
#include "rf/api/assembly.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/output/import/named/named_import.h"
#include "rf/output/saveas/facade.h"
#include "runtime/text/text.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>

// The length of the input chooses the options of the imports, so that the bytes themselves remain
// the file unchanged.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const CVTempFile file;
    // The temporary stream closes here, so the readers below find the whole file.
    std::ofstream(file.path(), std::ios::binary).write(reinterpret_cast<const char*>(data), std::streamsize(size));
    std::u16string error, name = file.name();
    const std::unique_ptr<RFInstance> instance = rfCompile(uR"(release 25; table(
        column=(type=long name=id dbname="id") column=(type=char(40) name=name dbname="name" values="One	1/None	null!/")
        column=(type=decimal(2) name=price dbname="price") column=(type=date name=day dbname="day")
        column=(type=datetime name=moment dbname="moment") column=(type=real name=share dbname="share")))",
                                                           error);
    instance->isQuiet = true;
    RFRowframe& report = *instance->report;
    // The report is not emptied between the formats. The rows are therefore counted before each
    // import: with 5 rows and a result of 3 there must be 8. A negative result is a refusal and is
    // not checked further.
    for (const int format : {RF_IMPORT_TABS, RF_IMPORT_CSV, RF_IMPORT_DBASE}) {
        RFImportRequest request = {name.data(), int16_t(format | RF_IMPORT_FILE), int32_t(size % 3)};
        const int before = report.RowCount(), result = rfImportFile(report, &request);
        if (result >= 0 && report.RowCount() != before + result)
            std::abort();
    }
    // The same bytes are offered under each ending. The copy is removed before the check, so an
    // abort leaves none behind and the next copy_file finds its name free.
    for (const char* ending : {".csv", ".txt", ".dbf", ".xml", ".json"}) {
        const std::string named = file.path() + std::string(ending);
        std::filesystem::copy_file(file.path(), named);
        const int before = report.RowCount(), result = rfImportByName(report, ShrFromUtf8(named), size % 2 == 0);
        std::filesystem::remove(named);
        if (result >= 0 && report.RowCount() != before + result)
            std::abort();
    }
    // A save must report as many rows as the report has, whatever the imports left in it.
    for (const int format : {RF_SAVE_CSV, RF_SAVE_DBASE3, RF_SAVE_SYLK})
        if (rfSaveReportAs(report, {u"/dev/null", format}) != report.RowCount())
            std::abort();
    return 0;
}
