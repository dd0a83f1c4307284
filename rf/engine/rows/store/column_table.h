// The data side of a rowframe: its columns and the rows in three buffers.
#pragma once

#include "rf/engine/expr/context.h"
#include "rf/engine/rows/store/data_buffer.h"
#include "runtime/flags.h"

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <vector>

class RFColumnGob;
class RFGob;

enum class RFColumnFlag : uint16_t {
    binaryHex = 0x0080,
    identity = 0x0200,
    criteriaDialog = 0x0400,
    notInWhere = 0x0800,
    notFetched = 0x2000, // also marks the free slot of a deleted column
    updatable = 0x4000,
    key = 0x8000,
};

struct RFColumnDef {
    std::u16string name;         // lower case
    std::u16string databaseName; // as the select names it
    std::u16string databaseAlias;
    RFValueType type = RFValueType::none;
    int scale = 0;            // digits behind the point of a decimal
    uint32_t length = 0;      // of texts: characters with the terminator
    int databasePosition = 0; // in the result set, counted from 1
    RFFlags<RFColumnFlag> flags;

    RFProperty compute; // a column that is calculated is never fetched
    std::u16string initial;
    std::u16string values; // code table as text
    RFProperty validation;
    RFProperty validationMessage;

    RFColumnGob* object = nullptr; // shows the column, before any others; none for a column that is not shown
    bool hasSeveralObjects = false;

    bool isDeleted() const { return type == RFValueType::none; }
    bool isFetched() const { return !isDeleted() && !compute && !isBlob() && !flags.has(RFColumnFlag::notFetched); }
    bool isBlob() const { return type == RFValueType::blob || type == RFValueType::ink; }
};

// An argument of the retrieve, as expressions read it. Its values are there once something was retrieved.
struct RFRetrievalArgument {
    std::u16string name;
    RFValueType type = RFValueType::none;
    bool isArray = false;
    std::vector<RFValue> values; // one, unless it is an array
};

// The current item that the host heard of last: a record is the same wherever it stands.
struct RFAnnouncedItem {
    uint64_t life = 0; // of the row store
    int32_t rowId = 0; // 0 for none
    int column = 0;

    bool isInRowOf(const RFAnnouncedItem& other) const { return life == other.life && rowId == other.rowId; }
    bool operator==(const RFAnnouncedItem&) const = default;
};

// What was typed into the current item and has not been accepted yet.
struct RFTypedText {
    int32_t rowId = 0;
    std::u16string text;
    std::optional<std::u16string> code = {}; // the value that it stands for, when an editor knows that
    bool operator==(const RFTypedText&) const = default;
};

class RFColumnTable {
public:
    explicit RFColumnTable(RFInstance& instance);
    ~RFColumnTable();

    // Column 0 is the row header: numbers of data columns count from 1.
    std::vector<RFColumnDef> columns;
    int count() const { return int(columns.size()); }
    bool isColumn(int number) const { return number >= 1 && number < count() && !columns[number].isDeleted(); }
    // 0 when there is none of that name (any case).
    int numberOf(std::u16string_view name) const;
    // An item as other programs get it. They may be in another time zone, so a moment has its zone with it.
    RFValueView forOthers(int column, RFValueView item) const;
    // To be called after columns were added, removed or got another type while there are rows.
    void columnsChanged();

    RFDataBuffer primary;
    RFDeleteBuffer deleted;
    RFFilterBuffer filtered;
    RFDataBuffer& buffer(RFBufferKind kind);
    std::array<RFDataBuffer*, 3> buffers() { return {&primary, &deleted, &filtered}; }
    // For numbers from outside: none when there is no such buffer.
    RFDataBuffer* buffer(int number);
    const RFDataBuffer* buffer(int number) const { return const_cast<RFColumnTable*>(this)->buffer(number); }
    // Of any of the buffers: where the rows and their memory are. Reports that show the same rows hold it together.
    RFRowStore& rows() const { return *m_rows->store; }
    const std::shared_ptr<RFRowStore>& sharedRows() const { return m_rows->store; }
    const std::shared_ptr<RFShownRows>& shownRows() const { return m_rows; }
    // The table whose keys, scales, initial values, filter and order count for the rows.
    RFColumnTable& owner() const {
        const std::vector<RFColumnTable*>& reports = rows().reports();
        return reports.empty() ? const_cast<RFColumnTable&>(*this) : *reports.front();
    }
    bool ownsRows() const { return &owner() == this; }
    // Shows the rows of another report, or others of its own. Columns must be of the same types.
    void showRows(std::shared_ptr<RFShownRows> rows);
    // To be called when the report has ended. Code that still works on it finds its rows, but it shares none with other
    // reports any more.
    void leaveOthers();
    // Query mode has rows of its own, with a text for each column. These functions exchange them with the data rows;
    // the rows that are not shown are kept meanwhile.
    void exchangeCriteriaRows(); // the first call makes the criteria rows
    void dropCriteriaRows();     // unless they are shown
    bool hasCriteriaRows() const { return m_parkedRows != nullptr; }
    RFRowStore* criteriaRows() const {
        const std::shared_ptr<RFShownRows>& criteria = m_showsCriteria ? m_rows : m_parkedRows;
        return criteria ? criteria->store.get() : nullptr;
    }
    // The same number of columns with the same types; a date column may stand for a datetime column.
    bool hasSameColumns(const RFColumnTable& other) const;
    // The rows can be written back to a database: deleted ones are kept until then.
    bool canUpdate() const;

    // What the user looks at, counted from 0; -1 for none.
    int currentRow = -1;
    int currentColumn = 0;                // its number; 0 for none
    const RFGob* currentObject = nullptr; // in which the user chose the item; only to compare, it may be gone
    std::optional<RFTypedText> typed;
    RFAnnouncedItem announced;
    void leaveCurrentItem(); // without events, as the rows are gone
    uint32_t rowChanges = 0; // grows whenever rows come, go or change places

    std::vector<RFSortKey> sortKeys;

    // What the column makes of a value: converted to its type, rounded to its scale. Nothing when it does not fit.
    std::optional<RFValue> fitToColumn(int column, const RFValueView& value) const;

    RFInstance& instance;

    std::vector<RFRetrievalArgument> arguments;
    RFAggregateLists aggregates;     // the totals that the report's expressions refer to
    bool comparesTextBinary = false; // the filter asked for texts to be compared by code unit

private:
    friend class RFDataBuffer;
    void syncColumns();
    void leaveRows();
    void bindBuffers();
    RFItem makeItem(int column, const RFValueView& value);

    std::shared_ptr<RFShownRows> m_rows, m_parkedRows;
    bool m_showsCriteria = false;
};
