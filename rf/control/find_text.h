// Searches the texts that items show, not the stored values.
#pragma once

#include <string_view>

class RFRowframeCtrl;

// Goes to the next item that shows it, in any case of its letters: behind the current one, and on from the first row.
// False when no item does, which is told.
bool rfGoToText(RFRowframeCtrl&, std::u16string_view text);
// The same for a text that the user is asked for, or else for the last one.
bool rfAskForText(RFRowframeCtrl&);
bool rfGoToTextAgain(RFRowframeCtrl&);
