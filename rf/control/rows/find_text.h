// Searches the texts that items show, not the stored values.
#pragma once

#include <string_view>

class RFRowframeCtrl;

// Goes to the next item that shows the text, ignoring case. After the last row, the search continues with the first. If
// no item has the text, tells the user and returns false.
bool rfGoToText(RFRowframeCtrl&, std::u16string_view text);
// The same, but asks the user for the text, or repeats the last search.
bool rfAskForText(RFRowframeCtrl&);
bool rfGoToTextAgain(RFRowframeCtrl&);
