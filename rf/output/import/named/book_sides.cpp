#include "rf/output/import/named/book_sides.h"

#include "runtime/text/characters.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

struct Side {
    std::u16string_view word;
    bool isTaken;
    bool isAlone; // nothing else is called so: cards are of debit and credit, too
};
constexpr Side kSides[] = {
    {u"D", true, false},          {u"C", false, false},           {u"S", true, false},    {u"H", false, false},
    {u"DEBIT", true, false},      {u"CREDIT", false, false},      {u"DR", true, true},    {u"CR", false, true},
    {u"DBIT", true, true},        {u"CRDT", false, true},         {u"SOLL", true, true},  {u"HABEN", false, true},
    {u"BELASTUNG", true, true},   {u"GUTSCHRIFT", false, true},   {u"AF", true, true},    {u"BIJ", false, true},
    {u"D\u00C9BIT", true, false}, {u"CR\u00C9DIT", false, false}, {u"CARGO", true, true}, {u"ABONO", false, true},
    {u"DARE", true, true},        {u"AVERE", false, true},
};

const Side* findSide(std::u16string_view word) {
    const auto found =
        std::ranges::find_if(kSides, [&](const Side& side) { return ShrEqualsIgnoringCase(side.word, word); });
    return found == std::end(kSides) ? nullptr : found;
}

} // namespace

std::optional<bool> rfIsTaken(std::u16string_view word) {
    const Side* const side = findSide(word);
    return side ? std::optional(side->isTaken) : std::nullopt;
}

bool rfIsSideAlone(std::u16string_view word) {
    const Side* const side = findSide(word);
    return side && side->isAlone;
}

bool rfTakeSideOfBook(std::u16string& text) {
    constexpr std::pair<std::u16string_view, bool> kEndings[] = {
        {u"CR", false}, {u"DR", true}, {u"H", false}, {u"S", true}, {u"+", false}};
    const std::u16string_view whole = ShrTrim(text);
    for (const auto& [side, isTaken] : kEndings) {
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
