/*
 * Decides item by item whether a colleague's record or the row here holds the later change. The
 * constructor compares the authors of the changes with what each side has seen, and gathers in
 * m_news those that are unknown here. hasNews and isChangedHere only read that result, while merge
 * carries it out on the row and its ledger. What both sides had seen and what was unsaved here is
 * copied at the start, so it stays the same while merge changes the ledger. Column 0 stands for a
 * deletion.
 */
#include "rf/engine/rows/changes/handed_rows.h"

#include "rf/engine/rows/changes/receipts.h"
#include "rf/engine/rows/changes/saved_row.h"

#include <algorithm>

// Each copy has seen its own versions, too.
static RFSeenVersions withOwn(RFSeenVersions seen, const RFItemAuthor& last) {
    seen.add(last);
    return seen;
}

// The order of the members in the class matters: m_isNowStored looks into m_ours, and the body
// needs m_seenHere.
RFHandedRow::RFHandedRow(RFMergedRows& merged, const RFRowPlace& place, const RFRowRecord& record,
                         const RFItemAuthor& sent)
    : m_merged(merged), m_ledger(merged.rows.ledger), m_place(place), m_row(place.row()), m_record(record),
      m_seenHere(withOwn(m_ledger.seenOfOthers(m_row), {rfCopyDigest(m_ledger.name()), m_row.changes})),
      m_seenThere(withOwn(*record.notes.seen, sent)),
      m_ours(m_row.isUnsaved() ? m_ledger.authorsOf(m_row) : RFItemAuthors()),
      m_becomesStored(m_row.isNew() && !record.isNew()),
      m_isNowStored(m_row.isNew() && !record.isDeleted() &&
                    std::ranges::any_of(record.notes.savedAuthors, [&](const auto& saved) {
                        // The very change that is unsaved here, by the same copy and version, was
                        // saved over there, so the row must be in the database.
                        const auto ours = m_ours.find(saved.first);
                        return ours != m_ours.end() && ours->second == saved.second;
                    })) {
    const auto note = [&](int column) {
        const auto told = record.notes.authors.find(column);
        // An item whose author the record does not name counts as changed by the sender, in the
        // version that was sent.
        const RFItemAuthor& author = told == record.notes.authors.end() ? sent : told->second;
        if (!m_seenHere.has(author))
            m_news[column] = author;
    };
    // A deleted record gives no other news than column 0, as the loop below is skipped for it.
    if (record.isDeleted())
        note(0);
    for (int column = 1; !record.isDeleted() && column < int(record.items.size()); column++) {
        const auto blob = record.notes.changedBlobs.find(column);
        // In a new record every column that travels counts as changed; in a stored one only those
        // with an original. takeChange relies on this when it reads the original.
        const bool isChanged = m_merged.travels(column) ? record.isNew() || record.items[size_t(column)].original
                                                        : blob != record.notes.changedBlobs.end() && blob->second;
        if (isChanged)
            note(column);
    }
}

bool RFHandedRow::isUnseenThere(int column) const {
    const auto author = m_ours.find(column);
    return author != m_ours.end() && !m_seenThere.has(author->second);
}

bool RFHandedRow::isChangedHere() const {
    if (m_news.empty())
        return false;
    // Against a row that is excluded here any news is a conflict, whichever column it is in.
    if (m_row.flags.has(RFRowFlag::excluded))
        return true;
    // A deletion concerns the whole row, so one unseen change in any column is enough. Otherwise
    // both must have changed the same column: ours in 3 and theirs in 2 go together.
    if (m_news.contains(0))
        return std::ranges::any_of(m_ours, [&](const auto& each) { return isUnseenThere(each.first); });
    return std::ranges::any_of(m_news, [&](const auto& each) { return isUnseenThere(each.first); });
}

void RFHandedRow::merge() {
    m_merged.rows.beginChange(m_row);
    const bool isNew = m_row.isNew() && m_record.isNew(); // or one of the two knows that it is stored
    // Set before the items are taken, because takeChange asks whether the row is new.
    m_row.flags.set(RFRowFlag::isNew, isNew);
    if (m_news.contains(0)) {
        takeDeletion();
    } else {
        for (int column = 1; column < m_merged.table.count(); column++) {
            if (!m_merged.travels(column))
                takeBlob(column);
            else if (m_news.contains(column))
                takeChange(column);
            else
                takeStored(column);
        }
        // Found afresh from the ledger once all items are in place, since a merge can also settle
        // changes that were made here.
        bool isChanged = isNew;
        for (int column = 1; column < m_merged.table.count(); column++)
            isChanged |= m_ledger.isChanged(m_row, column);
        m_row.flags.set(RFRowFlag::modified, isChanged);
    }
    const auto isOther = [&](int column) { return m_row.hasOriginal(column); };
    m_row.flags.set(RFRowFlag::keyChanged, !m_row.isNew() && std::ranges::any_of(m_merged.identity.keys, isOther));
    noteWhatIsKnown();
}

// The deletion rests on what the colleague has seen of the row.
void RFHandedRow::takeDeletion() {
    for (int column = 1; column < m_merged.table.count(); column++) {
        const RFItemRecord& item = m_record.items[size_t(column)];
        if (m_merged.travels(column) && !rfIsFilledIn(m_merged.table.columns[size_t(column)], item, m_record.isNew()))
            m_merged.putItem(m_place, column, item.value, m_record.isNew() ? item.value : item.stored());
    }
    for (const auto& [column, known] : m_record.notes.earlier.blobs)
        rfMakeBlobCell(m_row.item(column)).expected = known;
    // The next line clears all flags, and whether the row is new has to outlast that.
    const bool isNew = m_row.isNew();
    m_row.flags = RFRowFlag::excluded;
    m_row.flags.set(RFRowFlag::isNew, isNew);
    m_merged.moveTo(m_place, m_merged.table.deleted);
}

void RFHandedRow::takeChange(int column) {
    const RFItemRecord& item = m_record.items[size_t(column)];
    if (m_row.isNew())
        return m_merged.putNewItem(m_place, column, item);
    // What was stored here is known to the colleague, or the database finds that somebody else has changed it.
    const RFValue stored(m_place.stored(column));
    // try_emplace keeps the value that was noted first, however many changes are taken after it.
    m_ledger.openAccount(m_row.id).shown.try_emplace(column, stored);
    const auto saved = m_ledger.account(m_row.id).savedAuthors.find(column);
    const bool isSeen = saved != m_ledger.account(m_row.id).savedAuthors.end() && m_seenThere.has(saved->second);
    const RFValue* const before = m_record.notes.earlier.before(column, item.value);
    if (!m_record.isNew())
        return m_merged.putItem(m_place, column, item.value, *item.original);
    // The row is stored here but new to the colleague, who has no original to compare with. With 5
    // stored here and 7 in the record, 7 goes over 5 if the colleague knows who saved the 5 or
    // lists 5 among the earlier values. An empty item without an original leaves the 5 as it is.
    if (isSeen || m_record.notes.earlier.has(column, stored) || (item.value.isNull() && !item.original))
        return m_merged.putItem(m_place, column, item.value.isNull() && !item.original ? stored : item.value, stored);
    m_merged.putItem(m_place, column, item.value, before ? *before : RFValue(RFValueView(item.value.type())));
}

// Nobody there has changed the item since it was seen here, or has done so and saved that.
void RFHandedRow::takeStored(int column) {
    const RFItemRecord& item = m_record.items[size_t(column)];
    if (m_record.isNew() || item.value.type() == RFValueType::none)
        return;
    RFRowAccount& account = m_ledger.openAccount(m_row.id);
    const RFValue now(m_place.now(column)), stored = item.stored();
    const auto ours = m_ours.find(column), theirs = m_record.notes.savedAuthors.find(column);
    const bool isKnown = theirs != m_record.notes.savedAuthors.end();
    const bool isLater = isKnown && !m_seenHere.has(theirs->second);
    if (ours != m_ours.end()) {
        const bool isSaved = isKnown && theirs->second == ours->second;
        // Our change is settled once the colleague has seen it and it was saved, followed by a
        // later save, or the row became stored. If ours is version 4, the colleague has seen us up
        // to 6 and names 4 as saved, the stored value replaces it. If the colleague has an
        // original there, our value stays.
        const bool isSettled = !isUnseenThere(column) && (isLater || isSaved || m_becomesStored);
        if (isSettled && !item.original)
            m_merged.putItem(m_place, column, stored, stored);
        else if (m_becomesStored)
            m_merged.putItem(m_place, column, now, stored);
        else
            return;
    } else {
        const auto known = account.savedAuthors.find(column);
        // What is stored here was saved by somebody whose version the colleague has not seen, so
        // the record's value is the older one.
        const bool isOlder = known != account.savedAuthors.end() && !m_seenThere.has(known->second);
        if (isOlder || item.original || rfIsKey(m_merged.table.columns[size_t(column)]))
            return;
        m_merged.putItem(m_place, column, stored, stored);
    }
    // Reached only when the stored value was taken over, so its author must change with it.
    // Without a name the old one goes, as it belonged to the value before.
    if (isKnown)
        account.savedAuthors[column] = theirs->second;
    else
        account.savedAuthors.erase(column);
}

void RFHandedRow::takeBlob(int column) {
    if (!m_news.contains(column) || !m_record.items[size_t(column)].blob)
        return;
    RFBlobCell& cell = rfMakeBlobCell(m_row.item(column));
    // Only the first change keeps the content as stored; a second one would put an unsaved content
    // in its place.
    if (!cell.isChanged)
        cell.stored = cell.content;
    cell.content = RFKeptBytes(*m_record.items[size_t(column)].blob);
    cell.isChanged = true;
    const auto known = m_record.notes.earlier.blobs.find(column);
    cell.expected = known == m_record.notes.earlier.blobs.end() ? std::vector<std::string>() : known->second;
    if (m_record.isNew())
        cell.expected.push_back(rfBlobDigest(""));
}

void RFHandedRow::noteWhatIsKnown() {
    RFRowAccount& account = m_ledger.openAccount(m_row.id);
    for (const auto& [column, author] : m_news) {
        account.authors[column] = author;
        // The old values of a column go before the record's are added further down; the other way
        // round those would be lost, too.
        std::erase_if(account.earlier.values, [&](const auto& each) { return each.first == column; });
    }
    // With a deletion m_news holds column 0 alone, so the loop below would bring none of the
    // earlier values of the other columns.
    if (m_news.contains(0))
        account.earlier = m_record.notes.earlier;
    for (const auto& each : m_record.notes.earlier.values)
        if (m_news.contains(each.first))
            account.earlier.values.push_back(each);
    account.seen.add(m_seenThere);
    m_ledger.note(m_row, RFRowStanding::taken); // who changes it now has seen what is there
    account.deletions.insert(account.deletions.end(), m_record.notes.deletions.begin(), m_record.notes.deletions.end());
    if (m_row.isNew() && m_record.notes.wasSent)
        account.savers = RFOtherSavers::others;
}
