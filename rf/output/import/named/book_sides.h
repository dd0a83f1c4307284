// Debit and credit, as banks write them behind an amount or in a field beside it.
#pragma once

#include <optional>
#include <string>

// True when the bank took the amount: "D", "DBIT", "Soll". Nothing for any other word.
std::optional<bool> rfIsTaken(std::u16string_view side);
// Nothing else is called so.
bool rfIsSideAlone(std::u16string_view side);

// "12.50 DR", "12,50 S" and "12,50+" become numbers with a sign. False when they have one of their own, too.
bool rfTakeSideOfBook(std::u16string& amount);
