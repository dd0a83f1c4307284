// Any text is a report or an error, and a report can be written and read again.
#include "rf/api/assembly.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/definition/writer.h"
#include "tests/fuzz/text.h"

#include <cstdio>
#include <cstdlib>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    std::u16string error;
    auto instance = rfCompile(fuzzText(data, size), error);
    if (!instance)
        return 0;
    std::u16string written = rfSyntaxOf(*instance->rowframe);
    auto again = rfCompile(written, error);
    if (again && rfSyntaxOf(*again->rowframe) == written)
        return 0;
    std::fprintf(stderr, "%s\n%s\n", ShrToUtf8(error).c_str(), ShrToUtf8(written).c_str());
    std::abort();
}
