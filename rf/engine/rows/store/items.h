// Items and status as hosts, scripts and imports ask for them: with any buffer, any row and any column, and an answer
// that says what was wrong. Rows count from 1 here.
#pragma once

#include "rf/engine/rows/store/column_table.h"

// Why rows cannot be given, moved or shared.
inline constexpr std::u16string_view kNoBuffer = u"Rows are primary, deleted or filtered: there is no other buffer.",
                                     kNoRows = u"There are no such rows.",
                                     kOtherColumns = u"The other report has other columns.";

// Also what exported functions answer.
enum class RFItemResult : int {
    done = 0,
    noRow = -1,
    noColumn = -2,
    wrongType = -4,
    noBuffer = -5, // or a status that does not exist
    isNull = -6,
};

template <typename T>
struct RFItemAnswer {
    RFItemAnswer(RFItemResult result) : result(result) {}
    RFItemAnswer(T value) : value(std::move(value)) {}

    RFItemResult result = RFItemResult::done;
    T value = {};
    bool isDone() const { return result == RFItemResult::done; }
};

// Hosts name buffers by number, and may give any number.
struct RFItemPlace {
    int buffer = 0;
    int row = 0;
    int column = 0;
    bool original = false; // the value it was retrieved with, if it changed since
};

RFItemAnswer<bool> rfTableIsItemNull(const RFColumnTable& table, const RFItemPlace& place);
// As a number, a decimal or a date and time. The value is valid until the item changes.
RFItemAnswer<RFValueView> rfTableGetItemTyped(const RFColumnTable& table, RFValueType asType, const RFItemPlace& place);
// Texts as they are, other values in the format of their type.
RFItemAnswer<std::u16string> rfTableGetItemString(const RFColumnTable& table, const RFItemPlace& place);
// Characters of a text, which has none when it is null; bytes of any other value.
RFItemAnswer<int> rfTableGetItemLength(const RFColumnTable& table, const RFItemPlace& place);

// Stores what the column makes of the value and marks the item as changed. Nothing changes unless it fits.
RFItemResult rfTableSetItemTyped(RFColumnTable& table, const RFItemPlace& place, const RFValueView& value);

RFItemAnswer<RFRowStatus> rfTableGetRowStatus(const RFColumnTable& table, int buffer, int row);
RFItemResult rfTableSetRowStatus(RFColumnTable& table, int buffer, int row, int status);
RFItemAnswer<bool> rfTableGetColumnStatus(const RFColumnTable& table, const RFItemPlace& place);
RFItemResult rfTableSetColumnStatus(RFColumnTable& table, const RFItemPlace& place, int status);
int rfTableModifiedCount(const RFColumnTable& table); // of the shown and the filtered rows
