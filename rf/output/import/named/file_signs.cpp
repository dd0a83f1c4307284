#include "rf/output/import/named/file_signs.h"

#include <algorithm>

namespace {

using Cell = RFFileTable::Cell;

// Nothing where the field is no balance in this order. Amounts with signs must fit it with them.
std::optional<RFFileSigns> signsBy(const RFFileTable& table, size_t balance, const std::vector<int64_t>& amounts,
                                   bool isNewestFirst) {
    RFFileSigns signs = {std::vector<int8_t>(table.rows()), balance};
    const bool haveSigns = std::ranges::any_of(amounts, [](int64_t amount) { return amount < 0; });
    std::optional<size_t> last;
    int64_t largest = 0;
    for (size_t row = 0; row < table.rows(); ++row) {
        if (!table.isNumber(row, balance)) {
            if (amounts[row] != 0)
                return std::nullopt;
            continue;
        }
        if (last) {
            const int64_t change =
                (table.number(row, balance) - table.number(*last, balance)) * (isNewestFirst ? -1 : 1);
            const size_t changed = isNewestFirst ? *last : row;
            if ((haveSigns ? change : std::abs(change)) != amounts[changed])
                return std::nullopt;
            signs.byRow[changed] = int8_t((change > 0) - (change < 0));
            largest = std::max(largest, std::abs(change));
        }
        last = row;
    }
    constexpr int64_t kByChance = 4 * RFFileTable::kUnits; // as numbers of lines beside quantities
    if (largest <= kByChance)
        return std::nullopt;
    const size_t open = isNewestFirst ? *last : 0; // its balance has none before it
    if (amounts[open] != 0 && table.number(open, balance) == amounts[open])
        signs.byRow[open] = 1;
    return signs;
}

// A word beside the amounts says the same of the row that has no balance before it.
void fillByWords(const RFFileTable& table, const std::vector<int64_t>& amounts, std::vector<int8_t>& signs) {
    for (size_t field = 0; field < table.fields(); ++field) {
        int8_t meant[] = {0, 0};
        bool isSame = true;
        for (size_t row = 0; row < table.rows() && isSame; ++row) {
            const Cell cell = table.cell(row, field);
            if (amounts[row] == 0)
                continue;
            isSame = cell == Cell::firstWord || cell == Cell::secondWord;
            int8_t& sign = meant[cell == Cell::secondWord];
            isSame &= signs[row] == 0 || sign == 0 || sign == signs[row];
            sign = signs[row] == 0 ? sign : signs[row];
        }
        if (!isSame || meant[0] != -meant[1] || meant[0] == 0)
            continue;
        for (size_t row = 0; row < table.rows(); ++row)
            if (signs[row] == 0 && amounts[row] != 0)
                signs[row] = meant[table.cell(row, field) == Cell::secondWord];
        return;
    }
}

} // namespace

std::optional<RFFileSigns> rfSignsByBalance(const RFFileTable& table, const std::vector<int64_t>& amounts,
                                            const std::set<size_t>& fieldsOfAmounts) {
    for (size_t field = 0; field < table.fields(); ++field) {
        if (fieldsOfAmounts.contains(field))
            continue;
        std::optional<RFFileSigns> signs = signsBy(table, field, amounts, false);
        std::optional<RFFileSigns> newestFirst = signsBy(table, field, amounts, true);
        if (signs.has_value() == newestFirst.has_value()) // equal amounts fit both orders
            continue;
        RFFileSigns& found = signs ? *signs : *newestFirst;
        fillByWords(table, amounts, found.byRow);
        return found;
    }
    return std::nullopt;
}

std::optional<RFFilePair> rfFindPair(const RFFileTable& table, const std::vector<size_t>& fields,
                                     const std::set<size_t>& others) {
    const auto isPair = [&](size_t one, size_t other) {
        size_t ofOne = 0, ofOther = 0;
        for (size_t row = 0; row < table.rows(); ++row) {
            if (others.contains(row))
                continue;
            const bool hasOne = table.number(row, one) != 0, hasOther = table.number(row, other) != 0;
            const auto isText = [&](size_t field) {
                return table.cell(row, field) != Cell::blank && !table.isNumber(row, field);
            };
            if ((hasOne && hasOther) || isText(one) || isText(other))
                return false;
            ofOne += hasOne;
            ofOther += hasOther;
        }
        const bool mayBeQuiet = other == one + 1; // nothing came in, or nothing went out
        return (mayBeQuiet || (ofOne > 0 && ofOther > 0)) && 2 * (ofOne + ofOther) > table.rows() - others.size();
    };
    for (const size_t one : fields)
        for (const size_t other : fields) {
            if (one >= other || !isPair(one, other))
                continue;
            std::vector<int64_t> amounts(table.rows());
            for (size_t row = 0; row < table.rows(); ++row)
                if (!others.contains(row))
                    amounts[row] = std::abs(table.number(row, one) + table.number(row, other));
            const std::optional<RFFileSigns> signs = rfSignsByBalance(table, amounts, {one, other});
            for (size_t row = 0; signs && row < table.rows(); ++row)
                if (const int sign = signs->byRow[row]; sign != 0)
                    return (table.number(row, one) != 0) == (sign > 0) ? RFFilePair{one, other, true}
                                                                       : RFFilePair{other, one, true};
            return RFFilePair{one, other};
        }
    return std::nullopt;
}
