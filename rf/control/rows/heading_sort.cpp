#include "rf/control/rows/heading_sort.h"

#include "platform/draw/text/text.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/data/patience.h"
#include "rf/engine/definition/bands/group.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/render/band_places.h"
#include "rf/engine/render/grid/grid_columns.h"
#include "rf/engine/render/paint/borders.h"
#include "rf/engine/render/paint/parts.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/engine/report/colors.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/operations/remaining_rows.h"
#include "rf/engine/rows/operations/sort_order.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/bands/reading.h"
#include "rf/output/saveas/stored_data.h"
#include "runtime/database/select/sql_text.h"
#include "runtime/text/folding.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

const RFDataGob* fieldUnder(const RFRowframe& report, const RFGob& heading) {
    const auto& objects = report.detail->objects;
    const auto found = std::ranges::find_if(objects, [&](const auto& object) {
        return object->isField() && !object->name.empty() && rfHeadingOver(report, *object) == &heading;
    });
    return found == objects.end() ? nullptr : static_cast<const RFDataGob*>(found->get());
}

// None when the sorting of new rows was ended.
std::span<const RFSortKey> shownOrder(const RFInstance& instance) {
    return rfFlawsOfRows(instance).isUnarranged ? std::span<const RFSortKey>() : instance.columns->owner().sortKeys;
}

// Nothing when the rows are not sorted by it.
std::optional<bool> isDescendingBy(const RFInstance& instance, std::u16string_view key) {
    const std::span<const RFSortKey> keys = shownOrder(instance);
    const auto found = std::ranges::find_if(keys, [&](const RFSortKey& other) { return other.key->source == key; });
    return found == keys.end() ? std::nullopt : std::optional(found->isDescending);
}

// The place of the arrow: beside the last line of the heading, on the side where the column has room, or else below it.
CVRect arrowPlace(RFInstance& instance, const RFTextGob& heading, const CVRect& place) {
    const CVSize arrow = rfZoomedMetric(instance, {9, 5}), air = rfZoomedMetric(instance, {4, 0});
    RFShownText buffer;
    const CVFont& font = heading.fontAt(instance, 0);
    const CVSize words = cvMeasureText(heading.GetText(instance, 0, buffer), place.width(), font, CVTextBit::wordBreak);
    const int alignment = rfInstanceEvalInteger(instance, 0, heading.alignment);
    const int free = place.width() - std::min(words.width, place.width());
    const int left = place.left + (alignment == 1 ? free : alignment == 2 ? free / 2 : 0);
    const int lines = place.top + words.height, beside = arrow.width + air.width;
    if (free + (rfIsOpenGrid(instance) ? rfGridGap(instance) : 0) >= beside && alignment != 2)
        return CVRect::at(alignment == 1 ? left - beside : left + words.width + air.width,
                          lines - (font.metrics().height + arrow.height) / 2, arrow.width, arrow.height);
    const int end = rfBandPlaces(instance).headers[rfHeaderPlace(*heading.band)].bottom;
    return CVRect::at(left + (place.width() - free - arrow.width) / 2,
                      std::min(place.top + words.height - font.metrics().descent, end - arrow.height), arrow.width,
                      arrow.height);
}

std::u16string directed(std::u16string_view key, bool isDescending) {
    return std::u16string(key) + (isDescending ? u" d, " : u" a, ");
}

} // namespace

std::u16string rfSortKeyOf(const RFInstance& instance, std::u16string_view name) {
    const auto& columns = instance.columns->columns;
    const auto column = std::ranges::find(columns, name, &RFColumnDef::name);
    const RFColumnGob* object = name.empty() || column == columns.end() ? nullptr : column->object;
    const bool showsWords = object && !object->editAs<RFCheckBoxSettings>() &&
                            (object->edit.control().listsReport || !object->codeTable(instance).entries.empty());
    return showsWords && rfFormHabits(instance).columnsSortByWords() ? u"lookupdisplay(" + std::u16string(name) + u")"
                                                                     : std::u16string(name);
}

bool rfIsSortedBy(const RFRowframe& report, const RFGob& heading) {
    return fieldUnder(report, heading) != nullptr;
}

// People may call a column as its heading and files do: "incl. VAT d, count(*)".
static std::u16string withNamesOfColumns(const RFRowframe& report, std::u16string_view text) {
    const RFColumnTable& table = *report.rowOwner().instance.columns;
    std::u16string keys;
    for (const std::u16string_view key : ShrSqlSplitList(text)) {
        const std::u16string_view end = key.substr(std::min(key.find_last_of(u' '), key.size()));
        const bool hasDirection = ShrEqualsIgnoringCase(end, u" a") || ShrEqualsIgnoringCase(end, u" d");
        const std::u16string_view called = ShrTrim(key.substr(0, key.size() - (hasDirection ? end.size() : 0)));
        const std::u16string* name = nullptr;
        for (int number = 1; number < table.count() && (!name || !ShrEqualsIgnoringCase(*name, called)); ++number) {
            const RFColumnDef& column = table.columns[size_t(number)];
            if (ShrEqualsIgnoringCase(column.name, called) ||
                (!name && (shrIsSameText(rfSavedName(column, number), called) ||
                           shrIsSameText(rfPrintedHeading(report, column.name, nullptr), called))))
                name = &column.name;
        }
        keys.append(keys.empty() ? u"" : u", ").append(name ? *name : called).append(hasDirection ? end : u"");
    }
    return keys;
}

std::u16string rfOrderForPeople(RFRowframe& report, std::u16string_view typed) {
    RFInstance& owner = report.rowOwner().instance;
    const std::u16string text = withNamesOfColumns(report, typed);
    std::u16string message;
    std::vector<RFSortKey> wanted = rfReadSortKeys(owner, text, false, message);
    if (wanted.empty() && !ShrTrim(text).empty())
        return std::u16string(typed); // the sort itself reports the error
    std::u16string order;
    const auto add = [&](const std::u16string& key, bool isDescending) {
        const std::u16string words = rfSortKeyOf(owner, key);
        if (words != key)
            order += directed(words, isDescending);
        order += directed(key, isDescending); // so that different codes with the same text stay separate
    };
    for (const auto& group : report.groups)
        for (const RFProperty& by : group->breaks) {
            const auto own =
                std::ranges::find(wanted, by->source, [](const RFSortKey& key) { return key.key->source; });
            add(by->source,
                own == wanted.end() ? isDescendingBy(owner, by->source).value_or(false) : own->isDescending);
            if (own != wanted.end())
                wanted.erase(own);
        }
    if (order.empty() && std::ranges::all_of(wanted, [&](const RFSortKey& key) {
            return rfSortKeyOf(owner, key.key->source) == key.key->source;
        }))
        return text;
    for (const RFSortKey& key : wanted)
        add(key.key->source, key.isDescending);
    return order;
}

bool rfSortByHeading(RFRowframeCtrl& control, const RFGob& heading) {
    RFInstance& instance = control.instance();
    RFRowframe& report = *instance.report;
    const RFDataGob* field = fieldUnder(report, heading);
    if (!field || !rfAcceptTypedTexts(instance))
        return false;
    const bool isDescending = isDescendingBy(instance, rfSortKeyOf(instance, field->name)) == false;
    RFArrangement orderBefore(report);
    if (report.SetSort(rfOrderForPeople(report, directed(field->name, isDescending))) < 0)
        return false;
    const RFCurrentItem before = rfCurrentItem(report);
    const bool isChosen =
        before.row > 1 ||
        (before.row == 1 && (control.scrolling().isRowChosen() || instance.columns->primary.row(0).isModified()));
    const int32_t id = isChosen ? instance.columns->primary.row(before.row - 1).id : 0;
    const bool isSorted = orderBefore.tryOthers([&] {
        const RFPatience patience(instance, u"Sorting", report.RowCount());
        return report.Sort();
    }) >= 0;
    instance.stopIfEnded();
    if (!isSorted)
        return true;
    // The current record stays current, if the user has gone to one. In a new window the view stays at the beginning.
    const int row = id ? instance.columns->primary.FindRowById(id) + 1 : 0;
    if (row > 0 && rfGoToItem(report, {row, before.column, before.object}) == 0)
        control.scrolling().Navigate(RFNavigation::stay);
    instance.stopIfEnded();
    return true;
}

std::vector<RFSortedHeading> rfSortedHeadings(const RFInstance& instance) {
    std::vector<RFSortedHeading> headings;
    if (!rfFormHabits(instance).headingsSortRows() || instance.isQueryMode || instance.units.isPreview)
        return headings;
    for (const RFSortKey& key : shownOrder(instance))
        for (const auto& object : instance.report->detail->objects)
            if (object->isField() && key.key->source == rfSortKeyOf(instance, object->name))
                if (const RFTextGob* heading = rfHeadingOver(*instance.report, *object))
                    headings.push_back({heading, key.isDescending});
    return headings;
}

void rfPaintSortArrows(RFInstance& instance, CVDevice& device) {
    for (const auto& [heading, isDescending] : rfSortedHeadings(instance))
        for (const bool isSecondPane : {false, true}) {
            const std::optional<CVRect> place = rfInstanceGetObjectRect(instance, 0, *heading, isSecondPane);
            if (!place || !rfIsVisible(instance, *heading, 0) || (isSecondPane && instance.view.splitX == 0))
                continue;
            const CVSavedState saved(device);
            device.clip(rfPaneRect(instance, isSecondPane));
            const int32_t color = rfInstanceEvalInteger(instance, 0, heading->color, kWindowTextColor);
            rfDrawArrow(device, arrowPlace(instance, *heading, *place), !isDescending, rfResolveColor(uint32_t(color)));
        }
}
