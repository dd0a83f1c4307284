#include "rf/output/import/named/book_sides.h"

#include "runtime/text/characters.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

struct Side {
    std::u16string_view word;
    bool isTaken;
    bool isAlone; // where both are there, nothing else is called so: cards are of debit and credit, too
};
constexpr Side kSides[] = {
    {u"D", true, false},        {u"C", false, false},         {u"S", true, false},
    {u"H", false, false},       {u"DEBIT", true, false},      {u"CREDIT", false, false},
    {u"DR", true, true},        {u"CR", false, true},         {u"DBIT", true, true},
    {u"CRDT", false, true},     {u"SOLL", true, true},        {u"HABEN", false, true},
    {u"BELASTUNG", true, true}, {u"GUTSCHRIFT", false, true}, {u"AF", true, true},
    {u"BIJ", false, true},      {u"D\u00C9BIT", true, false}, {u"CR\u00C9DIT", false, false},
    {u"CARGO", true, true},     {u"ABONO", false, true},      {u"DARE", true, true},
    {u"AVERE", false, true},    {u"RC", true, true},          {u"RD", false, true}, // taken back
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

bool rfNamesSides(std::u16string_view heading) {
    const auto isCapital = [](char16_t c) { return c >= u'A' && c <= u'Z'; };
    bool areNamed[] = {false, false};
    std::u16string word;
    for (size_t i = 0; i <= heading.size(); ++i) {
        const char16_t c = i < heading.size() ? heading[i] : u' ';
        if (!ShrIsAlphabetic(c) || (isCapital(c) && i > 0 && !isCapital(heading[i - 1]))) {
            if (const std::optional<bool> isTaken = rfIsTaken(word))
                areNamed[*isTaken] = true;
            word.clear();
        }
        if (ShrIsAlphabetic(c))
            word += c;
    }
    return areNamed[0] && areNamed[1];
}

RFSideField rfTellsSide(std::u16string_view heading, std::u16string_view word, bool hasBoth) {
    constexpr size_t kLongestTitle = 2;
    const Side* const side = findSide(word);
    const bool isOfBanksAlone = ShrEqualsIgnoringCase(word, u"DBIT") || ShrEqualsIgnoringCase(word, u"CRDT");
    if (rfNamesSides(heading) || isOfBanksAlone || (hasBoth && side && side->isAlone))
        return RFSideField::yes;
    return hasBoth || ShrTrim(heading).empty() || word.size() > kLongestTitle ? RFSideField::maybe : RFSideField::no;
}

bool rfTakeSideOfBook(std::u16string& text) {
    constexpr std::pair<std::u16string_view, bool> kEndings[] = {
        {u"CR", false}, {u"DR", true}, {u"H", false}, {u"S", true}, {u"+", false}};
    const std::u16string_view whole = ShrTrim(text);
    for (const auto& [side, isTaken] : kEndings) {
        const std::u16string_view amount = whole.substr(0, whole.size() - std::min(side.size(), whole.size()));
        const bool isWord = ShrIsLetter(side[0]);
        if (amount.empty() || !ShrEqualsIgnoringCase(whole.substr(amount.size()), side) ||
            (isWord && !ShrIsDigit(amount.back()) && !ShrIsBlank(amount.back())))
            continue;
        if (amount.find_first_of(u"-+(") != amount.npos)
            return false;
        text = (isTaken ? u"-" : u"") + std::u16string(ShrTrim(amount));
        return true;
    }
    return true;
}
