// The rows of a report in three buffers, and the memory they lie in. Reports that show the same rows hold the same
// store.
#pragma once

#include "rf/engine/rows/changes/imported_rows.h"
#include "rf/engine/rows/changes/written_rows.h"
#include "rf/engine/rows/store/item_file.h"
#include "rf/engine/rows/store/row.h"
#include "rf/engine/rows/store/row_list.h"
#include "rf/engine/rows/store/row_memory.h"

#include <algorithm>
#include <array>
#include <map>
#include <set>
#include <unordered_map>
#include <vector>

enum class RFBufferKind : int { primary = 0, deleted = 1, filtered = 2 };

class RFColumnTable;
class RFHeardChange;
class RFRowLedger;
class RFShownRows;

class RFRowStore {
    const std::unique_ptr<RFRowLedger> m_ledger;

public:
    using Rows = RFRowList;

    RFRowStore();
    RFRowStore(const RFRowStore&) = delete;
    ~RFRowStore();

    // What the items of a row hold, by column; entry 0 is the row header. Existing rows get null items for new columns
    // and for columns of another type.
    void setColumns(std::vector<RFValueType> types);
    const std::vector<RFValueType>& columns() const { return m_columns; }

    // A row of null items with an id of its own, in no buffer yet.
    RFRow* makeRow();
    void destroyRow(RFRow* row);
    // Discards every row. The next one gets id 1.
    void reset();
    Rows& rows(RFBufferKind kind) { return m_rows[size_t(kind)]; }

    RFItem makeItem(const RFValueView& value);
    void releaseItem(RFItem& item, RFValueType type);
    int32_t lastId() const { return m_lastId; }
    uint64_t life() const { return m_life; } // no other store has had it; after a reset ids name other rows
    static constexpr int32_t kHighestRestoredId = 1 << 30; // leaves room for the rows that come later
    // For a row that comes from a file or another copy of the report: later rows get higher ids.
    void restoreId(RFRow& row, int32_t id) {
        row.id = id;
        m_lastId = std::max(m_lastId, id);
    }
    // Originals are made on the first change of a row and go when nothing is changed any more.
    void makeOriginals(RFRow& row);
    void setOriginal(RFRow& row, int column, const RFValueView& value);
    void dropOriginals(RFRow& row);

    // To be called before a row changes in any way: it is no longer what the database or another copy has.
    void beginChange(RFRow& row);
    RFRowVersion versionOf(const RFRow& row) const;
    RFRowLedger& ledger;             // what other copies know of the rows
    RFWrittenRows written;           // what an open transaction has written of the rows
    RFImportedRows imported;         // files that rows came from
    std::set<int> moments;           // columns with time zones in the database; rows have local time
    std::vector<int32_t> wholeOrder; // while a filter hides rows: the places of all rows in order
    RFHeardChange* heard = nullptr;  // is told of each item before it is set

    // What was ended before it was done. Pages and files of such rows say so, for their totals look right; and they are
    // written where somebody wants them all the same.
    struct Flaws {
        bool isPart = false;       // others are missing
        bool isUnarranged = false; // they are not filtered and sorted
        bool areWanted = false;
    };
    Flaws flaws; // until the next reset

    // Texts lie in a temporary file. When there is no room for it they stay in memory.
    void setOnDisk(bool onDisk);
    bool isOnDisk() const { return m_file != nullptr; }

    // The reports that show the rows, the one they belong to first.
    const std::vector<RFColumnTable*>& reports() const { return m_reports; }
    void addReport(RFColumnTable& table) { m_reports.push_back(&table); }
    void removeReport(RFColumnTable& table) { std::erase(m_reports, &table); }
    // The reports' layouts of the rows. They are told of rows that are destroyed.
    void addShown(RFShownRows& shown) { m_shown.push_back(&shown); }
    void removeShown(RFShownRows& shown) { std::erase(m_shown, &shown); }
    int32_t placeCount() const { return m_placeCount; } // every row's place is below it

    // See RFRowPass.
    void beginPass() { m_passes++; }
    void endPass();
    bool isInPass() const { return m_passes > 0; }

    // The rows came with the definition and are stored with it again. A reset ends that.
    void setOfDefinition() { m_isOfDefinition = true; }
    bool isOfDefinition() const { return m_isOfDefinition; }
    // No row was made since the last reset.
    bool isEmpty() const { return m_lastId == 0; }
    size_t bytesUsed() const { return m_memory.bytesUsed(); }

private:
    static uint64_t nextLife();
    void releaseText(std::u16string_view text);
    size_t rowSize() const { return sizeof(RFRow) + (m_columns.size() - 1) * sizeof(RFItem); }

    // Puts every text somewhere else; the mover gives its new item.
    template <typename Mover>
    void moveTexts(Mover move);

    RFRowMemory m_memory;
    std::unique_ptr<RFItemFile> m_file;
    std::array<Rows, 3> m_rows;
    std::vector<RFValueType> m_columns = {RFValueType::rowHeader};
    int32_t m_lastId = 0, m_placeCount = 0;
    uint64_t m_life = nextLife();
    bool m_isOfDefinition = false;
    std::vector<int32_t> m_freePlaces;
    std::vector<RFColumnTable*> m_reports;
    std::vector<RFShownRows*> m_shown;
    int m_passes = 0;
    std::vector<std::u16string_view> m_releasedInPass;
};
