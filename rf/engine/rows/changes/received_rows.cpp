#include "rf/engine/rows/changes/received_rows.h"

#include "rf/engine/objects/columns/record_name.h"
#include "rf/engine/report/above/data_source.h"
#include "rf/engine/report/extensions.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/changes/answers.h"
#include "rf/engine/rows/changes/handed_rows.h"
#include "rf/engine/rows/changes/known_rows.h"
#include "rf/engine/rows/changes/saved_row.h"
#include "runtime/reason.h"
#include "runtime/text/text.h"
#include "runtime/value/number_text.h"

#include <algorithm>
#include <limits>
#include <ranges>

namespace {

class ChangeMerger {
public:
    ChangeMerger(RFColumnTable& table, RFChangeMessage& message)
        : m_table(table), m_message(message), m_sender(message.sender), m_rows(table.rows()),
          m_ledger(table.rows().ledger), m_database(RFReceipts::placeOf(table)), m_merged(table), m_answers(m_merged) {
        for (const auto& [id, account] : m_ledger.accounts())
            if (account.origin)
                if (const auto [row, isFirst] = m_taken.try_emplace(account.origin->name, id);
                    !isFirst && m_merged.find(id)) // the other one was deleted here, and came again
                    row->second = id;
        m_ownNames[rfCopyDigest(m_ledger.name())] = m_ledger.name();
        for (const RFFormerCopy& former : m_ledger.formerCopies())
            m_ownNames[rfCopyDigest(former.copy)] = former.copy;
    }

    bool run() {
        if (m_sender.name == 0)
            nameSender();
        const bool isOwn = m_sender.name == m_ledger.name(); // this copy has sent them itself
        if (isOwn || m_receipts.isLate(m_database, m_sender.name, m_sender.message))
            return true;
        std::vector<RFFormerCopy> line = m_sender.formerCopies;
        line.push_back({m_sender.name, std::numeric_limits<int32_t>::max(), std::numeric_limits<int32_t>::max()});
        m_line = std::make_shared<const std::vector<RFFormerCopy>>(std::move(line));
        begin();
        for (auto& [kind, record] : m_message.changes) {
            m_target = &m_table.buffer(kind);
            const bool isRefusal = record.notes.isRefused && record.notes.number == 0;
            if (isOfColleague(record))
                takeHanded(record);
            else if (const std::optional<Label> own = ownRow(record))
                hearOfOwn(*own, record, isRefusal);
            else if (record.isSaved() || isRefusal || (!m_isUnnamed && record.notes.number == 0))
                hearOfOthers(record);
            else
                take(record);
        }
        askForUnknown();
        if (m_message.isSound)
            undoGivenUp();
        noteWhoSaves();
        m_ledger.lastSender = m_sender.name;
        m_ledger.hearsRefusals = !m_isUnnamed;
        m_answers.dropTwins();
        m_merged.finish();
        tellRefused();
        return m_refused.empty();
    }

private:
    using Label = RFRowLabel;
    using Place = RFRowPlace;
    using Way = RFRowOrigin::Way;
    using Values = RFKnownRows::StoredValues;

    // Older releases do not tell who sends.
    void nameSender() {
        int32_t life = 0;
        for (const auto& [kind, record] : m_message.changes)
            life = std::max(life, RFRowLedger::lifeOf(record.changes));
        for (int32_t earlier = 0; earlier < life; earlier++)
            m_sender.formerCopies.push_back({m_ledger.nameOfLife(earlier)});
        m_sender.name = m_ledger.nameOfLife(life);
        m_isUnnamed = true;
    }

    // Rows that the message no longer names are forgotten: the sender has heard of them, or given them up.
    void begin() {
        std::map<int32_t, bool> named;
        for (const auto& [kind, record] : m_message.changes)
            if (!record.isSaved())
                named[labelOf(record).number] = record.notes.wasSent;
        m_receipts.begin(m_database, m_sender.name, m_sender.message, named);
        m_ledger.forgetRefusals(m_sender.name, named);
        m_ledger.deletions.clear();
        for (const RFFormerCopy& former : m_sender.formerCopies)
            if (!m_isUnnamed)
                m_receipts.end(m_database, former.copy, former.message);
    }

    Label labelOf(const RFRowRecord& record) const {
        if (m_isUnnamed)
            return {m_ledger.nameOfLife(RFRowLedger::lifeOf(record.changes)), record.id, record.changes};
        return {m_sender.name, record.notes.number, record.notes.version};
    }
    RFRowOrigin originOf(const RFRowRecord& record) const {
        const Label label = labelOf(record);
        return {.label = label,
                .message = m_sender.message,
                .name = record.notes.name.value_or(rfNameOf(label, *m_line)),
                .isHandedOn = record.notes.name.has_value(),
                .isEdited = record.notes.isEdited,
                .isNew = record.isNew(),
                .isCorrected = record.isNew() && record.notes.isCorrected(),
                .line = m_line};
    }

    // The row of this report that the record speaks of, as it was when it was sent. Number 0: it is gone.
    std::optional<Label> ownRow(const RFRowRecord& record) {
        if (m_isUnnamed) {
            const bool isGivenUp = m_ledger.isGivenUp(record.id, record.changes);
            const Label own = {m_ledger.name(), isGivenUp ? 0 : record.id, record.changes};
            return isGivenUp || isAnswer(record) ? std::optional(own) : std::nullopt;
        }
        const std::optional<Label> told = toldOrigin(record);
        const std::optional<int32_t> number = told ? m_ledger.ownNumber(*told) : std::nullopt;
        if (!number)
            return std::nullopt;
        // Another copy may have gone on under a former name of this one. Its later versions are unknown here, and so
        // are those from before the last file: who saves them tells again.
        const std::optional<RFRowOrigin>& origin = m_ledger.account(*number).origin;
        const bool isKnown = told->copy == m_ledger.name() ||
                             (origin && told->copy == origin->label.copy && told->version <= origin->changes);
        return Label{m_ledger.name(), isKnown ? *number : 0, told->version};
    }
    std::optional<Label> toldOrigin(const RFRowRecord& record) const {
        std::optional<Label> told = record.notes.origin;
        if (const auto own = told ? m_ownNames.find(told->copy) : m_ownNames.end(); own != m_ownNames.end())
            told->copy = own->second;
        return told;
    }
    // An older release may give back what it got, or tell that it is saved.
    bool isAnswer(const RFRowRecord& record) const {
        const RFRowAccount& account = m_ledger.account(record.id);
        const Place place = m_merged.find(record.id);
        return !account.isForOthers() &&
               (account.awaitsAnswer() || account.isGone || (place && m_ledger.isKnownAsItIs(place.row())));
    }

    // The copy that saves our rows tells what the database has, or gives back what it could not save.
    void hearOfOwn(const Label& own, const RFRowRecord& record, bool isRefusal) {
        if (own.number == 0)
            return;
        if (isRefusal)
            return m_answers.hearOfRefusal(own, record);
        if (record.isSaved()) {
            m_heard.insert(own.number);
            return m_answers.hear(own, record);
        }
        const Place place = m_merged.find(own.number);
        if (place && (record.notes.isEdited || (m_isUnnamed && !m_answers.isAsItWasSent(own, record))))
            m_answers.takeEdited(own, record, *m_target);
    }

    // A new row of which the sender has not heard may have been saved by the process before it.
    void noteWhoSaves() {
        const auto isUnheard = [&](const RFRow& row) {
            return row.isNew() && m_ledger.wasSent(row) && !m_heard.contains(row.id);
        };
        bool isAnyUnheard = false;
        for (const RFDataBuffer* buffer : {&m_table.primary, static_cast<RFDataBuffer*>(&m_table.filtered)})
            for (int index = 0; index < buffer->rowCount(); index++)
                isAnyUnheard |= isUnheard(buffer->row(index));
        if (!m_heard.empty() && !isAnyUnheard)
            m_ledger.savedBy = m_sender.process;
    }

    // Nothing is to be done for rows that the sender has saved. But a row that was deleted in the database need not be
    // deleted again from here.
    void hearOfOthers(const RFRowRecord& record) {
        if (!record.isDeleted() || record.notes.key.empty())
            return;
        for (int index = 0; index < m_table.deleted.rowCount(); index++) {
            const Place place = {&m_table.deleted, index};
            if (!m_ledger.account(place.row().id).origin && rfKeyDigest(m_merged.keyOf(place)) == record.notes.key)
                m_merged.remove(place);
        }
    }

    // People work in both copies, and the changes go on in this one.
    bool isOfColleague(const RFRowRecord& record) const {
        return record.notes.seen && !m_ledger.saves && !record.isSaved() && !record.notes.isRefused;
    }
    // Nothing for a row of which nobody else has heard from here.
    Place findHanded(const RFRowRecord& record) {
        const RFRowOrigin origin = originOf(record);
        const Place taken = findTaken(origin), place = taken || record.isNew() ? taken : findStored(record);
        if (!place || !(m_ledger.isKnownAsItIs(place.row()) || m_ledger.hasAccount(place.row().id)))
            return {};
        const std::optional<RFRowOrigin>& before = m_ledger.account(place.row().id).origin;
        const bool isReplaced = before && before->way == Way::taken && isOneOf(origin.names(), *before) &&
                                place.row().isUnsaved() && !isBeingEdited(place, &origin);
        return isReplaced ? Place() : place; // its sender tells all of it again
    }
    // The colleague has the row from here, and it was deleted since.
    bool isKnownToBeGone(const RFRowRecord& record) {
        const std::optional<Label> told = toldOrigin(record);
        const int32_t number = told ? m_ledger.ownNumber(*told).value_or(0) : 0;
        return number != 0 && !m_merged.find(number);
    }
    void takeHanded(RFRowRecord& record) {
        const Place place = findHanded(record);
        if (!place)
            return isKnownToBeGone(record) ? void() : take(record);
        m_named.insert(place.row().id);
        RFHandedRow handed(m_merged, place, record, {rfCopyDigest(m_sender.name), record.notes.version});
        if (!handed.hasNews())
            return;
        if (handed.isChangedHere() || isBeingTyped(place))
            return refuse(record, kChangedHere, ShrFailureKind::locked);
        RFRowOrigin sender = originOf(record);
        sender.way = Way::opened; // the row is not only theirs
        sender.changes = RFRow::kNever;
        sender.isHandedOn = !m_ledger.has(place.row(), RFRowStanding::named); // or it keeps its own name
        handed.merge();
        if (record.isDeleted()) // which is the colleague's wish alone, and rests on what they have seen
            m_ledger.noteOrigin(place.row(), originOf(record));
        m_ledger.noteOther(place.row(), std::move(sender));
    }

    // Takes a changed row of the sender, which is to be saved here.
    void take(RFRowRecord& record) {
        RFRowOrigin origin = originOf(record);
        const Label& label = origin.label;
        Place place = findTaken(origin);
        if (staysRefused(origin, record, place) || (place && isAsItCame(place, label)))
            return;
        place = findTaken(origin); // where others had deleted the row, it is gone here by now
        const RFSavedRow saved(m_savedHere, origin, m_ledger.name());
        const bool isGone = saved.isDeleted() && (!saved.isHearsay() || record.isNew() || isMissing(record));
        if (isGone && record.isDeleted())
            return tellDeleted(label, record);
        // Older releases do not tell what they have asked for.
        if (isGone && !m_isUnnamed && !saved.mayComeBack(record.isNew(), record.notes.deletions)) {
            m_ledger.refuse(label, {});
            return refuse(record, kDeletedByOthers, ShrFailureKind::conflict);
        }
        origin.isNew |= isGone;
        origin.isOvertaken = saved.isAsSent() && saved.isNews();
        if (saved.isAsSent())
            takeSavedKey(record, saved.written());
        const bool isInserted = saved.isStored() && (record.isNew() || !saved.isNumberKnown(m_table, storedIn(record)));
        // A new row that waits here is older than the stored one, of which the sender may know by another copy.
        if (place && place.row().isNew() && (isInserted || !record.isNew()) && !m_rows.written.has(place.row().id)) {
            if (isBeingEdited(place, &origin))
                return refuse(record, kChangedHere, ShrFailureKind::locked);
            m_merged.remove(std::exchange(place, {}));
        }
        if (isInserted)
            becomeStored(record, saved.written(), saved);

        place = placeOf(record, place, origin, saved);
        if (place && (isBeingEdited(place, &origin) || isBeingSaved(place, origin)))
            return refuse(record, kChangedHere, ShrFailureKind::locked);
        const bool isNew = place ? place.row().isNew() : origin.isNew && !isInserted;
        const bool isMade = !place;
        const bool isSavedHere = saved.isAsSent() && !saved.isHearsay() && !isNew && !record.isDeleted() &&
                                 !(place && m_rows.written.has(place.row().id));
        const bool mayBeStrange = isMade && !isNew && !isInserted && m_knownRows.areRetrieved();
        const bool isSelected = mayBeStrange && m_knownRows.has(m_table, storedIn(record));
        if (mayBeStrange && !isSelected && !saved.hasKeyOf(m_table, storedIn(record)))
            return m_unknown.push_back({m_target, &record});
        if (isMade)
            place = m_merged.add(*m_target);
        if (isMade && !isNew && !isSelected)
            m_knownRows.noteClaimed(place.row());
        if (isMade && isNew)
            rfNoteImported(m_rows, place.row().id, record.notes.place);
        const bool isKnownLater = isSavedHere && !isMade && m_knownRows.areRetrievedAfter(saved.receiptNumber()) &&
                                  !m_ledger.account(place.row().id).origin; // which may have brought older values
        origin.isOvertaken |= isKnownLater && !isAsWritten(place, saved.written());
        const bool isUnheard = isSavedUnheard(place, origin, record, saved);
        for (RFItemRecord& item : record.items)
            if (isKnownLater)
                item = {.value = {}, .blob = std::move(item.blob)}; // as if the sender did not have the column
        write(place, origin, record, isNew, isMade, isUnheard);
        if (isMade && isGone) // the row is back, and will be inserted as another one
            place.buffer->setOriginals(place.index, {});
        noteDoubts(place, record, isNew && !isGone);
    }

    // The table has the row under the key that was saved.
    void takeSavedKey(RFRowRecord& record, const std::vector<RFValue>& written) const {
        for (const int key : m_merged.identity.keys)
            if (!m_merged.isNumbered(key) && size_t(key) < written.size() &&
                written[size_t(key)].type() != RFValueType::none)
                record.items[size_t(key)] = {written[size_t(key)], std::nullopt};
    }
    // Whether nobody has changed since what was saved of the row.
    bool isAsWritten(const Place& place, const std::vector<RFValue>& written) const {
        for (int column = 1; column < int(written.size()); column++)
            if (written[size_t(column)].type() != RFValueType::none &&
                !rfIsSameValue(written[size_t(column)], place.stored(column)))
                return false;
        return true;
    }

    // The row here that the sender means. One that is new for the sender may be stored already.
    Place placeOf(RFRowRecord& record, Place taken, const RFRowOrigin& origin, const RFSavedRow& saved) {
        const bool isOther = taken && !taken.row().isNew() && !record.isNew() && !knowsKeyOf(taken, record);
        Place place = isOther ? Place() : taken;
        if (!place)
            place = record.isNew() ? findInserted(origin, record, saved) : findStored(record);
        if (place && !place.row().isNew() && record.isNew())
            becomeStored(record, storedValues(place), saved);
        return place;
    }

    // Somebody has typed into the row here, or into the file that was opened, and not for the sender.
    bool isBeingEdited(const Place& place, const RFRowOrigin* sent = nullptr) const {
        const RFRow& row = place.row();
        const std::optional<RFRowOrigin>& origin = m_ledger.account(row.id).origin;
        // After a failure the sender's next version counts, whatever the host has set in this one.
        const bool isOfFile = origin && origin->way == Way::opened && !(sent && isOneOf(sent->names(), *origin));
        const bool isAsOthersHaveIt =
            origin && !isOfFile &&
            (origin->changes == row.changes || (origin->way == Way::taken && m_ledger.isSaveRefused));
        const bool hasChanges = row.isUnsaved() && !row.flags.has(RFRowFlag::written) && !isAsOthersHaveIt;
        return isBeingTyped(place) || (hasChanges && !m_rows.written.has(row.id));
    }
    bool isBeingTyped(const Place& place) const {
        return std::ranges::any_of(m_rows.reports(), [&](const RFColumnTable* shown) {
            return shown->typed && shown->typed->rowId == place.row().id;
        });
    }

    static bool isOneOf(const std::vector<Label>& names, const RFRowOrigin& origin) {
        return std::ranges::count(names, origin.label.copy, &Label::copy) > 0;
    }

    // An open transaction has what another copy has changed there. The sender cannot have seen it.
    bool isBeingSaved(const Place& place, const RFRowOrigin& sent) const {
        const RFRowAccount& account = m_ledger.account(place.row().id);
        return m_rows.written.has(place.row().id) && account.isForOthers() &&
               !(isOneOf(sent.names(), *account.origin) && isOfSender(*account.origin));
    }

    // Who has retrieved knows which rows there are.
    bool isMissing(const RFRowRecord& record) { return m_knownRows.areRetrieved() && !findStored(record); }

    // The table may have a row that was not retrieved here, and that may be in the select by now. If not, a deletion
    // was done before, or by somebody else.
    void askForUnknown() {
        std::vector<Values> keys;
        for (const auto& [target, record] : m_unknown)
            keys.push_back(storedIn(*record));
        const std::vector<bool> areGone = keys.empty() ? std::vector<bool>() : m_knownRows.findGone(m_table, keys);
        for (size_t i = 0; i < keys.size(); i++) {
            RFRowRecord& record = *m_unknown[i].second;
            m_target = m_unknown[i].first;
            if (!areGone[i] && m_knownRows.has(m_table, keys[i]))
                take(record);
            else if (!areGone[i])
                leaveOut(record);
            else if (record.isDeleted())
                tellDeleted(labelOf(record), record);
            else
                refuse(record, u"Somebody else has changed or deleted the row", ShrFailureKind::conflict);
        }
    }

    // Who does not want to change the row any more, or deletes it, is rid of it.
    void leaveOut(const RFRowRecord& record) {
        const auto isChanged = [](const RFItemRecord& item) {
            return item.original && !rfIsSameValue(*item.original, item.value);
        };
        const bool isAsBefore = std::ranges::none_of(record.items, isChanged) &&
                                std::ranges::none_of(record.notes.changedBlobs | std::views::values, std::identity());
        if (record.isDeleted() || isAsBefore)
            m_ledger.deletions.emplace_back(labelOf(record), "");
        if (record.isDeleted() || !isAsBefore)
            refuse(record);
    }

    // What the database is asked when the row is to be saved.
    void noteDoubts(const Place& place, const RFRowRecord& record, bool isInserted) {
        RFRowAccount& account = m_ledger.openAccount(place.row().id);
        account.earlier = record.notes.earlier;
        account.authors = record.notes.authors;
        account.seen.add(record.notes.seen.value_or(RFSeenVersions()));
        for (const auto& [column, isChanged] : record.notes.changedBlobs)
            if (!isChanged) // this copy may have an older one, which is no change either when the row is handed on
                account.earlier.blobs.erase(column);
        account.deletions = record.notes.deletions;
        account.newestNumber = record.notes.newestNumber;
        account.toldAt = record.notes.toldAt;
        account.mayBeAny = !m_knownRows.areRetrieved();
        const bool mayBeSaved = place.row().isNew()
                                    ? isInserted && !record.notes.isOtherRow() && isInDoubt(*account.origin, record)
                                    : record.notes.wasSent;
        const bool isUnseen = !m_isUnnamed && !m_receipts.isInsertedElsewhere(m_database, account.origin->name) &&
                              (!record.notes.wasSent || m_sender.savedBy == RFReceipts::process());
        account.savers = !mayBeSaved ? RFOtherSavers::none : isUnseen ? RFOtherSavers::replayed : RFOtherSavers::others;
    }

    // The row is new for its sender, but the database has it.
    void becomeStored(RFRowRecord& record, const std::vector<RFValue>& stored, const RFSavedRow& saved) const {
        rfBecomeStored(m_table, record.items, record.notes.earlier, stored, saved, saved.isNews(), record.isDeleted());
        record.flags.set(RFRowFlag::isNew, false);
        record.flags.set(RFRowFlag::modified);
    }

    std::vector<RFValue> storedValues(const Place& place) const {
        std::vector<RFValue> values(size_t(m_table.count()));
        for (int column = 1; column < m_table.count(); column++)
            if (m_merged.travels(column))
                values[size_t(column)] = place.stored(column);
        return values;
    }

    void tellDeleted(const Label& label, const RFRowRecord& record) {
        std::vector<RFValue> key;
        for (const int column : m_merged.identity.keys)
            key.push_back(record.items[size_t(column)].stored());
        m_ledger.deletions.emplace_back(label, rfKeyDigest(key));
    }

    // Somebody else had changed the row when it was to be saved, and its sender has not heard of it, or not corrected
    // it since. The row stays changed at its sender, and the others are saved without it.
    bool staysRefused(const RFRowOrigin& origin, const RFRowRecord& record, const Place& place) {
        const Label& label = origin.label;
        const RFRowLedger::Refusal* known = nullptr;
        bool isUncorrected = record.notes.isRefused;
        // Copies that the sender was before may have gone on by themselves.
        const std::vector<Label> names = origin.names();
        for (size_t i = 0; i < names.size() && !known; i++)
            if ((known = m_ledger.refusal(names[i])))
                isUncorrected |= i == 0 ? label.version <= known->version
                                        : !record.notes.isEdited && label.version == known->version;
        if (!known) {
            if (isUncorrected)
                refuse(record, record.isNew() ? kMayBeSaved : kChangedByOthers,
                       record.isNew() ? ShrFailureKind::rule : ShrFailureKind::conflict);
            return isUncorrected;
        }
        const RFRowLedger::Refusal refusal = *known;
        const bool isGone = !refusal.found.exists();
        if (place)
            takeBackRefused(place, refusal, isUncorrected);
        if ((!isGone || record.isNew()) && !isUncorrected)
            return false;
        m_ledger.refuse(label, refusal.found); // the answer may have gone to an earlier copy of the sender
        if (isGone && record.isDeleted())
            tellDeleted(label, record);
        else if (isGone && record.isNew() && !RFSavedRow(m_savedHere, origin, m_ledger.name()).isDeleted())
            refuse(record, kMayBeSaved, ShrFailureKind::rule);
        else if (record.isDeleted() && isAsSent(record, refusal.found))
            refuse(record, u"The database does not let anybody delete the row", ShrFailureKind::rule);
        else
            refuse(record, isGone ? kDeletedByOthers : kChangedByOthers, ShrFailureKind::conflict, &refusal.found);
        return true;
    }
    static constexpr char16_t kChangedHere[] = u"Somebody else is changing the row, and has not saved it yet";
    static constexpr char16_t kMayBeSaved[] = u"A new row may have been saved before";
    static constexpr char16_t kChangedByOthers[] = u"Somebody else has changed the row";
    static constexpr char16_t kDeletedByOthers[] = u"Somebody else has deleted the row";

    // Our row waits as the sender had it when the update failed.
    void takeBackRefused(const Place& place, const RFRowLedger::Refusal& refusal, bool isUncorrected) {
        const std::optional<RFRowOrigin> origin = m_ledger.account(place.row().id).origin;
        const bool isPending =
            origin && origin->way == Way::taken && place.row().isUnsaved() && origin->changes == place.row().changes;
        if (!isPending)
            return;
        if (!refusal.found.exists())
            return m_merged.remove(place);
        place.buffer->setOriginals(place.index, refusal.found);
        place.buffer->restoreRow(place.index);
        // Or the same version would count as taken when it comes again.
        m_ledger.openAccount(place.row().id).origin.reset();
        if (isUncorrected)
            giveBack(place);
    }

    // The sender's row, as it was taken before, or was made here.
    Place findTaken(const RFRowOrigin& origin) {
        if (const auto taken = m_taken.find(origin.name); taken != m_taken.end())
            return m_merged.find(taken->second);
        if (const auto own = m_ownNames.find(origin.name.copy); own != m_ownNames.end())
            if (const Place place = m_merged.find(m_ledger.ownNumber({own->second, origin.name.number}).value_or(0)))
                return place;
        for (const Label& each : origin.names())
            if (const std::optional<int32_t> number = m_ledger.ownNumber(each); number && !m_isUnnamed)
                return m_merged.find(*number); // this copy began with a state of the sender
        return {};
    }
    // Whether the row was taken in this version before, and was not changed here since.
    bool isAsItCame(const Place& place, const Label& label) {
        const std::optional<RFRowOrigin>& origin = m_ledger.account(place.row().id).origin;
        if (!origin || origin->label != label || origin->changes != place.row().changes)
            return false;
        m_named.insert(place.row().id);
        return true;
    }

    static Values storedIn(const Place& place) {
        return [place](int column) { return place.stored(column); };
    }
    static Values storedIn(const RFRowRecord& record) {
        return [&items = record.items](int column) { return items[size_t(column)].stored().view(); };
    }
    // The row that was retrieved here under the key that the sender knows, or had given it before.
    Place findStored(const RFRowRecord& record) {
        const size_t wanted = RFKnownRows::keyOf(m_table, storedIn(record));
        if (const Place near = m_merged.find(record.id);
            near && isRetrieved(near) && RFKnownRows::keyOf(m_table, storedIn(near)) == wanted)
            return near;
        if (const Place place = findStored(storedIn(record)))
            return place;
        for (const auto& [column, value] : std::views::reverse(record.notes.earlier.values)) {
            if (!rfIsKey(m_table.columns[size_t(column)]))
                continue;
            const auto earlier = [&](int each) { return each == column ? value.view() : storedIn(record)(each); };
            if (const Place place = findStored(earlier))
                return place;
        }
        return {};
    }
    Place findStored(const Values& valueOf) {
        if (!std::exchange(m_areKeysRead, true))
            m_knownRows.readKeys(m_table);
        const size_t wanted = RFKnownRows::keyOf(m_table, valueOf);
        const Place place = m_merged.find(m_knownRows.idOf(wanted));
        return place && isRetrieved(place) && RFKnownRows::keyOf(m_table, storedIn(place)) == wanted ? place : Place();
    }
    // Another process may have inserted the new row, be it one that has ended since, or this one by another way to log
    // in: the database is asked when the row is to be saved. That the row was not sent before says little, for the same
    // bytes may come twice. Older releases do not even tell that.
    bool isInDoubt(const RFRowOrigin& origin, const RFRowRecord& record) const {
        const bool isFollowed = record.notes.wasSent || m_isUnnamed ? m_receipts.hasFollowed(m_database, origin.label)
                                                                    : m_sender.savedBy == RFReceipts::process();
        return !isFollowed || m_receipts.isInsertedElsewhere(m_database, origin.name);
    }
    Place findInserted(const RFRowOrigin& origin, const RFRowRecord& record, const RFSavedRow& saved) {
        // A colleague who has not retrieved has the rows of a state, where a typed key tells which one it is.
        const auto isTyped = [&](int column) {
            return !m_merged.isNumbered(column) && !record.items[size_t(column)].value.isNull();
        };
        const std::vector<int>& keys = m_merged.identity.keys;
        const bool isKnownByKey = m_knownRows.areRetrieved() || (!keys.empty() && std::ranges::all_of(keys, isTyped));
        const Place place = isInDoubt(origin, record) && isKnownByKey ? findStored(record) : Place();
        // Somebody else's row may have the key. It is deleted only when somebody has told that it is this one.
        if (!place || (record.isDeleted() && !saved.hasKeyOf(m_table, storedIn(place))))
            return {};
        return looksLike(place, record) ? place : Place();
    }
    bool looksLike(const Place& place, const RFRowRecord& record) const {
        for (int column = 1; column < int(record.items.size()); column++)
            if (m_merged.travels(column) && !isFilledIn(record, column) &&
                !rfIsSameValue(record.items[size_t(column)].value, place.stored(column)) &&
                !isKnownToSender(record, column, place.stored(column)))
                return false;
        return true;
    }
    bool isRetrieved(const Place& place) const { return !place.row().isNew() && !m_knownRows.isClaimed(place.row()); }

    bool knowsKeyOf(const Place& place, const RFRowRecord& record) const {
        return std::ranges::all_of(m_merged.identity.keys,
                                   [&](int column) { return isKnownToSender(record, column, place.stored(column)); });
    }
    // The value may be what the sender retrieved, or sent since then.
    static bool isKnownToSender(const RFRowRecord& record, int column, const RFValueView& value) {
        return rfIsSameValue(record.items[size_t(column)].stored(), value) || record.notes.earlier.has(column, value);
    }
    bool isAsSent(const RFRowRecord& record, const RFRowVersion& found) const {
        for (int column = 1; column < int(record.items.size()); column++)
            if (m_merged.travels(column) && !isKnownToSender(record, column, found.values[size_t(column)]))
                return false;
        return true;
    }
    bool isFilledIn(const RFRowRecord& record, int column) const {
        return rfIsFilledIn(m_table.columns[size_t(column)], record.items[size_t(column)], record.isNew());
    }
    // Takes back earlier changes of the row, to make way for the new ones. What an open transaction has written stays.
    void restore(const Place& place) const {
        RFRow& row = place.row();
        if (!m_rows.written.has(row.id)) {
            if (!row.isNew() && row.isUnsaved())
                place.buffer->restoreRow(place.index);
            return;
        }
        std::optional<RFRowVersion>& written = m_ledger.openAccount(row.id).written;
        if (row.flags.has(RFRowFlag::written) || !written)
            written = m_rows.versionOf(row);
        for (int column = 1; written->exists() && column < m_table.count(); column++)
            if (m_merged.travels(column))
                place.buffer->SetItem(place.index, column, written->values[size_t(column)]);
    }

    // The row becomes what the sender has. Only what the sender has set is a change, and it rests on what the sender
    // knew: the database finds out whether somebody else has changed that.
    void write(const Place& place, const RFRowOrigin& origin, const RFRowRecord& record, bool isNew, bool isMade,
               bool isUnheard) {
        RFRow& row = place.row();
        restore(place);
        m_rows.beginChange(row);
        for (int column = 1; column < int(record.items.size()); column++) {
            const RFItemRecord& item = record.items[size_t(column)];
            if (item.blob)
                mergeBlob(row.item(column), column, record, isNew, origin.isNew);
            if (!m_merged.travels(column))
                continue;
            if (isNew || isMade)
                m_merged.putNewItem(place, column, item);
            else if (m_rows.written.has(row.id))
                writeOnto(place, column, record);
            else
                writeStored(place, column, record, isUnheard);
        }
        for (const auto& [column, known] : record.notes.earlier.blobs)
            if (record.isDeleted())
                rfMakeBlobCell(row.item(column)).expected = known;
        m_merged.putStatus(place, record, *m_target, isNew);
        if (isNew)
            place.buffer->leaveNullsToDatabase(place.index);
        m_ledger.note(row, RFRowStanding::taken);
        m_ledger.noteOrigin(row, origin);
        m_taken[origin.name] = row.id;
        m_named.insert(row.id);
    }

    void writeStored(const Place& place, int column, const RFRowRecord& record, bool isUnheard) {
        const RFItemRecord& item = record.items[size_t(column)];
        if (isFilledIn(record, column))
            return;
        // The row was found by its key. Nobody may change that key by saying that the row has another one already.
        const bool isKey = rfIsKey(m_table.columns[size_t(column)]);
        if (item.original && !m_ledger.saves)
            m_ledger.openAccount(place.row().id).shown.try_emplace(column, place.stored(column));
        if (item.original)
            return m_merged.putItem(place, column, item.value, isKey ? RFValue(place.stored(column)) : *item.original);
        // What no update writes, such as an amount or a customer's name beside the number, follows the sender's
        // changes.
        const bool isOnlyShown = !m_table.columns[size_t(column)].flags.has(RFColumnFlag::updatable);
        if (!isKey && (!isUnheard || isOnlyShown))
            m_merged.putItem(place, column, item.value, item.value);
    }

    // A transaction that is not over has the row. What it held before is kept for a rollback.
    void writeOnto(const Place& place, int column, const RFRowRecord& record) {
        const RFItemRecord& item = record.items[size_t(column)];
        if (!item.original || isFilledIn(record, column))
            return;
        if (!place.row().hasOriginal(column))
            m_rows.setOriginal(place.row(), column, place.now(column));
        place.buffer->SetItem(place.index, column, item.value);
    }

    // Whether the row is as it was saved for the same sender, who has not heard of that. What differs from the sender's
    // row then was filled in by the database.
    bool isSavedUnheard(const Place& place, const RFRowOrigin& origin, const RFRowRecord& record,
                        const RFSavedRow& saved) const {
        const std::optional<RFRowOrigin>& before = m_ledger.account(place.row().id).origin;
        if (!before || before->changes != place.row().changes || place.row().isUnsaved())
            return false;
        return before->way == Way::taken
                   ? !saved.isNews() && before->label.copy == origin.label.copy &&
                         before->label.number == origin.label.number && before->label.version > record.notes.answered
                   : before->name == origin.name && hasSentBefore(record, place);
    }
    // Whether the row was saved with an earlier value of the sender, who does not know that.
    static bool hasSentBefore(const RFRowRecord& record, const Place& place) {
        for (int column = 1; column < int(record.items.size()); column++)
            if (const std::optional<RFValue>& known = record.items[size_t(column)].original;
                known && !rfIsSameValue(*known, place.stored(column)) &&
                record.notes.earlier.has(column, place.stored(column)))
                return true;
        return false;
    }

    void mergeBlob(RFItem& item, int column, const RFRowRecord& record, bool isNew, bool isNewForSender) const {
        const std::string& bytes = *record.items[size_t(column)].blob;
        const RFBlobCell* const known = rfBlobCell(item);
        const auto told = record.notes.changedBlobs.find(column);
        const bool isTold = told != record.notes.changedBlobs.end();
        if (isTold && !told->second && !isNew) { // an unchanged blob, sent in case the row has to be inserted again
            if (!known && !record.notes.deletions.empty())
                rfMakeBlobCell(item).content = RFKeptBytes(bytes);
            return;
        }
        if (known && !isTold && known->content.read() == bytes)
            return;
        const std::optional<RFKeptBytes> stored = known && !known->isChanged ? std::optional(known->content)
                                                  : known                    ? known->stored
                                                                             : std::nullopt;
        RFBlobCell& cell = rfMakeBlobCell(item);
        cell.stored = stored;
        cell.content = RFKeptBytes(bytes);
        cell.isChanged = true;
        const auto expected = record.notes.earlier.blobs.find(column);
        cell.expected = expected == record.notes.earlier.blobs.end() ? std::vector<std::string>() : expected->second;
        if (isNewForSender)
            cell.expected.push_back(rfBlobDigest("")); // where the row was inserted without it
    }

    // The reason names all such rows as people know them, and what others have changed there.
    void refuse(const RFRowRecord& record, std::u16string_view why = RFKnownRows::kNotListed,
                std::optional<ShrFailureKind> kind = {}, const RFRowVersion* found = nullptr) {
        const auto shown = [&](int column) {
            const RFItemRecord& item = record.items[size_t(column)];
            return (record.isNew() ? item.value : item.stored()).view();
        };
        std::u16string name = rfRecordName(m_table.instance, shown), items;
        for (int column = 1; column < int(record.items.size()); column++) {
            const RFItemRecord& item = record.items[size_t(column)];
            if (name.empty() && !shown(column).isNull())
                name = shown(column).asText();
            const bool isContested = found && found->exists() && item.original && m_merged.travels(column) &&
                                     !isKnownToSender(record, column, found->values[size_t(column)]);
            if (isContested)
                items +=
                    (items.empty() ? u" (" : u", ") + rfColumnTitle(m_table.instance, m_table.columns[size_t(column)]);
        }
        auto refused = std::ranges::find(m_refused, why, &Refused::why);
        if (refused == m_refused.end())
            refused = m_refused.insert(refused, {why, kind});
        if (!name.empty())
            refused->rows += (refused->rows.empty() ? u": " : u", ") + name + items + (items.empty() ? u"" : u")");
    }
    void tellRefused() const {
        std::u16string reasons;
        for (const Refused& each : m_refused)
            reasons.append(reasons.empty() ? u"" : u" ").append(each.why).append(each.rows).append(u".");
        if (!m_refused.empty())
            ShrNoteReason(reasons, m_refused.front().kind);
    }

    // Takes back rows of the sender that its message no longer names. After a save that failed also those of others:
    // they send them again, and their rows would only make this save fail, too.
    void undoGivenUp() {
        for (const auto& [name, id] : m_taken) {
            const Place place = m_merged.find(id);
            if (!place || m_named.contains(id) || !m_ledger.account(id).isForOthers() || m_rows.written.has(id) ||
                isBeingEdited(place))
                continue;
            if (isOfSender(*m_ledger.account(id).origin) || (m_ledger.isSaveRefused && place.row().isUnsaved()))
                giveBack(place);
        }
        m_ledger.isSaveRefused = false;
    }
    // The sender has sent the row, or a copy from which it was made: whoever opens a file knows nothing of what that
    // has sent since. A retrieve has given up all rows of a copy.
    bool isOfSender(const RFRowOrigin& row) const {
        return std::ranges::any_of(*m_line, [&](const RFFormerCopy& each) {
            return each.copy == row.label.copy && row.message <= each.message &&
                   (each.lastNumber == 0 || row.label.number <= each.lastNumber);
        });
    }
    void giveBack(const Place& place) {
        RFRow& row = place.row();
        m_ledger.openAccount(row.id).origin.reset();
        if (row.isNew())
            return m_merged.remove(place);
        if (row.isUnsaved())
            place.buffer->restoreRow(place.index);
        row.flags = {};
        if (place.buffer == &m_table.deleted)
            m_merged.moveTo(place, m_table.primary);
    }

    RFColumnTable& m_table;
    RFChangeMessage& m_message;
    RFChangeSender m_sender;
    std::shared_ptr<const std::vector<RFFormerCopy>> m_line; // the sender, and which copies it was before
    bool m_isUnnamed = false;
    RFRowStore& m_rows;
    RFRowLedger& m_ledger;
    RFReceipts& m_receipts = RFReceipts::ofProcess();
    const std::u16string m_database;
    RFProcessReceipts m_savedHere{m_database};
    RFKnownRows& m_knownRows = m_table.instance.states.of<RFKnownRows>();
    RFMergedRows m_merged;
    RFAnswers m_answers;
    RFDataBuffer* m_target = nullptr;                  // where the sender has the row
    std::map<RFRowName, int32_t> m_taken;              // ids of rows that came from others
    std::unordered_map<uint64_t, uint64_t> m_ownNames; // by their digests
    bool m_areKeysRead = false;
    std::unordered_set<int32_t> m_heard;                           // own rows that are saved now
    std::unordered_set<int32_t> m_named;                           // taken rows that the message still names
    std::vector<std::pair<RFDataBuffer*, RFRowRecord*>> m_unknown; // that were not retrieved here
    struct Refused {
        std::u16string_view why;
        std::optional<ShrFailureKind> kind;
        std::u16string rows = {};
    };
    std::vector<Refused> m_refused; // by reasons
};

} // namespace

void rfWriteSender(RF_MI_DATA_BLOB& stream, RFRowStore& rows) {
    const std::vector<RFFormerCopy> former = rows.ledger.formerCopies();
    stream.writeInt64(rows.ledger.name());
    stream.WriteInt32(rows.ledger.nextMessage());
    stream.writeInt64(RFReceipts::process());
    stream.writeInt64(rows.ledger.savedBy);
    stream.WriteInt32(int32_t(former.size()));
    for (const RFFormerCopy& each : former) {
        stream.writeInt64(each.copy);
        stream.WriteInt32(each.lastNumber);
        stream.WriteInt32(each.message);
    }
}

RFChangeSender rfReadSender(RF_MI_DATA_BLOB_ITER& stream) {
    RFChangeSender sender;
    sender.name = stream.readInt64();
    sender.message = stream.ReadInt32();
    sender.process = stream.readInt64();
    sender.savedBy = stream.readInt64();
    for (int count = stream.ReadInt32(); count > 0 && stream.isGood(); count--) {
        RFFormerCopy& former = sender.formerCopies.emplace_back();
        former.copy = stream.readInt64();
        former.lastNumber = stream.ReadInt32();
        former.message = stream.ReadInt32();
    }
    return sender;
}

void rfNoteImported(RFRowStore& rows, int32_t rowId, std::u16string_view place) {
    const size_t unit = place.rfind(u": "), number = place.rfind(u' ');
    if (unit == place.npos || number < unit + 2)
        return;
    rows.imported.add(rowId, std::u16string(place.substr(0, unit)), place.substr(unit + 2, number - unit - 2),
                      int64_t(rfReadNumber(place.substr(number + 1)).value_or(0)));
}

bool rfTableTakeChanges(RFColumnTable& table, RFChangeMessage& message) {
    return ChangeMerger(table, message).run();
}
