// Columns whose list does not know what they hold.
#pragma once

struct RFInstance;

// To be called after a retrieve. A column shows codes where its drop-down report has no words for them: that is told
// when it has none at all, or when the two hold values of different kinds.
void rfTellUnfoundCodes(RFInstance&);
