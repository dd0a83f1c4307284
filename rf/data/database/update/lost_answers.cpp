#include "rf/data/database/update/lost_answers.h"

#include "rf/data/database/update/blobs.h"
#include "rf/engine/rows/changes/known_rows.h"
#include "rf/engine/rows/changes/ledger.h"
#include "rf/engine/rows/changes/receipts.h"
#include "rf/engine/rows/changes/row_record.h"

#include <algorithm>
#include <ranges>
#include <set>

namespace {

class LostAnswers {
public:
    LostAnswers(RFUpdateWork& work, bool asksAll)
        : m_work(work), m_rows(work.columns.rows()), m_ledger(m_rows.ledger),
          m_place(RFReceipts::placeOf(work.columns)),
          m_hasRetrieved(work.report.instance.states.of<RFKnownRows>().areRetrieved()), m_asksAll(asksAll) {}

    RFUpdateFailure learnAll() {
        // All rows are checked even after a failure, so that the next update does not stop at the next one.
        RFUpdateFailure first;
        for (RFDataBuffer* buffer : m_work.columns.buffers())
            for (int index = 0; index < buffer->rowCount(); index++)
                if (RFUpdateFailure failure = learn({*buffer, index}); failure && !first)
                    first = failure->at({*buffer, index});
        if (first)
            return first;
        std::vector<int32_t> deleted;
        for (const auto& [id, account] : m_ledger.accounts())
            if (account.isToDelete())
                deleted.push_back(id);
        for (const int32_t id : deleted)
            deleteInserted(id);
        return std::nullopt;
    }

private:
    using Way = RFRowOrigin::Way;
    using Receipt = RFReceipts::Receipt;

    RFUpdateFailure learn(const RFUpdatedRow& updated) {
        const RFRow& row = updated.row();
        const RFRowAccount& account = m_ledger.account(row.id);
        if (m_ledger.isRefused(row))
            return RFUpdateError::conflict(RFMessage::rowChangedBeforeUpdate);
        const bool mayBeDue = row.isUnsaved() || account.awaitsAnswer();
        if (!account.origin || !mayBeDue || m_rows.written.has(row.id))
            return std::nullopt;
        const RFRowLabel& label = account.origin->label;
        const std::optional<Receipt> receipt = m_receipts.find(m_place, {account.origin->firstCopy, label.number});
        if (receipt && receipt->isDeletion)
            return row.flags.has(RFRowFlag::excluded) ? passOver(updated) : comeBack(updated), std::nullopt;
        if (row.isNew() && !(receipt && receipt->isNew))
            return learnOfNew(updated);
        // Another report of this process has inserted the row.
        const bool wasTakenBefore = row.isNew() && account.isForOthers();
        if (receipt && receipt->isNew && (row.isNew() || !knowsNumberOf(updated, *receipt)))
            becomeStored(updated, receipt->written);
        if (wasTakenBefore && isGone(updated))
            return comeBack(updated), std::nullopt;
        if (receipt && receipt->has(label) && account.origin->changes == row.changes) {
            m_work.alreadyThere.insert(row.id);
            return std::nullopt;
        }
        const auto isNews = [&](int column) { // the sender may not know that this value was written
            return row.hasOriginal(column) && !rfIsSameValue(updated.before(column), receipt->written[size_t(column)]);
        };
        bool isAnyNews = false;
        for (int column = 1; receipt && column < int(receipt->written.size()); column++)
            isAnyNews |= receipt->written[size_t(column)].type() != RFValueType::none && isNews(column);
        if (account.mayBeSaved || isAnyNews || m_asksAll)
            learnOfStored(updated, receipt);
        return std::nullopt;
    }

    bool isGone(const RFUpdatedRow& row) {
        const std::vector<int>& keys = m_work.builder.identity.keys;
        return m_work.findNow(row, RFValueVersion::original, keys).status == ShrDbOutcome::kNoRow;
    }

    void learnOfStored(const RFUpdatedRow& row, const std::optional<Receipt>& receipt) {
        const RFRowAccount& account = m_ledger.account(row.row().id);
        const bool isDeletion = row.row().flags.has(RFRowFlag::excluded);
        if ((isDeletion || !account.deletions.empty() || m_work.builder.hasOtherKey(row)) && isGone(row)) {
            if (isDeletion) // the row was already deleted, by an earlier save or somebody else
                return passOver(row);
            if (!account.deletions.empty()) // the sender had asked for the deletion, and has undone it since
                return comeBack(row);
            // This process has saved the row under its new key, and the sender has not heard that.
            for (const int key : m_work.builder.identity.keys)
                if (receipt && !receipt->written.empty() && receipt->written[size_t(key)].type() != RFValueType::none)
                    m_rows.setOriginal(row.row(), key, receipt->written[size_t(key)]);
        }
        RFEarlierItems earlier = account.earlier;
        const bool isFromSender = receipt && !receipt->isNewerThan(account.origin->label);
        for (int column = 1; isFromSender && column < int(receipt->written.size()); column++)
            if (receipt->written[size_t(column)].type() != RFValueType::none && row.row().hasOriginal(column))
                earlier.values.emplace_back(column, receipt->written[size_t(column)]);
        learnValues(row, earlier);
    }

    // The row was deleted in the database and is inserted again.
    void comeBack(const RFUpdatedRow& row) {
        row.buffer.setOriginals(row.index, {});
        m_ledger.openAccount(row.row().id).origin->isNew = true;
    }
    bool knowsNumberOf(const RFUpdatedRow& row, const Receipt& receipt) const {
        for (int column = 1; column < m_work.columns.count(); column++)
            if (isNumbered(column) && !rfIsSameValue(row.before(column), receipt.written[size_t(column)]))
                return false;
        return true;
    }
    void passOver(const RFUpdatedRow& deleted) {
        m_ledger.passOverDeletion(deleted.row());
        m_work.alreadyThere.insert(deleted.row().id);
    }

    // The sender takes the row for new, but the database has it. It counts as retrieved with the stored values. Items
    // that the sender left empty take the stored value.
    void becomeStored(const RFUpdatedRow& updated, const std::vector<RFValue>& written) {
        const RFRow& row = updated.row();
        for (int column = 1; column < m_work.columns.count(); column++) {
            const bool isGiven = !isNumbered(column) && (!updated.now(column).isNull() || rfIsEmptied(row, column));
            if (!isGiven && rfTravels(m_rows.columns()[size_t(column)]))
                updated.buffer.SetItem(updated.index, column, written[size_t(column)]);
        }
        updated.buffer.setOriginals(updated.index, {.values = written});
    }

    // The sender has deleted a new row that was already inserted here, so it must be deleted in the database.
    void deleteInserted(int32_t id) {
        const RFRowLabel label = {m_ledger.lastSender, id, 0};
        const uint64_t firstCopy = rfFirstCopyOf(label, m_ledger.formerCopies());
        const std::optional<Receipt> inserted = m_receipts.find(m_place, {firstCopy, id});
        if (!inserted || !inserted->isNew)
            return;
        RFDataBuffer& deleted = m_work.columns.deleted;
        RFRow& row = deleted.NewRow();
        for (int column = 1; column < m_work.columns.count(); column++)
            if (rfTravels(m_rows.columns()[size_t(column)]))
                deleted.SetItem(deleted.rowCount() - 1, column, inserted->written[size_t(column)]);
        row.flags = RFRowFlag::excluded;
        m_ledger.noteOrigin(row, {.label = label, .firstCopy = firstCopy, .isNew = true});
        m_ledger.openAccount(id).mayBeSaved = false; // it needs to be deleted only once
    }

    RFUpdateFailure learnOfNew(const RFUpdatedRow& row) {
        const RFRowAccount& account = m_ledger.account(row.row().id);
        const RFRowLabel first = {account.origin->firstCopy, account.origin->label.number};
        const bool isDeletion = row.row().flags.has(RFRowFlag::excluded);
        // True when only this process would have saved the row. As there is no receipt, it is not saved, unless by a
        // process that has ended.
        const bool isOfThisProcess = !account.isForOthers() && m_ledger.savedBy == RFReceipts::process() &&
                                     !m_receipts.isInsertedElsewhere(m_place, first);
        if (isDeletion && isOfThisProcess)
            passOver(row);
        if (isDeletion || !account.mayBeSaved)
            return std::nullopt;
        const std::vector<int>& keys = m_work.builder.identity.keys;
        if (std::ranges::none_of(keys, [&](int key) { return isNumbered(key) || row.now(key).isNull(); })) {
            // A report that has retrieved would know the row. Without this check, a sender could change any row of the
            // table by calling it new.
            const bool mayBeAny = account.isForOthers() ? !m_hasRetrieved : account.mayBeAny;
            if (const auto found = mayBeAny ? findByKey(row, account.earlier) : std::nullopt) {
                becomeStored(row, *found);
                learnOfStored(row, std::nullopt);
            }
            return std::nullopt;
        }
        // A row with the same values may be another one that a user has typed twice. So the table is not searched when
        // it is unlikely that the row was saved, and otherwise only rows with a higher number count, if there are
        // numbers.
        const bool isNumberless = account.newestNumber.empty();
        const bool isUnlikely = isOfThisProcess ? account.isUnseen || isNumberless : account.isUnseen && isNumberless;
        if (isUnlikely || !hasDouble(row, account.earlier, account.newestNumber))
            return std::nullopt;
        constexpr std::u16string_view kWhy = u"The new row may be saved already, for the table has one like it.";
        if (account.origin->way == Way::posted) { // the user of the web page reads the message and decides
            m_ledger.openAccount(row.row().id).mayBeSaved = false;
            return RFUpdateError::refused(std::u16string(kWhy) + u" Save again if it is another one.");
        }
        m_ledger.refuse(account.origin->label, {});
        return RFUpdateError::refused(std::u16string(kWhy));
    }

    // All values that the sender has given the item so far. Empty when one of them was null, since the database may
    // have filled in a default.
    std::vector<RFValueView> givenTo(const RFUpdatedRow& row, int column, const RFEarlierItems& earlier) const {
        std::vector<RFValueView> given = {row.now(column)};
        for (const auto& [each, value] : earlier.values)
            if (each == column)
                given.push_back(value);
        return std::ranges::any_of(given, &RFValueView::isNull) ? std::vector<RFValueView>() : given;
    }

    // The stored row with the same key. Nothing when its other values show that it is a different row.
    std::optional<std::vector<RFValue>> findByKey(const RFUpdatedRow& row, const RFEarlierItems& earlier) {
        std::vector<int> columns;
        for (int column = 1; column < m_work.columns.count(); column++)
            if (isWritten(column))
                columns.push_back(column);
        const auto found = m_work.findNow(row, RFValueVersion::current, columns);
        if (!found.isAlone)
            return std::nullopt;
        std::vector<RFValue> values;
        for (int column = 0; column < m_work.columns.count(); column++)
            values.emplace_back(column > 0 ? row.now(column) : RFValueView());
        for (size_t i = 0; i < columns.size(); i++) {
            const std::vector<RFValueView> given = givenTo(row, columns[i], earlier);
            const auto isFound = [&](const RFValueView& value) {
                return m_work.stored.isSame(columns[i], found.values[i], value);
            };
            if (!given.empty() && std::ranges::none_of(given, isFound))
                return std::nullopt;
            values[size_t(columns[i])] = found.values[i];
        }
        return values;
    }

    // Whether the table has a row with the values of the new one that the sender does not know.
    bool hasDouble(const RFUpdatedRow& row, const RFEarlierItems& earlier, const std::string& newestNumber) {
        const std::vector<int>& keys = m_work.builder.identity.keys;
        std::u16string sql = u"SELECT " + m_work.builder.fields(keys) + u" FROM " + m_work.stored.table;
        std::vector<ShrDbBind> values;
        std::u16string_view joint = u" WHERE ";
        for (int column = 1; column < m_work.columns.count(); column++) {
            const std::vector<RFValueView> given = givenTo(row, column, earlier);
            if (!isWritten(column) || isNumbered(column) || given.empty())
                continue;
            sql.append(std::exchange(joint, u" AND ")).append(u"(");
            for (const RFValueView& value : given) {
                sql += &value == &given.front() ? u"" : u" OR ";
                if (!m_work.stored.appendCondition(sql, column, value, RFStoredColumns::Match::exact, &values))
                    return false;
            }
            sql += u")";
        }
        for (int column = 1; column < m_work.columns.count() && !newestNumber.empty(); column++)
            if (isNumbered(column)) // the number has nothing but digits
                sql.append(u" AND ")
                    .append(m_work.builder.fields({column}))
                    .append(u" > ")
                    .append(ShrFromUtf8(newestNumber));
        ShrDbStatement* const statement = values.empty() ? nullptr : m_work.runner.prepare(sql);
        if (!statement)
            return false;
        const std::vector<ShrDbWanted> wanted = rfWantedFor(m_work.columns, keys);
        statement->fetchAs(wanted);
        bool isFound = false;
        for (bool isRead = statement->execute(values); isRead && !isFound && statement->fetch();)
            isFound = !isKnown({statement->row().begin(), statement->row().end()});
        statement->closeCursor();
        return isFound;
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
    void learnValues(const RFUpdatedRow& row, const RFEarlierItems& earlier) {
        const std::vector<int>& keys = m_work.builder.identity.keys;
        const bool isDeletion = row.row().flags.has(RFRowFlag::excluded);
        std::vector<int> columns;
        for (int column = 1; column < m_work.columns.count(); column++)
            if (isWritten(column) && std::ranges::count(keys, column) == 0 &&
                (row.row().hasOriginal(column) || !sentIn(column, earlier).empty()))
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
            const bool isThere = isFound(row.now(column));
            const bool wasSent = std::ranges::any_of(sentIn(column, earlier), isFound);
            isDone &= isThere || !(row.row().hasOriginal(column) || wasSent);
            if (!isFound(row.before(column)) && (wasSent || isThere))
                known.emplace_back(column, found.values[i]);
        }
        if (isDone && areBlobsThere(row)) {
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
    static std::vector<RFValueView> sentIn(int column, const RFEarlierItems& earlier) {
        std::vector<RFValueView> values;
        for (const auto& [each, value] : earlier.values)
            if (each == column)
                values.push_back(value);
        return values;
    }
    bool areBlobsThere(const RFUpdatedRow& row) {
        std::map<int, RFKeptBytes> found;
        for (int column = 1; column < m_work.columns.count(); column++) {
            const bool isBlob = m_work.columns.columns[size_t(column)].isBlob();
            const RFBlobCell* const cell = isBlob ? rfBlobCell(row.row().item(column)) : nullptr;
            if (!cell || !cell->isChanged)
                continue;
            if (found.empty())
                found = RFBlobStatements(m_work.report, m_work.transaction).ReadBlobs(row.buffer, row.index);
            if (!found.contains(column) || found[column].read() != cell->content.read())
                return false;
        }
        return true;
    }

    RFUpdateWork& m_work;
    RFRowStore& m_rows;
    RFRowLedger& m_ledger;
    const RFReceipts& m_receipts = RFReceipts::ofProcess();
    const std::u16string m_place;
    const bool m_hasRetrieved, m_asksAll;
    std::set<std::string> m_known; // digests of the keys that the state has
};

} // namespace

RFUpdateFailure rfLearnWhatIsSaved(RFUpdateWork& work, bool asksAll) {
    return work.columns.rows().ledger.accounts().empty() ? std::nullopt : LostAnswers(work, asksAll).learnAll();
}
