// What a column shows of its items: RFColumnGob::GetText.
#pragma once

#include <string>
#include <string_view>

class RFColumnGob;
struct RFInstance;
struct RFShownText;
struct RFValueView;

// What a column shows for any value. The row is -1 for a value of no shown row.
std::u16string_view rfShownValue(RFInstance&, const RFColumnGob&, int row, const RFValueView&, RFShownText& buffer);

// What items are measured and drawn with in reports that replace tabs.
std::u16string rfWithBlanksForTabs(std::u16string_view text);

// Whether the item shows a number and nothing else, which stays on one line however wide it is: so its height is known
// before it is written.
bool rfIsNumberAlone(RFInstance&, const RFColumnGob&, int row);
