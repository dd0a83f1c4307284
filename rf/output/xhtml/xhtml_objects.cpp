// The elements of every kind of object but columns.
#include "rf/output/bands/reading.h"
#include "rf/output/xhtml/xhtml_renderer.h"

#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/captions.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/kinds/button.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/objects/kinds/group_box.h"
#include "rf/engine/objects/kinds/picture.h"
#include "rf/engine/objects/rich_content.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/paint/items/added_object.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/web/web_pictures.h"
#include "rf/output/xhtml/elements.h"
#include "runtime/xml/parser.h"

#include <algorithm>

namespace {

// The six characters of the entity become one no-break space: "a&nbsp;b" ends up three characters
// long. The search goes on from the same place, where the new character cannot match again.
std::u16string withPlainBlanks(std::u16string caption) {
    constexpr std::u16string_view kBlank = u"&nbsp;";
    for (size_t at = 0; (at = caption.find(kBlank, at)) != caption.npos;)
        caption.replace(at, kBlank.size(), 1, u'\u00A0');
    return caption;
}

// All blanks count in a place for one line, and breaks are blanks there.
std::u16string onOneLine(std::u16string text) {
    // Carriage returns go first and line feeds turn into blanks, so a pair of both leaves one
    // blank and not two.
    std::erase(text, u'\r');
    std::ranges::replace(text, u'\n', u' ');
    return text;
}

bool isDoneInBrowser(std::u16string_view action) {
    return action.starts_with(u"Page") || action == u"AppendRow" || action == u"InsertRow";
}

} // namespace

// Sets the state that naming, addField and SetCommonAttributes read, so it has to run before an
// object's elements are made. The id "orders" and the key "price" give the base name
// "orders_price". In a nested report an object outside the rows gets "_nested" after that.
void RFXHTMLRenderer::beginObject(std::u16string_view key, int row, bool isOfRow) {
    m_key = key;
    ((m_baseName = args.clientObjectId) += u'_') += key;
    if (args.nestedGeneration && !isOfRow)
        m_baseName += u"_nested";
    m_itemRow = row;
    // A template has no row numbers in its names, even for objects that stand in rows.
    m_isOfRow = isOfRow && !args.buildingTemplate;
    // Cleared for each object. Whoever sets it must do so after this call and before addField,
    // which reads it.
    m_differsByRow = false;
}

// For a nested report the client id at the start of the base name is exchanged for the object's
// name. With the id "lines" and the object name "lines_3", "lines_price" becomes "lines_3_price".
// This relies on the base name beginning with clientObjectId, as beginObject makes it.
std::u16string RFXHTMLRenderer::GetElementName(int index) const {
    // The classes of a nested report repeat in each row of its parent; its names must not.
    std::u16string name =
        !args.nestedGeneration ? m_baseName : args.objectName + m_baseName.substr(args.clientObjectId.size());
    // The index stands before the row, so button 2 in the page's row 5 ends in "_2_5". The default
    // of -1 adds none.
    if (index >= 0)
        name += rfJoined(u'_', index);
    if (!m_isOfRow)
        return name;
    // In a page the number counts from its first row: row 43 of a page that starts at 40 gets 3.
    // In XML it is the distance from the current row, set between two marks.
    return args.xmlWeb ? rfJoined(name, u'_', kRowMark, m_itemRow - m_row, kRowMark)
                       : rfJoined(name, u'_', m_itemRow - args.rows.first);
}

ShrXmlNode& RFXHTMLRenderer::addField(std::u16string_view tag, std::u16string_view part) {
    constexpr size_t kUsualAttributes = 16;
    ShrXmlNode& element = m_band->addElement(tag);
    element.attributes.reserve(kUsualAttributes);
    if (m_differsByRow)
        element.setAttribute(u"__cvband", u"detail");
    // The assignment comes first and the part is appended to its result, so the element's value is
    // the base name with the part.
    if (args.xmlWeb)
        (element.value = m_baseName) += part;
    return element;
}

// In XML all rows look like the first one, as the browser decides where each stands.
void RFXHTMLRenderer::SetCommonAttributes(ShrXmlNode& element, const RFWebStyle& style, std::u16string_view part,
                                          std::u16string_view more) {
    // Alone means that the element stands for one row of one report. In XML it stands for many
    // rows, and in a nested report its class comes back with each row of the parent.
    const bool isAlone = m_isOfRow && !args.xmlWeb && !args.nestedGeneration;
    // The class name gets the same row suffix as GetElementName but keeps the client id at its
    // start, so copies of a nested report share it. The scratch buffer is shared with addEvents
    // and writeList, so nothing in it outlives this call.
    m_scratch.clear() << m_baseName;
    if (m_isOfRow && !args.xmlWeb)
        m_scratch << u'_' << m_itemRow - args.rows.first;
    else if (m_isOfRow)
        m_scratch << u'_' << kRowMark << m_itemRow - m_row << kRowMark;
    // A design template speaks for the object's main element. Parts such as the box or label of a
    // choice have no style of their own there.
    const bool isDesigned = m_template && part.empty();
    RFWebStyle directed = style;
    if (m_isRightToLeft) {
        using enum RFWebAlignment;
        // In a right-to-left report left and right change places, while centred text and styles
        // that already run that way keep their alignment.
        const bool changesSides = !style.isRightToLeft && (style.alignment == left || style.alignment == right);
        directed.alignment = !changesSides ? style.alignment : style.alignment == left ? right : left;
        directed.hasOwnDirection = true;
    }
    // The stacking goes to the main element alone, so parts take just the extra rules handed in.
    m_css.apply(element, (m_scratch << part).view(),
                {directed, m_items.isInPixels(), part.empty() ? rfJoined(more, m_stacking) : std::u16string(more),
                 isDesigned ? m_template->ReadStyle(m_key) : u"", isAlone, m_isRightToLeft});
    if (isDesigned && m_template->IsElementIdentified(m_key))
        element.setAttribute(u"id", GetElementName());
}

// Fills in the row, the band and the object's script name, expands the section to attribute text
// and applies it to the element. Without script, or in a template, nothing is added, so callers
// need no check of their own.
void RFXHTMLRenderer::addEvents(ShrXmlNode& element, const RFGob& object, std::u16string_view section,
                                RFHTMLTemplateArgs of) {
    if (!args.hasEvents())
        return;
    const RFWebBand band = RFWebBand::of(*object.band);
    // Outside a row the script gets -1, but the offset does not go below 0. With the current row
    // 10 and an item in row 12 the offset is 2.
    of.row = m_row < 0 ? -1 : m_itemRow;
    of.rowOffset = std::max(m_itemRow - std::max(m_row, 0), 0);
    of.object = {};
    // Overwrites the second and third numbers; the first is left to the caller, as WriteEditColumn
    // uses it for the letter case.
    of.numbers[1] = band.kind;
    of.numbers[2] = band.level;
    // The first expansion clears the buffer and the optional ones append to it, so the attributes
    // are applied in one go below.
    script.sections.ExpandSection(m_scratch.clear(), section, of);
    if (args.doubleClickedEvent)
        script.sections.ExpandSection(m_scratch, u"DoubleClickedEvent");
    if (args.rButtonDownEvent)
        script.sections.ExpandSection(m_scratch, u"RButtonDownEvent");
    rfApplyAttributeText(element, m_scratch.view());
    element.setAttribute(u"gobname", script.nameOf(object));
}

// Outside the rows m_row is negative, and row 0 stands in for it.
int RFXHTMLRenderer::rowOf(const RFGob& object) const {
    return rfRowMeantBy(object, std::max(m_row, 0));
}

void RFXHTMLRenderer::addAppended(ShrXmlNode& element, const RFGob& object, const RFProperty& appended) {
    if (appended && !args.buildingTemplate)
        rfApplyAttributeText(element, rfInstanceEvalStringProperty(m_instance, rowOf(object), appended),
                             args.xmlWeb ? kOfRow : u"");
}

// The node carries the name kValueText, which sets a value apart from text added by addText.
void RFXHTMLRenderer::addValue(ShrXmlNode& element, std::u16string_view text) const {
    element.add(ShrXmlNode::Kind::text, kValueText, text);
}

// An export template holds no row's address: it would become that of all rows.
bool RFXHTMLRenderer::addLink(ShrXmlNode& anchor, const RFGob& object, const RFHtmlLink& link) {
    // Evaluated for a template too: the result tells the caller that there is a link even where no
    // address is written.
    const std::optional<std::u16string> address = rfWebLinkAddress(m_instance, rowOf(object), link);
    if (address && !args.buildingTemplate)
        anchor.setAttribute(u"href", *address);
    anchor.setAttribute(u"name", GetElementName() + u"_a");
    if (address && link.target && !args.buildingTemplate)
        anchor.setAttribute(u"target", rfInstanceEvalStringProperty(m_instance, rowOf(object), link.target));
    return address.has_value();
}

void RFXHTMLRenderer::WriteRectangle(const RFGob& object, RFWebItem& item) {
    ShrXmlNode& rectangle = addField(u"div");
    SetCommonAttributes(rectangle, item.style);
    addEvents(rectangle, object, u"TextEvents");
}

// The heading of a grid's column sorts the rows that the browser has.
bool RFXHTMLRenderer::addSortEvents(ShrXmlNode& element, const RFGob& heading, RFWebStyle& style) {
    const RFRowframe& report = *m_instance.report;
    // Sorting in the browser needs the rows as XML in a grid, with no groups and one row to a
    // detail band. Just a text in the header can be such a heading.
    if (!args.xmlWeb || !args.gridStyle || heading.kind != RFObjectKind::text ||
        heading.band->kind != RFBandKind::header || !report.groups.empty() || m_instance.rowsPerDetail > 1)
        return false;
    // A heading belongs to the first field in the detail band with exactly the same x. If it is
    // off by one unit no field is found, and the text gets its plain events.
    const int32_t x = rfInstanceEvalInteger(m_instance, rowOf(heading), static_cast<const RFTextualGob&>(heading).x);
    for (size_t index = 0; index < report.detail->objects.size(); ++index) {
        const auto* field = dynamic_cast<const RFTextualGob*>(&*report.detail->objects[index]);
        if (!field || rfInstanceEvalInteger(m_instance, rowOf(*field), field->x) != x)
            continue;
        const auto* column = dynamic_cast<const RFColumnGob*>(field);
        // Numeric columns and computed numbers sort as numbers and the rest as text, where "10"
        // would come before "9".
        const auto* compute = dynamic_cast<const RFComputeGob*>(field);
        const bool isNumber = column ? rfIsNumeric(m_instance.columns->columns[size_t(column->column)].type)
                                     : compute && compute->expression->kind == RFExprKind::number;
        const std::u16string key = rfJoined(args.clientObjectId, u'_', rfScriptIdentifier(script.nameOf(*field)));
        // Changes the caller's style, which therefore must not have been written out yet.
        style.hasPointer = true;
        addEvents(element, heading, u"TextEventsSort", {.a = key, .s = isNumber ? u"number" : u"text"});
        return true;
    }
    return false;
}

void RFXHTMLRenderer::WriteText(const RFGob& object, RFWebItem& item) {
    const bool isCaption = object.kind == RFObjectKind::text;
    // A named text shows its name in a template, as its caption could be mistaken for a row's
    // content.
    if (isCaption && args.buildingTemplate && !object.name.empty())
        item.text = object.name;
    const auto& textual = static_cast<const RFTextualGob&>(object);
    RFWebStyle& style = item.style;
    // With a font height of 16 a box of 31 holds one line and a box of 32 counts as having
    // several.
    const bool isOneLine = style.height < 2 * style.fontHeight;
    style.hasLineHeight = !isOneLine && !textual.valueIsHtml;
    if (!object.flags.has(RFObjectFlag::heightAutosize)) {
        style.overflow = RFWebOverflow::hidden;
        style.breaksAnywhere = isOneLine;
    }
    ShrXmlNode& box = addField(u"div");
    // Has to come before SetCommonAttributes, because a heading that sorts gets a pointer in its
    // style.
    if (!addSortEvents(box, object, style))
        addEvents(box, object, u"TextEvents");
    SetCommonAttributes(box, style, {}, style.breaksAnywhere ? u"" : u"white-space:pre-wrap;");
    // A nested report's title would be a second heading of the first level on the page.
    if (&object == m_title && !args.nestedGeneration && !args.buildingTemplate)
        box.setAttribute(u"role", u"heading").setAttribute(u"aria-level", u"1");
    addAppended(box, textual, textual.appendedHtml);

    // Text goes into the anchor if there is a link, else straight into the box. The anchor is
    // added first to find out, and clearing the children takes it away again; the box holds
    // nothing else at that point. A template keeps it even without an address.
    ShrXmlNode* holder = &box;
    if (textual.htmlLink.link && (addLink(box.addElement(u"a"), textual, textual.htmlLink) || args.buildingTemplate))
        holder = &box.children.back();
    else
        box.children.clear();

    // Rich content is reduced to its plain text, which ends the work here.
    if (rfShowsRichText(m_instance, object) && !item.text.empty())
        return addValue(*holder, rfRichTextOf(m_instance, object, std::max(m_row, 0)).plainText());
    if (!rfWebIsMarkup(m_instance, textual, rowOf(object))) {
        // A date or time is wrapped in a time element with its machine-readable form, though not
        // in XML, where one element has to suit all rows.
        if (const std::u16string moment = m_items.momentOf(object, item); !moment.empty() && !args.xmlWeb)
            holder = &holder->addElement(u"time").setAttribute(u"datetime", moment);
        std::u16string text =
            isCaption ? withPlainBlanks(rfPrintedCaption(m_instance, item.text)) : std::u16string(item.text);
        return addValue(*holder, style.breaksAnywhere ? onOneLine(std::move(text)) : text);
    }
    // Markup that parses is copied in as elements, and what does not parse is shown as plain text.
    if (const ShrParsedXml markup = ShrParseXml(item.text))
        holder->addCopy(*markup.document.root());
    else
        holder->addText(item.text);
    if (args.xmlWeb)
        holder->setAttribute(kMarkup, u"1");
}

void RFXHTMLRenderer::writeCalculated(const RFComputeGob& field, RFWebItem& item) {
    // Here a height of exactly two lines still makes an input, whereas WriteText counts that
    // height as several lines.
    const bool isArea = item.style.height > 2 * item.style.fontHeight;
    ShrXmlNode& input = addField(isArea ? u"textarea" : u"input").setAttribute(u"name", GetElementName());
    if (isArea) {
        item.style.overflow = RFWebOverflow::automatic;
        addValue(input, item.text);
    } else {
        input.setAttribute(u"type", u"text").setAttribute(u"value", item.text);
    }
    SetCommonAttributes(input, item.style, {}, isArea ? u"resize:none;" : u"");
    // One more than the number that finishControl writes for a field outside the tab order, so the
    // two can be told apart.
    input.setAttribute(u"tabindex", rfJoined(1 - kNotInTabOrder)).setAttribute(u"readonly", u"readonly");
    // The three calls check for a template themselves, so none is needed here.
    nameElement(input, field);
    addEvents(input, field, u"ComputeEvents");
    addAppended(input, field, field.appendedHtml);
}

// An empty name leaves no element at all. Otherwise the picture stands in an anchor if it has an
// address, and by itself if not.
void RFXHTMLRenderer::WritePicture(const RFGob& object, RFWebItem& item) {
    if (item.text.empty())
        return;
    const RFHtmlLink& link = rfWebLinkOf(object);
    const std::u16string source = args.ResolveResourceName(item.text);
    ShrXmlNode& outer = addField(u"a");
    const bool isLinked = link.link && addLink(outer, object, link);
    // The element began as an anchor. Without an address it becomes the image itself and loses the
    // name that addLink may have given it.
    if (!isLinked)
        outer.name = u"img", outer.removeAttribute(u"name");
    // Without a link both references mean the same element, so source, style and events meet on
    // it. With one, the image has the style and the anchor the events.
    ShrXmlNode& image = isLinked ? outer.addElement(u"img") : outer;
    const std::u16string words = rfPictureWords(m_instance, object, args.xmlWeb ? kFirstRow : rowOf(object));
    SetCommonAttributes(image.setAttribute(u"src", source).setAttribute(u"alt", words), item.style);
    // The pictures that a tree's style sheet has for each row
    if (args.xmlWeb && args.treeView && object.kind == RFObjectKind::column)
        image.setAttribute(u"colsrc", u"colsrc");
    else if (args.xmlWeb && args.treeView && object.visible && !object.visible->isConstant())
        image.setAttribute(u"visexp", u"visexp");
    addEvents(outer, object, isLinked ? u"AnchorEvents" : u"ImgEvents");
    addAppended(outer, object, rfWebAppendedOf(object));
}

void RFXHTMLRenderer::WriteGraph(const RFAddedGob& graph, RFWebItem& item) {
    const CVSize size{m_items.toPixels(item.style.width), m_items.toPixels(item.style.height)};
    // If painting gives no address the image stays with an empty source, and its words still tell
    // what the graph shows.
    const std::u16string address = rfPaintForWeb(m_instance, const_cast<RFAddedGob&>(graph), size, m_row).value_or(u"");
    const std::u16string words = rfPictureInFull(m_instance, graph, rowOf(graph));
    SetCommonAttributes(addField(u"img").setAttribute(u"src", address).setAttribute(u"alt", words), item.style);
}

void RFXHTMLRenderer::WriteButton(const RFButtonGob& button, RFWebItem& item) {
    const std::u16string_view action = rfWebActionName(rfWebActionOf(m_instance, button, rowOf(button)), args);
    const std::u16string caption = withPlainBlanks(rfCaptionText(item.text));
    // A template counts the button as enabled, since the answer could differ by row.
    const bool isEnabled = button.isEnabled(m_instance, rowOf(button)) || args.buildingTemplate;
    // Without script the button is a link that posts back. It has no address if it is disabled,
    // has no action or stands in a nested report. A template goes on to make a real button.
    if (!args.hasEvents() && !args.buildingTemplate) {
        ShrXmlNode& link = addField(u"a");
        if (!action.empty() && isEnabled && !args.nestedGeneration)
            link.setAttribute(u"href", rfWebPostBackAddress(args, button, item.row, action, context));
        SetCommonAttributes(link.setAttribute(u"name", GetElementName() + u"_a"), item.style);
        return addValue(link, caption);
    }

    const std::u16string picture = rfWebButtonPicture(args, button, rowOf(button), action);
    // An input element cannot have children, so a button with a picture uses the button element.
    ShrXmlNode& element = addField(picture.empty() ? u"input" : u"button").setAttribute(u"type", u"button");
    element.setAttribute(u"name", GetElementName());
    if (const std::u16string_view key = rfCaptionKey(item.text); !key.empty())
        element.setAttribute(u"accesskey", key);
    // A picture button whose caption differs by row has its value under a name that begins with
    // the row prefix.
    element.setAttribute(picture.empty() || !m_differsByRow ? u"value" : rfJoined(kOfRow, u"value"), caption);
    if (!picture.empty()) {
        const std::u16string name = rfButtonName(m_instance, button, args.xmlWeb ? kFirstRow : rowOf(button));
        // Beside a visible caption the picture needs no words, which would be read out twice.
        // Without a caption the button's name takes their place.
        element.addElement(u"img").setAttribute(u"src", picture).setAttribute(u"alt", caption.empty() ? name : u"");
        addValue(element, caption);
    }
    if (item.style.isTransparent || item.style.backgroundColor == GetSysColor(CVSystemColor::buttonFace))
        item.style.isTransparent = false, item.style.backgroundColor = kNoWebColor; // the browser's own look
    item.style.overflow = RFWebOverflow::hidden;
    SetCommonAttributes(element, item.style);
    if (!isEnabled)
        element.setAttribute(u"disabled", u"disabled");
    // If the browser holds all pages, turning them and adding rows need no trip to the server, so
    // those actions get events of their own.
    addEvents(element, button,
              args.pagesInBrowser() && isDoneInBrowser(action) ? u"CSPagingButtonEvents" : u"ButtonEvents",
              {.a = action});
}

// Makes a frame and a caption by changing m_baseName between them, since addField and
// SetCommonAttributes take their names from it. For "orders_box" a fieldset has that name and its
// legend "orders_box_0"; with plain boxes the caption has the name and the frame the number. In a
// tree's XML both share the name, and the lesser one is marked "_part".
void RFXHTMLRenderer::WriteGroupBox(const RFGroupBoxGob& box, RFWebItem& item) {
    const std::u16string text = withPlainBlanks(rfCaptionText(item.text));
    const bool isFieldSet = args.browser.isMsie() && args.browser.version >= 4;
    auto [frame, caption] = m_items.groupBoxStyles(box, item.style, text, isFieldSet);
    caption.breaksAnywhere = true;
    // One of the two has the object's name, the other is its part 0. A tree's rows share their names, and would take
    // that number for the first row's.
    const bool isOfTree = args.treeView && args.xmlWeb;
    const std::u16string name = m_baseName, part = isOfTree ? name : name + u"_0";
    const std::u16string_view mark = isOfTree ? u"_part" : u"";
    m_baseName = isFieldSet ? name : part;
    ShrXmlNode& outline = addField(isFieldSet ? u"fieldset" : u"div");
    SetCommonAttributes(outline, frame, isFieldSet ? u"" : mark);
    addEvents(outline, box, u"TextEvents");
    m_baseName = isFieldSet ? part : name;
    // A legend has to stand inside its fieldset, while the plain caption is a sibling of the frame
    // in the band.
    ShrXmlNode& words = isFieldSet ? outline.addElement(u"legend") : addField(u"div");
    SetCommonAttributes(words, caption, isFieldSet ? mark : u"");
    // Restored, so that names made later for this object are not those of a part.
    m_baseName = name;
    addValue(words, text);
}

// Browsers give a rule a margin and a border of their own.
void RFXHTMLRenderer::WriteLine(RFWebStyle style) {
    // An unset height stands for a broken line. A solid one is a block filled with the line's
    // colour; a broken one is transparent and consists of a dashed top border, added after the
    // usual border is set to 0.
    const bool isSolid = style.height != kUnset;
    style.backgroundColor = style.textColor;
    style.isTransparent = !isSolid;
    style.border = 0;
    style.hasNoMargin = true;
    SetCommonAttributes(addField(u"hr"), style, {}, isSolid ? u"" : u"border-top:1px dashed;");
}

void RFXHTMLRenderer::WriteNestedReport(const RFGob& object, RFWebItem& item) {
    // The nested report has been rendered beforehand and is found by the object's address. If it
    // has no entry or no content, the page gets no element for it.
    const auto grown = std::ranges::find(m_grown, &object, &Grown::object);
    if (grown == m_grown.end() || !grown->nested)
        return;
    RFWebStyle style = item.style;
    style.isTransparent = true;
    ShrXmlNode& box = addField(u"div");
    SetCommonAttributes(box, style);
    // Copied, so the rendered content stays with its entry in m_grown.
    box.addCopy(*grown->nested);
    // The script of the nested report is handed to the same receiver as this report's own, if
    // there is one.
    if (takeScript)
        takeScript(grown->script);
    if (args.xmlWeb)
        box.setAttribute(kMarkup, u"1");
}
