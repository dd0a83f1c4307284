// The small parts of controls, in the classic look: boxes, buttons of drop-downs, spin buttons.
#pragma once

#include "platform/draw/device.h"
#include "rf/engine/render/paint/items/choice_item.h"

enum class RFButtonAction : int32_t;

struct RFPartColors {
    CVColor mark = kBlack;
    CVColor ground = kWhite;
};

// A plain box has the colours of its item, the others those of the system.
void rfDrawCheckBox(CVDevice&, const RFInstance&, const RFChoice&, RFPartColors);
void rfDrawRadioButton(CVDevice&, const RFInstance&, const RFChoice&, RFPartColors);
void rfDrawTick(CVDevice&, const CVRect& box, CVColor);
void rfDrawDash(CVDevice&, const CVRect& box, int width, CVColor color);

// The button is at the right end of a drop-down item, or at the left one for right-to-left columns. The text has the
// rest of the item.
struct RFDropDownItem {
    CVRect button, text;
};
RFDropDownItem rfLayOutDropDown(const RFInstance&, const CVRect& item, bool isEditable, bool isRightToLeft);
// In the middle of the area, with a rim around it.
void rfDrawArrow(CVDevice&, const CVRect& area, bool pointsUp, CVColor);
void rfDrawArrowButton(CVDevice&, const RFInstance&, const CVRect& button, bool pointsUp);

// In the middle of the area, as large as it allows.
void rfDrawPartPicture(CVDevice&, const CVRect& area, const CVPicture&);
// The same for the picture of an action. Draws nothing for actions without one.
void rfDrawActionPicture(CVDevice&, const CVRect& area, RFButtonAction, CVColor);
