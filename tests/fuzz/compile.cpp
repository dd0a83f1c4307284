// Any text is a report or an error, and a report can be written and read again.
#include "rf/api/assembly.h"
#include "rf/engine/definition/writer.h"
#include "rf/engine/report/rowframe.h"
#include "tests/fuzz/text.h"

#include <cstdio>
#include <cstdlib>

namespace {

bool isStable(const std::u16string& written, std::u16string& error) {
    const auto again = rfCompile(written, error);
    return again && rfSyntaxOf(*again->report) == written;
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    std::u16string error;
    auto instance = rfCompile(fuzzText(data, size), error);
    if (!instance)
        return 0;
    std::u16string written = rfSyntaxOf(*instance->report);
    if (isStable(written, error))
        return 0;
    // An object of a grid that an expression places may come to stand over another column when the columns find their
    // places, and follows that one from then on.
    if (const auto arranged = rfIsGrid(instance->presentation) ? rfCompile(written, error) : nullptr;
        arranged && isStable(rfSyntaxOf(*arranged->report), error))
        return 0;
    std::fprintf(stderr, "%s\n%s\n", ShrToUtf8(error).c_str(), ShrToUtf8(written).c_str());
    std::abort();
}
