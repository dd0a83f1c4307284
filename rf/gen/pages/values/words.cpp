/*
 * Guesses from the words in a column's name whether its numbers are keys or amounts. wordsOf
 * brings a name into lower-case words without accents, with a blank before, between and after
 * them, and both questions are answered from that form. An amount word counts only if the name
 * does not end like a key.
 */
#include "rf/gen/pages/values/words.h"

#include "runtime/database/describe/describe.h"
#include "runtime/text/text.h"

#include <unicode/unorm2.h>

#include <algorithm>
#include <span>

namespace {

// An asterisk stands for any letters. People read names in many languages, and call most amounts by one of these words.
// There is no list of what does not add up, for it would never end.
constexpr std::u16string_view kAmounts[] = {
    u"*total",   u"tot*",     u"toplam",   u"sum",      u"*summe",   u"*summa",  u"suma",
    u"amount*",  u"*betrag",  u"montant",  u"importe",  u"importo",  u"kwota",   u"*belopp",
    u"*bedrag",  u"tutar",    u"quant*",   u"qty",      u"*menge",   u"ilosc",   u"hoeveelheid",
    u"cantidad", u"adet",     u"*miktar*", u"count",    u"*anzahl",  u"*antal",  u"antal*",
    u"aantal",   u"nb",       u"stock*",   u"stok",     u"*bestand", u"estoque", u"existencia*",
    u"sales",    u"voorraad", u"*umsatz",  u"revenue*", u"turnover", u"qtd*",    u"cant"};
// Compared with the beginning of all words, so the blank at the end keeps words whole: " num of "
// fits " num of items ", but not " num offers ".
constexpr std::u16string_view kBeginningsOfAmounts[] = {u" number of ", u" num of ", u" numero de ", u" numero di ",
                                                        u" nombre ",    u" liczba ", u" stuck ",     u" stueck "};
constexpr std::u16string_view kKeys[] = {u"id", u"no", u"*nr", u"*code"}; // at the end

char16_t withoutAccent(char16_t letter) {
    UErrorCode error = U_ZERO_ERROR;
    const UNormalizer2* const normalizer = unorm2_getNFDInstance(&error);
    char16_t parts[4];
    // An accented letter decomposes into several parts, the plain letter first: "ü" gives "u".
    // Letters that do not decompose, or not within four units, stay as they are.
    const bool hasMark = normalizer && unorm2_getDecomposition(normalizer, letter, parts, std::size(parts), &error) > 1;
    return hasMark && U_SUCCESS(error) ? parts[0] : letter;
}

// " sales last year " of "salesLastYear2".
std::u16string wordsOf(std::u16string_view name) {
    std::u16string words = u" ";
    for (const char16_t c : ShrLower(ShrNameNormalize(name)))
        if (ShrIsAlphabetic(c))
            words += withoutAccent(c);
        else if (!words.ends_with(u' '))
            words += u' ';
    return words.ends_with(u' ') ? words : words + u' ';
}

bool isIn(std::span<const std::u16string_view> known, std::u16string_view word) {
    return std::ranges::any_of(known, [&](std::u16string_view letters) {
        const bool beginsOpen = letters.starts_with(u'*'), endsOpen = letters.ends_with(u'*');
        letters = letters.substr(beginsOpen, letters.size() - size_t(beginsOpen) - size_t(endsOpen));
        // "*summe" accepts "bruttosumme", "tot*" accepts "totals", and "qty" only itself.
        return beginsOpen && endsOpen ? word.find(letters) != word.npos
               : beginsOpen           ? word.ends_with(letters)
               : endsOpen             ? word.starts_with(letters)
                                      : word == letters;
    });
}

} // namespace

bool rfIsCalledKey(std::u16string_view name) {
    const std::u16string words = wordsOf(name);
    // Without the blank at the end, the last one left stands before the last word. A name without
    // letters leaves an empty word, which matches no key.
    const std::u16string_view last = std::u16string_view(words).substr(0, words.size() - 1);
    return isIn(kKeys, last.substr(last.rfind(u' ') + 1));
}

bool rfIsCalledAmount(std::u16string_view name) {
    const std::u16string words = wordsOf(name);
    // A blank follows each word, so `end` is always found. The first amount word decides:
    // "total_id" ends like a key and gives false.
    for (size_t start = 1, end; start < words.size(); start = end + 1) {
        end = words.find(u' ', start);
        if (isIn(kAmounts, std::u16string_view(words).substr(start, end - start)))
            return !rfIsCalledKey(name);
    }
    return std::ranges::any_of(kBeginningsOfAmounts, [&](auto beginning) { return words.starts_with(beginning); });
}
