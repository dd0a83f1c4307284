// A column as the control that its edit style asks for.
#include "rf/output/xhtml/xhtml_renderer.h"

#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/captions.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/edit_text.h"
#include "rf/engine/objects/columns/item_codes.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/bands/reading.h"
#include "rf/output/web/page_parts.h"

#include <algorithm>

// A style sheet has one name for all rows.
void RFXHTMLRenderer::nameElement(ShrXmlNode& element, const RFDataGob& field) {
    if (args.buildingTemplate)
        return;
    const int row = args.xmlWeb ? kFirstRow : rowOf(field);
    // Keyed by the field's address, so a constant name is worked out once however many rows are
    // written. Outside XML a name given by an expression is evaluated again for each row.
    const auto [name, isNew] = m_spokenNames.try_emplace(&field);
    if (isNew || (!args.xmlWeb && field.accessibility.name && !field.accessibility.name->isConstant()))
        name->second = rfSpokenName(m_instance, field, row);
    element.setAttribute(u"aria-label", name->second);
    // Unlike the name, the hint is not kept but evaluated at each call.
    if (const std::u16string_view hint = rfInstanceEvalStringProperty(m_instance, row, field.tooltip.tip);
        !hint.empty())
        element.setAttribute(u"title", hint);
    if (rfMustBeFilled(m_instance, field))
        element.setAttribute(u"aria-required", u"true");
}

// What differs by row stays out of an export template: it would be merged into all rows.
void RFXHTMLRenderer::finishControl(ShrXmlNode& control, const RFColumnGob& column, const RFWebStyle& style,
                                    std::u16string_view section, RFHTMLTemplateArgs of) {
    if (args.buildingTemplate)
        return;
    // An unset index writes no attribute and leaves the control to the browser's order. The marker
    // for a field outside that order is written with its sign turned.
    if (style.tabIndex != kUnset)
        control.setAttribute(u"tabindex",
                             rfJoined(style.tabIndex == kNotInTabOrder ? -kNotInTabOrder : int(style.tabIndex)));
    if (args.controlDisable)
        control.setAttribute(u"disabled", u"disabled");
    // The arguments are a copy, so filling in the column does not touch the caller's.
    of.column = column.column;
    // A control that already has a label keeps it. As nameElement is skipped then, such a control
    // gets no title and no aria-required here either.
    if (!control.attribute(u"aria-label"))
        nameElement(control, column);
    addEvents(control, column, section, of);
    addAppended(control, column, column.appendedHtml);
}

// The style is completed before SetCommonAttributes writes it out, so changes to overflow belong
// above that call. Events and the attributes shared by controls come last, through finishControl.
void RFXHTMLRenderer::WriteEditColumn(const RFColumnGob& column, RFWebItem& item) {
    const RFWebField options = m_elements.fieldOf(column, item);
    // Once one field has a calendar the flag stays set, whatever later fields say.
    m_hasCalendar |= options.hasCalendar;
    RFWebStyle& style = item.style;
    const bool isArea = !options.isOneLine;
    ShrXmlNode& field = addField(isArea ? u"textarea" : u"input");
    if (!isArea)
        field.setAttribute(u"type", options.isPassword ? u"password" : u"text");
    field.setAttribute(u"name", GetElementName());
    if (options.limit > 0)
        field.setAttribute(u"maxlength", rfJoined(options.limit));
    if (isArea) {
        // An area that grows with its text gets automatic overflow and no rows attribute, which
        // would fix its height.
        style.overflow = column.flags.has(RFObjectFlag::heightAutosize) ? RFWebOverflow::automatic : options.overflow;
        if (!column.flags.has(RFObjectFlag::heightAutosize) && style.lineCount > 0)
            field.setAttribute(u"rows", rfJoined(int(style.lineCount)));
        if (!args.xmlWeb && item.text.starts_with(u'\n')) // browsers skip the first line feed
            field.addText(u"\n");
        // The value goes in after the extra line feed: "\nabc" is written with two feeds, of which
        // the browser drops the first.
        addValue(field.setAttribute(u"wrap", options.wraps ? u"soft" : u"off"), item.text);
    } else {
        // Whole characters only: a width of 100 at 7 to a character gives 14. A field narrower
        // than one character gets no size.
        if (const int size = style.width / style.averageCharWidth; size > 0)
            field.setAttribute(u"size", rfJoined(size));
        const bool hasSecret = options.isPassword && !args.buildingTemplate;
        field.setAttribute(u"value", hasSecret ? rfInstanceGetEditText(m_instance, item.row, column) : item.text);
    }
    SetCommonAttributes(field, style, {}, isArea ? u"resize:none;" : u"");
    if (rfWebIsProtected(style) && !args.buildingTemplate)
        field.setAttribute(u"readonly", u"readonly");
    // Only the first number is given here, as addEvents fills the next two with the kind and level
    // of the band.
    finishControl(field, column, style, options.events,
                  {.numbers = {options.letterCase}, .autoSelect = options.selectsAll});
}

void RFXHTMLRenderer::writeListColumn(const RFColumnGob& column, RFWebItem& item) {
    writeList(column, item, false);
}

void RFXHTMLRenderer::WriteQuerySortColumn(const RFColumnGob& column, RFWebItem& item) {
    writeList(column, item, true);
}

// Serves both the column's own list and the choices of a query's sort row. A chosen entry is held
// as a pointer into entries, so the vector must be complete before it is looked up and must not
// change afterwards.
void RFXHTMLRenderer::writeList(const RFColumnGob& column, const RFWebItem& item, bool isQuerySort) {
    std::vector<RFWebListEntry> entries;
    // The sort choices serve as their own data, so the displayed word is also the value sent back.
    if (isQuerySort) {
        for (const RFCodeTableEntry& choice : rfQuerySortChoices().entries)
            entries.push_back({choice.display, choice.display});
    } else if (!args.buildingTemplate) {
        entries = rfWebListEntries(m_instance, column);
    }
    // Query mode puts an empty choice first, so that a criterion can be left out. It has to go in
    // before the lookup below, since an insertion would invalidate the pointer.
    if (m_instance.isQueryMode && !isQuerySort)
        entries.insert(entries.begin(), RFWebListEntry{});
    const RFWebListEntry* chosen = rfWebChosenEntry(m_instance, column, item, entries);
    // Sorting falls back on the last choice, which relies on the table of choices not being empty.
    if (isQuerySort && !chosen)
        chosen = &entries.back();

    // A style sheet has each list once.
    const bool isLong = !args.xmlWeb && args.hasEvents() && entries.size() > kLongestListInField;
    // The insertion succeeds for the first row only, so the script has the column's options once,
    // however many rows show the list.
    if (isLong && m_listsWritten.insert(&column).second) {
        script.writeOptions(m_scratch.clear(), column, entries);
        takeScript(m_scratch.view());
    }

    ShrXmlNode& list = addField(u"select").setAttribute(u"name", GetElementName());
    if (isLong)
        list.setAttribute(u"islong", u"1");
    SetCommonAttributes(list, item.style);
    finishControl(list, column, item.style, u"InputEventsWithAcceptText");
    const auto addOption = [&](const RFWebListEntry& entry, bool isSelected) -> ShrXmlNode& {
        ShrXmlNode& option = list.addElement(u"option").setAttribute(u"value", entry.data);
        option.addText(entry.display);
        if (isSelected && !args.xmlWeb && args.hasEvents() && item.row >= args.rows.first + kRowsToldAtOnce)
            option.setAttribute(u"aria-selected", u"false");
        return isSelected ? option.setAttribute(u"selected", u"selected") : option;
    };
    // Compared by address, so of two entries with equal data just one is selected. A long list
    // writes no more than its chosen entry: a field then holds one option instead of hundreds, and
    // the rest come from the script.
    for (const RFWebListEntry& entry : entries)
        if (!isLong || &entry == chosen)
            addOption(entry, &entry == chosen);
    if (chosen)
        return;
    // A value that the list lacks gets an option of its own, since the browser would otherwise
    // show the first entry as selected. In XML it is marked as an addition.
    ShrXmlNode& unlisted = addOption(rfWebUnlistedEntry(m_instance, column, item), true);
    if (args.xmlWeb)
        unlisted.setAttribute(u"notinoption", u"true");
}

// A check box, which has no index, or a radio button, with its label. Gives the input.
ShrXmlNode& RFXHTMLRenderer::addChoice(ShrXmlNode& box, const RFColumnGob& column, const RFWebStyle& item,
                                       const CVRect& cell, std::u16string_view label, int index, bool isTextLeft) {
    const bool isRadioButton = index >= 0, isReadOnly = rfWebIsProtected(item) && !args.buildingTemplate;
    // Part of the class names: button 2 has "_css_2" for its input and "_content_2" for its label,
    // while a check box has no number.
    const std::u16string number = isRadioButton ? rfJoined(u'_', index) : u"";
    RFWebChoicePlaces places = rfWebChoicePlaces(m_items, item, cell, !label.empty(), isTextLeft);
    places.label.breaksAnywhere = true;
    ShrXmlNode& input = box.addElement(u"input");
    SetCommonAttributes(input, places.box, u"_css" + number);
    input.setAttribute(u"type", isRadioButton ? u"radio" : u"checkbox");
    // Radio buttons with one name form a group in the browser. Those of a read-only field get
    // their index in the name and so stand apart; a check box passes -1, which adds nothing.
    input.setAttribute(u"name", GetElementName(isReadOnly ? index : -1));
    // Set before finishControl, which would otherwise give the button the name of the whole
    // column.
    if (!label.empty() && !args.buildingTemplate)
        input.setAttribute(u"aria-label", rfCaptionText(label));
    RFWebStyle stop = item;
    // On a copy of the style, a place outside the tab order becomes unset, so finishControl writes
    // no tabindex for the input.
    stop.tabIndex = item.tabIndex == kNotInTabOrder ? kUnset : item.tabIndex;
    finishControl(input, column, stop, RFWebElements::eventsOfChoice(isRadioButton, isReadOnly));
    // HTML's readonly has no effect on check boxes and radio buttons, so the click itself is
    // cancelled.
    if (isReadOnly)
        input.setAttribute(u"onclick", u"{return false;}");
    if (!label.empty()) {
        ShrXmlNode& words = box.addElement(u"div");
        SetCommonAttributes(words, places.label, u"_content" + number);
        words.addText(rfCaptionText(label));
    }
    return input;
}

void RFXHTMLRenderer::WriteCheckBoxColumn(const RFColumnGob& column, RFWebItem& item) {
    const RFCheckBoxSettings& settings = *column.editAs<RFCheckBoxSettings>();
    item.style.overflow = RFWebOverflow::hidden;
    ShrXmlNode& box = addField(u"div");
    SetCommonAttributes(box, item.style);
    const bool isChecked = rfItemHolds(m_instance, column, item.row, settings.on);
    // An unchecked box keeps the item's own text, which need not be the off value: with on "Y" and
    // off "N", a "?" stays "?".
    const std::u16string value(isChecked ? settings.on : item.text);
    // The field is a single cell that starts at its own corner, and index -1 makes it a check box.
    ShrXmlNode& input = addChoice(box, column, item.style, {0, 0, item.style.width, item.style.height}, settings.text,
                                  -1, column.edit.has(RFEditOption::leftText));
    input.setAttribute(u"value", value);
    if (isChecked)
        input.setAttribute(u"checked", u"checked");
    if (args.hasEvents())
        input.setAttribute(u"checkvalue", settings.on).setAttribute(u"uncheckvalue", settings.off);
}

void RFXHTMLRenderer::WriteRadioButtonsColumn(const RFColumnGob& column, RFWebItem& item) {
    const std::vector<RFWebListEntry> entries = rfWebListEntries(m_instance, column);
    const RFWebListEntry* chosen = rfWebChosenEntry(m_instance, column, item, entries);
    const int count = int(entries.size());
    const RFWebButtonGrid grid(column, item.style, count);
    const bool isTextLeft = column.edit.has(RFEditOption::leftText);
    ShrXmlNode& box = addField(u"div");
    SetCommonAttributes(box, item.style);
    // The group carries the column's name and the buttons their own labels. A button without a
    // label falls back on the column's name in finishControl.
    nameElement(box.setAttribute(u"role", u"radiogroup"), column);
    for (int index = 0; index < count; ++index) {
        const RFWebListEntry& entry = entries[size_t(index)];
        ShrXmlNode& button = addChoice(box, column, item.style, grid.cell(index), entry.display, index, isTextLeft);
        button.setAttribute(u"value", entry.data);
        // Chosen by address, so entries with equal data do not both claim the check.
        if (&entry == chosen)
            button.setAttribute(u"checked", u"checked");
    }
}
