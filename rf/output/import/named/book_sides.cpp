#include "rf/output/import/named/book_sides.h"

#include "runtime/text/characters.h"
#include "runtime/text/text.h"

#include <algorithm>

std::optional<bool> rfIsTaken(std::u16string_view side) {
    constexpr std::u16string_view kTaken[] = {u"D", u"DR", u"DBIT", u"DEBIT", u"S", u"SOLL"},
                                  kGiven[] = {u"C", u"CR", u"CRDT", u"CREDIT", u"H", u"HABEN"};
    const auto isSide = [side](std::u16string_view word) { return ShrEqualsIgnoringCase(word, side); };
    if (std::ranges::any_of(kTaken, isSide))
        return true;
    return std::ranges::any_of(kGiven, isSide) ? std::optional(false) : std::nullopt;
}

bool rfIsSideAlone(std::u16string_view side) {
    constexpr std::u16string_view kWords[] = {u"DR", u"CR", u"DBIT", u"CRDT", u"SOLL", u"HABEN"};
    return std::ranges::any_of(kWords, [side](std::u16string_view word) { return ShrEqualsIgnoringCase(word, side); });
}

bool rfTakeSideOfBook(std::u16string& text) {
    constexpr std::pair<std::u16string_view, bool> kSides[] = {
        {u"CR", false}, {u"DR", true}, {u"H", false}, {u"S", true}, {u"+", false}};
    const std::u16string_view whole = ShrTrim(text);
    for (const auto& [side, isTaken] : kSides) {
        const std::u16string_view amount = whole.substr(0, whole.size() - std::min(side.size(), whole.size()));
        const bool isWord = ShrIsLetter(side[0]);
        if (amount.empty() || !whole.ends_with(side) ||
            (isWord && !ShrIsDigit(amount.back()) && !ShrIsBlank(amount.back())))
            continue;
        if (amount.find_first_of(u"-+(") != amount.npos)
            return false;
        text = (isTaken ? u"-" : u"") + std::u16string(ShrTrim(amount));
        return true;
    }
    return true;
}
