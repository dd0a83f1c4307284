// The writers that know style sheets and places.
#include "include/rowframe/web.h"
#include "platform/draw/color.h"
#include "rf/engine/objects/gob.h"
#include "rf/engine/render/paint/borders.h"
#include "rf/engine/render/tree_geometry.h"
#include "rf/engine/report/instance.h"
#include "rf/output/html/tag_writer.h"
#include "rf/output/web/css.h"
#include "rf/output/web/page_elements.h"
#include "rf/output/web/page_look.h"
#include "rf/output/web/script/client_script.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

// Eight digits hold a whole 32-bit number, so to_chars cannot run out of room. Leading zeros are
// left out: 2591 gives A1F.
std::u16string hexText(uint32_t number) {
    char digits[8];
    return ShrUpper(ShrFromUtf8({digits, std::to_chars(digits, std::end(digits), number, 16).ptr}));
}

} // namespace

// The order of the parts counts: {1, 2} gives 1 * 31 + 2 = 33, while {2, 1} gives 63. Overflow
// wraps, as the arithmetic is unsigned.
static uint32_t hashOf(std::span<const int32_t> place) {
    uint32_t hash = 0;
    for (const int32_t part : place)
        hash = hash * 31 + uint32_t(part);
    return hash;
}

// Covers just a part of the look. Looks that differ elsewhere share a bucket and are told apart by
// the comparison of the keys, so a field left out here costs time, not correctness. The font
// counts by its address.
size_t RFHTML32WithStyleSheet::ClassHash::operator()(const Class& of) const {
    const RFWebLook& look = of.look;
    return (reinterpret_cast<size_t>(look.font) * 31 + look.textColor) * 31 + look.backgroundColor * size_t(7) +
           size_t(look.alignment) + size_t(look.border) * 4 + hashOf(of.place) * size_t(127);
}

RFHTML32WithStyleSheet::Place RFHTML32WithStyleSheet::placeOf(const RFWebStyle& style) {
    // The flags fill the low eight bits, and narrow.end is packed above them. A placed style with
    // its width in percent and narrow.end 3 gives 1 | 4 | 3 << 8 = 773. One more flag would need a
    // wider shift below, or it would run into narrow.end.
    const int32_t ways = style.isPlaced | style.isAbsolute << 1 | style.isWidthInPercent << 2 |
                         style.collapsesBorders << 3 | style.hasNarrowLines << 4 |
                         (style.alignment == RFWebAlignment::right) << 5 | style.narrow.isRule << 6 |
                         style.narrow.beginsLabel << 7;
    return {style.x,          style.y,           style.width,        style.height,
            style.lineHeight, style.narrow.line, style.narrow.first, style.narrow.end | ways << 8};
}

// Finish selects the classes of this report by this same beginning, so names and selector have to
// come from here alike.
std::u16string RFHTML32WithStyleSheet::startOfClasses() const {
    std::u16string name = m_args.objectName;
    std::ranges::replace(name, u'_', u'-');
    return name;
}

// Returns the finished attribute text, with its leading blank, from m_classes. Without a place in
// the class the key has an empty one, so that styles which differ just in their places meet in one
// class.
const std::u16string& RFHTML32WithStyleSheet::EnsureStyleClass(const RFWebStyle& style, StyleUse use) {
    RFWebLook look = style;
    // The key keeps the look as it was asked for. The border may be replaced further down, and a
    // later call with the same look must still find this entry.
    const auto [known, isNew] = m_classes.try_emplace({look, use.isPlaceInClass ? placeOf(style) : Place()});
    if (!isNew)
        return known->second;

    const RFWebBrowser& browser = m_args.browser;
    const bool isLowered = look.border == RFBorderStyle::lowered || look.border == RFBorderStyle::buttonDown;
    // Where neither width nor colour was asked for, a lowered field gets a flat border of one
    // pixel in place of the sunken one.
    if (browser.isMsie() && m_args.controlsAsCvStyle && isLowered && look.borderWidth < 0 &&
        look.borderColor == kNoWebColor)
        look.border = RFBorderStyle::box, look.borderWidth = 1, look.borderColor = cvRgb(0x7a, 0x96, 0xdf);
    RFMarkup rule;
    rule << rfCssOf(look,
                    {.browser = browser,
                     .keepsBlanks = false,
                     .growsByBorders = m_args.hasDocumentModel() && (!browser.isMsie() || m_args.standardCompliant)});
    // Without a width of its own the element would show its colour just as far as its content
    // reaches.
    if (!look.isTransparent && look.backgroundColor != kNoWebColor && !use.hasWidth)
        rule << u"width:100%;";
    if (use.isPlaceInClass)
        writePlace(rule, style);

    // Named after what it says: equal reports give equal pages, and several of them share a document.
    constexpr uint32_t kSixDigits = 0xFFFFFF;
    std::u16string name;
    // A name taken by a different rule moves on to the next number, and the mask lets FFFFFF go on
    // at 0. If the name already stands for the same rule, it is shared and nothing is written
    // again.
    for (auto id = uint32_t(std::hash<std::u16string_view>()(rule.view()));; ++id) {
        name = startOfClasses() + hexText(id & kSixDigits);
        const auto [named, isFree] = m_declarations.try_emplace(name, rule.view());
        if (isFree)
            m_rules << u'.' << name << u'{' << rule << u"}\r\n";
        if (named->second == rule.view())
            break;
    }
    return known->second = u" CLASS=" + name + (look.hasOwnDirection ? u" DIR=AUTO" : u"");
}

void RFHTML32WithStyleSheet::WriteStyle(const RFWebStyle& style, StyleUse use) {
    // There is no place to write at this level. RFHTML40 calls this first and then adds the place
    // itself.
    if (use.isPlaceOnly)
        return;
    body << EnsureStyleClass(style, use);
    if (use.isControl && style.tabIndex != kUnset)
        body << u" TABINDEX=" << (style.tabIndex >= kNotInTabOrder - 1 ? -style.tabIndex : style.tabIndex);
}

// The rules are gathered while the elements are written, so the sheet can be made just now. It has
// to be in the output before the base class runs, which puts that output in front of the head and
// the body.
void RFHTML32WithStyleSheet::Finish(std::u16string& output) {
    if (m_hasChoicesToRead)
        rfWriteBoxesToRead(m_rules, u"INPUT[CLASS^=" + startOfClasses() + u"]:disabled");
    if (m_args.inputForm)
        m_rules << u"TEXTAREA[rf=" << m_args.objectName << u"]{resize:none}\r\n";
    m_args.tellHost(RF_WEB_STYLES, m_rules.view());
    output += rfJoined(u"<STYLE ID=\"", m_args.objectName, u"_stylesheet\" TYPE=\"text/css\">\r\n<!--\r\n", m_rules,
                       u"-->\r\n</STYLE>\r\n\r\n");
    RFHTML32::Finish(output);
}

// Old Netscape shares no places, because WriteStyle gives each element there a rule under an id of
// its own.
RFHTML40::RFHTML40(const RFWebGenArgs& args, bool sharesPlaces)
    : RFHTML32WithStyleSheet(args), m_sharesPlaces(sharesPlaces && !args.browser.isOldNetscape()),
      m_isInPixels(args.instance->units.kind == RFUnitKind::pixels),
      m_writesPositions(args.hasResourceCallback || !args.gridStyle), m_isMirrored(rfIsMirrored(*args.instance)) {}

void RFHTML40::WriteId(std::u16string_view id) {
    // WriteStyle writes a layer id for old Netscape, and an element can have one id.
    if (!m_args.browser.isOldNetscape())
        body << u" ID=\"" << id << u'"';
}

// The text goes into a class, a STYLE attribute or the rule of a layer. The parts begin with their
// semicolon; if the position is left out, the text starts with one, which CSS takes as an empty
// declaration.
void RFHTML40::writePlace(RFMarkup& out, const RFWebStyle& style) const {
    if (m_writesPositions && style.isPlaced) {
        style.isAbsolute ? out << u"position:absolute" : out << u"position:relative";
        // In a mirrored report the same x counts from the right edge.
        if (style.x != kUnset)
            out << (m_isMirrored ? u"; right:" : u"; left:") << RFLengthText{style.x, m_isInPixels};
        if (style.y != kUnset)
            out << u"; top:" << RFLengthText{style.y, m_isInPixels};
    }
    if (style.isWidthInPercent)
        out << u"; width:" << style.width << u'%';
    else if (style.width != kUnset)
        out << u"; width:" << RFLengthText{style.width, m_isInPixels};
    if (style.height != kUnset)
        out << u"; height:" << RFLengthText{style.height, m_isInPixels};
    if (style.lineHeight != kUnset)
        out << u"; line-height:" << RFLengthText{style.lineHeight, m_isInPixels};
    if (style.collapsesBorders)
        out << u"; border-collapse:collapse";
    // See rfWriteLookOnPhones.
    if (style.hasNarrowLines)
        out << u"; --rf-band:grid; --rf-gap:0; --rf-space:8px";
    if (style.narrow.line > 0)
        out << u"; --rf-at:" << int(style.narrow.line) << u'/' << int(style.narrow.first) << u"/auto/"
            << int(style.narrow.end);
    if (style.narrow.beginsLabel)
        out << u"; --rf-begin:1px";
    if (style.narrow.isRule)
        out << u"; --rf-rule:block";
    else if (style.narrow.line > 0 && style.alignment == RFWebAlignment::right && !style.isMultiLine)
        out << u"; --rf-side:end; --rf-wrap:nowrap; --rf-most:none";
}

const RFMarkup& RFHTML40::placeAttribute(const RFWebStyle& style) {
    const Place key = placeOf(style);
    // One slot for each remainder of the hash: a clash simply overwrites the older text. The
    // returned reference is therefore good just until the next call.
    RecentPlace& place = m_places[hashOf(key) % m_places.size()];
    // An empty attribute marks a slot not used yet, whose initial key could otherwise pass for a
    // match.
    if (place.key != key || place.attribute.empty()) {
        place.key = key;
        writePlace(place.attribute.clear() << u" STYLE=\"", style);
        place.attribute << u'"';
    }
    return place.attribute;
}

// Where every row has places of its own, there would be a class for each of them: their number is limited.
bool RFHTML40::hasPlaceInClass(const RFWebStyle& style) const {
    constexpr size_t kMostClasses = 1000;
    // When the limit is reached, classes already known stay in use, and new places go into STYLE
    // attributes. The key must be built as in EnsureStyleClass, or known classes would not be
    // found.
    return m_sharesPlaces && (m_classes.size() < kMostClasses || m_classes.contains({style, placeOf(style)}));
}

void RFHTML40::WriteStyle(const RFWebStyle& style, StyleUse use) {
    use.hasWidth |= style.width != kUnset;
    const bool isBand = style.isWidthInPercent;
    RFWebStyle inClass = style;
    // Two bands of equal look and size at y 0 and y 20 thus share a class and differ in the
    // STYLE=top: written below.
    if (isBand)
        inClass.y = kUnset; // each stands below the one before
    // Has to be settled before the base class writes the class. An element that takes its place
    // alone gets no class, so its whole place goes into the attribute below.
    use.isPlaceInClass = !use.isPlaceOnly && hasPlaceInClass(inClass);
    RFHTML32WithStyleSheet::WriteStyle(inClass, use);
    if (m_args.browser.isOldNetscape()) {
        const std::u16string layer = u"layer" + hexText(uint32_t(++m_layers)) + m_args.objectName;
        writePlace(m_rules << u'#' << layer << u" {", style);
        m_rules << u"}\r\n";
        body << u" ID=" << layer;
    } else if (!use.isPlaceInClass) {
        body << placeAttribute(style);
    } else if (isBand) {
        body << u" STYLE=top:" << RFLengthText{style.y, m_isInPixels};
    }
    if (use.isControl && rfWebIsProtected(style))
        body << u" READONLY";
}

void RFHTML40::WriteButton(const RFControlTag& tag, std::u16string_view picture, int32_t pixel) {
    writeControlHead(u"<BUTTON TYPE=\"button\"", tag);
    writeButtonEnd(tag);
    RFWebStyle face;
    face.hasPointer = face.isTransparent = true;
    face.isAbsolute = false;
    // The picture is a square that leaves five pixels of the shorter side free: a button of 100 by
    // 25 with pixel 1 gives 25 - 5 = 20. Very small buttons end at 0, not below.
    face.width = face.height = std::max(std::min(tag.style->width, tag.style->height) - 5 * pixel, 0);
    WriteImage(picture, {&face, rfJoined(u" ALT=\"", RFAttributeText{tag.value}, u'"')});
    body << u"</BUTTON>";
}
