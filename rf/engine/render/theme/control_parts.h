// The parts of controls in the flat look of a theme.
#pragma once

#include "platform/draw/device.h"
#include "rf/engine/render/paint/items/choice_item.h"

struct RFControlColors {
    CVColor face = cvRgb(251, 251, 251); // of buttons
    CVColor field = kWhite;              // inside of boxes
    CVColor frame = cvRgb(160, 160, 160);
    CVColor accent = cvRgb(0, 103, 192); // of what is chosen
    CVColor text = cvRgb(32, 32, 32);
    CVColor disabled = cvRgb(200, 200, 200);
};

enum class RFControlState { normal, hot, pressed, selected, disabled };

struct RFCtrlDrawService {
    // What lies below shows at the round corners.
    void DrawPushButton(CVDevice&, const CVRect&, RFControlState) const;
    void DrawCheckBox(CVDevice&, const CVRect&, RFChoiceState, bool isHot = false) const;
    void DrawRadioButton(CVDevice&, const CVRect&, RFChoiceState, bool isHot = false) const;
    void DrawDropDownButton(CVDevice&, const CVRect&, bool pointsUp = false, bool isHot = false) const;
    // These two frames stand around the rectangle.
    void DrawGroupBox(CVDevice&, const CVRect& inside, const CVRect& caption) const;
    void DrawEditFrame(CVDevice&, const CVRect& inside, RFControlState) const;

    int pixel = 1; // of the screen, at the zoom of the report
    RFControlColors colors, pushButtons, checkBoxes, radioButtons;
};
