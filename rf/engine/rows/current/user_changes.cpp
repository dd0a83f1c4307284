#include "rf/engine/rows/current/user_changes.h"

#include "rf/engine/definition/rowframe.h"
#include "rf/engine/objects/blob_source.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/edit_text.h"
#include "rf/engine/report/above/display.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/host/host_object.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/store/items.h"
#include "rf/engine/rows/totals/group_order.h"

#include <optional>
#include <ranges>

namespace {

bool areSame(const RFValueView& one, const RFValueView& other) {
    if (one.isNull() || other.isNull())
        return one.isNull() && other.isNull();
    return rfIsText(one.type) ? one.text == other.text : rfCompareValues(one, other) == 0;
}

bool hasSameValue(const RFItemChange& item) {
    return !item.blobBefore && areSame(item.before, item.after);
}

// A filter may have put the row out of sight.
std::optional<RFItemPlace> placeOf(const RFColumnTable& table, const RFItemChange& item) {
    for (const RFDataBuffer* rows : std::initializer_list<const RFDataBuffer*>{&table.primary, &table.filtered})
        if (const int index = rows->FindRowById(item.rowId); index >= 0)
            return RFItemPlace{int(rows->GetKind()), index + 1, item.column};
    return std::nullopt;
}

bool isUnsaved(const RFColumnTable& table, const RFItemChange& item) {
    const std::optional<RFItemPlace> place = placeOf(table, item);
    if (!place)
        return false;
    const RFDataBuffer& rows = *table.buffer(place->buffer);
    const RFRow& row = rows.row(place->row - 1);
    if (item.blobBefore) {
        const RFBlobCell* cell = rfBlobCell(row.item(item.column));
        return cell && cell->isChanged && cell->content == item.blobAfter;
    }
    return (row.hasOriginal(item.column) || row.isNew() || hasSameValue(item)) &&
           areSame(rows.item(place->row - 1, item.column), item.after);
}

// As if it was typed: the host may keep other items in step with it, or refuse.
bool mayTakeBack(RFInstance& instance, const RFItemPlace& place, const RFValue& before) {
    const RFColumnGob* const column = instance.columns->columns[size_t(place.column)].object;
    if (place.buffer != 0 || !column)
        return true;
    const std::u16string text =
        before.isNull() ? u"null!" : rfInstanceFormatItem(instance, place.row - 1, before, *column);
    const RFHostObject object(column);
    const int answer = instance.rowframe->FireEvent(
        RFEventCode::itemChanging, {place.row, object.asArgument(), std::u16string_view(text), place.column});
    return answer == 0;
}

// What was saved or changed since then stays. False when that is all of it.
bool takeBackItems(RFInstance& instance, std::vector<RFItemChange> items) {
    RFColumnTable& owner = instance.columns->owner();
    std::erase_if(items, [&](const RFItemChange& item) { return !isUnsaved(owner, item); });
    if (items.empty())
        return false;
    rfForgetTypedText(*instance.rowframe);
    for (const RFItemChange& item : std::views::reverse(items)) {
        std::optional<RFItemPlace> place = placeOf(owner, item);
        if (place && !item.blobBefore && !hasSameValue(item) && !mayTakeBack(instance, *place, item.before))
            continue;
        place = placeOf(owner, item); // the host may have moved it
        if (!place)
            continue;
        if (item.blobBefore) {
            owner.buffer(place->buffer)->putBlobBack(place->row - 1, item.column, *item.blobBefore);
            rfBlobChanged(instance, owner.primary.FindRowById(item.rowId), item.column);
        } else {
            rfTableSetItemTyped(owner, *place, item.before);
            if (!item.wasChanged)
                rfTableSetColumnStatus(owner, *place, int(RFRowStatus::notModified));
        }
        if (!item.wasRowChanged && owner.buffer(place->buffer)->row(place->row - 1).isNew())
            rfTableSetRowStatus(owner, place->buffer, place->row, int(RFRowStatus::notModified));
    }
    rfSortGroupsAgain(instance);
    instance.stopIfEnded();
    const int row = owner.primary.FindRowById(items.front().rowId) + 1;
    const int column = items.front().blobBefore ? 0 : items.front().column;
    if (row > 0 && rfSetCurrentItem(*instance.rowframe, row, column) == 0)
        instance.display->scrollToCurrentItem();
    instance.stopIfEnded();
    return true;
}

// False when the host has something to finish with one of them first.
bool mayTakeBackNewRows(RFInstance& instance, const std::vector<int32_t>& rowIds) {
    const RFDataBuffer& rows = instance.columns->owner().primary;
    return rowIds.empty() ||
           rfMayTakeCurrentRows(instance, [&](int row) { return std::ranges::count(rowIds, rows.row(row).id) > 0; });
}

// As it came. False when somebody else has filled it, or it is gone.
bool takeBackNewRow(RFInstance& instance, int32_t rowId) {
    const RFDataBuffer& rows = instance.columns->owner().primary;
    const int index = rows.FindRowById(rowId);
    if (index < 0 || rows.row(index).status() != RFRowStatus::isNew)
        return false;
    instance.rowframe->DeleteRow(index + 1);
    instance.stopIfEnded();
    return true;
}

} // namespace

RFItemChange rfBlobBefore(const RFInstance& instance, int row, int column) {
    const RFRow& held = instance.columns->primary.row(row);
    const RFBlobCell* cell = rfBlobCell(held.item(column));
    return {.rowId = held.id,
            .column = column,
            .wasRowChanged = held.isModified(),
            .blobBefore = cell ? cell->content : RFKeptBytes()};
}

void rfNoteBlobChange(RFInstance& instance, RFItemChange begun) {
    const RFDataBuffer& rows = instance.columns->owner().primary;
    const int row = rows.FindRowById(begun.rowId);
    const RFBlobCell* cell = row < 0 ? nullptr : rfBlobCell(rows.row(row).item(begun.column));
    if (!cell || cell->content == *begun.blobBefore || !rfFormHabits(instance).changesAreTakenBack())
        return;
    begun.blobAfter = cell->content;
    instance.states.of<RFUserChanges>().note(std::move(begun));
}

void RFUserChanges::note(RFItemChange item, bool isChosen) {
    if (m_isInBlock)
        return m_changes.back().items.push_back(std::move(item));
    const bool goesOn = std::exchange(m_isChoosing, isChosen) && isChosen;
    if (!goesOn || m_changes.empty() || !m_changes.back().isOf(item.rowId, item.column))
        return m_changes.push_back({{std::move(item)}});
    m_changes.back().items.front().after = std::move(item.after);
}

void RFUserChanges::forgetLastIfSame() {
    if (!m_changes.empty() && m_changes.back().items.size() == 1 && hasSameValue(m_changes.back().items.front()))
        m_changes.pop_back();
}

void RFUserChanges::joinNewRow(bool isJoined) {
    if (!m_changes.empty() && !m_changes.back().newRows.empty())
        m_changes.back().isJoined = isJoined;
}

void RFUserChanges::noteNewRow(int32_t rowId) {
    if (!m_isInBlock)
        m_changes.emplace_back();
    m_changes.back().newRows.push_back(rowId);
}

void RFUserChanges::beginBlock() {
    m_changes.emplace_back();
    m_isInBlock = true;
}

bool RFUserChanges::endBlock() {
    m_isInBlock = false;
    const bool isChange = !m_changes.back().items.empty() || !m_changes.back().newRows.empty();
    if (!isChange)
        m_changes.pop_back();
    return isChange;
}

void RFUserChanges::rowHasNewId(int32_t before, int32_t now) {
    for (Change& change : m_changes) {
        std::ranges::replace(change.newRows, before, now);
        for (RFItemChange& item : change.items)
            if (item.rowId == before)
                item.rowId = now;
    }
}

bool RFUserChanges::isLastOf(int32_t rowId) const {
    return !m_changes.empty() && (std::ranges::count(m_changes.back().items, rowId, &RFItemChange::rowId) > 0 ||
                                  std::ranges::count(m_changes.back().newRows, rowId) > 0);
}

void RFUserChanges::forgetSaved(const std::unordered_set<int32_t>& unsavedRows) {
    for (Change& change : m_changes)
        std::erase_if(change.items, [&](const RFItemChange& item) { return !unsavedRows.contains(item.rowId); });
    std::erase_if(m_changes, [](const Change& change) {
        return change.items.empty() && !change.takeBack && change.newRows.empty();
    });
}

bool RFUserChanges::takeBackLast(RFInstance& instance) {
    settle();
    while (!m_changes.empty()) {
        Change last = std::move(m_changes.back());
        m_changes.pop_back();
        if (!mayTakeBackNewRows(instance, last.newRows)) {
            m_changes.push_back(std::move(last));
            return true;
        }
        bool isBack = last.takeBack ? last.takeBack() : takeBackItems(instance, last.items);
        for (const int32_t row : std::views::reverse(last.newRows))
            isBack |= takeBackNewRow(instance, row);
        if (isBack && !last.isJoined)
            return true;
    }
    return false;
}
