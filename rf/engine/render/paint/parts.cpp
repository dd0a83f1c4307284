/*
 * Draws check boxes, radio buttons, drop-down arrows and fitted pictures straight onto a device,
 * keeping no state between calls. Line widths and frames come from the instance's zoomed metrics,
 * while marks and arrows scale with the rectangle they are given. Check boxes are put together
 * from the tick, dash and cross, and an arrow button sets a bevel around an arrow.
 * rfLayOutDropDown only computes rectangles, whose button part suits rfDrawArrowButton. Grounds
 * are drawn before marks, because later drawing covers earlier.
 */
#include "rf/engine/render/paint/parts.h"

#include "platform/draw/pictures/picture.h"
#include "rf/engine/render/paint/borders.h"
#include "rf/engine/report/instance.h"

#include <algorithm>
#include <array>

namespace {

RFBevel raisedBevel() {
    return {GetSysColor(CVSystemColor::buttonHighlight), GetSysColor(CVSystemColor::light),
            GetSysColor(CVSystemColor::buttonShadow), GetSysColor(CVSystemColor::darkShadow)};
}

// The dark pair comes first and the light pair last, the opposite of raisedBevel, so the frame
// looks pressed in.
RFBevel sunkenBevel() {
    return {GetSysColor(CVSystemColor::buttonShadow), GetSysColor(CVSystemColor::darkShadow),
            GetSysColor(CVSystemColor::light), GetSysColor(CVSystemColor::buttonHighlight)};
}

void drawCross(CVDevice& device, const CVRect& area, int width, CVColor color) {
    const CVPen pen = CVPen::solid(color, width);
    device.drawLine({area.left, area.top}, {area.right - 1, area.bottom - 1}, pen);
    device.drawLine({area.left, area.bottom - 1}, {area.right - 1, area.top}, pen);
}

// Small buttons have a thinner frame, or none.
int buttonFrame(const RFInstance& instance, const CVRect& button) {
    const int least = std::min(button.width(), button.height());
    // Sides of 5 and 6 get a frame of 1. From 7 on, the cap leaves at least one pixel inside at
    // any zoom: a side of 9 allows 4 at most.
    return least < 5 ? 0 : least < 7 ? 1 : std::min(rfZoomedMetric(instance, {2, 2}).width, (least - 1) / 2);
}

} // namespace

// A short and a long line that meet below the middle.
void rfDrawTick(CVDevice& device, const CVRect& box, CVColor color) {
    const auto at = [&](int x, int y) {
        // Places are twelfths of the way to the last pixel, so in a box of 13 by 13 one step is
        // one pixel. Multiplying before dividing keeps the fractions for other sizes.
        return CVPoint{box.left + (box.width() - 1) * x / 12, box.top + (box.height() - 1) * y / 12};
    };
    // The outline runs along the upper edge to the right and back along the lower one. In another
    // order it would cross itself.
    const std::array points = {at(3, 5), at(5, 7), at(9, 3), at(10, 4), at(5, 9), at(2, 6)};
    device.drawPolygon(points, CVPen::none(), CVBrush::solid(color));
}

void rfDrawDash(CVDevice& device, const CVRect& box, int width, CVColor color) {
    // A box of 13 by 13 with a width of 1 loses 3 at either side and 6 above and below, which
    // leaves 7 by 1. Division rounds towards zero, so an odd difference of height and width makes
    // the dash one pixel thicker.
    device.fillRect(box.grown(-box.width() / 4, -(box.height() - width) / 2), color);
}

void rfDrawCheckBox(CVDevice& device, const RFInstance& instance, const RFChoice& choice, RFPartColors colors) {
    const int line = rfZoomedMetric(instance, {1, 1}).width;
    const bool isOther = choice.state == RFChoiceState::other;
    if (choice.look == RFChoiceLook::plain) {
        // In the plain look the other state is told only by its grey ground; it gets no mark.
        device.drawShape(CVShape::rectangle(choice.box), CVPen::solid(colors.mark, line),
                         CVBrush::solid(isOther ? cvRgb(192, 192, 192) : colors.ground));
        if (choice.state == RFChoiceState::chosen)
            rfDrawTick(device, choice.box, colors.mark);
        else if (choice.state == RFChoiceState::undecided)
            rfDrawDash(device, choice.box, line, colors.mark);
        return;
    }
    const bool isFlat = choice.look == RFChoiceLook::flat;
    device.fillRect(choice.box, GetSysColor(CVSystemColor::window));
    if (isFlat)
        rfFillFrameBands(device, choice.box, line, GetSysColor(CVSystemColor::darkShadow));
    else
        DrawBevelFrame(device, choice.box, 2 * line, line, sunkenBevel());
    if (choice.state == RFChoiceState::open)
        return;
    if (choice.state == RFChoiceState::undecided)
        return rfDrawDash(device, choice.box, line, GetSysColor(CVSystemColor::buttonShadow));
    // The other state has the same mark as a chosen box, but in the shadow colour.
    const CVColor mark = GetSysColor(isOther ? CVSystemColor::buttonShadow : CVSystemColor::windowText);
    if (isFlat)
        drawCross(device, choice.box.grown(-2 * line, -2 * line), line, mark);
    else
        rfDrawTick(device, choice.box, mark);
}

void rfDrawRadioButton(CVDevice& device, const RFInstance& instance, const RFChoice& choice, RFPartColors colors) {
    const int line = rfZoomedMetric(instance, {1, 1}).width;
    CVColor frame = colors.mark;
    if (choice.look != RFChoiceLook::plain) {
        // This replaces the caller's colours, which count for the plain look only.
        colors = {GetSysColor(CVSystemColor::windowText), GetSysColor(CVSystemColor::window)};
        frame =
            GetSysColor(choice.look == RFChoiceLook::flat ? CVSystemColor::darkShadow : CVSystemColor::buttonShadow);
    }
    device.drawShape(CVShape::ellipse(choice.box), CVPen::solid(frame, line), CVBrush::solid(colors.ground));
    // The second ring lies one line further in and has no brush, so the ground stays as painted.
    if (choice.look == RFChoiceLook::threeD)
        device.drawShape(CVShape::ellipse(choice.box.grown(-line, -line)),
                         CVPen::solid(GetSysColor(CVSystemColor::light), line), CVBrush::none());
    if (choice.state != RFChoiceState::chosen)
        return;
    // In a box 13 wide a plain dot is inset by 3 and is 7 wide; the others, with a line of 1, are
    // inset by 4 and are 5 wide.
    const int inset = choice.look == RFChoiceLook::plain ? (choice.box.width() + 1) / 4 : 4 * line;
    device.drawShape(CVShape::ellipse(choice.box.grown(-inset, -inset)), CVPen::solid(colors.mark),
                     CVBrush::solid(colors.mark));
}

RFDropDownItem rfLayOutDropDown(const RFInstance& instance, const CVRect& item, bool isEditable, bool isRightToLeft) {
    const int usual = rfZoomedMetric(instance, {GetSystemMetrics(CVSystemMetric::scrollBarWidth), 1}).width;
    // An item narrower than the usual button becomes all button, and a negative width counts as 0.
    const int width = std::clamp(item.width(), 0, usual);
    // A sixth of the button's inside: 17 wide with a frame of 2 gives 13 / 6 = 2.
    const int gap = isEditable ? (usual - 2 * buttonFrame(instance, item)) / 6 : 0;
    RFDropDownItem result{item, item};
    if (isRightToLeft) {
        result.button.right = item.left + width;
        result.text.left = result.button.right + gap;
    } else {
        result.button.left = item.right - width;
        result.text.right = result.button.left - gap;
    }
    return result;
}

// A triangle of lines that get shorter towards its tip.
void rfDrawArrow(CVDevice& device, const CVRect& area, bool pointsUp, CVColor color) {
    const int width = std::max(2 * area.width() / 3, 2);
    // The second limit is the height less one, so a row stays free. An area of 13 by 13 has a
    // width of 8 and thus 4 rows, 7, 5, 3 and 1 pixels long.
    const int rows = std::max(1, std::min(width / 2, (2 * area.height() - 1) / 2));
    const int left = area.left + (area.width() - (2 * rows - 1)) / 2;
    // The added 1 puts an odd spare pixel above the arrow: 4 rows in a height of 13 start at 5 and
    // leave 4 below.
    const int top = area.top + (area.height() - rows + 1) / 2;
    for (int i = 0; i < rows; ++i) {
        const int indent = pointsUp ? rows - 1 - i : i;
        device.fillRect({left + indent, top + i, left + 2 * rows - 1 - indent, top + i + 1}, color);
    }
}

void rfDrawArrowButton(CVDevice& device, const RFInstance& instance, const CVRect& button, bool pointsUp) {
    if (button.isEmpty())
        return;
    device.fillRect(button, GetSysColor(CVSystemColor::buttonFace));
    const int frame = buttonFrame(instance, button);
    if (frame > 0)
        DrawBevelFrame(device, button, frame, rfBevelLineWidth(instance), raisedBevel());
    rfDrawArrow(device, button.grown(-frame, -frame), pointsUp, GetSysColor(CVSystemColor::buttonText));
}

void rfDrawPartPicture(CVDevice& device, const CVRect& area, const CVPicture& picture) {
    const CVSize own = picture.size();
    // The smaller ratio lets both sides fit and keeps the proportions. It may exceed 1, so small
    // pictures are enlarged. One of 32 by 16 in an area of 16 by 16 becomes 16 by 8, 4 below the
    // top.
    const double scale = std::min(double(area.width()) / own.width, double(area.height()) / own.height);
    const int width = int(own.width * scale), height = int(own.height * scale);
    device.drawPicture(picture, CVRect::at(area.left + (area.width() - width) / 2,
                                           area.top + (area.height() - height) / 2, width, height));
}
