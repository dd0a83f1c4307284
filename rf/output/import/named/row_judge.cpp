/*
 * Tells the records of an imported file from its sums: which rows to drop, which to ask about, and
 * what the rest adds up to. Rows arrive one at a time in the order of the file, through leavesOut
 * when the select takes them off, or through add once they are in the table. Both append to
 * m_amounts, and the index there is the row number that the other methods use. judge comes last:
 * it searches these numbers for sums, turns likely and doubtful ones into a question, and takes
 * the proven ones away before addUp totals the others.
 */
#include "rf/output/import/named/row_judge.h"

#include "rf/output/import/named/name_mapping.h"
#include "runtime/text/characters.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <array>
#include <utility>

namespace {

using Name = RFFileKnowledge::Name;

constexpr size_t kFields = 64; // that are remembered

// Fields from 64 on have no bit, since a shift that wide is undefined. They count neither as
// filled nor as certain.
uint64_t bitOf(size_t field) {
    return field < kFields ? uint64_t(1) << field : 0;
}

// "Summe:", "Grand Total", "Gesamt"; banks end with "Endsaldo", which is the opening balance and all payments.
bool callsItselfSum(std::u16string_view text) {
    const std::u16string words = ShrLower(text);
    return std::ranges::any_of(std::array{u"sum", u"total", u"gesamt", u"somm", u"saldo", u"balance"},
                               [&](const char16_t* word) { return words.find(word) != words.npos; });
}

// Pads and never cuts: 12.5 with 2 digits and a decimal comma becomes "12,50", and 12 gets its
// point first and ends as "12,00".
std::u16string textOfSum(const RFDecimal& sum, int digits, char16_t decimalPoint) {
    std::u16string text = sum.toText();
    const size_t point = std::min(text.find(u'.'), text.size());
    if (digits > 0 && point == text.size())
        text += u'.';
    if (digits > 0)
        text.resize(std::max(text.size(), point + 1 + size_t(digits)), u'0');
    std::ranges::replace(text, u'.', decimalPoint);
    return text;
}

} // namespace

// The lists point into m_targets, which is const and so keeps its elements in place; a copied
// judge would still point into the old one. Keys that are numbers get into neither list of
// numbers.
RFRowJudge::RFRowJudge(const RFItemImport& items, std::vector<Target> targets, bool isFromProgram)
    : m_items(items), m_targets(std::move(targets)), m_isWary(isFromProgram) {
    std::vector<const Target*> wholeNumbers;
    for (const Target& target : m_targets) {
        const RFColumnDef& column = columnOf(target);
        const bool isKey = column.flags.has(RFColumnFlag::key);
        if (rfIsText(column.type))
            m_texts.push_back(&target);
        else if (rfIsNumeric(column.type) && !isKey)
            (items.isWhole(target.column) ? wholeNumbers : m_numbers).push_back(&target);
        if (!rfIsText(column.type) || isKey)
            m_certainFields |= bitOf(target.field);
    }
    // Counted before the whole numbers go behind, so that an index below m_amountCount is an
    // amount. With two amounts and one whole number the count is 2, and index 2 is the whole one.
    m_amountCount = m_numbers.size();
    m_isWary |= m_amountCount == 0;
    m_numbers.insert(m_numbers.end(), wholeNumbers.begin(), wholeNumbers.end());
    m_amounts = RFFileAmounts(m_numbers.size());
}

const RFColumnDef& RFRowJudge::columnOf(const Target& target) const {
    return m_items.table().columns[size_t(target.column)];
}

// The item is the place in the table, or -1 for a line that never got there. The callers set the
// numbers afterwards without naming a row, so the row has to be appended first.
void RFRowJudge::addRow(const RFNamedRows& rows, int item) {
    const auto [unit, number] = rows.at();
    RFFileAmounts::Row row = {number, 0, item};
    for (size_t field = 0; field < std::min(rows.values.size(), kFields); ++field)
        if (std::ranges::any_of(rows.values[field].text, [](char16_t c) { return !ShrIsBlank(c); }))
            row.filled |= bitOf(field);
    m_amounts.add(row);
    if (m_unit.empty())
        m_unit = unit;
}

bool RFRowJudge::leavesOut(const RFNamedRows& rows, const AmountReader& read) {
    const auto textOf = [&](const Target& target) {
        return target.field < rows.values.size() ? rows.values[target.field].text : std::u16string_view();
    };
    // A blank text takes no line off here, whatever the answer says. The first column that takes
    // the line off also gives the text for its place.
    const auto told = std::ranges::find_if(m_texts, [&](const Target* target) {
        return target->answer && !textOf(*target).empty() && target->answer->takesOff(textOf(*target));
    });
    if (told == m_texts.end())
        return false;
    addRow(rows, -1);
    // No table row holds these numbers, so they are read from the text of the file.
    for (size_t i = 0; i < m_numbers.size(); ++i)
        m_amounts.set(i, RFFileAmounts::unitsOf(read(m_numbers[i]->field, textOf(*m_numbers[i])).view()));
    m_leftOut.push_back(rows.place() + u" \"" + ShrOnOneLine(ShrTrim(textOf(**told))) + u'"');
    return true;
}

// Has to follow the import of the row at once, as m_items.row() tells which one is meant.
void RFRowJudge::add(const RFNamedRows& rows) {
    addRow(rows, m_items.row());
    for (size_t i = 0; i < m_numbers.size(); ++i)
        m_amounts.set(i, RFFileAmounts::unitsOf(m_items.table().primary.item(m_items.row(), m_numbers[i]->column)));
}

// Blank for a row without an item, and so also for a proven sum once judge has taken its item
// away.
std::u16string_view RFRowJudge::textOf(size_t row, const Target& target) const {
    const int item = m_amounts.rows[row].item;
    return item < 0 ? u"" : ShrTrim(m_items.table().primary.item(item, target.column).text);
}

Name RFRowJudge::nameOf(size_t row) const {
    int names = 0;
    for (const Target* const target : m_texts) {
        const std::u16string_view text = textOf(row, *target);
        if (callsItselfSum(text))
            return Name::sum;
        // A text that repeats the row above does not count. Below "Miller, Rent" the row "Miller,
        // Deposit" has one new text and stays open; with two new ones it is a record.
        names += !text.empty() && (row == 0 || text != textOf(row - 1, *target));
    }
    return names < 2 ? Name::any : Name::record;
}

std::u16string RFRowJudge::placeOf(size_t row) const {
    const std::u16string line = m_unit + u' ' + ShrIntegerText(m_amounts.rows[row].number);
    for (const Target* const target : m_texts)
        if (const std::u16string_view text = textOf(row, *target); !text.empty())
            return line + u" \"" + ShrOnOneLine(text) + u'"';
    return line;
}

std::vector<int32_t> RFRowJudge::judge(RFImportDoubts& doubts, char16_t decimalPoint) {
    // When the select already vouches for the whole, no sums are searched and no question is
    // asked. Numbers are looked at for this only where there are no texts.
    const bool areRecords = std::ranges::any_of(m_texts.empty() ? m_numbers : m_texts, [](const Target* target) {
        return target->answer && target->answer->isWhole;
    });
    const RFFileSums sums =
        areRecords ? RFFileSums()
                   : rfFindSums(m_amounts, {m_amountCount == 0 ? m_numbers.size() : m_amountCount, m_certainFields,
                                            m_isWary, [this](size_t row) { return nameOf(row); }});
    if (!sums.likely.empty() || !sums.doubtful.empty())
        ask(sums, doubts);
    std::vector<int32_t> ids;
    for (const size_t row : sums.proven) {
        // The place comes first, because it reads the text through the item. Then the item becomes
        // -1, which makes addUp pass over the row.
        m_leftOut.push_back(placeOf(row));
        ids.push_back(m_items.table().primary.row(std::exchange(m_amounts.rows[row].item, -1)).id);
    }
    doubts.leftOut = m_leftOut;
    if (!m_leftOut.empty())
        ShrLog(ShrLogSeverity::warning, u"Left out, as they are no records: " + rfListOfNames(m_leftOut));
    addUp(doubts, decimalPoint);
    return ids;
}

void RFRowJudge::ask(const RFFileSums& sums, RFImportDoubts& doubts) const {
    const std::vector<size_t>& named = sums.likely.empty() ? sums.doubtful : sums.likely;
    const auto listOf = [this](const std::vector<size_t>& rows) {
        std::vector<std::u16string> places;
        for (const size_t row : rows)
            places.push_back(placeOf(row));
        return rfListOfNames(places);
    };
    std::u16string question = listOf(named);
    if (named.size() == 1 && named.front() > 0)
        question += u" may be no record, but the sum or balance of those from " + placeOf(0) + u" on";
    else
        question += u" may be no records, but sums or balances of others";
    if (!sums.likely.empty() && !sums.doubtful.empty())
        question += u"; look at " + listOf(sums.doubtful) + u", too";
    // The select may take off doubtful rows as well, but no others.
    const std::u16string select = selectWithout(named, sums.doubtful);
    question += select.empty()
                    ? u". Take out of the file what is none"
                    : (named.size() == 1 ? u". A select leaves it out: " : u". A select leaves them out: ") + select;
    const Target& first = m_texts.empty() ? *m_numbers.front() : *m_texts.front();
    std::u16string name = first.name;
    // Words that the select already leaves out stay in the name, or the new select would bring
    // their lines back: "Name - Total +".
    for (const std::u16string& word : first.answer ? first.answer->without : Texts())
        name += u" - " + word;
    const bool hasQuantities = m_numbers.size() > m_amountCount; // so that it is no account
    // A single suspect in the last row may be a closing balance, and then the first row may be the
    // opening one. The list {0, last} is in order, as selectWithout needs it.
    if (!hasQuantities && named.size() == 1 && named.front() > 0 && named.front() + 1 == m_amounts.rows.size())
        if (const std::u16string both = selectWithout({0, named.front()}, {}); !both.empty())
            question += u". If " + placeOf(0) + u" is the balance before them: " + both;
    doubts.add(question + u". If all others are records: " + rfSelectAs(columnOf(first), name + u" +"));
}

// The name that leaves out these rows and no records; nothing where there is none.
std::u16string RFRowJudge::selectWithout(const std::vector<size_t>& rows, const std::vector<size_t>& others) const {
    // Tries the text columns in turn: the texts of the rows become words behind a minus, as in
    // "Name - Total - Saldo", and the finished name is read back and tried on all rows. Both lists
    // must be sorted, because they are searched by halves.
    constexpr size_t kMostWords = 10;
    for (const Target* const target : m_texts) {
        Texts words = target->answer ? target->answer->without : Texts();
        for (const size_t row : rows)
            if (const std::u16string text(textOf(row, *target)); std::ranges::count(words, text) == 0)
                words.push_back(text);
        std::u16string name = target->name;
        for (const std::u16string& word : words)
            name += u" - " + word;
        const std::optional<RFSelectAnswer> answer = rfReadAnswer(name);
        // A row that is taken off must be in one of the lists, and one that stays must not be
        // among those to leave out.
        const auto isTold = [&](size_t row) {
            return answer->takesOff(textOf(row, *target))
                       ? std::ranges::binary_search(rows, row) || std::ranges::binary_search(others, row)
                       : !std::ranges::binary_search(rows, row);
        };
        // The row gets to the end only if each one passes. With an unreadable name or too many
        // words it stays at 0, and the next column has its turn.
        size_t row = 0;
        while (answer && words.size() <= kMostWords && row < m_amounts.rows.size() &&
               (m_amounts.rows[row].isLeftOut() || isTold(row)))
            ++row;
        if (row == m_amounts.rows.size() && name.find(u'"') == name.npos)
            return rfSelectAs(columnOf(*target), name);
    }
    return {};
}

// People compare the sums with those of the bank or the till.
void RFRowJudge::addUp(RFImportDoubts& doubts, char16_t decimalPoint) const {
    // Whole numbers lie behind m_amountCount and are not added up. Neither are balances, whose
    // total would say nothing.
    for (size_t i = 0; i < m_amountCount; ++i) {
        if (m_amounts.isBalance(i))
            continue;
        const int column = m_numbers[i]->column;
        RFDecimal sum = RFDecimal::fromInteger(0);
        for (size_t row = 0; row < m_amounts.rows.size(); ++row)
            if (const int item = m_amounts.rows[row].item; item >= 0)
                if (const RFValueView amount = m_items.table().primary.item(item, column); !amount.isNull())
                    sum = sum + amount.asDecimal();
        doubts.sums.push_back(m_items.table().columns[size_t(column)].name + u' ' +
                              textOfSum(sum, m_items.digitsKept(column), decimalPoint));
    }
}
