#include "rf/output/import/named/file_signs.h"

#include <algorithm>

namespace {

using Cell = RFFileTable::Cell;

// Nothing where the field is no balance in this order.
std::optional<RFFileSigns> signsBy(const RFFileTable& table, size_t balance, const std::vector<int64_t>& amounts,
                                   bool isNewestFirst) {
    RFFileSigns signs(table.rows());
    std::optional<size_t> last;
    int changes = 0;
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
            if (std::abs(change) != amounts[changed])
                return std::nullopt;
            signs[changed] = int8_t((change > 0) - (change < 0));
            changes += change != 0;
        }
        last = row;
    }
    if (changes == 0)
        return std::nullopt;
    const size_t open = isNewestFirst ? *last : 0; // its balance has none before it
    if (amounts[open] != 0 && table.number(open, balance) == amounts[open])
        signs[open] = 1;
    return signs;
}

// A word beside the amounts says the same of the row that has no balance before it.
void fillByWords(const RFFileTable& table, const std::vector<int64_t>& amounts, RFFileSigns& signs) {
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

RFFileSigns rfSignsByBalance(const RFFileTable& table, size_t in, size_t out) {
    std::vector<int64_t> amounts;
    for (size_t row = 0; row < table.rows(); ++row)
        amounts.push_back(std::abs(table.number(row, in) != 0 ? table.number(row, in) : table.number(row, out)));
    for (size_t field = 0; field < table.fields(); ++field) {
        if (field == in || field == out)
            continue;
        std::optional<RFFileSigns> signs = signsBy(table, field, amounts, false);
        std::optional<RFFileSigns> newestFirst = signsBy(table, field, amounts, true);
        if (signs.has_value() == newestFirst.has_value()) // equal amounts fit both orders
            continue;
        RFFileSigns& found = signs ? *signs : *newestFirst;
        fillByWords(table, amounts, found);
        return found;
    }
    return {};
}

std::optional<RFFilePair> rfFindPair(const RFFileTable& table, const std::vector<size_t>& fields) {
    for (const size_t one : fields)
        for (const size_t other : fields) {
            size_t filled[] = {0, 0};
            bool isPair = one < other;
            for (size_t row = 0; row < table.rows() && isPair; ++row) {
                const bool hasOne = table.number(row, one) != 0, hasOther = table.number(row, other) != 0;
                const auto isText = [&](size_t field) {
                    return table.cell(row, field) != Cell::blank && !table.isNumber(row, field);
                };
                isPair = !(hasOne && hasOther) && !isText(one) && !isText(other);
                filled[0] += hasOne;
                filled[1] += hasOther;
            }
            if (isPair && filled[0] > 0 && filled[1] > 0 && 2 * (filled[0] + filled[1]) > table.rows())
                return RFFilePair{one, other};
        }
    return std::nullopt;
}
