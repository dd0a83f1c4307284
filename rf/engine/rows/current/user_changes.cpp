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
#include "rf/engine/rows/operations/joined_items.h"
#include "rf/engine/rows/store/given_item.h"
#include "rf/engine/rows/store/items.h"
#include "rf/engine/rows/totals/group_order.h"
#include "rf/engine/rows/tree/tree_nodes.h"

#include <optional>
#include <ranges>
#include <unordered_map>

namespace {

bool hasSameValue(const RFItemChange& item) {
    return !item.blobBefore && rfIsSameValue(item.before, item.after);
}

// Where the items of a change stand. A filter may have put their rows out of sight.
class Places {
public:
    Places(const RFColumnTable& table, size_t itemCount) : m_table(table), m_areListed(itemCount > kFew) {
        for (const RFDataBuffer* rows : m_areListed ? buffers() : std::vector<const RFDataBuffer*>())
            for (int index = 0; index < rows->rowCount(); ++index)
                m_listed[rows->row(index).id] = {rows, index};
    }

    std::optional<RFItemPlace> of(const RFItemChange& item) const {
        const auto listed = m_listed.find(item.rowId);
        if (m_areListed && listed == m_listed.end())
            return std::nullopt;
        if (m_areListed && listed->second.has(item.rowId))
            return listed->second.placeOf(item);
        for (const RFDataBuffer* rows : buffers()) // a value or the host has moved it since
            if (const int index = rows->FindRowById(item.rowId, m_areListed ? listed->second.index : 0); index >= 0)
                return Row{rows, index}.placeOf(item);
        return std::nullopt;
    }

private:
    struct Row {
        const RFDataBuffer* rows;
        int index;

        bool has(int32_t id) const { return rows->isRow(index) && rows->row(index).id == id; }
        RFItemPlace placeOf(const RFItemChange& item) const { return {int(rows->GetKind()), index + 1, item.column}; }
    };
    static constexpr size_t kFew = 20; // for which nobody goes through all rows

    std::vector<const RFDataBuffer*> buffers() const { return {&m_table.primary, &m_table.filtered}; }

    const RFColumnTable& m_table;
    const bool m_areListed;
    std::unordered_map<int32_t, Row> m_listed; // by ids
};

bool isUnsaved(const RFColumnTable& table, const Places& places, const RFItemChange& item) {
    const std::optional<RFItemPlace> place = places.of(item);
    if (!place)
        return false;
    const RFDataBuffer& rows = *table.buffer(place->buffer);
    const RFRow& row = rows.row(place->row - 1);
    if (item.blobBefore) {
        const RFBlobCell* cell = rfBlobCell(row.item(item.column));
        return cell && cell->isChanged && cell->content == item.blobAfter;
    }
    return (row.hasOriginal(item.column) || row.isNew() || hasSameValue(item)) &&
           rfIsSameValue(rows.item(place->row - 1, item.column), item.after);
}

// As if it was typed: the host may keep other items in step with it, or refuse.
bool mayChange(RFInstance& instance, const RFItemPlace& place, const RFValue& value) {
    const RFColumnGob* const column = instance.columns->columns[size_t(place.column)].object;
    if (place.buffer != 0 || !column)
        return true;
    const std::u16string text =
        value.isNull() ? u"null!" : rfInstanceFormatItem(instance, place.row - 1, value, *column);
    const RFHostObject object(column);
    const int answer = instance.rowframe->FireEvent(
        RFEventCode::itemChanging, {place.row, object.asArgument(), std::u16string_view(text), place.column});
    return answer == 0;
}

void goTo(RFInstance& instance, const RFItemChange& item) {
    const int row = instance.columns->owner().primary.FindRowById(item.rowId) + 1;
    if (row > 0 && rfFormHabits(instance).branchesOpenForPlace()) // nothing changes that nobody sees
        rfOpenBranchesAround(instance, row - 1);
    if (row > 0 && rfSetCurrentItem(*instance.rowframe, row, item.blobBefore ? 0 : item.column) == 0)
        instance.display->scrollToCurrentItem();
    instance.stopIfEnded();
}

void putItemBack(RFInstance& instance, const Places& places, const RFItemChange& item) {
    RFColumnTable& owner = instance.columns->owner();
    std::optional<RFItemPlace> place = places.of(item);
    if (place && !item.blobBefore && !hasSameValue(item) && !mayChange(instance, *place, item.before))
        return;
    place = places.of(item); // the host may have moved it
    if (!place)
        return;
    if (item.blobBefore) {
        owner.buffer(place->buffer)->putBlobBack(place->row - 1, item.column, *item.blobBefore);
        rfBlobChanged(instance, owner.primary.FindRowById(item.rowId), item.column);
    } else {
        rfChangeItemWithJoined(instance, *place, item.before);
        if (!item.wasChanged)
            rfTableSetColumnStatus(owner, *place, int(RFRowStatus::notModified));
    }
    if (!item.wasRowChanged && owner.buffer(place->buffer)->row(place->row - 1).isNew())
        rfTableSetRowStatus(owner, place->buffer, place->row, int(RFRowStatus::notModified));
}

// What was saved or changed since then stays, and is no longer among the items. False when that is all of it.
bool takeBackItems(RFInstance& instance, std::vector<RFItemChange>& items) {
    RFColumnTable& owner = instance.columns->owner();
    const Places places(owner, items.size());
    std::erase_if(items, [&](const RFItemChange& item) { return !isUnsaved(owner, places, item); });
    if (items.empty())
        return false;
    rfForgetTypedText(*instance.rowframe);
    for (const RFItemChange& item : std::views::reverse(items))
        putItemBack(instance, places, item);
    rfSortGroupsAgain(instance);
    instance.stopIfEnded();
    goTo(instance, items.front());
    return true;
}

// Where the items still hold what they had before. False when none does.
bool makeItemsAgain(RFInstance& instance, const std::vector<RFItemChange>& items) {
    RFColumnTable& owner = instance.columns->owner();
    const Places places(owner, items.size());
    bool isChanged = false;
    for (const RFItemChange& item : items) {
        const std::optional<RFItemPlace> place = places.of(item);
        if (!place || !rfIsSameValue(owner.buffer(place->buffer)->item(place->row - 1, item.column), item.before) ||
            !mayChange(instance, *place, item.after))
            continue;
        if (const std::optional<RFItemPlace> now = places.of(item)) // the host may have moved it
            isChanged |= rfChangeItemWithJoined(instance, *now, item.after) == RFItemResult::done;
    }
    if (!isChanged)
        return false;
    rfSortGroupsAgain(instance);
    instance.stopIfEnded();
    goTo(instance, items.front());
    return true;
}

// False when the host has something to finish with one of them first.
bool mayTakeBackNewRows(RFInstance& instance, const auto& newRows) {
    const RFDataBuffer& rows = instance.columns->owner().primary;
    const auto isNew = [&](int row) {
        return std::ranges::any_of(newRows, [&](const auto& each) { return each.id == rows.row(row).id; });
    };
    return newRows.empty() || rfMayTakeCurrentRows(instance, isNew);
}

// As it came. Gives its place, from 0; -1 when somebody else has filled it, or it is gone.
int takeBackNewRow(RFInstance& instance, int32_t rowId) {
    const RFDataBuffer& rows = instance.columns->owner().primary;
    const int index = rows.FindRowById(rowId, rows.rowCount() - 1); // where most new rows are
    if (index < 0 || rows.row(index).status() != RFRowStatus::isNew)
        return -1;
    instance.rowframe->DeleteRow(index + 1);
    instance.stopIfEnded();
    return index;
}

// Gives its id; 0 when the host refuses it.
int32_t addRowAgain(RFInstance& instance, int index) {
    const int row = instance.rowframe->InsertRow(index < instance.rowframe->RowCount() ? index + 1 : 0);
    instance.stopIfEnded();
    return row > 0 ? instance.columns->owner().primary.row(row - 1).id : 0;
}

} // namespace

RFItemChange rfItemBefore(const RFInstance& instance, int row, int column) {
    const RFRow& held = instance.columns->primary.row(row);
    return {.rowId = held.id,
            .column = column,
            .before = instance.columns->primary.item(row, column),
            .wasChanged = held.hasOriginal(column) || rfIsEmptied(held, column),
            .wasRowChanged = held.isModified()};
}

void rfPutItemBack(RFInstance& instance, const RFItemChange& item) {
    putItemBack(instance, Places(instance.columns->owner(), 1), item);
}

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
    m_takenBack.clear();
    if (m_isInBlock)
        return m_changes.back().items.push_back(std::move(item));
    const bool goesOn = std::exchange(m_isChoosing, isChosen) && isChosen;
    if (!goesOn || m_changes.empty() || !m_changes.back().isOf(item.rowId, item.column))
        return m_changes.push_back({{std::move(item)}});
    m_changes.back().items.front().after = std::move(item.after);
}

void RFUserChanges::note(Deed deed) {
    m_takenBack.clear();
    m_changes.push_back({{}, std::move(deed)});
}

void RFUserChanges::giveUp(size_t count, const RFItemChange& item) {
    settle();
    while (m_changes.size() > count && m_changes.back().isOf(item.rowId, item.column))
        m_changes.pop_back();
    if (!m_changes.empty() && m_changes.back().isOf(item.rowId, item.column))
        m_changes.back().items.front().after = item.before;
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
    m_takenBack.clear();
    if (!m_isInBlock)
        m_changes.emplace_back();
    m_changes.back().newRows.push_back({rowId});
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

void RFUserChanges::Change::rename(const std::unordered_map<int32_t, int32_t>& newIds) {
    const auto renamed = [&](int32_t id) {
        const auto found = newIds.find(id);
        return found == newIds.end() ? id : found->second;
    };
    for (NewRow& row : newRows)
        row.id = renamed(row.id);
    for (RFItemChange& item : items)
        item.rowId = renamed(item.rowId);
}

void RFUserChanges::rowsHaveNewIds(const std::unordered_map<int32_t, int32_t>& newIds) {
    for (std::vector<Change>* changes : {&m_changes, &m_takenBack})
        for (Change& change : *changes)
            change.rename(newIds);
}

bool RFUserChanges::isLastOf(int32_t rowId) const {
    return !m_changes.empty() && (std::ranges::count(m_changes.back().items, rowId, &RFItemChange::rowId) > 0 ||
                                  std::ranges::count(m_changes.back().newRows, rowId, &NewRow::id) > 0);
}

void RFUserChanges::forgetSaved(const std::unordered_set<int32_t>& unsavedRows) {
    m_takenBack.clear();
    for (Change& change : m_changes) {
        std::erase_if(change.items, [&](const RFItemChange& item) { return !unsavedRows.contains(item.rowId); });
        std::erase_if(change.newRows, [&](const NewRow& row) { return !unsavedRows.contains(row.id); });
    }
    std::erase_if(m_changes, [](const Change& change) { return change.items.empty() && change.newRows.empty(); });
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
        bool isBack = last.deed.takeBack ? last.deed.takeBack() : takeBackItems(instance, last.items);
        for (NewRow& row : std::views::reverse(last.newRows))
            isBack |= (row.index = takeBackNewRow(instance, row.id)) >= 0;
        if (!isBack || last.isJoined) // a row that nobody has asked for
            continue;
        const bool isBlob =
            std::ranges::any_of(last.items, [](const auto& item) { return item.blobBefore.has_value(); });
        isBlob ? m_takenBack.clear() : m_takenBack.push_back(std::move(last));
        return true;
    }
    return false;
}

bool RFUserChanges::makeAgain(RFInstance& instance) {
    if (m_takenBack.empty())
        return false;
    Change again = std::move(m_takenBack.back());
    m_takenBack.pop_back();
    bool isMade = again.deed.makeAgain && again.deed.makeAgain();
    std::unordered_map<int32_t, int32_t> newIds;
    for (const NewRow& row : again.newRows)
        if (const int32_t id = row.index < 0 ? 0 : addRowAgain(instance, row.index))
            newIds[row.id] = id;
    again.rename(newIds);
    rowsHaveNewIds(newIds);
    isMade |= !newIds.empty();
    isMade |= !again.items.empty() && makeItemsAgain(instance, again.items);
    if (isMade)
        m_changes.push_back(std::move(again));
    return isMade;
}
