// What went out, where the amounts of a file have no signs: the balance, a mark or a word beside them tells it, or the
// user.
#include "rf/output/import/named/book_sides.h"
#include "rf/output/import/named/row_judge.h"
#include "runtime/log.h"

#include <algorithm>

// Compares the first and the last filled day of the first target with a date column. Lines that
// are left out and blank days count as 0 and are passed over from both ends. A first day 100 and a
// last day 130 give -30, so the oldest comes first. Equal days, or none, give unknown, and no
// later date column is tried. The balance is then read in that order.
RFDayOrder RFRowJudge::orderOfDays() const {
    for (const Target& target : m_targets) {
        if (!rfIsDateTime(columnOf(target).type))
            continue;
        const auto dayAt = [&](const RFFileAmounts::Row& row) {
            const RFValueView day =
                row.isLeftOut() ? RFValueView() : m_items.table().primary.item(row.item, target.column);
            return day.isNull() ? 0 : day.dateTime.dayNumber();
        };
        int64_t first = 0, last = 0;
        for (size_t row = 0; row < m_amounts.rows.size() && first == 0; ++row)
            first = dayAt(m_amounts.rows[row]);
        for (size_t row = m_amounts.rows.size(); row > 0 && last == 0; --row)
            last = dayAt(m_amounts.rows[row - 1]);
        const int64_t order = first - last;
        return order < 0 ? RFDayOrder::oldestFirst : order > 0 ? RFDayOrder::newestFirst : RFDayOrder::unknown;
    }
    return RFDayOrder::unknown;
}

// "Paid out", where the select takes "Paid in" alone.
bool RFRowJudge::askForOtherField(size_t amount, RFImportDoubts& doubts) const {
    const Target& target = *m_numbers[amount];
    const RFLooseField::Numbers amounts = m_amounts.allOf(amount);
    for (const RFLooseField& loose : m_loose)
        for (const RFLooseField::Numbers* const others : loose.readings())
            if (!(target.answer && target.answer->isWhole) && rfAreInTurn(amounts, *others)) {
                // The first field that fits ends the search, so an amount gets one such question
                // at most. With the amount "Paid in" and the loose field "Paid out", the select
                // offered reads "Paid in - Paid out".
                doubts.add(target.name + u" is blank where the file has " + loose.name + u". If that went out: " +
                           rfSelectAs(columnOf(target), target.name + u" - " + loose.name) +
                           u". If it has nothing to do with it: " + selectAllOf(target));
                return true;
            }
    return false;
}

// Only where all amounts are without a sign: what came in never becomes an expense by chance.
void RFRowJudge::findSigns(size_t amount, RFImportDoubts& doubts) {
    const RFLooseField::Numbers amounts = m_amounts.allOf(amount);
    const auto isPositive = [](int64_t units) { return units > 0; };
    // One amount above 0 must be there to go on. The steps behind this line, down to
    // leaveOutOpening, count on a list that is not empty.
    if (std::ranges::none_of(amounts, isPositive) || m_marks[amount].isSigned)
        return;
    const std::u16string& name = m_numbers[amount]->name;
    const RFColumnDef& column = columnOf(*m_numbers[amount]);
    // The balance goes first, since it can settle single rows. True means that it has set the
    // signs or asked a question, and a second question about marks or words would then contradict
    // it or repeat it.
    if (findSignsByBalance(amount, doubts))
        return;
    if (m_marks[amount].given && m_marks[amount].none)
        doubts.add(name + u" has a mark such as CR behind some amounts alone. If the others went out: " +
                   rfSelectAs(column, u"- " + name) + u". If not: " + rfSelectAs(column, name + u" +"));
    else
        askForSide(amount, doubts);
}

bool RFRowJudge::findSignsByBalance(size_t amount, RFImportDoubts& doubts) {
    const RFLooseField::Numbers amounts = m_amounts.allOf(amount);
    const std::u16string& name = m_numbers[amount]->name;
    // In the signs, -1 is what went out, 1 what came in, and 0 what is not known. Blank amounts,
    // zeros and lines left out need no sign and are not open.
    const auto isOpen = [&](const RFFileSigns& signs, size_t row) {
        return signs[row] == 0 && amounts[row] > 0 && !m_amounts.rows[row].isLeftOut();
    };
    for (const RFLooseField& loose : m_loose)
        for (const RFLooseField::Numbers* const balances : loose.readings()) {
            std::optional<RFFileSigns> signs = rfSignsByBalance(amounts, *balances, orderOfDays());
            // A single row has no balance before it to compare with, so rfSignsByBalance may give
            // nothing. If the loose field has fractions and the file no quantities, it is still
            // taken for a balance, and the row begins with its sign unknown.
            const bool isSingle = amounts.size() == 1 && loose.hasFractions() && !hasQuantities();
            if (!signs && !isSingle)
                continue;
            if (!signs)
                signs = RFFileSigns(amounts.size());
            // Other loose fields may fill in what the balance left open, so this stands before
            // apply, which writes the signs to the table.
            rfLearnSigns(*signs, amounts, m_loose);
            leaveOutOpening(amounts, *balances);
            apply(*signs, amount);
            size_t row = 0;
            // One question names the first open row, not a list of them. The signs that are known
            // have been applied by then. Without an open row, the negative amounts are told in a
            // warning and the user has nothing to answer.
            while (row < signs->size() && !isOpen(*signs, row))
                ++row;
            if (row < signs->size())
                doubts.add(placeOf(row) + u": nothing tells whether its " + name +
                           u" came in or went out. Give it its sign, or let the balance before it stand in the file. "
                           u"If all amounts are as they should be: " +
                           rfSelectAs(columnOf(*m_numbers[amount]), name + u" +"));
            else if (std::ranges::count(*signs, -1) > 0)
                ShrLog(ShrLogSeverity::warning,
                       name + u" has no signs: what went out, as " + loose.name + u" tells, is below 0");
            return true;
        }
    // The table keeps the balance, too, and may want its amounts as they are.
    for (size_t i = 0; i < m_amountCount; ++i) {
        const std::optional<RFFileSigns> signs =
            i == amount ? std::nullopt : rfSignsByBalance(amounts, m_amounts.allOf(i), orderOfDays());
        // Both directions must occur: a column that only rises or only falls along with the amount
        // is no reason to ask. This loop asks and leaves the amounts unchanged, unlike the one
        // above.
        if (!signs || std::ranges::count(*signs, 1) == 0 || std::ranges::count(*signs, -1) == 0)
            continue;
        doubts.add(name + u" has no signs, and " + m_numbers[i]->name +
                   u" goes up and down by it. Give what went out a sign. If all amounts are as they should be: " +
                   selectAllOf(*m_numbers[amount]));
        return true;
    }
    return false;
}

// Beside a balance, a row without an amount and a day opens the account.
void RFRowJudge::leaveOutOpening(const RFLooseField::Numbers& amounts, const RFLooseField::Numbers& balances) {
    // The opening line can stand at either end, as a file may run from old to new or from new to
    // old.
    for (const size_t row : {size_t(0), amounts.size() - 1}) {
        // One bit stands for one field. What remains are the certain fields that this row lacks
        // and the other rows fill. With certain fields 111, this row 100, and others 110 and 111,
        // it goes from 011 to 010, which is not 0, so the row differs from the records.
        uint64_t common = m_certainFields & ~m_amounts.rows[row].filled;
        for (size_t other = 0; other < amounts.size(); ++other)
            if (other != row)
                common &= m_amounts.rows[other].filled;
        // With a single row, both ends are the same row and there are no others to differ from, so
        // it is kept.
        if (amounts.size() > 1 && !m_amounts.rows[row].isLeftOut() && amounts[row] == RFFileAmounts::kNone &&
            row < balances.size() && balances[row] != RFFileAmounts::kNone && common != 0)
            m_openings.push_back(row);
    }
}

// Changes rows with a sign below 0. Unknown ones keep their amount, and a line without an item has
// no row in the table to write to.
void RFRowJudge::apply(const RFFileSigns& signs, size_t amount) {
    const int column = m_numbers[amount]->column;
    for (size_t row = 0; row < signs.size(); ++row) {
        const int item = m_amounts.rows[row].item;
        if (signs[row] >= 0 || item < 0)
            continue;
        // The amount is negated as a decimal and goes back as text, with the decimal point of the
        // region: 12.5 becomes "-12.5", or "-12,5" where that is a comma.
        std::u16string text = m_items.table().primary.item(item, column).asDecimal().negated().toText();
        std::ranges::replace(text, u'.', m_region.decimalPoint);
        m_items.goToRow(item);
        m_items.put(column, text);
        // The copy in m_amounts has to follow the table, or later steps would still see the amount
        // without its sign.
        m_amounts.set(row, amount, -m_amounts.at(row, amount));
    }
}

// A field with one word or two may tell what went out, in any language.
void RFRowJudge::askForSide(size_t amount, RFImportDoubts& doubts) const {
    constexpr size_t kMostRowsOfOneSide = 10; // on a day on which nothing came in
    if (hasQuantities())
        return;
    std::u16string fields, word;
    for (const RFLooseField& loose : m_loose) {
        const std::vector<std::u16string>& words = loose.words();
        // A field with one word is asked about for up to 10 rows, and only if there are certain
        // fields; with 11 rows it is passed over. Words that rfIsTaken knows need no question, but
        // a single unknown one among them keeps the field.
        if (words.empty() ||
            (words.size() == 1 && (m_certainFields == 0 || m_amounts.rows.size() > kMostRowsOfOneSide)) ||
            std::ranges::all_of(words, [](const std::u16string& one) { return rfIsTaken(one).has_value(); }))
            continue;
        // The select can show one word as its example, so the last word of the last field listed
        // wins. For a field with "IN" and "OUT" it ends in "- OUT".
        word = words.back();
        fields += (fields.empty() ? u"" : u"; ") + (loose.name.empty() ? u"a column without a heading" : loose.name) +
                  u" has \"" + words.front() + (words.size() == 1 ? u"" : u"\" and \"" + word) + u'"';
    }
    const std::u16string& name = m_numbers[amount]->name;
    const RFColumnDef& column = columnOf(*m_numbers[amount]);
    if (!fields.empty())
        doubts.add(name + u" has no signs, and " + fields +
                   u". If a word says that an amount went out, a select names it, as in: " +
                   rfSelectAs(column, name + u" - " + word) + u". If none does: " + rfSelectAs(column, name + u" +"));
}
