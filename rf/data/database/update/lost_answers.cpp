#include "rf/data/database/update/lost_answers.h"

#include "rf/data/database/update/blobs.h"
#include "rf/engine/objects/columns/record_name.h"
#include "rf/engine/rows/changes/known_rows.h"
#include "rf/engine/rows/changes/ledger.h"
#include "rf/engine/rows/changes/saved_row.h"
#include "rf/engine/rows/changes/sent_rows.h"
#include "rf/engine/rows/changes/state_notes.h"
#include "rf/engine/rows/operations/initial_values.h"

#include <algorithm>
#include <ranges>
#include <set>

namespace {

class LostAnswers {
public:
    LostAnswers(RFUpdateWork& work, bool asksAll)
        : m_work(work), m_rows(work.columns.rows()), m_ledger(m_rows.ledger),
          m_place(RFReceipts::placeOf(work.columns)), m_savedHere(m_place, work.piece),
          m_hasRetrieved(work.report.instance.states.of<RFKnownRows>().areRetrieved()), m_asksAll(asksAll) {}

    RFUpdateFailure learnAll() {
        if (RFUpdateFailure failure = readReceipts())
            return failure;
        // All rows are checked even after a failure, so that the next update does not stop at the next one.
        for (RFDataBuffer* buffer : m_work.columns.buffers())
            for (int index = 0; index < buffer->rowCount(); index++)
                if (const RFUpdatedRow row = {*buffer, index}; !m_work.leftOut.contains(row.row().id))
                    if (RFUpdateFailure failure = learn(row); failure && !m_told)
                        m_told = failure->at(row);
        if (m_told)
            return m_told;
        for (const RFRowRecord& record : rfUnwantedRows(m_work.columns))
            if (RFUpdateFailure failure = learnOfUnwanted(record))
                return failure;
        return std::nullopt;
    }

private:
    using Way = RFRowOrigin::Way;

    // Where the database keeps them, they say of each row whether it is saved.
    RFUpdateFailure readReceipts() {
        std::set<RFRowName> rows;
        for (RFDataBuffer* buffer : m_work.columns.buffers())
            for (int index = 0; index < buffer->rowCount(); index++) {
                RFRow& row = buffer->row(index);
                if (m_work.leftOut.contains(row.id))
                    continue;
                if (!m_rows.written.has(row.id))
                    rfCountAsOpened(m_work.columns, row);
                const RFRowAccount& account = m_ledger.account(row.id);
                if (account.origin && (row.isUnsaved() || account.awaitsAnswer()))
                    rows.insert(account.origin->name);
                for (const RFRowOrigin& other : account.others)
                    rows.insert(other.name);
            }
        if (!RFStoredReceipts::areKept(m_work.transaction))
            return std::nullopt;
        m_work.receipts =
            std::make_unique<RFStoredReceipts>(m_work.columns, m_work.table.updateTable, m_work.transaction);
        return m_work.receipts->read(rows);
    }
    RFReceiptStore& receipts() {
        return m_work.receipts ? static_cast<RFReceiptStore&>(*m_work.receipts) : m_savedHere;
    }
    // A new row without a receipt was never saved: nobody has to ask, or to guess. Web pages send theirs without a
    // name.
    bool isCertain(const RFRowAccount& account) {
        return m_work.receipts && account.origin && account.origin->way != Way::posted &&
               m_work.receipts->tellOf(account.origin->name, account.toldAt);
    }
    RFReceiptStore& receiptsOf(const RFRowAccount& account, bool isNew) {
        return !isNew || isCertain(account) ? receipts() : m_savedHere;
    }

    RFUpdateFailure learn(const RFUpdatedRow& updated) {
        const RFRow& row = updated.row();
        const RFRowAccount& account = m_ledger.account(row.id);
        const bool isDoubtOver = row.isNew() && isCertain(account);
        if (m_ledger.isRefused(row) && !isDoubtOver)
            return row.isNew() && account.origin ? ask(updated)
                                                 : RFUpdateError::conflict(RFMessage::rowChangedBeforeUpdate);
        const bool mayBeDue = row.isUnsaved() || account.awaitsAnswer(); // a change may be taken back after it was sent
        if (!account.origin || !mayBeDue || m_rows.written.has(row.id))
            return std::nullopt;
        m_ledger.openAccount(row.id).overtakenBlobs.clear(); // of an attempt that has failed
        const RFSavedRow saved(receiptsOf(account, row.isNew()), *account.origin, m_ledger.name());
        const bool isDeletion = row.flags.has(RFRowFlag::excluded);
        if (saved.isDeleted() && (!saved.isHearsay() || row.isNew() || isGone(updated))) {
            const bool tellsDeletions = !account.isForOthers() || m_ledger.hearsRefusals; // unlike older releases
            if (isDeletion || !tellsDeletions || saved.mayComeBack(row.isNew(), account.deletions))
                return bringBack(updated);
            m_ledger.refuse(account.origin->label, {});
            return RFUpdateError::conflict(RFMessage::rowChangedBeforeUpdate);
        }
        if (row.isNew() && !saved.isStored())
            return learnOfNew(updated, saved);
        // Another report had inserted the row, in a transaction that may have been taken back since.
        const bool mayBeTakenBack =
            row.isNew() ? account.isForOthers() && !isCertain(account) : account.origin->isNew && saved.isUnheardOf();
        if (saved.isStored() &&
            (row.isNew() || !saved.isNumberKnown(m_work.columns, [&](int column) { return updated.before(column); })))
            becomeStored(updated, saved.written(), saved, saved.isNews());
        if (mayBeTakenBack && isGone(updated))
            return settleGone(updated), std::nullopt;
        if (isDone(updated, saved)) {
            takeLater(updated, saved);
            areBlobsThere(updated, saved, true);
            m_work.alreadyThere.insert(row.id);
            return std::nullopt;
        }
        if (account.mayBeSaved() || m_asksAll || isAnySaved(updated, saved))
            learnOfStored(updated, saved);
        return std::nullopt;
    }

    // Whether the database has had the row as its sender has it.
    bool isDone(const RFUpdatedRow& row, const RFSavedRow& saved) {
        return saved.isAsSent() && !saved.isHearsay() &&
               m_ledger.account(row.row().id).origin->changes == row.row().changes;
    }
    // What was saved last, be it for somebody else, takes the place of what was saved before and comes again. Other
    // programs may have changed since what the sender has not.
    void takeLater(const RFUpdatedRow& row, const RFSavedRow& saved) {
        for (int column = 1; column < int(saved.written().size()); column++)
            if (const RFValue& written = saved.written()[size_t(column)]; written.type() != RFValueType::none &&
                                                                          row.row().hasOriginal(column) &&
                                                                          !rfIsSameValue(row.now(column), written))
                m_work.journal.replace(row, column, written);
        m_ledger.openAccount(row.row().id).origin->isOvertaken |= saved.isNews();
    }
    const RFBlobCell* changedBlob(const RFUpdatedRow& row, int column) const {
        const bool isBlob = m_work.columns.columns[size_t(column)].isBlob();
        const RFBlobCell* const cell = isBlob ? rfBlobCell(row.row().item(column)) : nullptr;
        return cell && cell->isChanged ? cell : nullptr;
    }

    bool isGone(const RFUpdatedRow& row) {
        const std::vector<int>& keys = m_work.builder.identity.keys;
        return m_work.findNow(row, RFValueVersion::original, keys).status == ShrDbOutcome::kNoRow;
    }

    void learnOfStored(const RFUpdatedRow& row, const RFSavedRow& saved) {
        const RFRowAccount& account = m_ledger.account(row.row().id);
        const std::vector<RFValue>& written = saved.written();
        const bool isDeletion = row.row().flags.has(RFRowFlag::excluded);
        if ((isDeletion || !account.deletions.empty() || m_work.builder.hasOtherKey(row)) && isGone(row)) {
            // It was deleted by an earlier save, or somebody else. Who had asked for that may have undone it since.
            if (isDeletion || !account.deletions.empty())
                return settleGone(row);
            // This process has saved the row under its new key, and the sender has not heard that.
            for (const int key : m_work.builder.identity.keys)
                if (!written.empty() && written[size_t(key)].type() != RFValueType::none)
                    m_rows.setOriginal(row.row(), key, written[size_t(key)]);
        }
        learnValues(row, account.earlier, saved);
    }

    // A new row that was deleted here may have been saved once more, by another machine.
    RFUpdateFailure bringBack(const RFUpdatedRow& row) {
        const bool isInDoubt = row.row().isNew() && !row.row().flags.has(RFRowFlag::excluded) &&
                               m_ledger.account(row.row().id).mayBeSaved();
        const Answer answer = isInDoubt ? askDatabase(row) : Answer();
        if (answer.saved == Saved::unknown)
            return ask(row, keyText(answer.stored));
        settleGone(row);
        return std::nullopt;
    }

    // The database does not have the row. A deletion is done then, and any other change inserts it again.
    void settleGone(const RFUpdatedRow& row) {
        if (row.row().flags.has(RFRowFlag::excluded)) {
            m_ledger.passOverDeletion(row.row());
            m_work.alreadyThere.insert(row.row().id);
            return;
        }
        row.buffer.setOriginals(row.index, {});
        m_ledger.openAccount(row.row().id).origin->isNew = true;
    }

    // The sender takes the row for new, but the database has it. It counts as retrieved with the stored values.
    void becomeStored(const RFUpdatedRow& updated, std::vector<RFValue> stored, const RFSavedRow& saved, bool isNews) {
        const RFRow& row = updated.row();
        std::vector<RFItemRecord> items(stored.size());
        for (int column = 1; column < int(items.size()); column++) {
            items[size_t(column)].value = updated.now(column);
            if (row.hasOriginal(column) || rfIsEmptied(row, column))
                items[size_t(column)].original = updated.before(column);
        }
        rfBecomeStored(m_work.columns, items, m_ledger.account(row.id).earlier, stored, saved, isNews,
                       row.flags.has(RFRowFlag::excluded));
        for (int column = 1; column < int(items.size()); column++)
            if (rfTravels(m_rows.columns()[size_t(column)])) {
                updated.buffer.SetItem(updated.index, column, items[size_t(column)].value);
                stored[size_t(column)] = items[size_t(column)].stored();
            }
        updated.buffer.setOriginals(updated.index, {.values = std::move(stored)});
    }

    // A new row was deleted after somebody else got it. It is deleted in the database where it is known to be there.
    RFUpdateFailure learnOfUnwanted(const RFRowRecord& record) {
        const bool isOfSender = m_ledger.account(record.id).origin.has_value();
        m_ledger.openAccount(record.id).savers = RFOtherSavers::none; // it needs to be deleted only once
        constexpr int32_t kLast = RFRowStore::kHighestRestoredId;     // all that others have of it is older
        const RFRowLabel label = {isOfSender ? m_ledger.lastSender : m_ledger.name(), record.id, kLast};
        const RFRowName name = rfNameOf(label, m_ledger.formerCopies());
        const RFRowOrigin origin = {.label = label, .message = kLast, .name = name, .isEdited = true, .isNew = true};
        RFReceiptStore& receipts = receiptsOf({.origin = origin, .toldAt = record.notes.toldAt}, true);
        const RFSavedRow saved(receipts, origin, m_ledger.name());
        if (saved.isUnheardOf() || saved.isDeleted()) {
            receipts.noteGivenUp(name, label);
            if (isOfSender)
                m_ledger.deletions.emplace_back(label, "");
            return std::nullopt;
        }
        RFDataBuffer& deleted = m_work.columns.deleted;
        RFRow& row = deleted.NewRow();
        const RFUpdatedRow updated = {deleted, deleted.rowCount() - 1};
        for (int column = 1; column < m_work.columns.count(); column++)
            if (rfTravels(m_rows.columns()[size_t(column)]))
                deleted.SetItem(updated.index, column, record.items[size_t(column)].value);
        for (const auto& [column, known] : record.notes.earlier.blobs)
            rfMakeBlobCell(row.item(column)).expected = known;
        row.flags = {RFRowFlag::isNew, RFRowFlag::excluded};
        m_ledger.noteOrigin(row, origin);
        m_ledger.openAccount(row.id).earlier = record.notes.earlier;
        m_ledger.openAccount(row.id).toldAt = record.notes.toldAt;
        const RFUpdateFailure failure = learn(updated);
        return failure ? failure->at(updated) : failure;
    }

    // Whether a row that is new for its sender is saved, and what the database has of it then.
    enum class Saved { no, yes, unheard, unknown };
    struct Answer {
        Saved saved = Saved::no;
        std::vector<RFValue> stored = {};
    };

    RFUpdateFailure learnOfNew(const RFUpdatedRow& row, const RFSavedRow& saved) {
        const bool isDeletion = row.row().flags.has(RFRowFlag::excluded);
        const bool isUnsaved = isCertain(m_ledger.account(row.row().id));
        if (isDeletion && (isUnsaved || isSavedHereAlone(row))) { // and there is no receipt
            settleGone(row);
            return std::nullopt;
        }
        if (isUnsaved)
            return std::nullopt;
        Answer answer = askProcesses(row, saved);
        const bool isGuess = answer.saved == Saved::unheard;
        if (isGuess && !isDeletion && m_ledger.account(row.row().id).mayBeSaved())
            answer = askDatabase(row);
        if (answer.saved == Saved::unknown && !isDeletion) // a row that may be somebody else's is not deleted
            return ask(row, keyText(answer.stored));
        if (answer.saved == Saved::yes) {
            becomeStored(row, std::move(answer.stored), saved, true);
            if (isDone(row, saved))
                m_work.alreadyThere.insert(row.row().id);
            else
                learnOfStored(row, saved);
            if (isGuess && m_work.alreadyThere.contains(row.row().id))
                m_work.journal.noteFound(row);
        }
        return std::nullopt;
    }

    // True when only this process would have saved the row.
    bool isSavedHereAlone(const RFUpdatedRow& row) const {
        const RFRowAccount& account = m_ledger.account(row.row().id);
        return !account.isForOthers() && m_ledger.savedBy == RFReceipts::process() &&
               !m_receipts.isInsertedElsewhere(m_place, account.origin->name);
    }

    // What others on this machine have inserted is known by its key.
    Answer askProcesses(const RFUpdatedRow& row, const RFSavedRow& saved) {
        if (saved.key() && !hasGivenKey(row))
            return findNumbered(row, *saved.key());
        std::optional<std::vector<RFValue>> stored;
        if (saved.hasKeyOf(m_work.columns, [&](int column) { return row.now(column); }))
            stored = findByKey(row);
        return stored ? Answer{Saved::yes, std::move(*stored)} : Answer{Saved::unheard};
    }

    Answer askDatabase(const RFUpdatedRow& row) {
        const RFRowAccount& account = m_ledger.account(row.row().id);
        const bool isUnseen = account.savers == RFOtherSavers::replayed;
        if (hasGivenKey(row)) {
            auto stored = findByKey(row);
            if (!stored)
                return {Saved::no};
            const Likeness likeness = likenessOf(row, *stored);
            if (likeness.same == 0 && likeness.others + likeness.added > 0) // somebody else has typed the same key
                return {Saved::no};
            if (likeness.same == 0 && likeness.unclear > 0)
                return {Saved::unknown, std::move(*stored)};
            // A report that has retrieved would know the row. Without this check, a sender could change any row of the
            // table by calling it new.
            if (account.mayBeAny && isExplained(row, *stored))
                return {Saved::yes, std::move(*stored)};
            return {isUnseen ? Saved::no : Saved::unknown, std::move(*stored)}; // a key that is taken is refused
        }
        // A row with a higher number than the sender knew may be the one in question.
        const bool isNumberless = account.newestNumber.empty();
        const bool isUnlikely = isSavedHereAlone(row) ? isUnseen || isNumberless : isUnseen && isNumberless;
        std::vector<RFValue> stored = isUnlikely ? std::vector<RFValue>() : findCandidate(row);
        return {stored.empty() ? Saved::no : Saved::unknown, std::move(stored)};
    }

    bool hasGivenKey(const RFUpdatedRow& row) const {
        return std::ranges::none_of(m_work.builder.identity.keys,
                                    [&](int key) { return isNumbered(key) || row.now(key).isNull(); });
    }

    // Nobody can know whether the row is saved, but somebody can look: who changes the row then has done so. Of another
    // row nobody hears before the next update.
    RFUpdateFailure ask(const RFUpdatedRow& row, const std::u16string& key = u"") {
        if (m_told)
            return m_told;
        RFRowAccount& account = m_ledger.openAccount(row.row().id);
        const std::u16string doubt = u"This row may have been saved before" + key + u'.';
        if (account.origin->way == Way::posted) { // the user of the web page reads the message and decides
            account.savers = RFOtherSavers::none;
            return RFUpdateError::refused(doubt + u" Save again if it is another one.");
        }
        m_ledger.refuse(account.origin->label, {});
        if (!account.isForOthers())
            m_ledger.noteRefusal(row.row(), row.row().changes, {});
        return RFUpdateError::refused(
            doubt + u" Delete it here if the table has it. If it is another one, set one of its values again.");
    }

    // ", as id 31"
    std::u16string keyText(const std::vector<RFValue>& stored) const {
        std::u16string text;
        for (const int key : m_work.builder.identity.keys)
            if (!stored.empty())
                text += (text.empty() ? u", as " : u", ") +
                        rfColumnTitle(m_work.report.instance, m_work.columns.columns[size_t(key)]) + u' ' +
                        stored[size_t(key)].view().asText();
        return text;
    }

    // All values that the sender has given the item so far. Empty when one of them was null, since the database may
    // have filled in a default.
    std::vector<RFValueView> givenTo(const RFUpdatedRow& row, int column) const {
        std::vector<RFValueView> given = {row.now(column)};
        for (const RFValueView& value : sentIn(column, m_ledger.account(row.row().id).earlier))
            given.push_back(value);
        return std::ranges::any_of(given, &RFValueView::isNull) ? std::vector<RFValueView>() : given;
    }

    // The stored row with the key that the new one has now.
    std::optional<std::vector<RFValue>> findByKey(const RFUpdatedRow& row) {
        std::vector<int> columns;
        for (int column = 1; column < m_work.columns.count(); column++)
            if (isWritten(column) || isNumbered(column))
                columns.push_back(column);
        const auto found = m_work.findNow(row, RFValueVersion::current, columns);
        if (!found.isAlone)
            return std::nullopt;
        std::vector<RFValue> values;
        for (int column = 0; column < m_work.columns.count(); column++)
            values.emplace_back(column > 0 ? row.now(column) : RFValueView());
        for (size_t i = 0; i < columns.size(); i++)
            values[size_t(columns[i])] = found.values[i];
        return values;
    }
    // Looks for the one with this number. A database may have given that to another row meanwhile: it is unknown where
    // nothing is as the sender has it.
    Answer findNumbered(const RFUpdatedRow& row, int64_t number) {
        const int column = numberedColumn();
        if (column == 0)
            return {Saved::unheard};
        const RFValue before = row.now(column);
        const auto value = RFValue(RFValueView::ofDecimal(RFDecimal::fromInteger(number)))
                               .convertedTo(m_work.columns.columns[size_t(column)].type);
        row.buffer.SetItem(row.index, column, value.value_or(before));
        auto stored = findByKey(row);
        if (stored && isExplained(row, *stored, Explained::inPart))
            return {Saved::yes, std::move(*stored)};
        row.buffer.SetItem(row.index, column, before);
        return stored ? Answer{Saved::unknown, std::move(*stored)} : Answer{Saved::unheard};
    }
    // In how many columns besides the key the stored values are such that the sender has given, in how many others are,
    // and in how many somebody has put something where the sender has given nothing. Where the database may have filled
    // in the value, that is unclear.
    struct Likeness {
        int same = 0, others = 0, added = 0, unclear = 0;
    };
    Likeness likenessOf(const RFUpdatedRow& row, const std::vector<RFValue>& stored) {
        Likeness likeness;
        for (int column = 1; column < m_work.columns.count(); column++) {
            if (!isWritten(column) || isNumbered(column) || rfIsKey(m_work.columns.columns[size_t(column)]))
                continue;
            std::vector<RFValueView> given = sentIn(column, m_ledger.account(row.row().id).earlier);
            given.push_back(row.now(column));
            const bool wasLeftOut = std::erase_if(given, [](const RFValueView& value) { return value.isNull(); }) > 0;
            const RFValue& found = stored[size_t(column)];
            if (isOneOf(given, column, found))
                ++likeness.same;
            else if (!wasLeftOut || !found.isNull())
                ++(wasLeftOut && mayBeFilledIn(column) ? likeness.unclear
                   : given.empty()                     ? likeness.added
                                                       : likeness.others);
        }
        return likeness;
    }
    bool isOneOf(const std::vector<RFValueView>& given, int column, const RFValueView& found) const {
        return std::ranges::any_of(
            given, [&](const RFValueView& value) { return m_work.stored.isSame(column, found, value); });
    }
    bool mayBeFilledIn(int column) {
        return m_work.stored.hasTriggers() || m_work.stored.fillingOf(column) != RFStoredColumns::Filling::never;
    }
    // Whether the stored values are all, or in part, such that the sender has given.
    enum class Explained { whole, inPart };
    bool isExplained(const RFUpdatedRow& row, const std::vector<RFValue>& stored, Explained wanted = Explained::whole) {
        const Likeness likeness = likenessOf(row, stored);
        if (likeness.same == 0) // a row of which nothing is known is not deleted
            return likeness.others == 0 && !row.row().flags.has(RFRowFlag::excluded);
        return likeness.others == 0 || wanted == Explained::inPart;
    }

    // A row of the table that the sender does not know and that may be the new one. Whoever had a copy of it may have
    // changed it before saving it, and so may a trigger or a colleague since: it is one that has all that was given, or
    // has more of it than not.
    std::vector<RFValue> findCandidate(const RFUpdatedRow& row) {
        const std::string& newestNumber = m_ledger.account(row.row().id).newestNumber;
        const std::vector<int>& keys = m_work.builder.identity.keys;
        std::vector<int> columns = keys;
        std::vector<ShrDbBind> values;
        std::u16string conditions;
        for (int column = 1; column < m_work.columns.count(); column++) {
            const std::vector<RFValueView> given = givenTo(row, column);
            if (!isWritten(column) || isNumbered(column) || given.empty())
                continue;
            columns.push_back(column);
            conditions += conditions.empty() ? u"((" : u" OR (";
            for (const RFValueView& value : given) {
                conditions += &value == &given.front() ? u"" : u" OR ";
                if (!m_work.stored.appendCondition(conditions, column, value, RFStoredColumns::Match::exact, &values))
                    return {};
            }
            conditions += u")";
        }
        if (conditions.empty()) // nothing tells one from another
            return {};
        conditions += u")";
        for (int column = 1; column < m_work.columns.count() && !newestNumber.empty(); column++)
            if (isNumbered(column)) // the number has nothing but digits
                conditions.append(u" AND ")
                    .append(m_work.builder.fields({column}))
                    .append(u" > ")
                    .append(ShrFromUtf8(newestNumber));
        ShrDbStatement* const statement = m_work.runner.prepare(
            u"SELECT " + m_work.builder.fields(columns) + u" FROM " + m_work.stored.table + u" WHERE " + conditions);
        if (!statement)
            return {};
        const std::vector<ShrDbWanted> wanted = rfWantedFor(m_work.columns, columns);
        statement->fetchAs(wanted);
        std::vector<RFValue> found;
        for (bool isRead = statement->execute(values); isRead && found.empty() && statement->fetch();) {
            std::vector<RFValue> stored(size_t(m_work.columns.count()));
            for (size_t i = 0; i < columns.size(); i++)
                stored[size_t(columns[i])] = statement->row()[i];
            const Likeness likeness = likenessOf(row, stored);
            if (!isKnown({statement->row().begin(), statement->row().begin() + ptrdiff_t(keys.size())}) &&
                (likeness.others == 0 || (!newestNumber.empty() && isAlike(row, stored, likeness))))
                found = std::move(stored);
        }
        statement->closeCursor();
        return found;
    }
    // Whether more speaks for the same row than against it. What rows have that the sender knew before tells nothing,
    // and neither do days and times, nor what the select wants of all its rows.
    bool isAlike(const RFUpdatedRow& row, const std::vector<RFValue>& stored, const Likeness& likeness) {
        int telling = 0;
        for (int column = 1; column < m_work.columns.count(); column++)
            telling += isWritten(column) && !isNumbered(column) &&
                       !rfIsDateTime(m_work.columns.columns[size_t(column)].type) &&
                       isOneOf(givenTo(row, column), column, stored[size_t(column)]) &&
                       !isCommon(row, column, stored[size_t(column)]);
        return telling > 0 && telling >= likeness.others;
    }
    bool isCommon(const RFUpdatedRow& row, int column, const RFValueView& value) const {
        if (const auto wanted = rfArgumentOf(m_work.columns, column); wanted && rfIsSameValue(*wanted, value))
            return true;
        const int numbered = numberedColumn();
        const double newest = std::stod(m_ledger.account(row.row().id).newestNumber);
        const auto has = [&](const RFDataBuffer& buffer, int index) {
            return !buffer.row(index).isNew() && buffer.item(index, numbered, true).asNumber() <= newest &&
                   m_work.stored.isSame(column, buffer.item(index, column, true), value);
        };
        for (const RFDataBuffer* buffer : m_work.columns.buffers())
            for (int index = 0; index < buffer->rowCount(); index++)
                if (has(*buffer, index))
                    return true;
        return false;
    }
    bool isKnown(const std::vector<RFValue>& key) {
        if (m_known.empty())
            for (const RFDataBuffer* buffer : m_work.columns.buffers())
                for (int index = 0; index < buffer->rowCount(); index++) {
                    if (m_hasRetrieved && !m_ledger.account(buffer->row(index).id).origin)
                        continue; // the sender may not know rows that were retrieved here
                    std::vector<RFValue> known;
                    for (const int column : m_work.builder.identity.keys)
                        known.emplace_back(buffer->item(index, column, true));
                    m_known.insert(rfKeyDigest(known));
                }
        return m_known.contains(rfKeyDigest(key));
    }

    // That which the database numbers, or 0.
    int numberedColumn() const {
        for (int column = 1; column < m_work.columns.count(); column++)
            if (isNumbered(column))
                return column;
        return 0;
    }
    bool isNumbered(int column) const {
        return m_work.columns.columns[size_t(column)].flags.has(RFColumnFlag::identity);
    }
    bool isWritten(int column) const {
        const RFColumnDef& definition = m_work.columns.columns[size_t(column)];
        return rfIsWritable(definition) && definition.flags.has(RFColumnFlag::updatable) && rfTravels(definition.type);
    }

    // Compares each changed item with the database. If that has a value that the sender knew or had sent, it counts as
    // retrieved, and the item is written. If it has the new value, nothing is to be done. If it has another value,
    // somebody else has changed it: the UPDATE will find no row and report the conflict.
    void learnValues(const RFUpdatedRow& row, const RFEarlierItems& earlier, const RFSavedRow& saved) {
        const std::vector<int>& keys = m_work.builder.identity.keys;
        const bool isDeletion = row.row().flags.has(RFRowFlag::excluded);
        std::vector<int> columns;
        for (int column = 1; column < m_work.columns.count(); column++)
            if (isWritten(column) && std::ranges::count(keys, column) == 0 &&
                (row.row().hasOriginal(column) || !sentIn(column, earlier).empty() || saved.isMade(column)))
                columns.push_back(column);
        const auto found =
            columns.empty() ? RFStatementRunner::Found() : m_work.findNow(row, RFValueVersion::original, columns);
        if (!columns.empty() && !found.isAlone)
            return;
        bool isDone = !isDeletion && !m_work.builder.hasOtherKey(row);
        std::vector<std::pair<int, RFValue>> known;
        for (size_t i = 0; i < columns.size(); i++) {
            const int column = columns[i];
            const auto isFound = [&](const RFValueView& value) {
                return m_work.stored.isSame(column, found.values[i], value);
            };
            const bool isAsBefore = isFound(row.before(column)), isThere = isFound(row.now(column));
            const bool wasSent = std::ranges::any_of(sentIn(column, earlier), isFound) ||
                                 saved.isSeen(column, found.values[i], earlier, row.now(column));
            const bool isMade = !row.row().hasOriginal(column) && saved.isMade(column, found.values[i]);
            const bool wasSaved = !isDeletion && isSaved(row, column, saved, isAsBefore);
            isDone &= isMade || wasSaved || isThere || !(row.row().hasOriginal(column) || wasSent);
            if (!isAsBefore && (wasSaved || isThere || wasSent))
                known.emplace_back(column, found.values[i]);
            if (isThere || !(isMade || wasSaved))
                continue;
            m_work.journal.replace(row, column, found.values[i]);
            if (!isMade)
                m_ledger.openAccount(row.row().id).overtaken.insert(column);
        }
        if (areBlobsThere(row, saved, false) && isDone) {
            m_work.alreadyThere.insert(row.row().id);
            return;
        }
        for (const auto& [column, value] : known) {
            // After a rollback the database may have the old value again.
            m_ledger.openAccount(row.row().id).earlier.values.emplace_back(column, row.before(column));
            m_rows.setOriginal(row.row(), column, value);
            row.row().flags.set(RFRowFlag::modified);
        }
    }
    // The database has had the changed item as it is, though the sender has not heard of it. What somebody has made of
    // it meanwhile stays. Where others only say so, an older backup may be there since: with the value on which the
    // change rests, or with one by which an UPDATE that compares values tells of a conflict.
    bool isSaved(const RFUpdatedRow& row, int column, const RFSavedRow& saved, bool isAsBefore = false) {
        const bool believesOthers = !isAsBefore && !m_work.builder.identity.comparesValues();
        return !saved.isUnheardOf() && m_ledger.isChanged(row.row(), column) &&
               saved.hasItem(column, m_ledger.authorOf(row.row(), column), believesOthers);
    }
    bool isAnySaved(const RFUpdatedRow& row, const RFSavedRow& saved) {
        for (int column = 1; column < m_work.columns.count(); column++)
            if (isSaved(row, column, saved))
                return true;
        return false;
    }
    static std::vector<RFValueView> sentIn(int column, const RFEarlierItems& earlier) {
        std::vector<RFValueView> values;
        for (const auto& [each, value] : earlier.values)
            if (each == column)
                values.push_back(value);
        return values;
    }
    // Where the database has had the sender's drawing, it stays as it is there now, and the sender hears of that.
    bool areBlobsThere(const RFUpdatedRow& row, const RFSavedRow& saved, bool isDone) {
        bool areThere = true;
        std::map<int, RFKeptBytes> found;
        for (int column = 1; column < m_work.columns.count(); column++) {
            const RFBlobCell* const cell = changedBlob(row, column);
            if (!cell)
                continue;
            if (found.empty())
                found = RFBlobStatements(m_work.report, m_work.transaction).ReadBlobs(row.buffer, row.index);
            const auto later = found.find(column);
            const std::string now = later == found.end() ? "" : later->second.read().value_or("");
            const bool isThere = cell->content.read() == now;
            const bool wasSaved =
                isDone || isSaved(row, column, saved, std::ranges::count(cell->expected, rfBlobDigest(now)) > 0);
            if (wasSaved)
                m_work.savedBlobs.emplace(row.row().id, column);
            if (wasSaved && !isThere && later != found.end() && !(now.empty() && isGone(row)))
                m_ledger.openAccount(row.row().id).overtakenBlobs[column] = later->second;
            areThere &= wasSaved || isThere;
        }
        return areThere;
    }

    RFUpdateWork& m_work;
    RFRowStore& m_rows;
    RFRowLedger& m_ledger;
    RFReceipts& m_receipts = RFReceipts::ofProcess();
    const std::u16string m_place;
    RFProcessReceipts m_savedHere; // or by others on this machine, who have told
    const bool m_hasRetrieved, m_asksAll;
    RFUpdateFailure m_told;        // the first one
    std::set<std::string> m_known; // digests of the keys that the state has
};

} // namespace

RFUpdateFailure rfLearnWhatIsSaved(RFUpdateWork& work, bool asksAll) {
    return work.columns.rows().ledger.isAlone() ? std::nullopt : LostAnswers(work, asksAll).learnAll();
}
