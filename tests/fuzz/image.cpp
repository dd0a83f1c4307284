// Whatever comes in the place of a compiled image, as from a library: it is refused, or gives a report that starts.
#include "rf/storage/image/image.h"
#include "rf/api/assembly.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/definition/writer.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const auto report = rfImageLoadReport(rfExtensions(), {reinterpret_cast<const char*>(data), size}, nullptr);
    if (!report)
        return 0;
    report->isQuiet = true;
    rfSyntaxOf(*report->rowframe);
    rfImageSaveReport(*report);
    report->rowframe->InitRuntime();
    return 0;
}
