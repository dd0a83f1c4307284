// What programs do first that open documents of anybody's making for the engine (platform/process/guarded_program.h).
#pragma once

#include <sys/resource.h>
#include <unistd.h>

#include <cstddef>

inline void limitThisProcess() {
    constexpr rlim_t kSeconds = 10;
    const auto limit = [](auto resource, rlim_t most) {
        const rlimit both{most, most};
        return setrlimit(resource, &both) == 0;
    };
    bool isLimited = limit(RLIMIT_CPU, kSeconds) && limit(RLIMIT_CORE, 0);
#ifndef ROWFRAME_SANITIZE // which maps far more than it uses
    constexpr rlim_t kMemory = rlim_t(1) << 30;
    isLimited = isLimited && limit(RLIMIT_AS, kMemory);
#endif
    if (!isLimited)
        _exit(1);
}

inline bool writeAnswer(const void* bytes, size_t size) {
    for (auto* at = static_cast<const char*>(bytes); size > 0;) {
        const ssize_t count = write(STDOUT_FILENO, at, size);
        if (count <= 0)
            return false;
        at += count;
        size -= size_t(count);
    }
    return true;
}
