/*
 * Draws each control part directly on the device from a rectangle, a state and the colours of the
 * service, and keeps nothing between calls. The state first picks a frame colour and a tint
 * towards the accent, then one or two shapes are drawn, the mark last because it lies on the
 * filled box. Line widths and corners grow with pixel, apart from the line of a group box, which
 * stays 1 wide.
 */
#include "rf/engine/render/theme/control_parts.h"

#include "rf/engine/render/paint/borders.h"
#include "rf/engine/render/paint/parts.h"

#include <algorithm>
#include <array>

namespace {

constexpr int kHotTint = 12, kPressedTint = 28, kHotFrameTint = 55; // percent of the accent

// Moves each part of the colour towards the accent. A red of 251 with an accent red of 0 and 12
// percent loses 30 and becomes 221; 0 percent changes nothing.
CVColor tinted(CVColor color, const RFControlColors& colors, int percent) {
    const auto mixed = [&](auto part) { return part(color) + (part(colors.accent) - part(color)) * percent / 100; };
    return cvRgb(mixed(cvRed), mixed(cvGreen), mixed(cvBlue));
}

// Pressed and selected both get the full accent.
CVColor frameColor(const RFControlColors& colors, RFControlState state) {
    if (state == RFControlState::normal || state == RFControlState::hot)
        return tinted(colors.frame, colors, state == RFControlState::hot ? kHotFrameTint : 0);
    return state == RFControlState::disabled ? colors.disabled : colors.accent;
}

} // namespace

void RFCtrlDrawService::DrawPushButton(CVDevice& device, const CVRect& rect, RFControlState state) const {
    // Selected and disabled buttons keep the plain face; their frame alone tells them apart.
    const int tint = state == RFControlState::pressed ? kPressedTint : state == RFControlState::hot ? kHotTint : 0;
    device.drawShape(CVShape::roundRectangle(rect, {8 * pixel, 8 * pixel}),
                     CVPen::solid(frameColor(pushButtons, state), pixel),
                     CVBrush::solid(tinted(pushButtons.face, pushButtons, tint)));
}

void RFCtrlDrawService::DrawCheckBox(CVDevice& device, const CVRect& box, RFChoiceState state, bool isHot) const {
    // Undecided is drawn as an open box with a dash in the frame colour. A state that is none of
    // the three named here gets the accent fill and a dash in the field colour.
    const bool isUndecided = state == RFChoiceState::undecided, isOpen = state == RFChoiceState::open || isUndecided;
    device.drawShape(CVShape::roundRectangle(box, {4 * pixel, 4 * pixel}),
                     CVPen::solid(isOpen && !isHot ? checkBoxes.frame : checkBoxes.accent, pixel),
                     CVBrush::solid(isOpen ? checkBoxes.field : checkBoxes.accent));
    if (state == RFChoiceState::chosen)
        rfDrawTick(device, box, checkBoxes.field);
    else if (!isOpen || isUndecided)
        rfDrawDash(device, box, pixel, isUndecided ? checkBoxes.frame : checkBoxes.field);
}

void RFCtrlDrawService::DrawRadioButton(CVDevice& device, const CVRect& box, RFChoiceState state, bool isHot) const {
    // The thick ring leaves the field colour as a dot in the middle: a box 20 wide gets a ring of
    // 6.
    const CVPen ring = state == RFChoiceState::chosen
                           ? CVPen::solid(radioButtons.accent, box.width() * 3 / 10)
                           : CVPen::solid(isHot ? radioButtons.accent : radioButtons.frame, pixel);
    device.drawShape(CVShape::ellipse(box), ring, CVBrush::solid(radioButtons.field));
}

void RFCtrlDrawService::DrawDropDownButton(CVDevice& device, const CVRect& button, bool pointsUp, bool isHot) const {
    device.fillRect(button, tinted(colors.face, colors, isHot ? kHotTint : 0));
    // A button of 16 by 20 at pixel 1 gets an arm of 4, so the chevron is 8 wide and 4 high.
    // Without room for an arm only the face is drawn.
    const int arm = std::min(button.width() / 4, button.height() - 2 * pixel);
    if (arm < 1)
        return;
    const int x = (button.left + button.right) / 2, top = (button.top + button.bottom - arm) / 2;
    const int ends = pointsUp ? top + arm : top, tip = pointsUp ? top : top + arm;
    const std::array<CVPoint, 3> chevron = {{{x - arm, ends}, {x, tip}, {x + arm, ends}}};
    device.drawPolyline(chevron, CVPen::solid(colors.text, pixel));
}

void RFCtrlDrawService::DrawGroupBox(CVDevice& device, const CVRect& inside, const CVRect& caption) const {
    rfFillFrameBands(device, inside.grown(1, 1), 1, colors.frame, caption);
}

void RFCtrlDrawService::DrawEditFrame(CVDevice& device, const CVRect& inside, RFControlState state) const {
    // Two rings, the coloured one outside and one in the field colour between it and the content.
    rfFillFrameBands(device, inside.grown(2 * pixel, 2 * pixel), pixel, frameColor(colors, state));
    rfFillFrameBands(device, inside.grown(pixel, pixel), pixel, colors.field);
}
