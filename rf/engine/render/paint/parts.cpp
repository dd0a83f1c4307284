#include "rf/engine/render/paint/parts.h"

#include "rf/engine/common/instance.h"
#include "rf/engine/render/paint/borders.h"

#include <algorithm>
#include <array>

namespace {

RFBevel raisedBevel() {
    return {GetSysColor(CVSystemColor::buttonHighlight), GetSysColor(CVSystemColor::light),
            GetSysColor(CVSystemColor::buttonShadow), GetSysColor(CVSystemColor::darkShadow)};
}

RFBevel sunkenBevel() {
    return {GetSysColor(CVSystemColor::buttonShadow), GetSysColor(CVSystemColor::darkShadow),
            GetSysColor(CVSystemColor::light), GetSysColor(CVSystemColor::buttonHighlight)};
}

// A tick with a short and a long arm, three tenths of the box thick where it turns.
void drawTick(CVDevice& device, const CVRect& box, CVColor color) {
    const auto at = [&](int x, int y) {
        return CVPoint{box.left + (box.width() * x + 50) / 100, box.top + (box.height() * y + 50) / 100};
    };
    const std::array points = {at(20, 43), at(41, 64), at(80, 22), at(80, 38), at(41, 80), at(20, 59)};
    device.drawPolygon(points, CVPen::none(), CVBrush::solid(color));
}

// A triangle of lines that get shorter towards its tip.
void drawArrow(CVDevice& device, const CVRect& area, bool isUp) {
    const int width = std::max(2 * area.width() / 3, 2);
    const int rows = std::max(1, std::min(width / 2, (2 * area.height() - 1) / 2));
    const int left = area.left + (area.width() - (2 * rows - 1)) / 2;
    const int top = area.top + (area.height() - rows + 1) / 2;
    for (int i = 0; i < rows; ++i) {
        const int indent = isUp ? rows - 1 - i : i;
        device.fillRect({left + indent, top + i, left + 2 * rows - 1 - indent, top + i + 1}, kBlack);
    }
}

void drawArrowButton(CVDevice& device, const RFInstance& instance, const CVRect& button, bool isUp) {
    if (button.isEmpty())
        return;
    device.fillRect(button, GetSysColor(CVSystemColor::buttonFace));
    const int least = std::min(button.width(), button.height());
    const int frame = least < 5 ? 0 : least < 7 ? 1 : std::min(rfZoomedMetric(instance, {2, 2}).width, (least - 1) / 2);
    if (frame > 0)
        DrawBevelFrame(device, button, frame, rfBevelLineWidth(instance), raisedBevel());
    drawArrow(device, button.grown(-frame, -frame), isUp);
}

} // namespace

void rfDrawCheckBox(CVDevice& device, const RFInstance& instance, const CVRect& box, RFChoiceState state, bool isPlain,
                    RFPartColors colors) {
    CVRect inside = box;
    if (isPlain) {
        const int width = rfZoomedMetric(instance, {1, 1}).width;
        const CVColor fill = state == RFChoiceState::other ? cvRgb(192, 192, 192) : colors.ground;
        device.drawShape(CVShape::rectangle(box), CVPen::solid(colors.mark, width), CVBrush::solid(fill));
    } else {
        const int frame = rfZoomedMetric(instance, {2, 2}).width;
        const bool isGrey = state == RFChoiceState::other;
        device.fillRect(box, GetSysColor(isGrey ? CVSystemColor::buttonFace : CVSystemColor::window));
        DrawBevelFrame(device, box, frame, rfBevelLineWidth(instance), sunkenBevel());
        inside = box.grown(-frame / 2, -frame / 2);
        colors.mark = GetSysColor(isGrey ? CVSystemColor::buttonShadow : CVSystemColor::windowText);
    }
    if (state == RFChoiceState::chosen || (state == RFChoiceState::other && !isPlain))
        drawTick(device, inside, colors.mark);
}

void rfDrawRadioButton(CVDevice& device, const RFInstance& instance, const CVRect& box, bool isChosen, bool isPlain,
                       RFPartColors colors) {
    const int width = rfZoomedMetric(instance, {1, 1}).width;
    const CVColor frame = isPlain ? colors.mark : GetSysColor(CVSystemColor::buttonShadow);
    const CVColor ground = isPlain ? colors.ground : GetSysColor(CVSystemColor::window);
    device.drawShape(CVShape::ellipse(box), CVPen::solid(frame, width), CVBrush::solid(ground));
    if (!isPlain)
        device.drawShape(CVShape::ellipse(box.grown(-width, -width)),
                         CVPen::solid(GetSysColor(CVSystemColor::light), width), CVBrush::none());
    if (!isChosen)
        return;
    const int inset = std::max(2, box.width() * 3 / 10);
    CVRect dot = box.grown(-inset, -inset);
    ++dot.right; // a shape without outline leaves them out
    ++dot.bottom;
    device.drawShape(CVShape::ellipse(dot), CVPen::none(),
                     CVBrush::solid(isPlain ? colors.mark : GetSysColor(CVSystemColor::windowText)));
}

RFDropDownItem rfLayOutDropDown(const RFInstance& instance, const CVRect& item, bool isEditable, bool isRightToLeft) {
    const int frame = item.height() < 9 ? 0 : rfZoomedMetric(instance, {2, 2}).width;
    int width = rfZoomedMetric(instance, {GetSystemMetrics(CVSystemMetric::scrollBarWidth), 1}).width;
    if (isEditable)
        width += (width - 2 * frame) / 6;
    width = std::min(width, std::max(0, item.width() - 2));
    RFDropDownItem result{.text = item};
    result.button = {item.right - width - 1, item.top + 1, item.right - 1, item.bottom - 1};
    if (isRightToLeft) {
        result.button = {item.left + 1, item.top + 1, item.left + 1 + width, item.bottom - 1};
        result.text.left = result.button.right;
    } else {
        result.text.right = result.button.left;
    }
    return result;
}

void rfDrawDropDownButton(CVDevice& device, const RFInstance& instance, const CVRect& button) {
    drawArrowButton(device, instance, button, false);
}

void rfDrawSpinButtons(CVDevice& device, const RFInstance& instance, const CVRect& buttons) {
    const int middle = (buttons.top + buttons.bottom) / 2;
    drawArrowButton(device, instance, {buttons.left, buttons.top, buttons.right, middle}, true);
    drawArrowButton(device, instance, {buttons.left, middle, buttons.right, buttons.bottom}, false);
}
