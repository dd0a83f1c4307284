/*
 * Keeps a list of saves, one for each pair of target and transaction, and takes them out as their
 * transactions end. An id without a version means that the row is still as it was written. After a
 * rollback the values that the database had made are taken back and the rows lose their written
 * mark. After a commit the written values become the originals, and rows that have not changed
 * since count as saved.
 */
#include "rf/engine/rows/changes/written_rows.h"

#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/changes/ledger.h"
#include "rf/engine/rows/operations/row_changes.h"

#include <algorithm>
#include <ranges>

namespace {

using End = ShrDbPieceOfWork::End;

struct Place {
    RFDataBuffer* buffer = nullptr;
    int index = 0;
    RFRow& row() const { return buffer->row(index); }
};

// The indexes hold only until a row is added, removed or moved. rfFollowRollback is therefore done
// with them before it destroys any deleted row.
std::unordered_map<int32_t, Place> placesOf(RFColumnTable& table) {
    std::unordered_map<int32_t, Place> places;
    for (RFDataBuffer* buffer : table.buffers())
        for (int index = 0; index < buffer->rowCount(); index++)
            places[buffer->row(index).id] = {buffer, index};
    return places;
}

// Unless somebody has changed it since.
void takeBack(const RFWrittenRows::MadeItem& item, const Place& place) {
    if (!rfIsSameValue(place.buffer->item(place.index, item.column), item.made))
        return;
    place.buffer->SetItem(place.index, item.column, item.before);
    // SetItem gets only the value, so the kind of null has to be put back separately.
    if (item.before.isNull())
        place.row().item(item.column) = rfNullItem(item.nullKind);
    // Otherwise the item would be left with an original that it did not have before the database
    // made its value.
    if (!item.hadOriginal)
        place.buffer->dropOriginal(place.index, item.column);
}

} // namespace

bool RFWrittenRows::has(int32_t rowId) const {
    return std::ranges::any_of(m_saves, [&](const Save& save) { return save.rows.contains(rowId); });
}

void RFWrittenRows::rowChanges(const RFRow& row, const RFRowStore& rows) {
    // Fills a version only while it is empty, so that the first change after the write counts. If
    // 5 was written and the item then becomes 6 and 7, the call before the 6 keeps the 5, and the
    // call before the 7 changes nothing.
    for (Save& save : m_saves)
        if (const auto written = save.rows.find(row.id); written != save.rows.end() && !written->second)
            written->second = rows.versionOf(row);
}

void RFWrittenRows::forget(int32_t rowId) {
    for (Save& save : m_saves)
        save.rows.erase(rowId);
}

std::unordered_map<int32_t, std::optional<RFRowVersion>> RFWrittenRows::committed() const {
    std::unordered_map<int32_t, std::optional<RFRowVersion>> rows;
    for (const Save& save : m_saves)
        if (save.piece->end == ShrDbPieceOfWork::End::committed)
            for (const auto& [id, version] : save.rows)
                rows[id] = version; // the last one counts
    return rows;
}

const RFWrittenRows::Save* RFWrittenRows::find(const Target& target, const ShrDbKeptPiece& piece) const {
    const auto found =
        std::ranges::find_if(m_saves, [&](const Save& save) { return save.target == target && save.piece == piece; });
    return found == m_saves.end() ? nullptr : &*found;
}

RFWrittenRows::Save& RFWrittenRows::saveFor(const Target& target, const ShrDbKeptPiece& piece) {
    // find() adds the const, while the list itself is not const here, so it may be cast away.
    if (const Save* known = find(target, piece))
        return const_cast<Save&>(*known);
    // The reference holds only until the list gets or loses a save.
    return m_saves.emplace_back(target, piece);
}

std::vector<RFWrittenRows::Save> RFWrittenRows::takeEnded(End end, const Target* of) {
    // Moves the saves that stay to the front. Both parts keep their order, which matters to the
    // callers: a rollback goes through the saves backwards, and after a commit the last one that
    // has a row counts.
    const auto others = std::ranges::stable_partition(
        m_saves, [&](const Save& save) { return save.piece->end != end || (of && save.target != *of); });
    std::vector<Save> ended(std::make_move_iterator(others.begin()), std::make_move_iterator(others.end()));
    m_saves.erase(others.begin(), others.end());
    return ended;
}

void rfFollowRollback(RFInstance& instance) {
    RFColumnTable& table = instance.columns->owner();
    // During a pass the ended saves stay in the list, so a later call still finds them.
    if (table.rows().written.isEmpty() || table.rows().isInPass())
        return;
    const std::vector<RFWrittenRows::Save> saves = table.rows().written.takeEnded(End::takenBack);
    if (saves.empty())
        return;
    table.rows().ledger.isSaveRefused = true;
    const std::unordered_map<int32_t, Place> places = placesOf(table);
    // Backwards, because takeBack only touches an item that still holds the value made. If the
    // database made 2 out of 1 and then 3 out of 2, this goes from 3 to 2 and on to 1. Forwards,
    // the first step would find 3 instead of 2 and do nothing, and the item would end at 2.
    for (const RFWrittenRows::Save& save : std::views::reverse(saves)) {
        for (const RFWrittenRows::MadeItem& item : std::views::reverse(save.made))
            if (const auto place = places.find(item.rowId); place != places.end())
                takeBack(item, place->second);
        for (const auto& [id, version] : save.rows) {
            if (const auto place = places.find(id); place != places.end())
                place->second.row().flags.set(RFRowFlag::written, false);
            // Asks first, so that a row without an account does not get one by this.
            if (table.rows().ledger.hasAccount(id))
                table.rows().ledger.openAccount(id).settled = RFRow::kNever;
        }
    }
    // New rows that were deleted again waited for their deletion in the transaction.
    for (int index = table.deleted.rowCount() - 1; index >= 0; index--) {
        const RFRow& row = table.deleted.row(index);
        const bool wasWritten =
            std::ranges::any_of(saves, [&](const auto& save) { return save.rows.contains(row.id); });
        // A row stays if another save still has it or the ledger keeps an account of it. The loop
        // runs backwards, so that destroying a row does not shift those still to come.
        if (row.isNew() && wasWritten && !table.rows().written.has(row.id) && !table.rows().ledger.hasAccount(row.id))
            table.deleted.DestroyRow(index);
    }
    rfInstanceRowsChanged(instance, {RFRowsChange::itemChanged});
}

void rfSettleCommitted(RFInstance& instance, const RFWrittenRows::Target* only) {
    RFColumnTable& table = instance.columns->owner();
    const std::vector<RFWrittenRows::Save> saves = table.rows().written.takeEnded(End::committed, only);
    if (saves.empty())
        return;
    // Starts with every row and loses those that are saved entirely. It holds addresses of rows,
    // so the buffers must not change before ResetUpdate has used it.
    std::unordered_set<const RFRow*> unsaved;
    for (RFDataBuffer* buffer : table.buffers())
        for (int index = 0; index < buffer->rowCount(); index++)
            unsaved.insert(&buffer->row(index));
    for (const auto& [id, place] : placesOf(table)) {
        const std::optional<RFRowVersion>* written = nullptr; // the last one counts
        for (const RFWrittenRows::Save& save : saves)
            if (const auto found = save.rows.find(id); found != save.rows.end())
                written = &found->second;
        // A row that changed after it was written gets the written values as its originals and
        // stays unsaved: written with 5 and now 6, it has 5 as the original. A row that did not
        // change leaves the set. One that no save has stays in it.
        if (written && *written)
            place.buffer->setOriginals(place.index, **written);
        else if (written)
            unsaved.erase(&place.row());
    }
    instance.report->rowOwner().ResetUpdate(unsaved);
}
