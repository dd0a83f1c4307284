// Columns whose list, box or buttons do not know what they hold.
#pragma once

struct RFInstance;

// To be called after a retrieve. A column shows codes where its drop-down report has no words for them: that is told
// when it has none at all, or when the two hold values of different kinds. A box or buttons would show another value,
// or none: that is told of the first one.
void rfTellUnfoundCodes(RFInstance&);
