// The rows of a report while what another copy told is merged into them. They stay where they are until the end, and
// new ones come behind them.
#pragma once

#include "rf/engine/rows/changes/row_record.h"
#include "rf/engine/rows/store/row_identity.h"

struct RFRowPlace {
    RFDataBuffer* buffer = nullptr;
    int index = 0;
    explicit operator bool() const { return buffer != nullptr; }
    RFRow& row() const { return buffer->row(index); }
    RFValueView now(int column) const { return buffer->item(index, column); }
    RFValueView stored(int column) const { return buffer->item(index, column, true); }
};

class RFMergedRows {
public:
    explicit RFMergedRows(RFColumnTable& table);

    RFRowPlace find(int32_t id) const;                    // none for a row that is gone, or about to go
    RFRowPlace add(RFDataBuffer& buffer, int32_t id = 0); // the id of a row that was here before
    void moveTo(const RFRowPlace& place, RFDataBuffer& target);
    void remove(const RFRowPlace& place);
    void finish(); // moves and removes the rows

    // Set an item: of a new row, or of one that the database has. There it counts as changed when it differs from
    // `stored`.
    void putNewItem(const RFRowPlace& place, int column, const RFItemRecord& item) const;
    void putItem(const RFRowPlace& place, int column, const RFValue& value, const RFValue& stored) const;
    // To be called after the row's items are set. The row gets the status and the buffer that it has at the sender.
    void putStatus(const RFRowPlace& place, const RFRowRecord& record, RFDataBuffer& target, bool isNew);

    bool travels(int column) const { return rfTravels(rows.columns()[size_t(column)]); }
    bool isNumbered(int column) const { return table.columns[size_t(column)].flags.has(RFColumnFlag::identity); }
    std::vector<RFValue> keyOf(const RFRowPlace& place) const;

    RFColumnTable& table;
    RFRowStore& rows;
    const RFRowIdentity identity;

private:
    struct Move {
        RFRowPlace place;
        RFDataBuffer* target; // null when the row goes for good
    };
    RFRowPlace& placeOf(int32_t id) { return size_t(id) < m_places.size() ? m_places[size_t(id)] : m_farPlaces[id]; }

    std::vector<RFRowPlace> m_places;                    // by id
    std::unordered_map<int32_t, RFRowPlace> m_farPlaces; // of the few ids that are much higher
    std::vector<Move> m_moves;
};
