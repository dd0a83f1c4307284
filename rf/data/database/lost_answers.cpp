/*
 * Finds out, before the rows of a state are written, which of their changes an earlier save has
 * already brought into the database although its answer got lost. learnAll hands the rows of the
 * buffers to learn, which looks for a receipt first and then turns to the database for what is
 * still open. What is learnt goes into the rows themselves, as original values and flags, and into
 * the ledger that the methods share. Inserted rows that their sender has deleted since are added
 * to the deleted buffer at the end, provided that no row was refused.
 */
#include "rf/data/database/lost_answers.h"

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
    explicit LostAnswers(RFUpdateWork& work)
        : m_work(work), m_rows(work.columns.rows()), m_ledger(m_rows.ledger),
          m_place(RFReceipts::placeOf(work.columns)),
          m_hasRetrieved(work.rowframe.instance.states.of<RFKnownRows>().areRetrieved()) {}

    RFUpdateFailure learnAll() {
        RFUpdateFailure first; // all are looked at: what is refused now holds up the others only once
        for (RFDataBuffer* buffer : m_work.columns.buffers())
            for (int index = 0; index < buffer->rowCount(); index++)
                if (RFUpdateFailure failure = learn({*buffer, index}); failure && !first)
                    first = failure->at({*buffer, index});
        // With a refusal the work ends here, before deleteInserted has added anything to the
        // deleted buffer.
        if (first)
            return first;
        // The ids are gathered first because deleteInserted notes an origin and opens accounts in
        // the same ledger, whose accounts are being walked here.
        std::vector<int32_t> deleted;
        for (const auto& [id, account] : m_ledger.accounts())
            if (account.isToDelete())
                deleted.push_back(id);
        // Without a receipt nothing shows that the row was inserted, and the receipt of a deletion
        // shows that it is gone already. Neither case needs another deletion.
        for (const int32_t id : deleted)
            if (const std::optional<Receipt> receipt = findReceipt(id); receipt && !receipt->isDeletion)
                deleteInserted(id, *receipt);
        return std::nullopt;
    }

private:
    using Receipt = RFReceipts::Receipt;
    using Way = RFRowOrigin::Way;

    // The ledger is asked before the receipts, and the receipts before the database. The order
    // counts, for hear may settle the row or replace its originals, and the last condition looks
    // at the flags that it leaves.
    RFUpdateFailure learn(const RFUpdatedRow& row) {
        const RFRowAccount& account = m_ledger.account(row.row().id);
        if (m_ledger.isRefused(row.row()))
            return RFUpdateError::conflict(RFMessage::rowChangedBeforeUpdate);
        // A row without unsaved changes is still due while its account awaits an answer, as when a
        // value was sent and then changed back.
        const bool mayBeDue = row.row().isUnsaved() || account.awaitsAnswer();
        // The steps below dereference the origin, so a row without one has to leave here.
        if (!account.origin || !mayBeDue || m_rows.written.has(row.row().id))
            return std::nullopt;
        if (account.isForOthers() && !account.mayBeSaved)
            return std::nullopt;
        // A copy, so that the values added below do not become part of the account.
        RFEarlierItems earlier = account.earlier;
        if (const std::optional<Receipt> receipt = findReceipt(row.row())) {
            hear(row, *receipt);
            for (int column = 1; column < m_work.columns.count(); column++)
                if (rfTravels(m_rows.columns()[size_t(column)]))
                    earlier.values.emplace_back(column, receipt->value(column));
        } else if (row.row().isNew()) {
            return learnOfNew(row, account);
        } else if (row.row().flags.has(RFRowFlag::excluded) && isGone(row)) { // by an earlier state, or somebody else
            m_ledger.passOverDeletion(row.row());
            return std::nullopt;
        }
        // The current values of changed columns may have been sent as well, so they join the
        // values that the database is compared with.
        for (int column = 1; account.mayBeSaved && column < m_work.columns.count(); column++)
            if (row.row().hasOriginal(column))
                earlier.values.emplace_back(column, row.now(column));
        // Flags that are exactly `written` are what settle leaves for a saved row, and nothing is
        // open there. A new row has no original key that learnValues could select by.
        if (!row.row().isNew() && row.row().flags.word() != uint16_t(RFRowFlag::written))
            learnValues(row, earlier);
        return std::nullopt;
    }

    // Only a select that finds no row counts as proof. If no statement can be built or the outcome
    // is a different one, the deletion stays due.
    bool isGone(const RFUpdatedRow& row) {
        const std::vector<int>& keys = m_work.builder.identity.keys;
        const RFRowStatement select =
            m_work.builder.selectByKey(row, RFValueVersion::original, m_work.builder.fields(keys));
        return !select.sql.empty() && m_work.find(select, keys).status == ShrDbOutcome::kNoRow;
    }

    // Goes through the former copies from the last to the first and takes the first receipt it
    // meets. A copy is asked only about numbers it can have had: row 7 is not looked for in a copy
    // whose last number is 5.
    std::optional<Receipt> findReceipt(int32_t number) const {
        for (const RFFormerCopy& former : std::views::reverse(m_ledger.formerCopies()))
            if (number <= former.lastNumber)
                if (const auto receipt = RFReceipts::ofProcess().find(m_place, {former.copy, number}))
                    return receipt;
        return std::nullopt;
    }

    // The account must have an origin, which learn has checked. If the number of the row finds
    // nothing, new and deleted rows get a second try under the label of their origin.
    std::optional<Receipt> findReceipt(const RFRow& row) const {
        if (m_ledger.account(row.id).isForOthers()) // whoever took it has looked
            return std::nullopt;
        const std::optional<Receipt> receipt = findReceipt(row.id);
        if (receipt || !(row.isNew() || row.flags.has(RFRowFlag::excluded)))
            return receipt;
        return RFReceipts::ofProcess().findOfFile(m_place, m_ledger.account(row.id).origin->label, row.isNew());
    }

    // Tells apart whether the receipt covers the row as it stands, whether a deleted row is back,
    // and whether the row was changed again after the save. In the last case the edits stay, and
    // the receipt supplies the originals if the row was new or its key differs.
    void hear(const RFUpdatedRow& updated, const Receipt& receipt) {
        RFRow& row = updated.row();
        const RFRowOrigin origin = *m_ledger.account(row.id).origin;
        const bool isOfSender = !origin.isEdited || RFReceipts::ofProcess().find(m_place, origin.label);
        // The row must be unchanged since its origin, and the receipt must not be older than the
        // label. For a label of version 4, receipts of version 4 and 5 will do, and one of version
        // 3 will not.
        const bool isSaved = isOfSender && row.changes == origin.changes && origin.label.version <= receipt.version;
        if (row.flags.has(RFRowFlag::excluded) && (receipt.isDeletion || isSaved))
            return receipt.isDeletion ? m_ledger.passOverDeletion(row) : row.flags.set(RFRowFlag::isNew);
        if (receipt.isDeletion && !isSaved) // it is back, and will be another row of the database
            return updated.buffer.setOriginals(updated.index, {});
        if (isSaved)
            return settle(updated, receipt);
        const auto isOtherKey = [&](int key) { return !rfIsSameValue(updated.before(key), receipt.value(key)); };
        const std::vector<int>& keys = m_work.builder.identity.keys;
        // With the same key the row can still be selected by its originals, and learnValues then
        // asks the database about the other columns.
        if (!row.isNew() && std::ranges::none_of(keys, isOtherKey))
            return;
        for (int column = 1; column < m_work.columns.count(); column++) { // what the database filled in
            // A new row keeps what it has, and also a null that was put there by emptying the
            // item, except in an identity column, whose number comes from the receipt. In any
            // other row only key columns without an edit take the value of the receipt.
            const bool isKept = row.isNew()
                                    ? !updated.now(column).isNull() || (!isNumbered(column) && rfIsEmptied(row, column))
                                    : std::ranges::count(keys, column) == 0 || row.hasOriginal(column);
            if (!isKept && rfTravels(m_rows.columns()[size_t(column)]))
                updated.buffer.SetItem(updated.index, column, receipt.value(column));
        }
        // Has to follow the loop, which needs the old originals to tell edited keys from untouched
        // ones.
        updated.buffer.setOriginals(updated.index, {.values = receipt.values});
    }

    // Nothing is left to write.
    void settle(const RFUpdatedRow& updated, const Receipt& receipt) {
        RFRow& row = updated.row();
        for (int column = 1; !receipt.isDeletion && column < m_work.columns.count(); column++)
            if (rfTravels(m_rows.columns()[size_t(column)]))
                updated.buffer.SetItem(updated.index, column, receipt.value(column));
        row.flags = RFRowFlag::modified;
        updated.buffer.settleRow(updated.index);
        // Assigned after settleRow, so that the final flags depend on the receipt alone: none
        // after a deletion, otherwise `written`, for which learn skips learnValues.
        row.flags = receipt.isDeletion ? RFFlags<RFRowFlag>() : RFRowFlag::written;
        m_ledger.openAccount(row.id).origin->label.version = receipt.version;
    }

    // A new row that its sender has deleted since.
    void deleteInserted(int32_t id, const Receipt& receipt) {
        RFDataBuffer& deleted = m_work.columns.deleted;
        RFRow& row = deleted.NewRow();
        for (int column = 1; column < m_work.columns.count(); column++)
            if (rfTravels(m_rows.columns()[size_t(column)]))
                deleted.SetItem(deleted.rowCount() - 1, column, receipt.value(column));
        // Comes after the calls of SetItem, so that it replaces whatever flags the filling leaves.
        row.flags = RFRowFlag::excluded;
        // The label is one version ahead of the receipt. For a receipt of version 3 it gets 4, and
        // since 4 <= 3 fails in hear, the receipt of the insertion does not pass for one of this
        // deletion.
        m_ledger.noteOrigin(row, {m_ledger.lastSender, id, receipt.version + 1}, Way::taken);
        m_ledger.openAccount(id).mayBeSaved = false; // once is enough
    }

    // Whoever was to save it before was ended since, or has never done so: there is no receipt.
    RFUpdateFailure learnOfNew(const RFUpdatedRow& row, const RFRowAccount& account) {
        // In the process that was to save the row, a missing receipt is taken to mean that it was
        // not saved, so the database need not be asked.
        const bool isOfThisProcess = !account.isForOthers() && m_ledger.savedBy == RFReceipts::process();
        if (row.buffer.GetKind() == RFBufferKind::deleted) {
            // A row that was not inserted needs no deletion. If another process was to save it,
            // that is not certain, and the deletion stays due.
            if (isOfThisProcess)
                m_ledger.passOverDeletion(row.row());
            return std::nullopt;
        }
        if (isOfThisProcess || !account.mayBeSaved)
            return std::nullopt;
        const std::vector<int>& keys = m_work.builder.identity.keys;
        // A key that is complete and not numbered by the database can be looked up. Otherwise only
        // the contents of the row can tell, which is left to hasDouble.
        if (std::ranges::none_of(keys, [&](int key) { return isNumbered(key) || row.now(key).isNull(); })) {
            // A report that has retrieved knows the row. Nobody may reach another one by saying that it is new.
            const bool mayBeAny = account.isForOthers() && !m_hasRetrieved;
            if (std::optional<Receipt> found = mayBeAny ? findByKey(row, account.earlier) : std::nullopt)
                hear(row, *found);
            return std::nullopt;
        }
        if (!hasDouble(row, account.earlier))
            return std::nullopt;
        RFReceipts::ofProcess().refuse(m_place, account.origin->label, {});
        return RFUpdateError::refused(u"The new row may be saved already, for the table has one like it.");
    }

    // What was given to the item at one time or another. Nothing where the database may have filled it in.
    std::vector<RFValueView> givenTo(const RFUpdatedRow& row, int column, const RFEarlierItems& earlier) const {
        // The values are alternatives: after 5 was sent and then changed to 7, the result is 7 and
        // 5. If one of them is null the result is empty, and findByKey and hasDouble do not
        // compare the column.
        std::vector<RFValueView> given = {row.now(column)};
        for (const auto& [each, value] : earlier.values)
            if (each == column)
                given.push_back(value);
        return std::ranges::any_of(given, &RFValueView::isNull) ? std::vector<RFValueView>() : given;
    }

    // The row under the key that its sender has typed, unless it is another one.
    std::optional<Receipt> findByKey(const RFUpdatedRow& row, const RFEarlierItems& earlier) {
        // Makes a receipt out of a row of the database, so that hear can treat it like one from a
        // former save. Each column compared must hold one of the values given to it. A single
        // value from elsewhere means that the key belongs to another row.
        std::vector<int> columns;
        for (int column = 1; column < m_work.columns.count(); column++)
            if (isWritten(column))
                columns.push_back(column);
        const RFRowStatement select =
            m_work.builder.selectByKey(row, RFValueVersion::current, m_work.builder.fields(columns));
        const auto found = select.sql.empty() ? RFStatementRunner::Found() : m_work.find(select, columns);
        if (!found.isAlone)
            return std::nullopt;
        Receipt receipt{.version = RFRow::kNever};
        // The values are indexed by column number, so place 0 is filled with an empty one. Columns
        // that are not selected keep the value of the row itself.
        for (int column = 0; column < m_work.columns.count(); column++)
            receipt.values.emplace_back(column > 0 ? row.now(column) : RFValueView());
        for (size_t i = 0; i < columns.size(); i++) {
            const std::vector<RFValueView> given = givenTo(row, columns[i], earlier);
            const auto isFound = [&](const RFValueView& value) {
                return m_work.stored.isSame(columns[i], found.values[i], value);
            };
            if (!given.empty() && std::ranges::none_of(given, isFound))
                return std::nullopt;
            receipt.values[size_t(columns[i])] = found.values[i];
        }
        return receipt;
    }

    // A row that its sender does not know, with what was given to the new one.
    bool hasDouble(const RFUpdatedRow& row, const RFEarlierItems& earlier) {
        // Selects the rows in which each compared column has one of its given values, in effect (a
        // = 7 or a = 5) and (b = 3), and looks among them for a key that the state does not have.
        // A row that the sender knows already is no sign of a lost insertion.
        const std::vector<int>& keys = m_work.builder.identity.keys;
        std::u16string sql = u"SELECT " + m_work.builder.fields(keys) + u" FROM " + m_work.stored.table;
        std::vector<ShrDbBind> values;
        std::u16string_view joint = u" WHERE ";
        for (int column = 1; column < m_work.columns.count(); column++) {
            const std::vector<RFValueView> given = givenTo(row, column, earlier);
            if (!isWritten(column) || isNumbered(column) || given.empty())
                continue;
            // The exchange yields WHERE for the first column and AND from then on.
            sql.append(std::exchange(joint, u" AND ")).append(u"(");
            for (const RFValueView& value : given) {
                // Compares addresses and not values, so that a later value equal to the first
                // still gets its OR.
                sql += &value == &given.front() ? u"" : u" OR ";
                if (!m_work.stored.appendCondition(sql, column, value, RFStoredColumns::Match::exact, &values))
                    return false;
            }
            sql += u")";
        }
        // Without a condition the select would return the whole table, and any row unknown to the
        // sender would pass for a double.
        ShrDbStatement* const statement = values.empty() ? nullptr : m_work.runner.prepare(sql);
        if (!statement)
            return false;
        const std::vector<ShrDbWanted> wanted = rfWantedFor(m_work.columns, keys);
        statement->fetchAs(wanted);
        bool isFound = false;
        for (bool isRead = statement->execute(values); isRead && !isFound && statement->fetch();)
            isFound = !isKnown({statement->row().begin(), statement->row().end()});
        // The loop stops at the first unknown key, so there may be rows left unread.
        statement->closeCursor();
        return isFound;
    }
    // The digests are gathered at the first call and serve the later new rows as well. While the
    // set is empty, each call goes through the buffers again.
    bool isKnown(const std::vector<RFValue>& key) {
        if (m_known.empty())
            for (const RFDataBuffer* buffer : m_work.columns.buffers())
                for (int index = 0; index < buffer->rowCount(); index++) {
                    if (m_hasRetrieved && !m_ledger.account(buffer->row(index).id).origin)
                        continue; // the sender may not know it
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

    // What the sender had sent before counts as retrieved, where the database has that.
    void learnValues(const RFUpdatedRow& row, const RFEarlierItems& earlier) {
        // Say a column was retrieved as 10, sent as 20 and changed back to 10. If the database has
        // 20, that becomes the original and the row is marked modified, so that the 10 counts as a
        // change again. If it has 10, there is nothing to learn. If it has 15, which was not sent,
        // the original stays 10.
        const std::vector<int>& keys = m_work.builder.identity.keys;
        std::vector<int> columns;
        // Keys are left out because the row is selected by its original key. Values equal to the
        // original are left out too, for they would teach nothing.
        for (const auto& [column, value] : earlier.values)
            if (isWritten(column) && std::ranges::count(keys, column) == 0 &&
                std::ranges::count(columns, column) == 0 && !rfIsSameValue(value, row.before(column)))
                columns.push_back(column);
        if (columns.empty())
            return;
        const RFRowStatement select =
            m_work.builder.selectByKey(row, RFValueVersion::original, m_work.builder.fields(columns));
        const auto found = select.sql.empty() ? RFStatementRunner::Found() : m_work.find(select, columns);
        for (size_t i = 0; found.isAlone && i < columns.size(); i++) {
            const int column = columns[i];
            const auto isFound = [&](const RFValueView& value) {
                return m_work.stored.isSame(column, found.values[i], value);
            };
            const auto wasSent = [&](const auto& item) { return item.first == column && isFound(item.second); };
            if (isFound(row.before(column)) || std::ranges::none_of(earlier.values, wasSent))
                continue;
            m_rows.setOriginal(row.row(), column, found.values[i]);
            row.row().flags.set(RFRowFlag::modified);
        }
    }

    RFUpdateWork& m_work;
    // Must stay above m_ledger, which is initialised from it: members are initialised in the order
    // of their declaration.
    RFRowStore& m_rows;
    RFRowLedger& m_ledger;
    const std::u16string m_place;
    // If true, rows without an origin do not show what the sender knew, and new rows are not
    // looked up by their key.
    const bool m_hasRetrieved;
    std::set<std::string> m_known; // digests of the keys that the state has
};

} // namespace

RFUpdateFailure rfLearnWhatIsSaved(RFUpdateWork& work) {
    return work.columns.rows().ledger.accounts().empty() ? std::nullopt : LostAnswers(work).learnAll();
}
