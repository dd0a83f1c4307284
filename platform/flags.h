// Sets of named bits.
#pragma once

#include <initializer_list>
#include <type_traits>

// Keeps a set of enumerators in one word of the enum's underlying type: the constructors, set()
// and operator| merge bits into it, and the tests mask it. The enumerators must be masks
// themselves, so 1, 2 and 4, not 0, 1 and 2: has() of a zero enumerator is false for any set.
template <typename Bit>
class RFFlags {
public:
    using Word = std::underlying_type_t<Bit>;

    constexpr RFFlags() = default;
    constexpr RFFlags(Bit bit) : m_word(Word(bit)) {}
    constexpr RFFlags(std::initializer_list<Bit> bits) {
        for (Bit bit : bits)
            m_word |= Word(bit);
    }
    static constexpr RFFlags fromWord(Word word) {
        RFFlags flags;
        flags.m_word = word;
        return flags;
    }

    constexpr Word word() const { return m_word; }
    constexpr bool has(Bit bit) const { return (m_word & Word(bit)) != 0; }
    constexpr bool hasAny(RFFlags bits) const { return (m_word & bits.m_word) != 0; }
    constexpr void set(Bit bit, bool on = true) { m_word = on ? Word(m_word | Word(bit)) : Word(m_word & ~Word(bit)); }
    constexpr RFFlags operator|(RFFlags other) const { return fromWord(Word(m_word | other.m_word)); }
    constexpr bool operator==(const RFFlags&) const = default;

private:
    Word m_word = 0;
};
