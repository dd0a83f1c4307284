/*
 * Finds out which rows of an imported file a table already holds. The constructor chooses the
 * columns worth comparing, each call of meet takes one row of the table and looks for its partner
 * among the waiting rows of the file, and pairTheRest then pairs what is left by fewer values. It
 * must come after the last meet, for it works with the rows that meet has left on both sides. Rows
 * that find a partner leave the waiting ones, so none is reported as both the same and alike.
 */
#include "rf/output/import/row_pairs.h"

#include "rf/engine/rows/store/row_identity.h"
#include "runtime/text/folding.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <utility>

// Two lists are equal to the map when neither is less. This works only for lists built with the
// same choice of columns.
bool RFRowPairs::IsLess::operator()(const Values& a, const Values& b) const {
    return std::ranges::lexicographical_compare(
        a, b, [](const RFValue& one, const RFValue& other) { return rfCompareValues(one, other) < 0; });
}

RFRowPairs::RFRowPairs(const RFColumnTable& table, RFStoredColumns& stored, std::span<const int> rows, int day)
    : m_table(table), m_stored(stored), m_rows(rows.begin(), rows.end()) {
    std::vector<bool> isInAll, isKey;
    for (int column = 1; column < table.count(); ++column) {
        const RFColumnDef& definition = table.columns[size_t(column)];
        const auto isFilled = [&](int row) { return !table.primary.item(row, column, false).isNull(); };
        // A column that no row of the file fills could not tell rows apart, so it is left out.
        if (!definition.isFetched() || !(rfIsWritable(definition) || rfIsKey(definition)) ||
            std::ranges::none_of(rows, isFilled))
            continue;
        const bool isWhole = std::ranges::all_of(rows, isFilled);
        m_columns.push_back(column);
        // These values are looked up exactly, so texts and columns with gaps stay out: isSame
        // compares those more loosely afterwards.
        isInAll.push_back(column == day || (!rfIsText(definition.type) && isWhole));
        isKey.push_back(rfIsKey(definition) && isWhole);
        if (isKey.back())
            m_keys.push_back(column);
    }
    // Part of a key does not tell a row alone. If the table has two key columns and the file fills
    // one, the rows are compared as if there were no key.
    if (std::ranges::count_if(table.columns, rfIsKey) != std::ssize(m_keys))
        m_keys.clear();
    m_inAll = m_keys.empty() ? isInAll : isKey;
    // If the file does not fill the day, this is the number of columns, which later checks take as
    // having no day.
    m_day = size_t(std::ranges::find(m_columns, day) - m_columns.begin());
}

// Most tables have none of the rows, and nothing to compare.
void RFRowPairs::awaitRows() {
    // The exchange leaves m_rows empty, so that later calls from meet add nothing.
    for (const int row : std::exchange(m_rows, {}))
        m_awaited.emplace(valuesOf(m_inAll, [&](size_t i) { return valueOf(row, i); }), row);
}

// The column is a position in m_columns, not the number of a column in the table.
RFValueView RFRowPairs::valueOf(int row, size_t column) const {
    return m_table.primary.item(row, m_columns[column], false);
}

template <typename ValueOf>
RFRowPairs::Values RFRowPairs::valuesOf(const IsCompared& isCompared, ValueOf valueOf) const {
    Values values;
    for (size_t i = 0; i < m_columns.size(); ++i)
        if (isCompared[i])
            values.emplace_back(valueOf(i));
    return values;
}

// What the file does not tell of a row, others may have added. Triggers change the case and the blanks of texts.
bool RFRowPairs::isSame(int row, const std::vector<RFValueView>& other) {
    for (size_t i = 0; i < m_columns.size(); ++i)
        if (const RFValueView ours = valueOf(row, i), theirs = other[i];
            !ours.isNull() && !m_stored.isSame(m_columns[i], ours, theirs) &&
            !(rfIsText(ours.type) && shrIsSameText(ShrTrim(ours.text), ShrTrim(theirs.text))))
            return false;
    return true;
}

void RFRowPairs::meet(const std::vector<RFValueView>& other) {
    // Bounds the memory for rows of the table without a partner. Further ones are passed over.
    constexpr size_t kMostOthers = 50'000;
    awaitRows();
    const auto [begin, end] = m_awaited.equal_range(valuesOf(m_inAll, [&](size_t i) { return other[i]; }));
    // A key settles the matter: all waiting rows that have it are the same, and those with other
    // values are listed as changed, too. Rows of the table whose key is not in the file are not
    // kept, so pairTheRest then has nothing to pair and only sorts.
    if (!m_keys.empty()) {
        for (auto row = begin; row != end; ++row) {
            same.push_back(row->second);
            if (!isSame(row->second, other))
                changed.push_back(row->second);
        }
        m_awaited.erase(begin, end);
    } else if (const auto row =
                   std::find_if(begin, end, [&](const auto& known) { return isSame(known.second, other); });
               row != end) {
        same.push_back(row->second);
        // One row of the table uses up one row of the file, so two equal payments in the file need
        // two in the table.
        m_awaited.erase(row);
    } else if (m_day < m_columns.size() && m_others.size() < kMostOthers) {
        m_others.emplace_back(other.begin(), other.end());
    }
}

void RFRowPairs::pairTheRest() {
    constexpr size_t kFewestColumns = 3; // a day and a number alone come again
    IsCompared isCompared(m_columns.size(), true);
    for (size_t i = 0; i < m_columns.size(); ++i)
        isCompared[i] = !isText(i);
    // Texts are changed most freely, so they are ignored first. With a day, an amount and a text,
    // day and amount remain, which is enough; with a day and two texts, only the day would remain,
    // and the step is skipped.
    if (m_columns.size() >= kFewestColumns && std::ranges::count(isCompared, true) > 1)
        pairBy(isCompared);
    // The file overlaps with the table, so other values than texts may have been changed, too.
    for (size_t i = 0; i < m_columns.size() && m_columns.size() >= kFewestColumns && !same.empty(); ++i) {
        // Each round leaves out one column and needs all the others to be equal. Of day, amount
        // and text, the first round compares amount and text, the second day and text.
        isCompared.assign(m_columns.size(), true);
        isCompared[i] = false;
        pairBy(isCompared);
    }
    // Pairs beyond this count share only the day and one more value, which is why they set
    // hasOthers.
    const size_t close = alike.size();
    if (m_columns.size() >= kFewestColumns && !same.empty() && m_day < m_columns.size())
        pairOfKnownDays();
    hasOthers = !m_others.empty() || alike.size() > close;
    for (std::vector<int>* const rows : {&same, &changed, &alike})
        std::ranges::sort(*rows);
}

// Up to the last day that file and table share, all rows were there once. Who has split a payment has changed its
// amount and its text, and one more value is left of it.
void RFRowPairs::pairOfKnownDays() {
    // This is the number of a row, whose day is the limit. The caller has made sure that there is
    // such a row.
    const int latest = *std::ranges::max_element(
        same, [this](int a, int b) { return rfCompareValues(valueOf(a, m_day), valueOf(b, m_day)) < 0; });
    for (size_t i = 0; i < m_columns.size(); ++i) {
        IsCompared isCompared(m_columns.size());
        isCompared[m_day] = isCompared[i] = true;
        if (i != m_day)
            pairBy(isCompared, latest);
    }
}

void RFRowPairs::pairBy(const IsCompared& isCompared, int latest) {
    if (m_awaited.empty() || m_others.empty())
        return;
    // Indexes the rows of the table by the chosen values, then lets each waiting row of the file
    // take one of them.
    std::multimap<Values, size_t, IsLess> others;
    for (size_t i = 0; i < m_others.size(); ++i)
        others.emplace(valuesOf(isCompared, [&](size_t column) { return m_others[i][column].view(); }), i);
    std::vector<bool> isPaired(m_others.size());
    std::erase_if(m_awaited, [&](const auto& known) {
        const int row = known.second;
        // Rows after the last shared day are probably new and go on waiting.
        if (latest != kNone && rfCompareValues(valueOf(row, m_day), valueOf(latest, m_day)) > 0)
            return false;
        const auto other = others.find(valuesOf(isCompared, [&](size_t column) { return valueOf(row, column); }));
        if (other == others.end())
            return false;
        isPaired[other->second] = true;
        // Taken out at once, so that the next row with equal values has to find another partner.
        others.erase(other);
        alike.push_back(row);
        return true;
    });
    // The index map holds positions in m_others, so it is shortened only now, with the position
    // counted along.
    size_t at = 0;
    std::erase_if(m_others, [&](const Values&) { return isPaired[at++]; });
}
