/*
 * Finds out whether rows that were just imported are in the database table already. rfRowsSince
 * picks these rows and rfDayOfImport the column that dates them; the search then selects stored
 * rows by key, or by day among the latest, and hands them to RFRowPairs for comparison.
 * rfAreTheSame judges the result and rfTellEarlierRows puts it into words. rfCheckWhenSaved has
 * the search repeated within the transaction of the save, where stored rows whose keys are known
 * from before are passed over. Rows go in by rising id, as rfRowsSince returns them.
 */
#include "rf/output/import/earlier_import.h"

#include "rf/data/database/connection.h"
#include "rf/data/database/retrieve/result_columns.h"
#include "rf/data/database/update/save_check.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/row_identity.h"
#include "rf/output/import/row_pairs.h"
#include "runtime/database/select/sql_text.h"
#include "runtime/text/datetime_input.h"
#include "runtime/text/folding.h"
#include "runtime/text/text.h"
#include "runtime/value/datetime_text.h"

#include <algorithm>
#include <climits>
#include <ranges>
#include <set>
#include <unordered_map>

namespace {

using Among = RFEarlierRows::Among;

// Whoever sends a file again has sent it lately. Among all rows of a table of millions, each day would take a second.
// They are counted, for numbers may have gaps of any size.
std::u16string amongTheLatest(int count, const RFColumnTable& table, const RFStoredColumns& stored,
                              CVTransaction& transaction) {
    // Holds for any row, so that a caller can still append conditions with AND. It is also the
    // answer when there is no counted key, no way to limit a select, or no number to read.
    const std::u16string all = u"1 = 1";
    const auto isCounted = [](const RFColumnDef& column) {
        return rfIsKey(column) && column.flags.has(RFColumnFlag::identity);
    };
    const auto key = std::ranges::find_if(table.columns, isCounted);
    const std::u16string_view limit = stored.writer.dialect().firstRows;
    if (key == table.columns.end() || limit.empty())
        return all;
    const std::u16string& name = stored.name(int(key - table.columns.begin()));
    // The least of the latest numbers is the bound. With rows 1 to 100 and 1001 to 1100 and a
    // count of 150 it is 51; the highest number less 150 would be 950 and leave out fifty rows.
    const std::u16string latest =
        ShrSqlWithLimit(u"SELECT " + name + u" FROM " + stored.table + u" ORDER BY " + name + u" DESC", limit, count);
    const auto statement = ShrDbPrepare(transaction, u"SELECT MIN(" + name + u") FROM (" + latest + u") latest");
    constexpr ShrDbWanted kWanted[] = {{RFValueType::number}};
    if (!statement)
        return all;
    statement->fetchAs(kWanted);
    // MIN over an empty table still gives a row, with null in it.
    if (!statement->execute({}) || !statement->fetch() || statement->row()[0].isNull())
        return all;
    return name + u" >= " + ShrIntegerText(int64_t(statement->row()[0].number));
}

// " AND day >= ...": from the first day of these rows to their last. Some may have none.
bool appendDays(std::u16string& select, const RFColumnTable& table, std::span<const int> rows, int day,
                RFStoredColumns& stored) {
    const auto dayOf = [&](int row) { return table.primary.item(row, day, false); };
    int oldest = rows[0], latest = oldest;
    for (const int row : rows) {
        // Starts from a row that may have no day, so the first row with a day takes its place
        // whatever the comparison says.
        if (dayOf(oldest).isNull() || (!dayOf(row).isNull() && rfCompareValues(dayOf(row), dayOf(oldest)) < 0))
            oldest = row;
        if (rfCompareValues(dayOf(row), dayOf(latest)) > 0)
            latest = row;
    }
    // Stored rows without a day are selected too, since they may belong to imported rows without
    // one.
    select += u" AND (" + stored.name(day) + u" IS NULL OR " + stored.name(day) + u" >= ";
    bool isWritten = stored.appendValue(select, day, dayOf(oldest), nullptr);
    select += u" AND " + stored.name(day) + u" <= ";
    isWritten = stored.appendValue(select, day, dayOf(latest), nullptr) && isWritten;
    select += u')';
    // If false, the text is incomplete and the caller must drop it.
    return isWritten;
}

// Some tables keep days as texts, in any way of writing them.
std::optional<RFDateTime> dayIn(const RFValueView& value) {
    if (value.type == RFValueType::date || value.type == RFValueType::datetime)
        return value.dateTime;
    // Plain digits such as 20240315 do not count as a day: they may as well be a number kept as
    // text.
    const bool mayBeDay = value.type == RFValueType::string && value.text.find_first_of(u"./-") != value.text.npos;
    return mayBeDay ? ShrDateTimeParse(value.text, ShrDateTimeKind::date) : std::nullopt;
}

// " WHERE id IN (1, 2)", a few at a time, so that an index finds them. Numbers that follow each other are a range.
std::vector<std::u16string> conditionsByKey(const RFColumnTable& table, std::span<const int> rows, int key,
                                            RFStoredColumns& stored) {
    constexpr size_t kMostValues = 500;
    std::vector<std::u16string> conditions;
    const auto valueOf = [&](int row) { return table.primary.item(row, key, false); };
    const auto [least, most] =
        std::ranges::minmax(rows, [&](int a, int b) { return rfCompareValues(valueOf(a), valueOf(b)) < 0; });
    const auto numberOf = [&](int row) { return valueOf(row).asNumber(); };
    std::u16string range = stored.name(key) + u" >= ";
    // A range is used when the numbers fill more than half of it: 100 rows from 501 to 640 span
    // 139, less than 200. Stored rows in the gaps are read as well and left to the comparison. If
    // a value cannot be written, the lists below are tried.
    if (rows.size() > 1 && rfIsNumeric(table.columns[size_t(key)].type) &&
        numberOf(most) - numberOf(least) < 2 * double(rows.size()) &&
        stored.appendValue(range, key, valueOf(least), nullptr) &&
        stored.appendValue(range += u" AND " + stored.name(key) + u" <= ", key, valueOf(most), nullptr))
        return {range};
    // 1200 rows make three conditions, of 500, 500 and 200 values; find runs a statement for each.
    for (size_t at = 0; at < rows.size(); at += kMostValues) {
        std::u16string condition = stored.name(key) + u" IN (";
        for (const int row : rows.subspan(at, std::min(kMostValues, rows.size() - at))) {
            condition += condition.ends_with(u'(') ? u"" : u", ";
            // One value that cannot be written spoils the list, so the whole table is searched
            // instead of missing a row.
            if (!stored.appendValue(condition, key, valueOf(row), nullptr))
                return {u"1 = 1"};
        }
        conditions.push_back(condition + u')');
    }
    return conditions;
}

// Rows with a known key do not count.
RFEarlierRows find(RFRowframe& report, CVTransaction& transaction, std::span<const int> rows, int day, Among among,
                   std::set<std::u16string> known = {}) {
    // A hundred such files may have come since, and a table has other sources, too.
    const int64_t latest = among == Among::newest ? 2 * std::ssize(rows) + 10'000 : 100 * std::ssize(rows) + 50'000;
    const RFColumnTable& table = *report.instance.columns;
    RFStoredColumns stored(report, transaction);
    RFRowPairs pairs(table, stored, rows, day);
    std::vector<int> columns = pairs.columns();
    // Columns up to here are compared. Those added below only tell stored rows apart, and must
    // stay behind them, as the reading loop splits each row at this count.
    const size_t count = columns.size();
    for (int column = 1; column < table.count() && pairs.keys().empty(); ++column)
        if (rfIsKey(table.columns[size_t(column)]))
            columns.push_back(column);
    std::u16string select;
    for (const int column : columns)
        select += (select.empty() ? u"SELECT " : u", ") + stored.name(column);
    select += u" FROM " + stored.table + u" WHERE ";
    std::vector<std::u16string> conditions;
    if (!pairs.keys().empty()) {
        // Only the first key column narrows the select; if there are more, rows that differ in the
        // others come along.
        conditions = conditionsByKey(table, rows, pairs.keys()[0], stored);
    } else {
        // For 300 rows, Among::newest looks at the latest 10,600 and a wider search at 80,000;
        // Among::all sets no limit.
        conditions = {among == Among::all
                          ? u"1 = 1"
                          : amongTheLatest(int(std::min<int64_t>(latest, INT_MAX)), table, stored, transaction)};
        // The days are written to a text of their own, so that a failure leaves the condition as
        // it was and only makes the search wider.
        if (std::u16string days; day != 0 && appendDays(days, table, rows, day, stored))
            conditions[0] += days;
    }
    const std::vector<ShrDbWanted> wanted = rfWantedFor(table, columns);
    for (const std::u16string& condition : conditions) {
        const auto statement = ShrDbPrepare(transaction, select + condition);
        if (!statement)
            return {.obstacle = transaction.errorText};
        statement->fetchAs(wanted);
        for (bool isRead = statement->execute({}); isRead && !pairs.areAllFound() && statement->fetch();) {
            const std::span<const RFValueView> values = statement->row();
            std::u16string key;
            // Without added key columns the key stays empty, and the row is compared in any case.
            // Otherwise the line feed keeps even a key of empty parts from looking like none.
            for (const RFValueView& part : values.subspan(count))
                key += part.asText() + u'\n';
            // insert does two things: it passes over a row whose key is known, and it remembers a
            // new key for the result, from which a later search can start.
            if (key.empty() || known.insert(std::move(key)).second)
                pairs.meet({values.begin(), values.begin() + ptrdiff_t(count)});
        }
        // The loop also ends when reading fails. What was found until then is dropped, as it could
        // pass for a full answer.
        if (statement->status < 0)
            return {.obstacle = statement->errorText};
    }
    // Rows of this report that are new but not saved yet cannot come from the select. Those with a
    // lower id than the first of these rows were there before, and count as earlier ones. This
    // needs the row with the least id in front.
    const int32_t first = table.primary.row(rows[0]).id;
    for (int row = 0; row < table.primary.rowCount(); ++row)
        if (table.primary.row(row).isNew() && table.primary.row(row).id < first) {
            std::vector<RFValueView> values;
            for (const int column : pairs.columns())
                values.push_back(table.primary.item(row, column, false));
            pairs.meet(values);
        }
    // Must come last, when the stored rows and the unsaved ones have both been met.
    pairs.pairTheRest();
    return {.rows = pairs.same,
            .changed = pairs.changed,
            .alike = pairs.alike,
            .hasOthers = pairs.hasOthers,
            .areByKey = !pairs.keys().empty(),
            .known = std::move(known)};
}

std::u16string placesOf(const RFRowframe& report, std::span<const int> rows) {
    constexpr size_t kMostPlaces = 20;
    std::u16string places;
    // Goes one step beyond the limit, to write the dots: 25 rows give twenty places and "...".
    for (size_t i = 0; i < rows.size() && i <= kMostPlaces; ++i)
        places += (i == 0 ? u"" : u", ") + (i < kMostPlaces ? rfPlaceInFile(report, rows[i]) : std::u16string(u"..."));
    return places;
}

} // namespace

std::u16string rfPlaceInFile(const RFRowframe& report, int row) {
    const RFColumnTable& table = *report.instance.columns;
    const std::u16string place = table.rows().imported.placeOf(table.primary.row(row).id);
    // Keeps what follows the last colon and blank: "a: b: c" gives "c".
    return place.substr(place.rfind(u": ") + 2);
}

// Looks for rows that share a key among the imported ones themselves. A row equal to the first
// with its key goes to `same`; of those that differ, only the first is kept, together with the row
// it collides with.
RFRepeatedRows rfFindRepeatedRows(const RFColumnTable& table, std::span<const int> rows) {
    const std::vector<int> keys = RFRowIdentity(table).keys;
    const auto valueOf = [&](int row, int column) { return table.primary.item(row, column, false); };
    std::unordered_map<std::u16string, int> first; // by key
    first.reserve(rows.size());
    RFRepeatedRows repeated;
    for (const int row : rows) {
        std::u16string key;
        // The zero between the parts keeps 1 and 23 apart from 12 and 3.
        for (const int column : keys)
            key += valueOf(row, column).asText() + u'\0';
        // A row without a complete key cannot repeat another one.
        if (keys.empty() || std::ranges::any_of(keys, [&](int column) { return valueOf(row, column).isNull(); }))
            continue;
        // emplace leaves a known key as it is, so later rows are compared with the first that had
        // it, not with each other.
        const auto [known, isNew] = first.emplace(std::move(key), row);
        if (isNew)
            continue;
        int column = 1;
        while (column < table.count() &&
               valueOf(row, column).asText() == valueOf(known->second, column).asText()) // null and nothing, too
            ++column;
        if (column == table.count())
            repeated.same.push_back(row);
        else if (!repeated.other)
            repeated.other = {row, known->second};
    }
    return repeated;
}

std::vector<int> rfRowsSince(const RFColumnTable& table, int32_t firstId) {
    std::vector<int> rows;
    for (int row = 0; row < table.primary.rowCount(); ++row)
        if (table.primary.row(row).id >= firstId && table.primary.row(row).isNew())
            rows.push_back(row);
    // The buffer may have its rows in another order, and find takes the first of these for the one
    // with the least id.
    std::ranges::sort(rows, {}, [&](int row) { return table.primary.row(row).id; });
    return rows;
}

int rfDayOfImport(const RFColumnTable& table, std::span<const int> rows) {
    // One value that is not a day rules the column out; nulls are passed over without being
    // counted.
    const auto countDays = [&](int column) {
        int days = 0;
        for (const int row : rows) {
            const RFValueView value = table.primary.item(row, column, false);
            if (!value.isNull() && !dayIn(value))
                return 0;
            days += !value.isNull();
        }
        return days;
    };
    int day = 0, most = 0;
    // Column 0 stands for none. Of columns with equally many days the leftmost wins, because a
    // later one must have more.
    for (int column = 1; column < table.count(); ++column)
        if (const int days = countDays(column); days > most) {
            day = column;
            most = days;
        }
    return day;
}

bool rfAreTheSame(const RFColumnTable& table, const RFEarlierRows& earlier, std::span<const int> rows, int day) {
    const std::vector<int>& same = earlier.rows;
    // A key names its row, so a single match is enough.
    if (earlier.areByKey)
        return !same.empty();
    // With a day, one match is enough, too. Without key and day it takes at least two, and half of
    // the rows: of ten rows, four are too few and five go on to the test below.
    if (day != 0 || same.size() < 2 || 2 * same.size() < rows.size())
        return day != 0 && !same.empty();
    std::set<std::u16string> all;
    for (const int row : rows) {
        std::u16string values;
        // Keys are left out, for a number of its own would make any row look different.
        for (int column = 1; column < table.count(); ++column)
            if (!rfIsKey(table.columns[size_t(column)]))
                values += table.primary.item(row, column, false).asText() + u'\0';
        all.insert(std::move(values));
    }
    // The set drops repetitions, so the sizes agree only if no two rows are alike. Rows that
    // repeat each other say too little to be recognized by their values.
    return all.size() == rows.size();
}

RFEarlierRows rfFindEarlierRows(RFRowframe& report, std::span<const int> rows, int day, Among among) {
    // find relies on at least one row, as it starts from rows[0].
    if (rows.empty() || report.table->updateTable.empty() || !report.table->connection.hasDatabase())
        return {};
    const RFDbContext context = RFDbContext::open(report);
    // Without a connection the result is empty and names no obstacle, so rfTellEarlierRows says
    // nothing about it.
    return context ? find(report, *context, rows, day, among) : RFEarlierRows();
}

// Returns a power of ten from which numbers can be given, at least ten times the highest in use,
// or 0 if there is none up to kLast. A highest of 1,234 gives 1,000,000, and 250,000 gives
// 10,000,000.
int64_t rfFreeNumbers(RFRowframe& report, int column) {
    constexpr int64_t kFirst = 1'000'000, kLast = 1'000'000'000, kRoom = 10;
    const RFDbContext context = RFDbContext::open(report);
    if (!context)
        return 0;
    const RFStoredColumns stored(report, *context);
    const auto statement = ShrDbPrepare(*context, u"SELECT MAX(" + stored.name(column) + u") FROM " + stored.table);
    constexpr ShrDbWanted kWanted[] = {{RFValueType::number}};
    if (!statement)
        return 0;
    statement->fetchAs(kWanted);
    const bool isRead = statement->execute({}) && statement->fetch() && !statement->row()[0].isNull();
    // If nothing can be read, kLast as the highest drives the loop beyond the limit, and the
    // result is 0. This holds for an empty table, too.
    const auto highest = isRead ? int64_t(statement->row()[0].number) : kLast;
    int64_t free = kFirst;
    while (free < kRoom * highest && free <= kLast)
        free *= kRoom;
    return free <= kLast ? free : 0;
}

void rfCheckWhenSaved(RFRowframe& report, int32_t firstId, int day, std::set<std::u16string> known) {
    // The check returns the reason against saving, or an empty text. It keeps the id and not the
    // rows, whose positions may change until then.
    report.instance.states.of<RFSaveCheck>().refuse =
        [firstId, day, known = std::move(known)](RFRowframe& saved, CVTransaction& transaction) {
            const std::vector<int> rows = rfRowsSince(*saved.instance.columns, firstId);
            if (rows.empty())
                return std::u16string();
            // find gets a copy of the known keys, so a second attempt to save starts from the same
            // set. A search that fails finds no rows, and does not stop the save.
            const RFEarlierRows earlier = find(saved, transaction, rows, day, Among::newest, known);
            return rfAreTheSame(*saved.instance.columns, earlier, rows, day)
                       ? rfTellEarlierRows(saved, earlier, rows, day) + u". Somebody has saved them meanwhile"
                       : std::u16string();
        };
}

std::u16string rfTellEarlierRows(const RFRowframe& report, const RFEarlierRows& earlier, std::span<const int> rows,
                                 int day) {
    const std::u16string& table = report.table->updateTable;
    if (!earlier.obstacle.empty())
        return table + u" could not be searched for these rows: " + earlier.obstacle;
    std::u16string alike;
    if (!earlier.alike.empty()) {
        alike = placesOf(report, earlier.alike) + u" may be in " + table + u" already, with another value";
        // If there are only doubtful rows, their sentence is the whole text; otherwise it comes
        // last and needs a capital letter.
        if (earlier.rows.empty())
            return alike;
        alike[0] = ShrUpper(alike.substr(0, 1))[0];
    }
    if (earlier.rows.empty())
        return {};
    const RFDataBuffer& buffer = report.instance.columns->primary;
    std::set<std::u16string> days;
    // dayIn can be relied on here if `day` comes from rfDayOfImport, which takes no column with a
    // value that is not a day. ISO dates sort as texts in the order of time, so the ends of the
    // set are the first and the last day.
    for (const int row : earlier.rows)
        if (day != 0 && !buffer.item(row, day, false).isNull())
            days.insert(rfFormatIsoDate(*dayIn(buffer.item(row, day, false))));
    const size_t count = rows.size(), some = earlier.rows.size();
    // Three of ten rows read "3 of 10 rows are", a single row that was found "its row is".
    std::u16string text = some < count ? ShrIntegerText(int64_t(some)) + u" of " + ShrIntegerText(int64_t(count)) +
                                             (some == 1 ? u" rows is" : u" rows are")
                          : count == 1 ? u"its row is"
                                       : u"all " + ShrIntegerText(int64_t(count)) + u" rows are";
    text += u" in " + table + u" already";
    if (!days.empty())
        text += days.size() == 1 ? u", of " + *days.begin() : u", from " + *days.begin() + u" to " + *days.rbegin();
    if (!earlier.changed.empty())
        text += u". With other values there: " + placesOf(report, earlier.changed);
    return text + (alike.empty() ? u"" : u". ") + alike;
}
