#include "runtime/text/scanner.h"
#include "tests/fuzz/text.h"

#include <cstdlib>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    std::u16string text = fuzzText(data, size);
    ShrTokenizer scanner(text);
    // Every request takes something, so a text has at most as many tokens as characters.
    for (size_t tokens = 0; scanner.peek() != ShrTokenClass::end; ++tokens) {
        if (tokens > text.size() || !scanner.next(scanner.peek()))
            std::abort();
        scanner.rest();
        scanner.following();
    }
    return 0;
}
