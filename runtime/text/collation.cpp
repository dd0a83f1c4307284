/*
 * Orders texts for a language through a table with one weight for each UTF-16 code unit, which the
 * constructor fills in passes that overwrite one another. compare and prefix both read it through
 * a Cursor, which skips what has no weight and spells a letter such as "æ" as two. compare settles
 * the full order, while prefix packs the beginning of a text into a number for a quick first
 * comparison, so both must rank letters alike. The functions at the end share one collation for
 * the language of the user.
 */
#include "runtime/text/collation.h"

#include "platform/locale.h"
#include "runtime/text/characters.h"
#include "runtime/text/text.h"
#include "runtime/text/unicode_data.h"

#include <algorithm>

namespace {

// Letters that people look up under two.
struct Expansion {
    // The small letter; setWeight adds the capital. The table takes its weight from parts[0], and
    // the Cursor supplies parts[1] afterwards.
    char16_t letter;
    char16_t parts[2];
};
constexpr Expansion kExpansions[] = {
    {u'ß', {u's', u's'}}, {u'æ', {u'a', u'e'}}, {u'œ', {u'o', u'e'}}, {u'þ', {u't', u'h'}}, {u'ĳ', {u'i', u'j'}},
};

// Letters with a place of their own in the alphabet: each stands behind the one before it, the first one behind a
// letter that every language has.
struct Alphabet {
    std::string_view language;
    // The first letter of a row keeps its weight, and the index of the others is their rank. In
    // "sšzž" even z leaves its usual place and comes behind š with rank 2.
    std::u16string_view rows[10];
};
constexpr Alphabet kAlphabets[] = {
    {"cs", {u"cč", u"rř", u"sš", u"zž"}},
    {"da", {u"zæøå"}},
    {"es", {u"nñ"}},
    {"et", {u"sšzž", u"wõäöü"}},
    {"fi", {u"zåäö"}},
    {"hr", {u"cčć", u"dđ", u"sš", u"zž"}},
    {"hu", {u"oö", u"uü"}},
    {"is", {u"aá", u"dð", u"eé", u"ií", u"oó", u"uú", u"yý", u"zþæö"}},
    {"lt", {u"cč", u"sš", u"zž"}},
    {"lv", {u"cč", u"gģ", u"kķ", u"lļ", u"nņ", u"sš", u"zž"}},
    {"nb", {u"zæøå"}},
    {"nn", {u"zæøå"}},
    {"no", {u"zæøå"}},
    {"pl", {u"aą", u"cć", u"eę", u"lł", u"nń", u"oó", u"sś", u"zźż"}},
    {"ro", {u"aăâ", u"iî", u"sș", u"tț"}},
    {"sk", {u"aä", u"cč", u"oô", u"sš", u"zž"}},
    {"sl", {u"cč", u"sš", u"zž"}},
    {"sr", {u"cčć", u"dđ", u"sš", u"zž"}},
    {"sv", {u"zåäö"}},
    {"tr", {u"cç", u"gğ", u"hı", u"oö", u"sş", u"uü"}},
};

bool isBetween(char16_t c, char16_t first, char16_t last) {
    return c >= first && c <= last;
}

bool isCombiningMark(char16_t c) {
    return isBetween(c, u'\u0300', u'\u036F');
}

template <typename T>
int order(const T& a, const T& b) {
    return a < b ? -1 : b < a;
}

} // namespace

struct ShrCollation::Weights {
    Weight of[0x10000];
};

// Walks over the weights of a text, skipping what does not count.
class ShrCollation::Cursor {
public:
    Cursor(const Weights& weights, std::u16string_view text) : m_weights(weights), m_text(text) {}

    // The next weight that counts; its primary is 0 at the end.
    Weight next() {
        // The second half goes through the table as a plain letter, so "æ" and "ae" have the same
        // primaries and differ by accent.
        if (m_pending != 0)
            return m_weights.of[std::exchange(m_pending, u'\0')];
        while (m_position < m_text.size()) {
            const Weight& weight = m_weights.of[m_text[m_position++]];
            if (weight.primary == 0)
                continue;
            // A letter with a rank has no accented form and is not expanded: "æ" is one letter in
            // "da" and two where no row names it.
            if (weight.accented != 0)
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

ShrCollation::ShrCollation(std::string_view language) : m_weights(std::make_unique<Weights>()) {
    // The counter is wider than char16_t, which would wrap to 0 after 0xFFFF and keep the loop
    // going. These are defaults, so the rows of the language must be applied last.
    for (uint32_t c = 0; c < 0x10000; ++c)
        m_weights->of[c] = weightOf(char16_t(c), char16_t(c));
    for (const ShrBaseLetter& letter : shrBaseLetters())
        m_weights->of[letter.letter] = weightOf(letter.letter, letter.base);
    for (const Expansion& expansion : kExpansions)
        setWeight(expansion.letter, expansion.parts[0]);
    for (const Alphabet& alphabet : kAlphabets)
        for (std::u16string_view row : alphabet.rows)
            for (size_t i = 1; i < row.size() && alphabet.language == language; ++i)
                setWeight(row[i], row[0], uint32_t(i));
}

// Stands here because the unique_ptr needs the complete Weights to delete it.
ShrCollation::~ShrCollation() = default;

void ShrCollation::setWeight(char16_t letter, char16_t base, uint32_t rank) {
    for (char16_t c : {letter, ShrUpper(letter)})
        m_weights->of[c] = weightOf(c, base, rank);
}

// Signs come before digits and digits before letters. A letter with a rank is one of its own, no accented one.
ShrCollation::Weight ShrCollation::weightOf(char16_t c, char16_t base, uint32_t rank) {
    if (isCombiningMark(c))
        return {};
    // The primary holds the group from bit 24, the small base letter from bit 8 and the rank in
    // the low byte: "ä" in "sv" gets 0x03007A02, behind z with 0x03007A00 and å with 0x03007A01.
    uint32_t group = ShrIsDigit(base) ? 2 : ShrIsAlphabetic(base) ? 3 : 1;
    char16_t small = ShrLower(c);
    return {group << 24 | uint32_t(ShrLower(base)) << 8 | rank, small == ShrLower(base) || rank > 0 ? u'\0' : small,
            small != c};
}

int ShrCollation::compare(std::u16string_view a, std::u16string_view b) const {
    // What both begin with decides nothing.
    size_t common = size_t(std::ranges::mismatch(a, b).in1 - a.begin());
    Cursor left(*m_weights, a.substr(common)), right(*m_weights, b.substr(common));
    // The first difference of either kind is kept back, because another letter further on
    // outweighs it: "éb" against "ec" notes an accent of 1, then b against c returns -1.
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
    // Texts that differ in ignored marks alone are told apart by their code units, so that 0 is
    // left for equal texts.
    return capitals != 0 ? capitals : order(a, b);
}

// Packs up to eight weights from the top byte down, without accents and capitals: "ab" and "Ab"
// both give 0x7072 followed by zeros.
uint64_t ShrCollation::prefix(std::u16string_view text) const {
    // A byte for each letter, in the order of the weights. Letters that share a byte with others come with the last
    // byte that counts.
    constexpr uint32_t kOtherSigns = 0x60, kDigits = 0x61, kLetters = 0x70, kOtherLetters = 0xFE;
    struct Rank {
        uint32_t byte;
        bool isShared;
    };
    auto rankOf = [](uint32_t primary) -> Rank {
        uint32_t group = primary >> 24, letter = primary >> 8 & 0xFFFF, place = primary & 0xFF;
        if (group == 2)
            return {kDigits + letter - u'0', false};
        // The odd byte is for letters ranked behind this one. In "sv" å, ä and ö share 0xA3, after
        // z with 0xA2; what follows them must not count while their own order is open.
        if (group == 3)
            return letter < 0x80 ? Rank{kLetters + 2 * (letter - u'a') + (place > 0), place > 0}
                                 : Rank{kOtherLetters, true};
        // The digits and letters between the signs leave no gaps.
        uint32_t sign = letter - (letter > u'9') * 10 - ((letter > u'Z') + (letter > u'z')) * 26;
        return letter < 0x80 ? Rank{sign, false} : Rank{kOtherSigns, true};
    };
    constexpr int kBytes = 8;
    Cursor cursor(*m_weights, text);
    uint64_t prefix = 0;
    for (int shift = 8 * (kBytes - 1); shift >= 0; shift -= 8) {
        uint32_t primary = cursor.next().primary;
        Rank rank = primary == 0 ? Rank{0, true} : rankOf(primary);
        prefix |= uint64_t(rank.byte) << shift;
        if (rank.isShared)
            break;
    }
    return prefix;
}

bool ShrIsAlphabetic(char16_t c) {
    if (c < 0x80)
        return isBetween(ShrLower(c), u'a', u'z');
    bool isSign = (c < 0xC0 && c != u'ª' && c != u'µ' && c != u'º') || c == u'×' || c == u'÷' ||
                  isBetween(c, u'\u2000', u'\u2BFF') || isBetween(c, u'\u3000', u'\u303F');
    return !isSign;
}

static const ShrCollation& userCollation() {
    // Built at the first call and then kept, so a later change of the user's language does not
    // reach it.
    static const ShrCollation collation(cvUserLanguage());
    return collation;
}

int ShrCompareLocale(std::u16string_view a, std::u16string_view b) {
    return userCollation().compare(a, b);
}

uint64_t ShrLocalePrefix(std::u16string_view text) {
    return userCollation().prefix(text);
}
