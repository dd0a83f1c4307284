// Reads values that the database has filled in for written rows, such as keys and versions.
#pragma once

#include "rf/data/database/update/update_work.h"

#include <map>

class RFMadeValues {
public:
    explicit RFMadeValues(RFUpdateWork& work) : m_work(work) {}

    // Runs an INSERT and stores the values in the row that the database has made, such as the key. A statement that the
    // host has written (`isOurs` is false) runs without a RETURNING clause.
    RFUpdateFailure insert(const RFUpdatedRow& row, const RFRowStatement& statement, bool isOurs);

    // Reads columns again, by the present key.
    RFUpdateFailure fetch(const RFUpdatedRow& row, const std::vector<int>& columns);
    // Lets an INSERT tell all that the database fills in. False where triggers may change it afterwards, or the
    // database cannot tell: then it has to be noted.
    bool asksWhatIsFilled(const RFUpdatedRow& row, RFRowStatement& insert);
    // The triggers of one row may change another, so what was filled in is read when all are written.
    void noteWritten(const RFUpdatedRow& row, ShrDbStatementKind kind, const std::vector<int>& written);
    RFUpdateFailure fetchFilled();
    // Warns of what a file brought for a column of the table that the definition does not save.
    void tellUnsaved(const RFUpdatedRow& row);

    void take(const RFUpdatedRow& row, int column, const RFValueView& value);

private:
    std::vector<int> filledOf(const RFUpdatedRow& row, ShrDbStatementKind kind, const std::vector<int>& written);
    RFUpdateFailure takeAll(const RFUpdatedRow& row, const std::vector<int>& columns,
                            const RFStatementRunner::Found& found);
    const std::vector<int>& fillable();
    const std::u16string& identityQuery(int column);
    bool isOfTable(int column) const;

    RFUpdateWork& m_work;
    std::map<int, std::u16string> m_identityQueries; // by column
    std::optional<std::vector<int>> m_fillable;      // columns that the database may fill in
    std::optional<std::vector<int>> m_unsaved;       // columns of the table that no statement writes
    struct Filled {
        RFUpdatedRow row;
        std::vector<int> columns;
    };
    RFUpdateFailure fetchTogether(std::span<const Filled> rows);
    std::vector<Filled> m_filled;
};
