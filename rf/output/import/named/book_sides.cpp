/*
 * Decides by words whether an amount was taken or given, and what else a heading, a state or a
 * word beside an amount names. Text is lowered or brought to a plain form and looked up in word
 * lists of many languages. rfIsTaken knows the certain words, rfMayGoOut adds looser ones and
 * falls back to it, and sidesIn asks that for each word of a heading. An optional bool is true for
 * taken, false for given and empty where nothing tells. No state is kept between calls.
 */
#include "rf/output/import/named/book_sides.h"

#include "rf/output/import/named/name_mapping.h"
#include "runtime/text/characters.h"
#include "runtime/text/folding.h"
#include "runtime/text/number_input.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <array>
#include <ranges>

namespace {

// As rfPlainName has them, with a blank around each.
constexpr std::u16string_view kTaken =
    u" d s debit debetas dr db dbit rc soll belastung af debet cargo debe debito dare wn obciazenie borc χ "
    u"χρεωση дебет \u05D7 \u05D7\u05D5\u05D1\u05D4 借 借方 ";
// rfIsTaken asks kTaken first, so a word that stood in both lists would count as taken.
constexpr std::u16string_view kGiven =
    u" c h credit kreditas cr crdt rd haben gutschrift bij kredit abono haber credito avere ma uznanie alacak π "
    u"πιστωση кредит \u05D6 \u05D6\u05DB\u05D5\u05EA 贷 貸 贷方 貸方 ";

bool isCapital(char16_t c) {
    return c >= u'A' && c <= u'Z';
}

// The blanks make it a whole word: "deb" is not found in " debit ". So a list needs a blank at its
// start and its end, or its first and last words are never found.
bool isAmong(std::u16string_view words, const std::u16string& word) {
    return words.find(u' ' + word + u' ') != words.npos;
}

// In cash books and statements of all countries. They may mean something else, and only lead to a question.
constexpr std::u16string_view kIn =
    u" + pano in moneyin paidin incoming income deposit einzahlung einnahme eingang wplata przychod entrada receita "
    u"ingreso "
    u"entree recette entrata prijem uplata inkomst bevetel gelir приход 收入 存入 入金 입금 ";
constexpr std::u16string_view kOut =
    u" - otto out moneyout paidout outgoing expense withdrawal auszahlung ausgabe ausgang wyplata rozchod saida "
    u"despesa "
    u"egreso sortie depense uscita vydaj isplata utgift kiadas gider расход разход gasto salida 支出 支取 出金 출금 ";

} // namespace

std::optional<bool> rfIsTaken(std::u16string_view word) {
    if (const size_t blank = word.find(u' '); blank != word.npos) { // "借 Dr": in two languages
        const std::optional<bool> first = rfIsTaken(word.substr(0, blank));
        // The first word is compared with all that follow, by recursion: "Dr Cr" gives true
        // against false and so nothing. An unknown word anywhere gives nothing, too.
        return first && first == rfIsTaken(word.substr(blank + 1)) ? first : std::nullopt;
    }
    const std::u16string plain = rfPlainName(word);
    if (plain.size() != word.size()) // "Dr." has a title
        return std::nullopt;
    const bool isTaken = isAmong(kTaken, plain);
    return isTaken || isAmong(kGiven, plain) ? std::optional(isTaken) : std::nullopt;
}

namespace {

struct NamedSides {
    bool taken = false, given = false;
    std::u16string others = {}; // words that name none
};

// "Soll/Haben", "CreditDebitIndicator", and "借贷" in one word
NamedSides sidesIn(std::u16string_view heading) {
    NamedSides named;
    if (heading.find(u'借') != heading.npos && heading.find_first_of(u"贷貸") != heading.npos)
        return {.taken = true, .given = true};
    std::u16string word;
    for (size_t i = 0; i <= heading.size(); ++i) {
        const char16_t c = i < heading.size() ? heading[i] : u' ';
        // A word ends at a sign, or at a capital behind a character that is none:
        // "CreditDebitIndicator" gives Credit, Debit and Indicator, while "DBIT" stays whole.
        if (!ShrIsAlphabetic(c) || (isCapital(c) && i > 0 && !isCapital(heading[i - 1]))) {
            if (const std::optional<bool> isTaken = rfMayGoOut(word))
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

std::optional<bool> rfSideNamed(std::u16string_view heading) {
    const auto [taken, given, others] = sidesIn(heading);
    // Exactly one side must be named: "Soll/Haben" names both and gives nothing. A single letter
    // such as "D" is too little for a heading.
    return taken != given && ShrTrim(heading).size() > 1 ? std::optional(taken) : std::nullopt;
}

// "Paid in" and "Paid out" both leave "Paid" and make a pair. "In stock" leaves "stock" and "Out
// on loan" leaves "onloan", so they make none.
bool rfArePair(std::u16string_view one, std::u16string_view other) {
    const std::optional<bool> side = rfSideNamed(one), opposite = rfSideNamed(other);
    return side && opposite && *side != *opposite && shrIsSameText(sidesIn(one).others, sidesIn(other).others);
}

// Does not test whether the word names a side; that is up to the caller. Where neither the heading
// nor DBIT settles it, hasBoth and a longer word are needed: "Soll" passes, "S" does not, nor does
// "Credit", which may be a kind of card.
bool rfTellsSide(std::u16string_view heading, std::u16string_view word, bool hasBoth) {
    const auto [taken, given, others] = sidesIn(heading);
    const bool mayBeCard = isAmong(u" debit credit ", rfPlainName(word));
    return (taken && given) || ShrEqualsIgnoringCase(word, u"DBIT") || (hasBoth && word.size() > 1 && !mayBeCard);
}

std::optional<bool> rfMayGoOut(std::u16string_view word) {
    const std::u16string plain = rfPlainName(word);
    const auto isIn = [&](std::u16string_view words) { // also several: "Withdrawals", "Wypłaty"
        // Without its last letter a longer word may be the beginning of one in the list:
        // "Withdrawals" becomes "withdrawal". Shorter words would find too much: "ink" would
        // become "in" and fit "income".
        constexpr size_t kShortest = 6;
        return isAmong(words, plain) ||
               (plain.size() >= kShortest && words.find(u' ' + plain.substr(0, plain.size() - 1)) != words.npos);
    };
    const bool isOut = isIn(kOut);
    return isOut || isIn(kIn) ? std::optional(isOut) : rfIsTaken(word);
}

static bool beginsLikeOne(std::u16string_view text, std::span<const std::u16string_view> beginnings) {
    // The beginnings have to be in small letters, as the text alone is lowered. It is not trimmed
    // here, so a blank in front prevents a match.
    const std::u16string name = ShrLower(text);
    return std::ranges::any_of(beginnings, [&](std::u16string_view word) { return name.starts_with(word); });
}

bool rfNamesFailure(std::u16string_view state) {
    constexpr std::u16string_view kBeginnings[] = {
        u"fail",   u"declin",  u"reject", u"revert", u"cancel", u"refus",   u"denied", u"expired",  u"abgelehnt",
        u"fehlge", u"stornie", u"geweig", u"mislu",  u"geannu", u"annul",   u"rejet",  u"rechaz",   u"fallid",
        u"anula",  u"rifiut",  u"recus",  u"odrzuc", u"anulow", u"nieudan", u"avvis",  u"misslyck", u"отклон",
        u"отмен",  u"失败",    u"失敗",   u"关闭",   u"取消",   u"실패",    u"취소"};
    return beginsLikeOne(state, kBeginnings);
}

bool rfNamesRefund(std::u16string_view word) {
    constexpr std::u16string_view kBeginnings[] = {u"refund",   u"return",   u"erstatt", u"rückerst", u"rückg",
                                                   u"rembours", u"reembols", u"devol",   u"rimbors",  u"terugbet",
                                                   u"zwrot",    u"återb",    u"tilbage", u"tilbake",  u"palautus",
                                                   u"iade",     u"возвр",    u"退",      u"返金",     u"환불"};
    return beginsLikeOne(word, kBeginnings);
}

bool rfNamesState(std::u16string_view heading) {
    constexpr std::u16string_view kWords[] = {u"status", u"state", u"statut", u"stato",
                                              u"estado", u"durum", u"статус", u"状态"};
    const std::u16string name = rfPlainName(heading);
    return std::ranges::any_of(kWords, [&](std::u16string_view word) { return name.find(word) != name.npos; });
}

// Also behind another one that is written together with it: "Buchungsart", and not "Start".
static bool hasWord(std::u16string_view heading, std::u16string_view words) {
    constexpr size_t kShortestBefore = 5;
    std::u16string name = ShrLower(heading);
    std::ranges::replace_if(
        name, [](char16_t c) { return std::u16string_view(u"_-/()").find(c) != std::u16string_view::npos; }, u' ');
    for (const auto part : std::views::split(name, u' ')) {
        const std::u16string word = rfAlikeName({part.begin(), part.end()});
        // Tries the whole part and then its tails from position 5 on: "buchungsart" has "art" at
        // 8, while "start" ends before a tail is tried.
        for (size_t at = 0; at < word.size(); at = std::max(at + 1, kShortestBefore))
            if (isAmong(words, word.substr(at)))
                return true;
    }
    return false;
}

static constexpr std::u16string_view kCards = u" card karte carte tarjeta carta cartao kaart karta kort ";

bool rfNamesCard(std::u16string_view heading) {
    return hasWord(heading, kCards);
}

bool rfNamesMeans(std::u16string_view word) {
    constexpr std::u16string_view kOthers =
        u" cash cheque check transfer bar ec uberweisung especes virement efectivo "
        u"transferencia contanti bonifico dinheiro contant gotowka przelew kontant ";
    const std::u16string plain = rfAlikeName(word);
    return isAmong(kCards, plain) || isAmong(kOthers, plain);
}

bool rfNamesKind(std::u16string_view heading) {
    return hasWord(
        heading,
        u" type typ tipo tip tur turu kind art soort slag rodzaj druh vrsta fajta tipus laji tyyppi jenis loai "
        u"direction direccion direcao direzione sens verso richtung richting riktning retning kierunek smer "
        u"irany yon movement movimiento movimento mouvement bewegung pohyb ruch hareket action vorgang тип вид "
        u"направление напрямок "
        u"τυποσ ειδοσ סוג النوع نوع ประเภท प्रकार 類型 类型 種類 种类 "
        u"種別 区分 方向 收支 구분 유형 종류 ");
}

// hasWord sees one part between blanks at a time, so the last test compares the whole name
// instead. "Gesamtbetrag" is found by its tail.
bool rfNamesPayment(std::u16string_view heading) {
    return hasWord(heading,
                   u" amount betrag montant importe importo monto valor montante quantia bedrag kwota castka suma sum "
                   u"summa summe umsatz belopp belob belop maara tutar osszeg iznos znesek jumlah nominal сумма сума "
                   u"износ ποσο סכום المبلغ مبلغ จำนวนเงิน राशि 金額 金额 交易金额 금액 거래금액 ") ||
           rfPlainName(heading) == u"sotien";
}

bool rfNamesPieces(std::u16string_view heading) {
    return hasWord(heading, u" quantity qty pieces units menge anzahl stuck antal aantal cantidad quantite quantita "
                            u"quantidade ilosc mnozstvi darab miktar количество 数量 수량 ");
}

// Looks for the word anywhere: "Endsaldo" counts, though with three letters in front hasWord would
// not find it.
bool rfNamesBalance(std::u16string_view heading) {
    const std::u16string name = ShrLower(heading);
    return std::ranges::any_of(std::array{u"balance", u"saldo", u"solde", u"余额", u"餘額", u"残高", u"잔액"},
                               [&](const char16_t* word) { return name.find(word) != name.npos; });
}

bool rfNamesWords(std::u16string_view heading, std::span<const std::u16string> words) {
    const size_t parting = heading.find(u'/');
    if (parting == heading.npos)
        return false;
    const std::u16string_view one = ShrTrim(heading.substr(0, parting)), other = ShrTrim(heading.substr(parting + 1));
    // Counts the words that fit a name, where either may be the beginning of the other: "Deebet"
    // fits "D".
    const auto countOf = [words](std::u16string_view name) {
        return std::ranges::count_if(
            words, [name](std::u16string_view word) { return shrBeginsWith(name, word) || shrBeginsWith(word, name); });
    };
    const auto isShort = [](std::u16string_view text) { return text.size() <= 3; }; // and no "Song/Album"
    // Each side may fit one word at most, and together they must account for all words: "D/K" has
    // 1 + 1 for D and K, and 1 + 0 for D alone. Something must be short, or the words may be mere
    // contents.
    return countOf(one) <= 1 && countOf(other) <= 1 && countOf(one) + countOf(other) == std::ssize(words) &&
           (isShort(one) || isShort(other) || std::ranges::any_of(words, isShort));
}

bool rfHasSign(std::u16string_view amount) {
    constexpr std::u16string_view kSigns = u"-+(\u2212", kBeforeCents = u",.-";
    // A sign counts in front, behind anything but kBeforeCents, or before a digit. "500-" has one;
    // in "500,-" the minus is behind the comma with no digit after it.
    for (size_t at = 0; at < amount.size(); ++at)
        if (kSigns.find(amount[at]) != kSigns.npos &&
            (at == 0 || kBeforeCents.find(amount[at - 1]) == kBeforeCents.npos || // "Fr.-5.50"
             (at + 1 < amount.size() && ShrIsDigit(amount[at + 1]))))
            return true;
    return false;
}

// "85.20", "500,-" or "5 EUR", and neither "45" nor "61.5"
static bool isAmountOfMoney(std::u16string_view text) {
    constexpr size_t kCents = 2;
    const size_t sign = text.find_last_of(u".,");
    // With no point or comma the smaller number is the last position, and cents is empty. For an
    // empty text size() - 1 wraps around and adding 1 gives 0, so substr stays in range.
    const std::u16string_view cents = text.substr(std::min(sign, text.size() - 1) + 1);
    return std::ranges::any_of(text, [](char16_t c) { return ShrIsAlphabetic(c) || shrIsCurrencySign(c); }) ||
           (sign != text.npos && (cents == u"-" || (cents.size() == kCents && std::ranges::all_of(cents, ShrIsDigit))));
}

// The capitals matter: rfSideBehind takes a word that may be a unit as clear only when it is
// written just so.
static constexpr std::pair<std::u16string_view, bool> kBehind[] = {{u"CR", false}, {u"DR", true}, {u"DB", true},
                                                                   {u"H", false},  {u"S", true},  {u"+", false}};

bool rfTellsSideBehind(std::u16string_view word) {
    return std::ranges::any_of(kBehind, [&](const auto& known) { return ShrEqualsIgnoringCase(known.first, word); });
}

RFSideBehind rfSideBehind(std::u16string_view text) {
    constexpr std::u16string_view kUnits = u"DB H S"; // decibels, hours, seconds and sizes of shirts
    const std::u16string_view whole = ShrTrim(text);
    for (const auto& [side, isTaken] : kBehind) {
        const std::u16string_view amount = whole.substr(0, whole.size() - std::min(side.size(), whole.size())),
                                  word = whole.substr(amount.size());
        if (amount.empty() || !ShrEqualsIgnoringCase(word, side) ||
            !(ShrIsDigit(amount.back()) || ShrIsBlank(amount.back()))) // "10 EUROS"
            continue;
        // "12.50 S" is clear, as it has cents; "45 S" and "12.50 s" are not. "45 CR" is clear
        // without cents, as CR is not in kUnits. "-5 DR" is unclear for its sign.
        const bool isClear = !rfHasSign(amount) &&
                             (kUnits.find(side) == kUnits.npos || (word == side && isAmountOfMoney(ShrTrim(amount))));
        return {ShrTrim(amount), word, isTaken, isClear};
    }
    // Nothing was found. isClear is true by default here, so word has to be looked at first, and
    // the amount is the text untrimmed.
    return {text};
}

// A digit other than 0 is needed: "0.00" is no such amount, and "12.50 DR" tells its side already.
bool rfIsBareAmount(std::u16string_view text) {
    return !rfHasSign(text) && rfSideBehind(text).word.empty() &&
           shrWithPlainSigns(text).find_first_of(u"123456789") != std::u16string::npos;
}
