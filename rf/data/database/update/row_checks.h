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

    // Call before an UPDATE. Fails when the row is gone and this update has given its key to another row, which the
    // statement would change by mistake.
    RFUpdateFailure checkKey(const RFUpdatedRow& row);
    void noteNewKey(const RFUpdatedRow& row) { m_renamed.push_back(row); }

    // Refuses times that the clocks showed twice.
    RFUpdateFailure checkTime(const RFUpdatedRow& row, int column);
    RFUpdateFailure checkKeyTimes(const RFUpdatedRow& row);
    // Whether the time lies in the hour that is skipped when clocks are put forward.
    bool isSkippedTime(int column, const RFValueView& value);
    bool becomesOtherHour(int column, const RFValueView& value); // for the database

private:
    std::u16string keyOf(const RFUpdatedRow& row, RFValueVersion version) const;

    RFUpdateWork& m_work;
    std::map<std::u16string, bool> m_skippedTimes; // answers of the database, by half hour
    std::vector<RFUpdatedRow> m_renamed;           // rows with a new key
    // The same rows by their new key; filled when first needed.
    std::unordered_multimap<std::u16string, RFUpdatedRow> m_byNewKey;
};
