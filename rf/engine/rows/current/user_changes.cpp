/*
 * Keeps the changes that users make to items and rows as a list of steps, takes the latest step
 * back and makes it again. RFHeardChange notes items before the host's events run and turns them
 * into one RFItemChange, along with what the host set besides; RFUserChanges gathers these in
 * m_changes. takeBackLast moves a step to m_takenBack and makeAgain returns it, both by way of
 * goThrough, which asks the host about the items one by one. Steps hold row ids instead of
 * positions, because rows move; Places finds where they stand now. A newly noted change empties
 * m_takenBack.
 */
#include "rf/engine/rows/current/user_changes.h"

#include "rf/engine/objects/blob_source.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/edit_text.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/above/display.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/host/host_object.h"
#include "rf/engine/report/host/refusal.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/operations/joined_items.h"
#include "rf/engine/rows/store/given_item.h"
#include "rf/engine/rows/store/items.h"
#include "rf/engine/rows/totals/group_order.h"
#include "rf/engine/rows/tree/tree_nodes.h"
#include "runtime/value/null_code.h"

#include <optional>
#include <ranges>
#include <set>
#include <utility>

namespace {

// A change of a blob does not count as the same: its contents are in blobBefore and blobAfter, so
// before and after say nothing about it.
bool hasSameValue(const RFItemChange& item) {
    return !item.blobBefore && rfIsSameValue(item.before, item.after);
}

// Where the items of a change stand. A filter may have put their rows out of sight.
class Places {
public:
    // With more than 20 items both buffers are read once into a map, so 21 items cost one pass and
    // not 21 searches. The map is as old as this object: a row added later is not in it and is not
    // found.
    Places(const RFColumnTable& table, size_t itemCount) : m_table(table), m_areListed(itemCount > kFew) {
        for (const RFDataBuffer* rows : m_areListed ? buffers() : std::vector<const RFDataBuffer*>())
            for (int index = 0; index < rows->rowCount(); ++index)
                m_listed[rows->row(index).id] = {rows, index};
    }

    std::optional<RFItemPlace> of(const RFItemChange& item, int near = 0) const {
        const auto listed = m_listed.find(item.rowId);
        if (m_areListed && listed == m_listed.end())
            return std::nullopt;
        // The noted position holds only while the row there still has the id. Otherwise the search
        // below starts over in both buffers, near the old index.
        if (m_areListed && listed->second.has(item.rowId))
            return listed->second.placeOf(item);
        for (const RFDataBuffer* rows : buffers()) // a value or the host has moved it since
            if (const int index = rows->FindRowById(item.rowId, m_areListed ? listed->second.index : near); index >= 0)
                return Row{rows, index}.placeOf(item);
        return std::nullopt;
    }

private:
    struct Row {
        const RFDataBuffer* rows;
        int index;

        // The index is checked first, because the buffer may have become shorter since the map was
        // made.
        bool has(int32_t id) const { return rows->isRow(index) && rows->row(index).id == id; }
        // A place counts rows from 1, a buffer from 0: index 4 becomes row 5, and whoever reads
        // the buffer with a place subtracts 1 again.
        RFItemPlace placeOf(const RFItemChange& item) const { return {int(rows->GetKind()), index + 1, item.column}; }
    };
    static constexpr size_t kFew = 20; // for which nobody goes through all rows

    std::vector<const RFDataBuffer*> buffers() const { return {&m_table.primary, &m_table.filtered}; }

    const RFColumnTable& m_table;
    const bool m_areListed;
    std::unordered_map<int32_t, Row> m_listed; // by ids
};

// Whether the item still has what the change gave it and no save has taken it over. Anything else
// means that somebody has been there since, and taking the change back would overwrite their
// value.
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
    // An item without an original counts as saved, with two exceptions: one in a new row, and one
    // that was set to the value it already had.
    return (row.hasOriginal(item.column) || row.isNew() || hasSameValue(item)) &&
           rfIsSameValue(rows.item(place->row - 1, item.column), item.after);
}

// Whether the item still has the value that an undo gave it: only then the change can be made again.
bool isAsBefore(const RFColumnTable& table, const Places& places, const RFItemChange& item) {
    const std::optional<RFItemPlace> place = places.of(item);
    return place && rfIsSameValue(table.buffer(place->buffer)->item(place->row - 1, item.column), item.before);
}

// The host gets the event of a typed value when one comes back, with an argument that tells the two apart. A refusal is
// the reason that users are told; they are not told an empty one.
using Refusal = std::optional<std::u16string>;

// An answer of 0 accepts the value and every other one refuses it. A 1 without a reason gets the
// general message; any other answer without one refuses silently. A column without an object has
// no event and accepts.
Refusal refusalOf(RFInstance& instance, const RFItemPlace& place, const RFValue& value) {
    constexpr int kRefuseValue = 1;
    const RFColumnGob* const column = instance.columns->columns[size_t(place.column)].object;
    if (!column)
        return std::nullopt;
    const std::u16string text =
        value.isNull() ? std::u16string(kNullCode) : rfInstanceFormatItem(instance, place.row - 1, value, *column);
    const RFHostObject object(column);
    const int answer = instance.report->FireEvent(
        RFEventCode::itemChanging, {place.row, object.asArgument(), std::u16string_view(text), place.column, 1});
    // Read and emptied in one go, or the words would still be there for the next refusal.
    const std::u16string reason = std::exchange(instance.states.of<RFHostsReason>().words, {});
    if (answer == 0)
        return std::nullopt;
    return answer == kRefuseValue && reason.empty() ? rfLoadMessage(RFMessage::itemNotValid, text) : reason;
}

void goTo(RFInstance& instance, const RFItemChange& item) {
    // A row that is missing from the primary buffer gives -1, which becomes 0 here, and the
    // current item then stays where it is.
    const int row = instance.columns->owner().primary.FindRowById(item.rowId) + 1;
    if (row > 0 && rfFormHabits(instance).branchesOpenForPlace()) // nothing changes that nobody sees
        rfOpenBranchesAround(instance, row - 1);
    if (row > 0 && rfSetCurrentItem(*instance.report, row, item.blobBefore ? 0 : item.column) == 0)
        instance.display->scrollToCurrentItem();
    instance.stopIfEnded();
}

void restore(RFInstance& instance, const Places& places, const RFItemChange& item) {
    RFColumnTable& owner = instance.columns->owner();
    const std::optional<RFItemPlace> place = places.of(item);
    if (!place)
        return;
    if (item.blobBefore) {
        owner.buffer(place->buffer)->putBlobBack(place->row - 1, item.column, *item.blobBefore);
        rfBlobChanged(instance, owner.primary.FindRowById(item.rowId), item.column);
    } else {
        // This may mark the item as changed, so the status is corrected after it and not before.
        rfChangeItemWithJoined(instance, *place, item.before);
        // The value from before may have been saved since.
        const RFDataBuffer& rows = *owner.buffer(place->buffer);
        // With 6 as the value from before and 6 as the original that the row holds, the item is
        // equal to the database again, even if wasChanged says that it differed when the change
        // was noted.
        const bool isStored = rows.row(place->row - 1).hasOriginal(item.column) &&
                              rfIsSameValue(item.before, rows.item(place->row - 1, item.column, true));
        if (!item.wasChanged || isStored)
            rfTableSetColumnStatus(owner, *place, int(RFRowStatus::notModified));
    }
    // A new row that was unwritten before this change gets its status back. takeBackNewRow depends
    // on it: it deletes only rows whose status is isNew.
    if (!item.wasRowChanged && owner.buffer(place->buffer)->row(place->row - 1).isNew())
        rfTableSetRowStatus(owner, place->buffer, place->row, int(RFRowStatus::notModified));
}

// The host may set other items in this event. They are put back, except those that it had set with the change: these
// are left to the caller, or to the host where somebody has changed them since.
Refusal refusalOf(RFInstance& instance, const Places& places, const RFItemChange& item, const RFValue& value) {
    const std::optional<RFItemPlace> place = places.of(item);
    // Only rows in buffer 0, the primary one, are asked about. An item in a row that is filtered
    // out is accepted without an event.
    if (!place || place->buffer != 0)
        return std::nullopt;
    // This must stand before the event, as it notes only what is set while it exists. It gives no
    // outcome when the rows were replaced or the item is gone, and then nothing is put back.
    const RFHeardChange heard(instance, place->row - 1, item.column);
    const Refusal refusal = refusalOf(instance, *place, value);
    const std::optional<RFItemChange> outcome = heard.outcome();
    if (!refusal && outcome)
        for (const RFItemChange& each : std::views::reverse(outcome->along))
            if (std::ranges::none_of(item.along,
                                     [&](const auto& known) { return known.isOf(each.rowId, each.column); }))
                restore(instance, places, each);
    return refusal;
}

// Gives an item its value from before, and the items that the host had set with it, unless those were changed since.
Refusal putItemBack(RFInstance& instance, const Places& places, const RFItemChange& item) {
    std::vector<RFItemChange> along = item.along;
    // Chosen before the event, while the values are still those that the change left. In the event
    // the host may set the same items, and refusalOf leaves them to this method.
    std::erase_if(along, [&](const RFItemChange& each) { return !isUnsaved(instance.columns->owner(), places, each); });
    // An item that was set to the value it had needs no event, since putting it back changes
    // nothing that the host could judge.
    if (!item.blobBefore && !hasSameValue(item))
        if (const Refusal refusal = refusalOf(instance, places, item, item.before))
            return refusal;
    for (const RFItemChange& each : std::views::reverse(along))
        restore(instance, places, each);
    restore(instance, places, item); // it knows whether its row was changed before
    return std::nullopt;
}

// Gives them the values again that the change had given them.
Refusal makeItemAgain(RFInstance& instance, const Places& places, const RFItemChange& item) {
    RFColumnTable& owner = instance.columns->owner();
    std::vector<RFItemChange> along = item.along;
    // Chosen before the event for the same reason as in putItemBack. An item that no longer has
    // its value from before belongs to whoever changed it.
    std::erase_if(along, [&](const RFItemChange& each) { return !isAsBefore(owner, places, each); });
    if (const Refusal refusal = refusalOf(instance, places, item, item.after))
        return refusal;
    if (const std::optional<RFItemPlace> place = places.of(item)) // the host may have moved it
        rfChangeItemWithJoined(instance, *place, item.after);
    // The item itself comes first and these follow in the order in which they were noted. Each
    // place is looked up anew, because setting a value can move rows.
    for (const RFItemChange& each : along)
        if (const std::optional<RFItemPlace> place = places.of(each))
            rfTableSetItemTyped(owner, *place, each.after);
    return std::nullopt;
}

// Goes through the items one after the other, because what the host had set with one may have changed another. Items
// that somebody has changed since, and those that the host refuses, are removed from `items`. When `goesOn` ends the
// work, all of them are as before.
enum class Way { back, again };
enum class Outcome { nothing, done, ended };

Outcome goThrough(RFInstance& instance, RFItemChanges& items, Way way, RFUserChanges::GoesOn goesOn = nullptr) {
    const bool isBack = way == Way::back;
    const Places places(instance.columns->owner(), items.size());
    std::optional<RFItemChange> first;
    std::u16string told;
    bool isEnded = false;
    if (isBack)
        items.reverse();
    int32_t rowId = 0;
    int rowCount = 0;
    // Items that were dealt with are swapped to the front and keep their order; skipped and
    // refused ones gather behind them. Going back through a b c d visits d c b a: if c is skipped,
    // the list is d b c a after b, with changed at 2. The erase then drops c, and the last reverse
    // gives a b d.
    size_t changed = 0; // those stand at the front
    for (size_t at = 0; at < items.size(); ++at) {
        const RFItemChange item = items[at];
        // Counts how often the row differs from that of the item before: rows 7, 7, 9 give 1, 1,
        // 2. goesOn receives this number, not the count of items.
        rowCount += std::exchange(rowId, item.rowId) != item.rowId;
        if (goesOn && !goesOn(rowCount)) {
            // Drops the skipped items between the finished ones and those not reached, so that a
            // later attempt has only the rest.
            items.erase(changed, at);
            RFItemChanges half = items.copyOfFirst(changed);
            // goThrough turns the list round by itself when it goes back, so it expects the order
            // in which the changes were made. Only a list that was turned round above needs this.
            if (isBack)
                half.reverse();
            // Goes the opposite way without goesOn, so this part cannot be ended halfway.
            goThrough(instance, half, isBack ? Way::again : Way::back);
            isEnded = true;
            break;
        }
        if (!(isBack ? isUnsaved : isAsBefore)(instance.columns->owner(), places, item))
            continue;
        // Going back, each item replaces the one before, and going forward the first stays. Either
        // way it is the item that was changed earliest, and the one that users are led to. It is
        // set before the host answers, so a refused item is shown too.
        if (isBack || !first)
            first = {.rowId = item.rowId, .column = item.column, .blobBefore = item.blobBefore};
        if (const Refusal refusal = (isBack ? putItemBack : makeItemAgain)(instance, places, item))
            told = *refusal;
        else
            items.swap(changed++, at);
    }
    if (!isEnded)
        items.erase(changed, items.size());
    if (isBack)
        items.reverse();
    // The outcome is done as soon as one item was tried, even if the host refused them all.
    // takeBackLast then stops at this step and does not go on to an older one.
    if (isEnded || !first)
        return isEnded ? Outcome::ended : Outcome::nothing;
    rfSortGroupsAgain(instance);
    instance.stopIfEnded();
    goTo(instance, *first);
    if (!told.empty())
        rfShowMessage(instance, told);
    instance.stopIfEnded();
    return Outcome::done;
}

// False when the host has something to finish with one of them first.
bool mayTakeBackNewRows(RFInstance& instance, const auto& newRows) {
    const RFDataBuffer& rows = instance.columns->owner().primary;
    const auto isNew = [&](int row) {
        return std::ranges::any_of(newRows, [&](const auto& each) { return each.id == rows.row(row).id; });
    };
    return newRows.empty() || rfMayTakeCurrentRows(instance, isNew);
}

// Deletes a new row that nobody has filled. Gives its index; -1 when somebody has filled it, or it is gone.
int takeBackNewRow(RFInstance& instance, int32_t rowId) {
    const RFDataBuffer& rows = instance.columns->owner().primary;
    // The status must be isNew exactly: isNew() of a row is also true for rows that have been
    // written to.
    const int index = rows.FindRowById(rowId, rows.rowCount() - 1); // where most new rows are
    if (index < 0 || rows.row(index).status() != RFRowStatus::isNew)
        return -1;
    instance.report->DeleteRow(index + 1);
    instance.stopIfEnded();
    return index;
}

// Gives its id; 0 when the host refuses it.
int32_t addRowAgain(RFInstance& instance, int index) {
    // Index 2 among 5 rows becomes InsertRow(3). Index 5 among 5 rows has no row to stand before,
    // so 0 is passed to add it at the end.
    const int row = instance.report->InsertRow(index < instance.report->RowCount() ? index + 1 : 0);
    instance.stopIfEnded();
    return row > 0 ? instance.columns->owner().primary.row(row - 1).id : 0;
}

} // namespace

RFItemChange rfItemBefore(const RFDataBuffer& rows, int row, int column) {
    const RFRow& held = rows.row(row);
    return {.rowId = held.id,
            .column = column,
            .before = rows.item(row, column),
            .wasChanged = held.hasOriginal(column) || rfIsEmptied(held, column),
            .wasRowChanged = held.isModified()};
}

RFItemChange rfBlobBefore(const RFInstance& instance, int row, int column) {
    const RFRow& held = instance.columns->primary.row(row);
    const RFBlobCell* cell = rfBlobCell(held.item(column));
    // blobBefore is set even without a cell, then with empty contents. That it is set at all is
    // what marks a change as one of a blob.
    return {.rowId = held.id,
            .column = column,
            .wasRowChanged = held.isModified(),
            .blobBefore = cell ? cell->content : RFKeptBytes()};
}

// Needs a change from rfBlobBefore, since blobBefore is read unchecked. Equal contents, a row that
// is gone and a window without the habit of taking changes back leave no step.
void rfNoteBlobChange(RFInstance& instance, RFItemChange begun) {
    const RFDataBuffer& rows = instance.columns->owner().primary;
    const int row = rows.FindRowById(begun.rowId);
    const RFBlobCell* cell = row < 0 ? nullptr : rfBlobCell(rows.row(row).item(begun.column));
    if (!cell || cell->content == *begun.blobBefore || !rfFormHabits(instance).changesAreTakenBack())
        return;
    begun.blobAfter = cell->content;
    instance.states.of<RFUserChanges>().note(std::move(begun));
}

// Listeners nest: each takes the place of the one before in the store and its destructor gives the
// place back, so they must end in the reverse order. The first item noted is the one that the
// change is about, and outcome() relies on that.
RFHeardChange::RFHeardChange(RFInstance& instance, int row, int column)
    : m_instance(instance), m_store(instance.columns->sharedRows()), m_life(m_store->life()),
      m_outer(std::exchange(m_store->heard, this)) {
    noteBefore(instance.columns->primary, row, column);
}

RFHeardChange::~RFHeardChange() {
    m_store->heard = m_outer;
}

void RFHeardChange::noteBefore(const RFDataBuffer& rows, int row, int column) {
    m_items.push_back({rfItemBefore(rows, row, column), row});
}

std::optional<RFItemChange> RFHeardChange::outcome() const {
    const RFColumnTable& table = m_instance.columns->owner();
    // Rows with another life are other rows, in which the noted ids mean nothing.
    if (table.rows().life() != m_life)
        return std::nullopt;
    const Places places(table, m_items.size());
    const auto outcomeOf = [&](const Noted& noted) {
        const std::optional<RFItemPlace> place = places.of(noted.item, noted.row);
        std::optional<RFItemChange> item = place ? std::optional(noted.item) : std::nullopt;
        if (item)
            item->after = table.buffer(place->buffer)->item(place->row - 1, item->column);
        return item;
    };
    std::optional<RFItemChange> own = outcomeOf(m_items.front());
    // If the host sets an item from 5 to 7 and then to 9, the first note has 5 as before and the
    // value read now is 9. The second note would say 7, so it is skipped.
    std::set<std::pair<int32_t, int>> known; // what is set twice comes back as it was at first
    for (size_t i = 1; own && i < m_items.size(); ++i) {
        const RFItemChange& noted = m_items[i].item;
        if (own->isOf(noted.rowId, noted.column) || known.contains({noted.rowId, noted.column}))
            continue;
        if (std::optional<RFItemChange> item = outcomeOf(m_items[i])) {
            known.emplace(noted.rowId, noted.column);
            if (!hasSameValue(*item))
                own->along.push_back(std::move(*item));
        }
    }
    return own;
}

void RFUserChanges::note(RFItemChange item) {
    m_takenBack.clear();
    // In a block every item joins the one step. While choosing, the first item since m_wordBegin
    // makes a step and later ones are merged into it, so that a word typed letter by letter is
    // taken back at once.
    if (m_isInBlock)
        m_changes.back().items.push_back(item);
    else if (m_isChoosing && m_changes.size() > m_wordBegin)
        m_changes.back().items.goOn(0, std::move(item));
    else
        newChange().items.push_back(item);
    // The position of this step counted from 1, by which hearOn finds it; 0 stands for none.
    m_countAtNote = m_changes.size();
}

void RFUserChanges::beginChoice() {
    // A second call during the same choice changes nothing, so the marks stay at its beginning.
    if (!std::exchange(m_isChoosing, true))
        m_choiceBegin = m_wordBegin = m_changes.size();
}

// Merges the steps from `begin` on into one change, so the host is asked once for the whole
// choice. The steps are gone from the list even when this gives false because somebody has changed
// the item since.
bool RFUserChanges::takeBackChoices(RFInstance& instance, size_t begin) {
    if (!m_isChoosing || begin >= m_changes.size())
        return false;
    RFItemChange choice = m_changes[begin].items[0];
    for (size_t i = begin + 1; i < m_changes.size(); ++i)
        choice.goOn(m_changes[i].items[0]);
    m_changes.erase(m_changes.begin() + ptrdiff_t(begin), m_changes.end());
    const Places places(instance.columns->owner(), 1);
    if (instance.isQueryMode) {
        const RFValueView criterion = choice.before;
        const int row = instance.columns->primary.FindRowById(choice.rowId) + 1;
        return rfAcceptCriteriaText(*instance.report, criterion.isNull() ? u"" : criterion.text, choice.column, row);
    }
    if (!isUnsaved(instance.columns->owner(), places, choice))
        return false;
    if (const Refusal refusal = putItemBack(instance, places, choice)) {
        // The refused choice is noted again as a single step, so it can still be taken back later.
        // The result is true all the same.
        newChange().items.push_back(choice);
        if (!refusal->empty())
            rfShowMessage(instance, *refusal);
    }
    instance.stopIfEnded();
    return true;
}

// Runs events that follow a noted change and adds what the host sets in them to that change, so
// that both are taken back together. When the events return true, the step is closed to further
// calls.
void RFUserChanges::hearOn(RFInstance& instance, const std::function<bool()>& events) {
    const size_t count = m_countAtNote; // the key that led on may have made a row since
    // Looked up anew each time: the events may note or remove steps, and a pointer into the list
    // would not outlast that.
    const auto items = [&] {
        const bool areThere = count > 0 && count <= m_changes.size() && !m_changes[count - 1].items.empty();
        return areThere ? &m_changes[count - 1].items : nullptr;
    };
    const auto [id, column] = items() ? items()->placeOfLast() : RFItemChanges::Place();
    const int row = id ? instance.columns->primary.FindRowById(id, std::max(0, instance.columns->currentRow)) : -1;
    if (row < 0)
        return void(events());
    const RFHeardChange heard(instance, row, column);
    if (events())
        m_countAtNote = 0;
    std::optional<RFItemChange> outcome = heard.outcome();
    if (!outcome || !items() || items()->placeOfLast() != RFItemChanges::Place{id, column})
        return;
    // Only items of the same row join the step; what the host set in other rows is not taken back
    // with it.
    std::erase_if(outcome->along, [&](const RFItemChange& item) { return item.rowId != id; });
    items()->goOn(items()->size() - 1, std::move(*outcome));
}

void RFUserChanges::note(Deed deed) {
    // Ends an open choice first, so that later letters are not merged into a step from before this
    // one. Noting an item does not do this, as it may belong to the choice.
    settle();
    m_takenBack.clear();
    newChange().deed = std::move(deed);
}

void RFUserChanges::forgetLastIfSame() {
    // Only a step of a single item can go, and only if the host set nothing along with it, for
    // that would have to be taken back.
    if (m_changes.empty() || m_changes.back().items.size() != 1)
        return;
    const RFItemChange item = m_changes.back().items[0];
    if (hasSameValue(item) && item.along.empty())
        m_changes.pop_back();
}

// A joined row is not a step of its own: takeBackLast goes on to the step before it, and makeAgain
// to the one after it.
void RFUserChanges::joinNewRow(bool isJoined) {
    if (!m_changes.empty() && !m_changes.back().newRows.empty())
        m_changes.back().isJoined = isJoined;
}

void RFUserChanges::noteNewRow(int32_t rowId) {
    settle();
    m_takenBack.clear();
    if (!m_isInBlock)
        newChange();
    m_changes.back().newRows.push_back({rowId});
}

// Opens a step that gathers items and new rows until endBlock, which removes it again if it stayed
// empty. endBlock reads the last step unchecked, so it must follow this.
void RFUserChanges::beginBlock() {
    settle();
    newChange();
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
    items.renameRows(renamed);
}

void RFUserChanges::rowsHaveNewIds(const std::unordered_map<int32_t, int32_t>& newIds) {
    // All three lists hold row ids. One left out would later miss its rows.
    for (std::vector<Change>* changes : {&m_changes, &m_takenBack, &m_beingSaved})
        for (Change& change : *changes)
            change.rename(newIds);
}

bool RFUserChanges::isLastOf(int32_t rowId) const {
    return !m_changes.empty() && (m_changes.back().items.hasRow(rowId) ||
                                  std::ranges::count(m_changes.back().newRows, rowId, &NewRow::id) > 0);
}

// Reduces the steps to rows that still have unsaved changes. A deed stays only if its own
// isUnsaved says so, and a step with nothing left goes.
void RFUserChanges::forgetSaved(const std::unordered_set<int32_t>& unsavedRows) {
    settle();
    m_takenBack.clear();
    for (Change& change : m_changes) {
        change.items.eraseRows([&](int32_t id) { return !unsavedRows.contains(id); });
        std::erase_if(change.newRows, [&](const NewRow& row) { return !unsavedRows.contains(row.id); });
    }
    std::erase_if(m_changes, [&](const Change& change) {
        const bool isDeedLeft = change.deed.isUnsaved && change.deed.isUnsaved(unsavedRows);
        return change.items.empty() && change.newRows.empty() && !isDeedLeft;
    });
}

// Moves the steps out of the list, so that changes noted from now on stand apart. bringBack joins
// the two again.
void RFUserChanges::setAside() {
    settle();
    m_takenBack.clear();
    std::ranges::move(m_changes, std::back_inserter(m_beingSaved));
    m_changes.clear();
}

void RFUserChanges::bringBack(const std::unordered_set<int32_t>& unsavedRows) {
    if (m_beingSaved.empty())
        return;
    // The steps set aside become the list again for forgetSaved to reduce, while the newer ones
    // wait in `since`. m_takenBack waits too, because forgetSaved empties it, and so does
    // m_isChoosing, because settling ends a choice.
    std::vector<Change> since = std::exchange(m_changes, std::exchange(m_beingSaved, {}));
    std::vector<Change> takenBack = std::exchange(m_takenBack, {});
    const bool isChoosing = m_isChoosing;
    forgetSaved(unsavedRows);
    m_isChoosing = isChoosing;
    // The older steps go in front, so positions in the newer ones shift by their number: if 2 of 3
    // remain, a choice that began at 1 begins at 3. An m_countAtNote of 0 stays, as it means none.
    m_choiceBegin += m_changes.size();
    m_wordBegin += m_changes.size();
    m_countAtNote += m_countAtNote > 0 ? m_changes.size() : 0;
    std::ranges::move(since, std::back_inserter(m_changes));
    m_takenBack = std::move(takenBack);
}

// True also when the host objects or goesOn ends the work: the step is then in the list again.
// False means that no step was left that could be taken back.
bool RFUserChanges::takeBackLast(RFInstance& instance, GoesOn goesOn) {
    settle();
    while (!m_changes.empty()) {
        Change last = std::move(m_changes.back());
        m_changes.pop_back();
        if (!mayTakeBackNewRows(instance, last.newRows)) {
            m_changes.push_back(std::move(last));
            return true;
        }
        const RFCurrentItem place = rfCurrentItem(*instance.report);
        const Outcome outcome = goThrough(instance, last.items, Way::back, goesOn);
        if (outcome == Outcome::ended) {
            m_changes.push_back(std::move(last));
            rfGoToItem(*instance.report, place);
            return true;
        }
        bool isBack = outcome == Outcome::done || (last.deed.takeBack && last.deed.takeBack());
        // Comes after the items, since a row can go only once it is unwritten again. Rows go last
        // to first and each keeps the index it had then, so makeAgain can insert them first to
        // last: with 3 and 4, row 4 goes before 3 and comes back after it.
        for (NewRow& row : std::views::reverse(last.newRows))
            isBack |= (row.index = takeBackNewRow(instance, row.id)) >= 0;
        // Nothing of this step was left to take back, so it is dropped and the one before is
        // tried.
        if (!isBack)
            continue;
        const bool isJoined = last.isJoined; // nobody has asked for the row: it comes again with what was written there
        // A blob is not made again, and the steps taken back earlier came after it, so they go as
        // well.
        if (last.items.hasBlob())
            m_takenBack.clear();
        else if (last.deed.makeAgain || !last.items.empty() || !last.newRows.empty()) // the host has not kept all of it
            m_takenBack.push_back(std::move(last));
        if (!isJoined)
            return true;
    }
    return false;
}

bool RFUserChanges::makeAgain(RFInstance& instance, GoesOn goesOn) {
    if (m_takenBack.empty())
        return false;
    const RFCurrentItem place = rfCurrentItem(*instance.report);
    const bool isJoined = m_takenBack.back().isJoined;
    Change again = std::move(m_takenBack.back());
    m_takenBack.pop_back();
    bool isMade = again.deed.makeAgain && again.deed.makeAgain();
    std::unordered_map<int32_t, int32_t> newIds;
    // Rows come before items, which need them. A row that was not taken back has the index -1 and
    // is not inserted.
    for (const NewRow& row : again.newRows)
        if (const int32_t id = row.index < 0 ? 0 : addRowAgain(instance, row.index))
            newIds[row.id] = id;
    again.rename(newIds);
    // The inserted rows have new ids, and steps in the lists may still name the old ones. `again`
    // is in none of the lists and was renamed by itself.
    rowsHaveNewIds(newIds);
    const Outcome outcome = goThrough(instance, again.items, Way::again, goesOn);
    if (outcome == Outcome::ended) {
        // The rows just inserted go again. The step keeps their ids, and the next attempt replaces
        // them with those of the rows it inserts.
        for (const NewRow& row : std::views::reverse(again.newRows))
            takeBackNewRow(instance, row.id);
        m_takenBack.push_back(std::move(again));
        rfGoToItem(*instance.report, place);
        return true;
    }
    isMade |= !newIds.empty() || outcome == Outcome::done;
    if (isMade)
        m_changes.push_back(std::move(again));
    // With the steps X, a joined row J and W written into it, taking back stops after W, and the
    // next time takes J and X. Making again gives X alone first, then J, from which this goes on
    // to W.
    return isJoined && !m_takenBack.empty() ? makeAgain(instance, goesOn) : isMade;
}
