/*
 * Lets a second save of the same piece start from what the first one wrote, and undoes that
 * afterwards. The constructor looks up the earlier save and sets aside the state of each row for
 * which it has a version; the destructor restores that state. The rows must therefore outlive this
 * object. Without an earlier save nothing changes.
 */
#include "rf/data/database/update/earlier_save.h"

RFEarlierSave::RFEarlierSave(RFColumnTable& columns, const RFWrittenRows::Target& target, const ShrDbKeptPiece& piece)
    : m_columns(columns) {
    const RFWrittenRows::Save* const save = columns.rows().written.find(target, piece);
    if (!save)
        return;
    for (RFDataBuffer* buffer : columns.buffers()) {
        for (int index = 0; index < buffer->rowCount(); ++index) {
            const auto written = save->rows.find(buffer->row(index).id);
            if (written == save->rows.end())
                continue;
            if (written->second)
                countAsRetrieved(*buffer, index, *written->second);
            else
                m_isWritten.insert(written->first);
        }
    }
}

RFEarlierSave::~RFEarlierSave() {
    for (const Kept& kept : m_kept)
        putBack(kept);
}

void RFEarlierSave::countAsRetrieved(RFDataBuffer& buffer, int index, const RFRowVersion& version) {
    RFRow& row = buffer.row(index);
    // The originals are taken out of the row, not copied, so that setOriginals can build new ones
    // without touching them. putBack returns them.
    Kept& kept = m_kept.emplace_back(row, row.flags, std::exchange(row.originals, nullptr));
    for (int column = 1; column < m_columns.count(); ++column)
        if (const RFBlobCell* cell = m_columns.columns[column].isBlob() ? rfBlobCell(row.item(column)) : nullptr)
            kept.blobs.emplace_back(column, *cell);
    // Originals that remain after this mark the columns changed since the first save.
    if (version.exists()) {
        buffer.setOriginals(index, version);
        for (int column = 1; column < m_columns.count(); ++column)
            if (row.hasOriginal(column))
                kept.changedSince.insert(column);
    } else { // the earlier save deleted the row, and it must be inserted again
        row.flags.set(RFRowFlag::isNew);
        row.flags.set(RFRowFlag::modified);
    }
}

void RFEarlierSave::putBack(const Kept& kept) {
    RFRow& row = kept.row;
    RFRowStore& rows = m_columns.rows();
    std::vector<std::pair<int, RFValue>> filledIn; // by the database; it has the values from before
    // Collects originals that appeared during the second update in columns without one before.
    // They must be copied before dropOriginals discards them.
    for (int column = 1; !kept.flags.has(RFRowFlag::isNew) && column < m_columns.count(); ++column)
        if (row.hasOriginal(column) && !kept.changedSince.contains(column) &&
            !(kept.originals && kept.originals[column - 1].isKept()))
            filledIn.emplace_back(column, row.original(column).view(rows.columns()[size_t(column)]));
    // Drops the second update's originals before the pointer is replaced.
    rows.dropOriginals(row);
    row.originals = kept.originals;
    for (const auto& [column, value] : filledIn)
        rows.setOriginal(row, column, value);

    // Read before the flags are restored, so that the outcome of the second update survives.
    const bool isWritten = row.flags.has(RFRowFlag::written);
    row.flags = kept.flags;
    row.flags.set(RFRowFlag::written, isWritten);
    for (const auto& [column, cell] : kept.blobs) {
        RFBlobCell& now = rfMakeBlobCell(row.item(column));
        now.isChanged = cell.isChanged;
        now.stored = cell.stored;
    }
}
