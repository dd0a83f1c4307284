// The elements of every kind of object but columns.
#include "rf/output/html/html_renderer.h"

#include "rf/engine/definition/output/output_settings.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/captions.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/kinds/button.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/objects/kinds/group_box.h"
#include "rf/engine/objects/kinds/picture.h"
#include "rf/engine/objects/rich_content.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/paint/borders.h"
#include "rf/engine/render/paint/items/added_object.h"
#include "rf/engine/report/host/host_settings.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/bands/reading.h"
#include "rf/output/web/page_context.h"
#include "rf/output/web/page_file.h"
#include "rf/output/web/page_look.h"
#include "rf/output/web/web_pictures.h"

#include <utility>

// A negative m_row counts as row 0 here.
int RFHTMLRenderer::rowOf(const RFGob& object) const {
    return rfRowMeantBy(object, std::max(m_row, 0));
}

std::u16string_view RFHTMLRenderer::evaluated(const RFProperty& property, const RFGob& object) {
    if (!property)
        return {};
    return rfInstanceEvalStringProperty(m_instance, rowOf(object), property);
}

// In the detail band a name gets its index and its row: status, button 1 and row 3 give
// status_1_3. Other bands have the bare name, even with an index. The view lies in m_name and
// changes with the next call.
std::u16string_view RFHTMLRenderer::GetElementName(const RFGob& object, int row, int index) {
    m_name.clear() << m_script.nameOf(object);
    if (object.band->kind == RFBandKind::detail && index >= 0)
        m_name << u'_' << index;
    if (object.band->kind == RFBandKind::detail)
        m_name << u'_' << row;
    return m_name.view();
}

// The events of an object differ only by the number of the row, so their text is kept for the next row. An action of a
// button may depend on the data, and is written anew.
std::u16string_view RFHTMLRenderer::events(const RFGob& object, int row, std::u16string_view section,
                                           RFHTMLTemplateArgs of, std::u16string_view hookAttributes) {
    if (!args.hasEvents())
        return {};
    // A negative m_row is told as -1, whatever row the item has.
    of.row = m_row < 0 ? -1 : row;
    // Only object and section tell kept texts apart. What else in the arguments differs from row
    // to row must go this way, as the action of a button does, or a later row would get an earlier
    // one's text.
    if (args.hooksEvents() || !of.a.empty())
        return writeEvents(object, section, of, hookAttributes);
    // The place comes from the address, without its low bits, which are alike in aligned objects.
    // Two objects that share a place only push each other out, and the text is made again.
    KeptEvents& kept = m_keptEvents[(reinterpret_cast<uintptr_t>(&object) >> 4) % m_keptEvents.size()];
    // Sections are compared by the address of their names, so callers pass literals. The same
    // words at another address cost a new text, nothing more.
    if (kept.object != &object || kept.section != section.data()) {
        // Marks the place of the row with a number that no row has. The text f(-2147483648,5) is
        // kept as f( and ,5), and row 7 makes f(7,5) of them.
        constexpr int kAnyRow = INT32_MIN;
        const int thisRow = std::exchange(of.row, kAnyRow);
        const std::u16string_view text = writeEvents(object, section, of, hookAttributes);
        const std::u16string number = rfJoined(kAnyRow);
        const size_t at = text.find(number);
        kept = {&object, section.data(), std::u16string(text.substr(0, at)),
                std::u16string(text.substr(at + number.size()))};
        of.row = thisRow;
    }
    return (m_events.clear() << kept.before << of.row << kept.after).view();
}

std::u16string_view RFHTMLRenderer::writeEvents(const RFGob& object, std::u16string_view section, RFHTMLTemplateArgs of,
                                                std::u16string_view hookAttributes) {
    const RFWebBand band = RFWebBand::of(*object.band);
    // The name lies in m_scratch, which must stay untouched until the sections are expanded.
    of.object = (m_scratch.clear() << RFAttributeText{m_script.nameOf(object)}).view();
    // The first of the numbers belongs to the caller, as the letter case of a field does.
    of.numbers[1] = band.kind;
    of.numbers[2] = band.level;
    if (args.hooksEvents())
        m_events.clear() << u" rowno=" << of.row << u" gobname=\"" << of.object << u"\" bandid=" << band.kind
                         << u" grouplevel=" << band.level << hookAttributes;
    else
        writeEventSections(m_events.clear(), section, of);
    return m_events.view();
}

std::optional<std::u16string> RFHTMLRenderer::addressOf(const RFHtmlLink& link, const RFGob& object) {
    return rfWebLinkAddress(m_instance, rowOf(object), link);
}

RFWebElement RFHTMLRenderer::elementOf(const RFGob& object, const RFWebItem& item) const {
    return m_elements.elementOf(object, item, m_row);
}

void RFHTMLRenderer::WriteRectangle(const RFGob&, RFWebItem& item) {
    m_writer->writeElement(u"DIV", {&item.style});
    m_out << u"\r\n</DIV>\r\n";
}

// The tag of the element around a plain text.
RFTag RFHTMLRenderer::staticCellTag(const RFGob& object, const RFWebItem& item) {
    RFTag tag{&item.style};
    const auto* column = object.kind == RFObjectKind::column ? static_cast<const RFColumnGob*>(&object) : nullptr;
    if (args.hasEvents()) {
        const bool isShared = column && args.shareDataRendering;
        // The column's number goes along only where cells share their data; otherwise it is -1.
        tag.attributes = events(object, item.row, u"TextEvents", {.column = isShared ? column->column : -1});
        if (isShared)
            tag.id = cellId(*column, item.row);
    }
    if (&object == m_title && m_placesObjects)
        tag.attributes = (m_marks.clear() << tag.attributes << u" ROLE=heading ARIA-LEVEL=1").view();
    // WriteButton sends captions here as well, and a button is not handled as an RFTextualGob.
    if (object.kind != RFObjectKind::button)
        tag.appended = evaluated(static_cast<const RFTextualGob&>(object).appendedHtml, object);
    return tag;
}

void RFHTMLRenderer::writeRichText(const RFGob& object) {
    const CVRichText document = rfRichTextOf(m_instance, object, std::max(m_row, 0));
    const auto* host = m_instance.states.find<RFHostSettings>();
    // Markup goes only into a page of level 4 that is not live. Host settings, where there are
    // any, must allow rich text too; without them it counts as allowed. Other pages get the plain
    // text.
    const bool isMarkup = args.isLevel4 && !args.isLive && (!host || host->hasRichTextEditors);
    isMarkup ? m_out << document.html() : m_out << RFElementText{document.plainText()};
}

void RFHTMLRenderer::writeWords(const RFGob& object, const RFWebItem& item, bool isOneLine) {
    using Blanks = RFElementText::Blanks;
    const bool neverBreaks = args.browser.isNetscape() && isOneLine && object.kind != RFObjectKind::column;
    const bool keepsRuns = m_placesObjects && m_isHeading && object.kind == RFObjectKind::text;
    // Blanks that never break win over kept runs where both would apply, as in a one-line heading
    // text for Netscape.
    const Blanks blanks = neverBreaks ? Blanks::neverBreak : keepsRuns ? Blanks::keepRuns : Blanks::plain;
    const bool joinsLines = m_placesObjects && isOneLine; // as it is painted
    const bool isCaption = object.kind == RFObjectKind::text || object.kind == RFObjectKind::button;
    // npos + 1 is 0, so this asks whether there is an ampersand; one at the very start gives 1 and
    // counts. A caption without one goes on to the cases below.
    if (isCaption && item.text.find(u'&') + 1)
        m_out << RFElementText{object.kind == RFObjectKind::text ? rfPrintedCaption(m_instance, item.text)
                                                                 : rfCaptionText(item.text),
                               blanks, joinsLines};
    else if (const std::u16string moment = m_items.momentOf(object, item); !moment.empty())
        m_out << u"<TIME DATETIME=" << moment << u'>' << RFElementText{item.text, blanks, joinsLines} << u"</TIME>";
    else
        m_out << RFElementText{item.text, blanks, joinsLines, !isCaption};
}

void RFHTMLRenderer::WriteText(const RFGob& object, RFWebItem& item) {
    const auto* textual = object.kind == RFObjectKind::button ? nullptr : static_cast<const RFTextualGob*>(&object);
    RFWebStyle& style = item.style;
    const bool grows = object.flags.has(RFObjectFlag::heightAutosize);
    // With a font 12 high, a height of 24 makes several lines and 23 makes one. An element that
    // grows is not taken for one line at any height.
    const bool hasManyLines = style.height >= 2 * style.fontHeight, isOneLine = !grows && !hasManyLines;
    if (m_placesObjects) {
        const bool hasFontsOfItsOwn = rfShowsRichText(m_instance, object) || (textual && textual->valueIsHtml);
        // Letters in fonts of their own could be higher than a fixed line.
        style.hasLineHeight = !hasFontsOfItsOwn; // also of one line, which stands beside others
        // A button has no textual and keeps its overflow; a growing element must not hide what it
        // grows for.
        if (textual && !grows) {
            style.overflow = RFWebOverflow::hidden;
            style.breaksAnywhere = isOneLine && !rfShowsRichText(m_instance, object);
        }
        // A list that is locked keeps its word in the middle, as the fields beside it do.
        if (args.isLive && isOneLine && object.kind == RFObjectKind::column && rfWebIsProtected(style) &&
            static_cast<const RFColumnGob&>(object).edit.control().form == RFEditForm::list)
            style.lineHeight = style.height;
        m_writer->writeElement(u"SPAN", staticCellTag(object, item));
    }
    // A button has no textual and so no link. Only an address that was found opens an anchor, and
    // the same test closes it below.
    const auto address = textual && textual->htmlLink.link ? addressOf(textual->htmlLink, object) : std::nullopt;
    if (address)
        m_writer->WriteAnchor(GetElementName(object, item.row), *address, evaluated(textual->htmlLink.target, object),
                              {});

    // The order of the cases counts. Rich text comes first, but not for an empty text or a page
    // that shows the definition. Markup is then written as it stands, while writeWords passes the
    // rest through RFElementText.
    if (rfShowsRichText(m_instance, object) && !item.text.empty() && !m_instance.report->settings.showsDefinition)
        writeRichText(object);
    else if (textual && rfWebIsMarkup(m_instance, *textual, rowOf(object)))
        m_out << item.text;
    else
        writeWords(object, item, isOneLine);
    if (address)
        m_out << u"</A>";
    if (m_placesObjects)
        m_out << u"</SPAN>";
}

void RFHTMLRenderer::writeCalculated(const RFComputeGob& field, RFWebItem& item) {
    RFWebStyle& style = item.style;
    style.isReadOnly = true;
    style.tabIndex = kNotInTabOrder - 1;
    const RFControlTag tag{
        {&style, events(field, item.row, u"ComputeEvents", {}, u" iscomp=1"), evaluated(field.appendedHtml, field)},
        GetElementName(field, item.row),
        item.text,
        style.width / style.averageCharWidth,
        0,
        !args.isLevel4, // the other writer says so with the style
        false,
        wordsOf(field)};
    LayeredForm form(*this, style);
    // Exactly two font heights still make a single field here, while WriteText takes them for
    // several lines.
    if (style.height <= 2 * style.fontHeight) {
        m_writer->WriteTextInput(tag);
    } else {
        style.overflow = RFWebOverflow::automatic;
        m_writer->WriteTextArea(tag, 0, true);
    }
    form.close();
}

void RFHTMLRenderer::writeImage(const RFGob& object, std::u16string_view source, const RFWebStyle& style, RFTag tag,
                                std::u16string_view sourceForPhones) {
    // Without a style sheet only the attributes give a picture its size.
    const bool hasSize = args.browser.isNetscape() || !args.isLevel4;
    const bool hasSpan = args.browser.isNetscape() && m_placesObjects;
    m_marks.clear();
    if (hasSpan) { // browsers set an image on the foot of its line, where a small one would stand too low
        // The span takes the place, and the image inside says how it fills and shows through. On
        // both, a transparency of 50 percent would leave only 25 to see.
        RFWebStyle place = style;
        place.keepsShape = false;
        place.transparency = 0;
        m_writer->writeElement(u"SPAN", {&place});
        m_marks << u" STYLE=\"display:block;" << rfCssPicture(style) << u'"';
    }
    if (args.isSpoken)
        m_marks << u" ALT=\"" << RFAttributeText{rfPictureInFull(m_instance, object, rowOf(object))} << u'"';
    // m_marks was cleared above, so the attributes that a caller passes may not lie in it.
    tag.attributes = (m_marks << tag.attributes).view();
    tag.style = hasSpan ? nullptr : &style;
    const auto size = [&](int32_t length) { return hasSize && length != kUnset ? m_items.toPixels(length) : kUnset; };
    if (!sourceForPhones.empty())
        m_out << u"<PICTURE><SOURCE MEDIA=\"(max-width:" << kWidestPhone << u"px)\" SRCSET=\"" << sourceForPhones
              << u"\">";
    m_writer->WriteImage(source, tag, size(style.width), size(style.height));
    if (!sourceForPhones.empty())
        m_out << u"</PICTURE>";
    if (hasSpan)
        m_out << u"</SPAN>";
}

void RFHTMLRenderer::WritePicture(const RFGob& object, RFWebItem& item) {
    if (item.text.empty())
        return;
    const RFHtmlLink& link = rfWebLinkOf(object);
    const std::u16string source = args.ResolveResourceName(item.text);
    const std::optional<std::u16string> address = addressOf(link, object);
    // Events and appended markup go to the anchor if there is one and to the image if not, so that
    // they are not written twice.
    const RFTag tag{nullptr, events(object, item.row, address ? u"AnchorEvents" : u"ImgEvents"),
                    evaluated(rfWebAppendedOf(object), object)};
    if (address)
        m_writer->WriteAnchor(GetElementName(object, item.row), *address, evaluated(link.target, object), tag);
    item.style.tabIndex = kUnset;
    item.style.isReadOnly = false;
    writeImage(object, source, item.style, address ? RFTag{} : tag);
    if (address)
        m_out << u"</A>";
}

void RFHTMLRenderer::WriteGraph(const RFAddedGob& graph, RFWebItem& item) {
    constexpr CVSize kPhone = {360, 400};
    const CVSize size{m_items.toPixels(item.style.width), m_items.toPixels(item.style.height)};
    // The style gives it its size; a host knows one picture for each object.
    const bool isSharp = m_placesObjects && !rfHostKeepsPictures(m_instance);
    const auto painted = [&](CVSize size) {
        return rfPaintForWeb(m_instance, const_cast<RFAddedGob&>(graph), size, m_row, isSharp ? 2 : 1);
    };
    const std::optional<std::u16string> address = painted(size);
    // The page's file is told of the failure, but the image is still written, with an empty
    // source.
    if (!address && args.file)
        args.file->fail();
    // A picture no wider than kWidestPhone, or one that a host keeps, is not painted a second
    // time.
    const bool hasOneForPhones = address && isSharp && size.width > kWidestPhone;
    writeImage(graph, address.value_or(u""), item.style,
               {.attributes = args.cvNetButtonRendering ? events(graph, item.row, u"ImgEvents") : u""},
               // where the letters of the large one could not be read
               hasOneForPhones ? painted(kPhone).value_or(u"") : u"");
}

void RFHTMLRenderer::writePostBackLink(const RFButtonGob& button, const RFWebItem& item, std::u16string_view action) {
    RFMarkup context;
    rfAppendPageContext(context, args);
    m_writer->WriteAnchor(GetElementName(button, item.row),
                          rfWebPostBackAddress(args, button, item.row, action, context.view()), {}, {});
    m_out << RFElementText{rfCaptionText(item.text)} << u"</A>";
}

void RFHTMLRenderer::WriteButton(const RFButtonGob& button, RFWebItem& item) {
    const RFButtonAction code = rfWebActionOf(m_instance, button, rowOf(button));
    const std::u16string_view action = rfWebActionName(code, args);
    item.style.isEnabled = button.isEnabled(m_instance, rowOf(button));
    // Without a script a link has to send the action. A disabled button, or one without an action,
    // becomes its caption below.
    if (args.isLive && !args.generateScript && !action.empty() && item.style.isEnabled)
        return writePostBackLink(button, item, action);
    if (args.isLive ? !args.generateScript : !args.inputForm) {
        // The one line of so low a button stands in the middle: below 36 for a font 12 high.
        if (item.style.height < 3 * item.style.fontHeight)
            item.style.lineHeight = item.style.height;
        if (!item.text.empty()) // a button that cannot be pressed is only its caption, and nothing without one
            WriteText(button, item);
        return;
    }

    const std::u16string caption = rfCaptionText(item.text);
    const std::u16string picture = rfWebButtonPicture(args, button, rowOf(button), action);
    // A copy, because events() answers with a view of its buffer and the access key is still to be
    // added. With an action the text is not kept for the next row.
    std::u16string marks(
        events(button, item.row, u"ButtonEvents", {.a = action}, rfJoined(u" rfaction=\"", action, u'"')));
    if (const std::u16string_view key = rfCaptionKey(item.text); !key.empty())
        marks += rfJoined(u" ACCESSKEY=\"", RFAttributeText{key}, u'"');
    const std::u16string name = rfButtonName(m_instance, button, rowOf(button));
    const bool isPicture = !picture.empty();
    // A live page tells the rows of the detail band apart by the name; a plain form sends
    // button.name alone. A picture has the button's name in place of a caption.
    RFControlTag tag{
        {&item.style, marks}, args.isLive ? GetElementName(button, item.row) : button.name, isPicture ? name : caption};
    const std::u16string_view hint = evaluated(button.tooltip.tip, button);
    // A name is added only where caption and picture do not already say it. A picture without a
    // tip has its name as one.
    const std::u16string words =
        rfSpokenAttributes(isPicture || name == caption ? u"" : name, isPicture && hint.empty() ? name : hint);
    tag.spoken = args.isSpoken ? std::u16string_view(words) : u"";

    LayeredForm form(*this, item.style);
    // In a plain form cancel resets the fields, and every other action sends them.
    if (!args.isLive)
        m_writer->WriteInputButton(code == RFButtonAction::cancel ? u"reset" : u"submit", tag);
    else if (isPicture)
        m_writer->WriteButton(tag, picture, m_items.fromPixels(1));
    else
        m_writer->WriteInputButton(u"button", tag);
    form.close();
}

void RFHTMLRenderer::WriteGroupBox(const RFGroupBoxGob& box, RFWebItem& item) {
    const std::u16string text = rfCaptionText(item.text);
    const bool isFieldSet = args.browser.isMsie() && args.browser.version >= 4;
    auto [frame, caption] = m_items.groupBoxStyles(box, item.style, text, isFieldSet);
    const RFElementText words{text, RFElementText::Blanks::neverBreak};
    if (isFieldSet) {
        m_writer->writeElement(u"FIELDSET", {&frame});
        m_writer->writeElement(u"LEGEND", {&caption});
        m_out << words << u"</LEGEND>\r\n</FIELDSET>\r\n";
        return;
    }
    // The caption comes after the frame, so that it lies on top where both are placed over each
    // other.
    m_writer->writeElement(u"DIV", {&frame});
    m_out << u"</DIV>\r\n";
    m_writer->writeElement(u"DIV", {&caption});
    m_out << words << u"</DIV>\r\n";
}

// Browsers give a rule a margin and a border of their own. Old ones show none that is taller than 100 pixels, so a tall
// line is written in pieces. A thin one is a border: those are equally thick wherever they stand. It stays at the upper
// edge of its place, for the band may end right below that.
void RFHTMLRenderer::WriteLine(RFWebStyle style) {
    // At most 1000 pieces of 100 pixels, so a line ends after 100000 pixels at the latest.
    constexpr int kMostPieces = 1000;
    const int32_t tallest = m_items.fromPixels(100);
    style.hasNoMargin = true;
    // A thin line lies across and is less than 2 pixels high; its height becomes 0 and a border of
    // 1 pixel draws it.
    if (m_placesObjects && !args.browser.isMsie() && !args.browser.isOldNetscape() && style.height > 0 &&
        style.height < m_items.fromPixels(2) && style.width > style.height) {
        style.border = RFBorderStyle::underline;
        style.borderWidth = 1;
        style.borderColor = style.textColor;
        style.height = 0;
        return m_writer->WriteHorizontalRule(style, args.isSpoken);
    }
    style.backgroundColor = style.textColor;
    style.border = RFBorderStyle::none;
    // 250 pixels make pieces of 100, 100 and 50, each set below the one before. A height of 0 or
    // kUnset writes nothing. The style is a copy, so the caller's keeps its place.
    for (int32_t rest = std::min(style.height, tallest * kMostPieces); rest > 0; rest -= tallest, style.y += tallest) {
        style.height = std::min(rest, tallest);
        m_writer->WriteHorizontalRule(style, args.isSpoken);
    }
}
