// What the people of a region write beside what the region itself shows: the words of days, times and money, and which
// day begins their weeks. With region.h it is the one table by which texts are read, here and by the script of web
// pages.
#pragma once

#include "runtime/region.h"

#include <optional>
#include <span>
#include <vector>

struct ShrRegionWords {
    // What a word means in a date or a time: "A" is January, "N" too but perhaps a weekday, "p" the afternoon; see
    // region_words.cpp.
    struct Word {
        std::u16string letters; // small ones without marks: "am" for "a. m."
        char16_t sign;
    };
    std::vector<Word> words;                // the first that fits counts
    std::vector<std::u16string> currencies; // "€", "EUR", "Euro"
    int firstDayOfWeek = 0;                 // 1 is Monday
    bool hasBothOrders = false;             // some write days first and some months, as in Canada
    // By law, South Africa writes years first and a comma before cents. Its people, shops and banks also write
    // 31/12/2026 and 12,500.00.
    bool hasBritishWays = false;
    int otherYear = 0; // this one where people count years in another way: 1448 in Saudi Arabia for 2026
};

// "mar" is March in Italy, and Tuesday. Such words have the sign of the month, moved by this.
constexpr char16_t kShrOrWeekday = u'N' - u'A';

// They stay valid.
const ShrRegionWords& shrWordsOf(const ShrRegion& region);
// All names of the region's currency. None when its sign is another one than that of its country.
std::span<const std::u16string> shrCurrencyNames(const ShrRegion& region);

// Currencies as prices and banks write them at home.
struct ShrCurrencyAtHome {
    std::u16string_view code, name;
};
inline constexpr ShrCurrencyAtHome kShrCurrenciesAtHome[] = {
    {u"SEK", u"kr"},  {u"NOK", u"kr"},  {u"DKK", u"kr"},  {u"PLN", u"zł"},  {u"CZK", u"Kč"},  {u"HUF", u"Ft"},
    {u"RON", u"lei"}, {u"BGN", u"лв"},  {u"RUB", u"руб"}, {u"UAH", u"грн"}, {u"TRY", u"TL"},  {u"BRL", u"R$"},
    {u"DEM", u"DM"},  {u"USD", u"US$"}, {u"CHF", u"Fr"},  {u"INR", u"Rs"},  {u"SAR", u"SR"},  {u"CNY", u"元"},
    {u"JPY", u"円"},  {u"KRW", u"원"},  {u"VND", u"đ"},   {u"VND", u"VNĐ"}, {u"THB", u"บาท"}, {u"RSD", u"дин"},
    {u"RSD", u"din"}, {u"RSD", u"РСД"}};

// A text of a date or a time with a sign for each of its words: "12 G 2026 14h05" for "12 juillet 2026 à 14 h 05".
// Nothing when it has a word that belongs to neither.
std::optional<std::u16string> shrWithSignsForWords(std::u16string_view text, const ShrRegionWords& known);
