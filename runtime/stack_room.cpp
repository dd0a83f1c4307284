/*
 * Asks the system once per thread where its stack lies, then measures how far the current frame
 * stands above the lowest address.
 */
#include "runtime/stack_room.h"

#include <cstdint>
#include <pthread.h>

namespace {

struct Stack {
    Stack() {
        pthread_attr_t attributes;
        if (pthread_getattr_np(pthread_self(), &attributes) != 0)
            return;
        void* start = nullptr;
        if (pthread_attr_getstack(&attributes, &start, &size) == 0)
            lowest = reinterpret_cast<uintptr_t>(start);
        pthread_attr_destroy(&attributes);
    }
    uintptr_t lowest = 0;
    size_t size = 0;
};

} // namespace

size_t ShrStackRoom() {
    thread_local const Stack stack;
    const size_t room = reinterpret_cast<uintptr_t>(__builtin_frame_address(0)) - stack.lowest;
    // A frame below `lowest` wraps round to a huge number, so this one comparison refuses both
    // sides; an unknown stack has size 0 and gives 0.
    return room < stack.size ? room : 0; // else the host runs on a stack of its own making
}
