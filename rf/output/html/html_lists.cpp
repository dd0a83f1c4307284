// Columns that drop a list down: the browser's own, or a field with an arrow and a frame that follows the page.
#include "rf/output/html/html_renderer.h"

#include "rf/engine/definition/output/output_settings.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/drop_down_report.h"
#include "rf/engine/render/paint/backgrounds.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/html/html_pages.h"
#include "rf/output/web/css.h"
#include "runtime/text/text.h"

#include <algorithm>

// People may type into the list of a report, but not into that of a code table.
static bool allowsTyping(const RFColumnGob& column) {
    return column.edit.control().listsReport && column.edit.has(RFEditOption::allowEdit);
}

bool RFHTMLRenderer::UsesDynamicDropDowns() const {
    // One condition that fails sends the column back to the browser's own SELECT. The frames have
    // places of their own, so they need placed objects as well as script.
    return args.browser.isMsie() && args.dropDownFrames && !args.suppressDynamicOptions && args.hasResourceCallback &&
           args.hasEvents() && m_placesObjects;
}

void RFHTMLRenderer::writeListColumn(const RFColumnGob& column, RFWebItem& item) {
    const std::vector<ListEntry> entries = rfWebListEntries(m_instance, column);
    // Points into entries, and the options below know the chosen one by its address. Of two
    // entries with equal data only one is marked.
    const ListEntry* const selected = rfWebChosenEntry(m_instance, column, item, entries);
    const bool isListed = selected != nullptr;
    // Of a long list only the chosen option is written; the others reach the page once, in the
    // script's array.
    const bool isLong = args.hasEvents() && entries.size() > kLongestListInField;

    if (UsesDynamicDropDowns())
        return writeDynamicList(column, item, entries);
    // The insertion comes last in the condition: it marks the column as written, and may do so
    // only where the array is written at once. Later rows find the name and skip it.
    if ((isLong || (args.hasEvents() && args.shareDataRendering)) &&
        m_listsWritten.insert(m_script.nameOf(column)).second)
        writeOptionArray(column, entries);

    LayeredForm form(*this, item.style);
    RFControlTag tag = controlTag(column, item, u"InputEventsWithAcceptText");
    const std::u16string marks = rfJoined(tag.attributes, std::u16string_view(isLong ? u" islong=1" : u""));
    tag.attributes = marks;
    m_writer->WriteSelect(tag);
    const bool hasEmpty = std::ranges::any_of(entries, [](const ListEntry& entry) { return entry.display.empty(); });
    // An empty text that no entry stands for gets a chosen empty option. In query mode a filled
    // field is offered an empty one too, unless the list has one, so that the criterion can be
    // taken back.
    if (item.text.empty() ? !isListed : m_instance.isQueryMode && !hasEmpty)
        m_writer->WriteOption(u"", u"", item.text.empty());
    const bool isQuiet = args.hasEvents() && item.row >= m_range.first + kRowsToldAtOnce;
    for (const ListEntry& entry : entries)
        if (!isLong || &entry == selected)
            m_writer->WriteOption(entry.data, entry.display, &entry == selected, isQuiet);
    // A value outside the list becomes an option of its own, at the end. Without a chosen option
    // browsers would show the first one, as if it were the value.
    if (!isListed && !item.text.empty()) {
        const ListEntry own = rfWebUnlistedEntry(m_instance, column, item);
        m_writer->WriteOption(own.data, own.display, true);
    }
    m_out << u"</SELECT>";
    form.close();
}

void RFHTMLRenderer::writeOptionArray(const RFColumnGob& column, std::span<const ListEntry> entries) {
    RFMarkup& script = m_writer->script();
    m_script.writeOptions(script, column, entries);
    // Null for a code table, which needs no more than its options.
    RFDropDownReport* const report = RFDropDownReport::of(m_instance, column);
    if (!report || !args.shareDataRendering)
        return;
    const RFHtmlGenRuntimeOptions& child = report->child().report->output->htmlGen->runtime;
    const RFDropDownSettings& settings = *column.editAs<RFDropDownSettings>();
    if (child.masterObjectName.empty())
        return;
    // A column dept of htmlrf gives htmlrf.dept_DDRFObj. It is built from htmlrf.dept_options and
    // so follows writeOptions in the script.
    const std::u16string member = args.objectName + u'.' + rfScriptIdentifier(m_script.nameOf(column));
    script << member << u"_DDRFObj = new HTRF_DDRFClass(" << args.objectName << u',' << member << u"_options,"
           << report->child().columns->numberOf(settings.dataColumn) << u','
           << report->child().columns->numberOf(settings.displayColumn) << u',' << RFScriptText{m_script.nameOf(column)}
           << u',' << int(column.column) << u");\r\n";
    if (child.shareDataRenderingAsSlave)
        script << member << u"_DDRFObj.share(window." << rfScriptVariable(child.masterObjectName) << u");\r\n";
}

void RFHTMLRenderer::writeDynamicList(const RFColumnGob& column, RFWebItem& item, std::span<const ListEntry> entries) {
    // Only the list of a report in a browser below version 7 takes the other section.
    const std::u16string_view section = !column.edit.control().listsReport || args.browser.version >= 7
                                            ? u"InputEventsDDRFText"
                                            : u"InputEventsDDRFTextIE6";
    RFControlTag tag = controlTag(column, item, section, {.autoSelect = true}, u" isddrf=1");
    tag.id = cellId(column, item.row);
    // Replaces the answer for the whole report: the field of a code table is closed to typing in
    // any case.
    tag.isReadOnly = !allowsTyping(column);
    item.style.alignment = RFWebAlignment::left;
    m_writer->WriteTextInput(tag);

    RFWebStyle inside = item.style;
    // The greater of the border's width and 1 for a thin border, so kUnset, which is -1, never
    // counts.
    const int32_t inset = m_items.fromPixels(std::max<int>(item.style.borderWidth, item.style.hasThinBorder));
    // x stays, so one inset off the width keeps the right edge within the border. y moves down, so
    // the height loses two: from y 10 and height 20 an inset of 2 makes 12 and 16, which ends at
    // 28 of 30.
    inside.width = std::max(inside.width - inset, 0);
    inside.y += inset;
    inside.height = std::max(inside.height - 2 * inset, 0);
    m_scratch.clear() << tag.attributes;
    m_script.sections.ExpandSection(m_scratch, u"DDRFCellControlId", {.row = item.row, .column = column.column});
    m_writer->WriteDropDownArrow(tag.name, m_scratch.view(), inside, m_items.isInPixels());

    // One frame serves all rows of the column.
    if (m_listsWritten.insert(m_script.nameOf(column)).second) {
        writeOptionArray(column, entries);
        writeDropDownFrame(column, item.style, entries);
    }
}

// Rows of a list have the ids "NAME_detail_0" and so on, whether they come from a report or from a code table.
static std::u16string rowsOfCodes(std::span<const RFWebListEntry> entries, const RFWebStyle& field,
                                  const std::u16string& id) {
    RFMarkup table;
    table << u"<TABLE WIDTH=100% CELLSPACING=0";
    if (field.font)
        table << u" STYLE=\"" << RFAttributeText{u"font:" + field.font->shorthand()} << u'"';
    table << u">\r\n";
    for (int index = 0; const RFWebListEntry& entry : entries)
        table << u"<TR><TD id=\"" << id << u"_detail_" << index++ << u"\" NOWRAP>" << RFElementText{entry.display}
              << u"</TD></TR>\r\n";
    return std::u16string((table << u"</TABLE>\r\n").view());
}

RFHTMLRenderer::DropDownList RFHTMLRenderer::listOfReport(const RFColumnGob& column, const RFWebStyle& field,
                                                          RFDropDownReport& report, const std::u16string& id) {
    constexpr int kBelowRowsPixels = 6;
    const int percent = column.editAs<RFDropDownSettings>()->percentWidth;
    const RFRenderedChild child = rfRenderDropDownHTML(args, report.child(), id);
    // A percentage of 150 makes a field of 2000 drop a list of 3000; 0 keeps the field's width.
    // The products are made in 64 bits, as they can pass the range of a length. Twice the field's
    // width is the greatest height, which the rows below only lower.
    DropDownList list{percent > 0 ? int64_t(field.width) * percent / 100 : field.width, 2 * int64_t(field.width),
                      uint32_t(report.child().report->settings.background.color), child.name};
    if (child.heightInPixels > 0)
        list.height = std::min<int64_t>(list.height, m_items.fromPixels(child.heightInPixels + kBelowRowsPixels));
    // Otherwise the script makes the rows of the list from its options.
    if (!args.scriptCallbackDDRF || ShrEqualsIgnoringCase(m_script.nameOf(column), args.exemptedScriptCallbackDDRF))
        list.rows = child.markup;
    return list;
}

void RFHTMLRenderer::writeDropDownFrame(const RFColumnGob& column, const RFWebStyle& field,
                                        std::span<const ListEntry> entries) {
    const std::u16string& name = m_script.nameOf(column);
    const std::u16string id = args.objectName + u'_' + rfScriptIdentifier(name);
    RFDropDownReport* const report = RFDropDownReport::of(m_instance, column);
    // A code table's frame has room for its entries and one more: 5 entries under a field of 20
    // give a height of 120.
    const DropDownList list = report ? listOfReport(column, field, *report, id)
                                     : DropDownList{field.width, int64_t(field.height) * int64_t(entries.size() + 1),
                                                    kWhite, id, rowsOfCodes(entries, field, id)};
    const auto length = [&](int64_t value) {
        return RFLengthText{int32_t(std::min<int64_t>(value, INT32_MAX)), m_items.isInPixels()};
    };
    const std::u16string quoted = rfScriptString(name);
    // Refers to id and list, which must last until the sections are expanded.
    const RFHTMLTemplateArgs of{
        .object = quoted, .numbers = {int(entries.size())}, .a = id, .b = list.name, .s = args.objectName};
    RFMarkup frame;
    // The attribute selected counts from 1: a current row of 0 gives 1, and a code table has 0.
    frame << u"<iframe src=\"javascript:false;\" id=\"" << id
          << u"_frame\" marginheight=\"0\" marginwidth=\"0\" noresize frameborder=\"0\" scrolling=\"no\" "
             u"style=\"position:absolute;display:none;\"></iframe>\r\n<div id=\""
          << id << u"_ddrf\" selected=\"" << (report ? report->child().columns->currentRow + 1 : 0)
          << u"\" style=\"position:absolute;display:none;width:" << length(list.width) << u";height:"
          << length(list.height) << u";z-index:32767;border:1px solid black;overflow:auto;background-color:"
          << (list.color & (kNoColor | kWindowColor) ? u"#FFFFFF" : rfCssColor(list.color, args.browser)) << u";\" ";
    m_script.sections.ExpandSection(frame, u"InputEventsDDRF", of);
    m_script.sections.ExpandSection(frame << u">\r\n<script language=\"JavaScript\">\r\n", u"DropDownRFFrame", of);
    frame << u"\r\n</script>\r\n";
    // The same script goes into the frame's own markup and into m_frameScript.
    m_script.sections.ExpandSection(m_frameScript, u"DropDownRFFrame", of);
    m_frameScript << u"\r\n";
    // An empty place for rows that the script makes. rowsOfCodes writes a table even for no
    // entries, so only the list of a report comes here without rows.
    if (list.rows.empty())
        frame << u"<div id=\"" << id << u"_ddrf_rows\"></div>\r\n";
    m_frames += (frame << list.rows << u"</div>\r\n").view();
}
