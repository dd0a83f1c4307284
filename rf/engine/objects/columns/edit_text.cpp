#include "rf/engine/objects/columns/edit_text.h"

#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/datetime_input.h"
#include "runtime/text/text.h"
#include "runtime/value/datetime_text.h"

#include <algorithm>

namespace {

bool isDateOrTime(RFValueType type) {
    return type == RFValueType::datetime || type == RFValueType::date || type == RFValueType::time;
}

} // namespace

std::u16string rfInstanceValueDataText(RFInstance& instance, const RFValueView& value) {
    if (value.isNull())
        return {};
    if (rfIsText(value.type))
        return std::u16string(value.text);
    if (isDateOrTime(value.type))
        return rfDateTimeText(value.dateTime);
    std::u16string text;
    instance.formats.format(u"", value, text);
    return text;
}

std::u16string rfInstanceDateTimeText(RFInstance& instance, const RFValueView& value, bool forEditing) {
    // Midnight is not worth mentioning.
    RFValueView shown = value;
    if (value.type == RFValueType::datetime && RFDateTime::compareTimes(value.dateTime, RFDateTime::time(0, 0, 0)) == 0)
        shown.type = RFValueType::date;
    std::u16string text;
    if (forEditing)
        instance.formats.forEditing(shown.type).format(shown, text);
    else
        instance.formats.format(u"", shown, text);
    if (shown.type == RFValueType::date || value.dateTime.microseconds == 0)
        return text;

    // The fraction stands behind the seconds, as far as the region's time has them.
    constexpr size_t kDigits = 6;
    const std::u16string digits = ShrIntegerText(value.dateTime.microseconds);
    std::u16string exact = text;
    exact.insert(text.find_last_of(u"0123456789") + 1,
                 u"." + std::u16string(kDigits - std::min(digits.size(), kDigits), u'0') + digits);
    const auto kind = value.type == RFValueType::time ? ShrDateTimeKind::time : ShrDateTimeKind::dateTime;
    const auto read = ShrDateTimeParse(exact, kind, instance.formats.region());
    return read && RFDateTime::compareTimes(*read, value.dateTime) == 0 ? exact : text;
}

std::u16string rfInstanceFormatItem(RFInstance& instance, int row, const RFValueView& value,
                                    const RFColumnGob& column) {
    if (instance.isQueryMode)
        return rfInstanceValueDataText(instance, value);
    if (value.isNull())
        return {};
    std::u16string text;
    const auto* edit = column.editAs<RFEditSettings>();
    if (edit && edit->format) {
        std::u16string format(rfInstanceEvalStringProperty(instance, row, edit->format));
        const int year = isDateOrTime(value.type) && value.dateTime.hasDate() ? value.dateTime.year() : 2000;
        if (year != ShrWholeYear(year % 100)) // two digits would come back as another century
            format = shrWithWholeYear(std::move(format));
        instance.formats.format(format, value, text);
        return text;
    }
    if (!isDateOrTime(value.type) || column.edit.form() == RFEditForm::mask)
        return rfInstanceValueDataText(instance, value);
    return rfInstanceDateTimeText(instance, value, true);
}

std::u16string rfInstanceGetEditText(RFInstance& instance, int row, const RFColumnGob& column) {
    if (!instance.columns->primary.isRow(row))
        return {};
    const RFValueView item = instance.columns->primary.item(row, column.column);
    if (item.isNull() && !instance.isQueryMode) {
        const RFCodeTable& table = column.codeTable(instance);
        const int entry = table.findValue(u"null!");
        return entry >= 0 ? table.entries[size_t(entry)].display : std::u16string();
    }
    return column.edit.form() == RFEditForm::reportList ? rfInstanceValueDataText(instance, item)
                                                        : rfInstanceFormatItem(instance, row, item, column);
}

RFProperty rfFormatOfCriteria(const RFColumnGob& column) {
    const auto* edit = column.editAs<RFEditSettings>();
    const auto* mask = column.editAs<RFEditMaskSettings>();
    return edit ? edit->format : mask ? mask->mask : nullptr;
}

ShrRegion rfRegionOfEditor(RFInstance& instance, int row, const RFColumnGob& column, bool isCriterion) {
    ShrRegion region = instance.formats.region();
    const RFValueType type = instance.columns->columns[size_t(column.column)].type;
    const auto* edit = column.editAs<RFEditSettings>();
    const RFProperty format = isCriterion ? rfFormatOfCriteria(column) : edit ? edit->format : nullptr;
    if (!format || !isDateOrTime(type) || type == RFValueType::time)
        return region;

    // The order in which the column's own text for a day is that day again.
    const RFRowPass pass(*instance.columns); // the format may call the host, which could destroy the column
    const RFDateTime day = RFDateTime::dateTime(2001, 2, 3, 4, 5, 6);
    std::u16string text;
    instance.formats.format(rfInstanceEvalStringProperty(instance, row, format), RFValueView::ofDateTime(day, type),
                            text);
    const std::u16string usual = region.shortDate;
    for (const std::u16string& order :
         {usual, std::u16string(u"dmy"), std::u16string(u"mdy"), std::u16string(u"ymd"), std::u16string(u"ydm")}) {
        region.shortDate = order;
        const auto read = ShrDateTimeParse(text, ShrDateTimeKind::date, region);
        if (read && RFDateTime::compareDates(*read, day) == 0)
            return region;
    }
    region.shortDate = usual;
    return region;
}
