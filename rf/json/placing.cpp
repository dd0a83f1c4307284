/*
 * Decides which column takes which member of a JSON row. By position, the columns are walked in
 * order next to the members; by meta index or by name, a list of wanted names is prepared once and
 * looked up in each row. cellsOf compares a row's names with those of the row before and works out
 * the pairs anew if they differ; otherwise it just exchanges the value pointers. Names are views,
 * so the document must outlive the use of the cells.
 */
#include "rf/json/placing.h"

#include "rf/json/format.h"
#include "runtime/text/folding.h"

#include <algorithm>
#include <cstring>

namespace {

bool isSameName(std::u16string_view a, std::u16string_view b) {
    // Keeps an unnamed array element apart from a member whose name is empty, and keeps null
    // pointers away from memcmp.
    if (!a.data() || !b.data())
        return a.data() == b.data();
    return a.size() == b.size() && std::memcmp(a.data(), b.data(), a.size() * sizeof(char16_t)) == 0;
}

} // namespace

RFJsonPlacing RFJsonPlacing::byPosition(const RFColumnTable& table, const RFJsonColumnRange& range) {
    return {table, range};
}

RFJsonPlacing RFJsonPlacing::byMetaIndex(const RFColumnTable& table, const RFJsonColumnRange& range,
                                         const JsonNode& metaColumns) {
    std::vector<std::u16string_view> names(size_t(metaColumns.GetCount()));
    for (const JsonNode& entry : metaColumns) {
        const std::optional<std::u16string_view> name = entry.GetMemberString(u"name");
        // A missing index counts as 0, one that is no integer drops the entry. Negative ones
        // become huge as size_t and fail the range test.
        const std::optional<int32_t> index = entry.FindMember(u"index") ? entry.GetMemberInt(u"index") : 0;
        if (name && index && size_t(*index) < names.size())
            names[size_t(*index)] = *name;
    }
    RFJsonPlacing placing(table, range);
    placing.m_wanted = placing.inOrder(names);
    // Gaps go only after the columns were dealt out. With names at 0 and 2, the gap at 1 has used
    // up the second column, so the last name still gets the third.
    std::erase_if(*placing.m_wanted, [](const Cell& cell) { return !cell.name.data(); });
    return placing;
}

RFJsonPlacing RFJsonPlacing::byName(const RFColumnTable& table) {
    RFJsonPlacing placing(table, {});
    placing.m_wanted.emplace();
    for (int number = 1; number < table.count(); ++number)
        if (const RFColumnDef& column = table.columns[size_t(number)]; column.isFetched())
            placing.m_wanted->push_back({number, rfJsonColumnName(column)});
    return placing;
}

std::span<const RFJsonPlacing::Cell> RFJsonPlacing::cellsOf(const JsonNode& row) {
    // takeMembers must run for every row, since the lines below read the pointers it stores.
    if (!takeMembers(row))
        m_cells = m_wanted ? wantedOf(row) : inOrder(m_names);
    for (Cell& cell : m_cells)
        cell.value = m_members[cell.member];
    return m_cells;
}

// True when they have the names of the row before.
bool RFJsonPlacing::takeMembers(const JsonNode& row) {
    const size_t count = size_t(row.GetCount());
    bool isAlike = count == m_names.size();
    m_members.resize(count);
    m_names.resize(count);
    size_t index = 0;
    for (const JsonNode& member : row) {
        // The loop goes on after a difference, because all names and pointers of this row are
        // needed.
        isAlike = isAlike && isSameName(m_names[index], member.GetMemberName());
        m_names[index] = member.GetMemberName();
        m_members[index++] = &member;
    }
    return isAlike;
}

std::vector<RFJsonPlacing::Cell> RFJsonPlacing::inOrder(std::span<const std::u16string_view> names) const {
    const size_t end = m_range.last > 0 ? std::min(size_t(m_range.last), names.size()) : names.size();
    std::vector<Cell> cells;
    size_t member = size_t(std::max(m_range.first, 1) - 1);
    // With first 2, last 3 and target 4, the second and third values go to columns 4 and 5 if a
    // retrieve fills both. A column that it does not fill is passed over without using up a value,
    // unless the value bears its name.
    for (int number = std::max(m_range.target, 1); number < m_table->count() && member < end; ++number) {
        const RFColumnDef& column = m_table->columns[size_t(number)];
        const std::u16string_view name = names[member];
        if (column.isFetched())
            cells.push_back({number, name, member++});
        else if (name.data() && shrIsSameText(name, rfJsonColumnName(column)))
            ++member;
    }
    return cells;
}

std::vector<RFJsonPlacing::Cell> RFJsonPlacing::wantedOf(const JsonNode& row) const {
    std::vector<Cell> cells;
    for (const Cell& wanted : *m_wanted)
        if (const JsonNode* member = row.FindMember(wanted.name))
            cells.push_back(
                {wanted.column, wanted.name, size_t(std::ranges::lower_bound(m_members, member) - m_members.begin())});
    return cells;
}
