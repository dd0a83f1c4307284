/*
 * Asks the database about rows that the report already holds. One path reads a single row again:
 * it builds a select from the retrieved key, shows it to the host, and stores the values as the
 * row's new unmodified state. The other takes many keys, finds out in batches which rows are gone,
 * and then, if some may remain, runs the report's own select to tell which keys it gives. Both
 * write their conditions through conditionFor, and without key columns neither sends a select. Row
 * numbers come in counted from 1, while the code within counts from 0.
 */
#include "rf/data/database/retrieve/reselect.h"

#include "include/rowframe.h"
#include "rf/data/database/connection.h"
#include "rf/data/database/retrieve/result_columns.h"
#include "rf/data/database/retrieve/retrieve_text.h"
#include "rf/data/database/update/statement_runner.h"
#include "rf/data/patience.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/objects/columns/drop_down_report.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/report/above/derivation.h"
#include "rf/engine/report/data_work.h"
#include "rf/engine/report/exceptions.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/store/row_identity.h"
#include "runtime/database/dialects/sql_writer.h"
#include "runtime/database/select/sql_text.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <map>
#include <set>

namespace {

// Success, as the host gets it. A host that answers the preview with the same number gets 0
// instead when no row was read, so 1 is proof of a row that was stored.
constexpr int kReselected = 1;

// The columns to read again: those that an update writes, and the row version.
std::vector<int> reselectedColumns(const RFColumnTable& table) {
    std::vector<int> numbers;
    // Columns count from 1. A key that is not updatable is left out here, which is why store has
    // to look after the originals of keys.
    for (int number = 1; number < table.count(); ++number) {
        const RFColumnDef& column = table.columns[number];
        if (column.isFetched() && (column.flags.has(RFColumnFlag::updatable) || column.type == RFValueType::timestamp))
            numbers.push_back(number);
    }
    return numbers;
}

// The condition for the row with this key. Nothing when the key cannot be written as SQL, or is a time that the clocks
// have shown twice.
std::optional<std::u16string> conditionFor(const std::vector<int>& keys, const RFKeyValues& valueOf,
                                           RFStoredColumns& stored, RFStatementRunner& runner,
                                           RFStoredColumns::Match match) {
    const auto isUnsure = [&](int key) {
        // Any status but "no row" makes the key unsure, so a failed search for the other hour
        // gives no condition either.
        return runner.findOtherHour(stored, key, valueOf(key)).status != ShrDbOutcome::kNoRow;
    };
    std::u16string sql;
    // The order matters: the text is only written once no key is unsure, and a key that cannot be
    // written leaves a half-built text behind, which is dropped.
    const bool isWritten = std::ranges::none_of(keys, isUnsure) && stored.appendKey(sql, keys, valueOf, match, nullptr);
    return isWritten ? std::optional(sql) : std::nullopt;
}

// The select finds the row by its retrieved key.
std::optional<std::u16string> buildSelect(const RFRowframe& report, CVTransaction& transaction,
                                          const std::vector<int>& numbers, int row, RFStoredColumns::Match match) {
    const RFColumnTable& table = *report.instance.columns;
    const std::vector<int> keys = RFRowIdentity(table).keys;
    if (keys.empty() || numbers.empty())
        return std::nullopt;
    RFStoredColumns stored(report, transaction);
    RFStatementRunner runner(transaction);
    std::u16string sql = u"SELECT ";
    for (const int number : numbers)
        sql.append(number == numbers.front() ? u"" : u", ").append(stored.name(number));
    sql += u" FROM " + stored.table;
    // With true, the item is the value as it was retrieved. If a person has changed the key from 5
    // to 7 and not saved it, the database still has the row under 5.
    const auto valueOf = [&](int key) { return table.primary.item(row, key, true); };
    const std::optional<std::u16string> condition = conditionFor(keys, valueOf, stored, runner, match);
    if (!condition)
        return std::nullopt;
    sql.append(u" WHERE ").append(*condition);
    return transaction.connection->isWorking() ? sql.append(u" ").append(stored.lockToReadNow()) : sql;
}

// Reads one row again; an object serves for a single run. The text in m_sql starts as our own
// select and may come back from the preview as the host's, so run keeps ours apart to tell them
// from each other.
class Reselect {
public:
    Reselect(RFRowframe& report, int row, bool tellsIfGone)
        : m_report(report), m_table(*report.instance.columns), m_row(row), m_tellsIfGone(tellsIfGone) {}

    bool isGone = false; // the database has no such row any more

    int run(const RFDataWork& work) {
        m_context = RFDbContext::open(m_report);
        if (!m_context)
            return RF_FAILED;
        std::vector<int> numbers = reselectedColumns(m_table);
        const auto ours = buildSelect(m_report, *m_context, numbers, m_row, RFStoredColumns::Match::exact);
        // Without a usable key there is nothing to ask, and the caller gets the failure without a
        // message.
        if (!ours)
            return RF_FAILED;
        m_sql = *ours;
        // The host counts rows from 1. Only an answer of 0 has the statement announced as well;
        // with other answers it still runs.
        const int32_t answer =
            rfPreviewSql(m_report, RFSqlRequest::reselect, ShrDbStatementKind::select, m_sql, 0, m_row + 1);
        if (answer == 0)
            rfNotifyStatement(m_report, *m_context, ShrDbStatementKind::select, m_sql);
        // When no row is found, the host's answer is the result, unless it is the code for success.
        const int notFound = answer == kReselected ? 0 : answer;

        auto statement = ShrDbPrepare(*m_context, m_sql);
        // A statement that cannot be prepared gives RF_FAILED. Failures after this point give
        // notFound, which is the host's own answer or 0.
        if (!statement)
            return fail(*m_context), RF_FAILED;
        const std::vector<ShrDbColumn> result = statement->describe();
        if (!statement->succeeded())
            return fail(*statement), notFound;
        // The host's own statement may give fewer columns, or more.
        numbers.resize(std::min(numbers.size(), result.size()));
        // There is one entry for each result column, but only those with a number are filled. With
        // 4 numbers and 6 result columns the last two keep the default and are not stored; with 3
        // result columns the fourth number has been cut off above.
        std::vector<ShrDbWanted> wanted(result.size());
        for (size_t i = 0; i < numbers.size(); ++i) {
            const RFColumnDef& column = m_table.columns[numbers[i]];
            // Checked before the statement runs, so a result that does not fit changes nothing in
            // the row.
            if (!rfColumnTakes(column, result[i], *m_context->connection))
                return fail({}, RFMessage::columnsDiffer), notFound;
            wanted[i] = rfWantedFor(column);
        }
        statement->fetchAs(wanted);
        bool isFound = statement->execute({}) && statement->fetch();
        // The second search is for our own text alone. It builds a new select from the key, which
        // would pass over whatever the host has put into its statement. An error is no reason for
        // it either: only a search that ran and found nothing is repeated.
        if (!isFound && statement->status == ShrDbOutcome::kNoRow && m_sql == *ours) {
            if (auto byMeaning = findByMeaning(numbers)) {
                statement = std::move(byMeaning);
                isFound = true;
            }
        }
        if (!isFound) {
            // Only "no row" means that the row is gone. Other statuses are failures, which say
            // nothing about the row, and are reported even if the caller wants no message about a
            // missing one.
            isGone = statement->status == ShrDbOutcome::kNoRow;
            if (isGone && !m_tellsIfGone)
                return notFound;
            return fail(isGone
                            ? ShrDbOutcome{CVTransaction::kRowConflict,
                                           rfLoadMessage(RFMessage::rowChangedBeforeReselect), ShrFailureKind::conflict}
                            : *statement),
                   notFound;
        }
        // The row's values are replaced only from here on, when the new ones are at hand.
        work.finish();
        store(numbers, statement->row());
        return kReselected;
    }

private:
    // Searches without exact comparison and returns the statement with its cursor on the row. SQLite finds also
    // datetimes within the same millisecond, and long numbers that begin with the same digits, so such keys are read
    // and compared here.
    std::unique_ptr<ShrDbStatement> findByMeaning(std::vector<int> numbers) {
        const auto mayBeNear = [&](int number) {
            const RFColumnDef& column = m_table.columns[number];
            return rfIsKey(column) && RFStoredColumns::isApproximate(column.type);
        };
        // Keys that need comparing are added behind the others, so the places of the first numbers
        // stay as the caller knows them. If it asked for columns 2 and 3 and column 1 is such a
        // key, the select reads 2, 3, 1, and store, which has the caller's shorter list, takes the
        // first two values.
        for (int number = 1; number < m_table.count(); ++number) {
            if (mayBeNear(number) && std::ranges::count(numbers, number) == 0)
                numbers.push_back(number);
        }
        const std::vector<ShrDbWanted> wanted = rfWantedFor(m_table, numbers);
        const auto select = buildSelect(m_report, *m_context, numbers, m_row, RFStoredColumns::Match::byMeaning);
        auto statement = select ? ShrDbPrepare(*m_context, *select) : nullptr;
        if (!statement)
            return nullptr;
        statement->fetchAs(wanted);
        // Stops at the first row whose keys are the same, and leaves the cursor there for the
        // caller to read from. If none is, the caller keeps its first statement, whose "no row"
        // then stands.
        for (bool isRead = statement->execute({}); isRead && statement->fetch();) {
            bool isSame = true;
            // Columns other than approximate keys count as the same: the condition has already
            // dealt with the exact keys, and the rest may well have changed in the database.
            for (size_t i = 0; i < numbers.size(); ++i)
                isSame &= !mayBeNear(numbers[i]) ||
                          rfCompareValues(statement->row()[i], m_table.primary.item(m_row, numbers[i], true)) == 0;
            if (isSame)
                return statement;
        }
        return nullptr;
    }

    // Callers join this to their result with a comma, so the error is reported before the code
    // goes back. It names m_sql, which must therefore be set before the first call.
    void fail(const ShrDbOutcome& outcome, RFMessage message = RFMessage::selectError) {
        rfReportDbError(m_report, m_context.get(),
                        {.code = outcome.status,
                         .message = rfLoadMessage(message, outcome.errorText),
                         .sql = m_sql,
                         .title = RFMessage::databaseErrorTitle,
                         .kind = outcome.kind});
    }

    void store(const std::vector<int>& numbers, std::span<const RFValueView> values);

    RFRowframe& m_report;
    RFColumnTable& m_table;
    const RFRowPass m_pass{m_table}; // the host cannot move the row during its events
    const int m_row;
    const bool m_tellsIfGone;
    RFDbContext m_context;
    std::u16string m_sql;
};

// Takes over the values that were read and makes the row unmodified, while it can still be found.
// The values are matched by place, so there must be at least as many as there are numbers; further
// ones are ignored.
void Reselect::store(const std::vector<int>& numbers, std::span<const RFValueView> values) {
    RFRow& row = m_table.primary.row(m_row);
    m_table.rows().beginChange(row);
    for (size_t i = 0; i < numbers.size(); ++i)
        m_table.primary.SetItem(m_row, numbers[i], values[i]);

    // A key that the user changed, but that was not read again, is still the way to find the row.
    std::vector<std::pair<int, RFValue>> keys;
    for (int number = 1; number < m_table.count(); ++number) {
        const bool isRead = std::find(numbers.begin(), numbers.end(), number) != numbers.end();
        // Gathered before the status is reset and put back after it. If a person has changed a key
        // from 5 to 7 and the select did not read it, the row goes on showing 7, and the original
        // 5 is what the next condition looks for.
        if (rfIsKey(m_table.columns[number]) && row.hasOriginal(number) && !isRead)
            keys.emplace_back(number, m_table.primary.item(m_row, number, true));
    }
    m_table.primary.setRowStatus(m_row, RFRowStatus::notModified);
    for (const auto& [number, value] : keys)
        m_table.rows().setOriginal(row, number, value);
}

// Rows can only be asked for anew when the report has a select and a table that it updates.
bool canSelect(const RFRowframe& owner) {
    return owner.table->kind == RFTableKind::select && !owner.table->updateTable.empty();
}

// Keeps a row that is gone apart from a failure, as the result alone may be the same number for
// both.
struct Answer {
    int result = RF_FAILED; // as the host gets it
    bool isGone = false;
};

Answer reselect(RFRowframe& report, int row, bool tellsIfGone) {
    RFRowframe& owner = report.rowOwner();
    // Checked before any work begins, so a wrong row number costs no connection and gives plain
    // failure.
    if (!canSelect(owner) || !owner.instance.columns->primary.isRowNumber(row))
        return {};
    const RFDataWork work(owner.instance, RFDataWork::Kind::leavesSource);
    try {
        const RFPatience patience(report.instance, u"Retrieving");
        Reselect select(owner, row - 1, tellsIfGone);
        const int result = select.run(work);
        // The rest of the report follows only after a row was stored: first the drop-downs of the
        // row, then the news that its items have changed.
        if (result == kReselected) {
            rfDropDownsFollowRow(owner.instance, row - 1);
            rfInstanceRowsChanged(owner.instance, {RFRowsChange::itemChanged, row - 1});
        }
        return {result, select.isGone};
    } catch (const RFGivenUp&) {
        // Giving up leaves isGone false, so nobody takes the row for deleted because the wait was
        // broken off.
        return {};
    } catch (const RFInvalidObjectException&) {
        return {};
    }
}

// Looks for rows by their keys.
class RowSearch {
public:
    // The rows are only referred to and must outlive the search. The keys are worked out from
    // m_table, which is therefore declared before them.
    RowSearch(RFRowframe& owner, CVTransaction& transaction, const std::vector<RFKeyValues>& rows)
        : m_owner(owner), m_table(*owner.instance.columns), m_transaction(transaction), m_rows(rows),
          m_keys(RFRowIdentity(m_table).keys), m_stored(owner, transaction), m_runner(transaction) {}

    // Asks for up to 250 rows with one select that returns a single line, with a field for each: 1
    // if its condition held somewhere, else 0. For keys 4 and 5, of which only 4 exists, the line
    // is 1, 0. 600 rows take three selects, of 250, 250 and 100. A row counts as gone only on a
    // clear answer.
    std::vector<bool> findGone() {
        std::vector<bool> areGone(m_rows.size());
        for (size_t next = 0; next < m_rows.size();) {
            std::vector<size_t> asked;
            std::u16string fields, where;
            // A row without a condition is passed over and stays "not gone". The places of those
            // asked are kept, since the fields are then numbered differently from the rows.
            for (; next < m_rows.size() && asked.size() < kAtOnce; next++)
                if (const auto condition = conditionOf(m_rows[next])) {
                    fields += (asked.empty() ? u"" : u", ") + (u"max(CASE WHEN " + *condition + u" THEN 1 ELSE 0 END)");
                    where += (asked.empty() ? u" WHERE " : u" OR ") + *condition;
                    asked.push_back(next);
                }
            // No condition at all means that the inner loop has run to the last row, so the outer
            // one ends here, too.
            if (asked.empty())
                continue;
            std::u16string sql = u"SELECT " + fields + u" FROM " + m_stored.table + where;
            if (m_transaction.connection->isWorking())
                sql.append(u" ").append(m_stored.lockToReadNow());
            const auto found =
                m_runner.find(sql, {}, std::vector<ShrDbWanted>(asked.size(), {RFValueType::longInteger}));
            // When the select failed, the batch keeps its false: an unanswered question must not
            // make rows look deleted.
            for (size_t i = 0; found.succeeded() && i < asked.size(); i++)
                areGone[asked[i]] = found.values[i].view().asNumber() != 1; // nothing at all when no row was found
        }
        return areGone;
    }

    // A host that hears the select may change it, and a user adds to it.
    void findSelected(const std::function<void(const RFKeyValues&)>& tell) {
        const RFInstance& instance = m_owner.instance;
        // Reports whose rows depend on more than the stored select are left alone, as running it
        // here could give other rows than a retrieve does.
        if (!canSelect(m_owner) || rfDerivationOf(instance) || rfPromptsForCriteria(instance) ||
            rfHostHearsStatements(instance))
            return;
        const auto sql = rfRetrieveBuildSql(instance, m_transaction);
        const bool isPlain = sql && ShrSqlWorkOf(sql->text) == ShrSqlWork::none;
        auto statement = isPlain ? ShrDbPrepare(m_transaction, sql->text) : nullptr;
        const std::vector<ShrDbColumn> result = statement ? statement->describe() : std::vector<ShrDbColumn>();
        const auto match = rfMatchColumns(m_table, result, *m_transaction.connection);
        if (!match)
            return;
        std::vector<ShrDbWanted> wanted(match->targets.size());
        std::map<int, size_t> places; // in the result
        for (size_t i = 0; i < wanted.size(); ++i)
            if (std::ranges::count(m_keys, match->targets[i]) > 0) {
                wanted[i] = rfWantedFor(m_table.columns[size_t(match->targets[i])]);
                places[match->targets[i]] = i;
            }
        // Each key must have a place in the result. This also stops a select that was not
        // prepared: its result is empty, so there are no places, while the caller has made sure
        // that there is at least one key.
        if (places.size() != m_keys.size())
            return;
        // The narrow select is only a shortcut. Without it the whole select runs, so tell may hear
        // of rows that nobody asked for.
        if (auto narrow = selectOfRows(sql->text, result, places))
            statement = std::move(narrow);
        statement->fetchAs(wanted);
        // Reads from the row under the cursor, so what tell gets is good only during the call, and
        // only for key columns.
        const auto valueOf = [&](int key) { return statement->row()[places.at(key)]; };
        for (bool isRead = statement->execute(sql->values); isRead && statement->fetch();)
            tell(valueOf);
    }

private:
    // Limits the conditions in one statement. Beyond it findGone begins another batch, and
    // selectOfRows gives up in favour of the whole select.
    static constexpr size_t kAtOnce = 250;

    std::optional<std::u16string> conditionOf(const RFKeyValues& row) {
        return conditionFor(m_keys, row, m_stored, m_runner, RFStoredColumns::Match::byMeaning);
    }

    // The same select for the wanted rows alone. None when it calls their keys otherwise than the table does, or has
    // two columns of one name; and many rows are read as quickly with all others.
    std::unique_ptr<ShrDbStatement> selectOfRows(std::u16string_view select, const std::vector<ShrDbColumn>& result,
                                                 const std::map<int, size_t>& places) {
        std::set<std::u16string> names;
        // Names are compared in lower case: "ID" and "id" make one entry for two columns, and the
        // select is then not narrowed.
        for (const ShrDbColumn& column : result)
            names.insert(ShrLower(column.name));
        const auto isNamed = [&](const std::pair<int, size_t>& key) {
            return m_stored.writer.isNameOf(m_table.columns[size_t(key.first)].databaseName, result[key.second].name);
        };
        if (m_rows.size() > kAtOnce || names.size() < result.size() || !std::ranges::all_of(places, isNamed))
            return nullptr;
        std::u16string sql = u"SELECT * FROM (" + ShrSqlOpenEnded(select) + u") known";
        for (const RFKeyValues& row : m_rows) {
            const auto condition = conditionOf(row);
            // One row without a condition spoils the narrow select, which would leave that row out
            // unnoticed.
            if (!condition)
                return nullptr;
            sql.append(&row == m_rows.data() ? u" WHERE " : u" OR ").append(*condition);
        }
        auto statement = ShrDbPrepare(m_transaction, sql);
        // The places and the wanted types were worked out for the first result, so the narrow one
        // must have as many columns.
        return statement && statement->describe().size() == result.size() ? std::move(statement) : nullptr;
    }

    RFRowframe& m_owner;
    const RFColumnTable& m_table;
    CVTransaction& m_transaction;
    const std::vector<RFKeyValues>& m_rows;
    const std::vector<int> m_keys;
    RFStoredColumns m_stored;
    RFStatementRunner m_runner;
};

} // namespace

// Takes the row number of the host and returns its result code. A row that is gone is reported as
// an error.
int rfReselectOneRow(RFRowframe& report, int row) {
    return reselect(report, row, true).result;
}

// Returns one flag for each given row, in the same order. All are false when the database cannot
// be asked, so false means "not known to be gone" rather than "found".
std::vector<bool> rfFindGoneRows(RFRowframe& report, const std::vector<RFKeyValues>& rows,
                                 const std::function<void(const RFKeyValues&)>& tellSelected) {
    RFRowframe& owner = report.rowOwner();
    const std::vector<int> keys = RFRowIdentity(*owner.instance.columns).keys;
    if (rows.empty() || keys.empty() || owner.table->updateTable.empty() ||
        !rfConnectedReport(owner).table->connection.hasDatabase())
        return std::vector<bool>(rows.size());
    const RFDbContext context = RFDbContext::open(owner);
    if (!context)
        return std::vector<bool>(rows.size());
    RowSearch search(owner, *context, rows);
    std::vector<bool> areGone = search.findGone();
    // If all rows are gone, none is left for the select to give, and it is not run.
    if (std::ranges::count(areGone, false) > 0)
        search.findSelected(tellSelected);
    return areGone;
}

RFRowNow rfReadRowAnew(RFRowframe& report, int row) {
    // Asked here as well, because reselect gives the same failure for such a report as for a
    // database that does not answer.
    if (!canSelect(report.rowOwner()))
        return RFRowNow::unreadable;
    const Answer answer = reselect(report, row, false);
    return answer.result == kReselected ? RFRowNow::read : answer.isGone ? RFRowNow::gone : RFRowNow::unknown;
}
