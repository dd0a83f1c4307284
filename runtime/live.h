// Hosts hand back addresses that may be dead, or were never ours. A type that they hold has a member of this kind, and
// whoever gets such an address asks here before touching it.
#pragma once

#include <mutex>
#include <unordered_set>

template <typename Object>
class ShrLive {
public:
    explicit ShrLive(Object* object) : m_object(object) {
        const std::lock_guard lock(all().mutex);
        all().objects.insert(object);
    }
    ~ShrLive() {
        const std::lock_guard lock(all().mutex);
        all().objects.erase(m_object);
    }
    ShrLive(const ShrLive&) = delete;

    // Null unless an object of the type lives there.
    static Object* find(const void* address) {
        const std::lock_guard lock(all().mutex);
        return all().objects.contains(address) ? static_cast<Object*>(const_cast<void*>(address)) : nullptr;
    }

private:
    struct All {
        std::mutex mutex;
        std::unordered_set<const void*> objects;
    };
    static All& all() {
        static All& theAll = *new All; // objects may outlive the end of the program
        return theAll;
    }

    const Object* m_object;
};
