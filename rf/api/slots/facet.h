// One interface of an object: what a host holds, and the way back from it.
#pragma once

#include "runtime/live.h"

template <typename Interface, typename Object>
struct RFFacet : Interface {
    RFFacet(Object* object, decltype(Interface::slots) table) : Interface{table}, object(object) {}
    static Object* find(const void* address) {
        const RFFacet* facet = ShrLive<RFFacet>::find(address);
        return facet ? facet->object : nullptr;
    }

    Object* const object;
    ShrLive<RFFacet> live{this};
};
