// What only the X server can do. On other desktops these do nothing. For the platform itself.
#pragma once

#include <cstdint>

bool cvX11IsWindow(std::uintptr_t window);
// A window inside that of another toolkit gets keys in no other way.
void cvX11GiveFocus(std::uintptr_t window);
