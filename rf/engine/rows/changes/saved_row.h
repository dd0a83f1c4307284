// Was it saved already? This is the one place that answers, for a row that another copy of the report has sent,
// whichever way it came: from the receipts in the database, or else from those of this process, and from what the
// others on this machine have told. Where none of these tells, the database is asked when the row is to be saved
// (rf/data/database/update/lost_answers.h), and in the end somebody who can look.
#pragma once

#include "rf/engine/rows/changes/ledger.h"
#include "rf/engine/rows/changes/receipts.h"
#include "rf/engine/rows/changes/row_record.h"

class RFSavedRow {
public:
    // The receipts are those of the table where the row is to be saved, `copy` is the one that asks. What a transaction
    // has not committed yet is saved for those who work in it.
    RFSavedRow(RFReceiptStore& receipts, const RFRowOrigin& origin, uint64_t copy);

    bool isStored() const { return m_receipt && m_receipt->isNew; } // inserted by this process, and not deleted since
    bool isDeleted() const { return m_receipt ? m_receipt->isDeletion : m_key ? *m_key < 0 : m_isGivenUp; }
    // Other processes only say so. The database may have been another one, or brought back from a backup since, so the
    // row is to be looked at before it counts as done.
    bool isHearsay() const { return !m_receipt && !m_receipts.isComplete(); }
    // Only who has asked for a deletion takes it back, and not by an older file.
    bool mayComeBack(bool isNew, const std::vector<int32_t>& deletions) const;
    // The database has had the row as its sender has it, or in a later version.
    bool isAsSent() const { return m_isAsSent; }
    // The database has had the item as its author has set it: this process knows that, or others say so.
    bool hasItem(int column, const RFItemAuthor& author, bool believesOthers) const;
    bool isUnheardOf() const { return !m_receipt && !m_key; }

    // As RFReceipts::keyIn gives it.
    std::optional<int64_t> key() const { return m_key; }
    // Whether somebody has told that it was saved under the key that these values have.
    bool hasKeyOf(const RFColumnTable& table, const std::function<RFValueView(int column)>& valueOf) const {
        return m_key && *m_key == RFReceipts::keyIn(table, valueOf);
    }
    // By column, as the database has taken it; nothing elsewhere.
    const std::vector<RFValue>& written() const;
    // Whether triggers have filled in the column when it was saved, and the value is still that.
    bool isMade(int column) const { return madeOf(column).has_value(); }
    bool isMade(int column, const RFValueView& value) const {
        return madeOf(column) == RFReceipts::digestForMark({RFValue(value)});
    }
    // Whether triggers have made the value of what was given, as of "k85" the key "K85".
    bool isMadeOf(int column, const RFValueView& given, const RFValueView& value) const {
        return madeOf(column) == RFReceipts::digestForMark({RFValue(given), RFValue(value)});
    }
    // Nobody needs to be shown the value: its sender has had it, or the database has made it of that, of what the
    // sender has now, or of nothing.
    bool isSeen(int column, const RFValueView& value, const RFEarlierItems& earlier, const RFValueView& now) const;
    // Counts what this process has saved; 0 when others have.
    uint64_t receiptNumber() const { return m_receipt ? m_receipt->number : 0; }
    // Some of that was saved for other copies, and was not in the file that the sender has opened.
    bool isNews() const { return m_isNews; }
    // Whether the sender knows the number that the database gave the row. One that was deleted and inserted again has
    // another.
    bool isNumberKnown(const RFColumnTable&, const std::function<RFValueView(int column)>& valueOf) const;

private:
    std::optional<int64_t> madeOf(int column) const;

    RFReceiptStore& m_receipts;
    const RFRowName m_name;
    std::optional<RFReceipts::Receipt> m_receipt;
    std::optional<int64_t> m_key;
    bool m_isNews = false, m_isAsSent = false, m_isGivenUp = false; // by its sender since then, and saved by nobody
};

// Makes a stored row of one that is new for its sender, who has not heard that the database has it. The stored values
// count as the original ones, as far as the sender knows them, and take the place of what was left to the database.
// A row that is to be deleted stays as its sender has seen it: the DELETE finds whether others have changed it.
void rfBecomeStored(const RFColumnTable&, std::vector<RFItemRecord>& items, const RFEarlierItems& earlier,
                    const std::vector<RFValue>& stored, const RFSavedRow& saved, bool isNews, bool isDeleted);
// Whether the database fills in the item: the sender does not know the value, and has not touched it.
bool rfIsFilledIn(const RFColumnDef&, const RFItemRecord&, bool isNew);
