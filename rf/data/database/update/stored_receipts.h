// Receipts in the database itself, for whoever saves, from wherever. They stand in a table that is there only where
// somebody has created it (docs/copies.md). A save writes them in its own transaction: they are there when its rows
// are, also in a backup, and gone when these are.
#pragma once

#include "rf/data/database/update/statement_runner.h"
#include "rf/engine/rows/changes/receipts.h"

#include <map>
#include <set>
#include <span>

class RFStoredReceipts final : public RFReceiptStore {
public:
    // Somebody may create the table while a connection is open for days: it is asked again, once a minute at the most.
    static bool areKept(CVTransaction&);

    RFStoredReceipts(const RFColumnTable& columns, std::u16string_view table, CVTransaction& transaction);

    RFUpdateFailure read(const std::set<RFRowName>&);
    // All that was kept since they were read.
    RFUpdateFailure write();
    bool hasWritten = false;
    bool hasMetOthers = false; // who have saved the same rows at the same time: the update is to be tried again

    std::optional<RFReceipts::Receipt> find(const RFRowName& row) override { return entryOf(row).receipt; }
    std::optional<int64_t> keyOf(const RFRowName&) override;
    std::optional<int64_t> madeOf(const RFRowName&, int column) override;
    bool isMarked(const RFRowName&, const RFRowLabel& version) override;
    void keep(const RFRowName&, const RFReceipts::Receipt&) override;
    void noteGivenUp(const RFRowName&, const RFRowLabel& version) override;
    bool isComplete() const override { return true; }
    // Whether the row would have a receipt if it were saved. What was saved before the table was there has none, or
    // before it was cleared.
    bool tellOf(const RFRowName& row, int64_t toldAt) { return entryOf(row).receipt || (m_since && toldAt > *m_since); }

private:
    struct Entry {
        std::optional<RFReceipts::Receipt> receipt = {};
        std::map<uint64_t, int32_t> givenUp = {}; // the last version of each copy that has deleted its new row
        int32_t version = 0;                      // counts how often it was written
        std::vector<std::byte> stored = {};       // as it was read
    };
    struct Written {
        std::u16string name;
        int32_t before, version;
        std::u16string day, receipt;
    };

    Entry& entryOf(const RFRowName&);
    std::vector<std::byte> bytesOf(const Entry&) const;
    Entry entryIn(std::vector<std::byte> bytes) const;
    std::u16string nameOf(const RFRowName&) const;
    std::vector<std::byte> sealed(std::vector<std::byte> bytes, const RFRowName&, int32_t version) const;
    bool replace(std::span<const Written>);
    bool run(const std::u16string& sql, std::span<const ShrDbBind> values, int64_t rows);

    const RFColumnTable& m_columns;
    const std::u16string m_table;
    CVTransaction& m_transaction;
    std::map<RFRowName, Entry> m_entries;
    std::optional<int64_t> m_since; // all saved rows have left receipts, in seconds since 1970
    ShrDbOutcome m_failure;
};
