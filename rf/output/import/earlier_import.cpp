#include "rf/output/import/earlier_import.h"

#include "rf/data/database/connection.h"
#include "rf/data/database/retrieve/result_columns.h"
#include "rf/data/database/update/stored_columns.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/row_identity.h"
#include "runtime/database/select/sql_text.h"
#include "runtime/text/datetime_input.h"
#include "runtime/text/folding.h"
#include "runtime/text/text.h"
#include "runtime/value/datetime_text.h"

#include <algorithm>
#include <map>
#include <ranges>
#include <set>

namespace {

// Whoever sends a file again has sent it lately. Among all rows of a table of millions, each day would take a second.
// They are counted, for numbers may have gaps of any size.
std::u16string amongTheLatest(int count, const RFColumnTable& table, const RFStoredColumns& stored,
                              CVTransaction& transaction) {
    const std::u16string all = u"1 = 1";
    const auto isCounted = [](const RFColumnDef& column) {
        return rfIsKey(column) && column.flags.has(RFColumnFlag::identity);
    };
    const auto key = std::ranges::find_if(table.columns, isCounted);
    const std::u16string_view limit = stored.writer.dialect().firstRows;
    if (key == table.columns.end() || limit.empty())
        return all;
    const std::u16string& name = stored.name(int(key - table.columns.begin()));
    const std::u16string latest =
        ShrSqlWithLimit(u"SELECT " + name + u" FROM " + stored.table + u" ORDER BY " + name + u" DESC", limit, count);
    const auto statement = ShrDbPrepare(transaction, u"SELECT MIN(" + name + u") FROM (" + latest + u") latest");
    constexpr ShrDbWanted kWanted[] = {{RFValueType::number}};
    if (!statement)
        return all;
    statement->fetchAs(kWanted);
    if (!statement->execute({}) || !statement->fetch() || statement->row()[0].isNull())
        return all;
    return name + u" >= " + ShrIntegerText(int64_t(statement->row()[0].number));
}

// " AND day >= ...": from the first day of these rows to their last. Some may have none.
bool appendDays(std::u16string& select, const RFColumnTable& table, int first, int day, RFStoredColumns& stored) {
    const auto dayOf = [&](int row) { return table.primary.item(row, day, false); };
    int oldest = first, latest = first;
    for (int row = first + 1; row < table.primary.rowCount(); ++row) {
        if (dayOf(oldest).isNull() || (!dayOf(row).isNull() && rfCompareValues(dayOf(row), dayOf(oldest)) < 0))
            oldest = row;
        if (rfCompareValues(dayOf(row), dayOf(latest)) > 0)
            latest = row;
    }
    select += u" AND (" + stored.name(day) + u" IS NULL OR " + stored.name(day) + u" >= ";
    bool isWritten = stored.appendValue(select, day, dayOf(oldest), nullptr);
    select += u" AND " + stored.name(day) + u" <= ";
    isWritten = stored.appendValue(select, day, dayOf(latest), nullptr) && isWritten;
    select += u')';
    return isWritten;
}

// Some tables keep days as texts, in any way of writing them.
std::optional<RFDateTime> dayIn(const RFValueView& value) {
    if (value.type == RFValueType::date || value.type == RFValueType::datetime)
        return value.dateTime;
    const bool mayBeDay = value.type == RFValueType::string && value.text.find_first_of(u"./-") != value.text.npos;
    return mayBeDay ? ShrDateTimeParse(value.text, ShrDateTimeKind::date) : std::nullopt;
}

using Part = std::vector<RFValue>; // of a row
struct IsLess {
    bool operator()(const Part& a, const Part& b) const {
        return std::ranges::lexicographical_compare(
            a, b, [](const RFValue& one, const RFValue& other) { return rfCompareValues(one, other) < 0; });
    }
};

class EarlierRows {
public:
    EarlierRows(const RFColumnTable& table, int first, int day, RFStoredColumns& stored)
        : m_table(table), m_stored(stored), m_hasDay(day != 0) {
        const int end = table.primary.rowCount();
        for (int column = 1; column < table.count(); ++column) {
            const RFColumnDef& definition = table.columns[size_t(column)];
            const auto isFilled = [&](int row) { return !valueOf(row, column).isNull(); };
            const auto rows = std::views::iota(first, end);
            if (!definition.isFetched() || !(rfIsWritable(definition) || rfIsKey(definition)) ||
                std::ranges::none_of(rows, isFilled))
                continue;
            if (column == day || (!rfIsText(definition.type) && std::ranges::all_of(rows, isFilled)))
                m_inAll.push_back(m_columns.size());
            m_columns.push_back(column);
        }
        std::vector<size_t> keys;
        for (size_t i = 0; i < m_columns.size(); ++i)
            if (rfIsKey(table.columns[size_t(m_columns[i])]) &&
                std::ranges::all_of(std::views::iota(first, end),
                                    [&](int row) { return !valueOf(row, m_columns[i]).isNull(); }))
                keys.push_back(i);
        m_isByKey = !keys.empty() && std::ranges::count_if(table.columns, rfIsKey) == std::ssize(keys);
        if (m_isByKey)
            m_inAll = std::move(keys);
        for (int row = first; row < end; ++row)
            m_awaited.emplace(partOf([&](size_t i) { return valueOf(row, m_columns[i]); }), row);
    }

    const std::vector<int>& columns() const { return m_columns; }
    bool areAllFound() const { return m_awaited.empty(); }
    bool isByKey() const { return m_isByKey; }

    // One that the database has, or an earlier file.
    template <typename Value>
    void meet(Value value) {
        const auto isSame = [&](const auto& awaited) {
            for (size_t i = 0; i < m_columns.size(); ++i)
                if (const RFValueView ours = valueOf(awaited.second, m_columns[i]), theirs = value(i);
                    !ours.isNull() && !m_stored.isSame(m_columns[i], ours, theirs) &&
                    !(rfIsText(ours.type) && shrIsSameText(ShrTrim(ours.text), ShrTrim(theirs.text)))) // by a trigger
                    return false;
            return true;
        };
        const auto [begin, end] = m_awaited.equal_range(partOf(value));
        if (m_isByKey) {
            for (auto row = begin; row != end; ++row) {
                m_found.rows.push_back(row->second);
                if (!isSame(*row))
                    m_found.changed.push_back(row->second);
            }
            m_awaited.erase(begin, end);
        } else if (const auto row = std::find_if(begin, end, isSame); row != end) {
            m_found.rows.push_back(row->second);
            m_awaited.erase(row);
        } else if (begin != end && m_hasDay && m_inAll.size() > 1) {
            m_alike.insert(partOf(value));
        }
    }

    RFEarlierRows found() {
        std::ranges::sort(m_found.rows);
        std::ranges::sort(m_found.changed);
        for (const auto& [part, row] : m_awaited)
            if (m_alike.contains(part))
                m_found.alike = std::min(m_found.alike.value_or(row), row);
        return std::move(m_found);
    }

private:
    RFValueView valueOf(int row, int column) const { return m_table.primary.item(row, column, false); }
    template <typename Value>
    Part partOf(Value value) const {
        Part part;
        for (const size_t i : m_inAll)
            part.emplace_back(value(i));
        return part;
    }

    const RFColumnTable& m_table;
    RFStoredColumns& m_stored;
    const bool m_hasDay;         // else equal numbers say nothing
    bool m_isByKey = false;      // each row of the file has its own, which tells it whatever else has changed
    std::vector<int> m_columns;  // that the file fills
    std::vector<size_t> m_inAll; // of these: the day, and what each row has
    std::multimap<Part, int, IsLess> m_awaited;
    std::set<Part, IsLess> m_alike; // of rows with other texts
    RFEarlierRows m_found;
};

} // namespace

int rfDayOfImport(const RFColumnTable& table, int count) {
    const int end = table.primary.rowCount();
    const auto countDays = [&](int column) {
        int days = 0;
        for (int row = end - count; row < end; ++row) {
            const RFValueView value = table.primary.item(row, column, false);
            if (!value.isNull() && !dayIn(value))
                return 0;
            days += !value.isNull();
        }
        return days;
    };
    int day = 0, most = 0;
    for (int column = 1; column < table.count(); ++column)
        if (const int days = countDays(column); days > most) {
            day = column;
            most = days;
        }
    return day;
}

bool rfAreTheSame(const RFColumnTable& table, const std::vector<int>& rows, int count, int day) {
    if (day != 0 || rows.size() < 2 || 2 * rows.size() < size_t(count))
        return day != 0 && !rows.empty();
    std::set<Part, IsLess> all;
    const int end = table.primary.rowCount();
    for (int row = end - count; row < end; ++row) {
        Part values;
        for (int column = 1; column < table.count(); ++column)
            if (!rfIsKey(table.columns[size_t(column)]))
                values.emplace_back(table.primary.item(row, column, false));
        all.insert(std::move(values));
    }
    return all.size() == size_t(count);
}

RFEarlierRows rfFindEarlierRows(RFRowframe& report, int count, int day, RFEarlierRows::Among among) {
    constexpr int kLatest = 200'000; // that have come since the file
    const RFColumnTable& table = *report.instance.columns;
    const RFTable& source = *report.table;
    const int end = table.primary.rowCount(), first = end - count;
    if (count <= 0 || first < 0 || source.updateTable.empty() || !source.connection.hasDatabase())
        return {};
    const RFDbContext context = RFDbContext::open(report);
    if (!context)
        return {};
    RFStoredColumns stored(report, *context);
    EarlierRows earlier(table, first, day, stored);
    std::u16string select;
    for (const int column : earlier.columns())
        select += (select.empty() ? u"SELECT " : u", ") + stored.name(column);
    select +=
        u" FROM " + stored.table + u" WHERE " +
        (among == RFEarlierRows::Among::all ? u"1 = 1" : amongTheLatest(count + kLatest, table, stored, *context));
    if (std::u16string days; day != 0 && !earlier.isByKey() && appendDays(days, table, first, day, stored))
        select += days;
    const auto statement = ShrDbPrepare(*context, select);
    if (!statement)
        return {.obstacle = context->errorText};
    const std::vector<ShrDbWanted> wanted = rfWantedFor(table, earlier.columns());
    statement->fetchAs(wanted);
    for (bool isRead = statement->execute({}); isRead && !earlier.areAllFound() && statement->fetch();)
        earlier.meet([&](size_t i) { return statement->row()[i]; });
    if (statement->status < 0)
        return {.obstacle = statement->errorText};
    for (int row = 0; row < first; ++row)
        if (table.primary.row(row).isNew())
            earlier.meet([&](size_t i) { return table.primary.item(row, earlier.columns()[i], false); });
    return earlier.found();
}

std::u16string rfTellEarlierRows(const RFRowframe& report, const RFEarlierRows& earlier, int count, int day) {
    if (!earlier.obstacle.empty())
        return report.table->updateTable + u" could not be searched for these rows: " + earlier.obstacle;
    const std::vector<int>& rows = earlier.rows;
    const RFDataBuffer& buffer = report.instance.columns->primary;
    const auto placeOf = [&](int row) {
        const std::u16string place = report.instance.columns->rows().imported.placeOf(buffer.row(row).id);
        return place.substr(place.rfind(u": ") + 2);
    };
    std::u16string alike;
    if (earlier.alike) {
        alike = placeOf(*earlier.alike) + u" may be in " + report.table->updateTable + u" already, with another text";
        alike[0] = ShrUpper(alike.substr(0, 1))[0];
    }
    if (rows.empty())
        return alike;
    std::set<std::u16string> days;
    for (const int row : rows)
        if (day != 0 && !buffer.item(row, day, false).isNull())
            days.insert(rfFormatIsoDate(*dayIn(buffer.item(row, day, false))));
    const std::u16string all = ShrIntegerText(count), some = ShrIntegerText(int64_t(rows.size()));
    std::u16string text = int(rows.size()) < count
                              ? some + u" of " + all + (rows.size() == 1 ? u" rows is" : u" rows are")
                          : count == 1 ? u"its row is"
                                       : u"all " + all + u" rows are";
    text += u" in " + report.table->updateTable + u" already";
    if (!days.empty())
        text += days.size() == 1 ? u", of " + *days.begin() : u", from " + *days.begin() + u" to " + *days.rbegin();
    constexpr size_t kMostPlaces = 20;
    for (size_t i = 0; i < earlier.changed.size() && i <= kMostPlaces; ++i)
        text += (i == 0 ? u". With other values there: " : u", ") +
                (i < kMostPlaces ? placeOf(earlier.changed[i]) : std::u16string(u"..."));
    return text + (alike.empty() ? u"" : u". ") + alike;
}
