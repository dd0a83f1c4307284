// Whatever comes as XML gives rows or none, by places and by a template.
#include "platform/files.h"
#include "rf/api/assembly.h"
#include "rf/engine/report/rowframe.h"
#include "rf/output/import/import.h"

#include <cstdlib>
#include <fstream>

// Writes the input to a temporary file and imports it twice, first without an import template and
// then with template t. Each pass compiles a new report, so rows from the first cannot be counted
// in the second.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const CVTempFile file;
    // The stream is a temporary that closes at the end of this statement, so the file is complete
    // before the import reads it.
    std::ofstream(file.path(), std::ios::binary).write(reinterpret_cast<const char*>(data), std::streamsize(size));
    std::u16string error, name = file.name();
    for (const std::u16string choice : {u"", u" import.xml(usetemplate=\"t\")"}) {
        const std::unique_ptr<RFInstance> instance = rfCompile(uR"(release 25; table(
            column=(type=long name=id dbname="id") column=(type=char(40) name=name dbname="name")
            column=(type=char(9) name=team dbname="team") column=(type=date name=day dbname="day"))
            export.xml(template=(name="t" xml="<data><data_row><team>team</team><data_group1 __cvband='detail' day='day'>
                <id>id</id></data_group1><name>name</name></data_row></data>")))" +
                                                                   choice,
                                                               error);
        instance->isQuiet = true;
        RFImportRequest request = {name.data(), RF_IMPORT_XML | RF_IMPORT_FILE, int32_t(size % 3)};
        const int result = rfImportFile(*instance->report, &request);
        // An import that is not rejected must report exactly the rows now in the report; a
        // negative result counts as none.
        if (result != RF_IMPORT_REJECTED && instance->report->RowCount() != std::max(result, 0))
            std::abort();
    }
    return 0;
}
