// Writes the changed rows of a report, one after another: deleted rows first, then rows whose key moves away, then
// everything new and modified. Whoever calls begins the work in the database, and ends it or takes it back.
#pragma once

#include "rf/data/database/update/moved_rows.h"
#include "rf/engine/report/above/data_source.h"

#include <set>

class RFRowWriter {
public:
    explicit RFRowWriter(RFUpdateWork& work);

    RFUpdateFailure writeAll();
    const RFUpdateCounts& counts() const { return m_counts; }

private:
    using Row = RFUpdatedRow;
    using Kind = ShrDbStatementKind;

    RFUpdateFailure checkNewKey(const Row& row);
    RFUpdateFailure deleteRows();
    RFUpdateFailure deleteIfMoved(const Row& row);
    RFUpdateFailure writeRow(const Row& row);
    bool lacksNumber(const Row& row) const;
    RFUpdateFailure writeNumbered(const Row& row);
    RFUpdateFailure writeUnnumbered(const Row& row);
    RFUpdateFailure forModifiedRows(RFUpdateFailure (RFRowWriter::*step)(const Row&));

    RFUpdateFailure write(const Row& row, Kind kind);
    RFUpdateFailure writeByStatement(const Row& row, Kind kind, RFRowStatement& statement);
    RFUpdateFailure countOn();
    void noteBroughtKeys(const Row& row);
    RFUpdateFailure writeAtOnce(const Row& row, Kind kind, const RFRowStatement& statement, bool isOurs);
    RFUpdateFailure writeNow(const Row& row, Kind kind, const RFRowStatement& statement, bool isOurs);
    RFUpdateFailure change(const Row& row, Kind kind, const std::u16string& sql, std::span<const ShrDbBind> values,
                           bool isOurs);
    RFUpdateFailure changeByMeaning(const Row& row, Kind kind);
    RFUpdateFailure checkCount(std::optional<int64_t> count) const;
    RFUpdateFailure finish(const Row& row, Kind kind, bool hasStatement);
    bool hasChangedBlobs(const Row& row) const;

    RFUpdateWork& m_work;
    std::optional<RFBlobStatements> m_blobs;
    RFRowChecks m_checks;
    RFMadeValues m_made;
    RFMovedRows m_moved;
    RFUpdateCounts m_counts;
    std::set<int> m_broughtKeys; // keys with given values that the database would otherwise count
    bool m_bringsNumbers = false, m_lacksNumbers = false; // new rows, for a key that the database counts
    bool m_hasKnownRows = false; // rows that the database has, whose keys new rows may take over
};
