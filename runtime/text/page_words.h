// The words on pages that nobody has written: those of a select, in the language of whoever makes them.
#pragma once

#include <optional>
#include <string_view>

struct ShrPageWords {
    std::u16string_view language;
    std::u16string_view yes, no;
    std::u16string_view total, grandTotal;
    std::u16string_view page; // "Page # of #"
    std::u16string_view rows; // "#" stands for their number, also for 1
    std::u16string_view sumOf, averageOf, countOf;
    std::u16string_view sums, averages, rowCount, inMillions; // on the axis of a chart
    std::u16string_view totalBehind = {}; // the name of a group: "Oulu yhteensä". Empty where it is "Total Ayr"
};

// Whether a word on such pages, in any language, says yes or no.
std::optional<bool> shrAnswerOnPages(std::u16string_view word);
// English for languages that the table lacks. `locale` is a name like "de_DE".
const ShrPageWords& shrPageWords(std::string_view locale);
const ShrPageWords& shrPageWords(); // of the user
