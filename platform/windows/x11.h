// What only the X server can do. On other desktops these do nothing. For the platform itself.
#pragma once

#include <cstdint>

bool cvX11IsWindow(std::uintptr_t window);
// A window inside that of another toolkit gets keys in no other way.
void cvX11GiveFocus(std::uintptr_t window);
std::uintptr_t cvX11Focus(); // the window that has it; 0 when nobody knows
// One that asks for no keys leaves those that are typed while the pointer is over it to the window around it. Others
// get them, whoever has the focus there.
void cvX11AskForKeys(std::uintptr_t window, bool isAsking);
// The Latin letter, as a capital, that a key types in the first of the user's layouts that has one there; 0 for none.
char16_t cvX11LatinLetter(std::uint32_t keycode);
