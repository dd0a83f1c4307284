#include "rf/output/import/named/row_judge.h"

#include "rf/output/import/named/book_sides.h"
#include "rf/output/import/named/name_mapping.h"
#include "runtime/text/characters.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <array>
#include <bit>
#include <utility>

namespace {

using Name = RFFileKnowledge::Name;

constexpr size_t kFields = 64; // that are remembered

uint64_t bitOf(size_t field) {
    return field < kFields ? uint64_t(1) << field : 0;
}

// "Summe:", "Grand Total", "Gesamt"; banks end with "Endsaldo", which is the opening balance and all payments.
bool callsItselfSum(std::u16string_view text) {
    const std::u16string words = ShrLower(text);
    return std::ranges::any_of(std::array{u"sum", u"total", u"gesamt", u"somm", u"saldo", u"balance"},
                               [&](const char16_t* word) { return words.find(word) != words.npos; });
}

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

RFRowJudge::RFRowJudge(RFItemImport& items, const ShrRegion& region, std::vector<Target> targets,
                       std::vector<RFLooseField> loose, bool isFromProgram)
    : m_items(items), m_region(region), m_targets(std::move(targets)), m_isWary(isFromProgram),
      m_loose(std::move(loose)) {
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
    m_amountCount = m_numbers.size();
    m_isWary |= m_amountCount == 0;
    m_numbers.insert(m_numbers.end(), wholeNumbers.begin(), wholeNumbers.end());
    m_amounts = RFFileAmounts(m_numbers.size());
    m_marks.resize(m_amountCount);
}

const RFColumnDef& RFRowJudge::columnOf(const Target& target) const {
    return m_items.table().columns[size_t(target.column)];
}

void RFRowJudge::addRow(const RFNamedRows& rows, int item) {
    const auto [unit, number] = rows.at();
    RFFileAmounts::Row row = {number, 0, item};
    for (size_t field = 0; field < std::min(rows.values.size(), kFields); ++field)
        if (std::ranges::any_of(rows.values[field].text, [](char16_t c) { return !ShrIsBlank(c); }))
            row.filled |= bitOf(field);
    m_amounts.add(row);
    if (m_unit.empty())
        m_unit = unit;
    for (RFLooseField& loose : m_loose)
        loose.add(loose.field < rows.values.size() ? rows.values[loose.field].text : u"", m_region);
}

bool RFRowJudge::leavesOut(const RFNamedRows& rows, const AmountReader& read) {
    const auto textOf = [&](const Target& target) {
        return target.field < rows.values.size() ? rows.values[target.field].text : std::u16string_view();
    };
    const auto told = std::ranges::find_if(m_targets, [&](const Target& target) {
        return target.answer && !rfIsNumeric(columnOf(target).type) && !textOf(target).empty() &&
               target.answer->takesOff(textOf(target));
    });
    if (told == m_targets.end())
        return false;
    addRow(rows, -1);
    for (size_t i = 0; i < m_numbers.size(); ++i)
        m_amounts.set(m_amounts.rows.size() - 1, i,
                      RFFileAmounts::unitsOf(read(m_numbers[i]->field, textOf(*m_numbers[i])).view()));
    m_leftOut.push_back(rows.place() + u" \"" + ShrOnOneLine(ShrTrim(textOf(*told))) + u'"');
    return true;
}

const RFRowJudge::Target* RFRowJudge::goesOn(const RFNamedRows& rows) const {
    const auto isFilled = [](const RFNamedValue& value) { return !ShrTrim(value.text).empty(); };
    if (m_amounts.rows.empty() || m_amounts.rows.back().isLeftOut() ||
        std::ranges::count_if(rows.values, isFilled) != 1)
        return nullptr;
    const auto text = std::ranges::find_if(m_texts, [&](const Target* target) {
        return target->answer && target->answer->goesOn && target->field < rows.values.size() &&
               isFilled(rows.values[target->field]);
    });
    return text == m_texts.end() ? nullptr : *text;
}

void RFRowJudge::add(const RFNamedRows& rows) {
    addRow(rows, m_items.row());
    const size_t row = m_amounts.rows.size() - 1;
    for (size_t i = 0; i < m_numbers.size(); ++i) {
        const RFValueView item = m_items.table().primary.item(m_items.row(), m_numbers[i]->column);
        m_amounts.set(row, i, RFFileAmounts::unitsOf(item));
        if (i >= m_amountCount || item.isNull())
            continue;
        std::u16string text(ShrTrim(rows.values[m_numbers[i]->field].text));
        const bool isMarked = !text.empty() && !ShrIsDigit(text.back()) && rfTakeSideOfBook(text) &&
                              (ShrIsDigit(text.back()) || text.front() == u'-');
        m_marks[i].taken |= isMarked && text.front() == u'-';
        m_marks[i].given |= isMarked && text.front() != u'-';
        m_marks[i].none |= !isMarked;
        m_marks[i].isSigned |= m_amounts.at(row, i) < 0;
    }
    if (!m_loose.empty() && std::ranges::all_of(m_marks, &Marks::isSigned))
        m_loose.clear();
}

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

std::vector<int32_t> RFRowJudge::judge(RFImportDoubts& doubts, const std::set<size_t>& fieldsWithSigns) {
    const int last = m_items.row();
    for (size_t i = 0; i < m_amountCount; ++i)
        if (!askForOtherField(i, doubts) && !m_numbers[i]->answer && !fieldsWithSigns.contains(m_numbers[i]->field))
            findSigns(i, doubts);
    m_items.goToRow(last);
    const bool areRecords = std::ranges::any_of(m_texts.empty() ? m_numbers : m_texts, [](const Target* target) {
        return target->answer && target->answer->isWhole;
    });
    RFFileSums sums =
        areRecords ? RFFileSums()
                   : rfFindSums(m_amounts, {m_amountCount == 0 ? m_numbers.size() : m_amountCount, m_certainFields,
                                            m_isWary, [this](size_t row) { return nameOf(row); }});
    for (const size_t row : m_openings) {
        std::erase(sums.likely, row);
        std::erase(sums.doubtful, row);
        if (std::ranges::count(sums.proven, row) == 0)
            sums.proven.push_back(row);
    }
    if (!sums.likely.empty() || !sums.doubtful.empty())
        ask(sums, doubts);
    if (!areRecords)
        askForTexts(sums, doubts);
    std::vector<int32_t> ids;
    for (const size_t row : sums.proven) {
        m_leftOut.push_back(placeOf(row));
        ids.push_back(m_items.table().primary.row(std::exchange(m_amounts.rows[row].item, -1)).id);
    }
    doubts.leftOut = m_leftOut;
    if (!m_leftOut.empty())
        ShrLog(ShrLogSeverity::warning, u"Left out, as they are no records: " + rfListOfNames(m_leftOut));
    addUp(doubts);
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
    if (!sums.likely.empty() && !sums.doubtful.empty() && sums.doubtful.back() > 0)
        question += u"; look at " + listOf(sums.doubtful) + u", too";
    const std::u16string select = selectWithout(named, sums.doubtful);
    question += select.empty()
                    ? u". Take out of the file what is none"
                    : (named.size() == 1 ? u". A select leaves it out: " : u". A select leaves them out: ") + select;
    const bool hasQuantities = m_numbers.size() > m_amountCount; // so that it is no account
    if (!hasQuantities && named.size() == 1 && named.front() > 0 && named.front() + 1 == m_amounts.rows.size())
        if (const std::u16string both = selectWithout({0, named.front()}, {}); !both.empty())
            question += u". If " + placeOf(0) + u" is the balance before them: " + both;
    const Target& first = m_texts.empty() ? *m_numbers.front() : *m_texts.front();
    doubts.add(question + u". If all others are records: " + selectAs(first, u" +"));
}

// With what it says already.
std::u16string RFRowJudge::selectAs(const Target& target, std::u16string_view ending) const {
    std::u16string name = target.name;
    for (const std::u16string& word : target.answer ? target.answer->without : Texts())
        name += u" - " + word;
    if (target.answer && target.answer->goesOn)
        name += u" ...";
    return rfSelectAs(columnOf(target), name + std::u16string(ending));
}

// "18/04,DEBIT PURCHASE,18.40" is followed by ",BAKERY SMITH,": banks write long texts in several lines.
void RFRowJudge::askForTexts(const RFFileSums& sums, RFImportDoubts& doubts) const {
    for (size_t row = 1; row < m_amounts.rows.size() && m_amountCount > 0; ++row)
        for (const Target* const target : m_texts)
            if (target->field > 0 && m_amounts.rows[row].filled == bitOf(target->field) &&
                std::ranges::count(sums.proven, row) + std::ranges::count(sums.doubtful, row) == 0)
                return doubts.add(placeOf(row) + u" has nothing else, and may go on with the line above it: " +
                                  selectAs(*target, u" ...") + u". If it is a record: " + selectAs(*target, u" +"));
}

// The name that leaves out these rows and no records; nothing where there is none.
std::u16string RFRowJudge::selectWithout(const std::vector<size_t>& rows, const std::vector<size_t>& others) const {
    constexpr size_t kMostWords = 10;
    for (const Target* const target : m_texts) {
        if (std::ranges::any_of(rows, [&](size_t row) { return textOf(row, *target).empty(); }))
            continue;
        Texts words = target->answer ? target->answer->without : Texts();
        for (const size_t row : rows)
            if (const std::u16string text(textOf(row, *target)); std::ranges::count(words, text) == 0)
                words.push_back(text);
        std::u16string name = target->name;
        for (const std::u16string& word : words)
            name += u" - " + word;
        if (target->answer && target->answer->goesOn)
            name += u" ...";
        const std::optional<RFSelectAnswer> answer = rfReadAnswer(name);
        const auto isTold = [&](size_t row) {
            return answer->takesOff(textOf(row, *target))
                       ? std::ranges::binary_search(rows, row) || std::ranges::binary_search(others, row)
                       : !std::ranges::binary_search(rows, row);
        };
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
void RFRowJudge::addUp(RFImportDoubts& doubts) const {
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
                              textOfSum(sum, m_items.digitsKept(column), m_region.decimalPoint));
    }
}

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
                doubts.add(target.name + u" is blank where the file has " + loose.name + u". If that went out: " +
                           rfSelectAs(columnOf(target), target.name + u" - " + loose.name) +
                           u". If it has nothing to do with it: " + selectAs(target, u" +"));
                return true;
            }
    return false;
}

// Only where all amounts are without a sign: what came in never becomes an expense by chance.
void RFRowJudge::findSigns(size_t amount, RFImportDoubts& doubts) {
    const RFLooseField::Numbers amounts = m_amounts.allOf(amount);
    const auto isPositive = [](int64_t units) { return units > 0; };
    if (std::ranges::none_of(amounts, isPositive) || m_marks[amount].isSigned)
        return;
    const std::u16string& name = m_numbers[amount]->name;
    const RFColumnDef& column = columnOf(*m_numbers[amount]);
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
    const auto isOpen = [&](const RFFileSigns& signs, size_t row) {
        return signs[row] == 0 && amounts[row] > 0 && !m_amounts.rows[row].isLeftOut();
    };
    for (const RFLooseField& loose : m_loose)
        for (const RFLooseField::Numbers* const balances : loose.readings()) {
            std::optional<RFFileSigns> signs = rfSignsByBalance(amounts, *balances, orderOfDays());
            const bool isSingle = amounts.size() == 1 && loose.hasFractions();
            if (!signs && !isSingle)
                continue;
            if (!signs)
                signs = RFFileSigns(amounts.size());
            rfLearnSigns(*signs, amounts, m_loose);
            leaveOutOpening(amounts, *balances);
            apply(*signs, amount);
            size_t row = 0;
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
        if (!signs || std::ranges::count(*signs, 1) == 0 || std::ranges::count(*signs, -1) == 0)
            continue;
        doubts.add(name + u" has no signs, and " + m_numbers[i]->name +
                   u" goes up and down by it. Give what went out a sign. If all amounts are as they should be: " +
                   selectAs(*m_numbers[amount], u" +"));
        return true;
    }
    return false;
}

// Beside a balance, a row without an amount and a day opens the account.
void RFRowJudge::leaveOutOpening(const RFLooseField::Numbers& amounts, const RFLooseField::Numbers& balances) {
    for (const size_t row : {size_t(0), amounts.size() - 1}) {
        uint64_t common = m_certainFields & ~m_amounts.rows[row].filled;
        for (size_t other = 0; other < amounts.size(); ++other)
            if (other != row)
                common &= m_amounts.rows[other].filled;
        if (amounts.size() > 1 && !m_amounts.rows[row].isLeftOut() && amounts[row] == RFFileAmounts::kNone &&
            row < balances.size() && balances[row] != RFFileAmounts::kNone && std::popcount(common) > 1)
            m_openings.push_back(row);
    }
}

void RFRowJudge::apply(const RFFileSigns& signs, size_t amount) {
    const int column = m_numbers[amount]->column;
    for (size_t row = 0; row < signs.size(); ++row) {
        const int item = m_amounts.rows[row].item;
        if (signs[row] >= 0 || item < 0)
            continue;
        std::u16string text = m_items.table().primary.item(item, column).asDecimal().negated().toText();
        std::ranges::replace(text, u'.', m_region.decimalPoint);
        m_items.goToRow(item);
        m_items.put(column, text);
        m_amounts.set(row, amount, -m_amounts.at(row, amount));
    }
}

// A field with one word or two may tell what went out, in any language.
void RFRowJudge::askForSide(size_t amount, RFImportDoubts& doubts) const {
    constexpr size_t kMostRowsOfOneSide = 10;
    std::u16string fields, word;
    for (const RFLooseField& loose : m_loose) {
        const std::vector<std::u16string>& words = loose.words();
        if (words.empty() || (words.size() == 1 && m_amounts.rows.size() > kMostRowsOfOneSide) ||
            std::ranges::any_of(words, [](const std::u16string& one) { return rfIsTaken(one).has_value(); }))
            continue;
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
