// The writers that know style sheets and places.
#include "include/rowframe/web.h"
#include "platform/draw/color.h"
#include "platform/rows_by.h"
#include "rf/engine/objects/gob.h"
#include "rf/engine/render/paint/borders.h"
#include "rf/engine/render/tree_geometry.h"
#include "rf/engine/report/instance.h"
#include "rf/output/html/tag_writer.h"
#include "rf/output/web/page_elements.h"
#include "rf/output/web/page_look.h"
#include "rf/output/web/script/client_script.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

constexpr uint32_t kByIndex = 0x08000000;
constexpr std::pair<uint32_t, std::u16string_view> kDesktopColors[] = {
    {0x02000000, u"windowtext"},
    {0x04000000, u"buttonface"},
    {kByIndex + 0, u"scrollbar"},
    {kByIndex + 4, u"menu"},
    {kByIndex + 6, u"windowframe"},
    {kByIndex + 7, u"menutext"},
    {kByIndex + 10, u"activeborder"},
    {kByIndex + 11, u"inactiveborder"},
    {kByIndex + 13, u"highlight"},
    {kByIndex + 14, u"highlighttext"},
    {kByIndex + 16, u"buttonshadow"},
    {kByIndex + 18, u"buttontext"},
    {kByIndex + 20, u"buttonhighlight"},
    {0x10000000, u"appworkspace"},
    {0x40000000, u"window"},
};

constexpr CVRowsBy<RFWebOverflow, std::u16string_view>
    kOverflows({u"", u";OVERFLOW:scroll", u";OVERFLOW:hidden", u";OVERFLOW:auto",
                u";OVERFLOW-X:scroll;OVERFLOW-Y:hidden", u";OVERFLOW-X:hidden;OVERFLOW-Y:scroll"});

std::u16string hexText(uint32_t number) {
    char digits[8];
    return ShrUpper(ShrFromUtf8({digits, std::to_chars(digits, std::end(digits), number, 16).ptr}));
}

// The face needs quotes unless it is made of letters and blanks.
std::u16string familiesOf(const RFWebFont& font) {
    const bool isName = !font.face.empty() && std::ranges::none_of(font.face, [](char16_t c) {
        return c < 128 && !ShrIsAlphabetic(c) && c != u' ';
    });
    const std::u16string shorthand = font.shorthand(!isName);
    return shorthand.substr(shorthand.find(u' ') + 1);
}

} // namespace

std::u16string rfHtmlFormatColor(uint32_t stored, const RFWebBrowser& browser) {
    for (const auto& [color, name] : kDesktopColors)
        if (color == stored && browser.isMsie())
            return std::u16string(name);
    return rfWebColorText(stored);
}

static uint32_t hashOf(std::span<const int32_t> place) {
    uint32_t hash = 0;
    for (const int32_t part : place)
        hash = hash * 31 + uint32_t(part);
    return hash;
}

size_t RFHTML32WithStyleSheet::ClassHash::operator()(const Class& of) const {
    const RFWebLook& look = of.look;
    return (reinterpret_cast<size_t>(look.font) * 31 + look.textColor) * 31 + look.backgroundColor * size_t(7) +
           size_t(look.alignment) + size_t(look.border) * 4 + hashOf(of.place) * size_t(127);
}

RFHTML32WithStyleSheet::Place RFHTML32WithStyleSheet::placeOf(const RFWebStyle& style) {
    const int32_t ways =
        style.isPlaced | style.isAbsolute << 1 | style.isWidthInPercent << 2 | style.collapsesBorders << 3;
    return {style.x, style.y, style.width, style.height, style.lineHeight, ways};
}

void RFHTML32WithStyleSheet::writeFont(RFMarkup& out, const RFWebLook& look) const {
    const RFWebFont& font = *look.font;
    if (font.isPlaceholder) {
        out << u";FONT-SIZE:0;LINE-HEIGHT:0";
        return;
    }
    if (m_args.browser.isNetscape())
        out << u";font-size:" << font.points << u"pt;font-family:" << familiesOf(font);
    else
        out << u";FONT:" << font.shorthand(true);
    out.ascii(font.isItalic ? ";FONT-STYLE:italic" : ";FONT-STYLE:normal");
    out.ascii(font.weight > 500 ? ";FONT-WEIGHT:bold" : ";FONT-WEIGHT:normal");
    out << u";TEXT-DECORATION:" << font.decoration();
    out << u";TEXT-ALIGN:" << rfCssAlignment(look.alignment) << u";padding:0px";
    if (look.breaksAnywhere)
        out << u";WORD-BREAK:break-all;white-space:nowrap"; // or the top of a second line would show
    if (look.hasLineHeight)
        out << u";LINE-HEIGHT:" << font.lineHeight() << u"px";
}

void RFHTML32WithStyleSheet::writeBorder(RFMarkup& out, const RFWebLook& given) const {
    auto [look, padding] = m_args.browser.isMsie() ? RFPlainFrame{given} : rfWithPlainFrame(given);
    std::u16string_view name = rfCssBorder(look.border);
    if (name.empty())
        return;
    if (m_args.controlsAsCvStyle && name == u"inset" && look.borderWidth < 0 && look.borderColor == kNoWebColor)
        name = rfCssBorder(RFBorderStyle::box), look.borderWidth = 1, look.borderColor = cvRgb(0x7a, 0x96, 0xdf);
    out << u";BORDER-STYLE:" << name;
    if (look.border == RFBorderStyle::none)
        return;
    // Browsers take the border of a control out of its size, and only for Internet Explorer does the size include it.
    if (m_args.hasDocumentModel() && (!m_args.browser.isMsie() || m_args.standardCompliant))
        out << u";box-sizing:content-box";
    if (look.borderWidth >= 0)
        out << u";BORDER-WIDTH:" << int(look.borderWidth) << u"px";
    else if (look.hasThinBorder)
        out << u";BORDER-WIDTH:thin";
    if (look.borderColor != kNoWebColor)
        out << u";BORDER-COLOR:" << rfHtmlFormatColor(look.borderColor, m_args.browser);
    if (padding > 0)
        out << u";padding:" << padding << u"px";
}

std::u16string RFHTML32WithStyleSheet::startOfClasses() const {
    std::u16string name = m_args.objectName;
    std::ranges::replace(name, u'_', u'-');
    return name;
}

const std::u16string& RFHTML32WithStyleSheet::EnsureStyleClass(const RFWebStyle& style, StyleUse use) {
    const RFWebLook& look = style;
    const auto [known, isNew] = m_classes.try_emplace({look, use.isPlaceInClass ? placeOf(style) : Place()});
    if (!isNew)
        return known->second;

    RFMarkup rule;
    if (look.isTransparent && (m_args.browser.isMsie() || look.font))
        rule << u";background-color:transparent";
    if (!look.isTransparent && look.backgroundColor != kNoWebColor)
        (rule << u";background-color:" << rfHtmlFormatColor(look.backgroundColor, m_args.browser))
            .ascii(use.hasWidth ? "" : "; width:100%");
    rule << kOverflows[look.overflow];
    if (look.font || look.isColorOnly)
        rule << u";COLOR:" << rfHtmlFormatColor(look.textColor, m_args.browser);
    if (look.font)
        writeFont(rule, look);
    writeBorder(rule, look);
    rule.ascii(look.hasNoMargin ? ";margin:0px" : "").ascii(look.isHidden ? ";VISIBILITY:hidden" : "");
    rule.ascii(look.hasPointer ? ";cursor:pointer" : "");
    if (const std::u16string turn = rfCssTurn(look); !turn.empty())
        rule << u';' << turn;
    if (const std::u16string picture = rfCssPicture(look); !picture.empty())
        rule << u';' << picture;
    if (use.isPlaceInClass)
        writePlace(rule << u';', style);

    // Named after what it says: equal reports give equal pages, and several of them share a document.
    constexpr uint32_t kSixDigits = 0xFFFFFF;
    std::u16string name;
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
    if (use.isPlaceOnly)
        return;
    body << EnsureStyleClass(style, use);
    if (use.isControl && style.tabIndex != kUnset)
        body << u" TABINDEX=" << (style.tabIndex >= kNotInTabOrder - 1 ? -style.tabIndex : style.tabIndex);
}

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

RFHTML40::RFHTML40(const RFWebGenArgs& args, bool sharesPlaces)
    : RFHTML32WithStyleSheet(args), m_sharesPlaces(sharesPlaces && !args.browser.isOldNetscape()),
      m_isInPixels(args.instance->units.kind == RFUnitKind::pixels),
      m_writesPositions(args.hasResourceCallback || !args.gridStyle), m_isMirrored(rfIsMirrored(*args.instance)) {}

void RFHTML40::WriteId(std::u16string_view id) {
    if (!m_args.browser.isOldNetscape())
        body << u" ID=\"" << id << u'"';
}

void RFHTML40::writePlace(RFMarkup& out, const RFWebStyle& style) const {
    if (m_writesPositions && style.isPlaced) {
        style.isAbsolute ? out << u"position:absolute" : out << u"position:relative";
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
}

const RFMarkup& RFHTML40::placeAttribute(const RFWebStyle& style) {
    const Place key = placeOf(style);
    RecentPlace& place = m_places[hashOf(key) % m_places.size()];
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
    return m_sharesPlaces && (m_classes.size() < kMostClasses || m_classes.contains({style, placeOf(style)}));
}

void RFHTML40::WriteStyle(const RFWebStyle& style, StyleUse use) {
    use.hasWidth |= style.width != kUnset;
    const bool isBand = style.isWidthInPercent;
    RFWebStyle inClass = style;
    if (isBand)
        inClass.y = kUnset; // each stands below the one before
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
    face.width = face.height = std::max(std::min(tag.style->width, tag.style->height) - 5 * pixel, 0);
    WriteImage(picture, {&face, rfJoined(u" ALT=\"", RFAttributeText{tag.value}, u'"')});
    body << u"</BUTTON>";
}
