// The input of a fuzz target as a row of choices.
#pragma once

#include <cstddef>
#include <cstdint>

class Choices {
public:
    Choices(const uint8_t* data, size_t size) : m_next(data), m_end(data + size) {}
    bool areLeft() const { return m_next != m_end; }
    size_t below(size_t limit) { return areLeft() ? *m_next++ % limit : 0; }
    template <typename Item, size_t Count>
    Item of(const Item (&items)[Count]) {
        return items[below(Count)];
    }

private:
    const uint8_t *m_next, *m_end;
};
