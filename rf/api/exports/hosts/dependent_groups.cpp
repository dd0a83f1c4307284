// Exported functions: the groups that the last definition depends on.
#include "rf/api/design/dependent_groups.h"

#include "include/rowframe/design.h"
#include "platform/files.h"
#include "rf/api/slots/slot.h"
#include "rf/engine/expr/called_groups.h"
#include "rf/storage/library.h"

#include <atomic>
#include <bit>
#include <cstdlib>
#include <cstring>
#include <mutex>

namespace {

std::atomic<bool> isCollecting = false;
std::mutex mutex;

std::vector<std::u16string> exchangeGroups(std::vector<std::u16string> next) {
    static std::vector<std::u16string> groups;
    const std::lock_guard lock(mutex);
    return std::exchange(groups, std::move(next));
}

// clang-format off
namespace ProtoStreamAllocatorImpl {
void* Allocate(uint32_t size) { return std::malloc(size); }
void* Reallocate(void* block, uint32_t size) { return std::realloc(block, size); }
int32_t Free(void* block) { return std::free(block), 0; }
int32_t Release() { return 0; } // there is one for all lists
} // namespace ProtoStreamAllocatorImpl
// clang-format on

constexpr IProtoStreamAllocatorSlots kAllocatorSlots = {
#define RF_BODIES ProtoStreamAllocatorImpl
#define RF_SLOTS "include/rowframe/slots/IProtoStreamAllocator.inc"
#include "rf/api/slots/table.inc"
};
IProtoStreamAllocator allocator = {&kAllocatorSlots};

void append(RFDependentGroups& list, const std::u16string& name) {
    auto* node = static_cast<uint64_t*>(std::calloc(1, 2 * name.size() + 12));
    if (!node)
        return;
    *node = RF_NO_NODE;
    std::memcpy(node + 1, name.data(), 2 * name.size());
    if (list.count++ == 0)
        list.first = std::bit_cast<uint64_t>(node);
    else
        *std::bit_cast<uint64_t*>(+list.last) = std::bit_cast<uint64_t>(node);
    list.last = std::bit_cast<uint64_t>(node);
}

std::string jsonList(const std::vector<std::u16string>& names) {
    std::string json;
    for (const std::u16string& name : names) {
        json += json.empty() ? "[\"" : ",\"";
        for (const char16_t unit : name) {
            char escaped[8];
            const bool isPlain = unit >= u' ' && unit < 0x7F && unit != u'"' && unit != u'\\';
            json.append(escaped,
                        size_t(std::snprintf(escaped, sizeof(escaped), isPlain ? "%c" : "\\u%04x", unsigned(unit))));
        }
        json += '"';
    }
    return json + "]\n";
}

} // namespace

void rfCollectDependentGroups(RFInstance* instance) {
    std::vector<std::u16string> groups;
    if (const auto* called = instance ? instance->states.find<RFCalledGroups>() : nullptr)
        groups = called->names;
    if (isCollecting && (!instance || instance->host))
        exchangeGroups(std::move(groups));
}

void rfSetNewSolution(int32_t isOn) {
    const RFExportedCall call;
    isCollecting = uint8_t(isOn) != 0;
}

RFDependentGroups* rfGetDependentGroups() {
    const RFExportedCall call;
    auto* list = static_cast<RFDependentGroups*>(std::malloc(sizeof(RFDependentGroups)));
    if (!list)
        return nullptr;
    *list = {0, &allocator, RF_NO_NODE, RF_NO_NODE};
    for (const std::u16string& name : exchangeGroups({}))
        append(*list, name);
    return list;
}

int32_t rfUpdateDependentGroups(const char16_t* file) {
    const auto write = [&] {
        const std::vector<std::u16string> names = exchangeGroups({});
        const std::string json = jsonList(names);
        return names.empty() || (file && cvReplaceFile(file, std::as_bytes(std::span(json))));
    };
    return rfCaught<int32_t>(write) == 1;
}

uint32_t rfGetLastCompiledRfEntryInfo(uint64_t* position, int32_t* length, uint32_t* time) {
    const RFExportedCall call;
    const RFWrittenEntry entry = rfLastWrittenEntry();
    rfPut(position, 0); // entries are streams: they have no place of their own in the file
    rfPut(length, entry.length);
    rfPut(time, entry.time);
    return entry.time;
}
