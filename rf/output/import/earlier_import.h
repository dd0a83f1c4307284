// Rows of a file that were saved before: it comes twice, or a bank's statements overlap.
#pragma once

#include <optional>
#include <string>
#include <vector>

class RFColumnTable;
class RFRowframe;

// Of the last `count` rows, which an import has just brought: the column that has most of their days, as dates or as
// texts; 0 without one.
int rfDayOfImport(const RFColumnTable& table, int count);

// Which of them the database has already, or a file before this one has brought. Two equal payments of one day are
// found twice if they are there twice.
struct RFEarlierRows {
    enum class Among { latest, all }; // rows of the table
    std::vector<int> rows;            // in their order
    std::vector<int> changed = {};    // of these: the key is there, with other values
    std::optional<int> alike = {};    // another one, whose text somebody may have changed since it was saved
    std::u16string obstacle = {};     // why the database could not tell
};
RFEarlierRows rfFindEarlierRows(RFRowframe& report, int count, int day, RFEarlierRows::Among among);

// Whether these rows must be the same. Without days, a survey has equal answers again, but never most of a file.
bool rfAreTheSame(const RFColumnTable& table, const std::vector<int>& rows, int count, int day);

// "12 of 30 rows are in payments already, from 2026-01-02 to 2026-01-15", "Line 5 may be in payments already, with
// another text", or both; or why that is not known. Empty where none is there.
std::u16string rfTellEarlierRows(const RFRowframe& report, const RFEarlierRows& earlier, int count, int day);
