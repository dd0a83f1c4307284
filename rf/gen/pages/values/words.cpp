#include "rf/gen/pages/values/words.h"

#include "runtime/database/describe/describe.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <span>

namespace {

// An asterisk stands for any beginning: "*nr" is the end of "kundennr".
constexpr std::u16string_view kKeys[] = {
    u"id",      u"number", u"no",         u"*code",  u"zip",     u"phone",      u"year",    u"quarter", u"month",
    u"week",    u"day",    u"account",    u"type",   u"center",  u"centre",     u"status",  u"level",   u"version",
    u"period",  u"ean",    u"sku",        u"line",   u"*nr",     u"*nummer",    u"*plz",    u"*jahr",   u"monat",
    u"quartal", u"woche",  u"tag",        u"*konto", u"*stelle", u"*stufe",     u"periode", u"compte",  u"postal",
    u"mois",    u"annee",  u"ann\u00E9e", u"jour",   u"numero",  u"num\u00E9ro"};
constexpr std::u16string_view kMeasures[] = {
    u"*price",     u"*rate",        u"percent",     u"percentage", u"pct",         u"age",         u"rating",
    u"*balance",   u"ratio",        u"share",       u"average",    u"avg",         u"mean",        u"median",
    u"rank",       u"score",        u"grade",       u"factor",     u"margin",      u"temperature", u"latitude",
    u"longitude",  u"*preis",       u"*prozent",    u"satz",       u"*steuersatz", u"zinssatz",    u"stundensatz",
    u"skontosatz", u"*stsatz",      u"prozentsatz", u"alter",      u"*saldo",      u"kontostand",  u"*temperatur",
    u"*anteil",    u"*schnitt",     u"*quote",      u"*kurs",      u"*faktor",     u"*marge",      u"note",
    u"rang",       u"zahlungsziel", u"taux",        u"prix",       u"solde",       u"moyenne",     u"pourcentage",
    u"vk",         u"ek",           u"uvp"};
constexpr std::u16string_view kAmounts[] = {u"amount", u"total",   u"sum",    u"revenue", u"turnover",
                                            u"sales",  u"*betrag", u"*summe", u"*umsatz", u"montant"};
constexpr std::u16string_view kSharesOrAmounts[] = {u"discount", u"rebate", u"*rabatt", u"*skonto", u"*nachlass",
                                                    u"mwst",     u"ust",    u"vat",     u"tva"};
// Ignored at the end of a name, as in "price_net".
constexpr std::u16string_view kTails[] = {u" net", u" gross", u" netto", u" brutto", u" ht",
                                          u" ttc", u" eur",   u" usd",   u" gbp",    u" chf"};

std::u16string wordsOf(std::u16string_view name) {
    std::u16string words = ShrLower(ShrNameNormalize(name)); // also separates the words of "orderNumber"
    std::ranges::replace_if(
        words, [](char16_t c) { return c == u'.' || c == u'_' || c == u'-'; }, u' ');
    for (const std::u16string_view tail : kTails)
        if (words.ends_with(tail))
            return words.substr(0, words.size() - tail.size());
    return words;
}

bool endsWithAny(std::u16string_view words, std::span<const std::u16string_view> known) {
    const std::u16string_view last = words.substr(words.rfind(u' ') + 1);
    return std::ranges::any_of(known, [&](std::u16string_view word) {
        return word[0] == u'*' ? last.ends_with(word.substr(1)) : last == word;
    });
}

} // namespace

bool rfIsCalledKey(std::u16string_view name) {
    return endsWithAny(wordsOf(name), kKeys);
}

bool rfIsCalledMeasure(std::u16string_view name) {
    const std::u16string words = wordsOf(name);
    const bool isOfOne = words.starts_with(u"unit ") || words.starts_with(u"prix ") || words.starts_with(u"taux ") ||
                         words.find(u" per ") != words.npos || words.find(u" pro ") != words.npos ||
                         words.ends_with(u" each");
    return isOfOne || endsWithAny(words, kMeasures);
}

bool rfIsCalledAmount(std::u16string_view name) {
    return endsWithAny(wordsOf(name), kAmounts);
}

bool rfMayBeShare(std::u16string_view name) {
    return endsWithAny(wordsOf(name), kSharesOrAmounts);
}
