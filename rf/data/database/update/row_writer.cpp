/*
 * Writes the changed rows of a report to the database, in an order that lets rows trade keys.
 * `writeAll` checks the keys, deletes, takes moved rows from their old place, inserts and updates,
 * and at last fetches what the database filled in. A row goes through `write`, which calls a
 * procedure or builds a statement. The host sees the statement, which then waits with others or
 * runs at once. Waiting rows come back through `writeNow`, and they must be written out before a
 * step relies on finding them in the database.
 */
#include "rf/data/database/update/row_writer.h"

#include "rf/data/database/update/update_procedure.h"
#include "rf/data/patience.h"
#include "rf/engine/rows/changes/ledger.h"
#include "runtime/log.h"

namespace {

// An answer that is neither of these passes over the row.
enum PreviewAnswer { kExecute = 0, kStop = 1 };

// The failed blob statement goes with the error, so that `write` does not put the row's own
// statement there.
RFUpdateFailure failureOf(const RFBlobStatements& blobs) {
    RFUpdateError error = RFUpdateError::of(blobs);
    error.sql = blobs.failedStatement;
    return error;
}

} // namespace

RFRowWriter::RFRowWriter(RFUpdateWork& work)
    : m_work(work), m_checks(work), m_made(work), m_moved(work, m_checks, m_blobs) {
    // `m_moved` holds a reference to `m_blobs`, so it sees what is put in here after its
    // construction.
    if (RFBlobStatements::areNeeded(work.report))
        m_blobs.emplace(work.report, work.transaction).saved = work.savedBlobs;
    // Both functions keep `this`, so the writer must stay in place for as long as waiting rows may
    // call them. The `true` is right because a statement that the host replaced is not made to
    // wait.
    work.waiting.writeAlone = [this](const RFWaitingRow& waiting) {
        return writeNow(waiting.row, waiting.kind, waiting.statement, true);
    };
    work.waiting.takeMade = [this](const Row& row, int column, const RFValueView& value) {
        m_made.take(row, column, value);
    };
}

RFUpdateFailure RFRowWriter::writeAll() {
    // All rows are checked before the first one is written. The same pass finds out which new rows
    // bring key numbers and which lack them, and the order below depends on that.
    if (RFUpdateFailure failure = forModifiedRows(&RFRowWriter::checkNewKey))
        return failure;
    if (RFUpdateFailure failure = deleteRows())
        return failure;
    // If A goes from key 1 to 2 and B from 2 to 1, both must be gone before either is inserted, or
    // the first insert would meet the other's old key.
    if (RFUpdateFailure failure = forModifiedRows(&RFRowWriter::deleteIfMoved))
        return failure;
    // If one new row brings key 7 and another has none, the database might count up to 7 for the
    // second and make a duplicate. So the first is inserted, the counter is set beyond 7, and then
    // the second gets its number.
    const bool areMixed = m_bringsNumbers && m_lacksNumbers;
    if (RFUpdateFailure failure = forModifiedRows(areMixed ? &RFRowWriter::writeNumbered : &RFRowWriter::writeRow))
        return failure;
    // Done without a mixture, too, since rows of later updates would also run into the brought
    // keys.
    if (RFUpdateFailure failure = countOn())
        return failure;
    if (RFUpdateFailure failure = areMixed ? forModifiedRows(&RFRowWriter::writeUnnumbered) : std::nullopt)
        return failure;
    return m_made.fetchFilled();
}

// Whether the database counts the key, and the new row brings none.
bool RFRowWriter::lacksNumber(const Row& row) const {
    return row.row().isNew() && std::ranges::any_of(m_work.builder.identity.keys, [&](int key) {
               return m_work.columns.columns[size_t(key)].flags.has(RFColumnFlag::identity) && row.now(key).isNull();
           });
}

// The database would give numbers that other rows bring with them.
RFUpdateFailure RFRowWriter::writeNumbered(const Row& row) {
    return lacksNumber(row) ? std::nullopt : writeRow(row);
}

RFUpdateFailure RFRowWriter::writeUnnumbered(const Row& row) {
    return lacksNumber(row) ? writeRow(row) : std::nullopt;
}

// After keys were inserted as given, the database's counter must be set beyond them, or the next new row would get a
// number that exists.
RFUpdateFailure RFRowWriter::countOn() {
    const ShrSqlWriter& writer = m_work.stored.writer;
    for (const int key : m_broughtKeys) {
        const std::u16string& name = m_work.columns.columns[size_t(key)].databaseName;
        const auto counted =
            m_work.find({writer.fill(writer.dialect().countOnQuery, m_work.table.updateTable, name)}, {key});
        // An answer without a row is fine here; only real failures end the update.
        if (counted.status != ShrDbOutcome::kNoRow && !counted.succeeded())
            return RFUpdateError::of(counted);
        // A returned 0 is taken to mean that the counter stayed where it was. The rows of this
        // update can still be written, so this gives a warning and no failure.
        const bool isRefused =
            counted.succeeded() && !counted.values[0].isNull() && counted.values[0].view().asNumber() == 0;
        if (isRefused)
            ShrLog(ShrLogSeverity::warning, u"The database goes on counting " + name +
                                                u" where it was: its next number may be one that a new row has.");
    }
    return std::nullopt;
}

// First the shown rows, then the filtered ones.
RFUpdateFailure RFRowWriter::forModifiedRows(RFUpdateFailure (RFRowWriter::*step)(const Row&)) {
    for (RFDataBuffer* rows : {&m_work.columns.primary, static_cast<RFDataBuffer*>(&m_work.columns.filtered)}) {
        for (int index = 0; index < rows->rowCount(); ++index) {
            const Row row = {*rows, index};
            // The same rows are left out in each pass, so a moved row cannot be deleted in one and
            // forgotten in the next.
            if (!row.row().isModified() || m_work.leftOut.contains(row.row().id) || m_work.earlier.has(row.row()))
                continue;
            if (RFUpdateFailure failure = (this->*step)(row))
                return failure->at(row);
        }
        // Nothing may be left waiting here, because the next buffer and the next pass build on
        // these rows.
        if (RFUpdateFailure failure = m_work.waiting.writeAll())
            return failure;
    }
    return std::nullopt;
}

RFUpdateFailure RFRowWriter::checkNewKey(const Row& row) {
    m_hasKnownRows |= !row.row().isNew();
    if (row.row().isNew())
        (lacksNumber(row) ? m_lacksNumbers : m_bringsNumbers) = true;
    // Where keys are not updated in place, a row with a new key is inserted again, so the insert
    // must write its key columns.
    const bool isInserted = row.row().isNew() || !m_work.table.updatesKeyInPlace;
    // Column numbers begin at 1, so 0 can stand for "no key is lost". Where the definition has a
    // method of its own, the key is not checked.
    const int key = (isInserted ? m_work.table.insertMethod : m_work.table.updateMethod).isDefined
                        ? 0
                        : m_work.builder.lostKey(row);
    if (key == 0)
        return std::nullopt;
    return RFUpdateError::refused(u"The key of the row was changed, but column " + m_work.stored.name(key) +
                                  u" is not written.");
}

RFUpdateFailure RFRowWriter::deleteRows() {
    RFDataBuffer& rows = m_work.columns.deleted;
    for (int index = 0; index < rows.rowCount(); ++index) {
        const Row row = {rows, index};
        if (m_work.leftOut.contains(row.row().id) || m_work.earlier.has(row.row()))
            continue;
        // The database never saw rows that were inserted and deleted again.
        const bool isKnown = !row.row().isNew();
        const std::optional<RFRowOrigin>& origin = m_work.columns.rows().ledger.account(row.row().id).origin;
        // True when the row has not changed since it came from another copy. If the identity
        // compares values, its blobs are checked before the delete.
        const bool cameDeleted = isKnown && origin && origin->changes == row.row().changes;
        if (cameDeleted && m_blobs && m_work.builder.identity.comparesValues() && !m_blobs->CheckSeen(rows, index))
            return failureOf(*m_blobs)->at(row);
        if (RFUpdateFailure failure = isKnown ? write(row, Kind::remove) : std::nullopt)
            return failure->at(row);
        m_work.journal.markWritten(row);
        // A row that came from another copy counts, too: its sender gets the answer after the commit.
        m_counts.deleted += isKnown || origin;
    }
    // The deletes must reach the database before the inserts, which may use the same keys.
    return m_work.waiting.writeAll();
}

// Rows with another key than before leave their old place first, so that they can trade keys.
RFUpdateFailure RFRowWriter::deleteIfMoved(const Row& row) {
    if (!m_work.builder.isMoved(row))
        return std::nullopt;
    RFMovedRows::Stored stored;
    // The delete takes away what the report does not show or did not change, so these values and
    // the blobs are read before it. If the definition has its own method for either step, that is
    // left out.
    if (!m_work.table.deleteMethod.isDefined && !m_work.table.insertMethod.isDefined) {
        if (RFUpdateFailure failure = m_moved.read(row, stored))
            return failure;
        if (m_blobs && !m_blobs->prepareMove(row.buffer, row.index, m_work.builder.identity.comparesValues()))
            return failureOf(*m_blobs);
    }
    if (RFUpdateFailure failure = write(row, Kind::remove))
        return failure;
    for (size_t i = 0; i < stored.columns.size(); ++i) {
        m_made.take(row, stored.columns[i], stored.values[i]);
        // The item was not changed here. It counts as retrieved, even if the host rolls back.
        row.buffer.dropOriginal(row.index, stored.columns[i]);
    }
    m_work.journal.markWritten(row);
    return std::nullopt;
}

RFUpdateFailure RFRowWriter::writeRow(const Row& row) {
    if (!RFPatience::goesOn(m_counts.inserted + m_counts.updated))
        return RFUpdateError{.code = ShrDbOutcome::kGivenUp,
                             .text = std::u16string(ShrDbOutcome::kGivenUpText),
                             .kind = ShrFailureKind::cancelled};
    if (m_work.alreadyThere.contains(row.row().id)) {
        m_work.journal.markWritten(row);
        ++m_counts.updated; // the host must commit this row, too
        return std::nullopt;
    }
    const bool isNew = row.row().isNew();
    const bool hasNewKey = isNew || m_work.builder.hasOtherKey(row);
    const bool isInserted = isNew || m_work.builder.isMoved(row);
    if (RFUpdateFailure failure = write(row, isInserted ? Kind::insert : Kind::update))
        return failure;
    // The note serves `checkKey`, which protects rows that were in the database before. If there
    // are only new rows, none is needed.
    if (hasNewKey && m_hasKnownRows)
        m_checks.noteNewKey(row);
    m_work.journal.markWritten(row);
    // A moved row counts as updated, though it was inserted.
    ++(isNew ? m_counts.inserted : m_counts.updated);
    return std::nullopt;
}

// By the definition's procedure, or by a statement.
RFUpdateFailure RFRowWriter::write(const Row& row, Kind kind) {
    const RFTable& table = m_work.table;
    const RFUpdateMethod& method = kind == Kind::remove   ? table.deleteMethod
                                   : kind == Kind::insert ? table.insertMethod
                                                          : table.updateMethod;
    if (rfIsWrittenByProcedure(table, method)) {
        const RFUpdateFailure failure = rfWriteByProcedure(m_work, row, method, kind);
        // A procedure can leave blobs and the version column to be dealt with, which `finish`
        // does. A deleted row has neither.
        return failure || kind == Kind::remove ? failure : finish(row, kind, false);
    }
    // New rows that wait go first, so that an update or delete does not overtake them. Inserts may
    // go on collecting.
    if (RFUpdateFailure failure = kind == Kind::insert ? std::nullopt : m_work.waiting.writeNewRows())
        return failure;
    if (RFUpdateFailure failure = kind == Kind::insert ? std::nullopt : m_checks.checkKeyTimes(row))
        return failure;
    if (kind == Kind::insert)
        m_made.tellUnsaved(row);
    RFRowStatement statement = m_work.builder.change(kind, row);
    // An interruption while the statement was built makes it unusable, so this comes before the
    // look at its text.
    if (const auto& interruption = m_work.stored.interruption())
        return RFUpdateError::of(*interruption);
    const bool hasStatement = !statement.sql.empty();
    // Nothing to write is no failure, and the caller marks the row as written.
    if (!hasStatement && !hasChangedBlobs(row))
        return std::nullopt;
    // Only updates need this: it would be the UPDATE that hits another row with the old key.
    RFUpdateFailure failure = kind == Kind::update ? m_checks.checkKey(row) : std::nullopt;
    // Only blobs are written, and their statements do not compare the other columns: that is done here.
    if (!failure && !hasStatement && m_work.builder.identity.comparesValues() && !m_checks.isUntouched(row))
        failure = RFUpdateError::conflict(RFMessage::rowChangedBeforeUpdate);
    if (!failure)
        failure = hasStatement ? writeByStatement(row, kind, statement) : finish(row, kind, false);
    // A failure that already has its statement, from a blob or from the second try in
    // `changeByMeaning`, keeps it.
    if (failure && failure->sql.empty())
        failure->sql = statement.sql;
    return failure;
}

// The host sees the statement first. It may put another one in its place, or pass over the row.
RFUpdateFailure RFRowWriter::writeByStatement(const Row& row, Kind kind, RFRowStatement& statement) {
    // In these columns a null in the row is replaced by an empty text. The change goes through the
    // journal and not straight into the buffer.
    for (const int column : statement.emptied)
        m_work.journal.replace(row, column,
                               row.now(column).isNull() ? RFValueView::ofText(u"") : RFValueView(RFValueType::string));
    // Checked before the host sees the statement, so that it is not shown one that will be
    // refused.
    for (const int column : statement.written) {
        const RFValueView value = row.now(column);
        if (value.type != RFValueType::datetime)
            continue;
        if (m_checks.isSkippedTime(column, value))
            statement.obstacle = u"The clocks never showed the time in column " + m_work.stored.name(column) + u".";
        if (m_checks.becomesOtherHour(column, value))
            statement.obstacle = u"The clocks showed the time in column " + m_work.stored.name(column) +
                                 u" twice, and the database would take the first for the second.";
    }
    if (!statement.obstacle.empty())
        return RFUpdateError::refused(statement.obstacle);

    // The preview may change `statement.sql` in place. The copy shows afterwards whether it did,
    // and is made only if somebody listens to the event.
    const bool isShown = rfInstanceWantsEvent(m_work.report.instance, RFEventCode::sqlPreview);
    const std::u16string ours = isShown ? statement.sql : std::u16string();
    const int32_t answer = rfPreviewSql(m_work.report, RFSqlRequest::update, kind, statement.sql,
                                        int(row.buffer.GetKind()), row.index + 1);
    if (answer == kStop)
        return RFUpdateError::stoppedByHost();
    // The row is passed over but still counts as written, provided the connection is in order.
    if (answer != kExecute)
        return m_work.runner.checkConnection();
    rfNotifyStatement(m_work.report, m_work.transaction, kind, statement.sql);
    // Code of the host may have run since the statement was built, so the connection is looked at
    // once more.
    if (RFUpdateFailure failure = m_work.runner.checkConnection())
        return failure;

    // A statement put in by the host is not held back, not asked what the database filled in, and
    // not tried again by meaning.
    const bool isOurs = !isShown || statement.sql == ours;
    if (kind == Kind::insert)
        noteBroughtKeys(row);
    // Blobs need their row in the database.
    const bool isTold = kind == Kind::insert && isOurs && m_made.asksWhatIsFilled(row, statement);
    // Copied because `statement` may be moved into the waiting rows below, while `noteWritten`
    // needs the columns after that.
    const std::vector<int> written = isTold ? std::vector<int>() : statement.written;
    // Blobs are written right after their row, in `finish`, so with blobs no row can wait.
    const bool waits = isOurs && !m_blobs && m_work.waiting.takes(row, kind, statement);
    if (RFUpdateFailure failure =
            waits ? m_work.waiting.add({row, kind, std::move(statement)}) : writeAtOnce(row, kind, statement, isOurs))
        return failure;
    if (kind == Kind::remove)
        return std::nullopt;
    // If the insert itself asks for the filled values, there is nothing to note for a later fetch.
    if (!isTold)
        m_made.noteWritten(row, kind, written);
    return finish(row, kind, true);
}

void RFRowWriter::noteBroughtKeys(const Row& row) {
    if (m_work.stored.writer.dialect().countOnQuery.empty())
        return;
    // Only numbers that the insert really writes into a column the database might fill can get in
    // the way of its counter. The columns form a set, so `countOn` asks once for each.
    for (const int key : m_work.builder.identity.keys)
        if (m_work.builder.isInserted(row, key) && rfIsNumeric(row.now(key).type) && !row.now(key).isNull() &&
            m_work.stored.fillingOf(key) != RFStoredColumns::Filling::never)
            m_broughtKeys.insert(key);
}

RFUpdateFailure RFRowWriter::writeAtOnce(const Row& row, Kind kind, const RFRowStatement& statement, bool isOurs) {
    // Earlier rows go first, so that the order of the statements is kept.
    if (RFUpdateFailure failure = m_work.waiting.writeAll())
        return failure;
    return writeNow(row, kind, statement, isOurs);
}

RFUpdateFailure RFRowWriter::writeNow(const Row& row, Kind kind, const RFRowStatement& statement, bool isOurs) {
    return kind == Kind::insert ? m_made.insert(row, statement, isOurs)
                                : change(row, kind, statement.sql, statement.values, isOurs);
}

RFUpdateFailure RFRowWriter::change(const Row& row, Kind kind, const std::u16string& sql,
                                    std::span<const ShrDbBind> values, bool isOurs) {
    std::optional<int64_t> count;
    if (RFUpdateFailure failure = m_work.runner.change(kind, sql, values, count))
        return failure;
    // An insert is not judged by its count. For our own statement, 0 leads to the second try; for
    // one from the host, 0 is a conflict at once.
    return kind == Kind::insert ? std::nullopt : count == 0 && isOurs ? changeByMeaning(row, kind) : checkCount(count);
}

// The exact statement found no row. That need not be a conflict: the report may hold a rounded number or another
// spelling of a date. If the row is unchanged, the statement runs again and compares only values that have one
// spelling.
RFUpdateFailure RFRowWriter::changeByMeaning(const Row& row, Kind kind) {
    // This also locks the row, so it cannot change before the second statement runs.
    if (!m_checks.isUntouched(row))
        return RFUpdateError::conflict(RFMessage::rowChangedBeforeUpdate);
    // The second statement is announced as well, because its text differs from the one that was
    // shown.
    const RFRowStatement statement = m_work.builder.change(kind, row, RFStatementBuilder::Match::byMeaning);
    rfNotifyStatement(m_work.report, m_work.transaction, kind, statement.sql);
    std::optional<int64_t> count;
    RFUpdateFailure failure = m_work.runner.change(kind, statement.sql, statement.values, count);
    // Some databases count only rows whose values really change. The row was just found and
    // locked, so 0 then means that it already held the new values, and not that it was missing.
    const bool holdsValuesAlready =
        kind == Kind::update && count == 0 && m_work.stored.writer.dialect().countsChangesOnly;
    if (!failure && !holdsValuesAlready)
        failure = checkCount(count);
    if (failure)
        failure->sql = statement.sql;
    return failure;
}

RFUpdateFailure RFRowWriter::checkCount(std::optional<int64_t> count) const {
    // A missing count passes only where the rules of the transaction accept it.
    if (!count && !m_work.transaction.rules.trustsUnknownCounts)
        return RFUpdateError::refused(u"The database does not tell how many rows were changed.");
    if (!count || *count == 1)
        return std::nullopt;
    // 0 means that the row was not found as it was read. 2 or more means that the key fits several
    // rows.
    return RFUpdateError::conflict(*count == 0 ? RFMessage::rowChangedBeforeUpdate : RFMessage::keyNotUnique);
}

RFUpdateFailure RFRowWriter::finish(const Row& row, Kind kind, bool hasStatement) {
    // Runs after the row's own statement, because a new row must exist before its blobs can be
    // stored.
    if (m_blobs &&
        !m_blobs->UpdateBlobs(row.buffer, row.index, kind == Kind::insert, m_work.builder.identity.comparesValues()))
        return failureOf(*m_blobs);
    if (!hasStatement && !hasChangedBlobs(row))
        return std::nullopt;
    // The list of written columns is empty because no statement of this class wrote any.
    if (!hasStatement)
        m_made.noteWritten(row, kind, {});
    // The database has given the version column a new value. The row needs it, or its next update
    // would compare the old one and look like a conflict. 0 means that there is no such column.
    const int version = m_work.builder.identity.version;
    return version == 0 ? std::nullopt : m_made.fetch(row, {version});
}

bool RFRowWriter::hasChangedBlobs(const Row& row) const {
    // Without blob statements the loop ends at once and the answer is false. A blob column may
    // have no cell in this row, hence the test for null.
    for (int column = 1; m_blobs && column < m_work.columns.count(); ++column) {
        const bool isBlob = m_work.columns.columns[column].isBlob();
        if (const RFBlobCell* cell = isBlob ? rfBlobCell(row.row().item(column)) : nullptr; cell && cell->isChanged)
            return true;
    }
    return false;
}
