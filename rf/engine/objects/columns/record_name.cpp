/*
 * Builds the words by which messages can speak of a record and its items. A record's name is
 * gathered column by column from the shown values, until a further check against the primary rows
 * finds it telling enough or the limit of items is reached. Values come through a function, so the
 * same path serves rows of any buffer and records that stand in no row. Headings come from the
 * caption text beside a column and feed the two hints.
 */
#include "rf/engine/objects/columns/record_name.h"

#include "rf/engine/definition/bands/band.h"
#include "rf/engine/objects/captions.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/column_text.h"
#include "rf/engine/objects/kinds/text.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/engine/rows/store/row_identity.h"
#include "runtime/text/text.h"

#include <algorithm>

std::u16string rfRecordName(RFInstance& instance, const RFDataBuffer& rows, int row) {
    // A row number of another buffer would point at a different record among the primary rows, so
    // it is passed as -1 there.
    return rfRecordName(
        instance, [&](int column) { return rows.item(row, column); },
        rows.GetKind() == RFBufferKind::primary ? row : -1);
}

// Whether another record has the same items in these columns. In a long list only the first ones are looked at.
static bool isShared(const RFColumnTable& table, const std::function<RFValueView(int column)>& valueOf, int shownRow,
                     const std::vector<int>& columns) {
    // A double further down goes unnoticed, so in a long list the name may still fit two records.
    // The limit keeps the cost of a name bounded, as this runs again for each item that is added.
    constexpr int kMostLookedAt = 1000;
    const RFDataBuffer& rows = table.primary;
    const std::vector<int> keys = RFRowIdentity(table).keys;
    for (int row = 0; row < std::min(rows.rowCount(), kMostLookedAt); row++) {
        const auto isSame = [&](int column) { return rfIsSameValue(rows.item(row, column), valueOf(column)); };
        // The record may stand in the table although shownRow is -1. Equal keys tell that, else it
        // would count as its own double and the name would grow for nothing. A null key proves
        // nothing, and without key columns the row number alone decides.
        const bool isItself = row == shownRow || (!keys.empty() && std::ranges::all_of(keys, [&](int key) {
                                  return !valueOf(key).isNull() && isSame(key);
                              }));
        if (!isItself && std::ranges::all_of(columns, isSame))
            return true;
    }
    return false;
}

// "0b8f3c52-5b1e-4c0e-9a51-d1c1b1f6f0aa" tells nobody which record is meant, while there is anything else.
static bool isMachineName(std::u16string_view text) {
    // An x stands for one hexadecimal digit. Texts of another length are unequal from the start.
    constexpr std::u16string_view kForm = u"xxxxxxxx-xxxx-xxxx-xxxx-xxxxxxxxxxxx";
    return std::ranges::equal(text, kForm, [](char16_t c, char16_t wanted) {
        return wanted == u'-' ? c == u'-'
                              : std::u16string_view(u"0123456789abcdefABCDEF").find(c) != std::u16string_view::npos;
    });
}

// A key of several columns names a record by all of them. Otherwise the first items do, until they tell it from others.
std::u16string rfRecordName(RFInstance& instance, const std::function<RFValueView(int column)>& valueOf, int shownRow) {
    constexpr ptrdiff_t kMostItems = 3;
    constexpr size_t kLongest = 40;
    const std::vector<RFColumnDef>& columns = instance.columns->columns;
    const bool hasLongKey = std::ranges::count_if(columns, rfIsKey) > 1;
    std::u16string name, otherwise;
    std::vector<int> items; // their columns
    // Entry 0 of the table is no column, so the count begins at 1.
    for (int number = 1; number < int(columns.size()); number++) {
        const RFColumnDef& column = columns[size_t(number)];
        const RFColumnGob* const object = column.object;
        // A column of a long key counts even when no object shows it; valueOf then gives its plain
        // text below. Without a long key, only what the detail band shows can name the record.
        const bool isNaming = hasLongKey ? rfIsKey(column)
                                         : object && object->band->kind == RFBandKind::detail &&
                                               !object->editAs<RFCheckBoxSettings>(); // a tick names nothing
        const bool isOfArgument = !hasLongKey && column.initial.starts_with(u':');    // the same in all records
        // This holds for key columns, too: the content of a password field must not get into a
        // message.
        if (!isNaming || isOfArgument || (object && object->edit.has(RFEditOption::password)))
            continue;
        RFShownText buffer;
        const std::u16string text =
            object ? std::u16string(rfShownValue(instance, *object, shownRow, valueOf(number), buffer))
                   : valueOf(number).asText();
        const std::u16string_view shown = ShrTrim(text);
        // Only the first line counts, up to 40 characters. Without a line break find_first_of
        // gives npos, and the minimum is 40.
        const std::u16string_view item = shown.substr(0, std::min(kLongest, shown.find_first_of(u"\r\n")));
        if (item.empty())
            continue;
        if (isMachineName(item)) {
            // Kept only for the case that nothing else turns up; of several the last one stays.
            otherwise = item;
            continue;
        }
        name.append(name.empty() ? u"" : u" ").append(item);
        items.push_back(number);
        const bool isClear = std::ranges::any_of(item, ShrIsAlphabetic); // a number alone may mean anything
        // For "15" and "Bella": "15" has no letter, so the loop goes on; "Bella" has, and if no
        // other row holds both items, the name is "15 Bella". If one does, a third item is added
        // and ends the search in any case. A long key runs through all its columns.
        if (!hasLongKey &&
            (std::ssize(items) == kMostItems || (isClear && !isShared(*instance.columns, valueOf, shownRow, items))))
            break;
    }
    return name.empty() ? otherwise : name;
}

std::u16string rfColumnTitle(const RFInstance& instance, const RFColumnDef& column) {
    // Without the test an unnamed column would take an object called just "_t" for its heading.
    const RFGob* object = column.name.empty() ? nullptr : instance.report->FindObjectByName(column.name + u"_t");
    const RFProperty text =
        object && object->kind == RFObjectKind::text ? static_cast<const RFTextGob*>(object)->text : nullptr;
    // An expression has no fixed words to quote, so the column's own name serves instead.
    std::u16string title = text && text->isConstant() ? rfCaptionText(text->source) : std::u16string();
    title = ShrTrim(title);
    // "City:" becomes "City". The blanks went first, so that one behind the colon does not hide
    // it.
    if (title.ends_with(u':'))
        title.pop_back();
    return title.empty() ? column.name : title;
}

static std::u16string hintAbout(const RFInstance& instance, const RFColumnDef& column, std::u16string_view words) {
    // No habit and no title both end in an empty text, so a caller can append the hint without
    // asking.
    const std::u16string title =
        rfFormHabits(instance).refusalsExplain() ? rfColumnTitle(instance, column) : std::u16string();
    return title.empty() ? title : rfFormatMessage(words, {title});
}

std::u16string rfRequiredItemHint(const RFInstance& instance, const RFColumnDef& column) {
    return hintAbout(instance, column, u"\n\"%s\" must not be empty.");
}

std::u16string rfRefusedItemHint(const RFInstance& instance, const RFColumnDef& column) {
    return hintAbout(instance, column, u"\n\"%s\" does not take it.");
}
