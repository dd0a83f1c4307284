#include "runtime/text/number_input.h"
#include "tests/fuzz/text.h"

#include <cstdlib>

// What is read from a typed text must read back the same from its plain form.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const ShrRegion region;
    std::u16string typed = fuzzText(data, size);
    for (int type = 0; type <= int(RFValueType::unsignedLong); ++type) {
        auto value = ShrParseValue(typed, RFValueType(type), region);
        if (!value || value->isNull())
            continue;
        auto again = RFValue::parse(value->view().asText(), RFValueType(type));
        if (!again || rfCompareValues(*value, *again) != 0)
            std::abort();
    }
    return 0;
}
