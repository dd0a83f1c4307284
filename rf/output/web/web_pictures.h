// Pictures that a report draws itself, on their way into a page.
#pragma once

#include "platform/draw/geometry.h"

#include <optional>
#include <string>

class CVPicture;
class RFAddedGob;
struct RFInstance;

// An address that holds the picture itself.
std::u16string rfPictureAddress(const CVPicture&);
bool rfHostKeepsPictures(const RFInstance&); // by object and row
// Paints an object for a row counted from 0, or below 0 where there are none. Gives the address under which the host
// keeps the picture; without a host that does, one that holds it. Nothing when there are no fonts for its texts.
std::optional<std::u16string> rfPaintForWeb(RFInstance&, RFAddedGob&, CVSize pixels, int row, double density = 1);
