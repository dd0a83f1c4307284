/*
 * Turns what the definition says about links, lists, check boxes and paging into plain texts and
 * places. Addresses are evaluated for a row, tested, and then given their arguments; button
 * addresses build on the self link and end in an action and a context. Lists come as views of
 * entries, from which the chosen one is looked up. RFWritingPage puts other paging into the
 * instance while it lives.
 */
#include "rf/output/web/page_parts.h"

#include "rf/engine/definition/output/output_settings.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/drop_down_report.h"
#include "rf/engine/objects/columns/edit_rules.h"
#include "rf/engine/objects/columns/item_codes.h"
#include "rf/engine/objects/kinds/button.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/engine/rows/totals/totals.h"
#include "rf/output/web/page_context.h"
#include "runtime/value/null_code.h"

#include <algorithm>

namespace {

RFMarkup& beginArgument(RFMarkup& address) {
    // Without a question mark find gives npos, and npos + 1 wraps to 0, so `a` gets `?`; in
    // `a?b=1` it finds 1, gives 2 and gets `&`.
    return address << (address.view().find(u'?') + 1 ? u'&' : u'?');
}

void AppendLinkArguments(RFInstance& instance, int row, RFMarkup& address, const RFHtmlLink& link) {
    for (const RFHtmlLink::Argument& argument : link.arguments)
        beginArgument(address) << RFUrlText{argument.name} << u'='
                               << RFUrlText{rfWebArgumentText(instance, row, argument.value)};
}

} // namespace

std::u16string rfWebArgumentText(RFInstance& instance, int row, const RFProperty& property) {
    const RFValue value = property ? rfExprEvaluate(*property, {instance, *instance.columns, row}) : RFValue();
    return value.isNull() ? u"NULL" : value.view().asText();
}

std::optional<std::u16string> rfWebLinkAddress(RFInstance& instance, int row, const RFHtmlLink& link) {
    const std::u16string_view base = link.link ? rfInstanceEvalStringProperty(instance, row, link.link) : u"";
    // Without a property the base is empty, so link.link->source is read only when there is one.
    // The test sees the base before the arguments follow.
    if (base.empty() || !rfIsHarmlessAddress(base, link.link->source))
        return std::nullopt;
    RFMarkup address;
    AppendLinkArguments(instance, row, address << base, link);
    return std::u16string(address.view());
}

// Always gives a text: when the address is empty or refused, the error words take its place, and
// rfWebPostBackAddress appends its arguments to them as well.
std::u16string rfWebSelfLink(RFInstance& instance, int row) {
    const RFProperty link = instance.report->output->htmlGen->selfLink.link;
    const std::u16string_view address = rfInstanceEvalStringProperty(instance, row, link);
    const bool isGiven = !address.empty() && rfIsHarmlessAddress(address, link->source);
    return std::u16string(isGiven ? address : u"****** ERROR NO SELF LINK SPECIFIED! ******");
}

std::vector<RFWebPostedField> rfWebPostedFields(const RFWebGenArgs& args, int row) {
    std::vector<RFWebPostedField> fields;
    for (const RFHtmlLink::Argument& argument : args.instance->report->output->htmlGen->selfLink.arguments) {
        const std::u16string value = rfWebArgumentText(*args.instance, row, argument.value);
        fields.push_back({argument.name, args.encodeSelfLinkArgs ? value : rfJoined(RFScriptText{value, 0})});
    }
    fields.push_back({args.objectName + u"_action", u"none"});
    fields.push_back({args.objectName + u"_context"});
    return fields;
}

std::u16string rfWebPostBackAddress(const RFWebGenArgs& args, const RFButtonGob& button, int row,
                                    std::u16string_view action, std::u16string_view pageContext) {
    RFInstance& instance = *args.instance;
    RFMarkup address, context;
    context << pageContext;
    if (button.band->kind == RFBandKind::detail) { // it means its own row
        // Row 3 adds `((Row 3 (`, its key and `)))`; a button of another band sends the page's
        // context as it came.
        rfAppendRowKey(context << u"((Row " << row << u" (", *instance.columns, instance.columns->primary.row(row));
        context << u")))";
    }
    AppendLinkArguments(instance, row, address << rfWebSelfLink(instance, row),
                        instance.report->output->htmlGen->selfLink);
    beginArgument(address) << args.objectName << u"_action=" << RFUrlText{action} << u'&' << args.objectName
                           << u"_context=" << RFUrlText{context.view()};
    return std::u16string(address.view());
}

std::u16string rfWebButtonPicture(const RFWebGenArgs& args, const RFButtonGob& button, int row,
                                  std::u16string_view action) {
    if (!action.empty() && button.defaultPicture)
        return args.ResolveResourcePath(rfJoined(action, u".gif"));
    const std::u16string picture(rfInstanceEvalStringProperty(*args.instance, row, button.fileName));
    if (picture.empty())
        return {};
    const std::u16string mapped = args.ResolveResourceName(picture);
    // A name that the callback has changed is taken as a finished address; an unchanged one still
    // gets its path.
    return args.hasResourceCallback && mapped != picture ? mapped : args.ResolveResourcePath(mapped);
}

// The entries are views into the texts of the report or code table, and must not be used after
// those change.
std::vector<RFWebListEntry> rfWebListEntries(RFInstance& instance, const RFColumnGob& column) {
    std::vector<RFWebListEntry> entries;
    if (RFDropDownReport* report = RFDropDownReport::of(instance, column)) {
        for (const RFDropDownReport::Entry& entry : report->choices())
            entries.push_back({entry.display, entry.isNull ? kNullCode : entry.data});
    } else {
        for (const RFCodeTableEntry& entry : column.codeTable(instance).entries)
            entries.push_back({entry.display, entry.value});
    }
    // People cannot type into a list on a page. Where a window lets them empty the item, the list gets an empty entry.
    const bool mayBeEmptied = column.edit.control().listsReport && column.edit.has(RFEditOption::allowEdit) &&
                              !instance.isQueryMode &&
                              !rfRefusesNull(column, instance.columns->columns[size_t(column.column)].values);
    // An entry with no words or with null data already serves to empty the item; a second would
    // only repeat it.
    const auto isEmpty = [](const RFWebListEntry& entry) { return entry.display.empty() || entry.data == kNullCode; };
    if (mayBeEmptied && std::ranges::none_of(entries, isEmpty))
        entries.insert(entries.begin(), {u"", kNullCode});
    return entries;
}

const RFWebListEntry* rfWebChosenEntry(RFInstance& instance, const RFColumnGob& column, const RFWebItem& item,
                                       std::span<const RFWebListEntry> entries) {
    // The value decides first, and the shown text only if no value matches; among equals the first
    // entry wins. The result points into `entries`, which must outlive it.
    auto chosen = std::ranges::find_if(
        entries, [&](const RFWebListEntry& entry) { return rfItemHolds(instance, column, item.row, entry.data); });
    if (chosen == entries.end())
        chosen = std::ranges::find(entries, item.text, &RFWebListEntry::display);
    return chosen == entries.end() ? nullptr : &*chosen;
}

RFWebListEntry rfWebUnlistedEntry(RFInstance& instance, const RFColumnGob& column, const RFWebItem& item) {
    RFDropDownReport* const report = RFDropDownReport::of(instance, column);
    // The number counts in entries() and not in choices(), from which the list is made, so a value
    // missing in the list can still be found. Without a number the shown text stands for the data
    // too.
    const int number = report ? report->findData(instance.columns->primary.item(item.row, column.column)) : -1;
    if (number < 0)
        return {item.text, item.text};
    const RFDropDownReport::Entry& entry = report->entries()[size_t(number)];
    return {item.text, entry.isNull ? kNullCode : entry.data};
}

RFWebChoicePlaces rfWebChoicePlaces(const RFItemPreparer& items, const RFWebStyle& item, const CVRect& cell,
                                    bool hasText, bool isTextLeft) {
    constexpr int kBoxPixels = 14;
    // With one unit to a pixel and a cell 100 wide and 20 high, the box is 14 high and room is 86.
    // The box stands at 0, at 86 with the text left, or at 43 without a text, and 3 below the top.
    // A lower cell shrinks it; size and room never fall below 0.
    const int32_t size = std::clamp(cell.height(), 0, items.fromPixels(kBoxPixels));
    const int32_t room = std::max(cell.width() - size, 0);
    RFWebStyle box, label = item;
    box.hasNoMargin = true;
    box.width = box.height = size;
    box.x = cell.left + (!hasText ? room / 2 : isTextLeft ? room : 0);
    box.y = cell.top + (cell.height() - size) / 2;
    label.alignment = RFWebAlignment::left;
    label.overflow = RFWebOverflow::hidden;
    label.border = 0;
    label.isTransparent = true;
    label.x = cell.left + (isTextLeft ? 0 : size + items.fromPixels(2));
    label.height = std::min(cell.height(), item.fontHeight * 5 / 4);
    label.y = cell.top + (cell.height() - label.height) / 2;
    label.width = room;
    return {box, label};
}

RFRenderedRows rfWebRowsFrom(RFInstance& instance, int firstRow) {
    constexpr int kFreeCriteriaRows = 2;
    RFRenderedRows rows = rfAllRows(instance);
    if (instance.isQueryMode)
        rows.end = std::min(rows.end, RFQueryMode::of(instance).CriteriaRowCount() + kFreeCriteriaRows);
    if (const int step = rfWebPageStep(instance)) {
        // With 45 rows and a step of 20, firstRow 40 gives 40 to 45, and 100 is drawn back to 44.
        // Without rows both ends are 0. The sum has 64 bits, since first + step could overflow an
        // int.
        rows.first = std::clamp(firstRow, 0, std::max(rows.end - 1, 0));
        rows.end = int(std::min<int64_t>(rows.end, int64_t(rows.first) + step));
    }
    return rows;
}

// m_before is copied before set replaces the paging, so pages that stand in one another must end
// in reverse order.
RFWritingPage::RFWritingPage(RFInstance& instance, int firstRow, int endRow, int rowsPerPage)
    : m_instance(instance), m_before(instance.states.of<RFWebPaging>()) {
    set({true, rowsPerPage, firstRow, endRow});
}

RFWritingPage::~RFWritingPage() {
    set(m_before);
}

// The destructor comes through here too, so the metrics and totals follow the return to the
// earlier paging as well.
void RFWritingPage::set(const RFWebPaging& paging) {
    m_instance.states.of<RFWebPaging>() = paging;
    ++m_instance.metricsGeneration; // browsers have letters of any size
    m_instance.totals->pageChanged();
}
