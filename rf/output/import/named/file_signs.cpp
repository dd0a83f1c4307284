/*
 * Works out the direction of unsigned amounts by testing them against a running balance, once with
 * the rows read oldest first and once newest first. Where rows stay open, rfLearnSigns spreads the
 * signs already found to rows with the same word beside them, so it needs signs to start from.
 * rfFindPair looks for two fields that share one amount: rfAreInTurn tests their shape, then a
 * balance, or failing that their names, tells which is in. Amounts are read through numberAt, so a
 * missing row and kNone count as 0.
 */
#include "rf/output/import/named/file_signs.h"

#include "rf/output/import/named/book_sides.h"
#include "rf/output/import/named/file_amounts.h"

#include <algorithm>
#include <cstdlib>

namespace {

using Numbers = RFLooseField::Numbers;

int64_t numberAt(const Numbers& numbers, size_t row) {
    return row < numbers.size() && numbers[row] != RFFileAmounts::kNone ? numbers[row] : 0;
}

bool isBlankAt(const Numbers& numbers, size_t row) {
    return row >= numbers.size() || numbers[row] == RFFileAmounts::kNone;
}

// Nothing where the balance does not fit the amounts in this order. A sum of them may have none.
std::optional<RFFileSigns> signsInOrder(const Numbers& amounts, const Numbers& balances, bool isNewestFirst) {
    // Amounts 100, 30, 50 beside balances 100, 70, 120 give 1, -1, 1 from the top. The first
    // equals its own balance, so the account began at 0.
    RFFileSigns signs(amounts.size());
    std::optional<int64_t> before;
    size_t known = 0, blank = 0;
    for (size_t i = 0; i < amounts.size(); ++i) {
        const size_t row = isNewestFirst ? amounts.size() - 1 - i : i;
        if (isBlankAt(balances, row)) {
            ++blank;
            continue;
        }
        const int64_t amount = std::abs(numberAt(amounts, row)), after = balances[row];
        // A blank balance leaves "before" as it was, so the next one is compared across the gap
        // with its own amount alone. A blank at either end does no harm, but one in the middle
        // breaks the chain if its row has an amount that moved the balance.
        if (before && std::abs(after - *before) != amount)
            return std::nullopt;
        if (before && amount != 0)
            signs[row] = after > *before ? 1 : -1;
        else if (!before && amount != 0 && amount == after) // a new account
            signs[row] = 1;
        known += before.has_value();
        before = after;
    }
    // At least one comparison must have held, or a lone balance would prove any list.
    return known > 0 && blank <= 1 ? std::optional(signs) : std::nullopt;
}

} // namespace

std::optional<RFFileSigns> rfSignsByBalance(const Numbers& amounts, const Numbers& balances, RFDayOrder order) {
    std::optional<RFFileSigns> oldestFirst = signsInOrder(amounts, balances, false),
                               newestFirst = signsInOrder(amounts, balances, true);
    if (!oldestFirst || !newestFirst)
        return oldestFirst ? oldestFirst : newestFirst;
    if (order != RFDayOrder::unknown)
        return order == RFDayOrder::oldestFirst ? oldestFirst : newestFirst;
    // Amounts 50, 50 with balances 100, 150 fit both ways: downwards the second came in, upwards
    // the first went out. As these differ, all rows stay open, but the result is not empty, for
    // the balance does fit.
    return *oldestFirst == *newestFirst ? *oldestFirst : RFFileSigns(amounts.size());
}

void rfLearnSigns(RFFileSigns& signs, const Numbers& amounts, const std::vector<RFLooseField>& fields) {
    for (const RFLooseField& field : fields) {
        int meant[] = {0, 0, 0}; // by word
        bool isClear = !field.words().empty();
        for (size_t row = 0; row < signs.size() && isClear; ++row)
            if (numberAt(amounts, row) != 0) {
                // The word is an index into meant, so it has to be 0, 1 or 2. By reference, the
                // sign of this row binds later rows with the same word. Word 0 beside an amount,
                // or one word with both signs, rules the field out.
                int& sign = meant[field.wordAt(row)];
                isClear = field.wordAt(row) != 0 && (sign == 0 || signs[row] == 0 || sign == signs[row]);
                sign = signs[row] != 0 ? signs[row] : sign;
            }
        // Two words with the same meaning tell nothing. Where just one is known, rows with the
        // other get 0 and stay open.
        if (!isClear || meant[1] == meant[2])
            continue;
        for (size_t row = 0; row < signs.size(); ++row)
            if (signs[row] == 0 && numberAt(amounts, row) != 0)
                signs[row] = int8_t(meant[field.wordAt(row)]);
    }
}

bool rfAreInTurn(const Numbers& one, const Numbers& other) {
    const size_t rows = std::max(one.size(), other.size());
    int64_t sumOfOne = 0, sumOfOther = 0;
    size_t filled = 0;
    for (size_t row = 0; row < rows; ++row) {
        const int64_t a = numberAt(one, row), b = numberAt(other, row);
        // A row with both must repeat the sums so far: 100 and 0, 0 and 40, then 100 and 40. It is
        // not added itself, so a later total is again compared with the single amounts alone.
        if (a != 0 && b != 0) {
            if (a != sumOfOne || b != sumOfOther)
                return false;
            continue;
        }
        filled += a != 0 || b != 0;
        sumOfOne += a;
        sumOfOther += b;
    }
    return 2 * filled >= rows && filled > 0;
}

namespace {

// 1 where the first one came in, -1 where the other did, and 0 where no balance tells it.
int firstSideByBalance(const Numbers& one, const Numbers& other, const Numbers& balances, RFDayOrder order) {
    Numbers amounts(balances.size());
    for (size_t row = 0; row < amounts.size(); ++row)
        amounts[row] = numberAt(one, row) != 0 && numberAt(other, row) != 0
                           ? RFFileAmounts::kNone
                           : std::abs(numberAt(one, row) + numberAt(other, row));
    // A row with both has kNone here, which counts as 0: its balance must be blank or unchanged.
    const std::optional<RFFileSigns> signs = rfSignsByBalance(amounts, balances, order);
    int side = 0;
    // A sign of 1 in a row of the first, or of -1 in a row of the other, gives 1. Rows that
    // contradict each other give 0.
    for (size_t row = 0; signs && row < amounts.size(); ++row)
        if (const int sign = (*signs)[row] * (numberAt(one, row) != 0 ? 1 : -1); sign != 0) {
            if (side == -sign)
                return 0;
            side = sign;
        }
    return side;
}

} // namespace

// The result points into fields, which must outlive it unchanged. A pair with known sides ends the
// search; otherwise the first that fits is kept.
std::optional<RFFilePair> rfFindPair(const std::vector<RFLooseField>& fields, const std::vector<size_t>& candidates,
                                     RFDayOrder order) {
    static const Numbers kBlank;
    const auto numbersOf = [](const RFLooseField& field) {
        const std::vector<const Numbers*> readings = field.readings();
        return !readings.empty() ? readings.front() : field.isBlank() ? &kBlank : nullptr;
    };
    std::optional<RFFilePair> open;
    for (size_t i = 0; i < candidates.size(); ++i)
        for (size_t j = i + 1; j < candidates.size(); ++j) {
            const RFLooseField &one = fields[candidates[i]], &other = fields[candidates[j]];
            const Numbers *const ones = numbersOf(one), *const others = numbersOf(other);
            if (!ones || !others || !rfAreInTurn(*ones, *others))
                continue;
            int side = 0;
            for (const RFLooseField& balance : fields)
                for (const Numbers* const balances : balance.readings())
                    if (side == 0 && &balance != &one && &balance != &other)
                        side = firstSideByBalance(*ones, *others, *balances, order);
            // Names decide where no balance did, and just when they say opposite things.
            const std::optional<bool> isOneTaken = rfIsTaken(one.name), isOtherTaken = rfIsTaken(other.name);
            if (side == 0 && isOneTaken && isOtherTaken == !*isOneTaken)
                side = *isOneTaken ? -1 : 1;
            if (side != 0)
                return side > 0 ? RFFilePair{&one, &other, true} : RFFilePair{&other, &one, true};
            if (!open)
                open = {&one, &other, false};
        }
    return open;
}
