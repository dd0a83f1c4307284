// The small parts of controls, in the classic look: boxes, buttons of drop-downs, spin buttons.
#pragma once

#include "platform/draw/device.h"
#include "rf/engine/render/choice_item.h"

enum class RFButtonAction : int32_t;

struct RFPartColors {
    CVColor mark = kBlack;
    CVColor ground = kWhite;
};

// A plain box in the colour of the text, or one of the system's with its shaded frame.
void rfDrawCheckBox(CVDevice&, const RFInstance&, const CVRect& box, RFChoiceState, bool isPlain, RFPartColors);
void rfDrawRadioButton(CVDevice&, const RFInstance&, const CVRect& box, bool isChosen, bool isPlain, RFPartColors);

// The button at the right end of a drop-down item, or at the left one; what is left of the item stays for its text.
struct RFDropDownItem {
    CVRect button, text;
};
RFDropDownItem rfLayOutDropDown(const RFInstance&, const CVRect& item, bool isEditable, bool isRightToLeft);
void rfDrawDropDownButton(CVDevice&, const RFInstance&, const CVRect& button);
// Two buttons, one above the other.
void rfDrawSpinButtons(CVDevice&, const RFInstance&, const CVRect& buttons);

// In the middle of the area, as large as it allows. Nothing for actions without a picture.
void rfDrawActionPicture(CVDevice&, const CVRect& area, RFButtonAction, CVColor);
