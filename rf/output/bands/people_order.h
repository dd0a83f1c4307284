// Orders that people choose, in a window or on a web page: by the texts that they see, and within the groups.
#pragma once

#include "rf/engine/rows/operations/sort_order.h"

#include <optional>
#include <span>
#include <string>
#include <string_view>

class RFRowframe;
struct RFInstance;

// The sort key for a column that a user names. A column with a code table is sorted by the texts that it shows, not by
// its codes.
std::u16string rfSortKeyOf(const RFInstance&, std::u16string_view column);

// Turns sort keys that a user has given into those for SetSort. Rows of a group stay together, with the groups in the
// given order or the one before, and columns with a code table are sorted by their texts.
enum class RFGroupsMove : uint8_t {
    byTotals, // only by a key of their own, such as "sum(amount) d": a click on a heading sorts within them
    withRows, // so that each stands where the first of its rows does
};
std::u16string rfOrderForPeople(RFRowframe&, std::u16string_view keys, RFGroupsMove = RFGroupsMove::byTotals);

// "amount d, region" with another key for each that people have called by a name.
std::u16string rfWithKeys(std::u16string_view typed,
                          const std::function<std::u16string(const std::u16string& called)>& keyOf);
std::u16string rfDirected(std::u16string_view key, bool isDescending); // "price d, "
std::span<const RFSortKey> rfShownOrder(const RFInstance&);            // none when the sorting of new rows was ended
std::optional<bool> rfIsDescendingBy(const RFInstance&, std::u16string_view key); // nothing: by other keys
