// Check boxes and radio buttons: what an item shows, where its boxes stand, which one a point hits, and the value that
// choosing it stores.
#pragma once

#include "platform/draw/geometry.h"

#include <optional>
#include <string>
#include <vector>

class RFColumnGob;
struct RFInstance;

enum class RFChoiceState {
    chosen,
    open,
    other,
    undecided // neither of them, in a search or a new row
};

// The size of a plain box depends on the font. The others look like those of the system.
enum class RFChoiceLook { plain, flat, threeD };

struct RFChoice {
    RFChoiceState state = RFChoiceState::open;
    CVRect box;
    std::u16string label;
    CVRect labelRect;
    CVRect cell; // the area for clicks
    RFChoiceLook look = RFChoiceLook::plain;
};

RFChoiceState rfCheckBoxState(const RFInstance&, const RFColumnGob&, int row);

bool rfIsChoiceItem(const RFInstance&, const RFColumnGob&, int row);
// The text of the item in the form that the edit style's values have.
std::u16string rfChoiceItemText(RFInstance&, const RFColumnGob&, int row);
// The choices of an item that stands in a rectangle, for a row counted from 0. One for a check box, one for each entry
// of the code table for radio buttons.
std::vector<RFChoice> rfLayOutChoices(RFInstance&, const RFColumnGob&, int row, const CVRect& rect);
// The index of the choice at a point, or -1.
int rfChoiceAt(const std::vector<RFChoice>&, CVPoint);

// What the item holds after a choice was clicked; "null!" stands for null. Nothing when the click changes nothing.
std::optional<std::u16string> rfValueAfterChoice(RFInstance&, const RFColumnGob&, int row, int choice);
