// Whatever comes in the place of a compiled image, as from a library: it is refused, or gives a report that starts.
#include "rf/storage/image/image.h"
#include "rf/api/assembly.h"
#include "rf/engine/definition/writer.h"
#include "rf/engine/report/rowframe.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const auto instance = rfImageLoadReport(rfExtensions(), {reinterpret_cast<const char*>(data), size}, nullptr);
    if (!instance)
        return 0;
    instance->isQuiet = true;
    rfSyntaxOf(*instance->report);
    rfImageSaveReport(*instance);
    instance->report->InitRuntime();
    return 0;
}
