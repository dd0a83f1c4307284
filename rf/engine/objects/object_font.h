// The font that the settings of an object describe.
#pragma once

#include "platform/draw/text/font.h"

struct RFFont;
struct RFInstance;

// For the evaluation row, in the size that the report is shown in now.
CVFontSpec rfDescribeFont(RFInstance&, const RFFont&);
