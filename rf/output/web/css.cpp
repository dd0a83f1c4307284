/*
 * Turns a look into the text of its style declarations, adapted to the browser and to the habits
 * of the page. rfCssOf writes them in a fixed order into one RFMarkup: background and overflow,
 * text colour and font, border, then margin, visibility, pointer, turn and picture. The order
 * matters where the border part repeats a property of the font part, because the later declaration
 * wins.
 */
#include "rf/output/web/css.h"

#include "platform/rows_by.h"
#include "rf/engine/render/paint/borders.h"
#include "rf/output/web/markup.h"
#include "rf/output/web/script/client_script.h"

namespace {

constexpr uint32_t kByIndex = 0x08000000;
// A stored colour must equal a whole entry: kByIndex + 13 is highlight, while kByIndex + 5 is
// absent and goes to rfWebColorText.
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
    kOverflows({u"", u"overflow:scroll;", u"overflow:hidden;", u"overflow:auto;",
                u"overflow-x:scroll;overflow-y:hidden;", u"overflow-x:hidden;overflow-y:scroll;"});

void writeFont(RFMarkup& out, const RFWebLook& look, const RFCssHabits& habits) {
    const RFWebFont& font = *look.font;
    if (font.isPlaceholder) {
        out << u"font-size:0;line-height:0;";
        return;
    }
    const std::u16string shorthand = font.shorthand();
    if (habits.browser.isNetscape())
        out << u"font-size:" << font.points << u"pt;font-family:" << shorthand.substr(shorthand.find(u' ') + 1);
    else
        out << u"font:" << shorthand;
    // Style, weight and line height must follow the font shorthand, which resets them to their
    // initial values. A weight of 500 counts as normal, 600 as bold.
    out.ascii(font.isItalic ? ";font-style:italic" : ";font-style:normal");
    out.ascii(font.weight > 500 ? ";font-weight:bold" : ";font-weight:normal");
    out << u";text-decoration:" << font.decoration();
    out << u";text-align:" << rfCssAlignment(look.alignment) << u";padding:0;";
    if (look.breaksAnywhere) // or the top of a second line would show
        out.ascii(habits.keepsBlanks ? "word-break:break-all;white-space:pre;"
                                     : "word-break:break-all;white-space:nowrap;");
    if (look.hasLineHeight)
        out << u"line-height:" << font.lineHeight() << u"px;";
}

void writeBorder(RFMarkup& out, const RFWebLook& given, const RFCssHabits& habits) {
    const auto [look, padding] = habits.browser.isMsie() ? RFPlainFrame{given} : rfWithPlainFrame(given);
    const std::u16string_view name = rfCssBorder(look.border);
    if (name.empty())
        return;
    out << u"border-style:" << name << u';';
    // Width, colour and padding have no use without a visible border, so its style alone is
    // declared. A border without a name declares nothing at all.
    if (look.border == RFBorderStyle::none)
        return;
    out.ascii(habits.growsByBorders ? "box-sizing:content-box;" : ""); // browsers do not do so with controls
    // A width of 0 is written as such. A negative one leaves the choice to hasThinBorder.
    if (look.borderWidth >= 0)
        out << u"border-width:" << int(look.borderWidth) << u"px;";
    else if (look.hasThinBorder)
        out << u"border-width:thin;";
    if (look.borderColor != kNoWebColor)
        out << u"border-color:" << rfCssColor(look.borderColor, habits.browser) << u';';
    // This overrides the padding:0 of writeFont, so rfCssOf has to call writeFont first.
    if (padding > 0)
        out << u"padding:" << padding << u"px;";
}

} // namespace

std::u16string rfCssColor(uint32_t stored, const RFWebBrowser& browser) {
    for (const auto& [color, name] : kDesktopColors)
        if (color == stored && browser.isMsie())
            return std::u16string(name);
    return rfWebColorText(stored);
}

std::u16string rfCssOf(const RFWebLook& look, const RFCssHabits& habits) {
    RFMarkup out;
    if (look.isTransparent)
        out << u"background-color:transparent;";
    else if (look.backgroundColor != kNoWebColor)
        out << u"background-color:" << rfCssColor(look.backgroundColor, habits.browser) << u';';
    out << kOverflows[look.overflow];
    // A look may bring a text colour without a font. The other font declarations need look.font,
    // which writeFont dereferences unchecked.
    if (look.font || look.isColorOnly)
        out << u"color:" << rfCssColor(look.textColor, habits.browser) << u';';
    if (look.font)
        writeFont(out, look, habits);
    writeBorder(out, look, habits);
    out.ascii(look.hasNoMargin ? "margin:0;" : "").ascii(look.isHidden ? "visibility:hidden;" : "");
    out.ascii(!look.hasPointer ? "" : habits.browser.isMsie() ? "cursor:hand;" : "cursor:pointer;");
    if (const std::u16string turn = rfCssTurn(look); !turn.empty())
        out << turn << u';';
    return (out << rfCssPicture(look)).release();
}
