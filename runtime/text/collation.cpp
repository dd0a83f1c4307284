// The order in which people expect to find names: letters by their base letter first ("Zoe" after "zoë" only because
// of the accent), then accents, then small before capital letters.
#include "runtime/text/text.h"
#include "runtime/text/unicode_data.h"

#include <algorithm>
#include <memory>

namespace {

struct Weight {
    uint32_t primary = 0; // 0: ignored, like an accent that stands alone
    char16_t accented = 0;
    bool isCapital = false;
};

// Letters that people look up under two.
struct Expansion {
    char16_t letter;
    char16_t parts[2];
};
constexpr Expansion kExpansions[] = {
    {u'ß', {u's', u's'}}, {u'æ', {u'a', u'e'}}, {u'œ', {u'o', u'e'}}, {u'þ', {u't', u'h'}}, {u'ĳ', {u'i', u'j'}},
};

bool isBetween(char16_t c, char16_t first, char16_t last) {
    return c >= first && c <= last;
}

bool isCombiningMark(char16_t c) {
    return isBetween(c, u'\u0300', u'\u036F');
}

bool isDigit(char16_t c) {
    return isBetween(c, u'0', u'9');
}

bool isLetter(char16_t c) {
    if (c < 0x80)
        return isBetween(ShrLower(c), u'a', u'z');
    bool isSign = (c < 0xC0 && c != u'ª' && c != u'µ' && c != u'º') || c == u'×' || c == u'÷' ||
                  isBetween(c, u'\u2000', u'\u2BFF') || isBetween(c, u'\u3000', u'\u303F');
    return !isSign;
}

class Weights {
public:
    Weights() {
        for (uint32_t c = 0; c < 0x10000; ++c)
            m_weights[c] = weightOf(char16_t(c), char16_t(c));
        for (const ShrBaseLetter& letter : shrBaseLetters())
            m_weights[letter.letter] = weightOf(letter.letter, letter.base);
        for (const Expansion& expansion : kExpansions) {
            m_weights[expansion.letter] = weightOf(expansion.letter, expansion.parts[0]);
            m_weights[ShrUpper(expansion.letter)] = weightOf(ShrUpper(expansion.letter), expansion.parts[0]);
        }
    }
    const Weight& operator[](char16_t c) const { return m_weights[c]; }

private:
    // Signs come before digits and digits before letters.
    static Weight weightOf(char16_t c, char16_t base) {
        if (isCombiningMark(c))
            return {0, c, false};
        uint32_t group = isDigit(base) ? 2 : isLetter(base) ? 3 : 1;
        char16_t small = ShrLower(c);
        return {group << 16 | ShrLower(base), small == ShrLower(base) ? u'\0' : small, small != c};
    }

    Weight m_weights[0x10000];
};

const Weights& weights() {
    static const auto table = std::make_unique<Weights>();
    return *table;
}

// Walks over the weights of a text, skipping what does not count.
class Cursor {
public:
    Cursor(const Weights& weights, std::u16string_view text) : m_weights(weights), m_text(text) {}

    // The next weight that counts; its primary is 0 at the end.
    Weight next() {
        if (m_pending) {
            char16_t letter = std::exchange(m_pending, u'\0');
            return m_weights[letter];
        }
        while (m_position < m_text.size()) {
            char16_t c = m_text[m_position++];
            const Weight& weight = m_weights[c];
            if (weight.primary == 0)
                continue;
            if (weight.accented)
                m_pending = secondPartOf(weight.accented);
            return weight;
        }
        return {};
    }

private:
    static char16_t secondPartOf(char16_t smallLetter) {
        for (const Expansion& expansion : kExpansions)
            if (expansion.letter == smallLetter)
                return expansion.parts[1];
        return u'\0';
    }

    const Weights& m_weights;
    std::u16string_view m_text;
    size_t m_position = 0;
    char16_t m_pending = u'\0';
};

template <typename T>
int order(const T& a, const T& b) {
    return a < b ? -1 : b < a;
}

} // namespace

int ShrCompareLocale(std::u16string_view a, std::u16string_view b) {
    const Weights& table = weights();
    Cursor left(table, a), right(table, b);
    int accents = 0, capitals = 0;
    for (;;) {
        Weight x = left.next(), y = right.next();
        if (x.primary != y.primary)
            return order(x.primary, y.primary);
        if (x.primary == 0)
            break;
        if (accents == 0)
            accents = order(x.accented, y.accented);
        if (capitals == 0)
            capitals = order(x.isCapital, y.isCapital);
    }
    if (accents != 0)
        return accents;
    return capitals != 0 ? capitals : order(a, b);
}
