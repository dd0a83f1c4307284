// Whatever a program puts on the clipboard as a page is a table with equal lines, or none.
#include "runtime/xml/html_table.h"
#include "tests/fuzz/text.h"

#include <cstdlib>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const auto table = ShrReadHtmlTable(fuzzText(data, size));
    for (const auto& line : table.value_or(ShrHtmlTable()))
        if (line.empty() || line.size() != table->front().size())
            std::abort();
    return 0;
}
