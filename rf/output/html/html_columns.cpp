// A column as the control that its edit style asks for; html_lists.cpp has those that drop down.
#include "rf/output/html/html_renderer.h"

#include "rf/engine/objects/captions.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/edit_text.h"
#include "rf/engine/objects/columns/item_codes.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/bands/reading.h"

// Row 3 and column 2 of htmlrf give htmlrf_3_2. The view lies in m_id and changes with the next
// call, so a caller that needs it longer copies it, as the radio buttons do.
std::u16string_view RFHTMLRenderer::cellId(const RFColumnGob& column, int row) {
    return (m_id.clear() << args.objectName << u'_' << row << u'_' << int(column.column)).view();
}

// Keeps the words of each field and makes them again only where the name or the tip is an
// expression, which may differ from row to row. A page that is not spoken gets an empty text.
const std::u16string& RFHTMLRenderer::wordsOf(const RFDataGob& field) {
    const auto [words, isNew] = m_words.try_emplace(&field);
    const auto varies = [](const RFProperty& property) { return property && !property->isConstant(); };
    if (!args.isSpoken || (!isNew && !varies(field.accessibility.name) && !varies(field.tooltip.tip)))
        return words->second;
    words->second =
        rfSpokenAttributes(rfSpokenName(m_instance, field, rowOf(field)), evaluated(field.tooltip.tip, field));
    words->second += rfMustBeFilled(m_instance, field) ? u" ARIA-REQUIRED=true" : u"";
    return words->second;
}

// Fills what the controls of columns share. Name and events lie in buffers of the renderer that
// the next element overwrites, so a tag is written before another one is made. Callers change the
// tag afterwards where their control differs.
RFControlTag RFHTMLRenderer::controlTag(const RFColumnGob& column, RFWebItem& item, std::u16string_view section,
                                        RFHTMLTemplateArgs of, std::u16string_view hookAttributes, bool hasName) {
    // Column 5 with tab index 10 gives colno=5 tabseq=10; one outside the tab order has no tabseq.
    // events() adds these marks only where the script hooks the events.
    std::u16string marks;
    if (args.hooksEvents()) {
        marks = rfJoined(u" colno=", int(column.column), hookAttributes);
        marks += of.autoSelect ? u" autoselect=1" : u"";
        marks += item.style.tabIndex == kNotInTabOrder ? u"" : rfJoined(u" tabseq=", int(item.style.tabIndex));
    }
    of.column = column.column;
    item.style.isEnabled = !args.controlDisable;
    m_hasFields |= m_elements.isOpen(item.style);
    RFControlTag tag{
        {&item.style, events(column, item.row, section, of, marks), evaluated(column.appendedHtml, column)},
        GetElementName(column, item.row),
        item.text};
    if (hasName)
        tag.spoken = wordsOf(column);
    tag.isReadOnly = m_instance.report->settings.isReadOnly;
    if (args.hasEvents() && args.shareDataRendering)
        tag.id = cellId(column, item.row);
    return tag;
}

void RFHTMLRenderer::WriteEditColumn(const RFColumnGob& column, RFWebItem& item) {
    const RFWebField field = m_elements.fieldOf(column, item);
    m_hasCalendar |= field.hasCalendar;
    std::u16string marks, secret;
    // A calendar wins over the letter case: a field that has both gets only iscalendar.
    if (args.hooksEvents())
        marks = field.hasCalendar   ? u" iscalendar=1"
                : field.filtersKeys ? rfJoined(u" casetype=", field.letterCase)
                                    : u"";
    RFControlTag tag =
        controlTag(column, item, field.events, {.numbers = {field.letterCase}, .autoSelect = field.selectsAll}, marks);
    RFWebStyle& style = item.style;
    // In characters: a width of 700 with characters of 70 gives 10. averageCharWidth is never 0,
    // so it can divide.
    tag.size = style.width / style.averageCharWidth;
    tag.limit = field.limit;
    // The value is the edit text instead of item.text, and secret holds it until the tag is
    // written.
    if (field.isPassword)
        tag.value = secret = rfInstanceGetEditText(m_instance, item.row, column);

    LayeredForm form(*this, style);
    if (!field.isOneLine) {
        // The tag points at the style, so the overflow set here still reaches the text area. A
        // column that grows gets automatic scrolling, whatever its field asks for.
        style.overflow = column.flags.has(RFObjectFlag::heightAutosize) ? RFWebOverflow::automatic : field.overflow;
        m_writer->WriteTextArea(tag, style.lineCount, field.wraps);
    } else {
        m_writer->WriteTextInput(tag, field.isPassword);
    }
    form.close();
}

// A box with a caption is named by it. Others get the column's name as an attribute for screen readers.
RFControlTag RFHTMLRenderer::choiceTag(const RFColumnGob& column, RFWebItem& item, bool isRadioButton, bool hasWords) {
    // A check box with the values Y and N gets checkvalue="Y" uncheckvalue="N"; a column of
    // another edit style has no marks here.
    std::u16string marks;
    if (const auto* box = column.editAs<RFCheckBoxSettings>(); box && args.hasEvents())
        marks = rfJoined(u" checkvalue=\"", RFAttributeText{box->on}, u"\" uncheckvalue=\"", RFAttributeText{box->off},
                         u'"');
    const bool isReadOnly = !m_elements.isOpen(item.style);
    // A read-only choice whose events are still wanted: they are asked for as guarded ones, and
    // the attributes are handed on as the guard too.
    const bool isGuarded = isReadOnly && args.cvNetReadOnlyEvents;
    // The marks go in twice because only one way is taken: as .s into the sections of events, or
    // behind the hook attributes where the script attaches the events.
    RFControlTag tag = controlTag(column, item, RFWebElements::eventsOfChoice(isRadioButton, isGuarded), {.s = marks},
                                  rfJoined(marks, std::u16string_view(isGuarded ? u" cvnetreadonly=1 " : u""),
                                           std::u16string_view(args.hasResourceCallback ? u" HIDEFOCUS " : u"")),
                                  !hasWords);
    tag.isReadOnly = isReadOnly;
    tag.guard = isGuarded ? tag.attributes : u"";
    return tag;
}

// A box and its label: in a cell of the item's own element, or in the flow of the text.
void RFHTMLRenderer::writeChoice(RFControlTag tag, const RFWebStyle& item, const CVRect& cell, std::u16string_view text,
                                 bool isRadioButton, bool isTextLeft) {
    // The tag is a copy of the caller's, for its style points at a place that ends with this call.
    // Without placed objects box and label carry no style and simply follow each other.
    const RFWebChoicePlaces places = rfWebChoicePlaces(m_items, item, cell, !text.empty(), isTextLeft);
    const RFWebStyle &box = places.box, &label = places.label;
    tag.style = m_placesObjects ? &box : nullptr;

    const std::u16string id = rfJoined(tag.id, u"_t"), caption = rfCaptionText(text);
    const auto writeLabel = [&] {
        m_writer->writeElement(u"SPAN", {.style = m_placesObjects && !text.empty() ? &label : nullptr, .id = id});
        m_out << RFElementText{caption, RFElementText::Blanks::neverBreak} << u"</SPAN>";
    };
    const bool isLabelled = args.isSpoken && !caption.empty(); // a click on the words counts
    m_out << (isLabelled ? u"<LABEL>" : u"");
    if (isTextLeft)
        writeLabel();
    m_writer->writeChoiceBox(tag, isRadioButton, item.tabIndex == kNotInTabOrder ? kUnset : item.tabIndex);
    if (!isTextLeft)
        writeLabel();
    m_out << (isLabelled ? u"</LABEL>\r\n" : u"\r\n");
}

// False for a row that the buffer does not have, so such a box is not spoken as undecided.
static bool isNull(const RFColumnGob& column, int row) {
    const RFDataBuffer& rows = column.band->instance.columns->primary;
    return rows.isRow(row) && rows.item(row, column.column).isNull();
}

void RFHTMLRenderer::WriteCheckBoxColumn(const RFColumnGob& column, RFWebItem& item) {
    const RFCheckBoxSettings& box = *column.editAs<RFCheckBoxSettings>();
    RFControlTag tag = choiceTag(column, item, false, !box.text.empty());
    tag.isChecked = rfItemHolds(m_instance, column, item.row, box.on);
    tag.value = args.isLive ? item.text : box.on; // a plain form sends it when the box is ticked
    const std::u16string spoken = rfJoined(tag.spoken, u" ARIA-CHECKED=mixed ");
    // Nobody has said no. Of the boxes that people can tick, the page's script knows it.
    if ((!args.isLive || tag.isReadOnly) && args.isSpoken && !tag.isChecked && isNull(column, item.row))
        tag.spoken = spoken;
    tag.id = cellId(column, item.row);
    item.style.overflow = RFWebOverflow::hidden;
    LayeredForm form(*this, item.style, true);
    writeChoice(tag, item.style, {0, 0, item.style.width, item.style.height}, box.text, false,
                column.edit.has(RFEditOption::leftText));
    form.close();
}

// In the flow of a text the buttons run across.
void RFHTMLRenderer::WriteRadioButtonsColumn(const RFColumnGob& column, RFWebItem& item) {
    const std::vector<RFCodeTableEntry>& entries = column.codeTable(m_instance).entries;
    const int count = int(entries.size());
    const RFWebButtonGrid grid(column, item.style, count);
    const bool isTextLeft = column.edit.has(RFEditOption::leftText);
    const bool isInLayer = m_placesObjects && args.browser.isOldNetscape();
    const std::u16string baseId(cellId(column, item.row));
    // Each button has its entry's words, so the column's name goes to the group around them.
    RFControlTag tag = choiceTag(column, item, true, true);

    const std::u16string group = args.isSpoken ? u" ROLE=radiogroup" + wordsOf(column) : u"";
    LayeredForm form(*this, item.style, true, group);
    for (int index = 0; index < count; ++index) {
        const RFCodeTableEntry& entry = entries[size_t(index)];
        tag.isChecked = rfItemHolds(m_instance, column, item.row, entry.value);
        // Only a chosen button has the bare id of the cell. With the second of three chosen, row 3
        // and column 2 give htmlrf_3_2_0, htmlrf_3_2 and htmlrf_3_2_2.
        const std::u16string id = tag.isChecked ? baseId : rfJoined(baseId, u'_', index);
        // Browsers let one button of a name be chosen. Read-only buttons of the detail band have a
        // name each, with the index before the row: htmlrf_status_1_3 instead of htmlrf_status_3.
        const std::u16string name = rfJoined(isInLayer ? u"" : args.objectName + u'_',
                                             GetElementName(column, item.row, tag.isReadOnly ? index : -1));
        tag.id = id;
        tag.name = name;
        tag.value = entry.value;
        // Three across break the line before buttons 3 and 6, counted from 0.
        if (!m_placesObjects && index > 0 && index % grid.across == 0)
            m_out << u"<BR>\r\n";
        writeChoice(tag, item.style, grid.cell(index), entry.display, true, isTextLeft);
    }
    form.close();
}

void RFHTMLRenderer::WriteQuerySortColumn(const RFColumnGob& column, RFWebItem& item) {
    const std::vector<RFCodeTableEntry>& choices = rfQuerySortChoices().entries;
    const int chosen = rfQuerySortChoices().findDisplay(item.text);
    LayeredForm form(*this, item.style);
    m_writer->WriteSelect(controlTag(column, item, u"InputEventsWithAcceptText"));
    for (int index = 0; const RFCodeTableEntry& choice : choices) {
        // A text that names no choice selects the last one: with three choices, index 2.
        const bool isChosen = index++ == (chosen < 0 ? int(choices.size()) - 1 : chosen);
        m_writer->WriteOption(choice.display, choice.display, isChosen);
    }
    m_out << u"</SELECT>";
    form.close();
}
