#include "rf/control/accessible/element.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/number_input.h"

#include <algorithm>

namespace {

constexpr double kSecondsOfDay = 24 * 60 * 60;

double daysOf(const RFDateTime& time) {
    return (time.hasDate() ? double(time.dayNumber()) : 0) +
           (time.hasTime() ? (time.hour * 3600 + time.minute * 60 + time.second) / kSecondsOfDay : 0);
}

// With what has been typed, as far as that is a value.
RFValue valueOf(RFRowframeCtrl& control, const RFElement& element) {
    const RFInstance& instance = control.instance();
    const RFColumnTable& table = *instance.columns;
    const RFValue stored = table.primary.item(element.row, element.column()->column);
    if (!table.typed || !rfElementIsCurrent(control, element))
        return stored;
    const std::u16string typed = rfCurrentText(*instance.rowframe).value_or(u"");
    return ShrParseValue(typed, table.columns[size_t(element.column()->column)].type, instance.formats.region())
        .value_or(stored);
}

} // namespace

std::optional<double> rfElementNumber(RFRowframeCtrl& control, const RFElement& element) {
    const RFInstance& instance = control.instance();
    const auto* mask = element.column() ? element.column()->editAs<RFEditMaskSettings>() : nullptr;
    if (!mask || !mask->options.has(RFEditMaskOption::spin) ||
        rfElementKind(instance, element) != RFElementKind::edit || instance.isQueryMode)
        return std::nullopt;
    const RFValue value = valueOf(control, element);
    if (mask->options.has(RFEditMaskOption::codeTable) || rfIsText(value.type()))
        return element.column()->codeTable(instance).findValue(value.isNull() ? u"null!" : value.view().asText());
    if (value.isNull())
        return 0;
    return rfIsDateTime(value.type()) ? daysOf(value.view().dateTime) : value.view().asNumber();
}

void rfSpinElementTo(RFRowframeCtrl& control, const RFElement& element, double number) {
    const RFInstance& instance = control.instance();
    const RFValueType type = valueOf(control, element).type();
    if (!rfElementNumber(control, element))
        return;
    std::u16string text;
    if (type == RFValueType::date)
        text = RFValueView::ofDateTime(RFDateTime::fromDayNumber(int64_t(number)), type).asText();
    else if (rfIsNumeric(type))
        std::ranges::replace(text = RFValueView::ofNumber(number).asText(), u'.',
                             instance.formats.region().decimalPoint);
    if (!text.empty())
        rfTypeIntoElement(control, element, {0, SIZE_MAX}, text);
}
