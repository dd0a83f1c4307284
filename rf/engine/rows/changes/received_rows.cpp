#include "rf/engine/rows/changes/received_rows.h"

#include "rf/engine/objects/columns/record_name.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/changes/known_rows.h"
#include "rf/engine/rows/changes/receipts.h"
#include "rf/engine/rows/store/given_item.h"
#include "rf/engine/rows/store/row_identity.h"
#include "runtime/reason.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <ranges>

namespace {

struct Place {
    RFDataBuffer* buffer = nullptr;
    int index = 0;
    explicit operator bool() const { return buffer != nullptr; }
    RFRow& row() const { return buffer->row(index); }
    RFKnownRows::StoredValues stored() const {
        return [this](int column) { return buffer->item(index, column, true); };
    }
};

// Where each row stands, by its id. Rows stay there until the end of a message, and new ones come behind them.
class Places {
public:
    explicit Places(RFColumnTable& table) {
        size_t count = 0;
        for (const RFDataBuffer* buffer : table.buffers())
            count += size_t(buffer->rowCount());
        m_places.resize(std::min(2 * count, size_t(table.rows().lastId())) + 1);
        for (RFDataBuffer* buffer : table.buffers())
            for (int row = 0; row < buffer->rowCount(); row++)
                (*this)[buffer->row(row).id] = {buffer, row};
    }
    Place find(int32_t id) const {
        if (size_t(id) < m_places.size())
            return m_places[size_t(id)];
        const auto found = m_farPlaces.find(id);
        return found == m_farPlaces.end() ? Place() : found->second;
    }
    Place& operator[](int32_t id) { return size_t(id) < m_places.size() ? m_places[size_t(id)] : m_farPlaces[id]; }

private:
    std::vector<Place> m_places;
    std::unordered_map<int32_t, Place> m_farPlaces; // of the few ids that are much higher
};

class ChangeMerger {
public:
    ChangeMerger(RFColumnTable& table, const RFChangeMessage& message)
        : m_table(table), m_message(message), m_sender(message.sender), m_rows(table.rows()),
          m_ledger(table.rows().ledger), m_database(RFReceipts::placeOf(table)), m_places(table) {
        for (const auto& [id, account] : m_ledger.accounts())
            if (account.origin)
                m_taken[{account.origin->label.copy, account.origin->label.number}] = id;
    }

    bool run() {
        if (m_sender.name == 0)
            nameSender();
        if (m_receipts.isLate(m_database, m_sender.name, m_sender.message))
            return true;
        beginReceipts();
        for (const auto& [kind, record] : m_message.changes) {
            m_target = &m_table.buffer(kind);
            if (const std::optional<RFRowLabel> own = ownRow(record))
                hearOfOwn(*own, record);
            else if (record.isSaved())
                hearOfOthers(record);
            else
                take(record);
        }
        if (m_message.isSound)
            undoGivenUp();
        m_ledger.lastSender = m_sender.name;
        finish();
        return !m_isAnyRefused;
    }

private:
    using Label = RFRowLabel;
    using Receipt = RFReceipts::Receipt;
    using Way = RFRowOrigin::Way;
    struct Move {
        Place place;
        RFDataBuffer* target; // null when the row leaves for good
    };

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

    // What the message does not name any more its sender has heard of, or given up.
    void beginReceipts() {
        std::vector<int32_t> numbers;
        for (const auto& [kind, record] : m_message.changes)
            if (!record.isSaved())
                numbers.push_back(labelOf(record).number);
        std::ranges::sort(numbers);
        m_receipts.begin(m_database, m_sender.name, m_sender.message, numbers);
        for (const RFFormerCopy& former : m_sender.formerCopies)
            if (!m_isUnnamed)
                m_receipts.end(m_database, former.copy, former.message);
    }

    Label labelOf(const RFRowRecord& record) const {
        if (m_isUnnamed)
            return {m_ledger.nameOfLife(RFRowLedger::lifeOf(record.changes)), record.id, record.changes};
        return {m_sender.name, record.notes.number, record.notes.version};
    }
    // The same row, as its copy was called before.
    std::vector<Label> namesOf(const Label& label) const {
        std::vector<Label> names = {label};
        for (const RFFormerCopy& former : std::views::reverse(m_sender.formerCopies))
            if (label.number <= former.lastNumber)
                names.push_back({former.copy, label.number, label.version});
        return names;
    }

    // The row of this report that the record speaks of, as it was when it was sent. Number 0: it is gone.
    std::optional<Label> ownRow(const RFRowRecord& record) {
        if (m_isUnnamed) {
            const Label own = {m_ledger.name(), m_ledger.isGivenUp(record.id, record.changes) ? 0 : record.id,
                               record.changes};
            return own.number == 0 || isAnswer(record) ? std::optional(own) : std::nullopt;
        }
        const std::optional<Label>& told = record.notes.origin;
        const std::optional<int32_t> number = told ? m_ledger.ownNumber(*told) : std::nullopt;
        if (!number)
            return std::nullopt;
        // Whoever this copy was before may have gone on, too.
        const std::optional<RFRowOrigin>& origin = m_ledger.account(*number).origin;
        const bool isKnown = told->copy == m_ledger.name() || (origin && told->version <= origin->changes);
        return Label{m_ledger.name(), isKnown ? *number : 0, told->version};
    }
    // An older release may give back what it got, or tell that it is saved.
    bool isAnswer(const RFRowRecord& record) const {
        const RFRowAccount& account = m_ledger.account(record.id);
        const Place place = m_places.find(record.id);
        return !isTakenFromOthers(record.id) &&
               (account.awaitsAnswer() || account.isGone || (place && m_ledger.isKnownAsItIs(place.row())));
    }

    // The copy that saves our rows tells what the database has, or gives back what it could not save.
    void hearOfOwn(const Label& own, const RFRowRecord& record) {
        if (own.number == 0)
            return;
        m_ledger.savedBy = m_sender.process;
        if (record.isSaved())
            hear(own, record);
        else if (record.notes.isEdited || (m_isUnnamed && !isReturned(own, record)))
            takeEdited(own, record);
    }
    bool isReturned(const Label& own, const RFRowRecord& record) const {
        const Place place = m_places.find(own.number);
        const auto version = m_ledger.version(own.number, place ? &place.row() : nullptr, own.version);
        if (!version || !version->exists())
            return version && record.isDeleted();
        for (size_t column = 1; column < record.items.size(); column++)
            if (rfTravels(m_rows.columns()[column]) &&
                !rfIsSameValue(version->values[column], record.items[column].value))
                return false;
        return true;
    }

    // The database has the row as it was in this version.
    void hear(const Label& own, const RFRowRecord& record) {
        const std::vector<RFItemRecord>& items = record.items.empty() ? record.notes.saved : record.items;
        const Place place = m_places.find(own.number);
        const RFRowAccount& account = m_ledger.account(own.number);
        std::optional<RFRowVersion> saved = m_ledger.version(own.number, place ? &place.row() : nullptr, own.version);
        const size_t number =
            items.empty() ? 0 : numbersOf([&](int column) { return items[size_t(column)].value.view(); });
        const size_t ours = place && !place.row().isNew() ? numbersOf(place.stored()) : 0;
        // With another number than ours it is a second row of the database: the same new row was inserted twice.
        const bool isSecond = number != 0 && (ours != 0 ? number != ours : !saved) && !account.numbers.empty();
        if (!place || isSecond)
            return hearOfUnwanted(own, items, record.isDeleted(), number, place ? std::nullopt : saved);
        if (!saved && own.version > account.answered) {
            if (!items.empty())
                saved = forgottenVersion(place, items);
            else if (record.isDeleted() && std::ranges::count(account.deletions, own.version) > 0)
                saved.emplace();
        }
        if (!saved || isTakenFromOthers(place.row().id))
            return;

        RFRow& row = place.row();
        if (row.isNew() || !saved->exists())
            noteNumber(own, record.isDeleted(), saved->exists() ? number : ours);
        const bool isUnwanted = place.buffer == &m_table.deleted;
        if (isUnwanted && !saved->exists() && account.requested <= std::max(own.version, account.answered))
            return leave(place, own);
        noteAnswer(own);
        takeFilledIn(place, items, *saved);
        place.buffer->setOriginals(place.index, *saved);
        if (row.changes == own.version && saved->exists())
            row.flags.set(RFRowFlag::modified, false);
    }

    // Of a report that was closed meanwhile, say. What was changed here stays changed, and the rest was as it is.
    RFRowVersion forgottenVersion(const Place& place, const std::vector<RFItemRecord>& items) const {
        RFRowVersion version{.values = std::vector<RFValue>(items.size())};
        for (size_t column = 1; column < items.size(); column++) {
            const RFValueView now = place.buffer->item(place.index, int(column));
            const bool isChanged = place.row().hasOriginal(int(column)) || (place.row().isNew() && !now.isNull());
            version.values[column] = isChanged ? items[column].value : RFValue(now);
        }
        return version;
    }

    // Nobody else saves those, whatever is said.
    bool isTakenFromOthers(int32_t id) const { return m_ledger.account(id).isForOthers(); }

    // Late answers may still speak of it.
    void leave(const Place& place, const Label& own) {
        noteAnswer(own);
        m_ledger.openAccount(own.number).isGone = true;
        m_moves.push_back({place, nullptr});
        m_places[own.number] = {};
    }

    // A new row went in full states, and was inserted although it was deleted here meanwhile; or several states were
    // saved, each by a copy that knew nothing of the others. What nobody wants is to be deleted in the database.
    void hearOfUnwanted(const Label& own, const std::vector<RFItemRecord>& items, bool isDeleted, size_t number,
                        std::optional<RFRowVersion> saved) {
        const RFRowAccount& account = m_ledger.account(own.number);
        if (!(saved && saved->exists()) && !account.hasTwin(number, own.version))
            return;
        if (!saved) {
            saved.emplace();
            for (const RFItemRecord& item : items)
                saved->values.push_back(item.value);
        }
        // Who takes the deletion back finds the row as it was then.
        const auto later = account.unanswered.upper_bound(own.version);
        const RFRowVersion last = later != account.unanswered.end() && account.unanswered.rbegin()->second.exists()
                                      ? account.unanswered.rbegin()->second
                                      : *saved;
        RFRow& row = m_table.deleted.NewRow();
        const Place place = {&m_table.deleted, m_table.deleted.rowCount() - 1};
        for (int column = 1; column < m_table.count(); column++)
            if (!rfIsBlob(m_rows.columns()[size_t(column)]))
                place.buffer->SetItem(place.index, column, last.values[size_t(column)]);
        takeFilledIn(place, items, *saved);
        m_rows.beginChange(row);
        row.flags = RFRowFlag::excluded;
        place.buffer->setOriginals(place.index, *saved);
        m_places[row.id] = place;
        if (!m_places.find(own.number))
            noteAnswer(own);
        noteNumber(own, isDeleted, number);
    }
    void noteNumber(const Label& own, bool isDeleted, size_t number) {
        if (number != 0)
            m_ledger.openAccount(own.number).numbers.emplace(number, own.version - isDeleted);
    }
    void noteAnswer(const Label& own) {
        if (!m_ledger.hasAccount(own.number))
            return;
        RFRowAccount& account = m_ledger.openAccount(own.number);
        account.answered = std::max(account.answered, own.version);
        account.unanswered.erase(account.unanswered.begin(), account.unanswered.upper_bound(own.version));
        account.earlier = {};
    }

    // An answer may bring what the database made of the row. What was changed since stays.
    void takeFilledIn(const Place& place, const std::vector<RFItemRecord>& items, RFRowVersion& saved) const {
        for (size_t column = 1; saved.exists() && column < items.size(); column++) {
            if (!rfTravels(m_rows.columns()[column]))
                continue;
            RFValue& known = saved.values[column];
            const RFValueView now = place.buffer->item(place.index, int(column));
            const bool isNumber = isNumbered(int(column)) && now.isNull(); // it was to get another one
            if (isNumber || rfIsSameValue(now, known))
                place.buffer->SetItem(place.index, int(column), items[column].value);
            known = items[column].value;
        }
    }

    // It could not save the row, and changed it. That replaces what was done here meanwhile, but only once.
    void takeEdited(const Label& own, const RFRowRecord& record) {
        const Place place = m_places.find(own.number);
        RFRowAccount& account = m_ledger.openAccount(own.number);
        if (!place || own.version <= std::max(account.answered, account.replaced))
            return;
        account.replaced = own.version;
        m_rows.beginChange(place.row());
        const bool isNew = place.row().isNew();
        for (int column = 1; column < int(record.items.size()); column++) {
            const RFItemRecord& item = record.items[size_t(column)];
            if (!rfTravels(m_rows.columns()[size_t(column)]))
                continue;
            if (isNew)
                putNewItem(place, column, item);
            else
                putItem(place, column, item.value, place.buffer->item(place.index, column, true));
        }
        finishRow(place, record, isNew);
    }

    // Rows that are saved are the sender's affair. But what is deleted in the database need not be deleted here.
    void hearOfOthers(const RFRowRecord& record) {
        if (!record.isDeleted() || record.notes.key.empty())
            return;
        for (int index = 0; index < m_table.deleted.rowCount(); index++) {
            const Place place = {&m_table.deleted, index};
            if (m_ledger.account(place.row().id).origin || rfKeyDigest(keyOf(place)) != record.notes.key)
                continue;
            m_moves.push_back({place, nullptr});
            m_places[place.row().id] = {};
        }
    }
    std::vector<RFValue> keyOf(const Place& place) const {
        std::vector<RFValue> key;
        for (const int column : m_identity.keys)
            key.emplace_back(place.buffer->item(place.index, column, true));
        return key;
    }

    // What the sender wants the row to be in the database.
    void take(const RFRowRecord& record) {
        const Label label = labelOf(record);
        Place place = findTaken(label);
        if (place && isTaken(place, label))
            return;
        const std::optional<Receipt> receipt = findReceipt(label);
        const bool isStored = receipt && !receipt->isDeletion;
        if (receipt && (isSaved(label, record, *receipt) || (receipt->isDeletion && record.isDeleted())))
            return tellAgain(label, record, *receipt, place);
        if (place && !place.row().isNew() && !record.isNew() && !knowsKeyOf(place, record))
            place = {};
        if (!place && isStored)
            place = findStored(keyIn(*receipt));
        if (!place && !record.isNew() && !receipt)
            place = findStored(record);
        if (!place && record.isNew() && !receipt) {
            place = findDouble(record);
            if (place && hasNumbers()) // which nobody else would have given
                return refuse(record, u"A new row may be saved already, for the table has one like it");
        }
        const bool isNew = !isStored && !place && (record.isNew() || receipt);
        if (!place && !isNew && m_knownRows.areRetrieved()) {
            if (record.isDeleted() && (isStored || record.notes.wasSent)) // it was done before, or by somebody else
                return m_receipts.keep(m_database, label, {label.version, true, keyOf(record)});
            return refuse(record);
        }
        const bool isMade = !place;
        if (isMade)
            place = makeRow();
        if (isMade && isStored)
            putKey(place, *receipt);
        write(place, label, record, isMade ? isNew : place.row().isNew(), isMade && !isStored);
        if (isMade && receipt && receipt->isDeletion) // it is back, and will be another row of the database
            place.buffer->setOriginals(place.index, {});
    }

    // The sender's row, as it was taken before.
    Place findTaken(const Label& label) {
        for (const Label& name : namesOf(label)) {
            if (const auto taken = m_taken.find({name.copy, name.number}); taken != m_taken.end())
                return m_places.find(taken->second);
            if (const std::optional<int32_t> number = m_ledger.ownNumber(name); number && !m_isUnnamed)
                return m_places.find(*number); // this copy began with a state of the sender
        }
        return {};
    }
    bool isTaken(const Place& place, const Label& label) {
        const std::optional<RFRowOrigin>& origin = m_ledger.account(place.row().id).origin;
        if (!origin || origin->label.copy != label.copy || origin->label.number != label.number)
            return false;
        const bool isAsItCame = origin->label.version == label.version && origin->changes == place.row().changes;
        if (!isAsItCame && origin->label.version <= label.version)
            return false;
        m_named.insert(place.row().id);
        return true;
    }

    std::optional<Receipt> findReceipt(const Label& label) const {
        for (const Label& name : namesOf(label))
            if (const std::optional<Receipt> receipt = m_receipts.find(m_database, name))
                return receipt;
        return std::nullopt;
    }
    bool isSaved(const Label& label, const RFRowRecord& record, const Receipt& receipt) const {
        const bool isOfSender = m_receipts.find(m_database, label) || !record.notes.isEdited;
        return isOfSender && label.version <= receipt.version;
    }
    // The answer got lost.
    void tellAgain(const Label& label, const RFRowRecord& record, const Receipt& receipt, Place place) {
        m_receipts.keep(m_database, label, {label.version, receipt.isDeletion, receipt.key});
        if (receipt.isDeletion)
            return;
        if (!place)
            place = findStored(keyIn(receipt));
        if (!place && m_knownRows.areRetrieved())
            return refuse(record);
        if (!place) {
            place = makeRow();
            write(place, label, record, false, true);
            putKey(place, receipt);
            place.buffer->settleRow(place.index);
        }
        RFRow& row = place.row();
        if (row.isUnsaved()) // by now for somebody else
            return;
        row.flags.set(RFRowFlag::written);
        m_ledger.note(row, RFRowStanding::taken);
        m_ledger.noteOrigin(row, label, Way::retrieved);
        m_named.insert(row.id);
    }

    RFKnownRows::StoredValues keyIn(const Receipt& receipt) const {
        return [&](int column) {
            const auto at = std::ranges::find(m_identity.keys, column) - m_identity.keys.begin();
            return size_t(at) < receipt.key.size() ? receipt.key[size_t(at)].view() : RFValueView();
        };
    }
    void putKey(const Place& place, const Receipt& receipt) const {
        for (size_t index = 0; index < receipt.key.size(); index++)
            place.buffer->SetItem(place.index, m_identity.keys[index], receipt.key[index]);
    }

    static RFKnownRows::StoredValues storedIn(const RFRowRecord& record) {
        return [&](int column) { return record.items[size_t(column)].stored().view(); };
    }
    // The row that was retrieved here under the key that the sender knows, or had given it before.
    Place findStored(const RFRowRecord& record) {
        if (const Place near = m_places.find(record.id); near && isRetrieved(near) && hasKey(near, storedIn(record)))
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
    Place findStored(const RFKnownRows::StoredValues& valueOf) {
        if (m_byKey.empty())
            for (RFDataBuffer* buffer : m_table.buffers())
                for (int index = 0; index < buffer->rowCount(); index++)
                    if (const Place place = {buffer, index}; isRetrieved(place))
                        m_byKey[RFKnownRows::keyOf(m_table, place.stored())] = place;
        const auto found = m_byKey.find(RFKnownRows::keyOf(m_table, valueOf));
        return found == m_byKey.end() ? Place() : found->second;
    }
    // A new row that was sent before, to a process that has ended since: nobody has a receipt for it.
    Place findDouble(const RFRowRecord& record) {
        if (!record.notes.wasSent || m_sender.savedBy == RFReceipts::process() || !m_knownRows.areRetrieved())
            return {};
        for (RFDataBuffer* buffer : m_table.buffers())
            for (int index = 0; index < buffer->rowCount(); index++)
                if (const Place place = {buffer, index}; isRetrieved(place) && looksLike(place, record))
                    return place;
        return {};
    }
    bool looksLike(const Place& place, const RFRowRecord& record) const {
        for (int column = 1; column < int(record.items.size()); column++) {
            const RFItemRecord& item = record.items[size_t(column)];
            const bool isFilledIn = isNumbered(column) || (item.value.isNull() && !item.original);
            if (rfTravels(m_rows.columns()[size_t(column)]) && !isFilledIn &&
                !isKnownToSender(record, column, place.buffer->item(place.index, column, true)))
                return false;
        }
        return true;
    }
    bool hasNumbers() const {
        return std::ranges::any_of(m_identity.keys, [&](int column) { return isNumbered(column); });
    }
    std::vector<RFValue> keyOf(const RFRowRecord& record) const {
        std::vector<RFValue> key;
        for (const int column : m_identity.keys)
            key.push_back(record.items[size_t(column)].stored());
        return key;
    }
    bool isRetrieved(const Place& place) const { return !place.row().isNew() && !m_knownRows.isClaimed(place.row()); }
    bool hasKey(const Place& place, const RFKnownRows::StoredValues& valueOf) const {
        return RFKnownRows::keyOf(m_table, place.stored()) == RFKnownRows::keyOf(m_table, valueOf);
    }
    // Nobody may give a row the key of another one by saying that it has that already.
    bool knowsKeyOf(const Place& place, const RFRowRecord& record) const {
        return std::ranges::all_of(m_identity.keys, [&](int column) {
            return isKnownToSender(record, column, place.buffer->item(place.index, column, true));
        });
    }
    // The value may be what the sender retrieved, or sent since then.
    static bool isKnownToSender(const RFRowRecord& record, int column, const RFValueView& value) {
        return rfIsSameValue(record.items[size_t(column)].stored(), value) ||
               std::ranges::any_of(record.notes.earlier.values, [&](const auto& earlier) {
                   return earlier.first == column && rfIsSameValue(earlier.second, value);
               });
    }

    // What a new row was inserted with, when there is no original value yet.
    static const RFValue& lastSent(const RFRowRecord& record, int column) {
        if (record.isNew())
            for (const auto& [earlier, value] : std::views::reverse(record.notes.earlier.values))
                if (earlier == column)
                    return value;
        return record.items[size_t(column)].stored();
    }

    Place makeRow() {
        const RFRow& row = m_target->NewRow();
        return m_places[row.id] = {m_target, m_target->rowCount() - 1};
    }

    // The row becomes what the sender has. Where the sender has not heard yet what was saved, it counts as stored all
    // the same; otherwise what the sender retrieved does, and the database finds out whether somebody else has changed
    // it.
    void write(const Place& place, const Label& label, const RFRowRecord& record, bool isNew, bool isMade) {
        RFRow& row = place.row();
        const std::optional<RFRowOrigin> origin = m_ledger.account(row.id).origin;
        const bool isSavedHere =
            origin && origin->label.copy == label.copy && origin->way == Way::taken && !row.isUnsaved();
        m_rows.beginChange(row);
        for (int column = 1; column < int(record.items.size()); column++) {
            const RFItemRecord& item = record.items[size_t(column)];
            if (item.blob)
                mergeBlob(row.item(column), column, record, isNew);
            if (!rfTravels(m_rows.columns()[size_t(column)]))
                continue;
            const RFValue ours = place.buffer->item(place.index, column, true);
            if (isNew || isMade) {
                putNewItem(place, column, item);
                continue;
            }
            // What nobody touched in a new row the database has filled in.
            const bool isFilledIn = item.value.isNull() && (isNumbered(column) || (record.isNew() && !item.original));
            const bool isStored =
                isSavedHere || isFilledIn || isKnownToSender(record, column, ours) || rfIsSameValue(item.value, ours);
            const RFValue stored = isStored ? ours : lastSent(record, column);
            putItem(place, column, isFilledIn ? stored : item.value, stored);
        }
        finishRow(place, record, isNew);
        if (isNew)
            place.buffer->leaveNullsToDatabase(place.index);
        m_ledger.note(row, RFRowStanding::taken);
        m_ledger.noteOrigin(row, label, Way::taken);
        m_taken[{label.copy, label.number}] = row.id;
        m_named.insert(row.id);
    }
    void putNewItem(const Place& place, int column, const RFItemRecord& item) const {
        if (isNumbered(column) && item.value.isNull()) // a transaction that is not over may have given it one
            return;
        place.buffer->SetItem(place.index, column, item.value);
        if (item.original)
            m_rows.setOriginal(place.row(), column, *item.original);
        else
            place.buffer->dropOriginal(place.index, column);
    }
    void putItem(const Place& place, int column, const RFValue& value, const RFValue& stored) const {
        place.buffer->SetItem(place.index, column, value);
        if (rfIsSameValue(value, stored))
            place.buffer->dropOriginal(place.index, column);
        else
            m_rows.setOriginal(place.row(), column, stored);
    }
    void finishRow(const Place& place, const RFRowRecord& record, bool isNew) {
        RFRow& row = place.row();
        row.flags = record.flags;
        row.flags.set(RFRowFlag::isNew, isNew);
        if (record.isNew() && !isNew)
            row.flags.set(RFRowFlag::modified);
        row.flags.set(RFRowFlag::keyChanged, !isNew && std::ranges::any_of(m_identity.keys, [&](int column) {
                          return row.hasOriginal(column);
                      }));
        if (place.buffer != m_target)
            m_moves.push_back({place, m_target});
    }

    void mergeBlob(RFItem& item, int column, const RFRowRecord& record, bool isNew) const {
        const std::string& bytes = *record.items[size_t(column)].blob;
        const RFBlobCell* const known = rfBlobCell(item);
        const auto told = record.notes.changedBlobs.find(column);
        const bool isTold = told != record.notes.changedBlobs.end();
        if (isTold && !told->second && !isNew)
            return; // it only came along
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
        if (record.isNew())
            cell.expected.push_back(rfBlobDigest("")); // where the row was inserted without it
    }
    bool isNumbered(int column) const { return m_table.columns[size_t(column)].flags.has(RFColumnFlag::identity); }
    size_t numbersOf(const RFKnownRows::StoredValues& valueOf) const {
        return rfRowDigest(m_table, RFDigestOf::numbers, valueOf);
    }

    void refuse(const RFRowRecord& record,
                const std::u16string& why = u"The changes name a row that this report has not retrieved") {
        std::u16string name; // what it shows first, as people know it
        for (const RFItemRecord& item : record.items)
            if (name.empty() && !item.stored().isNull())
                name = u": " + item.stored().view().asText();
        if (!m_isAnyRefused)
            ShrNoteReason(why + name + u".");
        m_isAnyRefused = true;
    }

    // Rows of the sender that it does not name any more.
    void undoGivenUp() {
        std::set<uint64_t> names = {m_sender.name};
        for (const RFFormerCopy& former : m_sender.formerCopies)
            names.insert(former.copy);
        for (const auto& [name, id] : m_taken) {
            const Place place = m_places.find(id);
            if (!names.contains(name.first) || m_named.contains(id) || !place || !isTakenFromOthers(id) ||
                m_rows.written.has(id))
                continue;
            RFRow& row = place.row();
            m_ledger.openAccount(id).origin.reset();
            if (row.isNew()) {
                m_moves.push_back({place, nullptr});
                continue;
            }
            if (row.isUnsaved())
                place.buffer->restoreRow(place.index);
            row.flags = {};
            if (place.buffer == &m_table.deleted)
                m_moves.push_back({place, &m_table.primary});
        }
    }

    void finish() {
        for (RFDataBuffer* buffer : m_table.buffers()) {
            std::vector<RFRow*> leaving;
            std::vector<bool> isTaken(size_t(buffer->rowCount()));
            for (const auto& [place, target] : m_moves) {
                if (place.buffer != buffer || isTaken[size_t(place.index)])
                    continue;
                isTaken[size_t(place.index)] = true;
                if (target)
                    target->AppendRow(&place.row());
                else
                    leaving.push_back(&place.row());
            }
            buffer->forgetRows(isTaken);
            std::ranges::for_each(leaving, [&](RFRow* row) { m_rows.destroyRow(row); });
        }
    }

    RFColumnTable& m_table;
    const RFChangeMessage& m_message;
    RFChangeSender m_sender;
    bool m_isUnnamed = false;
    RFRowStore& m_rows;
    RFRowLedger& m_ledger;
    RFReceipts& m_receipts = RFReceipts::ofProcess();
    const std::u16string m_database;
    RFKnownRows& m_knownRows = m_table.instance.states.of<RFKnownRows>();
    const RFRowIdentity m_identity{m_table};
    RFDataBuffer* m_target = nullptr;
    Places m_places;
    std::map<std::pair<uint64_t, int32_t>, int32_t> m_taken; // ids of rows that came from others, by their names there
    std::unordered_map<size_t, Place> m_byKey;
    std::unordered_set<int32_t> m_named; // taken rows that the message still names
    std::vector<Move> m_moves;
    bool m_isAnyRefused = false;
};

} // namespace

void rfWriteSender(RF_MI_DATA_BLOB& stream, RFRowStore& rows) {
    const std::vector<RFFormerCopy>& former = rows.ledger.formerCopies();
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

bool rfTableTakeChanges(RFColumnTable& table, const RFChangeMessage& message) {
    return ChangeMerger(table, message).run();
}
