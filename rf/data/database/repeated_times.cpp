/*
 * Finds the time zone offset of clock times that occur twice when clocks are put back.
 * rfLearnRepeatedTimes collects the rows with such times for each moment column, groups them by
 * day and lets a Question send a query for each day. The query returns the keys of rows with their
 * moments in seconds since the epoch, and the difference between clock time and moment is the
 * offset. Where the database cannot be asked, the times stay as they are and a warning is logged.
 */
#include "rf/data/database/repeated_times.h"

#include "rf/data/database/retrieve/result_columns.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/row_identity.h"
#include "runtime/database/dialects/sql_writer.h"
#include "runtime/log.h"
#include "runtime/text/text.h"
#include "runtime/value/clocks.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace {

using Seconds = std::map<std::u16string, int64_t>; // seconds since the epoch, by the key of the row

class Question {
public:
    Question(RFColumnTable& table, CVTransaction& transaction, int column)
        : m_table(table), m_transaction(transaction), m_column(column), m_keys(RFRowIdentity(table).keys) {}

    // Rows are matched by key, so there must be one, and its columns must belong to the table. The
    // time itself may not be part of the key, for it reads the same at both moments and could not
    // tell them apart.
    bool canBeAsked() const {
        const std::vector<int>& ofTable = m_table.instance.states.of<RFColumnsOfTable>().numbers;
        const auto isOfTable = [&](int column) { return std::ranges::count(ofTable, column) > 0; };
        return !m_keys.empty() && isOfTable(m_column) && std::ranges::all_of(m_keys, isOfTable) &&
               std::ranges::count(m_keys, m_column) == 0 && !dialect().momentsQuery.empty();
    }

    // For rows whose times lie on one day.
    void ask(const std::vector<int>& rows) {
        const Seconds moments = momentsAround(rows);
        for (const int row : rows) {
            RFDateTime time = timeOf(row);
            const auto found = moments.find(keyOf([&](size_t key) { return m_table.primary.item(row, m_keys[key]); }));
            // The clock time read as if it were Greenwich time, less the real moment, is the
            // offset. For 02:30, which is 9000 seconds into the day, a moment at 5400 gives 3600
            // and one at 1800 gives 7200.
            if (found != moments.end() && time.setOffset(int(shrSecondsOfGreenwich(time) - found->second)))
                m_table.primary.row(row).item(m_column) = m_table.rows().makeItem(RFValueView::ofDateTime(time));
        }
    }

private:
    const ShrSqlDialect& dialect() const { return m_transaction.connection->writer().dialect(); }
    RFDateTime timeOf(int row) const { return m_table.primary.item(row, m_column).dateTime; }

    // Each part ends with a line break, which keeps the keys "a", "bc" and "ab", "c" apart. Buffer
    // and query result both go through here, so that their texts can match.
    std::u16string keyOf(auto valueOf) const {
        std::u16string key;
        for (size_t i = 0; i < m_keys.size(); ++i)
            key.append(valueOf(i).asText()).append(u"\n");
        return key;
    }

    Seconds momentsAround(const std::vector<int>& rows) const {
        constexpr int64_t kFurthestBack = 2 * 60 * 60; // clocks are put back by two hours at most
        const auto secondTime = [&](int row) {
            const RFDateTime moment = shrWithZone(timeOf(row));
            return shrSecondsOfGreenwich(moment) - moment.offset().value_or(0);
        };
        // These are row numbers, chosen by their moments. The list must not be empty, which holds
        // because a day is entered together with its first row.
        const auto [first, last] = std::ranges::minmax(rows, {}, secondTime);
        const ShrSqlWriter& writer = m_transaction.connection->writer();
        std::u16string keys;
        // Each name brings its own comma, since the moment follows the keys as the last column of
        // the result.
        for (const int key : m_keys)
            keys += writer.lastName(m_table.columns[size_t(key)].databaseName) + u", ";
        std::u16string sql = writer.fill(dialect().momentsQuery, m_table.instance.report->table->updateTable,
                                         m_table.columns[size_t(m_column)].databaseName);
        // The query of the dialect must contain each of these places, for replace throws when find
        // returns npos. A single row whose second moment is 5400 is looked for from -1800 to 5401,
        // which includes a first moment at 1800.
        for (const auto& [place, text] :
             {std::pair(u"{keys}", keys), std::pair(u"{from}", ShrIntegerText(secondTime(first) - kFurthestBack)),
              std::pair(u"{to}", ShrIntegerText(secondTime(last) + 1))})
            sql.replace(sql.find(place), std::u16string_view(place).size(), text);

        Seconds moments;
        const auto statement = ShrDbPrepare(m_transaction, sql);
        if (!statement)
            return moments;
        std::vector<ShrDbWanted> wanted = rfWantedFor(m_table, m_keys);
        wanted.push_back({RFValueType::number});
        statement->fetchAs(wanted);
        for (bool isRead = statement->execute({}); isRead && statement->fetch();) {
            const std::span<const RFValueView> row = statement->row();
            // Rounds down before 1970 too: -0.5 becomes -1, where a plain cast would give 0.
            moments[keyOf([&](size_t key) { return row[key]; })] = int64_t(std::floor(row.back().number));
        }
        return moments;
    }

    RFColumnTable& m_table;
    CVTransaction& m_transaction;
    const int m_column;
    const std::vector<int> m_keys;
};

} // namespace

void rfLearnRepeatedTimes(RFColumnTable& table, CVTransaction& transaction, int firstRow) {
    for (const int column : table.rows().moments) {
        // A query covers the whole span between its first and last row. Without the days, rows
        // from two autumns would make it read the year between them.
        std::map<int64_t, std::vector<int>> rows; // by day
        for (int row = firstRow; row < table.primary.rowCount(); ++row) {
            const RFValueView item = table.primary.item(row, column);
            if (!item.isNull() && shrComesTwice(item.dateTime))
                rows[item.dateTime.dayNumber()].push_back(row);
        }
        if (rows.empty())
            continue;
        Question question(table, transaction, column);
        if (question.canBeAsked())
            for (const auto& [day, ofDay] : rows)
                question.ask(ofDay);
        // Read again after the questions, to see whether the offset has arrived. The first row
        // stands for the column, so a call logs at most one warning for each column.
        const RFValueView time = table.primary.item(rows.begin()->second.front(), column);
        if (!time.dateTime.offset())
            ShrLog(ShrLogSeverity::warning, u"The clocks showed " + time.asText() +
                                                u" twice. Without the key of its "
                                                u"table nobody can tell which of the two \"" +
                                                table.columns[size_t(column)].name +
                                                u"\" means: files say the second.");
    }
}
