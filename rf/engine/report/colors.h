// Colours as definitions store them: an RGB value, or a mark for a colour of the desktop.
#pragma once

#include "platform/draw/color.h"

inline constexpr uint32_t kWindowTextColor = 1u << 25, kButtonFaceColor = 1u << 26;

CVColor rfResolveColor(uint32_t stored);
bool rfIsSystemColor(uint32_t stored);
