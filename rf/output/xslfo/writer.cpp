/*
 * Builds an XSL-FO document in three flows, for header, footer and body, and holds it until
 * EndDocument pours it into a sink. Boxes are put together from start tags, a top and escaped
 * text, with repeated pieces spliced in by address. The page count and the start of a page
 * sequence are spliced in while still unknown and get their values in EndDocument, which therefore
 * has to come last. Each flow's hasBlock tells whether it still needs an empty block, since a flow
 * in XSL-FO may not be empty.
 */
#include "rf/output/xslfo/writer.h"

#include "runtime/text/text.h"
#include "runtime/xml/characters.h"

#include <algorithm>

namespace {

using Text = std::u16string_view;

constexpr Text kEndOfBlock = u"</fo:block>\r\n", kEndOfBox = u"</fo:block-container>\r\n";
constexpr Text kEmptyBlock = u"<fo:block/>\r\n", kEndOfSequence = u"</fo:flow>\r\n</fo:page-sequence>\r\n";
// A string and not a view, because splice keeps the address of a std::u16string until the text is
// poured.
const std::u16string kEndOfTextBox = std::u16string(kEndOfBlock).append(kEndOfBox);

// A formatter holds a whole sequence in its memory.
constexpr int kPagesPerSequence = 31;

// Tried in this order where a character isn't plain. An "&amp;" that is already escaped stays
// single, and "&nbsp;", which XML doesn't define, becomes a number. Carriage returns vanish, while
// line feeds and tabs pass. U+0080 is the place of the euro sign in code page 1252.
constexpr std::pair<Text, Text> kReplacements[] = {
    {u"&amp;", u"&amp;"}, {u"&nbsp;", u"&#xA0;"},   {kXslfoPageNumber, kXslfoPageNumber}, {u"\r", u""}, {u"\n", u"\n"},
    {u"\t", u"\t"},       {u"\u0080", u"&#x20AC;"}, {u"\u00A3\u00A4", u"&#x00A5;"}};

constexpr bool isPlain(char16_t c) {
    // The first character of each replacement and of the page marks must be refused here, or
    // escape would copy it along with the plain run and never look it up. Surrogates are refused
    // so that a pair is taken as a whole.
    return c >= u' ' && c < 0xD800 && c != 0x80 && c != 0xA3 && ShrXmlReference(c).empty();
}

} // namespace

// Copies a plain run at once, then deals with one special piece, and so on: "a&nbsp;b" goes out as
// "a", "&#xA0;" and "b". The flow's text is returned so that callers can append the end tags.
RFSplicedText& RFXSLFO::escape(Text text) {
    RFSplicedText& out = current().text;
    for (;;) {
        const auto plain = size_t(std::ranges::find_if_not(text, isPlain) - text.begin());
        out << text.substr(0, plain);
        text.remove_prefix(plain);
        if (text.empty())
            return out;
        const auto known = std::ranges::find_if(kReplacements, [&](auto pair) { return text.starts_with(pair.first); });
        if (known != std::end(kReplacements)) {
            out << known->second;
            text.remove_prefix(known->first.size());
        } else if (text.starts_with(kXslfoPageCount)) {
            // The total is known only at the end, so the address of its text is spliced in and not
            // its present content.
            out.splice(m_pageCountText);
            text.remove_prefix(kXslfoPageCount.size());
        } else {
            // The difference in size before and after is the length of the character taken, two
            // units for a surrogate pair.
            const Text rest = text;
            ShrTakeCharacter(text);
            out << ShrXmlText(rest.substr(0, rest.size() - text.size()));
        }
    }
}

// Both parts of the tag are held by address and must live until the pour; the top is copied.
RFSplicedText& RFXSLFO::beginBox(const std::u16string& beforeTop, int64_t top, const std::u16string& behindTop) {
    current().hasBlock = true;
    // Boxes at the same top in a row reuse the formatted text. It is empty before the first box,
    // whose top might equal the initial m_top.
    if (m_topText.empty() || top != m_top)
        m_topText = rfXslfoFormatLength(m_top = top);
    return (current().text.splice(beforeTop) << m_topText).splice(behindTop);
}

RFSplicedText& RFXSLFO::beginBox(RFXSLFOBoxTag tag, int64_t top) {
    return beginBox(shared(std::move(tag.beforeTop)), top, shared(std::move(tag.behindTop)));
}

// The tags are built anew only when the style differs from the one in the memory, so a field that
// looks the same in each row has them built once.
void RFXSLFO::writeTextBox(const RFXSLFOStyle& style, int64_t top, Text text, Memory& memory) {
    if (memory.style != style) {
        // Border and background belong to the container; the block inside goes without them, or
        // they would be given twice.
        RFXSLFOStyle inner = style;
        inner.border = kUnset;
        inner.isTransparent = true;
        const RFXSLFOBoxTag tag = rfXslfoBoxTag(style, m_reportColor);
        memory = {style, &shared(tag.beforeTop),
                  &shared(tag.behindTop + u"<fo:block" + rfXslfoTextAttributes(inner) + u">")};
    }
    beginBox(*memory.beforeTop, top, *memory.behindTop);
    escape(text).splice(kEndOfTextBox);
}

void RFXSLFO::WriteLabel(const RFXSLFOStyle& style, int64_t top, Text text, bool endsLine) {
    beginBox(rfXslfoBoxTag(style, m_reportColor), top)
        .splice(shared(u"<fo:block" + rfXslfoTextAttributes(style) + u">"));
    (escape(text) << (endsLine ? u"\r\n" : u"")).splice(kEndOfTextBox);
}

// The drawing is a whole block already, so only the end of the container is added.
void RFXSLFO::writeDrawing(const RFXSLFOStyle& style, int64_t top, std::u16string drawing) {
    beginBox(rfXslfoBoxTag(style, m_reportColor), top).splice(shared(std::move(drawing.append(kEndOfBox))));
}

void RFXSLFO::WriteButton(const RFXSLFOStyle& style, int64_t top, Text text) {
    beginBox(rfXslfoButtonTag(style), top).splice(shared(u"<fo:block" + rfXslfoTextAttributes(style) + u">\r\n"));
    (escape(text) << u"\r\n").splice(kEndOfTextBox);
}

// A table of spacers places the picture. It begins at the corner of the page, whatever pictures came before.
void RFXSLFO::WritePicture(const RFXSLFOStyle& style, int64_t top, Text source, bool isButton) {
    // The first column is as wide as the left position and the first row as high as the top, which
    // pushes the picture into the second cell of the second row. With a left of 500 and a top of
    // 2000 the spacers measure half an inch and two inches.
    const auto length = rfXslfoLengthAttribute;
    const std::u16string across = length(u"content-width", style.width), down = length(u"content-height", style.height);
    const std::u16string beforeTop =
        u"<fo:block-container position=\"absolute\" left=\"0in\" top=\"0in\">\r\n<fo:table>\r\n<fo:table-column" +
        length(u"column-width", style.left) + u"/>\r\n<fo:table-column" + length(u"column-width", style.width) +
        u"/>\r\n<fo:table-body>\r\n<fo:table-row><fo:table-cell height=\"";
    // A picture on a button gets a raised silver frame and keeps its proportions; the non-uniform
    // scaling below is for other pictures.
    const std::u16string picture =
        isButton ? u">\r\n<fo:block border-style=\"outset\" border-width=\"0.02in\" background-color=\"silver\" "
                   u"border-color=\"silver\">\r\n"
                 : length(u"height", style.height) + u">\r\n<fo:block>";
    // The source behind this is escaped by ShrXmlText alone, so a page mark in a file name isn't
    // replaced.
    const std::u16string behindTop = u"\"><fo:block></fo:block></fo:table-cell></fo:table-row>\r\n"
                                     u"<fo:table-row><fo:table-cell><fo:block></fo:block></fo:table-cell>\r\n"
                                     u"<fo:table-cell" +
                                     picture + u"<fo:external-graphic src=\"";
    (beginBox({beforeTop, behindTop}, top) << ShrXmlText(source))
        .splice(shared(u"\"" + (isButton ? across + down : down + across) +
                       (style.isStretched && !isButton ? u" scaling=\"non-uniform\"" : u"") +
                       u"/></fo:block>\r\n</fo:table-cell>\r\n</fo:table-row>\r\n</fo:table-body>\r\n</fo:table>\r\n"
                       u"</fo:block-container>\r\n"));
}

void RFXSLFO::writeBandColor(uint32_t color, int64_t top, int32_t height) {
    // The container needs a block inside to be valid, though it just shows its background.
    beginBox(
        {u"<fo:block-container background-color=\"" + rfXslfoColor(color) +
             u"\" position=\"absolute\" left=\"0in\" top=\"",
         u"\" width=\"100%\"" + rfXslfoLengthAttribute(u"height", height) + u"><fo:block/></fo:block-container>\r\n"},
        top);
}

void RFXSLFO::WritePageBreak() {
    Flow& flow = current();
    // This is the case when a sequence has received nothing since it began; after a plain break
    // the flag is already set.
    if (!flow.hasBlock)
        flow.text << kEmptyBlock;
    // Tests the count before raising it: at 30 the remainder is 30 and a plain break follows, at
    // 31 it is 0 and a new sequence begins. The flag then fits either case, as the break is itself
    // a block and a new sequence is still empty.
    flow.hasBlock = m_pageCount++ % kPagesPerSequence != 0;
    if (flow.hasBlock)
        flow.text << u"<fo:block break-before=\"page\"/>\r\n";
    else
        (flow.text << kEndOfSequence).splice(m_sequenceStart) << u"\r\n";
}

// Expands the splices of the flow at once, so the page count must be set before.
std::u16string RFXSLFO::staticContent(Target which, Text region) {
    const Flow& flow = m_flows[size_t(which)];
    std::u16string text = u"<fo:static-content flow-name=\"" + std::u16string(region) + u"\">\r\n";
    flow.text.pour([&](Text piece) { text += piece; });
    return text.append(flow.hasBlock ? u"" : kEmptyBlock) + u"</fo:static-content>\r\n";
}

void RFXSLFO::EndDocument(int64_t contentWidth, int32_t footerExtent, const RFTextSink& sink) {
    // The order matters: header and footer take in the page count while m_sequenceStart is built,
    // and the body refers to both strings.
    m_pageCountText = ShrIntegerText(m_pageCount);
    m_sequenceStart = u"<fo:page-sequence master-reference=\"psmRF\">\r\n" +
                      staticContent(Target::header, u"xsl-region-before") +
                      (footerExtent != 0 ? staticContent(Target::footer, u"xsl-region-after") : u"") +
                      u"<fo:flow flow-name=\"xsl-region-body\">\r\n";
    const Flow& body = m_flows[size_t(Target::body)];
    const bool hasHeader = m_flows[size_t(Target::header)].hasBlock;
    // Writes the start of the first sequence; later ones come out of the body, where
    // WritePageBreak spliced them in.
    sink(rfXslfoDocumentHead(contentWidth, hasHeader, footerExtent, m_reportColor) + m_sequenceStart);
    body.text.pour(sink);
    // Closes the last sequence, which is still without a block if a page break has just opened it.
    sink(std::u16string(body.hasBlock ? u"" : kEmptyBlock).append(kEndOfSequence) + u"</fo:root>\r\n");
}
