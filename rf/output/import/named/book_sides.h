// Debit and credit, as banks write them behind an amount or in a field beside it.
#pragma once

#include <optional>
#include <span>
#include <string>

// True when the bank took the amount: "D", "DBIT", "Soll". Nothing for any other word.
std::optional<bool> rfIsTaken(std::u16string_view side);

// The same for words that may mean something else, too: "OUT", "Wypłata". They only lead to a question.
std::optional<bool> rfMayGoOut(std::u16string_view word);

// Whether a field with nothing but such words tells the sign of an amount for certain, as below "Soll/Haben" and
// "CreditDebitIndicator". A country may be "D", and a title "Dr".
bool rfTellsSide(std::u16string_view heading, std::u16string_view word, bool hasBoth);
// Of a field with amounts: true for "Debit Amount".
std::optional<bool> rfSideNamed(std::u16string_view heading);
// "Paid in" and "Paid out", but not "In stock" and "Out on loan".
bool rfArePair(std::u16string_view one, std::u16string_view other);

// "FAILED", "Geweigerd": what stands beside it was not paid.
bool rfNamesFailure(std::u16string_view state);
// Whether a field has such words.
bool rfNamesState(std::u16string_view heading);
// "Refund", "Erstattung": it went the other way than what it is for.
bool rfNamesRefund(std::u16string_view word);
// "Card" and "Cash" went any way.
bool rfNamesMeans(std::u16string_view word);
bool rfNamesCard(std::u16string_view heading); // "Card type"

// "Transaction type", "Buchungsart", "Sens": its words may tell the way that money went, in whatever language.
bool rfNamesKind(std::u16string_view heading);
// "Amount (EUR)" and "Montant", and neither a weight nor a distance.
bool rfNamesPayment(std::u16string_view heading);
// "Quantity": a store has them in and out.
bool rfNamesPieces(std::u16string_view heading);

// "Balance after payment": it has no side.
bool rfNamesBalance(std::u16string_view heading);

// "Deebet/Kreedit" above D and K, or "D/K" above these, in any language. On some days there is one of them alone.
bool rfNamesWords(std::u16string_view heading, std::span<const std::u16string> words);

// A minus behind a comma or a point stands for no cents: "500,-".
bool rfHasSign(std::u16string_view amount);

// "12.50 DR", "12,50 S" and "12,50+": a word that tells the side stands behind the amount.
struct RFSideBehind {
    std::u16string_view amount, word = {}; // none where nothing tells it
    bool isTaken = false;
    bool isClear = true; // else the amount has a sign, too, or the word may be a unit
};
RFSideBehind rfSideBehind(std::u16string_view amount);
// Neither has it a sign, nor is it 0.
bool rfIsBareAmount(std::u16string_view text);
// Whether the word can stand there, whatever the amount.
bool rfTellsSideBehind(std::u16string_view word);
