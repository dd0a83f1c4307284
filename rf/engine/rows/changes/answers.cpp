#include "rf/engine/rows/changes/answers.h"

#include "rf/engine/rows/changes/known_rows.h"
#include "rf/engine/rows/changes/receipts.h"

#include <algorithm>

// What the database has, of a row that was saved.
static const std::vector<RFItemRecord>& itemsOf(const RFRowRecord& record) {
    return record.items.empty() ? record.notes.saved : record.items;
}

void RFAnswers::hear(const RFRowLabel& own, const RFRowRecord& record) {
    const Items& items = itemsOf(record);
    const RFRowPlace place = m_merged.find(own.number);
    const RFRowAccount& account = m_ledger.account(own.number);
    if (account.isForOthers() && m_ledger.saves) // so no answer can be meant
        return;
    std::optional<RFSentVersion> saved = m_ledger.version(own.number, place ? &place.row() : nullptr, own.version);
    if (!place && record.isDeleted() && account.isGone)
        m_ledger.openAccount(own.number).savers = RFOtherSavers::none;
    if (!place)
        return saved && saved->exists() ? hearOfUnwanted(own, record, std::move(*saved)) : void();
    if (!saved && own.version > account.answered && (account.awaitsAnswer() || account.origin)) {
        if (!items.empty())
            saved = forgottenVersion(place, items);
        else if (record.isDeleted() && std::ranges::count(account.deletions, own.version) > 0)
            saved.emplace();
    }
    if (!saved)
        return;

    RFRow& row = place.row();
    const bool isUnwanted = place.buffer == &m_merged.table.deleted;
    const bool isLast = account.requested <= std::max(own.version, account.answered);
    noteAnswer(own);
    if (isUnwanted && !saved->exists() && isLast) {
        m_ledger.openAccount(own.number).isGone = true; // late answers may still speak of it
        m_ledger.openAccount(own.number).savers = RFOtherSavers::none;
        return m_merged.remove(place);
    }
    noteAuthors(row, own.version, *saved);
    const bool isColleaguesNew = row.isNew() && account.origin && (account.isForOthers() || account.origin->isHandedOn);
    takeFilledIn(own, place, record, *saved);
    place.buffer->setOriginals(place.index, *saved);
    if (row.changes == own.version && saved->exists())
        row.flags.set(RFRowFlag::modified, false);
    if (isColleaguesNew && saved->exists() && !m_merged.identity.keys.empty())
        m_nowStored[keyOf(place)] = place;
}

// Who has set what is stored now.
void RFAnswers::noteAuthors(const RFRow& row, int32_t version, const RFSentVersion& saved) {
    RFRowAccount& account = m_ledger.openAccount(row.id);
    const auto note = [&](int column) {
        const bool isAsSent = row.changes == version || account.authors.contains(column);
        account.savedAuthors[column] =
            isAsSent ? m_ledger.authorOf(row, column) : RFItemAuthor{rfCopyDigest(m_ledger.name()), version};
    };
    std::ranges::for_each(saved.given, note);
    for (const auto& [column, blob] : saved.blobs)
        if (m_ledger.isChanged(row, column))
            note(column);
}

size_t RFAnswers::keyOf(const RFRowPlace& place) const {
    return RFKnownRows::keyOf(m_merged.table, [place](int column) { return place.stored(column); });
}

void RFAnswers::dropTwins() {
    for (RFDataBuffer* buffer : {&m_merged.table.primary, static_cast<RFDataBuffer*>(&m_merged.table.filtered)})
        for (int index = 0; index < buffer->rowCount() && !m_nowStored.empty(); index++) {
            const RFRowPlace other = {buffer, index};
            const auto known = other.row().isNew() ? m_nowStored.end() : m_nowStored.find(keyOf(other));
            const auto stays = [&](const RFRowPlace& place) { return bool(m_merged.find(place.row().id)); };
            if (known == m_nowStored.end() || &known->second.row() == &other.row() || !stays(other) ||
                !stays(known->second))
                continue;
            if (!other.row().isUnsaved())
                m_merged.remove(other);
            else if (!known->second.row().isUnsaved())
                m_merged.remove(known->second);
        }
}

// The version that an answer is about, when this copy does not have it any more: the report was closed meanwhile, say.
// Items that were changed here had the values that the answer brings, all others those that they have now.
RFSentVersion RFAnswers::forgottenVersion(const RFRowPlace& place, const Items& items) const {
    RFSentVersion version{{.values = std::vector<RFValue>(items.size())}};
    for (int column = 1; column < int(items.size()); column++) {
        const RFValueView now = place.now(column);
        const bool isChanged = place.row().hasOriginal(column) || (place.row().isNew() && !now.isNull());
        version.values[size_t(column)] = isChanged ? items[size_t(column)].value : RFValue(now);
        if (isChanged)
            version.given.push_back(column);
    }
    return version;
}

// A new row was inserted although it was deleted here meanwhile. Nobody wants it: it is to be deleted in the database.
void RFAnswers::hearOfUnwanted(const RFRowLabel& own, const RFRowRecord& record, RFSentVersion saved) {
    const RFRowAccount& account = m_ledger.account(own.number);
    // Who takes the deletion back finds the row as it was then.
    const auto later = account.unanswered.upper_bound(own.version);
    const bool isLater = later != account.unanswered.end() && account.unanswered.rbegin()->second.exists();
    const RFRowVersion last = isLater ? account.unanswered.rbegin()->second : saved;
    const RFRowPlace place = m_merged.add(m_merged.table.deleted, own.number);
    for (int column = 1; column < m_merged.table.count(); column++)
        if (!rfIsBlob(m_merged.rows.columns()[size_t(column)]))
            place.buffer->SetItem(place.index, column, last.values[size_t(column)]);
    for (const auto& [column, blob] : last.blobs) {
        rfMakeBlobCell(place.row().item(column)).content = blob;
        saved.blobs.try_emplace(column); // it was inserted without those that came later
    }
    takeFilledIn(own, place, record, saved);
    place.row().changes = std::max(own.version, account.unanswered.empty() ? 0 : account.unanswered.rbegin()->first);
    m_ledger.openAccount(own.number).isGone = false;
    noteAnswer(own);
    m_merged.rows.beginChange(place.row());
    place.row().flags = RFRowFlag::excluded;
    place.buffer->setOriginals(place.index, saved);
}

// Takes over what the database has filled in. What was changed here since stays, with the value as its original on
// which that change rests: the one that was sent, where others have changed that again, for nobody has seen theirs.
void RFAnswers::takeFilledIn(const RFRowLabel& own, const RFRowPlace& place, const RFRowRecord& record,
                             RFSentVersion& saved) const {
    const Items& items = itemsOf(record);
    // Who has deleted the row meanwhile has not seen what others have made of it.
    const bool isUnseen = place.buffer == &m_merged.table.deleted && record.notes.isRefused;
    for (int column = 1; saved.exists() && column < m_merged.table.count(); column++) {
        if (const auto later = record.notes.changedBlobs.find(column);
            !items.empty() && later != record.notes.changedBlobs.end() && later->second)
            takeLaterBlob(place, column, items[size_t(column)].blob, saved);
        if (!m_merged.travels(column))
            continue;
        RFValue& known = saved.values[size_t(column)];
        // The database was to number the row.
        const bool isNumber = m_merged.isNumbered(column) && place.now(column).isNull();
        const bool isAsKnown = isNumber || rfIsSameValue(place.now(column), known);
        const bool wasGiven = place.row().isNew() || std::ranges::count(saved.given, column) > 0;
        if (!isAsKnown && !wasGiven && !place.row().hasOriginal(column)) // another answer has brought it
            known = place.now(column);
        if (items.empty() || (isUnseen && !isNumber) || !(isAsKnown || (wasGiven && !record.notes.isRefused)))
            continue;
        if (!rfIsSameValue(known, items[size_t(column)].value))
            m_ledger.openAccount(place.row().id).savedAuthors[column] = {rfCopyDigest(m_ledger.name()), own.version};
        known = items[size_t(column)].value;
        if (isAsKnown)
            place.buffer->SetItem(place.index, column, known);
    }
}

// Somebody else has replaced the drawing that was sent.
void RFAnswers::takeLaterBlob(const RFRowPlace& place, int column, const std::optional<std::string>& later,
                              RFSentVersion& saved) const {
    const auto sent = saved.blobs.find(column);
    RFBlobCell* const cell = rfBlobCell(place.row().item(column));
    if (later && cell && place.buffer != &m_merged.table.deleted && sent != saved.blobs.end() &&
        cell->content == sent->second)
        sent->second = cell->content = RFKeptBytes(*later);
}

void RFAnswers::noteAnswer(const RFRowLabel& own) {
    if (!m_ledger.hasAccount(own.number))
        return;
    RFRowAccount& account = m_ledger.openAccount(own.number);
    account.answered = std::max(account.answered, own.version);
    account.unanswered.erase(account.unanswered.begin(), account.unanswered.upper_bound(own.version));
    account.earlier = {};
    account.shown.clear();
}

void RFAnswers::takeEdited(const RFRowLabel& own, const RFRowRecord& record, RFDataBuffer& target) {
    const RFRowPlace place = m_merged.find(own.number);
    const RFRowAccount& account = m_ledger.account(own.number);
    if (!place || own.version <= std::max(account.answered, account.replaced))
        return;
    const std::optional<RFSentVersion> sent = m_ledger.version(own.number, &place.row(), own.version);
    m_ledger.openAccount(own.number).replaced = own.version;
    m_ledger.openAccount(own.number).contested.clear();
    m_merged.rows.beginChange(place.row());
    const bool isNew = place.row().isNew();
    for (int column = 1; column < int(record.items.size()); column++) {
        const RFItemRecord& item = record.items[size_t(column)];
        const bool isAsSent = sent && sent->exists() && m_merged.travels(column) &&
                              rfIsSameValue(item.value, sent->values[size_t(column)]); // what was typed since stays
        if (m_merged.travels(column) && !isAsSent && !rfIsSameValue(item.value, place.now(column)))
            m_ledger.openAccount(own.number).authors.erase(column);
        if (m_merged.travels(column) && !isAsSent && isNew)
            m_merged.putNewItem(place, column, item);
        else if (m_merged.travels(column) && !isAsSent)
            m_merged.putItem(place, column, item.value, item.original ? RFValue(place.stored(column)) : item.value);
        const bool isThere =
            m_merged.travels(column) ? rfIsSameValue(item.value, place.now(column)) : takeBlob(place, record, column);
        if (const auto author = record.notes.authors.find(column); isThere && author != record.notes.authors.end())
            m_ledger.openAccount(own.number).authors[column] = author->second;
    }
    m_merged.putStatus(place, record, target, isNew);
}

// What a colleague has drawn, unless somebody has drawn here since, and has not saved it: false then.
bool RFAnswers::takeBlob(const RFRowPlace& place, const RFRowRecord& record, int column) {
    const std::optional<std::string>& blob = record.items[size_t(column)].blob;
    const auto changed = record.notes.changedBlobs.find(column);
    if (!blob || changed == record.notes.changedBlobs.end() || !changed->second)
        return false;
    const RFBlobCell* const cell = rfBlobCell(place.row().item(column));
    const std::string here = cell ? cell->content.read().value_or("") : "";
    const auto known = record.notes.earlier.blobs.find(column);
    if (here == *blob || known == record.notes.earlier.blobs.end())
        return here == *blob;
    const bool isSeen = std::ranges::count(known->second, rfBlobDigest(here)) > 0, isChanged = cell && cell->isChanged;
    if (isChanged && !isSeen)
        return false;
    place.buffer->changeBlob(place.index, column, *blob);
    if (isChanged || !isSeen) // the table has what the colleague has seen, or the change is a conflict
        rfMakeBlobCell(place.row().item(column)).expected = known->second;
    return true;
}

// What was typed here stays, and the other items show what somebody else has made of them. A row that was to be deleted
// comes back, so that its user sees that before deleting it again.
void RFAnswers::hearOfRefusal(const RFRowLabel& own, const RFRowRecord& record) {
    const RFRowPlace place = m_merged.find(own.number);
    const RFRowAccount& account = m_ledger.account(own.number);
    if (!place && account.isGone) // a new one, which others have made theirs since: it stays in the table
        m_ledger.openAccount(own.number).savers = RFOtherSavers::none;
    if (!place)
        return;
    RFRow& row = place.row();
    const bool isStillRefused = account.refused == row.changes; // and others may have changed more since
    if (own.version < std::max(account.answered, account.replaced) + !isStillRefused)
        return;
    const bool isUnwanted = place.buffer == &m_merged.table.deleted;
    if (record.isDeleted()) { // by somebody else
        if (isUnwanted)
            m_merged.remove(place);
        else if (row.isNew())
            m_ledger.noteRefusal(row, own.version, {});
        return;
    }
    const std::set<int> contested = contestedBy(record.items, place);
    RFRowVersion found{.values = std::vector<RFValue>(record.items.size())};
    for (int column = 1; column < int(record.items.size()); column++) {
        const RFItemRecord& item = record.items[size_t(column)];
        found.values[size_t(column)] = m_merged.travels(column) ? item.value : RFValue(place.stored(column));
        const bool isTyped = row.isNew() ? !place.now(column).isNull() : row.hasOriginal(column);
        if (m_merged.travels(column) && !isTyped)
            place.buffer->SetItem(place.index, column, item.value);
        if (!item.blob || (item.blob->empty() && !rfBlobCell(row.item(column))))
            continue;
        RFBlobCell& cell = rfMakeBlobCell(row.item(column));
        const RFKeptBytes& now = found.blobs[column] = RFKeptBytes(*item.blob);
        if (!cell.isChanged || cell.content.read() == *item.blob)
            cell.content = now;
    }
    place.buffer->setOriginals(place.index, found);
    m_ledger.noteRefusal(row, own.version, contested);
    const bool isWanted = !isUnwanted && m_ledger.isChanged(row);
    if (isWanted && !contested.empty())
        return;
    m_merged.rows.beginChange(row); // where others have changed nothing but what is shown now, the row is saved next
    if (isWanted)
        return;
    place.buffer->restoreRow(place.index);
    m_merged.moveTo(place, isUnwanted ? m_merged.table.primary : *place.buffer);
}

// Columns in which the database has a value that this copy has neither had nor sent; of a stored row, changed ones.
std::set<int> RFAnswers::contestedBy(const Items& found, const RFRowPlace& place) const {
    const RFEarlierItems earlier = m_ledger.earlierItems(place.row().id);
    std::set<int> contested;
    for (int column = 1; column < int(found.size()); column++) {
        if (!place.row().isNew() && !m_ledger.isChanged(place.row(), column))
            continue;
        const RFItemRecord& item = found[size_t(column)];
        const auto isSame = [&](const RFValueView& value) { return rfIsSameValue(value, item.value); };
        const auto wasSent = [&](const auto& each) { return each.first == column && isSame(each.second); };
        if (m_merged.travels(column) && !isSame(place.now(column)) && !isSame(place.stored(column)) &&
            std::ranges::none_of(earlier.values, wasSent))
            contested.insert(column);
        const RFBlobCell* const cell = item.blob ? rfBlobCell(place.row().item(column)) : nullptr;
        if (!cell)
            continue;
        std::vector<std::string> known = cell->expected;
        if (const auto sent = earlier.blobs.find(column); sent != earlier.blobs.end())
            known.insert(known.end(), sent->second.begin(), sent->second.end());
        for (const RFKeptBytes& bytes : {cell->content, cell->stored.value_or(cell->content)})
            known.push_back(rfBlobDigest(bytes.read().value_or("")));
        if (std::ranges::count(known, rfBlobDigest(*item.blob)) == 0)
            contested.insert(column);
    }
    return contested;
}

bool RFAnswers::isAsItWasSent(const RFRowLabel& own, const RFRowRecord& record) const {
    const RFRowPlace place = m_merged.find(own.number);
    const auto version = m_ledger.version(own.number, place ? &place.row() : nullptr, own.version);
    if (!version || !version->exists())
        return version && record.isDeleted();
    for (int column = 1; column < int(record.items.size()); column++)
        if (m_merged.travels(column) &&
            !rfIsSameValue(version->values[size_t(column)], record.items[size_t(column)].value))
            return false;
    return true;
}
