// Rows of a file that were saved before: it comes twice, or a bank's statements overlap. The table is asked for them by
// their keys or their days, so that this costs what the new rows cost. The save asks once more, when nobody else can
// write: two people may bring one file at the same time.
#pragma once

#include <optional>
#include <set>
#include <span>
#include <string>
#include <vector>

class RFColumnTable;
class RFRowframe;

// The rows with this id and higher ones, in the order in which they came.
std::vector<int> rfRowsSince(const RFColumnTable& table, int32_t firstId);

// The column that has most of their days, as dates or as texts; 0 without one.
int rfDayOfImport(const RFColumnTable& table, std::span<const int> rows);

// Which of them the database has already, or a file before this one has brought. Two equal payments of one day are
// found twice if they are there twice.
struct RFEarlierRows {
    enum class Among { newest, latest, all }; // rows of the table
    std::vector<int> rows;                    // in their order
    std::vector<int> changed = {};            // of these: the key is there, with other values
    std::vector<int> alike = {};              // others, which somebody may have changed since they were saved
    bool hasOthers = false;                   // the table has rows of these days that are not in the file
    bool areByKey = false;                    // the file has the keys of its rows
    std::u16string obstacle = {};             // why the database could not tell

    std::set<std::u16string> known = {}; // the keys of all rows that were looked at
};
RFEarlierRows rfFindEarlierRows(RFRowframe& report, std::span<const int> rows, int day, RFEarlierRows::Among among);

// Rows of the file with the key of another one above them.
struct RFRepeatedRows {
    std::vector<int> same = {};                    // in all that they have
    std::optional<std::pair<int, int>> other = {}; // with other values: the first of them, and the row above
};
RFRepeatedRows rfFindRepeatedRows(const RFColumnTable& table, std::span<const int> rows);

// Whether these rows must be the same. Without days, a survey has equal answers again, but never most of a file.
bool rfAreTheSame(const RFColumnTable& table, const RFEarlierRows& earlier, std::span<const int> rows, int day);

// "12 of 30 rows are in payments already, from 2026-01-02 to 2026-01-15", "Line 5 may be in payments already, with
// another value", or both; or why that is not known. Empty where none is there.
std::u16string rfTellEarlierRows(const RFRowframe& report, const RFEarlierRows& earlier, std::span<const int> rows,
                                 int day);

// Far behind the highest number of the column, for rows whose own ones others have. 0 where there is no room.
int64_t rfFreeNumbers(RFRowframe& report, int column);

// "line 5"
std::u16string rfPlaceInFile(const RFRowframe& report, int row);

// The next save is refused when the database has got some of the rows since it was asked.
void rfCheckWhenSaved(RFRowframe& report, int32_t firstId, int day, std::set<std::u16string> known);
