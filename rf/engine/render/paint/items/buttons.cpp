// Push buttons and group boxes.
#include "platform/draw/text/text.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/kinds/button.h"
#include "rf/engine/objects/kinds/group_box.h"
#include "rf/engine/render/direction.h"
#include "rf/engine/render/paint/service.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/engine/report/colors.h"
#include "rf/engine/report/rowframe.h"

#include <algorithm>
#include <utility>

namespace {

// Printing is tested first, so its setting decides even if the instance is a preview as well. On
// the screen, buttons are always shown.
bool showsButtons(const RFInstance& instance) {
    const RFPrintSettings& print = instance.report->settings.print;
    if (instance.units.isPrinting)
        return print.hasButtons;
    return !instance.units.isPreview || print.previewHasButtons;
}

// The caption is centred on both axes unless the definition says otherwise.
CVTextFlags captionFlags(int32_t horizontal, int32_t vertical) {
    // A vertical value of 3 wraps the caption and, like 1, sets no vertical flag. Values other
    // than the tested ones fall back to the centre: 0 and 0 give a single line centred both ways.
    CVTextFlags flags = vertical == 3 ? CVTextBit::wordBreak : CVTextBit::singleLine;
    if (horizontal != 1)
        flags.set(horizontal == 2 ? CVTextBit::right : CVTextBit::center);
    if (vertical == 2)
        flags.set(CVTextBit::bottom);
    else if (vertical != 1 && vertical != 3)
        flags.set(CVTextBit::verticalCenter);
    return flags;
}

// The caption includes the space beside the text, which captionText leaves out. The inside is what
// the frame surrounds, and it starts at half the caption's height.
struct GroupBoxParts {
    CVRect caption; // interrupts the frame
    CVRect captionText;
    CVRect inside;
};

// Without a text the caption keeps a height of 0, so only half the frame's width lowers the
// inside.
GroupBoxParts layOutGroupBox(RFInstance& instance, const RFGroupBoxGob& box, int row, const CVRect& rect, int border,
                             std::u16string_view text) {
    const int indent = rfZoomedMetric(instance, {8, 8}).width, half = indent / 2;
    GroupBoxParts parts{.caption = {rect.left, rect.top, rect.right, rect.top}};
    if (!text.empty()) {
        const CVSize size = cvMeasureText(text, 0, box.fontAt(instance, row), CVTextBit::singleLine);
        // The caption stands one indent from the edge where reading starts, and is limited by the
        // opposite edge of the box. With a left edge of 10, an indent of 8 and a text 50 wide, it
        // reaches from 18 to 72.
        if (box.flags.has(RFObjectFlag::rightToLeft)) {
            parts.caption.right = rect.right - indent;
            parts.caption.left = std::max(rect.left, parts.caption.right - size.width - half);
        } else {
            parts.caption.left = rect.left + indent;
            parts.caption.right = std::min(rect.right, parts.caption.left + size.width + half);
        }
        parts.caption.bottom = rect.top + size.height;
    }
    // Spreads the extra half indent over both sides of the text. In the example of 18 to 72, half
    // is 4 and the text gets 20 to 70, its measured 50.
    parts.captionText = {parts.caption.left + half - half / 2, parts.caption.top, parts.caption.right + half / 2 - half,
                         parts.caption.bottom};
    const int frame = GetBorderMetrics(instance, border).top;
    // Lowers the top so that the frame meets the caption at the middle of its height: a caption 16
    // high and a frame of 2 move it by 1 + 8 = 9.
    parts.inside = {rect.left, rect.top + frame / 2 + parts.caption.height() / 2, rect.right, rect.bottom};
    return parts;
}

} // namespace

// Paints from back to front: ground and border, then the picture, then the caption over both. A
// button that is not shown, or has no place, is skipped with the same result of 1.
int RFPaintService::VisitButton(RFButtonGob& button) {
    const int row = m_place.row;
    const std::optional<CVRect> place = showsButtons(m_instance) ? findPlace(button) : std::nullopt;
    if (!place || place->isEmpty())
        return 1;
    const Cut cut(*this, *place);
    // The row must match too, because the same button object is painted once for each row and only
    // the pressed one may look pressed.
    const bool isDown = marks() && marks()->isPressedDown && marks()->pressed.is(&button, row);
    const int border = isDown ? RFBorderStyle::buttonDown : RFBorderStyle::buttonUp;
    // Measured from the raised border even while the button is down, so that pressing does not
    // change the size of the face.
    const int frame = GetBorderMetrics(m_instance, RFBorderStyle::buttonUp).left;
    const CVRect face = place->grown(-frame, -frame);
    // Switched off while the button paints and put back at the end. A return added in between
    // would have to restore it, or the highlight would be lost for what is painted next.
    const bool wasHighlighted = std::exchange(m_place.isHighlighted, false);
    const bool isEnabled = button.isEnabled(m_instance, row);
    if (m_style.controls) {
        // The first state that applies wins: a disabled button never looks pressed, and the focus
        // hides the hot look.
        m_style.controls->DrawPushButton(m_device, *place,
                                         !isEnabled         ? RFControlState::disabled
                                         : isDown           ? RFControlState::pressed
                                         : hasFocus(button) ? RFControlState::selected
                                         : isHot(button)    ? RFControlState::hot
                                                            : RFControlState::normal);
    } else {
        // The system's colour is only the fallback for a button that paints no ground of its own.
        if (!paintGround(button, face, {}))
            m_device.fillRect(face, GetSysColor(CVSystemColor::buttonFace));
        DrawBorder(m_device, m_instance, face, {.border = border});
    }
    paintButtonPicture(button, face, isEnabled);

    RFRenderingEngine::Text text{rfInstanceEvalStringProperty(m_instance, row, button.text),
                                 isDown ? face.moved(1, 1) : face,
                                 button.fontAt(m_instance, row),
                                 captionFlags(rfInstanceEvalInteger(m_instance, row, button.horizontalAlignment),
                                              rfInstanceEvalInteger(m_instance, row, button.verticalAlignment)),
                                 textColor(button),
                                 rfInstanceEvalInteger(m_instance, row, button.effects.transparency)};
    text.flags.set(CVTextBit::rightToLeft, rfReadsFromRight(text.text));
    // With drawn controls, a disabled caption only changes its colour.
    if (!isEnabled && m_style.controls) {
        text.color = m_style.controls->pushButtons.disabled;
    } else if (!isEnabled) { // the text looks engraved
        // The white copy, shifted by the frame's width, has to be drawn first, so that the grey
        // one at the face lies on top of it.
        text.rect = face.moved(frame, frame);
        text.color = kWhite;
        rfRendererOf(m_instance).DrawText(m_device, text);
        text.rect = face;
        text.color = GetSysColor(CVSystemColor::grayText);
    }
    rfRendererOf(m_instance).DrawText(m_device, text);
    m_place.isHighlighted = wasHighlighted;
    return 1;
}

// A default picture takes precedence over the button's file, which is then not evaluated at all.
void RFPaintService::paintButtonPicture(const RFButtonGob& button, const CVRect& face, bool isEnabled) {
    const int row = m_place.row;
    if (button.defaultPicture) {
        const int margin = rfZoomedMetric(m_instance, {2, 2}).width;
        rfDrawActionPicture(m_device, face.grown(-margin, -margin),
                            RFButtonAction(rfInstanceEvalInteger(m_instance, row, button.action)),
                            isEnabled ? textColor(button) : GetSysColor(CVSystemColor::grayText));
        return;
    }
    PictureLook look{.page = rfInstanceEvalInteger(m_instance, row, button.page),
                     .turn = rfInstanceEvalInteger(m_instance, row, button.rotation),
                     .isDisabled = !isEnabled,
                     .isOriginalSize = button.originalSize};
    // The colour is evaluated only if the button defines one. Otherwise the look keeps its initial
    // value.
    if (button.transparentColor)
        look.transparentColor =
            rfResolveColor(uint32_t(rfInstanceEvalInteger(m_instance, row, button.transparentColor)));
    paintPicture(button, rfInstanceEvalStringProperty(m_instance, row, button.fileName), face, look);
}

// The place depends on the border and the inside on the caption, so the border is resolved first,
// then the place, and then the parts are laid out.
int RFPaintService::VisitGroupBox(RFGroupBoxGob& box) {
    const int row = m_place.row;
    // The flat look applies when controls are drawn but the style sets no group box. The box
    // border then replaces the box's own in all measurements, although DrawGroupBox draws the
    // frame.
    const bool isFlat = m_style.controls && !m_style.groupBox;
    RFBorderLook border =
        borderOf(box, isFlat ? RFBorderStyle::box : rfInstanceEvalInteger(m_instance, row, box.border));
    const std::optional<CVRect> place = findPlace(box, border.border);
    if (!place || place->isEmpty())
        return 1;
    const Cut cut(*this, InflateByBorder(m_instance, *place, border.border));
    const std::u16string text(rfInstanceEvalStringProperty(m_instance, row, box.text));
    const GroupBoxParts parts = layOutGroupBox(m_instance, box, row, *place, border.border, text);
    // The inside begins at about half the caption's height, so the caption's upper part needs a
    // ground of its own. Both come before the frame, which they would otherwise paint over.
    paintGround(box, parts.inside, {});
    paintGround(box, parts.caption, {});
    // Keeps the frame from running through the text.
    border.gap = parts.caption;
    border.isEngraved = true;
    if (isFlat)
        m_style.controls->DrawGroupBox(m_device, parts.inside, parts.caption);
    else
        DrawBorder(m_device, m_instance, parts.inside, border);
    paintText(box, {.text = text, .rect = parts.captionText, .flags = CVTextBit::singleLine});
    return 1;
}
