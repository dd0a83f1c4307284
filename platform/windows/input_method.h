// What the user has the input method set to that makes characters of several keys: with IBus its engine, with Fcitx its
// method. Empty where neither serves programs.
#pragma once

#include <string>

std::u16string cvInputMethod();
void cvActivateInputMethod(std::u16string_view name);
