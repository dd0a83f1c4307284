// Merges what a colleague hands on into a row that people here have, too. Of two changes the one counts whose author
// had seen the other (RFSeenVersions). Where neither had, what is not saved here stays, and the colleague's row waits.
#pragma once

#include "rf/engine/rows/changes/merged_rows.h"

class RFHandedRow {
public:
    // `sent` is the version in which the colleague has the row.
    RFHandedRow(RFMergedRows& merged, const RFRowPlace& place, const RFRowRecord& record, const RFItemAuthor& sent);

    bool hasNews() const { return !m_news.empty() || m_isNowStored; }
    // The same was changed here, and the colleague has not seen that.
    bool isChangedHere() const;
    void merge();

private:
    void takeDeletion();
    void takeChange(int column);
    void takeStored(int column);
    void takeBlob(int column);
    void noteWhatIsKnown();
    bool isUnseenThere(int column) const;

    RFMergedRows& m_merged;
    RFRowLedger& m_ledger;
    const RFRowPlace m_place;
    RFRow& m_row;
    const RFRowRecord& m_record;
    const RFSeenVersions m_seenHere, m_seenThere;
    const RFItemAuthors m_ours;
    const bool m_becomesStored; // unless the colleague has nothing new to tell
    const bool m_isNowStored;   // and that is news in itself
    RFItemAuthors m_news;       // changes that nobody here has seen
};
