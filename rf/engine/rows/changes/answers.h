// Takes in what the copy that saves our rows tells of them: that they are saved, or what it made of them when it could
// not.
#pragma once

#include "rf/engine/rows/changes/merged_rows.h"

class RFAnswers {
public:
    explicit RFAnswers(RFMergedRows& merged) : m_merged(merged), m_ledger(merged.rows.ledger) {}

    // The database has the row as it was in this version.
    void hear(const RFRowLabel& own, const RFRowRecord& record);
    // The row could not be saved, and was changed. That replaces what was done here meanwhile, but only once.
    void takeEdited(const RFRowLabel& own, const RFRowRecord& record, RFDataBuffer& target);
    // The row could not be saved, because somebody else had changed it. The record tells what the database has.
    void hearOfRefusal(const RFRowLabel& own, const RFRowRecord& record);
    // A colleague's new row may have come here by its number, too. Once an answer tells that, it is known to be the
    // same one. To be called when all is heard.
    void dropTwins();
    // Whether the record has the row as it was sent. Older releases do not tell that they have changed it.
    bool isAsItWasSent(const RFRowLabel& own, const RFRowRecord& record) const;

private:
    using Items = std::vector<RFItemRecord>;

    RFSentVersion forgottenVersion(const RFRowPlace& place, const Items& items) const;
    void noteAuthors(const RFRow& row, int32_t version, const RFSentVersion& saved);
    size_t keyOf(const RFRowPlace& place) const;
    void hearOfUnwanted(const RFRowLabel& own, const RFRowRecord& record, RFSentVersion saved);
    bool takeBlob(const RFRowPlace& place, const RFRowRecord& record, int column);
    void takeFilledIn(const RFRowLabel& own, const RFRowPlace& place, const RFRowRecord& record,
                      RFSentVersion& saved) const;
    std::set<int> contestedBy(const Items& found, const RFRowPlace& place) const;
    void takeLaterBlob(const RFRowPlace& place, int column, const std::optional<std::string>& later,
                       RFSentVersion& saved) const;
    void noteAnswer(const RFRowLabel& own);

    RFMergedRows& m_merged;
    RFRowLedger& m_ledger;
    std::unordered_map<size_t, RFRowPlace> m_nowStored; // by their keys, new rows of colleagues
};
