/*
 * After a failed update, reads the rows that may be in conflict and notes in the ledger what the
 * database has of them. Each unsaved row passes through the same steps: it must have an origin
 * that matches its present changes, it is read by its original values, and it is refused if it was
 * blamed for the error, was refused before or differs from the database. The refused rows are
 * returned to the caller.
 */
#include "rf/data/database/update/conflicts.h"

#include "rf/data/database/update/blobs.h"
#include "rf/engine/rows/changes/ledger.h"
#include "rf/engine/rows/store/selected_columns.h"

namespace {

class Conflicts {
public:
    explicit Conflicts(RFUpdateWork& work) : m_work(work), m_rows(work.columns.rows()) {
        for (int column = 1; column < work.columns.count(); column++)
            if (const RFColumnDef& definition = work.columns.columns[size_t(column)];
                rfIsWritable(definition) && definition.flags.has(RFColumnFlag::updatable) && !definition.isBlob() &&
                !RFSelectedColumns::of(work.columns).isComputed(column))
                m_columns.push_back(column);
    }

    // False when there is none.
    bool note(const RFUpdatedRow& row, bool isToBlame) {
        const std::optional<RFRowOrigin>& origin = m_rows.ledger.account(row.row().id).origin;
        if (!origin || row.row().isNew() || !row.row().isUnsaved() || origin->changes != row.row().changes ||
            m_work.alreadyThere.contains(row.row().id) || m_work.leftOut.contains(row.row().id))
            return false;
        // Such a row would differ from its originals through our own writing, so it is read only
        // if the error names it.
        if (m_rows.written.has(row.row().id) && !isToBlame) // the table has what this transaction has written
            return false;
        std::optional<RFRowVersion> found = read(row);
        // The blamed row is noted even if all compared values agree. If it can't be read, it is
        // not noted either.
        if (!found || !(isToBlame || m_rows.ledger.isRefused(row.row()) || isOtherwise(row, *found)))
            return false;
        if (found->exists() && RFBlobStatements::areNeeded(m_work.report))
            found->blobs = RFBlobStatements(m_work.report, m_work.transaction).ReadBlobs(row.buffer, row.index);
        m_rows.ledger.refuse(origin->label, std::move(*found));
        return true;
    }

private:
    // Nothing when the database does not tell.
    std::optional<RFRowVersion> read(const RFUpdatedRow& row) {
        const auto found = m_work.findNow(row, RFValueVersion::original, m_columns);
        // A row that is gone is an answer, too: the empty version counts as a conflict in
        // isOtherwise.
        if (found.status == ShrDbOutcome::kNoRow)
            return RFRowVersion();
        if (!found.isAlone)
            return std::nullopt;
        RFRowVersion version{.values = std::vector<RFValue>(m_rows.columns().size())};
        // The old values come first and the found ones replace them below. In the other order the
        // news would be lost. Columns that are not read, such as computed ones, keep the old
        // value.
        for (int column = 1; column < m_work.columns.count(); column++)
            if (!m_work.columns.columns[size_t(column)].isBlob())
                version.values[size_t(column)] = row.before(column);
        for (size_t i = 0; i < m_columns.size(); i++)
            version.values[size_t(m_columns[i])] = found.values[i];
        return version;
    }
    bool isOtherwise(const RFUpdatedRow& row, const RFRowVersion& found) {
        // Compares just the columns by which the row is found. A difference elsewhere is no
        // conflict by itself.
        return !found.exists() || std::ranges::any_of(m_columns, [&](int column) {
            return m_work.builder.identity.isFoundBy(row.row(), column) &&
                   !m_work.stored.isSame(column, found.values[size_t(column)], row.before(column));
        });
    }

    RFUpdateWork& m_work;
    RFRowStore& m_rows;
    std::vector<int> m_columns; // columns of the updated table, without those of joined tables
};

} // namespace

// The error counts rows from 1 and buffers from 0, so its row 5 is index 4 here.
std::vector<RFUpdatedRow> rfNoteConflicts(RFUpdateWork& work, const RFUpdateError& error) {
    Conflicts conflicts(work);
    std::vector<RFUpdatedRow> rows;
    for (RFDataBuffer* buffer : work.columns.buffers())
        for (int index = 0; index < buffer->rowCount(); index++)
            if (conflicts.note({*buffer, index}, int(buffer->GetKind()) == error.buffer && index + 1 == error.row))
                rows.push_back({*buffer, index});
    return rows;
}
