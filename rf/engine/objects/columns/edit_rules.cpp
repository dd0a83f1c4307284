/*
 * Answers what a column's edit style allows its items to be, from the options and settings in
 * column.edit, in some cases together with a code table or mask that the caller passes; nothing is
 * changed here.
 */
#include "rf/engine/objects/columns/edit_rules.h"

#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/code_table.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/mask/edit_mask.h"
#include "runtime/value/null_code.h"

#include <algorithm>

bool rfEmptyTextIsNull(const RFColumnGob& column) {
    return column.edit.has(RFEditOption::nilIsNull);
}

// Boxes are required when none of them stands for null.
bool rfColumnIsRequired(const RFColumnGob& column, std::u16string_view codeTable) {
    if (const auto* box = column.editAs<RFCheckBoxSettings>())
        return box->on != kNullCode && box->off != kNullCode && box->other != kNullCode;
    // One button with the null code is enough to let the item stay null; the `required` option is
    // not asked here.
    if (column.edit.control().hasButtons)
        return std::ranges::count(rfReadCodeTable(codeTable), kNullCode, &RFCodeTableEntry::value) == 0;
    return !column.edit.control().isRichText && column.edit.has(RFEditOption::required);
}

bool rfRefusesNull(const RFColumnGob& column, std::u16string_view codeTable) {
    return column.edit.has(RFEditOption::required) || rfColumnIsRequired(column, codeTable);
}

bool rfIsMaskOf(const RFInstance& instance, const RFColumnGob& column, std::u16string_view mask) {
    const RFValueType type = instance.columns->columns[size_t(column.column)].type;
    // A column with a code table passes before the mask is parsed. Otherwise the mask has to parse
    // for the column's stored type under the region of the report.
    return mask.empty() || column.edit.has(RFEditOption::codeTable) ||
           ShrEditMask::create({.mask = std::u16string(mask), .type = type}, instance.formats.region());
}

bool rfIsDisplayOnly(const RFColumnGob& column) {
    return column.edit.has(RFEditOption::displayOnly) && !column.edit.has(RFEditOption::spin);
}
