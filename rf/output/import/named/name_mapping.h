// Which field of a file goes into which column, by their names alone.
#pragma once

#include <functional>
#include <span>
#include <string>
#include <vector>

// What a column answers to: the name that the format writes comes first, and counts before the others.
using RFColumnNames = std::vector<std::u16string>;

struct RFNameMapping {
    std::vector<int> columns;              // by field, counted from 0 as they were given; below 0 when it fits none
    std::vector<std::u16string> strangers; // the names of those
    std::vector<std::u16string> guesses;   // "Amount (EUR)" or "Amount in EUR", which fit a column but for that end
    std::u16string obstacle;               // why nothing may be imported: a guess would be needed
};

// Names are the same in any case of letters, and however blanks and line breaks part their words. Where a column has no
// such field, it takes the one that parts them by other signs: orderNo, Order-No. A column without names cannot be
// filled. Only one of numbers takes a field that ends with a currency.
using RFIsOfNumbers = std::function<bool(int column)>;
RFNameMapping rfMapByName(std::span<const std::u16string> fields, std::span<const RFColumnNames> columns,
                          const RFIsOfNumbers& isOfNumbers);

// Finds the column for each name alone, whatever the others are. Below 0 when a name fits none, or several.
std::vector<int> rfFindColumns(std::span<const std::u16string> names, std::span<const RFColumnNames> columns,
                               const RFIsOfNumbers& isOfNumbers);

// "orderno" for order_no.
std::u16string rfPlainName(std::u16string_view name);
// The same for "Tür", "Tuer" and "Tur": Germans write "ue" for an "ü", others "u".
std::u16string rfAlikeName(std::u16string_view name);

// "order" of "orders", in whatever language that goes: the list itself comes first.
std::vector<std::u16string> rfSingularsOf(const std::u16string& list);

// "Artikel-Nr." ends like "nr", and "paid" not like "id".
bool rfEndsWithWord(std::u16string_view name, std::u16string_view word);
// "Price net" begins like "price".
bool rfBeginsWithWord(std::u16string_view name, std::u16string_view word);

inline constexpr std::u16string_view kRFNoName = u"(no name)"; // what a list calls a field without a heading
inline constexpr std::u16string_view kRFNewNumbers = u"(new)"; // how a select leaves a key to the database

// "a, b, c": in messages, where a file may have thousands.
std::u16string rfListOfNames(std::span<const std::u16string> names);
