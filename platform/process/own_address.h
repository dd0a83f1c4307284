// Hosts know our objects by their addresses, and may come with that of one that has ended. If a later object could
// stand there, it would be taken for the old one.
#pragma once

#include <cstddef>

// Objects of such a type get addresses that no other of them had before.
struct CVOwnAddress {
    static void* operator new(size_t size);
    static void operator delete(void* object, size_t size);
};
