/*
 * Guards the statements of an update against changing a wrong row or storing a wrong time.
 * `isUntouched` compares the stored row with what the report had read, `checkKey` looks for rows
 * of this update that took over an old key, and the others deal with hours that clocks repeat or
 * skip. New keys are collected by `noteNewKey` and sorted into a map at the next `checkKey`, so a
 * row must be noted before the next one is checked.
 */
#include "rf/data/database/update/row_checks.h"

#include "runtime/text/text.h"
#include "runtime/value/clocks.h"

#include <algorithm>

bool RFRowChecks::isUntouched(const RFUpdatedRow& row) {
    std::vector<int> columns;
    for (int column = 1; column < m_work.columns.count(); ++column)
        if (m_work.builder.identity.isFoundBy(row.row(), column))
            columns.push_back(column);
    const RFRowStatement select = m_work.builder.selectBefore(row, m_work.builder.fields(columns));
    // Without a usable select nothing is proved, so the row counts as changed.
    if (!select.obstacle.empty())
        return false;
    const auto found = m_work.find(select, columns);
    if (!found.isAlone)
        return false;
    // Compared here and not in the statement, so that `isSame` decides what counts as equal for
    // the column.
    for (size_t i = 0; i < columns.size(); ++i)
        if (!m_work.stored.isSame(columns[i], found.values[i], row.before(columns[i])))
            return false;
    return true;
}

// In small letters, because some databases compare keys without regard to case.
std::u16string RFRowChecks::keyOf(const RFUpdatedRow& row, RFValueVersion version) const {
    std::u16string text;
    // The line break keeps composed keys apart: "a", "bc" and "ab", "c" would both be "abc"
    // without it. Keys that differ only in case fall together here, which is why `checkKey`
    // compares the values afterwards.
    for (const int key : m_work.builder.identity.keys)
        text.append(row.value(key, version).asText()).append(u"\n");
    return ShrLower(text);
}

RFUpdateFailure RFRowChecks::checkKey(const RFUpdatedRow& row) {
    // `exchange` empties the list, so a renamed row gets into the map once.
    for (const RFUpdatedRow& renamed : std::exchange(m_renamed, {}))
        m_byNewKey.emplace(keyOf(renamed, RFValueVersion::current), renamed);
    if (m_byNewKey.empty())
        return std::nullopt;
    const auto [begin, end] = m_byNewKey.equal_range(keyOf(row, RFValueVersion::original));
    if (begin == end)
        return std::nullopt;
    // Rows that still wait must be written before the database is asked who has the key now.
    if (RFUpdateFailure failure = m_work.waiting.writeAll())
        return failure;
    const std::vector<int>& keys = m_work.builder.identity.keys;
    const RFRowStatement select =
        m_work.builder.selectByKey(row, RFValueVersion::original, m_work.builder.fields(keys));
    const auto found = m_work.find(select, keys);
    // Say row A went from key 1 to 2, and somebody had deleted row B, which had key 2. An UPDATE
    // for B would now hit A. The select by B's old key finds a single row with A's new key, so B
    // is reported as a conflict.
    const auto isFound = [&](const auto& entry) {
        return std::ranges::equal(keys, found.values, [&](int key, const RFValue& value) {
            return m_work.stored.isSame(key, entry.second.now(key), value);
        });
    };
    // Where keys are not unique, both rows may be there. Then the values of other columns find the right one.
    return found.isAlone && std::any_of(begin, end, isFound)
               ? RFUpdateFailure(RFUpdateError::conflict(RFMessage::rowChangedBeforeUpdate))
               : std::nullopt;
}

RFUpdateFailure RFRowChecks::checkTime(const RFUpdatedRow& row, int column) {
    if (row.before(column).type == RFValueType::datetime && row.before(column).dateTime.offset())
        return std::nullopt; // with its time zone offset, the time is unique
    const auto found = m_work.runner.findOtherHour(m_work.stored, column, row.before(column));
    // No row means that the time was shown once. A row is the other hour, and the remaining
    // outcomes are failures of the query.
    if (found.status == ShrDbOutcome::kNoRow)
        return std::nullopt;
    return found.succeeded()
               ? RFUpdateError::refused(u"The clocks showed the time in column " + m_work.stored.name(column) +
                                        u" twice: nobody can tell which of the two is meant.")
               : RFUpdateError::of(found);
}

RFUpdateFailure RFRowChecks::checkKeyTimes(const RFUpdatedRow& row) {
    for (const int key : m_work.builder.identity.keys)
        if (RFUpdateFailure failure = checkTime(row, key))
            return failure;
    return std::nullopt;
}

// MariaDB ignores time zone offsets. In the hour that is repeated when clocks are put back, it takes the first one.
bool RFRowChecks::becomesOtherHour(int column, const RFValueView& value) {
    // Only a time with an offset says which of the two hours it means. Where the dialect has a way
    // to write the offset, the database need not choose.
    if (value.type != RFValueType::datetime || value.isNull() || !value.dateTime.offset() ||
        !m_work.stored.writer.dialect().asZoned.first.empty())
        return false;
    const RFDateTime second = shrWithZone(value.dateTime.withoutZone());
    return second.offset() == value.dateTime.offset() && m_work.stored[column].oddity == ShrDbOddity::followsClocks;
}

bool RFRowChecks::isSkippedTime(int column, const RFValueView& value) {
    // Times from 5:00 on are not asked about, which saves the query.
    constexpr int kEndOfNight = 5;
    const std::u16string_view query = m_work.stored.writer.dialect().skippedTimeQuery;
    if (query.empty() || value.type != RFValueType::datetime || value.isNull() || value.dateTime.hour >= kEndOfNight ||
        m_work.stored[column].oddity != ShrDbOddity::followsClocks)
        return false;
    // Rounded down, 2:47:10 becomes 2:30:00, so all times of a half hour share one answer.
    RFDateTime half = value.dateTime;
    half.minute = half.minute < 30 ? 0 : 30;
    half.second = 0;
    half.microseconds = 0;
    const RFValueView begin = RFValueView::ofDateTime(half, RFValueType::datetime);
    const auto [known, isNew] = m_skippedTimes.try_emplace(ShrDateTimeToText(begin), false);
    if (isNew) {
        // The bind refers to the text in the map, which is possible because entries of a
        // `std::map` stay where they are.
        const ShrDbBind bind[] = {{RFValueView::ofText(known->first)}};
        constexpr ShrDbWanted kWanted[] = {{RFValueType::longInteger}};
        // A row that is found means a skipped time. No row is kept as false, and so is a failed
        // query.
        known->second = m_work.runner.find(std::u16string(query), bind, kWanted).succeeded();
    }
    return known->second;
}
