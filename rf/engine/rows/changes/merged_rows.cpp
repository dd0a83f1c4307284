/*
 * Merges into a report's rows in two phases. An index from id to place, a buffer and a position in
 * it, is built first; items, flags and new rows are then written at once, while moves and removals
 * are merely queued. finish() works off the queue, so positions hold until then. It comes last,
 * since it does not renew the places.
 */
#include "rf/engine/rows/changes/merged_rows.h"

#include <algorithm>

RFMergedRows::RFMergedRows(RFColumnTable& table) : table(table), rows(table.rows()), identity(table) {
    size_t count = 0;
    for (const RFDataBuffer* buffer : table.buffers())
        count += size_t(buffer->rowCount());
    // Ids up to twice the row count go into the vector, higher ones into the map: with 10 rows and
    // a last id of 500 it gets 21 entries, for 0 to 20.
    m_places.resize(std::min(2 * count, size_t(rows.lastId())) + 1);
    for (RFDataBuffer* buffer : table.buffers())
        for (int row = 0; row < buffer->rowCount(); row++)
            placeOf(buffer->row(row).id) = {buffer, row};
}

RFRowPlace RFMergedRows::find(int32_t id) const {
    // A negative id becomes a huge size_t, so it goes to the map instead of reading before the
    // vector.
    if (size_t(id) < m_places.size())
        return m_places[size_t(id)];
    const auto found = m_farPlaces.find(id);
    return found == m_farPlaces.end() ? RFRowPlace() : found->second;
}

RFRowPlace RFMergedRows::add(RFDataBuffer& buffer, int32_t id) {
    RFRow& row = buffer.NewRow();
    if (id > 0)
        rows.restoreId(row, id);
    return placeOf(row.id) = {&buffer, buffer.rowCount() - 1};
}

void RFMergedRows::moveTo(const RFRowPlace& place, RFDataBuffer& target) {
    if (place.buffer != &target)
        m_moves.push_back({place, &target});
}

void RFMergedRows::remove(const RFRowPlace& place) {
    m_moves.push_back({place, nullptr});
    placeOf(place.row().id) = {};
}

void RFMergedRows::finish() {
    for (RFDataBuffer* buffer : table.buffers()) {
        std::vector<RFRow*> leaving;
        std::vector<bool> isTaken(size_t(buffer->rowCount()));
        for (const auto& [place, target] : m_moves) {
            // A row that was queued twice goes by its first entry, so it cannot end up in two
            // buffers.
            if (place.buffer != buffer || isTaken[size_t(place.index)])
                continue;
            isTaken[size_t(place.index)] = true;
            if (target)
                target->AppendRow(&place.row());
            else
                leaving.push_back(&place.row());
        }
        // The loop above finds rows by position, so the gaps close after it, and the buffer lets
        // go of the rows before they are destroyed.
        buffer->forgetRows(isTaken);
        std::ranges::for_each(leaving, [&](RFRow* row) { rows.destroyRow(row); });
    }
}

void RFMergedRows::putNewItem(const RFRowPlace& place, int column, const RFItemRecord& item) const {
    if (isNumbered(column) && item.value.isNull()) // a transaction that is not over may have given it one
        return;
    place.buffer->SetItem(place.index, column, item.value);
    if (item.original)
        rows.setOriginal(place.row(), column, *item.original);
    else
        place.buffer->dropOriginal(place.index, column);
}

void RFMergedRows::putItem(const RFRowPlace& place, int column, const RFValue& value, const RFValue& stored) const {
    place.buffer->SetItem(place.index, column, value);
    if (rfIsSameValue(value, stored))
        place.buffer->dropOriginal(place.index, column);
    else
        rows.setOriginal(place.row(), column, stored);
}

void RFMergedRows::putStatus(const RFRowPlace& place, const RFRowRecord& record, RFDataBuffer& target, bool isNew) {
    RFRow& row = place.row();
    const auto isChanged = [&](int column) { return row.hasOriginal(column); };
    row.flags = record.flags;
    row.flags.set(RFRowFlag::isNew, isNew);
    // The sender still had the row as new, but here it counts as stored, so what it tells is a
    // change.
    if (record.isNew() && !isNew)
        row.flags.set(RFRowFlag::modified);
    // Reads the originals that putItem has set or dropped, which is why the items come first.
    row.flags.set(RFRowFlag::keyChanged, !isNew && std::ranges::any_of(identity.keys, isChanged));
    moveTo(place, target);
}

std::vector<RFValue> RFMergedRows::keyOf(const RFRowPlace& place) const {
    std::vector<RFValue> key;
    for (const int column : identity.keys)
        key.emplace_back(place.stored(column));
    return key;
}
