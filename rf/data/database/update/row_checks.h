// Whether a statement would still find the row that was read, and no other.
#pragma once

#include "rf/data/database/update/update_work.h"

#include <map>

class RFRowChecks {
public:
    explicit RFRowChecks(RFUpdateWork& work) : m_work(work) {}

    // Reads the row again as a retrieve would, and locks it. True when there is just one, and it shows what it showed
    // then.
    bool isUntouched(const RFUpdatedRow& row);

    // Somebody may have moved or deleted a row after it was read, and this update may have given its key to another one
    // since: then the key leads there, and the row is gone.
    RFUpdateFailure checkKey(const RFUpdatedRow& row);
    void noteNewKey(const RFUpdatedRow& row) { m_renamed.push_back(row); }

    // Refuses times that the clocks showed twice.
    RFUpdateFailure checkTime(const RFUpdatedRow& row, int column);
    RFUpdateFailure checkKeyTimes(const RFUpdatedRow& row);
    // When clocks are put forward, which is done at night, an hour is missing.
    bool isSkippedTime(int column, const RFValueView& value);
    bool becomesOtherHour(int column, const RFValueView& value); // as the database would read it

private:
    std::u16string keyOf(const RFUpdatedRow& row, RFValueVersion version) const;

    RFUpdateWork& m_work;
    std::map<std::u16string, bool> m_skippedTimes;                    // by the half hour
    std::vector<RFUpdatedRow> m_renamed;                              // rows with a new key
    std::unordered_multimap<std::u16string, RFUpdatedRow> m_byNewKey; // the same, once somebody asks
};
