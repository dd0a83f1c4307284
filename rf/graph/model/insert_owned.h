// Puts an object into a long list of owned ones. The pointers behind it move as one block of memory: vector::insert
// moves them one by one, and asks each place what it owned, which takes several times as long.
#pragma once

#include <cstring>
#include <memory>
#include <new>
#include <vector>

template <typename Element>
void zivInsertOwned(std::vector<std::unique_ptr<Element>>& list, size_t index, std::unique_ptr<Element> added) {
    using Owner = std::unique_ptr<Element>;
    static_assert(sizeof(Owner) == sizeof(Element*));
    const size_t behind = list.size() - index;
    list.emplace_back();
    Owner* const place = list.data() + index;
    std::memmove(static_cast<void*>(place + 1), static_cast<const void*>(place), behind * sizeof(Owner));
    new (place) Owner(std::move(added)); // what stood here has moved
}
