/*
 * Lets the value of a spin field be read and set as a number. Dates count in days, and values that
 * stand for words count by their position in the code table. `rfElementNumber` turns the value
 * into a number and `textOf` turns a number into text, which is then typed into the element. Both
 * ask `countsWords`, so that a number means the same in both directions. Branches of a tree are
 * opened and closed by a number too.
 */
#include "rf/control/accessible/element.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/control/tree_input.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/edit_text.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/value/null_code.h"

#include <algorithm>

namespace {

constexpr double kSecondsOfDay = 24 * 60 * 60;

// Whole days come from the date and the fraction from the time: 12:00 adds 43200 / 86400 = 0.5. A
// part that the value does not have counts as 0.
double daysOf(const RFDateTime& time) {
    return (time.hasDate() ? double(time.dayNumber()) : 0) +
           (time.hasTime() ? (time.hour * 3600 + time.minute * 60 + time.second) / kSecondsOfDay : 0);
}

// Uses the typed text if it is a valid value.
RFValue valueOf(RFRowframeCtrl& control, const RFElement& element) {
    const RFInstance& instance = control.instance();
    const RFColumnTable& table = *instance.columns;
    const RFValue stored = table.primary.item(element.row, element.column()->column);
    if (!table.typed || !rfElementIsCurrent(control, element))
        return stored;
    const std::u16string typed = rfCurrentText(*instance.report).value_or(u"");
    return rfParseForColumn(table.columns[size_t(element.column()->column)], typed, instance.formats.region())
        .value_or(stored);
}

bool countsWords(const RFColumnGob& column, RFValueType type) {
    return column.edit.has(RFEditOption::codeTable) || rfIsText(type);
}

// The text that users would type for the number. Empty if no value has this number.
std::u16string textOf(RFRowframeCtrl& control, const RFElement& element, double number) {
    const RFInstance& instance = control.instance();
    const RFValueType type = valueOf(control, element).type();
    if (countsWords(*element.column(), type)) {
        const std::vector<RFCodeTableEntry>& words = element.column()->codeTable(instance).entries;
        // Fractions are cut off: with three entries, 2.9 gives the last one. 3 and -1 are out of
        // range and give an empty text, which is not typed.
        return number >= 0 && number < double(words.size()) ? words[size_t(number)].display : u"";
    }
    if (type == RFValueType::date)
        return RFValueView::ofDateTime(RFDateTime::fromDayNumber(int64_t(number)), type).asText();
    std::u16string text = rfIsNumeric(type) ? RFValueView::ofNumber(number).asText() : u"";
    // The text is parsed with the habits of the region, so 2.5 has to be typed as "2,5" where the
    // decimal sign is a comma.
    std::ranges::replace(text, u'.', instance.formats.region().decimalPoint);
    return text;
}

} // namespace

std::optional<double> rfElementNumber(RFRowframeCtrl& control, const RFElement& element) {
    const RFInstance& instance = control.instance();
    if (!element.column() || !element.column()->edit.has(RFEditOption::spin) ||
        rfElementKind(instance, element) != RFElementKind::edit || instance.isQueryMode)
        return std::nullopt;
    const RFValue value = valueOf(control, element);
    // Null is looked up by its code, as the table may have an entry for it.
    if (countsWords(*element.column(), value.type()))
        return element.column()->codeTable(instance).findValue(value.isNull() ? std::u16string(kNullCode)
                                                                              : value.view().asText());
    if (value.isNull())
        return 0;
    return rfIsDateTime(value.type()) ? daysOf(value.view().dateTime) : value.view().asNumber();
}

void rfSpinElementTo(RFRowframeCtrl& control, const RFElement& element, double number) {
    RFInstance& instance = control.instance();
    // Above 0 means open: 1 toggles a collapsed branch and 0 an open one. A branch that is already
    // as wanted is not toggled. In the other case `rfElementNumber` has to be asked before
    // `textOf`, which needs an element with a column.
    if (const std::optional<RFTreeNode> branch = rfElementBranch(instance, element);
        branch && branch->isCollapsed == (number > 0))
        rfToggleTreeNode(*instance.report, *branch);
    else if (rfElementNumber(control, element))
        if (const std::u16string text = textOf(control, element, number); !text.empty())
            rfTypeIntoElement(control, element, {0, SIZE_MAX}, text);
}
