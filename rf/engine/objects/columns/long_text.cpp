/*
 * Two cheap tests that spare a copy of a long text. The first goes by the item's type and length,
 * the edit style and the format, since a password, a code table or a real format would show
 * something else. The second knows the item again by its address.
 */
#include "rf/engine/objects/columns/long_text.h"

#include "platform/draw/text/text.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"

bool rfShowsLongTextAsItIs(const RFColumnGob& column, std::u16string_view format, const RFValueView& item) {
    return rfIsText(item.type) && !item.isNull() && item.text.size() >= kCVLongText &&
           column.edit.control().isPlainText &&
           !column.edit.options.hasAny({RFEditOption::password, RFEditOption::codeTable}) &&
           (format.empty() || ShrEqualsIgnoringCase(format, u"[general]"));
}

bool rfLiesInItem(const RFInstance& instance, const RFGob& object, int row, std::u16string_view text) {
    if (text.size() < kCVLongText || object.kind != RFObjectKind::column)
        return false;
    const auto& column = static_cast<const RFColumnGob&>(object);
    const RFValueView item = instance.columns->primary.item(row + column.rowInDetail, column.column);
    // Equal addresses decide, not equal words: a copy with the same letters gives false. The row
    // is the line's first, so rowInDetail must be added to reach the item's own row.
    return rfIsText(item.type) && !item.isNull() && item.text.data() == text.data();
}
