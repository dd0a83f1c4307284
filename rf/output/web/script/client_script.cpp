// The client object and its rows; client_columns.cpp has the columns.
#include "rf/output/web/script/client_script.h"
#include "platform/rows_by.h"

#include "rf/engine/definition/table/table.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/kinds/button.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/render/paint/backgrounds.h"
#include "rf/engine/report/colors.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/engine/rows/store/items.h"
#include "rf/output/web/page_context.h"
#include "rf/output/web/posts/page_request.h"
#include "rf/output/web/posts/post_names.h"
#include "rf/output/web/script/regional_formats.h"

#include <algorithm>
#include <chrono>
#include <cstdio>

namespace {

// A preview can still hide any of them. `always` needs nothing else, withButtons needs
// cvNetButtonRendering, forInput takes that or inputForm, and withQueryMode looks at
// queryModeRendering alone.
enum class Offered { always, withButtons, withQueryMode, forInput };
struct ButtonAction {
    std::u16string_view name;
    Offered offered;
};
using enum Offered;
// Indexed by RFButtonAction, so the rows must follow the order of its values; a row added or moved
// here alone makes buttons post another action's name.
constexpr CVRowsBy<RFButtonAction, ButtonAction> kButtonActions({
    {u"", always},
    {u"Retrieve", always},
    {u"Retrieve", always},
    {u"Cancel", withButtons},
    {u"PageNext", always},
    {u"PagePrior", always},
    {u"PageFirst", always},
    {u"PageLast", always},
    {u"Sort", withButtons},
    {u"Filter", withButtons},
    {u"DeleteRow", forInput},
    {u"AppendRow", forInput},
    {u"InsertRow", forInput},
    {u"Update", forInput},
    {u"SaveRowsAs", withButtons},
    {u"Print2", withButtons},
    {u"Preview", withButtons},
    {u"Ruler", withButtons},
    {u"QueryModeOn", withQueryMode},
    {u"QuerySortOn", withQueryMode},
    {u"QueryClear", withQueryMode},
});

// The cast turns a negative action into a huge number, so one comparison catches both ends, and a
// value outside the enumeration falls back to `none`.
const ButtonAction& actionOf(RFButtonAction action) {
    return kButtonActions[size_t(action) < cvValueCount<RFButtonAction>() ? action : RFButtonAction::none];
}

} // namespace

bool rfIsButtonOnPage(RFButtonAction action, const RFWebGenArgs& args) {
    const Offered offered = actionOf(action).offered;
    if (args.instance->units.isPreview && !args.instance->report->settings.print.previewHasButtons)
        return false;
    if (offered == withQueryMode)
        return args.queryModeRendering;
    // With inputForm on and cvNetButtonRendering off, Update gets through here and Sort does not.
    return offered == always || args.cvNetButtonRendering || (offered == forInput && args.inputForm);
}

std::u16string_view rfWebActionName(RFButtonAction action, const RFWebGenArgs& args) {
    return rfIsButtonOnPage(action, args) ? actionOf(action).name : u"";
}

RFWebBand RFWebBand::of(const RFBand& band) {
    // Background and foreground are numbered as headers. Only kinds 4 and 5 keep the band's index;
    // the others get -1, which rfAppendBandElementId takes as the sign of no group.
    constexpr CVRowsBy<RFBandKind, int> kKinds({1, 0, 2, 1, 4, 5, 1, 3}); // by RFBandKind
    const int kind = kKinds[band.kind];
    return {kind, kind >= 4 ? band.index : -1};
}

void rfAppendBandElementId(RFMarkup& out, std::u16string_view client, const RFBand& band, int row) {
    constexpr CVRowsBy<RFBandKind, std::u16string_view> kNames({u"_background", u"_detail", u"_footer", u"_foreground",
                                                                u"_groupheader", u"_grouptrailer", u"_header",
                                                                u"_summary"});
    const bool isOfGroup = RFWebBand::of(band).level >= 0;
    out << client << kNames[band.kind];
    // The bool adds 1, so groups count from 1, while later headers keep their index and header 0
    // has no number. For client "htmlrf" and row 3, group header 0 gives "htmlrf_groupheader1_3"
    // and header 1 gives "htmlrf_header1".
    if (isOfGroup || (band.kind == RFBandKind::header && band.index > 0))
        out << band.index + isOfGroup;
    if (isOfGroup || band.kind == RFBandKind::detail)
        out << u'_' << row;
}

std::u16string rfWebColorText(uint32_t stored) {
    const CVColor color = rfResolveColor(stored);
    char text[8];
    std::snprintf(text, sizeof text, "#%02x%02x%02x", cvRed(color), cvGreen(color), cvBlue(color));
    return std::u16string(text, text + 7);
}

// Made names are kept by the address of the original, so all copies of an unnamed label share one.
// The size is read after the insertion, which makes the first no_name_1. Later insertions into an
// unordered_map leave references to its values valid, so the result can be held while this object
// lives.
const std::u16string& RFClientScript::nameOf(const RFGob& object) {
    const RFGob& named = object.labelOriginal ? *object.labelOriginal : object;
    if (!named.name.empty())
        return named.name;
    const auto [made, isNew] = m_madeNames.try_emplace(&named);
    return isNew ? made->second = rfJoined(u"no_name_", int(m_madeNames.size())) : made->second;
}

bool RFClientScript::isDefined(const RFGob& object) const {
    return m_defined.contains(object.labelOriginal ? object.labelOriginal : &object);
}

void RFClientScript::WriteScriptFunction(RFMarkup& out, std::u16string_view section) {
    // The set keeps the view and not the characters, so `section` must point at text that outlives
    // this object, such as a literal or a result of rfSectionWith.
    if (!m_written.insert(section).second)
        return;
    for (size_t file = 0; file < m_args.scriptFiles.size(); ++file) {
        const std::u16string& address = m_args.scriptFiles[file];
        if (address.empty() || std::ranges::count(rfSectionsOfFile(RFScriptFile(file)), section) == 0)
            continue;
        // Whether or not the address is new, the section's text stays out of the page, because the
        // file brings it.
        if (m_files.insert(address).second)
            dueFiles.push_back(address);
        return;
    }
    // CommonClassHeader is in no file's list: it is written here for a page that holds the class
    // itself, and by rfClientLibrary for the files.
    if (section == u"CommonClass")
        sections.ExpandSection(out, u"CommonClassHeader");
    sections.ExpandSection(out, section);
}

void RFClientScript::writeControlState(RFMarkup& out, bool isPositioned, std::u16string_view paging) {
    const RFRowframe& report = *m_instance.report;
    const std::u16string sort = report.table && !report.table->sort.empty() ? report.table->sort : u"?";
    const int modifiedCount = rfTableModifiedCount(*m_instance.columns);
    const RFDataBuffer& deleted = m_instance.columns->deleted;
    bool isChanged = modifiedCount > 0;
    // A row that was still new when deleted is no change. With nothing modified, two deleted new
    // rows leave this false; one that was not new makes it true and ends the loop.
    for (int row = 0; row < deleted.rowCount() && !isChanged; ++row)
        isChanged = !deleted.row(row).isNew();
    // ExpandSection reads both lists by position, numbers as $0 to $4 and flags as $5 to $9. The
    // fixed false holds the place of $7, so that isReadOnly stays at $8 and isChanged at $9.
    sections.ExpandSection(
        out, u"ControlState",
        {.numbers = {report.RowCount(), report.DeletedCount(), report.FilteredCount(), modifiedCount,
                     m_instance.rowsPerDetail},
         .flags = {m_args.fourGLWeb, m_args.rowFocusIndicator, false, report.settings.isReadOnly, isChanged},
         .a = rfScriptString(sort),
         .b = isPositioned ? u"true" : u"false",
         .d = paging,
         .s = rfWebColorText(GetSysColor(CVSystemColor::highlight))});
}

void RFClientScript::writeControlInfo(RFMarkup& out, int renderFormat, bool hasFormats) {
    const auto message = [](RFMessage text) { return rfJoined(RFScriptText{rfLoadMessage(text, u"%s")}); };
    sections.ExpandSection(out, u"ControlInfo",
                           {.row = m_instance.columns->currentRow,
                            .numbers = {int(m_instance.presentation), renderFormat},
                            .flags = {m_instance.units.isPreview},
                            .a = message(RFMessage::valueRequired),
                            .b = message(RFMessage::itemNotValid),
                            .d = message(RFMessage::criterionNotValid)});
    if (RFWebGenState::of(m_instance).isItemRefused)
        sections.ExpandSection(out, u"MissingItem", {.column = rfCurrentColumn(*m_instance.report)});
    if (m_instance.isQueryMode) {
        sections.ExpandSection(out, u"QueryModeOn");
        if (rfIsQuerySortRow(m_instance, 0))
            sections.ExpandSection(out, u"QuerySortOn");
    } else if (m_args.shareDataRendering && m_args.shareDataRenderingAsSlave) {
        sections.ExpandSection(out, u"ShareData");
    }
    if (!m_instance.isQueryMode && !RFPageRequest::of(m_instance).retrievedBy.empty())
        sections.ExpandSection(out, u"RowsOfSearch");
    if (const RFRowIndicator& indicator = m_instance.view.rowIndicator; m_args.rowFocusIndicator)
        sections.ExpandSection(
            out, u"RowFocusIndicator",
            {.numbers = {indicator.x, indicator.y}, .flags = {indicator.kind == RFRowIndicator::Kind::frame}});
    if (hasFormats)
        rfWriteRegionalFormats(out, sections, m_instance.formats.region());
}

void RFClientScript::writeContext(RFMarkup& out, std::u16string_view context) {
    const RFWebGenState& page = RFWebGenState::of(m_instance);
    RFMarkup saved;
    for (const int64_t name : RFPostNames::ofUser().latest())
        saved << std::u16string_view(saved.empty() ? u"" : u",") << name;
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    const std::u16string madeAt = ShrIntegerText(std::chrono::duration_cast<std::chrono::milliseconds>(now).count());
    sections.ExpandSection(
        out, u"AssignContext",
        {.numbers = {page.generation}, .a = rfScriptString(context), .b = madeAt, .d = saved.view()});
    RFMarkup refusals;
    // Refusals are kept by row id, but the script gets the row's present position. A row not found
    // in the primary buffer is left out, so the separator goes by what has been written and not by
    // the loop: if the first is dropped, the second still starts without a comma.
    for (const RFWebGenState::Refusal& each : page.refusals)
        if (const int row = m_instance.columns->primary.FindRowById(each.row); row >= 0)
            refusals << std::u16string_view(refusals.empty() ? u"[" : u",[") << row << u',' << rfScriptString(each.why)
                     << u']';
    if (!refusals.empty())
        sections.ExpandSection(out, u"RefusedRows", {.a = refusals.view()});
    RFMarkup found;
    for (const RFWebGenState::Found& row : page.found)
        found << (found.empty() ? u"[" : u",[") << row.before << u',' << row.now << u']';
    // Goes by `answered` and not by `found`, so the list may be empty. A row that moved from 2 to
    // 5 reads [2,5].
    if (page.answered != 0)
        sections.ExpandSection(out, u"FoundRows", {.numbers = {page.answered}, .a = found.view()});
}

void RFClientScript::writeRowKey(RFMarkup& out, int row) {
    // One buffer serves every row, so the key must be written out before the next call clears it.
    rfAppendRowKey(m_key.clear(), *m_instance.columns, m_instance.columns->primary.row(row));
    out << RFScriptText{m_key.view()};
}

// The section has to open the call that the last line closes. Key, status and items follow in that
// order, the items from column 1: a count() of 4 gives items 1, 2 and 3.
void RFClientScript::WriteClientRow(RFMarkup& out, int row) {
    const RFColumnTable& table = *m_instance.columns;
    sections.ExpandSection(out, u"RowCreation", {.row = row});
    writeRowKey(out, row);
    out << u',' << int(table.primary.row(row).status());
    for (int column = 1; column < table.count(); ++column)
        out << u',' << RFScriptValue{table.primary.item(row, column)};
    out << u");\r\n";
}

void RFClientScript::WriteClientRowInfo(RFMarkup& out, int row, bool hasRow) {
    // With hasRow no key is written here and the id follows the section directly, so that
    // section's text must end where a comma can come next.
    sections.ExpandSection(out, hasRow ? u"RowInfoCreationWithKey" : u"RowInfoCreation", {.row = row});
    if (!hasRow)
        writeRowKey(out, row);
    out << u',' << m_instance.columns->primary.row(row).id;
    // Rows count from 0 here and from 1 in rfIsRowSelected. Any result but 1 ends the call after
    // the id, without colour or flag.
    if (rfIsRowSelected(*m_instance.report, row + 1) == 1) {
        const auto color =
            uint32_t(rfInstanceEvalInteger(m_instance, row, m_instance.report->detail->background.color, kNoColor));
        // kNoColor is both the default of the evaluation and a mask: a value that has any of its
        // bits becomes transparent and does not reach rfWebColorText.
        out << u",\"" << (color & kNoColor ? u"transparent" : rfWebColorText(color)) << u"\",1";
    }
    out << u");\r\n";
}
