// What a column shows of its items: RFColumnGob::GetText.
#pragma once

#include <string>
#include <string_view>

// What items are measured and drawn with in reports that replace tabs.
std::u16string rfWithBlanksForTabs(std::u16string_view text);
