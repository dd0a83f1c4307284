/*
 * Turns items into the texts that an editor opens with, and reads what people type back into
 * values. The two ways depend on each other: a column's display format is used for editing only if
 * rfReadTypedText gets the same value back from its text. Both take the order of day, month and
 * year from rfRegionOfEditor, which formats the known day kDay and looks for a pattern that reads
 * the text as that day. The pattern found last is kept in the instance's states. Formats and masks
 * are evaluated for a row and may call the host, so several functions hold an RFRowPass meanwhile.
 */
#include "rf/engine/objects/columns/edit_text.h"

#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/mask/edit_mask.h"
#include "runtime/text/datetime_input.h"
#include "runtime/text/number_input.h"
#include "runtime/text/text.h"
#include "runtime/value/datetime_text.h"
#include "runtime/value/null_code.h"

#include <algorithm>

namespace {

bool hasDay(RFValueType type) {
    return type == RFValueType::datetime || type == RFValueType::date;
}

// A date whose text shows the order of day, month and year.
const RFDateTime kDay = RFDateTime::dateTime(2001, 2, 3, 4, 5, 6);

std::u16string formatted(RFInstance& instance, int row, const RFProperty& format, const RFValueView& value) {
    std::u16string text, pattern(rfInstanceEvalStringProperty(instance, row, format));
    // For a day in 1875, year % 100 is 75, and if ShrWholeYear makes 1975 of that, the pattern is
    // widened below. A value without a day has no year to lose and counts as 2000.
    const int year = hasDay(value.type) && value.dateTime.hasDate() ? value.dateTime.year() : 2000;
    if (year != ShrWholeYear(year % 100)) // two digits would come back as another century
        pattern = shrWithWholeYear(std::move(pattern));
    instance.formats.format(pattern, value, text);
    return text;
}

// The text of kDay with the month as a number: a month's name would be read alike in several orders.
std::u16string dayInFormat(RFInstance& instance, int row, const RFProperty& format, RFValueType type) {
    const RFRowPass pass(*instance.columns); // the format may call the host, which could destroy the column
    std::u16string text = formatted(instance, row, format, RFValueView::ofDateTime(kDay, type));
    const ShrRegion& region = instance.formats.region();
    // The full name goes first: with the short one first, "February" would become "2ruary". "3
    // February 2001" turns into "3 2 2001".
    for (const std::u16string& february : {region.months[1], region.shortMonths[1]})
        if (const size_t at = text.find(february); at != text.npos)
            text.replace(at, february.size(), u"2");
    return text;
}

// The sign behind the first number, such as "." in 10.05.2026.
char16_t separatorIn(std::u16string_view date) {
    constexpr std::u16string_view kDigits = u"0123456789";
    const size_t number = date.find_first_of(kDigits);
    const size_t end = number == date.npos ? number : date.find_first_not_of(kDigits, number);
    return end == date.npos ? u'\0' : date[end];
}

// A pattern in which the text is read as kDay.
std::u16string patternOf(std::u16string_view text, ShrRegion region) {
    const std::u16string usual = region.shortDate, sign(1, separatorIn(text));
    const auto isKDay = [&](const std::u16string& pattern) {
        region.shortDate = pattern;
        const auto read = ShrDateTimeParse(text, ShrDateTimeKind::date, region);
        return read && RFDateTime::compareDates(*read, kDay) == 0;
    };
    if (isKDay(usual) && !shrDotsTurnOrder(text, usual))
        return usual;
    // For "03.02.2001" the sign is ".", and the first try, "d.m.y", gives 3 February, which is
    // kDay. For "02/03/2001" that order gives 2 March and fails, so "m/d/y" is taken.
    for (const std::u16string_view order : {u"dmy", u"mdy", u"ymd", u"ydm"})
        if (std::u16string pattern = order[0] + sign + order[1] + sign + order[2]; isKDay(pattern))
            return pattern;
    return usual;
}

// The last one, among the states of a report: the rows of a column write their days alike.
struct DayOrder {
    std::u16string day, usual, pattern;
};

// The key is the formatted day together with the region's own pattern, so a change of either has
// the pattern worked out anew. There is one place per report: the text behind the reference may be
// replaced by the next call, so callers copy it.
const std::u16string& keptPatternOf(RFInstance& instance, const std::u16string& day) {
    const ShrRegion& region = instance.formats.region();
    DayOrder& kept = instance.states.of<DayOrder>();
    if (kept.day != day || kept.usual != region.shortDate)
        kept = {day, region.shortDate, patternOf(day, region)};
    return kept.pattern;
}

// What a format writes around its numbers, such as "$".
std::u16string signIn(std::u16string_view number) {
    // "$ 1.00" gives "$" and "1.00 kg" gives "kg". Where something stands on both sides, the part
    // before the number wins.
    constexpr std::u16string_view kDigits = u"0123456789";
    const size_t first = number.find_first_of(kDigits), last = number.find_last_of(kDigits);
    if (first == number.npos)
        return {};
    const std::u16string_view before = ShrTrim(number.substr(0, first)), behind = ShrTrim(number.substr(last + 1));
    return std::u16string(before.empty() ? behind : before);
}

// Two missing values are the same, and so are two nulls, but a missing one is not the same as a
// null. rfReadTypedText relies on the first case: a text that can be read in neither way stays
// unread.
bool areSame(const std::optional<RFValue>& left, const std::optional<RFValue>& right) {
    if (!left || !right || left->isNull() || right->isNull())
        return left.has_value() == right.has_value() && (!left || left->isNull() == right->isNull());
    return rfCompareValues(*left, *right) == 0;
}

// The format in which a column's values are edited; null: as the region writes them.
RFProperty formatOfEditor(RFInstance& instance, const RFColumnGob& column, RFValueType type) {
    const auto* edit = column.editAs<RFEditSettings>();
    if (edit && edit->format)
        return edit->format;
    // The display format serves only for a day, and not under a mask. Numbers and times without a
    // format of their own get null here, so they are edited without the display format.
    const bool isAsShown = hasDay(type) && !column.edit.control().hasMask;
    return isAsShown && rfFormHabits(instance).datesAreEditedAsShown() ? column.format : nullptr;
}

// A number may have the sign that the editor's format writes around it, such as "$".
std::optional<RFValue> readWithoutDay(RFInstance& instance, int row, const RFColumnGob& column,
                                      std::u16string_view text) {
    const RFColumnDef& definition = instance.columns->columns[size_t(column.column)];
    ShrRegion region = rfRegionOfEditor(instance, row, column);
    const std::optional<RFValue> value = rfParseForColumn(definition, text, region);
    const bool mayHaveSign = !value && rfIsNumeric(definition.type);
    const RFProperty format = mayHaveSign ? formatOfEditor(instance, column, definition.type) : nullptr;
    if (!format)
        return value;
    const RFValue one = RFValue::parse(u"1", definition.type).value_or(RFValue());
    // Where 1 is written as "$1.00", signIn finds "$". As the region's currency symbol it lets
    // "$12" be read as 12.
    region.currencySymbol = signIn(formatted(instance, row, format, one));
    return rfParseForColumn(definition, text, region);
}

} // namespace

// Null and an empty text both come out empty, so callers that look up codes must ask for null
// first and use kNullCode.
std::u16string rfInstanceValueDataText(RFInstance& instance, const RFValueView& value) {
    if (value.isNull())
        return {};
    if (rfIsText(value.type))
        return std::u16string(value.text);
    if (rfIsDateTime(value.type))
        return rfDateTimeText(value.dateTime);
    std::u16string text;
    instance.formats.format(u"", value, text);
    return text;
}

std::u16string rfInstanceDateTimeText(RFInstance& instance, const RFValueView& value, bool forEditing) {
    // Midnight is left out.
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
    // Leading zeros must be put back: 50000 microseconds have five digits, so one zero goes in
    // front and ".050000" is inserted. It follows the last digit of the text, so "10:20:30 AM"
    // becomes "10:20:30.050000 AM".
    const std::u16string digits = ShrIntegerText(value.dateTime.microseconds);
    std::u16string exact = text;
    exact.insert(text.find_last_of(u"0123456789") + 1,
                 u"." + std::u16string(kDigits - std::min(digits.size(), kDigits), u'0') + digits);
    const auto kind = value.type == RFValueType::time ? ShrDateTimeKind::time : ShrDateTimeKind::dateTime;
    // Reading the longer text back shows whether the fraction landed behind the seconds. A region
    // whose time ends with the minutes gives "10:20.050000", and unless that reads as the same
    // time, the text without a fraction is used.
    const auto read = ShrDateTimeParse(exact, kind, instance.formats.region());
    return read && RFDateTime::compareTimes(*read, value.dateTime) == 0 ? exact : text;
}

std::u16string rfInstanceFormatItem(RFInstance& instance, int row, const RFValueView& value,
                                    const RFColumnGob& column) {
    if (instance.isQueryMode)
        return rfInstanceValueDataText(instance, value);
    if (value.isNull())
        return {};
    const auto* edit = column.editAs<RFEditSettings>();
    if (edit && edit->format)
        return formatted(instance, row, edit->format, value);
    if (rfFormHabits(instance).percentsAreTyped() && rfShowsPercents(instance, row, column)) {
        std::u16string text;
        instance.formats.format(kRFExactPercents, value, text);
        return text;
    }
    // The display format may leave out a part of the value, which must not get lost. Then all of it is edited, a date
    // with the year first, which is read alike in any order.
    if (const RFProperty shown = formatOfEditor(instance, column, value.type)) {
        const RFRowPass pass(*instance.columns);
        const std::u16string text = formatted(instance, row, shown, value);
        const bool hasYear = !hasDay(value.type) ||
                             ShrDateTimeParse(text, ShrDateTimeKind::date, rfRegionOfEditor(instance, row, column));
        // A datetime of 31 January 2024, 10:20, in a format that shows the day alone reads back as
        // midnight, so areSame turns the text down.
        if (hasYear && areSame(rfReadTypedText(instance, row, column, text), RFValue(value)))
            return text;
        // The year goes first only where the editor's order differs from the region's. Otherwise
        // the region's form further down is read in the right order anyway.
        if (rfRegionOfEditor(instance, row, column).shortDate != instance.formats.region().shortDate)
            return rfInstanceValueDataText(instance, value);
    }
    if (!rfIsDateTime(value.type) || column.edit.control().hasMask)
        return rfInstanceValueDataText(instance, value);
    return rfInstanceDateTimeText(instance, value, true);
}

std::u16string rfInstanceGetEditText(RFInstance& instance, int row, const RFColumnGob& column) {
    if (!instance.columns->primary.isRow(row))
        return {};
    const RFValueView item = instance.columns->primary.item(row, column.column);
    // A null shows the word that the code table has for kNullCode, if there is one. In query mode
    // this is passed over and a null comes out empty.
    if (item.isNull() && !instance.isQueryMode) {
        const RFCodeTable& table = column.codeTable(instance);
        const int entry = table.findValue(kNullCode);
        return entry >= 0 ? table.entries[size_t(entry)].display : std::u16string();
    }
    return column.edit.control().listsReport ? rfInstanceValueDataText(instance, item)
                                             : rfInstanceFormatItem(instance, row, item, column);
}

std::unique_ptr<ShrEditMask> rfMaskOfItem(RFInstance& instance, int row, const RFColumnGob& column) {
    const auto* edit = column.editAs<RFEditMaskSettings>();
    if (!edit)
        return nullptr;
    const RFRowPass pass(*instance.columns); // the mask may call the host
    const std::u16string pattern(rfInstanceEvalStringProperty(instance, row, edit->mask));
    const RFValueType type = instance.columns->columns[size_t(column.column)].type;
    auto mask = ShrEditMask::create({pattern, type}, instance.formats.region());
    if (mask)
        mask->setValue(instance.columns->primary.item(row, column.column));
    return mask;
}

RFProperty rfFormatOfCriteria(const RFColumnGob& column) {
    const auto* edit = column.editAs<RFEditSettings>();
    const auto* mask = column.editAs<RFEditMaskSettings>();
    return edit ? edit->format : mask ? mask->mask : nullptr;
}

ShrRegion rfRegionOfEditor(RFInstance& instance, int row, const RFColumnGob& column, bool isCriterion) {
    ShrRegion region = instance.formats.region();
    const RFValueType type = instance.columns->columns[size_t(column.column)].type;
    const RFProperty own = isCriterion ? rfFormatOfCriteria(column) : nullptr;
    const RFProperty format = own ? own : formatOfEditor(instance, column, type);
    // With the format dd.mm.yyyy, kDay becomes "03.02.2001" and the pattern "d.m.y", so 10.05.2026
    // is 10 May even where the region puts the month first.
    if (format && hasDay(type))
        region.shortDate = keptPatternOf(instance, dayInFormat(instance, row, format, type));
    region.countsPercents = rfFormHabits(instance).percentsAreTyped() && rfShowsPercents(instance, row, column);
    return region;
}

bool rfShowsPercents(RFInstance& instance, int row, const RFColumnGob& column) {
    const RFColumnDef& definition = instance.columns->columns[size_t(column.column)];
    const RFProperty own = rfFormatOfCriteria(column), format = own ? own : column.format;
    // A column that keeps no digits behind the point could not hold 18% as 0.18, so it does not
    // count in per cents. The negative number for unknown digits passes.
    if (!format || !rfIsNumeric(definition.type) || rfDigitsKept(definition) == 0)
        return false;
    const RFRowPass pass(*instance.columns); // the format may call the host
    const RFValue whole = RFValue::parse(u"1", definition.type).value_or(RFValue());
    const std::u16string shown = shrWithPlainSigns(formatted(instance, row, format, whole));
    // The value 1 must come out as 100 with a per cent sign, such as "100%" or "100.00%". A format
    // that writes the sign without multiplying gives "1%" and does not count.
    return shown.starts_with(u"100") && shown.ends_with(u'%');
}

int rfDigitsKept(const RFColumnDef& column) {
    const bool isWhole = column.type == RFValueType::longInteger || column.type == RFValueType::unsignedLong;
    return column.type == RFValueType::decimal ? column.scale : isWhole ? 0 : kShrAnyDigits;
}

std::optional<RFValue> rfParseForColumn(const RFColumnDef& column, std::u16string_view text, const ShrRegion& region) {
    return ShrParseValue(text, column.type, region, rfDigitsKept(column));
}

std::optional<RFValue> rfReadTypedText(RFInstance& instance, int row, const RFColumnGob& column,
                                       std::u16string_view text) {
    const RFRowPass pass(*instance.columns);
    const RFColumnDef& definition = instance.columns->columns[size_t(column.column)];
    const RFValueType type = definition.type;
    if (!hasDay(type))
        return readWithoutDay(instance, row, column, text);
    // What comes from elsewhere, such as a spreadsheet, counts as if it were typed into the mask.
    if (const auto mask = text.empty() ? nullptr : rfMaskOfItem(instance, row, column))
        return mask->paste(text) ? mask->value() : std::nullopt;
    ShrRegion region = rfRegionOfEditor(instance, row, column);
    const std::optional<RFValue> value = rfParseForColumn(definition, text, region);
    if (formatOfEditor(instance, column, type) || !column.format)
        return value;

    // The editor writes dates as the region does, the item perhaps in another order: separators tell them apart.
    const std::u16string shown = dayInFormat(instance, row, column.format, type);
    const std::u16string edited = rfInstanceDateTimeText(instance, RFValueView::ofDateTime(kDay, type), true);
    const char16_t separator = separatorIn(text);
    // The region's way wins, even if the shown form has the same separator. If the editor writes
    // 2/3/2001 and the item shows 03.02.2001, "5/10/2026" stops here.
    if (separator == separatorIn(edited))
        return value;
    region.shortDate = patternOf(shown, region);
    const std::optional<RFValue> valueAsShown = rfParseForColumn(definition, text, region);
    // In the same example "10.05.2026" has the item's separator and is 10 May. "10-05-2026" has
    // neither: it could be 5 October or 10 May and is refused, while "10-10-2026" is the same day
    // both ways and is taken.
    return separator == separatorIn(shown) || areSame(value, valueAsShown) ? valueAsShown : std::nullopt;
}
