// Whatever comes in the place of a report file or a library, of either form.
#include "rf/storage/report_file.h"
#include "rf/api/assembly.h"
#include "rf/engine/report/rowframe.h"
#include "rf/storage/image/image.h"
#include "rf/storage/library.h"

// The results are not compared; it is enough that each step returns. The entry goods and the
// nested report kinds are looked up by fixed names, so a seed must contain these names to reach
// the code behind them.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const std::string_view file(reinterpret_cast<const char*>(data), size);
    const auto storage = ShrIsCompoundImage(file) ? ShrReadCompoundImage(file) : ShrReadPortableImage(file);
    if (!storage)
        return 0;
    if (const auto entry = rfLibraryFindEntry(*storage, u"goods"))
        rfImageLoadReport(rfExtensions(), entry->bytes, nullptr);
    if (const auto instance = rfKVRLoadReport(rfExtensions(), *storage, nullptr)) {
        // Set before the nested report, the data and the start of the report.
        instance->isQuiet = true;
        rfKVRLoadNestedObject(*instance, u"kinds");
        rfKVRLoadData(*storage, *instance, false);
        instance->report->InitRuntime();
        rfGetFullState(*instance);
    }
    return 0;
}
