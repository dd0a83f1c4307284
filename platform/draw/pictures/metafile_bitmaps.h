// The bitmaps in a Windows metafile. Office programs keep logos there that they have no other form for.
#pragma once

#include "platform/draw/pictures/picture.h"

#include <string_view>

// No picture when the metafile has none, but lines and texts.
CVPicture cvBitmapsOfMetafile(std::string_view file);
