// The library's side of an RFInfoContext: the regions in the order in which they are shown, and the memory of all that
// the host's records point to.
#pragma once

#include "include/rowframe/design.h"
#include "rf/api/entry.h"
#include "rf/engine/report/above/derivation.h"
#include "runtime/live.h"

#include <cstring>
#include <memory_resource>

class RFInfoState {
public:
    // A dynamic crosstab shows copies that are made for its data. Design records describe the templates instead.
    explicit RFInfoState(RFInstance& shown)
        : instance(rfDesignCopyOf(shown) ? *rfDesignCopyOf(shown) : shown), report(*shown.report), m_shown(shown),
          m_design(instance) {}
    bool isAlive() const { return m_shown.get() && m_design.get(); }

    // Handles of hosts. Null when the report has no such object or band any more.
    RFGob* findObject(const void* handle) const;
    RFBand* currentBand() const;

    // Copies that live as long as the context. Null for an empty text, a missing property and an empty list.
    const char16_t* keep(std::u16string_view text);
    const char16_t* keep(const RFProperty& property) { return property ? keepAlways(property->source) : nullptr; }
    const char16_t* keepAlways(std::u16string_view text);
    void* allocate(size_t size); // zeros
    template <typename Record>
    Record& make(size_t bytesBehind = 0) {
        return *new (allocate(sizeof(Record) + bytesBehind)) Record();
    }
    // A 16-bit count, and the entries from an offset on.
    template <typename Entry>
    const void* keepCounted(const std::vector<Entry>& entries, size_t offset = sizeof(int16_t)) {
        if (entries.empty())
            return nullptr;
        auto* block = static_cast<std::byte*>(allocate(offset + entries.size() * sizeof(Entry)));
        new (block) int16_t(int16_t(entries.size()));
        std::memcpy(block + offset, entries.data(), entries.size() * sizeof(Entry));
        return block;
    }
    const void* keepSort(std::u16string_view keys);

    struct Region {
        const RFBand* band;
        RFRegionInfo record;
    };
    RFInstance& instance;
    RFRowframe& report; // gives the settings and the select
    std::vector<Region> regions;
    size_t region = SIZE_MAX; // the last one that was returned

private:
    const RFInstanceRef m_shown, m_design;
    std::pmr::monotonic_buffer_resource m_memory;
    ShrLive<RFInfoState> m_live{this};
};

// Runs the operation when the context is open and its report alive. Gives its answer, or else zero.
template <typename Operation>
auto rfWithInfo(RFInfoContext* context, Operation operation) noexcept {
    using Result = std::invoke_result_t<Operation, RFInfoState&>;
    try {
        const RFExportedCall call;
        RFInfoState* state = context ? ShrLive<RFInfoState>::find(context->allocations) : nullptr;
        if (state && state->isAlive())
            return operation(*state);
        ShrFail(u"There is no open context, or its report is gone.");
    } catch (...) {
        rfNoteException();
    }
    return Result();
}
