/*
 * Sorts texts and changes their case by the rules of a language, with ICU. A collation holds two
 * collators, one that sees accents and capitals and one that sees letters alone, and a table of
 * Latin characters from which prefix() builds short sort keys without asking ICU. The functions at
 * the end share one collation and one locale for the user's language, made at first use and kept
 * from then on.
 */
#include "runtime/text/language.h"

#include "platform/locale.h"
#include "runtime/text/text.h"

#include <unicode/ucol.h>
#include <unicode/uloc.h>
#include <unicode/uset.h>
#include <unicode/ustring.h>

#include <algorithm>

namespace {

// The name that ICU has for a language tag.
std::string localeOf(const std::string& language) {
    char name[ULOC_FULLNAME_CAPACITY] = "";
    UErrorCode status = U_ZERO_ERROR;
    uloc_forLanguageTag(language.c_str(), name, sizeof name, nullptr, &status);
    return U_SUCCESS(status) ? name : "";
}

const std::string& userLocale() {
    static const std::string locale = localeOf(cvUserLanguage());
    return locale;
}

int32_t lengthOf(std::u16string_view text) {
    return int32_t(text.size());
}

using ChangeCase = int32_t (*)(UChar*, int32_t, const UChar*, int32_t, const char*, UErrorCode*);

std::u16string inCase(std::u16string_view text, ChangeCase change, char16_t (*changeOne)(char16_t)) {
    std::u16string changed(text);
    UErrorCode status = U_ZERO_ERROR;
    const int32_t length =
        change(changed.data(), lengthOf(changed), text.data(), lengthOf(text), userLocale().c_str(), &status);
    // The result must be as long as the text, for callers put it in the same place or take its
    // first character. "straße" would need seven characters as "STRASSE", so each one is changed
    // alone instead and the length stays six.
    if (U_FAILURE(status) || length != lengthOf(text)) // "ß" has no capital letter of its own
        std::transform(text.begin(), text.end(), changed.begin(), changeOne);
    return changed;
}

} // namespace

struct ShrCollation::Collator {
    Collator(const std::string& locale, UCollationStrength strength) {
        UErrorCode status = U_ZERO_ERROR;
        collator = ucol_open(locale.c_str(), &status);
        if (U_SUCCESS(status))
            ucol_setStrength(collator, strength);
    }
    ~Collator() { ucol_close(collator); }
    Collator(const Collator&) = delete;

    // As much of the sort key as there is room for.
    template <size_t Size>
    size_t key(std::u16string_view text, uint8_t (&bytes)[Size]) const {
        // ICU returns the length of the whole key, even where it is greater than Size and the key
        // was cut.
        return size_t(ucol_getSortKey(collator, text.data(), lengthOf(text), bytes, Size));
    }

    UCollator* collator = nullptr;
};

ShrCollation::ShrCollation(const std::string& language)
    : m_whole(std::make_unique<Collator>(localeOf(language), UCOL_TERTIARY)),
      m_letters(std::make_unique<Collator>(localeOf(language), UCOL_PRIMARY)) {
    for (char16_t c = 1; c < m_known.size(); ++c) {
        uint8_t key[8];
        // Two bytes are one weight and the closing zero. Characters with longer weights, or with
        // none, keep 0, which sends prefix() to ICU.
        if (m_letters->key({&c, 1}, key) == 2) // and the end
            m_known[c].weight = key[0];
    }
    const std::unique_ptr<USet, void (*)(USet*)> joined(uset_openEmpty(), uset_close);
    UErrorCode status = U_ZERO_ERROR;
    ucol_getContractionsAndExpansions(m_whole->collator, joined.get(), nullptr, false, &status);
    for (int32_t item = 0; item < uset_getItemCount(joined.get()); ++item) {
        char16_t letters[32];
        UChar32 first, last;
        // The set holds ranges of characters, for which this returns 0, and texts that sort as one
        // letter. From a Czech "ch", "c" is marked as beginning and "h" as continuing.
        const int32_t length = uset_getItem(joined.get(), item, &first, &last, letters, std::size(letters), &status);
        if (length >= 2 && letters[0] < m_known.size())
            m_known[letters[0]].begins = true;
        if (length >= 2 && letters[1] < m_known.size())
            m_known[letters[1]].continues = true;
    }
}

ShrCollation::~ShrCollation() = default;

int ShrCollation::compare(std::u16string_view a, std::u16string_view b) const {
    const UCollationResult order = ucol_strcoll(m_whole->collator, a.data(), lengthOf(a), b.data(), lengthOf(b));
    // Texts that ICU takes for equal are put in order by their code units, so that 0 is left for
    // identical ones.
    return order != UCOL_EQUAL ? order : a < b ? -1 : a > b;
}

bool ShrCollation::haveSameLetters(std::u16string_view a, std::u16string_view b) const {
    return ucol_strcoll(m_letters->collator, a.data(), lengthOf(a), b.data(), lengthOf(b)) == UCOL_EQUAL;
}

const ShrCollation::Letter& ShrCollation::letter(char16_t c) const {
    // With weight 0 a character outside the table makes prefix() ask ICU, and as it may continue a
    // letter, one before it that begins such a letter does so too.
    static constexpr Letter kUnknown = {0, true, true};
    return c < m_known.size() ? m_known[c] : kUnknown;
}

// The first bytes of the sort key of the letters. Those of plain Latin texts are quickly put together.
uint64_t ShrCollation::prefix(std::u16string_view text) const {
    constexpr size_t kBytes = sizeof(uint64_t);
    uint8_t key[kBytes] = {};
    for (size_t i = 0; i < kBytes && i < text.size(); ++i) {
        const Letter& here = letter(text[i]);
        key[i] = here.weight;
        // The eighth character also looks at the ninth, since joining the two could change the
        // last byte. One doubtful pair is enough to give up the bytes put together so far.
        if (here.weight == 0 || (i + 1 < text.size() && here.begins && letter(text[i + 1]).continues)) {
            // ICU may write fewer than eight bytes, and none of the table's may stay behind them.
            std::ranges::fill(key, uint8_t(0));
            m_letters->key(text, key);
            break;
        }
    }
    // The first byte becomes the highest, so that numbers compare as the keys do. Short texts end
    // in zeros and come before longer ones that begin alike.
    uint64_t prefix = 0;
    for (const uint8_t byte : key)
        prefix = prefix << 8 | byte;
    return prefix;
}

static const ShrCollation& userCollation() {
    static const ShrCollation collation(cvUserLanguage());
    return collation;
}

int ShrCompareLocale(std::u16string_view a, std::u16string_view b) {
    return userCollation().compare(a, b);
}

// Goes with ShrCompareLocale, which has to decide where two prefixes are equal.
uint64_t ShrLocalePrefix(std::u16string_view text) {
    return userCollation().prefix(text);
}

std::u16string ShrUpperLocale(std::u16string_view text) {
    return inCase(text, u_strToUpper, ShrUpper);
}

std::u16string ShrLowerLocale(std::u16string_view text) {
    return inCase(text, u_strToLower, ShrLower);
}

char16_t ShrUpperLocale(char16_t c) {
    // The index is valid because inCase keeps the length: one character in, one out.
    return ShrUpperLocale(std::u16string_view(&c, 1))[0];
}

char16_t ShrLowerLocale(char16_t c) {
    return ShrLowerLocale(std::u16string_view(&c, 1))[0];
}
