/*
 * Finds out after a broken connection whether a commit took effect, by comparing the rows it wrote
 * with what the database has now. It connects anew and waits until the old session has ended, then
 * looks at the written rows one by one until one of them gives an answer. That one speaks for all,
 * since a transaction is saved as a whole or not at all.
 */
#include "rf/data/database/update/unheard_commit.h"

#include <algorithm>
#include <chrono>
#include <thread>
#include <utility>

namespace {

std::optional<RFUpdatedRow> placeOf(RFColumnTable& table, int32_t id) {
    for (RFDataBuffer* buffer : table.buffers())
        if (const int index = buffer->FindRowById(id); index >= 0)
            return RFUpdatedRow{*buffer, index};
    return std::nullopt;
}

// Whether the database has what was written of a row. Nothing when it would look the same without the commit.
std::optional<bool> isThere(RFUpdateWork& work, const RFUpdatedRow& row) {
    const bool isDeleted = row.buffer.GetKind() == RFBufferKind::deleted, isNew = row.row().isNew();
    if (isDeleted && isNew)
        return std::nullopt;
    std::vector<int> columns = work.builder.identity.keys;
    const size_t keys = columns.size();
    for (int column = 1; column < work.columns.count(); ++column) {
        const RFColumnDef& definition = work.columns.columns[size_t(column)];
        // Blobs and items set to an equal value are left out: they could not tell the two outcomes
        // apart.
        const bool isChanged = row.row().hasOriginal(column) && definition.flags.has(RFColumnFlag::updatable) &&
                               !definition.isBlob() && !work.stored.isSame(column, row.now(column), row.before(column));
        if (!isDeleted && !isNew && isChanged && std::ranges::count(columns, column) == 0)
            columns.push_back(column);
    }
    const auto found = work.findNow(row, isDeleted ? RFValueVersion::original : RFValueVersion::current, columns);
    const bool isGone = found.hasRun && found.status == ShrDbOutcome::kNoRow;
    // A deleted row that is gone was committed, a new or changed one that is gone was not. A row
    // still found speaks against a deletion and for an insert.
    if (isGone || (found.isAlone && (isDeleted || isNew)))
        return isGone == isDeleted;
    // Starts behind the keys. If 5 was changed to 7, then 7 means committed and 5 means not; 9
    // tells nothing, and the next column is tried.
    for (size_t i = keys; i < columns.size() && found.isAlone; ++i) // somebody else may have changed one since
        for (const bool wasWritten : {true, false})
            if (work.stored.isSame(columns[i], found.values[i],
                                   wasWritten ? row.now(columns[i]) : row.before(columns[i])))
                return wasWritten;
    return std::nullopt;
}

} // namespace

std::optional<bool> rfHasCommitted(const RFUpdateWork& work, const RFWrittenRows::Target& target,
                                   const std::function<bool()>& goesOn) {
    constexpr std::chrono::milliseconds kPause(200);
    CVTransaction& transaction = work.transaction;
    // Taken before the loop connects again, to recognize the old session.
    const std::u16string session = transaction.connection ? transaction.connection->session() : u"";
    for (; goesOn(); std::this_thread::sleep_for(kPause)) {
        if (!ShrDbConnect(transaction) || transaction.connection->hasSession(session))
            continue;
        std::optional<bool> isDone;
        {
            RFUpdateWork now(work.report, transaction, target); // the other one's statements are of the old connection
            for (const RFRow* written : work.journal.written())
                if (const auto row = placeOf(work.columns, written->id); row && !isDone)
                    isDone = isThere(now, *row);
        }
        // Without an answer, only a connection that broke again is worth another round.
        const bool isHeard = transaction.connection && transaction.connection->isAlive();
        ShrDbRollback(transaction); // looking may have locked the rows
        if (isDone || isHeard)
            return isDone;
    }
    return std::nullopt;
}
