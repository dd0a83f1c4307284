/*
 * Finds a host's handles again in the live report, and copies texts and lists into memory that
 * lasts as long as the RFInfoState.
 */
#include "rf/api/design/info_context.h"

#include "rf/engine/expr/context.h"

RFGob* RFInfoState::findObject(const void* handle) const {
    RFGob* found = nullptr;
    // Only addresses are compared, so a stale handle is not dereferenced and finds nothing.
    instance.report->forEachObject([&](RFGob& object) { found = &object == handle ? &object : found; });
    return found;
}

RFBand* RFInfoState::currentBand() const {
    RFBand* found = nullptr;
    if (region < regions.size())
        instance.report->forEachBand([&](RFBand& band) { found = &band == regions[region].band ? &band : found; });
    return found;
}

void* RFInfoState::allocate(size_t size) {
    // An empty request still takes one byte, but only size bytes are zeroed.
    return std::memset(m_memory.allocate(std::max<size_t>(size, 1)), 0, size);
}

const char16_t* RFInfoState::keepAlways(std::u16string_view text) {
    auto* copy = static_cast<char16_t*>(allocate((text.size() + 1) * sizeof(char16_t)));
    text.copy(copy, text.size());
    // The terminator is already there, because one more zeroed unit was allocated than copied.
    return copy;
}

const char16_t* RFInfoState::keep(std::u16string_view text) {
    return text.empty() ? nullptr : keepAlways(text);
}

const void* RFInfoState::keepSort(std::u16string_view keys) {
    std::u16string ignored;
    std::vector<RFSortKeyInfo> entries;
    for (const RFSortKey& key : rfExprParseSortList(*instance.names, keys, true, ignored))
        entries.push_back({keepAlways(key.key->source), uint8_t(key.isDescending ? 'd' : 'a')});
    return keepCounted(entries);
}
