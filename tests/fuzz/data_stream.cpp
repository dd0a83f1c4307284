// Whatever comes in the place of saved rows or their original values: what was taken of it can be saved and read again.
#include "rf/storage/data_stream.h"
#include "rf/api/assembly.h"
#include "tests/rf/storage/definitions.h"

#include <cstdlib>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const std::string_view stream(reinterpret_cast<const char*>(data), size);
    std::u16string error;
    const auto instance = rfCompile(kGoods, error);
    for (bool hasStatus : {false, true})
        for (RFBufferKind kind : {RFBufferKind::primary, RFBufferKind::deleted})
            rfKVRReadRows(*instance, stream, {.kind = kind, .hasStatus = hasStatus});
    instance->columns->primary.NewRow();
    rfKVRReadOriginalValues(*instance, {.bytes = std::string(stream)}, RFBufferKind::primary);
    if (!rfKVRReadRows(*instance, *rfKVRWriteDataStream(*instance, {}), {}))
        std::abort();
    return 0;
}
