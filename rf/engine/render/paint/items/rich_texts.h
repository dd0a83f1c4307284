// Rich text on the page: in objects, and as the bands of the rich-text style. Rows count from 0.
#pragma once

#include "platform/draw/device.h"

#include <optional>

class RFBand;
class RFGob;
struct RFInstance;

// `color` replaces all colours of the text, as in a selected row.
void rfPaintRichText(RFInstance&, CVDevice&, const RFGob&, int row, const CVRect& place,
                     std::optional<CVColor> color = {});
void rfPaintLetterBand(RFInstance&, CVDevice&, const RFBand&, int row, CVPoint origin, const CVRect& rect);
