#include "platform/process/own_address.h"

#include <mutex>
#include <new>
#include <sys/mman.h>
#include <unistd.h>

namespace {

// Addresses cost nothing, only the memory behind them does. Each object has pages of its own, which go back when it
// ends.
class Addresses {
public:
    void* take(size_t size) {
        const std::lock_guard lock(m_mutex);
        if (m_left < size && !reserve())
            return nullptr;
        m_left -= size;
        return m_next + m_left;
    }

private:
    bool reserve() {
        constexpr size_t kStretch = size_t(4) << 30; // for a million objects
        void* const found =
            mmap(nullptr, kStretch, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
        if (found == MAP_FAILED)
            return false;
        madvise(found, kStretch, MADV_NOHUGEPAGE);
        m_next = static_cast<std::byte*>(found);
        m_left = kStretch;
        return true;
    }

    std::mutex m_mutex;
    std::byte* m_next = nullptr;
    size_t m_left = 0;
};

Addresses& addresses() {
    static Addresses& theAddresses = *new Addresses; // objects may outlive the end of the program
    return theAddresses;
}

size_t inPages(size_t size) {
    static const auto page = size_t(sysconf(_SC_PAGESIZE));
    return (size + page - 1) / page * page;
}

// The sanitizer has a watch of its own on what has ended.
#if defined(__SANITIZE_ADDRESS__)
constexpr bool kIsWatched = true;
#elif defined(__has_feature)
constexpr bool kIsWatched = __has_feature(address_sanitizer);
#else
constexpr bool kIsWatched = false;
#endif

// A process may be allowed few addresses.
bool hasPlenty() {
    static const bool isSo = !kIsWatched && addresses().take(inPages(1)) != nullptr;
    return isSo;
}

} // namespace

void* CVOwnAddress::operator new(size_t size) {
    void* const object = hasPlenty() ? addresses().take(inPages(size)) : ::operator new(size);
    return object ? object : throw std::bad_alloc();
}

void CVOwnAddress::operator delete(void* object, size_t size) {
    if (!hasPlenty())
        return ::operator delete(object);
    madvise(object, inPages(size), MADV_DONTNEED);
}
