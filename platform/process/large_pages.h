// Fresh memory costs a fault for each page that is touched. For a long block that is more than filling it does.
#pragma once

#include <cstddef>
#include <cstdint>

#include <sys/mman.h>
#include <unistd.h>

// Only advice. It covers every page that the block lies on: a mapping in one piece can still grow without a copy.
inline void cvPreferLargePages(const void* block, size_t bytes) {
    constexpr size_t kWorthWhile = size_t(4) << 20;
    if (bytes < kWorthWhile)
        return;
    const auto start = reinterpret_cast<uintptr_t>(block), before = start % uintptr_t(getpagesize());
    madvise(reinterpret_cast<void*>(start - before), before + bytes, MADV_HUGEPAGE);
}
