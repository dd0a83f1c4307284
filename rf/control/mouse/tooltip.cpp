/*
 * Evaluates the tooltip properties of an object for one row and shows the result in a small pop-up
 * window. rfTooltipLook gathers texts, colors and times into a look, or gives nothing. The
 * window's constructor measures that look, which also fixes the rectangles that paint uses later,
 * and creates the window hidden. A single timer then first shows the window and later closes it,
 * unless a left press does so earlier.
 */
#include "rf/control/mouse/tooltip.h"

#include "platform/draw/desktop_colors.h"
#include "platform/draw/painter_device.h"
#include "platform/draw/text/text.h"
#include "platform/rows_by.h"
#include "rf/control/edit/choice_list.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/gob.h"
#include "rf/engine/render/direction.h"
#include "rf/engine/report/colors.h"

namespace {

constexpr int32_t kInfoText = 0x8000017, kInfoGround = 0x8000018, kUsualDuration = 32000;
constexpr int kIconSize = 16, kGap = 6, kPointerHeight = 22, kWidestText = 3000;
// Measuring and painting share these flags, so that the lines break alike in both.
constexpr CVTextFlags kTextFlags = {CVTextBit::wordBreak, CVTextBit::noPrefix};

CVFont titleFont() {
    return CVFont({.weight = 700});
}

void drawIcon(CVDevice& device, const CVRect& rect, RFTooltipLook::Icon icon) {
    struct Sign {
        CVColor ground, letterColor;
        std::u16string_view letter;
    };
    // Indexed by the icon, so the rows must stay in the order of the enum. The first, empty one
    // belongs to none, for which paint does not call this function.
    constexpr CVRowsBy<RFTooltipLook::Icon, Sign> kSigns({
        {},
        {cvRgb(32, 106, 192), kWhite, u"i"},
        {cvRgb(250, 190, 30), kBlack, u"!"},
        {cvRgb(205, 45, 40), kWhite, u"×"},
    });
    const Sign& sign = kSigns[icon];
    // The triangle reaches one pixel beyond the square: for one from 6 to 22 both ways the corners
    // are {5, 22}, {14, 5} and {23, 22}.
    const CVPoint triangle[] = {
        {rect.left - 1, rect.bottom}, {rect.left + rect.width() / 2, rect.top - 1}, {rect.right + 1, rect.bottom}};
    if (icon == RFTooltipLook::Icon::warning)
        device.drawPolygon(triangle, CVPen::none(), CVBrush::solid(sign.ground));
    else
        device.drawShape(CVShape::ellipse(rect), CVPen::solid(sign.ground), CVBrush::solid(sign.ground));
    ShrDrawText(device, sign.letter, rect.moved(0, 1), titleFont(), {CVTextBit::center, CVTextBit::verticalCenter},
                sign.letterColor);
}

} // namespace

std::optional<RFTooltipLook> rfTooltipLook(RFInstance& instance, const RFGob& object, int row) {
    const RFTooltip& tip = object.tooltip;
    const auto number = [&](const RFProperty& property, int32_t otherwise = 0) {
        return rfInstanceEvalInteger(instance, row, property, otherwise);
    };
    // Tested first, so that a disabled tooltip costs no further evaluation.
    if (number(tip.enabled) == 0)
        return std::nullopt;
    const auto textColor = uint32_t(number(tip.textColor, kInfoText));
    const auto ground = uint32_t(number(tip.backColor, kInfoGround));
    // Has to live until both colors are resolved below. The condition holds only if text and
    // ground are both system colors; one fixed color is enough to make it false.
    const CVDesktopColors onDesktop(rfIsSystemColor(textColor) && rfIsSystemColor(ground));
    const int icon = number(tip.icon);
    const int duration = number(tip.delayVisible, kUsualDuration);
    // Values out of range are replaced here: an icon of -1 or 7 becomes none, a negative delay
    // becomes 0, and a duration of 0 or less becomes the usual 32000 milliseconds. isGlass keeps
    // its default of false.
    RFTooltipLook look{.text = std::u16string(rfInstanceEvalStringProperty(instance, row, tip.tip)),
                       .title = std::u16string(rfInstanceEvalStringProperty(instance, row, tip.title)),
                       .icon = RFTooltipLook::Icon(icon >= 0 && icon <= int(RFTooltipLook::Icon::error) ? icon : 0),
                       .textColor = rfResolveColor(textColor),
                       .ground = rfResolveColor(ground),
                       .isBubble = number(tip.isBubble) != 0,
                       .hasCloseButton = number(tip.hasCloseButton) != 0,
                       .delay = std::chrono::milliseconds(std::max(0, number(tip.delayInitial))),
                       .duration = std::chrono::milliseconds(duration > 0 ? duration : kUsualDuration)};
    // A title alone is not enough; without a text there is no tooltip.
    return look.text.empty() ? std::nullopt : std::optional(look);
}

RFTooltipWindow::RFTooltipWindow(const CVWindow& over, RFTooltipLook look, CVPoint point)
    : m_look(std::move(look)), m_timer([this] {
          // The timer fires up to twice. The first time the window is still hidden, so it is shown
          // and the timer starts again with the duration; the second time it is closed.
          if (m_window->isShown())
              return m_window->close();
          m_window->show();
          m_timer.startOnce(m_look.duration);
      }) {
    // layOut runs before the window exists because its result decides the window's size and place.
    // It reads m_look, which is declared first and therefore already set.
    const CVRect place = rfPlaceDropDown(over, CVRect::at(point.x, point.y - 2, 1, kPointerHeight),
                                         layOut(over.screenAround(point).width()), false);
    m_window = std::make_unique<CVWindow>(
        static_cast<CVWindowOwner&>(*this), CVSize{place.width(), place.height()},
        CVWindowPlace{.parent = over.asParent(), .isPopUp = true, .isGlass = m_look.isGlass});
    m_window->move({place.left, place.top});
    if (m_look.isBubble)
        m_window->roundCorners(2 * kGap);
    // Even a delay of 0 goes through the timer, so the constructor itself does not show the
    // window.
    m_timer.startOnce(m_look.delay);
}

// The icon stands before both texts, the close button behind them.
CVSize RFTooltipWindow::layOut(int widest) {
    const int inset = m_look.isBubble ? 2 * kGap : kGap;
    const bool hasIcon = m_look.icon != RFTooltipLook::Icon::none;
    // Without an icon the rectangle has no width but keeps its height. The text then starts at the
    // inset, and the window stays high enough for the close button.
    m_icon = CVRect::at(inset, inset, hasIcon ? kIconSize : 0, kIconSize);
    const int left = m_icon.right + (hasIcon ? kGap : 0);
    // The room for text is what remains beside icon, insets and button. On a screen 1920 wide,
    // with an icon and a button but no bubble, that is 1920 - 28 - 6 - 22 = 1864.
    const int room = std::min(kWidestText, widest - left - inset - (m_look.hasCloseButton ? kGap + kIconSize : 0));
    const CVSize title = m_look.title.empty() ? CVSize() : cvMeasureText(m_look.title, room, titleFont(), kTextFlags);
    const CVSize text = cvMeasureText(m_look.text, room, CVFont(), kTextFlags);
    m_title = CVRect::at(left, inset, title.width + 1, title.height);
    m_text = CVRect::at(left, m_title.bottom + (title.height > 0 ? kGap / 2 : 0), text.width + 1, text.height);
    const int right = std::max(m_title.right, m_text.right);
    m_closeButton = m_look.hasCloseButton ? CVRect::at(right + kGap, inset, kIconSize, kIconSize) : CVRect();
    // In that example a text of 100 by 15 without a title ends at 129, the button spans 135 to
    // 151, and the window becomes 157 by 28.
    return {std::max(right, m_closeButton.right) + inset, std::max(m_text.bottom, m_icon.bottom) + inset};
}

void RFTooltipWindow::paint(CVPictureDevice& device, const CVRegion&) {
    const CVSize size = m_window->pictureSize();
    const CVRect whole{0, 0, size.width, size.height};
    device.fillRect(whole, m_look.ground);
    // The outline has no brush, so the ground filled before it remains. Its rounding and the
    // window's own both derive from kGap and should change together.
    device.drawShape(m_look.isBubble ? CVShape::roundRectangle(whole, {4 * kGap, 4 * kGap}) : CVShape::rectangle(whole),
                     CVPen::solid(GetSysColor(CVSystemColor::buttonShadow)), CVBrush::none());
    if (!m_icon.isEmpty())
        drawIcon(device, m_icon, m_look.icon);
    const auto draw = [&](std::u16string_view text, const CVRect& place, const CVFont& font) {
        CVTextFlags flags = kTextFlags;
        // The direction is set on a copy of the flags for each text, so title and text may read in
        // different directions.
        flags.set(CVTextBit::rightToLeft, rfReadsFromRight(text));
        ShrDrawText(device, text, place, font, flags, m_look.textColor);
    };
    draw(m_look.title, m_title, titleFont());
    draw(m_look.text, m_text, CVFont());
    if (m_look.hasCloseButton)
        ShrDrawText(device, u"×", m_closeButton, CVFont(), CVTextBit::center, m_look.textColor);
}

// A left press anywhere closes the note, not just one on the button, and all mouse events count as
// used.
bool RFTooltipWindow::mouseUsed(const CVMouseEvent& event) {
    if (event.isLeftPress()) {
        // Without this the timer would fire again, find the window hidden and show it once more.
        m_timer.stop();
        m_window->close();
    }
    return true;
}
