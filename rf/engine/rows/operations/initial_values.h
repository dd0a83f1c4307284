// What the items of a new row hold, as the column's definition says.
#pragma once

#include "rf/engine/rows/store/column_table.h"

// What an empty initial text becomes. In rows that users add it is null when the column is edited that way; imported
// rows keep the text.
enum class RFEmptyInitial { isText, isNullWhenEditedSo };

// Whether the column's initial text means anything: a word such as "today", an argument, or a value of its type.
bool rfIsInitialKnown(const RFColumnTable& table, int column);
// The initial text for this value. Empty when it would mean something else, as "today" does.
std::u16string rfInitialText(std::u16string_view value);

// A new row at the end of a buffer, with the initial value of every column that is not calculated.
RFRow& rfTableAppendInitialRow(RFColumnTable& table, RFBufferKind buffer,
                               RFEmptyInitial empty = RFEmptyInitial::isNullWhenEditedSo);

// The value of the argument with which new rows begin in this column. Nothing where there is none.
std::optional<RFValue> rfArgumentOf(const RFColumnTable& table, int column);
// The arguments have other values now than `before`: new rows that had begun with those follow them.
void rfFollowArguments(RFColumnTable& table, const std::vector<RFRetrievalArgument>& before);
