// Rows with a new key are deleted and inserted again. That is refused when the stored row has values that the report
// does not know, because they would be lost.
#pragma once

#include "rf/data/database/update/blobs.h"
#include "rf/data/database/update/made_values.h"
#include "rf/data/database/update/row_checks.h"

class RFMovedRows {
public:
    RFMovedRows(RFUpdateWork& work, RFRowChecks& checks, const std::optional<RFBlobStatements>& blobs)
        : m_work(work), m_checks(checks), m_blobs(blobs) {}

    // What the database has of a row in the columns that were not changed here: the report may show less of it, or what
    // it was before somebody else's change.
    struct Stored {
        std::vector<int> columns = {};
        std::vector<RFValue> values = {};
    };
    // Locks the row until it is deleted.
    RFUpdateFailure read(const RFUpdatedRow& row, Stored& stored);

private:
    // A condition that is true when columns that the report cannot write have values
    struct Hidden {
        RFUpdateFailure failure = std::nullopt;
        std::u16string condition = {}; // empty when there is no such column
    };
    Hidden findHidden() const;
    bool isBrought(const std::u16string& storedColumn) const;

    RFUpdateWork& m_work;
    RFRowChecks& m_checks;
    const std::optional<RFBlobStatements>& m_blobs;
    std::optional<Hidden> m_hidden; // asked once
};
