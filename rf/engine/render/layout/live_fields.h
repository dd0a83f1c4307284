// Fields that a letter fills by itself: its page numbers, and the day and time of now.
#pragma once

#include "platform/richtext/rich_text.h"

struct RFInstance;

// Counted from 1 in every letter, because each goes to another reader.
int rfPageOfLetter(const RFInstance&, int row);
std::u16string rfLiveFieldText(RFInstance&, const CVRichRun& field, int row);
