#include "rf/output/import/named/book_sides.h"

#include "rf/output/import/named/name_mapping.h"
#include "runtime/text/characters.h"
#include "runtime/text/folding.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <array>

namespace {

// As rfPlainName has them, with a blank around each.
constexpr std::u16string_view kTaken =
    u" d s debit dr db dbit rc soll belastung af debet cargo debe debito dare wn obciazenie borc χ "
    u"χρεωση дебет \u05D7 \u05D7\u05D5\u05D1\u05D4 ";
constexpr std::u16string_view kGiven =
    u" c h credit cr crdt rd haben gutschrift bij kredit abono haber credito avere ma uznanie alacak π "
    u"πιστωση кредит \u05D6 \u05D6\u05DB\u05D5\u05EA ";

bool isCapital(char16_t c) {
    return c >= u'A' && c <= u'Z';
}

bool isAmong(std::u16string_view words, const std::u16string& word) {
    return words.find(u' ' + word + u' ') != words.npos;
}

// Beside its opposite it means nothing but a side: "debit" and "credit" may be kinds of cards.
bool isSideAlone(std::u16string_view word) {
    return word.size() > 1 && !isAmong(u" debit credit ", rfPlainName(word));
}

// In cash books and statements of all countries. They may mean something else, and only lead to a question.
constexpr std::u16string_view kIn =
    u" + in moneyin paidin incoming income deposit einzahlung einnahme eingang wplata przychod entrada receita ingreso "
    u"entree recette entrata prijem uplata inkomst bevetel gelir приход ";
constexpr std::u16string_view kOut =
    u" - out moneyout paidout outgoing expense withdrawal auszahlung ausgabe ausgang wyplata rozchod saida despesa "
    u"egreso sortie depense uscita vydaj isplata utgift kiadas gider расход разход gasto salida ";

} // namespace

std::optional<bool> rfIsTaken(std::u16string_view word) {
    constexpr size_t kLongest = 10;
    const std::u16string plain = word.size() <= kLongest ? rfPlainName(word) : std::u16string();
    if (plain.empty() || plain.size() != word.size()) // "Dr." has a title
        return std::nullopt;
    const bool isTaken = isAmong(kTaken, plain);
    return isTaken || isAmong(kGiven, plain) ? std::optional(isTaken) : std::nullopt;
}

namespace {

struct NamedSides {
    bool taken = false, given = false;
    std::u16string others = {}; // words that name none
};

// "Soll/Haben", "CreditDebitIndicator"
NamedSides sidesIn(std::u16string_view heading, std::optional<bool> (*isTakenOf)(std::u16string_view)) {
    NamedSides named;
    std::u16string word;
    for (size_t i = 0; i <= heading.size(); ++i) {
        const char16_t c = i < heading.size() ? heading[i] : u' ';
        if (!ShrIsAlphabetic(c) || (isCapital(c) && i > 0 && !isCapital(heading[i - 1]))) {
            if (const std::optional<bool> isTaken = isTakenOf(word))
                (*isTaken ? named.taken : named.given) = true;
            else
                named.others += word;
            word.clear();
        }
        if (ShrIsAlphabetic(c))
            word += c;
    }
    return named;
}

} // namespace

bool rfNamesSides(std::u16string_view heading) {
    // Turkish and Italian headings, and signs. Where they mean something else the values are no sides, and the user is
    // asked.
    constexpr std::u16string_view kPairs[] = {u"B/A", u"D/A", u"+/-"};
    const auto [taken, given, others] = sidesIn(heading, rfIsTaken);
    return std::ranges::count(kPairs, ShrTrim(heading)) > 0 || (taken && given);
}

std::optional<bool> rfSideNamed(std::u16string_view heading) {
    const auto [taken, given, others] = sidesIn(heading, rfMayGoOut);
    return taken != given && ShrTrim(heading).size() > 1 ? std::optional(taken) : std::nullopt;
}

bool rfArePair(std::u16string_view one, std::u16string_view other) {
    const std::optional<bool> side = rfSideNamed(one), opposite = rfSideNamed(other);
    return side && opposite && *side != *opposite &&
           shrIsSameText(sidesIn(one, rfMayGoOut).others, sidesIn(other, rfMayGoOut).others);
}

bool rfTellsSide(std::u16string_view heading, std::u16string_view word, bool hasBoth) {
    const bool isOfBanksAlone = ShrEqualsIgnoringCase(word, u"DBIT") || ShrEqualsIgnoringCase(word, u"CRDT");
    return rfNamesSides(heading) || isOfBanksAlone || (hasBoth && isSideAlone(word));
}

std::optional<bool> rfMayGoOut(std::u16string_view word) {
    const std::u16string plain = word.size() == 1 ? std::u16string(word) : rfPlainName(word);
    const auto isIn = [&](std::u16string_view words) { // also several: "Withdrawals", "Wypłaty"
        constexpr size_t kShortest = 6;
        return isAmong(words, plain) ||
               (plain.size() >= kShortest && words.find(u' ' + plain.substr(0, plain.size() - 1)) != words.npos);
    };
    const bool isOut = isIn(kOut);
    return isOut || isIn(kIn) ? std::optional(isOut) : rfIsTaken(word);
}

bool rfNamesBalance(std::u16string_view heading) {
    const std::u16string name = ShrLower(heading);
    return std::ranges::any_of(std::array{u"balance", u"saldo", u"solde"},
                               [&](const char16_t* word) { return name.find(word) != name.npos; });
}

bool rfNamesWords(std::u16string_view heading, std::span<const std::u16string> words) {
    const size_t parting = std::min(heading.find(u'/'), heading.size());
    const std::u16string_view first = ShrTrim(heading.substr(0, parting)),
                              second = ShrTrim(heading.substr(std::min(parting + 1, heading.size())));
    const auto fit = [](std::u16string_view name, std::u16string_view word) {
        return shrIsSameText(name, word) || (word.size() == 1 && shrBeginsWith(name, word)) ||
               (name.size() == 1 && shrBeginsWith(word, name));
    };
    const auto isOne = [&](std::u16string_view word) { return fit(first, word) != fit(second, word); };
    return !first.empty() && !second.empty() && std::ranges::all_of(words, isOne);
}

bool rfHasSign(std::u16string_view amount) {
    constexpr std::u16string_view kSigns = u"-+(\u2212";
    const auto standsForCents = [&](size_t at) { // as in "500,-"
        return at > 0 && std::u16string_view(u",.-").find(amount[at - 1]) != amount.npos &&
               !(at + 1 < amount.size() && ShrIsDigit(amount[at + 1]));
    };
    size_t at = amount.find_first_of(kSigns);
    while (at != amount.npos && standsForCents(at))
        at = amount.find_first_of(kSigns, at + 1);
    return at != amount.npos;
}

bool rfTakeSideOfBook(std::u16string& text) {
    constexpr std::pair<std::u16string_view, bool> kEndings[] = {{u"CR", false}, {u"DR", true}, {u"DB", true},
                                                                 {u"H", false},  {u"S", true},  {u"+", false}};
    const std::u16string_view whole = ShrTrim(text);
    for (const auto& [side, isTaken] : kEndings) {
        const std::u16string_view amount = whole.substr(0, whole.size() - std::min(side.size(), whole.size()));
        const bool isWord = ShrIsLetter(side[0]);
        if (amount.empty() || !ShrEqualsIgnoringCase(whole.substr(amount.size()), side) ||
            (isWord && !ShrIsDigit(amount.back()) && !ShrIsBlank(amount.back())))
            continue;
        if (rfHasSign(amount))
            return false;
        const bool isPiece = side == u"DB" && amount.find_first_of(u".,") == amount.npos; // in Hungary
        text = (isTaken && !isPiece ? u"-" : u"") + std::u16string(ShrTrim(amount));
        return true;
    }
    return true;
}
