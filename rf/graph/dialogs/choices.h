// What the lists of the property sheet offer, in the order in which people see it.
#pragma once

#include "platform/dialogs/dialog.h"
#include "rf/graph/model/graph_codes.h"
#include "runtime/value/value.h"

struct BGRChoice {
    int32_t code;
    CVListEntry entry;
};
using BGRChoices = std::vector<BGRChoice>;

BGRChoices zivGraphTypeChoices();
BGRChoices zivSortChoices();
BGRChoices zivLegendChoices();

BGRChoices zivDataTypeChoices(bool withTexts);
BGRChoices zivUnitChoices(RFValueType); // the last is the usual one
BGRChoices zivScaleChoices(bool isPie);
BGRChoices zivTickChoices();
BGRChoices zivLineChoices();

BGRChoices zivTextChoices(bool isPie);
BGRChoices zivFontStyleChoices(); // 1 italic, 2 bold, 3 both
BGRChoices zivAlignmentChoices(bool isAutomatic);
BGRChoices zivRotationChoices();
int zivNearestRotation(int escapement); // of those
BGRChoices zivColorChoices(uint32_t present, bool isBackground);
std::vector<std::u16string> zivFormatChoices(RFValueType);
