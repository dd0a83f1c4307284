// Items as texts that people edit: what an editor opens with.
#pragma once

#include "rf/engine/expr/property.h"
#include "runtime/mask/edit_mask.h"
#include "runtime/region.h"
#include "runtime/value/value.h"

#include <optional>
#include <string>

class RFColumnGob;
struct RFColumnDef;
struct RFInstance;

// A value in its plain form: numbers without groups, dates as 2024-01-31. Empty for null.
std::u16string rfInstanceValueDataText(RFInstance&, const RFValueView& value);
// A date, a time or both in the form of the user's region: no time at midnight, and a fraction where there is one.
std::u16string rfInstanceDateTimeText(RFInstance&, const RFValueView& value, bool forEditing);
// A value in the format for editing that the column has in a row, else in that of its type.
std::u16string rfInstanceFormatItem(RFInstance&, int row, const RFValueView& value, const RFColumnGob& column);
// In which per cents are edited: none of their digits gets lost.
inline constexpr std::u16string_view kRFExactPercents = u"0.##############################%";
// The item of a column in a row counted from 0, as an editor shows it.
std::u16string rfInstanceGetEditText(RFInstance&, int row, const RFColumnGob& column);
// The mask that guides the typing, with the item of a row counted from 0. Null for a column without one.
std::unique_ptr<ShrEditMask> rfMaskOfItem(RFInstance&, int row, const RFColumnGob& column);
// The format in which people type criteria for the column; null: as the region writes them.
RFProperty rfFormatOfCriteria(const RFColumnGob& column);
// How the texts that people type into a column are read: as the report's region writes them, but a date whose format
// for editing puts day, month and year in another order is typed in that one, and 18 is 18% where people see per cents.
// So is a criterion for a column with a mask; what is typed into the mask itself has been read already.
ShrRegion rfRegionOfEditor(RFInstance&, int row, const RFColumnGob& column, bool isCriterion = false);
// Whether people see the column's numbers in per cents, and count in them, as in a spreadsheet.
bool rfShowsPercents(RFInstance&, int row, const RFColumnGob& column);
// How many digits the column keeps behind the point of a number; below 0 where that is not known.
int rfDigitsKept(const RFColumnDef& column);
// A text as the column's value, with a day in the region's order.
std::optional<RFValue> rfParseForColumn(const RFColumnDef& column, std::u16string_view text, const ShrRegion& region);
// What people typed into the column, as its value; nothing when it is none. A date may also stand as its item shows it,
// if its separators tell that from the way of the region; one that could be two days is refused.
std::optional<RFValue> rfReadTypedText(RFInstance&, int row, const RFColumnGob& column, std::u16string_view text);
